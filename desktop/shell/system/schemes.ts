// Links of a scheme reach an application through its desktop entry and the user's list of default applications.
import { mkdir } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { APP_USER_DATA_NAME } from "../../../contracts/app-constants.ts"
import { appDir } from "../../../service/base/disk/paths.ts"
import { replaceFile } from "../../../service/base/disk/replace-file.ts"
import { run } from "../../../service/base/processes/run-program.ts"

const entries = () => join(process.env.XDG_DATA_HOME || join(homedir(), ".local", "share"), "applications")
const mimeType = (scheme: string) => `x-scheme-handler/${scheme}`
const xdgMime = (...args: string[]) => run("xdg-mime", args, { timeout: 10_000, cwd: homedir() })

/** As the desktop entry format asks: once for the command line, and once more for the file. */
function quoted(argument: string): string {
  const plain = /^[\w/.,:=@+-]+$/.test(argument) ? argument : `"${argument.replace(/["`$\\]/g, "\\$&")}"`
  return plain.replaceAll("\\", "\\\\").replaceAll("\n", "\\n").replaceAll("%", "%%")
}

export async function registerScheme(scheme: string, command: string[]): Promise<boolean> {
  if (process.platform !== "linux") return false
  const entry = [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${APP_USER_DATA_NAME}`,
    `Icon=${join(appDir(), "desktop", "build", "icon.png")}`,
    `Exec=${command.map(quoted).join(" ")} %u`,
    `MimeType=${mimeType(scheme)};`,
    "Categories=AudioVideo;Video;",
    `StartupWMClass=${APP_USER_DATA_NAME}`,
    // One entry among the user's applications is enough.
    `NoDisplay=${scheme !== APP_USER_DATA_NAME.toLowerCase()}`,
  ]
  try {
    await mkdir(entries(), { recursive: true })
    await mkdir(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), { recursive: true })
    await replaceFile(join(entries(), `${scheme}.desktop`), `${entry.join("\n")}\n`)
    await xdgMime("default", `${scheme}.desktop`, mimeType(scheme))
    return true
  } catch (error) {
    console.warn(`[deep-links] ${scheme}:// could not be registered: ${(error as Error).message}`)
    return false
  }
}

/** The path of its desktop entry; empty when there is none. */
export async function applicationFor(url: string): Promise<string> {
  const { stdout } = await xdgMime("query", "default", mimeType(new URL(url).protocol.slice(0, -1)))
  return stdout.trim() && join(entries(), stdout.trim())
}

export const isSchemeHandler = async (scheme: string) =>
  (await applicationFor(`${scheme}://open`)) === join(entries(), `${scheme}.desktop`)
