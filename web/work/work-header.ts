// Everything that the work page draws from the open work's record.
import { byId, element, showText } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import { page, tell } from "../page.ts"
import { renderExportPanel, workFileAddress } from "../progress/export-panel.ts"
import { exportTaskState } from "../progress/export-task.ts"
import { refresh } from "../refresh.ts"
import type { OpenWork, WorkSession } from "../session/session.ts"
import { exportStale, isQueued, pictureStale, workRoute } from "../session/work-record.ts"
import { t } from "../text/i18n.ts"
import { deriveWorkStatus, queuedWorkLabel } from "../text/work-status.ts"
import { authorWarningText, splitWorkWarnings, workWarningMessages, workWarningText } from "../text/work-warnings.ts"
import { documentAssetsNote, renderDeliveryQuality } from "./findings/quality-panels.ts"
import { renderStatusBox } from "./findings/status-box.ts"
import { updateCompare } from "./versions/compare.ts"
import { versions } from "./versions/work-versions.ts"

export { exportStale, pictureStale }

export const exportedVideo = () => byId<HTMLVideoElement>("previewVideo")

/**
 * A title of nothing but spaces trims to "" and, like undefined, gives way to the translated
 * placeholder.
 */
export function displayTitle(title: string | undefined): string {
  return title?.trim() || t("status.shareUntitled")
}

export function showProjectTitle(job: OpenWork): void {
  const heading = byId("projectTitle")
  heading.textContent = heading.title = displayTitle(job.title || job.originalName)
}

export function renderTitleField({ draft }: WorkSession): void {
  byId("editorAdvancedSettings").hidden = !draft
  const field = byId<HTMLInputElement>("workTitleInput")
  const title = draft?.title ?? ""
  // Written only on a difference, so a redraw while the user types does not move the caret.
  // Without a draft the field is emptied.
  if (field.value !== title) field.value = title
}

/**
 * Derives one status and hands it to the panels, so that they agree. renderStage runs before the
 * status box because its answer is an argument there, and the "work" signal goes out last, when
 * the page is already drawn.
 */
export function updateProjectStatus(work: WorkSession): void {
  const { job } = work
  const queued = isQueued(job)
  const task = page.state?.tasks?.find(({ id }) => id === job.id)
  // Needs the loaded page state as well as a queued record; otherwise it stays undefined and the
  // wording is left to deriveWorkStatus.
  const stageText = queued && job.status === "queued" && page.state ? queuedWorkLabel(job, page.state) : undefined
  const status = deriveWorkStatus(job, { notes: work.selectionEditor?.notes, queued, task, stageText })
  const playerFault = job.previewStopped
    ? t("app.workPlayerStopped")
    : job.previewFailed
      ? t("app.workPlayerFailed")
      : ""
  // A running task outranks a player fault: with previewFailed set and status.working true, the
  // label and state still come from the status. Once the work rests, the fault shows as "failed".
  const isFaulty = playerFault !== "" && !status.working
  const label = isFaulty ? playerFault : status.label
  byId("projectStatus").dataset.state = isFaulty ? "failed" : status.state
  byId("projectStatus").title = [label, workWarningText(job)].filter(Boolean).join("\n")
  showText(byId("projectStage"), label)

  const pictured = renderStage(work)
  updateCompare(work)
  renderStatusBox(work, status, pictured)
  renderExportPanel(work, status.working)
  renderAdvice(job)
  renderDeliveryQuality(job)
  versions?.update(job, { working: status.working })
  tell("work")
}

/** The exported film stands in only where the player has nothing to play. Answers whether the stage has a picture. */
function renderStage({ job, playerStarted: playing }: WorkSession): boolean {
  const video = exportedVideo()
  // The strict comparison matters: while hasProject is undefined the film stays hidden, and it
  // appears when the record says outright that there is no project.
  const standsIn = Boolean(job.hasVideo) && !playing && job.hasProject === false
  // Unseen, the film of a one-line video is loaded too: the time until then goes into its report.
  const isTimed = job.hasVideo && page.descriptionSubmissions.has(job.id)
  // An address does not mean a visible film. If the player runs and the id is in
  // descriptionSubmissions, standsIn is false and isTimed true, so the video loads while hidden.
  const address = standsIn || isTimed ? workFileAddress(job, "preview.mp4") : null
  video.hidden = !standsIn
  // Compares the attribute, because the src property reads back as a resolved absolute URL.
  // Assigning it again would restart loading on each redraw.
  if (address && video.getAttribute("src") !== address) video.src = address
  if (!address && video.hasAttribute("src")) {
    video.removeAttribute("src")
    // Removing the attribute alone leaves the old film in the element; load() makes it let go.
    video.load()
  }
  // A film loaded just for timing does not count as a picture.
  const pictured = playing || standsIn
  byId("projectView").dataset.picture = String(pictured)
  return pictured
}

function renderAdvice(job: OpenWork): void {
  const warnings = workWarningMessages(job).map(message => element("li", "", message))
  byId("workWarnings").replaceChildren(...warnings)
  byId("workWarnings").hidden = !warnings.length
  showText(byId("documentAssetsNote"), documentAssetsNote(job))
  const forAuthors = authorWarningText(splitWorkWarnings(job).authorWarnings)
  showText(byId("authorWarningsText"), forAuthors)
  byId("authorWarnings").hidden = !forAuthors
}

/** Runs the task again that did not finish: an export stays an export, anything else only makes the picture. */
export async function restartCurrentJob({ job }: WorkSession): Promise<void> {
  const { retryExport } = exportTaskState(job, page.state?.tasks)
  // With lastTaskKind "make" the retry posts {} and the film is made too; otherwise compileOnly
  // limits it to the picture, unless exportTaskState asks for the export again.
  const wantsFilm = retryExport || job.lastTaskKind === "make"
  // Only a whole production drafts from a description; a retry is refused until there is a storyboard.
  if (job.descriptionRequest && !job.hasStoryboard) await jsonPost(workRoute(job.id, "/render"))
  else await jsonPost(workRoute(job.id, "/retry"), wantsFilm ? {} : { compileOnly: true })
  // Reads the state after the post, so the page can show the restarted task. If the post rejects,
  // this is skipped and the caller gets the error.
  await refresh()
}
