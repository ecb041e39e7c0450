// What pages show of a work's source outside the workspace.
import type { JobRecord } from "../../contracts/job.ts"

const INACCESSIBLE = new Set(["ENOENT", "ENOTDIR", "EACCES", "EPERM", "HTML_SOURCE_INACCESSIBLE"])
const MAX_DIAGNOSTICS = 8

const MESSAGES = {
  copied: "已复制，不再跟随原工程",
  unavailable: "原工程不可访问，保留最后一版画面",
  watching: "原地打开，正在监听",
}

export function externalSourceView(job: Partial<JobRecord>): Record<string, any> | null {
  const { externalSource, sourceHtml, refreshWarning } = job
  const source = externalSource ?? (sourceHtml && { kind: "html", dir: sourceHtml.root, mode: sourceHtml.mode })
  if (!source) return null
  const mode = source.mode ?? "in-place"
  const state = stateOf(mode, refreshWarning)
  return { ...source, mode, sourceDir: source.dir, watching: mode !== "copied", state, message: MESSAGES[state] }
}

function stateOf(mode: string, warning: JobRecord["refreshWarning"]): keyof typeof MESSAGES {
  if (mode === "copied") return "copied"
  return warning?.code === "EXTERNAL_SOURCE_INACCESSIBLE" ? "unavailable" : "watching"
}

export function externalRefreshWarning(error: any) {
  const details: any[] = error?.diagnostics ?? error?.errors ?? []
  const lines = details
    .slice(0, MAX_DIAGNOSTICS)
    .map(({ file, line, text, message }) => [file, line, text ?? message].filter(Boolean).join(": "))
  const code = INACCESSIBLE.has(error?.code) ? "EXTERNAL_SOURCE_INACCESSIBLE" : "EXTERNAL_REBUILD_FAILED"
  return { code, message: [error?.message ?? String(error), ...lines].join("\n"), details }
}
