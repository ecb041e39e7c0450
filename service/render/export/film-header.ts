// What an MP4 file's own index tells of its pictures. Starting a program to ask takes longer than joining two films.
import { type FileHandle, open } from "node:fs/promises"
import { sha256 } from "../../base/disk/digest.ts"

export type FilmHeader = {
  width: number
  height: number
  frames: number
  /** Of its H.264 parameter sets, in the form in which ffprobe gives it. */
  fingerprint: string
}

type Box = { type: string; start: number; end: number }

/** Null for whatever is not plainly a whole H.264 film, which says nothing against the file. */
export async function filmHeader(file: string): Promise<FilmHeader | null> {
  const handle = await open(file).catch(() => null)
  if (!handle) return null
  try {
    const index = await readIndex(handle)
    return index && headerOf(index)
  } catch {
    return null
  } finally {
    await handle.close()
  }
}

async function readIndex(handle: FileHandle): Promise<Buffer | null> {
  const { size } = await handle.stat()
  const head = Buffer.alloc(16)
  let index: Buffer | null = null
  let start = 0
  while (start < size) {
    await handle.read(head, 0, 16, start)
    const box = boxAt(head, 0)
    const length = box.end
    if (length < 8 || start + length > size) return null
    if (box.type === "moov") {
      index = Buffer.alloc(length - box.start)
      await handle.read(index, 0, index.length, start + box.start)
    }
    start += length
  }
  return index
}

/** `start` and `end` are those of its content. */
function boxAt(data: Buffer, at: number): Box {
  const length = data.readUInt32BE(at)
  const isLong = length === 1
  const end = at + (isLong ? Number(data.readBigUInt64BE(at + 8)) : length)
  return { type: data.toString("latin1", at + 4, at + 8), start: at + (isLong ? 16 : 8), end }
}

function boxesIn(data: Buffer): [type: string, content: Buffer][] {
  const boxes: [string, Buffer][] = []
  for (let at = 0; at + 8 <= data.length; ) {
    const { type, start, end } = boxAt(data, at)
    if (end < start) throw new RangeError(`a box of ${end - at} bytes`)
    boxes.push([type, data.subarray(start, end)])
    at = end
  }
  return boxes
}

function find(data: Buffer, ...path: string[]): Buffer {
  return path.reduce((content, name) => {
    const found = boxesIn(content).find(([type]) => type === name)
    if (!found) throw new RangeError(`no ${name}`)
    return found[1]
  }, data)
}

function headerOf(index: Buffer): FilmHeader | null {
  const tracks = boxesIn(index).filter(([type]) => type === "trak")
  if (tracks.length !== 1) return null
  const samples = find(tracks[0][1], "mdia", "minf", "stbl")
  const picture = find(find(samples, "stsd").subarray(8), "avc1")
  return {
    width: picture.readUInt16BE(24),
    height: picture.readUInt16BE(26),
    frames: find(samples, "stsz").readUInt32BE(8),
    fingerprint: `SHA256:${sha256(find(picture.subarray(78), "avcC"))}`,
  }
}
