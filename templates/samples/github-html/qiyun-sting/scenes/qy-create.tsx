// Film frames 210 to 304: a pointer presses the button, a menu unfolds, and the screen drifts and zooms away.

export const meta = {
  title: "F · 创建菜单",
  description: "指针按下创建按钮，菜单展开，高亮走到第三项，画面缩小退场。",
  params: {
    createLabel: {
      label: "按钮文字",
      type: "text",
      default: "创建",
      maxLength: 6,
      locales: { en: { label: "Button" } },
    },
    menuItems: {
      label: "菜单项",
      type: "list",
      default: ["拼图", "新建相册", "回忆影片", "分享链接"],
      min: 4,
      max: 4,
      maxLength: 10,
      help: "高亮停在第三项；图标依次是拼图、相册、影片、分享",
      locales: {
        en: { label: "Menu", help: "The highlight stops on the third. The icons are collage, album, film and share" },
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
const p2o: Ease = p => 1 - (1 - p) ** 3
const p3i: Ease = p => p ** 4
const p2io: Ease = p => (p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2)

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

function Cursor() {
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

/** A fully rounded button, dark or light. */
function pillStyle(C: Palette, tone: "dark" | "light"): CSSProperties {
  const shape = { ...CENTRED, borderRadius: 999, overflow: "hidden" }
  if (tone === "dark") return { ...shape, background: C.ink, color: "#FFFFFF" }
  return { ...shape, background: "#FFFFFF", color: C.ink, border: `1.5px solid ${C.line}` }
}
// end of kit

const MENU_ICONS = ["collage", "album", "film", "share"]
const MENU_STEP = 64.6
const PRESS = F(253)
const RELEASE = F(258)
const LEAVE = F(268)

/** How far the screen has drifted, frame by frame from 268 to 294. */
const NUDGE = [
  0, 0.027, 0.054, 0.095, 0.136, 0.19, 0.245, 0.316, 0.388, 0.469, 0.551, 0.619, 0.687, 0.738, 0.789, 0.826, 0.864,
  0.891, 0.918, 0.935, 0.952, 0.962, 0.973, 0.983, 0.993, 0.996, 1,
]

function nudgeEase(p: number): number {
  const last = NUDGE.length - 1
  const position = last * clamp01(p)
  const before = Math.floor(position)
  return NUDGE[before] + (NUDGE[Math.min(before + 1, last)] - NUDGE[before]) * (position - before)
}

function buttonScale(t: number): number {
  const settling = (at: number) => tw(at, F(210), 2.622, 380.8 / 244, 1, EO)
  if (t < PRESS) return settling(t)
  if (t < RELEASE) return tw(t, PRESS, 0.167, settling(PRESS), 0.845, p2io)
  return tw(t, RELEASE, 0.1, 0.845, 1, p2o)
}

function pointerX(t: number): number {
  const glide = (at: number) => tw(at, F(230), 0.97, 305.6, 364.6, EO)
  return t < LEAVE ? glide(t) : tw(t, LEAVE, 0.4, glide(LEAVE), 576, p1o)
}

function pointerY(t: number): number {
  const glide = (at: number) => tw(at, F(230), 0.97, 704.4, 342.4, EO)
  if (t < PRESS) return glide(t)
  if (t < RELEASE) return tw(t, PRESS, 0.167, glide(PRESS), 348.4, p2io)
  if (t < LEAVE) return tw(t, RELEASE, 0.1, 348.4, 342.4, p2o)
  return tw(t, LEAVE, 1.058, 342.4, -160, p2io)
}

function Button({ t, label, C }: { t: number; label: string; C: Palette }) {
  return (
    <div
      style={{
        ...place(237.5, 323.8, 244, 71.3),
        ...pillStyle(C, "dark"),
        gap: 22,
        transform: `scale(${buttonScale(t)})`,
        filter: blurred(tw(t, F(210), 0.2, 5, 0, p2o)),
        fontSize: 31,
        fontWeight: 600,
        letterSpacing: 1,
      }}
    >
      <svg
        width={31}
        height={31}
        viewBox="0 0 24 24"
        style={{ flex: "none", rotate: `${tw(t, F(210), 0.233, 90, 0)}deg` }}
      >
        <path d="M12 3v18M3 12h18" stroke="#FFFFFF" strokeWidth={2.2} strokeLinecap="round" />
      </svg>
      {label}
    </div>
  )
}

function Highlight({ t, accent }: { t: number; accent: string }) {
  const y = t < F(293) ? tw(t, F(281), 0.05, 0, MENU_STEP, p2o) : tw(t, F(293), 0.05, MENU_STEP, 2 * MENU_STEP, p2o)
  const frame = { border: `2px solid ${accent}`, borderRadius: 9, background: `${accent}14` }
  return <div style={{ ...place(5, 20.2 + y, 303, 54), ...frame }} />
}

function Menu({ t, labels, C }: { t: number; labels: string[]; C: Palette }) {
  return (
    <div
      style={{
        ...place(355, 346, 318, 299.5),
        borderRadius: 22,
        background: C.card,
        boxShadow: SHADOW,
        transform: `scale(${tw(t, F(259), 0.5, 0.05, 1, EO)})`,
        transformOrigin: "0 0",
        fontSize: 18,
        fontWeight: 500,
        color: C.ink,
      }}
    >
      {t >= F(263) && <Highlight t={t} accent={C.accent} />}
      {labels.slice(0, MENU_ICONS.length).map((label, k) => (
        <div key={k} style={{ ...place(0, 47.2 + MENU_STEP * k - 27, 318, 54), ...ROW }}>
          <div style={{ margin: "0 26px 0 14px" }}>
            <Icon name={MENU_ICONS[k]} size={33} color={C.ink} stroke={1.6} />
          </div>
          {label}
        </div>
      ))}
    </div>
  )
}

export default function Create(props: SceneInput) {
  const { t, n } = clock(props)
  const C = palette(props)
  const nudge = nudgeEase((t - LEAVE) / (26 / FPS))
  const scale = t < F(299) ? 1 - 0.035 * nudge : tw(t, F(299), 0.24, 0.965, 0.742, p3i)
  return (
    <Stage props={props}>
      <div
        style={{
          ...place(0, 0, CANVAS, CANVAS),
          transform: `translate(${-134.6 * nudge}px, ${-125.9 * nudge}px) scale(${scale})`,
          transformOrigin: "0 0",
          filter: blurred(tw(t, F(301), 0.18, 0, 6, EI)),
        }}
      >
        <Button t={t} label={txt(props, "createLabel")} C={C} />
        {n >= 259 && <Menu t={t} labels={list(props, "menuItems")} C={C} />}
      </div>
      {n >= 230 && n < 292 && (
        <div style={place(pointerX(t) - 31.3, pointerY(t) - 30.9)}>
          <Cursor />
        </div>
      )}
    </Stage>
  )
}
