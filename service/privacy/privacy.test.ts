import assert from "node:assert/strict"
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { boundaryFromResolvedSettings, describeBoundary } from "./boundary.ts"
import { recordTelemetry } from "./telemetry.ts"

test("the summary names everybody who receives content, by no more than their host", () => {
  const service = (baseUrl: string) => ({
    fromStoryboard: true,
    tts: { engine: "openai-speech", openaiSpeech: { baseUrl } },
  })
  const cases = [
    [{ fromStoryboard: true, narration: false, tts: { engine: "?" } }, "全程本机，不发送任何内容"],
    [
      { llm: { provider: "openai-compatible", baseUrl: "https://me:key@a.cn:8443/v1" } },
      "本次会把提取正文发给 a.cn:8443；配音与渲染全程本机",
    ],
    [service("https://voice.example/v1"), "本次会把旁白句子发给 voice.example；渲染与素材在本机"],
    [service("http://localhost:8880"), "本次会把旁白句子发给 localhost:8880；配音与渲染全程本机"],
    [
      { fromStoryboard: true, tts: { engine: "custom-command" } },
      "编稿导入、渲染与素材在本机；配音交给本机自定义程序，其联网行为由程序决定",
    ],
  ] as const
  for (const [settings, summary] of cases) assert.equal(boundaryFromResolvedSettings(settings).summary, summary)
  assert.throws(() => boundaryFromResolvedSettings(service("file:///voice")), /有效的服务地址/)
  assert.deepEqual(describeBoundary({}).stages[0], {
    id: "authoring",
    label: "编稿（Codex 登录）",
    runsOn: "cloud",
    recipient: "OpenAI",
    dataSent: "extractedText",
    needsLogin: true,
  })
})

test("the counters count only when they are on, and hold four numbers", async t => {
  const data = mkdtempSync(join(tmpdir(), "sorvane-counters-"))
  t.after(() => rmSync(data, { recursive: true }))
  process.env.PXN_DATA = data
  const [on, file] = [{ telemetry: { enabled: true } }, join(data, "telemetry", "counts.json")]
  assert.deepEqual([await recordTelemetry({}, "task"), existsSync(join(data, "telemetry"))], [false, false])
  await recordTelemetry(on, "task")
  writeFileSync(file, '{"tasks":4,"failures":-1,"title":"潮汐"}')
  await Promise.all([recordTelemetry(on, "task"), recordTelemetry(on, "capability", 3)])
  assert.equal(readFileSync(file, "utf8"), '{"tasks":5,"successes":0,"failures":0,"capabilityUses":3}\n')
  assert.equal(statSync(file).mode & 0o777, 0o600)
  writeFileSync(file, "{")
  await assert.rejects(recordTelemetry(on, "success"), SyntaxError)
  assert.equal(readFileSync(file, "utf8"), "{")
})
