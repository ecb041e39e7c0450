// Talking to a preview player's frame. Scene code runs in it too, so what it reports is only ever shown.

import { type Fields, isRecord } from "../../contracts/values.ts"
import type { LiveCommand, LiveSessionAnswer } from "../../contracts/workbench/live-protocol.ts"

type Session = Pick<LiveSessionAnswer, "origin" | "opaque">

export const playerSandbox = ({ opaque }: Session) => (opaque ? "allow-scripts" : "allow-scripts allow-same-origin")

export function commandPlayer(frame: HTMLIFrameElement, { opaque, origin }: Session, command: LiveCommand): void {
  frame.contentWindow?.postMessage({ type: "zr-live", ...command }, opaque ? "*" : origin)
}

/** Nothing for a message of another window, origin or type. */
export function playerReport(event: MessageEvent, frame: HTMLIFrameElement, session: Session): Fields | undefined {
  if (event.source !== frame.contentWindow || event.origin !== (session.opaque ? "null" : session.origin)) return
  return isRecord(event.data) && event.data.type === "zr-live-state" ? event.data : undefined
}
