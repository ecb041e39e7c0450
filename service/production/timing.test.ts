/*
 * Checks the arithmetic between timed scenes and a finished film: outro length, time limit, silent
 * scenes, stills and subtitle stamps, plus the checks on a board's pictures. The timing cases run
 * on bare scene objects with only the fields the code reads, so no voice is made and nothing is
 * rendered. The last case alone touches the disk, in a temporary workspace that is removed
 * afterwards.
 */
import assert from "node:assert/strict"
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import {
  getBrandOutro,
  getCompilationReport,
  getSceneThumbnailFrames,
  getTimelinePlan,
  timeScenesWithPureVisual,
  toSrt,
  validateTimelineBudget,
} from "./timing.ts"
import { resolveBoardAssets } from "./works/board-assets.ts"

/**
 * Builds scenes s1, s2 and so on from lengths in frames. The cast hides the fields left out, so
 * code under test that starts reading another field finds undefined here.
 */
const scenes = (...lengths: number[]) =>
  lengths.map((durationInFrames, i) => ({ id: `s${i + 1}`, durationInFrames, captions: [] })) as unknown as TimedScene[]

// Part frames are dropped, not rounded: 24 × 4.9 is 117.6 and gives 117, and 25 × 4.9 is 122.5 and
// gives 122.
test("an outro that is drawn lasts 4.9 seconds in whole frames", () => {
  for (const [fps, frames] of [
    [24, 117],
    [25, 122],
    [30, 147],
    [60, 294],
  ]) {
    const outro = getBrandOutro({ fps, brandOutro: "made-with", brandOutroMadeWith: true })
    assert.deepEqual(outro, { variant: "made-with", version: outro?.version, durationInFrames: frames })
  }
  // Off wins even when the user's own outro is filled in.
  assert.equal(getBrandOutro({ fps: 30, brandOutro: "off", brandOutroCustom: { name: "我" } }), undefined)
  assert.throws(() => getBrandOutro({ fps: 30, brandOutro: "old" as "off" }), { message: "请选择支持的品牌片尾" })
})

test("a film over its limit says by how much it is too long", () => {
  const settings = { fps: 30, brandOutro: "made-with", brandOutroMadeWith: true } as const
  // 300 + 600 frames at 30 fps are 30 seconds; the outro adds 147 frames, so the total is 1047
  // frames or 34.9 seconds.
  const plan = getTimelinePlan(scenes(300, 600), settings)
  assert.deepEqual([plan.contentSeconds, plan.outroSeconds, plan.totalDurationInFrames], [30, 4.9, 1047])
  // Zero and undefined both mean no limit, and 36 leaves room. The plan comes back as the same
  // object, not a copy.
  for (const maxDurationSeconds of [0, undefined, 36]) {
    assert.equal(validateTimelineBudget(plan, { maxDurationSeconds }), plan)
  }
  const remedy = "请缩短旁白、提高语速或关闭品牌片尾后重新生成；声音缓存已保留。"
  // 34.9 is below 35 yet refused, because the margin of 0.15 lowers the usable limit to 34.85.
  assert.throws(() => validateTimelineBudget(plan, { maxDurationSeconds: 35 }), {
    message: `当前内容 30.0 秒，加品牌片尾 4.9 秒，共 34.9 秒，超过 35 秒上限。${remedy}`,
  })
  // Without an outro the other message is used; 30.0 seconds fail a limit of 30 for the same
  // margin.
  const silent = getTimelinePlan(scenes(900), { fps: 30, brandOutro: "off" })
  assert.equal(silent.brandOutro, undefined)
  assert.throws(() => validateTimelineBudget(silent, { maxDurationSeconds: 30 }), {
    message: `当前旁白与停留合计 30.0 秒，超过 30 秒上限。${remedy}`,
  })
})

test("scenes without words are not voiced", async () => {
  const scene = (id: string, narration: string, fixedSeconds?: number) => ({
    id,
    narration,
    ...(fixedSeconds && { durationMode: "fixed", fixedSeconds }),
  })
  // "quiet" has only a blank to say, while "fixed" has a fixed length but also words, so it still
  // goes to the voice.
  const board = { scenes: [scene("quiet", " ", 3), scene("told", "潮水涨了。"), scene("fixed", "月落。", 2)] } as any
  // Keeps the scene ids of each call to timeSpoken, which shows both what was voiced and that a
  // call was left out.
  const voiced: string[][] = []
  const timeSpoken = async (part: typeof board) => {
    voiced.push(part.scenes.map(({ id }: { id: string }) => id))
    return part.scenes.map((one: object) => ({ ...one, durationInFrames: 50 }))
  }
  const settings = { fps: 30, narration: true, sceneHolds: { quiet: 1.5 } }
  const [quiet, ...spoken] = await timeScenesWithPureVisual(board, settings, timeSpoken)
  // 3 fixed seconds and a hold of 1.5 make 4.5 seconds, which is 135 frames at 30 fps.
  const silence = { sentences: [], audioSrc: "", captions: [], durationInFrames: 135 }
  assert.deepEqual(quiet, { ...board.scenes[0], ...silence })
  assert.deepEqual(
    spoken.map(({ id }) => id),
    ["told", "fixed"],
  )
  // With narration off the whole board is passed on, "quiet" included. The next call has only the
  // silent scene and never reaches timeSpoken, hence two entries for three calls.
  await timeScenesWithPureVisual(board, { ...settings, narration: false }, timeSpoken)
  await timeScenesWithPureVisual({ scenes: board.scenes.slice(0, 1) }, settings, timeSpoken)
  assert.deepEqual(voiced, [
    ["told", "fixed"],
    ["quiet", "told", "fixed"],
  ])
})

test("stills, subtitles and the compile report", () => {
  // One hundred scenes, so that the last file number outgrows its two padded digits.
  const model = { fps: 30, scenes: scenes(1, 100, ...Array(98).fill(10)) } as VideoProject
  const stills = getSceneThumbnailFrames(model)
  assert.deepEqual(stills.slice(0, 2), [
    { scene: "s1", frame: 0, file: "scene-01.jpg" },
    { scene: "s2", frame: 56, file: "scene-02.jpg" },
  ])
  assert.equal(stills[99].file, "scene-100.jpg")

  assert.equal(toSrt(model), "")
  model.scenes[0].captions = [{ text: "潮水", startFrame: 12, endFrame: 75 }]
  // Captions count from the start of their scene, and s2 starts at frame 1, so one frame is taken
  // off to land on exact times. The end lies at 100 hours to show that hours do not wrap.
  model.scenes[1].captions = [{ text: "月亮", startFrame: 3_725.25 * 30 - 1, endFrame: 360_000 * 30 - 1 }]
  assert.equal(toSrt(model), "1\n00:00:00,400 --> 00:00:02,500\n潮水\n\n2\n01:02:05,250 --> 100:00:00,000\n月亮\n")

  // An empty list of notices is left out just like a missing one.
  assert.deepEqual(getCompilationReport({ ...model, transitionNotices: [] }), {})
  assert.deepEqual(getCompilationReport({ ...model, voiceMuted: true }), { voiceMuted: true })
})

test("a board's assets must belong to something, and every picture of a diagram must be chosen", async t => {
  process.env.PXN_WORKSPACE = await mkdtemp(join(tmpdir(), "board-assets-"))
  t.after(() => rm(process.env.PXN_WORKSPACE!, { recursive: true, force: true }))
  // The empty media of the second node asks for no picture, so only m1 has to be filled.
  const board = { scenes: [{ id: "a", diagram: { nodes: [{ media: "m1" }, { media: "" }] } }] } as any
  const resolve = (sceneAssets: object) => resolveBoardAssets(board, { sceneAssets } as any, "new-work")
  const selection = { assetId: "x" }
  // "b" is neither a scene nor a slot. "a" is a scene and passes that check, but then m1 is still
  // without a picture.
  await assert.rejects(resolve({ b: selection }), { message: "图片引用的场景或画面对象不存在：b" })
  await assert.rejects(resolve({ a: selection }), { message: "画面对象缺少已选择的素材：m1" })
  const plain = { scenes: [{ id: "a", diagram: null }] } as any
  assert.deepEqual(await resolveBoardAssets(plain, {}, "new-work"), { sceneMedia: {}, clipMedia: {} })
})
