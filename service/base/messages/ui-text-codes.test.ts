/*
 * Checks, against the real catalogues, that texts the service wrote lead back to the keys pages
 * translate by. Stages are tried from fixed texts and in a round trip through `stageText`, error
 * messages by exact match. The two languages' error catalogues are also held against each other.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import english from "../../../web/locales/en/errors.json"
import chinese from "../../../web/locales/zh-CN/errors.json"
import { sourceStatusText } from "./source-status.ts"
import {
  errorCodeForMessage,
  rendererCrashFailure,
  stageKeyForText,
  stageParamsForText,
  stageText,
} from "./ui-text-codes.ts"

test("stage texts lead to the key that pages translate", () => {
  // Null marks near misses: "很多" is no number, and "constructor" finds nothing because a Map has
  // no inherited names.
  const cases: [text: unknown, key: string | null][] = [
    ["等待生成", "queued"],
    ["画面已编译，可以即时播放", "compiled"],
    ["HTML 动画可以即时播放", "compiled"],
    ["与制作进程的连接已中断，内容已保留", "disconnected"],
    ["视频已生成，请查看质量与限制", "generated"],
    ["已取消排队", "cancelled"],
    ["让 agent 修一轮（2/2）", "descriptionRepair"],
    ["让 agent 修一轮（3/2）", null],
    ["可以播放，自检 92 分", "selfChecked"],
    ["可以播放，自检 很多 分", null],
    ["constructor", null],
    [7, null],
  ]
  for (const [text, key] of cases) assert.equal(stageKeyForText(text), key, String(text))
  // `deepEqual` is strict here, so captured digits must arrive as numbers, not as "1" and "2".
  assert.deepEqual(stageParamsForText("可以先播放，正在自检 1/2"), { round: 1, rounds: 2 })
  assert.equal(stageParamsForText("等待生成"), null)
})

test("every stage that a producer can write leads back to its key", () => {
  const keys = Object.keys(chinese).flatMap(key => (key.startsWith("stage_") ? [key.slice("stage_".length)] : []))
  // 8.5 exercises the optional decimals of the number pattern.
  const params = { score: 8.5, round: 1, rounds: 3 }
  // Two stages sharing one text would fail here, since the later key replaces the earlier.
  for (const key of [...keys, "compiled", "disconnected"]) assert.equal(stageKeyForText(stageText(key, params)), key)
})

test("English says everything that Chinese says, with the same values in it", () => {
  // Placeholders are sorted because word order differs between languages; the keys themselves must
  // stand in the same order in both files.
  const values = (texts: Record<string, string>) =>
    Object.entries(texts).map(([key, text]) => [key, ...(text.match(/\{\w+\}/g) ?? []).sort()])
  assert.deepEqual(values(english), values(chinese))
})

test("messages are known by their exact text", () => {
  assert.equal(errorCodeForMessage("作品不存在"), "JOB_NOT_FOUND")
  assert.equal(errorCodeForMessage("作品不存在。"), undefined)
  assert.equal(errorCodeForMessage(undefined), undefined)
})

test("a crash of the renderer is told from other failures", () => {
  assert.equal(rendererCrashFailure("Protocol error: page crashed!")?.code, "RENDERER_CRASHED")
  assert.equal(rendererCrashFailure("Render host disconnected")?.code, "RENDERER_CRASHED")
  assert.equal(rendererCrashFailure("the render process exited with 1"), null)
  assert.equal(rendererCrashFailure({ message: "Page crashed" }), null)
})

test("status texts are looked up by their whole key and keep placeholders without a value", () => {
  assert.equal(sourceStatusText("compiledPlayable"), "compiledPlayable")
  assert.equal(sourceStatusText("status.toString"), "status.toString")
  assert.match(sourceStatusText("status.voiceUnavailable"), /^\{name\}/)
  // As a plain replacement string, "$&" would insert the matched placeholder; it must come out
  // literally.
  assert.match(sourceStatusText("status.voiceUnavailable", { name: "$&" }), /^\$&在/)
})
