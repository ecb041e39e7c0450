// Every film of the library, in every language. FILMS=S126,S110 tries only those, verified or not.
import assert from "node:assert/strict"
import { existsSync } from "node:fs"
import { mkdir, truncate, writeFile } from "node:fs/promises"
import { basename, join } from "node:path"
import { after, test } from "node:test"
import type { Storyboard } from "../contracts/board/storyboard.ts"
import { isRecord } from "../contracts/values.ts"
import { appDir, voiceCacheDir } from "../service/base/disk/paths.ts"
import { WAV_HEADER_BYTES, wavHeader } from "../service/base/disk/wav.ts"
import { compareFrames } from "../service/checks/determinism.ts"
import { SAMPLE_RATE } from "../service/narration/audio.ts"
import { readNarrationSeed, type SeedSentence } from "../service/narration/seeds/narration-seed.ts"
import { prepareBoardWithSettings } from "../service/production/works/storyboard-import.ts"
import { decodePng } from "../service/render/stills/png.ts"
import { playingSettings } from "../service/samples/sample-job.ts"
import { type SampleEntry, sampleEntries } from "../service/scenes/catalog/catalog.ts"
import { readSampleTexts, sampleLanguages, seedIdFor } from "../service/scenes/catalog/sample-locale.ts"
import { jobParamSpecs, type ParamSpecs, sceneParamWarnings } from "../service/scenes/code/template-meta.ts"
import { getSettings, validateSettings } from "../service/workspace/settings/settings-store.ts"
import { enterScratchWorkspace } from "../tools/samples/command.ts"
import { compileFilm, openFilmStage } from "../tools/samples/compiled-film.ts"
import { fieldsOfFolder } from "../tools/samples/enter.ts"
import { sceneModules } from "../tools/samples/film-folder.ts"
import { staleKitCopies } from "../tools/samples/kit.ts"

enterScratchWorkspace()
const asked = process.env.FILMS?.split(",")
/**
 * Parts count from 1: "2/3" keeps the films at places 1, 4 and 7 of the chosen list. Without the
 * variable, "1/1" keeps them all, as every place leaves 0 when divided by 1.
 */
const [part, parts] = (process.env.SORVANE_TEST_PART ?? "1/1").split("/").map(Number)
/**
 * Parts are dealt out after the choice by number or licence, so runs with the same choice and the
 * same order share the films without overlap.
 */
const films = (await sampleEntries())
  .filter(({ no, license }) => (asked ? asked.includes(no) : license?.verified))
  .filter((_, at) => at % parts === part - 1)
const stage = openFilmStage()
after(stage.close)

for (const film of films) {
  // A subtest that fails does not make its `await` throw, so the later checks of the film still
  // run and report their own failures.
  test(`${film.no} ${film.title}`, async t => {
    await t.test("its line and its kit copies are those of its folder", () => checkFolder(film))
    for (const language of sampleLanguages(film)) {
      await t.test(`${language}: it is valid, recorded, and says its cue words`, () => checkLanguage(film, language))
    }
    await t.test("every scene draws, whatever was drawn before", () => checkPictures(film))
  })
}

async function checkFolder(film: SampleEntry): Promise<void> {
  const folder = join(appDir(), film.dir)
  for (const [field, value] of Object.entries(await fieldsOfFolder(film))) {
    // A field that the entry lacks counts as null, so the folder's side must give null for it too,
    // not undefined.
    assert.deepEqual(film[field] ?? null, value, `${field}: npm run enter ${film.no}`)
  }
  const lacking = ["source.md", "README.md"].filter(name => !existsSync(join(folder, name)))
  assert.deepEqual(lacking, [])
  if (!film.codeDir) return
  // Modules are listed without their extension, so `ink.tsx` is looked up as `ink`.
  const unused = (await sceneModules(folder)).filter(file => !film.modules.includes(basename(file, ".tsx")))
  assert.deepEqual(unused, [], "modules that no scene uses")
  const stale = (await staleKitCopies(folder)).map(({ file }) => basename(file))
  assert.deepEqual(stale, [], `npm run kit ${film.no}`)
}

async function versionOf(film: SampleEntry, language: string) {
  const { storyboardText, settingsText, sourceText } = await readSampleTexts(film, language)
  const [stored, own] = [JSON.parse(storyboardText), JSON.parse(settingsText || "{}")]
  const seed = await readNarrationSeed(seedIdFor(film, language), stored, own)
  // Only a film whose settings say `narration: true` must have a seed. For others it may be
  // missing, which is why the callers test for it.
  assert.ok(seed || own.narration !== true, `npm run narrate ${film.no}`)
  return { stored, own, sourceText, seed }
}

async function checkLanguage(film: SampleEntry, language: string): Promise<void> {
  const { stored, own, sourceText, seed } = await versionOf(film, language)
  // Later spreads win: what the film plays with overrides the workspace's settings, and only the
  // merged result is validated.
  const settings = validateSettings({ ...(await getSettings()), ...playingSettings(own, seed?.settings) })
  const { board } = prepareBoardWithSettings(stored, sourceText, { ...settings })
  const specs = await jobParamSpecs(join(appDir(), film.dir), board)
  const warnings = sceneParamWarnings(board, specs).map(({ message }) => message)
  // A film's clock, `f0` and `bar0`, is the storyboard's own affair: a module need not declare it.
  assert.deepEqual(
    warnings.filter(message => !/参数 (f0|bar0) 未在/.test(message)),
    [],
  )
  // Without a seed there is no recording to match, so the cues are not compared with the
  // narration.
  if (seed) assert.deepEqual(unspokenCues(board, specs), [])
}

const codeOf = ({ component }: Storyboard["scenes"][number]) =>
  (component.params ?? {}) as { module?: string; props?: Record<string, unknown> }

/** One module may serve several scenes, each of which sets only the cues of its own part. */
function unspokenCues({ scenes }: Storyboard, declarations: Record<string, ParamSpecs>): string[] {
  // Blanks are dropped on both sides, so a line break inside a sentence does not hide a cue. Case
  // and punctuation still count.
  const squeezed = (text: string) => text.replace(/\s/g, "")
  return Object.entries(declarations).flatMap(([module, specs]) => {
    const uses = scenes.filter(scene => codeOf(scene).module === module)
    const isSpoken = (cue: string) => uses.some(({ narration = "" }) => squeezed(narration).includes(squeezed(cue)))
    return Object.entries(specs).flatMap(([key, spec]) => {
      // Takes `cue`, `cues2` and `titleCue`, but not `cueTitle`, as the word must end the key.
      // `voiceCues` would match too and is left out by name.
      if (!/(^cue|Cue)s?\d*$/.test(key) || key === "voiceCues" || !isRecord(spec)) return []
      // The declared default is checked only if no scene sets the key. A null counts as set, and
      // is then dropped with whatever else is not text.
      const set = uses.map(scene => codeOf(scene).props?.[key]).filter(cue => cue !== undefined)
      const cues = (set.length ? set : [spec.default]).flat().filter(cue => typeof cue === "string")
      // A cue passes if any scene of the module speaks it, even when another scene set it.
      return cues.filter(cue => !isSpoken(cue)).map(cue => `${module} ${key}: ${cue}`)
    })
  })
}

/** Only the lengths of the sentences reach the picture, and decoding them would take longer than all the rest. */
async function cacheAsSilence({ cacheKey, pcmDurationSeconds = 0 }: SeedSentence): Promise<void> {
  const samples = Math.round(pcmDurationSeconds * SAMPLE_RATE)
  await mkdir(voiceCacheDir(), { recursive: true })
  const file = join(voiceCacheDir(), `${cacheKey}.wav`)
  await writeFile(file, wavHeader({ samples }))
  // Lengthening a file fills it with zeros, which are silence in 16-bit sound: 100 samples add 200
  // bytes to the header. Only the header has to be written.
  await truncate(file, WAV_HEADER_BYTES + 2 * samples)
}

async function checkPictures(film: SampleEntry): Promise<void> {
  const { seed } = await versionOf(film, film.language)
  for (const sentence of seed?.manifest.sentences ?? []) await cacheAsSilence(sentence)
  const compiled = await compileFilm(film, film.language, (_board, settings) => {
    settings.brandOutro = "off"
  })
  // A caption would pass for a picture.
  for (const scene of compiled.project.scenes) scene.captions = []

  await stage.withFrames(compiled, 240, async draw => {
    const { scenes } = compiled.index
    // Halves are rounded down to a whole frame: a scene from 90 to 151 is drawn at 120.
    const middles = scenes.map(({ startFrame, endFrame }) => Math.floor((startFrame + endFrame) / 2))
    const pictures = []
    for (const frame of middles) pictures.push(decodePng(await draw(frame)))
    // Each byte is compared with the same channel of the first pixel, four bytes to a pixel.
    // Beside a 250, a 253 still passes as the same colour and a 254 does not.
    const isPlain = (data: Uint8Array) => data.every((level, at) => Math.abs(level - data[at % 4]) <= 3)
    const plain = pictures.flatMap(({ data }, at) => (isPlain(data) ? [scenes[at].id] : []))
    assert.deepEqual(plain, [], "scenes whose middle is one colour")

    // By now the middles of all scenes have been drawn, so anything they leave behind that changes
    // the first picture shows up here. With a single scene, the same frame is simply drawn twice
    // running.
    const { consistent } = compareFrames(pictures[0], decodePng(await draw(middles[0])))
    assert.ok(consistent, `the middle of ${scenes[0].id} differs when it is drawn again`)
  })
}
