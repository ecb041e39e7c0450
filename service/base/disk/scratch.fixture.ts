// For tests: a folder of their own.
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from "node:fs"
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

/** Gives this process, and those it starts, a workspace and a data folder below `root`. */
export function enterFoldersIn(root: string): void {
  process.env.PXN_WORKSPACE = join(root, "workspace")
  enterDataFolder(join(root, "data"))
}

/** Films are drawn by the same page in all tests of a run: whoever needs it first builds it for the others. */
export function enterDataFolder(data: string): void {
  process.env.PXN_DATA = data
  const { SORVANE_TEST_SHARED: shared } = process.env
  if (!shared) return
  const pages = join(shared, "preview-bundles")
  for (const folder of [pages, data]) mkdirSync(folder, { recursive: true })
  symlinkSync(pages, join(data, "preview-bundles"))
}
