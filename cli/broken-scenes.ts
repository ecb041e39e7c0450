// A film is finished also when a scene fails. That a card stands in its place must not be found out by watching.
import { join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import type { VideoProject } from "../contracts/film/project.ts"
import { readJson } from "../service/base/common.ts"
import { publicDir } from "../service/base/disk/paths.ts"
import { entryAlive } from "../service/base/processes/process-tree.ts"
import { type RuntimeFinding, runtimeFinding } from "../service/render/smoke/runtime-finding.ts"
import { getJob, jobPath } from "../service/workspace/jobs/job-store.ts"
import { distinctFindings, findingText } from "./findings.ts"
import { say } from "./language.ts"

export type SceneError = { sceneId: string; module?: string | null; message: string; line?: number | null }

const LOOK_EVERY_MS = 100
/** A check without a process after this time was asked for by a session that has died. */
const START_MS = 30_000

/** Waits for the check that follows a compile, and tells what it found. */
export async function checkedScenes(id: string): Promise<{ errors: object[]; lines: string[] }> {
  const { runtimeErrors = [], error } = (await finishedCheck(id)) ?? {}
  const broken = await brokenScenes(id, runtimeErrors as SceneError[])
  if (broken.length || !error) return { errors: broken, lines: brokenSceneLines(broken) }
  return { errors: [error], lines: [say("没能检查各幕：", "The scenes could not be tried: ") + findingText(error)] }
}

async function finishedCheck(id: string) {
  for (let wasGone = false; ; await delay(LOOK_EVERY_MS)) {
    const { verification, updatedAt } = await getJob(id)
    if (verification?.status !== "pending" && verification?.status !== "running") return verification
    // Read once more after its process has gone: it may have ended well in between.
    if (wasGone) return { ...verification, error: { code: "VERIFICATION_FAILED", message: "画面检查进程已退出" } }
    const { worker } = verification
    wasGone = worker ? !entryAlive(worker, Date.parse(updatedAt)) : Date.now() - Date.parse(updatedAt) > START_MS
  }
}

/** What the check or the export heard of the scenes, each with its place in the work's own files. */
export async function brokenScenes(id: string, errors: readonly SceneError[]): Promise<RuntimeFinding[]> {
  if (!errors.length) return []
  const { scenes } = await readJson<VideoProject>(join(jobPath(id), "project.json"))
  const placed = async (error: SceneError): Promise<RuntimeFinding> => {
    const { sceneId, module = null } = error
    const { code, external } = scenes.find(scene => scene.id === sceneId) ?? {}
    const place = { sceneId, module, src: code?.src, publicDir: publicDir() }
    const finding = error.line ? (error as RuntimeFinding) : await runtimeFinding(error, place)
    if (!code || code.template || external) return finding
    // A line inside an imported package is none of the scene's file.
    const isOwn = finding.file?.endsWith(`${code.module}.tsx`)
    return { ...finding, file: join(jobPath(id), "scenes", `${code.module}.tsx`), line: isOwn ? finding.line : null }
  }
  return Promise.all(errors.map(placed))
}

export function brokenSceneLines(findings: readonly RuntimeFinding[]): string[] {
  if (!findings.length) return []
  const count = new Set(findings.map(({ sceneId }) => sceneId)).size
  const heading = say(
    `有 ${count} 幕出错；画不出来的地方是一张占位卡：`,
    `${count === 1 ? "One scene fails" : `${count} scenes fail`}; what can't be drawn is a placeholder card:`,
  )
  const lines = distinctFindings(findings).map(({ code: _, ...finding }) => `  ${findingText(finding)}`)
  return [heading, ...lines]
}
