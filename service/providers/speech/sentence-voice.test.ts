/*
 * Checks how a sentence's language is read from its letters and how that language, the engine and
 * the settings lead to a voice. The first two tests are tables whose rows are independent of each
 * other, and the second brings its own small catalogue. The last test uses the catalogue that
 * ships with the program, so it also guards the order of the entries there.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { detectSentenceLanguage, pickVoiceForSentence } from "./sentence-voice.ts"

test("a sentence's language follows its letters alone", () => {
  // Text, language and primary language. "打开浏览 Editor" has 4 Han letters against 6 Latin ones, so
  // it is mixed and leans to English; "视频 MP 4" is a tie of 2 to 2, which goes to Chinese. Kana
  // count as neither, so "こんにちは ok" is English by its two Latin letters.
  const cases = [
    ["今天 12345", "zh", "zh"],
    ["OK", "en", "en"],
    ["打开浏览 Editor", "mixed", "en"],
    ["视频 MP 4", "mixed", "zh"],
    ["……！42", "zh", "zh"],
    ["Où est la gare ?", "en", "en"],
    ["𠮷", "zh", "zh"],
    ["こんにちは ok", "en", "en"],
  ]
  for (const [text, language, primaryLanguage] of cases) {
    assert.deepEqual(detectSentenceLanguage(text), { language, primaryLanguage }, text)
  }
})

test("each engine gets a voice that it can speak the sentence with", () => {
  // Two entries rely on defaults: "Vivian" without an engine belongs to mlx-qwen, and a voice
  // without a language is the Chinese choice. No system or Qwen voice here is marked English,
  // which the rows with a missing voice depend on.
  const voices = [
    { id: "Own", name: "Own", engine: "system" },
    { id: "Vivian", name: "Vivian" },
    { id: "kokoro_a", name: "A", engine: "sherpa-kokoro", language: "en" as const },
    { id: "kokoro_b", name: "B", engine: "sherpa-kokoro" },
  ]
  // Expected where the chosen voice belongs to another engine and is swapped for a fitting one.
  const replaced = { voiceSelectionReason: "LEGACY_VOICE_NORMALIZED" }
  // Expected where the engine has no voice for the language; the route then goes to the system
  // whatever engine was asked for.
  const missing = (engine: string, language: string) => ({
    reason: `NO_LANGUAGE_VOICE：${engine} 没有 ${language} 默认音色`,
  })
  // For a service "auto" is a voice name like any other and is sent as it stands, unlike the
  // general voice setting.
  const speech = { baseUrl: "https://speech.example", model: "m", voice: "auto", format: "wav" as const }
  // Engine, language, settings and the route expected. The two rows with "Vivian" on the system
  // engine differ only in tts.engine: left unset, the voice is replaced; set to "system", it is
  // kept.
  const cases: [string, "zh" | "en" | "mixed", { voice: string; tts?: object }, object][] = [
    ["mlx-qwen", "mixed", { voice: "auto" }, { engine: "mlx-qwen", voice: "Vivian" }],
    ["mlx-qwen", "en", { voice: "" }, { engine: "system", voice: "Samantha", ...missing("mlx-qwen", "en") }],
    ["mlx-qwen", "en", { voice: "Vivian" }, { engine: "mlx-qwen", voice: "Vivian" }],
    ["sherpa-kokoro", "en", { voice: "Vivian" }, { engine: "sherpa-kokoro", voice: "kokoro_a", ...replaced }],
    ["sherpa-kokoro", "zh", { voice: "auto" }, { engine: "sherpa-kokoro", voice: "kokoro_b" }],
    ["sherpa-kokoro", "zh", { voice: "kokoro_a" }, { engine: "sherpa-kokoro", voice: "kokoro_a" }],
    ["system", "zh", { voice: "Vivian" }, { engine: "system", voice: "Own", ...replaced }],
    ["system", "zh", { voice: "Vivian", tts: { engine: "system" } }, { engine: "system", voice: "Vivian" }],
    ["system", "en", { voice: "Own" }, { engine: "system", voice: "Own" }],
    ["system", "en", { voice: "auto" }, { engine: "system", voice: "Samantha", ...missing("system", "en") }],
    [
      "openai-speech",
      "en",
      { voice: "Own", tts: { openaiSpeech: speech } },
      { engine: "openai-speech", voice: "auto" },
    ],
    ["custom-command", "en", { voice: "auto" }, { engine: "custom-command", voice: "" }],
    ["custom-command", "en", { voice: "cmn" }, { engine: "custom-command", voice: "cmn" }],
  ]
  for (const [engine, language, settings, route] of cases) {
    assert.deepEqual(
      pickVoiceForSentence({ engine, language, settings, voices }),
      route,
      JSON.stringify([engine, settings]),
    )
  }
})

test("the installed voices speak Chinese and English with either local engine", () => {
  const settings = { voice: "auto" }
  const spoken = (engine: string) =>
    (["zh", "en"] as const).map(language => pickVoiceForSentence({ engine, language, settings }).voice)
  // No voices are passed, so the first fitting entry per engine and language comes from the
  // shipped catalogue; moving another one ahead of it changes this result.
  assert.deepEqual(spoken("mlx-qwen"), ["Vivian", "Ryan"])
  assert.deepEqual(spoken("sherpa-kokoro"), ["kokoro_zm_010", "kokoro_af_maple"])
})
