// 诗文舞台：旁白本身就是画面，念到哪句出到哪句，旁边是一轮弯月；适合诗词朗读、散文摘句和科学短文。
// kicker 眉题、title 标题、lines 样张诗句（都可用 ==词== 标强调色）、preset 版式；素材槽 scene 替换月夜，background 是底图。
import { assets, clamp, Media, type SceneAsset, type SceneInput } from "@quenlomir/scene"
import { Img } from "remotion"

/**
 * The empty defaults of kicker, title and lines reach the component as unset values and make it
 * use its own samples. The limit of 3 on lines is applied again in samplesOf, and the preset is
 * compared with the exact words poetry and science.
 */
export const meta = {
  params: {
    kicker: { label: "眉题", type: "text", default: "", help: "留空按预设显示默认眉题，可用 ==词== 标出强调色" },
    title: { label: "标题", type: "text", default: "", help: "留空按预设显示默认标题，可用 ==词== 标出强调色" },
    lines: { label: "样张诗句", type: "list", default: [], max: 3, help: "只在这一幕没有旁白时显示" },
    preset: "poetry / science 版式预设；属于布局",
  },
}

/**
 * Works out the picture from the current frame alone: the time gives the active sentence, that
 * gives the page, and the page gives the lines. Box and font size come from the page's whole text,
 * including sentences not yet spoken, so nothing changes size while lines appear.
 */
export default function TypographyStage(input: SceneInput) {
  const { frame, fps, durationInFrames, aspect, theme, layout, sentences, params } = input
  const slots = assets(input)
  // An audio asset in the slot counts as none, so the moon drawing still fills the panel.
  const scene = visible(slots.scene)
  const background = visible(slots.background)
  // A missing or unknown preset becomes plain, which borrows the poem samples on the next line.
  const preset: Preset = params.preset === "poetry" || params.preset === "science" ? params.preset : "plain"
  const samples = ownWords(input)(SAMPLES.zh, SAMPLES.en, SAMPLES.other)[preset === "science" ? "science" : "poem"]
  const kicker = filled(params.kicker, samples.kicker)
  const title = filled(params.title, samples.title)
  const wide = aspect === "landscape"
  // The panel is undefined for science without a scene asset, so the markup has to test it before
  // drawing.
  const { panel, text: box } = boxesOf(layout.content, wide, preset, Boolean(scene))

  // The == marks are taken out before measuring, or they would count as characters and shrink the
  // text.
  const texts = sentences.map(({ text }) => plain(text))
  // The longest sentence of the whole scene decides, not that of the page. The page size therefore
  // stays fixed, and the page arithmetic below depends on that.
  const size = pageSize(longestOf(texts), preset, wide)
  // The last sentence that has begun stays active through the pause after it. Before the first one
  // starts this is -1.
  const active = sentences.findLastIndex(({ start }) => start <= frame / fps)
  // With two sentences to a page and active at 3, page is 1 and first is 2. The maximum turns -1
  // into page 0.
  const page = Math.floor(Math.max(0, active) / size)
  const first = page * size
  // The bound active + 1 keeps back sentences still to come; at -1 the slice is empty and no line
  // shows. Without narration the samples appear at once, fully revealed, with the first one in
  // focus.
  const lines: Line[] = sentences.length
    ? sentences.slice(first, Math.min(first + size, active + 1)).map(({ id, text }, i) => ({
        text,
        focused: first + i === active,
        reveal: clamp(input.progress(id, ...REVEAL[preset])),
      }))
    : samplesOf(params.lines, samples.lines).map((text, i) => ({ text, focused: i === 0, reveal: 1 }))

  // Takes the full page rather than the visible lines, so that the font size and the places of the
  // columns are settled before the later sentences are spoken.
  const shown = sentences.length ? texts.slice(first, first + size) : lines.map(({ text }) => plain(text))
  const fontSize = fontSizeOf(shown, size, preset, wide, box)

  return (
    <div
      style={{
        ...FULL,
        background: theme.background,
        color: theme.text,
        fontFamily: '"Noto Serif CJK SC", "Songti SC", serif',
        opacity: clamp((durationInFrames - frame) / 10),
      }}
    >
      {background && (
        <>
          <div style={FULL}>
            <Media asset={background} frame={frame} fit={background.fit ?? "cover"} />
          </div>
          <div style={{ ...FULL, background: `${theme.background}B3` }} />
        </>
      )}
      {panel && (
        <div
          style={{
            position: "absolute",
            ...panel,
            overflow: "hidden",
            borderRadius: 24,
            opacity: preset === "poetry" ? 0.36 : 1,
          }}
        >
          {scene ? <Media asset={scene} frame={frame} /> : <MoonNight theme={theme} />}
        </div>
      )}
      <div
        style={{
          position: "absolute",
          ...box,
          boxSizing: "border-box",
          paddingTop: panel && !wide && preset !== "poetry" ? 14 : 0,
          display: "flex",
          flexDirection: "column",
        }}
      >
        <div style={{ fontSize: 20, fontWeight: 700, lineHeight: 1.3, letterSpacing: "0.25em", color: theme.accent }}>
          {highlighted(kicker, theme.accent)}
        </div>
        <div
          style={{
            ...WRAP,
            marginTop: 17,
            fontSize: Math.min(43, 0.8 * fontSize),
            lineHeight: 1.3,
            color: theme.muted,
          }}
        >
          {highlighted(title, theme.accent)}
        </div>
        <div style={{ flex: "none", width: 68, height: 3, marginTop: 23, background: theme.accent, opacity: 0.7 }} />
        {preset === "poetry" ? (
          <Columns lines={lines} places={shown.length} fontSize={fontSize} height={0.68 * box.height} theme={theme} />
        ) : (
          <Rows lines={lines} fontSize={fontSize} bullets={preset === "science"} theme={theme} />
        )}
        {sentences.length > size && (
          <div style={{ position: "absolute", right: 0, bottom: 0, fontSize: 18, color: theme.muted }}>
            {`${page + 1} / ${Math.ceil(sentences.length / size)}`}
          </div>
        )}
      </div>
    </div>
  )
}

type Preset = "plain" | "poetry" | "science"
/**
 * The text still carries its == marks, which are resolved only on drawing. The reveal value
 * multiplies the opacity, 0 being invisible.
 */
type Line = { text: string; focused: boolean; reveal: number }
type Theme = SceneInput["theme"]
/**
 * In pixels of the frame, named like the CSS properties so that a box can be spread straight into
 * a style.
 */
type Rect = { left: number; top: number; width: number; height: number }

const FULL = { position: "absolute", inset: 0, overflow: "hidden" } as const
/**
 * The three languages need the same shape, since the preset picks a key after the language is
 * chosen. The empty entries under other leave kicker, title and lines blank when the scene gives
 * none.
 */
const SAMPLES = {
  zh: {
    poem: { kicker: "诗文舞台", title: "写给夜色", lines: ["风穿过窗前，", "灯照亮未写完的路。"] },
    science: { kicker: "知识速览", title: "核心要点", lines: ["观察现象", "梳理规律", "验证结论"] },
  },
  en: {
    poem: {
      kicker: "A quiet page",
      title: "Words for the evening",
      lines: ["A breeze at the window,", "a lamp on the page."],
    },
    science: { kicker: "At a glance", title: "Key points", lines: ["Observe", "Find the pattern", "Test it"] },
  },
  other: { poem: { kicker: "", title: "", lines: [] }, science: { kicker: "", title: "", lines: [] } },
}
/** Seconds after the sentence's start, and how long its line takes to appear. */
const REVEAL: Record<Preset, [offset: number, seconds: number]> = {
  plain: [0, 1],
  poetry: [0.25, 1.5],
  science: [0, 0.24],
}

/** How many sentences share a page: the longest one of the scene decides. */
function pageSize(longest: number, preset: Preset, wide: boolean): number {
  // A poem's sentence is one vertical column, so its length is held against the height, and the
  // limit is lower in a wide frame.
  if (preset === "poetry") return longest > (wide ? 18 : 24) ? 1 : 2
  // Above the first limit a sentence stands alone, above the second two share a page, otherwise
  // three. In a wide plain layout a longest sentence of 40 is within 60 but above 36, which gives
  // two.
  const [one, two] = preset === "science" ? (wide ? [60, 32] : [35, 20]) : wide ? [60, 36] : [42, 24]
  return longest > one ? 1 : longest > two ? 2 : 3
}

/**
 * Splits the content area into a picture panel and a text box by fractions of its width W and
 * height H, so both follow the frame's shape.
 */
function boxesOf(content: SceneInput["layout"]["content"], wide: boolean, preset: Preset, hasScene: boolean) {
  const { left, top } = content
  const [W, H] = [content.right - left, content.bottom - top]
  // The panel takes the right third of a wide frame and the upper part of others. With W = 1000 it
  // spans 660 to 1000, while the plain text box ends at 628.
  const panel: Rect = wide
    ? { left: left + 0.66 * W, top: top + 8, width: 0.34 * W, height: H - 16 }
    : { left: left + 8, top: top + 6, width: W - 16, height: 0.37 * H }
  // Here the text box overlaps the panel on purpose; the component draws the panel at 0.36 opacity
  // so that the columns stay readable on it.
  if (preset === "poetry")
    return { panel, text: { left: left + 0.06 * W, top: top + 0.08 * H, width: 0.82 * W, height: 0.8 * H } }
  // Without a picture of its own, science gives the full area to the text and no moon is drawn.
  if (preset === "science" && !hasScene)
    return { text: { left: left + 8, top: top + 18, width: W - 16, height: H - 36 } }
  const text: Rect = wide
    ? { left: left + 8, top: top + 18, width: 0.62 * W, height: H - 36 }
    : { left: left + 8, top: top + 0.38 * H, width: W - 16, height: 0.6 * H }
  return { panel, text }
}

/**
 * The count is the page size, not the number of lines present, so a last page with fewer sentences
 * is sized as if it were full.
 */
function fontSizeOf(lines: string[], count: number, preset: Preset, wide: boolean, { width, height }: Rect): number {
  // At least 1, because a scene without any text would otherwise divide by zero below.
  const longest = Math.max(1, longestOf(lines))
  // The 0.68 is the share of the box height given to Columns, and 1.2 per character covers the
  // 0.16em letter spacing. Ten characters in a box 800 high give 544 / 12, about 45. Two columns
  // of 1.65em with a gap of 0.9em take 4.2em, which a fifth of the width leaves room for.
  if (preset === "poetry")
    return Math.max(18, Math.min(wide ? 68 : 58, (0.68 * height) / Math.max(7, 1.2 * longest), width / 5))
  // Aims at one sentence per line between 9 and 19 characters. Shorter ones do not grow beyond the
  // size for 9, and longer ones wrap.
  const lineRoom = width / Math.min(19, Math.max(9, longest))
  // The last term estimates the lines needed: three sentences of 36 characters in a wide frame
  // count as 2.5 + 4.5 = 7 lines of the height.
  let size = Math.max(26, Math.min(wide ? 64 : 54, lineRoom, height / (2.5 + (count * longest) / (wide ? 24 : 18))))
  // Long sentences become smaller rather than run into the captions.
  const measures = lines.map(measured)
  // Adds up wrapped lines at a trial size, starting from 180 besides the lines. The factors 1.035,
  // 1.42 and 0.18 repeat the letter spacing, line height and gap in Rows, so a change there must
  // be made here too.
  const heightAt = (font: number) =>
    measures.reduce((sum, line) => sum + linesOf(line, (width - 40) / (1.035 * font)) * 1.42 * font + 0.18 * font, 180)
  // Steps down by 2% until the page fits, and stops at about 20 even when it does not.
  while (size > 20 && heightAt(size) > height) size *= 0.98
  return size
}

type LinesProps = { lines: Line[]; fontSize: number; theme: Theme }

/**
 * Rows are stacked from the top, so a new line is added below without moving the earlier ones. The
 * minWidth of 0 lets the text wrap beside the bullet instead of pushing the row wider.
 */
function Rows({ lines, fontSize, bullets, theme }: LinesProps & { bullets: boolean }) {
  return (
    <div style={{ display: "flex", flexDirection: "column", gap: Math.max(10, 0.18 * fontSize), marginTop: 27 }}>
      {lines.map((line, i) => (
        <div
          key={i}
          style={{
            ...WRAP,
            ...lineStyle(line, theme),
            display: "flex",
            gap: 14,
            fontSize,
            lineHeight: 1.42,
            letterSpacing: "0.035em",
          }}
        >
          {bullets && <span style={{ fontFamily: "sans-serif", color: theme.accent }}>•</span>}
          <span style={{ minWidth: 0 }}>{highlighted(line.text, theme.accent)}</span>
        </div>
      ))}
    </div>
  )
}

/** Columns that are still to come keep their places, so that those already there stand still. */
function Columns({ lines, places, fontSize, height, theme }: LinesProps & { places: number; height: number }) {
  // The reversed row puts the first line on the right, the reading order of vertical Chinese.
  // Centring alone would shift it when the second arrives, so the left padding stands in for the
  // absent column. At size 40 a column is 66 and the gap 36: the padding of 102 moves the centre
  // by 51, and the right edge stays 84 from the middle.
  const gap = Math.max(32, 0.9 * fontSize)
  return (
    <div
      style={{
        display: "flex",
        flexDirection: "row-reverse",
        justifyContent: "center",
        gap,
        height,
        paddingLeft: (places - lines.length) * (1.65 * fontSize + gap),
        marginTop: 38,
      }}
    >
      {lines.map((line, i) => (
        <div
          key={i}
          style={{
            ...lineStyle(line, theme),
            writingMode: "vertical-rl",
            fontSize,
            lineHeight: 1.65,
            letterSpacing: "0.16em",
          }}
        >
          {highlighted(line.text, theme.accent)}
        </div>
      ))}
    </div>
  )
}

/**
 * Lines already spoken stay at 0.62 of their opacity, so the focused one stands out in both colour
 * and strength.
 */
const lineStyle = ({ focused, reveal }: Line, theme: Theme) => ({
  color: focused ? theme.text : theme.muted,
  opacity: (focused ? 1 : 0.62) * reveal,
})

const STARS = Array.from({ length: 28 }, (_, i) => i)

/**
 * Builds the night as an SVG string in the theme's colours. Nothing in it depends on the frame, so
 * the picture stands still.
 */
function MoonNight({ theme }: { theme: Theme }) {
  const { accent, text, muted } = theme
  const stars = STARS.map(i => {
    // Multiplying and taking remainders scatters the stars without random numbers, which would
    // make them jump between frames. Star 4 lands at 153, 394 with radius 1.8; the larger ones,
    // where i is a multiple of 5, are the faintest at 0.15.
    const place = `cx="${35 + ((137 * i) % 430)}" cy="${38 + ((89 * i) % 390)}" r="${i % 5 ? 1.8 : 3.3}"`
    return `<circle ${place} fill="${i % 4 ? text : accent}" opacity="${(0.15 + 0.1 * (i % 5)).toFixed(2)}"/>`
  })
  const hills = `fill="none" stroke="${muted}" stroke-width="3" opacity="0.35"`
  // The order is the painting order. In the mask white shows and the black disc hides 88%, so the
  // moon disc keeps a bright crescent at its lower left. Stars inside the group are dimmed by the
  // same disc.
  const svg = [
    '<svg xmlns="http://www.w3.org/2000/svg" width="2400" height="2880" viewBox="0 0 500 600">',
    '<mask id="crescent"><rect width="500" height="600" fill="#fff"/>',
    '<circle cx="334" cy="206" r="80" opacity="0.88"/></mask><g mask="url(#crescent)">',
    ...stars,
    `<circle cx="308" cy="224" r="116" fill="${accent}" opacity="0.06"/>`,
    `<circle cx="308" cy="224" r="81" fill="${accent}" opacity="0.72"/>`,
    "</g>",
    `<path d="M0 508C70 462 128 470 196 506S330 552 398 500S470 470 500 482" ${hills}/>`,
    `<path d="M0 556C86 520 150 538 232 560S392 580 500 534" ${hills}/>`,
    "</svg>",
  ]
  // The encoding is needed because a bare # in the colours or in url(#crescent) would end the data
  // URL. Remotion's Img holds the frame back until the picture has loaded.
  return (
    <Img
      src={`data:image/svg+xml,${encodeURIComponent(svg.join(""))}`}
      style={{ width: "100%", height: "100%", display: "block", objectFit: "contain", imageRendering: "pixelated" }}
    />
  )
}

const visible = (asset?: SceneAsset) => (asset?.kind === "audio" ? undefined : asset)
/**
 * An empty string counts as unset, the same as a value that is not text.
 */
const filled = (value: unknown, fallback: string) => (typeof value === "string" && value ? value : fallback)
/**
 * Spreading counts code points, so a character stored as two units counts once. The leading 0
 * covers an empty list, for which Math.max would give -Infinity.
 */
const longestOf = (texts: string[]) => Math.max(0, ...texts.map(text => [...text].length))

/**
 * Entries that are not strings are dropped before counting; if none remain, the fallback is used.
 */
function samplesOf(value: unknown, fallback: string[]): string[] {
  const texts = Array.isArray(value) ? value.filter(line => typeof line === "string") : []
  return texts.length ? texts.slice(0, 3) : fallback
}

/**
 * The capture group makes split keep the marked words, which land at odd positions: "a==b==c"
 * becomes a, b, c. A pair that is never closed stays in the text as typed.
 */
const MARKED = /==([^=]+)==/
const plain = (text: string) => text.split(MARKED).join("")

/** "==词==" in the accent colour, with places to break lines between words. */
function highlighted(text: string, color: string) {
  // Odd parts are the marked ones and take the colour. The wbr elements matter because WRAP
  // forbids breaks between Han characters.
  return text.split(MARKED).map((part, i) => (
    <span key={i} style={i % 2 ? { color } : undefined}>
      {wordsOf(part).flatMap((word, k) => (k ? [<wbr key={k} />, word] : [word]))}
    </span>
  ))
}

/**
 * With keep-all the browser breaks Chinese only at the places highlighted puts in; anywhere is the
 * last resort for a word wider than its line.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    // An opening bracket or quote starts a new word, and what follows joins it: "see (a)" becomes
    // "see " and "(a)". Blanks join the word before them.
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || /[\p{Ps}\p{Pi}]$/u.test(words.at(-1) ?? "")
    if (words.length && joins) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/** How many lines words of these lengths take where so many ems fit on one. */
function linesOf(words: number[], ems: number): number {
  // A word wider than the line still counts as one line, as the test on used keeps it from opening
  // an empty one. Words of 3, 4 and 5 at 8 ems take two lines.
  let lines = 1
  let used = 0
  for (const word of words) {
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
 * Characters above U+2E7F count as a full em and others as 0.56, a rough average for Latin text.
 */
const emsOf = (text: string) => [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : 0.56), 0)

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Walks nested lists and objects; numbers, booleans and null yield nothing.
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
  const latin = count(/\p{sc=Latn}+/gu)
  // Kana and Hangul weigh five each, so 8 Han characters with 2 kana give 10 against 8 and are not
  // taken for Chinese.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // Han wins a tie, so a scene without any text is Chinese.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  // A tie goes to English, also when no word is in either list.
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

/**
 * Without the third argument only strings are accepted, since the missing one becomes an empty
 * string; lists and objects must supply a value for other languages.
 */
type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}
// end of kit
