// For tests: a folder of their own.
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"

/**
 * It is removed when the process ends, not in an `after` hook: removing fails while a server or a worker still writes
 * there, and a hook that fails keeps the later ones from closing them.
 */
export function scratchFolder(prefix: string): string {
  const folder = mkdtempSync(join(tmpdir(), prefix))
  process.on("exit", () => {
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
    } catch (error) {
      console.warn(`${folder} stays behind: ${error}`)
    }
  })
  return folder
}
