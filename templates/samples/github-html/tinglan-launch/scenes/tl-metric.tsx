// Metric: the minutes are ready, a big figure tells how soon, and two lines are typed with the plucked notes.

export const meta = {
  title: "五 · 三分钟",
  description: "纪要卡片让到一边，立体的大数字弹出来，随后打出两行字，后一行落在渐变胶囊里。",
  params: {
    badge: { label: "产品名", type: "text", default: "听澜纪要", maxLength: 8, locales: { en: { label: "Product" } } },
    cardTitle: {
      label: "卡片标题",
      type: "text",
      default: "周会纪要整理好了",
      maxLength: 12,
      locales: { en: { label: "Card title" } },
    },
    cardTime: {
      label: "卡片时间",
      type: "text",
      default: "· 刚刚",
      maxLength: 6,
      locales: { en: { label: "Card time" } },
    },
    cardRows: {
      label: "卡片三行",
      type: "list",
      default: ["结论", "待办", "风险"],
      min: 3,
      max: 3,
      maxLength: 4,
      locales: { en: { label: "Three rows" } },
    },
    cardPeople: {
      label: "卡片上的人",
      type: "list",
      default: ["@小陈", "@阿月", "@老周"],
      max: 4,
      maxLength: 6,
      locales: { en: { label: "People" } },
    },
    metric: { label: "大数字", type: "text", default: "3分钟", maxLength: 6, locales: { en: { label: "Figure" } } },
    metricNote: {
      label: "数字说明",
      type: "text",
      default: "从散会到发出纪要",
      maxLength: 12,
      locales: { en: { label: "What it measures" } },
    },
    lineA: {
      label: "第一行",
      type: "text",
      default: "结论和待办一次写清",
      maxLength: 14,
      locales: { en: { label: "First line" } },
    },
    accents: {
      label: "第一行的重点词",
      type: "list",
      default: ["结论", "待办"],
      maxLength: 4,
      help: "须是第一行里的词",
      locales: { en: { label: "Accent words of the first line", help: "They must stand in it" } },
    },
    lineB: {
      label: "第二行",
      type: "text",
      default: "散会就能去吃饭",
      maxLength: 10,
      locales: { en: { label: "Second line" } },
    },
  },
}

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The cues below count in bars of about 1.935 s: the figure comes at one bar, the typing after two
 * (3.871 s), the pill at three (5.806 s).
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
const p3o: Ease = p => 1 - (1 - p) ** 4
/**
 * Barely moves at first, with only 0.0625 at p = 0.5, so what leaves seems to gather speed.
 */
const p3i: Ease = p => p ** 4
/**
 * Both halves give 0.5 at p = 0.5, so the curve has no step in the middle.
 */
const p3io: Ease = p => (p < 0.5 ? 8 * p ** 4 : 1 - (2 - 2 * p) ** 4 / 2)
/** Overshoots before it settles. */
const backO =
  (s = 1.7): Ease =>
  p =>
    1 + (s + 1) * (p - 1) ** 3 + s * (p - 1) ** 2

const clamp01 = (v: number) => Math.min(1, Math.max(0, v))

/** Irregular, but the same for the same integer: at least 0 and below 1. */
function hash(n: number): number {
  // `Math.imul` multiplies as 32-bit integers; with plain `*` the product would exceed what a
  // double holds exactly and lose its low bits.
  let x = Math.imul(n ^ 0x9e3779b9, 0x85ebca6b)
  x = Math.imul(x ^ (x >>> 13), 0xc2b2ae35)
  x ^= x >>> 16
  // Bitwise results are signed, so `>>> 0` makes the value unsigned before the division; otherwise
  // half of the results would be negative.
  return (x >>> 0) / 2 ** 32
}

// Params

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
  // An empty array counts as not set and brings the default back, so a list cannot be cleared by
  // passing [].
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

// Texts

const CJK_RE = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/

/** What is typed at once: a character, or a word where words are written. An English line thus keeps the rhythm. */
function typeUnits(text: string): string[] {
  // One CJK character anywhere switches the whole text to single characters. Otherwise each word
  // keeps the spaces after it, so joining the units restores the text, apart from leading spaces.
  // "Notes in 3 minutes" gives four units; an empty text gives none.
  return CJK_RE.test(text) ? [...text] : (text.match(/\S+\s*/g) ?? [])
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
  // The first match wins, so a full-width comma counts as 1 and not as narrow punctuation.
  const factor = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.54
  // `spacing` must equal the letter spacing the text is rendered with, or the fitted size is
  // wrong.
  return [...text].reduce((width, character) => width + spacing + size * factor(character), 0)
}

/** The size at which a line has room. */
const fitted = (text: string, size: number, width: number, spacing = 0) =>
  Math.min(size, (size * width) / Math.max(1, textWidth(text, size, spacing)))

// Colours and pieces

function palette({ theme }: SceneInput) {
  // Anything but six-digit hex gives way to the fallback, since the colours are later joined with
  // alpha digits such as `2e`, `44` or `88`.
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
  // With the smaller ratio the box fits both ways, and the offsets below share the leftover space
  // equally. The coordinates in this scene count in box pixels, not output pixels.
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
  const glows = [
    `radial-gradient(ellipse at 28% 30%, ${glowA}40, transparent 58%)`,
    `radial-gradient(ellipse at 74% 72%, ${glowB}2e, transparent 60%)`,
  ]
  const ground = `linear-gradient(135deg, #0a1330, ${C.bg} 55%, #1a0b22)`
  // Reaches 40 px past the box on every side, leaving a margin for a shift.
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
 * Meant to be spread first, so that a caller can add place and size after it. With `border-box`
 * the 1 px border lies inside the given width and height.
 */
const glass = (radius = 28): CSSProperties => ({
  boxSizing: "border-box",
  borderRadius: radius,
  background: "linear-gradient(160deg, rgba(255,255,255,.1), rgba(255,255,255,.035))",
  border: "1px solid rgba(255,255,255,.12)",
  boxShadow: "0 30px 80px rgba(0,0,0,.45), inset 0 1px 0 rgba(255,255,255,.08)",
})

/** The app's mark: what was heard becomes what is done. */
function Logo({ size, id, glow = 0 }: { size: number; id: string; glow?: number }) {
  const halo = "radial-gradient(circle, rgba(24,217,232,.45), rgba(124,58,237,.18) 38%, transparent 68%)"
  // Gradient ids hold for the whole document, so each logo shown at the same time needs its own
  // `id`; with a repeated one, `url(#…)` would point to the first logo's gradients.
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
// end of kit

/** One unit for each eighth note. */
const STEP = BEAT / 2
/**
 * The first unit appears at `at` itself, hence the + 1, and the clamp gives 0 before that and the
 * full count after the last unit. With a step of about 0.242 s, three units are visible 0.5 s
 * after `at`.
 */
const unitsAt = (t: number, at: number, units: string[]) =>
  Math.min(units.length, Math.max(0, Math.floor((t - at) / STEP) + 1))

/** The places, counted in characters, at which an accent word stands. */
function marked(line: string, accents: string[]): Set<number> {
  const places = new Set<number>()
  // Empty words must be dropped: `indexOf` finds "" at every position and the search would advance
  // by 0, so the inner loop would not end.
  for (const word of accents.filter(Boolean)) {
    // The search goes on after the end of each match, so every separate occurrence is marked and
    // overlapping ones are not.
    for (let at = line.indexOf(word); at >= 0; at = line.indexOf(word, at + word.length)) {
      // `indexOf` counts UTF-16 units, while the line is rendered by code points, so the position
      // is converted. In "结论和待办一次写清" the words "结论" and "待办" give the places 0, 1, 3 and 4.
      const first = [...line.slice(0, at)].length
      for (const [i] of [...word].entries()) places.add(first + i)
    }
  }
  return places
}

function Card({ props, C }: { props: SceneInput; C: Palette }) {
  const title = txt(props, "cardTitle")
  return (
    <div style={{ padding: "36px 44px" }}>
      <div style={{ display: "flex", alignItems: "center", gap: 18, marginBottom: 44, fontSize: 30, fontWeight: 700 }}>
        <Logo size={44} id="card" />
        <span style={{ whiteSpace: "pre" }}>{title}</span>
        <span style={{ marginLeft: "auto", color: C.green }}>{txt(props, "cardTime")}</span>
      </div>
      {list(props, "cardRows")
        .slice(0, 3)
        .map((label, r) => (
          <div key={r} style={{ display: "flex", alignItems: "center", gap: 16, height: 40, marginBottom: 30 }}>
            <span style={{ flex: "none", width: 92, color: C.accent, fontSize: 24, fontWeight: 700 }}>{label}</span>
            {Array.from({ length: [2, 3, 1][r] }, (_, k) => {
              // Between 120 and 180 px. The hash gives a bar the same width in every frame, where
              // a random number would make it flicker. `5 * r + k` is a different seed for each
              // bar as long as a row has at most five. The fullest row needs at most 92 + 3 · (16
              // + 180) = 680 px, and the card has 710 px inside its border and padding.
              const width = 120 + 60 * hash(5 * r + k)
              return (
                <span key={k} style={{ width, height: 18, borderRadius: 9, background: "rgba(255,255,255,.18)" }} />
              )
            })}
          </div>
        ))}
      <div style={{ display: "flex", gap: 10, marginTop: 46 }}>
        {list(props, "cardPeople").map((person, i) => (
          <span
            key={i}
            style={{
              padding: "8px 20px",
              borderRadius: 24,
              background: `${C.purple}2e`,
              color: C.purple,
              fontSize: 28,
              fontWeight: 700,
              whiteSpace: "pre",
            }}
          >
            {person}
          </span>
        ))}
      </div>
    </div>
  )
}

export default function Metric(props: SceneInput) {
  const { t } = clock(props)
  const C = palette(props)
  // Everything below is derived from `t` alone, so frames can be rendered in any order. Card and
  // badge come in from 0.17 s to 0.87 s.
  const card = p3o(clamp01((t - 0.17) / 0.7))
  // From the first bar the card moves 0.18 · 1920 ≈ 346 px to the left, turns by 8° and shrinks by
  // 15 %, which makes room for the figure that pops up at the same moment.
  const pivot = p3io(clamp01((t - BAR) / 0.8))
  const pop = backO(1.6)(clamp01((t - BAR) / 0.7))
  // A swing of 2 % either way with a period of two beats. Its last factor stays 0 until the pop
  // has ended, 0.7 s after the bar, and then fades the swing in over 0.3 s, so the scale does not
  // jump.
  const breathe = 1 + 0.02 * Math.sin((Math.PI * (t - BAR) * BPM) / 60) * clamp01((t - BAR - 0.7) / 0.3)
  // Drives both card and figure, which slide 900 px to the left together and fade out by 0.6 s
  // after the second bar.
  const away = p3i(clamp01((t - 2 * BAR) / 0.6))
  // Reaches 1 at the moment `away` does, 0.6 s after the second bar, so the typed lines take over
  // just as the card and figure vanish.
  const typingOn = clamp01((t - (2 * BAR + 0.2)) / 0.4)
  // The pill opens at the third bar, 0.3 s before its first unit is typed.
  const pill = backO(1.4)(clamp01((t - 3 * BAR) / 0.6))
  const lineA = txt(props, "lineA")
  const lineB = txt(props, "lineB")
  const [unitsA, unitsB] = [typeUnits(lineA), typeUnits(lineB)]
  // Starts at about 4.371 s. The default line has nine units, so its last one appears near 6.306
  // s, shortly after the second line has begun at 6.106 s.
  const nA = unitsAt(t, 2 * BAR + 0.5, unitsA)
  // Turns units into characters, so that the index `i` in the rendering matches the places in
  // `accents`. With two units of "Notes are ready" typed, "Notes are " has ten characters and the
  // first ten of the line are shown.
  const shownA = [...lineA].slice(0, [...unitsA.slice(0, nA).join("")].length)
  // The space keeps a line of text in the pill until the first unit arrives; without it the pill
  // would open flat and then grow in height.
  const shownB = unitsB.slice(0, unitsAt(t, 3 * BAR + 0.3, unitsB)).join("") || " "
  const accents = marked(lineA, list(props, "accents"))
  // The caret stays until the first line is complete, and at least until the third bar if the line
  // is short.
  const isCaretShown = nA < unitsA.length || t < 3 * BAR
  // Centred at 0.62 · 1920 ≈ 1190, a figure fitted to 470 px begins near 955. The shifted and
  // shrunken card ends at about 954, leaving its turn aside, so the width limit, the centre and
  // the card's shift depend on each other.
  const figure = txt(props, "metric")
  // It stands beside the card, not on it.
  const size = fitted(figure, 230, 470)
  // The last argument is the letter spacing of 2 set on the container of both lines; change them
  // together. Nine full-width characters need 9 · 98 = 882 px of 1640, so the default line keeps
  // size 96.
  const sizeA = fitted(lineA, 96, 1640, 2)
  // With the 128 px of padding the pill stays within 1688 px. Its minimum width comes from the
  // whole line, 588 + 128 = 716 px for the default, so it does not widen while the text is typed.
  const sizeB = fitted(lineB, 82, 1560, 2)
  // Offset 0 stays in the flow and gives the figure its size; the other copies lie on it, shifted
  // right and down. They are rendered from the farthest (45 px, opacity 0.1) to the nearest,
  // because later ones paint over earlier ones, and this order makes the depth.
  const copy = (offset: number, color: string, opacity = 1): CSSProperties => ({
    position: offset ? "absolute" : "relative",
    left: offset,
    top: offset,
    color,
    opacity,
  })
  // The typed lines overlap the area of the card and figure and come after them, so the handover
  // rests on `away` and `typingOn` crossing. The vignette stays last to darken the edges of
  // everything.
  return (
    <Stage props={props}>
      <Backdrop C={C} glowA={C.violet} glowB={C.green} />
      <div
        style={{
          position: "absolute",
          left: 0,
          top: 74,
          width: W,
          display: "flex",
          alignItems: "center",
          justifyContent: "center",
          gap: 16,
          fontSize: 44,
          fontWeight: 800,
          opacity: card * (1 - 0.4 * away),
        }}
      >
        <Logo size={58} id="badge" />
        {txt(props, "badge")}
      </div>
      <div
        style={{
          ...glass(30),
          position: "absolute",
          left: (W - 800) / 2,
          top: 290,
          width: 800,
          height: 500,
          overflow: "hidden",
          opacity: card * (1 - away),
          transform: `translate(${-0.18 * W * pivot - 900 * away}px, ${8 * Math.sin(1.4 * t)}px) perspective(1600px) rotateY(${8 * pivot}deg) scale(${(0.6 + 0.4 * card) * (1 - 0.15 * pivot)})`,
        }}
      >
        <Card props={props} C={C} />
      </div>
      <div
        style={{
          position: "absolute",
          left: 0.62 * W,
          top: 300,
          display: "flex",
          flexDirection: "column",
          alignItems: "center",
          whiteSpace: "pre",
          opacity: clamp01(pop) * (1 - away),
          transform: `translateX(-50%) translateX(${-900 * away}px) scale(${Math.max(0, pop) * breathe})`,
        }}
      >
        <div style={{ position: "relative", fontSize: size, fontWeight: 900, lineHeight: 1.1 }}>
          {[5, 4, 3, 2].map(d => (
            <div key={d} style={copy(9 * d, C.green, 0.5 - 0.08 * d)}>
              {figure}
            </div>
          ))}
          <div style={copy(9, "#15803D")}>{figure}</div>
          <div style={{ ...copy(0, C.lime), textShadow: `0 0 40px ${C.green}88` }}>{figure}</div>
        </div>
        <div style={{ marginTop: 40, color: C.mute, fontSize: 38, fontWeight: 600 }}>{txt(props, "metricNote")}</div>
      </div>
      <div
        style={{
          position: "absolute",
          left: 0,
          top: 360,
          width: W,
          display: "flex",
          flexDirection: "column",
          alignItems: "center",
          whiteSpace: "pre",
          fontWeight: 800,
          letterSpacing: 2,
          opacity: typingOn,
        }}
      >
        <div style={{ display: "flex", alignItems: "center", height: 125, fontSize: sizeA, lineHeight: 1.3 }}>
          {shownA.map((character, i) => (
            <span key={i} style={{ color: accents.has(i) ? C.lime : C.ink }}>
              {character}
            </span>
          ))}
          {isCaretShown && (
            <span
              style={{
                width: 7,
                height: 86,
                marginLeft: 8,
                translate: "0 8px",
                background: C.lime,
                opacity: Math.floor(2 * t) % 2 === 0 ? 1 : 0,
              }}
            />
          )}
        </div>
        <div
          style={{
            boxSizing: "border-box",
            minWidth: textWidth(lineB, sizeB, 2) + 128,
            marginTop: 46,
            padding: "24px 64px",
            borderRadius: 100,
            fontSize: sizeB,
            lineHeight: 1.3,
            textAlign: "center",
            color: "#fff",
            background: `linear-gradient(90deg, ${C.violet}, ${C.green})`,
            boxShadow: `0 0 ${70 * clamp01(pill)}px ${C.violet}88, 0 0 ${120 * clamp01(pill)}px ${C.green}44`,
            opacity: clamp01(pill),
            transform: `scale(${Math.max(0, pill)})`,
          }}
        >
          {shownB}
        </div>
      </div>
      <Vignette />
    </Stage>
  )
}
