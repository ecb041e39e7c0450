// What the seven segments share: the clock on the music's bars, the easings, fixed irregularity, params, measures of text,
// and the pieces that the app is drawn with. `npm run kit` copies into each module what it uses of this file.
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Only typed here; the value comes from the module that takes in a copy of the code. defaultOf
 * reads it at run time, so a module using txt, list or num needs its own meta in scope.
 */
declare const meta: { params: Record<string, { default?: unknown }> }

export const BPM = 124
/**
 * Seconds: 60 / 124 is about 0.484 for a beat, so a bar lasts about 1.935.
 */
export const BEAT = 60 / BPM
export const BAR = 4 * BEAT
export const W = 1920
export const H = 1080

/** The scene's second and length, and how many beats of the whole film have passed. */
export function clock({ params, frame, fps, durationInFrames }: SceneInput) {
  // f0 counts the frames before this scene, so beat runs on across a cut while t starts again at
  // 0. With f0 = 150 and frame = 30 at 30 fps, t is 1 but beat is 6 / 0.484, about 12.4. A missing
  // f0 gives NaN and falls to 0.
  const beat = ((Number(params.f0) || 0) + frame) / fps / BEAT
  return { t: frame / fps, dur: durationInFrames / fps, beat }
}

// Easings

export type Ease = (p: number) => number
export const lin: Ease = p => p
export const p2o: Ease = p => 1 - (1 - p) ** 3
/**
 * The power is one higher than the digit in the name, here and in its neighbours: at p = 0.5 this
 * is already 1 - 0.0625 = 0.9375.
 */
export const p3o: Ease = p => 1 - (1 - p) ** 4
export const p3i: Ease = p => p ** 4
/**
 * Both halves give 0.5 at p = 0.5, so there is no jump where they meet.
 */
export const p2io: Ease = p => (p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2)
export const p3io: Ease = p => (p < 0.5 ? 8 * p ** 4 : 1 - (2 - 2 * p) ** 4 / 2)
export const sineIO: Ease = p => (1 - Math.cos(Math.PI * p)) / 2
/**
 * The power alone stops at about 0.999 for p = 1; the branch makes the motion land exactly on its
 * end value.
 */
export const expoO: Ease = p => (p >= 1 ? 1 : 1 - 2 ** (-10 * p))
/** Overshoots before it settles. */
export const backO =
  (s = 1.7): Ease =>
  p =>
    1 + (s + 1) * (p - 1) ** 3 + s * (p - 1) ** 2

export const clamp01 = (v: number) => Math.min(1, Math.max(0, v))

/** From a to b in `dur` seconds from `at`. */
export function tw(t: number, at: number, dur: number, a: number, b: number, ease = lin): number {
  // Progress is clamped before easing, not after, so values hold outside the span yet backO can
  // still pass b: halfway from 0 to 100 it gives 108.75. Keep dur above 0, since 0 / 0 at t = at
  // is NaN and clamp01 lets NaN through.
  return a + (b - a) * ease(clamp01((t - at) / dur))
}

/** Irregular, but the same for the same integer: at least 0 and below 1. */
export function hash(n: number): number {
  // Math.imul keeps the exact low 32 bits, which a plain product would round away once past 2 **
  // 53.
  let x = Math.imul(n ^ 0x9e3779b9, 0x85ebca6b)
  x = Math.imul(x ^ (x >>> 13), 0xc2b2ae35)
  x ^= x >>> 16
  // The bit operations leave a signed number; >>> 0 makes it unsigned, so the quotient is neither
  // negative nor as much as 1.
  return (x >>> 0) / 2 ** 32
}

// Params

export function defaultOf(key: string): unknown {
  // A module's own meta has a fixed set of keys; the wider type allows a lookup by any string, and
  // an undeclared key gives undefined.
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // An empty string is still a string and is kept, so a text can be blanked; only other types fall
  // back to the default.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  // An empty array counts as unset and brings back the default, unlike an empty string in txt.
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

export function num({ params }: SceneInput, key: string): number {
  const value = Number(params[key])
  // A given 0 is finite and stays; an absent param becomes NaN and takes the default, or 0 if that
  // is no number either.
  return Number.isFinite(value) ? value : Number(defaultOf(key)) || 0
}

// Texts

export const CJK_RE = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/

/** What is typed at once: a character, or a word where words are written. An English line thus keeps the rhythm. */
export function typeUnits(text: string): string[] {
  // One CJK character anywhere splits the whole text by character. Otherwise "Hello world" becomes
  // "Hello " and "world": each word keeps the space after it, so joined units restore the spacing.
  // Empty text gives an empty list.
  return CJK_RE.test(text) ? [...text] : (text.match(/\S+\s*/g) ?? [])
}

/** In font sizes; the first class that matches holds. */
export const WIDTHS: [RegExp, number][] = [
  [/[\u3000-\u9fff\uff00-\uffef]/, 1],
  [/ /, 0.28],
  [/[mwMW]/, 0.84],
  [/[A-Z0-9]/, 0.64],
  [/[il.,'’:;!|·]/, 0.28],
]

/** Estimated, never measured: the layout is the same on every machine. */
export function textWidth(text: string, size: number, spacing = 0): number {
  const factor = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.54
  // Spacing is in pixels and is added after the last character too. "Hi" at size 100 with spacing
  // 2 gives 64 + 28 + 4 = 96.
  return [...text].reduce((width, character) => width + spacing + size * factor(character), 0)
}

/** The size at which a line has room. */
export const fitted = (text: string, size: number, width: number, spacing = 0) =>
  Math.min(size, (size * width) / Math.max(1, textWidth(text, size, spacing)))

// Colours and pieces

export function palette({ theme }: SceneInput) {
  // Only six-digit hex passes, because Backdrop appends two alpha digits to such colours; a short
  // hex or a colour name would make its gradients invalid.
  const themed = (color: string | undefined, fallback: string) =>
    color && /^#[0-9a-f]{6}$/i.test(color) ? color : fallback
  return {
    bg: themed(theme?.background, "#070A14"),
    ink: themed(theme?.text, "#F8FAFC"),
    mute: themed(theme?.muted, "#94A3B8"),
    accent: themed(theme?.accent, "#18D9E8"),
    green: "#22C55E",
    lime: "#7BEA5A",
    purple: "#A78BFA",
    violet: "#7C3AED",
    gold: "#EDCB50",
    red: "#EF4444",
  }
}

export type Palette = ReturnType<typeof palette>

export const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A box of 1920 × 1080, scaled into the middle of the frame. */
export function Stage({
  props,
  background,
  children,
}: {
  props: SceneInput
  background?: string
  children: ReactNode
}) {
  const { width, height, fonts } = props
  const { bg, ink } = palette(props)
  // The smaller ratio shows the whole box. A 1080 by 1080 frame gives k = 0.5625, a box 607.5 high
  // and 236.25 above and below it, filled by the outer background.
  const k = Math.min(width / W, height / H)
  return (
    <div
      style={{
        position: "absolute",
        left: 0,
        top: 0,
        width,
        height,
        overflow: "hidden",
        background: background ?? bg,
        color: ink,
        fontFamily: fonts.text,
        WebkitFontSmoothing: "antialiased",
      }}
    >
      <div
        style={{
          ...FULL,
          left: (width - W * k) / 2,
          top: (height - H * k) / 2,
          transform: `scale(${k})`,
          transformOrigin: "0 0",
        }}
      >
        {children}
      </div>
    </div>
  )
}

type BackdropProps = { C: Palette; glowA?: string; glowB?: string; x?: number; y?: number }

export function Backdrop({ C, glowA = C.violet, glowB = C.accent, x = 0, y = 0 }: BackdropProps) {
  // The two digits after each colour are its alpha, about 25% and 18%, so glowA and glowB must be
  // six-digit hex.
  const glows = [
    `radial-gradient(ellipse at 28% 30%, ${glowA}40, transparent 58%)`,
    `radial-gradient(ellipse at 74% 72%, ${glowB}2e, transparent 60%)`,
  ]
  // Goes last in the background list, since CSS paints the first layer on top and this one would
  // cover the glows.
  const ground = `linear-gradient(135deg, #0a1330, ${C.bg} 55%, #1a0b22)`
  // The box reaches 40 px past its container on each side, so x and y can move it up to 40 either
  // way before an edge shows.
  return (
    <div
      style={{ position: "absolute", inset: -40, translate: `${x}px ${y}px`, background: `${glows.join()}, ${ground}` }}
    />
  )
}

export function Vignette() {
  // Darkens only what is painted before it, so it belongs after the content.
  return <div style={{ ...FULL, background: "radial-gradient(ellipse at center, transparent 48%, rgba(0,0,0,.55))" }} />
}

export const glass = (radius = 28): CSSProperties => ({
  boxSizing: "border-box",
  borderRadius: radius,
  background: "linear-gradient(160deg, rgba(255,255,255,.1), rgba(255,255,255,.035))",
  border: "1px solid rgba(255,255,255,.12)",
  boxShadow: "0 30px 80px rgba(0,0,0,.45), inset 0 1px 0 rgba(255,255,255,.08)",
})

/** Line art on a grid of 24 by 24. */
export const ICON: Record<string, string> = {
  clock: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0-18 0M12 7v5l3.5 2",
  mic: "M9 6a3 3 0 0 1 6 0v5a3 3 0 0 1-6 0ZM5.5 11a6.5 6.5 0 0 0 13 0M12 17.5V21M8.5 21h7",
  doc: "M6 3h8l4 4v14H6ZM14 3v4h4M9 12h6M9 16h6",
  check: "M4 6.5h2M4 12h2M4 17.5h2M10 6.5h10M10 12h10M10 17.5h10",
  chat: "M4 5h16v11H11l-4.5 4v-4H4Z",
  calendar: "M4 6h16v14H4ZM4 10.5h16M8.5 3.5v4M15.5 3.5v4",
  bell: "M6 16.5V11a6 6 0 0 1 12 0v5.5l1.5 1.5h-15ZM10 20.5a2 2 0 0 0 4 0",
  mail: "M3.5 5.5h17v13h-17ZM3.5 7l8.5 6 8.5-6",
  link: "M10 14a4 4 0 0 0 5.7 0l3-3A4 4 0 0 0 13 5.3l-1.2 1.2M14 10a4 4 0 0 0-5.7 0l-3 3A4 4 0 0 0 11 18.7l1.2-1.2",
  users:
    "M9 4.5a3.5 3.5 0 1 0 0 7a3.5 3.5 0 0 0 0-7M2.5 20c.4-4 3-6 6.5-6s6.1 2 6.5 6M15.5 4.8a3.5 3.5 0 0 1 0 6.4M18 14.6c2 .9 3.2 2.7 3.5 5.4",
  folder: "M3.5 5.5h6l2 2.5h9v11h-17Z",
  spark: "M12 3v5M12 16v5M3 12h5M16 12h5M5.6 5.6l3.6 3.6M14.8 14.8l3.6 3.6M5.6 18.4l3.6-3.6M14.8 9.2l3.6-3.6",
}

type IconProps = { name: string; size: number; color: string; stroke?: number; style?: CSSProperties }

export function Icon({ name, size, color, stroke = 1.8, style }: IconProps) {
  // hasOwn keeps names such as "toString" from finding an inherited member; an unknown name draws
  // the spark.
  const path = Object.hasOwn(ICON, name) ? ICON[name] : ICON.spark
  return (
    <svg viewBox="0 0 24 24" width={size} height={size} style={{ display: "block", flex: "none", ...style }}>
      <path d={path} fill="none" stroke={color} strokeWidth={stroke} strokeLinecap="round" strokeLinejoin="round" />
    </svg>
  )
}

/** The app's mark: what was heard becomes what is done. */
export function Logo({ size, id, glow = 0 }: { size: number; id: string; glow?: number }) {
  // Reaches 0.45 of the size past each side, so a logo of 100 has a halo 190 wide that takes no
  // room in the layout.
  const halo = "radial-gradient(circle, rgba(24,217,232,.45), rgba(124,58,237,.18) 38%, transparent 68%)"
  // Gradient ids are shared by the whole page, so each logo on it needs its own id.
  return (
    <div style={{ position: "relative", width: size, height: size, flex: "none" }}>
      {glow > 0 && (
        <div style={{ position: "absolute", inset: -0.45 * size, background: halo, opacity: Math.min(1, glow) }} />
      )}
      <svg viewBox="0 0 96 96" width={size} height={size} style={{ position: "absolute", left: 0, top: 0 }}>
        <linearGradient id={`${id}-ground`} x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stopColor="#7C3AED" />
          <stop offset="0.55" stopColor="#18A8E8" />
          <stop offset="1" stopColor="#22C55E" />
        </linearGradient>
        <linearGradient id={`${id}-sheen`} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" stopColor="#fff" stopOpacity="0.35" />
          <stop offset="0.5" stopColor="#fff" stopOpacity="0" />
        </linearGradient>
        <rect x="4" y="4" width="88" height="88" rx="24" fill={`url(#${id}-ground)`} />
        <rect x="4" y="4" width="88" height="88" rx="24" fill={`url(#${id}-sheen)`} />
        <path
          d="M22 42v12M32 34v28M42 42v12M50 50l9 10 16-24"
          fill="none"
          stroke="#fff"
          strokeWidth="7"
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      </svg>
    </div>
  )
}

export function Cursor({ size = 64 }: { size?: number }) {
  // The tip is at (7, 4) of 32, not at the corner: at size 64 it points 14 px right of and 8 px
  // below the top left.
  const arrow = "M7 4v20l5.2-4.8 3.4 7.6 3.8-1.7-3.4-7.4 7-.5Z"
  return (
    <svg viewBox="0 0 32 32" width={size} height={size} style={{ display: "block" }}>
      <path d={arrow} transform="translate(1 2)" fill="rgba(0,0,0,.4)" />
      <path d={arrow} fill="#fff" stroke="#111827" strokeWidth="1.4" strokeLinejoin="round" />
    </svg>
  )
}
