// 指标卡片：至多四张卡片显示真实数字，数值条随旁白长出，可带一个对照值；适合关键数字与成果汇报。
// heading 标题、metrics 指标 {label, value, unit, compareTo 对照值, comparisonLabel, icon}、language 说明语言；素材槽 metric-1 至 metric-4、background。
import { assets, ease, Icon, Media, type SceneAsset, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * Heading and metrics are empty by default, so a scene without data shows no sample figures. The
 * maximum of 4 is repeated in metricsOf.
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
    metrics: {
      label: "指标",
      type: "list",
      default: [],
      max: 4,
      help: "只显示给了数值的项",
      item: [
        { key: "label", label: "名称", type: "text" },
        { key: "value", label: "数值", type: "number" },
        { key: "unit", label: "单位", type: "text" },
        { key: "compareTo", label: "对照值", type: "number" },
        { key: "comparisonLabel", label: "对照说明", type: "text" },
        { key: "icon", label: "图标名", type: "text" },
      ],
    },
  },
}

/**
 * The metrics are cleaned first, then the common scales are taken from them, then each card is
 * placed and timed by its index in the cleaned list. The cards get finished numbers and work out
 * no timing themselves.
 */
export default function MetricsCards(input: SceneInput) {
  const { frame, durationInFrames, aspect, theme, params } = input
  const { box } = useScene(input)
  const slots = assets(input)
  const own = ownWords(input)
  const heading = textOf(params.heading)
  const metrics = metricsOf(params.metrics, own)
  const scales = scalesOf(metrics)

  // Equals 1 in a box of 900 by 720; nearly all sizes below are multiples of it.
  const unit = Math.min(box.width / 900, box.height / 720)
  const gap = Math.max(12, 20 * unit)
  const columns = aspect === "portrait" ? 1 : 2
  // At least one row, so that an empty list does not divide by zero below.
  const rows = Math.max(1, Math.ceil(metrics.length / columns))
  const width = (box.width - gap * (columns - 1)) / columns
  // The heading has the top 16% of the box. Each row takes its height and one gap from the rest:
  // with 1000 px, a gap of 20 and two rows, a card is (840 - 40) / 2 = 400 high, the rows start at
  // 160 and 580, and a gap remains at the bottom.
  const height = (box.height * 0.84 - gap * rows) / rows
  const headingLargest = Math.min(60 * unit, box.height * 0.16 * 0.57)
  // Held to 14% of the box, which leaves a little air before the cards at 16%.
  const headingSize = fittingSize(heading, headingLargest, box.width, box.height * 0.14, 1.1)

  // The backdrop comes first so that the rest is painted over it. The heading comes in with the
  // first card, and everything fades during the last ten frames.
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
      <div
        style={{
          ...WRAP,
          position: "absolute",
          left: box.left,
          top: box.top,
          width: box.width,
          fontSize: headingSize,
          fontWeight: 800,
          lineHeight: 1.1,
          opacity: shareOf(input, 0, metrics.length),
        }}
      >
        {breakable(heading, box.width / headingSize)}
      </div>
      {metrics.map((metric, i) => (
        <Card
          key={i}
          metric={metric}
          own={own}
          scale={scales.get(metric.unit) ?? 1}
          value={shareOf(input, i, metrics.length)}
          left={box.left + (i % columns) * (width + gap)}
          top={box.top + box.height * 0.16 + Math.floor(i / columns) * (height + gap)}
          width={width}
          height={height}
          unit={unit}
          picture={visible(slots[`metric-${i + 1}`])}
          input={input}
        />
      ))}
    </div>
  )
}

/**
 * Made by metricsOf, so value is a finite number. An undefined compareTo means no comparison,
 * whereas 0 is a real one and is drawn. The unit also decides which bars share a scale.
 */
type Metric = {
  label: string
  value: number
  unit: string
  compareTo?: number
  comparisonLabel: string
  icon?: string
}

type CardProps = {
  metric: Metric
  own: OwnWords
  /** The value that fills the bar. */
  scale: number
  /** How far the card has come in. */
  value: number
  /**
   * Position in the whole frame, with the box's own offset already added.
   */
  left: number
  top: number
  width: number
  height: number
  /**
   * Pixels per layout unit, not to be confused with metric.unit, the text printed after the
   * number.
   */
  unit: number
  picture?: SceneAsset
  input: SceneInput
}

/**
 * Most sizes are the smaller of a multiple of unit and a share of the height, so that the contents
 * also shrink when rows are low.
 */
function Card({ metric, own, scale, value, left, top, width, height, unit, picture, input }: CardProps) {
  const { accent, text, muted } = input.theme
  const { compareTo } = metric
  const padding = Math.min(30 * unit, height * 0.13)
  // A picture takes precedence over an icon; with neither, the corner is 0 and the text gets the
  // full width.
  const corner = picture || metric.icon ? Math.min(height * 0.3, 96 * unit) : 0
  // The card is sized with its border and padding included, so both paddings and two borders of 2
  // units come off.
  const inner = width - 2 * padding - 4 * unit
  // The 16 units of distance are taken off only when there is a corner to keep away from.
  const beside = inner - (corner && corner + 16 * unit)

  const labelLargest = Math.min(27 * unit, height * 0.13)
  // The height allowed is at least one line at the largest size, so a label that fits on one line
  // is not made smaller by a low card.
  const labelSize = fittingSize(metric.label, labelLargest, beside, Math.max(labelLargest * 1.2, height * 0.17), 1.2)
  const numberSize = Math.min(59 * unit, height * 0.25)
  const unitSize = Math.min(25 * unit, height * 0.12)
  const comparisonSize = Math.min(19 * unit, height * 0.09)
  const number = String(metric.value)
  // A long number becomes smaller together with its unit.
  const shrink = Math.min(1, beside / (emsOf(number) * numberSize + 8 * unit + emsOf(metric.unit) * unitSize))
  // Outside Chinese a unit that starts with a letter is set off by a blank: "80 kg" but "80%".
  const gap = /^\p{L}/u.test(metric.unit) ? own("", " ", " ") : ""
  // An empty label takes its colon away with it. The string is built for every card but shown only
  // where compareTo is defined.
  const comparison = `${metric.comparisonLabel && metric.comparisonLabel + own("：", ": ", ": ")}${compareTo}${gap}${metric.unit}`

  // The theme colours get two hex digits of opacity appended, so they must be written as six-digit
  // hex. The card's share fades it in and lengthens the bar of the current value, while the
  // comparison bar has its full length from the start. The automatic margin pushes the bars to the
  // bottom edge.
  return (
    <div
      style={{
        position: "absolute",
        left,
        top,
        width,
        height,
        boxSizing: "border-box",
        overflow: "hidden",
        padding,
        display: "flex",
        flexDirection: "column",
        borderRadius: 22 * unit,
        border: `${2 * unit}px solid ${accent}88`,
        background: `radial-gradient(circle at 100% 100%, ${accent}30, ${accent}00 70%) ${accent}0D`,
        opacity: value,
      }}
    >
      {corner > 0 && (
        <div style={{ position: "absolute", top: padding, right: padding, width: corner, height: corner }}>
          {picture ? (
            <Media asset={picture} frame={input.frame} />
          ) : (
            <Icon name={String(metric.icon)} size={corner} color={accent} />
          )}
        </div>
      )}
      <div
        style={{
          ...WRAP,
          maxWidth: beside,
          fontSize: labelSize,
          fontWeight: 700,
          lineHeight: 1.2,
          color: muted,
        }}
      >
        {breakable(metric.label, beside / labelSize)}
      </div>
      <div
        style={{
          display: "flex",
          alignItems: "baseline",
          gap: 8 * unit,
          marginTop: Math.min(14 * unit, height * 0.045),
          whiteSpace: "nowrap",
        }}
      >
        <b
          style={{
            fontSize: numberSize * shrink,
            fontWeight: 900,
            lineHeight: 1.08,
            fontVariantNumeric: "tabular-nums",
            color: text,
          }}
        >
          {number}
        </b>
        <span style={{ fontSize: unitSize * shrink, color: accent }}>{metric.unit}</span>
      </div>
      <div
        style={{
          display: "flex",
          flexDirection: "column",
          gap: Math.min(10 * unit, height * 0.04),
          marginTop: "auto",
          lineHeight: 1.2,
          color: muted,
        }}
      >
        {compareTo !== undefined && (
          <>
            <div style={{ fontSize: fittingSize(comparison, comparisonSize, inner, comparisonSize * 1.2, 1.2) }}>
              {comparison}
            </div>
            <Bar share={Math.abs(compareTo) / scale} color={muted} track={muted} unit={unit} />
          </>
        )}
        <Bar share={(Math.abs(metric.value) / scale) * value} color={accent} track={muted} unit={unit} />
        {compareTo !== undefined && (
          <div style={{ fontSize: Math.min(17 * unit, height * 0.08) }}>
            {own("本期｜条长表示绝对值", "Now | bars show absolute values")}
          </div>
        )}
      </div>
    </div>
  )
}

/**
 * The share is a part of the track, from 0 to 1, taken from absolute values, so a negative number
 * has a bar too.
 */
type BarProps = { share: number; color: string; track: string; unit: number }

function Bar({ share, color, track, unit }: BarProps) {
  // Bars keep at least 5 px in small boxes. The same number is the corner radius, which rounds the
  // ends fully.
  const height = Math.max(5, 9 * unit)
  return (
    <div style={{ height, overflow: "hidden", borderRadius: height, background: `${track}30` }}>
      <div style={{ width: `${share * 100}%`, height: "100%", borderRadius: height, background: color }} />
    </div>
  )
}

/**
 * Turns null and undefined into "", where String alone would print their names.
 */
const textOf = (value: unknown) => String(value ?? "")
/**
 * Sound has no picture, so an audio asset counts as an empty slot and the next choice gets its
 * turn.
 */
const visible = (asset?: SceneAsset) => (asset?.kind === "audio" ? undefined : asset)
/**
 * Numeric strings such as "12" are refused as well as NaN and the infinities; nothing is
 * converted.
 */
const finite = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value)

/** What has no number is left out rather than drawn as 0. */
function metricsOf(value: unknown, own: OwnWords): Metric[] {
  // Anything but a list counts as empty. The first four entries are taken before those without a
  // value drop out, so later entries do not move up.
  const entries: Partial<Record<keyof Metric, unknown>>[] = Array.isArray(value) ? value.slice(0, 4) : []
  return entries.flatMap(entry => {
    // The optional access lets a null entry drop out here too.
    if (!finite(entry?.value)) return []
    const { label, value, unit, compareTo, comparisonLabel, icon } = entry
    // An invalid compareTo removes just the comparison and the metric stays. An absent
    // comparisonLabel gets the template's words, but a given "" is respected and leaves the bare
    // number.
    return {
      label: textOf(label),
      value,
      unit: textOf(unit),
      compareTo: finite(compareTo) ? compareTo : undefined,
      comparisonLabel: textOf(comparisonLabel ?? own("对照", "Compared with")),
      icon: typeof icon === "string" ? icon : undefined,
    }
  })
}

/** Bars of one unit can be compared: the largest of them fills its card. */
function scalesOf(metrics: Metric[]): Map<string, number> {
  const scales = new Map<string, number>()
  // A missing compareTo counts as 0 and so cannot raise the scale. The tiny starting value keeps
  // the later division defined when all numbers of a unit are 0.
  for (const { unit, value, compareTo = 0 } of metrics)
    scales.set(unit, Math.max(scales.get(unit) ?? 1e-9, Math.abs(value), Math.abs(compareTo)))
  // With 40 kg compared with 50 on one card and 20 kg on another, the scale of kg is 50 and the
  // bars fill 80%, 100% and 40%.
  return scales
}

/** How far item i of so many has come in. They share out the narration, or else the first three quarters. */
function shareOf(input: SceneInput, i: number, items: number): number {
  const { frame, fps, durationInFrames, sentences, progress } = input
  // The heading asks for item 0 even when there are no metrics.
  const total = Math.max(1, items)
  const count = sentences.length
  // Without narration, four items in 200 frames start at about frames 6, 43, 81 and 118, and each
  // takes 0.45 seconds.
  if (!count) return ease((frame - ((i + 0.15) * 0.75 * durationInFrames) / total) / fps / 0.45)
  // Spreads the items evenly over the sentences: four items and two sentences give 0, 0, 1, 1; two
  // items and four sentences give 0 and 2.
  const index = Math.min(count - 1, Math.floor((i * count) / total))
  const { id, start, end } = sentences[index]
  // The first item that falls to this sentence, by the inverse of the division above; for sentence
  // 1 of 2 with four items it is 2.
  const first = Math.ceil((index * total) / count)
  const together = Math.ceil(((index + 1) * total) / count) - first
  // Items that share a sentence are staggered within it, with 0.6 held back for the last to come
  // in. Two items in a sentence of 4.6 start at 0 and 2; in one shorter than 0.6 they start
  // together.
  const offset = together > 1 ? ((i - first) * Math.max(0, end - start - 0.6)) / together : 0
  return ease(progress(id, offset))
}

type BackdropProps = { asset?: SceneAsset; input: SceneInput }

/** A picture behind everything, veiled so that texts stay readable over it. */
function Backdrop({ asset, input }: BackdropProps) {
  // With no asset the theme's plain background of the scene shows.
  if (!asset) return null
  const { background } = input.theme
  // Opaque at the left, where the heading and first column begin, and thinner towards the right,
  // where more of the picture shows. The appended opacity again needs six-digit hex colours.
  const veil = `linear-gradient(100deg, ${background} 0%, ${background}9E 48%, ${background}88 100%)`
  return (
    <div style={{ position: "absolute", inset: 0 }}>
      <Media asset={asset} frame={input.frame} fit={asset.fit ?? "cover"} />
      <div style={{ position: "absolute", inset: 0, background: veil }} />
    </div>
  )
}

/**
 * keep-all forbids breaks between Han characters, which leaves those that breakable inserts;
 * anywhere is the last resort for a word wider than its line.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
/**
 * Matched against a whole segment, so a word that merely contains one of these characters is not
 * affected.
 */
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const last = words.at(-1) ?? ""
    // After a numeral a single character is taken for a measure word, so "三" and "天" stay together
    // as "三天".
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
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
  // Widths are in ems and do not depend on the size, so one measurement serves all steps of the
  // loop.
  const words = measured(text)
  let size = largest
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

/**
 * Uses the same word division as breakable, so the lines counted break where the drawn ones may.
 */
const measured = (text: string) => wordsOf(text).map(emsOf)

function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    if (word > ems) return Number.POSITIVE_INFINITY
    // The word that does not fit opens the next line and is added to it below.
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
 * Rough widths by class of character, so that fitting needs no font or page and gives the same
 * result on every run.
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
  // An explicit choice skips the counting; any other value is ignored and the text decides.
  if (params.language === "zh" || params.language === "en") return params.language
  // Narration is counted with the parameters, so a scene with numbers alone on its cards still
  // follows its spoken language.
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const latin = count(/\p{sc=Latn}+/gu)
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  // The double negation leaves the letters of all remaining scripts, in runs: "Привет мир" counts
  // 2.
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

/**
 * Two strings may come without a third, which then is "". Values of other types, such as lists,
 * must name one for the other languages.
 */
type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}
// end of kit
