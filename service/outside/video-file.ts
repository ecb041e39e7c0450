import type { ClipMediaAsset } from "../../contracts/project.ts"
import type { JobRecord } from "../workspace/job-store.ts"

/** The video of a work that was opened from a video file, as its film plays it. No such work can be opened yet. */
export async function sourceVideoMedia(
  { id }: JobRecord,
  _options: { forExport?: boolean } = {},
): Promise<ClipMediaAsset> {
  throw new Error(`还不能播放直接打开的视频文件：${id}`)
}
