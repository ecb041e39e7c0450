// Curves, numbers and text for scenes that are drawn as one SVG of 1920 × 1080 units.
import { clamp } from "@quenlomir/scene"
import type { ReactNode, SVGProps } from "react"

export const W = 1920
export const H = 1080

export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
export const f1 = (v: number) => Math.round(v * 10) / 10
export const f3 = (v: number) => Math.round(v * 1000) / 1000
export const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** A template for path data and transforms that writes its numbers with one decimal. */
export const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

export const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.58 : 1.02), 0)

/** The attributes of an unfilled line. */
export const pen = (stroke: string, strokeWidth: number, strokeOpacity?: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeOpacity, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** The whole picture: it fits itself into a frame of any size. */
export function Svg({ children, opacity = 1 }: { children: ReactNode; opacity?: number }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ position: "absolute", inset: 0, opacity }}>
      {children}
    </svg>
  )
}

/** A scene's root. */
export function Frame({ background, children }: { background: string; children: ReactNode }) {
  return <div style={{ position: "absolute", inset: 0, overflow: "hidden", background }}>{children}</div>
}

type CentredProps = Omit<SVGProps<SVGTextElement>, "x" | "y"> & { x?: number; y?: number; font: string; size: number }

/** Text centred on its point both ways. */
export function Centred({ x = 0, y = 0, font, size, ...rest }: CentredProps) {
  const type = { fontFamily: font, fontSize: f1(size), fontWeight: 700 }
  return <text x={f1(x)} y={f1(y)} textAnchor="middle" dominantBaseline="central" {...type} {...rest} />
}
