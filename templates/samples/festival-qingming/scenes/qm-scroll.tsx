// One line of the poem: the next stretch of the scroll, and the column that is written as the line is read.

export const meta = {
  title: "清明 · 诗句长卷",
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
    part: "用法：line 一句诗（改画面请改代码）",
    poem: {
      label: "整首诗（每行一句）",
      type: "list",
      default: ["清明时节雨纷纷", "路上行人欲断魂", "借问酒家何处有", "牧童遥指杏花村"],
      min: 4,
      max: 4,
      maxLength: 7,
      help: "五言或七言；四段长卷按句序对应",
    },
    pinyin: {
      label: "拼音（每行一句）",
      type: "list",
      default: [
        "qīng míng shí jié yǔ fēn fēn",
        "lù shàng xíng rén yù duàn hún",
        "jiè wèn jiǔ jiā hé chù yǒu",
        "mù tóng yáo zhǐ xìng huā cūn",
      ],
      max: 4,
      help: "音节用空格隔开，与字一一对应；留空不显示",
    },
    title: { label: "诗题", type: "text", default: "清明", maxLength: 6 },
    authorShort: { label: "题诗区署名", type: "text", default: "唐杜牧", maxLength: 6, help: "竖排在诗题下方" },
    lineIndex: {
      label: "本幕是第几句",
      type: "number",
      default: 0,
      min: 0,
      max: 3,
      help: "从 0 数；也决定长卷推到哪一段",
    },
    beat: {
      label: "关键一刻在第几个字",
      type: "number",
      default: 4,
      min: 0,
      max: 6,
      help: "从 0 数：雨变密 / 行人低头 / 冒出问号 / 牧童抬手",
    },
    tags: {
      label: "画面上的词",
      type: "list",
      default: ["纷纷"],
      max: 2,
      maxLength: 6,
      help: "念到这个词时在画面上标出来（本句里要有这个词；第 4 段第 2 个词标远处的村子）",
    },
    tagCues: {
      label: "标注的卡点词",
      type: "list",
      default: ["雨纷纷"],
      max: 2,
      maxLength: 6,
      help: "与“画面上的词”一一对应，必须是本幕旁白里的词",
    },
    flagText: { label: "酒旗上的字", type: "text", default: "酒", maxLength: 1 },
    seal: {
      label: "印章字",
      type: "list",
      default: ["清", "明"],
      max: 4,
      maxLength: 1,
      help: "第 4 段念完盖在诗末",
    },
    clearCue: {
      label: "雨收的卡点词",
      type: "text",
      default: "暖",
      maxLength: 6,
      help: "第 4 段第 2 句念到这个词时雨停、天转亮；留空则不收雨",
    },
  },
}

/**
 * Line does the work. It reads the poem and the narration times into a Reading, turns that into a
 * ScrollState for the current stretch, and hands both to ScrollWorld and PoemPanel. Nothing is
 * kept from one frame to the next except the STROKES cache, which only saves work, so a frame's
 * picture follows from its props alone and frames may be drawn in any order.
 */
export default function QmScroll(props: SceneInput) {
  return <Line {...props} />
}

// kit ../poem-stork-tower/kit.tsx
import { clamp, noise2d, type SceneInput, type SceneMeta, type Sentence, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- The film's look ----

const INK = "#1d2b2a"
const INK_SOFT = "#3f5552"
const PAPER = "#f7f0dd"
const SEAL = "#c23b2a"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
const POEM_FONT = `"Kaiti SC", "STKaiti", "KaiTi", "BiauKai", "Songti SC", ${LAST_FONTS}`
const BRUSH_FONT = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

/** Seconds of silence assumed at the head of a sentence that nobody has measured. */
const VOICE_LEAD = 0.3

// ---- Narration timing (needs `meta` and VOICE_LEAD) ----

function defaultOf(key: string): unknown {
  // An entry of params can be a bare string, as the usage note under "part" is, so only an object
  // is asked for its default. A key that is not there gives undefined, which the three readers
  // below turn into "", 0 or an empty list.
  const spec = (meta as SceneMeta).params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/**
 * An empty string counts as a real value here and is returned as it is. That is how an emptied
 * clearCue reaches stateOf as "" and leaves the rain falling. The default steps in only when the
 * value is not a string at all.
 */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Number("") is 0, so a blank or absent value must be caught before the conversion, or it would
 * pass for a chosen 0. "3" gives 3, while "abc" and "" both give the default from meta.
 */
function num({ params }: SceneInput, key: string): number {
  const value = params[key] ?? ""
  return value !== "" && Number.isFinite(Number(value)) ? Number(value) : Number(defaultOf(key) ?? 0)
}

/** An empty list stands for the default. */
function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

/**
 * The pattern has no g flag, so test() keeps no position between calls and this one object can be
 * shared by all the filters. The u flag is what makes \p{Script=Han} valid and lets characters
 * beyond the 16-bit range match whole.
 */
const HAN = /\p{Script=Han}/u
const hanChars = (text: unknown) => [...String(text ?? "")].filter(character => HAN.test(character))
/**
 * Sentences are compared and measured in this form on both sides, so a space or line break that
 * differs between the narration and a measured entry does not lose the entry. Positions inside a
 * sentence are counted in this spaceless text as well.
 */
const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
function measuredTable(props: SceneInput, key: string): Map<string, string> {
  // Only the first bar divides an entry, so the sentence itself may contain bars. When two entries
  // carry the same sentence, the later one replaces the earlier. An entry without a bar is
  // skipped.
  const table = new Map<string, string>()
  for (const entry of list(props, key)) {
    const bar = entry.indexOf("|")
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of list(props, "voiceCues")) {
    const [seconds, word, ...rest] = entry.split("|")
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    // The rest is joined again because a bar inside the sentence was split away with the others.
    // The seconds count from the start of the sentence, so the cue moves along when the sentence
    // moves in the scene. An entry whose sentence is not in this scene is passed over, and the
    // search goes on.
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    if (sentence) return sentence.start + Number(seconds)
  }
}

/** The first timed word that ends behind a position of the sentence. */
const wordAt = ({ words }: Sentence, position: number) =>
  words?.find(({ index, text }) => index + [...text].length > position)

/** When the narration says what, in scene seconds: measured if it can be, else from word times, else estimated. */
function cues(props: SceneInput) {
  const { sentences } = props
  const leads = measuredTable(props, "voiceLeads")
  const characterTimes = measuredTable(props, "voiceChars")

  function onset(sentence: Sentence): number {
    // A sentence that was not measured gives Number(undefined), which is NaN, and falls back to
    // VOICE_LEAD. The finite test is used instead of a plain truth test so that a measured lead of
    // 0 is kept.
    const lead = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(lead) ? lead : VOICE_LEAD)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
    return sentence ? (sentence.words?.[0]?.start ?? onset(sentence)) : fallback
  }

  const end = (i: number, fallback: number): number => sentences[i]?.end ?? fallback

  /** One onset for each Han character of sentence `i`. */
  function chars(i: number): number[] {
    const sentence = sentences[i]
    if (!sentence) return []
    const text = norm(sentence.text)
    // Positions of the Han characters among all code points of the spaceless text. Punctuation
    // takes up a position but gets no onset, so the result has one time for each Han character, in
    // the same order as the characters that poemOf returns.
    const positions = [...text].flatMap((character, position) => (HAN.test(character) ? [position] : []))
    const measured = characterTimes.get(text)?.split(",").map(Number)
    // The measured list is used whole or not at all. If its length differs from the number of Han
    // characters, or one value is not a number, matching by index would give characters their
    // neighbours' times, so the next source is tried instead.
    if (measured?.length === positions.length && measured.every(Number.isFinite)) {
      return measured.map(seconds => sentence.start + seconds)
    }
    // Characters that belong to one timed word share that word's start. A character behind the
    // last timed word has no match and takes the start of the sentence.
    if (sentence.words?.length) return positions.map(position => wordAt(sentence, position)?.start ?? sentence.start)
    const from = onset(sentence)
    // The voice is taken to stop 0.15 s before the sentence does, and the 0.2 s floor keeps the
    // onsets in rising order in a very short sentence. For seven characters in a sentence from 0
    // to 3 s, without any measurement, they spread from 0.3 towards 2.85: the fifth falls at 0.3 +
    // 2.55 × 4 / 7 ≈ 1.76 s.
    const to = Math.max(from + 0.2, sentence.end - 0.15)
    return positions.map((_, nth) => from + ((to - from) * nth) / positions.length)
  }

  /** The first saying of a phrase. */
  function at(phrase: string | undefined, fallback: number): number {
    const wanted = norm(phrase)
    // A missing or blank phrase must leave here, because every text includes the empty string and
    // the search below would match the first sentence.
    if (!wanted) return fallback
    const measured = measuredCue(props, wanted)
    if (measured !== undefined) return measured
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    // indexOf counts 16-bit units while the word positions count code points, so the text before
    // the phrase is spread and counted anew. For 雨纷纷 in 清明时节雨纷纷 the position is 4.
    const position = [...text.slice(0, text.indexOf(wanted))].length
    const from = onset(sentence)
    // Without word times the moment is placed in proportion to the position. In a sentence from 0
    // to 3 s with the assumed lead, position 4 of 7 gives 0.3 + 2.7 × 4 / 7 ≈ 1.84 s.
    return wordAt(sentence, position)?.start ?? from + ((sentence.end - from) * position) / [...text].length
  }

  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, chars, at }
}

// ---- Brush writing (needs INK, INK_SOFT, PAPER, SEAL, GOLD and POEM_FONT) ----

const W = 1920
const H = 1080

type Point = readonly [x: number, y: number]

/**
 * Eases in and out, with no speed at either end: 0.25 gives 0.156, 0.5 gives 0.5. The scene's
 * changes are mostly written as sm((t - moment + lead) / duration), which starts `lead` seconds
 * before the moment and is complete `duration` seconds after that start.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first and slow at the end: halfway in time it has already reached 0.875.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Slow at both ends, steeper in the middle than sm: 0.25 gives 0.0625 and 0.75 gives 0.9375. The
 * two halves meet at 0.5, so a stroke drawn with it does not jump there.
 */
const inOut3 = (v: number) => (v < 0.5 ? 4 * clamp(v) ** 3 : 1 - (2 - 2 * clamp(v)) ** 3 / 2)
/**
 * `p` is not limited, so a value outside 0 to 1 runs past `a` or `b`. Callers limit it themselves,
 * mostly through sm or clamp.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
const f1 = (v: number) => Math.round(v * 10) / 10
const f3 = (v: number) => Math.round(v * 1000) / 1000
/**
 * Scales of glyphs need this many decimals. A 74-pixel character has the scale 74 / 900 ≈ 0.0822,
 * which f1 would turn into 0.1, a fifth too large.
 */
const f4 = (v: number) => Math.round(v * 10000) / 10000
const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** Mixes two colours "#rrggbb". */
function hexMix(a: string, b: string, p: number): string {
  const channel = (colour: string, at: number) => Number.parseInt(colour.slice(at, at + 2), 16)
  // The offsets 1, 3 and 5 step over the "#", so both colours must be written with six hex digits;
  // a short or rgba() colour would give NaN. Black and white at 0.5 give 128 in each channel,
  // "#808080". The padding below keeps a channel under 16 at two digits.
  const mixed = [1, 3, 5].map(at => Math.round(mix(channel(a, at), channel(b, at), clamp(p))))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/** A template for path data and transforms that writes its numbers with one decimal. */
const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

/**
 * An estimate, since nothing is measured in the page: characters up to U+00FF count a little over
 * half the font size, the others slightly more than the whole. 纷纷 at size 34 comes to 34 × 2.04 ≈
 * 69 pixels.
 */
const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.56 : 1.02), 0)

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
const columnOf = (pixel: number) => pixel % N
const rowOf = (pixel: number) => Math.floor(pixel / N)

/**
 * The bounds are inclusive, so a part one pixel wide has x0 equal to x1.
 */
type InkPart = { pixels: number[]; x0: number; x1: number; y0: number; y1: number }

/** The patches that hang together, without specks. */
function connectedParts(ink: number[]): InkPart[] {
  const unseen = new Set(ink)
  const parts: InkPart[] = []
  for (const seed of ink) {
    // delete() answers whether the pixel was still free and takes it in the same step, so a pixel
    // can belong to one part only. A seed that an earlier part has swallowed is skipped.
    if (!unseen.delete(seed)) continue
    const pixels = [seed]
    // The loop runs over the array while neighbours are pushed onto it, and for...of visits those
    // too. The list is therefore both the queue of the fill and its result, and no recursion is
    // needed.
    for (const pixel of pixels) {
      for (const down of [-1, 0, 1]) {
        for (const right of [-1, 0, 1]) {
          const column = columnOf(pixel) + right
          const neighbour = pixel + down * N + right
          // The column must be checked because pixel numbers run on from row to row: right of
          // pixel 199, at the end of row 1, comes 200, the start of row 2. Rows need no check,
          // since a number above or below the raster is never in the set.
          if (column >= 0 && column < N && unseen.delete(neighbour)) pixels.push(neighbour)
        }
      }
    }
    if (pixels.length < 5) continue
    const [xs, ys] = [pixels.map(columnOf), pixels.map(rowOf)]
    parts.push({ pixels, x0: Math.min(...xs), x1: Math.max(...xs), y0: Math.min(...ys), y1: Math.max(...ys) })
  }
  return parts
}

/** A part too large for one stroke is written band by band from the top, each band from the left. */
function piecesOf(part: InkPart): InkPart[] {
  const height = part.y1 - part.y0
  // A part that is small in either direction is already something like one brush stroke, so only
  // parts that extend more than 30 pixels both ways are cut up.
  if (part.x1 - part.x0 <= 30 || height <= 30) return [part]
  const bands = clamp(Math.round(height / 18), 2, 5)
  // The bottom row would land one band too far, hence the minimum. With a height of 72 there are 4
  // bands; 18 rows down gives band 1, and 72 rows down gives 4, which is held to 3.
  const bandOf = (pixel: number) => Math.min(bands - 1, Math.floor(((rowOf(pixel) - part.y0) * bands) / height))
  // Each band is taken apart again, because a cut through a character usually leaves several
  // separate patches side by side. Patches of fewer than five pixels disappear in this second pass
  // as they do in the first.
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
  // The angle of the principal axis, from the second moments of the pixels about their centre.
  // Halving the result of atan2 keeps it between -90° and 90°, so it gives a line and not yet a
  // direction; the next steps choose which way the brush goes.
  const angle =
    Math.atan2(2 * sum(offsets.map(([dx, dy]) => dx * dy)), sum(offsets.map(([dx, dy]) => dx * dx - dy * dy))) / 2
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  // Up to about 60° from the horizontal a stroke goes to the right, beyond that it goes down, as y
  // grows downward. At -80° the cosine 0.17 is less than 0.58 × 0.98, so the sine decides; it is
  // negative, and the direction is turned round to point down.
  const leading = Math.abs(cos) >= 0.58 * Math.abs(sin) ? cos : sin
  const [ux, uy] = leading < 0 ? [-cos, -sin] : [cos, sin]
  const along = offsets.map(([dx, dy]) => dx * ux + dy * uy)
  // The greatest distance of a pixel from the axis, at least 1 so that a thin line still gets a
  // width. It sets the brush width below: a spread of 5 gives 5 × 22 + 40 = 150 units, and from 14
  // on the width stays at 348.
  const spread = Math.max(1, ...offsets.map(([dx, dy]) => Math.abs(dy * ux - dx * uy)))
  // Distances along the axis from the centre, with a pixel and a half added at both ends so that
  // the stroke reaches past the ink. Path and length are then multiplied by 10, from the raster of
  // 100 to the glyph's square of 1000.
  const [from, to] = [Math.min(...along) - 1.5, Math.max(...along) + 1.5]
  return {
    d: path`M${10 * (mx + ux * from)} ${10 * (my + uy * from)} L${10 * (mx + ux * to)} ${10 * (my + uy * to)}`,
    w: f1(Math.min(spread, 14) * 22 + 40),
    len: 10 * (to - from),
  }
}

/** Strokes that cover a character of any font, top to bottom and left to right. It is not the true stroke order. */
function rasterStrokes(character: string, font: string): Stroke[] | undefined {
  // Where OffscreenCanvas does not exist this line throws, and strokesOrSweep catches it. A
  // missing context or an almost empty raster returns undefined instead; both ways end in the
  // plain sweep.
  const context = new OffscreenCanvas(N, N).getContext("2d")
  if (!context) return
  context.font = `700 90px ${font}`
  context.textAlign = "center"
  context.textBaseline = "alphabetic"
  context.fillStyle = "#000"
  // Glyph draws the same character at 500, 850 with font size 900 and weight 700: ten times these
  // numbers. The strokes lie over the ink only as long as the two agree, so position, size, weight
  // and alignment must be changed in both places.
  context.fillText(character, 50, 85)
  const { data } = context.getImageData(0, 0, N, N)
  // Every fourth byte is a pixel's alpha. Pixels at the faint edge, up to 90 of 255, are left out,
  // so that antialiasing does not join neighbouring strokes too easily.
  const ink = range(N * N).filter(pixel => data[4 * pixel + 3] > 90)
  if (ink.length < 8) return
  // Parts whose tops lie less than 6 rows apart count as standing side by side and go from left to
  // right; otherwise the higher one comes first. Cutting into bands happens after this, so one
  // part is finished before the next begins.
  return connectedParts(ink)
    .sort((a, b) => (Math.abs(a.y0 - b.y0) < 6 ? a.x0 - b.x0 : a.y0 - b.y0))
    .flatMap(piecesOf)
    .map(strokeOf)
}

/** Four sweeps that uncover any character from the top. */
const sweep = (): Stroke[] => [250, 440, 630, 820].map(y => ({ d: `M140 ${y} L860 ${y}`, w: 250, len: 720 }))

/**
 * Keyed by font and character, and holding shapes without times, so the same entry serves any
 * writing speed. Taking a character apart reads a whole raster, which would otherwise be repeated
 * for each character in each frame.
 */
const STROKES = /* @__PURE__ */ new Map<string, Stroke[]>()

function strokesOrSweep(character: string, font: string): Stroke[] {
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
  // A stroke of 720 units gets 0.06 + 0.288 = 0.348 s before scaling, and from 850 units on the
  // time stays at 0.4 s. These are only proportions; the scale below fits them to `total`.
  const durations = strokes.map(({ len }) => clamp(0.06 + (0.4 * len) / 1000, 0.06, 0.4))
  // The sum of the first `count` strokes with their pauses, which is also the moment at which
  // stroke number `count` begins.
  const rawSum = (count: number) => durations.slice(0, count).reduce((sum, seconds) => sum + seconds + pause, 0)
  // The floor avoids a division by zero when there are no strokes. For the four sweeps the raw sum
  // is 4 × 0.368 = 1.472 s; with a total of 0.42 s they start about 0.105 s apart and last about
  // 0.099 s each.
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
  // A margin in percent on each side of the filtered shape: region(20) begins at -20% and is 140%
  // wide. Blur and displacement reach outside the shape, and what falls beyond the region is cut
  // off.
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

function StrokeMask({ k, id, t, plan, settle }: { k: string; id: string; t: number; plan: Plan; settle: number }) {
  // Wider than the glyph's square by 300 units on each side, so that blurred strokes and parts of
  // a character that stick out of the square are not clipped by the mask.
  const area = { x: -300, y: -300, width: 1600, height: 1600 }
  return (
    <mask id={id} maskUnits="userSpaceOnUse" {...area}>
      <g filter={`url(#${k}mblur)`} fill="none" stroke="#fff" strokeLinecap="round">
        {/* A filter's region ignores stroke widths: without this box it would cut a lone flat stroke to a line. */}
        <rect width={1000} height={1000} stroke="none" />
        {plan.times.map(([start, duration], i) => {
          const drawn = inOut3((t - start) / duration)
          // With pathLength 1 the dash is as long as the whole stroke, whatever its real length.
          // An offset of 1 hides it and 0 shows it, so 1 - drawn uncovers it from its starting
          // point.
          const dash = { pathLength: 1, strokeDasharray: "1 1", strokeDashoffset: f3(1 - drawn) }
          return drawn > 0 && <path key={i} d={plan.paths[i]} strokeWidth={plan.widths[i]} {...dash} />
        })}
      </g>
      {settle > 0 && <rect {...area} fill="#fff" opacity={f3(settle)} />}
    </mask>
  )
}

type GlyphProps = {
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
  if (t < 0) return null
  // Runs from 0.04 s before the last stroke ends to 0.12 s after it. Meanwhile StrokeMask fades in
  // a white sheet over the whole area, which uncovers any ink that the strokes missed and lets the
  // mask go without a jump.
  const settle = clamp((t - plan.total + 0.04) / 0.16)
  const wet = 1 - clamp((t - plan.total) / 0.8)
  const scale = size / 900
  // A finished character is drawn without a mask, and the mask element is left out too. Callers
  // use this for old writing by passing t = 99, which is also past the 0.8 s in which the halo
  // dries.
  const mask = settle < 1 ? `url(#${id})` : undefined
  const inked = (filter: string, opacity?: number) => (
    <g mask={mask} opacity={opacity} filter={`url(#${k}${filter})`}>
      <text x={500} y={850} textAnchor="middle" fontFamily={font} fontSize={900} fontWeight={700} fill={fill}>
        {ch}
      </text>
    </g>
  )
  // The point (x, y) falls on 500, 520 of the glyph's square, about the middle of the character.
  // The baseline is 330 units lower, which for a size of 74 means 27 pixels below y.
  return (
    <g transform={`translate(${f1(x - 500 * scale)} ${f1(y - 520 * scale)}) scale(${f4(scale)})`}>
      {mask && <StrokeMask k={k} id={id} t={t} plan={plan} settle={settle} />}
      {wet > 0 && inked("bleed", f3(0.3 * wet))}
      {inked("dry")}
    </g>
  )
}

/** Font size and baseline points in fractions of a seal's side. Columns are read from the right. */
function sealLayout(count: number) {
  if (count === 1) return { font: 0.7, xs: [0], ys: [0.24] }
  if (count === 2) return { font: 0.42, xs: [0, 0], ys: [-0.08, 0.36] }
  // Three characters use the first three places: the right column is full and the left one has
  // only its upper half. There are four places and no more, and Seal keeps to that by cutting the
  // list at four.
  return { font: 0.4, xs: [0.22, 0.22, -0.22, -0.22], ys: [-0.04, 0.38, -0.04, 0.38] }
}

type SealProps = { cx: number; cy: number; size?: number; chars: string[]; p?: number }

/** A red seal of up to four characters, stamped as `p` goes from 0 to 1. */
function Seal({ cx, cy, size = 70, chars, p = 1 }: SealProps) {
  if (p <= 0 || !chars.length) return null
  const { font, xs, ys } = sealLayout(chars.length)
  // The seal comes down from 1.4 times its size and lies flat when `p` reaches 0.4; at 0.1 it is
  // still at about 1.17. Its opacity is full a little earlier, at a third.
  const scale = f3(1 + 0.4 * (1 - out3(p / 0.4)))
  const square = (side: number) => ({ x: f1(-side / 2), y: f1(-side / 2), width: f1(side), height: f1(side) })
  return (
    <g transform={`translate(${f1(cx)} ${f1(cy)}) rotate(-2) scale(${scale})`} opacity={f3(clamp(3 * p))}>
      <rect {...square(size)} rx={f1(0.08 * size)} fill={SEAL} />
      <rect
        {...square(size - 10)}
        rx={f1(0.05 * size)}
        fill="none"
        stroke={PAPER}
        strokeOpacity={0.7}
        strokeWidth={2}
      />
      <g fontFamily={`"Weibei SC", ${POEM_FONT}`} fontSize={f1(font * size)} fontWeight={700} fill={PAPER}>
        {chars.slice(0, 4).map((character, i) => (
          <text key={i} x={f1(xs[i] * size)} y={f1(ys[i] * size)} textAnchor="middle">
            {character}
          </text>
        ))}
      </g>
    </g>
  )
}

// ---- This film's poem, labels and landscape ----

/** Up to four lines of Han characters, and each line's pinyin syllables. */
function poemOf(props: SceneInput) {
  // Only Han characters stay, so commas and spaces in a line are never written. cues().chars
  // counts the same way, which is why character `i` of a line can be paired with onset `i` of the
  // narration.
  const lines = list(props, "poem").map(hanChars)
  return {
    lines: lines.filter(line => line.length).slice(0, 4),
    py: list(props, "pinyin").map(line => line.split(/\s+/).filter(Boolean)),
  }
}

function SceneRoot({ opacity, children }: { opacity: number; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: PAPER, opacity }}>{children}</div>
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
 * An open line through the points. Callers that need a closed area add the Z themselves.
 */
const through = (points: readonly (readonly number[])[]) => `M${points.map(([x, y]) => path`${x} ${y}`).join(" L")}`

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
  // With a span the gradient is laid out in the picture's own units, so shapes of different
  // outline have the same tone at the same height. Without one it runs in fractions of the filled
  // shape. Evenly spaced stops divide by the number of colours less one, so at least two colours
  // are needed.
  const course = span
    ? { gradientUnits: "userSpaceOnUse", y1: f1(span[0]), x2: 0, y2: f1(span[1]) }
    : { y1: 0, x2: towards[0], y2: towards[1] }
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

type BirdsProps = {
  t: number
  n?: number
  x0?: number
  y0?: number
  dx?: number
  speed?: number
  s?: number
  seed?: string
  color?: string
  opacity?: number
}

function Birds(props: BirdsProps) {
  const { t, n = 5, x0 = 300, y0 = 260, dx = 70, speed = 40, s = 1 } = props
  const { seed = "birds", color = "#2a3a38", opacity = 0.8 } = props
  // The generator is made anew from the seed at each render, so a bird keeps its place and rhythm
  // and only `t` moves it. The numbers are drawn in a fixed order, four to a bird; one more draw
  // in between would change the birds after it.
  const random = seeded(seed)
  const bird = (i: number) => {
    const x = x0 + 160 * random() + i * dx + speed * t
    const level = y0 + 70 * random() - 6 * i
    const phase = 6 * random()
    const size = s * (0.7 + 0.5 * random())
    const y = level + 8 * Math.sin(1.3 * t + phase)
    const beat = Math.sin(9 * t + phase)
    // Both move with the beat, the elbow further than the tip, which bends the wing. At beat 1 and
    // size 1 the tip is 6 and the elbow 18 above the body; at -1 they are 6 and 10 below it.
    const [tip, elbow] = [y - 6 * beat * size, y - (14 * beat + 4) * size]
    const wings = path`M${x - 22 * size} ${tip} Q${x - 10 * size} ${elbow} ${x} ${y} Q${x + 10 * size} ${elbow} ${x + 22 * size} ${tip}`
    return <path key={i} d={wings} {...pen(color, 3.2 * size)} strokeLinecap="round" />
  }
  return <g opacity={opacity}>{range(n).map(bird)}</g>
}
// end of kit

// kit
const MIST = "#f6f7f1"
const CELADON = "#a9c3b6"
const CELADON_DEEP = "#6f9688"
const WILLOW = "#93b56b"
const WILLOW_DEEP = "#577f42"
const APRICOT = "#f2b8bb"
const APRICOT_DEEP = "#c76a72"
const RIVER_TOP = "#c5d9d6"
const RIVER_DEEP = "#8fb3b1"
const WALLC = "#f3f1e8"
const TILES = "#4a5150"

const LABEL_FONT = '"Songti SC", "STSong", "SimSun", serif, "Noto Serif CJK SC"'

/** A fixed scatter: a number from 0 to 1 for each small integer. */
function hash(i: number): number {
  // The fractional part of a large sine: scattered from one integer to the next, yet the same in
  // each frame. Subtracting the floor keeps it from 0 up to just under 1 for negative values as
  // well.
  const value = Math.sin(127.1 * i + 311.7) * 43758.5453
  return value - Math.floor(value)
}

// ---- Labels and the poem ----

type PaperTagProps = {
  x: number
  y: number
  text?: string
  size?: number
  p?: number
  /** What it labels. */
  to?: Point
  color?: string
  bar?: string
  font?: string
}

/** A label like a slip of paper tucked into the edge of the scroll. */
function PaperTag(props: PaperTagProps) {
  const { x, y, text, size = 34, p = 1, to, color = INK, bar = WILLOW_DEEP, font = LABEL_FONT } = props
  if (p <= 0 || !text) return null
  // The slip is as wide as its text and 0.6 of the font size more on each side. 纷纷 at size 34
  // gives 69.4 + 40.8, about 110 pixels.
  const [width, height] = [textWidth(text, size) + 1.2 * size, 1.7 * size]
  const [left, top] = [-width / 2, -height / 2]
  // The leader starts from the slip's resting place, and does not follow the 18 pixels by which
  // the slip rises while it appears.
  const foot = y + height / 2
  return (
    <g opacity={f3(clamp(1.8 * p))}>
      {to && (
        <>
          <path
            d={path`M${x} ${foot} Q${(x + to[0]) / 2} ${Math.max(foot, to[1]) + 30} ${to[0]} ${to[1]}`}
            {...pen(INK, 2.5, 0.45)}
            strokeDasharray="5 8"
          />
          <circle cx={f1(to[0])} cy={f1(to[1])} r={6} fill={SEAL} opacity={0.85} />
        </>
      )}
      <g transform={path`translate(${x} ${y + 18 * (1 - out3(p))})`}>
        <rect {...box(left, top, width, height, 6)} {...pen("rgba(47,61,56,.22)", 2)} fill="rgba(250,251,247,.94)" />
        <rect {...box(left, top, 7, height, 3)} fill={bar} />
        <text x={4} y={f1(0.36 * size)} {...lettering(font, size, color)}>
          {text}
        </text>
      </g>
    </g>
  )
}

/** Where the columns of the poem stand, from the title on the right to the last line on the left. */
const COLS = { title: 1846, lines: [1736, 1622, 1508, 1394], top: 170, size: 74, step: 88 }

type WriteColumnProps = {
  k: string
  chars: string[]
  /** Pinyin, a syllable for each character. */
  py?: string[]
  /** The scene second of each character. */
  times: number[]
  t: number
  cx: number
  top: number
  size?: number
  step?: number
  font?: string
  fill?: string
  pySize?: number
  writeSec?: number
  pyOpacity?: number
  /** Written long ago. */
  still?: boolean
}

function WriteColumn(props: WriteColumnProps) {
  const { k, chars, py = [], times, t, cx, top, size = 74, step = 88, font = POEM_FONT, fill = INK } = props
  const { pySize = 24, writeSec = 0.42, pyOpacity = 1, still = false } = props
  return chars.map((ch, i) => {
    const y = top + i * step + size / 2
    // The brush touches down 0.08 s before the syllable sounds. A character without a time follows
    // the first one at 0.3 s intervals: with a first onset of 1 s, the third is due at 1.6 s. The
    // value 99 is later than all writing and drying, so a `still` column appears finished.
    const since = still ? 99 : t - (times[i] ?? (times[0] ?? 0) + 0.3 * i) + 0.08
    return (
      <g key={i}>
        <Glyph
          id={`${k}c${i}`}
          {...{ k, ch, y, size, fill, font }}
          x={cx}
          t={since}
          plan={strokePlan(ch, font, writeSec)}
        />
        {py[i] && pyOpacity > 0 && (
          <text
            x={f1(cx - 0.62 * size)}
            y={f1(y + 0.35 * pySize)}
            {...lettering(LABEL_FONT, pySize, INK_SOFT)}
            fontWeight={600}
            textAnchor="end"
            opacity={f3(pyOpacity * sm(since / 0.3))}
          >
            {py[i]}
          </text>
        )}
      </g>
    )
  })
}

type PoemPanelProps = {
  k: string
  t: number
  props: SceneInput
  /** The line that is being written; -1 shows the whole poem, and -2 none of it. */
  cur?: number
  times?: number[]
  showPy?: number
  panel?: number
  showTitle?: boolean
}

/** The mist at the right edge of the scroll in which the poem stands. */
function PoemPanel(panelProps: PoemPanelProps) {
  const { k, t, props, cur = -1, times = [], showPy = 1, panel = 1, showTitle = true } = panelProps
  // The title's glyphs use the filters under the plain prefix `k`, so the caller must render
  // WriteDefs for it, as Line does. Each column gets a prefix of its own with its own filters
  // below, which keeps the mask ids c0, c1 and so on apart between columns.
  const { lines, py } = poemOf(props)
  const [title, author] = ["title", "authorShort"].map(key => hanChars(txt(props, key)))
  const { top, size, step } = COLS
  return (
    <g opacity={f3(panel)}>
      <Gradient
        id={`${k}panel`}
        colors={[MIST, MIST, MIST]}
        offsets={[0, 0.14, 1]}
        opacities={[0, 0.86, 0.92]}
        towards={[1, 0]}
      />
      <rect {...box(1250, 0, W - 1250, H)} fill={`url(#${k}panel)`} />
      {showTitle &&
        title.map((ch, i) => (
          <Glyph
            key={i}
            id={`${k}pt${i}`}
            {...{ k, ch }}
            x={COLS.title}
            y={top + 34 + 76 * i}
            size={66}
            t={99}
            plan={strokePlan(ch, BRUSH_FONT, 0.4)}
            font={BRUSH_FONT}
          />
        ))}
      {author.map((character, i) => (
        <text
          key={i}
          x={COLS.title}
          y={top + 56 + 76 * title.length + 30 + 40 * i}
          {...lettering(POEM_FONT, 32, INK_SOFT)}
        >
          {character}
        </text>
      ))}
      {lines.map(
        (chars, i) =>
          (cur === -1 || i <= cur) && (
            <g key={i}>
              <WriteDefs k={`${k}l${i}`} />
              <WriteColumn
                k={`${k}l${i}`}
                {...{ t, chars, top, size, step }}
                cx={COLS.lines[i]}
                py={i === cur ? py[i] : []}
                times={i === cur ? times : []}
                pyOpacity={showPy}
                pySize={28}
                still={i !== cur}
              />
            </g>
          ),
      )}
    </g>
  )
}

// ---- Pieces of the landscape ----

type RidgeCourse = {
  seed: string
  base: number
  amp: number
  x0: number
  x1: number
  freq?: number
  step?: number
  /** Summits that must be there: [x, height as a fraction of `amp`, width]. */
  peaks?: [x: number, height: number, width: number][]
}

/** A line of hills: two folded octaves of noise and a plain one. */
function hillLine({ seed, base, amp, x0, x1, freq = 1, step = 18, peaks = [] }: RidgeCourse): Point[] {
  const noise = noise2d(seed)
  const points: Point[] = []
  for (let x = x0; x <= x1; x += step) {
    const u = (freq * x) / 1000
    // One minus the absolute noise folds the curve where it crosses zero, which makes sharp crests
    // and round valleys. The third, finest octave is left unfolded and only roughens the line. The
    // weights add up to 1.
    const rolling =
      0.6 * (1 - Math.abs(noise(1.3 * u, 0.5))) +
      0.28 * (1 - Math.abs(noise(3.7 * u, 4.1))) +
      0.12 * (0.5 * noise(9 * u, 8.3) + 0.5)
    // Near a summit the bell curve wins, with a fifth of the rolling height on top so that it is
    // not too smooth: rolling 0.5 at the centre of a summit of 1 gives 1.1. Far away the bell is
    // close to 0 and the maximum leaves the rolling height untouched.
    const height = peaks.reduce(
      (v, [at, summit, width]) => Math.max(v, summit * Math.exp(-(((x - at) / width) ** 2)) + 0.2 * v),
      rolling,
    )
    points.push([x, base - amp * height])
  }
  return points
}

type InkHillsProps = {
  k: string
  id: string
  pts: Point[]
  base: number
  color: string
  depth?: number
  opacity?: number
  haze?: number
}

/** Hills that are dark at the crest and dissolve into the paper below. */
function InkHills({ k, id, pts, base, color, depth = 160, opacity = 1, haze = 0 }: InkHillsProps) {
  const foot = base + depth
  // The crest line is closed along the foot: down from its last point and up again to its first.
  // The list of points must not be empty, as its two ends are read here.
  const body = `${through([[pts[0][0], foot], ...pts, [pts[pts.length - 1][0], foot]])} Z`
  // y grows downward, so the smallest y is the highest crest, and the gradient starts there.
  const top = Math.min(...pts.map(([, y]) => y))
  return (
    <g opacity={f3(opacity)}>
      <Gradient
        id={k + id}
        colors={[color, color, color]}
        offsets={[0, 0.55, 1]}
        opacities={[0.95, 0.55, 0]}
        span={[top, foot]}
      />
      <path d={body} fill={`url(#${k}${id})`} />
      <path d={through(pts)} {...pen(hexMix(color, INK, 0.45), 2, 0.35)} />
      {haze > 0 && <path d={body} fill={MIST} opacity={f3(haze)} />}
    </g>
  )
}

/** At `clear` 1 the rain has gone. */
function MistSky({ k, clear = 0 }: { k: string; clear?: number }) {
  const tones = [
    ["#d9e2dc", "#e4efe6"],
    ["#eaeee7", "#f6f6ec"],
    ["#f1f3ed", "#f8f6ec"],
  ]
  return (
    <>
      <Gradient id={`${k}sky`} colors={tones.map(([wet, dry]) => hexMix(wet, dry, clear))} />
      <rect {...box(-20, -20, W + 40, H + 40)} fill={`url(#${k}sky)`} />
    </>
  )
}

type RainProps = { t: number; amount?: number; slant?: number; color?: string; opacity?: number; n?: number }

function Rain({ t, amount = 0.6, slant = 0.22, color = "#6f857c", opacity = 0.36, n = 200 }: RainProps) {
  const span = H + 240
  // `amount` changes how many streaks there are, while each one depends on its own number only.
  // When the rain grows or thins, streaks are added or dropped at the end of the row and the
  // others fall on undisturbed. Of 200, an amount of 0.3 shows 60 and 0.95 shows 190.
  const streaks = range(Math.round(n * clamp(amount))).map(i => {
    const length = 26 + 42 * hash(3 * i + 1)
    const speed = 760 + 420 * hash(3 * i + 2)
    // A streak falls through a span of 1320 pixels and then starts again at the top. Shifted by
    // 120, this runs from above the frame to below it, so the jump back is out of sight.
    const y = ((hash(7 * i + 5) * span + speed * t) % span) - 120
    // x recedes with y at the same slant with which the streak is drawn, so the streak moves along
    // its own line instead of sliding sideways.
    const x = hash(5 * i + 3) * (W + 300) - 60 - slant * y
    return (
      <path key={i} d={path`M${x} ${y} L${x - slant * length} ${y + length}`} strokeWidth={f1(0.9 + 1.1 * hash(i))} />
    )
  })
  return (
    <g stroke={color} opacity={f3(opacity)} strokeLinecap="round">
      {streaks}
    </g>
  )
}

type WaterBandProps = { x0: number; x1: number; y0: number; y1: number; k: string }

function WaterBand({ x0, x1, y0, y1, k }: WaterBandProps) {
  return (
    <g>
      <Gradient id={`${k}river`} colors={[RIVER_TOP, RIVER_DEEP]} />
      <rect {...box(x0, y0, x1 - x0, y1 - y0)} fill={`url(#${k}river)`} />
      {range(9).map(i => (
        <path
          key={i}
          d={path`M${x0} ${y0 + ((y1 - y0) * (i + 0.5)) / 9} H${x1}`}
          {...pen("#ffffff", 1.5, 0.18 + 0.02 * i)}
          strokeDasharray={`${60 + 9 * i} ${90 + 13 * i}`}
        />
      ))}
    </g>
  )
}

type RipplesProps = {
  t: number
  /** The camera at a scene second: a ring stays on the water on which it was born. */
  view: (t: number) => number
  y0: number
  y1: number
  n?: number
  amount?: number
  x0?: number
  x1?: number
}

function Ripples({ t, view, y0, y1, n = 26, amount = 1, x0 = 0, x1 = 1300 }: RipplesProps) {
  const period = 1.4
  return range(Math.round(n * clamp(amount))).map(i => {
    // Each ring has its own head start within the period, so that they do not all open at the same
    // time. From this clock come the number of the current life, `cycle`, and the age within it,
    // `u`, from 0 to 1.
    const clock = t + period * hash(13 * i + 2)
    const cycle = Math.floor(clock / period)
    const u = clock / period - cycle
    // The place is fixed where the camera stood at the ring's birth and then moved by the camera's
    // way since. If the view went from 3000 to 2990, the ring has moved 10 pixels to the right
    // with the water. The cycle in the hash gives each new life another spot.
    const x = view(t - u * period) + x0 + (x1 - x0) * hash(31 * i + 7 * cycle + 1) - view(t)
    const y = y0 + (y1 - y0) * hash(17 * i + 11 * cycle + 3)
    // Rings nearer to the lower edge are larger, as they are closer to the viewer: a full-grown
    // ring has a radius of 30 at y0 and of 46 at y1.
    const r = 6 + 40 * out3(u) * (0.6 + (0.4 * (y - y0)) / (y1 - y0))
    return (
      <g key={i}>
        <ellipse {...oval(x, y, r, 0.26 * r)} {...pen("#ffffff", 2)} opacity={f3(0.75 * (1 - u))} />
        {u < 0.35 && (
          <ellipse {...oval(x, y, 0.45 * r, 0.12 * r)} {...pen("#5f766d", 1.5)} opacity={f3(0.35 * (1 - u / 0.35))} />
        )}
      </g>
    )
  })
}

type WillowTreeProps = {
  x: number
  y: number
  h?: number
  t?: number
  seed?: string
  leaf?: number
  sway?: number
  /** -1 leans the trunk the other way. */
  flip?: number
}

function WillowTree({ x, y, h = 420, t = 0, seed = "w", leaf = 1, sway = 1, flip = 1 }: WillowTreeProps) {
  const random = seeded(seed)
  const [top, crown, thick] = [y - h, 0.32 * h, clamp(leaf)]
  // Mirrors only the offset from the trunk's foot; the second argument is a height in the picture
  // and not an offset. Flip therefore changes the trunk and where boughs leave it, while the
  // hanging strands stay the same.
  const at = (dx: number, dy: number) => path`${x + dx * flip} ${dy}`
  const strands = range(26).map(i => {
    const a = 2 * (i / 25 - 0.5)
    const sx = x + a * crown * (0.8 + 0.3 * random())
    const sy = top + 0.45 * Math.abs(a) * crown + 24 * random()
    const length = h * (0.45 + 0.4 * random())
    // Time enters a strand only here, and the random draw just shifts its phase, so the strand
    // swings about a fixed shape. Its end follows the bend three times as far as its middle does.
    const bend = 16 * sway * Math.sin(1.15 * t + 6 * random() + 0.3 * i)
    const end = path`${sx + 30 * a + 1.8 * bend} ${sy + length}`
    return {
      d: path`M${sx} ${sy} Q${sx + 40 * a + 0.6 * bend} ${sy + 0.4 * length} ` + end,
      width: 1.6 + 1.2 * random(),
    }
  })
  // The twigs have a seed of their own, so that a change to the draws for the strands does not
  // reshape the crown, and the other way round. They do not depend on time and stay still.
  const twigs = crownTwigs(x, top, crown, `${seed}-crown`)
  const trunk = [
    `M${at(-14, y)} C${at(-20, y - 0.35 * h)} ${at(18, y - 0.55 * h)} ${at(4, top + 30)}`,
    `L${at(16, top + 34)} C${at(34, y - 0.5 * h)} ${at(4, y - 0.3 * h)} ${at(14, y)} Z`,
  ].join(" ")
  return (
    <g strokeLinecap="round">
      <path d={trunk} fill="#5d5a4c" />
      {[-0.9, -0.45, 0, 0.4, 0.85].map(a => {
        const end = path`${x + 0.8 * a * crown} ${top + 4 + 26 * Math.abs(a)}`
        const d = `M${at(8, top + 60)} ${path`Q${x + 0.3 * a * crown} ${top + 10}`} ${end}`
        return <path key={a} d={d} {...pen("#5d5a4c", 5 - 2 * Math.abs(a))} />
      })}
      <path d={twigs} {...pen(WILLOW, 2)} opacity={f3(0.25 + 0.5 * thick)} />
      {strands.map(({ d, width }, i) => (
        <path key={i} d={d} {...pen(WILLOW, width)} opacity={0.75} />
      ))}
      {thick > 0 &&
        strands.map(({ d }, i) => (
          <path
            key={i}
            d={d}
            {...pen(i % 3 ? WILLOW : WILLOW_DEEP, 4.5)}
            strokeLinecap="butt"
            strokeDasharray={`${f1(4 + 7 * thick)} ${f1(14 - 8 * thick)}`}
            opacity={f3(0.8 * thick)}
          />
        ))}
      {thick > 0 && (
        <path
          d={twigs}
          {...pen(WILLOW, 6)}
          strokeLinecap="butt"
          strokeDasharray={`${f1(4 + 8 * thick)} ${f1(12 - 7 * thick)}`}
          opacity={f3(0.85 * thick)}
        />
      )}
    </g>
  )
}

/** Short twigs that arch off the boughs: without them the crown is bare, and the willow looks like a palm. */
function crownTwigs(x: number, top: number, crown: number, seed: string): string {
  const random = seeded(seed)
  return range(44)
    .map(i => {
      const a = 1.8 * (i / 43 - 0.5)
      const along = 0.35 + 0.65 * random()
      const [sx, sy] = [x + 0.85 * a * crown * along, top + 40 * (1 - along) + 26 * Math.abs(a) * along]
      // With 44 twigs no `a` is exactly 0, so the sign is -1 or 1 and each twig has a side to arch
      // towards.
      const [out, drop] = [Math.sign(a) * (14 + 40 * random()), crown * (0.35 + 0.5 * random())]
      return path`M${sx} ${sy} Q${sx + 0.8 * out} ${sy - 16 - 12 * random()} ${sx + out} ${sy + drop}`
    })
    .join(" ")
}

type Bough = { from: Point; to: Point; width: number }
type ApricotTreeProps = { x: number; y: number; s?: number; bloom?: number; seed?: string; t?: number }

function ApricotTree({ x, y, s = 1, bloom = 1, seed = "a", t = 0 }: ApricotTreeProps) {
  const random = seeded(seed)
  const boughs: Bough[] = []
  // Each bough is recorded before its children, so the list runs from the trunk along the first
  // branch to its tip and only then to the next branch. The recursion ends at depth 1. It shares
  // one generator, so the order of the calls is part of the tree's shape.
  function grow(from: Point, angle: number, length: number, depth: number): void {
    const to: Point = [from[0] + length * Math.cos(angle), from[1] + length * Math.sin(angle)]
    boughs.push({ from, to, width: Math.max(1.5, 2.4 * depth) })
    if (depth === 1) return
    // At depths 5 and 4 a bough forks in two without drawing a number, because the second test is
    // then not evaluated. Below that a draw decides between two and three.
    const children = depth > 3 || random() <= 0.5 ? 2 : 3
    for (const i of range(children)) {
      const turn = (i - (children - 1) / 2) * (0.55 + 0.3 * random()) + 0.3 * (random() - 0.5)
      grow(to, angle + turn, length * (0.62 + 0.18 * random()), depth - 1)
    }
  }
  // The trunk points up, at -90° because y grows downward, and leans by at most 0.1 radians to
  // either side.
  grow([x, y], -Math.PI / 2 + 0.2 * (random() - 0.5), 120 * s, 5)
  const blossoms = boughs.flatMap(({ from, to }, i) =>
    range(i < 3 ? 0 : 3).map(j => {
      // All six numbers are drawn before the test for an open blossom. If a closed one drew fewer,
      // the blossoms after it would jump to other places while the tree comes into bloom.
      const [q, dx, dy, threshold, size, tone] = range(6).map(() => random())
      // The threshold spreads the opening over time. A blossom with threshold 0 starts at once and
      // is fully open at a bloom of 0.625; one with threshold 1 starts at 0.375. At a bloom of 1
      // all are open.
      const open = clamp(1.6 * bloom - 0.6 * threshold)
      if (open <= 0) return null
      const cx = mix(from[0], to[0], q) + 26 * s * (dx - 0.5)
      const cy = mix(from[1], to[1], q) + 22 * s * (dy - 0.5) - 1.5 * Math.sin(1.3 * t + i)
      const fill = tone > 0.35 ? APRICOT : "#fbf3f1"
      return <circle key={`${i} ${j}`} cx={f1(cx)} cy={f1(cy)} r={f1((4 + 5 * size) * s * out3(open))} fill={fill} />
    }),
  )
  return (
    <g>
      {boughs.map(({ from, to, width }, i) => (
        <path key={i} d={through([from, to])} {...pen("#4f4a44", width * s)} strokeLinecap="round" />
      ))}
      <g opacity={0.92}>{blossoms}</g>
    </g>
  )
}

type SproutsProps = { x0: number; x1: number; y: number; grow?: number; seed?: string; n?: number; h?: number }

function Sprouts({ x0, x1, y, grow = 1, seed = "g", n = 60, h = 26 }: SproutsProps) {
  const random = seeded(seed)
  const blades = range(n).map(i => {
    const x = x0 + ((x1 - x0) * (i + random())) / n
    // Blades start at different moments but are all full-grown when `grow` is 1. Those still
    // shorter than half a pixel are left out of the path.
    const height = h * (0.5 + 0.8 * random()) * out3(clamp(1.4 * grow - 0.4 * random()))
    const lean = 10 * (random() - 0.5)
    return height > 0.5 ? path`M${x} ${y} Q${x + 0.4 * lean} ${y - 0.6 * height} ${x + lean} ${y - height}` : ""
  })
  const d = blades.filter(Boolean).join(" ")
  return d && <path d={d} {...pen(hexMix("#c9b98a", WILLOW_DEEP, grow), 2.4)} strokeLinecap="round" />
}

type HouseProps = { x: number; y: number; w?: number; h?: number; lights?: number; flip?: boolean }

/** A whitewashed house with a stepped gable. */
function House({ x, y, w = 160, h = 110, lights = 0, flip = false }: HouseProps) {
  const [step, eave] = [0.16 * w, y - h]
  const wall = path`M${x} ${y} V${eave} H${x + step} V${eave - 22} H${x + w - step} V${eave} H${x + w} V${y} Z`
  const cap = (from: number, to: number, top: number) => <rect {...box(from - 6, top - 10, to - from + 12, 10, 2)} />
  const pane = lights > 0 ? hexMix("#5b625e", "#ffd27a", lights) : "#5b625e"
  // Mirrors the house about its own middle, so it stays on the same ground: with x 360 and w 150
  // the edge at 360 goes to 510. Walls and roof are symmetrical, and only the windows and the door
  // visibly change sides.
  const mirror = path`translate(${2 * x + w} 0) scale(-1 1)`
  return (
    <g transform={flip ? mirror : undefined}>
      <path d={wall} {...pen("#c9ccc4", 1.5)} fill={WALLC} />
      <g fill={TILES}>
        {cap(x, x + step, eave)}
        {cap(x + step, x + w - step, eave - 22)}
        {cap(x + w - step, x + w, eave)}
        <path
          d={path`M${x + 0.2 * w} ${eave + 18} L${x + 0.5 * w} ${eave - 4} L${x + 0.8 * w} ${eave + 18} Z`}
          opacity={0.85}
        />
      </g>
      {[0.28, 0.62].map(u => (
        <rect key={u} {...box(x + u * w, y - 0.58 * h, 0.14 * w, 0.22 * h)} fill={pane} opacity={0.85} />
      ))}
      <rect {...box(x + 0.44 * w, y - 0.36 * h, 0.14 * w, 0.36 * h)} fill="#4c4a44" opacity={0.8} />
    </g>
  )
}

type WineFlagProps = { x: number; y: number; s?: number; t?: number; text?: string; glow?: number }

function WineFlag({ x, y, s = 1, t = 0, text = "酒", glow = 0 }: WineFlagProps) {
  const wave = (i: number) => 6 * s * Math.sin(2.4 * t + 0.9 * i)
  const top = y - 230 * s
  // The two points on the pole have no wave, so the cloth stays fastened while the free edge
  // moves. The notch points use neighbouring phases, which lets the wave run along the lower edge.
  const cloth = [
    [x, top + 8 * s],
    [x - 70 * s + wave(0), top + 4 * s + 0.3 * wave(1)],
    [x - 70 * s + wave(2), top + 110 * s],
    [x - 46.2 * s + wave(2), top + 96 * s],
    [x - 23.1 * s + wave(3), top + 110 * s],
    [x, top + 98 * s],
  ]
  return (
    <g>
      {glow > 0 && (
        <circle cx={f1(x - 35 * s)} cy={f1(top + 55 * s)} r={f1(98 * s)} fill="#ffe2a8" opacity={f3(0.45 * glow)} />
      )}
      <path d={path`M${x} ${y} V${top - 10 * s}`} {...pen("#6a5a42", 5 * s)} strokeLinecap="round" />
      <path d={`${through(cloth)} Z`} {...pen("#6f8fa6", 4 * s)} fill="#f7f4ea" />
      <text x={f1(x - 35 * s + 0.5 * wave(2))} y={f1(top + 68.2 * s)} {...lettering(BRUSH_FONT, 44 * s, SEAL)}>
        {text}
      </text>
    </g>
  )
}

function Boat({ x, y, s = 1, t = 0 }: { x: number; y: number; s?: number; t?: number }) {
  const place = path`translate(${x} ${y + 3 * Math.sin(1.6 * t)}) scale(${s}) rotate(${1.2 * Math.sin(1.3 * t)})`
  return (
    <g transform={place} strokeLinecap="round">
      <ellipse {...oval(0, 30, 150, 7)} fill="#ffffff" opacity={0.25} />
      <path d="M96 -2 L150 -70" {...pen("#6a5a42", 3)} />
      <path d="M-56 2 Q-52 -50 0 -50 Q52 -50 56 2 Z" fill="#3e403d" />
      <path d={[-36, -12, 12, 36].map(rib => path`M${rib} -44 L${1.2 * rib} 2`).join(" ")} {...pen("#5b5d58", 2)} />
      <path d="M-120 0 Q0 10 128 -2 Q100 24 60 24 H-64 Q-100 22 -120 0 Z" fill="#5a5148" />
    </g>
  )
}

// ---- The scroll: one long painting that the camera travels along from right to left ----

/** How much of the camera's way the far hills and the far bank follow. */
const FAR = 0.1
const MID = 0.45
const WATER_TOP = 706
const WATER_BOT = 830
/** The path on the near bank, on which the figures stand. */
const BANK = 890

/** The camera's way in each of the poem's lines: the world's x at the left edge of the screen. */
const SEGMENTS = [
  [3860, 3160],
  [3160, 2200],
  [2200, 1800],
  [1800, 1650],
] as const
/** A steady pace, so that the camera does not halt at the cuts. */
const panOf = (part: number) => clamp(part)
/** The traveller at the start of the second line, where he stops to ask, and where he ends. */
const TRAVELER_X = [3050, 3050, 2640, 2590]
/** His last steps before he stops: as many as he can walk in the moment that the line leaves him. */
const LAST_STEPS = 60
/**
 * Where the boy arrives at the end of the third line and stands in the fourth. The camera is at
 * 1800 on both sides of that cut, so he is at 340 on the screen before and after it.
 */
const BOY_X = 2140
/** Counted like the far hills. */
const VILLAGE_X = 495

type TravelerProps = {
  /** Between the feet. */
  x: number
  y: number
  s?: number
  walk?: number
  moving?: number
  bow?: number
  lift?: number
  look?: number
}

/** A traveller in a long gown under an umbrella, on his way to the left. */
function Traveler({ x, y, s = 1, walk = 0, moving = 1, bow = 0, lift = 0, look = 0 }: TravelerProps) {
  const gait = Math.sin(5.2 * walk)
  const [headX, headY] = [-4 - 6 * bow + 4 * look, -206 + 8 * bow]
  const leg = (turn: number, color: string) => (
    <path d="M0 -46 V0 H-10" transform={path`rotate(${turn} 0 -46)`} {...pen(color, 9)} />
  )
  return (
    <g
      transform={`translate(${f1(x)} ${f1(y - 3 * moving * Math.abs(gait))}) scale(${f3(s)})`}
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      {leg(22 * moving * gait, "#4e5753")}
      {leg(-22 * moving * gait, "#3e4642")}
      <g transform={path`rotate(${-6 * bow} 0 -60)`}>
        <path
          d="M-30 -38 Q-26 -110 -22 -168 Q-16 -188 2 -188 Q20 -188 24 -166 Q30 -110 34 -40 Q4 -30 -30 -38 Z"
          {...pen("#8d9b95", 2)}
          fill="#c4cfc9"
        />
        <path d="M-4 -176 L-2 -40" {...pen("#8d9b95", 2)} />
        <path d="M-22 -150 H22" {...pen("#8d9b95", 4)} />
      </g>
      <circle cx={f1(headX)} cy={f1(headY)} r={15} fill="#efd9c0" />
      <path
        d={path`M${headX - 15} ${headY - 2} A15 15 0 0 1 ${headX + 15} ${headY - 2} Q${headX} ${headY - 8} ${headX - 15} ${headY - 2} Z`}
        fill="#2f3532"
      />
      <circle cx={f1(headX + 6)} cy={f1(headY - 18)} r={6} fill="#2f3532" />
      {lift > 0 && (
        <path
          d={path`M-14 -160 L${-40 - 10 * lift} ${-150 - 10 * lift} L${-52 - 8 * lift} ${-168 - 22 * lift}`}
          {...pen("#c4cfc9", 10)}
          opacity={f3(clamp(3 * lift))}
        />
      )}
      <g transform={path`rotate(${-8 + 6 * bow} 10 -170)`}>
        <path d="M10 -140 V-268" {...pen("#6a5a42", 4)} />
        <path d="M-78 -232 Q-50 -266 10 -268 Q70 -266 98 -232 Q10 -244 -78 -232 Z" fill="#c98f6a" opacity={0.94} />
        <path d={[-62, -30, 10, 50, 82].map(rib => `M10 -268 L${rib} -236`).join(" ")} {...pen("#9c6a4b", 1.6)} />
        <path
          d="M-78 -232 Q-60 -242 -44 -235 Q-26 -245 -8 -238 Q10 -247 28 -238 Q46 -245 64 -235 Q82 -242 98 -232"
          {...pen("#8f5e41", 2)}
        />
      </g>
    </g>
  )
}

/**
 * Degrees here turn clockwise, as y grows downward: 100° is an arm hanging almost straight down,
 * 205° one that points left and a little up. Seen from the boy's own origin the hand goes from
 * about (-5, -95) to (-52, -185).
 */
const armAngle = (point: number) => (mix(100, 205, out3(point)) * Math.PI) / 180

/** The hand of a herd boy who stands at (x, y). */
const herdTip = (x: number, y: number, s: number, point: number): Point => [
  x + s * (6 + 64 * Math.cos(armAngle(point))),
  y + s * (-158 + 64 * Math.sin(armAngle(point))),
]

type HerdBoyProps = {
  /** Under the buffalo's middle. */
  x: number
  y: number
  s?: number
  walk?: number
  moving?: number
  point?: number
  t?: number
}

/** A boy on a water buffalo, who points up to the left as `point` goes from 0 to 1. */
function HerdBoy({ x, y, s = 1, walk = 0, moving = 1, point = 0, t = 0 }: HerdBoyProps) {
  const swing = 10 * moving * Math.sin(3.4 * walk)
  // The hand is computed by the same function that Line uses for the start of the pointing line.
  // The two meet only while Line passes the position and the scale of 1.05 with which ScrollWorld
  // draws the boy.
  const [handX, handY] = herdTip(0, 0, 1, point)
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(s)})`} strokeLinecap="round">
      {[-70, -40, 52, 80].map((lx, i) => (
        <path key={lx} d={path`M${lx} -60 L${lx + (i % 2 ? -swing : swing)} 0`} {...pen("#4c5450", 13)} />
      ))}
      <path
        d={path`M104 -98 Q${126 + 6 * Math.sin(2 * t)} -70 ${118 + 8 * Math.sin(2 * t)} -44`}
        {...pen("#4c5450", 4)}
      />
      <path
        d="M-96 -96 Q-92 -126 -50 -126 Q20 -122 70 -128 Q112 -126 116 -92 Q116 -56 80 -52 Q0 -46 -70 -54 Q-98 -62 -96 -96 Z"
        fill="#5d6662"
      />
      <path
        d="M-92 -116 Q-120 -120 -134 -98 Q-148 -76 -144 -66 Q-136 -56 -122 -64 Q-104 -72 -92 -74 Z"
        fill="#5d6662"
      />
      <path
        d="M-122 -110 Q-118 -136 -84 -134 Q-106 -126 -112 -108 Z M-128 -104 Q-140 -128 -112 -142 Q-124 -122 -118 -106 Z"
        fill="#cfc8b6"
      />
      <circle cx={-128} cy={-84} r={3} fill="#1f2422" />
      <path d="M-6 -118 L-14 -82 M10 -118 L14 -84" {...pen("#e2c6a6", 8)} />
      <path d="M-18 -116 Q-18 -158 -10 -168 Q2 -174 14 -168 Q22 -156 20 -116 Z" fill="#7ea0b5" />
      <circle cy={-184} r={13} fill="#efd9c0" />
      <path d="M-36 -186 Q-14 -194 0 -206 Q14 -194 36 -186 Q0 -178 -36 -186 Z" {...pen("#9c8650", 2)} fill="#c8ad6e" />
      <path d={path`M6 -158 L${handX} ${handY}`} {...pen("#7ea0b5", 9)} />
      <circle cx={f1(handX)} cy={f1(handY)} r={5} fill="#e2c6a6" />
    </g>
  )
}

type MistBandsProps = {
  k: string
  t: number
  /** Each is [centre x, centre y, width, drift per second]. */
  items: (readonly [x: number, y: number, width: number, drift: number])[]
  opacity: number
}

/** Their softness is a gradient's: a blur this wide would cost more than the whole picture. */
function MistBands({ k, t, items, opacity }: MistBandsProps) {
  return (
    <g opacity={f3(opacity)}>
      <radialGradient id={`${k}mist`}>
        <stop offset={0} stopColor={MIST} />
        <stop offset={0.45} stopColor={MIST} stopOpacity={0.8} />
        <stop offset={1} stopColor={MIST} stopOpacity={0} />
      </radialGradient>
      {items.map(([x, y, width, drift], i) => (
        <ellipse key={i} {...oval(x + drift * t, y, width, 0.16 * width)} fill={`url(#${k}mist)`} />
      ))}
    </g>
  )
}

/** What a scene sets on the scroll: the weather, the village and the figures. */
type ScrollState = {
  rain?: number
  clear?: number
  village?: number
  bloom?: number
  lights?: number
  flagGlow?: number
  flagText?: string
  /** Without one there is no herd boy; likewise `travelerX`. */
  boyX?: number
  boyMoving?: number
  point?: number
  travelerX?: number
  walk?: number
  moving?: number
  bow?: number
  lift?: number
  look?: number
}

type ScrollWorldProps = { k: string; t: number; view: number; viewAt: (t: number) => number; st: ScrollState }

function ScrollWorld({ k, t, view, viewAt, st }: ScrollWorldProps) {
  const { rain = 0.6, clear = 0, village = 0 } = st
  // A layer moves against the camera by its share of the way, which gives the depth. At a view of
  // 1650 the far hills have moved by 165 pixels, the far bank by 742.5 and the near bank by all
  // 1650.
  const along = (share: number, children: ReactNode) => (
    <g transform={path`translate(${-view * share} 0)`}>{children}</g>
  )
  // The order is from back to front. Mist lies between the village and the far bank, so it veils
  // the one and not the other. Mist and ripples stand outside the moving layers: the bands drift
  // on the screen, and Ripples accounts for the camera by itself, through viewAt.
  return (
    <g>
      <MistSky k={k} clear={clear} />
      {along(FAR, <FarHills {...{ k, t, st }} />)}
      <MistBands
        k={k}
        t={t}
        items={[
          [200, 600, 520, 9],
          [900, 560, 640, -6],
          [1500, 640, 520, 7],
          [600, 700, 700, -4],
        ]}
        opacity={0.75 * (1 - 0.5 * village)}
      />
      {along(MID, <FarBank k={k} />)}
      {along(1, <RiverAndBank k={k} t={t} />)}
      <Ripples t={t} view={viewAt} y0={WATER_TOP + 10} y1={WATER_BOT - 8} n={30} amount={rain} />
      {along(
        1,
        <>
          {NEAR_WILLOWS.map(([x, h, flip], i) => (
            <WillowTree key={x} {...{ x, h, flip, t }} y={BANK + 10} seed={`qm-w${i + 1}`} />
          ))}
          {st.boyX !== undefined && (
            <HerdBoy x={st.boyX} y={BANK + 4} s={1.05} walk={t} moving={st.boyMoving ?? 0} point={st.point} t={t} />
          )}
          {st.travelerX !== undefined && (
            <Traveler
              x={st.travelerX}
              y={BANK + 4}
              s={1.02}
              walk={st.walk ?? t}
              moving={st.moving ?? 0}
              bow={st.bow}
              lift={st.lift}
              look={st.look}
            />
          )}
        </>,
      )}
    </g>
  )
}

/**
 * The world's x on the near bank, also used as the key, so no two may be equal. The seed comes
 * from the place in the list, so reordering the entries gives the trees each other's shapes.
 */
const NEAR_WILLOWS: [x: number, h: number, flip: number][] = [
  [3380, 560, 1],
  [4420, 520, -1],
  [2480, 540, 1],
  [1480, 500, -1],
  [420, 540, 1],
]

/**
 * Computed once when the module loads, since the outlines do not change with time. The x values
 * count in the far layer's own measure, of which the camera shows roughly 165 to 2306 during the
 * poem, well within the two lines.
 */
const FAR_LINES = /* @__PURE__ */ [
  hillLine({
    seed: "qm-far-a",
    base: 560,
    amp: 230,
    x0: -400,
    x1: 3400,
    freq: 0.9,
    step: 20,
    peaks: [
      [300, 0.9, 260],
      [1300, 1, 220],
    ],
  }),
  hillLine({ seed: "qm-far-b", base: 610, amp: 170, x0: -400, x1: 3400, freq: 1.4, step: 20 }),
]

/**
 * The x values also serve as React keys and must differ from each other. All are measured in the
 * far layer, like VILLAGE_X, which lies between these houses.
 */
const HOUSES = [
  { x: 250, y: 640, w: 120, h: 80 },
  { x: 360, y: 650, w: 150, h: 92, flip: true },
  { x: 520, y: 636, w: 110, h: 74 },
  { x: 610, y: 652, w: 130, h: 84, flip: true },
]
const ORCHARD = [
  { x: 220, y: 660, s: 0.7, seed: "v1" },
  { x: 470, y: 664, s: 0.8, seed: "v2" },
  { x: 700, y: 666, s: 0.7, seed: "v3" },
  { x: 330, y: 668, s: 0.55, seed: "v4" },
]

/** Two lines of hills, and the village that the mist hides. */
function FarHills({ k, t, st }: { k: string; t: number; st: ScrollState }) {
  const { village = 0, bloom = 0, lights = 0, flagGlow = 0, flagText } = st
  return (
    <>
      <InkHills k={k} id="fa" pts={FAR_LINES[0]} base={560} color={CELADON} depth={220} opacity={0.75} haze={0.15} />
      <InkHills
        k={k}
        id="fb"
        pts={FAR_LINES[1]}
        base={610}
        color={hexMix(CELADON, CELADON_DEEP, 0.4)}
        depth={200}
        opacity={0.8}
      />
      <g opacity={f3(0.18 + 0.82 * village)}>
        {HOUSES.map(house => (
          <House key={house.x} {...house} lights={lights} />
        ))}
        {ORCHARD.map(tree => (
          <ApricotTree key={tree.seed} {...tree} bloom={bloom} t={t} />
        ))}
        <WineFlag x={590} y={650} s={0.62} t={t} text={flagText} glow={flagGlow} />
      </g>
    </>
  )
}

/**
 * Counted in the middle layer, where the whole journey shows about 742 to 3657; the line reaches
 * beyond that at both ends.
 */
const FAR_BANK = /* @__PURE__ */ hillLine({
  seed: "qm-mid",
  base: 700,
  amp: 150,
  x0: -200,
  x1: 4500,
  freq: 1.1,
  step: 18,
  peaks: [[1900, 0.8, 200]],
})

function FarBank({ k }: { k: string }) {
  return (
    <>
      <InkHills
        k={k}
        id="ma"
        pts={FAR_BANK}
        base={700}
        color={hexMix(CELADON_DEEP, WILLOW_DEEP, 0.3)}
        depth={60}
        opacity={0.7}
      />
      <g opacity={0.55}>
        {range(56).map(i => (
          <ellipse
            key={i}
            {...oval(
              -200 + 85 * i + 40 * hash(i + 40),
              700 - 14 * hash(i + 80),
              22 + 20 * hash(i),
              12 + 8 * hash(i + 9),
            )}
            fill={hexMix(CELADON_DEEP, WILLOW_DEEP, hash(i + 3))}
          />
        ))}
      </g>
    </>
  )
}

/** An area that reaches from an uneven upper edge to below the frame. */
const shoreOf = (y: (i: number) => number) =>
  `${through([[-200, y(0)], ...range(60).map(i => [-200 + 100 * i, y(i)]), [5800, H + 20], [-200, H + 20]])} Z`

/**
 * The sine of whole steps of 1.7 radians looks irregular enough for an edge. The shape ends at
 * 5800, just beyond 5780, the rightmost world point that the camera shows at the start of the
 * first line.
 */
const TOWPATH = /* @__PURE__ */ shoreOf(i => WATER_BOT - 6 + 5 * Math.sin(1.7 * i))
const NEAR_BANK = /* @__PURE__ */ shoreOf(i => BANK + 4 + 4 * Math.sin(2.3 * i))

function RiverAndBank({ k, t }: { k: string; t: number }) {
  return (
    <>
      <WaterBand k={k} x0={-200} x1={6000} y0={WATER_TOP} y1={WATER_BOT} />
      <Boat x={4050 - 6 * t} y={770} s={0.8} t={t} />
      <path d={TOWPATH} fill="#dfe3cf" />
      <path d={NEAR_BANK} fill="#cfd5b8" />
      <path d={`M-200 ${BANK} H5800`} {...pen("#b9b394", 3)} strokeDasharray="40 14" />
      <Sprouts x0={-200} x1={6000} y={BANK + 30} grow={0.9} seed="qm-bank" n={260} h={22} />
      <ApricotTree x={3950} y={BANK - 10} s={1.25} bloom={0.75} seed="qm-a1" t={t} />
      <ApricotTree x={2780} y={BANK - 6} s={1.05} bloom={0.7} seed="qm-a2" t={t} />
    </>
  )
}
// end of kit

/** The words at which the traveller stops to ask. */
const ASKING = "借问"

/** What the scene knows of its line: `beatT` is the moment that matters in it. */
type Reading = ReturnType<typeof readingOf>

/**
 * Expects the scene's first sentence to be the line of the poem itself: its characters give the
 * times of writing, and its end closes the line. Words in later sentences are found through `at`,
 * which searches the whole scene.
 */
function readingOf(props: SceneInput) {
  const { t, dur, end, chars, at } = cues(props)
  const segment = clamp(Math.round(num(props, "lineIndex")), 0, 3)
  const count = poemOf(props).lines[segment]?.length ?? 0
  const times = chars(0)
  // The beat is held to the characters that the line has, so a beat of 6 in a line of five means
  // its last character. If the narration gives no times, the beat is put at 1 s.
  const beatT = times[clamp(Math.round(num(props, "beat")), 0, Math.max(0, count - 1))] ?? 1
  const lastT = times[count - 1] ?? beatT + 1
  const lineEnd = end(0, lastT + 0.4)
  const [words, wordCues] = [list(props, "tags"), list(props, "tagCues")]
  // A label without a cue word has no time and is not drawn. One whose cue word does not occur in
  // the narration appears at the beat. The cue may differ from the label: with the cue 雨纷纷 the
  // slip 纷纷 comes with 雨.
  const tags = words.map((text, i) => ({ text, at: wordCues[i] ? at(wordCues[i], beatT) : undefined }))
  return { t, dur, at, segment, count, times, beatT, lastT, lineEnd, tags }
}

function Line(props: SceneInput) {
  const reading = readingOf(props)
  const { t, dur, segment, count, times, beatT, lastT, lineEnd } = reading
  // Ids of masks, filters and gradients hold for the whole page, so the scene's seed goes into the
  // prefix of all of them.
  const k = `qs${props.seed}`
  const [from, to] = SEGMENTS[segment]
  // In the first three lines the camera moves for the whole scene and reaches the very x at which
  // the next line starts. In the last it comes to rest 0.6 s after the line has been read, and
  // holds still for whatever is said after it.
  const panTime = segment === 3 ? Math.max(1, lineEnd + 0.6) : dur
  // A function and not just a number, because a ripple needs the camera's position at the moment
  // of its birth. Before 0 and after panTime the camera stays at its end points.
  const viewAt = (second: number) => mix(from, to, panOf(second / panTime))
  const view = viewAt(t)
  const st = stateOf(props, reading)
  // World positions turned into screen positions, for things that are drawn outside the moving
  // layers. Where a figure is absent the result means nothing, and it is not used: the first
  // stretch uses neither, the second only the traveller's.
  const [travelerX, boyX] = [(st.travelerX ?? 0) - view, (st.boyX ?? 0) - view]
  const villageX = VILLAGE_X - view * FAR
  const asked = segment === 2 ? sm((t - beatT + 0.1) / 0.4) : 0
  return (
    <SceneRoot opacity={1}>
      <Svg>
        <WriteDefs k={k} />
        <ScrollWorld {...{ k, t, view, viewAt, st }} />
        {segment === 3 && (st.point ?? 0) > 0.05 && (
          <PointingLine
            from={herdTip(boyX, BANK + 4, 1.05, st.point ?? 0)}
            to={[villageX, 600]}
            p={out3((t - beatT - 0.1) / 1.1)}
          />
        )}
        {asked > 0 && (
          <text
            x={f1(travelerX - 70)}
            y={f1(BANK - 300 - 10 * Math.sin(3 * t))}
            {...lettering(BRUSH_FONT, 96, SEAL)}
            opacity={f3(asked)}
          >
            ？
          </text>
        )}
        <Rain t={t} amount={st.rain} />
        {(st.clear ?? 0) > 0 && (
          <g opacity={f3(st.clear ?? 0)}>
            <Birds t={t} x0={-60} y0={190} speed={55} s={1.2} />
          </g>
        )}
        {reading.tags.map(({ text, at }, j) => {
          if (at === undefined) return null
          const { x, y, target } = tagPlace(segment, j, travelerX, boyX, villageX)
          const bar = j ? APRICOT_DEEP : WILLOW_DEEP
          return <PaperTag key={j} {...{ x, y, text, bar }} to={target} p={(t - at + 0.05) / 0.4} />
        })}
        <PoemPanel
          {...{ k, t, props, times }}
          cur={segment}
          showPy={segment === 3 ? 1 - sm((t - lineEnd - 1.2) / 0.6) : 1}
        />
        {segment === 3 && (
          <Seal
            cx={COLS.lines[3] - 6}
            cy={COLS.top + count * COLS.step + 60}
            size={64}
            chars={list(props, "seal")}
            p={(t - lastT - 0.5) / 0.5}
          />
        )}
      </Svg>
    </SceneRoot>
  )
}

/** Weather, figures and village in each stretch of the scroll. */
function stateOf(props: SceneInput, reading: Reading): ScrollState {
  const { t, dur, at, segment, times, beatT, lastT, tags } = reading
  // The rain starts to thicken 0.3 s before the beat and is at its densest 0.5 s after it.
  if (segment === 0) return { rain: mix(0.3, 0.95, sm((t - beatT + 0.3) / 0.8)) }
  if (segment === 1) {
    const sad = sm((t - beatT + 0.1) / 0.6)
    // He walks from 3050 to 2700 while the camera goes from 3160 to 2200. On the screen he
    // therefore comes in from beyond the left edge, at -110, and ends at 500, although he is
    // walking to the left.
    const travelerX = mix(TRAVELER_X[1], TRAVELER_X[2] + LAST_STEPS, clamp(t / dur))
    return { rain: 0.75, travelerX, walk: t, moving: 1 - 0.55 * sad, bow: 0.8 * sad }
  }
  if (segment === 2) {
    const stopT = at(ASKING, times[0] ?? 0.4)
    const stopped = sm((t - stopT + 0.2) / 0.5)
    // The clock of his legs stops at the same moment as his way ends, 0.3 s after he begins to
    // ask. The 60 units from 2700, where the second line left him, to 2640 are spread over exactly
    // this time.
    const walk = Math.min(t, stopT + 0.3)
    return {
      rain: 0.75,
      travelerX: mix(TRAVELER_X[2] + LAST_STEPS, TRAVELER_X[2], clamp(walk / (stopT + 0.3))),
      walk,
      moving: 1 - stopped,
      bow: 0.5 * (1 - stopped),
      lift: sm((t - stopT) / 0.5),
      look: sm((t - beatT + 0.2) / 0.5),
      boyX: BOY_X - 120 + 120 * clamp(t / dur),
      boyMoving: 1,
    }
  }
  const stepping = sm(t / 2.2)
  // The second label's cue decides when the village appears. Without one it is the sixth
  // character, where 杏 stands in the default poem, and in a shorter line the last.
  const villageT = tags[1]?.at ?? times[5] ?? lastT
  const clearCue = txt(props, "clearCue")
  // Infinity stands for a moment that never comes, both for an empty cue and for one that is not
  // in the narration. The easings that start from it stay at 0, and the rain goes on.
  const clearT = clearCue ? at(clearCue, Number.POSITIVE_INFINITY) : Number.POSITIVE_INFINITY
  // The rain first halves as the village comes out, from 0.8 to 0.4. The cue for clearing then
  // takes away 85% of what is left, down to 0.06, which is 12 streaks out of 200.
  const easing = mix(0.8, 0.4, sm((t - villageT) / 1.5))
  return {
    rain: easing * (1 - 0.85 * sm((t - clearT + 0.2) / 1.2)),
    clear: sm((t - clearT + 0.2) / 1.5),
    travelerX: mix(TRAVELER_X[2], TRAVELER_X[3], stepping),
    walk: t,
    moving: 1 - stepping,
    lift: 0.6 * (1 - stepping),
    look: 1,
    boyX: BOY_X,
    point: sm((t - beatT + 0.25) / 0.6),
    village: sm((t - villageT + 0.3) / 1.2),
    bloom: sm((t - villageT) / 1.6),
    lights: sm((t - villageT - 0.6) / 1.2),
    flagGlow: sm((t - villageT - 0.2) / 0.8) * (1 - sm((t - villageT - 3) / 1.5)),
    flagText: txt(props, "flagText"),
  }
}

/** Where the `j`-th label stands, and what it points at. */
function tagPlace(segment: number, j: number, travelerX: number, boyX: number, villageX: number) {
  // In the first stretch the slip and its target stand still on the screen. In the others they are
  // given from a figure or the village, so the slip travels along with what it names.
  const place = (x: number, y: number, target: Point) => ({ x, y, target })
  if (segment === 0) return place(380, 520, [520, 760])
  if (segment === 1) return place(travelerX + 40, 470, [travelerX + 10, BANK - 250])
  if (segment === 2) return place(travelerX - 40, 420, [travelerX - 50, BANK - 190])
  if (j === 0) return place(boyX + 160, 520, [boyX - 10, BANK - 200])
  return place(villageX + 170, 450, [villageX + 20, 590])
}

/** From the boy's hand in a bow to the village, as far as `p`. */
function PointingLine({ from, to, p }: { from: Point; to: Point; p: number }) {
  // The control point lies 120 above the higher of the two ends. With the raised hand at about 700
  // and the village at 600 it is at 480, and the middle of the curve passes at about 565.
  const control: Point = [(from[0] + to[0]) / 2, Math.min(from[1], to[1]) - 120]
  const points = range(31).map(j => {
    // The 31 points are spread over the part of the curve up to `p`, so the line grows out of the
    // hand and its drawn part keeps its shape. At 0 they all lie on the hand.
    const u = (p * j) / 30
    return [0, 1].map(axis => (1 - u) ** 2 * from[axis] + 2 * u * (1 - u) * control[axis] + u ** 2 * to[axis])
  })
  return <path d={through(points)} {...pen(SEAL, 4, 0.75)} strokeDasharray="12 12" strokeLinecap="round" />
}
