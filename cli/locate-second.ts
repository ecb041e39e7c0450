import { previewJobAt } from "../service/render/preview-frames.ts"
import { inputError } from "../service/workspace/mcp-paths.ts"
import { namedWork } from "./workspace-file.ts"

export async function locateSecond(name: string, second: string, captureFrame: boolean) {
  const atSeconds = second.trim() ? Number(second) : Number.NaN
  if (!Number.isFinite(atSeconds)) throw inputError("PREVIEW_TIME", "秒数须为数字", "atSeconds")
  const body = await previewJobAt({ jobId: await namedWork(name), atSeconds, captureFrame })
  return { body, text: describe(body) }
}

function describe({
  seconds,
  scene,
  sentence,
  editable = {},
  framePath,
  note,
  diagnostics = [],
  ...rest
}: any): string {
  const lines = [
    `${seconds} 秒`,
    scene && `幕：${scene.index ?? ""} ${scene.id} ${scene.title ?? ""}`,
    sentence && `句：${sentence.text}`,
    ...Object.entries(editable).map(([name, file]) => `${name}：${file}`),
    rest.sourceFile && `文件：${rest.sourceFile}`,
    framePath && `画面：${framePath}`,
    note,
    ...diagnostics.map((finding: any) => `错误：${finding.message}`),
  ]
  return lines.filter(Boolean).join("\n")
}
