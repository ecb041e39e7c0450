// The speech engines, a row for each. What else an engine needs (what builds it, what a page calls it) stands where it
// is used, as a `Record` over `SpeechEngineId`: the compiler then names every place that a new engine lacks.
import type { BooleanCapabilityKey } from "../channel.ts"

interface SpeechEngine {
  /** How the service names it. Pages and failures have texts of their own. */
  label: string
  /** Who speaks: a model that is installed for it, the operating system, or a service or program that the user names. */
  speaker: "model" | "system" | "service" | "command"
  /** What the user is shown when it can't speak. For a model it is what is to be installed. */
  capabilityId: string
  /** Without this an edition doesn't have the engine. */
  needs?: BooleanCapabilityKey
  /** The key of the `tts` settings that names it. */
  setting: "engine" | "provider"
  /** The key of the `tts` settings without which it can't speak. */
  configuration?: "openaiSpeech" | "customCommand"
  /** Speaks where nobody has chosen a voice. Qwen takes the first of the catalogue. */
  defaultVoice?: Readonly<Record<"zh" | "en", string>>
}

const table = {
  "mlx-qwen": {
    label: "Qwen 高品质",
    speaker: "model",
    capabilityId: "mlx-voice",
    needs: "optionalExecutables",
    setting: "engine",
  },
  system: {
    label: "系统语音",
    speaker: "system",
    capabilityId: "system-voice",
    needs: "systemTts",
    setting: "engine",
    defaultVoice: { zh: "Tingting", en: "Samantha" },
  },
  "openai-speech": {
    label: "兼容语音服务",
    speaker: "service",
    capabilityId: "speech-service",
    setting: "engine",
    configuration: "openaiSpeech",
  },
  "custom-command": {
    label: "自定义命令",
    speaker: "command",
    capabilityId: "custom-voice",
    needs: "customCommandTts",
    setting: "engine",
    configuration: "customCommand",
  },
  "sherpa-kokoro": {
    label: "Kokoro 离线语音包",
    speaker: "model",
    capabilityId: "kokoro-voice",
    needs: "modelDownloads",
    setting: "provider",
    defaultVoice: { zh: "kokoro_zm_010", en: "kokoro_zm_010" },
  },
} as const satisfies Record<string, SpeechEngine>

type Table = typeof table
export type SpeechEngineId = keyof Table
type With<Fact> = { [Id in SpeechEngineId]: Table[Id] extends Fact ? Id : never }[SpeechEngineId]
/** Those that `tts.engine` can name. */
type EngineSetting = With<{ setting: "engine" }>
/** Those that speak on this machine and ask for nothing but a voice. */
type LocalEngineId = With<{ speaker: "model" | "system" }>

export const speechEngines: Readonly<Record<SpeechEngineId, SpeechEngine>> = table
export const speechEngineIds = Object.keys(table) as SpeechEngineId[]
export const engineSettings = speechEngineIds.filter(id => table[id].setting === "engine") as EngineSetting[]
export const localEngineIds = speechEngineIds.filter(isLocalEngine)

/** With one of these a film whose narration was recorded can be voiced anew. The better one comes first. */
export const REVOICING_ENGINES = ["sherpa-kokoro", "system"] as const satisfies LocalEngineId[]

export function isSpeechEngine(id: unknown): id is SpeechEngineId {
  return typeof id === "string" && Object.hasOwn(table, id)
}

export function isLocalEngine(id: unknown): id is LocalEngineId {
  return isSpeechEngine(id) && ["model", "system"].includes(table[id].speaker)
}

/** Whether the edition has the engine, by what `can` says of its capabilities. */
export function editionHasEngine(id: SpeechEngineId, can: (capability: BooleanCapabilityKey) => boolean): boolean {
  const { needs } = speechEngines[id]
  return !needs || can(needs)
}

type NamingEngine = { tts?: { engine?: string; provider?: string } }

/** The engine that the settings name. Records of works and what agents send may name one that doesn't exist. */
export const requestedEngine = ({ tts }: NamingEngine): string | undefined => tts?.engine ?? tts?.provider

/** How the `tts` settings name an engine. */
export function engineSetting(id: SpeechEngineId) {
  const { setting } = speechEngines[id]
  return { [setting]: id } as { engine: EngineSetting } | { provider: LocalEngineId }
}

/** Voices from before there were several engines are Qwen's. */
export const engineOfVoice = ({ engine }: { engine?: string }): string => engine || "mlx-qwen"
