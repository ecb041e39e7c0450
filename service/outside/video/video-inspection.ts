// What a video file holds, and whether it is still the one that was looked at.
import { stat } from "node:fs/promises"
import { basename, extname, isAbsolute } from "node:path"
import { type ErrorKey, failure } from "../../../contracts/failure.ts"
import type { FileStamp, VideoFacts } from "../../../contracts/work/job-sources.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { fileStamp, isSameStamp } from "../../base/disk/file-stamp.ts"
import { type MediaStream, probe as probeMedia } from "../../base/processes/run-program.ts"

export type VideoProbe = typeof probeMedia

type Stream = MediaStream & {
  profile?: string
  pix_fmt?: string
  avg_frame_rate?: string
  disposition?: { attached_pic?: number }
  side_data_list?: { rotation?: number | string }[]
  tags?: { rotate?: string }
}

export const isVideoName = (name: string) => [".mp4", ".mov", ".webm"].includes(extname(name).toLowerCase())

// Failures that pass when the file is whole have no status: by one, a work that failed would offer no other try.
export const videoRefusal = (key: ErrorKey) => failure(key, { code: "VIDEO_FILE_INVALID", status: 400 })

export async function inspectVideoFile(
  path: string,
  originalName = basename(path),
  probe: VideoProbe = probeMedia,
): Promise<VideoFacts> {
  if (!isAbsolute(path) || !isVideoName(originalName)) throw videoRefusal("VIDEO_FILE_INVALID")
  const found = await stat(path)
  if (!found.isFile() || found.size === 0) throw videoRefusal("VIDEO_FILE_EMPTY")
  const report = await probe(path).catch(cause => {
    throw failure("VIDEO_FILE_INCOMPLETE", { code: "VIDEO_FILE_INVALID", cause })
  })

  const streams: Stream[] = report.streams ?? []
  const video = streams.find(stream => stream.codec_type === "video" && !stream.disposition?.attached_pic)
  const audio = streams.find(stream => stream.codec_type === "audio")
  const durationSeconds = Number(report.format?.duration ?? video?.duration)
  if (!video?.width || !video.height || !isPositive(durationSeconds)) throw videoRefusal("VIDEO_FILE_UNPLAYABLE")

  const hash = await sha256OfFile(path)
  await assertUntouched(path, found)
  const [width, height] = isTurned(video) ? [video.height, video.width] : [video.width, video.height]
  return {
    path,
    hash,
    fileStat: fileStamp(found),
    durationSeconds,
    width,
    height,
    fps: frameRate(video),
    hasAudio: audio !== undefined,
    videoCodec: video.codec_name,
    // Named even when there is none: laid over an earlier record, they leave nothing of the earlier file.
    videoProfile: video.profile,
    pixelFormat: video.pix_fmt,
    audioCodec: audio?.codec_name,
    originalName,
  }
}

const isPositive = (value: number) => Number.isFinite(value) && value > 0

function frameRate({ avg_frame_rate = "30/1" }: Stream): number {
  const [frames, seconds] = avg_frame_rate.split("/").map(Number)
  return isPositive(frames / seconds) ? frames / seconds : 30
}

function isTurned({ side_data_list = [], tags }: Stream): boolean {
  const rotation = side_data_list.find(data => data.rotation !== undefined)?.rotation ?? tags?.rotate ?? 0
  return Math.abs(Number(rotation) % 180) === 90
}

export async function assertUntouched(path: string, before: FileStamp): Promise<void> {
  if (!isSameStamp(before, await stat(path))) throw failure("VIDEO_FILE_WRITING")
}

/** A film is never put together from two versions of a file that was overwritten while it was drawn. */
export async function assertSourceVideoUnchanged({ path, hash }: Pick<VideoFacts, "path" | "hash">): Promise<void> {
  if ((await sha256OfFile(path)) === hash) return
  throw failure("SOURCE_VIDEO_CHANGED")
}
