// What the first run can offer, and what it remembers.
import type { BooleanCapabilityKey, ChannelCapabilities } from "../../../contracts/channel.ts"
import { allowedWays } from "../../agents/connect-ai.ts"
import { currentLocale } from "../../text/i18n.ts"

export const voiceTiers = [
  { id: "subtitles", title: "tierSubtitles", help: "tierSubtitlesHelp" },
  { id: "natural", title: "tierNatural", help: "tierNaturalHelp" },
  { id: "own", title: "tierOwn", help: "tierOwnHelp" },
  { id: "easy", title: "tierEasy", help: "tierEasyHelp" },
]

export const voiceOptions = [
  { id: "subtitles", title: "subtitles", help: "subtitlesHelp", location: "local", auth: "noKey", tier: "subtitles" },
  { id: "mlx-qwen", title: "mlx", help: "mlxHelp", location: "local", auth: "noKey", tier: "natural" },
  { id: "sherpa-kokoro", title: "kokoro", help: "kokoroHelp", location: "local", auth: "noKey", tier: "natural" },
  { id: "openai-speech", title: "speech", help: "speechHelp", location: "both", auth: "optionalKey", tier: "own" },
  { id: "custom-command", title: "command", help: "commandHelp", location: "local", auth: "noKey", tier: "own" },
  { id: "system", title: "system", help: "systemHelp", location: "local", auth: "noKey", tier: "easy" },
]

const VOICE_NEEDS: Record<string, BooleanCapabilityKey> = {
  "custom-command": "customCommandTts",
  "mlx-qwen": "optionalExecutables",
  system: "systemTts",
  "sherpa-kokoro": "modelDownloads",
}

export interface SetupState {
  step: number
  mode: string
  engine: string
  boundaryAccepted: boolean
  /** Of the content, not of the interface. */
  language: "zh" | "en"
  /** What was typed into the preset form, by field. */
  fields: Record<string, string | undefined>
  completed?: boolean
}

export function setupChoices(capabilities: Partial<ChannelCapabilities> = {}) {
  const voices = voiceOptions.filter(({ id }) => capabilities[VOICE_NEEDS[id]] !== false)
  return { ...allowedWays(capabilities), voices }
}

export function createSetupState(): SetupState {
  const language = currentLocale().startsWith("zh") ? "zh" : "en"
  return { step: 0, mode: "", engine: "subtitles", boundaryAccepted: false, language, fields: {} }
}

export function transition(state: SetupState, action: string): SetupState {
  const isComplete = action === "finish" && state.boundaryAccepted && state.mode && state.engine
  return isComplete ? { ...state, completed: true } : state
}
