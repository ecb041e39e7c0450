// 大字结论：一句话占满画面，逐词升起，副题随后跟上；适合片头、结论与章节转场。
// kicker 眉题、title 标题、subtitle 副题；素材槽 logo 放在右上角。
import { assets, ease, Media, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The length limits are not applied by the component, which only trims the texts.
 */
export const meta = {
  params: {
    kicker: { label: "眉题", type: "text", default: "", maxLength: 24, help: "标题上方的一行小字，留空不画" },
    title: { label: "标题", type: "text", default: "", maxLength: 40, help: "一句话说完；字越少越大" },
    subtitle: { label: "副题", type: "text", default: "", maxLength: 60, help: "跟第二句旁白出现，留空不画" },
  },
}

export default function TitleStatement(input: SceneInput) {
  const { frame, durationInFrames, width, height, theme, sentences, params } = input
  const { t, seconds, box, reveal } = useScene(input)
  const { logo } = assets(input)
  const kicker = word(params.kicker)
  const subtitle = word(params.subtitle)
  const words = wordsOf(word(params.title))

  // The same share of the picture in every format.
  const unit = Math.sqrt(box.width * box.height) / 100
  // In a box of 1600 by 900 the unit is 12 and the largest size 204. Two lines of it take 473 of
  // the 504 allowed; the other 44% of the height is left to kicker and subtitle.
  const size = fittingSize(words, box.width, box.height * 0.56, unit * 17)
  const enter = (offset: number, duration = 0.8) =>
    sentences.length ? reveal(0, { offset, seconds: duration }) : ease((t - 0.2 - offset) / duration)
  // Without a second sentence the subtitle waits for the title: it starts 0.45 s after the last
  // entry of words does, however many there are.
  const follow = sentences.length > 1 ? reveal(1, { seconds: 0.8 }) : enter(0.5 + words.length * 0.05)

  // The rings come first and so lie behind the text. Each title word is an inline block, so lines
  // break between words and not inside one unless it is wider than the box.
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
      <Rings
        size={Math.sqrt(width * height) * 0.64}
        progress={enter(0, 1.6)}
        passed={t / seconds}
        color={theme.accent}
        line={theme.muted}
      />
      {logo && (
        <Media
          asset={logo}
          frame={frame}
          fit="contain"
          style={{
            position: "absolute",
            right: width - box.right,
            top: box.top,
            width: unit * 18,
            height: unit * 7,
            objectPosition: "right top",
            opacity: enter(0.2),
          }}
        />
      )}
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: box.top,
          width: box.width,
          height: box.height,
          display: "flex",
          flexDirection: "column",
          justifyContent: "center",
        }}
      >
        {kicker && (
          <div style={{ display: "flex", alignItems: "center", gap: unit * 1.6, marginBottom: unit * 2.6 }}>
            <i style={{ width: unit * 5 * enter(0), height: unit * 0.5, background: theme.accent }} />
            <span
              style={{
                fontSize: unit * 2.9,
                fontWeight: 600,
                letterSpacing: "0.08em",
                color: theme.accent,
                opacity: enter(0.1),
              }}
            >
              {kicker}
            </span>
          </div>
        )}
        <div
          style={{ fontSize: size, fontWeight: 800, lineHeight: LINE, letterSpacing: "-0.01em", textWrap: "balance" }}
        >
          {words.map((text, i) => (
            <Rising key={i} text={text} progress={enter(0.1 + i * 0.05)} />
          ))}
        </div>
        {subtitle && (
          <div
            style={{
              marginTop: unit * 3.2,
              maxWidth: unit * 110,
              fontSize: unit * 3.9,
              lineHeight: 1.5,
              color: theme.muted,
              wordBreak: "keep-all",
              overflowWrap: "anywhere",
              textWrap: "balance",
              opacity: follow,
              transform: `translateY(${(1 - follow) * unit * 2}px)`,
            }}
          >
            {wordsOf(subtitle).flatMap((text, i) => [<wbr key={i} />, text])}
          </div>
        )}
      </div>
    </div>
  )
}

/**
 * Used both for the title's style and in fittingSize; the fit is only right while the two agree.
 */
const LINE = 1.16

/** One word comes up from behind its own line. */
function Rising({ text, progress }: { text: string; progress: number }) {
  // Inside an inline block a lone space would collapse to nothing. As plain text it keeps its
  // width and lets the line break there.
  if (text === " ") return " "
  // The clip sits on the outer span, which stays still while the inner one moves. At progress 0 a
  // word on one line is 1.45 em down (125% of 1.16), below the clip edge at 1.32 em, so nothing
  // shows. The negative insets leave room for strokes that reach past the line box.
  return (
    <span style={{ display: "inline-block", maxWidth: "100%", clipPath: "inset(-0.1em -0.1em -0.16em -0.1em)" }}>
      <span
        style={{
          display: "inline-block",
          maxWidth: "100%",
          overflowWrap: "anywhere",
          transform: `translateY(${(1 - progress) * 125}%)`,
        }}
      >
        {text}
      </span>
    </span>
  )
}

/**
 * progress is the entrance from 0 to 1, passed the share of the scene gone by; color and line get
 * alpha digits appended and must be six-digit hex.
 */
type RingsProps = { size: number; progress: number; passed: number; color: string; line: string }

/** Opens at the lower right edge; its bright arc runs on with the scene, so that a long hold stays alive. */
function Rings({ size, progress, passed, color, line }: RingsProps) {
  // In units of the viewBox, which reaches 50 from its centre. The radii also serve as keys and
  // must differ.
  const radii = [18, 29, 41]
  // A pathLength of 360 lets dashes be given in degrees. The arcs grow to 70, 54 and 38, and each
  // is turned back by its own length so that it ends at the dot. The outer rings turn further
  // during the entrance, by 40, 54 and 68 degrees.
  return (
    <svg
      viewBox="-50 -50 100 100"
      fill="none"
      strokeLinecap="round"
      style={{
        position: "absolute",
        right: -size * 0.3,
        bottom: -size * 0.4,
        width: size,
        height: size,
        borderRadius: "50%",
        background: `radial-gradient(closest-side, ${color}4d, ${color}14 55%, ${color}00)`,
        opacity: progress,
        transform: `scale(${0.8 + 0.2 * progress + 0.04 * passed})`,
      }}
    >
      {radii.map((radius, i) => (
        <g key={radius} transform={`rotate(${-190 + (40 + i * 14) * progress + 62 * passed})`}>
          <circle r={radius} stroke={`${line}40`} strokeWidth={0.16} />
          <circle
            r={radius}
            stroke={color}
            strokeWidth={0.36}
            pathLength={360}
            strokeDasharray={`${(70 - i * 16) * progress} 360`}
            transform={`rotate(${-(70 - i * 16) * progress})`}
          />
          <circle cx={radius} r={0.95} fill={color} />
        </g>
      ))}
    </svg>
  )
}

const word = (value: unknown) => String(value ?? "").trim()

const PARTICLES = "的了着过地得们吗呢吧啊"

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    // The blank stands in for a missing word, so the first segment starts a new entry.
    const last = words.at(-1) ?? " "
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    const joins = !isWordLike || PARTICLES.includes(segment) || isCounted || /^[^\p{L}\p{N}]+$/u.test(last)
    // Unlike punctuation, blanks become entries of their own, and this test has to come first or
    // they would join the word before: "Hello, world" gives "Hello,", " ", "world".
    if (!segment.trim()) words.push(" ")
    else if (last !== " " && joins) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/** The largest size at which the words fit; a slightly smaller one where that saves a line. */
function fittingSize(words: string[], width: number, height: number, largest: number): number {
  // Fifty sizes, each 3% below the one before, down to about 22% of the largest.
  const sizes = Array.from({ length: 50 }, (_, i) => largest * 0.97 ** i)
  const lines = sizes.map(size => countLines(words, width / size))
  const first = sizes.findIndex((size, i) => lines[i] * LINE * size <= height)
  // Nothing fits, not even the last size; it is used all the same and the title may overflow.
  if (first < 0) return sizes[49]
  // Looks at most five steps further, giving up no more than about 14% of the size. At a width of
  // 1600, four words of two Han characters need two lines at 204, but one at 197.9, which is
  // chosen.
  const fuller = lines.findIndex((count, i) => i > first && i < first + 6 && count < lines[first])
  return sizes[fuller < 0 ? first : fuller]
}

/** How many lines the words take when each holds so many ems; endless when one word is wider. */
function countLines(words: string[], ems: number): number {
  let lines = 1
  let used = 0
  for (const text of words) {
    const wide = [...text].reduce((sum, character) => sum + widthOf(character), 0)
    if (wide > ems) return Number.POSITIVE_INFINITY
    // A line filled exactly still holds. Blanks count too, even where they end a line, so the
    // estimate is rather high than low.
    if (used + wide > ems) {
      lines++
      used = 0
    }
    used += wide
  }
  return lines
}

/** In ems, a little more than the bold type takes. */
function widthOf(character: string): number {
  if (character > "\u2e7f") return 1
  // Has to come before the last line, which would give a blank 0.6 like a small letter.
  if (character === " ") return 0.28
  return /[A-Z@%&mw]/.test(character) ? 0.76 : 0.6
}
