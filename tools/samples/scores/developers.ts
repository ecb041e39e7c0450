// The film for developers, both cuts: single notes type the code, and the band comes in where the picture fills the frame.
import { Score } from "./kit/score.ts"

const BEAT = 0.6
const score = new Score({
  title: "逐帧 Frame by Frame",
  mood: "bright",
  energy: "build-drop",
  tempo: 60 / BEAT,
  // With room for an outro after the film's 64 seconds.
  seconds: 70,
  sections: { open: 0, code: 9.6, galaxy: 21.6, note: 26.4, twice: 36, fork: 48, outro: 57.6 },
})
const { bar } = score
/** The bars on which the chapters begin, and where the last one ends. */
const [ONE, TWO, THREE, FOUR, OUTRO] = [4, 11, 15, 20, 24]
/** The dots fill the frame. */
const DROP = 9

const pluck = score.part("marimba", { level: -2, pan: 0.2, reverb: 0.45 })
const keys = score.part("electricPiano", { level: -6, pan: -0.2, reverb: 0.35 })
const pad = score.part("warmPad", { level: -8, reverb: 0.7 })
const lead = score.part("squareLead", { level: -11, reverb: 0.55, filter: "lowpass=f=2800" })
const bells = score.part("celesta", { level: -3, pan: 0.3, reverb: 0.7 })
const bass = score.part("synthBass", { level: -3, reverb: 0, filter: "lowpass=f=800" })
const riser = score.part("tremoloStrings", { level: -9, reverb: 0.4 })
const kick = score.drums("machine", { level: -2, reverb: 0 })
const snare = score.drums("machine", { level: -8, reverb: 0.25 })
const hats = score.drums("machine", { level: -14, pan: 0.15 })

const ROUND = ["Dm", "Bb", "F", "C"]
const chordAt = (i: number) => ROUND[i % 4]
const TUNE = [
  "D5:.75 F5 A5:.5 G5 F5:.5 D5:1",
  "D5:.75 F5 Bb5:.5 A5 F5:.5 D5:1",
  "C5:.75 F5 A5:.5 C6 A5:.5 F5:1",
  "C5:.75 E5 G5:.5 A5 G5:.5 E5:1",
]

type Groove = "light" | "full" | "drop"

function band(from: number, to: number, groove: Groove): void {
  const velocity = { light: 70, full: 84, drop: 100 }[groove]
  for (let i = from; i < to; i++) {
    const [at, end, chord] = [bar(i), bar(i + 1), chordAt(i)]
    pad.chords(at, chord, { from: "F3", velocity: velocity - 14, legato: 1 })
    keys.chords(at, chord, { from: "F3", rhythm: ".x__x_x_", velocity: velocity - 10, legato: 0.6 })
    bass.bass(at, chord, { from: "E1", rhythm: groove === "drop" ? "xx_xx_xx" : "x__x__x_", velocity, legato: 0.8 })
    pluck.arpeggio(at, chord, { from: "D4", pattern: "0 2 1 3 4 3 1 2", step: 0.25, velocity: velocity - 20 })
    kick.groove(at, end, { kick: "x" }, { step: 1, velocity: velocity + 8 })
    if (groove !== "light") snare.groove(at, end, { clap: ".x" }, { step: 1, velocity: velocity - 4 })
    hats.groove(at, end, groove === "light" ? { hat: "..x." } : { hat: "xoxo", openHat: "..x." }, { velocity })
    if (groove === "drop") lead.play(at, TUNE[i % 4], { velocity: 92 })
  }
}

/** A chapter's title: one hit, and the drums lead on from it. */
function title(at: number): void {
  hats.hit(bar(at), "crash", 104)
  kick.hit(bar(at), "kick", 118)
  bass.bass(bar(at), chordAt(at), { each: 3, from: "E1", velocity: 98 })
  pad.chords(bar(at), chordAt(at), { from: "F3", velocity: 80, legato: 1 })
  pluck.arpeggio(bar(at), chordAt(at), { each: 1, from: "C5", pattern: "0 1 2 3", step: 0.25, velocity: 84 })
  snare.roll(bar(at) + 3, bar(at + 1), "snare", { first: 36, last: 74 })
}

// Two typed lines; the sweep of light, and the name.
pad.chords(0, "Dm Bb F", { from: "D3", velocity: 66, legato: 1 })
hats.groove(2, bar(3), { hat: "xx.x" }, { velocity: 62 })
pluck.arpeggio(2, "Dm", { each: 4, from: "D4", pattern: "0 1 2 1", step: 0.5, velocity: 70 })
pluck.arpeggio(bar(2), "F", { from: "F4", pattern: "0 1 2 3", step: 0.5, velocity: 80 })
kick.groove(bar(1), bar(3), { kick: "x" }, { step: 1, velocity: 86 })
riser.note(bar(2), "C5+F5+A5", 4, { velocity: 92 })
riser.swell(bar(2), bar(3), 0.15, 1)
hats.hit(bar(3), "crash", 110)
bass.bass(bar(3), "C", { from: "E1", velocity: 96 })
pluck.play(bar(3), "C5:.25 E5 G5 C6 E6 G6:.75", { velocity: 88 })
bells.note(bar(3) + 2, "G5+C6+E6", 2, { velocity: 96 })

title(ONE)
// A note for each line of code.
bass.bass(bar(5), "Bb F:2", { from: "E1", velocity: 72 })
for (const [i, note] of ["D5", "F5", "Bb5", "A5", "F5", "C6"].entries()) {
  pluck.note(bar(5) + i, note, 1, { velocity: 90 })
  kick.hit(bar(5) + i, "kick", 84)
}
hats.groove(bar(5), bar(7), { hat: "..x." }, { velocity: 66 })
pluck.arpeggio(bar(6) + 2, "F", { each: 2, from: "F4", pattern: "0 1 2 3", step: 0.25, velocity: 78 })
// The number is changed, and the picture blooms; three lines lift it.
band(7, DROP, "light")
bells.note(bar(7) + 1, "C6+E6", 2, { velocity: 92 })
bells.play(bar(8), "D6:.5 F6 A6:2", { velocity: 92 })
riser.note(bar(8), "D5+A5", 4, { velocity: 96 })
riser.swell(bar(8), bar(DROP), 0.1, 1)
snare.roll(bar(8) + 2, bar(DROP), "snare", { first: 36, last: 104 })
hats.hit(bar(DROP), "crash", 118)
band(DROP, TWO, "drop")

title(TWO)
band(TWO + 1, THREE, "light")
for (const [i, note] of ["A5", "D6"].entries()) bells.note(bar(12) + i / 2, note, 1, { velocity: 88 })
// The sun is up.
bells.note(bar(13) + 3, "F5+C6+F6", 3, { velocity: 100 })
lead.play(bar(14), TUNE[2], { velocity: 80 })

title(THREE)
band(THREE + 1, FOUR, "full")
// The two pictures are one; the long bar; what is to be kept.
for (const [beat, notes] of [
  [66.5, "D5+A5+D6"],
  [70, "D5+F5+Bb5"],
  [74, "C5+F5+A5"],
] as const)
  bells.note(beat, notes, 2, { velocity: 100 })
hats.hit(70, "crash", 100)

title(FOUR)
band(FOUR + 1, OUTRO, "full")
for (let i = FOUR + 2; i < OUTRO; i++) lead.play(bar(i), TUNE[i % 4], { velocity: 84 })
riser.note(94, "C5+G5", 2, { velocity: 92 })
riser.swell(94, bar(OUTRO), 0.2, 1)

// The tiles close, the key pops in, and the last chord rings on.
kick.hit(bar(OUTRO), "kick", 118)
hats.hit(bar(OUTRO), "crash", 112)
const last = { each: 18, legato: 1 }
pad.chords(bar(OUTRO), "F", { ...last, from: "F3", velocity: 88 })
bass.bass(bar(OUTRO), "F", { ...last, each: 8, from: "E1", velocity: 100 })
kick.hit(97, "kick", 110)
bells.note(97, "A5+C6+F6", 4, { velocity: 104 })
pluck.play(98, "F5:.5 A5 C6:1 A5:.5 C6 F6:4", { velocity: 84 })
bells.note(bar(25) + 2, "C6+F6+A6", 8, { velocity: 78 })

export default score
