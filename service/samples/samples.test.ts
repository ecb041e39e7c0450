/*
 * Checks the catalogue's helpers for recipes, card summaries, the making of a film and its
 * language versions, calling them directly with small made-up records. The recipe test writes real
 * files into one temporary folder, which is made before the tests and removed after them. Its
 * steps build on each other: the English recipe is written only after the fallback to Chinese has
 * been checked. The other tests need no files of their own and compare whole results, so an extra
 * field fails them as well.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { recipeFields, sampleSummary } from "../scenes/catalog/catalogue-file.ts"
import { howMadeView } from "../scenes/catalog/how-made.ts"
import { recipeView } from "../scenes/catalog/recipe.ts"
import {
  applySampleLocale,
  pickSampleLanguage,
  sampleLanguages,
  validateSampleLocale,
} from "../scenes/catalog/sample-locale.ts"

let root = ""
before(async () => {
  root = await mkdtemp(join(tmpdir(), "samples-"))
  await mkdir(join(root, "a"))
})
after(() => rm(root, { recursive: true, force: true }))

test("recipe fields are refused by name", () => {
  const accepted = { scenario: "kids", recipe: "a/recipe.md", minutesToAdapt: 0.5 }
  assert.deepEqual(recipeFields({ no: "S001", title: "x", ...accepted }), accepted)
  // Each value is tried alone, so the message has to name the very field at fault. The paths cover
  // relative starts, doubled or reversed slashes, absolute paths and a wrong letter case.
  for (const [field, values] of [
    ["recipe", ["./recipe.md", "a//recipe.md", "a\\recipe.md", "/recipe.md", "C:/recipe.md", "a/Recipe.md", 1]],
    ["minutesToAdapt", [0, -1, "5", Number.POSITIVE_INFINITY]],
    ["scenario", ["film", null]],
  ] as const) {
    for (const value of values) {
      const message = `S001 的 ${field} 无效`
      assert.throws(() => recipeFields({ no: "S001", [field]: value }), { code: "SAMPLE_RECIPE_INVALID", message })
    }
  }
})

test("a card says one sentence", () => {
  const zh = { lang: "zh", category: "科普讲解" } as const
  assert.equal(sampleSummary({ summary: "潮水来了。月亮升起。" }, zh), "潮水来了。")
  // An empty summary is not replaced by the description: the sentence is built from the category.
  assert.equal(sampleSummary({ summary: "", description: "有内容" }, zh), "从这支科普讲解样片开始，换成你的内容。")
  const generic = "An editable video sample for your next video."
  assert.equal(sampleSummary({ no: "S001" }, { lang: "en", category: "Video" }), generic)
})

test("a recipe is cut at its headings and never read from elsewhere", async () => {
  // Holds the awkward cases together: Windows line ends, a heading with bold text and closing
  // signs, a heading sign inside a code block, and a deeper heading.
  const text = "# 名\r\n开头\r\n## **一** ##\n见 [这里](x)。\n```\n## 不是标题\n```\n### 二\n- 换图\n"
  await writeFile(join(root, "a", "recipe.md"), text)
  const sample = { recipe: "a/recipe.md" }
  // English is asked for, but only the Chinese file exists, so its language is reported. The
  // opening words before the first heading are left out, and the heading sign within the code
  // block starts no section.
  assert.deepEqual(await recipeView(sample, { root, locale: "en" }), {
    language: "zh",
    summary: "见 这里。 不是标题",
    sections: [
      { title: "一", body: "见 [这里](x)。\n```\n## 不是标题\n```" },
      { title: "二", body: "- 换图" },
    ],
  })
  // Once the English file lies beside it, the same call takes that one. Text without a section
  // heading becomes one section with an empty title.
  await writeFile(join(root, "a", "recipe.en.md"), "# Name\nSwap the picture.")
  assert.deepEqual(await recipeView(sample, { root, locale: "en" }), {
    language: "en",
    summary: "Swap the picture.",
    sections: [{ title: "", body: "Swap the picture." }],
  })
  assert.equal((await recipeView(sample, { root, locale: "zh-TW" }))?.language, "zh")

  // The name itself is acceptable, but the link leads out of the root, so the refusal must come
  // from where the path ends up.
  await symlink("/etc/hostname", join(root, "recipe.md"))
  await assert.rejects(recipeView({ recipe: "recipe.md" }, { root }), { code: "SAMPLE_PATH_INVALID" })
})

test("how a film was made is told in one language, without the makers' evidence", () => {
  const data = {
    tools: [
      { step: "voice", tool: " 旁白 ", where: "remote" },
      { step: "render", tool: "x" },
    ],
    rounds: [{ en: "Shorter." }, {}],
    reproduce: { en: "Make it" },
    lessons: { "zh-CN": [{ id: "a", principle: "少说", evidence: "x" }, { id: "b" }], en: [] },
    evidence: "private",
  }
  const view = howMadeView(data, { code: "zh-CN", no: "S001", root, generic: false })
  // The round and the instruction exist in English only and are still shown to a Chinese reader.
  // The empty round, the lesson without a principle and the evidence on both levels are gone.
  assert.deepEqual(view, {
    tools: [{ step: "voice", tool: "旁白" }],
    rounds: ["Shorter."],
    reproduce: "Make it",
    lessons: [{ id: "a", principle: "少说" }],
  })
  // An empty list for the language asked for leaves the field out; it does not borrow the Chinese
  // lessons.
  assert.ok(!("lessons" in howMadeView(data, { code: "en", no: "S001", root })))
  // With no data at all there is still a way to reproduce the film, made from its number.
  assert.deepEqual(howMadeView(null, { code: "xx", no: "S001", root }), { reproduce: 'fork_template({id:"S001"})' })
})

test("another language says only what differs", () => {
  const component = { params: { props: { items: ["a", "b"], color: "#000000", deep: { x: 1, y: 2 } } } }
  const board = { title: "茶", scenes: [{ id: "s1", narration: "好。", sentences: [{}], component }, { id: "s2" }] }
  const overlay = {
    language: "en",
    title: "Tea",
    settings: { tts: { engine: "a" } },
    scenes: { s1: { narration: "Good.", hold: 0, props: { items: ["c"], deep: { y: 3 } } } },
  }
  const result = applySampleLocale(board, { tts: { engine: "b", key: 1 }, width: 10 }, overlay, "en")
  // Settings are replaced one by one, not merged inside: the key within tts is gone, while width
  // stays.
  assert.deepEqual(result.settings, { tts: { engine: "a" }, width: 10 })
  // Props are merged in depth, so x stays 1 and y becomes 3, but a list is replaced whole. A hold
  // of 0 is kept as a value, and the old sentences go with the old narration.
  assert.deepEqual((result.board.scenes as object[])[0], {
    id: "s1",
    narration: "Good.",
    hold: 0,
    component: { params: { props: { items: ["c"], color: "#000000", deep: { x: 1, y: 3 } } } },
  })
  // The board that was passed in must stay as it was, as it serves the main language.
  assert.equal(board.scenes[0].narration, "好。")

  const faulty = {
    language: "ja",
    settings: { width: 1 },
    scenes: { s9: {}, s1: { hold: -1, x: 1 }, s2: { props: {} } },
  }
  // All faults are reported in one go, not just the first. The second scene is in the board but
  // has no component, which is why its props are refused.
  assert.deepEqual(validateSampleLocale(faulty, board, "en"), [
    "language 应为 en",
    "settings.width 不能按语言覆盖（只允许 voice、speechRate、tts、sceneHolds、sentencePauses、sentenceGapSeconds、captionStyle）",
    "scenes.s9 不在主语言分镜里",
    "scenes.s1.x 不能按语言覆盖",
    "scenes.s1.hold 需要是非负秒数",
    "scenes.s2 没有组件参数，不能覆盖 props",
  ])
  assert.throws(() => applySampleLocale(board, {}, null, "en"), { code: "SAMPLE_LOCALE_INVALID" })

  const entry = { language: "en", languages: ["zh", "en", "", 3] }
  // The sample's own language comes first and is not repeated; the empty string and the number are
  // dropped.
  assert.deepEqual(sampleLanguages(entry), ["en", "zh"])
  // A regional code finds its base language, and a language that the sample lacks falls back to
  // the sample's own.
  assert.deepEqual([pickSampleLanguage(entry, "zh-TW"), pickSampleLanguage(entry, "ja")], ["zh", "en"])
})
