// The browser of one supervised session: a process group of its own, windows of the desktop application, or a page lent
// by a smoke test.
import {
  closeRendererBrowser,
  holdFrameProxy,
  isElectronRenderer,
  openRendererBrowser,
  type RenderBrowser,
  type RenderSessionOptions,
} from "../renderer/electron-renderer.ts"
import type { SmokeLease } from "../smoke/scene-smoke-browser.ts"
import { groupMembers, killGroup, processRows, removeProfile, untilGroupEnds } from "./browser-group.ts"
import { closeWaysOutOf } from "./closed-ways.ts"
import { lockNavigation } from "./navigation-lock.ts"
import { isAllowedExternalHttpsUrl } from "./network-policy.ts"
import type { PageProbes } from "./probe/page-probe.ts"
import { createRenderNetworkAudit, installRenderNetworkGuard } from "./render-network-guard.ts"
import type { SceneServer } from "./scene-server.ts"

export type SessionBrowserOptions = Pick<RenderSessionOptions, "browserExecutable" | "chromiumOptions" | "logLevel"> & {
  /** A page of the smoke test's browser in place of a browser of the session's own. */
  smokeLease?: SmokeLease | null
  /**
   * Off when left out. When on, allowed external https addresses may load too, and the session
   * gets an audit and a request guard in place of the navigation lock.
   */
  externalNetwork?: boolean
}

/**
 * Known only for a browser that was seen leading its own process group. `members` is the count
 * taken at opening and is not kept up to date.
 */
type OwnGroup = { pgid: number; members: number }

export type SessionBrowser = Awaited<ReturnType<typeof openSessionBrowser>>

type Watchers = { probes: PageProbes; onNavigation(address: string, sceneId: string | null): void }

/**
 * Holds the frame proxy, tells the server its port, then opens or borrows a browser, and hands
 * back the means to end it. Ending the browser and releasing the network are separate calls:
 * neither `kill` nor `close` gives back the proxy or the guards, so `releaseNetwork` has to be
 * called as well.
 */
export async function openSessionBrowser(options: SessionBrowserOptions & Watchers, server: SceneServer) {
  const { smokeLease, externalNetwork = false, onNavigation, probes } = options
  const { origin, serveUrl } = server
  const backend = isElectronRenderer() ? "electron-offscreen" : undefined
  const network = externalNetwork ? createRenderNetworkAudit() : undefined
  const guards: { close(): Promise<void> }[] = []
  // Comes first because its port goes into the server's policy, the network guard and the options
  // of the browser.
  const frameProxy = await holdFrameProxy()
  const { port: frameProxyPort } = frameProxy
  const csp = server.setFrameProxyPort(frameProxyPort)

  // Sets the limits of a browser by replacing two of its members, so it has to run before a page
  // is opened through `newPage`; pages opened earlier would have neither the closed ways nor the
  // probes.
  const guard = async (browser: RenderBrowser) => {
    browser.mayLoad = address =>
      (URL.canParse(address) && new URL(address).href.startsWith(serveUrl)) ||
      (externalNetwork && isAllowedExternalHttpsUrl(address))
    const { newPage } = browser
    browser.newPage = async () => {
      const page = await newPage()
      // The page is handed out once both steps have succeeded. If either fails, `newPage` rejects
      // and the caller gets no half-prepared page.
      await Promise.all([closeWaysOutOf(page), probes.add(page)])
      return page
    }
    if (network) guards.push(await installRenderNetworkGuard(browser, { serveUrl, frameProxyPort }, network))
    // The desktop's windows refuse by themselves to go elsewhere.
    else if (!backend) lockNavigation(browser, onNavigation)
  }
  const openOwn = () => {
    const { browserExecutable, chromiumOptions = {}, logLevel = "error" } = options
    const proxies = ["127.0.0.1", "localhost"].map(host => `http://${host}:${frameProxyPort}`)
    return openRendererBrowser("chrome", {
      ...(browserExecutable != null && { browserExecutable }),
      chromiumOptions,
      logLevel,
      ...(network && { externalNetwork: true }),
      quenlomirConfigureBrowser: guard,
      ...(backend && { quenlomirOrigin: origin, port: frameProxyPort, quenlomirOrigins: [origin, ...proxies] }),
    })
  }

  // Decides whether there is a process group to look up, a profile to remove and further browsers
  // to end. Desktop windows and a lent browser belong to somebody else's process.
  const isOwnProcess = !backend && !smokeLease
  const open = async () => {
    const browser = smokeLease?.browser ?? (await openOwn())
    // A lent browser is already running and does not pass through `openOwn`, which hands `guard`
    // over as a hook, so it is guarded by hand here.
    if (smokeLease) await guard(browser)
    // If the process table cannot be searched, the browser just opened is closed before the error
    // goes on, since nobody else holds it yet.
    const group = isOwnProcess ? await groupOf(browser).catch(afterClosing(browser)) : null
    return { browser, group }
  }
  // A failed opening leaves the caller without an object to call `releaseNetwork` on, so the proxy
  // is given back here.
  const { browser, group } = await open().catch(async error => {
    await frameProxy.close()
    throw error
  })
  const profile = isOwnProcess ? browser.userDataDir : undefined

  return {
    browser,
    backend,
    network,
    frameProxyPort,
    csp,
    group,
    profile,

    /** Not asked to close: a page in a loop answers nobody. Times are counted from the call. */
    async kill() {
      const startedAt = performance.now()
      const passed = () => Math.round(performance.now() - startedAt)
      // Null means that a step did not apply or was not reached, which differs from a measured 0.
      const end = {
        killedMs: null as number | null,
        reapedMs: null as number | null,
        membersRemaining: null as number | null,
        strayBrowsersKilled: 0,
        profileRemoved: null as boolean | null,
      }
      if (smokeLease) {
        await smokeLease.close(true)
        return end
      }
      if (group) {
        if (killGroup(group.pgid)) end.killedMs = passed()
        end.membersRemaining = await untilGroupEnds(group.pgid)
        // Stays null while members of the group remain, so a time here means that the wait ended
        // with none left.
        if (!end.membersRemaining) end.reapedMs = passed()
      }
      if (isOwnProcess) end.strayBrowsersKilled = killFurtherBrowsers(browser)
      await closeRendererBrowser(browser).catch(() => {})
      // Comes after the processes have been ended, because a running browser still writes to its
      // profile.
      end.profileRemoved = await removeProfile(profile)
      return end
    },

    // The orderly end: it sends no signal itself, but waits for the group and reports how many
    // members are left, or null where no group is known.
    async close() {
      await closeRendererBrowser(browser).catch(() => {})
      const membersRemaining = group ? await untilGroupEnds(group.pgid) : null
      return { membersRemaining, profileRemoved: await removeProfile(profile) }
    },

    async releaseNetwork() {
      // One release that fails does not keep the others from being tried.
      await Promise.allSettled([...guards, frameProxy].map(one => one.close()))
    },
  }
}

const afterClosing = (browser: RenderBrowser) => async (error: unknown) => {
  await closeRendererBrowser(browser).catch(() => {})
  throw error
}

/** The engine starts a browser as leader of its group. Where no process table is to be had, nothing is signalled. */
async function groupOf({ pid }: RenderBrowser): Promise<OwnGroup | null> {
  const rows = await processRows()
  // Signalling a group reaches all its members. With pid 500 in group 500 the browser leads; with
  // pid 500 in group 320 the group is another's, and null keeps it from being signalled.
  const isLeader = rows.some(row => row.pid === pid && row.pgid === pid)
  return isLeader && pid ? { pgid: pid, members: groupMembers(rows, pid) } : null
}

/** Browsers that the engine opened for this session besides the first. Those of other sessions live on. */
function killFurtherBrowsers(first: RenderBrowser): number {
  const family = [...(first.quenlomirOptions?.quenlomirFamily ?? [])]
  // The filter does the killing as it counts: a browser without a pid is passed over, and one
  // counts when `killGroup` reports success for its pid taken as the group's number.
  return family.filter(browser => browser !== first && browser.pid && killGroup(browser.pid)).length
}
