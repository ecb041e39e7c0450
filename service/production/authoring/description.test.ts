/*
 * Exercises the authoring of described films from the prompt to the handling of a draft: prompt
 * sections, style choice, quotes, failure wording, drafted modules and the request checklist.
 * Drafts and provider errors are written by hand, so no model is asked. The handbook, style cards
 * and prompt sections are the installed ones, which means that rewording them can fail a test
 * here. The tests share only constant input and a prompt helper, and need no particular order.
 */
import assert from "node:assert/strict"
import { readFile } from "node:fs/promises"
import { test } from "node:test"
import { errorSaying } from "../../../contracts/failure.ts"
import { compileSceneCode } from "../../scenes/compile/scene-compiler.ts"
import type { Brief } from "../works/briefs.ts"
import type { AuthoringSettings, DescriptionInput } from "./description-input.ts"
import { buildDescriptionInstruction, descriptionOutputSchema } from "./description-instruction.ts"
import { buildDescriptionValidationSource, descriptionProviderError } from "./description-result.ts"
import { checkDraftedCode } from "./drafted-code.ts"
import { AUTHORING_COPY } from "./installed-sections.ts"
import { userRequests } from "./storyboard-authoring.ts"
import { loadStyleCards, pickStyleCard, skillFile, styleCardText } from "./style-cards.ts"

/**
 * The mix of Chinese, a space and a capital letter serves the quote test, where "潮汐tides" has to
 * match it.
 */
const INPUT = { description: "讲讲潮汐 Tides", genre: "explainer.science" }
/**
 * Uses the real output schema and no template; each test overrides only the fields it is about.
 */
const promptOf = (input: Partial<DescriptionInput>, settings: AuthoringSettings = {}) =>
  buildDescriptionInstruction({ ...INPUT, ...input }, settings, undefined, descriptionOutputSchema())

test("the prompt quotes what is installed, and ends with the user's material", async () => {
  const prompt = await promptOf({}, { targetSeconds: 90 })
  const inOrder = [
    "## 出品底线",
    "# 做片手册",
    "# 教学图解",
    "8. 对照交付\n- 产出：",
    "体裁：科学讲解",
    "- three-points：三个要点",
    "export type SceneInput",
    "全片约 90 秒，分 8 幕左右，约 23 个节拍",
    AUTHORING_COPY.withoutDocument,
    "输出语言：简体中文。",
  ]
  const places = inOrder.map(text => prompt.indexOf(text))
  // One comparison covers two faults. A missing text has place -1 and is filtered out on the
  // right, so the lengths differ; a misplaced one makes the sorted copy differ.
  assert.deepEqual(
    places,
    places.filter(place => place > 0).sort((a, b) => a - b),
  )
  // Holds only without a brief, document or repair, since those sections follow the description.
  assert.ok(prompt.endsWith("<description>\n讲讲潮汐 Tides\n</description>"))
  assert.doesNotMatch(prompt, /make_video|Counted from the scene/)

  // The path is there to be left out: the prompt takes only the text of a brief's source, and the
  // check for "private" below proves it.
  const briefOf = (id: string) =>
    ({ source: { path: "/private/brief" }, options: { language: "auto" }, reference: { id } }) as Brief
  // The spaces around the document's text must survive, and a repair without a previous draft must
  // show null and an empty list.
  const repair = await promptOf({ brief: briefOf("t07"), sourceText: " 原文 " }, { descriptionRepair: { attempt: 2 } })
  assert.match(repair, /用户选了 T07 作参考/)
  assert.match(
    repair,
    /<source_document>\n 原文 \n<\/source_document>\n\n本次为用户请求的第 2\/2 轮.*\n\n.*\n\{"storyboard":null,"sceneFiles":\[\]\}\n\n分镜校验未通过/,
  )
  assert.doesNotMatch(repair, /private/)
  assert.ok((await promptOf({ brief: briefOf("../../config/genres") })).includes(AUTHORING_COPY.missingReference))

  // Length is counted in code points: 200 waves are 400 UTF-16 units and still pass, while 201
  // characters fail.
  await promptOf({ description: "🌊".repeat(200) })
  await assert.rejects(promptOf({ description: "潮".repeat(201) }), { code: "DESCRIPTION_INVALID" })
  await assert.rejects(promptOf({ sourceText: " " }), { code: "DESCRIPTION_SOURCE_EMPTY" })
  await assert.rejects(promptOf({}, { descriptionRepair: { attempt: 3 } }), { code: "DESCRIPTION_REPAIR_LIMIT" })
})

test("the user's words choose the style before the genre, and all code that a model is shown compiles", async () => {
  assert.equal((await pickStyleCard("做成3D的", "data.brief"))?.id, "science-3d")
  assert.equal(await pickStyleCard("I think so"), null)
  const handbook = await readFile(skillFile("references", "做片手册.md"), "utf8")
  for (const text of [handbook, ...(await Promise.all((await loadStyleCards()).map(styleCardText)))]) {
    // Takes only the first tsx block of each text. A text without one makes the match null and the
    // test throws.
    const compiled = await compileSceneCode(/```tsx\n([\s\S]*?)```/.exec(text)![1])
    // Comparing with true instead of asserting ok puts the compiler's diagnostics into the failure
    // message.
    assert.deepEqual(compiled.ok || compiled.diagnostics, true)
  }
})

test("without a document a quote must be of the description or a whole statement", () => {
  const narration = "潮水为什么涨？月亮在拉。It pulls. and pulls. The sea follows!"
  const quotes = { whole: "月亮在拉", asked: "潮汐tides", question: "潮水为什么涨？", piece: "月亮", empty: " " }
  // All five scenes share one narration, yet its three statements are recorded once each. The null
  // scene is skipped.
  const scenes = Object.entries(quotes).map(([id, sourceQuote]) => ({ id, sourceQuote, narration }))
  const { warnings, provenance } = buildDescriptionValidationSource(INPUT, { scenes: [...scenes, null] })
  assert.deepEqual(provenance.generatedSentences, ["月亮在拉。", "It pulls. and pulls.", "The sea follows!"])
  assert.deepEqual(
    warnings.map(({ sceneId }) => sceneId),
    ["question", "piece", "empty"],
  )
})

test("a failure is told in fixed words", () => {
  // Used twice below with different signals, which shows that the abort reason alone decides
  // between timeout and cancellation.
  const failed = errorSaying("/home/me", { code: "CLI_FAILED" })
  // The last but one is a single line of 480,000 characters. It holds "schema" and "required" but
  // not the third word of either entry, so it ends as the general failure.
  const cases: [unknown, string, AbortSignal?][] = [
    [errorSaying("/home/me", { stderr: "Invalid schema for response_format" }), "DESCRIPTION_SCHEMA_UNSUPPORTED"],
    [failed, "DESCRIPTION_PROVIDER_TIMEOUT", AbortSignal.abort(new Error("分镜编稿等待结束"))],
    [failed, "DESCRIPTION_PROVIDER_CANCELLED", AbortSignal.abort(new Error("你已结束"))],
    [new SyntaxError("/home/me"), "DESCRIPTION_VALIDATION_FAILED"],
    [new Error("/home/me: Not logged in"), "CLI_NOT_LOGGED_IN"],
    [errorSaying("/home/me", { code: "ENOENT" }), "CLI_NOT_INSTALLED"],
    [errorSaying("/home/me", { stderr: "schema required ".repeat(30_000) }), "DESCRIPTION_PROVIDER_FAILED"],
    [null, "DESCRIPTION_PROVIDER_FAILED"],
  ]
  for (const [error, code, signal] of cases) {
    const told = descriptionProviderError(error, signal)
    assert.equal(told.code, code)
    // The message is listed separately because JSON.stringify leaves out an Error's own message.
    assert.doesNotMatch(JSON.stringify([told, told.message]), /home/)
  }
})

test("only well-named modules that compile are taken from a draft", async () => {
  const code = "export default () => null"
  const scenes = ["sea", "three-points", "../../config/x"].map(module => ({
    component: { id: "scene.code", params: { module } },
  }))
  // In turn: a good module, a repeated name, a path as name, no record at all, code of 60,001
  // characters, and code that calls the network.
  const files = [
    { module: "sea", code },
    { module: "sea", code },
    { module: "../up", code },
    null,
    { module: "big", code: code.padEnd(60_001) },
    { module: "net", code: "export default () => fetch('/')" },
  ]
  const { modules, errors } = await checkDraftedCode({ scenes }, files)
  // three-points has no file in the draft and still gets its module, because a scene names it.
  assert.deepEqual([...modules.keys()], ["sea", "net", "three-points"])
  assert.deepEqual(
    errors.map(error => (error as { module?: string }).module),
    ["sea", "../up", undefined, "big", "../../config/x", "net"],
  )
})

test("the checklist keeps what is worded like the description", () => {
  const list = [{ request: "加一段片尾音乐" }, { request: "开头三秒有钩子" }, { request: "。" }, null]
  // Only the first request shares wording with the description, "片尾音乐". The lone full stop has no
  // words to compare.
  assert.deepEqual(userRequests(list, "做一支带片尾音乐的产品介绍"), list.slice(0, 1))
  // A blank description filters nothing, and a checklist that is not an array counts as empty.
  assert.deepEqual([userRequests(list, " "), userRequests({}, "潮汐")], [list, []])
})
