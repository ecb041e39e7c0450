/*
 * Checks the kit's arithmetic without drawing a picture: grids and the ground, the 3D camera,
 * routes, map boxes, and the texts and cues that a scene reads from its input. The inputs are
 * small enough to follow by hand, and most floats are rounded to three digits before they are
 * compared. `land` turns four grey levels into a 3 × 3 grid over a box of 0.31° by 0.18°, which
 * the terrain and camera tests share.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import {
  boxOf,
  type CameraKey,
  camera3D,
  cues,
  type Grid,
  gridOf,
  ground,
  list,
  proj,
  route,
  sample,
  txt,
} from "./kit.tsx"

const rounded = (values: Iterable<number>, digits = 3) => Array.from(values, value => Number(value.toFixed(digits)))

const spec = { slot: "height", key: "height", width: 3, height: 3, elevMin: 0, elevMax: 1000 }
const land = (levels: number[]): Grid => ({
  ...gridOf(spec, { width: 2, height: 2, values: levels }),
  bbox: [105.85, 28.18, 106.16, 28.36],
})

test("a grey picture becomes heights that meet at its corners, and the ground ends with them", () => {
  const grid = land([0, 0.2, 0.4, 1])
  assert.deepEqual(rounded(Array.from(grid.values)), [0, 100, 200, 200, 400, 600, 400, 700, 1000])
  // Coordinates off the grid are clamped to its edge: (-3, 9) becomes (0, 1), the south-west
  // corner with its 400.
  assert.equal(sample(grid, -3, 9), 400)
  assert.deepEqual(rounded(ground(grid, [106.005, 28.27])), [0, 0.8, 0])
  assert.deepEqual(rounded(ground(grid, [105.85, 28.36])), [-15.19, 0, -9.952])
})

test("the camera stands as its key says, rises at the end, and looks over a ridge", () => {
  const keys: CameraKey[] = [[0, 106.005, 28.27, 6500, 35, 48]]
  const flat = land([0, 0, 0, 0])
  assert.deepEqual(rounded(camera3D(flat, keys, 3, 10).position), [3.357, 6.5, 4.794])
  assert.equal(rounded(camera3D(flat, keys, 10, 10).position)[1], 7.93)

  // The last row is the southern edge, and the camera stands south-east of its target, so the
  // ground climbs towards it and would block its view.
  const ridge = { ...flat, values: [0, 0, 0, 0, 0, 0, 9000, 9000, 9000] }
  assert.ok(camera3D(ridge, keys, 3, 10).position.y > 9)
})

test("a march keeps an even pace and passes through its points", () => {
  const straight = route([
    [0, 0],
    [10, 0],
  ])
  assert.deepEqual(
    [-1, 0.5, 2].map(u => rounded(straight.along(u))),
    [
      [0, 0],
      [5, 0],
      [10, 0],
    ],
  )
  assert.deepEqual(route([[3, 4]]).along(0.7), [3, 4])
  const bent = route([
    [0, 0],
    [4, 4],
    [9, 0],
  ])
  assert.ok(bent.upTo(1, 400).some(([x, y]) => Math.hypot(x - 4, y - 4) < 0.05))
})

test("a map's view moves from one box to the other, and points lie on it in proportion", () => {
  const [from, to] = [
    [100, 20, 110, 30],
    [104, 24, 106, 26],
  ] as const
  assert.deepEqual(
    [0, 0.5, 1].map(progress => boxOf({ from, to, progress })),
    [from, [102, 22, 108, 28], to],
  )
  assert.deepEqual(proj(from)([105, 25]), [960, 540])
})

test("params fall back to their defaults, and unspoken cues to their paragraph", t => {
  // `note` is a bare text rather than an object, so it has no default.
  provide(t, "meta", { params: { title: { default: "渡河" }, names: { default: ["甲"] }, note: "only documented" } })
  const sentences = [
    { id: "1", text: "天还没亮。", start: 0, end: 2 },
    { id: "2", text: "桥架好了，大家过河。", start: 2, end: 6 },
  ]
  const params = { empty: "", seven: 7, gone: null, narrationLines: ["天还没亮。", "桥架好了，大家过河。"] }
  const p = {
    frame: 0,
    fps: 30,
    durationInFrames: 240,
    layout: { content: {} },
    sentences,
    params,
  } as unknown as SceneInput
  assert.deepEqual(
    ["title", "empty", "seven", "note"].map(key => txt(p, key)),
    ["渡河", "", "7", ""],
  )
  assert.deepEqual([list(p, "names"), list(p, "note")], [["甲"], []])
  const { at } = cues(p)
  assert.deepEqual([at("天还"), at("没有说", 1), at("", 9)], [0, 2, 2])
})
