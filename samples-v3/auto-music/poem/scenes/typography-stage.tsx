// A poem to read along: its lines appear as they are spoken, beside a moon over the water.
import { assets, clamp, Media, type SceneInput } from "@quenlomir/scene"
import { Img } from "remotion"

/**
 * Draws one scene of a poem from the frame number alone: a page of sentences beside a picture. The
 * sentences are grouped into pages, a font size is worked out that holds for the whole page, and
 * each sentence fades in as it is spoken. The picture is the scene asset if there is one, else a
 * moving night river when `moon` gives a full course, else a still moon. The defaults in `meta`
 * also serve as fallbacks for empty parameters.
 */
export const meta = {
  params: {
    kicker: { label: "眉题", type: "text", default: "一首小诗" },
    title: { label: "标题", type: "text", default: "月下的河" },
    lines: {
      label: "样张诗句",
      type: "list",
      default: ["月亮在水里", "小船轻轻地摇着它"],
      max: 3,
      help: "只在这一幕没有旁白时显示",
    },
    moon: "月亮船在这一幕里的航程 [起 x, 起 y, 止 x, 止 y]，画面宽 1920、高 1080；不写就画一轮静止的月亮",
    windows: "亮着的窗户 [先, 后]，0 到 6；随最后一句变化",
    cargo: "船上的星星，0 到 5",
    stars: "天上星星的亮度，0 到 1",
  },
}

/**
 * Settles in order how many sentences share a page, which page is up, and how large its text can
 * be. The font size depends on the page, so that order can't be turned round.
 */
export default function TypographyStage(input: SceneInput) {
  const { frame, durationInFrames, aspect, theme, layout, sentences, params, progress } = input
  const { scene, background } = assets(input)
  const wide = aspect === "landscape"
  const { art, column } = boxesOf(layout.content, wide)

  // Measured over all sentences and not just the current page, so that the number of sentences per
  // page stays the same through the scene.
  const longestSentence = longestOf(sentences.map(({ text }) => text))
  // Long sentences get a page to themselves. In landscape a longest sentence of 61 characters
  // gives 1 per page, 37 to 60 give 2, and up to 36 give 3.
  const size = longestSentence > (wide ? 60 : 42) ? 1 : longestSentence > (wide ? 36 : 24) ? 2 : 3
  const { active, whole, spoken, counter } = pageOf(input, size)
  const samples = sentences.length ? [] : samplesOf(params.lines)
  // Takes the whole page, also the sentences not yet spoken, so that the text doesn't change size
  // when the next one appears.
  const longest = Math.max(1, longestOf([...samples, ...whole.map(({ text }) => text)]))
  // The smallest of a ceiling, a width limit and a height limit wins. Text longer than 19
  // characters is expected to wrap, so the width is never divided by more. In landscape, a column
  // of 1000 by 700 with 2 sentences of up to 30 characters gives 64, 1000 / 19 = 52.6 and 700 /
  // (2.5 + 60 / 24) = 140, so 52.6.
  const fits = Math.min(
    wide ? 64 : 54,
    column.width / Math.min(19, Math.max(9, longest)),
    column.height / (2.5 + (size * longest) / (wide ? 24 : 18)),
  )
  // The lower bound goes before the fit: where only 20 would fit, the text is still set at 26, and
  // the column cuts off what runs over.
  const fontSize = Math.max(26, fits)
  // The river needs the full frame, so either picture asset rules it out. With a course of any
  // length but four, the still moon is drawn.
  const isDrawn = !scene && !background && Array.isArray(params.moon) && params.moon.length === 4
  const way = isDrawn ? (params.moon as unknown[]).map(Number) : null
  // One of the two halves is always empty, as samples exist only without sentences. The first
  // sample counts as the one being read; among sentences it is the active one.
  const lines = [
    ...samples.map((text, i) => ({ text, isRead: i === 0, shown: 1 })),
    ...spoken.map(({ id, text }) => ({ text, isRead: id === sentences[active]?.id, shown: clamp(progress(id)) })),
  ]

  // Later layers cover earlier ones, so the text comes last. Over the last ten frames everything
  // fades: five frames before the end the opacity is 0.5. The veil over the background appends two
  // hex digits for its alpha, which needs a theme colour written as # and six digits.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: '"Noto Serif CJK SC", "Songti SC", serif',
        opacity: clamp((durationInFrames - frame) / 10),
      }}
    >
      {background && (
        <div style={{ position: "absolute", inset: 0 }}>
          <Media asset={background} frame={frame} fit={background.fit ?? "cover"} />
          <div style={{ position: "absolute", inset: 0, background: `${theme.background}b3` }} />
        </div>
      )}
      {way && (
        <div style={{ position: "absolute", inset: 0 }}>
          <NightRiver input={input} way={way} />
        </div>
      )}
      <div style={{ position: "absolute", ...art }}>
        {scene ? (
          <div style={{ height: "100%", overflow: "hidden", borderRadius: 24 }}>
            <Media asset={scene} frame={frame} />
          </div>
        ) : (
          !way && (
            <Img
              src={moonlitNight(theme)}
              style={{ width: "100%", height: "100%", objectFit: "contain", imageRendering: "pixelated" }}
            />
          )
        )}
      </div>
      <div
        style={{
          ...WRAP,
          position: "absolute",
          ...column,
          boxSizing: "border-box",
          overflow: "hidden",
          padding: "8px 10px",
        }}
      >
        <div style={{ fontSize: 28, fontWeight: 700, letterSpacing: "0.25em", color: theme.accent }}>
          {filled(params.kicker, meta.params.kicker.default)}
        </div>
        <div style={{ marginTop: 17, fontSize: Math.min(43, 0.8 * fontSize), color: theme.muted }}>
          {filled(params.title, meta.params.title.default)}
        </div>
        <div style={{ width: 68, height: 3, marginTop: 23, background: theme.accent, opacity: 0.7 }} />
        <div style={{ display: "flex", flexDirection: "column", gap: Math.max(10, 0.18 * fontSize), marginTop: 27 }}>
          {lines.map(({ text, isRead, shown }) => (
            <div
              key={text}
              style={{
                fontSize,
                lineHeight: 1.42,
                letterSpacing: "0.035em",
                color: isRead ? theme.text : theme.muted,
                opacity: (isRead ? 1 : 0.62) * shown,
              }}
            >
              {breakable(text)}
            </div>
          ))}
        </div>
        <div style={{ position: "absolute", right: 8, bottom: 4, fontSize: 28, color: theme.muted }}>{counter}</div>
      </div>
    </div>
  )
}

/** What an empty scene shows. */
function samplesOf(value: unknown): string[] {
  // Entries that aren't strings are dropped before the first three are taken, so they don't use up
  // places. Nothing left means the default lines.
  const given = Array.isArray(value) ? value.filter(line => typeof line === "string").slice(0, 3) : []
  return given.length ? given : meta.params.lines.default
}

/**
 * Turns the edges of the content area into two boxes that can be spread straight into absolute
 * styles.
 */
function boxesOf({ left, top, right, bottom }: SceneInput["layout"]["content"], wide: boolean) {
  const [width, height] = [right - left, bottom - top]
  if (wide) {
    // Text on the left, picture on the right. With a content width of 1700 from 0, the column runs
    // from 8 to 1062 and the picture starts at 1122.
    return {
      column: { left: left + 8, top: top + 18, width: 0.62 * width, height: height - 36 },
      art: { left: left + 0.66 * width, top: top + 8, width: 0.34 * width, height: height - 16 },
    }
  }
  // Picture above, text below. With a height of 1000 from 0, the picture runs from 6 to 376 and
  // the column from 380 to 980.
  return {
    art: { left: left + 8, top: top + 6, width: width - 16, height: 0.37 * height },
    column: { left: left + 8, top: top + 0.38 * height, width: width - 16, height: 0.6 * height },
  }
}

/** One large picture, scaled without smoothing: so its edges look the same on every page that draws it. */
function moonlitNight({ background, accent, text, muted }: SceneInput["theme"]): string {
  // Multiplying and taking the remainder scatters the stars without random numbers, so every
  // render puts them in the same places.
  const stars = Array.from({ length: 28 }, (_, i) => {
    // Star 4 lands at x = 35 + 548 % 430 = 153 and y = 38 + 356 = 394.
    const [x, y] = [35 + ((137 * i) % 430), 38 + ((89 * i) % 390)]
    // Every fourth star has the accent colour and every fifth is larger. The larger ones are also
    // the faintest, since their opacity stays at 0.15.
    const [color, radius] = [i % 4 ? text : accent, i % 5 ? 1.8 : 3.3]
    return `<circle cx="${x}" cy="${y}" r="${radius}" fill="${color}" opacity="${0.15 + 0.1 * (i % 5)}"/>`
  })
  // The crescent is a moon disc with a disc in the background colour laid over it, a little up and
  // to the right; at 0.88 opacity the dark side still glimmers. The second must follow the first.
  // Pixel size and view box have the same ratio, 4.8 to 1, so nothing is stretched.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="2400" height="2880" viewBox="0 0 500 600">
    <rect width="500" height="600" fill="${background}"/>
    <circle cx="308" cy="224" r="116" fill="${accent}" opacity=".06"/>
    <circle cx="308" cy="224" r="81" fill="${accent}" opacity=".72"/>
    <circle cx="334" cy="206" r="80" fill="${background}" opacity=".88"/>
    <path d="M32 488Q146 458 251 490T480 478M25 525Q161 494 278 530T481 510"
      fill="none" stroke="${muted}" stroke-width="3" opacity=".35"/>
    ${stars.join("")}</svg>`
  // The encoding is needed because a bare # in the colours would end the data and begin a URL
  // fragment.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

/**
 * The waterline, in units of the 1920 by 1080 drawing: the sky ends here, the houses stand on it,
 * and the water fills the 290 units below.
 */
const SHORE = 790
/** Each has one window; the first is the tall one that the moon can stop at. */
const HOUSES = [
  { x: 1690, width: 170, height: 250 },
  { x: 1560, width: 120, height: 78 },
  { x: 1395, width: 145, height: 104 },
  { x: 1262, width: 112, height: 70 },
  { x: 1100, width: 136, height: 92 },
  { x: 962, width: 118, height: 66 },
]

/** The moon is a boat on its way over a village by the river; with the last sentence, windows light up or go dark. */
function NightRiver({ input, way }: { input: SceneInput; way: number[] }) {
  // All motion follows from the frame, with nothing kept between renders, so frames can be drawn
  // in any order.
  const { frame, fps, durationInFrames, theme, sentences, params, progress } = input
  const { background, accent, text, muted } = theme
  const seconds = frame / Math.max(1, fps)
  // Mixes with the background instead of lowering the opacity, so that overlapping hills and walls
  // don't show through each other.
  const mixed = (color: string, percent: number) => `color-mix(in srgb, ${color} ${percent}%, ${background})`
  const sailed = clamp(frame / Math.max(1, durationInFrames))
  // Slow at both ends, fastest in the middle: a quarter of the time gives 0.156 of the way, half
  // of it gives 0.5.
  const eased = sailed * sailed * (3 - 2 * sailed)
  // For a course of [200, 400, 1700, 300], halfway through the scene x is 950, and y is 350 less
  // the full rise of 120, so 230.
  const x = way[0] + (way[2] - way[0]) * eased
  // In a bow, high enough for the roofs.
  const y = way[1] + (way[3] - way[1]) * eased - 120 * Math.sin(Math.PI * eased)
  // Without a list all windows stay dark.
  const [before, after] = Array.isArray(params.windows) ? params.windows.map(Number) : [0, 0]
  // A fraction lights one window partly: [1, 4] at half progress gives 2.5, so the first two
  // houses are lit and the third is at half. The order of `HOUSES` is the order of lighting; when
  // the number falls, the last ones go dark first.
  const lit = before + (after - before) * clamp(progress(sentences.at(-1)?.id ?? "", 0, 2))
  // A factor on each star's own twinkle, which swings between 0.1 and 0.6.
  const sky = Number(params.stars ?? 1)
  // Where two scenes meet, both stand in one page, each with its own colours.
  const [dusk, shine] = ["dusk", "shine"].map(name => name + accent.slice(1))

  // The drawing fills its box and is cut at the left and top, so the village at the lower right
  // stays in view. On a page of 1080 by 1920 only x from about 1312 to 1920 remains visible.
  return (
    <svg viewBox="0 0 1920 1080" preserveAspectRatio="xMaxYMax slice" width="100%" height="100%" fill="none">
      <defs>
        <linearGradient id={dusk} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0.3" stopColor={accent} stopOpacity={0} />
          <stop offset="1" stopColor={accent} stopOpacity={0.2} />
        </linearGradient>
        <radialGradient id={shine}>
          <stop stopColor={accent} stopOpacity={0.3} />
          <stop offset="1" stopColor={accent} stopOpacity={0} />
        </radialGradient>
      </defs>
      <rect width={1920} height={SHORE} fill={`url(#${dusk})`} />
      {Array.from({ length: 46 }, (_, i) => (
        <circle
          key={i}
          cx={40 + ((487 * i) % 1840)}
          cy={30 + ((211 * i) % 560)}
          r={i % 5 ? 2.2 : 4}
          fill={i % 4 ? text : accent}
          opacity={sky * (0.35 + 0.25 * Math.sin(1.3 * seconds + 2 * i))}
        />
      ))}
      <path d="M0 690Q260 610 560 680T1080 650T1560 640T1920 600V800H0Z" fill={mixed(muted, 17)} />
      <path d="M0 750Q330 690 700 742T1300 722T1920 730V800H0Z" fill={mixed(muted, 27)} />
      {HOUSES.map(({ x: left, width, height }, i) => {
        // For the first house the eaves are at 790 - 250 = 540 and the middle is at 1775. Roof,
        // window and glow are all placed from these two.
        const [eaves, middle] = [SHORE - height, left + width / 2]
        return (
          <g key={left}>
            <path d={`M${left} ${SHORE}V${eaves}H${left + width}V${SHORE}Z`} fill={mixed("#0a1022", 55)} />
            <path
              d={`M${left - 16} ${eaves + 4}L${middle} ${eaves - 0.42 * width}L${left + width + 16} ${eaves + 4}Z`}
              fill={mixed("#0a1022", 72)}
            />
            <rect x={middle - 17} y={eaves + 18} width={34} height={38} rx={4} fill={mixed(muted, 22)} />
            <g opacity={clamp(lit - i)}>
              <circle cx={middle} cy={eaves + 37} r={78} fill={`url(#${shine})`} />
              <rect x={middle - 17} y={eaves + 18} width={34} height={38} rx={4} fill={accent} />
            </g>
            <path
              d={`M${middle} ${eaves + 18}v38M${middle - 17} ${eaves + 37}h34`}
              stroke={mixed("#0a1022", 60)}
              strokeWidth={3}
            />
          </g>
        )
      })}
      <rect y={SHORE} width={1920} height={1080 - SHORE} fill={mixed("#0a1022", 30)} />
      {Array.from({ length: 9 }, (_, i) => (
        <path
          key={i}
          d={`M${((433 * i) % 1900) - 60 + 26 * Math.sin(0.5 * seconds + i)} ${SHORE + 30 + 28 * i}q70 -12 140 0t140 0`}
          stroke={muted}
          strokeWidth={3}
          strokeLinecap="round"
          opacity={0.3}
        />
      ))}
      {Array.from({ length: 6 }, (_, i) => {
        // Strokes of the moon's reflection: half their length shrinks from about 74 to 29 further
        // down, and each swings by 10 at its own phase.
        const half = 74 - 9 * i + 10 * Math.sin(1.7 * seconds + 1.4 * i)
        // Centred on the moon's x, so the reflection travels with it, from 812 down to 932.
        const line = `M${x - half} ${SHORE + 22 + 24 * i}H${x + half}`
        return <path key={i} d={line} stroke={accent} strokeWidth={7} strokeLinecap="round" opacity={0.5 - 0.07 * i} />
      })}
      <circle cx={x} cy={y} r={230} fill={`url(#${shine})`} />
      <g transform={`translate(${x} ${y}) rotate(${5 * Math.sin(1.2 * seconds) - 6})`}>
        {Array.from({ length: Number(params.cargo ?? 0) }, (_, i) => (
          <circle
            key={i}
            cx={-52 + 26 * i}
            cy={16 - 15 * (i % 2) + 3 * Math.sin(2 * seconds + i)}
            r={i % 2 ? 6 : 9}
            fill={text}
          />
        ))}
        <path d="M-104 -14A104 104 0 0 0 104 -14A128 128 0 0 1 -104 -14Z" fill={accent} />
      </g>
    </svg>
  )
}

// kit ../reading.tsx
const filled = (value: unknown, otherwise: string) => (typeof value === "string" && value ? value : otherwise)
/**
 * Counts code points, so a character outside the basic plane counts once. The leading 0 keeps an
 * empty list from giving -Infinity.
 */
const longestOf = (texts: readonly string[]) => Math.max(0, ...texts.map(text => [...text].length))

/** The page turns only when a sentence starts; `spoken` are those of its sentences that have. */
function pageOf({ frame, fps, sentences }: SceneInput, size: number) {
  // -1 before the first sentence starts and when there are none. A sentence stays active through
  // the pause after it, as ends aren't looked at. The search relies on sentences sorted by start.
  const active = sentences.findLastIndex(({ start }) => start <= frame / Math.max(1, fps))
  // The -1 is lifted to 0, so the first page is already laid out before anyone speaks.
  const page = Math.floor(Math.max(0, active) / size)
  const whole = sentences.slice(page * size, (page + 1) * size)
  // With 5 sentences, 2 to a page and the third one active, `whole` holds the third and fourth,
  // `spoken` just the third, and the counter reads 2 / 3. A single page has no counter.
  return {
    active,
    whole,
    spoken: whole.slice(0, Math.max(0, active + 1 - page * size)),
    counter: sentences.length > size ? `${page + 1} / ${Math.ceil(sentences.length / size)}` : "",
  }
}

/** Lines break after a clause, else between words, also in Chinese; punctuation and particles stay with the word before. */
function breakable(text: string) {
  // The lookbehind splits after the mark without consuming it, so the comma stays with its clause.
  return text.split(/(?<=[，；：,;:])/).map((clause, i) => {
    const words: string[] = []
    for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(clause.trim())) {
      if (words.length && (!isWordLike || /^[的了着过地得们吗呢吧啊呀]$/.test(segment)))
        words[words.length - 1] += segment
      else words.push(segment)
    }
    // Each clause is an inline block, so it moves to the next line as a whole before it breaks
    // inside. The trimmed leading space is put back outside the block, because at the block's
    // start it would collapse.
    return [
      clause.startsWith(" ") && " ",
      <span key={i} style={{ display: "inline-block" }}>
        {words.flatMap((word, k) => (k ? [<wbr key={k} />, word] : [word]))}
      </span>,
    ]
  })
}

/**
 * `keep-all` stops breaks between Chinese characters, which leaves the `<wbr>` marks to decide;
 * `anywhere` still lets a single word break when it is wider than the line.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
// end of kit
