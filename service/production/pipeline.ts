// One production of one work: from its saved storyboard to a picture that plays at once, or to an exported film.

import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { filmLength } from "../../contracts/film-length.ts"
import type { JobRecord } from "../../contracts/job.ts"
import { outroRenderBase } from "../../contracts/outro-choice.ts"
import type { BrandOutroRender } from "../../contracts/outro-render.ts"
import type { Storyboard } from "../../contracts/storyboard.ts"
import type { StoryboardDiagnostic } from "../../contracts/storyboard-validation.ts"
import { readJson, writeJson } from "../base/common.ts"
import { withRecoverableFileLock } from "../base/disk/file-lock.ts"
import { publicDir } from "../base/disk/paths.ts"
import { stageText } from "../base/messages/ui-text-codes.ts"
import { previewTrace } from "../base/processes/preview-trace.ts"
import { currentProcessOwner } from "../base/processes/process-tree.ts"
import { prepareVideoFileJob } from "../outside/video-file.ts"
import { recordTelemetry } from "../privacy/telemetry.ts"
import { jobOutroStyle, outroRenderOptions } from "../render/export/outro-style.ts"
import { writeTimelineIndex } from "../render/timeline/timeline-index.ts"
import { prepareStoryboard, refreshedImportWarnings } from "../scenes/board/storyboard-check.ts"
import { compileSceneCodeProject } from "../scenes/compile/project-compile.ts"
import { beginJobVerification, scheduleJobVerification } from "../tasks/job-verification.ts"
import { compilationRevision } from "../workspace/jobs/job-delivery.ts"
import { getJob, type JobPatch, jobPath, patchJob, readStoredJob } from "../workspace/jobs/job-store.ts"
import { validateSettings } from "../workspace/settings/settings-store.ts"
import { agentComparisonForCompile } from "../workspace/versions/project-versions.ts"
import type { VersionAuthor } from "../workspace/versions/versions.ts"
import { authorFromDocument } from "./authoring/document-source.ts"
import { compilationSummary } from "./compilation-summary.ts"
import { recordEstimate } from "./estimates/estimate.ts"
import type { RendererCollaborators } from "./film-export.ts"
import { makeFilmModel } from "./film-model.ts"
import { filmReport } from "./film-report.ts"
import { startSound } from "./film-sound.ts"
import { captureSources, type PictureSources, pictureReady } from "./picture-publish.ts"
import { type ProgressListeners, type RunProgress, trackProgress } from "./run-progress.ts"
import { type RunSettings, runSettings } from "./run-settings.ts"
import { completeBriefsForJob } from "./works/briefs.ts"

export type ProductionOptions = ProgressListeners & {
  /** From the saved storyboard, not from the work's document. */
  fromStoryboard?: boolean
  storyboardOnly?: boolean
  /** No video file is rendered. */
  compileOnly?: boolean
  versionSource?: VersionAuthor
  restoredFrom?: { id: string; createdAt: string }
  agentChange?: boolean
  /** The picture before the agent's change. */
  agentBeforeRef?: string
  /** This run belongs to a review of the film. */
  skipReview?: boolean
  /** Throws when the work's sources have changed since the review began. */
  reviewSourceGuard?: () => unknown
  reviewCandidate?: RunSettings
}

export type ProductionCollaborators = RendererCollaborators & {
  scheduleVerification?: typeof scheduleJobVerification
}

/** Callers hold the processing lock. */
export async function produce(
  id: string,
  options: ProductionOptions = {},
  collaborators: ProductionCollaborators = {},
): Promise<JobRecord> {
  const found = await getJob(id).catch(() => null)
  const count = (event: Parameters<typeof recordTelemetry>[1], uses?: number) =>
    recordTelemetry(found?.settings, event, uses).catch(error => console.warn("本机计数未能记录：", error))
  const run = async () => {
    await count("task")
    const job = await runProduction(id, options, collaborators).catch(async error => {
      await count("failure")
      throw error
    })
    await count("success")
    const isDelivery = job.status === "done" && !options.compileOnly && !options.storyboardOnly && !options.skipReview
    if (!isDelivery) return job
    await count("capability", (job.report?.frames?.length ?? 0) + (job.report?.brandOutro ? 1 : 0))
    await completeBriefsForJob(id)
    return job
  }
  return found?.sourceVideo ? withRecoverableFileLock(join(jobPath(id), "video-refresh.lock"), run) : run()
}

type Run = {
  id: string
  jobDir: string
  options: ProductionOptions
  collaborators: ProductionCollaborators
  progress: RunProgress
  compilationToken: string
}

async function runProduction(
  id: string,
  options: ProductionOptions,
  collaborators: ProductionCollaborators,
): Promise<JobRecord> {
  const { fromStoryboard = false, storyboardOnly = false, compileOnly = false } = options
  await options.reviewSourceGuard?.()
  await patchJob(id, { processingOwner: currentProcessOwner(), beforeRef: null })
  const progress = trackProgress(id, { compileOnly, storyboardOnly }, options)
  previewTrace("pipeline:start", { jobId: id })

  const found = await getJob(id)
  if (found.sourceVideo) {
    await openVideoFile(found, options)
    // Such a work is its video: there is nothing more to compile.
    if (compileOnly && !storyboardOnly) return readStoredJob(id)
  }
  const { compilationToken } = await beginJobVerification(id, { verify: compileOnly })
  const job = await getJob(id)
  const settings = runSettings(validateSettings(job.settings), options)
  await progress.plan(settings)
  if (!fromStoryboard && !job.sourceVideo) {
    await progress.report("extract", stageText("extracting"))
    return authorFromDocument(id)
  }

  const run: Run = { id, jobDir: jobPath(id), options, collaborators, progress, compilationToken }
  const story = await readStory(run, job, settings)
  if (storyboardOnly) {
    return patchJob(id, { status: "storyboard", stage: stageText("storyboardReady"), progress: 100, error: null })
  }
  const picture = await compilePicture(run, job, story)
  return compileOnly ? finishCompile(run, picture) : finishExport(run, picture)
}

async function openVideoFile(job: JobRecord, { compileOnly = false, storyboardOnly = false }: ProductionOptions) {
  const forExport = !compileOnly && !storyboardOnly
  try {
    await prepareVideoFileJob(job, { compileOnly: compileOnly && !storyboardOnly, forExport })
  } catch (error) {
    throw forExport ? Object.assign(error as Error, { exportPreflight: true }) : error
  }
}

type Story = {
  board: Storyboard
  source: string
  settings: RunSettings
  warnings: StoryboardDiagnostic[]
  sources: PictureSources
}

async function readStory({ id, jobDir, progress }: Run, job: JobRecord, settings: RunSettings): Promise<Story> {
  await progress.report("extract", stageText("extracting"))
  // Before anything of it is read: what is edited from here on is not in the picture, or not all of it.
  const sources = await captureSources(job)
  const source = await readFile(join(jobDir, "source.txt"), "utf8")
  const stored = await readJson(join(jobDir, "storyboard.json"))
  await progress.finish("extract", { inputChars: source.length })

  await progress.report("storyboard", stageText("timing"))
  const { board, settings: implied, warnings } = prepareStoryboard(stored, source, settings)
  await patchJob(id, { importWarnings: refreshedImportWarnings(job.importWarnings ?? [], warnings) })
  await progress.finish("storyboard", { scenes: board.scenes.length })
  return { board, source, settings: { ...settings, ...implied }, warnings, sources }
}

type Picture = Awaited<ReturnType<typeof compilePicture>>

async function compilePicture(run: Run, job: JobRecord, story: Story) {
  const { id, jobDir, options, progress, compilationToken } = run
  const { board, source, settings, sources } = story
  await progress.report("audio", stageText("timing"))
  const forExport = !options.compileOnly
  const { project, warnings } = await makeFilmModel({ jobId: id, board, source, settings, forExport })
  const brandOutroRender: BrandOutroRender = {
    ...outroRenderBase(settings),
    ...outroRenderOptions({
      language: settings.language,
      board,
      env: process.env,
      style: jobOutroStyle(job, settings),
    }),
  }
  const sound = startSound(project, { jobId: id, jobDir, board, settings, brandOutroRender })
  await progress.finish("audio", { ttsMisses: 0, ttsHits: 0 })

  const compiling = compileSceneCodeProject(project, { jobId: id, jobDir, publicDir: publicDir() })
  const sceneCode = await compiling.catch(error => sound.ended.then(() => Promise.reject(error)))
  const audioPending = !forExport && !(await endsSoon(sound.ended))
  const music = audioPending ? null : await sound.finishAudio()
  const projectFile = join(jobDir, "project.json")
  await writeJson(projectFile, project)
  await writeTimelineIndex(jobDir, project, { brandOutroRender })
  const compiled = await captureSources(job)

  const at = new Date().toISOString()
  const { agentChange, agentBeforeRef: beforeRef } = options
  const afterText = await readFile(projectFile, "utf8")
  const sourceVersion = sources.state?.fingerprint
  /** Of every picture, whichever way it is delivered. */
  const facts: JobPatch = {
    title: board.title,
    audioPending,
    audioReadyAt: null,
    duration: filmLength(project) / project.fps,
    workRevision: compilationRevision({ sourceVersion, board, settings, sceneCode }),
    beforeRef: agentComparisonForCompile({ agentChange, beforeRef, afterText, compilationToken, at }),
  }
  const isStable = sourceVersion === compiled.state?.fingerprint
  const publish = (patch: JobPatch) =>
    pictureReady({ ...facts, ...patch }, { ...options, jobId: id, compilationToken, sources, isStable })
  const paramWarnings = story.warnings.filter(({ code }) => code.startsWith("PARAM_"))
  const report = () => ({
    ...filmReport({
      project,
      targetSeconds: settings.targetSeconds,
      timings: progress.timings,
      paramWarnings,
      warnings,
    }),
    ...(music && { music }),
    ...(board.soundtrack && { soundtrack: board.soundtrack }),
  })
  return { ...story, project, brandOutroRender, sceneCode, publish, report, pendingSound: audioPending ? sound : null }
}

/** A sound that comes from the cache is worth this wait: the player then starts with it instead of changing over. */
const SOUND_WAIT_MS = 150
const endsSoon = (work: Promise<unknown>) =>
  Promise.race([work.then(() => true), delay(SOUND_WAIT_MS, false, { ref: false })])

async function finishCompile(run: Run, picture: Picture): Promise<JobRecord> {
  const { id, jobDir, collaborators, compilationToken } = run
  const { project, settings, sceneCode, publish, report, warnings } = picture
  const summary = await compilationSummary(project, { jobDir, settings })
  const codeWarnings = warnings.filter(({ code }) => code.startsWith("CODE_"))
  const compilationReport = {
    ...report(),
    summary,
    sceneCode: { scenes: sceneCode.scenes, warnings: codeWarnings, runtime: null },
  }
  const published = await publish({
    status: "compiled",
    stage: stageText("compiled"),
    progress: 100,
    error: null,
    compiledAt: new Date().toISOString(),
    compilationReport,
    summary,
  })
  if (!published) return readStoredJob(id)
  await writeJson(join(jobDir, "compile-report.json"), compilationReport)
  const { scheduleVerification = scheduleJobVerification } = collaborators
  await scheduleVerification(id, compilationToken)
  await publishSound(run, picture)
  await closeRun(run)
  return readStoredJob(id)
}

/** For a picture that was published while its sound was still being mixed. */
async function publishSound({ id, jobDir, compilationToken }: Run, { project, pendingSound }: Picture): Promise<void> {
  if (!pendingSound) return
  let audioReadyAt: string | null = null
  try {
    await pendingSound.finishAudio()
    await writeJson(join(jobDir, "project.json"), project)
    audioReadyAt = new Date().toISOString()
  } finally {
    await patchJob(id, { audioPending: false, audioReadyAt }, { expectedCompilation: compilationToken })
  }
}

async function finishExport(run: Run, picture: Picture): Promise<JobRecord> {
  const { id, jobDir, options, progress, collaborators, compilationToken } = run
  const { project, board, source, settings, brandOutroRender, publish, report } = picture
  if (!(await publish({}))) return readStoredJob(id)
  const film = { jobId: id, jobDir, project, board, source, settings, brandOutroRender, progress }
  // Loaded only now: it brings the renderer with it, which a compile must not wait for.
  const { exportFilm } = await import("./film-export.ts")
  const { warnings, isLimited, ...exported } = await exportFilm(film, collaborators)
  const compiled = report()
  const isReviewAsked = settings.review !== "off" && !options.skipReview
  const full = {
    ...compiled,
    ...exported,
    warnings: [...compiled.warnings, ...warnings],
    ...(isReviewAsked && { review: UNREVIEWED }),
  }
  await writeJson(join(jobDir, "report.json"), full)
  const stage = isLimited
    ? "视频已生成，请查看质量与限制"
    : stageText(project.brandOutro ? "generatedWithOutro" : "generated")
  const done: JobPatch = { status: "done", stage, progress: 100, report: full, hasVideo: true, error: null }
  const job = await patchJob(id, done, { expectedCompilation: compilationToken })
  await closeRun(run)
  return job ?? readStoredJob(id)
}

const REVIEW_MISSING = "还不能评审整片，请自行查看成片"
const UNREVIEWED = {
  status: "unreviewed",
  score: null,
  selectedRound: null,
  rounds: [],
  repairs: [],
  reason: REVIEW_MISSING,
  remainingIssues: ["未评审", REVIEW_MISSING],
}

/** The film is there: what fails here is only logged. */
async function closeRun({ id, progress }: Run): Promise<void> {
  const { workload, timings } = progress
  await recordEstimate({ workload, timings }).catch(error => console.warn("制作耗时未能记录：", error))
  await import("../notes/job-brief.ts")
    .then(({ writeJobBrief }) => writeJobBrief(id))
    .catch(error => console.warn("作品说明未能更新：", error))
}
