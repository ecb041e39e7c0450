// An agent hands an HTML work back. There is nothing to compile: its saved files are taken up at once.
import type { JobRecord } from "../../../contracts/work/job.ts"
import { jobsDir } from "../../base/disk/paths.ts"
import { type Handoff, recordHandoff } from "../../notes/focus.ts"
import { refreshHtmlPreview } from "../../outside/html/html-refresh.ts"
import { jobPlay } from "./job-play.ts"
import { checkedJob } from "./job-views.ts"
import type { Submitted } from "./submission.ts"

export async function handBackHtml({ id, htmlPreviewDirectory }: JobRecord, handoff: Handoff): Promise<Submitted> {
  await refreshHtmlPreview(id, { directory: htmlPreviewDirectory, jobsDirectory: jobsDir(), stableFor: 0 })
  const recorded = await recordHandoff(id, handoff)
  const job = await checkedJob(id)
  return { jobId: id, status: job.status, compileOnly: true, ...recorded, play: await jobPlay(job) }
}
