// The tortoise and the hare: a bassoon that walks, a flute that runs, and a wood block for every step.
// The pictures walk on these beats. So this also tells each scene at which second of the film it begins, and is recorded
// again whenever the narration changes.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { SceneInput } from "@quenlomir/scene"
import { appDir } from "../../../service/base/disk/paths.ts"
import { replaceFile } from "../../../service/base/disk/replace-file.ts"
import { sampleEntries } from "../../../service/scenes/catalog/catalog.ts"
import { cues } from "../../../templates/samples/kids-tortoise-hare/kit.tsx"
import { enterScratchWorkspace, formatted } from "../command.ts"
import { compileFilm } from "../compiled-film.ts"
import { sequence } from "./kit/notation.ts"
import type { Part, Touch } from "./kit/part.ts"
import { Score } from "./kit/score.ts"

// Compiles the film without its music, writes the second at which each scene begins back into the
// storyboard, then writes the score over the same scenes. shot turns a scene and the phrases
// spoken in it into whole beats, and accompany, loop and tick fill the stretches between those
// beats. The compiled index and the parts of the one score are shared by everything below, so the
// film must be compiled first. All of this runs when the module is loaded, and the finished score
// is its default export.
enterScratchWorkspace()
const entry = (await sampleEntries()).find(({ no }) => no === "S139")!
const { index } = await compileFilm(entry, "zh", (_board, settings) => {
  settings.musicFile = ""
})

const file = join(appDir(), entry.storyboard!)
const board = JSON.parse(await readFile(file, "utf8"))
for (const scene of board.scenes) {
  const { startFrame } = index.scenes.find(({ id }) => id === scene.id)!
  // Rounded to milliseconds: frame 100 at 30 frames a second becomes 3.333.
  scene.component.params.props.gs = Number((startFrame / index.fps).toFixed(3))
}
// By now every scene has been matched by id, so a storyboard scene that the film lacks throws with
// the file still untouched.
await replaceFile(file, formatted(file, JSON.stringify(board, null, 2)))

const score = new Score({
  title: "龟兔赛跑 The Tortoise and the Hare",
  mood: "bright",
  energy: "rise",
  tempo: 90,
  // With room for an outro.
  seconds: Math.ceil(index.scenes.at(-1)!.end) + 6,
  sections: Object.fromEntries(index.scenes.map(({ id, start }) => [id, start])),
})
const bassoon = score.part("bassoon", { level: -1, pan: 0.15, reverb: 0.3 })
const flute = score.part("flute", { level: -3, pan: -0.2, reverb: 0.4 })
const guitar = score.part("nylonGuitar", { level: -6, pan: -0.3 })
const bass = score.part("pizzicato", { level: -5, pan: 0.2 })
const bells = score.part("celesta", { level: -3, pan: 0.3, reverb: 0.6 })
const drums = score.drums("standard", { level: -4 })

/** A shot's first and last beat, and the beat of a word in it. */
function shot(id: string) {
  const { start, startFrame, endFrame, sentences } = index.scenes.find(scene => scene.id === id)!
  // Sentence times are made relative to the scene, since at adds the scene's start back: a
  // sentence at 12.4 s in a scene from 10 s is passed as 2.4.
  const spoken = cues({
    frame: 0,
    fps: index.fps,
    durationInFrames: endFrame - startFrame,
    params: {},
    sentences: sentences.map(({ text, start: from, end }) => ({ text, start: from - start, end: end - start })),
    layout: { content: {} },
  } as unknown as SceneInput)
  // Whole beats keep tunes, chords and steps together, and tick needs them to tell odd beats from
  // even.
  const beat = (second: number) => Math.round(score.beatAt(second))
  function at(phrase: string): number {
    const second = spoken.at(phrase, -1)
    if (second < 0) throw new Error(`"${phrase}" is not said in ${id}`)
    return beat(start + second)
  }
  return { from: beat(startFrame / index.fps), to: beat(endFrame / index.fps), at }
}

/** What sounds between two beats of a phrase that is repeated from beat `origin` on, where its chords begin. */
function loop(part: Part, from: number, to: number, phrase: string, touch?: Touch, origin = from): void {
  const { items, beats } = sequence(phrase, 1)
  // Rounds are counted from origin, not from, so a tune can enter midway and still fit its chords.
  // With origin 0 and from 10, the notes at offsets 0 to 9 are skipped and the rest keep their
  // places. A note begun before from is dropped whole; one that would pass to is shortened.
  for (let round = origin; round < to; round += beats) {
    for (const { offset, name, beats: length } of items) {
      const at = round + offset
      if (at >= from && at < to) part.note(at, name, Math.min(length, to - at), touch)
    }
  }
}

/** Guitar and bass, a bar to a chord, under tunes of eight bars. */
function accompany(from: number, to: number, chords: string, velocity = 66): void {
  const names = chords.split(" ")
  for (let bar = 0; from + 4 * bar < to; bar++) {
    const [at, name] = [from + 4 * bar, names[bar % names.length]]
    // The last bar may be short: 10 beats give bars of 4, 4 and 2, and the chords start over when
    // they run out.
    const beats = Math.min(4, to - at)
    // For C the tones from G3 up are G3 C4 E4, so the pattern plays G3 E4 C4 E4. Each half-beat
    // note sounds for 0.8 beats and overlaps the next.
    guitar.arpeggio(at, name, { each: beats, step: 0.5, pattern: "0 2 1 2", legato: 1.6, velocity })
    for (let beat = 0; beat < beats; beat += 2) bass.bass(at + beat, name, { each: 1, from: "F2", velocity })
  }
}

/**
 * Both ends are struck, unlike in loop, where to is left out.
 */
function tick(from: number, to: number, velocity: number): void {
  for (let beat = from; beat <= to; beat++) drums.hit(beat, beat % 2 ? "lowBlock" : "highBlock", velocity)
}

/**
 * Eight bars of 4 beats, as long as WALK and RUN, so all three come round together every 32 beats.
 */
const CHORDS = "C F C G C F G C"
/**
 * A length carries over bar lines, so the bar after D3:2 has to say :1 again.
 */
const WALK =
  "C3 E3 G3 E3 | F3 A3 C4 A3 | E3:1 G3 E3 C3 | D3 E3 D3:2 | C3:1 E3 G3 E3 | F3 A3 C4:2 | B3:1 A3 G3 D3 | C3:3 -:1"
const RUN =
  "G5:.5 E5 G5 E5 C6 G5 E5:1 | A5:.5 F5 A5 F5 C6:1 A5 | G5:.5 E5 G5 E5 C5 E5 G5:1 | D5:.5 E5 F5 D5 G5:2 | G5:.5 E5 G5 E5 C6 G5 E5:1 | A5:.5 C6 A5 F5 C6:2 | B5:.5 A5 G5 F5 D5 E5 F5 D5 | C5:2 -"
const GLITTER = "C6:.25 E6 G6 C7:1.25"

const open = shot("open")
accompany(open.from, open.to, CHORDS)
loop(flute, open.from, open.at("乌龟"), RUN)
loop(bassoon, open.at("乌龟"), open.at("赛跑"), WALK, {}, open.from)
bells.play(open.at("赛跑"), GLITTER)
// The flute enters a beat after the bells, when their three quick notes are over and the C7 is
// ringing.
loop(flute, open.at("赛跑") + 1, open.to, RUN, { velocity: 66 }, open.from)

const brag = shot("brag")
accompany(brag.from, brag.to, CHORDS)
loop(flute, brag.from, brag.to, RUN)

const accept = shot("accept")
accompany(accept.from, accept.to, CHORDS)
loop(bassoon, accept.from, accept.to, WALK)

const start = shot("start")
const [go, dash] = [start.at("跑"), start.at("冲了出去")]
// One chord held until the start signal; go must come after start.from, or the chord has no length
// and sequence throws.
guitar.chords(start.from, "G7", { each: go - start.from, velocity: 60 })
// Over 2 beats this is 8 strokes, the last at about 55: the roll stops just short of 60, which the
// crash on go then has.
drums.roll(start.at("举起"), go, "snare", { first: 18, last: 60, step: 0.25 })
drums.hit(go, "crash", 60)
bells.play(go, GLITTER, { velocity: 90 })
accompany(go, start.to, CHORDS, 74)
flute.play(dash, "C5:.25 D5 E5 F5 G5 A5 B5 C6 D6 E6 F6 G6:.75", { velocity: 92, legato: 0.7 })
// The run takes 3.5 beats, so the walk enters half a beat after it, at the place in its tune that
// the chords from go have reached.
loop(bassoon, dash + 4, start.to, WALK, {}, go)

const stepping = shot("steps")
accompany(stepping.from, stepping.to, CHORDS, 56)
loop(bassoon, stepping.from, stepping.to, WALK, { velocity: 88 })

const look = shot("look")
accompany(look.from, look.to, CHORDS)
loop(flute, look.from, look.at("睡一觉"), RUN, { velocity: 72 })
flute.play(look.at("睡一觉"), "G5:1 E5 D5 C5:1", { velocity: 58 })

const sleep = shot("sleep")
accompany(sleep.from, sleep.to, "F C F C G C", 46)
// 24 beats, the length of the six chords above.
loop(bells, sleep.from, sleep.to, "A5:2 F5 | G5 E5 | A5 F5 | G5:4 | F5:2 D5 | E5:4", { velocity: 52 })

// The walk past the sleeper: as quiet as it is steady.
const sun = shot("sun")
accompany(sun.from, sun.to, CHORDS, 48)
loop(bassoon, sun.from, sun.to, WALK, { velocity: 70 })
bells.play(sun.at("睡觉的兔子"), "E6:.5 G6:1.5", { velocity: 56 })

const wake = shot("wake")
const [oh, chase] = [wake.at("哎呀"), wake.at("拼命往前追")]
accompany(wake.from, oh, "F C", 44)
drums.hit(oh, "splash", 70)
flute.play(oh, "B5:.25 Bb5 A5 Ab5:1.25", { velocity: 90 })
// Guitar and bass rest for the 2 beats of the flute's slide.
accompany(oh + 2, chase, "Am Dm Am E7", 66)
loop(flute, chase, wake.to, "A5:.25 B5 C6 B5 A5 G#5 A5 E5 D5 E5 F5 E5 D5 C5 B4 C5", { velocity: 84, legato: 0.7 })
accompany(chase, wake.to, "Am Dm E7 G7", 80)

const finish = shot("finish")
const [touch, win] = [finish.at("碰到"), finish.at("赢了")]
accompany(finish.from, touch, "C G7", 74)
loop(bassoon, finish.from, touch, "C3:1 E3 G3 E3 F3 A3 B3 D4", { velocity: 90 })
drums.hit(touch, "crash", 74)
bells.play(touch, GLITTER, { velocity: 100 })
accompany(touch, finish.to, "C F G C", 84)
loop(flute, touch, finish.to, RUN, { velocity: 88 })
bells.play(win, "G6:.25 C7 E7:1.5", { velocity: 80 })
// The steps run through all scenes from start to finish, beginning a beat after the crash on go.
tick(go + 1, touch, 62)

// Both tunes together: the runner's on top, the walker's below.
const ending = shot("ending")
/**
 * The closing chord takes the last 4 beats, so chords and tunes are cut off here.
 */
const last = ending.to - 4
accompany(ending.from, last, CHORDS, 66)
loop(bassoon, ending.from, last, WALK, { velocity: 76 })
loop(flute, ending.at("跑得快"), last, RUN, { velocity: 74 }, ending.from)
bells.play(ending.at("坚持到底"), GLITTER, { velocity: 80 })
// Sounds for 4.75 beats, past the end of the scene and into the outro.
guitar.note(last, "C3+G3+C4+E4", 5)
bass.note(last, "C3", 2)
bassoon.note(last, "C3", 4)
flute.note(last, "C5", 4)
bells.note(last, "C6+E6+G6", 4, { velocity: 66 })
tick(last, last + 1, 62)

export default score
