// Writing a note. What is typed is kept for each selection in the page's drafts until it is saved.
import { quotable } from "../../../contracts/quotation.ts"
import { emptyField } from "../../common/elements.ts"
import { setText } from "../../notes/review-redraw.ts"
import { reasonOf, reviewRoutes } from "../../notes/review-routes.ts"
import { anchorOf, followScene, type Selection, selectionKey } from "../../notes/selection.ts"
import { t } from "../../text/i18n.ts"
import { type EditorContext, part } from "../editor-context.ts"

/** In UTF-16 units. */
export const NOTE_LIMIT = 2000

export function installComposer({ inspector, state, ops, options, drafts, listen, onButtons }: EditorContext) {
  const find = (name: string) => part(inspector, name)
  const input = part<HTMLTextAreaElement>(inspector, "note-input")
  const saveButtons = ["save-note", "save-note-queue"].map(name => part<HTMLButtonElement>(inspector, name))
  find("insert-asset").hidden = !options.onInsertAsset

  const draftKey = () => selectionKey(state.selection)
  /** Whose text the field shows. During a drag the selection runs ahead of it. */
  let shownKey = draftKey()
  let shownPlace = state.selection
  let saving: { key: string } | null = null

  const draftText = (key: string) => drafts.get(key)?.text ?? ""
  const focusComposer = () => input.focus({ preventScroll: true })

  function goToComposer() {
    focusComposer()
    find("note-composer").scrollIntoView({ block: "nearest" })
  }

  const draftOf = (text: string, place: Selection) => ({ text, place, anchor: anchorOf(place, state.index) })

  function storeDraft() {
    if (input.value) drafts.set(shownKey, draftOf(input.value, shownPlace))
    else drafts.delete(shownKey)
  }

  function carryDraft() {
    const [draft, key] = [drafts.get(shownKey), draftKey()]
    if (!draft || drafts.get(key)) return
    drafts.delete(shownKey)
    drafts.set(key, draftOf(draft.text, state.selection))
    if (saving?.key === shownKey) saving.key = key
    shownKey = key
    shownPlace = state.selection
  }

  function resumeDraft() {
    const [key, draft] = drafts.latest() ?? []
    if (!key || !draft?.place) return false
    const place = followScene(draft.place, draft.anchor, state.index)
    shownKey = selectionKey(place)
    shownPlace = place
    // Another text may wait at the place that this one's scene has moved to.
    const there = drafts.get(shownKey)
    if (shownKey !== key) {
      if (there) drafts.set(key, there)
      else drafts.delete(key)
      drafts.set(shownKey, draftOf(draft.text, place))
    }
    input.value = draft.text
    // The keyboard stays where it is: in the text it would hold back the agent's next change.
    ops.setSelection(place, { focus: false, adjusts: true, chosen: false })
    return true
  }

  function renderComposer() {
    shownKey = draftKey()
    shownPlace = state.selection
    // Assigning even the same text would end a composition.
    if (input.value !== draftText(shownKey)) input.value = draftText(shownKey)
    const { rect, element } = state.selection
    find("note-composer").toggleAttribute("data-quick", state.quick)
    find("note-mark").hidden = !rect && !element
    setText(
      find("note-mark-text"),
      element ? t("editor.pickedText", { text: quotable(element.text) }) : t("editor.markedArea"),
    )
    find("note-mark-text").title = element?.text ?? ""
    setText(find("pick-hint"), state.pickHint)
  }

  function dropMark() {
    const { rect, element, ...place } = state.selection
    if ((!rect && !element) || input.value.trim()) return
    state.selection = place
    renderComposer()
    ops.placeMark()
  }

  function setSaving(next: typeof saving) {
    // A disabled button would drop the focus.
    if (saveButtons.some(button => button === document.activeElement)) focusComposer()
    saving = next
    for (const button of saveButtons) button.disabled = next !== null
  }

  async function saveNote({ queue = false } = {}) {
    if (saving) return
    storeDraft()
    const note = input.value.trim()
    if (!note) return ops.message(t("editor.writeNoteFirst"), true)
    if (note.length > NOTE_LIMIT) return ops.message(t("editor.noteLimit"), true)

    const { selection } = state
    const body = { ...selection, t: selection.start, note, kind: "other", ...(queue && { status: "queued" }) }
    const sent = { key: shownKey }
    setSaving(sent)
    ops.message(t("editor.saving"))
    const saved = await reviewRoutes(options.api, options.jobId)
      .add(body)
      .catch(error => {
        if (!state.destroyed) ops.message(t("editor.saveFailed", reasonOf(error)), true)
      })
    setSaving(null)
    if (!saved) return

    if (!state.destroyed) storeDraft()
    if (draftText(sent.key).trim() === note) drafts.delete(sent.key)
    if (state.destroyed) return
    Object.assign(state, { quick: false, chosen: false })
    renderComposer()
    const taken = ops.takeAnswer(saved, { message: t("editor.noteSaved"), queued: queue })
    // With nothing left to type the keys belong to the film again, and the page lets the agent's answer in.
    if (document.activeElement === input && !input.value) {
      input.blur()
      ops.focusCard(saved.id)
    }
    await taken
  }

  function insertAsset() {
    storeDraft()
    // A film that plays on under the picker would take the empty note along to where it stops.
    state.chosen = true
    const { value, selectionStart, selectionEnd } = input
    const [key, place] = [shownKey, shownPlace]
    options.onInsertAsset?.({
      insertText(inserted) {
        const text = drafts.get(key)?.text ?? value
        drafts.set(key, draftOf(text.slice(0, selectionStart) + inserted + text.slice(selectionEnd), place))
        if (state.destroyed || key !== shownKey) return
        ops.renderInspector()
        focusComposer()
        input.setSelectionRange(selectionStart + inserted.length, selectionStart + inserted.length)
      },
    })
  }

  listen(input, "input", storeDraft)
  onButtons(inspector, {
    "save-note": () => saveNote(),
    "save-note-queue": () => saveNote({ queue: true }),
    "insert-asset": insertAsset,
  })

  const dropDraft = () => drafts.delete(shownKey)
  Object.assign(ops, {
    ...{
      storeDraft,
      dropDraft,
      dropMark,
      carryDraft,
      resumeDraft,
      renderComposer,
      focusComposer,
      goToComposer,
      saveNote,
    },
    emptyComposer: () => emptyField(input),
  })
}
