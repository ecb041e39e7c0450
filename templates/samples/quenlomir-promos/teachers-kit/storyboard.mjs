// Cuts the film on the beats of its music, and writes the storyboard of one language.
import { writeFileSync } from "node:fs"

const FPS = 30
const BEAT = (60 * FPS) / 76

const frameOf = beat => Math.round(beat * BEAT)

/** `voiceBeats` is the length of chapter 2, which depends on how long its narration takes. */
export function buildStoryboard(target, { title, subtitle, sourceTitle, chapters, voiceBeats, narration }) {
  const lengths = [28, voiceBeats, 24, 24, 8]
  const starts = lengths.map((_, i) => lengths.slice(0, i).reduce((sum, beats) => sum + beats, 0))
  const card = starts[1] + 5
  const plan = [
    { id: "s01-drop", chapter: 1, from: 0, to: starts[1] },
    { id: "s02a-card", chapter: 2, from: starts[1], to: card },
    { id: "s02b-voice", chapter: 2, from: card, to: starts[2], narration },
    { id: "s03-source", chapter: 3, from: starts[2], to: starts[3] },
    { id: "s04-live", chapter: 4, from: starts[3], to: starts[4] },
    { id: "s05-mark", chapter: 5, from: starts[4], to: starts[4] + 8 },
  ]
  const scenes = plan.map(({ id, chapter, from, to, narration = "" }) => {
    const [first, end] = [frameOf(from), frameOf(to)]
    const start = frameOf(starts[chapter - 1])
    const props = {
      chapter,
      offset: first - start,
      chapterFrames: frameOf(starts[chapter - 1] + lengths[chapter - 1]) - start,
    }
    console.log(`${id}  frames ${first}-${end}  ${(first / FPS).toFixed(2)}-${(end / FPS).toFixed(2)} s`)
    return {
      id,
      title: chapter === 5 ? chapters[4] : `0${chapter} ${chapters[chapter - 1]}`,
      narration,
      // Just short of the last frame's end, because seconds are rounded up to frames.
      duration: { mode: "fixed", seconds: Number(((end - first - 0.01) / FPS).toFixed(4)) },
      component: { id: "scene.code", params: { module: "tc-class", props } },
    }
  })
  if (process.argv.includes("--only")) return
  const storyboard = { contractVersion: 3, title, subtitle, sourceTitle, scenes }
  writeFileSync(target, `${JSON.stringify(storyboard, null, 2)}\n`)
}
