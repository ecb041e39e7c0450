// What the seven scenes of the edit-studio film share, in both cuts: the clock on the music's beats, the palette, the brand
// mark, the stage and the corner label. Each scene's drawing stands in its own file beside this one.
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

declare const meta: { params: Record<string, object> }

export const BEAT = 60 / 124
export const BAR = 4 * BEAT
export const MONO = '"SF Mono", Menlo, Monaco, Consolas, monospace'

export const clamp = (v: number, a = 0, b = 1) => Math.min(b, Math.max(a, v))
export const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/** The progress of a move that starts at beat `at` and lasts `len` beats. */
export const hit = (b: number, at: number, len = 1) => clamp((b - at) / len)

export const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
export const inExpo = (x: number) => (x <= 0 ? 0 : 2 ** (10 * clamp(x) - 10))
export function inOut(x: number): number {
  const t = clamp(x)
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
}

/** Beats since the scene's first bar line, in the exact time of the music. */
export function beatOf({ params, frame, fps }: SceneInput): number {
  return (((Number(params.f0) || 0) + frame) / fps - (Number(params.bar0) || 0) * BAR) / BEAT
}

export const HEX = /^#[0-9a-f]{6}$/i
export const channelsOf = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
export const hexOf = (value: number) => Math.round(value).toString(16).padStart(2, "0")

export function mix(a: string, b: string, t: number): string {
  const to = channelsOf(b)
  return `#${channelsOf(a)
    .map((channel, i) => hexOf(lerp(channel, to[i], t)))
    .join("")}`
}

export const alpha = (hex: string, a: number) => hex + hexOf(clamp(a) * 255)

export function kit({ theme }: SceneInput) {
  const themed = (color: string | undefined, fallback: string) => (color && HEX.test(color) ? color : fallback)
  const [bg, ink] = [themed(theme?.background, "#0A0D0E"), themed(theme?.text, "#F2F3EF")]
  return {
    bg,
    ink,
    mute: themed(theme?.muted, "#8A9691"),
    lime: themed(theme?.accent, "#C9F65A"),
    panel: mix(bg, ink, 0.045),
    panel2: mix(bg, ink, 0.085),
    line: mix(bg, ink, 0.16),
  }
}

export type Kit = ReturnType<typeof kit>

/** A missing text is the default; an empty one stays empty. */
export const txt = ({ params }: SceneInput, key: string) => {
  const declared: Record<string, { default?: unknown }> = meta.params as Record<string, object>
  return String(params[key] ?? declared[key]?.default ?? "")
}

export const STAGE: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }
export const at = (left: number, top: number, more?: CSSProperties): CSSProperties => ({
  position: "absolute",
  left,
  top,
  ...more,
})
export const ONE_LINE: CSSProperties = { whiteSpace: "nowrap" }

export function Stage({ props, C, children }: { props: SceneInput; C: Kit; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: C.bg, fontFamily: props.fonts.text }}>
      <div style={{ ...STAGE, transform: `scale(${props.width / 1920})`, transformOrigin: "0 0", color: C.ink }}>
        {children}
      </div>
    </div>
  )
}

export function Mark({ h, ink, lime }: { h: number; ink: string; lime: string }) {
  return (
    <svg
      viewBox="16 20 69 66"
      height={h}
      width={(h * 69) / 66}
      style={{ display: "block", flex: "none", overflow: "visible" }}
    >
      <rect x={16} y={20} width={68} height={13} rx={6.5} fill={ink} />
      <rect x={16} y={43.5} width={68} height={13} rx={6.5} fill={ink} />
      <rect x={16} y={67} width={41.4} height={13} rx={6.5} fill={ink} />
      <path
        d="M64.5 62.13L84.98 73.5L64.5 84.88Z"
        fill={lime}
        stroke={lime}
        strokeWidth={2.73}
        strokeLinejoin="round"
      />
    </svg>
  )
}

/** The film's section marker at the top left. */
export function Corner({ C, y, opacity = 1, children }: { C: Kit; y: number; opacity?: number; children: ReactNode }) {
  const type = { color: C.lime, fontSize: 36, fontWeight: 900, letterSpacing: 2 }
  return (
    <div
      style={at(110, y, { ...ONE_LINE, display: "flex", alignItems: "center", gap: 16, opacity, translate: "0 -50%" })}
    >
      <Mark h={40} ink={C.ink} lime={C.lime} />
      <span style={type}>{children}</span>
    </div>
  )
}

/** Shows a line from left to right. */
export const wiped = (p: number): CSSProperties => ({ clipPath: `inset(-20% ${100 - 100 * p}% -20% 0)` })
