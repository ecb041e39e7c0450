// A stored file is copied only when it still is what its record says.
import { copyFile, lstat } from "node:fs/promises"
import { dirname, join } from "node:path"
import { sha256OfFile } from "../base/disk/digest.ts"
import { exists, realFolder, writeWhole } from "./asset-files.ts"
import { type AssetRecord, storedName } from "./asset-rules.ts"

const fallbackName = ({ id }: AssetRecord) => `${id}.fallback.png`

/** The record of the copy that lies in `folder`, a path below the public folder. */
export function placedIn(folder: string, record: AssetRecord): AssetRecord {
  const fallback = record.fallback && { fallback: `${folder}/${fallbackName(record)}` }
  return { ...record, src: `${folder}/${storedName(record)}`, ...fallback }
}

export async function verifiedFile(folder: string, record: AssetRecord): Promise<string> {
  const file = join(folder, storedName(record))
  const found = await lstat(file)
  if (!found.isFile()) throw new Error("素材必须是本地普通文件")
  if (record.format === "mp4" || record.format === "wav") {
    if ((await sha256OfFile(file)) === record.normalizedSha256) return file
    throw new Error("视频或音频内容与来源记录不一致，请重新导入")
  }
  if (found.size !== record.bytes) throw new Error("素材内容与来源记录不一致，请重新导入")
  if ((await sha256OfFile(file)) !== record.sha256) throw new Error("图片内容与来源记录不一致，请重新导入")
  return file
}

/** A copy that is there already stays as it is, and costs nothing. */
export async function copyVerified(origin: string, destination: string, record: AssetRecord): Promise<string> {
  const target = join(await realFolder(destination), storedName(record))
  await realFolder(dirname(target))
  if (!(await exists(target))) await copyWhole(await verifiedFile(origin, record), target)
  const [twin, twinCopy] = [origin, destination].map(folder => join(folder, fallbackName(record)))
  if (record.fallback && (await exists(twin)) && !(await exists(twinCopy))) await copyWhole(twin, twinCopy)
  return target
}

const copyWhole = (source: string, target: string) => writeWhole(target, partial => copyFile(source, partial))
