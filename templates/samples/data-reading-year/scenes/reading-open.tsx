// The film's frame: how many books fit into a year, and those that wait for the next.

export const meta = {
  params: {
    voiceCues: { label: "卡点实测", type: "list", default: [], help: "自动填写：秒|卡点词|句子" },
    voiceLeads: { label: "开口实测", type: "list", default: [], help: "自动填写：秒|句子" },
    part: "hook（开场）或 next（结尾）",
    header: { label: "左上角的报告名", type: "text", default: "小满的 2025 阅读报告", maxLength: 20 },
    sampleTag: { label: "示例标记", type: "text", default: "示例数据", maxLength: 8 },
    questionLines: {
      label: "开场的问题",
      type: "list",
      default: ["每天都要上班，", "一年能读几本书？"],
      min: 1,
      max: 3,
      maxLength: 10,
      help: "一项一行",
    },
    monthly: {
      label: "每月读完几本",
      type: "list",
      item: "number",
      default: [2, 4, 2, 3, 2, 1, 4, 5, 2, 3, 1, 2],
      min: 12,
      max: 12,
    },
    monthLabels: {
      label: "月份的写法",
      type: "list",
      default: ["1月", "2月", "3月", "4月", "5月", "6月", "7月", "8月", "9月", "10月", "11月", "12月"],
      min: 12,
      max: 12,
      maxLength: 4,
    },
    days: { label: "一年有几天", type: "number", default: 365, min: 1, max: 366 },
    unit: { label: "书的单位", type: "text", default: "本书", maxLength: 6 },
    range: { label: "起止日期", type: "text", default: "2025.1.1 – 12.31", maxLength: 20 },
    eqFmt: {
      label: "算式",
      type: "text",
      default: "{days} 天 ÷ {n} 本",
      maxLength: 20,
      help: "{days} 是天数，{n} 是本数",
    },
    perFmt: { label: "算出的天数", type: "text", default: "≈ {x} 天", maxLength: 12, help: "{x} 带一位小数" },
    everyFmt: { label: "结论", type: "text", default: "大约 {r} 天读完一本", maxLength: 18, help: "{r} 是整数" },
    answerCue: { label: "答案卡点词", type: "text", default: "三十一本", maxLength: 8 },
    everyCue: { label: "间隔卡点词", type: "text", default: "十二天", maxLength: 8 },
    nextTitle: { label: "书单标题", type: "text", default: "明年想读的三本", maxLength: 12 },
    nextBooks: {
      label: "明年的书",
      type: "list",
      default: [
        { title: "迟到的邮差", tag: "小说", note: "同事说结尾会哭" },
        { title: "一朵云有多重", tag: "科普", note: "一直想知道答案" },
        { title: "外婆的县城", tag: "历史", note: "那也是我长大的地方" },
      ],
      min: 1,
      max: 3,
      maxLength: 16,
      item: [
        { key: "title", label: "书名" },
        { key: "tag", label: "类别" },
        { key: "note", label: "一句话" },
      ],
    },
    closing: { label: "结尾大字", type: "text", default: "明年，还是每天28分钟", maxLength: 14 },
    closingSub: { label: "结尾小字", type: "text", default: "小满的 2025 阅读报告", maxLength: 24 },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Hard-coded positions further down, such as the dial's centre or the tag that ends at x 1800, are
 * in these units, so a change here means laying the scenes out again.
 */
const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then settling: half-way through the time, 0.5 gives 1 - 0.125 = 0.875.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp p, so a share outside 0 to 1 lands outside a and b.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
function outBack(v: number, c = 1.5): number {
  // Runs from -1 to 0, so the curve starts at 1 - (c + 1) + c = 0 and ends at 1. With c at 1.5 the
  // peak comes at v = 0.6: 1 - 0.16 + 0.24 = 1.08.
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // The darker of the two ramps wins, which also holds in a scene too short for both. With the
  // defaults, t = 0 gives 0.7 and t = 0.06 gives 0.85. Both a and b must be above 0, as they are
  // divisors.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

/** Looks like chance, and is the same in every frame. */
function hash(n: number): number {
  // Subtracting the floor keeps the result from 0 up to, but not including, 1, for negative sines
  // too: -0.3 becomes 0.7.
  const v = Math.sin(127.1 * n + 311.7) * 43758.5453
  return v - Math.floor(v)
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string is still a string and is kept, so a text can be blanked on purpose. The
  // default steps in for a missing value or one of another type.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Takes the first usable value of the param and its default, or 0 if neither is one. Numbers
 * written as text count. Null and the empty string are ruled out by hand, because Number turns
 * both into 0 and they would hide the default.
 */
function num({ params }: SceneInput, key: string): number {
  const isNumber = (value: unknown) => value != null && value !== "" && Number.isFinite(Number(value))
  return Number([params[key], defaultOf(key)].find(isNumber) ?? 0)
}

const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // A value that is no array is dropped here, so it too gives way to the default. Where the
  // default is itself empty, as for voiceCues, the result is an empty list and callers can loop
  // without a check.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

/**
 * Gives undefined for an unknown key and also for part, whose entry in meta is a plain string
 * without a default.
 */
function defaultOf(key: string): unknown {
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

/**
 * Phrases and sentences are compared without whitespace, so a line break or a space in the
 * narration does not stop a match.
 */
const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

/**
 * Here lead is the number of seconds assumed between a sentence's start and its voice, and stored
 * prepares a word from the voiceCues table before it is compared with the squashed phrase.
 */
type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // Reversing "seconds, sentence" makes the sentence the key. If a sentence is listed twice, the
  // later entry replaces the earlier one; in the cue table below, the first fitting row wins.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  // The first sound of a sentence, in seconds of the scene. NaN marks a sentence without a
  // measurement, so that a measured 0 is kept and does not turn into the assumed lead.
  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  // Tries the sources from the most exact to the least: a measured row of the table, the timing of
  // the spoken word, an estimate from the position in the sentence, and last the fallback. A blank
  // phrase must leave early, because every string includes the empty one and the first sentence
  // would match.
  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      // Word and sentence must both fit, which is how a row lapses once its sentence is reworded.
      // Its seconds count from the sentence's start, not from the start of the scene.
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    // The first sentence with the phrase is taken; a later repetition gets no beat.
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    // Counts whole characters, not UTF-16 units, so a rare character or an emoji before the phrase
    // counts as one. In "我一年读了三十一本书" the phrase "三十一本" has index 5.
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    // The first word that ends beyond the index holds the phrase's first character: a word at 4
    // with two characters reaches 6, which is past 5. The phrase may therefore begin inside a word
    // and still take that word's start.
    const word = words?.find(one => one.index + [...one.text].length > index)
    // Without word timings the voice is taken to run evenly: index 5 of 10 characters lies
    // half-way between the first sound and the sentence's end. The max avoids a division by zero.
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    // When sentence i is heard, not when it is scheduled: its first word if timed, else its start
    // plus the measured or assumed lead. The voiceCues table plays no part here.
    start(i: number, fallback: number): number {
      const sentence = sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? voiceOf(sentence)) : fallback
    },
    end: (i: number, fallback: number) => sentences[i]?.end ?? fallback,
  }
}

/** The last field is a sentence, which may hold bars itself. */
function fieldsOf(entry: string, count: number): string[] {
  // With a count of 3, "1.2|word|a|b" gives "1.2", "word" and "a|b". Missing fields become empty
  // strings, so the result has the expected length even for a malformed entry.
  const parts = entry.split("|")
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The smaller ratio keeps the whole stage visible. In a frame of 1080 × 1920 it is 0.5625, the
  // stage is 607.5 high, and 656.25 remain above and below, filled by the background of the outer
  // div.
  const fit = Math.min(width / W, height / H)
  // The offsets are measured from the top left corner, so they depend on the transform origin "0
  // 0" below; with the default centre the stage would land elsewhere.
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
 * The view box has the stage's own size, so SVG units and the pixels of neighbouring divs are the
 * same and both can share coordinates.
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
  // At size 100, "12天" counts 0.6 + 0.6 + 1.02, which makes 222. Letter spacing is not part of the
  // sum, so callers that use it need some room to spare.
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
 * Here y is the baseline. Without a font or colour the text inherits those of the stage.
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

/** Shows a text character by character, complete a little before `p` is 1. */
function Reveal({ text, p, style }: { text: string; p: number; style?: CSSProperties }) {
  // Spreading splits by whole characters, so a surrogate pair is not torn into two broken spans.
  const characters = [...text]
  return (
    <span style={style}>
      {characters.map((character, i) => {
        // Character i starts at p = i / (length + 3) and is done one step later. Of seven
        // characters the last is complete at p = 0.7. The spans are inline blocks because a
        // transform has no effect on plain inline text.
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
// end of kit

// kit
import type { ComponentProps } from "react"

const PAPER = "#f3e6cb"
const INK = "#3b2a1e"
const LINE = "rgba(244,232,212,.14)"
/**
 * Hook goes through these with i % 8, so the number there has to follow the length of this list;
 * COVERS picks three of them by position.
 */
const SPINES = ["#c8643b", "#d9a441", "#6f8a4e", "#4f8a8b", "#9a4450", "#41607f", "#b9875a", "#7d5a8c"]

/** For large figures, titles and quotes. */
const SERIF = '"Songti SC", STSong, "Noto Serif CJK SC", "Source Han Serif SC", serif'
const DEG = Math.PI / 180

/** The study follows the work's colours; books and paper keep their own. */
function colors({ theme }: SceneInput) {
  // The fallback applies to an empty string as well as to a missing theme or colour.
  return {
    bg: theme?.background || "#1d140f",
    text: theme?.text || "#f4e8d4",
    accent: theme?.accent || "#f0a64a",
    muted: theme?.muted || "#b9a487",
  }
}

/** The scene's clock. This film's voice begins a little sooner than the other reports'. */
const timing = (props: SceneInput) => cues(props, { lead: 0.35, stored: word => word })

// Params

/** What is no positive number counts as 0, so that months keep their places. */
const nums = (props: SceneInput, key: string) =>
  entries(props, key).map(item => (Number.isFinite(Number(item)) ? Math.max(0, Number(item)) : 0))

/** A list of records. A text stands for one, with a bar between its fields. */
function items(props: SceneInput, key: string): Record<string, unknown>[] {
  const params: Record<string, unknown> = meta.params
  // Works for keys whose entry in meta describes its fields in an item array, as nextBooks does;
  // the "number" of monthly has no fields to map over.
  const { item } = params[key] as { item: { key: string }[] }
  return entries(props, key).map(entry => {
    if (typeof entry !== "string") return entry as Record<string, unknown>
    const parts = entry.split("|")
    // Fields are matched by position, so the order of item in meta decides what the text means:
    // "迟到的邮差|小说|同事说结尾会哭" becomes title, tag and note. Missing parts are empty, surplus ones are
    // dropped.
    return Object.fromEntries(item.map((field, i) => [field.key, parts[i] ?? ""]))
  })
}

/**
 * A missing record, a missing field and null all give an empty text, so the words "undefined" and
 * "null" do not reach the picture.
 */
const textOf = (item: Record<string, unknown> | undefined, key: string) => String(item?.[key] ?? "")

/**
 * With days 365 and n 31, "{days} 天 ÷ {n} 本" becomes "365 天 ÷ 31 本". A name without a value
 * vanishes from the text. The own-property check keeps inherited names such as toString from being
 * filled in.
 */
const fmt = (pattern: string, values: Record<string, string | number>) =>
  pattern.replace(/\{(\w+)\}/g, (_, name) => (Object.hasOwn(values, name) ? String(values[name]) : ""))

// Layers

type RoomProps = {
  input: SceneInput
  /**
   * Seconds of dimming at the start and at the end; both must be above 0 for fadeEdges.
   */
  fade?: [number, number]
  /**
   * Shares of the stage's width and height, so [0.5, 0.06] is the middle, close to the top.
   */
  glow: [number, number]
  strength?: number
  children: ReactNode
}

/** The scene's stage: the room with the lamp's glow at a point of the frame, and whose report it is. */
function Room({ input, fade = [0.1, 0.3], glow, strength = 1, children }: RoomProps) {
  const { bg, text } = colors(input)
  const { frame, fps, durationInFrames } = input
  return (
    <Stage
      input={input}
      background={bg}
      color={text}
      opacity={fadeEdges(frame / fps, durationInFrames / fps, ...fade, 0.6)}
    >
      <Backdrop input={input} glow={glow} strength={strength} />
      <Header input={input} />
      {children}
    </Stage>
  )
}

/**
 * The layers are painted in order: lamp over the ground, then specks, then the vignette, which
 * darkens the specks too. Room draws the header and the scene afterwards, so these stay clear of
 * it. The specks feed hash with different offsets, so that place, radius and opacity do not move
 * in step, and they hold still from frame to frame.
 */
function Backdrop({ input, glow: [x, y], strength }: { input: SceneInput; glow: [number, number]; strength: number }) {
  // Strength scales the alphas of the lamp alone: at 1.5 the centre goes from 0.2 to 0.3.
  const amber = (alpha: number) => `rgba(240,166,74,${alpha * strength})`
  const lamp = `radial-gradient(ellipse 70% 80% at ${100 * x}% ${100 * y}%, ${amber(0.2)}, ${amber(0.06)} 45%, transparent 75%)`
  const vignette = "radial-gradient(ellipse 90% 90%, transparent 60%, rgba(0,0,0,.45))"
  return (
    <>
      <div style={{ ...FILL, background: `${lamp}, linear-gradient(${colors(input).bg}, #140d0a)` }} />
      <Svg>
        {Array.from({ length: 260 }, (_, i) => (
          <circle
            key={i}
            cx={hash(i) * W}
            cy={hash(i + 999) * H}
            r={1 + 1.6 * hash(i + 77)}
            fill="#f4dcb0"
            opacity={0.035 + 0.05 * hash(i + 5)}
          />
        ))}
      </Svg>
      <div style={{ ...FILL, background: vignette }} />
    </>
  )
}

function Header({ input }: { input: SceneInput }) {
  const { accent, muted } = colors(input)
  return (
    <Svg>
      <rect x={120} y={78} width={10} height={30} rx={3} fill={accent} />
      <Words x={146} y={103} size={28} weight={600} spacing={2} color={muted}>
        {txt(input, "header")}
      </Words>
      <Tag x={1800} y={98} text={txt(input, "sampleTag")} size={24} color={muted} bg="rgba(20,13,10,.6)" anchor="end" />
    </Svg>
  )
}

/**
 * The caller's props are spread last, so spacing and tabular here are defaults that can still be
 * overridden.
 */
const Words = (props: ComponentProps<typeof Label>) => <Label spacing={1} tabular={false} {...props} />

const wordsWidth = (text: string, size: number) => textWidth(text, size, 0.58)

type TagProps = {
  x: number
  y: number
  text: string
  color: string
  bg?: string
  size?: number
  opacity?: number
  anchor?: Anchor
  textColor?: string
}

/** A rounded label; `y` is the line on which its words stand. */
function Tag({ x, y, text, color, bg = "rgba(40,26,18,.92)", size = 30, opacity, ...rest }: TagProps) {
  const { anchor = "middle", textColor = color } = rest
  // The words get 0.6 of their size as padding on both sides. "示例数据" at size 24 is estimated at
  // 97.92, so the box is 126.72 wide.
  const w = wordsWidth(text, size) + 1.2 * size
  // The anchor says which part of the box x refers to, not the words, which are centred in it.
  // With "end" and x 1800, that box of 126.72 starts at 1673.28.
  const left = x - { start: 0, middle: w / 2, end: w }[anchor]
  return (
    <g opacity={opacity}>
      <rect
        x={left}
        y={y - 1.08 * size}
        width={w}
        height={1.62 * size}
        rx={0.5 * size}
        fill={bg}
        stroke={color}
        strokeOpacity={0.7}
        strokeWidth={2}
      />
      <Words x={left + w / 2} y={y + 0.02 * size} size={size} color={textColor} anchor="middle">
        {text}
      </Words>
    </g>
  )
}

/** The piece of a ring between two radii and two angles, clockwise from 12 o'clock. */
function arcPath(cx: number, cy: number, r0: number, r1: number, a0: number, a1: number): string {
  // A sliver this thin is left out; an empty path draws nothing. The opposite case is the caller's
  // to avoid: at a full 360 degrees the arc's ends coincide and SVG drops the arc, which is why
  // Hook stops at 359.99.
  if (a1 - a0 <= 0.01) return ""
  // Sine for x and minus cosine for y put 0 degrees at the top and turn clockwise, since y grows
  // downwards. onDial uses the same convention, so points and ring pieces line up.
  const on = (r: number, angle: number) =>
    `${(cx + r * Math.sin(angle * DEG)).toFixed(2)} ${(cy - r * Math.cos(angle * DEG)).toFixed(2)}`
  // SVG needs to be told when to take the longer way round between two points; without the flag a
  // piece of 200 degrees would be drawn as one of 160.
  const large = a1 - a0 > 180 ? 1 : 0
  // Out along the larger radius clockwise, straight in, back along the smaller one the other way,
  // and closed.
  return `M${on(r1, a0)}A${r1} ${r1} 0 ${large} 1 ${on(r1, a1)}L${on(r0, a1)}A${r0} ${r0} 0 ${large} 0 ${on(r0, a0)}Z`
}
// end of kit

/** Of a common year; the dial keeps them in a leap year too. */
const MONTH_DAYS = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31]
/**
 * The angle at which a month begins, from the days before it: January 0, February 360 × 31 / 365 =
 * 30.58.
 */
const MONTH_ANGLES = MONTH_DAYS.map((_, m) => (360 * MONTH_DAYS.slice(0, m).reduce((sum, days) => sum + days, 0)) / 365)
/**
 * The disc behind the dial has a radius of R + 70, so it begins at x = 922, just right of the text
 * column that ends at 880. Moving or enlarging the dial must respect that gap.
 */
const [CX, CY, R] = [1310, 492, 318]

const onDial = (angle: number, radius: number) => ({
  x: CX + radius * Math.sin(angle * DEG),
  y: CY - radius * Math.cos(angle * DEG),
})

/**
 * One angle drives the dial: it fills the ring, lights the ticks, lets the spines pop up and
 * counts the figure, so these cannot drift apart. It comes full circle around the answer's beat;
 * the second beat then brings the wedge and the lines with the result. Everything is computed from
 * t alone, so any frame can be drawn without the ones before it.
 */
function Hook(props: SceneInput) {
  const { accent, muted, text } = colors(props)
  const { t, start, at } = timing(props)
  const s0 = start(0, 0.35)
  const s1 = start(1, s0 + 3.2)
  // Where the narration gives no timing at all, the fallbacks chain up: s0 0.35, s1 3.55, answer
  // 3.65 and interval 5.15 seconds.
  const ansT = at(txt(props, "answerCue"), s1 + 0.1)
  const everyT = at(txt(props, "everyCue"), s1 + 1.6)

  // Cut to twelve because the index is also used for MONTH_ANGLES and MONTH_DAYS, which have no
  // thirteenth entry.
  const monthly = nums(props, "monthly").slice(0, 12)
  const n = monthly.reduce((sum, count) => sum + count, 0)
  const days = Math.max(1, num(props, "days"))
  // With no books the result is 0 instead of Infinity. The defaults give 365 / 31 = 11.77, shown
  // as 11.8 in the sum and as 12 in the conclusion.
  const per = n ? days / n : 0
  const books = monthly.flatMap((count, m) =>
    Array.from({ length: Math.ceil(count) }, (_, k) => {
      // Books stand in the middle of equal slots of their month: two in January sit at 1/4 and 3/4
      // of 31 days, at 7.64 and 22.93 degrees. The min matters for fractions: a count of 0.4 gives
      // one book at 0.5 / 0.4, which is held at the month's end.
      return MONTH_ANGLES[m] + (Math.min(1, (k + 0.5) / count) * MONTH_DAYS[m] * 360) / 365
    }),
  )

  // Starts 0.1 s after the voice and ends 0.1 s before the answer, so the figure is complete when
  // the word falls. If the answer comes early, the turn still takes 1.6 s and ends after it.
  const sweep = sm((t - s0 - 0.1) / Math.max(1.6, ansT - s0 - 0.2))
  const angle = 360 * sweep
  // The small margin lets a book at the very end of the year count despite rounding in its angle.
  const read = books.filter(book => book <= angle + 0.01).length
  const ringIn = out3((t - 0.05) / 0.6)
  // A bell curve with its peak 0.15 s after the answer, down to 0.37 when 0.22 s away. It
  // brightens the halo and swells the figure by up to 8 %. A beat at 0 or before switches it off.
  const pop = ansT > 0 ? Math.exp(-(((t - ansT - 0.15) / 0.22) ** 2)) : 0
  const wedgeP = sm((t - everyT + 0.25) / 0.45)
  // The share of the circle for one book, 11.61 degrees at 31 books; the max avoids a division by
  // zero when there are none.
  const gap = 360 / Math.max(1, n)
  // The tag sits outside the ring at the middle of the finished wedge. The start angle 112 is
  // repeated in the arcPath call below, and the two must change together.
  const wedge = onDial(112 + gap / 2, R + 112)
  const tip = onDial(angle, R)
  const perText = fmt(txt(props, "perFmt"), { x: per.toFixed(1) })
  const labels = list(props, "monthLabels")
  const questions = list(props, "questionLines")
  // One tick per day. Rounding to a whole number lets the spacing of 360 / ticks close the circle
  // evenly.
  const ticks = Math.round(days)
  const risen = out3((t - everyT + 0.3) / 0.5)

  return (
    <Room input={props} fade={[0.1, 0.25]} glow={[0.68, 0.1]}>
      <Svg style={{ opacity: ringIn }}>
        <circle cx={CX} cy={CY} r={R + 70} fill="rgba(243,230,203,.05)" />
        <circle cx={CX} cy={CY} r={R} fill="none" stroke={LINE} strokeWidth={2} />
        <path
          d={arcPath(CX, CY, 0.62 * R, R + 4, 0, Math.max(0.02, Math.min(359.99, angle)))}
          fill={accent}
          opacity={0.12}
        />
        {Array.from({ length: ticks }, (_, d) => {
          // An angle, hiding the at of the clock inside this callback. The test for sweep > 0
          // keeps the tick at 0 degrees from lighting up before the hand has started.
          const at = (360 * d) / ticks
          return (
            <path
              key={d}
              d={`M${CX} ${CY - R + 10}v-10`}
              transform={`rotate(${at} ${CX} ${CY})`}
              stroke={text}
              strokeWidth={1.4}
              opacity={sweep > 0 && at <= angle ? 0.5 : 0.16}
            />
          )
        })}
        {MONTH_ANGLES.map((first, m) => {
          // Dividing by 730 instead of 365 adds half of the month's angle, so the name stands at
          // the month's middle.
          const name = onDial(first + (360 * MONTH_DAYS[m]) / 730, R + 40)
          return (
            <g key={m}>
              <path
                d={`M${CX} ${CY - R + 26}v-34`}
                transform={`rotate(${first} ${CX} ${CY})`}
                stroke={muted}
                strokeWidth={3}
                opacity={0.7}
              />
              <Words x={name.x} y={name.y + 9} size={26} weight={600} color={muted} anchor="middle">
                {labels[m] ?? ""}
              </Words>
            </g>
          )
        })}
        {books.map((book, i) => {
          // A spine grows while the hand moves on by 14 degrees, so its speed follows the sweep
          // and not a clock of its own.
          const passed = clamp((angle - book) / 14)
          if (!passed) return null
          const scale = outBack(passed)
          const { x, y } = onDial(book, R - 52)
          return (
            <g key={i} transform={`translate(${x} ${y}) rotate(${book}) scale(${scale})`} opacity={clamp(2 * scale)}>
              <rect x={-9} y={-17} width={18} height={34} rx={3} fill={SPINES[i % 8]} />
              <rect x={-9} y={-9} width={18} height={4} fill="rgba(255,255,255,.35)" />
            </g>
          )
        })}
        {sweep > 0 && sweep < 1 && <circle cx={tip.x} cy={tip.y} r={10} fill={accent} />}
        <g opacity={wedgeP}>
          <path d={arcPath(CX, CY, R - 78, R + 10, 112, 112 + gap * wedgeP)} fill={accent} opacity={0.42} />
          <Tag x={wedge.x} y={wedge.y} text={perText} size={34} color={accent} />
        </g>
        <Words x={CX} y={364} size={26} weight={600} color={muted} anchor="middle">
          {txt(props, "range")}
        </Words>
        <radialGradient id="halo">
          <stop offset={0} stopColor={accent} stopOpacity={0.32} />
          <stop offset={1} stopColor={accent} stopOpacity={0} />
        </radialGradient>
        <circle cx={CX} cy={482} r={210} fill="url(#halo)" opacity={0.5 + 0.5 * pop} />
        <g transform={`translate(${CX} 554) scale(${1 + 0.08 * pop})`}>
          <Words x={0} y={0} size={230} weight={900} font={SERIF} color={accent} anchor="middle">
            {read}
          </Words>
        </g>
        <Words x={CX} y={620} size={40} anchor="middle">
          {txt(props, "unit")}
        </Words>
      </Svg>
      <div style={{ position: "absolute", left: 120, top: 186, width: 760 }}>
        {questions.map((line, i) => (
          <Reveal
            key={i}
            text={line}
            p={sm((t - s0 + 0.1 - 0.5 * i) / 0.9)}
            style={{
              display: "block",
              fontSize: 74,
              fontWeight: 800,
              lineHeight: 1.24,
              letterSpacing: 2,
              minHeight: "1.24em",
              color: i === questions.length - 1 ? accent : text,
            }}
          />
        ))}
        <div
          style={{
            marginTop: 64,
            fontSize: 44,
            fontWeight: 600,
            color: muted,
            letterSpacing: 2,
            opacity: sm((t - ansT - 0.2) / 0.5),
          }}
        >
          {fmt(txt(props, "eqFmt"), { days, n })}
        </div>
        <div
          style={{
            marginTop: 6,
            fontFamily: SERIF,
            fontSize: 92,
            fontWeight: 900,
            color: accent,
            opacity: sm((t - everyT + 0.3) / 0.5),
            transform: `translateY(${20 * (1 - risen)}px)`,
          }}
        >
          {perText}
        </div>
        <div style={{ marginTop: 10, fontSize: 46, fontWeight: 700, opacity: sm((t - everyT - 0.25) / 0.5) }}>
          {fmt(txt(props, "everyFmt"), { r: Math.round(per) })}
        </div>
      </div>
    </Room>
  )
}

/**
 * One cover for each of three cards; BookCard picks by index, so a fourth book would have no
 * background.
 */
const COVERS = [SPINES[0], SPINES[3], SPINES[1]]

/**
 * Both k and shrink run from 0 to 1: k brings the card in, shrink makes way for the closing words.
 */
type CardProps = { book: Record<string, unknown>; i: number; left: number; k: number; shrink: number }

function BookCard({ book, i, left, k, shrink }: CardProps) {
  // The three cards lean by -2.5, 0 and 2.5 degrees and straighten as they shrink.
  const tilt = (i - 1) * 2.5 * (1 - shrink)
  // Enters from 90 below. At full shrink the card has sunk by 40 and is scaled to 0.62 from its
  // bottom edge, so its top moves from 290 to 520 and frees the space for the closing text.
  const rise = 90 * (1 - k) + 40 * shrink
  return (
    <div
      style={{
        position: "absolute",
        left,
        top: 290,
        width: 360,
        height: 500,
        borderRadius: 14,
        overflow: "hidden",
        background: COVERS[i],
        boxShadow: "0 26px 50px rgba(0,0,0,.45)",
        opacity: k,
        transform: `translateY(${rise}px) rotate(${tilt}deg) scale(${1 - 0.38 * shrink})`,
        transformOrigin: "50% 100%",
      }}
    >
      <div style={{ position: "absolute", left: 0, top: 0, width: 26, height: 500, background: "rgba(0,0,0,.22)" }} />
      <div
        style={{ position: "absolute", left: 26, right: 0, top: 0, height: 8, background: "rgba(255,255,255,.18)" }}
      />
      <div
        style={{
          position: "absolute",
          left: 58,
          top: 40,
          width: 50,
          height: 50,
          borderRadius: 25,
          lineHeight: "50px",
          textAlign: "center",
          background: PAPER,
          color: INK,
          fontFamily: SERIF,
          fontSize: 32,
          fontWeight: 900,
        }}
      >
        {i + 1}
      </div>
      <div
        style={{
          position: "absolute",
          right: 30,
          top: 48,
          padding: "2px 14px",
          border: "2px solid rgba(255,247,230,.7)",
          borderRadius: 18,
          color: "#fff7e6",
          fontSize: 26,
          fontWeight: 700,
        }}
      >
        {textOf(book, "tag")}
      </div>
      <div
        style={{
          position: "absolute",
          left: 58,
          right: 34,
          top: 130,
          fontFamily: SERIF,
          fontSize: 50,
          fontWeight: 900,
          lineHeight: 1.25,
          letterSpacing: 2,
          textWrap: "balance",
          color: "#fff7e6",
        }}
      >
        {`《${textOf(book, "title")}》`}
      </div>
      <div
        style={{
          position: "absolute",
          boxSizing: "border-box",
          left: 26,
          right: 0,
          bottom: 0,
          height: 118,
          padding: "0 30px",
          display: "flex",
          alignItems: "center",
          background: PAPER,
          color: INK,
          fontSize: 30,
          fontWeight: 600,
          lineHeight: 1.3,
          textWrap: "balance",
        }}
      >
        {textOf(book, "note")}
      </div>
    </div>
  )
}

/**
 * Two phases share the stage: title and cards first, then the closing words. The title's opacity
 * carries 1 - close and the closing block carries close, so one fades out as the other fades in,
 * while the lamp grows to 1.5 times its strength.
 */
function Next(props: SceneInput) {
  const { accent } = colors(props)
  const { t, start } = timing(props)
  const s0 = start(0, 0.35)
  const s1 = start(1, s0 + 3.6)
  const close = sm((t - s1 + 0.1) / 0.6)
  // Sets off 0.1 s before close but ends with it, at s1 + 0.5, so the cards are already giving way
  // when the words appear.
  const shrink = out3((t - s1 + 0.2) / 0.7)
  // The cut matches the three COVERS. The row is centred for fewer books as well: three cards
  // start at 380, 780 and 1180 with gaps of 40, a single one at 780.
  const books = items(props, "nextBooks").slice(0, 3)
  // Drawn at 118 unless its estimated width exceeds 1560: fourteen Chinese characters come to
  // about 1685 and shrink to about 109.
  const closing = txt(props, "closing")
  return (
    <Room input={props} fade={[0.2, 0.6]} glow={[0.5, 0.06]} strength={1 + 0.5 * close}>
      <div style={{ ...FILL, top: 150, textAlign: "center", opacity: sm((t - 0.05) / 0.5) * (1 - close) }}>
        <Reveal
          text={txt(props, "nextTitle")}
          p={sm((t - 0.05) / 0.7)}
          style={{ fontSize: 62, fontWeight: 800, letterSpacing: 6 }}
        />
      </div>
      {books.map((book, i) => (
        <BookCard
          key={i}
          book={book}
          i={i}
          left={780 - (books.length - 1) * 200 + 400 * i}
          k={out3((t - s0 + 0.15 - 0.5 * i) / 0.55)}
          shrink={shrink}
        />
      ))}
      <div style={{ ...FILL, top: 230, textAlign: "center", opacity: close }}>
        <Reveal
          text={closing}
          p={sm((t - s1) / 0.9)}
          style={{
            display: "block",
            fontFamily: SERIF,
            fontSize: sizeFor(closing, 118, 1560),
            fontWeight: 900,
            letterSpacing: 8,
            textShadow: "0 0 60px rgba(240,166,74,.45)",
          }}
        />
        <div
          style={{ marginTop: 22, fontSize: 36, color: accent, letterSpacing: 4, opacity: sm((t - s1 - 0.8) / 0.6) }}
        >
          {txt(props, "closingSub")}
        </div>
      </div>
    </Room>
  )
}

export default function ReadingOpen(props: SceneInput) {
  // Since part has no default, a missing value reads as an empty text and leads to Hook, as does
  // anything else but "next".
  return txt(props, "part") === "next" ? Next(props) : Hook(props)
}
