// Paths from agents and users name something inside the workspace, also after every link on the way was followed.
import { lstat, readdir, realpath } from "node:fs/promises"
import path from "node:path"
import { codeOf, failure } from "../messages/failure.ts"
import { workspaceDir } from "./paths.ts"
import { unlessMissing } from "./unless-missing.ts"

export interface InputError extends Error {
  code: string
  /** The caller's field that held the bad value. */
  path: string
}

/** Refused input. Its status is for each door to choose. */
export function inputError(code: string, message: string, field = ""): InputError {
  return failure(message, { code, path: field })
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

export interface WorkspacePathOptions {
  mustExist?: boolean
  field?: string
  platform?: NodeJS.Platform
}

/** The absolute path inside the workspace that `value` names; without `mustExist` it may not exist yet. */
export async function workspacePath(
  value: string,
  { mustExist = true, field = "filePath", platform = process.platform }: WorkspacePathOptions = {},
): Promise<string> {
  const refusal = (message: string) => inputError("PATH_OUTSIDE_WORKSPACE", message, field)
  if (!isLocalPath(value, platform)) throw refusal("路径不能包含 ..、非本机路径格式或越出工作区")

  const root = path.resolve(workspaceDir())
  const target = path.resolve(root, value)
  const realRoot = await realpath(root)
  if (!isPathInside(root, target) && !isPathInside(realRoot, target)) throw refusal("只允许访问当前工作区内的路径")

  const existing = await deepestExisting(target, refusal)
  if (!isPathInside(realRoot, existing.real)) throw refusal("路径或符号链接指向工作区之外")
  // On the real path, so that two names of one folder compare equal.
  const canonical = path.join(existing.real, path.relative(existing.part, target))
  if (!isPathInside(realRoot, canonical)) throw refusal("只允许访问当前工作区内的路径")
  if (mustExist && existing.part !== target) throw inputError("FILE_NOT_FOUND", "工作区文件不存在", field)
  return canonical
}

function isLocalPath(value: unknown, platform: NodeJS.Platform): value is string {
  if (typeof value !== "string" || value === "" || value.includes("\0")) return false
  if (value.split(/[\\/]/).includes("..")) return false
  // A drive without a separator after it is relative to that drive's current folder.
  return platform === "win32" ? !/^[a-zA-Z]:(?![\\/])/.test(value) : !/^[a-zA-Z]:|\\/.test(value)
}

async function deepestExisting(target: string, refusal: (message: string) => Error) {
  for (let part = target; ; part = path.dirname(part)) {
    try {
      return { part, real: await realpath(part) }
    } catch (error) {
      if (!isMissing(error)) throw error
      // Below a link that leads nowhere a missing file is no ordinary missing file: the link may lead anywhere later.
      if (await isLink(part)) throw refusal("不能访问无法解析的符号链接")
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
