// Two charts: how many people use the product each day of the month, and how many come back after so many days.

export const meta = {
  params: {
    part: "dau（每日活跃）或 retention（留存）",
    voiceCues: { label: "卡点实测", type: "list", default: [], help: "自动填写：秒|卡点词|句子" },
    voiceLeads: { label: "开口实测", type: "list", default: [], help: "自动填写：秒|句子" },
    brand: { label: "产品名", type: "text", default: "初月清单", maxLength: 8 },
    period: { label: "报告名", type: "text", default: "2025年9月月报", maxLength: 12 },
    sampleTag: { label: "示例标记", type: "text", default: "示例数据", maxLength: 8, help: "留空就不显示" },
    pageTitle: { label: "日活页名", type: "text", default: "日活", maxLength: 8 },
    retPageTitle: { label: "留存页名", type: "text", default: "留存", maxLength: 8 },
    dau: {
      label: "每天的活跃用户",
      type: "list",
      item: "number",
      default: [
        17600, 17900, 17200, 16800, 18100, 18400, 18300, 18600, 18200, 17400, 17000, 18500, 18700, 18400, 18800, 26400,
        23900, 22100, 21000, 20600, 20900, 20700, 20200, 19500, 19300, 20600, 20800, 20500, 20700, 20400,
      ],
      min: 5,
      max: 62,
      help: "按日期排列",
    },
    dayPrefix: { label: "日期前缀", type: "text", default: "9/", maxLength: 6, help: "写在几号的前面" },
    firstDay: { label: "第一个数是几号", type: "number", default: 1 },
    labelEvery: { label: "隔几天写一个日期", type: "number", default: 5 },
    chartTitle: { label: "日活标题", type: "text", default: "每天有多少人在用", maxLength: 14 },
    releaseDay: { label: "几号发布", type: "number", default: 16, help: "0 是没有发布" },
    releaseLabel: { label: "发布说明", type: "text", default: "新版发布", maxLength: 8 },
    peakLabel: { label: "最高说明", type: "text", default: "最高", maxLength: 6 },
    preLabel: { label: "发布前说明", type: "text", default: "发布前平均", maxLength: 8 },
    postDays: { label: "最近几天的平均", type: "number", default: 7 },
    postLabel: { label: "最近说明", type: "text", default: "近{n}天平均", maxLength: 10, help: "{n} 是天数" },
    sideTitles: {
      label: "右侧三个标题",
      type: "list",
      default: ["全月平均", "单日最高", "发布后比发布前"],
      min: 3,
      max: 3,
      maxLength: 10,
    },
    dayAverage: { label: "右侧“日均”", type: "text", default: "天的平均", maxLength: 12, help: "写在天数的后面" },
    axisUnit: {
      label: "坐标的写法",
      type: "text",
      default: "{w} 万",
      maxLength: 8,
      help: "{w} 是几万，{k} 是几千；留空就写出整个数",
    },
    preCue: { label: "发布前卡点词", type: "text", default: "一万八千", maxLength: 8 },
    releaseCue: { label: "发布卡点词", type: "text", default: "十六号", maxLength: 8 },
    peakCue: { label: "最高卡点词", type: "text", default: "两万六千四", maxLength: 8 },
    postCue: { label: "最近卡点词", type: "text", default: "两万出头", maxLength: 8 },
    days: { label: "第几天看留存", type: "list", item: "number", default: [1, 3, 7, 14, 30], min: 2, max: 8 },
    prevCurve: {
      label: "上月新用户的留存（%）",
      type: "list",
      item: "number",
      default: [41, 32, 26, 19, 14],
      min: 2,
      max: 8,
    },
    nowCurve: {
      label: "本月新用户的留存（%）",
      type: "list",
      item: "number",
      default: [40, 29, 22, 16, 12.5],
      min: 2,
      max: 8,
    },
    prevName: { label: "上月新用户的名称", type: "text", default: "8月来的人", maxLength: 8 },
    nowName: { label: "本月新用户的名称", type: "text", default: "9月来的人", maxLength: 8 },
    retTitle: { label: "留存标题", type: "text", default: "还有多少人回来", maxLength: 12 },
    yMax: { label: "百分比轴的上限", type: "number", default: 50, help: "0 是 100" },
    focusDays: { label: "重点看的天", type: "list", item: "number", default: [1, 7, 30], min: 1, max: 4 },
    focusCues: {
      label: "重点天的卡点词",
      type: "list",
      default: ["第一天", "第七天", "第三十天"],
      min: 1,
      max: 4,
      maxLength: 8,
    },
    tableHead: {
      label: "表头",
      type: "list",
      default: ["", "8月", "9月", "相差"],
      min: 4,
      max: 4,
      maxLength: 6,
      help: "第一格不显示",
    },
    dayPrefixRet: { label: "表中的天", type: "text", default: "第{d}天", maxLength: 10, help: "{d} 是第几天" },
    pointUnit: { label: "百分点的写法", type: "text", default: "个点", maxLength: 4 },
    prevCue: { label: "上月卡点词", type: "text", default: "灰线", maxLength: 6 },
    nowCue: { label: "本月卡点词", type: "text", default: "蓝线", maxLength: 6 },
    gapCue: { label: "最大差距卡点词", type: "text", default: "四个百分点", maxLength: 8 },
    gapNote: { label: "结论", type: "text", default: "第一周走得最多", maxLength: 12 },
    gapNoteCue: { label: "结论卡点词", type: "text", default: "第一周", maxLength: 8 },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The coordinates in this scene are units of this canvas. Stage scales them to the real frame, so
 * nothing below has to ask how large that is.
 */
const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Covers most of the way early: 0.875 of it at a half. Values outside 0 to 1 are clamped, so a
 * time before the start gives 0 and a late one gives 1.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
function outBack(v: number, c = 1.5): number {
  // Both powers of `left` are 0 at the end, and at the start they add up to −1, so the curve goes
  // from exactly 0 to exactly 1. `c` sets the overshoot: 1.08 at the peak with 1.5, about 1.09
  // with the 1.6 of `pop`.
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** A short rise and fall round second `t0`. */
const blip = (t: number, t0: number, w = 0.5) => Math.max(0, 1 - Math.abs(t - t0) / w)

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // One ramp rises from the start, the other falls towards the end, and the lower one counts. At
  // either edge it is 0, which leaves `least`, so the scene is at 0.7 there and not black.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // Any string from the input is kept, even an empty one. An empty `axisUnit` therefore reaches
  // `short` as it is and makes it write numbers out in full.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  // Null and the empty string are sorted out by hand, since Number turns both into 0. A real 0 has
  // to pass: it means "no release" for `releaseDay` and "up to 100" for `yMax`. A number written
  // as text is accepted as well.
  const isNumber = (value: unknown) => value != null && value !== "" && Number.isFinite(Number(value))
  return Number([params[key], defaultOf(key)].find(isNumber) ?? 0)
}

const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // No mixing of the two: as soon as the input has one entry, the default list is out. This keeps
  // a short series of figures from being filled up with sample values.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

function defaultOf(key: string): unknown {
  // `part` is a plain text in `meta` and not an object with a default, so asking for its default
  // gives undefined, and `txt` makes an empty string of that.
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

/**
 * The functions below call `cues` without these, and so get the lead of 0.4 s and `squash` for the
 * stored words.
 */
type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  // `spoken` is the sentence without whitespace. The tables and the phrases are squashed too, so
  // that they can be compared with it directly.
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // The entry is written seconds first, but looked up by sentence, hence the reversal. As the
  // wording is the key, a measurement stops counting once the sentence is changed.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  // Looks for the moment a phrase is said, from the most exact source to the roughest: the
  // measured table, the times of the words, the share of characters. Dau and Retention pass a
  // `fallback` relative to the start of a sentence, so a beat stays near its sentence even if its
  // word is missing.
  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      // Seconds in the table count from the start of the sentence, not of the scene, so they stay
      // right when the sentence moves. An entry whose seconds are not a number is skipped.
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    // A phrase that occurs in several sentences is taken from the first of them.
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    // Spreading the string counts code points, where its plain length would count a character
    // outside the basic plane twice. The word lengths below are counted in the same way.
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    const word = words?.find(one => one.index + [...one.text].length > index)
    // The estimate assumes that the characters are spoken evenly between the first sound and the
    // end. A phrase halfway through a sentence that sounds from 1.4 to 5.4 s lands on 3.4.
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
  // Bars in the sentence are joined again after the split. Too few fields give empty strings,
  // which match no real word or sentence, as an empty phrase is turned away before the table is
  // read.
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Numbers

function group(v: number, digits = 0): string {
  const [whole, decimals] = Math.abs(v).toFixed(digits).split(".")
  // The lookahead asks for full groups of three up to the end, and `\B` forbids a comma at the
  // very front: 26400 becomes 26,400, and 800 stays as it is.
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ",")
  return `${v < 0 ? "−" : ""}${grouped}${decimals ? `.${decimals}` : ""}`
}

/** Round values from below `lo` to above `hi`, about `n` steps apart. */
function niceTicks(lo: number, hi: number, n = 5): number[] {
  // The distance the steps would have if they need not be round. For the default days: (27984 −
  // 15120) / 4 = 3216.
  const raw = (hi - lo) / Math.max(1, n)
  const mag = 10 ** Math.floor(Math.log10(raw || 1))
  // The smallest round step that is not below `raw`. With `mag` at 1000, 3216 passes over 1000,
  // 2000 and 2500 and takes 5000, so there may be fewer ticks than asked for. Beyond 5 × `mag` it
  // is ten times `mag`.
  const step = mag * ([1, 2, 2.5, 5].find(one => one * mag >= raw) ?? 10)
  const last = Math.ceil(hi / step) * step
  const ticks = []
  // Starts at or below `lo` and ends at or above `hi`: here 15000, 20000, 25000 and 30000. The
  // thousandth of a step keeps rounding errors from losing the last tick, and `toFixed` keeps them
  // out of the labels.
  for (let v = Math.floor(lo / step) * step; v <= last + step / 1000; v += step) ticks.push(Number(v.toFixed(6)))
  return ticks
}

// Lines

type Point = readonly [x: number, y: number]

/** The place `k` points along a line; halfway between two points at a half. */
function pointAt(points: readonly Point[], k: number): Point {
  if (!points.length) return [0, 0]
  // At a whole `k`, floor and ceil name the same point and the remainder is 0, so the last point
  // needs no case of its own.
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
  // Adds the unfinished piece: at 2.5 the path has points 0, 1 and 2 and then the place halfway to
  // point 3. At a whole number this would only repeat the last point.
  if (at % 1) drawn.push(pointAt(points, at))
  return `M${drawn.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}`
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The stage keeps its proportions. A frame of 1280 × 720 gives 2/3 and no free strips; one of
  // another shape gets equal strips on two sides, in the colour of the background.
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
  // The limit is the end of Latin-1, so a digit, a space or a comma counts as 0.6 and a Chinese
  // character as 1.02. No font is measured; the layout of chips and headline rests on this
  // estimate.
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
 * Placed by baseline. Fixed-width figures are the default, so that a number which changes from
 * frame to frame does not tremble.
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
  // The pill's length at a size of 1, with 1.1 for the two ends. Since everything grows with the
  // size, dividing `room` by it gives the largest size that fits.
  const letters = textWidth(text, 1) + 1.1
  const size = Math.min(rest.size ?? 28, room / letters)
  const [w, h] = [letters * size, 1.6 * size]
  // Turns the anchored edge into the middle, because the group is drawn round its own origin. That
  // way `scale` makes the pill grow from its middle, and not out of the corner of the stage.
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
  // The period starts where the name is estimated to end, plus 18, and the page title follows in
  // the same manner. A longer name pushes both to the right.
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
const BG = "#f3f5f9"
const CARD = "#ffffff"
const INK = "#18202d"
const MUTED = "#5c6778"
const FAINT = "#8a94a6"
const GRID = "#e2e7ef"
const EDGE = "#dfe4ec"
const BRAND = "#3a5bf0"
const BRAND_SOFT = "#e7ecff"
const BRAND_DEEP = "#2440c4"
const UP = "#11a05a"
const UP_SOFT = "#e3f6ec"
const DOWN = "#e0484e"
const DOWN_SOFT = "#fde9ea"
const PREV = "#a7b0bf"
const PALE = "#eef1f6"

/**
 * Default values in Chip refer to this constant, which is declared below it. They are read when a
 * chip is drawn, and by then it exists.
 */
const CHIP = { color: BRAND, bg: BRAND_SOFT }
const TAG = { bg: "#fff7e0", edge: "#f0c75e", dot: "#e3a008", text: "#8a6100" }

/** How what comes in goes too far: a little more than in other reports. */
const pop = (v: number) => outBack(v, 1.6)

// Numbers

function nums(props: SceneInput, key: string): number[] {
  // Takes "17,600" as 17600. Entries that are not numbers are left out, and the later ones move
  // up: in `dau`, where the position is the day, they would then stand for an earlier day.
  const numbers = list(props, key).map(item => Number(item.replace(/[,\s]/g, "")))
  return numbers.filter(Number.isFinite)
}

const trim = (v: number, digits = 1) => String(Number(v.toFixed(digits)))
/**
 * Zero counts as a gain and gets a plus. `signedPoints` rounds to six digits before it looks for
 * decimals, so that tiny errors of a subtraction do not turn −3 into −3.0.
 */
const signed = (v: number, digits = 0) => `${v < 0 ? "−" : "+"}${Math.abs(v).toFixed(digits)}`

/** With one decimal, unless it is a whole number. */
const signedPoints = (v: number) => signed(v, Number.isInteger(Number(v.toFixed(6))) ? 0 : 1)

/** For an axis: from ten thousand on, `unit` says how it is written, with {w} for ten thousands or {k} for thousands. */
function short(v: number, unit: string): string {
  // 15000 with "{w} 万" becomes "1.5 万" and 20000 becomes "2 万", as `trim` drops the zero. Below
  // ten thousand the number is written out.
  if (!unit || Math.abs(v) < 10000) return group(v)
  return unit.replace("{w}", trim(v / 10000)).replace("{k}", trim(v / 1000))
}

/**
 * The divisor is at least 1, so that an empty list gives 0 and not NaN.
 */
const mean = (values: readonly number[]) => values.reduce((sum, v) => sum + v, 0) / Math.max(1, values.length)

// Layers

/** The scene's stage. */
const Page = ({ input, opacity, children }: { input: SceneInput; opacity: number; children: ReactNode }) => (
  <Stage input={input} background={BG} color={INK} opacity={opacity}>
    <div style={{ ...FILL, background: `radial-gradient(at 50% 40%, #fbfcfe, ${BG} 70%, #eaeef4)` }} />
    {children}
  </Stage>
)

/** The moon at daybreak. */
function BrandMark({ x, y, s = 44 }: { x: number; y: number; s?: number }) {
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`}>
      <rect width={1} height={1} rx={0.26} fill={BRAND} />
      <circle cx={0.44} cy={0.56} r={0.24} fill="#fff" />
      <circle cx={0.55} cy={0.47} r={0.21} fill={BRAND} />
      <g stroke="#fff" strokeWidth={0.07} strokeLinecap="round" opacity={0.9}>
        {[-40, -10, 20].map(angle => (
          <path key={angle} d="M.14 0H.3" transform={`translate(.62 .4) rotate(${angle})`} />
        ))}
      </g>
    </g>
  )
}

type HeaderProps = { props: SceneInput; title?: string; opacity?: number }

const Header = ({ props, title, opacity }: HeaderProps) => (
  <Headline
    props={props}
    mark={<BrandMark x={96} y={50} s={46} />}
    name={txt(props, "brand")}
    title={title}
    opacity={opacity}
  />
)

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

function Card({ x, y, w, h, opacity, stroke = EDGE, fill = CARD, r = 22 }: CardProps) {
  // Without `y`, as the three rectangles differ in it: the two lower ones are the soft shadow and
  // have to be drawn before the face.
  const size = { x, width: w, height: h, rx: r }
  return (
    <g opacity={opacity}>
      <rect {...size} y={y + 6} fill="rgba(30,45,80,.06)" />
      <rect {...size} y={y + 2} fill="rgba(30,45,80,.05)" />
      <rect {...size} y={y} fill={fill} stroke={stroke} strokeWidth={2} />
    </g>
  )
}
// end of kit

const PLOT = { x0: 200, x1: 1360, y0: 210, y1: 770 }

function Dau(props: SceneInput) {
  const { t, dur, start, end, at } = cues(props)
  const data = nums(props, "dau")
  const n = data.length
  const [first, relDay] = [num(props, "firstDay"), num(props, "releaseDay")]
  const every = Math.max(1, num(props, "labelEvery"))
  const dayPrefix = txt(props, "dayPrefix")
  // From here on days are positions in `data`, not dates: the 16th of a month that starts at 1 is
  // 15.
  const rel = relDay - first
  // A release of 0, or one outside the days shown, counts as none. Then the marker is left out and
  // the line pauses at the peak.
  const isReleased = relDay > 0 && rel >= 0 && rel < n
  // Of several equal highs, the first.
  const peak = data.indexOf(Math.max(...data))
  const split = isReleased ? rel : peak
  // The days before the release, without the day itself: the 15 default ones give 17,993. With no
  // release, or one on the first day, there is no such stretch, and the first half of the month is
  // used.
  const preAvg = mean(data.slice(0, isReleased && rel > 0 ? rel : Math.ceil(n / 2)))
  // At least one day and at most the whole series, so `recent` is not empty as long as there is
  // data.
  const postN = Math.round(clamp(num(props, "postDays"), 1, n))
  const recent = data.slice(n - postN)
  const postAvg = mean(recent)
  // With the default figures the last seven days average 20,257, against 17,993 before: +12.6 %.
  const change = (postAvg / Math.max(1, preAvg) - 1) * 100

  // The axis does not start at 0. It goes from somewhat below the lowest day to somewhat above the
  // highest, which makes the movement visible and leaves air for the chip at the peak.
  const ticks = niceTicks(0.9 * Math.min(...data), 1.06 * Math.max(...data), 4)
  const [lo, hi] = [ticks[0], ticks[ticks.length - 1]]
  // Thirty days lie 40 apart, so day 15 is at 800. A single day stands in the middle, where the
  // division would be by zero.
  const xOf = (i: number) => (n > 1 ? PLOT.x0 + ((PLOT.x1 - PLOT.x0) * i) / (n - 1) : 780)
  // Larger values lie higher, and so have a smaller `y`: with an axis from 15000 to 30000, 26400
  // lands on 344.4.
  const yOf = (v: number) => PLOT.y1 - ((PLOT.y1 - PLOT.y0) * (v - lo)) / Math.max(1, hi - lo)
  const points = data.map((v, i): Point => [xOf(i), yOf(v)])

  // The fallbacks build on one another, so a late first sentence delays what follows. Without
  // narration the three parts begin at 0.4, 3.8 and 7.4 s.
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 3.4)
  const s2 = start(2, s1 + 3.6)
  const e0 = end(0, s1 - 0.2)
  const e2 = end(2, dur - 0.6)
  // Release and peak belong to the second sentence and the recent average to the third; `drawn`
  // uses these times to have the line arrive with the words.
  const relT = at(txt(props, "releaseCue"), s1 + 0.4)
  const peakT = at(txt(props, "peakCue"), s1 + 1.6)
  const postT = at(txt(props, "postCue"), s2 + 1.4)
  const preK = sm((t - at(txt(props, "preCue"), s0 + 1.8) + 0.05) / 0.5)
  const relK = sm((t - relT + 0.05) / 0.4)
  const peakK = clamp((t - peakT + 0.05) / 0.45)
  const postK = sm((t - postT + 0.05) / 0.5)

  /** How many points are drawn: to the eve of the release, its jump, then the rest of the month. */
  function drawn(): number {
    // The latest part is tested first. It goes from `split` to the last day and is there by
    // `postT`, so that the recent average is not spoken of before its days are drawn; 0.6 s is the
    // least it takes.
    if (t >= s2) return split + (n - 1 - split) * sm((t - s2) / Math.max(0.6, Math.min(e2 - 0.2, postT) - s2))
    // One step, from the eve to `split`, begun 0.3 s before the release is named. With the
    // fallback times it runs from 3.9 to 5.3 s, just ahead of the peak's chip at 5.4.
    if (t >= relT - 0.3) return split - 1 + sm((t - relT + 0.3) / Math.max(0.3, peakT - relT + 0.2))
    // Goes from 1 to `split` − 1, the value the jump starts from, so the parts join without a gap.
    // It then waits there until the release.
    return 1 + (split - 2) * sm((t - 0.1) / Math.max(0.5, e0 - 0.1))
  }
  // Keeps at least the first stretch drawn, also when the release is so early that `split` − 1
  // falls below 1. The upper limit comes last, so that a single day gives 0 and not a position
  // beyond the data.
  const k = Math.min(n - 1, Math.max(1, drawn()))
  const [headX, headY] = pointAt(points, k)
  // Interpolates as `pointAt` does, so that the number in the chip and the height of the dot agree
  // between two days.
  const headValue = mix(data[Math.floor(k)], data[Math.min(n - 1, Math.floor(k) + 1)], k % 1)

  // With a release, the line of the earlier average ends on its eve, the last day that went into
  // it.
  const preX = xOf(Math.max(0, split - 1))
  const postX = xOf(n - postN)
  const [changeColor, changeSoft] = change >= 0 ? [UP, UP_SOFT] : [DOWN, DOWN_SOFT]
  const line = linePath(points, k)
  const titles = list(props, "sideTitles")
  // `k` is the progress of a card here and hides the outer `k`, the drawn points, where the cards
  // are laid out. The cards appear with what they say: the mean with the first sentence, the
  // others with peak and recent average.
  const side = [
    { value: group(mean(data)), color: INK, note: `${n} ${txt(props, "dayAverage")}`, k: out3((t - s0 - 0.3) / 0.5) },
    { value: group(data[peak]), color: BRAND, note: `${dayPrefix}${first + peak}`, k: peakK },
    { value: `${signed(change, 1)}%`, color: changeColor, note: `${group(preAvg)} → ${group(postAvg)}`, k: postK },
  ]

  // Later shapes cover earlier ones, so the line lies on the grid and the peak on the line. The
  // chip at the head fades within 0.6 points of the peak once that has its own chip; there `blip`
  // measures points, not seconds.
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Svg>
        <Header props={props} title={txt(props, "pageTitle")} />
        <Card x={110} y={130} w={1300} h={730} />
        <Label x={150} y={186} size={32} weight={800}>
          {txt(props, "chartTitle")}
        </Label>
        {ticks.map(v => (
          <g key={v}>
            <path d={`M${PLOT.x0} ${yOf(v)}H${PLOT.x1}`} stroke={GRID} strokeWidth={2} />
            <Label x={PLOT.x0 - 16} y={yOf(v) + 8} size={24} color={FAINT} anchor="end">
              {short(v, txt(props, "axisUnit"))}
            </Label>
          </g>
        ))}
        {data.map((_, i) => {
          const day = first + i
          // The first day is labelled in any case, the others when their date divides evenly: 1,
          // 5, 10 and so on up to 30. `every` is at least 1, as a remainder by 0 would be NaN and
          // label them all.
          if (i && day % every) return null
          return (
            <Label key={i} x={xOf(i)} y={PLOT.y1 + 40} size={24} color={FAINT} anchor="middle">
              {`${dayPrefix}${day}`}
            </Label>
          )
        })}
        <g opacity={preK}>
          <rect x={PLOT.x0} y={yOf(preAvg) - 2} width={(preX - PLOT.x0) * preK} height={4} fill={MUTED} opacity={0.7} />
          <Chip
            x={212}
            y={740}
            text={`${txt(props, "preLabel")} ${group(preAvg)}`}
            size={26}
            color={MUTED}
            bg={PALE}
            anchor="start"
          />
        </g>
        {isReleased && (
          <g opacity={relK}>
            <path
              d={`M${xOf(rel)} ${PLOT.y1}V${mix(PLOT.y1, PLOT.y0 - 10, relK)}`}
              stroke={BRAND}
              strokeWidth={3}
              strokeDasharray="10 10"
            />
            <Chip
              x={xOf(rel) - 16}
              y={214}
              text={`${dayPrefix}${relDay} ${txt(props, "releaseLabel")}`}
              size={26}
              color="#fff"
              bg={BRAND}
              anchor="end"
            />
          </g>
        )}
        <path d={`${line}L${headX} ${PLOT.y1}H${PLOT.x0}Z`} fill={BRAND} opacity={0.08} />
        <path d={line} fill="none" stroke={BRAND} strokeWidth={6} strokeLinejoin="round" strokeLinecap="round" />
        {points.slice(0, Math.floor(k) + 1).map(([x, y], i) => (
          <circle key={i} cx={x} cy={y} r={5} fill="#fff" stroke={BRAND} strokeWidth={3} />
        ))}
        <g opacity={postK}>
          <rect x={postX} y={yOf(postAvg) - 2} width={(xOf(n - 1) - postX) * postK} height={4} fill={changeColor} />
          <Chip
            x={xOf(n - 1)}
            y={Math.max(yOf(Math.min(...recent)) + 40, yOf(postAvg) + 46)}
            text={`${txt(props, "postLabel").replace("{n}", String(postN))} ${group(postAvg)}`}
            size={26}
            color={changeColor}
            bg={changeSoft}
            anchor="end"
          />
        </g>
        <g opacity={sm(peakK / 0.3)}>
          <circle cx={xOf(peak)} cy={yOf(data[peak])} r={mix(34, 14, peakK)} fill={BRAND} opacity={0.18} />
          <circle cx={xOf(peak)} cy={yOf(data[peak])} r={10} fill={BRAND} stroke="#fff" strokeWidth={4} />
          <Chip
            x={xOf(peak) + 22}
            y={yOf(data[peak]) - 6}
            text={`${txt(props, "peakLabel")} ${group(data[peak])}`}
            size={32}
            color={BRAND_DEEP}
            anchor="start"
            scale={pop(peakK)}
          />
        </g>
        {t < e2 && (
          <>
            <circle cx={headX} cy={headY} r={11} fill={BRAND} stroke="#fff" strokeWidth={4} />
            <Chip
              x={headX}
              y={headY - 40}
              text={group(headValue)}
              size={24}
              bg="#fff"
              opacity={0.95 * (1 - peakK * blip(k, peak, 0.6))}
            />
          </>
        )}
        {side.map(({ value, color, note, k }, i) => {
          // Cards of 226 with gaps of 24; the third ends at 856, close to the lower edge of the
          // chart's card at 860.
          const y = 130 + 250 * i
          return (
            <g key={i} opacity={sm(k / 0.4)} transform={`translate(${30 * (1 - out3(k))} 0)`}>
              <Card x={1450} y={y} w={360} h={226} />
              <Label x={1484} y={y + 56} size={28} color={MUTED}>
                {titles[i] ?? ""}
              </Label>
              <Label x={1482} y={y + 140} size={66} weight={900} color={color}>
                {value}
              </Label>
              <Label x={1484} y={y + 190} size={24} color={FAINT}>
                {note}
              </Label>
            </g>
          )
        })}
      </Svg>
    </Page>
  )
}

/**
 * The middle of this range, 700, is also written out in `xOf` for the case of a single day.
 */
const RET = { x0: 220, x1: 1180, y0: 230, y1: 770 }

function Retention(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const lists = ["days", "prevCurve", "nowCurve"].map(key => nums(props, key))
  // The three lists are read side by side, so they are cut to the shortest; a day without both
  // figures is left out.
  const n = Math.min(...lists.map(({ length }) => length))
  const [days, prev, now] = lists.map(values => values.slice(0, n))
  const yMax = num(props, "yMax") || 100
  // A logarithmic axis, since the early days lie close together. Day 7 of 1 to 30 comes to 705.6,
  // about the middle, where an even axis would have it near 419. The + 1 allows for a day 0.
  const [from, to] = [days[0], days[n - 1]].map(day => Math.log(day + 1))
  const xOf = (day: number) =>
    from === to ? 700 : RET.x0 + ((RET.x1 - RET.x0) * (Math.log(day + 1) - from)) / (to - from)
  // Unlike the axis of the days chart this one starts at 0: of 50 %, 26 % lies at 489.2 and 22 %
  // at 532.4.
  const yOf = (v: number) => RET.y1 - ((RET.y1 - RET.y0) * v) / yMax
  const [prevLine, nowLine] = [prev, now].map(values => values.map((v, i): Point => [xOf(days[i]), yOf(v)]))

  // Percentage points, this month's newcomers less last month's; the defaults give −1, −3, −4, −3
  // and −1.5.
  const diffs = now.map((v, i) => v - prev[i])
  // One falling day is enough to tell the story as a loss, even if other days rose. It decides on
  // the colour, the marked day and the band.
  const isWorse = diffs.some(diff => diff < 0)
  // The largest loss or, without one, the largest gain; on a tie the earliest day. With the
  // defaults it is position 2, day 7.
  const marked = diffs.indexOf(isWorse ? Math.min(...diffs) : Math.max(...diffs))
  const [markColor, markSoft] = isWorse ? [DOWN, DOWN_SOFT] : [UP, UP_SOFT]
  // A loss shades the stretch from the first day to the marked one, a gain just the step that
  // leads to it.
  const bandX = xOf(days[isWorse ? 0 : Math.max(0, marked - 1)])

  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 3.6)
  const s2 = start(2, s1 + 5)
  const prevT = at(txt(props, "prevCue"), s0 + 0.9)
  const nowT = at(txt(props, "nowCue"), s0 + 2)
  // The line reaches its last point 0.8 s after the cue. At 0 `cohort` would still draw the first
  // circle, so the layout leaves it out until the movement starts.
  const kp = (n - 1) * sm((t - prevT + 0.2) / 1)
  const kn = (n - 1) * sm((t - nowT + 0.1) / 1.1)
  const gapK = clamp((t - at(txt(props, "gapCue"), s1 + 4) + 0.05) / 0.45)
  const noteK = sm((t - at(txt(props, "gapNoteCue"), s2 + 2.2) + 0.05) / 0.5)

  const focusCues = list(props, "focusCues")
  const fallbacks = [s1 + 0.3, s1 + 2.4, s2 + 0.3, s2 + 0.3]
  // Without a cue word `at` returns the fallback, so a missing one does no more than shift its day
  // to a set time. The day starts 0.05 s ahead of its word.
  const focusT = nums(props, "focusDays").map((_, i) => at(focusCues[i] ?? "", fallbacks[i] ?? s2 + 0.3) - 0.05)
  // A day that has no figures is dropped, but `row` and the times keep the place in the full list,
  // so that the others stay in their rows and with their cues. The last day is not past before the
  // scene ends.
  const focus = nums(props, "focusDays").flatMap((day, i) => {
    const point = days.indexOf(day)
    return point < 0
      ? []
      : [{ day, point, row: i, since: t - focusT[i], isPast: t >= (focusT[i + 1] ?? dur + 1) - 0.1 }]
  })

  const markX = xOf(days[marked])
  // Left of the day, where the lines leave room; the first day has room only on its right, below its figures.
  const away = marked ? { side: -1, drop: 0 } : { side: 1, drop: 60 }
  const markY = [yOf(prev[marked]), yOf(now[marked])]
  // The larger `y`, which is the lower of the two points; the chip with the difference hangs under
  // it.
  const below = Math.max(...markY)
  // Draws one group of newcomers as far as `k` points. A circle appears once the line has reached
  // it; the tiny addition covers a `k` that rounding leaves just short of a whole number.
  const cohort = (points: Point[], k: number, color: string, width: number) => (
    <g strokeLinejoin="round" strokeLinecap="round" stroke={color}>
      <path d={linePath(points, k)} fill="none" strokeWidth={width} />
      {points.slice(0, Math.floor(k + 0.000001) + 1).map(([x, y], i) => (
        <circle key={i} cx={x} cy={y} r={width + 1} fill="#fff" strokeWidth={4} />
      ))}
    </g>
  )
  const head = list(props, "tableHead")
  const pointUnit = txt(props, "pointUnit")

  // The bracket between the two points is one stroke: down the stem, a bar of 20 across, back by
  // the height of the stem, and the second bar. The stroke colour comes from its group, which is
  // why the chip in it sits in a group without one.
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Svg>
        <Header props={props} title={txt(props, "retPageTitle")} />
        <Card x={110} y={130} w={1150} h={730} />
        <Label x={150} y={186} size={32} weight={800}>
          {txt(props, "retTitle")}
        </Label>
        {[
          { x: 600, name: "prevName", stroke: PREV, color: MUTED, opacity: sm((t - prevT + 0.2) / 0.4) },
          { x: 880, name: "nowName", stroke: BRAND, color: BRAND, opacity: sm((t - nowT + 0.2) / 0.4) },
        ].map(({ x, name, stroke, color, opacity }) => (
          <g key={name} opacity={opacity}>
            <path d={`M${x} 176h44`} stroke={stroke} strokeWidth={6} strokeLinecap="round" />
            <Label x={x + 56} y={185} size={26} color={color}>
              {txt(props, name)}
            </Label>
          </g>
        ))}
        {niceTicks(0, yMax, 5).map(v => (
          <g key={v}>
            <path d={`M${RET.x0} ${yOf(v)}H${RET.x1}`} stroke={GRID} strokeWidth={2} />
            <Label x={RET.x0 - 16} y={yOf(v) + 8} size={24} color={FAINT} anchor="end">
              {`${v}%`}
            </Label>
          </g>
        ))}
        {days.map(day => (
          <Label key={day} x={xOf(day)} y={RET.y1 + 42} size={24} color={FAINT} anchor="middle">
            {`D${day}`}
          </Label>
        ))}
        <g opacity={noteK}>
          <rect
            x={bandX}
            y={RET.y0}
            width={(markX - bandX) * noteK}
            height={RET.y1 - RET.y0}
            fill={markColor}
            opacity={0.07}
          />
          <Chip x={(bandX + markX) / 2} y={264} text={txt(props, "gapNote")} color={markColor} bg={markSoft} />
        </g>
        {focus.map(({ day, point, since, isPast }) => {
          const k = sm(since / 0.35)
          // 40 above the upper point, so that the dashed line passes both curves.
          const top = Math.min(yOf(prev[point]), yOf(now[point])) - 40
          return (
            <path
              key={day}
              d={`M${xOf(day)} ${RET.y1}V${mix(RET.y1, top, k)}`}
              stroke={isPast ? FAINT : INK}
              strokeWidth={2}
              strokeDasharray="6 8"
              opacity={k * (isPast ? 0.3 : 0.55)}
            />
          )
        })}
        {t >= prevT - 0.2 && cohort(prevLine, kp, PREV, 6)}
        {t >= nowT - 0.1 && cohort(nowLine, kn, BRAND, 7)}
        {focus.map(({ day, point, since }) => {
          // The last day lies near the edge of the card, so its figures go to the left.
          const side = point === n - 1 ? -1 : 1
          const anchor = side < 0 ? "end" : "start"
          // Outside of the two lines, whichever is the upper one; on its left a line is higher.
          const above = side < 0 ? -34 : -16
          // The figure of the upper line goes above its point and that of the lower one below. On
          // day 7, 26 % is at 489.2 − 16 and 22 % at 532.4 + 70. Equal values are treated as if
          // last month were the upper.
          const [prevDrop, nowDrop] = now[point] > prev[point] ? [46, above] : [above, 70]
          return (
            <g key={day} opacity={out3((since - 0.1) / 0.4)}>
              <Label x={xOf(day) + 18 * side} y={yOf(prev[point]) + prevDrop} size={26} color={MUTED} anchor={anchor}>
                {`${trim(prev[point])}%`}
              </Label>
              <Label x={xOf(day) + 24 * side} y={yOf(now[point]) + nowDrop} color={BRAND} weight={800} anchor={anchor}>
                {`${trim(now[point])}%`}
              </Label>
            </g>
          )
        })}
        <g opacity={sm(gapK / 0.3)} stroke={markColor} strokeWidth={4}>
          <path d={`M${markX + 30 * away.side} ${markY[0]}V${markY[1]}m-10 0h20m0 ${markY[0] - markY[1]}h-20`} />
          <path
            d={`M${markX + 30 * away.side} ${(markY[0] + markY[1]) / 2}L${markX + 70 * away.side} ${below + 56 + away.drop}`}
            strokeWidth={3}
          />
          <g stroke="none">
            <Chip
              x={markX + 60 * away.side}
              y={below + 78 + away.drop}
              text={`${signedPoints(diffs[marked] ?? 0)} ${pointUnit}`}
              size={30}
              color="#fff"
              bg={markColor}
              anchor={marked ? "end" : "start"}
              scale={pop(gapK)}
            />
          </g>
        </g>

        <Card x={1300} y={130} w={510} h={730} />
        {[1570, 1680, 1780].map((x, i) => (
          <Label key={x} x={x} y={200} size={26} color={i === 1 ? BRAND : MUTED} anchor="end">
            {head[i + 1] ?? ""}
          </Label>
        ))}
        <path d="M1336 226H1776" stroke={GRID} strokeWidth={2} />
        {focus.map(({ day, point, row, since }) => {
          // Rows are 170 apart and the highlight is 150 high, which leaves 20 between two of them.
          const y = 330 + 170 * row
          const diff = diffs[point]
          // Right-aligned at the same `x` as the column heads above, so a column has to be moved
          // in both places.
          const cells = [
            { x: 1570, text: `${trim(prev[point])}%`, color: MUTED },
            { x: 1680, text: `${trim(now[point])}%`, color: BRAND },
            { x: 1780, text: signedPoints(diff), color: diff < 0 ? DOWN : UP },
          ]
          // Rows wait at a quarter of their opacity, so the table has its shape from the start and
          // fills up as the days are named.
          return (
            <g key={day} opacity={0.25 + 0.75 * out3(since / 0.45)}>
              {point === marked && (
                <rect
                  x={1320}
                  y={y - 92}
                  width={470}
                  height={150}
                  rx={18}
                  fill={markSoft}
                  opacity={out3(since / 0.45)}
                />
              )}
              <Label x={1340} y={y} size={sizeFor(txt(props, "dayPrefixRet").replace("{d}", String(day)), 34, 130)}>
                {txt(props, "dayPrefixRet").replace("{d}", String(day))}
              </Label>
              {cells.map(({ x, text, color }) => (
                <Label key={x} x={x} y={y} size={30} weight={800} color={color} anchor="end">
                  {text}
                </Label>
              ))}
              <Label x={1780} y={y + 40} size={22} color={FAINT} anchor="end">
                {pointUnit}
              </Label>
            </g>
          )
        })}
      </Svg>
    </Page>
  )
}

export default function MrCharts(props: SceneInput) {
  // A missing or unknown `part` leads to the daily chart. Both are called as plain functions, not
  // rendered as components; neither uses hooks, and one added there would belong to MrCharts.
  return txt(props, "part") === "retention" ? Retention(props) : Dau(props)
}
