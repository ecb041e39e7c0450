// The rules between a timed narration and the film: how long it becomes, whether that is allowed, and what is said about
// it.

import { refusal } from "../../contracts/failure.ts"
import {
  absoluteCaptions,
  getTimelineSegments,
  type TransitionNotice,
} from "../../contracts/film/compile-transitions.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import { stillFrame } from "../../contracts/film/still-frame.ts"
import type { CompiledTimeline } from "../../contracts/film/transitions.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { BRAND_OUTRO_CONFIG } from "../base/outro-config.ts"
import type { RenderBoard, RenderSettings } from "../scenes/board/registry.ts"

export type BrandOutro = NonNullable<VideoProject["brandOutro"]>
/**
 * The same three lengths in frames and in seconds. The total is content plus outro, and the outro
 * counts are 0 when brandOutro is absent.
 */
type TimelinePlan = {
  brandOutro?: BrandOutro
  contentDurationInFrames: number
  outroDurationInFrames: number
  totalDurationInFrames: number
  contentSeconds: number
  outroSeconds: number
  totalSeconds: number
}
export type SceneStill = { scene: string; frame: number; file: string }
type CompilationReport = {
  voiceMuted?: true
  timeline?: CompiledTimeline
  transitionNotices?: TransitionNotice[]
}

type OutroSettings = {
  fps: number
  brandOutro?: VideoSettings["brandOutro"]
  brandOutroCustom?: unknown
  brandOutroMadeWith?: boolean
}
type Model = Pick<VideoProject, "scenes" | "timeline">

/** The user's own outro and the product's are drawn to this length, whatever the variant says. */
const DRAWN_OUTRO_SECONDS = 4.9
/** Encoding may add a little to a film. */
export const BUDGET_MARGIN = 0.15

/**
 * Looks the chosen variant up in the configuration and turns its length into whole frames.
 * Undefined means that no outro is wanted; an id the configuration does not list is refused
 * instead of being dropped silently.
 */
export function getBrandOutro(settings: OutroSettings): BrandOutro | undefined {
  const { fps, brandOutro, brandOutroCustom, brandOutroMadeWith } = settings
  if (!brandOutro || brandOutro === "off") return undefined
  const variant = BRAND_OUTRO_CONFIG.variants.find(({ id }) => id === brandOutro)
  if (!variant) throw refusal("BRAND_OUTRO_UNSUPPORTED")
  // An own outro or the made-with one replaces the variant's own duration; otherwise the
  // configured seconds count.
  const seconds = brandOutroCustom || brandOutroMadeWith ? DRAWN_OUTRO_SECONDS : variant.durationSeconds
  const { id, version } = variant as Pick<BrandOutro, "version"> & { id: BrandOutro["variant"] }
  // Rounded down, so the outro never exceeds its seconds: 25 fps × 4.9 is 122.5 and becomes 122
  // frames.
  return { variant: id, version, durationInFrames: Math.floor(fps * seconds) }
}

/** Transitions are not known here: those that overlap make the compiled film shorter. */
export function getTimelinePlan(
  scenes: readonly Pick<TimedScene, "durationInFrames">[],
  settings: OutroSettings,
): TimelinePlan {
  const brandOutro = getBrandOutro(settings)
  // No scenes give 0 frames, so the sum needs no special case.
  const contentDurationInFrames = scenes.reduce((sum, { durationInFrames }) => sum + durationInFrames, 0)
  const outroDurationInFrames = brandOutro?.durationInFrames ?? 0
  const totalDurationInFrames = contentDurationInFrames + outroDurationInFrames
  // The seconds are derived from the summed frames and not added up themselves, so they agree with
  // the frame counts: 1047 / 30 is 34.9.
  return {
    ...(brandOutro && { brandOutro }),
    contentDurationInFrames,
    outroDurationInFrames,
    totalDurationInFrames,
    contentSeconds: contentDurationInFrames / settings.fps,
    outroSeconds: outroDurationInFrames / settings.fps,
    totalSeconds: totalDurationInFrames / settings.fps,
  }
}

/**
 * Hands the plan back unchanged when it fits, so a caller can go on with the result, and throws a
 * refusal otherwise.
 */
export function validateTimelineBudget<Plan extends TimelinePlan>(
  plan: Plan,
  { maxDurationSeconds }: { maxDurationSeconds?: number | null },
): Plan {
  const { contentSeconds, outroSeconds, totalSeconds, brandOutro } = plan
  // Zero, null and undefined mean no limit. A limit of 35 admits at most 34.85 seconds, which
  // leaves the margin for encoding.
  if (!maxDurationSeconds || totalSeconds <= maxDurationSeconds - BUDGET_MARGIN) return plan
  // Rounded for the message only; the comparison above uses the exact seconds.
  const [content, outro, total] = [contentSeconds, outroSeconds, totalSeconds].map(seconds => seconds.toFixed(1))
  const limit = maxDurationSeconds
  // Only a film with an outro gets the message that names content and outro separately.
  throw brandOutro
    ? refusal("FILM_TOO_LONG_WITH_OUTRO", { params: { content, outro, total, limit } })
    : refusal("FILM_TOO_LONG", { params: { total, limit } })
}

type BoardScene = RenderBoard["scenes"][number]

/**
 * All three are needed: nothing but blanks to say, a fixed length, and a number above zero. A
 * silent scene without a usable length goes to timeSpoken like the others.
 */
const isPureVisual = ({ narration, durationMode, fixedSeconds }: BoardScene) =>
  !narration?.trim() && durationMode === "fixed" && typeof fixedSeconds === "number" && fixedSeconds > 0

/** Scenes without a word to say last as long as they ask for; only the others are voiced. */
export async function timeScenesWithPureVisual<Board extends Pick<RenderBoard, "scenes">>(
  board: Board,
  settings: { fps: number } & Partial<Pick<RenderSettings, "narration" | "sceneHolds">>,
  timeSpoken: (board: Board) => Promise<TimedScene[]>,
): Promise<TimedScene[]> {
  const { fps, narration, sceneHolds = {} } = settings
  const spoken = board.scenes.filter(scene => !isPureVisual(scene))
  // With narration off, or with no silent scene, the board goes through whole and timeSpoken
  // decides every length.
  if (!narration || spoken.length === board.scenes.length) return timeSpoken(board)

  // A board of silent scenes alone makes no call at all.
  const timed = spoken.length ? await timeSpoken({ ...board, scenes: spoken }) : []
  // The timed scenes are dealt out one by one in board order, so timeSpoken must answer exactly
  // one scene for each it was given, in the same order. One too few would leave undefined in the
  // result.
  const next = timed.values()
  return board.scenes.map(scene => {
    if (!isPureVisual(scene)) return next.next().value as TimedScene
    // A hold is added to the fixed length: 3 seconds with a hold of 1.5 become 4.5, or 135 frames
    // at 30 fps.
    const seconds = scene.fixedSeconds! + (sceneHolds[scene.id] ?? 0)
    // Rounded up, so a scene is never shorter than it asked for: 3.01 seconds at 30 fps are 90.3
    // frames and become 91.
    return { ...scene, sentences: [], audioSrc: "", captions: [], durationInFrames: Math.ceil(seconds * fps) }
  })
}

/**
 * Picks one frame per scene, counted from the start of the film. Segments and scenes are matched
 * by index, and the file number comes from the position, not the id: the first is scene-01.jpg,
 * the hundredth scene-100.jpg.
 */
export function getSceneThumbnailFrames(model: Model): SceneStill[] {
  const segments = getTimelineSegments(model)
  return model.scenes.map(({ id, durationInFrames }, i) => ({
    scene: id,
    frame: stillFrame(segments[i].start, segments[i].start + durationInFrames),
    file: `scene-${String(i + 1).padStart(2, "0")}.jpg`,
  }))
}

export function getCompilationReport(
  model: Pick<VideoProject, "voiceMuted" | "timeline"> & { transitionNotices?: TransitionNotice[] },
): CompilationReport {
  const { voiceMuted, timeline, transitionNotices } = model
  // Only what there is to tell becomes a key, so a film without anything special yields an empty
  // object.
  return {
    ...(voiceMuted && { voiceMuted }),
    ...(timeline && { timeline }),
    ...(transitionNotices?.length && { transitionNotices }),
  }
}

/** The text of captions.srt. */
export function toSrt(model: Model & Pick<VideoProject, "fps">): string {
  // Rounded to whole milliseconds before the stamp is split, so that a carry reaches the seconds
  // and minutes. At 30 fps frame 12 is 400 ms and frame 1 is 33 ms.
  const stamp = (frame: number) => srtStamp(Math.round((frame / model.fps) * 1000))
  return absoluteCaptions(model)
    .map(({ text, start, end }, i) => `${i + 1}\n${stamp(start)} --> ${stamp(end)}\n${text}\n`)
    .join("\n")
}

/**
 * Writes hours:minutes:seconds,milliseconds. 3,725,250 ms give 1 hour, 62 % 60 = 2 minutes, 3725 %
 * 60 = 5 seconds and 250, so 01:02:05,250.
 */
function srtStamp(milliseconds: number): string {
  // Hours have no wrap: a remainder by infinity leaves the number as it is, so 100 hours stay 100.
  const part = (unit: number, wrap = Number.POSITIVE_INFINITY) =>
    String(Math.floor(milliseconds / unit) % wrap).padStart(2, "0")
  const rest = String(milliseconds % 1000).padStart(3, "0")
  return `${part(3_600_000)}:${part(60_000, 60)}:${part(1000, 60)},${rest}`
}
