// A compiled picture as one round of its review found it.
import { randomUUID } from "node:crypto"
import { join } from "node:path"
import type { Verification } from "../../../contracts/work/job-reports.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { authoredFingerprint, compiledFingerprint, filesBelow } from "./fingerprints.ts"
import {
  COMPILED_STATE,
  type Copy,
  copyFiles,
  publishFiles,
  readWork,
  rewriteWork,
  withStaging,
  withWorkLocked,
} from "./work-files.ts"

export const ARTIFACTS = ["project.json", "storyboard.json", "timeline.json", "compile-report.json", "scenes"]

export type RestoreHooks = {
  /** Awaited after a restore that has changed the work. */
  onRestore?: () => unknown
  restoreCopy?: Copy
}

/**
 * The folder "scenes" is replaced by the files below it, since the copy takes single files. A
 * snapshot has the same layout as a work, so this serves both directions.
 */
const artifactFiles = async (folder: string) => [
  ...(await filesBelow(folder, "scenes")),
  ...ARTIFACTS.filter(name => name !== "scenes"),
]

const fingerprintsOf = async (jobDir: string) => ({
  snapshotFingerprint: await authoredFingerprint(jobDir),
  projectFingerprint: await compiledFingerprint(jobDir),
})

export async function snapshotPicture(jobDir: string, snapshot: string): Promise<void> {
  await copyFiles(jobDir, snapshot, await artifactFiles(jobDir))
  const job = await readWork(jobDir)
  // JSON drops undefined, so an absent key is stored as null and a restore can hand that null back
  // to the work.
  const state = Object.fromEntries(COMPILED_STATE.map(key => [key, job[key] ?? null]))
  await writeJson(join(snapshot, "state.json"), { ...state, ...(await fingerprintsOf(jobDir)) })
}

export async function restorePicture(
  jobDir: string,
  snapshot: string,
  guard: () => Promise<void>,
  { onRestore, restoreCopy }: RestoreHooks,
): Promise<void> {
  await guard()
  const isRestored = await withWorkLocked(jobDir, async () => {
    // The work may have changed while this call waited for the lock, so the first answer of the
    // guard no longer counts. A guard stops the restore by throwing.
    await guard()
    const { snapshotFingerprint, projectFingerprint, ...state } = await readJson(join(snapshot, "state.json"))
    // An absent token becomes null here as it does in the snapshot, so two works without a token
    // compare as equal.
    const { compilationToken = null } = await readWork(jobDir)
    const now = await fingerprintsOf(jobDir)
    const isSame = now.snapshotFingerprint === snapshotFingerprint && now.projectFingerprint === projectFingerprint
    // The same compile keeps what its check has found meanwhile.
    if (isSame && compilationToken === state.compilationToken) return false

    // Listed before anything is published, so that publishFiles learns which scene files were
    // there as well as which ones are coming.
    const present = await filesBelow(jobDir, "scenes")
    await withStaging(join(snapshot, "restore"), async staging => {
      const staged = await copyFiles(snapshot, staging, await artifactFiles(snapshot), restoreCopy)
      // Staging takes time and leaves the work untouched. This is the last moment at which a
      // throwing guard keeps the work's files as they are.
      await guard()
      await publishFiles(staging, jobDir, staged, present)
    })
    // The state follows its files. The check counts as pending only if there is a hook to follow
    // the restore up.
    await rewriteWork(jobDir, { ...state, ...uncheckedCompile(onRestore ? "pending" : "unavailable") })
    return true
  })
  // Outside the locked callback, and skipped when the work already held this picture.
  if (isRestored) await onRestore?.()
}

/** With a token of its own: a check of the discarded picture may still be running. */
function uncheckedCompile(status: Verification["status"]) {
  const compilationToken = randomUUID()
  const verification: Verification = {
    status,
    compilationToken,
    runToken: randomUUID(),
    runtimeErrors: [],
    checkedScenes: [],
    runtimeChecked: false,
    checkedAt: null,
    requestedAt: new Date().toISOString(),
  }
  // The token stands in the work and in its verification alike, so the two can be matched.
  return { compilationToken, runtimeErrors: null, verification }
}
