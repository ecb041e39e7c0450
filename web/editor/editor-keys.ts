// The editor's key map. The work page offers it every key first, and so does the player's frame, whose keys come without an
// event: anybody in the frame can make them up, so only a key that the page has heard itself sends a note.
import { isComposing } from "../notes/review-redraw.ts"
import { externalRemotionSource, hasSourceVideo } from "../notes/review-source.ts"
import { selectionAt, selectionKey } from "../notes/selection.ts"
import { durationOf, type FilmIndex, fpsOf, intersects, scenesOf, sentencesOf } from "../notes/selection-frames.ts"
import { seekTarget } from "../notes/timeline-strip.ts"
import { type EditorContext, part } from "./editor-context.ts"
import { installBoundaries } from "./timeline/timeline-boundaries.ts"
import { installTimelineDrag } from "./timeline/timeline-drag.ts"
import { noteNavigation } from "./timeline-navigation.ts"

const FIELDS = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])'

function neighbourSentence(index: FilmIndex, seconds: number, direction: number) {
  const sentences = sentencesOf(index).toSorted((a, b) => a.start - b.start)
  if (direction > 0) return sentences.find(({ start }) => start > seconds + 1 / fpsOf(index))
  const spoken = sentences.findIndex(({ start, end }) => start <= seconds && seconds < end)
  return spoken >= 0 ? sentences[spoken - 1] : sentences.findLast(({ start }) => start < seconds)
}

export function installEditorKeys(context: EditorContext) {
  const { inspector, timeline, state, ops, options, position } = context
  const helpButton = part(timeline, "timeline-shortcuts")
  const help = part(timeline, "timeline-shortcuts-help")
  const composer = part<HTMLTextAreaElement>(inspector, "note-input")

  /** A source has no sentences to speak of: its notes belong to a frame. */
  const playsSource = () =>
    hasSourceVideo(state.sourceVideo ?? state.index.sourceVideo ?? state.storyboard?.sourceVideo) ||
    externalRemotionSource(state.index, state.storyboard) !== null
  const spokenScope = () => (playsSource() ? "moment" : "sentence")
  const selectHere = (scope: string) => ops.setSelection(selectionAt(scope, position(), state.index))

  /** An open card stays open: only the next note is about another place. */
  function followPlayhead() {
    const { index, selection, activeNoteId } = state
    const field = document.activeElement?.closest(FIELDS)
    const isEditing = field !== composer && inspector.contains(field ?? null)
    if (state.chosen || state.looping || isEditing || composer.value.trim()) return
    if (activeNoteId !== null && intersects(selection, { start: position() }, fpsOf(index))) return
    const here = selectionAt(playsSource() ? "moment" : "scene", position(), index)
    if (selectionKey(here) === selectionKey(selection)) return
    ops.storeDraft()
    state.selection = here
    ops.renderTimeline()
    ops.renderInspector()
    ops.placeMark()
  }

  function syncShortcuts() {
    helpButton.ariaExpanded = String(state.helpOpen)
    help.hidden = !state.helpOpen
    if (!state.helpOpen) return
    const { right, top } = helpButton.getBoundingClientRect()
    help.style.right = `${Math.max(12, innerWidth - right)}px`
    help.style.bottom = `${Math.max(12, innerHeight - top + 6)}px`
  }

  function showHelp(open: boolean) {
    state.helpOpen = open
    syncShortcuts()
  }

  function stepNote(direction: number) {
    const note = noteNavigation(state.notes, direction, position(), state.activeNoteId)
    if (!note) return
    ops.focusNote(note)
    // In the card's text the next press would be typed.
    ops.focusCard(note.id)
  }

  function seekSentence(dir: number) {
    const { index } = state
    const [fps, length] = [fpsOf(index), durationOf(index)]
    const film = { fps, totalFrames: Math.round(length * fps), scenes: scenesOf(index) }
    options.onPausePlayback?.()
    options.onSeek?.(seekTarget(film, position(), { type: "sentence", dir }, length))
  }

  function stepSentence(direction: number) {
    const sentence = neighbourSentence(state.index, position(), direction)
    if (!sentence) return
    const { start, end, sceneId, id } = sentence
    ops.setSelection({ start, end, scope: "sentence", sceneId, sentenceId: id })
    ops.revealSelection()
    options.onPausePlayback?.()
    options.onSeek?.(state.selection.start)
  }

  function toggleLoop() {
    const { selection } = state
    state.looping = !state.looping && selection.end > selection.start
    options.onLoop?.(state.looping ? selection : null)
  }

  function markRange(key: "i" | "o") {
    // The player's time may stand in the middle of a frame, and that frame is meant.
    const now = selectionAt("moment", position(), state.index).start
    const { start, end } = state.selection
    const edges = key === "i" ? { start: now, end: Math.max(now, end) } : { start: Math.min(now, start), end: now }
    ops.setSelection({ ...state.selection, ...edges, scope: "range", sentenceId: null }, { adjusts: true })
  }

  function annotate() {
    ops.storeDraft()
    Object.assign(state, { tab: "notes", quick: true })
    ops.setDrawer(true)
    ops.renderInspector()
    ops.goToComposer()
  }

  function onEscape(target: Element | null) {
    if (state.helpOpen) {
      showHelp(false)
      helpButton.focus()
      return true
    }
    if (target === composer) {
      ops.emptyComposer()
      state.quick = false
      ops.renderInspector()
      ops.focusComposer()
      return true
    }
    const wasOpen = state.drawerOpen
    ops.setDrawer(false)
    if (target?.closest(`${FIELDS}, button`)) return wasOpen
    selectHere(externalRemotionSource(state.index, state.storyboard) ? "moment" : "scene")
    state.chosen = false
    return true
  }

  const plainKeys = new Map<string, (shift: boolean) => void>([
    ["{", () => stepNote(-1)],
    ["}", () => stepNote(1)],
    ["[", shift => (shift ? stepNote(-1) : seekSentence(-1))],
    ["]", shift => (shift ? stepNote(1) : seekSentence(1))],
    [" ", () => options.onTogglePlayback?.()],
    ["spacebar", () => options.onTogglePlayback?.()],
    ["l", toggleLoop],
    ["n", () => ops.openQuickComposer(spokenScope())],
    ["arrowleft", () => stepSentence(-1)],
    ["arrowright", () => stepSentence(1)],
    ["a", annotate],
    ["s", shift => selectHere(shift ? "scene" : spokenScope())],
    ["i", () => markRange("i")],
    ["o", () => markRange("o")],
  ])

  function shortcut(name: string, shift = false, event?: KeyboardEvent) {
    const target = event?.target instanceof Element ? event.target : null
    if (event && (isComposing(event) || event.defaultPrevented)) return false
    if (state.destroyed || target?.closest("dialog") || inspector.closest("[hidden]")) return false

    if (!event) state.atKeyboard = true
    const key = name.toLowerCase()
    const inField = Boolean(target?.closest(FIELDS))
    const command = event?.metaKey || event?.ctrlKey
    if (key === "enter" && command && (target === composer || !inField)) {
      void ops.saveNote({ queue: true })
      return true
    }
    if (key === "escape") return onEscape(target)
    if (inField || target?.closest('[role="tab"]') || command || event?.altKey) return false
    // Whoever goes from control to control steps through frames: another sentence would take the place of what is selected.
    // From the player's frame a key comes only then, since a click in there gives the keyboard back.
    if (key.startsWith("arrow") && (!event || target?.matches("button:focus-visible"))) return false
    plainKeys.get(key)?.(shift)
    return plainKeys.has(key)
  }

  // The page leaves keys in fields alone, so these two reach the map from here.
  context.listen(inspector, "keydown", (event, target) => {
    if (!target.closest(FIELDS) || (event.key !== "Enter" && event.key !== "Escape")) return
    if (!shortcut(event.key, event.shiftKey, event)) return
    event.preventDefault()
    event.stopPropagation()
  })
  context.onButtons(timeline, { "timeline-shortcuts": () => showHelp(!state.helpOpen) })

  Object.assign(ops, { shortcut, syncShortcuts, followPlayhead })
  installBoundaries(context)
  installTimelineDrag(context)
}
