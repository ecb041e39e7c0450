// The status box: alone on the stage while nothing can play, else above it whenever it asks for something.

import { fieldsOf, isRecord, listOf } from "../../../contracts/values.ts"
import { isStoryboardValidationFailure } from "../../../contracts/work/environment-errors.ts"
import { byId, showText } from "../../common/elements.ts"
import { page } from "../../page.ts"
import { exportRefusal, exportTaskState } from "../../progress/export-task.ts"
import { renderMakingProgress } from "../../progress/making-progress.ts"
import type { OpenWork, WorkSession } from "../../session/session.ts"
import { exportStale, hasStopped, isQueued } from "../../session/work-record.ts"
import { findingLines, knownSentence, localizedError, ownWords } from "../../text/error-sentence.ts"
import { canTryAgain, storyboardErrorLines, storyboardHumanMessage } from "../../text/error-text.ts"
import { t } from "../../text/i18n.ts"
import { canOpenErrorCapabilities } from "../../views.ts"

type Status = { label: string; working: boolean }
type Notice = { state: "failed" | "warning" | "plain"; icon: string; message: string; details?: string }

function noticeOf(job: OpenWork, { working, label }: Status, unexplained: boolean): Notice | undefined {
  const { exporting, retryExport } = exportTaskState(job, page.state?.tasks)
  const plain = (icon: string, message: string): Notice => ({ state: "plain", icon, message })
  const failed = (message: string, details: string): Notice => {
    return { state: "failed", icon: "i-exclamation-circle", message, details }
  }
  if (exporting)
    return plain("i-box-arrow-up", t(job.status === "running" ? "app.workExporting" : "app.workExportWaiting"))
  if (working) return unexplained ? plain("i-clock", label) : undefined
  if (job.status === "error") {
    const { errorDetail, error } = job
    const findings = codeFindings(error)
    if (findings.length) return failed(t("app.workCodeFailed"), findings.map(faultText).join("\n\n"))
    const message = errorDetail
      ? storyboardHumanMessage(errorDetail)
      : (knownSentence(error) ?? t("app.workFailedKept"))
    const details = [...draftFindings(job), errorDetail?.code, ownWords(error ?? errorDetail?.message)]
    return failed(message, details.filter(Boolean).join("\n"))
  }
  if (job.status === "interrupted") {
    return { state: "warning", icon: "i-exclamation-triangle", message: t("app.workInterrupted") }
  }
  if (job.status === "cancelled")
    return plain("i-clock-history", t(retryExport ? "app.workExportCancelled" : "app.workCancelled"))
  if (job.status === "storyboard") return unexplained ? plain("i-film", t("app.workStoryboardReady")) : undefined
  const refusal = exportRefusal(job)
  if (refusal) {
    const { errorKey, message } = refusal
    const sentence = errorKey ? localizedError(refusal) : knownSentence(message)
    return failed(sentence ?? t("app.workFailedKept"), ownWords(message))
  }
  const faults = job.verification?.runtimeErrors ?? []
  if (faults.length) return failed(t("app.workCheckFailed"), faults.map(faultText).join("\n\n"))
  if (job.verification?.status === "failed") return failed(label, ownWords(job.verification.error?.message))
  const stopped = exportStale(job) ? [] : listOf(fieldsOf(job.report?.sceneCode?.runtime).blocked)
  if (stopped.length) return failed(t("app.workExportSceneStopped"), stopped.map(faultText).join("\n\n"))
}

/** Why a description's draft was refused, by scene and field. */
function draftFindings({ errorDetail, descriptionRepair }: OpenWork): string[] {
  if (!isStoryboardValidationFailure(errorDetail)) return []
  // A finding that has no sentence of its own is still about the draft, and must not read as a fault of the service.
  const findings = descriptionRepair?.errors?.filter(isRecord).map(finding => ({ status: 422, ...finding }))
  return storyboardErrorLines(findings ?? [])
}

function faultText(fault: unknown): string {
  if (!isRecord(fault)) return String(fault)
  const place = [fault.file ?? fault.sceneId, fault.line, fault.column].filter(Boolean).join(":")
  return [[place, fault.code].filter(Boolean).join(" · "), ...findingLines(fault)].filter(Boolean).join("\n")
}

/** Scene code that was refused carries its findings as JSON in the work's error text. */
function codeFindings(error: string | null | undefined): unknown[] {
  const json = /^SCENE_CODE_INVALID: (.*)/s.exec(error ?? "")?.[1]
  try {
    const { errors } = JSON.parse(json ?? "{}")
    return Array.isArray(errors) ? errors : []
  } catch {
    return []
  }
}

export function renderStatusBox({ job, draft }: WorkSession, status: Status, pictured: boolean): void {
  const { exporting, retryExport } = exportTaskState(job, page.state?.tasks)
  // The steps are for a first picture; a work that is compiled again keeps its old one in sight.
  const working = status.working && !pictured && !exporting
  const making = renderMakingProgress(byId("makingProgress"), job, { queued: isQueued(job), working })
  showText(byId("statusHeading"), making ? t("app.workMaking") : "")

  const notice = noticeOf(job, status, !pictured && !making)
  byId("statusNotice").hidden = !notice
  byId("statusBox").dataset.state = making || notice ? "shown" : "quiet"
  if (!notice) return
  byId("statusNotice").dataset.state = notice.state
  byId("statusIcon").className = `icon ${notice.icon}`
  showText(byId("statusMessage"), notice.message)
  showText(byId("statusDetailsText"), notice.details ?? "")
  byId("statusDetails").hidden = !notice.details
  renderProgress(job, status.working)

  const failure = !status.working && job.status === "error" ? job.errorDetail : null
  const voiceFailed = failure?.code === "VOICE_ENGINE_UNAVAILABLE"
  const repairable = Boolean(job.descriptionRequest && job.descriptionRepair?.canRepair)
  const repairs = repairable && isStoryboardValidationFailure(failure)
  const unmade = job.status === "storyboard"
  const lacksCapability = failure && (voiceFailed || failure.capabilityId) && canOpenErrorCapabilities(failure)
  byId("cancelExportButton").hidden = !exporting
  byId("exportAgainButton").hidden = !retryExport
  byId("useAvailableVoice").hidden = !voiceFailed || !draft
  byId("openErrorCapabilities").hidden = !lacksCapability
  byId("storyboardCorrections").hidden = !repairs
  // A description's drafts that were refused have their repair rounds, and no further try.
  const isRefused = job.descriptionRequest && !job.hasStoryboard && isStoryboardValidationFailure(failure)
  // Something has to change before another try: in the editor, which then makes the picture anew. A work that never had a
  // picture has no editor yet. Its files are changed elsewhere, and from here it is made of them.
  const asksForChange = !canTryAgain(failure)
  const retries =
    !(status.working || retryExport || repairs || isRefused || voiceFailed || (asksForChange && job.hasProject)) &&
    (hasStopped(job) || unmade)
  const fromFiles = asksForChange && job.hasStoryboard
  const label = fromFiles ? "app.workMakeFromFiles" : unmade ? "app.workMakePicture" : "app.workTryAgain"
  showText(byId("retryButton"), retries ? t(label) : "")
}

function renderProgress(job: OpenWork, working: boolean): void {
  const bar = byId("statusProgress")
  const known = job.status === "running" && job.progress > 0
  bar.hidden = !working
  bar.ariaValueNow = known ? String(Math.round(job.progress)) : null
  bar.style.setProperty("--value", String(job.progress))
}
