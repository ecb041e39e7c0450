/*
 * Checks how a second of a film is traced to its frame, scene, words and source files, and how a
 * phrase is traced back to seconds. Most location tests share one compiled film of three scenes
 * and an outro, asked by frame number through a small helper. The phrase tests use hand-made
 * indexes instead, with plain ten-second scenes, so that expected times and scores can be worked
 * out by hand. One test writes real scene code into a temporary workspace.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import type { TimelineIndex, TimelineScene } from "../../../contracts/film/timeline-index.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { codeScene, compiledFilm, crossfade, OUTRO } from "./film-index.fixture.ts"
import { findText, locateAt, locateJob } from "./locate.ts"
import { buildTimelineIndex } from "./timeline-index.ts"

/**
 * The first crossfade trims 12 frames, so "cards" starts at frame 100 while "open" runs to 112.
 * Times inside a scene count from its own start: the sentence at second 1 of "cards" begins at
 * frame 130.
 */
const film = buildTimelineIndex(
  compiledFilm(
    [
      {
        id: "open",
        title: "开场",
        durationInFrames: 112,
        ...codeScene("tide"),
        ...crossfade(0.4),
        captions: [{ text: "潮水退去", startFrame: 0, endFrame: 112 }],
        code: { sentences: [{ id: "s-1", text: "潮水退去。", start: 0.5, end: 3.4 }] },
      },
      {
        id: "cards",
        title: "三点",
        durationInFrames: 100,
        captions: [{ text: "礁石露出", startFrame: 3, endFrame: 60 }],
        code: {
          module: "three-points",
          params: {},
          sentences: [{ id: "s-2", text: "礁石露出。", start: 1, end: 2, words: [{ text: "礁", start: 1, end: 1.2 }] }],
        },
      },
      { id: "end", title: "结尾", durationInFrames: 90, ...codeScene("tide"), ...crossfade(0.5) },
    ],
    OUTRO,
  ),
)
const at = (frame: number) => locateAt(film, frame / film.fps)

test("the frame of a second is the one that the film shows", () => {
  // In floating point 4.1 * 30 falls just below 123, yet frame 123 is meant, while 2.033 * 30 =
  // 60.99 must stay at 60. The film's very end counts as its last frame, and numeric strings are
  // accepted.
  const frames = [4.1, 2.033, 2.034, film.totalSeconds, "1"].map(second => locateAt(film, second).frame)
  assert.deepEqual(frames, [123, 60, 61, film.totalFrames - 1, 30])
  for (const second of [-0.001, film.totalSeconds + 0.001, "x", undefined, Number.POSITIVE_INFINITY]) {
    const outOfRange = { min: 0, max: film.totalSeconds }
    // For "x" and undefined both sides hold NaN, which the strict comparison takes as equal.
    assert.deepEqual(locateAt(film, second), { seconds: Number(second), frame: null, outOfRange })
  }
})

test("a transition belongs to the scene it leaves up to its middle, then to the one it enters", () => {
  // Progress runs from 0 at frame 100 to 1 at frame 111, in eleven steps: frame 105 is 5/11, or
  // 0.455. The caption does not wait for the middle; that of "cards" starts at its local frame 3,
  // so it already shows at 105.
  const seen = [99, 100, 105, 106, 111, 112].map(frame => {
    const { scene, inTransition, caption } = at(frame)
    return [scene?.id, scene?.localFrame, inTransition?.progress, caption]
  })
  assert.deepEqual(seen, [
    ["open", 99, undefined, "潮水退去"],
    ["open", 100, 0, "潮水退去"],
    ["open", 105, 0.455, "礁石露出"],
    ["cards", 6, 0.545, "礁石露出"],
    ["cards", 11, 1, "礁石露出"],
    ["cards", 12, undefined, "礁石露出"],
  ])
  const { name, from, to } = at(100).inTransition!
  assert.deepEqual([name, from.number, to], ["淡入淡出", 1, { index: 1, number: 2, id: "cards", title: "三点" }])
  assert.match(at(100).hint!, /；转场写在 storyboard\.json 第 1 幕 transition；/)

  const outroStart = film.outro!.startFrame
  // Past the middle of the last crossfade the outro has taken over, and no scene is named.
  const late = at(outroStart + 14)
  assert.deepEqual([late.scene, late.inTransition?.to, late.inOutro?.localSeconds], [null, "outro", 0.467])
  assert.match(late.hint!, /不加 settings\.brandOutro:"off"；直接改这两个文件即可/)
  assert.equal(at(outroStart + 1).scene?.id, "end")
})

test("scenes that do not overlap keep their transition to the end", () => {
  // Anchored scenes share no frames, so there is no handover in the middle: "a" keeps its
  // transition up to progress 1, and "b" starts on the next frame.
  const anchored = buildTimelineIndex(compiledFilm([{ id: "a", ...crossfade(0.4, "anchor") }, { id: "b" }]))
  const { endFrame } = anchored.scenes[0].transitionOut!
  const located = [endFrame - 1, endFrame].map(frame => locateAt(anchored, frame / 30))
  assert.deepEqual(
    located.map(({ scene, inTransition }) => [scene?.id, inTransition?.progress]),
    [
      ["a", 1],
      ["b", undefined],
    ],
  )
})

test("what is being said, or was said last", () => {
  // Frame 102 is second 3.4, exactly where s-1 ends, so an end no longer counts as speaking. The
  // word runs from frame 130 to 136: 131 finds it, 139 finds just the sentence.
  const spoken = [15, 102, 131, 139, 170].map(frame => {
    const { sentence, word, lastSentence } = at(frame)
    return [sentence?.id, word?.text, lastSentence?.id]
  })
  assert.deepEqual(spoken, [
    ["s-1", undefined, undefined],
    [undefined, undefined, "s-1"],
    ["s-2", "礁", undefined],
    ["s-2", undefined, undefined],
    [undefined, undefined, "s-2"],
  ])
})

test("the hint names the files to edit", () => {
  const { editable, sharedWith, hint, module } = at(0)
  // "open" and "end" use the same module, so an edit to its file changes both, and the hint has to
  // warn of it.
  assert.deepEqual([editable, module], [{ storyboard: "storyboard.json", code: "scenes/tide.tsx" }, "tide"])
  assert.deepEqual(
    sharedWith?.map(scene => scene.id),
    ["end"],
  )
  assert.equal(
    hint,
    "改画面看 scenes/tide.tsx，改文字、旁白或 props 看 storyboard.json 第 1 幕；这个文件还被第 3 幕使用；只改这一幕先复制成新模块名，再改该幕 component.params.module；直接改这两个文件即可，不必再调 import_storyboard；改完 make_video({jobId, compileOnly:true}) 免费重编译，再定位同一秒。",
  )
  // Frame 150 lies in "cards", which keeps the fixture's template component and therefore has no
  // code file of its own.
  assert.match(
    at(150).hint!,
    /^第 2 幕用随包模板：改 storyboard\.json 该幕字段；要改代码先 fork_template 再换成 scene\.code；/,
  )

  const external = { kind: "html", sourceDir: "/home/u/site", entry: "index.html" }
  // The clip covers seconds 1 up to but not including 3, so 2.999 is still inside.
  const clip = { id: "intro", track: 0, file: "index.html", line: 3, start: 1, duration: 2 }
  const page = locateAt({ ...film, external, clips: [clip] } as TimelineIndex, 2.999)
  assert.deepEqual(page.editable, { sourceDir: "/home/u/site", code: "/home/u/site/index.html" })
  assert.deepEqual([page.activeClips, page.hints], [[clip], [{ type: "hyperframes.clip", ...clip }]])
  assert.equal(page.component, undefined)
})

test("a scene whose code changed after the last compile says so", async t => {
  const workspace = await mkdtemp(join(tmpdir(), "locate-"))
  process.env.PXN_WORKSPACE = workspace
  t.after(() => rm(workspace, { recursive: true, force: true }))
  const file = join(workspace, "jobs", "w1", "scenes", "tide.tsx")
  await mkdir(join(file, ".."), { recursive: true })
  await writeFile(file, "export default () => null")
  const code = { module: "tide", sourceSha256: sha256("export default () => null"), sentences: [] }
  const project = compiledFilm([{ id: "a", ...codeScene("tide"), code }])
  // The key itself must be absent while the hash matches; false would fail here.
  assert.equal("changedSinceRender" in (await locateJob("w1", 1, project)).located, false)
  // The project still carries the old hash, as it would until the next compile.
  await writeFile(file, "export default () => 1")
  assert.equal((await locateJob("w1", 1, project)).located.changedSinceRender, true)
})

/**
 * The start is part of the id, so equal texts stay distinct. Words last a tenth of a second each,
 * whatever the sentence's end.
 */
const sentence = (text: string, start: number, end: number, words?: string[]) => ({
  id: `${text}@${start}`,
  text,
  start,
  end,
  ...(words && { words: words.map((word, i) => ({ text: word, start: start + i / 10, end: start + (i + 1) / 10 })) }),
})

/** Ten seconds for every scene. */
const spokenFilm = (...scenes: Partial<TimelineScene>[]): TimelineIndex =>
  ({
    version: 1,
    fps: 30,
    totalFrames: scenes.length * 300,
    totalSeconds: scenes.length * 10,
    scenes: scenes.map((scene, i) => ({
      index: i,
      id: `s${i}`,
      title: "",
      start: i * 10,
      end: i * 10 + 10,
      sentences: [],
      captions: [],
      ...scene,
    })),
  }) as unknown as TimelineIndex

test("a phrase is found where it is spoken, however it was typed", () => {
  const hello = spokenFilm({
    sentences: [
      sentence("Hello world, again!", 1, 3, ["Hello", "world", "again"]),
      sentence("apple is red", 4, 5),
      sentence("海水每天涨落两次，是月亮拉着它走。", 6, 9),
      sentence("🌊🌊🌊🌊🌊，沙滩", 9, 10),
    ],
  })
  const find = (phrase: string, index = hello) =>
    findText(index, phrase).map(({ seconds, field, snippet, score }) => [seconds, field, snippet, score])
  // Full-width letters and punctuation fold away. The match covers 10 of 15 letters: 0.9 + 0.1 *
  // 10/15 = 0.967.
  assert.deepEqual(find("ＨＥＬＬＯ, World"), [[1, "narration.words", "Hello world, again!", 0.967]])
  assert.deepEqual(find("world again"), [[1.1, "narration.words", "Hello world, again!", 0.967]])
  // The order differs, so the parts are matched one by one, for 0.85. Without words the time is
  // interpolated: "red" starts at letter 7 of 10, thus 4 + 0.7.
  assert.deepEqual(find("red apple"), [[4.7, "narration", "…pple is red", 0.85]])
  assert.deepEqual(find("月亮拉着"), [[7.8, "narration", "…每天涨落两次，是月亮拉着它走。", 0.927]])
  // Emoji do not count as letters, so the match is complete and starts at second 9. The snippet's
  // cut falls inside an emoji, whose stray half is dropped.
  assert.deepEqual(find("沙滩"), [[9, "narration", "…🌊🌊🌊，沙滩", 1]])
  assert.deepEqual(find("，。 !"), [])

  // The two lie 30 ms apart: one moment within a scene, but two when they belong to different
  // scenes.
  const twice = [sentence("潮水涨了", 1, 2), sentence("潮水涨了", 1.03, 2)]
  assert.equal(findText(spokenFilm({ sentences: twice }), "潮水").length, 1)
  assert.equal(findText(spokenFilm({ sentences: [twice[0]] }, { sentences: [twice[1]] }), "潮水").length, 2)
})

test("texts on screen are found where they are settled or spoken", () => {
  const props = {
    heading: "Q3 revenue",
    points: ["涨潮", { colour: "#0C1420", file: "brand/logo.png" }],
    asset: `${"a".repeat(24)}-${"b".repeat(12)}`,
  }
  // Texts would settle when the last sentence ends, at 9, but must be seen before the transition
  // at 8: one frame earlier gives 7.967.
  const window = { start: 8 } as TimelineScene["transitionOut"]
  const index = spokenFilm(
    { title: "xxcdeyy", props, sentences: [sentence("先看涨潮。", 2, 4), sentence("再看退潮。", 5, 9)] },
    { title: "结尾" },
  )
  index.scenes[0].transitionOut = window
  const find = (phrase: string) =>
    findText(index, phrase).map(({ seconds, sentenceId, field, score }) => [seconds, sentenceId, field, score])
  assert.deepEqual(find("q3revenue"), [[7.967, undefined, "props.heading", 0.95]])
  // The scores tie, so the earlier moment comes first. The text on screen is placed one frame
  // before the end of the sentence that speaks it.
  assert.deepEqual(find("涨潮"), [
    [3, "先看涨潮。@2", "narration", 0.95],
    [3.967, undefined, "props.points[0]", 0.95],
  ])
  // Without sentences a text counts as settled at 60% of its scene: 10 + 6.
  assert.deepEqual(find("结尾"), [[16, undefined, "title", 0.95]])
  // Colours, paths and asset ids are not text on screen. "abcdef" shares "cde" with the title, but
  // 0.8 * 3/6 * 0.95 = 0.38 stays below the lowest score of 0.4.
  for (const phrase of ["0C1420", "logo.png", "aaaaaa", "abcdef"]) assert.deepEqual(find(phrase), [], phrase)
})
