// The crow and the pitcher: a small tune that wilts, tries, and comes home; the xylophone climbs a step with each stone.
// Its times are those of the compiled film, so it is recorded again whenever the narration changes.
import type { SceneInput } from "@quenlomir/scene"
import { sampleEntries } from "../../../service/scenes/catalog/catalog.ts"
import { cues, dropTimes } from "../../../templates/samples/kids-crow-water/kit.tsx"
import { enterScratchWorkspace } from "../command.ts"
import { compileFilm } from "../compiled-film.ts"
import { sequence } from "./kit/notation.ts"
import type { Part, Touch } from "./kit/part.ts"
import { Score } from "./kit/score.ts"

enterScratchWorkspace()
const entry = (await sampleEntries()).find(({ no }) => no === "S115")!
/**
 * The index holds each scene's start and end in seconds of the film, along with its frames and
 * spoken sentences. Everything below is placed by it.
 */
const { index } = await compileFilm(entry, "zh", (_board, settings) => {
  settings.musicFile = ""
})

// At 60 a beat is a second. Each shot fits whole bars into its own length, at about 100 steps a minute.
const score = new Score({
  title: "乌鸦喝水 The Crow and the Pitcher",
  mood: "bright",
  energy: "rise",
  tempo: 60,
  // With room for an outro.
  seconds: Math.ceil(index.scenes.at(-1)!.end) + 6,
  sections: Object.fromEntries(index.scenes.map(({ id, start }) => [id, start])),
})
const flute = score.part("flute", { level: -3, pan: -0.15, reverb: 0.45 })
const bassoon = score.part("bassoon", { level: -3, pan: 0.15 })
const guitar = score.part("nylonGuitar", { level: -5, pan: -0.3 })
const bass = score.part("pizzicato", { level: -6, pan: 0.2 })
const bells = score.part("celesta", { level: -2, pan: 0.3, reverb: 0.6 })
const xylophone = score.part("xylophone", { level: 5, reverb: 0.4 })

/** A shot's cues as the picture finds them, in seconds of the film. */
function shot(id: string) {
  const { start: from, end: to, startFrame, endFrame, sentences } = index.scenes.find(scene => scene.id === id)!
  // cues works in the shot's own time, so the sentences are moved back by the shot's start and the
  // results moved forward again: in a shot that starts at 20, a sentence at 23.5 goes in as 3.5.
  // The cast hides that only these few fields are filled, so the compiler will not object if cues
  // comes to need another.
  const kit = cues({
    frame: 0,
    fps: index.fps,
    durationInFrames: endFrame - startFrame,
    sentences: sentences.map(({ text, start, end }) => ({ text, start: start - from, end: end - from })),
    layout: { content: {} },
  } as unknown as SceneInput)
  function at(phrase: string, occurrence = 0): number {
    // The -1 is a fallback no real time can equal. When the narration no longer contains the
    // phrase, the script stops here instead of setting a note at the wrong moment. Occurrences
    // count from zero.
    const second = kit.at(phrase, -1, occurrence)
    if (second < 0) throw new Error(`"${phrase}" is not said in ${id}`)
    return from + second
  }
  return { from, to, kit, at, sentence: (i: number) => from + kit.start(i) }
}

/** A phrase stretched to fill its time. */
function fit(part: Part, from: number, to: number, phrase: string, touch?: Touch): void {
  // Offsets and lengths are scaled by the same step, rests included. A phrase of 8 beats over 10
  // seconds has a step of 1.25, so a half-beat note at offset 2 starts 2.5 seconds in and lasts
  // 0.625.
  const { items, beats } = sequence(phrase, 1)
  const step = (to - from) / beats
  for (const { offset, name, beats: length } of items) part.note(from + offset * step, name, length * step, touch)
}

/** Guitar and bass, two steps to a chord. */
function accompany(from: number, to: number, chords: string, velocity = 70): void {
  // The number of chords decides their length: four over 8 seconds get 2 seconds each, with guitar
  // notes 0.5 apart. The names must be parted by single spaces, since a double one would count as
  // a further chord.
  const each = (to - from) / chords.split(" ").length
  guitar.arpeggio(from, chords, { each, step: each / 4, pattern: "0 2 1 2", legato: 1.8, velocity })
  bass.bass(from, chords, { each, from: "F2", velocity })
}

/**
 * CALL and ANSWER are eight beats each and the chord lines under them four chords each, two beats
 * to a chord. Any phrase added to one side needs its chords on the other, as fit and accompany
 * stretch separately and would otherwise drift apart.
 */
const CALL = "E5:.5 G5 G5:1 A5:.5 G5 E5:1 | D5:.5 E5 G5 E5 D5:2"
const ANSWER = "E5:.5 G5 A5:1 C6:.5 A5 G5:1 | E5:.5 G5 D5 E5 C5:2"
const UNDER_CALL = "C Am G G"
const UNDER_ANSWER = "C F G C"
/**
 * Goes through play and not fit, so its lengths stay as written, 0.11 of a second a note, however
 * long the shot is.
 */
const GLITTER = "C6:.11 E6 G6 C7:1"

const open = shot("open")
const title = open.at("乌鸦喝水")
accompany(open.from, title, `${UNDER_CALL} F G`)
fit(flute, open.from, title, `${CALL} | C5:.5 D5 E5:1 G5:1.5 -:.5`)
bells.play(open.at("怎么办"), "D6:.2 G6:.8", { velocity: 60 })
bells.play(title, GLITTER)
accompany(title, open.to, "C F C")
fit(flute, title, open.to, "C6:1.5 A5:.5 G5 A5 G5 D5 C5:2")

const heat = shot("heat")
// The guitar plays without the bass here. Its 24 steps match the 24 beats of the bassoon phrase
// below, so both move together over the whole shot.
guitar.arpeggio(heat.from, "Am Am Dm Am Dm E", {
  each: (heat.to - heat.from) / 6,
  step: (heat.to - heat.from) / 24,
  legato: 2,
  velocity: 62,
})
fit(bassoon, heat.from, heat.to, "-:2 E3:1 A3 C4:2 B3:1 A3 | F3:1 A3 D4 C4 A3:3 -:1 | D4:1 C4 B3 A3 G#3:3 -:1", {
  velocity: 68,
})

const find = shot("find")
const setOff = find.sentence(2)
accompany(find.from, setOff, "F F C Dm G", 62)
bells.play(find.at("瓶子"), "A5:.15 C6:1", { velocity: 65 })
bells.play(find.at("有水"), "G5:.11 B5 D6 G6:1")
accompany(setOff, find.to, UNDER_CALL)
fit(flute, setOff, find.to, CALL)

const reach = shot("reach")
const [stretch, fail] = [reach.at("伸呀伸"), reach.at("够不到")]
accompany(reach.from, fail, "Am Am F F Dm Dm E E", 62)
// Pairs of notes with a rest after each, nine beats between the two phrases. The chords above have
// been going since the start of the shot and stop at the failure, which leaves the bassoon to sink
// alone.
fit(bassoon, stretch, fail, "E3 A3 - F3 B3 - G#3 D4 -", { legato: 0.7 })
fit(bassoon, fail, reach.to, "C4 B3 Bb3 A3:3")

const push = shot("push")
const [heave, still] = [push.at("嘿"), push.sentence(2)]
fit(bass, push.from, heave, "A2 E3 A2 E3 A2 B2 C3 D3", { legato: 0.6 })
/**
 * About 0.698 of a second from one shove to the next.
 */
const SHOVE_SECONDS = (2 * Math.PI) / 9
// Strikes from the shout until the third sentence starts, that moment excluded: a span of 3
// seconds gets five shoves.
for (let second = heave; second < still; second += SHOVE_SECONDS) {
  bassoon.note(second, "E2+E3", 0.35, { velocity: 95 })
  guitar.note(second, "E3+G#3+B3", 0.35, { velocity: 85 })
}
// A pause of 0.3 seconds follows the last possible shove; the guitar below starts from the same
// point and splits the remaining time between its two chords.
fit(bassoon, still + 0.3, push.to, "F3 E3 D3 B2 A2:3 -:1", { velocity: 70 })
guitar.chords(still + 0.3, "Dm Am", { each: (push.to - still - 0.3) / 2, velocity: 55 })

const think = shot("think")
const [pebbles, idea] = [think.at("小石子"), think.at("有办法")]
// Both this phrase and the flute's are 14 beats long, so they share one step and the flute enters
// on the third beat of the bass.
fit(bass, think.from, pebbles, "A2 - E3 - C3 - E3 - A2 - E3 - D3 E3")
fit(flute, think.from, pebbles, "-:2 E5:1 A5 -:4 E5:1 B5 -:4", { legato: 0.5, velocity: 65 })
bells.play(pebbles, "A6:.15 F6 C7 A6:1", { velocity: 62 })
accompany(pebbles, idea, "F Dm G G7")
bells.play(idea, GLITTER, { velocity: 95 })
accompany(idea, think.to, "C C", 80)

// Each stone brings the next note of the scale, and a chord that holds it.
const stones = shot("stones")
/**
 * dropTimes counts from the start of the shot, hence the added start. STEPS and UNDER_STEPS hold
 * eight entries, so there may be at most eight drops, and at least one for the accompaniment
 * before the first.
 */
const drops = dropTimes(stones.kit).map(second => stones.from + second)
const STEPS = ["C5", "D5", "E5", "F5", "G5", "A5", "B5", "C6"]
const UNDER_STEPS = ["C", "G", "C", "F", "C", "F", "G", "C"]
accompany(stones.from, drops[0], "C Am F G", 58)
for (const [i, drop] of drops.entries()) {
  xylophone.note(drop, STEPS[i], 0.6, { velocity: 100 + 2 * i })
  const until = drops[i + 1] ?? stones.to
  // Repeats the chord about every 1.3 seconds until the next drop, or the end of the shot after
  // the last. A gap of 4 seconds gives three rounds of 1.33, and a gap of 0.5 would round to zero,
  // which the minimum of one prevents.
  const rounds = Math.max(1, Math.round((until - drop) / 1.3))
  accompany(drop, until, Array(rounds).fill(UNDER_STEPS[i]).join(" "), 58)
}

const drink = shot("drink")
accompany(drink.from, drink.to, `${UNDER_CALL} ${UNDER_ANSWER} F G`, 76)
// Twenty beats over the ten chords above, again two beats to a chord.
fit(flute, drink.from, drink.to, `${CALL} | ${ANSWER} | A4:.5 C5 D5 E5 G5:2`)
bells.play(drink.at("瓶口"), "G6:.11 B6 D7:1", { velocity: 70 })
// The word is said twice, and each time gets its own gulp; with only one left in the narration,
// the second lookup would throw.
for (const gulp of [0, 1]) bassoon.play(drink.at("咕咚", gulp), "G3:.16 C3:.3", { legato: 0.7 })
bells.play(drink.at("清凉"), "C7:.12 A6 G6 E6 D6 C6:1", { velocity: 62 })

const end = shot("end")
const moral = end.at("办法总比困难多")
/**
 * The closing chord falls two seconds before the end of the film. The flute stops with the
 * picture, while guitar and bells last a second longer. The moral has to start before this point,
 * because the phrase below is fitted between the two.
 */
const lastChord = end.to - 2
accompany(end.from, moral, `${UNDER_CALL} F G`, 74)
fit(flute, end.from, moral, `${CALL} | C5:.5 D5 E5:1 D5:1.5 -:.5`)
bells.play(end.at("动动脑筋"), "G6:.15 D7:1", { velocity: 65 })
bells.play(moral, "C6:.11 D6 E6 G6 A6 C7 E7:1")
accompany(moral, lastChord, "C F G", 80)
fit(flute, moral, lastChord, "E5:.5 G5 A5:1 C6:.5 A5 G5:1 E5:.5 G5 D5 E5", { velocity: 90 })
flute.note(lastChord, "C5", 2)
guitar.note(lastChord, "C3+G3+C4+E4", 3)
bass.note(lastChord, "C3")
bells.note(lastChord, "C6+E6+G6", 3, { velocity: 65 })

export default score
