/*
 * Pins the kit's pure helpers to worked numbers and bounds, without rendering a component. Widths
 * and timing curves are compared as rounded values. The cracks come from a seed, so two calls are
 * compared with each other.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { crackPaths, fadeEdges, isLatin, latinWidth, outBack, shake } from "./kit.tsx"

test("a line of Latin letters is as wide as the classes of its letters", () => {
  // S takes 0.74 em and the other five letters 0.58: 3.64 × 93 + 6 × 1.5 = 347.52.
  assert.equal(latinWidth("Suason", 93, 1.5).toFixed(2), "347.52")
  assert.deepEqual([isLatin("Hou Yi"), isLatin("后羿 Yi"), isLatin("")], [true, false, true])
})

test("pops, fades and trembles end where they should", () => {
  assert.deepEqual(
    [outBack(-1), outBack(0.5), outBack(2)].map(value => value.toFixed(2)),
    ["0.00", "1.15", "1.00"],
  )
  assert.deepEqual(
    [0, 0.15, 3.85, 4].map(t => fadeEdges(t, 4)),
    [0, 1, 1, 0],
  )
  assert.deepEqual([shake(0.9, 1), shake(1, 1), shake(1.5, 1)], [undefined, "translate(0.00px, 9.80px)", undefined])
})

test("the field cracks alike each time, from its middle outward", () => {
  const field = crackPaths(2026, [430, 735, 1560, 1075])
  assert.deepEqual(field, crackPaths(2026, [430, 735, 1560, 1075]))
  // A grid of 13 by 6 cells has 7 × 13 + 6 × 14 = 175 edges, some of them left out at random.
  assert.ok(field.length > 120 && field.length <= 175, `${field.length} cracks`)
  const middles = field.map(({ d, at }) => ({ x: Number(d.split("L")[1].split(" ")[0]), at }))
  const mean = (near: boolean) => {
    const some = middles.filter(({ x }) => Math.abs(x - 995) < 200 === near)
    return some.reduce((sum, { at }) => sum + at, 0) / some.length
  }
  assert.ok(mean(true) < mean(false) - 0.2)
})
