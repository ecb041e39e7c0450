// All that a run needs of the rest of the application.
import { join } from "node:path"
import type { RunProvider } from "../../../contracts/work/agent-run.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { JobEvent } from "../../../contracts/work/job-event-types.ts"
import { can } from "../../base/channel.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { run } from "../../base/processes/run-program.ts"
import { writeJobBrief } from "../../notes/job-brief.ts"
import type { ShotOptions } from "../../notes/review-shots.ts"
import { jobEvents } from "../../opening/job-events.ts"
import { prepareSave } from "../../production/works/storyboard-save.ts"
import { type AgentCliStatus, inspectAgentCli } from "../../providers/llm/cli/cli-inspect.ts"
import { sceneModuleLookup } from "../../scenes/catalog/catalog.ts"
import { importSceneCodeFiles } from "../../scenes/compile/code-import.ts"
import { jobService } from "../../tasks/job-service.ts"
import { getJob, type JobPatch, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { getSettings } from "../../workspace/settings/settings-store.ts"

/** For each attempt. */
export const AGENT_TIMEOUT_MS = 15 * 60_000
/**
 * The limit that startCompile passes on when it waits for the work to end: 900,000 ms.
 */
export const COMPILE_TIMEOUT_MS = 15 * 60_000

/**
 * The renderer is loaded at the first request for a frame, so runs that draw none don't pay for
 * it.
 */
const renderShot: ShotOptions["render"] = async request =>
  (await import("../../render/stills/preview-frames.ts")).renderJobFrame(request)

/**
 * A function and not a constant: each call reads the data folder anew and gives a fresh object,
 * over which a caller can lay its own members, as the tests do with emit or prepareSave.
 */
export const installedCollaborators = () => ({
  run,
  // Asks for no version, since choosing an agent takes only these two answers.
  inspectAgentCli: (name: RunProvider): Promise<Pick<AgentCliStatus, "installed" | "loggedIn">> =>
    inspectAgentCli(name, { withVersion: false }),
  now: () => new Date(),
  canRunAgent: () => can("agentCli"),
  // The event hub is looked up at each event, not when the object is built.
  emit: (event: JobEvent) => jobEvents().emit(event),
  getJob,
  patchJob: patchJob as (id: string, patch: JobPatch) => Promise<JobRecord>,
  getSettings,
  prepareSave,
  // The lookup given as fallback knows the work's own scenes folder besides the folder being
  // imported.
  importSceneCode: (storyboard: unknown, codeDir: string, jobId: string) =>
    importSceneCodeFiles(storyboard, codeDir, {
      fallback: sceneModuleLookup({ jobScenes: join(jobPath(jobId), "scenes") }),
    }),
  service: jobService as Pick<typeof jobService, "queued" | "enqueue" | "cancel" | "recoverInterruptedTasks">,
  waitForTerminalJob: jobService.waitForTerminalJob,
  /** Null: only the shots that are there already. */
  renderShot: renderShot as ShotOptions["render"],
  writeJobBrief: writeJobBrief as (jobId: string) => Promise<unknown>,
  workCopyDir: join(dataDir(), "agent-runs"),
  agentTimeoutMs: AGENT_TIMEOUT_MS,
  compileTimeoutMs: COMPILE_TIMEOUT_MS,
})

/**
 * Taken from the function, so a new member is at once part of the type. The casts above decide how
 * much a substitute must offer: four members for service, and null will do for renderShot.
 */
export type RunCollaborators = ReturnType<typeof installedCollaborators>
