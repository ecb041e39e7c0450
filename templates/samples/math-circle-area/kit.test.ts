/*
 * Checks the geometry, param reading, timing and formula layout of the shared modules with fixed
 * numbers and no rendering. The tests call the functions straight, on a made-up scene input or on
 * bare numbers, and round the results first, so that float noise cannot fail them. They share no
 * state beyond the helpers `scene` and `rounded`.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput, Sentence } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import { cues, int, layoutF, list, num, txt } from "./kit.tsx"
import { bump, circlePose, rowBox, rowPose } from "./sectors.tsx"

/**
 * Ten seconds of film. The double cast lets a test give just the parts of a sentence it needs.
 */
const scene = (params: SceneInput["params"], ...sentences: Partial<Sentence>[]) =>
  ({ frame: 0, fps: 30, durationInFrames: 300, layout: { content: {} }, params, sentences }) as unknown as SceneInput
const rounded = (value: number) => Math.round(value * 1000) / 1000

test("laid out in two rows, the sectors interlock", () => {
  const [n, R, xc, top] = [8, 300, 1290, 330]
  const { chord, height, left } = rowBox(n, R, xc)
  assert.deepEqual([chord, height, left].map(rounded), [229.61, 277.164, 773.377])
  const row = Array.from({ length: n }, (_, i) => rowPose(i, n, R, xc, top))
  // The tips of the lower pieces lie where two upper arcs meet, and the other way round.
  const ends = row.slice(0, 4).map(({ x, y }) => [x + chord / 2, y - height].map(rounded))
  const tips = row.slice(4).map(({ x, y }) => [x, y].map(rounded))
  // Pieces 4 to 7 run from right to left, so their tips are reversed before they meet the upper
  // ends.
  assert.deepEqual(tips.reverse(), ends)
  assert.deepEqual(
    [0, 3, 4, 7].map(i => rounded((circlePose(i, n, 0, 0).rot * 8) / Math.PI)),
    [-7, -1, 1, 7],
  )
  assert.deepEqual(
    [8, 16, 32, 64].map(bump).map(v => Number(v.toPrecision(4))),
    [0.07612, 0.01921, 0.004815, 0.001205],
  )
})

test("params that are missing or of another kind give the default", t => {
  // The kit merely declares `meta`, so the defaults must come from the test.
  provide(t, "meta", { params: { text: { default: "圆" }, list: { default: [1, 2] }, n: { default: 7 } } })
  const given = (value: unknown) => {
    const props = scene({ text: value, list: value, n: value })
    return [txt(props, "text"), list(props, "list").join(), num(props, "n"), int(props, "n", 2, 9)]
  }
  assert.deepEqual(given(undefined), ["圆", "1,2", 7, 7])
  // An empty string is still a string and stays, yet as a number it counts as 0, which `int` lifts
  // to 2.
  assert.deepEqual(given(""), ["", "1,2", 0, 2])
  assert.deepEqual(given([]), ["圆", "1,2", 7, 7])
  assert.deepEqual(given("3.6"), ["3.6", "1,2", 3.6, 4])
  assert.deepEqual(given(null), ["圆", "1,2", 0, 2])
})

test("a cue takes the time of its word, and an estimate waits for the voice", () => {
  const text = "先切开，再拼起来。"
  const words = [{ text: "再拼", index: 4, start: 2.1, end: 2.5 }]
  const cueIn = (sentence: Partial<Sentence>) => {
    const { at, start, end } = cues(scene({}, { text, start: 1, end: 2.8, ...sentence }))
    return [at("再拼", 9), at("没说", 9), at("", 9), start(0, 9), start(1, 9), end(0, 9)].map(rounded)
  }
  assert.deepEqual(cueIn({ words }), [2.1, 9, 9, 1.08, 9, 2.8])
  // Without words the phrase, 4 of 9 characters in, falls at 1 + 1.8 × 4/9 = 1.8, and 0.08 is
  // added.
  assert.deepEqual(cueIn({}), [1.88, 9, 9, 1.08, 9, 2.8])
})

test("a formula's tokens lie side by side, each with its role", () => {
  const { toks, width, left, right } = layoutF("(^a4+3)×c=？", 100, 500, "middle")
  assert.equal(toks.map(({ s, role }) => (role ? `${role}:${s}` : s)).join(" "), "( a:4 + 3 ) × c = ?")
  assert.deepEqual([rounded((left + right) / 2), rounded(right - left - width)], [500, 0])
  for (const [i, tok] of toks.entries()) {
    const start = i ? toks[i - 1].cx + toks[i - 1].w / 2 : left
    assert.equal(rounded(tok.cx - tok.w / 2), rounded(start))
  }
  assert.deepEqual(layoutF("", 100, 5), { toks: [], width: 0, left: 5, right: 5 })
})
