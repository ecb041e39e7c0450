/*
 * Checks how a long text is cut into chapters and how the chapters' boards become one film again.
 * The cases go from headings and paragraphs, through the sharing of seconds, to the title scenes
 * and names of the merged board. Small helpers build texts of an exact size, chapters and boards,
 * so the expected values follow from the limits in the splitting code. The cases share no state.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Storyboard } from "../../../contracts/board/storyboard.ts"
import { type Chapter, headingLevel } from "./chapter-split.ts"
import { allocateChapterSeconds, interstitialScene, mergeChapterBoards, splitChapters } from "./chapters.ts"

/**
 * The full stop is counted in the size, and it lets a single line break after it part two
 * paragraphs.
 */
const words = (count: number) => `${"字".repeat(count - 1)}。`
const sectionsOf = (text: string) => splitChapters(text)?.map(({ sections }) => sections.join("+"))

test("a long text is cut at its headings, else between its paragraphs", () => {
  const levels = {
    "## 背景": 2,
    "#### 细节": 0,
    第十二章: 1,
    "三、市场": 1,
    "2.ab": 2,
    "（一）现状": 2,
    "1.5 percent": 0,
    "第一章 完了。": 0,
    "## What did the visitors say about the new harbour?": 2,
    "Chapter 2: The sea": 1,
    "Part two of it ends here.": 0,
  }
  for (const [line, level] of Object.entries(levels)) assert.equal(headingLevel(line), level, line)

  const headed = (...sizes: number[]) =>
    ["# 报告", ...sizes.map((size, at) => `## 节${at + 1}\n${words(size)}`)].join("\n")
  assert.deepEqual(sectionsOf(headed(1000, 1000, 1000, 1000)), ["节1", "节2", "节3", "节4"])
  // The smallest chapter is 800 here. 节1 with 311 characters takes in 节2, and the last section,
  // being under 400, goes back into 节4.
  assert.deepEqual(sectionsOf(headed(300, 600, 1500, 1300, 300)), ["节1+节2", "节3", "节4+节5"])
  assert.match(splitChapters(headed(2000, 2000))![0].text, /^# 报告\n## 节1/)
  // The fenced comment must not count as a heading, and the line break at the end leaves the empty
  // line that an underlined title needs before it.
  const underlined = ["One", "Two", "Three"].map(
    title => `${title}\n---\n\`\`\`\n# a comment\n\`\`\`\n${words(1100)}\n`,
  )
  assert.deepEqual(sectionsOf(underlined.join("\n")), ["One", "Two", "Three"])
  // Two paragraphs make 2002 characters with their gap, so a third would pass 2500: the five fall
  // into 2, 2 and 1.
  assert.deepEqual(sectionsOf(Array(5).fill(words(1000)).join("\n\n")), ["第一部分", "第二部分", "第三部分"])
  assert.deepEqual(sectionsOf(Array(3).fill(words(1300)).join("\n")), ["第一部分", "第二部分", "第三部分"])
  // The first text has no place to cut. The second has exactly 3000 code points, though 5998
  // UTF-16 units, and so is not too long for one piece.
  for (const whole of [words(9000), `${"𠀀".repeat(1499)}\n\n${"𠀀".repeat(1499)}`])
    assert.equal(splitChapters(whole), null)
})

test("chapters share the film's seconds by their sizes", () => {
  const chapters = [1200, 2400, 1400].map(chars => ({ chars }))
  // Two gaps take 7 of the 120 seconds. Of the 113 left, 1200 of 5000 characters would get 27,
  // which is raised to 30. The upper limits share 150 - 7 = 143 and are rounded down.
  assert.deepEqual(allocateChapterSeconds(chapters, 120, 150).map(Object.values), [
    [30, 34],
    [54, 68],
    [32, 40],
  ])
  // Three chapters need at least 90 seconds, so 90 are shared instead of 53, and the targets add
  // up to 103.
  assert.deepEqual(allocateChapterSeconds(chapters, 60).map(Object.values), [[30], [43], [30]])
})

const chapter = (index: number, ...sections: string[]): Chapter => ({
  index,
  heading: sections[0],
  title: sections[0],
  sections,
  text: "",
  chars: 0,
})

function boardOf(modules: string[], music?: object) {
  const scenes = modules.map(module => ({
    id: module.padStart(100, "s"),
    component: { id: "scene.code", params: { module } },
  }))
  return { title: "报告", scenes, music } as Storyboard
}

test("a title stands between chapters, without the document's own numbers", () => {
  const { narration, component } = interstitialScene(chapter(2, "第五章 市场", "第三部分：规模", "4. 趋势"), 4)
  assert.equal(narration, "第二章，市场。这一章还会讲到规模、趋势。")
  const props = { kicker: "第 2 / 4 章", title: "市场", subtitle: "还将讲到：规模、趋势" }
  assert.deepEqual(component.params, { module: "title-statement", props })
  const unnamed = interstitialScene({ ...chapter(2, "第二部分"), heading: "" }, 2)
  assert.deepEqual([unnamed.title, unnamed.narration], ["第二部分", "第二部分。"])
})

test("what is said between chapters is in the film's language", () => {
  const second = chapter(2, "Chapter 5: Who pays for the new harbour wall in the end?", "2.1 Costs", "The sea")
  // Only the narration differs between the calls, so it decides the language. Scene 1 is the title
  // scene, after the one scene of the first chapter.
  const titles = (narration: string) => {
    const board = { ...boardOf(["a"]), scenes: [{ id: "s", narration, component: { id: "scene.code", params: {} } }] }
    const results = [chapter(1, "One"), second].map(one => ({ chapter: one, board, ownModules: [] }))
    const { kicker, narration: spoken } = mergeChapterBoards(results as any).board.scenes[1]
    return [kicker, spoken]
  }
  assert.deepEqual(titles("The tide comes and goes."), [
    "Chapter 2 of 2",
    "Chapter 2: Who pays for the new harbour wall in the end? It also covers Costs and The sea.",
  ])
  assert.deepEqual(titles("La mer monte et descend."), ["2 / 2", "Who pays for the new harbour wall in the end?"])
  assert.equal(titles("潮起潮落。")[0], "第 2 / 2 章")
  const { component } = interstitialScene(second, 2)
  const { title } = component.id === "scene.code" ? (component.params.props as { title: string }) : { title: "" }
  // The title on the screen stops at a whole word within 40 characters, while the spoken one above
  // is complete.
  assert.equal(title, "Who pays for the new harbour wall in the")
  const parts = splitChapters(
    Array(40).fill("The tide is one of the things that a harbour waits for. ".repeat(3)).join("\n\n"),
  )
  assert.equal(parts?.[1].title, "Part 2")
})

test("no two scenes or modules of a merged film get one name", () => {
  // Both names have 64 characters and differ only in the last, so a prefix cut back to 64 makes
  // them equal and the second needs a -2.
  const long = ["a", "b"].map(end => "m".repeat(63) + end)
  const first = boardOf([...long, "three-points"])
  first.music = { mood: "calm", changes: [{ sceneId: first.scenes[1].id, mood: "tense" }] }
  const { board } = mergeChapterBoards([
    { chapter: chapter(1, "一"), board: first, ownModules: long },
    { chapter: chapter(2, "二"), board: boardOf(["chart"], { mood: "calm" }), ownModules: ["chart"] },
    { chapter: chapter(3, "三"), board: boardOf(["chart"], { mood: "bright" }), ownModules: ["chart"] },
  ])
  assert.deepEqual(
    board.scenes.map(({ component }) => component.id === "scene.code" && component.params.module),
    [
      `c1-${"m".repeat(61)}`,
      `c1-${"m".repeat(59)}-2`,
      "three-points",
      "title-statement",
      "c2-chart",
      "title-statement",
      "c3-chart",
    ],
  )
  // The ids are padded to 100 characters, and both chart scenes start with the same one. They must
  // differ within those 100.
  assert.equal(new Set(board.scenes.map(({ id }) => id.slice(0, 100))).size, 7)
  assert.deepEqual(board.music?.changes, [
    { sceneId: board.scenes[1].id, mood: "tense" },
    { sceneId: "chapter-3", mood: "bright" },
  ])

  const sixty = boardOf(Array.from({ length: 60 }, (_, at) => `m${at}`))
  const tooMany = [1, 2].map(index => ({ chapter: chapter(index, "章"), board: sixty, ownModules: [] }))
  // 60 scenes, one title scene and 60 more make 121.
  assert.throws(() => mergeChapterBoards(tooMany), { code: "CHAPTER_SCENES_LIMIT", message: /共 121 幕/ })
})
