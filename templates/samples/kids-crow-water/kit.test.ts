/*
 * Pins the timing, water level, stone positions and camera limits that the scene kit computes,
 * without rendering anything. dropsOf hands dropTimes a 16-second scene whose spoken phrases come
 * from a plain record, so a phrase left out takes its fallback second. The expected stone
 * positions depend on the order of the seeded draws, so an extra draw in the kit shifts them.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { aim, dropTimes, fallSeconds, levelAt, levelY, PILE_STONES, SLOTS } from "./kit.tsx"

const rounded = (values: number[], digits: number) => values.map(value => Number(value.toFixed(digits)))

function dropsOf(spoken: Record<string, number>, fifthEnd?: number): number[] {
  const at = (phrase: string, fallback = 0) => spoken[phrase] ?? fallback
  return dropTimes({ dur: 16, at, end: (_, fallback = 16) => fifthEnd ?? fallback })
}

test("the eight drops keep their order and distance, whatever is said", () => {
  const silent = dropsOf({})
  assert.deepEqual(rounded(silent, 3), [4, 6.5, 7.3, 8.1, 9.6, 11.367, 13.133, 14.9])
  assert.deepEqual(rounded(fallSeconds(silent), 3), [0.32, 0.32, 0.176, 0.176, 0.32, 0.32, 0.32, 0.32])
  // 两颗 at 2 comes before 扑通 at 5, so it is pushed to 5.6.
  const jumbled = dropsOf({ 扑通: 5, 两颗: 2, 三颗: 5.1, 四颗: 9, 来来回回: 8 }, 9)
  assert.deepEqual(rounded(jumbled, 3), [5, 5.6, 6.2, 9, 9.6, 10.2, 10.8, 11.4])
})

test("each stone lifts the water by one level, up to the mouth", () => {
  const drops = dropsOf({})
  const heights = [0, drops[0] + 0.5, drops[7] + 0.5].map(t => levelY(levelAt(t, drops)))
  assert.deepEqual(rounded(heights, 1), [805.2, 774.8, 562])
})

test("the seeded stones lie where the pictures expect them, and the camera shows no edge", () => {
  const places = [SLOTS[1], PILE_STONES[10]].map(({ x, y, r, rot = 0 }) => rounded([x, y, r, rot], 1))
  assert.deepEqual(places, [
    [1136.2, 834.4, 33, 219.3],
    [691.4, 804, 24.8, 297.5],
  ])
  assert.deepEqual(aim(2, 1900, 0), { s: 2, x: 480, y: -270 })
})
