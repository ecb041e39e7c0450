// What the session's scripts leave on the page before the player's own runs.
import type { LiveBoot } from "../contracts/workbench/live-protocol.ts"

type Stage = "preload:start" | "preload:end" | "project:loaded" | "reload:received" | "react:update" | "react:mount"

export const page = globalThis as {
  __zrLive?: LiveBoot
  __zrPlayerI18n?: { readonly locale: string; t(key: string): string }
  /** Set by whoever measures the page. */
  __zrPreviewTrace?: (stage: Stage) => void
}

export const trace = (stage: Stage) => page.__zrPreviewTrace?.(stage)
