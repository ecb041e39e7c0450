import type { VideoSettings } from "../../../contracts/settings.ts"
import { can } from "../../base/channel.ts"
import { missingFeature } from "../../base/messages/missing-feature.ts"
import type { VoiceCatalog } from "./sentence-voice.ts"

export { detectSentenceLanguage, pickVoiceForSentence } from "./sentence-voice.ts"

export const inspectTtsProviders = missingFeature("配音引擎检测")

/** The engine that is to speak a work. No neural voice can be installed yet: works that ask for none get the system's. */
export function selectedEngine(
  { voice = "", tts }: Partial<Pick<VideoSettings, "voice" | "tts">>,
  catalog: Pick<VoiceCatalog, "voices"> | null,
): string {
  const requested = tts?.engine ?? tts?.provider
  if (requested) return isAllowed(requested) ? requested : "system"
  const isSystemVoice = catalog?.voices.some(({ id, engine }) => id === voice && engine === "system")
  return voice.startsWith("kokoro_") && !isSystemVoice ? "sherpa-kokoro" : "system"
}

function isAllowed(engine: string): boolean {
  if (engine === "mlx-qwen") return can("optionalExecutables")
  return engine !== "custom-command" || can("customCommandTts")
}
