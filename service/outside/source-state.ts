// What pages and agents are shown of a work's source outside the workspace.

import { codeOf } from "../../contracts/failure.ts"
import { type Fields, fieldsOf, isRecord } from "../../contracts/values.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { ExternalSource, RefreshWarning, SourceMode } from "../../contracts/work/job-sources.ts"

export { ignoredExternalPath, inspectExternalSource, type SourceInventory } from "./source-inventory.ts"

/**
 * The element type is unknown so that whatever codeOf returns can be looked up without a cast.
 */
const INACCESSIBLE = new Set<unknown>(["ENOENT", "ENOTDIR", "EACCES", "EPERM", "HTML_SOURCE_INACCESSIBLE"])
/**
 * Limits the lines in the message only; details are passed on in full.
 */
const MAX_DIAGNOSTICS = 8

const MESSAGES = {
  copied: "已复制，不再跟随原工程",
  unavailable: "原工程不可访问，保留最后一版画面",
  watching: "原地打开，正在监听",
}

type SourceView = ExternalSource & {
  mode: SourceMode
  /** Where the sources are edited. */
  sourceDir: string
  /**
   * Follows from the mode alone, so it stays true while the source is unavailable.
   */
  watching: boolean
  state: keyof typeof MESSAGES
  message: string
}

/** Older HTML works have only their `sourceHtml`. */
export function outsideSourceOf({ externalSource, sourceHtml }: Partial<JobRecord>): ExternalSource | undefined {
  if (!sourceHtml) return externalSource
  // A record may have both. Its own folder wins, and sourceHtml.root fills in when it has none.
  if (externalSource) return { ...externalSource, dir: externalSource.dir ?? sourceHtml.root }
  return { kind: "html", dir: sourceHtml.root, mode: sourceHtml.mode }
}

export function externalSourceView(job: Partial<JobRecord>): SourceView | null {
  const source = outsideSourceOf(job)
  if (!source) return null
  const mode = source.mode ?? "in-place"
  const state = stateOf(mode, job.refreshWarning)
  const isCopiedProject = mode === "copied" && source.kind === "remotion"
  // A copied Remotion project is edited in its copy. Without a recorded projectDir, and for every
  // other kind or mode, the source's own folder is shown.
  const sourceDir = (isCopiedProject && (job.external as { projectDir?: string } | undefined)?.projectDir) || source.dir
  // The spread comes first so that the mode with its default replaces a missing one.
  return { ...source, mode, sourceDir, watching: mode === "in-place", state, message: MESSAGES[state] }
}

function stateOf(mode: SourceMode, warning: JobRecord["refreshWarning"]): SourceView["state"] {
  // This is asked before the warning: a copy no longer follows the original, so a leftover warning
  // must not make it unavailable.
  if (mode === "copied") return "copied"
  return warning?.code === "EXTERNAL_SOURCE_INACCESSIBLE" ? "unavailable" : "watching"
}

export function externalRefreshWarning(error: unknown): RefreshWarning & { details: unknown[] } {
  // Anything can be thrown. Null becomes an empty object, and a thrown string has no message
  // field, so both fall back to String(error).
  const { message = String(error), errors, diagnostics, errorKey, params } = (error ?? {}) as Fields
  // The first of the two that is an array is taken, even an empty one; diagnostics count only when
  // errors is no array.
  const details: unknown[] = [errors, diagnostics].find(Array.isArray) ?? []
  const lines = details.slice(0, MAX_DIAGNOSTICS).map(diagnosticLine)
  const code = INACCESSIBLE.has(codeOf(error)) ? "EXTERNAL_SOURCE_INACCESSIBLE" : "EXTERNAL_REBUILD_FAILED"
  // The key and its params travel together, and only when the error brought a key; otherwise
  // neither field appears in the warning.
  const sentence = typeof errorKey === "string" ? { errorKey, params: fieldsOf(params) } : {}
  return { code, message: [message, ...lines].join("\n"), details, ...sentence }
}

function diagnosticLine(diagnostic: unknown): string {
  if (!isRecord(diagnostic)) return String(diagnostic)
  const { file, line, message, text } = diagnostic
  // Missing parts leave no stray colon: a file and a text without a line give "a.tsx: bad".
  return [file, line, message || text].filter(Boolean).join(": ")
}
