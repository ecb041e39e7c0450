import { join } from "node:path"
import { jobPath } from "../service/workspace/jobs/job-store.ts"
import { runProduction } from "./run-production.ts"
import { namedWork } from "./workspace-file.ts"

export async function exportWork(name: string) {
  const id = await namedWork(name)
  const { title, report } = await runProduction(id, {})
  const video = join(jobPath(id), "preview.mp4")
  return {
    body: { ok: true, jobId: id, title, video, report },
    text: [`已导出「${title}」：`, video, ...shortcomings(report ?? {})].join("\n"),
  }
}

/** A film is finished also when a scene fails: what is missing in it must not be found out by watching. */
function shortcomings({ warnings = [], sceneCode }: Record<string, any>): string[] {
  const { errors = [], blocked = [], deniedRequests = [] } = sceneCode?.runtime ?? {}
  const failed = [
    ...errors.map((error: any) => `幕 ${error.sceneId}（scenes/${error.module}.tsx）出错：${error.message}`),
    ...blocked.map(({ message }: any) => message),
  ]
  const denied = deniedRequests.map(({ path }: any) => `幕代码要的文件不在作品里：${path}`)
  const found = [...failed, ...denied, ...warnings.map(({ message }: { message: string }) => message)]
  return [...new Set(found)].map(message => `注意：${message}`)
}
