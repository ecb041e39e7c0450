/*
 * Checks moving about a film by key, wheel, zoom and note, and cutting scene labels to fit. Each
 * case calls plain functions with literal input, so no page is needed.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { filmOf, noteAt } from "../editor/editor-film.fixture.ts"
import { timelineLabel } from "../editor/timeline/timeline-label.ts"
import { fitSelectionViewport, noteNavigation, wheelIntent, zoomViewport } from "../editor/timeline-navigation.ts"
import { keyAction, parseTime, type Step, secondsText, seekTarget } from "./timeline-strip.ts"

test("a step lands in the centre of a frame of the film", () => {
  // Frames are counted at 30 a second. A delta of 1.7 is cut to 1; 4 s is frame 120, so going back
  // lands on the line's own start at 105. Past the last stop the frame stays put, and a 5 s video
  // ends the film at frame 149.
  const cases: [from: number, step: Step, frame: number, duration?: number][] = [
    [1, { type: "frame", delta: 1.7 }, 31],
    [1, { type: "second", delta: -5 }, 0],
    [4, { type: "sentence", dir: -1 }, 105],
    [105.5 / 30, { type: "sentence", dir: -1 }, 15],
    [0.2, { type: "sentence", dir: -1 }, 0],
    [18, { type: "sentence", dir: 1 }, 540],
    [12, { type: "scene", dir: 1 }, 600],
    [0, { type: "time", seconds: 99 }, 659],
    [0, { type: "time", seconds: 99 }, 149, 5],
  ]
  for (const [from, step, frame, duration] of cases) {
    assert.equal(seekTarget(filmOf(2), from, step, duration), (frame + 0.5) / 30, JSON.stringify([from, step]))
  }
})

test("stepping keys work under a Chinese input method and leave combinations alone", () => {
  assert.deepEqual(keyAction({ key: "】" }), { type: "sentence", dir: 1 })
  assert.deepEqual(keyAction({ key: "Process", code: "BracketLeft" }), { type: "sentence", dir: -1 })
  assert.deepEqual(keyAction({ key: "ArrowLeft", shiftKey: true }), { type: "second", delta: -1 })
  // With Shift the key types a brace, so the key code alone must not trigger a step.
  assert.equal(keyAction({ key: "{", code: "BracketLeft", shiftKey: true }), null)
  assert.equal(keyAction({ key: "ArrowLeft", ctrlKey: true }), null)
  assert.deepEqual(["第 12 秒", "1：02:03", "1..2", ""].map(parseTime), [12, 3723, null, null])
  assert.match(secondsText(59.99), /59\.9/)
})

test("a zoom keeps its anchor and its limits", () => {
  const view = { seconds: 60, width: 1000, zoom: 1, scrollLeft: 0 }
  assert.deepEqual(zoomViewport(view, 2, 1000), { zoom: 2, scrollLeft: 1000 })
  // Zoom stops at 6, and without an anchor the middle of the view holds still: 500 × 6 − 500 =
  // 2500.
  assert.deepEqual(zoomViewport(view, 50), { zoom: 6, scrollLeft: 2500 })
  assert.deepEqual(fitSelectionViewport(view, 60, 0), { zoom: 1, scrollLeft: 0 })
  // At zoom 5 the film is 5000 pixels wide, so the selection's middle, 30 s, lies at 2500 and is
  // centred by scrolling to 2000.
  assert.deepEqual(fitSelectionViewport(view, 25, 35), { zoom: 5, scrollLeft: 2000 })
  assert.deepEqual(wheelIntent({ ctrlKey: true, deltaY: 1000 }), { type: "zoom", factor: Math.exp(-1.2) })
  // Delta mode 1 counts lines, taken as 16 pixels each.
  assert.deepEqual(wheelIntent({ shiftKey: true, deltaMode: 1, deltaY: 3 }), { type: "pan", delta: 48 })
  assert.equal(wheelIntent({ deltaMode: 1, deltaY: 3 }), null)
})

test("notes at one second are visited one after another", () => {
  const notes = [noteAt("late", 9), noteAt("a", 5), noteAt("b", 5)]
  const from = (direction: number, active?: string) => noteNavigation(notes, direction, 5, active)?.id
  // The active note decides where to go on from; by time alone, b could never be reached after a.
  assert.deepEqual([from(1), from(-1), from(1, "a"), from(1, "late")], ["a", undefined, "b", undefined])
})

test("a scene's label is cut by width, never inside a character", () => {
  // Narrow letters take half a unit, and the space before the ellipsis is dropped.
  assert.equal(timelineLabel("abcdefghijklm opqrstuvwxyzabcd", 8), "abcdefghijklm…")
  assert.equal(timelineLabel("一二三四五六七八九十", 6), "一二三四五…")
  assert.equal(timelineLabel("一二三四五e\u0301é", 6), "一二三四五e\u0301é")
  assert.equal(timelineLabel("👩‍👩‍👧👩‍👩‍👧👩‍👩‍👧", 2), "👩‍👩‍👧…")
})
