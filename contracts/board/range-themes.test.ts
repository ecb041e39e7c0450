/*
 * Runs the colour ranges of a film through their whole life on one small timeline. Selections are
 * turned into anchors, anchors into frames, and frames into the colours in effect; the later tests
 * edit the stored list and carry its anchors over to new sentence ids. Expected numbers follow
 * from ten frames a second, so 0.1 s is one frame.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { TimelineIndex } from "../film/timeline-index.ts"
import {
  MAX_RANGE_THEMES,
  partialTheme,
  type RangeTheme,
  rangeAnchor,
  rangeThemeAtFrame,
  rangeThemesAt,
  remapRangeThemeSentences,
  removeRangeTheme,
  resolveRangeThemes,
  setRangeTheme,
} from "./range-themes.ts"

// Two scenes that overlap during a transition from 4 s to 5 s, an outro from 9 s on; sentences a1, a2 and b1.
const film = (shift = 0) => {
  // The spaces around the text show that a quote is trimmed. With a shift, the sentences move
  // while the first scene keeps its start and grows at its end.
  const sentence = (id: string, start: number, end: number) => ({
    id,
    text: ` ${id} 说 `,
    start: start + shift,
    end: end + shift,
  })
  // The first scene gives its bounds in frames and the second in seconds, so both ways of reading
  // a scene are used. They cover frames 0 to 50 and 40 to 90.
  return {
    fps: 10,
    scenes: [
      {
        id: "a",
        title: "甲",
        startFrame: 0,
        endFrame: 50 + shift * 10,
        sentences: [sentence("a1", 0, 2), sentence("a2", 2, 4)],
      },
      { id: "b", title: "乙", start: 4 + shift, end: 9 + shift, sentences: [sentence("b1", 5, 7)] },
    ],
  } as unknown as TimelineIndex
}
const index = film()
const entry = (
  id: string,
  start: RangeTheme["start"],
  end: RangeTheme["end"],
  theme = { accent: "#112233" },
): RangeTheme => ({
  id,
  start,
  end,
  theme,
})
const whole = (id: string, sceneId: string, theme?: { accent: string }) =>
  entry(id, { sceneId, at: 0 }, { sceneId, at: 1 }, theme)

test("anchors a selection to sentences and scenes, a boundary to what begins or ends there", () => {
  const at = (sceneId: string, sentenceId: string | undefined, position: number) => ({
    sceneId,
    ...(sentenceId && { sentenceId }),
    at: position,
  })
  // Sentence a1 covers frames 0 to 20, so 0.7 s is frame 7 and 7 / 20 = 0.35. At 7.4 s nobody
  // speaks: the point falls back to scene b, where (74 - 40) / 50 = 0.68. The last range ends at
  // frame 95, past both scenes, and has no anchor.
  const cases: [object, object | null][] = [
    [
      { scope: "sentence", sceneId: "a", sentenceId: "a2" },
      { start: at("a", "a2", 0), end: at("a", "a2", 1), quote: "a2 说" },
    ],
    [
      { scope: "scene", sceneId: "b" },
      { start: at("b", undefined, 0), end: at("b", undefined, 1), quote: "乙" },
    ],
    [
      { scope: "range", start: 0.7, end: 2 },
      { start: at("a", "a1", 0.35), end: at("a", "a1", 1), quote: "a1 说" },
    ],
    [
      { scope: "range", start: 2, end: 5.7 },
      { start: at("a", "a2", 0), end: at("b", "b1", 0.35), quote: "a2 说" },
    ],
    [
      { scope: "range", start: 7.4, end: 9 },
      { start: at("b", undefined, 0.68), end: at("b", undefined, 1), quote: "乙" },
    ],
    [{ scope: "moment", start: 1, end: 1 }, null],
    [{ scope: "range", start: 8, end: 9.5 }, null],
  ]
  for (const [selection, anchor] of cases) assert.deepEqual(rangeAnchor(selection, index), anchor)
})

test("resolves entries into each scene's own frames and says why one lies nowhere", () => {
  // The middle of a2, frames 20 to 40, is frame 30, and b1 ends at frame 70. In scene b that is 0
  // to 30 in local frames, since the scene begins at frame 40.
  const across = entry("rt-x", { sceneId: "a", sentenceId: "a2", at: 0.5 }, { sceneId: "b", sentenceId: "b1", at: 1 })
  const gone = { sceneId: "c", at: 0 }
  const unspoken = { sceneId: "a", sentenceId: "a9", at: 0 }
  // The start is judged before the end, so rt-1 and rt-2 give different reasons for the same two
  // lost points. "red" is no valid colour and leaves rt-3 empty.
  const { scenes, entries } = resolveRangeThemes(
    [across, entry("rt-1", gone, unspoken), entry("rt-2", unspoken, gone), whole("rt-3", "a", { accent: "red" })],
    index,
  )
  const range = { id: "rt-x", theme: { accent: "#112233" } }
  assert.deepEqual(scenes, { a: [{ ...range, from: 30, to: 50 }], b: [{ ...range, from: 0, to: 30 }] })
  assert.deepEqual(entries, [
    { id: "rt-x", ok: true, startFrame: 30, endFrame: 70, start: 3, end: 7, sceneIds: ["a", "b"] },
    { id: "rt-1", ok: false, reason: "scene-missing" },
    { id: "rt-2", ok: false, reason: "sentence-missing" },
    { id: "rt-3", ok: false, reason: "empty" },
  ])
  // One second later a2 covers frames 30 to 50, and the same anchor gives 40.
  const [moved] = resolveRangeThemes([across], film(1)).entries
  assert.equal(moved.ok && moved.startFrame, 40)
})

test("later colours win one by one", () => {
  const theme = (from: number, colours: object) => ({ from, to: 9, theme: colours })
  // At frame 5 both ranges hold: the second replaces the accent, and the text colour of the first
  // shows through. Frame 9 is already outside both.
  const ranges = [theme(0, { accent: "#000001", text: "#000002" }), theme(5, { accent: "#000003" })]
  assert.deepEqual(rangeThemeAtFrame(ranges, 5), { accent: "#000003", text: "#000002" })
  assert.equal(rangeThemeAtFrame(ranges, 9), null)
  assert.deepEqual(partialTheme({ text: "#abcdef", accent: "red", border: "#000000" }), { text: "#ABCDEF" })
})

test("tells the entry of a selection from those that only cross it", () => {
  const list = [whole("rt-a", "a"), whole("rt-b", "b"), whole("rt-c", "c")]
  const scene = rangeThemesAt({ scope: "scene", sceneId: "a", start: 0, end: 5 }, list, index)
  // Scene b counts as crossing because it shares frames 40 to 50 with the selection, and c is
  // reported although it has no frames to compare.
  assert.deepEqual(scene, {
    exact: list[0],
    overlapping: [{ entry: list[1], start: 4, end: 9 }],
    orphaned: [{ entry: list[2], reason: "scene-missing" }],
    anchorable: true,
  })
  // A moment is looked up as one frame, 60 to 61. That lies in scene b and after the end of scene
  // a.
  const moment = rangeThemesAt({ scope: "moment", start: 6, end: 6 }, list, index)
  assert.deepEqual([moment.anchorable, moment.exact, moment.overlapping.length], [false, null, 1])
})

test("sets, changes and removes colours on a stretch", () => {
  const scene = { scope: "scene", sceneId: "a", start: 0, end: 5 }
  const created = setRangeTheme([], scene, index, { accent: "#abcdef", text: "blue" })
  assert.match(created?.[0].id ?? "", /^rt-[a-z0-9]{8}$/)
  assert.deepEqual(created, [{ ...whole(created![0].id, "a", { accent: "#ABCDEF" }), quote: "甲" }])
  // With `replace` the accent goes, though the patch does not mention it.
  assert.deepEqual(setRangeTheme(created, scene, index, { text: "#000000" }, { replace: true })?.[0].theme, {
    text: "#000000",
  })
  assert.deepEqual(setRangeTheme(created, scene, index, { accent: null }), [])
  // Taking a colour from a stretch without an entry leaves the list as it was; null is kept for a
  // refusal.
  assert.deepEqual(setRangeTheme([], scene, index, { accent: null }), [])
  assert.equal(setRangeTheme([], { scope: "moment", start: 1, end: 1 }, index, { accent: "#000000" }), null)
  assert.deepEqual(removeRangeTheme(created, created![0].id), [])

  // One entry lies on scene a and the rest on b. Recolouring a therefore changes an entry in place
  // and works in a full list, while the stretch from 1 s to 2 s would need a new one.
  const full = Array.from({ length: MAX_RANGE_THEMES }, (_, i) => whole(`rt-${i}`, i ? "b" : "a"))
  assert.equal(setRangeTheme(full, scene, index, { text: "#000000" })?.length, MAX_RANGE_THEMES)
  assert.equal(setRangeTheme(full, { scope: "range", start: 1, end: 2 }, index, { text: "#000000" }), null)
})

test("anchors follow edited sentences, or are reported as lost", () => {
  const on = (sentenceId: string, at: number) => ({ sceneId: "a", sentenceId, at })
  const list = [entry("rt-1", on("a1", 0.2), on("a1", 0.8)), entry("rt-2", on("a2", 0.2), on("a2", 0.8))]
  const before = structuredClone(list)
  // Three sentences replace a1, so the ends widen to the start of the first and the end of the
  // last. `moved` counts both ends of rt-1, while rt-2 is listed once although both its ends were
  // lost.
  const split = remapRangeThemeSentences(
    list,
    new Map([
      ["a1", ["n1", "n2", "n3"]],
      ["a2", []],
    ]),
  )
  assert.deepEqual(split, {
    rangeThemes: [entry("rt-1", on("n1", 0), on("n3", 1)), before[1]],
    moved: 2,
    lost: ["rt-2"],
  })
  // A plain object serves as well as a Map. With a single replacement the positions 0.2 and 0.8
  // stay, and a sentence mapped to itself does not count as moved.
  const renamed = remapRangeThemeSentences(list, { a1: ["n1"], a2: ["a2"] })
  assert.deepEqual(renamed, {
    rangeThemes: [entry("rt-1", on("n1", 0.2), on("n1", 0.8)), before[1]],
    moved: 2,
    lost: [],
  })
  assert.deepEqual(list, before)
})
