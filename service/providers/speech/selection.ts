// Which engine speaks a work, on this edition and this machine.
import { totalmem } from "node:os"
import { failure } from "../../../contracts/failure.ts"
import {
  editionHasEngine,
  engineOfVoice,
  isSpeechEngine,
  requestedEngine,
  type SpeechEngineId,
} from "../../../contracts/workbench/speech-engines.ts"
import { can } from "../../base/channel.ts"
import { isInstalledSync } from "../../models/store.ts"
import { mlxVoiceReady } from "../../models/voice-environment.ts"
import { createCustomCommandProvider } from "./custom-command.ts"
import { createMlxQwenProvider } from "./mlx-qwen.ts"
import { createOpenaiSpeechProvider } from "./openai-speech.ts"
import { isNeural, type VoiceCatalog } from "./sentence-voice.ts"
import { createSherpaKokoroProvider } from "./sherpa-kokoro.ts"
import { createSystemTtsProvider } from "./system.ts"
import type { SelectionWarning, SpeechMachine, SpeechSettings, TtsProvider, TtsSelection } from "./types.ts"

/**
 * Selection needs no more than the list of voices; the factories below need the whole catalogue.
 */
type Voices = Pick<VoiceCatalog, "voices"> | null

const QWEN_MEMORY_GB = 16

/**
 * Memory is counted in units of 2 ** 30 bytes, the measure that QWEN_MEMORY_GB is compared with:
 * 17,179,869,184 bytes are exactly 16 and pass.
 */
export const thisHardware = () => ({
  platform: process.platform as string,
  arch: process.arch as string,
  memoryGB: totalmem() / 2 ** 30,
})

/** The engine may be one that no stored setting can name there. */
export const speakingWith = (settings: SpeechSettings, engine: string, voice: string): SpeechSettings => ({
  ...settings,
  voice,
  tts: { ...settings.tts, engine } as SpeechSettings["tts"],
})

export function pickDefaultTtsEngine(machine: Partial<SpeechMachine> = {}): SpeechEngineId {
  // What the caller leaves out is filled in from this computer, and the installed engines are
  // looked up only when they are not given.
  const { platform, arch, memoryGB, installed = installedEngines() } = { ...thisHardware(), ...machine }
  const fitsQwen = platform === "darwin" && arch === "arm64" && memoryGB >= QWEN_MEMORY_GB
  // Qwen comes first but needs the edition, the hardware and the installation together. Kokoro
  // needs only its model, and the system voice is the last resort, returned without a check.
  if (editionHasEngine("mlx-qwen", can) && fitsQwen && installed["mlx-qwen"]) return "mlx-qwen"
  return installed["sherpa-kokoro"] ? "sherpa-kokoro" : "system"
}

/**
 * The edition is asked first, so the voice environment is not examined where Qwen cannot be used
 * anyway.
 */
const installedEngines = (): SpeechMachine["installed"] => ({
  "mlx-qwen": editionHasEngine("mlx-qwen", can) && mlxVoiceReady(),
  "sherpa-kokoro": isInstalledSync("kokoro"),
})

/**
 * An engine named in the settings wins if the edition has it; otherwise the machine's default
 * replaces it, with a warning. With no engine named, the voice decides, and then the machine.
 */
export function resolveTtsSelection(
  settings: SpeechSettings,
  catalog: Voices,
  machine?: Partial<SpeechMachine>,
): TtsSelection {
  const requested = requestedEngine(settings)
  if (!requested) return { engine: engineByVoice(settings.voice, catalog) ?? pickDefaultTtsEngine(machine), settings }
  // A name that is no known engine passes through unchanged; getTtsProvider is where it is
  // refused.
  if (!isSpeechEngine(requested) || editionHasEngine(requested, can)) return { engine: requested, settings }

  const engine = pickDefaultTtsEngine(machine)
  // The provider field is taken out so that the replaced engine is no longer named beside the new
  // one, which speakingWith stores as engine.
  const { provider: _, ...tts } = settings.tts ?? {}
  const message = `已改用${engine === "sherpa-kokoro" ? "Kokoro" : "系统语音试听"}。可在配音设置中选择其他音色。`
  const warning: SelectionWarning = { code: "TTS_ENGINE_UNAVAILABLE", from: requested, to: engine, message }
  // The chosen voice belonged to the engine that was replaced, so the choice goes back to "auto".
  return { engine, settings: speakingWith({ ...settings, tts }, engine, "auto"), warning }
}

/** A voice that the catalogue does not know is one of the system's, chosen earlier. */
function engineByVoice(voice: string | undefined, catalog: Voices): SpeechEngineId | undefined {
  // An id may stand in several entries; one system entry among them is enough to settle on the
  // system.
  const entries = catalog?.voices.filter(({ id }) => id === voice) ?? []
  if (entries.some(({ engine }) => engine === "system")) return "system"
  if (voice?.startsWith("kokoro_")) return "sherpa-kokoro"
  // With a catalogue that lists it for Qwen, "Vivian" gives undefined and leaves the engine to the
  // machine, as "auto" and an empty voice do. An unlisted "Samantha" gives "system".
  return voice && voice !== "auto" && !entries.length ? "system" : undefined
}

export const selectedEngine = (settings: SpeechSettings, catalog: Voices, machine?: Partial<SpeechMachine>) =>
  resolveTtsSelection(settings, catalog, machine).engine

type Build = (settings: SpeechSettings, catalog: VoiceCatalog | null) => TtsProvider

const factories: Record<SpeechEngineId, Build> = {
  "mlx-qwen"(settings, catalog) {
    // Narrowed to Qwen's own voices, so that the id of another engine's voice fails as unknown
    // instead of reaching the script.
    const voices = catalog?.voices.filter(voice => engineOfVoice(voice) === "mlx-qwen") ?? []
    return createMlxQwenProvider(settings, catalog && { ...catalog, voices })
  },
  system(settings, catalog) {
    const { voice = "" } = settings
    // A neural voice is dropped only when no engine was requested. Someone who asked for the
    // system engine by name keeps the voice as given, even if a neural one has the same id.
    const isForeign =
      !requestedEngine(settings) && (voice.startsWith("kokoro_") || catalog?.voices.some(isNeural(voice)))
    return createSystemTtsProvider({ ...settings, voice: isForeign ? "" : voice })
  },
  "sherpa-kokoro": settings => createSherpaKokoroProvider(settings),
  "openai-speech": settings => createOpenaiSpeechProvider(settings),
  "custom-command": settings => createCustomCommandProvider(settings),
}

export function getTtsProvider(
  given: SpeechSettings,
  catalog: VoiceCatalog | null,
  machine?: Partial<SpeechMachine>,
): TtsProvider {
  const { engine, settings, warning } = resolveTtsSelection(given, catalog, machine)
  if (!isSpeechEngine(engine)) throw failure("SPEECH_PROVIDER_UNKNOWN", { params: { engine: String(engine) } })
  if (!warning) return factories[engine](settings, catalog)
  // After a replacement the voice is emptied, since "auto" would reach the system engine as if it
  // were a voice's name. Kokoro takes its default for an empty voice.
  return { ...factories[engine]({ ...settings, voice: "" }, catalog), selectionWarning: warning }
}
