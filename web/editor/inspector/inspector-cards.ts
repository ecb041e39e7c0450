// The work's notes as cards that can be filtered, opened, changed and handed over.
import { isPending, isWaiting } from "../../notes/review-brief.ts"
import type { Note } from "../../notes/review-note.ts"
import { fill, fillList, keepingFocus, setText } from "../../notes/review-redraw.ts"
import { reasonOf, reviewRoutes } from "../../notes/review-routes.ts"
import { formatNumber, t } from "../../text/i18n.ts"
import { type EditorContext, type NoteFilter, part } from "../editor-context.ts"
import { inFilmOrder } from "../timeline-navigation.ts"
import { emptyListHtml, noteCardHtml } from "./inspector-card-markup.ts"
import { NOTE_LIMIT } from "./inspector-composer.ts"
import { FILTERS } from "./inspector-markup.ts"

/**
 * For "pending" a note must be pending, for the remaining filter it must not be, and "all" skips
 * the question.
 */
export const filteredNotes = (notes: readonly Note[], filter: NoteFilter) =>
  notes.filter(note => filter === "all" || isPending(note) === (filter === "pending"))

/**
 * The list is drawn again from the state whenever something changes, so typed text has to live
 * outside the fields. Each input stores it in `drafts`, and each render puts it back into the open
 * card.
 */
export function installNoteCards({ inspector, state, ops, options, drafts, listen, onButtons }: EditorContext) {
  const find = (name: string) => part(inspector, name)
  const list = find("note-list")
  const filters = Object.keys(FILTERS) as NoteFilter[]
  let composing = false

  // With no open card the key is "note:null", under which this code stores nothing.
  const draftKey = (id: string | null) => `note:${id}`
  const noteOf = (control: HTMLElement) =>
    state.notes.find(({ id }) => id === control.closest<HTMLElement>("[data-note-card]")?.dataset.noteCard)

  // At most one card is open, the active one, so searching the whole list finds its fields. Null
  // means that none is open.
  function openFields() {
    const text = part<HTMLTextAreaElement>(list, "existing-note")
    return text ? { text, status: part<HTMLSelectElement>(list, "existing-status") } : null
  }

  /** Only what differs from the note is kept, so that an agent's change of the rest still shows. */
  function storeCardDraft() {
    const fields = openFields()
    const note = fields && noteOf(fields.text)
    if (!note) return
    const [chosen] = fields.status.selectedOptions
    // The default option is the status the card was drawn with. Undefined therefore stands for
    // "not changed", and a status that arrives later can still show.
    const status = chosen.defaultSelected ? undefined : chosen.value
    // Going back to the note's own words and status removes the draft, so the card follows the
    // note again.
    if (fields.text.value === note.note && !status) drafts.delete(draftKey(note.id))
    else drafts.set(draftKey(note.id), { text: fields.text.value, status })
  }

  function restoreCardDraft() {
    const fields = openFields()
    const draft = drafts.get(draftKey(state.activeNoteId))
    if (!fields || !draft) return
    if (fields.text.value !== draft.text) fields.text.value = draft.text
    // Without a status in the draft, the field keeps the one just drawn from the note.
    if (draft.status) fields.status.value = draft.status
  }

  function renderNoteList() {
    const { notes, filter, activeNoteId, index } = state
    setText(find("note-count"), notes.length ? formatNumber(notes.length) : "")
    find("note-filters").hidden = !notes.length
    part<HTMLButtonElement>(inspector, "copy-open-notes").disabled = !notes.some(isWaiting)
    for (const name of filters) {
      const button = find(`note-filter-${name}`)
      button.ariaPressed = String(name === filter)
      // Each button counts over all notes, whichever filter is chosen at the moment.
      setText(button.children[0], formatNumber(filteredNotes(notes, name).length))
    }

    // The open card stays in the list whatever the filter says.
    const passing = new Set(filteredNotes(notes, filter))
    const shown = inFilmOrder(notes.filter(note => passing.has(note) || note.id === activeNoteId))
    find("notes-empty").hidden = shown.length > 0
    fill(find("notes-empty"), emptyListHtml(notes.length > 0))
    // Counts, buttons and the empty hint are up to date by now; only the cards are held back. The
    // end of the composition renders again and catches up.
    if (composing) return
    const cards = shown.map(note => noteCardHtml(note, index, note.id === activeNoteId, ops.batchCheckbox(note)))
    // Has to be read before the list is filled, because a replaced element loses the focus and
    // with it the trace to its card.
    const focusedCard = document.activeElement?.closest<HTMLElement>("[data-note-card]")?.dataset.noteCard
    keepingFocus(list, () => {
      fillList(list, cards)
      // Inside the callback, so that the typed words are back in the field before `keepingFocus`
      // finishes its work.
      restoreCardDraft()
    })
    // A button that has done its work is gone: the keyboard stays on its card.
    if (focusedCard && !list.contains(document.activeElement)) focusCard(focusedCard)
  }

  function focusCard(id: string) {
    // An id may hold characters that mean something in a selector, such as a dot or a quote.
    const card = list.querySelector(`[data-note-card="${CSS.escape(id)}"]`)
    // Focusing alone could make the browser scroll as it likes. That is switched off, and the next
    // line moves the list only as far as the card needs.
    card?.querySelector("button")?.focus({ preventScroll: true })
    card?.scrollIntoView({ block: "nearest" })
  }

  async function change(note: Note, body: { status: string; note?: string }, queued: boolean) {
    // A refused request shows its reason and comes out as undefined, so the function ends below
    // and the draft stays for another try.
    const changed = await reviewRoutes(options.api, options.jobId)
      .change(note.id, body)
      .catch(error => {
        if (!state.destroyed) ops.message(t("editor.updateFailed", reasonOf(error)), true)
      })
    if (!changed) return
    // The user may have typed on while the request was under way. If the draft equals the saved
    // note apart from outer spaces it is done with; otherwise its words stay and only the chosen
    // status is dropped, as the answer has settled it.
    const draft = drafts.get(draftKey(note.id))
    if (draft?.text.trim() === changed.note) drafts.delete(draftKey(note.id))
    else if (draft) draft.status = undefined
    if (!state.destroyed) await ops.takeAnswer(changed, { message: t("editor.noteUpdated"), queued })
  }

  function updateNote(button: HTMLElement) {
    const [note, fields] = [noteOf(button), openFields()]
    if (!note || !fields) return
    const text = fields.text.value.trim()
    // Measured after trimming, so a note of spaces alone counts as empty. Nothing is sent in
    // either case.
    if (!text || text.length > NOTE_LIMIT) return ops.message(t("editor.noteLength"), true)
    return change(note, { note: text, status: fields.status.value }, false)
  }

  function completeNote(button: HTMLElement) {
    // Sets the field and then takes the same way as the update button, so changed words are
    // checked and saved along with the status.
    part<HTMLSelectElement>(list, "existing-status").value = "done"
    return updateNote(button)
  }

  /** The agent gets the words that stand in the card, also when they were changed a moment ago. */
  function queueNote(button: HTMLElement) {
    const note = noteOf(button)
    if (!note) return
    // Only the active card has fields to read; a closed one sends the note's stored words.
    const text = note.id === state.activeNoteId ? (openFields()?.text.value.trim() ?? "") : note.note
    // Unchanged words are left out of the request, which then carries the status alone.
    if (text === note.note) return change(note, { status: "queued" }, true)
    if (!text || text.length > NOTE_LIMIT) return ops.message(t("editor.noteLength"), true)
    return change(note, { status: "queued", note: text }, true)
  }

  function toggleCard(button: HTMLElement) {
    const note = noteOf(button)
    if (!note) return
    // Opening goes through `focusNote`, as a click on the timeline does. Only a click on the card
    // already open runs on to close it.
    if (note.id !== state.activeNoteId) return ops.focusNote(note)
    // The draft is stored while the card is still open, since its fields are gone after the
    // render.
    ops.storeDraft()
    state.activeNoteId = null
    ops.renderInspector()
  }

  function setFilter(button: HTMLElement) {
    ops.storeDraft()
    state.filter = button.dataset.filter as NoteFilter
    // The timeline is drawn as well, because its note track follows the same filter.
    ops.renderTimeline()
    ops.renderInspector()
    button.focus()
  }

  // Events of the text area and of the status list both rise to the list, so one listener serves
  // every card, however often it is redrawn.
  listen(list, "input", storeCardDraft)
  // Half a character cannot be put into a new field, so the cards wait for it.
  listen(list, "compositionstart", () => {
    composing = true
  })
  listen(list, "compositionend", () => {
    composing = false
    // The finished words are stored first; the render that follows may replace the field they
    // stand in.
    storeCardDraft()
    ops.renderInspector()
  })
  // All filter buttons share one handler, which takes the choice from the button's `data-filter`.
  onButtons(inspector, {
    ...Object.fromEntries(filters.map(name => [`note-filter-${name}`, setFilter])),
    "select-note": toggleCard,
    "update-note": updateNote,
    "complete-note": completeNote,
    "queue-note": queueNote,
  })
  Object.assign(ops, { renderNoteList, focusCard })
}
