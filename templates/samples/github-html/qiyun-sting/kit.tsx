// What the seven segments share. `npm run kit` copies into each module what it uses of this file.
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

declare const meta: { params: Record<string, { default?: unknown }> }
declare const PHOTOS: Record<string, string>

export const FPS = 30

/** One clock for the whole film, so that a motion goes on across a cut: its second, and its frame counted from 1. */
export function clock({ params, frame }: SceneInput) {
  const elapsed = (Number(params.f0) || 0) + frame
  return { t: elapsed / FPS, n: elapsed + 1 }
}

/** The second at which film frame n begins. */
export const F = (n: number) => (n - 1) / FPS

export type Ease = (p: number) => number

export const lin: Ease = p => p
/** Arrives fast and settles. */
export const EO: Ease = p => (p >= 1 ? 1 : 1 - 2 ** (-10 * p))
/** Creeps, then shoots off. */
export const EI: Ease = p => (p <= 0 ? 0 : 2 ** (10 * (p - 1)))
export const p1o: Ease = p => 1 - (1 - p) ** 2
export const p2o: Ease = p => 1 - (1 - p) ** 3
export const p3i: Ease = p => p ** 4
export const p1io: Ease = p => (p < 0.5 ? 2 * p ** 2 : 1 - (2 - 2 * p) ** 2 / 2)
export const p2io: Ease = p => (p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2)

export const clamp01 = (p: number) => Math.min(1, Math.max(0, p))

/**
 * From a to b in `dur` seconds from `at`. A segment is cut before its last tween ends: an end value far outside the
 * canvas only sets the speed at the cut.
 */
export function tw(t: number, at: number, dur: number, a: number, b: number, ease = lin): number {
  return a + (b - a) * ease(clamp01((t - at) / dur))
}

/** A spring of size 1, `s` seconds after it was let go. */
export const bounce = (s: number) => Math.exp(-s / 0.279) * Math.sin((2 * Math.PI * s) / 0.5)

export const blurred = (px: number) => (px > 0.01 ? `blur(${px}px)` : undefined)

export function defaultOf(key: string): unknown {
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

export function num({ params }: SceneInput, key: string): number {
  const value = Number(params[key])
  return Number.isFinite(value) ? value : Number(defaultOf(key)) || 0
}

export const HEX = /^#[0-9a-f]{6}$/i

export function palette({ theme }: SceneInput) {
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

export type Palette = ReturnType<typeof palette>

export const CJK = /[\u3000-\u9fff\uff00-\uffef]/

/** In ems; the first class that matches holds. */
export const WIDTHS: [RegExp, number][] = [
  [CJK, 1],
  [/ /, 0.28],
  [/[mwMW]/, 0.82],
  [/[A-Z0-9]/, 0.62],
  [/[il.,'’:;!|·]/, 0.26],
]

/** Estimated, never measured: the layout is the same on every machine. */
export function textWidth(text: string, size: number, spacing = 0): number {
  const ems = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.52
  return [...text].reduce((width, character) => width + spacing + size * ems(character), 0)
}

/** Bold Latin letters run wider than the estimate. */
export function wordmarkWidth(text: string, size: number, spacing = 0): number {
  return textWidth(text, size, spacing) * (CJK.test(text) ? 1 : 1.15)
}

export const CANVAS = 720

export function place(left: number, top: number, width?: number, height?: number): CSSProperties {
  return { position: "absolute", left, top, width, height, boxSizing: "border-box" }
}

export const ROW: CSSProperties = { display: "flex", alignItems: "center" }
export const CENTRED: CSSProperties = { ...ROW, justifyContent: "center" }
export const SHADOW = "0 2px 6px rgba(16, 24, 40, 0.05), 0 18px 44px rgba(16, 24, 40, 0.1)"

/** The ground, and in its middle the square canvas in whose pixels everything is drawn. No text on it wraps. */
export function Stage({ props, children }: { props: SceneInput; children: ReactNode }) {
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
export function Mark({ size, id }: { size: number; id: string }) {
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

export const ICONS: Record<string, string> = {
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

export function Icon({
  name,
  size,
  color,
  stroke = 1.7,
}: {
  name: string
  size: number
  color: string
  stroke?: number
}) {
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

export function Cursor() {
  return (
    <svg width={119.2} height={119.2} viewBox="0 0 32 32" style={{ display: "block", overflow: "visible" }}>
      <path
        d="M8.4 8.3v16.2l4.1-3.8 2.7 6.2 2.9-1.3-2.7-6h5.5Z"
        fill="#14161D"
        stroke="#FFFFFF"
        strokeWidth={1.4}
        strokeLinejoin="round"
      />
    </svg>
  )
}

/** A photo of the album, cut to the size of its box. */
export function Photo({ name, style }: { name: string; style: CSSProperties }) {
  return (
    <svg
      viewBox="0 0 800 800"
      preserveAspectRatio="xMidYMid slice"
      style={style}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: shapes that the module brings itself
      dangerouslySetInnerHTML={{ __html: PHOTOS[name] }}
    />
  )
}

export const PRINT: CSSProperties = {
  border: "7px solid #FFFFFF",
  borderRadius: 10,
  boxSizing: "border-box",
  boxShadow: "0 3px 12px rgba(16, 24, 40, 0.16)",
  background: "#FFFFFF",
}

/** Around the middle of the canvas, which stays free for a name or a card. */
export const PRINTS: [name: string, x: number, y: number, width: number, height: number, turn: number][] = [
  ["cat", 112, 126, 200, 196, -8],
  ["beach", 350, 94, 214, 156, 4],
  ["summit", 602, 138, 200, 200, 8],
  ["cake", 66, 366, 170, 176, 6],
  ["kite", 662, 378, 160, 172, -6],
  ["camp", 132, 606, 204, 190, 7],
  ["story", 372, 630, 214, 166, -4],
  ["noodles", 610, 600, 196, 190, -9],
]

/** Photos scattered over the table; with `spread` above 1 they lie further apart. */
export function Prints({ spread = 1 }: { spread?: number }) {
  const middle = CANVAS / 2
  return PRINTS.map(([name, x, y, width, height, turn]) => {
    const [dx, dy] = [(x - middle) * spread, (y - middle) * spread]
    const transform = `translate(${dx}px, ${dy}px) rotate(${turn}deg)`
    return (
      <Photo
        key={name}
        name={name}
        style={{ ...place(middle - width / 2, middle - height / 2, width, height), ...PRINT, transform }}
      />
    )
  })
}

/** A fully rounded button, dark or light. */
export function pillStyle(C: Palette, tone: "dark" | "light"): CSSProperties {
  const shape = { ...CENTRED, borderRadius: 999, overflow: "hidden" }
  if (tone === "dark") return { ...shape, background: C.ink, color: "#FFFFFF" }
  return { ...shape, background: "#FFFFFF", color: C.ink, border: `1.5px solid ${C.line}` }
}

export function cardStyle(C: Palette): CSSProperties {
  return { ...place(0, 0, 432, 466), background: C.card, borderRadius: 20, boxShadow: SHADOW, transformOrigin: "0 0" }
}

/** What stands on the card. `shine` is how far a band of light has come along its dark button. */
export function SignInCard({ props, typed = "", shine }: { props: SceneInput; typed?: string; shine?: number }) {
  const C = palette(props)
  const field: CSSProperties = {
    ...ROW,
    paddingLeft: 17,
    overflow: "hidden",
    border: `1.5px solid ${C.line}`,
    borderRadius: 12,
    background: C.field,
    fontSize: 16,
  }
  const label = { fontSize: 18, fontWeight: 600 }
  return (
    <>
      <div style={place(199, 32)}>
        <Mark size={34} id="card-mark" />
      </div>
      <div
        style={{ ...place(0, 76, 432), ...CENTRED, fontSize: 30, fontWeight: 700, letterSpacing: -0.4, color: C.ink }}
      >
        {txt(props, "cardTitle")}
      </div>
      <div style={{ ...place(30, 132, 372, 62), ...field, fontWeight: 500, color: C.ink }}>{typed}</div>
      <div
        style={{
          ...place(41, 120),
          padding: "0 6px",
          background: C.card,
          fontSize: 18.7,
          lineHeight: "24px",
          color: "#5F6570",
        }}
      >
        {txt(props, "emailLabel")}
      </div>
      <div style={{ ...place(30, 208, 372, 62), ...field, fontWeight: 400, color: "#858A94" }}>
        {txt(props, "passwordHint")}
      </div>
      <div style={{ ...place(30, 292, 372, 52), ...pillStyle(C, "dark"), ...label }}>
        {txt(props, "continueLabel")}
        {shine !== undefined && <ShineBand offset={shine} accent={C.accent} />}
      </div>
      <div style={{ ...place(30, 360, 372, 52), ...pillStyle(C, "light"), ...label }}>{txt(props, "signupLabel")}</div>
    </>
  )
}

export function ShineBand({ offset, accent }: { offset: number; accent: string }) {
  return (
    <div
      style={{
        ...place(0, 0, 62),
        top: "-30%",
        height: "160%",
        transform: `translateX(${offset}px) skewX(-24deg)`,
        background: `linear-gradient(90deg, ${accent}00 0%, ${accent}80 42%, #CFF5FFE6 54%, ${accent}00 100%)`,
      }}
    />
  )
}
