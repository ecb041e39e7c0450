// Decoded music, repeated to the length of a film. It is read block by block: only the seam is held in memory.
import { type FileHandle, open } from "node:fs/promises"
import { wavHeader } from "../base/disk/wav.ts"
import { SAMPLE_RATE } from "../narration/audio.ts"
import { BLOCK, smoothStep } from "./signal.ts"

export type Loop = { looping: boolean; crossfadeSamples: number; phraseAligned: boolean; period: number }

/** With a phrase length the repeats stay a whole number of phrases apart, so that the beat goes on. */
export function planLoop(
  sourceSamples: number,
  samples: number,
  crossfadeSeconds: number,
  phraseSeconds: number,
): Loop {
  // Music that is long enough gets no crossfade, and its period is its whole length, so the writer
  // never reaches a second round.
  const looping = sourceSamples < samples
  const wanted = Math.round(crossfadeSeconds * SAMPLE_RATE)
  // At most half the source, so that the period is never shorter than the seam that opens each
  // repeat.
  const crossfadeSamples = looping ? Math.min(wanted, Math.floor(sourceSamples / 2)) : 0
  const phrase = Math.round(phraseSeconds * SAMPLE_RATE)
  const usable = sourceSamples - crossfadeSamples
  // For 3.1 s of music, a 0.2 s crossfade and 1.2 s phrases, 2.9 s are usable and two phrases fit:
  // the period is 2.4 s. Without phrases it would be 2.9 s.
  const phrases = looping && phrase > 0 ? Math.floor(usable / phrase) * phrase : 0
  const phraseAligned = phrases > 0 && phrases >= crossfadeSamples
  return { looping, crossfadeSamples, phraseAligned, period: phraseAligned ? phrases : usable }
}

type Bed = Loop & { samples: number; gainAt: (seconds: number) => number }

/**
 * The source must be raw 16-bit stereo, four bytes a sample, and the period above zero, or the
 * position within it is undefined.
 */
export async function writeLooped(source: string, output: string, bed: Bed): Promise<void> {
  const { samples, period, crossfadeSamples, gainAt } = bed
  const music = await open(source)
  try {
    const seam = await readSeam(music, bed)
    const file = await open(output, "w")
    try {
      await file.writeFile(wavHeader({ samples, channels: 2 }))
      for (let done = 0; done < samples; ) {
        const at = done % period
        // The first round starts with the music's own beginning; only repeats have something to
        // fade from.
        const isSeam = done >= period && at < crossfadeSamples
        // A block stops at the end of the film, of the seam or of the period, whichever is
        // nearest, so it never mixes two sources.
        const count = Math.min(BLOCK, samples - done, (isSeam ? crossfadeSamples : period) - at)
        // The seam is copied with slice, because the gain below is applied in place and the
        // block's whole buffer is written. A shared view would spoil the seam for the next repeat.
        const block = isSeam ? seam.slice(2 * at, 2 * (at + count)) : await readMusicPcm(music, at, count)
        for (let i = 0; i < count; i++) {
          const gain = gainAt((done + i) / SAMPLE_RATE)
          block[2 * i] = Math.round(block[2 * i] * gain)
          block[2 * i + 1] = Math.round(block[2 * i + 1] * gain)
        }
        await file.writeFile(new Uint8Array(block.buffer))
        done += count
      }
    } finally {
      await file.close()
    }
  } finally {
    await music.close()
  }
}

/** What follows the period fades into the music's beginning. */
async function readSeam(music: FileHandle, { period, crossfadeSamples }: Loop): Promise<Int16Array> {
  // These samples exist, since period and crossfade together never exceed the source.
  const outgoing = await readMusicPcm(music, period, crossfadeSamples)
  const head = await readMusicPcm(music, 0, crossfadeSamples)
  return outgoing.map((value, i) => {
    // Halving the index gives left and right the same share. It ends at 1, where the music goes on
    // from just behind its head.
    const share = smoothStep((i >> 1) / Math.max(1, crossfadeSamples - 1))
    return Math.round(value * (1 - share) + head[i] * share)
  })
}

async function readMusicPcm(music: FileHandle, from: number, count: number): Promise<Int16Array> {
  const bytes = new Uint8Array(count * 4)
  for (let read = 0; read < bytes.length; ) {
    // One read may return fewer bytes than asked for, so it is repeated until the block is full.
    const { bytesRead } = await music.read(bytes, read, bytes.length - read, from * 4 + read)
    if (!bytesRead) throw new Error("the decoded music is shorter than its file was")
    read += bytesRead
  }
  return new Int16Array(bytes.buffer)
}
