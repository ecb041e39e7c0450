// Where the page's film stands. Times are milliseconds of the film.
import type { HyperframesRuntime } from "../hyperframes-clock.ts"

export type ClockConfig = {
  parentOrigin: string
  fps: number
  durationSeconds: number
  compositionNonce?: string
  runtime?: HyperframesRuntime
}

declare const given: ClockConfig

export const config = given
export const END = given.durationSeconds * 1000
export const STEP = 1000 / given.fps
export const EPOCH = Date.UTC(2026, 0, 1)
export const TOLERANCE = 0.000001

export const film = {
  now: 0,
  ready: false,
  playing: false,
  seeking: false,
  target: 0,
  /** Whether a timer or frame callback of the page has run. */
  hasCalledBack: false,
  /** The browser's time and the film's when it last began to play. */
  anchor: { real: 0, virtual: 0 },
}

export const clamp = (value: number, highest: number) => Math.min(Math.max(value, 0), highest)
export const frameOf = (time: number) => Math.floor((time + TOLERANCE) / STEP)
