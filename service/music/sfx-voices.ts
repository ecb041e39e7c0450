// The effects themselves, from seeded noise, oscillators and filters. No recording is used.
import { SAMPLE_RATE } from "../narration/audio.ts"
import type { SfxKind } from "./sfx-kinds.ts"
import { makeRandom, smoothStep } from "./signal.ts"

/** `peak` is the second inside the effect that falls on its anchor. */
export const SHAPES = {
  whoosh: { seconds: 0.7, gain: 0.2, peak: 0.42 },
  tick: { seconds: 0.09, gain: 0.32, peak: 0 },
  rise: { seconds: 1.4, gain: 0.22, peak: 1.4 },
  impact: { seconds: 1.2, gain: 0.42, peak: 0 },
}
export const AMBIENCE = { gain: 0.06, duckDb: -6, fadeSeconds: 0.6 }

export type SoundKind = Exclude<SfxKind, "silence">
/** Called once for each sample, in order, with the seconds since the effect began. */
type Voice = (t: number) => [left: number, right: number]
type Placing = { seconds: number; levelAt: (t: number) => number }

const { sin, cos, exp, tanh, PI } = Math
/**
 * The phase step for one sample. The voices add these steps up, so a gliding pitch has no jumps in
 * its wave.
 */
const turn = (hertz: number) => (2 * PI * hertz) / SAMPLE_RATE

function noiseSource(seed: number): () => number {
  const random = makeRandom(seed)
  return () => 2 * random() - 1
}

/** A Chamberlin state-variable filter, whose cutoff may change with every sample. */
function svf() {
  const state = { low: 0, band: 0 }
  return (input: number, cutoff: number, damping: number) => {
    // The cap keeps the filter steady under high cutoffs: at 48000 samples a second, 8000 Hz gives
    // 2 · sin(30°) = 1.
    const f = 2 * sin((PI * Math.min(cutoff, 8000)) / SAMPLE_RATE)
    state.low += f * state.band
    state.band += f * (input - state.low - damping * state.band)
    // The same object comes back each time, so callers must read `low` or `band` before the next
    // call.
    return state
  }
}

export const VOICES: Record<SoundKind, (seed: number, placing: Placing) => Voice> = {
  whoosh(seed) {
    const { seconds, gain, peak } = SHAPES.whoosh
    const [noise, filter] = [noiseSource(seed), svf()]
    return t => {
      // After the peak the sound dies away exponentially, which never quite reaches zero, so a
      // second factor closes the last 50 ms without a click.
      const envelope = t <= peak ? smoothStep(t / peak) : exp(-(t - peak) / 0.09) * smoothStep((seconds - t) / 0.05)
      // Both halves meet at the peak: 300 · 9 = 2700 Hz.
      const cutoff = t <= peak ? 300 * 9 ** (t / peak) : 2700 * exp(-(t - peak) / 0.25)
      const value = filter(noise(), cutoff, 0.9).band * envelope * gain * 2.2
      // The angle runs from 18° to 72°, so the sound moves from left to right. Cosine and sine
      // keep the summed power of the two sides constant on the way.
      const angle = ((-0.6 + (1.2 * t) / seconds + 1) * PI) / 4
      return [value * cos(angle), value * sin(angle)]
    }
  },
  tick(seed) {
    const { seconds, gain } = SHAPES.tick
    const noise = noiseSource(seed)
    let [low, high] = [0, 0]
    return t => {
      low += turn(2200)
      high += turn(3310)
      const ring = (0.6 * sin(low) + 0.4 * sin(high)) * exp(-t / 0.014)
      // The noise fades far faster than the ring, in about 3 ms against 14 ms, and so colours just
      // the attack.
      const value = (ring + 0.35 * noise() * exp(-t / 0.003)) * gain * smoothStep((seconds - t) / 0.01)
      return [value, value]
    }
  },
  rise(seed) {
    const { seconds, gain } = SHAPES.rise
    const [noise, filter] = [noiseSource(seed), svf()]
    let phase = 0
    return t => {
      const envelope = Math.min(1, t / seconds) ** 2 * smoothStep((seconds - t) / 0.03)
      // The pitch climbs two octaves, from 220 to 880 Hz, while the noise filter below opens from
      // 200 to 3000 Hz.
      phase += turn(220 * 4 ** (t / seconds))
      const air = filter(noise(), 200 * 15 ** (t / seconds), 0.7).band * 1.6
      const value = (0.7 * air + 0.3 * sin(phase)) * envelope * gain
      // What one side gains the other loses, so the sum of both stays 1.8 times `value`.
      const sway = 0.1 * sin(phase / 2)
      return [value * (0.9 + sway), value * (0.9 - sway)]
    }
  },
  impact(seed) {
    const { seconds, gain } = SHAPES.impact
    const [noise, filter] = [noiseSource(seed), svf()]
    let phase = 0
    return t => {
      // The pitch falls from 120 Hz towards 42 Hz and is near 71 Hz after 0.06 seconds.
      phase += turn(42 + 78 * exp(-t / 0.06))
      const body = tanh(1.6 * sin(phase)) * exp(-t / 0.32)
      const click = filter(noise(), 900, 1).low * 2.5 * exp(-t / 0.02)
      const value = (0.85 * body + 0.4 * click) * gain * smoothStep((seconds - t) / 0.1)
      return [value, value]
    }
  },
  ambience(seed, { seconds, levelAt }) {
    const { gain, fadeSeconds } = AMBIENCE
    // A second seed gives the right side its own noise; with equal noise the sound would lose most
    // of its width.
    const [leftNoise, rightNoise] = [noiseSource(seed), noiseSource(seed ^ 0x9e3779b9)]
    const [left, right] = [svf(), svf()]
    return t => {
      // The lower of the two fades wins. An effect shorter than 1.2 seconds never reaches full
      // level: at 0.6 seconds long it peaks at one half.
      const fade = Math.min(smoothStep(t / fadeSeconds), smoothStep((seconds - t) / fadeSeconds))
      // A slow swell of about 14 seconds moves the level between 0.7 and 1, and `levelAt` adds the
      // ducking under narration.
      const level = gain * fade * (0.85 + 0.15 * sin(2 * PI * 0.07 * t)) * levelAt(t)
      return [left(leftNoise(), 380, 1.2).low * level * 3, right(rightNoise(), 420, 1.2).low * level * 3]
    }
  },
}
