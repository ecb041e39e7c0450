// The festival in four short scenes: its name, its lights, its riddles and its dumplings.

export const meta = {
  params: {
    voiceCues: {
      label: "卡点实测时间（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本用本机 Whisper 实测写入；改了旁白自动失效",
    },
    voiceLeads: {
      label: "配音开口补偿（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本实测写入；改了旁白自动失效",
    },
    voiceChars: {
      label: "逐字时间（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本实测写入；改了旁白自动失效",
    },
    part: "用法：name 节日名 / lights 赏灯 / riddle 猜灯谜 / tangyuan 吃汤圆（改画面请改代码）",

    calendarTitle: { label: "日历抬头", type: "text", default: "农历正月", maxLength: 6 },
    dayNames: {
      label: "日历翻过的日子",
      type: "list",
      // biome-ignore format: a table
      default: [
        "初一", "初二", "初三", "初四", "初五", "初六", "初七", "初八", "初九", "初十",
        "十一", "十二", "十三", "十四", "十五",
      ],
      min: 2,
      max: 31,
      maxLength: 3,
      help: "最后一项是节日当天；月亮按它从弯到圆",
    },
    moonCue: { label: "月亮变圆的卡点词", type: "text", default: "满月", maxLength: 8 },
    moonTag: { label: "满月标签", type: "text", default: "一年里第一个月圆夜", maxLength: 12 },
    wordChars: { label: "拆字（两个字）", type: "list", default: ["元", "宵"], min: 2, max: 2, maxLength: 1 },
    wordNotes: {
      label: "拆字说明（两项）",
      type: "list",
      default: ["元 = 第一", "宵 = 夜晚"],
      min: 2,
      max: 2,
      maxLength: 10,
    },
    wordCues: {
      label: "拆字卡点词（两项）",
      type: "list",
      default: ["第一", "就是夜晚"],
      min: 2,
      max: 2,
      maxLength: 8,
    },
    festName: { label: "节日名", type: "text", default: "元宵节", maxLength: 6 },
    festCue: { label: "节日名的卡点词", type: "text", default: "所以叫元宵节", maxLength: 8 },

    lightsCue: { label: "灯串点亮的卡点词", type: "text", default: "挂起灯", maxLength: 8 },
    mainLantern: { label: "赏灯主灯上的字", type: "text", default: "福", maxLength: 1 },
    waterCue: { label: "水面倒影的卡点词", type: "text", default: "映在水里", maxLength: 8 },
    horseTag: { label: "走马灯标签", type: "text", default: "走马灯", maxLength: 8 },
    horseCue: { label: "走马灯转起来的卡点词", type: "text", default: "走马灯", maxLength: 8 },
    rabbitTag: { label: "兔子灯标签", type: "text", default: "兔子灯", maxLength: 8 },
    rabbitCue: { label: "兔子灯出场的卡点词", type: "text", default: "兔子灯", maxLength: 8 },

    slipTexts: {
      label: "三张谜条（中间一张是例题）",
      type: "list",
      default: ["千里相逢", "一口咬掉牛尾巴", "画时圆写时方"],
      min: 3,
      max: 3,
      maxLength: 8,
    },
    slipCue: { label: "谜条落下的卡点词", type: "text", default: "小纸条", maxLength: 8 },
    riddleTag: { label: "谜条标签", type: "text", default: "灯谜", maxLength: 6 },
    riddleCue: { label: "谜条标签的卡点词", type: "text", default: "就是灯谜", maxLength: 8 },
    exampleCue: { label: "例题放大的卡点词", type: "text", default: "一口咬掉", maxLength: 8 },
    exampleHint: { label: "例题谜目", type: "text", default: "打一字", maxLength: 6 },
    answerParts: {
      label: "拆字动画（被咬的字、添上的字）",
      type: "list",
      default: ["牛", "口"],
      max: 2,
      maxLength: 1,
      help: "留空则只揭晓答案",
    },
    tailCue: { label: "去掉尾巴的卡点词", type: "text", default: "去掉尾巴", maxLength: 8 },
    mouthCue: { label: "添上“口”的卡点词", type: "text", default: "加个口", maxLength: 8 },
    exampleAnswer: { label: "例题答案", type: "text", default: "告", maxLength: 2 },
    answerCue: { label: "揭晓答案的卡点词", type: "text", default: "告诉的告", maxLength: 8 },
    answerNote: { label: "答案说明", type: "text", default: "告诉的“告”", maxLength: 10 },

    riddleLines: {
      label: "开场谜面（回顾用）",
      type: "list",
      default: ["身穿白袍心里甜，", "先沉锅底后浮面。"],
      min: 1,
      max: 2,
      maxLength: 10,
    },
    answer: { label: "开场谜底", type: "text", default: "汤圆", maxLength: 4 },
    answerLabel: { label: "谜底栏文字", type: "text", default: "谜底", maxLength: 4 },
    revealCue: { label: "盖章揭晓的卡点词", type: "text", default: "汤圆", maxLength: 8 },
    sinkCue: { label: "沉底的卡点词", type: "text", default: "沉底", maxLength: 8 },
    sinkTag: { label: "沉底标签", type: "text", default: "生的沉底", maxLength: 8 },
    floatCue: { label: "浮起的卡点词", type: "text", default: "浮上来", maxLength: 8 },
    floatTag: { label: "浮起标签", type: "text", default: "熟了浮起", maxLength: 8 },
    names: {
      label: "南北叫法（地区|叫法，两项）",
      type: "list",
      default: ["南方人叫|汤圆", "北方人叫|元宵"],
      min: 2,
      max: 2,
      maxLength: 12,
    },
    nameCues: {
      label: "南北叫法的卡点词（两项）",
      type: "list",
      default: ["南方", "北方"],
      min: 2,
      max: 2,
      maxLength: 8,
    },
  },
}

/**
 * Maps a `part` value to its scene component. The components are function declarations further
 * down, which are hoisted, so the table can be built here at load time; turning one of them into
 * an arrow function held in a `const` would make this line throw.
 */
const PARTS: Record<string, typeof Name> = { lights: Lights, riddle: Riddle, tangyuan: Tangyuan }

/**
 * Picks one scene by `part` and hands it the props unchanged. The value "name" has no entry in the
 * table: it reaches `Name` as the fallback, just as a missing or misspelt part does.
 */
export default function LanternStory(props: SceneInput) {
  // The own-property test matters because a plain lookup also finds inherited members: a part
  // called "constructor" would yield a function of `Object.prototype` and be rendered as if it
  // were a scene.
  const Scene = Object.hasOwn(PARTS, String(props.params.part)) ? PARTS[String(props.params.part)] : Name
  return <Scene {...props} />
}

// kit ../poem-stork-tower/kit.tsx
import { clamp, type SceneInput, type SceneMeta, type Sentence, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- The film's look ----

const INK = "#1d2b2a"
const INK_SOFT = "#3f5552"
const PAPER = "#f7f0dd"
const SEAL = "#c23b2a"
const GOLD = "#e9b44c"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
/**
 * Both font lists go into SVG attributes, into the canvas that takes characters apart, and into
 * the key of the stroke cache. A character must therefore be planned and drawn with the same
 * constant, or the strokes would follow another font's shape.
 */
const POEM_FONT = `"Kaiti SC", "STKaiti", "KaiTi", "BiauKai", "Songti SC", ${LAST_FONTS}`
const BRUSH_FONT = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

/** Seconds of silence assumed at the head of a sentence that nobody has measured. */
const VOICE_LEAD = 0.3

// ---- Narration timing (needs `meta` and VOICE_LEAD) ----

function defaultOf(key: string): unknown {
  // A parameter's entry is either an object with a `default` or a plain string, as `part` is. A
  // string has no default to offer, so it gives undefined, like an unknown key.
  const spec = (meta as SceneMeta).params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/**
 * A string is returned as it is, even an empty one, so an emptied label stays empty and `BaseTag`
 * then draws nothing. The default steps in just for values that are not strings; `list` differs
 * here, since it replaces an empty list.
 */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/** An empty list stands for the default. */
function list({ params }: SceneInput, key: string): string[] {
  // Entries are turned into strings, so a number typed into a list still works with the text
  // functions. A key whose default is also missing gives an empty list, not undefined.
  const value = params[key]
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

const HAN = /\p{Script=Han}/u
/**
 * Removes white space, so a sentence still matches its stored entry after a line break or a space
 * has moved. Both sides of a comparison have to go through it. Null and undefined become the empty
 * string.
 */
const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
function measuredTable(props: SceneInput, key: string): Map<string, string> {
  const table = new Map<string, string>()
  for (const entry of list(props, key)) {
    // Cutting at the first bar leaves later bars to the sentence. The entry "0.12|A|B" gives the
    // key "A|B" with the value "0.12". Entries without a bar are ignored, and of two entries for
    // one sentence the later wins.
    const bar = entry.indexOf("|")
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of list(props, "voiceCues")) {
    // Unlike `measuredTable`, this has two fields before the sentence. The remaining pieces are
    // joined again with bars below, so a sentence that contains a bar is still found.
    const [seconds, word, ...rest] = entry.split("|")
    // The phrase arrives normalised from `at`, while the stored word is compared as it stands, so
    // entries have to hold it without white space. An entry with unreadable seconds is passed
    // over, and a later one may still match.
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    // The stored seconds count from the start of the sentence, so moving a sentence in the film
    // does not invalidate them. If its text is no longer narrated, the search goes on, and in the
    // end the function gives undefined, which tells `at` to estimate.
    if (sentence) return sentence.start + Number(seconds)
  }
}

/** The first timed word that ends behind a position of the sentence. */
const wordAt = ({ words }: Sentence, position: number) =>
  words?.find(({ index, text }) => index + [...text].length > position)

/** When the narration says what, in scene seconds: measured if it can be, else from word times, else estimated. */
function cues(props: SceneInput) {
  const { sentences } = props
  // The tables are built anew on each call of `cues`, so they follow the props directly and
  // nothing has to be invalidated between frames.
  const leads = measuredTable(props, "voiceLeads")
  const characterTimes = measuredTable(props, "voiceChars")

  function onset(sentence: Sentence): number {
    // A sentence without an entry gives `Number(undefined)`, which is NaN, and so falls back to
    // the assumed silence. A sentence that starts at 4 s begins to sound at 4.12 s with a measured
    // lead of 0.12, and at 4.3 s without one.
    const lead = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(lead) ? lead : VOICE_LEAD)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
    // The order is first word time, measured lead, assumed lead. Word times are used as scene
    // seconds as they are, whereas a lead is added to the start of the sentence. The fallback
    // counts only if the narration has no sentence `i`.
    return sentence ? (sentence.words?.[0]?.start ?? onset(sentence)) : fallback
  }

  const end = (i: number, fallback: number): number => sentences[i]?.end ?? fallback

  /** One onset for each Han character of sentence `i`. */
  function chars(i: number): number[] {
    const sentence = sentences[i]
    if (!sentence) return []
    const text = norm(sentence.text)
    const positions = [...text].flatMap((character, position) => (HAN.test(character) ? [position] : []))
    const measured = characterTimes.get(text)?.split(",").map(Number)
    // Measured times are trusted only if there is exactly one finite number for each Han
    // character. A list that is too short or contains a broken number would shift the characters
    // after it, so it is dropped as a whole.
    if (measured?.length === positions.length && measured.every(Number.isFinite)) {
      return measured.map(seconds => sentence.start + seconds)
    }
    if (sentence.words?.length) return positions.map(position => wordAt(sentence, position)?.start ?? sentence.start)
    const from = onset(sentence)
    // Keeps at least 0.2 s to spread the characters over, even if the sentence is shorter than its
    // silent lead; otherwise the times could run backwards.
    const to = Math.max(from + 0.2, sentence.end - 0.15)
    // Dividing by the count, not by the count less one, leaves the last character time to be
    // spoken. Four characters between 1 s and 3 s start at 1, 1.5, 2 and 2.5.
    return positions.map((_, nth) => from + ((to - from) * nth) / positions.length)
  }

  /** The first saying of a phrase. */
  function at(phrase: string | undefined, fallback: number): number {
    const wanted = norm(phrase)
    // An empty phrase has to leave here, because `includes("")` is true for any text: the search
    // below would otherwise return the onset of the first sentence instead of the fallback.
    if (!wanted) return fallback
    const measured = measuredCue(props, wanted)
    if (measured !== undefined) return measured
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    // Counts characters, not UTF-16 units as `indexOf` does. The word search and the length in the
    // estimate count the same way, so a character outside the basic plane, which takes two units,
    // does not push the cue later.
    const position = [...text.slice(0, text.indexOf(wanted))].length
    const from = onset(sentence)
    // Without word times the phrase is placed in proportion to its position in the sentence. In a
    // sentence of 10 characters that sounds from 2 s to 7 s, a phrase that begins after 4
    // characters is put at 2 + 5 × 4 / 10 = 4 s.
    return wordAt(sentence, position)?.start ?? from + ((sentence.end - from) * position) / [...text].length
  }

  // The time `t` is derived from the frame number alone, so a frame looks the same whatever was
  // rendered before it. The scenes keep to this: they hold no state and compute each picture from
  // `t` and the cues.
  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, chars, at }
}

// ---- Brush writing (needs INK, INK_SOFT, PAPER, SEAL, GOLD and POEM_FONT) ----

const W = 1920
const H = 1080

type Point = readonly [x: number, y: number]

/**
 * Soft at both ends: 0.25 gives 0.156 and 0.5 gives 0.5. The clamp holds the end values outside 0
 * to 1, so callers can pass a raw `(t - cue) / duration` before the cue and long after it.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and settles gently: half the time already covers 0.875 of the way. It is used for
 * things that arrive, such as falling slips and sliding cards.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * The two halves meet at 0.5, where both formulas give 0.5, so the motion has no jump in the
 * middle.
 */
const inOut3 = (v: number) => (v < 0.5 ? 4 * clamp(v) ** 3 : 1 - (2 - 2 * clamp(v)) ** 3 / 2)
/**
 * Starts at 0, overshoots to about 1.09 near 0.59 and comes back to 1. That suits scales; as an
 * opacity or a share it would leave the range from 0 to 1.
 */
const outBack = (v: number) => 1 + 2.6 * (clamp(v) - 1) ** 3 + 1.6 * (clamp(v) - 1) ** 2
/**
 * Does not limit `p`: a value outside 0 to 1 extrapolates past `a` or `b`. Callers pass a clamped
 * or eased progress where that must not happen.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
const f1 = (v: number) => Math.round(v * 10) / 10
const f3 = (v: number) => Math.round(v * 1000) / 1000
/**
 * Scale factors need these four decimals, because they are multiplied by large coordinates: an
 * error of 0.05 in a scale would move a point at 900 units by 45, whereas the same error in a
 * position is invisible.
 */
const f4 = (v: number) => Math.round(v * 10000) / 10000
const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** Mixes two colours "#rrggbb". */
function hexMix(a: string, b: string, p: number): string {
  // Reads two hex digits at a fixed offset, so both colours need the full six-digit form; "#fff"
  // or an rgba colour would give wrong channels or NaN. Halfway between #000000 and #ff8000 lies
  // #804000. The padding below keeps a channel such as 5 at two digits, "05".
  const channel = (colour: string, at: number) => Number.parseInt(colour.slice(at, at + 2), 16)
  const mixed = [1, 3, 5].map(at => Math.round(mix(channel(a, at), channel(b, at), clamp(p))))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/** A scene's opacity: never below 70 %, because scenes meet in cross-fades. */
const edgeFade = (t: number, dur: number, a = 0.3, b = 0.35) => 0.7 + 0.3 * Math.min(sm(t / a), sm((dur - t) / b))

/** A template for path data and transforms that writes its numbers with one decimal. */
const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

/**
 * An estimate made without a font: 0.56 of the size for characters up to U+00FF and 1.02 for
 * others. Three Chinese characters at size 100 count as 306 units. `fitted` and `BaseTag` rely on
 * it, so text in an unusually wide font may need more room than it says.
 */
const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.56 : 1.02), 0)

/** The size at which a text that may be longer than its room still fits. */
const fitted = (text: string, size: number, room: number) =>
  f1(Math.min(size, (size * room) / Math.max(1, textWidth(text, size))))

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  const whole: CSSProperties = { position: "absolute", inset: 0, overflow: "hidden", ...style }
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={whole}>
      {children}
    </svg>
  )
}

/** A straight stroke in the glyph's square of 1000 units: path, width and length. */
type Stroke = { d: string; w: number; len: number }
/** `times` holds each stroke's start and duration, in seconds from the brush's first touch. */
type Plan = { paths: string[]; widths: number[]; times: [start: number, duration: number][]; total: number }

/** Side of the raster on which a character is taken apart. A pixel is named by row × N + column. */
const N = 100
/**
 * Pixel 2345 lies in row 23, column 45. These two functions and the neighbour step in
 * `connectedParts` have to agree on this numbering.
 */
const columnOf = (pixel: number) => pixel % N
const rowOf = (pixel: number) => Math.floor(pixel / N)

type InkPart = { pixels: number[]; x0: number; x1: number; y0: number; y1: number }

/** The patches that hang together, without specks. */
function connectedParts(ink: number[]): InkPart[] {
  // A flood fill over the eight neighbours of a pixel. The set holds the ink not yet assigned, and
  // because `delete` reports whether the pixel was still there, one call both tests and claims it;
  // no pixel can end up in two parts.
  const unseen = new Set(ink)
  const parts: InkPart[] = []
  for (const seed of ink) {
    if (!unseen.delete(seed)) continue
    const pixels = [seed]
    // The array grows while it is walked: `for...of` also visits pixels pushed during the loop, so
    // `pixels` serves as both the queue and the result.
    for (const pixel of pixels) {
      for (const down of [-1, 0, 1]) {
        for (const right of [-1, 0, 1]) {
          const column = columnOf(pixel) + right
          const neighbour = pixel + down * N + right
          // The column is checked because numbering runs on across rows: one step to the right of
          // pixel 199 is 200, the first pixel of the next row. Rows need no check, since a number
          // outside the raster is not in the set.
          if (column >= 0 && column < N && unseen.delete(neighbour)) pixels.push(neighbour)
        }
      }
    }
    // A patch of fewer than five pixels gets no stroke. What it covered still appears in the end,
    // because `StrokeMask` finally uncovers the whole character.
    if (pixels.length < 5) continue
    const [xs, ys] = [pixels.map(columnOf), pixels.map(rowOf)]
    parts.push({ pixels, x0: Math.min(...xs), x1: Math.max(...xs), y0: Math.min(...ys), y1: Math.max(...ys) })
  }
  return parts
}

/** A part too large for one stroke is written band by band from the top, each band from the left. */
function piecesOf(part: InkPart): InkPart[] {
  const height = part.y1 - part.y0
  // A part stays whole if it is narrow or low, since one stroke can then cover it. Only a part of
  // more than 30 pixels in both directions is divided.
  if (part.x1 - part.x0 <= 30 || height <= 30) return [part]
  // About one band for every 18 pixels of height, but between 2 and 5: a height of 50 gives 3
  // bands and one of 90 gives 5.
  const bands = clamp(Math.round(height / 18), 2, 5)
  // The bottom row would compute to a band of its own: with a height of 54 and 3 bands, row 54
  // gives exactly 3. The minimum puts it into the last band, number 2.
  const bandOf = (pixel: number) => Math.min(bands - 1, Math.floor(((rowOf(pixel) - part.y0) * bands) / height))
  // A band is split into connected parts again because a slice through a character often cuts
  // several separate limbs, and each of them needs its own stroke.
  return range(bands).flatMap(band =>
    connectedParts(part.pixels.filter(pixel => bandOf(pixel) === band)).sort((a, b) => a.x0 - b.x0),
  )
}

/** The stroke along a piece's main direction: rightward if it is flat, downward if it is steep. */
function strokeOf({ pixels }: InkPart): Stroke {
  const sum = (values: number[]) => values.reduce((a, b) => a + b, 0)
  const mx = sum(pixels.map(columnOf)) / pixels.length
  const my = sum(pixels.map(rowOf)) / pixels.length
  const offsets = pixels.map(pixel => [columnOf(pixel) - mx, rowOf(pixel) - my])
  // The angle of the main axis, from the second moments of the pixels about their centre. A level
  // row of pixels gives 0, and an upright column gives half of pi, a quarter turn.
  const angle =
    Math.atan2(2 * sum(offsets.map(([dx, dy]) => dx * dy)), sum(offsets.map(([dx, dy]) => dx * dx - dy * dy))) / 2
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  // An axis has no sense of direction, so one is chosen by the sign of a single component. Up to
  // about 60° from the horizontal the cosine decides and the stroke runs to the right; beyond that
  // the sine does and it runs downward, as y grows towards the foot.
  const leading = Math.abs(cos) >= 0.58 * Math.abs(sin) ? cos : sin
  const [ux, uy] = leading < 0 ? [-cos, -sin] : [cos, sin]
  const along = offsets.map(([dx, dy]) => dx * ux + dy * uy)
  // The greatest distance of a pixel from the axis, which is half the thickness. At least 1 is
  // assumed, so a line one pixel wide still gets a brush of usable width.
  const spread = Math.max(1, ...offsets.map(([dx, dy]) => Math.abs(dy * ux - dx * uy)))
  // The stroke reaches one and a half pixels beyond the ink at both ends. That also keeps its
  // length at 3 pixels or more, so even a tiny dot has a path to travel.
  const [from, to] = [Math.min(...along) - 1.5, Math.max(...along) + 1.5]
  // Multiplying by 10 takes the raster of 100 to the glyph's square of 1000. The width is generous
  // on purpose of coverage: a spread of 4 pixels, some 80 units of ink, gets a brush of 4 × 22 +
  // 40 = 128 units. From a spread of 14 on it stays at 348.
  return {
    d: path`M${10 * (mx + ux * from)} ${10 * (my + uy * from)} L${10 * (mx + ux * to)} ${10 * (my + uy * to)}`,
    w: f1(Math.min(spread, 14) * 22 + 40),
    len: 10 * (to - from),
  }
}

/** Strokes that cover a character of any font, top to bottom and left to right. It is not the true stroke order. */
function rasterStrokes(character: string, font: string): Stroke[] | undefined {
  const context = new OffscreenCanvas(N, N).getContext("2d")
  if (!context) return
  // Size 90, the centre at 50 and the baseline at 85 are a tenth of the 900, 500 and 850 that
  // `Glyph` draws with. The strokes lie over the visible character only while both keep this
  // ratio, the weight and the font.
  context.font = `700 90px ${font}`
  context.textAlign = "center"
  context.textBaseline = "alphabetic"
  context.fillStyle = "#000"
  context.fillText(character, 50, 85)
  const { data } = context.getImageData(0, 0, N, N)
  // Reads the fourth byte of each pixel, its opacity, and takes more than 90 of 255 as ink, which
  // leaves out the faintest part of the smoothed edges.
  const ink = range(N * N).filter(pixel => data[4 * pixel + 3] > 90)
  // Too little ink, as from a space, gives undefined, and `strokesOrSweep` then falls back to the
  // sweeps. Without this the plan could have no strokes at all.
  if (ink.length < 8) return
  // Parts whose upper edges differ by less than 6 pixels count as one row and are ordered from the
  // left; otherwise the higher one comes first. The sorting is done before the large parts are
  // divided, so the bands of one part stay together.
  return connectedParts(ink)
    .sort((a, b) => (Math.abs(a.y0 - b.y0) < 6 ? a.x0 - b.x0 : a.y0 - b.y0))
    .flatMap(piecesOf)
    .map(strokeOf)
}

/** Four sweeps that uncover any character from the top. */
const sweep = (): Stroke[] => [250, 440, 630, 820].map(y => ({ d: `M140 ${y} L860 ${y}`, w: 250, len: 720 }))

/**
 * Kept for the life of the module and shared by the scenes. `Name` asks for its plans on each
 * frame, and without the cache each one would raster and analyse the character again. The arrays
 * are handed out as they are and must not be changed.
 */
const STROKES = /* @__PURE__ */ new Map<string, Stroke[]>()

function strokesOrSweep(character: string, font: string): Stroke[] {
  // Two failures lead to the same fallback: an undefined result when there is no context or hardly
  // any ink, and an exception when the canvas does not exist. Writing a character therefore never
  // stops a render.
  try {
    return rasterStrokes(character, font) ?? sweep()
  } catch {
    // There is no canvas outside a browser page; the character is still written, only more plainly.
    return sweep()
  }
}

/** A character's strokes spread over `total` seconds, the longer ones taking longer. */
function strokePlan(character: string, font: string, total: number): Plan {
  const strokes = STROKES.get(font + character) ?? strokesOrSweep(character, font)
  STROKES.set(font + character, strokes)
  const pause = 0.02
  // Raw seconds before scaling, from 0.06 to 0.4: a stroke of 500 units takes 0.26 s, and anything
  // from 850 units on takes 0.4 s. The limits keep dots visible and long strokes from using up the
  // time.
  const durations = strokes.map(({ len }) => clamp(0.06 + (0.4 * len) / 1000, 0.06, 0.4))
  // The time at which stroke number `count` begins, since it adds up the earlier durations and the
  // pauses after them. Called with the number of strokes, it gives the whole length.
  const rawSum = (count: number) => durations.slice(0, count).reduce((sum, seconds) => sum + seconds + pause, 0)
  // Stretches or squeezes the raw times to `total`. Two strokes of 0.26 s come to 0.56 s with
  // their pauses; for a total of 0.55 the factor is 0.982, and the second stroke starts at 0.275
  // s. The lower limit avoids a division by zero for an empty list.
  const scale = total / Math.max(0.000001, rawSum(strokes.length))
  return {
    paths: strokes.map(({ d }) => d),
    widths: strokes.map(({ w }) => w),
    times: durations.map((seconds, i) => [rawSum(i) * scale, seconds * scale]),
    total: rawSum(strokes.length) * scale,
  }
}

/** The filters of writing, once in each scene. `k` is the scene's prefix, which begins every id in it. */
function WriteDefs({ k }: { k: string }) {
  // A filter cuts its result off at its region, which is measured on the element's box.
  // `region(20)` starts 20 % outside and is 140 % wide, leaving the blur room to fade out; wider
  // blurs get larger margins.
  const region = (x: number, y = x) => ({
    x: `${-x}%`,
    y: `${-y}%`,
    width: `${100 + 2 * x}%`,
    height: `${100 + 2 * y}%`,
  })
  // Every source has one colour, so linear light would change nothing, and converting to it is slow.
  return (
    <defs colorInterpolationFilters="sRGB">
      <filter id={`${k}mblur`} {...region(20)}>
        <feGaussianBlur stdDeviation={14} />
      </filter>
      <filter id={`${k}dry`} {...region(5)}>
        <feTurbulence type="fractalNoise" baseFrequency={0.05} numOctaves={2} seed={9} result="grain" />
        <feDisplacementMap in="SourceGraphic" in2="grain" scale={4} />
      </filter>
      <filter id={`${k}bleed`} {...region(30)}>
        <feGaussianBlur stdDeviation={12} />
      </filter>
      <filter id={`${k}soft`} {...region(50)}>
        <feGaussianBlur stdDeviation={18} />
      </filter>
      <filter id={`${k}cloud`} {...region(30, 60)}>
        <feGaussianBlur stdDeviation={16} />
      </filter>
    </defs>
  )
}

/**
 * White areas of the mask let the character show. The strokes uncover it one after another, and
 * `settle` then fades in a white sheet over the whole area, so that ink which no stroke reached
 * also becomes visible before `Glyph` drops the mask.
 */
function StrokeMask({ k, id, t, plan, settle }: { k: string; id: string; t: number; plan: Plan; settle: number }) {
  const area = { x: -300, y: -300, width: 1600, height: 1600 }
  return (
    <mask id={id} maskUnits="userSpaceOnUse" {...area}>
      <g filter={`url(#${k}mblur)`} fill="none" stroke="#fff" strokeLinecap="round">
        {/* A filter's region ignores stroke widths: without this box it would cut a lone flat stroke to a line. */}
        <rect width={1000} height={1000} stroke="none" />
        {plan.times.map(([start, duration], i) => {
          // Progress of this stroke alone, held at 0 before its start and at 1 after its end.
          const drawn = inOut3((t - start) / duration)
          // With `pathLength` 1 a single dash is as long as the path, whatever its real length. An
          // offset of 1 hides it and 0 shows it in full, so at 0.25 progress the offset 0.75 shows
          // the first quarter.
          const dash = { pathLength: 1, strokeDasharray: "1 1", strokeDashoffset: f3(1 - drawn) }
          // A stroke that has not begun is left out, because a fully offset dash with round caps
          // can still leave a dot at the beginning of the path.
          return drawn > 0 && <path key={i} d={plan.paths[i]} strokeWidth={plan.widths[i]} {...dash} />
        })}
      </g>
      {settle > 0 && <rect {...area} fill="#fff" opacity={f3(settle)} />}
    </mask>
  )
}

type GlyphProps = {
  /**
   * The prefix used to find the filters, so `WriteDefs` has to be rendered in the same scene with
   * the same value.
   */
  k: string
  /** Names the mask: unique on the page. */
  id: string
  ch: string
  x: number
  y: number
  size: number
  /** Seconds since the brush first touched. */
  t: number
  plan: Plan
  fill?: string
  font: string
}

/** One character under the brush: uncovered stroke by stroke, then settling while its wet halo dries. */
function Glyph({ k, id, ch, x, y, size, t, plan, fill = INK, font }: GlyphProps) {
  // Before the first touch nothing is drawn, not even the mask. `t` counts from the touch of this
  // character, not from the start of the scene.
  if (t < 0) return null
  // Runs from 0.04 s before the last stroke is done to 0.12 s after it, so the change from
  // brushwork to the full character has no visible step.
  const settle = clamp((t - plan.total + 0.04) / 0.16)
  // Stays 1 while the brush writes and then falls to 0 within 0.8 s. It controls the blurred copy
  // behind the character, which is left out once it is dry.
  const wet = 1 - clamp((t - plan.total) / 0.8)
  const scale = size / 900
  // Once settled, the character is drawn without a mask. It looks the same and spares the renderer
  // the mask and its blur for the rest of the scene.
  const mask = settle < 1 ? `url(#${id})` : undefined
  const inked = (filter: string, opacity?: number) => (
    <g mask={mask} opacity={opacity} filter={`url(#${k}${filter})`}>
      <text x={500} y={850} textAnchor="middle" fontFamily={font} fontSize={900} fontWeight={700} fill={fill}>
        {ch}
      </text>
    </g>
  )
  // The transform puts the point (500, 520) of the glyph's square at (x, y) and makes the font 900
  // inside come out as `size`. With a size of 370 the factor is 0.4111. The blurred copy is
  // painted first, so that the sharp one lies on it.
  return (
    <g transform={`translate(${f1(x - 500 * scale)} ${f1(y - 520 * scale)}) scale(${f4(scale)})`}>
      {mask && <StrokeMask k={k} id={id} t={t} plan={plan} settle={settle} />}
      {wet > 0 && inked("bleed", f3(0.3 * wet))}
      {inked("dry")}
    </g>
  )
}

type Leader = { color: string; opacity: number; width: number; dash: string; dot: string; dotRadius: number }
const GOLD_LEADER: Leader = { color: GOLD, opacity: 0.85, width: 3, dash: "7 7", dot: GOLD, dotRadius: 7 }

type TagProps = {
  x: number
  y: number
  text?: string
  size?: number
  /**
   * Raw progress, which may be negative or beyond 1. Callers pass `(t - cue) / duration` as it is:
   * up to 0 the label is absent, and from 1 on it stands still.
   */
  p?: number
  /** The point that a leader line runs to. */
  to?: Point
  color?: string
  bg?: string
  border?: string
  font?: string
}

/** A rounded label that pops in with `p`. Each film's `Tag` is this with the film's font and, if it likes, colours. */
function BaseTag(props: TagProps & { font: string; leader?: Leader }) {
  const { x, y, text, size = 38, p = 1, to, color = INK, font, leader = GOLD_LEADER } = props
  const { bg = "rgba(255,214,140,.96)", border = "rgba(255,240,200,.9)" } = props
  if (p <= 0 || !text) return null
  // The pill is sized from the estimated text width, plus a little over half a character at each
  // side. Three Chinese characters at size 48 give 146.9 + 52.8 = 199.7 units by a height of 76.8.
  const [width, height] = [textWidth(text, size) + 1.1 * size, 1.6 * size]
  const pill = { x: f1(-width / 2), y: f1(-height / 2), width: f1(width), height: f1(height), rx: f1(height / 2) }
  // The leader line is drawn in stage coordinates, outside the group that pops, so its end stays
  // on its target while the pill changes size. It comes first, so the pill covers where it starts.
  return (
    <g opacity={f3(clamp(1.6 * p))}>
      {to && (
        <>
          <path
            d={path`M${x} ${y} L${to[0]} ${to[1]}`}
            stroke={leader.color}
            strokeOpacity={leader.opacity}
            strokeWidth={leader.width}
            strokeDasharray={leader.dash}
          />
          <circle cx={f1(to[0])} cy={f1(to[1])} r={leader.dotRadius} fill={leader.dot} />
        </>
      )}
      <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(outBack(p))})`}>
        <rect {...pill} fill={bg} stroke={border} strokeWidth={2} />
        <text y={f1(0.36 * size)} textAnchor="middle" fontFamily={font} fontSize={size} fontWeight={700} fill={color}>
          {text}
        </text>
      </g>
    </g>
  )
}

/** The attributes of centred, bold text. */
const lettering = (fontFamily: string, size: number, fill: string) =>
  ({ fontFamily, fontSize: f1(size), fontWeight: 700, fill, textAnchor: "middle" }) as const

/** The attributes of an unfilled line. */
const pen = (stroke: string, width: number, opacity?: number) => ({
  fill: "none",
  stroke,
  strokeWidth: f1(width),
  strokeOpacity: opacity === undefined ? undefined : f3(opacity),
})

/** The attributes of a rectangle. */
const box = (x: number, y: number, width: number, height: number, rx?: number) => ({
  x: f1(x),
  y: f1(y),
  width: f1(width),
  height: f1(height),
  rx,
})

/** The attributes of an ellipse. */
const oval = (cx: number, cy: number, rx: number, ry: number) => ({
  cx: f1(cx),
  cy: f1(cy),
  rx: f1(rx),
  ry: f1(ry),
})

/**
 * Joins points into an open line: [0, 0] and [10, 5] become "M0 0 L10 5". A caller that wants a
 * closed shape adds the Z itself, as the skirt of the lantern does.
 */
const through = (points: readonly (readonly number[])[]) => `M${points.map(([x, y]) => path`${x} ${y}`).join(" L")}`

/**
 * Transforms apply from right to left: the point is moved to the origin, scaled, and moved back,
 * so (x, y) itself stays where it is. With one factor both directions scale alike.
 */
const scaleAbout = (x: number, y: number, sx: number, sy = sx) =>
  `translate(${f1(x)} ${f1(y)}) scale(${f4(sx)} ${f4(sy)}) translate(${f1(-x)} ${f1(-y)})`

type GradientProps = {
  id: string
  colors: string[]
  /** Evenly spaced when left out. */
  offsets?: number[]
  opacities?: number[]
  /** The direction across the filled shape: downward when left out. */
  towards?: Point
  /** From one height of the picture to another, whatever the shape. */
  span?: [from: number, to: number]
}

function Gradient({ id, colors, offsets, opacities, towards = [0, 1], span }: GradientProps) {
  const course = span
    ? { gradientUnits: "userSpaceOnUse", y1: f1(span[0]), x2: 0, y2: f1(span[1]) }
    : { y1: 0, x2: towards[0], y2: towards[1] }
  // Left to itself, a gradient of two colours puts its stops at 0 and 1. The even spacing divides
  // by the count less one, so a single colour would need its offset given.
  return (
    <linearGradient id={id} x1={0} {...course}>
      {colors.map((color, i) => (
        <stop
          key={i}
          offset={f3(offsets?.[i] ?? i / (colors.length - 1))}
          stopColor={color}
          stopOpacity={opacities?.[i]}
        />
      ))}
    </linearGradient>
  )
}
// end of kit

// kit
const NIGHT0 = "#0d0618"
const NIGHT1 = "#1e1140"
/**
 * Must stay in six-digit form, as must `HORIZON` and `CREAM`: they are passed to `hexMix`, which
 * reads the digits at fixed places.
 */
const NIGHT2 = "#3f2058"
const HORIZON = "#95455f"
const WATER = "#180c30"
const CREAM = "#fff3d6"
const AMBER = "#ffb648"
const ORANGE = "#ff8a3d"
const RED = "#d8352a"
const RED_D = "#8c1c1c"
const BRASS = "#c9932f"

const ROUND_FONT = '"Yuanti SC", "YouYuan", "Hiragino Maru Gothic ProN", "Microsoft YaHei", sans-serif'

type FrameProps = { input: SceneInput; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame with its layers of text. */
function NightFrame({ input, opacity, children }: FrameProps) {
  // The smaller ratio lets the whole stage fit, and what is left over shows the frame's
  // background. In a frame of 1080 × 1920 the factor is 0.5625, the stage is 607.5 high, and it
  // sits 656.25 below the top.
  const fit = Math.min(input.width / W, input.height / H)
  const place = `translate(${(input.width - W * fit) / 2}px, ${(input.height - H * fit) / 2}px) scale(${fit})`
  // The origin at the top left corner belongs to the translation above, which is computed for it.
  // With the default origin in the centre the scaled stage would land off centre.
  const stage: CSSProperties = { position: "absolute", width: W, height: H, transform: place, transformOrigin: "0 0" }
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: NIGHT0, opacity: f3(opacity) }}>
      <div style={stage}>{children}</div>
    </div>
  )
}

/** The opacity of cards and texts: they are absent while the scene fades into its neighbours, whose cards they would cover. */
const staging = (t: number, dur: number, entersLate = true, leavesEarly = true) =>
  (entersLate ? sm((t - 0.55) / 0.3) : 1) * (leavesEarly ? sm((dur - 0.55 - t) / 0.3) : 1)

const Label = (props: TagProps) => <BaseTag {...props} font={props.font ?? ROUND_FONT} />

/**
 * The offset also serves as the React key of a stop, so the offsets within one glow have to
 * differ.
 */
type GlowProps = { id: string; stops: [offset: number, color: string, opacity?: number][]; focus?: number }

const Glow = ({ id, stops, focus = 0.5 }: GlowProps) => (
  <radialGradient id={id} cy={focus}>
    {stops.map(([offset, color, opacity]) => (
      <stop key={offset} offset={offset} stopColor={color} stopOpacity={opacity} />
    ))}
  </radialGradient>
)

/** The fills of everything that shines, once in each scene, and what softens a reflection. */
function LanternDefs({ k }: { k: string }) {
  // Lanterns, horses, the rabbit, ground and water refer to these fills and the filter by `k` plus
  // a suffix. A scene that draws any of them has to render this with the same `k`, or the
  // references point to nothing.
  return (
    <defs>
      <Glow
        id={`${k}halo`}
        stops={[
          [0, "#ffd98a", 0.6],
          [0.35, "#ffa24a", 0.26],
          [1, "#ff7a3a", 0],
        ]}
      />
      <Glow
        id={`${k}lanoff`}
        stops={[
          [0, "#8c2a2c"],
          [1, "#4b1119"],
        ]}
      />
      <Glow
        id={`${k}lan`}
        focus={0.56}
        stops={[
          [0, "#ffe79a"],
          [0.38, "#ff9a45"],
          [0.74, "#e23b26"],
          [1, "#a8181b"],
        ]}
      />
      <Glow
        id={`${k}paper`}
        stops={[
          [0, "#fff7df"],
          [0.6, "#ffe0a0"],
          [1, "#f4b468"],
        ]}
      />
      {/* Only the water is blurred, which lies below this height in every scene. */}
      <filter
        id={`${k}refl`}
        filterUnits="userSpaceOnUse"
        {...box(-40, 740, W + 80, H - 700)}
        colorInterpolationFilters="sRGB"
      >
        <feGaussianBlur stdDeviation="7 2" />
      </filter>
    </defs>
  )
}

type NightSkyProps = { k: string; t: number; horizon?: number; warm?: number; stars?: number }

function NightSky({ k, t, horizon = 760, warm = 1, stars = 70 }: NightSkyProps) {
  // The generator is created anew from the same key on each render, so the stars keep their places
  // from frame to frame. Just the two letters of the scene's prefix enter the key, which leaves
  // the pattern independent of the seed number that follows them.
  const random = seeded(`stars-${k.slice(0, 2)}`)
  const [mist, town] = [0.3 * warm, warm].map(p => hexMix(NIGHT2, HORIZON, p))
  const offsets = [0, 0.55, 0.9, 1].map(part => clamp((part * horizon) / H))
  return (
    <g>
      <Gradient id={`${k}night`} colors={[NIGHT0, NIGHT1, mist, town, WATER]} offsets={[...offsets, 1]} />
      <rect {...box(-60, -400, 2040, 1880)} fill={`url(#${k}night)`} />
      <g fill={CREAM}>
        {range(stars).map(i => {
          // Four draws for each star, in this order. Adding or removing one would move the stars
          // after it. The factor 0.78 keeps them clear of the glow above the roofs.
          const [x, y, r, phase] = [W * random(), 0.78 * horizon * random(), 0.8 + 2.2 * random(), 6.28 * random()]
          // Twinkles between 0.35 and 0.8, so a star never goes out; the random phase keeps the
          // stars from pulsing together.
          const light = 0.35 + 0.45 * (0.5 + 0.5 * Math.sin(1.7 * t + phase))
          return <circle key={i} cx={f1(x)} cy={f1(y)} r={f1(r)} opacity={f3(light)} />
        })}
      </g>
    </g>
  )
}

type MoonProps = { k: string; x: number; y: number; r: number; phase?: number; glow?: number }

/** A waxing moon: `phase` runs from 0 (new) to 1 (full). */
function Moon({ k, x, y, r, phase = 1, glow = 1 }: MoonProps) {
  const p = clamp(phase)
  // The way back from the lowest to the highest point along the edge of the shadow. At phase 0.25
  // it is half an ellipse 0.5 r wide on the right side and leaves a crescent; at 0.5 it is a
  // straight line; above that the sweep flips and it bulges to the left.
  const edge = path`A${r * Math.abs(1 - 2 * p)} ${r} 0 0 ${p <= 0.5 ? 0 : 1} ${x} ${y - r} Z`
  // Position and size in units of the radius, so the spots shrink with the moon. The first number
  // is also the key and must not occur twice.
  const seas = [
    [-0.3, -0.2, 0.18],
    [0.25, 0.3, 0.13],
    [0.35, -0.35, 0.08],
  ]
  // From 0.995 on a plain circle replaces the two arcs. The spots fade in after a phase of 0.9 and
  // reach an opacity of just 0.18 on the full moon.
  return (
    <g>
      <Glow
        id={`${k}moonglow`}
        stops={[
          [0, "#fff2c8", 0.55],
          [0.45, "#ffd98a", 0.16],
          [1, "#ffd98a", 0],
        ]}
      />
      <circle
        cx={f1(x)}
        cy={f1(y)}
        r={f1(3.2 * r)}
        fill={`url(#${k}moonglow)`}
        opacity={f3(glow * (0.25 + 0.75 * p))}
      />
      <circle cx={f1(x)} cy={f1(y)} r={f1(r)} fill="#2c1d44" opacity={0.85} />
      {p >= 0.995 ? (
        <circle cx={f1(x)} cy={f1(y)} r={f1(r)} fill="#fff4d2" />
      ) : (
        <path d={path`M${x} ${y - r} A${r} ${r} 0 0 1 ${x} ${y + r} ` + edge} fill="#fff4d2" />
      )}
      {p > 0.9 && (
        <g fill="#e9d3a0" opacity={f3((p - 0.9) * 1.8)}>
          {seas.map(([dx, dy, size]) => (
            <circle key={dx} cx={f1(x + dx * r)} cy={f1(y + dy * r)} r={f1(size * r)} />
          ))}
        </g>
      )}
    </g>
  )
}

type LanternProps = {
  k: string
  /** Where it hangs. */
  x: number
  y: number
  /** Half the width of its body. */
  r: number
  lit?: number
  t?: number
  sway?: number
  phase?: number
  ch?: string
  cord?: number
  tassel?: boolean
  halo?: boolean
  font?: string
}

/** How far a lantern reaches below the point that it hangs from, with its tassel and the usual cord. */
const lanternHeight = (r: number) => 3.22 * r

/** How far that lower end has swung to the side. */
const swingOf = (r: number, t: number, sway: number, phase: number) =>
  -lanternHeight(r) * Math.sin((sway * Math.sin(1.25 * t + phase) * Math.PI) / 180)

function Lantern(props: LanternProps) {
  const { k, x, y, r, lit = 1, t = 0, sway = 3, phase = 0, ch = "", tassel = true, halo = true } = props
  const { cord = 0.5 * r, font = BRUSH_FONT } = props
  const light = clamp(lit)
  // The body hangs below the cord and the cap: its half height of 0.81 r plus 0.2 r for the cap,
  // which is 0.22 r high and so overlaps it slightly. For r = 100 and the usual cord, the centre
  // is 151 and the foot 232 below the hook.
  const centre = y + cord + 1.01 * r
  const foot = centre + 0.81 * r
  const body = oval(x, centre, r, 0.81 * r)
  const cap = (top: number) => (
    <rect {...box(x - 0.38 * r, top, 0.76 * r, 0.22 * r, f1(0.05 * r))} {...pen("#7a4b14", 0.015 * r)} fill={BRASS} />
  )
  const thread = (u: number) => path`M${x + u * r} ${foot + 0.34 * r} L${x + 1.6 * u * r} ${foot + 0.88 * r}`
  // The tassel ends 0.9 r below the foot. With the usual cord that makes 0.5 + 1.01 + 0.81 + 0.9 =
  // 3.22 r below the hook, the factor in `lanternHeight`, which has to follow if one of these
  // numbers changes.
  const skirt = [
    [x - 0.14 * r, foot + 0.3 * r],
    [x + 0.14 * r, foot + 0.3 * r],
    [x + 0.2 * r, foot + 0.9 * r],
    [x - 0.2 * r, foot + 0.9 * r],
  ]
  // The whole lantern turns about its hook. `swingOf` repeats the same formula to tell where the
  // lower end is, so the speed 1.25 must be changed in both. The lit body is laid over the unlit
  // one, and its opacity alone carries the lighting up.
  return (
    <g transform={path`rotate(${sway * Math.sin(1.25 * t + phase)} ${x} ${y})`}>
      {halo && light > 0 && (
        <circle cx={f1(x)} cy={f1(centre)} r={f1(2.6 * r)} fill={`url(#${k}halo)`} opacity={f3(light)} />
      )}
      <path d={path`M${x} ${y} V${y + cord}`} {...pen(GOLD, Math.max(2, 0.025 * r), 0.7)} />
      {cap(y + cord)}
      <ellipse {...body} fill={`url(#${k}lanoff)`} />
      <ellipse {...body} fill={`url(#${k}lan)`} opacity={f3(light)} />
      {[-0.72, -0.4, 0, 0.4, 0.72].map(u => (
        <ellipse key={u} {...oval(x, centre, r * Math.abs(u) + 0.5, 0.81 * r)} {...pen(RED_D, 0.02 * r, 0.35)} />
      ))}
      <ellipse {...body} {...pen("#5a1416", 0.025 * r, 0.6)} />
      {ch && (
        <text
          x={f1(x)}
          y={f1(centre + 0.3 * r)}
          {...lettering(font, 0.9 * r, hexMix("#5a1010", "#2a0808", light))}
          opacity={f3(0.55 + 0.3 * light)}
        >
          {ch}
        </text>
      )}
      {cap(foot - 0.1 * r)}
      {tassel && (
        <>
          <path d={path`M${x} ${foot + 0.12 * r} V${foot + 0.3 * r}`} {...pen(BRASS, 0.04 * r)} />
          <path d={`${through(skirt)} Z`} fill={RED} opacity={0.92} />
          <path d={[-0.12, -0.04, 0.04, 0.12].map(thread).join(" ")} {...pen(RED_D, 0.012 * r, 0.6)} />
        </>
      )}
    </g>
  )
}

type LanternStringProps = {
  k: string
  x0: number
  y0: number
  x1: number
  y1: number
  sag?: number
  n?: number
  r?: number
  lit?: number
  t?: number
  seed?: number
  /** The part of the wire from which the light spreads; below 0 it runs from the left. */
  origin?: number
}

function LanternString(props: LanternStringProps) {
  const { k, x0, y0, x1, y1, sag = 60, n = 8, r = 22, lit = 1, t = 0, seed = 0, origin = -1 } = props
  // The sag term 4u(1 − u) is 0 at both ends and 1 in the middle, so `sag` is exactly how far the
  // middle hangs below the straight line.
  const wire = (u: number): Point => [mix(x0, x1, u), mix(y0, y1, u) + sag * 4 * u * (1 - u)]
  // The distance, counted in lanterns, that the light has to travel: the full string from the
  // left, or the longer side from an origin inside it. Twelve lanterns lit from the middle give 6.
  const span = origin < 0 ? n : n * Math.max(origin, 1 - origin)
  return (
    <g>
      <path d={through(range(21).map(i => wire(i / 20)))} {...pen("#3a2030", 2.5)} />
      {range(n).map(i => {
        // The half step keeps the lanterns off the ends of the wire and puts equal gaps between
        // them.
        const u = (i + 0.5) / n
        const [x, y] = wire(u).map(f1)
        const rank = origin < 0 ? i : Math.abs(u - origin) * n
        // A wave in which a lantern takes two ranks of time to brighten. With 8 lanterns from the
        // left and `lit` at 0.5, number 3 is fully lit, number 4 half and number 5 dark. The added
        // 2 lets the last one finish by the time `lit` is 1.
        const light = clamp((lit * (span + 2) - rank) / 2)
        return (
          <Lantern
            key={i}
            {...{ k, x, y, r, t }}
            lit={light}
            sway={4}
            phase={1.7 * i + seed}
            cord={0.3 * r}
            tassel={r > 16}
          />
        )
      })}
    </g>
  )
}

type RooftopsProps = {
  /** The foot of the houses. */
  y?: number
  lit?: number
  seed?: string
  color?: string
  scale?: number
  windows?: boolean
}

function Rooftops(props: RooftopsProps) {
  const { y = 780, lit = 1, seed = "roofs", color = "#1d0f2a", scale = 1, windows = true } = props
  // Seeded by name, so the same town stands there on each frame, and also in the mirrored copy
  // that `Night` draws.
  const random = seeded(seed)
  const houses: { x: number; w: number; top: number }[] = []
  for (let x = -40; x < 1960; ) {
    const [w, h] = [(150 + 130 * random()) * scale, (120 + 120 * random()) * scale]
    // These two draws move the generator on. Without them the houses after the first would get
    // other sizes, and each skyline would change.
    random()
    random()
    houses.push({ x, w, top: y - h })
    x += w + 6
  }
  const eave = 26 * scale
  return (
    <g>
      {houses.map(({ x, w, top }, i) => {
        // The ridge lies 46 units, times the scale, above the wall, and the eaves overhang it at
        // both sides. The curve of the roof is kept separately, because it is used twice: closed
        // as the dark shape and open as the lit edge.
        const ridge = top - 46 * scale
        const slope =
          path`M${x - eave} ${top + 6} Q${x + 0.2 * w} ${top + 4} ${x + 0.5 * w} ${ridge} ` +
          path`Q${x + 0.8 * w} ${top + 4} ${x + w + eave} ${top + 6}`
        // The scale cancels out, since the widths grow with it as well: houses are 150 to 280
        // units wide before scaling, which makes 2 to 4 windows at any scale.
        const count = windows ? Math.max(1, Math.floor(w / (60 * scale))) : 0
        // The remainder gives each window one of five delays between 0 and 1.6, so they come on in
        // a scattered order. At `lit` 0.25 the brightness is 0.75, 0.35 or 0; at 1 even the latest
        // reaches 3 − 1.6 = 1.4 and is fully lit.
        const glow = (j: number) => clamp(3 * lit - ((7 * i + 3 * j) % 5) * 0.4)
        return (
          <g key={i}>
            <rect {...box(x, top, w, y + 10 - top)} fill={color} />
            <path d={`${slope} ${path`L${x + w + eave - 10} ${top - 12}`} Z`} fill={color} />
            <path d={slope} {...pen(AMBER, 2, 0.25 * lit)} />
            {range(count).map(j => {
              const left = x + ((j + 0.5) * w) / count - 16 * scale
              const pane = box(left, top + 0.3 * (y - top), 32 * scale, 40 * scale, 3)
              return <rect key={j} {...pane} fill={hexMix("#2a1830", "#ffbf5e", glow(j))} opacity={0.9} />
            })}
          </g>
        )
      })}
    </g>
  )
}

/** Under a light at `x`: [x, width, kind], kind 1 being gold and others amber. */
type Glint = readonly [x: number, width: number, kind?: number]

type WaterProps = { k: string; y?: number; t?: number; children?: ReactNode; glints?: Glint[]; strength?: number }

/** Water below the shore at `y`, with the children mirrored in it. */
function Water({ k, y = 800, t = 0, children, glints = [], strength = 0.55 }: WaterProps) {
  // Reaches 40 units beyond the stage at the sides and the bottom, so no edge shows when `Lights`
  // scales its picture.
  const surface = box(-40, y, W + 80, H + 40 - y)
  // The mirror maps a height h to 2y − h: over a shore at 800, a lamp at 700 appears at 900. The
  // children are rendered a second time for this, so they have to look the same when drawn again
  // from the same props. The clip hides the part of the mirror image that would lie above the
  // shore.
  return (
    <g>
      <clipPath id={`${k}water`}>
        <rect {...surface} />
      </clipPath>
      <rect {...surface} fill={WATER} />
      <g clipPath={`url(#${k}water)`}>
        <g filter={`url(#${k}refl)`} opacity={f3(strength)}>
          <g transform={path`translate(0 ${2 * y}) scale(1 -1)`}>{children}</g>
        </g>
        {glints.map(([gx, width, kind], i) =>
          range(7).map(j => {
            // Seven bars under a light, each 8 % of the full width narrower than the one above:
            // 260 units shrink to 135 at the last. The offset by `j` and `i` in the sine lets them
            // ripple out of step.
            const [wide, x] = [width * (1 - 0.08 * j), gx + 18 * Math.sin(1.6 * t + 1.3 * j + i)]
            const bar = box(x - wide / 2, y + 18 + 34 * j, wide, 4, 2)
            return <rect key={`${i} ${j}`} {...bar} fill={kind === 1 ? GOLD : AMBER} opacity={f3(0.55 - 0.06 * j)} />
          }),
        )}
      </g>
      <rect {...box(-40, y, W + 80, 3)} fill={AMBER} opacity={0.25} />
    </g>
  )
}

/** Paving below the houses where there is no water, warm where lamps hang above it. */
function Ground({ k, y, lamps }: { k: string; y: number; lamps: number[] }) {
  // The pools of light use the `halo` fill of `LanternDefs`. The position of a lamp is also its
  // key, so two lamps need different ones.
  return (
    <g>
      <Gradient id={`${k}ground`} colors={["#3a1c46", "#160a26"]} />
      <rect {...box(-40, y, W + 80, H + 40 - y)} fill={`url(#${k}ground)`} />
      {lamps.map(x => (
        <ellipse key={x} {...oval(x, y + 50, 260, 60)} fill={`url(#${k}halo)`} />
      ))}
    </g>
  )
}

/** A galloping horse that runs to the right, about 100 × 76 around (50, 38). */
const HORSE = [
  "M21 30 C29 23 43 27 54 26 C61 23 66 15 72 9 L75 2 L79 8 C86 11 91 16 97 22 C97 27 92 28 88 26 C83 25 80 25 78 25",
  "C77 31 74 36 70 40 C76 44 82 46 88 48 L98 46 L99 50 L88 54 C79 54 71 51 64 48 C68 54 73 58 79 61",
  "L88 66 L86 70 L75 66 C66 61 60 55 55 50 C46 52 39 51 33 47 C31 55 25 61 18 65 L10 72 L7 69 L14 60",
  "C19 54 21 49 21 44 C16 49 11 51 7 52 L0 58 L-2 54 L4 46 C11 42 15 38 17 34 C10 33 4 37 0 43 C-1 33 9 26 21 30 Z",
].join(" ")

type HorseLanternProps = { k: string; x: number; y: number; h: number; t?: number; spin?: number; lit?: number }

/** A lantern with horses that run round inside; at `spin` 0 they stand. */
function HorseLantern({ k, x, y, h, t = 0, spin = 1, lit = 1 }: HorseLanternProps) {
  const w = 0.78 * h
  // The lantern's parts are derived from `h`: the paper reaches from 0.1 to 0.76 of the height,
  // and roof, base, bars and horses are placed from these two lines.
  const [paperTop, paperFoot] = [y + 0.1 * h, y + 0.76 * h]
  const paper = box(x - w / 2, paperTop, w, 0.66 * h)
  const horses = range(4)
    .map(i => {
      // Four horses a quarter turn apart. The angle is the product of time and `spin`, so changing
      // `spin` late would make them leap. `Lights` passes the time since the cue and raises `spin`
      // within the first half second, while the product is still small.
      const angle = 1.4 * t * spin + (i * Math.PI) / 2
      // The circle seen from the side: the sine gives the place across and the cosine the depth,
      // positive in front. The sorting below draws the far horses first, so the near ones pass
      // over them.
      return { i, across: Math.sin(angle), depth: Math.cos(angle) }
    })
    .sort((a, b) => a.depth - b.depth)
  // The half widths at the two edges are shares of `w`. The roof widens downward from 0.36 to
  // 0.58, and the base narrows from 0.58 to 0.4, by the same function.
  const slab = (top: number, upper: number, foot: number, lower: number) =>
    path`M${x - upper * w} ${top} H${x + upper * w} L${x + lower * w} ${foot} H${x - lower * w} Z`
  const curl = (side: number) => {
    const from = x + side * 0.58 * w
    return path`M${from} ${paperTop} Q${from + 26 * side} ${paperTop - 6} ${from + 34 * side} ${paperTop - 34}`
  }
  return (
    <g>
      <circle cx={f1(x)} cy={f1(y + 0.43 * h)} r={f1(0.9 * h)} fill={`url(#${k}halo)`} opacity={f3(lit)} />
      <path d={path`M${x} ${y - 0.25 * h} V${y}`} {...pen(GOLD, 3, 0.7)} />
      <path d={slab(y, 0.36, paperTop, 0.58)} {...pen(BRASS, 4)} fill={RED} />
      <path d={`${curl(-1)} ${curl(1)}`} {...pen(BRASS, 6)} strokeLinecap="round" />
      <rect {...paper} fill={`url(#${k}paper)`} opacity={f3(0.35 + 0.65 * lit)} />
      <clipPath id={`${k}horses`}>
        <rect {...paper} />
      </clipPath>
      <g clipPath={`url(#${k}horses)`} fill="#4a1a12">
        {horses.map(({ i, across, depth }) => {
          const size = 0.0034 * h
          const bob = 6 * Math.sin(6 * t * spin + i)
          const place = path`translate(${x + 0.36 * w * across} ${paperTop + 0.52 * 0.66 * h + bob})`
          // A horse narrows as it turns towards the edge, but not below 0.15, or it would vanish
          // for a moment. Behind the centre the sign flips it, because there it runs to the left.
          // For h = 720 the full scale is 2.448, which makes the shape about 245 units long.
          const turned = f3(Math.max(0.15, Math.abs(depth)) * size * (depth > 0 ? 1 : -1))
          const transform = `${place} scale(${turned} ${f3(size)}) translate(-50 -38)`
          return <path key={i} d={HORSE} transform={transform} opacity={depth > 0 ? 0.9 : 0.32} />
        })}
      </g>
      {[-0.5, -0.3, -0.1, 0.1, 0.3, 0.5].map(u => (
        <path
          key={u}
          d={path`M${x + u * w} ${paperTop} V${paperFoot}`}
          {...pen("#a3352a", Math.abs(u) === 0.5 ? 7 : 4)}
        />
      ))}
      <rect {...paper} {...pen(BRASS, 6)} />
      <path d={slab(paperFoot, 0.58, paperFoot + 0.09 * h, 0.4)} {...pen(BRASS, 4)} fill={RED} />
      <path
        d={[-0.45, -0.15, 0.15, 0.45].map(u => path`M${x + u * w} ${paperFoot + 0.09 * h} v${0.12 * h}`).join(" ")}
        {...pen(RED, 8)}
        strokeLinecap="round"
      />
    </g>
  )
}

type RabbitLanternProps = {
  k: string
  x: number
  y: number
  s?: number
  t?: number
  lit?: number
  /** 1 looks to the left, -1 to the right. */
  facing?: number
  /** The distance that it has been pulled. */
  roll?: number
}

function RabbitLantern({ k, x, y, s = 1, t = 0, lit = 1, facing = -1, roll = 0 }: RabbitLanternProps) {
  const turned = (57.3 * roll) / (34 * s)
  const rim = pen("#e8b48a", 4)
  // Drawn looking to the left, so a negative `facing` mirrors it through the horizontal scale. The
  // wheels reach 96 + 34 = 130 units below the origin: at y = 740 and a scale of 1.35 they touch
  // the ground near 915.
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(facing * s)} ${f3(s)})`}>
      <ellipse {...oval(0, -40, 300, 190)} fill={`url(#${k}halo)`} opacity={f3(lit)} />
      {[
        [-6, -22],
        [26, -10],
      ].map(([dx, lean], i) => (
        <g key={dx} transform={path`rotate(${lean + 3 * Math.sin(3 * t + i)} ${-120 + dx} ${-120})`}>
          <ellipse {...oval(-120 + dx, -215, 30, 92)} {...rim} fill="#fff6e6" />
          <ellipse {...oval(-120 + dx, -205, 13, 66)} fill="#ffb3a6" opacity={0.85} />
        </g>
      ))}
      <ellipse {...oval(20, -40, 175, 112)} {...pen("#e8a46a", 5)} fill={`url(#${k}paper)`} />
      <ellipse {...oval(-120, -95, 88, 76)} {...pen("#e8a46a", 5)} fill={`url(#${k}paper)`} />
      <path
        d={[-50, 10, 70, 130].map(u => `M${u} -148 Q${u + 22} -40 ${u} 66`).join(" ")}
        {...pen("#e39a5c", 3, 0.45)}
      />
      <path d="M-40 -20 Q20 20 100 -20" {...pen(RED, 8, 0.8)} strokeLinecap="round" />
      <circle cx={-158} cy={-108} r={13} fill={RED} />
      <circle cx={-162} cy={-112} r={4} fill="#ffffff" />
      <ellipse {...oval(-205, -82, 10, 7)} fill="#ff8e8e" />
      <circle cx={198} cy={-60} r={30} {...rim} fill="#fff6e6" />
      <rect x={-170} y={60} width={360} height={16} rx={6} fill="#7a4b14" />
      {[-120, 140].map(wheel => (
        <g key={wheel} transform={path`translate(${wheel} 96) rotate(${turned})`}>
          <circle r={34} {...pen(BRASS, 6)} fill="#3a1a14" />
          {[0, 60, 120].map(angle => (
            <path key={angle} d="M-30 0 H30" transform={`rotate(${angle})`} {...pen(BRASS, 4)} />
          ))}
        </g>
      ))}
    </g>
  )
}

const KID_SHADE = "#1a0b22"
/** What the lanterns throw on a dark figure's edge: without it, it is lost in front of dark houses. */
const KID_RIM = "#7c4038"

type KidProps = {
  /** Between the feet. */
  x: number
  y: number
  h?: number
  walk?: number
  /** Relative to the feet. */
  hand?: Point
}

function Kid({ x, y, h = 260, walk = 0, hand }: KidProps) {
  const s = h / 260
  const step = 14 * Math.sin(6 * walk)
  // `hand` is given in stage units, but the figure is drawn inside a scaled group, hence the
  // division. For a height of 360 the scale is 1.385: the hand [96, −172] becomes [69.3, −124.2]
  // and is scaled back to the given place, where the scenes attach a cord or a lantern.
  const [hx, hy] = hand ? [hand[0] / s, hand[1] / s] : [-70, -110]
  const legs = path`M-16 -80 L${-16 - step} 0 M16 -80 L${16 + step} 0`
  const side = hx < 0 ? -1 : 1
  const arm = path`M${34 * side} -168 L${hx} ${hy}`
  // The other arm hangs on the side away from the hand, so a figure reaching left or right keeps
  // one arm on each side.
  const idleArm = path`M${-34 * side} -168 L${-50 * side} -104`
  // Each limb is drawn twice along one path, first 5 units wider in the rim colour, which leaves
  // an edge of 2.5 units around the dark stroke.
  const limb = (d: string, width: number) => (
    <>
      <path d={d} {...pen(KID_RIM, width + 5)} strokeLinecap="round" />
      <path d={d} {...pen(KID_SHADE, width)} strokeLinecap="round" />
    </>
  )
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(s)})`}>
      {limb(legs, 20)}
      {limb(idleArm, 16)}
      <path d="M-30 -180 Q0 -196 30 -180 L52 -80 H-52 Z" {...pen(KID_RIM, 3)} fill="#b83a30" />
      {limb(arm, 16)}
      <path d="M-12 -252 Q-16 -278 4 -282 Q0 -268 14 -252 Z" {...pen(KID_RIM, 3)} fill={KID_SHADE} />
      <circle cy={-222} r={34} {...pen(KID_RIM, 3)} fill={KID_SHADE} />
    </g>
  )
}

type SlipProps = {
  /** Where it hangs. */
  x: number
  y: number
  w?: number
  h?: number
  text?: string
  t?: number
  phase?: number
  sway?: number
  color?: string
  ink?: string
  font?: string
  flutter?: number
}

/** A strip of paper on a cord, with its text from top to bottom. */
function Slip(props: SlipProps) {
  const { x, y, w = 70, h = 260, text = "", t = 0, phase = 0, sway = 4, flutter = 0 } = props
  const { color = "#ffe3a3", ink = INK, font = POEM_FONT } = props
  // Splits by character and drops white space, so a space in the text leaves no gap in the column
  // and does not shrink the letters.
  const letters = [...text].filter(character => character.trim())
  // The smaller of two limits: 0.62 of the paper's width, or the letter's share of its height. On
  // a strip of 86 × 330, four letters are held to 53.3 by the width, and seven to 39.4 by the
  // height. The maximum avoids a division by zero for an empty text.
  const size = Math.min(0.62 * w, ((h - 30) / Math.max(1, letters.length)) * 0.92)
  // A slow swing plus a quick tremble of up to 12°, which `flutter` switches on after the fall.
  // Both turn about the point where the cord is fixed.
  const swing = sway * Math.sin(1.6 * t + phase) + 12 * flutter * Math.sin(9 * t + phase)
  return (
    <g transform={path`rotate(${swing} ${x} ${y})`}>
      <path d={path`M${x} ${y} v26`} {...pen(GOLD, 2, 0.7)} />
      <rect {...box(x - w / 2, y + 26, w, h, 6)} {...pen("rgba(120,60,20,.35)", 2)} fill={color} />
      {letters.map((letter, i) => (
        <text key={i} x={f1(x)} y={f1(y + 46 + size * (i + 0.85))} {...lettering(font, size, ink)}>
          {letter}
        </text>
      ))}
    </g>
  )
}

/** A dark edge for text in front of lit windows. */
const EDGE = { stroke: NIGHT1, strokeWidth: 12, strokeLinejoin: "round", paintOrder: "stroke" } as const
// end of kit

type NightProps = {
  k: string
  t: number
  roofY?: number
  lit?: number
  scale?: number
  children?: ReactNode
  glints?: Glint[]
  strength?: number
  seed?: string
}

/** Sky, houses and the children over water that mirrors them. */
function Night(props: NightProps) {
  const { k, t, roofY = 820, lit = 1, scale = 0.7, children, glints, strength, seed = "n" } = props
  // One element used twice, in the picture and as the mirror image in the water, so the two cannot
  // differ. The sky is not part of it and is not mirrored.
  const street = (
    <>
      <Rooftops y={roofY} lit={lit} seed={`roof-${seed}`} scale={scale} />
      {children}
    </>
  )
  // The shore lies 8 units below the foot of the houses, whose walls reach 10 units down. The
  // water is painted last and covers the surplus, so no strip of sky shows between them.
  return (
    <g>
      <NightSky k={k} t={t} horizon={roofY} />
      {street}
      <Water {...{ k, t, glints, strength }} y={roofY + 8}>
        {street}
      </Water>
    </g>
  )
}

/** Two sentences: the moon grows with the days of the month; the two characters of the name, and the name. */
function Name(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  // Begins the ids of this scene. Two scenes can be on the page together during a cross-fade, so
  // each uses its own letters followed by the seed.
  const k = `ln${props.seed}`
  const s0 = start(0, 0.4)
  // The fallbacks build on each other: without any narration the second sentence is assumed at 4.4
  // s, and the cues below follow from it, so the scene still plays in order.
  const s1 = start(1, s0 + 4)
  const wordCues = list(props, "wordCues")
  const moonT = at(txt(props, "moonCue"), s0 + 2.6)
  const t1 = at(wordCues[0], s1 + 0.9)
  // Cues are pushed apart if the narration names them too close together or in another order. A
  // character takes 0.55 s to write, so with 0.6 s between the starts the first is finished before
  // the brush touches the second. The name waits for at least another half second.
  const t2 = Math.max(t1 + 0.6, at(wordCues[1], s1 + 2.2))
  const festT = Math.max(t2 + 0.5, at(txt(props, "festCue"), s1 + 3.4))

  // Reaches 1 shortly before the moon's cue: with the sentence at 0.4 s and the cue at 3 s, at 2.7
  // s. It is not limited above, because `Calendar` needs the surplus to bring the last day to
  // rest; the moon gets a clamped copy.
  const run = (t - s0 + 0.1) / Math.max(0.6, moonT - s0 - 0.2)
  const move = inOut3((t - s1 + 0.2) / 1.1)
  // While the second sentence starts, the moon moves from beside the calendar to the upper right
  // corner and shrinks to under a third, which clears the middle for the cards. Its reflection and
  // the glint follow, since they use the same values.
  const [moonX, moonY, moonR] = [mix(1290, 1730, move), mix(410, 140, move), mix(230, 70, move)]
  const glow = 1 + 0.5 * sm((t - moonT) / 0.35) * (1 - move)
  // The calendar and the moon's label are gone 0.05 s after the second sentence begins, before the
  // first card can appear at 0.15 s.
  const firstHalf = 1 - sm((t - s1 + 0.35) / 0.4)
  // With both switches left on, this rises between 0.55 s and 0.85 s and falls to 0 between 0.85 s
  // and 0.55 s before the end.
  const shown = staging(t, dur)
  const [chars, notes] = [list(props, "wordChars"), list(props, "wordNotes")]
  // The opacity `o` also drives the pop of the card, so a card grows in and shrinks away again at
  // the end. The plus sign between the cards takes its opacity from the second one. Missing notes
  // become empty text, and a missing character leaves its card out.
  const cards = [t1, t2].map((cue, i) => ({
    cue,
    x: [620, 1300][i],
    ch: chars[i],
    note: notes[i] ?? "",
    o: sm((t - Math.max(s1 + 0.25, cue) + 0.1) / 0.35) * shown,
  }))
  const plate = clamp((t - festT + 0.05) / 0.4) * shown
  const festName = txt(props, "festName")
  return (
    <NightFrame input={props} opacity={edgeFade(t, dur, 0.12)}>
      <Svg>
        <LanternDefs k={k} />
        <WriteDefs k={k} />
        <Night k={k} t={t} roofY={850} scale={0.6} seed="name" glints={[[moonX, 1.4 * moonR, 1]]}>
          <Moon k={k} x={moonX} y={moonY} r={moonR} phase={mix(0.04, 1, clamp(run))} glow={glow} />
        </Night>
        <g opacity={f3(firstHalf * shown)}>
          <Calendar k={k} title={txt(props, "calendarTitle")} days={list(props, "dayNames")} run={Math.max(0, run)} />
        </g>
        <g opacity={f3(firstHalf)}>
          <Label x={1290} y={735} size={44} text={txt(props, "moonTag")} p={(t - moonT + 0.05) / 0.4} />
        </g>
        {cards.map(
          ({ cue, x, ch, note, o }, i) =>
            o > 0 &&
            ch && (
              <g key={i} opacity={f3(o)} transform={scaleAbout(x, 410, f3(0.8 + 0.2 * outBack(o)))}>
                <rect {...box(x - 260, 150, 520, 520, 36)} {...pen(GOLD, 7)} fill={PAPER} />
                <rect {...box(x - 236, 174, 472, 472, 22)} {...pen(SEAL, 2.5, 0.35)} strokeDasharray="12 10" />
                <Glyph
                  id={`${k}w${i}`}
                  {...{ k, ch, x }}
                  y={418}
                  size={370}
                  t={t - cue + 0.05}
                  plan={strokePlan(ch, BRUSH_FONT, 0.55)}
                  font={BRUSH_FONT}
                  fill={SEAL}
                />
                {note && <NotePlate x={x} width={textWidth(note, 56)} opacity={sm((t - cue - 0.2) / 0.35)} />}
                <text
                  x={x}
                  y={752}
                  {...lettering(ROUND_FONT, fitted(note, 56, 560), CREAM)}
                  {...EDGE}
                  opacity={f3(sm((t - cue - 0.2) / 0.35))}
                >
                  {note}
                </text>
              </g>
            ),
        )}
        <text x={960} y={448} {...lettering(ROUND_FONT, 110, GOLD)} opacity={f3(cards[1].o)}>
          +
        </text>
        {plate > 0 && (
          <g opacity={f3(plate)} transform={`translate(960 850) scale(${f3(outBack(plate))})`}>
            <rect {...box(-260, -64, 520, 118, 59)} {...pen(GOLD, 5)} fill={SEAL} />
            <text y={30} {...lettering(BRUSH_FONT, fitted(festName, 84, 430), CREAM)} letterSpacing={10}>
              {festName}
            </text>
          </g>
        )}
      </Svg>
    </NightFrame>
  )
}

/** Keeps the lit windows of the town out of the words before them. */
const NotePlate = ({ x, width, opacity }: { x: number; width: number; opacity: number }) => {
  // The limit of 560 is the room that the note itself is fitted into, so both have to change
  // together; 36 units of padding are added at each side. A note of 265 units gets a plate 337
  // wide.
  const w = Math.min(560, width) + 72
  return <rect {...box(x - w / 2, 694, w, 82, 41)} fill={NIGHT0} opacity={f3(0.82 * opacity)} />
}

/** `run` is 1 when the last day is reached: it then slides into the window and stays. */
function Calendar({ k, title, days, run }: { k: string; title: string; days: string[]; run: number }) {
  const last = days.length - 1
  const position = last * run
  // The small addition lets a position that rounding left just below a whole number count as that
  // day. `run` must not be negative here, which the caller ensures; above 1 the last day stays.
  // With 15 days, a `run` of 0.5 gives position 7, the eighth entry.
  const day = Math.min(last, Math.floor(position + 0.000001))
  // A new day slides in during the first fifth of its time and then rests. The first day has none
  // before it and starts in place. For the last day the position has to pass `last` by 0.2, which
  // is why `run` may exceed 1.
  const slid = day === 0 ? 1 : out3(5 * (position - day))
  const name = (i: number, y: number, opacity?: number) => (
    <text
      x={480}
      y={f1(y)}
      {...lettering(POEM_FONT, fitted(days[i], 190, 420), i === last ? SEAL : INK)}
      opacity={opacity}
    >
      {days[i]}
    </text>
  )
  // The old day leaves upward from 590 to 290 while it fades, and the new one rises from 890 to
  // 590. The clip keeps both inside the window below the red heading.
  return (
    <g>
      <clipPath id={`${k}window`}>
        <rect {...box(262, 316, 436, 400)} />
      </clipPath>
      <rect {...box(250, 170, 460, 560, 26)} {...pen(GOLD, 5)} fill={PAPER} />
      <rect {...box(250, 170, 460, 140, 26)} fill={SEAL} />
      <rect {...box(250, 270, 460, 40)} fill={SEAL} />
      <text x={480} y={268} {...lettering(ROUND_FONT, fitted(title, 64, 400), CREAM)} letterSpacing={6}>
        {title}
      </text>
      <g clipPath={`url(#${k}window)`}>
        {slid < 1 && name(day - 1, 590 - 300 * slid, f3(1 - slid))}
        {name(day, 590 + 300 * (1 - slid))}
      </g>
      {[330, 630].map(x => (
        <circle key={x} cx={x} cy={190} r={12} fill={NIGHT1} />
      ))}
    </g>
  )
}

/**
 * Three wires, each with smaller lanterns than the one before. `Lights` delays them by their
 * index: they start to glow when the street's light passes 0.25, 0.33 and 0.41.
 */
const STRINGS = [
  { x0: -60, y0: 150, x1: 1980, y1: 190, sag: 90, n: 12, r: 34 },
  { x0: -60, y0: 330, x1: 1980, y1: 300, sag: 70, n: 14, r: 26 },
  { x0: 200, y0: 470, x1: 1720, y1: 480, sag: 50, n: 11, r: 22 },
]

/** Two sentences: the street lights up and is mirrored; a horse lantern turns and a rabbit lantern rolls in. */
function Lights(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const k = `ll${props.seed}`
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 4.2)
  const litT = at(txt(props, "lightsCue"), s0 + 1.4)
  const waterT = at(txt(props, "waterCue"), s0 + 3)
  const horseT = at(txt(props, "horseCue"), s1 + 0.1)
  const rabbitT = at(txt(props, "rabbitCue"), s1 + 2.4)

  // One linear progress for the whole street, from 0.2 s before the cue and 1.8 s long. Windows,
  // strings and houses each derive their own order from it, while the big lantern in the middle
  // has its own quick fade.
  const lit = clamp((t - litT + 0.2) / 1.8)
  const mirrored = sm((t - waterT + 0.1) / 0.6)
  // Begins half a second before the second sentence and is complete 0.1 s after it starts. The
  // street dims to 45 % and the small child with its lantern leaves as the two large lanterns come
  // in.
  const hero = sm((t - s1 + 0.5) / 0.6)
  // A slow zoom from 1 to 1.1 that lasts as long as the first sentence. The lower limit of one
  // second prevents a division by zero, or a jolt, if the second sentence comes very early.
  const push = mix(1, 1.1, inOut3((t - 0.3) / Math.max(1, s1 - 0.3)))
  const glints: Glint[] = [
    [300, 160 * mirrored],
    [960, 260 * mirrored, 1],
    [1300, 90 * mirrored, 1],
    [1620, 160 * mirrored],
  ]
  // The houses start at a quarter of their light, so the street is visible before the cue. The
  // child's feet at (1230, 770) plus its hand [70, −194] give (1300, 576), the hook of the lantern
  // it carries; moving one means moving the other.
  return (
    <NightFrame input={props} opacity={edgeFade(t, dur, 0.12)}>
      <Svg>
        <LanternDefs k={k} />
        <g opacity={f3(1 - 0.55 * hero)} transform={scaleAbout(960, 430, push)}>
          <Night
            {...{ k, t }}
            roofY={770}
            lit={0.25 + 0.75 * lit}
            scale={1.3}
            seed="lights"
            strength={0.12 + 0.55 * mirrored}
            glints={mirrored > 0 ? glints : []}
          >
            {STRINGS.map((string, i) => (
              <LanternString
                key={i}
                {...{ k, t }}
                {...string}
                lit={clamp(1.5 * (lit - 0.25) - 0.12 * i)}
                seed={3 * i}
                origin={0.5}
              />
            ))}
            <g transform={path`translate(0 ${-30 * (1 - out3((t - litT + 0.5) / 0.6))})`}>
              <Lantern
                {...{ k, t }}
                x={960}
                y={-30}
                r={150}
                sway={2}
                ch={txt(props, "mainLantern")}
                lit={sm((t - litT + 0.35) / 0.35)}
              />
            </g>
            <g opacity={f3(1 - hero)}>
              <Kid x={1230} y={770} h={250} hand={[70, -194]} />
              <Lantern k={k} x={1300} y={576} r={34} t={1.3 * t} sway={7} cord={16} lit={sm((t - litT) / 0.4)} />
            </g>
          </Night>
        </g>
        {hero > 0 && (
          <g opacity={f3(hero * staging(t, dur, false))}>
            <HorseLantern
              k={k}
              x={560}
              y={150}
              h={720}
              t={Math.max(0, t - horseT)}
              spin={sm((t - horseT + 0.1) / 0.6)}
            />
            <Label x={560} y={95} size={48} text={txt(props, "horseTag")} p={(t - horseT + 0.1) / 0.4} />
            <PulledRabbit k={k} t={t} since={t - rabbitT} text={txt(props, "rabbitTag")} />
          </g>
        )}
      </Svg>
    </NightFrame>
  )
}

/** A child walks in from the right and pulls the rabbit behind. */
function PulledRabbit({ k, t, since, text }: { k: string; t: number; since: number; text: string }) {
  // Starts half a second before the cue and takes 1.8 s, so the pair has mostly arrived when the
  // label pops up 0.3 s after the cue.
  const go = inOut3((since + 0.5) / 1.8)
  if (go <= 0) return null
  const x = mix(2400, 1500, go)
  // The child walks 500 units ahead. It is computed from the rabbit's place, so the distance stays
  // constant and the cord keeps its shape from the hand at (96, −172) to the rabbit's chest.
  const kid = x - 500
  return (
    <g>
      <ellipse {...oval(kid, 700, 260, 330)} fill={`url(#${k}halo)`} />
      <path d={path`M${kid + 96} 728 Q${kid + 180} 810 ${x - 226} 828`} {...pen("#f3d9a0", 5)} />
      <RabbitLantern {...{ k, t, x }} y={740} s={1.35} facing={1} roll={2350 - x} />
      <Kid x={kid} y={900} h={360} walk={3 * go} hand={[96, -172]} />
      <Label x={x - 80} y={330} size={48} text={text} p={(since - 0.3) / 0.4} />
    </g>
  )
}

/**
 * Shared by the lanterns, their slips and the lights in the water, and used as keys. The dashed
 * lines in `Riddle` repeat the outer two as fixed numbers, so a change here has to be made there
 * too.
 */
const SLIP_X = [380, 960, 1540]
/** What the three lanterns say together: a gathering to guess riddles. */
const GATHERING = [..."灯谜会"]

/** The two characters of the split. An empty list, which elsewhere stands for the default, switches the split off. */
function splitOf({ params }: SceneInput): string[] {
  const given = params.answerParts
  // An empty list is respected here, and the default is taken only when the parameter is not a
  // list.
  const items: unknown[] = Array.isArray(given) ? given : meta.params.answerParts.default
  const parts = items.map(String).filter(Boolean)
  // Anything but two usable characters counts as no split, so a single one is treated like none.
  // `Solution` then shows a large question mark in place of the animation.
  return parts.length === 2 ? parts : []
}

/** Three sentences: slips under the lanterns; one riddle; its answer, taken apart and put together. */
function Riddle(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const k = `lr${props.seed}`
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 3.4)
  const s2 = start(2, s1 + 3.6)
  const slipT = at(txt(props, "slipCue"), s0 + 0.9)
  const tagT = at(txt(props, "riddleCue"), s0 + 2.2)
  const exampleT = at(txt(props, "exampleCue"), s1 + 0.5)

  const zoom = inOut3((t - exampleT + 0.3) / 0.8)
  // Entry 1, the middle one, is the example: its slip disappears and `ExampleCard` shows the same
  // text enlarged. The order of the list therefore matters.
  const slips = list(props, "slipTexts")
  const leaders = "M960 760 L380 720 M960 760 L1540 720"
  return (
    <NightFrame input={props} opacity={edgeFade(t, dur, 0.12)}>
      <Svg>
        <LanternDefs k={k} />
        <Night {...{ k, t }} roofY={830} scale={0.75} seed="riddle" glints={SLIP_X.map(x => [x, 150])}>
          {SLIP_X.map((x, i) => {
            // The slips fall one after another, 0.15 s apart. The same value ends the fluttering,
            // 1.2 s after the slip's own start.
            const since = t - slipT - 0.15 * i
            const drop = out3((since + 0.1) / 0.55)
            // The middle lantern and its slip are gone 0.1 s after the example's cue, to make room
            // for the card. The outer two stay in the background at a quarter of their opacity.
            const opacity = i === 1 ? 1 - sm((t - exampleT + 0.2) / 0.3) : 1 - 0.75 * zoom
            // The slip hangs from the tassel: `swingOf` gets the same radius, sway and phase as
            // the lantern below, and they have to stay equal or the slip comes loose. Its hook
            // lies at −10 + 386.4 − 6 = 370.4, 6 units above the tassel's end, which hides the
            // joint.
            return (
              <g key={x} opacity={f3(opacity)}>
                {drop > 0 && (
                  <g opacity={f3(sm(2 * drop))} transform={path`translate(0 ${-80 * (1 - drop)})`}>
                    <Slip
                      t={t}
                      x={x + swingOf(120, t, 2.5, 2.1 * i)}
                      y={-10 + lanternHeight(120) - 6}
                      w={86}
                      h={330}
                      text={slips[i]}
                      phase={1.3 * i}
                      flutter={1 - sm(since / 1.2)}
                    />
                  </g>
                )}
                <Lantern {...{ k, x, t }} y={-10} r={120} sway={2.5} phase={2.1 * i} ch={GATHERING[i]} />
              </g>
            )
          })}
        </Night>
        <g opacity={f3(staging(t, dur, false))}>
          <g opacity={f3(1 - zoom)}>
            <path d={leaders} {...pen(GOLD, 3)} strokeDasharray="8 8" opacity={f3(clamp((t - tagT) / 0.4))} />
            <Label x={960} y={790} size={50} text={txt(props, "riddleTag")} p={(t - tagT + 0.05) / 0.4} />
          </g>
          {zoom > 0 && <ExampleCard zoom={zoom} text={slips[1] ?? ""} hint={txt(props, "exampleHint")} />}
          <Solution {...{ props, k, t, s1, s2 }} />
        </g>
      </Svg>
    </NightFrame>
  )
}

function ExampleCard({ zoom, text, hint }: { zoom: number; text: string; hint: string }) {
  // The card grows from 0.35 of its size while it rises from the place of the middle slip to the
  // top. Its contents are drawn around their own origin, so the scaling does not shift them.
  const place = `translate(960 ${f1(mix(560, 225, zoom))}) scale(${f3(mix(0.35, 1, zoom))})`
  return (
    <g opacity={f3(sm(1.5 * zoom))} transform={place}>
      <rect {...box(-520, -110, 1040, 220, 28)} {...pen(GOLD, 6)} fill="#ffe3a3" />
      <text y={18} {...lettering(POEM_FONT, fitted(text, 100, 920), INK)} letterSpacing={6}>
        {text}
      </text>
      <text y={84} {...lettering(ROUND_FONT, 40, SEAL)}>
        （{hint}）
      </text>
    </g>
  )
}

/** The side of the character that is taken apart, its upper edge, and the height at which its tail begins. */
const SPLIT = { side: 330, top: 475, cut: 699.4 }

type SolutionProps = { props: SceneInput; k: string; t: number; s1: number; s2: number }

function Solution({ props, k, t, s1, s2 }: SolutionProps) {
  const { at } = cues(props)
  const tailCue = txt(props, "tailCue")
  const tailT = at(tailCue, s2 + 0.5)
  // The steps keep their order and a minimum distance even if the narration crowds them. The tail
  // needs 0.6 s to fall, which is just the gap that is kept before the second character comes in.
  const mouthT = Math.max(tailT + 0.6, at(txt(props, "mouthCue"), s2 + 1.7))
  const answerT = Math.max(mouthT + 0.5, at(txt(props, "answerCue"), s2 + 2.8))
  // The riddle has to have left the middle.
  const entered = sm((t - Math.max(s1 + 1.2, at(txt(props, "exampleCue"), s1 + 0.5) + 0.3)) / 0.5)
  const solved = clamp((t - answerT + 0.05) / 0.4)
  const parts = splitOf(props)
  // The first factor pops the label in at the tail's cue, and the second takes it away when the
  // next character arrives. Before the cue the product is negative, which `BaseTag` treats as
  // absent.
  const tagP = ((t - tailT) / 0.4) * (1 - sm((t - mouthT) / 0.3))
  const { side } = SPLIT
  // The work in progress fades out by exactly as much as `solved` brings the answer in. The
  // answer's baseline, 640 + 0.36 × 330 = 758.8, is the one that `Split` writes on, so the change
  // happens in place.
  return (
    <>
      {entered > 0 && solved < 1 && (
        <g opacity={f3(entered * (1 - solved))}>
          {parts.length ? (
            <Split {...{ k, parts }} tail={clamp((t - tailT + 0.05) / 0.6)} added={out3((t - mouthT + 0.05) / 0.6)} />
          ) : (
            <g transform={`translate(960 640) scale(${f3(1 + 0.06 * Math.sin(4 * t))})`}>
              <rect
                {...box(-170, -170, 340, 340, 30)}
                {...pen(GOLD, 5)}
                fill="rgba(255,243,214,.08)"
                strokeDasharray="18 12"
              />
              <text y={70} {...lettering(ROUND_FONT, 220, GOLD)}>
                ？
              </text>
            </g>
          )}
        </g>
      )}
      {parts.length > 0 && entered > 0 && <Label x={1290} y={600} size={40} text={tailCue} p={tagP} />}
      {solved > 0 && (
        <g transform={`translate(960 640) scale(${f3(outBack(solved))})`}>
          <circle r={260} fill={`url(#${k}halo)`} />
          <text y={f1(0.36 * side)} {...lettering(POEM_FONT, side, GOLD)}>
            {txt(props, "exampleAnswer")}
          </text>
        </g>
      )}
      <Label x={1360} y={700} size={44} text={txt(props, "answerNote")} p={(t - answerT - 0.25) / 0.4} />
    </>
  )
}

/** The first character loses its tail and makes room for the second, which slides in below. */
function Split({ k, parts, tail, added }: { k: string; parts: string[]; tail: number; added: number }) {
  const { side, top, cut } = SPLIT
  // The same character is drawn twice, each time through another clip. The two clips meet at
  // `cut`, so before anything moves the halves look like one unbroken character.
  const whole = (fill: string) => (
    <text x={960} y={758.8} {...lettering(POEM_FONT, side, fill)}>
      {parts[0]}
    </text>
  )
  // The upper part is squeezed to 0.62 of its height from its top edge, so its lower end rises
  // from 699 to about 614 and leaves room below. The tail first turns red during the first 30 % of
  // its time and only then falls 140 units and fades.
  return (
    <>
      <clipPath id={`${k}upper`}>
        <rect {...box(630, 376, 660, cut - 376)} />
      </clipPath>
      <clipPath id={`${k}tail`}>
        <rect {...box(630, cut, 660, side)} />
      </clipPath>
      <g transform={scaleAbout(0, top, 1, mix(1, 0.62, added))}>
        <g clipPath={`url(#${k}upper)`}>{whole(CREAM)}</g>
      </g>
      <g transform={path`translate(0 ${140 * sm((tail - 0.3) / 0.7)})`} opacity={f3(1 - sm((tail - 0.35) / 0.65))}>
        <g clipPath={`url(#${k}tail)`}>{whole(hexMix(CREAM, "#ff5a3c", sm(tail / 0.3)))}</g>
      </g>
      {added > 0 && (
        <text
          x={f1(mix(440, 960, added))}
          y={799.1}
          {...lettering(POEM_FONT, side / 2, GOLD)}
          opacity={f3(sm(2 * added))}
        >
          {parts[1]}
        </text>
      )}
    </>
  )
}

/** Three sentences: the answer to the first riddle; dumplings sink and rise; what the south and the north call them. */
function Tangyuan(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const k = `lt${props.seed}`
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 2.6)
  const s2 = start(2, s1 + 3.6)
  // At least 0.8 s into the sentence, because the first dumpling starts to fall at 0.1 s and takes
  // 0.7 s to reach the bottom. The rising comes at least 0.6 s later, so the two labels keep their
  // order.
  const sinkT = Math.max(s1 + 0.8, at(txt(props, "sinkCue"), s1 + 1.5))
  const floatT = Math.max(sinkT + 0.6, at(txt(props, "floatCue"), s1 + 3))
  // Pops in with the sinking and fades as soon as the rising begins, by the same product as the
  // tail's label in `Solution`.
  const sinkP = ((t - sinkT + 0.05) / 0.4) * (1 - sm((t - floatT) / 0.3))
  // Sky, houses and paving share the line at 900. The walls reach 10 units below it, and the
  // paving, painted after them, covers that strip. There is no water here, so the layers are
  // placed singly instead of through `Night`.
  return (
    <NightFrame input={props} opacity={edgeFade(t, dur, 0.12)}>
      <Svg>
        <LanternDefs k={k} />
        <NightSky k={k} t={t} horizon={900} />
        <Rooftops y={900} seed="roof-ty" scale={0.55} />
        <Ground k={k} y={900} lamps={[1500]} />
        <LanternString k={k} t={t} x0={-60} y0={40} x1={1980} y1={60} sag={60} n={12} r={20} />
        <g opacity={f3(staging(t, dur))}>
          <Pot {...{ k, t, s1, floatT }} />
          <g opacity={f3(staging(t, dur, false))}>
            <Label x={1050} y={730} size={42} to={[870, 795]} text={txt(props, "sinkTag")} p={sinkP} />
            <Label
              x={1050}
              y={425}
              size={42}
              to={[880, 505]}
              text={txt(props, "floatTag")}
              p={(t - floatT - 0.3) / 0.4}
            />
            <AnsweredCard props={props} t={t} revealT={at(txt(props, "revealCue"), s0 + 1.6)} s2={s2} />
            <NameCards props={props} t={t} s2={s2} />
          </g>
        </g>
      </Svg>
    </NightFrame>
  )
}

/** A dumpling. */
function Ball({ x, y, r }: { x: number; y: number; r: number }) {
  return (
    <g transform={path`translate(${x} ${y})`}>
      <circle r={r} {...pen("#cdbfa6", 2)} fill="#fffaf0" />
      <path
        d={path`M${-0.8 * r} ${0.3 * r} Q0 ${1.15 * r} ${0.85 * r} ${0.2 * r} Q${0.2 * r} ${0.75 * r} ${-0.8 * r} ${0.3 * r} Z`}
        fill="#e9d9bd"
      />
      <ellipse {...oval(-0.34 * r, -0.42 * r, 0.24 * r, 0.14 * r)} fill="#ffffff" />
    </g>
  )
}

type PotProps = { k: string; t: number; s1: number; floatT: number }

/** Where a dumpling is: on the plate, falling, on the bottom of the pot, or rising to the surface. */
function ballAt(i: number, { t, s1, floatT }: PotProps): Point {
  const plateY = 285 + 6 * Math.sin(i)
  const dropT = s1 + 0.1 + 0.12 * i
  // Until its own moment a dumpling rests on the plate, in rows of three heights 30 units apart.
  // The moments are 0.12 s apart, so the ninth leaves 1.06 s after the sentence starts; the plate
  // begins to fade at 1.2 s.
  if (t < dropT) return [450 + 37.5 * i, plateY - 30 * (i % 3)]
  // The squared progress makes the fall speed up. Neighbours come to rest at 810 and 776 in turn,
  // so the row on the bottom looks uneven.
  const sunk = mix(plateY, 810 - 34 * (i % 2), clamp((t - dropT) / 0.7) ** 2)
  const afloat = 513 + 4 * Math.sin(3 * t + i)
  // The rise blends from wherever the dumpling is at that time to its bobbing place at the
  // surface, so it runs smoothly even if the cue comes before the last one has settled. Each
  // starts 0.06 s after the one before.
  return [350 + 65 * i + 14 * Math.sin(2.7 * i), mix(sunk, afloat, sm((t - floatT - 0.06 * i + 0.1) / 0.9))]
}

/** A pot over the fire, cut open. */
function Pot(props: PotProps) {
  const { k, t, s1 } = props
  // The strength of the boiling: it grows from 0.4 to 1 in the two seconds after the sentence
  // begins. Ripples, steam and bubbles are multiplied by it, so they strengthen together.
  const boil = 0.4 + 0.6 * sm((t - s1) / 2)
  // Twenty points from 280.6 to 976. The path puts the left edge at 244 before them, so the line
  // spans the water from wall to wall and its left end stays still.
  const surface = range(20).map(j => [244 + 36.6 * (j + 1), 495 + 5 * Math.sin(5 * t + 1.1 * j) * boil])
  const flame = (j: number, size: number) => {
    const [x, half] = [330 + 70 * j, 30 * size]
    // The sine of `j` gives each flame its own height without random numbers, and the other sine
    // lets it flicker. The foot stays at 898, so only the tip and the bulge move.
    const height = size * (46 + 10 * Math.sin(2.3 * j) + 8 * Math.sin(7 * t + 2 * j))
    const [tip, belly] = [x + 8 * Math.sin(5 * t + j), 898 - 0.45 * height]
    const left = path`M${x - half} 898 Q${x - 1.1 * half} ${belly} ${tip} ${898 - height}`
    return left + path` Q${x + 1.1 * half} ${belly} ${x + half} 898 Z`
  }
  const wisp = (j: number) => {
    // A loop from 0 to 1, with the four wisps a quarter apart. Their opacity follows half a sine
    // wave and is 0 at both ends, which hides the jump back to the start.
    const [phase, x] = [(0.45 * t + 0.25 * j) % 1, 400 + 150 * j]
    const curve = path`M${x} ${390 - 80 * phase} q40 -60 0 -120 q-40 -60 0 -120`
    return { curve, opacity: f3(0.35 * Math.sin(Math.PI * phase) * boil) }
  }
  const bubble = (j: number) => {
    // The remainder restarts a bubble after 1.6 units, and the division brings that to a range
    // from 0 to 1. Five different speeds and an offset for each keep the sixteen from rising in
    // rows.
    const phase = (((0.9 + 0.2 * (j % 5)) * t + 0.37 * j) % 1.6) / 1.6
    // The multiples of 97 within 600 scatter the bubbles evenly enough over the width, and are the
    // same on each frame.
    const x = 310 + ((97 * j) % 600) + 8 * Math.sin(4 * t + j)
    const opacity = f3((1 - phase) * boil * 0.8)
    return { cx: f1(x), cy: f1(mix(850, 503, phase)), r: 5 + 3 * (j % 3), opacity }
  }
  return (
    <g>
      <rect {...box(170, 890, 880, 200, 12)} {...pen("#5b3440", 4)} fill="#2b1526" />
      <path d="M170 950 H1050 M170 1010 H1050 M390 892 V950 M830 892 V950 M610 950 V1010" {...pen("#5b3440", 3, 0.6)} />
      <ellipse {...oval(610, 890, 520, 130)} fill={`url(#${k}halo)`} />
      <g opacity={f3(1 - sm((t - s1 - 1.2) / 0.5))}>
        <ellipse {...oval(600, 312, 280, 34)} {...pen("#c9a878", 4)} fill={CREAM} />
      </g>
      <path d="M230 430 H990 L960 840 Q610 910 260 840 Z" {...pen("#120818", 8)} fill="#332042" />
      <path d="M244 495 H976 L948 834 Q610 896 272 834 Z" fill="#4f86b8" opacity={0.55} />
      <path d={through([[244, 495], ...surface])} {...pen("#cfe6f5", 4, 0.8)} />
      {range(16).map(j => (
        <circle key={j} {...bubble(j)} {...pen("#dff0fa", 2)} />
      ))}
      {range(9).map(i => {
        const [x, y] = ballAt(i, props)
        return <Ball key={i} x={x} y={y} r={40} />
      })}
      {/* The fire licks at the bottom from the front too: behind the pot it would hardly be seen. */}
      {range(9).map(j => (
        <g key={j}>
          <path d={flame(j, 1)} fill={ORANGE} />
          <path d={flame(j, 0.5)} fill={AMBER} />
        </g>
      ))}
      <rect {...box(200, 408, 820, 30, 14)} {...pen("#120818", 5)} fill="#57405f" />
      <rect {...box(140, 424, 70, 26, 12)} fill="#120818" />
      <rect {...box(1010, 424, 70, 26, 12)} fill="#120818" />
      {range(4).map(j => {
        const { curve, opacity } = wisp(j)
        return <path key={j} d={curve} {...pen("#fbf3e6", 10)} strokeLinecap="round" opacity={opacity} />
      })}
    </g>
  )
}

type CardProps = { props: SceneInput; t: number; s2: number }

/** The riddle of the first scene once more, and its answer stamped on it. */
function AnsweredCard({ props, t, revealT, s2 }: CardProps & { revealT: number }) {
  // The stamp comes down from 1.8 times its size within 0.35 s. The box with the question mark
  // fades three times as fast, so it is gone before the stamp lies flat.
  const stamp = clamp((t - revealT + 0.05) / 0.35)
  const answer = txt(props, "answer")
  // Fades out during the 0.4 s before the third sentence. `swap` in `NameCards` uses the same
  // window, so this card makes way exactly as the next ones are allowed in.
  return (
    <g opacity={f3(1 - sm((t - s2 + 0.4) / 0.4))}>
      <rect {...box(1170, 160, 660, 560, 30)} {...pen(GOLD, 5)} fill={PAPER} />
      {list(props, "riddleLines").map((line, j) => (
        <text
          key={j}
          x={1500}
          y={300 + 100 * j}
          {...lettering(POEM_FONT, fitted(line, 64, 600), INK)}
          letterSpacing={2}
        >
          {line}
        </text>
      ))}
      <text x={1290} y={600} {...lettering(ROUND_FONT, 48, INK_SOFT)} textAnchor="start">
        {txt(props, "answerLabel")}：
      </text>
      <g opacity={f3(1 - sm(3 * stamp))}>
        <rect {...box(1470, 520, 200, 110, 18)} {...pen(SEAL, 4)} fill="#fff7e4" strokeDasharray="12 8" />
        <text x={1570} y={605} {...lettering(ROUND_FONT, 84, SEAL)}>
          ？
        </text>
      </g>
      {stamp > 0 && (
        <g
          transform={`translate(1580 575) rotate(-6) scale(${f3(mix(1.8, 1, out3(stamp)))})`}
          opacity={f3(clamp(2 * stamp))}
        >
          <rect {...box(-150, -70, 300, 140, 16)} fill={SEAL} />
          <rect {...box(-138, -58, 276, 116, 10)} {...pen(CREAM, 3)} />
          <text y={34} {...lettering(ROUND_FONT, fitted(answer, 92, 250), CREAM)} letterSpacing={6}>
            {answer}
          </text>
        </g>
      )}
    </g>
  )
}

function NameCards({ props, t, s2 }: CardProps) {
  const { at } = cues(props)
  const swap = sm((t - s2 + 0.4) / 0.4)
  const nameCues = list(props, "nameCues")
  // No more than two entries are used, because the fallback times below exist for just two and the
  // layout has room for two cards.
  return list(props, "names")
    .slice(0, 2)
    .map((item, i) => {
      // "南方人叫|汤圆" gives the region and the name. An entry without a bar becomes a region with an
      // empty name, so the card is still drawn.
      const [region, name = ""] = item.split("|")
      const nameT = at(nameCues[i], s2 + [0.2, 1.6][i])
      // A card appears at its cue, but not before the third sentence has begun, even if the words
      // of its cue were spoken earlier. That is possible, since `at` takes the first place where
      // they occur.
      const o = clamp((t - Math.max(nameT, s2 + 0.1) + 0.05) / 0.4) * swap
      const y = 170 + 290 * i
      // The card slides in 60 units from the right as it fades in. The two stand 290 units apart,
      // 40 more than their height, and take the place of the riddle card.
      return (
        o > 0 && (
          <g key={i} opacity={f3(sm(o))} transform={path`translate(${60 * (1 - out3(o))} 0)`}>
            <rect {...box(1180, y, 640, 250, 28)} {...pen(GOLD, 5)} fill={PAPER} />
            <text x={1225} y={y + 78} {...lettering(ROUND_FONT, fitted(region, 48, 480), INK_SOFT)} textAnchor="start">
              {region}
            </text>
            <text x={1500} y={y + 200} {...lettering(BRUSH_FONT, fitted(name, 120, 560), SEAL)} letterSpacing={12}>
              {name}
            </text>
            <circle cx={1760} cy={y + 70} r={30} {...pen("#d9c7a4", 2)} fill="#ffffff" />
          </g>
        )
      )
    })
}
