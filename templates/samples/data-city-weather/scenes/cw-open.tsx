// The film's frame: the year as a ring of days with a question, the title over the city, and the months to come in.

export const meta = {
  params: {
    part: "hook、title 或 recap",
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
    cityShort: { label: "城市简称", type: "text", default: "云澜", maxLength: 6, help: "代替文字里的 {city}" },
    year: { label: "年份", type: "number", default: 2025, help: "决定一年有几天，并代替 {year}" },
    hotByMonth: {
      label: "每月热天数",
      type: "list",
      item: "number",
      default: [0, 0, 0, 0, 5, 19, 31, 29, 16, 0, 0, 0],
      min: 12,
      max: 12,
    },
    freezeByMonth: {
      label: "每月冰冻天数",
      type: "list",
      item: "number",
      default: [10, 4, 0, 0, 0, 0, 0, 0, 0, 0, 0, 6],
      min: 12,
      max: 12,
    },
    ringTitle: { label: "圆环标题", type: "text", default: "{city} {year}", maxLength: 14 },
    hotLabel: { label: "热天的名称", type: "text", default: "热天", maxLength: 8 },
    hotRule: { label: "热天的标准", type: "text", default: "最高 ≥ 28°C", maxLength: 12 },
    freezeLabel: { label: "冰冻天的名称", type: "text", default: "冰冻天", maxLength: 8 },
    freezeRule: { label: "冰冻天的标准", type: "text", default: "最低 ≤ 0°C", maxLength: 12 },
    restLabel: {
      label: "剩下的天数",
      type: "text",
      default: "剩下 {n} 天，哪两个月最舒服？",
      maxLength: 18,
      help: "{n} 是剩下的天数",
    },
    hotCue: { label: "热天卡点词", type: "text", default: "一百天", maxLength: 8 },
    freezeCue: { label: "冰冻天卡点词", type: "text", default: "二十天", maxLength: 8 },
    restCue: { label: "剩下天数卡点词", type: "text", default: "二百四十五天", maxLength: 8 },
    ringNote: { label: "圆环说明", type: "text", default: "一点为一天，按每月天数排列", maxLength: 20 },
    title1: { label: "片名", type: "text", default: "{city}的一年", maxLength: 10 },
    subtitle: { label: "副标题", type: "text", default: "{year} 天气年报", maxLength: 14 },
    footnote: {
      label: "小字说明",
      type: "text",
      default: "城市是虚构的，数据是示例，画面由代码画出",
      maxLength: 30,
    },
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
    rainMm: {
      label: "每月降水量（毫米）",
      type: "list",
      item: "number",
      default: [52, 68, 104, 88, 136, 246, 212, 168, 104, 72, 76, 44],
      min: 12,
      max: 12,
    },
    sunnyByMonth: {
      label: "每月晴天数",
      type: "list",
      item: "number",
      default: [11, 9, 9, 14, 12, 5, 10, 12, 13, 16, 12, 12],
      min: 12,
      max: 12,
    },
    bestMonths: { label: "推荐的月份", type: "list", item: "number", default: [4, 10], min: 1, max: 3 },
    bestCues: { label: "推荐月份卡点词", type: "list", default: ["四月", "十月"], min: 1, max: 3, maxLength: 6 },
    closing: {
      label: "结尾大字",
      type: "text",
      default: "想来{city}，就选{months}",
      maxLength: 20,
      help: "{months} 是推荐的月份",
    },
    closingSub: { label: "结尾小字", type: "text", default: "不冷不热 · 晴天最多 · 雨水不多", maxLength: 18 },
    factNames: {
      label: "四个数的名称",
      type: "list",
      default: ["白天", "夜里", "晴天", "降水"],
      min: 4,
      max: 4,
      maxLength: 6,
    },
    sunUnit: { label: "晴天数的单位", type: "text", default: "天/月", maxLength: 4 },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The design space is 1920 by 1080 units. Coordinates and sizes below are written in it, and
 * `Stage` alone converts them to the real frame size.
 */
const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first, slow at the end: halfway through it has already reached 0.875. The clamp makes
 * it hold 0 before its time and 1 after, so callers may pass raw time differences.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * `p` is not clamped here, so a share outside 0 to 1 runs past `a` or `b`. Callers that need a
 * limit clamp first.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
function outBack(v: number, c = 1.5): number {
  // Runs from -1 to 0. The curve starts at 1 - 2.5 + 1.5 = 0, peaks at 1.08 when `v` is 0.6
  // (`left` is -0.4), and ends at exactly 1.
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // The smaller of the two ramps wins, so a scene shorter than both fades together still dims
  // smoothly. At `t` = 0 the result is `least`, and from `a` seconds on the first ramp no longer
  // holds it down.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

/** Looks like chance, and is the same in every frame. */
function hash(n: number): number {
  // Depends on nothing but `n`, so frames that are drawn alone or out of order agree on stars and
  // houses.
  const v = Math.sin(127.1 * n + 311.7) * 43758.5453
  // Subtracting the floor, rather than cutting off the whole part, keeps the result from 0 up to
  // just under 1 for negative sines too.
  return v - Math.floor(v)
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string is still a string and is kept, which is how a label can be switched off. A
  // missing value or one of another type gives way to the default.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  // `Number(null)` and `Number("")` are both 0, so these two must be ruled out before the
  // conversion or an unset field would count as a real zero.
  const isNumber = (value: unknown) => value != null && value !== "" && Number.isFinite(Number(value))
  // Takes the first usable one of the given value, the default and 0. Figures typed as text, such
  // as "2024", are accepted.
  return Number([params[key], defaultOf(key)].find(isNumber) ?? 0)
}

/**
 * Items arrive as numbers or as text, depending on the param. Turning them all into strings gives
 * `nums` and `cues` one form to parse.
 */
const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // Anything that is not an array is dropped before the search, so a single string given for a
  // list falls through to the default.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

function defaultOf(key: string): unknown {
  // The wider type lets a computed key index the params. An unknown key then gives undefined
  // instead of a type error.
  const params: Record<string, unknown> = meta.params
  // `part` is declared as a plain string, not an object, so it has no `default` and yields
  // undefined here. `txt` turns that into an empty string.
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

/**
 * Sentences and cue phrases are compared in this form, so line breaks and spaces added to either
 * do not lose a beat. Punctuation still counts.
 */
const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

/**
 * `lead` is used for sentences without a measured one. `stored` brings a word from the `voiceCues`
 * table into the form that is compared with the squashed phrase.
 */
type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  // `spoken` is worked out once per sentence, because it serves both as the key into the tables
  // and as the text that is searched.
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // "0.4|sentence" splits into seconds and sentence, and is reversed so that the sentence becomes
  // the key of the map. If a sentence is listed twice, the later entry wins.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  // The second at which the voice sets in, on the scene's clock: the start of the sentence plus
  // its measured lead, or plus `lead` when there is no readable measurement.
  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  // Tries three sources from exact to rough: the measured table, the timed words of the sentence,
  // then an estimate from the position in the text. `fallback` is returned when the phrase is
  // empty or in no sentence.
  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    // Every string includes the empty one, so without this line an empty cue would land in the
    // first sentence instead of on its fallback.
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      // Word and sentence must both match in full. That is what retires a measurement once its
      // sentence has been reworded.
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      // Measured seconds count from the start of the sentence: a cue at 1.2 in a sentence that
      // starts at 3 lands on 4.2.
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    // The first sentence that contains the phrase is taken, so a phrase that is said twice lands
    // on its earlier mention.
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    // Counted in whole characters through the spread, not in UTF-16 units, to agree with the
    // character counts below.
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    // Finds the first word that ends after the phrase begins, so a phrase that starts inside a
    // word takes that word's time. With words at 0 and 2, both two long, index 3 picks the second,
    // since 2 + 2 > 3.
    const word = words?.find(one => one.index + [...one.text].length > index)
    // Without timed words, all characters are taken to last equally long. A phrase 6 characters
    // into a sentence of 12, voiced from 0.4 to 4.4 s, is put at 2.4 s.
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  // All times handed out are seconds from the start of the scene, so scenes can subtract them from
  // `t` directly.
  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    // When the voice sets in on sentence `i`, counted from 0. The first timed word is preferred to
    // the measured or assumed lead.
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
  // Yields exactly `count` fields, with "" for missing ones. With a count of 3, "1.2|word|a|b"
  // gives "1.2", "word" and "a|b".
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The smaller ratio makes the whole stage fit. A frame of 1080 by 1920 gives 0.5625, so the
  // stage becomes 1080 by 607.5 and the outer box fills the rest with `background`.
  const fit = Math.min(width / W, height / H)
  // The shift comes before the scale so that it is in frame pixels, half of the space left over on
  // each axis. The sum is right only with the transform origin in the top left corner.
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
 * The view box equals the size of the layer, so one SVG unit is one stage pixel and drawings line
 * up with the HTML layers beside them.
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
  // Works in shares of the font size: three Chinese characters at size 30 come to 3 × 1.02 × 30 =
  // 91.8. Nothing is measured, so layouts built on it need some slack for unusual fonts.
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

/**
 * `y` is the baseline of the text, not its middle, which is why callers add about a third of the
 * font size to centre it on something.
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
  // The pill's width in font sizes: its text plus 1.1 for the padding at both ends. Being free of
  // the size, it lets the next line solve for the size that fits.
  const letters = textWidth(text, 1) + 1.1
  // The remaining-days text with 245 in it needs about 16.3 font sizes. A room of 510 would allow
  // about 31, so the wanted 30 stays; a longer text would shrink together with its pill.
  const size = Math.min(rest.size ?? 28, room / letters)
  const [w, h] = [letters * size, 1.6 * size]
  // Turns the anchor into the pill's centre: with "start", `x` is the left edge and the centre
  // lies half a width to the right. Drawing round the centre lets `scale` grow the pill in place.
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
function Reveal({ text, p, style }: { text: string; p: number; style?: CSSProperties }) {
  // Splitting with the spread keeps characters outside the basic plane whole, where an index into
  // the string would cut them in half.
  const characters = [...text]
  return (
    <span style={style}>
      {characters.map((character, i) => {
        // Each character takes one unit of a run that is `length` + 3 units long, and starts one
        // unit after its neighbour. With 5 characters the last is done at `p` = 5/8, and the
        // remaining 3 units are rest.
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
function Headline({ props, mark, name, title, opacity }: HeadlineProps) {
  const [period, tag] = [txt(props, "period"), txt(props, "sampleTag")]
  // The texts follow one another by estimated width, since SVG does not flow them. A name of three
  // Chinese characters puts the period at 160 + 91.8 + 18 = 269.8.
  const periodX = 160 + textWidth(name, 30) + 18
  // The badge is fixed at its right edge, 1824, and grows to the left with its text. The extra 56
  // hold the dot and the padding, so the box, the dot and this width must be changed together.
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
/**
 * The three sky colours run from the top of the frame down to the horizon. `Sky` mixes its tint
 * into the last one, so all three must stay six-digit hex.
 */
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
const HEAT = "#ff8a4c"

/**
 * `Chip` and `Headline` stand above these constants but read them only when called, after the
 * module has loaded. Using them up there at module level would throw.
 */
const CHIP = { color: INK, bg: "rgba(255,255,255,.12)" }
const TAG = { bg: "rgba(255,201,77,.12)", edge: "#e8b84a", dot: SUN, text: "#ffd877" }
/**
 * The keys are the same strings that `WeatherIcon` compares its `type` with. A type that is not
 * listed is drawn in `MUTED`.
 */
const TYPE_COLOR: Record<string, string> = { 晴: SUN, 阴: CLOUD, 雨: RAIN, 雪: SNOW }

// Colours

const hex = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

/**
 * Both colours must be written as "#rrggbb", because `hex` reads fixed pairs of digits. The share
 * is clamped, so a channel cannot leave the range between its two ends.
 */
function mixColor(a: string, b: string, p: number): string {
  const to = hex(b)
  const channels = hex(a).map((from, i) => Math.round(mix(from, to[i], clamp(p))))
  // The padding keeps a small channel two digits long: 5 becomes "05". Without it the colour
  // string would be too short to read back.
  return `#${channels.map(channel => channel.toString(16).padStart(2, "0")).join("")}`
}

/**
 * The array of channels turns into text with commas between them: "#ffc94d" at 0.5 gives
 * "rgba(255,201,77,0.5)".
 */
const rgba = (color: string, alpha: number) => `rgba(${hex(color)},${alpha})`

/**
 * Must stay in rising order, as `tempColor` searches for the first stop that is not below the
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
  // Covers both ends at once. At or below the first stop the index is 0 and gives the first
  // colour; above the last stop nothing is found, and `at(-1)` gives the last colour.
  if (above < 1) return TEMP_STOPS.at(above)![1]
  // The stop found and the one before it enclose the temperature. 21 °C lies between 18 and 24, so
  // the share is 3 / 6 and the two colours mix evenly.
  const [[from, cold], [to, warm]] = TEMP_STOPS.slice(above - 1, above + 1)
  return mixColor(cold, warm, (celsius - from) / (to - from))
}

// Numbers and months

function nums(props: SceneInput, key: string): number[] {
  // Accepts figures as people type them: "1,200" becomes 1200, and a typographic minus becomes one
  // that `Number` can read.
  const numbers = list(props, key).map(item => Number(item.replace(/[,\s]/g, "").replace("−", "-")))
  return numbers.filter(Number.isFinite)
}

/**
 * Gives exactly twelve values whatever the param holds: short lists are filled up with zeros and
 * long ones cut, so indexing by month cannot miss.
 */
const months12 = (props: SceneInput, key: string) => [...nums(props, key), ...Array(12).fill(0)].slice(0, 12)

/** Months that a param names from 1 to 12, counted from 0. */
const monthsOf = (props: SceneInput, key: string) =>
  nums(props, key)
    .map(month => Math.round(month) - 1)
    .filter(month => month >= 0 && month < 12)

/**
 * Rounds first and then drops idle zeros: 21.46 becomes "21.5" and 8 stays "8". The minus sign is
 * the typographic one that `nums` can read back.
 */
const trim = (v: number, digits = 1) => String(Number(v.toFixed(digits))).replace("-", "−")

/**
 * Takes the month from 1 to 12, while arrays and `monthsOf` count from 0, so callers add 1. An
 * empty format falls back to the plain number with its character.
 */
const monthName = (props: SceneInput, month: number) =>
  txt(props, "monthFormat").replace("{m}", String(month)) || `${month}月`

function monthDays(year: number): number[] {
  // 2024 and 2000 are leap years, 2025 and 1900 are not. The answer decides how many dots the ring
  // has.
  const isLeap = (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0
  return [31, isLeap ? 29 : 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31]
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/**
 * On which days of the year so many special days of each month lie: round the middle of the season in which there are
 * most. Days count from 0 on 1 January.
 */
function placeDays(counts: readonly number[], lengths: readonly number[]): Set<number> {
  const year = sum(lengths)
  const months = lengths.map((length, m) => {
    const first = sum(lengths.slice(0, m))
    // The count is rounded and held between 0 and the length of the month, so the days placed
    // below cannot spill into the next month.
    return {
      first,
      length,
      count: clamp(Math.round(counts[m]), 0, length),
      angle: (2 * Math.PI * (first + length / 2)) / year,
    }
  })
  // Treats the year as a circle and adds up the months as arrows, as long as their counts. A plain
  // average of December and January would fall in midsummer; the arrows point to the turn of the
  // year.
  const towards = (axis: (angle: number) => number) => sum(months.map(({ angle }, m) => counts[m] * axis(angle)))
  // With all counts at zero the angle comes out as 0, which has no effect because there are no
  // days to place.
  const centre = Math.atan2(towards(Math.sin), towards(Math.cos))
  const days = months.flatMap(({ first, length, count, angle }) => {
    // Brings the distance into the range from -π to π, so that December counts as shortly before a
    // centre in January and not as most of a year after it.
    const away = Math.atan2(Math.sin(angle - centre), Math.cos(angle - centre))
    const free = length - count
    const isMiddle = Math.abs(away) < (Math.PI * length) / year
    // A month before the centre puts its days at its end, one after it at its start, and the one
    // around it in its middle, so the season holds together. With the default freezing counts,
    // December takes days 359 to 364, January 10 to 19 and February 31 to 34.
    const start = first + (isMiddle ? Math.floor(free / 2) : away < 0 ? free : 0)
    return Array.from({ length: count }, (_, i) => start + i)
  })
  // The set keeps the order of the calendar, from January to December. `Hook` turns it into an
  // array and uses that order to light the dots one after another.
  return new Set(days)
}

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
  // At the default glow of 0.45 the horizon takes 42 % of the tint, and a weaker glow takes
  // proportionally less. The band and the light above it therefore fade together.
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
            // The speed and the phase differ from star to star, so they do not pulse in step. The
            // frame number drives it rather than a clock, which keeps renders repeatable.
            const twinkle = 0.5 + 0.5 * Math.sin((frame / 30) * (0.6 + hash(i + 7)) + i)
            // Stars lose their twinkle towards the lower limit of their zone and end at a faint
            // 0.08, so the field has no visible edge.
            const opacity = 0.08 + 0.18 * twinkle * (1 - y / starY)
            return <circle key={i} cx={hash(i) * W} cy={y} r={1 + 1.6 * hash(i + 3)} fill="#dfe9ff" opacity={opacity} />
          })}
        </Svg>
      )}
    </>
  )
}

function CityMark({ x, y, s = 46 }: { x: number; y: number; s?: number }) {
  // Drawn in a square of one unit, so `s` is simply its side in stage units and `x`, `y` its top
  // left corner.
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
  // From back to front: a shadow 8 units lower, the glass face, and a thin light line. The line is
  // shortened by `r` on both sides so that it does not stick out over the round corners.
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
  // Repeats one line round the icon's centre. Eight turns of 45° make the sun's rays, and three
  // lines through the centre at 60° make a star with six arms.
  const turns = (count: number, step: number, from: number, to: number) =>
    Array.from({ length: count }, (_, i) => <path key={i} d={`M${from} 0H${to}`} transform={`rotate(${step * i})`} />)
  // Shapes are drawn about one unit wide and scaled by `s`, strokes included: at 40 a stroke of
  // 0.07 is 2.8 units thick.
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

/** The words of the film's language that no param holds. */
const WORDS = { days: "天", summary: "小结", and: "和" }

/**
 * Centre and radius of the ring of days. Ticks, month names, figures and the pill are all placed
 * relative to these, so the whole group moves with them.
 */
const RCX = 960
const RCY = 512
const RR = 330

/**
 * Replaces every {city} and {year} in a param's text. Other placeholders, such as {months}, pass
 * through for the caller to fill.
 */
const fillCity = (props: SceneInput, key: string) =>
  txt(props, key)
    .replaceAll("{city}", txt(props, "cityShort"))
    .replaceAll("{year}", String(num(props, "year")))

function Hook(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  // The three parts hang on the first three sentences. Without narration they start at 0.4, 3.4
  // and 6.4 s, each fallback building on the start before it.
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 3)
  const s2 = start(2, s1 + 3)
  const hotT = at(txt(props, "hotCue"), s0 + 1.2)
  // Progress of the hot days from 0 to 1. It begins 0.1 s before the spoken cue, so the change is
  // already visible on the word; the other two beats do the same.
  const hotK = clamp((t - hotT + 0.1) / 0.9)
  const freezeK = clamp((t - at(txt(props, "freezeCue"), s1 + 1.4) + 0.1) / 0.7)
  const restK = clamp((t - at(txt(props, "restCue"), s2 + 0.6) + 0.1) / 0.6)
  // Begins 0.4 s before the third sentence and dims the coloured days by up to 35 %, which hands
  // the attention to the days that are left.
  const recede = sm((t - s2 + 0.4) / 0.5)
  // The ring draws itself in 0.8 to 1.6 s, depending on how soon the hot days come. With a cue at
  // 1.6 s it takes 1.3 s and is complete at 1.35, before the first dot heats up at 1.5.
  const sweep = clamp((t - 0.05) / Math.max(0.8, Math.min(1.6, hotT - 0.3)))

  const lengths = monthDays(num(props, "year"))
  const year = sum(lengths)
  const hot = [...placeDays(months12(props, "hotByMonth"), lengths)]
  // A day placed in both seasons stays hot. Each day then has one colour, and the subtraction
  // below does not take it off twice.
  const freezing = [...placeDays(months12(props, "freezeByMonth"), lengths)].filter(day => !hot.includes(day))
  // With the defaults: 365 - 100 - 20 = 245. The figure comes from the dots drawn, so it agrees
  // with the ring even after counts were rounded or cut.
  const rest = year - hot.length - freezing.length
  // The figure is final at `k` = 0.8, a little before its beat ends. Halfway there, at 0.4, a
  // count of 100 shows 88.
  const roll = (count: number, k: number) => Math.round(count * out3(k / 0.8))

  // Taking off a quarter turn puts 1 January at the top, and since `y` points down the year runs
  // clockwise. The result is named `cx` and `cy` so that it can be spread straight onto a circle.
  const onRing = (day: number, radius: number) => {
    const angle = 2 * Math.PI * (day / year - 0.25)
    return { cx: RCX + radius * Math.cos(angle), cy: RCY + radius * Math.sin(angle) }
  }

  const dotOf = (day: number) => {
    // A wave over the year, 0 at day 15 and 1 half a year later. It gives unlit dots a hint of
    // winter or summer before any count appears.
    const warm = 0.5 - 0.5 * Math.cos((2 * Math.PI * (day - 15)) / year)
    const base = mixColor("#6f8fc4", "#c99a7a", warm)
    for (const [days, strength, color] of [
      [hot, hotK, HEAT],
      [freezing, freezeK, ICE],
    ] as const) {
      const rank = days.indexOf(day)
      if (rank < 0) continue
      // The days light up one after another. The first is full at a strength of 0.625, while the
      // last begins at 0.375 and is full at 1. The lower limit of 1 avoids dividing by zero when
      // there is a single day.
      const k = sm(1.6 * strength - (0.6 * rank) / Math.max(1, days.length - 1))
      return { r: mix(6, 10, k), fill: mixColor(base, color, k), opacity: mix(0.55, 1, k) * (1 - 0.35 * recede) }
    }
    // Multiplying by 37 and taking the remainder scatters the delays, so the remaining days light
    // up all over the ring and not in a sweep. At `restK` = 1 even the latest one is full.
    const k = sm(1.4 * restK - (0.4 * ((37 * day) % year)) / year)
    return { r: mix(6, 7.5, k), fill: mixColor(base, "#e6eeff", 0.8 * k), opacity: mix(0.55, 0.95, k) }
  }

  // `name` is the start of two param keys: "hot" reads `hotLabel` and `hotRule`. Renaming those
  // params breaks the lookup without a type error.
  const block = (dx: number, k: number, count: number, color: string, name: string) => (
    <g opacity={sm(k / 0.25)} transform={`translate(${RCX + dx} ${RCY + 16 * (1 - out3(k))})`}>
      <Label x={0} y={30} size={112} weight={900} color={color} anchor="middle">
        {roll(count, k)}
      </Label>
      <Label x={0} y={78} weight={800} anchor="middle">
        {txt(props, `${name}Label`)}
      </Label>
      <Label x={0} y={114} size={24} color={MUTED} anchor="middle">
        {txt(props, `${name}Rule`)}
      </Label>
    </g>
  )

  // The sky warms by up to 55 % with the hot days, then cools back to 22 % when the freezing ones
  // appear.
  const tint = mixColor("#3d6db5", "#ff8a4c", 0.55 * sm(hotK) * (1 - 0.6 * sm(freezeK)))
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Sky tint={tint} glow={0.4} frame={props.frame} />
      <Svg>
        <Skyline rise={() => LOW} lit={0.22} />
        <Header props={props} />
        {lengths.map((length, m) => {
          const first = sum(lengths.slice(0, m))
          // The tick stands on the first day of its month and crosses the ring from 26 units
          // inside to 24 outside. The name stands further out, over the middle of the month.
          const [from, to] = [onRing(first, RR - 26), onRing(first, RR + 24)]
          const name = onRing(first + length / 2, RR + 52)
          return (
            <g key={m} opacity={sm((sweep - m / 12) * 6)}>
              <line x1={from.cx} y1={from.cy} x2={to.cx} y2={to.cy} stroke={GRID} strokeWidth={2} />
              <Label x={name.cx} y={name.cy + 9} size={24} color={MUTED} anchor="middle">
                {monthName(props, m + 1)}
              </Label>
            </g>
          )
        })}
        {Array.from({ length: year }, (_, day) => {
          // Each dot grows while the sweep passes 24 days. The run is 24 days longer than the year
          // so that the last dots are also full size when `sweep` reaches 1.
          const show = sm((sweep * (year + 24) - day) / 24)
          if (!show) return null
          // The radius is taken out because it has to be multiplied by `show`; fill and opacity go
          // to the circle as they are.
          const { r, ...look } = dotOf(day)
          // The half day puts a dot in the middle of its slot, so the tick of a month falls
          // between two dots and not on one.
          return <circle key={day} {...onRing(day + 0.5, RR)} r={r * show} {...look} />
        })}
        {(
          [
            [hot, hotK, HEAT],
            [freezing, freezeK, ICE],
          ] as const
        ).map(([days, k, color]) => (
          <g key={color} fill={color} opacity={0.9 * sm(2 * k)}>
            {k > 0 && days.map(day => <circle key={day} {...onRing(day + 0.5, RR + 22)} r={2.4} />)}
          </g>
        ))}
        <Label x={RCX} y={RCY - 150} color={MUTED} anchor="middle" opacity={sm((t - 0.2) / 0.5)}>
          {fillCity(props, "ringTitle")}
        </Label>
        <Label x={RCX} y={RCY - 104} size={24} color={FAINT} anchor="middle" opacity={sm((t - 0.4) / 0.5)}>
          {`${year} ${WORDS.days}`}
        </Label>
        {block(-150, hotK, hot.length, HEAT, "hot")}
        {block(150, freezeK, freezing.length, ICE, "freeze")}
        <path d={`M${RCX} ${RCY - 50}v160`} stroke={GRID} strokeWidth={2} opacity={sm(freezeK / 0.3)} />
        <Chip
          x={RCX}
          y={RCY + 180}
          text={txt(props, "restLabel").replace("{n}", String(roll(rest, restK)))}
          size={30}
          color={SKY0}
          bg="#e6eeff"
          opacity={sm(restK / 0.3)}
          scale={outBack(restK)}
          room={510}
        />
        <Label x={1824} y={900} size={22} color={FAINT} anchor="end" opacity={0.9 * sm((t - 0.8) / 0.6)}>
          {txt(props, "ringNote")}
        </Label>
      </Svg>
    </Page>
  )
}

/** The same houses in every frame; each has a grid of windows. */
function houses() {
  const row = []
  // Houses are added from the left until the next would start at 1900 or beyond. How many there
  // are depends on their widths, and `i` picks the random values of each.
  for (let i = 0, x = 40; x < 1900; i++) {
    const w = 50 + 90 * hash(i)
    // Heights run from 70 to 220, with an occasional house that may reach 330. The different
    // offsets into `hash` keep width, height and gap independent of each other.
    row.push({ x, w, h: 70 + hash(i + 50) * (hash(i + 9) > 0.82 ? 260 : 150) })
    x += w + 6 + 10 * hash(i + 3)
  }
  return row
}

/** `rise` says how much of a house stands above the lower edge, and `lit` how many windows are bright. */
function Skyline({ rise, lit }: { rise: (i: number) => number; lit: number }) {
  return houses().map(({ x, w, h }, i) => {
    const columns = Math.max(1, Math.floor(w / 30))
    // One window per 30 units of width and 34 of height, counted over `h` alone, so the extra 120
    // units at the foot of the house stay dark.
    const windows = Array.from({ length: columns * Math.floor(h / 34) }, (_, j) => j)
    // Each window has a fixed threshold, so when `lit` rises more windows light up and none of the
    // bright ones goes out.
    const bright = windows.filter(j => hash(31 * i + j) < lit)
    // The house slides up from behind the lower edge. With `h` at 200 and a rise of 0.3, 96 of its
    // 320 units show; at 1 its foot stands exactly on the edge.
    return (
      <g key={i} transform={`translate(${x} ${H - (h + 120) * rise(i)})`}>
        <rect width={w} height={h + 120} fill="#0a1428" opacity={0.92} />
        <g fill="#ffd98a" opacity={0.55 * rise(i)}>
          {bright.map(j => (
            <rect key={j} x={10 + 30 * (j % columns)} y={14 + 34 * Math.floor(j / columns)} width={12} height={16} />
          ))}
        </g>
      </g>
    )
  })
}

/** The city lies low behind the question, and rises under its name. */
const LOW = 0.3

function Title(props: SceneInput) {
  const { t, dur } = cues(props)
  // Title, subtitle and small print overlap as they come in, from 0.05, 0.45 and 0.8 s. These
  // times are fixed and do not follow the narration.
  const [a, b, c] = [sm((t - 0.05) / 0.6), sm((t - 0.45) / 0.5), sm((t - 0.8) / 0.5)]
  // The sun's journey ends 0.2 s before the scene does, so that it rests before the cut, and it
  // takes at least a second in a very short scene.
  const p = clamp(t / Math.max(1, dur - 0.2))
  // The angle falls from 0.85π to 0.15π, which moves the sun from the left over the top to the
  // right.
  const angle = Math.PI * (0.85 - 0.7 * out3(p))
  // Uses the same centre and radii, 820 and 330 round (960, 1010), as the dashed arc below. Change
  // both together or the sun leaves its track. It starts near (229, 860) and is highest at 680.
  const sun = {
    cx: 960 + 820 * Math.cos(angle),
    cy: 1010 - 330 * Math.sin(angle),
    fill: mixColor("#bcd8ff", "#ffb35c", out3(p)),
  }
  const wash = "linear-gradient(90deg, rgba(122,168,255,.16), transparent 45%, rgba(255,138,76,.16))"
  // The order of the layers matters: the houses are drawn after the sun and hide it where they
  // overlap, and the texts lie on top of everything. Houses start to rise up to 0.24 s apart, by
  // their number modulo 7.
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Sky tint={mixColor("#4f86d8", "#ff8a4c", out3(p))} glow={0.55} frame={props.frame} />
      <div style={{ ...FILL, background: wash }} />
      <Svg>
        <Header props={props} />
        <path
          d="M140 1010A820 330 0 0 1 1780 1010"
          fill="none"
          stroke="rgba(255,255,255,.12)"
          strokeWidth={2}
          strokeDasharray="4 12"
          opacity={a}
        />
        <circle {...sun} r={70} opacity={0.16 * a} />
        <circle {...sun} r={38} opacity={a} />
        <Skyline rise={i => mix(LOW, 1, out3((t - 0.05 - 0.04 * (i % 7)) / 0.6))} lit={0.22 + 0.25 * p} />
      </Svg>
      <div style={{ ...FILL, top: 300, textAlign: "center" }}>
        <Reveal
          text={fillCity(props, "title1")}
          p={a}
          style={{ display: "block", fontSize: 140, fontWeight: 900, letterSpacing: 10, lineHeight: 1.1 }}
        />
        <div style={{ marginTop: 28, fontSize: 56, fontWeight: 800, color: "#ffc77a", letterSpacing: 6, opacity: b }}>
          {fillCity(props, "subtitle")}
        </div>
        <div style={{ marginTop: 30, fontSize: 26, color: MUTED, letterSpacing: 2, opacity: c }}>
          {txt(props, "footnote")}
        </div>
      </div>
    </Page>
  )
}

function rangeText(values: readonly number[], unit: string): string {
  // Needs at least one value, as the extremes of an empty list are infinite. `Recap` asks for
  // ranges only when there are recommended months.
  const [least, most] = [Math.min(...values), Math.max(...values)]
  // Highs of 21 and 22 give "21–22°C", and two equal values give a single figure.
  return `${trim(least)}${least === most ? "" : `–${trim(most)}`}${unit}`
}

function Recap(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 3.2)
  // The names on the left must stay in the order of the keys on the right.
  const [hi, lo, rain, sunny] = ["tempHigh", "tempLow", "rainMm", "sunnyByMonth"].map(key => months12(props, key))
  const best = monthsOf(props, "bestMonths")
  const cuesOfBest = list(props, "bestCues")
  // Cues belong to months by position. A month without a cue passes an empty phrase, and `at` then
  // returns the fallback, 0.8 s after that of the month before.
  const lit = best.map((_, i) => sm((t - at(cuesOfBest[i] ?? "", s0 + 1.2 + 0.8 * i) + 0.1) / 0.4))
  // The leading 0 covers an empty list, for which `Math.max` would give minus infinity and spoil
  // the opacities and colours built on it.
  const anyBest = Math.max(0, ...lit)

  const names = list(props, "factNames")
  const of = (values: readonly number[]) => best.map(m => values[m])
  // The order of the rows must match `factNames`: day, night, sunny days, rain. With no valid
  // month there are no boxes at all.
  const facts = best.length
    ? [
        [rangeText(of(hi), "°C"), tempColor(Math.max(...of(hi)))],
        [rangeText(of(lo), "°C"), tempColor(Math.min(...of(lo)))],
        [rangeText(of(sunny), ` ${txt(props, "sunUnit")}`), SUN],
        [rangeText(of(rain), " mm"), RAIN],
      ]
    : []

  // Spreads twelve tiles of 122 units over 1620, which leaves about 14.2 between neighbours.
  const gap = (1620 - 12 * 122) / 11
  // One scale for all twelve tiles, so their bars can be compared. It takes in at least 0 to 30 °C
  // plus 2 on either side; the default data give -2 to 35.
  const [least, most] = [Math.min(...lo, 0) - 2, Math.max(...hi, 30) + 2]
  const subK = sm((t - s1 + 0.1) / 0.5)
  const months = best.map(m => monthName(props, m + 1)).join(WORDS.and)
  // {months} is filled last, with names already in the chosen format: the default months 4 and 10
  // are joined by the word for "and".
  const closing = fillCity(props, "closing").replace("{months}", months)

  const tile = (m: number) => {
    const k = out3((t - 0.05 - 0.05 * m) / 0.45)
    // For a month that is not recommended `indexOf` gives -1, and reading that place gives
    // undefined, hence the 0.
    const light = lit[best.indexOf(m)] ?? 0
    const x = 150 + m * (122 + gap)
    // A tile climbs 30 units as it appears. A recommended one is later lifted by another 18 and
    // overshoots slightly on the way; everything inside hangs on `top` and moves along.
    const top = 150 + 30 * (1 - k) - 18 * outBack(light)
    // Maps the shared scale to heights inside the tile: the least value lies 260 below the top and
    // the greatest 110. A high of 21 on the default scale lies about 167 below.
    const yOf = (v: number) => top + 260 - (150 * (v - least)) / (most - least)
    // Reaches the card once `light` is above 0. Until then `false` is spread, which adds nothing,
    // and the card keeps its default edge and fill.
    const glow = { stroke: rgba("#ffc77a", 0.4 + 0.5 * light), fill: rgba("#ffc77a", 0.06 + 0.1 * light) }
    // Once a recommended month is lit, the others sink to 60 % while it stays at full strength.
    return (
      <g key={m} opacity={k * (1 - 0.4 * anyBest * (1 - light))}>
        <Card x={x} y={top} w={122} h={330} r={20} {...(light > 0 && glow)} />
        <Label x={x + 61} y={top + 44} size={28} weight={800} color={light > 0.5 ? "#ffd9a0" : INK} anchor="middle">
          {monthName(props, m + 1)}
        </Label>
        <linearGradient id={`tile-${m}`} x1={0} y1={1} x2={0} y2={0}>
          <stop offset={0} stopColor={tempColor(lo[m])} />
          <stop offset={1} stopColor={tempColor(hi[m])} />
        </linearGradient>
        <rect
          x={x + 52}
          y={yOf(hi[m])}
          width={18}
          height={Math.max(4, yOf(lo[m]) - yOf(hi[m]))}
          rx={9}
          fill={`url(#tile-${m})`}
        />
        <Label x={x + 77} y={yOf(hi[m]) + 8} size={24} weight={800} color={tempColor(hi[m])}>
          {`${trim(hi[m])}°`}
        </Label>
        <Label x={x + 77} y={yOf(lo[m]) + 8} size={22} color={MUTED}>
          {`${trim(lo[m])}°`}
        </Label>
        <WeatherIcon type="晴" x={x + 32} y={top + 280} s={30} />
        <Label x={x + 54} y={top + 289} size={24} weight={800} color={SUN}>
          {trim(sunny[m], 0)}
        </Label>
        <Label x={x + 61} y={top + 318} size={22} color={RAIN} anchor="middle">
          {`${trim(rain[m], 0)} mm`}
        </Label>
      </g>
    )
  }

  // The tiles and the source note are SVG, but the closing words and fact boxes are HTML so that
  // they can centre and flow by themselves. The fade at the end is twice as long as in the other
  // two scenes.
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.6)}>
      <Sky tint={mixColor("#3d6db5", "#ffb35c", 0.7 * anyBest)} glow={0.5} frame={props.frame} />
      <Svg>
        <Header props={props} title={WORDS.summary} />
        {hi.map((_, m) => tile(m))}
      </Svg>
      <div style={{ position: "absolute", left: 150, width: 1620, top: 540, textAlign: "center" }}>
        <Reveal
          text={closing}
          p={clamp((t - s0 + 0.1) / 1.6)}
          style={{ display: "block", fontSize: sizeFor(closing, 76, 1500), fontWeight: 900, letterSpacing: 4 }}
        />
        <div
          style={{
            marginTop: 22,
            fontSize: 40,
            fontWeight: 800,
            color: "#ffc77a",
            letterSpacing: 4,
            opacity: subK,
            transform: `translateY(${12 * (1 - subK)}px)`,
          }}
        >
          {txt(props, "closingSub")}
        </div>
        <div style={{ marginTop: 30, display: "flex", justifyContent: "center", gap: 22 }}>
          {facts.map(([value, color], i) => {
            // The boxes follow the second sentence, starting 0.3 s after it and 0.18 s apart, so
            // the fourth begins at 0.84.
            const k = out3((t - s1 - 0.3 - 0.18 * i) / 0.45)
            const box = {
              padding: "12px 26px",
              borderRadius: 18,
              border: `2px solid ${EDGE}`,
              background: "rgba(255,255,255,.07)",
            }
            return (
              <div key={i} style={{ ...box, opacity: k, transform: `translateY(${16 * (1 - k)}px)` }}>
                <span style={{ fontSize: 30, fontWeight: 800, color: MUTED }}>{names[i] ?? ""}</span>
                <span
                  style={{ marginLeft: 8, fontSize: 36, fontWeight: 900, color, fontVariantNumeric: "tabular-nums" }}
                >
                  {value}
                </span>
              </div>
            )
          })}
        </div>
      </div>
      <Svg>
        <SourceNote props={props} x={150} y={905} />
      </Svg>
    </Page>
  )
}

export default function CwOpen(props: SceneInput) {
  const part = txt(props, "part")
  // An absent or unknown `part` leads to the hook. The scenes are called as plain functions and
  // not mounted as components, so a React hook added to one of them would run as part of `CwOpen`.
  return part === "title" ? Title(props) : part === "recap" ? Recap(props) : Hook(props)
}
