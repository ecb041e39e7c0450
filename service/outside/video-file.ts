import type { JobRecord } from "../../contracts/job.ts"
import type { ClipMediaAsset } from "../../contracts/project.ts"
import { missingFeature } from "../base/messages/missing-feature.ts"

/** The video of a work that was opened from a video file, as its film plays it. No such work can be opened yet. */
export async function sourceVideoMedia(
  { id }: JobRecord,
  _options: { forExport?: boolean } = {},
): Promise<ClipMediaAsset> {
  throw new Error(`还不能播放直接打开的视频文件：${id}`)
}

export const inspectVideoFile = missingFeature("直接打开视频文件")

/** Opens a video file in place as a work. */
export const createVideoFileJob = missingFeature("直接打开视频文件")

/** Brings a work up to date with the video file that it was opened from, before it is produced. */
export async function prepareVideoFileJob(
  { id }: JobRecord,
  _options: { compileOnly: boolean; forExport: boolean },
): Promise<never> {
  throw new Error(`还不能制作直接打开的视频文件：${id}`)
}
