// What a choice of the first run needs of this edition and machine, and the settings that it comes to.
import type { ChannelCapabilities } from "../../contracts/channel.ts"
import type { Fields } from "../../contracts/values.ts"
import {
  editionHasEngine,
  engineSetting,
  isSpeechEngine,
  type SpeechEngineId,
  speechEngines,
} from "../../contracts/workbench/speech-engines.ts"

export type SystemVoice = { name: string; locale: string }
export type Engine = { name: string; available: boolean; location?: string; requiresKey?: boolean }

export type Choice = Fields & { mode: string; engine: string; language: string }

/** What is there to choose from. */
interface Offer {
  capabilities: ChannelCapabilities
  agents: Fields[]
  engines: Engine[]
  settings: { voice?: unknown; tts?: Fields; llm?: Fields }
  /**
   * statusReport in first-run.ts fills this, with null when the host offers no address and token.
   */
  mcpHost: object | null
}

/**
 * Each source is asked only when the chosen engine needs it, and may answer at once or with a
 * promise.
 */
export interface Voices {
  systemVoices(): Promise<SystemVoice[]> | SystemVoice[]
  localVoice(): Promise<string> | string
}

const MODES = ["codex-cli", "claude-cli", "gemini-cli", "mcp", "openai-compatible"]
/** The choice of a film without narration. */
const SUBTITLES = "subtitles"

export const isLanguage = (language: unknown) => language === "zh" || language === "en"
export const isAgentTool = (name: string) => name.endsWith("-cli")

const isEngine = (engine: string) => engine === SUBTITLES || isSpeechEngine(engine)

/**
 * Narrows loose request fields to a Choice. Consent must be the boolean true, so the text "true"
 * is refused.
 */
export function isWholeChoice(request: Fields): request is Choice {
  const { mode, engine, boundaryAccepted, language } = request as Choice
  return MODES.includes(mode) && isEngine(engine) && boundaryAccepted === true && isLanguage(language)
}

/**
 * Speech engines depend on the capabilities they need; subtitles pass in every edition, and an
 * unknown name in none.
 */
export function engineAllowed(engine: string, capabilities: ChannelCapabilities): boolean {
  return isSpeechEngine(engine) ? editionHasEngine(engine, need => capabilities[need]) : engine === SUBTITLES
}

/**
 * Asks about the edition alone, and hasAgent about the machine. codex-cli needs agentCli, while
 * openai-compatible needs both API key capabilities.
 */
function modeAllowed(mode: string, { agentCli, mcp, apiKeyLlm, apiKeyLlmUi }: ChannelCapabilities): boolean {
  if (mode === "mcp") return mcp === "bundled-stdio" || mcp === "local-bridge"
  return isAgentTool(mode) ? agentCli : apiKeyLlm && apiKeyLlmUi
}

function hasAgent(mode: string, { capabilities, agents, mcpHost }: Offer): boolean {
  // Only the local bridge needs a running host; the bundled variant passes without one.
  if (mode === "mcp") return capabilities.mcp !== "local-bridge" || mcpHost !== null
  return (
    !isAgentTool(mode) || agents.some(agent => agent.name === mode && agent.installed && agent.status !== "planned")
  )
}

/**
 * The voice to store, found by engine: a system voice, the present setting, or the voice of a
 * local model.
 */
async function voiceOf({ engine, language }: Choice, { engines, settings }: Offer, voices: Voices): Promise<unknown> {
  if (engine === "system") {
    const all = await voices.systemVoices()
    // Compares by prefix, so "en" finds en_US as well as en-GB. When no locale fits, the first
    // voice is better than none, and only an empty list fails.
    const voice = all.find(({ locale }) => locale.startsWith(language)) ?? all[0]
    if (!voice) throw new Error("VOICE_UNAVAILABLE")
    return voice.name
  }
  // Subtitles, and engines whose speaker is not "model", leave the voice setting as it was.
  if (!isSpeechEngine(engine) || speechEngines[engine].speaker !== "model") return settings.voice
  if (!engines.some(({ name, available }) => name === engine && available)) throw new Error("VOICE_UNAVAILABLE")
  // localVoice is asked only for an engine that brings no default of its own.
  return speechEngines[engine].defaultVoice?.zh ?? voices.localVoice()
}

function speechSettings(engine: SpeechEngineId, request: Choice, current: Fields = {}): Fields {
  // Takes the old engine and provider out, so that neither survives beside what engineSetting
  // writes for the new choice. The other speech settings are kept.
  const { engine: _engine, provider: _provider, ...kept } = current
  // Names the request field with this engine's own options; that block replaces the stored one,
  // while engines without such a name add nothing.
  const { configuration } = speechEngines[engine]
  return {
    ...kept,
    fallback: true,
    ...engineSetting(engine),
    ...(configuration && { [configuration]: request[configuration] }),
  }
}

function draftingSettings(request: Choice, current: Fields | undefined): Fields | undefined {
  const { mode: provider, preset } = request
  // No drafting settings for mcp, so the result has no llm field at all.
  if (provider === "mcp") return undefined
  // Choosing the same tool again keeps its stored settings; a different tool starts with nothing
  // but its name.
  if (isAgentTool(provider)) return current?.provider === provider ? current : { provider }
  // Empty fields are left out: a model "m" with baseUrl "" becomes provider, preset "openai" and
  // model "m".
  const given = ["baseUrl", "model", "structuredOutput"].filter(name => request[name])
  return { provider, preset: preset || "openai", ...Object.fromEntries(given.map(name => [name, request[name]])) }
}

/** Fails with the code of what stands against the choice. */
export async function settingsOfChoice(request: Choice, offer: Offer, voices: Voices): Promise<Fields> {
  const { mode, engine, uiLanguage } = request
  const { capabilities, settings } = offer
  // Edition limits are checked before the machine, so a tool that this edition cannot use gives
  // INVALID_CHOICE even when it isn't installed.
  if (!engineAllowed(engine, capabilities) || !modeAllowed(mode, capabilities)) throw new Error("INVALID_CHOICE")
  if (!hasAgent(mode, offer)) throw new Error("AGENT_UNAVAILABLE")
  const llm = draftingSettings(request, settings.llm)
  // Fields that don't apply are absent rather than undefined, so the patch names just what the
  // choice decides.
  return {
    narration: engine !== SUBTITLES,
    voice: await voiceOf(request, offer, voices),
    ...(isSpeechEngine(engine) && { tts: speechSettings(engine, request, settings.tts) }),
    ...(uiLanguage !== undefined && { uiLanguage }),
    ...(llm && { llm }),
  }
}
