// What the files of the selection editor share: the page's options, the editor's state and each other's operations.

import type { PartialTheme, RangeTheme } from "../../contracts/board/range-themes.ts"
import type { BatchRun, ReviewLocation } from "../../contracts/notes/review-note.ts"
import type { NoteDrafts } from "../notes/note-drafts.ts"
import type { Note, ReviewAnswer, RouteCall } from "../notes/review-note.ts"
import type { SourceRecord } from "../notes/review-source.ts"
import type { SceneRecord, SelectionLike } from "../notes/selection.ts"
import type { Beat, FilmIndex, FilmSentence, Selection } from "../notes/selection-frames.ts"
import type { StoryboardDraft } from "../notes/selection-text.ts"
import type { TimelineView } from "./timeline-navigation.ts"

export type Palette = { id: string; label?: string; name?: string; theme?: PartialTheme | null }

/** What changes while a work is open. */
export type EditorInputs = {
  index: FilmIndex
  sourceVideo?: SourceRecord | null
  storyboard?: StoryboardDraft | null
  settings?: { rangeThemes?: RangeTheme[]; sentencePauses?: Record<string, number> } | null
  beats?: readonly Beat[] | null
  /** The work cannot be saved now. */
  busy?: boolean
}

export interface EditorOptions extends EditorInputs {
  jobId: string
  api: RouteCall
  copy?(text: string): unknown
  /** Without the in-app agent run, a note that is handed over goes to the clipboard. */
  canRunAgent?: boolean
  agentProvider?: string
  getPosition?(): number
  /** `standsForScene`: playing then begins at the start of the scene. */
  onSeek?(seconds: number, options?: { standsForScene?: boolean }): void
  onPausePlayback?(): void
  onTogglePlayback?(): void
  onLoop?(selection: Selection | null): void
  /** The mark that lies on the picture which is shown now, or none. */
  onMark?(rect: Selection["rect"] | null): void
  onDrawerChange?(open: boolean): void
  onInsertAsset?(request: { insertText(text: string): void }): void
  renderFields?(scene: SceneRecord): string
  bindFields?(container: HTMLElement, scene: SceneRecord): void
  /** `index` is the one that the sentence was read from. */
  onNarration?(sentence: FilmSentence, text: string, index: EditorInputs["index"]): void
  onPause?(sentenceId: string, seconds: number): void
  getBaseTheme?(): PartialTheme | null | undefined
  getPalettes?(): readonly Palette[] | null | undefined
  onRangeThemes?(list: RangeTheme[]): void
  onSave?(): unknown
  onRefresh?(): unknown
  onAutoSave?(): unknown
  onNotes?(notes: Note[]): void
  /** Answers whether an agent has begun on them. */
  onQueued?(ids: string[]): Promise<boolean> | undefined
  /** The reason when a refusal means that there is no agent to send to, which the page then helps with. */
  missingAgent?(refusal: unknown): string | undefined
  onInspectorRender?(inspector: HTMLElement): void
  /** Only used without `bindFields`. */
  onProps?(sceneId: string, props: { title: string }): void
}

export type Tab = "notes" | "edit" | "more"
export type NoteFilter = "all" | "pending" | "finished"
export type Side = "start" | "end"

export interface EditorState extends EditorInputs, TimelineView {
  selection: Selection
  notes: Note[]
  rangeThemes: RangeTheme[]
  activeNoteId: string | null
  /** The user has made the selection: until it has got its note, it does not follow the playhead. */
  chosen: boolean
  /** The second of the frame that the selection's mark was made on. */
  markedAt: number
  /** Which field holds the picked text. */
  pickHint: string
  looping: boolean
  tab: Tab
  /** The composer was opened for the playhead's sentence or moment. */
  quick: boolean
  drawerOpen: boolean
  filter: NoteFilter
  viewportWidth: number
  helpOpen: boolean
  /** The user's hands are there, and not at the pointer. */
  atKeyboard: boolean
  playhead: number
  openReview: ReviewLocation | null
  notice: string
  destroyed: boolean
}

export interface EditorOps {
  renderTimeline(): void
  applyTimelineView(view: TimelineView): void
  syncOverview(): void
  placeSelection(): void
  placePlayheads(): void
  revealSelection(): void

  /**
   * `focus` leads to the note field. Without it a pointer does so too, except from the Edit tab, where words are changed scene
   * by scene; a selection made by keyboard leaves the focus where it is.
   * `adjusts`: the value refines the present selection, so what was typed for that goes along. `chosen` is false when it is
   * not the user who selects. `markedAt` is where a new mark was made, if not at the selection's start.
   */
  setSelection(
    value: SelectionLike,
    options?: { focus?: boolean; adjusts?: boolean; chosen?: boolean; markedAt?: number },
  ): void
  /** Selects what the film has stopped at, unless the user has chosen or begun something themselves. */
  followPlayhead(): void
  /** Tells the player which mark belongs to the frame that it shows. */
  placeMark(): void
  /** Of a picture that is no longer there. One that a note is being written about stays. */
  dropMark(): void
  focusNote(note: Note): void
  openQuickComposer(scope: "sentence" | "moment"): void
  renderInspector(): void
  renderNoteList(): void
  /** Puts the keyboard on a note's card, when the list shows it. */
  focusCard(id: string): void
  renderContent(): void
  setDrawer(open: boolean): void
  message(text: string, failed?: boolean): void

  storeDraft(): void
  /** Hands the composer's text on to the selection that has just taken the place of its own. */
  carryDraft(): void
  /** Takes up the note that was being written when the work was left. */
  resumeDraft(): boolean
  renderComposer(): void
  focusComposer(): void
  /** Also when it is out of sight. */
  goToComposer(): void
  emptyComposer(): void
  saveNote(options?: { queue?: boolean }): Promise<void>

  takeAnswer(note: Note, outcome: { message: string; queued?: boolean }): Promise<void>
  takeReview(answer: ReviewAnswer): void
  copyForAgent(text: string, options?: { manual?: boolean }): Promise<void>

  renderBatch(): void
  batchCheckbox(note: Note): string
  setBatchRun(run?: BatchRun): void

  themeSection(open: boolean): string

  shortcut(key: string, shift?: boolean, event?: KeyboardEvent): boolean
  syncShortcuts(): void
  syncBoundaryTimes(): void
  closeBoundaryInput(side: Side, commit: boolean): void
}

type Listener<Type extends keyof HTMLElementEventMap> = (event: HTMLElementEventMap[Type], target: HTMLElement) => void

export interface EditorContext {
  options: EditorOptions
  state: EditorState
  inspector: HTMLElement
  timeline: HTMLElement
  ops: EditorOps
  drafts: NoteDrafts
  /** Aborts with `destroy`. The two containers outlive the editor, so every listener hangs on it. */
  signal: AbortSignal
  listen<Type extends keyof HTMLElementEventMap>(
    element: HTMLElement,
    type: Type,
    listener: Listener<Type>,
    options?: AddEventListenerOptions,
  ): void
  /** Acts on clicks inside a container by the `data-zr` name of the nearest button. */
  onButtons(container: HTMLElement, actions: Record<string, (button: HTMLButtonElement) => unknown>): void
  /** The playhead's second. */
  position(): number
}

/** The film for naming and editing a selection: a chosen scene or line is not also the neighbour it fades into. */
export function chosenFilm({ index, selection: { scope, sceneId } }: EditorState): FilmIndex {
  const own = scope === "scene" || scope === "sentence" ? index.scenes?.find(({ id }) => id === sceneId) : undefined
  return own ? { ...index, scenes: [own] } : index
}

/** An element that the editor has drawn itself, by its `data-zr` name. */
export const part = <Part extends HTMLElement = HTMLElement>(container: Element, name: string) =>
  container.querySelector(`[data-zr="${name}"]`) as Part
