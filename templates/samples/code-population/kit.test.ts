/*
 * Pins the numbers and pictures that the film relies on: curve values, crossing years, dot order,
 * counter wheels and the cut between two scenes. The last two checks call components as plain
 * functions and read the returned elements, so no DOM is needed.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { SceneComponent, SceneInput } from "@quenlomir/scene"
import { Children, type ReactElement } from "react"
import { chinaAt, crossing, curve, hash, indiaAt, kidsAt, LATTICE, Odometer, oldAt, WORLD, worldAt } from "./kit.tsx"
import Title from "./scenes/pc-title.tsx"
import Zoom from "./scenes/pc-zoom.tsx"

test("a curve passes through its points, stays between them and is flat outside", () => {
  for (const [year, billions] of WORLD) assert.equal(worldAt(year), billions)
  assert.deepEqual([worldAt(-5), worldAt(2200)], [0.3, 10.18])
  for (let year = 1; year <= 2100; year++) {
    // Comparing two booleans demands a strict rise up to 2084 and no rise in any later year.
    assert.equal(worldAt(year) > worldAt(year - 1), year <= 2084, `the direction in ${year}`)
  }
  const line = curve([
    [0, 1],
    [4, 3],
  ])
  assert.equal(line(1), 1.5)
})

test("the lines cross in the years that the labels name", () => {
  // The first curve must be the higher one at the lower bound, or the bisection closes in on a
  // bound.
  assert.equal(crossing(kidsAt, oldAt, 2070, 2085).toFixed(2), "2078.27")
  assert.equal(crossing(chinaAt, indiaAt, 2015, 2024).toFixed(2), "2021.99")
})

test("the dots of the disc have their order and their fixed jitter", () => {
  assert.equal(LATTICE.length, 12061)
  assert.equal(LATTICE.slice(0, 9).join(" "), "0,0 0,-1 1,0 0,1 -1,0 -1,-1 1,-1 1,1 -1,1")
  assert.equal(hash(-61, 7, 11) * 2 ** 32, 1002807945)
})

test("a wheel of the counter turns only while all below it stand at 9", () => {
  // At 1799.5 the tens are at 9.5 - 9 = 0.5 and the hundreds at 99.5 - 99 = 0.5, so both are half
  // turned.
  const cases: [value: number, wheels: number[]][] = [
    [1791.4, [1, 7, 9, 1]],
    [1897, [1, 8, 9, 7]],
    [1799.5, [1, 7.5, 9.5, 9]],
    [1809.5, [1, 8, 0.5, 9]],
    [-3, [0]],
  ]
  for (const [value, wheels] of cases) assert.deepEqual(wheelsOf(value), wheels, `${value}`)
})

/** How far each digit has turned. */
function wheelsOf(value: number): number[] {
  const size = 10
  // Without grouping there are no comma cells, so each child is a wheel.
  const counter = Odometer({ value, size, color: "white", font: "serif", grouping: false })
  return counter.props.children.map(({ props }: ReactElement<any>) => {
    const [, moved] = /translateY\((.+)px\)/.exec(props.children.props.style.transform)!
    return Number((Math.abs(Number(moved)) / (1.1 * size)).toFixed(3))
  })
}

test("the title finds every dot where the opening zoom left it", () => {
  const [crowd, disc] = [new Set(dotsOf(Zoom, 299)), dotsOf(Title, 0)]
  // The counts keep the next check from passing on an empty list.
  assert.deepEqual([crowd.size, disc.length], [8005, 8000])
  assert.deepEqual(
    disc.filter(dot => !crowd.has(dot)),
    [],
  )
})

/** Place, radius and opacity of each dot on a scene's canvas. */
function dotsOf(Scene: SceneComponent, frame: number): string[] {
  const theme = { background: "#000000", text: "#ffffff", muted: "#888888", accent: "#ff8800" }
  const stage = { theme, fonts: { text: "serif" }, layout: { content: {} }, sentences: [], params: {} }
  const dots: string[] = []
  const ctx = {
    globalAlpha: 1,
    beginPath() {},
    fill() {},
    // The opacity is read at the moment of the call, so a scene must set it before the arc.
    arc: (x: number, y: number, r: number) => dots.push([x, y, r, ctx.globalAlpha].map(v => v.toFixed(3)).join()),
  }
  // Child components are not rendered: `draw` is taken from the props of their elements.
  const drawAll = ({ props }: ReactElement<any>) => {
    props?.draw?.(ctx)
    for (const child of Children.toArray(props?.children)) drawAll(child as ReactElement)
  }
  drawAll(Scene({ ...stage, frame, fps: 30, durationInFrames: 300 } as unknown as SceneInput) as ReactElement)
  return dots
}
