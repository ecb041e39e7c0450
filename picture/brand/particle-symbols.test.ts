/*
 * Checks drawn particles without a real canvas. A recording context takes the calls of drawGlyph,
 * and the tests compare the noted dot centres and outline strengths at chosen morphs and seeds.
 * The last test relies on running without a page.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { DOT_MATRIX_GLYPHS, drawGlyph, type GlyphDrawOptions, glyphYaw, shapePoint } from "./particle-symbols.ts"

/**
 * yaw is fixed so that the turn glyphYaw adds with the morph can't shift the dots under
 * comparison.
 */
const OPTIONS: GlyphDrawOptions = {
  from: "wallet",
  to: "globe",
  morph: 0,
  frame: 0,
  centerX: 0,
  centerY: 0,
  scale: 100,
  accent: "#c9f65a",
  secondary: "#57d9e8",
  lightPhase: false,
  portrait: false,
  count: 300,
  yaw: 0,
}

/** Every dot and every outline that is drawn, as the canvas would get them. */
function drawn(options: Partial<GlyphDrawOptions>) {
  const dots: number[][] = []
  const outlines: number[] = []
  const context = new Proxy({} as any, {
    // Assigned properties land in the target and read back from it; any other name turns into a
    // function that records. So an ellipse is noted with the globalAlpha in force at that moment.
    get: (target, name) =>
      name in target
        ? target[name]
        : (...numbers: number[]) => {
            if (name === "arc" && numbers[2] > 0.5) dots.push(numbers.slice(0, 2))
            if (name === "ellipse") outlines.push(target.globalAlpha)
          },
  })
  drawGlyph(context, { ...OPTIONS, ...options })
  return { dots, outlines }
}

test("a morph begins and ends exactly in the two shapes", () => {
  const still = (to: "wallet" | "globe") => drawn({ from: to, to, contour: false }).dots
  const at = (morph: number) => drawn({ morph, contour: false }).dots
  const distance = (a: number[][], b: number[][]) =>
    Math.max(...a.map(([x, y], i) => Math.hypot(x - b[i][0], y - b[i][1])))
  assert.ok(distance(at(0), still("wallet")) < 1e-9)
  assert.ok(distance(at(1), still("globe")) < 1e-9)
  assert.ok(distance(at(0.5), still("globe")) > 20)
})

test("outlines fade with the morph, and some shapes have none", () => {
  // The globe's outline is three ellipses.
  const alphas = (options: Partial<GlyphDrawOptions>) => drawn(options).outlines.map(alpha => alpha.toFixed(3))
  assert.deepEqual(alphas({ morph: 0.5 }), ["0.360", "0.360", "0.360"])
  assert.deepEqual(alphas({ morph: 0 }), [])
  assert.deepEqual(alphas({ morph: 1, contour: false }), [])
})

test("a seed shifts the motion by its remainder", () => {
  assert.equal(glyphYaw(10, 0, 997), glyphYaw(10, 0))
  // As an unsigned 32-bit number -1 is 4294967295, which leaves 965 when divided by 997.
  assert.equal(glyphYaw(10, 0, -1), glyphYaw(10 + 965 * 0.731, 0))
  assert.notDeepEqual(drawn({ seed: 5 }).dots, drawn({}).dots)
})

test("where nothing can be drawn, silhouettes are clouds", () => {
  for (const name of DOT_MATRIX_GLYPHS) assert.deepEqual(shapePoint(name, 7, 100), shapePoint("scatter", 7, 100))
})
