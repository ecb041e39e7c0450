// Which agent tools this machine has.
import { access, constants } from "node:fs/promises"
import { delimiter, join } from "node:path"

/** Looks along the PATH itself: no shell and no program is started. */
export async function commandAvailable(name: string): Promise<boolean> {
  const isWindows = process.platform === "win32"
  const suffixes = isWindows ? (process.env.PATHEXT ?? ".EXE;.CMD;.BAT").split(";") : [""]
  const folders = (process.env.PATH ?? "").split(delimiter).filter(Boolean)
  for (const file of folders.flatMap(folder => suffixes.map(suffix => join(folder, name + suffix)))) {
    try {
      await access(file, isWindows ? constants.F_OK : constants.X_OK)
      return true
    } catch {
      // Not in this folder.
    }
  }
  return false
}
