// Only folder listings and copies of single files: inside the packed application nothing else is to be had.
import { copyFile, mkdir, readdir } from "node:fs/promises"
import { dirname, join, relative } from "node:path"

/** Every regular file below the folder but installed packages, sorted. A folder that cannot be read has none. */
export async function files(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const found = entries.map(entry => {
    const path = join(folder, entry.name)
    return entry.isDirectory() && entry.name !== "node_modules" ? files(path) : entry.isFile() ? [path] : []
  })
  return (await Promise.all(found)).flat().sort()
}

export async function copyTree(source: string, target: string): Promise<void> {
  // A missing folder must not pass for an empty one.
  await readdir(source)
  await mkdir(target, { recursive: true })
  for (const file of await files(source)) {
    const copy = join(target, relative(source, file))
    await mkdir(dirname(copy), { recursive: true })
    await copyFile(file, copy)
  }
}
