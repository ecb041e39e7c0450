// How files come into the store: nothing unfinished ever stands under a final name.
import { randomBytes } from "node:crypto"
import { copyFile, link, lstat, mkdir, open, rename, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, dirname, extname, join, resolve } from "node:path"
import { codeOf, type ErrorKey, refusal } from "../../contracts/failure.ts"
import { publicDir } from "../base/disk/paths.ts"
import { inTemporaryFolder } from "../base/disk/pending.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { storeFault } from "./asset-rules.ts"

export const storeFolder = () => join(publicDir(), "assets")

export const newAssetId = (digest: string) => `${digest.slice(0, 24)}-${randomBytes(6).toString("hex")}`

export const exists = async (path: string) => (await unlessMissing(lstat(path))) !== undefined

/** Makes the folder when it is missing. A link could lead what is written anywhere. */
export async function realFolder(folder: string): Promise<string> {
  if (!(await exists(folder))) await mkdir(folder, { recursive: true })
  if (!(await lstat(folder)).isDirectory()) throw storeFault("ASSET_STORE_LINKED")
  return folder
}

/** Absolute, so that no media tool takes it for an option or an address. */
export function localPath(file: unknown, otherwise: ErrorKey): string {
  if (typeof file !== "string" || /^[a-z][a-z0-9+.-]*:\/\//i.test(file)) throw refusal(otherwise)
  return resolve(file)
}

/** To the media tools "my%20dog.jpg" is a numbered row of pictures: they are given such a picture under another name. */
export function underPlainName<T>(file: string, read: (file: string) => Promise<T>): Promise<T> {
  if (!/%\d*d.*\.(?:png|jpe?g|webp)$/is.test(file)) return read(file)
  return inTemporaryFolder(join(tmpdir(), "sorvane-picture-"), async folder => {
    const copy = join(folder, `picture${extname(file)}`)
    await copyFile(file, copy)
    return read(copy)
  })
}

/** Of a regular file that is neither empty nor too large. */
export async function checkedSize(file: string, limit: number, otherwise: ErrorKey): Promise<number> {
  const found = await lstat(file)
  if (!found.isFile() || found.size < 1 || found.size > limit) throw refusal(otherwise)
  return found.size
}

interface WriteOptions {
  /** An existing target fails the write. */
  exclusive?: boolean
  /** For folders that are listed by their files' endings. */
  hidden?: boolean
}

/** `produce` writes the file that it is handed, which ends like the target: converters choose the format by that. */
export async function writeWhole(
  target: string,
  produce: (partial: string) => Promise<unknown>,
  { exclusive = false, hidden = false }: WriteOptions = {},
): Promise<void> {
  const name = `${basename(target)}.${process.pid}.${randomBytes(4).toString("hex")}.partial${extname(target)}`
  const partial = join(dirname(target), hidden ? `.${name.slice(-64)}` : name)
  try {
    await produce(partial)
    await flush(partial)
    await (exclusive ? claimName : rename)(partial, target)
  } finally {
    await rm(partial, { force: true })
  }
}

async function flush(file: string): Promise<void> {
  // A copy of a read-only file is read-only too, and only Windows needs more to flush it.
  const handle = await open(file, process.platform === "win32" ? "r+" : "r")
  await handle.sync().finally(() => handle.close())
}

async function claimName(partial: string, target: string): Promise<void> {
  try {
    await link(partial, target)
  } catch (error) {
    // The file systems of memory cards and of many outside disks know no links.
    if (!["EPERM", "ENOTSUP", "ENOSYS"].includes(codeOf(error) ?? "") || (await exists(target))) throw error
    await rename(partial, target)
  }
}
