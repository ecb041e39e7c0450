import type { VideoSettings } from "../../contracts/settings.ts"

const LOCAL_ENGINES = ["mlx-qwen", "system", "sherpa-kokoro"]

/** The speech engine that these settings will use. */
export function inferredTtsEngine(
  { tts, voice }: Partial<VideoSettings>,
  voices: readonly { name?: string; engine?: string }[],
): string {
  if (tts?.engine) return tts.engine
  if (tts?.provider && LOCAL_ENGINES.includes(tts.provider)) return tts.provider
  return voices.find(({ name, engine }) => name === voice && engine !== "system")?.engine ?? "system"
}
