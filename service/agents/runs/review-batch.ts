// Open notes go to the user's agent: as a text to copy, or by starting the agent's tool in the user's own project. Neither
// settles a note: only the agent's answer does.
import { symlink } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { type ErrorKey, failure, refusal } from "../../../contracts/failure.ts"
import { isForAgents } from "../../../contracts/notes/note-origin.ts"
import {
  AGENT_TOOLS,
  type AgentTool,
  type BatchRequest,
  type BatchResult,
  type ReviewNote,
} from "../../../contracts/notes/review-note.ts"
import { isRecord } from "../../../contracts/values.ts"
import { AGENT_NAMES } from "../../../contracts/work/agent-run.ts"
import { can } from "../../base/channel.ts"
import { messageOf, run } from "../../base/common.ts"
import { safeId } from "../../base/disk/ids.ts"
import type { RunOptions, RunResult } from "../../base/processes/run-program.ts"
import { queueReviewBatch } from "../../notes/agent-notes.ts"
import { failBatch, readBatchRun, recordBatchEnd, recordBatchStart } from "../../notes/batch-run.ts"
import { projectRoot, readWork } from "../../notes/mirror/destination.ts"
import { fileIds, internalId, noteIdsOf, readState } from "../../notes/mirror/state.ts"
import { readStoredReview } from "../../notes/review-notes.ts"
import { readOpenReview } from "../../notes/video-review.ts"
import { exitError } from "../../providers/llm/cli/cli-error.ts"
import { agentCommands, commandAvailable } from "../../providers/llm/cli/cli-inspect.ts"
import { inOwnFolder } from "../../providers/llm/cli/gemini-folder.ts"
import { getJob, jobPath } from "../../workspace/jobs/job-store.ts"
import { type AgentRequest, agentInvocation, batchActive, legacyActive } from "./agent-invocation.ts"
import { batchReviewText, invalidBatch } from "./batch-text.ts"

export { batchReviewText } from "./batch-text.ts"

/**
 * Twenty minutes, or 1,200,000 ms, for one call of the tool.
 */
const AGENT_TIMEOUT_MS = 20 * 60_000

interface RunnerOptions {
  onOutput?: RunOptions["onOutput"]
  /** In place of the process runner; then the tool need not be installed. */
  runner?: typeof run
}

interface BatchOptions extends RunnerOptions {
  /** The ids are those of the workbench, not those of the open notes file. */
  internalIds?: boolean
  /** Answer once the tool has been started. */
  background?: boolean
  /**
   * Left out, the channel's own "agentCli" ability decides.
   */
  canRunAgent?: () => boolean
}

/**
 * Without a tool to send to, this builds the text and perhaps queues the notes. With one it claims
 * the work, finds the folder, queues the notes, records the start, runs the tool and records the
 * end. A tool that fails has its batch marked as failed, with the ids that were handed over.
 */
export async function reviewBatch(
  jobId: string,
  given: unknown = {},
  options: BatchOptions = {},
): Promise<BatchResult> {
  safeId(jobId)
  const request = checkRequest(given)
  const { send: provider } = request
  if (!provider) return (await handOver(jobId, request, options)).result

  // Stays outside the try: a refused claim must not reach the finally below, which would drop the
  // claim of the batch already running.
  claim(jobId, options)
  let running: Promise<void> | undefined
  try {
    // Comes before the notes are queued, so that a folder that can't be found leaves them as they
    // were.
    const cwd = await workingFolder(jobId)
    const { result, reviewPath } = await handOver(jobId, request, options)
    const { ids, text } = result
    const fail = async (error: unknown): Promise<never> => {
      // The tool's failure is the one to tell of.
      await failBatch(jobId, { provider, message: messageOf(error) }, ids).catch(console.error)
      throw error
    }
    await recordBatchStart(jobId, provider, ids).catch(fail)
    // The two handlers stand side by side on purpose: fail hears of the tool's failure but not of
    // one in recordBatchEnd. Chained with catch, a tool that ended well could have its batch
    // marked as failed.
    const ended = runReviewAgent(provider, { cwd, text, reviewPath }, options).then(
      () => recordBatchEnd(jobId, provider),
      fail,
    )
    // Nobody waits any more: how it ended stands in the record.
    if (options.background) running = ended.catch(() => {})
    else await ended
    return { ...result, provider }
  } finally {
    // In the background the claim outlives this call and goes when the tool has ended. That
    // promise has its errors swallowed already, so the deletion runs after a failure too.
    if (running) running.then(() => batchActive.delete(jobId))
    else batchActive.delete(jobId)
  }
}

const batchChanged = (key: ErrorKey) => refusal(key, { code: "REVIEW_BATCH_CHANGED", status: 409 })

function checkRequest(given: unknown): BatchRequest {
  if (!isRecord(given)) throw invalidBatch("REVIEW_BATCH_NOT_RECORD")
  const { ids, note = "", queue = false, send } = given
  const isId = (id: unknown) => typeof id === "string" && id.trim()
  // Left out, ids means every open note meant for agents; an empty list is refused. Repeats show
  // by size: ["a", "a"] has length 2 but a set of 1.
  const areIds = Array.isArray(ids) && ids.length > 0 && ids.every(isId) && new Set(ids).size === ids.length
  if (typeof note !== "string" || typeof queue !== "boolean" || (ids !== undefined && !areIds)) {
    throw invalidBatch("REVIEW_BATCH_INVALID")
  }
  if (send !== undefined && !AGENT_TOOLS.some(tool => tool === send)) {
    throw invalidBatch("REVIEW_BATCH_AGENT_UNKNOWN")
  }
  // The request goes back as it was given, without the defaults used above, so handOver sets its
  // own for the note.
  return given
}

/**
 * Nothing is awaited between the look and the add, so two calls in one process can't both claim a
 * work.
 */
function claim(jobId: string, { canRunAgent = () => can("agentCli") }: BatchOptions): void {
  if (!canRunAgent()) throw refusal("AGENT_COPY_ONLY", { code: "CHANNEL_UNSUPPORTED", status: 403 })
  if (batchActive.has(jobId) || legacyActive.has(jobId)) {
    throw failure("AGENT_RUNNING", { status: 409 })
  }
  batchActive.add(jobId)
}

/** Builds the text and, when asked to, queues the very notes that it tells of. */
async function handOver(jobId: string, request: BatchRequest, { internalIds, runner }: BatchOptions) {
  const { note = "", send, queue, expectedText } = request
  await getJob(jobId)
  // What a send left behind whose process has died can be handed over again.
  await readBatchRun(jobId)
  const read = await readStoredReview(jobId)
  const open = await readOpenReview(jobId)
  const state = (await readState(jobId)) ?? {}
  const known = noteIdsOf(read, state, { stored: true })
  const reviewPath = state.location?.path

  // The caller's ids are turned into the store's, unless they are that already.
  const wanted = request.ids?.map(id => (internalIds ? id : internalId(known, id)))
  // Two different names can mean one note: "a" and "n2" both become n2, which the check on the raw
  // request could not see.
  if (wanted && new Set(wanted).size < wanted.length) throw invalidBatch("REVIEW_BATCH_NOTE_REPEATED")
  const isSelected = (note: ReviewNote) => (wanted ? wanted.includes(note.id) : isForAgents(note))
  const selected = read.notes.filter(note => note.status === "open" && isSelected(note))
  // Fewer notes than were asked for means that some are gone or no longer open. The whole batch is
  // refused instead of sending a part.
  if (wanted && selected.length < wanted.length) throw batchChanged("REVIEW_BATCH_CHANGED")
  const ids = selected.map(({ id }) => id)
  const names = fileIds(known)
  const text = batchReviewText(open, { ids: ids.map(id => names.get(id) ?? id), note, jobId, reviewPath })
  // Compared before anything is queued: a user who copied an older text gets a refusal, and the
  // notes stay open.
  if (expectedText !== undefined && expectedText !== text) throw batchChanged("REVIEW_BATCH_TEXT_CHANGED")
  // Also ahead of the queueing, so a missing tool leaves no note waiting for it.
  if (send && !runner && !(await commandAvailable(send))) {
    const details = { code: "CLI_NOT_INSTALLED", provider: `${send}-cli` }
    throw refusal("AGENT_NOT_INSTALLED", { ...details, params: { agent: send } })
  }
  // For a plain copy the notes are returned as they were read and keep their status.
  const review = send || queue ? await queueReviewBatch(jobId, ids, note, selected) : read
  return { result: { text, ids, review }, reviewPath }
}

/**
 * The project's own root comes first; without one, the root of the place where the notes are kept.
 */
async function workingFolder(jobId: string): Promise<string> {
  const { job, project, destination } = await readWork(jobPath(jobId))
  return projectRoot(job ?? {}, project) ?? destination.root
}

export async function runReviewAgent(
  provider: AgentTool,
  { cwd, text, reviewPath }: { cwd: string; text: string; reviewPath?: string },
  options: RunnerOptions = {},
): Promise<RunResult> {
  // The tool can already reach its own folder, so the folder of the notes file is added only when
  // it is a different one.
  const notesDir = reviewPath && resolve(dirname(reviewPath)) !== resolve(cwd) ? [dirname(reviewPath)] : []
  if (provider !== "gemini") return start(provider, { workspace: cwd, prompt: text, extraDirs: notesDir }, options)
  // Gemini starts in a separate empty folder, so the prompt must say where the project is and that
  // nothing belongs here.
  const prompt = `${text}\n原工程在 ${cwd}；当前文件夹是空的，不要在这里写文件。`
  return inOwnFolder(async workspace => {
    // The index keeps the link names apart: the project would become folder-1 and the notes folder
    // folder-2.
    const extraDirs = await Promise.all([cwd, ...notesDir].map((dir, index) => withoutComma(dir, workspace, index)))
    return start(provider, { workspace, prompt, extraDirs }, options)
  })
}

/** Gemini CLI takes a comma for the end of a folder's name. */
async function withoutComma(dir: string, workspace: string, index: number): Promise<string> {
  if (!dir.includes(",")) return dir
  const link = join(workspace, `folder-${index + 1}`)
  // The type matters on Windows alone, where a junction needs no special rights; other systems
  // ignore it.
  await symlink(dir, link, "junction")
  return link
}

async function start(provider: AgentTool, request: AgentRequest, { runner = run, onOutput }: RunnerOptions) {
  const name = `${provider}-cli` as const
  const { command, args, input, env } = await agentInvocation(name, request)
  const running = runner(command, args, { cwd: request.workspace, input, env, timeout: AGENT_TIMEOUT_MS, onOutput })
  // A failed call is told under the agent's display name and with its login command.
  return running.catch(error => {
    throw exitError(AGENT_NAMES[name], agentCommands[name].loginCommand, error)
  })
}
