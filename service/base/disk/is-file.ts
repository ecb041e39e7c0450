import { accessSync, constants, statSync } from "node:fs"
import { stat } from "node:fs/promises"

/** False also for what cannot be looked at. */
export async function isFile(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null)
  return found?.isFile() ?? false
}

/** A file that this process may start. */
export function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}
