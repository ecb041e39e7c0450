/*
 * Checks the helpers of the ink film's kit with tables of worked cases: the timing of the beats,
 * the search for the changed word, the hurried stroke plans, the mixing of greys and the trimming
 * of texts. The helpers are called directly with plain data, so nothing is drawn. Times are
 * rounded to four digits before they are compared, since they come from floating-point sums.
 * Characters of two code units among the inputs make sure that positions count characters.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { strokePlan } from "../../kit/ink-brush.tsx"
import { beatsOf, changeOf, fastPlan, linesOf, palette, word } from "./kit.tsx"

/**
 * Fills in sentences alone, the one field of the input that beatsOf reads.
 */
const scene = (...starts: number[]) => ({ sentences: starts.map(start => ({ start })) }) as unknown as SceneInput
const rounded = (values: number[]) => values.map(value => Math.round(value * 10000) / 10000)

test("the hand follows the first sentence, the change comes with the last, and the burst after it", () => {
  // With one sentence at 1 s the change falls at 1 + 5 = 6, and the burst at 6 + 1.2 = 7.2, later
  // than the 6 s handed in.
  const cases: [starts: number[], seconds: number, expected: number[]][] = [
    [[0.6, 3, 6], 10, [1.85, 3.1, 4.3875, 4.5438, 5.95, 9.6]],
    [[], 10, [1.65, 2.9, 3.8375, 3.9938, 5.4, 9.6]],
    [[1], 6, [2.25, 3.5, 4.4375, 4.5938, 6, 7.2]],
  ]
  for (const [starts, seconds, expected] of cases) {
    const { click, card, typing, typed, apply, boom } = beatsOf(scene(...starts), seconds)
    assert.deepEqual(rounded([click, card, typing, typed, apply, boom]), expected)
  }
})

test("the picked word is found in the poem's columns and in its lines of words", () => {
  const cases: [poem: string, from: string, to: string, expected: unknown][] = [
    ["明月松间照，清泉石上流", "清泉", "落日红", { line: 1, at: 0, length: 2, after: ["落", "日", "红"] }],
    ["𠮷人看明月", "明月", "日", { line: 0, at: 3, length: 2, after: ["日"] }],
    ["A moon, a pine.", "moon", "sun", { line: 0, at: 1, length: 1, after: ["sun,"] }],
  ]
  for (const [poem, from, to, expected] of cases) assert.deepEqual(changeOf(linesOf(poem), from, to), expected)
  for (const poem of ["清风", "A pine.", "， "]) assert.equal(changeOf(linesOf(poem), "明月", "落日").line, -1)
})

test("the name has hands of its own; other characters share the time by their strokes", () => {
  // 澄 ends with its last entry in FAST, 0.28 + 0.16 = 0.44.
  const totals = ["澄", "幕", "山"].map(ch => [strokePlan(ch).total, fastPlan(ch).total])
  assert.deepEqual(totals.map(rounded), [
    [1.25, 0.44],
    [1.2, 0.55],
    [1.5, 0.44],
  ])
  assert.deepEqual(rounded(strokePlan("山").times.map(([start]) => start)), [0, 0.375, 0.75, 1.125])
})

test("greys keep their depth between any paper and its ink", () => {
  const themed = (background: string, text: string) => {
    const { g, dark } = palette({ theme: { background, text, accent: "#B8372A", muted: "#6D655A" } } as SceneInput)
    return [g("#4A4740"), dark]
  }
  assert.deepEqual(themed("#1A1916", "#EFE7D6"), ["#BBB4A7", "#EFE7D6"])
  for (const paper of ["#eee6d3", "ivory"]) assert.deepEqual(themed(paper, "#15130f"), ["#4A4740", "#12110E"])
})

test("a text is trimmed and cut by characters, and only what is no text falls back", () => {
  assert.deepEqual(
    [" 𠮷山水 ", " ", 7].map(value => word(value, "名", 2)),
    ["𠮷山", "", "名"],
  )
})
