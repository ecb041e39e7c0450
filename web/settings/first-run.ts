// The desktop application's first screen: who writes the videos, and the one consent to sending text there.
import { connectAiFetch, mountConnectAi, readyProviders } from "../agents/connect-ai.ts"
import { desktopBridge } from "../common/desktop-bridge.ts"
import { localizedError } from "../text/error-text.ts"
import { storedUiLanguage, t } from "../text/i18n.ts"
import { agentSetupPanel, presetChoice, presetPanel, type SetupReport } from "./first-run/other-ways.ts"
import { createSetupState, setupChoices } from "./first-run/setup-choices.ts"
import { createSetupScreen } from "./first-run/setup-screen.ts"
import type { LlmPreset } from "./llm-preset.ts"

export { createSetupState, setupChoices, transition, voiceOptions, voiceTiers } from "./first-run/setup-choices.ts"

/**
 * Mounts the first-run screen and carries the user's choice over the bridge to the desktop shell.
 * The account picker, the advanced panel and the two buttons change a few variables inside
 * mountFirstRun; update derives the mode from them and redraws, and finish sends either "complete"
 * or "defer". Errors from the button actions end in the screen's error line. A page with an
 * element of id "setup" gets the screen as soon as the module loads, while an embedding page calls
 * mountFirstRun with `inline` and `onExit` and disposes it afterwards.
 */
interface FirstRunOptions {
  onExit?(status: "completed" | "deferred", open: string): void
  /** Inside the workbench page, which the shell must then not load again. */
  inline?: boolean
}

/** Answers the function that disposes it. */
export function mountFirstRun(root: HTMLElement, { onExit, inline = false }: FirstRunOptions = {}): () => void {
  const state = createSetupState()
  const { part, show, showError } = createSetupScreen(root)
  // Undefined until the picker delivers its first report. Until then finish does nothing and the
  // advanced panel stays hidden.
  let report: SetupReport | undefined
  let account = ""
  // Empty while an account is the choice, otherwise the mode of the other way: "mcp" for the
  // user's own agent, or a chat service.
  let advanced = ""
  let presets: LlmPreset[] = []
  let isBusy = false
  let isSaving = false
  let isDisposed = false

  async function attempt(action: () => unknown): Promise<void> {
    try {
      await action()
    } catch (error) {
      showError((error as Error)?.message || t("first-run.SETUP_FAILED"))
    }
  }

  async function ask(request: object) {
    // The `inline` key is sent when it is true and left out otherwise.
    const answer = await desktopBridge()?.settings({ body: { firstRun: { ...request, ...(inline && { inline }) } } })
    if (!answer) throw new Error(t("first-run.SETUP_FAILED"))
    // In the error below, a `code` in the body replaces the one taken from `error`, because the
    // body is spread later; the status of the answer is set last.
    const { status, body } = answer
    // The shell names its reason in `error`.
    if (status >= 400) throw new Error(localizedError({ code: body?.error, ...body, status }))
    return body
  }

  // Answers "" when the current choice cannot be used. An advanced way goes before the account:
  // with "mcp" chosen and no usable host the result is "", even if an account is ready.
  function selectedMode(): string {
    const { mcp, api } = setupChoices(report?.capabilities)
    // An endpoint is needed just for the local bridge; other kinds of mcp pass without one.
    const hasHost = report?.capabilities?.mcp !== "local-bridge" || report.mcpHost
    if (advanced === "mcp") return mcp && hasHost ? advanced : ""
    if (advanced) return api && presets.length ? advanced : ""
    return readyProviders(report).includes(account) ? account : ""
  }

  function update(): void {
    if (isDisposed) return
    // Derived anew on each update, so an account that stops being ready also stops being the mode.
    state.mode = selectedMode()
    const waiting = (isSaving && "first-run.savingReason") || (isBusy && "first-run.busyReason")
    const reason = waiting || (advanced !== "" && !state.mode && "first-run.AGENT_UNAVAILABLE")
    show({ mode: state.mode, hasReport: Boolean(report), isLocked: isSaving || isBusy, reason })
    // While a choice is being sent it cannot be changed. A busy picker alone leaves both parts
    // usable.
    part("content").inert = part("advanced").inert = isSaving
  }

  // Builds the panel anew each time. Typed preset values survive this because they live in
  // state.fields and not in the inputs.
  function renderAdvanced(): void {
    const panel = part("advanced")
    panel.hidden = !advanced || !report
    if (!advanced || !report) panel.replaceChildren()
    else if (advanced === "mcp") panel.replaceChildren(...agentSetupPanel(report, { attempt, showError, resetToken }))
    else panel.replaceChildren(...presetPanel(presets, state.fields, report))
  }

  async function resetToken(): Promise<void> {
    const answer = await desktopBridge()?.settings({ body: { mcpHost: { action: "reset-token" } } })
    if (!answer || answer.status >= 400) throw new Error(t("first-run.SETUP_FAILED"))
    // A read in flight may still bring the old token.
    await picker.refresh()
    // The refresh may have replaced `report`, so the answer is merged into the one held now, its
    // fields last.
    if (report && answer.body?.token) report.mcpHost = { ...report.mcpHost, ...answer.body }
    renderAdvanced()
  }

  async function otherWay(mode: string): Promise<void> {
    advanced = mode
    // The panel is drawn even when loading fails, and presetPanel then shows the connection error
    // for the empty list. A list with entries is kept; an empty one is asked for again next time.
    try {
      if (mode === "openai-compatible" && !presets.length) presets = await readPresets()
    } finally {
      renderAdvanced()
      update()
      part("advanced").scrollIntoView({ block: "nearest" })
    }
  }

  async function finish(samples: boolean): Promise<void> {
    if (isSaving || isBusy || !report) return
    // The mode is copied now because update derives state.mode again while the request runs.
    const { mode, language, fields } = state
    const languages = { language, uiLanguage: storedUiLanguage() }
    // Pressing next without a usable mode defers the setup, just as the defer button does.
    const defers = samples || !mode
    showError("")
    isSaving = true
    update()
    try {
      if (defers) await ask({ action: "defer", open: "library", ...languages })
      else {
        if (mode.endsWith("-cli") && !readyProviders(report).includes(mode)) {
          throw new Error(t("first-run.AGENT_UNAVAILABLE"))
        }
        // False for other modes, and spreading false adds nothing to the request.
        const service = mode === "openai-compatible" && presetChoice(fields, report)
        // The press on the button is the consent.
        await ask({ action: "complete", mode, engine: "subtitles", boundaryAccepted: true, ...languages, ...service })
      }
      // A request that ends after disposal no longer reaches the caller.
      if (!isDisposed) onExit?.(defers ? "deferred" : "completed", defers ? "library" : "")
    } finally {
      // Runs after a failure too, so the screen unlocks and the user can try again.
      isSaving = false
      update()
    }
  }

  const picker = mountConnectAi(part("content"), {
    context: "first-run",
    loadReport: () => ask({ action: "status" }),
    onOtherWay: otherWay,
    // Picking an account leaves the other way; selectedMode looks at `account` only when
    // `advanced` is empty.
    onSelect() {
      advanced = ""
      renderAdvanced()
    },
    onChange(change) {
      // The saved content language is taken from the first report alone, so later ones do not
      // reset it. This has to be read before `report` is assigned below.
      const language = !report && (change.report as SetupReport | undefined)?.preferences?.language
      if (language === "zh" || language === "en") state.language = language
      report = change.report
      account = change.selected
      isBusy = change.busy
      update()
    },
  })

  // Does not cancel requests under way. The flag makes their later update and exit calls do
  // nothing.
  function dispose(): void {
    isDisposed = true
    picker.dispose()
    window.removeEventListener("pagehide", dispose)
  }

  part("next").addEventListener("click", () => attempt(() => finish(false)))
  part("defer").addEventListener("click", () => attempt(() => finish(true)))
  window.addEventListener("pagehide", dispose)
  return dispose
}

async function readPresets(): Promise<LlmPreset[]> {
  // A network failure becomes undefined, so that it and a bad status end in the same message.
  const response = await connectAiFetch("/api/llm-presets").catch(() => undefined)
  if (!response?.ok) throw new Error(t("first-run.connectionError"))
  const presets = await response.json()
  return Array.isArray(presets) ? presets : []
}

/**
 * The optional access lets the module be imported where there is no document, for instance for its
 * re-exported helpers.
 */
const standalone = globalThis.document?.getElementById("setup")
if (standalone) {
  document.title = t("first-run.welcomeTitle")
  mountFirstRun(standalone)
}
