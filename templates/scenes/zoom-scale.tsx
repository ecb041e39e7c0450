// 概念尺度：圆形镜头一边推进一边转动，三层圆环依次点亮，旁边的层级名跟着高亮；适合从整体讲到细节。
// heading 标题、levels 三个层级、language 脚注语言、palette 配色。
import { ease, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The component takes its fallback texts and its colours from this object. The levels list has to
 * hold exactly three entries, as the drawing has three rings and levelsOf rejects any other count.
 */
export const meta = {
  title: "概念尺度",
  category: "语义卡",
  aesthetic: "多尺度",
  techniques: ["镜头推进", "层级高亮"],
  bestFor: ["从整体到细节", "概念层级", "抽象系统讲解"],
  notFor: ["物理比例演示", "真实显微影像"],
  slots: ["language", "heading", "levels", "palette"],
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
    heading: { label: "标题", type: "text", default: "走进一段旋律", maxLength: 17 },
    levels: {
      label: "三个层级",
      type: "list",
      default: ["整首", "段落", "音符"],
      min: 3,
      max: 3,
      maxLength: 8,
      help: "恰好三项，从整体到细节",
    },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "deep", label: "深空" },
        { value: "paper", label: "纸页" },
        { value: "coral", label: "珊瑚" },
        { value: "jade", label: "青玉" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "deep", name: "深空", background: "#101D32", accent: "#9FC8FF", text: "#F3F7FF", muted: "#9DAEC5" },
    { id: "paper", name: "纸页", background: "#F3EFE6", accent: "#DB8051", text: "#252E35", muted: "#777F81" },
    { id: "coral", name: "珊瑚", background: "#38262E", accent: "#F3AA8D", text: "#FFF3EC", muted: "#C5A9AA" },
    { id: "jade", name: "青玉", background: "#0F302E", accent: "#94E8CD", text: "#EFFCF5", muted: "#96B7AD" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

/**
 * One number, phase, goes from 0 to 2 and drives the zoom, the lit ring, the lit name and the
 * pointer, so these stay in step. Lens draws the inside of the circle; the outline, pointer and
 * names are drawn here.
 */
export default function ZoomScale(input: SceneInput) {
  const { aspect, sentences, params, fonts } = input
  const { t, box, fadeOut } = useScene(input)
  const { width: W, height: H } = box
  const theme = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  const { accent, text, muted } = theme
  const own = ownWords(input)
  const heading = clipped(params.heading, 17, own(meta.params.heading.default, "Inside a melody"))
  // The number becomes part of the text, as in "01 / 整首", so the width measurements below include
  // it.
  const levels = levelsOf(params.levels, own).map((level, i) => `0${i + 1} / ${level}`)

  // From the whole at 0 to the detail at 2. A level lights up a little before the lens is there.
  const phase = 2 * ease((t - (sentences[0]?.start ?? 0)) / 2.1)
  // The second level lights up from phase 0.65 and the third from 1.65. The cap keeps the index
  // within the three levels.
  const active = Math.min(2, Math.floor(phase + 0.35))

  const portrait = aspect === "portrait"
  const unit = Math.min(W / 1000, H / 690)
  const small = Math.max(17 * unit, 20)
  // A tall frame centres the lens above the list, others put it to the left of it. The smaller of
  // two limits sets the radius: in the wide layout the rim reaches at most 0.655 of the width,
  // short of the list at 0.72.
  const lens = portrait
    ? { x: 0.5 * W, y: 0.43 * H, radius: Math.min(0.34 * W, 0.23 * H) }
    : { x: 0.38 * W, y: 0.53 * H, radius: Math.min(0.25 * W, 0.29 * H) }
  const list = portrait ? { x: 0.12 * W, y: 0.73 * H, step: 45 * unit } : { x: 0.72 * W, y: 0.33 * H, step: 80 * unit }
  // Slightly outside the drawn outline at 1.08, so the pointer starts clear of the circle.
  const rim = lens.x + 1.1 * lens.radius
  // In a tall frame the pointer comes down along the rim, so the names must end 30 units before
  // it. Otherwise they may run to the edge of the box.
  const room = (portrait ? rim - 30 * unit : W) - list.x
  // The longest name sets one size for the three, so the lit text does not change size from level
  // to level. With a room of 280 and a name of 7 ems the limit is 40.
  const largeSize = Math.min(1.5 * small, ...levels.map(level => room / emsOf(level)))
  // The pointer slides to the level that is lit; in a tall frame it goes round the lens.
  const row = ease((phase - 0.65) / 0.15) + ease((phase - 1.65) / 0.15)
  // The y of a name is its baseline; lifting by 0.36 of the type size aims the pointer at about
  // the middle of the letters.
  const rowY = list.y + row * list.step - 0.36 * largeSize
  // Uses the lit name at its large size, so the line in a tall frame ends just behind the text.
  const rowEnd = list.x + emsOf(levels[active]) * largeSize + 12 * unit
  // In a tall frame there are two points, down the rim to the row and then left to the end of the
  // name. Otherwise one point to the left of the list is enough.
  const pointer = portrait ? `${rim},${rowY} ${rowEnd},${rowY}` : `${list.x - 12 * unit},${rowY}`
  // The rule below the heading lies at 0.14 of the height, so the heading is kept within 0.125.
  const headingSize = fittingSize(heading, Math.min(66 * unit, W / 8), W, H * 0.125, 1.1)

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: text,
        fontFamily: fonts.text,
        opacity: fadeOut(),
      }}
    >
      <div style={{ position: "absolute", left: box.left, top: box.top, width: W, height: H }}>
        <div
          style={{ ...WRAP, position: "relative", zIndex: 1, fontSize: headingSize, fontWeight: 900, lineHeight: 1.1 }}
        >
          {breakable(heading, W / headingSize)}
        </div>
        <Lens {...lens} phase={phase} active={active} unit={unit} theme={theme} />
        <svg
          viewBox={`0 0 ${W} ${H}`}
          style={{ position: "absolute", inset: 0, width: W, height: H, overflow: "visible" }}
        >
          <rect y={0.14 * H} width={W} height={2 * unit} fill={muted} opacity={0.4} />
          <circle
            cx={lens.x}
            cy={lens.y}
            r={1.08 * lens.radius}
            fill="none"
            stroke={muted}
            strokeWidth={2 * unit}
            opacity={0.6}
          />
          <polyline
            points={`${rim},${lens.y} ${pointer}`}
            fill="none"
            stroke={accent}
            strokeWidth={2 * unit}
            opacity={0.55}
          />
          {levels.map((level, i) => {
            // The minimum keeps unlit names from being larger than the lit one when a long name
            // has reduced that size below the small type.
            const look =
              i === active
                ? { fill: accent, fontSize: largeSize, fontWeight: 900 }
                : { fill: text, fontSize: Math.min(small, largeSize), fontWeight: 600, opacity: 0.45 }
            return (
              <text key={i} x={list.x} y={list.y + i * list.step} {...look}>
                {level}
              </text>
            )
          })}
          <text y={H} fontSize={0.8 * small} letterSpacing="0.08em" fill={muted}>
            {own("概念层级 · 非物理比例", "Concept levels · not to scale")}
          </text>
        </svg>
      </div>
    </div>
  )
}

/**
 * The centre and radius are in pixels of the content box. The phase is continuous and moves the
 * picture, while active is a whole number and only picks the ring to emphasise.
 */
type LensProps = {
  x: number
  y: number
  radius: number
  phase: number
  active: number
  unit: number
  theme: SceneInput["theme"]
}

/** What is seen through the lens: three rings and twelve dots that come closer and turn. */
function Lens({ x, y, radius, phase, active, unit, theme: { accent } }: LensProps) {
  // The same 1.08 as the outline drawn by ZoomScale, so the clipped disc ends exactly where that
  // circle runs.
  const edge = 1.08 * radius
  // From 1 to 2.1. At phase 1 the middle ring is at 0.62 × 1.55 = 0.96 of the radius, and at phase
  // 2 the inner one is at 0.67, so the lit ring is within the edge of 1.08 while the ones outside
  // it have left the view. Strokes are divided by this so that they keep their width on screen.
  const zoom = 1 + 0.55 * phase
  return (
    <div
      style={{
        position: "absolute",
        left: x - edge,
        top: y - edge,
        width: 2 * edge,
        height: 2 * edge,
        overflow: "hidden",
        borderRadius: "50%",
        background: `${accent}12`,
      }}
    >
      <svg
        viewBox={`${-edge} ${-edge} ${2 * edge} ${2 * edge}`}
        style={{ display: "block", width: "100%", height: "100%" }}
      >
        <g transform={`rotate(${(0.36 * phase * 180) / Math.PI}) scale(${zoom})`}>
          {[1, 0.62, 0.32].map((share, level) => (
            <circle
              key={level}
              r={share * radius}
              fill={level === 2 ? accent : "none"}
              fillOpacity={0.18}
              stroke={accent}
              strokeWidth={((level === active ? 5 : 2) * unit) / zoom}
              strokeDasharray={level ? `${12 * unit} ${8 * unit}` : undefined}
              opacity={level === active ? 1 : 0.47}
            />
          ))}
          {Array.from({ length: 12 }, (_, i) => {
            // Steps of 30 degrees. The viewBox has its origin in the middle, so the dots and the
            // rings turn and grow about the centre of the lens; the turn ends at 0.72 radians,
            // about 41 degrees.
            const angle = (i * Math.PI) / 6
            // Odd dots lie between the outer and middle rings, even ones between the middle and
            // inner rings, so none starts on a ring.
            const distance = radius * (i % 2 ? 0.76 : 0.44)
            return (
              <circle
                key={i}
                cx={distance * Math.cos(angle)}
                cy={distance * Math.sin(angle)}
                r={((i % 3) + 2) * unit}
                fill={accent}
                opacity={0.55}
              />
            )
          })}
          <circle r={0.09 * radius} fill={accent} />
        </g>
      </svg>
    </div>
  )
}

/**
 * A list of another length is replaced as a whole, while a blank entry among three takes only the
 * default of its own position. The three empty strings keep the length right for other languages,
 * where just the numbers appear.
 */
function levelsOf(value: unknown, own: OwnWords): string[] {
  const defaults = own(meta.params.levels.default, ["Song", "Phrase", "Note"], ["", "", ""])
  return Array.isArray(value) && value.length === 3 ? value.map((level, i) => clipped(level, 8, defaults[i])) : defaults
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * The fallback to an empty object is needed because Object.values throws on null and undefined.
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
  // Only the two offered values are taken at their word, and then the scene's text is not looked
  // at.
  if (params.language === "zh" || params.language === "en") return params.language
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  // The patterns need the g flag, as without it match would return one hit with its details
  // instead of the full list. No hit gives null, hence the 0.
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const latin = count(/\p{sc=Latn}+/gu)
  // "Jazz 入门" has two Han characters against one Latin run and is Chinese. The weight of 5 keeps
  // Japanese, which mixes kana with Han, from passing as Chinese.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  if (han >= latin + others + syllables) return "zh"
  // Reached only when Han has lost. Text mainly in Kana, Hangul or a further script ends here, and
  // what remains is Latin, to be told apart by its words.
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  // "A map of the city" has a, of and the on the English side and none here, so it stays English.
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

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
  // The loop steps by code points, so a character made of two units is kept or left out whole.
  let kept = ""
  let thirds = 0
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    // For a level the limit of 8 means 24 thirds, which is 8 Han characters or 24 letters, or a
    // mixture of both.
    if (thirds <= 3 * length) kept += character
  }
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  // "Individual notes and rests" is cut after "res". The next letter is a t, so the piece is
  // dropped and the result is "Individual notes and…".
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  return `${words.replace(/[\s,.:;-]+$/, "")}…`
}
// end of kit

const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  // The segmenter marks punctuation and blanks as not word-like, which is what attaches them to
  // the word before.
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const last = words.at(-1) ?? ""
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    // The last test looks at the word already there: after an opening bracket or quote the next
    // segment joins it, so the bracket cannot be left alone at a line end.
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
  // Both limits act through one test: a word wider than the line makes the count infinite, and too
  // many lines make the height too large.
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

const measured = (text: string) => wordsOf(text).map(emsOf)

function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    // Needs no check for an empty line, since a word that reaches this test fits on a line by
    // itself. Words of 3, 4 and 5 at 8 ems give two lines.
    if (word > ems) return Number.POSITIVE_INFINITY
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
 * Widths lean to the large side, so a text measured as fitting is unlikely to overflow. Characters
 * above U+2E7F, Han among them, return at once as a full em.
 */
function widthOf(character: string): number {
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
