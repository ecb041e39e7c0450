// A lively street: zither and flute over wooden blocks and a drum, which rest while the riddle and the old line are read.
import { accompany, scenesOfFilm, timesOf } from "./kit/narrated-film.ts"
import { Score } from "./kit/score.ts"

/**
 * The score waits for the scenes, because its length and sections come from them through timesOf.
 */
const scenes = await scenesOfFilm("S133", "zh")
const score = new Score({ title: "灯市 Lantern Street", mood: "bright", energy: "flat", tempo: 92, ...timesOf(scenes) })
const tune = score.part("flute", { level: -1, pan: 0.2, reverb: 0.45 })
const plucked = score.part("koto", { level: -2, pan: -0.25, reverb: 0.35 })
const bass = score.part("pizzicato", { level: -5, pan: 0.1, reverb: 0.35 })
const bed = score.part("strings", { level: -12, reverb: 0.5 })
const blocks = score.drums("standard", { level: -9 })
const drum = score.part("taiko", { level: -8, reverb: 0.4 })

/**
 * Two beats long. It starts with a length of its own, so it can follow any phrase without
 * inheriting the length of the note before it.
 */
const GAY = "G5:.5 A5 D6:1"
// The keys are scene ids, the same ones the filter below looks for. The poem is the one scene with
// a pluck of 1 instead of 0.5.
accompany(
  score,
  scenes,
  {
    hook: { chords: "G6 Em7 Dsus4 G6", pluck: 0.5, answers: ["D5:.5 E5 G5:.5", "E5:.5 D5 B4:1 D5:1"] },
    name: { chords: "Em7 Csus2 G6 Asus4 Dsus4 G6", pluck: 0.5, answers: ["B4:.5 D5", `E5:.5 ${GAY}`] },
    lights: { chords: "G6 Em7 C6 Dsus4 G6 Em7 C6 G6", pluck: 0.5, answers: ["E5:.5 G5:.5", `D5:.5 E5 ${GAY}`] },
    riddle: { chords: "Em7 Asus4 Em7 Dsus4 C6 G6", pluck: 0.5, answers: ["B4:.5 D5", "E5:.5 D5", `B4:.5 D5 ${GAY}`] },
    tangyuan: { chords: "G6 C6 Em7 Dsus4 C6 G6", pluck: 0.5, answers: [GAY, "E5:.5 G5", `E5:.5 D5 ${GAY}`] },
    poem: {
      chords: "Em7 Csus2 G6 Dsus4 G6",
      pluck: 1,
      answers: ["B4:.5 D5:.5", "D6:.25 B5 A5 G5:.5", "E5:.5 G5 A5 D6:2"],
    },
    close: { chords: "G6 Em7 C6 Dsus4 G6", pluck: 0.5, answers: ["D5:.5 E5", "G5:.5 A5 B5 D6:1 B5:.5 A5 G5:2"] },
  },
  { bed, bass, plucked, tune },
)

for (const { id, start, end } of scenes.filter(one => ["lights", "tangyuan", "close"].includes(one.id))) {
  // Both ends are rounded up to whole beats, so the patterns stay on the grid wherever the
  // narration puts the cut: a scene from beat 20.3 to 29.6 is played from 21 to 30, with the drum
  // on 21, 25 and 29.
  const [from, to] = [start, end].map(second => Math.ceil(score.beatAt(second)))
  blocks.groove(from, to, { highBlock: "x...x.x.", lowBlock: "..x....." }, { velocity: 60 })
  for (let beat = from; beat < to; beat += 4) drum.note(beat, "D2", 1, { velocity: id === "close" ? 80 : 66 })
}
const end = score.beatAt(scenes.at(-1)!.end)
// Four notes of an eighth of a beat run up to the chord, which therefore sounds half a beat before
// the last scene ends and is held beyond it.
plucked.play(end - 1, "G4:1/8 B4 D5 G5 G4+D5+G5:3", { velocity: 72, legato: 2 })
// The strings fade over four beats, half of them after the last scene.
bed.swell(end - 2, end + 2, 1, 0)

export default score
