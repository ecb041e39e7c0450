import { randomBytes } from "node:crypto"
import { renameSync, rmSync, writeFileSync } from "node:fs"
import { rename, rm, writeFile } from "node:fs/promises"

/** Writes a text whole: readers find the old one or the new one, and two writers never share a temporary file. */
export async function replaceFile(file: string, text: string | Uint8Array): Promise<void> {
  const temporary = temporaryName(file)
  try {
    await writeFile(temporary, text, { flush: true })
    await rename(temporary, file)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
}

/**
 * At once, for small records: nothing else of this process can come between, not even its end. Flushed only where the
 * record must outlive a power cut.
 */
export function replaceFileSync(file: string, text: string, options: { mode?: number; flush?: boolean } = {}): void {
  const temporary = temporaryName(file)
  try {
    writeFileSync(temporary, text, options)
    renameSync(temporary, file)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
}

export const temporaryName = (file: string) => `${file}.${process.pid}.${randomBytes(4).toString("hex")}.tmp`
