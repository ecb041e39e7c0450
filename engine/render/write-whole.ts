import { randomUUID } from "node:crypto"
import { mkdir, rename, rm } from "node:fs/promises"
import { dirname, extname, join } from "node:path"

/** Whoever finds the file finds the whole of it: until then it has another name, and after a failure there is none. */
export function writeWhole(file: string, write: (unfinished: string) => Promise<unknown>): Promise<void> {
  return writeAllWhole([file], ([unfinished]) => write(unfinished!))
}

/** The same for files that belong together. After a failure only those are there that `whole` names by then. */
export async function writeAllWhole(
  files: string[],
  write: (unfinished: string[]) => Promise<unknown>,
  whole: ReadonlySet<string> = new Set(),
): Promise<void> {
  const unfinished = files.map(file => join(dirname(file), `.unfinished-${randomUUID()}${extname(file)}`))
  for (const file of files) await mkdir(dirname(file), { recursive: true })
  try {
    await write(unfinished)
    for (const [index, file] of files.entries()) await rename(unfinished[index]!, file)
  } catch (error) {
    const settle = (from: string, index: number) =>
      whole.has(from) ? rename(from, files[index]!) : rm(from, { force: true })
    await Promise.all(unfinished.map(settle))
    throw error
  }
}
