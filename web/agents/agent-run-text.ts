// An agent run and its failures in the reader's words.
import { AGENT_NAMES, type RunFailure } from "../../contracts/work/agent-run.ts"
import type { AgentRun } from "../common/workbench-state.ts"
import { formatNumber, t } from "../text/i18n.ts"

/** The failures that call for connecting an agent tool rather than for another try. */
export const CONNECT_CODES: readonly string[] = Object.freeze(["CLI_NOT_INSTALLED", "CLI_NOT_LOGGED_IN"])

/** The refusals of a work whose source lies in the user's own project: only the agent that works there can help. */
export const COPY_CODES: readonly string[] = Object.freeze(["SOURCE_VIDEO_AGENT_COPY", "EXTERNAL_REMOTION_AGENT_COPY"])

/**
 * The codes that have a text of their own under "agent.fail.". The list is split at any white
 * space, so it may run over several lines. COPY_CODES are not among them: failureText shows the
 * message that comes with those refusals.
 */
export const FAILURE_CODES: readonly string[] = Object.freeze([
  ...CONNECT_CODES,
  ...`AGENT_TIMEOUT AGENT_FAILED AGENT_OUTPUT_INVALID NO_CHANGES COMPILE_FAILED CHANGED_DURING_RUN INTERRUPTED CANCELLED
  RESTORE_FAILED JOB_BUSY JOB_NOT_PLAYABLE NO_NOTES CHANGED_SINCE AGENT_RUNNING CHANNEL_UNSUPPORTED`.split(/\s+/),
])
/**
 * The phases with a text of their own; runText words any other as "agent".
 */
const PHASES = ["preparing", "agent", "applying", "compiling", "fixing", "restoring"]

export type RunError = Partial<RunFailure>

/**
 * Only the table's own entries count, so a provider called "toString" gives "Agent" and not an
 * inherited function.
 */
export const agentName = (provider = "") => (Object.hasOwn(AGENT_NAMES, provider) ? AGENT_NAMES[provider] : "Agent")

/**
 * Names four scenes at most: of 1, 2, 3, 4, 5 the last is dropped without a sign. No scenes give
 * an empty text.
 */
export function sceneLabel(scenes?: readonly number[] | null): string {
  const shown = (scenes ?? []).slice(0, 4).map(scene => formatNumber(scene))
  return shown.length ? t("agent.scenes", { scenes: shown.join(t("agent.sceneJoiner")) }) : ""
}

export function failureText(error?: RunError | null, provider = ""): string {
  if (!error) return ""
  const { code = "", message = "" } = error
  if (!FAILURE_CODES.includes(code)) return message || t("agent.fail.AGENT_FAILED", { name: agentName(provider) })
  // Takes off everything up to the first colon, plain or full-width, since the translated text has
  // its own beginning: "Compile failed: no export" leaves "no export". A message without a colon
  // stays whole.
  const detail = code === "COMPILE_FAILED" || code === "RESTORE_FAILED" ? message.replace(/^[^:：]*[:：]\s*/, "") : ""
  const text = t(`agent.fail.${code}`, {
    name: agentName(error.provider || provider),
    login: error.loginCommand ?? "",
    detail,
  })
  // The reason is added as it came, untranslated.
  return error.reason ? `${text} ${error.reason}` : text
}

export function runText(run?: AgentRun | null): string {
  if (!run) return ""
  const { status, phase = "", results = [], unanswered = [], scenes = [] } = run
  const name = agentName(run.provider)
  if (status === "running") {
    const where = scenes.length ? t("agent.whereSuffix", { where: sceneLabel(scenes) }) : ""
    return t(`agent.phase.${PHASES.includes(phase) ? phase : "agent"}`, { name, where })
  }
  if (status === "undone") return t(phase === "finished" ? "agent.undoneFinished" : "agent.undone")
  if (status === "cancelled") return t("agent.cancelled")
  // Every status not handled above counts as a failure, so a new one needs its own line before
  // this.
  if (status !== "done") return t("agent.failed", { reason: failureText(run.error, run.provider) })
  const done = results.filter(result => result.status === "done").length
  // Whatever is not done counts as skipped: three results with two done give 2 and 1.
  const summary = t("agent.doneSummary", { name, done, skipped: results.length - done })
  return unanswered.length ? `${summary} ${t("agent.unanswered", { count: unanswered.length })}` : summary
}
