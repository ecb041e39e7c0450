// WAV files, as far as their headers go.
import { open } from "node:fs/promises"

export const WAV_HEADER_BYTES = 44
/** Far more than any writer puts before the samples. */
const HEAD_BYTES = 4096

type WavLayout = {
  /** Of plain 16-bit samples. */
  isPcm16: boolean
  channels: number
  rate: number
  /** Where the samples begin. */
  dataAt: number
  /** As the header says. */
  dataBytes: number
  fileBytes: number
}

/** For 16-bit samples; `samples` counts those of one channel. */
export function wavHeader({
  samples,
  channels = 1,
  rate = 48000,
}: {
  samples: number
  channels?: number
  rate?: number
}) {
  const frameBytes = channels * 2
  const header = Buffer.alloc(WAV_HEADER_BYTES)
  header.write("RIFF", 0)
  header.writeUInt32LE(36 + samples * frameBytes, 4)
  header.write("WAVEfmt ", 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(channels, 22)
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate * frameBytes, 28)
  header.writeUInt16LE(frameBytes, 32)
  header.writeUInt16LE(16, 34)
  header.write("data", 36)
  header.writeUInt32LE(samples * frameBytes, 40)
  return header
}

/** Null for a file that is no WAV. Writers put chunks of their own before the samples, so those are looked for. */
export async function wavLayout(file: string): Promise<WavLayout | null> {
  const handle = await open(file)
  try {
    const [{ buffer, bytesRead }, { size }] = await Promise.all([
      handle.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0),
      handle.stat(),
    ])
    return layoutOf(buffer.subarray(0, bytesRead), size)
  } finally {
    await handle.close()
  }
}

function layoutOf(head: Buffer, fileBytes: number): WavLayout | null {
  const tag = (at: number) => head.toString("latin1", at, at + 4)
  if (tag(0) !== "RIFF" || tag(8) !== "WAVE") return null
  let format: Pick<WavLayout, "isPcm16" | "channels" | "rate"> | undefined
  for (let at = 12; at + 8 <= head.length; ) {
    const size = head.readUInt32LE(at + 4)
    if (tag(at) === "data") return format ? { ...format, dataAt: at + 8, dataBytes: size, fileBytes } : null
    if (tag(at) === "fmt " && at + 24 <= head.length) {
      const isPcm16 = head.readUInt16LE(at + 8) === 1 && head.readUInt16LE(at + 22) === 16
      format = { isPcm16, channels: head.readUInt16LE(at + 10), rate: head.readUInt32LE(at + 12) }
    }
    at += 8 + size + (size % 2)
  }
  return null
}

export const isWhole = ({ dataAt, dataBytes, fileBytes }: WavLayout) => dataAt + dataBytes <= fileBytes
