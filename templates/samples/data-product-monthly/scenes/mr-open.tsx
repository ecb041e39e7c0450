// The film's frame: one good and one bad figure with a question, the title, and the month in four figures with an answer.

export const meta = {
  params: {
    part: "hook、title 或 recap",
    voiceCues: { label: "卡点实测", type: "list", default: [], help: "自动填写：秒|卡点词|句子" },
    voiceLeads: { label: "开口实测", type: "list", default: [], help: "自动填写：秒|句子" },
    brand: { label: "产品名", type: "text", default: "初月清单", maxLength: 8 },
    period: { label: "报告名", type: "text", default: "2025年9月月报", maxLength: 12 },
    sampleTag: { label: "示例标记", type: "text", default: "示例数据", maxLength: 8, help: "留空就不显示" },
    prevName: { label: "上月的名称", type: "text", default: "8月", maxLength: 6 },
    nowName: { label: "本月的名称", type: "text", default: "9月", maxLength: 6 },
    kpiALabel: { label: "左卡的指标", type: "text", default: "新增付费用户", maxLength: 10 },
    kpiAPrev: { label: "左卡上月的数", type: "number", default: 470 },
    kpiANow: { label: "左卡本月的数", type: "number", default: 648 },
    kpiAUnit: { label: "左卡的单位", type: "text", default: "人", maxLength: 4 },
    kpiACue: { label: "左卡卡点词", type: "text", default: "百分之三十八", maxLength: 8 },
    kpiBLabel: { label: "右卡的指标", type: "text", default: "新用户七日留存", maxLength: 10 },
    kpiBPrev: { label: "右卡上月的百分比", type: "number", default: 26 },
    kpiBNow: { label: "右卡本月的百分比", type: "number", default: 22 },
    kpiBCue: { label: "右卡卡点词", type: "text", default: "四个百分点", maxLength: 8 },
    pointUnit: { label: "百分点的写法", type: "text", default: "个点", maxLength: 4 },
    question: { label: "开场的问题", type: "text", default: "人来得更多，为什么留不住？", maxLength: 22 },
    title1: { label: "片名", type: "text", default: "九月月报", maxLength: 10 },
    subtitle: { label: "副标题", type: "text", default: "来得多，留得少", maxLength: 14 },
    team: { label: "片名上面的小字", type: "text", default: "初月清单 · 增长组", maxLength: 20 },
    footnote: {
      label: "片名下面的小字",
      type: "text",
      default: "产品和数字是虚构的，画面由代码画出",
      maxLength: 30,
    },
    summary: { label: "小结的页名", type: "text", default: "小结", maxLength: 8 },
    tileLabels: {
      label: "四个指标",
      type: "list",
      default: ["新增付费用户", "七日留存", "单日最高", "访问到付费"],
      min: 4,
      max: 4,
      maxLength: 8,
    },
    tileValues: {
      label: "四个数",
      type: "list",
      default: ["648 人", "22%", "26,400", "0.54%"],
      min: 4,
      max: 4,
      maxLength: 8,
    },
    tileDeltas: {
      label: "四个变化",
      type: "list",
      default: ["比上月 +38%", "比上月 −4 个点", "9/16 发布日", "每千人 5.4 人"],
      min: 4,
      max: 4,
      maxLength: 10,
    },
    tileTones: {
      label: "四个颜色",
      type: "list",
      default: ["up", "down", "flat", "flat"],
      min: 4,
      max: 4,
      maxLength: 8,
      help: "up 绿，down 红，其他灰",
    },
    goodLabel: { label: "好的一面", type: "text", default: "拉新", maxLength: 6 },
    goodText: { label: "好在哪里", type: "text", default: "变好了", maxLength: 8 },
    badLabel: { label: "坏的一面", type: "text", default: "留人", maxLength: 6 },
    badText: { label: "坏在哪里", type: "text", default: "变差了", maxLength: 8 },
    goodCue: { label: "好的一面卡点词", type: "text", default: "拉新", maxLength: 8 },
    badCue: { label: "坏的一面卡点词", type: "text", default: "留人", maxLength: 8 },
    closing: { label: "结尾大字", type: "text", default: "先陪新人走过第一周", maxLength: 14 },
    closingSub: { label: "结尾小字", type: "text", default: "十月的头一件事", maxLength: 24 },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Coordinates and sizes in the scenes are written for a stage of these dimensions. Stage scales
 * that stage into the real frame, so a scene doesn't need to know the output size.
 */
const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and settles slowly: halfway through, at 0.5, it has already reached 0.875. The clamp
 * lets callers pass raw time differences; before the start it rests at 0, after the end at 1.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * `p` is not clamped here, so a value outside 0 to 1 runs past `a` or `b`. Callers pass an eased,
 * clamped or fractional share.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
function outBack(v: number, c = 1.5): number {
  // `left` runs from -1 to 0, which makes the result exactly 0 at the start and 1 at the end. With
  // c = 1.5 the peak comes at left = -0.4: 1 - 0.16 + 0.24 = 1.08.
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // The smaller of the rise and the fall wins, so a scene too short for both still dims correctly
  // at each edge. With the defaults it begins and ends at 0.7; halfway through the rise it is at
  // 0.85.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // A string is taken as it is, even an empty one, so clearing a field really empties it; that is
  // how the sample tag is hidden. Only a missing or non-string value falls back to the default,
  // and then to "".
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Takes the first usable number of the given value, the default and 0. Numeric strings count, and
 * so does a real 0. Null and "" are ruled out by hand because Number() would turn both into 0 and
 * hide the default.
 */
function num({ params }: SceneInput, key: string): number {
  const isNumber = (value: unknown) => value != null && value !== "" && Number.isFinite(Number(value))
  return Number([params[key], defaultOf(key)].find(isNumber) ?? 0)
}

const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // Anything that isn't an array is dropped first, so a param of the wrong type behaves like a
  // missing one. When the default is empty too, as with `voiceCues` and `voiceLeads`, the result
  // is an empty list.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

/**
 * Reads the default out of `meta`, so a fallback is written in one place. `part` is described by a
 * plain string there and has no `default`, and an unknown key has no entry; both give undefined.
 */
function defaultOf(key: string): unknown {
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

/**
 * Phrases and sentences are compared without whitespace, so a space or line break added to the
 * narration doesn't break a match. Both sides of a comparison have to pass through here.
 */
const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

/**
 * `lead` replaces the assumed silence before a sentence's first sound. `stored` brings a word from
 * the `voiceCues` table into the form that is compared with the squashed phrase.
 */
type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // An entry reads seconds first, so it is reversed to make the squashed sentence the key and the
  // seconds the value. If a sentence is listed twice, the later entry wins.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  // When the voice is first heard in a sentence: its start plus the measured lead, or plus `lead`
  // if there is no entry or its number can't be read.
  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  // Finds the second at which a phrase is spoken, from the most exact source to the least: the
  // measured table, then the timing of single words, then an estimate from the phrase's place in
  // its sentence. An empty phrase gives the fallback at once, because "" would otherwise be found
  // in any sentence.
  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      // An entry counts only while its sentence still equals a current one, so measurements of a
      // reworded sentence are passed over. The seconds are relative to the sentence:
      // "1.2|word|sentence" with a sentence starting at 3 gives 4.2.
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    // If several sentences contain the phrase, the first one sets the beat. A cue word that is
    // also said earlier would therefore land too soon.
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    // Spreading counts whole characters, whereas `indexOf` counts UTF-16 units. The lengths below
    // are counted the same way, so a character made of two units doesn't shift the position.
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    // The first word that ends beyond the position is the one holding the phrase's first
    // character, even when the phrase begins in the middle of that word.
    const word = words?.find(one => one.index + [...one.text].length > index)
    // Without a word timing, speech is taken to run evenly from the first sound to the sentence's
    // end. For a sentence from 2 to 6 with a lead of 0.4 and a phrase at character 9 of 18, that
    // is halfway between 2.4 and 6, so 4.2.
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    // When sentence `i` is first heard: its first word's timing if there is one, otherwise the
    // estimate of `voiceOf`. With fewer sentences than that, the fallback holds, so a scene also
    // runs without narration.
    start(i: number, fallback: number): number {
      const sentence = sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? voiceOf(sentence)) : fallback
    },
    end: (i: number, fallback: number) => sentences[i]?.end ?? fallback,
  }
}

/** The last field is a sentence, which may hold bars itself. */
function fieldsOf(entry: string, count: number): string[] {
  // Returns exactly `count` fields, with "" for a missing one. With a count of 3, "1.2|word|a|b"
  // becomes "1.2", "word" and "a|b". Only the last field is squashed, which is why `at` passes the
  // word through `stored`.
  const parts = entry.split("|")
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Numbers

function group(v: number, digits = 0): string {
  // The absolute value is formatted so that the sign can be put in front as a true minus, not a
  // hyphen. Commas go into the whole part only: 26400 becomes "26,400".
  const [whole, decimals] = Math.abs(v).toFixed(digits).split(".")
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ",")
  return `${v < 0 ? "−" : ""}${grouped}${decimals ? `.${decimals}` : ""}`
}

// Lines

type Point = readonly [x: number, y: number]

/** The place `k` points along a line; halfway between two points at a half. */
function pointAt(points: readonly Point[], k: number): Point {
  if (!points.length) return [0, 0]
  const at = clamp(k, 0, points.length - 1)
  // On a whole number, floor and ceil name the same point and the remainder is 0, so the last
  // point needs no special case. At k = 1.5 the result lies halfway between points 1 and 2.
  const [x, y] = points[Math.floor(at)]
  const [nextX, nextY] = points[Math.ceil(at)]
  return [mix(x, nextX, at % 1), mix(y, nextY, at % 1)]
}

/** A line through its points, drawn as far as `k` points. */
function linePath(points: readonly Point[], k: number): string {
  if (!points.length) return ""
  // `k` counts steps between points, so a line of 12 points is complete at 11. Whole points passed
  // so far are kept, and a part step adds an interpolated tip, which makes the line grow smoothly
  // instead of jumping.
  const at = clamp(k, 0, points.length - 1)
  const drawn = points.slice(0, Math.floor(at) + 1)
  if (at % 1) drawn.push(pointAt(points, at))
  return `M${drawn.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}`
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The smaller ratio fits the whole stage in, and the translation centres what is left over. A
  // frame of 1080 × 1920 gives a fit of 0.5625 and an offset of 656.25 px from the top. This
  // relies on the transform origin at the top left; the outer background fills the bands.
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
 * The view box equals the stage, so one SVG unit is one stage pixel and drawings line up with HTML
 * layers placed beside them.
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
  // Characters up to U+00FF count 0.6 of the size and others 1.02, including the true minus sign.
  // "648 人" at 70 gives (4 × 0.6 + 1.02) × 70, about 239. Letter spacing is not counted, so leave
  // some room for it.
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
 * `y` is the baseline, not the middle. White space is preserved because KpiCard leads its chip
 * text with spaces to make room for the triangle drawn over it.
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
  // The pill's width in units of its text size: the estimated letters plus 1.1 for both ends.
  // Dividing `room` by it gives the largest size at which the whole pill fits, not just its text.
  const letters = textWidth(text, 1) + 1.1
  const size = Math.min(rest.size ?? 28, room / letters)
  const [w, h] = [letters * size, 1.6 * size]
  // The pill is drawn around its own origin, so `scale` makes it grow from its centre. The anchor
  // therefore has to be turned into a centre first: for "start" that is half a width to the right
  // of `x`.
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
  const characters = [...text]
  return (
    <span style={style}>
      {characters.map((character, i) => {
        // Characters follow one another, each taking an equal share of `p`. With 9 characters
        // there are 12 shares: the first is done at 1/12 and the last at 9/12, leaving the end of
        // `p` for the finished text to stand.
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
  // SVG text doesn't flow, so the period and the page name are placed by estimated widths. The
  // sizes 30 and 26 given here must match those of the labels they measure, or the texts will
  // drift apart or overlap.
  const periodX = 160 + textWidth(name, 30) + 18
  // The tag is laid out from its right edge at 1824, which leaves the same 96 px margin as the
  // mark on the left. A longer text widens it leftwards. The 56 extra px hold the dot and the
  // padding.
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
 * Chip and Headline use these constants although they stand further up. That works because they
 * are read when a component renders, after the module has loaded, so don't read them at module
 * level above this line.
 */
const CHIP = { color: BRAND, bg: BRAND_SOFT }
const TAG = { bg: "#fff7e0", edge: "#f0c75e", dot: "#e3a008", text: "#8a6100" }

/** How what comes in goes too far: a little more than in other reports. */
const pop = (v: number) => outBack(v, 1.6)

/**
 * Going back through Number drops trailing zeros: 22.0 is written "22", while 26.5 keeps its
 * decimal.
 */
const trim = (v: number, digits = 1) => String(Number(v.toFixed(digits)))
/**
 * Zero gets a plus sign. The digits come from the absolute value, so the true minus isn't joined
 * by a hyphen.
 */
const signed = (v: number, digits = 0) => `${v < 0 ? "−" : "+"}${Math.abs(v).toFixed(digits)}`

/** With one decimal, unless it is a whole number. */
const signedPoints = (v: number) => signed(v, Number.isInteger(Number(v.toFixed(6))) ? 0 : 1)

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
  // Drawn in a unit square and scaled by `s`, so radii and stroke widths are fractions of the
  // side. The second circle has the colour of the square and covers part of the white one, which
  // leaves the crescent; change both colours together.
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

/**
 * The shadow is two faint copies of the shape, shifted down by 6 and 2 px beneath the card. They
 * share x, width, height and radius with it, so a change of size keeps them aligned.
 */
function Card({ x, y, w, h, opacity, stroke = EDGE, fill = CARD, r = 22 }: CardProps) {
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
  // SVG's y axis points down, so a rise needs its tip at a smaller y. The sign mirrors the shape
  // around `y`, with the tip 0.75 of `s` away on one side and the base 0.55 on the other.
  const way = up ? 1 : -1
  return (
    <path
      d={`M${x - s} ${y + 0.55 * s * way}L${x} ${y - 0.75 * s * way}L${x + s} ${y + 0.55 * s * way}Z`}
      fill={color}
    />
  )
}
// end of kit

type Kpi = {
  props: SceneInput
  x: number
  y: number
  w: number
  h: number
  label: string
  prev: number
  now: number
  unit: string
  /** Compares amounts by their ratio, and percentages by their difference. */
  mode: "ratio" | "diff"
  /** From 0 to 1: the figure rolls, its change pops up, the card shows. */
  roll: number
  pop: number
  show: number
}

/**
 * The `pop` prop is renamed to `chip` because the easing function `pop` is needed in the same body
 * to scale the change pill.
 */
function KpiCard({ props, x, y, w, h, label, prev, now, unit, mode, roll, pop: chip, show }: Kpi) {
  const isRatio = mode === "ratio"
  // Only the big figure and the second bar follow this rolling value. The change and the
  // comparison use the final numbers, so they don't flicker while it counts.
  const v = mix(prev, now, out3(roll))
  // For 470 and 648 the ratio gives 37.87, written "+38%"; for 26 and 22 the difference gives -4,
  // written in points. The tiny floor keeps a previous value of 0 from dividing by zero.
  const change = isRatio ? (now / Math.max(0.000000001, prev) - 1) * 100 : now - prev
  const isUp = change >= 0
  const changeText = isRatio ? `${signed(change)}%` : `${signedPoints(change)} ${txt(props, "pointUnit")}`
  const written = (value: number) => (isRatio ? `${group(value)} ${unit}`.trim() : `${trim(value)}%`)
  const names = [txt(props, "prevName"), txt(props, "nowName")]
  const comparison = `${names[0]} ${written(prev)}  →  ${names[1]} ${written(now)}`
  const foot = y + h - 70
  // Both bars share the larger end value as their scale, so their heights compare fairly and the
  // scale stays put while the figure rolls. The floor avoids 0 / 0 when both are zero.
  const full = Math.max(prev, now, 0.000000001)
  const bars = [
    { x: x + w - 250, value: prev, color: PREV, opacity: 0.8 },
    { x: x + w - 130, value: v, color: isRatio ? BRAND : DOWN, opacity: 1 },
  ]
  return (
    <g opacity={show}>
      <Card x={x} y={y} w={w} h={h} />
      <Label x={x + 52} y={y + 78} size={36} color={MUTED}>
        {label}
      </Label>
      <Label x={x + 48} y={y + 236} size={124} weight={900} spacing={-2}>
        {isRatio ? group(v) : trim(v)}
        <tspan dx={10} fontSize={48} fontWeight={700} letterSpacing={0} fill={MUTED}>
          {isRatio ? unit : "%"}
        </tspan>
      </Label>
      <Label x={x + 52} y={y + 300} size={sizeFor(comparison, 28, w - 330)} color={FAINT}>
        {comparison}
      </Label>
      {bars.map(({ x, value, color, opacity }, i) => {
        // The larger value gets h - 190, which is 260 px on a card of 450; 470 against 648 then
        // stands about 189 px high. Negative values are drawn as 0, since a rect can't have a
        // negative height.
        const height = ((h - 190) * Math.max(0, value)) / full
        return (
          <g key={i}>
            <rect x={x} y={foot - height} width={84} height={height} rx={10} fill={color} opacity={opacity} />
            <Label x={x + 42} y={foot + 38} size={24} color={MUTED} anchor="middle">
              {names[i]}
            </Label>
          </g>
        )
      })}
      <g opacity={sm(chip / 0.25)}>
        <Chip
          x={x + 52}
          y={y + h - 62}
          text={`   ${changeText}`}
          size={42}
          color={isUp ? UP : DOWN}
          bg={isUp ? UP_SOFT : DOWN_SOFT}
          anchor="start"
          scale={pop(chip)}
        />
        <Tri x={x + 90} y={y + h - 64} s={15} up={isUp} />
      </g>
    </g>
  )
}

function Hook(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  // Each fallback builds on the beat before it, so a measured start also moves the later guesses.
  // Without narration the three beats fall at 0.4, 4.8 and 8.2.
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 4.4)
  const s2 = start(2, s1 + 3.4)
  // The figure finishes rolling on its cue word, and the change pops up around the same moment.
  // Without narration card A rolls from 0.6 to 3.4. The roll lasts at least 0.6 seconds, so a cue
  // close to the sentence's start can't make the divisor zero or negative.
  const cueA = at(txt(props, "kpiACue"), s0 + 3)
  const cueB = at(txt(props, "kpiBCue"), s1 + 2.4)
  const q = sm((t - s2 + 0.1) / 0.5)
  // Gathers what both cards share and reads their params by prefix: "kpiA" leads to `kpiALabel`,
  // `kpiAPrev` and `kpiANow`. Renaming a param in `meta` breaks this link without a type error.
  const card = (name: string) => ({
    props,
    y: 170,
    w: 800,
    h: 450,
    label: txt(props, `${name}Label`),
    prev: num(props, `${name}Prev`),
    now: num(props, `${name}Now`),
  })
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.25)}>
      <Svg>
        <Header props={props} />
        <KpiCard
          {...card("kpiA")}
          x={130}
          unit={txt(props, "kpiAUnit")}
          mode="ratio"
          roll={clamp((t - s0 - 0.2) / Math.max(0.6, cueA - s0 - 0.2))}
          pop={clamp((t - cueA + 0.05) / 0.4)}
          show={1}
        />
        <KpiCard
          {...card("kpiB")}
          x={990}
          unit="%"
          mode="diff"
          roll={clamp((t - s1 - 0.1) / Math.max(0.6, cueB - s1 - 0.1))}
          pop={clamp((t - cueB + 0.05) / 0.4)}
          show={0.4 + 0.6 * sm((t - s1 + 0.3) / 0.4)}
        />
        <g strokeWidth={4} opacity={q}>
          <path d="M530 688H1390" stroke={GRID} />
          <path d="M530 650V688" stroke={UP} />
          <path d="M1390 650V688" stroke={DOWN} />
        </g>
      </Svg>
      <div style={{ ...FILL, top: 712, textAlign: "center", fontSize: 70, fontWeight: 900, letterSpacing: 2 }}>
        <Reveal text={txt(props, "question")} p={sm((t - s2 + 0.05) / 1.1)} />
      </div>
    </Page>
  )
}

/**
 * Heights of the small chart as shares of 200 px: 0.78 lands at y = 664. There are 12 points, 50
 * px apart, and Title draws up to step 11, so a change in their number must also change that 11
 * and perhaps the spacing.
 */
const SPARK = [0.3, 0.34, 0.31, 0.38, 0.36, 0.42, 0.4, 0.78, 0.6, 0.55, 0.57, 0.56]

function Title(props: SceneInput) {
  const { t, dur } = cues(props)
  // These beats count from the start of the scene and not from the narration, so the title builds
  // up at the same pace whatever is said.
  const [a, b, c] = [sm((t - 0.05) / 0.6), sm((t - 0.45) / 0.5), sm((t - 0.8) / 0.5)]
  const spark = SPARK.map((value, i): Point => [1130 + 50 * i, 820 - 200 * value])
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Svg>
        <Header props={props} />
        {[1, 0.62, 0.44, 0.26].map((share, i) => {
          // The bars open outwards from a common centre at x = 1400, each 0.18 seconds after the
          // one above. Before its turn a bar has width 0, because `out3` clamps negative time.
          const width = 560 * share * out3((t - 0.1 - 0.18 * i) / 0.5)
          const place = { x: 1400 - width / 2, y: 230 + 92 * i, width, height: 72, rx: 16 }
          return <rect key={share} {...place} fill={i === 3 ? BRAND_DEEP : BRAND} opacity={1 - 0.16 * i} />
        })}
        <g opacity={b}>
          <rect x={1100} y={600} width={600} height={250} rx={22} fill="#fff" stroke={EDGE} strokeWidth={2} />
          <path
            d={linePath(spark, 11 * sm((t - 0.5) / 1.3))}
            fill="none"
            stroke={BRAND}
            strokeWidth={6}
            strokeLinejoin="round"
            strokeLinecap="round"
          />
          <path d="M1130 660H1680M1130 720H1680M1130 780H1680" stroke={GRID} strokeWidth={2} opacity={0.8} />
        </g>
      </Svg>
      <div style={{ position: "absolute", left: 150, top: 300, width: 900 }}>
        <div style={{ fontSize: 36, color: MUTED, letterSpacing: 2, opacity: a }}>{txt(props, "team")}</div>
        <Reveal
          text={txt(props, "title1")}
          p={a}
          style={{
            display: "block",
            marginTop: 18,
            fontSize: sizeFor(txt(props, "title1"), 124, 860),
            fontWeight: 900,
            letterSpacing: 2,
            lineHeight: 1.1,
          }}
        />
        <div style={{ marginTop: 26, fontSize: 58, fontWeight: 800, color: BRAND, letterSpacing: 4, opacity: b }}>
          {txt(props, "subtitle")}
        </div>
        <div style={{ marginTop: 34, fontSize: 26, color: FAINT, letterSpacing: 1, opacity: c }}>
          {txt(props, "footnote")}
        </div>
      </div>
    </Page>
  )
}

const TONES: Record<string, { color: string; bg: string }> = {
  up: { color: UP, bg: UP_SOFT },
  down: { color: DOWN, bg: DOWN_SOFT },
}

function Recap(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 4)
  // The lists belong together by position: entry `i` of each describes tile `i`. A missing value
  // or change is shown as empty text, and an unknown tone as grey.
  const [values, deltas, tones] = ["tileValues", "tileDeltas", "tileTones"].map(key => list(props, key))
  // Here `k` is the number of seconds since the verdict's cue word, negative before it. Each
  // verdict has its own cue, so the second card waits for its word; without narration they come at
  // 1.8 and 3.0.
  const verdicts = [
    { name: "good", x: 160, k: t - at(txt(props, "goodCue"), s0 + 1.4), color: UP, fill: "#f6fcf8" },
    { name: "bad", x: 1000, k: t - at(txt(props, "badCue"), s0 + 2.6), color: DOWN, fill: "#fff7f7" },
  ]
  // Both signs are drawn for a card at x = 0, around the circle's centre at (110, 560), and then
  // moved by the card's `x`. The keys must match the verdict names.
  const signs: Record<string, string> = { good: "M84 562L104 582L138 542", bad: "M88 538L132 582M132 538L88 582" }
  return (
    <Page input={props} opacity={fadeEdges(t, dur, 0.05, 0.6)}>
      <Svg>
        <Header props={props} title={txt(props, "summary")} />
        {list(props, "tileLabels")
          .slice(0, 4)
          .map((label, i) => {
            // Tiles of 390 px with gaps of 30: the fourth ends at 135 + 1260 + 390 = 1785, which
            // leaves 135 px on the right as on the left.
            const x = 135 + 420 * i
            const k = out3((t - 0.05 - 0.12 * i) / 0.45)
            const value = values[i] ?? ""
            return (
              <g key={i} opacity={k} transform={`translate(0 ${30 * (1 - k)})`}>
                <Card x={x} y={160} w={390} h={240} />
                <Label x={x + 36} y={218} color={MUTED}>
                  {label}
                </Label>
                <Label x={x + 34} y={306} size={sizeFor(value, 70, 330)} weight={900}>
                  {value}
                </Label>
                <Chip
                  x={x + 36}
                  y={358}
                  text={deltas[i] ?? ""}
                  size={26}
                  anchor="start"
                  room={330}
                  {...(TONES[tones[i]] ?? { color: MUTED, bg: PALE })}
                />
              </g>
            )
          })}
        {verdicts.map(({ name, x, k: since, color, fill }) => {
          const k = clamp((since + 0.05) / 0.45)
          const [label, judgement] = [txt(props, `${name}Label`), txt(props, `${name}Text`)]
          // Label and judgement shrink together until both and the gap fit into 520 px. Five
          // Chinese characters measure about 326 + 28 at 64, so they keep the full size.
          const size = Math.min(64, (64 * 520) / (textWidth(label + judgement, 64) + 28))
          // Transforms apply from right to left: the card's centre moves to the origin, is scaled,
          // and moves back. Without the two shifts the card would slide away from the stage's
          // corner as it grows from 0.9.
          const grow = `translate(${x + 380} 560) scale(${0.9 + 0.1 * pop(k)}) translate(${-x - 380} -560)`
          return (
            <g key={name} opacity={sm(k / 0.3)} transform={grow}>
              <Card x={x} y={460} w={760} h={200} stroke={color} fill={fill} />
              <circle cx={x + 110} cy={560} r={52} fill={color} />
              <path
                d={signs[name]}
                transform={`translate(${x} 0)`}
                fill="none"
                stroke="#fff"
                strokeWidth={11}
                strokeLinecap="round"
                strokeLinejoin="round"
              />
              <Label x={x + 196} y={584} size={size} weight={900}>
                {label}
              </Label>
              <Label x={x + 196 + textWidth(label, size) + 28} y={584} size={size} weight={900} color={color}>
                {judgement}
              </Label>
            </g>
          )
        })}
      </Svg>
      <div style={{ ...FILL, top: 700, textAlign: "center", opacity: sm((t - s1 + 0.1) / 0.5) }}>
        <div style={{ position: "relative", display: "inline-block", fontSize: 80, fontWeight: 900, letterSpacing: 4 }}>
          <div
            style={{
              position: "absolute",
              left: 0,
              bottom: -8,
              width: `${100 * out3((t - s1 - 0.5) / 0.8)}%`,
              height: 10,
              borderRadius: 5,
              background: BRAND,
            }}
          />
          <Reveal text={txt(props, "closing")} p={sm((t - s1) / 0.9)} />
        </div>
        <div
          style={{
            marginTop: 24,
            fontSize: 32,
            fontWeight: 700,
            color: MUTED,
            letterSpacing: 2,
            opacity: sm((t - s1 - 1) / 0.5),
          }}
        >
          {txt(props, "closingSub")}
        </div>
      </div>
    </Page>
  )
}

/**
 * The scenes are called as plain functions with the same props. Any other `part`, including a
 * missing one, shows the hook.
 */
export default function MrOpen(props: SceneInput) {
  const part = txt(props, "part")
  return part === "title" ? Title(props) : part === "recap" ? Recap(props) : Hook(props)
}
