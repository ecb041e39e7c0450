// The film of a video work is one clip that plays the whole file: nothing is compiled, mixed or drawn for it.
import { join } from "node:path"
import { type Storyboard, storyboardSchema } from "../../../contracts/board/storyboard.ts"
import type { ClipMediaAsset } from "../../../contracts/film/project.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { SourceVideo } from "../../../contracts/work/job-sources.ts"
import { writeJson } from "../../base/common.ts"
import { stageText } from "../../base/messages/ui-text-codes.ts"
import { writeTimelineIndex } from "../../render/timeline/timeline-index.ts"
import { compileRegisteredTransitions, renderBoard } from "../../scenes/board/registry.ts"
import { jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { sourceVideoMedia } from "./video-media.ts"

export function videoBoard({ originalName, assetId, durationSeconds }: SourceVideo): Storyboard {
  const shown = { slot: "full", fit: "contain", enter: "cut", exit: "cut", audio: "keep", captions: false }
  const scene = {
    id: "video",
    title: originalName.slice(0, 32),
    narration: "",
    component: { id: "media.userClip", version: 1 },
    duration: { mode: "clip" },
    clip: { assetId, startSeconds: 0, endSeconds: durationSeconds, ...shown },
  }
  return storyboardSchema.parse({ contractVersion: 3, title: originalName.slice(0, 60), scenes: [scene] })
}

/** Callers hold the work's `video-refresh.lock`, unless the work is new. */
export async function writeVideoPicture(
  { id, settings, hasVideo, sourceVideo: before }: JobRecord,
  sourceVideo: SourceVideo,
  prepared?: ClipMediaAsset,
): Promise<JobRecord> {
  const board = videoBoard(sourceVideo)
  const media = prepared ?? (await sourceVideoMedia({ id, sourceVideo }))
  const { scenes, ...titles } = renderBoard(board, settings).board
  const { fps, theme } = settings
  const durationInFrames = Math.ceil(sourceVideo.durationSeconds * fps)
  const project = compileRegisteredTransitions({
    ...titles,
    scenes: [{ ...scenes[0], sentences: [], captions: [], audioSrc: "", durationInFrames }],
    clipMedia: { video: media },
    fps,
    width: sourceVideo.width,
    height: sourceVideo.height,
    presenter: false,
    theme,
    music: { src: "", volume: 0 },
  })

  const folder = jobPath(id)
  await writeJson(join(folder, "storyboard.json"), board)
  await writeJson(join(folder, "project.json"), project)
  await writeTimelineIndex(folder, project)
  return patchJob(id, {
    sourceVideo,
    title: board.title,
    originalName: sourceVideo.originalName,
    hasStoryboard: true,
    status: "compiled",
    stage: stageText("compiled"),
    progress: 100,
    duration: durationInFrames / fps,
    compiledAt: new Date().toISOString(),
    verification: null,
    error: null,
    beforeRef: null,
    report: null,
    // With the report goes what else would tell that the exported film is of an earlier file.
    ...(hasVideo && before?.hash !== sourceVideo.hash && { videoStale: true }),
  })
}
