// Problem: what is left of a meeting lies on three phones; eight questions besiege whoever has to sort it out.

export const meta = {
  title: "二 · 会后乱麻",
  description: "三部手机散开，中间那部变成一个“你”，八个问题随音符围上来，音乐停住时画面定格。",
  params: {
    chatTitle: {
      label: "群聊名",
      type: "text",
      default: "新品项目组（12）",
      maxLength: 12,
      locales: { en: { label: "Group chat" } },
    },
    chatLines: {
      label: "群聊消息",
      type: "list",
      default: ["纪要谁来发？", "刚才定的是哪天？", "我也不记得了", "工厂谁去联系？"],
      maxLength: 16,
      locales: { en: { label: "Chat messages" } },
    },
    chatBadge: { label: "未读数", type: "text", default: "99+", maxLength: 4, locales: { en: { label: "Unread" } } },
    recordTitle: {
      label: "录音标题",
      type: "text",
      default: "会议录音",
      maxLength: 10,
      locales: { en: { label: "Recording" } },
    },
    recordTime: {
      label: "录音长度",
      type: "text",
      default: "02:13:45",
      maxLength: 10,
      locales: { en: { label: "Length of the recording" } },
    },
    docTitle: {
      label: "纪要名",
      type: "text",
      default: "会议纪要（未完成）",
      maxLength: 12,
      locales: { en: { label: "Minutes" } },
    },
    docMissing: {
      label: "缺了什么",
      type: "list",
      default: ["结论：待补", "负责人：待定"],
      max: 2,
      maxLength: 12,
      locales: { en: { label: "What is missing" } },
    },
    recordNote: {
      label: "录音下的小字",
      type: "text",
      default: "还有两小时没人听",
      maxLength: 16,
      locales: { en: { label: "Line under the recording" } },
    },
    centerLabel: {
      label: "圆里的字",
      type: "text",
      default: "你",
      maxLength: 3,
      locales: { en: { label: "Word in the circle" } },
    },
    bubbles: {
      label: "八个问题",
      type: "list",
      default: [
        "到底定了没有？",
        "谁来跟进？",
        "截止是哪天？",
        "录音谁去听？",
        "待办在哪里？",
        "又要再开一次？",
        "我漏掉了什么？",
        "纪要发了吗？",
      ],
      min: 8,
      max: 8,
      maxLength: 12,
      locales: { en: { label: "Eight questions" } },
    },
  },
}

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The beat and bar lengths follow from this: at 124 a beat lasts 60 / 124 ≈ 0.484 s and a bar ≈
 * 1.935 s. A new tempo moves the morph, the bubbles and the final stop, while offsets written in
 * plain seconds stay where they are.
 */
const BPM = 124
const BEAT = 60 / BPM
const BAR = 4 * BEAT
/**
 * Layout units, not output pixels: pieces are placed against 1920 × 1080, and Stage scales them to
 * the real frame.
 */
const W = 1920
const H = 1080

/** The scene's second and length, and how many beats of the whole film have passed. */
function clock({ params, frame, fps, durationInFrames }: SceneInput) {
  // A missing or non-numeric f0 counts as 0. With f0 = 0 at 30 fps, frame 30 is one second in and
  // gives 1 / 0.484 ≈ 2.07 beats.
  const beat = ((Number(params.f0) || 0) + frame) / fps / BEAT
  return { t: frame / fps, dur: durationInFrames / fps, beat }
}

// Easings

type Ease = (p: number) => number
const p2o: Ease = p => 1 - (1 - p) ** 3
/**
 * Callers clamp p first, because the even power turns back past the end: p = 1 gives 1, but p = 2
 * would give 0 again.
 */
const p3o: Ease = p => 1 - (1 - p) ** 4
/**
 * The branch at 1 is what lets it arrive: the formula alone stops at 1 - 2 ** -10 ≈ 0.999.
 */
const expoO: Ease = p => (p >= 1 ? 1 : 1 - 2 ** (-10 * p))
/** Overshoots before it settles. */
const backO =
  (s = 1.7): Ease =>
  p =>
    1 + (s + 1) * (p - 1) ** 3 + s * (p - 1) ** 2

/**
 * Turns (now - start) / length into progress that is 0 before the start and 1 after the end. It
 * also trims the overshoot of backO where the value serves as an opacity.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))

/** Irregular, but the same for the same integer: at least 0 and below 1. */
function hash(n: number): number {
  // Math.imul keeps the low 32 bits of the product; a plain * would round them away once the
  // product passes 2 ** 53, and the mixing rests on those bits.
  let x = Math.imul(n ^ 0x9e3779b9, 0x85ebca6b)
  x = Math.imul(x ^ (x >>> 13), 0xc2b2ae35)
  x ^= x >>> 16
  // The shift by 0 reads the signed result as unsigned; without it, values with the top bit set
  // would come out negative.
  return (x >>> 0) / 2 ** 32
}

// Params

function defaultOf(key: string): unknown {
  // The wider type allows a lookup by any string. An undeclared key gives undefined, which txt
  // turns into an empty text and list into an empty array.
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // An empty string is still a string, so a text that was cleared stays empty; the default steps
  // in only for a missing value or one of another type.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  // Unlike an empty text in txt, an empty array brings the default items back. The number of items
  // is not enforced here, so callers slice the list or index it with a fallback.
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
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
  // The order of WIDTHS matters: W and M must meet 0.84 before the class of capitals gives them
  // 0.64. What no class covers, such as a small "a", counts as 0.54.
  const factor = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.54
  // Spreading the text walks it by code point, so a character made of a surrogate pair counts
  // once. "Hi" at size 100 gives 64 + 28 = 92.
  return [...text].reduce((width, character) => width + spacing + size * factor(character), 0)
}

/** The size at which a line has room. */
const fitted = (text: string, size: number, width: number, spacing = 0) =>
  Math.min(size, (size * width) / Math.max(1, textWidth(text, size, spacing)))

// Colours and pieces

function palette({ theme }: SceneInput) {
  // Only six-digit hex passes, because Backdrop appends two alpha digits to its glow colours. A
  // colour name or a short hex would make those strings invalid, so the fallback replaces it.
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
  // The smaller ratio keeps the whole box in view and leaves bars in the other direction. A frame
  // of 1080 × 1080 gives k = 0.5625, so the box is 607.5 high and starts 236.25 from the top.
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
  // The suffixes are alpha digits: 40 is about 25 percent and 2e about 18, so both glows must
  // arrive as six-digit hex.
  const glows = [
    `radial-gradient(ellipse at 28% 30%, ${glowA}40, transparent 58%)`,
    `radial-gradient(ellipse at 74% 72%, ${glowB}2e, transparent 60%)`,
  ]
  const ground = `linear-gradient(135deg, #0a1330, ${C.bg} 55%, #1a0b22)`
  // The layer reaches 40 units past the stage on each side, so x and y can shift it that far
  // without baring an edge. The ground comes last in the list because the first background layer
  // lies on top.
  return (
    <div
      style={{ position: "absolute", inset: -40, translate: `${x}px ${y}px`, background: `${glows.join()}, ${ground}` }}
    />
  )
}

function Vignette() {
  return <div style={{ ...FULL, background: "radial-gradient(ellipse at center, transparent 48%, rgba(0,0,0,.55))" }} />
}

/**
 * Spread this first in a style, so that later keys win; the question bubbles replace its border in
 * that way.
 */
const glass = (radius = 28): CSSProperties => ({
  boxSizing: "border-box",
  borderRadius: radius,
  background: "linear-gradient(160deg, rgba(255,255,255,.1), rgba(255,255,255,.035))",
  border: "1px solid rgba(255,255,255,.12)",
  boxShadow: "0 30px 80px rgba(0,0,0,.45), inset 0 1px 0 rgba(255,255,255,.08)",
})

/** Line art on a grid of 24 by 24. */
const ICON: Record<string, string> = {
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

function Icon({ name, size, color, stroke = 1.8, style }: IconProps) {
  // Object.hasOwn keeps inherited names such as "toString" from passing as icons; an unknown name
  // draws the spark.
  const path = Object.hasOwn(ICON, name) ? ICON[name] : ICON.spark
  return (
    <svg viewBox="0 0 24 24" width={size} height={size} style={{ display: "block", flex: "none", ...style }}>
      <path d={path} fill="none" stroke={color} strokeWidth={stroke} strokeLinecap="round" strokeLinejoin="round" />
    </svg>
  )
}
// end of kit

const [PHONE_W, PHONE_H] = [320, 650]
/**
 * The points are tile centres, from which Problem subtracts 52, half of a tile. A row's position
 * also sets its delay, its sway and its colour, so reordering the rows changes more than the
 * layout.
 */
const ICONS: [name: string, x: number, y: number][] = [
  ["chat", 330, 190],
  ["mail", 1560, 210],
  ["calendar", 250, 560],
  ["bell", 1660, 520],
  ["link", 420, 880],
  ["users", 1480, 860],
  ["folder", 720, 120],
  ["doc", 1210, 110],
  ["clock", 960, 960],
]
/**
 * The angle picks a point on an ellipse round the centre, and dx and dy then nudge it. Since y
 * grows downward, 270 is the top and the rows run clockwise. The first lands at 960 + 14 = 974
 * across and 540 - 344.4 - 8 = 187.6 down. Row i carries question i.
 */
const BUBBLES: [degrees: number, dx: number, dy: number][] = [
  [270, 14, -8],
  [315, 122, 63],
  [0, 86, 63],
  [45, 79, -9],
  [90, 0, 0],
  [135, -124, -32],
  [180, -79, 1],
  [225, -128, 45],
]
/**
 * About 3.87 s in, and the origin for what follows. The last bubble starts 4.5 beats later and
 * settles at about 6.5 s; as motion stops a beat before the end, the scene needs about 7 s to show
 * them settled.
 */
const MORPH_AT = 2 * BAR
/**
 * Shared by the layer over the shrinking phone and by the circle, so that no change of colour
 * shows when one takes over from the other.
 */
const TEAL = "linear-gradient(150deg, #2DD4BF, #0D9488)"
const CLOCK_FACE = "'Inter', 'Helvetica Neue', Arial, sans-serif"

/**
 * Centring by left and top leaves transform free for the animations, which then scale and turn
 * round the middle of the box.
 */
const centred = (width: number, height: number): CSSProperties => ({
  position: "absolute",
  left: (W - width) / 2,
  top: (H - height) / 2,
  width,
  height,
  boxSizing: "border-box",
})

/**
 * The caller's style is spread last, so it can replace the radius as well as add a transform.
 * Border and insets leave a screen 320 - 4 - 36 = 280 wide, which the text widths in Chat and
 * Minutes have to respect.
 */
function Phone({ style, children }: { style: CSSProperties; children: ReactNode }) {
  return (
    <div
      style={{
        ...centred(PHONE_W, PHONE_H),
        borderRadius: 42,
        background: "#10172A",
        border: "2px solid rgba(255,255,255,.16)",
        boxShadow: "0 40px 90px rgba(0,0,0,.55), inset 0 0 0 7px #05070E",
        ...style,
      }}
    >
      <div
        style={{
          position: "absolute",
          left: "50%",
          top: 14,
          width: 70,
          height: 20,
          marginLeft: -35,
          borderRadius: 10,
          background: "#05070E",
        }}
      />
      <div style={{ position: "absolute", inset: "48px 18px 22px", overflow: "hidden", fontSize: 26 }}>{children}</div>
    </div>
  )
}

const title: CSSProperties = { fontSize: 26, fontWeight: 800, lineHeight: 1.3 }

function Chat({ props, C, now }: { props: SceneInput; C: Palette; now: number }) {
  // The width of 210 leaves room for the badge. The default name is estimated at 8.28 × 26 ≈ 215,
  // so it is set at about 25.4 instead of 26.
  const name = txt(props, "chatTitle")
  return (
    <>
      <div style={{ display: "flex", alignItems: "center", justifyContent: "space-between", marginBottom: 18 }}>
        <span style={{ ...title, fontSize: fitted(name, 26, 210), whiteSpace: "pre" }}>{name}</span>
        <span
          style={{
            padding: "2px 9px",
            borderRadius: 16,
            background: C.red,
            color: "#fff",
            fontSize: 23,
            fontWeight: 800,
          }}
        >
          {txt(props, "chatBadge")}
        </span>
      </div>
      {list(props, "chatLines").map((line, i) => (
        <div
          key={i}
          style={{
            width: "fit-content",
            maxWidth: 236,
            boxSizing: "border-box",
            marginLeft: i % 2 ? 46 : 0,
            marginBottom: 14,
            padding: "11px 12px",
            borderRadius: 18,
            background: i % 2 ? "rgba(24,217,232,.16)" : "rgba(255,255,255,.1)",
            opacity: clamp01((now - 0.5 - 0.35 * i) / 0.25),
          }}
        >
          {line}
        </div>
      ))}
    </>
  )
}

/**
 * The bars come 0.12 s apart and the seventh is full at 1.62 s, before the missing items start at
 * 1.8 s and 2.2 s. Changing the number of bars means checking that gap.
 */
function Minutes({ props, C, now }: { props: SceneInput; C: Palette; now: number }) {
  const name = txt(props, "docTitle")
  return (
    <>
      <div style={{ ...title, fontSize: fitted(name, 26, 274), whiteSpace: "pre", marginBottom: 24 }}>{name}</div>
      {[92, 70, 84, 40, 76, 58, 66].map((width, r) => (
        <div
          key={r}
          style={{
            width: `${width}%`,
            height: 16,
            marginBottom: 20,
            borderRadius: 8,
            background: r === 3 || r === 6 ? `${C.red}88` : "rgba(255,255,255,.18)",
            opacity: clamp01((now - 0.7 - 0.12 * r) / 0.2),
          }}
        />
      ))}
      {list(props, "docMissing")
        .slice(0, 2)
        .map((line, i) => (
          <div
            key={i}
            style={{
              marginTop: 14,
              color: C.red,
              fontSize: 28,
              fontWeight: 800,
              opacity: clamp01((now - 1.8 - 0.4 * i) / 0.3),
            }}
          >
            {line}
          </div>
        ))}
    </>
  )
}

function Recording({ props, C, now }: { props: SceneInput; C: Palette; now: number }) {
  return (
    <div style={{ display: "flex", flexDirection: "column", alignItems: "center", paddingTop: 70 }}>
      <div style={title}>{txt(props, "recordTitle")}</div>
      <div style={{ display: "flex", alignItems: "center", gap: 12, marginTop: 34 }}>
        <span
          style={{ width: 16, height: 16, borderRadius: 8, background: C.red, opacity: 0.5 + 0.5 * Math.sin(6 * now) }}
        />
        <span style={{ fontSize: 48, fontWeight: 800, fontFamily: CLOCK_FACE, fontVariantNumeric: "tabular-nums" }}>
          {txt(props, "recordTime")}
        </span>
      </div>
      <div style={{ display: "flex", alignItems: "center", gap: 5, height: 150, marginTop: 30 }}>
        {Array.from({ length: 26 }, (_, i) => {
          // The hash gives each bar a fixed share between 0.4 and 1, so the row looks irregular
          // and yet repeats exactly for the same frame. Heights stay from 14 to below 104, inside
          // the row of 150.
          const height = 14 + 90 * Math.abs(Math.sin(1.7 * i + 5 * now)) * (0.4 + 0.6 * hash(i))
          return <span key={i} style={{ flex: "none", width: 6, height, borderRadius: 3, background: C.accent }} />
        })}
      </div>
      <div style={{ marginTop: 24, color: C.mute }}>{txt(props, "recordNote")}</div>
    </div>
  )
}

/**
 * The picture depends on the props alone, with no state or effect, so a frame looks the same
 * whichever one was drawn before it. Keep new motion a function of time for that reason.
 */
export default function Problem(props: SceneInput) {
  const { t, dur } = clock(props)
  const C = palette(props)
  const stop = dur - BEAT
  // Motion reads now, which stands still for the last beat; only the black veil at the end reads
  // t. An animation driven by t would keep moving through the freeze.
  const now = Math.min(t, stop)
  // Sways by 4 × amp units either way. The index changes both speed and phase, so neighbours do
  // not move in step.
  const drift = (i: number, amp: number) => 4 * amp * Math.sin(now * (1.6 + 0.2 * i) + i)
  // The curve first reaches 1 at about 42 percent of its 0.7 s and then overshoots to about 1.07.
  // Both uses clamp it, so it acts as a fade that is complete after some 0.29 s.
  const entry = (at: number) => backO(1.4)(clamp01((now - at) / 0.7))
  const sideOut = 1 - p2o(clamp01((now - MORPH_AT) / 0.33))
  // One progress value drives the squash, the corners, the teal layer and the fading of the
  // recording, which keeps them together during the collapse.
  const m = p3o(clamp01((now - MORPH_AT) / 0.6))
  // The phone stays until 0.51 s after the morph begins, when it has practically reached its final
  // size, and is gone at 0.6 s, just as the circle above it becomes opaque.
  const centerFade = 1 - clamp01((now - (MORPH_AT + 0.51)) / 0.09)
  // In a scene that is too short for the ramp the pressure is there at once.
  const pressure = clamp01((now - (MORPH_AT + 1.6)) / Math.max(0.001, stop - MORPH_AT - 1.6))
  // The translation stands first in the transform, so the phone travels along the stage's
  // horizontal and not along its own tilted axis.
  const side = (at: number, direction: number): CSSProperties => {
    const fan = expoO(clamp01((now - at) / 1.08))
    // Grows from 0.86 to 0.92 while fanning out, then loses 15 percent on leaving, ending at 0.92
    // × 0.85 ≈ 0.78.
    const scale = (0.86 + 0.06 * fan) * (1 - 0.15 * (1 - sideOut))
    return {
      transform: `translateX(${direction * 370 * fan}px) rotate(${direction * 10 * fan}deg) scale(${scale})`,
      opacity: clamp01(entry(at)) * sideOut,
    }
  }
  const middle = clamp01(entry(0.08))
  // At m = 1 the first scale turns 320 × 650 into 220 × 220, the size of the circle. Scaling
  // instead of resizing spares the phone's contents a new layout.
  const squash = `scale(${1 + (220 / PHONE_W - 1) * m}, ${1 + (220 / PHONE_H - 1) * m}) scale(${0.84 + 0.16 * middle})`
  // Radii are squashed along with the box, so they must end as half of the unscaled sides: 160 ×
  // 220 / 320 and 325 × 220 / 650 both give 110, a true circle.
  const corners = `${mix(42, 160, m)}px / ${mix(42, 325, m)}px`
  const circle = backO(1.4)(clamp01((now - MORPH_AT) / 0.55)) * (1 + 0.03 * Math.sin(3.2 * now))
  const word = txt(props, "centerLabel")
  const questions = list(props, "bubbles")
  return (
    <Stage props={props}>
      <Backdrop C={C} glowA="#14B8A6" glowB={C.violet} />
      {ICONS.map(([name, x, y], i) => {
        // Tiles start 0.07 s apart; the ninth begins at 0.89 s and settles at 1.34 s, well before
        // the morph takes them away.
        const e = backO(1.6)(clamp01((now - 0.33 - 0.07 * i) / 0.45))
        const out = 1 - p2o(clamp01((now - MORPH_AT) / 0.3))
        return (
          <div
            key={i}
            style={{
              ...glass(30),
              position: "absolute",
              left: x - 52,
              top: y - 52,
              width: 104,
              height: 104,
              display: "flex",
              alignItems: "center",
              justifyContent: "center",
              opacity: clamp01(e) * out,
              transform: `translateY(${drift(i, 1)}px) scale(${Math.max(0, e) * (0.85 + 0.15 * out)})`,
            }}
          >
            <Icon name={name} size={50} color={[C.accent, C.purple, C.ink][i % 3]} />
          </div>
        )
      })}
      <Phone style={side(0.2, -1)}>
        <Chat props={props} C={C} now={now} />
      </Phone>
      <Phone style={side(0.28, 1)}>
        <Minutes props={props} C={C} now={now} />
      </Phone>
      <Phone style={{ borderRadius: corners, transform: squash, opacity: middle * centerFade }}>
        <div style={{ opacity: 1 - clamp01(m / 0.45) }}>
          <Recording props={props} C={C} now={now} />
        </div>
      </Phone>
      <div
        style={{
          ...centred(PHONE_W, PHONE_H),
          borderRadius: corners,
          background: TEAL,
          boxShadow: `0 0 ${50 * m}px #2DD4BF`,
          transform: squash,
          opacity: m * centerFade,
        }}
      />
      <div
        style={{
          ...centred(220, 220),
          borderRadius: 110,
          background: TEAL,
          boxShadow: "0 0 60px #2DD4BF88, 0 0 160px #2DD4BF55",
          display: "flex",
          alignItems: "center",
          justifyContent: "center",
          color: "#fff",
          fontSize: fitted(word, 104, 140),
          fontWeight: 800,
          opacity: clamp01((now - (MORPH_AT + 0.3)) / 0.3),
          transform: `scale(${circle})`,
        }}
      >
        {word}
        {[0, 1, 2].map(d => {
          // The 104 is the circle's radius of 110 less half a dot, so the dots orbit its centre at
          // 140, outside the edge. Starting 2.1 rad apart spreads them about a third of a turn;
          // different speeds then break the pattern.
          const angle = now * (1.2 + 0.3 * d) + 2.1 * d
          const place = { left: 104 + 140 * Math.cos(angle), top: 104 + 140 * Math.sin(angle), width: 12, height: 12 }
          const color = d === 1 ? C.purple : C.ink
          return (
            <span
              key={d}
              style={{ position: "absolute", ...place, borderRadius: 6, background: color, opacity: 0.8 }}
            />
          )
        })}
      </div>
      {BUBBLES.map(([degrees, dx, dy], i) => {
        const a = (degrees * Math.PI) / 180
        // The first bubble comes one beat after the morph starts and the others follow at half
        // beats, the eighth 4.5 beats after it.
        const e = backO(1.4)(clamp01((now - (MORPH_AT + BEAT + (i * BEAT) / 2)) / 0.45))
        // Grows with pressure to 7 units either way. Because it reads now, the shaking halts in
        // mid-swing at the stop.
        const jitter = 7 * pressure * Math.sin(31 * now + 1.9 * i)
        // The percentages refer to the bubble itself, so it is centred on its point whatever the
        // length of its question. The opposite sign of the vertical part makes the shake run along
        // a diagonal.
        const shift = `translate(-50%, -50%) translate(${jitter}px, ${drift(i, 1.4) - 0.6 * jitter}px)`
        return (
          <div
            key={i}
            style={{
              ...glass(40),
              position: "absolute",
              left: W / 2 + 420 * Math.cos(a) + dx,
              top: H / 2 + 344.4 * Math.sin(a) + dy,
              display: "flex",
              alignItems: "center",
              gap: 14,
              padding: "18px 30px",
              border: `2px solid rgba(239,68,68,${0.2 + 0.5 * pressure})`,
              fontSize: 34,
              fontWeight: 700,
              whiteSpace: "pre",
              opacity: clamp01(e),
              transform: `${shift} scale(${Math.max(0, e)})`,
            }}
          >
            <span style={{ width: 14, height: 14, borderRadius: 7, background: [C.red, "#F59E0B", C.purple][i % 3] }} />
            {questions[i] ?? ""}
          </div>
        )
      })}
      <Vignette />
      <div style={{ ...FULL, background: "#000", opacity: 0.55 * clamp01((t - stop) / 0.12) }} />
    </Stage>
  )
}

/**
 * Does not clamp p; the corner radii stay in range because m does. As a function declaration it is
 * hoisted, so Problem can use it from above.
 */
function mix(a: number, b: number, p: number): number {
  return a + (b - a) * p
}
