// Annotating with the on-frame note tool: the pinned time, the rectangle and the form.
import type { PickRect } from "../../contracts/notes/note-time.ts"
import { t } from "../text/i18n.ts"
import { draftsOf } from "./note-drafts.ts"
import { createOverlay, type ReviewPlayer } from "./review-overlay.ts"
import { isComposing } from "./review-redraw.ts"
import { reasonOf } from "./review-routes.ts"
import { externalRemotionSource, hasSourceVideo, type SourceRecord } from "./review-source.ts"
import { selectionAt } from "./selection.ts"
import type { FilmIndex, Selection } from "./selection-frames.ts"
import { describeSelection } from "./selection-text.ts"
import { secondsText } from "./timeline-strip.ts"

/** The name of the one draft that a work has here. */
const DRAFT = "frame"

export type ReviewedWork = { id: string; index: FilmIndex | null; source: SourceRecord | null }

type ComposerParts = {
  video: ReviewPlayer
  overlay: HTMLElement
  form: HTMLFormElement
  work: () => ReviewedWork | null
  save: (work: ReviewedWork, body: object) => Promise<void>
}

export function createComposer({ video, overlay, form, work, save }: ComposerParts) {
  // The result is cast without a check, so the form must contain each element that is looked up
  // below.
  const part = <Part extends HTMLElement>(selector: string) => form.querySelector(selector) as Part
  const field = part<HTMLTextAreaElement>("[data-note-text]")
  const statusLine = part("[data-note-status]")
  const clearButton = part("[data-note-clear]")
  // A button without a type submits by default, so it is accepted too, unless it is the clear or
  // cancel button.
  const submitButton = part<HTMLButtonElement>(
    '[type="submit"], button:not([type], [data-note-clear], [data-note-cancel])',
  )
  const kinds = () => [...form.querySelectorAll<HTMLInputElement>('[name="noteKind"]')]

  let active = false
  let rect: PickRect | null = null
  let pinnedTime = 0
  // Once the user has picked a kind, drawing or clearing a rectangle no longer changes it.
  let kindPicked = false

  const focusField = () => field.focus({ preventScroll: true })
  const impliedKind = () => (rect ? "visual" : "other")

  // A mere click gives null and keeps the earlier rectangle. It is drawn again because the drag
  // may have changed or hidden the outline.
  const layer = createOverlay(overlay, video, drawn => {
    if (drawn) layer.hint(t("review.framedHint"))
    setRect(drawn ?? rect)
    focusField()
  })

  /** A note on a source belongs to its frame; one on an own work to what is being said, else to the scene. */
  function noteSelection(): Selection {
    const { index, source } = work() ?? {}
    // Without an index the player's duration serves. It is NaN until the video's metadata is
    // there, and then the pinned time stands in as the end.
    const timeline = index ?? { fps: 30, duration: Number.isFinite(video.duration) ? video.duration : pinnedTime }
    if (hasSourceVideo(source) || externalRemotionSource(index)) return selectionAt("moment", pinnedTime, timeline)
    return selectionAt("sentence", pinnedTime, timeline)
  }

  function refreshPlace() {
    const index = work()?.index
    part("[data-note-where]").textContent = index ? describeSelection(noteSelection(), index) : secondsText(pinnedTime)
    clearButton.hidden = !rect
    // Setting `checked` from code fires no change event, so this does not count as the user's
    // pick.
    if (!kindPicked) for (const radio of kinds()) radio.checked = radio.value === impliedKind()
  }

  function setRect(next: PickRect | null) {
    rect = next
    layer.draw(rect)
    refreshPlace()
  }

  function start() {
    const loaded = work()
    if (!loaded || video.hidden) return
    // A second start only returns the focus; the time, text and rectangle of the note in progress
    // stay.
    if (active) return focusField()
    // Paused before the time is read, so that the pinned time matches the frame that stays on
    // screen.
    video.pause()
    active = true
    pinnedTime = video.currentTime
    layer.setMode("drawing")
    layer.hint(t("review.drawingHint"))
    form.hidden = false
    form.reset()
    // The draft has to follow `form.reset()`, which would wipe it.
    field.value = draftsOf(loaded.id).get(DRAFT)?.text ?? ""
    // Has to come before `setRect`, which chooses the implied kind only while nothing is picked.
    kindPicked = false
    setRect(null)
    statusLine.textContent = ""
    focusField()
  }

  /** What was typed is there again at the next start. */
  function close() {
    if (!active) return
    active = false
    rect = null
    layer.setMode("hidden")
    form.hidden = true
  }

  // Runs on each input. An emptied field deletes the draft, so no empty one is brought back.
  function keepText() {
    const drafts = draftsOf(work()?.id ?? "")
    if (field.value) drafts.set(DRAFT, { text: field.value })
    else drafts.delete(DRAFT)
  }

  function cancel() {
    if (!active) return
    // Cancelling discards the text: the empty field makes `keepText` delete the draft. `close`
    // alone would leave it for the next start.
    field.value = ""
    keepText()
    close()
  }

  async function submit() {
    const note = field.value.trim()
    const loaded = work()
    if (!note) statusLine.textContent = t("editor.writeNoteFirst")
    // The disabled button also marks a save in progress. The check is needed because
    // `requestSubmit()` from the keyboard does not ask whether the button is disabled.
    if (!note || !loaded || submitButton.disabled) return

    const kind = kinds().find(radio => radio.checked)?.value ?? impliedKind()
    // Taken before the wait, so that seeking during the save does not move the note.
    const selection = noteSelection()
    submitButton.disabled = true
    // A successful save closes the form, with whatever was added meanwhile.
    field.readOnly = true
    statusLine.textContent = t("editor.saving")
    try {
      await save(loaded, { ...selection, t: selection.start, ...(rect && { rect }), kind, note })
      // Deleted under the id of the saved work, since another one may be open by now. After a
      // failure the draft stays.
      draftsOf(loaded.id).delete(DRAFT)
    } catch (error) {
      // A failure is not written into the form of another work.
      if (work()?.id === loaded.id) statusLine.textContent = t("editor.saveFailed", reasonOf(error))
    } finally {
      submitButton.disabled = false
      field.readOnly = false
    }
  }

  // While the tool is open, the note follows the player to each new position. The rectangle is
  // kept.
  video.addEventListener("seeked", () => {
    if (!active) return
    pinnedTime = video.currentTime
    refreshPlace()
  })
  clearButton.addEventListener("click", () => setRect(null))
  part("[data-note-cancel]").addEventListener("click", cancel)
  field.addEventListener("input", keepText)
  form.addEventListener("change", ({ target }) => {
    if ((target as HTMLInputElement).name === "noteKind") kindPicked = true
  })
  form.addEventListener("keydown", event => {
    // During a composition, Enter and Escape belong to the input method.
    if (isComposing(event)) return
    // Unlike `submit()`, this fires the submit event, which the listener below handles.
    if (event.key === "Enter" && (event.ctrlKey || event.metaKey)) return form.requestSubmit()
    if (event.key !== "Escape") return
    // Without this a dialog around the tool would close as well.
    event.preventDefault()
    event.stopPropagation()
    cancel()
  })
  form.addEventListener("submit", event => {
    event.preventDefault()
    void submit()
  })

  // `rect` is handed out as a function because the variable is reassigned; a plain value would go
  // stale.
  return { start, cancel, close, layer, isActive: () => active, rect: () => rect }
}
