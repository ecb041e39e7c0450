/*
 * Checks the validation of storyboards from outside, by handing whole boards to
 * `validateStoryboardDetailed` and comparing what it finds. Many boards are copies of one sound
 * board of two scenes with a few fields replaced, so a finding can be traced to the replaced
 * field. Where place, code and order matter, findings are reduced to short strings; other tests
 * look at messages, hints and params. Reading length, speech budget and places in the source are
 * also tested by direct calls, with texts small enough to recount by hand.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { budgetWarnings } from "./storyboard-lengths.ts"
import {
  nearestSentence,
  readingLength,
  sourceParagraphs,
  sourceRanges,
  validateStoryboardDetailed,
} from "./storyboard-validation.ts"

const VIDEO = "0123456789abcdef01234567-0123456789ab"

/**
 * Has to stay free of errors and warnings, because the other tests blame a finding on what they
 * changed. Both components belong to the classic style, so the scenes can stand on one board.
 */
const bakery = {
  contractVersion: 3,
  title: "一家面包店的早晨",
  scenes: [
    {
      id: "dough",
      title: "四点和面",
      narration: "凌晨四点，师傅开始和面。",
      sourceQuote: "凌晨四点，师傅开始和面。",
      component: { id: "classic.card", params: { role: "intro" } },
    },
    {
      id: "sales",
      title: "七点开门",
      narration: "七点开门，头一个小时卖出八十个牛角包。",
      component: { id: "chart.metrics", params: { metrics: [{ label: "牛角包", value: 80, unit: "个" }] } },
    },
  ],
}
const [dough, sales] = bakery.scenes

/**
 * Replaces fields of the first scene, and of the board if given. The copy is shallow: a new
 * `component` replaces the old one with its params. `scenes` comes last, so it cannot be replaced
 * through `board`.
 */
const withScene = (scene: object, board: object = {}) => ({
  ...bakery,
  ...board,
  scenes: [{ ...dough, ...scene }, sales],
})
/**
 * A finding about the board has no scene id, so its string starts with a space, as in " subject
 * SCHEMA_INVALID".
 */
const found = (list: { sceneId: string | null; path: string; code: string }[]) =>
  list.map(({ sceneId, path, code }) => `${sceneId ?? ""} ${path} ${code}`)
const errorsOf = (board: unknown) => found(validateStoryboardDetailed(board).errors)

test("a sound board has no findings", () => {
  // The strict comparison also shows that there is no `sourceRanges` key when no source is passed.
  assert.deepEqual(validateStoryboardDetailed(bakery), { ok: true, errors: [], warnings: [] })
})

test("what a schema finding tells the author", () => {
  // Paths are relative to the scene, so "title" stands for a scene's title and for the board's
  // alike. The message for component.id names four components and counts 8 more; adding one to the
  // list of ids changes that number.
  const cases: [board: unknown, path: string, message: string, hint: string][] = [
    [null, "", "内容 应该是对象，现在是空值", "把 内容 改为用花括号包住的对象，例如 {}，并补齐其中的必填字段。"],
    [
      withScene({ title: undefined }),
      "title",
      "缺少 title（需要是文字）",
      '补上 title，填写带双引号的文字，例如 "这里填写内容"。',
    ],
    [withScene({ hold: "2" }), "hold", "hold 应该是数字，现在是文字", "把 hold 改为不带引号的数字，例如 3。"],
    [
      withScene({ component: { id: "classic.table" } }),
      "component.id",
      "component.id 不认识：classic.table；可用：scene.code（自己写的画面代码）、chart.metrics（数字图表）、external.remotion（Remotion 工程）、motion.symbol（概念符号画面） …（另有 8 种）",
      "把 component.id 改成可用的画面类型，并填写该类型对应的 component.params；自己写画面代码可用 scene.code，并在 params.module 填写模块名。",
    ],
    [
      withScene({ component: { id: "scene.code" } }),
      "component.params.module",
      "缺少 component.params.module（需要是文字）",
      '补上 component.params.module，填写带双引号的文字，例如 "这里填写内容"。',
    ],
    [
      withScene({ component: { id: "classic.card", params: { role: ["hero"] } } }),
      "component.params.role",
      'component.params.role 不认识：["hero"]；可用：intro、keypoints、comparison、outro',
      "把 component.params.role 改为一个可用值：intro、keypoints、comparison、outro。",
    ],
    [{ ...bakery, title: "长".repeat(61) }, "title", "title 最多 60 个字", "缩短 title，使文字最多 60 个字。"],
    [
      { ...bakery, music: { tempo: 20 } },
      "music.tempo",
      "music.tempo 至少 40",
      "调整 music.tempo 的数字，使其至少 40。",
    ],
    [
      withScene({ durationMode: "fixed", colour: "red" }),
      "",
      "durationMode 已移到 duration.mode；不认识的字段：colour",
      "删除多余字段 durationMode、colour；提示了新位置的字段，请将内容移到对应位置。",
    ],
    [
      withScene({ id: "constructor" }),
      "id",
      "id 的格式不正确",
      "修改 id：编号只能用字母、数字、下划线或连字符，且不能使用保留名称。",
    ],
    [
      withScene({ duration: { mode: "fixed" } }),
      "duration.seconds",
      "fixed 时长需要 seconds",
      "在 duration.seconds 填写大于 0 的秒数。",
    ],
  ]
  for (const [board, path, message, hint] of cases) {
    const [error, ...rest] = validateStoryboardDetailed(board).errors
    // Both sides spread the same error, so just the fields named on the right are really compared.
    // The empty `rest` demands that each board has exactly one finding.
    assert.deepEqual({ ...error, rest }, { ...error, path, message, hint, code: "SCHEMA_INVALID", rest: [] })
    assert.equal(error.params?.field, path)
  }
  // A single unknown key is named in `field`. The case above with two of them has an empty path,
  // which stands for the scene as a whole, and names them in the message.
  const [error] = validateStoryboardDetailed({ ...bakery, scenes: [dough, { ...sales, outro: true }] }).errors
  assert.deepEqual(
    { sceneId: error.sceneId, sceneIndex: error.sceneIndex, params: error.params },
    { sceneId: "sales", sceneIndex: 1, params: { field: "outro", issue: "unrecognized_keys", keys: "outro" } },
  )
})

test("no input makes the check throw", () => {
  // JSON cannot hold a circle, nor the big integer below, so both would break a message that
  // simply stringified the value.
  const circle: Record<string, unknown> = {}
  circle.self = circle
  // Among these, `Array(2)` has holes instead of scenes, and an id whose `toString` is a number
  // throws when it is put into a string.
  const odd = [
    withScene({ id: circle, component: { id: "media.userClip" } }),
    withScene({ component: { id: 5n } }),
    { scenes: Array(2) },
    undefined,
    5,
    [],
    { scenes: {} },
    { scenes: [null, 3, { id: { toString: 1 }, component: { id: "media.userClip" } }] },
  ]
  // The 7 stands where the source text belongs, so a source of the wrong type must not throw
  // either.
  for (const board of odd) assert.equal(validateStoryboardDetailed(board, 7).ok, false)
})

test("clips, narration and their exceptions", () => {
  const clip = { assetId: VIDEO }
  // Narration may be empty for a passthrough, for a fixed duration, and for a clip that sets the
  // duration and keeps its sound. A clip without `audio: "keep"` still needs words, and a blank
  // counts as none. The first case expects the same finding twice, as the component and the
  // duration mode both call for a clip.
  const cases: [scene: object, errors: string[]][] = [
    [
      { component: { id: "media.userClip" }, duration: { mode: "clip" } },
      ["dough clip CLIP_REQUIRED", "dough clip CLIP_REQUIRED"],
    ],
    [{ component: { id: "remix.passthrough" }, clip, narration: "" }, []],
    [{ component: { id: "media.userClip" }, clip, narration: " " }, ["dough narration NARRATION_LENGTH"]],
    [
      { component: { id: "media.userClip" }, clip, narration: "", duration: { mode: "clip" } },
      ["dough narration NARRATION_LENGTH"],
    ],
    [
      {
        component: { id: "media.userClip" },
        clip: { ...clip, audio: "keep" },
        narration: "",
        duration: { mode: "clip" },
      },
      [],
    ],
    [{ narration: "", duration: { mode: "fixed", seconds: 3 } }, []],
  ]
  for (const [scene, errors] of cases) assert.deepEqual(errorsOf(withScene(scene)), errors)
})

test("pictures go into slots that are there and drawn", () => {
  const assets = (...slots: string[]) => slots.map(slot => ({ slot, assetId: VIDEO }))
  // Two nodes, so `nodes[1].media` is the last slot of a node and `nodes[2].media` points past the
  // end.
  const diagram = {
    id: "motion.diagram",
    params: {
      layout: "hub",
      nodes: [
        { id: "a", label: "店" },
        { id: "b", label: "客" },
      ],
      edges: [],
    },
  }
  // Both scenes get the same component, which rules out a finding about mixed styles; the pictures
  // go to the first scene alone.
  const board = (component: object, ...slots: string[]) => ({
    ...bakery,
    scenes: [
      { ...dough, component, assets: assets(...slots) },
      { ...sales, component },
    ],
  })
  assert.deepEqual(errorsOf(board(diagram, "nodes[1].media", "scene")), [])
  assert.deepEqual(errorsOf(board(diagram, "nodes[2].media", "scene", "scene")), [
    "dough assets ASSET_NODE_NOT_FOUND",
    "dough assets DUPLICATE_ASSET_SLOT",
  ])
  // Takes the first finding and ignores the rest, so this says nothing about how many there are.
  const [refused] = validateStoryboardDetailed(board({ id: "story.readAlong" }, "cover")).errors
  assert.equal(refused.hint, "可用素材槽：scene、illustration")

  // The template draws `left` but not `hero`. An undrawn picture is a warning, so the board still
  // passes.
  const template = board({ id: "scene.code", params: { module: "compare-two" } }, "left", "hero")
  const { ok, warnings } = validateStoryboardDetailed(template)
  assert.equal(ok, true)
  assert.deepEqual(
    warnings.map(({ message, params }) => ({ message, params })),
    [
      {
        message: "模板 compare-two 不画素材槽 hero，这张素材不会出现在画面上",
        params: { module: "compare-two", slot: "hero" },
      },
    ],
  )
  // A module that is not a known template may use the slot without an error; `errorsOf` does not
  // look at warnings.
  assert.deepEqual(errorsOf(board({ id: "scene.code", params: { module: "my-scene" } }, "hero")), [])
})

test("one board has one style, which is the one of its settings", () => {
  const code = { ...dough, id: "own", component: { id: "scene.code", params: { module: "oven" } } }
  const symbol = { ...dough, component: { id: "motion.symbol" } }
  // The params name two styles for three scenes: scene.code has none of its own and is left out.
  // The styles stand in the order of the scenes, not of the alphabet.
  const [mixed] = validateStoryboardDetailed({ ...bakery, scenes: [code, symbol, sales] }).errors
  assert.deepEqual(
    [mixed.code, mixed.params],
    ["COMPONENT_STYLE_MIXED", { field: "scenes", styles: "motion, classic" }],
  )

  // Own code beside classic scenes leaves one style, classic, which is then held against the
  // setting.
  const board = { ...bakery, scenes: [code, ...bakery.scenes] }
  assert.equal(validateStoryboardDetailed(board, "", { visualStyle: "classic" }).ok, true)
  const [mismatch] = validateStoryboardDetailed(board, "", { visualStyle: "story" }).errors
  assert.equal(mismatch.message, "分镜组件属于 classic 风格，与设定 story 不一致")
})

test("length advice counts what there is to read", () => {
  // One Latin word counts 2 and the two characters 2, the space nothing. Without a Latin letter,
  // as two lines below, the space does count: 2 + 1 + 2 = 5.
  assert.equal(readingLength("AI 配音"), 4)
  assert.equal(readingLength("don’t stop"), 4)
  assert.equal(readingLength("配音 字幕"), 5)
  // The first character takes two UTF-16 units, so `length` would give 4.
  assert.equal(readingLength("𠮷野家"), 3)

  const tenWords = "Why the bakery on our corner opens before sunrise today"
  // Sits right on the limits: ten words count 20 of the 22 for a board title, and 18 characters
  // are just allowed for a scene title. Only the bullet of 21 is over its 20. As a scene title,
  // ten words are too long, since 20 exceeds 18.
  const board = withScene({ title: "面".repeat(18), bullets: ["短", "长".repeat(21)] }, { title: tenWords })
  assert.deepEqual(found(validateStoryboardDetailed(board).warnings), ["dough bullets.1 BULLET_SOFT_LIMIT"])
  assert.deepEqual(
    found(
      validateStoryboardDetailed(withScene({ title: "A bakery opens early for its many regular guests now" })).warnings,
    ),
    ["dough title TITLE_SOFT_LIMIT"],
  )
})

test("narration is weighed against the target length", () => {
  // Splits the characters over both scenes, so a total of 145 is reached only if the narrations
  // are added up.
  const of = (characters: number) => ({
    ...bakery,
    scenes: [
      { ...dough, narration: "字".repeat(characters - 1) },
      { ...sales, narration: "字" },
    ],
  })
  const warned = (characters: number, targetSeconds?: number) =>
    validateStoryboardDetailed(of(characters), "", { targetSeconds }).warnings.map(warning => warning.params)
  // 144 characters are just within the budget for the default of 60 seconds, and one more is
  // reported.
  assert.deepEqual(warned(144), [])
  assert.deepEqual(warned(145), [{ characters: 145, targetSeconds: 60, budget: 144 }])
  // 145 characters fit into 120 seconds. Targets of 0 and 1801 lie outside the accepted range,
  // which ends at 1800, and get no advice at all.
  assert.deepEqual([warned(145, 120), warned(145, 0), warned(145, 1801)], [[], [], []])
  // Once it is voiced, by what it really takes: 4 s too long are a few words too many.
  const measured = (target: number) => budgetWarnings(of(471).scenes, target, { speechSeconds: 108, filmSeconds: 144 })
  // At 140 seconds 471 characters are 17 over the budget. At 144, the film's own length, nothing
  // has to go.
  assert.deepEqual(measured(140)[0].params, { characters: 471, targetSeconds: 140, budget: 454 })
  assert.deepEqual(measured(144), [])
})

test("findings stand in one order: the board's, then by scene id, path and code", () => {
  const board = {
    ...bakery,
    subject: "",
    scenes: [
      { ...dough, id: "s2", narration: "" },
      { ...sales, id: "s10", narration: "", kicker: 1 },
    ],
  }
  // "s10" comes before "s2" because ids are compared as text, although the board has them the
  // other way round. Schema findings and narration findings are sorted together, so a schema error
  // does not hide the others.
  assert.deepEqual(errorsOf(board), [
    " subject SCHEMA_INVALID",
    "s10 kicker SCHEMA_INVALID",
    "s10 narration NARRATION_LENGTH",
    "s2 narration NARRATION_LENGTH",
  ])
})

test("quotes are found in the source, or the closest sentence is suggested", () => {
  // The line break inside the first sentence, the double space and the capitals make the quotes
  // differ from the source, yet two of them are found.
  const source = "凌晨四点，\r\n师傅开始和面。六点第一炉出炉！\r\n\r\n七点开门。Fresh  Bread for everyone."
  const clip = { component: { id: "media.userClip" }, clip: { assetId: VIDEO }, sourceQuote: " " }
  const board = {
    ...bakery,
    scenes: [
      dough,
      { ...sales, sourceQuote: "fresh bread" },
      { ...sales, ...clip, id: "clip" },
      { ...sales, id: "lost", sourceQuote: "六点钟第一炉面包" },
    ],
  }
  const result = validateStoryboardDetailed(board, source)
  // Offsets count the source as written: the first quote ends at 14 because its line break takes
  // two units. The blank quote of the clip has no place, but gets no warning either.
  assert.deepEqual(result.sourceRanges, {
    dough: { start: 0, end: 14, paragraph: 1, method: "normalized-whitespace" },
    sales: { start: 31, end: 43, paragraph: 2, method: "normalized-whitespace" },
    clip: null,
    lost: null,
  })
  const [warning, ...rest] = result.warnings
  assert.deepEqual(rest, [])
  // Each text has 7 different pairs of characters and they share 3 (六点, 第一, 一炉), so the likeness
  // is 3 / (7 + 7 − 3) = 0.2727.
  assert.deepEqual(
    [warning.code, warning.sceneId, warning.closestMatch, warning.similarity, warning.closestMatchRange],
    ["QUOTE_NOT_FOUND", "lost", "六点第一炉出炉！", 0.2727, { start: 14, end: 22, paragraph: 1, method: "exact" }],
  )
})

test("places in the source", () => {
  const range = (sourceQuote: string, source: string) => sourceRanges({ scenes: [{ id: "s", sourceQuote }] }, source).s
  assert.deepEqual(range("hello world", "Hello  World"), {
    start: 0,
    end: 12,
    paragraph: 1,
    method: "normalized-whitespace",
  })
  // The emoji takes two units, so the quote starts at 2; of two places the first is taken.
  assert.deepEqual(range("面包", "😀面包，面包"), { start: 2, end: 4, paragraph: 1, method: "exact" })
  assert.equal(range("  ", "a  b"), null)
  // The line with just a space separates the paragraphs. A paragraph ends before its line break,
  // at 4, and the next starts at 9, after the blank line.
  assert.deepEqual(sourceParagraphs("一\r\n二\r\n \r\n三"), [
    { start: 0, end: 4, paragraph: 1 },
    { start: 9, end: 10, paragraph: 2 },
  ])
  // A quote that runs across two paragraphs belongs to the first one it touches.
  assert.deepEqual(range("二 三", "一\r\n二\r\n \r\n三")?.paragraph, 1)

  // The quote is a single pair and the first sentence has three, one of them shared: 1 / (1 + 3 −
  // 1) = 0.3333.
  assert.equal(nearestSentence("天下", "春天下。夏天热。").similarity, 0.3333)
  // With nothing in common the first sentence is still suggested, so callers have to go by the
  // similarity.
  assert.equal(nearestSentence("zzz", "第一句。第二句。").closestMatch, "第一句。")
  assert.deepEqual(nearestSentence("任何", " \n"), {})
})

test("a full board is checked while its author types", () => {
  // 120 scenes with 420 characters each, and ids of their own so that none is a duplicate.
  const scenes = Array.from({ length: 120 }, (_, index) => ({
    ...bakery.scenes[index % 2],
    id: `s${index}`,
    narration: "头一个小时卖出八十个牛角包。".repeat(30),
  }))
  // The fastest of ten runs is judged, so a slow first run or other work on the machine does not
  // fail the test.
  const times = Array.from({ length: 10 }, () => {
    const start = performance.now()
    validateStoryboardDetailed({ ...bakery, scenes })
    return performance.now() - start
  })
  // About 3 ms on an idle machine.
  assert.ok(Math.min(...times) < 50, `${Math.min(...times)} ms`)
})
