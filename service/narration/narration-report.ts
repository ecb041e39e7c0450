import type { NarrationReport } from "../../contracts/job-reports.ts"
import type { Fields } from "../../contracts/values.ts"
import type { Alignment } from "./alignment.ts"
import { SAMPLE_RATE } from "./audio.ts"
import { SEED_ENGINES } from "./sentence-router.ts"
import type { Speech } from "./voice-sentences.ts"

type Voicing = {
  sentences?: (Speech & { sceneId: string })[]
  /** As the settings name it. */
  voice?: string
  alignment?: Pick<Alignment, "status" | "reason">
  seed?: Fields
  warning?: NarrationReport["warning"]
}

/** Who has really spoken, and what that took. */
export function narrationReport({ sentences = [], voice = "", alignment, seed, warning }: Voicing): NarrationReport {
  const enginesUsed = [...new Set(sentences.map(({ engine }) => engine))]
  const voices = [...new Set(sentences.map(({ voice }) => voice))]
  const misses = new Set(sentences.filter(({ isNew }) => isNew).map(({ file }) => file)).size
  const { status = "off", reason } = alignment ?? {}
  const isRecorded = enginesUsed.some(engine => SEED_ENGINES.includes(engine)) && misses < sentences.length
  return {
    enginesUsed,
    voice: voices.length > 1 && !voices.includes(voice) ? "auto" : voices.length === 1 ? voices[0] : voice,
    fallback: sentences.some(({ isFallback }) => isFallback),
    cache: { hits: sentences.length - misses, misses },
    sentences: sentences.map(({ sceneId, text, engine, voice, language, samples }) => {
      return { sceneId, text, engine, voice, language, durationSeconds: samples / SAMPLE_RATE }
    }),
    wordTiming: { status, ...(reason && { reason }) },
    ...(isRecorded && typeof seed?.sourceNote === "string" && { sourceNote: seed.sourceNote }),
    ...(warning && { warning }),
  }
}
