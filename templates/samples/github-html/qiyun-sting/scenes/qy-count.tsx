// Film frames 114 to 154: a card rises in, its number counts up, and it shoots off to the right.

export const meta = {
  title: "D · 关键数字",
  description: "数字卡升起，数字逐帧滚到目标值，卡片向右飞出。",
  params: {
    metricLabel: {
      label: "数字标签",
      type: "text",
      default: "今年的照片",
      maxLength: 12,
      locales: { en: { label: "Label" } },
    },
    metricValue: {
      label: "目标数字",
      type: "number",
      default: 5278,
      min: 1,
      max: 999999,
      locales: { en: { label: "Number" } },
    },
    metricSub: {
      label: "数字下的小字",
      type: "text",
      default: "虚构产品的示例数据",
      maxLength: 18,
      locales: { en: { label: "Line under the number" } },
    },
    primaryLabel: {
      label: "主按钮",
      type: "text",
      default: "查看回忆",
      maxLength: 8,
      locales: { en: { label: "Main button" } },
    },
    secondaryLabel: {
      label: "次按钮",
      type: "text",
      default: "分享",
      maxLength: 8,
      locales: { en: { label: "Second button" } },
    },
  },
}

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

const FPS = 30

/** One clock for the whole film, so that a motion goes on across a cut: its second, and its frame counted from 1. */
function clock({ params, frame }: SceneInput) {
  const elapsed = (Number(params.f0) || 0) + frame
  return { t: elapsed / FPS, n: elapsed + 1 }
}

/** The second at which film frame n begins. */
const F = (n: number) => (n - 1) / FPS

type Ease = (p: number) => number

const lin: Ease = p => p
/** Arrives fast and settles. */
const EO: Ease = p => (p >= 1 ? 1 : 1 - 2 ** (-10 * p))
/** Creeps, then shoots off. */
const EI: Ease = p => (p <= 0 ? 0 : 2 ** (10 * (p - 1)))

const clamp01 = (p: number) => Math.min(1, Math.max(0, p))

/**
 * From a to b in `dur` seconds from `at`. A segment is cut before its last tween ends: an end value far outside the
 * canvas only sets the speed at the cut.
 */
function tw(t: number, at: number, dur: number, a: number, b: number, ease = lin): number {
  return a + (b - a) * ease(clamp01((t - at) / dur))
}

const blurred = (px: number) => (px > 0.01 ? `blur(${px}px)` : undefined)

function defaultOf(key: string): unknown {
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  const value = Number(params[key])
  return Number.isFinite(value) ? value : Number(defaultOf(key)) || 0
}

const HEX = /^#[0-9a-f]{6}$/i

function palette({ theme }: SceneInput) {
  const themed = (color: string | undefined, fallback: string) => (color && HEX.test(color) ? color : fallback)
  return {
    ground: themed(theme?.background, "#F2F4F7"),
    ink: themed(theme?.text, "#10121A"),
    mute: themed(theme?.muted, "#7C8089"),
    accent: themed(theme?.accent, "#1EC8FF"),
    line: "#D5D9E0",
    field: "#FBFCFD",
    card: "#FFFFFF",
  }
}

type Palette = ReturnType<typeof palette>

const CANVAS = 720

function place(left: number, top: number, width?: number, height?: number): CSSProperties {
  return { position: "absolute", left, top, width, height, boxSizing: "border-box" }
}

const ROW: CSSProperties = { display: "flex", alignItems: "center" }
const CENTRED: CSSProperties = { ...ROW, justifyContent: "center" }
const SHADOW = "0 2px 6px rgba(16, 24, 40, 0.05), 0 18px 44px rgba(16, 24, 40, 0.1)"

/** The ground, and in its middle the square canvas in whose pixels everything is drawn. No text on it wraps. */
function Stage({ props, children }: { props: SceneInput; children: ReactNode }) {
  const { width, height, fonts } = props
  const side = Math.min(width, height)
  return (
    <div
      style={{
        ...place(0, 0, width, height),
        overflow: "hidden",
        background: palette(props).ground,
        fontFamily: fonts.text,
        fontKerning: "none",
        WebkitFontSmoothing: "antialiased",
        whiteSpace: "pre",
      }}
    >
      <div
        style={{
          ...place((width - side) / 2, (height - side) / 2, CANVAS, CANVAS),
          transform: `scale(${side / CANVAS})`,
          transformOrigin: "0 0",
        }}
      >
        {children}
      </div>
    </div>
  )
}

/** The product's mark: a cloud before the sun. Marks on one page need different ids. */
function Mark({ size, id }: { size: number; id: string }) {
  return (
    <svg width={size} height={size} viewBox="0 0 48 48" style={{ display: "block" }}>
      <linearGradient id={`${id}-sky`} x1="0" y1="0" x2="1" y2="1">
        <stop offset="0" stopColor="#6FE3FF" />
        <stop offset="0.55" stopColor="#2F8CFF" />
        <stop offset="1" stopColor="#7A5CFF" />
      </linearGradient>
      <rect x="2" y="2" width="44" height="44" rx="13" fill={`url(#${id}-sky)`} />
      <circle cx="30.5" cy="17.5" r="5.2" fill="#FFF1B0" />
      <g fill="#FFFFFF">
        <rect x="7.4" y="24" width="27.5" height="9.6" rx="4.8" />
        <circle cx="19" cy="24.8" r="7.2" />
        <circle cx="27" cy="25.8" r="4.8" />
      </g>
    </svg>
  )
}

/** A fully rounded button, dark or light. */
function pillStyle(C: Palette, tone: "dark" | "light"): CSSProperties {
  const shape = { ...CENTRED, borderRadius: 999, overflow: "hidden" }
  if (tone === "dark") return { ...shape, background: C.ink, color: "#FFFFFF" }
  return { ...shape, background: "#FFFFFF", color: C.ink, border: `1.5px solid ${C.line}` }
}
// end of kit

/** The count frame by frame from 114 on, for the target 5278. Any other target keeps these shares. */
const AMT = [
  0, 116, 248, 381, 513, 645, 778, 910, 1042, 1175, 1307, 1440, 1572, 1704, 1837, 1969, 2101, 2234, 2366, 2499, 2631,
  2763, 2896, 3028, 3160, 3293, 3425, 3558, 3690, 3822, 3955, 4087, 4219, 4352, 4484, 4616, 4749, 4881, 5014, 5146,
  5278,
]

function countAt(n: number, target: number): string {
  const step = Math.min(AMT.length - 1, Math.max(0, Math.floor(n) - 114))
  return Math.round((AMT[step] * target) / 5278).toLocaleString("en-US")
}

/** The last digit is smeared upwards and downwards, like the fastest wheel of a counter. */
function Odometer({ count, color }: { count: string; color: string }) {
  return (
    <div
      style={{
        ...place(27, 70),
        fontSize: 62,
        fontWeight: 700,
        letterSpacing: -2,
        fontVariantNumeric: "tabular-nums",
        color,
      }}
    >
      <svg style={place(0, 0, 0, 0)}>
        <filter id="qy-smear" x="-20%" y="-40%" width="140%" height="180%">
          <feGaussianBlur stdDeviation="0 2.1" />
        </filter>
      </svg>
      {count.slice(0, -1)}
      <span style={{ display: "inline-block", filter: "url(#qy-smear)" }}>{count.slice(-1)}</span>
    </div>
  )
}

export default function Count(props: SceneInput) {
  const { t, n } = clock(props)
  const C = palette(props)
  const target = Math.max(1, Math.round(num(props, "metricValue")))
  const x = tw(t, F(137), 1.235, 101, 1878, EI)
  const y = tw(t, F(114), 1.252, 244.3, 157.8, EO)
  const small = { fontSize: 15, fontWeight: 500 }
  const label = { fontSize: 21, fontWeight: 500 }
  return (
    <Stage props={props}>
      <div
        style={{
          ...place(0, 0, 518, 391),
          transform: `translate(${x}px, ${y}px)`,
          filter: blurred(tw(t, F(146), 0.32, 0, 7, EI)),
        }}
      >
        <div style={{ ...place(0, 0, 518, 294), borderRadius: 26, background: C.card, boxShadow: SHADOW }} />
        <div style={{ ...place(20, 13, 45, 45), ...CENTRED, borderRadius: 15, background: "#F1F3F6" }}>
          <Mark size={30} id="d-mark" />
        </div>
        <div style={{ ...place(75, 33), ...small, lineHeight: 1, color: C.mute }}>{txt(props, "metricLabel")}</div>
        <Odometer count={countAt(n, target)} color={C.ink} />
        <div style={{ ...place(28, 243), ...small, color: "#454A54" }}>{txt(props, "metricSub")}</div>
        <div style={{ ...place(7, 331, 230, 60), ...pillStyle(C, "dark"), ...label }}>{txt(props, "primaryLabel")}</div>
        <div style={{ ...place(280, 331, 230, 60), ...pillStyle(C, "light"), ...label }}>
          {txt(props, "secondaryLabel")}
        </div>
      </div>
    </Stage>
  )
}
