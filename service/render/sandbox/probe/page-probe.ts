// What a render page does not say of itself: how much time it has really had, and whose code is running in it. Its lines
// name the scene that is being drawn, but a timer or a clean-up of another one may be what never comes back.
import { setTimeout as delay } from "node:timers/promises"
import type { RenderPage } from "../../renderer/electron-renderer.ts"
import { EVENT_LINE } from "../scene-watch.ts"
import { processorShare, startPageClock } from "./page-clock.ts"

/** A page stops at its next statement, unless it is inside the browser's own code. */
const PAUSE_PATIENCE_MS = 1000

type PageProbe = Awaited<ReturnType<typeof probePage>>
export type PageProbes = ReturnType<typeof pageProbes>

/** The probes of one session's pages. A debugger makes every frame a little slower, so not every film gets one. */
export function pageProbes({ withDebugger }: { withDebugger: boolean }) {
  const probes = new Set<PageProbe>()
  const named = new Map<string, PageProbe>()
  return {
    async add(page: RenderPage) {
      const probe = await probePage(page, withDebugger, name => named.has(name) || named.set(name, probe))
      probes.add(probe)
      void page.closed.then(() => probes.delete(probe))
    },
    /** By the name that a page gives itself in its lines. Also a closed one, whose time goes on like anybody's. */
    of: (name: string) => named.get(name),
    all: () => [...probes],
    tick() {
      const share = processorShare()
      for (const probe of probes) probe.tick(share)
    },
  }
}

async function probePage(page: RenderPage, withDebugger: boolean, onName: (name: string) => void) {
  const { cdp } = page
  const scenes = new Map<string, string>()
  let onPause: ((sceneId: string | null) => void) | undefined

  cdp.on("Debugger.scriptParsed", ({ scriptId, url }) => {
    const sceneId = URL.canParse(url) && new URL(url).searchParams.get("scene")
    if (sceneId) scenes.set(scriptId, sceneId)
  })
  cdp.on("Debugger.paused", ({ callFrames }: { callFrames: { location: { scriptId: string } }[] }) => {
    onPause?.(callFrames.map(({ location }) => scenes.get(location.scriptId)).find(Boolean) ?? null)
    cdp.send("Debugger.resume").catch(() => {})
  })
  const [clock] = await Promise.all([
    startPageClock(page),
    // A page in a loop cannot be given a debugger any more. Where there is none, its lines are all that is known.
    withDebugger && cdp.send("Debugger.enable").catch(() => {}),
    withDebugger && cdp.send("Debugger.setBreakpointsActive", { active: false }).catch(() => {}),
  ])

  let name = ""
  let wentOnAt = 0
  let closedAt: number | undefined
  void page.closed.then(() => {
    closedAt = performance.now()
  })
  cdp.on("Runtime.consoleAPICalled", ({ args: [line] }) => {
    if (typeof line?.value !== "string" || !line.value.startsWith(EVENT_LINE)) return
    if (!line.value.includes('"type":"pulse"')) {
      wentOnAt = clock.now()
      clock.wentOn()
    }
    // Its first line comes before any scene could write one. Work that is told under a further name has its clock too.
    const told = /"page":"([^"]*)"/.exec(line.value)?.[1] ?? ""
    name ||= told
    onName(told)
  })

  return {
    name: () => name,
    tick: clock.tick,
    now: () => clock.now() + (closedAt === undefined ? 0 : performance.now() - closedAt),
    /** For how long the page has been in one task in which no frame and no step of work began or ended. */
    blockedFor() {
      const { own, wall } = clock.occupiedFor()
      return { own: Math.min(own, clock.now() - wentOnAt), wall }
    },

    /** The scene whose code the page is in, if it is in the middle of something. */
    async runningScene(): Promise<string | null> {
      if (!withDebugger || !clock.occupiedFor().own) return null
      const paused = new Promise<string | null>(resolve => {
        // Had it got free meanwhile, it would have stopped at whatever came next.
        onPause = sceneId => resolve(clock.occupiedFor().own ? sceneId : null)
        cdp.send("Debugger.pause").catch(() => resolve(null))
      })
      return Promise.race([paused, delay(PAUSE_PATIENCE_MS, null, { ref: false })])
    },
  }
}
