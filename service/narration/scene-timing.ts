// How long a scene lasts apart from what is said in it.
import { mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import type { ClipMediaAsset } from "../../contracts/film/project.ts"
import { throughPending } from "../base/disk/pending.ts"
import type { RenderBoard, RenderSettings } from "../scenes/board/registry.ts"
import { SAMPLE_RATE } from "./audio.ts"
import { speechSamples, wavHeader } from "./wav.ts"

type Scene = RenderBoard["scenes"][number]
type ClipReference = { assetId?: string; startSeconds?: number; endSeconds?: number; maxSeconds?: number }
type Holds = Partial<Pick<RenderSettings, "sceneHolds">>

type ClipWindow = {
  startSeconds: number
  endSeconds: number
  durationSeconds: number
  maxSeconds: number
  warning?: string
}

const DEFAULT_GAP = 0.25
const SHORTEST_SECONDS = 5
const CHARACTERS_PER_SECOND = 4.5
const READING_START = 1.2

/** The silence between two sentences of a scene. */
export const sentenceGapSeconds = ({ sentenceGapSeconds }: { sentenceGapSeconds?: number }): number =>
  sentenceGapSeconds ?? DEFAULT_GAP

/** A silence of whole samples; `seconds` is its exact length. */
export async function pauseWav(folder: string, seconds: number): Promise<{ file: string; seconds: number }> {
  // Rounding can move the length slightly, so the answer is worked back from the samples and a
  // caller can add up times without drift. The file is named by its sample count, which lets
  // requests that round alike share one file.
  const samples = Math.round(seconds * SAMPLE_RATE)
  const file = join(folder, `pause-${samples}.wav`)
  if (!(await speechSamples(file))) {
    await mkdir(folder, { recursive: true })
    // Two zero bytes for each sample make 16-bit silence.
    const silence = [wavHeader({ samples }), Buffer.alloc(samples * 2)]
    await throughPending(file, `${file}.${process.pid}.tmp`, pending => writeFile(pending, silence))
  }
  return { file, seconds: samples / SAMPLE_RATE }
}

/**
 * Only own keys count, so a scene whose id happens to be the name of something on Object.prototype
 * still gets 0.
 */
export const holdOf = ({ sceneHolds = {} }: Holds, id: string): number =>
  Object.hasOwn(sceneHolds, id) ? sceneHolds[id] : 0

/** The frames of a scene that no voice times: of its clip, as it says itself, or as long as its words take to read. */
export function silentSceneFrames(scene: Scene, settings: Holds & { fps: number }, clipSeconds?: number): number {
  const { id, durationMode = "narration", fixedSeconds } = scene
  const ownSeconds = { clip: clipSeconds, fixed: fixedSeconds, narration: readingSeconds(scene) }
  const seconds = ownSeconds[durationMode]
  // Written as a negation so that undefined, NaN, zero and negative lengths are all refused. That
  // covers a clip scene called without clipSeconds and a fixed scene without fixedSeconds.
  if (!(Number.isFinite(seconds) && seconds! > 0)) throw refusal("SCENE_LENGTH_INVALID", { params: { sceneId: id } })
  // A clip gets no hold, as its scene lasts exactly as long as the part shown: 2 seconds at 30 fps
  // are 60 frames.
  const hold = durationMode === "clip" ? 0 : holdOf(settings, id)
  // Rounded up, so that a scene is not cut short by a fraction of a frame.
  return Math.ceil((seconds! + hold) * settings.fps)
}

function readingSeconds({ title, bullets = [], nodes = [], diagram }: Scene): number {
  const labels = (diagram?.nodes ?? []).map(({ label }) => label)
  // Spreading the joined string counts code points, so a rare character made of a surrogate pair
  // counts once.
  const characters = [...[title, ...bullets, ...nodes, ...labels].join("")].length
  // Ten characters would take 10 / 4.5 + 1.2 = 3.4 seconds and are raised to 5.
  return Math.max(SHORTEST_SECONDS, characters / CHARACTERS_PER_SECOND + READING_START)
}

/** The part of a video that a scene shows. */
export function clipWindow(
  clip: ClipReference | null | undefined,
  media: Pick<ClipMediaAsset, "durationSeconds" | "sourceVideo"> | null | undefined,
): ClipWindow {
  if (!clip?.assetId || !media) throw refusal("CLIP_MEDIA_REQUIRED")
  const { startSeconds = 0 } = clip
  // A source video is limited only by its own length, and a maxSeconds on its clip is ignored.
  const maxSeconds = media.sourceVideo ? media.durationSeconds : (clip.maxSeconds ?? 30)
  if (!media.sourceVideo && maxSeconds !== 30 && maxSeconds !== 60) {
    throw refusal("CLIP_LIMIT_INVALID")
  }
  // Without an end, the part runs to the limit or to the end of the video, whichever comes first:
  // a start of 40 in a video of 45 seconds ends at 45, not 70.
  const endSeconds = clip.endSeconds ?? Math.min(media.durationSeconds, startSeconds + maxSeconds)
  const areTimes = Number.isFinite(startSeconds) && Number.isFinite(endSeconds)
  // The 0.05 seconds let through an end that was rounded a little past the measured duration.
  if (!areTimes || startSeconds < 0 || endSeconds <= startSeconds || endSeconds > media.durationSeconds + 0.05) {
    throw refusal("CLIP_RANGE_INVALID")
  }
  const durationSeconds = endSeconds - startSeconds
  if (durationSeconds > maxSeconds + 0.01) throw refusal("CLIP_RANGE_TOO_LONG", { params: { limit: maxSeconds } })
  const isWidened = !media.sourceVideo && maxSeconds === 60
  return {
    startSeconds,
    endSeconds,
    durationSeconds,
    maxSeconds,
    ...(isWidened && { warning: "已明确放宽视频单段上限到 60 秒" }),
  }
}
