/*
 * Checks the kit's pure arithmetic without rendering anything: camera limits, puzzle timing,
 * sticker geometry and text fitting. The expected values are worked out from the constants in the
 * kit, so moving the card or changing a sticker's measures means new numbers here too.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { aim, clueTiming, fitted, grownTo, latin, slot, spot, toScreen } from "./kit.tsx"

test("the camera shows no edge, and what rides on the screen finds its point", () => {
  assert.deepEqual(aim(1, 100, 900), { s: 1, x: 0, y: 0 })
  // At zoom 1.25 half the view is 768 by 432, so the nearest allowed centre is (768, 432), which
  // is (-192, -108) from the middle.
  assert.deepEqual(aim(1.25, 100, 100), { s: 1.25, x: -192, y: -108 })
  assert.deepEqual(toScreen(aim(1.5, 900, 600), 900, 600), { x: 960, y: 540 })
})

test("a clue lands on the middle of its chip just as that takes colour", () => {
  const { x, y } = slot(2)
  assert.deepEqual([x.toFixed(2), y.toFixed(2)], ["1711.96", "410.28"])
  const { fly, got } = clueTiming(7.6, 6)
  assert.deepEqual([fly.toFixed(3), got.toFixed(3)], ["1.000", "0.143"])
})

test("the forms grow beside each other, and an unknown sticker counts as a square", () => {
  assert.deepEqual([grownTo("tad4", 70), grownTo("crab", 70)], [117, 70])
  assert.deepEqual(spot("crab", 500, 400, 100, 0.25, 0.5), { x: 475, y: 350, w: 100 })
  assert.deepEqual(spot("crab", 500, 400, 100, 0.25, 0.5, true), { x: 525, y: 350, w: 100 })
})

test("a text that is too long for its room gets smaller", () => {
  assert.deepEqual([latin("Plop!"), latin("123"), latin("扑通!")], [true, false, false])
  assert.deepEqual([fitted("大眼睛", 23, 78), fitted("又圆又大的眼睛", 18, 78), fitted("", 20, 78)], [23, 78 / 7, 20])
})
