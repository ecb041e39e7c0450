// A video file becomes a work that plays at once. The file stays where it is.
import { randomBytes } from "node:crypto"
import { rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { publicJobsDir } from "../base/disk/paths.ts"
import { asDocument } from "../base/processes/unfinished.ts"
import { inspectVideoFile, type VideoProbe } from "../outside/video/video-inspection.ts"
import { orientationOf } from "../outside/video/video-media.ts"
import { writeVideoPicture } from "../outside/video/video-picture.ts"
import { createJob } from "../production/works/create-job.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { untilWhole } from "../workspace/jobs/unfinished-work.ts"

interface VideoJobOptions {
  /** Of an upload, whose file is named otherwise. */
  originalName?: string
  uploaded?: boolean
  /**
   * The frame and the values of AS_IT_IS win over whatever is given here.
   */
  settings?: Partial<VideoSettings>
  probe?: VideoProbe
}

/**
 * Keyed by what orientationOf returns. The frame has one of these three sizes, not the video's
 * own.
 */
const FRAMES = {
  landscape: { aspectPreset: "16:9", width: 1920, height: 1080 },
  portrait: { aspectPreset: "9:16", width: 1080, height: 1920 },
  square: { aspectPreset: "1:1", width: 1080, height: 1080 },
}

/** The video is finished: nothing is spoken over it, laid under it or added to its end. */
const AS_IT_IS = {
  narration: false,
  presenter: false,
  musicFile: "library:none",
  brandOutro: "off",
  maxDurationSeconds: null,
}

/**
 * Inspects the file first, so one that can't be read fails before any work exists. The work is
 * then created from a short text about the video's origin, and the picture is written into it.
 */
export async function createVideoFileJob(path: string, options: VideoJobOptions = {}): Promise<JobRecord> {
  const { originalName, uploaded = false, probe } = options
  const facts = await inspectVideoFile(path, originalName, probe)
  // 18 bytes give 36 hex digits, split below into 24 and 12 for the asset id. The whole also names
  // the document.
  const identity = randomBytes(18).toString("hex")
  const sourceVideo = { ...facts, assetId: `${identity.slice(0, 24)}-${identity.slice(24)}`, uploaded }
  // The order of the spreads matters: later ones override the caller's settings.
  const settings = { ...options.settings, ...FRAMES[orientationOf(facts)], ...AS_IT_IS } as object

  const origin = `来源视频：${path}\nSHA-256：${facts.hash}\n无旁白；未调用 AI。`
  return asDocument(`video-source-${identity}.txt`, origin, document =>
    untilWhole(async () => {
      const job = await createJob(document, settings, `${facts.originalName}.txt`)
      try {
        // Leaves source.txt empty, whatever creating the work put there.
        await writeFile(join(jobPath(job.id), "source.txt"), "")
        // The `await` is needed: without it a rejection would pass by the catch, and the half-made
        // work would stay.
        return await writeVideoPicture(job, sourceVideo)
      } catch (error) {
        // A work has a folder in each of two places, and `force` covers one that was not made yet.
        for (const folder of [jobPath(job.id), join(publicJobsDir(), job.id)]) {
          await rm(folder, { recursive: true, force: true })
        }
        throw error
      }
    }),
  )
}
