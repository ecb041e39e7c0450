/*
 * Checks the arithmetic behind the film's pictures without rendering any component. Most tests
 * sample a function at chosen seconds or points and compare the numbers, on both sides of a change
 * where a jump would show. The particle tests go through one helper that fixes the stage and the
 * field, so that only the dot and the second vary.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { countAt } from "./chapter1.tsx"
import { CHAPTER_STARTS, kick } from "./clock.tsx"
import { emWidth, tokenize } from "./code.tsx"
import { MARK_BARS, markHit, roundedRect } from "./mark.tsx"
import { mosaicPlace } from "./opening.tsx"
import { denseIndex, N2, N3, type Particle, particle1, sphere, T1 } from "./particles.tsx"

const near = (a: number, b: number, by = 0.01) => assert.ok(Math.abs(a - b) <= by, `${a} is not ${b}`)

/**
 * particle1 writes into the array it is given. A new one for each call lets two moments be
 * compared without the second overwriting the first. Slots 0 to 2 are read as the place and slot 4
 * as the alpha.
 */
const at = (i: number, g: number): Particle => {
  const out = [0, 0, 0, 0, 0, 0]
  particle1(i, { g, W: 1920, H: 1080, field: () => 0.5 }, out)
  return out
}

test("every dot has its own place on the dense sphere, and the first ones slide only a little", () => {
  const places = Array.from({ length: N3 }, (_, i) => denseIndex(i))
  assert.equal(new Set(places).size, N3)
  const ball = { R: 1, cx: 0, cy: 0, yaw: 0, pitch: 0 }
  // Both are filled anew for each dot, so the distance is taken before the next pair. With a
  // radius of 1 it is a share of the radius, and 0.08 is the most a dot may slide.
  const [from, to] = [at(0, 0), at(0, 0)]
  const slides = places.slice(0, N2).map((slot, i) => {
    sphere(i, N2, ball, from)
    sphere(slot, N3, ball, to)
    return Math.hypot(from[0] - to[0], from[1] - to[1], from[2] - to[2])
  })
  assert.ok(Math.max(...slides) < 0.08, `${Math.max(...slides)}`)
})

test("dots come when they are due, and never jump", () => {
  const alpha = (i: number, g: number) => at(i, g)[4]
  assert.deepEqual([alpha(0, T1.run - 0.01), alpha(63, T1.run + 0.55), alpha(64, T1.bloom)], [0, 1, 0])
  assert.deepEqual([alpha(N2, T1.expand - 0.01), alpha(N2, T1.dense)], [0, 0])
  // Each of these seconds is a change of phase, looked at from 0.1 milliseconds before and after.
  for (const mark of [T1.lift, T1.expand, T1.dense, T1.dense + 1.6, T1.galaxy]) {
    for (const i of [0, 7, 1200, N2 - 1]) {
      const [before, after] = [at(i, mark - 1e-4), at(i, mark + 1e-4)]
      // On a beat the sphere swells by up to 8.
      for (const axis of [0, 1, 2]) near(before[axis], after[axis], 9)
    }
  }
})

test("a beat's first frame is its brightest, however its second is rounded", () => {
  for (const start of CHAPTER_STARTS) {
    // 18 frames at 30 a second are one beat of 0.6. A phase that rounding left just below 1 would
    // give a kick of about 0.01, far outside the tolerance.
    for (let beat = 0; beat < 12; beat++) near(kick(start + (18 * beat) / 30), 1)
  }
})

test("the mosaic finds the bars and the key of the mark", () => {
  const [[x, y, width]] = MARK_BARS
  // The third number is the expected hit: 1 for a bar, 2 for the key, 0 for neither. The second
  // point lies in the corner of the bar's box and still misses.
  const points = [
    [x + 6.5, y + 6.5, 1],
    [x + 0.5, y + 0.5, 0],
    [x + width, y + 6.5, 1],
    [70, 73.5, 2],
    [84, 64, 0],
  ]
  assert.deepEqual(
    points.map(([mx, my]) => markHit(mx, my)),
    points.map(([, , hit]) => hit),
  )
  const { left, top, height } = mosaicPlace(1920, 1080)
  near(left, 695.74)
  near(top, 195.61)
  near(height, 505.53)
  // The radius of 99 is held to half the shorter side, 10 / 2 = 5.
  assert.equal(
    roundedRect(0, 0, 20, 10, 99),
    "M5 0H15A5 5 0 0 1 20 5V5A5 5 0 0 1 15 10H5A5 5 0 0 1 0 5V5A5 5 0 0 1 5 0Z",
  )
})

test("the number in the code is deleted and typed anew", () => {
  // Seconds since the edit began: both digits are gone by 0.2, the new ones come 0.05 apart from
  // 0.3 on, and the result then stays.
  const typed = [-0.1, 0, 0.1, 0.2, 0.25, 0.3, 0.35, 0.4, 0.45, 3].map(since => countAt(T1.edit + since))
  assert.deepEqual(typed, ["64", "64", "6", "", "", "2", "20", "200", "2000", "2000"])
})

test("a line of code is coloured without losing a character", () => {
  // Holds a wide character, one beyond 16 bits and a quote left open, all after the slashes and so
  // within the one comment token. Token 0 is the indent, which makes the tag token 1.
  const line = '  <circle r={1} cx={1.3 * x} /> // 太阳 “up” 𝒙 "a'
  const tokens = tokenize(line)
  assert.equal(tokens.map(({ text }) => text).join(""), line)
  assert.deepEqual([tokens[1].kind, tokens.at(-1)?.kind], ["tag", "comment"])
  near(emWidth("a太"), 1.602)
})
