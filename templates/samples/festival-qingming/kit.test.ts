/*
 * Checks three parts of the kit with worked numbers: when the characters of a wish are spoken,
 * where the herd boy's hand lands, and whether the camera's segments join up and stay on the
 * painting.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { FAR, herdTip, MID, SEGMENTS, wishTimes } from "./kit.tsx"

test("the wish is written as it is spoken, and what is not said comes with the next character", () => {
  const said = [..."愿你看花开"]
  const rounded = (wish: string, times: number[]) =>
    wishTimes([...wish], said, times, 9).map(time => Math.round(time * 100) / 100)
  assert.deepEqual(rounded("看花开", [1, 2, 3, 4, 5]), [3, 4, 5])
  assert.deepEqual(rounded("花看也开", [1, 2, 3, 4, 5]), [4, 5.06, 5.13, 5], "the search never goes back")
  assert.deepEqual(rounded("看花", []), [9, 9.13])
})

test("the pointing line begins at the herd boy's hand", () => {
  const tips = [0, 1].map(point => herdTip(100, 200, 2, point).map(value => Math.round(value * 10) / 10))
  assert.deepEqual(tips, [
    [89.8, 10.1],
    [-4, -170.1],
  ])
})

test("the camera goes on at each cut and never leaves the painting", () => {
  for (const [i, [from, to]] of SEGMENTS.entries()) {
    assert.ok(to < from)
    assert.equal(SEGMENTS[i + 1]?.[0] ?? to, to)
    assert.ok(to >= -200 && from + 1920 <= 5800)
    // Each layer has its own right edge, so the camera's position is scaled by the layer's share
    // first: 3860 gives 2306 and 3657.
    assert.ok(from * FAR + 1920 <= 3400 && from * MID + 1920 <= 4500)
  }
})
