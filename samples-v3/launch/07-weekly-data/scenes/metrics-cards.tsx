// Up to four cards with true figures, each with a bar for this week and one to compare it with.
import { ease, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * Only the defaults of `note` and `currentLabel` are read by the code below. An unset heading or
 * metrics list becomes empty through `textOf` and `listOf`, and the fallback for `comparisonLabel`
 * is in `metricsOf`.
 */
export const meta = {
  params: {
    heading: { label: "标题", type: "text", default: "" },
    metrics: {
      label: "指标",
      type: "list",
      default: [],
      max: 4,
      help: "没有数值的项不显示",
      item: [
        { key: "label", label: "名称", type: "text" },
        { key: "value", label: "数值", type: "number" },
        { key: "unit", label: "单位", type: "text" },
        { key: "compareTo", label: "对比值", type: "number" },
        { key: "comparisonLabel", label: "对比说明", type: "text" },
      ],
    },
    note: {
      label: "口径说明",
      type: "text",
      default: "虚构演示数据，与上周同名同单位指标对比",
      help: "标题下面的小字",
    },
    currentLabel: { label: "本期名称", type: "text", default: "本周", help: "每张卡片下方，本期数值前面" },
  },
}

export default function MetricsCards(input: SceneInput) {
  const { aspect, theme, params } = input
  const { t, box } = useScene(input)
  const heading = textOf(params.heading)
  const note = textOf(params.note ?? meta.params.note.default)
  // Entries without a number are already gone here, so columns, scales and timing count only the
  // cards that are drawn.
  const metrics = metricsOf(params.metrics)

  // The design space is 900 by 720 and the tighter side decides: a box of 1800 by 1080 gives 1.5,
  // not 2.
  const unit = Math.min(box.width / 900, box.height / 720)
  const gap = Math.max(12, 20 * unit)
  // Three cards stand side by side and four form two rows of two; portrait stacks them.
  const columns = aspect === "portrait" ? 1 : metrics.length === 3 ? 3 : 2
  // At least one row, or an empty list would make the height below divide by zero.
  const rows = Math.max(1, Math.ceil(metrics.length / columns))
  const titleHeight = 0.16 * box.height
  const width = (box.width - gap * (columns - 1)) / columns
  // One gap is taken off per row, so a gap stays free under the last card. With a box 1000 high, a
  // gap of 20 and two rows, cards are 400 high, start at 160 and 580, and end at 980.
  const height = (box.height - titleHeight - gap * rows) / rows
  const opacity = ease(t / 0.6)

  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: theme.background }}>
      <div
        style={{
          ...WRAP,
          position: "absolute",
          left: box.left,
          top: box.top,
          width: box.width,
          fontSize: fittingSize(heading, Math.min(60 * unit, 0.57 * titleHeight), box.width),
          fontWeight: 800,
          lineHeight: 1.1,
          color: theme.text,
          opacity,
        }}
      >
        {breakable(heading)}
      </div>
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: box.top + 0.58 * titleHeight,
          fontSize: fittingSize(note, Math.min(30 * unit, 0.29 * titleHeight), box.width),
          color: theme.muted,
          opacity,
        }}
      >
        {note}
      </div>
      {metrics.map((metric, i) => (
        <div
          key={i}
          style={{
            position: "absolute",
            left: box.left + (i % columns) * (width + gap),
            top: box.top + titleHeight + Math.floor(i / columns) * (height + gap),
          }}
        >
          <Card
            {...{ input, metric, width, height, unit }}
            scale={largestOf(metrics, metric.unit)}
            shown={shareOf(input, i, metrics.length)}
          />
        </div>
      ))}
    </div>
  )
}

/**
 * Derived from `metricsOf`, so a field added there reaches the cards without a second declaration.
 */
type Metric = ReturnType<typeof metricsOf>[number]
type CardProps = {
  input: SceneInput
  metric: Metric
  /** The value that fills a bar. */
  scale: number
  /**
   * From `shareOf`: it sets the card's opacity and also the growth of the current bar.
   */
  shown: number
  width: number
  height: number
  unit: number
}

function Card({ input, metric, scale, shown, width, height, unit }: CardProps) {
  const { accent, text, muted } = input.theme
  const { label, value, compareTo, comparisonLabel } = metric
  const padding = Math.min(42 * unit, 0.07 * height)
  // The last term is the border, 2 units on each side, which `border-box` counts within the width.
  const inner = width - 2 * padding - 4 * unit
  const barHeight = Math.min(30 * unit, 0.05 * height)
  // The row keeps 1.08 times this height even when a long number is set smaller, so the bars below
  // don't move.
  const numberSize = Math.min(176 * unit, 0.38 * width, 0.29 * height)
  const unitSize = Math.min(43 * unit, 0.09 * width)
  // A long unit takes its room from the number, so that both stay on one line.
  const valueSize = fittingSize(String(value), numberSize, inner - 13 * unit - emsOf(metric.unit) * unitSize)

  const bar = (name: string, number: number, share: number, color: string, fontWeight: number) => {
    // A space precedes the unit only if it starts with a Latin letter: "12 km", but "12%". The
    // track and the card append two hex digits of alpha to theme colours, which therefore have to
    // be in `#rrggbb` form.
    const caption = `${name}\u3000${number}${/^[a-z]/i.test(metric.unit) ? " " : ""}${metric.unit}`
    return (
      <div>
        <div
          style={{
            fontSize: fittingSize(caption, Math.min(34 * unit, 0.075 * width), inner),
            fontWeight,
            lineHeight: 1.12,
            color,
          }}
        >
          {caption}
        </div>
        <div style={{ height: barHeight, marginTop: 11 * unit, borderRadius: barHeight, background: `${muted}30` }}>
          <div style={{ width: `${100 * share}%`, height: "100%", borderRadius: barHeight, background: color }} />
        </div>
      </div>
    )
  }

  // The comparison bar has its full length from the start while the current one grows. With 80
  // against 100 and a scale of 100, they end at 100% and 80%. Negative values are drawn by
  // magnitude; the caption keeps the sign.
  return (
    <div
      style={{
        width,
        height,
        boxSizing: "border-box",
        overflow: "hidden",
        padding,
        display: "flex",
        flexDirection: "column",
        justifyContent: "center",
        borderRadius: 22 * unit,
        border: `${2 * unit}px solid ${accent}88`,
        background: `${accent}0d`,
        opacity: shown,
      }}
    >
      <div
        style={{
          fontSize: fittingSize(label, Math.min(42 * unit, 0.09 * width), inner),
          fontWeight: 700,
          lineHeight: 1.2,
          color: muted,
        }}
      >
        {label}
      </div>
      <div
        style={{
          display: "flex",
          alignItems: "baseline",
          gap: 13 * unit,
          height: 1.08 * numberSize,
          marginTop: 28 * unit,
          whiteSpace: "nowrap",
        }}
      >
        <b
          style={{
            fontSize: valueSize,
            fontWeight: 900,
            lineHeight: `${1.08 * numberSize}px`,
            fontVariantNumeric: "tabular-nums",
            color: text,
          }}
        >
          {value}
        </b>
        <span style={{ fontSize: unitSize, fontWeight: 700, color: accent }}>{metric.unit}</span>
      </div>
      <div style={{ display: "flex", flexDirection: "column", gap: 34 * unit, marginTop: 38 * unit }}>
        {compareTo !== undefined && bar(comparisonLabel, compareTo, Math.abs(compareTo) / scale, muted, 650)}
        {bar(
          textOf(input.params.currentLabel ?? meta.params.currentLabel.default),
          value,
          (Math.abs(value) / scale) * shown,
          accent,
          750,
        )}
      </div>
    </div>
  )
}

/**
 * `Number.isFinite` converts nothing, so "12", null, NaN and Infinity all fail.
 */
const finite = (value: unknown): value is number => Number.isFinite(value)

/** What has no number is left out rather than drawn as 0. */
function metricsOf(value: unknown) {
  // The cut to four comes before the filtering, so a fifth entry doesn't move up when an earlier
  // one is dropped.
  return listOf(value)
    .slice(0, 4)
    .map(recordOf)
    .flatMap(({ label, value, unit, compareTo, comparisonLabel }) => {
      if (!finite(value)) return []
      return {
        label: textOf(label),
        value,
        unit: textOf(unit),
        compareTo: finite(compareTo) ? compareTo : undefined,
        comparisonLabel: textOf(comparisonLabel ?? "对比"),
      }
    })
}

/** Bars of one unit can be compared: its largest value fills a bar. */
function largestOf(metrics: Metric[], unit: string): number {
  // Units must match exactly. Values 80 and 120 with a comparison of 100, all in one unit, give a
  // scale of 120. The tiny minimum keeps a group of zeros from dividing 0 by 0.
  const alike = metrics.filter(metric => metric.unit === unit)
  return Math.max(1e-9, ...alike.flatMap(({ value, compareTo = 0 }) => [Math.abs(value), Math.abs(compareTo)]))
}

// kit ../../auto-music/cards.tsx
const textOf = (value: unknown) => String(value ?? "")
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
/**
 * `typeof null` is "object", hence the second test. Other values become an empty record, whose
 * missing `value` makes `metricsOf` drop the entry.
 */
const recordOf = (value: unknown) => (typeof value === "object" && value ? value : {}) as Record<string, unknown>

/** How far item i of so many has come in. They share out the narration, or else the first three quarters. */
function shareOf(input: SceneInput, i: number, items: number): number {
  const { frame, fps, durationInFrames, sentences, progress } = input
  const total = Math.max(1, items)
  const count = sentences.length
  // Without sentences, starts are spread by frame: four items over 300 frames begin from about
  // frame 8 to frame 177, each ramping over 0.45 seconds.
  if (!count) return ease((frame - ((i + 0.15) * 0.75 * durationInFrames) / total) / Math.max(1, fps) / 0.45)
  // Items are dealt to sentences in order: with four items and two sentences, 0 and 1 share the
  // first, 2 and 3 the second.
  const index = Math.min(count - 1, Math.floor((i * count) / total))
  const { id, start, end } = sentences[index]
  // The first item of this sentence; the next line counts how many share it. For the second
  // sentence above that gives 2 and 2.
  const first = Math.ceil((index * total) / count)
  const together = Math.ceil(((index + 1) * total) / count) - first
  // Items sharing a sentence are staggered within it, less 0.6 at the end. Two items in a sentence
  // of length 4.6 get offsets 0 and 2; in one shorter than 0.6 they come together.
  const offset = together > 1 ? ((i - first) * Math.max(0, end - start - 0.6)) / together : 0
  return ease(progress(id, offset))
}

/**
 * `keep-all` stops breaks between Chinese characters, leaving spaces and the `<wbr>` marks from
 * `breakable`; `anywhere` is the last resort for a word wider than the box.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    // The first segment has nothing to join, so it is kept even if it is punctuation. Segments 我,
    // 的, 书, 。 become 我的 and 书。, and joining the result restores the text.
    if (words.length && (!isWordLike || /^[的了着过地得们吗呢吧啊]$/.test(segment))) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

const breakable = (text: string) => wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

/** A little more than bold type takes. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.74 : 0.57), 0)

/** The size, or the largest one below it at which the text fits into so many lines with its words whole. */
function fittingSize(text: string, largest: number, width: number, lines = 1): number {
  // Widths are in ems, so they are measured once and multiplied by each size tried. Empty text
  // gives no words and returns `largest` unchanged.
  const words = wordsOf(text).map(emsOf)
  const linesAt = (size: number) => {
    let [count, used] = [1, 0]
    for (const word of words) {
      // `used` is 0 at the start of a line, so a wide word never opens an empty one; the check
      // after the loop rejects that size instead.
      if (used && (used + word) * size > width) [count, used] = [count + 1, 0]
      used += word
    }
    return Math.max(...words) * size > width ? Number.POSITIVE_INFINITY : count
  }
  let size = largest
  // Words of 4 and 3 ems in a width of 600 go from 100 to about 83.3 in six steps. Shrinking ends
  // just below 0.3 of `largest`, even if the text is still too wide.
  while (size > largest * 0.3 && linesAt(size) > lines) size *= 0.97
  return size
}
// end of kit
