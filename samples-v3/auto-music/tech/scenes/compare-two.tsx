// Two cards side by side: the first comes with the first sentence, the second with the second one.
import { assets, ease, Media, type SceneAsset, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The dotted keys stand for fields nested in params.left and params.right, which the component
 * reads as records. The two colours have no default, so a missing or empty one falls through to
 * the theme.
 */
export const meta = {
  params: {
    heading: { label: "标题", type: "text", default: "" },
    "left.label": { label: "左卡眉题", type: "text", default: "" },
    "left.title": { label: "左卡标题", type: "text", default: "" },
    "left.items": { label: "左卡要点", type: "list", default: [] },
    "right.label": { label: "右卡眉题", type: "text", default: "" },
    "right.title": { label: "右卡标题", type: "text", default: "" },
    "right.items": { label: "右卡要点", type: "list", default: [] },
    leftColor: { label: "左卡颜色", type: "color", help: "留空跟随主题的次要色" },
    rightColor: { label: "右卡颜色", type: "color", help: "留空跟随主题强调色" },
  },
}

export default function CompareTwo(input: SceneInput) {
  const { aspect, theme, sentences, params, progress } = input
  const { t, box } = useScene(input)
  const portrait = aspect === "portrait"
  const heading = textOf(params.heading)
  const pictures = assets(input)
  const width = portrait ? box.width : (box.width - GAP) / 2
  // 180 and 190 are the space kept for the heading and must match the tops given to the cards
  // below. In portrait 180 + two heights + GAP adds up to box.height, so the second card ends at
  // the lower edge of the box.
  const height = portrait ? (box.height - 180 - GAP) / 2 : box.height - 190
  // The spread comes first, so that the resolved colour and the picture win over fields of the
  // same name in the params.
  const cards = [
    { ...recordOf(params.left), color: textOf(params.leftColor || theme.muted), picture: pictures.left },
    { ...recordOf(params.right), color: textOf(params.rightColor || theme.accent), picture: pictures.right },
  ]
  // A card without a sentence of its own hangs on the first sentence, 1.5 seconds later for each
  // place. With one sentence, the second card's first item (offset 0.3) waits for 1.5 + 0.3 = 1.8
  // seconds.
  const cardAt = (k: number, offset: number) => {
    const own = sentences[k]
    return ease(own ? progress(own.id, offset) : progress(sentences[0]?.id ?? "", 1.5 * k + offset))
  }

  return (
    <Stage input={input}>
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: box.top,
          width: box.width,
          fontSize: fittingSize(heading, portrait ? 64 : 76, box.width),
          fontWeight: 800,
          lineHeight: 1.2,
          opacity: ease(t / 0.6),
        }}
      >
        {heading}
      </div>
      {cards.map((card, k) => (
        <div
          key={k}
          style={{
            position: "absolute",
            left: portrait ? box.left : box.left + k * (width + GAP),
            top: portrait ? box.top + 180 + k * (height + GAP) : box.top + 190,
          }}
        >
          <Card {...{ input, card, width, height }} revealAt={offset => cardAt(k, offset)} />
        </div>
      ))}
    </Stage>
  )
}

/**
 * Divides the cards side by side in landscape and one above the other in portrait. A box 1000 wide
 * gives cards of (1000 - 48) / 2 = 476.
 */
const GAP = 48
const PADDING = 44

/**
 * Apart from colour and picture, the card's fields come unchecked from the params, so Card reads
 * them through textOf and listOf.
 */
type CardProps = {
  input: SceneInput
  card: Record<string, unknown> & { color: string; picture?: SceneAsset }
  width: number
  height: number
  /** How far something has come in that follows the card by so many seconds. */
  revealAt: (offset: number) => number
}

function Card({ input, card, width, height, revealAt }: CardProps) {
  const { color, picture } = card
  const portrait = input.aspect === "portrait"
  const title = textOf(card.title)
  // The box is sized with its border, so both paddings and both 2px borders go off: 476 - 88 - 4 =
  // 384. The title and the items are fitted to this width.
  const inner = width - 2 * PADDING - 4
  // At 0 the card is still drawn at a tenth of its opacity and 40px low, so its place is visible
  // before its turn comes.
  const shown = revealAt(0)
  return (
    <div
      style={{
        width,
        height,
        boxSizing: "border-box",
        padding: PADDING,
        borderRadius: 30,
        border: `2px solid ${color}99`,
        background: "#ffffff08",
        opacity: 0.1 + 0.9 * shown,
        transform: `translateY(${(1 - shown) * 40}px)`,
      }}
    >
      <div style={{ fontSize: 28, fontWeight: 700, letterSpacing: "0.16em", color }}>{textOf(card.label)}</div>
      <div
        style={{
          ...WRAP,
          marginTop: 12,
          fontSize: fittingSize(title, portrait ? 52 : 60, inner),
          fontWeight: 900,
          lineHeight: 1.2,
        }}
      >
        {breakable(title)}
      </div>
      {picture && (
        <div style={{ height: (portrait ? 0.34 : 0.3) * height, marginTop: 24, overflow: "hidden", borderRadius: 18 }}>
          <Media asset={picture} frame={input.frame} />
        </div>
      )}
      {listOf(card.items).map((item, i) => {
        // Items follow the card after 0.3, 0.7, 1.1 seconds and so on, sliding in from 20px to the
        // left. Their text is fitted to inner - 32, because the dot (14) and the gap (18) share
        // the line.
        const line = revealAt(0.3 + 0.4 * i)
        return (
          <div
            key={i}
            style={{
              display: "flex",
              alignItems: "center",
              gap: 18,
              marginTop: i ? 20 : 40,
              fontSize: fittingSize(textOf(item), 38, inner - 32, 2),
              lineHeight: 1.3,
              opacity: line,
              transform: `translateX(${(line - 1) * 20}px)`,
            }}
          >
            <i style={{ flex: "none", width: 14, height: 14, borderRadius: 7, background: color }} />
            <span style={WRAP}>{breakable(textOf(item))}</span>
          </div>
        )
      })}
    </div>
  )
}

// kit ../../auto-music/cards.tsx
import type { CSSProperties, ReactNode } from "react"

/**
 * Null and undefined become empty text, while 0 and false are kept as "0" and "false".
 */
const textOf = (value: unknown) => String(value ?? "")
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
/**
 * Null has the type "object" too, hence the second test. Reading a field of the result never
 * throws; it gives undefined at worst.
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
  // The alpha is appended as two hex digits, so theme.background has to be a six-digit hex colour.
  // The empty suffix leaves the left edge opaque, and the picture shows through towards the right.
  const [from, middle, to] = ["", "9e", "88"].map(alpha => theme.background + alpha)
  const cover: CSSProperties = { position: "absolute", inset: 0 }
  // Fades out over the last 10 frames: of 150 frames, the fade starts at 140. Before that the
  // argument is negative, so this counts on ease to hold such values at 0.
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

/**
 * With keep-all, Chinese text breaks only where breakable puts a mark; overflowWrap still splits a
 * word that is wider than its line.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    // Spaces are not word-like either, so "hello, world" gives "hello, " and "world". The first
    // segment is pushed whatever it is, since there is nothing to join it to.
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
  // Fills lines greedily. Three words of 3 ems at size 40 in a width of 300: two take 240, the
  // third would make 360, so the count is 2.
  const linesAt = (size: number) => {
    let [count, used] = [1, 0]
    for (const word of words) {
      if (used && (used + word) * size > width) [count, used] = [count + 1, 0]
      used += word
    }
    // A word wider than the line counts as infinitely many lines, which keeps the loop below
    // shrinking. For empty text the maximum is -Infinity, the count stays 1 and the size is not
    // reduced.
    return Math.max(...words) * size > width ? Number.POSITIVE_INFINITY : count
  }
  let size = largest
  // Shrinks in steps of 3% and gives up at about 0.3 of the largest size, after 40 steps at most,
  // so the text may still not fit at the size returned.
  while (size > largest * 0.3 && linesAt(size) > lines) size *= 0.97
  return size
}
// end of kit
