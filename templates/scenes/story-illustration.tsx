// 故事插画：绘本的一页，旁白一句句出现在阅读栏里，旁边的种子随着讲到的句子长成小树；适合儿童故事和跟读短文。
// kicker 眉题、title 标题、text 样张正文；素材槽 scene 或 illustration 替换插画。
import { assets, clamp, Media, type SceneAsset, type SceneInput } from "@quenlomir/scene"

/**
 * The text defaults double as the Chinese wording the component passes to own(), so an edit here
 * also changes that fallback.
 */
export const meta = {
  params: {
    kicker: { label: "眉题", type: "text", default: "故事时光" },
    title: { label: "标题", type: "text", default: "一颗种子的旅程" },
    text: {
      label: "样张正文",
      type: "longtext",
      default: "小小的种子，等一阵温柔的风。",
      help: "只在这一幕没有旁白时显示",
    },
  },
}

/**
 * Derives the page, the highlight and the growth of the drawing from the current frame alone and
 * keeps no state of its own between frames.
 */
export default function StoryIllustration(input: SceneInput) {
  const { frame, fps, durationInFrames, aspect, theme, layout, sentences, params } = input
  const slots = assets(input)
  // An audio asset in the scene slot counts as absent, so the illustration slot gets its turn
  // before the drawn seed does.
  const picture = visible(slots.scene) ?? visible(slots.illustration)
  const own = ownWords(input)
  const kicker = filled(params.kicker, own(meta.params.kicker.default, "Story time"))
  const title = filled(params.title, own(meta.params.title.default, "A seed's journey"))
  const sample = filled(params.text, own(meta.params.text.default, "A small seed waits for a gentle wind."))
  const { art, column } = boxesOf(layout.content, aspect)

  // Judged over all sentences, not just the current page, so the page size stays constant and the
  // page numbers hold. In landscape, one sentence of 65 characters puts every sentence on its own
  // page.
  const size = longestOf(sentences.map(({ text }) => text)) > PAGE_LIMIT[aspect] ? 1 : 2
  // The last sentence already begun, which stays active through a pause after it; -1 before the
  // first one starts. Relies on sentences being ordered by start.
  const active = sentences.findLastIndex(({ start }) => start <= frame / fps)
  // With two per page, active 3 gives page 1, first 2 and shown = slice(2, 4). At active -1 the
  // page is held at 0 while slice(0, 0) shows nothing.
  const page = Math.floor(Math.max(0, active) / size)
  const first = page * size
  const shown = sentences.slice(first, Math.min(first + size, active + 1))
  // Includes sentences on this page that have not begun, so the font size does not jump when the
  // second one appears.
  const pageTexts = sentences.length ? sentences.slice(first, first + size).map(({ text }) => text) : [sample]

  const wide = aspect === "landscape"
  // In a landscape column 500 wide the title gets 500 / 11, about 45; from 572 upward the cap of
  // 52 applies.
  const titleSize = Math.min(wide ? 52 : 48, column.width / 11)
  const fontSize = fontSizeOf(
    pageTexts,
    size,
    wide,
    column,
    titleSize,
    linesOf(measured(title), column.width / titleSize),
  )

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: '"Noto Sans CJK SC", "PingFang SC", sans-serif',
        opacity: clamp((durationInFrames - frame) / 10),
      }}
    >
      <div style={{ position: "absolute", ...art, overflow: "hidden", borderRadius: 30 }}>
        {picture ? (
          <Media asset={picture} frame={frame} />
        ) : (
          <Seed grow={sentences.length ? (active + 1) / sentences.length : 0.34} theme={theme} />
        )}
      </div>
      <div style={{ ...WRAP, position: "absolute", ...column }}>
        <div
          style={{
            fontSize: Math.max(17, 0.42 * titleSize),
            fontWeight: 700,
            lineHeight: 1.3,
            letterSpacing: "0.18em",
            color: theme.accent,
          }}
        >
          {kicker}
        </div>
        <div style={{ marginTop: 12, fontSize: titleSize, fontWeight: 750, lineHeight: 1.2 }}>{breakable(title)}</div>
        <div style={{ width: 76, height: 4, margin: "20px 0", background: theme.accent }} />
        <div style={{ display: "flex", flexDirection: "column", gap: 12, lineHeight: LINE }}>
          {sentences.length === 0 && <div style={{ fontSize }}>{breakable(sample)}</div>}
          {shown.map(({ id, text }, i) => {
            // i counts within the page, so first must be added before comparing with active, which
            // counts over the whole scene.
            const focused = first + i === active
            return (
              <div
                key={id}
                style={{
                  padding: PADDING,
                  borderLeft: `4px solid ${focused ? theme.accent : "transparent"}`,
                  borderRadius: 12,
                  background: focused ? `${theme.accent}20` : undefined,
                  fontSize: focused ? fontSize : 0.88 * fontSize,
                  color: focused ? theme.text : theme.muted,
                  opacity: focused ? clamp(input.progress(id)) : 0.68,
                }}
              >
                {breakable(text)}
              </div>
            )
          })}
        </div>
        {sentences.length > size && (
          <div style={{ position: "absolute", right: 0, bottom: 0, fontSize: 18, color: theme.muted }}>
            {`${page + 1} / ${Math.ceil(sentences.length / size)}`}
          </div>
        )}
      </div>
    </div>
  )
}

type Rect = { left: number; top: number; width: number; height: number }

/**
 * Used both for rendering and for the height estimate in fontSizeOf, so the two stay in step.
 */
const LINE = 1.5
/**
 * fontSizeOf repeats these numbers inside its 44 and 32; change them together.
 */
const PADDING = "10px 20px"
/** Longer sentences get a page each. */
const PAGE_LIMIT = { landscape: 64, square: 30, portrait: 60 }

/**
 * Landscape sets text left and picture right: with W = 1000 the column ends at 484 and the picture
 * starts at 530, measured from left. Other aspects stack the picture on top.
 */
function boxesOf({ left, top, right, bottom }: SceneInput["layout"]["content"], aspect: SceneInput["aspect"]) {
  const [W, H] = [right - left, bottom - top]
  if (aspect === "landscape") {
    const art: Rect = { left: left + 0.53 * W, top: top + 8, width: 0.47 * W, height: H - 16 }
    return { art, column: { left: left + 4, top: top + 8, width: 0.48 * W, height: H - 16 } }
  }
  const art: Rect = { left: left + 8, top: top + 4, width: W - 16, height: (aspect === "square" ? 0.43 : 0.46) * H }
  // The column takes whatever height the picture leaves, less a gap of 14 above and 4 below.
  const start = art.top + art.height + 14
  return { art, column: { left: left + 4, top: start, width: W - 8, height: bottom - 4 - start } }
}

function fontSizeOf(
  texts: string[],
  count: number,
  wide: boolean,
  column: Rect,
  titleSize: number,
  titleLines: number,
) {
  // Makes a first guess from the longest sentence, then shrinks it until the wrapped text fits
  // under the heading.
  const { width, height } = column
  const longest = Math.max(1, longestOf(texts))
  const reading = Math.max(100, height - 1.6 * titleSize - 58)
  // Aims for 7 to 15 characters on a line: a width of 600 with a longest sentence of 30 gives 600
  // / 15 = 40.
  const lineRoom = width / Math.min(15, Math.max(7, longest))
  const pageRoom = reading / (1.6 + (count * longest) / (wide ? 23 : 17))
  let size = Math.max(26, Math.min(wide ? 45 : 42, lineRoom, pageRoom))
  // Long sentences become smaller rather than run into the captions.
  const room = height - Math.max(17, 0.42 * titleSize) * 1.3 - 56 - titleLines * 1.2 * titleSize
  // Split into words once, since the loop below measures the same texts again at each size.
  const measures = texts.map(measured)
  // 44 is the side padding plus the 4px border; 32 is the vertical padding plus the gap of 12, and
  // starting at -12 removes the gap after the last sentence. Every sentence counts at full size,
  // though unfocused ones are drawn at 0.88.
  const heightAt = (font: number) =>
    measures.reduce((sum, text) => sum + linesOf(text, (width - 44) / font) * LINE * font + 32, -12)
  // Shrinks by 2% a step and gives up around 18, even if the text is still too tall.
  while (size > 18 && heightAt(size) > room) size *= 0.98
  return size
}

/**
 * Offsets from (400, 350), the top of the trunk. x also serves as the React key, so it must be
 * unique, and the order sets the opacity, from 0.22 to 0.40.
 */
const CROWN = [
  { x: -85, y: -48, r: 58 },
  { x: -25, y: -102, r: 67 },
  { x: 48, y: -78, r: 66 },
  { x: 92, y: -22, r: 54 },
  { x: 0, y: -18, r: 72 },
]

/**
 * grow runs from 0 to 1: trunk and branches fade in, the crown circles swell from radius 0, and
 * the seed fades from 1 to 0.35.
 */
function Seed({ grow, theme }: { grow: number; theme: SceneInput["theme"] }) {
  const { accent, text, muted } = theme
  return (
    <svg
      viewBox="0 0 800 620"
      fill="none"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
      style={{ display: "block", width: "100%", height: "100%", overflow: "visible" }}
    >
      <circle cx={622} cy={138} r={62} fill={accent} opacity={0.14} />
      <path
        d="M-600 560C-300 520 -90 505 70 490C270 470 520 470 730 500C920 527 1120 540 1400 560V1600H-600Z"
        fill={accent}
        opacity={0.11}
      />
      <path d="M100 570Q400 562 700 573" stroke={muted} strokeWidth={3} opacity={0.5} />
      <g stroke={text} opacity={grow}>
        <path d="M390 492C384 446 396 402 400 350" strokeWidth={16} />
        <path d="M393 420C372 376 348 352 329 315M396 396C420 362 446 340 465 296" strokeWidth={9} />
      </g>
      {CROWN.map(({ x, y, r }, i) => (
        <circle key={x} cx={400 + x} cy={350 + y} r={r * grow} fill={accent} opacity={0.22 + 0.045 * i} />
      ))}
      <ellipse cx={390} cy={487} rx={24} ry={12} fill={accent} opacity={1 - 0.65 * grow} />
      <g opacity={0.65}>
        <circle cx={160} cy={462} r={17} fill={text} />
        <path
          d="M160 488V526M160 526L146 566M160 526L175 566M160 496L136 514M160 496L190 484"
          stroke={text}
          strokeWidth={10}
        />
      </g>
    </svg>
  )
}

const visible = (asset?: SceneAsset) => (asset?.kind === "audio" ? undefined : asset)
const filled = (value: unknown, fallback: string) => (typeof value === "string" && value ? value : fallback)
/**
 * Spreading counts code points, so a character outside the basic plane counts once; the leading 0
 * covers an empty list.
 */
const longestOf = (texts: string[]) => Math.max(0, ...texts.map(text => [...text].length))

/** The text with places to break it between words. */
const breakable = (text: string) => wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

/**
 * keep-all stops breaks inside Chinese words, leaving the wbr elements as the places to break;
 * anywhere still splits a word too wide for the line.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  // 《种子》的 comes out as one word: 种子 joins the opening bracket before it, then the closing bracket
  // and the particle join in turn.
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || /[\p{Ps}\p{Pi}]$/u.test(words.at(-1) ?? "")
    // The length check lets punctuation at the very start of the text begin a word, as there is
    // none before it to join.
    if (words.length && joins) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/** How many lines words of these lengths take where so many ems fit on one. */
function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    // Testing used first keeps an overlong word at the start of a line from counting an empty line
    // before it. Words 3, 4 and 5 at 8 ems take two lines.
    if (used && used + word > ems) {
      lines++
      used = 0
    }
    used += word
  }
  return lines
}

const measured = (text: string) => wordsOf(text).map(emsOf)
/**
 * A rough width: characters above U+2E7F, such as Chinese ones, count as a full em and others as
 * 0.56, so "A seed" is 3.36 ems.
 */
const emsOf = (text: string) => [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : 0.56), 0)

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Strings are returned before Object.values could split them into characters; null and numbers
 * yield nothing.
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
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  // Latin is counted in runs, roughly words, but Han in single characters. Kana and Hangul weigh
  // five each, so はるが来た scores 20 against 1 Han and is not taken for Chinese.
  const latin = count(/\p{sc=Latn}+/gu)
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  // The double negation matches letters of any script not listed, such as Cyrillic.
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // A tie goes to Chinese, which includes a scene with no text at all.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  // A tie here goes to English, as when no word is on either list. "Le chat est petit" has two
  // foreign hits and no English one, so it is other.
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

/**
 * Plain strings may omit the third wording, which then is empty; values of another type must
 * supply all three.
 */
type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

function ownWords(input: SceneInput): OwnWords {
  // The language is worked out once here and reused by each call of the returned function.
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}
// end of kit
