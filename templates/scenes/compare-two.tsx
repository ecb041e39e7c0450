// 双栏对比：两张卡片左右并排（竖屏上下叠放），左卡跟第一句旁白，右卡跟第二句，要点随后逐条滑入。
// heading 标题、left 与 right 卡片 {label 眉题, title 标题, items 要点}、leftColor 与 rightColor 颜色；素材槽 left、right、background。
import { assets, ease, Media, type SceneAsset, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The dotted keys stand for fields of the objects params.left and params.right, which cardOf
 * unpacks. The two colours have no default, so leaving one empty lets the theme decide.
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

/**
 * All sizes follow from the box, the texts and the pictures, not from the time, so the layout
 * stays still while opacity and transforms move.
 */
export default function CompareTwo(input: SceneInput) {
  const { frame, durationInFrames, aspect, theme, sentences, params } = input
  const { t, box } = useScene(input)
  const slots = assets(input)
  const portrait = aspect === "portrait"
  const heading = String(params.heading ?? "")
  // The order matters: index 0 is the left card and 1 the right, and rise uses the same index to
  // pick a sentence. The colours use || so that an empty string also falls back to the theme.
  const cards = [
    { ...cardOf(params.left), color: String(params.leftColor || theme.muted), picture: visible(slots.left) },
    { ...cardOf(params.right), color: String(params.rightColor || theme.accent), picture: visible(slots.right) },
  ]

  // Progress of something that enters offset seconds after its card. Without sentences the third
  // item on the right starts at 1.5 + 0.3 + 0.8 = 2.6 s. With one sentence the same delays count
  // from that sentence. With two or more, each card follows its own, and sentences after the
  // second bring nothing in.
  const rise = (card: number, offset: number) => {
    if (!sentences.length) return ease(t - card * ALONE - offset)
    if (sentences.length === 1) return ease(input.progress(sentences[0].id, card * ALONE + offset))
    return ease(input.progress(sentences[card].id, offset))
  }

  // 180 (portrait) and 190 are the space kept for the heading; the top of the cards below uses the
  // same numbers, so change them together. A landscape box 1600 wide gives cards of (1600 - 48) /
  // 2 = 776.
  const width = portrait ? box.width : (box.width - GAP) / 2
  const height = portrait ? (box.height - 180 - GAP) / 2 : box.height - 190
  // The 4 is the border of 2 px on both sides, which border-box counts into the width: 776 - 88 -
  // 4 = 684.
  const inner = width - 2 * PADDING - 4

  // Both cards share their sizes, and their texts start on one line: the fuller card decides.
  const largest = portrait ? 52 : 60
  const titles = cards.map(({ title }) => title)
  // 2.4 times the size is two lines at line height 1.2.
  const titleSize = Math.min(...titles.map(title => fittingSize(title, largest, inner, largest * 2.4, 1.2)))
  const titleLines = Math.max(...titles.map(title => linesOf(measured(title), inner / titleSize)))
  // A word too long for any line is broken by the browser: such a title gets all the height a title may have.
  const titleHeight = Number.isFinite(titleLines) ? titleLines * titleSize * 1.2 : largest * 2.4
  // What remains under the title: 34 is the minimum height of the label and 12 the margin below
  // it.
  const room = height - 2 * PADDING - 4 - 34 - 12 - titleHeight

  // One picture is enough to take space from the items of both cards, because they share one item
  // size.
  const hasPicture = cards.some(({ picture }) => picture)
  // Widths are kept in ems, which don't depend on the type size, so the loop below can try many
  // sizes without splitting the texts again.
  const lists = cards.map(({ items }) => items.map(measured))
  // 32 is the dot of 14 plus the gap of 18 beside each item.
  const itemsAt = (size: number) => Math.max(...lists.map(items => itemsHeight(items, size, inner - 32)))
  // The picture gives way to the items rather than let them become too small to read.
  const share = height * (portrait ? 0.34 : 0.3)
  // The picture gets what items of 28 px leave over, but at least half its share and at most all
  // of it. In a landscape card 700 high the share is 210: with a room of 418 and items needing
  // 250, it becomes 418 - 24 - 250 = 144.
  const pictureHeight = hasPicture ? Math.min(share, Math.max(share / 2, room - 24 - itemsAt(28))) : 0
  const left = room - (hasPicture ? pictureHeight + 24 : 0)
  let itemSize = 38
  // Stops at 16 even if the items still don't fit; the card then cuts off the rest.
  while (itemSize > 16 && itemsAt(itemSize) > left) itemSize--

  // The limit of 150 stays below the space kept for the heading. In landscape, two lines at 76
  // would need 167, so the type shrinks to about 67.
  const headingSize = fittingSize(heading, portrait ? 64 : 76, box.width, 150, 1.1)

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
          opacity: ease(t / 0.6),
        }}
      >
        {breakable(heading, box.width / headingSize)}
      </div>
      {cards.map(({ label, title, items, color, picture }, card) => {
        // A card that hasn't come yet is still faintly there, at a tenth of its opacity.
        const value = rise(card, 0)
        // color-mix takes any CSS colour, so the card colours need not be hexadecimal.
        const tint = (percent: number) => `color-mix(in srgb, ${color} ${percent}%, transparent)`
        return (
          <div
            key={card}
            style={{
              ...WRAP,
              position: "absolute",
              left: portrait ? box.left : box.left + card * (width + GAP),
              top: portrait ? box.top + 180 + card * (height + GAP) : box.top + 190,
              width,
              height,
              boxSizing: "border-box",
              overflow: "hidden",
              padding: PADDING,
              borderRadius: 30,
              border: `2px solid ${tint(60)}`,
              backgroundColor: "#FFFFFF08",
              backgroundImage: `radial-gradient(circle at 100% 100%, ${tint(14)}, ${tint(0)} 70%)`,
              opacity: 0.1 + 0.9 * value,
              transform: `translateY(${(1 - value) * 40}px)`,
            }}
          >
            <div
              style={{ minHeight: 34, fontSize: 28, fontWeight: 700, lineHeight: 1.2, letterSpacing: "0.16em", color }}
            >
              {label}
            </div>
            <div
              style={{ marginTop: 12, minHeight: titleHeight, fontSize: titleSize, fontWeight: 900, lineHeight: 1.2 }}
            >
              {breakable(title, inner / titleSize)}
            </div>
            {picture && (
              <div style={{ height: pictureHeight, marginTop: 24, overflow: "hidden", borderRadius: 18 }}>
                <Media
                  asset={picture}
                  frame={frame}
                  style={picture.fit === "cover" ? undefined : { width: "auto", maxWidth: "100%", borderRadius: 18 }}
                />
              </div>
            )}
            {items.map((item, i) => {
              const shown = rise(card, 0.3 + i * 0.4)
              return (
                <div
                  key={i}
                  style={{
                    display: "flex",
                    gap: 18,
                    marginTop: (i ? 1 : 2) * gapAt(itemSize),
                    minHeight: itemSize * 1.3,
                    fontSize: itemSize,
                    lineHeight: 1.3,
                    opacity: shown,
                    transform: `translateX(${(shown - 1) * 20}px)`,
                  }}
                >
                  <i
                    style={{
                      flex: "none",
                      width: 14,
                      height: 14,
                      marginTop: itemSize * 0.65 - 7,
                      borderRadius: "50%",
                      background: color,
                    }}
                  />
                  <span>{breakable(item, (inner - 32) / itemSize)}</span>
                </div>
              )
            })}
          </div>
        )
      })}
    </div>
  )
}

const GAP = 48
const PADDING = 44
/** Seconds until the right card comes when it has no sentence of its own. */
const ALONE = 1.5

/**
 * Objects, lists and null become empty text instead of something like "[object Object]" on screen.
 */
const textOf = (value: unknown) => (typeof value === "string" || typeof value === "number" ? String(value) : "")
/**
 * Also passes undefined through, which lets ?? try the next slot.
 */
const visible = (asset?: SceneAsset) => (asset?.kind === "audio" ? undefined : asset)

/** 20 px between items of full size. */
const gapAt = (size: number) => (size * 20) / 38

/**
 * The first item has a double margin, hence one gap more than items. Three items of one line at 38
 * px take 3 * 49.4 + 4 * 20 = 228.2; an empty list takes 0.
 */
function itemsHeight(items: number[][], size: number, width: number): number {
  const lines = items.reduce((sum, item) => sum + linesOf(item, width / size), 0)
  return items.length && lines * size * 1.3 + (items.length + 1) * gapAt(size)
}

/**
 * Accepts a missing card or a missing list and gives empty values, so the layout above needs no
 * checks.
 */
function cardOf(value: unknown) {
  const { label, title, items } = (value ?? {}) as Record<string, unknown>
  return { label: textOf(label), title: textOf(title), items: Array.isArray(items) ? items.map(textOf) : [] }
}

type BackdropProps = { asset?: SceneAsset; input: SceneInput }

/** A picture behind everything, veiled so that texts stay readable over it. */
function Backdrop({ asset, input }: BackdropProps) {
  if (!asset) return null
  // 9E and 88 are appended as alpha digits (about 62% and 53%), so the theme background has to be
  // a six-digit hex colour.
  const { background } = input.theme
  const veil = `linear-gradient(100deg, ${background} 0%, ${background}9E 48%, ${background}88 100%)`
  return (
    <div style={{ position: "absolute", inset: 0 }}>
      <Media asset={asset} frame={input.frame} fit={asset.fit ?? "cover"} />
      <div style={{ position: "absolute", inset: 0, background: veil }} />
    </div>
  )
}

/**
 * keep-all stops the browser from breaking between Chinese characters, which leaves the <wbr>
 * places of breakable; anywhere is the last resort for a word wider than its line.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const last = words.at(-1) ?? ""
    // A single character after a numeral: 三 and 个 become 三个.
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    // An opening bracket starts a new word and pulls the next segment to itself, so （你好） stays in
    // one piece.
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
  // Gives up at about 40% of the largest size, so the text may still be too high there.
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

const measured = (text: string) => wordsOf(text).map(emsOf)

/**
 * Fills lines greedily: widths 3, 3, 3 in a line of 7 ems give two lines. An empty text counts as
 * one line.
 */
function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    // Infinity makes fittingSize go on shrinking until the word fits whole.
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
 * The order of the tests matters: I, J, M and W must be caught before the general case for
 * capitals. "AB1" gives 0.78 + 0.78 + 0.64 = 2.2 ems.
 */
function widthOf(character: string): number {
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
