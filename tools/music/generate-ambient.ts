// A slowly moving bed of four chord layers: node tools/run.mjs generate-ambient --mood calm --seed 7
import { join } from "node:path"
import { messageOf } from "../../service/base/common.ts"
import { dataDir } from "../../service/base/disk/paths.ts"
import { makeRandom, smoothStep } from "../../service/music/signal.ts"
import { checkSeed, checkTrack, fraction, ratio, type Stereo, writeTrack } from "./synthesis.ts"

export { makeRandom } from "../../service/music/signal.ts"
export { generateStyleTrack, STYLE_GENERATOR_VERSION, STYLE_INSTRUMENTS, STYLES } from "./style-track.ts"
export { writeWavHeader } from "./synthesis.ts"

/**
 * Reported with the parameters of each piece, to tell apart files whose seed is the same but whose
 * generator is not.
 */
export const GENERATOR_VERSION = "ambient-v1"
export const SAMPLE_RATE = 48000

// biome-ignore format: a table
const MOOD_TABLE = {
  calm: {
    tempo: 68, rootHz: 110, chords: [[0, 4, 7, 11], [-2, 3, 7, 10], [-5, 0, 4, 7], [-3, 2, 5, 9]],
    gains: [0.36, 0.25, 0.17, 0.1], triangle: 0.38, cutoffHz: 920, lfoHz: 0.061, reverbMix: 0.24, reverbFeedback: 0.31,
  },
  bright: {
    tempo: 108, rootHz: 146.832, chords: [[0, 4, 7, 12], [5, 9, 12, 16], [7, 11, 14, 19], [4, 7, 11, 16]],
    gains: [0.32, 0.24, 0.17, 0.13], triangle: 0.25, cutoffHz: 1620, lfoHz: 0.089, reverbMix: 0.2, reverbFeedback: 0.27,
  },
  tense: {
    tempo: 88, rootHz: 123.471, chords: [[0, 1, 7, 10], [-3, 0, 6, 9], [-5, 0, 1, 7], [-2, 1, 6, 10]],
    gains: [0.34, 0.25, 0.18, 0.1], triangle: 0.46, cutoffHz: 1180, lfoHz: 0.073, reverbMix: 0.18, reverbFeedback: 0.35,
  },
}
/**
 * Only the table's own keys, so an inherited name such as `constructor` is no mood.
 */
export const MOODS = Object.keys(MOOD_TABLE)

type Mood = typeof MOOD_TABLE.calm
type Layer = { gain: number; detuneCents: number; phase: number; pan: number }
type Numeric = number | string
type AmbientOptions = { seed: Numeric; mood: string; seconds: Numeric; tempo?: Numeric | null; output: string }

const { sin, cos, exp, PI } = Math

/**
 * Accepts numbers as text, as the command line gives them, and checks them all before any sound is
 * made. The answer holds the chosen parameters beside what `writeTrack` reports, enough to make
 * the piece again.
 */
export async function generateAmbient({ mood: name, output, ...given }: AmbientOptions) {
  const [seed, seconds] = [Number(given.seed), Number(given.seconds)]
  checkSeed(seed)
  if (!MOODS.includes(name)) throw new Error(`--mood must be one of: ${MOODS.join(", ")}`)
  const mood = MOOD_TABLE[name as keyof typeof MOOD_TABLE]
  const tempo = Number(given.tempo ?? mood.tempo)
  checkTrack(seconds, 120, tempo, output)

  // The order of draws is part of the recipe: detune, phase and pan for each layer, then the phase
  // of the slow wave. An added or moved draw changes the sound of every seed.
  const random = makeRandom(seed)
  // The lowest layer is detuned by at most 1.5 cents and the others by at most 4. The pans run
  // from -0.7 to 0.7 in even steps, each shifted by up to 0.06.
  const layers = mood.gains.map((gain, i) => ({
    gain,
    detuneCents: Number(((random() - 0.5) * (i ? 8 : 3)).toFixed(4)),
    phase: Number(random().toFixed(8)),
    pan: Number(((i / 3) * 1.4 - 0.7 + (random() - 0.5) * 0.12).toFixed(4)),
  }))
  const voice = ambientVoice(mood, layers, { beat: 60 / tempo, seconds, lfoPhase: random() * 2 * PI })
  const { peak: _, ...written } = await writeTrack(output, SAMPLE_RATE, seconds, voice)
  const { rootHz, triangle, cutoffHz, lfoHz, reverbMix, reverbFeedback } = mood
  const waveform = `sine/triangle ${Math.round(100 * (1 - triangle))}/${Math.round(100 * triangle)}`
  const sound = { rootHz, waveform, cutoffHz, lfoHz, reverbMix, reverbFeedback, layers }
  return { ...written, parameters: { generatorVersion: GENERATOR_VERSION, seed, mood: name, tempo, ...sound } }
}

/**
 * Answers a function that gives one stereo frame at a time. It keeps the filter and the delay
 * lines between calls, so the frames must be asked for once each, in order from 0.
 */
function ambientVoice(mood: Mood, layers: Layer[], { beat, seconds, lfoPhase }: Record<string, number>) {
  // From 12 seconds on the fade lasts 1.5 seconds; a piece of 0.5 seconds fades for 0.0625.
  const fade = Math.min(1.5, seconds / 8)
  // Delays of 83 and 127 milliseconds at 48 kHz. The unequal lengths keep the echoes of the two
  // sides from falling together.
  const lines = [new Float64Array(3984), new Float64Array(6096)]
  const filtered = [0, 0]
  return (frame: number): Stereo => {
    const t = frame / SAMPLE_RATE
    const lfo = 0.5 + 0.5 * sin(2 * PI * mood.lfoHz * t + lfoPhase)
    // The slow wave moves the level between 0.82 and 1. On top of that, each beat starts at full
    // level and sinks towards 0.88.
    const breath = (0.82 + 0.18 * lfo) * (0.88 + 0.12 * exp(-7 * fraction(t / beat)))
    // The factor of a one-pole low-pass filter whose cutoff follows the slow wave between 0.72 and
    // 1.14 times `cutoffHz`: for `calm`, from about 662 to 1049 Hz.
    const k = 1 - exp((-2 * PI * mood.cutoffHz * (0.72 + 0.42 * lfo)) / SAMPLE_RATE)
    const chord = chordAt(mood, layers, t, t / (8 * beat))
    // Both lines are read before either is written. The left side overwrites its slot below, and
    // the right side still needs the old value from it.
    const delayed = lines.map(line => line[frame % line.length])
    const envelope = Math.min(1, t / fade, (seconds - t) / fade)
    return lines.map((line, side) => {
      filtered[side] += k * (chord[side] * breath - filtered[side])
      // Each side feeds back the other's delayed sound, so echoes cross from side to side.
      line[frame % line.length] = filtered[side] + delayed[1 - side] * mood.reverbFeedback
      return (filtered[side] * (1 - mood.reverbMix) + delayed[side] * mood.reverbMix) * envelope * 0.54
    }) as Stereo
  }
}

/** `position` counts chords; each blends into the next over its last eighth. */
function chordAt({ chords, rootHz, triangle }: Mood, layers: Layer[], t: number, position: number): Stereo {
  // At position 2.94 the blend is halfway: (0.94 - 0.88) / 0.12 = 0.5.
  const blend = smoothStep((fraction(position) - 0.88) / 0.12)
  const sum: Stereo = [0, 0]
  layers.forEach(({ gain, detuneCents, phase, pan }, i) => {
    const tone = (chord: number) => {
      // The phase follows from the absolute time, not from a running sum. The chord tables count
      // in semitones, so cents are divided by 100.
      const cycles = phase + t * (rootHz * ratio(chords[chord % 4][i] + detuneCents / 100))
      return sin(2 * PI * cycles) * (1 - triangle) + (1 - 4 * Math.abs(fraction(cycles) - 0.5)) * triangle
    }
    const chord = Math.floor(position)
    // The next chord is worked out only during a blend. `tone` wraps the number modulo 4, so the
    // fourth chord leads back to the first.
    const value = (tone(chord) * (1 - blend) + (blend && tone(chord + 1) * blend)) * gain
    // Cosine and sine keep the power equal across the pan: -1 is left only, and 0 gives each side
    // about 0.71.
    sum[0] += value * cos(((pan + 1) * PI) / 4)
    sum[1] += value * sin(((pan + 1) * PI) / 4)
  })
  return sum
}

/**
 * Reads `--name value` and `--name=value`; a repeated flag keeps its last value. Names are not
 * checked, so an unknown flag is returned like the others.
 */
export function parseArguments(args: readonly string[]): Record<string, string> {
  const flags = new Map<string, string>()
  for (let i = 0; i < args.length; i++) {
    if (!args[i].startsWith("--")) throw new Error(`unexpected argument: ${args[i]}`)
    const [name, ...joined] = args[i].slice(2).split("=")
    // Only the first `=` separates, so a value may contain more of them. Without one, the next
    // argument is used up as the value.
    const value = joined.length ? joined.join("=") : args[++i]
    // An empty value is accepted only in the joined form, where it was plainly meant.
    if (!joined.length && (!value || value.startsWith("--"))) throw new Error(`missing value for --${name}`)
    flags.set(name, value)
  }
  return Object.fromEntries(flags)
}

export async function main(args: string[]): Promise<number> {
  try {
    const { mood, seed, seconds = 90, tempo, output } = parseArguments(args)
    // The usual name carries each input, so pieces made from different settings do not replace one
    // another.
    const usual = join(dataDir(), "music", `ambient-${mood}-${seed}-${tempo ?? "default"}bpm-${seconds}s.wav`)
    console.log(JSON.stringify(await generateAmbient({ mood, seed, seconds, tempo, output: output ?? usual }), null, 2))
    return 0
  } catch (error) {
    console.error(messageOf(error))
    return 1
  }
}
