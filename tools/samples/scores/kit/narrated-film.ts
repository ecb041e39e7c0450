// Music for a narrated film whose scenes each have their chords, and a tune that answers where the voice rests.
// Its times are those of the compiled film, so it is recorded again whenever the narration changes.
import type { TimelineScene } from "../../../../contracts/film/timeline-index.ts"
import { sampleEntries } from "../../../../service/scenes/catalog/catalog.ts"
import { enterScratchWorkspace } from "../../command.ts"
import { compileFilm } from "../../compiled-film.ts"
import type { Part } from "./part.ts"
import type { Score } from "./score.ts"

export async function scenesOfFilm(no: string, language: string): Promise<TimelineScene[]> {
  enterScratchWorkspace()
  const entry = (await sampleEntries()).find(one => one.no === no)!
  const { index } = await compileFilm(entry, language, (_board, settings) => {
    settings.musicFile = ""
  })
  return index.scenes
}

/** A score's length and sections, with room for an outro. */
export const timesOf = (scenes: TimelineScene[]) => ({
  seconds: Math.ceil(scenes.at(-1)!.end) + 6,
  sections: Object.fromEntries(scenes.map(({ id, start }) => [id, start])),
})

export type ScenePlan = {
  /** Spread evenly over the scene. */
  chords: string
  /** About how many beats lie between two plucked notes; none are plucked without it. */
  pluck?: number
  /** What the tune plays after each sentence. */
  answers?: string[]
}

type Players = { bed: Part; bass: Part; plucked: Part; tune: Part }

export function accompany(
  score: Score,
  scenes: TimelineScene[],
  plans: Record<string, ScenePlan>,
  { bed, bass, plucked, tune }: Players,
): void {
  for (const { id, start, end, sentences } of scenes) {
    const { chords, pluck, answers = [] } = plans[id]
    const at = score.beatAt(start)
    const each = (score.beatAt(end) - at) / chords.split(" ").length
    bed.chords(at, chords, { each, from: "A3", velocity: 54, legato: 1 })
    bass.bass(at, chords, { each, from: "A1", velocity: 68 })
    if (pluck) {
      // Whole steps fill a chord.
      const step = each / Math.max(1, Math.round(each / pluck))
      plucked.arpeggio(at, chords, { pattern: "0 2 1 3 - 2 4 -", from: "D3", each, step, velocity: 62, legato: 2 })
    }
    for (const [i, phrase] of answers.entries()) {
      if (phrase) tune.play(score.beatAt(sentences[i].end) + 0.1, phrase, { velocity: 70 })
    }
  }
}
