/*
 * Runs settings through `settingsSchema` and compares what comes back, mostly as lists of issues
 * in text form. A case is a small change laid over one valid base, so an issue can be traced to
 * that change, and an empty list means that the settings were accepted. Where messages are
 * compared, their wording and order count too, so rewording one in the schema fails here.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { settingsJsonSchema, settingsSchema } from "./settings.ts"

/**
 * Valid as it stands, and without the keys that have a default, so that the first test can see
 * them filled in. Changes replace whole top-level keys: one that touches a single colour must
 * bring the rest of `theme` along.
 */
const settings = {
  width: 1920,
  height: 1080,
  fps: 30,
  targetSeconds: 90,
  voice: "zf_xiaoxiao",
  speechRate: 200,
  narration: true,
  presenter: false,
  musicVolume: 0.12,
  concurrency: 2,
  theme: { background: "#101418", accent: "#C9F65A", text: "#ffffff", muted: "#8A949C" },
}
/**
 * One picture serves all scenes below, because the limit counts scenes and not different pictures.
 */
const ASSET = { assetId: "0123456789abcdef01234567-0123456789ab" }

/**
 * Writes each issue as `path: message`. Positions in a list become part of the path, as in
 * `rangeThemes.0.theme`.
 */
function issuesOf(changes: object) {
  const { error } = settingsSchema.safeParse({ ...settings, ...changes })
  return (error?.issues ?? []).map(issue => `${issue.path.join(".")}: ${issue.message}`)
}

// `uiLanguage` isn't declared in the schema and must survive; the empty `telemetry` must get its
// inner default.
test("defaults are filled in and keys of other parts kept", () => {
  assert.deepEqual(settingsSchema.parse({ ...settings, uiLanguage: "ja", telemetry: {} }), {
    ...settings,
    uiLanguage: "ja",
    sampleLanguage: "system",
    telemetry: { enabled: false },
    showSourceBadge: false,
    review: "off",
  })
})

test("the picture has a size that its shape allows", () => {
  assert.deepEqual(issuesOf({ width: 1280, height: 720 }), [])
  assert.deepEqual(issuesOf({ width: 1280, height: 720, aspectPreset: "16:9" }), [
    "aspectPreset: 画面比例预设与尺寸不匹配",
  ])
  // Both numbers are allowed one by one; only the rule for the pair refuses 720 by 1280.
  assert.deepEqual(issuesOf({ width: 720, height: 1280 }), ["width: 请选择支持的画面尺寸"])
  assert.deepEqual(issuesOf({ width: 1080, height: 1920, aspectPreset: "9:16" }), [])
})

test("speech engines bring what they need", () => {
  const espeak = ["espeak-ng", "--stdin", "-v", "cmn", "-w", "{out}"]
  const custom = (command: string[], input = "stdin") => ({
    tts: { engine: "custom-command", customCommand: { command, input, timeoutMs: 60_000 } },
  })
  // Only the query in the address is wrong. The case that uses it names no engine, which shows
  // that a configuration is checked even when nothing selects it.
  const speech = { baseUrl: "https://speech.example.com/v1?key=1", model: "tts", voice: "nova", format: "mp3" }
  const needsProgram = "tts.customCommand.command: 命令需要可执行文件和 {out} 输出占位"
  const cases: [changes: object, issues: string[]][] = [
    [custom(espeak), []],
    [custom(espeak, "arg"), ["tts.customCommand.command: arg 输入需要 {text} 占位"]],
    [custom([...espeak, "{text}"], "arg"), []],
    [custom(["say-{voice}", "{out}"]), [needsProgram]],
    [custom([" ", "{out}"]), [needsProgram]],
    [custom(["espeak-ng"]), [needsProgram]],
    [{ tts: { engine: "custom-command" } }, ["tts.customCommand: custom-command 需要 customCommand 配置"]],
    [{ tts: { engine: "openai-speech" } }, ["tts.openaiSpeech: openai-speech 需要 openaiSpeech 配置"]],
    [
      { tts: { openaiSpeech: speech } },
      ["tts.openaiSpeech.baseUrl: 服务地址只支持不含凭证和查询参数的 http 或 https 网址"],
    ],
  ]
  for (const [changes, issues] of cases) assert.deepEqual(issuesOf(changes), issues)
  // An empty command also breaks the schema's own minimum length, whose message comes from Zod, so
  // only the last issue is compared.
  assert.equal(issuesOf(custom([])).at(-1), needsProgram)
})

test("a service address carries no secrets", () => {
  const accepted = (baseUrl: string) => issuesOf({ llm: { baseUrl } }).length === 0
  assert.equal(accepted("http://127.0.0.1:8080/v1/chat/completions"), true)
  const refused = ["https://me:pw@example.com", "https://example.com/#k", "file:///etc/passwd", "example.com", ""]
  // Filtering instead of a plain count makes a failure show which address got through.
  assert.deepEqual(refused.filter(accepted), [])
})

test("range themes and scene pictures", () => {
  const range = {
    id: "rt-a1",
    start: { sceneId: "s1", at: 0 },
    end: { sceneId: "s1", sentenceId: "s-0011223344556677-1", at: 0.5 },
    theme: { accent: "#FF8800" },
  }
  assert.deepEqual(issuesOf({ rangeThemes: [range, { ...range, id: "rt-a2" }] }), [])
  // Three equal ids still give a single issue, since the rule looks at the list as a whole.
  assert.deepEqual(issuesOf({ rangeThemes: [range, range, range] }), ["rangeThemes: 区间配色编号重复"])
  assert.deepEqual(issuesOf({ rangeThemes: [{ ...range, theme: {} }] }), ["rangeThemes.0.theme: 至少给一个色值"])

  const pictures = (count: number) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`s${index}`, ASSET]))
  // The limit itself is allowed: 120 pass and 121 fail.
  assert.deepEqual(issuesOf({ sceneAssets: pictures(120) }), [])
  assert.deepEqual(issuesOf({ sceneAssets: pictures(121) }), ["sceneAssets: at most 120 scene assets are allowed"])
  assert.equal(settingsJsonSchema.properties.sceneAssets.maxProperties, 120)
})

test("reserved names are refused as keys, also the one that a JSON reader makes an own key", () => {
  // The object has to come from `JSON.parse`: written as a literal, `"__proto__": 1` would not
  // create a key at all.
  for (const key of ["__proto__", "constructor", "a b"]) {
    assert.equal(issuesOf({ sceneHolds: JSON.parse(`{"${key}": 1}`) }).length, 1, key)
  }
  // Both ends of a range belong to it: 8 is the longest hold and 0 the shortest pause.
  assert.deepEqual(issuesOf({ sceneHolds: { s1: 8 }, sentencePauses: { "s-00-1": 0 } }), [])
})

test("texts with a form, and the keys that may be null", () => {
  const logo = "data:image/png;base64,iVBORw0KGgo="
  const good = [
    { musicFile: "" },
    { musicFile: "library:none" },
    { maxDurationSeconds: null, templateId: null },
    { templateId: "data-brief" },
    { brandOutroCustom: { name: " 晨光面包 ", logo } },
  ]
  for (const changes of good) assert.deepEqual(issuesOf(changes), [])
  // Each change breaks one rule only, so the count of 1 also shows that nothing else objects.
  const bad = [
    { musicFile: "../song.mp3" },
    { musicFile: ".hidden" },
    { voice: null },
    { templateId: "Data" },
    { brandOutroCustom: { name: "晨光", logo: "data:image/svg+xml;base64,PHN2Zz4=" } },
    { theme: { ...settings.theme, accent: "#fff" } },
  ]
  for (const changes of bad) assert.equal(issuesOf(changes).length, 1, JSON.stringify(changes))
})
