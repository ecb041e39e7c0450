/*
 * Holds the helpers of the report and weather kits to results worked out by hand: when a beat
 * falls, how axes and figures are written, which colour a temperature takes, and on which days of
 * the year special days lie. Nothing is drawn. The beats are asked of a clock built from a bare
 * scene input, into which a case puts its own sentences and params.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import { cues, group, niceTicks } from "../report-kit/report.tsx"
import { monthDays, placeDays, tempColor, trim } from "./kit.tsx"

test("a beat lands on its word: measured, timed or by its place in the sentence", t => {
  provide(t, "meta", { params: {} })
  // Ten of its twenty characters come before 甲, so a guessed beat lies halfway between the voice's
  // start at 2.4 and the end at 6.4.
  const first = { id: "a", text: "一二三四五六七八九十甲乙丙丁戊己庚辛壬癸", start: 2, end: 6.4 }
  const second = { id: "b", text: "说到 甲乙。", start: 7, end: 9 }
  const words = [
    { text: "说到", start: 7.2, end: 7.8, index: 0 },
    { text: "甲乙", start: 7.9, end: 8.6, index: 2 },
  ]
  const clock = (sentences: unknown[], params = {}) =>
    cues({ frame: 30, fps: 30, durationInFrames: 300, sentences, params } as unknown as SceneInput)

  const cases: [string, number, number][] = [
    ["by its place", clock([first]).at("甲 乙", 0), 4.4],
    ["in the first sentence that says it", clock([first, { ...second, words }]).at("甲乙", 0), 4.4],
    ["by the word in which it begins", clock([{ ...second, words }]).at("乙", 0), 7.9],
    ["measured", clock([first], { voiceCues: [`1.5|甲乙|${first.text}`] }).at("甲乙", 0), 3.5],
    ["measured for a sentence of old", clock([first], { voiceCues: ["1.5|甲乙|旧句子"] }).at("甲乙", 0), 4.4],
    ["nowhere", clock([first]).at("不在", 3), 3],
    ["the voice's start as measured", clock([first], { voiceLeads: [`0.65|${first.text}`] }).start(0, 0), 2.65],
    [
      "the first word before what was measured",
      clock([{ ...second, words }], { voiceLeads: ["1|说到甲乙。"] }).start(0, 0),
      7.2,
    ],
  ]
  for (const [name, actual, expected] of cases) assert.ok(Math.abs(actual - expected) < 1e-9, `${name}: ${actual}`)
})

test("axes, figures and colours", () => {
  assert.deepEqual(niceTicks(0, 275.52), [0, 100, 200, 300])
  assert.deepEqual(niceTicks(-2, 36, 8), [-5, 0, 5, 10, 15, 20, 25, 30, 35, 40])
  assert.deepEqual([niceTicks(0, 0), niceTicks(3, 1)], [[0], []])
  // Rounding −0.01 leaves a negative zero, which has to be written without its sign.
  assert.deepEqual(
    [trim(-4.4), trim(22), trim(-0.01), group(1370), group(-1234567.5, 1)],
    ["−4.4", "22", "0", "1,370", "−1,234,567.5"],
  )
  assert.deepEqual([-10, 0, 21, 50].map(tempColor), ["#7aa8ff", "#93ccf5", "#e7d970", "#e2364d"])
})

test("special days gather round the middle of their season", () => {
  const spells = (counts: number[]) => {
    const days = [...placeDays(counts, monthDays(2025))].sort((a, b) => a - b)
    // Keeps the first and last day of each unbroken run, so that a long spell is checked by two
    // numbers.
    return days.filter((day, i) => day !== days[i - 1] + 1 || day !== days[i + 1] - 1)
  }
  assert.deepEqual(spells([0, 0, 0, 0, 5, 19, 31, 29, 16, 0, 0, 0]), [146, 150, 162, 240, 243, 258])
  // A winter season runs across New Year: December's six days close the year, while January's ten
  // lie in the middle of the month.
  assert.deepEqual(spells([10, 4, 0, 0, 0, 0, 0, 0, 0, 0, 0, 6]), [10, 19, 31, 34, 359, 364])
})
