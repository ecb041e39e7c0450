// What the workbench hears of the film: where it stands, what the page has used, and what could not be taken over.
import type { ZrHtmlState } from "../../../../contracts/workbench/live-protocol.ts"
import { config, film } from "./film.ts"
import { workbench } from "./real-page.ts"

export const used = new Set<string>()
/**
 * Holds one detail for each code; a later one replaces the earlier.
 */
const diagnostics = new Map<string, string>()
let inferredDuration = 0

export function report(extra: Partial<ZrHtmlState> = {}) {
  const { now, ready, playing, seeking } = film
  // Hints given before the page is ready are not lost: they stay in the map and go out with the
  // first report after it.
  if (!ready) return
  const { fps, durationSeconds, parentOrigin } = config
  const state: ZrHtmlState = {
    type: "zr-html-state",
    seconds: now / 1000,
    playing,
    ready,
    seeking,
    fps,
    durationSeconds,
    ...(inferredDuration > 0 && { inferredDuration }),
    used: [...used],
    diagnostics: [...diagnostics].map(([code, detail]) => ({ code, detail })),
    ...extra,
  }
  workbench.postMessage(state, parentOrigin)
}

export function hint(code: string, detail: string) {
  // The same hint may come with every frame; without this check each would send a message.
  if (diagnostics.get(code) === detail) return
  diagnostics.set(code, detail)
  report()
}

export function inferDuration(seconds: unknown) {
  // The longest length seen stays, even if a timeline shrinks later. NaN and Infinity fail the
  // comparison, as does anything above 86400 seconds.
  if (typeof seconds === "number" && seconds <= 86400) inferredDuration = Math.max(inferredDuration, seconds)
}
