import { randomBytes } from "node:crypto"
import { rename, rm, writeFile } from "node:fs/promises"

/** Writes a text whole: readers find the old one or the new one, and two writers never share a temporary file. */
export async function replaceFile(file: string, text: string): Promise<void> {
  const temporary = `${file}.${process.pid}.${randomBytes(4).toString("hex")}.tmp`
  try {
    await writeFile(temporary, text, { flush: true })
    await rename(temporary, file)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
}
