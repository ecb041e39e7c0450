// Where everything lives. Folders follow the environment of the moment: nothing that depends on it is kept.
import { existsSync } from "node:fs"
import { homedir } from "node:os"
import path from "node:path"
import { fileURLToPath } from "node:url"
import { APP_USER_DATA_NAME, LEGACY_APP_DIR_NAME } from "../../../contracts/app-constants.ts"
import { refusal } from "../../../contracts/failure.ts"
import { appUserDataDir, brandDir } from "./app-paths.ts"
import { WORK_ID_PATTERN } from "./ids.ts"

export { APP_USER_DATA_NAME, appUserDataDir, brandDir, LEGACY_APP_DIR_NAME }

/** The packed, read-only folder of an installed application. Files that outside programs read lie in its twin. */
export const APP_ARCHIVE = "app.pack"
const ARCHIVE_COMPONENT = /(^|[\\/])app\.pack(?=[\\/]|$)/

interface FolderOptions {
  env?: NodeJS.ProcessEnv
  root?: string
  platform?: NodeJS.Platform
  home?: string
  exists?: (path: string) => boolean
}

let applicationRoot: string | undefined

/** The nearest folder above the running module that holds the installed defaults: the source tree or an installation. */
export function appDir(): string {
  applicationRoot ??= findApplicationRoot(path.dirname(fileURLToPath(import.meta.url)))
  return applicationRoot
}

function findApplicationRoot(from: string): string {
  for (let folder = from; ; folder = path.dirname(folder)) {
    if (existsSync(path.join(folder, "config", "settings.json"))) return folder
    if (folder === path.dirname(folder)) throw new Error(`no config/settings.json above ${from}`)
  }
}

export function isPackagedApp(root = appDir()): boolean {
  return ARCHIVE_COMPONENT.test(root)
}

/** The same file in the unpacked twin of the archive; other paths stay as they are. */
export function unpackedPath(file: string): string {
  return file.replace(ARCHIVE_COMPONENT, `$1${APP_ARCHIVE}.unpacked`)
}

export function devRootDir({ platform = process.platform, home = homedir() }: FolderOptions = {}): string {
  const { join } = rules(platform)
  return platform === "darwin" ? join(home, "AI Work", "sorvane-dev") : join(home, "sorvane-dev")
}

export function resolveWorkspaceDir(options: FolderOptions = {}): string {
  const { env = process.env, root = appDir(), platform = process.platform } = options
  if (env.PXN_WORKSPACE) return rules(platform).resolve(env.PXN_WORKSPACE)
  // Only a command or agent server started by hand gets here: the desktop application sets the variable first.
  if (isPackagedApp(root)) return root
  return rules(platform).join(devRootDir(options), "workspace")
}

export function resolveDataDir(options: FolderOptions = {}): string {
  const { env = process.env, root = appDir(), platform = process.platform, home, exists } = options
  if (env.PXN_DATA) return rules(platform).resolve(env.PXN_DATA)
  if (isPackagedApp(root)) return appUserDataDir({ env, platform, home, exists })
  return rules(platform).join(devRootDir(options), "data")
}

function rules(platform: NodeJS.Platform) {
  return platform === "win32" ? path.win32 : path.posix
}

export const workspaceDir = () => resolveWorkspaceDir()
export const jobsDir = () => path.join(workspaceDir(), "jobs")
export const publicDir = () => path.join(workspaceDir(), "public")
export const publicJobsDir = () => path.join(publicDir(), "jobs")
export const inboxDir = () => path.join(workspaceDir(), "inbox")

export const dataDir = () => resolveDataDir()
export const voiceCacheDir = () => path.join(dataDir(), "voice")
export const uploadsDir = () => path.join(dataDir(), "uploads")
export const aiCacheDir = () => path.join(dataDir(), "ai")
export const bundleDir = () => path.join(dataDir(), "bundle")
export const studioDir = () => path.join(dataDir(), "studio")
export const requestsFile = () => path.join(dataDir(), "requests.json")
export const settingsFile = () => path.join(dataDir(), "settings.json")

/** PXN_LOCK_DIR moves this lock alone, so that a command beside the application can share its writer lock. */
export function lockDir(): string {
  return process.env.PXN_LOCK_DIR ? path.resolve(process.env.PXN_LOCK_DIR) : path.join(dataDir(), "processing.lock")
}

export const configFile = (name: string) => path.join(appDir(), "config", name)
export const templatesDir = () => configFile("templates")
export const prebuiltBundleDir = () => path.join(unpackedPath(appDir()), "desktop", "dist", "bundle")

export function releaseDir({ env = process.env, home = homedir() }: FolderOptions = {}): string {
  return env.SORVANE_RELEASE_DIR
    ? path.resolve(env.SORVANE_RELEASE_DIR)
    : path.join(home, "Documents", "sorvane-release")
}

/** The input document of a work. Works of the first format hold an absolute path, later ones a path inside their folder. */
export function resolveJobInput(job: { id?: unknown; inputFile?: unknown; schemaVersion?: unknown }): string {
  const { id, inputFile, schemaVersion = 1 } = job
  if (typeof inputFile !== "string" || !inputFile) throw refusal("JOB_SOURCE_MISSING")
  if (schemaVersion === 1) {
    if (!path.isAbsolute(inputFile)) throw refusal("JOB_SOURCE_RELATIVE")
    return inputFile
  }
  if (schemaVersion !== 2) throw refusal("JOB_VERSION_UNSUPPORTED", { params: { version: String(schemaVersion) } })
  const parts = inputFile.split("/")
  const inside = typeof id === "string" && WORK_ID_PATTERN.test(id) && parts[0] === id && parts.length > 1
  if (!inside || !parts.every(isPortableName)) throw refusal("JOB_SOURCE_OUTSIDE")
  return path.join(jobsDir(), ...parts)
}

function isPortableName(part: string): boolean {
  return part !== "" && part !== "." && part !== ".." && !/[\\:\0]/.test(part)
}
