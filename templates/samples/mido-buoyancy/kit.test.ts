/*
 * Pins the clay's outline at its three key shapes, and the beats and progress that `timing` gives
 * when sentences are missing or a shot lasts a single frame.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { timing } from "../mido-kit/series.tsx"
import { clayShape } from "./kit.tsx"

test("a ball of clay becomes a flat disc and then a boat with a keel", () => {
  const boxOf = (p: number) => {
    const { outline } = clayShape(p)
    const [xs, ys] = [outline.map(([x]) => x), outline.map(([, y]) => y)]
    return [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)].map(Math.round)
  }
  assert.deepEqual(boxOf(0), [-70, 70, 0, 140])
  assert.deepEqual(boxOf(0.42), [-245, 245, -8, 52])
  assert.deepEqual(boxOf(1), [-245, 245, -25, 170])
})

test("a scene without its narration keeps its beats", () => {
  const at = (frame: number, sentences: object[], durationInFrames = 300) => {
    const scene = { frame, fps: 30, durationInFrames, layout: { content: {} }, params: {}, sentences }
    return timing(scene as unknown as SceneInput, 0.9)
  }
  assert.deepEqual([at(0, []).start(2), at(0, []).end(2)], [6, 8])
  assert.equal(at(0, [{ start: 0, end: 1.5 }]).start(0), 0)
  // Sentence 1 falls back to second 3; at 30 fps frame 117 is 3.9 s, where the 0.9 s beat is
  // complete.
  assert.deepEqual([at(90, []).at(1), at(117, []).at(1), at(117, []).at(1, 0.9)], [0, 1, 0])
  // One frame would make the divisor 0 without its floor of 1.
  assert.equal(at(0, [], 1).q, 0)
})
