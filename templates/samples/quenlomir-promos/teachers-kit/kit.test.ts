/*
 * Checks the numbers on which the two cuts of the film rest: scene lengths, narration times, line
 * geometry, text widths, the player's clock and the mixed colours. The storyboards are read as
 * data and the drawing helpers are called directly, so nothing is rendered. Globals are set before
 * the two kits load, and the tests then call pure helpers with small made-up inputs.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import chinese from "../teachers/storyboard.json" with { type: "json" }
import english from "../teachers-en/storyboard.json" with { type: "json" }
import { backOut, type P, partial, wipedPath } from "./board.tsx"
import { paletteOf } from "./film.tsx"
import { fmt, playhead } from "./live.tsx"

// Each module brings these itself.
Object.assign(globalThis, { PLAYER_LEN: 16.5, PLAYER_STOP: 9.1, CUES: { sideways: "Sideways", down: "Down" } })
/**
 * Static imports are evaluated before the statements of this module, so a dynamic import is what
 * lets the kits load after the globals are set. live.tsx can be imported statically because it
 * reads its globals inside functions.
 */
const { fitSize, partSpan, textW, timingOf } = await import("../teachers-en/kit.tsx")
const { timingOf: chineseTiming } = await import("../teachers/kit.tsx")

const near = (a: number, b: number, slack = 1e-3) => assert.ok(Math.abs(a - b) < slack, `${a} is not ${b}`)

test("both cuts keep their scenes on the beats, and a chapter of two scenes runs on one clock", () => {
  const lengths = ({ scenes }: typeof english) => scenes.map(({ duration }) => Math.ceil(duration.seconds * 30))
  assert.deepEqual(lengths(english), [663, 119, 639, 568, 569, 189])
  assert.deepEqual(lengths(chinese), [663, 119, 544, 569, 568, 190])
  const [, , spoken] = english.scenes
  // The offset is the length of the scene before, and 758 is 119 + 639, the two scenes together.
  assert.deepEqual(spoken.component.params.props, { chapter: 2, offset: 119, chapterFrames: 758 })
})

test("the voice times chapter 2, and without one its order stays", () => {
  const sentence = (text: string, start: number, end: number) => ({ id: text, text, start, end })
  const inputOf = (...sentences: SceneInput["sentences"]) =>
    ({ frame: 0, fps: 30, sentences, layout: { content: {} } }) as unknown as SceneInput
  const all = [
    sentence("A throw.", 1, 2),
    sentence("Sideways.", 3, 4),
    sentence("Down.", 5, 6),
    sentence("Both.", 7, 9),
  ]
  // Seconds become frames at 30 a second, plus the offset: the first sentence starts at 1, so a1
  // is 119 + 30 = 149, and the last ends at 9, so e2 is 119 + 270 = 389.
  assert.deepEqual(timingOf(inputOf(...all), 119), { a1: 149, e1: 299, a2: 329, e2: 389, cH: 209, cV: 269 })

  const only = inputOf(all[0])
  // Five beats of 1800 / 76 frames are about 118.42, so the English e1 is expected near 338.42.
  // The Chinese one ends with the sentence, at 119 + 60 = 179.
  const cardEnd = (5 * 1800) / 76
  assert.deepEqual([timingOf(only, 119).a1, timingOf(only, 119).e1], [149, cardEnd + 220])
  assert.deepEqual([chineseTiming(only, 119).a1, chineseTiming(only, 119).e1], [149, 179])
  const { a1, cH, cV, e1, a2, e2 } = timingOf(inputOf(), 0)
  const order = [a1, cH, cV, e1, a2, e2]
  assert.deepEqual(
    order,
    order.toSorted((a, b) => a - b),
  )
  near(a1, 130.42, 0.01)
})

test("lines are drawn along their length, and nothing survives the eraser", () => {
  const line: P[] = [
    [0, 0],
    [10, 0],
    [10, 30],
  ]
  // The line is 40 long, so half of it is 20: the whole first leg of 10, and 10 of the second.
  assert.deepEqual(partial(line, 0.5), [
    [0, 0],
    [10, 0],
    [10, 10],
  ])
  assert.deepEqual(partial(line, 0), [])
  near(backOut(0.5), 1.04375)
  const edge = wipedPath(1000)
  for (const point of ["979.1 -20L", "987.2 20L", "990.0 1100L-20"]) assert.ok(edge.includes(point), point)
})

test("English text is measured as it is drawn", () => {
  near(textW("01", 260, 900), textW("0", 260, 900) + textW("1", 260, 900))
  assert.equal(fitSize("Hi", 140, 780), 140)
  near(textW("A title that is far too long", fitSize("A title that is far too long", 140, 780)), 780)
  // Centred on 960, the last word has to end half the full width to the right of it. A part that
  // doesn't occur starts at the text's own x.
  const [left, right] = partSpan("one two", "two", 960, 80, "middle")
  near(right - 960, textW("one two", 80) / 2)
  near(right - left, textW("two", 80))
  near(partSpan("one two", "six", 100, 80)[0], 100)
})

test("the player drags to its stop, goes on by two frames, and tells the time", () => {
  const beat = 1800 / 76
  assert.deepEqual([-1, 9.1, 75.5].map(fmt), ["00:00.00", "00:09.10", "01:15.50"])
  // Beat 12.5 shows the bare stop, 13.2 adds one frame (9.133) and 14 adds two (9.167).
  const stops = [12.5, 13.2, 14].map(at => fmt(playhead(at * beat)))
  assert.deepEqual(stops, ["00:09.10", "00:09.13", "00:09.17"])
  // Between the two moves of the drag the player rests on its farthest point, 9.1 + 3.4 = 12.5.
  assert.ok(playhead(10.7 * beat) > 12)
  const theme = { background: "#000000", accent: "#ff0000", text: "#ffffff", muted: "#888888" }
  const { card, inkMuted, inkFaint, screen } = paletteOf(theme)
  assert.deepEqual([card, inkMuted, inkFaint, screen], ["#131313", "#6b6b6b", "#cccccc", "#000000"])
})
