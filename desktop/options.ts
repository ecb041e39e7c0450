// The preferences of the desktop application itself.

import { mkdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { codeOf } from "../contracts/failure.ts"
import { isRecord } from "../contracts/values.ts"
import { dataDir } from "../service/base/disk/paths.ts"
import { replaceFileSync } from "../service/base/disk/replace-file.ts"

/** The file may have been edited by hand, and may hold more. */
export interface DesktopOptions {
  updater?: { enabled?: unknown; source?: { channel?: unknown } }
  crashReport?: { enabled?: unknown }
}

export const desktopOptionsFile = () => join(dataDir(), "desktop-options.json")

/** Null for a file that is there and cannot be used. Synchronous, for a process that is failing. */
export function readDesktopOptions(): DesktopOptions | null {
  try {
    const options: unknown = JSON.parse(readFileSync(desktopOptionsFile(), "utf8"))
    return isRecord(options) ? options : null
  } catch (error) {
    return codeOf(error) === "ENOENT" ? {} : null
  }
}

/** The one writer. Nothing comes between its reading and its writing, so that of two saves none is lost. */
export async function changeDesktopOptions(change: (options: DesktopOptions | null) => DesktopOptions): Promise<void> {
  const text = `${JSON.stringify(change(readDesktopOptions()), null, 2)}\n`
  mkdirSync(dataDir(), { recursive: true })
  replaceFileSync(desktopOptionsFile(), text, { mode: 0o600, flush: true })
}
