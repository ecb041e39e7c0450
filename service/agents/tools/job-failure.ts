// What an agent is told of a work that has failed, and what it can do about it.
import { join } from "node:path"
import type { Fields } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { editionHasEngine, isSpeechEngine } from "../../../contracts/workbench/speech-engines.ts"
import { can } from "../../base/channel.ts"
import { readJson } from "../../base/common.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { configFile } from "../../base/disk/paths.ts"
import { availableVoiceSettings, environmentFailure } from "../../base/messages/environment-errors.ts"
import { listSystemVoices } from "../../narration/voice-list.ts"
import { inspectTtsProviders } from "../../providers/speech/index.ts"
import type { VoiceCatalog } from "../../providers/speech/sentence-voice.ts"
import { findingsInMessage } from "../../scenes/code/scene-code-invalid.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { type Actionable, actionableError } from "../mcp/actionable-errors.ts"
import { advised } from "../mcp/failure-advice.ts"
import { capabilitiesLink, isPlayable } from "./job-play.ts"

/**
 * Every field may be missing: an empty view means that there is nothing to report. Callers spread
 * it into their answer or read nextActions with a fallback.
 */
type FailureView = Pick<JobRecord, "retryable" | "interruption"> & {
  error?: string
  errorDetail?: Actionable
  nextActions?: unknown[]
}

/**
 * A missing or unreadable catalog gives null instead of an error, so a failure can still be
 * explained without it.
 */
export const readVoiceCatalog = () => readJson<VoiceCatalog>(configFile("voices.json")).catch(() => null)

/** A work that is queued again still holds the text of its last failure: that is none of its present ones. */
export function jobErrorDetail({ status, error, errorDetail }: JobRecord): Actionable | undefined {
  // The text may sit in error or in errorDetail.message, and error wins. With neither there is
  // nothing to tell, even if the status is "error".
  if (status !== "error" || !(error || errorDetail?.message)) return undefined
  const message = error || errorDetail?.message || ""
  const errors = findingsInMessage(message)
  if (!errors.length) return actionableError({ ...errorDetail, message })
  // One message can hold findings for several scenes. Each becomes a line such as
  // "scenes/intro.tsx：…" for a module named intro, and the advised findings are kept whole in
  // errors. The first one supplies the remaining fields, then code and message are overwritten to
  // speak for all.
  const lines = errors.map(({ module, message }) => `scenes/${module}.tsx：${message}`)
  const findings = errors.map(advised)
  const first = actionableError(findings[0])
  return { ...first, code: "SCENE_CODE_INVALID", message: lines.join("\n"), errors: findings }
}

const MAKE_PICTURE = "没有任务在做这支作品，画面里也还没有保存好的内容。调用 make_video({jobId}) 更新画面。"

/** What an agent would otherwise wait for. */
const lacksPicture = ({ status, stageKey, narrationUpdatePending }: JobRecord) =>
  !narrationUpdatePending && (status === "storyboard" || (isPlayable({ status }) && stageKey === "storyboardSaved"))

/**
 * The cases are tried in order and the first match answers: no picture yet, an interruption that
 * can be retried, no error, an error outside the environment, and last an environment error with
 * repairs.
 */
export async function jobFailureView(job: JobRecord): Promise<FailureView> {
  const { retryable, interruption, nextActions } = job
  // This is not a failure, so no error is set. It covers a bare storyboard, and also a "compiled"
  // or "done" work whose stage is still storyboardSaved; a pending narration update rules both
  // out.
  if (lacksPicture(job)) {
    const next = { tool: "make_video", arguments: { jobId: job.id, compileOnly: true }, hint: MAKE_PICTURE }
    return { nextActions: [next] }
  }
  if (retryable && interruption?.code === "OWNER_DISCONNECTED") return { retryable, interruption, nextActions }
  const detail = jobErrorDetail(job)
  if (!detail) return {}
  const environment = environmentFailure(detail)
  // Another voice helps neither the content nor a full disk.
  if (!environment || environment.code === "DISK_FULL") return { error: detail.message, errorDetail: detail }
  const engine = job.errorDetail?.engine
  const repairs = [await otherVoice(job, engine), ...(await openCapabilities(job, engine))]
  // The same repairs are given twice: inside errorDetail for readers of the error, and at the top,
  // where the job sheet and the list merge them with other actions.
  return { error: detail.message, errorDetail: { ...detail, nextActions: repairs }, nextActions: repairs }
}

/**
 * Offers a call that remakes the picture with a voice this machine has. The failed engine is
 * handed on to the choice of settings.
 */
async function otherVoice(job: JobRecord, failedEngine?: string): Promise<Fields> {
  const label = "改用本机可用配音并更新画面"
  const catalog = await readVoiceCatalog()
  // The failure must be told also when the engines cannot be asked: then none is known to work.
  const { providers } = await inspectTtsProviders(job.settings, catalog).catch(() => ({ providers: [] }))
  const voices = [...(catalog?.voices ?? []), ...(await listSystemVoices())]
  const settings = availableVoiceSettings(providers, voices, failedEngine)
  // Without a saved storyboard there is nothing to compile from, so a usable voice alone is not
  // enough. The entry is then still returned, marked available: false with its reason, rather than
  // left out.
  if (!settings || !(await isFile(join(jobPath(job.id), "storyboard.json")))) {
    return { label, available: false, reason: "本机暂时没有可用配音或分镜，请先检查本机可选能力。" }
  }
  return { label, tool: "make_video", arguments: { jobId: job.id, settings, compileOnly: true } }
}

async function openCapabilities(job: JobRecord, failedEngine?: string): Promise<Fields[]> {
  // If this edition does not include the failed engine at all, the capabilities page could not
  // help, and no step is offered. An undefined engine name does not end here. The url is added
  // only when a link could be made; the action stands without it.
  if (isSpeechEngine(failedEngine) && !editionHasEngine(failedEngine, can)) return []
  const url = await capabilitiesLink(job)
  const action = { action: "confirm-in-workbench", needsConsent: true, resource: "sorvane://environment" }
  return [{ label: "打开本机可选能力", ...action, ...(url && { url }) }]
}
