import { type FileHandle, open, readdir } from "node:fs/promises"
import { join } from "node:path"

/** Finds the page's private file that ends with the marker; the browser keeps it in its profile under a name of its own. */
export async function openPixelFile(userDataDir: string, size: number, marker: string): Promise<FileHandle> {
  const folder = join(userDataDir, "Default", "File System")
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  for (const entry of entries.filter(entry => entry.isFile())) {
    const file = await open(join(entry.parentPath, entry.name)).catch(() => undefined)
    if (file && (await file.stat()).size === size && (await endOf(file, size, marker.length)) === marker) return file
    await file?.close()
  }
  throw new Error("The helper window's pixels are not where they are expected")
}

async function endOf(file: FileHandle, size: number, length: number): Promise<string> {
  const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length)
  return buffer.toString()
}
