// Colours for the selected stretch of the film. They play at once and join the work when it is saved.
import {
  MAX_RANGE_THEMES,
  type PartialTheme,
  RANGE_THEME_KEYS,
  type RangeTheme,
  rangeThemeAtFrame,
  rangeThemesAt,
  removeRangeTheme,
  resolveRangeThemes,
  setRangeTheme,
} from "../../contracts/board/range-themes.ts"
import { escapeHtml } from "../common/markup.ts"
import { fpsOf, framesOf, sceneAtFrame, scenesOf } from "../notes/selection-frames.ts"
import { selectionTimes } from "../notes/selection-text.ts"
import { formatNumber, t } from "../text/i18n.ts"
import { type EditorContext, type Palette, part } from "./editor-context.ts"
import { button, words } from "./editor-markup.ts"

/**
 * The leading space lets the result stand directly behind the closing quote of another attribute.
 */
const disabledUnless = (enabled: unknown) => (enabled ? "" : " disabled")

function presetList(palettes: Palette[], enabled: boolean) {
  if (!palettes.length) return ""
  // An empty label or name falls through as a missing one does, so an option shows its id at
  // worst.
  const choices = palettes.map(
    ({ id, label, name }) => `<option value="${escapeHtml(id)}">${escapeHtml(label || name || id)}</option>`,
  )
  return `<select data-zr="range-theme-preset" aria-label="${words("editor.rangeThemePreset")}"${disabledUnless(enabled)}>
    <option value="">${words("editor.rangeThemePresetPlaceholder")}</option>${choices.join("")}</select>`
}

function colourFields(theme: PartialTheme, enabled: boolean) {
  const field = (key: keyof PartialTheme) => {
    // A colour input takes nothing but six hex digits. "#FFAA00" passes once in lower case, while
    // "white", or a missing colour that turns into "undefined", is shown as black.
    const colour = String(theme[key]).toLowerCase()
    return `<label class="choice"><input type="color" data-zr="range-theme-color" data-theme-key="${key}"
      value="${/^#[0-9a-f]{6}$/.test(colour) ? colour : "#000000"}"${disabledUnless(enabled)}>${words(`editor.rangeTheme_${key}`)}</label>`
  }
  return `<div class="row range-theme-colours">${RANGE_THEME_KEYS.map(field).join("")}</div>`
}

/**
 * The text is placed as it comes, so callers must hand over escaped markup; both do so through
 * `words`.
 */
const entryLine = ({ id }: RangeTheme, text: string) => `<div class="range-theme-entry"><p class="hint">${text}</p>
  ${button("range-theme-remove", "text-button small", "editor.rangeThemeRemove", `data-theme-id="${escapeHtml(id)}"`)}</div>`

export function installRangeThemes({ inspector, state, ops, options, listen, onButtons }: EditorContext) {
  // Read from the state at each call, so a film index that has been replaced counts at once.
  const film = () => ({ fps: fpsOf(state.index), scenes: scenesOf(state.index) })
  const stretch = () => ({ ...state.selection, sentenceId: state.selection.sentenceId?.toString() })
  const relation = () => rangeThemesAt(stretch(), state.rangeThemes, film())
  // A palette without a theme is left out here, so neither the list nor `choosePalette` sees it.
  const palettes = () => (options.getPalettes?.() ?? []).filter(({ theme }) => theme)

  function visibleTheme(): PartialTheme {
    const [frame] = framesOf(state.selection, fpsOf(state.index))
    const scene = sceneAtFrame(state.index, frame)
    const base = options.getBaseTheme?.()
    // Where no scene covers the first selected frame, the base theme stands alone. Without a base
    // theme either, the result is empty and the fields show black.
    if (!scene) return { ...base }
    const ranges = resolveRangeThemes(state.rangeThemes, film()).scenes[scene.id]
    // Ranges are looked up by frames counted from their scene's start: for a scene that begins at
    // frame 90, a selection at frame 120 asks for frame 30. The range's colours are spread last,
    // so they win over the base.
    return { ...base, ...rangeThemeAtFrame(ranges, frame - framesOf(scene, fpsOf(state.index))[0]) }
  }

  // Returns the section as markup and leaves the drawing to its caller. The selection's relation
  // to the saved ranges decides the rest: `anchorable` enables the fields, `exact` enables
  // clearing, and overlapping or orphaned ranges get a line each with a button of their own.
  ops.themeSection = open => {
    const { exact, overlapping, orphaned, anchorable } = relation()
    const orphanBadge = `<span class="hint" data-zr="range-theme-orphan-badge"> · ${words("editor.rangeThemeOrphanCount", { count: orphaned.length })}</span>`
    // An orphaned range is named by its quote, or by the id of its start scene when it has none.
    const entries = [
      ...overlapping.map(other =>
        entryLine(other.entry, words("editor.rangeThemeOther", { where: selectionTimes(other) })),
      ),
      ...orphaned.map(({ entry }) =>
        entryLine(entry, words("editor.rangeThemeOrphaned", { quote: entry.quote ?? entry.start?.sceneId ?? "" })),
      ),
    ]
    // The badge is in the markup even while hidden, because `changeColour` reveals it without
    // drawing the section again.
    return `<details class="disclosure" data-zr="range-theme-section"${open ? " open" : ""}>
      <summary><span>${words("editor.rangeTheme")}<span class="hint" data-zr="range-theme-badge"${exact ? "" : " hidden"}> · ${words("editor.rangeThemeEdited")}</span>${orphaned.length ? orphanBadge : ""}</span></summary>
      <div class="stack">
        ${anchorable ? "" : `<p class="soft" data-zr="range-theme-needs-span">${words("editor.rangeThemeNeedsSpan")}</p>`}
        ${colourFields(visibleTheme(), anchorable)}
        ${presetList(palettes(), anchorable)}
        <p class="hint" data-zr="range-theme-status" role="status">${words(exact ? "editor.rangeThemeApplied" : "editor.rangeThemeHint")}</p>
        <div class="row">${button("range-theme-clear", "secondary small", "editor.rangeThemeClear", disabledUnless(exact))}</div>
        ${entries.join("")}
      </div>
    </details>`
  }

  // Every change of the list passes through here. Null stands for a change that was refused: the
  // state stays as it was and the callers get false. The limit is named only for an anchorable
  // selection, since the section already tells the user when a selection cannot carry colours.
  function commit(list: RangeTheme[] | null) {
    if (!list) {
      if (relation().anchorable)
        ops.message(t("editor.rangeThemeLimit", { count: formatNumber(MAX_RANGE_THEMES) }), true)
      return false
    }
    state.rangeThemes = list
    options.onRangeThemes?.(list)
    // Takes away an earlier message, such as the one about the limit, once a change has gone
    // through.
    ops.message("")
    return true
  }

  /** Without a render, which would close the colour picker under the pointer. */
  function changeColour({ dataset, value }: HTMLInputElement) {
    // One key at a time, and without the `replace` option that a whole palette is set with.
    if (!commit(setRangeTheme(state.rangeThemes, stretch(), film(), { [String(dataset.themeKey)]: value }))) return
    // These three lines repeat by hand what `themeSection` derives from `exact`. Anything else
    // drawn from `exact` has to be brought up to date here as well.
    part(inspector, "range-theme-badge").hidden = false
    part(inspector, "range-theme-status").textContent = t("editor.rangeThemeApplied")
    part<HTMLButtonElement>(inspector, "range-theme-clear").disabled = false
  }

  /** The list keeps its choice, so that the arrow keys can walk through it. */
  function choosePalette(id: string) {
    // The placeholder's empty value normally matches no palette, so choosing it changes nothing.
    const theme = palettes().find(palette => palette.id === id)?.theme
    if (!theme || !commit(setRangeTheme(state.rangeThemes, stretch(), film(), theme, { replace: true }))) return
    // The drawn list marks no option as selected, so the choice has to be put back after the
    // render, on the new element.
    ops.renderContent()
    part<HTMLSelectElement>(inspector, "range-theme-preset").value = id
  }

  // Serves both buttons. The id is undefined when the selection has no range of its own, and then
  // nothing happens.
  function remove(id: string | undefined, button: HTMLElement) {
    if (id === undefined) return
    // The button is about to go or to be disabled.
    button.closest("details")?.querySelector("summary")?.focus()
    commit(removeRangeTheme(state.rangeThemes, id))
    ops.renderContent()
    // Must follow `commit`, which empties the message line.
    ops.message(t("editor.rangeThemeCleared"))
  }

  // Colours listen to "input", which fires while the picker is still open, so the film shows each
  // shade as it is tried.
  listen(inspector, "input", (_, target) => {
    if (target.dataset.zr === "range-theme-color") changeColour(target as HTMLInputElement)
  })
  listen(inspector, "change", (_, target) => {
    if (target.dataset.zr === "range-theme-preset") choosePalette((target as HTMLSelectElement).value)
  })
  // The clear button finds its range at the moment of the click; each remove button carries the id
  // of its entry.
  onButtons(inspector, {
    "range-theme-clear": button => remove(relation().exact?.id, button),
    "range-theme-remove": button => remove(button.dataset.themeId, button),
  })
}
