// Copies of templates and samples go into folders of their own: whole, or not at all.
import { mkdir, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { inputError, workspacePath } from "../../base/disk/mcp-paths.ts"
import { noteUnfinished } from "../../base/processes/unfinished.ts"

export type FreshFolder = {
  directory: string
  /** From the workspace, written as on this system. */
  relativeDirectory: string
  /** The same with "/" between the parts, as the registry writes it. */
  dir: string
}

export const COPY_NAME = /^[a-z0-9](?:[a-z0-9-]{0,62}[a-z0-9])?$/

/** Makes `<parent>/<name>` in the workspace and fills it; what fails leaves nothing behind. */
export async function inFreshFolder<Result>(
  parent: "templates" | "works",
  name: unknown,
  fill: (folder: FreshFolder) => Promise<Result>,
): Promise<Result> {
  const folder = await createFolder(parent, name)
  const release = noteUnfinished(folder.directory)
  try {
    return await fill(folder)
  } catch (error) {
    await rm(folder.directory, { recursive: true, force: true })
    throw error
  } finally {
    release()
  }
}

async function createFolder(parent: string, name: unknown): Promise<FreshFolder> {
  if (typeof name !== "string" || !COPY_NAME.test(name)) {
    const message = "名称只能由小写字母、数字和短横线组成，长度为 1～64，首尾不能是短横线"
    throw inputError("TEMPLATE_FORK_NAME", message, "name")
  }
  await mkdir(await workspacePath(parent, { mustExist: false, field: "name" }), { recursive: true })
  // Again, now that the parent exists: it may be a link.
  const directory = await workspacePath(join(parent, name), { mustExist: false, field: "name" })
  await mkdir(directory).catch(error => {
    if (error.code !== "EEXIST") throw error
    throw inputError("TEMPLATE_FORK_EXISTS", `目标目录已存在：${directory}；请换一个名称`, "name")
  })
  return { directory, relativeDirectory: join(parent, name), dir: `${parent}/${name}` }
}

export const writeNew = (file: string, text: string) => writeFile(file, text, { flag: "wx" })

export const writeNewJson = (file: string, value: unknown) => writeNew(file, `${JSON.stringify(value, null, 2)}\n`)
