/*
 * Checks the arithmetic and the layout with fixed inputs: the split into two kinds, the order in
 * which cells are swapped and the grid they stand in. The functions are called directly, so
 * nothing is drawn. No state passes from one test to another, and their order doesn't matter.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { gridOf, solve, swapCells } from "./kit.tsx"

test("the answer follows from heads, feet and legs, and stays possible", () => {
  // Heads, feet, legs of each; feet missing, chickens, rabbits.
  const cases: [Parameters<typeof solve>, number[]][] = [
    [
      [35, 94, 2, 4],
      [24, 23, 12],
    ],
    [
      [10, 32, 2, 4],
      [12, 4, 6],
    ],
    [
      [35, 95, 2, 4],
      [25, 22, 13],
    ],
    [
      [10, 12, 2, 4],
      [-8, 10, 0],
    ],
    [
      [10, 60, 2, 4],
      [40, 0, 10],
    ],
    [
      [10, 43, 4, 4],
      [3, 7, 3],
    ],
  ]
  for (const [given, expected] of cases) {
    const { gap, na, nb } = solve(...given)
    assert.deepEqual([gap, na, nb], expected, given.join())
  }
})

// Sorting drops the order and leaves the set: a cell taken twice would push another one out of the
// list.
test("each swap takes another cell, whatever the number of heads", () => {
  for (let heads = 1; heads <= 48; heads++) {
    const cells = swapCells(heads, heads)
    assert.deepEqual(
      cells.toSorted((a, b) => a - b),
      Array.from({ length: heads }, (_, i) => i),
    )
  }
})

test("animals stand as large as the cage allows, the last row in the middle", () => {
  const grid = (n: number) => gridOf(n, { x: 150, y: 330, w: 860, h: 470 }, 1.7)
  const cells = [1, 2, 10, 11].map(n => [grid(n).cols, grid(n).rows])
  assert.deepEqual(cells, [
    [2, 1],
    [2, 1],
    [5, 2],
    [4, 3],
  ])
  // One animal gets two columns of 430, and half of the free one goes before it: 150 + 430 = 580.
  assert.equal(grid(1).cell(0).x, 580)
  assert.deepEqual(
    [8, 9, 10].map(i => grid(11).cell(i).x),
    [365, 580, 795],
  )
})
