// Where a film cuts: the frames whose scene-change score exceeds a threshold.
import { cli, commandLine, filterOutput, videoInfo } from "./lib.ts"
import { gaps, median, number, onsets, round } from "./statistics.ts"

const BURST_SECONDS = 0.4

/**
 * A missing option arrives as undefined and takes the default levels. "0.1," is refused because
 * its second part is blank.
 */
export async function measureCuts(video: string, given: string | readonly number[] = [0.035, 0.18]) {
  const levels = (typeof given === "string" ? given.split(",") : given).map(one => number(one, "THRESHOLD", 0, 1))
  // Levels are compared after conversion to numbers, so "0.1,0.10" counts as a duplicate.
  if (!levels.length || new Set(levels).size < levels.length) throw new Error("INVALID_THRESHOLDS")
  const { durationSeconds } = await videoInfo(video)
  const thresholds = []
  // Awaiting inside the loop makes the passes follow one another; each threshold decodes the film
  // anew.
  for (const threshold of levels) thresholds.push(await cutsAbove(video, threshold))
  return { durationSeconds: round(durationSeconds), thresholds, intervalBasis: "between-detected-cuts" }
}

/**
 * The select filter lets through just the frames that score above the threshold, so each printed
 * time is a detected cut. With fewer than two of them there is no interval to take a median of,
 * and the median is null.
 */
async function cutsAbove(video: string, threshold: number) {
  const filter = `select='gt(scene,${threshold})',metadata=mode=print:key=lavfi.scene_score:file=-`
  const printed = await filterOutput(video, filter, "info")
  const timestamps = [...printed.matchAll(/pts_time:([\d.e+-]+)/g)].map(([, time]) => round(Number(time)))
  // Each hit is measured against the hit before it, not against the start of its burst: 2, 2.3 and
  // 2.6 form one burst at 2, though it spans 0.6 seconds.
  const burstTimestamps = onsets(timestamps, BURST_SECONDS)
  return {
    threshold,
    timestamps,
    count: timestamps.length,
    medianIntervalSeconds: median(gaps(timestamps)),
    burstDebounceSeconds: BURST_SECONDS,
    burstTimestamps,
    burstCount: burstTimestamps.length,
    burstMedianIntervalSeconds: median(gaps(burstTimestamps)),
  }
}

export const main = (args: string[]) =>
  cli(() => {
    const { subject, options } = commandLine(args, "cuts <video> [--thresholds 0.035,0.18]", ["thresholds"])
    return measureCuts(subject, options.thresholds)
  })
