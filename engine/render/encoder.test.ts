/*
 * Pins the timescale for common frame rates, because film parts only join when they count time
 * alike.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { timescale } from "./encoder.ts"

test("a film's parts go on counting time as those that were kept from earlier films", () => {
  // 25 doubles eleven times to 51200, the first value from 48000 up.
  const kept = { 12: 49152, 23.976: 95904, 24: 49152, 25: 51200, 29.97: 95904, 30: 61440, 50: 51200, 60: 61440 }
  const broadcast = { [24_000 / 1001]: 48_000, [30_000 / 1001]: 60_000, [60_000 / 1001]: 60_000 }
  for (const [fps, scale] of Object.entries({ ...kept, ...broadcast })) assert.equal(timescale(Number(fps)), scale, fps)
})
