/*
 * Checks the frame arithmetic of note-time.ts on one small film with two adjoining scenes at 25
 * frames a second. Tests that need another film copy the shared index with changes, so none alters
 * what the next one reads. Between them they follow a note from its stored seconds to its place in
 * the film and the frame pictured for it.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { frameAt, noteSeconds, noteShotTime, placedNote } from "./note-time.ts"

const index = {
  fps: 25,
  totalSeconds: 20,
  totalFrames: 500,
  scenes: [
    { id: "intro", start: 0, end: 8, startFrame: 0, endFrame: 200 },
    { id: "demo", start: 8, end: 20, startFrame: 200, endFrame: 500 },
  ],
}

test("a second belongs to the frame that it starts or falls into", () => {
  const cases = [
    [4.1, 30, 123],
    [1.16, 25, 29],
    [0.0399, 25, 0],
    [0, 30, 0],
    [-3, 30, 0],
  ]
  // In floating point 4.1 * 30 falls just short of 123, and the small addend in frameAt keeps it
  // from dropping to 122. 0.0399 * 25 is 0.9975 and stays in frame 0.
  for (const [seconds, fps, frame] of cases) assert.equal(frameAt(seconds, fps), frame)
})

test("a pinned note moves with its scene; others keep their whole-film time", () => {
  const pinned = { sceneId: "demo", offset: 2.333, start: 5 }
  // 2.333 * 25 is 58.325, rounded to 58; after the scene's start at 200 that is frame 258, or
  // 10.32 seconds.
  assert.equal(noteSeconds(index, pinned), 10.32)
  const [intro, demo] = index.scenes
  const moved = { ...index, scenes: [intro, { ...demo, start: 10, startFrame: 250 }] }
  assert.equal(noteSeconds(moved, pinned), 12.32)
  assert.equal(noteSeconds(index, { sceneId: "intro", offset: 99 }), 8)
  assert.equal(noteSeconds(index, { sceneId: "deleted", offset: 2, start: 21 }), 20)
  assert.equal(noteSeconds(index, { sceneId: null, t: 6.5 }), 6.5)
  assert.equal(noteSeconds(index, { start: "soon" }), 0)
})

test("a stretch stays in the scene that it ended in when that becomes shorter", () => {
  const note = { scope: "range", sceneId: "intro", offset: 6, start: 6, end: 7.5, t: 6 }
  const shorter = {
    ...index,
    scenes: [
      { ...index.scenes[0], end: 7, endFrame: 175 },
      { ...index.scenes[1], start: 7 },
    ],
  }
  const placed = (more: object) => placedNote(shorter, { ...note, ...more })
  // Strict equality: a note that has not moved comes back as the same object, not a copy.
  assert.equal(placedNote(index, note), note)
  assert.equal(placed({ endSceneId: "intro" }).end, 7)
  assert.equal(placed({ scope: "sentence" }).end, 7)
  // Into the next scene, where the user wanted it to end.
  assert.equal(placed({ endSceneId: "demo" }).end, 7.5)
  const cutOff = { sceneId: "intro", offset: 7.5, start: 7.5, end: 7.5 }
  // The offset is held to the scene's end at frame 175, then to 174, the last frame inside: 174 /
  // 25 is 6.96.
  assert.deepEqual([placed(cutOff).start, placed(cutOff).end], [6.96, 6.96])
  assert.equal(noteShotTime(shorter, cutOff).frameNumber, 174)
  const unpinned = { start: 25, end: 30 }
  assert.equal(placedNote(shorter, unpinned), unpinned)
  // The stretch now runs from 6 to 7. Its middle, 6.5, falls into frame 162, which begins at 6.48.
  assert.equal(noteShotTime(shorter, { ...note, endSceneId: "intro" }).atSeconds, 6.48)
})

test("a stretch is pictured at its middle, a picked rectangle where it was drawn", () => {
  const stretch = { start: 10, end: 14 }
  assert.deepEqual(noteShotTime(index, stretch), { frameNumber: 300, atSeconds: 12 })
  assert.deepEqual(noteShotTime(index, { ...stretch, rect: [0, 0, 1, 1] }), { frameNumber: 250, atSeconds: 10 })
  // Second 20 would be frame 500, one past the last.
  assert.deepEqual(noteShotTime(index, { start: 20 }), { frameNumber: 499, atSeconds: 19.96 })
  assert.deepEqual(noteShotTime({ ...index, fps: 30 }, { start: 1 / 30 }), { frameNumber: 1, atSeconds: 0.033 })
})
