// From the first visit to the payment: how many are left at each step, and how many that is of a thousand visitors.

export const meta = {
  params: {
    voiceCues: { label: "卡点实测", type: "list", default: [], help: "自动填写：秒|卡点词|句子" },
    voiceLeads: { label: "开口实测", type: "list", default: [], help: "自动填写：秒|句子" },
    brand: { label: "产品名", type: "text", default: "初月清单", maxLength: 8 },
    period: { label: "报告名", type: "text", default: "2025年9月月报", maxLength: 12 },
    sampleTag: { label: "示例标记", type: "text", default: "示例数据", maxLength: 8, help: "留空就不显示" },
    pageTitle: { label: "页名", type: "text", default: "转化漏斗", maxLength: 8 },
    stages: {
      label: "每一层的名称",
      type: "list",
      default: ["访问", "注册", "用起来", "付费"],
      min: 2,
      max: 5,
      maxLength: 6,
    },
    values: {
      label: "每一层的人数",
      type: "list",
      item: "number",
      default: [120000, 9600, 4320, 648],
      min: 2,
      max: 5,
      help: "从上到下",
    },
    rateLabels: {
      label: "每一步的转化率",
      type: "list",
      default: ["注册率", "使用率", "付费率"],
      min: 1,
      max: 4,
      maxLength: 6,
    },
    stageCues: {
      label: "人数卡点词",
      type: "list",
      default: ["十二万", "九千六百", "四千三百二十", "六百四十八"],
      min: 2,
      max: 5,
      maxLength: 8,
    },
    rateCues: {
      label: "转化率卡点词",
      type: "list",
      default: ["百分之八", "百分之四十五", "百分之十五"],
      min: 1,
      max: 4,
      maxLength: 8,
    },
    sentenceOf: {
      label: "每一层在第几句",
      type: "list",
      item: "number",
      default: [0, 0, 1, 2],
      min: 2,
      max: 5,
      help: "从 0 数起，找不到卡点词时用",
    },
    summaryTitle: { label: "右侧标题", type: "text", default: "走到这里的", maxLength: 8 },
    perBase: { label: "每多少人", type: "number", default: 1000 },
    perWord: { label: "“每”字", type: "text", default: "每", maxLength: 4 },
    perUnit: {
      label: "每千人的写法",
      type: "list",
      default: ["位访客", "人"],
      min: 2,
      max: 2,
      maxLength: 6,
      help: "人数的单位，和写在层名前的量词",
    },
    lossLabel: { label: "流失最多的一步", type: "text", default: "走了", maxLength: 8 },
    scaleNote: { label: "宽度说明", type: "text", default: "宽度按对数画出", maxLength: 14 },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Every position and size in the drawing is in pixels of this 1920 × 1080 stage; Stage alone
 * converts them to the real frame size.
 */
const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first and slowing towards 1: halfway through, at 0.5, it already returns 0.875.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** A short rise and fall round second `t0`. */
const blip = (t: number, t0: number, w = 0.5) => Math.max(0, 1 - Math.abs(t - t0) / w)

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // The smaller of the two ramps wins, so a scene shorter than both fades still dims at its ends.
  // At t = 0 the result is `least`, and half of `a` later it is midway between `least` and 1.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

// Params

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // An empty string is still a string and is returned as it is. That is how an emptied `sampleTag`
  // hides the badge in Headline; only values of another type fall back to the default.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  // Number(null) and Number("") are both 0, so these two are ruled out first; otherwise a blank
  // field would count as a real zero and hide the default.
  const isNumber = (value: unknown) => value != null && value !== "" && Number.isFinite(Number(value))
  // The first usable candidate wins: the given value, then the default from `meta`, then 0.
  // Numeric strings such as "1000" pass as well.
  return Number([params[key], defaultOf(key)].find(isNumber) ?? 0)
}

/**
 * Items come out as strings whatever they were, so a numeric list passes through here as text and
 * `nums` parses it again.
 */
const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // The given list stands before the default one, and the `find` below takes the first that has
  // items. A value that is no array is dropped here, so it acts like an empty list.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

function defaultOf(key: string): unknown {
  // The wider type allows a lookup by any string. A key that `meta` lacks gives undefined, which
  // the readers above turn into "", 0 or an empty list.
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

/**
 * Phrases, table entries and sentences all go through this before they are compared, so spaces and
 * line breaks never decide a match. Missing text becomes an empty string.
 */
const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

/**
 * `lead` replaces VOICE_LEAD for sentences without a measurement, and `stored` normalises a word
 * from the cue table before it is compared with the wanted phrase.
 */
type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  // Each sentence is copied with its squashed text beside it, and the character positions in `at`
  // are counted in that squashed text.
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // An entry reads seconds first and sentence second; reversing the pair makes the sentence the
  // key. Where two entries name the same sentence, the later one holds.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    // NaN marks a sentence without an entry, and the check below turns it, like any unreadable
    // number, into the default lead.
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  // Tries the most exact source first: the measured table, then the word timings of the sentence,
  // then an estimate from the phrase's place in the text. The result is in seconds of the scene,
  // as `fallback` must be.
  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    // Every string includes the empty string, so without this exit a blank cue would land on the
    // first sentence.
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      // The entry counts only while a sentence with exactly this text exists. Its seconds run from
      // the start of that sentence: "1.2|word|sentence" with a start of 5 gives 6.2.
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    // Only the first sentence holding the phrase is used, and within it the first occurrence. A
    // phrase that is said twice needs a longer wording to reach the second place.
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    // Spreading counts whole characters instead of UTF-16 units, so a character stored as a
    // surrogate pair counts once, here and in the lengths below.
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    // Takes the first word that ends beyond the phrase's start, so a phrase beginning inside a
    // word gets that word's time. With index 3, a word at 2 of length 2 matches, since 4 > 3.
    const word = words?.find(one => one.index + [...one.text].length > index)
    // Without word timings the speech is taken as even: a phrase at character 5 of 20, with the
    // voice running from second 1 to 5, lands at second 2.
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    // Gives the first sound of sentence `i`, not its start: the first word's time if there is one,
    // else the start plus the lead. An index without a sentence gives `fallback`.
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
  // Fields that are absent become empty strings, so the result has `count` items whatever the
  // entry holds. With a count of 3, "1.2|a|b|c" becomes "1.2", "a" and "b|c".
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Numbers

function group(v: number, digits = 0): string {
  // The sign is taken off and put back at the end, and the decimals are split off so that the
  // grouping below touches only the whole part.
  const [whole, decimals] = Math.abs(v).toFixed(digits).split(".")
  // A comma goes wherever a multiple of three digits remains up to the end, but not at the very
  // front: 120000 becomes 120,000 and 648 stays as it is.
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ",")
  return `${v < 0 ? "−" : ""}${grouped}${decimals ? `.${decimals}` : ""}`
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The smaller ratio keeps the whole stage in view. A frame of 1080 × 1920 gives 0.5625, and
  // `place` then moves the stage down by 656.25 to centre it. The outer div carries the
  // background, so the space left over is filled too.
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

/**
 * The viewBox has the size of the stage, so one SVG unit is one stage pixel, and shapes may reach
 * over the edge up to Stage's own clipping.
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
  // For "2025年9月月报" this adds five narrow characters at 0.6 and four wide ones at 1.02, which
  // makes 7.08, or about 184 pixels at size 26.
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
 * `y` is the baseline of the text, not its top. Without `font` the text inherits the one set by
 * Stage, and `pre` keeps double spaces such as those after the slash in Headline.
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
  // The pill's width in units of its font size: the text plus 1.1 for the padding at both ends.
  const letters = textWidth(text, 1) + 1.1
  // The width grows in step with the size, so `room / letters` is the size at which the pill just
  // fills its room.
  const size = Math.min(rest.size ?? 28, room / letters)
  const [w, h] = [letters * size, 1.6 * size]
  // The anchor is turned into a centre, because the pill is drawn around 0 and `scale` must grow
  // it from its middle. A pill 160 wide, anchored at its start, has its centre at x + 80.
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
  // SVG texts do not flow after one another, so each start is worked out from the estimated width
  // before it. A name of four Chinese characters is about 122 wide and puts the period at about
  // 300.
  const periodX = 160 + textWidth(name, 30) + 18
  // The badge grows leftwards from a fixed right edge at 1824, and its text ends at 1806. A longer
  // tag therefore moves the box's left edge and the dot, while the right margin stays.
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
const DOWN = "#e0484e"
const DOWN_SOFT = "#fde9ea"

/**
 * Chip reads these as default parameters when it is called, so they may stand below it, as long as
 * nothing renders before the module has loaded.
 */
const CHIP = { color: BRAND, bg: BRAND_SOFT }
const TAG = { bg: "#fff7e0", edge: "#f0c75e", dot: "#e3a008", text: "#8a6100" }

// Numbers

function nums(props: SceneInput, key: string): number[] {
  // Thousands separators and spaces are removed first, so "120,000" counts as 120000. Items that
  // are still no finite number drop out, and the later ones move up a place.
  const numbers = list(props, key).map(item => Number(item.replace(/[,\s]/g, "")))
  return numbers.filter(Number.isFinite)
}
/**
 * Expects a figure already on the scale of 0 to 100; a ratio has to be multiplied first, as the
 * summary card does.
 */
const pct = (v: number, digits = 1) => `${v.toFixed(digits)}%`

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
  // The mark is drawn in a square of side 1 and scaled by `s`. A second circle in the square's own
  // blue covers part of the white one and leaves the crescent, so both blues must stay the same.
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
  // The same box is drawn three times, shifted down by 6, by 2 and not at all. The two faint ones
  // make the shadow and have to come before the face.
  const size = { x, width: w, height: h, rx: r }
  return (
    <g opacity={opacity}>
      <rect {...size} y={y + 6} fill="rgba(30,45,80,.06)" />
      <rect {...size} y={y + 2} fill="rgba(30,45,80,.05)" />
      <rect {...size} y={y} fill={fill} stroke={stroke} strokeWidth={2} />
    </g>
  )
}

type TriProps = { x: number; y: number; s?: number; up?: boolean; color?: string }

/** Points up for a rise and down for a fall. */
function Tri({ x, y, s = 16, up = false, color = up ? UP : DOWN }: TriProps) {
  // SVG's y axis points down, so the sign turns the tip upwards for a rise and downwards for a
  // fall.
  const way = up ? 1 : -1
  return (
    <path
      d={`M${x - s} ${y + 0.55 * s * way}L${x} ${y - 0.75 * s * way}L${x + s} ${y + 0.55 * s * way}Z`}
      fill={color}
    />
  )
}
// end of kit

const SHADES = [BRAND, "#4a68f2", "#5a76f4", BRAND_DEEP, "#1d33a0"]
/**
 * The widest layer runs from 180 to 1100, which leaves the conversion rates their column from
 * about 1128 on. TOP and HEIGHT match the y and height of the summary card, so change them
 * together.
 */
const [CX, WIDTH, TOP, GAP, HEIGHT] = [640, 920, 150, 18, 676]
/**
 * A thousand dots in 50 columns make 20 rows, one dot for every thousandth of the first layer.
 */
const COLUMNS = 50

/** The dots light up scattered over the grid, and always in the same order. */
const DOT_ORDER = /* @__PURE__ */ (() => {
  const place = (j: number) => {
    // The sine of column and row, blown up, gives digits that look random but depend only on the
    // position. With Math.random the order could differ between two loads of the module.
    const v = Math.sin((j % COLUMNS) * 12.9898 + Math.floor(j / COLUMNS) * 78.233) * 43758.5453
    return v - Math.floor(v)
  }
  // Equal places are settled by the index, which leaves the order without ties.
  return Array.from({ length: 1000 }, (_, j) => j).sort((a, b) => place(a) - place(b) || a - b)
})()

/**
 * Keeps no state between frames: every position, count and opacity is worked out from `t`, so
 * frames can be drawn in any order.
 */
export default function MrFunnel(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const names = list(props, "stages")
  // A layer needs both a name and a number, so the shorter list decides how many are drawn.
  const n = Math.min(names.length, nums(props, "values").length)
  const vals = nums(props, "values").slice(0, n)
  // The floor of 1 keeps the logarithm below finite when a value is 0.
  const [least, most] = [Math.max(1, Math.min(...vals)), Math.max(...vals)]
  const widths = vals.map(v => {
    // Widths follow the logarithm, so that small layers stay wide enough for their text. With the
    // defaults, 9600 between 648 and 120000 gets a share of about 0.52 and a width of about 582,
    // and the smallest layer still gets 24% of WIDTH. Equal values would divide by zero, hence the
    // fixed 1.
    const share = most === least ? 1 : Math.log(Math.max(1, v) / least) / Math.log(most / least)
    return WIDTH * (0.24 + 0.76 * share)
  })
  // The layers and the gaps between them fill HEIGHT exactly: four layers get (676 − 54) / 4 =
  // 155.5 each.
  const height = (HEIGHT - GAP * (n - 1)) / n
  const topOf = (i: number) => TOP + i * (height + GAP)
  // After the slice, `vals[i]` is the layer above `v`, so rate `i` belongs to the step from layer
  // `i` to `i + 1`. The defaults give 8, 45 and 15 percent.
  const rates = vals.slice(1).map((v, i) => (v / Math.max(1, vals[i])) * 100)
  // The lowest rate is the step that loses the largest share, not the most people. In a tie the
  // first one gets the chip.
  const worst = rates.indexOf(Math.min(...rates))

  const s0 = start(0, 0.4)
  const [stageCues, rateCues, rateLabels] = ["stageCues", "rateCues", "rateLabels"].map(key => list(props, key))
  const sentenceOf = nums(props, "sentenceOf")
  const appear = vals.map((_, i) => {
    // Two neighbouring layers told in the same sentence would share one fallback time, so the
    // later one is held back by 1.6 seconds.
    const isSecond = i > 0 && sentenceOf[i] !== undefined && sentenceOf[i] === sentenceOf[i - 1]
    // The layer starts 0.1 seconds ahead of its word. If the cue is not found and the voice of
    // sentence 0 begins at 0.4, the default layers 0 and 1 come at 0.3 and 1.9.
    return at(stageCues[i] ?? "", start(sentenceOf[i] ?? i, s0 + 2 * i) + (isSecond ? 1.6 : 0)) - 0.1
  })
  // Without a cue of its own, a rate follows 1.2 seconds after the layer it leads to, hence `i +
  // 1`.
  const rateAt = rates.map((_, i) => at(rateCues[i] ?? "", appear[i + 1] + 1.2) - 0.05)

  const layer = (i: number, scale = 1) => {
    // The lower edge takes the width of the next layer, so the sides run on as one funnel across
    // the gaps. The last layer has no successor and narrows to 78% of its own width.
    const [top, bottom] = [widths[i], widths[i + 1] ?? 0.78 * widths[i]].map(width => (width * scale) / 2)
    const y = topOf(i)
    return `M${CX - top} ${y}H${CX + top}L${CX + bottom} ${y + height}H${CX - bottom}Z`
  }

  // What is left of all who came, at the layer that the voice has reached.
  const c = Math.max(0, appear.filter(second => second <= t).length - 1)
  // The first layer has nothing to shrink from and counts as finished at once. For the others, `k`
  // runs from 0 to 1 in the 0.7 seconds after their cue.
  const k = c ? out3((t - appear[c]) / 0.7) : 1
  const log = (v: number) => Math.log(Math.max(1, v))
  // Moves between two layers on the logarithmic scale that the widths use. With `k` at 0.5, the
  // way from 120000 to 9600 stands at about 33941, which is 28.3% of the visitors.
  const ratio = Math.exp(mix(log(vals[Math.max(0, c - 1)]), log(vals[c]), k)) / Math.max(1, vals[0])
  // The last default layer, 648 of 120000, comes to 5.4 in a thousand and so to 5 lit dots.
  const lit = Math.round(clamp(ratio) * 1000)
  // The lit dots are the front part of one fixed order, so as `lit` falls, dots go out one after
  // another and none jumps to a new place.
  const isLit = new Set(DOT_ORDER.slice(0, lit))
  // Few dots are easily lost in the grid, so they swell from 2.6 to 5 as their number falls from
  // 220 to 60; at 140 the radius is 3.8.
  const litRadius = mix(2.6, 5, clamp((220 - lit) / 160))
  const base = Math.max(1, num(props, "perBase"))
  // The first word follows the base, the second stands before the layer's name. A list with one
  // item leaves `counter` undefined, which the card replaces with nothing.
  const [perUnit, counter] = list(props, "perUnit")
  const path = `${names[0]} → ${names[c]}`

  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Svg>
        <Header props={props} title={txt(props, "pageTitle")} />
        {vals.map((_, i) => (
          <path
            key={i}
            d={layer(i)}
            fill={BRAND_SOFT}
            stroke="#d3dbf7"
            strokeWidth={2}
            strokeDasharray="10 8"
            opacity={0.9}
          />
        ))}
        {vals.map((v, i) => {
          // Negative until the layer's cue; the easing then holds at its start, and the layer
          // stays hidden with its count at 0.
          const since = t - appear[i]
          const k = out3(since / 0.55)
          // The layer opens sideways from 20% of its width while its height stays fixed. It is
          // fully opaque once `k` reaches 0.2, early in the movement.
          const shape = layer(i, 0.2 + 0.8 * k)
          return (
            <g key={i} opacity={sm(k / 0.2)}>
              <path d={shape} fill={SHADES[i % SHADES.length]} stroke="#fff" strokeWidth={2} />
              <path d={shape} fill="#fff" opacity={0.25 * blip(t, appear[i] + 0.25, 0.45)} />
              <Label x={CX} y={topOf(i) + 0.4 * height} color="rgba(255,255,255,.88)" anchor="middle">
                {names[i]}
              </Label>
              <Label x={CX} y={topOf(i) + 0.4 * height + 66} size={62} weight={900} color="#fff" anchor="middle">
                {group(Math.round(v * out3(since / 0.8)))}
              </Label>
            </g>
          )
        })}
        {rates.map((rate, i) => {
          const since = t - rateAt[i]
          // The row slides in from 30 pixels to the left over 0.45 seconds, while its figure
          // counts up for 0.6. The loss chip starts to show only after those 0.6 seconds, when the
          // rate has settled.
          const k = out3(since / 0.45)
          // The middle of the gap between the two layers that the rate connects; the line, arrow
          // and texts are all placed from it.
          const y = topOf(i + 1) - GAP / 2
          return (
            <g key={i} opacity={sm(k / 0.3)} transform={`translate(${-30 * (1 - k)} 0)`}>
              <path
                d={`M1128 ${y - 0.38 * height}V${y + 0.3 * height}`}
                stroke={GRID}
                strokeWidth={4}
                strokeLinecap="round"
              />
              <Tri x={1128} y={y + 0.34 * height} s={12} color={FAINT} />
              <Label x={1156} y={y - 8} size={28} color={MUTED}>
                {rateLabels[i] ?? ""}
              </Label>
              <Label x={1154} y={y + 52} size={60} weight={900} color={BRAND}>
                {pct(rate * out3(since / 0.6))}
              </Label>
              {i === worst && (
                <Chip
                  x={1156}
                  y={y + 96}
                  text={`${txt(props, "lossLabel")} ${pct(100 - rate)}`}
                  size={24}
                  color={DOWN}
                  bg={DOWN_SOFT}
                  anchor="start"
                  opacity={sm((since - 0.6) / 0.4)}
                />
              )}
            </g>
          )
        })}
        <g opacity={out3(t / 0.4)}>
          <Card x={1440} y={150} w={380} h={676} stroke={c === n - 1 && k === 1 ? BRAND : EDGE} />
          <Label x={1480} y={220} size={32} color={MUTED}>
            {txt(props, "summaryTitle")}
          </Label>
          <Label x={1480} y={272} size={sizeFor(path, 28, 310)} color={FAINT}>
            {path}
          </Label>
          <Label x={1476} y={374} size={92} weight={900} color={BRAND}>
            {pct(ratio * 100, ratio < 0.01 ? 2 : 1)}
          </Label>
          <path d="M1480 430H1780" stroke={GRID} strokeWidth={2} />
          <Label x={1480} y={490} size={28} color={MUTED}>
            {`${txt(props, "perWord")} ${group(base)} ${perUnit}`}
          </Label>
          <Label x={1476} y={576} size={76} weight={900}>
            {group(ratio * base, ratio * base < 100 ? 1 : 0)}
            <tspan dx={10} fontSize={32} fontWeight={700} fill={MUTED}>
              {(counter ?? "") + names[c]}
            </tspan>
          </Label>
          {DOT_ORDER.map(j => (
            <circle
              key={j}
              cx={1484 + (j % COLUMNS) * 6.1}
              cy={616 + Math.floor(j / COLUMNS) * 6.1}
              r={isLit.has(j) ? litRadius : 2.1}
              fill={isLit.has(j) ? BRAND : "#cfd6e2"}
            />
          ))}
          <Label x={1480} y={790} size={24} color={FAINT}>
            {txt(props, "scaleNote")}
          </Label>
        </g>
      </Svg>
    </Page>
  )
}
