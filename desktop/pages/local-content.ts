// What the desktop window may load, where it may go, and what it may be allowed.
import { realpath, stat } from "node:fs/promises"
import { join } from "node:path"
import { BROWSER_SHARED_FILES } from "../../contracts/app-constants.ts"
import { errorSaying } from "../../contracts/failure.ts"
import { HELP_FILES } from "../../contracts/workbench/help.ts"
import { assetFile, libraryRoot } from "../../service/assets/library/asset-library.ts"
import { isFile } from "../../service/base/disk/is-file.ts"
import { isPathInside } from "../../service/base/disk/mcp-paths.ts"
import served from "./workbench-files.json" with { type: "json" }

export { desktopCsp, localFileResponse } from "./file-response.ts"
/**
 * Scheme and host are compared again in pageAddress, so a change here has to be made there too.
 */
export const desktopOrigin = "quenlomir://app"
export const WORKBENCH_FILES: readonly string[] = Object.freeze(served)

/** `built`: where a source tree keeps what is built for the pages; an installation has it in `app`. */
export type Roots = { app: string; workspace: string; built?: string }
/** The file is the rest of the path below this folder, and no link may lead out of it. */
type Place = { folder: string; rest: string }

/**
 * Names exactly the files of a work that a page may load; others, such as job.json, fall through
 * to a refusal. The first group is the work's id, the second the file below it, as in "w" and
 * "frames/scene-01.jpg".
 */
const WORK_FILE =
  /^jobs\/([\w-]{1,100})\/(preview\.mp4|share\.png|cover\.jpg|captions\.srt|script\.md|(report|storyboard|project)\.json|source\.txt|frames\/scene-\d{2,3}\.jpg)$/
/**
 * "T01-zh-Hant.webp" fits: one letter with its digits, then an optional language and an optional
 * script or region.
 */
const COVER = /^(S\d{3}|T\d{2})(-[a-z]{2}(-[A-Za-z]{2,4})?)?\.webp$/
/**
 * Either the index or one file in a language folder, such as "pt-BR/first-run.json". Deeper paths
 * don't fit.
 */
const DICTIONARY = /^(index|[a-z]{2,3}(-[A-Za-z0-9]{2,8})*\/[a-z][a-z-]{0,40})\.json$/
const WORKBENCH = ["/", "/index.html"]
const DOCUMENTS = [...WORKBENCH, "/privacy.html", "/help/index.html"]

/**
 * One answer for all refusals, so a page can't tell a forbidden file from an absent one. It is a
 * function so that each error is made where it is thrown.
 */
const refused = () => errorSaying("Not found", { code: "NOT_FOUND", status: 404 })
const oneOf = (names: readonly string[]) => (name: string) => names.includes(name)

/**
 * Turns an address into a real file path or rejects. The path is decoded once and checked by
 * segments before any rule sees it; then come library assets, the listed page files, and last the
 * folders of placeOf.
 */
export async function localContentPath(url: string, roots: Roots): Promise<string> {
  const address = pageAddress(url)
  if (!address) throw refused()
  // Decoding must come before the check below: "..%2F..%2Fjobs" is one segment to the URL parser
  // and shows its ".." only afterwards. A malformed escape such as %zz throws here, which rejects
  // the call.
  const path = address.pathname === "/" ? "index.html" : decodeURIComponent(address.pathname).slice(1)
  // Refuses empty segments, "." and "..", and those with a backslash, a colon or a null character,
  // which could mean something else to the file system.
  if (path.split("/").some(segment => /^\.{0,2}$|[\\:\0]/.test(segment))) throw refused()
  const asset = /^asset-files\/([\w-]{1,100})$/.exec(path)?.[1]
  if (asset) return libraryFile(asset, roots.workspace)
  if (WORKBENCH_FILES.includes(path)) return pageFile(path, roots)
  const place = placeOf(path, roots)
  if (!place) throw refused()
  return confined(place.folder, join(place.folder, place.rest))
}

/** Built scripts stand apart from the files that are served as they were written. */
export async function pageFile(name: string, { app, built = app }: Roots): Promise<string> {
  // The built copy wins when it exists; otherwise the file is taken from `app`. Without a separate
  // `built` both are the same folder.
  const folder = join((await isFile(join(built, "web", name))) ? built : app, "web")
  return confined(folder, join(folder, name))
}

/**
 * Decides by name alone and touches no disk. The caller still has to confine the result, since a
 * link may lead elsewhere.
 */
function placeOf(path: string, { app, workspace, built = app }: Roots): Place | undefined {
  const [, id, file] = WORK_FILE.exec(path) ?? []
  if (id) return { folder: join(workspace, "jobs"), rest: `${id}/${file}` }
  const rules: [prefix: string, folder: string, isServed?: (rest: string) => boolean][] = [
    ["music/library/", join(app, "public/music/library")],
    ["samples/covers/", join(app, "templates/samples/covers"), name => COVER.test(name)],
    ["assets/", join(workspace, "public/assets")],
    ["library/", join(workspace, "public/library")],
    ["music/", join(workspace, "public/music")],
    ["voices/", join(workspace, "public/voices")],
    ["help/", join(app, "help"), oneOf(HELP_FILES)],
    ["shared/browser/", join(built, "shared/browser"), oneOf(BROWSER_SHARED_FILES)],
    ["locales/", join(app, "web/locales"), name => DICTIONARY.test(name)],
    ["fonts/", join(app, "public/fonts"), oneOf(["noto-sans-latin.woff2"])],
  ]
  // The first rule that fits decides, so "music/library/" must stay above "music/". Otherwise the
  // supplied library would be looked for in the workspace. A prefix without a test of its own
  // serves whatever lies below it.
  for (const [prefix, folder, isServed = () => true] of rules) {
    const rest = path.slice(prefix.length)
    if (path.startsWith(prefix) && isServed(rest)) return { folder, rest }
  }
  return undefined
}

/**
 * Both sides are resolved before they are compared, so a link inside the folder that points
 * outside is refused. Folders are refused as well, and a missing file rejects in realpath.
 */
async function confined(folder: string, file: string): Promise<string> {
  const [root, real] = await Promise.all([realpath(folder), realpath(file)])
  if (!isPathInside(root, real) || !(await stat(real)).isFile()) throw refused()
  return real
}

async function libraryFile(id: string, workspace: string): Promise<string> {
  const library = await realpath(libraryRoot())
  // assetFile takes no workspace, so this makes sure that the library it reads is the one of the
  // given workspace.
  if (library !== (await realpath(join(workspace, "assets")))) throw refused()
  const file = await assetFile(id)
  await confined(library, file)
  return file
}

/** The address, when it parses and names no user. */
function plainAddress(url: string): URL | undefined {
  const address = URL.canParse(url) ? new URL(url) : undefined
  return address?.username || address?.password ? undefined : address
}

/**
 * Compares scheme and host, because the origin of an address with a custom scheme is the text
 * "null" and would tell nothing apart.
 */
export function pageAddress(url: string): URL | undefined {
  const address = plainAddress(url)
  return address?.protocol === "quenlomir:" && address.host === "app" ? address : undefined
}

/**
 * Query and fragment don't count, so "/?job=w" is still "/". An address that isn't the window's
 * own becomes "", which is in neither list.
 */
const isAmong = (paths: string[], url: string) => paths.includes(pageAddress(url)?.pathname ?? "")

export const isDesktopDocument = (url: string) => isAmong(WORKBENCH, url)
/**
 * Both ends must be documents, so a page that is none of them can't send the window anywhere, not
 * even to the workbench.
 */
export const isAllowedDesktopNavigation = (from: string, to: string) =>
  isAmong(DOCUMENTS, from) && isAmong(DOCUMENTS, to)

export function allowsDesktopPermission(permission: string, url: string, liveOrigin = ""): boolean {
  // The bare origin is compared by itself: with a custom scheme its path is empty and not "/", so
  // isDesktopDocument would say no.
  if (permission === "clipboard-sanitized-write") return url === desktopOrigin || isDesktopDocument(url)
  if (permission !== "fullscreen") return false
  // Without a live origin just the window's own pages qualify. Otherwise the whole origin must be
  // equal, port included.
  return isDesktopDocument(url) || (Boolean(liveOrigin) && plainAddress(url)?.origin === liveOrigin)
}
