// The files of a project that may be served, and the page that it begins with.
import { lstat, readdir, realpath, stat } from "node:fs/promises"
import { basename, dirname, join, resolve } from "node:path"
import { isPathInside } from "../../../base/disk/mcp-paths.ts"
import { unlessMissing } from "../../../base/disk/unless-missing.ts"
import { isReviewArtifact } from "../../../notes/video-review-artifacts.ts"
import { isPage } from "./markup.ts"

/** A linked file stands under its link's name; `path` is always the real one. */
export type HtmlFile = { relative: string; path: string; bytes: number }
export type HtmlProject = { root: string; entry: string; files: HtmlFile[] }

const SKIPPED = ["node_modules", "out", "build"]
const isSkipped = (name: string) => name.startsWith(".") || SKIPPED.includes(name) || isReviewArtifact(name)

export async function htmlProjectFiles(source: string): Promise<HtmlProject> {
  if (typeof source !== "string" || !source.trim()) throw new Error("HTML source path is required")
  const chosen = resolve(source)
  const isFolder = (await stat(chosen)).isDirectory()
  const root = await realpath(isFolder ? chosen : dirname(chosen))
  if (!isFolder && !isPathInside(root, await realpath(chosen))) {
    throw new Error("HTML source symlink escapes the project root")
  }
  const files = await filesBelow([root], "")
  const names = files.map(({ relative }) => relative)
  const entry = isFolder ? (names.find(name => /^index\.html?$/i.test(name)) ?? names.find(isPage)) : basename(chosen)
  if (!entry || !names.includes(entry) || !isPage(entry)) throw new Error("No HTML entry file found in this folder")
  return { root, entry, files }
}

/** `trail` holds the real paths from the root down to the folder that is read. */
async function filesBelow(trail: string[], prefix: string): Promise<HtmlFile[]> {
  const folder = trail[trail.length - 1]
  const names = (await readdir(folder)).filter(name => !isSkipped(name)).sort((a, b) => a.localeCompare(b))
  const found: HtmlFile[][] = []
  for (const name of names) {
    const relative = prefix + name
    const path = await placeOf(join(folder, name))
    if (!path) continue
    if (!isPathInside(trail[0], path)) throw new Error(`HTML symlink escapes the project root: ${relative}`)
    if (trail.includes(path)) throw new Error(`HTML symlink cycle: ${relative}`)
    const status = await unlessMissing(stat(path))
    if (status?.isDirectory()) found.push(await filesBelow([...trail, path], `${relative}/`))
    else if (status?.isFile()) found.push([{ relative, path, bytes: status.size }])
  }
  return found.flat()
}

/** Editors save through files that come and go: one that is gone since it was listed does not make the project lost. */
async function placeOf(entry: string): Promise<string | undefined> {
  const isLink = (await unlessMissing(lstat(entry)))?.isSymbolicLink()
  return isLink ? realpath(entry) : entry
}
