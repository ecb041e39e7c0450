// A work as agents read it. The views change nothing, and never claim a check that is not on record.
import { lstat, readFile } from "node:fs/promises"
import { join } from "node:path"
import { codeOf, failure, refusal } from "../../../contracts/failure.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { CompilationSummary, FilmReport } from "../../../contracts/work/job-reports.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import { readJson } from "../../base/common.ts"
import { WORK_ID_PATTERN } from "../../base/disk/ids.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { environmentFailure } from "../../base/messages/environment-errors.ts"
import { externalSourceView } from "../../outside/source-state.ts"
import { compilationSummary } from "../../production/compilation-summary.ts"
import { estimateProduction, estimateWorkload } from "../../production/estimates/estimate.ts"
import { type ProductionMode, productionEstimateForMode } from "../../production/estimates/mode-estimate.ts"
import type { TaskEvent } from "../../tasks/task-events.ts"
import { TERMINAL, type WaitResult } from "../../tasks/terminal-job.ts"
import { getJob, jobPath } from "../../workspace/jobs/job-store.ts"
import { advised } from "../mcp/failure-advice.ts"
import { jobFailureView } from "./job-failure.ts"
import { jobPlay } from "./job-play.ts"

export { jobFailureView }

/**
 * Both names are also in ARTIFACTS. jobView takes them out of the list again for a work whose kind
 * is "external-remotion".
 */
const SOURCES = ["storyboard.json", "project.json"]
/**
 * The order here is the order of the keys in an answer's artifacts. A name without a file behind
 * it drops out in existingFiles.
 */
const ARTIFACTS = ["preview.mp4", "cover.jpg", ...SOURCES, "captions.srt", "script.md", "report.json", "evidence.md"]
const COMPILE_REPORT = "compile-report.json"

/** Reports tell of every check, scene and sentence, and are longer than all the rest of a work: the files have them. */
const reportInShort = ({ warnings, paramWarnings }: FilmReport) => ({ warnings, paramWarnings })

/**
 * Turns whatever a caller sent as an id into a job record, in three steps: the form of the id, the
 * presence of job.json, then the reading of the record. Each step has its own refusal, so that a
 * malformed id (400), an unknown one (404) and a damaged record can be told apart.
 */
export async function checkedJob(id: unknown): Promise<JobRecord> {
  // The id becomes part of a path below, so its form is tested first.
  if (typeof id !== "string" || !WORK_ID_PATTERN.test(id)) {
    throw failure("INVALID_JOB_ID", { path: "jobId", status: 400 })
  }
  try {
    // Only the failure of this call matters here; the path it returns is not used.
    await workspacePath(`jobs/${id}/job.json`)
  } catch (error) {
    // The second code comes of a workspace that has not been made yet.
    if (codeOf(error) !== "FILE_NOT_FOUND" && codeOf(error) !== "ENOENT") throw error
    throw refusal("JOB_ID_UNKNOWN", { code: "JOB_NOT_FOUND", path: "jobId", status: 404, params: { id } })
  }
  // A failure that carries a code goes on unchanged. One without a code, as a JSON syntax error
  // has none, becomes JOB_RECORD_INVALID and keeps the first error as its cause.
  return getJob(id).catch(cause => {
    if (codeOf(cause)) throw cause
    throw failure("JOB_RECORD_INVALID", { path: "jobId", params: { id }, cause })
  })
}

/**
 * Without a verification on record, errors come from the job, then from its summary, then as an
 * empty list, and runtimeChecked is false. An empty list beside false therefore means "not looked
 * at", not "nothing found".
 */
export function verificationProjection({ verification, runtimeErrors, summary }: JobRecord) {
  if (!verification) {
    return { verification: null, runtimeErrors: runtimeErrors ?? summary?.runtimeErrors ?? [], runtimeChecked: false }
  }
  const { status, checkedScenes = [] } = verification
  // A recorded flag wins over the scenes, even when it is false. Status "failed" with one scene
  // marked executed gives true; "failed" with no scenes gives false; a status other than these two
  // gives false whatever the scenes say.
  const hasRun = verification.runtimeChecked ?? checkedScenes.some(scene => isRecord(scene) && scene.executed === true)
  const runtimeChecked = status === "passed" || (status === "failed" && hasRun === true)
  // How the check's process and browser fared runs to thousands of words, and no agent can act on it.
  const { worker, sessions, runtimeErrors: found = [], ...check } = verification as typeof verification & Fields
  return { verification: check, runtimeErrors: found.map(advised), runtimeChecked }
}

/**
 * The tests are against undefined, so a stored null, false or empty list still reaches the agent.
 * The actions go out twice, the second time as nextActions, the name under which other answers
 * carry them.
 */
export function narrationUpdateView({
  sampleNarrationNotice,
  narrationUpdatePending,
  narrationNextActions,
}: JobRecord) {
  return {
    ...(sampleNarrationNotice !== undefined && { sampleNarrationNotice }),
    ...(narrationUpdatePending !== undefined && { narrationUpdatePending }),
    ...(narrationNextActions !== undefined && { narrationNextActions, nextActions: narrationNextActions }),
  }
}

type CompactExtras = { play?: object; summary?: object; errorDetail?: object; source?: object }

/**
 * A field without a value is left out instead of being sent as null. Percent is tested by type, so
 * that a progress of 0 still shows. The fields of source are spread last and replace any of the
 * same name.
 */
export function compactJob(job: JobRecord, { play, summary, errorDetail, source }: CompactExtras = {}) {
  const { id, title, status, stage, progress, refreshWarning, error } = job
  const externalSource = externalSourceView(job)
  return {
    ...(externalSource && { externalSource }),
    ...(refreshWarning && { refreshWarning }),
    id,
    jobId: id,
    title,
    status,
    updatedAt: job.updatedAt || job.createdAt,
    ...(stage && { phase: stage }),
    ...(typeof progress === "number" && { percent: progress }),
    ...verificationProjection(job),
    ...(play && { play }),
    ...(summary && { summary }),
    ...(status === "error" && error && { error }),
    ...(errorDetail && { errorDetail }),
    ...source,
  }
}

export async function jobView(job: JobRecord) {
  // What stands in for an outside project's storyboard is generated: an agent must not take it for the source.
  const isGenerated = workKind(job) === "external-remotion"
  // The two full reports are taken out of the record here, so that the spread below cannot carry
  // them along beside their short forms.
  const { compilationReport, report, ...record } = job as JobRecord & Fields
  const { storyboard, project, ...withoutSources } = record
  const externalSource = externalSourceView(job)
  const names = [...ARTIFACTS, COMPILE_REPORT].filter(name => !(isGenerated && SOURCES.includes(name)))
  const play = await jobPlay(job)
  // Order matters: the record is spread first, and what follows replaces its raw fields, such as
  // the full verification and the runtime errors without advice.
  return {
    ...(isGenerated ? withoutSources : record),
    ...(compilationReport && { compilationReport: reportInShort(compilationReport) }),
    ...(report && { report: reportInShort(report) }),
    ...(externalSource && { externalSource }),
    ...narrationUpdateView(job),
    ...verificationProjection(job),
    jobId: job.id,
    artifacts: await existingFiles(job.id, names),
    ...(play && { play }),
    ...(await jobFailureView(job)),
  }
}

/**
 * Looks for the files one after another, which keeps the order of names. A work with none of them
 * gives an empty object.
 */
async function existingFiles(id: string, names: string[]): Promise<Record<string, string>> {
  const found: Record<string, string> = {}
  for (const name of names) {
    if (await isFile(join(jobPath(id), name))) found[name] = await workspacePath(`jobs/${id}/${name}`)
  }
  return found
}

/**
 * A tenth of the remaining time, in milliseconds, held between 5000 and 10000: 20 seconds give
 * 2000 and so 5000, 70 give 7000, 300 give 30000 and so 10000.
 */
export const pollAfterMs = (seconds: number) => Math.min(10_000, Math.max(5000, Math.round(seconds * 100)))

export async function waitView(job: JobRecord, event?: TaskEvent | null, wait: Partial<WaitResult> = {}) {
  const { id, status, stage, progress } = job
  const { timedOut, verificationUnavailable } = wait
  const isTerminal = TERMINAL.has(status)
  // A recorded number wins. Without one, only "done" counts as 100; a failed work or one still
  // queued counts as 0.
  const percent = typeof progress === "number" ? progress : status === "done" ? 100 : 0
  const { seconds, confidence } = await timeLeft(job, percent)
  // A finished work has no time left whatever its estimate says, and pollAfterMs then gives its
  // least value, 5000.
  const etaSeconds = isTerminal ? 0 : Math.max(0, Math.round(seconds))
  return {
    jobId: id,
    status,
    phase: stage || status,
    percent,
    ...narrationUpdateView(job),
    ...verificationProjection(job),
    ...(verificationUnavailable && { verificationUnavailable }),
    etaSeconds,
    confidence,
    estimatedRemainingSeconds: etaSeconds,
    pollAfterMs: pollAfterMs(etaSeconds),
    latestLog: event ? logEntry(event) : null,
    ...(timedOut && { timedOut }),
    ...(isTerminal && (await exportedFilm(id))),
    play: await jobPlay(job, { includePending: true }),
    ...(isTerminal && { summary: await terminalSummary(job) }),
    ...(await jobFailureView(job)),
  }
}

/**
 * What the running task has recorded goes first. Failing that, the whole estimate is cut by the
 * share already done: 200 seconds at 25 percent leave 150. Confidence falls back to that of the
 * least certain phase.
 */
async function timeLeft(job: JobRecord, percent: number): Promise<{ seconds: number; confidence: number }> {
  // Turns NaN and infinity into undefined, so that the fallbacks below take over.
  const finite = (value?: number) => (Number.isFinite(value) ? value : undefined)
  const { phases, estimatedSeconds } = job.estimate ?? (await jobEstimate(job))
  const least = Math.min(...Object.values(phases).map(({ confidence }) => confidence))
  return {
    seconds: finite(job.progressEstimate?.etaSeconds) ?? (estimatedSeconds * (100 - percent)) / 100,
    confidence: finite(job.progressEstimate?.confidence) ?? least,
  }
}

function logEntry({ cursor, at, type, message }: TaskEvent) {
  // The wording for a known trouble of the environment goes first, then the event's own message,
  // then its type when the message is empty.
  return { cursor, at, type, message: environmentFailure({ message })?.userMessage ?? (message || type) }
}

async function exportedFilm(id: string) {
  // lstat does not follow links, so a link named preview.mp4 is not reported as a film. A missing
  // file gives an empty object.
  const found = await lstat(join(jobPath(id), "preview.mp4")).catch(() => null)
  const mp4Path = `jobs/${id}/preview.mp4`
  return found?.isFile() ? { mp4Path, artifacts: { "preview.mp4": mp4Path } } : {}
}

/** Every view has the findings of the check beside it, so that they are left out here. */
export async function terminalSummary(job: JobRecord) {
  if (!TERMINAL.has(job.status)) return undefined
  // A summary on record is used as it stands; the project is read only when there is none.
  const { runtimeErrors, runtimeChecked, ...summary } = job.summary ?? (await summaryOfProject(job))
  return summary
}

async function summaryOfProject(job: JobRecord): Promise<Partial<CompilationSummary>> {
  const jobDir = jobPath(job.id)
  // A missing project.json leaves project undefined, and the summary then holds just the recorded
  // duration or null. Other failures, such as broken JSON, go on to the caller.
  const project = await readJson<VideoProject>(join(jobDir, "project.json")).catch(error => {
    if (codeOf(error) !== "ENOENT") throw error
  })
  if (!project) return { totalSeconds: job.duration ?? null }
  // Whether the work has a verification decides which of the two reports the speech figures are
  // taken from.
  const tts = (job.verification ? job.compilationReport : job.report)?.tts
  return compilationSummary(project, { jobDir, tts, settings: job.settings })
}

/**
 * Works from whatever is there: a storyboard or source text that is missing or cannot be read
 * counts as empty.
 */
export async function jobEstimate({ id, settings }: JobRecord, mode: ProductionMode = {}) {
  const [board, source] = await Promise.all([
    readJson(join(jobPath(id), "storyboard.json")).catch(() => null),
    readFile(join(jobPath(id), "source.txt"), "utf8").catch(() => ""),
  ])
  const scenes: Fields[] = Array.isArray(board?.scenes) ? board.scenes : []
  const narration = scenes.map(scene => scene?.narration ?? "").join("")
  // Counts sentences by their closing marks: "你好。走吧！" gives two, and a last piece without a mark
  // counts as well. A Western full stop does not divide.
  const sentences = narration.match(/[^。！？!?；;]+[。！？!?；;]?/g) ?? []
  // The fallbacks use ||, because a count of 0 has to give way too: 2000 characters, 4 scenes and
  // 8 sentences are then assumed. With ttsHits at 0, the estimate supposes that no speech can be
  // reused.
  const workload = estimateWorkload(settings, {
    inputChars: source.length || narration.length || 2000,
    scenes: scenes.length || 4,
    ttsMisses: sentences.length || 8,
    ttsHits: 0,
  })
  return productionEstimateForMode(await estimateProduction(workload), mode)
}
