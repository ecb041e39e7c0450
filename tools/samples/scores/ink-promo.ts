// Zither, bamboo flute and a large drum. Beat 0 is the brush's first touch; seal, pick, change and burst fall on beats,
// because the lengths of the scenes are set so, in both languages.
import { sampleEntries } from "../../../service/scenes/catalog/catalog.ts"
import { enterScratchWorkspace } from "../command.ts"
import { compileFilm } from "../compiled-film.ts"
import { Score } from "./kit/score.ts"

enterScratchWorkspace()
const entry = (await sampleEntries()).find(({ no }) => no === "S108")!
const { index } = await compileFilm(entry, "zh", (_board, settings) => {
  settings.musicFile = ""
})
const sceneOf = (id: string) => index.scenes.find(scene => scene.id === id)!
const touch = sceneOf("title").sentences[0].start

const score = new Score({
  title: "以字作画 Paint With Words",
  mood: "calm",
  energy: "rise",
  tempo: 96,
  firstBeat: touch,
  // With room for an outro.
  seconds: Math.ceil(index.scenes.at(-1)!.end) + 6,
  sections: Object.fromEntries(index.scenes.map(({ id, start }) => [id, start])),
})
const zither = score.part("koto", { level: -1, pan: -0.2, reverb: 0.5 })
const flute = score.part("shakuhachi", { level: -3, pan: 0.25, reverb: 0.6 })
const strings = score.part("slowStrings", { level: -7, reverb: 0.6 })
const bass = score.part("contrabass", { level: -7, reverb: 0.3 })
const harp = score.part("harp", { level: -6, pan: 0.15, reverb: 0.6 })
const drum = score.part("taiko", { level: -2, reverb: 0.5 })

/** The nearest whole beat: the pictures' moments lie within a frame of one. */
const beatOf = (second: number) => Math.round(score.beatAt(second))

// The drop lands and spreads.
const landing = score.beatAt(0.625)
drum.note(landing, "D2", 3, { velocity: 114 })
harp.play(landing, "D6:1/8 A5 G5 E5 D5 A4 G4:2", { velocity: 80, legato: 4 })
strings.chords(landing, "D5", { each: -landing + 4, from: "D3", velocity: 46 })

// Two characters, a phrase for each; then the seal.
zither.play(0, "D4:.5 E4 G4:1 | A4:.5 G4 A4 D5", { velocity: 82, legato: 2.5 })
drum.note(4, "D2", 3, { velocity: 104 })
zither.note(4, "D3+A3+D4", 3, { velocity: 84 })
zither.play(6, "D5:.25 B4 A4 G4 E4 D4:1.5", { velocity: 64, legato: 3 })

// The first words, and the line of the poem, which nothing covers.
const painting = beatOf(sceneOf("painting").start)
const read = sceneOf("painting").sentences[1]
const [line, opening] = [beatOf(read.start), beatOf(read.end)]
strings.chords(painting, "Em7 G6", { each: (opening - painting) / 2, from: "D3", velocity: 44 })
harp.arpeggio(painting, "Em7", { each: line - painting, step: 1, pattern: "0 2 3 1", from: "E3", velocity: 52 })
zither.arpeggio(line, "G6", { each: opening - line, step: 1, pattern: "0 2", from: "G3", velocity: 52, legato: 2 })

// The painting opens.
harp.play(opening, "D4:1/8 E4 G4 A4 B4 D5 E5 G5 A5 B5 D6:2", { velocity: 66, legato: 4 })
drum.note(opening, "G2", 3, { velocity: 70 })
flute.play(opening + 0.5, "B4:.5 D5 E5:2", { velocity: 70 })

// The hand picks, the card opens, the word changes.
const edit = sceneOf("edit")
const [hand, change] = [beatOf(edit.sentences[0].start), beatOf(edit.sentences[2].start)]
strings.chords(opening, "G6 Em7 Asus4", { each: (change - opening) / 3, from: "D3", velocity: 46 })
zither.arpeggio(hand, "Em7 Asus4", { each: 4, step: 0.5, pattern: "0 2 1 3", from: "E3", velocity: 58, legato: 2 })
harp.note(hand + 2, "E6", 2, { velocity: 70 })
harp.note(hand + 4, "B5+E6", 2, { velocity: 66 })

// Moon to sun: the only major chord so far.
const burst = beatOf(sceneOf("finale").start)
drum.note(change, "D2", 3, { velocity: 100 })
strings.chords(change, "D6 G6 Asus4", { each: (burst - change) / 3, from: "D3", velocity: 66 })
bass.bass(change, "D G A", { each: (burst - change) / 3, velocity: 76 })
zither.play(change, "D4:1/8 F#4 A4 B4 D5 F#5 A5:1.25", { velocity: 76, legato: 4 })
flute.play(change + 1, "F#5:.5 E5 D5 B4 | A4:1 B4:.5 D5", { velocity: 78 })
for (let i = 0; i < 8; i++) drum.note(burst - 2 + i / 4, "D2", 0.5, { velocity: 34 + 8 * i })

// Written fast; seal, tagline and name two beats apart.
drum.note(burst, "D2", 3, { velocity: 116 })
zither.play(burst, "D4:.25 E4 G4 A4 | B4 D5 E5 G5", { velocity: 84, legato: 2.5 })
strings.chords(burst, "Bm7:2 G6:2 Asus4:2 D6:6", { from: "D3", velocity: 66 })
bass.bass(burst, "B:2 G:2 A:2 D:6", { velocity: 80 })
drum.note(burst + 2, "D2", 3, { velocity: 112 })
zither.note(burst + 2, "D3+A3+D4+A4", 2, { velocity: 88 })
flute.play(burst + 4, "D5:.5 E5 G5 A5 | F#5:3", { velocity: 80 })
harp.play(burst + 6, "D4:1/8 F#4 A4 B4 D5 F#5 A5 D6:4", { velocity: 68, legato: 4 })
drum.note(burst + 6, "D2", 4, { velocity: 84 })
strings.swell(burst + 9, burst + 12, 1, 0)

export default score
