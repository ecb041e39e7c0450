import { join } from "node:path"
import { jobPath } from "../service/workspace/job-store.ts"
import { runProduction } from "./run-production.ts"
import { namedWork } from "./workspace-file.ts"

export async function exportWork(name: string) {
  const id = await namedWork(name)
  const { title, report } = await runProduction(id, {})
  const video = join(jobPath(id), "preview.mp4")
  return {
    body: { ok: true, jobId: id, title, video, report },
    text: `已导出「${title}」：\n${video}`,
  }
}
