// Where the application keeps its data for a user: the same folder that the desktop shell uses, found without it.
import { existsSync } from "node:fs"
import { homedir } from "node:os"
import path from "node:path"
import { APP_USER_DATA_NAME, LEGACY_APP_DIR_NAME } from "../../../contracts/app-constants.ts"

type Exists = (path: string) => boolean

/** The application's folder below `parent`. One of an earlier version stays in use while it is the only one. */
export function brandDir(
  parent: string,
  { exists = existsSync, paths = path }: { exists?: Exists; paths?: path.PlatformPath } = {},
): string {
  const current = paths.join(parent, APP_USER_DATA_NAME)
  const legacy = paths.join(parent, LEGACY_APP_DIR_NAME)
  return !exists(current) && exists(legacy) ? legacy : current
}

export function appUserDataDir({
  platform = process.platform,
  env = process.env,
  home = homedir(),
  exists = existsSync,
}: {
  platform?: NodeJS.Platform
  env?: NodeJS.ProcessEnv
  home?: string
  exists?: Exists
} = {}): string {
  const paths = platform === "win32" ? path.win32 : path.posix
  return brandDir(parentFolder(), { exists, paths })

  function parentFolder() {
    if (platform === "darwin") return paths.join(home, "Library", "Application Support")
    if (platform === "win32") return env.APPDATA || paths.join(home, "AppData", "Roaming")
    return env.XDG_CONFIG_HOME || paths.join(home, ".config")
  }
}
