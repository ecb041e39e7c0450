/*
 * Checks that length and shape are guessed from free text by ordered rules, and that the agent
 * prompt carries the brief's facts in every locale. The cases of the first test lean on rule order
 * and on the guards around digits, so a reordered or loosened rule shows up here.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { LOCALES } from "../text/i18n.ts"
import { briefPrompt, inferVideoIntent } from "./brief-prompt.ts"

test("length and shape are read from the text, by the first rule that fits", () => {
  // "two minutes, not half a minute" gives 30 because the half-minute rule stands before the
  // two-minute one. "30 snails" is no length: the s must end its word.
  const cases: [text: string, seconds: number, shape: string][] = [
    ["做一个竖屏的一分半视频", 90, "9:16"],
    ["Portrait, or SQUARE, 30s的", 30, "1:1"],
    ["11:1 and 1:10 in 130s", 60, "16:9"],
    ["19：16, 1.5 minutes", 90, "9:16"],
    ["two minutes, not half a minute", 30, "16:9"],
    ["2 minutes, 1 / 1", 120, "1:1"],
    ["12 minutes on 30 snails", 60, "16:9"],
    ["一百二十　秒", 120, "16:9"],
  ]
  for (const [text, targetSeconds, aspectRatio] of cases) {
    assert.deepEqual(inferVideoIntent(text), { targetSeconds, aspectRatio }, text)
  }
  const given = { targetSeconds: 90, aspectRatio: "1:1" }
  // The dot before the 1 keeps "0.1 minutes" from reading as one minute, so the given values stay.
  assert.deepEqual(inferVideoIntent("0.1 minutes", given), given)
  assert.deepEqual(inferVideoIntent("", { targetSeconds: 45, aspectRatio: "4:3" }), inferVideoIntent(""))
})

test("in every language the prompt names the brief and holds the user's text unchanged", () => {
  const brief = { id: "b1", source: { name: "tides.md", text: "{id} for $&" }, options: { style: "agent" } }
  for (const locale of LOCALES) {
    const prompt = briefPrompt(brief, { locale })
    for (const fact of ["sorvane://briefs/b1", "tides.md", "{id} for $&", '{"style":"agent"}', "—"]) {
      assert.ok(prompt.includes(fact), `${locale} lacks ${fact}`)
    }
    assert.doesNotMatch(prompt, /app\.nv/)
  }
  assert.equal(briefPrompt(brief, { locale: "fr-CA" }), briefPrompt(brief, { locale: "en" }))
})
