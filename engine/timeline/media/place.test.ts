/*
 * Runs `placeInMedium` at 30 frames per second through a table of cuts, each laid over `WHOLE`,
 * and compares seconds and round, or null where the part is over.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { type MediaCut, placeInMedium } from "./place.ts"

const WHOLE: MediaCut = { trimBefore: 0, trimAfter: Infinity, playbackRate: 1, loop: false }

test("a frame has its place in the medium", () => {
  // Looped between its trims, frame 75 is 2.5 s into a part of 1 s: two rounds are done, and 0.5 s
  // after the start at 1 s gives 1.5.
  const cases: [string, Partial<MediaCut>, frame: number, length: number, expected: [number, number] | null][] = [
    ["from its beginning", {}, 45, 10, [1.5, 0]],
    ["beyond its end the element shows its last picture", {}, 900, 10, [30, 0]],
    ["trimmed", { trimBefore: 60 }, 30, 10, [3, 0]],
    ["its last frame before the trimmed end", { trimBefore: 60, trimAfter: 90 }, 29, 10, [2 + 29 / 30, 0]],
    ["after the trimmed end", { trimBefore: 60, trimAfter: 90 }, 30, 10, null],
    ["twice as fast", { trimBefore: 30, playbackRate: 2 }, 15, 10, [2, 0]],
    ["twice as fast, the trimmed end comes earlier", { trimAfter: 60, playbackRate: 2 }, 30, 10, null],
    ["looped over its whole length", { loop: true }, 45, 1.25, [0.25, 1]],
    ["looped between its trims", { loop: true, trimBefore: 30, trimAfter: 60 }, 75, 10, [1.5, 2]],
    ["a loop begins anew exactly at its end", { loop: true, trimAfter: 3 }, 9, 10, [0, 3]],
    ["a loop whose trimmed end lies behind the medium's", { loop: true, trimAfter: 300 }, 45, 1, [0.5, 1]],
  ]
  for (const [what, cut, frame, length, expected] of cases) {
    const place = placeInMedium(frame, 30, { ...WHOLE, ...cut }, length)
    // Seconds come from divisions, so both sides are rounded to 9 digits before they are compared.
    assert.deepEqual(place && [Number(place.seconds.toFixed(9)), place.round], expected?.map(round) ?? null, what)
  }
})

const round = (value: number) => Number(value.toFixed(9))
