// The overview film, both cuts. One tune in B minor that finds its way to D major when the film is exported.
// Bars are those of the film's grid, so a number here is the same number in the scenes.
import board from "../../../templates/samples/quenlomir-promos/overview-en/storyboard.json"
import { Score } from "./kit/score.ts"

const FPS = 30
const scenes = board.scenes.map(({ id, component }) => ({ id, ...component.params.props }))
const { beat0, bpm } = scenes[0].grid
const score = new Score({
  title: "夜城 Night City",
  mood: "bright",
  energy: "build-drop",
  tempo: bpm,
  firstBeat: beat0,
  // With room for an outro after the film's 87.9 seconds.
  seconds: 94,
  sections: Object.fromEntries(scenes.map(({ id, startFrame }) => [id, startFrame / FPS])),
})
const { bar } = score
/** The first bar of each chapter, which its card takes. */
const [WRITE, LIVE, TWEAK, AGENT, TAKE] = scenes
  .slice(1)
  .map(({ startFrame }) => Math.round(score.beatAt(startFrame / FPS) / 4))

const piano = score.part("piano", { level: 0, reverb: 0.5 })
const leftHand = score.part("piano", { level: -4, reverb: 0.4 })
const lead = score.part("sawLead", { level: -4, reverb: 0.6, filter: "lowpass=f=2800" })
const bells = score.part("celesta", { level: -3, pan: 0.25, reverb: 0.7 })
const pulse = score.part("electricPiano", { level: -9, pan: -0.3, filter: "highpass=f=180" })
const strings = score.part("strings", { level: -7, pan: 0.15, reverb: 0.7, filter: "highpass=f=140" })
const riser = score.part("tremoloStrings", { level: -9, reverb: 0.3 })
const bass = score.part("synthBass", { level: -4, reverb: 0, filter: "lowpass=f=700" })
const kick = score.drums("standard", { level: -3, reverb: 0 })
const claps = score.drums("machine", { level: -9, reverb: 0.3 })
const cymbals = score.drums("standard", { level: -13, pan: 0.2 })

const ROUND = "Bm G D A"
const CALL = "F#5:1.5 B5 A5:1 | G5:1.5 F#5 D5:1 | F#5:1.5 A5 F#5:.5 D5 | E5:3 -:1"
const ANSWER = "F#5:1.5 B5 C#6:1 | D6:1.5 B5 G5:1 | A5:1.5 F#5 D5:1 | E5:2 C#5:1 E5"

/** How much of the band plays. */
const GROOVES = {
  quiet: { velocity: 68, bass: "x_____x_", claps: {}, cymbals: { shaker: "..x." } },
  walking: { velocity: 80, bass: "x__x__x_", claps: { rim: "....x..." }, cymbals: { hat: "o.x." } },
  full: { velocity: 100, bass: "xx.xx.xx", claps: { clap: "....x..." }, cymbals: { hat: "xo.o", openHat: "..x." } },
}

function band(from: number, chords: string, groove: keyof typeof GROOVES): void {
  const { velocity, ...rhythms } = GROOVES[groove]
  const at = bar(from)
  const end = strings.chords(at, chords, { from: "A3", velocity, legato: 1 })
  bass.bass(at, chords, { from: "G1", rhythm: rhythms.bass, velocity, legato: 0.85 })
  // The city's windows flash on every beat, and brightest on the fourth.
  kick.groove(at, end, { kick: "xxxX" }, { velocity, step: 1 })
  claps.groove(at, end, rhythms.claps, { velocity })
  cymbals.groove(at, end, rhythms.cymbals, { velocity })
  if (groove === "full") {
    pulse.arpeggio(at, chords, { from: "F#4", pattern: "0 1 2 3 1 2 3 2", step: 0.25, velocity: 80 })
    leftHand.chords(at, chords, { from: "F#3", rhythm: "x__x__x_", velocity: 72 })
  } else pulse.arpeggio(at, chords, { from: "F#4", pattern: "0 2 1 3 2 1 3 2", velocity })
}

/** One chord from everybody, left to ring. */
function hit(at: number, chord: string, beats: number, velocity = 90): void {
  const figure = { each: beats, velocity }
  leftHand.chords(bar(at), chord, { ...figure, from: "F#3" })
  leftHand.bass(bar(at), chord, { ...figure, from: "A1" })
  strings.chords(bar(at), chord, { ...figure, from: "A3", velocity: velocity - 15 })
  bass.bass(bar(at), chord, { ...figure, from: "G1", each: Math.min(beats, 3), velocity: velocity - 15 })
  kick.hit(bar(at), "kick", velocity + 15)
  cymbals.hit(bar(at), "crash", velocity + 10)
}

/** The band stops for a chapter's card, and the bells give its number a signature. */
function card(at: number, chord: string, signature: string): void {
  hit(at, chord, 4)
  bells.play(bar(at) + 0.5, signature)
  claps.roll(bar(at) + 3, bar(at + 1), "snare", { first: 40, last: 70 })
}

function build(from: number, to: number): void {
  const middle = bar((from + to) / 2)
  claps.roll(bar(from), middle, "snare", { first: 45, last: 70, step: 0.5 })
  claps.roll(middle, bar(to), "snare", { first: 65, last: 105 })
  rise(from, to)
}

function rise(from: number, to: number): void {
  riser.note(bar(from), "A4+E5+A5", bar(to - from), { velocity: 100 })
  riser.swell(bar(from), bar(to) - 0.1, 0.35, 1)
}

function tutti(from: number, tune: string): void {
  cymbals.hit(bar(from), "crash", 120)
  piano.play(bar(from), tune, { velocity: 104 })
  lead.play(bar(from), tune, { transpose: -12, velocity: 95 })
}

function hook(): void {
  // A note for each typed character, then the line that drops.
  bells.play(bar(0), "B4:.25 D5 F#5 B5 F#5 B5 C#6 D6 F#6:2", { velocity: 72 })
  strings.chords(bar(0), "Bm", { from: "A3", velocity: 55 })
  cymbals.roll(bar(0), bar(0) + 2.25, "hat", { first: 60, last: 75 })
  hit(1, "G", 4, 100)
  piano.play(bar(1), "B5:1.5 A5 E5:1", { velocity: 88 })
}

function write(): void {
  card(WRITE, "D", "D5:.5 F#5 A5:2")
  band(WRITE + 1, ROUND, "quiet")
  piano.play(bar(WRITE + 1), CALL, { velocity: 84 })
  band(WRITE + 5, "Em7 G A", "walking")
  piano.play(bar(WRITE + 5), "G5:1.5 F#5 E5:1 | D5:1.5 G5 B5:1 | A5:4", { velocity: 88 })
  // The button.
  bells.note(bar(8), "G5+D6", 2, { velocity: 90 })
  build(LIVE - 1, LIVE)
}

function live(): void {
  card(LIVE, "G", "D5:.5 G5 B5:2")
  // The city is only lines, and the tune only hinted at, until it turns solid.
  band(LIVE + 1, ROUND, "quiet")
  bells.play(bar(LIVE + 1), "F#5:1.5 B5:2.5 | G5:1.5 D5:2.5 | F#5:1.5 A5:2.5 | E5+A5:2", { velocity: 72 })
  bells.play(bar(14.6875), "A5:.25 C#6 E6 A6:1", { velocity: 90 })
  band(15, "Bm G Em7 G A:2", "walking")
  piano.play(bar(15), "F#4:1.5 B4 A4:1 | G4:1.5 B4 D5:1 | E5:1.5 G5 F#5:1 | G5:1 A5 B5 D6 | C#6:.5 D6 E6:.75")
  build(18, 19.5)
  // Half a bar of black, with one thread of sound; then every window lights.
  rise(19.5, 20)
  band(20, `${ROUND} G A`, "full")
  tutti(20, CALL)
  tutti(24, "B5:1.5 D6 B5:1 | C#6:1.5 A5 E5:1")
}

function tweak(): void {
  card(TWEAK, "D", "F#5:.5 A5 D6:2")
  // First the clicks are the tune.
  band(TWEAK + 1, "G D/F# Em7 Bm7", "quiet")
  const clicks = [
    [27.5, "B5"],
    [28, "D6"],
    [28.5, "F#6"],
    [29.5, "E6"],
    [30.25, "D6"],
  ] as const
  for (const [at, pitch] of clicks) {
    bells.note(bar(at), pitch, 2, { velocity: 92 })
    claps.hit(bar(at), "claves", 70)
  }
  band(TWEAK + 5, "G D/F# A", "walking")
  piano.play(bar(TWEAK + 5), "B4:1.5 D5 G5:1 | F#5:1.5 E5 D5:1 | E5:2 C#5", { velocity: 80 })
}

function agent(): void {
  card(AGENT, "Bm", "F#5:.5 B5 D6:2")
  band(AGENT + 1, "Bm D/F#", "quiet")
  cymbals.groove(bar(AGENT + 1), bar(37), { hat: "xo.oxoo." }, { velocity: 70 })
  piano.play(bar(AGENT + 1), "F#3:1.5 B3 A3:1 | F#3:1.5 A3 D4:1", { velocity: 80 })
  // The moon rises.
  band(37, "G A", "walking")
  piano.play(bar(37), "G4:1 B4 D5 G5 | A5:2 E5:1 C#5", { velocity: 86 })
  bells.arpeggio(bar(37), "Gadd9", { from: "G4", pattern: "0 1 2 3 4 5 6 7", velocity: 72 })
  build(38, 39)
  // The wall of templates, and its collapse.
  band(39, ROUND, "full")
  tutti(39, ANSWER)
  hit(TAKE - 1, "Asus4", 3.5, 80)
  bells.play(bar(TAKE - 1) + 0.5, "A6:.25 E6 D6 B5 A5 E5 D5 B4 A4 E4 D4 A3")
}

function take(): void {
  card(TAKE, "G", "G5:.5 B5 D6:2")
  band(TAKE + 1, "Bm G A", "full")
  tutti(TAKE + 1, "F#5:1.5 B5 A5:1 | G5:1.5 F#5 D5:1 | E5:1.5 A5 C#6:1 | D6:4")
  build(47, 48)
  // The mark, the tagline, the last chord.
  hit(48, "D", 4, 108)
  pulse.arpeggio(bar(48), "D G", { from: "F#4", pattern: "0 2 1 3 2 1 3 2", velocity: 66 })
  strings.chords(bar(49), "G", { from: "A3", velocity: 70, legato: 1 })
  leftHand.note(bar(49), "G2+D3+B3", 4, { velocity: 88 })
  piano.play(bar(49), "B5:1.5 A5 E5:1", { velocity: 84 })
  hit(50, "D", 7, 84)
  piano.note(bar(50), "D5+F#5", 7, { velocity: 86 })
  bells.play(bar(50), "D5:.25 F#5 A5 D6:5", { velocity: 72 })
  strings.swell(bar(50.25), bar(51.75), 1, 0)
}

for (const chapter of [hook, write, live, tweak, agent, take]) chapter()

export default score
