// A lullaby for a music box. It wakes with the toy's eyes, plays along with the letters, cards and stars, and comes home.
// Its times are those of the compiled film, so it is recorded again whenever the narration changes.
import type { SceneInput } from "@quenlomir/scene"
import { sampleEntries } from "../../../service/scenes/catalog/catalog.ts"
import { cues } from "../../../templates/samples/promo-ai-toy/kit.tsx"
import storyboard from "../../../templates/samples/promo-ai-toy/storyboard.json" with { type: "json" }
import { enterScratchWorkspace } from "../command.ts"
import { compileFilm } from "../compiled-film.ts"
import { sequence } from "./kit/notation.ts"
import type { Part, Touch } from "./kit/part.ts"
import { Score } from "./kit/score.ts"

enterScratchWorkspace()
const entry = (await sampleEntries()).find(({ no }) => no === "S116")!
const { index } = await compileFilm(entry, "zh", (_board, settings) => {
  settings.musicFile = ""
})

// At 60 a beat is a second. Each shot fits whole bars of three into its own length.
const score = new Score({
  title: "我在呢 I Am Here",
  mood: "calm",
  energy: "rise",
  tempo: 60,
  // With room for an outro.
  seconds: Math.ceil(index.scenes.at(-1)!.end) + 6,
  sections: Object.fromEntries(index.scenes.map(({ id, start }) => [id, start])),
})
const box = score.part("musicBox", { level: 0, pan: 0.1, reverb: 0.5 })
const harp = score.part("harp", { level: -5, pan: -0.25, reverb: 0.4 })
const strings = score.part("slowStrings", { level: -9, reverb: 0.5 })
const bass = score.part("pizzicato", { level: -8, pan: 0.15 })
const clarinet = score.part("clarinet", { level: -6, pan: -0.1, reverb: 0.4 })
const bells = score.part("celesta", { level: -3, pan: 0.3, reverb: 0.6 })

/** A shot's cues as the picture finds them, in seconds of the film. */
function shot(id: string) {
  const { start: from, end: to, startFrame, endFrame, sentences } = index.scenes.find(scene => scene.id === id)!
  const kit = cues({
    frame: 0,
    fps: index.fps,
    durationInFrames: endFrame - startFrame,
    sentences: sentences.map(({ text, start, end }) => ({ text, start: start - from, end: end - from })),
    layout: { content: {} },
  } as unknown as SceneInput)
  function at(phrase: string): number {
    const second = kit.at(phrase, -1)
    if (second < 0) throw new Error(`"${phrase}" is not said in ${id}`)
    return from + second
  }
  return { from, to, at, sentence: (i: number) => from + kit.start(i) }
}

/** A phrase stretched to fill its time. */
function fit(part: Part, from: number, to: number, phrase: string, touch?: Touch): void {
  const { items, beats } = sequence(phrase, 1)
  const step = (to - from) / beats
  for (const { offset, name, beats: length } of items) part.note(from + offset * step, name, length * step, touch)
}

/** Harp and strings, a bar of three to a chord. */
function accompany(from: number, to: number, chords: string, velocity = 62): void {
  const each = (to - from) / chords.split(" ").length
  harp.arpeggio(from, chords, { each, step: each / 6, pattern: "0 2 3 4 3 2", from: "F3", legato: 2, velocity })
  strings.chords(from, chords, { each, from: "A3", velocity: velocity - 8 })
  bass.bass(from, chords, { each, from: "F2", velocity })
}

// "Are you there?" and "I am here".
const ASK = "C5:1 F5:2 | A5:1 G5:2"
const HERE = "C5:1 F5 A5 | C6:2 A5:1 | G5:1 A5 G5 | F5:3"
const ON = "A5:1 C6:2 | Bb5:1 A5 G5 | A5:1 F5:2 | G5:3"
const GLITTER = "F6:.1 A6 C7 F7:1.4"

const whisper = shot("whisper")
const { wakeAt } = storyboard.scenes[0].component.params.props as { wakeAt: number }
strings.chords(whisper.from, "F", { each: whisper.to - whisper.from, from: "A3", velocity: 50 })
fit(box, whisper.from + 0.2, wakeAt - 0.1, "C5 F5:2", { velocity: 55 })
bells.play(whisper.from + wakeAt, GLITTER, { velocity: 92 })

const hello = shot("hello")
accompany(hello.from, hello.to, "F Dm Bb C")
fit(box, hello.from, hello.to, HERE, { velocity: 66 })
bells.play(hello.at("故事"), "A6:.14 C7 F7:1", { velocity: 60 })

const hero = shot("hero")
accompany(hero.from, hero.to, "F Dm Bb C F Dm Gm C", 68)
fit(box, hero.from, hero.to, `${HERE} | ${ON}`, { velocity: 74 })
bells.play(hero.at("充一次电"), "C6:.2 D6 E6 F6 A6 C7:1", { velocity: 58 })

// A note for each letter, and a cheer.
const english = shot("english")
const word = english.at("apple")
accompany(english.from, word, "Bb F C Bb F", 58)
fit(clarinet, english.at("阿婆"), english.sentence(1), "A4:1 F4:2", { velocity: 58, legato: 0.6 })
for (const [i, note] of ["F6", "G6", "A6", "C7", "D7"].entries()) bells.note(word + 0.09 * i + 0.4, note, 0.5)
accompany(word, english.to, "Gm C F", 66)
bells.play(english.at("说对"), "F6:.1 A6 C7 F7:1")

const memory = shot("memory")
accompany(memory.from, memory.to, "Dm Bb F C Dm C", 62)
fit(box, memory.from, memory.to, `${ON} | ${ASK}`, { velocity: 64 })
for (const [cue, note] of [
  ["生日", "A6"],
  ["掉了", "C7"],
  ["草莓", "F7"],
]) {
  bells.note(memory.at(cue), note, 1, { velocity: 72 })
}

// Rain in D minor; the music box comes back with the hug.
const comfort = shot("comfort")
const [kind, embrace] = [comfort.sentence(2), comfort.sentence(3)]
fit(strings, comfort.from, kind, "D4+F4+A4:3 C4+F4+A4:3 Bb3+D4+G4:3", { velocity: 60 })
fit(clarinet, comfort.from + 0.6, kind, "-:1 A4:2 G4:1 F4:2 D4:3", { velocity: 52 })
accompany(kind, embrace, "Bb C", 52)
accompany(embrace, comfort.to, "F Bb F", 66)
fit(box, embrace, comfort.to, "C5:1 F5 A5 | C6:2 Bb5:1 | A5:3", { velocity: 72 })

const story = shot("story")
const outside = story.at("门外")
accompany(story.from, outside, "F Dm Gm C", 62)
fit(box, story.from, outside, HERE, { velocity: 62 })
harp.play(outside - 0.1, "F4:.07 A4 C5 F5 A5 C6 F6 A6 C7:1.2", { velocity: 76 })
accompany(outside, story.to, "Bb F", 66)
bells.play(outside + 0.5, "F7:.22 C7 A6 D7 Bb6 F6 A6 C7 F6:1", { velocity: 60 })

const parent = shot("parent")
accompany(parent.from, parent.to, "Bb F Gm C", 56)
fit(clarinet, parent.from, parent.to, "D5:2 C5:1 | A4:3 | Bb4:1 D5 C5 | G4:3", { velocity: 52 })
bells.play(parent.at("晚安"), "C7:.25 F6:1", { velocity: 56 })

// The toy's answer, slower, and the last chord.
const end = shot("end")
const [sleep, last] = [end.at("睡吧"), end.to - 2.2]
accompany(end.from, sleep, "F Bb", 56)
fit(box, end.from, sleep, ASK, { velocity: 64 })
accompany(sleep, last, "C", 52)
fit(box, sleep, last, "C6:1 A5 G5", { velocity: 62 })
box.note(last, "F5", 4, { velocity: 62 })
harp.arpeggio(last, "F", { each: 1.2, step: 0.2, pattern: "0 1 2 3 4 5", from: "F3", legato: 8, velocity: 56 })
strings.note(last, "F3+C4+A4", 5, { velocity: 48 })
bells.note(last + 1.2, "F6+C7", 3, { velocity: 46 })

export default score
