// Copies of templates and samples go into folders of their own: whole, or not at all.
import { mkdir, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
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
    throw failure("TEMPLATE_FORK_NAME", { path: "name", status: 400 })
  }
  await mkdir(await workspacePath(parent, { mustExist: false, field: "name" }), { recursive: true })
  // Again, now that the parent exists: it may be a link.
  const directory = await workspacePath(join(parent, name), { mustExist: false, field: "name" })
  await mkdir(directory).catch(error => {
    if (error.code !== "EEXIST") throw error
    // Agents can give another name. The page has no field for it: its sentence says what to do with the folder.
    const details = { code: "TEMPLATE_FORK_EXISTS", errorKey: "TEMPLATE_FORK_EXISTS", path: "name", status: 409 }
    throw failure("TEMPLATE_FOLDER_EXISTS", { ...details, params: { folder: directory } })
  })
  return { directory, relativeDirectory: join(parent, name), dir: `${parent}/${name}` }
}

export const writeNew = (file: string, text: string) => writeFile(file, text, { flag: "wx" })

export const writeNewJson = (file: string, value: unknown) => writeNew(file, `${JSON.stringify(value, null, 2)}\n`)
