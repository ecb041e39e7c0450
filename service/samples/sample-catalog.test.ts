/*
 * Tests the catalogue, the template cards, the agent resources and the detail of one sample
 * against a single app, opened before the first test and closed after the last. The tests leave
 * the app's samples as they are, and the one file written goes to the workspace. The expected
 * values hold for the fixture's samples as a set, so a sample added there can shift counts, groups
 * and ranges in several tests at once.
 */
import assert from "node:assert/strict"
import { mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { openSampleApp, type SampleApp } from "./sample-app.fixture.ts"

let opened: SampleApp
before(async () => {
  opened = await openSampleApp()
})
after(() => opened.close())

test("a card tells all that the library shows, and only of samples with verified rights", async () => {
  const cards = await opened.modules.sampleCatalog()
  // S002 joins S001 because their numbers follow on and title, category, language and first tag
  // agree. S003 fails at least one of these conditions and so names a group of its own.
  assert.deepEqual(
    cards.map(({ no, group, narration }) => [no, group, narration]),
    [
      ["S001", "S001", false],
      ["S002", "S001", false],
      ["S003", "S003", false],
      ["S005", "S005", false],
    ],
  )
  const [first, , , both] = cards
  assert.equal(first.description, "一杯茶泡好了。")
  assert.deepEqual(first.prompt, { language: "zh-CN", text: "做一支泡茶的短片" })
  assert.deepEqual(Object.keys(first.howMade ?? {}), ["lessons"])
  // Optional parts are left out, not set to null: titles need several languages or an entry with
  // titles of its own, and howMade must have at least one key.
  assert.ok(!("titles" in first) && !("covers" in first) && !("howMade" in both))
  assert.deepEqual(both.titles, { zh: "一杯茶的时间", en: "A cup of tea" })
  // The sample's own language looks for S005.webp, another one for S005-<code>.webp with S005.webp
  // as fallback, so both may show one picture.
  assert.deepEqual(both.covers, { zh: "/samples/covers/S005.webp", en: "/samples/covers/S005.webp" })
  assert.deepEqual(both.recipeView?.sections[0], { title: "适合什么", body: "**三分钟**的小片。" })
  assert.equal(both.recipeView?.summary, "三分钟的小片。")
})

test("the library shows each template with its example and its covers", async () => {
  const { columns, templates } = await opened.modules.sampleLibrary()
  assert.deepEqual(columns, [{ key: "tea" }])
  const shown = templates.slice(0, 3).map(({ no, samples, example, languages, covers }) => ({
    no,
    samples,
    example,
    languages,
    covers,
  }))
  // An example must carry the tag 模板样片 first, so T01 could count four users and still have none.
  // T02 gets its languages from the English cover alone; its Chinese cover stays null, since
  // English never stands in for Chinese.
  assert.deepEqual(shown, [
    { no: "T01", samples: 4, example: "S001", languages: undefined, covers: { zh: null, en: null } },
    {
      no: "T02",
      samples: 1,
      example: "S002",
      languages: ["zh", "en"],
      covers: { zh: null, en: "/samples/covers/T02-en.webp" },
    },
    { no: "T03", samples: 0, example: null, languages: undefined, covers: { zh: null, en: null } },
  ])
})

test("agents read one line a film, and one record a sample", async () => {
  const { samplesResource, samplesIndexResource } = opened.modules
  const list = await samplesResource()
  // One line spans S001 to S003 although the catalogue gives S003 its own group: the two do not
  // group by the same rule.
  assert.deepEqual(list.samples, ["S001-003 zh 一杯茶的时间 16:9/9:16/1:1 T01,T02", "S005 zh+en 一杯茶的时间 16:9 T01"])
  assert.deepEqual(list.language, { zh: ["S001-S003", "S005"], en: ["S005"], neutral: [] })
  assert.deepEqual((await samplesResource({ locale: "en" })).samples.length, 1)
  await assert.rejects(samplesResource({ language: "fr" }), { code: "INVALID_LANGUAGE" })

  const index = await samplesIndexResource({ language: "zh" })
  assert.equal(index.count, 4)
  assert.deepEqual(index.samples[0].lessons, [{ id: "慢一点", when: "文字多时" }])
  assert.deepEqual([index.samples[3].scenario, index.samples[3].templates], ["lesson", ["T01"]])
  await assert.rejects(samplesIndexResource({ locale: "neutral" }), { code: "INVALID_LOCALE" })
})

test("a detail names files only inside the workspace", async () => {
  const { resolveCatalogRef, sampleDetail } = opened.modules
  const sample = (await resolveCatalogRef("s5")).entry as any
  const detail = await sampleDetail(sample)
  assert.deepEqual(detail.storyboardSummary, { title: "一杯茶的时间", scenes: 2, sceneTitles: ["一杯茶", "茶汤"] })
  assert.deepEqual(detail.video, { local: "tea/film.mp4", localPath: null })
  assert.match(detail.howTo, /^fork_template\(\{id:"S005", name, language:"zh\|en"\}\)/)
  assert.ok(detail.howMade.reproduce?.includes("S005"))

  const film = join(opened.workspace, "film.mp4")
  await mkdir(opened.workspace, { recursive: true })
  await writeFile(film, "")
  // An absolute path inside the workspace becomes relative to it; the others lose both names. The
  // Windows path must be refused on every platform.
  for (const [local, video] of [
    [film, { local: "film.mp4", localPath: "film.mp4" }],
    ["/etc/hostname", { local: null, localPath: null }],
    ["../film.mp4", { local: null, localPath: null }],
    ["C:\\film.mp4", { local: null, localPath: null }],
  ] as const) {
    assert.deepEqual((await sampleDetail({ ...sample, video: { local } })).video, video, local)
  }
  assert.equal((await sampleDetail({ ...sample, storyboard: "none.json" })).storyboardSummary, null)
})
