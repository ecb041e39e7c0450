// The glasses advertisement: a telephone that keeps buzzing, a beat that begins when the head comes up, and a drop.
// Every scene lasts whole bars, in both languages: what the voice leaves is written into the scenes as their hold. So
// this is recorded again whenever the narration changes.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { appDir } from "../../../service/base/disk/paths.ts"
import { replaceFile } from "../../../service/base/disk/replace-file.ts"
import { sampleEntries } from "../../../service/scenes/catalog/catalog.ts"
import { enterScratchWorkspace, formatted } from "../command.ts"
import { compileFilm } from "../compiled-film.ts"
import { Score } from "./kit/score.ts"

const TEMPO = 126
/**
 * The keys must be the storyboard's scene ids, in the order of the film: a scene's first bar is
 * the sum of the bars listed before it. So navigate begins at bar 3, build at 21, drop at 23 and
 * end at 27.
 */
const BARS = { hook: 3, navigate: 3, notify: 4, capture: 4, prompter: 4, translate: 3, build: 2, drop: 4, end: 3 }
type Scene = keyof typeof BARS

const names = Object.keys(BARS) as Scene[]
/** The bar with which each scene begins. */
const at = Object.fromEntries(
  names.map((name, i) => [name, names.slice(0, i).reduce((sum, one) => sum + BARS[one], 0)]),
) as Record<Scene, number>
/**
 * Counts four beats to a bar from second 0, as the score below does by default, so the scenes and
 * the music share one grid. A bar lasts 240 / 126, about 1.905 s.
 */
const secondOfBar = (bar: number) => (bar * 4 * 60) / TEMPO

enterScratchWorkspace()
const entry = (await sampleEntries()).find(({ no }) => no === "S118")!
const files = { zh: join(appDir(), entry.storyboard!), en: join(appDir(), entry.dir, "locales/en.json") }
const board = JSON.parse(await readFile(files.zh, "utf8"))
const overlay = JSON.parse(await readFile(files.en, "utf8"))

// Both languages are fitted to the same bars, which lets one recording serve both.
for (const language of ["zh", "en"] as const) {
  const { index } = await compileFilm(entry, language, (spoken, settings) => {
    settings.musicFile = ""
    // Holds from an earlier run would count as part of the scene's length, so the rest is measured
    // from none.
    for (const scene of spoken.scenes) scene.hold = 0
  })
  for (const { id, startFrame, endFrame } of index.scenes) {
    const bar = at[id as Scene]
    // Rounds the two bar lines, not the length between them, so that errors do not add up over the
    // film. At 30 frames a second, navigate would run from frame 171 (171.43) to 343 (342.86).
    const [first, next] = [bar, bar + BARS[id as Scene]].map(one => Math.round(secondOfBar(one) * index.fps))
    const spare = next - first - (endFrame - startFrame)
    // A hold can lengthen a scene but not shorten it. The throw comes before either file is
    // written.
    if (spare < 0) throw new Error(`${id} (${language}) is ${-spare} frames too long for its bars`)
    const hold = Number((spare / index.fps).toFixed(3))
    const scene = board.scenes.find((one: { id: string }) => one.id === id)
    // The Chinese hold goes into the storyboard itself, the English one into the overlay, found by
    // scene id.
    if (language === "en") overlay.scenes[id].hold = hold
    else scene.hold = hold
    // What rounding to a frame took from the bar line, in seconds: for navigate at 30 frames,
    // 5.714 - 5.7 gives 0.01. It is negative where the frame was rounded up.
    scene.component.params.props.beatOffset = Number((secondOfBar(bar) - first / index.fps).toFixed(2))
    console.log(`${id} (${language}): ${(spare / index.fps).toFixed(2)} s of rest`)
  }
}
await replaceFile(files.zh, formatted(files.zh, JSON.stringify(board, null, 2)))
await replaceFile(files.en, formatted(files.en, JSON.stringify(overlay, null, 2)))

/**
 * Bar 30, at about 57.14 s, which makes the track 58 + 6 = 64 seconds long.
 */
const END = at.end + BARS.end
const score = new Score({
  title: "抬头 Look Up",
  mood: "bright",
  energy: "build-drop",
  tempo: TEMPO,
  // With room for an outro.
  seconds: Math.ceil(secondOfBar(END)) + 6,
  sections: Object.fromEntries(names.map(name => [name, secondOfBar(at[name])])),
})
const { bar } = score

const pad = score.part("warmPad", { level: -8, reverb: 0.7 })
const pluck = score.part("marimba", { level: -4, pan: 0.2, reverb: 0.45 })
const keys = score.part("electricPiano", { level: -6, pan: -0.2, reverb: 0.4 })
const bells = score.part("celesta", { level: -3, pan: 0.3, reverb: 0.6 })
const lead = score.part("sawLead", { level: -9, reverb: 0.6, filter: "lowpass=f=3000" })
const bass = score.part("synthBass", { level: -3, reverb: 0, filter: "lowpass=f=800" })
const riser = score.part("tremoloStrings", { level: -8, reverb: 0.4 })
const kick = score.drums("machine", { level: -3, reverb: 0 })
const clap = score.drums("machine", { level: -8, reverb: 0.25 })
const hats = score.drums("machine", { level: -14, pan: 0.15 })

const ROUND = ["D", "Bm7", "G", "A"]
/**
 * Bar 1 takes the first chord and bar 4 the last. Adding 8 keeps the index from going negative at
 * bar 0.
 */
const chordOf = (i: number) => ROUND[(i - 1 + 8) % 4]

// Notice upon notice, over a beat that is felt more than heard.
bells.play(0, "A5:.5 A5 E6 A5 C#6 A5 E6 B5", { velocity: 70, legato: 0.5 })
kick.groove(0, bar(1), { kick: "x" }, { step: 1, velocity: 58 })
pad.chords(0, "Bm7", { from: "D3", velocity: 56, legato: 1 })
riser.note(2, "B4+F#5", 2, { velocity: 84 })
riser.swell(2, 3.9, 0.3, 1)

/** Head up: the groove of the features. Each brings a player more. */
function groove(from: number, to: number, fullness: number): void {
  // The bar `to` is left out, since the next call begins there. Hats join at a fullness of 1, the
  // keys at 2.
  for (let i = from; i < to; i++) {
    const chord = chordOf(i)
    pad.chords(bar(i), chord, { from: "D3", velocity: 58, legato: 1 })
    bass.bass(bar(i), chord, { from: "E1", rhythm: "x__x__x_", velocity: 82 })
    pluck.arpeggio(bar(i), chord, { from: "D4", pattern: "0 2 1 3 2 1 3 2", step: 0.5, velocity: 64 })
    kick.groove(bar(i), bar(i + 1), { kick: "x" }, { step: 1, velocity: 92 })
    clap.groove(bar(i), bar(i + 1), { clap: ".x" }, { step: 1, velocity: 74 })
    if (fullness > 0) hats.groove(bar(i), bar(i + 1), { hat: "x.xo" }, { step: 0.25, velocity: 74 })
    if (fullness > 1) keys.chords(bar(i), chord, { from: "A3", rhythm: ".x.x.x.x", velocity: 64, legato: 0.5 })
  }
  bells.play(bar(from), "D6:.25 F#6 A6:1.5", { velocity: 78 })
}
// Kept apart from the next call, though equally full, because each call rings the bells on its
// first bar.
groove(1, at.navigate, 0)
groove(at.navigate, at.notify, 0)
groove(at.notify, at.capture, 1)
groove(at.capture, at.prompter, 2)
groove(at.prompter, at.translate, 1)
groove(at.translate, at.build, 2)

// The dark studio: a light on every second beat, a roll, and a breath before the drop.
pad.chords(bar(at.build), "Bm7 A", { from: "D3", velocity: 72, legato: 1 })
// Half of k picks the pitch: beats 0, 2, 4 and 6 climb from B5 to A6.
for (const k of [0, 2, 4, 6]) bells.note(bar(at.build) + k, ["B5", "D6", "F#6", "A6"][k / 2], 1.5, { velocity: 88 })
// Lasts 7.5 of the build's 8 beats. The roll stops at the same point, which leaves half a beat,
// about 0.24 s, before the drop.
riser.note(bar(at.build), "B4+F#5", 7.5, { velocity: 98 })
riser.swell(bar(at.build), bar(at.drop) - 0.6, 0.2, 1)
clap.roll(bar(at.build) + 2, bar(at.drop) - 0.5, "snare", { first: 34, last: 100, step: 0.25 })

/**
 * One line to a bar of the drop, each adding up to four beats: .5 + .5 + 1 + .5 + 1 + .5 in the
 * first.
 */
const HOOK = [
  "F#5:.5 A5 D6:1 C#6:.5 A5:1 F#5:.5",
  "D5:.5 F#5 B5:1 A5:.5 F#5:1 D5:.5",
  "G5:.5 B5 D6:1 B5:.5 A5:1 G5:.5",
  "E5:.5 A5 C#6:1 E6:1.5 -:.5",
]
hats.hit(bar(at.drop), "crash", 116)
for (let i = at.drop; i < at.end; i++) {
  // Counted from the drop, so that it opens on D; chordOf would give G for bar 23. ROUND and HOOK
  // hold four entries, so a longer drop needs more of both.
  const chord = ROUND[i - at.drop]
  keys.chords(bar(i), chord, { from: "A3", rhythm: "x__x__x_", velocity: 84, legato: 0.6 })
  // Strikes at 0.5, 1, 2.5 and 3, leaving beats 0 and 2 of the bar to the kick.
  bass.bass(bar(i), chord, { from: "E1", rhythm: ".xx_.xx_", velocity: 100, legato: 0.8 })
  lead.play(bar(i), HOOK[i - at.drop], { velocity: 86 })
  pluck.arpeggio(bar(i), chord, { from: "D5", pattern: "0 2 1 3 2 1 3 2", step: 0.5, velocity: 70 })
  kick.groove(bar(i), bar(i + 1), { kick: "x" }, { step: 1, velocity: 110 })
  clap.groove(bar(i), bar(i + 1), { clap: ".x" }, { step: 1, velocity: 96 })
  hats.groove(bar(i), bar(i + 1), { hat: "xoxo", openHat: "..x." }, { step: 0.25, velocity: 80 })
}

// The name, the slogan, and the last stroke under it.
const STOP = bar(at.end) + 8
hats.hit(bar(at.end), "crash", 90)
pad.chords(bar(at.end), "G A", { from: "D3", velocity: 72, legato: 1 })
bass.bass(bar(at.end), "G A", { from: "E1", rhythm: "x_______", velocity: 84 })
pluck.arpeggio(bar(at.end), "G A", { from: "D4", pattern: "0 1 2 3 4 3 2 1", step: 0.5, velocity: 68 })
bells.play(bar(at.end), "D6:.25 F#6 A6:1.5", { velocity: 84 })
clap.roll(STOP - 1, STOP, "snare", { first: 40, last: 88, step: 0.25 })
kick.hit(STOP, "kick", 116)
hats.hit(STOP, "crash", 92)
// Eight beats from here reach beat 124, about 59 s: past the last bar, but within the 64 seconds
// of the track.
for (const part of [keys, pad]) part.chords(STOP, "D", { each: 8, from: "D3", velocity: 88, legato: 1 })
bass.bass(STOP, "D", { each: 4, from: "D1", velocity: 100 })
bells.note(STOP, "D6+F#6+A6", 6, { velocity: 90 })

export default score
