// Builds a work again from the project that it follows. A build that fails never costs the picture that played before.

import { randomUUID } from "node:crypto"
import { readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import { codeOf } from "../../contracts/failure.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { replaceFile } from "../base/disk/replace-file.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { exclusive, isBusy } from "../base/processes/processing-lock.ts"
import { externalRefreshWarning, inspectExternalSource, type SourceInventory } from "../outside/source-state.ts"
import { type ProductionCollaborators, produce } from "../production/pipeline.ts"
import { scheduleJobVerification } from "../tasks/job-verification.ts"
import { isActive } from "../workspace/jobs/job-record.ts"
import { getJob, jobPath, mutateJob, patchJob } from "../workspace/jobs/job-store.ts"
import { followsProject } from "./current-project.ts"
import { withoutFailedHash } from "./refresh-warning.ts"

/**
 * `refreshExternalRemotion` lays the caller's replacements over these one by one. `putBack` calls
 * `mutateJob` directly, so a replaced `patchJob` does not see the record being restored.
 */
const OPERATIONS = { getJob, patchJob, jobPath, produce, exclusive, isBusy }

interface RemotionRefreshOptions extends Partial<typeof OPERATIONS> {
  /** When the caller has just taken it. */
  inventory?: SourceInventory
  /** Whether the caller still wants the rebuild. */
  active?: () => boolean
  /**
   * Handed on to `produce`. After a failed build its `scheduleVerification`, if there is one, also
   * restarts the check of the old picture.
   */
  collaborators?: ProductionCollaborators
}

/**
 * Held in memory during a build and written back when it fails.
 */
const PICTURE_FILES = ["project.json", "timeline.json", "report.json"]

/** All else that changes in the record while a build runs is somebody else's doing, and stays. */
const PRODUCED_FIELDS = [
  ...["status", "stage", "stageKey", "stageParams", "progress", "progressEstimate", "processingOwner"],
  ...["error", "errorDetail", "interruption", "importWarnings", "audioPending", "audioReadyAt"],
  ...["external", "externalInspection", "externalCompositions", "duration", "compiledAt", "compilationToken"],
  ...["workRevision", "contentVersion", "pictureVersion", "versionWarning", "beforeRef"],
  ...["summary", "compilationReport", "runtimeErrors", "report"],
] as (keyof JobRecord)[]

/** The same sources may well build at the next try. */
const PASSING = new Set<unknown>([
  ...["EXTERNAL_SOURCE_WRITING", "EXTERNAL_SOURCE_CHANGED"],
  ...["EACCES", "EPERM", "ENOENT", "ENOTDIR"],
])

/**
 * Asked twice, before the sources are inspected and again under the lock, because the status can
 * change in between.
 */
const follows = (job: JobRecord) => followsProject(job) && !isActive(job.status)

/** Null when nothing was rebuilt, or the build failed. */
export async function refreshExternalRemotion(
  id: string,
  { inventory, active = () => true, collaborators, ...replaced }: RemotionRefreshOptions = {},
): Promise<JobRecord | null> {
  const steps = { ...OPERATIONS, ...replaced }
  const job = await steps.getJob(id)
  // A cheap way out before the sources are read. It reserves nothing: the lock is taken further
  // down.
  if (!follows(job) || steps.isBusy()) return null
  const { readRoot, dir, watchHash, failedWatchHash } = job.externalSource!
  const { hash } = inventory ?? (await inspectExternalSource(readRoot ?? dir))
  // The sources are back at what was last built. With A built and B failed, a return to A clears
  // both the warning and B's hash, so a later B is built and reported again.
  if (hash === watchHash && job.refreshWarning) {
    await steps.patchJob(id, { ...withoutFailedHash(job), refreshWarning: null })
  }
  // With A built and B failed, A and B both stop here and a new C goes on.
  if (hash === watchHash || hash === failedWatchHash) return null

  return steps.exclusive(async () => {
    // Waiting for the lock may have taken long enough for the caller to lose interest.
    if (!active()) return null
    // Read again under the lock, since this is the state that a failure returns to.
    const before = await steps.getJob(id)
    // Another session may have built it while this one waited for its turn.
    if (!follows(before) || before.externalSource!.watchHash === hash) return null
    const files = PICTURE_FILES.map(name => join(steps.jobPath(id), name))
    // The bytes have to be read before `produce` runs. A file that does not exist yet is kept
    // without bytes, which tells `putBack` to remove it.
    const picture = await Promise.all(files.map(async file => ({ file, bytes: await unlessMissing(readFile(file)) })))
    try {
      await steps.produce(id, { fromStoryboard: true, compileOnly: true, onProgress() {} }, collaborators)
    } catch (error) {
      const { scheduleVerification = scheduleJobVerification } = collaborators ?? {}
      // Undefined when the work was deleted during the build; then there is no check to schedule.
      const { verification } = (await putBack(before, picture, error, hash)) ?? {}
      if (verification?.status === "pending") await scheduleVerification(id, verification.compilationToken)
      return null
    }
    const source = (await steps.getJob(id)).externalSource!
    // A hash that changed in the record during the build wins over the one inspected before it.
    // With A before and B inspected, a recorded C stays C, while an unchanged A becomes B.
    const recorded = source.watchHash === before.externalSource!.watchHash ? undefined : source.watchHash
    const externalSource = { ...source, watchHash: recorded ?? hash, failedWatchHash: null }
    return steps.patchJob(id, { externalSource, refreshWarning: null })
  })
}

type KeptFile = { file: string; bytes?: Buffer }

/**
 * `restore` starts from the record as it is now and takes just the produced fields from `before`,
 * so a note added during the build survives.
 */
async function putBack(before: JobRecord, picture: KeptFile[], error: unknown, hash: string) {
  const restore = async (job: JobRecord): Promise<JobRecord> => {
    for (const { file, bytes } of picture) await (bytes ? replaceFile(file, bytes) : rm(file, { force: true }))
    // For a passing error this is `false`, which spreads to nothing, and the same hash may be
    // tried again.
    const failed = !PASSING.has(codeOf(error)) && { failedWatchHash: hash }
    return {
      ...job,
      ...Object.fromEntries(PRODUCED_FIELDS.map(field => [field, before[field]])),
      verification: resumed(before.verification),
      externalSource: { ...job.externalSource!, watchHash: before.externalSource!.watchHash, ...failed },
      refreshWarning: externalRefreshWarning(error),
    }
  }
  // A work deleted meanwhile is no error, whether its file or its record is what is missing.
  return unlessMissing(mutateJob(before.id, restore)).catch(failure => {
    if (codeOf(failure) !== "JOB_NOT_FOUND") throw failure
  })
}

/** The build has ended the check of the picture before it, which would stay unfinished for ever. */
function resumed(verification: JobRecord["verification"]): JobRecord["verification"] {
  if (verification?.status !== "pending" && verification?.status !== "running") return verification
  // A check that was running has lost its worker, so it goes back to pending under a new token.
  return { ...verification, status: "pending", runToken: randomUUID(), worker: undefined, startedAt: undefined }
}
