/*
 * Pins down the moments at which characters are written and the geometry of the cells that hold
 * them. The scene input is reduced to a few fields and cast to the full type, and results are
 * rounded to three decimals before they are compared. The default poem comes from a fixture,
 * because a poem without Han characters falls back to it.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput, Sentence } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import { gridLayout, poemLines, timing } from "./kit.tsx"

const spoken = (sentences: Partial<Sentence>[], params: Record<string, unknown> = {}) =>
  ({ frame: 0, fps: 30, durationInFrames: 300, params, sentences }) as unknown as SceneInput
const rounded = (values: readonly number[]) => values.map(value => Number(value.toFixed(3)))

const LINE = { text: "床前明月光，", start: 1, end: 3.35 }
const WORDS = [..."床前明月光"].map((text, index) => ({
  text,
  index,
  start: 1.2 + 0.4 * index,
  end: 1.5 + 0.4 * index,
}))

test("a line's characters are written when they are spoken", () => {
  // The estimate spreads 1.55 seconds over 6.5 units, five characters and 1.5 for the comma, so a
  // character takes 0.238. Two measured times for five characters are ignored.
  const cases: [string, Partial<Sentence>, string[], number[]][] = [
    ["estimated", LINE, [], [1.45, 1.688, 1.927, 2.165, 2.404]],
    ["with a rest at the comma", { ...LINE, text: "床前，明月光" }, [], [1.45, 1.688, 2.285, 2.523, 2.762]],
    ["by the words' times", { ...LINE, words: WORDS }, [], [1.2, 1.6, 2, 2.4, 2.8]],
    ["measured", { ...LINE, words: WORDS }, ["0.1,0.2,0.3,0.4,0.5,0.6|床前明月光， "], [1.1, 1.2, 1.3, 1.4, 1.5]],
    ["measured too short", LINE, ["0.1,0.2|床前明月光，"], [1.45, 1.688, 1.927, 2.165, 2.404]],
  ]
  for (const [name, sentence, voiceChars, expected] of cases) {
    assert.deepEqual(rounded(timing(spoken([sentence], { voiceChars })).chars(0, 5, 0, 0)), expected, name)
  }
  assert.deepEqual(rounded(timing(spoken([])).chars(0, 4, 2, 4)), [2, 2.5, 3, 3.5], "without a sentence")
})

test("a poem of any kind fits into its cells", t => {
  provide(t, "meta", { params: { poem: { default: ["床前明月光", "疑是地上霜"] } } })
  // The size of the cells is limited by the width in the first case, by the height in the second
  // and by the cap of 134 in the third.
  const sizes = [
    ["五言绝句诗", 4],
    ["七言绝句也可以", 4],
    ["只有两行诗", 2],
  ].map(([line, count]) => {
    const lines = poemLines(spoken([], { poem: Array(Number(count)).fill(line) }))
    const { s, bottom, cell } = gridLayout(lines)
    return rounded([s, bottom, cell(0, 0)[0]])
  })
  assert.deepEqual(sizes, [
    [131.75, 784.75, 1764.125],
    [99.714, 832, 1716.071],
    [134, 796, 1617.5],
  ])
  assert.deepEqual(
    poemLines(spoken([], { poem: ["no Han"] })).map(line => line.join("")),
    ["床前明月光", "疑是地上霜"],
  )
})
