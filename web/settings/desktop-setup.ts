// The first run inside the workbench, so that a half-written brief survives it.
import { desktopBridge } from "../common/desktop-bridge.ts"
import { byId, element } from "../common/elements.ts"
import { configureFirstRunGate } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { t } from "../text/i18n.ts"
import { offers } from "./offers.ts"
import { populateSettings, readSettings } from "./production-form.ts"

/**
 * Runs the first-run screen in a modal dialog on the workbench page and tells the work that asked
 * for it whether it may go on. Installing registers completeDesktopSetup as the gate and adds a
 * settings button that forces the dialog; both go through one shared pending promise. The bridge
 * is asked whether setup is still required before the dialog is mounted. After the dialog closes,
 * the page state is refreshed and, on completion, the saved llm, tts and voice are copied into the
 * creation form.
 */
export const FIRST_SETUP_LABEL = t("app.workFirstSetup")

let pending: Promise<boolean> | undefined

export function installDesktopSetup(): void {
  if (!desktopBridge()) return
  configureFirstRunGate({ complete: completeDesktopSetup, savedSettings: () => page.state?.settings })
  const button = Object.assign(element("button", "secondary", FIRST_SETUP_LABEL), { id: "reopenFirstRun" })
  button.addEventListener("click", () => completeDesktopSetup(true).catch(error => toast(error.message)))
  const row = element("div", "setting")
  row.append(element("span", "", t("app.settingsSetupAgain")), button)
  byId("sampleLanguageRow").before(row)
}

/** Whether the work that asked may go on. Requests that are refused at the same time share one dialog. */
export function completeDesktopSetup(force = false): Promise<boolean> {
  // A forced call that arrives while another is pending joins it, and its own `force` has no
  // effect. Clearing in `finally` lets the next request ask again, after a failure too.
  pending ??= askForSetup(force).finally(() => {
    pending = undefined
  })
  return pending
}

async function askForSetup(force: boolean): Promise<boolean> {
  const answer = await desktopBridge()?.settings?.({ body: { firstRun: { action: "state" } } })
  // No bridge, or one without `settings`, gives no answer, and the work goes on without setup.
  if (!answer) return true
  if (answer.status >= 400) throw new Error(t("app.workSetupUnavailable"))
  // An explicit `required: false` skips the dialog; a body without that field opens it.
  return !force && answer.body?.required === false ? true : showDesktopSetup()
}

export async function showDesktopSetup(): Promise<boolean> {
  const { mountFirstRun } = await import("./first-run.ts")
  // Read before showModal moves the focus into the dialog.
  const focused = document.activeElement as HTMLElement | null
  const dialog = Object.assign(element("dialog", "first-run-dialog"), { ariaLabel: FIRST_SETUP_LABEL })
  const root = dialog.appendChild(element("main"))
  dialog.addEventListener("cancel", event => event.preventDefault())
  // The browser lets a second Escape through whatever the page says.
  dialog.addEventListener("close", () => dialog.isConnected && dialog.showModal())
  document.body.append(dialog)

  let dispose = () => {}
  const [status, open] = await new Promise<[string, string]>(resolve => {
    dispose = mountFirstRun(root, { inline: true, onExit: (...exit) => resolve(exit) })
    dialog.showModal()
  })
  dispose()
  dialog.close()
  // The close event arrives later than close() returns. Removing the dialog in the same turn makes
  // isConnected false by then, so the listener above does not open it again.
  dialog.remove()
  focused?.focus()
  try {
    // Has to come before the defaults, which are read from page.state.settings.
    await refresh()
    if (status === "completed") applyDesktopSetupDefaults()
    if (open === "library") {
      byId<HTMLDialogElement>("settingsDialog").close()
      byId("libraryButton").click()
    }
  } catch (error) {
    toast((error as Error).message)
  }
  return status === "completed"
}

export function applyDesktopSetupDefaults(): void {
  if (!offers.createBase || !page.state?.settings) return
  const { llm, tts, voice } = page.state.settings
  const container = byId("createSettings")
  // The form is read first so that values not yet saved survive; then the three saved ones are
  // laid over it.
  offers.createBase = { ...readSettings(container, offers.createBase), llm, tts, voice }
  populateSettings(container, offers.createBase, { replace: true })
}
