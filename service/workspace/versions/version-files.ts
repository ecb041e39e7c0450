// The files that a version of a work holds: taken from its folder, and put back there.
import { lstat, mkdir, readdir, readFile, rename, rm, rmdir, unlink, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { type ErrorKey, failure } from "../../../contracts/failure.ts"
import { temporaryName } from "../../base/disk/replace-file.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"

const SKIPPED = new Set(["node_modules", ".git", ".DS_Store"])

/** A work's sources: paths in its folder to the base64 of the bytes. */
export type SourceFiles = Record<string, string>

export const invalid = (key: ErrorKey) => failure(key, { code: "VERSION_INVALID", status: 400 })
export const linked = () => failure("VERSION_SOURCE_LINK", { status: 400 })

/** Adds the file at this path, or all files of the folder. */
export async function collectSources(folder: string, path: string, files: SourceFiles): Promise<void> {
  const file = join(folder, path)
  const found = await unlessMissing(lstat(file))
  if (found?.isSymbolicLink()) throw linked()
  if (found?.isFile()) {
    const bytes = await unlessMissing(readFile(file))
    if (bytes) files[path] = bytes.toString("base64")
  }
  if (!found?.isDirectory()) return
  const names = (await unlessMissing(readdir(file))) ?? []
  for (const name of names.sort()) if (!SKIPPED.has(name)) await collectSources(folder, `${path}/${name}`, files)
}

/** Before a file is touched: a damaged version must not write or remove anything but a work's own sources. */
export async function checkSourcePaths(folder: string, ...states: SourceFiles[]): Promise<void> {
  const paths = states.flatMap(files => Object.keys(files))
  if (!paths.every(isSourcePath)) throw invalid("VERSION_PATH_INVALID")
  for (const part of new Set(paths.flatMap(withFolders))) {
    if ((await unlessMissing(lstat(join(folder, part))))?.isSymbolicLink()) throw linked()
  }
}

function withFolders(path: string): string[] {
  return path.split("/").map((_, index, parts) => parts.slice(0, index + 1).join("/"))
}

function isSourcePath(path: string): boolean {
  if (path === "storyboard.json" || path === "source.txt") return true
  const [root, ...parts] = path.split("/")
  const isName = (part: string) => !["", ".", ".."].includes(part) && !SKIPPED.has(part) && !/[\\\0]/.test(part)
  return root === "scenes" && parts.length > 0 && parts.every(isName)
}

/** Makes the sources on disk (`present`) those of `files`. Each one is replaced whole, once all of them are written. */
export async function writeSources(folder: string, files: SourceFiles, present: SourceFiles): Promise<void> {
  await checkSourcePaths(folder, files, present)
  const staging = temporaryName(join(folder, ".restore"))
  const paths = Object.keys(files)
  try {
    await mkdir(staging)
    for (const [index, path] of paths.entries()) {
      await writeFile(join(staging, String(index)), Buffer.from(files[path], "base64"), { flush: true })
    }
    for (const path of Object.keys(present)) {
      if (!Object.hasOwn(files, path)) await unlessMissing(unlink(join(folder, path)))
    }
    for (const [index, path] of paths.entries()) {
      const file = join(folder, path)
      await mkdir(dirname(file), { recursive: true })
      await removeEmptyFolder(file)
      await rename(join(staging, String(index)), file)
    }
  } finally {
    await rm(staging, { recursive: true, force: true })
  }
}

/** Folders stay when their last file goes, unless a file is to come in their place. */
async function removeEmptyFolder(path: string): Promise<void> {
  if (!(await unlessMissing(lstat(path)))?.isDirectory()) return
  for (const name of await readdir(path)) await removeEmptyFolder(join(path, name))
  await rmdir(path)
}
