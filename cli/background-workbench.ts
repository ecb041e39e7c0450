// The workbench that `sorvane open` leaves behind. Nobody has a terminal to end it in: it goes when its last page has.
import type { AddressInfo } from "node:net"
import { startServer } from "../service/api/http/server.ts"
import { jobService } from "../service/tasks/job-service.ts"

/** Long enough for an address that was printed to be pasted, and for a tab that the browser put to sleep to wake. */
const IDLE_MS = 30 * 60_000
const LOOK_EVERY_MS = 30_000

const { httpServer } = await startServer({ port: 0 })
let unanswered = 0
let neededAt = performance.now()

// An open page holds the stream of events open.
httpServer.on("request", (_, response) => {
  unanswered++
  response.once("close", () => {
    unanswered--
    neededAt = performance.now()
  })
})
setInterval(() => {
  if (unanswered || jobService.queued.size) neededAt = performance.now()
  else if (performance.now() - neededAt > IDLE_MS) httpServer.close(() => process.exit(0))
}, LOOK_EVERY_MS)

process.send?.((httpServer.address() as AddressInfo).port)
