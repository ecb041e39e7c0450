// 像素舞台：像素图案逐格点亮，升到阶梯天际线上方，标题随后出现；适合游戏文化与轻松的开场。
// title 主标题、subtitle 底部说明、icon 像素图案（star、heart、arrow）、language 说明语言、palette 配色。
import { clamp, type SceneInput, useScene } from "@quenlomir/scene"

export const meta = {
  title: "像素舞台",
  category: "故事插画",
  aesthetic: "像素",
  techniques: ["逐格显影", "阶梯地平线", "有限色块"],
  bestFor: ["游戏文化", "轻量故事", "创意开场"],
  notFor: ["真实影像", "复杂数据"],
  slots: ["language", "title", "subtitle", "icon", "palette"],
  params: {
    language: {
      label: "语言",
      type: "select",
      options: [
        { value: "zh", label: "中文" },
        { value: "en", label: "English" },
      ],
      help: "留空跟随这一幕的文字",
    },
    title: { label: "主标题", type: "text", default: "新的旅程", maxLength: 16, help: "建议不超过 10 字" },
    subtitle: { label: "底部说明", type: "text", default: "从第一格开始", maxLength: 25 },
    icon: {
      label: "像素图案",
      type: "select",
      default: "star",
      options: [
        { value: "star", label: "星星" },
        { value: "heart", label: "爱心" },
        { value: "arrow", label: "箭头" },
      ],
    },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "arcade", label: "街机夜" },
        { value: "dusk", label: "薄暮" },
        { value: "citrus", label: "柑橘" },
        { value: "frost", label: "冰蓝" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "arcade", name: "街机夜", background: "#10192B", accent: "#F7CD67", text: "#F4F0E5", muted: "#91A7B8" },
    { id: "dusk", name: "薄暮", background: "#2C213C", accent: "#F48B82", text: "#FFF0DB", muted: "#B6A7C2" },
    { id: "citrus", name: "柑橘", background: "#F6E9C8", accent: "#DC6A38", text: "#38353B", muted: "#8B7B70" },
    { id: "frost", name: "冰蓝", background: "#DCEEF3", accent: "#387BA7", text: "#203A52", muted: "#678A9B" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

export default function PixelStage(input: SceneInput) {
  const { frame, durationInFrames, aspect, sentences, params, fonts } = input
  const { t, box, reveal } = useScene(input)
  const { width: W, height: H } = box
  const theme = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  const own = ownWords(input)
  // Chinese scenes fall back to the default and English ones to its translation; in other
  // languages own gives an empty string, so a blank title stays blank.
  const title = clipped(params.title, 16, own(meta.params.title.default, "New journey"))
  const subtitle = clipped(params.subtitle, 25, own(meta.params.subtitle.default, "It starts with one tile"))
  const shape = shapes.find(({ id }) => id === params.icon) ?? shapes[0]

  const last = sentences.length - 1
  // Three cues: the icon, the skyline and the text. Without sentences they start at 0, 0.52 and
  // 1.04 seconds. With fewer than three sentences the spare cues share the last one, 0.48 seconds
  // apart: a single sentence gives offsets 0, 0.48 and 0.96.
  const [show, rise, copy] = [0, 1, 2].map(beat => {
    if (last < 0) return clamp((t - beat * 0.52) / 0.6)
    return reveal(Math.min(beat, last), { offset: Math.max(0, beat - last) * 0.48, seconds: 0.6 })
  })

  const wide = aspect === "landscape"
  const art = wide
    ? { left: 0.49 * W, top: 0.05 * H, width: 0.46 * W, height: 0.85 * H }
    : { left: 0.08 * W, top: 0.05 * H, width: 0.84 * W, height: 0.54 * H }
  const block = wide
    ? { left: 0.06 * W, top: 0.26 * H, width: 0.39 * W }
    : { left: 0.08 * W, top: 0.64 * H, width: 0.84 * W }

  // A long title becomes smaller rather than push the subtitle out of the box.
  const labelSize = clamp(0.021 * W, 17, 24)
  const subtitleSize = clamp(0.028 * W, 21, 31)
  const subtitleLines = linesOf(measured(subtitle), block.width / subtitleSize)
  // The subtitle is measured first because the title gets only the height it leaves. 77 is the sum
  // of the fixed pixels in the column below, margins 22, 24 and 23 and the bar's 8; change it
  // along with them, or the title is fitted to the wrong height.
  const room = H - block.top - labelSize * 1.2 - 77 - subtitleLines * subtitleSize * 1.35
  const titleLargest = wide ? clamp(W / 10, 38, 83) : clamp(W / 7, 38, 68)
  const titleSize = fittingSize(title, titleLargest, block.width, room, 1.16)

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: fonts.text,
        opacity: clamp((durationInFrames - frame) / 9),
      }}
    >
      <div style={{ position: "absolute", left: box.left, top: box.top, width: W, height: H }}>
        <Stage rows={shape.rows} show={show} rise={rise} theme={theme} style={{ position: "absolute", ...art }} />
        <div style={{ ...WRAP, position: "absolute", ...block }}>
          <div
            style={{
              fontSize: labelSize,
              fontWeight: 900,
              lineHeight: 1.2,
              letterSpacing: "0.18em",
              color: theme.accent,
            }}
          >
            {own("第 01 关", "LEVEL 01")}
          </div>
          <div
            style={{
              marginTop: 22,
              fontSize: titleSize,
              fontWeight: 900,
              lineHeight: 1.16,
              letterSpacing: "-0.055em",
              opacity: copy,
              transform: `translateY(${(1 - copy) * 26}px)`,
            }}
          >
            {breakable(title, block.width / titleSize)}
          </div>
          <div
            style={{
              width: Math.min(120, 0.18 * W),
              height: 8,
              marginTop: 24,
              background: theme.accent,
              transform: `scaleX(${copy})`,
              transformOrigin: "left",
            }}
          />
          <div style={{ marginTop: 23, fontSize: subtitleSize, lineHeight: 1.35, color: theme.muted, opacity: copy }}>
            {breakable(subtitle, block.width / subtitleSize)}
          </div>
        </div>
      </div>
    </div>
  )
}

/**
 * Seven rows of nine cells, with 1 for lit; the first shape serves for an unknown icon. The fade
 * in Stage ends at 58 with a span of 9, so only the first 50 lit cells reach full strength; the
 * heart, the fullest, has 45.
 */
const shapes = [
  {
    id: "star",
    rows: ["000010000", "000111000", "111111111", "011111110", "001111100", "011101110", "110000011"],
  },
  {
    id: "heart",
    rows: ["011000110", "111101111", "111111111", "111111111", "011111110", "001111100", "000111000"],
  },
  {
    id: "arrow",
    rows: ["000010000", "000111000", "001111100", "011111110", "111111111", "000111000", "000111000"],
  },
]

type StageProps = {
  rows: string[]
  show: number
  rise: number
  theme: SceneInput["theme"]
  style: { position: "absolute"; left: number; top: number; width: number; height: number }
}

function Stage({ rows, show, rise, theme, style }: StageProps) {
  const { accent, text, muted } = theme
  // Cells are numbered in reading order, and that number k sets when each one lights: it starts
  // once 58 * show passes k and has its full share 9 later. At show 0.5 the front is at 29, so
  // cells up to 20 have it, 21 to 28 a part, and the rest are dark.
  const cells = rows.flatMap((row, y) => [...row].flatMap((lit, x) => (lit === "1" ? { x, y } : [])))
  return (
    <svg viewBox="0 0 900 900" shapeRendering="crispEdges" style={style}>
      <rect x={110} y={90} width={680} height={680} fill={muted} opacity={0.09} />
      {[0, 1, 2, 3, 4, 5].map(i => (
        <rect key={i} x={110} y={189 + 93 * i} width={680} height={2} fill={muted} opacity={0.14} />
      ))}
      {[0, 1, 2, 3, 4, 5, 6].map(i => {
        // The heights end at 53, 74 and 95 in turn. Taking y from 770, the foot of the panel,
        // makes the steps grow upward from a fixed base.
        const height = 53 + (i % 3) * 21 * rise
        const place = { x: 145 + 89 * i, y: 770 - height }
        return <rect key={i} {...place} width={68} height={height} fill={muted} opacity={0.2 + 0.025 * i} />
      })}
      <rect x={208} y={664} width={484 * rise} height={18} fill={accent} opacity={0.7} />
      {cells.map(({ x, y }, k) => (
        <rect
          key={k}
          x={233 + 48 * x}
          y={195 + 48 * y - (1 - rise) * 65}
          width={43}
          height={43}
          fill={k % 5 ? accent : text}
          opacity={show * clamp((58 * show - k) / 9)}
        />
      ))}
      <rect x={140} y={786.5} width={620} height={7} fill={accent} opacity={rise} />
      <rect x={726} y={128} width={19} height={19} fill={accent} opacity={show} />
      <rect x={754} y={156} width={11} height={11} fill={text} opacity={show} />
    </svg>
  )
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Arrays and objects are searched at any depth; numbers, booleans and null have no values to list
 * and add nothing.
 */
const textsIn = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsIn)

/** Frequent in other languages that are written with Latin letters, and hardly ever English. */
const ELSEWHERE = new Set(
  `le la les des du et une est dans pour sur der die das und ist ein eine den von mit für auf nicht el los las del que es
una con por para il che di della sono per o os da uma não em het een van zijn dit och att som av är`.split(/\s/),
)
const ENGLISH = new Set(
  "the and of to is are a in it for with was on that we you our your at by from how what".split(" "),
)

/**
 * What a template says of its own is Chinese, English, or left out, as `language` says or as most of what the scene
 * shows and speaks. A Japanese or Korean text holds Han characters too.
 */
function languageOf({ params, sentences }: SceneInput): "zh" | "en" | "other" {
  if (params.language === "zh" || params.language === "en") return params.language
  // Params that look like a name, such as star or a lower-case hex colour, must not sway the
  // count; sentences are taken as they are.
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const latin = count(/\p{sc=Latn}+/gu)
  // Latin and the other scripts count by runs of letters, Han by single characters. Each kana or
  // Hangul counts five, so that Han characters do not turn Japanese into Chinese: 今日は晴れ has 3 Han
  // against 2 * 5 = 10 and comes out as other.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // A tie goes to Chinese, and so does a scene without letters, where every count is 0.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  // Listed words and accented letters are weighed against common English words, and a tie stays
  // English: "New journey" scores 0 to 0, while "die Reise beginnt" scores 1 to 0 and becomes
  // other.
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

/**
 * The two-string form yields an empty string when the scene is neither Chinese nor English; the
 * three-value form takes any type and makes the caller supply that case.
 */
type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}

/** Letters, digits and blanks: three take the place of one Han character, for which the limits are made. */
const NARROW = /[ -\u052f\u1e00-\u1fff\u2019]/

/** The trimmed text within its limit, ending after a whole word; the fallback when there is none. */
function clipped(value: unknown, length: number, fallback: string): string {
  // A year is often given as a number.
  const text = typeof value === "string" || Number.isFinite(value) ? String(value).trim() : ""
  let kept = ""
  let thirds = 0
  for (const character of text) {
    // The budget is in thirds of a Han character: a limit of 16 allows 48, so 16 Han or 48 Latin
    // letters. thirds keeps its excess past the limit, so no later character slips in and kept
    // stays a prefix of text, as the slice below needs.
    thirds += NARROW.test(character) ? 1 : 3
    if (thirds <= 3 * length) kept += character
  }
  // Text that fits, or that is cut after a wide character, goes back without an ellipsis; empty
  // text gives the fallback.
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  // A cut inside a word drops the piece: limit 2 keeps "New jo" of "New journey", which ends as
  // "New…". A single word longer than the limit would leave nothing, so there the piece stays.
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  return `${words.replace(/[\s,.:;-]+$/, "")}…`
}
// end of kit

const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const last = words.at(-1) ?? ""
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    // An opening bracket or quote starts a word and takes in what follows, so 旅程（一） parts into 旅程
    // and （一）. Blanks join the word before them.
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || isCounted || /[\p{Ps}\p{Pi}]$/u.test(last)
    if (words.length && joins) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/** The text as it is when a line holds it, or else with places to break it between words. */
const breakable = (text: string, ems = 0) =>
  emsOf(text) <= ems ? text : wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

/** The size, or the largest one below it at which the text fits with its words whole. */
function fittingSize(text: string, largest: number, width: number, height: number, lineHeight: number): number {
  const words = measured(text)
  let size = largest
  // Word widths are in ems and do not depend on size; only the line's capacity, width / size,
  // does. Each step takes off 2% until the text fits or the size is down to about 40%, where it
  // stops even if the text is still too tall. Words of 3 and 3 ems, largest 80, width 400, height
  // 180 and line height 1.16 take two steps, to about 76.8.
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

const measured = (text: string) => wordsOf(text).map(emsOf)

function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    // No line can hold this word, and Infinity makes fittingSize go on shrinking instead of
    // breaking it.
    if (word > ems) return Number.POSITIVE_INFINITY
    // Lines are filled in order: 3, 3 and 2 at 5 ems give two lines, since 3 + 2 just fits. Empty
    // text still counts as one.
    if (used + word > ems) {
      lines++
      used = 0
    }
    used += word
  }
  return lines
}

/** A little more than the boldest type takes, in ems. */
const emsOf = (text: string) => [...text].reduce((sum, character) => sum + widthOf(character), 0)

/**
 * The order of the tests matters: I, J, M and W must be met before the general test for capitals,
 * which would give them 0.78. "Will" comes to 1 + 3 * 0.33 = 1.99.
 */
function widthOf(character: string): number {
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
