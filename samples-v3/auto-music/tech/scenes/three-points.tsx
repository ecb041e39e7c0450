// Numbered cards, one for each sentence; the one that is spoken of has a bright frame.
import { assets, ease, Media, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The layout counts on the limit of three: the landscape cards are a third of the row wide,
 * however few there are.
 */
export const meta = {
  params: {
    heading: { label: "标题", type: "text", default: "" },
    points: { label: "要点", type: "list", default: [], max: 3, help: "第 i 条跟第 i 句旁白出现" },
  },
}

export default function ThreePoints(input: SceneInput) {
  const { aspect, theme, sentences, params, progress } = input
  const { t, box } = useScene(input)
  const portrait = aspect === "portrait"
  const heading = textOf(params.heading)
  const points = listOf(params.points).map(textOf)
  const pictures = assets(input)

  // Kept at 0 when there are no sentences; the lookup below then finds none and passes an empty
  // id.
  const last = Math.max(0, sentences.length - 1)
  // Points beyond the last sentence share it, 0.8 seconds apart. With two sentences, the third
  // point comes 0.8 seconds into the second.
  const shown = points.map((_, i) =>
    ease(progress(sentences[Math.min(i, last)]?.id ?? "", Math.max(0, i - last) * 0.8)),
  )
  // The bright frame moves on as soon as the next card begins to appear. After the last card
  // shown[i + 1] is undefined, so that one keeps it.
  const isCurrent = (i: number) => shown[i] > 0 && !shown[i + 1]
  // 72 is two gaps of 36, the same 36 as in the cards' left. A box 1152 wide gives cards of 360 at
  // 0, 396 and 792.
  const width = portrait ? box.width : (box.width - 72) / 3
  // Portrait cards are 200 high at steps of 230, which leaves 30 between them. In landscape they
  // start 220 below the top of the box, so 240 leaves 20 free at the bottom.
  const height = portrait ? 200 : Math.min(box.height - 240, 460)
  const rise = ease(t / 0.6)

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
          opacity: rise,
          transform: `translateY(${(1 - rise) * 24}px)`,
        }}
      >
        {heading}
      </div>
      {points.map((point, i) => {
        const picture = pictures[`point-${i + 1}`]
        // Only portrait uses this: a picture of 140 in a card of 200, set 30 from the top and the
        // right.
        const square = height - 60
        // In portrait the picture is taken out of the flow, so the text needs a right margin to
        // clear it: 160 on top of the padding of 40 ends it 30 before the picture. In landscape
        // the picture stands above the number, which shrinks from 72 to 56. The 84 taken off the
        // text's width is two paddings of 40 and two borders of 2.
        return (
          <div
            key={i}
            style={{
              position: "absolute",
              left: portrait ? box.left : box.left + i * (width + 36),
              top: portrait ? box.top + 200 + 230 * i : box.top + 220,
              width,
              height,
              boxSizing: "border-box",
              padding: 40,
              overflow: picture ? "hidden" : undefined,
              borderRadius: 28,
              border: `2px solid ${isCurrent(i) ? theme.accent : `${theme.muted}44`}`,
              background: "#ffffff08",
              opacity: 0.15 + 0.85 * shown[i],
              transform: `translateY(${(1 - shown[i]) * 50}px)`,
            }}
          >
            {picture && (
              <div
                style={{
                  overflow: "hidden",
                  borderRadius: 16,
                  ...(portrait
                    ? { position: "absolute", top: 30, right: 30, width: square, height: square }
                    : { height: 0.34 * height, marginBottom: 22 }),
                }}
              >
                <Media asset={picture} frame={input.frame} fit={picture.fit ?? "cover"} />
              </div>
            )}
            <div
              style={{ fontSize: picture && !portrait ? 56 : 72, fontWeight: 900, lineHeight: 1, color: theme.accent }}
            >
              {String(i + 1).padStart(2, "0")}
            </div>
            <div
              style={{
                ...WRAP,
                marginTop: portrait ? 14 : picture ? 18 : 60,
                marginRight: portrait && picture ? height - 40 : 0,
                fontSize: portrait ? 44 : fittingSize(point, 48, width - 84, 3),
                fontWeight: 800,
                lineHeight: 1.3,
              }}
            >
              {breakable(point)}
            </div>
          </div>
        )
      })}
    </Stage>
  )
}

// kit ../../auto-music/cards.tsx
import type { CSSProperties, ReactNode } from "react"

const textOf = (value: unknown) => String(value ?? "")
/**
 * A string is no array, so it gives an empty list and no cards, rather than one for each
 * character.
 */
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** The picture behind everything, if the film has one. */
function backdropOf(input: SceneInput) {
  const { background, scene } = assets(input)
  return background ?? scene
}

/**
 * The background given here colours only the ground of the stage; the veil over a backdrop is
 * mixed from the theme's own.
 */
type StageProps = { input: SceneInput; background?: string; children: ReactNode }

/** The whole frame. A backdrop is veiled, so that texts stay readable over any picture. */
function Stage({ input, background = input.theme.background, children }: StageProps) {
  const { frame, durationInFrames, theme } = input
  const backdrop = backdropOf(input)
  const [from, middle, to] = ["", "9e", "88"].map(alpha => theme.background + alpha)
  const cover: CSSProperties = { position: "absolute", inset: 0 }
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
 * The const assertion keeps the literal types; as plain strings these values would not be accepted
 * in a style.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    // The pattern is anchored, so only a particle standing alone is joined to the word before; a
    // longer word that begins with one stays whole.
    if (words.length && (!isWordLike || /^[的了着过地得们吗呢吧啊]$/.test(segment))) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/**
 * Each mark needs a key because it is an element in an array; the strings between don't.
 */
const breakable = (text: string) => wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

/** A little more than bold type takes. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.74 : 0.57), 0)

/** The size, or the largest one below it at which the text fits into so many lines with its words whole. */
function fittingSize(text: string, largest: number, width: number, lines = 1): number {
  const words = wordsOf(text).map(emsOf)
  const linesAt = (size: number) => {
    // The count starts at 1 for the line being filled, and used holds its ems so far, starting
    // again at 0 with each new line.
    let [count, used] = [1, 0]
    for (const word of words) {
      if (used && (used + word) * size > width) [count, used] = [count + 1, 0]
      used += word
    }
    return Math.max(...words) * size > width ? Number.POSITIVE_INFINITY : count
  }
  let size = largest
  // The limit depends on the largest size: a heading that starts at 76 ends no smaller than about
  // 22.5.
  while (size > largest * 0.3 && linesAt(size) > lines) size *= 0.97
  return size
}
// end of kit
