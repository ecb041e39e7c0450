// Which programs draw and encode: those installed with a packaged application, or what a development machine has.
import { existsSync, readFileSync } from "node:fs"
import path from "node:path"
import { appDir, isPackagedApp, unpackedPath } from "../../base/disk/paths.ts"

export const IMAGE_TOOLS_VERSION = "7.1.5"

type Exists = (file: string) => boolean

interface RenderPathOptions {
  platform?: NodeJS.Platform
  arch?: string
  exists?: Exists
  /** What the environment asks for; the choice that a packaged application was built with comes first. */
  renderer?: string
}

/**
 * A field left out means that no packaged program is named for it.
 */
export interface RenderPaths {
  binariesDirectory?: string
  browserExecutable?: string
}

interface ImageTools {
  ffmpeg: string
  ffprobe: string
}

/**
 * Goes through the unpacked folder, because programs can't be started from inside the packed
 * archive.
 */
const binaries = (appFolder: string, ...names: string[]) =>
  path.join(unpackedPath(appFolder), "desktop", "dist", "binaries", ...names)
const program = (name: string, platform: NodeJS.Platform) => (platform === "win32" ? `${name}.exe` : name)

/**
 * Throws for every other pair, so win32 with arm64 fails while darwin with arm64 gives
 * `compositor-darwin-arm64`.
 */
export function compositorPackage(platform: NodeJS.Platform = process.platform, arch: string = process.arch): string {
  const isEither = arch === "arm64" || arch === "x64"
  if (platform === "win32" && arch === "x64") return "compositor-win32-x64-msvc"
  if (platform === "darwin" && isEither) return `compositor-darwin-${arch}`
  if (platform === "linux" && isEither) return `compositor-linux-${arch}-gnu`
  throw new Error(`Unsupported render platform: ${platform}/${arch}`)
}

/**
 * The marker can only switch Electron on. With another value in it, or no marker, the argument
 * decides, and the environment variable steps in when that is undefined. Broken JSON in the marker
 * throws.
 */
export function usesElectronRenderer(appFolder: string, renderer = process.env.QUENLOMIR_RENDERER): boolean {
  const marker = binaries(appFolder, "render.json")
  if (existsSync(marker) && JSON.parse(readFileSync(marker, "utf8")).renderer === "electron") return true
  return renderer === "electron"
}

export function resolveRenderPaths(appFolder: string, options: RenderPathOptions = {}): RenderPaths {
  const { platform = process.platform, arch = process.arch, exists = existsSync, renderer } = options
  // Worked out before any file is looked for, so an unsupported platform throws even in a checkout
  // with nothing installed.
  const binariesDirectory = binaries(appFolder, compositorPackage(platform, arch))
  // The running source tree encodes with the tools on the PATH, whatever draws its frames.
  const isOwnSources = appFolder === appDir() && !isInstalled(appFolder, exists)
  if (usesElectronRenderer(appFolder, renderer) && !isOwnSources) {
    // Only the compositor is required on this path; the result names no browser executable.
    if (!exists(binariesDirectory)) {
      throw new Error("Electron render compositor is missing; reinstall the application.")
    }
    return { binariesDirectory }
  }
  // Without an installation a missing compositor is no error: the empty result leaves the choice
  // to the caller.
  if (!isInstalled(appFolder, exists)) return exists(binariesDirectory) ? { binariesDirectory } : {}

  const browserExecutable = binaries(appFolder, "browser", program("chrome-headless-shell", platform))
  // An installed application needs both. Half an installation is reported as damage and not
  // patched up with tools of the machine.
  if (!exists(browserExecutable) || !exists(binariesDirectory)) {
    throw new Error("Packaged render binaries are missing; reinstall the application.")
  }
  return { browserExecutable, binariesDirectory }
}

export function imageToolsCache(appFolder: string): string {
  // On 64-bit Intel Linux this gives `7.1.5-linux-x64`, so another version or machine type gets
  // its own folder.
  const name = `${IMAGE_TOOLS_VERSION}-${process.platform}-${process.arch}`
  return path.join(appFolder, ".cache", "desktop-image-tools", name)
}

export function resolveImageTools(
  appFolder: string,
  { exists = existsSync, platform = process.platform }: Pick<RenderPathOptions, "exists" | "platform"> = {},
): ImageTools {
  const isPackaged = isInstalled(appFolder, exists)
  const folder = isPackaged ? binaries(appFolder, "image-tools") : imageToolsCache(appFolder)
  const ffmpeg = path.join(folder, program("ffmpeg", platform))
  const ffprobe = path.join(folder, program("ffprobe", platform))
  // The two count only as a pair. If one is missing, a checkout falls back to both bare names,
  // which are looked up on the PATH, and never mixes the sources.
  if (exists(ffmpeg) && exists(ffprobe)) return { ffmpeg, ffprobe }
  if (isPackaged) throw new Error("Packaged image validation tools are missing; reinstall the application.")
  return { ffmpeg: "ffmpeg", ffprobe: "ffprobe" }
}

/** For the environment of a packaged application; a development machine looks its tools up on the PATH. */
export function mediaToolEnvironment(appFolder: string, options: RenderPathOptions = {}): Record<string, string> {
  const { exists = existsSync, platform = process.platform } = options
  if (!isInstalled(appFolder, exists)) return {}
  // Runs before the render paths, so when both are damaged the error speaks of the image tools.
  const { ffmpeg, ffprobe } = resolveImageTools(appFolder, options)
  // The default only satisfies the optional type: for an installed application
  // `resolveRenderPaths` either returns this folder or throws.
  const { binariesDirectory = "" } = resolveRenderPaths(appFolder, options)
  return {
    QUENLOMIR_FFMPEG: ffmpeg,
    QUENLOMIR_FFPROBE: ffprobe,
    // The image tools are built without the encoders for films.
    QUENLOMIR_VIDEO_FFMPEG: path.join(binariesDirectory, program("ffmpeg", platform)),
  }
}

function isInstalled(appFolder: string, exists: Exists): boolean {
  // One sign is enough. A plain folder with `render.json` among its binaries counts as installed
  // even when its path is not that of a packaged application.
  return isPackagedApp(appFolder) || ["browser.json", "render.json"].some(name => exists(binaries(appFolder, name)))
}
