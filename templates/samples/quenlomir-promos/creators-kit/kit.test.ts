/*
 * Checks the film's timing functions against worked seconds and positions, and the colour mixer on
 * its own output. `near` allows a thousandth, since a beat is not a round number of seconds.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { BEAT, bt, chapterK, cutAt, filmClock4, mix, scrubAt } from "./kit.tsx"

const near = (a: number, b: number) => assert.ok(Math.abs(a - b) < 1e-3, `${a} is not ${b}`)

test("the film's clocks run on across every change of pace and every drag", () => {
  near(bt(28), 47.998)
  for (const [T, clock] of [
    [bt(17), 2.2],
    [bt(19), 5.628],
    [bt(20), 7.428],
  ]) {
    near(filmClock4(T), clock)
    // A microsecond later the clock must barely have moved, which would fail if the pieces of its
    // formula did not meet at a line.
    near(filmClock4(T + 1e-6), clock)
  }
  for (const [T, position] of [
    [bt(5), 0.18],
    [bt(6) + 0.05, 0.18],
    [bt(6, 2), 0.64],
    [bt(8), 0.12],
    [bt(9), 0.12],
  ])
    near(scrubAt(T), position)
  assert.deepEqual([chapterK(bt(5, 2.6), bt(5)), chapterK(bt(5) + 3.86 * BEAT, bt(5))], [0, 1])
})

test("a moment on a line belongs to what begins there", () => {
  const set = [bt(17, 3), bt(18), bt(18, 2), bt(19), bt(19, 2), bt(20)].map(cutAt)
  assert.deepEqual(
    set.map(({ palette, isSilent, pace }) => [palette, isSilent, pace]),
    [
      ["jade", false, 1],
      ["jade", false, 1],
      ["jade", true, 1],
      ["jade", false, 0.8],
      ["jade", false, 1.3],
      ["jade", false, 1],
    ],
  )
  assert.equal(cutAt(bt(17, 1)).palette, "ocean")
  // Channels are rounded at each step: 127.5 becomes 128, then 191.5 becomes 192.
  assert.equal(mix(mix("#000000", "#ffffff", 0.5), "#ffffff", 0.5), "rgb(192,192,192)")
})
