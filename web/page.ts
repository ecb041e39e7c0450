// What the files of the workbench page share beyond the open work. Nobody keeps a copy of a field over an `await`.
import type { FocusEvent } from "../contracts/work/job-event-types.ts"
import type { WorkbenchState } from "./common/workbench-state.ts"

export const page = {
  /** Read again at every poll. */
  state: null as WorkbenchState | null,
  /** By work: the one-line videos of this page whose time to the first playback is still to be reported. */
  descriptionSubmissions: new Map<string, { startedAt: number; elapsedSeconds?: number; sending?: boolean }>(),
  /** Works whose saved changes are not in the picture yet. */
  pictureUpdates: new Set<string>(),

  /** A request to play a work, served once. */
  liveDeepLink: null as string | null,
  liveDeepLinkSeconds: null as number | null,
  deepLinkNote: null as string | null,
  /** By work: the latest focus that waits to be served. */
  pendingFocus: new Map<string, Partial<FocusEvent>>(),
}

/**
 * `works`: what the lists say of any work. `work`: the record of the open one. `view`: which view is shown.
 * `accounts`: who can write a new video. `look`: what the user tries out in the player.
 */
type Change = "works" | "work" | "view" | "accounts" | "look"

const changes = new EventTarget()

/** For those further up who draw it: whoever changes something needs to know none of them. */
export const tell = (change: Change): void => void changes.dispatchEvent(new Event(change))
export const onChange = (change: Change, draw: () => void): void => changes.addEventListener(change, draw)
