/*
 * Checks the sun and orbit formulas against worked figures for latitude 40, then the vector
 * helpers at a tilt of 90 degrees. Days count from 0 on 1 January, so 171 is 21 June.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import {
  axisDir,
  cross,
  dailyInsolation,
  dayLength,
  declination,
  distanceFactor,
  fmtHours,
  keplerPoint,
  noonAltitude,
  norm,
  thetaOfDay,
} from "./kit.tsx"

const rounded = (values: readonly number[], digits = 2) => values.map(value => Number(value.toFixed(digits)))

test("the sun stands as high, and as long, as it does in Beijing", () => {
  assert.deepEqual(
    rounded(
      [171, 355, 79].map(day => declination(day)),
      1,
    ),
    [23.4, -23.4, -0.2],
  )
  assert.deepEqual(rounded([23.44, -23.44].map(decl => noonAltitude(40, decl))), [73.44, 26.56])
  assert.deepEqual(
    [dayLength(40, 23.44), dayLength(40, -23.44), 9.97].map(hours => fmtHours(hours, "h", "min")),
    ["15 h", "9 h 20 min", "10 h"],
  )
  // The cosine of the half day comes to about 2.4 and -2.5 here; without the clamp, acos would
  // give NaN.
  assert.deepEqual([dayLength(80, -23.44), dayLength(80, 23.44)], [0, 24], "polar night and midnight sun")
})

test("a year's sunlight peaks in June, although the earth is nearest in January", () => {
  const light = Array.from({ length: 365 }, (_, day) => dailyInsolation(40, day))
  const [most, least] = [Math.max(...light), Math.min(...light)]
  assert.deepEqual([light.indexOf(most), light.indexOf(least)], [171, 355])
  assert.deepEqual(rounded([most, least, most / least], 1), [482.6, 155.8, 3.1])
  // Both peak at perihelion: the cosine is 1, leaving 1 + 0.0334 and 1 - 0.0167.
  assert.deepEqual(rounded([distanceFactor(2), Math.hypot(...keplerPoint(thetaOfDay(2.5)))], 4), [1.0334, 0.9833])
})

test("an axis that lies down still has an equator", () => {
  // paintGlobe takes the same cross product. Rounding leaves cos 90° near 6e-17 instead of 0, and
  // norm stretches that remnant to length 1.
  assert.deepEqual(rounded([Math.hypot(...norm(cross(axisDir(90), [1, 0, 0])))]), [1])
})
