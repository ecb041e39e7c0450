import type { JobRecord } from "../../contracts/job.ts"

/** The source that a work was opened from in place; nothing for works the system owns and for copied sources. */
export function previewSourcePath({ sourceVideo, sourceHtml, externalSource }: Partial<JobRecord>): string | undefined {
  if (sourceVideo?.path) return sourceVideo.path
  if (sourceHtml) return sourceHtml.mode === "copied" ? undefined : sourceHtml.path
  return externalSource && externalSource.mode !== "copied" ? externalSource.dir : undefined
}
