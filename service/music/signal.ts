// What the bed, the effects and the generated music are made with.
export const WAV_HEADER_BYTES = 44
/** Sample frames that are computed and written at a time. */
export const BLOCK = 16384
export const STEREO_PCM = ["-ar", "48000", "-ac", "2", "-c:a", "pcm_s16le"]

/** Of 16-bit stereo samples. */
export function wavHeader(dataBytes: number, rate = 48000): Buffer {
  const header = Buffer.alloc(WAV_HEADER_BYTES)
  header.write("RIFF", 0)
  header.writeUInt32LE(36 + dataBytes, 4)
  header.write("WAVEfmt ", 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(2, 22)
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate * 4, 28)
  header.writeUInt16LE(4, 32)
  header.writeUInt16LE(16, 34)
  header.write("data", 36)
  header.writeUInt32LE(dataBytes, 40)
  return header
}

export const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

export function smoothStep(value: number): number {
  const v = clamp(value, 0, 1)
  return v * v * (3 - 2 * v)
}

/** The mulberry32 generator: numbers from 0 up to 1, the same for the same seed. */
export function makeRandom(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}
