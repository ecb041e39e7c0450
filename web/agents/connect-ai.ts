// The account picker: connects an agent tool as the account that writes storyboards. The tool keeps its own
// credentials; the page sees only its redacted output and its sign-in link.
import { t } from "../text/i18n.ts"
import { copyText, openNodeDownload } from "./agent-setup.ts"
import { type ConnectReport, readyProviders, statusOf, withProviders } from "./connect/accounts.ts"
import { connectAiFetch, readConnectReport, send, type Transport } from "./connect/connect-transport.ts"
import { createFlows } from "./connect/picker-flows.ts"
import type { PickerState } from "./connect/picker-state.ts"
import { createPickerView, providerAt } from "./connect/picker-view.ts"

export {
  accountForProvider,
  aiAccounts,
  allowedWays,
  type ConnectReport,
  connectionState,
  providerList,
  providerName,
  readyProviders,
} from "./connect/accounts.ts"
export { connectAiFetch, readConnectReport }

interface PickerOptions {
  apiFetch?: Transport
  report?: ConnectReport | null
  loadReport?(): Promise<ConnectReport>
  capabilities?: ConnectReport["capabilities"]
  selected?: string
  context?: string
  /** Saves an explicit choice; a failure undoes it. */
  onSelect?(provider: string, report: ConnectReport): unknown
  onChange?(change: { selected: string; report?: ConnectReport; busy: boolean }): unknown
  onOtherWay?(mode: string): unknown
}
export type AccountPicker = ReturnType<typeof mountConnectAi>

/**
 * Gives each mounted picker its own group name: ai-account-1, then ai-account-2.
 */
let mounted = 0

/**
 * The flows and the functions here change one shared state object and then call render, which
 * draws it and reports it to onChange. After dispose nothing more is drawn, though a request
 * already under way may still settle.
 */
export function mountConnectAi(root: HTMLElement, options: PickerOptions = {}) {
  const { apiFetch: transport = connectAiFetch, loadReport = readConnectReport, context = "settings" } = options
  const state: PickerState = {
    group: `ai-account-${++mounted}`,
    inSettings: context === "settings",
    selected: "",
    browsers: [],
    isChoosing: false,
  }
  const listening = new AbortController()
  const isDisposed = () => listening.signal.aborted
  const isUsable = (provider = "") => readyProviders(state.report).includes(provider)
  const { draw, showOutput } = createPickerView(root, state)
  const flows = createFlows({ transport, state, isDisposed, render, showOutput, refresh, refreshAnew })
  let reading: Promise<ConnectReport | undefined> | undefined

  function render(): void {
    if (isDisposed()) return
    draw()
    const { selected, report, activity, isChoosing } = state
    options.onChange?.({ selected, report, busy: Boolean(activity) || isChoosing })
  }

  // Keeps a selection that is still usable. Otherwise it preselects without saving: with
  // options.selected "claude-cli" signed out and Codex ready, it takes "codex-cli"; with none
  // ready it takes "". The picker's own capabilities override those of the report, and must be
  // merged before isUsable reads them.
  function take(report: ConnectReport): void {
    state.report = { ...report, capabilities: { ...report.capabilities, ...options.capabilities } }
    if (isUsable(state.selected)) return
    const preferred = options.selected || report.settings?.llm?.provider
    state.selected = (isUsable(preferred) ? preferred : readyProviders(state.report)[0]) ?? ""
  }

  // The choice shows before it is saved. A failed save leaves no selection, not the previous one,
  // and is thrown on so that the caller can show it.
  async function choose(provider: string): Promise<void> {
    if (!state.report || !isUsable(provider)) return
    Object.assign(state, { isChoosing: true, selected: provider, failure: undefined })
    render()
    try {
      await options.onSelect?.(provider, state.report)
    } catch (error) {
      state.selected = ""
      throw error
    } finally {
      state.isChoosing = false
      render()
    }
  }

  // Callers share the read in flight, so a caller that joins one gets its scope, whatever
  // providersOnly it passes itself.
  function refresh({ providersOnly = false } = {}): Promise<ConnectReport | undefined> {
    if (isDisposed()) return Promise.resolve(state.report)
    reading ??= read(providersOnly).finally(() => {
      reading = undefined
    })
    return reading
  }

  // The first wait lets a read that may be stale finish; the second starts a new one, or joins one
  // begun since, which is new enough as well.
  async function refreshAnew(): Promise<void> {
    await reading
    await refresh()
  }

  async function read(providersOnly: boolean): Promise<ConnectReport | undefined> {
    let isRead = false
    try {
      // While a sign-in runs, the poll asks only for the tools and puts them into the report held
      // so far. Without a sign-in or a held report the whole report is loaded.
      const held = providersOnly && state.activity?.kind === "login" && state.report
      take(held ? withProviders(held, await readProviders()) : await loadReport())
      // Tells a failed read from a failed step after it: only the first is marked unread, and the
      // next good read clears it.
      isRead = true
      if (state.failure?.unread) state.failure = undefined
      if (!isDisposed()) await confirmLogin()
    } catch {
      state.failure = { message: t("first-run.connectionError"), unread: !isRead }
    }
    render()
    return state.report
  }

  async function readProviders() {
    const { providers } = await (await send(transport, "/api/llm/providers")).json()
    if (!Array.isArray(providers)) throw new Error(t("first-run.connectionError"))
    return providers
  }

  async function confirmLogin(): Promise<void> {
    const { activity } = state
    if (activity?.kind !== "login" || activity.confirmed) return
    const { provider } = activity
    const tool = statusOf(state.report, provider)
    // Gemini never says that it is signed in, and its sign-in never ends by itself.
    const isGeminiDone = provider === "gemini-cli" && tool?.installed && tool.available && tool.loggedIn === null
    if (!isGeminiDone && !isUsable(provider)) return
    // Set before the wait below, so that a later report does not confirm the same sign-in twice.
    activity.confirmed = true
    if (isGeminiDone) await flows.type({ action: "finish" }).catch(() => {})
    // The user may have cancelled and begun another flow during the wait, and that one must go on.
    // Stopping comes before choosing, so that login finds its activity gone and shows no failure.
    if (state.activity === activity) flows.stop()
    await choose(provider)
  }

  // Keyed by the data-action of the clicked control. Each result goes back to onClick, which waits
  // for it and shows its failure.
  const actions: Record<string, (provider: string, control: HTMLElement) => unknown> = {
    choose,
    login: flows.login,
    install: flows.install,
    "ask-install": askInstall,
    keep: () => askInstall(undefined),
    cancel() {
      flows.stop()
      render()
      return refresh()
    },
    // The keys are sent as a terminal would send them: a carriage return for Enter, and escape
    // sequences for the arrows.
    enter: () => flows.type({ text: "\r" }),
    up: () => flows.type({ text: "\u001b[A" }),
    down: () => flows.type({ text: "\u001b[B" }),
    "open-browser": () => send(transport, "/api/llm/login/open", { browser: state.browser, url: state.activity?.link }),
    "open-node": () => openNodeDownload().catch(() => Promise.reject(new Error(t("first-run.openNodeFailed")))),
    "copy-link": () => copyText(state.activity?.link ?? ""),
    async "copy-command"(_, button) {
      const code = button.previousElementSibling as HTMLElement
      await copyText(code.textContent ?? "")
      code.ariaLabel = t("first-run.connectCopied")
    },
  }

  function askInstall(provider: string | undefined): void {
    state.confirming = provider
    render()
  }

  // A click, not a change: the account that is only preselected can be chosen too.
  async function onClick({ target }: Event): Promise<void> {
    const control = (target as Element).closest<HTMLElement>("[data-action]")
    if (!control) return
    const { action = "", otherWay } = control.dataset
    try {
      await (otherWay ? options.onOtherWay?.(otherWay) : actions[action]?.(providerAt(control), control))
    } catch (error) {
      if ((error as Error).name === "AbortError") return
      state.failure = { message: (error as Error).message }
      render()
    }
  }

  function onChange({ target }: Event): void {
    if (target instanceof HTMLSelectElement) state.browser = target.value
  }

  const { signal } = listening
  root.classList.add("connect-ai", "stack")
  root.addEventListener("click", onClick, { signal })
  root.addEventListener("change", onChange, { signal })
  window.addEventListener("focus", () => refresh(), { signal })
  document.addEventListener("visibilitychange", () => document.hidden || refresh(), { signal })
  // A report that is passed in spares the first read; without one the picker is drawn before it
  // knows any tool, and again after the read.
  if (options.report) take(options.report)
  render()
  if (!options.report) void refresh()

  return {
    refresh,
    getSelection: () => state.selected,
    setSelection(provider: string | undefined): void {
      if (provider && isUsable(provider)) state.selected = provider
      render()
    },
    setReport(report: ConnectReport): void {
      take(report)
      render()
    },
    dispose(): void {
      // Aborting first removes the listeners and turns render into a no-op, so stopping the flow
      // afterwards draws nothing.
      listening.abort()
      flows.stop()
    },
  }
}
