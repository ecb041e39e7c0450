// The review on the bookshelf: a light pulse at 100 beats a minute, whose bar lines are the film's cuts.
import board from "../../../templates/samples/github-remotion/sprint-review/storyboard.json"
import { Score } from "./kit/score.ts"

const FPS = 30
const score = new Score({
  title: "书架 Along the Shelf",
  mood: "bright",
  energy: "build-drop",
  tempo: 100,
  firstBeat: -0.068,
  // With room for an outro after the film's 33.5 seconds.
  seconds: 40,
  sections: Object.fromEntries(board.scenes.map(({ id, component }) => [id, component.params.props.f0 / FPS])),
})
const { bar } = score
/** The bars on which the scenes begin. */
const [TITLE, ITEMS, DEMO, NUMBERS, CREDITS, END] = [0, 2, 6, 9, 12, 14]

const keys = score.part("electricPiano", { level: -5, pan: -0.2, reverb: 0.4 })
const marimba = score.part("marimba", { level: 0, pan: 0.2, reverb: 0.4 })
const bells = score.part("celesta", { level: -3, reverb: 0.7 })
const bass = score.part("synthBass", { level: -4, reverb: 0, filter: "lowpass=f=700" })
const strings = score.part("strings", { level: -10, reverb: 0.7, filter: "highpass=f=140" })
const kick = score.drums("machine", { level: -4, reverb: 0 })
const tops = score.drums("machine", { level: -13, pan: 0.15 })

const CHORDS = ["Cadd9", "G", "Am7", "F", "C", "G", "F", "C", "G", "Am7", "F", "G", "F", "Cadd9"]

for (const [i, chord] of CHORDS.entries()) {
  // The first bar line lies before the film.
  const at = i ? bar(i) : score.beatAt(0)
  const full = (i >= ITEMS && i < DEMO) || (i >= NUMBERS && i < CREDITS)
  keys.chords(at, chord, { from: "G3", rhythm: "x__x__x_", velocity: full ? 78 : 66 })
  if (i > 0) bass.bass(at, chord, { from: "E1", rhythm: full ? "x_xx__x_" : "x_____x_", velocity: 88, legato: 0.8 })
  if (i > 0 && i < END - 1) kick.groove(at, bar(i + 1), { kick: full ? "x..x" : "x..." }, { step: 1 })
  if (i >= ITEMS && i < END - 1) tops.groove(at, bar(i + 1), { hat: "xoxo", clap: "..x." }, { step: 0.5, velocity: 84 })
  if (full) strings.chords(at, chord, { from: "G4", velocity: 60, legato: 1 })
}

// The red book lands, turns and says its name.
kick.hit(bar(TITLE) + 1, "kick", 110)
marimba.play(bar(TITLE) + 2, "E5:.5 G5 C6:1 | -:1 G5:.5 A5 G5:2")

// A card rises, and is stamped on the bar line.
for (const [i, run] of ["C5:.25 E5 G5 C6:1", "D5:.25 G5 B5 D6:1", "C5:.25 F5 A5 E6:1"].entries()) {
  marimba.play(bar(ITEMS + i) + 2, run, { velocity: 84 })
  kick.hit(bar(ITEMS + i + 1), "kick", 118)
  bells.note(bar(ITEMS + i + 1), ["G5+C6", "B5+D6", "C6+E6"][i], 1.5, { velocity: 84 })
}
marimba.play(bar(DEMO - 1) + 2, "G5:.5 F5 E5 D5")

// Four steps: taken, scanned, confirmed, lent.
marimba.play(bar(DEMO) + 1, "C5:.5 E5:1")
bells.play(bar(DEMO) + 4.6, "E6:.2 A6:.8", { velocity: 92 })
marimba.play(bar(DEMO) + 6, "F5:.5 A5:1.5 C6:.5")
bells.play(bar(DEMO) + 9, "C6:.25 E6 G6 C7:1.5", { velocity: 86 })

// Three numbers are counted.
for (const [i, from] of [0, 3, 5].entries()) marimba.play(bar(NUMBERS) + 1 + 2 * i, NOTES(from), { velocity: 80 })
bells.note(bar(NUMBERS) + 7, "G5+C6+E6", 3, { velocity: 90 })

function NOTES(from: number): string {
  const scale = ["C5", "D5", "E5", "G5", "A5", "C6", "D6", "E6", "G6", "A6"]
  return scale
    .slice(from, from + 5)
    .map((note, i) => `${note}:${i < 4 ? 0.375 : 0.5}`)
    .join(" ")
}

// The book goes home, and the film's first notes with it.
marimba.play(bar(CREDITS) + 1, "C6:.5 A5 G5 E5")
kick.hit(bar(CREDITS + 1), "kick", 110)
marimba.play(bar(CREDITS + 1) + 0.5, "E5:.5 G5 C6:2", { velocity: 84 })
bells.note(bar(CREDITS + 1) + 1, "C6+E6+G6", 6, { velocity: 80 })
keys.chords(bar(END), "Cadd9", { each: 8, from: "G3", velocity: 60 })

export default score
