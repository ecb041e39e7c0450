// Makes sure that a new video has an account that writes it.
import { isDraftingProvider } from "../agents/connect/accounts.ts"
import {
  type AccountPicker,
  type ConnectReport,
  mountConnectAi,
  providerList,
  providerName,
} from "../agents/connect-ai.ts"
import { byId } from "../common/elements.ts"
import { api, apiFetch, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page, tell } from "../page.ts"
import { applyDesktopSetupDefaults, completeDesktopSetup } from "./desktop-setup.ts"
import { offers } from "./offers.ts"
import { openAdvancedPanel } from "./settings-dialog.ts"

/**
 * Settles which account drafts a new video and saves that choice as the llm provider.
 * connectForNewVideo passes the first-run gate, reads a fresh report and answers a ready provider,
 * or opens the account dialog when none is ready or the caller forces it. Inside the dialog the
 * picker saves through saveDraftProvider, and the dialog finishes once the chosen provider is
 * ready. The newest report is kept in `offers` and the settings in `page.state`.
 */
const savedProvider = () => page.state?.settings?.llm?.provider

const availableProviders = (report?: ConnectReport) =>
  providerList(report)
    .filter(tool => isDraftingProvider(providerName(tool)) && tool.available === true)
    .map(providerName)

/** Until the user has chosen one, an account that is ready is the better guess. */
export const likelyProvider = () => savedProvider() ?? availableProviders(offers.llmProviderReport ?? undefined)[0]

export async function readProviders(): Promise<ConnectReport> {
  // The page's capabilities are laid over the answer, so they replace any that the answer carries.
  return { ...(await api("/api/llm/providers")), capabilities: page.state?.capabilities }
}

export const openOtherWay = (mode: string) =>
  openAdvancedPanel(mode === "api" || mode === "openai-compatible" ? "llmSettingsPanel" : "mcpHelpPanel")

export async function saveDraftProvider(provider: string): Promise<string> {
  // Choosing the provider that is already saved sends no request, so calling this twice for one
  // choice is harmless.
  if (savedProvider() !== provider) {
    // A service keeps its address and model; a tool brings its own.
    const llm = { ...(provider === "openai-compatible" && page.state?.settings?.llm), provider }
    const settings = await jsonPost("/api/settings", { llm })
    // Stored before the defaults are applied, since those copy llm from page.state.settings.
    if (page.state) page.state.settings = settings
    applyDesktopSetupDefaults()
  }
  const saved = savedProvider() ?? provider
  offers.accountPicker?.setSelection(saved)
  return saved
}

/** Nothing when the user has closed the dialog, taken another way, or left the first run unfinished. */
export async function connectForNewVideo({ force = false } = {}): Promise<string | undefined> {
  if (!(await completeDesktopSetup())) return undefined
  const report = await readProviders()
  offers.llmProviderReport = report
  const ready = availableProviders(report)
  // The saved provider wins if it is ready, otherwise the first ready one. With a and b ready, a
  // saved b gives b and a saved c gives a. The fallback is answered without being saved here.
  if (!force && ready.length) return ready.find(name => name === savedProvider()) ?? ready[0]
  return askForAccount(report)
}

function askForAccount(report: ConnectReport): Promise<string | undefined> {
  const dialog = byId<HTMLDialogElement>("connectAiDialog")
  // A second request while the dialog is open gets undefined at once; the first keeps the dialog
  // and its promise.
  if (dialog.open) return Promise.resolve(undefined)
  return new Promise(resolve => {
    const open = new AbortController()
    let picker: AccountPicker | undefined
    let hasChosen = false

    function finish(provider?: string): void {
      if (open.signal.aborted) return
      // Aborting first marks the dialog as finished and removes the close listener, so
      // dialog.close() below cannot lead back into finish.
      open.abort()
      picker?.dispose()
      dialog.close()
      byId("connectAiBody").replaceChildren()
      tell("accounts")
      resolve(provider)
    }

    // The event comes late. If the dialog has been opened again by then, `dialog.open` is true and
    // the old event must not end the new request.
    dialog.addEventListener("close", () => dialog.open || finish(), { signal: open.signal })
    dialog.showModal()
    picker = mountConnectAi(byId("connectAiBody"), {
      apiFetch,
      selected: savedProvider(),
      report,
      context: "settings",
      capabilities: page.state?.capabilities,
      loadReport: readProviders,
      async onSelect(provider) {
        await saveDraftProvider(provider)
        // Set after the save has succeeded. Until then a preselected account that is reported as
        // ready does not close the dialog.
        hasChosen = true
      },
      onChange({ selected, report: newest, busy }) {
        if (newest) offers.llmProviderReport = newest
        // A chosen account may still need to sign in, so the dialog stays until the picker is idle
        // and the report lists that account as ready.
        if (!hasChosen || busy || !availableProviders(newest).includes(selected)) return
        saveDraftProvider(selected).then(finish, error => toast(error.message))
      },
      onOtherWay(mode) {
        // Closes the modal dialog and resolves with undefined before the other panel is opened.
        finish()
        openOtherWay(mode)
      },
    })
  })
}
