// One production of one work: from its saved storyboard to a picture that plays at once, or to an exported film.

import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import type { Storyboard } from "../../contracts/board/storyboard.ts"
import { budgetWarnings, withoutBudgetWarnings } from "../../contracts/board/storyboard-lengths.ts"
import type { StoryboardDiagnostic } from "../../contracts/board/storyboard-validation.ts"
import { contentLength, filmLength } from "../../contracts/film/film-length.ts"
import { outroRenderBase } from "../../contracts/film/outro-choice.ts"
import type { BrandOutroRender } from "../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { ReportWarning } from "../../contracts/work/job-reports.ts"
import { workKind } from "../../contracts/work/work-kind.ts"
import { readJson, writeJson } from "../base/common.ts"
import { publicDir } from "../base/disk/paths.ts"
import { stageText } from "../base/messages/ui-text-codes.ts"
import { previewTrace } from "../base/processes/preview-trace.ts"
import { currentProcessOwner } from "../base/processes/process-tree.ts"
import { fallbackWarnings } from "../narration/narration-report.ts"
import type { NarrationReport, SpeechCollaborators } from "../narration/timed-scenes.ts"
import { prepareVideoFileJob, withVideoLock } from "../outside/video-file.ts"
import { recordTelemetry } from "../privacy/telemetry.ts"
import { jobOutroStyle, outroRenderOptions } from "../render/export/outro-style.ts"
import { writeTimelineIndex } from "../render/timeline/timeline-index.ts"
import { prepareStoryboard, refreshedImportWarnings } from "../scenes/board/storyboard-check.ts"
import { jobParamSpecs } from "../scenes/code/template-meta.ts"
import { compileSceneCodeProject } from "../scenes/compile/project-compile.ts"
import { beginJobVerification, scheduleJobVerification } from "../tasks/job-verification.ts"
import { compilationRevision } from "../workspace/jobs/job-delivery.ts"
import { getJob, type JobPatch, jobPath, mutateJob, patchJob, readStoredJob } from "../workspace/jobs/job-store.ts"
import { validateSettings } from "../workspace/settings/settings-store.ts"
import { agentComparisonForCompile } from "../workspace/versions/project-versions.ts"
import type { VersionAuthor } from "../workspace/versions/versions.ts"
import { takeBackCutOffRestore } from "../workspace/versions/versions.ts"
import { compilationSummary } from "./compilation-summary.ts"
import { appendDurationCalibrationSamples } from "./estimates/duration-calibration.ts"
import { recordEstimate } from "./estimates/estimate.ts"
import { saveDurationEstimate } from "./estimates/saved-estimate.ts"
import type { RendererCollaborators } from "./film-export.ts"
import { makeFilmModel } from "./film-model.ts"
import { filmReport, withLicenseAdvice } from "./film-report.ts"
import { startSound } from "./film-sound.ts"
import { type OutsideCollaborators, prepareOutsideScenes } from "./outside-scenes.ts"
import { captureSources, type PictureSources, pictureReady } from "./picture-publish.ts"
import { type ProgressListeners, type RunProgress, trackProgress } from "./run-progress.ts"
import { type RunSettings, runSettings } from "./run-settings.ts"
import { completeBriefsForJob } from "./works/briefs.ts"

/**
 * Two flags decide how far a run goes. With storyboardOnly it ends at the checked storyboard, with
 * compileOnly at the published picture, with neither at an exported film. When both are set,
 * storyboardOnly wins, as it is tested before the picture is made.
 */
export type ProductionOptions = ProgressListeners & {
  /** From the saved storyboard, not from the work's document. */
  fromStoryboard?: boolean
  storyboardOnly?: boolean
  /** No video file is rendered. */
  compileOnly?: boolean
  /**
   * Not read in this module: it travels with the other options into pictureReady, as restoredFrom
   * does.
   */
  versionSource?: VersionAuthor
  restoredFrom?: { id: string; createdAt: string }
  /**
   * Goes with agentBeforeRef into agentComparisonForCompile, whose answer becomes the beforeRef of
   * the published record.
   */
  agentChange?: boolean
  /** The picture before the agent's change. */
  agentBeforeRef?: string
  /** This run belongs to a review of the film. */
  skipReview?: boolean
  /** Throws when the work's sources have changed since the review began. */
  reviewSourceGuard?: () => unknown
  /**
   * Reaches the run through runSettings, which gets the options whole. The settings that come out
   * of it hold for all later steps.
   */
  reviewCandidate?: RunSettings
  /** The percentage that the task has reached before this run. */
  progressFrom?: number
}

export type ProductionCollaborators = RendererCollaborators &
  OutsideCollaborators &
  SpeechCollaborators & {
    /**
     * Left out, the real scheduleJobVerification is used; startSound below has the same kind of
     * fallback.
     */
    scheduleVerification?: typeof scheduleJobVerification
    startSound?: typeof startSound
  }

/** Callers hold the processing lock. */
export async function produce(
  id: string,
  options: ProductionOptions = {},
  collaborators: ProductionCollaborators = {},
): Promise<JobRecord> {
  // A failed read gives null instead of ending the call here. runProduction reads the record again
  // without this catch, so a lasting error surfaces there and is counted as a failure.
  const found = await getJob(id).catch(() => null)
  // Counting must not cost the user a film, so a rejected count is logged and swallowed. The
  // settings are those from before the run, even if the run changes the record.
  const count = (event: Parameters<typeof recordTelemetry>[1], uses?: number) =>
    recordTelemetry(found?.settings, event, uses).catch(error => console.warn("本机计数未能记录：", error))
  // Wrapped in a function so that the whole run, with its counts, can be placed under the video
  // lock below.
  const run = async () => {
    await count("task")
    const job = await runProduction(id, options, collaborators).catch(async error => {
      await count("failure")
      throw error
    })
    await count("success")
    // The status alone does not prove a new film: compiling a video work answers its stored
    // record, which may still say "done" from an earlier export. Hence the options are asked too.
    const isDelivery = job.status === "done" && !options.compileOnly && !options.storyboardOnly && !options.skipReview
    if (!isDelivery) return job
    // The uses are the report's frames plus one for a brand outro: 12 frames with an outro count
    // as 13, and a missing report as 0.
    await count("capability", (job.report?.frames?.length ?? 0) + (job.report?.brandOutro ? 1 : 0))
    await completeBriefsForJob(id)
    return job
  }
  // The work's kind is taken from the record read before the run; an unreadable one gives null
  // here.
  return workKind(found) === "video-file" ? withVideoLock(id, run) : run()
}

/**
 * What stays the same from the first step to the last. The token names this compilation: later
 * writes to the record pass it along, so that a run which has been overtaken does not overwrite a
 * newer picture.
 */
type Run = {
  id: string
  jobDir: string
  options: ProductionOptions
  collaborators: ProductionCollaborators
  progress: RunProgress
  compilationToken: string
}

/**
 * Prepares the record, obtains the storyboard, makes the picture and hands it to finishCompile or
 * finishExport. The record is read several times on the way because the steps between change it; a
 * copy taken earlier would be stale.
 */
async function runProduction(
  id: string,
  options: ProductionOptions,
  collaborators: ProductionCollaborators,
): Promise<JobRecord> {
  const { fromStoryboard = false, storyboardOnly = false, compileOnly = false } = options
  // Comes before the first write, so a review whose sources have changed stops while the record is
  // still as it was.
  await options.reviewSourceGuard?.()
  await takeBackCutOffRestore(id)
  // The old comparison is cleared at the start and set again with the new picture's facts. A run
  // that breaks off in between leaves none that belongs to an earlier change.
  await patchJob(id, { processingOwner: currentProcessOwner(), beforeRef: null })
  const progress = trackProgress(id, { compileOnly, storyboardOnly }, options, options.progressFrom)
  previewTrace("pipeline:start", { id })

  const found = await getJob(id)
  const isVideo = workKind(found) === "video-file"
  if (isVideo) {
    // This may change the record, so what follows reads it anew instead of going on with the copy
    // in found.
    await prepareVideoSource(found, options)
    // Such a work is its video: there is nothing more to compile.
    if (compileOnly && !storyboardOnly) return readStoredJob(id)
  }
  // Left by a task that was stopped before its review: with it the film would read as unfinished for ever.
  if (found.descriptionDeliveryPending && !compileOnly) await patchJob(id, { descriptionDeliveryPending: false })
  // The token is drawn before the storyboard is read and before anything is voiced, so the whole
  // picture is made under it. A check of the picture is asked for on a compile, not on an export.
  const { compilationToken } = await beginJobVerification(id, { verify: compileOnly })
  // The check may settle the matter by itself; with isEnd its record is the run's answer and no
  // storyboard is read.
  const { job, isEnd } = await withNarrationChecked(await getJob(id), options)
  if (isEnd) return job
  const settings = runSettings(validateSettings(job.settings), options)
  await progress.plan(settings)

  const run: Run = { id, jobDir: jobPath(id), options, collaborators, progress, compilationToken }
  // A video work reads its saved storyboard even without fromStoryboard; the other kinds are then
  // written from their document.
  const story = await (fromStoryboard || isVideo ? readStory : writeStory)(run, job, settings)
  // Stops before any speech is made, so a run for the storyboard alone spends nothing on voicing.
  if (storyboardOnly) {
    return patchJob(id, { status: "storyboard", stage: stageText("storyboardReady"), progress: 100, error: null })
  }
  const picture = await compilePicture(run, job, story)
  return compileOnly ? finishCompile(run, picture) : finishExport(run, picture)
}

/**
 * One of three marks on the record is enough to ask for the check, but just when a saved
 * storyboard goes on to become a picture. Otherwise the job passes through unchanged and the
 * module for the check is not loaded.
 */
async function withNarrationChecked(job: JobRecord, { fromStoryboard, storyboardOnly }: ProductionOptions) {
  const isOfSample = job.narrationSeed || job.sampleNarrationNotice || job.narrationUpdatePending
  if (!isOfSample || !fromStoryboard || storyboardOnly) return { job, isEnd: false }
  return (await import("./seed-check.ts")).checkSeededNarration(job)
}

/**
 * Turns the two flags into three cases. Neither set means forExport; compileOnly alone means
 * compileOnly; storyboardOnly, with or without the other, makes both false.
 */
async function prepareVideoSource(job: JobRecord, { compileOnly = false, storyboardOnly = false }: ProductionOptions) {
  const forExport = !compileOnly && !storyboardOnly
  try {
    await prepareVideoFileJob(job, { compileOnly: compileOnly && !storyboardOnly, forExport })
  } catch (error) {
    // The mark is put on the thrown error itself, so its message, code and stack stay. It tells a
    // failure before the export from one during it.
    throw forExport ? Object.assign(error as Error, { exportPreflight: true }) : error
  }
}

/**
 * The settings here are the run's own, overlaid with those that the storyboard implies. The
 * importWarnings are complete, even where the record was given a shorter list.
 */
type Story = {
  board: Storyboard
  source: string
  settings: RunSettings
  warnings: StoryboardDiagnostic[]
  importWarnings: ReportWarning[]
  sources: PictureSources
}

/**
 * Takes the storyboard as it lies on disk. It reports the same two steps that authoring would
 * stand for, so the progress moves on in either case.
 */
async function readStory(run: Run, job: JobRecord, settings: RunSettings): Promise<Story> {
  const { progress } = run
  await progress.report("extract", stageText("extracting"))
  const saved = await savedStory(run, job)
  await progress.finish("extract", { inputChars: saved.source.length })
  await progress.report("storyboard", stageText("timing"))
  return checkedStory(run, job, settings, saved)
}

/**
 * Authoring leaves its result in the work's folder, and it is read back from there. Both ways thus
 * go through the same check, and the sources are captured after authoring has written them, so its
 * own writes do not look like an edit.
 */
async function writeStory(run: Run, job: JobRecord, settings: RunSettings): Promise<Story> {
  const { authorFromDocument } = await import("./authoring/document-source.ts")
  await authorFromDocument(job, settings, run.progress)
  return checkedStory(run, job, settings, await savedStory(run, job))
}

/**
 * The storyboard stays unknown until prepareStoryboard has checked it: it is plain JSON from disk.
 */
type SavedStory = Pick<Story, "source" | "sources"> & { stored: unknown }

async function savedStory({ jobDir }: Run, job: JobRecord): Promise<SavedStory> {
  // Before anything of it is read: what is edited from here on is not in the picture, or not all of it.
  const sources = await captureSources(job)
  const source = await readFile(join(jobDir, "source.txt"), "utf8")
  return { sources, source, stored: await readJson(join(jobDir, "storyboard.json")) }
}

async function checkedStory(
  { id, jobDir, progress, options }: Run,
  job: JobRecord,
  settings: RunSettings,
  saved: SavedStory,
) {
  const { stored, source, sources } = saved
  // Must come first: the scenes' parameters are checked against these specs.
  const paramSpecs = await jobParamSpecs(jobDir, stored)
  // The implied settings come from the storyboard and win over the run's in the result below.
  const { board, settings: implied, warnings } = prepareStoryboard(stored, source, settings, { paramSpecs })
  const importWarnings = refreshedImportWarnings(job.importWarnings ?? [], warnings)
  // Warnings about length are kept off the record while voicing is still to come, since
  // withMeasuredBudget judges them again by the real speech. A run that stops at the storyboard
  // gets no such second look and shows them now.
  const isVoicedNext = settings.narration && !options.storyboardOnly
  // The two writes do not depend on each other, but both must succeed before the step counts as
  // finished.
  await Promise.all([
    patchJob(id, { importWarnings: isVoicedNext ? withoutBudgetWarnings(importWarnings) : importWarnings }),
    saveDurationEstimate(jobDir, board, { ...job.settings, ...implied }),
  ])
  await progress.finish("storyboard", { scenes: board.scenes.length })
  return { board, source, settings: { ...settings, ...implied }, warnings, importWarnings, sources }
}

type Picture = Awaited<ReturnType<typeof compilePicture>>

/**
 * Makes the picture but does not deliver it. The answer carries publish and report as functions,
 * so finishCompile and finishExport can each add their own status and call them at their own time.
 * The sound is mixed beside the compiling of the scenes, which is why failures after that point
 * have to pass through afterSound.
 */
async function compilePicture(run: Run, job: JobRecord, story: Story) {
  const { id, jobDir, options, progress, compilationToken } = run
  const { board, source, sources } = story
  await progress.report("audio", stageText("timing"))
  const outside = await prepareOutsideScenes(job, board, run.collaborators)
  // What the outside scenes demand wins over the story's settings. Without such scenes the spread
  // adds nothing.
  const settings = { ...story.settings, ...outside?.format(!options.compileOnly) } as RunSettings
  const forExport = !options.compileOnly
  const voicing = followVoicing(progress)
  const speech = { ...run.collaborators, onProgress: voicing.tell }
  const film = { jobId: id, board, source, settings, forExport, speech, sceneFrames: outside?.sceneFrames }
  // The end of voicing is awaited on success and on failure alike, so no late progress write can
  // land after the next step has been reported.
  const { project, warnings, tts } = await makeFilmModel(film).finally(voicing.end)
  const brandOutroRender: BrandOutroRender = {
    ...outroRenderBase(settings),
    ...outroRenderOptions({
      language: settings.language,
      sampleLanguage: job.sampleLanguage,
      board,
      env: process.env,
      style: jobOutroStyle(job, settings),
    }),
  }
  const mix = run.collaborators.startSound ?? startSound
  // Not awaited: mixing goes on while the scene code compiles.
  const sound = mix(project, { jobId: id, jobDir, board, settings, brandOutroRender })
  await progress.finish("audio", { ttsMisses: tts?.cache.misses ?? 0, ttsHits: tts?.cache.hits ?? 0 })

  const compiling = compileSceneCodeProject(project, { jobId: id, jobDir, publicDir: publicDir() })
  // Discards the sound that is under way, then fails with the error that the compile gave, so the
  // cause is not lost.
  const afterSound = (error: unknown) => sound.discard().then(() => Promise.reject(error))
  const sceneCode = await compiling.catch(afterSound)
  const external = await outside?.compile(project, story.warnings).catch(afterSound)
  // An export waits for its sound however long it takes. A compile gives it SOUND_WAIT_MS from
  // here, after the scenes are compiled: a mix that ends within that time is delivered with the
  // picture, a longer one is left pending for publishSound.
  const audioPending = !forExport && !(await endsSoon(sound.ended))
  const music = audioPending ? null : await sound.finishAudio()
  const projectFile = join(jobDir, "project.json")
  // An export may put bars around a video. The player shows none: the notes' rectangles lie on the video itself.
  const { width, height } = job.sourceVideo ?? project
  // A copy, as the export still needs the project with its own size. For a work of 1080 by 1920
  // from a video of 1920 by 1080, the player gets 1920 by 1080.
  const played = { ...project, width, height }
  await writeJson(projectFile, played)
  await writeTimelineIndex(jobDir, played, { brandOutroRender })
  // A second look at the sources, to be compared with the one taken before the storyboard was
  // read.
  const compiled = await captureSources(job)

  const at = new Date().toISOString()
  const { agentChange, agentBeforeRef: beforeRef } = options
  // Read back as text, so the comparison gets exactly what was written to disk.
  const afterText = await readFile(projectFile, "utf8")
  const sourceVersion = sources.state?.fingerprint
  /** Of every picture, whichever way it is delivered. */
  const facts: JobPatch = {
    // A sample that is only shown keeps the name that it was given.
    ...(!job.sample && { title: board.title }),
    audioPending,
    audioReadyAt: null,
    duration: filmLength(project) / project.fps,
    importWarnings: [...withMeasuredBudget(story, project, tts), ...fallbackWarnings(tts)],
    workRevision: compilationRevision({ sourceVersion, board, settings, sceneCode, external: external?.report }),
    ...external?.facts,
    beforeRef: agentComparisonForCompile({ agentChange, beforeRef, afterText, compilationToken, at }),
  }
  // False when the user edited during the compile: read at fingerprint "a" and now at "b", the
  // picture is already behind its sources. Two missing fingerprints count as equal.
  const isStable = sourceVersion === compiled.state?.fingerprint
  // The caller's patch wins over the facts. The sources passed on are those of the first capture,
  // the ones that the picture was really made from.
  const publish = (patch: JobPatch) =>
    pictureReady({ ...facts, ...patch }, { ...options, jobId: id, compilationToken, sources, isStable })
  const paramWarnings = story.warnings.filter(({ code }) => code.startsWith("PARAM_"))
  // A function, not a value: the timings are taken when it is called, and an export calls it after
  // rendering.
  const report = () => ({
    ...filmReport({
      project,
      targetSeconds: settings.targetSeconds,
      timings: progress.timings,
      tts,
      paramWarnings,
      warnings: [...warnings, ...fallbackWarnings(tts)],
    }),
    ...(music && { music }),
    ...(external?.report && { external: external.report }),
    ...(board.soundtrack && { soundtrack: board.soundtrack }),
  })
  // The settings replace those of the story, as outside scenes may have changed them. A
  // pendingSound of null means that the music is finished and already in the report.
  return {
    ...story,
    settings,
    project,
    tts,
    brandOutroRender,
    sceneCode,
    publish,
    report,
    pendingSound: audioPending ? sound : null,
  }
}

/** A film without speech keeps what was found in its storyboard. */
function withMeasuredBudget(
  { board, settings, importWarnings }: Story,
  project: VideoProject,
  tts: NarrationReport | null,
) {
  // Sentences of 2.5 and 3.5 seconds give 6. No narration gives 0, and the early return keeps the
  // estimates.
  const speechSeconds = (tts?.sentences ?? []).reduce((sum, { durationSeconds }) => sum + durationSeconds, 0)
  if (!speechSeconds) return importWarnings
  const speech = { speechSeconds, filmSeconds: contentLength(project) / project.fps }
  // The estimated warnings are taken out before the measured ones go in, so the same scene is not
  // judged twice by different numbers.
  return [...withoutBudgetWarnings(importWarnings), ...budgetWarnings(board.scenes, settings.targetSeconds, speech)]
}

/** The stage speaks of voicing only while that is done: most compiles find every sentence in the cache. */
function followVoicing(progress: RunProgress) {
  // Both stay undefined until the first sentence has to be voiced. The ??= below then makes the
  // stage change once, however many times tell is called.
  let following: ReturnType<RunProgress["follow"]> | undefined
  let begun: Promise<void> | undefined
  return {
    tell(_message: string, share: number) {
      following ??= progress.follow("audio", stageText("voicing"))
      begun ??= progress.report("audio", stageText("voicing")).catch(error => console.warn("进度未能保存：", error))
      following.tell(share)
    },
    // If tell was never called, both entries are undefined and this resolves at once.
    end: () => Promise.all([begun, following?.settled()]),
  }
}

/** A sound that comes from the cache is worth this wait: the player then starts with it instead of changing over. */
const SOUND_WAIT_MS = 150
/**
 * A mix that ends after 40 ms answers true; one of two seconds answers false at 150 ms and goes on
 * running. With ref false the timer does not keep the process alive.
 */
const endsSoon = (work: Promise<unknown>) =>
  Promise.race([work.then(() => true), delay(SOUND_WAIT_MS, false, { ref: false })])

/**
 * The picture is published first and its sound last, so it can be watched while the mix still
 * runs. The report goes into the record along with the status, and then into its file.
 */
async function finishCompile(run: Run, picture: Picture): Promise<JobRecord> {
  const { id, jobDir, collaborators, compilationToken } = run
  const { project, settings, tts, sceneCode, publish, report, warnings } = picture
  const summary = await compilationSummary(project, { jobDir, tts, settings })
  const codeWarnings = warnings.filter(({ code }) => code.startsWith("CODE_"))
  const compilationReport = {
    ...(await withLicenseAdvice(report())),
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
  // Without a published picture the run writes no report and schedules no check. The caller gets
  // the record as it now stands.
  if (!published) return readStoredJob(id)
  previewTrace("picture:published", { jobId: id, audioPending: published.audioPending })
  await writeJson(join(jobDir, "compile-report.json"), compilationReport)
  const { scheduleVerification = scheduleJobVerification } = collaborators
  // The report is already on record and on disk, as the check adds to it. The token binds the
  // check to this picture.
  await scheduleVerification(id, compilationToken)
  await publishSound(run, picture)
  await closeRun(run, picture)
  return readStoredJob(id)
}

/** For a picture that was published while its sound was still being mixed. */
async function publishSound({ id, jobDir, compilationToken }: Run, { project, pendingSound }: Picture): Promise<void> {
  if (!pendingSound) return
  // Stays null when the sound fails. The finally below then still ends the waiting, while the
  // error goes on to the caller.
  let audioReadyAt: string | null = null
  try {
    const music = await pendingSound.finishAudio()
    await writeJson(join(jobDir, "project.json"), project)
    // Under the record's lock, as the picture's check adds to the same report meanwhile.
    await mutateJob(id, async job => {
      // Nothing is merged without music, without a report to add it to, or when another
      // compilation has taken over the record.
      if (!music || !job.compilationReport || job.compilationToken !== compilationToken) return null
      // Built from the record as read under the lock, so what the check has added by then is kept.
      const compilationReport = { ...job.compilationReport, music }
      await writeJson(join(jobDir, "compile-report.json"), compilationReport)
      return { ...job, compilationReport }
    })
    // Set after the project and the report are written, so the time stands for a sound that can
    // really be played.
    audioReadyAt = new Date().toISOString()
  } finally {
    // Bound to the token: if a newer picture has replaced this one, its own pending sound must not
    // be marked as finished.
    await patchJob(id, { audioPending: false, audioReadyAt }, { expectedCompilation: compilationToken })
  }
}

/**
 * The picture is published before the rendering begins, with its facts alone and no status. The
 * film then goes into the record under the same token, and after it comes the review, if there is
 * one.
 */
async function finishExport(run: Run, picture: Picture): Promise<JobRecord> {
  const { id, jobDir, options, progress, collaborators, compilationToken } = run
  const { project, board, source, sources, settings, brandOutroRender, publish, report } = picture
  if (!(await publish({}))) return readStoredJob(id)
  // Read after publishing, because the facts of outside scenes enter the record with it.
  const { sourceVideo } = await readStoredJob(id)
  const film = { jobId: id, jobDir, project, board, source, sourceVideo, settings, brandOutroRender, progress }
  // Loaded only now: it brings the renderer with it, which a compile must not wait for.
  const { exportFilm } = await import("./film-export.ts")
  // The warnings and isLimited are taken out here: spread into the report, the film's warnings
  // would replace those of the compile instead of joining them.
  const { warnings, isLimited, ...exported } = await exportFilm(film, collaborators)
  const compiled = await withLicenseAdvice(report())
  const full = {
    ...compiled,
    ...exported,
    warnings: [...compiled.warnings, ...warnings],
    // By these a page tells that the film is older than the picture; outside projects have only the token.
    sourceVersion: sources.state?.fingerprint ?? null,
    compilationToken,
  }
  await writeJson(join(jobDir, "report.json"), full)
  // The notice about limits goes before the usual text, even when the film has an outro.
  const stage = isLimited
    ? "视频已生成，请查看质量与限制"
    : stageText(project.brandOutro ? "generatedWithOutro" : "generated")
  // The mark of an outdated video is cleared just for works that have a source video; on others
  // the field is left untouched.
  const made: JobPatch = { report: full, hasVideo: true, ...(sourceVideo && { videoStale: false }) }
  const done: JobPatch = { status: "done", stage, progress: 100, error: null }
  // With a review the record first gets the film and later the status "done"; without one both go
  // in together.
  const isReviewed = settings.review !== "off" && !options.skipReview
  // The film is on record before its review, which may take hours and be cancelled.
  let job = await patchJob(id, isReviewed ? made : { ...made, ...done }, { expectedCompilation: compilationToken })
  // No job means that another compilation holds the record by now. Then this film is neither
  // reviewed nor marked as done.
  if (job && isReviewed) {
    const { reviewRender } = await import("./review/film-review-run.ts")
    // With finalize false the review leaves the closing status to the next line.
    await reviewRender(id, { onProgress: options.onProgress, finalize: false })
    job = await patchJob(id, done)
  }
  await closeRun(run, picture)
  return job ?? readStoredJob(id)
}

/** The film is there: what fails here is only logged. */
async function closeRun({ id, progress }: Run, { tts, settings }: Picture): Promise<void> {
  const { workload, timings } = progress
  // Each of the three steps has its own catch, so a failure in one does not keep the next from
  // running.
  await recordEstimate({ workload, timings }).catch(error => console.warn("制作耗时未能记录：", error))
  // Speech from the cache teaches nothing new about durations. Samples are added when at least one
  // sentence was really voiced.
  if (tts?.cache.misses) {
    await appendDurationCalibrationSamples(tts, { speechRate: settings.speechRate }).catch(error =>
      console.warn("配音时长未能记录：", error),
    )
  }
  // The import belongs to the chain, so a module that fails to load is logged like a failed write.
  await import("../notes/job-brief.ts")
    .then(({ writeJobBrief }) => writeJobBrief(id))
    .catch(error => console.warn("作品说明未能更新：", error))
}
