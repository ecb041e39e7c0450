// Where playback goes after a change. Whoever watches the works folder turns the record into an event for the pages.
import { randomUUID } from "node:crypto"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { focusSchema } from "../../contracts/notes/note-schema.ts"
import { readJson } from "../base/common.ts"
import { replaceFile } from "../base/disk/replace-file.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import type { AgentNoteUpdate, NoteFocus, ReviewNote } from "./note-model.ts"

const MAX_NOTES = 50

type JobFocus = NoteFocus & {
  noteIds?: string[]
  /** A compile is under way: playback goes there once it has finished. */
  afterCompile: boolean
  /** The workbench switches to the work by itself. */
  openPreview?: boolean
  /** Not for a page out of sight. */
  inView?: true
  /** An outside source has changed: the player that shows it positions itself. */
  sourceRefresh?: true
  /** Of a request to open the preview: the page names it when it reports that the picture stands there. */
  requestId?: string
  at: string
}

const focusFile = (jobId: string) => join(jobPath(jobId), "focus.json")

interface FocusOptions {
  afterCompile?: boolean
  noteIds?: string[]
  openPreview?: boolean
  inView?: boolean
}

export async function writeJobFocus(jobId: string, focus: NoteFocus, options: FocusOptions = {}): Promise<JobFocus> {
  const { afterCompile = false, noteIds = [], openPreview, inView } = options
  const place = placeOf(focus) ?? openedAnywhere(focus, openPreview)
  if (!place) throw refusal("FOCUS_PLACE_REQUIRED", { code: "FOCUS_INVALID" })
  const record: JobFocus = {
    ...place,
    ...(noteIds.length > 0 && { noteIds }),
    afterCompile,
    ...(typeof openPreview === "boolean" && { openPreview }),
    ...(openPreview === true && { requestId: randomUUID() }),
    ...(inView && { inView }),
    at: new Date().toISOString(),
  }
  await replaceFile(focusFile(jobId), `${JSON.stringify(record)}\n`)
  return record
}

function placeOf(focus: unknown): NoteFocus | undefined {
  const place = focusSchema.safeParse(focus).data
  if (!place) return undefined
  const { atSeconds, sceneId } = place
  return { ...(atSeconds !== undefined && { atSeconds }), ...(sceneId !== undefined && { sceneId }) }
}

/** Whoever opens a work need not ask for a place in it. */
const openedAnywhere = (focus: NoteFocus, openPreview: unknown): NoteFocus | undefined =>
  openPreview === true && focus.atSeconds === undefined && focus.sceneId === undefined ? {} : undefined

/** Null for a record that is missing, damaged or incomplete: then there is nowhere to go. */
export async function readFocusFile(file: string): Promise<JobFocus | null> {
  try {
    const stored = JSON.parse(await readFile(file, "utf8"))
    const { afterCompile, sourceRefresh, openPreview, inView, requestId, at, noteIds } = stored
    const place = placeOf(stored) ?? openedAnywhere(stored, openPreview)
    if (!place || typeof at !== "string") return null
    return {
      ...place,
      afterCompile: afterCompile === true,
      ...(sourceRefresh === true && { sourceRefresh }),
      ...(typeof openPreview === "boolean" && { openPreview }),
      ...(inView === true && { inView }),
      ...(typeof requestId === "string" && requestId && { requestId }),
      at,
      ...(Array.isArray(noteIds) && { noteIds: noteIds.filter(id => typeof id === "string").slice(0, MAX_NOTES) }),
    }
  } catch {
    return null
  }
}

export async function readJobFocus(jobId: string): Promise<JobFocus | null> {
  try {
    return await readFocusFile(focusFile(jobId))
  } catch {
    return null
  }
}

/** The whole-film second of the work's focus; 0 when there is none, or its scene is gone. */
export async function jobFocusSeconds(jobId: string): Promise<number> {
  const focus = await readJobFocus(jobId)
  if (focus?.atSeconds !== undefined) return focus.atSeconds
  if (!focus?.sceneId) return 0
  try {
    const { scenes } = await readJson<TimelineIndex>(join(jobPath(jobId), "timeline.json"))
    const start = scenes.find(({ id }) => id === focus.sceneId)?.start
    return Number.isFinite(start) && start! >= 0 ? start! : 0
  } catch {
    return 0
  }
}

export interface Handoff extends Pick<FocusOptions, "afterCompile" | "openPreview"> {
  notes?: AgentNoteUpdate[]
  focus?: NoteFocus
  /** The picture before the agent's change. */
  beforeRef?: string | null
}

type NoteSummary = Pick<ReviewNote, "id" | "status" | "agentReply" | "focus" | "beforeRef">

/** Stores what an agent did: first its notes, then where the user should look. */
export async function recordHandoff(
  jobId: string,
  handoff: Handoff,
): Promise<{ notes: NoteSummary[]; focus?: JobFocus }> {
  const { notes = [], afterCompile = false, openPreview, beforeRef = null } = handoff
  const changed = notes.length ? await updateNotes(jobId, notes, beforeRef) : []
  const summaries = changed.map(({ id, status, agentReply, focus, beforeRef }) => ({
    id,
    status,
    ...(agentReply && { agentReply }),
    ...(focus && { focus }),
    ...(beforeRef && { beforeRef }),
  }))
  const focus = handoff.focus ?? changed.find(note => note.focus)?.focus
  if (!focus) return { notes: summaries }
  const noteIds = changed.map(({ id }) => id)
  return { notes: summaries, focus: await writeJobFocus(jobId, focus, { afterCompile, openPreview, noteIds }) }
}

async function updateNotes(jobId: string, notes: AgentNoteUpdate[], beforeRef: string | null) {
  const { applyAgentNotes } = await import("./agent-notes.ts")
  return applyAgentNotes(jobId, notes, { beforeRef })
}
