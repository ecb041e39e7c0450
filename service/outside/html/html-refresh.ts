// Following the user's HTML sources. There is no snapshot to renew or to change yet.
import type { JobRecord } from "../../../contracts/job.ts"
import { type HtmlPreviewOptions, readHtmlPreview } from "./html-snapshots.ts"

/** The renewed work, or nothing when its sources are as they were. */
export async function refreshHtmlPreview(id: string, options: HtmlPreviewOptions = {}): Promise<JobRecord | undefined> {
  await readHtmlPreview(id, options)
  return undefined
}

export const updateHtmlPreview = (id: string, _change: object, options: HtmlPreviewOptions = {}): Promise<any> =>
  readHtmlPreview(id, options)
