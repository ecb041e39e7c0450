// The one visible browser. It lives without any window, and makes one when it is started a second time.
import { spawn } from "node:child_process"
import { randomUUID } from "node:crypto"
import { setTimeout as delay } from "node:timers/promises"
import { APP_USER_DATA_NAME, DESKTOP_PAGE_ORIGIN } from "../../contracts/app-constants.ts"
import { type BrowserCommand, windowBrowser } from "../../service/render/renderer/installed-browser.ts"
import { PAGE_HOST } from "./addresses.ts"
import { type BrowserProcess, startBrowserProcess } from "./browser-process.ts"
import { EMPTY_PAGE, type PageServer } from "./page-server.ts"
import type { WindowFrame } from "./types.ts"

/**
 * Starts one browser process without a window and opens windows in it on request. Outside headless
 * mode, a window comes from running the executable again with the same profile, so the new window
 * shows up as a target of the browser already running. Each request uses a unique empty-page
 * address, and the target listener matches that address to the waiting promise. A window can be
 * prepared ahead; openWindow then takes it and returns the attached session.
 */
interface WindowBrowserOptions {
  profile: string
  temp: string
  switches: string[]
  server: PageServer
}

type PageTarget = { targetId: string; sessionId: string }
export type WindowBrowser = Awaited<ReturnType<typeof startWindowBrowser>>

const FLAGS = [
  "--remote-debugging-pipe",
  "--no-startup-window",
  `--class=${APP_USER_DATA_NAME}`,
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  "--autoplay-policy=no-user-gesture-required",
  "--webrtc-ip-handling-policy=disable_non_proxied_udp",
  "--enable-unsafe-swiftshader",
  "--force-dark-mode",
  "--password-store=basic",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-component-extensions-with-background-pages",
  // These two call their maker in spite of that. No browser connects to this port.
  "--gaia-url=http://127.0.0.1:1/",
  "--component-updater=url-source=http://127.0.0.1:1/",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-sync",
  "--disable-breakpad",
  "--disable-back-forward-cache",
  "--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication,NetworkTimeServiceQuerying",
]
const OPENING_MS = 60_000
const START_ATTEMPTS = 4

export async function startWindowBrowser({ profile, temp, switches, server }: WindowBrowserOptions) {
  const { executable, flags } = windowBrowser()
  // Both the first start and each later one need these: the same profile is what leads a later
  // start to the running browser.
  const shared = [...flags, `--user-data-dir=${profile}`, "--test-type"]
  const pages = `--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${server.port}`
  const env = { ...process.env, TMPDIR: temp }
  const isHeadless = switches.some(name => name.startsWith("--headless"))
  const own = [...FLAGS, pages, ...switches, ...(isHeadless ? ["--screen-info={1920x1080}"] : [])]
  const browser = await startPatiently({ executable, flags: [...shared, ...own] }, env)
  /** By the address of the empty page that each was asked to show. */
  const opening = new Map<string, (targetId: string) => void>()
  // Targets already dealt with. Their information changes again when they navigate, and must not
  // then count as a new, unasked window.
  const known = new Set<string>()
  let prepared: Promise<string> | undefined

  browser.listen("", (method, { targetInfo }) => {
    if (method !== "Target.targetCreated" && method !== "Target.targetInfoChanged") return
    const { targetId, type, url } = targetInfo
    // A target may be announced before it has an address; it is left unknown here, so that a later
    // change can still match it.
    if (type !== "page" || !url || known.has(targetId) || url.startsWith("devtools:")) return
    known.add(targetId)
    const arrived = opening.get(url)
    // Keys that the page never saw can make the browser open a window of its own.
    if (arrived) arrived(targetId)
    else browser.tell("Target.closeTarget", { targetId })
  })
  await Promise.all([
    browser.send("Storage.setCookies", { cookies: [server.cookie] }),
    browser.send("Browser.setDownloadBehavior", { behavior: "deny" }),
    browser.send("Target.setDiscoverTargets", { discover: true }),
  ])

  function askForWindow(url: string, size: string, fail: (error: Error) => void): void {
    // A headless browser is asked over the protocol, and the requested size is not used there.
    if (isHeadless) browser.send("Target.createTarget", { url }).catch(fail)
    else spawn(executable, [...shared, size, `--app=${url}`], { env, stdio: "ignore" }).once("error", fail)
  }

  function newWindow({ title, width, height }: WindowFrame): Promise<string> {
    // The random fragment tells apart two windows of the same title; a title "My App" becomes the
    // query `My%20App`.
    const url = `${EMPTY_PAGE}?${encodeURIComponent(title)}#${randomUUID()}`
    return new Promise<string>((resolve, reject) => {
      opening.set(url, resolve)
      askForWindow(url, `--window-size=${width},${height}`, reject)
      void browser.ended.then(() => reject(new Error("Target closed")))
      // Rejecting after the window has arrived does nothing, so the timer is not cleared, only
      // kept from holding the process open. A window that comes after this limit finds no entry in
      // `opening` and is closed.
      setTimeout(reject, OPENING_MS, new Error("The browser did not open a window")).unref()
    }).finally(() => opening.delete(url))
  }

  async function attach(targetId: string): Promise<PageTarget> {
    const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: true })
    return { targetId, sessionId }
  }

  return {
    ...browser,
    prepareWindow(frame: WindowFrame): void {
      prepared = newWindow(frame)
      // Keeps a failure from becoming an unhandled rejection before openWindow gets to it;
      // openWindow then asks for a new window.
      prepared.catch(() => {})
    },
    async openWindow(frame: WindowFrame): Promise<PageTarget> {
      const waiting = prepared
      // Cleared before the first await, so that two calls cannot take the same window.
      prepared = undefined
      // Its user may have closed it already.
      return (await waiting?.then(attach).catch(() => undefined)) ?? attach(await newWindow(frame))
    },
    /** All others are refused, on every origin, without a question. */
    async grant(permissions: string[]): Promise<void> {
      // Without an origin this covers all of them; the next call then sets the application's own.
      await browser.send("Browser.grantPermissions", { permissions: [] })
      await browser.send("Browser.grantPermissions", { permissions, origin: DESKTOP_PAGE_ORIGIN })
    },
  }
}

/** The browser of an application that was just killed holds the profile a moment longer. */
async function startPatiently(command: BrowserCommand, env: NodeJS.ProcessEnv): Promise<BrowserProcess> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await startBrowserProcess(command, env)
    } catch (error) {
      // The waits are 250, 500 and 750 ms, 1.5 seconds in all besides the attempts themselves; the
      // fourth failure goes to the caller.
      if (attempt === START_ATTEMPTS) throw error
      await delay(250 * attempt)
    }
  }
}
