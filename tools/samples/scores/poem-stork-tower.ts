// Zither and flute in a five-note scale. The flute plays only where the voice rests: it answers each line of the poem
// with five notes, one for each character.
import { Score } from "./kit/score.ts"

/** The second at which each scene begins, as `npm run look` prints it. */
const SCENES = {
  hook: 0,
  title: 15.43,
  sunset: 21.27,
  river: 26.97,
  far: 32.93,
  climb: 38.63,
  meaning: 53.9,
  fact: 69.07,
  close: 84.3,
}

// At this tempo a short scene has six beats and a long one sixteen.
const score = new Score({
  title: "登楼 Up the Tower",
  mood: "calm",
  energy: "flat",
  tempo: 63,
  seconds: 104,
  sections: SCENES,
})
const zither = score.part("koto", { level: -2, pan: -0.25, reverb: 0.45 })
const flute = score.part("flute", { level: 0, pan: 0.25, reverb: 0.55 })
const harp = score.part("harp", { level: -7, pan: 0.1, reverb: 0.5 })
const strings = score.part("slowStrings", { level: -10, reverb: 0.6 })

const RUN_UP = "D4:1/8 E4 F#4 A4 B4 D5 E5 F#5 A5:1"
const WALKING = { pattern: "0 2 1 3 - 2 4 -", from: "D3", velocity: 62, legato: 2 }
const RIPPLING = { pattern: "0 1 2 3 4 3 2 1", from: "A3", step: 0.25, velocity: 56, legato: 2 }

/** Lays a scene's chords under it and answers its first beat. */
function ground(scene: keyof typeof SCENES, chords: string): number {
  const at = score.beatAt(SCENES[scene])
  strings.chords(at, chords, { from: "A3", velocity: 56, legato: 1 })
  harp.bass(at, chords, { from: "A1", velocity: 70 })
  return at
}

const HOME = "Dsus2 Bm7 Esus4 Asus2"

const hook = ground("hook", HOME)
zither.arpeggio(hook, HOME, WALKING)
flute.play(hook + 14, "A4:.5 B4 D5:1", { velocity: 68 })

const title = ground("title", "D6:6")
zither.play(title, `${RUN_UP} -:2 F#4:.5 A4 D5:1`, { velocity: 72, legato: 3 })

// The sun sinks, the river runs, the gaze goes out.
const sunset = ground("sunset", "D6:3 Bm7:3")
zither.arpeggio(sunset, "D6:3 Bm7:3", { ...WALKING, step: 1 })
flute.play(sunset + 2.5, "A5:.5 F#5 E5 D5 B4:1.5")

const river = ground("river", "Esus4:3 Asus2:3")
zither.arpeggio(river, "Esus4:3 Asus2:3", RIPPLING)
flute.play(river + 2.75, "B4:.5 D5 E5 B4 A4:1.5")

const far = ground("far", "Bm7:3 Asus4:3")
zither.arpeggio(far, "Bm7:3 Asus4:3", { ...WALKING, step: 1 })
flute.play(far + 2.5, "A4:.5 B4 D5 F#5 E5:1.5")

// The same figure, higher on each storey.
const climb = ground("climb", "Dsus2:5 Esus4:3 Bm7:3 D6:5")
const second = zither.arpeggio(climb, "Dsus2:5", WALKING)
const top = zither.arpeggio(second, "Esus4:3", { ...WALKING, from: "A3" })
zither.arpeggio(top, "Bm7:3 D6:5", { ...WALKING, from: "D4" })
flute.play(climb + 12.75, "D5:.5 E5 F#5 B5 A5:1.25")

const meaning = ground("meaning", HOME)
harp.arpeggio(meaning, HOME, { ...WALKING, from: "A3" })
zither.play(meaning, "A4:.5 F#4 E4 D4 B3:2 | B3:.5 D4 E4 B3 A3:2 | A3:.5 B3 D4 F#4 E4:2 | D4:.5 E4 F#4 B4 A4:2", {
  velocity: 60,
  legato: 1.5,
})

// The zither falls silent while the tower is gone, and runs up with the new one.
const fact = ground("fact", "Dsus2:4 Asus2:4 Bm:4 D6:4")
zither.arpeggio(fact, "Dsus2 Asus2", WALKING)
zither.play(fact + 11.75, RUN_UP, { velocity: 70, legato: 3 })
flute.play(fact + 13.25, "F#5:.5 E5 D5:1.5", { velocity: 72 })

const close = ground("close", "Bm7:3 Esus4:3 Asus4:4 D6:6")
zither.arpeggio(close, "Bm7:3 Esus4:3 Asus4:4", WALKING)
flute.play(close + 10, "D5:.5 E5 F#5 A5 D6:3", { velocity: 74 })
zither.play(close + 11, "D4:1/8 E4 F#4 A4 B4 D5 E5 F#5 D4+A4+D5:3", { velocity: 70, legato: 1.5 })
strings.swell(close + 12, close + 16, 1, 0)

export default score
