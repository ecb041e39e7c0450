// 《植树问题》里笔直的小路：先上一个当，再数间隔，然后两头都栽、只栽一头、两头不栽，最后是一道练习。
// part 选画面；棵数、间隔和算式由 length、step 等数字算出，旁白和以 Cue 结尾的卡点词要跟着改。
import type { SceneInput } from "@quenlomir/scene"

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The kit measures its pictures in this 1920 × 1080 space, so coordinates further down are plain
 * design pixels. The actual frame size comes in once, in intoFrame.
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
 * Fast at first and slow at the end: half the time already covers 1 − 0.5³ = 0.875 of the way. It
 * suits strokes and shapes that should arrive promptly on a word.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * It does not clamp p, so a p outside 0 to 1 runs past a or b. Callers pass an eased or clamped p,
 * or an index share such as i / n.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Slow at both ends. The two branches meet at p = 0.5, where both give 0.5, so a camera move has
 * no jump; a quarter of the time covers 4 × 0.25³ = 0.0625 of the way.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
function back(v: number): number {
  // `left` runs from −1 to 0. The curve is 0 at the start and 1 at the end, and it peaks where
  // left = −0.4, at p = 0.6: 1 − 0.16 + 0.24 = 1.08. Changing either factor moves the end values
  // or the overshoot, so they belong together.
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // useScene follows React's hook naming, so cues, and beats which wraps it, must be called
  // unconditionally while a component renders, and the same number of times on each render.
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // Once a sentence carries word data, a cue's time is used as it stands. With no word data
  // anywhere, the lag before the first sound is added to it instead. This is decided for the whole
  // scene, so cues keep their spacing among themselves.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // An empty phrase skips the lookup and goes straight to the fallback, which is how a cleared
    // cue field behaves. The fallback is returned without the lag.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // A missing sentence gives the fallback unchanged, so a scene keeps its timing when the
    // narration has fewer sentences than it expects. Unlike `at`, this adds the lag whether or not
    // there is word data.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    // The end of the recording is taken without any lag, since the lag concerns only the silence
    // before the first sound.
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a real value and does not bring back the default. That lets someone
  // clear a cue or a label on purpose; a missing or non-string value does fall back to the default
  // in `meta`.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Tries the given value, then the default, and takes the first finite number. A given 0 survives,
 * because `find` returns it and `??` replaces only null and undefined.
 */
function num({ params }: SceneInput, key: string): number {
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** A whole number from `lo` to `hi`. */
const int = (props: SceneInput, key: string, lo: number, hi: number) => clamp(Math.round(num(props, key)), lo, hi)

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // A missing `part` becomes the text "undefined", which is no key of `parts`, so the first entry
  // is shown. hasOwn keeps inherited names such as "toString" from being picked as a component.
  // The order of the keys in `parts` therefore decides the fallback.
  const asked = String(input.params.part)
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * `meta` is a const declared further down, so this may run while rendering but not while the
 * module is still loading; a call at the top level above `meta` would throw.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Undefined and objects become NaN, so that num moves on to the default. Number alone would turn
 * an empty array into 0. Null and the empty string still come out as 0, while "12" gives 12.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// Colours

function rgba(color: string, alpha: number): string {
  // A colour that is not written in hex comes back as it was, without the alpha. Colours that need
  // transparency must be #rgb or #rrggbb.
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

/** The colour p of the way from one to the other. */
function blend(from: string, to: string, p: number): string {
  // Each channel is mixed and rounded separately: black to white at 0.35 gives 255 × 0.35 = 89.25,
  // so rgb(89,89,89). If either colour cannot be read, `from` stands unchanged. The result is not
  // hex, so it cannot be fed into blend or rgba again.
  const [a, b] = [channelsOf(from), channelsOf(to)]
  return a && b ? `rgb(${a.map((v, i) => Math.round(mix(v, b[i], p))).join()})` : from
}

/**
 * Reads three or six hex digits after a #, in either case and with blanks around them. Names,
 * rgb() texts and eight-digit colours give undefined, and callers must handle that.
 */
function channelsOf(color: string): number[] | undefined {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  // Short colours are doubled digit by digit before they are cut into pairs: "#1af" becomes
  // "11aaff" and then 17, 170, 255.
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio wins, so the picture fits whole and the rest is split evenly. For a 1280 ×
  // 1280 frame the fit is 0.667, the picture is 720 high, and it is moved down by 280.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The offset is computed for scaling from the top left corner, hence the explicit origin; with
  // the usual origin in the middle of the box the picture would be shifted. At the design size no
  // transform is set at all.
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
  // The outer box paints the background over the full frame, so the strips beside a scaled picture
  // have the same colour. The inner box clips, which hides clouds beyond the edge and whatever a
  // zoomed camera pushes out.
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
 * The viewBox equals the size of the box, so one unit here is one design pixel. Overflow is left
 * visible because Stage does the clipping.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** What the camera has in the middle of the picture, above the captions, and how near it is. */
type View = { x: number; y: number; zoom: number }

/**
 * This is also the point of the screen at which the camera centres what it looks at. For this view
 * the transform is translate(0 0) scale(1), so the picture stands as drawn.
 */
const WHOLE: View = { x: W / 2, y: 460, zoom: 1 }

/** The transform of all that the camera sees: it stands at the first view, and takes a way to each further one. */
function camera(t: number, first: View, ...ways: readonly (readonly [at: number, view: View, seconds?: number])[]) {
  // The ways are applied in the order given, and each starts from wherever the earlier ones have
  // brought the view. A move that begins before the last has ended therefore blends in without a
  // jump. List them in order of time, since a finished later way overrides the earlier ones.
  let { x, y, zoom } = first
  for (const [at, view, seconds = 1.2] of ways) {
    // Before `at` this is 0 and the view is untouched; afterwards it stays at 1, so the camera
    // keeps its last position without any stored state.
    const p = inOut((t - at) / seconds)
    x = mix(x, view.x, p)
    y = mix(y, view.y, p)
    zoom = mix(zoom, view.zoom, p)
  }
  // SVG applies the scale first and then the shift, which puts the viewed point at (960, 460). For
  // x = 695 and zoom 1.45 the shift is 960 − 1007.75 = −47.75.
  return `translate(${WHOLE.x - x * zoom} ${WHOLE.y - y * zoom}) scale(${zoom})`
}

// Texts

type Anchor = "start" | "middle" | "end"

/** The size at which a text fits into its room. Chinese characters are square, all others about half as wide. */
function fitted(size: number, text: string, room = Number.POSITIVE_INFINITY): number {
  // The sum is a width in em, so room / width is the largest font size that fits. Four Chinese
  // characters in a room of 1300 would allow 325, and a wanted 110 stays 110. Spreading the text
  // counts a character outside the basic plane once. An empty text has width 0, the quotient is
  // infinite, and the wanted size remains. Letter spacing is not in the sum, so leave some margin
  // in `room`.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  return Math.min(size, room / width)
}

type LabelProps = {
  x: number
  y: number
  color: string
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

/**
 * `children` has to be one single string, because fitted measures it; numbers are turned into text
 * by the callers. `y` is the baseline, not the middle of the letters. The rim is painted before
 * the fill, as otherwise a stroke 8 wide would eat into the letters.
 */
function Label({ children, size = 34, anchor = "start", weight = 600, spacing = 1, room, ...rest }: LabelProps) {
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

// Marks

type SpanProps = { x1: number; y1: number; x2: number; y2: number; color: string; p?: number; width?: number }

/** A curly brace along a line. Drawn from left to right with side 1, it bulges downwards. */
function Brace({ x1, y1, x2, y2, color, p = 1, width = 5, side = 1 }: SpanProps & { side?: 1 | -1 }) {
  if (p <= 0.005) return null
  // The two points must differ, because the direction is divided by this length.
  const length = Math.hypot(x2 - x1, y2 - y1)
  const [ux, uy] = [(x2 - x1) / length, (y2 - y1) / length]
  // Corner size, capped for short braces: a length of 60 gives 12 instead of 18. The path needs
  // four such pieces along the line, and a fifth of the length leaves room for them, so the
  // straight parts never turn backwards.
  const d = Math.min(18, length / 5)
  // Turns a position along the line and a distance away from it into picture coordinates. (−uy,
  // ux) is the direction at right angles, which points down for a line drawn to the right; side −1
  // flips it up.
  const point = (along: number, off: number) => {
    const out = off * side
    return `${(x1 + along * ux - out * uy).toFixed(1)} ${(y1 + along * uy + out * ux).toFixed(1)}`
  }
  const middle = length / 2
  // One continuous stroke: rounded corner, straight part, tip at twice the corner size, straight
  // part, corner. It must stay a single path in this order so that the partial drawing runs from
  // one end to the other.
  const path = [
    `M${point(0, 0)}Q${point(0, d)} ${point(d, d)}L${point(middle - d, d)}`,
    `Q${point(middle, d)} ${point(middle, 2 * d)}Q${point(middle, d)} ${point(middle + d, d)}`,
    `L${point(length - d, d)}Q${point(length, d)} ${point(length, 0)}`,
  ]
  return <path d={path.join("")} {...stroked(color, width)} {...drawn(p)} />
}

type ArrowProps = SpanProps & { head?: number; dash?: string }

/**
 * The shaft grows toward its target and carries the head along. A dash pattern belongs to the
 * shaft alone, so the head stays solid.
 */
function Arrow({ x1, y1, x2, y2, color, p = 1, width = 5, head = 18, dash }: ArrowProps) {
  if (p <= 0.005) return null
  const [x, y] = [mix(x1, x2, out3(p)), mix(y1, y2, out3(p))]
  // The angle comes from the full line, not from the part drawn so far, so the head keeps its
  // direction while the shaft is still short.
  const backwards = Math.atan2(y1 - y2, x1 - x2)
  // One end of the head, `turn` radians to the side of the way back. Called with 0.5 and −0.5 it
  // opens the head by about 29 degrees on either side.
  const barb = (turn: number) => `${x + head * Math.cos(backwards + turn)} ${y + head * Math.sin(backwards + turn)}`
  return (
    <g {...stroked(color, width)}>
      <line x1={x1} y1={y1} x2={x} y2={y} strokeDasharray={dash} />
      <path d={`M${barb(0.5)}L${x} ${y}L${barb(-0.5)}`} />
    </g>
  )
}

/**
 * It sets the fill to none, so an element that wants a fill must give it after this spread, as the
 * bubble in Guess does.
 */
const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** Draws a path only up to p. */
const drawn = (p: number) => ({ pathLength: 1, strokeDasharray: `${clamp(p)} 1`, opacity: p > 0.005 ? 1 : 0 })

// Formulas. "^a" before a token gives it the colour of the role a.

type Kind = "num" | "let" | "han" | "par" | "q" | "sp" | "op"
/**
 * `w` and `cx` are in pixels. `cx` is the middle of the token, and Formula centres the glyphs on
 * it, so small differences between these estimated widths and the real font spread evenly to both
 * sides.
 */
type Token = { s: string; role: string; kind: Kind; w: number; cx: number }

/** Widths in em; of a `num`, `han` and `sp` for each character. */
const ADVANCE: Record<Kind, number> = { num: 0.61, let: 0.6, han: 1, par: 0.42, q: 0.56, sp: 0.28, op: 0.86 }

/**
 * Characters that match no branch, such as capital letters or an ASCII hyphen, are skipped without
 * notice; a minus has to be written as "−". A "^a" mark reaches just one token, so it is repeated
 * for each coloured token, while a run of Chinese characters is one token and needs one mark.
 */
const TOKEN =
  /(?:\^([a-z]))?(?:(?<num>\d+(?:\.\d+)?)|(?<let>[a-z])|(?<han>[\u4e00-\u9fff：，、。；！]+)|(?<par>[()（）])|(?<q>[?？])|(?<sp>\s+)|(?<op>[+×=≠÷−]))/g

/**
 * Full-width signs are drawn as their narrow forms, to match the narrow widths that ADVANCE gives
 * to brackets and question marks.
 */
const PLAIN: Record<string, string> = { "？": "?", "（": "(", "）": ")" }

/**
 * Places tokens by estimated widths, without measuring the page, so the same input gives the same
 * layout on each frame. "20 ÷ 5 = " at size 100 is 122 + 28 + 86 + 28 + 61 + 28 + 86 + 28 = 467
 * wide; the blank at the end counts, which Chain relies on.
 */
function layoutF(expr: string, size: number, x = 0, anchor: Anchor = "start") {
  const toks = [...expr.matchAll(TOKEN)].map(({ 1: role = "", groups = {} }): Token => {
    // The named groups are alternatives, so a match fills exactly one of them, and its name is the
    // kind of the token.
    const [kind, s] = Object.entries(groups).find(([, text]) => text !== undefined) as [Kind, string]
    // Numbers, Chinese runs and blanks are as wide as their character count says; each remaining
    // kind is a single character.
    const count = kind === "num" || kind === "han" || kind === "sp" ? s.length : 1
    return { s: PLAIN[s] ?? s, role, kind, w: ADVANCE[kind] * size * count, cx: 0 }
  })
  const width = toks.reduce((sum, { w }) => sum + w, 0)
  const left = x - { start: 0, middle: width / 2, end: width }[anchor]
  let from = left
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
  // The glow is attached before blanks are dropped, because its keys count blanks too. Filtering
  // first would light the wrong tokens.
  const toks = layoutF(expr, size, x, anchor).toks.map((tok, i) => ({ ...tok, g: glow[i] ?? 0 }))
  const written = toks.filter(({ kind }) => kind !== "sp")
  return (
    <g opacity={opacity * (1 - 0.55 * dim)} textAnchor="middle">
      {written.map(({ s, role, kind, cx, g }, i) => {
        // Tokens appear one after another, each overlapping the next. With four tokens at p = 0.5
        // the values are 1, 1, 0.5 and 0. The added 2 makes sure that the last token is finished
        // when p reaches 1.
        const q = clamp((p * (written.length + 2) - i) / 2)
        if (q <= 0) return null
        const isPlainSign = kind === "op" && !role
        // A sign without a role is drawn softer than the numbers. For the rest a given `color`
        // beats the role, and an unknown role falls back to the text colour.
        const fill = isPlainSign ? rgba(P.text, 0.78) : (color ?? P[role] ?? P.text)
        const letter =
          kind === "let" ? { fontFamily: SERIF, fontStyle: "italic", fontWeight: 700 } : { fontWeight: 800 }
        const type = kind === "op" ? { fontWeight: 600, fontSize: 0.92 * size } : { ...letter, fontSize: size }
        const place = { x: cx, y: y + (kind === "par" ? 0.02 * size : 0) }
        // A token swells from 0.6 of its size to full size, slightly past it on the way, and a
        // full glow adds another 12 %.
        const grow = (0.6 + 0.4 * back(q)) * (1 + 0.12 * g)
        // Roughly the middle of the glyphs above the baseline. The transform scales about this
        // point, so letters grow in place and do not rise from their baseline.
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
  t: number
}

function Chain({ segs, t, x, size, anchor, ...rest }: ChainProps) {
  // The left edge is taken from the whole formula, including parts not yet written. A centred
  // chain thus has its final position from the start, and earlier parts stay still when later ones
  // appear.
  let from = layoutF(segs.map(([expr]) => expr).join(""), size, x, anchor).left
  return segs.map(([expr, at], i) => {
    const left = from
    // Widths add up token by token, so the parts placed side by side fill exactly the width of the
    // joined formula. Cut a chain between tokens, and leave the blanks inside the parts.
    from += layoutF(expr, size).width
    return <Formula key={i} expr={expr} x={left} size={size} p={clamp((t - at) / 0.7)} {...rest} />
  })
}
// end of kit

// kit
/** `t` is the colour of trees and of their number, `g` that of gaps; a formula names them by these letters. */
type Pal = Record<"bg" | "text" | "muted" | "c" | "t" | "g" | "no" | "ok", string>

/**
 * The one-letter keys do double duty: a "^t" or "^g" in a formula looks its colour up here by that
 * letter. Renaming such a key would silently turn those tokens to the text colour.
 */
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
/**
 * Items stand 6 above this line, and bands, rings and crosses are centred on it; the ruler has its
 * own line below.
 */
const RY = 712

/** The rim of letters that stand before trees and hills. */
const haloOf = (P: Pal) => blend(P.bg, "#ffffff", 0.6)

// The problem

type ItemKind = "tree" | "lamp" | "flag"
type Mode = "both" | "one" | "none"

/**
 * A value that is not allowed gives the first entry of the list, so the order of `allowed` sets
 * the fallback.
 */
const pick = <T extends string>(props: SceneInput, key: string, allowed: readonly T[]): T =>
  allowed.find(one => one === txt(props, key)) ?? allowed[0]

const kindOf = (props: SceneInput) => pick<ItemKind>(props, "item", ["tree", "lamp", "flag"])

/** So many gaps fit into the length. */
const gapsOf = (length: number, step: number, least: number) => clamp(Math.round(length / step), least, 12)

/** The n + 1 points that lie evenly from a to b. */
const spots = (a: number, b: number, n: number) => Array.from({ length: n + 1 }, (_, i) => mix(a, b, i / n))

/**
 * With four gaps there are the points 0 to 4: "both" plants 0 to 4, "one" plants 0 to 3, and
 * "none" plants 1 to 3. Badges and the practice planting go by this test, so it has to agree with
 * countOf.
 */
const planted = (i: number, n: number, mode: Mode) => mode === "both" || (i < n && (mode === "one" || i > 0))

/** The scene's clock with its beats: each comes with its cue, but not before `from`. */
function beats(props: SceneInput, fill: (text: string) => string = text => text) {
  const scene = cues(props)
  // The phrase has its placeholders filled before it is looked up, so cues can follow the numbers.
  // `from` also holds back the fallback: with a fallback of 2 and `from` 2.2 the beat falls at
  // 2.2. Scenes chain their beats this way to keep the order of steps even if words come early or
  // in another order.
  const beat = (key: string, fallback: number, from = 0) => Math.max(from, scene.at(fill(txt(props, key)), fallback))
  return { ...scene, beat, P: pal(props) }
}

// The park

type ParkSceneProps = {
  input: SceneInput
  t: number
  /**
   * An empty text draws no tag, so the corner label can be cleared in the form.
   */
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
  // Children are drawn inside the camera's group, above the park, and `front` comes after that
  // group. A formula that should stay readable during a zoom belongs in `front`; a mark that
  // points at the road belongs in the children.
  const P = pal(input)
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
  // Each character takes 36 of type and 2 of spacing, and the rounded ends get 64: four characters
  // make 216. The count assumes square characters.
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
 * The drift depends on t alone. Each cloud runs from x = −200 to 2120 and then starts again on the
 * left; as none is wider than 110 on either side, the jump happens out of sight. The last one
 * starts at 2050, moves 15 a second, and wraps after 18 seconds.
 */
const CLOUDS = [
  { x: 260, y: 130, s: 0.8 },
  { x: 980, y: 84, s: 0.6 },
  { x: 1500, y: 210, s: 1 },
  { x: 2050, y: 120, s: 0.7 },
]

/**
 * Scattered once with a fixed seed, so the meadow does not flicker from frame to frame. The calls
 * to `r` run in the order x, y, s, k; adding or swapping one would rearrange the whole meadow.
 */
const TUFTS = /* @__PURE__ */ (() => {
  const r = seeded(31)
  return Array.from({ length: 90 }, () => ({ x: W * r(), y: mix(570, H, r()), s: 14 + 12 * r(), k: r() }))
})()

/**
 * Layers are painted from back to front: sky, clouds, far hills, near hills, grass, tufts. Tufts
 * above the horizon are filtered out, so a lower horizon shows fewer of them. The gradients are
 * found by fixed ids, which have to stay unique within the page.
 */
function Park({ P, t, horizon = 560 }: { P: Pal; t: number; horizon?: number }) {
  // Both hill shapes reach 10 below the horizon, and the grass is painted over them, so no seam of
  // sky can show between the two.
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
  h: number
  P: Pal
  kind?: ItemKind
  grow?: number
  /** How clearly the empty place shows. */
  ghost?: number
  sway?: number
  /** How strongly it is lit. */
  hi?: number
}

/**
 * `grow` may be a raw quotient of seconds, below 0 or above 1, because it is clamped here. With
 * `grow` and `ghost` both at 0 nothing at all is drawn.
 */
function Item({ x, y, h, P, kind = "tree", grow = 1, ghost = 0, sway = 0, hi = 0 }: ItemProps) {
  const g = clamp(grow)
  const s = g > 0 ? back(g) : 0
  const isGrown = s > 0.001
  // While the item is growing, its dashed outline fades out as 1 − g, so at a quarter of the time
  // it still shows at 0.75. Before and after that, `ghost` alone decides, and the larger of the
  // two wins during growth.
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
 * The outline sits where the real shape will be: a circle at the crown for a tree, a slim post for
 * a lamp or a flag. It is not scaled by the growth, so it marks the final size.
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
  // Item scales this group by the height in pixels, so lengths and stroke widths here are shares
  // of the height: 0.04 is about 13 pixels for an item 330 high.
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
    // The two edges of the cloth swing with the same strength but one radian apart, so the flag
    // ripples instead of moving up and down as a block.
    const [upper, lower] = [0.83 + 0.02 * Math.sin(2 * sway), 0.71 + 0.02 * Math.sin(2 * sway + 1)]
    return (
      <>
        <rect x={-0.018} y={-0.9} width={0.036} height={0.9} rx={0.015} fill={blend(P.text, "#7a5a3a", 0.4)} />
        <path d={`M.018 -.88Q.2 ${-upper} .34 -.78Q.2 ${-lower} .018 -.62Z`} fill={P.t} />
        <circle cy={-0.91} r={0.03} fill="#ffd84a" />
      </>
    )
  }
  // Any other kind ends up here, so a new ItemKind needs its own branch above. The darker circles
  // lie behind the main crown and the light spot on top, which depends on the drawing order.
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
  // The right end moves while the left stays, so the road unrolls from its start.
  const end = mix(x1, x2, out3(p))
  // The road reaches 30 beyond both points, so that the first and last item stand on it and not on
  // its rim. From 300 to 1620 it covers 270 to 1650.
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
  // Each band stops 14 short of its points, which leaves 28 between neighbours for the foot of an
  // item. With four gaps of 330, a band is 302 wide.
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

type RulerProps = { x1: number; x2: number; y: number; n: number; step: number; unit: string; P: Pal; p: number }

function Ruler({ x1, x2, y, n, step, unit, P, p }: RulerProps) {
  // Labels shrink when more than eight gaps bring them close together.
  const size = n > 8 ? 28 : 34
  // One more mark than gaps, appearing from left to right. Mark i starts at p = i / (n + 2), so
  // with n = 4 the last begins at 0.67 and is complete at 0.83. The x serves as the key, which
  // needs n of at least 1 and two different ends.
  return spots(x1, x2, n).map((x, i) => (
    <g key={x} opacity={sm(p * (n + 2) - i)}>
      <path d={`M${x} ${y - 14}V${y + 12}`} {...stroked(rgba(P.text, 0.55), 4)} />
      <Label x={x} y={y + 12 + 1.15 * size} size={size} weight={700} anchor="middle" color={P.text}>
        {`${i * step}${unit}`}
      </Label>
    </g>
  ))
}

// Marks and cards

type MarkProps = { x: number; y: number; p: number; color: string }

/** Grows quickly from nothing. */
const pop = (t: number, at: number) => (t <= at ? 0 : back((t - at) / 0.45))

/**
 * The badge is drawn around the origin and then moved, so it pops from its own centre. The
 * baseline offset of 0.37 r centres the digits in the circle by eye-level proportions of the font.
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

/**
 * A path instead of an ellipse, so that it can be drawn little by little, clockwise from the top.
 * It takes two half arcs, because an SVG arc that ends where it starts draws nothing.
 */
function Ring({ x, y, p, color, rx, ry, width = 6 }: MarkProps & { rx: number; ry: number; width?: number }) {
  const path = `M${x} ${y - ry}A${rx} ${ry} 0 0 1 ${x} ${y + ry}A${rx} ${ry} 0 0 1 ${x} ${y - ry}`
  return <path d={path} {...stroked(color, width)} {...drawn(p)} />
}

/**
 * The first stroke uses the first half of p and the second stroke the other half; until then its
 * progress is negative and it stays hidden.
 */
function Cross({ x, y, p, color, s }: MarkProps & { s: number }) {
  return (
    <>
      <path d={`M${x - s} ${y - s}l${2 * s} ${2 * s}`} {...stroked(color, 10)} {...drawn(2 * p)} />
      <path d={`M${x + s} ${y - s}l${-2 * s} ${2 * s}`} {...stroked(color, 10)} {...drawn(2 * p - 1)} />
    </>
  )
}

/**
 * Drawn as one stroke, short leg first: with s = 30 it goes from 30 left of x down to 9 left of
 * it, then up to 30 right of it.
 */
function Check({ x, y, p, color, s }: MarkProps & { s: number }) {
  return (
    <path d={`M${x - s} ${y}l${0.7 * s} ${0.8 * s}l${1.3 * s} ${-1.7 * s}`} {...stroked(color, 11)} {...drawn(p)} />
  )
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

/**
 * Two equal rectangles: the lower one nearly hides the park so that text stays readable, and the
 * upper one adds the thin tint and the border. The card rises by its last 16 pixels as it appears.
 */
function Card({ x, y, w, h, P, p, color, fillA = 0.1, stroke = 4 }: CardProps) {
  if (p <= 0) return null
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
 * Practice uses the same function to place what stands next to the card, so a change of the
 * padding here keeps both in step.
 */
const cardWidth = (expr: string, size: number) => layoutF(expr, size).width + 1.4 * size

/** A rule in words, and under it the same in numbers. */
function RuleCard({ expr, sub, x, y, size, P, p, color = P.c }: RuleCardProps) {
  if (p <= 0) return null
  const small = Math.round(0.72 * size)
  // The wider of the two lines sets the width, each with padding in proportion to the main size.
  const w = Math.max(cardWidth(expr, size), sub ? layoutF(sub, small).width + 1.4 * size : 0)
  // For size 72 the small line is 52, and the card is 108 + 70.2 = 178.2 high; without a second
  // line it would be 122.4. The baselines of the formulas below are tuned to these heights.
  const h = sub ? 1.5 * size + 1.35 * small : 1.7 * size
  // `const` keeps "middle" as a literal type, which the anchor of Formula requires.
  const line = { x, P, anchor: "middle" } as const
  // The card comes first and the writing follows: the first line runs from p = 0.14 to 0.86, the
  // second from 0.29 to 1, so both are complete when p reaches 1.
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
  title: "植树问题 · 一条路上的间隔和棵数",
  description: "同一条小路的六幕：提问、数间隔、两头都栽、只栽一头、两头不栽、练习。",
  params: {
    part: {
      label: "画面",
      type: "select",
      default: "hook",
      options: [
        { value: "hook", label: "提问" },
        { value: "gaps", label: "数间隔" },
        { value: "both", label: "两头都栽" },
        { value: "one", label: "只栽一头" },
        { value: "none", label: "两头不栽" },
        { value: "practice", label: "练习" },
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
    length: {
      label: "全长",
      type: "number",
      default: 20,
      min: 2,
      max: 9999,
      step: 1,
      help: "要是间隔长的整数倍，间隔最多 12 个",
    },
    step: { label: "间隔长", type: "number", default: 5, min: 1, max: 999, step: 1 },
    question: { label: "问题", type: "text", default: "要栽几{m}？", maxLength: 12 },
    guess: { label: "容易上当的答案", type: "text", default: "{n} {m}！", maxLength: 8 },
    title: { label: "片名", type: "text", default: "植树问题", maxLength: 10 },
    subtitle: { label: "片名下的一行", type: "text", default: "先数间隔，再数树", maxLength: 16 },
    startLabel: { label: "起点", type: "text", default: "起点", maxLength: 4 },
    endLabel: { label: "终点", type: "text", default: "终点", maxLength: 4 },
    lengthCue: {
      label: "全长的卡点词",
      type: "text",
      default: "二十米",
      maxLength: 10,
      help: "文字和卡点词里可以写 {L} 全长、{d} 间隔长、{n} 间隔数、{k} 棵数、{m} 量词",
    },
    stepCue: { label: "间隔长的卡点词", type: "text", default: "每隔五米", maxLength: 10 },
    plantCue: { label: "栽第一棵的卡点词", type: "text", default: "栽一棵树", maxLength: 8 },
    askCue: { label: "提问的卡点词", type: "text", default: "要栽几棵", maxLength: 8 },
    guessCue: { label: "上当的答案的卡点词", type: "text", default: "四棵", maxLength: 10 },
    doubtCue: { label: "起疑的卡点词", type: "text", default: "等等", maxLength: 8 },
    endsCue: { label: "两头的卡点词", type: "text", default: "两头", maxLength: 8 },
    gapsChip: { label: "数间隔的角标", type: "text", default: "先数间隔", maxLength: 8 },
    gapRule: { label: "间隔数的算法", type: "text", default: "全长 ÷ 间隔长 = ^g间隔数", maxLength: 24 },
    gapWord: { label: "间隔的量词和名字", type: "text", default: "个间隔", maxLength: 6 },
    divCue: { label: "除法的卡点词", type: "text", default: "二十除以五", maxLength: 12 },
    segCue: { label: "分段的卡点词", type: "text", default: "分成四段", maxLength: 8 },
    gapsCue: { label: "间隔数的卡点词", type: "text", default: "四个间隔", maxLength: 10 },
    bothChip: { label: "两头都栽的角标", type: "text", default: "两头都栽", maxLength: 8 },
    oneChip: { label: "只栽一头的角标", type: "text", default: "只栽一头", maxLength: 8 },
    noneChip: { label: "两头不栽的角标", type: "text", default: "两头不栽", maxLength: 8 },
    ruleBoth: { label: "两头都栽的规律", type: "text", default: "^t棵数 = ^g间隔数 + 1", maxLength: 24 },
    ruleOne: { label: "只栽一头的规律", type: "text", default: "^t棵数 = ^g间隔数", maxLength: 24 },
    ruleNone: { label: "两头不栽的规律", type: "text", default: "^t棵数 = ^g间隔数 − 1", maxLength: 24 },
    startCue: { label: "起点栽树的卡点词", type: "text", default: "起点栽一棵", maxLength: 8 },
    midCue: { label: "中间栽树的卡点词", type: "text", default: "每五米再栽", maxLength: 12 },
    endCue: { label: "终点栽树的卡点词", type: "text", default: "终点也有", maxLength: 10 },
    totalCue: { label: "总数的卡点词", type: "text", default: "一共五棵", maxLength: 10 },
    moreCue: { label: "多一的卡点词", type: "text", default: "多一", maxLength: 8 },
    ruleCue: { label: "规律的卡点词", type: "text", default: "棵数等于", maxLength: 8 },
    dropCue: { label: "终点不栽的卡点词", type: "text", default: "终点不栽", maxLength: 8 },
    lessCue: { label: "少一的卡点词", type: "text", default: "少了一棵", maxLength: 8 },
    pairCue: { label: "一一配对的卡点词", type: "text", default: "配一个间隔", maxLength: 8 },
    bothOffCue: { label: "两头不栽的卡点词", type: "text", default: "两头都不栽", maxLength: 8 },
    leftCue: { label: "剩下几棵的卡点词", type: "text", default: "只剩三棵", maxLength: 10 },
    practiceChip: { label: "练习的角标", type: "text", default: "练一练", maxLength: 8 },
    pLength: { label: "练习的全长", type: "number", default: 30, min: 2, max: 9999, step: 1 },
    pStep: { label: "练习的间隔长", type: "number", default: 6, min: 1, max: 999, step: 1 },
    pMode: {
      label: "练习怎么栽",
      type: "select",
      default: "both",
      options: [
        { value: "both", label: "两头都栽" },
        { value: "one", label: "只栽一头" },
        { value: "none", label: "两头不栽" },
      ],
    },
    pLenCue: { label: "练习全长的卡点词", type: "text", default: "三十米", maxLength: 10 },
    pStepCue: { label: "练习间隔长的卡点词", type: "text", default: "每隔六米", maxLength: 10 },
    pEndsCue: { label: "练习两头的卡点词", type: "text", default: "两头都栽", maxLength: 8 },
    pAskCue: { label: "练习提问的卡点词", type: "text", default: "要栽几棵", maxLength: 8 },
    thinkLabel: { label: "请人先想一想", type: "text", default: "先想一想", maxLength: 8 },
    pDivCue: { label: "练习除法的卡点词", type: "text", default: "三十除以六", maxLength: 12 },
    pPlusCue: {
      label: "加一的卡点词",
      type: "text",
      default: "五加一",
      maxLength: 8,
      help: "两头不栽时写减一的那句；只栽一头时留空",
    },
    pAnsCue: { label: "练习答案的卡点词", type: "text", default: "一共六棵", maxLength: 10 },
  },
}

/**
 * "both" stands first because pick falls back to the first entry.
 */
const MODES = ["both", "one", "none"] as const
/**
 * These words go into the practice question, separately from the chips and options, which have
 * texts of their own.
 */
const MODE_TEXT: Record<Mode, string> = { both: "两头都栽", one: "只栽一头", none: "两头不栽" }

/**
 * The keys must match the option values of `part` in `meta`, and `hook` must stay first as the
 * fallback. The small wrappers are created once here; made inside a render they would be new
 * component types each time and React would mount the scene afresh.
 */
const PARTS = {
  hook: Hook,
  gaps: Gaps,
  both: (props: SceneInput) => <Planting props={props} mode="both" />,
  one: (props: SceneInput) => <Planting props={props} mode="one" />,
  none: (props: SceneInput) => <Planting props={props} mode="none" />,
  practice: Practice,
}

export default function TreeRoad(props: SceneInput) {
  return <Part input={props} parts={PARTS} />
}

/** The height of a planted item, and the line of the ruler. */
const TH = 330
/**
 * Below the road, whose lower edge is at 712 + 28 = 740; the ticks begin at 770.
 */
const RUY = 784

type Geo = ReturnType<typeof geo>

/**
 * Collects what the scenes need to know about one problem. The keys are parameters so that the
 * practice can bring its own length and step while sharing unit, measure word and kind of item.
 */
function geo(props: SceneInput, lengthKey = "length", stepKey = "step") {
  const [L, d] = [int(props, lengthKey, 1, 99999), int(props, stepKey, 1, 9999)]
  // The quotient is rounded and held between 1 and 12, so `xs` has at least two points and
  // divisions by n are possible. The length should be a whole multiple of the step: 20 by 5 gives
  // 4 gaps, and the ruler then ends at 4 × 5 = 20, the length shown elsewhere.
  const n = gapsOf(L, d, 1)
  return { L, d, n, xs: spots(RX1, RX2, n), unit: txt(props, "unit"), kind: kindOf(props), m: txt(props, "measure") }
}

/**
 * For four gaps this gives 5, 4 and 3. With a single gap and no tree at the ends the count is 0.
 */
const countOf = (n: number, mode: Mode) => ({ both: n + 1, one: n, none: Math.max(0, n - 1) })[mode]
/**
 * The text is read by the formula tokenizer, hence the true minus sign and the blanks around it.
 * Practice takes the empty text as a signal that no second step of the sum is needed.
 */
const signOf = (mode: Mode) => ({ both: " + 1", one: "", none: " − 1" })[mode]

/** Replaces {L}, {d}, {n}, {k} and {m} in a text. */
function filled({ L, d, n, m }: Geo, k: number) {
  const values: Record<string, string | number> = { L, d, n, k, m }
  // Other names in braces are left as they stand. With the measure word 棵 and n = 4, "{n} {m}！"
  // becomes "4 棵！".
  return (text: string) => text.replace(/\{([Ldnkm])\}/g, (_, name) => String(values[name]))
}

/** How far each of n moves has come: the first starts at a, the last at b. */
const seq = (t: number, n: number, a: number, b: number, duration = 0.45) =>
  Array.from({ length: n }, (_, i) => clamp((t - (n > 1 ? mix(a, b, i / (n - 1)) : a)) / duration))

type RoadSetProps = { P: Pal; g: Geo; roadP?: number; rulerP?: number; gapP?: number[] }

/**
 * Without `gapP` no bands are drawn. When it is given it needs one entry for each gap, since entry
 * i uses the points i and i + 1.
 */
function RoadSet({ P, g, roadP = 1, rulerP = 1, gapP }: RoadSetProps) {
  return (
    <>
      <Road x1={RX1} x2={RX2} y={RY} P={P} p={roadP} />
      {gapP?.map((p, i) => (
        <GapBand key={i} x1={g.xs[i]} x2={g.xs[i + 1]} y={RY} P={P} p={p} n={i + 1} />
      ))}
      <Ruler x1={RX1} x2={RX2} y={RUY} n={g.n} step={g.d} unit={g.unit} P={P} p={rulerP} />
    </>
  )
}

/**
 * Brace and label take the same strip below the road as the ruler's numbers. Callers therefore
 * fade this out with `opacity` just as the ruler comes in.
 */
function FullLength({ P, g, p, opacity }: { P: Pal; g: Geo; p: number; opacity: number }) {
  return (
    <g opacity={opacity}>
      <Brace x1={RX1} y1={RY + 44} x2={RX2} y2={RY + 44} color={P.text} p={p} />
      <Label x={960} y={RY + 130} size={52} weight={800} anchor="middle" color={P.text}>
        {`${g.L} ${g.unit}`}
      </Label>
    </g>
  )
}

/** Three sentences: how many trees? Four, of course. But what about the two ends? */
function Hook(props: SceneInput) {
  const g = geo(props)
  // The placeholder {k} stands for the right answer with both ends planted, while {n} is the
  // number that the quick guess gets wrong.
  const fill = filled(g, g.n + 1)
  const { t, start, beat, P } = beats(props, fill)
  // The second numbers are seconds for a narration that lacks these sentences.
  const [s1, s2] = [start(1, 4.6), start(2, 7)]
  const lenAt = beat("lengthCue", 1)
  // The length needs a moment to be read before the steps replace it, hence the least distance of
  // 0.7 seconds. The later beats keep their distances in the same way.
  const stepAt = beat("stepCue", 2, lenAt + 0.7)
  const plantAt = beat("plantCue", 3, stepAt + 1)
  const askAt = beat("askCue", 3.8, plantAt + 0.5)
  // This beat also plants items 1 to n − 1, 0.12 seconds apart, after the first one at `plantAt`.
  // Point n stays empty, so n items stand on the road and the picture agrees with the wrong
  // answer: 4 for four gaps. Its outline appears with the doubt.
  const guessAt = beat("guessCue", s1 + 1.2, s1)
  const doubtAt = beat("doubtCue", s2 + 0.1, guessAt + 0.6)
  const endsAt = beat("endsCue", s2 + 1.2, doubtAt + 0.6)
  // The bubble shrinks away from this moment while the title fades in at nearly the same place, so
  // the two must share this time.
  const titleAt = endsAt + 1

  const halo = haloOf(P)
  // `tip` is how far the arrow reaches below the top of an item. It goes deeper at the end of the
  // road, where the outline of a missing tree begins lower than a real crown.
  const ends = [
    { x: g.xs[0], label: txt(props, "startLabel"), tip: 40 },
    { x: g.xs[g.n], label: txt(props, "endLabel"), tip: 70 },
  ]
  // Drives both the fade and the small rise of the title.
  const title = sm((t - titleAt) / 0.6)
  return (
    <ParkScene input={props} t={t}>
      <RoadSet P={P} g={g} roadP={clamp((t - 0.1) / 1)} rulerP={clamp((t - stepAt) / 1)} />
      <FullLength
        P={P}
        g={g}
        p={clamp((t - lenAt) / 0.5)}
        opacity={sm((t - lenAt) / 0.5) * (1 - sm((t - stepAt - 0.1) / 0.3))}
      />
      {g.xs.slice(1).map((x, i) => {
        // Braces appear from left to right, 0.18 seconds apart, and leave together shortly after
        // the first planting. As p also controls the drawing, they retract while they fade.
        const p = clamp((t - stepAt - 0.18 * i) / 0.35) * (1 - sm((t - plantAt - 0.2) / 0.4))
        return (
          <g key={i} opacity={p}>
            <Brace x1={g.xs[i] + 8} y1={RY - 44} x2={x - 8} y2={RY - 44} side={-1} color={P.g} p={p} />
            <Label x={(g.xs[i] + x) / 2} y={RY - 96} size={44} weight={800} anchor="middle" halo={halo} color={P.g}>
              {`${g.d} ${g.unit}`}
            </Label>
          </g>
        )
      })}
      {g.xs.map((x, i) => (
        <Item
          key={i}
          x={x}
          y={RY - 6}
          h={TH}
          P={P}
          kind={g.kind}
          sway={1.3 * t + i}
          grow={i < g.n ? (t - (i ? guessAt + 0.12 * i : plantAt)) / 0.5 : 0}
          ghost={i < g.n ? 0 : sm((t - doubtAt) / 0.4)}
        />
      ))}
      {ends.map(({ x, label, tip }, k) => {
        // The far end follows the near one by 0.2 seconds. The question marks fade as the names
        // come in at the same height.
        const named = sm((t - endsAt - 0.2 * k) / 0.4)
        const top = RY - TH
        return (
          <g key={k}>
            <g opacity={sm((t - doubtAt - 0.2 - 0.2 * k) / 0.3) * (1 - sm((t - endsAt) / 0.4))}>
              <Label x={x} y={top - 30} size={84} weight={800} anchor="middle" halo={halo} color={P.no}>
                ?
              </Label>
            </g>
            <Ring x={x} y={RY} rx={70} ry={46} color={P.c} p={clamp((t - endsAt - 0.2 * k) / 0.5)} />
            <g opacity={named}>
              <Label x={x} y={top - 40} size={46} weight={800} anchor="middle" halo={halo} color={P.c}>
                {label}
              </Label>
            </g>
            <Arrow
              x1={x}
              y1={top - 20}
              x2={x}
              y2={top + tip}
              color={P.c}
              head={16}
              p={clamp((t - endsAt - 0.2 * k - 0.2) / 0.4)}
            />
          </g>
        )
      })}
      <g opacity={sm((t - askAt) / 0.4) * (1 - sm((t - guessAt + 0.1) / 0.3))}>
        <Label x={960} y={250} size={96} weight={800} anchor="middle" room={1500} halo={halo} color={P.text}>
          {fill(txt(props, "question"))}
        </Label>
      </g>
      <Guess
        P={P}
        text={fill(txt(props, "guess"))}
        size={pop(t, guessAt) * (1 - sm((t - titleAt) / 0.4))}
        doubt={t - doubtAt}
      />
      <g opacity={title} transform={`translate(0 ${24 * (1 - out3(title))})`}>
        <Label
          x={960}
          y={210}
          size={110}
          weight={900}
          spacing={8}
          anchor="middle"
          room={1300}
          halo={halo}
          color={P.text}
        >
          {txt(props, "title")}
        </Label>
        <Label x={960} y={296} size={50} weight={800} spacing={4} anchor="middle" room={1100} halo={halo} color={P.c}>
          {txt(props, "subtitle")}
        </Label>
      </g>
    </ParkScene>
  )
}

/** The quick answer in its bubble. `doubt` counts the seconds since it was questioned. */
function Guess({ P, text, size, doubt }: { P: Pal; text: string; size: number; doubt: number }) {
  if (size <= 0) return null
  // A sideways shake of at most 8 pixels that dies out within half a second after the doubt.
  // Before the doubt it is exactly 0, so the bubble stands still.
  const shake = doubt > 0 ? 8 * Math.sin(30 * doubt) * (1 - clamp(doubt / 0.5)) : 0
  // Drawn around the origin with the tail pointing down to y = 130, so that the scale in the group
  // lets it pop from its middle.
  const bubble =
    "M-210 -80H210Q250 -80 250 -40V40Q250 80 210 80H40L0 130L-30 80H-210Q-250 80 -250 40V-40Q-250 -80 -210 -80Z"
  return (
    <g transform={`translate(${960 + shake} 210) scale(${size})`}>
      <path d={bubble} {...stroked(rgba(P.text, 0.35), 4)} fill="#ffffff" />
      <Label x={0} y={32} size={92} weight={800} anchor="middle" room={440} color={P.text}>
        {text}
      </Label>
      <g opacity={sm(doubt / 0.3)}>
        <Label x={262} y={-40} size={110} weight={800} anchor="middle" halo={haloOf(P)} color={P.no}>
          ?
        </Label>
      </g>
    </g>
  )
}

/** Count the gaps first: the division, the numbered gaps, their word. */
function Gaps(props: SceneInput) {
  const g = geo(props)
  // The cue texts are filled with n + 1 as {k}, although this scene itself plants nothing and
  // shows the places as outlines.
  const { t, beat, P } = beats(props, filled(g, g.n + 1))
  const divAt = beat("divCue", 1.4)
  const segAt = beat("segCue", 3.2, divAt + 1)
  const gapsAt = beat("gapsCue", 4.6, segAt + 0.6)
  // The last band starts when the number of gaps is spoken, but with no more than 0.35 seconds for
  // each gap, and at least 0.4 seconds after the first. With beats at 3.2 and 4.6 and four gaps,
  // the bands start at 3.2, 3.67, 4.13 and 4.6.
  const segEnd = Math.max(segAt + 0.4, Math.min(gapsAt, segAt + 0.35 * g.n))
  // All rings are drawn within 0.4 seconds, stand until 1.6 seconds after the word, and then
  // retract along the same path, as the fade is multiplied into the drawing progress.
  const ringed = clamp((t - gapsAt) / 0.4) * (1 - sm((t - gapsAt - 1.6) / 0.4))
  return (
    <ParkScene input={props} t={t} chip={txt(props, "gapsChip")} chipColor={P.g}>
      <RoadSet P={P} g={g} gapP={seq(t, g.n, segAt, segEnd)} />
      {g.xs.map((x, i) => (
        <Item key={i} x={x} y={RY - 6} h={TH} P={P} kind={g.kind} grow={0} ghost={0.7 * sm((t - 0.3) / 0.6)} />
      ))}
      <Card x={400} y={130} w={1120} h={260} P={P} color={P.g} fillA={0.06} p={clamp((t - divAt + 0.3) / 0.5)} />
      <Chain
        segs={[
          [`${g.L} ÷ ${g.d} = `, divAt],
          [`^g${g.n}`, divAt + 0.6],
          [` ^g${txt(props, "gapWord")}`, gapsAt],
        ]}
        x={960}
        y={258}
        size={100}
        anchor="middle"
        P={P}
        t={t}
      />
      <Formula
        expr={txt(props, "gapRule")}
        x={960}
        y={348}
        size={50}
        anchor="middle"
        P={P}
        p={clamp((t - gapsAt - 0.1) / 0.6)}
      />
      {g.xs.slice(1).map((x, i) => (
        <Ring key={i} x={(g.xs[i] + x) / 2} y={RY} rx={42} ry={40} width={5} color={P.g} p={ringed} />
      ))}
    </ParkScene>
  )
}

/** Views of the road's two ends. */
const NEAR_START: View = { x: 695, y: 590, zoom: 1.45 }
/**
 * At zoom 1.45 the picture spans 960 / 1.45 = 662 to each side, so this view shows x from 563 to
 * 1887 and stays inside the drawn park. A view further out or nearer to the edge could uncover the
 * border.
 */
const NEAR_END: View = { x: 1225, y: 590, zoom: 1.45 }

/**
 * `numbered` is how far the badge has popped up, not the number on it. Planting takes it out
 * before passing the rest on to Item.
 */
type Point = { grow?: number; ghost?: number; hi?: number; numbered: number }
/**
 * What a way of planting returns for one moment in time: `points` holds one entry for each point
 * of the road, `marks` moves with the camera, and `front` does not.
 */
type Play = { points: Point[]; marks: ReactNode; front?: ReactNode; ruleAt: number; view: string }
type PlayInput = { props: SceneInput; g: Geo; fill: (text: string) => string }

/**
 * Ties each mode to its staging and to the keys of its chip and rule in `meta`. Each `play`
 * returns plain data, and Planting does the shared drawing.
 */
const WAYS = {
  both: { play: bothPlanted, chip: "bothChip", rule: "ruleBoth" },
  one: { play: onePlanted, chip: "oneChip", rule: "ruleOne" },
  none: { play: nonePlanted, chip: "noneChip", rule: "ruleNone" },
}

/** Two sentences: what happens at the ends; the rule. */
function Planting({ props, mode }: { props: SceneInput; mode: Mode }) {
  const g = geo(props)
  const k = countOf(g.n, mode)
  const fill = filled(g, k)
  const { t, P } = beats(props, fill)
  const way = WAYS[mode]
  // `play` calls beats and thus the scene hook again. That is sound because each mode has its own
  // component in PARTS, so one mounted Planting keeps its mode and its order of hooks.
  const { points, marks, front, ruleAt, view } = way.play({ props, g, fill })
  // Badges count planted items, not points. When the start is left out, point 1 gets number 1, and
  // with four gaps the numbers run from 1 to 3.
  const first = planted(0, g.n, mode) ? 0 : 1
  // The second line repeats the rule in numbers, such as "^t5 = ^g4 + 1", with the same colour
  // letters as the words above it. It is handed over as part of `front`, so the zoom does not move
  // it.
  const card = (
    <RuleCard
      expr={txt(props, way.rule)}
      sub={`^t${k} = ^g${g.n}${signOf(mode)}`}
      x={960}
      y={110}
      size={72}
      P={P}
      p={sm((t - ruleAt) / 0.5)}
    />
  )
  return (
    <ParkScene
      input={props}
      t={t}
      chip={txt(props, way.chip)}
      view={view}
      front={
        <>
          {front}
          {card}
        </>
      }
    >
      <RoadSet P={P} g={g} gapP={g.xs.slice(1).map(() => 0.999)} />
      {[g.xs[0], g.xs[g.n]].map((x, j) => {
        // Points out both ends at the beginning, one shortly after the other, and is gone by 2.7
        // seconds, whatever the narration says.
        const p = clamp((t - 0.4 - 0.15 * j) / 0.5) * (1 - sm((t - 2.2) / 0.5))
        return <Ring key={j} x={x} y={RY} rx={64} ry={42} color={P.c} p={p} />
      })}
      {points.map(({ numbered, ...point }, i) => (
        <Item key={i} x={g.xs[i]} y={RY - 6} h={TH} P={P} kind={g.kind} sway={1.3 * t + i} {...point} />
      ))}
      {points.map(
        ({ numbered }, i) =>
          planted(i, g.n, mode) && (
            <Badge key={i} x={g.xs[i]} y={RY - TH - 6} n={i + 1 - first} r={28} color={P.t} p={numbered} />
          ),
      )}
      {marks}
    </ParkScene>
  )
}

function Mark({ x, y, P, color, p, text }: { x: number; y: number; P: Pal; color: string; p: number; text: string }) {
  return (
    <g opacity={p}>
      <Label x={x} y={y} size={64} weight={900} anchor="middle" halo={haloOf(P)} color={color}>
        {text}
      </Label>
    </g>
  )
}

/** From the start to the end, and there is one more than gaps. */
function bothPlanted({ props, g, fill }: PlayInput): Play {
  const { t, start, beat, P } = beats(props, fill)
  const s1 = start(1, 5.6)
  const startAt = beat("startCue", 1.6)
  const midAt = beat("midCue", 2.6, startAt + 0.6)
  // Start, middle and end keep this order through their least distances, so the walk along the
  // road never runs backwards even if a word is found early.
  const endAt = beat("endCue", 4, midAt + 0.8)
  const totalAt = beat("totalCue", 5, endAt + 0.5)
  const moreAt = beat("moreCue", s1 + 0.6, totalAt + 0.5)
  const ruleAt = beat("ruleCue", s1 + 1.6, s1)
  // The "+1" and the light on the last item stay 0.8 seconds into the rule and then leave
  // together.
  const leaves = 1 - sm((t - ruleAt - 0.8) / 0.4)
  // The middle items should be under way before the end is planted. With beats at 2.6 and 4 the
  // last of them starts at 3.65; if the words come closer together, it still starts 0.2 seconds
  // after the first.
  const lastMid = Math.max(midAt + 0.2, endAt - 0.35)
  const plantedAt = g.xs.map((_, i) => {
    // The ends are settled first, which leaves the points 1 to n − 1. For four gaps they start at
    // 2.6, 3.125 and 3.65 with the beats above. With two gaps there is one middle point, and the
    // test on n avoids a division by 0.
    if (i === 0) return startAt
    if (i === g.n) return endAt
    return g.n > 2 ? mix(midAt, lastMid, (i - 1) / (g.n - 2)) : midAt
  })
  // The colour mark is repeated before the word, as it covers one token. The four blanks separate
  // the count of gaps from the count of items.
  const total = `^g${g.n} ^g${txt(props, "gapWord")}    ^t${g.n + 1} ^t${g.m}`
  return {
    ruleAt,
    points: plantedAt.map((at, i) => ({
      grow: (t - at) / 0.5,
      numbered: clamp((t - at - 0.25) / 0.4),
      hi: i === g.n ? sm((t - moreAt) / 0.4) * leaves : 0,
    })),
    view: camera(t, NEAR_START, [midAt - 0.4, WHOLE]),
    front: (
      <g opacity={sm((t - totalAt) / 0.4) * (1 - sm((t - ruleAt) / 0.3))}>
        <Formula expr={total} x={960} y={260} size={84} anchor="middle" P={P} p={clamp((t - totalAt) / 0.5)} />
      </g>
    ),
    marks: <Mark x={g.xs[g.n] + 6} y={RY - TH - 70} P={P} color={P.c} text="+1" p={sm((t - moreAt) / 0.3) * leaves} />,
  }
}

/** The last one goes, and each of the others has its gap. */
function onePlanted({ props, g, fill }: PlayInput): Play {
  const { t, start, beat, P } = beats(props, fill)
  const s1 = start(1, 5.6)
  // The camera starts one second before this beat and needs one second, so it has just arrived at
  // the end of the road when the item there disappears.
  const dropAt = beat("dropCue", 2)
  const lessAt = beat("lessCue", 3.2, dropAt + 0.6)
  // Arcs and badges share this start and a delay of 0.3 seconds per point, so each number pops up
  // while its item is being linked to a gap.
  const pairAt = beat("pairCue", s1 + 0.1, s1)
  const end = g.xs[g.n]
  // One value drives both sides: the item shrinks as 1 − off while its outline appears as `off`.
  const off = sm((t - dropAt) / 0.5)
  return {
    ruleAt: beat("ruleCue", s1 + 1.6, s1),
    view: camera(t, WHOLE, [dropAt - 1, NEAR_END, 1], [s1 - 0.8, WHOLE, 1]),
    points: g.xs.map((_, i) => ({
      grow: i === g.n ? 1 - off : 1,
      ghost: i === g.n ? off : 0,
      numbered: clamp((t - pairAt - 0.3 * i) / 0.4),
    })),
    marks: (
      <>
        <Cross x={end} y={RY} s={26} color={P.no} p={clamp((t - dropAt - 0.3) / 0.5)} />
        <Mark x={end} y={RY - TH - 40} P={P} color={P.no} text="−1" p={sm((t - lessAt) / 0.3)} />
        {g.xs.slice(1).map((next, i) => {
          // Each arc leads from the foot of item i to the middle of the gap on its right. With
          // gaps of 330 the first goes from x = 310 to 465. The last point has no gap to its right
          // and gets no arc.
          const x = g.xs[i]
          const middle = (x + next) / 2
          const arc = `M${x + 10} ${RY - 30}Q${(x + middle) / 2} ${RY - 110} ${middle} ${RY - 40}`
          return <path key={i} d={arc} {...stroked(P.c, 7)} {...drawn((t - pairAt - 0.3 * i) / 0.45)} />
        })}
      </>
    ),
  }
}

/** Both ends go. */
function nonePlanted({ props, g, fill }: PlayInput): Play {
  const { t, start, beat, P } = beats(props, fill)
  const s1 = start(1, 5.6)
  const offAt = beat("bothOffCue", 2)
  const leftAt = beat("leftCue", 3.6, offAt + 0.8)
  // The start goes first, and the far end a quarter of a second later. The crosses use the same
  // times, so they follow their own items.
  const goneAt = (i: number) => offAt + (i ? 0.25 : 0)
  // Kept in a variable because the camera needs it as well: it is back at the whole road 0.1
  // seconds before the rule appears.
  const ruleAt = beat("ruleCue", s1 + 1.6, s1)
  return {
    ruleAt,
    view: camera(t, WHOLE, [leftAt - 0.4, { x: 960, y: 550, zoom: 1.2 }], [ruleAt - 1.1, WHOLE, 1]),
    points: g.xs.map((_, i) => {
      // The remainder is 0 just for the first and the last point, which go; the others keep `off`
      // at 0 and stay. With a single gap both points are ends, and nothing remains.
      const off = i % g.n ? 0 : sm((t - goneAt(i)) / 0.5)
      // Counting starts at point 1, hence i − 1. The ends get a value too, but Planting draws no
      // badge there.
      return { grow: 1 - off, ghost: off, numbered: clamp((t - leftAt - 0.25 * (i - 1)) / 0.4) }
    }),
    marks: [0, g.n].map(i => (
      <Cross key={i} x={g.xs[i]} y={RY} s={26} color={P.no} p={clamp((t - goneAt(i) - 0.3) / 0.5)} />
    )),
  }
}

/** Two sentences: the question; the answer, after time to think. */
function Practice(props: SceneInput) {
  const g = geo(props, "pLength", "pStep")
  const mode = pick(props, "pMode", MODES)
  const k = countOf(g.n, mode)
  const sign = signOf(mode)
  const { t, start, end, beat, P } = beats(props, filled(g, k))
  // The time between these two is the pause for thinking. The large question mark leaves at the
  // very moment the dial comes in, 0.2 seconds before the first sentence ends.
  const [e0, s1] = [end(0, 6), start(1, 8)]
  const lenAt = beat("pLenCue", 1)
  const stepAt = beat("pStepCue", 2, lenAt + 0.5)
  const endsAt = beat("pEndsCue", 3.4, stepAt + 0.6)
  const askAt = beat("pAskCue", 4.4, endsAt + 0.4)
  const divAt = beat("pDivCue", s1 + 0.1, s1)
  // An empty cue gives the fallback here. The beat still matters when only one end is planted,
  // because the planting and the bands are timed by it even without a second step in the sum.
  const plusAt = beat("pPlusCue", s1 + 2.6, divAt + 1.2)
  const ansAt = beat("pAnsCue", s1 + 3.8, plusAt + 0.8)

  // Smaller items when more than six gaps leave less than about 190 pixels between them.
  const th = g.n > 6 ? 200 : 250
  const asked = `${g.L}${g.unit}长的路，每隔${g.d}${g.unit}栽一${g.m}，${MODE_TEXT[mode]}，要栽几${g.m}？`
  // The size is worked out here and not left to `room`, because the baseline in the card depends
  // on it. The default sentence is about 23.7 em wide, or 1279 at size 54, and keeps that size; a
  // longer one shrinks to fit 1540.
  const askedSize = fitted(54, asked, 1540)
  const first = planted(0, g.n, mode) ? 0 : 1
  const segs: [string, number][] = [[`${g.L} ÷ ${g.d} = ^g${g.n}`, divAt]]
  // If as many are planted as there are gaps, the quotient is the answer already, and the chain
  // ends after the division.
  if (sign) segs.push([`，  ^g${g.n}${sign} = ^t${k}`, plusAt])
  // Must use the same size, 76, as the Chain drawn below, because the place of the answer card
  // depends on this width.
  const chain = layoutF(segs.map(([expr]) => expr).join(""), 76).width
  const answer = `^t${k} ^t${g.m}`
  const answerWidth = cardWidth(answer, 64)
  const ans = clamp((t - ansAt) / 0.5)
  // The chain starts in the centre and moves left by half the space that the answer needs: a gap
  // of 48, the card, and 90 for the tick. With the default numbers that is (48 + 210.6 + 90) / 2 =
  // 174, and the whole row ends up centred.
  const shift = ((48 + answerWidth + 90) / 2) * out3(ans)
  // The right edge of the moving chain. Card and tick are placed from it, so they slide along with
  // it.
  const right = 960 - shift + chain / 2
  return (
    <ParkScene input={props} t={t} chip={txt(props, "practiceChip")}>
      <Card x={140} y={130} w={1640} h={110} P={P} color={P.c} fillA={0.08} p={clamp((t - 0.2) / 0.5)} />
      <g opacity={sm((t - 0.4) / 0.5)}>
        <Label x={960} y={185 + 0.36 * askedSize} size={askedSize} weight={800} anchor="middle" color={P.text}>
          {asked}
        </Label>
      </g>
      <RoadSet
        P={P}
        g={g}
        roadP={clamp((t - lenAt + 0.2) / 0.8)}
        rulerP={clamp((t - stepAt) / 1)}
        gapP={seq(t, g.n, divAt + 0.4, Math.max(divAt + 0.6, plusAt - 0.5), 0.4)}
      />
      <FullLength
        P={P}
        g={g}
        p={clamp((t - lenAt) / 0.5)}
        opacity={sm((t - lenAt) / 0.4) * (1 - sm((t - stepAt - 0.1) / 0.3))}
      />
      {[g.xs[0], g.xs[g.n]].map((x, j) => {
        // The rings name the ends in the question and are wiped off when the calculation begins.
        const p = clamp((t - endsAt - 0.2 * j) / 0.5) * (1 - sm((t - divAt) / 0.4))
        return <Ring key={j} x={x} y={RY} rx={64} ry={42} color={P.c} p={p} />
      })}
      <g opacity={sm((t - askAt) / 0.3) * (1 - sm((t - e0 + 0.2) / 0.4))}>
        <Label
          x={960}
          y={RY - 120 + 10 * Math.sin(5 * t)}
          size={150}
          weight={900}
          anchor="middle"
          halo={haloOf(P)}
          color={P.c}
        >
          ?
        </Label>
      </g>
      {g.xs.map((x, i) => {
        // Spreads the planting from left to right between the two spoken beats. With beats at 10.6
        // and 11.8 and five gaps, the points start at 10.4, 10.64 and so on up to 11.6. Points
        // that stay empty show their outline in the same period.
        const at = mix(plusAt - 0.2, ansAt - 0.2, i / g.n)
        const isPlanted = planted(i, g.n, mode)
        return (
          <g key={i}>
            <Item
              x={x}
              y={RY - 6}
              h={th}
              P={P}
              kind={g.kind}
              sway={1.3 * t + i}
              grow={isPlanted ? (t - at) / 0.45 : 0}
              ghost={isPlanted ? 0 : sm((t - plusAt) / 0.4)}
            />
            {isPlanted && (
              <Badge x={x} y={RY - th - 4} n={i + 1 - first} r={26} color={P.t} p={clamp((t - at - 0.2) / 0.4)} />
            )}
          </g>
        )
      })}
      <Thinking P={P} t={t} from={e0} to={s1 - 0.3} label={txt(props, "thinkLabel")} />
      <Chain segs={segs} x={960 - shift} y={360} size={76} anchor="middle" P={P} t={t} />
      <RuleCard expr={answer} x={right + 48 + answerWidth / 2} y={282} size={64} P={P} p={ans} color={P.ok} />
      <Check x={right + 48 + answerWidth + 54} y={326} s={30} color={P.ok} p={clamp((t - ansAt - 0.4) / 0.5)} />
    </ParkScene>
  )
}

/** A dial that counts the seconds there are to think. */
function Thinking({ P, t, from, to, label }: { P: Pal; t: number; from: number; to: number; label: string }) {
  // The share of time left, held at 1 before the pause and at 0 after it. The least span of half a
  // second avoids a division by zero or a negative span when the sentences follow each other
  // closely.
  const left = clamp(1 - (t - from) / Math.max(0.5, to - from))
  // Shows the share left in terms of the rounded length of the pause. For 1.7 seconds it counts 2
  // and then 1, each for half the pause. The tiny amount subtracted lets the number change exactly
  // on the boundary instead of just after it.
  const seconds = Math.max(0, Math.ceil(left * Math.max(1, Math.round(to - from)) - 0.000001))
  return (
    <g opacity={sm((t - from + 0.2) / 0.4) * (1 - sm((t - to) / 0.4))}>
      <g transform={`translate(900 ${RY - 170})`}>
        <circle r={72} fill={haloOf(P)} {...{ stroke: rgba(P.c, 0.2), strokeWidth: 14 }} />
        <circle r={72} {...stroked(P.c, 14)} {...drawn(left)} transform="rotate(-90)" />
        <Label x={0} y={24} size={68} weight={800} anchor="middle" spacing={0} color={P.c}>
          {String(seconds)}
        </Label>
      </g>
      <Label x={1000} y={RY - 150} size={56} weight={800} halo={haloOf(P)} color={P.c}>
        {label}
      </Label>
    </g>
  )
}
