// The open work as one thing: all that the page knows of it, from its opening until it is left.

import type { EditChoice, EditConflict } from "../../contracts/board/merge-edits.ts"
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import type { EditableStoryboard, WorkParamSpecs } from "../editor/scene-params.ts"
import type { SelectionEditor } from "../editor/selection-editor.ts"
import type { LivePlayerHandle } from "../live/live-types.ts"

/** A work as its own route answers it. */
export type OpenWork = JobRecord & {
  storyboard?: EditableStoryboard | null
  hasProject?: boolean
  /** Only in the page: its player was stopped because it no longer answered. */
  previewStopped?: boolean
  previewFailed?: boolean
}

export type EditState = { storyboard: EditableStoryboard | null; settings: VideoSettings }

/** What its views, and the panels below them, may ask of the work. */
export interface WorkActions {
  /** Draws what has changed, unless the work has been left. */
  show(options?: { refreshReview?: boolean }): void
  markEdited(): void
  /** Rejects when the edits could not be saved, and when the work is left before they are. */
  save(options?: { refreshEditor?: boolean; choices?: EditChoice[] }): Promise<void>
  /** Saves and compiles, one update at a time. Never rejects. */
  update(options?: { automatic?: boolean; choices?: EditChoice[] }): Promise<void>
  /** Takes the record as it is now, unless the user is about to open another work. */
  reopen(): Promise<boolean>
}

export interface WorkSession extends WorkActions {
  readonly id: string
  /** Ends when the work is left. What is read for the work ends with it. */
  readonly signal: AbortSignal
  job: OpenWork

  draft: EditableStoryboard | null
  activeSettings: VideoSettings
  /** What the service held when the edits began: a save names it, so that nobody else's change is undone. */
  basis: EditState
  sceneParamSpecs: WorkParamSpecs
  dirty: boolean
  editVersion: number
  /** The saves, one after the other. */
  saving: Promise<unknown>
  updating: Promise<void> | null
  /** The next update waits for a task that is under way. */
  updateWaits: boolean
  /** What the user is being asked to decide. */
  conflicts: EditConflict[]
  /** While the work is being produced: the film from before that task. */
  beforeTask: Pick<JobRecord, "report"> | null

  live: LivePlayerHandle | null
  /** Its player is starting or playing. */
  playerStarted: boolean
  /** When the picture that the player shows was compiled. */
  shownPicture?: string
  reviewPosition: number
  /** The page itself has asked for a new picture, which plays on from here. */
  resumeAt: number | null

  timeline: TimelineIndex | null
  /** What the editor shows; it stays while the next index is read. */
  shownIndex: TimelineIndex | null
  shownInputs: { draft: unknown; busy: boolean } | null
  reviewKey: string
  selectionEditor: SelectionEditor | null
  loopSelection: Parameters<LivePlayerHandle["loop"]>[0] | null
  /** A waiting note that the last load has looked for already. */
  soughtNote: string | null
  keepingPosition: boolean
  /** Each reading of the film, or of the notes, ends the one before it. */
  nextFilmRead(): AbortSignal
  nextNotesRead(): AbortSignal
}

let open: { work: WorkSession; end: AbortController } | undefined

export const openedWork = (): WorkSession | undefined => open?.work
export const isOpen = (id: string | undefined): boolean => id !== undefined && open?.work.id === id

/** Ends the work that was open. */
export function beginWork(job: OpenWork, actionsOf: (work: WorkSession) => WorkActions): WorkSession {
  endWork()
  const end = new AbortController()
  const record: Omit<WorkSession, keyof WorkActions> = {
    id: job.id,
    signal: end.signal,
    ...recordOf(job),
    dirty: false,
    editVersion: 0,
    saving: Promise.resolve(),
    updating: null,
    updateWaits: false,
    conflicts: [],
    beforeTask: null,
    live: null,
    playerStarted: false,
    reviewPosition: 0,
    resumeAt: null,
    timeline: null,
    shownIndex: null,
    shownInputs: null,
    reviewKey: "",
    selectionEditor: null,
    loopSelection: null,
    soughtNote: null,
    keepingPosition: false,
    nextFilmRead: newestOf(end.signal),
    nextNotesRead: newestOf(end.signal),
  }
  const work = record as WorkSession
  Object.assign(work, actionsOf(work))
  open = { work, end }
  return work
}

export function endWork(): void {
  const ending = open
  open = undefined
  ending?.end.abort()
}

/** The record as it was read just now, and the edits that begin from it. */
export function recordOf(job: OpenWork) {
  const { storyboard = null, settings } = job
  return {
    job,
    draft: structuredClone(storyboard),
    activeSettings: structuredClone(settings),
    basis: { storyboard, settings },
    sceneParamSpecs: storyboard?.paramSpecs ?? {},
  }
}

function newestOf(lifetime: AbortSignal): () => AbortSignal {
  let newest: AbortController | undefined
  return () => {
    newest?.abort()
    newest = new AbortController()
    return AbortSignal.any([lifetime, newest.signal])
  }
}

/** For what must reach the service even when the work is left meanwhile: then only those who wait for it end. */
export async function whileOpen<Answer>({ signal }: WorkSession, answer: Promise<Answer>): Promise<Answer> {
  const value = await answer
  signal.throwIfAborted()
  return value
}

/** For buttons that stand there whether a work is open or not. */
export function withWork<Result>(action: (work: WorkSession) => Result): () => Result | undefined {
  return () => (open ? action(open.work) : undefined)
}
