// Film frames 1 to 35: name and mark grow in, bounce against each other and shoot upwards.

export const meta = {
  title: "A · 标志",
  description: "产品名与图标放大入场，相对弹跳，再向上飞出。",
  params: {
    brandName: {
      label: "产品名",
      type: "text",
      default: "栖云相册",
      maxLength: 8,
      locales: { en: { label: "Product name" } },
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
const p1o: Ease = p => 1 - (1 - p) ** 2

const clamp01 = (p: number) => Math.min(1, Math.max(0, p))

/**
 * From a to b in `dur` seconds from `at`. A segment is cut before its last tween ends: an end value far outside the
 * canvas only sets the speed at the cut.
 */
function tw(t: number, at: number, dur: number, a: number, b: number, ease = lin): number {
  return a + (b - a) * ease(clamp01((t - at) / dur))
}

/** A spring of size 1, `s` seconds after it was let go. */
const bounce = (s: number) => Math.exp(-s / 0.279) * Math.sin((2 * Math.PI * s) / 0.5)

const blurred = (px: number) => (px > 0.01 ? `blur(${px}px)` : undefined)

function defaultOf(key: string): unknown {
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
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

const CJK = /[\u3000-\u9fff\uff00-\uffef]/

/** In ems; the first class that matches holds. */
const WIDTHS: [RegExp, number][] = [
  [CJK, 1],
  [/ /, 0.28],
  [/[mwMW]/, 0.82],
  [/[A-Z0-9]/, 0.62],
  [/[il.,'’:;!|·]/, 0.26],
]

/** Estimated, never measured: the layout is the same on every machine. */
function textWidth(text: string, size: number, spacing = 0): number {
  const ems = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.52
  return [...text].reduce((width, character) => width + spacing + size * ems(character), 0)
}

/** Bold Latin letters run wider than the estimate. */
function wordmarkWidth(text: string, size: number, spacing = 0): number {
  return textWidth(text, size, spacing) * (CJK.test(text) ? 1 : 1.15)
}

const CANVAS = 720

function place(left: number, top: number, width?: number, height?: number): CSSProperties {
  return { position: "absolute", left, top, width, height, boxSizing: "border-box" }
}

const ROW: CSSProperties = { display: "flex", alignItems: "center" }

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
// end of kit

const MARK = 66
const GAP = 14

export default function Lockup(props: SceneInput) {
  const { t, n } = clock(props)
  const name = txt(props, "brandName")
  const wordW = wordmarkWidth(name, 50, 1)
  const total = wordW + GAP + MARK
  const scale = tw(t, F(2), 2.254, 188.7 / 299.3, 1, EO)
  const y = t < F(22) ? tw(t, F(9), 0.4, 0, -10, EO) : tw(t, F(22), 1.152, -10, -5805, EI)
  // It ends after two whole swings, where it passes through 0.
  const swing = n >= 4 && n <= 34 ? 30.3 * bounce((n - 4) / FPS) : 0
  return (
    <Stage props={props}>
      <div
        style={{
          ...place(CANVAS / 2 - total / 2, 330.8, total, 66.4),
          transform: `translateY(${y}px) scale(${scale})`,
          opacity: tw(t, F(2), 0.1, 0, 1, p1o),
          filter: blurred(tw(t, F(29), 0.3, 0, 4, EI)),
        }}
      >
        <div
          style={{
            ...place(0, 0, wordW, 66.4),
            ...ROW,
            transform: `translateY(${-swing}px)`,
            fontSize: 50,
            fontWeight: 700,
            letterSpacing: 1,
            color: palette(props).ink,
          }}
        >
          {name}
        </div>
        <div style={{ ...place(wordW + GAP, 0.2), transform: `translateY(${swing}px)` }}>
          <Mark size={MARK} id="a-mark" />
        </div>
      </div>
    </Stage>
  )
}
