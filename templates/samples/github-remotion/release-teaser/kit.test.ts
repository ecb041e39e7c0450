/*
 * Checks the film's arithmetic by calling kit.tsx's functions with fixed inputs, without rendering
 * anything: the ring's path and light, its geometry and shading, then the letters and the reading
 * of params. Most numbers are compared within a slack, since poses and normals come out of
 * floating-point sums.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { charState, createRing, curve, dot, fitText, ringPose, rotate, shader, shotOf, units } from "./kit.tsx"

const near = (a: number, b: number, slack = 1e-6) => assert.ok(Math.abs(a - b) < slack, `${a} is not ${b}`)

test("the ring comes to rest, keeps its light turning and is gone before the end", () => {
  const begin = { x: 498, y: -200, scale: 2.78, rx: 0.4, ry: -0.55, rz: -0.42, lightAngle: -0.8, opacity: 0 }
  for (const [key, value] of Object.entries(ringPose(0))) near(value, begin[key as keyof typeof begin])
  const [rest, later] = [ringPose(702), ringPose(800)]
  near(rest.y, 270, 1e-3)
  near(rest.scale, 1.08, 1e-3)
  assert.ok(later.lightAngle > rest.lightAngle)
  near(ringPose(48).opacity, 1, 1e-3)
  near(ringPose(946).opacity, 0, 1e-3)
  assert.deepEqual(ringPose(2000), ringPose(959))
})

test("the ring's sides face outwards, and their light goes on from one to the next", () => {
  const ring = createRing(96)
  assert.equal(ring.length, 770)
  const [top, , wall] = ring
  near(top.normal[2], 1)
  assert.ok(dot(wall.normal, wall.centre) > 0)
  // Eight faces make up one section, so index 10 is the same outer wall one section on; the two
  // must share a normal where they meet, or the shading would show a step.
  const next = ring[8 + 2]
  for (const axis of [0, 1, 2]) near(wall.edges![1][axis], next.edges![0][axis])
  near(rotate([1, 0, 0], 0, 0, Math.PI / 2)[1], 1)
  const dark = shader({ f: 300, accent: "#9BC8DD", surface: "#151C22", intensity: 0 })
  assert.equal(dark([0, 0, 1], false), "rgb(4,5,6)")
})

test("letters, sizes and what params may hold", () => {
  assert.deepEqual([curve(0), curve(1)].map(Math.round), [0, 1])
  near(fitText("字".repeat(17)), 808 / 17.34)
  near(fitText("a\nb\nc\nd\ne"), 220 / 5.75)
  near(units("é👨‍👩‍👧"), 0.63 + 1.02)
  // At frame 10 the middle letter is 10 of 18 frames in, while the first, delayed by 7, has had 3.
  const [first, middle] = [0, 3].map(i => charState(10, 104, i, 7).opacity)
  assert.ok(first < middle)
  near(charState(103, 104, 3, 7).opacity, 0)
  const shots = [7, 2.4, undefined].map(shot => shotOf({ params: { shot }, frame: 0, fps: 30 }).shot)
  assert.deepEqual(shots, [5, 2, 0])
  const lights = [5, "dark"].map(lightIntensity => shotOf({ params: { lightIntensity }, frame: 0, fps: 30 }).intensity)
  assert.deepEqual(lights, [2, 1])
})
