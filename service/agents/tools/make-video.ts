// The one tool through which an agent opens, creates, compiles and exports a work.
import { isDeepStrictEqual } from "node:util"
import * as z from "zod"
import { type ErrorKey, refusal } from "../../../contracts/failure.ts"
import { type Fields, fieldsOf } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { previewTrace } from "../../base/processes/preview-trace.ts"
import { voiceOfFolder } from "../../narration/seeds/code-dir-seed.ts"
import { installedVoice } from "../../narration/seeds/installed-voice.ts"
import { recordHandoff } from "../../notes/focus.ts"
import { linkBriefToJob } from "../../production/works/briefs.ts"
import { loadCodeDirInput } from "../../workspace/jobs/job-source.ts"
import { trustedSettings } from "../../workspace/settings/foreign-settings.ts"
import { snapshotProject } from "../../workspace/versions/project-versions.ts"
import { type McpContext, type McpTools, tool } from "../mcp/mcp-tool.ts"
import { checkFocus, checkNotes, savedScenes } from "./check-handoff.ts"
import { renderJob, settledJob } from "./existing-works.ts"
import { isPlayable, jobPlay } from "./job-play.ts"
import { checkedJob } from "./job-views.ts"
import { waitForJob } from "./job-wait.ts"
import { createDocument, createExternal, createStoryboard, openVideoFile } from "./new-works.ts"
import { type Submitted, submissionView, submitWork, withVoiceWarning, withWarnings } from "./submission.ts"
import * as field from "./tool-fields.ts"
import { anyGiven } from "./tool-fields.ts"
import { unknownSettings } from "./unknown-settings.ts"
import { baseSettings, codeFolder, layeredSettings, savedStoryboard, sceneFiles } from "./work-intake.ts"

export { renderJob, updateJob } from "./existing-works.ts"
export { createDocument, createExternal, createStoryboard, sceneFiles, submissionView, withVoiceWarning }

/**
 * A function and not a constant, because the text names the workspace folder, which is looked up
 * when the tools are made and not when the module is loaded. A backslash at the end of a line
 * joins it to the next.
 */
const description =
  () => `Creates a work, compiles it again after an edit, or exports it. By default only the picture is \
compiled (a second or so), which the user can play at once; export only when the user asks for an MP4.
- New work: {codeDir} (a workspace folder with storyboard.json and a <module>.tsx for each scene), or {storyboard} when \
all modules are templates. How to write a scene: get_scene_runtime.
- After editing the files that get_job names under editable: {jobId, focus, notes}. After editing your own code folder \
instead: {jobId, codeDir, focus}. A work compiles from its own copies. What the user has edited there stays, and \
warnings name where it goes against your change.
- Export: {jobId, export:true}, then wait_job until status is "done"; the film is mp4Path, below the workspace.
It answers at once with status "queued": call wait_job, or pass waitMs. Then read status ("compiled", "done" or \
"error"), error and runtimeErrors, and show the work with play.open. A scene that throws leaves the status "compiled": \
only waitFor:"verified" finds it, in runtimeErrors.
The workspace is ${workspaceDir()}: write your code folder there.`

/**
 * Names that are not listed are refused. partial() makes each field optional, so the schema cannot
 * say which of them go together: checkCombination and readRequest do that.
 */
const schema = z
  .strictObject({
    jobId: field.jobId,
    storyboard: field.storyboard,
    codeDir: z.string().describe(
      `A folder inside the workspace, relative to it or absolute: storyboard.json, the modules <module>.tsx directly in \
it, and optionally settings.json and source.txt. Arguments of the call win over these files.`,
    ),
    filePath: z.string().describe("A document in the workspace; the user's drafting provider writes the storyboard."),
    text: z.string().describe("The same from a text of 40 to 60000 characters."),
    videoFilePath: z.string().describe("The absolute path of an MP4, MOV or WebM file, opened in place for notes."),
    external: field.external,
    sourceText: field.sourceText,
    settings: field.settings,
    targetSeconds: z.number().describe("Short for settings.targetSeconds, 30 to 1800. A film may be shorter."),
    requestId: field.requestId,
    compileOnly: z.boolean().describe("true is the default."),
    export: z.boolean().describe("true renders the MP4."),
    notes: field.notes,
    focus: field.focus,
    preview: z.boolean().describe("false keeps the workbench from switching to this work, as for a batch."),
    briefId: z.string().describe("The user's brief (sorvane://briefs) that this work answers."),
    waitMs: z.number().min(0).describe("Waits this long for the task's end. Keep it at 50000 or below."),
    waitFor: field.waitFor,
  })
  .partial()

type Arguments = z.output<typeof schema>

/**
 * Given as an answer and not thrown: the work itself is in order, and the agent has to pass on
 * what the user can do instead.
 */
const HTML_EXPORT = {
  status: "coming-soon",
  code: "HTML_EXPORT_UNSUPPORTED",
  supported: false,
  message:
    "澄幕目前不支持将 HTML / HyperFrames 工程导出为 MP4。请用工程自带的渲染工具导出视频，再用“打开视频文件”继续标注。",
  messageEn:
    "Sorvane cannot currently export HTML / HyperFrames projects to MP4. Export a video with your project’s rendering tools, then use “Open video file” to continue annotating.",
}

export function makeVideoTools(context: McpContext): McpTools {
  const run = (args: Arguments) => makeVideo(context, args)
  return { make_video: tool({ description: description(), schema, readOnly: false, run }) }
}

/**
 * These refusals share one code, while the key picks the wording. The path also fills the field
 * named in the message.
 */
const wrongInput = (key: ErrorKey, path = "") =>
  refusal(key, { code: "MAKE_VIDEO_INPUT", path, params: { field: path } })

/**
 * Whatever can be refused on the arguments alone is refused first, then what needs the saved work.
 * Only after that is the request submitted and its focus and notes recorded, so that a refused
 * call leaves no handoff behind.
 */
async function makeVideo(context: McpContext, args: Arguments): Promise<Submitted> {
  const { briefId, jobId, notes, focus, waitMs, waitFor } = args
  previewTrace("make-video:start", { jobId })
  if (briefId !== undefined) await (await import("../resources/brief-resource.ts")).checkedBrief(briefId)
  checkCombination(args)
  // Compiling is the default. Either export:true or compileOnly:false asks for the film;
  // export:false alone still compiles. Contradictory pairs were refused by checkCombination just
  // above.
  const compileOnly = args.export !== true && args.compileOnly !== false

  const job = jobId === undefined ? undefined : await settledJob(context, jobId)
  const page = workKind(job) === "external-html" ? job : undefined
  // With a document given as well, the call goes on and readRequest refuses it for having two
  // sources.
  if (page && !compileOnly && !anyGiven(args.filePath, args.text)) {
    return { jobId: page.id, status: page.status, reused: true, export: HTML_EXPORT }
  }
  // The player goes to the call's focus, else to that of the first note that has one, else to the
  // beginning.
  const place = focus ?? notes?.find(note => note.focus)?.focus ?? { atSeconds: 0 }
  const openPreview = args.preview !== false
  if (job) await checkNotes(job.id, notes)
  // An HTML work without a new source has nothing to compile: it is handed back with its notes and
  // focus. A storyboard or code folder takes the ordinary way below.
  if (page && !anyGiven(args.filePath, args.text, args.storyboard, args.codeDir)) {
    checkFocus({ notes, focus }, await savedScenes(page.id))
    return (await import("./html-handoff.ts")).handBackHtml(page, { notes, focus: place, openPreview })
  }
  // Now: a compile may begin at any moment after the submission, and overwrites the picture.
  const beforeRef = job && anyGiven(notes, focus) ? await snapshotProject(job.id) : null
  // The folder is read and the settings are layered here, before anything of the work is changed.
  const request = await readRequest(args, compileOnly, beforeRef)
  // A folder is merged into the work, whose own scenes then stay.
  const saved = job && args.storyboard === undefined ? await savedScenes(job.id) : []
  // Without a storyboard in the call, a scene may be one of the folder's or one the work has
  // already. With one, only its own scenes count, since it replaces the saved board.
  checkFocus({ notes, focus }, [request.storyboard, ...saved])
  const view = withWarnings(await submit(context, request), request.unknown)

  // The record is read afresh at each use, as the task may have changed it in the meantime.
  const read = () => checkedJob(view.jobId)
  // A brief that was deleted meanwhile is no matter of the work's.
  if (briefId) await linkBriefToJob(briefId, view.jobId, async () => isPlayable(await read())).catch(() => {})
  const handoff = { notes, focus: place, afterCompile: true, openPreview, beforeRef }
  // A repeated request has had its handoff recorded the first time; doing it again would enter the
  // same notes twice.
  const recorded = view.reused ? {} : await recordHandoff(view.jobId, handoff)
  previewTrace("make-video:submitted", { jobId: view.jobId })

  const answer = { ...view, ...recorded, play: await jobPlay(await read(), { includePending: true }) }
  // Only a missing waitMs skips the wait. With 0 the call still goes through waitForJob and
  // answers with the state of that moment.
  if (waitMs === undefined) return withVoiceWarning(answer)
  const waited = await waitForJob(context, { jobId: view.jobId, timeoutMs: waitMs, waitFor })
  // What the wait found is spread last, so that its status and play replace those from the moment
  // of submission.
  return withVoiceWarning({ ...answer, ...waited })
}

function checkCombination(args: Arguments): void {
  const { external, videoFilePath, jobId, storyboard, codeDir, filePath, text, sourceText } = args
  const hasOwnSource = anyGiven(jobId, storyboard, codeDir, filePath, text)
  // An outside project stands alone, so even a source text beside it is refused. A video file may
  // have a source text.
  if (external && (hasOwnSource || anyGiven(videoFilePath, sourceText))) {
    throw wrongInput("MAKE_VIDEO_SOURCE_ALONE", "external")
  }
  if (videoFilePath !== undefined && hasOwnSource) {
    throw wrongInput("MAKE_VIDEO_SOURCE_ALONE", "videoFilePath")
  }
  // Notes belong to scenes the user has seen, so they need a work that exists.
  if (args.notes && jobId === undefined) {
    throw refusal("NOTES_WORK_REQUIRED", { code: "HANDOFF_INPUT", path: "notes" })
  }
  // Equal values contradict each other: true with true asks for a film and for none, false with
  // false for nothing at all. When export is left out, compileOnly alone decides.
  if (args.export !== undefined && args.export === args.compileOnly) {
    throw wrongInput("MAKE_VIDEO_EXPORT_UNCLEAR", "export")
  }
}

type Request = Awaited<ReturnType<typeof readRequest>>

/** The call with what its code folder adds to it. */
async function readRequest(args: Arguments, compileOnly: boolean, beforeRef: string | null) {
  const { jobId, codeDir, targetSeconds, filePath, text } = args
  const folder = codeDir === undefined ? undefined : await loadCodeDirInput(await codeFolder(codeDir))
  // The call wins over the folder, here and for the source text below.
  const storyboard: unknown = args.storyboard ?? folder?.storyboard
  // targetSeconds comes last and so wins over a targetSeconds inside settings.
  const own: Fields = { ...args.settings, ...(targetSeconds !== undefined && { targetSeconds }) }
  // Three layers, the later over the earlier: what the work or the user has, what the folder says,
  // what the call says.
  const settings = layeredSettings(await baseSettings(jobId), folder?.settings, own)

  // Counts the ways in, and exactly one must be used. A jobId and a storyboard share an entry,
  // since a board may come as a change to a work: {jobId, storyboard} counts one, {storyboard,
  // text} two, {} none.
  const sources = [jobId ?? storyboard, filePath ?? text, args.videoFilePath, args.external]
  if (sources.filter(source => source !== undefined).length !== 1) {
    throw wrongInput("MAKE_VIDEO_INPUT")
  }
  // The merged values serve new works. For a change, inline, own and folder keep apart who said
  // what, because ofFolder treats the call's word and the folder's differently.
  return {
    ...args,
    storyboard,
    sourceText: args.sourceText ?? folder?.sourceText,
    source: folder && { codeDir: folder.codeDir, sourceSnapshot: folder.sourceSnapshot },
    folder,
    inline: { storyboard: args.storyboard, sourceText: args.sourceText },
    own: withoutRelayed(own, fieldsOf(folder?.settings)),
    settings,
    unknown: unknownSettings({ ...fieldsOf(folder?.settings), ...own }),
    changesSettings: anyGiven(args.settings, targetSeconds, folder?.settings),
    compileOnly,
    beforeRef,
  }
}

/** An agent often passes on the text of the folder's settings.json. That is still the folder's word. */
const withoutRelayed = (own: Fields, ofFolder: Fields): Fields =>
  Object.fromEntries(Object.entries(own).filter(([key, value]) => !isDeepStrictEqual(value, ofFolder[key])))

/**
 * The order decides: jobId is asked before storyboard, as a change may bring a new board along.
 * What is left at the end is a document or a text.
 */
async function submit(context: McpContext, request: Request): Promise<Submitted> {
  const { external, jobId, videoFilePath, requestId, compileOnly } = request
  if (external) return createExternal(context, external, request.settings, requestId, compileOnly)
  if (jobId !== undefined) return submitChange(context, request, jobId)
  if (videoFilePath !== undefined) return openVideoFile(context, { ...request, videoFilePath })
  if (request.storyboard !== undefined) return submitStoryboard(context, request)
  const { settings, warnings } = await trustedSettings(request.settings, request.own)
  return withWarnings(await createDocument(context, { ...request, settings }), warnings)
}

/**
 * Changes a work that exists. Settings pass two stages, first a voice that is installed, then the
 * check of what a folder may set, and the warnings of both are added to the answer.
 */
async function submitChange(context: McpContext, request: Request, jobId: string): Promise<Submitted> {
  const { storyboard, codeDir, source, sourceText, compileOnly, requestId, beforeRef } = request
  const known = await checkedJob(jobId)
  // What a recording can no longer say is settled when the work is compiled.
  const isSettled = known.narrationSeed || !request.changesSettings
  const voice = isSettled
    ? undefined
    : await installedVoice(storyboard ?? (await savedStoryboard(jobId)), request.settings)
  // The installed voice lies over the requested settings before they are checked, so that the
  // missing command is no longer among them.
  const trusted = await trustedSettings({ ...request.settings, ...voice?.settings }, request.own, known)
  const allowed = { ...trusted, warnings: [...(voice?.warnings ?? []), ...trusted.warnings] }
  // Undefined tells renderJob that no settings came with this call, as in a plain recompile.
  const settings = request.changesSettings ? allowed.settings : undefined
  const change = { jobId, storyboard, settings, sourceText, source, compileOnly }
  const agentChange = anyGiven(request.notes, request.focus)
  // ofFolder is spread after change and replaces the merged board, text and settings with the
  // call's own. Turned round, the folder's values would count as said by the call and not be
  // merged.
  const render = {
    ...change,
    ...(await ofFolder(request, known, voice?.settings)),
    codeDir,
    agentChange,
    agentBeforeRef: beforeRef,
  }
  // Without a request id there is nothing to compare a repeat with, so the change is submitted
  // directly.
  if (requestId === undefined) return withWarnings(await renderJob(context, render), allowed.warnings)

  const board = storyboard ?? (await savedStoryboard(jobId))
  const files = await sceneFiles(board, codeDir, jobId)
  // This is what the id stands for. With the board and the fingerprint of the code in it, a repeat
  // after an edit is a conflict and not silently taken for the first call.
  const content = { kind: "rerender", ...change, storyboard: board, code: files.fingerprint }
  // Set only when the callback runs. For a repeated request it stays undefined, and the answer is
  // built from the work on record.
  let view: Submitted | undefined
  const { job } = await submitWork(context, requestId, content, async () => {
    view = await renderJob(context, { ...render, files })
    return jobId
  })
  return withWarnings(view ?? (await submissionView(job, false, { compileOnly })), allowed.warnings)
}

/** The folder is merged into the work; what the call itself says is not. */
async function ofFolder({ folder, inline, own }: Request, job: JobRecord, voice?: Fields) {
  // Without a folder nothing is replaced, and the merged values in change stand.
  if (!folder) return {}
  const { storyboard, sourceText, settings, ...files } = folder
  // A setting that the call names itself is not taken from the folder. theme is the exception, as
  // it is merged by key: an accent from the folder and a text colour from the call can both stand.
  const others = Object.entries(fieldsOf(settings)).filter(([name]) => name === "theme" || own[name] === undefined)
  // The installed voice takes the place of whatever named the one that is missing.
  const [said, given] =
    own.tts === undefined
      ? [own, { ...Object.fromEntries(others), ...voice }]
      : [{ ...own, ...voice }, Object.fromEntries(others)]
  // A part goes in only where the call has none of its own. The folder's settings are checked with
  // an empty second argument, so that nothing in them counts as the call's word.
  const parts = {
    ...(inline.storyboard === undefined && { storyboard }),
    ...(inline.sourceText === undefined && { sourceText }),
    ...(settings !== undefined && { settings: (await trustedSettings(given, {}, job)).settings }),
  }
  // When the call says nothing of its own, settings is undefined and not an empty object.
  return { ...inline, settings: Object.keys(said).length ? said : undefined, folder: { ...files, ...parts } }
}

/**
 * Makes a new work from a board. The scene files are gathered first, so a board whose code is
 * missing or faulty is refused before a work exists.
 */
async function submitStoryboard(context: McpContext, request: Request): Promise<Submitted> {
  const { requestId, storyboard, codeDir, source, sourceText, compileOnly } = request
  const files = await sceneFiles(storyboard, codeDir)
  const folder = codeDir === undefined ? null : await codeFolder(codeDir)
  // The folder is null when the board came in the call alone. The seed goes on with the board and
  // is kept in the work, where a second attempt after a failure still finds it.
  const { settings, narrationSeed, warnings } = await voiceOfFolder(folder, storyboard, request.settings, request.own)
  const board = { storyboard, settings, sourceText, files, source, narrationSeed }
  return createStoryboard(context, { ...board, requestId, compileOnly, seedWarnings: warnings })
}
