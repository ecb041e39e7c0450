// A compiled picture becomes a work's current one, together with the version of the sources that it shows.

import type { JobRecord } from "../../contracts/work/job.ts"
import { getJob, type JobPatch, patchJob } from "../workspace/jobs/job-store.ts"
import {
  captureJobVersion,
  type SourceState,
  snapshotJobVersion,
  type VersionAuthor,
} from "../workspace/versions/versions.ts"

export type PictureSources = {
  /** Null for works without versions. */
  state: SourceState | null
  /** Why the sources could not be read. */
  failure?: unknown
}

type PublishOptions = {
  jobId: string
  compilationToken: string
  sources: PictureSources
  /** Whether the sources stayed the same while they were compiled. */
  isStable: boolean
  versionSource?: VersionAuthor
  agentChange?: boolean
  restoredFrom?: { id: string; createdAt: string }
  reviewSourceGuard?: () => unknown
}

export async function captureSources(job: JobRecord): Promise<PictureSources> {
  try {
    return { state: await captureJobVersion(job) }
  } catch (failure) {
    return { state: null, failure }
  }
}

/** Null when a newer compile has begun meanwhile: then nothing is written. */
export async function pictureReady(patch: JobPatch, options: PublishOptions): Promise<JobRecord | null> {
  const { jobId, compilationToken, sources } = options
  await options.reviewSourceGuard?.()
  const versionWarning = await saveVersion(options)
  const current = await captureSources(await getJob(jobId))
  const versions = {
    pictureVersion: sources.state?.fingerprint ?? null,
    contentVersion: current.state?.fingerprint ?? null,
    versionWarning,
  }
  return patchJob(jobId, { ...patch, ...versions }, { expectedCompilation: compilationToken })
}

/** Answers what the user has to know about it. */
async function saveVersion(options: PublishOptions): Promise<string | null> {
  const { jobId, compilationToken, sources, isStable, versionSource = "unknown", agentChange, restoredFrom } = options
  try {
    if (sources.failure) throw sources.failure
    if (sources.state && isStable) {
      const source = agentChange && versionSource === "unknown" ? "agent" : versionSource
      await snapshotJobVersion(jobId, { state: sources.state, source, compilationToken, restoredFrom })
    }
    return null
  } catch (error) {
    console.warn("作品版本未保存：", error)
    return "当前画面已更新，但版本未保存，请检查作品目录后重试"
  }
}
