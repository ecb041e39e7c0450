/*
 * Builds a stereo piece of music by adding sine tones into two float buffers, then turns the sums
 * into 16-bit samples behind a WAV header. Tones may overlap freely because they only add up;
 * limiting and fading therefore come last, on the finished sum.
 */
import { SAMPLE_RATE, stereoHeader } from "../render/sound-wav.ts"

const BEAT = 0.875
/**
 * As long as the film: 4 × 105 + 15 = 435 frames at 30 a second.
 */
const SECONDS = 14.5
const FADE = 1.2

/** One bar for each scene, as half-tones above A2: a chord that swells, and notes in half beats. */
const BARS = [
  { chord: [0, 7, 16], notes: [24, 31, 28, 35, 31, 28, 40, 35] },
  { chord: [-4, 8, 15], notes: [27, 32, 36, 39, 36, 32, 44, 39] },
  { chord: [5, 12, 21], notes: [29, 33, 36, 41, 45, 41, 36, 33] },
  { chord: [0, 7, 16], notes: [28, 31, 36, 40, 48] },
]

/**
 * 0 gives 110 Hz, 12 gives 220 Hz.
 */
const pitch = (halfTones: number) => 110 * 2 ** (halfTones / 12)

/** The demonstration's music as a WAV file. */
export function score(): Buffer {
  const length = Math.round(SECONDS * SAMPLE_RATE)
  const sum = [new Float32Array(length), new Float32Array(length)] as const

  /** `shape` gives the loudness of a tone that many seconds after its beginning. */
  const tone = (begin: number, seconds: number, frequency: number, pan: number, shape: (time: number) => number) => {
    const first = Math.round(begin * SAMPLE_RATE)
    // A tone that would outlast the piece is cut at the end of the buffer.
    const end = Math.min(length, first + Math.round(seconds * SAMPLE_RATE))
    for (let at = first; at < end; at++) {
      const time = (at - first) / SAMPLE_RATE
      const angle = time * frequency * 2 * Math.PI
      // The overtone dies away quickly, so a tone begins bright and turns soft.
      const value = shape(time) * (Math.sin(angle) + 0.3 * Math.sin(2 * angle) * Math.exp(-time * 5))
      sum[0][at]! += value * (1 - pan)
      sum[1][at]! += value * pan
    }
  }

  BARS.forEach(({ chord, notes }, bar) => {
    const start = bar * 4 * BEAT
    // Chords last one second longer than their bar and so overlap the next one.
    const held = 4 * BEAT + 1
    chord.forEach((note, index) => {
      const swell = (time: number) => 0.07 * Math.sin((Math.PI * time) / held) ** 1.5
      tone(start, held, pitch(note), 0.3 + index * 0.2, swell)
      // A second voice, 0.3 percent higher and on the mirrored side, makes the chord beat slowly.
      tone(start, held, pitch(note) * 1.003, 0.7 - index * 0.2, swell)
    })
    notes.forEach((note, index) => {
      const begin = start + (index * BEAT) / 2
      // The first 4 milliseconds ramp up, since a sudden start would click.
      const pluck = (time: number) => 0.12 * Math.min(1, time * 250) * Math.exp(-time * 3.2)
      tone(begin, 2, pitch(note), 0.35 + 0.3 * (index % 2), pluck)
      // What a room answers.
      tone(begin + BEAT * 0.75, 2, pitch(note), 0.65 - 0.3 * (index % 2), time => 0.3 * pluck(time))
    })
  })

  const samples = new Int16Array(length * 2)
  for (let at = 0; at < length; at++) {
    const fade = Math.min(1, (length - at) / (FADE * SAMPLE_RATE))
    // `tanh` stays within -1 and 1, so loud sums are bent rather than overflowing the integer.
    // Left and right samples alternate.
    samples[at * 2] = 32767 * Math.tanh(sum[0][at]! * 1.6) * fade
    samples[at * 2 + 1] = 32767 * Math.tanh(sum[1][at]! * 1.6) * fade
  }
  return Buffer.concat([stereoHeader(length), Buffer.from(samples.buffer)])
}
