// Paths from agents and users name something inside the workspace, also after every link on the way was followed.
import { lstat, readdir, realpath } from "node:fs/promises"
import path from "node:path"
import { codeOf, type ErrorKey, errorSaying, failure } from "../../../contracts/failure.ts"
import { workspaceDir } from "./paths.ts"
import { unlessMissing } from "./unless-missing.ts"

export interface InputError extends Error {
  code: string
  /** The caller's field that held the bad value. */
  path: string
}

/** An id or a path that is refused, in words of the caller's own. Those of the catalogue come from `failure`. */
export function inputError(code: string, message: string, field = ""): InputError {
  return errorSaying(message, { code, path: field })
}

export function isPathInside(base: string, file: string, pathApi: path.PlatformPath = path): boolean {
  const normal = (value: string) => {
    const absolute = pathApi.resolve(value)
    return pathApi.sep === "\\" ? absolute.toLowerCase() : absolute
  }
  const root = normal(base)
  const target = normal(file)
  return target === root || target.startsWith(root.endsWith(pathApi.sep) ? root : root + pathApi.sep)
}

/** Inside the folder, and not the folder itself. */
export function isPathBelow(folder: string, file: string): boolean {
  return isPathInside(folder, file) && path.relative(folder, file) !== ""
}

interface WorkspacePathOptions {
  mustExist?: boolean
  field?: string
  platform?: NodeJS.Platform
}

/** The absolute path inside the workspace that `value` names; without `mustExist` it may not exist yet. */
export async function workspacePath(
  value: string,
  { mustExist = true, field = "filePath", platform = process.platform }: WorkspacePathOptions = {},
): Promise<string> {
  // The status is for each door to choose.
  const refuse = (key: ErrorKey) => failure(key, { code: "PATH_OUTSIDE_WORKSPACE", path: field })
  if (!isLocalPath(value, platform)) throw refuse("PATH_NOT_LOCAL")

  const root = path.resolve(workspaceDir())
  const target = path.resolve(root, value)
  const realRoot = await realpath(root)
  if (!isPathInside(root, target) && !isPathInside(realRoot, target)) throw refuse("PATH_OUTSIDE_WORKSPACE")

  const existing = await deepestExisting(target, refuse)
  if (!isPathInside(realRoot, existing.real)) throw refuse("PATH_LINK_OUTSIDE")
  // On the real path, so that two names of one folder compare equal.
  const canonical = path.join(existing.real, path.relative(existing.part, target))
  if (!isPathInside(realRoot, canonical)) throw refuse("PATH_OUTSIDE_WORKSPACE")
  if (mustExist && existing.part !== target) throw failure("FILE_NOT_FOUND", { path: field })
  return canonical
}

function isLocalPath(value: unknown, platform: NodeJS.Platform): value is string {
  if (typeof value !== "string" || value === "" || value.includes("\0")) return false
  if (value.split(/[\\/]/).includes("..")) return false
  // A drive without a separator after it is relative to that drive's current folder.
  return platform === "win32" ? !/^[a-zA-Z]:(?![\\/])/.test(value) : !/^[a-zA-Z]:|\\/.test(value)
}

async function deepestExisting(target: string, refuse: (key: ErrorKey) => Error) {
  for (let part = target; ; part = path.dirname(part)) {
    try {
      return { part, real: await realpath(part) }
    } catch (error) {
      if (!isMissing(error)) throw error
      // Below a link that leads nowhere a missing file is no ordinary missing file: the link may lead anywhere later.
      if (await isLink(part)) throw refuse("PATH_LINK_BROKEN")
      if (part === path.dirname(part)) throw error
    }
  }
}

async function isLink(file: string): Promise<boolean> {
  try {
    return (await lstat(file)).isSymbolicLink()
  } catch (error) {
    if (isMissing(error)) return false
    throw error
  }
}

/** Before outputs are overwritten: nothing below the folder may lead out of the workspace. */
export async function workspaceTree(directory: string): Promise<void> {
  const visited = new Set<string>()
  const visit = async (entry: string): Promise<void> => {
    const confined = await workspacePath(entry, { mustExist: false })
    if (visited.has(confined)) return
    visited.add(confined)
    // Others may be at work below it: their locks and temporary files come and go.
    for (const name of (await unlessMissing(readdir(confined))) ?? []) await visit(path.join(confined, name))
  }
  await visit(directory)
}

function isMissing(error: unknown): boolean {
  return codeOf(error) === "ENOENT"
}
