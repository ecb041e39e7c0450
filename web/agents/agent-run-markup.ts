// The agent's places in the inspector: its foot, the block under the notes, and a line on a note's card.
import { escapeHtml } from "../common/markup.ts"
import type { AgentRun } from "../common/workbench-state.ts"
import { button, words } from "../editor/editor-markup.ts"
import { currentLocale, t } from "../text/i18n.ts"
import { agentName, CONNECT_CODES, COPY_CODES, failureText, type RunError, runText } from "./agent-run-text.ts"

interface PanelState {
  run?: AgentRun | null
  /** How many notes wait for an agent. */
  queued: number
  canRun: boolean
  /** Why the last start was refused. */
  connect?: RunError | null
  /** The tool that the notes go to, where it is known. */
  tool?: string
  busy?: boolean
}

const action = (name: string, key: string, disabled = false) =>
  button(`agent-run-${name}`, "secondary small", key, disabled ? "disabled" : "")
const row = (...buttons: string[]) => `<div class="row">${buttons.join("")}</div>`
const connectRow = () => row(action("connect", "agent.connect"), action("copy", "agent.copy"))

/**
 * The status text can carry an error message from outside, so it is escaped like the attribute.
 */
const statusHtml = (run: AgentRun) =>
  `<p data-zr="agent-run-status" data-state="${escapeHtml(run.status)}" role="status">${escapeHtml(runText(run))}</p>`

/**
 * The first case that fits wins: no local runs on this channel, a run in progress, a refusal that
 * only copying can answer, and then the outcome with the start button. A running agent therefore
 * hides an earlier refusal.
 */
export function panelHtml({ run, queued, canRun, connect, tool, busy = false }: PanelState): string {
  if (!canRun) return storeHtml()
  if (run?.status === "running") return runningHtml(run)
  // No start button here, even with notes waiting: another try would be refused for the same
  // reason.
  if (connect && COPY_CODES.includes(connect.code ?? "")) return reasonHtml(connect) + row(action("copy", "agent.copy"))
  // A refused start is newer than the run that ended before it, so its reason takes that run's
  // place.
  const outcome = connect ? connectHtml(connect) : run ? endedHtml(run, busy) : ""
  const target = tool ? `<span data-zr="agent-run-tool">${words("agent.tool", { name: agentName(tool) })}</span>` : ""
  // With no note waiting there is nothing to start, but the last outcome stays above the hint, and
  // with it a possible undo.
  if (!queued) return `${outcome}<p class="hint" data-zr="agent-run-hint">${words("agent.hint")} ${target}</p>`
  const label = words(run?.status === "failed" ? "agent.retry" : "agent.start", { count: queued })
  // Written out because the label carries the number of notes, for which action() has no
  // parameter.
  const start = `<button type="button" class="secondary small" data-zr="agent-run-start"${busy ? " disabled" : ""}>${label}</button>`
  return outcome + (target && `<p class="hint">${target}</p>`) + row(start)
}

function storeHtml(): string {
  // The query joins its parameters with "&", which has to be escaped inside the attribute.
  const help = escapeHtml(`/help/index.html?${new URLSearchParams({ guide: "agent", locale: currentLocale() })}`)
  return `<p class="hint" data-zr="agent-run-store">${words("agent.storeHint")}</p>${connectRow()}
    <p class="hint"><a data-zr="agent-run-help" href="${help}">${words("agent.help")}</a></p>`
}

function runningHtml(run: AgentRun): string {
  const { activity: text, phase } = run
  const activity = text
    ? `<p class="hint clip" data-zr="agent-run-activity">${words("agent.activity", { text })}</p>`
    : ""
  // Cancelling is closed off while the files are being restored; the button stays in its place,
  // disabled.
  return `<div>${statusHtml(run)}${activity}</div>${row(action("cancel", "agent.cancel", phase === "restoring"))}
    <div class="progress" aria-hidden="true"></div>`
}

const reasonHtml = (reason: RunError) =>
  `<p data-zr="agent-run-connect-reason" role="alert">${escapeHtml(failureText(reason, reason.provider))}</p>`
const connectHtml = (reason: RunError) => reasonHtml(reason) + connectRow()

function endedHtml(run: AgentRun, busy: boolean): string {
  // Undo is offered only for a finished run that says it can be undone, and it is disabled while
  // the work is queued or running. Of the failures, only a missing or signed-out tool brings the
  // connect row; the others leave the status line alone.
  if (run.status === "done" && run.canUndo) return statusHtml(run) + row(action("undo", "agent.undo", busy))
  const needsTool = run.status === "failed" && CONNECT_CODES.includes(run.error?.code ?? "")
  return statusHtml(run) + (needsTool ? connectRow() : "")
}

/** The shortest hand-off: the user's own agent reads the notes and their pictures itself. */
export function handoffHtml({ title, canRun, connected }: { title: string; canRun: boolean; connected?: boolean }) {
  // Where the page can run the agent itself, no hand-off is needed. An unknown connection counts
  // as none, so the connect button then shows.
  if (canRun) return ""
  const connect = connected ? "" : button("agent-run-connect", "text-button small", "agent.connect")
  return `<div class="agent-handoff stack" data-zr="agent-handoff">
    <p class="hint" data-zr="agent-handoff-prompt">${words("agent.handoffPrompt", { title })}</p>
    ${row(action("copy-handoff", "agent.copyHandoff"), connect)}
  </div>`
}

export function noteRunHtml(run: AgentRun | null | undefined, noteId: string): string {
  // A card speaks only of a run that took up this very note, and only while it works or after it
  // was undone. Runs that are done, failed or cancelled leave no line here.
  if (!run?.noteIds?.includes(noteId) || (run.status !== "running" && run.status !== "undone")) return ""
  const text = run.status === "undone" ? runText(run) : t("agent.noteWorking", { name: agentName(run.provider) })
  return `<p class="note-reply" data-zr="agent-run-note" role="status">${escapeHtml(text)}</p>`
}
