// 三个要点：标题下三张编号卡片，第 i 张跟第 i 句旁白升起，正在讲的一张描边；适合并列理由与小结。
// heading 标题、points 要点（都可用 ==词== 标强调色）；素材槽 point-1 至 point-3 是卡片配图，background 是底图。
import { assets, ease, Media, type SceneAsset, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The component applies neither max nor maxLength itself: it draws whatever list arrives.
 */
export const meta = {
  params: {
    heading: { label: "标题", type: "text", default: "", help: "可用 ==词== 标出强调色" },
    points: {
      label: "要点",
      type: "list",
      default: [],
      max: 3,
      maxLength: 14,
      help: "第 i 条跟第 i 句旁白出现，可用 ==词== 标出强调色",
    },
  },
}

export default function ThreePoints(input: SceneInput) {
  const { frame, durationInFrames, aspect, theme, sentences, params } = input
  const { t, box } = useScene(input)
  const slots = assets(input)
  const portrait = aspect === "portrait"
  const heading = textOf(params.heading)
  const points = listOf(params.points)
  // Slots count from 1, points from 0. A slot that is empty or holds audio leaves undefined at its
  // index, so pictures[i] stays matched to points[i].
  const pictures = points.map((_, i) => visible(slots[`point-${i + 1}`]))

  const last = Math.max(0, sentences.length - 1)
  // Entrance progress of each card. With two sentences and three points, last is 1: cards 0 and 1
  // follow their own sentences, and card 2 shares sentence 1 with a delay of 0.8 s. Without
  // sentences the cards start at 0, 0.8 and 1.6 s.
  const values = points.map((_, i) => {
    if (!sentences.length) return ease(t - i * STAGGER)
    return ease(input.progress(sentences[Math.min(i, last)].id, Math.max(0, i - last) * STAGGER))
  })
  // The latest card that has begun while its successor has not: values of 1, 0.4 and 0 give index
  // 1. The comparison is negated because values[i + 1] is undefined for the last card. Before the
  // first card starts the result is -1 and no border takes the accent.
  const active = values.findLastIndex((value, i) => value > 0 && !(values[i + 1] > 0))

  // A fourth card makes the others narrower.
  const columns = Math.max(3, points.length)
  // The gaps come off first: a box 1600 wide gives (1600 - 72) / 3, about 509 a card. One or two
  // points keep that third instead of stretching.
  const width = portrait ? box.width : (box.width - 36 * (columns - 1)) / columns
  const height = portrait ? 200 : Math.min(box.height - 240, 460)

  // One size for all cards: that of the text which needs the most room.
  const textWidths = pictures.map(picture => width - 84 - (portrait && picture ? height - 40 : 0))
  const sizes = points.map((point, i) => {
    // Height used up before the text: the number, its margin and, in landscape, the picture with
    // its margin. The figures repeat the card's styles below, so change both together. A card 460
    // high without a picture leaves 460 - 132 - 68 = 260.
    const above = portrait ? 72 + 14 : pictures[i] ? height * 0.34 + 22 + 56 + 18 : 72 + 60
    const room = height - above - (portrait ? 28 : 68)
    return fittingSize(plain(point), portrait ? 44 : 48, textWidths[i], room, 1.3)
  })
  // With no points this is Infinity, which reaches no style because there are no cards to draw
  // either.
  const size = Math.min(...sizes)
  // 176 holds two lines at full size (2 * 1.15 * 76 = 174.8) and ends above the landscape cards,
  // which begin at 220.
  const headingSize = fittingSize(plain(heading), portrait ? 64 : 76, box.width, portrait ? 150 : 176, 1.15)
  const rise = ease(t / 0.6)

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontWeight: 800,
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
          lineHeight: 1.15,
          opacity: rise,
          transform: `translateY(${(1 - rise) * 24}px)`,
        }}
      >
        {highlighted(heading, theme.accent, box.width / headingSize)}
      </div>
      {points.map((point, i) => (
        <div
          key={i}
          style={{
            position: "absolute",
            left: portrait ? box.left : box.left + i * (width + 36),
            top: portrait ? box.top + 200 + i * 230 : box.top + 220,
            width,
            height,
            boxSizing: "border-box",
            padding: 40,
            display: "flex",
            flexDirection: "column",
            justifyContent: portrait ? "center" : "flex-start",
            overflow: pictures[i] ? "hidden" : "visible",
            borderRadius: 28,
            border: `2px solid ${i === active ? theme.accent : `${theme.muted}44`}`,
            background: "#FFFFFF08",
            opacity: 0.15 + 0.85 * values[i],
            transform: `translateY(${(1 - values[i]) * 50}px)`,
          }}
        >
          {pictures[i] && (
            <div
              style={{
                flex: "none",
                overflow: "hidden",
                borderRadius: 16,
                ...(portrait
                  ? { position: "absolute", top: 28, right: 28, width: height - 60, height: height - 60 }
                  : { height: height * 0.34, marginBottom: 22 }),
              }}
            >
              <Media asset={pictures[i]} frame={frame} fit={pictures[i]?.fit ?? "cover"} />
            </div>
          )}
          <div
            style={{
              fontSize: pictures[i] && !portrait ? 56 : 72,
              fontWeight: 900,
              lineHeight: 1,
              fontVariantNumeric: "tabular-nums",
              color: theme.accent,
            }}
          >
            {String(i + 1).padStart(2, "0")}
          </div>
          <div
            style={{
              ...WRAP,
              marginTop: portrait ? 14 : pictures[i] ? 18 : 60,
              marginRight: portrait && pictures[i] ? height - 40 : 0,
              fontSize: size,
              lineHeight: 1.3,
            }}
          >
            {highlighted(point, theme.accent, textWidths[i] / size)}
          </div>
        </div>
      ))}
    </div>
  )
}

/** Seconds between points that share a sentence. */
const STAGGER = 0.8

const textOf = (value: unknown) => String(value ?? "")
const listOf = (value: unknown) => (Array.isArray(value) ? value.map(textOf) : [])
const visible = (asset?: SceneAsset) => (asset?.kind === "audio" ? undefined : asset)

type BackdropProps = { asset?: SceneAsset; input: SceneInput }

/** Behind everything: a picture, veiled so that texts stay readable over it, or a light in the lower right corner. */
function Backdrop({ asset, input }: BackdropProps) {
  const { frame, width, height, theme } = input
  if (asset) {
    const { background } = theme
    // Two hex digits are appended as alpha, so theme.background has to be a six-digit hex colour.
    // The veil is opaque at the left and thins to 9E, about 62%, then 88, about 53%.
    const veil = `linear-gradient(100deg, ${background} 0%, ${background}9E 48%, ${background}88 100%)`
    return (
      <div style={{ position: "absolute", inset: 0 }}>
        <Media asset={asset} frame={frame} fit={asset.fit ?? "cover"} />
        <div style={{ position: "absolute", inset: 0, background: veil }} />
      </div>
    )
  }
  // An upright frame has more room below its list.
  const size = Math.sqrt(width * height) * (height > width ? 1 : 0.64)
  // The viewBox has its origin in the middle, so the circles need no centre. The offsets put that
  // middle 0.2 of the size in from the right edge and 0.14 up from the bottom.
  return (
    <svg
      viewBox="-50 -50 100 100"
      fill="none"
      stroke={`${theme.muted}40`}
      strokeWidth={0.16}
      style={{
        position: "absolute",
        right: -size * 0.3,
        bottom: -size * 0.36,
        width: size,
        height: size,
        background: `radial-gradient(closest-side, ${theme.accent}4D, ${theme.accent}14 55%, ${theme.accent}00)`,
      }}
    >
      <circle r={10} />
      <circle r={16} />
      <circle r={22} />
    </svg>
  )
}

/**
 * The capture group makes split keep the marked words, at odd indexes: "a==b==c" becomes a, b, c.
 * A text that starts with a mark yields an empty first part, which keeps the count right.
 */
const MARKED = /==([^=]+)==/
const plain = (text: string) => text.split(MARKED).join("")

/** "==词==" in the accent colour. */
function highlighted(text: string, color: string, ems = Number.POSITIVE_INFINITY) {
  // Decided for the whole text, because a part may fit a line alone while the sentence does not.
  // Zero makes breakable add break places in each part that has several words.
  const whole = emsOf(plain(text)) <= ems ? ems : 0
  return text.split(MARKED).map((part, i) => (
    <span key={i} style={i % 2 ? { color } : undefined}>
      {breakable(part, whole)}
    </span>
  ))
}

const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const last = words.at(-1) ?? ""
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    // Spaces and closing marks are not word-like and hang on the word before; an opening bracket
    // starts a new word and then draws the next segment to itself.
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
  const words = wordsOf(text).map(emsOf)
  let size = largest
  // Shrinks by 2% a step until the text fits or the size has reached 40% of the largest, after 46
  // steps at most. At that floor the text may still be too big.
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    // Infinity fails the height test in fittingSize, so the type shrinks until its widest word
    // fits.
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

function widthOf(character: string): number {
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
