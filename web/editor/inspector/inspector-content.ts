// The Edit tab: the words on screen, the narration and the colours of what is selected.

import { clamp } from "../../../contracts/values.ts"
import { escapeHtml } from "../../common/markup.ts"
import { keepingFocus } from "../../notes/review-redraw.ts"
import { type SceneRecord, selectionScenes, selectionSentences } from "../../notes/selection.ts"
import { type FilmSentence, scenesOf } from "../../notes/selection-frames.ts"
import { formatNumber } from "../../text/i18n.ts"
import { chosenFilm, type EditorContext, part } from "../editor-context.ts"
import { words } from "../editor-markup.ts"

/**
 * Typing in other parts of the same container, such as the theme section, neither marks the text
 * as changed nor reaches the handlers below.
 */
const TEXT_SECTIONS = '[data-zr="content-section"], [data-zr="narration-section"]'
/**
 * In the unit of the pause field, which steps by 0.1. It limits both the field's markup and the
 * value that is passed on.
 */
const LONGEST_PAUSE = 5

export function installContent({ inspector, state, ops, options, listen, onButtons }: EditorContext) {
  const sections = part(inspector, "edit-sections")
  // The data-zr names of the sections that the user has closed. A redraw replaces the details
  // elements, so their open state would be lost without this set.
  const folded = new Set<string>()
  /** The fields write into the storyboard that they were drawn for. They know its lines by the film of then. */
  let drawn = { scenes: "", storyboard: state.storyboard, index: state.index, lines: [] as FilmSentence[] }
  // True from the first change in a text section until a save is asked for, by the button or by
  // leaving the panel.
  let textChanged = false

  // Gives the storyboard's own object, not a copy, so a change to it is a change to the
  // storyboard. It is undefined without a storyboard or a matching scene.
  const writtenScene = (id: string | undefined) => state.storyboard?.scenes?.find(scene => scene.id === id)
  // Counts from one in the order of the film's index: the scene at position 2 is shown as 3.
  const sceneNumber = (id: string | undefined) =>
    formatNumber(scenesOf(state.index).findIndex(scene => scene.id === id) + 1)

  // The name serves twice, as data-zr in the markup and as the key in the folded set, so
  // rememberFold can read it back from the element. Without rows there is no section at all.
  const section = (name: string, key: string, rows: string[]) =>
    rows.length
      ? `<details class="disclosure" data-zr="${name}"${folded.has(name) ? "" : " open"}>
          <summary>${words(key)}</summary><div class="stack">${rows.join("")}</div>
        </details>`
      : ""

  // The data-edit-scene attribute is the way back from a field to its scene: rename and the
  // binding step in renderContent both look the scene up by it.
  function sceneEditor(scene: SceneRecord, several: boolean) {
    const fields = options.renderFields?.(scene) ?? ""
    // A title among the scene's own fields names the scene as well.
    const name = fields.includes('data-param="title"')
      ? ""
      : `<label class="field">${words("editor.sceneName")}
          <input data-inspector-title data-field="title" value="${escapeHtml(scene.title ?? "")}"></label>`
    const heading = several
      ? `<h3 class="soft">${words("editor.sceneNumber", { number: sceneNumber(scene.id) })}</h3>`
      : ""
    return `<div class="stack" data-edit-scene="${escapeHtml(scene.id ?? "")}">${heading}${name}${fields}</div>`
  }

  function sentenceEditor({ id, sceneId, text, order = 0 }: FilmSentence, several: boolean) {
    const { storyboard, settings } = state
    // The storyboard's wording wins over the film's, because it can hold edits that the film does
    // not have yet. The film's text fills in where the storyboard lacks the sentence.
    const edited = storyboard?.sentences?.[sceneId]?.find(sentence => sentence.id === id)?.text ?? text
    const numbers = { number: formatNumber(order + 1), scene: sceneNumber(sceneId) }
    // A pause of 0, a missing one or one that is not a number leaves the field empty, so the
    // placeholder 0 shows. A pause of 1.5 is written as 1.5.
    const pause = `<label class="choice hint">${words("editor.pauseAfter")}<input type="number" data-pause="${escapeHtml(id)}"
      min="0" max="${LONGEST_PAUSE}" step="0.1" placeholder="0" value="${Number(settings?.sentencePauses?.[id]) || ""}"></label>`
    // With a soundtrack the line can be read but not changed, and the pause field is left out. It
    // is also left out when the page gave no onPause.
    return `<div class="narration-line">
      <label class="field"><span>${words(several ? "editor.sceneLine" : "editor.lineNumber", numbers)}</span>
        <textarea data-narration="${escapeHtml(id)}"${storyboard?.soundtrack ? " readonly" : ""}>${escapeHtml(edited)}</textarea></label>
      ${storyboard?.soundtrack || !options.onPause ? "" : pause}
    </div>`
  }

  function sectionsHtml() {
    // A scene that the film has but the storyboard lacks drops out here, so the headings for
    // several scenes depend on the scenes that can be edited.
    const scenes = selectionScenes(state.selection, chosenFilm(state)).flatMap(({ id }) => writtenScene(id) ?? [])
    const sentences = state.storyboard ? selectionSentences(state.selection, chosenFilm(state)) : []
    const several = scenes.length > 1
    const editors = scenes.map(scene => sceneEditor(scene, several))
    const lines = sentences.map(sentence => sentenceEditor(sentence, several))
    return [
      editors.length ? "" : `<p class="hint edit-nothing">${words("editor.nothingToEdit")}</p>`,
      section("content-section", "editor.onScreen", editors),
      section("narration-section", "editor.narration", lines),
      ops.themeSection(!folded.has("range-theme-section")),
    ].join("")
  }

  // A redraw replaces every field. While the user types, it therefore happens only if the selected
  // scenes or the storyboard object changed; otherwise each call redraws. The storyboard is
  // compared by identity, so edits made inside it, as rename does, leave the field alone.
  function renderContent() {
    // A new picture moves the selection's times. That must not take away what is being typed.
    const scenes = JSON.stringify(selectionScenes(state.selection, chosenFilm(state)).map(({ id }) => id))
    const typing = sections.contains(document.activeElement) && document.activeElement?.matches("input, textarea")
    // Emptying the container also takes the focus out of it, so the next render on the Edit tab
    // finds no typing and draws afresh, although drawn still describes the old fields.
    if (state.tab !== "edit") sections.replaceChildren()
    else if (!typing || drawn.scenes !== scenes || drawn.storyboard !== state.storyboard) {
      const lines = state.storyboard ? selectionSentences(state.selection, chosenFilm(state)) : []
      // Lines and index are kept together, because the input listener hands both to onNarration. A
      // later index could place the sentence differently from the one on screen.
      drawn = { scenes, storyboard: state.storyboard, index: state.index, lines }
      keepingFocus(sections, () => {
        sections.innerHTML = sectionsHtml()
        // Binding needs the elements in place, so it follows the assignment of the markup and is
        // repeated after each redraw.
        for (const editor of sections.querySelectorAll<HTMLElement>("[data-edit-scene]")) {
          options.bindFields?.(editor, writtenScene(editor.dataset.editScene) as SceneRecord)
        }
      })
    }
    // Stands outside the branches above so that the button follows the busy state even when the
    // fields are left as they are.
    part<HTMLButtonElement>(inspector, "save-refresh").disabled = Boolean(state.busy)
  }

  // Serves the case without bindFields. The title is written into the storyboard's scene first,
  // then reported to the page.
  function rename(field: HTMLInputElement) {
    const scene = writtenScene(field.closest<HTMLElement>("[data-edit-scene]")?.dataset.editScene)
    if (!scene?.id) return
    scene.title = field.value
    options.onProps?.(scene.id, { title: field.value })
  }

  // One listener on the container outlasts the redraws that replace the fields.
  listen(sections, "input", (_, target) => {
    const field = target as HTMLInputElement
    if (!field.closest(TEXT_SECTIONS) || field.readOnly) return
    textChanged = true
    const { narration, pause } = field.dataset
    const sentence = drawn.lines.find(({ id }) => String(id) === narration)
    if (sentence && !state.storyboard?.soundtrack) options.onNarration?.(sentence, field.value, drawn.index)
    // An empty field gives NaN, which counts as 0. Typing 7 passes on 5, and -1 passes on 0; the
    // field itself keeps what was typed.
    if (pause) options.onPause?.(pause, clamp(field.valueAsNumber || 0, 0, LONGEST_PAUSE))
    if (field.dataset.field === "title" && !options.bindFields) rename(field)
  })

  // Changed words are saved when the user has left the tab's controls, not on the way from one field to the next.
  const panel = part(inspector, "panel-edit")
  // During focusout the next element does not have the focus yet, so the check waits for a later
  // task. Moving on to the save button stays inside the panel and saves nothing here.
  listen(panel, "focusout", () =>
    setTimeout(() => {
      if (!textChanged || state.destroyed || panel.contains(document.activeElement)) return
      textChanged = false
      options.onAutoSave?.()
    }),
  )

  function rememberFold(_: Event, { dataset, open }: Partial<HTMLDetailsElement>) {
    if (open) folded.delete(String(dataset?.zr))
    else folded.add(String(dataset?.zr))
  }
  // The toggle event does not bubble, so the container can hear it only in the capture phase.
  listen(sections, "toggle", rememberFold, { capture: true })

  onButtons(inspector, {
    "save-refresh": () => {
      // Cleared before the save starts, so that leaving the panel afterwards does not ask for a
      // second one.
      textChanged = false
      return (options.onRefresh ?? options.onSave)?.()
    },
  })
  ops.renderContent = renderContent
}
