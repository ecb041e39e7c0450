// Which source a work stands for. The answer depends on who asks: every purpose is named here, none widened elsewhere.

import { readdir, realpath } from "node:fs/promises"
import { isAbsolute, join } from "node:path"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { readJson } from "../../base/common.ts"
import { WORK_ID_PATTERN } from "../../base/disk/ids.ts"
import { jobsDir } from "../../base/disk/paths.ts"

type SourcePurpose = "registered" | "preview" | "preview-identity" | "receipt"

interface SourceFields {
  hidden?: boolean
  externalSource?: { kind?: string; dir?: string; source?: string; mode?: string }
  sourceHtml?: { path?: string; root?: string; entry?: string; mode?: string }
  sourceVideo?: { path: string }
}

/** The paths a work may be known by, in order of preference. A path may be absent. */
export function jobSourceCandidates(
  { externalSource, sourceHtml, sourceVideo }: SourceFields,
  purpose: SourcePurpose = "registered",
): (string | undefined)[] {
  const folder = externalSource?.dir
  const video = sourceVideo?.path
  const { path: html, root, entry } = sourceHtml ?? {}
  const entryPath = root && entry ? join(root, entry) : undefined

  if (purpose === "registered") return [entryPath || video || html || folder]
  if (purpose === "receipt") {
    return [video, html, root, entryPath, folder].filter(path => typeof path === "string" && isAbsolute(path))
  }
  if (externalSource?.mode === "copied" || sourceHtml?.mode === "copied") return []
  if (purpose === "preview-identity" && entryPath) return [entryPath]
  if (video) return [video]
  return [externalSource?.kind === "html" ? externalSource.source || html || folder : folder || html || root]
}

/** Whether opening this canonical path means this work. */
export async function jobMatchesSource(
  job: SourceFields | null | undefined,
  source: string,
  purpose: "registered" | "receipt" = "registered",
): Promise<boolean> {
  if (!job || job.hidden || job.externalSource?.mode === "copied") return false
  for (const candidate of jobSourceCandidates(job, purpose)) {
    if (candidate && (await realpath(candidate).catch(() => undefined)) === source) return true
  }
  return false
}

/** The first work listed that stands for the source, so that its notes and versions carry over. */
export async function findExistingPreviewWork(source: string, folder = jobsDir()): Promise<JobRecord | null> {
  const names = await readdir(folder).catch(error => {
    if (error.code === "ENOENT") return []
    throw error
  })
  for (const name of names.filter(name => WORK_ID_PATTERN.test(name))) {
    const job = await readJson<JobRecord>(join(folder, name, "job.json")).catch(() => null)
    if (await jobMatchesSource(job, source)) return job
  }
  return null
}
