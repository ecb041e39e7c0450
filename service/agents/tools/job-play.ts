// The link that shows a work to its user, or the reason why there is nothing to show.
import { join } from "node:path"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { jobFocusSeconds, readJobFocus } from "../../notes/focus.ts"
import { livePlayLink, type PlayLink, previewSourcePathForJob } from "../../opening/play-link.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"

type JobPlay = PlayLink & { reason?: string }
type PlayOptions = { includePending?: boolean; seconds?: number }

export const isPlayable = ({ status }: Pick<JobRecord, "status">) => status === "compiled" || status === "done"

/** Nothing for a work without a picture, unless one that is still to come is asked for. */
export async function jobPlay(job: JobRecord, options: PlayOptions = {}): Promise<JobPlay | undefined> {
  const { id, title } = job
  const hasPicture = workKind(job) === "external-html" || (await isFile(join(jobPath(id), "project.json")))
  if (!hasPicture && !options.includePending) return undefined
  const note = (await readJobFocus(id))?.noteIds?.[0]
  const seconds = options.seconds ?? (await jobFocusSeconds(id))
  const link = await livePlayLink(id, title, seconds, { note, path: await previewSourcePathForJob(job) })
  const reason = whyNotReady(job, hasPicture)
  if (reason) return { ...link, url: null, open: null, reason }
  return link.url ? link : { ...link, reason: link.hint }
}

function whyNotReady(job: JobRecord, hasPicture: boolean): string | undefined {
  if (job.verification?.status === "failed") return "本次画面检查失败，修复后重新编译再预览。"
  if (["error", "cancelled", "interrupted"].includes(job.status)) return "本次制作未成功完成，旧画面不能代表这次修改。"
  if (job.status === "storyboard") return "还没有画面，请先调用 make_video({jobId}) 生成，再打开预览。"
  return isPlayable(job) && hasPicture ? undefined : "本次画面尚未编译就绪，请等待 wait_job 完成后再打开预览。"
}

/** Where the user sees what this machine can do. Also for a work that has failed: that is when it is needed. */
export async function capabilitiesLink({ id, title }: JobRecord): Promise<string | undefined> {
  const { url } = await livePlayLink(id, title)
  if (!url) return undefined
  const address = new URL(url)
  address.searchParams.delete("live")
  address.searchParams.set("capabilities", "1")
  return address.href
}
