// Two moments of the year: how long its reader read, and until when; and the book that was dearest, with a line from it.

export const meta = {
  params: {
    voiceCues: { label: "卡点实测", type: "list", default: [], help: "自动填写：秒|卡点词|句子" },
    voiceLeads: { label: "开口实测", type: "list", default: [], help: "自动填写：秒|句子" },
    part: "time（时间）或 book（最喜欢的书）",
    header: { label: "左上角的报告名", type: "text", default: "小满的 2025 阅读报告", maxLength: 20 },
    sampleTag: { label: "示例标记", type: "text", default: "示例数据", maxLength: 8 },
    hoursLabel: { label: "时长的标签", type: "text", default: "一年的阅读时间", maxLength: 12 },
    hours: { label: "一年读了几小时", type: "number", default: 168, min: 1, max: 5000 },
    hourUnit: { label: "小时的写法", type: "text", default: "小时", maxLength: 4 },
    days: { label: "一年有几天", type: "number", default: 365, min: 1, max: 366 },
    dayFmt: {
      label: "合成几天",
      type: "text",
      default: "{h} ÷ 24 = {d} 个整天",
      maxLength: 22,
      help: "{h} 是小时，{d} 是天数",
    },
    dayCue: { label: "几天的卡点词", type: "text", default: "七天", maxLength: 8 },
    dailyFmt: { label: "每天几分钟", type: "text", default: "每天约 {m} 分钟", maxLength: 16, help: "{m} 是分钟" },
    dailyCue: { label: "每天几分钟的卡点词", type: "text", default: "二十八分钟", maxLength: 8 },
    lateTitle: { label: "夜里的标题", type: "text", default: "最晚的一夜", maxLength: 10 },
    fromTime: { label: "指针从几点开始", type: "text", default: "21:30", maxLength: 5, help: "24 小时制" },
    lateTime: { label: "读到几点", type: "text", default: "02:17", maxLength: 5, help: "24 小时制" },
    lateCue: { label: "读到几点的卡点词", type: "text", default: "两点十七分", maxLength: 8 },
    lateDate: { label: "那一夜的日期", type: "text", default: "8月16日 凌晨 02:17", maxLength: 20 },
    lateNote: { label: "为什么没睡", type: "text", default: "只剩三十页，舍不得睡", maxLength: 18 },
    favTag: { label: "最喜欢的标记", type: "text", default: "年度最爱", maxLength: 8 },
    bookTitle: { label: "书名", type: "text", default: "渡口留灯", maxLength: 9, help: "不写书名号" },
    author: { label: "作者", type: "text", default: "林晚舟 著", maxLength: 12 },
    bookMeta: { label: "类别和页数", type: "text", default: "小说 · 312 页", maxLength: 14 },
    stars: { label: "几颗星", type: "number", default: 5, min: 0, max: 5 },
    readNote: { label: "什么时候读完", type: "text", default: "8月16日读完，读了两遍", maxLength: 16 },
    titleCue: { label: "书名卡点词", type: "text", default: "渡口留灯", maxLength: 10 },
    markCue: { label: "划线卡点词", type: "text", default: "划了线", maxLength: 6 },
    markLabel: { label: "划线的标题", type: "text", default: "划线的句子", maxLength: 8 },
    quoteLines: {
      label: "划线的句子",
      type: "list",
      default: ["灯照不亮整条河，", "却让晚归的人知道，", "岸还在那里。"],
      min: 1,
      max: 4,
      maxLength: 9,
      help: "一项一行；旁白的第二句照着读",
    },
    quoteNote: { label: "句子的出处", type: "text", default: "第七章 · 8月15日夜里划线", maxLength: 22 },
  },
}

// kit ../report-kit/report.tsx
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

const W = 1920
const H = 1080

// Curves

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Rises fast and settles slowly: halfway through it is already at 0.875. The clamp holds it at 0
 * before the start and at 1 after the end, so callers may pass any time.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp `p`; outside 0 to 1 it runs past `a` or `b`, so callers bring a limited share.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes too far, and comes back: by 8 % as it stands. */
function outBack(v: number, c = 1.5): number {
  // `left` runs from -1 up to 0, so the curve begins at exactly 0 and ends at exactly 1. With c =
  // 1.5 the peak lies at v = 0.6: 1 - 0.16 + 0.24 = 1.08.
  const left = clamp(v) - 1
  return 1 + (c + 1) * left ** 3 + c * left ** 2
}

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // The ramp nearer to its edge wins. With a = 0.1 and least = 0.6, t = 0.05 gives sm(0.5) = 0.5
  // and so a brightness of 0.8; the very first frame stands at 0.6.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

/** Looks like chance, and is the same in every frame. */
function hash(n: number): number {
  const v = Math.sin(127.1 * n + 311.7) * 43758.5453
  // Keeps the fractional part, from 0 up to but not including 1, also where the sine is negative.
  // Callers add an offset to `n` to get different values for one item, such as its x, y and
  // radius.
  return v - Math.floor(v)
}

// Params

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // An empty string is still a string and is kept, so a label can be blanked on purpose. Only
  // another type, or a missing value, takes the default.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  // Null and "" are ruled out first because Number() turns both into 0, which would pass as a real
  // value. Numbers written as text are accepted: "168" counts as 168.
  const isNumber = (value: unknown) => value != null && value !== "" && Number.isFinite(Number(value))
  // The given value comes first, then the default, then 0. The `min` and `max` in `meta` are not
  // applied here, so each scene limits its own numbers.
  return Number([params[key], defaultOf(key)].find(isNumber) ?? 0)
}

const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // The given list stands before the default, and anything that is no array drops out, so a wrong
  // type also ends at the default.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

function defaultOf(key: string): unknown {
  const params: Record<string, unknown> = meta.params
  // An entry of `meta.params` may be a plain string, as `part` is. It has no `default`, so the
  // result is undefined, and `txt` turns that into "".
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

/**
 * Narration, cue words and table sentences are compared without white space, so a line break or a
 * space in one of them does not spoil the match.
 */
const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

/**
 * `lead` is the silence in seconds assumed before a sentence's first sound; `stored` prepares a
 * word from the cue table before it is compared with the squashed phrase.
 */
type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // Each row is turned round from seconds and sentence to sentence and seconds, so that the Map is
  // keyed by the sentence. If a sentence occurs twice, the later row holds.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    // A sentence without a row gives NaN, as does a figure that cannot be read; both then take the
    // assumed lead.
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    // Every sentence includes the empty string, so without this an empty cue would land on the
    // first sentence instead of the fallback.
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      // The whole sentence must be equal, not just the word. Once the narration is reworded, its
      // old rows match nothing and the search goes on to the word timings below.
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      // The table counts seconds from the start of the sentence, not of the scene, so a measured
      // cue moves along when its sentence moves.
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    // The first sentence that contains the phrase wins; a cue word spoken twice lands on its
    // earlier place.
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    // Counts whole characters rather than UTF-16 units, as the lengths below do. A rare character
    // made of two units would otherwise push the position one too far.
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    // Takes the first word that ends beyond the phrase's first character. For index 5, a word at 4
    // with two characters ends at 6 and is chosen, even though the phrase begins in its middle.
    const word = words?.find(one => one.index + [...one.text].length > index)
    // Without word timings the place is estimated from the share of characters before the phrase.
    // If the voice runs from 2.35 to 6.35 s and the phrase begins at character 5 of 20, the beat
    // falls at 3.35 s.
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    // Gives the first sound, not the start of the sentence: the first word's own time if there is
    // one, else the start plus the measured or assumed lead. A missing sentence gives the fallback
    // untouched.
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
  // Missing fields become "", and all that follows the last counted bar is joined again:
  // "1.2|word|a|b" with a count of 3 gives "1.2", "word" and "a|b".
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The smaller ratio keeps the whole stage visible. A frame of 1080 × 1080 gives 0.5625: the
  // stage is 607.5 high and sits 236.25 px down, with the outer background filling the rest.
  const fit = Math.min(width / W, height / H)
  // The shift stands before the scale and is therefore in pixels of the frame. It holds only with
  // the transform origin at the top left corner.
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
  // Walks by character, and everything up to ÿ counts as narrow. "A灯" at size 50 comes to (0.6 +
  // 1.02) × 50 = 81.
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
  // Figures of equal width keep a counting number from trembling; `Words` turns this off for
  // running text.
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
// end of kit

// kit
import type { ComponentProps } from "react"

const PAPER = "#f3e6cb"
const PAPER_EDGE = "#dcc8a3"
const INK = "#3b2a1e"
const INK_SOFT = "#7a624c"
/**
 * The ribbon in `Book` picks its colour by position, so a new order here recolours it.
 */
const SPINES = ["#c8643b", "#d9a441", "#6f8a4e", "#4f8a8b", "#9a4450", "#41607f", "#b9875a", "#7d5a8c"]

/** For large figures, titles and quotes. */
const SERIF = '"Songti SC", STSong, "Noto Serif CJK SC", "Source Han Serif SC", serif'
const DEG = Math.PI / 180

/** The study follows the work's colours; books and paper keep their own. */
function colors({ theme }: SceneInput) {
  // An empty string falls back as well as a missing theme, because a colour of "" would leave the
  // style without effect.
  return {
    bg: theme?.background || "#1d140f",
    text: theme?.text || "#f4e8d4",
    accent: theme?.accent || "#f0a64a",
    muted: theme?.muted || "#b9a487",
  }
}

/** The scene's clock. This film's voice begins a little sooner than the other reports'. */
const timing = (props: SceneInput) => cues(props, { lead: 0.35, stored: word => word })

/**
 * Fills {name} places: "{h} ÷ 24 = {d}" with 168 and 7 gives "168 ÷ 24 = 7". Names without a value
 * vanish, and hasOwn keeps inherited ones such as {toString} from being printed.
 */
const fmt = (pattern: string, values: Record<string, string | number>) =>
  pattern.replace(/\{(\w+)\}/g, (_, name) => (Object.hasOwn(values, name) ? String(values[name]) : ""))

// Layers

type RoomProps = {
  input: SceneInput
  /**
   * Seconds to brighten at the start and to dim at the end.
   */
  fade?: [number, number]
  /**
   * Shares of the frame's width and height, not pixels: [0.5, 0.1] is the middle, a tenth of the
   * way down.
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

function Backdrop({ input, glow: [x, y], strength }: { input: SceneInput; glow: [number, number]; strength: number }) {
  // `strength` scales every alpha of the lamp, so a scene can turn the glow down or up without
  // touching its shape.
  const amber = (alpha: number) => `rgba(240,166,74,${alpha * strength})`
  const lamp = `radial-gradient(ellipse 70% 80% at ${100 * x}% ${100 * y}%, ${amber(0.2)}, ${amber(0.06)} 45%, transparent 75%)`
  const vignette = "radial-gradient(ellipse 90% 90%, transparent 60%, rgba(0,0,0,.45))"
  // The order is the stacking: room and lamp, then specks, then the vignette, which darkens both
  // towards the corners. The specks come from `hash` of their index, so they stay put from frame
  // to frame.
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
 * The defaults stand before the spread, so any caller can still set its own spacing or figures.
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
  // The estimated text plus 0.6 of the size on either side. The box follows an estimate, so the
  // text is centred in it and any error spreads evenly to both sides.
  const w = wordsWidth(text, size) + 1.2 * size
  // Turns the anchor into a left edge: a box 200 wide at x = 1800 with the anchor "end" starts at
  // 1600.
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

function Star({ cx, cy, r, fill, opacity }: { cx: number; cy: number; r: number; fill: string; opacity?: number }) {
  const points = Array.from({ length: 10 }, (_, k) => {
    // Ten corners at 36° each; the -90 puts the first one straight up.
    const angle = (36 * k - 90) * DEG
    // Even corners lie on the outer radius and odd ones at 0.45 of it, which makes the five
    // points.
    const radius = k % 2 ? 0.45 * r : r
    return `${(cx + radius * Math.cos(angle)).toFixed(1)},${(cy + radius * Math.sin(angle)).toFixed(1)}`
  })
  return <polygon points={points.join(" ")} fill={fill} opacity={opacity} />
}
// end of kit

/** Minutes after midnight; what is no time reads as midnight. */
function hm(time: string): number {
  // When the pattern fails, the three zeros stand in for the match, which gives midnight.
  const [, hours, minutes] = /^(\d{1,2}):(\d\d)$/.exec(time.trim()) ?? [0, 0, 0]
  // Hours wrap and minutes stop at 59: "24:00" becomes 0, "26:17" becomes 137 and "02:75" reads as
  // 02:59.
  return (Number(hours) % 24) * 60 + Math.min(59, Number(minutes))
}

function clock(minutes: number): string {
  // Rounds before wrapping, so that 1439.6 becomes 00:00 and not 24:00. The second modulo brings
  // negative minutes back into the day; 1577 becomes 137, shown as 02:17.
  const now = ((Math.round(minutes) % 1440) + 1440) % 1440
  return [Math.floor(now / 60), now % 60].map(part => String(part).padStart(2, "0")).join(":")
}

/**
 * The dial is drawn around its own origin and moved here. `Time` centres the date and the note on
 * the same DIAL_X, so they follow when the dial moves sideways.
 */
const [DIAL_X, DIAL_Y, DIAL_R] = [1400, 470, 228]

/** A clock on paper; `now` in minutes after midnight. */
function Dial({ now, reading, accent }: { now: number; reading: number; accent: string }) {
  // The hands use `now` unrounded and glide, while the printed time goes by whole minutes. Both
  // wrap by themselves, so `now` may run past 1440: at 137 the hour hand stands at 68.5° and the
  // minute hand at 102°.
  return (
    <g transform={`translate(${DIAL_X} ${DIAL_Y})`} stroke={INK} strokeLinecap="round">
      <circle r={242} fill="#2a2018" stroke="none" />
      <circle r={DIAL_R} fill={PAPER} stroke="none" />
      {Array.from({ length: 60 }, (_, i) => {
        // Every fifth mark is long and bold. Marks start at radius 214 and run inwards, so the
        // long ones end at 190.
        const [length, width, opacity] = i % 5 ? [10, 2, 0.4] : [24, 5, 0.85]
        const turn = `rotate(${6 * i})`
        return <path key={i} d={`M0 -214v${length}`} transform={turn} strokeWidth={width} opacity={opacity} />
      })}
      <g stroke="none">
        {[12, 3, 6, 9].map((hour, i) => {
          const angle = 90 * i * DEG
          // Places follow the index, not the hour, so the list must stay in clockwise order from
          // 12. The 15 lowers the baseline so that the figures look centred on their ring.
          const at = { x: 162 * Math.sin(angle), y: 15 - 162 * Math.cos(angle) }
          return (
            <Words key={hour} {...at} size={44} weight={900} font={SERIF} color={INK} anchor="middle" spacing={0}>
              {hour}
            </Words>
          )
        })}
        <Words x={0} y={0.42 * DIAL_R} size={34} weight={800} color={INK_SOFT} anchor="middle" opacity={reading}>
          {clock(now)}
        </Words>
      </g>
      <path d={`M0 0V${-0.52 * DIAL_R}`} strokeWidth={14} transform={`rotate(${((now / 60) % 12) * 30})`} />
      <path d={`M0 0V${-0.78 * DIAL_R}`} strokeWidth={8} transform={`rotate(${(now % 60) * 6})`} />
      <circle r={14} fill={accent} stroke="none" />
    </g>
  )
}

function Time(props: SceneInput) {
  const { accent, muted, text } = colors(props)
  const { t, start, end, at } = timing(props)
  // Each start falls back on the end before it, so the scene also plays without narration: the
  // sentences then begin at 0.35, 4.25 and 7.95 s.
  const s0 = start(0, 0.35)
  const s1 = start(1, end(0, s0 + 3.6) + 0.3)
  const s2 = start(2, end(1, s1 + 3.4) + 0.3)
  const dayT = at(txt(props, "dayCue"), s1 + 0.05)
  const dailyT = at(txt(props, "dailyCue"), s1 + 1.6)
  const lateT = at(txt(props, "lateCue"), s2 + 1.6)

  const hours = Math.max(0, num(props, "hours"))
  const wholeDays = hours / 24
  // Less than 0.05 away from a whole day is written without a decimal: 169 hours give 7, while 170
  // give 7.1.
  const dayText = Math.abs(wholeDays - Math.round(wholeDays)) < 0.05 ? Math.round(wholeDays) : wholeDays.toFixed(1)
  // 168 hours over 365 days are 27.6 minutes, shown as 28. The lower limit of 1 keeps zero days
  // from dividing by zero.
  const daily = Math.round((hours * 60) / Math.max(1, num(props, "days")))
  // Counts up for 2.2 s, beginning 0.15 s after the voice. Halfway through, 168 already shows as
  // 147.
  const shown = String(Math.round(hours * out3((t - s0 - 0.15) / 2.2)))

  // One ring per day begun, from 1 to 14; more days than that still draw 14. The small subtraction
  // keeps a rounding error from adding an empty ring to a whole number of days.
  const rings = Math.max(1, Math.min(14, Math.ceil(wholeDays - 0.001)))
  // The row stays within 740 px, clear of the night panel at x = 1000. Seven rings stand about
  // 105.7 apart with radius 44; fourteen stand about 52.9 apart with radius 22.2.
  const pitch = Math.min(106, 740 / rings)
  const r = Math.min(44, 0.42 * pitch)
  const length = 2 * Math.PI * r

  // One value turns the evening: it dims the lamp, brightens the night panel and brings in the
  // printed time on the dial.
  const night = sm((t - s2 + 0.3) / 0.6)
  const from = hm(txt(props, "fromTime"))
  // The hands reach the late hour just as it is spoken, but take at least 0.6 s, so a cue close to
  // the sentence's start does not make them jump.
  const sweep = sm((t - s2 - 0.15) / Math.max(0.6, lateT - s2 - 0.15))
  // The way is always forward through midnight: from 21:30 (1290) to 02:17 (137) it is 287
  // minutes, ending at 1577. Equal times give no movement.
  const now = from + ((hm(txt(props, "lateTime")) - from + 1440) % 1440) * sweep
  // The date and the note wait for the hands. Where the sweep's shortest time runs past the cue,
  // the first condition still holds them back.
  const arrived = (delay: number, seconds: number) => (sweep < 1 ? 0 : sm((t - lateT - delay) / seconds))

  return (
    <Room input={props} glow={[0.25, 0.08]} strength={1 - 0.4 * night}>
      <Svg>
        <Words x={120} y={250} size={38} spacing={3} color={muted} opacity={sm((t - 0.05) / 0.5)}>
          {txt(props, "hoursLabel")}
        </Words>
        <g opacity={sm((t - s0) / 0.3)}>
          <Words x={112} y={470} size={220} weight={900} font={SERIF} color={accent}>
            {shown}
            <tspan dx={24} dy={-4} fontFamily={props.fonts.text} fontSize={54} fontWeight={800} fill={text}>
              {txt(props, "hourUnit")}
            </tspan>
          </Words>
        </g>
        <g opacity={sm((t - dayT + 0.4) / 0.4)}>
          {Array.from({ length: rings }, (_, i) => {
            // Rings fill one after another, 0.16 s apart. The second factor stops the last one at
            // its share of a day: with 7.08 days the eighth ring ends at 0.08.
            const p = clamp((t - dayT + 0.15 - 0.16 * i) / 0.4) * clamp(wholeDays - i)
            const half = 0.48 * r
            // The arc is a dash of length × p, turned to begin at the top. It is left out at p =
            // 0, because a round cap can draw a dot even for a dash without length. The two half
            // discs brighten twice as fast as the arc fills.
            return (
              <g key={i} transform={`translate(${120 + r + i * pitch} 590)`} fill="none" strokeWidth={0.26 * r}>
                <circle r={r} stroke="rgba(243,230,203,.12)" />
                {p > 0 && (
                  <circle
                    r={r}
                    stroke={accent}
                    strokeLinecap="round"
                    strokeDasharray={`${length * p} ${length}`}
                    transform="rotate(-90)"
                  />
                )}
                <g stroke="none" opacity={0.85 * clamp(2 * p)}>
                  <path d={`M0 ${-half}A${half} ${half} 0 0 1 0 ${half}Z`} fill="#ffd28a" />
                  <path d={`M0 ${-half}A${half} ${half} 0 0 0 0 ${half}Z`} fill="#8fa6c9" />
                </g>
              </g>
            )
          })}
        </g>
        <Words x={120} y={690} size={34} weight={600} color={muted} opacity={sm((t - dayT - 0.2) / 0.5)}>
          {fmt(txt(props, "dayFmt"), { h: hours, d: dayText })}
        </Words>
        <Tag
          x={120}
          y={795}
          text={fmt(txt(props, "dailyFmt"), { m: daily })}
          size={42}
          color={accent}
          anchor="start"
          opacity={sm((t - dailyT + 0.15) / 0.45)}
        />

        <g opacity={0.35 + 0.65 * night}>
          <rect
            x={1000}
            y={150}
            width={800}
            height={730}
            rx={28}
            fill="#151d2b"
            stroke="rgba(143,166,201,.35)"
            strokeWidth={2}
          />
          {Array.from({ length: 26 }, (_, i) => (
            <circle
              key={i}
              cx={1030 + 740 * hash(i + 40)}
              cy={180 + 240 * hash(i + 80)}
              r={1.5 + 2 * hash(i + 9)}
              fill="#e8eefc"
              opacity={(0.3 + 0.5 * hash(i + 2)) * (0.6 + 0.4 * Math.sin(props.frame / 18 + i))}
            />
          ))}
          <circle cx={1712} cy={232} r={40} fill="#f5edd6" />
          <circle cx={1730} cy={220} r={36} fill="#151d2b" />
          <Words x={1040} y={222} size={36} weight={800} spacing={2}>
            {txt(props, "lateTitle")}
          </Words>
          <Dial now={now} reading={night} accent={accent} />
          <Words x={DIAL_X} y={790} size={42} weight={800} anchor="middle" opacity={arrived(0, 0.4)}>
            {txt(props, "lateDate")}
          </Words>
          <Words x={DIAL_X} y={846} weight={600} color={muted} anchor="middle" opacity={arrived(0.3, 0.5)}>
            {txt(props, "lateNote")}
          </Words>
        </g>
      </Svg>
    </Room>
  )
}

/**
 * The step from one quote character to the next at size 56, with the 1.02 that `textWidth` uses
 * for Chinese characters. Nine of them end near x = 1544, inside the ruled lines' end at 1560.
 */
const PITCH = 1.02 * 56

/** How far each character of a quote is written while the voice reads it, line by line. */
function writing(props: SceneInput, lines: string[][]) {
  const { t, start, end, at } = timing(props)
  const qs = start(1, end(0, start(0, 0.35) + 4.6) + 0.3)
  const qa = qs - 0.05
  // Writing ends 0.45 s before the sentence does, but lasts at least a second. Without narration
  // it runs from 5.2 to 9.8 s.
  const qb = Math.max(qa + 1, end(1, qs + 5) - 0.45)
  const total = Math.max(1, lines.flat().length)
  const starts = lines.map((line, l) => {
    const before = lines.slice(0, l).flat().length
    // A later line starts when its first two characters are spoken, else at its share of all
    // characters: after 8 of 23, between 5.2 and 9.8, that is 6.8 s. The first line starts with
    // the sentence itself.
    return l ? at(line.slice(0, 2).join(""), mix(qa, qb, before / total)) - 0.05 : qa
  })
  const written = lines.map((line, l) => {
    // A line is finished 0.12 s before the next begins; the last one has until `qb`. This needs
    // all the starts, so they are worked out first.
    const until = l < lines.length - 1 ? starts[l + 1] - 0.12 : qb
    // Characters begin at even steps and take 0.18 s each. The result has the shape of `lines`, so
    // `Book` can read it by line and character.
    return line.map((_, j) => clamp((t - mix(starts[l], until, j / Math.max(1, line.length))) / 0.18))
  })
  return { written, qb }
}

function Book(props: SceneInput) {
  const { accent } = colors(props)
  const { t, start, at } = timing(props)
  const s0 = start(0, 0.35)
  const markT = at(txt(props, "markCue"), s0 + 3)
  const titleT = at(txt(props, "titleCue"), s0 + 1.6)
  const lift = out3((t - 0.02) / 0.6)
  // Everything below the title hangs on the title's cue and not on the scene's start, so author,
  // details and note keep their order wherever the title falls.
  const since = (delay: number) => sm((t - titleT - delay) / 0.4)

  // Split into characters, with the book title marks added, so that each can fade in by itself.
  const title = [...`《${txt(props, "bookTitle")}》`]
  // Whole stars only, from 0 to 5; 4.6 fills all five.
  const stars = clamp(Math.round(num(props, "stars")), 0, 5)
  const lines = list(props, "quoteLines").map(line => [...line])
  const { written, qb } = writing(props, lines)
  const marked = sm((t - markT + 0.1) / 0.4)
  // The ribbon grows from 50 to 110 px as the marked passage is named.
  const ribbon = 50 + 60 * sm((t - markT) / 0.5)
  // This is the left page; the right one is the same path mirrored at x = 960. An edge that leaves
  // 960 would open a gap or an overlap in the middle.
  const page = "M300 218Q630 194 960 208V870Q630 856 300 876Z"

  return (
    <Room input={props} glow={[0.5, 0.1]} strength={1.3}>
      <Svg style={{ opacity: lift, transform: `translateY(${40 * (1 - lift)}px)` }}>
        <path
          d="M282 206Q620 180 960 196Q1300 180 1638 206L1650 892Q1300 872 960 884Q620 872 270 892Z"
          fill="#6b3d2a"
        />
        {[3, 2, 1].map(i => (
          <g key={i} fill="none" stroke={PAPER_EDGE} strokeWidth={2}>
            <path d={`M${300 + 4 * i} ${876 + 3 * i}Q630 ${856 + 3 * i} 960 ${870 + 3 * i}`} />
            <path d={`M${1620 - 4 * i} ${876 + 3 * i}Q1290 ${856 + 3 * i} 960 ${870 + 3 * i}`} />
          </g>
        ))}
        <path d={page} fill={PAPER} />
        <path d={page} fill={PAPER} transform="translate(1920 0) scale(-1 1)" />
        <linearGradient id="gutter">
          <stop offset={0} stopOpacity={0} />
          <stop offset={0.5} stopOpacity={0.22} />
          <stop offset={1} stopOpacity={0} />
        </linearGradient>
        <rect x={890} y={204} width={140} height={672} fill="url(#gutter)" />
        <path d={`M1480 200H1520V${200 + ribbon}L1500 ${186 + ribbon}L1480 ${200 + ribbon}Z`} fill={SPINES[4]} />

        <Tag
          x={380}
          y={298}
          text={txt(props, "favTag")}
          color={accent}
          bg={accent}
          textColor="#2a1a10"
          anchor="start"
          opacity={sm((t - s0 + 0.1) / 0.4)}
        />
        <Words
          x={380}
          y={430}
          size={sizeFor(title.join(""), 74, 560)}
          weight={900}
          font={SERIF}
          spacing={2}
          color={INK}
        >
          {title.map((character, i) => (
            <tspan key={i} opacity={sm(6 * (t - titleT + 0.2 - (0.7 * i) / title.length))}>
              {character}
            </tspan>
          ))}
        </Words>
        <Words x={384} y={498} size={34} color={INK_SOFT} opacity={since(0.3)}>
          {txt(props, "author")}
        </Words>
        <Words x={384} y={552} weight={600} color={INK_SOFT} opacity={since(0.5)}>
          {txt(props, "bookMeta")}
        </Words>
        {Array.from({ length: 5 }, (_, i) => {
          // Star i begins 0.6 + 0.12 × i seconds after the title, stays at size 0 until then, and
          // swells to 1.08 before it settles at 1.
          const scale = clamp((t - titleT - 0.6 - 0.12 * i) / 0.35) && outBack((t - titleT - 0.6 - 0.12 * i) / 0.35)
          // The star is drawn around its group's origin, so the scale grows it from its centre;
          // placing it with cx and cy instead would make it slide.
          return (
            <g key={i} transform={`translate(${410 + 66 * i} 626) scale(${scale})`}>
              <Star cx={0} cy={0} r={27} fill={i < stars ? "#e0962f" : "rgba(59,42,30,.18)"} />
            </g>
          )
        })}
        <Words x={384} y={712} color={INK} opacity={since(1.1)}>
          {txt(props, "readNote")}
        </Words>
        <g fill="none" stroke={INK_SOFT} strokeWidth={3} strokeLinecap="round" opacity={0.55 * sm((t - 0.3) / 0.8)}>
          <path d="M800 836V742Q800 722 842 724" />
          <path d="M828 744L834 726H850L856 744Z" fill="#e0962f" fillOpacity={0.9} />
          {[0, 1, 2].map(j => (
            <path
              key={j}
              d={`M${560 + 18 * j} ${800 + 16 * j}${"q12 -10 24 0t24 0".repeat(4)}`}
              opacity={0.7 - 0.15 * j}
            />
          ))}
        </g>

        <path
          d="M1030 417H1560M1030 513H1560M1030 609H1560M1030 705H1560M1030 801H1560"
          stroke={INK}
          strokeWidth={2}
          opacity={0.13}
        />
        <g opacity={marked}>
          <path d="M1034 292L1038 280L1056 262L1064 270L1046 288Z" fill="#e0962f" stroke={INK_SOFT} strokeWidth={2} />
          <Words x={1080} y={292} spacing={2} color={INK_SOFT}>
            {txt(props, "markLabel")}
          </Words>
        </g>
        {lines.map((line, l) => {
          // Baselines share the 96 px step of the ruled lines, which lie 22 px below them: 395
          // over 417, 491 over 513. Change the two together.
          const y = 395 + 96 * l
          // The sum of progress in characters sets the marker's length: three written and one half
          // done are 3.5 × 57.12 + 12 = 211.92 px. At 0 nothing is drawn, as the extra 12 px would
          // show as a stub.
          const done = written[l].reduce((sum, p) => sum + p, 0)
          // Each character has its own fixed place, so the marker's end stays with the voice
          // whatever widths the font has.
          return (
            <g key={l}>
              {done > 0 && (
                <rect
                  x={1024}
                  y={y - 29.12}
                  width={done * PITCH + 12}
                  height={34.72}
                  rx={6}
                  fill="#f3b24e"
                  opacity={0.42}
                />
              )}
              {line.map((character, k) => (
                <Words
                  key={k}
                  x={1030 + PITCH * k}
                  y={y}
                  size={56}
                  weight={800}
                  font={SERIF}
                  color={INK}
                  opacity={sm(written[l][k])}
                >
                  {character}
                </Words>
              ))}
            </g>
          )
        })}
        <Words
          x={1560}
          y={395 + 96 * lines.length + 30}
          size={28}
          weight={600}
          color={INK_SOFT}
          anchor="end"
          opacity={sm((t - qb) / 0.5)}
        >
          {txt(props, "quoteNote")}
        </Words>
      </Svg>
    </Room>
  )
}

export default function ReadingMoments(props: SceneInput) {
  // Only "book" chooses the book; any other value, or none, shows the time scene.
  return txt(props, "part") === "book" ? Book(props) : Time(props)
}
