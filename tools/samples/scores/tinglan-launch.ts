// The launch film of the minutes app: a build-up that stops for a beat, two drops, and a breakdown between them.
import board from "../../../templates/samples/github-html/tinglan-launch/storyboard.json"
import { Score } from "./kit/score.ts"

/**
 * Scene starts are given in frames, and the score wants seconds: a scene with f0 at 240 begins a
 * section at second 8.
 */
const FPS = 30
const score = new Score({
  title: "听澜 Tide of Talk",
  mood: "bright",
  energy: "build-drop",
  tempo: 124,
  // With room for an outro after the film's fifty seconds.
  seconds: 57,
  sections: Object.fromEntries(board.scenes.map(({ id, component }) => [id, component.params.props.f0 / FPS])),
})
const { bar } = score
/** The first bar of each section. */
const [BUILD, DROP, BREAK, RISE, FINALE, END] = [2, 6, 14, 18, 22, 26]

const pad = score.part("warmPad", { level: -7, reverb: 0.7 })
const pluck = score.part("marimba", { level: -3, pan: 0.2, reverb: 0.5 })
const lead = score.part("sawLead", { level: -8, reverb: 0.6, filter: "lowpass=f=3200" })
const stabs = score.part("polySynth", { level: -7, pan: -0.15, reverb: 0.3 })
const bells = score.part("celesta", { level: -3, pan: 0.3, reverb: 0.7 })
const bass = score.part("synthBass", { level: -3, reverb: 0, filter: "lowpass=f=800" })
const riser = score.part("tremoloStrings", { level: -8, reverb: 0.4 })
/**
 * Three parts share one kit so that each has its own level and room: the kick dry, the snare with
 * reverb, the hats further back. Other sounds go to whichever part suits them, such as the crash
 * on the hats.
 */
const kick = score.drums("machine", { level: -2, reverb: 0 })
const snare = score.drums("machine", { level: -8, reverb: 0.3 })
const hats = score.drums("machine", { level: -13, pan: 0.15 })

const ROUND = ["Am", "F", "C", "G"]
/**
 * Counts the round from BUILD, so bar 2 has Am and bar 5 has G. The second modulo keeps bars
 * before BUILD in range: bar 1 would give -1, and becomes 3. The sections are multiples of four
 * bars long, so they all begin on Am.
 */
const chordAt = (i: number) => ROUND[(((i - BUILD) % 4) + 4) % 4]

// The number counts, and the drum enters on the caption.
pad.chords(0, "Am F", { from: "E3", velocity: 70, legato: 1 })
pluck.play(1, "A4:.25 C5 E5 A5 C6 E6 A6:1", { velocity: 76 })
kick.groove(bar(1), bar(2), { kick: "x" }, { step: 1 })
bass.bass(bar(1), "F", { from: "E1", rhythm: "x__x__x_", velocity: 84 })

// A mess that grows denser, until everything stops for a beat.
for (let i = BUILD; i < DROP; i++) {
  // Bar 5 ends after three beats. Pad, bass, marimba, kick and snare all take their length from
  // here, which leaves the beat before the drop empty.
  const end = i === DROP - 1 ? bar(i) + 3 : bar(i + 1)
  const each = end - bar(i)
  pad.chords(bar(i), chordAt(i), { each, from: "E3", velocity: 66, legato: 1 })
  bass.bass(bar(i), chordAt(i), { each, from: "E1", rhythm: "x_x_x_x_", velocity: 80 })
  pluck.arpeggio(bar(i), chordAt(i), {
    each,
    from: "A4",
    pattern: "0 2 1 3 2 1 3 2",
    step: 0.5,
    velocity: 58 + 8 * (i - BUILD),
  })
  kick.groove(bar(i), end, { kick: "x" }, { step: 1 })
  // Over the four bars the roll starts at 30, 45, 60 and 75 and ends at 48, 63, 78 and 93, so each
  // bar picks up just below where the last one stopped. The list of steps has one value for each
  // bar of the build-up.
  snare.roll(bar(i), end, "snare", {
    first: 30 + 15 * (i - BUILD),
    last: 48 + 15 * (i - BUILD),
    step: [1, 0.5, 0.5, 0.25][i - BUILD],
  })
}
// A note for each question.
for (let i = 0; i < 8; i++) bells.note(bar(4) + 1 + i / 2, ["E5", "G5", "A5", "C6"][i % 4], 0.4, { velocity: 80 })
// Seven beats are bar 4 and the first three of bar 5, so the riser stops with everything else.
riser.note(bar(4), "A4+E5+A5", 7, { velocity: 96 })
riser.swell(bar(4), bar(5) + 2.9, 0.3, 1)

/**
 * One phrase for each chord, in the order of ROUND, because the phrase is looked up by the chord's
 * index there. Each fills four beats: 1 + .5 + 1 + .5 + 1.
 */
const HOOK = [
  "A5:1 C6:.5 B5:1 A5:.5 E5:1",
  "F5:1 A5:.5 G5:1 F5:.5 C5:1",
  "G5:1 C6:.5 B5:1 G5:.5 E5:1",
  "D5:1 G5:.5 A5:1 B5:.5 D6:1",
]

/**
 * Bar `to` is not played: 6 to 14 makes eight bars, so the hook is heard twice, and 22 to 26 makes
 * four. The velocity is for stabs and lead only; bass and drums hit equally hard in both drops.
 */
function drop(from: number, to: number, velocity: number): void {
  hats.hit(bar(from), "crash", 118)
  for (let i = from; i < to; i++) {
    const chord = chordAt(i)
    stabs.chords(bar(i), chord, { from: "A3", rhythm: "x__x__x_", velocity, legato: 0.6 })
    bass.bass(bar(i), chord, { from: "E1", rhythm: ".xx_.xx_", velocity: 100, legato: 0.8 })
    lead.play(bar(i), HOOK[ROUND.indexOf(chord)], { velocity })
    kick.groove(bar(i), bar(i + 1), { kick: "x" }, { step: 1, velocity: 110 })
    snare.groove(bar(i), bar(i + 1), { clap: ".x" }, { step: 1, velocity: 96 })
    // Four steps of a quarter beat make one beat, so the open hat falls on its half, between two
    // kicks.
    hats.groove(bar(i), bar(i + 1), { hat: "xoxo", openHat: "..x." }, { step: 0.25, velocity: 80 })
  }
}
drop(DROP, BREAK, 86)

// The three steps, and the press.
for (const i of [11, 12, 13]) bells.note(bar(i), ["E6", "G6", "C7"][i - 11], 2, { velocity: 96 })

// Pads and plucked notes; one for each word that is typed.
for (let i = BREAK; i < RISE; i++) {
  pad.chords(bar(i), chordAt(i), { from: "E3", velocity: 78, legato: 1 })
  pluck.arpeggio(bar(i), chordAt(i), { from: "E4", pattern: "0 2 1 3 2 3 1 2", step: 0.5, velocity: 74 })
}
bells.play(bar(15), "C6:.5 E6 G6:3", { velocity: 92 })
bells.play(bar(17), "G5:.5 B5 D6:3", { velocity: 84 })

// The cursor comes; the second drop answers the press.
for (let i = RISE; i < FINALE; i++) {
  pad.chords(bar(i), chordAt(i), { from: "E3", velocity: 70, legato: 1 })
  bass.bass(bar(i), chordAt(i), { from: "E1", rhythm: "x_x_x_x_", velocity: 82 })
  pluck.play(bar(i), HOOK[ROUND.indexOf(chordAt(i))], { velocity: 78 })
  // The kick waits until bar 20, halfway through the rise.
  if (i >= 20) kick.groove(bar(i), bar(i + 1), { kick: "x" }, { step: 1 })
}
snare.roll(bar(20), bar(21), "snare", { first: 40, last: 66, step: 0.5 })
// Goes on from the 66 where the roll of bar 20 ended, and stops a beat early to make room for the
// bells on the last beat.
snare.roll(bar(21), bar(22) - 1, "snare", { first: 66, last: 104 })
kick.hit(bar(21) + 2, "rim", 120)
bells.note(bar(21) + 3, "E6+A6", 1, { velocity: 104 })

drop(FINALE, END, 92)
// Bar 26 is beat 104, about second 50.3 at this tempo. Eight more beats end near 54.2, within the
// 57 seconds of the score.
stabs.chords(bar(END), "Am", { each: 8, from: "A3", velocity: 84, legato: 1 })
bass.bass(bar(END), "Am", { each: 4, from: "E1", velocity: 100 })
bells.note(bar(END), "A5+C6+E6", 8, { velocity: 84 })
kick.hit(bar(END), "kick", 118)
hats.hit(bar(END), "crash", 96)

export default score
