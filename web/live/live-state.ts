// Small questions about a session that several of its parts ask.

import { stillFrame } from "../../contracts/film/still-frame.ts"
import type { LiveSessionAnswer } from "../../contracts/workbench/live-protocol.ts"
import type { LiveChoice, LiveHost } from "./live-types.ts"

export const OWN_COLOURS = "original"

export function heldSeconds({ info }: Pick<LiveHost, "info">, seconds: number): number {
  return Math.max(0, Math.min(info.durationSeconds - 1 / info.fps, seconds))
}

/** Where a film waits of which nobody has asked for a second. */
export function coverSeconds({ segments, fps }: LiveSessionAnswer): number {
  const [first, second] = segments
  const frame = (seconds: number) => Math.round(seconds * fps)
  return first ? stillFrame(frame(first.start), frame(first.end), frame(second?.start ?? first.end)) / fps : 0
}

export const sameFrame = ({ info }: LiveHost, a: number, b: number) => Math.abs(a - b) <= 0.5 / info.fps + 1e-6

export const isLive = (host: LiveHost) => !host.signal.aborted && host.options.isCurrent?.() !== false

/** The narration files of an earlier picture may be overwritten already, so only pictures are compared. */
export const narrationMuted = (host: LiveHost) => host.viewing === "before" || host.state.muted

/** Whether the work itself, as it is saved, goes without a voice. */
export function savedMute({ info, job, configuredNarration }: LiveHost): boolean {
  return !info.soundtrack && (job.settings?.voiceMuted === true || (info.narration && !configuredNarration))
}

export function lookOf({ paletteId, state }: LiveHost): LiveChoice {
  return { palette: paletteId, voice: !state.muted, playbackRate: state.playbackRate }
}

export function lookChanged(host: LiveHost): boolean {
  return host.paletteId !== OWN_COLOURS || host.state.playbackRate !== 1 || host.state.muted !== savedMute(host)
}

export const pressedTheme = ({ info, paletteId }: LiveHost) => info.palettes.find(({ id }) => id === paletteId)?.theme

export const triedTheme = (host: LiveHost) => (host.paletteId === OWN_COLOURS ? undefined : pressedTheme(host))
