// A story to read along, beside a paper boat that drifts on as it is told.
import { assets, clamp, Media, type SceneInput } from "@quenlomir/scene"

/**
 * Draws one scene of a story from the frame number alone: a page of sentences beside or below a
 * picture. The current sentence is highlighted and the earlier ones on its page step back. A
 * picture asset comes first; without one, `way` turns the whole frame into a river with a drifting
 * boat and a stone that can wake and speak, and otherwise a small boat picture is drawn. The
 * sentence that is active sets the page, the highlight, the small boat's place and the stone's
 * mouth.
 */
export const meta = {
  params: {
    kicker: { label: "眉题", type: "text", default: "故事时间" },
    title: { label: "标题", type: "text", default: "一条纸船的旅行" },
    text: {
      label: "样张正文",
      type: "longtext",
      default: "小小的纸船，等着一阵温柔的风。",
      help: "只在这一幕没有旁白时显示",
    },
    way: "这一幕里纸船漂过的一段 [起 x, 止 x]，画面宽 1920，石头在 1560；不写就只画一幅小图",
    sun: "太阳的位置 [x, y]，画面高 1080",
    stoneSpeaks: "石头在第几句说话",
    lookBack: "从第几句起，画面拉远，看见来时的路",
  },
}

/**
 * Sizes are settled from the outside in: boxes, sentences per page, title, then the room left for
 * reading and the font that fits it.
 */
export default function StoryIllustration(input: SceneInput) {
  const { frame, fps, durationInFrames, aspect, theme, layout, sentences, params, progress } = input
  const { scene, illustration } = assets(input)
  // With both assets present, `scene` is shown and `illustration` is ignored.
  const picture = scene ?? illustration
  const wide = aspect === "landscape"
  const { art, body } = boxesOf(layout.content, aspect)
  const sample = filled(params.text, meta.params.text.default)

  // The limit depends on the shape of the frame, and one sentence above it puts the whole scene at
  // one per page. In a square, a longest sentence of 30 characters still allows two, 31 doesn't.
  const size =
    longestOf(sentences.map(({ text }) => text)) > { landscape: 64, square: 30, portrait: 60 }[aspect] ? 1 : 2
  const { active, whole, spoken, counter } = pageOf(input, size)
  // Includes sentences of this page that are still to come, so the font size holds until the page
  // turns. Without narration the sample text is measured instead.
  const longest = Math.max(1, longestOf(sentences.length ? whole.map(({ text }) => text) : [sample]))
  // Leaves room for about eleven characters across: a body 500 wide gives 45.
  const titleSize = Math.min(wide ? 52 : 48, body.width / 11)
  // What is left of the height below kicker, title and rule. The minimum of 100 keeps the height
  // limit below from reaching zero or turning negative in a very low box.
  const reading = Math.max(100, body.height - 1.6 * titleSize - 58)
  // In landscape, a body of 600 by 900 has a title of 52 and a reading height of 758.8. Two
  // sentences of up to 40 characters then give 45, 600 / 15 = 40 and about 149, so 40 is taken.
  const fits = Math.min(
    wide ? 45 : 42,
    body.width / Math.min(15, Math.max(7, longest)),
    reading / (1.6 + (size * longest) / (wide ? 23 : 17)),
  )
  // Below 26 the text no longer shrinks; the body box hides what doesn't fit.
  const fontSize = Math.max(26, fits)
  // Grows in steps, one for each sentence that starts: the second of four gives 0.5, and before
  // the first it is 0. Without narration the boat rests at about a third.
  const told = sentences.length ? (active + 1) / sentences.length : 0.34
  // Being set also hides the page counter, even when a picture takes the river's place.
  const way = Array.isArray(params.way) ? params.way.map(Number) : null

  // The river lies under the text across the full frame, while a picture or the small boat stays
  // inside its own box. The whole scene fades over its last ten frames.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: '"Noto Sans CJK SC", "PingFang SC", sans-serif',
        opacity: clamp((durationInFrames - frame) / 10),
      }}
    >
      {way && !picture ? (
        <div style={{ position: "absolute", inset: 0 }}>
          <River input={input} way={way} active={active} />
        </div>
      ) : (
        <div style={{ position: "absolute", ...art, overflow: "hidden", borderRadius: 30 }}>
          {picture ? (
            <Media asset={picture} frame={frame} />
          ) : (
            <PaperBoat told={told} seconds={frame / Math.max(1, fps)} theme={theme} />
          )}
        </div>
      )}
      <div
        style={{
          ...WRAP,
          position: "absolute",
          ...body,
          boxSizing: "border-box",
          overflow: "hidden",
          padding: wide ? "14px 18px 12px 4px" : "2px 8px",
        }}
      >
        <div
          style={{
            fontSize: Math.max(28, 0.42 * titleSize),
            fontWeight: 700,
            letterSpacing: "0.18em",
            color: theme.accent,
          }}
        >
          {filled(params.kicker, meta.params.kicker.default)}
        </div>
        <div style={{ marginTop: 12, fontSize: titleSize, fontWeight: 750, lineHeight: 1.2 }}>
          {breakable(filled(params.title, meta.params.title.default))}
        </div>
        <div style={{ width: 76, height: 4, margin: "20px 0", borderRadius: 3, background: theme.accent }} />
        <div style={{ display: "flex", flexDirection: "column", gap: 12, lineHeight: 1.38 }}>
          {sentences.length === 0 && <div style={{ fontSize }}>{breakable(sample)}</div>}
          {spoken.map(({ id, text }) => {
            // `active` can't be -1 here, since `spoken` is empty until a sentence has started. The
            // one being read is the last of `spoken`; earlier ones shrink to 0.88 of the size.
            const isRead = id === sentences[active].id
            return (
              <div
                key={id}
                style={{
                  padding: "8px 14px",
                  borderLeft: `4px solid ${isRead ? theme.accent : "transparent"}`,
                  borderRadius: 12,
                  background: isRead ? `${theme.accent}20` : undefined,
                  fontSize: isRead ? fontSize : 0.88 * fontSize,
                  color: isRead ? theme.text : theme.muted,
                  opacity: isRead ? clamp(progress(id)) : 0.68,
                }}
              >
                {breakable(text)}
              </div>
            )
          })}
        </div>
        <div style={{ position: "absolute", right: 8, bottom: 4, fontSize: 28, color: theme.muted }}>
          {!way && counter}
        </div>
      </div>
    </div>
  )
}

/**
 * Landscape sets the two boxes side by side, other shapes stack them with the picture on top.
 */
function boxesOf({ left, top, right, bottom }: SceneInput["layout"]["content"], aspect: SceneInput["aspect"]) {
  // In landscape, a content width of 1700 from 0 puts the body from 4 to 820 and the picture from
  // 901 to 1700.
  const [width, height] = [right - left, bottom - top]
  if (aspect === "landscape") {
    return {
      art: { left: left + 0.53 * width, top: top + 8, width: 0.47 * width, height: height - 16 },
      body: { left: left + 4, top: top + 8, width: 0.48 * width, height: height - 16 },
    }
  }
  // A square has less height to give away, so its picture takes a slightly smaller share.
  const art = { left: left + 8, top: top + 4, width: width - 16, height: (aspect === "square" ? 0.43 : 0.46) * height }
  // The body starts from the real lower edge of the picture, so a changed share can't make them
  // overlap. In a square 1000 high from 0, the picture ends at 434 and the body runs from 448 to
  // 996.
  const under = art.top + art.height
  return { art, body: { left: left + 4, top: under + 14, width: width - 8, height: bottom - under - 18 } }
}

/**
 * `told` is a share from 0 to 1 and moves the boat forward; `seconds` only rocks it.
 */
type PaperBoatProps = { told: number; seconds: number; theme: SceneInput["theme"] }

/**
 * The boat's left edge goes from 110 to 190. Being 300 wide, it ends at 490 at most, short of the
 * stone, whose left edge is at 524.
 */
function PaperBoat({ told, seconds, theme }: PaperBoatProps) {
  const { accent, muted } = theme
  return (
    <svg viewBox="0 0 800 620" fill="none" aria-label="水面上的纸船" style={{ width: "100%", height: "100%" }}>
      <circle cx={622} cy={138} r={62} fill={accent} opacity={0.14} />
      <path d="M40 390Q240 330 440 400T770 385V620H40Z" fill={accent} opacity={0.12} />
      {[410, 470, 530].map((y, i) => (
        <path
          key={y}
          d={`M60 ${y}Q240 ${y - 35} 410 ${y}T750 ${y}`}
          stroke={accent}
          strokeWidth={4}
          opacity={0.25 + 0.12 * i}
        />
      ))}
      <ellipse cx={590} cy={385} rx={66} ry={36} fill={muted} opacity={0.65} />
      <g transform={`translate(${110 + 80 * told} ${230 + 5 * Math.sin(1.8 * seconds)})`}>
        <Folded theme={theme} />
      </g>
    </svg>
  )
}

/** 300 by 160. */
function Folded({ theme: { background, accent, text } }: { theme: SceneInput["theme"] }) {
  // Drawn from its own top left corner, so the caller places it with a transform. The folds come
  // last, in the background colour, to look like gaps between the sheets.
  return (
    <>
      <path d="M30 100L150 10L160 100Z" fill={text} opacity={0.9} />
      <path d="M160 100L150 10L270 100Z" fill={accent} />
      <path d="M0 100H300L245 160H55Z" fill={text} opacity={0.82} />
      <path d="M0 100L150 135L300 100M150 135V10" stroke={background} strokeWidth={5} />
    </>
  )
}

/**
 * The water level in the 1920 by 1080 drawing. Bank, boat, stone and reflections all take their
 * height from it.
 */
const WATER = 800
/**
 * The middle of the stone. The help text of `way` quotes this number, so the two have to change
 * together. The stone reaches 150 to each side and the boat is 300 wide, so they meet from a boat
 * x of 1110 on.
 */
const STONE = 1560

/**
 * `way` holds the boat's left edge at the start and end of the scene; `active` is an index from 0,
 * or -1 before the first sentence.
 */
type RiverProps = { input: SceneInput; way: number[]; active: number }

/** The whole river. The boat drifts on with every frame; at last the view opens on the way that it has come. */
function River({ input, way, active }: RiverProps) {
  // Sun, far hills, water and ripples stay outside the scaled group, so only bank, house, trail,
  // stone and boat shrink when the view opens.
  const { frame, fps, durationInFrames, theme, sentences, params, progress } = input
  const { background, accent, text, muted } = theme
  const seconds = frame / Math.max(1, fps)
  const mixed = (color: string, percent: number) => `color-mix(in srgb, ${color} ${percent}%, ${background})`
  // Sentences are numbered from 1 in the parameters, so 3 reads index 2. A missing number gives 0,
  // and what depends on it never begins.
  const since = (sentence: unknown, length: number) => {
    const x = sentence ? clamp(progress(sentences[Number(sentence) - 1]?.id ?? "", 0, length)) : 0
    // Flat at both ends, so that the view doesn't start or stop with a jerk: 0.1 becomes 0.028,
    // 0.5 stays 0.5.
    return x * x * (3 - 2 * x)
  }
  // Even speed over the whole scene, independent of the sentences: [200, 900] at half time gives
  // 550.
  const x = way[0] + (way[1] - way[0]) * clamp(frame / Math.max(1, durationInFrames))
  const opened = since(params.lookBack, 3.5)
  // Shrinks to 0.38 around the point 1800 on the waterline. The house at -2700 then appears at
  // 1800 - 4500 * 0.38 = 90, inside the frame, and the bank's left end at -138, still outside. A
  // much smaller scale would bring that end into view.
  const scale = 1 - 0.62 * opened
  // Fades the closed eyes into open ones.
  const awake = since(params.stoneSpeaks, 0.5)
  const [sunX, sunY] = Array.isArray(params.sun) ? params.sun.map(Number) : [1500, 300]
  // Holds until the next sentence starts, so the mouth also moves through a pause after the
  // stone's words. Without a number the comparison is with NaN and stays false.
  const speaks = awake > 0 && active === Number(params.stoneSpeaks) - 1

  // Paint order matters: the boat comes after the stone and passes in front of it, and the ripples
  // come last, over both. The round line ends set here are inherited, which turns the trail's
  // dashes of length 1 into dots.
  return (
    <svg
      viewBox="0 0 1920 1080"
      preserveAspectRatio="xMaxYMax slice"
      width="100%"
      height="100%"
      fill="none"
      strokeLinecap="round"
      aria-label="河上的纸船和石头"
    >
      <circle cx={sunX} cy={sunY} r={170} fill={accent} opacity={0.1} />
      <circle cx={sunX} cy={sunY} r={92} fill={accent} opacity={0.75} />
      <path d="M0 700Q300 610 640 690T1240 660T1920 640V810H0Z" fill={mixed(muted, 20)} />
      <rect y={WATER - 2} width={1920} height={1080} fill={mixed(muted, 18)} />
      {Array.from({ length: 8 }, (_, i) => {
        // The sun's reflection narrows from about 96 to 33 to each side, and the phase per stroke
        // makes it shimmer.
        const half = 96 - 9 * i + 9 * Math.sin(1.6 * seconds + 1.4 * i)
        // Follows the sun's x and not the boat's; the eight strokes lie between 824 and 1013.
        const line = `M${sunX - half} ${WATER + 24 + 27 * i}H${sunX + half}`
        return <path key={i} d={line} stroke={accent} strokeWidth={9} opacity={0.5 - 0.05 * i} />
      })}
      <g transform={`translate(1800 ${WATER}) scale(${scale}) translate(-1800 ${-WATER})`}>
        <path
          d={`M-3300 ${WATER}V760Q-2600 730 -1900 764T-500 756T900 762T2000 752V${WATER}Z`}
          fill={mixed(muted, 34)}
        />
        {[-2280, -1960, -1500, -1180, -700, -420, -60, 420, 800, 1190, 1750].map((tree, i) => (
          <g key={tree} transform={`translate(${tree} 762) scale(${0.8 + 0.2 * (i % 3)})`}>
            <path d="M0 0V-60" stroke={mixed(muted, 22)} strokeWidth={12} />
            <ellipse cy={-92} rx={38} ry={52} fill={mixed(muted, 44)} />
          </g>
        ))}
        <g transform="translate(-2700 0)">
          <path d="M-90 764V640H90V764Z" fill={mixed(text, 62)} />
          <path d="M-120 646L0 548L120 646Z" fill={accent} />
          <path d="M-24 764V694H24V764Z" fill={background} />
          <path
            d={`M110 ${WATER - 22}H330M150 ${WATER - 22}v60M290 ${WATER - 22}v60`}
            stroke={mixed(text, 62)}
            strokeWidth={16}
          />
        </g>
        <path
          d={`M-2330 ${WATER + 46}H${x - 30}`}
          stroke={text}
          strokeWidth={16}
          strokeDasharray="1 62"
          opacity={0.9 * opened}
        />
        <Stone
          awake={awake}
          speaks={speaks}
          seconds={seconds}
          colors={[mixed(muted, 78), mixed(muted, 52), background]}
        />
        <g
          transform={`translate(${x} ${WATER - 118 + 6 * Math.sin(1.8 * seconds)}) rotate(${2 * Math.sin(1.3 * seconds)} 150 130)`}
        >
          <Folded theme={theme} />
        </g>
      </g>
      {Array.from({ length: 12 }, (_, i) => (
        <path
          key={i}
          d={`M${((467 * i + 30 * seconds) % 2200) - 240} ${WATER + 62 + 19 * i}q60 -13 120 0t120 0`}
          stroke={accent}
          strokeWidth={4}
          opacity={0.38}
        />
      ))}
    </svg>
  )
}

/**
 * The colours are told apart by position alone: body, shaded side, then eyes and mouth.
 */
type StoneProps = {
  awake: number
  speaks: boolean
  seconds: number
  colors: [light: string, dark: string, ink: string]
}

/** It sleeps until it has something to say. */
function Stone({ awake, speaks, seconds, colors: [light, dark, ink] }: StoneProps) {
  // Swings between 2 and 12 while speaking, a little under twice a second, and rests at 2. It
  // follows the clock, not the sound.
  const mouth = speaks ? 7 + 5 * Math.sin(11 * seconds) : 2
  // The origin is the middle of the stone's base, 30 below the water level. Closed and open eyes
  // are both drawn, with opacities that add up to 1, so waking is a crossfade.
  return (
    <g transform={`translate(${STONE} ${WATER + 30})`}>
      <path d="M-150 0C-160 -70 -112 -140 -30 -152C60 -164 140 -104 150 0Q0 26 -150 0Z" fill={light} />
      <path d="M40 -151C100 -134 144 -84 150 0Q70 14 10 13C84 -20 90 -96 40 -151Z" fill={dark} />
      {[-78, -8].map(eye => (
        <g key={eye}>
          <path d={`M${eye - 15} -72q15 12 30 0`} stroke={ink} strokeWidth={6} opacity={1 - awake} />
          <circle cx={eye} cy={-74} r={10} fill={ink} opacity={awake} />
        </g>
      ))}
      <ellipse cx={-43} cy={-38} rx={13} ry={mouth} fill={ink} />
    </g>
  )
}

// kit ../reading.tsx
const filled = (value: unknown, otherwise: string) => (typeof value === "string" && value ? value : otherwise)
/**
 * An empty list gives 0, which the callers rely on when a scene has no narration.
 */
const longestOf = (texts: readonly string[]) => Math.max(0, ...texts.map(text => [...text].length))

/** The page turns only when a sentence starts; `spoken` are those of its sentences that have. */
function pageOf({ frame, fps, sentences }: SceneInput, size: number) {
  // Compares in seconds, since sentence starts are in seconds and frames are not; the divisor is
  // kept at 1 or more.
  const active = sentences.findLastIndex(({ start }) => start <= frame / Math.max(1, fps))
  // With two to a page, the fourth sentence (index 3) is on page 1, and both 0 and -1 give page 0.
  const page = Math.floor(Math.max(0, active) / size)
  const whole = sentences.slice(page * size, (page + 1) * size)
  // `whole` is for measuring and `spoken` for showing; mixing them up would make the text jump in
  // size. The same function stands in reading.tsx, so a change to the paging belongs in both
  // places.
  return {
    active,
    whole,
    spoken: whole.slice(0, Math.max(0, active + 1 - page * size)),
    counter: sentences.length > size ? `${page + 1} / ${Math.ceil(sentences.length / size)}` : "",
  }
}

/** Lines break after a clause, else between words, also in Chinese; punctuation and particles stay with the word before. */
function breakable(text: string) {
  // "等着，一阵风" becomes two clauses, the first still ending in its comma. Text without such marks
  // stays one clause.
  return text.split(/(?<=[，；：,;:])/).map((clause, i) => {
    const words: string[] = []
    for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(clause.trim())) {
      if (words.length && (!isWordLike || /^[的了着过地得们吗呢吧啊呀]$/.test(segment)))
        words[words.length - 1] += segment
      else words.push(segment)
    }
    // Break marks go only between words, never before the first, so a clause doesn't begin with an
    // empty break.
    return [
      clause.startsWith(" ") && " ",
      <span key={i} style={{ display: "inline-block" }}>
        {words.flatMap((word, k) => (k ? [<wbr key={k} />, word] : [word]))}
      </span>,
    ]
  })
}

/**
 * Has to go together with `breakable`: without `keep-all`, the browser could break inside a
 * Chinese word in spite of the marks. `balance` evens out the line lengths.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
// end of kit
