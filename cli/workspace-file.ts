// Files and folders that a command's arguments name. All of them lie in the workspace.
import { existsSync } from "node:fs"
import { mkdir, realpath } from "node:fs/promises"
import { resolve } from "node:path"
import { refusal } from "../contracts/failure.ts"
import { WORK_ID_PATTERN } from "../service/base/disk/ids.ts"
import { type InputError, isPathInside, workspacePath, workspaceTree } from "../service/base/disk/mcp-paths.ts"
import { workspaceDir } from "../service/base/disk/paths.ts"
import { findExistingPreviewWork } from "../service/workspace/jobs/job-identity.ts"
import { jobPath } from "../service/workspace/jobs/job-store.ts"

/** A relative name counts from the current folder when there is such a file, else from the workspace. */
export async function namedFile(name: string, field: string): Promise<string> {
  // The first file that is named may lie elsewhere: then the answer says where it belongs.
  await mkdir(workspaceDir(), { recursive: true })
  const here = resolve(name)
  try {
    return await workspacePath(existsSync(here) ? here : name, { field })
  } catch (error) {
    const { code } = error as InputError
    const [hint, english] =
      code === "FILE_NOT_FOUND"
        ? [`没有找到 ${name}。`, `${name} was not found.`]
        : [`${here} 不在工作区里。`, `${here} lies outside the workspace.`]
    throw Object.assign(error as InputError, {
      hint: `${hint}工作区是 ${workspaceDir()}，可用 PXN_WORKSPACE 另行指定。`,
      englishHint: `${english} The workspace is ${workspaceDir()}; PXN_WORKSPACE names another.`,
    })
  }
}

export async function namedFolder(name: string, field: string): Promise<string> {
  const folder = await namedFile(name, field)
  await workspaceTree(folder)
  return folder
}

/** The work that a command means: its id, its folder or a file in it, or the source that it was opened from. */
export async function namedWork(name: string): Promise<string> {
  if (WORK_ID_PATTERN.test(name) && existsSync(resolve(jobPath(name), "job.json"))) return name

  const [, id] = /[\\/]jobs[\\/]([^\\/]+)/.exec(existsSync(name) ? resolve(name) : "") ?? []
  if (id && WORK_ID_PATTERN.test(id)) {
    const folder = await namedFile(name, "work")
    if (isPathInside(await workspacePath(`jobs/${id}`), folder)) return id
  }
  if (existsSync(name)) {
    const work = await findExistingPreviewWork(await realpath(name))
    if (work) return work.id
  }
  throw refusal("JOB_NAME_UNKNOWN", { code: "JOB_NOT_FOUND", path: "work", params: { name } })
}
