// How often a film's caption band changes. Only pixels are compared; no text is read.
import { isRecord } from "../../contracts/values.ts"
import { cli, commandLine, filterOutput, videoInfo } from "./lib.ts"
import { gaps, number, onsets, round, statistics } from "./statistics.ts"

type Band = { x: number; y: number; width: number; height: number }
type Sample = { time: number; score: number }

const DEBOUNCE_SECONDS = 0.4
const METHOD =
  "mean-absolute-luma-difference / 255; consecutive candidates <0.4s merged; includes start/end; blank bands are not recognized"
/**
 * The whitespace between the two parts may be a line break, because the filter prints a frame's
 * time on one line and its value on the next.
 */
const SAMPLE = /pts_time:([\d.e+-]+)\s+lavfi\.signalstats\.YAVG=([\d.e+-]+)/g

/**
 * Takes "x:y:w:h" from the command line or a record with named fields. In a 160x90 film,
 * 0:72:160:18 just fits, since 72 + 18 = 90, while 0:80:160:18 reaches 98 and is refused.
 */
export function parseBand(band: unknown, frame: { width: number; height: number }): Band {
  const fields = isRecord(band) ? [band.x, band.y, band.width, band.height] : []
  const given = typeof band === "string" ? band.split(":") : fields
  if (given.length !== 4) throw new Error("BAND_REQUIRES_X_Y_W_H")
  // The corner may lie at 0, but width and height must be at least 1. Fractions still pass here,
  // and the next check stops them.
  const values = given.map((value, i) => number(value, "BAND", i < 2 ? 0 : 1))
  const [x, y, width, height] = values
  if (!values.every(Number.isInteger) || x + width > frame.width || y + height > frame.height)
    throw new Error("BAND_OUTSIDE_VIDEO")
  return { x, y, width, height }
}

/**
 * For samples above the threshold at 0, 1, 1.2, 1.4, 1.8 and 3 in a film of 3 seconds, the two
 * ends are dropped and 1.2 and 1.4 join the change at 1. That leaves changes at 1 and 1.8, and
 * beats of 1, 0.8 and 1.2 seconds.
 */
export function detectBeats(samples: readonly Sample[], duration: number, diff = 0.02, debounce = DEBOUNCE_SECONDS) {
  const threshold = number(diff, "DIFF", 0, 1)
  const changing = samples.filter(({ time, score }) => time > 0 && time < duration && score > threshold)
  const times = changing.map(({ time }) => time)
  const changeTimestamps = onsets(times, number(debounce, "DEBOUNCE")).map(round)
  // The film's start and end close the first and last beat. Without a change there is still one
  // beat, as long as the film.
  return { changeTimestamps, ...statistics(gaps([0, ...changeTimestamps, duration])) }
}

export async function measureCaptions(video: string, area: unknown, rate: unknown = 5, threshold: unknown = 0.02) {
  const info = await videoInfo(video)
  const band = parseBand(area, info)
  const [fps, diff] = [number(rate, "FPS", 0.1, 120), number(threshold, "DIFF", 0, 1)]
  // The order matters: the rate is lowered and the band cut out before neighbouring frames are
  // subtracted, so a score compares two sampled frames within the band. The average luma of that
  // difference is what gets printed.
  const filters = [
    `fps=${fps},crop=${band.width}:${band.height}:${band.x}:${band.y}:exact=1,format=yuv444p`,
    "tblend=all_mode=difference,signalstats,metadata=mode=print:key=lavfi.signalstats.YAVG:file=-",
  ]
  const printed = await filterOutput(video, filters.join(","), "error")
  const samples = [...printed.matchAll(SAMPLE)].map(([, time, luma]) => ({
    time: round(Number(time)),
    score: Number(luma) / 255,
  }))
  const durationSeconds = round(info.durationSeconds)
  // A difference needs two frames, so a very short film may rightly give no samples. At 5 fps,
  // silence counts as a failure from 0.4 seconds on.
  if (!samples.length && durationSeconds >= 2 / fps) throw new Error("CAPTION_DIFFERENCE_SAMPLES_MISSING")
  const beats = detectBeats(samples, durationSeconds, diff)
  return { durationSeconds, band, fps, diff, debounceSeconds: DEBOUNCE_SECONDS, method: METHOD, ...beats, samples }
}

export const main = (args: string[]) =>
  cli(() => {
    const usage = "captions <video> --band x:y:w:h [--fps 5] [--diff 0.02]"
    const { subject, options } = commandLine(args, usage, ["band", "fps", "diff"])
    return measureCaptions(subject, options.band, options.fps, options.diff)
  })
