/*
 * Checks both directions between stored outro settings and the single choice. The first test turns
 * settings into a choice and a projection, then carries projections on into the render base. The
 * second turns a choice back into the fields to save, starting from a saved legacy variant.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { outroChoice, outroChoicePatch, outroRenderBase, previewOutroRender, resolveOutro } from "./outro-choice.ts"

const custom = { name: "晨光" }

test("reads the stored fields as one choice and projects it for the renderer", () => {
  const cases = [
    [{ brandOutro: "off", brandOutroCustom: custom }, "off", { brandOutro: "off", brandOutroMadeWith: false }],
    [
      { brandOutroCustom: custom },
      "mine",
      { brandOutro: "made-with", brandOutroMadeWith: false, brandOutroCustom: custom },
    ],
    [{ brandOutro: "ribbon" }, "sorvane", { brandOutro: "ribbon", brandOutroMadeWith: true }],
    [{ shareUrl: "" }, "sorvane", { shareUrl: "", brandOutro: "made-with", brandOutroMadeWith: true }],
  ] as const
  for (const [settings, choice, projected] of cases) {
    assert.equal(outroChoice(settings), choice)
    // Strict equality also proves absence: for "off" the stored custom outro must be missing from
    // the projection, not merely undefined.
    assert.deepEqual(resolveOutro(settings), { choice, applied: choice, settings: projected })
  }
  // Null settings become an empty object, which resolves to "sorvane", so only the made-with flag
  // reaches the render base.
  assert.deepEqual(previewOutroRender(null), { madeWith: true })
  const off = resolveOutro({ brandOutro: "off", shareUrl: "https://example.com" }).settings
  assert.deepEqual(outroRenderBase(off), { shareUrl: "https://example.com" })
})

test("saves a choice without losing the user's own outro or an older work's animation", () => {
  const ribbon = { brandOutro: "ribbon" } as const
  assert.deepEqual(outroChoicePatch("off", ribbon, { custom }), { brandOutro: "off", brandOutroCustom: custom })
  // "mine" keeps the ribbon animation even without keepLegacy, because that option is consulted
  // only for "sorvane".
  assert.deepEqual(outroChoicePatch("mine", ribbon, { custom }), { ...ribbon, brandOutroCustom: custom })
  assert.deepEqual(outroChoicePatch("sorvane", ribbon), { brandOutro: "made-with", brandOutroCustom: null })
  assert.deepEqual(outroChoicePatch("sorvane", ribbon, { keepLegacy: true }), { ...ribbon, brandOutroCustom: null })
  assert.throws(() => outroChoicePatch("mine", ribbon), { message: "OUTRO_CUSTOM_REQUIRED" })
})
