import assert from "node:assert/strict"
import { test } from "node:test"
import { createClock } from "./clock.ts"

const SPEED = 30 / 1000
const SCREEN = 1000 / 60

test("after ten minutes the picture is where the sound is, whatever the sound device's own speed", () => {
  for (const device of [0.999, 1, 1.002]) {
    const clock = createClock()
    clock.start(0, 0)
    let before = 0
    for (let now = SCREEN; now < 600_000; now += SCREEN) {
      // The sound needs a moment to begin, and its place is told in steps of a few milliseconds.
      const heard = Math.floor(Math.max(0, now - 120) / 10) * 10 * device * SPEED
      const position = clock.step(now, SPEED, heard)
      assert.ok(Math.abs(position - heard) < 1, `${position} at ${now} ms, heard is ${heard}`)
      assert.ok(position >= before)
      before = position
    }
  }
})

test("the film waits for a sound without data, and runs alone without one or beside a dead one", () => {
  const clock = createClock()
  clock.start(10, 0)
  assert.equal(clock.step(100, SPEED, null), 10)
  assert.equal(clock.step(200, SPEED, undefined), 13)
  assert.equal(clock.step(300, SPEED, 13), 13)
  assert.equal(clock.step(1200, SPEED, 13), 13)
  assert.ok(clock.step(1400, SPEED, 13) > 18)
  // A sound that has been somewhere else all the while is followed at once.
  assert.equal(clock.step(1500, SPEED, 40), 40)
})
