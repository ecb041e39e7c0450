// The first run's markup, and what it says for a chosen way of writing.
import { accountForProvider } from "../../agents/connect-ai.ts"
import { element, onChoice, showText } from "../../common/elements.ts"
import { applyTranslations, currentLocale, localeOptions, setUiLanguage, storedUiLanguage, t } from "../../text/i18n.ts"

/**
 * Text marked data-i18n is filled in once, by applyTranslations. The consent, its details, the
 * next button's label and its reason have no such mark, since show writes them again for the
 * current mode.
 */
const MARKUP = `
  <header class="row">
    <b class="setup-brand" data-i18n="first-run.brand"></b>
    <label class="choice push"><span class="hint" data-i18n="first-run.languageLabel"></span>
      <select class="quiet" id="language"></select></label>
  </header>
  <div id="content" aria-busy="true"></div>
  <section class="stack" id="advanced" hidden></section>
  <div class="notice" id="boundary" hidden><i class="icon i-shield-check"></i><div class="stack">
    <p id="consent"></p>
    <details class="disclosure"><summary data-i18n="first-run.connectDetails"></summary>
      <div class="stack hint" id="boundaryDetails"></div></details>
  </div></div>
  <p class="notice" id="error" data-state="failed" role="alert" hidden></p>
  <footer class="row">
    <button type="button" class="primary large" id="next" aria-describedby="nextReason"></button>
    <button type="button" class="text-button large" id="defer" data-i18n="first-run.connectSamples"></button>
    <span class="hint" id="later" data-i18n="first-run.connectLater"></span>
  </footer>
  <p class="hint" id="nextReason" role="status"></p>`

/**
 * An empty mode means that no way of writing is chosen yet. hasReport and isLocked decide which
 * buttons can be pressed.
 */
interface ScreenState {
  mode: string
  hasReport: boolean
  isLocked: boolean
  /** A key, or nothing. */
  reason: string | false
}

/**
 * Replaces whatever root held. The returned part lets the caller reach the blocks that show
 * doesn't fill, such as advanced and the inside of content.
 */
export function createSetupScreen(root: HTMLElement) {
  const part = <Found extends HTMLElement = HTMLButtonElement>(id: string) => root.querySelector(`#${id}`) as Found
  root.classList.add("first-run", "stack")
  root.lang = currentLocale()
  // The markup has to stand before the next lines run: both the translation and part look for
  // elements inside root.
  root.innerHTML = MARKUP
  applyTranslations(root)
  const language = part<HTMLSelectElement>("language")
  const languages = [{ code: "system", name: t("first-run.followSystem") }, ...localeOptions()]
  language.append(...languages.map(({ code, name }) => new Option(name, code, false, code === storedUiLanguage())))
  // Choosing the language that is already stored does nothing.
  onChoice(language, () => language.value !== storedUiLanguage() && setUiLanguage(language.value))

  function show({ mode, hasReport, isLocked, reason }: ScreenState): void {
    // A mode without an account still gets a vendor text and the general consent, so account may
    // be missing in the lines below.
    const account = accountForProvider(mode)
    const vendor = account?.vendor ?? t(mode === "mcp" ? "first-run.connectMcpVendor" : "first-run.connectApiVendor")
    part("content").ariaBusy = String(!hasReport)
    // Without a mode the next button itself offers the samples (see startKey), so the second
    // button with the same label is hidden and the hint in later takes its place.
    part("boundary").hidden = part("defer").hidden = !mode
    part("later").hidden = Boolean(mode)
    part("consent").textContent = t(account ? "first-run.connectConsent" : "first-run.connectOtherConsent", { vendor })
    const details = ["extraction", account ? "agentBoundary" : "apiBoundary", "subtitlesBoundary", "telemetry"]
    part("boundaryDetails").replaceChildren(...details.map(key => element("p", "", t(`first-run.${key}`))))
    part("next").textContent = t(startKey(mode), { account: account?.name })
    // Starting needs the report as well as an unlocked screen. The defer button below heeds the
    // lock alone, so it can be used while the report is still awaited.
    part("next").disabled = isLocked || !hasReport
    part("defer").disabled = isLocked
    showText(part("nextReason"), reason ? t(reason) : "")
  }

  return { part, show, showError: (message: string) => showText(part("error"), message) }
}

/**
 * The empty mode is tested first, as it would otherwise fall through to connectStart, whose text
 * is given an account name that doesn't exist then.
 */
function startKey(mode: string): string {
  if (!mode) return "first-run.connectSamples"
  if (mode === "mcp") return "first-run.connectAgentStart"
  return mode === "openai-compatible" ? "first-run.connectApiStart" : "first-run.connectStart"
}
