/*
 * Checks the kit's pure helpers against numbers worked out by hand. Tests that read params call
 * `provide` first, as the kit merely declares `meta`. The scene inputs are partial objects cast to
 * the full type, holding little more than what the helpers read.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import { clock, fit, num, outBack, rgba, shake, typed } from "./kit.tsx"

const input = (params: Record<string, unknown>, sentences: object[] = []) =>
  ({ frame: 0, fps: 30, durationInFrames: 300, layout: { content: {} }, sentences, params }) as unknown as SceneInput

const near = (actual: number, expected: number) => assert.ok(Math.abs(actual - expected) < 0.002, `${actual}`)

test("the beats follow tempo and offset, and whatever is no tempo is 126", t => {
  provide(t, "meta", { params: { bpm: { default: 126 }, beatOffset: { default: 0 } } })
  // A beat lasts 60 / 126 = 0.476 seconds here, so beat 16 falls at 7.619.
  for (const bpm of [undefined, null, 0, "fast", 126]) near(clock(input({ bpm })).beat(16), 7.619)
  const { beat, lastBeat } = clock(input({ bpm: 120, beatOffset: 0.2 }))
  // With beats of 0.5 seconds from 0.2 on, second 1.3 is 2.2 beats in and goes back to beat 2, at
  // 1.2.
  assert.deepEqual([beat(-2), beat(0.5), lastBeat(0.1), lastBeat(1.3)], [-0.8, 0.45, 0.2, 1.2])
  assert.equal(num(input({ bpm: "fast" }), "bpm"), 0)
})

test("a cue is found by its occurrence, and what is not spoken has a second to fall back on", t => {
  provide(t, "meta", { params: {} })
  // Five characters share five seconds, so the second cue, three characters in, is due at 1 + 3 =
  // 4.
  const { at, start, end } = clock(input({}, [{ id: "a", text: "拍照，拍照", start: 1, end: 6 }]))
  assert.deepEqual(
    [at("拍照", 9), at("拍照", 9, 1), at("拍照", 9, 2), at("", 9), start(1, 9), end(1, 9)],
    [1, 4, 9, 9, 1, 6],
  )
  assert.equal(clock(input({})).start(0, 9), 9)
})

test("texts are typed by whole characters and shrink to their room; the jolt ends", () => {
  assert.deepEqual([typed("a𠮷b", -1), typed("a𠮷b", 0.7), typed("a𠮷b", 2)], ["", "a𠮷", "a𠮷b"])
  assert.deepEqual([fit("翎见", 100, 200), fit("翎见", 100, 100), fit("翎见", 100, 110, 5)], [1, 0.5, 110 / 210])
  assert.deepEqual([rgba("#5cf", 0.5), rgba("#5CF0C8", 1)], ["rgba(85,204,255,0.5)", "rgba(92,240,200,1)"])
  assert.deepEqual([shake(0.9, 1), shake(1.4, 1)], [undefined, undefined])
  // 0.563 is where the curve is highest.
  near(outBack(0.563), 1.121)
})
