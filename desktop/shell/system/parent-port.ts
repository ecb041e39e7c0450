// Loaded first in a utility process: gives it the port to the application, and ends it when the application is gone.
import { liveTaskChildren, signalEntry } from "../../../service/base/processes/process-tree.ts"

const parentPort = {
  on(_: "message", listener: (event: { data: unknown }) => void): void {
    process.on("message", data => listener({ data }))
    process.channel?.ref()
  },
  postMessage: (message: unknown) => void process.send?.(message, undefined, undefined, () => {}),
}
Object.assign(process, { parentPort })

function endWithApplication(): void {
  try {
    for (const entry of liveTaskChildren()) signalEntry(entry, "SIGKILL")
  } finally {
    process.exit(1)
  }
}
if (!process.connected) endWithApplication()
process.once("disconnect", endWithApplication)
// Only somebody who listens keeps the process alive.
process.channel?.unref()
