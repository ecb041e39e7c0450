/*
 * Exercises the catalogue functions against a throwaway workspace on disk: numbering,
 * registration, reference lookup, module lookup, language choice and sample films. Before each
 * test a new temporary folder is made and two environment variables are pointed at it, so what one
 * test registers is not there in the next. The registry is filled either through
 * registerWorkspaceTemplate or by writing index.json directly, which lets a test plant partial or
 * broken contents. Built-in templates are not faked, so some expectations depend on the catalogue
 * that ships with the app.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, test } from "node:test"
import { appDir } from "../base/disk/paths.ts"
import {
  builtinTemplates,
  catalogLanguageFilter,
  filterCatalogLanguage,
  nearest,
  normalizeCatalogNo,
  promptLocale,
  promptText,
  readRegistry,
  registerWorkspaceTemplate,
  resolveCatalogRef,
  resolveSampleVideo,
  sceneModuleLookup,
  templateHowMade,
  templatePromptFile,
  uiPromptLocale,
} from "../scenes/catalog/catalog.ts"

let workspace = ""
/**
 * These paths are functions because workspace is still empty when the module loads and changes
 * before each test.
 */
const registry = () => join(workspace, "templates", "index.json")
const folder = (dir: string) => join(workspace, ...dir.split("/"))
/**
 * The module defaults to the id; a second argument lets several folders claim one module. No
 * folder is created on disk.
 */
const entry = (id: string, module = id) => ({ id, module, title: id, dir: `templates/${id}` })

/**
 * A string is written as it stands, so "{" plants unparsable JSON; other values are serialised
 * first.
 */
async function writeRegistry(value: unknown) {
  await mkdir(folder("templates"), { recursive: true })
  await writeFile(registry(), typeof value === "string" ? value : JSON.stringify(value))
}

beforeEach(async () => {
  workspace = await mkdtemp(join(tmpdir(), "catalog-"))
  process.env.PXN_WORKSPACE = workspace
  process.env.PXN_DATA = join(workspace, "data")
})
afterEach(() => rm(workspace, { recursive: true, force: true }))

test("a number is recognised in every way that people write it", () => {
  // T and U numbers are padded to two digits and S numbers to three, after surplus zeros are
  // dropped: "T0000007" gives T07 and "S0012" gives S012. Zero, five significant digits, a missing
  // letter or trailing text give null.
  for (const [number, refs] of [
    ["T07", ["T7", "t07", " t 7 ", "T-07", "T0000007"]],
    ["S012", ["S12", "s 12", "S-012", "S0012"]],
    ["S123", ["S00123"]],
    ["S1234", ["S1234"]],
    ["U100", ["U100"]],
    [null, ["T0", "T00", "S12345", "T--7", "TT7", "7", "T 07x", "title-statement", "", undefined]],
  ] as const) {
    for (const ref of refs) assert.equal(normalizeCatalogNo(ref), number, String(ref))
  }
})

test("U numbers only grow, and every folder has one", async () => {
  // A registry that has not been written yet reads as an empty one instead of failing.
  assert.deepEqual(await readRegistry(), { version: 1, lastNo: 0, templates: [] })
  const first = await registerWorkspaceTemplate({ ...entry("a"), from: { kind: "authored" } })
  assert.equal(first.no, "U01")
  const written = await readFile(registry(), "utf8")
  assert.ok(written.endsWith("}\n"))
  // Registering the same folder again returns the first record, even though another module is
  // passed, and leaves the file byte for byte the same.
  assert.deepEqual(await registerWorkspaceTemplate(entry("a", "other")), { ...first, alreadyRegistered: true })
  assert.equal(await readFile(registry(), "utf8"), written)

  // The next number follows the larger of lastNo and the highest listed number: 5 beats U03 and
  // gives U06, while U07 without lastNo gives U08. An unreadable number such as "?" is passed
  // over.
  for (const [file, no] of [
    [{ lastNo: 5, templates: [{ no: "U01" }, { no: "U03" }] }, "U06"],
    [{ templates: [{ no: "U07" }, { no: "?" }] }, "U08"],
    [{ lastNo: 99, templates: [], owner: "me" }, "U100"],
  ] as const) {
    await writeRegistry(file)
    assert.equal((await registerWorkspaceTemplate(entry("b"))).no, no)
  }
  // The file still holds the last row: the unknown owner key survived the rewrite, version was
  // filled in, and lastNo went from 99 to 100.
  const { owner, version, lastNo } = JSON.parse(await readFile(registry(), "utf8"))
  assert.deepEqual([owner, version, lastNo], ["me", 1, 100])
})

test("folders registered at the same moment keep their records and get numbers of their own", async () => {
  const ids = Array.from({ length: 12 }, (_, i) => `copy-${i}`)
  // All twelve calls start before one is awaited. If they read and wrote the registry without
  // taking turns, numbers would repeat or records would be lost; the two size checks catch either.
  const records = await Promise.all(ids.map(id => registerWorkspaceTemplate(entry(id))))
  assert.equal(new Set(records.map(({ no }) => no)).size, 12)
  assert.equal((await readRegistry()).templates.length, 12)

  // The id is taken but the folder is new. With uniqueId the call is refused instead of adding a
  // second record with that id.
  const twin = { ...entry("copy-1"), dir: "elsewhere/copy-1" }
  await assert.rejects(registerWorkspaceTemplate(twin, { uniqueId: true }), { code: "TEMPLATE_REGISTER_EXISTS" })
})

test("a reference names a template by number or id, and a wrong one gets the nearest", async () => {
  await registerWorkspaceTemplate(entry("three-points"))
  await registerWorkspaceTemplate(entry("my-title"))
  const found = async (ref: unknown) => {
    const { kind, no, source } = await resolveCatalogRef(ref)
    return [kind, no, source]
  }
  // "three-points" is also registered here as U01, yet both spellings reach the built-in T02: a
  // workspace entry cannot shadow a built-in id.
  assert.deepEqual(await found("t 2"), ["template", "T02", "builtin"])
  assert.deepEqual(await found(" three-points "), ["template", "T02", "builtin"])
  assert.deepEqual(await found("my-title"), ["user-template", "U02", "workspace"])

  // Turning the rejection into a value lets several of its fields be checked. The nearest numbers
  // come closest first, so T25 gives T23, T22, T21.
  const missing: any = await resolveCatalogRef("T25").catch(error => error)
  assert.match(
    missing.message,
    /^找不到模板或样片：T25。最接近的是 T23 诗句化画、T22 毛笔落字片名、T21 界面形变；现有编号 T01～T23、S095～S\d+（删掉的编号空着）、U01～U02$/,
  )
  assert.deepEqual([missing.code, missing.path], ["TEMPLATE_MISSING", "id"])
  assert.deepEqual(missing.errors[0].candidates, missing.candidates)
  await assert.rejects(resolveCatalogRef("S001"), /：S001。最接近的是 S095 /)

  const code = "TEMPLATE_REGISTRY_INVALID"
  // A null entry and unparsable JSON count as the same failure. Built-in numbers must keep
  // resolving, while a U number reports the registry itself.
  for (const broken of [{ templates: [null] }, "{"]) {
    await writeRegistry(broken)
    assert.deepEqual(await found("T07"), ["template", "T07", "builtin"])
    await assert.rejects(resolveCatalogRef("U01"), {
      code,
      message: "本机模板登记表无法读取：templates/index.json；请修复 JSON 或移走该文件后重试",
    })
  }
  // The registry is still "{" here. An id that matches nothing built in is reported as missing,
  // not as a registry failure.
  await assert.rejects(resolveCatalogRef("my-title"), { code: "TEMPLATE_MISSING" })
  await writeRegistry({ templates: {} })
  await assert.rejects(registerWorkspaceTemplate(entry("c")), { code, message: "本机模板登记表缺少 templates 数组" })
})

test("near means near in number, or in name", () => {
  const all = ["T10", "T11", "T13", "T14", "S012"].map(no => ({ no, id: `id-${no}`, title: `标题${no}` }))
  const numbers = (ref: unknown, entries = all) => nearest(ref, entries).map(({ no }) => no)
  // T11 and T13 are one away and T10 and T14 two away; ties keep list order and three are
  // returned, so T14 drops out. S012 has the same digits but another letter, so it does not count.
  assert.deepEqual(numbers("T12"), ["T11", "T13", "T10"])
  const named = [
    { no: "T01", id: "title-statement", title: "大字结论" },
    { no: "T02", id: "three-points", title: "三个要点" },
    { no: "T03", id: "ink-brush-title", title: "毛笔落字片名" },
    { no: "T04", id: "title-x", title: "" },
  ]
  // "title" occurs in three of the ids, and those come back in list order; the misspelt
  // "thre-point" must still put T02 first.
  assert.deepEqual(numbers("title", named), ["T01", "T03", "T04"])
  assert.deepEqual(numbers("thre-point", named)[0], "T02")
})

test("a module comes from the work, then from the workspace, but a copy never stands in for a built-in one", async () => {
  const write = async (dir: string, module: string) => {
    await mkdir(folder(dir), { recursive: true })
    await writeFile(join(folder(dir), `${module}.tsx`), "")
  }
  await write("templates/own-a", "wave")
  await write("templates/own-b", "wave")
  await write("templates/three", "title-statement")
  await write("jobs/1/scenes", "local")
  // These two records come before own-a but lead to no module file, so the lookup has to pass over
  // them to reach it.
  await registerWorkspaceTemplate(entry("gone", "wave"))
  await registerWorkspaceTemplate({ ...entry("outside", "wave"), dir: "../outside" })
  await registerWorkspaceTemplate(entry("own-a", "wave"))
  await registerWorkspaceTemplate(entry("own-b", "wave"))
  await registerWorkspaceTemplate(entry("three", "title-statement"))

  // For "wave" the earlier registered own-a wins over own-b. For "title-statement" the built-in
  // folder is returned although the workspace holds a file of that name.
  const find = sceneModuleLookup({ jobScenes: folder("jobs/1/scenes") })
  assert.equal(await find("local"), folder("jobs/1/scenes"))
  assert.equal(await find("wave"), folder("templates/own-a"))
  assert.equal(await find("title-statement"), join(appDir(), "templates", "scenes"))
  assert.equal(await find("nowhere"), null)
  // With an unreadable registry the lookup answers null instead of throwing.
  await writeRegistry("{")
  assert.equal(await sceneModuleLookup()("wave"), null)
})

test("languages filter by content, and the exact one wins over the page's", () => {
  const entries = [
    { no: 1, language: "zh" },
    { no: 2, language: "en" },
    { no: 3, language: "neutral" },
    { no: 4, language: "en", languages: ["zh"] },
    { no: 5 },
  ]
  const kept = (filter: object, options = {}) => filterCatalogLanguage(entries, filter, options).map(({ no }) => no)
  // An exact language leaves neutral entries out, while a locale lets them in. Entry 4 passes both
  // filters, through its language and its languages list. Entry 5 names no language, so a locale
  // drops it unless keepUnspecified is set.
  assert.deepEqual(kept({ language: "en", locale: "zh" }), [2, 4])
  assert.deepEqual(kept({ locale: "zh" }), [1, 3, 4])
  assert.deepEqual(kept({ locale: "zh" }, { keepUnspecified: true }), [1, 3, 4, 5])
  assert.equal(kept({}).length, 5)
  assert.throws(() => catalogLanguageFilter({ language: "fr" }), { code: "INVALID_LANGUAGE", path: "language" })
  assert.throws(() => catalogLanguageFilter({ locale: "neutral" }), { code: "INVALID_LOCALE", path: "locale" })
})

test("prompts are shown in the closest language there is", async () => {
  // Case and underscores do not matter. Taiwan and Hong Kong map to zh-Hant, bare zh to zh-CN, and
  // a language without prompts gives null.
  for (const [locale, values] of [
    ["zh-Hant", ["zh-TW", "zh_hk", "zh-Hant"]],
    ["zh-CN", ["zh", "ZH-cn", "zh-CN"]],
    ["pt-BR", ["pt", "pt-PT"]],
    ["en", ["en-GB"]],
    ["ja", ["ja_JP"]],
    [null, ["it", "", undefined]],
  ] as const) {
    for (const value of values) assert.equal(promptLocale(value), locale, String(value))
  }
  // "system" defers to the list, where blank items are skipped and the rest trimmed; a named
  // language wins over the list.
  assert.equal(uiPromptLocale({ uiLanguage: "system" }, [" ", " ja-JP "]), "ja-JP")
  assert.equal(uiPromptLocale({ uiLanguage: "de" }, ["ja"]), "de")
  assert.equal(uiPromptLocale({}), undefined)
  // The returned language tells which text was really served, here the zh-CN one for a request in
  // fr. An empty text counts as none.
  assert.deepEqual(promptText({ "zh-CN": "做一支短片" }, "fr"), { language: "zh-CN", text: "做一支短片" })
  assert.equal(promptText({ fr: "" }, "fr"), null)

  const notes = await templatePromptFile("T01")
  assert.deepEqual(Object.keys(templateHowMade(notes, "T01", "en").howMade ?? {}), ["requirements"])
  assert.deepEqual(templateHowMade(null, "T01", "en"), {})
  assert.equal(await templatePromptFile("../T01"), null)
})

test("a sample's film is found below the media folders", async () => {
  await mkdir(folder("data/samples-media"), { recursive: true })
  await writeFile(folder("data/samples-media/a.mp4"), "")
  assert.equal(await resolveSampleVideo("a.mp4"), folder("data/samples-media/a.mp4"))
  assert.equal(await resolveSampleVideo("b.mp4"), null)
  assert.equal(await resolveSampleVideo(""), null)
  // The variable names another media folder, and the film's path is taken relative to it.
  // beforeEach does not reset it, so it is deleted below, or later tests would inherit it.
  process.env.PXN_SAMPLES_MEDIA = folder("data")
  assert.equal(await resolveSampleVideo("samples-media/a.mp4"), folder("data/samples-media/a.mp4"))
  delete process.env.PXN_SAMPLES_MEDIA
})

test("the catalogue holds T01 to T23 in their order", async () => {
  const templates = await builtinTemplates()
  // One comparison covers count, order and gaps. A new built-in template means raising 23 here and
  // the T range in the error message tested above.
  assert.deepEqual(
    templates.map(({ no }) => no),
    Array.from({ length: 23 }, (_, i) => `T${String(i + 1).padStart(2, "0")}`),
  )
})
