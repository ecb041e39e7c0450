/*
 * Holds the kit's geometry and clock digits to worked numbers: circles in the plane, spheres in
 * space, orbits, and the route on the map. Expected values depend on the kit's own satellites and
 * route points, so moving one of those means working them out anew.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import {
  circleX,
  far,
  len3,
  mirrored,
  nanos,
  nearest,
  orbitPoint,
  planeGeo,
  ringOf,
  routeAt,
  SPACE,
  sub,
} from "./kit.tsx"

/**
 * Strict `deepEqual` tells -0 from 0, and a tiny negative rounds to -0; `|| 0` makes them equal.
 */
const rounded = (values: readonly number[]) => values.map(value => Math.round(value * 1000) / 1000 || 0)

test("three circles leave only the receiver", () => {
  const { P, satellites } = planeGeo(980, 575, 0.96)
  const [A, B, C] = satellites
  const meet = circleX(A, A.r, B, B.r)
  const [here, other] = [nearest(meet, P), far(meet, P)]
  assert.deepEqual(rounded([here.x, here.y]), [980, 575])
  assert.deepEqual(rounded([other.x, other.y]), [1044.615, 251.923])
  // The other point lies about 502 from C, whose radius is about 187.
  assert.ok(
    Math.abs(Math.hypot(other.x - C.x, other.y - C.y) - C.r) > 100,
    "the third circle passes the other point by",
  )
  assert.deepEqual(circleX(A, 10, B, 10), [], "apart")
  // The centres are about 441 apart, less than 500 - 10.
  assert.deepEqual(circleX(A, 500, B, 10), [], "one inside the other")
  assert.deepEqual(circleX(A, 10, A, 10), [], "the same centre")
})

test("three spheres leave two points, and two of them a ring through both", () => {
  const other = mirrored()
  assert.deepEqual(rounded(other), [0.283, 4.768, 0.433])
  // The receiver is the origin, so a satellite's own length is its sphere's radius.
  for (const satellite of SPACE) assert.deepEqual(rounded([len3(sub(satellite, other))]), rounded([len3(satellite)]))
  const { at, r } = ringOf(SPACE)
  assert.deepEqual(rounded([...at(0), r]), [0, 0, 0, 2.402])
  for (const angle of [1, 2, 5]) {
    const [toA, toB] = SPACE.map(satellite => len3(sub(satellite, at(angle))))
    assert.deepEqual(rounded([toA, toB]), rounded([len3(SPACE[0]), len3(SPACE[1])]))
  }
})

test("orbits are tilted as those of GPS, and the dot stays on its road", () => {
  assert.deepEqual(rounded(orbitPoint(0, 90, 1)), [0, 0.819, 0.574])
  assert.deepEqual(rounded(orbitPoint(90, 0, 2)), [0, 0, 2])
  // `routeAt` clamps, so -1 and 2 give the route's two ends.
  const on = (p: number) => rounded(Object.values(routeAt(p)))
  assert.deepEqual(
    [on(-1), on(2)],
    [
      [0.14, 0.96, -87.397],
      [0.84, 0.16, -6.71],
    ],
  )
})

test("a clock's nanoseconds keep their nine digits", () => {
  // The third case needs the small addend in `nanos`, since a fraction falling just short of 1000
  // would be floored to 999.
  const cases: [second: number, digits: string][] = [
    [3, "000 000 000"],
    [0.5, "500 000 000"],
    [7.000001, "000 001 000"],
  ]
  for (const [second, digits] of cases) assert.equal(nanos(second), digits)
})
