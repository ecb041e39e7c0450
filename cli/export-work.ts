/*
 * Produces a work's video and tells where it lies, together with what went wrong in the scenes'
 * code. The given name is turned into an id first, and production, paths and error lookup all use
 * that id.
 */
import { join } from "node:path"
import { jobPath } from "../service/workspace/jobs/job-store.ts"
import { brokenSceneLines, brokenScenes, type SceneError } from "./broken-scenes.ts"
import { warningLines } from "./findings.ts"
import { say } from "./language.ts"
import { runProduction } from "./run-production.ts"
import { namedWork } from "./workspace-file.ts"

type Heard = { errors?: SceneError[]; blocked?: SceneError[]; deniedRequests?: { path: string }[] }

export async function exportWork(name: string) {
  const id = await namedWork(name)
  const { title, report } = await runProduction(id, {})
  const video = join(jobPath(id), "preview.mp4")
  // Any level of the report may be absent; the three lists are then empty and the export counts as
  // good.
  const { errors = [], blocked = [], deniedRequests = [] } = (report?.sceneCode?.runtime ?? {}) as Heard
  // Blocked entries count as errors and make `ok` false, whereas denied requests only become
  // warnings.
  const broken = await brokenScenes(id, [...errors, ...blocked])
  const denied = deniedRequests.map(({ path }) => ({
    message: say(`幕代码要的文件不在作品里：${path}`, `A scene asks for a file that the work doesn't have: ${path}`),
  }))
  return {
    body: { ok: !broken.length, jobId: id, title, video, report, ...(broken.length > 0 && { errors: broken }) },
    text: [
      say(`已导出「${title}」：`, `Exported “${title}”:`),
      video,
      ...warningLines([...denied, ...(report?.warnings ?? [])]),
      ...brokenSceneLines(broken),
    ].join("\n"),
  }
}
