import { randomUUID } from "node:crypto"
import { mkdir, rename, rm } from "node:fs/promises"
import { dirname, extname, join } from "node:path"

/** Whoever finds the file finds the whole of it: until then it has another name, and after a failure there is none. */
export async function writeWhole(file: string, write: (unfinished: string) => Promise<unknown>): Promise<void> {
  const folder = dirname(file)
  const unfinished = join(folder, `.unfinished-${randomUUID()}${extname(file)}`)
  await mkdir(folder, { recursive: true })
  try {
    await write(unfinished)
    await rename(unfinished, file)
  } catch (error) {
    await rm(unfinished, { force: true })
    throw error
  }
}
