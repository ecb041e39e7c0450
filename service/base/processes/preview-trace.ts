import { appendFileSync } from "node:fs"

/** Appends one timing line to the file that PXN_PREVIEW_TRACE names: timings and identifiers, never content. */
export function previewTrace(stage: string, details: Record<string, unknown> = {}): void {
  const file = process.env.PXN_PREVIEW_TRACE
  if (!file) return
  try {
    appendFileSync(file, `${JSON.stringify({ at: Date.now(), pid: process.pid, stage, ...details })}\n`)
  } catch {
    // A trace that cannot be written must not disturb what it measures.
  }
}
