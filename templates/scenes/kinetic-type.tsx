// 动势大字：一条斜切色带扫过画面，一句短话逐字翻落压在上面，补充语从旁滑入；适合强观点和章节转折。
// headline 主文案、eyebrow 上方标识、tagline 补充语、palette 配色。
import { clamp, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The headline, eyebrow and tagline limits of 12, 24 and 30 stand again in the calls of clipped
 * below. The form and the scene agree only while both are changed together.
 */
export const meta = {
  title: "动势大字",
  category: "文字舞台",
  aesthetic: "动态排版",
  techniques: ["分字错位", "斜切色带", "大字压场"],
  bestFor: ["强观点", "章节转折", "短标语"],
  notFor: ["长段文字", "逐项比较"],
  slots: ["headline", "eyebrow", "tagline", "palette"],
  params: {
    headline: { label: "主文案", type: "text", default: "向前一步", maxLength: 12, help: "建议不超过 8 字" },
    eyebrow: { label: "上方标识", type: "text", default: "下一步", maxLength: 24 },
    tagline: { label: "补充语", type: "text", default: "改变，从此刻开始。", maxLength: 30 },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "signal", label: "信号红" },
        { value: "cobalt", label: "钴蓝" },
        { value: "lime", label: "荧绿" },
        { value: "cream", label: "奶油" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "signal", name: "信号红", background: "#151C24", accent: "#F06454", text: "#F5F2E9", muted: "#9AA9B1" },
    { id: "cobalt", name: "钴蓝", background: "#E7ECF0", accent: "#3158A4", text: "#182839", muted: "#6C7D89" },
    { id: "lime", name: "荧绿", background: "#202521", accent: "#C4E75D", text: "#F3F1DB", muted: "#A6B3A3" },
    { id: "cream", name: "奶油", background: "#F4E7D1", accent: "#D65A39", text: "#2D3030", muted: "#837971" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

export default function KineticType(input: SceneInput) {
  const { aspect, sentences, params, fonts } = input
  const { t, box, reveal, fadeOut } = useScene(input)
  const { width: w, height: h } = box
  const theme = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  // One choice of language serves all three texts. For a language other than Chinese or English
  // the fallback is empty, so an unfilled slot shows nothing.
  const own = ownWords(input)
  const headline = clipped(params.headline, 12, own(meta.params.headline.default, "Move on"))
  const eyebrow = clipped(params.eyebrow, 24, own(meta.params.eyebrow.default, "THE NEXT MOVE"))
  const tagline = clipped(params.tagline, 30, own(meta.params.tagline.default, "Change starts right now."))
  const wide = aspect === "landscape"

  const last = sentences.length - 1
  // Band, headline and tagline come in this order, one sentence each. Missing sentences are made
  // up for by offsets on the last one: a single sentence gives 0, 0.46 and 0.92. With no sentences
  // the starts are 0, 0.48 and 0.96 on the clock.
  const [bar, text, footer] = [0, 1, 2].map(beat => {
    if (last < 0) return clamp((t - beat * 0.48) / 0.6)
    return reveal(Math.min(beat, last), { offset: Math.max(0, beat - last) * 0.46, seconds: 0.6 })
  })

  // Holds left, top, width and fontSize, and is spread straight into the headline's style, so its
  // keys must remain valid style names.
  const head = headlinePlace(headline, w, h, wide)
  // A label that needs a second line becomes small enough for two.
  const eyebrowEms = emsOf(eyebrow) + 0.18 * eyebrow.length
  // The least size of 0.03 of the height lets two lines of 1.2 end at 0.08 + 0.072 = 0.152, above
  // the rule at 0.16. The 0.18 per letter added to the ems is the letter spacing in the style.
  const eyebrowSize = Math.min(clamp(0.02 * w, 17, 27), Math.max(0.03 * h, (0.74 * w) / eyebrowEms))
  const taglineSize = clamp(0.027 * w, 21, 32)

  // The band comes before the headline in the markup and is therefore painted beneath it. Its
  // progress also draws the accent part of the rule at the top. The band slides in from the right
  // by 0.95 of the width while its slant stays fixed, and headlinePlace reckons with its final
  // position.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: fonts.text,
        opacity: fadeOut(9),
      }}
    >
      <div style={{ position: "absolute", left: box.left, top: box.top, width: w, height: h }}>
        <div
          style={{
            position: "absolute",
            left: -0.12 * w,
            top: 0.45 * h,
            width: 1.23 * w,
            height: 0.23 * h,
            background: theme.accent,
            opacity: 0.93 * bar,
            transform: `translateX(${(1 - bar) * 0.95 * w}px) skewY(-8deg)`,
          }}
        />
        <div
          style={{
            position: "absolute",
            left: 0.06 * w,
            top: 0.08 * h,
            width: 0.74 * w,
            fontSize: eyebrowSize,
            fontWeight: 800,
            lineHeight: 1.2,
            letterSpacing: "0.18em",
            color: theme.accent,
          }}
        >
          {eyebrow}
        </div>
        <div style={{ position: "absolute", left: 0.06 * w, top: 0.16 * h, width: 0.88 * w, height: 4 }}>
          <div style={{ position: "absolute", inset: 0, background: theme.muted, opacity: 0.35 }} />
          <div style={{ position: "absolute", inset: 0, width: 0.88 * w * bar, background: theme.accent }} />
        </div>
        <div
          style={{
            position: "absolute",
            ...head,
            fontWeight: 950,
            lineHeight: 1.1,
            letterSpacing: "-0.075em",
            textWrap: "balance",
            textShadow: `4px 5px 0 ${theme.background}`,
          }}
        >
          <Tumbling text={headline} progress={text} />
        </div>
        <div
          style={{
            ...WRAP,
            position: "absolute",
            left: 0.07 * w,
            top: (wide ? 0.8 : 0.78) * h,
            width: 0.82 * w,
            paddingTop: 0.02 * h,
            fontSize: taglineSize,
            fontWeight: 650,
            lineHeight: 1.4,
            color: theme.muted,
            opacity: footer,
            transform: `translateX(${(1 - footer) * 34}px)`,
          }}
        >
          {breakable(tagline, (0.82 * w) / taglineSize)}
        </div>
      </div>
      <div
        style={{
          position: "absolute",
          right: box.left + 0.07 * w,
          top: box.top + 0.08 * h,
          fontSize: clamp(0.017 * w, 17, 23),
          lineHeight: 1.2,
          letterSpacing: "0.12em",
          color: theme.muted,
        }}
      >
        01 / 03
      </div>
    </div>
  )
}

/** A headline that would run into the band moves up, and then becomes smaller. */
function headlinePlace(text: string, w: number, h: number, wide: boolean) {
  const ems = emsOf(text)
  // The top here is only the preferred one; the result may be higher, but not lower.
  const [left, top, width] = wide ? [0.07 * w, 0.3 * h, 0.83 * w] : [0.06 * w, 0.29 * h, 0.88 * w]
  // Letters stand close.
  const words = wordsOf(text).map(word => emsOf(word) - 0.07 * word.length)
  // Gives the lowest top at which a headline of this size still ends above the band. A word wider
  // than the line makes the lines infinite and the result minus infinity, which the loop below
  // treats as too large a size.
  const highest = (size: number) => {
    const lines = linesOf(words, width / size)
    const whole = size * words.reduce((sum, word) => sum + word, 0)
    // With several lines the longest is not known, so it is taken as an average line plus the
    // widest word, and at most the full width.
    const right = left + Math.min(width, lines > 1 ? whole / lines + size * Math.max(...words) : whole)
    // The skew turns the band about its centre, at -0.12 + 1.23 / 2 = 0.495 of the width, where
    // its upper edge stays at 0.45 of the height. To the right the edge rises by about 0.14 pixels
    // per pixel, so the right end of the text is the critical one. These numbers must follow the
    // band's style.
    const bandTop = 0.45 * h - Math.tan((8 * Math.PI) / 180) * (right - 0.495 * w)
    return bandTop - (1.1 * lines + 0.08) * size
  }
  // Starts from a size at which the text about fills one line, within fixed bounds. Four Han
  // characters in a wide box of 1600 would get 1600 / 7, which is cut to 137.
  let fontSize = wide ? clamp(w / Math.max(7, 1.05 * ems), 42, 137) : clamp(w / Math.max(5, 0.95 * ems), 42, 90)
  // 0.19 of the height is the highest place allowed, just below the rule at 0.16. The size shrinks
  // only while even that place would not keep the text off the band, and no further than about 24.
  while (fontSize > 24 && highest(fontSize) < 0.19 * h) fontSize *= 0.98
  // In a box of 1600 by 900, four Han characters at 137 end near x = 622, where the band's edge is
  // at about 429. Less 1.18 * 137 this gives a top of about 267, slightly above the preferred 270.
  return { left, top: clamp(highest(fontSize), 0.19 * h, top), width, fontSize }
}

/** Character by character from above and below in turn; lines break between words. */
function Tumbling({ text, progress }: { text: string; progress: number }) {
  // Counted by code point, as the spread below does, so that index stays under count.
  const count = [...text].length
  let index = 0
  // Each word is an inline block so that a line cannot break between its characters, which are
  // separate blocks themselves. Blanks belong to the end of a word and would vanish there without
  // whiteSpace "pre".
  return wordsOf(text).map((word, k) => (
    <span key={k} style={{ display: "inline-block", whiteSpace: "pre", verticalAlign: "middle" }}>
      {[...word].map(character => {
        // Runs on across the words, so the delay and the alternation follow the whole headline. It
        // relies on the nested maps running in order.
        const i = index++
        // Each character takes 1 / 1.45 of the progress, and later ones start later. Of four, the
        // first runs from 0 to 0.69 and the last from about 0.23 to 0.92. As i stays below count,
        // all are at rest by progress 1.
        const q = clamp(1.45 * progress - (0.45 * i) / count)
        // Even characters come from below, turned to the left, and odd ones from above, turned to
        // the right.
        const side = i % 2 ? 1 : -1
        return (
          <span
            key={i}
            style={{
              display: "inline-block",
              opacity: q,
              transform: `translateY(${(1 - q) * (i % 2 ? -50 : 58)}px) rotate(${(1 - q) * 8 * side}deg)`,
            }}
          >
            {character}
          </span>
        )
      })}
    </span>
  ))
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Takes values only, at any depth, so the keys of params do not affect the language.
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
  // Any other value of language does not settle the matter, and the text is counted instead.
  if (params.language === "zh" || params.language === "en") return params.language
  // Spoken sentences count along with the slots, so a scene with empty slots still follows its
  // narration.
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const latin = count(/\p{sc=Latn}+/gu)
  // A Han character weighs as much as a whole Latin word, and a kana or Hangul syllable five times
  // that.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // "向前 Go" has two Han characters against one Latin word and is Chinese. Equality is enough,
  // which also covers a scene without text.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  // Foreign words must outnumber the common English ones; otherwise Latin text is English.
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  // The cast is needed because the overloads promise a type that this lookup by key cannot prove.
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
  // Goes by code point, so a cut cannot split a surrogate pair.
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    if (thirds <= 3 * length) kept += character
  }
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  // Tells whether the cut fell inside a word. If the rest begins with a blank or a mark, the last
  // word is complete and stays.
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  // Trailing blanks and marks go first, so that no comma stands before the ellipsis.
  return `${words.replace(/[\s,.:;-]+$/, "")}…`
}
// end of kit

const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
/**
 * Matches a segment that is nothing but the particle; the same character inside a longer word is
 * left alone.
 */
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || /[\p{Ps}\p{Pi}]$/u.test(words.at(-1) ?? "")
    // Text that begins with a closing mark has no word before it, so the mark becomes the first
    // word.
    if (words.length && joins) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/** The text as it is when a line holds it, or else with places to break it between words. */
const breakable = (text: string, ems = 0) =>
  emsOf(text) <= ems ? text : wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

function linesOf(words: number[], ems: number): number {
  // Counts from 1, so an empty text still takes one line.
  let lines = 1
  let used = 0
  for (const word of words) {
    if (word > ems) return Number.POSITIVE_INFINITY
    // Fills each line as far as it goes: words of 2, 2 and 3 ems in a line of 4 make two lines.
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

function widthOf(character: string): number {
  // Han characters and full-width marks take one em, so the narrower classes below concern only
  // what comes before them in Unicode.
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  // What is left over, such as digits and most small letters, counts as 0.64. "Move" is 1 + 0.64 +
  // 0.64 + 0.64 = 2.92 ems.
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
