// One work as `get_job` shows it: with where to edit it, the user's notes, and what the user has seen of it.

import { realpath } from "node:fs/promises"
import { join } from "node:path"
import { codeOf } from "../../../contracts/failure.ts"
import { isForAgents, notesForAgents } from "../../../contracts/notes/note-origin.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { FilmReport } from "../../../contracts/work/job-reports.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import { readJson } from "../../base/common.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { VOICE_REPLACED } from "../../narration/narration-report.ts"
import { writeJobBrief } from "../../notes/job-brief.ts"
import { readReview } from "../../notes/review-notes.ts"
import { type NoteShot, noteShots } from "../../notes/review-shots.ts"
import { externalSourceView } from "../../outside/source-state.ts"
import { readDelivery, readPresentation } from "../../workspace/jobs/job-delivery.ts"
import { checkJobSource } from "../../workspace/jobs/job-source.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import type { McpContext } from "../mcp/mcp-tool.ts"
import { writeAccess } from "../resources/write-access.ts"
import { isHeld, settledJob } from "./existing-works.ts"
import { jobErrorDetail } from "./job-failure.ts"
import { jobPlay } from "./job-play.ts"
import { compactJob, jobFailureView, jobView, narrationUpdateView, terminalSummary } from "./job-views.ts"

/**
 * Closes all three edit hints below, so the rule about exporting reads the same for each kind of
 * work.
 */
const EXPORT_HINT = "只有用户明确要 MP4 时才调用 make_video({jobId, export:true})。"
const OWN_HINT = [
  "先读 brief（AGENTS.md：场景表、句子 id、改哪里）；一幕的画面代码是 editable.scenesDir 里的 <模块>.tsx。",
  "用户说到第几秒，用 preview_scene({jobId, atSeconds}) 看那一帧；只描述了文字或内容，用 preview_scene({jobId, text}) 找。",
  "调节奏改 settings.sentencePauses 或分镜的 hold，不改代码；",
  "给一句、一幕或一段换色改 settings.rangeThemes（不经过模型，写法见 brief）；",
  "换配乐改 settings.musicFile（曲目见 sorvane://music）。",
  "改完调用 make_video({jobId, compileOnly:true}) 并带上 focus，用户就能播放。",
  EXPORT_HINT,
].join("")
const VIDEO_HINT = [
  "这支作品是一个视频文件，没有可改的场景代码。先读 brief 和 review，按秒数与批注修改生成它的原工程，再渲染到同一路径；",
  "写完后画面自动更新，回到最新批注，不需要 make_video。某一秒的画面：sorvane locate <作品> <秒> --png。",
  EXPORT_HINT,
].join("")
const OUTSIDE_HINT = [
  "先读 brief 和 review，按秒数与批注修改 editable.sourceDir 里的工程。",
  "原地打开的作品有监听：保存后自动重新编译，回到同一秒或最新批注，不需要 make_video（只编译地调用一次也无妨）；",
  "复制打开的作品只跟随它自己的副本。",
  "不要编写分镜，不要把工程转成澄幕格式，也不要改生成的 project.json。",
  EXPORT_HINT,
].join("")

/**
 * Reads the work once and then assembles the sheet from its parts. The steps are awaited in turn
 * because the later ones build on the earlier: isIdle decides whether pictures may be rendered and
 * the brief rewritten, and the notes must have their pictures before the brief is written.
 */
export async function jobSheet(context: McpContext, jobId: string, detail: boolean) {
  const job = await settledJob(context, jobId)
  const source = await checkJobSource(job)
  const failure = await jobFailureView(job)
  const summary = await terminalSummary(job)
  // The detailed view is built from jobView alone and does not spread the failure in; the short
  // one does. In both cases the failure's nextActions reach the answer through the merged list
  // below.
  const view = detail
    ? { ...(await jobView(job)), summary }
    : { ...compactJob(job, { play: await jobPlay(job), summary, errorDetail: jobErrorDetail(job) }), ...failure }

  // Queued work is about to change and held work is changing now. In either state the sheet reads
  // what is there and starts no rendering or writing of its own.
  const isIdle = job.status !== "queued" && !isHeld(context, job)
  // Before the brief, which lists their pictures.
  const notes = detail ? await notesWithShots(context, jobId, isIdle) : undefined
  const brief = await briefOf(jobId, isIdle)
  // Later keys win. The view may bring its own warnings and nextActions, so the merged lists have
  // to come after it, or the narration and source steps would be lost.
  return {
    ...narrationUpdateView(job),
    ...view,
    // The summary tells only that some sentence has another voice.
    warnings: [...source.warnings, ...(job.importWarnings ?? []).filter(({ code }) => code === VOICE_REPLACED)],
    nextActions: [...(failure.nextActions ?? []), ...(job.narrationNextActions ?? []), ...source.nextActions],
    editable: await editableOf(job),
    opened: readDelivery(job),
    presentation: readPresentation(job),
    voiceCoverage: await voiceCoverageOf(job),
    brief,
    review: { ...countsOf(notes ?? (await notesOf(jobId))), notes },
    editHint: editHintOf(job),
  }
}

export async function notesWithShots({ renderShot }: McpContext, jobId: string, renderMissing: boolean) {
  const { notes } = await readReview(jobId)
  // All notes are passed in, and the choice of those meant for agents comes afterwards. Without a
  // render function no missing picture can be made here. If the shots fail as a whole, the notes
  // are still returned, just without pictures.
  const shots = await noteShots(jobId, notes, renderMissing ? { render: renderShot } : {}).catch(() => null)
  return Promise.all(
    notesForAgents(notes).map(async note => {
      const shot = shots?.get(note.id)
      return shot ? { ...note, shots: await shotView(jobId, shot) } : note
    }),
  )
}

/**
 * An unreadable review gives undefined, which countsOf turns into zeros, so the short sheet does
 * not fail over it. The detailed sheet reads through notesWithShots, where the same error is
 * passed on.
 */
const notesOf = (jobId: string) =>
  readReview(jobId).then(
    ({ notes }) => notes.filter(isForAgents),
    () => undefined,
  )

/**
 * An empty name stands for the work's own folder. The path need not exist, so a place can be named
 * before its file has been written.
 */
const inWork = (jobId: string, name = "") => workspacePath(join(jobPath(jobId), name), { mustExist: false })

async function shotView(jobId: string, shot: NoteShot) {
  if ("error" in shot) return { error: shot.error }
  const { frame, crop, atSeconds } = shot
  return { frame: await inWork(jobId, frame), ...(crop && { crop: await inWork(jobId, crop) }), atSeconds }
}

/**
 * The total also counts notes in other states: one open note and two finished ones give open 1,
 * queued 0, working 0, total 3. The numbers therefore need not add up.
 */
function countsOf(notes: { status: string }[] = []) {
  const count = (wanted: string) => notes.filter(({ status }) => status === wanted).length
  return { open: count("open"), queued: count("queued"), working: count("working"), total: notes.length }
}

async function briefOf(jobId: string, isIdle: boolean): Promise<string | null> {
  // A work that was never compiled has nothing to write one from.
  if (isIdle) await writeJobBrief(jobId).catch(() => {})
  return (await isFile(join(jobPath(jobId), "AGENTS.md"))) ? `jobs/${jobId}/AGENTS.md` : null
}

async function voiceCoverageOf({ id, status, compilationReport }: JobRecord) {
  const exported = () => readJson<FilmReport>(join(jobPath(id), "report.json")).catch(() => null)
  // For a compiled work its own compilation report comes first; without one, or in any other
  // status, the report on the disk is read. If neither tells of a coverage, the field is left
  // undefined.
  const coverage = ((status === "compiled" && compilationReport) || (await exported()))?.voiceCoverage
  if (!coverage) return undefined
  const { overall, threshold, suggestion } = coverage
  return { overall, threshold, ...(suggestion && { suggestion: suggestion.message, hint: suggestion.hint }) }
}

function editHintOf(job: JobRecord): string {
  const kind = workKind(job)
  if (kind === "video-file") return VIDEO_HINT
  // The write access text is worked out at each call and added for own works only, since that is
  // the kind whose scene files are edited in the work's folder. Anything that is neither own nor a
  // video file gets the outside hint.
  return kind === "own" ? OWN_HINT + writeAccess() : OUTSIDE_HINT
}

/**
 * Storyboard and scenes are named for own works only, and the source folder only when there is an
 * outside source. The other paths are given whether or not the files exist yet.
 */
async function editableOf(job: JobRecord) {
  const outside = externalSourceView(job)
  const isOwn = workKind(job) === "own"
  const place = (name?: string) => inWork(job.id, name)
  return {
    dir: await place(),
    ...(isOwn && { storyboard: await place("storyboard.json"), scenesDir: await place("scenes") }),
    timeline: await place("timeline.json"),
    review: await place("review.json"),
    ...(outside && { sourceDir: await realFolder(outside.sourceDir), composition: outside.composition }),
  }
}

/** A project that has been moved away is still named. */
function realFolder(folder: string): Promise<string> {
  return realpath(folder).catch(error => {
    // These codes mean that the folder is gone or may not be entered. The recorded path is then
    // answered unresolved, so the agent can still tell the user where the project was.
    if (["ENOENT", "ENOTDIR", "EACCES", "EPERM"].includes(codeOf(error) ?? "")) return folder
    throw error
  })
}
