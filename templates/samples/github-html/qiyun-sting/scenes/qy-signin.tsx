// Film frames 36 to 72: the sign-in card rises in, light crosses its button, and it shoots off to the left.

export const meta = {
  title: "B · 登录卡",
  description: "登录卡升起，一道光扫过主按钮，卡片向左飞出。",
  params: {
    cardTitle: {
      label: "卡片标题",
      type: "text",
      default: "登录栖云相册",
      maxLength: 12,
      locales: { en: { label: "Card title" } },
    },
    passwordHint: {
      label: "密码提示",
      type: "text",
      default: "密码",
      maxLength: 12,
      locales: { en: { label: "Password hint" } },
    },
    continueLabel: {
      label: "主按钮",
      type: "text",
      default: "继续",
      maxLength: 10,
      locales: { en: { label: "Main button" } },
    },
    signupLabel: {
      label: "次按钮",
      type: "text",
      default: "创建账号",
      maxLength: 10,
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
const p1io: Ease = p => (p < 0.5 ? 2 * p ** 2 : 1 - (2 - 2 * p) ** 2 / 2)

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

function cardStyle(C: Palette): CSSProperties {
  return { ...place(0, 0, 432, 466), background: C.card, borderRadius: 20, boxShadow: SHADOW, transformOrigin: "0 0" }
}

/** What stands on the card. `shine` is how far a band of light has come along its dark button. */
function SignInCard({ props, typed = "", shine }: { props: SceneInput; typed?: string; shine?: number }) {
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

function ShineBand({ offset, accent }: { offset: number; accent: string }) {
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
// end of kit

export default function SignIn(props: SceneInput) {
  const { t } = clock(props)
  const x = tw(t, F(53), 1.152, 144, -1745.8, EI)
  const y = tw(t, F(36), 0.751, 198.7, 125.8, EO)
  return (
    <Stage props={props}>
      <div
        style={{
          ...cardStyle(palette(props)),
          transform: `translate(${x}px, ${y}px)`,
          filter: blurred(tw(t, F(66), 0.34, 0, 8, EI)),
        }}
      >
        <SignInCard props={props} shine={tw(t, F(43), 0.44, -90, 400, p1io)} />
      </div>
    </Stage>
  )
}
