// The placed effects as one stereo track, written block by block.
import { open } from "node:fs/promises"
import { clamp } from "../../contracts/values.ts"
import { throughPending } from "../base/disk/pending.ts"
import { wavHeader } from "../base/disk/wav.ts"
import { SAMPLE_RATE } from "../narration/audio.ts"
import { createBackgroundMusicEnvelope, type NarrationWindow, type Silence } from "./bed-envelope.ts"
import { AMBIENCE, type SoundKind, VOICES } from "./sfx-voices.ts"
import { BLOCK } from "./signal.ts"

type Effects = { events: readonly { kind: SoundKind; start: number; end: number }[]; silences: readonly Silence[] }
type Track = { samples: number; windows?: readonly NarrationWindow[]; output: string }

/**
 * Writes the track without holding it whole in memory. The header comes first and already states
 * the final length, so the blocks after it must add up to exactly `samples` frames. The returned
 * peak is measured before rounding to 16 bits.
 */
export async function renderSfxTrack(effects: Effects, track: Track) {
  const { samples, output } = track
  const mixBlock = createMixer(effects, track)
  let peak = 0
  await throughPending(output, `${output}.${process.pid}.sfx.wav`, async pending => {
    const file = await open(pending, "w")
    try {
      await file.writeFile(wavHeader({ samples, channels: 2 }))
      for (let first = 0; first < samples; first += BLOCK) {
        const mix = mixBlock(first, Math.min(samples, first + BLOCK))
        const block = new Int16Array(mix.length)
        for (let i = 0; i < mix.length; i++) {
          peak = Math.max(peak, Math.abs(mix[i]))
          // The mixer has clamped the values to -1 to 1, so the product stays within 16 bits.
          block[i] = Math.round(mix[i] * 32767)
        }
        await file.writeFile(new Uint8Array(block.buffer))
      }
    } finally {
      await file.close()
    }
  })
  return { output, samples, peak: Number(peak.toFixed(3)) }
}

/** Blocks are asked for in order: every voice goes on where the last one left it. */
function createMixer({ events, silences }: Effects, { samples, windows = [] }: Track) {
  const seconds = samples / SAMPLE_RATE
  const level = { volume: 1, fadeOutSeconds: 0, silences }
  const ambience = createBackgroundMusicEnvelope(windows, seconds, { ...level, duckDb: AMBIENCE.duckDb })
  // With no windows and no ducking this envelope follows the silences alone, and a transition of 0
  // makes their edges hard. It is applied to the finished mix, so it cuts through effects that are
  // already sounding.
  const gate = createBackgroundMusicEnvelope([], seconds, { ...level, duckDb: 0, transitionSeconds: 0 })
  // The seed depends on the place in the list: 20976 for the first event, 28895 for the second.
  // Two equal effects thus get different noise, yet the same plan gives the same track again.
  const voices = events.map(({ kind, start, end }, i) => ({
    from: Math.round(start * SAMPLE_RATE),
    to: Math.round(end * SAMPLE_RATE),
    voice: VOICES[kind](0x51f0 + i * 7919, { seconds: end - start, levelAt: t => ambience(start + t) }),
  }))
  // One buffer serves every block, so a block has to be used up before the next is asked for.
  const buffer = new Float64Array(2 * BLOCK)

  return (first: number, end: number) => {
    const mix = buffer.subarray(0, 2 * (end - first)).fill(0)
    for (const { from, to, voice } of voices) {
      for (let n = Math.max(first, from); n < Math.min(end, to); n++) {
        const [left, right] = voice((n - from) / SAMPLE_RATE)
        mix[2 * (n - first)] += left
        mix[2 * (n - first) + 1] += right
      }
    }
    for (let i = 0; i < mix.length; i++) {
      // Left and right share one moment: values 6 and 7 both belong to frame 3 of the block.
      if (mix[i]) mix[i] = clamp(mix[i] * gate((first + (i >> 1)) / SAMPLE_RATE), -1, 1)
    }
    return mix
  }
}
