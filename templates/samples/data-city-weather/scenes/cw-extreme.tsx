// The hottest and the coldest day on one thermometer, and how far apart they are.

export const meta = {
  params: {
    voiceCues: { label: "卡点实测", type: "list", default: [], help: "自动填写：秒|卡点词|句子" },
    voiceLeads: { label: "开口实测", type: "list", default: [], help: "自动填写：秒|句子" },
    city: { label: "城市全名", type: "text", default: "云澜市", maxLength: 8 },
    period: { label: "报告名", type: "text", default: "2025 天气年报", maxLength: 12 },
    sampleTag: { label: "示例标记", type: "text", default: "示例数据", maxLength: 8, help: "留空就不显示" },
    sourceNote: {
      label: "数据说明",
      type: "text",
      default: "虚构城市的示例数据，仅供演示",
      maxLength: 30,
      help: "留空就不显示",
    },
    pageTitle: { label: "页名", type: "text", default: "最热和最冷", maxLength: 8 },
    hotTitle: { label: "最热一天的标题", type: "text", default: "最热的一天", maxLength: 8 },
    hotDate: { label: "最热一天的日期", type: "text", default: "7月23日", maxLength: 10 },
    hotTemp: { label: "最热一天的最高气温", type: "number", default: 38.9 },
    hotNote: { label: "最热一天的说明", type: "text", default: "当天最低 28.4°C，晴", maxLength: 18 },
    coldTitle: { label: "最冷一天的标题", type: "text", default: "最冷的一天", maxLength: 8 },
    coldDate: { label: "最冷一天的日期", type: "text", default: "1月14日", maxLength: 10 },
    coldTemp: { label: "最冷一天的最低气温", type: "number", default: -4.4, help: "不能高于最热的气温" },
    coldNote: { label: "最冷一天的说明", type: "text", default: "当天最高 1.2°C，雪", maxLength: 18 },
    rangeText: { label: "相差多少", type: "text", default: "相差 {v}°C", maxLength: 14, help: "{v} 是相差的度数" },
    hotCue: { label: "最热卡点词", type: "text", default: "三十八点九", maxLength: 8 },
    coldCue: { label: "最冷卡点词", type: "text", default: "零下四点四", maxLength: 8 },
    rangeCue: { label: "相差卡点词", type: "text", default: "四十三点三", maxLength: 8 },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Layouts below use a fixed 1920 by 1080 grid. Stage does the scaling to the real frame, so
 * positions and font sizes are written in these units whatever the output size.
 */
const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast start, slow landing: half way through it has already covered 1 − 0.5³ = 0.875. The clamp
 * holds the result at 0 before the start and at 1 after the end, so callers may pass times far
 * outside the range.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
function outBack(v: number, c = 1.5): number {
  // Runs from −1 to 0. With c = 1.5 the peak lies at left = −0.4, where 1 − 0.16 + 0.24 gives
  // 1.08; at left = 0 the value is exactly 1.
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // The smaller of the two ramps wins, so the opening and closing dims never multiply. At t = 0
  // and at t = dur the ramp is 0 and the result is `least`, 0.7 by default.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

/** Looks like chance, and is the same in every frame. */
function hash(n: number): number {
  // Depends on n alone and keeps the fractional part, so the result lies from 0 up to but not
  // including 1, also when the sine is negative.
  const v = Math.sin(127.1 * n + 311.7) * 43758.5453
  return v - Math.floor(v)
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a value and is returned as it is, which is how a cleared field hides
  // its label. Only a value that is not a string falls back to the default, and a key without a
  // default gives an empty string.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Takes the first usable number out of the given value, the default and 0. Numeric strings are
 * accepted.
 */
function num({ params }: SceneInput, key: string): number {
  // Number(null) and Number("") are both 0, so these two are ruled out first; otherwise a cleared
  // field would read as zero degrees instead of its default.
  const isNumber = (value: unknown) => value != null && value !== "" && Number.isFinite(Number(value))
  return Number([params[key], defaultOf(key)].find(isNumber) ?? 0)
}

const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // Values that are not arrays are dropped before the length is looked at. When both lists are
  // empty the result is a new empty array, so callers can map over it without a check.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

/**
 * Widens the type of `meta.params` so that any string can be looked up. An unknown key gives
 * undefined instead of throwing.
 */
function defaultOf(key: string): unknown {
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

/**
 * Removes all whitespace, so that spaces and line breaks do not matter when phrases, table entries
 * and sentences are compared. Both sides of a comparison must go through it.
 */
const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

/**
 * `lead` replaces the default pause before the voice, and `stored` normalises a word from the
 * `voiceCues` table before it is compared with the squashed phrase.
 */
type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  // Keeps each sentence's own fields and adds the squashed text, which serves both as the key into
  // the tables and as the string that phrases are searched in.
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // Reversing turns "0.4|sentence" into a [sentence, "0.4"] pair, the key and value order that Map
  // expects. If a sentence is listed twice, the later entry wins.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  // Time of the first sound in a sentence, in scene seconds: its start plus the measured lead, or
  // the general lead when there is no entry. The missing entry becomes NaN because
  // Number(undefined ?? NaN) fails the finite test, whereas a measured 0 passes it.
  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  // Finds the second at which a phrase is spoken, trying the most exact source first: a measured
  // table entry, then word timings, then an estimate from the position in the sentence, and last
  // the fallback.
  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    // Every string includes the empty string, so without this an empty cue would land on the first
    // sentence instead of the fallback.
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      // The whole squashed sentence must match, not just the word. Once the sentence is reworded
      // the old measurement no longer applies, and the search goes on below.
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      // Table seconds count from the start of the sentence, so the start is added here. Word
      // timings further down are used as they are, being already on the scene's clock.
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    // The first sentence that contains the phrase is taken, and within it the first occurrence. A
    // cue word that also appears earlier in the narration would therefore fire too soon.
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    // Counts code points rather than UTF-16 units, the same measure as the word lengths on the
    // next line and the total length in the estimate.
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    // The first word that ends after the phrase begins, so a phrase that starts in the middle of a
    // word gets that word's start.
    const word = words?.find(one => one.index + [...one.text].length > index)
    // Without word timings, speech is taken to run evenly from the first sound to the end. In a
    // sentence voiced from 4.4 to 8 with ten characters, a phrase at index 5 lands at 4.4 + 3.6 ×
    // 0.5 = 6.2.
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    // Prefers the start of the first timed word, then the measured or general lead. The fallback
    // is used only when there is no sentence with this index.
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
  // Missing fields become empty strings, so the result has `count` entries. With a count of 3,
  // "1.2|word|a|b" gives "1.2", "word" and "a|b": only the bars before the sentence separate.
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The smaller ratio makes the whole stage fit, and the remainder is split evenly on both sides.
  // A 1080 by 1920 frame gives 0.5625, a stage 607.5 high and an offset of 656.25 from the top.
  // The offsets assume scaling from the top left corner, hence the transform origin.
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

function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** An estimate: Latin letters and figures are narrower than Chinese characters. */
function textWidth(text: string, size: number, narrow = 0.6): number {
  // Spreading the string counts code points. Characters up to U+00FF, the degree sign among them,
  // count as narrow; everything above counts as 1.02 em. Four Chinese characters at size 24 come
  // to 97.92.
  return [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? narrow : 1.02), 0) * size
}

type Anchor = "start" | "middle" | "end"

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

/**
 * The `y` is the text baseline, not its middle, so callers add an offset to centre a label on
 * something. Tabular figures are on by default, which keeps counting numbers from jittering.
 */
function Label({ x, y, size = 30, color = "currentColor", opacity, anchor, font, ...rest }: LabelProps) {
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
function Chip({ x, y, text, color = CHIP.color, bg = CHIP.bg, opacity, ...rest }: ChipProps) {
  const { anchor = "middle", weight = 800, scale = 1, stroke, room = W } = rest
  // Width of the pill in ems: the text plus 1.1 em of padding. Being independent of the font size,
  // it can be divided into `room` to get the largest size that fits.
  const letters = textWidth(text, 1) + 1.1
  const size = Math.min(rest.size ?? 28, room / letters)
  const [w, h] = [letters * size, 1.6 * size]
  // Turns the anchor into the pill's centre. Everything is then drawn round the origin of the
  // group, so `scale` grows the pill from its middle and not from the anchored edge.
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

type HeadlineProps = { props: SceneInput; mark: ReactNode; name: string; title?: string; opacity?: number }

/** Whose report it is, what it is called, the page, and that the figures are made up. */
function Headline({ props, mark, name, title, opacity }: HeadlineProps) {
  const [period, tag] = [txt(props, "period"), txt(props, "sampleTag")]
  // SVG text does not flow, so each label's position is computed from the estimated width of the
  // one before: three Chinese characters at 30 take 91.8, which puts the period at 269.8. The size
  // here must match the name label's.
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
// end of kit

// kit
const SKY0 = "#0a1630"
const SKY1 = "#13284a"
const SKY2 = "#1e3a62"
const INK = "#f2f6fd"
const MUTED = "#b4c3dc"
const FAINT = "#8296b8"
const GRID = "rgba(200,220,255,.13)"
const GLASS = "rgba(255,255,255,.055)"
const EDGE = "rgba(200,220,255,.16)"
const SUN = "#ffc94d"
const CLOUD = "#8d9fbd"
const RAIN = "#5a9bff"
const SNOW = "#eaf4ff"
const ICE = "#9fd4ff"
const HOT = "#ff5e3a"

const CHIP = { color: INK, bg: "rgba(255,255,255,.12)" }
const TAG = { bg: "rgba(255,201,77,.12)", edge: "#e8b84a", dot: SUN, text: "#ffd877" }
/**
 * The keys are the same strings that WeatherIcon compares its type with, so both places have to
 * change together.
 */
const TYPE_COLOR: Record<string, string> = { 晴: SUN, 阴: CLOUD, 雨: RAIN, 雪: SNOW }

// Colours

const hex = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

/**
 * Both colours must be written as #rrggbb, since the channels are cut out by position; an rgba()
 * string would give NaN. Padding keeps a channel below 16 at two digits.
 */
function mixColor(a: string, b: string, p: number): string {
  const to = hex(b)
  const channels = hex(a).map((from, i) => Math.round(mix(from, to[i], clamp(p))))
  return `#${channels.map(channel => channel.toString(16).padStart(2, "0")).join("")}`
}

/**
 * The array of three channels is joined with commas by the template, so #ff5e3a at 0.1 becomes
 * rgba(255,94,58,0.1).
 */
const rgba = (color: string, alpha: number) => `rgba(${hex(color)},${alpha})`

/**
 * Must stay in ascending order, because the lookup takes the first stop at or above the
 * temperature.
 */
const TEMP_STOPS: readonly (readonly [celsius: number, color: string])[] = [
  [-6, "#7aa8ff"],
  [0, "#93ccf5"],
  [10, "#7fd3c4"],
  [18, "#cfe27e"],
  [24, "#ffd062"],
  [30, "#ff9a4a"],
  [36, "#ff5a3c"],
  [42, "#e2364d"],
]

function tempColor(celsius: number): string {
  const above = TEMP_STOPS.findIndex(([stop]) => stop >= celsius)
  // Covers both ends at once. At or below the lowest stop the index is 0, which picks the first
  // colour; above the highest stop findIndex gives −1, and at(−1) picks the last.
  if (above < 1) return TEMP_STOPS.at(above)![1]
  const [[from, cold], [to, warm]] = TEMP_STOPS.slice(above - 1, above + 1)
  // For 38.9 the neighbours are 36 and 42, so the share is 2.9 / 6, about 0.48 of the way to the
  // warmer colour.
  return mixColor(cold, warm, (celsius - from) / (to - from))
}

/**
 * Going back through Number drops trailing zeros, so 38.0 shows as 38, and a tiny negative such as
 * −0.04 shows as 0 without a sign. The hyphen becomes a true minus sign.
 */
const trim = (v: number, digits = 1) => String(Number(v.toFixed(digits))).replace("-", "−")

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

// Layers

/** The scene's stage. */
const Page = ({ input, opacity, children }: { input: SceneInput; opacity: number; children: ReactNode }) => (
  <Stage input={input} background={SKY0} color={INK} opacity={opacity}>
    {children}
  </Stage>
)

type SkyProps = { tint?: string; glow?: number; frame?: number; stars?: boolean }

/** The tint colours the horizon, and `glow` says how strongly. */
function Sky({ tint = "#3d6db5", glow = 0.45, frame = 0, stars = true }: SkyProps) {
  // At the default glow of 0.45 the horizon takes 42 % of the tint; at 0.55 it takes about 51 %.
  const horizon = mixColor(SKY2, tint, (0.42 * glow) / 0.45)
  const light = `${rgba(tint, glow)} 0%, ${rgba(tint, 0.35 * glow)} 45%, transparent 75%`
  const starY = 0.42 * H
  return (
    <>
      <div style={{ ...FILL, background: `linear-gradient(${SKY0} 0%, ${SKY1} 48%, ${horizon} 100%)` }} />
      <div style={{ ...FILL, background: `radial-gradient(ellipse 75% 42% at 50% 108%, ${light})` }} />
      {stars && (
        <Svg>
          {Array.from({ length: 46 }, (_, i) => {
            // Stars stay in the top 42 % of the stage and fade towards its lower limit. Position
            // and twinkle speed come from `hash` and the frame number, so a frame looks the same
            // whenever it is drawn.
            const y = hash(i + 99) * starY
            const twinkle = 0.5 + 0.5 * Math.sin((frame / 30) * (0.6 + hash(i + 7)) + i)
            const opacity = 0.08 + 0.18 * twinkle * (1 - y / starY)
            return <circle key={i} cx={hash(i) * W} cy={y} r={1 + 1.6 * hash(i + 3)} fill="#dfe9ff" opacity={opacity} />
          })}
        </Svg>
      )}
    </>
  )
}

function CityMark({ x, y, s = 46 }: { x: number; y: number; s?: number }) {
  // Drawn in a unit square and scaled, so `s` is the side length and `x`, `y` the top left corner.
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`}>
      <linearGradient id="city-mark" x1={0} y1={0} x2={1} y2={1}>
        <stop offset={0} stopColor="#5a9bff" />
        <stop offset={1} stopColor="#ff9a4a" />
      </linearGradient>
      <rect width={1} height={1} rx={0.28} fill="url(#city-mark)" />
      <circle cx={0.4} cy={0.5} r={0.2} fill="#fff4c9" />
      <path d="M.3 .78a.13 .13 0 0 1 .04 -.25a.17 .17 0 0 1 .32 .02a.1 .1 0 0 1 .06 .23Z" fill="#fff" />
    </g>
  )
}

type HeaderProps = { props: SceneInput; title?: string; opacity?: number }

const Header = ({ props, title, opacity }: HeaderProps) => (
  <Headline props={props} mark={<CityMark x={96} y={50} />} name={txt(props, "city")} title={title} opacity={opacity} />
)

function SourceNote({ props, x, y, anchor }: { props: SceneInput; x: number; y: number; anchor?: Anchor }) {
  const note = txt(props, "sourceNote")
  if (!note) return null
  return (
    <Label x={x} y={y} size={22} color={FAINT} anchor={anchor} weight={600}>
      {note}
    </Label>
  )
}

type CardProps = {
  x: number
  y: number
  w: number
  h: number
  opacity?: number
  stroke?: string
  fill?: string
  r?: number
}

/**
 * Three layers: a shadow 8 lower, the glass body, and a thin highlight that is inset by the radius
 * at both ends to stay off the rounded corners.
 */
function Card({ x, y, w, h, opacity, stroke = EDGE, fill = GLASS, r = 26 }: CardProps) {
  return (
    <g opacity={opacity}>
      <rect x={x} y={y + 8} width={w} height={h} rx={r} fill="rgba(0,0,0,.18)" />
      <rect x={x} y={y} width={w} height={h} rx={r} fill={fill} stroke={stroke} strokeWidth={2} />
      <rect x={x + r} y={y + 1} width={w - 2 * r} height={2} fill="rgba(255,255,255,.18)" />
    </g>
  )
}

const Cloud = ({ fill }: { fill: string }) => (
  <path d="M-.42 .12a.2 .2 0 0 1 .12 -.37a.26 .26 0 0 1 .49 .02a.18 .18 0 0 1 .2 .35Z" fill={fill} />
)

type IconProps = { type: string; x: number; y: number; s?: number; opacity?: number }

function WeatherIcon({ type, x, y, s = 40, opacity }: IconProps) {
  const color = TYPE_COLOR[type] ?? MUTED
  // Repeats one stroke round the centre. The sun uses 8 rays at 45° steps; the snowflake needs
  // only 3 strokes at 60°, because each passes through the centre and makes two arms. Any type
  // other than the three named ones gets the snowflake.
  const turns = (count: number, step: number, from: number, to: number) =>
    Array.from({ length: count }, (_, i) => <path key={i} d={`M${from} 0H${to}`} transform={`rotate(${step * i})`} />)
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`} opacity={opacity}>
      {type === "阴" && <Cloud fill={color} />}
      {type === "雨" && <Cloud fill="#9fb0cc" />}
      <g stroke={color} strokeWidth={0.07} strokeLinecap="round">
        {type === "晴" && (
          <>
            <circle r={0.24} fill={color} stroke="none" />
            {turns(8, 45, 0.34, 0.46)}
          </>
        )}
        {type === "雨" && [-0.2, 0, 0.2].map(dx => <path key={dx} d={`M${dx} .22L${dx - 0.06} .42`} />)}
        {!["晴", "阴", "雨"].includes(type) && turns(3, 60, -0.4, 0.4)}
      </g>
    </g>
  )
}
// end of kit

const TX = 960
const TOP = 190
/**
 * TOP and BOT are the heights of the top and bottom of the scale. The bulb's centre lies 48 below
 * BOT, so the column still has some length at the lowest reading.
 */
const BOT = 790
const BULB = 838

export default function CwExtreme(props: SceneInput) {
  // The scene follows three sentences: the column climbs to the hot value during the first, falls
  // to the cold one during the second, and the gap is measured in the third. Everything is worked
  // out from `t` alone, with no state kept between frames.
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.4)
  // Each fallback builds on the previous start, so the order survives without narration: the
  // sentences then begin at 0.4, 3.8 and 7.2, and their cues land two seconds later each.
  const s1 = start(1, s0 + 3.4)
  const s2 = start(2, s1 + 3.4)
  const hotT = at(txt(props, "hotCue"), s0 + 2)
  const coldT = at(txt(props, "coldCue"), s1 + 2)
  // Progress from 0 to 1 that starts 0.05 s before the cue word and is complete 0.4 s after it, so
  // the mark is already appearing as the word is heard.
  const hotK = clamp((t - hotT + 0.05) / 0.45)
  const coldK = clamp((t - coldT + 0.05) / 0.45)
  const rangeK = clamp((t - at(txt(props, "rangeCue"), s2 + 2) + 0.05) / 0.6)

  const [hot, cold] = [num(props, "hotTemp"), num(props, "coldTemp")]
  // Rounds outwards to tens with at least 4 degrees to spare. −4.4 gives −10 and 38.9 gives 50.
  // The bottom is never above −10, even if the coldest day is above zero. Whole tens also make the
  // number of 5-degree ticks a whole number, here 13.
  const lo = Math.floor((Math.min(cold, 0) - 4) / 10) * 10
  const hi = Math.ceil((hot + 4) / 10) * 10
  // SVG y grows downwards, so warmer means smaller. On a scale from −10 to 50, 38.9 lands at 301
  // and −4.4 at 734. The lower bound of 1 prevents a division by zero.
  const yOf = (v: number) => BOT - ((BOT - TOP) * (v - lo)) / Math.max(1, hi - lo)
  const [yHot, yCold] = [yOf(hot), yOf(cold)]

  // The climb begins 0.2 s before the sentence and ends exactly on the cue word, since numerator
  // and divisor are then equal. If the word comes almost at once, the climb still takes half a
  // second and ends slightly after it.
  const up = out3((t - s0 + 0.2) / Math.max(0.5, hotT - s0 + 0.2))
  const down = sm((t - s1 + 0.1) / Math.max(0.5, coldT - s1 + 0.1))
  // The same instant at which `down` leaves 0. Level and tint then begin at the hot end, so the
  // change of branch does not show as long as the climb has finished by then.
  const isFalling = t >= s1 - 0.1
  const level = isFalling ? mix(hot, cold, down) : mix(lo, hot, up)
  const tint = isFalling ? mixColor("#ff7a45", "#6aa6ff", down) : mixColor("#3d6db5", "#ff7a45", up)
  const y = yOf(level)

  // Fades in over the first 30 % of `k` and then stays, so the hot mark remains in place while the
  // column falls away from it. Inside this function `at` is a height, not the cue lookup.
  const mark = (at: number, k: number, color: string) => (
    <g opacity={sm(k / 0.3)}>
      <path d={`M${TX + 40} ${at}h80`} stroke={color} strokeWidth={4} strokeLinecap="round" />
      <circle cx={TX + 40} cy={at} r={7} fill={color} />
    </g>
  )

  // The unit is a tspan in the same text, so it follows the number at any width without being
  // measured.
  const reading = (x: number, y: number, value: number, color: string) => (
    <Label x={x} y={y} size={120} weight={900} color={color} spacing={-2}>
      {trim(value, 1)}
      <tspan dx={8} fontSize={52} fill={MUTED} letterSpacing={0}>
        °C
      </tspan>
    </Label>
  )

  // `name` is the prefix of the param keys: "hot" reads hotTitle, hotDate and hotNote. `side` is
  // −1 for a card that slides in from the left and 1 for one from the right.
  type Day = {
    name: string
    icon: string
    iconSize: number
    x: number
    y: number
    k: number
    side: number
    color: string
  }
  // Fades in while sliding the last 40 units into place. The value is passed in because the cards
  // count differently: the hot one follows the climbing column but never shows less than the cold
  // value, and holds at the hot value once the fall begins; the cold one counts down from hot to
  // cold.
  const day = ({ name, icon, iconSize, x, y, k, side, color }: Day, titleColor: string, value: number) => (
    <g opacity={k} transform={`translate(${side * 40 * (1 - k)} 0)`}>
      <Card x={x} y={y} w={660} h={330} fill={rgba(color, 0.1)} stroke={rgba(color, 0.45)} />
      <WeatherIcon type={icon} x={x + 66} y={y + 72} s={iconSize} />
      <Label x={x + 116} y={y + 84} size={34} weight={800} color={titleColor}>
        {txt(props, `${name}Title`)}
      </Label>
      <Label x={x + 630} y={y + 84} size={40} weight={900} anchor="end">
        {txt(props, `${name}Date`)}
      </Label>
      {reading(x + 40, y + 234, value, color)}
      <Label x={x + 42} y={y + 296} size={26} weight={600} color={MUTED}>
        {txt(props, `${name}Note`)}
      </Label>
    </g>
  )
  // Cards are 330 high, so this one ends at 480. The difference chip, 64 high at full scale, is
  // kept at 530 or lower on the stage and so stays clear of it.
  const hotDay = { name: "hot", icon: "晴", iconSize: 64, x: 130, y: 150, side: -1, color: HOT }
  const coldDay = { name: "cold", icon: "雪", iconSize: 56, x: 1130, y: 520, side: 1, color: ICE }

  // The bracket grows with the same curve as the number in the chip, so line and figure arrive
  // together: at half progress both stand at 87.5 %, which shows as 37.9 of 43.3.
  const bracketEnd = mix(yHot, yCold, out3(rangeK))
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Sky tint={tint} glow={0.55} frame={props.frame} />
      <Svg>
        <Header props={props} title={txt(props, "pageTitle")} />
        {Array.from({ length: (hi - lo) / 5 + 1 }, (_, i) => lo + 5 * i).map(v => (
          <g key={v}>
            <path d={`M${TX - 64} ${yOf(v)}h20`} stroke={v ? GRID : ICE} strokeWidth={v ? 2 : 3} />
            {v % 10 === 0 && (
              <Label x={TX - 74} y={yOf(v) + 8} size={24} color={v ? FAINT : ICE} anchor="end">
                {`${trim(v)}°`}
              </Label>
            )}
          </g>
        ))}
        <g fill="rgba(255,255,255,.08)" stroke="rgba(220,235,255,.35)" strokeWidth={3}>
          <rect x={TX - 34} y={TOP - 24} width={68} height={BULB - TOP + 24} rx={34} />
          <circle cx={TX} cy={BULB} r={54} />
        </g>
        <g fill={tempColor(level)}>
          <rect x={TX - 18} y={y} width={36} height={Math.max(0, BULB - y)} rx={18} />
          <circle cx={TX} cy={BULB} r={40} />
        </g>
        <rect x={TX - 12} y={y + 6} width={8} height={Math.max(0, BULB - y - 40)} rx={4} fill="rgba(255,255,255,.35)" />
        {mark(yHot, hotK, HOT)}
        <Label x={TX + 134} y={yHot + 9} size={28} weight={900} color={HOT} opacity={sm(hotK / 0.3)}>
          {`${trim(hot)}°`}
        </Label>
        {mark(yCold, coldK, ICE)}
        <path
          d={`M${TX + 120} ${yCold}H1130`}
          stroke={ICE}
          strokeOpacity={0.5}
          strokeWidth={2}
          strokeDasharray="6 8"
          opacity={sm(coldK / 0.3)}
        />
        <g stroke="#fff" strokeWidth={4} opacity={sm(rangeK / 0.25)}>
          <path d={`M${TX - 140} ${yHot}V${bracketEnd}M${TX - 154} ${yHot}h28`} />
          <path d={`M${TX - 154} ${yCold}h28`} opacity={sm((rangeK - 0.6) / 0.3)} />
        </g>
        <Chip
          x={TX - 164}
          y={Math.max(530, (yHot + yCold) / 2 + 30)}
          text={txt(props, "rangeText").replace("{v}", trim((hot - cold) * out3(rangeK), 1))}
          size={40}
          color={SKY0}
          bg="#fff"
          anchor="end"
          opacity={sm(rangeK / 0.25)}
          scale={outBack(rangeK)}
        />
        {day({ ...hotDay, k: out3((t - s0 + 0.1) / 0.5) }, "#ffc2a8", isFalling ? hot : Math.max(cold, level))}
        {day({ ...coldDay, k: out3((t - s1 + 0.1) / 0.5) }, "#cfe8ff", mix(hot, cold, down))}
        <SourceNote props={props} x={130} y={900} />
      </Svg>
    </Page>
  )
}
