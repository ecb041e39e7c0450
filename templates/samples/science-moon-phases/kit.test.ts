/*
 * Checks the geometry behind the moon pictures: the shortcut viewLight has to agree with light
 * worked out through a full camera, and the orbit has to run and tilt the right way.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { camera, dot, elongationOfAge, orbitPos, project, SUN_DIR, toCam, viewLight } from "./kit.tsx"

/**
 * The || 0 turns -0 into 0, since strict deepEqual tells the two apart.
 */
const rounded = (values: readonly number[]) => values.map(value => Math.round(value * 1000) / 1000 || 0)

test("the moon's face fits its place on the orbit", () => {
  for (const age of [0, 4.2, 7.4, 14.8, 22, 29]) {
    const theta = elongationOfAge(age)
    const [x, , z] = orbitPos(theta, 1)
    // Looks from the earth to the moon, with the north up.
    const seen = camera((Math.atan2(-x, -z) * 180) / Math.PI, 0)
    assert.ok(dot(seen.D, [-x, 0, -z]) > 0.999)
    assert.deepEqual(rounded(toCam(SUN_DIR, seen)), rounded(viewLight(theta)), `${age} days old`)
  }
})

test("seen from the north the moon runs counter-clockwise, and an inclined full moon stands higher", () => {
  const cam = camera(0, 89.5)
  const [first, last] = [0.5, 1.5].map(turn => project(orbitPos(turn * Math.PI, 1), cam, 0, 0, 1))
  // Screen y grows downwards, so a negative y puts the first quarter above the earth.
  assert.ok(first.y < 0 && last.y > 0)
  assert.deepEqual(
    [0, 0.5, 1].map(turn => rounded(orbitPos(turn * Math.PI, 1, 30))[1]),
    [-0.5, 0, 0.5],
  )
})
