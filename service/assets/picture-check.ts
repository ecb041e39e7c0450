// A picture is taken only when it has been decoded once, and decoded only when its size is known to be bearable.
import { refusal } from "../../contracts/failure.ts"
import { probe, ROOT, run } from "../base/common.ts"
import type { MediaInfo } from "../base/processes/run-program.ts"
import { resolveImageTools } from "../render/renderer/render-paths.ts"
import { refuseDamaged, type Size, validateDimensions } from "./asset-rules.ts"
import { webpDimensions } from "./webp.ts"

/** Several threads would read on past the picture, and fail at what phones and editors append to it. */
const STRICTLY = ["-v", "error", "-threads", "1", "-xerror", "-err_detect", "explode+crccheck+bitstream+buffer"]
const FIRST_FRAME = ["-frames:v", "1", "-f", "null", "-"]

export async function checkPngOrJpeg(file: string, format: "png" | "jpeg"): Promise<Size> {
  const { streams } = await probe(file).catch(refuseDamaged)
  // Of a damaged picture the probe tells no size.
  if (!isSingle(streams, format === "png" ? "png" : "mjpeg") || !streams[0].width) {
    throw refusal("IMAGE_DAMAGED")
  }
  const size = validateDimensions(streams[0].width, streams[0].height)
  await run("ffmpeg", [...STRICTLY, "-i", file, ...FIRST_FRAME]).catch(refuseDamaged)
  return size
}

/** The tools are fed the very bytes that will be stored. */
export async function checkWebp(bytes: Buffer): Promise<Size> {
  const size = webpDimensions(bytes)
  const { ffmpeg, ffprobe } = resolveImageTools(ROOT)
  const source = ["-f", "webp_pipe", "-i", "pipe:0"]
  const { stdout } = await run(ffprobe, ["-v", "error", "-show_streams", "-of", "json", ...source], { input: bytes })
  const { streams }: MediaInfo = JSON.parse(stdout)
  if (!isSingle(streams, "webp") || streams[0].width !== size.width || streams[0].height !== size.height) {
    throw refusal("WEBP_UNREADABLE")
  }
  await run(ffmpeg, [...STRICTLY, ...source, ...FIRST_FRAME], { input: bytes }).catch(refuseDamaged)
  return size
}

const isSingle = (streams: MediaInfo["streams"], codec: string) =>
  streams.length === 1 && streams[0].codec_type === "video" && streams[0].codec_name === codec
