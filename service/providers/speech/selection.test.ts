/*
 * Checks which engine is selected for given settings, catalogue and machine, and what is reported
 * or refused when an engine is not ready. The first test hands in the machine and its installed
 * engines, so it needs nothing on disk. The second installs the parts of the Qwen voice step by
 * step and asks again after each, so the order of its lines matters. The last one compares the
 * full list of providers and then the failures.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { commandTts, installModel, installVoiceEnvironment, speechFolder } from "./engines.fixture.ts"
import { assertTtsAvailable, inspectTtsProviders, selectedEngine, ttsFallbackAllowed } from "./index.ts"
import { voiceCatalog } from "./sentence-voice.ts"
import type { SpeechSettings } from "./types.ts"

speechFolder()
const mac = { platform: "darwin", arch: "arm64", memoryGB: 16 }

test("the engine follows the settings, then the voice, then the machine", () => {
  const both = { ...mac, installed: { "mlx-qwen": true, "sherpa-kokoro": true } }
  // Settings, machine and the engine expected. With 15.9 GB "auto" just misses the 16 that Qwen
  // needs and falls to Kokoro, while the last row shows that a named provider wins over both the
  // voice and an empty machine.
  const cases: [SpeechSettings, object, string][] = [
    [{ voice: "Vivian" }, both, "mlx-qwen"],
    [{ voice: "auto" }, { ...both, memoryGB: 15.9 }, "sherpa-kokoro"],
    [{ voice: "Vivian" }, { ...mac, installed: {} }, "system"],
    [{ voice: "Samantha" }, both, "system"],
    [{ voice: "kokoro_af_maple" }, { ...mac, installed: {} }, "sherpa-kokoro"],
    [{ voice: "Samantha", tts: { provider: "mlx-qwen" } }, { installed: {} }, "mlx-qwen"],
  ]
  for (const [settings, machine, engine] of cases) assert.equal(selectedEngine(settings, voiceCatalog, machine), engine)
  // Without a catalogue "Vivian" cannot be recognised as a Qwen voice, so it counts as one of the
  // system's although Qwen is installed.
  assert.equal(selectedEngine({ voice: "Vivian" }, null, both), "system")
})

test("the Qwen voice is there only with its environment and its model", async () => {
  const current = async () => (await inspectTtsProviders({ voice: "Vivian" }, voiceCatalog, mac)).current
  installVoiceEnvironment()
  // The environment alone is not enough; the model is still missing here.
  assert.equal(await current(), "system")
  installModel()
  assert.equal(await current(), "mlx-qwen")
})

test("an engine that is not ready is reported, and refused before it is asked", async () => {
  // Naming a keyEnv is what makes requiresKey true for this service in the list below.
  const openaiSpeech = { baseUrl: "http://[::1]:9", model: "m", voice: "v", format: "wav" as const, keyEnv: "UNSET" }
  const tts = { ...commandTts("true"), openaiSpeech }
  const { providers } = await inspectTtsProviders({ tts }, voiceCatalog, { platform: "win32" })
  assert.deepEqual(
    providers.map(({ name, available, location, requiresKey }) => [name, available, location, requiresKey].join()),
    [
      "mlx-qwen,false,本机,false",
      "system,false,本机,false",
      "openai-speech,false,本机,true",
      "custom-command,true,本机,false",
      "sherpa-kokoro,false,本机,false",
    ],
  )
  // The same command provider as above, now with a program that does not exist, so availability
  // must depend on the command itself.
  const customCommand = { ...tts.customCommand, command: ["/no/such/voice", "{out}"] }
  const refused: SpeechSettings[] = [
    { voice: "kokoro_af_maple" },
    { tts: { ...tts, customCommand } },
    { tts: { ...tts, engine: "openai-speech" } },
  ]
  for (const settings of refused) {
    await assert.rejects(assertTtsAvailable(settings, voiceCatalog), { code: "VOICE_ENGINE_UNAVAILABLE" })
  }
  // When ffmpeg itself cannot be started the question of a fallback is not answered but thrown
  // back as a missing component.
  const unstarted = Object.assign(new Error("spawn ffmpeg ENOENT"), { code: "ENOENT" })
  assert.throws(() => ttsFallbackAllowed(unstarted, {}, "mlx-qwen"), { code: "LOCAL_COMPONENT_UNAVAILABLE" })
})
