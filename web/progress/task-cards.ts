// Which cards the task dock shows: a function of the state, the time and a small memory.

import type { JobRecord } from "../../contracts/work/job.ts"
import type { FocusPlace } from "../../contracts/work/job-event-types.ts"
import { failureText, runText } from "../agents/agent-run-text.ts"
import type { AgentRun } from "../common/workbench-state.ts"
import { t } from "../text/i18n.ts"
import { deriveWorkStatus } from "../text/work-status.ts"

type Work = Partial<JobRecord> & { id: string }
type Task = { id: string; kind?: string; running?: boolean }
/**
 * What is remembered of a work's task from one call to the next. `key` stays the same from the
 * running card to the finished one.
 */
type Watched = { kind: TaskCard["kind"]; key: string; underAgent: boolean }
export type DockState = { jobs?: readonly Work[]; tasks?: readonly Task[]; agentRuns?: readonly AgentRun[] }

/**
 * `progress` is null when no percentage can be told. `at` is in milliseconds and serves both the
 * order of the cards and their expiry.
 */
export interface TaskCard {
  key: string
  jobId: string
  title: string
  kind: "make" | "compile" | "export" | "storyboard" | "agent"
  state: "running" | "queued" | "done" | "failed" | "cancelled"
  text: string
  detail?: string
  progress: number | null
  thumbnail: string | null
  action: { type: "view-changes" | "open-video" | "open"; jobId: string; focus?: FocusPlace | null } | null
  retry: { type: "agent" | "compile" | "open"; jobId: string } | null
  at: number
}

/**
 * The two maps are changed in place by taskCards, so a caller must hand in the same ones each
 * time; with new ones a task that ends leaves no card.
 */
interface DockMemory {
  /** The work on the work page, which shows its status itself. */
  projectJobId?: string | null
  dismissed?: Set<string>
  watching?: Map<string, Watched>
  finished?: Map<string, TaskCard>
  now?: number
}

const RECENT_MS = 30 * 60_000
const DETAIL_LENGTH = 160

export const isUnderWay = ({ state }: TaskCard) => state === "running" || state === "queued"

const titleOf = (work: Work | undefined, fallback: string) =>
  (work?.title || work?.originalName || fallback).replace(/\.(pdf|docx?|md|markdown|txt|html?)$/i, "")

/**
 * Only names like scene-03.jpg pass the filter, which is why the file goes into the address
 * unescaped. Scene 3 is padded to that form; if no wanted scene has a picture, the first one
 * serves. The report's date in the query gives a new report a new address, so a cached picture is
 * not shown for it.
 */
export function thumbnail(work?: Work | null, scenes: readonly number[] = []): string | null {
  const files = (work?.report?.frames ?? []).map(({ file }) => file).filter(file => /^scene-\d{2,3}\.jpg$/.test(file))
  if (!work || !files.length) return null
  const wanted = scenes.map(number => `scene-${String(number).padStart(2, "0")}.jpg`)
  const file = files.find(name => wanted.includes(name)) ?? files[0]
  return `/jobs/${encodeURIComponent(work.id)}/frames/${file}?v=${encodeURIComponent(work.report?.generatedAt ?? "")}`
}

function plainCard(jobId: string, work: Work | undefined, { key, kind }: Pick<Watched, "key" | "kind">, at: number) {
  const bare = { progress: null, action: null, retry: null }
  return { key, jobId, title: titleOf(work, jobId), kind, thumbnail: thumbnail(work), at, ...bare }
}

function runningCard(task: Task, work: Work | undefined, watched: Watched, now: number): TaskCard {
  const card = plainCard(task.id, work, watched, now)
  if (task.running === false) return { ...card, state: "queued", text: t("dock.queued") }
  // 0 and 100 count as unknown, which leaves the bar without a value; 61.6 is shown as 62.
  const percent = work?.progress ?? 0
  const progress = percent > 0 && percent < 100 ? Math.round(percent) : null
  return { ...card, state: "running", text: t(`dock.${watched.kind}Running`), progress }
}

/**
 * Null means that the record shows no end: the work is gone or its status is not a final one.
 */
function finishedCard(work: Work | undefined, watched: Pick<Watched, "key" | "kind">, at: number): TaskCard | null {
  if (!work) return null
  const jobId = work.id
  const card = { ...plainCard(jobId, work, watched, at), action: { type: "open", jobId } as const }
  // The derived state is asked before the raw status, since a work with status "compiled" can
  // still count as failed when its verification failed.
  const { state, label } = deriveWorkStatus(work)
  if (state === "cancelled") return { ...card, state, text: label }
  if (state === "failed") {
    // Only the first line of the error is kept, cut to 160 characters.
    const detail = (work.error || label || work.stage || "").split(/\r?\n/)[0].slice(0, DETAIL_LENGTH)
    const retry = { type: watched.kind === "compile" ? "compile" : "open", jobId } as const
    return { ...card, state, text: t("dock.failed"), detail, retry }
  }
  if (work.status !== "compiled" && work.status !== "done") return null
  // The film is offered only if an export was watched and the status is "done"; other good ends
  // lead to the changes.
  return work.status === "done" && watched.kind === "export"
    ? { ...card, state: "done", text: t("dock.exportDone"), action: { type: "open-video", jobId } }
    : { ...card, state: "done", text: t("dock.compileDone"), action: { type: "view-changes", jobId, focus: null } }
}

function agentCard(run: AgentRun, work: Work | undefined): TaskCard {
  const { jobId, status } = run
  // An undone run is shown as cancelled. A status that is not known here falls to "failed".
  const ended = status === "cancelled" || status === "undone" ? "cancelled" : "failed"
  const state = status === "running" || status === "done" ? status : ended
  const activity = (state === "running" && run.activity) || undefined
  return {
    key: `agent:${run.id}`,
    jobId,
    title: titleOf(work, run.title || jobId),
    kind: "agent",
    state,
    text: runText(run),
    detail: state === "failed" ? failureText(run.error, run.provider) : activity,
    progress: null,
    thumbnail: thumbnail(work, run.scenes),
    action: state === "done" ? { type: "view-changes", jobId, focus: run.focus ?? null } : null,
    retry: state === "failed" ? { type: "agent", jobId } : null,
    at: new Date(run.finishedAt || run.updatedAt || run.startedAt || 0).getTime() || 0,
  }
}

/**
 * A task with another kind, or none, counts as the making of a video.
 */
const kindOf = ({ kind }: Task) => (kind === "compile" || kind === "export" || kind === "storyboard" ? kind : "make")

/**
 * Works in a fixed order: the tasks are noted in `watching`, then watched works without a live
 * task move to `finished`, then finished cards are dropped or drawn anew. Both maps are changed on
 * the way, so one call can alter what the next one shows.
 */
export function taskCards({ jobs = [], tasks = [], agentRuns = [] }: DockState, memory: DockMemory = {}): TaskCard[] {
  const { projectJobId, dismissed, now = Date.now() } = memory
  const watching = memory.watching ?? new Map<string, Watched>()
  const finished = memory.finished ?? new Map<string, TaskCard>()
  const works = new Map(jobs.map(job => [job.id, job]))
  const busy = new Set(agentRuns.filter(run => run.status === "running").map(run => run.jobId))
  const live = new Set<string>()
  const cards: TaskCard[] = []

  for (const task of tasks) {
    const { id } = task
    const kind = kindOf(task)
    // The queue can lag one answer behind a failure or a cancellation.
    const ended = task.running !== false && ["error", "interrupted", "cancelled"].includes(works.get(id)?.status ?? "")
    // The end already has its card, so the lagging task is skipped; watching it again would give a
    // second card under a new key.
    if (ended && [...finished.values()].some(card => card.jobId === id && card.kind === kind)) continue
    const seen = watching.get(id)
    // The key holds the time when the task was first seen. A later task of the same kind thus gets
    // a new key, and closing the old card does not hide it.
    const watched = seen?.kind === kind ? seen : ({ kind, key: `${kind}:${id}:${now}`, underAgent: false } as Watched)
    // Once an agent was busy on the work, the mark stays, so the agent's compile gets no card of
    // its own even if the run ends first.
    watched.underAgent ||= busy.has(id)
    watching.set(id, watched)
    // Watched but not live: the next loop turns it into a finished card within this same call.
    if (ended) continue
    live.add(id)
    if (!watched.underAgent) cards.push(runningCard(task, works.get(id), watched, now))
  }
  for (const [id, watched] of watching) {
    if (live.has(id)) continue
    // A watch ends here whether or not it gives a card. Deleting the current entry does not
    // disturb the walk through a Map.
    watching.delete(id)
    const card = !watched.underAgent && finishedCard(works.get(id), watched, now)
    if (card) finished.set(card.key, card)
  }
  // Finished cards follow the record: a check that fails later turns "done" into "failed" under
  // the same key and time. If the record no longer shows an end, the last card is kept.
  for (const [key, card] of finished) {
    // New work on the same job, by a task or an agent, replaces the old result at once.
    if (now - card.at > RECENT_MS || live.has(card.jobId) || busy.has(card.jobId)) finished.delete(key)
    else finished.set(key, finishedCard(works.get(card.jobId), card, card.at) ?? card)
  }
  const agents = agentRuns.map(run => agentCard(run, works.get(run.jobId)))
  // Age removes only agent cards that have ended; a run under way stays however old it is.
  return [...cards, ...finished.values(), ...agents.filter(card => isUnderWay(card) || now - card.at <= RECENT_MS)]
    .filter(card => !dismissed?.has(card.key) && card.jobId !== projectJobId)
    .sort((a, b) => Number(isUnderWay(b)) - Number(isUnderWay(a)) || b.at - a.at)
}

/**
 * A place at second 0 is kept, as the test is for a finite number and not for truth. With neither
 * time nor scene, the focus is null and not an empty object.
 */
export function viewTarget({ jobId, action }: TaskCard) {
  const { atSeconds, sceneId } = action?.focus ?? {}
  const focus: FocusPlace = { ...(Number.isFinite(atSeconds) && { atSeconds }), ...(sceneId && { sceneId }) }
  return { jobId, focus: Object.keys(focus).length ? focus : null, autoplay: action?.type === "view-changes" }
}
