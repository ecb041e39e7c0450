// 《植树问题》的另外三幕：手指和指缝、小路围成一圈、四种情况一起记。
// part 选画面；围成一圈和回顾里的数字由 length、step 算出，旁白和以 Cue 结尾的卡点词要跟着改。
import type { SceneInput } from "@quenlomir/scene"

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Every position below is written for this 1920 × 1080 picture. intoFrame scales the whole
 * picture, so no scene needs to look at the real frame size.
 */
const W = 1920
const H = 1080

/** For figures and letters that stand for numbers. The last name is there for Linux. */
const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, "DejaVu Serif", serif'

/** The colours of a frame: `bg` and `text`, and one for each role letter of a formula. */
type Colors = { bg: string; text: string } & Record<string, string>

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first and slow at the end: at v = 0.5 it has already reached 0.875. The clamp keeps it
 * at 0 before the start and at 1 after the end, so callers pass plain time fractions.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Not clamped: a p outside 0 to 1 runs past a or b. Callers that need a limit ease or clamp p
 * first.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Two cubic halves that meet at 0.5. At v = 0.25 it is 4 × 0.25³ = 0.0625, so it starts gently,
 * and it ends just as gently.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
function back(v: number): number {
  // Runs from −1 to 0. The curve starts at 0, passes 1 at v = 0.4, peaks at 1.08 at v = 0.6 (left
  // = −0.4: 1 − 0.16 + 0.24), and settles at exactly 1. Something scaled by it is for a moment
  // larger than its final size.
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // As soon as one sentence carries word timings, a cue's time is used as it comes. Without any,
  // each cue that is found moves 0.08 s later.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // An empty phrase skips the lookup and gives the fallback. The test is against undefined and
    // not for truth, because a word spoken at second 0 is a valid hit. The fallback gets no lag.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // Sentences count from 0, so start(1, …) is the second one. The fallback is used as given,
    // without VOICE_LAG, when the narration has no such sentence.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // A value that is no string gives way to the default in meta. An empty string counts as given
  // and stays, so a text can be switched off; an empty cue phrase then leads to the fallback time.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  // The first list with entries wins, so an empty list falls back to the default just as a missing
  // one does. With neither, the result is an empty list.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

function num({ params }: SceneInput, key: string): number {
  // Numbers typed as text, such as "20", are accepted. Text that is no number becomes NaN and is
  // passed over for the default, and 0 is the last resort.
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** A whole number from `lo` to `hi`. */
const int = (props: SceneInput, key: string, lo: number, hi: number) => clamp(Math.round(num(props, key)), lo, hi)

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // Object.hasOwn keeps inherited names such as "toString" from being taken for a scene. An
  // unknown or missing part gives the first key, so the order of the keys matters.
  const asked = String(input.params.part)
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * Reads meta, which is declared further down. That works because it runs while a scene renders,
 * when the module has been evaluated; a call while the module loads, as in the constants HAND or
 * FLOWERS, would throw.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Lists and other objects become NaN on purpose: Number([5]) would be 5 and would slip through as
 * a valid number.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// Colours

function rgba(color: string, alpha: number): string {
  // Can add transparency to hex colours. Any other notation comes back unchanged, without the
  // alpha.
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

/** The colour p of the way from one to the other. */
function blend(from: string, to: string, p: number): string {
  // From black to white at p = 0.6 each channel is 153. If either colour is not hex, the result is
  // `from`. The result is written as rgb(…), which channelsOf can't read, so it can't be fed into
  // blend or rgba again.
  const [a, b] = [channelsOf(from), channelsOf(to)]
  return a && b ? `rgb(${a.map((v, i) => Math.round(mix(v, b[i], p))).join()})` : from
}

function channelsOf(color: string): number[] | undefined {
  // Takes three or six hex digits. Three are doubled first: "#f80" becomes ff8800 and then 255,
  // 136, 0. Other notations, named colours and hex with alpha give undefined, which the callers
  // test for.
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio wins, so the whole picture stays visible and is centred. A frame of 1080 ×
  // 1920 gives fit = 0.5625 and a picture 607.5 high, moved down by 656.25.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The translation is worked out from the upper left corner, so the scale must start there too.
  // With the default origin, the middle of the box, the picture would land elsewhere.
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = {
  input: SceneInput
  color: string
  bg: string
  ground?: ReactNode
  opacity?: number
  children: ReactNode
}

/** The root of every scene. Its ground stays through the cuts; only what stands on it fades. */
function Stage({ input, color, bg, ground, opacity = 1, children }: StageProps) {
  // The outer box covers the real frame with the background colour, which fills the strips beside
  // a picture of another shape. The inner box is the scaled picture, and it cuts off what sticks
  // out, such as drifting clouds or a hand below the edge.
  return (
    <div style={{ position: "absolute", inset: 0, background: bg, color, fontFamily: input.fonts.text }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        {ground}
        <div style={{ ...FILL, opacity }}>{children}</div>
      </div>
    </div>
  )
}

/**
 * The viewBox matches the size of the box, so one SVG unit is one pixel of the stage. Overflow is
 * visible here because Stage does the cutting.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

// Texts

type Anchor = "start" | "middle" | "end"

/** The size at which a text fits into its room. Chinese characters are square, all others about half as wide. */
function fitted(size: number, text: string, room = Number.POSITIVE_INFINITY): number {
  // Spreading the string counts a character made of two code units once. Nine Chinese characters
  // in a room of 390 get at most 390 / 9 ≈ 43. An empty text has width 0, the division gives
  // Infinity, and the asked size stays. Letter spacing is not counted.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  return Math.min(size, room / width)
}

type LabelProps = {
  x: number
  y: number
  color: string
  /**
   * Must be one string, because its characters are counted to fit the type. Numbers are turned
   * into text by the caller, as Badge does.
   */
  children: string
  size?: number
  anchor?: Anchor
  weight?: number
  spacing?: number
  opacity?: number
  /** Smaller type where the text would be wider. */
  room?: number
  /** The colour of a rim that sets the letters off from what lies behind them. */
  halo?: string
}

function Label({ children, size = 34, anchor = "start", weight = 600, spacing = 1, room, ...rest }: LabelProps) {
  // The rim is an 8 wide stroke in the halo colour. With paintOrder "stroke" it is painted first
  // and the fill covers its inner half, so the letters don't get thinner.
  const { x, y, color, opacity, halo } = rest
  return (
    <text
      x={x}
      y={y}
      fill={color}
      opacity={opacity}
      textAnchor={anchor}
      fontSize={fitted(size, children, room)}
      fontWeight={weight}
      letterSpacing={spacing}
      {...(halo && { stroke: halo, strokeWidth: 8, strokeLinejoin: "round", paintOrder: "stroke" })}
    >
      {children}
    </text>
  )
}

/**
 * The `as const` keeps "round" a literal type, which the SVG attributes ask for. Spread it before
 * an own opacity or dash pattern, so that those win.
 */
const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** Draws a path only up to p. */
const drawn = (p: number) => ({ pathLength: 1, strokeDasharray: `${clamp(p)} 1`, opacity: p > 0.005 ? 1 : 0 })

// Formulas. "^a" before a token gives it the colour of the role a.

type Kind = "num" | "let" | "han" | "par" | "q" | "sp" | "op"
/**
 * `w` is the width of the token's slot in pixels and `cx` the middle of that slot. `cx` is 0 until
 * layoutF has gone through the line a second time.
 */
type Token = { s: string; role: string; kind: Kind; w: number; cx: number }

/** Widths in em; of a `num`, `han` and `sp` for each character. */
const ADVANCE: Record<Kind, number> = { num: 0.61, let: 0.6, han: 1, par: 0.42, q: 0.56, sp: 0.28, op: 0.86 }

/**
 * Whatever none of the groups matches is left out without a trace and takes no room. So a minus
 * must be the sign "−", not a hyphen, and variables must be small letters. A role such as ^g
 * colours one token; a run of Chinese characters is one token, so it takes the colour as a whole.
 */
const TOKEN =
  /(?:\^([a-z]))?(?:(?<num>\d+(?:\.\d+)?)|(?<let>[a-z])|(?<han>[\u4e00-\u9fff：，、。；！]+)|(?<par>[()（）])|(?<q>[?？])|(?<sp>\s+)|(?<op>[+×=≠÷−]))/g

/**
 * Full-width brackets and question marks are drawn as their narrow forms, because ADVANCE reserves
 * 0.42 and 0.56 em for them and not a full em.
 */
const PLAIN: Record<string, string> = { "？": "?", "（": "(", "）": ")" }

/**
 * Sets a line without measuring the font: first the widths of all tokens, then the left edge from
 * the anchor, then the middle of each slot. "^t4 = ^g4" at size 40 is 0.61 + 0.28 + 0.86 + 0.28 +
 * 0.61 = 2.64 em, or 105.6 wide; with its middle at x = 100 it begins at 47.2.
 */
function layoutF(expr: string, size: number, x = 0, anchor: Anchor = "start") {
  const toks = [...expr.matchAll(TOKEN)].map(({ 1: role = "", groups = {} }): Token => {
    // The match lists every named group, with undefined for those that did not take part. The one
    // with a text is the kind of the token.
    const [kind, s] = Object.entries(groups).find(([, text]) => text !== undefined) as [Kind, string]
    const count = kind === "num" || kind === "han" || kind === "sp" ? s.length : 1
    return { s: PLAIN[s] ?? s, role, kind, w: ADVANCE[kind] * size * count, cx: 0 }
  })
  const width = toks.reduce((sum, { w }) => sum + w, 0)
  const left = x - { start: 0, middle: width / 2, end: width }[anchor]
  let from = left
  // Stores middles and not left edges, because Formula draws each token with its anchor in the
  // middle. A glyph narrower or wider than the estimate then still sits centred in its slot.
  for (const tok of toks) {
    tok.cx = from + tok.w / 2
    from += tok.w
  }
  return { toks, width, left, right: left + width }
}

type FormulaProps = {
  expr: string
  x: number
  y: number
  size: number
  P: Colors
  /** How much of it is written. */
  p?: number
  anchor?: Anchor
  dim?: number
  /** How strongly a token is lit, by its place among all tokens. */
  glow?: Readonly<Record<number, number>>
  color?: string
  opacity?: number
}

function Formula({ expr, x, y, size, P, p = 1, anchor, dim = 0, glow = {}, color, opacity = 1 }: FormulaProps) {
  if (p <= 0 || opacity <= 0) return null
  // Glow is looked up before the spaces are dropped. In "全长 ÷ 间隔长" the sign has place 2, because
  // the space before it is place 1; after the filter the places would shift.
  const toks = layoutF(expr, size, x, anchor).toks.map((tok, i) => ({ ...tok, g: glow[i] ?? 0 }))
  const written = toks.filter(({ kind }) => kind !== "sp")
  return (
    <g opacity={opacity * (1 - 0.55 * dim)} textAnchor="middle">
      {written.map(({ s, role, kind, cx, g }, i) => {
        // The tokens appear one after another, each overlapping the next. With three tokens and p
        // = 0.5, p × 5 = 2.5, so they stand at 1, 0.75 and 0.25. The extra 2 in the count makes
        // sure that the last one is finished before p reaches 1.
        const q = clamp((p * (written.length + 2) - i) / 2)
        if (q <= 0) return null
        const isPlainSign = kind === "op" && !role
        // A sign without a role stays a softened text colour, even if `color` is given. For all
        // other tokens `color` beats the role. A letter that is no key of P falls back to the text
        // colour.
        const fill = isPlainSign ? rgba(P.text, 0.78) : (color ?? P[role] ?? P.text)
        const letter =
          kind === "let" ? { fontFamily: SERIF, fontStyle: "italic", fontWeight: 700 } : { fontWeight: 800 }
        const type = kind === "op" ? { fontWeight: 600, fontSize: 0.92 * size } : { ...letter, fontSize: size }
        const place = { x: cx, y: y + (kind === "par" ? 0.02 * size : 0) }
        // Grows from 0.6 of its size, slightly beyond full size and back. A lit token is up to 12
        // % larger on top of that.
        const grow = (0.6 + 0.4 * back(q)) * (1 + 0.12 * g)
        // About the middle of the glyphs, above the baseline. The two translations around the
        // scale make the token grow from this point; without them it would fly in from the corner
        // of the picture.
        const middle = y - 0.35 * size
        return (
          <g
            key={i}
            opacity={sm(1.6 * q)}
            transform={`translate(${cx} ${middle}) scale(${grow}) translate(${-cx} ${-middle})`}
          >
            {g > 0.02 && (
              <text
                {...place}
                {...stroked(fill, 0.16 * size)}
                opacity={0.28 * clamp(g)}
                style={{ ...letter, fontSize: size }}
              >
                {s}
              </text>
            )}
            <text {...place} fill={fill} style={type}>
              {s}
            </text>
          </g>
        )
      })}
    </g>
  )
}

type ChainProps = Omit<FormulaProps, "expr" | "p"> & {
  /** Parts of the formula, each with the second at which it is written. */
  segs: readonly (readonly [expr: string, at: number])[]
  /**
   * The scene's time in seconds, compared with the second of each part.
   */
  t: number
}

function Chain({ segs, t, x, size, anchor, ...rest }: ChainProps) {
  // The joined text gives the left edge of the finished line, so every part has its final place
  // from the start and nothing shifts when a later part is written. Each part is then drawn from
  // its own left edge, which is why `anchor` is used up here and not handed on to Formula.
  let from = layoutF(segs.map(([expr]) => expr).join(""), size, x, anchor).left
  return segs.map(([expr, at], i) => {
    const left = from
    from += layoutF(expr, size).width
    return <Formula key={i} expr={expr} x={left} size={size} p={clamp((t - at) / 0.7)} {...rest} />
  })
}
// end of kit

// kit
/** `t` is the colour of trees and of their number, `g` that of gaps; a formula names them by these letters. */
type Pal = Record<"bg" | "text" | "muted" | "c" | "t" | "g" | "no" | "ok", string>

const pal = (props: SceneInput): Pal => ({
  bg: props.theme.background,
  text: props.theme.text,
  muted: props.theme.muted,
  c: props.theme.accent,
  t: txt(props, "treeColor"),
  g: txt(props, "gapColor"),
  no: "#d8433a",
  ok: "#23854f",
})

const GRASS = "#b5d894"
const MEADOW = "#86bd6c"
const PATH = "#f0e0bd"
const EDGE = "#b3935c"

/** The road's first and last point, and its middle line. */
const RX1 = 300
const RX2 = 1620
const RY = 712

/** The rim of letters that stand before trees and hills. */
const haloOf = (P: Pal) => blend(P.bg, "#ffffff", 0.6)

// The problem

type ItemKind = "tree" | "lamp" | "flag"
/**
 * Which ends are planted. With "one" it is the start of the road that gets its tree and the end
 * that stays empty, as `planted` decides.
 */
type Mode = "both" | "one" | "none"

/**
 * A value that is not in the list gives its first entry, so the usual choice has to stand first.
 */
const pick = <T extends string>(props: SceneInput, key: string, allowed: readonly T[]): T =>
  allowed.find(one => one === txt(props, key)) ?? allowed[0]

const kindOf = (props: SceneInput) => pick<ItemKind>(props, "item", ["tree", "lamp", "flag"])

/** So many gaps fit into the length. */
const gapsOf = (length: number, step: number, least: number) => clamp(Math.round(length / step), least, 12)

/** The n + 1 points that lie evenly from a to b. */
const spots = (a: number, b: number, n: number) => Array.from({ length: n + 1 }, (_, i) => mix(a, b, i / n))

/**
 * i runs from 0 to n. With n = 4, "both" plants all 5 points, "one" leaves out the last and gives
 * 4, "none" leaves out both ends and gives 3.
 */
const planted = (i: number, n: number, mode: Mode) => mode === "both" || (i < n && (mode === "one" || i > 0))

/** The scene's clock with its beats: each comes with its cue, but not before `from`. */
function beats(props: SceneInput, fill: (text: string) => string = text => text) {
  const scene = cues(props)
  // `from` keeps the beats in order when the narration says a word too early or in another order.
  // If the fingers come at 3 s and the slits are spoken at 3.4 s, a `from` of fingers + 1.2 moves
  // them to 4.2 s.
  const beat = (key: string, fallback: number, from = 0) => Math.max(from, scene.at(fill(txt(props, key)), fallback))
  return { ...scene, beat, P: pal(props) }
}

// The park

type ParkSceneProps = {
  input: SceneInput
  t: number
  chip?: string
  chipColor?: string
  horizon?: number
  /** The camera's transform. Chip and `front` stay where they are. */
  view?: string
  front?: ReactNode
  children: ReactNode
}

/** The root of every scene. */
function ParkScene({ input, t, chip, chipColor, horizon, view, front, children }: ParkSceneProps) {
  const P = pal(input)
  // SVG paints in the order of writing: the park, then the scene, then `front`, and the chip on
  // top of all. The chip fades in during the first 0.4 s.
  return (
    <Stage input={input} color={P.text} bg={P.bg}>
      <Svg>
        <g transform={view}>
          <Park P={P} t={t} horizon={horizon} />
          {children}
        </g>
        {front}
        {chip && <Tag text={chip} color={chipColor ?? P.c} P={P} p={sm(t / 0.4)} />}
      </Svg>
    </Stage>
  )
}

/** The label in the corner, on a ground that hides the clouds. */
function Tag({ text, color, P, p }: { text: string; color: string; P: Pal; p: number }) {
  // 38 for each character is the type size of 36 plus the spacing of 2, and 64 leaves 32 on both
  // sides. Five Chinese characters make 254; Latin letters are narrower and leave more room.
  const width = 38 * [...text].length + 64
  return (
    <g opacity={p} transform={`translate(${100 - 30 * (1 - p)} 44)`}>
      <rect x={4} y={6} width={width} height={66} rx={33} fill={P.text} opacity={0.08} />
      <rect width={width} height={66} rx={33} fill={haloOf(P)} stroke={color} strokeWidth={3} />
      <Label x={width / 2} y={45} size={36} weight={800} spacing={2} anchor="middle" color={color}>
        {text}
      </Label>
    </g>
  )
}

/**
 * Starting places. In Park each cloud drifts at its own speed, 6, 9, 12 and 15 units a second, and
 * wraps after 2320. Shifted by −200, the jump goes from 2120 to −200, where even the widest cloud,
 * 110 to each side, is out of the picture.
 */
const CLOUDS = [
  { x: 260, y: 130, s: 0.8 },
  { x: 980, y: 84, s: 0.6 },
  { x: 1500, y: 210, s: 1 },
  { x: 2050, y: 120, s: 0.7 },
]

/**
 * Drawn once when the module loads and not at each render, so the meadow holds still from frame to
 * frame. The calls of r() feed the fields in turn, so adding or moving one changes the whole
 * meadow.
 */
const TUFTS = /* @__PURE__ */ (() => {
  const r = seeded(31)
  return Array.from({ length: 90 }, () => ({ x: W * r(), y: mix(570, H, r()), s: 14 + 12 * r(), k: r() }))
})()

/**
 * Hills and meadow all hang on the horizon. At 1080, as in the recap, the meadow has no height, no
 * tuft passes the filter, and the hills stand at the lower edge of the picture.
 */
function Park({ P, t, horizon = 560 }: { P: Pal; t: number; horizon?: number }) {
  // Both hills are closed 10 units below the horizon, behind the meadow that is painted later, so
  // no strip of sky shows between them.
  const far = `M0 ${horizon - 70}C260 ${horizon - 170} 520 ${horizon - 40} 820 ${horizon - 110}S1380 ${horizon - 180} 1600 ${horizon - 90}S1860 ${horizon - 60} 1920 ${horizon - 100}V${horizon + 10}H0Z`
  const near = `M0 ${horizon - 20}C300 ${horizon - 80} 640 ${horizon - 10} 980 ${horizon - 60}S1500 ${horizon - 30} 1920 ${horizon - 50}V${horizon + 10}H0Z`
  return (
    <>
      <linearGradient id="tp-sky" x2="0" y2="1">
        <stop stopColor={blend(P.bg, P.c, 0.34)} />
        <stop offset={0.55} stopColor={P.bg} />
      </linearGradient>
      <linearGradient id="tp-grass" x2="0" y2="1">
        <stop stopColor={GRASS} />
        <stop offset={1} stopColor={MEADOW} />
      </linearGradient>
      <rect width={W} height={H} fill="url(#tp-sky)" />
      {CLOUDS.map(({ x, y, s }, i) => (
        <g
          key={i}
          transform={`translate(${((x + t * (6 + 3 * i)) % 2320) - 200} ${y}) scale(${s})`}
          fill="#ffffff"
          opacity={0.85}
        >
          <ellipse rx={110} ry={34} />
          <circle cx={-38} cy={-18} r={40} />
          <circle cx={28} cy={-30} r={52} />
          <circle cx={78} cy={-6} r={32} />
        </g>
      ))}
      <path d={far} fill={blend(GRASS, P.bg, 0.45)} />
      <path d={near} fill={blend(MEADOW, P.bg, 0.3)} />
      <rect y={horizon} width={W} height={Math.max(0, H - horizon)} fill="url(#tp-grass)" />
      {TUFTS.filter(({ y }) => y > horizon + 8).map(({ x, y, s, k }, i) =>
        k > 0.9 ? (
          <g key={i} transform={`translate(${x} ${y})`}>
            <circle r={0.45 * s} fill={k > 0.95 ? "#ffffff" : "#ffd84a"} />
            <circle r={0.18 * s} fill={k > 0.95 ? "#ffd84a" : "#f08a24"} />
          </g>
        ) : (
          <path
            key={i}
            d="M-.5 0Q-.3 -1 -.1 -1.3M0 0Q.1 -1.1 .4 -1.4M.4 0Q.6 -.7 .9 -1"
            transform={`translate(${x} ${y}) scale(${s})`}
            {...stroked("#3d6b3c", 2 / s)}
            opacity={0.4}
          />
        ),
      )}
    </>
  )
}

// What is planted

type ItemProps = {
  /** The middle of its foot. */
  x: number
  y: number
  /**
   * The height in units of the picture. Body is drawn one unit high and scaled by this, and the
   * shadow, the glow and the empty place are fractions of it.
   */
  h: number
  P: Pal
  kind?: ItemKind
  /**
   * May lie outside 0 to 1; Item clamps it. Callers hand in raw time fractions, which are negative
   * before the beat.
   */
  grow?: number
  /** How clearly the empty place shows. */
  ghost?: number
  /**
   * A phase in radians, not an angle: the tilt is its sine times 1.6 degrees. Callers pass 1.3 × t
   * + i, so that neighbours don't swing in step.
   */
  sway?: number
  /** How strongly it is lit. */
  hi?: number
}

function Item({ x, y, h, P, kind = "tree", grow = 1, ghost = 0, sway = 0, hi = 0 }: ItemProps) {
  const g = clamp(grow)
  const s = g > 0 ? back(g) : 0
  const isGrown = s > 0.001
  // While something grows, its empty place fades out: at grow = 0.3 it shows at 0.7. Before that,
  // only `ghost` makes it visible, and a larger `ghost` wins.
  const empty = Math.max(ghost, isGrown && g < 1 ? 1 - g : 0)
  return (
    <>
      {empty > 0 && <EmptyPlace x={x} y={y} h={h} P={P} kind={kind} opacity={empty} />}
      {isGrown && <ellipse cx={x} cy={y + 4} rx={0.2 * h * s} ry={0.05 * h * s} fill={P.text} opacity={0.16} />}
      {isGrown && hi > 0 && (
        <ellipse
          cx={x}
          cy={y - 0.5 * h}
          rx={0.42 * h}
          ry={0.62 * h}
          fill={rgba(P.c, 0.16)}
          stroke={P.c}
          strokeWidth={4}
          opacity={hi}
        />
      )}
      {isGrown && (
        <g transform={`translate(${x} ${y}) rotate(${1.6 * Math.sin(sway)}) scale(${h * s})`}>
          <Body kind={kind} P={P} sway={sway} />
        </g>
      )}
    </>
  )
}

type EmptyPlaceProps = { x: number; y: number; h: number; P: Pal; kind: ItemKind; opacity: number }

/**
 * The dashed outline hints at what is missing: a circle where the crown would be for a tree, a
 * narrow upright box for the pole of a lamp or a flag.
 */
function EmptyPlace({ x, y, h, P, kind, opacity }: EmptyPlaceProps) {
  const line = { ...stroked(rgba(P.text, 0.55), 4), strokeDasharray: "12 10" }
  return (
    <g opacity={opacity}>
      <ellipse cx={x} cy={y + 4} rx={0.16 * h} ry={0.045 * h} fill={rgba(P.text, 0.12)} />
      {kind === "tree" ? (
        <circle cx={x} cy={y - 0.6 * h} r={0.27 * h} {...line} />
      ) : (
        <rect x={x - 0.03 * h} y={y - 0.9 * h} width={0.06 * h} height={0.9 * h} {...line} />
      )}
    </g>
  )
}

/** One unit high, its foot at the origin. */
function Body({ kind, P, sway }: { kind: ItemKind; P: Pal; sway: number }) {
  // Up is negative y. Stroke widths are in the same unit and grow with the scale: 0.04 becomes 9.2
  // at a height of 230.
  if (kind === "lamp") {
    const grey = (share: number) => blend(P.text, "#556070", share)
    return (
      <>
        <rect x={-0.025} y={-0.86} width={0.05} height={0.86} rx={0.02} fill={grey(0.3)} />
        <path d="M-.02 -.86Q0 -1 .16 -.95" {...stroked(grey(0.3), 0.04)} />
        <path d="M.08 -.95H.24L.21 -.88H.11Z" fill={grey(0.2)} />
        <ellipse cx={0.16} cy={-0.86} rx={0.05} ry={0.028} fill="#ffe27a" />
        <rect x={-0.07} y={-0.04} width={0.14} height={0.05} rx={0.02} fill={grey(0.4)} />
      </>
    )
  }
  if (kind === "flag") {
    // The middles of the upper and the lower edge bob at twice the pace of the tilt and one radian
    // apart, so the cloth ripples and doesn't just move up and down.
    const [upper, lower] = [0.83 + 0.02 * Math.sin(2 * sway), 0.71 + 0.02 * Math.sin(2 * sway + 1)]
    return (
      <>
        <rect x={-0.018} y={-0.9} width={0.036} height={0.9} rx={0.015} fill={blend(P.text, "#7a5a3a", 0.4)} />
        <path d={`M.018 -.88Q.2 ${-upper} .34 -.78Q.2 ${-lower} .018 -.62Z`} fill={P.t} />
        <circle cy={-0.91} r={0.03} fill="#ffd84a" />
      </>
    )
  }
  // Painted from back to front: trunk, branch, the darker leaves, the bright crown, and a light
  // spot. The darker shades are mixed from the tree colour, so a new colour carries through the
  // whole crown.
  return (
    <>
      <path d="M-.05 0L-.035 -.5H.035L.05 0Z" fill="#8a5a33" />
      <path d="M0 -.38L.1 -.5" {...stroked("#8a5a33", 0.03)} />
      <g fill={blend(P.t, "#123018", 0.35)}>
        <circle cx={-0.13} cy={-0.56} r={0.19} />
        <circle cx={0.14} cy={-0.58} r={0.18} />
      </g>
      <g fill={P.t}>
        <circle cy={-0.74} r={0.24} />
        <circle cx={-0.12} cy={-0.6} r={0.16} />
        <circle cx={0.13} cy={-0.62} r={0.15} />
      </g>
      <circle cx={-0.07} cy={-0.82} r={0.09} fill={blend(P.t, "#ffffff", 0.35)} opacity={0.75} />
    </>
  )
}

// The road

type StretchProps = { x1: number; x2: number; y: number; P: Pal; p?: number; thick?: number }

function Road({ x1, x2, y, P, p = 1, thick = 56 }: StretchProps) {
  if (p <= 0) return null
  const end = mix(x1, x2, out3(p))
  // The road reaches 30 beyond both points, so that what stands at the ends still has ground under
  // it. From 1080 to 1720 it covers 1050 to 1750. While it grows, only the right end moves.
  const shape = { x: x1 - 30, width: end - x1 + 60, height: thick, rx: thick / 2 }
  return (
    <>
      <rect {...shape} y={y - thick / 2 + 6} fill={P.text} opacity={0.08} />
      <rect {...shape} y={y - thick / 2} fill={PATH} stroke={EDGE} strokeWidth={4} />
      <path d={`M${x1 - 10} ${y + 2}H${end + 10}`} {...stroked(EDGE, 3)} strokeDasharray="4 22" opacity={0.8} />
    </>
  )
}

/** A gap between two points of the road, with its number. */
function GapBand({ x1, x2, y, P, p = 1, thick = 56, n, badgeP = p }: StretchProps & { n: number; badgeP?: number }) {
  if (p <= 0) return null
  const height = thick - 16
  // The band keeps 14 away from both points, which leaves 28 free between two neighbours where the
  // item stands. It grows from left to right, while the badge is placed in the middle of the whole
  // gap from the start.
  const end = mix(x1 + 14, x2 - 14, out3(p))
  return (
    <>
      <rect
        x={x1 + 14}
        y={y - height / 2}
        width={Math.max(0, end - x1 - 14)}
        height={height}
        rx={height / 2}
        fill={rgba(P.g, 0.45)}
        stroke={P.g}
        strokeWidth={3}
      />
      <Badge x={(x1 + x2) / 2} y={y} n={n} color={P.g} p={badgeP} r={26} />
    </>
  )
}

// Marks and cards

type MarkProps = { x: number; y: number; p: number; color: string }

/**
 * Pops in with a slight overshoot and is fully opaque at half of p. Digits are 1.1 r high; at
 * about half their height in width, two of them take some 1.2 r and fit into the circle.
 */
function Badge({ x, y, p, color, n, r }: MarkProps & { n: number; r: number }) {
  if (p <= 0) return null
  return (
    <g transform={`translate(${x} ${y}) scale(${back(p)})`} opacity={sm(2 * p)}>
      <circle r={r} fill={color} stroke="#ffffff" strokeWidth={4} />
      <Label x={0} y={0.37 * r} size={1.1 * r} weight={800} anchor="middle" spacing={0} color="#ffffff">
        {String(n)}
      </Label>
    </g>
  )
}

function Ring({ x, y, p, color, rx, ry, width = 6 }: MarkProps & { rx: number; ry: number; width?: number }) {
  // Two half ellipses, from the top clockwise to the bottom and back. A single arc whose end
  // equals its start would draw nothing. `drawn` reveals the line from the top.
  const path = `M${x} ${y - ry}A${rx} ${ry} 0 0 1 ${x} ${y + ry}A${rx} ${ry} 0 0 1 ${x} ${y - ry}`
  return <path d={path} {...stroked(color, width)} {...drawn(p)} />
}

type CardProps = {
  x: number
  y: number
  w: number
  h: number
  P: Pal
  p: number
  color: string
  fillA?: number
  stroke?: number
}

function Card({ x, y, w, h, P, p, color, fillA = 0.1, stroke = 4 }: CardProps) {
  if (p <= 0) return null
  // The same shape is painted twice: an almost opaque pale ground that hides the scenery, and over
  // it a thin tint with the border. The card rises 16 units while it fades in.
  const shape = { x, y, width: w, height: h, rx: 26 }
  return (
    <g opacity={sm(p)} transform={`translate(0 ${16 * (1 - out3(p))})`}>
      <rect {...shape} fill={haloOf(P)} opacity={0.92} />
      <rect {...shape} fill={rgba(color, fillA)} stroke={color} strokeWidth={stroke} />
    </g>
  )
}

type RuleCardProps = {
  expr: string
  sub?: string
  /** The middle, and the upper edge. */
  x: number
  y: number
  size: number
  P: Pal
  p: number
  color?: string
}

/**
 * 0.7 of the type size stays free on each side of the text.
 */
const cardWidth = (expr: string, size: number) => layoutF(expr, size).width + 1.4 * size

/** A rule in words, and under it the same in numbers. */
function RuleCard({ expr, sub, x, y, size, P, p, color = P.c }: RuleCardProps) {
  if (p <= 0) return null
  const small = Math.round(0.72 * size)
  // The wider of the two lines sets the width. At size 64 the second line is 46 high, and the card
  // is 96 + 62.1 ≈ 158 high, against 108.8 without a second line.
  const w = Math.max(cardWidth(expr, size), sub ? layoutF(sub, small).width + 1.4 * size : 0)
  const h = sub ? 1.5 * size + 1.35 * small : 1.7 * size
  // Both lines are written within the card's own p: the rule from about 0.14 to 0.86, the numbers
  // from about 0.29 to 1. So the card is there before its text, and the words lead the numbers.
  const line = { x, P, anchor: "middle" } as const
  return (
    <>
      <Card x={x - w / 2} y={y} w={w} h={h} P={P} p={p} color={color} />
      <Formula {...line} expr={expr} y={y + 1.17 * size} size={size} p={clamp(1.4 * p - 0.2)} />
      {sub && <Formula {...line} expr={sub} y={y + 1.3 * size + 1.12 * small} size={small} p={clamp(1.4 * p - 0.4)} />}
    </>
  )
}
// end of kit

export const meta = {
  title: "植树问题 · 手指、围成一圈和回顾",
  description: "用手指和指缝记住棵数和间隔；把小路弯成一圈；四种栽法的规律放在一起。",
  params: {
    part: {
      label: "画面",
      type: "select",
      default: "hand",
      options: [
        { value: "hand", label: "手指和指缝" },
        { value: "loop", label: "围成一圈" },
        { value: "recap", label: "回顾" },
      ],
    },
    voiceCues: { label: "卡点实测时间（自动测量）", type: "list", default: [] },
    voiceLeads: { label: "配音开口补偿（自动测量）", type: "list", default: [] },
    treeColor: { label: "树和棵数的颜色", type: "color", default: "#2f8a43" },
    gapColor: { label: "间隔的颜色", type: "color", default: "#d9680f" },
    item: {
      label: "栽什么",
      type: "select",
      default: "tree",
      options: [
        { value: "tree", label: "树" },
        { value: "lamp", label: "路灯" },
        { value: "flag", label: "小旗" },
      ],
    },
    measure: { label: "量词", type: "text", default: "棵", maxLength: 2, help: "路灯用“盏”，小旗用“面”" },
    unit: { label: "长度单位", type: "text", default: "米", maxLength: 3 },
    length: { label: "一圈的长", type: "number", default: 20, min: 2, max: 9999, step: 1, help: "间隔长要能除尽它" },
    step: { label: "间隔长", type: "number", default: 5, min: 1, max: 999, step: 1 },
    handChip: { label: "手指的角标", type: "text", default: "伸手记一记", maxLength: 8 },
    fingerWord: { label: "手指", type: "text", default: "手指", maxLength: 4 },
    slitWord: { label: "指缝", type: "text", default: "指缝", maxLength: 4 },
    treeWord: { label: "树", type: "text", default: "树", maxLength: 4 },
    gapWord: { label: "间隔", type: "text", default: "间隔", maxLength: 4 },
    fingerCue: { label: "数手指的卡点词", type: "text", default: "五根手指", maxLength: 8 },
    slitCue: { label: "数指缝的卡点词", type: "text", default: "四个指缝", maxLength: 8 },
    treeCue: { label: "手指像树的卡点词", type: "text", default: "手指就像树", maxLength: 8 },
    gapCue: { label: "指缝像间隔的卡点词", type: "text", default: "指缝就像", maxLength: 8 },
    loopChip: { label: "围成一圈的角标", type: "text", default: "围成一圈", maxLength: 8 },
    bedLabel: { label: "花坛的名字", type: "text", default: "圆形花坛", maxLength: 8 },
    joinLabel: { label: "接头处的话", type: "text", default: "起点 = 终点", maxLength: 8 },
    ruleLoop: { label: "围成一圈的规律", type: "text", default: "^t棵数 = ^g间隔数", maxLength: 24 },
    circleCue: { label: "弯成一圈的卡点词", type: "text", default: "弯成一圈", maxLength: 8 },
    bedCue: { label: "花坛的卡点词", type: "text", default: "圆形花坛", maxLength: 8 },
    joinCue: { label: "接头的卡点词", type: "text", default: "接在一起", maxLength: 8 },
    onceCue: { label: "只算一次的卡点词", type: "text", default: "只算一次", maxLength: 8 },
    ruleCue: { label: "规律的卡点词", type: "text", default: "棵数又等于", maxLength: 8 },
    recapChip: { label: "回顾的角标", type: "text", default: "一起记", maxLength: 8 },
    first: { label: "第一步", type: "text", default: "全长 ÷ 间隔长 = ^g间隔数", maxLength: 28 },
    cardNames: {
      label: "四种栽法",
      type: "list",
      default: ["两头都栽", "只栽一头", "两头不栽", "围成一圈"],
      min: 4,
      max: 4,
      maxLength: 6,
    },
    cardRules: {
      label: "四条规律",
      type: "list",
      default: ["^t棵数 = ^g间隔数 + 1", "^t棵数 = ^g间隔数", "^t棵数 = ^g间隔数 − 1", "^t棵数 = ^g间隔数"],
      min: 4,
      max: 4,
      maxLength: 20,
    },
    firstCue: { label: "第一步的卡点词", type: "text", default: "先算间隔数", maxLength: 8 },
    c1Cue: { label: "第一张卡片的卡点词", type: "text", default: "两头都栽", maxLength: 8 },
    c2Cue: { label: "第二张卡片的卡点词", type: "text", default: "只栽一头", maxLength: 8 },
    c3Cue: { label: "第三张卡片的卡点词", type: "text", default: "两头不栽", maxLength: 8 },
    c4Cue: { label: "第四张卡片的卡点词", type: "text", default: "围成一圈", maxLength: 8 },
  },
}

/**
 * The keys must equal the option values of `part` in meta, and the first is the one shown for an
 * unknown value. The scenes are function declarations, so they can be named here before they are
 * written.
 */
const PARTS = { hand: HandScene, loop: Loop, recap: Recap }

export default function TreeMore(props: SceneInput) {
  return <Part input={props} parts={PARTS} />
}

/**
 * A length of 20 and a step of 5 give 4 gaps. If the step doesn't divide the length, the number is
 * rounded: 22 / 5 gives 4. The result stays between 2 and 12, so a ring has at least two places
 * and later divisions by n are sound. The step is at least 1 before it divides.
 */
const loopGaps = (props: SceneInput) => gapsOf(int(props, "length", 1, 99999), int(props, "step", 1, 9999), 2)

const SKIN = "#f6cfa6"
const CREASE = "#d79a6c"

/** An open left hand: where its fingers stand, and the points over their tips and between them. */
const HAND = /* @__PURE__ */ (() => {
  const [left, top, width, base] = [403, 490, 394, 790]
  // The fingers stand 96 apart, at 456, 552, 648 and 744. Each height is counted from 40 below the
  // palm's upper edge, so the roots of the fingers disappear under the palm.
  const fingers = [236, 270, 250, 196].map((height, i) => ({ x: left + 53 + 96 * i, top: top + 40 - height }))
  const thumb = { x: left + 10, y: base - 110, length: 230, angle: -52 }
  const turn = (thumb.angle * Math.PI) / 180
  // Where the rotated thumb ends, found by turning a line of 230 around the same pivot. It lands
  // near (228, 526). Pivot, angle and length must agree with the thumb drawn in Hand, or its badge
  // floats away.
  const thumbTip = { x: thumb.x + 230 * Math.sin(turn) - 4, y: thumb.y - 230 * Math.cos(turn) - 12 }
  // The thumb comes first, because the badges number these points in the order of the list. The
  // slits below follow the same direction.
  const tips = [thumbTip, ...fingers.map(finger => ({ x: finger.x, y: finger.top - 10 }))]
  // The first slit lies between thumb and index finger, the other three halfway between two
  // fingers, 48 being half of their distance. That makes four slits for five tips.
  const slits = [{ x: left - 4, y: top + 10 }, ...[0, 1, 2].map(i => ({ x: fingers[i].x + 48, y: top - 50 }))]
  return { left, top, width, base, fingers, thumb, tips, slits }
})()

function Hand() {
  const { left, top, width, base, fingers, thumb } = HAND
  const skin = { fill: SKIN, stroke: CREASE, strokeWidth: 5 }
  const nail = { fill: "#fbe3cc", stroke: CREASE, strokeOpacity: 0.5, strokeWidth: 3, rx: 14 }
  // The order of painting joins the parts into one hand. The palm covers the roots of wrist, thumb
  // and fingers, and then patches without an outline wipe out the palm's upper edge under each
  // finger. They are 64 wide and the fingers 70, so the fingers' side lines survive.
  return (
    <>
      <rect x={left + 40} y={base - 40} width={width - 90} height={130} rx={50} {...skin} />
      <g transform={`rotate(${thumb.angle} ${thumb.x} ${thumb.y})`}>
        <rect x={thumb.x - 42} y={thumb.y - 230} width={84} height={270} rx={42} {...skin} />
        <rect x={thumb.x - 22} y={thumb.y - 218} width={44} height={36} {...nail} />
      </g>
      {fingers.map(finger => (
        <g key={finger.x}>
          <rect x={finger.x - 35} y={finger.top} width={70} height={top + 120 - finger.top} rx={35} {...skin} />
          <rect x={finger.x - 20} y={finger.top + 12} width={40} height={34} {...nail} />
        </g>
      ))}
      <rect x={left} y={top} width={width} height={base + 40 - top} rx={70} {...skin} />
      {fingers.map(({ x }) => (
        <rect key={x} x={x - 32} y={top - 6} width={64} height={40} fill={SKIN} />
      ))}
    </>
  )
}

/** Two sentences: five fingers and four slits; they are like trees and gaps. */
function HandScene(props: SceneInput) {
  const { t, start, beat, P } = beats(props)
  const s1 = start(1, 5)
  const fingerAt = beat("fingerCue", 1.6)
  // Each beat waits for the one before it, so the numbers don't run into each other. Without
  // spoken cues and without a second sentence, the four beats fall at 1.6, 3.4, 5.1 and 6.6 s.
  const slitAt = beat("slitCue", 3.4, fingerAt + 1.2)
  const treeAt = beat("treeCue", s1 + 0.1, s1)
  const gapAt = beat("gapCue", s1 + 1.6, treeAt + 0.9)
  const [finger, slit, tree, gap] = ["fingerWord", "slitWord", "treeWord", "gapWord"].map(key => txt(props, key))
  // The right half begins 0.2 s before the tree beat and is complete 0.3 s after it, so the road
  // is already there when the first tree grows.
  const right = sm((t - treeAt + 0.2) / 0.5)
  // Five points 160 apart, with four gaps between them: the same 5 and 4 as the tips and slits of
  // the hand, which is the point of the comparison.
  const points = spots(1080, 1720, 4)
  const equation = { x: 1400, size: 70, anchor: "middle", P } as const
  // The hand rises from below during the first 0.9 s. Its badges sit in the same moving group and
  // so stay on the fingers. Fingers, slits, trees and gaps are each counted with a delay of 0.2 to
  // 0.25 s per number.
  return (
    <ParkScene input={props} t={t} chip={txt(props, "handChip")}>
      <g transform={`translate(0 ${24 + 500 * (1 - out3(t / 0.9))})`}>
        <Hand />
        {HAND.tips.map(({ x, y }, i) => (
          <Badge key={i} x={x} y={y - 34} n={i + 1} r={30} color={P.t} p={clamp((t - fingerAt - 0.22 * i) / 0.4)} />
        ))}
        {HAND.slits.map(({ x, y }, i) => (
          <Badge key={i} x={x} y={y} n={i + 1} r={28} color={P.g} p={clamp((t - slitAt - 0.25 * i) / 0.4)} />
        ))}
      </g>
      <Chain
        segs={[
          [`^t5 ^t根${finger}`, fingerAt],
          [`，  ^g4 ^g个${slit}`, slitAt],
        ]}
        x={560}
        y={180}
        size={64}
        anchor="middle"
        P={P}
        t={t}
      />
      <g opacity={right}>
        <Road x1={1080} x2={1720} y={760} P={P} p={right} thick={48} />
        {points.slice(1).map((x, i) => (
          <GapBand
            key={x}
            x1={points[i]}
            x2={x}
            y={760}
            P={P}
            thick={48}
            n={i + 1}
            p={clamp((t - gapAt - 0.2 * i) / 0.4)}
          />
        ))}
        {points.map((x, i) => (
          <g key={x}>
            <Item
              x={x}
              y={754}
              h={230}
              P={P}
              kind={kindOf(props)}
              grow={(t - treeAt - 0.2 * i) / 0.45}
              sway={1.3 * t + i}
            />
            <Badge x={x} y={500} n={i + 1} r={26} color={P.t} p={clamp((t - treeAt - 0.2 * i - 0.2) / 0.4)} />
          </g>
        ))}
      </g>
      <Formula {...equation} expr={`${finger} = ^t${tree}`} y={250} p={clamp((t - treeAt) / 0.6)} />
      <Formula {...equation} expr={`${slit} = ^g${gap}`} y={350} p={clamp((t - gapAt) / 0.6)} />
    </ParkScene>
  )
}

/** In the flower bed: direction and distance from its middle as fractions, and a number for the colour. */
const FLOWERS = /* @__PURE__ */ (() => {
  const random = seeded(1023)
  // The square root spreads the flowers evenly over the area. With the plain random number half of
  // them would crowd into the inner half of the radius, which is only a quarter of the bed.
  return Array.from({ length: 70 }, () => ({ a: random(), r: Math.sqrt(random()), k: random() }))
})()

/** Two sentences: the road becomes a ring; where its ends meet, one tree is enough. */
function Loop(props: SceneInput) {
  const { t, start, beat, P } = beats(props)
  const n = loopGaps(props)
  const s1 = start(1, 5.6)
  const circleAt = beat("circleCue", 0.9)
  const bedAt = beat("bedCue", 2.4, circleAt + 0.8)
  // Together with the beat before, this comes at least 1.6 s after the bending starts, which is
  // exactly how long the bending takes. So the ring is closed before its join is marked.
  const joinAt = beat("joinCue", 4, bedAt + 0.8)
  const onceAt = beat("onceCue", s1 + 0.8, s1)
  const ruleAt = beat("ruleCue", s1 + 2, onceAt + 0.8)

  // 0 is the straight road, 1 the closed ring. Everything on the road takes its place from `pos`,
  // so road, gaps, trees and badges bend together.
  const bent = inOut((t - circleAt) / 1.6)
  // Takes the doubled tree away. The last item, which slid 60 to the side at the join beat, moves
  // back while it fades, so that the two seem to become one.
  const once = sm((t - onceAt) / 0.5)
  const rule = sm((t - ruleAt) / 0.5)
  // A point of the road, s running from 0 to 1. On the ring it starts at the far left and goes
  // along the front first: s = 0.25 is (960, 836), 0.5 is (1400, 668), 0.75 is (960, 500). Both 0
  // and 1 come to (520, 668), which is why the ends meet.
  const pos = (s: number) => {
    const a = Math.PI - 2 * Math.PI * s
    return {
      x: mix(mix(RX1, RX2, s), 960 + 440 * Math.cos(a), bent),
      y: mix(RY, 668 + 168 * Math.sin(a), bent),
    }
  }
  // A line of k short pieces from a to b. It is sampled through `pos` because the half-bent road
  // is neither a straight line nor an arc.
  const stretch = (a: number, b: number, k: number) =>
    `M${spots(a, b, k)
      .map(pos)
      .map(({ x, y }) => `${x.toFixed(1)} ${y.toFixed(1)}`)
      .join("L")}`
  const th = mix(280, 230, bent)
  // n + 1 items, as on the open road. In the closed ring the last one stands on the same spot as
  // the first. `slice(0, n)` leaves it out where trees or gaps are counted.
  const items = Array.from({ length: n + 1 }, (_, i) => {
    const { x, y } = pos(i / n)
    // On the ring, things further back are smaller: 0.78 of the height at y = 500 and full height
    // at y = 836, since 336 is the depth of the ring. On the straight road all are equal.
    return { i, x, y, h: th * mix(1, 0.78 + (0.22 * (y - 500)) / 336, bent) }
  })
  // Lights up at the join and goes out at the rule. It reaches the items 0 and n alike, because
  // both give 0 for i % n.
  const lit = sm((t - joinAt) / 0.4) * (1 - sm((t - ruleAt) / 0.4))
  const join = pos(0)
  const halo = haloOf(P)
  // Painted twice, 62 wide in the edge colour and 52 wide in the path colour, which leaves a rim
  // of 5 on both sides.
  const whole = stretch(0, 1, 48)
  // The items are painted sorted by y, so a nearer tree covers one behind it. The sorting makes a
  // copy; `items` itself must keep its order, because the badges and the gaps rely on it.
  return (
    <ParkScene input={props} t={t} chip={txt(props, "loopChip")}>
      <FlowerBed props={props} P={P} since={t - bedAt} named={1 - rule} />
      <path d={whole} {...stroked(EDGE, 62)} />
      <path d={whole} {...stroked(PATH, 52)} />
      {items.slice(0, n).map(({ i }) => {
        const middle = pos((i + 0.5) / n)
        // The numbers of the gaps fade while the road bends and come back one by one at the rule.
        // There each gap is followed 0.1 s later by the tree with the same number, so the pairs
        // show that both counts are equal.
        const isCounted = t > ruleAt
        return (
          <g key={i}>
            <path
              d={stretch((i + 0.12) / n, (i + 0.88) / n, 16)}
              {...stroked(P.g, 30)}
              opacity={0.55 * (isCounted ? 1 : 1 - 0.45 * bent)}
            />
            <Badge
              {...middle}
              n={i + 1}
              r={24}
              color={P.g}
              p={isCounted ? clamp((t - ruleAt - 0.2 * i) / 0.4) : 1 - bent}
            />
          </g>
        )
      })}
      {items
        .toSorted((a, b) => a.y - b.y)
        .map(({ i, x, y, h }) => (
          <g key={i} opacity={i === n ? 1 - once : 1}>
            <Item
              x={i === n ? x + 60 * sm((t - joinAt) / 0.5) * (1 - once) : x}
              y={y - 6}
              h={h}
              P={P}
              kind={kindOf(props)}
              sway={1.3 * t + i}
              hi={i % n ? 0 : lit}
            />
          </g>
        ))}
      {items.slice(0, n).map(({ i, x, y, h }) => (
        <Badge
          key={i}
          x={x}
          y={y - h - 12}
          n={i + 1}
          r={26}
          color={P.t}
          p={clamp((t - ruleAt - 0.2 * i - 0.1) / 0.4)}
        />
      ))}
      <Ring x={join.x} y={join.y - 2} rx={84} ry={50} color={P.c} p={clamp((t - joinAt) / 0.5)} />
      <g opacity={sm((t - joinAt - 0.2) / 0.4) * (1 - rule)}>
        <Label x={join.x} y={join.y - th - 74} size={50} weight={800} anchor="middle" halo={halo} color={P.c}>
          {txt(props, "joinLabel")}
        </Label>
      </g>
      <g opacity={once * (1 - rule)}>
        <Label x={join.x} y={join.y + 110} size={46} weight={800} anchor="middle" halo={halo} color={P.t}>
          {`只算 1 ${txt(props, "measure")}`}
        </Label>
      </g>
      <RuleCard expr={txt(props, "ruleLoop")} sub={`^t${n} = ^g${n}`} x={960} y={100} size={64} P={P} p={rule} />
    </ParkScene>
  )
}

function FlowerBed(bed: { props: SceneInput; P: Pal; since: number; named: number }) {
  // `since` is negative before the bed's beat; the easing clamps it, so the bed is invisible and
  // the flowers have size 0. `named` fades the name on its own when the rule card comes.
  const { props, P, since, named } = bed
  const name = `${txt(props, "bedLabel")} · ${int(props, "length", 1, 99999)}${txt(props, "unit")}`
  return (
    <g opacity={sm(since / 0.6)}>
      <ellipse cx={960} cy={668} rx={400} ry={146} fill="#9b6b43" opacity={0.55} />
      <ellipse cx={960} cy={664} rx={388} ry={138} fill="#7da85a" />
      {FLOWERS.map(({ a, r, k }, i) => {
        // The flowers stay within 360 × 118 and so clear of the rim of the green, which is 388 ×
        // 138. They open from the middle outwards, the outermost up to 0.4 s later.
        const [x, y] = [960 + 360 * r * Math.cos(2 * Math.PI * a), 664 + 118 * r * Math.sin(2 * Math.PI * a)]
        const color = k > 0.66 ? "#ff7aa2" : k > 0.33 ? "#ffd84a" : "#ffffff"
        return (
          <g key={i} transform={`translate(${x} ${y}) scale(${sm((since - 0.4 * r) / 0.4)})`}>
            <circle r={9} fill={color} />
            <circle r={3.5} fill="#f08a24" />
          </g>
        )
      })}
      <Label x={960} y={574} size={44} weight={800} anchor="middle" halo={haloOf(P)} opacity={named} color={P.text}>
        {name}
      </Label>
    </g>
  )
}

type Way = Mode | "loop"
/**
 * The order is shared: names, rules, examples and beats of the cards are all looked up by the
 * place in this list. Moving one entry means moving the others too.
 */
const WAYS: Way[] = ["both", "one", "none", "loop"]

/** Two sentences: gaps first, then the ends; the four ways. */
function Recap(props: SceneInput) {
  const { t, start, beat, P } = beats(props)
  const n = loopGaps(props)
  const s1 = start(1, 3)
  const firstAt = beat("firstCue", 1)
  // The four cards follow each other at least 0.6 s apart, whatever the narration does. That
  // leaves each highlight time to reach its full strength in 0.3 s.
  const c1 = beat("c1Cue", s1 + 0.2)
  const c2 = beat("c2Cue", s1 + 1.8, c1 + 0.6)
  const c3 = beat("c3Cue", s1 + 3.4, c2 + 0.6)
  const c4 = beat("c4Cue", s1 + 5, c3 + 0.6)
  // The fifth time belongs to no card. It ends the highlight of the fourth, 2.2 s after its start,
  // as each highlight ends when the next entry is reached.
  const at = [c1, c2, c3, c4, c4 + 2.2]
  // Filled up entry by entry: with two names given, the third and fourth come from the defaults.
  // Surplus entries are ignored, so there are exactly four of each.
  const [names, rules] = ["cardNames", "cardRules"].map(key => {
    const given = list(props, key)
    const usual = (meta.params as Record<string, any>)[key].default as string[]
    return usual.map((text, i) => given[i] ?? text)
  })
  // With n = 4 these read 5 = 4 + 1, 4 = 4, 3 = 4 − 1 and 4 = 4. They are computed, while the
  // rules above them are plain texts from the params, so an edited rule doesn't change its
  // example.
  const examples = [`^t${n + 1} = ^g${n} + 1`, `^t${n} = ^g${n}`, `^t${n - 1} = ^g${n} − 1`, `^t${n} = ^g${n}`]
  // The first step starts being written at 0.3 s at the latest, even if its word comes later. When
  // the word comes, the first token glows for about a second.
  return (
    <ParkScene input={props} t={t} chip={txt(props, "recapChip")} horizon={1080}>
      <Formula
        expr={txt(props, "first")}
        x={960}
        y={186}
        size={62}
        anchor="middle"
        P={P}
        p={clamp((t - Math.min(0.3, firstAt)) / 1.2)}
        glow={{ 0: sm((t - firstAt) / 0.3) * (1 - sm((t - firstAt - 0.8) / 0.4)) }}
      />
      {WAYS.map((way, i) => {
        const p = clamp((t - at[i]) / 0.5)
        // Up within 0.3 s of the card's own beat, down within 0.4 s of the next one. The frame of
        // every card is there from the beginning and its road is faint; the beat brings out the
        // road and the texts.
        const hot = sm((t - at[i]) / 0.3) * (1 - sm((t - at[i + 1]) / 0.4))
        // Two columns and two rows: card 3 stands at (980, 552). With cards of 820 × 290, 40 stays
        // free between the columns and 30 between the rows.
        const [x, y] = [120 + 860 * (i % 2), 232 + 320 * Math.floor(i / 2)]
        const line = { x: x + 405, P, color: undefined }
        return (
          <g key={way}>
            <Card
              x={x}
              y={y}
              w={820}
              h={290}
              P={P}
              p={1}
              color={hot > 0.02 ? P.c : P.muted}
              fillA={0.04 + 0.08 * hot}
              stroke={3 + 2 * hot}
            />
            <g opacity={0.3 + 0.7 * p}>
              <MiniRoad x={x + 34} y={y + 214} w={340} n={n} P={P} way={way} kind={kindOf(props)} t={t} />
            </g>
            <g opacity={p}>
              <Label x={x + 405} y={y + 84} size={48} weight={900} room={390} color={P.c}>
                {names[i]}
              </Label>
              <Formula {...line} expr={rules[i]} y={y + 168} size={42} />
              <Formula {...line} expr={examples[i]} y={y + 240} size={40} />
            </g>
          </g>
        )
      })}
    </ParkScene>
  )
}

type MiniRoadProps = { x: number; y: number; w: number; n: number; P: Pal; way: Way; kind: ItemKind; t: number }

/** One of the four ways, small: n gaps on a road, or on a ring. */
function MiniRoad({ x, y, w, n, P, way, kind, t }: MiniRoadProps) {
  if (way === "loop") {
    const [cx, cy, rx, ry] = [x + w / 2, y - 50, w / 2 - 20, 52]
    const ring = { cx, cy, rx, ry, fill: "none" }
    // The first and the last of these points are the same place on the ring, so the first is
    // dropped and n places remain for n gaps. Angle 0 is the front; sorting by y paints the back
    // ones first.
    const places = spots(0, 2 * Math.PI, n)
      .slice(1)
      .map(a => ({ x: cx + rx * Math.sin(a), y: cy + ry * Math.cos(a) - 4 }))
      .toSorted((a, b) => a.y - b.y)
    // With pathLength n the dash pattern of 0.7 + 0.3 repeats exactly n times around the ellipse,
    // whatever its real length is.
    return (
      <>
        <ellipse {...ring} stroke={EDGE} strokeWidth={30} />
        <ellipse {...ring} stroke={PATH} strokeWidth={24} />
        <ellipse
          {...ring}
          stroke={P.g}
          strokeWidth={16}
          pathLength={n}
          strokeDasharray="0.7 0.3"
          strokeDashoffset={n / 4 - 0.15}
          opacity={0.55}
        />
        <ellipse cx={cx} cy={cy} rx={rx - 30} ry={ry - 18} fill="#7da85a" />
        {places.map((place, i) => (
          <Item key={i} {...place} h={Math.min(96, 380 / n)} P={P} kind={kind} sway={1.3 * t + i} />
        ))}
      </>
    )
  }
  const points = spots(x + 30, x + w - 30, n)
  // With a width of 340 and n = 4 this is 280 / 4 = 70. Bands and heights follow it: at 12 gaps it
  // is about 23, and the items shrink from 110 to about 37, so they don't overlap more as n grows.
  const gap = points[1] - points[0]
  return (
    <>
      <rect x={x} y={y - 20} width={w} height={40} rx={20} fill={PATH} stroke={EDGE} strokeWidth={3} />
      {points.slice(1).map((next, i) => (
        <rect
          key={next}
          x={points[i] + 0.1 * gap}
          y={y - 12}
          width={0.8 * gap}
          height={24}
          rx={Math.min(12, 0.4 * gap)}
          fill={rgba(P.g, 0.5)}
          stroke={P.g}
          strokeWidth={2}
        />
      ))}
      {points.map((point, i) => {
        // Here `way` can no longer be "loop", because that case has returned above, so it fits
        // `planted`. A point without a plant gets grow 0 and ghost 1: its dashed outline shows
        // which end was left out.
        const isPlanted = planted(i, n, way)
        return (
          <Item
            key={point}
            x={point}
            y={y - 4}
            h={Math.min(110, 1.6 * gap)}
            P={P}
            kind={kind}
            grow={isPlanted ? 1 : 0}
            ghost={isPlanted ? 0 : 1}
            sway={1.3 * t + i}
          />
        )
      })}
    </>
  )
}
