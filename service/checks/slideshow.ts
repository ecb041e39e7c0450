// How much a film plays like still text cards, cut hard one after another. A reminder that never fails a delivery.
import { join } from "node:path"
import { sceneKind } from "../../contracts/code/scene-kind.ts"
import { getTimelineSegments } from "../../contracts/film/compile-transitions.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import type { TimelineSegment } from "../../contracts/film/transitions.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import { type Rect, sceneLayout } from "../../picture/components/layout.ts"
import { codeParams, moduleSource } from "./check-context.ts"
import { cutsReport } from "./cuts.ts"
import { type GreyFrame, motionDifference, motionFrames, sampleMotion } from "./slideshow/motion.ts"
import { slideshowRules } from "./slideshow/rules.ts"
import { textOnlySource } from "./slideshow/text-only.ts"

/**
 * Rates a film from 0 to 100 by how still, repetitive and text-heavy its scenes are.
 * checkSlideshow builds one row for each scene, in the order of the project's scenes and segments,
 * and countStillPairs then fills in the pair counts of those same rows, so stillness can be worked
 * out only after it. scoreSlideshow weighs the resulting shares. A share that is null widens the
 * score range instead of counting as zero, and attachSlideshow turns a failed check into an
 * unavailable result.
 */
export { motionDifference, motionFrames, slideshowRules, textOnlySource }

type SceneRow = {
  sceneId: string
  seconds: number
  segment: TimelineSegment
  /** Equal for scenes that are laid out alike. */
  key: string | null
  /** Whether it is text only; null where that is not known. */
  text: boolean | null
  /**
   * In pixels of the film, not of the samples; motion outside it is not counted.
   */
  box: Rect
  /** The pairs of samples that were compared, and those of them in which nothing moved. */
  pairs: number
  still: number
}

/** Shares from 0 to 1; null where the observation could not be made. */
type Observations = Partial<Record<"repeatedLayout" | "stillness" | "textOnly", number | null>> & {
  allHardCuts?: boolean | null
}

/** Of a measure that could not run at all, only the fields that are not optional remain. */
export type SlideshowReport = Partial<ReturnType<typeof scoreSlideshow>> & {
  schemaVersion?: 1
  tier: "style"
  status: "warning" | "measured" | "unavailable"
  score: number | null
  complete: boolean
  rules?: typeof slideshowRules
  measurements?: SceneRow[]
  skips: string[]
}

/** Transitions move the picture, so that much at either end of a scene is left out. */
const EDGE_SECONDS = 0.5

export async function checkSlideshow(jobDir: string, project: VideoProject): Promise<SlideshowReport> {
  const segments = getTimelineSegments(project)
  const rows = await Promise.all(project.scenes.map((scene, i) => sceneRow(jobDir, project, scene, segments[i])))
  // Too few samples and a failed decode get different skip codes, and both leave stillness null. A
  // rejection from sceneRow is not caught here and reaches the caller.
  const pixelSkip = await countStillPairs(join(jobDir, "preview.mp4"), project, rows).then(
    isCovered => (isCovered ? null : "PIXEL_COVERAGE_INCOMPLETE"),
    () => "VIDEO_MOTION_UNAVAILABLE",
  )
  // Dividing by pairs is sound here because countStillPairs answers true only when every row has
  // at least one pair.
  const stillness = pixelSkip ? null : shareOfTime(rows, ({ still, pairs }) => still / pairs)
  // One unknown scene makes the whole share null; Number(null) would otherwise count it as a scene
  // that is not text only.
  const textOnly = rows.some(({ text }) => text === null) ? null : shareOfTime(rows, ({ text }) => Number(text))
  const repeatedLayout = repeatedShare(rows)
  const scored = scoreSlideshow({ repeatedLayout, stillness, textOnly, allHardCuts: isCutHardThroughout(project) })
  const skips = [pixelSkip, textOnly === null && "TEXT_ONLY_UNMEASURED", repeatedLayout === null && "LAYOUT_UNMEASURED"]
  // The low end decides, so missing observations alone cannot raise a warning, yet an incomplete
  // score can. With only repeatedLayout missing and the rest at 1, the range is 75 to 100 and the
  // warning stands.
  const isWarning = scored.scoreRange[0] >= slideshowRules.warningScore
  return {
    schemaVersion: 1,
    tier: "style",
    status: isWarning ? "warning" : scored.complete ? "measured" : "unavailable",
    ...scored,
    rules: slideshowRules,
    measurements: rows,
    skips: skips.filter(reason => typeof reason === "string"),
  }
}

async function sceneRow(jobDir: string, project: VideoProject, scene: TimedScene, segment: TimelineSegment) {
  const module = scene.code?.module ?? codeParams(scene).module
  // Layout and variant become part of the key, so the same module with another variant is no
  // repeat. A clip without a module gets the shared key "clip", and two such clips in a row do
  // count as one.
  const { layout = null, variant = null } = scene.code?.params ?? codeParams(scene).props ?? {}
  const isClip = Boolean(scene.clip) || sceneKind(project, scene) === "clip"
  const source = await moduleSource(jobDir, module)
  return {
    sceneId: scene.id,
    seconds: scene.durationInFrames / project.fps,
    segment,
    key: module ? JSON.stringify([module, layout, variant]) : isClip ? "clip" : null,
    text: isClip ? false : source === null ? null : textOnlySource(source),
    box: scene.code?.layout?.content ?? sceneLayout(project, {}, scene.captions, project.presenter).content,
    pairs: 0,
    still: 0,
  } satisfies SceneRow
}

/** Fills in the rows' counts, and answers whether the samples speak for the whole film. */
async function countStillPairs(video: string, project: VideoProject, rows: SceneRow[]): Promise<boolean> {
  const { frames, seconds } = await sampleMotion(video, project)
  for (const row of rows) {
    const ratios = movingRatios(row, frames, project)
    row.pairs = ratios.length
    // Strictly below the limit: a pair at exactly 0.005 counts as moving.
    row.still = ratios.filter(ratio => ratio < slideshowRules.movingPixelRatio).length
  }
  const end = rows.at(-1)?.segment.end ?? 0
  const sampled = frames.length / slideshowRules.sampleFps
  // For 300 frames at 30 fps this asks for a stream of at least 299 / 30 seconds and at least 19
  // samples. A duration that could not be read is NaN, which fails the comparison.
  const isWhole = seconds >= (end - 1) / project.fps && sampled >= end / project.fps - EDGE_SECONDS
  return end > 0 && isWhole && rows.every(({ pairs }) => pairs > 0)
}

function movingRatios({ segment, box }: SceneRow, frames: GreyFrame[], film: VideoProject): number[] {
  const { sampleFps } = slideshowRules
  // Each sample is compared with the one before it, so the extra 1 keeps that earlier sample past
  // the edge too. A scene from frame 60 to 180 at 30 fps gives first 6 and end 11: five pairs,
  // from samples 5 to 10.
  const first = Math.ceil((segment.start / film.fps + EDGE_SECONDS) * sampleFps) + 1
  const end = Math.min(frames.length, Math.floor((segment.end / film.fps - EDGE_SECONDS) * sampleFps))
  const ratios: number[] = []
  for (let i = first; i < end; i++) {
    const { data, width, height } = frames[i]
    const { changedRatio } = motionDifference(frames[i - 1].data, data, width, height, box, film.width, film.height)
    // Null means that no sample pixel lies inside the box; such a pair is left out rather than
    // taken for still.
    if (changedRatio !== null) ratios.push(changedRatio)
  }
  return ratios
}

/**
 * Weighs each scene by its length: 6 seconds at 0.5 and 2 seconds at 1 give 5 / 8 = 0.625.
 */
function shareOfTime(rows: SceneRow[], shareOf: (row: SceneRow) => number): number | null {
  const total = rows.reduce((sum, { seconds }) => sum + seconds, 0)
  return total > 0 ? rows.reduce((sum, row) => sum + row.seconds * shareOf(row), 0) / total : null
}

function repeatedShare(rows: SceneRow[]): number | null {
  if (rows.some(({ key }) => key === null)) return null
  if (rows.length < 2) return 0
  // After slice(1) the index points at the preceding row. Keys A, A, B, A give one repeat over
  // three boundaries; the last A does not count, as only neighbours are compared.
  return rows.slice(1).filter(({ key }, index) => key === rows[index].key).length / (rows.length - 1)
}

function isCutHardThroughout(project: VideoProject): boolean | null {
  const { diagnostics, measurements } = cutsReport(project)
  if (diagnostics.some(({ code }) => code === "CUTS_DATA_INVALID")) return null
  // A film without boundaries is not cut hard, so a single scene gives false.
  return measurements.boundaryCount > 0 && measurements.hardCutCount === measurements.boundaryCount
}

/** An observation that is missing widens the range by its weight. */
export function scoreSlideshow(observations: Observations) {
  const { repeatedLayout = null, stillness = null, textOnly = null, allHardCuts = null } = observations
  // Hard cuts add points only as far as the picture is still, so stillness can carry up to 40 + 15
  // points in such a film.
  const hardCutsWithoutMotion = allHardCuts === null || stillness === null ? null : allHardCuts ? stillness : 0
  const observed: Record<string, number | null> = { repeatedLayout, stillness, textOnly, hardCutsWithoutMotion }
  let low = 0
  let missing = 0
  const dimensions = Object.entries(slideshowRules.weights).map(([id, weight]) => {
    const ratio = observed[id]
    if (ratio === null) missing += weight
    else low += Math.min(1, Math.max(0, ratio)) * weight
    return { id, weight, ratio: ratio === null ? null : thousandths(ratio) }
  })
  const points = Math.round(low)
  // With repeatedLayout 0.5, textOnly 1 and stillness null, low is 32.5 and missing is 40 + 15,
  // which gives the range 33 to 88 and no score.
  return { score: missing ? null : points, scoreRange: [points, points + missing], complete: !missing, dimensions }
}

/**
 * Changes the report in place. The text is appended, so a second call would add a second line.
 */
export async function attachSlideshow(
  report: { qualityAndLimits: string; slideshow?: SlideshowReport },
  jobDir: string,
  project: VideoProject,
): Promise<void> {
  const slideshow = await checkSlideshow(jobDir, project).catch((): SlideshowReport => {
    return {
      status: "unavailable",
      tier: "style",
      score: null,
      complete: false,
      skips: ["SLIDESHOW_INPUT_UNAVAILABLE"],
    }
  })
  const { score, scoreRange, status } = slideshow
  report.slideshow = slideshow
  // A score of 0 is still printed, since only null or undefined falls through to the range.
  report.qualityAndLimits += `\n幻灯片化风险：${score ?? scoreRange?.join("～") ?? "缺测"}/100；${status}（仅提醒）。`
}
