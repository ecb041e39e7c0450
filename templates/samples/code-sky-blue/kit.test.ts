/*
 * Checks the kit's light model by its results, without drawing anything. Colours run from spectrum
 * to linear RGB to a hex string and must match exactly, while directions may differ by rounding.
 * The photon test draws from a fixed seed, so its count repeats.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import {
  airmass,
  autoExposure,
  camDir,
  hex,
  norm3,
  photons,
  projectSun,
  rad,
  type SkyOptions,
  SUN,
  skyRadiance,
  specRgb,
  sunDir,
  sunDisk,
  tone,
  type V3,
} from "./kit.tsx"

test("the sun is white above the air and redder the lower it stands", () => {
  assert.equal(hex(specRgb(SUN)), "#FFFFFF")
  const cases: [elevation: number, color: string][] = [
    [90, "#FFFBED"],
    [5, "#FFCE6E"],
    [0, "#FF6800"],
  ]
  for (const [elevation, color] of cases) assert.equal(hex(sunDisk(elevation).rgb), color, `${elevation}°`)
  // The argument is the sine of the elevation, not degrees: 1 is straight up, 0 the horizon.
  assert.deepEqual([airmass(1), airmass(0)].map(Math.round), [1, 38])
})

test("the sky is blue by day, orange where the sun sets, and blue beside a setting sun on Mars", () => {
  const cases: [view: V3, sky: SkyOptions, color: string][] = [
    [[0, 1, 0], { elev: 60 }, "#87A1C9"],
    [[0, 0.03, 1], { elev: 0.4 }, "#FF9A32"],
    [sunDir(4.4), { elev: 2.4, planet: "mars" }, "#8497B3"],
    [[0, 1, 0], { elev: 2.4, planet: "mars" }, "#322B22"],
  ]
  for (const [view, sky, color] of cases) {
    const sun = sunDir(sky.elev)
    // The view must have length 1, because its y is read as the sine of its elevation.
    assert.equal(hex(tone(skyRadiance(norm3(view), sun, sky), autoExposure(sun, sky))), color)
  }
})

test("the horizon keeps its row at any pitch, and the sun stands where its light comes from", () => {
  const o: SkyOptions = { elev: 20, pitch: 15, horizon: 0.8, hfov: 80, sunX: 0.3 }
  // On this row the pitch terms cancel, leaving y at 0 but for rounding.
  assert.ok(Math.abs(camDir(300, 0.8 * 1080, 1920, 1080, o)[1]) < 1e-12)
  const { x, y } = projectSun(o)
  const [seen, sun] = [camDir(x, y, 1920, 1080, o), sunDir(20, 0.3, 80)]
  for (const i of [0, 1, 2]) assert.ok(Math.abs(seen[i] - sun[i]) < 1e-9, `${seen} is not ${sun}`)
  assert.ok(Math.abs(sun[1] - Math.sin(rad(20))) < 1e-12)
})

test("blue photons are knocked aside more often than red ones", () => {
  const box = { x0: 0, x1: 1920, y0: 170, y1: 720 }
  const all = photons({
    seed: 7,
    count: 1800,
    rate: 110,
    box,
    enter: r => [0, 180 + 530 * r()],
    // The fourth power gives 2400 at 450 nm but about 10450 at 650 nm, far beyond the box's width
    // of 1920.
    mfp: l => 2400 * (l / 450) ** 4,
    maxEvents: 9,
  })
  // A hit of -1 marks a photon that left unscattered. Reordering the random draws changes this
  // count.
  assert.equal(all.filter(({ hit }) => hit >= 0).length, 641)
  const share = (from: number, to: number) => {
    const some = all.filter(({ lam }) => lam >= from && lam < to)
    return some.filter(({ hit }) => hit >= 0).length / some.length
  }
  assert.ok(share(400, 480) > 3 * share(620, 720))
})
