// An arranged track in one of five styles, each with instruments of its own from sine partials, plucks and noise.
import { makeRandom, smoothStep } from "../../service/music/signal.ts"
import { checkSeed, checkTrack, fraction, ratio, type Stereo, writeTrack } from "./synthesis.ts"

export const STYLE_GENERATOR_VERSION = "style-v1"
const RATE = 24000

const { sin, exp, min, max, PI } = Math

const note = (hz: number, time: number, phase: number) => sin(2 * PI * (hz * time + phase))
/**
 * `e` is the seconds since the string was struck. A linear rise over 8 ms starts it from silence
 * without a click, then it falls to about 37% every 0.24 s. At `e` = 0 the result is 0, which the
 * folk strum needs for strings that are not struck yet.
 */
const pluck = (hz: number, e: number, phase: number) =>
  min(1, e / 0.008) *
  exp(-4.2 * e) *
  (note(hz, e, phase) + 0.36 * note(2 * hz, e, phase) + 0.16 * note(3 * hz, e, phase))
/**
 * Dies away at half the rate of `pluck`. The partials at 2.002 and 3.01 times the pitch are no
 * whole multiples, so they drift against the fundamental.
 */
const piano = (hz: number, e: number, phase: number) =>
  min(1, e / 0.009) *
  exp(-2.1 * e) *
  (note(hz, e, phase) + 0.48 * note(2.002 * hz, e, phase) + 0.2 * note(3.01 * hz, e, phase))

/** What all voices know at one frame. */
type Moment = {
  t: number
  /** The length of a beat, its number, and the seconds since it fell. */
  beat: number
  count: number
  e: number
  section: number
  /**
   * Climbs from 0.35 to 1, which it reaches at about 76% of the track (0.65 / 0.85), and stays
   * there.
   */
  rise: number
  /**
   * Goes from 0 to 1 in the first 6 ms of a beat, to hide the jump of a voice that starts anew
   * there.
   */
  attack: number
  isDownbeat: boolean
  root: number
  /** The tone of the arpeggio. */
  upper: number
  noise: number
  /**
   * Phases in cycles, not radians: `note` multiplies them by 2π. They are drawn once per track, as
   * a new draw at each frame would turn the sines into noise.
   */
  ph: number[]
  /** One of the chord's four tones, an octave up. */
  high(place: number): number
  /** A tone of the chord that is held, changing over from that of the chord before. */
  held(place: number, phase: number, options?: { times?: number; semitones?: number; wobble?: number }): number
}

type Style = {
  rootHz: number
  /**
   * Semitones from `rootHz`, in four rows of four. `momentAt` picks rows and tones by remainders
   * of 4, so a shorter row would lead to NaN samples.
   */
  chords: number[][]
  /**
   * Only reported in the returned parameters; a style grows by using `section` or `rise` in its
   * own `play`.
   */
  arrangement: "rise" | "flat"
  instruments: string[]
  play(moment: Moment): Stereo
}

const STYLE_TABLE: Record<string, Style> = {
  "steady-electronic": {
    rootHz: 110,
    // biome-ignore format: a row
    chords: [[0, 4, 7, 11], [-2, 3, 7, 10], [-5, 0, 4, 7], [-3, 2, 5, 9]],
    arrangement: "rise",
    instruments: ["warm synth pad", "sine bass", "soft tick"],
    play({ e, count, section, attack, root, noise, ph, held }) {
      const pad = 0.26 * (held(0, ph[0]) + 0.35 * held(0, ph[1], { times: 2 })) + 0.12 * held(2, ph[2])
      const bass = 0.19 * attack * exp(-2.2 * e) * note(root / 2, e, ph[3])
      const tick = 0.025 * attack * exp(-25 * e) * noise
      const arpeggio = 0.06 * held(count % 4, ph[4], { semitones: 12 })
      const growth = 0.65 + 0.35 * section
      return [growth * (pad + bass + tick), growth * (0.85 * pad + bass + 0.6 * tick + arpeggio)]
    },
  },
  "piano-strings": {
    rootHz: 130.813,
    // biome-ignore format: a row
    chords: [[0, 4, 7, 12], [-3, 0, 5, 9], [-5, 0, 4, 7], [-2, 2, 5, 9]],
    arrangement: "rise",
    instruments: ["additive piano", "detuned strings"],
    play({ t, e, beat, rise, isDownbeat, root, upper, ph, held }) {
      const key = 0.32 * piano(upper, e, ph[0])
      const low = isDownbeat ? 0.19 * piano(root, e, ph[1]) : 0
      // The squared sine repeats every 8 beats, one phrase: the factor is 0.65 as the chord
      // changes and 1 four beats later.
      const swell = 0.65 + 0.35 * sin((2 * PI * t) / (16 * beat)) ** 2
      const string = rise * 0.18 * (held(0, ph[2]) + 0.4 * held(0, ph[3], { times: 2.004 })) * swell
      return [key + low + string, 0.72 * key + 0.8 * low + 1.12 * string + 0.05 * piano(1.5 * upper, e, ph[4])]
    },
  },
  "light-folk": {
    rootHz: 146.832,
    // biome-ignore format: a row
    chords: [[0, 4, 7, 12], [5, 9, 12, 16], [7, 11, 14, 19], [4, 7, 11, 16]],
    arrangement: "flat",
    instruments: ["plucked guitar", "acoustic bass", "shaker"],
    play({ e, beat, count, attack, isDownbeat, root, upper, noise, ph, high }) {
      // On odd beats the strum waits 0.17 of a beat, 85 ms at 120 BPM. Until then `s` is 0 and the
      // strings are silent; the second and third follow the first by 35 and 70 ms.
      const s = max(0, e - (count % 2) * 0.17 * beat)
      const strum =
        0.18 * pluck(upper, s, ph[0]) +
        0.13 * pluck(high(1), max(0, s - 0.035), ph[1]) +
        0.12 * pluck(high(2), max(0, s - 0.07), ph[2])
      const bass = isDownbeat ? 0.18 * pluck(root / 2, e, ph[3]) : 0
      const shaker = 0.025 * attack * exp(-30 * e) * noise
      return [strum + bass + shaker, 0.77 * strum + bass + 0.8 * shaker]
    },
  },
  "chinese-classical": {
    rootHz: 130.813,
    // biome-ignore format: a row
    chords: [[0, 2, 7, 9], [-3, 2, 5, 9], [-5, 0, 2, 7], [-2, 2, 7, 9]],
    arrangement: "rise",
    instruments: ["zither pluck", "vibrato flute", "low drum"],
    play({ t, e, count, rise, attack, isDownbeat, upper, ph, held }) {
      const zither = 0.26 * pluck(upper, e, ph[0])
      // Moves on every two beats: tones 1, 2, 3 and 0 over the eight beats of a phrase.
      const place = (Math.floor(count / 2) + 1) % 4
      const tone = held(place, ph[1], { semitones: 12, wobble: 0.6 * sin(2 * PI * 5 * t) })
      const flute = rise * 0.19 * (tone + 0.11 * held(place, ph[2], { semitones: 12, times: 2 }))
      const drum = isDownbeat ? 0.11 * attack * exp(-13 * e) * note(66 - 16 * min(1, 9 * e), e, ph[3]) : 0
      return [zither + flute + drum, 0.73 * zither + 1.08 * flute + drum]
    },
  },
  "minimal-electronic": {
    rootHz: 110,
    // biome-ignore format: a row
    chords: [[0, 7, 12, 16], [-2, 5, 10, 14], [-5, 2, 7, 12], [-3, 4, 9, 12]],
    arrangement: "flat",
    instruments: ["short sine key", "sub bass", "dry click"],
    play({ e, attack, upper, noise, ph, held }) {
      const pulse = 0.24 * attack * exp(-4.8 * e) * note(upper, e, ph[0])
      const sub = 0.18 * held(0, ph[1], { times: 0.5 })
      const click = 0.022 * attack * exp(-40 * e) * noise
      return [pulse + sub + click, 0.75 * pulse + sub + 0.65 * click + 0.05 * held(0, ph[2], { times: 2 })]
    },
  },
}

export const STYLES = Object.keys(STYLE_TABLE)
export const STYLE_INSTRUMENTS = Object.fromEntries(STYLES.map(name => [name, STYLE_TABLE[name].instruments]))

type StyleOptions = { seed: number; style: string; seconds: number; tempo: number; output: string }

export async function generateStyleTrack({ seed, style: name, output, ...given }: StyleOptions) {
  // Text that is no number becomes NaN here, which the ranges in `checkTrack` refuse. The seed is
  // not converted, so it has to arrive as a number.
  const [seconds, tempo] = [Number(given.seconds), Number(given.tempo)]
  checkSeed(seed)
  // Comes before the lookup in the table. `STYLES` holds own keys only, so an inherited name such
  // as "toString" is refused as well.
  if (!STYLES.includes(name)) throw new Error(`--style must be one of: ${STYLES.join(", ")}`)
  checkTrack(seconds, 180, tempo, output)

  const style = STYLE_TABLE[name]
  const track = { seed, seconds, beat: 60 / tempo, ph: Array.from({ length: 7 }, makeRandom(seed)) }
  const written = await writeTrack(output, RATE, seconds, frame => {
    const moment = momentAt(frame, style, track)
    // Fades in and out over 1.2 s each. A track shorter than 2.4 s never gets to the full 0.72:
    // one of 1.2 s peaks at half of it, 0.36.
    const level = min(1, moment.t / 1.2, (seconds - moment.t) / 1.2) * 0.72
    return style.play(moment).map(value => value * level) as Stereo
  })
  const { rootHz, chords: progression, arrangement, instruments } = style
  // The 8 beats have to agree with the phrase length that `momentAt` uses.
  const sound = { rootHz, phraseSeconds: 8 * track.beat, progression, arrangement, instruments }
  const recipe = { generatorVersion: STYLE_GENERATOR_VERSION, seed, style: name, tempo, seconds }
  return { ...written, parameters: { ...recipe, ...sound } }
}

type Track = { seed: number; seconds: number; beat: number; ph: number[] }

function momentAt(frame: number, { rootHz, chords }: Style, { seed, seconds, beat, ph }: Track): Moment {
  const t = frame / RATE
  const count = Math.floor(t / beat)
  // Taken from the remainder of the division, so it cannot round below 0 as `t - count * beat`
  // could.
  const e = (t / beat - count) * beat
  const phrase = Math.floor(count / 8)
  // Adding 3 steps back one row without a negative index; the first phrase changes over from the
  // last row.
  const [chord, previous] = [chords[phrase % 4], chords[(phrase + 3) % 4]]
  // Counted from the phrase that the chord belongs to: a remainder may round the other way at its very start.
  const blend = smoothStep((t - phrase * 8 * beat) / 0.08)
  const tone = (semitones: number) => rootHz * ratio(semitones)
  return {
    t,
    beat,
    count,
    e,
    ph,
    section: t / seconds,
    rise: min(1, 0.35 + (0.85 * t) / seconds),
    attack: min(1, e / 0.006),
    isDownbeat: count % 4 === 0,
    root: tone(chord[0]),
    upper: tone(chord[count % 4] + 12),
    noise: 2 * fraction(sin(frame * 12.9898 + seed * 0.001) * 43758.5453) - 1,
    high: place => tone(chord[place] + 12),
    // Runs on `t`, not `e`, so a tone held over several beats is not struck again. For 80 ms both
    // chords sound, with weights that add up to 1. With a root of 110 Hz, a tone going from 0 to
    // -2 semitones fades from 110 Hz to about 98 Hz. `semitones` shifts the tone before `times`
    // multiplies it.
    held(place, phase, { times = 1, semitones = 0, wobble = 0 } = {}) {
      const of = (tones: number[]) => note(times * tone(tones[place] + semitones) + wobble, t, phase)
      return of(previous) * (1 - blend) + of(chord) * blend
    },
  }
}
