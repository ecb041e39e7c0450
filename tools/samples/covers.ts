// The library's covers: one frame of the very version that the library plays, without its captions.
import { mkdir, mkdtemp, rename, rm, stat } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { parseArgs } from "node:util"
import type { VideoProject } from "../../contracts/film/project.ts"
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { readJson } from "../../service/base/common.ts"
import { isFile } from "../../service/base/disk/is-file.ts"
import { appDir, dataDir, workspaceDir } from "../../service/base/disk/paths.ts"
import { unlessMissing } from "../../service/base/disk/unless-missing.ts"
import { exclusive } from "../../service/base/processes/processing-lock.ts"
import type { SeedOptions } from "../../service/narration/seeds/narration-seed.ts"
import { produce } from "../../service/production/pipeline.ts"
import { renderJobFrame } from "../../service/render/stills/preview-frames.ts"
import { buildTimelineIndex } from "../../service/render/timeline/timeline-index.ts"
import { prepareSampleLive } from "../../service/samples/sample-live.ts"
import { builtinTemplates, type SampleEntry } from "../../service/scenes/catalog/catalog.ts"
import { catalogueFile } from "../../service/scenes/catalog/catalogue-file.ts"
import { readSampleTexts, sampleLanguages } from "../../service/scenes/catalog/sample-locale.ts"
import { getJob, jobPath } from "../../service/workspace/jobs/job-store.ts"
import { changeEntry } from "./catalogue.ts"

/**
 * Widths in pixels. drawCover divides them by the project's width to get the scale, so a new
 * aspect ratio needs its entry here.
 */
export const COVER_SIZES: Record<string, number> = { "16:9": 640, "9:16": 360, "1:1": 480 }
const FOLDER = "templates/samples/covers"

/**
 * Both times are in seconds, not frames. coverAt belongs to the entry's own language, coverAts
 * holds the other languages by their code.
 */
type Entry = SampleEntry & { cover?: string; coverAt?: number; coverAts?: Record<string, number> }
/** `language` only for a version in another language than the item's own. */
type Target = { no: string; ratio: string; entry?: Entry; language?: string; version?: true; template?: true }
type CoverOptions = { only?: readonly string[]; missing?: boolean; seedOptions?: SeedOptions }

/**
 * Serves as the file name of the cover, as the name in messages and as what `only` is matched
 * against.
 */
const nameOf = ({ no, language }: Target) => (language ? `${no}-${language}` : no)

/**
 * Lets a number be typed loosely: " s40-EN" becomes "S040-en" and "t7" becomes "T07". Samples are
 * padded to three digits, templates to two. Anything of another shape is only trimmed.
 */
function normalised(asked: string): string {
  const [, letter, digits, suffix = ""] = /^([ST])(\d+)(-[a-z]{2})?$/i.exec(asked.trim()) ?? []
  if (!letter) return asked.trim()
  return letter.toUpperCase() + digits.padStart(/s/i.test(letter) ? 3 : 2, "0") + suffix.toLowerCase()
}

/**
 * Without `only` every target is returned. A bare number matches `no` and so selects all languages
 * of it, while a name with a language selects that one version.
 */
export function coverTargets(samples: Entry[], templates: readonly { no: string }[], only?: readonly string[]) {
  const inLanguages = (target: Target, others: string[]): Target[] => [
    target,
    ...others.map(language => ({ ...target, language, version: true as const })),
  ]
  // The first target carries no language and stands for the entry's own, which is therefore
  // filtered out of the others.
  const ofSample = (entry: Entry) => {
    const others = sampleLanguages(entry).filter(language => language !== entry.language)
    return inLanguages({ no: entry.no, ratio: String(entry.ratio), entry }, others)
  }
  // Only the first tag counts, so a film that carries this tag further down does not spare its
  // template a cover.
  const hasExample = (no: string) => samples.some(one => one.tags?.[0] === "模板样片" && one.templates?.includes(no))
  const targets = [
    ...samples.filter(({ license }) => license?.verified).flatMap(ofSample),
    ...templates.flatMap(({ no }) =>
      hasExample(no) ? [] : inLanguages({ no, ratio: "16:9", template: true }, ["en"]),
    ),
  ]
  const wanted = only?.map(normalised)
  return targets.filter(target => !wanted || wanted.includes(target.no) || wanted.includes(nameOf(target)))
}

/** Late in the scene that plays at two fifths of the film, clear of its transitions. */
export function coverFrame({ scenes, outro, totalFrames }: TimelineIndex): number {
  // The outro is left out of the length: with an outro from frame 200 of 900 the target is 80, not
  // 360.
  const target = Math.floor((outro?.startFrame ?? totalFrames) * 0.4)
  // The last scene stands in when no scene ends after the target.
  const scene = scenes.find(({ endFrame }) => endFrame > target) ?? scenes[scenes.length - 1]
  const start = scene.transitionIn?.endFrame ?? scene.startFrame
  // One less, because the frame at which the closing transition starts, or the scene's exclusive
  // end, is already outside.
  const stop = (scene.transitionOut?.startFrame ?? scene.endFrame) - 1
  // The outer max matters when the transitions overlap. With start 40 and stop 30 the inner part
  // gives 30, and the result is still 40, never a frame before the opening transition has ended.
  return Math.max(start, Math.min(stop, Math.round(start + (stop - start) * 0.85)))
}

/** They keep their room in the layout. */
export const withoutCaptions = (project: VideoProject): VideoProject => ({
  ...project,
  scenes: project.scenes.map(scene => ({
    ...scene,
    captions: scene.captions.map(caption => ({ ...caption, endFrame: caption.startFrame })),
  })),
})

/**
 * Prepares the job and compiles it here instead of leaving it to a queue: `enqueue` merely notes
 * the ID. If nothing was noted, the job is used as it stands.
 */
async function compiledWork(target: Target, seedOptions?: SeedOptions): Promise<string> {
  const { no, language, entry } = target
  const queued: string[] = []
  const { jobId } = await prepareSampleLive(no, { language, seedOptions, enqueue: id => queued.push(id) })
  // A template has no entry, so its settings stay undefined and the narration check below does not
  // apply to it.
  const settings = entry && JSON.parse((await readSampleTexts(entry, language)).settingsText || "{}")
  // A narrated film must have its narration seed. Without one its timing would rest on estimated
  // silence, and the second stored as the cover's time would not fit the narrated film.
  if (settings?.narration && !(await getJob(jobId)).narrationSeed) {
    const why = "未生成封面，避免把静默估时写入带旁白的 coverAt。先恢复该语言的预置配音。"
    throw new Error(`${nameOf(target)}: 缺少有效旁白种子；${why}`)
  }
  const compile = { fromStoryboard: true, compileOnly: true, onProgress() {} }
  // Drawing the cover is the check.
  if (queued.length) await exclusive(() => produce(jobId, compile, { scheduleVerification: getJob }))
  return jobId
}

/**
 * Draws into a temporary file and moves it over the cover only after a frame without diagnostics,
 * so a failure leaves an existing cover as it was.
 */
async function drawCover(target: Target, file: string, seedOptions?: SeedOptions) {
  const { entry, language, ratio } = target
  const jobId = await compiledWork(target, seedOptions)
  const project = await readJson<VideoProject>(join(jobPath(jobId), "project.json"))
  const index = buildTimelineIndex(project)
  // A version in another language does not fall back on coverAt, since its narration gives it
  // another timing. Without a time of its own the frame is computed.
  const chosen = language ? entry?.coverAts?.[language] : entry?.coverAt
  // A chosen time past the end is held to the last frame. At 30 fps, 12.5 seconds is frame 375.
  const frame = chosen == null ? coverFrame(index) : Math.min(index.totalFrames - 1, Math.round(chosen * project.fps))
  // The temporary file lies beside the cover, so the rename stays within one file system. The
  // process ID keeps two runs from writing to the same one.
  const [output, scale] = [`${file}.${process.pid}.tmp`, COVER_SIZES[ratio] / project.width]
  try {
    const request = { jobId, project: withoutCaptions(project), frame, output, scale }
    const diagnostics = await renderJobFrame({ ...request, imageFormat: "webp" })
    if (diagnostics.length) throw new Error(`${nameOf(target)}: ${diagnostics.map(one => one.message).join("; ")}`)
    await rename(output, file)
  } finally {
    // After a successful rename there is nothing left to remove, and `force` keeps that from being
    // an error.
    await rm(output, { force: true })
  }
  // Two decimals are enough to find the frame again: frame 125 at 30 fps is stored as 4.17, and
  // 4.17 × 30 rounds back to 125.
  return { frame, seconds: Number((frame / project.fps).toFixed(2)), bytes: (await stat(file)).size }
}

export async function buildCovers({ only, missing, seedOptions }: CoverOptions = {}) {
  // Unless a workspace is given, the jobs go into a new temporary folder. With one given, PXN_DATA
  // is left untouched as well.
  if (!process.env.PXN_WORKSPACE) {
    const root = await mkdtemp(join(tmpdir(), "quenlomir-covers-"))
    Object.assign(process.env, { PXN_WORKSPACE: join(root, "workspace"), PXN_DATA: join(root, "data") })
  }
  for (const folder of [workspaceDir(), dataDir(), join(appDir(), FOLDER)]) await mkdir(folder, { recursive: true })
  // A missing catalogue counts as one without samples, so the templates still get their covers.
  const catalogue = await unlessMissing(readJson<{ samples: Entry[] }>(catalogueFile()))
  const made: { no: string; frame: number; bytes: number }[] = []
  for (const target of coverTargets(catalogue?.samples ?? [], await builtinTemplates(), only)) {
    const [name, start, { entry, language }] = [nameOf(target), performance.now(), target]
    const cover = `${FOLDER}/${name}.webp`
    if (missing && (await isFile(join(appDir(), cover)))) continue
    const { frame, seconds, bytes } = await drawCover(target, join(appDir(), cover), seedOptions)
    // Templates have no catalogue entry, so nothing is recorded for them.
    if (entry) {
      // The other languages are spread in because changeEntries replaces a field as a whole and
      // would otherwise drop their times.
      const fields = language ? { coverAts: { ...entry.coverAts, [language]: seconds } } : { cover, coverAt: seconds }
      // All versions of a sample share this one entry object. Bringing it up to date here lets the
      // next language build on the time just written instead of overwriting it.
      Object.assign(entry, await changeEntry(entry.no, fields))
    }
    const elapsed = ((performance.now() - start) / 1000).toFixed(1)
    console.log(`${name} 第 ${frame} 帧（${seconds.toFixed(2)} 秒） ${bytes} B · ${elapsed} 秒`)
    made.push({ no: name, frame, bytes })
  }
  return made
}

/**
 * `--only` takes a list separated by commas. Spaces around a name do no harm, as each is trimmed
 * later.
 */
export async function main(args: string[]): Promise<number> {
  const { values } = parseArgs({ args, options: { only: { type: "string" }, missing: { type: "boolean" } } })
  const made = await buildCovers({ only: values.only?.split(","), missing: values.missing })
  console.log(`共 ${made.length} 张，${made.reduce((sum, { bytes }) => sum + bytes, 0)} B`)
  return 0
}
