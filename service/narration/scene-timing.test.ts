/*
 * Pins the frame counts of voiceless scenes and the start, end and limit of clip windows, working
 * from tables of inputs and expected results. The helpers fill in the fields that a case leaves
 * out, so each row shows only what decides its outcome.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { clipWindow, silentSceneFrames } from "./scene-timing.ts"

const scene = (fields: object): any => ({ id: "s", title: "", bullets: [], nodes: [], sentences: [], ...fields })

test("a scene without a voice lasts as long as its words take to read, or as it says itself", () => {
  const settings = { fps: 30, sceneHolds: { s: 0.5 } }
  const diagram = { nodes: [{ label: "𠮷".repeat(8) }] }
  // The second row has 2 + 15 + 2 + 8 = 27 characters, so 27 / 4.5 + 1.2 = 7.2 seconds, and with
  // the hold of 0.5 that is 231 frames at 30 fps. The label's character takes two UTF-16 units, so
  // counting by string length would fail here.
  const table: [object, number | undefined, number][] = [
    [{ title: "十个字十个字十个字十" }, undefined, 165],
    [{ title: "二十", bullets: ["七".repeat(15)], nodes: ["二十"], diagram }, undefined, 231],
    [{ durationMode: "fixed", fixedSeconds: 2 }, undefined, 75],
    [{ durationMode: "clip" }, 2, 60],
  ]
  for (const [fields, clipSeconds, frames] of table) {
    assert.equal(silentSceneFrames(scene(fields), settings, clipSeconds), frames)
  }
  assert.throws(() => silentSceneFrames(scene({ durationMode: "fixed" }), settings), {
    message: "场景 s 的固定时长无效",
  })
})

test("a clip shows a part of its video within limits", () => {
  const window = (clip: object, media: object = {}) => {
    const { startSeconds, endSeconds, maxSeconds, warning } = clipWindow(
      { assetId: "v", ...clip },
      { durationSeconds: 45, ...media },
    )
    return [startSeconds, endSeconds, maxSeconds, Boolean(warning)]
  }
  assert.deepEqual(window({}), [0, 30, 30, false])
  assert.deepEqual(window({ maxSeconds: 60 }), [0, 45, 60, true])
  assert.deepEqual(window({ startSeconds: 40 }), [40, 45, 30, false])
  assert.deepEqual(window({}, { sourceVideo: true, durationSeconds: 400 }), [0, 400, 400, false])
  // Two rows sit just past a tolerance: 45.06 exceeds 45 + 0.05, and 30.02 exceeds 30 + 0.01.
  const refused: [object, RegExp][] = [
    [{ assetId: "" }, /已导入的视频素材/],
    [{ maxSeconds: 45 }, /30 或明确的 60/],
    [{ endSeconds: 45.06, startSeconds: 30 }, /入出点无效/],
    [{ startSeconds: -1 }, /入出点无效/],
    [{ endSeconds: 30.02 }, /超过 30 秒上限/],
  ]
  for (const [clip, message] of refused) assert.throws(() => window(clip), message)
})
