// For tests: tiny videos of one colour.
import { run } from "../../base/common.ts"

type Video = { colour?: string; size?: string; seconds?: number; sound?: boolean; args?: string[] }

export const H264 = ["-c:v", "libx264", "-preset", "ultrafast", "-pix_fmt", "yuv420p", "-movflags", "+faststart"]

export async function writeVideo(file: string, video: Video = {}): Promise<string> {
  const { colour = "red", size = "96x54", seconds = 1, sound = true, args = H264 } = video
  const picture = ["-f", "lavfi", "-i", `color=${colour}:s=${size}:r=25:d=${seconds},format=rgb24,scale=${size}`]
  const tone = sound ? ["-f", "lavfi", "-i", `sine=440:d=${seconds}`] : []
  await run("ffmpeg", ["-v", "error", "-y", ...picture, ...tone, ...args, file])
  return file
}
