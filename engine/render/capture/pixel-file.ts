import { type FileHandle, open, readdir, rm } from "node:fs/promises"
import { join } from "node:path"

/** Finds the page's private file that ends with the marker; the browser keeps it in its profile under a name of its own. */
export async function openPixelFile(userDataDir: string, size: number, marker: string): Promise<FileHandle> {
  const folder = join(userDataDir, "Default", "File System")
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  for (const entry of entries.filter(entry => entry.isFile())) {
    const path = join(entry.parentPath, entry.name)
    const file = await open(path).catch(() => undefined)
    if (file && (await file.stat()).size === size && (await endOf(file, size, marker.length)) === marker) {
      // Both sides have it open and need no name: its space is free as soon as they are done. Systems that do not
      // remove open files keep it until the profile goes.
      await rm(path, { force: true }).catch(() => {})
      return file
    }
    await file?.close()
  }
  throw new Error("The helper window's pixels are not where they are expected")
}

async function endOf(file: FileHandle, size: number, length: number): Promise<string> {
  const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length)
  return buffer.toString()
}
