// The UI sting: a new chord on every cut, and a small sound for whatever happens on screen. A beat is ten frames.
import board from "../../../templates/samples/github-html/qiyun-sting/storyboard.json"
import { Score } from "./kit/score.ts"

const FPS = 30
const cuts = board.scenes.map(scene => scene.component.params.props.f0)
const score = new Score({
  title: "栖云 Cloud Album",
  mood: "bright",
  energy: "rise",
  tempo: 180,
  // With room for an outro after the film's 12.3 seconds.
  seconds: 19,
  sections: Object.fromEntries(board.scenes.map(({ id }, i) => [id, cuts[i] / FPS])),
})
/** The beat at which a film frame begins. */
const frame = (n: number) => score.beatAt((n - 1) / FPS)

const keys = score.part("electricPiano", { level: -3, pan: -0.2 })
const bass = score.part("fingerBass", { level: -6, reverb: 0 })
const marimba = score.part("marimba", { level: -2, pan: 0.2 })
const bells = score.part("celesta", { level: -3, reverb: 0.7 })
const thumps = score.drums("standard", { level: -9 })
const clicks = score.drums("standard", { level: -13, pan: 0.15 })

const CHORDS = ["Fmaj7", "Am7", "Dm7", "Bbmaj7", "Gm7", "C5", "Fadd9"]
for (const [i, chord] of CHORDS.entries()) {
  const at = frame(cuts[i] + 1)
  const each = i + 1 < cuts.length ? frame(cuts[i + 1] + 1) - at : 8
  keys.chords(at, chord, { each, from: "A3", velocity: 70 })
  bass.bass(at, chord, { each, legato: 0.85 })
  thumps.hit(at, "kick")
}

// The three notes of the mark, and the light on the button.
marimba.play(frame(4), "C5:.75 F5 A5:1.5")
bells.play(frame(45), "E5:.25 G5 A5 C6 E6:1.5", { velocity: 60 })

// Typing and counting.
marimba.play(frame(73), "F5:1.5 D5", { velocity: 70 })
clicks.groove(frame(74), frame(100), { hat: "xoxo.xxo" }, { step: 0.2 })
marimba.play(frame(114), "Bb3:1/3 D4 F4 A4 Bb4 C5 D5 F5 G5 A5 Bb5 C6", { velocity: 70 })

// The pill on its three rows.
for (const [n, pitch] of [
  [158, "D6"],
  [174, "Bb5"],
  [188, "G5"],
] as const)
  marimba.note(frame(n), pitch, 1.5)

// The press, the menu and its highlight.
marimba.play(frame(210), "C5:1 F5 G5:2", { velocity: 70 })
clicks.hit(frame(253), "rim", 100)
clicks.hit(frame(258), "rim", 70)
keys.chords(frame(259), "C7", { each: frame(305) - frame(259), from: "A3", velocity: 60 })
for (const [n, pitch] of [
  [263, "C5"],
  [281, "E5"],
  [293, "G5"],
] as const)
  marimba.note(frame(n), pitch, 1.2)

// The mark's notes again, and this time they arrive.
marimba.play(frame(305), "C5:.75 F5 A5 F5+C6:3", { velocity: 90 })
bells.play(frame(311), "F5:.25 G5 A5 C6 F6:6", { velocity: 70 })

export default score
