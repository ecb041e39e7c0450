// What a path stands for: a video, a page, or a project, and the one name by which its work is found again.
import type { Stats } from "node:fs"
import { readdir, realpath, stat } from "node:fs/promises"
import { dirname, join, relative } from "node:path"
import { codeOf, failure } from "../../contracts/failure.ts"
import { isRecord } from "../../contracts/values.ts"
import { readJson } from "../base/common.ts"
import { isFile } from "../base/disk/is-file.ts"
import { isPathInside } from "../base/disk/mcp-paths.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { isVideoName } from "../outside/video/video-inspection.ts"

/** Resolves when the path may be read. */
export type Authorize = (path: string) => unknown

/**
 * The importer gets the path, and the lock and the lookup go by the identity. They differ for a
 * folder with a page: the path is the folder, the identity its page. By that difference
 * openPreviewPath tells an opened folder from a page opened alone.
 */
export interface PreviewSource {
  path: string
  kind: "video" | "html" | "remotion" | "unknown"
  identity: string
  /** The script that was named, relative to its project. */
  entry?: string
}

const SCRIPT = /\.[cm]?[jt]sx?$/i
const PAGE = /\.html?$/i

/** What the system refuses in the user's own files is for the user to mend, and no fault of the workbench. */
export async function readingSource<T>(path: string, reading: Promise<T>): Promise<T> {
  try {
    return await reading
  } catch (error) {
    const { syscall, path: refused } = (error ?? {}) as NodeJS.ErrnoException
    // An error may name the file by the path as given or by the real one, so both count. Errors
    // without a system call and a path, or about a file elsewhere, are thrown on as they are.
    const places = [path, await realpath(path).catch(() => path)]
    if (!syscall || !refused || !places.some(place => isPathInside(place, refused))) throw error
    throw sourceUnavailable(error)
  }
}

export async function previewSource(asked: string, authorize: Authorize): Promise<PreviewSource> {
  // Comes before lookAt, which already touches the disk.
  await authorize(asked)
  const { path, found } = await lookAt(asked)
  return readingSource(path, kindOfSource(path, found, authorize))
}

async function kindOfSource(path: string, found: Stats, authorize: Authorize): Promise<PreviewSource> {
  if (found.isDirectory()) {
    // Asked before looking for a page: a project that also has an index.html stays a project.
    if (await isRemotionProject(path)) return { path, kind: "remotion", identity: path }
    try {
      // Named after its page, the folder shares one work with that page, also when the page is
      // reached through a link.
      return { path, kind: "html", identity: await realpath(await entryPage(path)) }
    } catch (error) {
      // Only a missing page is explained by the manifest. Without a manifest, or after any other
      // failure, the first error stands.
      throw codeOf(error) === "HTML_PAGE_MISSING" ? ((await projectFault(path)) ?? error) : error
    }
  }
  if (!found.isFile()) return { path, kind: "unknown", identity: path }
  if (SCRIPT.test(path)) {
    const root = await packageRoot(path)
    // The project is wider than the script that was allowed, so it needs a permission of its own.
    // For /p/src/Root.tsx with /p/package.json that is /p, and the entry is src/Root.tsx.
    await authorize(root)
    return { path: root, kind: "remotion", identity: root, entry: relative(root, path) }
  }
  if (isVideoName(path)) return { path, kind: "video", identity: path }
  // An unknown kind is no error yet; createWork refuses it when no work is found.
  return { path, kind: PAGE.test(path) ? "html" : "unknown", identity: path }
}

async function lookAt(asked: string) {
  try {
    const path = await realpath(asked)
    return { path, found: await stat(path) }
  } catch (cause) {
    throw sourceUnavailable(cause)
  }
}

export function sourceUnavailable(cause?: unknown): Error {
  return failure("PREVIEW_SOURCE_UNAVAILABLE", { status: 400, cause })
}

async function packageRoot(script: string): Promise<string> {
  // Ends by returning or throwing. Only the root of the disk is its own parent, and it is still
  // searched before the failure.
  for (let folder = dirname(script); ; folder = dirname(folder)) {
    if (await isFile(join(folder, "package.json"))) return folder
    if (folder !== dirname(folder)) continue
    throw failure("PREVIEW_PROJECT_ROOT", { code: "PREVIEW_PATH_INVALID", status: 400 })
  }
}

async function isRemotionProject(folder: string): Promise<boolean> {
  // A missing or broken manifest just means no here; projectFault reads it again to tell the two
  // apart.
  const manifest = await readJson(join(folder, "package.json")).catch(() => null)
  if (!isRecord(manifest)) return false
  const packages = [manifest.dependencies, manifest.devDependencies].filter(isRecord).flatMap(Object.keys)
  const usesPackage = packages.some(name => name === "remotion" || name.startsWith("@remotion/"))
  // A mention anywhere in the scripts is enough, as in "npx remotion render". Without the empty
  // object, a manifest with no scripts would make stringify answer undefined and includes throw.
  return usesPackage || JSON.stringify(manifest.scripts ?? {}).includes("remotion")
}

/** Why a folder was not taken for the project that its package.json makes it look like. */
async function projectFault(folder: string): Promise<Error | undefined> {
  try {
    if (!(await unlessMissing(readJson(join(folder, "package.json"))))) return undefined
  } catch (cause) {
    // Only a syntax error is the manifest's own fault; after other failures to read it the caller
    // keeps its error about the page.
    if (!(cause instanceof SyntaxError)) return undefined
    return failure("PROJECT_MANIFEST_BROKEN", { params: { reason: cause.message }, status: 422 })
  }
  // Reached when the manifest can be read but isRemotionProject found no sign of Remotion in it.
  return failure("PROJECT_FRAMEWORK_UNLISTED", {
    status: 422,
    hint: "如果这是 Remotion 工程，用 --entry 指定调用 registerRoot 的文件，例如 --entry src/index.ts。",
    englishHint: "In the terminal, --entry names that file, for example --entry src/index.ts.",
  })
}

async function entryPage(folder: string): Promise<string> {
  // With both index.html and index.htm present, the one that readdir lists first is taken. The
  // project search below runs only when there is neither.
  const index = (await readdir(folder)).find(name => /^index\.html?$/i.test(name))
  if (index) return join(folder, index)
  const { htmlProjectFiles } = await import("../outside/html/html-project.ts")
  const { root, entry } = await htmlProjectFiles(folder)
  return join(root, entry)
}
