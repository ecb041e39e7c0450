import { messageOf } from "../../base/common.ts"

const CLOSED_TARGET = /(target|session|page|connection|browser)( has been| was)? (closed|crashed|disconnected)/i

let absorbers = 0

/**
 * When a browser is killed, requests to it fail that nobody waits for any more. For a while they don't end the process.
 * Answers what ends that while.
 */
export function absorbClosedTargets(ms = 10_000): () => void {
  if (!absorbers++) process.on("unhandledRejection", absorb)
  let isOn = true
  const end = () => {
    clearTimeout(timer)
    if (isOn && !--absorbers) process.off("unhandledRejection", absorb)
    isOn = false
  }
  const timer = setTimeout(end, ms).unref()
  return end
}

function absorb(reason: unknown): void {
  if (CLOSED_TARGET.test(messageOf(reason))) return
  if (process.listeners("unhandledRejection").some(listener => listener !== absorb)) return
  // As if nobody listened.
  setImmediate(() => {
    throw reason
  })
}
