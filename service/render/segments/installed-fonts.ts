// Text that the shipped fonts lack is drawn with those of the machine, so they belong to what draws a film.
import { execFile } from "node:child_process"
import { readdir, stat } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { promisify } from "node:util"
import { sha256 } from "../../base/disk/digest.ts"
import { withoutRegistration } from "../../base/processes/process-tree.ts"

/** Changes when a font is installed, replaced or removed. */
export async function installedFonts(env: NodeJS.ProcessEnv = process.env): Promise<string> {
  // Null means that there is no listing to go by, on another system or because fc-list failed, and
  // then the usual folders are read. A listing that came back empty does not lead there.
  const files = (await configuredFonts(env)) ?? (await Promise.all(fontFolders(env).map(filesBelow))).flat()
  const describe = async (file: string) => {
    // Folders, files that vanished and the empty string after the last newline of fc-list all
    // become nothing here, so they leave the digest as it is.
    const status = await stat(file).catch(() => null)
    return status?.isFile() ? `${file} ${status.size} ${status.mtimeMs}\n` : ""
  }
  // A font file with several faces can be listed once for each of them, so doubles go first.
  // Sorting keeps the digest the same when the listing comes in another order.
  return sha256((await Promise.all([...new Set(files)].sort().map(describe))).join(""))
}

/** On Linux they lie wherever a configuration says. */
async function configuredFonts(env: NodeJS.ProcessEnv): Promise<string[] | null> {
  if (process.platform !== "linux") return null
  // The given variables win over those of the process. Node's default buffer of 1 MiB would make a
  // long listing fail.
  const options = { env: { ...process.env, ...env }, maxBuffer: 64 * 1024 * 1024 }
  const list = () => promisify(execFile)("fc-list", ["--format", "%{file}\n"], options)
  const listed = await withoutRegistration(list).catch(() => null)
  return listed ? listed.stdout.split("\n") : null
}

function fontFolders(env: NodeJS.ProcessEnv): string[] {
  const home = env.HOME || homedir()
  if (process.platform === "darwin") return ["/System/Library/Fonts", "/Library/Fonts", join(home, "Library/Fonts")]
  if (process.platform === "win32") {
    const local = env.LOCALAPPDATA || join(home, "AppData/Local")
    return [join(env.WINDIR || "C:\\Windows", "Fonts"), join(local, "Microsoft/Windows/Fonts")]
  }
  const data = env.XDG_DATA_HOME || join(home, ".local/share")
  return ["/usr/share/fonts", "/usr/local/share/fonts", join(home, ".fonts"), join(data, "fonts")]
}

async function filesBelow(folder: string): Promise<string[]> {
  // A folder that is missing or unreadable counts as empty.
  const names = await readdir(folder, { recursive: true }).catch(() => [])
  return names.map(name => join(folder, name))
}
