/*
 * Checks the pure arithmetic of the kit with no rendering: camera keys and the camera's limits,
 * then lettering widths, template filling and the easings at their ends. Each test compares
 * literal results.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { camAt, camera, fadeEdges, fitSize, fmt, latinEm, spring } from "./kit.tsx"

test("the camera follows keys that a changed narration has put out of order, and shows no edge", () => {
  const keys = [
    [0, 1180, 470, 1.2],
    [3, 960, 540, 1],
    [2, 960, 540, 1],
    [5, 560, 470, 1.4],
  ] as const
  assert.deepEqual(camAt(-1, keys), [1180, 470, 1.2])
  // The key at second 3 is met before the one at 2, so its own view is returned.
  assert.deepEqual(camAt(3, keys), [960, 540, 1])
  assert.deepEqual(camAt(9, keys), [560, 470, 1.4])
  assert.equal(camera(100, 2000, 1).svg, "translate(0 0) scale(1)")
  assert.equal(camera(0, 1080, 1.5).svg, "translate(0 -540) scale(1.5)")
})

test("only letters are fitted by their width, and what is missing stays empty", () => {
  assert.equal(Number(latinEm("Mi!").toFixed(2)), 1.55)
  // A lone "i" measures 0.3 em but counts as 1, so a room of 60 gives 60.
  assert.deepEqual([fitSize("曹冲称象", 74, 10), fitSize("", 74, 10), fitSize("i", 74, 60)], [74, 74, 60])
  assert.equal(fmt("第{n}筐{x}", { n: 3 }), "第3筐")
  assert.deepEqual([fadeEdges(0, 4), fadeEdges(2, 4), fadeEdges(4, 4), spring(0)], [0, 1, 0, 0])
})
