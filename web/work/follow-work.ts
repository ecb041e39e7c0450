// What the work page does with the open work's fresh record: new narration, a new picture, or only a new status.
import type { JobRecord } from "../../contracts/job.ts"
import { toast } from "../common/toast.ts"
import { type OpenWork, page } from "../page.ts"
import { exportLanded } from "../progress/export-task.ts"
import { announceExport } from "../progress/work-export.ts"
import { t } from "../text/i18n.ts"
import { loadEvidence } from "./findings/work-evidence.ts"
import { selectJob } from "./open-work.ts"
import type { Focus } from "./preview-navigation.ts"
import { hotUpdateLive } from "./returning.ts"
import { updateProjectStatus } from "./work-header.ts"
import { isCompiled, isOpen, isQueued, pictureAvailable, SAVED_STAGE } from "./work-record.ts"
import { runDeferredUpdate } from "./work-save.ts"

/** The film from before the task. The open record may get the new one while the task is still in the queue. */
let beforeTask: Pick<JobRecord, "report"> | undefined

export async function followOpenWork(fresh: JobRecord, focus: Focus | undefined): Promise<void> {
  const open = page.currentJob
  if (!open) return
  page.live?.updateJob(fresh)
  if (page.watchedWork !== fresh.id) beforeTask = { report: open.report }
  const landed = exportLanded(beforeTask, fresh, page.watchedWork === fresh.id, isQueued(fresh))
  page.watchedWork = isQueued(fresh) || fresh.status === "running" ? fresh.id : null

  if (audioArrived(open, fresh)) await takeNarration(fresh, focus)
  else if (pictureChanged(open, fresh)) await takePicture(fresh, focus)
  else takeStatus(open, fresh)
  if (landed) announceExport(fresh)
  runDeferredUpdate()
}

const audioArrived = (open: OpenWork, { audioReadyAt, compiledAt, audioPending }: JobRecord) =>
  audioReadyAt && audioReadyAt !== open.audioReadyAt && compiledAt === open.compiledAt && audioPending !== true

function pictureChanged(open: OpenWork, fresh: JobRecord): boolean {
  if (!page.draft && fresh.hasStoryboard) return true
  if (page.dirty) return false
  if (fresh.hasVideo && fresh.report?.generatedAt !== open.report?.generatedAt) return true
  if (!pictureAvailable(fresh)) return false
  const { kind, watchHash } = fresh.externalSource ?? {}
  if (kind === "remotion" && watchHash && watchHash !== open.externalSource?.watchHash) return true
  return fresh.hasStoryboard === true && fresh.updatedAt !== open.updatedAt
}

function pictureIsCurrent({ id, stage }: JobRecord): void {
  if (stage !== SAVED_STAGE) page.pictureUpdates.delete(id)
}

function merge(fresh: JobRecord): void {
  // A record that has no details of a failure leaves the field out: those of an earlier one must not explain the next.
  if (page.currentJob) updateProjectStatus(Object.assign(page.currentJob, { errorDetail: null }, fresh))
}

async function takeNarration(fresh: JobRecord, focus: Focus | undefined): Promise<void> {
  const { live } = page
  const result = await live?.refreshAudio().catch(error => toast(error.message))
  if (!isOpen(fresh.id) || page.live !== live) return
  if (result !== "picture") return merge(fresh)
  if (await selectJob(fresh.id, { automatic: true })) await hotUpdateLive(fresh.id, { focus })
}

async function takePicture(fresh: JobRecord, focus: Focus | undefined): Promise<void> {
  const { id } = fresh
  pictureIsCurrent(fresh)
  // What the page has asked for itself is resumed where it was asked; an agent's change comes into the open player.
  const inPlace = page.liveResumeRequest?.jobId !== id && page.live !== null
  if (inPlace && page.liveDeepLink === id) page.liveDeepLink = page.liveDeepLinkSeconds = null
  if ((await selectJob(id, { automatic: true })) && inPlace) await hotUpdateLive(id, { focus })
}

function takeStatus(open: OpenWork, fresh: JobRecord): void {
  const finished = isCompiled(fresh) && fresh.status !== open.status
  if (finished) pictureIsCurrent(fresh)
  // The task is still leaving the queue. Its record may never change again, and must then still count as new.
  const isOwed = isCompiled(fresh) && !pictureAvailable(fresh)
  merge(isOwed ? { ...fresh, updatedAt: open.updatedAt } : fresh)
  if (!finished) return
  loadEvidence(open).catch(error => {
    if (error.name !== "AbortError") toast(t("app.workEvidenceFailed", { error: error.message }))
  })
}
