// Checks or saves a storyboard, and records what an agent says about notes. Nothing is compiled here.
import * as z from "zod"
import { codeOf, failure, refusal } from "../../../contracts/failure.ts"
import { type Fields, fieldsOf, isRecord } from "../../../contracts/values.ts"
import { messageOf } from "../../base/common.ts"
import { workspaceTree } from "../../base/disk/mcp-paths.ts"
import { stageText } from "../../base/messages/ui-text-codes.ts"
import { codeDirNarrationSeed } from "../../narration/seeds/code-dir-seed.ts"
import { installedVoice } from "../../narration/seeds/installed-voice.ts"
import { recordHandoff } from "../../notes/focus.ts"
import { prepareBoardWithSettings } from "../../production/works/storyboard-import.ts"
import { validateStoryboardDetailed } from "../../scenes/board/storyboard-check.ts"
import { boardParamSpecs } from "../../scenes/code/template-meta.ts"
import { captureJobSource } from "../../workspace/jobs/job-source.ts"
import { jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { snapshotProject } from "../../workspace/versions/project-versions.ts"
import { actionableBody } from "../mcp/actionable-errors.ts"
import { type McpContext, type McpTool, tool } from "../mcp/mcp-tool.ts"
import { checkFocus, checkNotes, savedScenes } from "./check-handoff.ts"
import { changeJob, keepSavedState, updateJob } from "./existing-works.ts"
import { mergeFolder, rememberFolder } from "./folder-merge.ts"
import { checkedJob } from "./job-views.ts"
import { createExternal, createWithCode, newWorkSettings } from "./new-works.ts"
import { submitWork } from "./submission.ts"
import * as field from "./tool-fields.ts"
import { anyGiven } from "./tool-fields.ts"
import { unknownSettings } from "./unknown-settings.ts"
import { codeFolder, savedStoryboard, sceneFiles } from "./work-intake.ts"

const description = `Checks or saves without compiling; make_video does both in one call.
- {storyboard, codeDir, dryRun:true}: checks the storyboard and its scene code, and writes nothing. Mend errors; warnings \
stop nothing.
- {jobId, storyboard or settings or codeDir}: saves into a work. {storyboard, codeDir}: a new work. Neither is queued \
until make_video({jobId}).
- {jobId, notes:[{id, status:"working"}]}: tells the user that you are at these notes. {jobId, focus}: moves their player.`

/**
 * Each field is optional here and unknown ones are refused. Which of them go together is decided
 * in importStoryboard and importExternal.
 */
const schema = z
  .strictObject({
    storyboard: field.storyboard,
    sourceText: field.sourceText,
    settings: field.settings,
    codeDir: z.string().describe("The workspace folder with the modules. Its storyboard.json is not read here."),
    jobId: field.jobId,
    dryRun: z.boolean(),
    requestId: field.requestId,
    notes: field.notes,
    focus: field.focus,
    external: field.external,
  })
  .partial()

type Arguments = z.output<typeof schema>

export function importStoryboardTool(context: McpContext): McpTool {
  return tool({ description, schema, readOnly: false, run: args => importStoryboard(context, args) })
}

const compileNext = (jobId: string) => [{ tool: "make_video", arguments: { jobId, compileOnly: true } }]

/** The folder's modules alone: its storyboard and settings are not read here. */
async function sourceOf(codeDir?: string) {
  // Without a folder both parts are undefined: later spreads of `source` add nothing, and saveInto
  // skips the merge.
  if (codeDir === undefined) return {}
  // `source` is patched into the job record, so the text of the modules is held out of it. The
  // merge needs them and gets them in `folder`.
  const { modules, ...source } = await captureJobSource({ codeDir })
  return { source, folder: { ...source, modules } }
}

/**
 * Keeps the digests of what a new work took from its folder. Had source.txt or settings.json been
 * noted as well, a later mergeFolder would take them for unchanged and pass over them.
 * rememberFolder drops storyboard.json again unless it matches the storyboard that was passed.
 */
const codeOnly = (files: Record<string, string>) =>
  Object.fromEntries(Object.entries(files).filter(([name]) => name.endsWith(".tsx") || name === "storyboard.json"))

function noStoryboard(): never {
  throw refusal("STORYBOARD_ARGUMENT_REQUIRED", { code: "STORYBOARD_REQUIRED", path: "storyboard" })
}

/**
 * The order of the branches decides what a call means: external first, then a dry run, a new work,
 * a save, and last a bare handoff. Notes and focus are about an existing work, so they are refused
 * without a jobId or in a dry run before anything else happens.
 */
async function importStoryboard(context: McpContext, args: Arguments) {
  const { external, storyboard, settings, codeDir, sourceText, jobId, dryRun, notes, focus } = args
  if (external) return importExternal(context, args, external)
  const isHandoff = anyGiven(notes, focus)
  if (isHandoff && (jobId === undefined || dryRun)) {
    throw refusal("HANDOFF_WORK_REQUIRED", { code: "HANDOFF_INPUT", path: notes ? "notes" : "focus" })
  }
  if (dryRun) return actionableBody(await check(args).catch(refusedCheck))
  if (jobId === undefined) return importNew(context, args)
  await checkedJob(jobId)
  if (isHandoff) {
    await checkNotes(jobId, notes)
    // A focus has to fit the scenes as they will be after this call, so a storyboard that comes
    // with it goes before the saved one.
    checkFocus({ notes, focus }, storyboard ? [storyboard] : await savedScenes(jobId))
  }
  // A jobId alone also ends up here, and is saved with the storyboard that the work already has.
  // Notes or focus with nothing to save go on to the line below.
  if (!isHandoff || anyGiven(storyboard, settings, codeDir, sourceText)) return saveInto(context, args, jobId)
  // The snapshot is awaited while the argument is built, so it is taken before the handoff is
  // recorded.
  return { jobId, ...(await recordHandoff(jobId, { notes, focus, beforeRef: await snapshotProject(jobId) })) }
}

async function importExternal(context: McpContext, args: Arguments, external: Fields) {
  const { storyboard, sourceText, codeDir, jobId, notes, focus, settings = {} } = args
  // An external project brings its own content. Beside it only settings, requestId and dryRun are
  // accepted.
  if (anyGiven(storyboard, sourceText, codeDir, jobId, notes, focus)) {
    throw failure("EXTERNAL_INPUT", { path: "external", status: 400 })
  }
  if (args.dryRun) return context.externalRemotion.inspectExternalRemotion(external)
  const view = await createExternal(context, external, settings, args.requestId)
  const handoff = { focus: { atSeconds: 0 }, afterCompile: true, openPreview: true }
  return { ...view, ...(await recordHandoff(view.jobId, handoff)) }
}

async function check({ storyboard, sourceText = "", settings = {}, codeDir, jobId }: Arguments) {
  // A work's saved storyboard is checked when none is given. With neither a storyboard nor a
  // jobId, noStoryboard throws.
  const given =
    storyboard ?? (jobId === undefined ? noStoryboard() : await savedStoryboard((await checkedJob(jobId)).id))
  const resolved = await newWorkSettings(settings)
  const { board, settings: derivedSettings, notes } = prepareBoardWithSettings(given, sourceText, resolved)
  const { warnings, sources } = await sceneFiles(board, codeDir, jobId)
  const paramSpecs = await boardParamSpecs(board, module => sources.get(module))
  // Settings derived from the board come last and win over the resolved ones. The parameter specs
  // are read from the sources just gathered, so the board is checked against the code it comes
  // with.
  const validation = validateStoryboardDetailed(board, sourceText, { ...resolved, ...derivedSettings }, { paramSpecs })
  const all = [...validation.warnings, ...warnings, ...unknownSettings(settings)]
  return { ...validation, warnings: all, normalized: board, derivedSettings, notes }
}

/** Finding faults is what a check is for: it has not failed. */
function refusedCheck(error: unknown) {
  // An error that carries a list of errors is passed on with it. Another one becomes a list of
  // one, so the caller reads the same shape either way. Something thrown that is no record falls
  // back to empty fields.
  const { errors, warnings = [], path = "" } = isRecord(error) ? error : ({} as Fields)
  const code = codeOf(error) ?? "STORYBOARD_INVALID"
  const single = { sceneId: null, path, code, message: messageOf(error), hint: fieldsOf(error).hint }
  return { ok: false, errors: Array.isArray(errors) ? errors : [single], warnings, normalized: null }
}

async function saveInto(context: McpContext, args: Arguments, jobId: string) {
  const { storyboard, settings, codeDir, notes, focus } = args
  const { source, folder } = await sourceOf(codeDir)
  // The scene files are gathered for the board that the work will have, which is the saved one
  // when the call brings only code or settings.
  const board = storyboard ?? (await savedStoryboard(jobId))
  const files = await sceneFiles(board, codeDir, jobId)
  const job = await checkedJob(jobId)
  // Asked for only when settings are given and the work has no narration seed. What it finds is
  // laid over the given settings in updateJob.
  const voice = settings && !job.narrationSeed ? await installedVoice(board, settings) : undefined
  const warnings = [...(voice?.warnings ?? []), ...files.warnings]
  await workspaceTree(`jobs/${jobId}/scenes`)
  const isHandoff = anyGiven(notes, focus)
  // Has to be taken before changeJob, or it would already hold the edits that it is to be compared
  // with.
  const beforeRef = isHandoff ? await snapshotProject(jobId) : null
  const { status, kept } = await changeJob(context, jobId, async () => {
    // Must come before the writes below. mergeFolder reads the work's scenes and storyboard from
    // the disk, and for a work without a stored submission also the digests in the job's
    // sourceSnapshot, which patchJob replaces. The job is read anew, since `job` dates from before
    // the change began.
    const merge = folder && (await mergeFolder(await checkedJob(jobId), folder))
    await keepSavedState(jobId)
    const { status } = await updateJob(jobId, storyboard, settings && { ...settings, ...voice?.settings })
    // The names in keptModules are those whose text in the work is to stay, such as a scene that
    // the user has edited and the agent has not.
    await files.copyTo(jobPath(jobId), merge?.keptModules)
    await patchJob(jobId, { importWarnings: warnings, ...source })
    // Comes last on purpose. If an earlier step throws, the old submission stands, and the agent's
    // changes still count as new on the next try.
    await merge?.remember()
    return { status, kept: merge?.warnings ?? [] }
  })
  // Recorded after the change has gone through, so a failed save leaves no handoff behind.
  const recorded = isHandoff ? await recordHandoff(jobId, { notes, focus, beforeRef }) : {}
  // The warnings about kept edits are told in this answer but are not among the importWarnings
  // stored with the job.
  const told = [...warnings, ...kept, ...unknownSettings(settings)]
  return { jobId, status, warnings: told, ...recorded, nextActions: compileNext(jobId) }
}

async function importNew(
  context: McpContext,
  { storyboard, sourceText, settings = {}, codeDir, requestId }: Arguments,
) {
  if (!storyboard) noStoryboard()
  const files = await sceneFiles(storyboard, codeDir)
  const { source } = await sourceOf(codeDir)
  const board = { storyboard, sourceText, settings, source }
  // Holds the input as it was given, with the code as a fingerprint. What the narration seed adds
  // goes into `voiced` alone.
  const content = { kind: "import", ...board, code: files.fingerprint }
  const seed =
    codeDir === undefined ? null : await codeDirNarrationSeed(await codeFolder(codeDir), storyboard, settings)
  // Settings from the seed win over those in the call. Without a codeDir there is no seed and the
  // given settings stay.
  const voiced = { ...board, settings: { ...settings, ...seed?.settings }, narrationSeed: seed?.narrationSeed }
  const { job } = await submitWork(context, requestId, content, async () => {
    const id = await createWithCode({ ...voiced, files })
    // Needs the work to exist, because rememberFolder reads its content back as the state that
    // later submissions are compared with. Without a folder there is nothing to remember.
    if (source) await rememberFolder(id, codeOnly(source.sourceSnapshot.files), storyboard)
    // New works read "queued", and this one stands in no queue.
    const title = fieldsOf(storyboard).title as string
    await patchJob(id, { title, status: "storyboard", stage: stageText("storyboardReady"), progress: 100 })
    return id
  })
  const ofSeed = seed?.warning ? [seed.warning] : []
  const warnings = [...ofSeed, ...(job.importWarnings ?? []), ...unknownSettings(settings)]
  return { jobId: job.id, status: job.status, warnings, nextActions: compileNext(job.id) }
}
