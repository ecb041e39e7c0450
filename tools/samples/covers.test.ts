/*
 * Checks which covers the library asks for and where in a film each is taken, first on small
 * made-up data and then against the real catalogue. The last test builds a name for each target
 * and looks for a WebP file of that name, so it depends on what lies in the covers folder and
 * draws nothing itself.
 */
import assert from "node:assert/strict"
import { existsSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { appDir } from "../../service/base/disk/paths.ts"
import { builtinTemplates, sampleEntries } from "../../service/scenes/catalog/catalog.ts"
import { coverFrame, coverTargets } from "./covers.ts"

const nameOf = ({ no, language }: { no: string; language?: string }) => [no, language].filter(Boolean).join("-")

test("a number selects all its languages, and a template with an example film needs no cover", () => {
  const film = { no: "S040", language: "zh", languages: ["zh", "en"], tags: ["模板样片"], templates: ["T01"] }
  const samples: any[] = [{ ...film, license: { verified: true } }, { no: "S041" }]
  // S041 has no verified licence and so yields no target. "S040-zh" selects nothing, because a
  // film in its own language is named by its number alone.
  const names = (only?: string[]) => coverTargets(samples, [{ no: "T01" }, { no: "T07" }], only).map(nameOf)
  assert.deepEqual(names(), ["S040", "S040-en", "T07", "T07-en"])
  assert.deepEqual(names([" s40-EN", "S040-zh", "t7"]), ["S040-en", "T07", "T07-en"])
})

test("the cover's frame lies between its scene's transitions", () => {
  // Two fifths of the 200 frames before the outro is frame 80, in the second scene. Its clear
  // stretch runs from 40 to 140, and 40 + 100 × 0.85 is 125.
  const second = { startFrame: 20, endFrame: 200, transitionIn: { endFrame: 40 }, transitionOut: { startFrame: 141 } }
  const index: any = { scenes: [{ startFrame: 0, endFrame: 40 }, second], outro: { startFrame: 200 }, totalFrames: 900 }
  assert.equal(coverFrame(index), 125)
})

test("the library lacks no cover", async () => {
  const names = coverTargets(await sampleEntries(), await builtinTemplates()).map(nameOf)
  const lacking = names.filter(name => !existsSync(join(appDir(), `templates/samples/covers/${name}.webp`)))
  assert.deepEqual(lacking, [], "node tools/run.mjs samples/covers --missing")
})
