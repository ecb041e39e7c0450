// A work that was opened from a video file keeps up with that file: before it is produced, and when it is overwritten.
import { stat } from "node:fs/promises"
import { join } from "node:path"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { SourceVideo } from "../../contracts/work/job-sources.ts"
import { writeJson } from "../base/common.ts"
import { withRecoverableFileLock } from "../base/disk/file-lock.ts"
import { isActive } from "../workspace/jobs/job-record.ts"
import { getJob, jobPath, patchJob } from "../workspace/jobs/job-store.ts"
import { assertUntouched, inspectVideoFile, type VideoProbe } from "./video/video-inspection.ts"
import { assertComplete, sourceVideoMedia } from "./video/video-media.ts"
import { videoBoard, writeVideoPicture } from "./video/video-picture.ts"

export { assertSourceVideoUnchanged } from "./video/video-inspection.ts"
export { inspectVideoFile, sourceVideoMedia, videoBoard, writeVideoPicture }

/** A refresh and a production of one work never interleave, in whichever processes they run. */
export const withVideoLock = <T>(id: string, action: () => Promise<T>): Promise<T> =>
  withRecoverableFileLock(join(jobPath(id), "video-refresh.lock"), action)

async function inspectAgain({ sourceVideo }: JobRecord, probe?: VideoProbe): Promise<SourceVideo> {
  const known = sourceVideo!
  return { ...known, ...(await inspectVideoFile(known.path, known.originalName, probe)) }
}

/** Writes nothing in the work: an export that fails here leaves it as it was. */
export async function preflightVideoFileExport(job: JobRecord): Promise<SourceVideo> {
  const sourceVideo = await inspectAgain(job)
  await assertComplete(sourceVideo)
  await sourceVideoMedia({ id: job.id, sourceVideo }, { forExport: true })
  return sourceVideo
}

export async function prepareVideoFileJob(
  job: JobRecord,
  { compileOnly = false, forExport = true }: { compileOnly?: boolean; forExport?: boolean } = {},
): Promise<JobRecord> {
  const sourceVideo = forExport && !compileOnly ? await preflightVideoFileExport(job) : await inspectAgain(job)
  if (compileOnly) return writeVideoPicture(job, sourceVideo)
  await writeJson(join(jobPath(job.id), "storyboard.json"), videoBoard(sourceVideo))
  return patchJob(job.id, { sourceVideo })
}

interface VideoRefreshOptions {
  probe?: VideoProbe
  /** Whether the caller still wants the result. */
  active?: () => boolean
}

/** Null when there was nothing to do, or somebody else is at it. */
export async function refreshVideoFileJob(
  id: string,
  { probe, active = () => true }: VideoRefreshOptions = {},
): Promise<JobRecord | null> {
  const before = await getJob(id)
  if (!before.sourceVideo || isActive(before.status)) return null
  const { hash } = before.sourceVideo
  const sourceVideo = await inspectAgain(before, probe)
  if (sourceVideo.hash === hash || !active()) return null

  const stamp = await stat(sourceVideo.path)
  const media = await sourceVideoMedia({ id, sourceVideo })
  await assertUntouched(sourceVideo.path, stamp)
  if (isActive((await getJob(id)).status)) return null

  return withVideoLock(id, async () => {
    const job = await getJob(id)
    if (!active() || isActive(job.status) || job.sourceVideo?.hash !== hash) return null
    const refreshed = await writeVideoPicture(job, sourceVideo, media)
    await returnToLastNote(refreshed, sourceVideo)
    return refreshed
  })
}

async function returnToLastNote({ id, settings }: JobRecord, { durationSeconds }: SourceVideo): Promise<void> {
  // Every production loads this module, and none needs the notes.
  const [{ readReview }, { writeJobFocus }] = await Promise.all([
    import("../notes/review-notes.ts"),
    import("../notes/focus.ts"),
  ])
  const note = (await readReview(id)).notes.at(-1)
  // Another tool's note knows its second, but no scene and no offset in one.
  const noted = note?.sceneId === null ? note.t : note?.offset
  const atSeconds = Math.max(0, Math.min(noted ?? 0, durationSeconds - 1 / settings.fps))
  await writeJobFocus(id, { atSeconds, sceneId: "video" }, { openPreview: true, noteIds: note ? [note.id] : [] })
}
