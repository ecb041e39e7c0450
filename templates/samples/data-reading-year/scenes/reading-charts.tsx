// A year's books on a shelf, month by month, and what they are about.

export const meta = {
  params: {
    voiceCues: { label: "卡点实测", type: "list", default: [], help: "自动填写：秒|卡点词|句子" },
    voiceLeads: { label: "开口实测", type: "list", default: [], help: "自动填写：秒|句子" },
    part: "shelf（书架）或 genre（类别）",
    header: { label: "左上角的报告名", type: "text", default: "小满的 2025 阅读报告", maxLength: 20 },
    sampleTag: { label: "示例标记", type: "text", default: "示例数据", maxLength: 8 },
    shelfTitle: { label: "书架标题", type: "text", default: "每个月读完几本", maxLength: 14 },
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
    counterFmt: {
      label: "右上计数",
      type: "text",
      default: "{k} / {n} 本",
      maxLength: 18,
      help: "{k} 是已经放好的，{n} 是全部",
    },
    peakCue: { label: "最多月份卡点词", type: "text", default: "八月", maxLength: 8 },
    peakFmt: { label: "最多的说明", type: "text", default: "最多，{n} 本", maxLength: 12, help: "{n} 是本数" },
    lowCue: { label: "最少月份卡点词", type: "text", default: "六月", maxLength: 8 },
    lowFmt: { label: "最少的说明", type: "text", default: "{n} 本", maxLength: 10, help: "{n} 是本数" },
    genreTitle: { label: "类别标题", type: "text", default: "都读了些什么", maxLength: 14 },
    genres: {
      label: "类别",
      type: "list",
      default: [
        { name: "小说", n: 13, cue: "小说" },
        { name: "历史", n: 7, cue: "历史" },
        { name: "科普", n: 6, cue: "科普" },
        { name: "传记", n: 3, cue: "传记" },
        { name: "诗集", n: 2, cue: "诗集" },
      ],
      min: 2,
      max: 7,
      maxLength: 8,
      item: [
        { key: "name", label: "名称" },
        { key: "n", label: "几本", type: "number" },
        { key: "cue", label: "卡点词" },
      ],
    },
    countFmt: { label: "每类几本", type: "text", default: "{n} 本", maxLength: 10, help: "{n} 是本数" },
    centerUnit: { label: "圆心的单位", type: "text", default: "本", maxLength: 4 },
    centerSub: { label: "圆心的小字", type: "text", default: "{k} 类", maxLength: 10, help: "{k} 是有几类" },
    pairIdx: {
      label: "把哪两类加起来",
      type: "list",
      item: "number",
      default: [2, 3],
      min: 2,
      max: 2,
      help: "它们在列表中的位置，从 1 数起",
    },
    pairCue: { label: "两类相加卡点词", type: "text", default: "四成", maxLength: 8 },
    pairFmt: {
      label: "两类相加的说明",
      type: "text",
      default: "{a}加{b}，{p}%",
      maxLength: 20,
      help: "{a} 和 {b} 是名称，{p} 是百分比",
    },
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
 * Fast at first and slow at the end: half of the time gives 1 - 0.5 ** 3 = 0.875 of the way.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * `p` is not limited here, so a value outside 0 to 1 lands beyond `a` or `b`; callers bring it
 * into range.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** How bright a scene is: at its edges it only dims, so that a cut never passes through a dark frame. */
function fadeEdges(t: number, dur: number, a = 0.12, b = 0.3, least = 0.7): number {
  // The smaller of the two curves wins, so in a very short scene the fades may overlap without
  // adding up. With the values `Room` passes by default (0.1, 0.3, 0.6), t = 0.05 gives sm(0.5) =
  // 0.5 and so an opacity of 0.6 + 0.4 * 0.5 = 0.8.
  return least + (1 - least) * Math.min(sm(t / a), sm((dur - t) / b))
}

/** Looks like chance, and is the same in every frame. */
function hash(n: number): number {
  // The result is at least 0 and below 1, also for a negative sine, because `floor` rounds down.
  // Callers add different offsets to one index (i + 999, i + 77) to get values that seem
  // unrelated. Another constant here would move every speck and every book.
  const v = Math.sin(127.1 * n + 311.7) * 43758.5453
  return v - Math.floor(v)
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty text counts as given and stays empty. A value of another type gives way to the
  // default, and a key without a default yields "".
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Entries may be numbers or other values in the params; the callers of this one split or print
 * them, so they become text first.
 */
const list = (props: SceneInput, key: string): string[] => entries(props, key).map(String)

/** An empty list stands for the default one. */
function entries({ params }: SceneInput, key: string): unknown[] {
  // What is not an array is dropped before the search, so a text given for a list falls back to
  // the default as well. The array found is the original one, not a copy: callers map over it and
  // must not change it.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return lists.find(({ length }) => length) ?? []
}

function defaultOf(key: string): unknown {
  // The wider type lets any key be looked up. `part` is a bare text in `meta` and has no `default`
  // field, so its lookup ends in undefined rather than in that text.
  const params: Record<string, unknown> = meta.params
  return (params[key] as { default?: unknown } | undefined)?.default
}

// Narration

/** From the start of a sentence to its first sound, where nobody has measured it. */
const VOICE_LEAD = 0.4

/**
 * Phrases and sentences are compared in this form, so a space or line break in the narration does
 * not break a match.
 */
const squash = (text?: string) => (text ?? "").replace(/\s+/g, "")

/**
 * `lead` is the number of seconds assumed before the first sound of a sentence. `stored` brings a
 * word from the `voiceCues` table into the form of the wanted phrase, which is already squashed;
 * with the identity that `timing` passes, the table must hold the word without spaces.
 */
type Habits = { lead?: number; stored?: (word: string) => string }

/**
 * The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. The tables
 * `voiceLeads` ("0.4|sentence") and `voiceCues` ("1.2|word|sentence") hold until their sentence is worded anew.
 */
function cues(props: SceneInput, { lead = VOICE_LEAD, stored = squash }: Habits = {}) {
  const { frame, fps, durationInFrames } = props
  const sentences = props.sentences.map(one => ({ ...one, spoken: squash(one.text) }))
  // `fieldsOf` gives seconds and sentence; reversed, they make a map entry from sentence to
  // seconds. If a sentence is listed twice, the later entry wins.
  const leads = new Map(list(props, "voiceLeads").map(entry => fieldsOf(entry, 2).reverse() as [string, string]))
  const table = list(props, "voiceCues").map(entry => fieldsOf(entry, 3))

  const voiceOf = ({ start, spoken }: (typeof sentences)[number]) => {
    // A sentence that is not in the table gives NaN, as does a measure that cannot be read, and
    // both lead to the assumed `lead`.
    const measured = Number(leads.get(spoken) ?? Number.NaN)
    return start + (Number.isFinite(measured) ? measured : lead)
  }

  // Finds the second at which a phrase is spoken, from the best source to the weakest: the
  // measured table, the start of the word that holds it, an estimate by its place in the sentence,
  // and last the fallback.
  function at(phrase: string, fallback: number): number {
    const wanted = squash(phrase)
    // Without this, an empty phrase would be found in the very first sentence, since every text
    // includes "".
    if (!wanted) return fallback
    for (const [seconds, word, text] of table) {
      // Both the word and the whole sentence must agree. Once a sentence is reworded its old rows
      // match nothing, and the search goes on below. The seconds in a row count from the start of
      // the sentence, not of the scene.
      const sentence = stored(word) === wanted && sentences.find(({ spoken }) => spoken === text)
      if (sentence && Number.isFinite(Number(seconds))) return sentence.start + Number(seconds)
    }
    // A phrase that occurs in several sentences takes the first of them.
    const sentence = sentences.find(({ spoken }) => spoken.includes(wanted))
    if (!sentence) return fallback
    const { spoken, end, words } = sentence
    // Spreading counts whole characters rather than UTF-16 units, so a character made of two units
    // moves the index by one. The word lengths below are counted the same way.
    const index = [...spoken.slice(0, spoken.indexOf(wanted))].length
    // The first word that ends beyond the index is the one in which the phrase begins. With words
    // of two characters at 0 and 2 and an index of 2, the first ends at 2 and is passed over, and
    // the second is taken.
    const word = words?.find(one => one.index + [...one.text].length > index)
    // Without word times the voice is taken to run evenly. For a sentence from 10 to 14.35 s with
    // a lead of 0.35, a phrase at character 5 of 20 is placed at 10.35 + 4 * 0.25 = 11.35 s.
    return word?.start ?? mix(voiceOf(sentence), end, index / Math.max(1, [...spoken].length))
  }

  return {
    t: frame / fps,
    dur: durationInFrames / fps,
    at,
    // This is the first sound of the sentence, not the start of its slot: the first word's time if
    // there is one, else the measured or assumed lead. The fallback serves only when there is no
    // sentence `i`.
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
  // Missing fields become "", so the result has `count` fields whatever the entry holds. With a
  // count of 3, "1.2|八月|甲|乙" gives "1.2", "八月" and "甲|乙".
  return [...Array.from({ length: count - 1 }, (_, i) => parts[i] ?? ""), squash(parts.slice(count - 1).join("|"))]
}

// Layers and texts

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type StageProps = { input: SceneInput; background: string; color: string; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame. All text takes its colour and font. */
function Stage({ input, background, color, opacity, children }: StageProps) {
  const { width, height, fonts } = input
  // The smaller ratio keeps the whole stage visible, and the rest of the frame shows the
  // background. A frame of 1080 × 1080 gives 0.5625, a stage 607.5 high and an offset of 236.25
  // from the top.
  const fit = Math.min(width / W, height / H)
  // The order matters: with the origin at the top left, the offsets before `scale` are in pixels
  // of the frame and are not scaled themselves.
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
 * One unit of the drawing is one pixel of the stage, so several layers laid over each other share
 * the same coordinates.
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
  // Characters up to U+00FF count as narrow, spaces included. "2 本" at size 30 is (0.6 + 0.6 +
  // 1.02) * 30 = 66.6 wide. Letter spacing is not part of the estimate.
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
  // Fields left undefined are not written into the style, so a label without a `font` inherits the
  // one set on the stage.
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

const LINE = "rgba(244,232,212,.14)"
/**
 * `Shelf` takes a colour by remainder of 8, the length of this list, and `GENRE_COLORS` picks by
 * position. A change in length or order has to be carried over to both.
 */
const SPINES = ["#c8643b", "#d9a441", "#6f8a4e", "#4f8a8b", "#9a4450", "#41607f", "#b9875a", "#7d5a8c"]

/** For large figures, titles and quotes. */
const SERIF = '"Songti SC", STSong, "Noto Serif CJK SC", "Source Han Serif SC", serif'
const DEG = Math.PI / 180

/** The study follows the work's colours; books and paper keep their own. */
function colors({ theme }: SceneInput) {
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
  // The key must name a param whose `item` is an array of fields, as for `genres`; for `monthly`
  // it is only the text "number".
  const { item } = params[key] as { item: { key: string }[] }
  return entries(props, key).map(entry => {
    // A record passes through as it is, even with fields missing, which is why callers read it
    // with `textOf`.
    if (typeof entry !== "string") return entry as Record<string, unknown>
    const parts = entry.split("|")
    // Parts go to fields in the order of `item`, and surplus parts are dropped. "小说|13|小说" becomes
    // a name, an `n` that is still the text "13", and a cue, so the caller has to turn `n` into a
    // number.
    return Object.fromEntries(item.map((field, i) => [field.key, parts[i] ?? ""]))
  })
}

const textOf = (item: Record<string, unknown> | undefined, key: string) => String(item?.[key] ?? "")

/**
 * A name that is not among the values leaves nothing behind, while a 0 is printed. `hasOwn` keeps
 * a placeholder such as {toString} from picking up an inherited member.
 */
const fmt = (pattern: string, values: Record<string, string | number>) =>
  pattern.replace(/\{(\w+)\}/g, (_, name) => (Object.hasOwn(values, name) ? String(values[name]) : ""))

/** Whole percentages that add up to 100: what is missing goes to those that lost most by rounding down. */
function percents(values: readonly number[]): number[] {
  const total = values.reduce((sum, v) => sum + v, 0)
  // With a total of 0 the shares would be NaN. This is the one case for which the result adds up
  // to 0 instead of 100.
  if (!total) return values.map(() => 0)
  const shares = values.map(v => (v * 100) / total)
  const floors = shares.map(Math.floor)
  // Each share loses less than 1, so for values of 0 or more the gap is smaller than their number,
  // and one extra point each is enough to close it.
  const missing = 100 - floors.reduce((sum, v) => sum + v, 0)
  const lost = (i: number) => shares[i] - floors[i]
  // Equal losses are settled by position, so the result is the same in every frame: for 1, 1, 1
  // the floors are 33 each and the first one gets the missing point.
  const first = values.map((_, i) => i).sort((a, b) => lost(b) - lost(a) || a - b)
  for (const i of first.slice(0, missing)) floors[i] += 1
  return floors
}

// Layers

type RoomProps = {
  input: SceneInput
  /**
   * Seconds of the fade in and of the fade out.
   */
  fade?: [number, number]
  /**
   * Fractions of the frame's width and height, not pixels: [0.5, 0.02] is the middle of the top
   * edge. `strength` below multiplies the alpha of the light.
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
  const amber = (alpha: number) => `rgba(240,166,74,${alpha * strength})`
  const lamp = `radial-gradient(ellipse 70% 80% at ${100 * x}% ${100 * y}%, ${amber(0.2)}, ${amber(0.06)} 45%, transparent 75%)`
  // The layers are painted from the back: the lamp over the dark gradient, then the specks, then
  // this darkening of the edges. `Room` puts the header and the scene after them, so those are not
  // darkened.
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
 * The caller's props come last and override both defaults, as `Heading` does with its wider
 * spacing.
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
  const w = wordsWidth(text, size) + 1.2 * size
  // `x` is the point named by `anchor`, and the box is laid out from its left edge. "示例数据" at size
  // 24 is 4 * 1.02 * 24 + 28.8 = 126.72 wide, so with "end" at 1800 it begins at 1673.28. The
  // words are then centred in the box, which spreads an error in the estimated width over both
  // sides.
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

type SpineProps = {
  x: number
  y: number
  w: number
  h: number
  color: string
  i?: number
  opacity?: number
  glow?: number
}

/** A book that lies flat, its spine towards the viewer. */
function SpineFlat({ x, y, w, h, color, i = 0, opacity, glow = 0 }: SpineProps) {
  // The limits keep the shape readable at any height: corners stop growing at 8, and the bands
  // never get thinner than 3 when many books make each one flat.
  const rx = Math.min(8, 0.18 * h)
  const band = Math.max(3, 0.08 * h)
  // The plate takes from 22% to 47% of the width. `i` serves only to choose this, so a book must
  // keep its `i` or its plate would jump between frames.
  const label = w * (0.22 + 0.25 * hash(i + 31))
  return (
    <g opacity={opacity}>
      {glow > 0 && (
        <rect x={x - 8} y={y - 6} width={w + 16} height={h + 12} rx={10} fill="#ffc46b" opacity={0.28 * glow} />
      )}
      <rect x={x} y={y} width={w} height={h} rx={rx} fill={color} />
      <rect x={x} y={y + 0.72 * h} width={w} height={0.28 * h} rx={rx} fill="rgba(0,0,0,.16)" />
      <rect x={x + 0.08 * w} y={y} width={band} height={h} fill="rgba(255,255,255,.18)" />
      <rect x={x + 0.92 * w - band} y={y} width={band} height={h} fill="rgba(255,255,255,.18)" />
      <rect
        x={x + (w - label) / 2}
        y={y + 0.36 * h}
        width={label}
        height={Math.max(3, 0.2 * h)}
        rx={2}
        fill="#f8ecd2"
        opacity={0.7}
      />
    </g>
  )
}

/** The piece of a ring between two radii and two angles, clockwise from 12 o'clock. */
function arcPath(cx: number, cy: number, r0: number, r1: number, a0: number, a1: number): string {
  // Covers a sector that has not begun to grow, and one whose end lies before its start.
  if (a1 - a0 <= 0.01) return ""
  const on = (r: number, angle: number) =>
    `${(cx + r * Math.sin(angle * DEG)).toFixed(2)} ${(cy - r * Math.cos(angle * DEG)).toFixed(2)}`
  // SVG needs to be told to take the longer way round above 180 degrees. The outer arc runs
  // clockwise and the inner one back again, hence the 1 and the 0 after this flag. A full 360
  // would have its ends on one point and draw nothing, so callers must leave a gap.
  const large = a1 - a0 > 180 ? 1 : 0
  return `M${on(r1, a0)}A${r1} ${r1} 0 ${large} 1 ${on(r1, a1)}L${on(r0, a1)}A${r0} ${r0} 0 ${large} 0 ${on(r0, a0)}Z`
}
// end of kit

const BOARD = 792
/**
 * Twelve columns share the 1660 units from 130 to 1790, each about 138.3 wide. Months count from
 * 0, so their centres run from about 199 to 1721.
 */
const COL = 1660 / 12
const columnOf = (month: number) => 130 + COL * (month + 0.5)

/** The title of a chart. */
const Heading = ({ t, children }: { t: number; children: string }) => (
  <Words x={120} y={212} size={56} weight={800} spacing={3} opacity={sm((t - 0.05) / 0.5)}>
    {children}
  </Words>
)

/**
 * Draws the shelf from the current time alone: the narration gives the beats, the counts give one
 * entry per book, and each opacity and position follows from `t`. Nothing is carried from frame to
 * frame, so frames can be drawn in any order.
 */
function Shelf(props: SceneInput) {
  const { accent, muted, text } = colors(props)
  const { t, start, end, at } = timing(props)
  // Each beat's fallback builds on the one before, so a scene without narration keeps its order:
  // 0.35, 4.15, 4.45 and 8.45 s, with the peak at 4.85 and the low at 8.55.
  const s0 = start(0, 0.35)
  const e0 = end(0, s0 + 3.8)
  const s1 = start(1, e0 + 0.3)
  const s2 = start(2, s1 + 4)
  const peakT = at(txt(props, "peakCue"), s1 + 0.4)
  const lowT = at(txt(props, "lowCue"), s2 + 0.1)

  const counts = nums(props, "monthly").slice(0, 12).map(Math.round)
  // One entry per book, month by month and from the board upwards. The index in this list sets the
  // moment of landing, so a book never arrives before the one beneath it.
  const books = counts.flatMap((count, month) => Array.from({ length: count }, (_, place) => ({ month, place })))
  // At least 1, so that the height below is never divided by 0. If every month is 0, no count
  // equals this and `peak` becomes -1, which hides the light and the label.
  const max = Math.max(1, ...counts)
  const min = Math.min(...counts)
  const peak = counts.indexOf(max)
  // Every month that shares the lowest count is marked, by default June and November with 1. If
  // all months are equal, none is. For the peak, on the other hand, `indexOf` takes the first of
  // equals.
  const isLow = (month: number) => min < max && counts[month] === min
  const labels = list(props, "monthLabels")

  // Books are 72 high until the tallest pile would exceed 440: a maximum of 5 keeps 72, and one of
  // 10 gives 44.
  const height = Math.min(72, 440 / max)
  const topOf = (count: number) => BOARD - height * count
  const from = s0 + 0.25
  // The last book starts to fall shortly before the first sentence ends, but the piling lasts at
  // least 1.2 s even if that sentence is short. Without narration it runs from 0.6 to 3.8 s.
  const until = Math.max(from + 1.2, e0 - 0.35)
  // A single book would divide by 0 and simply starts at `from`.
  const landing = (i: number) => (books.length > 1 ? mix(from, until, i / (books.length - 1)) : from)
  // A book counts 0.3 s after it starts to fall, just before its fall of 0.32 s is over, so the
  // counter moves as it touches down.
  const landed = books.filter((_, i) => t >= landing(i) + 0.3).length
  // The light starts 0.15 s before its word and is full 0.3 s after it. When the low month is
  // named it sinks to 35% instead of going out, so the peak stays visible behind the new mark.
  const peakP = peak < 0 ? 0 : sm((t - peakT + 0.15) / 0.45) * (1 - 0.65 * sm((t - lowT + 0.1) / 0.5))
  const lowP = sm((t - lowT + 0.1) / 0.45)

  return (
    <Room input={props} glow={[0.5, 0.02]}>
      <Svg>
        <linearGradient id="lamp" x1={0} y1={0} x2={0} y2={1}>
          <stop offset={0} stopColor="#ffd28a" stopOpacity={0.55} />
          <stop offset={1} stopColor="#ffd28a" stopOpacity={0} />
        </linearGradient>
        <linearGradient id="wood" x1={0} y1={0} x2={0} y2={1}>
          <stop offset={0} stopColor="#8a5a36" />
          <stop offset={1} stopColor="#5a3820" />
        </linearGradient>
        <Heading t={t}>{txt(props, "shelfTitle")}</Heading>
        <Words x={1800} y={208} size={36} color={accent} anchor="end" opacity={sm((t - s0) / 0.4)}>
          {fmt(txt(props, "counterFmt"), { k: landed, n: books.length })}
        </Words>
        <g stroke={LINE} strokeWidth={2} opacity={0.6}>
          {Array.from({ length: 13 }, (_, j) => (
            <path key={j} d={`M${130 + COL * j} 268V${BOARD}`} />
          ))}
        </g>
        {peak >= 0 && (
          <g opacity={peakP} transform={`translate(${columnOf(peak)} 0)`}>
            <path d={`M-40 236H40L${0.95 * COL} ${BOARD}H${-0.95 * COL}Z`} fill="url(#lamp)" />
            <ellipse cy={BOARD} rx={1.05 * COL} ry={16} fill="#ffd28a" opacity={0.25} />
          </g>
        )}
        <rect x={100} y={BOARD + 30} width={1720} height={14} fill="rgba(0,0,0,.3)" />
        <rect x={100} y={BOARD} width={1720} height={30} rx={6} fill="url(#wood)" />
        <path
          d="M110 800C600 806 900 796 1810 802M110 808C500 802 1200 816 1810 809M110 816C700 820 1300 810 1810 817"
          fill="none"
          stroke="#3b2414"
          strokeWidth={1.6}
          opacity={0.35}
        />
        {books.map(({ month, place }, i) => {
          // The fall covers 300 units and is eased by `out3`. As long as `p` is 0 the book is left
          // out entirely.
          const p = clamp((t - landing(i)) / 0.32)
          if (!p) return null
          const w = 0.88 * COL * (0.86 + 0.14 * hash(i + 11))
          const isPeak = month === peak
          return (
            <SpineFlat
              key={i}
              x={columnOf(month) + (hash(i + 3) - 0.5) * 14 - w / 2}
              y={topOf(place + 1) + 2 - 300 * (1 - out3(p))}
              w={w}
              h={height - 4}
              color={SPINES[(3 * month + place) % 8]}
              i={i}
              opacity={clamp(3 * p) * (isPeak ? 1 : 1 - 0.45 * peakP)}
              glow={isPeak ? peakP : 0}
            />
          )
        })}
        {counts.map((count, month) => {
          // The label of a peak or low month already states its number, so the plain figure steps
          // aside as soon as that label begins to show.
          const isNamed = (month === peak && peakP > 0.05) || (isLow(month) && lowP > 0.05)
          if (!count || isNamed) return null
          // Months without books have returned above, so this finds an entry. The figure then
          // waits until the top book of its pile is down.
          const last = books.findLastIndex(book => book.month === month)
          const opacity = sm((t - landing(last) - 0.3) / 0.3) * (1 - 0.5 * peakP)
          return (
            <Words
              key={month}
              x={columnOf(month)}
              y={topOf(count) - 18}
              color={muted}
              anchor="middle"
              opacity={opacity}
            >
              {count}
            </Words>
          )
        })}
        {counts.map((_, month) => (
          <Words
            key={month}
            x={columnOf(month)}
            y={874}
            size={28}
            weight={600}
            color={month === peak && peakP > 0.5 ? accent : muted}
            anchor="middle"
          >
            {labels[month] ?? ""}
          </Words>
        ))}
        {peak >= 0 && (
          <Tag
            x={columnOf(peak)}
            y={topOf(max) - 30}
            text={fmt(txt(props, "peakFmt"), { n: max })}
            size={34}
            color={accent}
            opacity={peakP}
          />
        )}
        {counts.map((_, month) => {
          if (!isLow(month)) return null
          return (
            <g key={month} opacity={lowP}>
              <rect
                x={columnOf(month) - 0.48 * COL}
                y={topOf(min) - 14}
                width={0.96 * COL}
                height={height * min + 24}
                rx={14}
                fill="none"
                stroke={text}
                strokeWidth={3}
                strokeDasharray="10 8"
                opacity={0.8}
              />
              <Tag x={columnOf(month)} y={topOf(min) - 46} text={fmt(txt(props, "lowFmt"), { n: min })} color={text} />
            </g>
          )
        })}
      </Svg>
    </Room>
  )
}

/**
 * Seven colours for the seven genres that `Genre` lets through; a higher limit there needs more
 * entries here.
 */
const GENRE_COLORS = [0, 1, 3, 2, 4, 5, 7].map(i => SPINES[i])
/**
 * The faint ring behind the sectors is drawn as a stroke with numbers of its own: radius 243 is
 * the middle of 186 and 300, and width 114 their difference. They have to change along with these.
 */
const [CX, CY, INNER, OUTER] = [600, 548, 186, 300]

function Genre(props: SceneInput) {
  const { accent, muted } = colors(props)
  const { t, start, end, at } = timing(props)
  const s0 = start(0, 0.35)
  const s1 = start(1, end(0, s0 + 3.6) + 0.3)
  const s2 = start(2, end(1, s1 + 3.6) + 0.3)

  // `n` may arrive as text or be unreadable; it becomes a number of at least 0, which `percents`
  // and the angles rely on.
  const genres = items(props, "genres")
    .slice(0, 7)
    .map(item => ({ name: textOf(item, "name"), n: Math.max(0, Number(item.n) || 0), cue: textOf(item, "cue") }))
  const last = genres.length - 1
  const total = genres.reduce((sum, { n }) => sum + n, 0)
  const pct = percents(genres.map(({ n }) => n))
  const maxPct = Math.max(1, ...pct)
  // Genres whose cue is not spoken are spread evenly over the scene. Without narration, five of
  // them start 2.175 s apart, from 0.55 s on. The check on `last` avoids 0 / 0 for a single genre.
  const appear = genres.map(({ cue }, i) => at(cue, mix(s0 + 0.3, s2 + 1.2, last ? i / last : 0)) - 0.1)
  const grow = appear.map(second => out3((t - second) / 0.6))
  // The last one in list order that has begun to grow, or -1 before the first. Only this sector
  // gets the push outwards.
  const latest = grow.findLastIndex(k => k > 0)

  // The places count from 1 in the params and from 0 here, so 2 and 3 become 1 and 2. A place
  // outside the list is dropped, and then fewer than two remain and neither highlight nor label
  // appears.
  const pair = nums(props, "pairIdx")
    .slice(0, 2)
    .map(place => Math.round(place) - 1)
    .filter(i => genres[i])
  const pairP = pair.length === 2 ? sm((t - at(txt(props, "pairCue"), s1 + 2) + 0.15) / 0.45) : 0
  const inPair = (i: number) => (pair.includes(i) ? pairP : 0)

  // With a total of 0 the divisor is 1 and all angles are 0, so no sector is drawn. By default 13
  // of 31 books give about 151 degrees.
  const angleOf = (count: number) => (360 * count) / Math.max(1, total)
  // Rows stand 108 apart until they need more than 520 in all: five end at 318 + 432 = 750, and
  // seven move closer, to about 86.7, and end at 838.
  const rowY = (i: number) => 318 + (last ? i * Math.min(108, 520 / last) : 0)
  const shown = Math.round(genres.reduce((sum, { n }, i) => sum + n * grow[i], 0))
  const unit = [txt(props, "centerUnit"), fmt(txt(props, "centerSub"), { k: genres.length })].join(" · ")

  return (
    <Room input={props} glow={[0.32, 0.1]}>
      <Svg>
        <Heading t={t}>{txt(props, "genreTitle")}</Heading>
        <circle cx={CX} cy={CY} r={243} fill="none" stroke="rgba(243,230,203,.08)" strokeWidth={114} />
        {genres.map(({ n }, i) => {
          // Angles come from the counts and not from the rounded percentages, so the ring stays
          // true to the books and closes exactly.
          const a0 = angleOf(genres.slice(0, i).reduce((sum, one) => sum + one.n, 0))
          const a1 = a0 + angleOf(n)
          // Half a degree is left free at either side of a sector. What remains must exceed the
          // 0.01 below which `arcPath` draws nothing.
          if (a1 - a0 <= 1.01) return null
          const middle = ((a0 + a1) / 2) * DEG
          // A short nudge along the sector's middle: it peaks at 14 units 0.45 s after the start
          // and has dropped to about 5 after another 0.35 s.
          const push = i === latest ? 14 * Math.exp(-(((t - appear[i] - 0.45) / 0.35) ** 2)) : 0
          // The start stays fixed and the end moves with `grow`, so the sector opens clockwise. A
          // genre of the named pair also gains up to 12 units on its outer edge. One genre alone
          // reaches 359 degrees, short of the full circle that an arc cannot draw.
          const sector = arcPath(CX, CY, INNER, OUTER + 12 * inPair(i), a0 + 0.5, a0 + 0.5 + (a1 - a0 - 1) * grow[i])
          return (
            <g key={i} transform={`translate(${push * Math.sin(middle)} ${-push * Math.cos(middle)})`}>
              <path d={sector} fill={GENRE_COLORS[i]} />
              {grow[i] > 0.9 && pct[i] >= 6 && (
                <Words
                  x={CX + 243 * Math.sin(middle)}
                  y={CY - 243 * Math.cos(middle) + 11}
                  weight={800}
                  color="#fff7e6"
                  anchor="middle"
                  opacity={sm((grow[i] - 0.9) * 10)}
                >
                  {`${pct[i]}%`}
                </Words>
              )}
            </g>
          )
        })}
        <Words x={CX} y={578} size={140} weight={900} font={SERIF} anchor="middle">
          {shown}
        </Words>
        <Words x={CX} y={634} size={sizeFor(unit, 34, 320)} color={muted} anchor="middle">
          {unit}
        </Words>
        {genres.map(({ name, n }, i) => {
          const y = rowY(i)
          // Before its turn a row already stands there at 15% opacity, 40 units to the right. The
          // same `e` then brings it into place, counts up its percentage and fills its bar.
          const e = out3((t - appear[i]) / 0.5)
          const color = GENRE_COLORS[i]
          return (
            <g key={i} opacity={0.15 + 0.85 * e} transform={`translate(${40 * (1 - e)} 0)`}>
              <rect x={1040} y={y - 58} width={770} height={92} rx={16} fill={accent} opacity={0.12 * inPair(i)} />
              <rect x={1060} y={y - 44} width={24} height={64} rx={4} fill={color} />
              <Words x={1110} y={y + 2} size={44} weight={800}>
                {name}
              </Words>
              <Words x={1110 + wordsWidth(name, 44) + 26} y={y + 2} weight={600} color={muted}>
                {fmt(txt(props, "countFmt"), { n })}
              </Words>
              <Words
                x={1796}
                y={y + 8}
                size={62}
                weight={900}
                font={SERIF}
                color={color}
                anchor="end"
                opacity={sm(3 * e)}
              >
                {`${Math.round(pct[i] * e)}%`}
              </Words>
              <rect x={1110} y={y + 20} width={500} height={8} rx={4} fill="rgba(243,230,203,.1)" />
              <rect x={1110} y={y + 20} width={((500 * pct[i]) / maxPct) * e} height={8} rx={4} fill={color} />
            </g>
          )
        })}
        {pair.length === 2 && (
          <Tag
            x={1425}
            y={rowY(last) + 110}
            text={fmt(txt(props, "pairFmt"), {
              a: genres[pair[0]].name,
              b: genres[pair[1]].name,
              p: pct[pair[0]] + pct[pair[1]],
            })}
            size={34}
            color={accent}
            opacity={pairP}
          />
        )}
      </Svg>
    </Room>
  )
}

export default function ReadingCharts(props: SceneInput) {
  // Any value other than exactly "genre" shows the shelf, and so does a missing one.
  return txt(props, "part") === "genre" ? Genre(props) : Shelf(props)
}
