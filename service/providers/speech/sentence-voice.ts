// Every sentence is spoken on its own, by an engine and a voice that fit its language.
import { readFileSync } from "node:fs"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { engineOfVoice, speechEngines } from "../../../contracts/workbench/speech-engines.ts"
import { configFile } from "../../base/disk/paths.ts"

export type VoiceCatalogEntry = {
  id: string
  name: string
  description?: string
  preview?: string
  /** Such as zh_CN, which also holds when it is missing. */
  locale?: string
  /** mlx-qwen when missing. */
  engine?: string
  /** Whose automatic choice the voice is; zh when missing. */
  language?: PrimaryLanguage
}

/** The first entry that fits a language is its automatic choice, so the order counts. */
export type VoiceCatalog = { engine: string; model: string; voices: VoiceCatalogEntry[] }

type PrimaryLanguage = "zh" | "en"
export type SentenceLanguage = { language: PrimaryLanguage | "mixed"; primaryLanguage: PrimaryLanguage }

export type VoiceRoute = {
  /** Not always the engine that was asked for. */
  engine: string
  /** An empty text leaves the choice to the engine. */
  voice: string
  voiceSelectionReason?: "LEGACY_VOICE_NORMALIZED"
  reason?: string
}

type VoiceRequest = {
  language: SentenceLanguage["language"]
  primaryLanguage?: PrimaryLanguage
  engine: string
  settings: Partial<Pick<VideoSettings, "voice" | "tts">>
  voices?: readonly VoiceCatalogEntry[]
}

export const voiceCatalog: VoiceCatalog = JSON.parse(readFileSync(configFile("voices.json"), "utf8"))

export const SYSTEM_VOICES = speechEngines.system.defaultVoice!

/** Chinese or English, whichever has more letters; other Latin languages count as English. */
export function detectSentenceLanguage(text: string): SentenceLanguage {
  const han = text.match(/\p{Script=Han}/gu)?.length ?? 0
  const latin = text.match(/\p{Script=Latin}/gu)?.length ?? 0
  const primaryLanguage = latin > han ? "en" : "zh"
  return { language: han && latin ? "mixed" : primaryLanguage, primaryLanguage }
}

/** A voice that the user chose always speaks, whatever the sentence's language. */
export function pickVoiceForSentence({
  language,
  primaryLanguage = language === "en" ? "en" : "zh",
  engine,
  settings,
  voices = voiceCatalog.voices,
}: VoiceRequest): VoiceRoute {
  const { voice, tts } = settings
  const isService = engine === "openai-speech"
  const chosen = (isService ? tts?.openaiSpeech?.voice : voice) ?? ""
  const isAutomatic = !chosen || (chosen === "auto" && !isService)

  // Works from before the automatic choice may carry the voice of an engine that no longer speaks them.
  const isForeign =
    (engine === "system" && !tts?.engine && !tts?.provider && voices.some(isNeural(chosen))) ||
    (engine === "sherpa-kokoro" && !isAutomatic && !chosen.startsWith("kokoro_"))
  if (!isAutomatic && !isForeign) return { engine, voice: chosen }
  if (engine === "custom-command") return { engine, voice: "" }

  const fitting = voices.find(entry => engineOfVoice(entry) === engine && (entry.language || "zh") === primaryLanguage)
  if (fitting) {
    return { engine, voice: fitting.id, ...(isForeign && { voiceSelectionReason: "LEGACY_VOICE_NORMALIZED" }) }
  }
  return {
    engine: "system",
    voice: SYSTEM_VOICES[primaryLanguage],
    reason: `NO_LANGUAGE_VOICE：${engine} 没有 ${primaryLanguage} 默认音色`,
  }
}

export const isNeural = (id: string) => (entry: VoiceCatalogEntry) => entry.id === id && entry.engine !== "system"
