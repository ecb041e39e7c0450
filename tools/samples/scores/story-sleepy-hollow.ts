// Night music for a ghost story: harp and low strings, a clarinet that answers the teller, and hooves in the chase.
import { accompany, type ScenePlan, scenesOfFilm, timesOf } from "./kit/narrated-film.ts"
import { Score } from "./kit/score.ts"

/** The horseman's four notes. They come with him, and are left open at the end. */
const GHOST = "D5:.5 F5 E5 C#5:1"
/**
 * NOSY returns in brom after ichabod, and MERRY in wedding after katrina, so a change to either is
 * heard in two scenes.
 */
const NOSY = "D5:.25 A4 F4 A4:.5"
const MERRY = "C5:.25 F5 A5:.5"

/**
 * The keys are scene ids, the same ones that `beats` looks up below. Plucks are a quarter of a
 * beat apart in the chase and the throw, where the hooves run too; those two have no answers for
 * the clarinet.
 */
const PLANS: Record<string, ScenePlan> = {
  open: { chords: "Dm Gm Dm A", pluck: 1, answers: ["", "D5:.5 F5", "E5:.5 C#5", "D5:1"] },
  title: { chords: "Dm Bb A", pluck: 0.5, answers: [GHOST] },
  hollow: { chords: "F C Dm Bb F C Dm A", pluck: 1, answers: ["A4:.5 C5", "F5:.5 E5", "D5:.5 C#5"] },
  ichabod: { chords: "Dm Gm A Dm Gm A", pluck: 0.5, answers: [NOSY, NOSY, "D5:.25 F5 D5:.5", "E5:.5 C#5 D5:1"] },
  katrina: { chords: "F Dm Bb C F Bb C F", pluck: 0.5, answers: [MERRY, "A5:.25 G5 F5:.5", "C5:.25 D5 E5 F5:1"] },
  brom: { chords: "Dm C Bb A Dm C Bb A", pluck: 0.5, answers: ["D5:.25 D5 F5:.5", NOSY, "A5:.25 G5 F5 E5:1"] },
  party: { chords: "Gm Dm A Dm Gm Bb A Dm", pluck: 0.5, answers: ["D5:.5 F5", "E5:.5 C#5", "D5:.5 F5 E5 D5:1"] },
  ride: { chords: "Dm Gm Dm Bb Edim A", pluck: 1, answers: ["A4:.5 D5", "F5:.5 E5"] },
  shadow: { chords: "Dm Ebmaj7 Dm Edim A", answers: ["", "", GHOST] },
  chase: { chords: "Dm Dm C C Bb Bb A A Dm C Bb A", pluck: 0.25 },
  throw: { chords: "Dm Gm Bb A", pluck: 0.25 },
  morning: { chords: "F Gm Bb Dm", pluck: 1, answers: ["A4:.5 C5", "D5:.5 C5", "F4:1 D4:1"] },
  wedding: {
    chords: "F Bb C F Dm Bb C F",
    pluck: 0.5,
    answers: [MERRY, "F5:.25 A5 C6:.5", "C5:.25 F5 A5 C6 A5 F5:.5"],
  },
  hook: { chords: "Dm Gm Edim A", pluck: 1, answers: ["D5:.5 F5", "E5:.5 C#5"] },
  credit: { chords: "Dm Bb F C Gm Bb A Dm", pluck: 0.5, answers: ["A4:.5 D5", `${GHOST} D5:3`] },
}

/**
 * The import of this module waits here, because the score's times and the notes below are derived
 * from these scenes.
 */
const scenes = await scenesOfFilm("S109", "en")
// The film's Chinese version has the same scene lengths.
const score = new Score({
  id: "sleepy-hollow",
  title: "睡谷 Sleepy Hollow",
  mood: "tense",
  energy: "rise",
  tempo: 72,
  ...timesOf(scenes),
})
const tune = score.part("clarinet", { level: -3, pan: 0.2, reverb: 0.55 })
const plucked = score.part("harp", { level: -4, pan: -0.25, reverb: 0.45 })
const bass = score.part("contrabass", { level: -8, pan: 0.1, reverb: 0.4 })
const bed = score.part("slowStrings", { level: -9, reverb: 0.6 })
const ghosts = score.part("choir", { level: -9, reverb: 0.7 })
const hooves = score.part("taiko", { level: -5, reverb: 0.3 })
const bell = score.part("tubularBells", { level: -6, pan: 0.15, reverb: 0.7 })
// Four parts are driven by the plans. Choir, hooves and bell are placed by hand below, as are the
// bed's swells and the harp's last notes.
accompany(score, scenes, PLANS, { bed, bass, plucked, tune })

/**
 * Turns a scene's seconds into beats, its sentences included. An unknown id makes the
 * destructuring throw.
 */
const beats = (id: string) => {
  const { start, end, sentences } = scenes.find(scene => scene.id === id)!
  return {
    from: score.beatAt(start),
    to: score.beatAt(end),
    said: sentences.map(one => ({ from: score.beatAt(one.start), to: score.beatAt(one.end) })),
  }
}
/** Three strokes a stride, ever louder. */
const gallop = (from: number, to: number, first: number, last: number) => {
  // A stride lasts half a beat, and its strokes fall a sixth of a beat apart. The first two have
  // 0.7 of the velocity, so the low third one carries the accent. Halfway from 62 to 104 they
  // sound at 58, 58 and 83. If `last` is the smaller, the gallop dies away. A stride that begins
  // just before `to` still plays in full.
  for (let at = from; at < to; at += 0.5) {
    const velocity = first + ((last - first) * (at - from)) / (to - from)
    for (const [i, key] of ["D2", "D2", "A1"].entries()) {
      hooves.note(at + i / 6, key, 1 / 6, { velocity: velocity * (i === 2 ? 1 : 0.7) })
    }
  }
}
/**
 * The names must match the ids in order; "throw" is a reserved word, hence `thrown`.
 */
const [open, title1, shadow, chase, thrown, hook] = ["open", "title", "shadow", "chase", "throw", "hook"].map(beats)

// Midnight.
for (const at of [open.from + 0.1, title1.from + 0.2, hook.from + 0.2]) bell.note(at, "D4", 4, { velocity: 70 })
// An open fifth for the first half of the scene, then the uneasy diminished fifth, a little
// louder.
for (const { from, to } of [open, shadow, hook]) {
  ghosts.note(from, "D4+A4", (to - from) / 2, { velocity: 52 })
  ghosts.note((from + to) / 2, "E4+Bb4", (to - from) / 2, { velocity: 60 })
}
gallop(chase.from, chase.to, 62, 104)
// The hooves carry on from the chase and fade until the teller's first sentence ends.
gallop(thrown.from, thrown.said[0].to, 90, 74)

// The blow, and a silence until the morning.
const blow = thrown.said[3].from
// The blow falls as the fourth sentence starts, so this scene needs at least four.
hooves.note(blow, "D2+A1", 2, { velocity: 122 })
bed.swell(blow, blow + 0.5, 1, 0.15)
// Starts from the 0.15 where the drop ended, once the scene is over.
bed.swell(thrown.to, thrown.to + 1, 0.15, 1)
gallop(hook.said[2].to, hook.to, 70, 110)

const end = beats("credit").to
// The bed fades over four beats, three of them after the film's last scene.
bed.swell(end - 1, end + 3, 1, 0)
// Four notes of an eighth make half a beat, so the closing A4+D5 lands exactly on the end.
plucked.play(end - 0.5, "D3:1/8 A3 D4 F4 A4+D5:4", { velocity: 66, legato: 2 })

export default score
