// The research desk: a walking piano that steps aside for each title card.
import board from "../../../templates/samples/github-remotion/ink-press/storyboard.json"
import { Score } from "./kit/score.ts"

const FPS = 30
/**
 * Start of each scene in seconds, used twice: for the sections above and, turned into beats, for
 * the music below.
 */
const cuts = board.scenes.map(({ component }) => component.params.props.f0 / FPS)
const score = new Score({
  title: "研墨 Ink and Paper",
  id: "gh-ink-press",
  mood: "bright",
  energy: "rise",
  tempo: 131,
  // With room for an outro after the film's 36 seconds.
  seconds: 43,
  sections: Object.fromEntries(board.scenes.map(({ id }, i) => [id, cuts[i]])),
})
/**
 * The names go by position, with the first scene skipped, so a scene added or moved in the
 * storyboard shifts every name after it. beatAt is passed without its object, so it must work
 * without "this".
 */
const [, CARD, DECK, DETAIL, CARD2, RADAR, CARD3, BRIEF, OUTRO] = cuts.map(score.beatAt)
const END = score.beatAt(1085 / FPS)
/**
 * Turns a frame of the film into a beat; at this tempo a beat is about 13.7 frames. The frame
 * numbers below count from the start of the film and do not follow the storyboard when a cut
 * moves.
 */
const frame = (n: number) => score.beatAt(n / FPS)

const piano = score.part("piano", { level: 0, reverb: 0.4 })
const left = score.part("piano", { level: -4, reverb: 0.3, pan: -0.15 })
const pizzicato = score.part("pizzicato", { level: -3, pan: 0.25 })
const strings = score.part("strings", { level: -9, reverb: 0.6, filter: "highpass=f=140" })
const bass = score.part("uprightBass", { level: -3, reverb: 0.1 })
const bells = score.part("celesta", { level: -4, pan: 0.3, reverb: 0.7 })
const brushes = score.drums("standard", { level: -13, pan: 0.1 })

const CHORDS = ["D", "Bm7", "G", "A"]

/** The walking band, two beats a chord, from one cut to the next. */
function walk(from: number, to: number, velocity: number, isFull: boolean): void {
  // Each pass plays one chord for four beats, and the last is cut to what is left. A rest of half
  // a beat or less is dropped: from 10 to 19 gives 4, 4 and 1 beats, while from 10 to 18.4 gives
  // just two passes. The count starts again with each call, so each walk begins on D.
  for (let i = 0, at = from; at < to - 0.5; i++, at += 4) {
    const each = Math.min(4, to - at)
    const chord = CHORDS[i % 4]
    left.chords(at, chord, { each, from: "F#3", rhythm: ".x_x", velocity: velocity - 12, legato: 0.7 })
    bass.bass(at, chord, { each, from: "E1", rhythm: "x_x_", velocity, legato: 0.8 })
    pizzicato.arpeggio(at, chord, { each, from: "F#4", pattern: "0 1 2 3 2 1 3 2", step: 0.5, velocity: velocity - 10 })
    if (isFull) strings.chords(at, chord, { each, from: "A3", velocity: velocity - 20, legato: 1 })
    brushes.groove(at, at + each, isFull ? { hat: "x.xo", rim: "..x." } : { hat: "x.xo" }, {
      step: 0.5,
      velocity: velocity - 5,
    })
  }
}

/** Everybody stops for a line that is stamped word by word. */
function card(at: number, chord: string, words: string): void {
  left.chords(at, chord, { each: 4, from: "F#3", velocity: 78 })
  bass.bass(at, chord, { each: 4, from: "E1", velocity: 80 })
  // The melody enters 0.3 of a beat late, so the chord is heard first.
  piano.play(at + 0.3, words, { velocity: 88 })
}

// The mark, and the letters that are stamped.
pizzicato.play(frame(2), "A4:.5 D5:.5", { velocity: 70 })
piano.note(frame(22), "D4+A4", 1, { velocity: 84 })
piano.note(frame(27), "F#4+D5", 3, { velocity: 92 })
brushes.roll(frame(36), frame(62), "hat", { first: 40, last: 60, step: 0.5 })
walk(frame(70), CARD, 74, false)
bells.play(frame(124), "D5:.5 F#5 A5:2", { velocity: 80 })
bells.play(frame(204), "D5:1", { velocity: 70 })

card(CARD, "G", "B4:.35 D5 G5:2")
// The deal gets faster; each card is a plucked string.
walk(DECK + 3, DETAIL, 84, true)
for (let k = 0; k < 26; k++) {
  const scale = ["D4", "F#4", "A4", "B4", "D5", "F#5", "A5"]
  // The gap after note k is 4 - 0.1584 * k frames: four at first, about 0.2 before the last of the
  // 26. From k = 26 it would be negative and the notes would run backwards, so a longer run needs
  // a smaller factor.
  pizzicato.note(frame(275 + 48 + 4 * k - 0.0792 * k * (k - 1)), scale[k % 7], 0.3, { velocity: 66 + k })
}
bells.play(frame(275 + 148), "A5:.2 B5 D6 F#6", { velocity: 76 })
bells.note(frame(275 + 176), "D6+A6", 2, { velocity: 92 })

walk(DETAIL, CARD2, 80, true)
// Five notes nine frames apart, at frames 489 to 525.
for (let i = 0; i < 5; i++)
  piano.note(frame(465 + 24 + 9 * i), ["D5", "E5", "F#5", "A5", "D6"][i], 0.7, { velocity: 84 })
card(CARD2, "Em7", "G4:.35 B4 E5:2")
walk(RADAR, CARD3, 84, true)
for (let i = 0; i < 5; i++)
  bells.note(frame(620 + 19 + 12 * i), ["F#5", "A5", "B5", "D6", "F#6"][i], 0.8, { velocity: 86 })
card(CARD3, "A", "E5:.35 C#5 A5:2")
walk(BRIEF, OUTRO, 76, false)
// Four bars of four beats, laid over the lighter walk, which has neither strings nor rim.
piano.play(BRIEF + 2, "F#5:1.5 E5 D5:1 | B4:1.5 D5 E5:1 | F#5:1.5 A5 F#5:1 | E5:4", { velocity: 80 })

// The portrait gathers, and the name comes up.
walk(OUTRO, frame(982), 88, true)
strings.chords(frame(982), "D", { each: END - frame(982) + 8, from: "A3", velocity: 80, legato: 1 })
left.chords(frame(982), "D", { each: 8, from: "F#3", velocity: 88 })
bass.bass(frame(982), "D", { each: 8, from: "D1", velocity: 92 })
// The same two chords that opened the film at frames 22 and 27, now closer together and louder.
piano.note(frame(982), "D4+A4", 1, { velocity: 92 })
piano.note(frame(986), "F#4+D5", 4, { velocity: 96 })
bells.play(frame(998), "A5:1 D6 F#6 A6:6", { velocity: 80 })

export default score
