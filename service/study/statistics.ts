/*
 * Turns moments and lengths in seconds into the rounded figures that a study stores. Detected
 * times are first thinned by onsets, then gaps makes lengths of them, and statistics sums those
 * up; a project's beat lengths go to statistics directly. Values from outside pass through number,
 * which throws a code built from its label. No state is kept, and the lists passed in aren't
 * changed.
 */
import { median as exactMedian } from "../base/median.ts"

const BIN_SECONDS = 0.5

export const round = (value: number): number => Number(value.toFixed(4))

export function number(value: unknown, label: string, min = 0, max = Number.POSITIVE_INFINITY): number {
  // Number("") is 0, so blank text is turned into NaN first and refused instead of passing as
  // zero.
  const given = typeof value === "number" || (typeof value === "string" && value.trim()) ? Number(value) : Number.NaN
  if (!Number.isFinite(given) || given < min || given > max) throw new Error(`INVALID_${label}`)
  return given
}

const ascending = (values: readonly number[]) => values.toSorted((a, b) => a - b)

/**
 * The slice shifts the index by one, so times[i] is the moment before. One time or none gives an
 * empty list.
 */
export const gaps = (times: readonly number[]) => times.slice(1).map((time, i) => time - times[i])

export function median(values: readonly number[]): number | null {
  const middle = exactMedian(values)
  return middle === null ? null : round(middle)
}

/** The first of each run of times that follow one another more closely than `window`. */
export const onsets = (times: readonly number[], window: number) =>
  times.filter((time, i) => i === 0 || time - times[i - 1] >= window - 1e-8)

export function statistics(given: readonly number[]) {
  const durations = given.map(duration => number(duration, "DURATION"))
  const sorted = ascending(durations)
  // Takes a value that really occurs, by nearest rank: of ten lengths P90 is the ninth, of three
  // it is the longest, since 2.7 rounds up to 3.
  const ranked = (share: number) => (sorted.length ? round(sorted[Math.ceil(share * sorted.length) - 1]) : null)
  const bins = new Map<number, number>()
  for (const duration of sorted) {
    // The tiny addition keeps a length that arithmetic left just below a border in the upper bin.
    // A length of 1.5 falls into 1.5 to 2. Walking the sorted list puts the bins in rising order,
    // and empty ones don't appear.
    const bin = Math.floor((duration + 1e-9) / BIN_SECONDS)
    bins.set(bin, (bins.get(bin) ?? 0) + 1)
  }
  return {
    beatCount: durations.length,
    durations: durations.map(round),
    medianSeconds: median(durations),
    p90Seconds: ranked(0.9),
    maxSeconds: ranked(1),
    histogram: [...bins].map(([bin, count]) => ({
      fromSeconds: bin * BIN_SECONDS,
      toSeconds: (bin + 1) * BIN_SECONDS,
      count,
    })),
  }
}
