// The boy who cried wolf: a recorder for the boy, low strings for the valley, and a harp for the echo.
// Its times are those of the Chinese film, so it is recorded again whenever the narration changes.
import { accompany, type ScenePlan, scenesOfFilm, timesOf } from "./kit/narrated-film.ts"
import { Score } from "./kit/score.ts"

const scenes = await scenesOfFilm("S149", "zh")
const score = new Score({
  id: "wolf-third-cry",
  title: "狼来了 The Third Cry",
  mood: "calm",
  energy: "rise",
  tempo: 76,
  ...timesOf(scenes),
})

const players = {
  bed: score.part("slowStrings", { level: -8, reverb: 0.6 }),
  bass: score.part("pizzicato", { level: -5, pan: 0.15, reverb: 0.3 }),
  plucked: score.part("harp", { level: -5, pan: -0.25, reverb: 0.5 }),
  tune: score.part("recorder", { level: -4, pan: 0.1, reverb: 0.5 }),
}

const TUNE = "D5:.5 E5 G5:1 A5:.5 G5 E5:1"
const SAD = "D5:1 C5 A4:2"
/** Carefree by day; the same tune, lower and slower, when nobody comes. */
const PLANS: Record<string, ScenePlan> = {
  cold: { chords: "Am F Dm E", answers: ["", "", SAD] },
  title: { chords: "Am Am", pluck: 0.5, answers: [SAD] },
  morning: { chords: "G C G D", pluck: 0.5, answers: [TUNE, TUNE] },
  bored: { chords: "G Em C D", pluck: 1 },
  idea: { chords: "G C D G", pluck: 0.5, answers: ["", "E5:.5 F5 G5 G#5 A5:1"] },
  first: { chords: "G C D G", pluck: 0.5 },
  laugh: { chords: "G C D G", pluck: 0.5, answers: ["", TUNE] },
  second: { chords: "Em C Am D", pluck: 0.5 },
  dusk: { chords: "Am F Dm E", pluck: 1 },
  wolf: { chords: "Am E" },
  third: { chords: "Am F Dm E" },
  doors: { chords: "Am Dm F E" },
  lamb: { chords: "Am F C E", answers: ["", SAD] },
  grandpa: { chords: "C G Am F", pluck: 1, answers: [TUNE] },
  echo: { chords: "C G F C", pluck: 1, answers: [TUNE, "D5:.5 E5 G5:1", "D5:1 C5:2"] },
}
accompany(score, scenes, PLANS, players)

// The wolf is in the drums before it is in the picture.
const drums = score.drums("orchestra", { level: -6, reverb: 0.4 })
for (const id of ["wolf", "third"]) {
  const { start, end } = scenes.find(scene => scene.id === id)!
  for (let beat = Math.ceil(score.beatAt(start)); beat < score.beatAt(end) - 1; beat += 2) {
    drums.hit(beat, "lowTom", 70)
    drums.hit(beat + 0.5, "lowTom", 52)
  }
}
const last = score.beatAt(scenes.at(-1)!.end) - 2
for (const part of [players.bed, players.plucked])
  part.chords(last, "C", { each: 6, from: "C3", velocity: 60, legato: 1 })

export default score
