/*
 * Checks the selection rules against a small made-up film: reading typed times, normalizing,
 * picking by time, snapping, stacking notes, matching picked text, and wording a selection for
 * people and for hand-off. The film is built once and shared, so a test that needs a different one
 * clones or spreads it first. Times are in seconds but land on frames of 1/30 s, which is why many
 * expected values are frame numbers divided by 30.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { filmOf, noteAt } from "../editor/editor-film.fixture.ts"
import { t } from "../text/i18n.ts"
import {
  matchElement,
  normalizeSelection,
  overlappingNotes,
  parseTime,
  selectionAt,
  selectionKey,
  snapTime,
  stackNotes,
} from "./selection.ts"
import { describeSelection, selectionPackage, selectionTimeText } from "./selection-text.ts"

const film = filmOf(3)

// Reading rounds to a frame: 0:59.99 is 1799.7 frames, so it becomes frame 1800, or 60 s. The
// first part may pass 59, as in 75:00, but later ones may not. With an f the last part counts
// frames, so 15f adds half a second and 30f is refused, being a whole second at this rate.
test("a typed time is read onto a frame, or refused", () => {
  const read = {
    "1:05": 65,
    " 1：05.5 ": 65.5,
    "1:02:03": 3723,
    "0:59.99": 60,
    "1:02:15f": 62.5,
    "1:00:02:15F": 3602.5,
    "75:00": 4500,
  }
  for (const [text, seconds] of Object.entries(read)) assert.equal(parseTime(text), seconds, text)
  for (const text of ["", "-5", ".5", "1:60", "1.5:30", "1: 05", "1:2:3:4", "0:00:30f", "0:60:01f", "5:12f", "１２"]) {
    assert.equal(parseTime(text), null, text)
  }
  // A rate of zero gives frames no length, so the text is refused instead of yielding an infinite
  // time.
  assert.equal(parseTime("1:02:15f", 0), null)
})

test("anything like a selection becomes a valid one", () => {
  const cases = [
    [
      { t: 3.01, id: "n1" },
      { start: 3, end: 3, scope: "moment" },
    ],
    [
      { start: 99, end: 2, sceneId: null },
      { start: 2, end: 32, scope: "range" },
    ],
    [
      { start: 2, end: 5, scope: "moment", rect: [0.5, 0.5, 0.6, 0.2] },
      { start: 2, end: 2, scope: "moment" },
    ],
    [{ rect: [0.5, 0.5, 0.5000005, 0.2] }, { start: 0, end: 0, scope: "moment", rect: [0.5, 0.5, 0.5000005, 0.2] }],
  ] as const
  // In turn: 3.01 s falls to frame 90; 99 is held to the film's 32 s and the ends change places; a
  // moment loses its length, and a rect reaching 1.1 across is dropped; an excess of 0.0000005
  // passes as rounding and the rect stays unchanged.
  for (const [value, expected] of cases) assert.deepEqual(normalizeSelection(value, film), expected)
  assert.deepEqual(normalizeSelection(null, null), { start: 0, end: 0, scope: "moment" })
  assert.equal(selectionKey({ end: 2, start: 1, scope: "range" }), '[1,2,"range",null,null,null,null]')
})

test("the selection at a time falls back from sentence to scene to outro", () => {
  // 2.05 s is 61.5 frames in; the frame on show is 61, not the next one.
  assert.equal(selectionAt("moment", 2.05, film).start, 61 / 30)
  assert.deepEqual(
    [10.1, 14, 16.2].map(time => selectionAt("sentence", time, film).sentenceId),
    ["s2-1", "s2-2", "s2-2"],
  )
  assert.deepEqual(selectionAt("sentence", 31, film), { start: 30, end: 32, scope: "scene" })
  // Without an outro there is nothing to span at the film's end, so an empty range is left there.
  assert.deepEqual(selectionAt("sentence", 99, { ...film, outro: undefined }), { start: 32, end: 32, scope: "range" })

  const crossfade = structuredClone(film)
  // Frame 315 makes the first two scenes share frames 300 to 314. At 10.2 s, frame 306, the later
  // scene wins.
  crossfade.scenes[0].endFrame = 315
  assert.equal(selectionAt("scene", 10.2, crossfade).sceneId, "s2")
})

test("a drag snaps to the nearest boundary, a sentence's first", () => {
  const index = structuredClone(film)
  // Puts a sentence start and a scene start both at 10 s, so the label shows which of them wins
  // the tie.
  index.scenes[1].sentences[0].start = 10
  const snap = (time: number, more = {}) => snapTime(time, { index, pixelsPerSecond: 100, ...more })
  assert.equal(snap(10.07).label, t("editor.snapTarget", { label: t("editor.lineStart", { number: "1" }) }))
  // At 100 pixels a second this is 10 pixels off, too far to snap, while the 7 pixels above were
  // near enough.
  assert.deepEqual(snap(10.1).target, { kind: "frame", time: 10.1 })
  // The beat at 5 s is number 2 because the unusable one before it still counts.
  assert.equal(snap(5.05, { beats: [-1, { time: 5 }] }).target?.label, t("editor.beatNumber", { number: "2" }))
  assert.equal(snap(5.05, { beats: [5], playhead: 5 }).target?.kind, "playhead")
  assert.deepEqual(snap(10.1, { altKey: true, pixelsPerSecond: 1 }), { time: 10.1, snapped: false, label: "" })
  assert.equal(snap(10, { pixelsPerSecond: 0 }).snapped, false)
})

test("notes that only touch share a row and are not each other's business", () => {
  const notes = [noteAt("a", 0, 2), noteAt("b", 2, 3), noteAt("c", 1, 4), noteAt("d", 5), noteAt("e", 5)]
  // c overlaps a and needs a second row; b starts on the frame where a ends and takes the first
  // again. d and e are moments on one frame, so they can't share a row.
  assert.deepEqual(
    stackNotes(notes).map(({ note, row }) => note.id + row),
    ["a0", "c1", "b0", "d0", "e1"],
  )
  const met = (start: number, end: number) =>
    overlappingNotes({ start, end }, notes)
      .map(({ id }) => id)
      .join("")
  assert.deepEqual([met(2, 5), met(2, 2), met(5, 5), met(5, 6)], ["bc", "bc", "de", "de"])
})

test("a picked text names its prop only when it stands once", () => {
  const scene = {
    title: "Soft glow",
    component: { params: { props: { title: "Soft glow", items: ["Soft  glow", { label: "Quiet" }] } } },
  }
  // The scene's title and the title prop have the same path and count once, which leaves two
  // candidates, not three.
  const twice = matchElement("  Soft \n glow", scene)
  assert.deepEqual(
    [twice.status, twice.candidates.map(({ propPath }) => propPath)],
    ["ambiguous", ["title", "items.0"]],
  )
  assert.equal(matchElement("Quiet", scene).propPath, "items.1.label")
  assert.equal(matchElement("quiet", scene).status, "miss")
})

test("a selection is described by scene, lines, times and files", () => {
  assert.deepEqual([0, 59.96, 65.04, 3725].map(selectionTimeText), ["0:00.0", "1:00.0", "1:05.0", "62:05.0"])
  assert.equal(
    describeSelection({ start: 13.5, end: 19 }, film, true),
    "第 2 幕“Title 2” 第 2–3 句 · 0:13.5 – 0:19.0 · 5.5 秒 · scenes/s2.tsx",
  )
  assert.deepEqual(
    [31, 32].map(t => describeSelection({ t }, film)),
    ["片尾 · 0:31.0", "片尾 · 0:32.0"],
  )
})

test("a package speaks in the terms of where the picture comes from", () => {
  // Starts on frame 301. The note "before" ends at 10.033 s, which rounds to that same frame, so
  // it only touches the selection and stays out of the package.
  const selection = { start: 10 + 1 / 30, end: 12, rect: [0.1, 0.2, 0.3, 0.4] }
  const notes = [noteAt("before", 9, 10.033), noteAt("on", 10.033)]
  const unpack = (index: object, source?: object) => {
    const [line, ...json] = selectionPackage("w1", selection, { ...film, ...index }, null, notes, source).split("\n")
    assert.ok(line.endsWith(t("editor.intentRule")))
    return JSON.parse(json.join("\n"))
  }

  const own = unpack({})
  assert.deepEqual(Object.keys(own), ["jobId", "selection", "scenes", "sentences", "notes"])
  // The scene is given with its full span, not cut to the selection, and its title keeps the ==
  // marks.
  assert.deepEqual(own.scenes, [
    { sceneId: "s2", title: "Title ==2==", start: 10, end: 20, file: "scenes/s2.tsx", props: { heading: "Heading 2" } },
  ])
  assert.deepEqual(
    own.notes.map((note: { id: string }) => note.id),
    ["on"],
  )

  const size = { width: 1920, height: 1080 }
  const place = {
    timestampSeconds: 10.033,
    rectNormalized: selection.rect,
    rectPixels: { x: 192, y: 216, width: 576, height: 432 },
  }
  assert.deepEqual(unpack({}, { path: "/a.mp4", ...size }).location, { path: "/a.mp4", ...place })
  const external = { kind: "remotion", sourceDir: "/film", composition: "Main", ...size }
  // For an outside project the location names its source folder instead of the video, and the
  // pixel size comes from the project.
  assert.deepEqual(unpack({ external }, { path: "/a.mp4" }).location, { path: "/film", ...place, composition: "Main" })
})
