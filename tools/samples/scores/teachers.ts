// The teachers' film: piano and strings in D major. Each chapter begins anew with its beat 0, as in the scenes; both
// cuts have the same music, with a longer second chapter in English.
import board from "../../../templates/samples/quenlomir-promos/teachers/storyboard.json"
import { Score } from "./kit/score.ts"

const FPS = 30

/** `voiceEnd` is the second at which the voice of chapter 2 falls silent, counted from the chapter's start. */
export function compose({ scenes }: Pick<typeof board, "scenes">, title: string, voiceEnd: number): Score {
  const frames = scenes.map(({ duration }) => Math.ceil(duration.seconds * FPS))
  const starts = frames.map((_, i) => frames.slice(0, i).reduce((sum, count) => sum + count, 0) / FPS)
  const seconds = (starts.at(-1) ?? 0) + frames.at(-1)! / FPS
  const score = new Score({
    title,
    mood: "calm",
    energy: "flat",
    tempo: 76,
    // With room for an outro.
    seconds: Math.ceil(seconds) + 6,
    sections: Object.fromEntries(scenes.map(({ id }, i) => [id, starts[i]])),
  })
  const startOf = (id: string) => Math.round(score.beatAt(starts[scenes.findIndex(scene => scene.id === id)]))
  const [DROP, VOICE, SOURCE, LIVE, MARK] = ["s01-drop", "s02a-card", "s03-source", "s04-live", "s05-mark"].map(startOf)

  const piano = score.part("piano", { level: 0, reverb: 0.5 })
  const leftHand = score.part("piano", { level: -5, reverb: 0.4 })
  const strings = score.part("slowStrings", { level: -6, pan: 0.15, reverb: 0.7, filter: "highpass=f=140" })
  const plucked = score.part("pizzicato", { level: -4, pan: -0.25, reverb: 0.5 })
  const bells = score.part("celesta", { level: -4, pan: 0.25, reverb: 0.7 })
  const eraser = score.drums("standard", { level: -15, pan: 0.1 })

  /** Strings and a walking left hand; a chord has eight beats, if it names no others. */
  function ground(at: number, chords: string, velocity = 62): void {
    strings.chords(at, chords, { each: 8, from: "A3", velocity: velocity - 4, legato: 1 })
    leftHand.bass(at, chords, { each: 8, from: "A1", rhythm: "x_______", velocity: velocity + 6 })
    leftHand.arpeggio(at, chords, {
      each: 8,
      from: "F#3",
      pattern: "- 0 2 1 3 1 2 1",
      velocity: velocity - 8,
      legato: 1.6,
    })
  }

  /** The title is written, and the number is struck like a clock. */
  function card(at: number, chord: string, signature: string): void {
    strings.chords(at, chord, { each: 4, from: "A3", velocity: 56, legato: 1 })
    leftHand.bass(at, chord, { each: 4, from: "A1", velocity: 74 })
    piano.play(at, signature, { velocity: 78 })
  }

  /** The board is wiped before the next chapter. */
  const wipe = (next: number) => eraser.roll(next - 1.3, next, "shaker", { first: 70, last: 45, step: 0.125 })

  // The question is asked and struck out; the answer rises.
  piano.play(DROP, "F#4:.5 A4 D5:.75 -:.25 E5:.5 D5", { velocity: 74 })
  strings.chords(DROP, "D:3 Bm7:3", { from: "A3", velocity: 50, legato: 1 })
  leftHand.bass(DROP, "D:3 Bm7:3", { from: "A1", velocity: 68 })
  piano.play(DROP + 3, "D5:.25 E5 F#5 A5:1.5", { velocity: 82 })
  card(DROP + 6, "G:2 A:2", "D5:.5 G5 B5:1 A5:2")
  for (const [beat, pitch] of [
    [7, "D5"],
    [7.5, "E5"],
    [8, "G5"],
  ] as const)
    plucked.note(DROP + beat, pitch, 1)
  ground(DROP + 10, "D:6 Bm7:8 G:2 A:2")
  bells.play(DROP + 11.9, "A5:.25 D6 F#6:1.5", { velocity: 84 })
  // A tone for each tile.
  for (const [beat, pitch] of [
    [15.9, "D5"],
    [16.55, "F#5"],
    [17.2, "A5"],
    [17.85, "D6"],
  ] as const) {
    plucked.note(DROP + beat, pitch, 1, { velocity: 92 })
  }
  piano.play(DROP + 19, "F#5:.5 E5 D5 A4 | B4:.5 D5 E5:1.5 F#5:.5 | D5:2 C#5", { velocity: 80 })
  wipe(VOICE)

  // Under the voice there is little; the tune comes when it is silent.
  card(VOICE, "D", "F#5:.5 A5 D6:2.5")
  const silent = Math.ceil(score.beatAt(voiceEnd))
  const isLong = SOURCE - VOICE > 28
  ground(VOICE + 5, isLong ? "Bm7:7 G:8 Em7:6 A:4 D:2" : "Bm7:7 G:8 A:6 D:2", 44)
  piano.play(VOICE + silent + 1, "A4:.5 D5 E5 F#5 | A5:1.5 F#5:.5 E5:2", { velocity: 76 })
  wipe(SOURCE)

  card(SOURCE, "G", "D5:.5 G5 B5:2.5")
  ground(SOURCE + 4, "D:8 Em7:4 G:2 A:2 D:4")
  for (const [beat, pitches] of [
    [7, "F#5+A5"],
    [8.6, "A5+D6"],
    [10.2, "D6+F#6"],
  ] as const) {
    bells.note(SOURCE + beat, pitches, 2, { velocity: 84 })
  }
  // What isn't found stays a question.
  plucked.play(SOURCE + 12.2, "E5:.5 A#4:1.5", { velocity: 92 })
  piano.play(SOURCE + 16.9, "F#5:.5 E5 D5 A4 | B4:.5 D5 E5 F#5 | D5:2", { velocity: 82 })
  wipe(LIVE)

  card(LIVE, "Bm", "F#5:.5 B5 D6:2.5")
  ground(LIVE + 5, "D:4", 66)
  piano.play(LIVE + 5, "A4:.5 D5 F#5 A5 | G5:.5 F#5 E5 D5", { velocity: 84 })
  // The film is dragged, held, and moved by single frames.
  strings.chords(LIVE + 9, "Em7:3", { from: "A3", velocity: 46, legato: 1 })
  plucked.play(LIVE + 9.25, "B4:.25 D5 E5 G5 B5:.5 G5:.25 E5 D5", { velocity: 70 })
  for (const beat of [13, 13.75]) bells.note(LIVE + beat, "A5", 0.7, { velocity: 90 })
  ground(LIVE + 14.6, "D:3.4 G:2 A:2 D:2", 68)
  piano.play(LIVE + 14.6, "A4:.5 D5 F#5 A5 | B5:1 A5:.5 F#5 | G5:.5 F#5 E5 D5 | E5:1 D5:1", { velocity: 88 })
  wipe(MARK)

  // A tone for each bar of the mark, the key, the name, and the promise.
  for (const [beat, pitch] of [
    [0.15, "D5"],
    [0.85, "A5"],
    [1.55, "D6"],
  ] as const) {
    plucked.note(MARK + beat, pitch, 1, { velocity: 92 })
  }
  strings.chords(MARK, "G:2.5 D:13", { from: "A3", velocity: 64, legato: 1 })
  leftHand.bass(MARK, "G:2.5 D:13", { from: "A1", velocity: 78 })
  bells.note(MARK + 2.4, "F#6", 3, { velocity: 92 })
  piano.play(MARK + 3.9, "F#5:.5 E5 D5 A4:.75 D5+F#5+A5:8", { velocity: 80 })
  strings.swell(MARK + 8, MARK + 13, 1, 0)
  return score
}

export default compose(board, "黑板 Chalkboard", 16.6)
