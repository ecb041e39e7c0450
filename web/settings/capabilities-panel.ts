// What can be added to this computer. Nothing is installed or removed without a second press.
import { foreignWords } from "../../contracts/foreign-words.ts"
import type { CapabilityEntry, InstallState, NextStep } from "../../contracts/workbench/optional-capabilities.ts"
import { byId, element } from "../common/elements.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { catalogCapabilityText, catalogProgressText, catalogStepTitle } from "../text/catalog-text.ts"
import { localizedError } from "../text/error-sentence.ts"
import { formatBytes, t } from "../text/i18n.ts"
import { channelAllows } from "../views.ts"
import { openWorkSettings, revealPanel } from "./settings-dialog.ts"
import { setTtsReadiness } from "./voice-controls.ts"

type Report = { items: CapabilityEntry[]; install?: InstallState | null }

const REFRESH_MS = 1000
/**
 * The texts are taken once, when the module loads. A status that has no entry is shown by the tile
 * as it stands.
 */
export const capabilityStatusLabels: Record<string, string> = {
  installed: t("app.workCapabilityInstalled"),
  missing: t("app.workCapabilityMissing"),
  unsupported: t("app.workCapabilityUnsupported"),
  "needs-prerequisite": t("app.workCapabilityPrerequisite"),
  "channel-unsupported": t("app.workUnavailable"),
}

let timer: number | undefined
/**
 * Numbers the loads. An answer or a failure whose number is no longer the newest is dropped, so a
 * slow read cannot overwrite a later one.
 */
let loads = 0
/** The item whose button had the keyboard. */
let focusedItem: string | undefined

const panel = () => byId<HTMLDetailsElement>("optionalCapabilitiesPanel")
const list = () => byId("optionalCapabilityList")

export function installCapabilities(): void {
  // Closing clears the waiting timer. A read still under way may draw once more, but sets no new
  // timer, since it checks that the panel is open.
  panel().addEventListener("toggle", () => (panel().open ? loadOptionalCapabilities() : clearTimeout(timer)))
  // Fires on hiding as well: the load then only clears the timer and returns, so polling rests
  // until the page is seen again.
  document.addEventListener("visibilitychange", () => panel().open && loadOptionalCapabilities())
  byId("openErrorCapabilities").addEventListener("click", openCapabilities)
  list().addEventListener("focusin", ({ target }) => {
    focusedItem = (target as Element).closest<HTMLElement>("[data-capability]")?.dataset.capability
  })
}

export function openCapabilities(): void {
  // A panel that is open already fires no toggle event, so the fresh read has to start here.
  if (panel().open) void loadOptionalCapabilities()
  openWorkSettings()
  revealPanel(panel().id)
}

export const capabilitySize = (bytes: number) => formatBytes(bytes, 2)

export async function loadOptionalCapabilities(): Promise<void> {
  // Each load ends the waiting one first, so however many callers there are, only one timer
  // remains.
  clearTimeout(timer)
  if (document.hidden) return
  const load = ++loads
  try {
    const report = await api<Report>("/api/capabilities")
    if (load !== loads) return
    renderOptionalCapabilities(report)
    setTtsReadiness(report.items)
    // The next read is set only after this answer has been drawn, so slow answers do not pile up.
    // Polling ends with the install; after a failed read it waits for the next toggle, return to
    // the page or action.
    if (report.install?.phase === "running" && panel().open) {
      timer = window.setTimeout(loadOptionalCapabilities, REFRESH_MS)
    }
  } catch (error) {
    const text = t("app.workCapabilitiesUnavailable", { error: (error as Error).message })
    if (load === loads) list().replaceChildren(element("p", "notice", text))
  }
}

export async function capabilityAction(route: string, body: object, button: HTMLButtonElement): Promise<void> {
  // Nothing enables the button again: the reload draws new ones in its place. It follows a failed
  // request too, so the list shows what the service really holds.
  button.disabled = true
  await jsonPost(route, body).catch(error => toast(error.message))
  await loadOptionalCapabilities()
}

export function renderOptionalCapabilities({ items, install }: Report): void {
  const tiles = items.map(item => tile(item, install))
  list().replaceChildren(...tiles)
  // Removing the focused button drops the focus to the body. Focus that is anywhere else belongs
  // to the user and is left there.
  if (document.activeElement !== document.body) return
  const inHand = tiles.find(({ dataset }) => dataset.capability === focusedItem)
  // Takes the first button in the same tile that can be used, which need not be the one pressed
  // before: once an install has begun, that is the cancel button.
  inHand?.querySelector<HTMLElement>("button:not([hidden], :disabled)")?.focus({ preventScroll: true })
}

function tile(item: CapabilityEntry, install: Report["install"]): HTMLElement {
  const text = (field: string) => catalogCapabilityText({ ...item }, field)
  const isInstalled = item.status === "installed"
  const status = element("span", "status", capabilityStatusLabels[item.status] ?? item.status)
  if (isInstalled) status.dataset.state = "ready"
  const steps = element("ol", "hint capability-steps")
  steps.append(...item.nextSteps.map(step => element("li", "", stepText(item.id, step))))
  const buttons = element("div", "row")
  // The buttons get the steps element itself, because asking for consent shows and hides it. An
  // item without install buttons shows its steps from the start.
  buttons.append(...buttonsOf(item, install, steps))
  const lines = [
    element("p", "soft", t("app.workCapabilityBenefit", { benefit: text("benefit") })),
    !isInstalled && element("p", "hint", t("app.workCapabilityFallback", { fallback: text("fallback") })),
    facts(item, text("license")),
    item.note && !isInstalled && element("p", "hint", text("note")),
    item.channelReason && element("p", "hint", text("channelReason")),
    install?.id === item.id && progressLine(install),
    steps.children.length && steps,
    buttons.children.length && buttons,
  ]
  const more = element("div", "tile-more stack")
  // The conditions above leave false, 0, undefined or an empty string behind, and append would
  // write these out as text.
  more.append(...lines.filter(line => !!line && typeof line === "object"))
  const section = element("section", "tile")
  section.dataset.capability = item.id
  const heading = element("h3", "tile-text", text("name"))
  heading.id = `capability-${item.id}`
  // The tiles have the same controls: each is named with what it is about.
  for (const [position, control] of more.querySelectorAll("button, a").entries()) {
    control.id = `${heading.id}-${position}`
    // Naming the control itself first keeps its own words: a screen reader hears the button's
    // label, then the item's name. The source link comes before the buttons, so it gets position 0
    // and they start at 1.
    control.setAttribute("aria-labelledby", `${control.id} ${heading.id}`)
  }
  section.append(heading, status, more)
  return section
}

function facts({ sizeBytes, source }: CapabilityEntry, license: string): HTMLElement {
  // A size of 0 or none at all is filtered out below, and the line then begins with the licence.
  const size = sizeBytes && t("app.workApproxSize", { size: capabilitySize(sizeBytes) })
  const line = element("p", "hint", [size, t("app.workLicense", { license })].filter(Boolean).join(" · "))
  const link = element("a", "soft", t("app.workSource"))
  line.append(" · ", Object.assign(link, { href: source, target: "_blank", rel: "noopener noreferrer" }))
  return line
}

/** What a program has said follows the sentence. */
const failureText = ({ errorKey, params, error = "" }: InstallState) =>
  errorKey ? [localizedError({ errorKey, params }), foreignWords(error)].filter(Boolean).join(" ") : error

function progressLine(state: InstallState): HTMLElement {
  const { id, phase, message = "" } = state
  // All four texts are made whatever the phase is, so each must cope with a state that lacks its
  // fields; hence the empty defaults for message and error.
  const texts = {
    running: t("app.workInstalling", { message: catalogProgressText(id, message) }),
    done: t("app.workInstallDone"),
    cancelled: t("app.workInstallCancelled"),
    error: t("app.workInstallFailed", { error: failureText(state) }),
  }
  const line = element("p", "status", texts[phase])
  line.dataset.state = phase === "error" ? "failed" : phase
  return line
}

function stepText(id: string, step: NextStep): string {
  const { downloadBytes, manual } = step
  // The sentence gets each of its values, empty where the step has no download or nothing to do by
  // hand.
  return t("app.workCapabilityStep", {
    title: catalogStepTitle(id, step),
    size: downloadBytes ? t("app.settingsVoiceDownloadSize", { size: capabilitySize(downloadBytes) }) : "",
    manual: manual ? t("app.workCapabilityStepManual", { manual }) : "",
  })
}

function button(look: string, label: string, press: (pressed: HTMLButtonElement) => unknown): HTMLButtonElement {
  const made = element("button", look, label)
  made.addEventListener("click", () => press(made))
  return made
}

/**
 * One step that must be done by hand rules out the install button. Channel support counts as given
 * unless it is exactly false.
 */
const isInstallable = ({ downloadCapability, channelSupported, status, nextSteps }: CapabilityEntry) =>
  channelAllows(downloadCapability ?? "optionalExecutables") &&
  channelSupported !== false &&
  status === "missing" &&
  !nextSteps.some(({ manual }) => manual)

function buttonsOf(item: CapabilityEntry, install: Report["install"], steps: HTMLElement): HTMLButtonElement[] {
  const isBusy = install?.phase === "running"
  const offered = item.removable ? [removeButton(item)] : []
  // The item being installed loses its install buttons; for others they go in front of the remove
  // button.
  if (!(isBusy && install.id === item.id) && isInstallable(item)) offered.unshift(...installButtons(item, steps))
  // One install at a time: while A runs, the buttons of B are disabled. The cancel button is added
  // after this loop, so it stays usable.
  for (const each of offered) each.disabled = isBusy
  if (!isBusy || install.id !== item.id) return offered
  const cancel = (pressed: HTMLButtonElement) => capabilityAction("/api/capabilities/cancel", {}, pressed)
  return [button("secondary", t("app.workCancelInstall"), cancel), ...offered]
}

function installButtons({ id, nextSteps }: CapabilityEntry, steps: HTMLElement): HTMLButtonElement[] {
  // Only steps that name a size count: 3000000 and none make 3000000. A sum of 0 gives the label
  // without a size.
  const bytes = nextSteps.reduce((sum, { downloadBytes = 0 }) => sum + downloadBytes, 0)
  const label = bytes ? t("app.workConfirmDownload", { size: capabilitySize(bytes) }) : t("app.workConfirmInstall")
  const start = button("secondary", t("app.workInstall"), () => ask(true))
  const notNow = button("text-button", t("app.workNotNow"), () => ask(false))
  const confirm = button("primary", label, pressed =>
    capabilityAction("/api/capabilities/install", { id, yes: true }, pressed),
  )
  // Switches between the first press and the question. The steps appear together with the
  // confirmation, so what will be done can be read before consent.
  function ask(isAsking: boolean): void {
    start.hidden = isAsking
    steps.hidden = confirm.hidden = notNow.hidden = !isAsking
    // Not the confirmation: a key that repeats must not give the consent.
    ;(isAsking ? notNow : start).focus()
  }
  // Must come after the three buttons exist, since ask uses them all. They are not in the document
  // yet, so its focus call moves nothing.
  ask(false)
  return [start, confirm, notNow]
}

function removeButton({ id, sizeBytes = 0 }: CapabilityEntry): HTMLButtonElement {
  return button("text-button", t("app.workRemoveModel"), pressed => {
    // The class holds the state: the first press sets it and changes the label, the second one
    // removes. A redraw makes a new button, so a half-given consent is forgotten.
    if (pressed.classList.contains("danger")) return capabilityAction("/api/capabilities/remove", { id }, pressed)
    pressed.classList.add("danger")
    pressed.textContent = t("app.workConfirmRemove", { size: capabilitySize(sizeBytes) })
  })
}
