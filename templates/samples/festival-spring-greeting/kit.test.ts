/*
 * Checks the kit's colour, row, cue and list helpers and the paper shapes by exact numbers and
 * path strings, without rendering a component. The cue test first provides the `meta` defaults
 * that `list` falls back on.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import { list, rowXs, shade, timing } from "./kit.tsx"
import { scallop, sector } from "./papercut.tsx"

test("a colour is scaled, and what is no colour stays", () => {
  const cases = [
    ["#ffffff", 1.1, "#ffffff"],
    [" 8A1414 ", 0.5, "#450a0a"],
    ["rgba(0,0,0,.5)", 0.5, "rgba(0,0,0,.5)"],
  ] as const
  for (const [color, factor, expected] of cases) assert.equal(shade(color, factor), expected)
})

test("a row is centred by the widths of its characters", () => {
  // At size 100 the four characters take 100, 62, 55 and 100, so the centres are unevenly spaced.
  assert.deepEqual(
    rowXs("羊2，年", 100, 960, 1).map(x => Number(x.toFixed(1))),
    [851.5, 932.5, 991, 1068.5],
  )
  assert.deepEqual(rowXs("", 100, 960), [])
})

test("a cue is estimated inside the voiced part of its sentence, and an empty list switches off", t => {
  provide(t, "meta", { params: { topics: { default: ["守岁"] } } })
  const sentences = [{ id: "a", text: "传说它怕红色", start: 2, end: 6 }]
  const props = { frame: 0, fps: 30, durationInFrames: 300, params: { topics: [] }, sentences } as unknown as SceneInput
  const { start, at } = timing(props)
  // The space in "红 色" does not stop it being found, while "守岁", absent from the sentence, gives
  // back the 9 passed in.
  assert.deepEqual(
    [start(0, 0), at("红 色", 0), at("守岁", 9)].map(x => Number(x.toFixed(3))),
    [2.42, 4.573, 9],
  )
  assert.deepEqual(list(props, "topics"), [])
  assert.deepEqual(list({ ...props, params: {} }, "topics"), ["守岁"])
})

test("a fan opens clockwise into a whole disc, and a rim has its first notch at the top", () => {
  assert.match(sector(0, 0, 10, 0, 180), /A10 10 0 0 1 0 10/)
  assert.match(sector(0, 0, 10, 0, 180.5), /A10 10 0 1 1/)
  // Nearly a full turn is drawn as two arcs, because SVG leaves out an arc whose ends coincide.
  assert.match(sector(0, 0, 10, 0, 359.95), /^M-10 0 A.+A/)
  assert.match(scallop(0, 0, 300, 22, 18), /^M0 -282 L/)
})
