// What the first run can offer, and what it remembers.
import type { ChannelCapabilities } from "../../../contracts/channel.ts"
import { editionHasEngine, isSpeechEngine, type SpeechEngineId } from "../../../contracts/workbench/speech-engines.ts"
import { allowedWays } from "../../agents/connect-ai.ts"
import { currentLocale } from "../../text/i18n.ts"

/**
 * Describes the voices the first run can offer and the state its screen fills in. setupChoices
 * narrows the fixed voice list to what the given capabilities allow and adds the allowed ways to
 * connect. createSetupState makes the starting state, and transition turns it into a completed
 * copy once its conditions hold.
 */
interface VoiceOption {
  id: string
  title: string
  help: string
  location: string
  auth: string
  tier: string
}

export const voiceTiers = [
  { id: "subtitles", title: "tierSubtitles", help: "tierSubtitlesHelp" },
  { id: "natural", title: "tierNatural", help: "tierNaturalHelp" },
  { id: "own", title: "tierOwn", help: "tierOwnHelp" },
  { id: "easy", title: "tierEasy", help: "tierEasyHelp" },
]

const HERE = { location: "local", auth: "noKey" }
/**
 * The Record type demands an entry for each speech engine, so a new engine does not compile until
 * it is described here. `tier` has to match an id in voiceTiers, which the type, a plain string,
 * does not check.
 */
const offered: Record<"subtitles" | SpeechEngineId, Omit<VoiceOption, "id">> = {
  subtitles: { title: "subtitles", help: "subtitlesHelp", ...HERE, tier: "subtitles" },
  "mlx-qwen": { title: "mlx", help: "mlxHelp", ...HERE, tier: "natural" },
  "sherpa-kokoro": { title: "kokoro", help: "kokoroHelp", ...HERE, tier: "natural" },
  "openai-speech": { title: "speech", help: "speechHelp", location: "both", auth: "optionalKey", tier: "own" },
  "custom-command": { title: "command", help: "commandHelp", ...HERE, tier: "own" },
  system: { title: "system", help: "systemHelp", ...HERE, tier: "easy" },
}

export const voiceOptions: VoiceOption[] = Object.entries(offered).map(([id, option]) => ({ id, ...option }))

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
  // An id that is not a speech engine passes in any edition. A capability that is missing counts
  // as present; just an explicit false rules an engine out, so calling this without capabilities
  // treats each need as met.
  const allows = (engine: string) =>
    !isSpeechEngine(engine) || editionHasEngine(engine, need => capabilities[need] !== false)
  const voices = voiceOptions.filter(({ id }) => allows(id))
  return { ...allowedWays(capabilities), voices }
}

export function createSetupState(): SetupState {
  // Any locale that does not start with "zh" gives English: "zh-TW" becomes "zh", "fr" becomes
  // "en".
  const language = currentLocale().startsWith("zh") ? "zh" : "en"
  return { step: 0, mode: "", engine: "subtitles", boundaryAccepted: false, language, fields: {} }
}

export function transition(state: SetupState, action: string): SetupState {
  // Needs the finish action, the accepted boundary, a mode and an engine together. Otherwise the
  // same object comes back unchanged; a fresh state, with its mode "" and no consent, cannot
  // finish.
  const isComplete = action === "finish" && state.boundaryAccepted && state.mode && state.engine
  return isComplete ? { ...state, completed: true } : state
}
