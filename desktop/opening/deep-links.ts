// Where links arrive: from the system, from a second start and from the own command line. The application is announced
// to agents only while such links really reach this copy of it.
import { realpath } from "node:fs/promises"
import { basename, dirname, isAbsolute, join } from "node:path"
import { appDir } from "../../service/base/disk/paths.ts"
import { cleanupWorkbenchEndpoint, writeWorkbenchEndpoint } from "../../service/base/workbench-endpoint.ts"
import type { PreviewOpenRequest } from "../../service/opening/preview-request.ts"
import type { Shell } from "../shell/types.ts"
import {
  desktopPlayCapabilities,
  desktopPlayJob,
  desktopPlayNote,
  desktopPlayPath,
  desktopPlaySample,
  desktopPlaySeconds,
  EARLIER_SCHEMES,
  type SampleRequest,
  SCHEME,
} from "./link-forms.ts"

export { desktopPlayJob, desktopPlayPath, desktopPlaySample, desktopPlaySeconds }

type App = Pick<Shell, "on" | "packaged" | "registerScheme" | "isSchemeHandler" | "applicationFor">

export interface Openers {
  openJob(id: string, capabilities: boolean, seconds: number | null, note: string | null): unknown
  openPath(request: PreviewOpenRequest): unknown
  openSample(request: SampleRequest): unknown
}

interface EndpointOptions {
  app: App
  directory: string
  argv?: string[]
  executable?: string
  development?: boolean
  platform?: string
}

/**
 * A link already understood but not yet tied to openers, so it can wait until they exist.
 */
type Delivery = (openers: Openers) => unknown
export type PlayEndpoint = ReturnType<typeof installDesktopPlayEndpoint>

/**
 * The forms are tried in this order and the first match decides. Undefined means that the link is
 * none of ours.
 */
function deliveryOf(link: string): Delivery | undefined {
  const [sample, path, job] = [desktopPlaySample(link), desktopPlayPath(link), desktopPlayJob(link)]
  if (sample) return to => to.openSample(sample)
  if (path) return to => to.openPath(path)
  if (job) return to => to.openJob(job, desktopPlayCapabilities(link), desktopPlaySeconds(link), desktopPlayNote(link))
  return undefined
}

export async function isCurrentMacHandler(app: Pick<App, "isSchemeHandler" | "applicationFor">, executable: string) {
  try {
    if (!(await app.isSchemeHandler(SCHEME))) return false
    const handler = await app.applicationFor(`${SCHEME}://open`)
    // Three steps up: from Own.app/Contents/MacOS/Sorvane to Own.app. The next line checks that
    // the path really has this shape, so a bare executable never counts as a bundle.
    const bundle = dirname(dirname(dirname(executable)))
    const isBundle = basename(bundle).endsWith(".app") && dirname(executable) === join(bundle, "Contents", "MacOS")
    // Real paths, so that a symbolic link to the same bundle still counts as the same. A path that
    // does not exist throws and ends as false.
    return isAbsolute(handler) && isBundle && (await realpath(bundle)) === (await realpath(handler))
  } catch {
    return false
  }
}

/** A link must start this very copy, with the folders that it has now. */
async function registerSchemes(app: App, executable: string, development: boolean): Promise<boolean> {
  // A folder whose variable is not set is left out, not passed as empty.
  const folders = ["PXN_WORKSPACE", "PXN_DATA"].flatMap(name =>
    process.env[name] ? `${name}=${process.env[name]}` : [],
  )
  const command = development
    ? ["env", ...folders, executable, join(appDir(), "dist", "desktop", "main.js")]
    : [executable]
  const isRegistered = await app.registerScheme(SCHEME, command)
  // The answers for these do not count, only that for SCHEME. A rejection, however, makes the
  // whole registration false for the caller.
  for (const scheme of EARLIER_SCHEMES) await app.registerScheme(scheme, command)
  return isRegistered
}

/**
 * A link passes through receive and is either opened at once or kept as pending. It is kept until
 * ready has supplied the openers and the first check has ended; from then on links go straight
 * through. The same check writes or withdraws the announcement.
 */
export function installDesktopPlayEndpoint(options: EndpointOptions) {
  const { app, directory, argv = process.argv, executable = process.execPath } = options
  const { development = !app.packaged, platform = process.platform } = options
  const isPackagedMac = platform === "darwin" && app.packaged && !development
  // Elsewhere the schemes are registered once, here, and every check awaits this same promise. A
  // packaged Mac application has none and asks the system anew each time.
  const registration = isPackagedMac ? undefined : registerSchemes(app, executable, development).catch(() => false)
  let openers: Openers | undefined
  // Room for one link: a later one replaces it.
  let pending: Delivery | undefined
  let checking: Promise<void> | undefined
  // Never goes back to false. Links that still arrive are opened even when the announcement has
  // been withdrawn.
  let isOpen = false
  let isWanted = false
  // True while this process has an announcement to withdraw.
  let isRegistered = false
  let isDisposed = false

  async function deliver(delivery: Delivery): Promise<void> {
    try {
      // Callers do not await this, so a failure is caught and logged here instead of becoming an
      // unhandled rejection.
      if (openers) await delivery(openers)
    } catch (error) {
      console.error("[deep-links] a link could not be opened:", error)
    }
  }

  /** False for what is no link of ours. */
  function receive(link: string): boolean {
    const delivery = deliveryOf(link)
    if (!delivery || isDisposed) return false
    if (isOpen) void deliver(delivery)
    else pending = delivery
    return true
  }

  function unregister(): void {
    // Without the condition, a copy that never announced itself could reach for the record of
    // another.
    if (isRegistered) cleanupWorkbenchEndpoint(process.pid, { directory })
    isRegistered = false
  }

  async function check(): Promise<void> {
    while (isWanted && !isDisposed) {
      // Cleared before the wait, so a request that comes during it is noticed. The answer may then
      // be outdated and the loop asks again before it acts.
      isWanted = false
      const isAvailable = await (registration ?? isCurrentMacHandler(app, executable))
      if (isWanted || isDisposed) continue
      isOpen = true
      if (isAvailable) {
        writeWorkbenchEndpoint({ kind: "desktop" }, { directory })
        isRegistered = true
      } else unregister()
      // Opened whatever the check has found: a link that has arrived is served even if the
      // application is not announced.
      if (pending) void deliver(pending)
      pending = undefined
    }
  }

  async function refreshRegistration(): Promise<void> {
    if (!openers || isDisposed) return
    isWanted = true
    // One check at a time. A call during a running one only sets isWanted and awaits the same
    // promise, which settles after the extra round. The reset comes later than the assignment,
    // because finally never runs at once.
    checking ??= check().finally(() => {
      checking = undefined
    })
    await checking
  }

  // Only a packaged Mac application can get another answer later. If the check fails, the
  // announcement is withdrawn.
  const revalidate = () => void (isPackagedMac && refreshRegistration().catch(unregister))

  // May run more than once, at the quit, at the exit and by dispose. All of it is synchronous, as
  // an exit handler requires.
  function cleanup(): void {
    isDisposed = true
    openers = undefined
    pending = undefined
    unregister()
  }

  process.once("exit", cleanup)
  const stops = [
    () => process.off("exit", cleanup),
    app.on("will-quit", cleanup),
    app.on("activate", revalidate),
    app.on("second-instance", ({ args }) => args.filter(receive).length && revalidate()),
    app.on("open-url", ({ url, refuse }) => {
      // A foreign address is not refused, so the system's own handling goes on.
      if (!receive(url)) return
      refuse()
      revalidate()
    }),
  ]
  // No openers exist yet, so a link from the command line waits in pending for ready.
  for (const argument of argv) receive(argument)

  return {
    ready(openJob: Openers["openJob"], openPath: Openers["openPath"], openSample: Openers["openSample"]) {
      // After dispose the openers stay unset, and the refresh then returns without doing anything.
      if (!isDisposed) openers = { openJob, openPath, openSample }
      return refreshRegistration()
    },
    dispose(): void {
      cleanup()
      for (const stop of stops) stop()
    },
  }
}
