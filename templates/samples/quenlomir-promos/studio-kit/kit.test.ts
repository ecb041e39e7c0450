/*
 * Checks the three pieces that the scenes' colours and timing rest on: the palette with its
 * opacity suffix, the beat clock, and the weekday search. Each test calls the plain functions with
 * a small hand-made input, so nothing is rendered.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { alpha, beatOf, kit } from "./kit.tsx"
import { dayOf, type Week } from "./plan.tsx"

/**
 * Fills in frame 0 at 30 frames a second with no params, and lets a test override any of it. The
 * cast hides the fields that are left out.
 */
const input = (given: object) => ({ frame: 0, fps: 30, params: {}, ...given }) as SceneInput

test("a colour counts as six digits only, and the tones follow it", () => {
  const light = kit(input({ theme: { background: "#FFFFFF", text: "#000000", accent: "#abc" } }))
  assert.deepEqual([light.panel, light.panel2, light.line, light.lime], ["#f4f4f4", "#e9e9e9", "#d6d6d6", "#C9F65A"])
  assert.deepEqual(
    [kit(input({})).panel, alpha("#C9F65A", 0.55), alpha("#C9F65A", 2)],
    ["#141718", "#C9F65A8c", "#C9F65Aff"],
  )
})

test("the clock counts the beats of the whole film", () => {
  const at = (bar0: number, f0: number) => beatOf(input({ params: { bar0, f0 } })).toFixed(4)
  // These scenes start a fraction before their bar line: 116 frames are 3.8667 seconds and two
  // bars 3.8710, so the first beat value is slightly negative.
  assert.deepEqual([at(2, 116), at(6, 348), at(22, 1277)], ["-0.0089", "-0.0267", "-0.0289"])
  assert.equal(beatOf(input({ frame: 45 })).toFixed(1), "3.1")
})

test("the earliest weekday of a sentence is found", () => {
  const english: Week = {
    marker: "",
    days: [
      ["Mon", "Monday"],
      ["Wed", "Wednesday"],
    ].map(([short, full]) => ({ short, full })),
    due: "",
    size: 1,
  }
  // Here 三 counts as a weekday only after 周, which is why "三天后" below expects -1.
  const chinese: Week = { marker: "周", days: [..."一二三"].map(day => ({ short: day, full: day })), due: "", size: 1 }
  for (const [text, week, day] of [
    ["Wednesday or Monday", english, 0],
    ["On Monday, then", english, -1],
    ["周三不如周二", chinese, 1],
    ["三天后", chinese, -1],
  ] as const)
    assert.equal(dayOf(text, week), day, text)
})
