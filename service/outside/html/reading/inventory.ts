// The files of a project that may be served, and the page that it begins with. A folder is taken whole; a page that was
// opened by itself gets what it names, because its neighbours may be all that the user ever downloaded.
import { lstat, readdir, realpath, stat } from "node:fs/promises"
import { basename, dirname, join, resolve } from "node:path"
import { errorSaying } from "../../../../contracts/failure.ts"
import { isPathInside } from "../../../base/disk/mcp-paths.ts"
import { unlessMissing } from "../../../base/disk/unless-missing.ts"
import { isReviewArtifact } from "../../../notes/video-review-artifacts.ts"
import { isHiddenBelow } from "../../hidden-names.ts"
import { unusableLink } from "../../unusable-link.ts"
import { isPage } from "./markup.ts"
import { reachOf } from "./watch-scope.ts"

/** A linked file stands under its link's name; `path` is always the real one. */
export type HtmlFile = { relative: string; path: string; bytes: number }
export type HtmlProject = {
  root: string
  entry: string
  files: HtmlFile[]
  /** All names that a single page reaches, also those without a file. Null for a folder. */
  watchFiles: string[] | null
}
export type FindFile = (relative: string) => Promise<HtmlFile | undefined>

const SKIPPED = ["node_modules", "out", "build"]
const isSkipped = (name: string) => name.startsWith(".") || SKIPPED.includes(name) || isReviewArtifact(name)

/** `page` is the one that a folder begins with, when that is not for the folder to say. */
export async function htmlProjectFiles(source: string, page?: string): Promise<HtmlProject> {
  if (typeof source !== "string" || !source.trim()) throw new Error("HTML source path is required")
  const chosen = resolve(source)
  if (!(await stat(chosen)).isDirectory()) return pageProject(chosen)
  const root = await realpath(chosen)
  const files = await filesBelow([root], "")
  const names = files.map(({ relative }) => relative)
  const entry = page ?? names.find(name => /^index\.html?$/i.test(name)) ?? names.find(isPage)
  if (!entry || !names.includes(entry) || !isPage(entry)) throw noPage()
  return { root, entry, files, watchFiles: null }
}

async function pageProject(chosen: string): Promise<HtmlProject> {
  const root = await realpath(dirname(chosen))
  const entry = basename(chosen)
  if (!isPathInside(root, await realpath(chosen))) throw new Error("HTML source symlink escapes the project root")
  const find = fileFinder(root)
  if (!isPage(entry) || !(await find(entry))) throw noPage()
  return { root, entry, ...(await reachOf(entry, find)) }
}

const noPage = () =>
  errorSaying("No HTML entry file found in this folder", {
    code: "HTML_PAGE_MISSING",
    errorKey: "HTML_PAGE_MISSING",
    status: 422,
  })

/** `trail` holds the real paths from the root down to the folder that is read. */
async function filesBelow(trail: string[], prefix: string): Promise<HtmlFile[]> {
  const folder = trail[trail.length - 1]
  const names = (await readdir(folder)).filter(name => !isSkipped(name)).sort((a, b) => a.localeCompare(b))
  const found: HtmlFile[][] = []
  for (const name of names) {
    const relative = prefix + name
    const path = await placeOf(join(folder, name))
    if (!path) continue
    if (!isPathInside(trail[0], path))
      throw unusableLink(`HTML symlink escapes the project root: ${relative}`, relative)
    if (trail.includes(path)) throw unusableLink(`HTML symlink cycle: ${relative}`, relative)
    if (isHiddenBelow(trail[0], path)) continue
    const status = await unlessMissing(stat(path))
    if (status?.isDirectory()) found.push(await filesBelow([...trail, path], `${relative}/`))
    else if (status?.isFile()) found.push([{ relative, path, bytes: status.size }])
  }
  return found.flat()
}

/** Editors save through files that come and go: one that is gone since it was listed does not make the project lost. */
async function placeOf(entry: string): Promise<string | undefined> {
  const isLink = (await unlessMissing(lstat(entry)))?.isSymbolicLink()
  return isLink ? unlessMissing(realpath(entry)) : entry
}

/**
 * Finds single files that a whole folder would serve. Names count only as their folders list them: many file systems
 * know a file by others too, in another case or shortened, under which it would not look hidden.
 */
export function fileFinder(root: string): FindFile {
  const listings = new Map<string, Promise<Set<string>>>()
  const found = new Map<string, Promise<HtmlFile | undefined>>()

  function namesIn(folder: string): Promise<Set<string>> {
    const names =
      listings.get(folder) ??
      readdir(folder).then(
        listed => new Set(listed),
        () => new Set<string>(),
      )
    listings.set(folder, names)
    return names
  }

  async function look(relative: string): Promise<HtmlFile | undefined> {
    let place = root
    for (const name of relative.split("/")) {
      if (isSkipped(name) || !(await namesIn(place)).has(name)) return undefined
      place = join(place, name)
    }
    const path = await realpath(place).catch(() => root)
    if (!isPathInside(root, path) || isHiddenBelow(root, path)) return undefined
    const status = await unlessMissing(stat(path))
    return status?.isFile() ? { relative, path, bytes: status.size } : undefined
  }

  return relative => {
    const file = found.get(relative) ?? look(relative)
    found.set(relative, file)
    return file
  }
}
