// The ways in which an agent brings a new work into being.
import { readFile } from "node:fs/promises"
import { failure } from "../../../contracts/failure.ts"
import type { Fields } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { messageOf } from "../../base/common.ts"
import { createVideoFileJob } from "../../opening/video-file-job.ts"
import { inspectVideoFile } from "../../outside/video-file.ts"
import { describeBoundary } from "../../privacy/boundary.ts"
import { createJob, createTextJob } from "../../production/works/create-job.ts"
import { checkSettingsPaths, createImportedStoryboardJob } from "../../production/works/storyboard-import.ts"
import type { SceneCodeImport } from "../../scenes/compile/code-import.ts"
import type { QueueOptions } from "../../tasks/job-service.ts"
import type { JobSource } from "../../workspace/jobs/job-source.ts"
import { failJob, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { getSettings, validateSettings } from "../../workspace/settings/settings-store.ts"
import { resolveTemplateSettings } from "../../workspace/settings/topic-templates.ts"
import type { McpContext } from "../mcp/mcp-tool.ts"
import { rememberFolder } from "./folder-merge.ts"
import { jobPlay } from "./job-play.ts"
import { waitView } from "./job-views.ts"
import { promise, queueAgain, type Submitted, submissionView, submitWork, withWarnings } from "./submission.ts"
import { workspaceFile } from "./work-intake.ts"

type Request = { requestId?: string; settings: Fields; compileOnly: boolean }

type BoardWithCode = {
  storyboard: unknown
  settings: Fields
  sourceText?: string
  files: SceneCodeImport
  source?: JobSource
  narrationSeed?: Fields
}

/** A work that stays half made is marked failed: nobody would ever produce it. */
async function orFail(jobId: string, action: () => unknown): Promise<void> {
  try {
    await action()
  } catch (error) {
    // An error while marking the job is swallowed, so that the caller still gets the first one,
    // which tells why the step failed.
    await failJob(jobId, messageOf(error), error).catch(() => {})
    throw error
  }
}

/** The whole creating step: a request goes on record only for a work that has its scenes. */
export async function createWithCode({ files, source, ...board }: BoardWithCode): Promise<string> {
  // The job has to exist first, because its id names the folder that the code is copied into.
  // `files` stays out of the spread and hands over only its warnings and a lookup by module, so
  // the import can ask for a module's source before any code lies in that folder.
  const { id } = await createImportedStoryboardJob({
    ...board,
    codeWarnings: files.warnings,
    sourceOf: module => files.sources.get(module),
  })
  // From here on a job exists, so a failing copy or patch has to mark it failed; an error of the
  // import above just goes to the caller. The patch comes last, so the job names its source only
  // once the code has been copied.
  await orFail(id, async () => {
    await files.copyTo(jobPath(id))
    if (source) await patchJob(id, source)
  })
  return id
}

/**
 * Creates the work in the callback of submitWork, lets `start` queue it if it is new, and joins
 * two groups of warnings in the answer: those kept on the job and the seedWarnings of this call.
 * As the first group is read from the job, a reused work shows it too.
 */
export async function createStoryboard(
  context: McpContext,
  { requestId, compileOnly, seedWarnings = [], ...board }: Request & BoardWithCode & { seedWarnings?: unknown[] },
): Promise<Submitted> {
  const { storyboard, settings, sourceText, files, source } = board
  // The code is represented by its fingerprint, not by the `files` object, which carries
  // functions.
  const content = { storyboard, settings, sourceText, compileOnly, code: files.fingerprint, source }
  const submitted = await submitWork(context, requestId, { kind: "make-storyboard", ...content }, async () => {
    const id = await createWithCode(board)
    // This belongs to creating: it needs the new id, and an error here makes the callback fail as
    // well.
    if (source) await rememberFolder(id, source.sourceSnapshot.files, storyboard)
    return id
  })
  const view = await start(context, submitted, { fromStoryboard: true, ...(compileOnly && { compileOnly }) })
  return withWarnings({ ...view, warnings: submitted.job.importWarnings ?? [] }, seedWarnings)
}

export async function createDocument(
  context: McpContext,
  { requestId, filePath, text, settings, compileOnly }: Request & { filePath?: string; text?: string },
): Promise<Submitted> {
  const file = filePath === undefined ? undefined : await workspaceFile(filePath)
  // The bytes go into the content beside the path, so a file edited in place gives a different
  // content although filePath is the same.
  const fileContent = file && (await readFile(file, "base64"))
  const content = { kind: "make-document", filePath, text, settings, compileOnly, fileContent }
  const submitted = await submitWork(context, requestId, content, async () => {
    // Exactly one of the two must be given. With neither, the comparison is true === true, with
    // both it is false === false, and each is refused. An empty text counts as given, since only
    // undefined is tested.
    if ((file === undefined) === (text === undefined)) {
      throw failure("DOCUMENT_INPUT_REQUIRED", { status: 400 })
    }
    // The content above holds the settings as the caller gave them; the resolved ones are used
    // only to create the job, so a change of the saved settings doesn't alter the content.
    const resolved = await newWorkSettings(settings)
    return file ? createJob(file, resolved) : createTextJob({ text: text! }, resolved)
  })
  return start(context, submitted, { ...(compileOnly && { compileOnly }) })
}

/** As a new work would have them: through its topic template, over the saved ones. */
export async function newWorkSettings(settings: Fields) {
  // Validation sees the combined settings rather than the separate parts, and the paths are
  // checked on the validated result. Both can throw, which in createDocument happens before a job
  // is made.
  const resolved = validateSettings((await resolveTemplateSettings(await getSettings(), settings)).settings)
  await checkSettingsPaths(resolved)
  return resolved
}

/**
 * Turns a submitted work into the answer. Only a new job is passed on with its queue options, and
 * it is marked failed if that throws; a reused one just gets its view. versionSource stands before
 * the spread, so an option of that name would replace it.
 */
async function start(
  context: McpContext,
  { job, created }: { job: JobRecord; created: boolean },
  options: QueueOptions,
): Promise<Submitted> {
  const { compileOnly = false } = options
  if (created) await orFail(job.id, () => promise(context, job.id, { versionSource: "agent", ...options }))
  return {
    ...(await submissionView(job, created, { compileOnly })),
    compileOnly,
    ...(compileOnly && { play: await jobPlay(job, { includePending: true }) }),
    boundary: describeBoundary({ ...job.settings, fromStoryboard: Boolean(job.sourceVerification) }).summary,
  }
}

/**
 * Here compileOnly is true unless the caller says otherwise, the reverse of the default in
 * `start`. Only a new job with compileOnly false is queued after the import; a reused one comes
 * back as it stands.
 */
export async function createExternal(
  context: McpContext,
  external: Fields,
  settings: Fields,
  requestId?: string,
  compileOnly = true,
): Promise<Submitted> {
  const content = { kind: "external-remotion", external, settings, compileOnly }
  // `settings` follows the spread, so it wins over a field of that name inside `external`.
  const { job, created } = await submitWork(context, requestId, content, () =>
    context.externalRemotion.importExternalRemotion({ ...external, settings }),
  )
  const isExport = created && !compileOnly
  const current = isExport ? await queueAgain(context, job.id, { fromStoryboard: true, compileOnly: false }) : job
  const opened = { warnings: job.importWarnings ?? [], external: job.externalSource }
  return { ...(await waitView(current)), reused: !created, compileOnly, ...opened }
}

export async function openVideoFile(
  context: McpContext,
  { requestId, videoFilePath, settings, compileOnly }: Request & { videoFilePath: string },
): Promise<Submitted> {
  // Inspecting comes first because its path and hash are part of the content; if it throws,
  // nothing has been submitted yet.
  const { path, hash } = await inspectVideoFile(videoFilePath)
  const content = { kind: "open-video", path, hash, settings, compileOnly }
  const { job, created } = await submitWork(context, requestId, content, () => createVideoFileJob(path, { settings }))
  // The video's job is already made by now, so with compileOnly, or for a reused job, there is
  // nothing to queue and the submitted job itself is shown.
  const current = created && !compileOnly ? await queueAgain(context, job.id, { fromStoryboard: true }) : job
  return { ...(await waitView(current)), reused: !created, compileOnly, sourceVideo: job.sourceVideo }
}
