// The frame: which view is shown, what the edition hides, and the interface language.
import type { BooleanCapabilityKey } from "../contracts/channel.ts"
import { editionHasEngine, speechEngineIds, speechEngines } from "../contracts/workbench/speech-engines.ts"
import { byId, onChoice } from "./common/elements.ts"
import { jsonPost } from "./common/page-api.ts"
import { tabStore, writeStored } from "./common/stored.ts"
import { toast } from "./common/toast.ts"
import { page, tell } from "./page.ts"
import * as i18n from "./text/i18n.ts"

const { t } = i18n
/**
 * The values are element ids in the page. The keys are what data-view on the navigation buttons
 * and the callers of showView use, so both sides must change together.
 */
const SECTIONS = { create: "createView", project: "projectView", library: "libraryView", assets: "assetsView" }
type ViewName = keyof typeof SECTIONS

/** Stands where the count's own element goes: no translation holds it. */
const COUNT_MARK = "\uE000"

/** Kept by the tab through the reload that a new interface language takes. */
export const REOPENS_SETTINGS = "sorvane-settings-open"

export function showView(name: ViewName): void {
  const target = byId(SECTIONS[name])
  // This is read before the loop below, which changes hidden. Showing the current view again must
  // neither scroll the page to the top nor move the focus.
  const changed = target.hidden
  for (const id of Object.values(SECTIONS)) document.getElementById(id)?.toggleAttribute("hidden", id !== target.id)
  document.querySelector("main")?.classList.toggle("library-mode", name === "library")
  document.body.classList.toggle("editor-mode", name === "project")
  // These two bring a header of their own.
  byId("pageHeader").hidden = name === "assets" || name === "project"
  for (const button of document.querySelectorAll<HTMLElement>(".nav-item[data-view]")) {
    // toggle returns whether the class is now set, so the class and aria-current cannot disagree.
    const isShown = button.classList.toggle("active", button.dataset.view === name)
    button.ariaCurrent = isShown ? "page" : null
  }
  tell("view")
  if (changed) window.scrollTo(0, 0)
  // The focus moves without scrolling, or it could undo the jump to the top made just before.
  if (changed && name === "project") byId("statusBox").focus({ preventScroll: true })
}

export function showInAddress(id: string): void {
  // Replacing the entry instead of adding one keeps the Back button from stepping through every
  // work that was opened.
  history.replaceState(null, "", `/?job=${encodeURIComponent(id)}`)
}

/**
 * Only an explicit false forbids. Until the page state has arrived, or when it does not name the
 * capability, the answer is yes.
 */
export const channelAllows = (capability: BooleanCapabilityKey) => page.state?.capabilities?.[capability] !== false

export function translatePage(): void {
  // A query on the document does not look inside templates, so the content of each is translated
  // as a root of its own. Copies made from it later are then already in the right language.
  const templates = [...document.querySelectorAll("template")].map(({ content }) => content)
  for (const root of [document, ...templates]) {
    i18n.applyTranslations(root)
    translateCountSentences(root)
  }
}

export function applyChannelVisibility(): void {
  if (!page.state?.capabilities) return
  const { capabilities, channelUiRules = [] } = page.state
  // The edition is set before the page is translated again, as the texts are to be looked up under
  // the new one. If it is already current, the whole pass is skipped.
  if (capabilities.helpEdition && capabilities.helpEdition !== i18n.currentEdition()) {
    i18n.setChannelEdition(capabilities.helpEdition)
    translatePage()
  }
  for (const { capability, selector, closest } of channelUiRules) {
    // Being forbidden is not enough to hide something: the presentation must also say "hide" for
    // that capability. Elements are only hidden here, never shown again.
    if (capabilities[capability] !== false || capabilities.presentation?.[capability] !== "hide") continue
    for (const found of document.querySelectorAll<HTMLElement>(selector)) {
      // The surrounding block is hidden only for an element that carries data-setting and has such
      // an ancestor; in any other case the element itself is hidden.
      const block = closest && found.hasAttribute("data-setting") ? found.closest<HTMLElement>(closest) : null
      ;(block ?? found).hidden = true
    }
  }
  if (channelAllows("pdfImport")) return
  for (const picker of document.querySelectorAll<HTMLInputElement>('input[type="file"][accept*=".pdf"]')) {
    picker.accept = ".docx,.md,.txt,.html,.htm"
  }
}

/**
 * A known engine id decides first, and the capability id is tried only without one. An error that
 * leads to no engine gives true, since nothing about the edition then speaks against it.
 */
export function canOpenErrorCapabilities(error?: { engine?: unknown; capabilityId?: unknown } | null): boolean {
  const named = speechEngineIds.find(id => id === error?.engine)
  const engine = named ?? speechEngineIds.find(id => speechEngines[id].capabilityId === error?.capabilityId)
  return !engine || editionHasEngine(engine, channelAllows)
}

export function setupUiLanguage(): void {
  const select = byId<HTMLSelectElement>("uiLanguage")
  const options = [{ code: "system", name: t("common.followSystem") }, ...i18n.localeOptions()]
  select.replaceChildren(...options.map(({ code, name }) => new Option(name, code)))
  select.value = i18n.storedUiLanguage()
  // The select shows the stored choice, which may be "system", while this line names the language
  // that is really in use.
  byId("settingsLanguage").textContent = options.find(({ code }) => code === i18n.currentLocale())?.name ?? ""
  onChoice(select, async () => {
    if (select.value === i18n.storedUiLanguage()) return
    select.disabled = true
    try {
      await jsonPost("/api/settings", { uiLanguage: select.value })
      // The note is written only after the server has accepted the language, and before
      // setUiLanguage, because the reload would otherwise lose the fact that the dialog was open.
      writeStored(REOPENS_SETTINGS, select.closest("dialog")?.open === true, tabStore())
      i18n.setUiLanguage(select.value)
    } catch (error) {
      // After a failure the select goes back to the stored language, so it does not show a choice
      // that was not kept.
      select.value = i18n.storedUiLanguage()
      toast(t("app.uiLanguageSaveFailed", { error: (error as Error).message }))
    } finally {
      select.disabled = false
    }
  })
}

export function translateCountSentences(root: ParentNode = document): void {
  for (const sentence of root.querySelectorAll<HTMLElement>("[data-i18n-count]")) {
    const counter = sentence.querySelector("[data-library-count]")
    if (!counter) continue
    // The counter must hold plain digits: "12" gives 12, but a grouped "1,234" would become NaN.
    // The number picks the wording, and the mark keeps the place free.
    const params = { count: Number(counter.textContent), countText: COUNT_MARK }
    const [before, after = ""] = t(sentence.getAttribute("data-i18n-count")!, params).split(COUNT_MARK)
    // If the text is the mark followed by " works", the split gives an empty part and " works",
    // with the counter set between them. The same element goes back in, so the next translation
    // finds it again.
    sentence.replaceChildren(before, counter, after)
  }
}
