// The work page's editing surface: a timeline under the player and an inspector beside it, around one selection.
import type { PickRect } from "../../contracts/notes/note-time.ts"
import { isFiniteNumber } from "../../contracts/values.ts"
import { draftsOf } from "../notes/note-drafts.ts"
import { placedNotes } from "../notes/review-brief.ts"
import type { Note, ReviewAnswer } from "../notes/review-note.ts"
import {
  anchorOf,
  followScene,
  matchElement,
  type SelectionLike,
  selectionAt,
  selectionKey,
} from "../notes/selection.ts"
import { fpsOf, scenesOf } from "../notes/selection-frames.ts"
import { t } from "../text/i18n.ts"
import type { EditorContext, EditorInputs, EditorOps, EditorOptions, EditorState } from "./editor-context.ts"
import { installInspector } from "./editor-inspector.ts"
import { installEditorKeys } from "./editor-keys.ts"
import { installRangeThemes } from "./editor-themes.ts"
import { installTimeline } from "./editor-timeline.ts"

export { noteReplyHtml } from "./editor-inspector.ts"
export { timelineLabel } from "./editor-timeline.ts"

type Elements = { inspector: HTMLElement; timeline: HTMLElement }
/** A text or a region that was picked on the paused picture. */
type Pick = { text?: string; rect?: PickRect | null; sceneId?: string; frame?: number }

/**
 * The inputs that update may replace. A name that is present with null overwrites the state, while
 * an absent name leaves it alone.
 */
const INPUTS = ["index", "sourceVideo", "storyboard", "settings", "beats", "busy"] as const

function firstState({
  index,
  sourceVideo,
  storyboard,
  settings,
  beats,
  busy,
  getPosition,
}: EditorOptions): EditorState {
  // Without a player position the editor starts at second 0, with the scene found there selected.
  const playhead = getPosition?.() ?? 0
  return {
    index,
    sourceVideo,
    storyboard,
    settings,
    beats,
    busy,
    selection: selectionAt("scene", playhead, index),
    notes: [],
    rangeThemes: settings?.rangeThemes ?? [],
    activeNoteId: null,
    chosen: false,
    markedAt: 0,
    pickHint: "",
    looping: false,
    tab: "notes",
    quick: false,
    drawerOpen: false,
    filter: "all",
    zoom: 1,
    scrollLeft: 0,
    viewportWidth: 0,
    helpOpen: false,
    atKeyboard: false,
    playhead,
    openReview: null,
    notice: "",
    destroyed: false,
  }
}

function createContext(elements: Elements, options: EditorOptions, signal: AbortSignal): EditorContext {
  const state = firstState(options)
  // Listening in the capture phase on the document sets the flag before handlers further down the
  // page run, even if one of them stops the event.
  for (const type of ["keydown", "pointerdown"]) {
    const notice = () => {
      state.atKeyboard = type === "keydown"
    }
    document.addEventListener(type, notice, { capture: true, signal })
  }
  // The editor's signal is spread last, so it replaces any signal in the caller's options and
  // every listener made here ends with the editor.
  const listen: EditorContext["listen"] = (element, type, listener, more) =>
    element.addEventListener(type, event => listener(event, event.target as HTMLElement), { ...more, signal })
  return {
    ...elements,
    options,
    state,
    ops: {} as EditorOps,
    drafts: draftsOf(options.jobId),
    signal,
    listen,
    // One listener on the container serves all its buttons, also those rendered later. The data-zr
    // value of the button picks the action, and a value without an action does nothing.
    onButtons: (container, actions) =>
      listen(container, "click", (_, target) => {
        const button = target.closest("button")
        if (button?.dataset.zr && !button.disabled) actions[button.dataset.zr]?.(button)
      }),
    // Falls back to the last reported position when the player gives none.
    position: () => options.getPosition?.() ?? state.playhead,
  }
}

/** The mark belongs to the frame it was made on, and the agent's picture of a note is taken at the note's start. */
function pick({ state, ops, options, position }: EditorContext, { text, rect, sceneId, frame }: Pick) {
  const { index, storyboard, selection } = state
  // With 25 frames a second, frame 75 is second 3. Without a usable frame the current position
  // counts.
  const moment = selectionAt("moment", isFiniteNumber(frame) ? frame / fpsOf(index) : position(), index)
  // A region that is drawn anywhere inside a range is meant for that range.
  const isInRange = selection.scope === "range" && moment.start >= selection.start && moment.start < selection.end
  // With a range from 4 to 8 selected, a region drawn at 5.5 keeps the range, but a text picked
  // there selects the moment 5.5. The end is exclusive, so a region at 8 selects its own moment.
  const place = selection.start === moment.start || (isInRange && text === undefined) ? selection : moment
  // The storyboard's scenes come first, so the lookup below prefers them to the index's scene with
  // the same id.
  const scenes = [...(storyboard?.scenes ?? []), ...scenesOf(index)]
  // The frame may name any scene, also one that there isn't.
  const id = scenes.some(known => known.id === sceneId) ? sceneId : moment.sceneId
  const scene = scenes.find(candidate => candidate.id === id)
  const { status, propPath } = matchElement(text ?? "", scene)
  const element = text ? { sceneId: id, text, ...(propPath && { propPath }) } : null

  options.onPausePlayback?.()
  ops.setDrawer(true)
  // markedAt is the picked moment even when the whole range stays selected: in the example above
  // the selection starts at 4 and the mark belongs to 5.5.
  ops.setSelection({ ...place, rect, element }, { focus: true, adjusts: true, markedAt: moment.start })
  if (status === "miss") return
  // Set after the selection, and followed by its own render of the composer so that the hint
  // shows.
  state.pickHint = propPath ? t("editor.pickMatch", { field: propPath }) : t("editor.pickAmbiguous")
  ops.renderComposer()
}

export function createSelectionEditor(elements: Elements, options: EditorOptions) {
  const lifetime = new AbortController()
  const context = createContext(elements, options, lifetime.signal)
  const { state, ops } = context
  // The ops object is empty until the installers have filled it. They must run before the first
  // render and before the returned object is built, which reads functions such as ops.placeMark
  // right away.
  installTimeline(context)
  installInspector(context)
  installRangeThemes(context)
  installEditorKeys(context)

  function render() {
    ops.renderTimeline()
    ops.renderInspector()
  }

  // Turns a call after destroy into nothing. The wrapper also drops the operation's result, so
  // resumeDraft, which has an answer to give, is passed on without it.
  const whileAlive =
    <Arguments extends unknown[]>(operation: (...values: Arguments) => void) =>
    (...values: Arguments) => {
      if (!state.destroyed) operation(...values)
    }

  render()
  return {
    // A getter, because the state's selection is replaced over time and a copied value would go
    // stale.
    get selection() {
      return state.selection
    },
    get notes() {
      return state.notes
    },
    /** For a player that has only just begun to listen. */
    placeMark: whileAlive(ops.placeMark),
    /** The player shows another picture than the one that was marked. */
    dropMark: whileAlive(ops.dropMark),
    update: whileAlive((inputs: Partial<EditorInputs>) => {
      // The draft is stored and the anchor taken while the state still holds the old selection and
      // index. After the loop below, the place in the old film could no longer be worked out.
      ops.storeDraft()
      const anchor = anchorOf(state.selection, state.index)
      for (const name of INPUTS) if (name in inputs) Object.assign(state, { [name]: inputs[name] })
      if ("settings" in inputs) state.rangeThemes = inputs.settings?.rangeThemes ?? []
      // A change of the film may move the selection, and with it what is being written.
      const before = selectionKey(state.selection)
      state.selection = followScene(state.selection, anchor, state.index)
      // Only a selection whose key has changed needs the draft moved along with it.
      if (selectionKey(state.selection) !== before) ops.carryDraft()
      render()
    }),
    setSelection: whileAlive((value: SelectionLike, { focus = true }: { focus?: boolean } = {}) =>
      ops.setSelection(value, { focus, chosen: state.chosen }),
    ),
    /** Whether there was one. */
    resumeDraft: ops.resumeDraft,
    setNotes: whileAlive((notes: Note[] | null | undefined, answer?: ReviewAnswer | null) => {
      // What is being written is stored before the render below draws the inspector again.
      ops.storeDraft()
      state.notes = placedNotes(notes ?? [], state.index)
      if (answer) ops.takeReview(answer)
      render()
    }),
    focusNote: whileAlive(ops.focusNote),
    /** `standing`: the film does not play, so what is said now is about this second. */
    reportPosition: whileAlive((seconds: number, { standing = false } = {}) => {
      // A position that is not finite, such as NaN, is ignored and the last good playhead stays.
      if (!isFiniteNumber(seconds)) return
      state.playhead = seconds
      ops.placePlayheads()
      if (state.selection.rect) ops.placeMark()
      if (standing) ops.followPlayhead()
    }),
    pick: whileAlive((report: Pick) => pick(context, report)),
    editAt: whileAlive((seconds: number) => {
      options.onPausePlayback?.()
      ops.setDrawer(true)
      // The tab is chosen before the selection is set, so that it is already in the state when
      // setSelection runs.
      state.tab = "edit"
      ops.setSelection(selectionAt("scene", seconds, state.index), { focus: false })
    }),
    shortcut: ops.shortcut,
    destroy: whileAlive(() => {
      // Storing the draft and closing the drawer come before the flag and the abort, while the
      // editor still works. A second destroy does nothing, since whileAlive sees the flag.
      ops.storeDraft()
      ops.setDrawer(false)
      state.destroyed = true
      lifetime.abort()
    }),
  }
}

export type SelectionEditor = ReturnType<typeof createSelectionEditor>
