// What an MP4 file's own index tells of its tracks. Starting a program to ask takes longer than joining two films.
import { type FileHandle, open } from "node:fs/promises"
import { sha256 } from "../../base/disk/digest.ts"

type FilmHeader = {
  seconds: number
  video?: {
    width: number
    height: number
    packets: number
    /** Of its H.264 parameter sets, in the form in which ffprobe gives it. */
    fingerprint: string
  }
  audio?: { packets: number }
}

type Box = { type: string; start: number; end: number }

/** Null for whatever is not plainly a whole H.264 film, which says nothing against the file. */
export async function filmHeader(file: string): Promise<FilmHeader | null> {
  const handle = await open(file).catch(() => null)
  if (!handle) return null
  try {
    const film = await readIndex(handle)
    return film && headerOf(film)
  } catch {
    return null
  } finally {
    await handle.close()
  }
}

/** `held` is how many bytes of pictures and sound are there. */
type Film = { index: Buffer; held: number }

async function readIndex(handle: FileHandle): Promise<Film | null> {
  const { size } = await handle.stat()
  const head = Buffer.alloc(16)
  let index: Buffer | null = null
  let held = 0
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
    if (box.type === "mdat") held += length - box.start
    start += length
  }
  return index && { index, held }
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

function headerOf({ index, held }: Film): FilmHeader | null {
  const header: FilmHeader = { seconds: lengthOf(find(index, "mvhd")) }
  let promised = 0
  for (const [type, track] of boxesIn(index)) {
    if (type !== "trak") continue
    const media = find(track, "mdia")
    const kind = KINDS[find(media, "hdlr").toString("latin1", 8, 12)]
    if (!kind || header[kind]) return null
    const samples = find(media, "minf", "stbl")
    const { packets, bytes } = packetsOf(find(samples, "stsz"))
    promised += bytes
    if (kind === "audio") header.audio = { packets }
    else header.video = { packets, ...pictureOf(samples) }
  }
  return promised <= held ? header : null
}

/** Their sizes stand one after another, unless all have the same. */
function packetsOf(sizes: Buffer) {
  const [same, packets] = [sizes.readUInt32BE(4), sizes.readUInt32BE(8)]
  let bytes = same * packets
  for (let packet = 0; !same && packet < packets; packet++) bytes += sizes.readUInt32BE(12 + 4 * packet)
  return { packets, bytes }
}

function lengthOf(movie: Buffer): number {
  const isLong = movie[0] === 1
  const timescale = movie.readUInt32BE(isLong ? 20 : 12)
  return (isLong ? Number(movie.readBigUInt64BE(24)) : movie.readUInt32BE(16)) / timescale
}

const KINDS: Record<string, "video" | "audio" | undefined> = { vide: "video", soun: "audio" }

function pictureOf(samples: Buffer) {
  const picture = find(find(samples, "stsd").subarray(8), "avc1")
  return {
    width: picture.readUInt16BE(24),
    height: picture.readUInt16BE(26),
    fingerprint: `SHA256:${sha256(find(picture.subarray(78), "avcC"))}`,
  }
}
