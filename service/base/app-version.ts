/*
 * Reads the version out of the app folder's package.json at each call.
 */
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { appDir } from "./disk/paths.ts"

export function appVersion(): string {
  return JSON.parse(readFileSync(join(appDir(), "package.json"), "utf8")).version
}
