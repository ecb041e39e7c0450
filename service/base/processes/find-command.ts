import { delimiter, join, resolve } from "node:path"
import { isExecutable } from "../disk/is-file.ts"
import { appDir } from "../disk/paths.ts"

/** Whether `run` would find the program, by its name or its path. Looks along the PATH itself and starts nothing. */
export function commandAvailable(name: string): boolean {
  const suffixes = process.platform === "win32" ? ["", ...(process.env.PATHEXT ?? ".EXE;.CMD;.BAT").split(";")] : [""]
  const folders = (process.env.PATH ?? "").split(delimiter).filter(Boolean)
  const places = /[\\/]/.test(name) ? [resolve(appDir(), name)] : folders.map(folder => join(folder, name))
  return places.some(place => suffixes.some(suffix => isExecutable(place + suffix)))
}
