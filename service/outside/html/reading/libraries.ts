// Well-known libraries by their public addresses, and the copies of them that the application ships.
import { readFileSync, realpathSync } from "node:fs"
import { join } from "node:path"
import type { HtmlLibraryMapping } from "../../../../contracts/work/html-report.ts"
import { isPathInside } from "../../../base/disk/mcp-paths.ts"
import { appDir, unpackedPath } from "../../../base/disk/paths.ts"

/**
 * Maps the address of a library build on a public CDN to the matching file of the package
 * installed with the application. `bundledHtmlLibrary` lets `requestedFile` split the address into
 * library, version and file, checks the file against `DISTRIBUTIONS`, and only then reads the
 * package on disk. Null at any of these stages means that no shipped copy fits. `libraryForUrl`
 * stands apart: it gives a label from the text of an address and touches no disk.
 */
type Library = HtmlLibraryMapping["library"]

export const LIBRARIES_FOLDER = ".zr-html/libraries"

/**
 * The name must stand between separators or at either end of the text: `d3` is found in `/d3@7/`
 * and in `d3.min.js`, but not in `/gd3x/`.
 */
const word = (name: string): [string, RegExp] => [name, new RegExp(`(?:^|[/@.-])${name}(?:[/@.-]|$)`, "i")]

const LABELS: [string, RegExp][] = [
  ["Google Fonts", /fonts\.(?:googleapis|gstatic)\.com/i],
  ...["gsap", "three", "p5", "d3"].map(word),
  ["katex", /katex/i],
  ["lottie", /lottie/i],
  ["tailwind", /tailwind/i],
  ["anime", /anime(?:js|[/@.-])/i],
]

/**
 * The first form that fits wins, so the order of `LABELS` decides for an address that holds two
 * names.
 */
export const libraryForUrl = (value: string): string | undefined => LABELS.find(([, form]) => form.test(value))?.[0]

const DISTRIBUTIONS: Record<Library, RegExp> = {
  // Import maps name the folder of the addons, and scripts the single ones in it.
  three: /^(?:build\/three(?:\.(?:min|module|core|tsl|webgpu|webgpu\.nodes))?\.js|examples\/jsm\/(?:[\w./-]+\.js)?)$/,
  p5: /^lib\/p5(?:\.webgpu)?(?:\.esm)?(?:\.min)?\.js$/,
  katex:
    /^dist\/(?:katex\.mjs|(?:katex(?:-swap)?|contrib\/(?:auto-render|copy-tex|mhchem|mathtex-script-type))(?:\.min)?\.(?:js|css))$/,
}
/**
 * Addresses at cdnjs leave out the package's folder: `p5.js/1.9.0/p5.min.js` has to become
 * `lib/p5.min.js` before `DISTRIBUTIONS` can match it.
 */
const FOLDERS: Record<Library, string> = { three: "build", p5: "lib", katex: "dist" }

export const withScheme = (address: string) => (address.startsWith("//") ? `https:${address}` : address)

export function bundledHtmlLibrary(value: string): HtmlLibraryMapping | null {
  const asked = requestedFile(withScheme(value.trim()))
  if (!asked || !DISTRIBUTIONS[asked.library].test(asked.file)) return null
  const { library, requestedVersion, file } = asked
  // Three has stopped publishing these builds: one is made from its module.
  const browserGlobal = /^build\/three(?:\.min)?\.js$/.test(file)
  // `distribution` is the file read from the package, `localPath` the name it goes by in the
  // project. For `build/three.min.js` these are `build/three.module.js` and a path ending in
  // `build/three-global.js`.
  const distribution = browserGlobal ? "build/three.module.js" : file
  try {
    // Links are resolved here and for the file below, so that the check compares real paths. A
    // package or file that isn't installed throws, which ends in null too.
    const packageRoot = realpathSync(join(unpackedPath(appDir()), "node_modules", library))
    const version = String(JSON.parse(readFileSync(join(packageRoot, "package.json"), "utf8")).version)
    if (!isPathInside(packageRoot, realpathSync(join(packageRoot, distribution)))) return null
    const localPath = `${LIBRARIES_FOLDER}/${library}/${browserGlobal ? "build/three-global.js" : distribution}`
    const versionChanged = requestedVersion !== version
    return { library, requestedVersion, version, distribution, packageRoot, localPath, versionChanged, browserGlobal }
  } catch {
    // The address is then reported like any other that leads outside.
    return null
  }
}

function requestedFile(address: string): { library: Library; requestedVersion: string | null; file: string } | null {
  if (!URL.canParse(address)) return null
  const { protocol, username, password, port, search, hostname, pathname } = new URL(address)
  if (!/^https?:$/.test(protocol) || username || password || port || search) return null
  if (hostname === "cdn.jsdelivr.net" || hostname === "unpkg.com") {
    const [, name, version = null, file] = /^(?:\/npm)?\/(three|p5|katex)(?:@([^/]+))?\/(.+)$/.exec(pathname) ?? []
    return name ? { library: name as Library, requestedVersion: version, file } : null
  }
  if (hostname !== "cdnjs.cloudflare.com") return null
  const [, name, version, file] = /^\/ajax\/libs\/((?:three|p5)(?:\.js)?|katex)\/([^/]+)\/(.+)$/i.exec(pathname) ?? []
  if (!name) return null
  const library = name.toLowerCase().replace(".js", "") as Library
  return { library, requestedVersion: version, file: `${FOLDERS[library]}/${file}` }
}
