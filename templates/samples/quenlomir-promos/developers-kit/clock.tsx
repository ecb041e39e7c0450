// The film's clock, curves and colours. Every time is a second of the whole film, and a bar of the music lasts 2.4.
import { clamp, type Theme } from "@quenlomir/scene"
import type { CSSProperties } from "react"

export const BEAT = 0.6
/** Where the four chapters begin, and where the last one ends. */
export const CHAPTER_STARTS = [9.6, 26.4, 36, 48, 57.6]
/** How long a chapter's title stands before it makes room. */
export const IDENT_OUT = 1.8

/** From 0 to 1 within a beat; a frame that falls on a beat belongs to it, whatever its second is rounded to. */
const beatPhase = (g: number) => (((g / BEAT + 1e-6) % 1) + 1) % 1
/** 1 on every beat of the drum, and gone before the next. */
export const kick = (g: number) => Math.exp((-beatPhase(g) * BEAT) / 0.13)
export const isFirstHalf = (g: number) => beatPhase(g) < 0.5

export const lerp = (a: number, b: number, t: number) => a + (b - a) * t
export const outExpo = (x: number) => (x <= 0 ? 0 : x >= 1 ? 1 : 1 - 2 ** (-10 * x))
export function inOut(x: number): number {
  const t = clamp(x)
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
}

export const win = (t: number, start: number, length: number) => clamp((t - start) / length)
/** Comes within `fadeIn` seconds after the start, and goes within `fadeOut` before the end. */
export const span = (t: number, start: number, end: number, fadeIn: number, fadeOut: number) =>
  Math.min(win(t, start, fadeIn), clamp((end - t) / fadeOut))

/** How many characters stand there once a share of the text is typed. */
export const typed = (share: number, length: number) => Math.floor(clamp(share) * length + 1e-6)

export type RGB = readonly number[]
export type Pal = Record<"bg" | "deep" | "panel" | "line" | "dim" | "muted" | "text" | "accent" | "ink", RGB>

export const mix = (a: RGB, b: RGB, t: number): RGB => a.map((channel, i) => lerp(channel, b[i], t))
export const css = (color: RGB, alpha = 1) =>
  `rgba(${color.map(channel => Math.round(channel)).join(",")},${+alpha.toFixed(4)})`

export function palette({ background, accent, text, muted }: Theme): Pal {
  const rgb = (hex: string) => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16))
  const [bg, paper, grey] = [rgb(background), rgb(text), rgb(muted)]
  const tone = (share: number) => mix(bg, paper, share)
  const panels = { bg, deep: tone(0.006), panel: tone(0.085), line: tone(0.2), ink: bg }
  return { ...panels, dim: mix(bg, grey, 0.62), muted: grey, text: paper, accent: rgb(accent) }
}

export const n2 = (value: number) => +value.toFixed(2)

export const place = (left: number, top: number): CSSProperties => ({ position: "absolute", left, top })
export const FULL: CSSProperties = { position: "absolute", inset: 0 }
/** One line in the middle of the frame. */
export const centred = (top: number): CSSProperties => ({
  position: "absolute",
  insetInline: 0,
  top,
  textAlign: "center",
  whiteSpace: "pre",
})
