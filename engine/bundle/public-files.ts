import { constants } from "node:fs"
import { cp, readdir, stat } from "node:fs/promises"
import { join } from "node:path"

/** As `getStaticFiles` answers it. The time is left at 0, so that a page depends on contents only. */
export type StaticFile = { name: string; src: string; sizeInBytes: number; lastModified: number }

export async function copyPublicFiles(from: string, to: string): Promise<StaticFile[]> {
  // Shares the bytes with the original where the file system can.
  await cp(from, to, { recursive: true, dereference: true, mode: constants.COPYFILE_FICLONE })
  const files: StaticFile[] = []
  const list = async (folder: string) => {
    const entries = await readdir(join(to, folder), { withFileTypes: true })
    for (const entry of entries.sort((a, b) => (a.name < b.name ? -1 : 1))) {
      const name = folder ? `${folder}/${entry.name}` : entry.name
      if (entry.isDirectory()) await list(name)
      else files.push({ name, src: addressOf(name), sizeInBytes: (await stat(join(to, name))).size, lastModified: 0 })
    }
  }
  await list("")
  return files
}

function addressOf(name: string): string {
  return `./public/${name.split("/").map(encodeURIComponent).join("/")}`
}
