// The release teaser: a chord for each sentence, which opens when the ring comes to rest.
import board from "../../../templates/samples/github-remotion/release-teaser/storyboard.json"
import { Score } from "./kit/score.ts"

const FPS = 30
/**
 * The storyboard gives f0 in frames, and the score counts in seconds.
 */
const cuts = board.scenes.map(({ component }) => component.params.props.f0 / FPS)
const score = new Score({
  title: "圆环 Full Circle",
  id: "gh-release-teaser",
  mood: "calm",
  energy: "rise",
  tempo: 120,
  // With room for an outro after the film's sixteen seconds.
  seconds: 23,
  sections: Object.fromEntries(board.scenes.map(({ id }, i) => [id, cuts[i]])),
})
/**
 * The six names are taken by position, so the storyboard has to keep its scenes in this order.
 * beatAt is handed over without its object and also receives map's index, so it must work without
 * `this` and tolerate the extra argument.
 */
const [IDEA, ROOM, DETAIL, TOGETHER, CHAPTER, REVEAL] = cuts.map(score.beatAt)
const END = score.beatAt(21)

const pad = score.part("warmPad", { level: -3, reverb: 0.7 })
const strings = score.part("slowStrings", { level: -8, reverb: 0.7 })
const piano = score.part("piano", { level: 0, reverb: 0.6, pan: -0.1 })
const bells = score.part("celesta", { level: -5, reverb: 0.8, pan: 0.25 })
const bass = score.part("contrabass", { level: -3, reverb: 0.3 })
const drum = score.drums("standard", { level: -8, reverb: 0.5 })

/**
 * A row holds the first beat, the end beat, the chord and the piano's melody. A row ends on the
 * beat where the next begins, so the pads leave no gap.
 */
const SENTENCES = [
  [IDEA, ROOM, "Am7", "E5:1 A5:2"],
  [ROOM, DETAIL, "Fmaj7", "E5:1 C5:2"],
  [DETAIL, TOGETHER, "Dm7", "F5:1 A5:1 C6:2"],
  [TOGETHER, CHAPTER, "Gsus4", "D5:1 G5:1 C6:2"],
  [CHAPTER, REVEAL, "G", "D5:1 G5:1 B5:1 D6:2"],
] as const

for (const [i, [from, to, chord, melody]] of SENTENCES.entries()) {
  // The five sentences play at 58, 65, 72, 79 and 86, which leads up to the pad's 92 at the
  // reveal.
  const velocity = 58 + 7 * i
  pad.chords(from, chord, { each: to - from, from: "E3", velocity, legato: 1 })
  bass.bass(from, chord, { each: to - from, from: "E1", velocity, legato: 0.95 })
  piano.play(from + 0.2, melody, { velocity })
  // The first sentence has index 0 and so no kick; the others get 60, 70, 80 and 90.
  if (i) drum.hit(from, "kick", 50 + 10 * i)
}
strings.chords(TOGETHER, "Gsus4", { each: CHAPTER - TOGETHER, from: "G4", velocity: 50, legato: 1 })
strings.chords(CHAPTER, "G", { each: REVEAL - CHAPTER, from: "G4", velocity: 70, legato: 1 })
// The swell ends just before REVEAL, where the same strings start their next chord.
strings.swell(CHAPTER, REVEAL - 0.1, 0.4, 1)

// The name lights up.
drum.hit(REVEAL, "kick", 110)
const open = { each: END - REVEAL, legato: 1 }
pad.chords(REVEAL, "Cadd9", { ...open, from: "E3", velocity: 92 })
strings.chords(REVEAL, "Cadd9", { ...open, from: "G4", velocity: 66 })
bass.bass(REVEAL, "C", { ...open, from: "C1", velocity: 95 })
piano.play(REVEAL, "C5+G5:1 D6:1 E6:2 | G5:1 D6:1 C6:4", { velocity: 84 })
bells.play(REVEAL + 1, "G5:.5 C6 D6 G6:5", { velocity: 70 })

export default score
