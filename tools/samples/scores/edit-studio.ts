// The edit-studio film, both cuts: an intro, a build-up, a drop, a breath, a second build-up and a second drop of two halves.
import board from "../../../templates/samples/quenlomir-promos/edit-studio-en/storyboard.json"
import { Score } from "./kit/score.ts"

/**
 * In the sections, 240 / 124 is the length of a four-beat bar in seconds at this tempo, about
 * 1.94, so a scene whose bar0 is 6 starts at about 11.6 seconds. The tempo is written twice and
 * both must change together, or the sections drift away from the notes.
 */
const score = new Score({
  title: "开工 Open Studio",
  mood: "bright",
  energy: "build-drop",
  tempo: 124,
  // Thirty bars of film, three under the outro that may follow, and a last breath.
  seconds: 65,
  sections: Object.fromEntries(
    board.scenes.map(({ id, component }) => [id, (component.params.props.bar0 * 240) / 124]),
  ),
})
const { bar } = score
/**
 * Bar numbers, not beats: they go through bar() before a part is given them, and serve as loop
 * limits whose end is exclusive.
 */
const [LIBRARY, DROP_A, ASSETS, EDIT, DROP_B, DELIVER, END] = [2, 6, 14, 18, 22, 26, 30]

const pad = score.part("warmPad", { level: -8, reverb: 0.7 })
const keys = score.part("electricPiano", { level: -6, pan: -0.2, reverb: 0.4 })
const pluck = score.part("pizzicato", { level: -3, pan: 0.25, reverb: 0.4 })
const lead = score.part("sawLead", { level: -9, reverb: 0.6, filter: "lowpass=f=3000" })
const bells = score.part("celesta", { level: -3, pan: 0.3, reverb: 0.7 })
const bass = score.part("synthBass", { level: -3, reverb: 0, filter: "lowpass=f=800" })
const riser = score.part("tremoloStrings", { level: -8, reverb: 0.4 })
const kick = score.drums("machine", { level: -2, reverb: 0 })
const snare = score.drums("machine", { level: -8, reverb: 0.25 })
const hats = score.drums("machine", { level: -13, pan: 0.15 })

const ROUND = ["C", "G", "Am", "F"]
const TUNE = [
  "E5:1 G5:.5 E5:1 D5:.5 C5:1",
  "D5:1 G5:.5 B5:1 G5:.5 D5:1",
  "E5:1 A5:.5 C6:1 B5:.5 A5:1",
  "C5:1 F5:.5 A5:1 G5:.5 F5:1",
]
/**
 * The shift by two makes bar 2 start the round on C. Every chapter from LIBRARY to END is a
 * multiple of four bars later, so each opens on C as well, and bars 0 and 1 fall on the Am and F
 * written out for the opening.
 */
const chordAt = (i: number) => ROUND[(i + 2) % 4]

// A render that stalls; a heart that beats from the second bar.
pad.chords(0, "Am F", { from: "E3", velocity: 60, legato: 1 })
keys.play(1.5, "E4:.25 A4 C5 E5:1", { velocity: 70 })
kick.groove(bar(1), bar(2), { kick: "x" }, { step: 1, velocity: 84 })
snare.roll(bar(2) - 0.75, bar(2), "snare", { first: 50, last: 90 })

/** The landings of the cursor: quarters, eighths, sixteenths. */
const HOPS = [5, 6, 7, 8, 9, 9.5, 10, 10.5, 11, 11.5, 12, ...Array.from({ length: 11 }, (_, i) => 12.25 + i / 4), 15]
for (let i = LIBRARY; i < DROP_A; i++) {
  pad.chords(bar(i), chordAt(i), { from: "E3", velocity: 66, legato: 1 })
  bass.bass(bar(i), chordAt(i), { from: "E1", rhythm: "x___x___", velocity: 78, legato: 0.7 })
  kick.groove(bar(i), bar(i + 1), { kick: "x" }, { step: 1, velocity: 88 })
}
// The 23 landings count in beats from the start of LIBRARY, and the index drives both pitch and
// loudness: five notes in rotation, and velocities from 70 up to 92.
for (const [i, beat] of HOPS.entries())
  pluck.note(bar(LIBRARY) + beat, ["E5", "G5", "A5", "C6", "D6"][i % 5], 0.3, { velocity: 70 + i })
// Starting eight beats before the drop, 7.6 beats end exactly where the swell does, leaving 0.4 of
// a beat without the riser before the crash. Change the two lengths together.
riser.note(bar(4), "G4+C5+G5", 7.6, { velocity: 92 })
riser.swell(bar(4), bar(DROP_A) - 0.4, 0.3, 1)

/**
 * Plays the bars from "from" up to but not including "to", with a single crash at the start.
 */
function drop(from: number, to: number, velocity: number): void {
  hats.hit(bar(from), "crash", 118)
  for (let i = from; i < to; i++) {
    const chord = chordAt(i)
    keys.chords(bar(i), chord, { from: "G3", rhythm: "x__x__x_", velocity })
    bass.bass(bar(i), chord, { from: "E1", rhythm: ".xx_.xx_", velocity: 100, legato: 0.8 })
    // The tune is looked up by chord and not by bar number, because chordAt shifts the round: bar
    // 6 is C and needs TUNE[0], while 6 % 4 would give the line written for Am.
    lead.play(bar(i), TUNE[ROUND.indexOf(chord)], { velocity })
    kick.groove(bar(i), bar(i + 1), { kick: "x" }, { step: 1, velocity: 112 })
    snare.groove(bar(i), bar(i + 1), { clap: ".x" }, { step: 1, velocity: 94 })
    hats.groove(bar(i), bar(i + 1), { hat: "xoxo", openHat: "..x." }, { step: 0.25, velocity: 78 })
  }
}

// The keys: four colours, a drag, the voice off, the pace up.
drop(DROP_A, ASSETS, 84)
// Beats are counted from the drop, so 12 is the first beat of bar 9 and the four colours come two
// beats apart.
for (const [i, beat] of [12, 14, 16, 18].entries())
  bells.note(bar(DROP_A) + beat, ["G5+C6", "A5+D6", "B5+E6", "C6+G6"][i], 1.5, { velocity: 100 })
bells.note(bar(DROP_A) + 25, "E5+A5", 1, { velocity: 90 })
pluck.play(bar(DROP_A) + 28, "C5:.25 E5 G5 C6 E6:1", { velocity: 96 })

// Three assets, four beats each.
for (let i = ASSETS; i < EDIT; i++) {
  // These four bars have neither bass nor drums, which is what makes room between the first drop
  // and the next build-up.
  pad.chords(bar(i), chordAt(i), { from: "E3", velocity: 76, legato: 1 })
  keys.arpeggio(bar(i), chordAt(i), { from: "G3", pattern: "0 2 1 3 2 1 3 2", step: 0.5, velocity: 68 })
}
for (const [i, beat] of [1, 5, 9].entries()) {
  pluck.play(bar(ASSETS) + beat, ["C5:.25 E5 G5:.5", "D5:.25 G5 B5:.5", "E5:.25 A5 C6:.5"][i], { velocity: 84 })
  // Each plucked phrase lasts one beat (.25 + .25 + .5, a note without a length taking the one
  // before it), so the bell answers 0.2 of a beat after it ends.
  bells.note(bar(ASSETS) + beat + 1.2, ["C6", "D6", "E6"][i], 1.5, { velocity: 88 })
}

// A word is typed, a button pressed, and the snare rolls until everything stops for a beat.
for (let i = EDIT; i < DROP_B; i++) {
  // In bar 21, the last before the drop, pad, bass and kick all get three beats instead of four.
  // The snare roll below stops at the same point, so the fourth beat stays empty.
  const each = i === DROP_B - 1 ? 3 : 4
  pad.chords(bar(i), chordAt(i), { each, from: "E3", velocity: 70, legato: 1 })
  bass.bass(bar(i), chordAt(i), { each, from: "E1", rhythm: "x_x_x_x_", velocity: 82 })
  kick.groove(bar(i), bar(i) + each, { kick: "x" }, { step: 1, velocity: 92 })
}
hats.groove(bar(EDIT) + 8.5, bar(EDIT) + 10, { hat: "x" }, { step: 0.25, velocity: 88 })
bells.note(bar(EDIT) + 12, "C6+G6", 1, { velocity: 104 })
snare.roll(bar(21), bar(21) + 3, "snare", { first: 45, last: 112 })

drop(DROP_B, DELIVER, 90)
// A separate call, so that a second crash marks bar 26. It stops a bar early because bar 29 is
// written out below.
drop(DELIVER, END - 1, 90)
for (const [i, beat] of [8, 9, 10].entries())
  bells.note(bar(DELIVER) + beat, ["E5+G5", "G5+C6", "C6+E6"][i], 2, { velocity: 104 })
// The last bar pauses on its last beat.
keys.chords(bar(END - 1), "F G", { each: 1.5, from: "G3", velocity: 88 })
// Ends with the two chords of 1.5 beats, three beats into the bar, so the kick keeps out of the
// pause.
kick.groove(bar(END - 1), bar(END) - 1, { kick: "x" }, { step: 1, velocity: 110 })

/**
 * Eleven beats from bar 30 reach beat 131, about 63.4 seconds, which still fits in the 65 of the
 * score.
 */
const rest = { each: 11, legato: 1 }
pad.chords(bar(END), "C", { ...rest, from: "E3", velocity: 84 })
bass.bass(bar(END), "C", { ...rest, from: "C1", velocity: 92 })
keys.play(bar(END), "E4+G4+C5:2 D5:1 E5:1 G5:6", { velocity: 78 })
bells.play(bar(END), "C6:1 G5 E6:6", { velocity: 76 })

export default score
