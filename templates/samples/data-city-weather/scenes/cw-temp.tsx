// The year between its days and its nights: the coldest month, the hottest, and those in which it is pleasant.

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
    pageTitle: { label: "页名", type: "text", default: "气温", maxLength: 8 },
    chartTitle: { label: "图表标题", type: "text", default: "每月平均最高和最低气温", maxLength: 16 },
    tempHigh: {
      label: "每月平均最高气温",
      type: "list",
      item: "number",
      default: [8, 10, 15, 21, 26, 29, 33, 32, 28, 22, 16, 10],
      min: 12,
      max: 12,
    },
    tempLow: {
      label: "每月平均最低气温",
      type: "list",
      item: "number",
      default: [1, 3, 7, 12, 17, 21, 25, 25, 21, 14, 8, 3],
      min: 12,
      max: 12,
    },
    highName: { label: "上线的名称", type: "text", default: "白天最高", maxLength: 6 },
    lowName: { label: "下线的名称", type: "text", default: "夜里最低", maxLength: 6 },
    coldText: {
      label: "最冷的月份",
      type: "text",
      default: "{m}夜里 {v}°C",
      maxLength: 16,
      help: "{m} 是月份，{v} 是夜里的气温",
    },
    hotText: {
      label: "最热的月份",
      type: "text",
      default: "{m}白天 {v}°C",
      maxLength: 16,
      help: "{m} 是月份，{v} 是白天的气温",
    },
    coldCue: { label: "最冷月份卡点词", type: "text", default: "一月", maxLength: 8 },
    hotCue: { label: "最热月份卡点词", type: "text", default: "三十三度", maxLength: 8 },
    bestMonths: { label: "推荐的月份", type: "list", item: "number", default: [4, 10], min: 0, max: 3 },
    bestCues: { label: "推荐月份卡点词", type: "list", default: ["四月", "十月"], min: 0, max: 3, maxLength: 6 },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Coordinates, font sizes and stroke widths below are in units of this space, whatever size the
 * frame is.
 */
const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first, then slowing: halfway through the input it has already covered 1 - 0.5³ = 0.875
 * of the way.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not limit `p` itself, so a caller that may leave 0 to 1 has to clamp first, as mixColor
 * does.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
function outBack(v: number, c = 1.5): number {
  // `left` runs from -1 to 0, which makes the result 0 at the start and 1 at the end. With c = 1.5
  // the peak is at v = 0.6: 1 - 2.5 · 0.064 + 1.5 · 0.16 = 1.08.
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // The smaller of the two ramps wins, so a scene shorter than a + b still dims at both ends. With
  // b = 0.3 and 0.15 s left, sm gives 0.5 and the brightness is 0.7 + 0.3 · 0.5 = 0.85.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

/** Looks like chance, and is the same in every frame. */
function hash(n: number): number {
  // Keeps the digits far behind the point of a sine, which jump about even for neighbouring `n`.
  // Subtracting the floor puts negative values into 0 to 1 as well.
  const v = Math.sin(127.1 * n + 311.7) * 43758.5453
  return v - Math.floor(v)
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string is still a string and is kept. That is how clearing a text such as `sampleTag`
  // hides it, while a value of another type gives way to the default.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Numbers become strings here too, so that number lists and text lists go through the same
 * parsing.
 */
const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // The scene's own value comes first and the default second; anything that is not an array drops
  // out, and with nothing left the result is an empty list.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

/**
 * Reads the `meta` of this same module. An unknown key gives undefined, which txt turns into an
 * empty string and entries into an empty list.
 */
function defaultOf(key: string): unknown {
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

/**
 * Narration, cue words and the measured tables are all compared in this form, so spaces and line
 * breaks cannot keep equal texts apart.
 */
const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

/**
 * `lead` replaces VOICE_LEAD for sentences without a measurement, and `stored` brings a word from
 * the table into the form in which it is compared with the wanted phrase.
 */
type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  // `spoken` is the key by which both tables find their sentence.
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // An entry reads seconds first and sentence second; reversing it makes the sentence the key of
  // the map. If a sentence is listed twice, the later entry wins.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    // A sentence that is not in the table gives NaN and so falls to `lead`. With a start of 10 s,
    // a measured 0.25 yields 10.25, and no measurement yields 10.4.
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  // Tries the sources from the most to the least exact: the measured table, then the timing of the
  // single words, then an estimate from the phrase's place in its sentence.
  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    // Without this, an empty phrase would be found in the first sentence, since every string
    // includes the empty one. CwTemp relies on it when a recommended month has no cue word.
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      // The row's sentence must still be in the narration word for word; otherwise the row is
      // passed over and the search goes on.
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    // The first sentence that contains the phrase decides, and within it the first occurrence, so
    // a cue word that is spoken earlier as well pulls its beat forward.
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    // Counts whole characters, not UTF-16 units, so that a character made of two units does not
    // shift the index against the word lengths in the next line.
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    // The first word that ends behind the index is the one in which the phrase begins. With words
    // covering 0 to 1 and 2 to 3, index 3 skips the first (2 > 3 fails) and takes the second (4 >
    // 3).
    const word = words?.find(one => one.index + [...one.text].length > index)
    // Without word timings the voice is taken to speak evenly from its first sound to the
    // sentence's end. If it sounds from 10.4 to 14.4 s and the phrase begins at character 5 of 10,
    // the beat is at 12.4 s.
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  // Everything handed out is in seconds; frames are converted here and nowhere else in the clock.
  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    // The moment the voice is heard, not the moment the sentence begins: the first word's own time
    // if there is one, else the measured or assumed lead.
    start(i: number, fallback: number): number {
      const sentence = sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? voiceOf(sentence)) : fallback
    },
    end: (i: number, fallback: number) => sentences[i]?.end ?? fallback,
  }
}

/** The last field is a sentence, which may hold bars itself. */
function fieldsOf(entry: string, count: number): string[] {
  // With a count of 3, "1.2|a|b|c" gives "1.2", "a" and "b|c". Missing fields come out as empty
  // strings, and the last one is squashed so that it can equal `spoken`.
  const parts = entry.split("|")
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

/** Round values from below `lo` to above `hi`, about `n` steps apart. */
function niceTicks(lo: number, hi: number, n = 5): number[] {
  // Traced for lo = -2, hi = 36 and n = 8: raw is 4.75, mag is 1, the first factor that reaches it
  // is 5, and the ticks run from -5 to 40 in ten values.
  const raw = (hi - lo) / Math.max(1, n)
  // When `lo` equals `hi`, raw is 0 and its logarithm would be minus infinity; the 1 in its place
  // gives a usable step.
  const mag = 10 ** Math.floor(Math.log10(raw || 1))
  // Rounding the step up means fewer ticks rather than crowded ones. A raw step of 7 is beyond 5,
  // so it becomes 10.
  const step = mag * ([1, 2, 2.5, 5].find(one => one * mag >= raw) ?? 10)
  const last = Math.ceil(hi / step) * step
  const ticks = []
  // Repeated addition gathers rounding errors: the extra thousandth of a step keeps the last tick
  // from being lost, and toFixed turns 0.30000000000000004 back into 0.3.
  for (let v = Math.floor(lo / step) * step; v <= last + step / 1000; v += step) ticks.push(Number(v.toFixed(6)))
  return ticks
}

// Lines

type Point = readonly [x: number, y: number]

/** The place `k` points along a line; halfway between two points at a half. */
function pointAt(points: readonly Point[], k: number): Point {
  // Without points there would be nothing to unpack below.
  if (!points.length) return [0, 0]
  // Holding `k` inside the line keeps both lookups on existing points. At a whole `k` they are the
  // same point and the remainder is 0, so the result is exactly that point.
  const at = clamp(k, 0, points.length - 1)
  const [x, y] = points[Math.floor(at)]
  const [nextX, nextY] = points[Math.ceil(at)]
  return [mix(x, nextX, at % 1), mix(y, nextY, at % 1)]
}

/** A line through its points, drawn as far as `k` points. */
function linePath(points: readonly Point[], k: number): string {
  if (!points.length) return ""
  const at = clamp(k, 0, points.length - 1)
  const drawn = points.slice(0, Math.floor(at) + 1)
  // Between two points the line ends at an interpolated tip. It comes from the same pointAt as the
  // moving dot in CwTemp, which therefore sits on the end of the line.
  if (at % 1) drawn.push(pointAt(points, at))
  return `M${drawn.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}`
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The smaller ratio lets the whole stage fit. In a frame of 1080 × 1920 it is 0.5625, the stage
  // becomes 607.5 high and is moved down by 656.25; the outer box fills the bands above and below
  // with the background.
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
  // Characters up to ÿ count 0.6 of the font size and all others 1.02, so three Chinese characters
  // at size 30 come to about 92. Headline and Chip place things by this estimate, as nothing is
  // measured in the browser.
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
 * `y` is the baseline, not the middle. Without a colour of its own the text takes the one set on
 * Stage, and `pre` keeps runs of spaces, such as the two after the slash in Headline.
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
  // The width for a font size of 1, with 1.1 for the padding of both ends together. Since the pill
  // grows in proportion to its font, dividing `room` by this gives the largest size that fits.
  const letters = textWidth(text, 1) + 1.1
  const size = Math.min(rest.size ?? 28, room / letters)
  // For "21° / 12°" at size 26: nine narrow characters make 5.4, plus 1.1 is 6.5, so the pill is
  // 169 wide and 41.6 high.
  const [w, h] = [letters * size, 1.6 * size]
  // The anchor is resolved into a centre first, because the group is moved there and then scaled;
  // so the pill grows from its middle and not from its edge.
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
  // Each text starts where the estimated width of the one before ends, so a longer city name
  // pushes the report name and the page title to the right.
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
/**
 * Colours that go through mixColor or rgba, like this one, must be written as # with six digits;
 * the translucent ones below cannot be mixed.
 */
const SKY2 = "#1e3a62"
const INK = "#f2f6fd"
const MUTED = "#b4c3dc"
const FAINT = "#8296b8"
const GRID = "rgba(200,220,255,.13)"
const GLASS = "rgba(255,255,255,.055)"
const EDGE = "rgba(200,220,255,.16)"
const SUN = "#ffc94d"
const ICE = "#9fd4ff"
const HOT = "#ff5e3a"

/**
 * Chip and Headline stand above these constants but read them only when they are called, by which
 * time the module has been loaded.
 */
const CHIP = { color: INK, bg: "rgba(255,255,255,.12)" }
const TAG = { bg: "rgba(255,201,77,.12)", edge: "#e8b84a", dot: SUN, text: "#ffd877" }

// Colours

const hex = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

function mixColor(a: string, b: string, p: number): string {
  const to = hex(b)
  const channels = hex(a).map((from, i) => Math.round(mix(from, to[i], clamp(p))))
  // Each channel needs two digits: without the padding a 5 would be written "5" instead of "05"
  // and the colour would be too short.
  return `#${channels.map(channel => channel.toString(16).padStart(2, "0")).join("")}`
}

/**
 * The array turns into a comma-separated text by itself: #ffc94d at 0.5 becomes
 * rgba(255,201,77,0.5).
 */
const rgba = (color: string, alpha: number) => `rgba(${hex(color)},${alpha})`

/**
 * Must stay in rising order, because tempColor takes the first stop that is not below the
 * temperature as the upper end.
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
  // At or below the first stop the index is 0, and beyond the last stop it is -1, for which `at`
  // gives the last entry. Both ends thus keep their colour.
  if (above < 1) return TEMP_STOPS.at(above)![1]
  const [[from, cold], [to, warm]] = TEMP_STOPS.slice(above - 1, above + 1)
  // 33 °C lies halfway between the stops 30 and 36, so #ff9a4a and #ff5a3c mix to #ff7a43.
  return mixColor(cold, warm, (celsius - from) / (to - from))
}

// Numbers and months

function nums(props: SceneInput, key: string): number[] {
  // Takes thousands separators and spaces out and accepts the typographic minus that trim writes:
  // "1,200" becomes 1200 and "−5" becomes -5.
  const numbers = list(props, key).map(item => Number(item.replace(/[,\s]/g, "").replace("−", "-")))
  return numbers.filter(Number.isFinite)
}

/**
 * Exactly twelve values, whatever was entered: short lists are filled up with zeros at the end and
 * long ones are cut. CwTemp reads both lists by month without checking.
 */
const months12 = (props: SceneInput, key: string) => [...nums(props, key), ...Array(12).fill(0)].slice(0, 12)

/** Months that a param names from 1 to 12, counted from 0. */
const monthsOf = (props: SceneInput, key: string) =>
  nums(props, key)
    .map(month => Math.round(month) - 1)
    .filter(month => month >= 0 && month < 12)

/**
 * Going back through Number drops needless zeros, so 5.0 reads "5". A tiny negative such as -0.04
 * reads "0" without a sign.
 */
const trim = (v: number, digits = 1) => String(Number(v.toFixed(digits))).replace("-", "−")

/**
 * Takes months counted from 1, while the arrays count from 0, so callers add 1.
 */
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
  // At the default glow the tint makes up 42 % of the horizon, and more or less in proportion; a
  // glow of 0.5 gives about 47 %.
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
            // The different offsets give one star unrelated values for height, width, speed and
            // size. All of them depend on `i` alone, so the stars stand still between frames.
            const y = hash(i + 99) * starY
            // Each star has its own speed and phase, so they do not pulse together; only this
            // value changes with the frame.
            const twinkle = 0.5 + 0.5 * Math.sin((frame / 30) * (0.6 + hash(i + 7)) + i)
            // Between 0.08 and 0.26, with less twinkle towards the lower limit, where the stars
            // would otherwise end at a visible line.
            const opacity = 0.08 + 0.18 * twinkle * (1 - y / starY)
            return <circle key={i} cx={hash(i) * W} cy={y} r={1 + 1.6 * hash(i + 3)} fill="#dfe9ff" opacity={opacity} />
          })}
        </Svg>
      )}
    </>
  )
}

/**
 * Drawn in a square of side 1, so `s` is its size on the stage and `x`, `y` its upper left corner.
 */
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
  // A cleared note leaves no empty text element behind.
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
 * A shadow set 8 lower, the pane itself, and a thin light line along the top. The line is
 * shortened by `r` at both ends so that it does not stick out over the round corners.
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
// end of kit

const P = { x0: 270, x1: 1690, y0: 236, y1: 790 }

export default function CwTemp(props: SceneInput) {
  const { t, dur, start, end, at } = cues(props)
  // Each fallback builds on the time before it, so a missing sentence keeps its distance to the
  // last known one. With no narration at all the three parts begin at 0.4, 4 and 8 s.
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 3.6)
  const s2 = start(2, s1 + 4)
  const e1 = end(1, s2 - 0.2)
  const coldT = at(txt(props, "coldCue"), s0 + 1.2)
  const hotT = at(txt(props, "hotCue"), s1 + 2.4)
  // Starts 0.05 s ahead of the word and takes half a second: with coldT at 1.6 it runs from 1.55
  // to 2.05.
  const coldK = clamp((t - coldT + 0.05) / 0.5)
  const hotK = clamp((t - hotT + 0.05) / 0.5)

  const [hi, lo] = [months12(props, "tempHigh"), months12(props, "tempLow")]
  // When several months share the extreme value, the first one is marked; the same holds for the
  // hottest.
  const coldest = lo.indexOf(Math.min(...lo))
  const hottest = hi.indexOf(Math.max(...hi))
  const best = monthsOf(props, "bestMonths")
  const bestCues = list(props, "bestCues")
  // Seconds since each month's beat, shifted by 0.1 so that it appears slightly early. Values are
  // negative before that, which sm turns into 0. Months and cue words are paired by their place in
  // the lists.
  const sinceBest = best.map((_, i) => t - at(bestCues[i] ?? "", s2 + 0.6 + 0.9 * i) + 0.1)
  // Rises with the first recommended month and dims the others. The leading 0 is needed for an
  // empty list, where the maximum would be minus infinity.
  const anyBest = Math.max(0, ...sinceBest.map(since => sm(since / 0.4)))

  // The 3 degrees on either side keep the extremes off the edges of the chart and leave space for
  // their figures.
  const ticks = niceTicks(Math.min(...lo) - 3, Math.max(...hi) + 3, 8)
  const [least, most] = [ticks[0], ticks[ticks.length - 1]]
  const xOf = (m: number) => P.x0 + ((P.x1 - P.x0) * m) / 11
  // Warmer means a smaller `y`. On a scale from -5 to 40, 33 °C lies at 790 - 554 · 38 / 45, about
  // 322.
  const yOf = (v: number) => P.y1 - ((P.y1 - P.y0) * (v - least)) / Math.max(1, most - least)
  const [high, low] = [hi, lo].map(values => values.map((v, m): Point => [xOf(m), yOf(v)]))

  /** How many months are drawn: the line waits for the voice at the coldest and at the hottest. */
  function drawn(): number {
    // The later of the two months, so that the line does not run backwards when the hottest comes
    // before the coldest; it then waits at `turn` until hotT.
    const turn = Math.max(coldest, hottest)
    // The last stretch is asked for first, since after hotT the next condition holds too. With
    // hotT at 6.4 and the sentence ending at 7.8, the line from month 6 to 11 has reached 8.5 at
    // 7.1 s. The 0.4 keeps the time from becoming zero or negative.
    if (t > hotT) return mix(turn, 11, sm((t - hotT) / Math.max(0.4, Math.min(e1, s2) - hotT)))
    if (t > s1 - 0.2) return mix(coldest, turn, sm((t - s1 + 0.2) / Math.max(0.4, hotT - s1 + 0.2)))
    // With January as the coldest month this stays 0, and the line waits as a single point until
    // the second sentence.
    return coldest * sm((t - 0.1) / Math.max(0.4, coldT - 0.1))
  }
  const k = clamp(drawn(), 0, 11)
  // The month nearest to the tip; it lights up its name on the axis and sets the sky's tint
  // through its mean temperature.
  const head = Math.round(k)
  const mean = hi.map((v, m) => (v + lo[m]) / 2)
  const tint = tempColor(mean[head])
  const [tipX, tipY] = pointAt(high, k)

  // The keys are the ids that the fills and strokes below refer to, so both must be renamed
  // together. Their stops lie at m / 11 between x0 and x1, just where xOf puts the months.
  const gradients = { "temp-band": mean, "temp-high": hi, "temp-low": lo }
  // Runs along the upper line to the tip, drops to the lower tip and comes back month by month;
  // without the reversal the outline would cross itself. The slice is a copy, so `low` keeps its
  // order for later use.
  const band = `${linePath(high, k)}L${[pointAt(low, k), ...low.slice(0, Math.floor(k) + 1).reverse()].join("L")}Z`

  // As `q` goes from 0 to 1 the ring closes in from a radius of 42 to 16 and fades to 0.4, where
  // it stays.
  const mark = ([x, y]: Point, q: number, color: string) => (
    <circle cx={x} cy={y} r={16 + 26 * (1 - q)} fill="none" stroke={color} strokeWidth={3} opacity={1 - 0.6 * q} />
  )
  const named = (key: string, m: number, v: number) =>
    txt(props, key)
      .replace("{m}", monthName(props, m + 1))
      .replace("{v}", trim(v))
  // Chips open to the right in the first half of the year and to the left in the second, which
  // turns them away from the nearer edge of the chart.
  const beside = (m: number, gap: number) =>
    m < 6 ? { x: xOf(m) + gap, anchor: "start" as const } : { x: xOf(m) - gap, anchor: "end" as const }

  // Later elements cover earlier ones: the columns of the recommended months lie under the lines,
  // their chips and the two extremes above them.
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Sky tint={tint} glow={0.5} frame={props.frame} />
      <Svg>
        {Object.entries(gradients).map(([id, values]) => (
          <linearGradient key={id} id={id} gradientUnits="userSpaceOnUse" x1={P.x0} x2={P.x1}>
            {values.map((v, m) => (
              <stop key={m} offset={m / 11} stopColor={tempColor(v)} />
            ))}
          </linearGradient>
        ))}
        <linearGradient id="temp-key">
          {hi.map((v, m) => (
            <stop key={m} offset={m / 11} stopColor={tempColor(v)} />
          ))}
        </linearGradient>
        <Header props={props} title={txt(props, "pageTitle")} />
        <Card x={120} y={128} w={1680} h={770} />
        <Label x={164} y={186} size={32} weight={800}>
          {txt(props, "chartTitle")}
        </Label>
        <g transform="translate(1140 0)" strokeLinecap="round">
          <rect x={0} y={173} width={44} height={6} rx={3} fill="url(#temp-key)" />
          <Label x={56} y={185} size={26} color={MUTED}>
            {txt(props, "highName")}
          </Label>
          <path d="M230 176h44" stroke={ICE} strokeWidth={4} opacity={0.8} />
          <Label x={286} y={185} size={26} color={MUTED}>
            {txt(props, "lowName")}
          </Label>
        </g>
        {ticks.map(v => (
          <g key={v}>
            <path
              d={`M${P.x0} ${yOf(v)}H${P.x1}`}
              stroke={v ? GRID : "rgba(159,212,255,.45)"}
              strokeWidth={v ? 2 : 3}
              strokeDasharray={v ? undefined : "10 8"}
            />
            <Label x={P.x0 - 18} y={yOf(v) + 8} size={24} color={FAINT} anchor="end">
              {`${trim(v)}°`}
            </Label>
          </g>
        ))}
        {hi.map((_, m) => (
          <Label key={m} x={xOf(m)} y={P.y1 + 44} size={24} color={m === head && t < s2 ? INK : FAINT} anchor="middle">
            {monthName(props, m + 1)}
          </Label>
        ))}
        {best.map((m, i) => {
          const q = sm(sinceBest[i] / 0.45)
          // The height and the upper edge change together, so the foot stays 6 below the axis and
          // the column grows upwards to 566.
          const height = (P.y1 - P.y0 + 12) * out3(q)
          return (
            <g key={m} opacity={q}>
              <rect
                x={xOf(m) - 50}
                y={P.y1 + 6 - height}
                width={100}
                height={height}
                rx={18}
                fill="rgba(255,199,122,.13)"
                stroke="rgba(255,199,122,.55)"
                strokeWidth={2}
              />
            </g>
          )
        })}
        <g
          fill="none"
          stroke="#dfe9ff"
          strokeWidth={3}
          strokeLinecap="round"
          strokeDasharray="4 10"
          opacity={0.4 * (1 - sm((t - s2) / 0.6))}
        >
          <path d={linePath(high, 11)} />
          <path d={linePath(low, 11)} />
        </g>
        <path d={band} fill="url(#temp-band)" opacity={0.42} />
        <g fill="none" strokeLinecap="round" strokeLinejoin="round">
          <path d={linePath(high, k)} stroke="url(#temp-high)" strokeWidth={7} />
          <path d={linePath(low, k)} stroke="url(#temp-low)" strokeWidth={5} opacity={0.9} />
        </g>
        {hi.map((v, m) => {
          // A month's dots and figures begin to show when the line is 0.6 of a month away and are
          // full when it arrives: at k = 2.7, month 3 is at one half.
          const q = sm((k - m + 0.6) / 0.6)
          if (!q) return null
          return (
            <g key={m} opacity={q * (best.includes(m) ? 1 : 1 - 0.45 * anyBest)}>
              <circle cx={xOf(m)} cy={yOf(v)} r={7} fill={SKY1} stroke={tempColor(v)} strokeWidth={4} />
              <circle cx={xOf(m)} cy={yOf(lo[m])} r={6} fill={SKY1} stroke={tempColor(lo[m])} strokeWidth={3} />
              <Label x={xOf(m)} y={yOf(v) - 20} size={24} weight={800} color={tempColor(v)} anchor="middle">
                {trim(v)}
              </Label>
              <Label x={xOf(m)} y={yOf(lo[m]) + 36} size={22} color={MUTED} anchor="middle">
                {trim(lo[m])}
              </Label>
            </g>
          )
        })}
        {best.map((m, i) => {
          // The same timing as the column behind it, so both arrive together.
          const q = sm(sinceBest[i] / 0.45)
          return (
            <Chip
              key={m}
              x={xOf(m)}
              y={(yOf(hi[m]) + yOf(lo[m])) / 2}
              text={`${trim(hi[m])}° / ${trim(lo[m])}°`}
              size={26}
              color={SKY0}
              bg="#ffc77a"
              opacity={q}
              scale={outBack(q)}
            />
          )
        })}
        {t < s2 && <circle cx={tipX} cy={tipY} r={11} fill={tint} stroke="#fff" strokeWidth={4} />}
        <g opacity={sm(coldK / 0.3)}>
          {mark(low[coldest], coldK, ICE)}
          <Chip
            {...beside(coldest, 26)}
            y={Math.min(P.y1 - 26, low[coldest][1] + 50)}
            text={named("coldText", coldest, lo[coldest])}
            color={SKY0}
            bg={ICE}
            scale={outBack(coldK)}
          />
        </g>
        <g opacity={sm(hotK / 0.3)}>
          {mark(high[hottest], hotK, HOT)}
          <Chip
            {...beside(hottest, 20)}
            y={high[hottest][1] - 82}
            text={named("hotText", hottest, hi[hottest])}
            color="#fff"
            bg={HOT}
            scale={outBack(hotK)}
          />
        </g>
        <SourceNote props={props} x={164} y={878} />
      </Svg>
    </Page>
  )
}
