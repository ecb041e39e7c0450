// Lets an agent look at one frame without a production: of a module, of a work's scene, of a second or of a phrase.
import { randomUUID } from "node:crypto"
import { copyFile, mkdir, readFile, rename, rm, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { type ErrorKey, failure, refusal } from "../../../contracts/failure.ts"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import { listOf } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { isPathBelow, workspacePath } from "../../base/disk/mcp-paths.ts"
import { currentProject } from "../../opening/current-project.ts"
import { previewSourcePath } from "../../opening/play-link.ts"
import { previewJobAt, previewJobText, renderJobFrame } from "../../render/stills/preview-frames.ts"
import { type CompiledScene, compileSceneCode } from "../../scenes/compile/scene-compiler.ts"
import { buildSceneCodeProjection } from "../../scenes/compile/scene-projection.ts"
import { advised } from "../mcp/failure-advice.ts"
import { blankFrameWarning } from "./blank-frame.ts"
import { jobPlay } from "./job-play.ts"
import { checkedJob } from "./job-views.ts"
import {
  checkModuleName,
  type ModuleRequest,
  moduleSubject,
  type PreviewSubject,
  previewSentences,
  workSubject,
} from "./preview-subject.ts"

export { blankFrameWarning, previewSentences }

/**
 * Three ways to ask: a `text` or an `atSeconds` of a work, each with jobId and nothing else, or a
 * frame of a scene, which takes a module, a work, or both to pick one scene of that work.
 */
export type PreviewInput = Partial<ModuleRequest> & {
  jobId?: string
  frame?: number
  atSeconds?: number
  text?: string
}
type Answer = { ok: boolean; framePath?: string; [field: string]: unknown }

/**
 * Applies when no frame is given, and must itself lie inside the scene: one of 24 frames is
 * refused unless the caller names a smaller frame.
 */
const DEFAULT_FRAME = 30
const REBUILD_MS = 30_000
const OF_A_MODULE = ["codeDir", "props", "sentences", "width", "height"] as const
const OF_A_SCENE = ["module", "frame", ...OF_A_MODULE] as const
const NOTE = "单帧检查；synthetic 使用90帧示意时间，无配音，不证明全片质量。"

/**
 * The blank check reads the finished picture from disk, so it covers all the ways of asking alike.
 * An answer without framePath, such as that of a failed compile, passes through unchanged.
 */
export async function previewScene(input: PreviewInput = {}): Promise<Answer> {
  const answer = await answerFor(input)
  const warning = answer.framePath && (await blankFrameWarning(await readFile(answer.framePath)))
  return warning ? { ...answer, warnings: [...listOf(answer.warnings), warning] } : answer
}

async function answerFor(input: PreviewInput): Promise<Answer> {
  const startedAt = performance.now()
  const { jobId, module, text, atSeconds } = input
  // Only undefined counts as absent: a frame of 0 or an empty props object is still a given field.
  const gives = (fields: readonly (keyof PreviewInput)[]) => fields.some(field => input[field] !== undefined)
  // The message differs by mistake, the code stays PREVIEW_INPUT.
  const wrongInput = (key: ErrorKey) => refusal(key, { code: "PREVIEW_INPUT" })

  if (!jobId && !module) throw wrongInput("PREVIEW_SUBJECT_REQUIRED")
  if (text !== undefined) {
    if (!jobId || gives(["atSeconds", ...OF_A_SCENE])) throw wrongInput("PREVIEW_TEXT_ALONE")
    // The work is brought up to date before the picture is drawn. Without a warning `notes` is
    // undefined, and spreading that adds nothing.
    const { notes } = await restingJob(jobId)
    return { ...(await previewJobText({ jobId, text })), ...notes }
  }
  if (atSeconds !== undefined) {
    if (!jobId || gives(OF_A_SCENE)) throw wrongInput("PREVIEW_SECOND_ALONE")
    const { job, notes } = await restingJob(jobId)
    return { ...(await previewSecond(job, atSeconds)), ...notes }
  }
  // Size, props and sentences belong to a bare module; a work brings its own. `module` and `frame`
  // remain allowed beside jobId.
  if (jobId && gives(OF_A_MODULE)) throw wrongInput("PREVIEW_WORK_ALONE")
  // Must come before the subjects are built, as they put the name into a file path.
  if (module !== undefined) checkModuleName(module)
  const subject = jobId
    ? await workSubject((await restingJob(jobId)).job, module)
    : await moduleSubject(input as ModuleRequest)
  // Passed as a function so that the time is taken when the answer is made, after compiling and
  // drawing.
  return previewFrame(subject, input, () => Math.round(performance.now() - startedAt))
}

/** A work that only waits for its turn still has its files as they were. */
async function restingJob(jobId: string) {
  await checkedJob(jobId)
  // Of a project that the agent has just edited, it means the picture after the edit.
  const { job, warning } = await currentProject(jobId, REBUILD_MS)
  // Tested on the job that currentProject returns, so a status that changed during that wait is
  // seen.
  if (job.status === "running") throw failure("JOB_BUSY", { path: "jobId" })
  return { job, notes: warning && { warnings: [warning] } }
}

/**
 * The play link is added only to a picture that succeeded, and only if the job has a source path
 * to preview.
 */
async function previewSecond(job: JobRecord, atSeconds: number): Promise<Answer> {
  const answer = await previewJobAt({ jobId: job.id, atSeconds })
  if (!answer.ok || !previewSourcePath(job)) return answer
  return { ...answer, play: await jobPlay(job, { includePending: true, seconds: atSeconds }) }
}

/**
 * Checks the frame, compiles, and only then makes a staging folder, so a bad frame or broken code
 * leaves nothing to clear away. Broken code is an answer with ok false and its diagnostics, not an
 * exception.
 */
async function previewFrame(subject: PreviewSubject, input: PreviewInput, elapsedMs: () => number): Promise<Answer> {
  const { frame = DEFAULT_FRAME } = input
  const { module, sourceFile, packageDir, scene, timing } = subject
  // Frames count from 0, so a scene of 90 frames ends at 89.
  if (frame >= scene.durationInFrames) {
    throw failure("PREVIEW_FRAME", { path: "frame", status: 400, params: { count: scene.durationInFrames } })
  }
  const source = await readFile(sourceFile, "utf8").catch(() => {
    throw failure("CODE_MODULE_MISSING", { path: "module", status: 400 })
  })
  const compiled = await compileSceneCode(source, { fileName: `${module}.tsx`, packageDir })
  if (!compiled.ok) return { ok: false, diagnostics: compiled.diagnostics.map(advised), elapsedMs: elapsedMs() }

  const id = randomUUID()
  // The random id gives each preview its own folder, so previews running at once don't overwrite
  // each other. Neither this folder nor the picture's exists yet, hence mustExist false.
  const root = await workspacePath(`.preview-scene/${id}`, { mustExist: false })
  try {
    const publicRoot = join(root, "public")
    const staged = await stageScene(subject, compiled, { id, publicRoot, sentences: input.sentences })
    const output = join(root, "frame.png")
    const project = filmAround(staged, subject)
    const diagnostics = await renderJobFrame({ jobId: id, project, frame, output, publicRoot, scale: 1 })
    const framePath = await workspacePath(`.preview-frames/${id}.png`, { mustExist: false })
    await mkdir(dirname(framePath), { recursive: true })
    // The picture must leave the staging folder before the finally block deletes it.
    await rename(output, framePath)
    return {
      ok: !diagnostics.length,
      framePath,
      frame,
      module,
      timing,
      diagnostics: diagnostics.map(advised),
      elapsedMs: elapsedMs(),
      note: NOTE,
    }
  } finally {
    // `force` matters when staging failed before the folder was made: without it the removal would
    // throw and hide the first error.
    await rm(root, { recursive: true, force: true })
  }
}

type Stage = { id: string; publicRoot: string; sentences: PreviewInput["sentences"] }

/** Puts the compiled module and the scene's pictures where the render page finds them, and nothing else. */
async function stageScene({ scene, film }: PreviewSubject, compiled: CompiledScene, stage: Stage): Promise<TimedScene> {
  const { id, publicRoot, sentences = [] } = stage
  // Asset names may contain subfolders, so the parent is made for each file; a name that climbs
  // out of publicRoot with ".." is refused before anything is written.
  const placeFor = async (name: string) => {
    const file = join(publicRoot, name)
    if (!isPathBelow(publicRoot, file)) throw failure("PATH_OUTSIDE_WORKSPACE")
    await mkdir(dirname(file), { recursive: true })
    return file
  }
  // Relative to publicRoot, and the same string goes into the projection, so the page asks for the
  // file just where it was written.
  const src = `jobs/${id}/scene.js`
  await writeFile(await placeFor(src), compiled.code)
  const code = buildSceneCodeProjection(scene, film, { ...compiled, src })
  for (const asset of Object.values(code.assets)) {
    await copyFile(await workspacePath(`public/${asset}`), await placeFor(asset))
  }
  // Times are matched by position. Given ["一", { text: "二", start: 2, end: 3 }], the first
  // sentence keeps its computed times and the second runs from 2 to 3. A start without an end
  // keeps the computed end; an end alone is ignored.
  const timed = code.sentences.map((sentence, i) => {
    const given = sentences[i]
    const hasTimes = typeof given === "object" && given.start !== undefined
    return hasTimes ? { ...sentence, start: given.start!, end: given.end ?? sentence.end } : sentence
  })
  // A transition out needs a following scene, and this film has none.
  const { transitionOut: _, ...alone } = scene
  return { ...alone, code: { ...code, sentences: timed } }
}

/**
 * Keeps the look of the film but drops what refers to its other scenes or surrounds them, such as
 * timeline, transitions and outro. The fields after the spread replace those that a saved project
 * may bring, so music and presenter stay out of the frame.
 */
function filmAround(scene: TimedScene, { module, film }: PreviewSubject): VideoProject {
  const { timeline: _timeline, transitions: _transitions, brandOutro: _outro, ...kept } = film
  return {
    ...kept,
    title: module,
    scenes: [scene],
    presenter: false,
    visualStyle: "motion",
    music: { src: "", volume: 0 },
    sceneMedia: {},
  }
}
