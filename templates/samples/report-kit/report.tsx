// What the films of figures share: time, params, numbers, and the text, lines and layers of which a chart is made.
// A film takes them with the block `// kit ../report-kit/report.tsx`, and brings its colours.
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

declare const meta: { params: Record<string, unknown> }
declare const MUTED: string
declare const FAINT: string
declare const CHIP: { color: string; bg: string }
declare const TAG: { bg: string; edge: string; dot: string; text: string }

export const W = 1920
export const H = 1080

// Curves

export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
export function outBack(v: number, c = 1.5): number {
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** A short rise and fall round second `t0`. */
export const blip = (t: number, t0: number, w = 0.5) => Math.max(0, 1 - Math.abs(t - t0) / w)

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
export function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

/** Looks like chance, and is the same in every frame. */
export function hash(n: number): number {
  const v = Math.sin(127.1 * n + 311.7) * 43758.5453
  return v - Math.floor(v)
}

// Params

export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function num({ params }: SceneInput, key: string): number {
  const isNumber = (value: unknown) => value != null && value !== "" && Number.isFinite(Number(value))
  return Number([params[key], defaultOf(key)].find(isNumber) ?? 0)
}

export const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
export function entries({ params }: SceneInput, key: string): unknown[] {
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

export function defaultOf(key: string): unknown {
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
export const VOICE_LEAD = 0.4

export const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
export function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    const word = words?.find(one => one.index + [...one.text].length > index)
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    start(i: number, fallback: number): number {
      const sentence = sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? voiceOf(sentence)) : fallback
    },
    end: (i: number, fallback: number) => sentences[i]?.end ?? fallback,
  }
}

/** The last field is a sentence, which may hold bars itself. */
function fieldsOf(entry: string, count: number): string[] {
  const parts = entry.split("|")
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Numbers

export function group(v: number, digits = 0): string {
  const [whole, decimals] = Math.abs(v).toFixed(digits).split(".")
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ",")
  return `${v < 0 ? "−" : ""}${grouped}${decimals ? `.${decimals}` : ""}`
}

/** Round values from below `lo` to above `hi`, about `n` steps apart. */
export function niceTicks(lo: number, hi: number, n = 5): number[] {
  const raw = (hi - lo) / Math.max(1, n)
  const mag = 10 ** Math.floor(Math.log10(raw || 1))
  const step = mag * ([1, 2, 2.5, 5].find(one => one * mag >= raw) ?? 10)
  const last = Math.ceil(hi / step) * step
  const ticks = []
  for (let v = Math.floor(lo / step) * step; v <= last + step / 1000; v += step) ticks.push(Number(v.toFixed(6)))
  return ticks
}

// Lines

export type Point = readonly [x: number, y: number]

/** The place `k` points along a line; halfway between two points at a half. */
export function pointAt(points: readonly Point[], k: number): Point {
  if (!points.length) return [0, 0]
  const at = clamp(k, 0, points.length - 1)
  const [x, y] = points[Math.floor(at)]
  const [nextX, nextY] = points[Math.ceil(at)]
  return [mix(x, nextX, at % 1), mix(y, nextY, at % 1)]
}

/** A line through its points, drawn as far as `k` points. */
export function linePath(points: readonly Point[], k: number): string {
  if (!points.length) return ""
  const at = clamp(k, 0, points.length - 1)
  const drawn = points.slice(0, Math.floor(at) + 1)
  if (at % 1) drawn.push(pointAt(points, at))
  return `M${drawn.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}`
}

// Layers and texts

export const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
export function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return (
    <div
      style={{ position: "absolute", inset: 0, overflow: "hidden", background, color, fontFamily: fonts.text, opacity }}
    >
      <div style={{ ...FILL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

export function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** An estimate: Latin letters and figures are narrower than Chinese characters. */
export function textWidth(text: string, size: number, narrow = 0.6): number {
  return [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? narrow : 1.02), 0) * size
}

/** The size at which a text has room. */
export const sizeFor = (text: string, size: number, room: number) =>
  Math.min(size, (size * room) / Math.max(1, textWidth(text, size)))

export type Anchor = "start" | "middle" | "end"

type LabelProps = {
  x: number
  y: number
  size?: number
  color?: string
  opacity?: number
  anchor?: Anchor
  font?: string
  weight?: number
  spacing?: number
  /** Figures that keep their places while they count. */
  tabular?: boolean
  children: ReactNode
}

export function Label({ x, y, size = 30, color = "currentColor", opacity, anchor, font, ...rest }: LabelProps) {
  const { weight = 700, spacing = 0, tabular = true, children } = rest
  const figures = tabular ? "tabular-nums" : undefined
  const type = { fontFamily: font, fontWeight: weight, letterSpacing: spacing, fontVariantNumeric: figures }
  return (
    <text
      x={x}
      y={y}
      fill={color}
      opacity={opacity}
      textAnchor={anchor}
      fontSize={size}
      style={{ ...type, whiteSpace: "pre" }}
    >
      {children}
    </text>
  )
}

type ChipProps = {
  x: number
  y: number
  text: string
  color?: string
  bg?: string
  size?: number
  opacity?: number
  anchor?: Anchor
  weight?: number
  scale?: number
  stroke?: string
  /** How wide it may be before its text gets smaller. */
  room?: number
}

/** A pill round its text; `y` is its middle. */
export function Chip({ x, y, text, color = CHIP.color, bg = CHIP.bg, opacity, ...rest }: ChipProps) {
  const { anchor = "middle", weight = 800, scale = 1, stroke, room = W } = rest
  const letters = textWidth(text, 1) + 1.1
  const size = Math.min(rest.size ?? 28, room / letters)
  const [w, h] = [letters * size, 1.6 * size]
  const middle = x + { start: w / 2, middle: 0, end: -w / 2 }[anchor]
  return (
    <g opacity={opacity} transform={`translate(${middle} ${y}) scale(${scale})`}>
      <rect x={-w / 2} y={-h / 2} width={w} height={h} rx={h / 2} fill={bg} stroke={stroke} strokeWidth={2} />
      <Label x={0} y={0.36 * size} size={size} color={color} anchor="middle" weight={weight}>
        {text}
      </Label>
    </g>
  )
}

/** Shows a text character by character, complete a little before `p` is 1. */
export function Reveal({ text, p, style }: { text: string; p: number; style?: CSSProperties }) {
  const characters = [...text]
  return (
    <span style={style}>
      {characters.map((character, i) => {
        const q = clamp(p * (characters.length + 3) - i)
        const rise = { opacity: sm(q), transform: `translateY(${(1 - out3(q)) * 16}px)` }
        return (
          <span key={i} style={{ display: "inline-block", whiteSpace: "pre", ...rise }}>
            {character}
          </span>
        )
      })}
    </span>
  )
}

type HeadlineProps = { props: SceneInput; mark: ReactNode; name: string; title?: string; opacity?: number }

/** Whose report it is, what it is called, the page, and that the figures are made up. */
export function Headline({ props, mark, name, title, opacity }: HeadlineProps) {
  const [period, tag] = [txt(props, "period"), txt(props, "sampleTag")]
  const periodX = 160 + textWidth(name, 30) + 18
  const tagWidth = textWidth(tag, 24)
  return (
    <g opacity={opacity}>
      {mark}
      <Label x={160} y={84} weight={800}>
        {name}
      </Label>
      <Label x={periodX} y={84} size={26} color={MUTED} weight={600}>
        {period}
      </Label>
      {title && (
        <Label x={periodX + textWidth(period, 26) + 30} y={84} size={26} color={FAINT} weight={600}>
          {`/  ${title}`}
        </Label>
      )}
      {tag && (
        <>
          <rect
            x={1824 - tagWidth - 56}
            y={52}
            width={tagWidth + 56}
            height={44}
            rx={10}
            fill={TAG.bg}
            stroke={TAG.edge}
            strokeWidth={2}
          />
          <circle cx={1824 - tagWidth - 34} cy={74} r={6} fill={TAG.dot} />
          <Label x={1806} y={83} size={24} color={TAG.text} anchor="end" weight={800}>
            {tag}
          </Label>
        </>
      )}
    </g>
  )
}
