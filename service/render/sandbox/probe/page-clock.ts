// A page's own time: it runs as the clock on the wall does while the page computes or has nothing to do, and hardly at
// all while the page waits for a processor. Scenes are judged by it, so that a busy machine is held against none.
import { readFileSync } from "node:fs"
import { availableParallelism, loadavg } from "node:os"
import type { RenderPage } from "../../renderer/electron-renderer.ts"

/** A page that neither computes nor answers may also wait for a graphics process in a loop, which must end one day. */
const SLOWEST_PACE = 0.1
/** What happened between two looks that lie further apart is not known: this process did not run, or the machine slept. */
const LONGEST_STEP_MS = 250

type PageClock = {
  now(): number
  /** For how long the page has been occupied with one and the same task, by its own clock and by that on the wall. */
  occupiedFor(): { own: number; wall: number }
  /** The page has begun or ended something. While it keeps doing so, it is spared all questions. */
  wentOn(): void
  /** Moves it on; to be called several times a second. `share` is that of `processorShare`. */
  tick(share: number): void
}

export async function startPageClock({ cdp }: Pick<RenderPage, "cdp">): Promise<PageClock> {
  let isMeasured = await cdp.send("Performance.enable").then(
    () => true,
    () => false,
  )
  let time = 0
  let tickedAt = performance.now()
  let askedAt = { own: 0, wall: 0 }
  let computed = 0
  let counted = 0
  let hasGoneOn = false

  // Answered between two tasks of the page.
  const turn = oneAtATime(async () => {
    askedAt = { own: time, wall: performance.now() }
    await cdp.send("Runtime.getIsolateId").catch(() => {})
  })
  // Answered also in the middle of a script.
  const measure = oneAtATime(async () => {
    const answer = await cdp.send("Performance.getMetrics").catch(() => null)
    const seconds = answer?.metrics?.find(({ name }: { name: string }) => name === "ThreadTime")?.value
    // A page that has crashed waits for nothing.
    isMeasured = seconds !== undefined
    if (isMeasured) computed = seconds * 1000
  })

  return {
    now: () => time,
    occupiedFor: () =>
      turn.isUnderWay() ? { own: time - askedAt.own, wall: performance.now() - askedAt.wall } : { own: 0, wall: 0 },
    wentOn() {
      hasGoneOn = true
    },
    tick(share) {
      const now = performance.now()
      const passed = Math.min(now - tickedAt, LONGEST_STEP_MS)
      // What an idle page waits for, its module or a picture, needs a processor as well.
      const pace = turn.isUnderWay() ? SLOWEST_PACE : Math.max(SLOWEST_PACE, share)
      time += isMeasured ? Math.max(passed * pace, Math.min(computed - counted, LONGEST_STEP_MS)) : passed
      counted = computed
      tickedAt = now
      if (!hasGoneOn) {
        turn.ask()
        measure.ask()
      }
      hasGoneOn = false
    },
  }
}

function oneAtATime(question: () => Promise<void>) {
  let isUnderWay = false
  return {
    isUnderWay: () => isUnderWay,
    ask() {
      if (isUnderWay) return
      isUnderWay = true
      void question().finally(() => {
        isUnderWay = false
      })
    },
  }
}

/** How much of a processor a thread gets that wants one now, up to 1. */
export function processorShare(): number {
  return Math.min(1, availableParallelism() / Math.max(1, threadsThatWantOne()))
}

function threadsThatWantOne(): number {
  try {
    // The averages are a minute late; Linux also tells the number of this moment.
    return Number.parseInt(readFileSync("/proc/loadavg", "latin1").split(" ")[3], 10) || 1
  } catch {
    return loadavg()[0]
  }
}
