/*
 * Checks the plain arithmetic behind the shots, with nothing rendered: day counts, hops, ordered
 * beats, camera limits, sticker points, shakes and colours. Each case feeds fixed seconds or
 * coordinates to the functions and compares the results with worked values. Day, hop and beat
 * results are first rounded to three decimals, so that floating-point noise cannot fail a strict
 * comparison.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { ART, aim, chain, dayClock, hopPhase, lerpColor, shake, spot } from "./kit.tsx"

const rounded = (values: readonly number[]) => values.map(value => Number(value.toFixed(3)))

test("days run evenly while they are counted one by one, and race to the last", () => {
  const keys = [
    [0, 1],
    [2, 1.5],
    [4, 2],
    [5, 3],
    [9, 30],
  ] as const
  // The pairs below rely on dayClock building its result with the day before the rate.
  const at = (t: number) => rounded(Object.values(dayClock(t, keys, 2.2)))
  assert.deepEqual([-1, 1, 7, 9, 12].map(at), [
    [1, 0],
    [1.25, 0.25],
    [8.876, 6.464],
    [30, 14.85],
    [30, 0],
  ])
  assert.deepEqual(dayClock(3, []), { day: 1, rate: 0 })
})

test("hops go on from where they are when their rate changes, and beats keep their order", () => {
  const marks = [
    [0, 2.3],
    [3, 3.2],
    [5, 0.9],
  ] as const
  assert.deepEqual(rounded([3, 5, 6].map(t => hopPhase(t, marks))), [6.9, 13.3, 14.2])
  assert.deepEqual(rounded(chain([3, 2, 2.1], 0.4)), [3, 3.4, 3.8])
})

test("the camera shows no edge, and a mirrored sticker keeps its feet", () => {
  assert.deepEqual(
    [aim(1, 300, 900), aim(1.28, 1080, 700)],
    [
      { s: 1, x: 0, y: 0 },
      { s: 1.28, x: 120, y: 118.125 },
    ],
  )
  const [left, right] = [false, true].map(flip => spot("stump", 1040, 890, 190, 0.6, 0.5, flip).x)
  // Mirrored points lie equally far from x, so they add up to twice x.
  assert.equal(Math.round(left + right), 2 * 1040)
  assert.deepEqual([shake(1, 2), shake(2, 2), shake(3, 2)], [undefined, [0, 0.7 * 22], undefined])
  assert.equal(lerpColor("#ffffff", "#8a95a5", 2), "rgb(138, 149, 165)")
  assert.equal(Object.keys(ART).length, 10)
})
