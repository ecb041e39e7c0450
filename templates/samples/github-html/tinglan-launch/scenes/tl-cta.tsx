// Call to action: the product's name becomes a pill, and a cursor comes to press it.

export const meta = {
  title: "六 · 按下去",
  description: "产品名收成一枚胶囊按钮，光标飞来，在拍子上按下、松开，画面一亮。",
  params: {
    hero: { label: "产品名", type: "text", default: "听澜纪要", maxLength: 10, locales: { en: { label: "Product" } } },
    heroSub: {
      label: "产品名下的一句话",
      type: "text",
      default: "把会上的话，变成做完的事",
      maxLength: 28,
      locales: { en: { label: "Line under the product" } },
    },
    cta: {
      label: "按钮",
      type: "text",
      default: "下一场会，交给它",
      maxLength: 36,
      locales: { en: { label: "Button" } },
    },
  },
}

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * With a beat of about 0.484 s, the button forms at bar 2 (≈ 3.87 s), the cursor arrives at bar 3
 * (≈ 5.81 s), and the press and the release fall on later beats of that bar. A new tempo moves all
 * of these, but not the lengths given in seconds.
 */
const BPM = 124
const BEAT = 60 / BPM
const BAR = 4 * BEAT
const W = 1920
const H = 1080

/** The scene's second and length, and how many beats of the whole film have passed. */
function clock({ params, frame, fps, durationInFrames }: SceneInput) {
  const beat = ((Number(params.f0) || 0) + frame) / fps / BEAT
  return { t: frame / fps, dur: durationInFrames / fps, beat }
}

// Easings

type Ease = (p: number) => number
/**
 * Cubic, 0.875 at half time; p3o below is quartic and has reached 0.9375 by then. Both expect p
 * between 0 and 1.
 */
const p2o: Ease = p => 1 - (1 - p) ** 3
const p3o: Ease = p => 1 - (1 - p) ** 4
/** Overshoots before it settles. */
const backO =
  (s = 1.7): Ease =>
  p =>
    1 + (s + 1) * (p - 1) ** 3 + s * (p - 1) ** 2

/**
 * Lets each cue be written as (t - start) / length: 0 until it starts and 1 once it is over.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))

// Params

function defaultOf(key: string): unknown {
  // Typed as a record so that any string can be a key; an undeclared one yields undefined and,
  // through txt, an empty text.
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

function txt({ params }: SceneInput, key: string): string {
  // A text emptied by the user stays empty. The default replaces only a value that is missing or
  // not a string.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/** In font sizes; the first class that matches holds. */
const WIDTHS: [RegExp, number][] = [
  [/[\u3000-\u9fff\uff00-\uffef]/, 1],
  [/ /, 0.28],
  [/[mwMW]/, 0.84],
  [/[A-Z0-9]/, 0.64],
  [/[il.,'’:;!|·]/, 0.28],
]

/** Estimated, never measured: the layout is the same on every machine. */
function textWidth(text: string, size: number, spacing = 0): number {
  // The classes are tried in order and 0.54 serves for the rest. Spreading the text counts a
  // character outside the basic plane once, not as two halves.
  const factor = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.54
  return [...text].reduce((width, character) => width + spacing + size * factor(character), 0)
}

/** The size at which a line has room. */
const fitted = (text: string, size: number, width: number, spacing = 0) =>
  Math.min(size, (size * width) / Math.max(1, textWidth(text, size, spacing)))

// Colours and pieces

function palette({ theme }: SceneInput) {
  // Anything but six-digit hex takes the fallback, because the glow in this scene adds two alpha
  // digits to accent.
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

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A box of 1920 × 1080, scaled into the middle of the frame. */
function Stage({ props, background, children }: { props: SceneInput; background?: string; children: ReactNode }) {
  const { width, height, fonts } = props
  const { bg, ink } = palette(props)
  // Scales by the tighter side, so nothing is cut off. A frame of 1080 × 1080 gives 0.5625 and
  // leaves 236.25 above and below the box.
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

function Vignette() {
  return <div style={{ ...FULL, background: "radial-gradient(ellipse at center, transparent 48%, rgba(0,0,0,.55))" }} />
}

/** The app's mark: what was heard becomes what is done. */
function Logo({ size, id, glow = 0 }: { size: number; id: string; glow?: number }) {
  // Drawn before the svg, so it lies behind the mark. At size 170 it reaches 76.5 beyond each
  // side.
  const halo = "radial-gradient(circle, rgba(24,217,232,.45), rgba(124,58,237,.18) 38%, transparent 68%)"
  // flex: none keeps the mark at its full size when it shares a flex row with a long name.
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

function Cursor({ size = 64 }: { size?: number }) {
  // Drawn twice below: first shifted and half transparent as a shadow, then white with an outline.
  // SVG paints in document order, so the shadow must stay first.
  const arrow = "M7 4v20l5.2-4.8 3.4 7.6 3.8-1.7-3.4-7.4 7-.5Z"
  return (
    <svg viewBox="0 0 32 32" width={size} height={size} style={{ display: "block" }}>
      <path d={arrow} transform="translate(1 2)" fill="rgba(0,0,0,.4)" />
      <path d={arrow} fill="#fff" stroke="#111827" strokeWidth="1.4" strokeLinejoin="round" />
    </svg>
  )
}
// end of kit

const DOWN_AT = 3 * BAR + 2 * BEAT
/**
 * One beat after DOWN_AT, about 0.484 s. That is longer than the 0.15 s of the press, so the
 * button is fully down when the release starts from 1; a gap shorter than 0.15 s would make it
 * jump.
 */
const UP_AT = 3 * BAR + 3 * BEAT
/**
 * Has to stay before 3 * BAR, since the flight's length is the difference of the two, 2.5 beats or
 * about 1.21 s, and cp divides by it.
 */
const CURSOR_AT = 2 * BAR + 1.5 * BEAT

/**
 * Gives 0 when up and 1 when fully pressed: down within 0.15 s, held, then back up within 0.25 s.
 */
function pressAt(t: number): number {
  if (t < DOWN_AT) return 0
  return t < UP_AT ? p2o(clamp01((t - DOWN_AT) / 0.15)) : 1 - p2o(clamp01((t - UP_AT) / 0.25))
}

/**
 * The name and its line come in first; at bar 2 they shrink away while the button pops up in the
 * middle. Then the cursor flies in, presses on the beat and lets go, which lights the scene up.
 * Every value follows from t, so no frame depends on the one before.
 */
export default function CallToAction(props: SceneInput) {
  const { t } = clock(props)
  const C = palette(props)
  const [hero, sub, cta] = ["hero", "heroSub", "cta"].map(key => txt(props, key))
  const heroIn = p2o(clamp01((t - 0.17) / 0.47))
  // Uses the same start and length as pill, so the name shrinks to 0.6 and fades exactly while the
  // button grows.
  const heroOut = p2o(clamp01((t - 2 * BAR) / 0.45))
  // With 2 the button swells to about 1.13 times its size before it settles at 1.
  const pill = backO(2)(clamp01((t - 2 * BAR) / 0.45))
  // Waits 0.16 s after the button starts, so the words appear when it is already large enough to
  // carry them.
  const label = p2o(clamp01((t - 2 * BAR - 0.16) / 0.33))
  // Starts 0.1 s before bar 3, so the button begins to glow just as the cursor gets there.
  const hover = clamp01((t - 3 * BAR + 0.1) / 0.3)
  const lit = clamp01((t - UP_AT) / 0.2)
  // Down to 0.9 at full press. The button and the cursor both use it, so they give way together.
  const s = 1 - 0.1 * pressAt(t)
  // The ring grows by a quarter and fades out within 0.7 s of the press. It goes on through the
  // release, since it depends only on DOWN_AT.
  const ripple = clamp01((t - DOWN_AT) / 0.7)
  const cp = clamp01((t - CURSOR_AT) / (3 * BAR - CURSOR_AT))
  // Flies from 2040, right of the stage, to 1110, going a little too far left and coming back. The
  // sine is 0 at both ends, so it bends the path by up to 60 without moving the start or the
  // target. Halfway, x is about 1038.
  const x = 2040 + (1110 - 2040) * backO(1.1)(cp) - 60 * Math.sin(Math.PI * cp)
  // Rises from 1240, below the stage, to 600. The button spans 470 to 610 in height and, with the
  // default label, about 661 to 1259 in width, so the cursor stops on it.
  const y = 1240 + (600 - 1240) * p3o(cp)
  // 54 and 2 must match the label's font size and letter spacing below; 150 leaves 75 on each
  // side. Eight full-width characters give 8 * 56 + 150 = 598.
  const width = textWidth(cta, 54, 2) + 150
  const glows = [
    `radial-gradient(ellipse at 50% 46%, ${C.violet}38, transparent 55%)`,
    `radial-gradient(ellipse at 50% 80%, ${C.accent}1f, transparent 55%)`,
  ]
  // The blur goes from 50 to 110 on hover and to 230 after the release, while the alpha steps from
  // 88 to cc as soon as the light starts.
  const shadow = `0 0 ${50 + 60 * hover + 120 * lit}px ${C.violet}${lit > 0 ? "cc" : "88"}, 0 24px 60px rgba(0,0,0,.5)`
  // The order is the stacking: the cursor comes after the button and so lies over it, and the
  // white flash covers everything. The cursor's offsets of 14 and 6 equal its transform origin, so
  // the point (x, y) stays put while it shrinks. The flash peaks at about 0.12, 0.2 s after the
  // release, and is gone at 0.4 s.
  return (
    <Stage props={props} background="#050711">
      <div style={{ ...FULL, background: glows.join() }} />
      <div
        style={{
          position: "absolute",
          left: 0,
          top: 330,
          width: W,
          display: "flex",
          flexDirection: "column",
          alignItems: "center",
          gap: 34,
          whiteSpace: "pre",
          opacity: heroIn * (1 - heroOut),
          transform: `translateY(${30 * (1 - heroIn)}px) scale(${1 - 0.4 * heroOut})`,
        }}
      >
        <div style={{ display: "flex", alignItems: "center", gap: 36 }}>
          <div style={{ rotate: `${4 * Math.sin(1.9 * t)}deg` }}>
            <Logo size={170} id="hero" glow={0.8} />
          </div>
          <span style={{ fontSize: fitted(hero, 150, 1400, 6), fontWeight: 900, letterSpacing: 6 }}>{hero}</span>
        </div>
        <div style={{ color: C.mute, fontSize: fitted(sub, 48, 1640, 6), fontWeight: 600, letterSpacing: 6 }}>
          {sub}
        </div>
      </div>
      <div
        style={{
          position: "absolute",
          left: (W - width) / 2,
          top: (H - 140) / 2,
          width,
          height: 140,
          borderRadius: 70,
          display: "flex",
          alignItems: "center",
          justifyContent: "center",
          background: `linear-gradient(90deg, ${C.violet}, #18A8E8 55%, ${C.green})`,
          boxShadow: shadow,
          opacity: clamp01(1.4 * pill),
          transform: `scale(${Math.max(0, pill) * s})`,
        }}
      >
        <span
          style={{
            color: "#fff",
            fontSize: 54,
            fontWeight: 800,
            letterSpacing: 2,
            whiteSpace: "pre",
            opacity: label,
            translate: `0 ${12 * (1 - label)}px`,
          }}
        >
          {cta}
        </span>
        {t >= DOWN_AT && (
          <div
            style={{
              position: "absolute",
              inset: -7,
              border: "3px solid #fff",
              borderRadius: 80,
              opacity: 0.6 * (1 - ripple),
              scale: String(1 + 0.25 * ripple),
            }}
          />
        )}
      </div>
      {t >= CURSOR_AT && (
        <div
          style={{
            position: "absolute",
            left: x - 14,
            top: y - 6,
            transform: `scale(${s})`,
            transformOrigin: "14px 6px",
          }}
        >
          <Cursor size={84} />
        </div>
      )}
      <Vignette />
      <div style={{ ...FULL, background: "#fff", opacity: 0.18 * lit * (1 - clamp01((t - UP_AT - 0.1) / 0.3)) }} />
    </Stage>
  )
}
