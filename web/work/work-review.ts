// The timeline and the inspector of the open work: loading them, seeking, and the page's keys.
import type { TimelineIndex } from "../../contracts/timeline-index.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { pendingPresentation } from "../common/presentation.ts"
import { toast } from "../common/toast.ts"
import { selectionAt } from "../editor/selection.ts"
import { createSelectionEditor, type SelectionEditor } from "../editor/selection-editor.ts"
import { isTypingTarget, keyAction, seekTarget } from "../editor/timeline-strip.ts"
import type { ReviewAnswer } from "../notes/review-note.ts"
import { type OpenWork, page } from "../page.ts"
import { t } from "../text/i18n.ts"
import { editorOptions, showNotes } from "./editor-options.ts"
import { exportedVideo, launchLive, pushRangeThemes } from "./work-player.ts"
import { exportStale, isCompiled, isOpen, isWorking, workRoute } from "./work-record.ts"
import { updateEditor } from "./work-save.ts"

/** Counts the loads: two of them may have the same key. */
let loads = 0
let loadedFor = ""
/** A waiting note that the last load has looked for already. */
let soughtNote: string | null = null
let keepingPosition = false
/** What the editor shows; it stays while the next index is read. */
let shownIndex: TimelineIndex | null = null
let shownInputs: { draft: unknown; busy: boolean } | null = null

const keyOf = (job: OpenWork) => `${job.id}-${job.updatedAt ?? job.report?.generatedAt ?? ""}`
const isBusy = (job: OpenWork) => (!page.draft && !job.externalSource) || isWorking(job)

export const reviewedWork = () => (page.reviewKey ? loadedFor : null)
export const editorIndex = () => shownIndex
export const reviewTime = () =>
  page.live || exportedVideo().hidden ? page.reviewPosition : exportedVideo().currentTime

function dropEditor(): void {
  byId("workMoreHome").append(byId("workMoreContent"))
  page.selectionEditor?.destroy()
  page.selectionEditor = page.editorJobId = page.loopSelection = shownIndex = shownInputs = null
  byId("selectionTimeline").replaceChildren()
  byId("selectionInspector").replaceChildren()
}

export function resetReview(): void {
  loads++
  dropEditor()
  page.reviewKey = ""
  page.timeline = null
  byId("timelineStatus").textContent = ""
}

/** The state is read every few seconds; the editor is drawn again only for what it has not seen. */
export function reviewIfChanged(job: OpenWork): void {
  if (!job.hasProject && !isCompiled(job)) return
  // While a task runs its progress changes the record, but not yet the film.
  const unseen = page.reviewKey !== keyOf(job) && !(isWorking(job) && shownIndex)
  if (unseen || (page.deepLinkNote && page.deepLinkNote !== soughtNote)) void loadReview(job)
  // At once, not after the load: until then its fields would write into a draft that is no longer the page's.
  if (shownIndex && (shownInputs?.draft !== page.draft || shownInputs.busy !== isBusy(job))) feedEditor(job, shownIndex)
}

function feedEditor(job: OpenWork, index: TimelineIndex) {
  const { draft } = page
  const titles = new Map(draft?.scenes.map(({ id, title }) => [id, title]))
  for (const scene of index.scenes) scene.title = titles.get(scene.id) || scene.title
  shownIndex = index
  shownInputs = { draft, busy: isBusy(job) }
  const inputs = {
    index,
    sourceVideo: job.sourceVideo,
    storyboard: draft,
    settings: page.activeSettings,
    beats: draft?.soundtrack?.beats ?? index.beats,
    busy: shownInputs.busy,
  }
  if (page.selectionEditor) page.selectionEditor.update(inputs)
  else {
    const elements = { inspector: byId("selectionInspector"), timeline: byId("selectionTimeline") }
    page.selectionEditor = createSelectionEditor(elements, { ...editorOptions(job.id), ...inputs })
  }
  page.editorJobId = job.id
  return page.selectionEditor
}

export async function loadReview(job: OpenWork): Promise<void> {
  if (page.editorJobId && page.editorJobId !== job.id) dropEditor()
  const load = ++loads
  const overtaken = () => load !== loads || !isOpen(job.id)
  const status = byId("timelineStatus")
  page.reviewKey = keyOf(job)
  loadedFor = job.id
  soughtNote = page.deepLinkNote
  page.timeline = null
  status.dataset.state = "loading"
  status.textContent = t("app.mainTimelineLoading")
  try {
    const index = await api<TimelineIndex>(workRoute(job.id, "/timeline"))
    if (overtaken()) return
    page.timeline = index
    const isOpened = page.selectionEditor !== null
    const editor = feedEditor(page.currentJob ?? job, index)
    // Only now: it has moved with its scene.
    const kept = isOpened ? editor.selection : null
    pushRangeThemes()
    const here = selectionAt(job.externalSource ? "moment" : "scene", reviewTime(), index)
    if (kept || !editor.resumeDraft()) editor.setSelection(kept ?? here, { focus: !kept })

    const review = await api<ReviewAnswer>(workRoute(job.id, "/review"))
    if (overtaken()) return
    editor.setNotes(review.notes ?? [], review)
    showNotes(job.id)
    focusWaitingNote(job.id, editor)
    void page.agentPanel?.refreshConnection()
    status.textContent = ""
  } catch (error) {
    if (overtaken()) return
    const { message, code, status: answered } = error as Error & { code?: string; status?: number }
    status.dataset.state = "failed"
    status.textContent = t("app.mainTimelineUnavailable", { message })
    if (answered !== 404 && code !== "PROJECT_MISSING") page.reviewKey = ""
  }
}

/** A link that names a second and a note means that second: the note's own start must not take its place. */
function focusWaitingNote(jobId: string, editor: SelectionEditor): void {
  const note = editor.notes.find(({ id }) => id === page.deepLinkNote)
  if (!note) return
  page.deepLinkNote = soughtNote = null
  keepingPosition = Boolean(pendingPresentation(jobId)) || page.reviewPosition > 0
  try {
    editor.focusNote(note)
    // Left in the note's text, the keyboard would look like typing and hold back the agent's next change.
    const field = document.activeElement
    if (keepingPosition && field)
      field.closest("[data-note-card]")?.querySelector("button")?.focus({ preventScroll: true })
  } finally {
    keepingPosition = false
  }
}

/** The timeline aims at the centre of a frame, which the player would round up to the next one. */
function forPlayer(seconds: number): number {
  const fps = shownIndex?.fps
  if (!fps) return seconds
  const frames = seconds * fps
  return Math.abs((frames % 1) - 0.5) < 0.05 ? Math.floor(frames) / fps : seconds
}

export function seekTo(seconds: number): void {
  if (!Number.isFinite(seconds) || keepingPosition) return
  const { live, currentJob: job } = page
  const video = exportedVideo()
  page.reviewPosition = seconds
  if (live) live.seek(forPlayer(seconds))
  else if (job && (video.hidden || exportStale(job))) void launchLive(job, { startSeconds: forPlayer(seconds) })
  else {
    video.pause()
    video.currentTime = seconds
  }
  page.selectionEditor?.reportPosition(seconds)
}

export function setPlaying(playing: boolean): void {
  const video = exportedVideo()
  if (keepingPosition) return
  if (!playing) (page.live ?? video).pause()
  else if (page.live) page.live.play()
  else if (!video.hidden) video.play().catch(error => toast(error.message))
}

function pictureInView(): boolean {
  const video = exportedVideo()
  const { top, bottom } = (
    page.live ? byId("liveFrame") : video.hidden ? byId("workLiveStage") : video
  ).getBoundingClientRect()
  return bottom > 0 && top < window.innerHeight
}

function onKeyDown(event: KeyboardEvent): void {
  const index = shownIndex
  if (!index || byId("projectView").hidden || event.defaultPrevented) return
  if (event.isComposing || document.querySelector("dialog[open]:not(#liveDialog)")) return
  const key = event.key.toLowerCase()
  if (key === "s" && (event.metaKey || event.ctrlKey)) {
    event.preventDefault()
    void updateEditor()
    return
  }
  if (isTypingTarget(event.target as HTMLElement)) return
  if (page.selectionEditor?.shortcut(key, event.shiftKey, event)) {
    event.preventDefault()
    return
  }
  const action = keyAction(event)
  if (!action || action.type === "annotate" || action.type === "goto" || action.type === "escape") return
  if (byId<HTMLDialogElement>("liveDialog").open || !pictureInView()) return
  event.preventDefault()
  seekTo(seekTarget(index, reviewTime(), action, index.totalSeconds))
}

export function installWorkKeys(): void {
  document.addEventListener("keydown", onKeyDown)
}
