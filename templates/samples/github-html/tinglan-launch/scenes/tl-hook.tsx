// Hook: a number counts up while line icons burst outwards, and the caption comes with the drum.

export const meta = {
  title: "一 · 数字开场",
  description: "大数字滚动上涨，三枚线条图标向外迸开，鼓点进来时亮出一句话。",
  params: {
    value: { label: "数字", type: "number", default: 47, min: 1, max: 999, locales: { en: { label: "Number" } } },
    unit: { label: "单位", type: "text", default: "分钟", maxLength: 4, locales: { en: { label: "Unit" } } },
    caption: {
      label: "数字下面的一句话",
      type: "text",
      default: "开完会，还要写这么久的纪要",
      maxLength: 32,
      locales: { en: { label: "Line under the number" } },
    },
  },
}

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The scene's cues are tied to this tempo: one beat lasts 60 / 124 ≈ 0.484 s and one bar ≈ 1.935
 * s.
 */
const BPM = 124
const BEAT = 60 / BPM
const BAR = 4 * BEAT
const W = 1920
const H = 1080

/** The scene's second and length, and how many beats of the whole film have passed. */
function clock({ params, frame, fps, durationInFrames }: SceneInput) {
  // `f0` is the film frame at which this scene starts; it is not declared in `meta`, and a missing
  // or non-numeric value counts as 0, so the beats then run from the scene's own start. With f0 =
  // 120 at 30 fps, frame 0 is 4 s into the film, or about 8.27 beats.
  const beat = ((Number(params.f0) || 0) + frame) / fps / BEAT
  return { t: frame / fps, dur: durationInFrames / fps, beat }
}

// Easings

type Ease = (p: number) => number
const lin: Ease = p => p
/**
 * Cubic, one power above the digit in the name: at p = 0.5 it has already reached 0.875. `p3o` is
 * quartic and reaches 0.9375 there.
 */
const p2o: Ease = p => 1 - (1 - p) ** 3
const p3o: Ease = p => 1 - (1 - p) ** 4
/**
 * Flat at both ends, so a slow drift starts and stops without a jerk.
 */
const sineIO: Ease = p => (1 - Math.cos(Math.PI * p)) / 2
/** Overshoots before it settles. */
const backO =
  (s = 1.7): Ease =>
  p =>
    1 + (s + 1) * (p - 1) ** 3 + s * (p - 1) ** 2

/**
 * Holds progress at 0 before a cue and at 1 after it, which lets every animation be computed from
 * `t` alone, with no state kept between frames.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))

/** From a to b in `dur` seconds from `at`. */
function tw(t: number, at: number, dur: number, a: number, b: number, ease = lin): number {
  // The result rests at `a` before `at` and at `b` after `at + dur`. `dur` must not be 0, since at
  // `t === at` the division would be 0 / 0 and give NaN.
  return a + (b - a) * ease(clamp01((t - at) / dur))
}

// Params

function defaultOf(key: string): unknown {
  // The wider type allows a lookup by any string; a key that `meta` lacks yields undefined instead
  // of a type error.
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // An empty string is kept as the chosen text; only a value that is not a string gives way to the
  // default.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  // A missing value becomes NaN and falls back to the default, but null and "" convert to 0, which
  // is finite and stays. The `min` and `max` in `meta` are not applied here, so callers set their
  // own bounds.
  const value = Number(params[key])
  return Number.isFinite(value) ? value : Number(defaultOf(key)) || 0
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
  // A character outside every class, such as "a", counts as 0.54. The patterns carry no `g` flag,
  // so `test` keeps no position from one call to the next.
  const factor = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.54
  // Spreading the string walks whole code points, so a surrogate pair counts once. Spacing is
  // added after the last character too, as CSS letter spacing does. "分钟" at size 214 comes to 428.
  return [...text].reduce((width, character) => width + spacing + size * factor(character), 0)
}

/** The size at which a line has room. */
const fitted = (text: string, size: number, width: number, spacing = 0) =>
  Math.min(size, (size * width) / Math.max(1, textWidth(text, size, spacing)))

// Colours and pieces

function palette({ theme }: SceneInput) {
  // Only six-digit hex passes, because other pieces append two alpha digits to these colours;
  // "#fff" or "red" would make an invalid colour there and so gets the fallback.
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

type Palette = ReturnType<typeof palette>

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A box of 1920 × 1080, scaled into the middle of the frame. */
function Stage({ props, background, children }: { props: SceneInput; background?: string; children: ReactNode }) {
  const { width, height, fonts } = props
  const { bg, ink } = palette(props)
  // The smaller ratio keeps the whole box visible. A 1080 × 1920 frame gives k = 0.5625 and a box
  // 607.5 high, placed 656.25 from the top; the outer background fills the rest. Children can
  // therefore use 1920 × 1080 coordinates whatever the output size.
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

function Backdrop({ C, glowA = C.violet, glowB = C.accent, x = 0, y = 0 }: BackdropProps) {
  // The suffixes are alpha digits: 40 is about 25 % and 2e about 18 %. `glowA` and `glowB` must
  // therefore be six-digit hex as well.
  const glows = [
    `radial-gradient(ellipse at 28% 30%, ${glowA}40, transparent 58%)`,
    `radial-gradient(ellipse at 74% 72%, ${glowB}2e, transparent 60%)`,
  ]
  const ground = `linear-gradient(135deg, #0a1330, ${C.bg} 55%, #1a0b22)`
  // The layer reaches 40 px beyond the box on each side, so a shift by `x` or `y` of up to 40
  // uncovers no edge.
  return (
    <div
      style={{ position: "absolute", inset: -40, translate: `${x}px ${y}px`, background: `${glows.join()}, ${ground}` }}
    />
  )
}

function Vignette() {
  return <div style={{ ...FULL, background: "radial-gradient(ellipse at center, transparent 48%, rgba(0,0,0,.55))" }} />
}
// end of kit

const ICON_SIZE = 190
/** The corner of an icon that stands where the burst begins. */
const [CX, CY] = [(W - ICON_SIZE) / 2, 420]
/**
 * `at` is the second an icon appears, `s` its overshoot, `tx` and `ty` its final top left corner,
 * and `rot` the tilt it straightens from. `name` picks the drawing and is also the React key, so
 * it must stay unique.
 */
const ICONS = [
  { name: "clock", at: 0.3, s: 1.6, tx: 110, ty: 90, rot: -40 },
  { name: "mic", at: 0.42, s: 1.8, tx: 1620, ty: 90, rot: 30 },
  { name: "doc", at: 0.54, s: 1.6, tx: 130, ty: 770, rot: 25 },
  { name: "done", at: 0.66, s: 1.8, tx: 1610, ty: 770, rot: -30 },
]

/** In the seconds after `local` 0, with its outline drawn as far as `drawn`. */
function Drawing({ name, drawn, local, C }: { name: string; drawn: number; local: number; C: Palette }) {
  // 56.5 is close to the circumference of a circle of radius 9 (2π · 9 ≈ 56.55), so one dash
  // covers the whole ring and the offset hides the part not drawn yet. The ring is turned by -90°
  // to start at the top.
  const round = { strokeDasharray: 56.5, strokeDashoffset: 56.5 * (1 - drawn) }
  // Degrees: the gold hand goes round once in 3 s.
  const turn = 120 * local
  if (name === "clock") {
    return (
      <>
        <circle cx="12" cy="12" r="9" {...round} transform="rotate(-90 12 12)" />
        <path d="M12 12V8" />
        <path d="M12 12V6.2" stroke={C.gold} transform={`rotate(${turn} 12 12)`} />
        <circle cx="12" cy="12" r="1.3" fill={C.gold} stroke="none" />
      </>
    )
  }
  if (name === "mic") {
    // Opacity swings between 0.35 and 1. The phase shift of 1.2 at 6 radians per second makes the
    // outer arc follow the inner one by 0.2 s, so the sound seems to travel outwards.
    const arc = (w: number) => 0.35 + 0.65 * (0.5 + 0.5 * Math.sin(6 * local - 1.2 * w))
    return (
      <>
        <path d="M7.5 6a2.5 2.5 0 0 1 5 0v5a2.5 2.5 0 0 1-5 0ZM4.5 11a5.5 5.5 0 0 0 11 0M10 16.5V20M7 20h6" />
        <path d="M17 8.5q1.2 1.8 0 3.6" stroke={C.gold} strokeWidth="1.4" opacity={arc(0)} />
        <path d="M19.6 5.8q2.4 3.6 0 7.2" stroke={C.gold} strokeWidth="1.4" opacity={arc(1)} />
      </>
    )
  }
  if (name === "doc") {
    return (
      <>
        <path d="M5 3h10l4 4v14H5Z" strokeDasharray="56" strokeDashoffset={56 * (1 - drawn)} />
        {[0, 1, 2].map(r => {
          // Rows start 0.25 s apart and take 0.35 s each; the third grows from 0.8 s to 1.15 s.
          const grown = clamp01((local - 0.3 - 0.25 * r) / 0.35)
          const [y, color] = [11 + 3 * r, r === 2 ? C.red : "#fff"]
          // Nothing is rendered at length 0, because the round line caps inherited from the svg
          // would already show a dot.
          return grown > 0 && <path key={r} d={`M9 ${y}h${6 * grown}`} strokeWidth="1.5" stroke={color} />
        })}
      </>
    )
  }
  // Reached by any name not matched above, "done" among them. The tick swells by 8 % either way,
  // and the two translations around the scale keep it centred on (12, 12).
  const pulse = 1 + 0.08 * Math.sin(2.4 * local)
  return (
    <>
      <circle cx="12" cy="12" r="9" {...round} transform="rotate(-90 12 12)" />
      <path
        d="M8 12.3l2.8 2.8 5.2-6"
        stroke={C.gold}
        strokeWidth="1.8"
        transform={`translate(12 12) scale(${pulse}) translate(-12 -12)`}
      />
    </>
  )
}

export default function Hook(props: SceneInput) {
  const { t, beat } = clock(props)
  const C = palette(props)
  // Rounded and kept at 1 or more here. The width estimate below uses this final number rather
  // than the one on show, so the scale does not jump as digits are added: 999 with "分钟" needs
  // about 1611 px and is scaled to about 0.93, while 47 stays at 1.
  const target = Math.max(1, Math.round(num(props, "value")))
  const cp = clamp01((t - 0.47) / 1)
  // Fast at first, then slowing: at t = 0.97 `cp` is 0.5 and `eased` about 0.823, so a target of
  // 47 shows 39. The clamp on `cp` makes the count end exactly on the target at 1.47 s.
  const eased = 1 - (1 - cp) ** 2.5
  const shown = t < 0.47 ? 0 : Math.round(eased * target)
  // Shares `cp` with the count, so the icons fly outwards during the same second.
  const expand = p2o(cp)
  const drift = sineIO(clamp01(t / 3.9))
  // The two moves meet at 2.33 s (0.5 + 1.83) with a scale of 1; change a time or scale at the
  // joint on both sides, or the picture jumps.
  const camera = t < 2.33 ? tw(t, 0.5, 1.83, 0.92, 1, p2o) : tw(t, 2.33, 1.54, 1, 1.09, p2o)
  const entry = p3o(clamp01((t - 0.27) / 0.7))
  const unitIn = backO(1.4)(clamp01((t - 1.27) / 0.55))
  const caption = p3o(clamp01((t - BAR) / 0.5))
  // From the film's fourth beat on, each beat starts at 1 and has faded to about 0.05 halfway to
  // the next. This follows the film's beat, while the caption is timed from the start of the
  // scene.
  const kick = beat >= 4 ? Math.exp(-6 * (beat % 1)) : 0
  const line = txt(props, "caption")
  const unit = txt(props, "unit")
  // Long numbers and units share the width of the frame.
  const room = Math.min(1, 1500 / (textWidth(String(target), 640) * 0.95 + textWidth(unit, 214) + 16))
  const face = "'Inter', 'Helvetica Neue', Arial, sans-serif"
  // The backdrop and its dark layer stand outside the scaled group, so the camera moves only
  // icons, number and caption. The gold rim and the vignette come last to lie over everything.
  return (
    <Stage props={props}>
      <Backdrop C={C} glowA="#5064C8" glowB="#B45096" x={6 * drift} y={-4 * drift} />
      <div style={{ ...FULL, background: "#000", opacity: 0.62 }} />
      <div
        style={{
          ...FULL,
          transform: `scale(${camera}) translate(${3 * drift}px, ${tw(t, 0, 3.9, 2, 0.4)}px)`,
          transformOrigin: "50% 50%",
        }}
      >
        {ICONS.map(({ name, at, s, tx, ty, rot }) => {
          const p = clamp01((t - at) / 0.55)
          // Overshoots 1 by roughly 9 to 11 % with the values of `s` above. The scale uses that,
          // while opacity and rotation clamp it so that the tilt does not swing past upright.
          const e = backO(s)(p)
          // Goes from 0.6 to 0: an icon first appears six tenths of the way from its final place
          // to (CX, CY). The clock starts at left 110 + 755 · 0.6 = 563 and ends at 110.
          const k = 0.6 * (1 - expand)
          return (
            <svg
              key={name}
              viewBox="0 0 24 24"
              width={ICON_SIZE}
              height={ICON_SIZE}
              fill="none"
              stroke="#fff"
              strokeWidth="1.6"
              strokeLinecap="round"
              strokeLinejoin="round"
              style={{
                position: "absolute",
                left: tx + (CX - tx) * k,
                top: ty + (CY - ty) * k,
                opacity: 0.85 * clamp01(e),
                transform: `scale(${Math.max(0, e)}) rotate(${rot * (1 - Math.min(1, e))}deg)`,
              }}
            >
              <Drawing name={name} drawn={p2o(p)} local={Math.max(0, t - at)} C={C} />
            </svg>
          )
        })}
        <div
          style={{
            ...FULL,
            height: H - 120,
            display: "flex",
            alignItems: "center",
            justifyContent: "center",
            perspective: 2000,
          }}
        >
          <div
            style={{
              display: "flex",
              alignItems: "baseline",
              fontFamily: face,
              lineHeight: 0.9,
              whiteSpace: "pre",
              opacity: entry,
              transform: `translateZ(${-300 * (1 - entry)}px) rotateY(${10 * (1 - entry)}deg) scale(${room * (0.7 + 0.3 * entry)})`,
            }}
          >
            <span
              style={{
                display: "inline-block",
                fontSize: 640,
                fontWeight: 900,
                letterSpacing: "-0.04em",
                fontVariantNumeric: "tabular-nums",
                transform: `scale(${0.476 + 0.524 * eased})`,
                transformOrigin: "50% 100%",
              }}
            >
              {shown}
            </span>
            <span
              style={{
                display: "inline-block",
                marginLeft: 16,
                fontSize: 214,
                fontWeight: 700,
                color: C.gold,
                opacity: clamp01(1.2 * unitIn),
                transform: `translateX(${60 * (1 - unitIn)}px) rotate(${20 * (1 - unitIn)}deg) scale(${0.4 + 0.6 * unitIn})`,
              }}
            >
              {unit}
            </span>
          </div>
        </div>
        <div
          style={{
            ...FULL,
            top: 812 + 40 * (1 - caption),
            height: 110,
            textAlign: "center",
            whiteSpace: "pre",
            fontSize: fitted(line, 76, 1280),
            fontWeight: 800,
            opacity: caption,
            clipPath: `inset(0 ${100 * (1 - caption)}% 0 0)`,
          }}
        >
          {line}
        </div>
      </div>
      <div
        style={{
          ...FULL,
          boxShadow: `inset 0 0 ${180 + 120 * kick}px ${C.gold}`,
          opacity: 0.04 + 0.06 * kick,
        }}
      />
      <Vignette />
    </Stage>
  )
}
