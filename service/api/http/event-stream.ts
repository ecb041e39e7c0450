// What changes in the works folder, told to a page for as long as it listens.
import type { ServerResponse } from "node:http"
import type { JobEvent } from "../../../contracts/work/job-event-types.ts"
import { jobEvents, sseMessage } from "../../opening/job-events.ts"

const PING_MS = 25_000
/** A page that has stopped reading (a sleeping tab) connects again when it wakes. */
const MAX_UNREAD_BYTES = 1_000_000

/** Every page by its own name, and whether it listens. The one that the user has had last stands at the end. */
const pages = new Map<string, boolean>()

export function pageUsed(page: string): void {
  const isListening = pages.get(page)
  if (isListening === undefined) return
  pages.delete(page)
  pages.set(page, isListening)
}

/** Only one page shows what it is asked to open: the others may be in the middle of something else. */
function forPage(event: JobEvent, page: string): JobEvent {
  if (event.type !== "focus" || !event.openPreview) return event
  const last = [...pages].findLast(([, isListening]) => isListening)?.[0]
  return last === page ? event : { ...event, elsewhere: true }
}

/** A page that gives its name counts among those that can show a work. */
export function streamEvents(response: ServerResponse, { job, page }: { job?: string; page?: string }): void {
  if (page) pages.set(page, true)
  response.writeHead(200, {
    "Content-Type": "text/event-stream; charset=utf-8",
    "Cache-Control": "no-cache, no-transform",
    Connection: "keep-alive",
  })
  const send = (text: string) => {
    response.write(text)
    if (response.writableLength > MAX_UNREAD_BYTES) response.destroy()
  }
  send("retry: 3000\n\n")
  const unsubscribe = jobEvents().subscribe(event => {
    if (!job || event.jobId === job) send(sseMessage(page ? forPage(event, page) : event))
  })
  const ping = setInterval(send, PING_MS, ": ping\n\n")
  response.once("close", () => {
    clearInterval(ping)
    unsubscribe()
    if (page) pages.set(page, false)
  })
}
