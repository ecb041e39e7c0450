// The film's stage, its four colours, and the small functions that all its pictures share.
import { clamp, easeInOut, lerp } from "@quenlomir/scene"
import type { CSSProperties } from "react"

export const W = 1920
export const H = 1080

/** Everything is painted in these four, and in mixes of them with each other, black and white. */
export type Pal = { ink: string; paper: string; glow: string; mist: string }
export type Point = readonly [x: number, y: number]
/** A quadratic Bézier curve: start, control point, end. */
export type Curve = readonly [Point, Point, Point]

const store = new Map<string, unknown>()

/** For what never changes: built on first use, kept as long as the module lives. */
export function cached<T>(key: string, build: () => T): T {
  if (!store.has(key)) store.set(key, build())
  return store.get(key) as T
}

const channels = (hex: string) => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16) || 0)

export function mix(a: string, b: string, t: number): string {
  const to = channels(b)
  const mixed = channels(a).map((from, i) => Math.round(lerp(from, to[i], clamp(t))))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

export const rgba = (colour: string, alpha: number) => `rgba(${channels(colour).join(",")},${clamp(alpha).toFixed(4)})`

export const f1 = (value: number) => Math.round(value * 10) / 10
export const at = ([x, y]: Point) => `${f1(x)} ${f1(y)}`

/** 0 up to `a`, 1 from `b`, smooth between. */
export function sm(a: number, b: number, x: number): number {
  const u = clamp((x - a) / (b - a))
  return u * u * (3 - 2 * u)
}

/** How far a stretch of time has gone, gently at both ends. */
export const glide = (from: number, to: number, T: number) => easeInOut((T - from) / (to - from))

/** Visible from `a` to `b`, with both fades inside. */
export const win = (T: number, a: number, b: number, fadeIn: number, fadeOut: number) =>
  clamp((T - a) / fadeIn) * clamp((b - T) / fadeOut)

/** Smooth noise of a time, from about -1 to 1; every `k` has a course of its own. */
export const nz = (t: number, k: number) =>
  0.6 * Math.sin(1.7 * t + 12.9898 * k) + 0.4 * Math.sin(2.9 * t + 78.233 * k + 1.3)

/** A point of a curve. */
export function qb([a, b, c]: Curve, t: number): Point {
  const [u, v, w] = [(1 - t) ** 2, 2 * t * (1 - t), t * t]
  return [u * a[0] + v * b[0] + w * c[0], u * a[1] + v * b[1] + w * c[1]]
}

export const towards = (a: Point, b: Point, t: number): Point => [lerp(a[0], b[0], t), lerp(a[1], b[1], t)]

export const line = ([a, b, c]: Curve) => `M${at(a)}Q${at(b)} ${at(c)}`

const TAPER_STEPS = 9

/** The outline of a brush stroke along a curve; `width` is its whole width at 0 to 1 of the way. */
export function taper(curve: Curve, width: (s: number) => number): string {
  const [a, b, c] = curve
  const sides = Array.from({ length: TAPER_STEPS + 1 }, (_, i) => {
    const s = i / TAPER_STEPS
    const [x, y] = qb(curve, s)
    const dx = (1 - s) * (b[0] - a[0]) + s * (c[0] - b[0])
    const dy = (1 - s) * (b[1] - a[1]) + s * (c[1] - b[1])
    const half = width(s) / 2 / (Math.hypot(dx, dy) || 1)
    return { left: at([x - dy * half, y + dx * half]), right: at([x + dy * half, y - dx * half]) }
  })
  const there = sides.map(side => side.left)
  const back = sides.map(side => side.right).reverse()
  return `M${[...there, ...back].join("L")}Z`
}

export const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }
export const VIEW = { width: W, height: H, viewBox: `0 0 ${W} ${H}`, style: FULL }

export const place = (left: number, top: number): CSSProperties => ({
  position: "absolute",
  left: f1(left),
  top: f1(top),
})

/** What keeps a text readable on any picture. */
export const inkGlow = (pal: Pal, ...glows: [blur: number, alpha: number][]) =>
  glows.map(([blur, alpha]) => `0 0 ${f1(blur)}px ${rgba(pal.ink, alpha)}`).join(", ")
