// Zither and flute in the rain. While the poem is read only single notes fall, and the flute answers each line.
import { accompany, scenesOfFilm, timesOf } from "./kit/narrated-film.ts"
import { Score } from "./kit/score.ts"

const scenes = await scenesOfFilm("S134", "zh")
/**
 * At 60 beats a minute a beat lasts one second, so the lengths in the phrases below can be read as
 * seconds.
 */
const score = new Score({ title: "细雨 Fine Rain", mood: "calm", energy: "flat", tempo: 60, ...timesOf(scenes) })
const tune = score.part("flute", { level: -1, pan: 0.2, reverb: 0.6 })
const plucked = score.part("koto", { level: -3, pan: -0.25, reverb: 0.5 })
const bass = score.part("harp", { level: -7, pan: 0.1, reverb: 0.5 })
const bed = score.part("slowStrings", { level: -10, reverb: 0.6 })

// Keyed by scene id. The title and the first three lines have a pluck of 1, and each of those
// lines has one chord and one answer of 2.25 beats. The fourth line goes back to 0.5, with three
// chords and two answers, and leads into the close.
accompany(
  score,
  scenes,
  {
    hook: { chords: "Bm7 Em7 D6", pluck: 0.5, answers: ["F#4:.25 A4 B4:.5", "D5:.5 B4 A4:1.5"] },
    term: { chords: "Dsus2 Bm7 Asus2 D6", pluck: 0.5, answers: ["A4:.5 B4", "D5:.5 E5 F#5:1"] },
    customs: { chords: "Bm7 Em7 Dsus2 Asus2 D6", pluck: 0.5, answers: ["B4:.5 A4:.75", "D5:.5 E5:.5", "F#5:.5 A5:1"] },
    title: { chords: "Em7 Bm7 Asus4", pluck: 1, answers: ["B4:.5 A4:.5", "F#4:.5 A4 B4:1"] },
    "line-1": { chords: "Bm7", pluck: 1, answers: ["B4:.25 A4 F#4 E4 F#4:1.25"] },
    "line-2": { chords: "Em7", pluck: 1, answers: ["E5:.25 D5 B4 A4 B4:1.25"] },
    "line-3": { chords: "Asus4", pluck: 1, answers: ["A4:.25 B4 D5 E5 E5:1.25"] },
    "line-4": { chords: "D6 Bm7 D6", pluck: 0.5, answers: ["F#5:.25 E5 D5:.75", "D5:.5 E5 F#5 A5:1"] },
    close: { chords: "Bm7 D6 Dsus2", pluck: 0.5, answers: ["B4:.5 D5:.5", "F#5:.5 E5 D5 A4:.5 D5:2"] },
  },
  { bed, bass, plucked, tune },
)
const end = score.beatAt(scenes.at(-1)!.end)
// The four quick notes take half a beat together, so the chord lands half a second before the last
// scene ends.
plucked.play(end - 1, "D4:1/8 A4 D5 F#5 D4+A4+D5:3", { velocity: 60, legato: 2 })
// The fade runs from two seconds before the end to two seconds after it, under the ringing chord.
bed.swell(end - 2, end + 2, 1, 0)

export default score
