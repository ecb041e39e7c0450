/*
 * Checks where light passing a card at given heights meets the paper, and that a card nearer the
 * paper shades less.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { projected } from "./kit.tsx"

test("the card's shadow on the paper is as large as the light makes it", () => {
  assert.deepEqual([projected(435, 920), projected(525, 920), projected(635, 920)].map(Math.round), [354, 525, 734])
  // Nearer to the paper it is smaller.
  assert.ok(projected(635, 1100) - projected(435, 1100) < 380)
})
