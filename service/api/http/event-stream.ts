// What changes in the works folder, told to a page for as long as it listens.
import type { ServerResponse } from "node:http"
import { jobEvents, sseMessage } from "../../opening/job-events.ts"

const PING_MS = 25_000
/** A page that has stopped reading (a sleeping tab) connects again when it wakes. */
const MAX_UNREAD_BYTES = 1_000_000

export function streamEvents(response: ServerResponse, jobId?: string): void {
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
    if (!jobId || event.jobId === jobId) send(sseMessage(event))
  })
  const ping = setInterval(send, PING_MS, ": ping\n\n")
  response.once("close", () => {
    clearInterval(ping)
    unsubscribe()
  })
}
