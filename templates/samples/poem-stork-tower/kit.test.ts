/*
 * Checks the kit's narration timing, parameter reading and stroke geometry against numbers worked
 * out by hand. Bare scenes go in through `scene`, while `meta` and the canvas, which the kit reads
 * as globals, are handed over with `provide`. `meta` has to be there before any lookup that falls
 * back to a default. Stroke plans are cached by font and character in the shared `STROKES`, so a
 * character planned once keeps its strokes.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput, Sentence } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import { cues, follow, list, num, poemOf, rasterStrokes, STROKES, strokePlan, txt } from "./kit.tsx"

const scene = (params: SceneInput["params"], ...sentences: Partial<Sentence>[]) =>
  ({ frame: 0, fps: 30, durationInFrames: 300, params, sentences }) as unknown as SceneInput
const rounded = (values: number[]) => values.map(value => Math.round(value * 1000) / 1000)

test("cue times are measured, else aligned, else estimated", t => {
  provide(t, "meta", {})
  const text = "白日，依山尽。"
  // No word covers 尽: it is at position 5, and 依山 ends at 3 + 2 = 5. The aligned case therefore
  // gives it the sentence's start, 1.
  const words = [
    { text: "白日", index: 0, start: 1.2, end: 1.5 },
    { text: "依山", index: 3, start: 2, end: 2.4 },
  ]
  // Spaces are stripped from the sentence before lookup, so the second lead replaces the first.
  // Among cues the first with a finite number wins: 1 + 0.7 = 1.7.
  const measured = {
    voiceLeads: [`0.9|${text}`, "|白日， 依山尽。"],
    voiceCues: [`x|山|${text}`, `0.7|山|${text}`, `0.8|山|${text}`],
    voiceChars: [`0.1,0.2,0.6,0.7,0.9|${text}`],
  }
  // The sentence's onset, the cue 山, then the characters.
  const cases: [string, SceneInput["params"], Partial<Sentence>, number[]][] = [
    ["estimated", {}, {}, [1.3, 2.271, 1.3, 1.61, 1.92, 2.23, 2.54]],
    ["aligned", {}, { words }, [1.2, 2, 1.2, 1.2, 2, 2, 1]],
    ["measured", measured, {}, [1, 1.7, 1.1, 1.2, 1.6, 1.7, 1.9]],
    ["measured and aligned", measured, { words }, [1.2, 1.7, 1.1, 1.2, 1.6, 1.7, 1.9]],
    ["reworded", measured, { text: "红日，依山尽。" }, [1.3, 2.271, 1.3, 1.61, 1.92, 2.23, 2.54]],
    ["a time short", { voiceChars: [`0,1,2,3|${text}`] }, {}, [1.3, 2.271, 1.3, 1.61, 1.92, 2.23, 2.54]],
  ]
  for (const [name, params, sentence, expected] of cases) {
    const { start, at, chars } = cues(scene(params, { text, start: 1, end: 3, ...sentence }))
    assert.deepEqual(rounded([start(0, 9), at(" 山", 9), ...chars(0)]), expected, name)
    // Sentence 1 does not exist, 河 is never said and an empty phrase matches nothing, so the
    // fallback 9 comes back.
    assert.deepEqual([start(1, 9), at("河", 9), at("", 9), chars(1)], [9, 9, 9, []], name)
  }
})

test("shown characters follow the voice, and those it does not say follow at a gap", () => {
  // The search only moves forward: the second 高 matches index 2 and passes 一, which then gets 3 +
  // 0.2.
  assert.deepEqual(rounded(follow([1, 2, 3, 4], [..."高一高远"], [..."啊高高一远"], 0.5)), [0.7, 1, 3, 3.2, 4])
})

test("params fall back to the module's defaults, and the poem is cleaned", t => {
  provide(t, "meta", { params: { title: { default: "登楼" }, beat: { default: 2 }, tags: { default: ["山"] } } })
  const read = (params: SceneInput["params"]) => [
    txt(scene(params), "title"),
    num(scene(params), "beat"),
    list(scene(params), "tags"),
  ]
  assert.deepEqual(read({ title: 3, beat: "", tags: [] }), ["登楼", 2, ["山"]])
  assert.deepEqual(read({ title: "", beat: 0, tags: [7] }), ["", 0, ["7"]])
  // Blank poem lines go before the cut to four, so 五 is the one dropped; a blank pinyin line stays
  // as an empty list.
  assert.deepEqual(poemOf(scene({ poem: ["白日，", " ", "二", "三", "四", "五"], pinyin: [" bái  rì ", ""] })), {
    lines: [["白", "日"], ["二"], ["三"], ["四"]],
    py: [["bái", "rì"], []],
  })
})

test("strokes share the given seconds by length; without a canvas there are four sweeps", () => {
  STROKES.set(
    "font二",
    [400, 700].map(len => ({ d: "", w: 62, len })),
  )
  // Raw durations 0.22 and 0.34, each with a 0.02 pause, sum to 0.6, so all times shrink by 0.42 /
  // 0.6 = 0.7.
  assert.deepEqual(rounded(strokePlan("二", "font", 0.42).times.flat()), [0, 0.154, 0.168, 0.238])
  assert.deepEqual(rounded(strokePlan("三", "font", 0.42).times.map(([start]) => start)), [0, 0.105, 0.21, 0.315])
})

test("ink is written from the top and the left, a large part in bands", t => {
  const strokesOf = (...bars: [x0: number, y0: number, x1: number, y1: number][]) => {
    // Four bytes a pixel, 400 a row; the kit reads only the fourth, alpha.
    const data = Array.from({ length: 40000 }, (_, i) => {
      const [x, y] = [(i >> 2) % 100, Math.floor(i / 400)]
      return bars.some(([x0, y0, x1, y1]) => x >= x0 && x <= x1 && y >= y0 && y <= y1) ? 255 : 0
    })
    const context = { fillText() {}, getImageData: () => ({ data }) }
    provide(
      t,
      "OffscreenCanvas",
      class {
        getContext = () => context
      },
    )
    return rasterStrokes("字", "font")?.map(({ d }) => d)
  }
  // Tops less than 6 rows apart count as level, and the left part goes first; at 6 the higher one
  // does.
  assert.deepEqual(strokesOf([50, 10, 90, 12], [10, 15, 12, 40]), ["M110 135 L110 415", "M485 110 L915 110"])
  assert.deepEqual(strokesOf([50, 10, 90, 12], [10, 16, 12, 40]), ["M485 110 L915 110", "M110 145 L110 415"])
  // 60 by 36 exceeds 30 both ways, giving round(36 / 18) = 2 bands.
  assert.deepEqual(strokesOf([10, 10, 70, 46]), ["M85 185 L715 185", "M85 370 L715 370"])
  // Four inked pixels are under the minimum of 8.
  assert.equal(strokesOf([0, 0, 1, 1]), undefined)
})
