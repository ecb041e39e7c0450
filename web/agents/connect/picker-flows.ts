// Installing a tool and signing in to it: one of the two at a time.
import { t } from "../../text/i18n.ts"
import { type FlowKind, statusOf } from "./accounts.ts"
import { readLines, send, type Transport } from "./connect-transport.ts"
import type { Activity, PickerState } from "./picker-state.ts"

const POLL_MS = 2000
const OUTPUT_LIMIT = 16_000

interface FlowHost {
  transport: Transport
  state: PickerState
  isDisposed(): boolean
  render(): void
  showOutput(): void
  refresh(options?: { providersOnly?: boolean }): Promise<unknown>
  /** A read that begins after this call: one in flight may have asked the tool too early. */
  refreshAnew(): Promise<unknown>
}

/**
 * state.activity is the lock for both kinds of flow: begin sets it, and stop or the end of a flow
 * clears it. After waiting, a flow compares it with its own activity, since it may have been
 * cancelled or replaced meanwhile.
 */
export function createFlows({ transport, state, isDisposed, render, showOutput, refresh, refreshAnew }: FlowHost) {
  const isCurrent = (activity: Activity) => state.activity === activity && !isDisposed()

  function begin(kind: FlowKind, provider: string): Activity | undefined {
    if (state.activity || isDisposed()) return
    state.failure = state.confirming = undefined
    state.activity = { kind, provider, requestId: crypto.randomUUID(), controller: new AbortController(), output: "" }
    render()
    return state.activity
  }

  function fail({ kind, provider, controller }: Activity): void {
    // A cancelled flow leaves no failure behind.
    if (controller.signal.aborted) return
    const install = kind === "install"
    const message = t(install ? "first-run.connectInstallFailed" : "first-run.connectLoginFailed")
    state.failure = { provider, install, message }
  }

  /** Whether the flow ended well. However it fails, the tile says the same. */
  async function follow(activity: Activity, body: object): Promise<boolean> {
    const { kind, requestId, controller } = activity
    // Only a "done" line with ok true counts as success; a stream that just stops leaves this
    // false.
    let ok = false
    try {
      const response = await send(transport, `/api/llm/${kind}`, body, { signal: controller.signal, requestId })
      if (!response.body) return false
      await readLines(response.body, ({ type, text = "", url = "", ...line }) => {
        if (!isCurrent(activity)) return
        if (type === "done") ok = line.ok === true
        if (type === "output") {
          // Keeps the newest characters: 15,990 held and 30 more make 16,020, and the first 20
          // drop out.
          activity.output = (activity.output + text).slice(-OUTPUT_LIMIT)
          showOutput()
        }
        // Relative, malformed and non-https links are skipped without ending the stream.
        if (type === "auth-link" && URL.canParse(url) && new URL(url).protocol === "https:") {
          activity.link = url
          render()
        }
      })
    } catch {
      return false
    }
    return ok
  }

  async function readBrowsers(activity: Activity): Promise<void> {
    state.browsers = (await (await send(transport, "/api/llm/browsers")).json()).browsers ?? []
    // Keeps the user's browser while it is still listed, otherwise takes the first; an empty list
    // leaves none.
    if (!state.browsers.some(({ id }) => id === state.browser)) state.browser = state.browsers[0]?.id
    if (isCurrent(activity)) render()
  }

  async function login(provider: string): Promise<void> {
    const activity = begin("login", provider)
    if (!activity) return
    // A report can show the sign-in before the stream ends, so the tools are asked every two
    // seconds meanwhile.
    const poll = setInterval(() => refresh({ providersOnly: true }), POLL_MS)
    // Cancelling stops the poll at once, without waiting for the stream to end.
    activity.controller.signal.addEventListener("abort", () => clearInterval(poll))
    // Without the list, the link can still be copied.
    readBrowsers(activity).catch(() => {})
    await follow(activity, { provider })
    clearInterval(poll)
    // The activity is kept through this read, because confirmLogin needs it to accept the sign-in.
    await refreshAnew()
    // A report that shows the tool signed in has ended the activity, whatever the stream said.
    if (!isCurrent(activity)) return
    fail(activity)
    state.activity = undefined
    render()
  }

  async function install(provider: string): Promise<void> {
    const activity = begin("install", provider)
    if (!activity) return
    const ok = await follow(activity, { provider, confirmed: true })
    if (!ok) fail(activity)
    // Freed before the sign-in that follows, which begin would otherwise refuse.
    if (isCurrent(activity)) state.activity = undefined
    await refreshAnew()
    // The stream's word is not enough: the new report must show the tool installed too.
    if (ok && !activity.controller.signal.aborted && statusOf(state.report, provider)?.installed) await login(provider)
  }

  function stop(): void {
    const { activity } = state
    // Cleared before the abort, so that whatever the abort sets off finds the flow no longer
    // current.
    state.activity = undefined
    activity?.controller.abort()
  }

  async function type(input: { text: string } | { action: "finish" }): Promise<void> {
    if (!state.activity) return
    const { provider, requestId } = state.activity
    await send(transport, "/api/llm/login/input", { provider, ...input }, { requestId })
  }

  return { login, install, stop, type }
}
