// The one way to the frame engine: every picture and film, and every browser that draws them, comes through here. It
// decides whether a headless browser draws or offscreen windows of the desktop application, and keeps all browsers of
// one render session together, so that its supervisor can end them all.
import { AsyncLocalStorage } from "node:async_hooks"
import { existsSync } from "node:fs"
import { findBrowser } from "../../../engine/render/browser/browser-executable.ts"
import {
  type BrowserOptions,
  connectBrowser,
  type RenderBrowser as EngineBrowser,
  ensureBrowser as ensureEngineBrowser,
  openBrowser,
  type RenderTransport,
  renderMedia as renderEngineMedia,
  renderStill as renderEngineStill,
  renderStills as renderEngineStills,
  selectComposition as selectEngineComposition,
  setBrowserOpener,
  withStillPage,
} from "../../../engine/render/index.ts"
import { VERSION } from "../../../engine/timeline/version.ts"
import { taskPeer } from "../../base/processes/task-peer.ts"
import { takeSpareBrowser } from "./spare-browser.ts"
import { type BridgeOptions, canReachHost, createWorkerBridge, NO_HOST, type WorkerBridge } from "./worker-bridge.ts"

export {
  type BrowserLog,
  type CancelSignal,
  holdFrameProxy,
  makeCancelSignal,
  mixSounds,
  type RenderPage,
} from "../../../engine/render/index.ts"
export type { RenderTransport }
export { createWorkerBridge }

type FamilyState = {
  terminated: boolean
  opening: Set<Promise<unknown>>
  /** Transports whose browser object is still being built. */
  transports: Set<RenderTransport>
}

/** The record stands for the session: whoever opens a browser with it joins the same family. */
export type RenderSessionOptions = BrowserOptions &
  BridgeOptions & {
    port?: number | null
    /** Called once with every browser of the session, before anybody else gets it. */
    quenlomirConfigureBrowser?: (browser: RenderBrowser) => unknown
    quenlomirFamily?: Set<RenderBrowser>
    quenlomirFamilyState?: FamilyState
  }

export type RenderBrowser = EngineBrowser & {
  quenlomirOptions?: RenderSessionOptions
  quenlomirMetrics?: Record<string, unknown>
}

const CONNECTED_VERSION = "4.0.523"
const NO_SESSION = "Electron recovery missing render-session context; refusing Chrome"

/** Follows every call that is made within a session, however deep in the engine a browser is opened. */
const sessions = new AsyncLocalStorage<RenderSessionOptions | undefined>()
let mainFactory: ((options: RenderSessionOptions) => RenderTransport | Promise<RenderTransport>) | null = null
let bridge: WorkerBridge | undefined

// From the first moment on, so that no browser of the engine's own gets past the desktop's windows.
if (isElectronRenderer()) setBrowserOpener(openForEngine)

/** Whether frames are drawn in offscreen windows of the desktop application. */
export function isElectronRenderer(env: NodeJS.ProcessEnv = process.env): boolean {
  return env.QUENLOMIR_RENDERER === "electron"
}

type Call<Operation extends (options: any, ...rest: any[]) => unknown> = Parameters<Operation>[0]

export async function renderMedia(options: Call<typeof renderEngineMedia>) {
  setBrowserOpener(openForEngine)
  return renderEngineMedia(withComparedBrowser(options))
}

export async function renderStill(options: Call<typeof renderEngineStill>) {
  setBrowserOpener(openForEngine)
  return renderEngineStill(withComparedBrowser(options))
}

/** Several frames of a film on one page, in their order. */
export async function renderStills(options: Call<typeof renderEngineStills>, frames: readonly number[]) {
  setBrowserOpener(openForEngine)
  return renderEngineStills(withComparedBrowser(options), frames)
}

export type StillPage = { still(frame: number): Promise<Buffer>; close(): Promise<void> }

/** A page that stays loaded between its frames, as those of an export do. */
export function openStillPage(options: Call<typeof withStillPage>): Promise<StillPage> {
  setBrowserOpener(openForEngine)
  return new Promise((opened, failed) => {
    const ended: Promise<void> = withStillPage(withComparedBrowser(options), still => {
      return new Promise(release => {
        const close = () => {
          release()
          return ended
        }
        opened({ still, close })
      })
    })
    ended.catch(failed)
  })
}

export async function selectComposition(options: Call<typeof selectEngineComposition>) {
  setBrowserOpener(openForEngine)
  return selectEngineComposition(withComparedBrowser(options))
}

export async function ensureBrowser(options: BrowserOptions = {}): Promise<{ path: string; version: string }> {
  if (isElectronRenderer()) throw new Error(NO_SESSION)
  return ensureEngineBrowser(withComparedBrowser(options))
}

/** The program that `ensureBrowser` would start. */
export function browserProgram(options: BrowserOptions = {}): string {
  const program = withComparedBrowser(options).browserExecutable || findBrowser()
  if (!program) throw new Error("No Chromium found. Install chromium-headless-shell or chromium.")
  return program
}

export function rendererConcurrency<Requested>(requested: Requested, env = process.env): Requested | 1 | 2 {
  if (!isElectronRenderer(env)) return requested
  const fixed = env.QUENLOMIR_RENDER_CONCURRENCY
  if (!fixed) return requested === 1 || requested === 2 ? requested : 1
  const concurrency = Number(fixed)
  if (concurrency !== 1 && concurrency !== 2) throw new Error("Electron renderer concurrency must be 1 or 2")
  return concurrency
}

/** Belongs in the key of every stored picture: another shell or engine may draw it otherwise. */
export function electronRendererIdentity(env: NodeJS.ProcessEnv = process.env): string | null {
  if (!isElectronRenderer(env)) return null
  const { QUENLOMIR_ELECTRON_VERSION: shell, QUENLOMIR_CHROMIUM_VERSION: chromium } = env
  if (!shell || !chromium) throw new Error("Electron renderer requires host version identity")
  const isStoreRenderer = env.QUENLOMIR_MAS_RENDERER === "electron"
  return `electron-debugger-v1:electron=${shell}:chromium=${chromium}:remotion=${VERSION}:mas=${isStoreRenderer}`
}

/** Only for the desktop main process, which reaches its windows without a channel. */
export function setMainRendererFactory(factory: typeof mainFactory): void {
  mainFactory = factory
}

/** Browsers that the engine opens during the task join the browser's session. */
export function withRendererBrowser<T>(browser: RenderBrowser, task: () => T): T {
  return sessions.run(browser.quenlomirOptions, task)
}

export async function openRendererBrowser(
  kind: "chrome" = "chrome",
  options: RenderSessionOptions = {},
): Promise<RenderBrowser> {
  if (isElectronRenderer()) return openInShell(options)
  if (!options.quenlomirConfigureBrowser) return openBrowser(kind, withComparedBrowser(options))

  return openInFamily(options, "Render session terminated; refusing recovery", async state => {
    const launch = withComparedBrowser(options)
    const browser: RenderBrowser = (await takeSpareBrowser(launch)) ?? (await openBrowser(kind, launch))
    return unlessTerminated(state, browser, "Render session terminated during open")
  })
}

async function openInShell(options: RenderSessionOptions): Promise<RenderBrowser> {
  electronRendererIdentity()
  if (!mainFactory && !canReachHost(taskPeer())) throw new Error(NO_HOST)
  if (!mainFactory) bridge ??= createWorkerBridge()
  const openTransport = mainFactory ?? bridge!.open

  return openInFamily(options, "Electron render session terminated; refusing recovery", async state => {
    const transport = await openTransport(options)
    state.transports.add(transport)
    try {
      if (state.terminated) {
        if (transport.shutdown) await transport.shutdown()
        else transport.close()
        throw new Error("Electron render session terminated during open")
      }
      const browser = await createElectronBrowser(transport, options)
      return await unlessTerminated(state, browser, "Electron render session terminated during recovery")
    } finally {
      state.transports.delete(transport)
    }
  })
}

/** A session's supervisor waits for the opens under way and ends every browser of the family. */
async function openInFamily(
  options: RenderSessionOptions,
  refusal: string,
  open: (state: FamilyState) => Promise<RenderBrowser>,
): Promise<RenderBrowser> {
  setBrowserOpener(openForEngine)
  options.quenlomirFamily ??= new Set()
  options.quenlomirFamilyState ??= { terminated: false, opening: new Set(), transports: new Set() }
  const { quenlomirFamily: family, quenlomirFamilyState: state } = options
  if (state.terminated) throw new Error(refusal)

  const joining = async () => {
    const browser = await open(state)
    browser.quenlomirOptions = options
    family.add(browser)
    const { close } = browser
    let closing: Promise<void> | undefined
    browser.close = how => {
      closing ??= close(how).finally(() => family.delete(browser))
      return closing
    }
    try {
      await options.quenlomirConfigureBrowser?.(browser)
    } catch (error) {
      await browser.close({ silent: true })
      throw error
    }
    return browser
  }
  const opening = joining()
  state.opening.add(opening)
  try {
    return await opening
  } finally {
    state.opening.delete(opening)
  }
}

async function unlessTerminated(state: FamilyState, browser: RenderBrowser, refusal: string): Promise<RenderBrowser> {
  if (!state.terminated) return browser
  await browser.close({ silent: true })
  throw new Error(refusal)
}

/** Ends the browser's whole session, also what is being opened for it at this moment. */
export async function closeRendererBrowser(browser: RenderBrowser): Promise<void> {
  const { quenlomirFamily: family, quenlomirFamilyState: state } = browser.quenlomirOptions ?? {}
  if (state) {
    state.terminated = true
    // First, because a browser that is being built may wait for an answer that never comes.
    for (const transport of [...state.transports]) transport.close()
    await Promise.allSettled(state.opening)
  }
  const closes = await Promise.allSettled([...(family ?? [browser])].map(one => one.close({ silent: true })))
  const failure = closes.find(({ status }) => status === "rejected") as PromiseRejectedResult | undefined
  if (failure) throw failure.reason
}

/** A browser over a transport: what the desktop's windows look like to the engine. */
export async function createElectronBrowser(
  transport: RenderTransport,
  options: RenderSessionOptions,
): Promise<RenderBrowser> {
  if ((VERSION as string) !== CONNECTED_VERSION) {
    throw new Error(`Re-audit Electron adapter before Remotion ${VERSION}`)
  }
  const browser: RenderBrowser = connectBrowser(transport, { width: 1280, height: 720, deviceScaleFactor: 1 })
  browser.quenlomirOptions = options
  browser.quenlomirMetrics = transport.metrics
  try {
    await browser.send("Target.setDiscoverTargets", { discover: true })
  } catch (error) {
    await browser.close({ silent: true })
    throw error
  }
  return browser
}

/** Where every browser comes from that the engine opens by itself. */
async function openForEngine(kind: "chrome", options: BrowserOptions): Promise<RenderBrowser> {
  const session = sessions.getStore()
  if (session) {
    const wanted = Object.entries(options).filter(([, value]) => value !== undefined)
    return openRendererBrowser(kind, { ...session, ...Object.fromEntries(wanted) })
  }
  if (isElectronRenderer()) throw new Error(NO_SESSION)
  return openBrowser(kind, options)
}

/** A maker compares exports of both renderers and names the browser for one side. */
function withComparedBrowser<Options extends object>(options: Options): Options {
  const { QUENLOMIR_RENDER_SPIKE, QUENLOMIR_SPIKE_MODE, QUENLOMIR_COMPARE_BROWSER: browserExecutable } = process.env
  if (QUENLOMIR_RENDER_SPIKE !== "1" || QUENLOMIR_SPIKE_MODE !== "export-compare") return options
  if (!browserExecutable || !existsSync(browserExecutable)) {
    throw new Error("Export comparison requires an existing headless-shell")
  }
  return { ...options, browserExecutable }
}
