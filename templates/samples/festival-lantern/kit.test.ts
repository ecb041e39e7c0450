/*
 * Checks the moments at which staging hides and shows cards, and the tree that treeTips grows from
 * a depth of 5.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { staging, treeTips } from "./kit.tsx"

test("cards and texts are absent while scenes fade into one another", () => {
  assert.deepEqual(
    [0.55, 5, 9.45].map(t => staging(t, 10)),
    [0, 1, 0],
  )
  assert.deepEqual([staging(0, 10, false), staging(10, 10, false, false)], [1, 1])
})

test("a lantern tree stands on its foot, with a tip for each last branch and a few more", () => {
  const { tips, segs } = treeTips("tree-a", 170, 940, 560)
  assert.deepEqual([segs.length, segs[0].from, segs[0].width], [31, [170, 940], 16])
  assert.deepEqual(segs[0].to.map(Math.round), [170, 761])
  // The 16 last branches give a tip each, and the 1 + 2 + 4 thicker branches may add one more
  // each.
  assert.ok(tips.length >= 16 && tips.length <= 23)
  assert.deepEqual(treeTips("tree-a", 170, 940, 560).tips, tips, "the same on every frame")
})
