// Voices as the pickers of the pages show them.

import { run } from "../base/common.ts"
import { LINUX_SPEECH_PROGRAM, parseLinuxVoices } from "../providers/speech/linux-voice.ts"
import type { VoiceCatalogEntry } from "../providers/speech/sentence-voice.ts"

/**
 * One shape for catalog voices and system voices alike, so that a picker need not tell them apart.
 */
export interface VoiceRecord {
  /** What a work stores as its `voice`. */
  name: string
  label: string
  description?: string
  preview?: string
  engine: string
  locale: string
  languageTag: string
  /**
   * The name of the language for display, or the tag itself if there is no name.
   */
  language: string
}

export const toLanguageTag = (locale: string) => locale.replaceAll("_", "-")

/**
 * Turns "zh_CN" into the tag "zh-CN" and names its language in the display locale, while `locale`
 * keeps its given spelling.
 */
export function describeLocale(locale: string, displayLocale = "zh-CN") {
  const languageTag = toLanguageTag(locale)
  return { locale, languageTag, language: languageName(languageTag, displayLocale) ?? languageTag }
}

function languageName(tag: string, displayLocale: string): string | undefined {
  try {
    // Throws for a malformed tag, which must not cost the whole list.
    return new Intl.DisplayNames([displayLocale], { type: "language" }).of(tag)
  } catch {
    return undefined // not every system's names are language tags
  }
}

export function decorateCatalogVoice(voice: VoiceCatalogEntry, engine: string): VoiceRecord {
  // A catalog entry without a locale counts as Chinese.
  const { id, name, description, preview, locale = "zh_CN" } = voice
  return { name: id, label: name, description, preview, engine, ...describeLocale(locale) }
}

/** A line reads "Ting-Ting   zh_CN    # 你好"; names may hold blanks and brackets. */
export function parseSystemVoices(listing: string): VoiceRecord[] {
  return listing.split("\n").flatMap(line => {
    // The name is matched as briefly as possible and grows until a locale and "#" follow, so
    // blanks stay in it. Other lines give nothing.
    const [, name, locale] = /^(.+?)\s+([a-z]{2,3}(?:[_-][a-z0-9]{2,8})+)\s+#/i.exec(line) ?? []
    return name ? systemVoice({ name, locale }) : []
  })
}

export async function listSystemVoices({ platform = process.platform, execute = run } = {}): Promise<VoiceRecord[]> {
  // A program that is missing or fails counts as one that lists no voices.
  const listing = async (program: string, args: string[]) =>
    (await execute(program, args).catch(() => ({ stdout: "" }))).stdout
  if (platform === "darwin") return parseSystemVoices(await listing("say", ["-v", "?"]))
  return platform === "linux"
    ? parseLinuxVoices(await listing(LINUX_SPEECH_PROGRAM, ["--voices"])).map(systemVoice)
    : []
}

/**
 * Without a label of its own, the voice is labelled by its name.
 */
function systemVoice({ name, label = name, locale }: { name: string; label?: string; locale: string }): VoiceRecord {
  return { name, label: `${label}（系统）`, engine: "system", ...describeLocale(locale) }
}
