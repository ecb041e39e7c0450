// The film's clock, colours and curves. Every time in the film is a bar `b` of the music, counted from its first beat.
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties } from "react"

export const W = 1920
export const H = 1080

export const INK = "#15241E"
export const DEEP = "#08100D"
export const PAPER = "#F2F3EF"
export const LIME = "#C9F65A"
export const MUTE = "#8FA39A"
export const WARM = "#FFE9BF"

/** The brand mark's play key, on the mark's square of 100 units. */
export const MARK_PLAY = { x: 64.5, cy: 73.5, h: 22.75 }
export const PLAY_ROUNDING = 2.73

export const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
export const inCubic = (x: number) => clamp(x) ** 3
export const lerp = (a: number, b: number, t: number) => a + (b - a) * t

export function inOut(x: number): number {
  const t = clamp(x)
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
}

export function rgba(hex: string, alpha: number): string {
  const digits = hex.replace(/^#/, "")
  const [r, g, b] = [0, 2, 4].map(at => Number.parseInt(digits.slice(at, at + 2), 16))
  return `rgba(${r},${g},${b},${alpha})`
}

const BEAT_WEIGHTS = [0.65, 0.8, 0.5, 1]

/** The drum: peaks on every beat, most on the fourth, and dies away at once. */
export function kick(b: number, beatSec: number): number {
  const beat = Math.floor(4 * b)
  return BEAT_WEIGHTS[((beat % 4) + 4) % 4] * Math.exp((-(4 * b - beat) * beatSec) / 0.12)
}

/** Where a scene's frame lies in the whole film. */
export function filmClock({ frame, fps, params }: SceneInput) {
  const grid = (params.grid ?? {}) as { beat0?: unknown; beat?: unknown }
  const beatSec = Number(grid.beat ?? 0.42858)
  const startFrame = Number(params.startFrame ?? 0)
  const gf = startFrame + frame
  return { startFrame, gf, beatSec, b: (gf / fps - Number(grid.beat0 ?? 0.4198)) / (4 * beatSec) }
}

export const textOr = (value: unknown, fallback: string) => (typeof value === "string" && value ? value : fallback)

export const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

export const place = (left: number, top: number): CSSProperties => ({ position: "absolute", left, top })

/** One line in the middle of the stage. */
export const centred = (top: number): CSSProperties => ({
  ...place(0, top),
  width: W,
  textAlign: "center",
  whiteSpace: "pre",
})

/** Fades in while it comes up from `distance` pixels below. */
export const risen = (q: number, distance: number): CSSProperties => ({
  opacity: q,
  transform: `translateY(${(1 - q) * distance}px)`,
})

/** The same for a piece of a line, which comes from 0.3 of its size below. */
export const raised = (q: number): CSSProperties => ({
  display: "inline-block",
  opacity: q,
  transform: `translateY(${0.3 * (1 - q)}em)`,
})
