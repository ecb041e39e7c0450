// The film for story-tellers, both cuts: a waltz whose bars last two seconds, so that every chapter begins on one.
// One small light has one small voice; her friends bring the band.
import board from "../../../templates/samples/quenlomir-promos/stories-en/storyboard.json"
import { Score } from "./kit/score.ts"

/**
 * Here the storyboard gives its starts in seconds, so no frame rate is needed.
 */
const starts = board.scenes.map(({ id, component }) => ({ id, second: component.params.props.t0 }))
const score = new Score({
  title: "第二个月亮 The Second Moon",
  mood: "calm",
  energy: "build-drop",
  tempo: 90,
  beatsPerBar: 3,
  // With room for an outro after the longer cut's 82 seconds.
  seconds: 88,
  sections: Object.fromEntries(starts.map(({ id, second }) => [id, second])),
})
const { bar, beatAt } = score
/**
 * At 90 beats a minute and three beats to a bar, second 20 is beat 30 and so bar 10. Rounding puts
 * a start that is slightly off onto the nearest bar line. The names follow the order of the
 * storyboard's first five scenes.
 */
const [WRITE, SCENES, STYLES, MUSIC, EXPORT] = starts.map(({ second }) => Math.round(beatAt(second) / 3))

const box = score.part("musicBox", { level: -1, reverb: 0.6 })
const harp = score.part("harp", { level: -7, pan: -0.25, reverb: 0.5 })
const flute = score.part("flute", { level: -3, pan: 0.1, reverb: 0.6 })
const cello = score.part("cello", { level: -4, pan: 0.2, reverb: 0.5 })
const strings = score.part("slowStrings", { level: -8, reverb: 0.6, filter: "highpass=f=140" })
const choir = score.part("choir", { level: -11, reverb: 0.8, filter: "highpass=f=200" })
const horn = score.part("horn", { level: -7, pan: -0.15, reverb: 0.6 })
const pizzicato = score.part("pizzicato", { level: -8, pan: 0.15, reverb: 0.4 })
const bass = score.part("contrabass", { level: -6, reverb: 0.3 })
const bells = score.part("celesta", { level: -5, pan: 0.3, reverb: 0.7 })
const plucked = score.part("harpsichord", { level: -3, pan: -0.1, reverb: 0.4 })
const chip = score.part("squareLead", { level: -6, reverb: 0.15, filter: "lowpass=f=5200" })
const wood = score.part("marimba", { level: -3, pan: 0.1, reverb: 0.35 })
const drums = score.drums("orchestra", { level: -16, reverb: 0.5 })

/** Her tune: a small step up, and a look further up. */
const LIGHT = "F#5:1 A5 D6 | C#6:2 A5:1"
/**
 * Two bars long, like LIGHT, so that it can follow two bars later, or be joined to it for a
 * four-bar phrase.
 */
const ANSWER = "B5:1 A5 G5 | F#5:2 E5:1"

/**
 * The music box begins alone. The harp joins after two bars and the strings one bar later, so the
 * strings' chords leave out the harp's first one: that keeps D, G and A on the same bars in both.
 */
function write(): void {
  box.play(bar(WRITE), LIGHT, { velocity: 62 })
  box.play(bar(WRITE + 2), ANSWER, { velocity: 66 })
  harp.arpeggio(bar(WRITE + 2), "G D/F# D G A", { from: "D3", pattern: "0 2 4 3 2 1", velocity: 62 })
  strings.chords(bar(WRITE + 3), "D D G A", { from: "A3", velocity: 54, legato: 1 })
  strings.swell(bar(WRITE + 3), bar(WRITE + 5), 0.3, 0.9)
  box.play(bar(WRITE + 4), "F#5:1 A5 D6 | E6:2 D6:1 | C#6:3", { velocity: 74 })
}

function scenes(): void {
  const road = "D A/C# Bm F#m G D/F# A"
  waltz(SCENES, road, 68)
  // She flies.
  flute.play(bar(SCENES), "A5:1 D6 F#6 | E6:2 C#6:1 | D6:1 B5 F#5 | A5:3", { velocity: 84 })
  // One scene after the other begins to move.
  for (const [i, name] of ["G5", "B5", "D6", "F#6"].entries()) {
    // These follow the picture and not the bars: seconds 22.2, 23.3, 24.4 and 25.5, turned into
    // beats.
    bells.play(beatAt(22.2 + 1.1 * i), `${name}:.5 A6:1`, { velocity: 70 })
  }
  flute.play(bar(SCENES + 5), "F#5:1 A5 D6 | E6:1 D6 C#6", { velocity: 80 })
}

function styles(): void {
  // The clouds come.
  strings.chords(bar(STYLES), "Bm G", { from: "F#3", velocity: 64, legato: 1 })
  bass.bass(bar(STYLES), "Bm G", { from: "E1", velocity: 62 })
  cello.play(bar(STYLES), "F#4:2 E4:1 | D4:1 C#4 B3", { velocity: 84 })
  // Then every style has its own player.
  const [line, pixel, paper, ink] = [32, 34.667, 38, 41.333].map(second => Math.round(beatAt(second)))
  // The four styles start on beats 48, 52, 57 and 62. The ground runs for 18 beats from the first,
  // and the solo parts repeat its chords from where they enter: D begins at beat 56, so the chip
  // has one beat of it, and the marimba's section the remaining three before G. A length changed
  // here must be changed in those parts too.
  const ground = "Em:2 Bm:2 G:2 A:2 D:4 G:2 Bm:2 A:2"
  strings.chords(line, ground, { from: "F#3", velocity: 56, legato: 1 })
  bass.bass(line, ground, { from: "E1", velocity: 54 })
  plucked.arpeggio(line, "Em:2 Bm:2", { from: "B4", pattern: "0 1 2 3", velocity: 82 })
  plucked.play(line, "E5:2 D5", { velocity: 70 })
  // Eight steps of a quarter beat fill the two beats of G or A; the single beat of D has room for
  // four.
  chip.arpeggio(pixel, "G:2 A:2 D:1", { from: "G4", pattern: "0 1 2 3 2 1 4 2", step: 0.25, velocity: 78, legato: 0.7 })
  chip.bass(pixel, "G:2 A:2 D:1", { from: "G2", rhythm: "xx", velocity: 78, legato: 0.6 })
  wood.play(paper, "F#5:.5 D5 A5 F#5 D6 A5 | G5:.5 B5 D6 B5", { velocity: 86 })
  pizzicato.chords(paper, "D:3 G:2", { from: "F#3", rhythm: "x_x_x_", velocity: 74 })
  flute.play(ink, "F#5:1 E5 D5 C#5:1", { velocity: 74 })
  harp.arpeggio(ink, "Bm:2 A:2", { from: "B2", pattern: "0 2 4 5", velocity: 60 })
}

function music(): void {
  // Back in the dark grass she calls, and is answered.
  strings.chords(bar(MUSIC), "Bm G", { from: "F#3", velocity: 50, legato: 1 })
  box.play(bar(MUSIC) + 1, "F#5:1 A5", { velocity: 70 })
  const answers = ["D6", "A5", "F#6", "E6", "B5", "D6", "A6", "F#6", "C#6", "E6", "A5", "D6"]
  for (const [i, name] of answers.entries()) {
    // The square root crowds the calls together. The second comes 0.69 seconds after the first,
    // the last only 0.11 after the one before it, at about second 48.5. Bells and music box take
    // turns, and the velocity climbs from 62 to 84.
    const at = beatAt(46.2 + 2.4 * Math.sqrt(i / answers.length))
    ;(i % 2 ? bells : box).note(at, name, 1, { velocity: 62 + 2 * i })
  }
  // They rise.
  harp.arpeggio(bar(MUSIC + 2), "G A Bm", {
    from: "G2",
    pattern: "0 1 2 3 4 5 6 7 8 9 10 11",
    step: 0.25,
    velocity: 80,
  })
  strings.chords(bar(MUSIC + 2), "G A Bm", { from: "A3", velocity: 78, legato: 1 })
  // The swell covers the three bars of G, A and Bm and peaks on the bar line where the tutti
  // enters.
  strings.swell(bar(MUSIC + 2), bar(MUSIC + 5), 0.35, 1)
  bass.bass(bar(MUSIC + 2), "G A Bm", { from: "E1", velocity: 72 })
  horn.play(bar(MUSIC + 3), "A3:1 C#4 E4 | F#4:2 A4:1", { velocity: 80 })
  // One bar of three beats in steps of an eighth of a beat: 24 strokes that grow from 20 to 70.
  drums.roll(bar(MUSIC + 4), bar(MUSIC + 5), "crash", { first: 20, last: 70, step: 0.125 })
  // The moon is round.
  tutti(MUSIC + 5, "D A/C# G", `${LIGHT} | B5:1 D6 F#6`, 100)
}

/**
 * The bars are counted from EXPORT: two of tutti, four quiet ones, one for the folding, two of
 * tutti again, and three on a held D. Moving one section means moving those after it.
 */
function exporting(): void {
  tutti(EXPORT, "D/F# G", "E6:2 D6:1 | B5:1 A5 G5", 88)
  // The page draws back, and the whole fable is read once more.
  const quiet = "D A/C# G A"
  harp.arpeggio(bar(EXPORT + 2), quiet, { from: "D3", pattern: "0 2 4 3 2 1", velocity: 62 })
  strings.chords(bar(EXPORT + 2), quiet, { from: "A3", velocity: 56, legato: 1 })
  strings.swell(bar(EXPORT + 2), bar(EXPORT + 2) + 1, 1, 0.6)
  // Tune and answer together last four bars, as long as the four quiet chords.
  box.play(bar(EXPORT + 2), `${LIGHT} | ${ANSWER}`, { velocity: 72 })
  // Three bars, the key, the name.
  const folding = beatAt(70.667)
  strings.chords(bar(EXPORT + 6), "G", { from: "A3", velocity: 66, legato: 1 })
  // The bells enter at the film's second 70.667, which is beat 106, the second beat of a bar,
  // while strings and bass hold G from a bar line.
  bells.play(folding, "B5:.5 D6 F#6 A6", { velocity: 74 })
  bass.bass(bar(EXPORT + 6), "G", { from: "E1", velocity: 64 })
  tutti(EXPORT + 7, "D G", "F#5:1 A5 D6 | B5:2 A5:1", 84)
  strings.chords(bar(EXPORT + 9), "D:9", { from: "A3", velocity: 64, legato: 1 })
  // Nine beats of D are three bars, and the strings fade over the last two. The music box plays
  // its six beats in the same two bars, so it is heard as they vanish.
  strings.swell(bar(EXPORT + 10), bar(EXPORT + 12), 0.8, 0)
  bass.note(bar(EXPORT + 9), "D2", 6, { velocity: 60 })
  harp.play(bar(EXPORT + 9), "D3:.5 A3 D4 F#4 A4 D5", { velocity: 68 })
  // The small voice has the last word.
  box.play(bar(EXPORT + 10), "F#5:1 A5 D6:4", { velocity: 62 })
}

/** Bass on the first beat, a pluck on the other two, a harp that turns. */
function waltz(from: number, chords: string, velocity: number): void {
  // Six marks stand for the three beats of a bar, half a beat each, so ..x.x. plucks on the second
  // and third.
  bass.bass(bar(from), chords, { from: "E1", rhythm: "x_____", velocity: velocity - 4 })
  pizzicato.chords(bar(from), chords, { from: "A3", rhythm: "..x.x.", velocity })
  harp.arpeggio(bar(from), chords, { from: "D3", pattern: "0 2 4 3 2 1", velocity: velocity - 8 })
  strings.chords(bar(from), chords, { from: "A3", velocity: velocity - 10, legato: 1 })
}

/**
 * `from` is a bar number, not a beat, and the tune should fill as many bars as there are chords.
 * `velocity` is that of the flute, and the rest is set below it so that the melody stays in front.
 * At 100 the music box has 94, the cello 90 an octave lower, the choir 88, the crash 80 and the
 * horn 78. waltz receives 90 and lowers it again, which leaves its strings at 80.
 */
function tutti(from: number, chords: string, tune: string, velocity: number): void {
  waltz(from, chords, velocity - 10)
  choir.chords(bar(from), chords, { from: "D4", velocity: velocity - 12, legato: 1 })
  horn.chords(bar(from), chords, { from: "D3", velocity: velocity - 22, legato: 1 })
  flute.play(bar(from), tune, { velocity })
  box.play(bar(from), tune, { velocity: velocity - 6 })
  cello.play(bar(from), tune, { transpose: -12, velocity: velocity - 10 })
  drums.hit(bar(from), "crash", velocity - 20)
}

// The chapters share the parts above but place their notes by absolute bars or seconds, so none
// depends on where another ended. They run as the module loads, before the score is exported.
for (const chapter of [write, scenes, styles, music, exporting]) chapter()

export default score
