/*
 * Checks the kit's pure helpers against worked values, without rendering anything. Only the params
 * test sets up `meta` first, because `num` reads that global when called.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneInput } from "@quenlomir/scene"
import { provide } from "../kit.fixture.ts"
import { CURVE, clock, curvePath, fitted, fmt, HYPNO, NIGHT, num, stageAt } from "./kit.tsx"

test("the demonstration night has no gap, and its clock runs past midnight both ways", () => {
  HYPNO.forEach(([from], i) => {
    assert.equal(from, HYPNO[i - 1]?.[1] ?? 0)
  })
  assert.equal(HYPNO.at(-1)?.[1], NIGHT)
  // An end minute belongs to the next stage, so 14 is already lane 2; 480 and -1 match no stage
  // and take the last one's lane.
  assert.deepEqual([0, 13.9, 14, 240, 480, -1].map(stageAt), [0, 0, 2, 3, 0, 0])
  assert.deepEqual([0, 212, 480, 1440, -60].map(clock), ["23:00", "02:32", "07:00", "23:00", "22:00"])
})

test("the sleep curve is drawn from the left, and flat it lies on its base line", () => {
  const points = (path: string) => (path ? path.slice(1).split("L") : [])
  // Half gives floor(220 * 0.5) + 1 = 111 points; a single point yields an empty path, and 2 is
  // clamped to 1.
  assert.deepEqual(
    [0, 0.5, 1, 2].map(reveal => points(curvePath(reveal)).length),
    [0, 111, 221, 221],
  )
  const flat = points(curvePath(1, 1, 540))
  assert.deepEqual([flat[0], flat.at(-1)], [`${CURVE.x0}.0 540.0`, `${CURVE.x1}.0 540.0`])
  assert.ok(flat.every(point => point.endsWith(" 540.0")))
})

test("params: a number that cannot be read is 0, a missing one the default; a line shrinks only to fit", t => {
  provide(t, "meta", { params: { score: { default: 92 } } })
  const read = (score: unknown) => num({ params: { score } } as unknown as SceneInput, "score")
  // Only null and undefined reach the default, through `??`; "high" becomes NaN, then 0.
  assert.deepEqual([70, "81", "", "high", null, undefined].map(read), [70, 81, 0, 0, 92, 92])
  assert.equal(fmt("抬高 {n}°{missing}", { n: "12.0" }), "抬高 12.0°")
  assert.deepEqual(fitted("暮曦", 560, 132, 26), { fontSize: 132, letterSpacing: 26 })
  // Two full-width characters need 2 * (132 + 26) = 316, so a room of 158 halves size and spacing
  // alike.
  assert.deepEqual(fitted("暮曦", 158, 132, 26), { fontSize: 66, letterSpacing: 13 })
})
