// The live player's own server does not exist yet: what other rooms ask of it answers truly or says so.
import { DESKTOP_PAGE_ORIGIN } from "../../contracts/app-constants.ts"
import { missingFeature } from "../base/messages/missing-feature.ts"

export { themeableScenes } from "./themeable-scenes.ts"

export interface LiveSession {
  url: string
  origin: string
  session: string
  revision: number
  hot?: boolean
  unchanged?: boolean
  audioOnly?: boolean
}

export interface LivePlayerServer {
  origin: string
  register(work: Record<string, unknown>): Promise<LiveSession> | LiveSession
  registerHtml(work: Record<string, unknown>): Promise<object> | object
  close(): Promise<void> | void
}

export const startLivePlayerServer: () => Promise<LivePlayerServer> = missingFeature("即时播放")

/** Pages that may embed the player: the workbench on this machine, by exactly the origin that browsers report. */
export function isLoopbackOrigin(origin: unknown): origin is string {
  if (origin === "quenlomir://app" || origin === DESKTOP_PAGE_ORIGIN) return true
  if (typeof origin !== "string" || !/^http:\/\/(127\.0\.0\.1|localhost)(:\d+)?$/.test(origin)) return false
  return URL.canParse(origin) && new URL(origin).origin === origin
}

/** A song work: its one sound is the whole song. */
export function isSoundtrackProject({ timelineAudioSrc }: { timelineAudioSrc?: unknown }, jobId: string): boolean {
  return timelineAudioSrc === `jobs/${jobId}/soundtrack.wav`
}
