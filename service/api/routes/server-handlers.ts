// The routes that do more than pass a request on: what comes as a file, becomes a work, or is put together for a page.

import { extname } from "node:path"
import { type ErrorKey, failure, refusal } from "../../../contracts/failure.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { agentRuns } from "../../agents/runs/agent-runs.ts"
import { assetFile, importLibraryAsset } from "../../assets/library/asset-library.ts"
import { decodeUploadName, messageOf, parseJson, run } from "../../base/common.ts"
import { appDir, dataDir, inboxDir, workspaceDir } from "../../base/disk/paths.ts"
import { type RouteResult, refused } from "../../base/messages/route-results.ts"
import { isBusy } from "../../base/processes/processing-lock.ts"
import { supportedExtensions } from "../../documents/document-text.ts"
import { briefsState } from "../../production/works/briefs.ts"
import { createJob } from "../../production/works/create-job.ts"
import { storyboardImportError } from "../../production/works/storyboard-import.ts"
import { detectAgentConfigKeys } from "../../providers/llm/cli/agent-config.ts"
import { sampleSourceView } from "../../samples/source-view.ts"
import { sampleLocaleState } from "../../scenes/catalog/sample-locale.ts"
import { jobService, type QueueOptions } from "../../tasks/job-service.ts"
import { failJob, listJobs } from "../../workspace/jobs/job-store.ts"
import { getSettings } from "../../workspace/settings/settings-store.ts"
import { type DescriptionIntake, describeConfig } from "./description-intake.ts"
import { recordDescriptionPlayable } from "./description-playback.ts"
import { openVideoFile } from "./outside-routes.ts"
import { waitingTasks } from "./queue-in-turn.ts"
import type { RouteHandlers, RouteInput, Upload } from "./route-input.ts"
import {
  assertWorkbenchDocument,
  importWorkbenchStoryboard,
  isCompileOnly,
  isPlainFileName,
  listTtsEngines,
  orFail,
  parseWorkbenchBatchSettings,
  validateWorkbenchBatchFiles,
  validateWorkbenchBatchSettings,
  workbenchChannelState,
} from "./work-routes.ts"

/**
 * Both fields go unread to sampleLocaleState, which settles the language of the page.
 */
interface StateOptions {
  /** The preferred languages of the browser or the system. */
  languages?: readonly string[]
  fallback?: string
}

/** Everything that the pages keep on their screen, read anew for every page that asks. */
export async function workbenchState(options: StateOptions = {}) {
  // Needed before the rest, as both the locale and the channel state are worked out from it.
  const settings = await getSettings()
  const root = workspaceDir()
  // These four do not depend on one another and run side by side. If one fails, the whole state
  // fails; there is no partial answer.
  const [locale, jobs, briefs, agentConfig] = await Promise.all([
    sampleLocaleState(settings as Fields, options),
    listJobs(),
    briefsState(),
    detectAgentConfigKeys({ workspaceDir: root }),
  ])
  // Taken once and used for both queued and tasks, so the two lists agree on which works wait for
  // another session.
  const waiting = waitingTasks()
  return {
    ...workbenchChannelState(settings),
    ...locale,
    jobs,
    ...briefs,
    settings,
    busy: isBusy(),
    queued: [...jobService.queued, ...waiting.map(({ id }) => id)],
    tasks: [...jobService.tasks(), ...waiting],
    agentRuns: await agentRuns().list(),
    root,
    appRoot: appDir(),
    dataRoot: dataDir(),
    inbox: inboxDir(),
    agentConfig,
  }
}

/** The upload under its real name, without the folders it came from; nothing when the form had no file. */
export function named(file: Upload | undefined): Upload | undefined {
  if (!file) return undefined
  // Both kinds of slash are cut on every system, as the browser may run on another one:
  // C:\notes\plan.md becomes plan.md. A split always gives at least one part, so the last one
  // exists.
  const originalname = decodeUploadName(file.originalname).split(/[/\\]/).at(-1)!
  // Most systems allow a colon ("10:30.md"), and whoever stores a file names it anew.
  if (!isPlainFileName(originalname.replaceAll(":", "_"))) throw failure("FILENAME_INVALID", { status: 400 })
  // The name keeps its colons; the underscores served only the test.
  return { path: file.path, originalname }
}

/** Creating routes compile the picture and render no video unless they are told otherwise. */
export function creationOptions({ storyboardOnly, compileOnly = true }: Fields): QueueOptions {
  // Forms send text, so the word true counts like the value. compileOnly is on when the field is
  // absent, and its key is left out entirely when it is off.
  return {
    storyboardOnly: storyboardOnly === true || storyboardOnly === "true",
    ...(isCompileOnly(compileOnly) && { compileOnly: true }),
  }
}

/**
 * Every check stands before createJob, so a refused upload leaves no work behind.
 */
async function createDocumentWork({ body, file }: RouteInput): Promise<RouteResult> {
  const document = named(file)
  if (!document) throw refusal("DOCUMENT_REQUIRED")
  // Compared in lower case, so Notes.MD is treated as .md.
  if (!supportedExtensions.includes(extname(document.originalname).toLowerCase())) throw refusal("DOCUMENT_UNSUPPORTED")
  assertWorkbenchDocument(document.originalname)
  const settings = parseWorkbenchBatchSettings(body.settings)
  const job = await createJob(document.path, settings, document.originalname)
  return queueNew(job, creationOptions(body))
}

/**
 * For works made just now, which go to the queue directly and not through queueInTurn. orFail gets
 * the id, so that a failed enqueue can be tied to its work. The answer is the record as it was
 * passed in, not read again after queueing.
 */
export async function queueNew(job: JobRecord, options: QueueOptions): Promise<RouteResult> {
  await orFail(job.id, () => jobService.enqueue(job.id, options))
  return { status: 202, body: job }
}

/**
 * The defaults for submitBatchDocuments, which a caller can replace one by one. A step must be
 * left out and not set to undefined, because the spread would put the undefined in place of the
 * default.
 */
const batchSteps = {
  createJob: createJob as (file: string, settings: Fields, name: string) => Promise<JobRecord>,
  enqueue: jobService.enqueue as (id: string, options: QueueOptions) => unknown,
  getSettings: getSettings as () => Promise<Fields>,
  failJob: failJob as (id: string, message: string, cause?: unknown) => Promise<unknown>,
}

/** All works are there before the first is queued: a batch starts as a whole or not at all. */
export async function submitBatchDocuments(
  files: Upload[],
  settings: unknown,
  options: QueueOptions,
  steps: Partial<typeof batchSteps> = {},
): Promise<{ jobs: JobRecord[] }> {
  const { createJob, enqueue, getSettings, failJob } = { ...batchSteps, ...steps }
  validateWorkbenchBatchFiles(files)
  // Checked once and shared by all works, so the whole batch runs with the same settings even if
  // the stored ones change meanwhile.
  const shared = validateWorkbenchBatchSettings(parseWorkbenchBatchSettings(settings), await getSettings())
  const jobs: JobRecord[] = []
  // Counts only what enqueue has accepted, and so marks in jobs where the unqueued ones begin.
  let queued = 0
  try {
    // One after the other, so the works arise and are later queued in the order of the files.
    for (const { path, originalname } of files) jobs.push(await createJob(path, shared, originalname))
    for (const { id } of jobs) {
      await enqueue(id, options)
      queued++
    }
  } catch (error) {
    // Otherwise they would wait for ever in no queue.
    const message = messageOf(error)
    // With three works and a failure at the second enqueue, queued is 1: the second and third are
    // marked as failed and the first is left alone. If createJob fails at the third file, queued
    // is 0 and both existing works are marked. A failure while marking is swallowed, so the others
    // still get their turn and the first error is the one thrown.
    for (const { id } of jobs.slice(queued)) await failJob(id, message, error).catch(() => {})
    throw error
  }
  return { jobs }
}

/**
 * A form without files reaches the validation as an empty list and not as undefined.
 */
async function createBatch({ body, files = [] }: RouteInput): Promise<RouteResult> {
  const documents = files.map(({ path, originalname }) => ({ path, originalname: decodeUploadName(originalname) }))
  return { status: 202, body: await submitBatchDocuments(documents, body.settings, creationOptions(body)) }
}

/**
 * A failure at any step, queueing included, is answered with status 400 and a body from
 * storyboardImportError, so the page gets one shape of error for all of them.
 */
async function importStoryboard({ body }: RouteInput): Promise<RouteResult> {
  try {
    // A missing body fails in here with JSON_TEXT_REQUIRED, so the lines after it can rely on the
    // body being there.
    const storyboard = parseStoryboard(body?.storyboard)
    const { sourceText, settings } = body
    const job = await importWorkbenchStoryboard({ storyboard, sourceText, settings })
    // Only this one option is taken over. Stopping at the storyboard would make no sense for a
    // work that begins with one.
    const { compileOnly } = creationOptions(body)
    await queueNew(job, { fromStoryboard: true, ...(compileOnly && { compileOnly }) })
    return { status: 202, body: { ok: true, jobId: job.id, job } }
  } catch (error) {
    return { status: 400, body: storyboardImportError(error) }
  }
}

function parseStoryboard(text: unknown): unknown {
  const path = "storyboard"
  if (typeof text !== "string") throw failure("JSON_TEXT_REQUIRED", { path, status: 400 })
  try {
    return parseJson(text)
  } catch {
    // The parser's own error is replaced by one that names the field.
    throw failure("JSON_INVALID", { path, status: 400 })
  }
}

async function openVideo({ file }: RouteInput): Promise<RouteResult> {
  const video = named(file)
  if (!video) return refused("VIDEO_REQUIRED")
  return openVideoFile({ filePath: video.path, originalName: video.originalname, uploaded: true })
}

/**
 * Three routes share this. They differ in the error for a missing file and in the options, such as
 * a folder or an expected video. The name from the form comes last and wins over one in the
 * options.
 */
async function importAsset({ body, file }: RouteInput, missing: ErrorKey, options: Fields = {}): Promise<RouteResult> {
  const upload = named(file)
  if (!upload) return refused(missing)
  // Parsed before the import, so unreadable metadata stops the request while the library is still
  // untouched.
  const metadata = parseMetadata(body.metadata)
  const asset = await importLibraryAsset(upload.path, metadata, { ...options, name: upload.originalname })
  return { status: 201, body: asset }
}

function parseMetadata(value: unknown): Fields {
  try {
    // An empty field or none at all counts as an empty record. Text such as 3 is valid JSON but no
    // record, and falls through to the refusal at the end.
    const metadata = typeof value === "string" ? JSON.parse(value || "{}") : (value ?? {})
    if (isRecord(metadata)) return metadata
  } catch {
    // Refused below like every other text that is no record.
  }
  throw refusal("ASSET_SOURCE_INVALID")
}

/**
 * Lets a caller set the system and the command runner; by default they are those of the running
 * process.
 */
interface RevealSteps {
  platform?: NodeJS.Platform
  execute?: typeof run
}

/** Shows a file selected in the file manager. */
const showInFinder = (file: string, execute: typeof run) =>
  execute("open", ["-R", file]).catch(cause => {
    // Whatever went wrong with the command, the page gets one error with status 500, and the cause
    // stays attached.
    throw refusal("OPEN_FAILED", { status: 500, cause })
  })

/** The file is found and checked on every system, so that a wrong id is told as such. */
async function revealAsset(
  id: string,
  { platform = process.platform, execute = run }: RevealSteps = {},
): Promise<RouteResult> {
  const file = await assetFile(id)
  // The command used below, open with -R, belongs to macOS.
  if (platform !== "darwin") return refused("ASSET_REVEAL_UNAVAILABLE", { status: 503 })
  await showInFinder(file, execute)
  return { status: 200, body: { ok: true } }
}

async function revealSampleSource(
  no: string,
  { platform = process.platform, execute = run }: RevealSteps = {},
): Promise<RouteResult> {
  const isMac = platform === "darwin"
  // Asked for on every system, so that an unknown sample fails as such before the platform is
  // refused. Materializing is requested only on macOS, where the path is then shown.
  const view = await sampleSourceView(no, { materialize: isMac })
  if (!isMac) return refused("REVEAL_UNAVAILABLE", { status: 503, code: "REVEAL_UNAVAILABLE" })
  await showInFinder(view.path, execute)
  return { status: 200, body: { ok: true, ...view } }
}

async function listVoices({ query }: RouteInput): Promise<RouteResult> {
  const engines = await listTtsEngines()
  // Without an engine the voices of all engines come in one flat list. With one, only its own are
  // given, and an unknown id is refused instead of answered with an empty list.
  if (!query.engine) return { status: 200, body: engines.flatMap(({ voices }) => voices) }
  const engine = engines.find(({ id }) => id === query.engine)
  return engine ? { status: 200, body: engine.voices } : refused("TTS_ENGINE_UNKNOWN")
}

/** Puts the four routes of the one-line description into a table of handlers. */
export function registerDescriptionRoutes(handlers: RouteHandlers, intake: DescriptionIntake): void {
  handlers["GET /api/describe"] = async () => ({ status: 200, body: await describeConfig() })
  // This handler is not async, so a file name that named refuses throws at the call itself and not
  // as a rejected promise.
  handlers["POST /api/describe"] = ({ body, file }) => intake.submit(body, named(file))
  handlers["POST /api/describe/:id/repair"] = ({ params, body }) => intake.repair(params.id, body)
  handlers["POST /api/describe/:id/playable"] = ({ params, body }) => recordDescriptionPlayable(params.id, body)
}

/**
 * The handlers that take files or build their own answers. The frame rate for a video falls back
 * to 30 when the field is absent, zero or no number: 25 as text gives 25, abc gives 30.
 */
export const serverHandlers: RouteHandlers = {
  "POST /api/jobs": createDocumentWork,
  "POST /api/jobs/batch": createBatch,
  "POST /api/storyboards/import": importStoryboard,
  "POST /api/videos/open": openVideo,
  "POST /api/assets": input => importAsset(input, "ASSET_IMAGE_REQUIRED"),
  "POST /api/assets/library": input => importAsset(input, "ASSET_FILE_REQUIRED", { folder: input.body.folder ?? "" }),
  "POST /api/assets/video": input =>
    importAsset(input, "ASSET_VIDEO_REQUIRED", { expect: "video", fps: Number(input.body.fps) || 30 }),
  "POST /api/assets/:id/reveal": ({ params }) => revealAsset(params.id),
  "POST /api/samples/:no/source/reveal": ({ params }) => revealSampleSource(params.no),
  "GET /api/voices": listVoices,
}
