import type { FileHandle } from "node:fs/promises"

/** Where the samples of a 48 kHz 16-bit WAV file lie. */
export type PcmPlace = { offset: number; channels: number; samples: number }

export const SAMPLE_RATE = 48000
export const HEADER_BYTES = 44

/** The samples of a WAV file that can be mixed as it is, else nothing. */
export async function pcmPlace(file: FileHandle): Promise<PcmPlace | undefined> {
  const { size } = await file.stat()
  const head = Buffer.alloc(24)
  const read = async (at: number, length: number) => (await file.read(head, 0, length, at)).bytesRead === length
  if (!(await read(0, 12)) || head.toString("latin1", 0, 4) !== "RIFF" || head.toString("latin1", 8, 12) !== "WAVE")
    return

  let channels = 0
  for (let at = 12; await read(at, 8); ) {
    const name = head.toString("latin1", 0, 4)
    const length = head.readUInt32LE(4)
    at += 8
    if (name === "fmt ") {
      if (!(await read(at, 16))) return
      channels = head.readUInt16LE(2)
      const fits = head.readUInt16LE(0) === 1 && head.readUInt32LE(4) === SAMPLE_RATE && head.readUInt16LE(14) === 16
      if (!fits || channels < 1 || channels > 2) return
    }
    if (name === "data") {
      // A writer that could not go back leaves a length of its own choice: the file's end counts then.
      const bytes = Math.min(length || Number.POSITIVE_INFINITY, size - at)
      return channels ? { offset: at, channels, samples: Math.floor(bytes / 2 / channels) } : undefined
    }
    at += length + (length % 2)
  }
}

/** The first bytes of a 48 kHz stereo 16-bit WAV file. */
export function stereoHeader(samples: number): Buffer {
  const bytes = samples * 4
  const header = Buffer.alloc(HEADER_BYTES)
  const size = (value: number) => Math.min(value, 0xffffffff)
  header.write("RIFF", 0, "latin1")
  header.writeUInt32LE(size(bytes + HEADER_BYTES - 8), 4)
  header.write("WAVEfmt ", 8, "latin1")
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(2, 22)
  header.writeUInt32LE(SAMPLE_RATE, 24)
  header.writeUInt32LE(SAMPLE_RATE * 4, 28)
  header.writeUInt16LE(4, 32)
  header.writeUInt16LE(16, 34)
  header.write("data", 36, "latin1")
  header.writeUInt32LE(size(bytes), 40)
  return header
}
