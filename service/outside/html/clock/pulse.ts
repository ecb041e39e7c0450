// Tells the workbench every second that the page is free, so that one that hangs is seen.
import type { ZrHtmlPulse } from "../../../../contracts/workbench/live-protocol.ts"
import { config, film } from "./film.ts"
import { real, workbench } from "./real-page.ts"

const PULSE_MS = 1000
const AWAITED_MS = 8000

/** When the page was last free, and how often scripts have asked for the time since. */
let free = { at: real.now(), reads: 0 }

const tell = (pulse: Omit<ZrHtmlPulse, "type">) =>
  workbench.postMessage({ type: "zr-html-pulse", ...pulse } satisfies ZrHtmlPulse, config.parentOrigin)

export function pulse() {
  free = { at: real.now(), reads: 0 }
  tell({})
  real.timeout(pulse, PULSE_MS)
}

/**
 * Here time stands still while a script runs, so one that waits for it in a loop would never end, and no message
 * leaves the page before it does. The error ends it shortly before the workbench gives the page up.
 */
export function readClock(): number {
  if (++free.reads % 1000 === 0 && real.now() - free.at > AWAITED_MS) {
    free = { at: real.now(), reads: 0 }
    tell({ awaitsClock: true })
    throw new Error("This script waits in a loop for time to pass")
  }
  return film.now
}
