// The on-frame note tool: pause, draw a rectangle, write a sentence. It works over any player element.
import type { ReviewLocation } from "../../contracts/notes/review-note.ts"
import { t } from "../text/i18n.ts"
import { agentBrief, isWaiting, noteSummary } from "./review-brief.ts"
import { createComposer, type ReviewedWork } from "./review-composer.ts"
import { noteCountText, noteItems } from "./review-list.ts"
import type { Note, RouteCall } from "./review-note.ts"
import type { ReviewPlayer } from "./review-overlay.ts"
import { fillList, keepingFocus, showLine } from "./review-redraw.ts"
import { reasonOf, reviewRoutes, withNote } from "./review-routes.ts"
import {
  openReviewLocationText,
  type SourceRecord,
  showOpenReviewWarning,
  takeOpenReviewNotice,
} from "./review-source.ts"
import { type FilmIndex, fpsOf } from "./selection-frames.ts"
import { frameAt, frameCenter } from "./timeline-strip.ts"

export { PENDING_STATUSES } from "../../contracts/notes/note-status.ts"
export { agentBrief, noteSummary } from "./review-brief.ts"
export { contentBox, normalizeRect, rectPixels } from "./review-geometry.ts"
export { KINDS, kindLabel, STATUS_LABELS, statusLabel } from "./review-labels.ts"

/**
 * The host owns these elements and callbacks. `api` has to resolve to the parsed answer and reject
 * when a call fails, since errors are shown only from the `catch` branches.
 */
export type ReviewerParts = {
  video: ReviewPlayer
  /** Lies exactly over the player and holds two elements: the rectangle, then the hint. */
  overlay: HTMLElement
  form: HTMLFormElement
  list: HTMLElement
  panel: HTMLElement
  api: RouteCall
  /**
   * The result is awaited, so a rejected promise counts as a failed copy just as a throw does.
   */
  copy: (text: string) => unknown
  /**
   * Called from `setNotes`, so it also gets an empty list when a load begins.
   */
  onNotes?: (notes: Note[]) => void
  onSeek: (seconds: number) => void
}

/**
 * Ties the composer, the list and the panel to one shared state: the loaded work, its notes, the
 * note on show and the open notes file. Requests outlive a change of work, so after waiting they
 * check that their work is still the loaded one before they touch that state.
 */
export function createReviewer({ video, overlay, form, list, panel, api, copy, onNotes, onSeek }: ReviewerParts) {
  // The cast hides a null, so the panel must hold the elements named `manual`, `copy`, `count` and
  // `status`.
  const part = <Part extends HTMLElement>(name: string) => panel.querySelector(`[data-review-${name}]`) as Part
  const manualCopy = part<HTMLTextAreaElement>("manual")
  const copyButton = part<HTMLButtonElement>("copy")
  const locationLine = Object.assign(document.createElement("p"), { className: "hint", hidden: true })
  locationLine.dataset.reviewLocation = ""
  const warningLine = Object.assign(document.createElement("p"), { className: "hint review-warning", hidden: true })
  warningLine.role = "status"
  // Both lines start hidden. The warning's `status` role lets screen readers announce a change of
  // its text.
  panel.append(locationLine, warningLine)

  let work: ReviewedWork | null = null
  let notes: Note[] = []
  let shown: Note | null = null
  let openReview: ReviewLocation | null = null

  // Compares ids, not objects, so an answer still counts when the same work was loaded again in
  // the meantime. `load` is stricter and compares the object.
  const isLoaded = ({ id }: ReviewedWork) => work?.id === id
  const say = (text: string) => {
    part("status").textContent = text
  }

  const composer = createComposer({
    video,
    overlay,
    form,
    work: () => work,
    // A failed save throws to the composer before `close` is reached. After a good one the
    // composer must close first, because `showNote` leaves the layer alone while a note is being
    // written. The player isn't moved, and the location is read again because the answer holds
    // only the note.
    async save(target, body) {
      const saved = await reviewRoutes(api, target.id).add(body)
      if (!isLoaded(target)) return
      composer.close()
      setNotes(withNote(notes, saved))
      showNote(saved, false)
      void readLocation(target)
    },
  })
  const { layer } = composer

  function markShown() {
    for (const item of list.querySelectorAll<HTMLElement>("[data-note-id]")) {
      item.classList.toggle("selected", item.dataset.noteId === shown?.id)
    }
  }

  // Notes of a loaded work change through here, which keeps the count, the copy button, the list
  // and the host in step. The mark is set again after the list has been filled.
  function setNotes(next: Note[]) {
    notes = next
    part("count").textContent = noteCountText(notes)
    copyButton.disabled = !notes.some(isWaiting)
    keepingFocus(list, () => fillList(list, noteItems(notes, work?.index)))
    markShown()
    onNotes?.(notes)
  }

  function showNote(note: Note, seek = true) {
    const index = work?.index
    // Aims at the middle of a frame, so that a small rounding error can't land on its neighbour:
    // 15 seconds at 30 frames a second is frame 450, and the seek goes to 450.5 / 30. Without an
    // index there is no seek.
    if (seek && index) onSeek(frameCenter(frameAt(noteSummary(note, index).seconds, fpsOf(index)), fpsOf(index)))
    shown = note
    markShown()
    // The rectangle that will be saved stays in view for as long as its note is being written.
    if (composer.isActive()) return
    layer.setMode(note.rect ? "showing" : "hidden")
    layer.hint("")
    layer.draw(note.rect, note.note)
  }

  function clearShown() {
    shown = null
    markShown()
    if (!composer.isActive()) layer.setMode("hidden")
  }

  // Draws the same rectangle again, for when the overlay's size has changed. A note being written
  // goes before the one on show.
  function redraw() {
    if (!layer.isDrawn()) return
    if (composer.isActive()) layer.draw(composer.rect())
    else layer.draw(shown?.rect, shown?.note)
  }

  // Null clears both lines. The visible line shortens the path, and the tooltip keeps it whole.
  function showLocation(location: ReviewLocation | null | undefined) {
    openReview = location ?? null
    showLine(locationLine, openReviewLocationText(openReview))
    locationLine.title = openReview?.path ?? ""
    showOpenReviewWarning(warningLine, openReview)
    const notice = takeOpenReviewNotice(openReview)
    // Comes last, so the notice replaces whatever the status line said, and an empty one leaves
    // that text alone.
    if (notice) say(notice)
  }

  async function readLocation(target: ReviewedWork) {
    // The note itself has been saved, whatever becomes of this read.
    const answer = await reviewRoutes(api, target.id)
      .read()
      .catch(() => null)
    // A failed read keeps the lines as they were, while an answer without a location clears them.
    if (answer && isLoaded(target)) showLocation(answer.openReview)
  }

  async function setStatus(target: ReviewedWork, id: string, status: string) {
    try {
      const changed = await reviewRoutes(api, target.id).change(id, { status })
      if (!isLoaded(target)) return
      setNotes(withNote(notes, changed))
      await readLocation(target)
    } catch (error) {
      if (isLoaded(target)) say(t("review.statusFailed", reasonOf(error)))
    }
  }

  async function copyBrief() {
    if (!work) return
    // Built before the wait, so the text offered for manual copying is the one that the clipboard
    // refused.
    const text = agentBrief(work.id, notes, work.index, {}, work.source, openReview)
    try {
      await copy(text)
      manualCopy.hidden = true
      say(t("review.copied"))
    } catch {
      manualCopy.value = text
      manualCopy.hidden = false
      manualCopy.focus()
      manualCopy.select()
      say(t("review.manualCopy"))
    }
  }

  function reset() {
    // Must come before `clearShown`, which hides the layer only when the composer is no longer
    // active.
    composer.close()
    clearShown()
    work = null
    notes = []
    showLocation(null)
    panel.hidden = true
  }

  async function load(id: string, index: FilmIndex | null = null, source?: SourceRecord | null) {
    reset()
    // A new object for each load, even of the same id. Comparing it after the wait lets only the
    // latest load fill the list.
    const target = { id, index, source: source ?? index?.sourceVideo ?? null }
    work = target
    say("")
    manualCopy.hidden = true
    panel.hidden = false
    setNotes([])
    try {
      const answer = await reviewRoutes(api, id).read()
      if (work !== target) return
      setNotes(Array.isArray(answer.notes) ? answer.notes : [])
      showLocation(answer.openReview)
    } catch (error) {
      if (work === target) say(t("review.loadFailed", reasonOf(error)))
    }
  }

  copyButton.addEventListener("click", copyBrief)
  // One listener on the list serves its buttons however often the items are filled in again. A
  // button with a status changes the note, and another button in the item shows it.
  list.addEventListener("click", event => {
    const button = (event.target as Element).closest("button")
    const note = notes.find(({ id }) => id === button?.closest<HTMLElement>("[data-note-id]")?.dataset.noteId)
    if (!button || !note || !work) return
    if (button.dataset.status) void setStatus(work, note.id, button.dataset.status)
    else showNote(note)
  })

  return {
    load,
    reset,
    start: composer.start,
    cancel: composer.cancel,
    showNote,
    clearShown,
    redraw,
    // Getters, because the state behind them is replaced and a copied value would go stale.
    get active() {
      return composer.isActive()
    },
    get notes() {
      return notes
    },
  }
}
