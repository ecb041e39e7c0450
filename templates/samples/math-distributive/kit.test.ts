/*
 * Checks how letters are read from the params and how repeated number tokens are found and placed,
 * without rendering anything.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { lettersOf, tokAt, tokIndex } from "./kit.tsx"

test("the arcs find their numbers, also where two are equal", () => {
  const expr = "(^a5+^b5)×^c5"
  assert.deepEqual(
    [0, 1, 2, 3].map(k => tokIndex(expr, "5", k)),
    [1, 3, 6, 0],
  )
  // With size 100 and y 200 the middle lies at 200 − 0.35 × 100 = 165.
  const [a, b] = [1, 3].map(i => tokAt({ expr, size: 100, x: 0, y: 200 }, i))
  assert.ok(a.x + a.w < b.x)
  assert.equal(a.y, 165)
})

test("only small letters stand for numbers", () => {
  const from = (letters: unknown) => lettersOf({ params: { letters } } as unknown as SceneInput).join("")
  assert.deepEqual([["x", "yz", "Q"], undefined, "xyz", ["m", "n", "p"]].map(from), ["xbc", "abc", "abc", "mnp"])
})
