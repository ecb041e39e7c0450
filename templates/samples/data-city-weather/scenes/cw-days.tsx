// The year as a calendar: a square for each day in the colour of its weather, and how many days each kind had.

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
    pageTitle: { label: "页名", type: "text", default: "晴阴雨雪", maxLength: 8 },
    chartTitle: {
      label: "图表标题",
      type: "text",
      default: "{year} 年每天的天气",
      maxLength: 16,
      help: "{year} 是年份",
    },
    year: { label: "年份", type: "number", default: 2025, help: "决定每月有几天" },
    dayCodes: {
      label: "每天的天气",
      type: "longtext",
      default:
        "阴阴雨雨雨晴晴阴晴阴晴晴雪雪雪雨晴晴晴阴阴阴晴阴晴晴雪阴阴阴阴 晴雪雪阴晴阴阴晴晴晴阴阴雨雨雨晴晴阴阴阴雨雨晴雨阴阴阴晴 雨晴晴晴雨雨晴晴雨雨阴阴阴晴晴阴阴阴雨晴晴雨雨雨阴阴阴雨雨阴阴 晴晴晴阴阴阴晴阴晴晴雨晴阴阴晴雨晴晴雨阴阴雨晴雨雨晴雨晴晴雨 阴雨雨阴阴阴晴晴晴雨雨阴晴晴晴雨雨晴晴阴雨阴阴晴雨晴雨晴晴雨雨 晴阴雨晴晴晴阴阴晴阴雨阴阴雨雨雨雨雨雨雨雨阴雨雨雨雨阴雨雨雨 雨雨雨雨雨雨雨雨晴雨雨雨雨雨阴晴阴阴阴晴晴晴晴晴晴雨雨晴阴晴阴 晴晴雨雨阴雨雨阴阴晴雨雨晴晴雨晴晴雨雨晴雨雨阴阴雨晴阴阴晴晴晴 晴晴雨雨晴晴阴阴晴晴雨雨雨阴雨晴阴阴晴晴晴雨阴阴阴晴雨晴雨晴 晴晴雨晴阴阴晴雨雨阴阴晴晴阴晴晴雨晴晴阴晴雨雨阴晴晴阴阴晴晴晴 晴晴晴阴阴晴晴雨雨雨阴晴晴晴雨雨阴阴雨雨阴阴阴晴晴晴阴晴阴阴 雨雨晴晴阴晴晴阴阴阴雨雨阴晴晴晴阴晴晴阴阴晴晴晴阴阴阴雪雪阴阴",
      help: "从 1 月 1 日起，每天一个字：晴、阴、雨、雪；空格不算。留空就按下面的每月天数排列",
    },
    sunnyDays: {
      label: "每月晴天数",
      type: "list",
      item: "number",
      default: [11, 9, 9, 14, 12, 5, 10, 12, 13, 16, 12, 12],
      min: 12,
      max: 12,
    },
    cloudyDays: {
      label: "每月阴天数",
      type: "list",
      item: "number",
      default: [12, 11, 11, 8, 8, 8, 6, 7, 8, 9, 11, 13],
      min: 12,
      max: 12,
    },
    rainDays: {
      label: "每月雨天数",
      type: "list",
      item: "number",
      default: [4, 6, 11, 8, 11, 17, 15, 12, 9, 6, 7, 4],
      min: 12,
      max: 12,
    },
    snowDays: {
      label: "每月雪天数",
      type: "list",
      item: "number",
      default: [4, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2],
      min: 12,
      max: 12,
    },
    typeLabels: {
      label: "四种天气的名称",
      type: "list",
      default: ["晴天", "阴天", "雨天", "雪天"],
      min: 4,
      max: 4,
      maxLength: 4,
    },
    typeCues: {
      label: "四种天气的卡点词",
      type: "list",
      default: ["晴天", "阴天", "雨天", "雪天"],
      min: 4,
      max: 4,
      maxLength: 6,
    },
    seasonMonths: { label: "雨季的月份", type: "list", item: "number", default: [6, 7], min: 0, max: 6 },
    seasonName: { label: "雨季的名称", type: "text", default: "梅雨季", maxLength: 6 },
    seasonCue: { label: "雨季卡点词", type: "text", default: "连成一大片", maxLength: 8 },
    snowCue: { label: "下雪卡点词", type: "text", default: "雪只落在", maxLength: 8 },
    totalText: { label: "总天数", type: "text", default: "一共 {n} 天", maxLength: 12, help: "{n} 是有记录的天数" },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * All positions and sizes below are in units of this stage; `Stage` alone deals with the real size
 * of the frame.
 */
const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first and slow at the end: halfway through it has already reached 0.875. Counts and
 * bars use it to settle on their final value.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not limit `p` itself, so callers clamp where the value might run past either end.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
function outBack(v: number, c = 1.5): number {
  // Runs from -1 to 0. The two powers cancel the leading 1 at the start and vanish at the end, so
  // the curve goes from 0 to 1; its peak of 1.08 comes at `v` = 0.6.
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** A short rise and fall round second `t0`. */
const blip = (t: number, t0: number, w = 0.5) => Math.max(0, 1 - Math.abs(t - t0) / w)

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // The smaller of the two ramps wins, so a scene too short for both still dims towards its end.
  // At the very first and last moment the result is `least`.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

/** Looks like chance, and is the same in every frame. */
function hash(n: number): number {
  // The large factor leaves digits after the point that look unordered. Taking off the floor,
  // rather than cutting the fraction, keeps the result from 0 up to but not including 1 for
  // negative values too.
  const v = Math.sin(127.1 * n + 311.7) * 43758.5453
  return v - Math.floor(v)
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string is a valid value and stays empty, which is how a user hides a label. The
  // default steps in only when the param is not a string at all.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  // `Number` turns both null and an empty string into 0, so they are refused by name; otherwise a
  // cleared field would count as zero instead of giving way to the default.
  const isNumber = (value: unknown) => value != null && value !== "" && Number.isFinite(Number(value))
  return Number([params[key], defaultOf(key)].find(isNumber) ?? 0)
}

const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // A param that is not an array drops out here, so it is treated like one that was never set.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

/**
 * Reads the defaults declared in `meta`, so a scene also works with params left out. A key that is
 * not declared gives undefined, and each reader above has its own last resort for that.
 */
function defaultOf(key: string): unknown {
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

/**
 * Phrases, table entries and narration all pass through this before they are compared, so a space
 * or line break in one of them does not spoil a match.
 */
const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

/**
 * `lead` replaces the assumed delay before the voice; `stored` turns a word from the table into
 * the form in which it is compared with the phrase asked for.
 */
type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // Reversing puts the sentence first, as the key of the map, and its seconds second. If a
  // sentence is listed twice, the later entry holds.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  // Stays a list, since one sentence may have several measured words. `at` takes the first row
  // that fits.
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    // A sentence without an entry becomes NaN and falls back to `lead`. Zero is a real measurement
    // and must not, hence the test for a finite number rather than for a truthy one.
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  // Goes from the surest source to the weakest: a measured cue, the timing of a word, the phrase's
  // place in its sentence, and the fallback.
  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    // Every string contains the empty one, so without this line an empty cue would match the first
    // sentence and not take its fallback.
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      // The row must match the whole current wording. Once a sentence is reworded its old
      // measurement is passed over, and the search goes on below.
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    // If several sentences say the phrase, the earliest in the list counts.
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    // `indexOf` counts UTF-16 units, while the word positions and lengths below are used as whole
    // characters. Spreading the text before the phrase converts one into the other, which matters
    // for characters outside the basic plane.
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    // The first word that ends after the phrase begins. In 说到甲乙 the phrase 乙 has index 3; 说到 ends
    // at 2 and 甲乙 at 4, so the beat takes the start of 甲乙.
    const word = words?.find(one => one.index + [...one.text].length > index)
    // Without a timed word, speech is taken to run evenly from the voice's start to the sentence's
    // end. Ten characters into twenty, between 2.4 and 6.4 seconds, gives 4.4.
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    // A timed first word comes before the measured lead, and that before the assumed one. The
    // fallback serves only when there is no sentence `i`.
    start(i: number, fallback: number): number {
      const sentence = sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? voiceOf(sentence)) : fallback
    },
    end: (i: number, fallback: number) => sentences[i]?.end ?? fallback,
  }
}

/** The last field is a sentence, which may hold bars itself. */
function fieldsOf(entry: string, count: number): string[] {
  // Missing fields become empty strings, and all that follows the counted bars is joined again:
  // "0.5|甲|a|b" with a count of 3 gives "0.5", "甲" and "a|b".
  const parts = entry.split("|")
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The smaller ratio lets the whole stage fit; the other direction keeps a margin, which the
  // outer element fills with the background.
  const fit = Math.min(width / W, height / H)
  // Half of the space left over goes to each side. A frame of 1080 × 1920 gives a scale of 0.5625,
  // a stage 607.5 high and a shift of 656.25 downwards. The sum holds only while scaling starts
  // from the upper left corner.
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return (
    <div
      style={{ position: "absolute", inset: 0, overflow: "hidden", background, color, fontFamily: fonts.text, opacity }}
    >
      <div style={{ ...FILL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

/**
 * The view box equals the stage, so drawings and positioned elements share one set of coordinates.
 */
function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** An estimate: Latin letters and figures are narrower than Chinese characters. */
function textWidth(text: string, size: number, narrow = 0.6): number {
  // Spreading counts a character outside the basic plane once. 云澜市 at size 30 comes to 3 × 1.02 ×
  // 30 = 91.8.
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

function Label({ x, y, size = 30, color = "currentColor", opacity, anchor, font, ...rest }: LabelProps) {
  const { weight = 700, spacing = 0, tabular = true, children } = rest
  // Figures of equal width keep a number from trembling sideways while it counts up.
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
  // The width at size 1: the text and 1.1 of padding for both ends together. Since it grows in
  // step with the size, dividing `room` by it gives the largest size that still fits.
  const letters = textWidth(text, 1) + 1.1
  const size = Math.min(rest.size ?? 28, room / letters)
  // 梅雨季 at size 26 makes a pill of about 108 × 42.
  const [w, h] = [letters * size, 1.6 * size]
  // The pill is drawn round its own middle, so that `scale` swells it evenly. The anchor therefore
  // has to be turned into a shift of that middle by half the width.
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
  // The parts of the line follow one another by estimated width, so a longer name pushes the
  // period and the title to the right. With 云澜市 the period starts at about 270.
  const periodX = 160 + textWidth(name, 30) + 18
  // The tag grows to the left from a fixed right edge at 1824, so its box and its dot are both
  // placed by this width.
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

/**
 * `Chip` and `Headline` stand above these two constants but read them only when they are drawn,
 * after the module has loaded. Reading them up there while it loads would throw.
 */
const CHIP = { color: INK, bg: "rgba(255,255,255,.12)" }
const TAG = { bg: "rgba(255,201,77,.12)", edge: "#e8b84a", dot: SUN, text: "#ffd877" }

/** The kinds of weather, in the order in which they are told. */
const TYPES = ["晴", "阴", "雨", "雪"]
/**
 * The keys must be the same characters as in `TYPES`. Elsewhere in the scene a kind of weather is
 * its index in that list: 0 sun, 1 cloud, 2 rain, 3 snow, and -1 for a day without a record.
 */
const TYPE_COLOR: Record<string, string> = { 晴: SUN, 阴: CLOUD, 雨: RAIN, 雪: SNOW }

// Colours

const hex = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

function mixColor(a: string, b: string, p: number): string {
  // Both colours become three numbers, so position `i` means the same channel in each.
  const to = hex(b)
  const channels = hex(a).map((from, i) => Math.round(mix(from, to[i], clamp(p))))
  return `#${channels.map(channel => channel.toString(16).padStart(2, "0")).join("")}`
}

const rgba = (color: string, alpha: number) => `rgba(${hex(color)},${alpha})`

// Numbers and months

function nums(props: SceneInput, key: string): number[] {
  // Cleaning comes before the conversion, because `Number` gives NaN for "1,370" and for a
  // typographic minus; such entries would then be dropped by the filter.
  const numbers = list(props, key).map(item => Number(item.replace(/[,\s]/g, "").replace("−", "-")))
  return numbers.filter(Number.isFinite)
}

const months12 = (props: SceneInput, key: string) => [...nums(props, key), ...Array(12).fill(0)].slice(0, 12)

/** Months that a param names from 1 to 12, counted from 0. */
const monthsOf = (props: SceneInput, key: string) =>
  nums(props, key)
    .map(month => Math.round(month) - 1)
    .filter(month => month >= 0 && month < 12)

const monthName = (props: SceneInput, month: number) =>
  txt(props, "monthFormat").replace("{m}", String(month)) || `${month}月`

/**
 * The lengths decide how many squares each row of the calendar has, and by their sum how many day
 * codes are read.
 */
function monthDays(year: number): number[] {
  const isLeap = (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0
  return [31, isLeap ? 29 : 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31]
}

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
  // The glow rises from below the lower edge: full strength at its centre, about a third of that
  // at 45 % of its radius, and nothing from 75 %.
  const light = `${rgba(tint, glow)} 0%, ${rgba(tint, 0.35 * glow)} 45%, transparent 75%`
  const starY = 0.42 * H
  return (
    <>
      <div style={{ ...FILL, background: `linear-gradient(${SKY0} 0%, ${SKY1} 48%, ${horizon} 100%)` }} />
      <div style={{ ...FILL, background: `radial-gradient(ellipse 75% 42% at 50% 108%, ${light})` }} />
      {stars && (
        <Svg>
          {Array.from({ length: 46 }, (_, i) => {
            // Place, size and pace come from `hash` of the star's number, so a star stays where it
            // is however often the frame is drawn again.
            const y = hash(i + 99) * starY
            const twinkle = 0.5 + 0.5 * Math.sin((frame / 30) * (0.6 + hash(i + 7)) + i)
            // Ranges from 0.08 for a star at the lower limit to 0.26 for one at the top that is at
            // its brightest.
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
  // An unknown kind takes the muted colour, and is drawn with the strokes of the snowflake, as it
  // matches none of the other three.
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

const G = { x0: 236, y0: 238, cx: 35.4, cy: 52.4, w: 31, h: 40 }

/** A kind of weather for each day of the year, or -1. */
function dayTypes(props: SceneInput, lengths: readonly number[]): number[] {
  // Spaces between the months are there for the reader; with them removed, the position of a
  // character is the day of the year counted from 0.
  const codes = [...squash(txt(props, "dayCodes"))]
  // Any text here overrules the monthly counts. Days after the end of the text and characters that
  // name no weather become -1, and codes beyond the last day are ignored.
  if (codes.length) return Array.from({ length: sum(lengths) }, (_, day) => TYPES.indexOf(codes[day]))
  // The order of these keys must match the list of types 2, 3, 0, 1 below, which pairs with it by
  // position.
  const counts = ["rainDays", "snowDays", "sunnyDays", "cloudyDays"].map(key => months12(props, key))
  return lengths.flatMap((length, m) => {
    // One entry for each day of weather, rain and snow first. If the counts exceed the month, it
    // is the tail that finds no day, so cloud and then sun are cut before rain or snow. A negative
    // count is raised to 0, since an array cannot have a negative length.
    const pool = [2, 3, 0, 1].flatMap((type, i) => Array(Math.max(0, Math.round(counts[i][m]))).fill(type))
    // Weather comes in spells of three days.
    const spellOf = (day: number) => hash(41 * m + Math.floor(day / 3))
    // The three days of a spell share one hash, so sorting shuffles whole spells; the second
    // comparison keeps the days in sequence inside them. As `hash` depends only on month and
    // spell, the calendar looks the same in every frame.
    const order = Array.from({ length }, (_, day) => day).sort((a, b) => spellOf(a) - spellOf(b) || a - b)
    // Starts as all unknown, and stays so for days that the pool does not reach.
    const days: number[] = Array(length).fill(-1)
    for (const [j, day] of order.entries()) days[day] = pool[j] ?? -1
    return days
  })
}

export default function CwDays(props: SceneInput) {
  const { t, dur, start, end, at } = cues(props)
  // Each fallback builds on the start before it. With no narration at all the three parts begin at
  // 0.4, 3.4 and 10.4 seconds.
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 3)
  const s2 = start(2, s1 + 7)
  const typeCues = list(props, "typeCues")
  // Kinds whose cue is not spoken follow one another every 1.6 seconds, beginning 0.3 after the
  // second part.
  const typeT = TYPES.map((_, k) => at(typeCues[k] ?? "", s1 + 0.3 + 1.6 * k))
  // Goes from 0 to 1 in half a second and sets off 0.05 early, so that something already moves
  // when the word is heard.
  const seasonK = sm((t - at(txt(props, "seasonCue"), s2 + 0.8) + 0.05) / 0.5)
  const snowK = sm((t - at(txt(props, "snowCue"), s2 + 2.2) + 0.05) / 0.5)

  const lengths = monthDays(num(props, "year"))
  // Has one entry for each day of the year, in the order of `days` below; both are read with the
  // same index.
  const types = dayTypes(props, lengths)
  const counts = TYPES.map((_, k) => types.filter(type => type === k).length)
  // Days marked -1 belong to no kind, so this may be less than the length of the year. Shares and
  // the total text refer to it.
  const known = sum(counts)
  const days = lengths.flatMap((length, m) => Array.from({ length }, (_, d) => ({ m, d })))
  const season = monthsOf(props, "seasonMonths")
  // A month appears once for each of its snowy days. The repeats do no harm, as the list is only
  // asked whether it includes a month.
  const snowMonths = days.flatMap(({ m }, i) => (types[i] === 3 ? [m] : []))

  // Progress counted in days: at 182.5 the first 182 squares are full and the next is half grown.
  // Filling lasts until the first sentence ends, but is never planned for less than a second,
  // which also rules out a division by zero.
  const fillP = clamp((t - 0.1) / Math.max(1, end(0, s1 - 0.2) - 0.1)) * days.length
  // The last kind in the order of `TYPES` whose cue has come, or -1 before the first.
  const latest = typeT.findLastIndex(second => t >= second - 0.1)
  // From the third part on no kind is singled out, which leaves the calendar free for the rainy
  // season and the snow.
  const focus = t < s2 - 0.1 ? latest : -1
  // A month that is in the season and also has snow follows the season's cue.
  const litRow = (m: number) => (season.includes(m) ? seasonK : snowMonths.includes(m) ? snowK : 0)

  function opacityOf(type: number, m: number): number {
    // With no focus all squares are equally strong; with one, the other kinds step back to 0.22.
    let opacity = focus < 0 ? 0.9 : type === focus ? 1 : 0.22
    // Inside the season rain comes up to full strength while the rest moves towards 0.35. Blending
    // from the value so far avoids a jump: 0.9 at half progress is 0.625.
    if (seasonK > 0 && season.includes(m)) opacity = type === 2 ? 1 : mix(opacity, 0.35, seasonK)
    // Season months are left out, so that their contrast between rain and the rest survives the
    // snow's cue.
    if (snowK > 0 && type !== 3 && !season.includes(m)) opacity = mix(opacity, 0.45, snowK)
    return opacity
  }

  const cell = ({ m, d }: { m: number; d: number }, i: number) => {
    // A row is a month and a column a day. The 31st starts at 236 + 30 × 35.4 = 1298.
    const [x, y, type] = [G.x0 + d * G.cx, G.y0 + m * G.cy, types[i]]
    const k = clamp(fillP - i)
    // Squares of the focused kind swell by up to 3 on each side. The delay of 0 to 22 sixtieths of
    // a second differs between neighbours, so they ripple; the earliest begins 0.1 before the cue,
    // just when the focus changes.
    const pop = type === focus && focus >= 0 ? 3 * blip(t, typeT[focus] + 0.15 + ((7 * i) % 23) / 60, 0.25) : 0
    // Width and height grow together, and the square below is placed from its centre, so it opens
    // from the middle of its cell.
    const [w, h] = [G.w * k + 2 * pop, G.h * k + 2 * pop]
    return (
      <g key={i}>
        <rect x={x} y={y} width={G.w} height={G.h} rx={7} fill="rgba(255,255,255,.05)" stroke="rgba(255,255,255,.07)" />
        {k > 0 && (
          <rect
            x={x + (G.w - w) / 2}
            y={y + (G.h - h) / 2}
            width={w}
            height={h}
            rx={7}
            fill={TYPE_COLOR[TYPES[type]] ?? "rgba(255,255,255,.04)"}
            opacity={opacityOf(type, m)}
          />
        )}
        {type === 3 && snowK > 0 && (
          <rect
            x={x - 5}
            y={y - 5}
            width={G.w + 10}
            height={G.h + 10}
            rx={10}
            fill="none"
            stroke={SNOW}
            strokeWidth={3}
            opacity={snowK}
          />
        )}
      </g>
    )
  }

  // Without a season these are infinite, so whatever uses them must stay behind the check of
  // `season.length`. The frame spans from the first to the last month, including months between
  // them that the param does not name.
  const [first, last] = [Math.min(...season), Math.max(...season)]
  // For June, index 5, this is 238 + 5 × 52.4 − 8 = 492. The name chip sits on the same line, half
  // above the frame and half below.
  const frameTop = G.y0 + first * G.cy - 8
  const labels = list(props, "typeLabels")
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Sky tint={TYPE_COLOR[TYPES[focus]] ?? "#3d6db5"} glow={focus < 0 ? 0.42 : 0.3} frame={props.frame} />
      <Svg>
        <Header props={props} title={txt(props, "pageTitle")} />
        <Card x={120} y={128} w={1250} h={770} />
        <Label x={164} y={186} size={32} weight={800}>
          {txt(props, "chartTitle").replace("{year}", String(num(props, "year")))}
        </Label>
        {[1, 5, 10, 15, 20, 25, 31].map(day => (
          <Label key={day} x={G.x0 + (day - 1) * G.cx + G.w / 2} y={G.y0 - 14} size={22} color={FAINT} anchor="middle">
            {day}
          </Label>
        ))}
        {lengths.map((_, m) => (
          <Label
            key={m}
            x={G.x0 - 18}
            y={G.y0 + m * G.cy + 29}
            size={24}
            color={litRow(m) > 0.5 ? INK : MUTED}
            anchor="end"
          >
            {monthName(props, m + 1)}
          </Label>
        ))}
        {season.length > 0 && (
          <rect
            x={G.x0 - 10}
            y={frameTop}
            width={31 * G.cx + 12}
            height={(last - first + 1) * G.cy - 4}
            rx={14}
            fill="rgba(90,155,255,.10)"
            stroke="#8cc0ff"
            strokeWidth={3}
            opacity={seasonK}
          />
        )}
        {days.map(cell)}
        {season.length > 0 && (
          <Chip
            x={G.x0 + 30 * G.cx + G.w}
            y={frameTop}
            text={txt(props, "seasonName")}
            size={26}
            color={SKY0}
            bg="#8cc0ff"
            anchor="end"
            opacity={seasonK}
            scale={outBack(seasonK)}
          />
        )}
        <SourceNote props={props} x={164} y={884} />

        <Card x={1410} y={128} w={390} h={770} />
        {TYPES.map((type, k) => {
          const y = 156 + 160 * k
          // Drives the row's brightness, its count and its bar together for 0.7 seconds, so the
          // figure and the bar reach their ends at the same moment.
          const q = clamp((t - typeT[k] + 0.05) / 0.7)
          // The lower limit of 1 keeps the share at 0 when no day is known, where 0 / 0 would
          // print NaN. 135 of 365 days is shown as 37%, rounded to a tenth of a percent.
          const share = counts[k] / Math.max(1, known)
          const color = TYPE_COLOR[type]
          const box = { x: 1424, y: y - 6, width: 362, height: 148, rx: 18 }
          return (
            <g key={type} opacity={0.4 + 0.6 * sm(q / 0.2)}>
              {k === focus && <rect {...box} fill={rgba(color, 0.12)} stroke={rgba(color, 0.6)} strokeWidth={2} />}
              <WeatherIcon type={type} x={1474} y={y + 50} s={52} />
              <Label x={1520} y={y + 44} color={MUTED}>
                {labels[k] ?? type}
              </Label>
              <Label x={1760} y={y + 66} size={72} weight={900} color={color} anchor="end">
                {Math.round(counts[k] * out3(q))}
              </Label>
              <rect x={1450} y={y + 100} width={310} height={10} rx={5} fill={GRID} />
              <rect x={1450} y={y + 100} width={310 * share * out3(q)} height={10} rx={5} fill={color} />
              <Label x={1450} y={y + 136} size={22} color={FAINT}>
                {`${Math.round(share * 1000) / 10}%`}
              </Label>
            </g>
          )
        })}
        <g opacity={sm((t - typeT[3] - 0.6) / 0.5)}>
          <path d="M1440 808H1770" stroke={GRID} strokeWidth={2} />
          <Label x={1760} y={860} size={34} weight={900} anchor="end">
            {txt(props, "totalText").replace("{n}", String(known))}
          </Label>
        </g>
      </Svg>
    </Page>
  )
}
