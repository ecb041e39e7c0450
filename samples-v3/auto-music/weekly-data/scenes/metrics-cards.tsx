// Up to four cards with true figures; the value bars grow as the narration comes to them.
import { assets, ease, Icon, Media, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * Turns a list of raw parameters into a grid of cards, sized from the free box of the frame.
 * metricsOf first cleans the list, largestByUnit then finds the figure against which bars of the
 * same unit are drawn, and shareOf gives the progress of a card, which sets both its opacity and
 * the length of its value bar. The order matters: scale, slots and timing count the cleaned
 * metrics, not the raw list. Stage draws the backdrop and fades the whole frame out, and
 * fittingSize shrinks texts that would be too wide.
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
        { key: "icon", label: "图标名", type: "text" },
      ],
    },
    legend: { label: "图例", type: "text", default: "本期｜条长表示绝对值", help: "有对比值的卡片才显示" },
  },
}

export default function MetricsCards(input: SceneInput) {
  const { aspect, params } = input
  const { t, box } = useScene(input)
  const heading = textOf(params.heading)
  const metrics = metricsOf(params.metrics)
  // Where a unit has nothing but zeros its largest is 0; the 1e-9 used as the least scale below
  // turns 0 / 0 into an empty bar.
  const largest = largestByUnit(metrics)

  // The tighter side decides: a box of 1800 by 720 gives min(2, 1) = 1, so sizes made from it fit
  // both ways.
  const unit = Math.min(box.width / 900, box.height / 720)
  const gap = Math.max(12, 20 * unit)
  const columns = aspect === "portrait" ? 1 : 2
  // At least one row, because an empty list would otherwise divide the height by 0.
  const rows = Math.max(1, Math.ceil(metrics.length / columns))
  const titleHeight = 0.16 * box.height
  const width = (box.width - gap * (columns - 1)) / columns
  // One gap per row is taken off, though there is one fewer between them, so a gap stays free at
  // the bottom. With a box height of 720, a gap of 20 and two rows, a card is 282.4 high and the
  // last one ends at 700.
  const height = (box.height - titleHeight - gap * rows) / rows

  return (
    <Stage input={input}>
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
          opacity: ease(t / 0.6),
        }}
      >
        {breakable(heading)}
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
            slot={`metric-${i + 1}`}
            scale={Math.max(1e-9, largest.get(metric.unit) ?? 0)}
            shown={shareOf(input, i, metrics.length)}
          />
        </div>
      ))}
    </Stage>
  )
}

/**
 * Follows from what metricsOf returns, so a field added there is known here too.
 */
type Metric = ReturnType<typeof metricsOf>[number]
type CardProps = {
  input: SceneInput
  metric: Metric
  /**
   * Key of the card's picture in the assets. It counts the cards that are left: if the second of
   * three items has no number, the third one takes metric-2.
   */
  slot: string
  /** The value that fills a bar. */
  scale: number
  /**
   * Progress of the entrance; the comparison bar fades with it but does not grow.
   */
  shown: number
  width: number
  height: number
  /**
   * Factor for pixel sizes, not to be confused with metric.unit, which is the text after the
   * figure.
   */
  unit: number
}

/**
 * The corner picture is placed absolutely while the card itself has no position, so the caller
 * must wrap the card in a positioned element with the same top left corner and size.
 */
function Card({ input, metric, slot, scale, shown, width, height, unit }: CardProps) {
  // Two hex digits of alpha are appended to accent, and to muted in Bar, so both must be six-digit
  // hex colours.
  const { accent, text, muted } = input.theme
  const { label, value, compareTo, icon } = metric
  const picture = assets(input)[slot]
  const padding = Math.min(30 * unit, 0.13 * height)
  // Stays 0 without picture or icon, which gives the label the whole inner width. A picture wins
  // over an icon.
  const corner = picture || icon ? Math.min(0.3 * height, 96 * unit) : 0
  // Room for text: padding on both sides and two borders of 2 * unit. A width of 440 with a
  // padding of 30 and a unit of 1 leaves 376.
  const inner = width - 2 * padding - 4 * unit
  const colon = /[a-z]$/i.test(metric.comparisonLabel) ? ": " : "："
  // A unit that begins with a Latin letter is set apart, as in "12 km", while "12%" stays
  // together.
  const space = /^[a-z]/i.test(metric.unit) ? " " : ""
  // Without compareTo this holds the word "undefined"; the checks below keep it from being drawn.
  const comparison = metric.comparisonLabel + colon + compareTo + space + metric.unit
  // An empty legend set in the parameters hides the line, since ?? falls back for null and
  // undefined but not for empty text.
  const legend = textOf(input.params.legend ?? meta.params.legend.default)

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
        borderRadius: 22 * unit,
        border: `${2 * unit}px solid ${accent}88`,
        background: `${accent}0d`,
        opacity: shown,
      }}
    >
      {corner > 0 && (
        <div style={{ position: "absolute", top: padding, right: padding, width: corner, height: corner }}>
          {picture ? (
            <Media asset={picture} frame={input.frame} />
          ) : (
            <Icon name={textOf(icon)} size={corner} color={accent} />
          )}
        </div>
      )}
      <div
        style={{
          fontSize: fittingSize(label, Math.min(27 * unit, 0.13 * height), inner - corner),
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
          gap: 8 * unit,
          marginTop: Math.min(14 * unit, 0.045 * height),
          whiteSpace: "nowrap",
        }}
      >
        <b
          style={{
            fontSize: Math.min(59 * unit, 0.25 * height),
            fontWeight: 900,
            lineHeight: 1.08,
            fontVariantNumeric: "tabular-nums",
            color: text,
          }}
        >
          {value}
        </b>
        <span style={{ fontSize: Math.min(25 * unit, 0.12 * height), color: accent }}>{metric.unit}</span>
      </div>
      <div
        style={{
          display: "flex",
          flexDirection: "column",
          gap: Math.min(10 * unit, 0.04 * height),
          marginTop: "auto",
          lineHeight: 1.15,
          color: muted,
        }}
      >
        {compareTo !== undefined && (
          <>
            <div style={{ fontSize: fittingSize(comparison, Math.min(24 * unit, 0.1 * height), inner) }}>
              {comparison}
            </div>
            <Bar share={Math.abs(compareTo) / scale} color={muted} track={muted} unit={unit} />
          </>
        )}
        <Bar share={(Math.abs(value) / scale) * shown} color={accent} track={muted} unit={unit} />
        {compareTo !== undefined && legend && (
          <div style={{ fontSize: fittingSize(legend, Math.min(24 * unit, 0.1 * height), inner) }}>{legend}</div>
        )}
      </div>
    </div>
  )
}

type BarProps = { share: number; color: string; track: string; unit: number }

function Bar({ share, color, track, unit }: BarProps) {
  // Also serves as the radius, so the ends are fully round.
  const height = Math.max(5, 9 * unit)
  return (
    <div style={{ height, overflow: "hidden", borderRadius: height, background: `${track}30` }}>
      <div style={{ width: `${100 * share}%`, height: "100%", borderRadius: height, background: color }} />
    </div>
  )
}

/**
 * Number.isFinite converts nothing, so a text such as "12" is refused along with NaN and Infinity.
 */
const finite = (value: unknown): value is number => Number.isFinite(value)

/** What has no number is left out rather than drawn as 0. */
function metricsOf(value: unknown) {
  // Cut to four before the check for numbers: if the first of five items has none, three cards
  // remain and the fifth is not moved up.
  return listOf(value)
    .slice(0, 4)
    .map(recordOf)
    .flatMap(({ label, value, unit, compareTo, comparisonLabel, icon }) => {
      if (!finite(value)) return []
      // Undefined switches off the comparison text, its bar and the legend in one go.
      const compared = finite(compareTo) ? compareTo : undefined
      return {
        label: textOf(label),
        value,
        unit: textOf(unit),
        compareTo: compared,
        comparisonLabel: textOf(comparisonLabel ?? "对比"),
        icon,
      }
    })
}

/** Bars of one unit can be compared: the largest value fills its card. */
function largestByUnit(metrics: Metric[]): Map<string, number> {
  const largest = new Map<string, number>()
  // Sizes count without their sign: -30 and 20 of one unit give 30, hence bars of 100% and 66.7%.
  // Units are matched as exact text.
  for (const { unit, value, compareTo = 0 } of metrics)
    largest.set(unit, Math.max(largest.get(unit) ?? 0, Math.abs(value), Math.abs(compareTo)))
  return largest
}

// kit ../../auto-music/cards.tsx
import type { CSSProperties, ReactNode } from "react"

const textOf = (value: unknown) => String(value ?? "")
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
/**
 * Anything that is not an object becomes an empty record, as destructuring null would throw.
 */
const recordOf = (value: unknown) => (typeof value === "object" && value ? value : {}) as Record<string, unknown>

/** The picture behind everything, if the film has one. */
function backdropOf(input: SceneInput) {
  const { background, scene } = assets(input)
  return background ?? scene
}

type StageProps = { input: SceneInput; background?: string; children: ReactNode }

/** The whole frame. A backdrop is veiled, so that texts stay readable over any picture. */
function Stage({ input, background = input.theme.background, children }: StageProps) {
  const { frame, durationInFrames, theme } = input
  const backdrop = backdropOf(input)
  // The endings are hex alpha, so the theme's background must be a six-digit hex colour.
  const [from, middle, to] = ["", "9e", "88"].map(alpha => theme.background + alpha)
  const cover: CSSProperties = { position: "absolute", inset: 0 }
  // With 100 frames, the value given to ease is 0 at frame 90 and 0.9 at frame 99, the last one.
  const opacity = 1 - ease((frame - (durationInFrames - 10)) / 10)
  return (
    <div style={{ ...cover, overflow: "hidden", background, color: theme.text, opacity }}>
      {backdrop && (
        <div style={cover}>
          <Media asset={backdrop} frame={frame} fit={backdrop.fit ?? "cover"} />
          <div style={{ ...cover, background: `linear-gradient(100deg, ${from} 0%, ${middle} 48%, ${to} 100%)` }} />
        </div>
      )}
      {children}
    </div>
  )
}

/** How far item i of so many has come in. They share out the narration, or else the first three quarters. */
function shareOf(input: SceneInput, i: number, items: number): number {
  const { frame, fps, durationInFrames, sentences, progress } = input
  const total = Math.max(1, items)
  const count = sentences.length
  // Without sentences, four items in 400 frames start at frames 11.25, 86.25, 161.25 and 236.25,
  // and take 0.45 seconds each.
  if (!count) return ease((frame - ((i + 0.15) * 0.75 * durationInFrames) / total) / Math.max(1, fps) / 0.45)
  // Spreads items evenly over sentences: four items over three sentences get 0, 0, 1 and 2.
  const index = Math.min(count - 1, Math.floor((i * count) / total))
  const { id, start, end } = sentences[index]
  const first = Math.ceil((index * total) / count)
  const together = Math.ceil(((index + 1) * total) / count) - first
  // Items that share a sentence start one after another inside it, leaving 0.6 at its end for the
  // last to come in. Two items in a sentence of 3.6 start at 0 and 1.5.
  const offset = together > 1 ? ((i - first) * Math.max(0, end - start - 0.6)) / together : 0
  return ease(progress(id, offset))
}

/**
 * keep-all forbids breaks inside Chinese words, so lines turn at the wbr marks from breakable;
 * anywhere is the way out for a word wider than the line.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    // Spaces and punctuation are segments too and join the word before them: "Up 5%." becomes "Up
    // " and "5%.". At the very start there is no such word, so the segment stands alone.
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
  const words = wordsOf(text).map(emsOf)
  const linesAt = (size: number) => {
    let [count, used] = [1, 0]
    for (const word of words) {
      // The first word of a line is placed whatever its width; the check after the loop deals with
      // words that are too wide.
      if (used && (used + word) * size > width) [count, used] = [count + 1, 0]
      used += word
    }
    // Empty text gives -Infinity here, so it counts as one line and keeps its full size.
    return Math.max(...words) * size > width ? Number.POSITIVE_INFINITY : count
  }
  let size = largest
  // Shrinks by 3% a step: 10 ems at size 24 in a width of 200 end at 19.99 after six steps. Below
  // 30% of the start it gives up, and the text may still be too wide.
  while (size > largest * 0.3 && linesAt(size) > lines) size *= 0.97
  return size
}
// end of kit
