// Copies of a project's files, which are made anywhere but in the project.
import { constants, copyFile, link, mkdir, realpath } from "node:fs/promises"
import { basename, dirname, join, resolve } from "node:path"
import { codeOf, refusal } from "../../../../contracts/failure.ts"
import { isPathInside } from "../../../base/disk/mcp-paths.ts"
import type { HtmlFile, HtmlProject } from "../reading/inventory.ts"

/** The real path of something that may not exist yet. */
export async function projectedRealpath(path: string): Promise<string> {
  const absolute = resolve(path)
  try {
    return await realpath(absolute)
  } catch (error) {
    if (codeOf(error) !== "ENOENT" || dirname(absolute) === absolute) throw error
    return join(await projectedRealpath(dirname(absolute)), basename(absolute))
  }
}

export async function refuseInsideProject(root: string, target: string): Promise<void> {
  if (isPathInside(root, await projectedRealpath(target))) {
    throw refusal("HTML_FOLDER_HOLDS_WORKS")
  }
}

/** An earlier copy of ours with the same content, which is never written again. */
export type KeptCopy = (file: HtmlFile) => string | undefined

export async function copyOriginal(
  { root, files }: Pick<HtmlProject, "root" | "files">,
  target: string,
  keptCopy: KeptCopy = () => undefined,
): Promise<void> {
  await refuseInsideProject(root, target)
  for (const file of files) {
    const { relative, path } = file
    const kept = keptCopy(file)
    if (kept && (await isLinked(kept, join(target, relative)))) continue
    // A link may have taken the file's place since it was listed.
    const real = await realpath(path)
    if (!isPathInside(root, real)) throw new Error(`HTML source escapes project root: ${relative}`)
    await copyTo(real, join(target, relative))
  }
}

/** Not every file system has such links, and none has them without end. */
async function isLinked(kept: string, target: string): Promise<boolean> {
  await mkdir(dirname(target), { recursive: true })
  return link(kept, target).then(
    () => true,
    () => false,
  )
}

export async function copyTo(file: string, target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true })
  await copyFile(file, target, constants.COPYFILE_FICLONE)
}
