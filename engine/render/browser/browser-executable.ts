/*
 * Finds a Chromium program by listing candidate paths in order of preference and taking the first
 * that may be executed and is not a script. Folders of the PATH come first, then fixed places that
 * depend on the system. A path that the caller names is used without a look at the disk, so a
 * wrong one shows only when it is started.
 */
import { accessSync, closeSync, constants, openSync, readSync, realpathSync } from "node:fs"
import { delimiter, join } from "node:path"

const SHELLS = ["chromium-headless-shell", "chrome-headless-shell", "headless_shell"]
const BROWSERS = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "chrome"]

const LINUX_FOLDERS = [
  "/usr/lib/chromium",
  "/usr/lib64/chromium",
  "/usr/lib/chromium-browser",
  "/usr/lib64/chromium-browser",
  "/opt/google/chrome",
]
const MAC_PROGRAMS = ["Chromium", "Google Chrome"].map(name => `/Applications/${name}.app/Contents/MacOS/${name}`)
/**
 * An unset variable adds no path.
 */
const WINDOWS_PROGRAMS = ["PROGRAMFILES", "PROGRAMFILES(X86)", "LOCALAPPDATA"].flatMap(name => {
  const folder = process.env[name]
  return folder ? [join(folder, "Google/Chrome/Application/chrome.exe")] : []
})
const OTHER_PROGRAMS: Partial<Record<NodeJS.Platform, string[]>> = { darwin: MAC_PROGRAMS, win32: WINDOWS_PROGRAMS }

/** The headless shell draws fastest, so it comes first wherever it lies. */
export const findBrowser = (): string | null => firstInstalled(SHELLS, BROWSERS)

/** One that can show windows. */
export const findFullBrowser = (): string | null => firstInstalled(BROWSERS)

function firstInstalled(...kinds: string[][]): string | null {
  const suffix = process.platform === "win32" ? ".exe" : ""
  const path = (process.env.PATH ?? "").split(delimiter).filter(Boolean)
  const folders = process.platform === "linux" ? [...path, ...LINUX_FOLDERS] : path
  // Kinds outrank folders, and folders outrank names. With a PATH of /a and /b, `chrome` in /a
  // beats `chromium` in /b, but a headless shell in /b beats both if shells are asked for first.
  const below = (names: string[]) => folders.flatMap(folder => names.map(name => join(folder, name + suffix)))
  const elsewhere = OTHER_PROGRAMS[process.platform] ?? []
  return [...kinds.flatMap(below), ...elsewhere].find(isProgram) ?? null
}

/** The browser that a caller names, else the installed one. */
export function chooseBrowser(named: string | null | undefined): string {
  // An empty string counts as not named.
  const executable = named || findBrowser()
  if (!executable) throw new Error("No Chromium found. Install chromium-headless-shell or chromium.")
  return executable
}

export function isHeadlessShell(executable: string): boolean {
  // Judges by the end of the file name alone.
  return /headless[-_]shell(\.exe)?$/.test(executable)
}

/** Distributions put a script of the browser's name on the PATH; it would stay as parent of the browser. */
function isProgram(file: string): boolean {
  try {
    // Throws for a missing file, which the catch turns into false. A folder may pass here, but
    // reading it below throws as well.
    accessSync(file, constants.X_OK)
    const start = Buffer.alloc(2)
    const handle = openSync(realpathSync(file), "r")
    try {
      readSync(handle, start, 0, 2, 0)
    } finally {
      closeSync(handle)
    }
    return start.toString("latin1") !== "#!"
  } catch {
    return false
  }
}
