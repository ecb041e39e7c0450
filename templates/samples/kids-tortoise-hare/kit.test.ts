/*
 * These tests pin the arithmetic of steps, aim and interp. They call the functions directly and
 * render nothing, comparing computed decimals through near.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { aim, BEAT, interp, steps } from "./kit.tsx"

const near = (value: number, expected: number) =>
  assert.ok(Math.abs(value - expected) < 1e-6, `${value} != ${expected}`)

test("the tortoise rests, and lands on the beats of the film", () => {
  // In the third row, gs 1 and t 1 make film second 2, which is beat 3; the walk began in beat 1,
  // so n is 2.
  const counts: [gs: number, t: number, from: number, until: number, n: number][] = [
    [1, 0.08, 0, 5, 0],
    [1, 1 / 3 + 1e-9, 0, 5, 1],
    [1, 1 + 1e-9, 0, 5, 2],
    // A walk that begins on a beat does not count it.
    [10, 0.1, 0, 5, 0],
    [10, 2 / 3 + 1e-9, 0, 5, 1],
    // It stands where it stopped.
    [0, 9, 0, 2 * BEAT + 1e-9, 2],
  ]
  for (const [gs, t, from, until, n] of counts) near(steps(gs, t, from, until).n, n)
  assert.equal(steps(1, 0, 0, 5).total, 8)
  assert.equal(steps(0, 1, 1, 1).total, 1)
  assert.equal(steps(0, 0.2, 0.5).since, 9)
})

test("both legs go on across a cut within a beat", () => {
  // Both calls add up to the same film second, so a cut must not swap the legs.
  for (const cut of [3.1, 7.45, 12]) assert.equal(steps(0, cut, 0).frame, steps(cut, 0, 0).frame)
})

test("the camera shows no edge, and a road is level beyond its ends", () => {
  near(aim(1.32, 1900, 760).x, 1920 - 960 / 1.32 - 960)
  assert.deepEqual(
    [-1, 5, 15, 99].map(x => interp(x, [0, 10, 20], [0, 40, 70])),
    [0, 20, 55, 70],
  )
})
