import { stat } from "node:fs/promises"

/** False also for what cannot be looked at. */
export async function isFile(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null)
  return found?.isFile() ?? false
}
