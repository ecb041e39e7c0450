/*
 * Checks what has to agree between the film's data, its music and its two ways of drawing the
 * city. Scene times in both storyboards must follow one another without a gap, the drum must weigh
 * the right beats, and the city's shape and camera path must hold together. The last test compares
 * the sketch's projection with that of three.js.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { PerspectiveCamera, Triangle, Vector3 } from "three"
import chinese from "../overview/storyboard.json" with { type: "json" }
import english from "../overview-en/storyboard.json" with { type: "json" }
import { kick } from "./clock.tsx"

// Each module brings these itself.
Object.assign(globalThis, { PALETTE_NAMES: [] })
/**
 * Imported here and not at the top, because static imports run before the line that sets the
 * global.
 */
const { FACES, layout, liveCam } = await import("./city-model.tsx")
const { lensOf, SKETCH_H, SKETCH_W, screenX, screenY, seen } = await import("./sketch-lens.tsx")

test("both cuts keep their scenes on the music's bars", () => {
  for (const { scenes } of [english, chinese]) {
    const starts = scenes.map(scene => scene.component.params.props.startFrame)
    const ends = scenes.map((scene, i) => starts[i] + Math.ceil(scene.duration.seconds * 30))
    assert.deepEqual(starts, [0, 115, 527, 1350, 1761, 2275])
    assert.deepEqual(ends, [...starts.slice(1), 2636])
  }
  // Bar -0.25 is beat -1, which wraps round to the fourth weight, 1.
  assert.deepEqual(
    [-0.25, 0, 0.25, 0.5].map(b => kick(b, 0.42858)),
    [1, 0.65, 0.8, 0.5],
  )
})

test("the avenue is free, every face looks outward, and the camera never jumps", () => {
  assert.ok(layout().every(({ x, w }) => Math.abs(x) - w / 2 > 12))
  for (const { normal, corners } of FACES) {
    const [a, b, c] = corners.map(corner => new Vector3(...corner))
    assert.equal(new Triangle(a, b, c).getNormal(new Vector3()).dot(new Vector3(...normal)), 1)
  }
  for (const bar of [14.7, 18.75, 20, 22, 24]) {
    // Compares place, target and angle just before and at the bar.
    const [before, after] = [bar - 1e-9, bar].map(liveCam).map(({ pos, look, fov }) => [...pos, ...look, fov])
    assert.ok(
      before.every((value, i) => Math.abs(value - after[i]) < 1e-3),
      `at bar ${bar}`,
    )
  }
})

test("the sketch sees a point where the export's camera does", () => {
  for (const cam of [12, 17, 21, 26].map(liveCam)) {
    const camera = new PerspectiveCamera(cam.fov, 16 / 9, 1, 9000)
    camera.position.set(...cam.pos)
    camera.lookAt(...cam.look)
    camera.updateMatrixWorld()
    const { x, y } = new Vector3(30, 45, -120).project(camera)
    const point = seen(lensOf(cam), 30, 45, -120)
    // `project` gives -1 to 1 with y upwards, hence `1 - y` for the canvas.
    assert.ok(Math.hypot(screenX(point) - ((1 + x) * SKETCH_W) / 2, screenY(point) - ((1 - y) * SKETCH_H) / 2) < 1e-6)
  }
})
