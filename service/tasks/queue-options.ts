// What is asked of a task in the queue.
import type { TaskKind } from "../../contracts/work/job.ts"

export interface QueueOptions {
  /** Produce from the saved storyboard instead of the source document. */
  fromStoryboard?: boolean
  storyboardOnly?: boolean
  /** Compile the picture and render no video file. */
  compileOnly?: boolean
  versionSource?: "me" | "agent" | "system"
  restoredFrom?: { id: string; createdAt: string }
  agentChange?: boolean
  agentBeforeRef?: string
  /** A work made from a one-line description. */
  description?: boolean
  origin?: "user" | "sample-prep"
  /** Whoever asked was told that it will be done, and may be gone: it survives this session. */
  isPromised?: boolean
  onProgress?: (message: string) => void
}

/** The newest of two requests for a work, but for an export that was asked for before: it makes the new picture too. */
export const withExport = (earlier: QueueOptions | undefined, newest: QueueOptions): QueueOptions =>
  earlier && !earlier.compileOnly && newest.compileOnly ? earlier : newest

export function taskKind({ description, compileOnly, storyboardOnly, fromStoryboard }: QueueOptions): TaskKind {
  if (description) return "make"
  if (compileOnly) return "compile"
  if (storyboardOnly) return "storyboard"
  return fromStoryboard ? "export" : "make"
}

/** What crosses to the task's process. */
export function workerOptions(options: QueueOptions) {
  const { fromStoryboard, storyboardOnly, versionSource, restoredFrom, agentBeforeRef } = options
  return {
    fromStoryboard,
    storyboardOnly,
    ...(versionSource && { versionSource }),
    ...(restoredFrom && { restoredFrom }),
    ...(options.compileOnly && { compileOnly: true }),
    ...(options.description && { description: true }),
    ...(options.agentChange && { agentChange: true, ...(agentBeforeRef && { agentBeforeRef }) }),
  }
}
