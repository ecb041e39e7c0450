/*
 * Checks the motion functions against values worked out by hand, against each other and against
 * the errors they must throw. Most tests run a table of cases through one assertion. Computed
 * fractions are compared with a small tolerance, while ends, colours and frame counts must match
 * exactly where the code returns them without rounding errors.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { Easing } from "./easing.ts"
import { interpolate } from "./interpolate.ts"
import { interpolateColors } from "./interpolate-colors.ts"
import { random } from "./random.ts"
import { measureSpring, spring } from "./spring.ts"

function near(value: number, expected: number, what?: string) {
  assert.ok(Math.abs(value - expected) < 1e-6, `${what ?? ""} ${value} is not ${expected}`)
}

test("interpolate maps through its points and beyond them", () => {
  const points = [0, 10, 20]
  const values = [0, 100, 0]
  // Wrapping brings 25 back to 5 and -5 to 15, both worth 50. Identity returns the 30 itself and
  // ignores the outputs.
  const cases: [number, Parameters<typeof interpolate>[3], number][] = [
    [5, {}, 50],
    [10, {}, 100],
    [15, {}, 50],
    [30, {}, -100],
    [-5, {}, -50],
    [30, { extrapolateRight: "clamp" }, 0],
    [-5, { extrapolateLeft: "clamp" }, 0],
    [30, { extrapolateRight: "identity" }, 30],
    [25, { extrapolateRight: "wrap" }, 50],
    [-5, { extrapolateLeft: "wrap" }, 50],
    [5, { easing: Easing.quad }, 25],
    [15, { easing: Easing.quad }, 75],
  ]
  for (const [input, options, expected] of cases) near(interpolate(input, points, values, options), expected)
})

test("interpolate takes an easing for each stretch, and outputs of one unit", () => {
  const easing = [Easing.linear, Easing.quad]
  // Frame 15 is halfway through the second stretch, where the square gives 0.25, so the result is
  // 1.25.
  assert.deepEqual(
    [5, 15].map(frame => interpolate(frame, [0, 10, 20], [0, 1, 2], { easing })),
    [0.5, 1.25],
  )
  assert.equal(interpolate(5, [0, 10], ["-200px", 0]), "-100px")
  assert.throws(() => interpolate(5, [0, 10], ["1px", "1%"]), /one unit/)
  // Two easings for a single stretch are refused.
  assert.throws(() => interpolate(5, [0, 10], [0, 1], { easing }), /easings/)
})

test("interpolate refuses ranges that lead nowhere", () => {
  const cases: [number, number[], number[], RegExp][] = [
    [1, [0, 0], [1, 2], /must rise/],
    [1, [1, 0], [1, 2], /must rise/],
    [1, [0, 1], [1], /equally long/],
    [1, [0], [1], /at least 2/],
    [1, [0, Infinity], [0, 1], /finite/],
    [undefined as never, [0, 1], [0, 1], /undefined/],
    ["1" as never, [0, 1], [0, 1], /must be a number/],
  ]
  for (const [input, from, to, message] of cases) assert.throws(() => interpolate(input, from, to), message)
})

test("interpolateColors reads colours as CSS writes them", () => {
  // Inputs 0 and 1 show how a colour is read, 0.5 shows the blend, and 7 and -7 show that the
  // outermost colours stay.
  const cases: [number, string, string, string][] = [
    [0.5, "#000", "#ffffff", "rgba(128, 128, 128, 1)"],
    [0.5, "transparent", "red", "rgba(128, 0, 0, 0.5)"],
    [0, "rgb(10 20 30 / 50%)", "red", "rgba(10, 20, 30, 0.5)"],
    [0, "hsl(120, 100%, 25%)", "red", "rgba(0, 128, 0, 1)"],
    [0, "hsla(0.5turn 100% 50% / .25)", "red", "rgba(0, 255, 255, 0.25)"],
    [0, "hwb(240 20% 20%)", "red", "rgba(51, 51, 204, 1)"],
    [0, "oklch(0.627966 0.257704 29.2346)", "blue", "rgba(255, 0, 0, 1)"],
    [0, "#12345680", "red", "rgba(18, 52, 86, 0.502)"],
    [7, "red", "RebeccaPurple", "rgba(102, 51, 153, 1)"],
    [-7, "red", "blue", "rgba(255, 0, 0, 1)"],
  ]
  for (const [input, from, to, expected] of cases) assert.equal(interpolateColors(input, [0, 1], [from, to]), expected)
  for (const color of ["rde", "#12", "rgb(1,2)", "rgb(a,b,c)", ""]) {
    assert.throws(() => interpolateColors(0, [0, 1], [color, "red"]), /not understood/, color)
  }
})

test("every easing leads from 0 to 1", () => {
  // `exp` is the exception: it begins at 2 ** -10.
  const { in: inward, out, inOut, poly, elastic, back, bezier, exp, ...plain } = Easing
  // These take parameters and return a curve, so they are called once here before they join the
  // plain curves.
  const built = { poly: poly(5), elastic: elastic(2), back: back(), bezier: bezier(0.3, -0.5, 0.2, 1.6) }
  for (const [name, easing] of Object.entries({ ...plain, ...built })) {
    // `out` and `inOut` reach an end through the curve's other end or its halves, so a curve that
    // misses 0 or 1 shows up here too.
    for (const direction of [inward, out, inOut]) {
      near(direction(easing)(0), 0, name)
      near(direction(easing)(1), 1, name)
    }
  }
  near(Easing.bezier(0.25, 0.1, 0.25, 1)(0.5), 0.8024033877399112)
  near(exp(0.5), 2 ** -5)
  // 0.5 falls in the second arc: 7.5625 * (0.5 - 1.5 / 2.75) ** 2 + 0.75 = 0.765625.
  near(Easing.bounce(0.5), 0.765625)
  // The second half mirrors the first: 1 - 0.5 ** 3 / 2 = 0.9375.
  near(inOut(Easing.cubic)(0.75), 0.9375)
  near(Easing.step0(0.01) + Easing.step1(0.99), 1)
  // Whoever doesn't clamp gets a calm picture all the same.
  near(Easing.ease(1.5), 1 + 0.5 / 0.58)
  // The second control point is level with the end, so the curve goes on flat.
  near(Easing.bezier(0.25, 0.1, 0.25, 1)(2), 1)
  near(Easing.circle(1.1), 1)
})

test("spring swings, rests, waits, stretches and returns", () => {
  const fps = 30
  const calm = { damping: 200 }
  assert.equal(spring({ frame: 0, fps }), 0)
  // With the default damping the spring shoots past its end, to about 1.16 near frame 11.
  assert.ok(spring({ frame: 11, fps }) > 1.1)
  near(spring({ frame: 300, fps }), 1)
  // At frame 22 the distance is still about 0.0054, at 23 about 0.0041, below the default
  // threshold of 0.005.
  assert.equal(measureSpring({ fps, config: calm }), 23)
  assert.ok(measureSpring({ fps, config: calm, threshold: 0.0001 }) > 23)

  assert.equal(spring({ frame: 5, fps, delay: 5 }), 0)
  near(spring({ frame: 12, fps, delay: 5 }), spring({ frame: 7, fps }))
  // The natural 23 frames are stretched to 92, four times as long, so frame 46 shows what frame
  // 11.5 would.
  near(spring({ frame: 46, fps, config: calm, durationInFrames: 92 }), spring({ frame: 11.5, fps, config: calm }))
  assert.equal(spring({ frame: 93, fps, from: 10, to: 20, durationInFrames: 92 }), 20)
  near(spring({ frame: 7, fps, from: 10, to: 20 }), 10 + 10 * spring({ frame: 7, fps }))
  assert.equal(spring({ frame: 11, fps, config: { overshootClamping: true } }), 1)

  const back = { fps, config: calm, reverse: true, durationInFrames: 40, delay: 10 }
  // In reverse the time is length + delay - frame: 41 at frame 9, which is past the 40 frames and
  // gives exactly 1; 20 at frame 30; and 0 at frame 50.
  assert.equal(spring({ ...back, frame: 9 }), 1)
  near(spring({ ...back, frame: 30 }), spring({ fps, config: calm, durationInFrames: 40, frame: 20 }))
  assert.equal(spring({ ...back, frame: 50 }), 0)

  assert.throws(() => spring({ frame: 1, fps, config: { damping: 0 } }), /damping must be above 0/)
  assert.throws(() => spring({ frame: undefined as never, fps }), /frame must be a finite number/)
})

test("random depends on its seed alone", () => {
  // Pins the generator itself: a change to its arithmetic would alter every picture that draws on
  // a seed.
  assert.equal(random(1), 0.07301638228818774)
  assert.equal(random("seed"), random("seed"))
  assert.notEqual(random("seed"), random("seeds"))
  assert.notEqual(random(null), random(null))
})
