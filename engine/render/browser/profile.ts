import { mkdtempSync } from "node:fs"
import { readdir, rm, stat } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"

const PREFIX = "sorvane-browser-"
const DAY = 24 * 60 * 60 * 1000

let swept = false

/** A browser's own folder. What killed processes left behind long ago goes on the way. */
export function makeProfile(): string {
  if (!swept) sweep().catch(() => {})
  swept = true
  return mkdtempSync(join(tmpdir(), PREFIX))
}

async function sweep(): Promise<void> {
  for (const name of await readdir(tmpdir())) {
    if (!name.startsWith(PREFIX)) continue
    const folder = join(tmpdir(), name)
    const { mtimeMs } = await stat(folder)
    if (Date.now() - mtimeMs > DAY) await rm(folder, { recursive: true, force: true })
  }
}
