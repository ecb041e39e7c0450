// The page's two ends of its line to the workbench.
import type { LiveReport } from "../contracts/workbench/live-protocol.ts"
import { page } from "./page-globals.ts"

// Taken before any scene runs, and never from a record that is loaded later.
const parentOrigin = page.__zrLive?.parentOrigin
const host = typeof window === "undefined" || window.parent === window ? null : window.parent

export function sendState(report: LiveReport): void {
  if (parentOrigin) host?.postMessage({ type: "zr-live-state", ...report }, parentOrigin)
}

/** Who has sent a command to the player; nothing for any other message or sender. Scene code counts as local. */
export function senderOf({ source, origin, data }: MessageEvent): "parent" | "local" | undefined {
  if (data?.type !== "zr-live") return undefined
  if (source === window && origin === window.origin) return "local"
  return host && source === host && origin === parentOrigin ? "parent" : undefined
}
