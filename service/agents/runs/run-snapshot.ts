// A work as it was before a run, and the way back to that: after a failure, and for an undo.
import { mkdir, readdir, readFile, rm, stat } from "node:fs/promises"
import { dirname, join } from "node:path"
import type { JobRecord } from "../../../contracts/job.ts"
import type { ReviewNote } from "../../../contracts/review-note.ts"
import { contentFingerprint, readJson, writeJson } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { safeId } from "../../base/disk/ids.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { type NoteSnapshot, restoreNoteFields } from "../../notes/agent-notes.ts"
import { HANDOFF_FIELDS } from "../../notes/note-model.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { type Digests, editableHashes, fingerprint, STORYBOARD, scenesForFile, writableFile } from "./editable-files.ts"
import type { RunCollaborators } from "./run-collaborators.ts"

export const KEEP_RUN_SNAPSHOTS = 3

type RunName = { id: string; jobId: string }

interface Snapshot {
  files: string[]
  hash: string
  settings: JobRecord["settings"]
  title: JobRecord["title"]
  notes: NoteSnapshot[]
}

/** What the run itself has made of the work. Whatever differs from this was somebody else, and is never taken back. */
interface Written {
  /** Only the files that it changed. */
  files: Digests
  /** Of all editable files. */
  hash: string
  /** Null once somebody else has saved settings during the run. */
  settingsHash: string | null
}

export const snapshotDir = (jobId: string, runId: string) =>
  join(dataDir(), "agent-run-snapshots", safeId(jobId), safeId(runId))

const fileOf = ({ jobId, id }: RunName, path: string) => join(snapshotDir(jobId, id), path)

export const readSnapshot = (run: RunName) => readJson<Snapshot>(fileOf(run, "meta.json"))

export async function takeSnapshot(run: RunName, job: JobRecord, notes: ReviewNote[]): Promise<Digests> {
  const work = jobPath(run.jobId)
  await mkdir(fileOf(run, "scenes"), { recursive: true })
  const files = Object.keys(await editableHashes(work))
  const digests: Digests = {}
  for (const path of files) {
    const content = await readFile(join(work, path))
    await replaceFile(fileOf(run, path), content)
    digests[path] = sha256(content)
  }
  await writeJson(fileOf(run, "meta.json"), {
    files,
    hash: fingerprint(digests),
    settings: job.settings ?? {},
    title: job.title,
    notes: notes.map(note => Object.fromEntries((["id", ...HANDOFF_FIELDS] as const).map(name => [name, note[name]]))),
  })
  await pruneSnapshots(run)
  return digests
}

async function pruneSnapshots({ jobId, id }: RunName): Promise<void> {
  const folder = dirname(snapshotDir(jobId, id))
  const others = (await readdir(folder)).filter(name => name !== id).map(name => join(folder, name))
  const dated = await Promise.all(others.map(async path => ({ path, time: (await stat(path)).mtimeMs })))
  const old = dated.sort((a, b) => b.time - a.time).slice(KEEP_RUN_SNAPSHOTS - 1)
  for (const { path } of old) await rm(path, { recursive: true, force: true })
}

const settingsHash = ({ settings }: Pick<JobRecord, "settings">) => contentFingerprint(settings ?? {})

/** After every write of the run, with the work's record from just before and just after it. */
export async function recordWritten(run: RunName, files: Digests, state: Digests, [found, left]: JobRecord[]) {
  const file = fileOf(run, "written.json")
  const earlier = await unlessMissing(readJson<Written>(file))
  const isOwn = settingsHash(found) === (earlier ? earlier.settingsHash : settingsHash(await readSnapshot(run)))
  const written: Written = { files, hash: fingerprint(state), settingsHash: isOwn ? settingsHash(left) : null }
  await writeJson(file, written)
}

type Works = Pick<RunCollaborators, "getJob" | "patchJob">

export async function restoreSnapshot(run: RunName & { applied?: boolean }, works: Works, undoneAt?: string) {
  const snapshot = await readSnapshot(run)
  try {
    if (run.applied) await restoreWork(run, snapshot, works)
  } catch (error) {
    // The notes of a failed run can be sent again whatever became of the files; an undo that failed has not happened.
    if (!undoneAt) await restoreNoteFields(run.jobId, snapshot.notes)
    throw error
  }
  await restoreNoteFields(run.jobId, snapshot.notes, { undoneAt })
}

async function restoreWork(run: RunName, { files, settings, title }: Snapshot, { getJob, patchJob }: Works) {
  const work = jobPath(run.jobId)
  const written = await readJson<Written>(fileOf(run, "written.json"))
  const present = await editableHashes(work)
  const own = Object.keys(written.files).filter(path => writableFile(path) && written.files[path] === present[path])
  // All are read before the first is written: a damaged snapshot must not leave half a work.
  const kept = own.filter(path => files.includes(path))
  const contents = await Promise.all(kept.map(path => readFile(fileOf(run, path))))
  for (const [index, path] of kept.entries()) await replaceFile(join(work, path), contents[index])

  const isUntouched = fingerprint(present) === written.hash
  // A storyboard that the user has saved since may use a module that the agent made.
  const storyboard = isUntouched ? null : await unlessMissing(readJson(join(work, STORYBOARD)))
  for (const path of own.filter(path => path !== STORYBOARD && !files.includes(path))) {
    if (!scenesForFile(storyboard, path).length) await rm(join(work, path), { force: true })
  }
  if (!isUntouched) return
  const hasOwnSettings = settingsHash(await getJob(run.jobId)) === written.settingsHash
  await patchJob(run.jobId, { ...(hasOwnSettings && { settings }), title, hasStoryboard: true })
}
