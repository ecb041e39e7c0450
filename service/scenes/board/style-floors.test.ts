/*
 * Exercises how floors are resolved, how findings are classed as hard or as reminders, and how a
 * work's settings are read from disk. The tests run against the installed table in
 * perceptualConfig, so the numbers and tiers they expect change with it. The first two hold
 * overrides and the table itself to the same rules. The third passes a resolution on to the
 * classifier, and the last one works in a temporary folder of its own.
 */
import assert from "node:assert/strict"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { perceptualConfig } from "./floors-table.ts"
import { classifyDiagnostic, hasHardFailures, loadStyleContext, resolveStyleFloors } from "./style-floors.ts"

test("a work changes style floors alone, key by key", () => {
  const [fixed, invalid] = ["FLOOR_NOT_OVERRIDABLE", "STYLE_FLOOR_INVALID"]
  // Each case pairs an override with the codes and path endings it must yield, in order. An
  // undefined layer is no layer, but null and a list are invalid as a whole. A hard group is
  // refused by name before its values are read. Counts must be whole and may be 0, so 1.5 and -1
  // fail, while seconds must be above 0. "constructor" and "toString" show that inherited names
  // are not taken for declared ones.
  const cases: [unknown, string[][]][] = [
    [undefined, []],
    [null, [[invalid, ""]]],
    [[], [[invalid, ""]]],
    [{ dwell: { textMinSeconds: 1 } }, [[fixed, ".dwell"]]],
    [{ constructor: {}, cuts: 3 }, [invalid, invalid].map((code, i) => [code, [".constructor", ".cuts"][i]])],
    [{ cuts: { tier: "hard", maxHardCuts: 0 } }, [[fixed, ".cuts.tier"]]],
    [{ cuts: { maxHardCuts: 1.5 } }, [[invalid, ".cuts.maxHardCuts"]]],
    [{ cuts: { maxHardCuts: -1, toString: 1 } }, ["maxHardCuts", "toString"].map(key => [invalid, `.cuts.${key}`])],
    [{ captionBeats: { maxSeconds: 0 } }, [[invalid, ".captionBeats.maxSeconds"]]],
    [{ captionBeats: { enabled: "false" } }, [[invalid, ".captionBeats.enabled"]]],
  ]
  for (const [styleFloors, expected] of cases) {
    const found = resolveStyleFloors({}, { styleFloors }).diagnostics.map(({ code, path }) => [code, path])
    const wanted = expected.map(([code, place]) => [code, `settings.styleFloors${place}`])
    assert.deepEqual(found, wanted, JSON.stringify(styleFloors))
  }

  // The film's settings are applied first and the given ones over them: maxSeconds goes from 5 to
  // 6. The median of -1 is refused, so the film's 4 stays and one diagnostic is left. An unlisted
  // genre adds no layer, which is why the defaults equal the global floors.
  const film = {
    settings: { genre: "unlisted", styleFloors: { captionBeats: { maxSeconds: 5, medianMaxSeconds: 4 } } },
  }
  const own = { styleFloors: { captionBeats: { maxSeconds: 6, medianMaxSeconds: -1 } } }
  const { floors, defaults, genre, diagnostics } = resolveStyleFloors(film, own)
  assert.deepEqual([floors.captionBeats.maxSeconds, floors.captionBeats.medianMaxSeconds], [6, 4])
  assert.deepEqual([defaults, genre, diagnostics.length], [perceptualConfig.floors, "unlisted", 1])
})

test("the installed table keeps its own rules", () => {
  const { byGenre, byProfile, floors, rules } = perceptualConfig
  // Each layer of the table is passed in as if a work had written it, so a misspelt key or a
  // change to a hard group would show up as a diagnostic.
  for (const styleFloors of [...Object.values(byGenre), ...Object.values(byProfile)]) {
    assert.deepEqual(resolveStyleFloors({}, { styleFloors }).diagnostics, [])
  }
  for (const [code, { floor }] of Object.entries(rules)) {
    // A rule that names no floor is checked against one that exists, so only rules with a wrong
    // reference can fail.
    const [group, key] = floor?.split(".") ?? ["cuts", "maxHardCuts"]
    assert.notEqual(floors[group]?.[key], undefined, code)
  }
})

test("a finding is a reminder only where a rule says so", () => {
  // The code is also the name of an inherited object member, which must not pass for a rule. A
  // hard finding keeps its hint untouched, even one that looks like a reminder.
  const hard = classifyDiagnostic({ code: "constructor", severity: "warning", hint: "风格提醒（一）：二" })
  assert.deepEqual(hard, { code: "constructor", severity: "error", tier: "hard", hint: "风格提醒（一）：二" })

  const cases: [object & { code: string; hint?: string }, string][] = [
    [
      { code: "HARD_CUT_IN_SEGMENT", hint: "换个转场。" },
      "风格提醒（体裁默认值 1，可在 styleFloors 覆盖）：换个转场。",
    ],
    [{ code: "CAPTION_BEAT_TOO_LONG" }, "风格提醒（体裁默认值 3.5，可在 styleFloors 覆盖）"],
    [
      { code: "REVEAL_TOO_DENSE", hint: "慢一点" },
      "风格提醒（体裁默认值 沿用全局，现有字号下限不可在 styleFloors 覆盖）：慢一点",
    ],
  ]
  // The work raises maxHardCuts to 4, yet the hint expected above says 1, because it quotes the
  // default from before the work's own overrides.
  const resolution = resolveStyleFloors({ genre: "g" }, { styleFloors: { cuts: { maxHardCuts: 4 } } })
  for (const [finding, hint] of cases) {
    const once = classifyDiagnostic(finding, resolution)
    assert.deepEqual([once.tier, once.severity, once.genre, once.hint], ["style", "warning", "g", hint])
    // A finding that was stored and read back is classified again without a resolution. The genre
    // it carries rebuilds one, and the old prefix is stripped first, so the hint does not grow.
    assert.deepEqual(classifyDiagnostic(JSON.parse(JSON.stringify(once))), once)
  }
  const reminders = cases.map(([finding]) => finding)
  assert.deepEqual([hasHardFailures(reminders), hasHardFailures([...reminders, hard])], [false, true])
})

test("a check reads the settings of the work that it was pointed at", async () => {
  const folder = mkdtempSync(join(tmpdir(), "sorvane-floors-"))
  try {
    const project = { fps: 30, settings: { genre: "a", platform: "b" } }
    // There is no job.json yet, which counts as a work without settings.
    assert.deepEqual(await loadStyleContext(folder, project), project)
    writeFileSync(join(folder, "job.json"), '{ "settings": { "genre": "c" } }')
    const joined = { fps: 30, settings: { genre: "c", platform: "b" } }
    assert.deepEqual(await loadStyleContext(folder, project), joined)
    // A path to a file leads to the folder around it. The job's genre replaces "a", while the
    // platform that it does not mention stays.
    assert.deepEqual(await loadStyleContext(join(folder, "job.json"), project), joined)
    // A missing input path is an error, unlike a missing job.json. Broken JSON below is not
    // swallowed either.
    await assert.rejects(loadStyleContext(join(folder, "project.json"), project), { code: "ENOENT" })
    writeFileSync(join(folder, "job.json"), "{")
    await assert.rejects(loadStyleContext(folder, project), SyntaxError)
  } finally {
    rmSync(folder, { recursive: true })
  }
})
