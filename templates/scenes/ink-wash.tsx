// 水墨远山：三层山影从左晕开，日轮与薄雾随后浮现，一旁落下标题、短句与朱印；适合诗意转场与故事收束。
// title 标题、verse 短句、seal 印章字、language 说明语言、palette 配色。
import { clamp, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * InkWash reads its palettes and fallback texts from here, so the ids in `themes` must match the
 * option values of `palette`. The limits 12, 30 and 2 are repeated as plain numbers in its calls
 * to `clipped`; change them in both places.
 */
export const meta = {
  title: "水墨远山",
  category: "故事插画",
  aesthetic: "水墨",
  techniques: ["分层墨晕", "确定性笔触", "朱印点题"],
  bestFor: ["诗意转场", "文化叙述", "故事收束"],
  notFor: ["精确地图", "密集列表"],
  slots: ["language", "title", "verse", "seal", "palette"],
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
    title: { label: "竖排标题", type: "text", default: "山外有山", maxLength: 12 },
    verse: { label: "横排短句", type: "text", default: "云从远处来，路向心中开。", maxLength: 30 },
    seal: { label: "印章字", type: "text", default: "远", maxLength: 2, help: "一至两字落款" },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "rice", label: "宣纸" },
        { value: "indigo", label: "靛夜" },
        { value: "tea", label: "茶烟" },
        { value: "plum", label: "梅雾" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "rice", name: "宣纸", background: "#F3EFE3", accent: "#B24E3F", text: "#293837", muted: "#87918A" },
    { id: "indigo", name: "靛夜", background: "#182B36", accent: "#D2A36B", text: "#EAE8DA", muted: "#8FA4A6" },
    { id: "tea", name: "茶烟", background: "#E4E8D9", accent: "#8C5B43", text: "#35443E", muted: "#859184" },
    { id: "plum", name: "梅雾", background: "#EEE1E2", accent: "#A24966", text: "#40363E", muted: "#9F8B93" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

export default function InkWash(input: SceneInput) {
  const { frame, fps, aspect, sentences, params } = input
  const { reveal, fadeOut } = useScene(input)
  // A palette that is empty or matches no id falls back to the theme that comes with the scene.
  const theme = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  const own = ownWords(input)
  const title = clipped(params.title, 12, own(meta.params.title.default, "Far hills"))
  const verse = clipped(params.verse, 30, own(meta.params.verse.default, "Clouds drift in from far away."))
  const seal = clipped(params.seal, 2, own(meta.params.seal.default, ""))

  // The `Math.max` keeps a frame rate of 0 from causing a division by zero.
  const t = frame / Math.max(1, fps)
  const last = sentences.length - 1
  // Hills, mist and text enter in that order. Without sentences they start 0.48 s apart and take
  // 0.7 s, so at t = 0.83 the mist is at 0.35 / 0.7 = 0.5. With sentences, each phase is tied to
  // the one of its own index; phases beyond the last share that one with growing offsets. A single
  // sentence gives the offsets 0, 0.5 and 1.
  const [mountains, mist, text] = [0, 1, 2].map(phase => {
    if (last < 0) return clamp((t - phase * 0.48) / 0.7)
    return reveal(Math.min(phase, last), { offset: Math.max(0, phase - last) * 0.5, seconds: 0.7 })
  })

  const { left, top, right, bottom } = input.layout.content
  const w = right - left
  const h = bottom - top
  const wide = aspect === "landscape"
  const art = wide
    ? { left: left + 0.24 * w, top: top + 0.08 * h, width: 0.76 * w, height: 0.83 * h }
    : { left: left + 0.02 * w, top: top + 0.2 * h, width: 0.96 * w, height: 0.65 * h }
  const block = wide
    ? { left: left + 0.06 * w, top: top + 0.13 * h, width: 0.27 * w }
    : { left: left + 0.08 * w, top: top + 0.02 * h, width: 0.84 * w }

  const kickerSize = clamp(0.02 * w, 16, 23)
  // Texts that are wider than their limit in Han characters take no more room than those would.
  const longestWord = Math.max(1, ...(title.match(/[!-\u052f]+/g) ?? []).map(emsOf))
  // Up to 12 ems the title keeps its full size; at 24 it shrinks to 0.5 ** 0.6, about 0.66 of it.
  // The second limit fits the longest unbroken word into the block: ten letters are 6 ems, so a
  // block 270 wide allows at most 270 / 7.2 = 37.5. An empty title yields Infinity in the
  // division, which `Math.min` turns into 1.
  const titleSize = Math.min(
    (wide ? clamp(w / 15, 39, 77) : clamp(w / 7, 39, 64)) * Math.min(1, (12 / emsOf(title)) ** 0.6),
    block.width / (1.2 * longestWord),
  )
  const verseSize = clamp(0.027 * w, 20, 29) * Math.min(1, (30 / emsOf(verse)) ** 0.3)
  // The picture keeps its proportions in the middle of its box.
  const scale = Math.min(art.width / 1000, art.height / 720)
  const picture = {
    left: art.left + (art.width - 1000 * scale) / 2,
    top: art.top + (art.height - 720 * scale) / 2,
    scale,
  }
  // `textEnd` estimates the lower end of the text block from its line counts. The fixed margins,
  // rule and seal of the markup add up to 137, which the 162 covers with 25 to spare; raise it
  // when those grow. It is a function because `block.width` may change between its two uses.
  if (!wide) {
    // Long texts stay beside the sun and above the hills, which make room where they must.
    const textEnd = () =>
      block.top +
      kickerSize * 1.2 +
      Math.ceil((emsOf(title) * 1.08 * titleSize) / block.width) * titleSize * 1.2 +
      Math.ceil((emsOf(verse) * verseSize) / block.width) * verseSize * 1.45 +
      162
    // The sun's centre is at 780 and its halo grows to a radius of 72 + 17 = 89, so its left edge
    // reaches 691; 680 leaves a small gap.
    const sunLeft = picture.left + 680 * scale
    // The widths are those of title and verse set on one line, before any wrapping.
    const isLong = block.left + Math.max(emsOf(title) * 1.08 * titleSize, emsOf(verse) * verseSize) > sunLeft
    // Text that ends above the sun may run past it, so the block narrows only when it is both too
    // wide and too low. This must come before the next step, since a narrower block has more lines
    // and ends lower.
    if (isLong && textEnd() > picture.top + 60 * scale) block.width = sunLeft - block.left
    // Moves the whole picture down until the text ends no lower than 280 units into it, above the
    // highest ridge. With scale 0.96 and text ending 400 below the picture's top, the shift is 400
    // - 268.8 = 131.2. The upper bound is the room under the art box, 0.15 of the height, so the
    // picture stays inside the content area.
    picture.top += clamp(textEnd() - picture.top - 280 * scale, 0, bottom - art.top - art.height)
  }

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: "Noto Serif CJK SC, Songti SC, serif",
        opacity: fadeOut(9),
        willChange: "opacity",
      }}
    >
      <Landscape id={`iw${input.seed}`} mountains={mountains} mist={mist} theme={theme} place={picture} />
      <div style={{ ...WRAP, position: "absolute", ...block, opacity: text }}>
        <div style={{ fontSize: kickerSize, lineHeight: 1.2, letterSpacing: "0.22em", color: theme.accent }}>
          {own("水墨 / 01", "INK / 01")}
        </div>
        <div
          style={{
            marginTop: 22,
            fontSize: titleSize,
            fontWeight: 800,
            lineHeight: 1.2,
            letterSpacing: "0.08em",
          }}
        >
          {breakable(title)}
        </div>
        <div style={{ width: Math.min(73, 0.13 * w), height: 2, marginTop: 24, background: theme.accent }} />
        <div style={{ marginTop: 22, fontSize: verseSize, lineHeight: 1.45, color: theme.muted }}>
          {breakable(verse)}
        </div>
        {seal && (
          <div
            style={{
              boxSizing: "border-box",
              display: "grid",
              placeItems: "center",
              height: 42,
              marginTop: 25,
              border: `2px solid ${theme.accent}`,
              color: theme.accent,
              fontSize: [...seal].length > 1 ? 18 : 23,
              fontWeight: 700,
              lineHeight: 1,
              ...(NARROW.test(seal) ? WORD_SEAL : HAN_SEAL),
            }}
          >
            {seal}
          </div>
        )}
      </div>
    </div>
  )
}

/** Two characters stand one above the other; a word makes the seal wider. */
const HAN_SEAL = { width: 42, writingMode: "vertical-rl", textOrientation: "upright" } as const
/**
 * A limit of two Han characters admits six narrow ones, so the width follows the word. The minimum
 * of 42 equals the seal's height and keeps short words from making it narrower than a square.
 */
const WORD_SEAL = { width: "max-content", minWidth: 42, padding: "0 7px" } as const

type LandscapeProps = {
  /**
   * Prefix for the ids of filter, gradient and mask. `url(#…)` looks these up in the whole
   * document, so two landscapes on one page need different prefixes.
   */
  id: string
  /**
   * The share of the width that is uncovered, from the left; 1 shows the hills whole.
   */
  mountains: number
  mist: number
  theme: SceneInput["theme"]
  /**
   * Position in pixels, and pixels per unit of the 1000 by 720 drawing.
   */
  place: { left: number; top: number; scale: number }
}

/**
 * Three sheets, one above the other. Blurs are slow, so the sheets that have them never change: they are uncovered and
 * faded in as a whole.
 */
function Landscape({ id, mountains, mist, theme, place }: LandscapeProps) {
  const { background, accent, text, muted } = theme
  const { left, top, scale } = place
  const [width, height] = [1000 * scale, 720 * scale]
  // All three sheets share this size and the same viewBox, so their coordinates agree. The svg of
  // the hills keeps it inside its narrower wrapper, so that uncovering crops the hills and doesn't
  // squeeze them.
  const sheet = { position: "absolute", left: 0, top: 0, width, height } as const
  // The filter is defined in the sheet of the hills but the mist uses it too, so that sheet has to
  // stay in the document.
  const blurred = `url(#${id}-wash)`
  // The wash runs dry at its sides, also at the one that moves.
  const dry = "linear-gradient(90deg, transparent, #000000 14%, #000000 86%, transparent)"
  // Later sheets cover earlier ones: sun, hills, mist. The mask is measured on the wrapper's
  // current width, so at `mountains` = 0.5 the 500 visible units fade out over their last 70. The
  // specks come from remainders instead of random numbers: number 8 is at x = 1139 % 1000 = 139
  // and y = 1719 % 720 = 279 in each frame.
  return (
    <div style={{ position: "absolute", left, top, width, height }}>
      <svg viewBox="0 0 1000 720" style={sheet}>
        <g fill={text} opacity={0.045}>
          {Array.from({ length: 82 }, (_, i) => (
            <circle key={i} cx={(137 * i + 43) % 1000} cy={(211 * i + 31) % 720} r={i % 4 ? 1.1 : 2.3} />
          ))}
        </g>
        <circle cx={780} cy={154} r={72 + 17 * mist} fill={accent} opacity={0.13 * mist} />
        <circle cx={780} cy={154} r={58} fill={accent} opacity={0.4 * mist} />
      </svg>
      <div style={{ ...sheet, width: width * mountains, overflow: "hidden", maskImage: dry }}>
        <svg viewBox="0 0 1000 720" style={{ ...sheet, willChange: "transform" }}>
          <defs>
            <filter id={`${id}-wash`} x="-20%" y="-60%" width="140%" height="220%">
              <feGaussianBlur stdDeviation={14} />
            </filter>
            <linearGradient id={`${id}-foot`} x2={0} y2={1}>
              <stop offset={0.72} stopColor="#FFFFFF" />
              <stop offset={0.98} stopColor="#FFFFFF" stopOpacity={0} />
            </linearGradient>
            <mask id={`${id}-dry`} maskUnits="userSpaceOnUse" x={0} y={0} width={1000} height={720}>
              <rect width={1000} height={720} fill={`url(#${id}-foot)`} />
            </mask>
          </defs>
          <g mask={`url(#${id}-dry)`}>
            {[0, 1, 2].map(k => {
              // The ranges go from back to front, lower and stronger each time. Wash, body and
              // contour of one range share the salt `k + 1`; with different salts their outlines
              // would no longer run together.
              const color = k === 2 ? text : muted
              return (
                <g key={k}>
                  <path
                    d={ridge(365 + 108 * k, 40 + 13 * k, k + 1)}
                    fill={color}
                    opacity={0.11 + 0.08 * k}
                    filter={blurred}
                  />
                  <path d={ridge(374 + 108 * k, 38 + 13 * k, k + 1)} fill={color} opacity={0.12 + 0.1 * k} />
                  <path
                    d={ridge(380 + 108 * k, 41 + 12 * k, k + 1)}
                    fill="none"
                    stroke={text}
                    strokeWidth={k === 2 ? 5 : 3}
                    strokeLinecap="round"
                    opacity={0.15 + 0.09 * k}
                  />
                </g>
              )
            })}
            {Array.from({ length: 24 }, (_, i) => (
              <path
                key={i}
                d={`M${(79 * i) % 1000} ${450 + ((47 * i) % 225)}q${15 + 5 * (i % 7)} ${-9 - 5 * (i % 5)} ${36 + 8 * (i % 4)} ${-8 - 8 * (i % 6)}`}
                fill="none"
                stroke={i % 4 ? text : accent}
                strokeWidth={1 + (i % 4)}
                strokeLinecap="round"
                opacity={0.04 + 0.025 * (i % 5)}
              />
            ))}
          </g>
        </svg>
      </div>
      <svg viewBox="0 0 1000 720" style={{ ...sheet, opacity: mist, willChange: "opacity" }}>
        {[0, 1, 2].map(k => (
          <ellipse
            key={k}
            cx={290 + 240 * k}
            cy={530 + 48 * k}
            rx={150 + 30 * k}
            ry={18}
            fill={background}
            opacity={0.3}
            filter={blurred}
          />
        ))}
        <path
          d="M96 678Q465 642 890 676"
          fill="none"
          stroke={accent}
          strokeWidth={3}
          strokeDasharray="6 18"
          opacity={0.48}
        />
      </svg>
    </div>
  )
}

/** The outline of one range: three sines, so that every frame has the same hills. */
function ridge(height: number, sway: number, salt: number): string {
  // The points run from x = 0 to 1025, beyond the right edge of the drawing, so the closing side
  // there stays out of sight.
  const points = Array.from({ length: 42 }, (_, i) => {
    const waves =
      Math.sin(0.31 * i + salt) + 0.34 * Math.sin(0.79 * i + 2 * salt) + 0.12 * Math.sin(1.83 * i + 3 * salt)
    // The waves sum to at most 1.46, which bounds the swing to 1.46 times `sway`. Larger values
    // lie lower: `ridge(365, 40, 1)` starts at 365 + 40 * 1.168 = 411.7.
    return `${25 * i} ${(height + sway * waves).toFixed(1)}`
  })
  // Closes the shape along the bottom at 720, so it can be filled. Height plus full swing should
  // stay below 720, or the outline would cross that line.
  return `M${points.join("L")}L1025 720L0 720Z`
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Collects strings from nested objects and arrays. Null, numbers and booleans contribute nothing.
 */
const textsIn = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsIn)

/** Frequent in other languages that are written with Latin letters, and hardly ever English. */
const ELSEWHERE = new Set(
  `le la les des du et une est dans pour sur der die das und ist ein eine den von mit für auf nicht el los las del que es
una con por para il che di della sono per o os da uma não em het een van zijn dit och att som av är`.split(/\s/),
)
/**
 * Shares no word with `ELSEWHERE`; a word in both would count for both sides and cancel itself
 * out.
 */
const ENGLISH = new Set(
  "the and of to is are a in it for with was on that we you our your at by from how what".split(" "),
)

/**
 * What a template says of its own is Chinese, English, or left out, as `language` says or as most of what the scene
 * shows and speaks. A Japanese or Korean text holds Han characters too.
 */
function languageOf({ params, sentences }: SceneInput): "zh" | "en" | "other" {
  // An explicit choice wins; any other value leads to the count below.
  if (params.language === "zh" || params.language === "en") return params.language
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  // Patterns need the `g` flag, since without it `match` returns the first hit alone.
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const latin = count(/\p{sc=Latn}+/gu)
  // Han is counted by character, Latin by word. Kana and Hangul weigh five each, so a few of them
  // outvote the Han characters around them: 山の水 gives 2 against 5 and is not taken for Chinese.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // A tie goes to Chinese, and so does a scene without any text, where 0 >= 0.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  // An accented letter also marks a word as foreign. "Le café" scores 2 against 0 and becomes
  // "other", while "The café on the hill" scores 1 against 3 and stays English.
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

/**
 * The language is worked out once here, and the returned function reuses it for each text of the
 * scene.
 */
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
  // `thirds` only grows, so nothing is added once the limit is passed and `kept` is a true
  // beginning of the text. The rest can therefore be found by its length. The loop goes by code
  // point and doesn't split surrogate pairs.
  let kept = ""
  let thirds = 0
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    if (thirds <= 3 * length) kept += character
  }
  // Text that fits, or whose cut falls after a wide character, is returned without an ellipsis.
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  // With a limit of 2, "Far hills" is cut to "Far hi"; the rest starts with a letter, so the
  // broken word is dropped and "Far…" remains.
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  // A single word longer than the limit would leave nothing, so it stays cut in the middle:
  // "Landscape" becomes "Landsc…".
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  return `${words.replace(/[\s,.:;-]+$/, "")}…`
}
// end of kit

const emsOf = (text: string) => [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : 0.6), 0)

/**
 * `keep-all` stops breaks between Han characters, which leaves the marks set by `breakable` as the
 * places to wrap. `anywhere` still splits a word that is too long for its line.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const

/** Lines break between words, also in Chinese; punctuation stays with the word before it. */
function breakable(text: string) {
  const segments = [...new Intl.Segmenter("zh", { granularity: "word" }).segment(text)]
  // The first segment and punctuation get no break mark before them, so a line can't start with a
  // comma through one of these marks.
  return segments.flatMap(({ segment, isWordLike }, i) => (i && isWordLike ? [<wbr key={i} />, segment] : [segment]))
}
