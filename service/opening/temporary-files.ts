// Records and media are written beside their place and renamed. A writer that was killed leaves the first half of that:
// in the workspace, in the data folder, and beside the user's own film, where its notes are written.
import { readdir, rm, stat } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { storeFolder } from "../assets/asset-files.ts"
import { libraryRoot } from "../assets/library/library-folder.ts"
import { dataDir, jobsDir } from "../base/disk/paths.ts"
import { recordsDir } from "../base/processes/process-record.ts"
import { ownerAlive } from "../base/processes/process-table.ts"
import { unfinishedDir } from "../base/processes/unfinished.ts"
import { reviewDestination } from "../notes/mirror/destination.ts"
import { readReviewLocation } from "../notes/video-review.ts"
import { jobPath, listJobs } from "../workspace/jobs/job-store.ts"

/** As `replaceFile`, `writeJson` and `writeWhole` name them: target, writer's process, and what tells its files apart. */
const TEMPORARY = /^(?<target>.*\.[a-z]\w*)\.(?<pid>\d+)\.(?:[0-9a-f]{8}|\d+)\.tmp$/
/** It ends like its target: a film that the user calls "cut.3.20261224.partial.mp4" is none. */
const PARTIAL = /^(?<target>.*(?<ending>\.\w+))\.(?<pid>\d+)\.[0-9a-f]{8}\.partial\k<ending>$/
/** In a work's folder, the sources of a version on their way to their places. */
const STAGING = ".restore"
/**
 * A folder may be shared with another machine, or a container, whose processes are not known here. A converter writes
 * nothing for a while, but not for this long.
 */
const SETTLED_MS = 60_000

type Left = { file: string; changedAt: number }

/** At the start of a session, which does not wait for it. */
export const tidyTemporaryFiles = () => removeTemporaryFiles().catch(error => console.warn("临时文件未能清理：", error))

export async function removeTemporaryFiles(settledMs = SETTLED_MS): Promise<void> {
  const left: Left[] = []
  for (const folder of await ownFolders()) left.push(...(await leftIn(folder)))
  for (const notes of await notesFiles()) left.push(...(await leftIn(dirname(notes), basename(notes))))
  if (!left.length) return
  await delay(settledMs, undefined, { ref: false })
  for (const { file, changedAt } of left) {
    if ((await changeOf(file)) === changedAt) await rm(file, { recursive: true, force: true })
  }
}

async function ownFolders(): Promise<string[]> {
  const folders = [dataDir(), unfinishedDir(), recordsDir(), storeFolder(), libraryRoot()]
  const shelves = await readdir(libraryRoot(), { withFileTypes: true }).catch(() => [])
  for (const shelf of shelves) if (shelf.isDirectory()) folders.push(join(libraryRoot(), shelf.name))
  for (const id of await readdir(jobsDir()).catch(() => [])) {
    folders.push(join(jobsDir(), id), join(jobsDir(), id, "versions"))
  }
  return folders
}

/** Where the notes of each work are, and where its first ones were to be written. */
async function notesFiles(): Promise<Set<string>> {
  const files = new Set<string>()
  for (const job of await listJobs()) {
    try {
      files.add(reviewDestination(job, null, jobPath(job.id)).file)
      const location = await readReviewLocation(job.id)
      if (location?.path) files.add(location.path)
    } catch {
      // A damaged record tells of no place, and keeps nobody from tidying the others.
    }
  }
  return files
}

/** In a folder of the user's only what stands for the one file that we write there. */
async function leftIn(folder: string, target?: string): Promise<Left[]> {
  const left: Left[] = []
  for (const name of await readdir(folder).catch(() => [])) {
    const { target: written, pid } = (TEMPORARY.exec(name) ?? PARTIAL.exec(name))?.groups ?? {}
    if (!written || (target !== undefined && written !== target)) continue
    const file = join(folder, name)
    const changedAt = await changeOf(file)
    if (changedAt === undefined || ownerAlive({ pid: Number(pid), birth: "" }, changedAt)) continue
    left.push({ file, changedAt })
  }
  return left
}

async function changeOf(file: string): Promise<number | undefined> {
  const stats = await stat(file).catch(() => undefined)
  return stats?.isFile() || basename(file).startsWith(`${STAGING}.`) ? stats?.mtimeMs : undefined
}
