/*
 * Checks the toy kit's pure helpers: the light in the eyes, the reading of params and the sizes of
 * entrances and texts. Inputs are partial objects cast to `SceneInput`, each holding just the
 * fields that the helper under test reads. The param test calls `provide` before anything looks up
 * a default.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import { fitted, list, num, pop, talk, txt } from "./kit.tsx"

const near = (value: number, expected: number) =>
  assert.ok(Math.abs(value - expected) < 1e-3, `${value} != ${expected}`)

test("the eyes flash with every word, and hold while the toy speaks", () => {
  const word = (start: number, index: number) => ({ text: "我", start, end: start + 0.2, index })
  const said = { id: "a", text: "我我", start: 1, end: 2, words: [word(1.1, 0), word(1.3, 1)] }
  const input = { sentences: [said] } as unknown as SceneInput
  // The sentence is steady at 0.62 and a word adds up to 0.38. At 1.46 the second word is 0.16
  // seconds old, so its flash is down to 1/e; at 2.3 the light has faded out.
  const levels: [t: number, idle: number, level: number][] = [
    [0.5, 0.35, 0.35],
    [1.3, 0, 1],
    [1.46, 0, 0.62 + 0.38 * Math.exp(-1)],
    [1.95, 0, 0.62],
    [2.3, 0, 0],
  ]
  for (const [t, idle, level] of levels) near(talk(input, [0], t, idle), level)
  // A sentence that the scene lacks adds no light.
  assert.equal(talk(input, [1, 2], 1.3, 0.3), 0.3)
})

test("a value of the wrong kind gives the default", t => {
  const params = { name: { default: "团团" }, rows: { default: ["a"] } }
  provide(t, "meta", { params })
  const input = (given: Record<string, unknown>) => ({ params: given }) as unknown as SceneInput
  assert.deepEqual(
    [undefined, 7, "", "云云"].map(name => txt(input({ name }), "name")),
    ["团团", "团团", "", "云云"],
  )
  assert.deepEqual([list(input({ rows: [] }), "rows"), list(input({ rows: [1] }), "rows")], [["a"], [1]])
  // An empty text converts to 0, a finite number, so the fallback stays unused.
  assert.deepEqual(
    [undefined, "x", " 12 ", ""].map(limit => num(input({ limit }), "limit", 30)),
    [30, 30, 12, 0],
  )
})

test("entrances overshoot and settle, and a long line shrinks into its room", () => {
  near(pop(0.636), 1.053)
  // Compared loosely, as 1 - 2.2 + 1.2 need not be exactly 0 in floating point.
  near(pop(0), 0)
  assert.deepEqual([pop(1), pop(3)], [1, 1])
  assert.equal(fitted("团团", 92, 440, 4), 92)
  assert.ok(fitted("名字特别长的玩具", 92, 440, 4) * 8 * 1.02 + 8 * 4 <= 440.001)
})
