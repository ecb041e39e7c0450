// An agent changes a work that is there, and has it compiled or exported again.
import { join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { type ErrorKey, failure } from "../../../contracts/failure.ts"
import type { Fields } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workspacePath, workspaceTree } from "../../base/disk/mcp-paths.ts"
import { resolveJobInput } from "../../base/disk/paths.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { ownerAlive, readProcessRecord } from "../../base/processes/process-tree.ts"
import { processingOwnerAlive } from "../../base/processes/processing-lock.ts"
import { followsProject } from "../../opening/current-project.ts"
import { checkSettingsPaths } from "../../production/works/storyboard-import.ts"
import { prepareSave, withSaveLock } from "../../production/works/storyboard-save.ts"
import type { SceneCodeImport } from "../../scenes/compile/code-import.ts"
import { TERMINAL } from "../../tasks/terminal-job.ts"
import type { JobSource } from "../../workspace/jobs/job-source.ts"
import { jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { normalizeSettingsPatch } from "../../workspace/settings/mcp-settings.ts"
import { validateSettings } from "../../workspace/settings/settings-store.ts"
import { snapshotJobVersion } from "../../workspace/versions/versions.ts"
import type { McpContext } from "../mcp/mcp-tool.ts"
import { type FolderInput, type FolderMerge, mergeFolder } from "./folder-merge.ts"
import { checkedJob } from "./job-views.ts"
import { queueAgain, type Submitted, submissionView, withWarnings } from "./submission.ts"
import { savedStoryboard, sceneFiles } from "./work-intake.ts"

const WIND_UP_MS = 5000
/** With a wait of its own, a call must still end within the minute that a client gives it. */
const SOUND_MS = 30_000
const REBUILD_MS = 20_000
const LOOK_AGAIN_MS = 25

export const jobBusy = (key: ErrorKey = "JOB_BUSY") => failure(key, { code: "JOB_BUSY" })

export function isHeld({ service }: McpContext, { id, status }: JobRecord): boolean {
  return service.queued.has(id) || status === "running"
}

/**
 * A task reports its result a moment before its process has gone. An agent that acts on the result at once must not
 * be told that the work is busy, so that moment is waited for.
 */
export async function settledJob({ service }: McpContext, jobId: string, limitMs = WIND_UP_MS): Promise<JobRecord> {
  await watchedSaveBuilt(service, jobId)
  const deadline = performance.now() + limitMs
  for (;;) {
    const job = await checkedJob(jobId)
    const isEnding = TERMINAL.has(job.status) && service.tasks().some(({ id, running }) => id === jobId && running)
    if (!isEnding || performance.now() > deadline) return job
    await delay(LOOK_AGAIN_MS)
  }
}

/**
 * Before a change. A compiled work stays held until its sound is mixed, and `wait_job`, to which a refusal would send the
 * agent, no longer waits for that.
 */
const releasedJob = (context: McpContext, jobId: string) => settledJob(context, jobId, SOUND_MS)

/** An agent that saves a file of an outside project sets off the workbench's own rebuild, and then calls at once. */
async function watchedSaveBuilt(service: McpContext["service"], jobId: string): Promise<void> {
  if (!followsProject(await checkedJob(jobId))) return
  const deadline = performance.now() + REBUILD_MS
  while (!service.queued.size && performance.now() < deadline && (await processingOwnerAlive())) await delay(100)
}

/** Changes a work that nobody is making, while nobody else saves it: what was read for the change still holds. */
export async function changeJob<T>(context: McpContext, jobId: string, change: () => Promise<T>): Promise<T> {
  const job = await releasedJob(context, jobId)
  // An imported work reads "queued" without being in any queue; one that another session has queued is registered.
  const registered = job.status === "queued" && (await readProcessRecord(jobId))
  if (isHeld(context, job) || (registered && ownerAlive(registered.owner))) {
    throw jobBusy("JOB_EDIT_BUSY")
  }
  return withSaveLock(jobId, change)
}

/** Stores a storyboard and settings in a work, within `changeJob`. A setting of null is cleared. */
export async function updateJob(jobId: string, storyboard: unknown, settings: Fields = {}): Promise<JobRecord> {
  const job = await checkedJob(jobId)
  const board = storyboard ?? (await savedStoryboard(jobId))
  const patch = normalizeSettingsPatch(job.settings, settings)
  await checkSettingsPaths(validateSettings({ ...job.settings, ...patch }))
  await workspacePath(`public/jobs/${jobId}`, { mustExist: false })
  await (await prepareSave(jobId, board, patch)).write()
  return checkedJob(jobId)
}

type Rerender = {
  jobId: string
  storyboard?: unknown
  settings?: Fields
  codeDir?: string
  /** When the caller has gathered them already. */
  files?: SceneCodeImport
  source?: JobSource
  /** Brings in what has changed in it. What is given beside it counts as it stands. */
  folder?: FolderInput
  sourceText?: string
  compileOnly: boolean
  agentChange?: boolean
  agentBeforeRef?: string | null
}

export async function renderJob(context: McpContext, request: Rerender): Promise<Submitted> {
  const { jobId, storyboard, settings, codeDir, compileOnly, agentChange, agentBeforeRef } = request
  let merge: FolderMerge | undefined
  await makeAvailable(context, jobId)
  // Before the first write, and with every file that the task may overwrite: no link may lead one out of the workspace.
  await Promise.all([workspaceTree(`public/jobs/${jobId}`), workspaceTree(`jobs/${jobId}`)])
  if (storyboard !== undefined || settings || codeDir !== undefined) {
    merge = await changeJob(context, jobId, () => applyChanges(request))
  }

  const job = await checkedJob(jobId)
  await checkSettingsPaths(job.settings)
  await workspacePath(resolveJobInput(job), { mustExist: false })
  await queueAgain(context, jobId, {
    versionSource: "agent",
    fromStoryboard: true,
    ...(compileOnly && { compileOnly }),
    ...(agentChange && { agentChange, ...(agentBeforeRef && { agentBeforeRef }) }),
  })
  // An agent that is refused hears of no warning, and gets them when it tries again.
  await merge?.remember()
  return withWarnings({ ...(await submissionView(job, true, { compileOnly })), compileOnly }, merge?.warnings ?? [])
}

/** Clears what a session that has gone left behind; refuses while a living one has the work. */
async function makeAvailable(context: McpContext, jobId: string): Promise<void> {
  const job = await releasedJob(context, jobId)
  if (isHeld(context, job)) throw jobBusy()
  if (job.interruption?.code === "OWNER_DISCONNECTED") await context.service.cancel(jobId)
  if (!(await readProcessRecord(jobId))) return
  await context.service.releaseEndedTaskRegistration(jobId)
  if (await readProcessRecord(jobId)) throw jobBusy("JOB_OTHER_SESSION_BUSY")
}

async function applyChanges(request: Rerender): Promise<FolderMerge | undefined> {
  const { jobId, codeDir, source, folder } = request
  const merge = folder && (await mergeFolder(await checkedJob(jobId), folder))
  const storyboard = request.storyboard ?? merge?.storyboard
  const sourceText = request.sourceText ?? merge?.sourceText
  const settings = merge?.settings
    ? { ...merge.settings, ...normalizeSettingsPatch(merge.settings, request.settings) }
    : request.settings
  const gathered = merge ? undefined : request.files
  const files = gathered ?? (await sceneFiles(storyboard ?? (await savedStoryboard(jobId)), codeDir, jobId))

  await keepSavedState(jobId)
  if (storyboard !== undefined || settings) await updateJob(jobId, storyboard, settings)
  await files.copyTo(jobPath(jobId), merge?.keptModules)
  if (sourceText !== undefined) await replaceFile(join(jobPath(jobId), "source.txt"), sourceText)
  if (source) await patchJob(jobId, source)
  return merge
}

/** What was saved and never compiled stands in no version yet, and an agent's change may go over it. */
export async function keepSavedState(jobId: string): Promise<void> {
  const { stageKey } = await checkedJob(jobId)
  await snapshotJobVersion(jobId, { source: stageKey === "storyboardSaved" ? "me" : "unknown" })
}
