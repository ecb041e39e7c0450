// What a user's project folder holds, as far as it is source: has anything changed, and is it still being written?
import { createHash } from "node:crypto"
import { createReadStream } from "node:fs"
import { lstat, readdir, realpath, stat } from "node:fs/promises"
import { isAbsolute, join, relative, resolve, sep } from "node:path"
import { codeOf, failure } from "../../contracts/failure.ts"
import { stampText } from "../base/disk/file-stamp.ts"
import { isInside } from "../base/disk/is-inside.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { isReviewArtifact } from "../notes/video-review-artifacts.ts"
import { unusableLink } from "./unusable-link.ts"

export interface SourceInventory {
  /** Changes with names and contents. */
  hash: string
  /** Changes whenever a file is touched. */
  signature: string
}

type Listed = [path: string, stamp: string]

const NO_SOURCE = new Set(["node_modules", "out", "build", "dist"])

/** The path is absolute, or relative to the folder. What lies outside the folder is ignored too. */
export function ignoredExternalPath(folder: string, path: string): boolean {
  const within = relative(folder, resolve(folder, path))
  if (isAbsolute(within) || isReviewArtifact(within)) return true
  return within.split(sep).some(segment => segment.startsWith(".") || NO_SOURCE.has(segment))
}

/** Whoever asks again and again passes the last answer: a folder in which nothing was touched is not read anew. */
export async function inspectExternalSource(folder: string, last?: SourceInventory): Promise<SourceInventory> {
  const root = await realpath(folder)
  const files = await listFiles(root, root, [])
  const signature = JSON.stringify(files)
  if (signature === last?.signature) return last

  const hash = createHash("sha256")
  for (const [path, stamp] of files) {
    const file = join(root, path)
    await whileListed(root, file, async () => {
      hash.update(`${path}\0`)
      for await (const chunk of createReadStream(file)) hash.update(chunk)
      hash.update("\0")
      if (stampText(await stat(file)) !== stamp) throw stillWriting()
    })
  }
  return { hash: hash.digest("hex"), signature }
}

async function listFiles(root: string, folder: string, above: string[]): Promise<Listed[]> {
  const real = await realpath(folder)
  if (!isInside(root, real) || above.includes(real)) throw unsafe("工程符号链接越界或循环", relative(root, folder))
  const files: Listed[] = []
  for (const name of (await readdir(folder)).sort((a, b) => a.localeCompare(b))) {
    const path = join(folder, name)
    if (ignoredExternalPath(root, path)) continue
    await whileListed(root, path, async () => {
      if (!isInside(root, await realpath(path))) throw unsafe("工程文件越出原目录", relative(root, path))
      const found = await stat(path)
      if (found.isFile()) files.push([relative(root, path), stampText(found)])
      if (found.isDirectory()) for (const file of await listFiles(root, path, [...above, real])) files.push(file)
    })
  }
  return files
}

/** Editors save through files that come and go: one that is gone since it was listed does not make the project lost. */
async function whileListed(root: string, path: string, read: () => Promise<void>): Promise<void> {
  try {
    await read()
  } catch (error) {
    if (codeOf(error) !== "ENOENT" || !(await unlessMissing(stat(root)))) throw error
    const leadsNowhere = (await unlessMissing(lstat((error as { path?: string }).path ?? path)))?.isSymbolicLink()
    throw leadsNowhere ? error : stillWriting()
  }
}

const unsafe = (message: string, name: string) => unusableLink(message, name, "EXTERNAL_SOURCE_UNSAFE")
const stillWriting = () => failure("EXTERNAL_SOURCE_WRITING", { status: 409 })
