// The timeline and the inspector of the open work: loading them, and the page's keys.

import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { workKind } from "../../contracts/work/work-kind.ts"
import { keepsKey } from "../../contracts/workbench/control-keys.ts"
import { agentPanel } from "../agents/agent-host.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { pendingPresentation } from "../common/presentation.ts"
import { createSelectionEditor, type SelectionEditor } from "../editor/selection-editor.ts"
import type { ReviewAnswer } from "../notes/review-note.ts"
import { selectionAt } from "../notes/selection.ts"
import { isTypingTarget, keyAction, seekTarget } from "../notes/timeline-strip.ts"
import { page } from "../page.ts"
import { openedWork, type WorkSession } from "../session/session.ts"
import { isCompiled, isWorking, workRoute } from "../session/work-record.ts"
import { t } from "../text/i18n.ts"
import { editorOptions, showNotes } from "./editor-options.ts"
import { exportedVideo } from "./work-header.ts"
import { pushRangeThemes } from "./work-player.ts"
import { reviewTime, seekTo } from "./work-seek.ts"

const keyOf = ({ job }: WorkSession) => `${job.id}-${job.updatedAt ?? job.report?.generatedAt ?? ""}`
const isBusy = ({ draft, job }: WorkSession) => (!draft && workKind(job) !== "external-remotion") || isWorking(job)

/** The editor's places stay on the page for the next work. */
export function endReview(work: WorkSession): void {
  byId("workMoreHome").append(byId("workMoreContent"))
  work.selectionEditor?.destroy()
  byId("selectionTimeline").replaceChildren()
  byId("selectionInspector").replaceChildren()
  byId("timelineStatus").textContent = ""
}

/** The state is read every few seconds; the editor is drawn again only for what it has not seen. */
export function reviewIfChanged(work: WorkSession): void {
  const { job, draft, shownIndex, shownInputs } = work
  if (!job.hasProject && !isCompiled(job)) return
  // While a task runs its progress changes the record, but not yet the film.
  const unseen = work.reviewKey !== keyOf(work) && !(isWorking(job) && shownIndex)
  if (unseen || (page.deepLinkNote && page.deepLinkNote !== work.soughtNote)) void loadReview(work)
  // At once, not after the load: until then its fields would write into a draft that is no longer the page's.
  if (shownIndex && (shownInputs?.draft !== draft || shownInputs.busy !== isBusy(work))) feedEditor(work, shownIndex)
}

function feedEditor(work: WorkSession, index: TimelineIndex) {
  const { draft, job } = work
  const titles = new Map(draft?.scenes.map(({ id, title }) => [id, title]))
  for (const scene of index.scenes) scene.title = titles.get(scene.id) || scene.title
  work.shownIndex = index
  work.shownInputs = { draft, busy: isBusy(work) }
  const inputs = {
    index,
    sourceVideo: job.sourceVideo,
    storyboard: draft,
    settings: work.activeSettings,
    beats: draft?.soundtrack?.beats ?? index.beats,
    busy: work.shownInputs.busy,
  }
  if (work.selectionEditor) work.selectionEditor.update(inputs)
  else {
    const elements = { inspector: byId("selectionInspector"), timeline: byId("selectionTimeline") }
    work.selectionEditor = createSelectionEditor(elements, { ...editorOptions(work), ...inputs })
  }
  return work.selectionEditor
}

export async function loadReview(work: WorkSession): Promise<void> {
  const { job } = work
  const signal = work.nextFilmRead()
  const status = byId("timelineStatus")
  work.reviewKey = keyOf(work)
  work.soughtNote = page.deepLinkNote
  work.timeline = null
  status.dataset.state = "loading"
  status.textContent = t("app.mainTimelineLoading")
  try {
    const index = await api<TimelineIndex>(workRoute(work.id, "/timeline"), { signal })
    work.timeline = index
    const isOpened = work.selectionEditor !== null
    const editor = feedEditor(work, index)
    // Only now: it has moved with its scene.
    const kept = isOpened ? editor.selection : null
    pushRangeThemes(work)
    const here = selectionAt(workKind(job) === "external-remotion" ? "moment" : "scene", reviewTime(work), index)
    // The cursor goes into no field: until the user writes, the keys belong to the film.
    if (kept || !editor.resumeDraft()) editor.setSelection(kept ?? here, { focus: false })

    const review = await api<ReviewAnswer>(workRoute(work.id, "/review"), { signal })
    editor.setNotes(review.notes ?? [], review)
    showNotes(work)
    focusWaitingNote(work, editor)
    void agentPanel?.refreshConnection()
    status.textContent = ""
  } catch (error) {
    if (signal.aborted) return
    const { message, code, status: answered } = error as Error & { code?: string; status?: number }
    status.dataset.state = "failed"
    status.textContent = t("app.mainTimelineUnavailable", { message })
    if (answered !== 404 && code !== "PROJECT_MISSING") work.reviewKey = ""
  }
}

/** A link that names a second and a note means that second: the note's own start must not take its place. */
function focusWaitingNote(work: WorkSession, editor: SelectionEditor): void {
  const note = editor.notes.find(({ id }) => id === page.deepLinkNote)
  if (!note) return
  page.deepLinkNote = work.soughtNote = null
  work.keepingPosition = Boolean(pendingPresentation(work.id)) || work.reviewPosition > 0
  try {
    editor.focusNote(note)
    // Left in the note's text, the keyboard would look like typing and hold back the agent's next change.
    byId("statusBox").focus({ preventScroll: true })
  } finally {
    work.keepingPosition = false
  }
}

function pictureInView({ live }: WorkSession): boolean {
  const video = exportedVideo()
  const { top, bottom } = (
    live ? byId("liveFrame") : video.hidden ? byId("workLiveStage") : video
  ).getBoundingClientRect()
  return bottom > 0 && top < window.innerHeight
}

function onKeyDown(event: KeyboardEvent): void {
  const work = openedWork()
  const index = work?.shownIndex
  if (!index || byId("projectView").hidden || event.defaultPrevented) return
  if (event.isComposing || document.querySelector("dialog[open]:not(#liveDialog)")) return
  const key = event.key.toLowerCase()
  if (key === "s" && (event.metaKey || event.ctrlKey)) {
    event.preventDefault()
    void work.update()
    return
  }
  if (isTypingTarget(event.target as HTMLElement) || keepsKey(event.target as HTMLElement, key)) return
  if (work.selectionEditor?.shortcut(key, event.shiftKey, event)) {
    event.preventDefault()
    return
  }
  const action = keyAction(event)
  if (!action || action.type === "annotate" || action.type === "goto" || action.type === "escape") return
  if (byId<HTMLDialogElement>("liveDialog").open || !pictureInView(work)) return
  event.preventDefault()
  seekTo(work, seekTarget(index, reviewTime(work), action, index.totalSeconds))
}

export function installWorkKeys(): void {
  document.addEventListener("keydown", onKeyDown)
}
