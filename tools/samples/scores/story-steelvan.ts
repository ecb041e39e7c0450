// The steel driver's song: a hammer, a banjo and a harmonica.
// The blows fall on its beats, and every scene lasts whole beats, in both languages: what the voice leaves is written into
// the scenes as their hold, and the beats as theirs. So this is recorded again whenever the narration changes.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { SceneInput } from "@quenlomir/scene"
import type { TimelineScene } from "../../../contracts/film/timeline-index.ts"
import { appDir } from "../../../service/base/disk/paths.ts"
import { replaceFile } from "../../../service/base/disk/replace-file.ts"
import { sampleEntries } from "../../../service/scenes/catalog/catalog.ts"
import { cues } from "../../../templates/samples/story-steelvan/kit.tsx"
import { enterScratchWorkspace, formatted } from "../command.ts"
import { compileFilm } from "../compiled-film.ts"
import { Score } from "./kit/score.ts"

const TEMPO = 92
/**
 * About 0.652 seconds. The holds and strikes written into the scenes are derived from it, so a new
 * tempo changes the film as well as the music.
 */
const BEAT = 60 / TEMPO
/** The seconds that a scene goes on after its voice, at least. */
const REST = {
  hook: 0.5,
  title: 1,
  born: 1.1,
  west: 0.6,
  crew: 1.6,
  mountain: 1.2,
  drill: 1.1,
  reply: 1,
  race: 1.3,
  win: 1.3,
  still: 0.9,
  fall: 1.8,
  legacy: 4.4,
}
type Scene = keyof typeof REST
/**
 * The order of REST's keys is the order of the film: a compiled scene is matched to its name by
 * index alone.
 */
const names = Object.keys(REST) as Scene[]

enterScratchWorkspace()
const entry = (await sampleEntries()).find(({ no }) => no === "S111")!
const files = { en: join(appDir(), entry.storyboard!), zh: join(appDir(), entry.dir, "locales/zh.json") }
const board = JSON.parse(await readFile(files.en, "utf8"))
const overlay = JSON.parse(await readFile(files.zh, "utf8"))
/**
 * The storyboard keeps its scenes in a list, the Chinese overlay by name, so only the former needs
 * a search.
 */
const sceneOf = (id: string) => board.scenes.find((one: { id: string }) => one.id === id)

const spoken: Record<string, TimelineScene[]> = {}
let fps = 30
for (const language of ["en", "zh"]) {
  // The holds are set to zero before measuring. Otherwise the rest that an earlier run wrote would
  // count as voice, and the scenes would grow with every run.
  const { index } = await compileFilm(entry, language, (told, settings) => {
    settings.musicFile = ""
    for (const scene of told.scenes) scene.hold = 0
  })
  spoken[language] = index.scenes
  // The last language's rate stays and serves both, so the two must agree.
  fps = index.fps
}
const framesOf = (scene: TimelineScene) => scene.endFrame - scene.startFrame

/** How many beats each scene lasts: an even number, so that all begin on a strong one. */
const beatsOf = Object.fromEntries(
  names.map((name, i) => {
    // The slower language decides, so that both fit the same music. If the longest title voice
    // takes 10 seconds, its rest makes that 11, or 16.87 beats, which is rounded up to 18, or
    // 11.74 seconds.
    const longest = Math.max(...Object.values(spoken).map(scenes => framesOf(scenes[i]) / fps))
    return [name, 2 * Math.ceil((longest + REST[name]) / BEAT / 2)]
  }),
) as Record<Scene, number>
/**
 * The beat on which a scene begins: the sum of those before it. As the lengths are even, so are
 * the starts.
 */
const at = Object.fromEntries(
  names.map((name, i) => [name, names.slice(0, i).reduce((sum, one) => sum + beatsOf[one], 0)]),
) as Record<Scene, number>
/**
 * Rounds a beat counted from the start of the film, so errors don't add up from scene to scene:
 * beat 18 is frame 352 at 30 frames a second, and beat 36 is frame 704.
 */
const firstFrame = (beat: number) => Math.round(beat * BEAT * fps)

/** Blows that quicken, in seconds of a scene. */
function quickening(seconds: number): number[] {
  const blows: number[] = []
  // The gap is added before it shrinks, so the first is a whole beat: 0.35, 1.00, 1.64 and so on.
  // After twenty blows it is down to about 0.48 seconds. Nothing falls in the last 0.2 seconds.
  for (let second = 0.35, gap = BEAT; second < seconds - 0.2; second += gap, gap *= 0.985) blows.push(second)
  return blows
}

/** The beats of a scene's picture, in its seconds. A word's beat is the nearest half one of the music. */
function beatsFor(name: Scene, scene: TimelineScene): number[] {
  // The length that the music gives the scene, its hold included, not that of the voice.
  const seconds = beatsOf[name] * BEAT
  const sentences = scene.sentences.map(({ id, text, start, end, words = [] }) => {
    const spoken = text.replace(/\s+/g, "")
    // A word's place is counted in the characters of its sentence.
    let index = 0
    const placed = words.map(word => {
      // The search goes on from the last place found, so a repeated word gets its later position:
      // in "themanthe" the words stand at 0, 3 and 6. A word that isn't found gives -1, and the
      // maximum keeps the previous place.
      index = Math.max(index, spoken.indexOf(word.text, index))
      return { text: word.text, start: word.start - scene.start, end: word.end - scene.start, index }
    })
    return { id, text, start: start - scene.start, end: end - scene.start, words: placed }
  })
  const input = { frame: 0, fps, durationInFrames: seconds * fps, params: {}, sentences, layout: { content: {} } }
  // The cast silences the type checker, so a field that `cues` starts to need must be added to
  // `input` by hand.
  const told = cues(input as unknown as SceneInput)
  // The language's own props win over the storyboard's, so cue phrases can be given in the
  // language that is spoken.
  const props = { ...sceneOf(name).component.params.props, ...(scene.props ?? {}) }
  function word(phrase: string): number {
    const second = told.at(phrase, -1)
    // Stops the run before either file is written, for instance when the narration no longer
    // contains a cue.
    if (second < 0) throw new Error(`"${phrase}" is not said in ${name}`)
    // The result is in beats: second 5 is beat 7.67 and becomes 7.5.
    return Math.round((second / BEAT) * 2) / 2
  }
  const onBeats = (beats: number[]) => beats.map(beat => beat * BEAT)
  // Every second beat from `from` up to the scene's end, in seconds. With 18 beats and a start at
  // 2, these are beats 2 to 16.
  const everyOther = (from: number) =>
    onBeats(Array.from({ length: Math.ceil((beatsOf[name] - from) / 2) }, (_, i) => from + 2 * i))
  switch (name) {
    case "hook":
      // One more at first, so that the two men are seen at once.
      return [0, BEAT, ...everyOther(2)]
    case "title":
      return [0]
    case "born":
      return onBeats([word(props.swingCue)])
    case "crew":
      // Rounded up to an even beat, because the crew's blows in the music fall on even ones: a
      // word on 7.5 strikes at 8.
      return everyOther(Math.ceil(word(props.swungCue) / 2) * 2)
    case "mountain":
      return onBeats(props.stepCues.map(word))
    case "race":
      return quickening(seconds)
    case "win":
      return onBeats([word(props.wonCue)])
    case "still":
      // Four strikes from 0.3 seconds to 0.65 before the end. In a scene of 10 seconds they fall
      // at 0.3, 3.11, 6.18 and 9.35.
      return [0, 0.31, 0.65, 1].map(share => 0.3 + share * (seconds - 0.95))
    default:
      return []
  }
}

for (const [language, scenes] of Object.entries(spoken)) {
  for (const [i, name] of names.entries()) {
    const from = firstFrame(at[name])
    // The frames between two beats of the music, less those of this language's voice. With 352
    // frames for the scene and 300 spoken, 52 remain, a hold of 1.733 seconds. The faster language
    // gets the longer hold, and both reach the next scene together.
    const spare = firstFrame(at[name] + beatsOf[name]) - from - framesOf(scenes[i])
    const hold = Number((spare / fps).toFixed(3))
    const beats = beatsFor(name, scenes[i]).map(beat => Number(beat.toFixed(3)))
    const scene = language === "zh" ? overlay.scenes[name] : sceneOf(name)
    scene.hold = hold
    // Scenes without strikes keep their props untouched.
    if (beats.length) (language === "zh" ? scene.props : scene.component.params.props).beats = beats
    console.log(`${name} (${language}): ${beatsOf[name]} beats, ${hold} s of rest, strikes at ${beats.join(" ")}`)
  }
}
// Both files are written after the two languages have been worked out, so an error above leaves
// them as they were.
await replaceFile(files.en, formatted(files.en, JSON.stringify(board, null, 2)))
await replaceFile(files.zh, formatted(files.zh, JSON.stringify(overlay, null, 2)))

/**
 * The beat after the last scene, where the closing chord falls; six more seconds let it ring.
 */
const END = at.legacy + beatsOf.legacy
const score = new Score({
  title: "钢钎 Steel",
  mood: "tense",
  energy: "rise",
  tempo: TEMPO,
  beatsPerBar: 2,
  // With room for an outro.
  seconds: Math.ceil(END * BEAT) + 6,
  sections: Object.fromEntries(names.map(name => [name, at[name] * BEAT])),
})

const banjo = score.part("banjo", { level: -7, pan: 0.25, reverb: 0.25 })
const guitar = score.part("steelGuitar", { level: -6, pan: -0.25, reverb: 0.3 })
const bass = score.part("uprightBass", { level: -3, reverb: 0.1 })
const harp = score.part("harmonica", { level: -5, pan: 0.1, reverb: 0.5 })
const strings = score.part("slowStrings", { level: -9, reverb: 0.6 })
const iron = score.drums("standard", { level: -5, pan: 0.1, reverb: 0.5 })
const low = score.drums("room", { level: -3, reverb: 0.3 })

/** A hammer on steel. */
function blow(beat: number, velocity = 84): void {
  // Three sounds make one blow, with the low tom at full velocity: 120 gives 74, 96 and 120.
  iron.hit(beat, "cowbell", velocity * 0.62)
  iron.hit(beat, "triangle", velocity * 0.8)
  low.hit(beat, "lowTom", velocity)
}

type Feel = { picked?: boolean; strummed?: boolean; held?: boolean; velocity?: number }

/** Two beats to a chord, over and over, for as long as a scene lasts. */
function backing(name: Scene, chords: string, { picked, strummed, held, velocity = 66 }: Feel, from = 0): void {
  const round = chords.split(" ")
  // The chord is chosen by the beat within the scene, so a later start also enters the round
  // later: from beat 4 it begins with the third chord. A round that is shorter than the scene
  // repeats.
  for (let beat = from; beat < beatsOf[name]; beat += 2) {
    const [start, chord] = [at[name] + beat, round[(beat / 2) % round.length]]
    bass.bass(start, chord, { from: "D2", each: 2, rhythm: "x_x_", step: 0.5, velocity: velocity + 8 })
    if (picked) banjo.arpeggio(start, chord, { from: "D4", each: 2, step: 0.25, pattern: "0 2 1 3 2 1 3 2", velocity })
    if (strummed) guitar.chords(start, chord, { from: "A3", each: 2, rhythm: ".x.x", step: 0.5, velocity, legato: 0.5 })
    if (held) strings.chords(start, chord, { from: "A3", each: 2, velocity: velocity - 8, legato: 1 })
  }
}

const ROAD = "Dm Dm C C Dm Dm Am Dm"
/** The tune of the song: what the harmonica plays when the voice rests. */
const CALL = "D5:.5 F5 G5 A5:1 G5:.5 F5 D5:1.5"
const ANSWER = "A4:.5 C5 D5:1 C5:.5 A4 D5:2"

blow(at.hook + 1, 96)
// With the extra blow above, these are the beats that beatsFor returns for the hook: 0, 1, 2, 4
// and so on. Change them together, or the picture and the sound part.
for (let beat = 0; beat < beatsOf.hook; beat += 2) blow(at.hook + beat, 96)
strings.note(at.hook, "D3+A3", beatsOf.hook, { velocity: 52, legato: 1 })

blow(at.title, 120)
iron.hit(at.title, "crash", 84)
backing("title", ROAD, { picked: true, strummed: true, velocity: 84 })
harp.play(at.title + 1, CALL, { velocity: 86 })

backing("born", "F C Dm Bb F C Dm Dm", { held: true, strummed: true, velocity: 50 })
harp.play(at.born + 1, "A4:1 C5 D5:1.5 C5:.5 A4:2", { velocity: 54 })

backing("west", "Dm C F C Dm C Am Dm", { picked: true, strummed: true, velocity: 66 })
harp.play(at.west, CALL, { velocity: 56 })
// The call lasts five beats, which leaves five of rest before the answer.
harp.play(at.west + 10, ANSWER, { velocity: 56 })

backing("crew", ROAD, { picked: true, velocity: 64 })
for (let beat = 0; beat < beatsOf.crew; beat += 2) blow(at.crew + beat, 62)

backing("mountain", "Dm Dm Bb Bb Gm Gm A A", { held: true, strummed: true, velocity: 60 })
iron.hit(at.mountain, "crash", 46)

// The machine: the same notes without end.
for (let beat = 0; beat < beatsOf.drill; beat += 0.5) {
  // Whole beats take the low fifth and the halves between them the higher third. Only every second
  // beat is accented with 72; the other strokes stay at 58.
  guitar.note(at.drill + beat, beat % 1 ? "D4+F4" : "D3+A3", 0.25, { velocity: beat % 2 ? 58 : 72 })
  iron.hit(at.drill + beat, "hat", 50)
}
bass.bass(at.drill, "D", { each: beatsOf.drill, rhythm: "x_", step: 1, from: "D2", velocity: 74 })

// The four chords share the scene equally, however long the narration makes it.
strings.chords(at.reply, "Dm Bb Gm A", { each: beatsOf.reply / 4, from: "D3", velocity: 62, legato: 1 })
harp.play(at.reply + beatsOf.reply - 6, ANSWER, { velocity: 66 })

// The race goes faster than its own beat.
const blows = quickening(beatsOf.race * BEAT).map(second => at.race + second / BEAT)
const RUSH = "Dm Dm C C Dm Dm F C".split(" ")
// The blows come from the same function as the picture's strikes, so the two quicken together. The
// other instruments are placed from one blow to the next, not on the score's beats.
for (const [i, beat] of blows.entries()) {
  // The last blow has no successor and gets 0.6 of a beat. `grown` rises from 0 to just under 1
  // and drives the velocities, so the hammer goes from 70 to nearly 114.
  const [gap, grown] = [(blows[i + 1] ?? beat + 0.6) - beat, i / blows.length]
  const chord = RUSH[Math.floor(i / 2) % RUSH.length]
  blow(beat, 70 + 44 * grown)
  bass.bass(beat, chord, { each: gap, from: "D2", velocity: 76 + 30 * grown })
  banjo.arpeggio(beat, chord, { each: gap, step: gap / 4, from: "D4", pattern: "0 2 1 3", velocity: 62 + 34 * grown })
  low.hit(beat + gap / 2, "snare", 36 + 54 * grown)
  // The harmonica waits for the second half and joins at every fourth blow. Of 24 blows it takes
  // number 16 with D5 and number 20 with A5, counted from 0.
  if (i % 4 === 0 && i > blows.length / 2) harp.note(beat, i % 8 ? "A5" : "D5", gap * 3.6, { velocity: 84 })
}

strings.chords(at.win, "D G A D", { each: beatsOf.win / 4, from: "D4", velocity: 74, legato: 1 })
// Starts four beats in, under strings that have played since the scene began.
backing("win", "D D G G A A D D", { strummed: true, velocity: 56 }, 4)
// The phrase lasts five beats and so ends with the scene.
harp.play(at.win + beatsOf.win - 5, "D5:.5 F#5 A5:1 G5:.5 F#5 D5:2", { velocity: 80 })

// For this scene the strikes depend on its length alone, which both languages share, so the
// English one serves for both.
for (const second of beatsFor("still", spoken.en[names.indexOf("still")])) {
  const beat = at.still + second / BEAT
  low.hit(beat, "kick", 112 - 12 * (beat - at.still))
  // The second, softer stroke of a heartbeat, 0.2 seconds later at any tempo. Both strokes weaken
  // as the scene goes on.
  low.hit(beat + 0.2 / BEAT, "kick", 76 - 9 * (beat - at.still))
}

strings.chords(at.fall, "Dm Bb F C", { each: beatsOf.fall / 4, from: "D3", velocity: 56, legato: 1 })
harp.play(at.fall + 2, "A4:2 C5:1 D5:3 C5:1 A4:3", { velocity: 58 })

// The train, then the hammer once more, from far away.
backing("legacy", "D G D A D G A D", { picked: true, strummed: true, held: true, velocity: 54 })
harp.play(at.legacy + 6, "D5:.5 F#5 A5:1 B5:.5 A5 F#5:1.5", { velocity: 60 })
// Two blows, eight and four beats before the end; the third falls on END with the last chord.
for (let beat = beatsOf.legacy - 8; beat <= beatsOf.legacy - 4; beat += 4) blow(at.legacy + beat, 74)
for (const part of [guitar, strings]) part.chords(END, "D", { each: 4, from: "D3", velocity: 66, legato: 1 })
bass.bass(END, "D", { each: 4, from: "D2", velocity: 74 })
harp.note(END, "D5", 3, { velocity: 60 })
blow(END, 70)

export default score
