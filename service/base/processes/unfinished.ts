// Whoever is killed leaves half made what it was making. So that is on record until it is whole, and a later start can
// tell the leavings of the dead from what the living are at.
import { randomUUID } from "node:crypto"
import { existsSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs"
import { mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { type Fields, fieldsOf, listOf } from "../../../contracts/values.ts"
import { dataDir, uploadsDir, workspaceDir } from "../disk/paths.ts"
import { temporaryName } from "../disk/replace-file.ts"
import { unlessMissing } from "../disk/unless-missing.ts"
import { isProcessIdentity, ownerAlive, ownIdentity, processPlace } from "./process-table.ts"

/** The processes of another machine, or of a container, cannot be asked. Nothing takes them this long to make. */
const ELSEWHERE_MS = 24 * 60 * 60_000

export const unfinishedDir = () => join(dataDir(), "unfinished")

/**
 * A note is named after its own place on the disk. In a data folder that was copied, or restored from a backup, it tells
 * of an earlier time: what it names may be whole by now.
 */
const namePrefix = ({ ino }: { ino: number }) => `${ino}-`

/** Before the first of the paths exists. Answers what to call when all of them are whole, or gone. */
export function noteUnfinished(...paths: string[]): () => void {
  const id = randomUUID()
  const draft = temporaryName(join(unfinishedDir(), `${id}.json`))
  mkdirSync(unfinishedDir(), { recursive: true })
  try {
    const note = { owner: ownIdentity(), place: processPlace(), workspace: workspaceDir(), paths }
    writeFileSync(draft, JSON.stringify(note))
    const file = join(unfinishedDir(), `${namePrefix(statSync(draft))}${id}.json`)
    renameSync(draft, file)
    return () => rmSync(file, { force: true })
  } catch (error) {
    rmSync(draft, { force: true })
    throw error
  }
}

/** Removes what dead processes were making, as far as `isWanted` has no use for the first of its paths. */
export async function removeUnfinished(isWanted: (path: string, notedAt: number) => Promise<boolean>): Promise<void> {
  const names = (await unlessMissing(readdir(unfinishedDir()))) ?? []
  for (const name of names.filter(name => name.endsWith(".json"))) {
    const note = join(unfinishedDir(), name)
    try {
      const left = await readLeft(note, name)
      if (!left) continue
      const [first, ...others] = left.paths
      const isUnwanted = first && !(await isWanted(first, left.notedAt))
      for (const path of isUnwanted ? [first, ...others] : []) await rm(path, { recursive: true, force: true })
      await rm(note, { force: true })
    } catch (error) {
      console.warn(`未完成的文件未能清理：${note}`, error)
    }
  }
}

/** What a note tells of leavings that are to be judged here: none when its owner may still be at work. */
async function readLeft(note: string, name: string): Promise<{ paths: string[]; notedAt: number } | undefined> {
  const text = await unlessMissing(readFile(note, "utf8"))
  const stats = await unlessMissing(stat(note))
  if (text === undefined || !stats) return undefined
  const { owner, place, workspace, paths } = parse(text)
  const notedAt = stats.mtimeMs
  if (!isProcessIdentity(owner) || !name.startsWith(namePrefix(stats))) return { paths: [], notedAt }
  // Only the works of its own workspace can tell whether an upload is wanted, and that may be a disk that is not there.
  if (workspace !== workspaceDir() || !existsSync(workspaceDir())) return undefined
  const mayLive = place === processPlace() ? ownerAlive(owner, notedAt) : Date.now() - notedAt < ELSEWHERE_MS
  // Looked at last: an owner that has ended since may have finished before.
  return mayLive || !existsSync(note) ? undefined : { paths: listOf(paths).map(String), notedAt }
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
