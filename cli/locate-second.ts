import { join } from "node:path"
import { inputError } from "../service/base/disk/mcp-paths.ts"
import { previewJobAt, previewOpenJobAt } from "../service/render/stills/preview-frames.ts"
import { locateJob } from "../service/render/timeline/locate.ts"
import { getJob, jobPath } from "../service/workspace/jobs/job-store.ts"
import { wrongUsage } from "./usage.ts"
import { namedWork } from "./workspace-file.ts"

export async function locateSecond(name: string, second: string, captureFrame: boolean) {
  const atSeconds = second.trim() ? Number(second) : Number.NaN
  if (!Number.isFinite(atSeconds)) throw wrongUsage(`秒数须为数字，不能是 ${second}。`)
  const moment = { jobId: await namedWork(name), atSeconds }
  const place = captureFrame ? null : await placeOnly(moment)
  const body = place ?? (await previewJobAt({ ...moment, captureFrame }))
  return { body, text: describe(body) }
}

/** A work's own second is found without drawing it. Null for works that were opened in place. */
async function placeOnly({ jobId, atSeconds }: { jobId: string; atSeconds: number }) {
  const dir = jobPath(jobId)
  if (await previewOpenJobAt(await getJob(jobId), { jobId, atSeconds, dir })) return null
  const { located } = await locateJob(jobId, atSeconds)
  const { outOfRange, editable = {} } = located
  if (outOfRange) throw inputError("PREVIEW_TIME", `atSeconds 须在 0～${outOfRange.max} 秒之间`, "atSeconds")
  const files = Object.entries(editable).map(([part, file]) => [part, join(dir, file)])
  return { ok: true, jobId, ...located, editable: Object.fromEntries(files) }
}

const FILE_NAMES: Record<string, string> = { storyboard: "分镜", code: "代码" }

function describe({ seconds, scene, sentence, inOutro, editable = {}, ...rest }: any): string {
  const { framePath, note, diagnostics = [] } = rest
  const lines = [
    `${seconds} 秒`,
    scene && `第 ${scene.index + 1} 幕：${scene.title || scene.id}`,
    inOutro && "片尾",
    sentence && `旁白：${sentence.text}`,
    ...Object.entries(editable).map(([part, file]) => `${FILE_NAMES[part] ?? part}：${file}`),
    !Object.keys(editable).length && rest.sourceFile && `文件：${rest.sourceFile}`,
    framePath && `画面：${framePath}`,
    note,
    ...diagnostics.map((finding: any) => `错误：${finding.message}`),
  ]
  return lines.filter(Boolean).join("\n")
}
