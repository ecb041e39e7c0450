// Who writes the new video: a connected account, one that is still to be connected, or the user's own agent.
import { isDraftingProvider } from "../../agents/connect/accounts.ts"
import { writeText } from "../../common/elements.ts"
import { joinSentences, t } from "../../text/i18n.ts"
import { type BriefState, controlsOf, type NewVideoConfig, type ProviderReport } from "./brief-config.ts"

/**
 * These two values share the select with the account ids, but they name a step to take and are
 * never saved as a provider.
 */
const CONNECT = "__connect"
const EXTERNAL = "__external"
const ACCOUNTS = new Map([
  ["codex-cli", { provider: "ChatGPT", vendor: "OpenAI" }],
  ["claude-cli", { provider: "Claude", vendor: "Anthropic" }],
  ["gemini-cli", { provider: "Gemini", vendor: "Google" }],
  ["openai-compatible", { provider: "API", vendor: "API" }],
])

/**
 * The two capabilities default in opposite ways: a missing agentCli counts as present, a missing
 * apiKeyLlmUi as absent. So canDraft alone is enough, while agentCli false also needs apiKeyLlmUi
 * true. Without a state the answer is false.
 */
export function draftingAllowed(state: BriefState | null | undefined): boolean {
  const { agentCli, apiKeyLlmUi } = state?.capabilities ?? {}
  return state?.canDraft === true && (agentCli !== false || apiKeyLlmUi === true)
}

/**
 * Keeps the order of the report, whose first usable account becomes the default in render. An API
 * account needs no sign-in, only to be available. A report without supportedDrafting sets no
 * limit.
 */
export function usableAccounts(report: ProviderReport | null | undefined): string[] {
  return (report?.providers ?? []).flatMap(({ id = "", name = id, available, loggedIn }) => {
    const isSignedIn = name === "openai-compatible" || loggedIn === true
    const isSupported = report?.supportedDrafting?.includes(name) ?? true
    return isDraftingProvider(name) && available === true && isSignedIn && isSupported ? [name] : []
  })
}

function privacyNote(selected: string, { review, reviewConfigured }: BriefState["settings"] = {}): string {
  const account = ACCOUNTS.get(selected)
  const note = t(account ? "app.nvReadyNote" : "app.nvDisconnectedNote", account ?? { provider: "API", vendor: "API" })
  // An "off" that nobody chose becomes the automatic review on this road.
  const isReviewed = review !== "off" || reviewConfigured !== true
  return isReviewed ? joinSentences(note, t("app.workAgentReviewPrivacy")) : note
}

/**
 * The choice lives in selected, which the handlers change and render brings back in line with the
 * reported accounts. Since render may replace it, code that has waited for a dialog must look at
 * it again.
 */
export function createAccountChoice(config: NewVideoConfig) {
  const { getState, getProviders, connectAi, saveProvider, toast, doc = document } = config
  const control = controlsOf(doc)
  const select = control<HTMLSelectElement>("newVideoAccount")
  const [handOff, primary] = [control("newVideoExternalAgent"), control("briefCreate")]
  const usable = () => usableAccounts(getProviders?.())
  let selected = ""
  let savedSelection = ""
  let isBusy = false

  function render(state = getState()): void {
    const accounts = usable()
    const current = state?.settings?.llm?.provider ?? getProviders?.()?.current ?? ""
    // A choice lasts until the saved provider changes or its account stops being usable. CONNECT
    // is never among the accounts, so it falls back to a usable one at the next render. With
    // codex-cli saved but only claude-cli usable, claude-cli is selected.
    if (current !== savedSelection || (selected !== EXTERNAL && !accounts.includes(selected))) {
      selected = accounts.includes(current) ? current : (accounts[0] ?? CONNECT)
    }
    savedSelection = current
    offer(accounts)
    select.hidden = !accounts.length
    handOff.hidden = accounts.length > 0
    // A render during a running action must not enable the controls again, so they follow isBusy
    // each time.
    select.disabled = handOff.disabled = primary.disabled = isBusy

    const isExternal = !draftingAllowed(state) || selected === EXTERNAL
    const start = selected === CONNECT ? "app.nvConnectStart" : "app.nvStartMaking"
    writeText(control("newVideoNote"), isExternal ? "" : privacyNote(selected, state?.settings))
    writeText(primary, t(isExternal ? "app.nvExternalStart" : start))
  }

  /** The same options stay: a poll would close the open list. */
  function offer(accounts: string[]): void {
    const options = [
      ...accounts.map(name => new Option(t("app.nvUseAccount", ACCOUNTS.get(name)), name)),
      new Option(t("app.nvConnectOther"), CONNECT),
      new Option(t("app.nvExternalAgent"), EXTERNAL),
    ]
    const isSame = options.length === select.length && options.every((each, at) => each.isEqualNode(select.options[at]))
    if (!isSame) select.replaceChildren(...options)
    // Replacing the options also resets what the select shows, so the value is set after them.
    if (select.value !== selected) select.value = selected
  }

  /** One change of account or one submission at a time. */
  async function exclusively(action: () => Promise<void>): Promise<void> {
    // A second call is dropped, not queued, and its caller isn't told.
    if (isBusy) return
    const focused = doc.activeElement as HTMLElement | null
    isBusy = select.disabled = handOff.disabled = primary.disabled = true
    try {
      await action()
    } finally {
      // Cleared before render, which would otherwise leave the controls disabled. This also
      // happens when the action throws; the error then goes on to the caller.
      isBusy = false
      render()
      // A disabled control has lost the keyboard, which may still lie in a dialog that has just closed.
      if (doc.activeElement?.matches("body, dialog:not([open]) *")) focused?.focus({ preventScroll: true })
    }
  }

  async function save(provider: string): Promise<void> {
    // The page may answer with another id than the one asked for, and that one is then selected.
    // Without an answer the asked one stays.
    selected = (await saveProvider?.(provider)) || provider
  }

  async function change(): Promise<void> {
    selected = select.value
    try {
      // Only a real account is saved at once. The external agent is just remembered in selected,
      // and CONNECT opens the dialog if drafting is allowed.
      if (isDraftingProvider(selected)) return await save(selected)
      if (selected !== CONNECT || !draftingAllowed(getState())) return
      const connected = (await connectAi?.({ force: true })) ?? ""
      if (isDraftingProvider(connected)) selected = connected
    } catch (error) {
      // Drops the failed choice, so that the render at the end of exclusively picks the saved
      // account or the first usable one.
      selected = ""
      toast((error as Error).message)
    }
  }

  async function connect(): Promise<string | undefined> {
    const found = await connectAi?.()
    // A found account that is already usable needs no second dialog, and neither does a page that
    // may not draft.
    if (!found || usable().includes(found) || !draftingAllowed(getState())) return found
    // The tool hasn't said whether it is signed in. The dialog shows that, and offers the sign-in.
    return connectAi?.({ force: true })
  }

  /** Where a submission goes, with its account connected and saved; nowhere when the user has backed out. */
  async function settleDestination(): Promise<"app" | "agent" | undefined> {
    // The agent needs no account, so this is asked first, and once more after connecting, since
    // the state may have changed while the dialog was open.
    if (!draftingAllowed(getState()) || selected === EXTERNAL) return "agent"
    if (!usable().includes(selected)) {
      const connected = await connect()
      if (!connected) return undefined
      selected = connected
      render()
      if (!draftingAllowed(getState())) return "agent"
      // Tests connected and not selected: render may just have put another usable account in its
      // place, and the work must not go to one the user didn't connect.
      if (!usable().includes(connected)) return undefined
    }
    // A failed save throws to the caller, so no destination is given for an account that wasn't
    // saved.
    await save(selected)
    return "app"
  }

  select.addEventListener("change", () => exclusively(change))
  render()
  return { render, exclusively, settleDestination }
}
