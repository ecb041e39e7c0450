// What both music generators share.
import { mkdir, writeFile } from "node:fs/promises"
import { dirname } from "node:path"
import { clamp } from "../../contracts/values.ts"
import { WAV_HEADER_BYTES, wavHeader } from "../../service/base/disk/wav.ts"

export type Stereo = [left: number, right: number]

export const ratio = (semitones: number) => 2 ** (semitones / 12)
/**
 * Lies from 0 up to 1 for negative values too: -0.25 gives 0.75, where `%` would keep the sign.
 */
export const fraction = (value: number) => value - Math.floor(value)
/**
 * Scaled so that 1 stays 1. Lower levels are lifted, 0.5 to about 0.63, and what would pass 1 is
 * cut off.
 */
const softLimit = (value: number) => clamp(Math.tanh(1.15 * value) / Math.tanh(1.15), -1, 1)

/**
 * A frame takes 4 bytes: two channels of 16 bits.
 */
export function writeWavHeader(buffer: Buffer, dataBytes: number, rate = 48000): void {
  wavHeader({ samples: dataBytes / 4, channels: 2, rate }).copy(buffer)
}

export function checkSeed(seed: number): void {
  if (!Number.isInteger(seed) || seed < 0 || seed > 0xffffffff) {
    throw new Error("--seed must be an integer from 0 to 4294967295")
  }
}

export function checkTrack(seconds: number, longest: number, tempo: number, output: string): void {
  // Written as a negated range so that NaN, which fails every comparison, is refused too.
  if (!(seconds > 0 && seconds <= longest)) throw new Error(`--seconds must be greater than 0 and at most ${longest}`)
  if (!(tempo >= 40 && tempo <= 180)) throw new Error("--tempo must be between 40 and 180 BPM")
  if (!output) throw new Error("--output is required")
}

/** Asks for every frame in order, and limits it softly. */
export async function writeTrack(output: string, sampleRate: number, seconds: number, frameAt: (i: number) => Stereo) {
  const sampleCount = Math.round(seconds * sampleRate)
  const buffer = Buffer.alloc(WAV_HEADER_BYTES + 4 * sampleCount)
  writeWavHeader(buffer, 4 * sampleCount, sampleRate)
  let peak = 0
  for (let i = 0, at = WAV_HEADER_BYTES; i < sampleCount; i++) {
    for (const channel of frameAt(i)) {
      const value = softLimit(channel)
      peak = Math.max(peak, Math.abs(value))
      // The limit of ±1 keeps the product within 16 bits. The call returns the next offset, so
      // left and right alternate.
      at = buffer.writeInt16LE(Math.round(value * 32767), at)
    }
  }
  // Reached only when all frames are done: if `frameAt` throws, no file is touched.
  await mkdir(dirname(output), { recursive: true })
  await writeFile(output, buffer)
  return { output, sampleRate, channels: 2, bitDepth: 16, sampleCount, durationSeconds: sampleCount / sampleRate, peak }
}
