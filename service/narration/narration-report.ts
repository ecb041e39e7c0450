/*
 * Condenses the spoken sentences of a production into a report of engines, voices, cache use and
 * timing, and turns such a report into a warning for the storyboard. The two meet in the
 * isFallback flag, which narrationReport copies to a sentence only when it is set and
 * fallbackWarnings filters by.
 */
import type { StoryboardDiagnostic } from "../../contracts/board/storyboard-validation.ts"
import type { Fields } from "../../contracts/values.ts"
import type { NarrationReport } from "../../contracts/work/job-reports.ts"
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
  // Sentences that share a new file count as one miss, and the repeats as hits. Three sentences of
  // which two share a new file give 1 miss and 2 hits.
  const misses = new Set(sentences.filter(({ isNew }) => isNew).map(({ file }) => file)).size
  const { status = "off", reason } = alignment ?? {}
  // The note on the seed's source is given only if a seed engine has spoken and at least one
  // sentence did not count as a miss.
  const isRecorded = enginesUsed.some(engine => SEED_ENGINES.includes(engine)) && misses < sentences.length
  // A single voice is reported as it is. With several, the one from the settings stands if it was
  // among them, else "auto". Without sentences the setting is repeated.
  return {
    enginesUsed,
    voice: voices.length > 1 && !voices.includes(voice) ? "auto" : voices.length === 1 ? voices[0] : voice,
    fallback: sentences.some(({ isFallback }) => isFallback),
    cache: { hits: sentences.length - misses, misses },
    sentences: sentences.map(({ sceneId, text, engine, voice, language, samples, isFallback }) => {
      const durationSeconds = samples / SAMPLE_RATE
      return { sceneId, text, engine, voice, language, durationSeconds, ...(isFallback && { isFallback }) }
    }),
    wordTiming: { status, ...(reason && { reason }) },
    ...(isRecorded && typeof seed?.sourceNote === "string" && { sourceNote: seed.sourceNote }),
    ...(warning && { warning }),
  }
}

export const VOICE_REPLACED = "VOICE_REPLACED"
/** A service that is down fails every sentence. */
const NAMED_SENTENCES = 5

/** Nobody expects another voice in the middle of a film. */
export function fallbackWarnings(report: NarrationReport | null): StoryboardDiagnostic[] {
  // A missing report counts as one without sentences and gives no warning.
  const replaced = (report?.sentences ?? []).filter(({ isFallback }) => isFallback)
  if (!replaced.length) return []
  const named = replaced.slice(0, NAMED_SENTENCES).map(({ sceneId, text }) => `${sceneId} “${text}”`)
  // With seven replaced sentences five are named and "(+2)" follows.
  const more = replaced.length - named.length
  const sentences = named.join(", ") + (more ? ` (+${more})` : "")
  // There is one diagnostic for the whole film, placed at the first scene concerned.
  return [
    {
      sceneId: replaced[0].sceneId,
      path: "narration",
      code: VOICE_REPLACED,
      message: `所选配音没有念成这些句子，改由系统语音朗读：${sentences}`,
      hint: "再次编译会重试这些句子",
      params: { sentences },
    },
  ]
}
