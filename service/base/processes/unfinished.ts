// Whoever is killed leaves half made what it was making. So that is on record until it is whole, and a later start can
// tell the leavings of the dead from what the living are at.
import { randomUUID } from "node:crypto"
import { mkdirSync, rmSync } from "node:fs"
import { mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { type Fields, fieldsOf, listOf } from "../../../contracts/values.ts"
import { dataDir, uploadsDir } from "../disk/paths.ts"
import { replaceFileSync } from "../disk/replace-file.ts"
import { isProcessIdentity, ownerAlive, ownIdentity } from "./process-table.ts"

export const unfinishedDir = () => join(dataDir(), "unfinished")

/** Before the first of the paths exists. Answers what to call when all of them are whole, or gone. */
export function noteUnfinished(...paths: string[]): () => void {
  const note = join(unfinishedDir(), `${randomUUID()}.json`)
  mkdirSync(unfinishedDir(), { recursive: true })
  replaceFileSync(note, JSON.stringify({ owner: ownIdentity(), paths }))
  return () => rmSync(note, { force: true })
}

/** Removes what dead processes were making, as far as `isWanted` has no use for the first of its paths. */
export async function removeUnfinished(isWanted: (path: string, notedAt: number) => Promise<boolean>): Promise<void> {
  const names = await readdir(unfinishedDir()).catch(() => [])
  for (const name of names.filter(name => name.endsWith(".json"))) {
    const note = join(unfinishedDir(), name)
    try {
      const { owner, paths } = parse(await readFile(note, "utf8"))
      const { mtimeMs } = await stat(note)
      if (isProcessIdentity(owner)) {
        if (ownerAlive(owner, mtimeMs)) continue
        const [first, ...others] = listOf(paths).map(String)
        const isLeft = first && !(await isWanted(first, mtimeMs))
        for (const path of isLeft ? [first, ...others] : []) await rm(path, { recursive: true, force: true })
      }
      await rm(note, { force: true })
    } catch (error) {
      console.warn(`未完成的文件未能清理：${note}`, error)
    }
  }
}

/** A living process never shows half a note: such a one was left by a power cut. */
function parse(text: string): Fields {
  try {
    return fieldsOf(JSON.parse(text))
  } catch {
    return {}
  }
}

/** A text that lies on the disk as a document for as long as the action needs it. */
export async function asDocument<T>(name: string, text: string, action: (file: string) => Promise<T>): Promise<T> {
  const file = join(uploadsDir(), name)
  const release = noteUnfinished(file)
  try {
    await mkdir(uploadsDir(), { recursive: true })
    await writeFile(file, text)
    return await action(file)
  } finally {
    await rm(file, { force: true })
    release()
  }
}
