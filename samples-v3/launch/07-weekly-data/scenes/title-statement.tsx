// A kicker, a large title that springs in, a rule that grows, and a subtitle with the second sentence.
import { assets, ease, Media, type SceneInput } from "@quenlomir/scene"
import { spring } from "remotion"

/**
 * The defaults here are not read below: the component takes its values from params alone, and
 * textOf supplies the fallback. Changing a default does not by itself change the drawing.
 */
export const meta = {
  params: {
    kicker: { label: "眉题", type: "text", default: "" },
    title: { label: "标题", type: "text", default: "" },
    subtitle: { label: "副题", type: "text", default: "", help: "跟第二句旁白出现" },
  },
}

export default function TitleStatement(input: SceneInput) {
  const { frame, fps, width, aspect, theme, layout, sentences, progress, params } = input
  // These are edges measured from the frame's top left corner, so a width is right - left, while
  // the CSS property right needs width - right.
  const { left, top, right, bottom } = layout.content
  const portrait = aspect === "portrait"
  const [kicker, title, subtitle] = [params.kicker, params.title, params.subtitle].map(textOf)
  const { logo } = assets(input)
  const [first, second] = sentences

  const shown = ease(progress(first?.id ?? ""))
  // Without a second sentence the subtitle still comes in: it hangs on the first one, with 1.2 as
  // an extra argument to set it apart from the title.
  const follows = ease(second ? progress(second.id) : progress(first?.id ?? "", 1.2))
  // The spring counts from the frame where the first sentence starts: a start of 1.5 at 30 fps
  // makes frame 45 its zero. Damping of 14 lets it swing past 1; the title's scale cuts that off
  // with Math.min, so it grows from 0.94 to 1 and no further.
  const pop = spring({ frame: frame - Math.round((first?.start ?? 0) * fps), fps, config: { damping: 14 } })
  // The suffix 26 is a hex alpha of about 15 percent, so theme.accent has to be a six-digit hex
  // colour; a named or rgb() colour would make the gradient invalid.
  const glow = `radial-gradient(circle farthest-corner at 70% 35%, ${theme.accent}26, transparent 45%)`

  // The glow stands before the plain colour because CSS takes a colour in the last background
  // layer alone. The title has no guard against empty text, unlike the kicker and subtitle;
  // fittingSize then returns its largest size.
  return (
    <Stage input={input} background={`${glow}, ${theme.background}`}>
      {logo && (
        <div
          style={{
            position: "absolute",
            top,
            right: width - right,
            width: portrait ? 150 : 170,
            height: portrait ? 150 : 170,
            opacity: shown,
          }}
        >
          <Media asset={logo} frame={frame} />
        </div>
      )}
      <div
        style={{
          position: "absolute",
          left,
          top,
          width: right - left,
          height: bottom - top,
          display: "flex",
          flexDirection: "column",
          justifyContent: "center",
        }}
      >
        {kicker && (
          <div style={{ fontSize: 30, fontWeight: 700, letterSpacing: "0.2em", color: theme.accent, opacity: shown }}>
            {kicker}
          </div>
        )}
        <div
          style={{
            ...WRAP,
            marginTop: 18,
            fontSize: fittingSize(title, portrait ? 104 : 132, right - left, 2),
            fontWeight: 900,
            lineHeight: 1.1,
            opacity: shown,
            transform: `translateY(${(1 - shown) * 40}px) scale(${0.94 + 0.06 * Math.min(1, pop)})`,
            transformOrigin: "left center",
          }}
        >
          {breakable(title)}
        </div>
        <div style={{ width: 120 * shown, height: 8, marginTop: 34, borderRadius: 4, background: theme.accent }} />
        {subtitle && (
          <div
            style={{
              ...WRAP,
              marginTop: 30,
              fontSize: portrait ? 40 : 46,
              lineHeight: 1.4,
              color: theme.muted,
              opacity: follows,
              transform: `translateY(${(1 - follows) * 24}px)`,
            }}
          >
            {breakable(subtitle)}
          </div>
        )}
      </div>
    </Stage>
  )
}

// kit ../../auto-music/cards.tsx
import type { CSSProperties, ReactNode } from "react"

/**
 * Null and undefined take the fallback instead of being printed as words, while 0 stays "0".
 */
const textOf = (value: unknown) => String(value ?? "")

/** The picture behind everything, if the film has one. */
function backdropOf(input: SceneInput) {
  const { background, scene } = assets(input)
  // The scene picture is the second choice. If both are missing the result is empty, and Stage
  // leaves out the veil along with the picture.
  return background ?? scene
}

type StageProps = { input: SceneInput; background?: string; children: ReactNode }

/** The whole frame. A backdrop is veiled, so that texts stay readable over any picture. */
function Stage({ input, background = input.theme.background, children }: StageProps) {
  const { frame, durationInFrames, theme } = input
  const backdrop = backdropOf(input)
  // 9e and 88 are hex alphas of about 62 and 53 percent, so the picture shows through more towards
  // the right. Appending them requires theme.background to be a six-digit hex colour.
  const [from, middle, to] = ["", "9e", "88"].map(alpha => theme.background + alpha)
  const cover: CSSProperties = { position: "absolute", inset: 0 }
  // The fade takes the last ten frames: of 100 frames, frame 95 passes 0.5 to ease and the last
  // one, 99, passes 0.9. Before frame 90 the argument is negative, and full opacity depends on
  // ease giving no more than 0 there.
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
 * keep-all forbids breaks inside Chinese words, which leaves the wbr marks from breakable as the
 * places to break; anywhere is the way out for a word wider than its line. The const assertion
 * keeps the literal types that a style object demands.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    // Spaces and punctuation are not word-like and join the entry before them: "Hello world" gives
    // "Hello " and "world". At the very start there is nothing to join, so such a segment opens an
    // entry of its own.
    if (words.length && (!isWordLike || /^[的了着过地得们吗呢吧啊]$/.test(segment))) words[words.length - 1] += segment
    else words.push(segment)
  }
  // Joined together, the entries give back the text unchanged. breakable and fittingSize both rely
  // on this list, so the measured words are the ones that can wrap.
  return words
}

const breakable = (text: string) => wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

/** A little more than bold type takes. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.74 : 0.57), 0)

/** The size, or the largest one below it at which the text fits into so many lines with its words whole. */
function fittingSize(text: string, largest: number, width: number, lines = 1): number {
  // Widths are kept in ems, so the text is measured once and each trial size is a mere
  // multiplication.
  const words = wordsOf(text).map(emsOf)
  const linesAt = (size: number) => {
    let [count, used] = [1, 0]
    for (const word of words) {
      // The check on used keeps a wide first word from opening a second line. Words of 3, 3 and 3
      // ems at size 100 in 700 pixels: 300, 600, then 900 is too much, so the count becomes 2.
      if (used && (used + word) * size > width) [count, used] = [count + 1, 0]
      used += word
    }
    // A single word wider than the line makes the count infinite, so the size goes on shrinking
    // instead of the word being split.
    return Math.max(...words) * size > width ? Number.POSITIVE_INFINITY : count
  }
  let size = largest
  // Steps of 3 percent end after 40 rounds at the latest, just under 0.3 of the largest size. Text
  // that still does not fit is left to WRAP.
  while (size > largest * 0.3 && linesAt(size) > lines) size *= 0.97
  return size
}
// end of kit
