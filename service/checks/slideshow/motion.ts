// What moves in an exported film, seen in small grey samples of it.
import { execFile } from "node:child_process"
import { promisify } from "node:util"
import type { VideoProject } from "../../../contracts/film/project.ts"
import type { Rect } from "../../../picture/components/layout.ts"
import { mediaCommand, run } from "../../base/processes/run-program.ts"
import { registerTaskChild } from "../../base/processes/task-registry.ts"
import { decodePng } from "../../render/stills/png.ts"
import { slideshowRules } from "./rules.ts"

/** One byte for each pixel. */
export type GreyFrame = { width: number; height: number; data: Uint8Array }

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
const OUTPUT_LIMIT = 96 * 2 ** 20

/** The whole film in one run of the decoder, and the length of its pictures. */
export async function sampleMotion(video: string, { fps, ...film }: VideoProject) {
  const { width, sampleFps } = slideshowRules
  const height = Math.max(2, Math.round((width * film.height) / film.width))
  const asked = ["-v", "error", "-select_streams", "v:0", "-show_entries", "stream=duration", "-of", "json", video]
  const seconds = Number(JSON.parse((await run("ffprobe", asked, { timeout: 30_000 })).stdout).streams?.[0]?.duration)

  // Unlike the filter `fps`, this never repeats a frame, which would look like stillness.
  const filter = `select='gte(n,selected_n*${fps}/${sampleFps})',scale=${width}:${height},format=gray`
  const output = ["-fps_mode", "passthrough", "-c:v", "png", "-f", "image2", "-update", "1", "pipe:1"]
  const args = ["-v", "error", "-nostdin", "-i", video, "-an", "-vf", filter, ...output]
  const limits = { encoding: "buffer", maxBuffer: OUTPUT_LIMIT, timeout: 120_000 } as const
  const decoding = promisify(execFile)(mediaCommand("ffmpeg", args), args, limits)
  registerTaskChild(decoding.child, false, "ffmpeg")
  const frames = motionFrames((await decoding).stdout)
  if (frames.some(frame => frame.width !== width || frame.height !== height)) throw new Error("sample of another size")
  return { frames, seconds }
}

/** Takes PNG images that follow one another. */
export function motionFrames(stream: Uint8Array): GreyFrame[] {
  const bytes = Buffer.from(stream.buffer, stream.byteOffset, stream.byteLength)
  const frames: GreyFrame[] = []
  for (let start = 0; start < bytes.length; ) {
    const end = endOfImage(bytes, start)
    const { width, height, data: rgba } = decodePng(bytes.subarray(start, end))
    const data = new Uint8Array(width * height)
    for (let pixel = 0; pixel < data.length; pixel++) data[pixel] = rgba[pixel * 4]
    frames.push({ width, height, data })
    start = end
  }
  return frames
}

function endOfImage(bytes: Buffer, start: number): number {
  if (!SIGNATURE.equals(bytes.subarray(start, start + SIGNATURE.length))) throw new Error("sample is no PNG image")
  // A chunk is its length, its type, its data and a check value.
  for (let at = start + SIGNATURE.length; at + 12 <= bytes.length; ) {
    const end = at + bytes.readUInt32BE(at) + 12
    if (end <= bytes.length && bytes.toString("latin1", at + 4, at + 8) === "IEND") return end
    at = end
  }
  throw new Error("sample is truncated")
}

/** Within a box that is given in pixels of the film. */
export function motionDifference(
  before: Uint8Array,
  after: Uint8Array,
  width: number,
  height: number,
  box: Rect,
  filmWidth: number,
  filmHeight: number,
): { changedRatio: number | null; pixels: number } {
  let pixels = 0
  let moving = 0
  for (let y = 0; y < height; y++) {
    const filmY = ((y + 0.5) / height) * filmHeight
    if (filmY < box.top || filmY >= box.bottom) continue
    for (let x = 0; x < width; x++) {
      const filmX = ((x + 0.5) / width) * filmWidth
      if (filmX < box.left || filmX >= box.right) continue
      pixels++
      if (Math.abs(before[y * width + x] - after[y * width + x]) > slideshowRules.channelDelta) moving++
    }
  }
  return { changedRatio: pixels ? moving / pixels : null, pixels }
}
