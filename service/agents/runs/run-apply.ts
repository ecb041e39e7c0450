// Brings an agent's changes from its copy into the work, through the checks that every other change passes.
import { copyFile, readFile } from "node:fs/promises"
import { join } from "node:path"
import { codeOf, failure } from "../../../contracts/failure.ts"
import { jsonText, messageOf } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { inTemporaryFolder } from "../../base/disk/pending.ts"
import { isBusy } from "../../base/processes/processing-lock.ts"
import { withSaveLock } from "../../production/works/storyboard-save.ts"
import type { SceneCodeImport } from "../../scenes/compile/code-import.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import {
  changedPaths,
  type Digests,
  editableHashes,
  fingerprint,
  SCENE_FILE,
  STORYBOARD,
  writableFile,
} from "./editable-files.ts"
import type { RunCollaborators } from "./run-collaborators.ts"
import { waitWhile } from "./run-compile.ts"
import { assertNotCancelled, runError } from "./run-failures.ts"
import { recordWrite } from "./run-snapshot.ts"
import type { StoredRun, UpdateRun } from "./run-store.ts"
import { copyScenes, type WorkCopy, workspaceHashes } from "./work-copy.ts"

const MAX_DIAGNOSTICS = 3000

/** A run under way. */
export interface Running {
  run: StoredRun
  signal: AbortSignal
  tools: RunCollaborators
  update: UpdateRun
  copy: WorkCopy
  /** The work's editable files before the run. */
  before: Digests
  /** The same as the run has left them so far. Any other state is somebody else's work. */
  expected: Digests
}

/** Answers the changed files that count. A change that the agent may mend is rejected with APPLY_INVALID. */
export async function apply(running: Running): Promise<string[]> {
  const { run, copy, tools } = running
  const present = await workspaceHashes(copy.root)
  const changed = changedPaths(copy.before, present)
  const changedFiles = changed.filter(writableFile)
  await running.update(run, { changedFiles, ignoredFiles: changed.filter(path => !writableFile(path)) })
  if (!changedFiles.length) return changedFiles
  await assertUnchanged(running)

  const work = jobPath(run.jobId)
  const storyboard = parseStoryboard(await readFile(join(STORYBOARD in present ? copy.root : work, STORYBOARD), "utf8"))
  // The gate also takes over the packages beside the modules, so it is shown the work's own and not the agent's.
  await inTemporaryFolder(`${copy.root}-scenes-`, async staged => {
    await copyScenes(join(work, "scenes"), join(staged, "scenes"))
    for (const path of Object.keys(present).filter(path => SCENE_FILE.test(path))) {
      await copyFile(join(copy.root, path), join(staged, path))
    }
    const code = await tools.importSceneCode(storyboard, join(staged, "scenes"), run.jobId).catch(reject)
    await writeWhenFree(running, storyboard, code)
  })
  return changedFiles
}

async function assertUnchanged({ run, expected }: Running): Promise<void> {
  const present = await editableHashes(jobPath(run.jobId))
  if (fingerprint(present) !== fingerprint(expected)) throw runError("CHANGED_DURING_RUN")
}

function parseStoryboard(text: string): unknown {
  try {
    return JSON.parse(text.replace(/^\uFEFF/, ""))
  } catch (error) {
    const params = { file: "storyboard.json", reason: messageOf(error) }
    throw failure("JSON_FILE_INVALID", { code: "APPLY_INVALID", params })
  }
}

function reject(error: unknown): never {
  const { errors } = (error ?? {}) as { errors?: unknown[] }
  throw runError("APPLY_INVALID", errors?.length ? JSON.stringify(errors).slice(0, MAX_DIAGNOSTICS) : messageOf(error))
}

/** No storyboard can be saved while any work is being produced. That is not the agent's fault: the change waits. */
async function writeWhenFree(running: Running, storyboard: unknown, code: SceneCodeImport): Promise<void> {
  const { signal } = running
  for (;;) {
    await waitWhile(() => isBusy() && !signal.aborted, Infinity)
    assertNotCancelled(signal)
    try {
      return await withSaveLock(running.run.jobId, () => write(running, storyboard, code))
    } catch (error) {
      if (codeOf(error) !== "TASK_BUSY") throw error
    }
  }
}

async function write(running: Running, storyboard: unknown, code: SceneCodeImport): Promise<void> {
  const { run, tools } = running
  const found = await tools.getJob(run.jobId)
  const save = await tools.prepareSave(run.jobId, storyboard).catch(refuseBoard)
  const written: Digests = { [STORYBOARD]: sha256(jsonText(save.board)) }
  for (const [module, source] of code.sources) written[`scenes/${module}.tsx`] = sha256(source)
  // Again, and as late as can be: the checks and the wait have taken their time.
  await assertUnchanged(running)
  await recordWrite(run, written, save.settings, found)
  void running.update(run, { applied: true })
  running.expected = { ...running.expected, ...written }
  await save.write()
  await code.copyTo(jobPath(run.jobId))
}

function refuseBoard(error: unknown): never {
  if (codeOf(error) === "TASK_BUSY") throw error
  reject(error)
}
