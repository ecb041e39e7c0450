/*
 * Checks the text modules without a browser, from the choice of a language to the wording of
 * failures, work states and warnings. With no document the page's language is the source, so `t`
 * answers in Chinese here and expected sentences can be asked of it or written out. Most tests run
 * a table of inputs against the expected results. The edition is state shared by the whole module,
 * so the test that changes it has to put it back.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { foreignWords } from "../../contracts/foreign-words.ts"
import { feedbackUrl } from "../../contracts/workbench/feedback-url.ts"
import { departures, type Texts } from "../../tools/checks/check-texts.ts"
import { sourceCatalog } from "../../tools/generate/catalog-texts.ts"
import {
  environmentError,
  localizedError,
  localizedStage,
  storyboardErrorLines,
  storyboardHumanMessage,
} from "./error-text.ts"
import {
  formatDate,
  formatDuration,
  LOCALES,
  pickLocale,
  setChannelEdition,
  setUiLanguage,
  sourceTexts,
  t,
} from "./i18n.ts"
import { deriveWorkStatus, queuedWorkLabel } from "./work-status.ts"
import { authorWarningText, splitWorkWarnings, workWarningMessages } from "./work-warnings.ts"

test("the language is the reader's choice, else the first of theirs that there is", () => {
  // A stored "system" or an unlisted "it" leaves the decision to the preferred list. There a blank
  // is passed over, a regional variant leads to a related language that is offered, as `de-AT`
  // does to `de`, and `nl` alone ends at `en`.
  const cases: [preferred: string[], stored: string | undefined, locale: string][] = [
    [["ja", "en"], "fr", "fr"],
    [["zh-TW", "en"], "system", "zh-Hant"],
    [["zh-Hans-HK"], "it", "zh-Hant"],
    [["zh-SG"], undefined, "zh-CN"],
    [[" ", "pt-PT"], undefined, "pt-BR"],
    [["nl", "de-AT"], undefined, "de"],
    [["nl"], undefined, "en"],
  ]
  for (const [preferred, stored, locale] of cases) assert.equal(pickLocale(preferred, stored), locale)
  // The code is checked before storage and reload, so this needs no page.
  assert.throws(() => setUiLanguage("it"), TypeError)
})

test("of a Chinese line readers of other languages get what it quotes", () => {
  // The first line has no Chinese and stays whole; the second keeps only what follows the Chinese
  // part; the last two have nothing foreign to keep.
  const cases = [
    ["boom 49", "boom 49"],
    ["a.json 不是有效的 JSON：Expected '}' at position 2", "Expected '}' at position 2"],
    ["场景编号重复：潮汐", ""],
    ["幕代码缺少默认导出组件", ""],
  ]
  for (const [line, rest] of cases) assert.equal(foreignWords(line), rest)
})

test("a lookup prefers the edition's variant, fills what it is given, and finds only own keys", context => {
  // A small set passed as `only` keeps the real dictionaries out, so the results do not depend on
  // the catalogue's wording.
  const set = { app: { a: "{done}/{total}", "a@mas": "store", empty: "", many: { one: "one" } } }
  // `$&` must arrive as it is, and `{total}`, for which nothing is given, must stay.
  assert.equal(t("app.a", { done: "$&" }, set), "$&/{total}")
  // Within `only` an empty entry is returned as empty. The plural has neither a form for 2 nor
  // `other`, so it is empty too.
  assert.deepEqual([t("app.empty", {}, set), t("app.many", { count: 2 }, set)], ["", ""])
  // Inherited names and a missing namespace find nothing. The key that comes back is not filled
  // in, even though `x` is given.
  for (const key of ["app.constructor", "constructor.name", ".a", "app.{x}"]) assert.equal(t(key, { x: 1 }), key)
  // Registered before the switch, so that a failing assertion cannot leave the other edition in
  // force for later tests.
  context.after(() => setChannelEdition("direct"))
  setChannelEdition("mas")
  assert.equal(t("app.a", {}, set), "store")
  // 3723 seconds are 1 hour, 2 minutes and 3 seconds; the minutes get two digits only when hours
  // stand before them.
  assert.deepEqual([59.6, -5, 125, 3723].map(formatDuration), ["0:59", "0:00", "2:05", "1:02:03"])
  assert.equal(formatDate("never"), "")
})

test("the source catalogue says what the service sends (node tools/run.mjs catalog-texts)", () => {
  // Compares the loaded catalogue with one generated afresh, so a file that was not regenerated
  // fails here.
  assert.deepEqual(sourceTexts.catalog, sourceCatalog())
})

test("a translation may not depart from the source in its keys, plural forms or parameters", () => {
  const texts = (given: object): Texts => new Map(Object.entries(given))
  const source = { a: "{name}", n: "{count} 条" }
  const english = { a: "{name}", n: { one: "{count} note", other: "{count} notes" } }
  // Each row lays its changes over the English texts and checks them as the given language. An
  // empty text counts as missing, and names of parameters are compared with their case. The plural
  // forms required depend on the language: Japanese may do with a single text, German needs "one",
  // French also "many", and Korean must not have "one".
  const cases: [locale: string, changes: object, findings: string[]][] = [
    ["de", {}, []],
    ["ja", { n: "{count} 件" }, []],
    ["de", { a: "", b: "neu" }, ["b is not in zh-CN", "a is missing"]],
    ["de", { n: "{count} Notizen" }, ['n lacks the plural form "one"']],
    ["fr", {}, ['n lacks the plural form "many"']],
    ["ko", {}, ['n has the plural form "one", which the language never uses']],
    ["de", { a: "{Name}" }, ["a has {Name} where the source has {name}"]],
    ["de", { n: { one: "eine", other: "{count}" } }, ["n has no parameters where the source has {count}"]],
  ]
  for (const [locale, changes, findings] of cases) {
    assert.deepEqual(departures(locale, texts({ ...english, ...changes }), texts(source), texts(english)), findings)
  }
})

test("a failure becomes the sentence of its code, never the service's text", () => {
  const of = (code: string, params = {}) => t(`errors.${code}`, params)
  // An unknown code falls back by status, so 404 gives the sentence for an invalid request. A
  // general code such as `CONFLICT` gives way to a more exact message that the catalogue knows,
  // but an `errorKey` is taken at its word, even against the old texts that are recognised by
  // their opening.
  const cases: [body: unknown, sentence: string][] = [
    [null, of("INTERNAL_ERROR")],
    [{ code: "INPUT_INVALID", error: "/etc/secret" }, of("INVALID_REQUEST")],
    [{ code: "constructor", status: 404, error: "?" }, of("INVALID_REQUEST")],
    [{ code: "CONFLICT", error: of("FILE_MISSING") }, of("FILE_MISSING")],
    [{ errorKey: "CONFLICT", error: of("FILE_MISSING") }, of("CONFLICT")],
    [{ code: "CONFLICT", error: "提取到的正文太少。换一份" }, of("DOCUMENT_TEXT_TOO_SHORT")],
    [{ errorKey: "DOCUMENT_SCANNED", error: "提取到的正文太少。换一份" }, of("DOCUMENT_SCANNED")],
    [
      { code: "VOICE_ENGINE_UNAVAILABLE", engine: "sherpa-kokoro" },
      of("VOICE_ENGINE_UNAVAILABLE", { name: of("voiceKokoro") }),
    ],
    [
      { errorKey: "FILM_TOO_LONG", code: "INVALID_REQUEST", params: { total: "14.0", limit: 10 }, error: "?" },
      of("FILM_TOO_LONG", { total: "14.0", limit: 10 }),
    ],
  ]
  for (const [body, sentence] of cases) assert.equal(localizedError(body), sentence)
  // No parameters are given here, so each sentence that needs one has to be replaced by a general
  // one instead of showing its braces.
  for (const code of Object.keys(sourceTexts.errors)) assert.doesNotMatch(localizedError({ code }), /\{\w+\}/)
  assert.equal(localizedStage({ stageKey: "unheardOf", stage: "旧阶段" }), "旧阶段")
})

test("a failed production says who is to blame, and where", () => {
  // The message has the reason first, the advice second and the note on what was kept last.
  assert.equal(storyboardHumanMessage({ code: "FFMPEG_MISSING" }).split("\n")[1], t("app.workMediaAdvice"))
  assert.equal(storyboardHumanMessage({ code: "SCENE_CODE_INVALID" }), t("app.workCodeUnavailable"))
  // The same message is judged differently by its code: a vague one lets the words about ffmpeg
  // decide, a specific one does not.
  assert.equal(environmentError({ code: "OPERATION_FAILED", error: "ffmpeg 找不到" }), true)
  assert.equal(environmentError({ code: "SCHEMA_INVALID", error: "ffmpeg 找不到" }), false)
  // The path gives index 2 and so scene 3, though the storyboard lists only two scenes. The id `b`
  // is found at index 1, `x` is not found and is named by itself, and the empty diagnostic
  // concerns the whole storyboard.
  const diagnostics = [{ path: "scenes[2].title", sceneId: "c" }, { sceneId: "b" }, { sceneId: "x" }, {}]
  const lines = storyboardErrorLines(diagnostics, '{"scenes": [{"id": "a"}, {"id": "b"}]}')
  assert.deepEqual(
    lines.map(line => line.split("，")[0]),
    ["第 3 幕（c）", "第 2 幕（b）", "幕 x", "整份分镜"],
  )
})

test("no queue snapshot and no older success covers how a work stands", () => {
  const failed = { status: "failed", runtimeErrors: [{}, {}] }
  // A task that is not yet running turns an earlier error into "queued", while `queued` beside a
  // running task does not hide the failure. Errors from verification count once the work is done,
  // not while it runs, and one queued note among open ones is enough for "awaiting-agent".
  const cases: [work: any, options: object, state: string][] = [
    [{ status: "error" }, { task: { running: false } }, "queued"],
    [{ status: "error" }, { queued: true, task: { running: true } }, "failed"],
    [{ status: "running", verification: failed }, {}, "running"],
    [{ status: "done", verification: failed }, {}, "failed"],
    [{ status: "compiled" }, { notes: [{ status: "open" }, { status: "queued" }] }, "awaiting-agent"],
    [{ status: "compiled" }, { notes: [{ status: "open" }] }, "ready"],
    [{ status: "storyboard" }, {}, "idle"],
  ]
  for (const [work, options, state] of cases) assert.equal(deriveWorkStatus(work, options).state, state)
  // The job from `sample-prep` stands first but is not counted as ahead: `a` is told that
  // production starts, and `b` has one before it.
  const state = {
    queued: ["s", "a", "b"],
    jobs: [{ id: "s", origin: "sample-prep" as const }, { id: "a" }, { id: "b" }],
  }
  assert.deepEqual(
    ["a", "b", "gone"].map(id => queuedWorkLabel({ id }, state)),
    [t("status.startProduction"), t("status.queuedAhead", { count: 1 }), t("status.startProduction")],
  )
})

test("a failed work offers another try only where that can help", () => {
  // Both works failed alike and differ only in the detail: status 400 gives the plain error label,
  // and without a status the label is that of the failed stage.
  const labelOf = (errorDetail: object) => deriveWorkStatus({ status: "error", stageKey: "failed", errorDetail }).label
  assert.equal(labelOf({ errorKey: "FILM_TOO_LONG", status: 400 }), t("app.sidebarError"))
  assert.equal(labelOf({ errorKey: "SOURCE_VIDEO_MISSING" }), t("errors.stage_failed"))
})

test("warnings are said once, and those of an older compile not at all", () => {
  // Of four warnings two lines remain: the repeated one is said once, the old one is dropped, and
  // the code without a sentence here gets the general one.
  const long = { code: "TITLE_SOFT_LIMIT" }
  const old = { code: "PARAM_UNKNOWN", message: "没有声明参数 size，模板不会读取它" }
  assert.deepEqual(workWarningMessages({ importWarnings: [long, long, old, { code: "QUOTE_NOT_FOUND" }] }), [
    t("status.warnSceneTitleLong", { limit: 18 }),
    t("errors.INVALID_REQUEST"),
  ])
  assert.deepEqual(splitWorkWarnings({ importWarnings: [], report: { paramWarnings: [old] } }).authorWarnings, [])
  // Asked for directly, the old warning is still worded, in today's sentence. The record has no
  // parameters, so the name `size` can come only from its message.
  assert.equal(authorWarningText([old]), "PARAM_UNKNOWN\n参数 size 未在 meta.params 中声明")
})

test("only listed values travel to the feedback form", () => {
  const query = (context: object) => feedbackUrl(context, LOCALES).split("?")[1]
  // The order of the query is fixed and does not follow the order of the given fields.
  assert.equal(query({ page: "workspace", lang: "fr", source: "app" }), "source=app&lang=fr&page=workspace")
  assert.equal(query({ source: "website", page: "/en/support/" }), "source=website&page=%2Fen%2Fsupport%2F")
  // Nothing is left, so there is no query at all: `pt` is not among the locales, and even the
  // page, kept above beside a source, is dropped here.
  assert.equal(query({ page: "workspace", version: "1.4.0-beta", platform: "darwin", lang: "pt" }), undefined)
})
