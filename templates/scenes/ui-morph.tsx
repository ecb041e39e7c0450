// 界面形变：抽象窗口里的一块内容从“变化前”变成“变化后”，小图表随之画出；适合讲产品流程与状态转变，不是真实软件。
// heading 标题、from 变化前、to 变化后、language 说明语言、palette 配色。
import { ease, lerp, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * More than a description: the component reads the Chinese defaults and the themes from here. Each
 * palette value needs a theme with the same id, and the maxLength figures match the limits given
 * to clipped.
 */
export const meta = {
  title: "界面形变",
  category: "关系",
  aesthetic: "界面形变",
  techniques: ["布局插值", "状态交接"],
  bestFor: ["抽象产品流程", "界面状态转变", "功能概念演示"],
  notFor: ["真实软件操作教程", "可点击交互"],
  slots: ["language", "heading", "from", "to", "palette"],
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
    heading: { label: "标题", type: "text", default: "灵感开始成形", maxLength: 17 },
    from: { label: "变化前", type: "text", default: "片段草稿", maxLength: 10 },
    to: { label: "变化后", type: "text", default: "清晰视图", maxLength: 10 },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "ink", label: "墨蓝" },
        { value: "linen", label: "亚麻" },
        { value: "mint", label: "薄荷夜" },
        { value: "berry", label: "莓紫" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "ink", name: "墨蓝", background: "#0D1C2B", accent: "#80D8E4", text: "#F5F9FB", muted: "#94A9BA" },
    { id: "linen", name: "亚麻", background: "#F2ECE2", accent: "#DB7451", text: "#292F36", muted: "#81878B" },
    { id: "mint", name: "薄荷夜", background: "#162F2C", accent: "#A6EEC0", text: "#F2F9ED", muted: "#9FB9AE" },
    { id: "berry", name: "莓紫", background: "#2B2036", accent: "#E6A8F3", text: "#FBF4FC", muted: "#B8A8C1" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

/**
 * Turns the time into one number, morph, and hands it to Screen, which derives its whole drawing
 * from it. The heading and the caption below the window do not change with it.
 */
export default function UiMorph(input: SceneInput) {
  const { aspect, sentences, params, fonts } = input
  const { t, box, fadeOut } = useScene(input)
  const { width: W, height: H } = box
  // An empty or unknown palette finds no theme here and falls back to the one set for the
  // production.
  const theme = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  const own = ownWords(input)
  // The fallback is the Chinese default, its English counterpart, or an empty string for other
  // languages, so a foreign scene gets no heading it did not ask for.
  const heading = clipped(params.heading, 17, own(meta.params.heading.default, "An idea forms"))
  const from = clipped(params.from, 10, own(meta.params.from.default, "Rough"))
  const to = clipped(params.to, 10, own(meta.params.to.default, "Clear"))

  // The change starts with the first sentence and runs for 1.9; without narration it starts at 0.
  // With a start of 0.5 and t at 1.45, ease receives 0.5.
  const morph = ease((t - (sentences[0]?.start ?? 0)) / 1.9)
  // Line widths and type are drawn for a box of 1000 by 660 and scaled by the tighter side: a box
  // of 1500 by 825 gives 1.25, not 1.5.
  const unit = Math.min(W / 1000, H / 660)
  const small = Math.max(17 * unit, 19)
  // The heading may take 22% of the height because the window begins at 25%; more would run into
  // it.
  const headingSize = fittingSize(heading, Math.min(69 * unit, W / 8), W, H * 0.22, 1.1)

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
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
        <Screen
          from={from}
          to={to}
          own={own}
          morph={morph}
          width={W}
          height={H}
          unit={unit}
          small={small}
          theme={theme}
        />
        <div
          style={{
            position: "absolute",
            top: 0.87 * H,
            width: W,
            fontSize: Math.max(18 * unit, 19),
            lineHeight: 1.4,
            textAlign: aspect === "portrait" ? "center" : "left",
            color: theme.muted,
          }}
        >
          {from} <span style={{ color: theme.accent }}>→</span> {to}
          {own("\u3000·\u3000视频示意动画", "\u3000·\u3000UI concept animation")}
        </div>
      </div>
    </div>
  )
}

/**
 * The width and height are those of the content box and also form the viewBox, so one drawing unit
 * is one pixel. In morph 0 stands for the first layout and 1 for the second.
 */
type ScreenProps = {
  from: string
  to: string
  own: OwnWords
  morph: number
  width: number
  height: number
  unit: number
  small: number
  theme: SceneInput["theme"]
}

/** The window; what is in it goes from one layout to the other. */
function Screen({ from, to, own, morph, width: W, height: H, unit, small, theme }: ScreenProps) {
  const { accent, text, muted } = theme
  const frame = { x: 0.08 * W, y: 0.25 * H, width: 0.84 * W, height: 0.59 * H }
  // The smaller of the two shares wins: a window of 1000 by 500 gives 55 from its height rather
  // than 80 from its width.
  const pad = Math.min(0.08 * frame.width, 0.11 * frame.height)
  const x = frame.x + pad
  // The content starts 1.65 pads down because the title bar takes the first 0.9. Taking 2.2 pads
  // off the height leaves 0.55 of a pad free at the bottom.
  const y = frame.y + 1.65 * pad
  const width = frame.width - 2 * pad
  const height = frame.height - 2.2 * pad

  // A large block in the middle becomes a slim centred bar near the top. Halfway it covers 0.25 to
  // 0.45 of the height, so it has just cleared the chart, which begins at 0.45 and fades in
  // meanwhile.
  const bar = {
    x: lerp(x, x + 0.1 * width, morph),
    y: lerp(y + 0.36 * height, y + 0.14 * height, morph),
    width: lerp(width, 0.8 * width, morph),
    height: lerp(0.29 * height, 0.11 * height, morph),
  }
  // The four bars stand on the bottom of this area: each one's offset and height add up to 1, as
  // in 0.72 + 0.28 for the first and 0.33 + 0.67 for the last.
  const chart = { y: y + 0.45 * height, height: 0.39 * height }
  // The polyline is given a length of 1, so a dash as long as morph draws that share of the curve.
  // The gap of 2 exceeds the whole length and keeps a second dash from showing.
  const line = CURVE.map(([across, down]) => `${x + across * width},${chart.y + down * chart.height}`).join(" ")
  // Both labels use the same place and size, so that one fades into the other as their opacities
  // add up to 1.
  const label = { x, y: y + 0.2 * small, fontSize: 1.25 * small, fontWeight: 800 }

  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ position: "absolute", inset: 0, width: W, height: H }}>
      <rect {...frame} rx={24 * unit} fill={text} fillOpacity={0.055} />
      <rect {...frame} rx={24 * unit} fill="none" stroke={muted} strokeOpacity={0.65} strokeWidth={2 * unit} />
      <rect
        x={frame.x}
        y={frame.y + 0.9 * pad - unit}
        width={frame.width}
        height={2 * unit}
        fill={muted}
        opacity={0.4}
      />
      {[0, 1, 2].map(i => (
        <circle
          key={i}
          cx={frame.x + pad * (0.65 + 0.48 * i)}
          cy={frame.y + 0.46 * pad}
          r={5 * unit}
          fill={i ? muted : accent}
          opacity={0.7}
        />
      ))}
      <text
        x={frame.x + frame.width - 0.5 * pad}
        y={frame.y + 0.55 * pad}
        textAnchor="end"
        fontSize={0.75 * small}
        fill={muted}
      >
        {own("动态研究 / 01", "MOTION STUDY / 01")}
      </text>

      <text {...label} fill={text} opacity={1 - morph}>
        {from}
      </text>
      <text {...label} fill={accent} opacity={morph}>
        {to}
      </text>

      <rect
        {...bar}
        rx={0.28 * bar.height}
        fill={accent}
        fillOpacity={0.15 + 0.25 * morph}
        stroke={accent}
        strokeWidth={2 * unit}
      />
      <rect
        x={bar.x + 0.06 * bar.width}
        y={bar.y + 0.4 * bar.height}
        width={bar.width * (0.58 - 0.2 * morph)}
        height={Math.max(3 * unit, 0.16 * bar.height)}
        rx={3 * unit}
        fill={accent}
      />

      {[0, 1, 2].map(i => (
        <rect
          key={i}
          x={x + 0.18 * i * width}
          y={y + height * (0.78 + 0.055 * i)}
          width={0.12 * width}
          height={Math.max(3 * unit, 0.025 * height)}
          rx={3 * unit}
          fill={muted}
          opacity={1 - morph}
        />
      ))}

      {morph > 0 && (
        <g opacity={morph}>
          {[0.18, 0.39, 0.61, 0.8].map((across, i) => (
            <rect
              key={i}
              x={x + (across - 0.0425) * width}
              y={chart.y + chart.height * (0.72 - 0.13 * i)}
              width={0.085 * width}
              height={chart.height * (0.28 + 0.13 * i)}
              rx={5 * unit}
              fill={accent}
              opacity={0.16 + 0.09 * i}
            />
          ))}
          <polyline
            points={line}
            pathLength={1}
            strokeDasharray={`${morph} 2`}
            fill="none"
            stroke={accent}
            strokeWidth={5 * unit}
            strokeLinecap="round"
            strokeLinejoin="round"
          />
        </g>
      )}
    </svg>
  )
}

/**
 * Pairs of across and down, as fractions of the chart. Down grows towards the bottom, so the last
 * point at 0.12 is the highest. The inner points lie at or close to the middles of the bars drawn
 * in Screen; moving one calls for moving the other.
 */
const CURVE = [
  [0, 0.82],
  [0.19, 0.63],
  [0.39, 0.71],
  [0.61, 0.24],
  [0.8, 0.43],
  [1, 0.12],
]

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Collects strings at any depth, so the entries of a list count towards the language as well.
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
  // An explicit choice ends the search; any other value, including an empty one, leaves the
  // decision to the text.
  if (params.language === "zh" || params.language === "en") return params.language
  // Parameters that look like names are dropped, so a palette such as "mint" does not count as
  // English. Sentences are taken whole.
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  // Latin is counted in runs, roughly words, but Han in single characters. "Plan 图" is one against
  // one, and the tie goes to Chinese below.
  const latin = count(/\p{sc=Latn}+/gu)
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  // The double negative selects letters of the remaining scripts, such as Cyrillic or Arabic,
  // again in runs.
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  // "El mapa de la ciudad" has two listed words, el and la, and no English one, so it is other. An
  // accented letter is enough to count a word as foreign.
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

function ownWords(input: SceneInput): OwnWords {
  // The language is settled once here; the returned function only picks, so it can be called for
  // many texts without scanning the scene again.
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}

/** Letters, digits and blanks: three take the place of one Han character, for which the limits are made. */
const NARROW = /[ -\u052f\u1e00-\u1fff\u2019]/

/** The trimmed text within its limit, ending after a whole word; the fallback when there is none. */
function clipped(value: unknown, length: number, fallback: string): string {
  // A year is often given as a number.
  const text = typeof value === "string" || Number.isFinite(value) ? String(value).trim() : ""
  // The count goes on growing after the limit, so a narrow character behind a wide one that no
  // longer fitted cannot slip in, and kept is always a beginning of the text. A limit of 10 means
  // 30 thirds: 10 Han characters or 30 letters.
  let kept = ""
  let thirds = 0
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    if (thirds <= 3 * length) kept += character
  }
  // Text that fits is returned as it is, and empty text gives way to the fallback. A cut after a
  // wide character gets no ellipsis and needs no search for a word's end.
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  // Looks at the first character left out. If it continues a word, the piece of that word already
  // kept must go; if it is a blank, the last word is whole.
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  // "Collecting scattered notes again here" is cut at 30 after "aga", which is removed. A single
  // word longer than the limit would leave nothing, so then the cut piece is kept.
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  // Trailing blanks and punctuation go first, giving "Collecting scattered notes…" without a space
  // before the ellipsis.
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
    // A single character after a Chinese numeral joins it, so a number and its measure word are
    // not parted at a line end.
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || isCounted || /[\p{Ps}\p{Pi}]$/u.test(last)
    // The first segment opens an entry whatever it is, as there is no word before it to join.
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
  // Widths are in ems and do not depend on the size, so they are measured once before the loop.
  const words = measured(text)
  let size = largest
  // A word of 8 ems in a width of 400 does not fit at 60, since only 6.7 ems do; the size falls in
  // steps of 2% to about 49. Shrinking ends near 40% of the largest size, and the wrapping style
  // then has to break the word.
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

const measured = (text: string) => wordsOf(text).map(emsOf)

function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    // An infinite count makes any height too small, which is how fittingSize is driven on until
    // the widest word fits on a line.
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
 * The order of the tests matters: I, J, M and W are caught before the general case for capitals.
 * "Will" is 1 + 3 × 0.33 = 1.99 ems.
 */
function widthOf(character: string): number {
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
