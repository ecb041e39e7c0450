import { execFile } from "node:child_process"
import { ffmpegProgram } from "../ffmpeg.ts"
import type { Size } from "./capture.ts"

const BLOCK = 12
const FAR = 48

/** Right scenes have none or one such block, wrong ones hundreds. */
export const LIKE = 8

type RawPicture = { pixels: Uint8Array; order: "BGR" | "RGB" }

/** The number of blocks whose mean colour is far off. Softer edges cancel out, missing or misplaced things do not. */
export async function differingBlocks(
  { pixels, order }: RawPicture,
  jpeg: Buffer,
  { width, height }: Size,
  binariesDirectory?: string | null,
): Promise<number> {
  const [across, down] = [Math.ceil(width / BLOCK), Math.ceil(height / BLOCK)]
  const area = across * down
  const shown = await meanColours(jpeg, across, down, binariesDirectory)
  const [red, blue] = order === "RGB" ? [0, 2] : [2, 0]
  let count = 0
  for (let block = 0; block < area; block++) {
    const left = (block % across) * BLOCK
    const top = Math.floor(block / across) * BLOCK
    const right = Math.min(left + BLOCK, width)
    const bottom = Math.min(top + BLOCK, height)
    let [r, g, b] = [0, 0, 0]
    for (let y = top; y < bottom; y++) {
      const end = (y * width + right) * 4
      for (let at = (y * width + left) * 4; at < end; at += 4) {
        r += pixels[at + red]!
        g += pixels[at + 1]!
        b += pixels[at + blue]!
      }
    }
    const off = [g, b, r].map((sum, plane) => Math.abs(sum / BLOCK ** 2 - shown[plane * area + block]!))
    if (Math.max(...off) > FAR) count++
  }
  return count
}

/** Planes of green, blue and red. By ffmpeg, because the pages wait while this process is busy. */
function meanColours(jpeg: Buffer, across: number, down: number, binariesDirectory?: string | null): Promise<Buffer> {
  const filter = `format=gbrp,pad=${across * BLOCK}:${down * BLOCK}:0:0:black,scale=${across}:${down}:flags=area`
  const input = ["-v", "error", "-f", "image2pipe", "-c:v", "mjpeg", "-i", "pipe:0"]
  return new Promise((resolve, reject) => {
    const args = [...input, "-vf", filter, "-frames:v", "1", "-f", "rawvideo", "-pix_fmt", "gbrp", "pipe:1"]
    const child = execFile(
      ffmpegProgram(binariesDirectory),
      args,
      { encoding: "buffer", maxBuffer: 1e8 },
      (error, planes) => {
        if (!error) return resolve(planes)
        const isMissing = "code" in error && typeof error.code === "string"
        reject(isMissing ? new Error(`ffmpeg could not be started: ${error.message}`) : error)
      },
    )
    child.stdin?.on("error", () => {})
    child.stdin?.end(jpeg)
  })
}
