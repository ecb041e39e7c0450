// What the work page does with the open work's fresh record: new narration, a new picture, or only a new status.
import type { JobRecord } from "../../contracts/work/job.ts"
import { report, toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { exportLanded } from "../progress/export-task.ts"
import { announceExport } from "../progress/work-export.ts"
import type { WorkSession } from "../session/session.ts"
import { isCompiled, isQueued, pictureAvailable, SAVED_STAGE } from "../session/work-record.ts"
import { t } from "../text/i18n.ts"
import { loadEvidence } from "./findings/work-evidence.ts"
import type { Focus } from "./preview-navigation.ts"
import { hotUpdateLive } from "./returning.ts"
import { runDeferredUpdate } from "./work-save.ts"

export async function followOpenWork(work: WorkSession, fresh: JobRecord, focus: Focus | undefined): Promise<void> {
  const { beforeTask } = work
  work.live?.updateJob(fresh)
  const landed = exportLanded(beforeTask, fresh, beforeTask !== null, isQueued(fresh))
  const isProduced = isQueued(fresh) || fresh.status === "running"
  // The open record may get the new film while the task is still in the queue.
  work.beforeTask = isProduced ? (beforeTask ?? { report: work.job.report }) : null

  if (audioArrived(work, fresh)) await takeNarration(work, fresh, focus)
  else if (pictureChanged(work, fresh)) await takePicture(work, fresh, focus)
  else takeStatus(work, fresh)
  if (work.signal.aborted) return
  if (landed) announceExport(fresh)
  runDeferredUpdate(work)
}

const audioArrived = ({ job }: WorkSession, { audioReadyAt, compiledAt, audioPending }: JobRecord) =>
  audioReadyAt && audioReadyAt !== job.audioReadyAt && compiledAt === job.compiledAt && audioPending !== true

function pictureChanged({ job, draft, dirty }: WorkSession, fresh: JobRecord): boolean {
  if (!draft && fresh.hasStoryboard) return true
  if (dirty) return false
  if (fresh.hasVideo && fresh.report?.generatedAt !== job.report?.generatedAt) return true
  if (!pictureAvailable(fresh)) return false
  const { kind, watchHash } = fresh.externalSource ?? {}
  if (kind === "remotion" && watchHash && watchHash !== job.externalSource?.watchHash) return true
  return fresh.hasStoryboard === true && fresh.updatedAt !== job.updatedAt
}

function pictureIsCurrent({ id, stage }: JobRecord): void {
  if (stage !== SAVED_STAGE) page.pictureUpdates.delete(id)
}

function merge(work: WorkSession, fresh: JobRecord): void {
  // A record that has no details of a failure leaves the field out: those of an earlier one must not explain the next.
  Object.assign(work.job, { errorDetail: null }, fresh)
  work.show()
}

async function takeNarration(work: WorkSession, fresh: JobRecord, focus: Focus | undefined): Promise<void> {
  const { live } = work
  const result = await live?.refreshAudio().catch(report)
  if (work.live !== live) return
  if (result !== "picture") return merge(work, fresh)
  if (await work.reopen()) await hotUpdateLive(work, { focus })
}

async function takePicture(work: WorkSession, fresh: JobRecord, focus: Focus | undefined): Promise<void> {
  pictureIsCurrent(fresh)
  // What the page has asked for itself is resumed where it was asked; an agent's change comes into the open player.
  const inPlace = work.resumeAt === null && work.live !== null
  if (inPlace && page.liveDeepLink === work.id) page.liveDeepLink = page.liveDeepLinkSeconds = null
  if ((await work.reopen()) && inPlace) await hotUpdateLive(work, { focus })
}

function takeStatus(work: WorkSession, fresh: JobRecord): void {
  const { status, updatedAt } = work.job
  const finished = isCompiled(fresh) && fresh.status !== status
  if (finished) pictureIsCurrent(fresh)
  // The task is still leaving the queue. Its record may never change again, and must then still count as new.
  const isOwed = isCompiled(fresh) && !pictureAvailable(fresh)
  merge(work, isOwed ? { ...fresh, updatedAt } : fresh)
  if (!finished) return
  loadEvidence(work).catch(error => {
    if (error.name !== "AbortError") toast(t("app.workEvidenceFailed", { error: error.message }))
  })
}
