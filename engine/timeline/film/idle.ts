import { flushSync } from "react-dom"
import type { Root } from "react-dom/client"

/** Lets everything run that is already queued. Unlike a timer it is never slowed down in a page behind others. */
export function turn(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

/**
 * Whether React has updates to draw: state set in effects or by promises, transitions, retries. React has no public
 * question for it; its root's record of pending work is one number that is 0 when all is drawn.
 */
export function hasPendingWork(root: Root): boolean {
  const { _internalRoot: record } = root as unknown as { _internalRoot?: { pendingLanes?: number } }
  return !!record?.pendingLanes
}

export function flush(): void {
  flushSync(() => {})
}
