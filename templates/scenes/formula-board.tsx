// 公式板：公式写在方框里，解释、变量、代入步骤与结果随旁白依次出现；公式是纯文本，不排版 TeX。
// heading 标题、formula 公式、explanation 解释、variables 变量 {symbol, meaning, value}、substitutions 代入步骤、result 结果、language。
import { assets, ease, Media, type SceneAsset, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The maxima of 4 variables and 3 steps are applied again when the parameters are read, so longer
 * lists are cut there too. An empty language leaves the choice to languageOf.
 */
export const meta = {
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
    heading: { label: "标题", type: "text", default: "" },
    formula: { label: "公式", type: "text", default: "", help: "纯文本，可写 ×、÷、²" },
    explanation: { label: "解释", type: "longtext", default: "" },
    variables: {
      label: "变量",
      type: "list",
      default: [],
      max: 4,
      item: [
        { key: "symbol", label: "符号", type: "text" },
        { key: "meaning", label: "含义", type: "text" },
        { key: "value", label: "取值" },
      ],
    },
    substitutions: { label: "代入步骤", type: "list", default: [], max: 3 },
    result: { label: "结果", type: "text", default: "" },
  },
}

/**
 * Sizes are worked out from the outside in: box, panels, room inside a panel, then the type size
 * of its entries. None of them depends on the frame; only the opacities do.
 */
export default function FormulaBoard(input: SceneInput) {
  const { frame, durationInFrames, aspect, theme, params } = input
  const { box } = useScene(input)
  const { width: W, height: H } = box
  const slots = assets(input)
  // The language is found once here, and own then picks the wording of both panel titles.
  const own = ownWords(input)
  const heading = textOf(params.heading)
  const formula = textOf(params.formula)
  const explanation = textOf(params.explanation)
  const variables = variablesOf(params.variables)
  const steps = listOf(params.substitutions).slice(0, 3).map(textOf)
  const result = textOf(params.result)

  // The parts in the order in which the narration brings them.
  const total = 2 + variables.length + steps.length + (result ? 1 : 0)
  // Index 0 is heading and formula together, 1 the explanation, then the variables, the steps and
  // last the result. With 2 variables, 3 steps and a result there are 8 parts: variables at 2 and
  // 3, steps at 4 to 6, result at 7.
  const shown = Array.from({ length: total }, (_, i) => shareOf(input, i, total))
  // Shifted so that step i can read its value at i. When there is a result, its value is also in
  // here, at the end, but it is read through total - 1.
  const shownSteps = shown.slice(2 + variables.length)

  // Scale of the board: 1 for a box of 900 by 740, and the tighter direction decides. A box of
  // 1800 by 740 still gives 1.
  const unit = Math.min(W / 900, H / 740)
  // The height limit of 0.11 H keeps the heading above the formula frame, which starts at 0.13 H.
  const headingSize = fittingSize(heading, Math.min(60 * unit, H * 0.13 * 0.65), W, H * 0.11, 1.1)
  // Goes by the number of characters instead of measured words. In a box of 900 by 740, a formula
  // of 40 characters gets 1485 / 40 = 37 px; one of 12 or fewer is held by 0.058 H, about 43 px.
  const formulaSize = Math.min(52 * unit, (1.65 * W) / Math.max(12, formula.length), 0.058 * H)
  const explanationLargest = Math.min(27 * unit, H * 0.13 * 0.32)
  // 0.09 H stays within the strip of 0.105 H that the explanation has below.
  const explanationSize = fittingSize(explanation, explanationLargest, W, H * 0.09, 1.28)

  const gap = Math.max(12, 18 * unit)
  // Every aspect but portrait puts the panels side by side.
  const wide = aspect !== "portrait"
  // The panels start at 0.48 H, so they end at 0.975 H, inside the box.
  const area = 0.495 * H
  // In a box of 900 by 740 with a gap of 18, each panel is 441 wide and 366.3 high; stacked, they
  // keep the full width and are 174 high.
  const panel = { width: wide ? (W - gap) / 2 : W, height: wide ? area : (area - gap) / 2 }
  const padding = Math.min(22 * unit, panel.height * 0.08)
  const titleSize = Math.min(24 * unit, panel.height * 0.09)
  // 4 units are the two borders of 2 units each, as the panel is a border-box: 441 - 44 - 4 = 393.
  const inner = panel.width - 2 * padding - 4 * unit
  // Height for the entries after padding, borders and the title line: 366.3 - 44 - 4 - 28.8 =
  // 289.5.
  const room = panel.height - 2 * padding - 4 * unit - titleSize * 1.2

  // Each entry gets its share of the panel; long texts become smaller, all entries of a panel together.
  const variableLargest = Math.min((panel.height / Math.max(4, variables.length + 1)) * 0.37, 26 * unit)
  // What a row leaves for the meaning: the symbol takes at least 42 units, the value at most half,
  // the two gaps 20. With inner 393, symbol "x" and value "12" at 26 px, that is 393 - 42 - 33.3 -
  // 20 = 297.7. Symbol and value are measured at the largest size, so shrinking the row later only
  // gives more space.
  const meaningWidths = variables.map(({ symbol, value = "" }) => {
    const [symbolWidth, valueWidth] = [emsOf(symbol), emsOf(value)].map(ems => ems * variableLargest)
    return inner - Math.max(42 * unit, symbolWidth) - Math.min(inner / 2, valueWidth) - 20 * unit
  })
  // The longest meaning sets the size for all rows. Without variables this is Infinity, which no
  // row reads.
  const variableSize = Math.min(
    ...variables.map(({ meaning }, i) =>
      fittingSize(meaning, variableLargest, meaningWidths[i], room / variables.length, 1.2),
    ),
  )
  // Settled before the steps, because they share what the result leaves. It may take up to 40% of
  // the room.
  const resultSize = fittingSize(result, Math.min(32 * unit, panel.height * 0.14), inner, room * 0.4, 1.18)
  const stepLargest = Math.min((panel.height / Math.max(4, steps.length + 2)) * 0.42, 25 * unit)
  // With a room of 289.5, a result of 32 px and three steps, each step gets (289.5 - 37.8) / 3 =
  // 83.9. Without steps the division gives Infinity, and nothing uses it.
  const stepRoom = (room - (result ? resultSize * 1.18 : 0)) / steps.length
  // 36 units hold the number and its gap: "1." is about 0.97 em, so 24.3 at 25 px, plus 11.
  const stepWidth = inner - 36 * unit
  const stepSize = Math.min(...steps.map(step => fittingSize(step, stepLargest, stepWidth, stepRoom, 1.2)))

  // The bands are placed by fractions of H that have to agree with the limits above: formula from
  // 0.13 to 0.35, explanation from 0.375 to 0.48, panels from there. Over the last 10 frames the
  // whole scene fades out.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        opacity: 1 - ease((frame - (durationInFrames - 10)) / 10),
      }}
    >
      <Backdrop asset={visible(slots.background) ?? visible(slots.scene)} input={input} />
      <div style={{ ...WRAP, position: "absolute", left: box.left, top: box.top, width: W, height: H }}>
        <div
          style={{
            fontSize: headingSize,
            fontWeight: 800,
            lineHeight: 1.1,
            opacity: shown[0],
          }}
        >
          {breakable(heading, W / headingSize)}
        </div>
        <div
          style={{
            position: "absolute",
            top: H * 0.13,
            width: W,
            height: H * 0.22,
            boxSizing: "border-box",
            overflow: "hidden",
            padding: `${12 * unit}px ${25 * unit}px`,
            display: "flex",
            alignItems: "center",
            justifyContent: "center",
            textAlign: "center",
            borderRadius: 20 * unit,
            border: `${2 * unit}px solid ${theme.accent}`,
            background: `${theme.accent}13`,
            fontSize: formulaSize,
            fontWeight: 800,
            lineHeight: 1.18,
            opacity: shown[0],
          }}
        >
          {formula}
        </div>
        <div
          style={{
            position: "absolute",
            top: H * 0.375,
            width: W,
            height: H * 0.105,
            overflow: "hidden",
            fontSize: explanationSize,
            lineHeight: 1.28,
            color: theme.muted,
            opacity: shown[1],
          }}
        >
          {breakable(explanation, W / explanationSize)}
        </div>
        <Panel
          title={own("变量", "Variables")}
          color={theme.muted}
          accent={theme.accent}
          style={{ top: H * 0.48, left: 0, ...panel, padding, borderRadius: 18 * unit, borderWidth: 2 * unit }}
          titleSize={titleSize}
        >
          {variables.map(({ symbol, meaning, value }, i) => (
            <div
              key={i}
              style={{
                display: "flex",
                alignItems: "baseline",
                gap: 10 * unit,
                fontSize: variableSize,
                lineHeight: 1.2,
                opacity: shown[2 + i],
              }}
            >
              <b style={{ flex: "none", minWidth: 42 * unit, fontWeight: 800, color: theme.accent }}>{symbol}</b>
              <span style={{ flex: 1 }}>{breakable(meaning, meaningWidths[i] / variableSize)}</span>
              {value !== undefined && (
                <span style={{ flex: "none", maxWidth: "50%", color: theme.muted }}>{value}</span>
              )}
            </div>
          ))}
        </Panel>
        <Panel
          title={own("代入与结果", "Result")}
          color={theme.accent}
          accent={theme.accent}
          style={{
            top: H * 0.48 + (wide ? 0 : panel.height + gap),
            left: wide ? panel.width + gap : 0,
            ...panel,
            padding,
            borderRadius: 18 * unit,
            borderWidth: 2 * unit,
          }}
          titleSize={titleSize}
        >
          {steps.map((step, i) => (
            <div
              key={i}
              style={{
                display: "flex",
                gap: 11 * unit,
                fontSize: stepSize,
                lineHeight: 1.2,
                opacity: shownSteps[i],
              }}
            >
              <span style={{ flex: "none", color: theme.accent }}>{`${i + 1}.`}</span>
              <span>{breakable(step, stepWidth / stepSize)}</span>
            </div>
          ))}
          {result && (
            <div
              style={{
                fontSize: resultSize,
                fontWeight: 900,
                lineHeight: 1.18,
                color: theme.accent,
                opacity: shown[total - 1],
              }}
            >
              {breakable(result, inner / resultSize)}
            </div>
          )}
        </Panel>
      </div>
    </div>
  )
}

/**
 * color tints the frame and must be a six-digit hex colour, as alpha digits are appended; accent
 * is for the title. The border width has to come with style, since Panel sets only its kind and
 * colour.
 */
type PanelProps = {
  title: string
  titleSize: number
  color: string
  accent: string
  style: CSSProperties
  children: ReactNode
}

/** A titled frame whose entries share out its height. */
function Panel({ title, titleSize, color, accent, style, children }: PanelProps) {
  // style is spread last, so what the caller passes wins over the settings before it.
  return (
    <div
      style={{
        position: "absolute",
        boxSizing: "border-box",
        overflow: "hidden",
        display: "flex",
        flexDirection: "column",
        borderStyle: "solid",
        borderColor: `${color}88`,
        ...style,
      }}
    >
      <div style={{ fontSize: titleSize, fontWeight: 800, lineHeight: 1.2, color: accent }}>{title}</div>
      <div style={{ flex: 1, display: "flex", flexDirection: "column", justifyContent: "space-evenly" }}>
        {children}
      </div>
    </div>
  )
}

/**
 * Only null and undefined become empty; a 0 stays "0".
 */
const textOf = (value: unknown) => String(value ?? "")
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const visible = (asset?: SceneAsset) => (asset?.kind === "audio" ? undefined : asset)

/**
 * A missing value stays undefined so that its cell is left out of the row, while 0 is shown. A
 * null entry gives a row with empty texts.
 */
function variablesOf(value: unknown) {
  return listOf(value)
    .slice(0, 4)
    .map(entry => {
      const { symbol, meaning, value } = (entry ?? {}) as Record<string, unknown>
      return { symbol: textOf(symbol), meaning: textOf(meaning), value: value == null ? undefined : String(value) }
    })
}

/** How far item i of so many has come in. They share out the narration, or else the first three quarters. */
function shareOf(input: SceneInput, i: number, items: number): number {
  const { frame, fps, durationInFrames, sentences, progress } = input
  const total = Math.max(1, items)
  const count = sentences.length
  // Without narration, part i starts after (i + 0.15) / total of three quarters of the scene. With
  // 240 frames and 6 parts, part 2 starts at frame 64.5 and the last at 154.5.
  if (!count) return ease((frame - ((i + 0.15) * 0.75 * durationInFrames) / total) / fps / 0.45)
  // Spreads the parts evenly over the sentences: 8 parts on 3 sentences go 3, 3, 2. With more
  // sentences than parts, some sentences bring nothing.
  const index = Math.min(count - 1, Math.floor((i * count) / total))
  const { id, start, end } = sentences[index]
  // The first part of this sentence, the inverse of the rounding above. For sentence 1 of 3 with 8
  // parts: ceil(8 / 3) = 3, and together is 6 - 3 = 3.
  const first = Math.ceil((index * total) / count)
  const together = Math.ceil(((index + 1) * total) / count) - first
  // Parts of one sentence come one after another, with 0.6 s held back at its end. Three parts in
  // a sentence of 3.6 s start at 0, 1 and 2 s; in one shorter than 0.6 s they all start at once.
  const offset = together > 1 ? ((i - first) * Math.max(0, end - start - 0.6)) / together : 0
  return ease(progress(id, offset))
}

type BackdropProps = { asset?: SceneAsset; input: SceneInput }

/** A picture behind everything, darkened so that small texts stay readable over it. */
function Backdrop({ asset, input }: BackdropProps) {
  // The veil is the theme background at alpha C7, about 78%, which again needs a six-digit hex
  // colour. It comes after the picture so that it lies on top.
  if (!asset) return null
  return (
    <div style={{ position: "absolute", inset: 0 }}>
      <Media asset={asset} frame={input.frame} fit={asset.fit ?? "cover"} />
      <div style={{ position: "absolute", inset: 0, background: `${input.theme.background}C7` }} />
    </div>
  )
}

/**
 * These properties are inherited, so setting them once on the container covers the texts in both
 * panels.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  // The segments cover the whole text, spaces and punctuation included, so the words joined
  // together give the text back unchanged.
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const last = words.at(-1) ?? ""
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    // Spaces and closing marks aren't word-like and so end the word before them; a line never
    // starts with one unless the text does.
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
  // Smaller type makes the line longer in ems, so each step can save lines as well as height. The
  // test on 40% ends the loop for texts that never fit.
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

const measured = (text: string) => wordsOf(text).map(emsOf)

/**
 * Has to count with the same words that breakable offers as break places, or the sizes wouldn't
 * match what is drawn.
 */
function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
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
 * Estimates without a font, so no text has to be rendered to be measured. Characters after U+2E7F,
 * such as Chinese ones, count a full em.
 */
function widthOf(character: string): number {
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Goes down through lists and objects and takes values, not keys. Numbers, booleans and null have
 * no entries and add nothing.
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
  // The NAME filter also drops a text that is a single lowercase word, such as "accent"; one with
  // a space or a capital stays.
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  // Latin is counted in runs of letters, roughly words, but Han in single characters.
  const latin = count(/\p{sc=Latn}+/gu)
  // Kana and Hangul weigh five each, so a Japanese text isn't taken for Chinese: 6 Han and 2 kana
  // give 10 against 6.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  // The double negation means letters of any script but those listed, Cyrillic for example.
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // A scene without any text gives 0 >= 0 and so counts as Chinese.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  // Lowercasing came first, so accented capitals are found too.
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  // A tie, including no known word at all, goes to English.
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

/**
 * Strings may leave out the third wording; any other type has to give all three.
 */
type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

/**
 * For a language that is neither Chinese nor English, a call with two strings returns empty text,
 * so the panel titles stay blank.
 */
function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}
// end of kit
