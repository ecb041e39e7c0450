// What the films of mathematics share: time, params, the stage, and the marks and formulas that are written on it.
// Each film adds its own figures, and takes these with the block `// kit ../math-circle-area/kit.tsx`.
import { clamp, type SceneComponent, type SceneInput, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

declare const meta: { params: Record<string, unknown> }

export const W = 1920
export const H = 1080

/** For figures and letters that stand for numbers. The last name is there for Linux. */
export const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, "DejaVu Serif", serif'

/** The colours of a frame: `bg` and `text`, and one for each role letter of a formula. */
export type Colors = { bg: string; text: string } & Record<string, string>

// Time

export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const mix = (a: number, b: number, p: number) => a + (b - a) * p

export function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
export function back(v: number): number {
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

/** 1 from second a to b, with `f` seconds to come and to go. */
export const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

export const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) =>
  Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
export const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
export function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function list({ params }: SceneInput, key: string): string[] {
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

export function num({ params }: SceneInput, key: string): number {
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** A whole number from `lo` to `hi`. */
export const int = (props: SceneInput, key: string, lo: number, hi: number) =>
  clamp(Math.round(num(props, key)), lo, hi)

/** What `part` asks for, or the first. */
export function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  const asked = String(input.params.part)
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// Colours

export function rgba(color: string, alpha: number): string {
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

/** The colour p of the way from one to the other. */
export function blend(from: string, to: string, p: number): string {
  const [a, b] = [channelsOf(from), channelsOf(to)]
  return a && b ? `rgb(${a.map((v, i) => Math.round(mix(v, b[i], p))).join()})` : from
}

function channelsOf(color: string): number[] | undefined {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

export const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
export function intoFrame({ width, height }: SceneInput): CSSProperties {
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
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
export function Stage({ input, color, bg, ground, opacity = 1, children }: StageProps) {
  return (
    <div style={{ position: "absolute", inset: 0, background: bg, color, fontFamily: input.fonts.text }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        {ground}
        <div style={{ ...FILL, opacity }}>{children}</div>
      </div>
    </div>
  )
}

export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** What the camera has in the middle of the picture, above the captions, and how near it is. */
export type View = { x: number; y: number; zoom: number }

export const WHOLE: View = { x: W / 2, y: 460, zoom: 1 }

/** The transform of all that the camera sees: it stands at the first view, and takes a way to each further one. */
export function camera(
  t: number,
  first: View,
  ...ways: readonly (readonly [at: number, view: View, seconds?: number])[]
) {
  let { x, y, zoom } = first
  for (const [at, view, seconds = 1.2] of ways) {
    const p = inOut((t - at) / seconds)
    x = mix(x, view.x, p)
    y = mix(y, view.y, p)
    zoom = mix(zoom, view.zoom, p)
  }
  return `translate(${WHOLE.x - x * zoom} ${WHOLE.y - y * zoom}) scale(${zoom})`
}

export function Paper({ grid, opacity = 1 }: { grid: string; opacity?: number }) {
  const width = (i: number) => (i % 4 ? 1 : 1.6)
  return (
    <Svg style={{ opacity }}>
      <g stroke={grid}>
        {Array.from({ length: 41 }, (_, i) => (
          <line key={i} x1={48 * i} x2={48 * i} y1={0} y2={H} strokeWidth={width(i)} />
        ))}
        {Array.from({ length: 23 }, (_, i) => (
          <line key={i} x1={0} x2={W} y1={48 * i} y2={48 * i} strokeWidth={width(i)} />
        ))}
      </g>
    </Svg>
  )
}

// Texts

type Anchor = "start" | "middle" | "end"

/** The size at which a text fits into its room. Chinese characters are square, all others about half as wide. */
export function fitted(size: number, text: string, room = Number.POSITIVE_INFINITY): number {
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

export function Label({ children, size = 34, anchor = "start", weight = 600, spacing = 1, room, ...rest }: LabelProps) {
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

type MathLineProps = Omit<LabelProps, "spacing" | "halo"> & {
  /** Parts of the text that have a colour of their own. */
  colors?: readonly (readonly [part: RegExp, color: string])[]
}

/** A line of words and mathematics: Chinese in the scene's font, the rest with serifs, a single letter slanted. */
export function MathLine({
  children,
  size = 34,
  anchor = "start",
  weight = 500,
  room,
  colors,
  ...rest
}: MathLineProps) {
  const { x, y, color, opacity } = rest
  const runs =
    children.match(/[A-Za-z]+|[\p{Script=Han}，。：；？！、]+|[^A-Za-z\p{Script=Han}，。：；？！、]+/gu) ?? []
  const typeOf = (run: string) => {
    if (/^[\p{Script=Han}，。：；？！、]/u.test(run)) return { fontWeight: 700 }
    return { fontFamily: SERIF, fontStyle: /^[A-Za-z]$/.test(run) ? "italic" : "normal", fontWeight: weight }
  }
  return (
    <text
      x={x}
      y={y}
      fill={color}
      opacity={opacity}
      textAnchor={anchor}
      fontSize={fitted(size, children, room)}
      style={{ whiteSpace: "pre" }}
    >
      {runs.map((run, i) => (
        <tspan key={i} fill={colors?.find(([part]) => part.test(run))?.[1]} style={typeOf(run)}>
          {run}
        </tspan>
      ))}
    </text>
  )
}

/** Page text whose characters rise into place one after another. */
export function Reveal({ text, p }: { text: string; p: number }) {
  const chars = [...text]
  return chars.map((char, i) => {
    const q = clamp(p * (chars.length + 3) - i)
    const arrival = { opacity: sm(q), transform: `translateY(${(1 - out3(q)) * 16}px)` }
    return (
      <span key={i} style={{ display: "inline-block", ...arrival }}>
        {char === " " ? "\u00a0" : char}
      </span>
    )
  })
}

/** The label in a scene's corner. */
export function Chip({
  text,
  color,
  p = 1,
  x = 100,
  y = 64,
}: {
  text: string
  color: string
  p?: number
  x?: number
  y?: number
}) {
  const width = 38 * [...text].length + 64
  return (
    <g opacity={clamp(p)} transform={`translate(${x - (1 - clamp(p)) * 30} ${y})`}>
      <rect width={width} height={66} rx={14} fill={rgba(color, 0.1)} stroke={color} strokeWidth={3} />
      <Label x={width / 2} y={45} size={36} anchor="middle" weight={800} spacing={2} color={color}>
        {text}
      </Label>
    </g>
  )
}

// Marks

type SpanProps = { x1: number; y1: number; x2: number; y2: number; color: string; p?: number; width?: number }

/** A curly brace along a line. Drawn from left to right with side 1, it bulges downwards. */
export function Brace({ x1, y1, x2, y2, color, p = 1, width = 5, side = 1 }: SpanProps & { side?: 1 | -1 }) {
  if (p <= 0.005) return null
  const length = Math.hypot(x2 - x1, y2 - y1)
  const [ux, uy] = [(x2 - x1) / length, (y2 - y1) / length]
  const d = Math.min(18, length / 5)
  const point = (along: number, off: number) => {
    const out = off * side
    return `${(x1 + along * ux - out * uy).toFixed(1)} ${(y1 + along * uy + out * ux).toFixed(1)}`
  }
  const middle = length / 2
  const path = [
    `M${point(0, 0)}Q${point(0, d)} ${point(d, d)}L${point(middle - d, d)}`,
    `Q${point(middle, d)} ${point(middle, 2 * d)}Q${point(middle, d)} ${point(middle + d, d)}`,
    `L${point(length - d, d)}Q${point(length, d)} ${point(length, 0)}`,
  ]
  return <path d={path.join("")} {...stroked(color, width)} {...drawn(p)} />
}

type ArrowProps = SpanProps & { head?: number; dash?: string }

export function Arrow({ x1, y1, x2, y2, color, p = 1, width = 5, head = 18, dash }: ArrowProps) {
  if (p <= 0.005) return null
  const [x, y] = [mix(x1, x2, out3(p)), mix(y1, y2, out3(p))]
  const backwards = Math.atan2(y1 - y2, x1 - x2)
  const barb = (turn: number) => `${x + head * Math.cos(backwards + turn)} ${y + head * Math.sin(backwards + turn)}`
  return (
    <g {...stroked(color, width)}>
      <line x1={x1} y1={y1} x2={x} y2={y} strokeDasharray={dash} />
      <path d={`M${barb(0.5)}L${x} ${y}L${barb(-0.5)}`} />
    </g>
  )
}

type ChalkLineProps = { x1: number; y1: number; x2: number; color: string; p?: number; width?: number; seed?: number }

/** A level stroke by hand. */
export function ChalkLine({ x1, y1, x2, color, p = 1, width = 5, seed = 3 }: ChalkLineProps) {
  const r = seeded(seed)
  const points = Array.from({ length: 9 }, (_, i) => `${mix(x1, x2, i / 8)} ${(y1 + (r() - 0.5) * 5).toFixed(1)}`)
  return <path d={`M${points.join("L")}`} strokeOpacity={0.85} {...stroked(color, width)} {...drawn(p)} />
}

export const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** Draws a path only up to p. */
export const drawn = (p: number) => ({ pathLength: 1, strokeDasharray: `${clamp(p)} 1`, opacity: p > 0.005 ? 1 : 0 })

// Formulas. "^a" before a token gives it the colour of the role a.

type Kind = "num" | "let" | "han" | "par" | "q" | "sp" | "op"
type Token = { s: string; role: string; kind: Kind; w: number; cx: number }

/** Widths in em; of a `num`, `han` and `sp` for each character. */
const ADVANCE: Record<Kind, number> = { num: 0.61, let: 0.6, han: 1, par: 0.42, q: 0.56, sp: 0.28, op: 0.86 }

const TOKEN =
  /(?:\^([a-z]))?(?:(?<num>\d+(?:\.\d+)?)|(?<let>[a-z])|(?<han>[\u4e00-\u9fff：，、。；！]+)|(?<par>[()（）])|(?<q>[?？])|(?<sp>\s+)|(?<op>[+×=≠÷−]))/g

const PLAIN: Record<string, string> = { "？": "?", "（": "(", "）": ")" }

export function layoutF(expr: string, size: number, x = 0, anchor: Anchor = "start") {
  const toks = [...expr.matchAll(TOKEN)].map(({ 1: role = "", groups = {} }): Token => {
    const [kind, s] = Object.entries(groups).find(([, text]) => text !== undefined) as [Kind, string]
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

export function Formula({ expr, x, y, size, P, p = 1, anchor, dim = 0, glow = {}, color, opacity = 1 }: FormulaProps) {
  if (p <= 0 || opacity <= 0) return null
  const toks = layoutF(expr, size, x, anchor).toks.map((tok, i) => ({ ...tok, g: glow[i] ?? 0 }))
  const written = toks.filter(({ kind }) => kind !== "sp")
  return (
    <g opacity={opacity * (1 - 0.55 * dim)} textAnchor="middle">
      {written.map(({ s, role, kind, cx, g }, i) => {
        const q = clamp((p * (written.length + 2) - i) / 2)
        if (q <= 0) return null
        const isPlainSign = kind === "op" && !role
        const fill = isPlainSign ? rgba(P.text, 0.78) : (color ?? P[role] ?? P.text)
        const letter =
          kind === "let" ? { fontFamily: SERIF, fontStyle: "italic", fontWeight: 700 } : { fontWeight: 800 }
        const type = kind === "op" ? { fontWeight: 600, fontSize: 0.92 * size } : { ...letter, fontSize: size }
        const place = { x: cx, y: y + (kind === "par" ? 0.02 * size : 0) }
        const grow = (0.6 + 0.4 * back(q)) * (1 + 0.12 * g)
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

export function Chain({ segs, t, x, size, anchor, ...rest }: ChainProps) {
  let from = layoutF(segs.map(([expr]) => expr).join(""), size, x, anchor).left
  return segs.map(([expr, at], i) => {
    const left = from
    from += layoutF(expr, size).width
    return <Formula key={i} expr={expr} x={left} size={size} p={clamp((t - at) / 0.7)} {...rest} />
  })
}
