// Film frames 155 to 209: the rows slide in from the left, a pill walks down them, and the list shrinks away.

export const meta = {
  title: "E · 导航",
  description: "导航逐行从左侧滑入，高亮条走到第三行，列表缩小退场。",
  params: {
    navItems: {
      label: "导航项",
      type: "list",
      default: ["首页", "那年的今天", "家人、朋友和猫", "去过的地方", "共享相册"],
      min: 5,
      max: 5,
      maxLength: 16,
      help: "高亮条停在第三项；图标依次是房子、爱心、人物、地点、文件夹",
      locales: {
        en: {
          label: "Rows",
          help: "The pill stops on the third. The icons are a house, a heart, people, a pin and a folder",
        },
      },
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
const p3i: Ease = p => p ** 4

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

function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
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

const ICONS: Record<string, string> = {
  home: "M3 11.2 12 3.5l9 7.7M5.2 9.6V20.5h4.6v-6h4.4v6h4.6V9.6",
  memory: "M12 20.3C6.5 16.6 3 13.3 3 9.2a4.7 4.7 0 0 1 9-1.9 4.7 4.7 0 0 1 9 1.9c0 4.1-3.5 7.4-9 11.1Z",
  people:
    "M9 4.5a3.5 3.5 0 1 0 0 7 3.5 3.5 0 0 0 0-7ZM2.5 20c.4-3.6 3-5.5 6.5-5.5s6.1 1.9 6.5 5.5M15.5 4.8a3.5 3.5 0 0 1 0 6.4M17.8 14.9c2.1.8 3.4 2.5 3.7 5.1",
  place:
    "M12 21.5c-4.6-4.3-7-8-7-11.7a7 7 0 0 1 14 0c0 3.7-2.4 7.4-7 11.7ZM12 7.3a2.5 2.5 0 1 0 0 5 2.5 2.5 0 0 0 0-5Z",
  shared:
    "M3 6.5a2 2 0 0 1 2-2h4.2l2.2 2.7H19a2 2 0 0 1 2 2v8.3a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2ZM8.5 15.8a3.5 3.5 0 0 1 7 0",
  collage: "M3.5 3.5h8v10h-8ZM14.5 3.5h6v5h-6ZM3.5 16.5h8v4h-8ZM14.5 11.5h6v9h-6Z",
  album: "M6 5a1.5 1.5 0 0 1 1.5-1.5h9A1.5 1.5 0 0 1 18 5v15.5l-6-4.2-6 4.2Z",
  film: "M4.5 4.5h15a2 2 0 0 1 2 2v11a2 2 0 0 1-2 2h-15a2 2 0 0 1-2-2v-11a2 2 0 0 1 2-2ZM2.5 9.5h3M2.5 14.5h3M18.5 9.5h3M18.5 14.5h3M10 9l5 3-5 3Z",
  share:
    "M8 10H6.5A1.5 1.5 0 0 0 5 11.5V19a1.5 1.5 0 0 0 1.5 1.5h11A1.5 1.5 0 0 0 19 19v-7.5a1.5 1.5 0 0 0-1.5-1.5H16M12 14.5V3M8.5 6.3 12 3l3.5 3.3",
}

function Icon({ name, size, color, stroke = 1.7 }: { name: string; size: number; color: string; stroke?: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 24 24" style={{ display: "block" }}>
      <path
        d={Object.hasOwn(ICONS, name) ? ICONS[name] : ICONS.home}
        fill="none"
        stroke={color}
        strokeWidth={stroke}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}
// end of kit

const ROWS = [
  { cy: 158, i: "home" },
  { cy: 254, i: "memory" },
  { cy: 350, i: "people" },
  { cy: 446, i: "place" },
  { cy: 542, i: "shared" },
]

/** The widths that mean, in PILL, that the pill fits the first, the second and the third row. */
const PW = [100, 200, 300]

/** The pill from each of these frames on. It grows onto the first row, then steps down twice. */
const PILL: [frame: number, top: number, width: number][] = [
  [157, 119, 22],
  [158, 119, 52],
  [159, 119, 73],
  [160, 119, 86],
  [161, 119, 94],
  [162, 119, 98],
  [163, 119, 100],
  [173, 131, 112],
  [174, 167, 150],
  [175, 196, 180],
  [176, 208, 193],
  [177, 213, 198],
  [178, 215, 200],
  [187, 227, 212],
  [188, 263, 250],
  [189, 292, 280],
  [190, 304, 293],
  [191, 309, 298],
  [192, 311, 300],
]

const spacingOf = (label: string) => (/[\u3000-\u9fff]/.test(label) ? 0 : -1.4)

/** The icon with its margins, and the label. */
const rowWidth = (label: string) => 105 + textWidth(label, 45, spacingOf(label))

/** A width of PILL in pixels, given the pixels that fit the first three rows. */
function remap(width: number, fitting: number[]): number {
  const [from, to] = [
    [0, ...PW],
    [0, ...fitting],
  ]
  const piece = PW.slice(0, -1).filter(reference => width > reference).length
  return to[piece] + ((to[piece + 1] - to[piece]) * (width - from[piece])) / (from[piece + 1] - from[piece])
}

function Pill({ n, labels, color }: { n: number; labels: string[]; color: string }) {
  const key = PILL.findLast(([frame]) => frame <= n)
  if (!key) return null
  const [, top, width] = key
  const fitting = labels.slice(0, PW.length).map(label => rowWidth(label) + 46)
  return <div style={{ ...place(-34, top, remap(width, fitting) + 34, 78), borderRadius: 39, background: color }} />
}

function Row({ t, k, label, color }: { t: number; k: number; label: string; color: string }) {
  // The first two rows set out before the cut, so the segment opens in mid-motion.
  const start = F(155) + ((k - 2) * 5 - (k >= 3 ? 1.5 : 0)) / FPS
  return (
    <div
      style={{
        ...place(0, ROWS[k].cy - 28, undefined, 56),
        ...ROW,
        transform: `translateX(${tw(t, start, 0.9, -(rowWidth(label) + 70), 0, EO)}px)`,
        opacity: tw(t, start, 0.5, 0.1, 1, p1o),
        filter: blurred(tw(t, start, 0.5, 10, 0, p1o)),
        fontSize: 45,
        fontWeight: 500,
        letterSpacing: spacingOf(label),
        color,
      }}
    >
      <div style={{ margin: "0 32px 0 33px" }}>
        <Icon name={ROWS[k].i} size={40} color={color} />
      </div>
      {label}
    </div>
  )
}

export default function Nav(props: SceneInput) {
  const { t, n } = clock(props)
  const C = palette(props)
  const given = list(props, "navItems")
  const labels = ROWS.map((_, k) => given[k] ?? "")
  return (
    <Stage props={props}>
      <div
        style={{
          ...place(0, 0, CANVAS, CANVAS),
          transform: `scale(${tw(t, F(198), 0.6, 1, 0.72, p3i)})`,
          transformOrigin: "360px 350px",
          filter: blurred(tw(t, F(205), 0.28, 0, 7, EI)),
        }}
      >
        <Pill n={n} labels={labels} color={C.accent} />
        {labels.map((label, k) => (
          <Row key={k} t={t} k={k} label={label} color={C.ink} />
        ))}
      </div>
    </Stage>
  )
}
