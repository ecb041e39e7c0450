// The creators film, both cuts: a beat that is felt from the first bar, gathers through three chapters and drops on the fourth.
import board from "../../../templates/samples/quenlomir-promos/creators-en/storyboard.json"
import { Score } from "./kit/score.ts"

const FPS = 30
/**
 * At this tempo the 28 bars, 112 beats, last 48.0 seconds, the length of the film. The sections
 * are read from the storyboard's frames and the notes are placed by bar, so another tempo would
 * move the notes and leave the sections where they are.
 */
const score = new Score({
  title: "外放 Out Loud",
  id: "external-oriented",
  mood: "bright",
  energy: "build-drop",
  tempo: 140.005,
  // With room for an outro after the film's 48 seconds.
  seconds: 54,
  sections: Object.fromEntries(board.scenes.map(({ id, component }) => [id, component.params.props.startFrame / FPS])),
})
const { bar } = score
/** The bars on which the chapters begin. */
const [ONE, TWO, THREE, DROP, OUTRO, END] = [0, 5, 10, 16, 22, 28]

const keys = score.part("electricPiano", { level: -5, pan: -0.2, reverb: 0.3 })
const pluck = score.part("marimba", { level: -2, pan: 0.25, reverb: 0.4 })
const lead = score.part("squareLead", { level: -10, reverb: 0.5, filter: "lowpass=f=3000" })
const stabs = score.part("brass", { level: -9, reverb: 0.3 })
const pad = score.part("warmPad", { level: -10, reverb: 0.7 })
const bells = score.part("celesta", { level: -3, pan: 0.3, reverb: 0.7 })
const bass = score.part("synthBass", { level: -3, reverb: 0, filter: "lowpass=f=800" })
const kick = score.drums("machine", { level: -2, reverb: 0 })
const snare = score.drums("machine", { level: -8, reverb: 0.25 })
const hats = score.drums("machine", { level: -13, pan: 0.15 })

const ROUND = ["Em", "C", "G", "D"]
const TUNE = [
  "B4:.75 E5 G5:.5 F#5 E5:1.5",
  "G4:.75 C5 E5:.5 D5 C5:1.5",
  "B4:.75 D5 G5:.5 F#5 D5:1.5",
  "A4:.75 D5 F#5:.5 A5 F#5:1.5",
]
/**
 * TUNE is indexed by the same i % 4 wherever it is played, so each line of the tune meets the
 * chord it was written for.
 */
const chordAt = (i: number) => ROUND[i % 4]

type Groove = "light" | "full" | "drop"

/**
 * Lays the accompaniment for the bars from "from" up to but not including "to". The groove sets
 * one base velocity from which most parts take an offset (light is 72, so the keys play at 64 and
 * the marimba at 58). The tune is not played here: callers put it on top over the same bars.
 */
function band(from: number, to: number, groove: Groove): void {
  const velocity = { light: 72, full: 84, drop: 100 }[groove]
  for (let i = from; i < to; i++) {
    const [at, end, chord] = [bar(i), bar(i + 1), chordAt(i)]
    keys.chords(at, chord, { from: "G3", rhythm: groove === "light" ? "x_____x_" : "x__x__x_", velocity: velocity - 8 })
    bass.bass(at, chord, { from: "E1", rhythm: groove === "drop" ? "x_xx_xx_" : "x__x__x_", velocity, legato: 0.8 })
    pluck.arpeggio(at, chord, { from: "E4", pattern: "0 2 1 3 2 1 3 2", step: 0.5, velocity: velocity - 14 })
    // Eight steps of half a beat fill the bar exactly. The hats below have four steps of a quarter
    // beat, so their pattern comes round on every beat.
    kick.groove(at, end, { kick: groove === "light" ? "x..x.x.." : "x..xx.x." }, { step: 0.5, velocity })
    snare.groove(at, end, { clap: "..X." }, { step: 1, velocity: velocity - 6 })
    hats.groove(at, end, groove === "light" ? { hat: "x.x." } : { hat: "xoxo", openHat: "...x" }, {
      step: 0.25,
      velocity,
    })
    if (groove === "drop") stabs.chords(at, chord, { from: "E4", rhythm: "x__x____", velocity: 84, legato: 0.5 })
  }
}

/** A chapter's card: the band leaves a bar to the drums, and comes back on its last beat. */
function card(at: number): void {
  hats.hit(bar(at), "crash", 110)
  // Bass and brass let go after three and two beats, which clears the end of the bar for the snare
  // roll. The roll runs into the next bar, so callers start the band at the card's bar plus one.
  bass.bass(bar(at), chordAt(at), { each: 3, from: "E1", velocity: 96 })
  stabs.chords(bar(at), chordAt(at), { each: 2, from: "E4", velocity: 90 })
  kick.groove(bar(at), bar(at + 1), { kick: "x.x." }, { step: 1 })
  snare.roll(bar(at) + 2.7, bar(at + 1), "snare", { first: 50, last: 90 })
}

// Typing, the key that sends, and the film that opens.
hats.groove(ONE, 1, { hat: "xx" }, { step: 0.25, velocity: 70 })
kick.groove(ONE, bar(1), { kick: "x.x." }, { step: 1 })
bells.note(2, "E6+B6", 1, { velocity: 100 })
band(1, TWO, "light")
for (const [i, beat] of [0, 1.5, 3].entries()) bells.note(bar(2) + beat, ["G5", "B5", "E6"][i], 1, { velocity: 82 })

card(TWO)
band(TWO + 1, THREE, "light")
// The phrase takes 1.75 beats from the middle of bar 8, so it is over just before the chapter
// ends.
pluck.play(bar(8) + 2, "E5:.25 G5 B5 E6:1", { velocity: 90 })

card(THREE)
// Stops a bar short of the drop: bar 15 belongs to the held D and the snare roll below.
band(THREE + 1, DROP - 1, "full")
// The tune joins a bar after the band, at bar 12, where i % 4 is 0 and it can start from its first
// line.
for (let i = 12; i < DROP - 1; i++) pluck.play(bar(i), TUNE[i % 4], { velocity: 80 })
bells.note(bar(13) + 2, "G5+D6", 2, { velocity: 100 })
pad.chords(bar(DROP - 1), "D", { from: "D4", velocity: 90, legato: 1 })
// Ends half a beat early, so a short gap comes before the crash of the card.
snare.roll(bar(DROP - 1), bar(DROP) - 0.5, "snare", { first: 45, last: 110 })

card(DROP)
band(DROP + 1, OUTRO, "drop")
// The same tune as in the chapter before, now an octave (12 semitones) higher and on the lead.
for (let i = DROP + 1; i < OUTRO; i++) lead.play(bar(i), TUNE[i % 4], { transpose: 12, velocity: 92 })

// The figures; a breath; the mark is written, and its key pops in.
band(OUTRO, OUTRO + 2, "light")
// The drums rest from here to bar 26. C and D are written out because the usual round would give
// Em and C, and D leads home to the G of the ending.
pad.chords(bar(24), "C D", { from: "E3", velocity: 76, legato: 1 })
for (const [i, beat] of [2, 2.5, 3].entries()) bells.note(bar(25) + beat, ["D5", "F#5", "A5"][i], 1, { velocity: 92 })
hats.hit(bar(26), "crash", 110)
kick.hit(bar(26), "kick", 118)
/**
 * Two bars to END and six beats beyond it, 14 beats in all. The chord stops at about 50.6 seconds,
 * inside the score's 54.
 */
const last = { each: bar(END) - bar(26) + 6, legato: 1 }
stabs.chords(bar(26), "G", { each: 2, from: "D4", velocity: 92 })
pad.chords(bar(26), "G", { ...last, from: "D3", velocity: 92 })
bass.bass(bar(26), "G", { ...last, from: "E1", velocity: 100 })
pluck.play(bar(26), "B4:.75 D5 G5:.5 B5:2 | D6:1 B5 G5:6", { velocity: 88 })
bells.note(bar(26), "G5+D6+G6", 8, { velocity: 88 })

export default score
