// What every step that reads a project agrees on: which names count, and how it refuses.
import { existsSync, realpathSync, statSync } from "node:fs"
import { basename, dirname, join, relative, resolve, sep } from "node:path"
import { type ErrorKey, errorSaying, type FailureDetails, failure } from "../../../contracts/failure.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { isHiddenBelow } from "../hidden-names.ts"

const GENERATED_FOLDERS = ["node_modules", "out", "build", "dist"]

/** Hidden, installed or built: not written by the project's author. */
export const isSkippedName = (name: string) => name.startsWith(".") || GENERATED_FOLDERS.includes(name)

export const isSourceFile = (file: string) => /\.[cm]?[jt]sx?$/.test(file)
export const isInstalledFile = (file: string) => file.split(sep).includes("node_modules")
export const slashed = (from: string, to: string) => relative(from, to).replaceAll(sep, "/")
export const byName = (a: { name: string }, b: { name: string }) => a.name.localeCompare(b.name)
export const realPath = (path: string): string => realpathSync.native(path)

export function isRegularFile(path: string): boolean {
  try {
    return statSync(path, { throwIfNoEntry: false })?.isFile() ?? false
  } catch {
    // A part of the way is a file, or a link that runs in a circle.
    return false
  }
}

/** Where a path that need not exist yet would really lie. */
export function projectedPath(path: string): string {
  const full = resolve(path)
  if (existsSync(full) || dirname(full) === full) return realPath(full)
  return join(projectedPath(dirname(full)), basename(full))
}

/** The folder and all above it; with a boundary, up to and including that. */
export function foldersUp(folder: string, boundary?: string): string[] {
  const above = dirname(folder)
  return folder === boundary || above === folder ? [folder] : [folder, ...foldersUp(above, boundary)]
}

/** A project, and how far above itself it may read. */
export type Reach = { root: string; readRoot: string }

/** Of a real path. What a repository keeps in hidden files is no source, and not for whoever wrote the project. */
export const isReadable = ({ root, readRoot }: Reach, path: string): boolean =>
  isPathInside(root, path) || (isPathInside(readRoot, path) && !isHiddenBelow(readRoot, path))

export const projectRefusal = (key: ErrorKey, details: FailureDetails = {}) =>
  failure(key, { status: 400, errors: [], ...details })

/** The words tell agents and the log which file it was; one sentence tells people what to do about any of them. */
export const forbidden = (words: string) =>
  errorSaying(words, { code: "CODE_IMPORT_FORBIDDEN", status: 400, errors: [], errorKey: "PROJECT_FILE_OUTSIDE" })
