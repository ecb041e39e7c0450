// Commands to the player. Those that come before it listens are kept.

import { type Fields, isRecord } from "../../contracts/values.ts"
import type { LiveCommand } from "../../contracts/workbench/live-protocol.ts"
import { remember } from "./live-memory.ts"
import { trackSeek } from "./live-presentation.ts"
import { heldSeconds } from "./live-state.ts"
import type { LiveHost } from "./live-types.ts"

/**
 * Assigning to `__proto__` in square brackets would replace the object's prototype instead of
 * storing a prop, so the merge skips these names in a patch.
 */
const FORBIDDEN_KEYS = ["__proto__", "prototype", "constructor"]

/**
 * The patch wins, but records on both sides are merged key by key: `{ a: { x: 1 } }` with `{ a: {
 * y: 2 } }` gives `{ a: { x: 1, y: 2 } }`. The base is left unchanged, and a missing side counts
 * as empty.
 */
export function mergePendingProps(base: Fields | undefined, patch: Fields | undefined): Fields {
  const merged = { ...base }
  for (const [key, value] of Object.entries(patch ?? {})) {
    if (FORBIDDEN_KEYS.includes(key)) continue
    const earlier = merged[key]
    merged[key] = isRecord(earlier) && isRecord(value) ? mergePendingProps(earlier, value) : value
  }
  return merged
}

const finite = (value: number | undefined): value is number => Number.isFinite(value)

/**
 * Brings the host's own state up to date first, whether the command is then posted or kept. It
 * works on a copy, so holding the seconds within the film does not alter the caller's command.
 */
export function send(host: LiveHost, command: LiveCommand): void {
  if (host.signal.aborted) return
  const message = { ...command }
  if (finite(message.seekSeconds)) host.position = message.seekSeconds = heldSeconds(host, message.seekSeconds)
  if (finite(message.playFocus)) host.position = message.playFocus = heldSeconds(host, message.playFocus)
  const moves = finite(message.seekSeconds) || finite(message.playFocus)
  if (moves) remember(host)
  // Only seeks, focus playback and actions count here; a change of props, notes or the rectangle
  // leaves the revision alone.
  if (moves || message.action) host.controlRevision++
  if (message.action === "pause") host.playing = host.pendingPlay = false
  if (message.action === "play" || finite(message.playFocus)) {
    host.playing = true
    host.pendingPlay = message.preferSound === true
  }
  if (host.ready) deliver(host, message)
  else keep(host, message)
}

/**
 * Folds commands into one wish per kind: a later value replaces the earlier one, while props are
 * merged scene by scene.
 */
function keep({ pending }: LiveHost, message: LiveCommand): void {
  const { propsPatch, seekSeconds, standsForScene, playFocus, action, loopSelection } = message
  if (propsPatch) {
    pending.props.set(propsPatch.sceneId, mergePendingProps(pending.props.get(propsPatch.sceneId), propsPatch.props))
  }
  // Asks whether the key is there, not for its value, so that an explicit null clears the
  // rectangle and a command without it leaves it alone.
  if ("rect" in message) pending.rect = message.rect
  if ("loopSelection" in message) pending.loopSelection = loopSelection
  if (action) pending.action = action
  // Overwritten by every seek, even with undefined, so that an earlier mark does not cling to a
  // new position.
  if (finite(seekSeconds)) pending.standsForScene = standsForScene
  // An editor that starts clears its loop and repeats the present second; neither cancels the changed stretch.
  const seeksElsewhere = finite(seekSeconds) && seekSeconds !== pending.focus
  if (finite(playFocus)) pending.focus = playFocus
  else if (seeksElsewhere || action || loopSelection) pending.focus = undefined
}

/** Posts what the host itself has decided; it does not count as a command of the viewer. */
export function deliver(host: LiveHost, message: LiveCommand): void {
  const aim = [message.playFocus, message.seekSeconds].find(finite)
  // Compared with undefined because second 0 is a valid aim.
  if (aim !== undefined) {
    host.pendingSeek = { seconds: aim, at: performance.now() }
    if (host.viewing === "after") trackSeek(host, aim)
  }
  // An opaque origin cannot be named as a target, so such a page is addressed with "*".
  host.frame.contentWindow?.postMessage({ type: "zr-live", ...message }, host.info.opaque ? "*" : host.info.origin)
}

/** A viewer who silenced the player keeps it silent. */
export const soundWish = (host: LiveHost) => ({ preferSound: !host.playerMuted })

export const play = (host: LiveHost) => send(host, { action: "play", ...soundWish(host) })
export const pause = (host: LiveHost) => send(host, { action: "pause" })
export const seek = (host: LiveHost, seekSeconds: number) => send(host, { seekSeconds })
