// Produces the curated topic films from their committed inputs alone, and collects each with a manifest of its build.
import { copyFile, mkdir, readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import type { Storyboard } from "../../contracts/board/storyboard.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { isLocalEngine, requestedEngine } from "../../contracts/workbench/speech-engines.ts"
import { messageOf, readJson, writeJson } from "../../service/base/common.ts"
import { appDir, dataDir, publicDir, workspaceDir } from "../../service/base/disk/paths.ts"
import { exclusive } from "../../service/base/processes/processing-lock.ts"
import { mixTimelineAudio } from "../../service/narration/audio.ts"
import { type ProductionCollaborators, produce } from "../../service/production/pipeline.ts"
import { createJob } from "../../service/production/works/create-job.ts"
import { validateStoryboardDetailed } from "../../service/scenes/board/storyboard-check.ts"
import { migrateStoryboard } from "../../service/scenes/board/storyboard-migration.ts"
import { sceneModuleLookup } from "../../service/scenes/catalog/catalog.ts"
import { importSceneCodeFiles } from "../../service/scenes/compile/code-import.ts"
import { jobPath, patchJob } from "../../service/workspace/jobs/job-store.ts"
import { statusOf } from "./command.ts"
import { calibrated } from "./curated/calibrate.ts"
import {
  assertCachePath,
  type BuildManifest,
  buildProfiles,
  inputHash,
  isDefaultSampleSettings,
  isWithinBand,
  libraryDir,
  outputDir,
  type Profile,
  type Settings,
  sampleIds,
  validateId,
} from "./curated/library.ts"

export { assertCachePath, buildProfiles, inputHash, isDefaultSampleSettings, sampleIds, validateId }

/**
 * `collect` copies these one by one, so a single one that production did not leave behind makes
 * the build fail.
 */
const COLLECTED = ["preview.mp4", "project.json", "report.json", "job.json", "captions.srt", "evidence.md"]
/**
 * Fixed values, not measurements: they go into every manifest unchanged.
 */
const PRODUCTION_USAGE = {
  storyboard: "authored in assistant conversation; per-video tokens unavailable",
  pipelineAuthoringTokens: 0,
  localTtsTokens: 0,
  localRenderTokens: 0,
}

type Build = { calibrate?: boolean; profile: Profile; collaborators?: ProductionCollaborators; library: string }
type Inputs = { source: string; board: Storyboard; settings: Settings }

/**
 * The default lets a `--profile` without a value, which arrives as undefined, be refused like any
 * unknown name.
 */
const isProfile = (name = ""): name is Profile => Object.hasOwn(buildProfiles, name)
const secondsSince = (start: number) => (performance.now() - start) / 1000

export async function buildSamples(
  ids: readonly string[] = [],
  options: Partial<Omit<Build, "profile">> & { profile?: string } = {},
): Promise<BuildManifest[]> {
  const { profile = "default", library = libraryDir() } = options
  if (!isProfile(profile)) throw new Error(`Unknown sample profile: ${profile}`)
  const workspace = assertCachePath(workspaceDir(), workspaceDir())
  const [data, output] = [assertCachePath(dataDir()), assertCachePath(outputDir())]
  // Set after the paths are checked and before any job is created. They stay set for the rest of
  // the process, and child processes inherit them by default.
  Object.assign(process.env, { PXN_WORKSPACE: workspace, PXN_DATA: data })
  for (const folder of [workspace, data, output]) await mkdir(folder, { recursive: true })
  await writeJson(join(output, "build-process.json"), { pid: process.pid, startedAt: new Date().toISOString() })

  const built: BuildManifest[] = []
  // No ids means the whole library. Films are built one after another, and the first failure ends
  // the run, so `last-build.json` is written only when all of them succeeded.
  for (const id of ids.length ? ids : await sampleIds(library)) {
    built.push(await buildSample(validateId(id), { ...options, profile, library }))
  }
  await writeJson(join(output, "last-build.json"), built)
  return built
}

async function buildSample(id: string, { calibrate, profile, collaborators, library }: Build): Promise<BuildManifest> {
  const start = performance.now()
  const folder = join(library, id)
  // `implied` holds the settings that come out of migrating the storyboard. It is kept apart
  // because `inputs.settings` is hashed and may be written back to the library, and neither should
  // take it in.
  const { implied, ...inputs } = await readInputs(id, folder, profile)
  const code = await importSceneCodeFiles(inputs.board, null, { fallback: sceneModuleLookup() })
  const output = assertCachePath(join(outputDir(), id))
  await mkdir(output, { recursive: true })
  // `implied` is spread last and so wins over the committed settings, in the same order as in the
  // validation in `readInputs`.
  let job = await createJob(join(folder, "source.md"), { ...inputs.settings, ...implied }, undefined, inputs.board)
  const jobId = job.id
  await writeJson(join(jobPath(jobId), "storyboard.json"), inputs.board)
  await code.copyTo(jobPath(jobId))
  // Goes before rendering: if this attempt fails early, no manifest of a former build is left to
  // pass for its result. `force` allows for there being none.
  await rm(join(output, "build.json"), { force: true })
  await writeJson(join(output, "attempt.json"), { id, jobId, startedAt: new Date().toISOString(), pid: process.pid })

  let calibrationSeconds = 0
  if (calibrate) {
    const begun = performance.now()
    const pace = await calibrated(id, inputs.board, job, collaborators)
    // The pace goes into the inputs and into the job, so that the hash in the manifest describes
    // the settings that were rendered. `job` is replaced as well, because the log and `manifestOf`
    // read from it.
    inputs.settings = { ...inputs.settings, ...pace }
    job = await patchJob(jobId, { settings: { ...job.settings, ...pace } })
    // Only the default profile writes back. Under `fast` the settings carry another format, voice
    // and engine, which would overwrite the committed ones.
    if (profile === "default") await writeJson(join(folder, "settings.json"), inputs.settings)
    calibrationSeconds = thousandths(secondsSince(begun))
  }

  try {
    console.log(`${id}: rendering (${job.settings.speechRate} speechRate setting)`)
    const onProgress = (message: string) => console.log(`${id}: ${message}`)
    await exclusive(() => produce(jobId, { fromStoryboard: true, onProgress }, collaborators))
    // Includes calibration, as `start` lies before it, but not the collecting that follows.
    const elapsedSeconds = thousandths(secondsSince(start))
    await collect(jobId, output)
    const manifest = await manifestOf({ id, profile, elapsedSeconds, calibrationSeconds }, inputs, job)
    // Written after `collect`, so a `build.json` means that the collected files are in place.
    await writeJson(join(output, "build.json"), manifest)
    console.log(`${id}: DONE ${manifest.durationSeconds}s / ${elapsedSeconds}s elapsed`)
    // Checked after the manifest is written: a film of the wrong length keeps its `build.json` for
    // inspection, gets a `failure.json` beside it and still fails the run.
    if (!manifest.durationWithinBand) throw new Error(`${id}: duration outside ±10%`)
    return manifest
  } catch (error) {
    // Takes the path of this checkout out of the recorded message; the error that is thrown on
    // keeps it.
    const message = messageOf(error).replaceAll(appDir(), "<worktree>")
    await writeJson(join(output, "failure.json"), { id, jobId, message, elapsedSeconds: secondsSince(start) })
    throw error
  }
}

async function readInputs(id: string, folder: string, profile: Profile) {
  const source = await readFile(join(folder, "source.md"), "utf8")
  const { board, settings: implied } = migrateStoryboard(await readJson(join(folder, "storyboard.json")))
  const committed = await readJson<Settings>(join(folder, "settings.json"))
  const settings = profile === "fast" ? fastSettings(id, committed) : committed
  // Only the default profile has to match, since `fast` replaces part of the committed settings by
  // design.
  if (profile === "default" && !isDefaultSampleSettings(settings)) {
    throw new Error(`${id}: committed settings are not the default sample profile`)
  }
  const { ok, errors } = validateStoryboardDetailed(board, source, { ...settings, ...implied })
  if (!ok) throw new Error(`${id}: ${JSON.stringify(errors)}`)
  const { narration, musicFile, tts } = settings
  // Fallback must be false in so many words: a missing `tts` or `fallback` is refused too, so that
  // no other engine can step in unnoticed.
  if (!narration || musicFile || !isLocalEngine(requestedEngine({ tts })) || tts?.fallback !== false) {
    throw new Error("Samples require explicit local narration, no music and no fallback")
  }
  return { source, board: board as Storyboard, settings, implied }
}

/**
 * The profile's `engine` belongs under `tts`, so it is split off from the rest, which overrides
 * the committed fields directly. The voice follows from the id alone: one containing "-en-" gets
 * the English voice, any other the Chinese one. `fallback: false` meets the check in `readInputs`.
 */
function fastSettings(id: string, committed: Settings): Settings {
  const { engine, ...format } = buildProfiles.fast
  const voice = id.includes("-en-") ? "Samantha" : "Tingting"
  return { ...committed, ...format, voice, tts: { ...committed.tts, engine, fallback: false } }
}

async function collect(jobId: string, output: string): Promise<void> {
  for (const name of COLLECTED) await copyFile(join(jobPath(jobId), name), join(output, name))
  // Reads the copy made just above, so the copying has to come first. The narration is mixed anew
  // from it, as it is not among the collected files.
  const project = await readJson(join(output, "project.json"))
  await mixTimelineAudio(project, join(output, "narration.wav"), { publicRoot: publicDir() })
}

async function manifestOf(
  { id, profile, ...times }: Pick<BuildManifest, "id" | "profile" | "elapsedSeconds" | "calibrationSeconds">,
  { source, board, settings }: Inputs,
  { id: jobId, settings: { targetSeconds } }: JobRecord,
): Promise<BuildManifest> {
  const report = await readJson(join(jobPath(jobId), "report.json"))
  // `targetSeconds` comes from the job and so includes a calibrated value. Components are listed
  // once each, however many scenes use them, and scenes without a transition add no entry.
  return {
    id,
    profile,
    settings,
    inputSha256: inputHash(source, board, settings),
    jobId,
    generatedAt: report.generatedAt,
    ...times,
    timings: report.timings,
    targetSeconds,
    durationSeconds: report.actualSeconds,
    width: report.width,
    height: report.height,
    engine: report.tts.enginesUsed,
    voice: report.tts.voice,
    components: [...new Set(board.scenes.map(({ component }) => component.id))],
    transitions: board.scenes.flatMap(({ id: from, transition }) => (transition ? [{ from, ...transition }] : [])),
    outro: report.brandOutro,
    sourceQuotesMatched: report.sourceQuotesMatched,
    durationWithinBand: isWithinBand(report.actualSeconds, targetSeconds),
    productionUsage: PRODUCTION_USAGE,
  }
}

export const main = (args: string[]) =>
  statusOf(async () => {
    const at = args.indexOf("--profile")
    const profile = at < 0 ? "default" : args[at + 1]
    if (!isProfile(profile)) throw new Error("--profile must be default or fast")
    // Removes `--profile` with its value, so `--profile fast a` leaves `a` as the only id.
    // `toSpliced` returns a copy; `args` stays whole for the `--calibrate` test below.
    const rest = (at < 0 ? args : args.toSpliced(at, 2)).filter(arg => arg !== "--calibrate")
    const unknown = rest.filter(arg => arg.startsWith("--"))
    if (unknown.length) throw new Error(`Unknown options: ${unknown.join(", ")}`)
    await buildSamples(rest, { calibrate: args.includes("--calibrate"), profile })
  })
