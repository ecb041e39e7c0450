// Reads the service's state. What the page makes of it lies further up, and is handed over at the start.

import { byId, showText } from "./common/elements.ts"
import { api } from "./common/page-api.ts"
import type { WorkbenchState } from "./common/workbench-state.ts"
import { page } from "./page.ts"
import { browserStateUrl } from "./samples/sample-locale.ts"

/** `isNewest` says whether no later read has been answered since. */
type Follower = (requests: typeof page.pendingFocus, isNewest: () => boolean) => Promise<void>

/** A compile writes several files within a moment. */
const GATHER_MS = 25

let follow: Follower | undefined
let isScheduled = false
let readsBegun = 0
let newestRead = 0

export function followState(follower: Follower): void {
  follow = follower
}

export function readState(): Promise<WorkbenchState> {
  return api(browserStateUrl())
}

/** Every state read after the first. Resolves once the page has followed it. */
export async function refresh(): Promise<void> {
  // A request that arrives during the read is left to the next one: this answer may be older than its compile.
  const requests = new Map(page.pendingFocus)
  const read = ++readsBegun
  const state = await readState()
  if (read < newestRead) return
  newestRead = read
  page.state = state
  await follow?.(requests, () => read === newestRead)
}

export function scheduleEventRefresh(): void {
  if (isScheduled) return
  isScheduled = true
  setTimeout(() => {
    isScheduled = false
    refresh().catch(error => showText(byId("serviceStatus"), error.message))
  }, GATHER_MS)
}
