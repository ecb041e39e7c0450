// A stored file is copied only when it still is what its record says.
import { copyFile, lstat } from "node:fs/promises"
import { dirname, join } from "node:path"
import { sha256OfFile } from "../base/disk/digest.ts"
import { exists, realFolder, writeWhole } from "./asset-files.ts"
import { type AssetRecord, storedName, storeFault } from "./asset-rules.ts"

const fallbackName = ({ id }: AssetRecord) => `${id}.fallback.png`

/** The record of the copy that lies in `folder`, a path below the public folder. */
export function placedIn(folder: string, record: AssetRecord): AssetRecord {
  const fallback = record.fallback && { fallback: `${folder}/${fallbackName(record)}` }
  return { ...record, src: `${folder}/${storedName(record)}`, ...fallback }
}

export async function verifiedFile(folder: string, record: AssetRecord): Promise<string> {
  const file = join(folder, storedName(record))
  const found = await lstat(file)
  if (!found.isFile()) throw storeFault("ASSET_NOT_PLAIN_FILE")
  if (record.format === "mp4" || record.format === "wav") {
    if ((await sha256OfFile(file)) === record.normalizedSha256) return file
    throw storeFault("MEDIA_RECORD_MISMATCH")
  }
  if (found.size !== record.bytes) throw storeFault("ASSET_RECORD_MISMATCH")
  if ((await sha256OfFile(file)) !== record.sha256) throw storeFault("IMAGE_RECORD_MISMATCH")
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
