// Updates in the running application: their feed, their preference, and the menu that shows them.
import type { EventEmitter } from "node:events"
import { join } from "node:path"
import { APP_USER_DATA_NAME } from "../../contracts/app-constants.ts"
import { isRecord } from "../../contracts/values.ts"
import { can } from "../../service/base/channel.ts"
import { readJson } from "../../service/base/common.ts"
import { appDir } from "../../service/base/disk/paths.ts"
import { ensureDesktopLocale, subscribeDesktopLocale, t } from "../i18n.ts"
import { desktopMenuTemplate, openManual } from "../menu.ts"
import { changeDesktopOptions, type DesktopOptions, readDesktopOptions } from "../options.ts"
import { isOffline } from "../processes/offline-guard.ts"
import type { TaskQueue } from "../quit.ts"
import type { MenuItem, Shell } from "../shell/types.ts"
import { createUpdateController, preferenceStatus } from "./update-controller.ts"

export { createUpdateController }
export type Updates = Awaited<ReturnType<typeof installUpdates>>

interface UpdateWiring {
  app: Pick<Shell, "packaged" | "version" | "on" | "setMenu" | "updateClient" | "dialogs" | "openPath">
  jobService: Pick<TaskQueue, "subscribe">
  busy(): boolean
  openSettings?(): unknown
}

const TICK_MS = 30_000
const PHASE_TEXTS = {
  idle: "desktop.updateIdle",
  checking: "desktop.updateChecking",
  downloading: "desktop.updateDownloading",
  ready: "desktop.updateReady",
  installing: "desktop.updateRestarting",
}

const log = (code: string) => console.warn(`[updates] ${code}`)
/** A damaged file switches updates off. */
const forUpdater = (options: DesktopOptions | null): DesktopOptions => options ?? { updater: { enabled: false } }
/**
 * A missing setting counts as on: {} gives undefined, which is not false. Options that are null go
 * through forUpdater() and come out as off.
 */
const isEnabled = () => forUpdater(readDesktopOptions()).updater?.enabled !== false

export function updateSource(value: unknown): string {
  if (typeof value !== "string" || !URL.canParse(value.trim())) return ""
  const { protocol, username, password, search, hash, origin, pathname } = new URL(value.trim())
  if (protocol !== "https:" || username || password || search || hash) return ""
  return origin + pathname.replace(/\/?$/, "/")
}

export async function setUpdaterEnabled(enabled: unknown): Promise<void> {
  // The locale has to be loaded before t() words the error below.
  await ensureDesktopLocale()
  if (typeof enabled !== "boolean") throw new TypeError(t("desktop.updateBoolean"))
  await changeDesktopOptions(stored => {
    const options = forUpdater(stored)
    // Other updater settings are kept, and the new value comes last so that it wins. If the stored
    // updater is no record, the spread gets false and adds nothing.
    return { ...options, updater: { ...(isRecord(options.updater) && options.updater), enabled } }
  })
}

export async function readUpdaterStatus(source = process.env.QUENLOMIR_UPDATE_URL) {
  await ensureDesktopLocale()
  const status = preferenceStatus(isEnabled(), updateSource(source))
  return { ...status, canCheck: status.enabled && status.configured }
}

/** Work begins with its request, before there is a task in the queue. */
export function createUpdateActivity(queued: ReadonlySet<string>, changed: () => void) {
  let inFlight = 0
  return {
    get busy() {
      return inFlight > 0 || queued.size > 0
    },
    // Counting up before changed() lets a listener that reads `busy` see true, and counting down
    // before the second call lets it see the end. Because the first call is inside the try, a
    // listener that throws cannot leave the count raised.
    async run<Result>(operation: () => Promise<Result>): Promise<Result> {
      inFlight++
      try {
        changed()
        return await operation()
      } finally {
        inFlight--
        changed()
      }
    },
  }
}

/** A system's own updater may be left with a listener that would install later, unasked. */
export function prepareNativeInstall(native: EventEmitter): () => void {
  const listeners = () => native.listeners("update-downloaded") as (() => void)[]
  // The listeners present now are remembered, so the function returned takes off only those added
  // afterwards and leaves the application's own in place.
  const before = listeners()
  return () => {
    for (const listener of listeners()) if (!before.includes(listener)) native.off("update-downloaded", listener)
  }
}

async function feedAddress(packaged: boolean): Promise<string> {
  if (!packaged || isOffline() || !can("autoUpdate")) return ""
  const config = await readJson(join(appDir(), "desktop", "update-config.json")).catch(() => null)
  // The environment variable goes before the file, even when it is set but empty, and then there
  // is no feed. An unreadable file counts as null and ends in "" as well.
  return updateSource(process.env.QUENLOMIR_UPDATE_URL ?? config?.url)
}

export async function installUpdates({ app, jobService, busy, openSettings }: UpdateWiring) {
  await ensureDesktopLocale()
  const source = await feedAddress(app.packaged)
  // The controller needs the updater and this function needs the controller, so the client must
  // not call it until the controller below exists.
  const allowRequest = (url: string): boolean => controller.networkAllowed() && url.startsWith("https://")
  const updater = app.updateClient({ feed: source, allowRequest })
  const controller = createUpdateController({
    updater,
    source,
    enabled: isEnabled(),
    currentVersion: app.version,
    busy,
    log,
    changed: showMenu,
    prepareInstall: process.platform === "darwin" ? () => prepareNativeInstall(updater) : undefined,
  })
  let isSaving = false

  async function closeConnections(): Promise<void> {
    try {
      await updater.closeConnections()
    } catch {
      log("UPDATE_CONNECTION_CLOSE_FAILED")
    }
  }

  // The controller goes first, so that a running download is aborted and logged as paused before
  // its connections are closed.
  function activityChanged(): void {
    controller.activityChanged()
    if (!controller.networkAllowed()) void closeConnections()
  }

  async function togglePreference(): Promise<void> {
    if (isSaving) return
    isSaving = true
    const enabled = !controller.status.enabled
    // Switching off takes effect before it is saved, and stays in effect for this run even if
    // saving fails. Switching on waits for the save, so a failure leaves updates off.
    if (!enabled) {
      controller.setEnabled(false)
      void closeConnections()
    }
    showMenu()
    try {
      await setUpdaterEnabled(enabled)
      controller.setEnabled(enabled)
    } catch {
      log("UPDATE_PREFERENCE_SAVE_FAILED")
      void app.dialogs.error(t("desktop.settingsUnsaved"), t("desktop.updateSaveFailed"))
    }
    isSaving = false
    showMenu()
    // setEnabled() has set checkedAt to 0, so this tick checks at once. After a failed save it
    // finds updates still off and does nothing.
    if (enabled) await controller.tick()
  }

  // The whole menu is built anew from the current status on each call, so any change that affects
  // an item has to end up here.
  function showMenu(): void {
    const { enabled, configured, phase, text, version, canCheck, canInstall } = controller.status
    // The two uses of `enabled` differ: the preference is the tick in the box, while the item's
    // own `enabled` says whether it can be clicked. It is locked during a save, which
    // togglePreference() also guards with isSaving.
    const preference = { checked: enabled, enabled: !isSaving && phase !== "installing", click: togglePreference }
    const items: MenuItem[] = [
      { id: "updates-enabled", type: "checkbox", label: t("desktop.menuAutoUpdates"), ...preference },
      {
        id: "updates-status",
        label: configured && enabled ? t(PHASE_TEXTS[phase], { version }) : text,
        enabled: false,
      },
      { id: "updates-check", label: t("desktop.menuCheckUpdates"), enabled: canCheck, click: controller.check },
      { id: "updates-install", label: t("desktop.menuInstallUpdates"), enabled: canInstall, click: controller.install },
    ]
    const manual = () => openManual(app)
    app.setMenu(desktopMenuTemplate(process.platform, APP_USER_DATA_NAME, items, app.packaged, openSettings, manual))
  }

  function tick(): void {
    showMenu()
    void controller.tick()
  }

  // unref() keeps this timer from holding the process open by itself.
  const timer = setInterval(tick, TICK_MS).unref()
  // dispose can be passed without its object because the controller's methods use closed-over
  // variables and not `this`; the menu's click handlers rely on the same.
  const stops = [subscribeDesktopLocale(showMenu), jobService.subscribe(activityChanged), controller.dispose]
  app.on("will-quit", () => {
    clearInterval(timer)
    for (const stop of stops) stop()
    void closeConnections()
  })
  tick()
  return {
    ...controller,
    // Spreading the controller reads its getter once and would freeze the status at that moment,
    // so the getter is defined again. The activityChanged after it replaces the controller's own
    // with the one that also closes connections.
    get status() {
      return controller.status
    },
    activityChanged,
  }
}
