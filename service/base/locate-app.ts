/*
 * Finds the installed desktop application on macOS by trying candidate bundles in order and
 * returning the first whose identifier matches. The usual places come first, and Spotlight is
 * asked only when none of them fits. Both sources pass the same check, and a failing outside
 * program counts as an empty answer, so the search ends in null instead of an error.
 */
import { execFile } from "node:child_process"
import { homedir } from "node:os"
import path from "node:path"
import { promisify } from "node:util"
import { APP_BUNDLE_ID, APP_USER_DATA_NAME } from "../../contracts/app-constants.ts"

type Execute = (
  program: string,
  args: string[],
  options: { timeout: number; killSignal: NodeJS.Signals },
) => Promise<string>

const { isAbsolute, join } = path.posix
// Copies that other tools made: dependencies, trash and build caches. They are never launched.
const STRAY_FOLDERS = ["node_modules", ".Trash", ".cache"]

/** The installed desktop application on macOS, or null. */
export async function locateApp({
  platform = process.platform,
  home = homedir(),
  env = process.env,
  executeImpl = execute,
}: {
  platform?: NodeJS.Platform
  home?: string
  env?: NodeJS.ProcessEnv
  executeImpl?: Execute
} = {}): Promise<string | null> {
  if (platform !== "darwin") return null
  const standardFolders = ["/Applications", join(home, "Applications")]
  const expected = standardFolders.map(folder => join(folder, `${APP_USER_DATA_NAME}.app`))
  // A bundle named by the environment is tried first but must pass the same identity check.
  if (env.SORVANE_APP_BUNDLE) expected.unshift(env.SORVANE_APP_BUNDLE)
  return (await firstOurs(expected)) ?? (await firstOurs(await spotlight()))

  async function firstOurs(candidates: string[]) {
    for (const candidate of candidates) if (await isOurs(candidate)) return candidate
    return null
  }

  async function isOurs(candidate: string) {
    // The path checks come first because they cost nothing, while reading the identity starts a
    // process.
    if (!isAbsolute(candidate) || !candidate.endsWith(".app")) return false
    if (candidate.split("/").some(part => STRAY_FOLDERS.includes(part))) return false
    const info = join(candidate, "Contents", "Info.plist")
    const identity = await output("/usr/libexec/PlistBuddy", ["-c", "Print :CFBundleIdentifier", info], 1000)
    return identity.trim() === APP_BUNDLE_ID
  }

  async function spotlight() {
    const found = await output("mdfind", [`kMDItemCFBundleIdentifier == '${APP_BUNDLE_ID}'`], 2000)
    const lines = found.split(/\r?\n/).map(line => line.trim())
    const rank = (file: string) => {
      const index = standardFolders.findIndex(folder => file.startsWith(`${folder}/`))
      return index < 0 ? standardFolders.length : index
    }
    // Sorting is stable, so hits of equal rank keep Spotlight's order; those outside both standard
    // folders rank 2, last.
    return [...new Set(lines.filter(Boolean))].sort((a, b) => rank(a) - rank(b))
  }

  /** A program that is missing, fails or hangs has found nothing. */
  async function output(program: string, args: string[], timeout: number) {
    try {
      // Without await here, a rejection would pass by the catch and end the whole search.
      return await executeImpl(program, args, { timeout, killSignal: "SIGKILL" })
    } catch {
      return ""
    }
  }
}

async function execute(program: string, args: string[], options: { timeout: number; killSignal: NodeJS.Signals }) {
  const { stdout } = await promisify(execFile)(program, args, { ...options, encoding: "utf8" })
  return stdout
}
