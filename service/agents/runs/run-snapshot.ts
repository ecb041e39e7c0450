// A work as it was before a run, and the way back to that: after a failure, and for an undo.
import { mkdir, readdir, readFile, rm, stat } from "node:fs/promises"
import { dirname, join } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import type { ReviewNote } from "../../../contracts/notes/review-note.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { contentFingerprint, readJson, writeJson } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { safeId } from "../../base/disk/ids.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { type NoteSnapshot, restoreNoteFields } from "../../notes/agent-notes.ts"
import { HANDOFF_FIELDS } from "../../notes/note-model.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { writeSources } from "../../workspace/versions/version-files.ts"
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

/** What the run itself makes of the work. Whatever differs from this was somebody else, and is never taken back. */
interface Written {
  /** By path, every content that it gave the file: a process that dies may leave an earlier one. */
  files: Record<string, string[]>
  /** The settings that it found and left; none once somebody else has saved settings during the run. */
  settings: string[]
}

export const snapshotDir = (jobId: string, runId: string) =>
  join(dataDir(), "agent-run-snapshots", safeId(jobId), safeId(runId))

const fileOf = ({ jobId, id }: RunName, path: string) => join(snapshotDir(jobId, id), path)

const readSnapshot = (run: RunName) => readJson<Snapshot>(fileOf(run, "meta.json"))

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

const writtenFile = (run: RunName) => fileOf(run, "written.json")

/** Nothing when the run has written nothing into the work. */
async function readWritten(run: RunName): Promise<Written | undefined> {
  const written = await unlessMissing(readJson(writtenFile(run)))
  if (!written || written.settings) return written
  // Runs of earlier versions kept the last content only.
  const files = Object.entries(written.files as Digests).map(([path, digest]) => [path, [digest]])
  return { files: Object.fromEntries(files), settings: [written.settingsHash ?? []].flat() }
}

/** Before every write of the run, with the work's record as the write finds it. */
export async function recordWrite(run: RunName, files: Digests, settings: VideoSettings, found: JobRecord) {
  const earlier = (await readWritten(run)) ?? { files: {}, settings: [settingsHash(await readSnapshot(run))] }
  const all = { ...earlier.files }
  for (const [path, digest] of Object.entries(files)) all[path] = [...(all[path] ?? []), digest]
  const isOwn = earlier.settings.includes(settingsHash(found))
  const written: Written = { files: all, settings: isOwn ? [...earlier.settings, settingsHash({ settings })] : [] }
  await writeJson(writtenFile(run), written)
}

type Works = Pick<RunCollaborators, "getJob" | "patchJob">

/**
 * Can be gone through again after it has ended anywhere. True when the run had written into the work: then the picture
 * has to follow.
 */
export async function restoreSnapshot(run: RunName, works: Works, undoneAt?: string): Promise<boolean> {
  // Without a snapshot the run ended before it had claimed a note.
  const snapshot = await unlessMissing(readSnapshot(run))
  const written = await readWritten(run)
  if (undoneAt && !(snapshot && written)) {
    throw failure("NOTHING_TO_UNDO", { status: 409 })
  }
  if (!snapshot) return false
  const restoreNotes = () => restoreNoteFields(run.jobId, snapshot.notes, undoneAt ? { undoneAt } : { from: "working" })
  try {
    if (written) await restoreWork(run, snapshot, written, works)
  } catch (error) {
    // The notes of a failed run can be sent again whatever became of the files; an undo that failed has not happened.
    if (!undoneAt) await restoreNotes()
    throw error
  }
  await restoreNotes()
  return written !== undefined
}

async function restoreWork(run: RunName, snapshot: Snapshot, written: Written, { getJob, patchJob }: Works) {
  const work = jobPath(run.jobId)
  const before: Record<string, Buffer> = {}
  for (const path of snapshot.files.filter(writableFile)) before[path] = await readFile(fileOf(run, path))
  const present = await editableHashes(work)
  const isOwn = (path: string) => written.files[path]?.includes(present[path]) ?? false
  const isBefore = (path: string) => present[path] === (before[path] && sha256(before[path]))
  const paths = Object.keys({ ...before, ...present })
  const isUntouched = paths.every(path => isOwn(path) || isBefore(path))

  const own = paths.filter(path => isOwn(path) && !isBefore(path))
  const left = own.includes(STORYBOARD) ? before[STORYBOARD] : await unlessMissing(readFile(join(work, STORYBOARD)))
  // A storyboard that the user has saved since may use a module that the agent made.
  const isUsed = (path: string) => !isUntouched && mayUse(String(left ?? "null"), path)
  const changed = own.filter(path => path in before || !(path === STORYBOARD || isUsed(path)))
  const contents = changed.flatMap(path => (path in before ? [[path, before[path].toString("base64")]] : []))
  await writeSources(work, Object.fromEntries(contents), Object.fromEntries(changed.map(path => [path, ""])))
  if (!isUntouched) return
  const hasOwnSettings = written.settings.includes(settingsHash(await getJob(run.jobId)))
  const { settings, title } = snapshot
  await patchJob(run.jobId, { ...(hasOwnSettings && { settings }), title, hasStoryboard: true })
}

function mayUse(storyboard: string, path: string): boolean {
  try {
    return scenesForFile(JSON.parse(storyboard), path).length > 0
  } catch {
    return true
  }
}
