// Shows and drives the agent run of the open work. It writes only into its own places in the inspector, so that
// nothing that is being typed there is disturbed.
import { agentCandidates, isUsableAgent } from "../../contracts/work/agent-run.ts"
import { copyText } from "../common/clipboard.ts"
import type { AgentRun } from "../common/workbench-state.ts"
import type { Note, RouteCall } from "../notes/review-note.ts"
import { keepingFocus } from "../notes/review-redraw.ts"
import { postTo } from "../notes/review-routes.ts"
import { t } from "../text/i18n.ts"
import { handoffHtml, noteRunHtml, panelHtml } from "./agent-run-markup.ts"
import { CONNECT_CODES, COPY_CODES, failureText, type RunError } from "./agent-run-text.ts"

export { AGENT_NAMES } from "../../contracts/work/agent-run.ts"
export { handoffHtml, noteRunHtml, panelHtml } from "./agent-run-markup.ts"
export { agentName, CONNECT_CODES, FAILURE_CODES, failureText, runText, sceneLabel } from "./agent-run-text.ts"

export interface AgentPanelOptions {
  root: HTMLElement
  api: RouteCall
  copy(): unknown
  connect(): unknown
  toast(message: string): void
  jobId(): string | null | undefined
  notes(): readonly Note[] | null | undefined
  canRun(): boolean
  title?(): string | undefined
  /** Whether the user's own agent has connected. */
  connectionStatus?(): Promise<boolean>
  busy?(): boolean
  /** What the choice of the tool depends on: it is asked for anew when this changes. */
  account?(): string | undefined
  /** Hears of every record that a route has answered. */
  onRun?(run: AgentRun): void
}

type ToolReport = { current?: string; providers: { name: string; installed?: boolean; loggedIn?: boolean | null }[] }
type RunAnswer = { run?: AgentRun | null; followUp?: boolean }
type Refusal = Error & { code?: string; detail?: RunError }

export function createAgentRunPanel(options: AgentPanelOptions) {
  const { root, toast, canRun } = options
  const runs = new Map<string, AgentRun>()
  const connectReasons = new Map<string, RunError>()
  let connected = false
  let tool: string | undefined
  let toolAskedFor: string | undefined

  const title = () => options.title?.() ?? ""
  const tell = ({ code, message }: Refusal) => toast(failureText({ code, message }))

  /** Whoever sends notes knows beforehand who gets them. The tools are asked only when a note may be on its way. */
  async function askTool(): Promise<void> {
    const drafting = options.account?.() ?? ""
    if (!canRun() || drafting === toolAskedFor) return
    toolAskedFor = drafting
    // Without an answer no tool is named; a start then says what is missing.
    const report = (await options.api("/api/llm/providers").catch(() => null)) as ToolReport | null
    if (drafting !== toolAskedFor) return
    const isUsable = (name: string) => isUsableAgent(report?.providers.find(tool => tool.name === name))
    tool = agentCandidates(report?.current).find(isUsable)
    decorate()
  }

  function decorate(): void {
    const jobId = options.jobId() ?? ""
    const run = runs.get(jobId)
    const notes = options.notes() ?? []
    const queued = notes.filter(({ status }) => status === "queued").length
    if (queued || tool) void askTool()
    const state = { run, queued, canRun: canRun(), connect: connectReasons.get(jobId), tool, busy: options.busy?.() }
    fillSlot(root, "agent-run-slot", panelHtml(state))
    fillSlot(root, "agent-handoff-slot", handoffHtml({ title: title(), canRun: canRun(), connected }))
    for (const card of root.querySelectorAll<HTMLElement>("[data-note-card]")) {
      showRunLine(card, runLineOf(run, card.dataset.noteCard ?? "", notes))
    }
  }

  async function send(path: string, body: object = {}): Promise<RunAnswer | undefined> {
    const jobId = options.jobId()
    if (!jobId) return undefined
    const answer = (await postTo(options.api, `/api/jobs/${encodeURIComponent(jobId)}/${path}`, body)) as RunAnswer
    const { run } = answer
    if (!run?.jobId) return answer
    runs.set(run.jobId, run)
    if (run.status === "running") connectReasons.delete(run.jobId)
    options.onRun?.(run)
    return answer
  }

  /** Why notes could not be sent, when it is for want of a tool: the way to connect one then stands in the panel. */
  function missingTool(jobId: string, error: unknown): string | undefined {
    const { code = "", detail } = error as Refusal
    if (!CONNECT_CODES.includes(code)) return undefined
    const reason = { code, provider: detail?.provider, loginCommand: detail?.loginCommand }
    connectReasons.set(jobId, reason)
    decorate()
    return failureText(reason, reason.provider)
  }

  /** Answers whether an agent has the notes. */
  async function start(noteIds?: string[]): Promise<boolean> {
    const jobId = options.jobId()
    if (!jobId || !canRun()) return false
    let hasBegun = false
    try {
      const answer = await send("agent-run", noteIds?.length ? { noteIds } : {})
      hasBegun = answer !== undefined
      if (answer?.followUp) toast(t("agent.followUp"))
    } catch (error) {
      const { code = "", message } = error as Refusal
      if (COPY_CODES.includes(code)) connectReasons.set(jobId, { code, message })
      else if (!missingTool(jobId, error)) tell(error as Refusal)
    }
    decorate()
    return hasBegun
  }

  async function cancel(button: HTMLButtonElement): Promise<void> {
    button.disabled = true
    await send("agent-run/cancel").then(decorate, error => {
      button.disabled = false
      toast(error.message)
    })
  }

  async function undo(): Promise<void> {
    const answer = await send("agent-run/undo").catch(tell)
    decorate()
    if (answer) toast(t("agent.undoing"))
  }

  async function copyHandoff(): Promise<void> {
    if (canRun()) return
    const copied = copyText(t("agent.handoffPrompt", { title: title() }))
    toast(
      await copied.then(
        () => t("editor.copiedForAgent"),
        error => error.message,
      ),
    )
  }

  const actions: Record<string, (button: HTMLButtonElement) => unknown> = {
    "agent-run-start": () => start(),
    "agent-run-cancel": cancel,
    "agent-run-undo": undo,
    "agent-run-connect": () => options.connect(),
    "agent-run-copy": () => options.copy(),
    "agent-run-copy-handoff": copyHandoff,
  }
  root.addEventListener("focusin", askTool)
  // The user may come back from a sign-in.
  document.addEventListener("visibilitychange", () => {
    if (!tool) toolAskedFor = undefined
  })
  root.addEventListener("click", event => {
    const button = (event.target as Element).closest("button")
    if (!button?.dataset.zr?.startsWith("agent-run-")) return
    event.stopPropagation()
    actions[button.dataset.zr]?.(button)
  })

  return {
    decorate,
    start,
    missingTool,
    async refreshConnection(): Promise<void> {
      if (canRun() || !options.connectionStatus || connected) return
      // Without an answer the connect button stays.
      if (await options.connectionStatus().catch(() => false)) connected = true
      decorate()
    },
    update(value?: AgentRun | readonly AgentRun[] | null): void {
      for (const run of [value].flat()) if (run?.jobId) runs.set(run.jobId, run)
      decorate()
    },
    run: (jobId: string) => runs.get(jobId),
    runs: () => [...runs.values()],
  }
}

export type AgentRunPanel = ReturnType<typeof createAgentRunPanel>

function fillSlot(root: HTMLElement, name: string, html: string): void {
  const slot = root.querySelector<HTMLElement>(`[data-zr="${name}"]`)
  if (!slot || slot.dataset.html === html) return
  slot.dataset.html = html
  keepingFocus(slot, () => {
    slot.innerHTML = html
  })
  // The progress bar is new with every activity, and must not begin its way anew.
  for (const animation of slot.querySelector(".progress")?.getAnimations({ subtree: true }) ?? [])
    animation.startTime = 0
}

/** An undo shows before the notes are read again, but not on a note that has been answered since. */
function runLineOf(run: AgentRun | undefined, noteId: string, notes: readonly Note[]): string {
  const html = noteRunHtml(run, noteId)
  if (!html || run?.status !== "undone") return html
  const { undoneAt, status, handledAt = "" } = notes.find(({ id }) => id === noteId) ?? {}
  const isPutBack = undoneAt || ((status === "done" || status === "wontfix") && handledAt <= (run.updatedAt ?? ""))
  return isPutBack ? html : ""
}

/** A card outlives the inspector's renders, so the reply that a run's line has displaced must come back. */
const runLines = new WeakMap<Element, { html: string; reply: Element | null }>()

function showRunLine(card: HTMLElement, html: string): void {
  const shown = runLines.get(card)
  if ((shown?.html ?? "") === html) return
  card.querySelector('[data-zr="agent-run-note"]')?.remove()
  if (shown?.reply) card.append(shown.reply)
  const reply = html ? card.querySelector('[data-zr="note-reply"]') : null
  reply?.remove()
  card.insertAdjacentHTML("beforeend", html)
  runLines.set(card, { html, reply })
}
