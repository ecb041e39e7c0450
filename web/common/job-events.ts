// How the page hears of changes: events as they happen, and a poll for those that were lost.

import { isRecord } from "../../contracts/values.ts"
import { JOB_EVENT_TYPES, type JobEvent } from "../../contracts/work/job-event-types.ts"
import type { PageBridge } from "../../contracts/workbench/routes.ts"
import { desktopBridge } from "./desktop-bridge.ts"

export { JOB_EVENT_TYPES }

const POLL_MS = 2200

/**
 * Lets through a record with a listed type and an id of 1 to 100 word characters or hyphens: `w-1`
 * passes, `../x` gives undefined.
 */
export function jobEvent(value: unknown): JobEvent | undefined {
  if (!isRecord(value) || !JOB_EVENT_TYPES.some(type => type === value.type)) return undefined
  return typeof value.jobId === "string" && /^[\w-]{1,100}$/.test(value.jobId) ? (value as JobEvent) : undefined
}

export function subscribeJobEvents(
  onEvent: (event: JobEvent) => void,
  { bridge = desktopBridge() }: { bridge?: Pick<PageBridge, "subscribe"> } = {},
): () => void {
  const deliver = (value: unknown) => {
    const event = jobEvent(value)
    if (event) onEvent(event)
  }
  // The bridge wins over the event stream. With neither, nothing is delivered and the function for
  // stopping does nothing.
  if (bridge) return bridge.subscribe(deliver)
  if (typeof EventSource === "undefined") return () => {}
  // The stream and the reports of use carry the same random id, which ties both to this page.
  const query = `?page=${crypto.randomUUID()}`
  const source = new EventSource(`/api/events${query}`)
  source.onmessage = ({ data }) => deliver(parsed(data))
  const stopTelling = whenUsed(() => fetch(`/api/events/used${query}`, { method: "POST" }).catch(() => {}))
  return () => {
    source.close()
    stopTelling()
  }
}

/** A work that is opened from outside is shown in the page that the user had last. */
function whenUsed(tell: () => unknown): () => void {
  // One abort removes all three listeners.
  const lifetime = new AbortController()
  const { signal } = lifetime
  window.addEventListener("focus", tell, { signal })
  window.addEventListener("pointerdown", tell, { capture: true, signal })
  // Tells only when the page comes into view, not when it is hidden.
  document.addEventListener("visibilitychange", () => document.hidden || tell(), { signal })
  return () => lifetime.abort()
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // Undefined is no record, so `jobEvent` drops a malformed message instead of the handler
    // throwing.
    return undefined
  }
}

/** Reads never overlap, and a hidden page makes none. Answers the function that stops it. */
export function visiblePolling(refreshNow: () => Promise<unknown>, onVisible?: () => void): () => void {
  let isReading = false
  async function tick() {
    if (document.hidden || isReading) return
    isReading = true
    // A rejection becomes its text here, so the flag is cleared after a failed read too and the
    // next tick can try again. Success gives an empty text, which hides the line.
    const failure = await refreshNow().then(
      () => "",
      error => String(error.message),
    )
    isReading = false
    const line = document.getElementById("serviceStatus")
    if (!line) return
    if (line.textContent !== failure) line.textContent = failure
    line.hidden = !failure
  }
  function onVisibility() {
    if (document.hidden) return
    // The caller's hook runs before the read, which starts at once instead of waiting up to 2200
    // ms for the timer.
    onVisible?.()
    void tick()
  }
  const timer = setInterval(tick, POLL_MS)
  document.addEventListener("visibilitychange", onVisibility)
  // A read that is under way is not cancelled: it still finishes and writes its status line.
  return () => {
    clearInterval(timer)
    document.removeEventListener("visibilitychange", onVisibility)
  }
}
