// How much rain fell in each month, what the rainy season's share is, and which month was the driest.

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
    monthFormat: { label: "月份写法", type: "text", default: "{m}月", maxLength: 6, help: "{m} 是月份的数字" },
    pageTitle: { label: "页名", type: "text", default: "降水", maxLength: 8 },
    chartTitle: { label: "图表标题", type: "text", default: "每月降水量", maxLength: 14 },
    rainMm: {
      label: "每月降水量",
      type: "list",
      item: "number",
      default: [52, 68, 104, 88, 136, 246, 212, 168, 104, 72, 76, 44],
      min: 12,
      max: 12,
    },
    unit: { label: "单位", type: "text", default: "mm", maxLength: 4 },
    totalLabel: { label: "全年的标签", type: "text", default: "全年降水", maxLength: 8 },
    seasonMonths: { label: "雨季的月份", type: "list", item: "number", default: [6, 7], min: 0, max: 6 },
    seasonName: { label: "雨季的名称", type: "text", default: "梅雨季", maxLength: 6 },
    shareLabel: {
      label: "占比说明",
      type: "text",
      default: "{name}占全年",
      maxLength: 10,
      help: "{name} 是雨季的名称",
    },
    dryText: {
      label: "最干的月份",
      type: "text",
      default: "{m}最少，{v} mm",
      maxLength: 16,
      help: "{m} 是月份，{v} 是降水量",
    },
    totalCue: { label: "全年卡点词", type: "text", default: "一千三百七十", maxLength: 8 },
    seasonCue: { label: "雨季卡点词", type: "text", default: "梅雨", maxLength: 8 },
    seasonSumCue: { label: "雨季降水卡点词", type: "text", default: "四百五十八", maxLength: 8 },
    shareCue: { label: "占比卡点词", type: "text", default: "三分之一", maxLength: 8 },
    dryCue: { label: "最干月份卡点词", type: "text", default: "十二月", maxLength: 8 },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
function outBack(v: number, c = 1.5): number {
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** A short rise and fall round second `t0`. */
const blip = (t: number, t0: number, w = 0.5) => Math.max(0, 1 - Math.abs(t - t0) / w)

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

/** Looks like chance, and is the same in every frame. */
function hash(n: number): number {
  const v = Math.sin(127.1 * n + 311.7) * 43758.5453
  return v - Math.floor(v)
}

// Params

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

function defaultOf(key: string): unknown {
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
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

function group(v: number, digits = 0): string {
  const [whole, decimals] = Math.abs(v).toFixed(digits).split(".")
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ",")
  return `${v < 0 ? "−" : ""}${grouped}${decimals ? `.${decimals}` : ""}`
}

/** Round values from below `lo` to above `hi`, about `n` steps apart. */
function niceTicks(lo: number, hi: number, n = 5): number[] {
  const raw = (hi - lo) / Math.max(1, n)
  const mag = 10 ** Math.floor(Math.log10(raw || 1))
  const step = mag * ([1, 2, 2.5, 5].find(one => one * mag >= raw) ?? 10)
  const last = Math.ceil(hi / step) * step
  const ticks = []
  for (let v = Math.floor(lo / step) * step; v <= last + step / 1000; v += step) ticks.push(Number(v.toFixed(6)))
  return ticks
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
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

function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** An estimate: Latin letters and figures are narrower than Chinese characters. */
function textWidth(text: string, size: number, narrow = 0.6): number {
  return [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? narrow : 1.02), 0) * size
}

/** The size at which a text has room. */
const sizeFor = (text: string, size: number, room: number) =>
  Math.min(size, (size * room) / Math.max(1, textWidth(text, size)))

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

type HeadlineProps = { props: SceneInput; mark: ReactNode; name: string; title?: string; opacity?: number }

/** Whose report it is, what it is called, the page, and that the figures are made up. */
function Headline({ props, mark, name, title, opacity }: HeadlineProps) {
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

const CHIP = { color: INK, bg: "rgba(255,255,255,.12)" }
const TAG = { bg: "rgba(255,201,77,.12)", edge: "#e8b84a", dot: SUN, text: "#ffd877" }
const TYPE_COLOR: Record<string, string> = { 晴: SUN, 阴: CLOUD, 雨: RAIN, 雪: SNOW }

// Colours

const hex = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

function mixColor(a: string, b: string, p: number): string {
  const to = hex(b)
  const channels = hex(a).map((from, i) => Math.round(mix(from, to[i], clamp(p))))
  return `#${channels.map(channel => channel.toString(16).padStart(2, "0")).join("")}`
}

const rgba = (color: string, alpha: number) => `rgba(${hex(color)},${alpha})`

// Numbers and months

function nums(props: SceneInput, key: string): number[] {
  const numbers = list(props, key).map(item => Number(item.replace(/[,\s]/g, "").replace("−", "-")))
  return numbers.filter(Number.isFinite)
}

const months12 = (props: SceneInput, key: string) => [...nums(props, key), ...Array(12).fill(0)].slice(0, 12)

/** Months that a param names from 1 to 12, counted from 0. */
const monthsOf = (props: SceneInput, key: string) =>
  nums(props, key)
    .map(month => Math.round(month) - 1)
    .filter(month => month >= 0 && month < 12)

const trim = (v: number, digits = 1) => String(Number(v.toFixed(digits))).replace("-", "−")

const monthName = (props: SceneInput, month: number) =>
  txt(props, "monthFormat").replace("{m}", String(month)) || `${month}月`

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

const P = { x0: 250, x1: 1250, y0: 280, y1: 790 }
const BAR = 58
const RING = { cx: 1585, cy: 560, r: 112 }

/** A share in words that stay in mind. */
function roughly(share: number, exact: string): string {
  const parts = [3, 2, 4].find(count => Math.abs(share - 1 / count) < 0.03)
  return parts ? `1/${parts}` : exact
}

export default function CwRain(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 3.4)
  const s2 = start(2, s1 + 6)
  const totalT = at(txt(props, "totalCue"), s0 + 1.6)
  const sumT = at(txt(props, "seasonSumCue"), s1 + 2.6)
  const seasonK = sm((t - at(txt(props, "seasonCue"), s1 + 0.8) + 0.05) / 0.5)
  const sumK = clamp((t - sumT + 0.05) / 0.45)
  const shareK = clamp((t - at(txt(props, "shareCue"), s1 + 4.4) + 0.05) / 0.8)
  const dryK = clamp((t - at(txt(props, "dryCue"), s2 + 0.5) + 0.05) / 0.45)

  const mm = months12(props, "rainMm")
  const total = sum(mm)
  const driest = mm.indexOf(Math.min(...mm))
  const season = monthsOf(props, "seasonMonths")
  const seasonSum = sum(season.map(m => mm[m]))
  const share = total ? seasonSum / total : 0
  const percent = `${Math.round(share * 100)}%`
  const unit = txt(props, "unit")
  const seasonName = txt(props, "seasonName")

  const ticks = niceTicks(0, 1.12 * Math.max(...mm), 5)
  const yOf = (v: number) => P.y1 - ((P.y1 - P.y0) * v) / Math.max(1, ticks.at(-1) ?? 0)
  const xOf = (m: number) => P.x0 + ((P.x1 - P.x0) * m) / 11

  // The last bar is complete when the total is named.
  const stagger = Math.max(0.06, (totalT - 0.65) / 11)
  const growth = mm.map((_, m) => out3((t - 0.15 - m * stagger) / 0.5))
  const grown = sum(mm.map((v, m) => v * growth[m]))

  const band = {
    x0: xOf(Math.min(...season)) - BAR / 2 - 18,
    x1: xOf(Math.max(...season)) + BAR / 2 + 18,
    top: yOf(Math.max(...season.map(m => mm[m]))) - 104,
  }
  const drop = (i: number) => {
    const x = band.x0 + 14 + hash(i + 5) * (band.x1 - band.x0 - 28)
    const away = (m: number) => Math.abs(xOf(m) - x)
    const month = season.reduce((nearest, m) => (away(m) < away(nearest) ? m : nearest))
    const floor = away(month) < BAR / 2 + 4 ? yOf(mm[month]) - 44 : P.y1 - 4
    const span = Math.max(40, floor - band.top - 8)
    const y = band.top + 8 + ((t * (300 + 160 * hash(i + 11)) + 400 * hash(i)) % span)
    return <path key={i} d={`M${x} ${y}L${x - 3} ${Math.min(floor, y + 20)}`} />
  }

  const dryText = txt(props, "dryText")
    .replace("{m}", monthName(props, driest + 1))
    .replace("{v}", trim(mm[driest]))
  const dryAnchor = driest > 8 ? "end" : driest < 3 ? "start" : "middle"
  const dryWidth = textWidth(dryText, 28) + 31
  const dryLeft = xOf(driest) - { start: 0, middle: dryWidth / 2, end: dryWidth }[dryAnchor]
  // Above every bar that the words reach.
  const dryTop = Math.min(
    ...mm.filter((_, m) => xOf(m) + BAR / 2 > dryLeft && xOf(m) - BAR / 2 < dryLeft + dryWidth).map(yOf),
  )
  const seasonAmount = sumK > 0 ? `  ${group(Math.round(seasonSum * out3(sumK / 0.8)))} ${unit}` : ""
  const sweep = share * out3(shareK)
  const circle = 2 * Math.PI * RING.r
  const gradients = [
    ["bar", "#8cc0ff", "#3f7fe0"],
    ["bar-season", "#b6d7ff", "#2e6ee8"],
  ]

  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Sky tint={mixColor("#3d6db5", "#2f6fd8", seasonK)} glow={0.45 + 0.15 * seasonK} frame={props.frame} />
      <Svg>
        {gradients.map(([id, top, bottom]) => (
          <linearGradient key={id} id={id} x1={0} y1={0} x2={0} y2={1}>
            <stop offset={0} stopColor={top} />
            <stop offset={1} stopColor={bottom} />
          </linearGradient>
        ))}
        <Header props={props} title={txt(props, "pageTitle")} />
        <Card x={120} y={128} w={1210} h={770} />
        <Label x={164} y={186} size={32} weight={800}>
          {txt(props, "chartTitle")}
        </Label>
        <Label x={P.x0 - 18} y={P.y0 - 34} size={22} color={FAINT} anchor="end">
          {unit}
        </Label>
        {ticks.map(v => (
          <g key={v}>
            <path d={`M${P.x0 - 40} ${yOf(v)}H${P.x1 + 40}`} stroke={GRID} strokeWidth={2} />
            <Label x={P.x0 - 52} y={yOf(v) + 8} size={24} color={FAINT} anchor="end">
              {group(v)}
            </Label>
          </g>
        ))}
        {season.length > 0 && (
          <g opacity={seasonK}>
            <rect
              x={band.x0}
              y={band.top}
              width={band.x1 - band.x0}
              height={P.y1 - band.top}
              rx={20}
              fill="rgba(90,155,255,.12)"
              stroke="rgba(140,192,255,.45)"
              strokeWidth={2}
            />
            <g stroke="#d6e8ff" strokeWidth={3} strokeLinecap="round" opacity={0.65}>
              {Array.from({ length: 30 }, (_, i) => drop(i))}
            </g>
          </g>
        )}
        {mm.map((v, m) => {
          const isLit = season.includes(m)
          const h = (P.y1 - yOf(v)) * growth[m]
          const x = xOf(m) - BAR / 2
          return (
            <g key={m} opacity={isLit ? 1 : 1 - 0.5 * seasonK * (m === driest ? 1 - dryK : 1)}>
              <rect
                x={x}
                y={P.y1 - h}
                width={BAR}
                height={h}
                rx={10}
                fill={isLit && seasonK > 0 ? "url(#bar-season)" : "url(#bar)"}
              />
              {m === driest && (
                <rect
                  x={x - 6}
                  y={P.y1 - h - 6}
                  width={BAR + 12}
                  height={h + 12}
                  rx={14}
                  fill="none"
                  stroke={SUN}
                  strokeWidth={4}
                  opacity={sm(dryK / 0.3)}
                />
              )}
              <Label
                x={xOf(m)}
                y={P.y1 - h - 14}
                size={24}
                weight={800}
                color={isLit && seasonK > 0 ? "#d6e8ff" : INK}
                anchor="middle"
                opacity={sm((growth[m] - 0.6) / 0.4)}
              >
                {group(v)}
              </Label>
              <Label x={xOf(m)} y={P.y1 + 42} size={24} color={FAINT} anchor="middle">
                {monthName(props, m + 1)}
              </Label>
            </g>
          )
        })}
        {season.length > 0 && (
          <Chip
            x={(band.x0 + band.x1) / 2}
            y={band.top}
            text={seasonName + seasonAmount}
            size={30}
            color="#fff"
            bg="#2e6ee8"
            opacity={sm(seasonK / 0.3)}
            scale={outBack(seasonK) * (1 + 0.08 * blip(t, sumT + 0.2, 0.3))}
          />
        )}
        <Chip
          x={xOf(driest)}
          y={dryTop - 64}
          text={dryText}
          color={SKY0}
          bg={SUN}
          anchor={dryAnchor}
          opacity={sm(dryK / 0.3)}
          scale={outBack(dryK)}
        />
        <SourceNote props={props} x={164} y={878} />

        <Card x={1370} y={128} w={430} h={770} />
        <Label x={1410} y={196} color={MUTED}>
          {txt(props, "totalLabel")}
        </Label>
        <Label x={1406} y={300} size={92} weight={900} spacing={-1}>
          {group(Math.round(grown))}
        </Label>
        <Label x={1410} y={346} color={FAINT}>
          {unit}
        </Label>
        <rect x={1410} y={370} width={350} height={6} rx={3} fill={GRID} />
        <rect x={1410} y={370} width={(350 * grown) / Math.max(1, total)} height={6} rx={3} fill="#8cc0ff" />
        {season.length > 0 && (
          <g opacity={sm(Math.max(sumK, shareK) / 0.3)}>
            <circle {...RING} fill="none" stroke={GRID} strokeWidth={26} />
            {sweep > 0.001 && (
              <circle
                {...RING}
                fill="none"
                stroke="#5a9bff"
                strokeWidth={26}
                strokeLinecap="round"
                strokeDasharray={`${circle * Math.min(0.9999, sweep)} ${circle}`}
                transform={`rotate(-90 ${RING.cx} ${RING.cy})`}
              />
            )}
            <g opacity={sm(shareK / 0.3)}>
              <Label x={RING.cx} y={566} size={64} weight={900} anchor="middle">
                {percent}
              </Label>
              <Label x={RING.cx} y={606} size={24} color={MUTED} anchor="middle">
                {`≈ ${roughly(share, percent)}`}
              </Label>
            </g>
            <Label x={RING.cx} y={730} size={28} color="#b6d7ff" anchor="middle">
              {txt(props, "shareLabel").replace("{name}", seasonName)}
            </Label>
          </g>
        )}
        <g opacity={sm(dryK / 0.3)}>
          <path d="M1410 790H1760" stroke={GRID} strokeWidth={2} />
          <WeatherIcon type="晴" x={1432} y={836} s={36} />
          <Label x={1466} y={846} size={sizeFor(dryText, 28, 310)} color={SUN}>
            {dryText}
          </Label>
        </g>
      </Svg>
    </Page>
  )
}
