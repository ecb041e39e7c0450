// Zither and flute in a five-note scale. The flute plays only where the voice rests: it answers each line of the poem
// with five notes, one for each character.
// Its times are those of the compiled film, so it is recorded again whenever the narration changes.
import { scenesOfFilm, timesOf } from "./kit/narrated-film.ts"
import { Score } from "./kit/score.ts"

const scenes = await scenesOfFilm("S137", "zh")

const score = new Score({
  title: "登楼 Up the Tower",
  mood: "calm",
  energy: "flat",
  tempo: 63,
  ...timesOf(scenes),
})
const zither = score.part("koto", { level: -2, pan: -0.25, reverb: 0.45 })
const flute = score.part("flute", { level: 0, pan: 0.25, reverb: 0.55 })
const harp = score.part("harp", { level: -7, pan: 0.1, reverb: 0.5 })
const strings = score.part("slowStrings", { level: -10, reverb: 0.6 })

const RUN_UP = "D4:1/8 E4 F#4 A4 B4 D5 E5 F#5 A5:1"
const WALKING = { pattern: "0 2 1 3 - 2 4 -", from: "D3", velocity: 62, legato: 2 }
const RIPPLING = { pattern: "0 1 2 3 4 3 2 1", from: "A3", velocity: 56, legato: 2 }

/** Spreads chords over a scene, in beats, and tells where it begins, where its sentences end, and how long a chord is. */
function ground(id: string, chords: string) {
  const scene = scenes.find(one => one.id === id)!
  const [at, end] = [scene.start, scene.end].map(score.beatAt)
  const each = (end - at) / chords.split(" ").length
  strings.chords(at, chords, { each, from: "A3", velocity: 56, legato: 1 })
  harp.bass(at, chords, { each, from: "A1", velocity: 70 })
  /** About `beats` long, so that whole steps fill a chord. */
  const steps = (beats: number) => ({ each, step: each / Math.round(each / beats) })
  return { at, end, each, steps, rests: scene.sentences.map(one => score.beatAt(one.end) + 0.1) }
}

const HOME = "Dsus2 Bm7 Esus4 Asus2"

const hook = ground("hook", HOME)
zither.arpeggio(hook.at, HOME, { ...WALKING, ...hook.steps(0.5) })
flute.play(hook.rests[0], "A4:.5 B4:.75", { velocity: 68 })
flute.play(hook.rests[1], "A4:.5 B4 D5:1", { velocity: 68 })

const title = ground("title", "D6")
zither.play(title.at, RUN_UP, { velocity: 72, legato: 3 })
zither.play(title.rests[0], "F#4:.5 A4 D5:1", { velocity: 72, legato: 3 })

// The poem is read whole over a few plucked notes.
const read = ground("read", "D6 Asus2")
zither.arpeggio(read.at, "D6 Asus2", { ...WALKING, ...read.steps(1), velocity: 54 })
flute.play(read.rests[0], "A4:.5 B4:.5", { velocity: 62 })
flute.play(read.rests[1], "D5:.25 E5 F#5 A5:1", { velocity: 66 })

// The sun sinks, the river runs, the gaze goes out.
const LINES = [
  ["line-1", "D6 Bm7", "A5:.25 F#5 E5 D5 B4:1.25"],
  ["line-2", "Esus4 Asus2", "B4:.25 D5 E5 B4 A4:1.25"],
  ["line-3", "Bm7 Asus4", "A4:.25 B4 D5 F#5 E5:1.25"],
]
for (const [id, chords, answer] of LINES) {
  const line = ground(id, chords)
  zither.arpeggio(
    line.at,
    chords,
    id === "line-2" ? { ...RIPPLING, ...line.steps(0.25) } : { ...WALKING, ...line.steps(0.5) },
  )
  flute.play(line.rests[0], answer)
}

// In plain words, the same tune falls for what is seen and rises for what is thought.
for (const [id, tune] of [
  ["seen", "A4:.5 F#4 E4 D4 B3:2 | B3:.5 D4 E4 B3 A3:2"],
  ["thought", "A3:.5 B3 D4 F#4 E4:2 | D4:.5 E4 F#4 B4 A4:2"],
]) {
  const words = ground(id, "Dsus2 Asus2")
  harp.arpeggio(words.at, "Dsus2 Asus2", { ...WALKING, ...words.steps(0.5), from: "A3" })
  zither.play(words.at, tune, { velocity: 60, legato: 1.5 })
}

// The same figure, higher on each storey.
const CLIMB = ["Dsus2", "Esus4", "Bm7", "D6"]
const climb = ground("line-4", CLIMB.join(" "))
for (const [storey, from] of ["D3", "A3", "D4", "D4"].entries()) {
  zither.arpeggio(climb.at + storey * climb.each, CLIMB[storey], { ...WALKING, ...climb.steps(0.5), from })
}
flute.play(climb.rests[1], "D5:.25 E5 F#5 B5 A5:1")

// The zither falls silent while the tower is gone, and runs up with the new one.
const fact = ground("fact", "Dsus2 Asus2 Bm D6")
zither.arpeggio(fact.at, "Dsus2 Asus2", { ...WALKING, ...fact.steps(0.5) })
zither.play(fact.rests[1] - 1.5, RUN_UP, { velocity: 70, legato: 3 })
flute.play(fact.rests[1], "F#5:.5 E5 D5:1", { velocity: 72 })

const close = ground("close", "Bm7 Esus4 Asus4 D6")
zither.arpeggio(close.at, "Bm7 Esus4 Asus4", { ...WALKING, ...close.steps(0.5) })
flute.play(close.rests[1], "D5:.5 E5 F#5 A5 D6:2", { velocity: 74 })
zither.play(close.rests[1] + 1, "D4:1/8 E4 F#4 A4 B4 D5 E5 F#5 D4+A4+D5:3", { velocity: 70, legato: 1.5 })
strings.swell(close.end - 2, close.end + 2, 1, 0)

export default score
