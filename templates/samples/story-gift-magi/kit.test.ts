/*
 * Checks the kit's plain functions without rendering anything: where characters and chain links
 * stand, and what texts, lists and cue times fall back to. `input` builds a bare scene of 300
 * frames at 30 a second, which makes 10 seconds, and `provide` is called with the tables and
 * params before the kit functions that read them.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import { cues, layout, linksAlong, list, type Point, txt } from "./kit.tsx"

const input = (given: Partial<SceneInput>) =>
  ({ frame: 0, fps: 30, durationInFrames: 300, layout: { content: {} }, sentences: [], ...given }) as SceneInput

test("a line is kerned and tracked, digits share a cell, and one unknown character leaves only an estimate", t => {
  provide(t, "GLYPHS", { b: { A: [700, ""], V: [690, ""], 0: [500, ""], 1: [300, ""] } })
  provide(t, "KERN", { b: { AV: -100 } })
  // In `AV A` the V stands at 700 + 10 - 100 = 610: advance, tracking, kerning. In `10` the 1 is
  // 300 wide in a cell of 500, so it starts 100 in.
  for (const [text, tracking, mono, ok, xs, width] of [
    ["AV A", 10, false, true, [0, 610, 1310, 1570], 2270],
    ["10", 0, true, true, [100, 500], 1000],
    ["A麦琪 m,", 10, false, false, [], 690 + 2000 + 250 + 800 + 280 + 60],
  ] as const) {
    assert.deepEqual(layout(text, "b", tracking, mono), { ok, chars: [...text], xs, width }, text)
  }
})

test("links keep their pitch around a corner, and a short chain is one link", () => {
  const corner: Point[] = [
    [0, 0],
    [30, 0],
    [30, 35],
  ]
  // The corner is 65 long, so a pitch of 20 puts links at 0, 20, 40 and 60; the third lies 10 past
  // the bend.
  const links = linksAlong(corner, 20).map(({ x, y, turn }) => [x, y, turn].map(Math.round).join())
  assert.deepEqual(links, ["0,0,0", "20,0,0", "30,10,90", "30,30,90"])
  assert.deepEqual(linksAlong(corner, 100), [{ x: 0, y: 0, turn: 0 }])
})

test("what is missing falls back, but an empty text stays", t => {
  provide(t, "meta", { params: { name: { default: "Jim" }, words: { default: ["anger"] } } })
  assert.deepEqual(
    ["", 25, undefined].map(name => txt(input({ params: { name } }), "name")),
    ["", "Jim", "Jim"],
  )
  assert.deepEqual(list(input({ params: { words: [] } }), "words"), ["anger"])
  const spoken = cues(input({ sentences: [{ id: "a", text: "one two", start: 1, end: 3 }] as never }))
  assert.deepEqual([spoken.at("two", 9), spoken.at("six", 9), spoken.at("", 9), spoken.start(5, 9)], [2, 9, 9, 1])
  assert.deepEqual([cues(input({})).start(5, 9), cues(input({})).endAll()], [9, 10])
})
