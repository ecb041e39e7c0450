// How the user's video reaches a page: through a link, or as a proxy when the browser cannot play it. An export reads a
// real file. All are named by the video's content, so that none is ever overwritten under a player.
import { randomBytes } from "node:crypto"
import { constants, copyFile, lstat, mkdir, readlink, stat, symlink } from "node:fs/promises"
import { dirname, extname, isAbsolute, join } from "node:path"
import { codeOf, failure } from "../../../contracts/failure.ts"
import type { ClipMediaAsset } from "../../../contracts/film/project.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { SourceVideo } from "../../../contracts/work/job-sources.ts"
import { safeId } from "../../base/disk/ids.ts"
import { publicDir } from "../../base/disk/paths.ts"
import { throughPending } from "../../base/disk/pending.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { run } from "../../base/processes/run-program.ts"
import { assertUntouched, videoRefusal } from "./video-inspection.ts"

interface VideoMediaOptions {
  forExport?: boolean
  convert?: typeof run
  link?: (source: string, link: string) => Promise<void>
  copy?: typeof copyFile
}

const PLAYED_PICTURES = new Set<unknown>(["h264", "vp8", "vp9", "av1"])
const PLAYED_SOUNDS = new Set<unknown>(["aac", "mp3", "opus", "vorbis", "flac"])
const NO_LINKS = new Set<unknown>(["EPERM", "EACCES", "ENOTSUP"])
const CONVERSION_MS = 3_600_000

const unsupported = (cause?: unknown) => failure("VIDEO_EXPORT_UNSUPPORTED", { cause })

export async function sourceVideoMedia(
  { id, sourceVideo: video }: Pick<JobRecord, "id" | "sourceVideo">,
  options: VideoMediaOptions = {},
): Promise<ClipMediaAsset> {
  if (!video || !isAbsolute(video.path ?? "") || !/^[0-9a-f]{64}$/.test(video.hash)) {
    throw videoRefusal("SOURCE_VIDEO_UNKNOWN")
  }
  const { forExport = false } = options
  const stamp = video.fileStat ?? (await stat(video.path))
  await assertUntouched(video.path, stamp)

  const ending = needsProxy(video) ? ".mp4" : extname(video.originalName).toLowerCase()
  const src = `jobs/${safeId(id)}/video-${video.hash}${forExport && !needsProxy(video) ? "-render-copy-v1" : ""}${ending}`
  const target = join(publicDir(), src)
  await mkdir(dirname(target), { recursive: true })
  if (!(await isReady(target, video, forExport))) {
    await throughPending(target, `${target}.${randomBytes(4).toString("hex")}.pending${ending}`, async pending => {
      await makeMedia(video, pending, options).catch(cause => {
        throw forExport ? unsupported(cause) : cause
      })
      await assertUntouched(video.path, stamp)
    })
  }
  const { assetId, width, height, durationSeconds, hasAudio } = video
  return {
    assetId,
    src,
    width,
    height,
    durationSeconds,
    hasAudio,
    orientation: orientationOf(video),
    sourceVideo: true,
  }
}

/** A file that was cut short plays up to the cut, but its export would fail there, after all that was drawn before. */
export async function assertComplete({ path }: SourceVideo): Promise<void> {
  const readThrough = ["-v", "error", "-i", path, "-map", "0:v:0", "-map", "0:a:0?", "-c", "copy", "-f", "null", "-"]
  const { stderr = "" } = await run("ffmpeg", readThrough, { timeout: CONVERSION_MS }).catch(failed => failed)
  if (/partial file|ended prematurely/.test(stderr)) throw unsupported()
}

export function orientationOf({ width, height }: { width: number; height: number }): ClipMediaAsset["orientation"] {
  if (width === height) return "square"
  return width > height ? "landscape" : "portrait"
}

const needsProxy = ({ videoCodec, hasAudio, audioCodec }: SourceVideo) =>
  !PLAYED_PICTURES.has(videoCodec) || (hasAudio && !PLAYED_SOUNDS.has(audioCodec))

async function isReady(target: string, video: SourceVideo, forExport: boolean): Promise<boolean> {
  const found = await unlessMissing(lstat(target))
  if (!found) return false
  if (forExport && (!found.isFile() || found.size === 0)) throw failure("VIDEO_EXPORT_CACHE_INVALID", { status: 400 })
  if (found.isSymbolicLink() && (await readlink(target)) !== video.path) throw videoRefusal("SOURCE_VIDEO_LINK_CHANGED")
  return true
}

async function makeMedia(video: SourceVideo, file: string, options: VideoMediaOptions): Promise<unknown> {
  const { forExport, convert = run, link = symlink, copy = copyFile } = options
  if (needsProxy(video)) return convert("ffmpeg", proxyArguments(video, file), { timeout: CONVERSION_MS })
  if (forExport) return copy(video.path, file, constants.COPYFILE_FICLONE)
  try {
    return await link(video.path, file)
  } catch (error) {
    if (!NO_LINKS.has(codeOf(error))) throw error
    return copy(video.path, file)
  }
}

function proxyArguments({ path, width, height }: SourceVideo, file: string): string[] {
  // The encoder takes no side of an odd length.
  const evened = width % 2 || height % 2 ? ["-vf", "scale=ceil(iw/2)*2:ceil(ih/2)*2,setsar=1"] : []
  const codecs = ["-c:v", "libx264", "-pix_fmt", "yuv420p", "-c:a", "aac", "-movflags", "+faststart"]
  return ["-v", "error", "-i", path, "-map", "0:v:0", "-map", "0:a:0?", ...evened, ...codecs, "-y", file]
}
