// 毛笔落字片名：墨滴落纸、晕开远山，毛笔逐笔写出一至四字的片名，再钤朱印；适合片名、落款与章节标题。
// text 片名、seal 印文（留空不钤印）、subtitle 片名下的小字、palette 配色。
import { clamp, ease, easeInOut, noise2d, type SceneInput, seeded, useScene } from "@quenlomir/scene"
import { isValidElement, type ReactNode } from "react"

/**
 * The component reads `themes` here and repeats its own fallback words, so `default` and the
 * limits of `params` have to be kept in step with it by hand. An option of `palette` takes effect
 * through the theme with the same id. Colours have to be six-digit hex: `withOpacity` appends two
 * digits for the opacity, and `isDark` takes other notations for light.
 */
export const meta = {
  title: "毛笔落字片名",
  description:
    "墨滴落纸、晕开远山，毛笔逐笔写出片名（一至四字），落笔后钤朱印、溅朱砂，下方可加一行小字。有旁白时从第一句开口处落笔。",
  category: "标题",
  aesthetic: "水墨",
  techniques: ["墨滴晕染", "逐笔遮罩", "朱印砸落", "溅墨粒子"],
  bestFor: ["片名与开场", "品牌落款", "章节标题"],
  notFor: ["长标题", "大段说明"],
  slots: ["text", "seal", "subtitle", "palette"],
  params: {
    text: {
      label: "片名",
      type: "text",
      default: "山水",
      maxLength: 4,
      help: "一至四字；“澄”“幕”有手写笔顺，其他字按字形逐笔近似",
    },
    seal: { label: "印文", type: "text", default: "清音", maxLength: 4, help: "一至四字；留空不钤印" },
    subtitle: {
      label: "小字",
      type: "text",
      default: "",
      maxLength: 24,
      help: "片名下方一行小字（如英文名或日期）；留空不画",
    },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "rice", label: "宣纸" },
        { value: "night", label: "夜墨" },
        { value: "celadon", label: "青瓷" },
        { value: "tea", label: "茶笺" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "rice", name: "宣纸", background: "#EEE6D3", accent: "#B8372A", text: "#15130F", muted: "#6D655A" },
    { id: "night", name: "夜墨", background: "#1A1916", accent: "#D9573B", text: "#EFE7D6", muted: "#A39985" },
    { id: "celadon", name: "青瓷", background: "#DCE5DC", accent: "#A4433A", text: "#1C2925", muted: "#5F7068" },
    { id: "tea", name: "茶笺", background: "#E3D3B4", accent: "#9C3424", text: "#2B2117", muted: "#7B6850" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

/**
 * Everything drawn follows from the time `t`: the text is laid out, its strokes are timed, and
 * each part of the picture gets its own clock by subtracting its starting moment. A part whose
 * clock is still negative draws nothing or is left out, so the order of the JSX decides what lies
 * on top, not what comes first in time.
 */
export default function InkBrushTitle(input: SceneInput) {
  const { seed, aspect, sentences, params } = input
  const { t, seconds, fadeOut } = useScene(input)
  // Prefix of the ids of filters, gradients and masks. In the SVG fallback ids count for the whole
  // document, so two scenes with different seeds would otherwise take each other's definitions.
  const k = `ibt${seed}`
  // A palette that is missing or matches no id falls back to the scene's own theme.
  const {
    background: paper,
    text: ink,
    accent: red,
    muted,
  } = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  const own = ownWords(input)
  const text = clipped(params.text, 4, own("山水", "Ink", "—"))
  // An empty string is a choice and leaves the seal out, while a value that is no string gets the
  // default for the language: two characters in Chinese, none otherwise.
  const seal = typeof params.seal === "string" ? clipped(params.seal, 4, "") : own("清音", "")
  const subtitle = clipped(params.subtitle, 24, "")
  // A long line is not spread as far as a name or a date is.
  const spacing = [...subtitle].length > 24 ? 0.1 : 0.62
  // An estimate of the line's width in ems, spacing included, that caps the font size below. Sixty
  // Latin letters give 60 * (0.1 + 0.7) = 48, so a portrait frame of 1080 sets them at (1080 - 60)
  // / 48 = 21.25 instead of 30.
  const subtitleEms = [...subtitle].reduce((ems, character) => ems + spacing + (character > "\u2e7f" ? 1 : 0.7), 0)

  const portrait = aspect === "portrait"
  const [VW, VH] = portrait ? [1080, 1920] : [1920, 1080]
  // Five or more characters have to go to `asWords` even without letters, because `asCharacters`
  // has sizes for one to four. "2024" stays four squares, "2024年" becomes a line.
  const isWords = hasWords(text) || [...text].length > 4
  const setting = (isWords ? asWords : asCharacters)(text, VW, VH)
  const { title, size, boxes, sealAtPoint, sealSize } = setting
  const cx = VW / 2
  const cy = portrait ? 0.44 * VH : 480
  const ridgeBase = portrait ? 0.62 * VH : 820

  // At least a second is kept before the first stroke, since the drop has to fall and spread
  // first. With speech from 0 on, `writing` is 1 and `drop` is -0.25: the fall starts at -0.05 and
  // the drop lands at 0.375.
  const writing = sentences.length ? Math.max(sentences[0].start, 1) : 1.25
  const drop = writing - 1.25
  // The last argument is the shortest time granted to a character on average. Letters get less
  // than Han characters because a title in words has more of them.
  const { plans, starts, done } = schedule(title, writing, seconds, isWords ? 0.2 : 0.6)
  const sealAt = done + 0.25
  // Zero is the moment of landing: the fall starts 0.2 after `drop` and lasts 0.425. Change the
  // three numbers together, or the stain opens before the drop arrives.
  const bloom = t - drop - 0.625
  const sinceSeal = t - sealAt
  // A swing that dies away: after 0.02 seconds it is 7 * 0.77 * 0.99, about 5.3 units, and long
  // before the limit of one second it is too small to see. The group moves half as far vertically,
  // in the opposite direction.
  const shake = sinceSeal >= 0 && sinceSeal < 1 ? 7 * Math.exp(-13 * sinceSeal) * Math.sin(85 * sinceSeal) : 0

  const fall = seg(t, drop + 0.2, 0.425)
  const spread = ease(seg(bloom, 0, 0.55))

  return (
    <Canvas
      input={input}
      size={[VW, VH]}
      look={`${k} ${paper} ${ink} ${red} ${muted}`}
      ground={<Paper k={k} VW={VW} VH={VH} color={paper} />}
      shown={fadeOut(9)}
      next={
        <>
          <Definitions k={k} ink={ink} muted={muted} />
          <Peaks k={k} VW={VW} base={ridgeBase} />
          {title.map((ch, i) => (
            <g key={i}>
              <Character k={k} ch={ch} size={size} fill={ink} />
              <Bleed k={k} ch={ch} size={size} fill={ink} />
            </g>
          ))}
        </>
      }
    >
      <Definitions k={k} ink={ink} muted={muted} />
      <g transform={`translate(${shake} ${-0.5 * shake})`}>
        {t >= drop + 0.2 && t < drop + 0.66 && (
          <ellipse cx={cx} cy={-80 + (cy + 70) * fall ** 2} rx={10} ry={16 + 10 * fall} fill={ink} />
        )}
        {bloom > 0 && (
          <>
            {/* In the end it grows by less than a pixel in a frame. */}
            <Stain k={k} cx={cx} cy={cy} t={bloom < 2.5 ? bloom : Math.round(10 * bloom) / 10} ink={ink} />
            <g opacity={0.75 * seg(bloom, 0.3, 2.2)}>
              <Ridge k={k} VW={VW} base={ridgeBase} t={bloom} />
            </g>
          </>
        )}
        <Splatter cx={cx} cy={cy - 2} t={bloom} count={24} spread={300} size={9} color={ink} salt="drop" />
        {bloom > 0 && bloom < 0.55 && (
          <g fill="none" stroke={ink} opacity={0.45 * (1 - spread)}>
            <Ring cx={cx} cy={cy} r={220 + 1000 * spread} width={34 * (1 - spread)} />
            <Ring cx={cx} cy={cy} r={40 + 700 * ease(seg(bloom, 0.05, 0.5))} width={10 * (1 - spread)} />
          </g>
        )}
        {title.map((ch, i) => (
          <Glyph
            key={i}
            id={`${k}g${i}`}
            k={k}
            ch={ch}
            {...boxes[i]}
            size={size}
            t={t - starts[i]}
            plan={plans[i]}
            fill={ink}
          />
        ))}
        <Seal {...sealAtPoint} size={sealSize} t={sinceSeal} label={seal} color={red} paper={paper} k={k} />
        {seal.length > 0 && (
          <Splatter
            {...sealAtPoint}
            t={sinceSeal}
            count={18}
            spread={(190 * sealSize) / 132}
            size={6}
            color={red}
            salt="seal"
          />
        )}
        {subtitle && (
          <text
            x={VW / 2}
            y={portrait ? setting.bottom + 120 : 905}
            textAnchor="middle"
            fontFamily='"Avenir Next", "Helvetica Neue", "PingFang SC", sans-serif'
            fontWeight={500}
            fontSize={Math.min(30, (VW - 60) / subtitleEms)}
            letterSpacing={`${spacing}em`}
            fill={muted}
            opacity={seg(t, sealAt + 0.3, 0.5)}
          >
            {subtitle}
          </text>
        )}
      </g>
    </Canvas>
  )
}

/** Every character in a square of its own: side by side, or one below the other in a tall frame. */
function asCharacters(text: string, VW: number, VH: number) {
  // Spreading splits by code points, so that a rare character outside the basic plane stays whole
  // and counts as one.
  const title = [...text]
  const n = title.length
  // The wide sizes are looked up by the number of characters, so the text must have one to four.
  // In a tall frame the column takes at most 1300 units: four characters get 325 each.
  const size = VH > VW ? Math.min(560, 1300 / n) : [560, 560, 470, 380][n - 1]
  // The tall column is centred at 0.46 of the height. In a wide frame smaller squares start lower
  // so that their middles stay close: 560 has its middle at 505, and 380 starts at 306 with its
  // middle at 496.
  const boxes = title.map((_, i) =>
    VH > VW
      ? { x: VW / 2 - size / 2, y: 0.46 * VH - (n * size) / 2 + i * size }
      : { x: VW / 2 - (n * size) / 2 + i * size, y: 225 + 0.45 * (560 - size) },
  )
  // The seal overlaps the lower right corner of the last square and shrinks with it, being 132
  // wide where the character is 560.
  const { x, y } = boxes[n - 1]
  const sealAtPoint = { cx: x + 0.96 * size, cy: y + 0.74 * size }
  return { title, size, boxes, sealAtPoint, sealSize: (132 * size) / 560, bottom: y + size }
}

/** Letters as close as words have them, a line for each word. The middle of a wide picture is all that a square shows. */
function asWords(text: string, VW: number, VH: number) {
  const lines: string[] = []
  for (const word of text.split(/\s+/)) {
    // Short words share a line of up to seven characters, blank included. "Ink of Joy" becomes
    // "Ink of" and "Joy", since the whole would have ten.
    const isShort = lines.length > 0 && `${lines.at(-1)} ${word}`.length <= 7
    // `pop` runs before `push`, so the joined line replaces the last one.
    lines.push(isShort ? `${lines.pop()} ${word}` : word)
  }
  // Three limits apply: the largest letter, the height of all lines together and the width of the
  // widest line. Two lines of at most 2 ems give min(400, 280, 440) = 280.
  const size = Math.min(400, 560 / lines.length, 880 / Math.max(...lines.map(emsOf)))
  const top = (VH > VW ? 0.46 * VH : 480) - (lines.length * size) / 2
  const letters = lines.flatMap((line, row) =>
    [...line].flatMap((ch, i, all) => {
      // The letter's middle in ems, counted from the middle of its line. Measuring the text up to
      // and including the letter, instead of adding single widths, keeps the kerning of the font.
      const middle = emsOf(all.slice(0, i + 1).join("")) - emsOf(ch) / 2 - emsOf(line) / 2
      // The box is a full square whose middle lies on the letter's middle, so neighbouring boxes
      // overlap. The factor 0.9 matches the font size of 900 in a square of 1000 that `Written`
      // uses, and the shift by 40 leaves room for the seal. Blanks get no box, but their width is
      // already in the measured places.
      return ch === " " ? [] : { ch, x: VW / 2 - 40 + (0.9 * middle - 0.5) * size, y: top + row * size }
    }),
  )
  const bottom = top + lines.length * size
  const right = VW / 2 - 40 + 0.45 * size * emsOf(lines[lines.length - 1])
  // The middle lies 76 to the right of the last line, so half a seal of 104 leaves a gap of 24.
  // Vertically it is counted from the baseline, which is 0.15 of the size above the bottom, and
  // the seal reaches 8 below it.
  const sealAtPoint = { cx: right + 76, cy: bottom - 0.15 * size - 44 }
  return {
    title: letters.map(({ ch }) => ch),
    size,
    boxes: letters.map(({ x, y }) => ({ x, y })),
    sealAtPoint,
    sealSize: 104,
    bottom,
  }
}

/** When each character is written: faster where the scene is short, never slower where it is long. */
function schedule(title: string[], writing: number, seconds: number, least: number) {
  const raw = title.map(strokePlan)
  const n = title.length
  // Pauses of 0.12 seconds lie between characters, hence one fewer than there are characters.
  const need = raw.reduce((sum, { total }) => sum + total, 0) + 0.12 * (n - 1)
  // The 1.4 seconds kept after the last stroke hold the seal at 0.25 and the small line, which is
  // fully seen at 1.05. A very short scene still grants `least` for each character, and the
  // writing then runs into that time.
  const room = Math.max(least * n, seconds - writing - 1.4)
  // Strokes and pauses shrink by the same factor, so the total is exactly `room`. 澄 and 幕 need
  // 1.25 + 1.2 + 0.12 = 2.57 seconds; a scene of 4 seconds written from 1.25 on leaves 1.35, which
  // makes `q` about 0.53 and `done` 2.6.
  const q = need > room ? room / need : 1
  const plans = raw.map(({ paths, widths, times, total }) => ({
    paths,
    widths,
    times: times.map(([start, duration]): [number, number] => [start * q, duration * q]),
    total: total * q,
  }))
  const starts = [writing]
  for (const { total } of plans) starts.push(starts[starts.length - 1] + total + 0.12 * q)
  return { plans, starts, done: starts[n - 1] + plans[n - 1].total }
}

// Paper and filters

type DefinitionsProps = { k: string; ink: string; muted: string }

type RoughProps = {
  id: string
  frequency: number
  octaves: number
  seed: number
  scale: number
  blur?: number
  region?: object
}

/** A displacement by noise: what a brush leaves on rough paper. */
const Rough = ({ id, frequency, octaves, seed, scale, blur, region }: RoughProps) => (
  <filter id={id} colorInterpolationFilters="sRGB" {...region}>
    <feTurbulence type="fractalNoise" baseFrequency={frequency} numOctaves={octaves} seed={seed} result="noise" />
    <feDisplacementMap in="SourceGraphic" in2="noise" scale={scale} xChannelSelector="R" yChannelSelector="G" />
    {blur && <feGaussianBlur stdDeviation={blur} />}
  </filter>
)

/**
 * References are resolved from what was painted before them, and each brush starts with an empty
 * list of names. So these definitions stand first both in the picture and in what is prepared
 * ahead.
 */
const Definitions = ({ k, ink, muted }: DefinitionsProps) => (
  <defs>
    <Rough id={`${k}dry`} frequency={0.045} octaves={2} seed={9} scale={7} />
    <filter id={`${k}mblur`} colorInterpolationFilters="sRGB">
      <feGaussianBlur stdDeviation={10} />
    </filter>
    <filter id={`${k}gbleed`} colorInterpolationFilters="sRGB">
      <feGaussianBlur stdDeviation={14} />
    </filter>
    <Rough id={`${k}farblur`} frequency={0.03} octaves={2} seed={4} scale={10} blur={2.2} />
    <Rough id={`${k}rough`} frequency={0.04} octaves={3} seed={2} scale={9} />
    <Rough id={`${k}sealRough`} frequency={0.09} octaves={2} seed={6} scale={4} />
    <Rough id={`${k}bloomRough`} frequency={0.012} octaves={4} seed={12} scale={60} />
    <radialGradient id={`${k}bloom`}>
      <stop offset={0} stopColor={ink} stopOpacity={0.55} />
      <stop offset={0.6} stopColor={ink} stopOpacity={0.2} />
      <stop offset={0.9} stopColor={ink} stopOpacity={0.42} />
      <stop offset={1} stopColor={ink} stopOpacity={0} />
    </radialGradient>
    <linearGradient id={`${k}ridge`} x2={0} y2={1}>
      <stop offset={0} stopColor={muted} stopOpacity={0.34} />
      <stop offset={0.42} stopColor={muted} stopOpacity={0.24} />
      <stop offset={1} stopColor={muted} stopOpacity={0} />
    </linearGradient>
  </defs>
)

type PaperProps = { k: string; VW: number; VH: number; color: string }

/** A little larger than the picture, so that no rounding leaves a seam. */
const Paper = still(
  ({ VW, VH }: PaperProps) => ({ x: -4, y: -4, width: VW + 8, height: VH + 8 }),
  ({ k, VW, VH, color }) => {
    // On dark paper the texture is reduced to about a third, as its brown specks are lighter than
    // the ground there.
    const strength = isDark(color) ? 0.35 : 1
    const factor = (value: number) => Number((value * strength).toFixed(1))
    const offset = (value: number) => Number((value * strength).toFixed(2))
    // The last row of a colour matrix: weights of the noise channels, then an offset that hides
    // the weaker part of the noise. `paintNoise` splits the values at single blanks and reads them
    // by position, so the spacing and the count of twenty matter. On dark paper the row becomes
    // 0.1 0.1 0.1 0 -0.12.
    const grain = `${factor(0.3)} ${factor(0.3)} ${factor(0.3)} 0 ${offset(-0.34)}`
    const blotches = `${factor(0.5)} ${factor(0.5)} 0 0 ${offset(-0.38)}`
    return (
      <g>
        <filter id={`${k}paper`} filterUnits="userSpaceOnUse" x={-4} y={-4} width={VW + 8} height={VH + 8}>
          <feTurbulence type="fractalNoise" baseFrequency={0.85} numOctaves={2} seed={7} />
          <feColorMatrix values={`0 0 0 0 0.36 0 0 0 0 0.31 0 0 0 0 0.23 ${grain}`} result="grain" />
          <feTurbulence type="fractalNoise" baseFrequency="0.003 0.004" numOctaves={3} seed={3} />
          <feColorMatrix values={`0 0 0 0 0.5 0 0 0 0 0.42 0 0 0 0 0.3 ${blotches}`} result="blotches" />
          <feMerge>
            <feMergeNode in="blotches" />
            <feMergeNode in="grain" />
          </feMerge>
        </filter>
        <radialGradient id={`${k}vignette`} r={0.75}>
          <stop offset={0.55} stopColor="#7A6A50" stopOpacity={0} />
          <stop offset={1} stopColor="#5E4F38" stopOpacity={0.32} />
        </radialGradient>
        <rect x={-4} y={-4} width={VW + 8} height={VH + 8} fill={color} />
        <rect x={-4} y={-4} width={VW + 8} height={VH + 8} filter={`url(#${k}paper)`} />
        <rect x={-4} y={-4} width={VW + 8} height={VH + 8} fill={`url(#${k}vignette)`} />
      </g>
    )
  },
)

/**
 * Compares a weighted brightness with the middle of 0 to 255. #1A1916 gives 0.3 * 26 + 0.59 * 25 +
 * 0.11 * 22, about 25, and is dark.
 */
function isDark(color: string): boolean {
  const digits = /^#([0-9a-f]{6})$/i.exec(color)
  if (!digits) return false
  const value = Number.parseInt(digits[1], 16)
  return 0.3 * (value >> 16) + 0.59 * ((value >> 8) & 255) + 0.11 * (value & 255) <= 128
}

// kit kit/ink.tsx
/** How far a stretch that starts at `a` and lasts `d` seconds has come at t. */
const seg = (t: number, a: number, d: number) => clamp((t - a) / d)

/**
 * The same list measures the letters, rasterises them to find strokes and draws them. If one of
 * these used another font, the strokes would no longer lie over the ink they uncover.
 */
const FONT =
  '"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", "LXGW WenKai", serif, "Noto Serif CJK SC"'
const SEAL_FONT = '"Weibei SC", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", "LXGW WenKai", serif, "Noto Serif CJK SC"'

/** Font size and places of the characters on a seal of 100 by 100, by their number. */
const SEAL_TEXT: { size: number; places: [x: number, y: number][] }[] = [
  { size: 60, places: [[0, 20]] },
  {
    size: 38,
    places: [
      [0, -8],
      [0, 34],
    ],
  },
  {
    size: 34,
    places: [
      [21, -6],
      [21, 34],
      [-21, -6],
      [-21, 34],
    ],
  },
]

/** Texts with letters side by side are set as words, not character by character. */
const hasWords = (text: string) => /[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}]{2}/u.test(text)

/**
 * Layout runs anew for each render and asks for the same pieces again, so measured widths are
 * kept.
 */
const WIDTHS = new Map<string, number>()

/** In the brush's font; a guess where nothing can be measured. */
function emsOf(text: string): number {
  if (!WIDTHS.has(text)) {
    const context = typeof OffscreenCanvas === "undefined" ? null : newLayer(1, 1)
    if (context) context.font = `700 100px ${FONT}`
    WIDTHS.set(text, context ? context.measureText(text).width / 100 : 0.62 * text.length)
  }
  return WIDTHS.get(text) as number
}

/** What stands on a seal of 100 by 100, and where. */
function sealText(label: string) {
  // Three and four characters share the last layout, whose places run down the right column before
  // the left one; three leave the lower left place free. The label must not be empty, as there is
  // no layout for zero characters; `Seal` stops before that.
  if (!hasWords(label) && [...label].length <= 4) {
    const { size, places } = SEAL_TEXT[Math.min([...label].length, 3) - 1]
    return { size, pieces: [...label].map((text, i) => ({ text, x: places[i][0], y: places[i][1] })) }
  }
  const words = label.split(/\s+/)
  // Limited by the largest letter, by the height of the lines and by the width inside the frame of
  // the seal. The lines lie 1.1 sizes apart around the middle, and 0.34 of a size moves from the
  // middle of a letter to its baseline: two words at size 34 stand at about -7 and 30.
  const size = Math.min(44, 68 / words.length, 74 / Math.max(...words.map(emsOf)))
  return {
    size,
    pieces: words.map((text, i) => ({ text, x: 0, y: size * (1.1 * (i - (words.length - 1) / 2) + 0.34) })),
  }
}

// Painting. The picture is written as SVG, which browsers without a graphics card draw too slowly for smooth play: it
// is painted on one canvas instead, and what no frame changes is painted once and kept.

type Props = Record<string, any>
type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D
/**
 * The area a still piece covers, in the units of the component that draws it. What it draws beyond
 * this is cut off.
 */
type Box = {
  x: number
  y: number
  width: number
  height: number
  /** Moved by whole pixels, which nobody sees in mist and which is much faster. */
  isSoft?: boolean
  /** Other in most frames, so that only the last one is kept, and painted at a third of its size. */
  isFluid?: boolean
}
/** A component that draws the same for the same texts and numbers, all of it within its box. */
type Still = ((props: any) => ReactNode) & { box: (props: any) => Box }
/**
 * `x` and `y` are in picture units and already moved to the nearest outer pixel, so they differ
 * slightly from the box. `scale` is the number of the bitmap's pixels for one unit.
 */
type Bitmap = { image: OffscreenCanvas; x: number; y: number; scale: number; isSoft?: boolean }

type Brush = {
  context: Context
  /** Where the picture's units lie on the canvas. */
  view: { left: number; top: number; scale: number }
  /** What shapes take over from the groups around them. */
  style: Props
  /** Gradients, filters and masks by their ids. */
  named: Map<string, Props>
  /**
   * Shared by the brushes of one canvas, while `style` and `named` differ between them.
   */
  memory: Memory
}

type Memory = {
  /**
   * The colours and the size of the canvas. When either changes, the whole memory is replaced,
   * because the bitmaps hold both.
   */
  look: string
  /** How many still pieces were painted. */
  count: number
  /**
   * First by component, then by its texts and numbers joined to a key.
   */
  stills: Map<unknown, Map<string, Bitmap>>
  layers: Map<string, OffscreenCanvas>
  /**
   * Displacement tiles, which depend on the noise and the scale but not on the shape.
   */
  shifts: Map<string, Shifts>
}
/**
 * Weak, so that the bitmaps go when their canvas element does.
 */
const memories = new WeakMap<HTMLCanvasElement, Memory>()

/**
 * The result is still an ordinary component, which React renders in the SVG fallback. On the
 * canvas `paint` calls it as a plain function outside of rendering, so neither it nor the other
 * components in the picture can use hooks.
 */
function still<P>(box: (props: P) => Box, draw: (props: P) => ReactNode) {
  return Object.assign(draw, { box })
}

type CanvasProps = {
  input: SceneInput
  /** The picture's own size. In frames of another shape it is cropped, or lies whole on the ground. */
  size: [width: number, height: number]
  isWhole?: boolean
  /** Colours: what was painted with others is painted anew. */
  look: string
  /**
   * Painted so that it covers the frame in full, also where `isWhole` leaves margins beside the
   * picture.
   */
  ground: ReactNode
  /** How much of the picture is seen on the ground. */
  shown: number
  /** What later frames will show: painted ahead, piece by piece. */
  next?: ReactNode
  children: ReactNode
}

function Canvas({ input, size, isWhole, look, ground, shown, next, children }: CanvasProps) {
  const { width, height } = input
  const [W, H] = size
  const place = { position: "absolute", left: 0, top: 0, width, height } as const
  const fitted = (fit: string, node: ReactNode) => (
    <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio={`xMidYMid ${fit}`} style={place}>
      {node}
    </svg>
  )
  // Without offscreen canvases, as on most servers, the same nodes are returned as SVG. The inner
  // element cuts the picture at its own size and fades it, which the canvas way does with a clip
  // and a second layer of ground.
  if (typeof OffscreenCanvas === "undefined") {
    return (
      <>
        {fitted("slice", ground)}
        {fitted(
          isWhole ? "meet" : "slice",
          <svg width={W} height={H} opacity={shown}>
            {children}
          </svg>,
        )}
      </>
    )
  }

  // A new function for each render, so React calls it again after each commit, and that is what
  // paints the frame. The call with null belongs to the previous function and is skipped.
  const draw = (canvas: HTMLCanvasElement | null) => {
    const context = canvas?.getContext("2d")
    if (!canvas || !context) return
    const full = `${look} ${canvas.width} ${canvas.height}`
    const known = memories.get(canvas)
    const memory =
      known?.look === full ? known : { look: full, count: 0, stills: new Map(), layers: new Map(), shifts: new Map() }
    memories.set(canvas, memory)

    // Maps picture units to canvas pixels, centred. A picture of 1920 by 1080 covering a frame of
    // 960 by 960 at one pixel per unit gets a scale of 0.889 and `left` at about -373. Calling
    // this also sets the transform of the shared context, so a brush has to be made right before
    // it is used.
    const brush = (ratio: number, opacity = 1): Brush => {
      const scale = ratio * (canvas.width / width)
      const view = { left: (canvas.width - W * scale) / 2, top: (canvas.height - H * scale) / 2, scale }
      context.setTransform(scale, 0, 0, scale, view.left, view.top)
      return { context, view, style: { opacity }, named: new Map(), memory }
    }
    // Compared after painting: if this frame already had to paint a still piece, nothing is
    // prepared ahead, which spreads the costly work over several frames.
    const { count } = memory
    const cover = Math.max(width / W, height / H)
    const fit = isWhole ? Math.min(width / W, height / H) : cover
    context.globalCompositeOperation = "source-over"
    // The ground covers the whole canvas, so the previous frame needs no clearing.
    paint(brush(cover), ground)
    const picture = brush(fit)
    context.save()
    context.beginPath()
    context.rect(0, 0, W, H)
    // Cuts off what reaches beyond the picture, which matters where it lies whole on a larger
    // ground.
    context.clip()
    paint(picture, children)
    context.restore()
    // Fading out means laying the ground over the picture again. That fades everything as one,
    // where lower opacities for single parts would let them show through each other.
    if (shown < 1) paint(brush(cover, 1 - shown), ground)
    // One new piece is enough work for a frame.
    if (memory.count === count) prepare(brush(fit), next)
  }
  return (
    <canvas
      ref={draw}
      lang="zh-CN"
      width={Math.round(width * devicePixelRatio)}
      height={Math.round(height * devicePixelRatio)}
      style={place}
    />
  )
}

/**
 * Walks the nodes and draws as it goes. Texts outside of `text`, null and false are ignored, so
 * conditions in JSX work as usual.
 */
function paint(brush: Brush, node: ReactNode): void {
  if (Array.isArray(node)) for (const child of node) paint(brush, child)
  if (!isValidElement<Props>(node)) return
  const { type, props } = node
  // The order of the tests matters. Components come before the test for an id, because `Glyph` and
  // `Rough` take `id` as a prop and have to be run, not stored. Elements with an id are kept for
  // later reference and not drawn, and fragments and `defs` pass on to their children.
  if (isStill(type)) paintStill(brush, type, props)
  else if (typeof type === "function") paint(brush, (type as (props: Props) => ReactNode)(props))
  else if (props.id) brush.named.set(props.id, { type, ...props })
  else if (typeof type !== "string" || type === "defs") paint(brush, props.children)
  else if (props.mask) paintMasked(brush, props)
  else paintShape(brush, type, props)
}

const isStill = (type: unknown): type is Still => typeof type === "function" && "box" in type

/** Paints the first still piece that is missing, and tells whether there was one. */
function prepare(brush: Brush, node: ReactNode): boolean {
  // `some` stops at the first child that had something to paint, so one call paints at most one
  // piece. Definitions met on the way are stored, because the piece needs them.
  if (Array.isArray(node)) return node.some(child => prepare(brush, child))
  if (!isValidElement<Props>(node)) return false
  const { type, props } = node
  // Asking for the bitmap is what paints it when it is missing.
  if (isStill(type)) return !bitmapOf(brush, type, props).isKnown
  if (typeof type === "function") return prepare(brush, (type as (props: Props) => ReactNode)(props))
  if (props.id) brush.named.set(props.id, { type, ...props })
  return !props.id && prepare(brush, props.children)
}

function paintStill(brush: Brush, type: Still, props: Props) {
  const { context, style } = brush
  const { image, x, y, scale, isSoft } = bitmapOf(brush, type, props)
  // Leads from the bitmap's pixels to those of the canvas: the transform of the surrounding
  // groups, then the bitmap's own place and scale.
  const place = context
    .getTransform()
    .translate(x, y)
    .scale(1 / scale)
  // At whole pixels a bitmap is copied without being resampled. Sharp pieces are rounded only when
  // they miss by a rounding error, as 120.004 does; at 120.4 rounding would make a slow movement
  // jerk. Soft pieces are rounded in any case.
  const whole = (value: number) => (isSoft || Math.abs(value - Math.round(value)) < 0.01 ? Math.round(value) : value)
  const isUpright = Math.abs(place.a - 1) < 1e-4 && Math.abs(place.d - 1) < 1e-4 && !place.b
  context.save()
  if (isUpright) context.setTransform(1, 0, 0, 1, whole(place.e), whole(place.f))
  else {
    context.setTransform(place)
    // Only what shrinks needs more than its nearest pixels, which costs much.
    context.imageSmoothingQuality = Math.hypot(place.a, place.b) < 0.9 ? "medium" : "low"
  }
  // The bitmap was painted without the opacity of the groups around it, which is applied here. The
  // same bitmap can therefore serve while a group fades.
  context.globalAlpha = style.opacity ?? 1
  context.drawImage(image, 0, 0)
  context.restore()
}

function bitmapOf(brush: Brush, type: Still, props: Props): Bitmap & { isKnown: boolean } {
  const { memory, view } = brush
  const pieces = memory.stills.get(type) ?? new Map<string, Bitmap>()
  memory.stills.set(type, pieces)
  // Objects and functions are left out, so a still component must not depend on such a prop: a
  // change of it would go unnoticed. Each number that changes from frame to frame makes a new
  // bitmap, which is why moving and fading belong in a group around the piece.
  const key = Object.values(props)
    .filter(value => typeof value !== "object" && typeof value !== "function")
    .join()
  const known = pieces.get(key)
  if (known) return { ...known, isKnown: true }

  const box = type.box(props)
  const share = box.isFluid ? 1 / 3 : 1
  const [left, top, scale] = [view.left * share, view.top * share, view.scale * share]
  // The box is widened to whole pixels of the canvas, and the drawing is shifted to match. With
  // `left` at -373.3, a scale of 0.889 and a box from -4 on, the edge at -376.9 becomes -377, and
  // the finished bitmap lands exactly there.
  const x = Math.floor(left + box.x * scale)
  const y = Math.floor(top + box.y * scale)
  const right = Math.ceil(left + (box.x + box.width) * scale)
  const bottom = Math.ceil(top + (box.y + box.height) * scale)
  const context = newLayer(right - x, bottom - y)
  context.setTransform(scale, 0, 0, scale, left - x, top - y)
  // An empty style, since the key says nothing about the groups around the piece: what it took
  // over from them would stick to the bitmap.
  paint({ ...brush, context, style: {} }, type(props))
  const bitmap = { image: context.canvas, x: (x - left) / scale, y: (y - top) / scale, scale, isSoft: box.isSoft }
  // A fluid piece replaces its predecessor, or the memory would grow with the time. It is not
  // counted either, so that preparing goes on while it changes.
  if (box.isFluid) pieces.clear()
  else memory.count++
  pieces.set(key, bitmap)
  return { ...bitmap, isKnown: false }
}

/**
 * At least one pixel each way, because a canvas without area cannot be drawn on to another.
 * `willReadFrequently` is for layers whose pixels are read back.
 */
function newLayer(width: number, height: number, willReadFrequently = false) {
  const canvas = new OffscreenCanvas(Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height)))
  return canvas.getContext("2d", { willReadFrequently }) as OffscreenCanvasRenderingContext2D
}

/** An empty layer that frames have in common: a new one costs as much as its first painting. */
function layerOf({ layers }: Memory, name: string, width: number, height: number) {
  const known = layers.get(name)
  const [w, h] = [Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height))]
  // Reused while the size stays the same, otherwise replaced. The content lasts until the same
  // name is asked for again, so layers needed at the same time must have different names.
  const context = known?.width === w && known.height === h ? known.getContext("2d") : newLayer(w, h)
  const layer = context as OffscreenCanvasRenderingContext2D
  layers.set(name, layer.canvas)
  // The last user left a transform, a way of compositing and switched-off smoothing behind. All
  // are reset before clearing, as the transform also applies to `clearRect`.
  layer.resetTransform()
  layer.globalCompositeOperation = "source-over"
  layer.globalAlpha = 1
  layer.imageSmoothingEnabled = true
  layer.clearRect(0, 0, w, h)
  return layer
}

/** All masks are soft, so they are painted at a quarter of their size, smoothed to a half, and then only enlarged. */
function paintMasked(brush: Brush, props: Props) {
  const { context, memory, named, style } = brush
  // The mask must have been painted earlier in the same pass, which is why `Glyph` puts it before
  // the group that uses it. What counts here is its opacity, while SVG also looks at brightness;
  // white shapes give the same result in both.
  const mask = named.get(nameIn(props.mask)) as Props
  const { a, d, e, f } = context.getTransform()
  // The area of the mask, cut to the canvas. It is found from scale and shift alone, so a masked
  // group must not stand inside a rotated one.
  const left = Math.max(0, Math.floor(e + a * mask.x))
  const top = Math.max(0, Math.floor(f + d * mask.y))
  const width = Math.min(context.canvas.width, Math.ceil(e + a * (mask.x + mask.width))) - left
  const height = Math.min(context.canvas.height, Math.ceil(f + d * (mask.y + mask.height))) - top
  if (width <= 0 || height <= 0) return
  // Paints nodes into a layer that holds just this area at a share of its size; the transform is
  // moved and shrunk accordingly.
  const painted = (name: string, share: number, node: ReactNode, style: Props) => {
    const layer = layerOf(memory, name, width * share, height * share)
    layer.setTransform(a * share, 0, 0, d * share, (e - left) * share, (f - top) * share)
    paint({ ...brush, context: layer, style }, node)
    return layer
  }
  const picture = painted(mask.id, 1, props.children, style)
  const shape = painted(`${mask.id} shape`, 0.25, mask.children, {})
  // Taking away what lies outside is several times faster than keeping what lies inside.
  const outside = layerOf(memory, `${mask.id} outside`, width / 2, height / 2)
  outside.fillRect(0, 0, outside.canvas.width, outside.canvas.height)
  outside.globalCompositeOperation = "destination-out"
  outside.scale(2, 2)
  outside.drawImage(shape.canvas, 0, 0)
  // Again a factor 2, from half to full size. Erasing with the outside leaves each pixel of the
  // picture with its opacity times the mask's.
  picture.setTransform(2, 0, 0, 2, 0, 0)
  picture.globalAlpha = 1
  picture.globalCompositeOperation = "destination-out"
  picture.imageSmoothingEnabled = false
  picture.drawImage(outside.canvas, 0, 0)
  context.save()
  context.resetTransform()
  context.globalAlpha = 1
  context.drawImage(picture.canvas, left, top)
  context.restore()
}

/**
 * Takes "url(#" and ")" away: "url(#ibt7bloom)" becomes "ibt7bloom". Quotes in the reference would
 * not be removed.
 */
const nameIn = (reference: string) => reference.slice(5, -1)

function paintShape(brush: Brush, type: string, props: Props) {
  const { context, style } = brush
  context.save()
  // Applied from left to right, as in SVG. A single number in `scale` counts for both directions,
  // and elsewhere missing numbers are 0, so rotate(-2) turns around the origin.
  for (const [, name, list] of (props.transform ?? "").matchAll(/(\w+)\(([^)]+)\)/g)) {
    const [a, b = name === "scale" ? a : 0, c = 0] = list.split(/[ ,]+/).map(Number)
    if (name === "translate") context.translate(a, b)
    else if (name === "scale") context.scale(a, b)
    else {
      context.translate(b, c)
      context.rotate((a * Math.PI) / 180)
      context.translate(-b, -c)
    }
  }
  // Opacity is multiplied down to each shape instead of being applied to a finished group, so
  // overlapping shapes in a faded group show through each other. A filtered element is the
  // exception: it is painted in full and faded as one.
  const opacity = (style.opacity ?? 1) * (props.opacity ?? 1)
  if (props.filter) {
    const inner = { ...brush, style: { ...style, opacity: 1 } }
    paintFiltered(inner, opacity, brush.named.get(nameIn(props.filter)) as Props, type, props)
  } else if (type === "g") paint({ ...brush, style: { ...style, ...props, opacity } }, props.children)
  else if (opacity > 0) paintOutline(brush, type, props, { ...style, ...props, opacity })
  context.restore()
}

/**
 * Draws one shape or text with SVG's defaults: black fill, no stroke, butt ends. The geometry
 * comes from `props`, the look from `style`, which also holds what the groups passed down.
 */
function paintOutline({ context, named }: Brush, type: string, props: Props, style: Props) {
  const { fill = "#000000", stroke = "none", strokeWidth = 1 } = style
  context.globalAlpha = style.opacity
  context.lineWidth = strokeWidth
  context.lineCap = style.strokeLinecap ?? "butt"
  context.lineJoin = style.strokeLinejoin ?? "miter"
  context.strokeStyle = style.strokeOpacity ? withOpacity(stroke, style.strokeOpacity) : stroke
  if (type === "text") {
    const text = [props.children].flat().join("")
    const { x = 0, y = 0 } = props
    const { fontSize } = style
    context.font = `${style.fontStyle ?? ""} ${style.fontWeight ?? 400} ${fontSize}px ${style.fontFamily}`
    context.textAlign = style.textAnchor === "middle" ? "center" : style.textAnchor === "end" ? "right" : "left"
    // The spacing is read as ems: "0.62em" at a font size of 30 becomes 18.6 pixels of the current
    // scale.
    context.letterSpacing = `${Number.parseFloat(style.letterSpacing ?? "0") * fontSize}px`
    if (stroke !== "none") context.strokeText(text, x, y)
    context.fillStyle = fill
    context.fillText(text, x, y)
    return
  }

  const { x, y, width, height } = boundsOf(type, props)
  const path = new Path2D(type === "path" ? props.d : "")
  if (type === "rect") path.roundRect(x, y, width, height, props.rx ?? 0)
  else if (type !== "path") path.ellipse(x + width / 2, y + height / 2, width / 2, height / 2, 0, 0, 2 * Math.PI)
  if (fill.startsWith("url(")) {
    const gradient = named.get(nameIn(fill)) as Props
    const isRound = gradient.type === "radialGradient"
    // Round washes follow the shape's proportions.
    const stretch = isRound ? height / width : 1
    const [cx, cy] = [x + width * (gradient.cx ?? 0.5), (y + height * (gradient.cy ?? 0.5)) / stretch]
    const wash = isRound
      ? context.createRadialGradient(cx, cy, 0, cx, cy, width * (gradient.r ?? 0.5))
      : context.createLinearGradient(x, y, gradient.y2 ? x : x + width, gradient.y2 ? y + height : y)
    for (const { props: stop } of [gradient.children].flat()) {
      wash.addColorStop(stop.offset, withOpacity(stop.stopColor, stop.stopOpacity ?? 1))
    }
    context.fillStyle = wash
    // The path was built without the squeeze and would be distorted by it, so the bounds are
    // filled, with the vertical numbers divided beforehand.
    if (stretch !== 1) {
      context.scale(1, stretch)
      context.fillRect(x, y / stretch, width, height / stretch)
    } else context.fill(path)
  } else if (fill !== "none") {
    context.fillStyle = fill
    context.fill(path)
  }
  if (stroke === "none") return
  // Dashes are given in shares of the path when `pathLength` is set, but the canvas wants real
  // lengths. Half of a stroke 800 long turns "0.5 2" into 400 drawn and 1600 left out, and the gap
  // outlasts the path, so no second dash appears.
  const unit = style.pathLength ? lengthOf(props.d) / style.pathLength : 1
  const dashes: number[] = (style.strokeDasharray?.match(/[\d.]+/g) ?? []).map(Number)
  context.setLineDash(dashes.map(dash => dash * unit))
  context.lineDashOffset = style.strokeDashoffset ?? 0
  context.stroke(path)
}

/**
 * Needs a six-digit hex colour: #15130F at 0.55 becomes #15130F8c. Short forms and names would
 * give an invalid colour.
 */
const withOpacity = (color: string, opacity: number) =>
  `${color}${Math.round(opacity * 255)
    .toString(16)
    .padStart(2, "0")}`

function boundsOf(type: string, { x = 0, y = 0, width, height, cx = 0, cy = 0, r, rx = r, ry = r, d }: Props): Box {
  if (type === "rect") return { x, y, width, height }
  if (type !== "path") return { x: cx - rx, y: cy - ry, width: 2 * rx, height: 2 * ry }
  // Reads the numbers as alternating x and y, so paths may use only absolute commands made of such
  // pairs (M, L, Q, C). H, V and arcs would shift the pairs. Control points count too, which can
  // make the bounds larger than the curve but not smaller.
  const numbers: number[] = d.match(/-?[\d.]+/g).map(Number)
  const [xs, ys] = [0, 1].map(axis => numbers.filter((_, i) => i % 2 === axis))
  const [left, top] = [Math.min(...xs), Math.min(...ys)]
  return { x: left, y: top, width: Math.max(...xs) - left, height: Math.max(...ys) - top }
}

/**
 * The element is never added to the page; it serves as a measuring tool, since a `Path2D` does not
 * tell its length.
 */
function lengthOf(d: string): number {
  const path = document.createElementNS("http://www.w3.org/2000/svg", "path")
  path.setAttribute("d", d)
  return path.getTotalLength()
}

// Filters

function paintFiltered(brush: Brush, opacity: number, filter: Props, type: string, props: Props) {
  // Imitates the few filter steps used here: noise as displacement or as coloured sheets, then a
  // blur. The element is painted into a layer of its own, changed there and drawn back with the
  // full opacity of its surroundings.
  const { context, style } = brush
  const matrix = context.getTransform()
  // Canvas pixels for one unit. Deviations, displacements and margins are given in units and have
  // to grow with it.
  const unit = Math.hypot(matrix.a, matrix.b)
  const steps = [filter.children].flat().filter(Boolean) as { type: string; props: Props }[]
  const step = (name: string) => steps.find(({ type }) => type === name)?.props
  const [noise, shift, blur] = [step("feTurbulence"), step("feDisplacementMap"), step("feGaussianBlur")]
  const deviation = (blur?.stdDeviation ?? 0) * unit
  const strokeWidth = props.strokeWidth ?? style.strokeWidth ?? 0
  // The margin holds three deviations, beyond which a blur is hardly seen, and the stroke with ten
  // units to spare for displacement.
  const { left, top, width, height } = reachOf(context, type, props, 3 * deviation + (strokeWidth + 10) * unit)
  if (width <= 0 || height <= 0) return

  // What is blurred is painted smaller.
  const small = deviation ? 2 ** -Math.max(0, Math.floor(Math.log2(deviation))) : 1
  // Displacement works on single pixels and needs the full size. Otherwise the shape itself is
  // painted small: a deviation of 14 pixels gives a share of 1/8 and a remaining blur of 1.75.
  const share = noise ? 1 : small
  const layer = newLayer(width * share, height * share, Boolean(shift))
  // Read from right to left: the current transform, then the shift to the layer's corner, then the
  // shrinking.
  layer.setTransform(new DOMMatrix().scale(share).translate(-left, -top).multiply(matrix))
  // Coloured noise replaces the shape, so nothing of the element is painted then. In the other
  // case the filter is removed, or this would call itself without end, and transform and opacity
  // go because the layer and the last drawing already hold them.
  if (step("feColorMatrix")) paintNoise(layer, steps, unit)
  else paintShape({ ...brush, context: layer }, type, { ...props, filter: undefined, transform: undefined, opacity: 1 })
  if (noise && shift) displace(layer, shiftsOf(brush, noise, unit, shift.scale * unit))

  let { canvas } = layer
  if (deviation) {
    const soft = newLayer(width * small, height * small)
    soft.filter = `blur(${deviation * small}px)`
    soft.scale(small / share, small / share)
    soft.drawImage(canvas, 0, 0)
    canvas = soft.canvas
  }
  // The result is already in canvas pixels, so the picture's transform is replaced by a plain
  // enlargement.
  context.setTransform(1 / small, 0, 0, 1 / small, left, top)
  context.globalAlpha = opacity
  context.drawImage(canvas, 0, 0)
}

/** The pixels that a shape can touch; of groups nobody knows. */
function reachOf(context: Context, type: string, props: Props, margin: number) {
  const { width, height } = context.canvas
  // The whole layer, which is correct but dear. The current canvas may be a small bitmap or mask
  // layer, so the cost depends on where the group stands.
  if (type === "g") return { left: 0, top: 0, width, height }
  const { a, d, e, f } = context.getTransform()
  const bounds = boundsOf(type, props)
  const left = Math.max(0, Math.floor(e + a * bounds.x - margin))
  const top = Math.max(0, Math.floor(f + d * bounds.y - margin))
  const right = Math.min(width, Math.ceil(e + a * (bounds.x + bounds.width) + margin))
  const bottom = Math.min(height, Math.ceil(f + d * (bounds.y + bounds.height) + margin))
  return { left, top, width: right - left, height: bottom - top }
}

/**
 * Gradient noise around 0, one value for each pixel of a tile that fits on to itself: `cells` (a power of two) along
 * each side, then octaves that are half as strong and twice as fine.
 */
function noiseTile(seed: string, octaves: number, cells: number, width: number, height: number): Float32Array {
  const random = seeded(seed)
  const cos = new Float32Array(256)
  const sin = new Float32Array(256)
  const order = new Uint8Array(256)
  // One random direction for each of 256 entries, and a table that scatters the corners of the
  // grid over them. `order` takes whole numbers from 0 to 255 and may hold some twice.
  for (let i = 0; i < 256; i++) {
    const angle = 2 * Math.PI * random()
    cos[i] = Math.cos(angle)
    sin[i] = Math.sin(angle)
    order[i] = 256 * random()
  }
  const tile = new Float32Array(width * height)
  // `n` doubles and the strength halves with each octave, both starting from the caller's grid and
  // 0.5.
  for (let octave = 0, n = cells, strength = 0.5; octave < octaves; octave++, n *= 2, strength /= 2) {
    for (let py = 0, i = 0; py < height; py++) {
      const y0 = Math.floor((py * n) / height)
      const fy = (py * n) / height - y0
      const sy = fy * fy * (3 - 2 * fy)
      // The last cell uses the corners of the first one, which makes the tile fit on to itself.
      const y1 = (y0 + 1) % n
      for (let px = 0; px < width; px++, i++) {
        const x0 = Math.floor((px * n) / width)
        const fx = (px * n) / width - x0
        const left = order[x0 & 255]
        const right = order[((x0 + 1) % n) & 255]
        const a = order[(left + y0) & 255]
        const b = order[(right + y0) & 255]
        const c = order[(left + y1) & 255]
        const d = order[(right + y1) & 255]
        // At each corner the direction is multiplied with the way from that corner to the pixel,
        // so the noise is 0 on the corners. The four values are then blended along smooth curves,
        // across first and then down.
        const top = cos[a] * fx + sin[a] * fy
        const bottom = cos[c] * fx + sin[c] * (fy - 1)
        const sx = fx * fx * (3 - 2 * fx)
        const upper = top + (cos[b] * (fx - 1) + sin[b] * fy - top) * sx
        const lower = bottom + (cos[d] * (fx - 1) + sin[d] * (fy - 1) - bottom) * sx
        tile[i] += (upper + (lower - upper) * sy) * strength
      }
    }
  }
  return tile
}

/** How far the pixels of a tile are moved. */
type Shifts = { side: number; across: Int16Array; down: Int16Array }

function shiftsOf({ memory }: Brush, noise: Props, unit: number, reach: number): Shifts {
  // The number of octaves is not part of the key, so filters that agree in seed, frequency and
  // scale must agree in octaves as well.
  const key = [noise.seed, noise.baseFrequency, unit, reach].join()
  const known = memory.shifts.get(key)
  if (known) return known
  // Eight cells, each one period of the frequency wide: 0.045 at one pixel per unit gives 8 /
  // 0.045, about 178 pixels. Larger layers repeat the tile.
  const side = Math.max(8, Math.round((8 * unit) / noise.baseFrequency))
  const [across, down] = ["x", "y"].map(
    axis =>
      new Int16Array(
        noiseTile(`${noise.seed}${axis}`, noise.numOctaves, 8, side, side).map(value => Math.round(value * reach)),
      ),
  )
  const shifts = { side, across, down }
  memory.shifts.set(key, shifts)
  return shifts
}

/** Every pixel comes from a place nearby: what a brush leaves on rough paper. */
function displace(layer: OffscreenCanvasRenderingContext2D, { side, across, down }: Shifts) {
  const { width, height } = layer.canvas
  const image = layer.getImageData(0, 0, width, height)
  // One number holds the four bytes of a pixel, so a pixel is moved in one step. This is a view on
  // the image's own memory.
  const from = new Uint32Array(image.data.buffer)
  // A second buffer, because later pixels still read the unchanged picture. Where the source lies
  // outside the layer, the pixel stays 0, which is transparent.
  const to = new Uint32Array(from.length)
  for (let y = 0; y < height; y++) {
    const row = (y % side) * side
    for (let x = 0, at = row; x < width; x++, at++) {
      // Back to the start of the tile's row. Counting along is cheaper than a division for each
      // pixel.
      if (at === row + side) at = row
      const sx = x + across[at]
      const sy = y + down[at]
      if (sx >= 0 && sx < width && sy >= 0 && sy < height) to[y * width + x] = from[sy * width + sx]
    }
  }
  from.set(to)
  layer.putImageData(image, 0, 0)
}

/** Sheets of one colour whose density is noise; the last one lies lowest. */
function paintNoise(layer: OffscreenCanvasRenderingContext2D, steps: { type: string; props: Props }[], unit: number) {
  // Each colour matrix takes its noise from the step right before it, so turbulence and matrix
  // have to stand in pairs.
  const sheets = steps.flatMap(({ type, props }, i) =>
    type === "feColorMatrix" ? [{ noise: steps[i - 1].props, values: props.values.split(" ").map(Number) }] : [],
  )
  const { width, height } = layer.canvas
  layer.resetTransform()
  // The list is painted backwards, so the first sheet ends on top. This has to match the order of
  // the merge nodes, which list the lowest first.
  for (const { noise, values } of sheets.reverse()) {
    const [fx, fy = fx] = String(noise.baseFrequency).split(" ").map(Number)
    // A fine grain gets many small cells, so that its tile is not tiny and visibly repeated.
    const cells = fx > 0.1 ? 256 : 8
    // Large blotches are made small and enlarged.
    const step = Math.max(1, Math.floor(0.05 / fx))
    // For the frequencies 0.003 and 0.004 at one pixel per unit, `step` is 16 and the tile
    // measures 167 by 125. Enlarged again it covers 2672 by 2000 pixels before it repeats.
    const [w, h] = [fx, fy].map(frequency => Math.round((cells * unit) / frequency / step))
    const channels = [0, 1, 2].filter(channel => values[15 + channel])
    const heights = noiseTile(`${noise.seed}`, noise.numOctaves, cells, w, h)
    // Filters mix light, not the numbers of colours.
    const [r, g, b] = [4, 9, 14].map(at => 255 * (1.055 * values[at] ** (1 / 2.4) - 0.055))
    const tile = newLayer(w, h)
    const image = tile.createImageData(w, h)
    for (let i = 0; i < w * h; i++) {
      let density = values[19]
      // The channels are one noise, read from places far apart.
      for (const channel of channels) {
        // The noise lies around 0, while filters expect it around 0.5. Three weights of 0.3 with
        // the offset -0.34 give 0.11 on average, about 28 of 255. Where the sum falls below 0, the
        // image data clamps it and the paper stays bare.
        density += values[15 + channel] * (0.5 + heights[(i + channel * w * Math.floor(h / 3)) % (w * h)])
      }
      image.data[4 * i] = r
      image.data[4 * i + 1] = g
      image.data[4 * i + 2] = b
      image.data[4 * i + 3] = 255 * density
    }
    tile.putImageData(image, 0, 0)
    const pattern = layer.createPattern(tile.canvas, "repeat") as CanvasPattern
    pattern.setTransform(new DOMMatrix().scale(step))
    layer.fillStyle = pattern
    layer.fillRect(0, 0, width, height)
  }
}
// end of kit

// kit kit/ink-brush.tsx
const STAINS = [
  { x: 0, y: 0, scale: 1, speed: 1.5 },
  { x: -70, y: 40, scale: 0.62, speed: 1.9 },
  { x: 80, y: -25, scale: 0.5, speed: 2.2 },
]

type StainProps = { k: string; cx: number; cy: number; t: number; ink: string }

/** The drop soaks into the paper, for ever slower. */
const Stain = still(
  ({ cx, cy }: StainProps) => ({ x: cx - 470, y: cy - 470, width: 940, height: 940, isFluid: true }),
  ({ k, cx, cy, t, ink }) => (
    <g filter={`url(#${k}bloomRough)`}>
      {STAINS.map(({ x, y, scale, speed }) => (
        <circle
          key={speed}
          cx={cx + x}
          cy={cy + y}
          r={scale * (24 + 400 * (1 - Math.exp(-speed * t)))}
          fill={`url(#${k}bloom)`}
          opacity={0.32 + 0.55 * Math.exp(-1.1 * t)}
        />
      ))}
      <circle
        cx={cx}
        cy={cy}
        r={14 + 150 * (1 - Math.exp(-2.6 * t))}
        fill={ink}
        opacity={0.1 + 0.65 * Math.exp(-1.8 * t)}
      />
    </g>
  ),
)

type RingProps = { cx: number; cy: number; r: number; width: number }

/** A shock wave whose edges are as rough as the paper. */
function Ring({ cx, cy, r, width }: RingProps) {
  // The noise is read at places on a circle, so the last point meets the first without a jump. As
  // the places move outwards with `r`, the wobble of up to about 5 units changes while the ring
  // grows.
  const noise = noise2d("ring")
  const points = Array.from({ length: 240 }, (_, i) => {
    const a = (i * Math.PI) / 120
    const reach = r + 5 * noise(0.03 * r * Math.cos(a), 0.03 * r * Math.sin(a))
    return `${(cx + reach * Math.cos(a)).toFixed(1)} ${(cy + reach * Math.sin(a)).toFixed(1)}`
  })
  return <path d={`M${points.join("L")}Z`} strokeWidth={width} />
}

type SplatterProps = {
  cx: number
  cy: number
  t: number
  count: number
  spread: number
  size: number
  color: string
  salt: string
}

function Splatter({ cx, cy, t, count, spread, size, color, salt }: SplatterProps) {
  if (t < 0) return null
  // Started anew for each frame, so that every drop gets the same angle, distance and size again.
  // Adding or moving a call of `random` below changes the whole pattern.
  const random = seeded(salt)
  // The share of the way already flown: fast at first, two thirds after 0.1 seconds. Drops start
  // 2.6 times as long as wide, pointing along their flight, and become round as they come to rest.
  const q = 1 - Math.exp(-11 * t)
  return (
    <g fill={color}>
      {Array.from({ length: count }, (_, i) => {
        const a = 2 * Math.PI * random()
        const d = spread * (0.35 + 0.9 * random())
        // The power favours small values, so most drops are small and a few reach up to 1.45 times
        // `size`.
        const s = size * (0.25 + 1.2 * random() ** 2.2)
        return (
          <ellipse
            key={i}
            rx={s * (1 + 1.6 * (1 - q))}
            ry={s}
            transform={`translate(${cx + Math.cos(a) * d * q} ${cy + Math.sin(a) * d * q}) rotate(${(a * 180) / Math.PI})`}
          />
        )
      })}
    </g>
  )
}

type SealProps = {
  cx: number
  cy: number
  size: number
  t: number
  label: string
  color: string
  paper: string
  k: string
}

function Seal({ cx, cy, size, t, label, color, paper, k }: SealProps) {
  if (t < 0 || !label.length) return null
  // Comes down from 1.45 times its size within 0.1 seconds. Scale and opacity stay outside of
  // `SealFace`, which therefore is painted once and then only enlarged.
  const scale = 1 + 0.45 * (1 - ease(seg(t, 0, 0.1)))
  return (
    <g transform={`translate(${cx} ${cy}) scale(${scale})`} opacity={seg(t, 0, 0.04)}>
      <SealFace k={k} size={size} label={label} color={color} paper={paper} />
    </g>
  )
}

type SealFaceProps = { k: string; size: number; label: string; color: string; paper: string }

const SealFace = still(
  ({ size }: SealFaceProps) => ({ x: -0.6 * size, y: -0.6 * size, width: 1.2 * size, height: 1.2 * size }),
  ({ k, size, label, color, paper }) => {
    const text = sealText(label)
    // The label decides the specks, so the same seal looks the same each time. They are drawn
    // after the filter's group, coloured ones over the paper lines and paper ones over the colour,
    // to wear the print.
    const random = seeded(`seal-${label}`)
    const specks = (count: number, side: number, least: number, more: number) =>
      Array.from({ length: count }, (_, i) => (
        <circle key={i} cx={side * random() - side / 2} cy={side * random() - side / 2} r={least + more * random()} />
      ))
    return (
      <g transform={`rotate(-2) scale(${size / 100})`}>
        <g filter={`url(#${k}sealRough)`}>
          <rect x={-50} y={-50} width={100} height={100} rx={6} fill={color} />
          <rect x={-43} y={-43} width={86} height={86} rx={3} fill="none" stroke={paper} strokeWidth={2.4} />
          <g fill={paper} fontFamily={SEAL_FONT} fontWeight={700} fontSize={text.size} textAnchor="middle">
            {text.pieces.map(({ text, x, y }, i) => (
              <text key={i} x={x} y={y}>
                {text}
              </text>
            ))}
          </g>
        </g>
        <g fill={color} opacity={0.55}>
          {specks(18, 96, 0.6, 2.2)}
        </g>
        <g fill={paper} opacity={0.7}>
          {specks(10, 90, 0.5, 1.6)}
        </g>
      </g>
    )
  },
)

// Writing with the brush. A character's space is 1000 by 1000.

/**
 * Characters that a scene brings in a brush's hand, in thousandths of their size above and below the baseline. All
 * others are set in the fonts of the machine.
 */
const OUTLINES: Record<string, string> = {}

/**
 * A path with its width and its length, in units of the character's space. The length only decides
 * how long the stroke takes.
 */
type Stroke = { d: string; w: number; len: number }
/**
 * The three lists belong together by index, one entry for each stroke.
 */
type Plan = {
  paths: string[]
  widths: number[]
  /** Start and duration in seconds from the character's first touch. */
  times: [start: number, duration: number][]
  total: number
}

/** Strokes drawn by hand over the character, wide enough to uncover its ink. */
const HAND: Record<string, { paths: string[]; w: number; times: [number, number][] }> = {
  澄: {
    paths: [
      "M180 125Q425 420 130 345Q250 325 185 920",
      "M355 195L530 220Q465 315 325 430Q605 -195 835 460",
      "M415 540Q880 270 715 745Q-155 885 870 855",
    ],
    w: 112,
    times: [
      [0, 0.36],
      [0.42, 0.36],
      [0.84, 0.41],
    ],
  },
  幕: {
    paths: [
      "M70 165Q500 140 930 160",
      "M345 70L350 250",
      "M650 70L645 250",
      "M270 290L740 290L740 470L270 470Z",
      "M60 560Q500 535 940 555",
      "M470 480Q330 700 60 760",
      "M590 560Q720 690 950 740",
      "M270 690L740 690L740 850L270 850Z",
      "M505 610L505 920",
    ],
    w: 82,
    times: Array.from({ length: 9 }, (_, i) => [0.135 * i, 0.12]),
  },
}

function strokePlan(ch: string): Plan {
  if (Object.hasOwn(HAND, ch)) {
    const { paths, w, times } = HAND[ch]
    const [start, duration] = times[times.length - 1]
    return { paths, widths: paths.map(() => w), times, total: start + duration }
  }
  const strokes = autoStrokes(ch)
  // Longer strokes take longer, but not in proportion: 720 units give 0.07 + 0.30 = 0.37 seconds.
  const durations = strokes.map(({ len }) => clamp(0.07 + (0.42 * len) / 1000, 0.08, 0.4))
  const sum = durations.reduce((total, duration) => total + duration + 0.025, 0)
  // Keeps a character between 0.7 and 1.5 seconds whatever its number of strokes. Four sweeps of
  // 0.372 with pauses of 0.025 add up to 1.59 and are shortened by 0.94. The tiny divisor guards
  // against a sum of 0.
  const scale = clamp(sum, 0.7, 1.5) / Math.max(0.000001, sum)
  const times: Plan["times"] = []
  let total = 0
  for (const duration of durations) {
    times.push([total, duration * scale])
    total += (duration + 0.025) * scale
  }
  return { paths: strokes.map(({ d }) => d), widths: strokes.map(({ w }) => w), times, total }
}

/** Strokes follow from the fonts of the page alone, so that they are found once for each character. */
const CACHE = new Map<string, Stroke[]>()

function autoStrokes(ch: string): Stroke[] {
  const known = CACHE.get(ch)
  if (known) return known
  // The fallback is in place before anything can fail, and a character without ink keeps it too.
  let strokes = sweep()
  try {
    if (typeof OffscreenCanvas !== "undefined") strokes = rasterStrokes(ch) ?? strokes
  } catch {
    // Four sweeps uncover any character.
  }
  // The fallback is remembered as well, so a failed attempt is not repeated in each frame.
  CACHE.set(ch, strokes)
  return strokes
}

/**
 * Four wide lines from top to bottom, 190 apart and 250 wide, so they overlap. With round ends
 * they cover the square from 15 to 985 across and from 125 to 945 down.
 */
const sweep = (): Stroke[] =>
  [0, 1, 2, 3].map(i => ({ d: `M140 ${250 + 190 * i}L860 ${250 + 190 * i}`, w: 250, len: 720 }))

/** Pixels along the side of the raster; one of them is 10 units of the character's space. */
const N = 100

type Pixel = [x: number, y: number]
/**
 * The bounds include the outermost pixels.
 */
type Area = { pixels: Pixel[]; x0: number; x1: number; y0: number; y1: number }

function rasterStrokes(ch: string): Stroke[] | null {
  const context = new OffscreenCanvas(N, N).getContext("2d")
  if (!context) return null
  context.fillStyle = "#000000"
  // Font size, middle and baseline are those of `Written` divided by 10: 900, 500 and 850. This is
  // what lets the strokes found here fit the character drawn there.
  context.font = `700 ${0.9 * N}px ${FONT}`
  context.textAlign = "center"
  context.textBaseline = "alphabetic"
  if (Object.hasOwn(OUTLINES, ch)) {
    context.setTransform(0.09, 0, 0, 0.09, 5, 85)
    context.fill(new Path2D(OUTLINES[ch]))
  } else context.fillText(ch, 50, 85)
  const { data } = context.getImageData(0, 0, N, N)

  const ink: Pixel[] = []
  // Pixels are taken row by row, which decides the order of the areas. Fainter edges are dropped,
  // since they could join strokes that merely come close.
  for (let i = 0; i < N * N; i++) if (data[4 * i + 3] > 90) ink.push([i % N, Math.floor(i / N)])
  const areas = connected(ink)
  // Null tells the caller that nothing was found, as for a character without visible ink.
  return areas.length ? inWritingOrder(areas).flatMap(piecesOf).map(strokeOf) : null
}

/** The connected areas of at least 5 pixels, in the order in which the pixels meet them. */
function connected(pixels: Pixel[]): Area[] {
  // A pixel is known by one number, as pairs in a set would be compared by identity. `delete` both
  // asks whether a pixel is still free and claims it, so none is taken twice.
  const waiting = new Set(pixels.map(([x, y]) => y * N + x))
  const areas: Area[] = []
  for (const [x, y] of pixels) {
    if (!waiting.delete(y * N + x)) continue
    const grown: Pixel[] = [[x, y]]
    // The list grows while it is walked, and the loop reaches the added pixels too. Diagonal
    // neighbours count as connected.
    for (const [px, py] of grown) {
      for (let ny = Math.max(0, py - 1); ny <= Math.min(N - 1, py + 1); ny++) {
        for (let nx = Math.max(0, px - 1); nx <= Math.min(N - 1, px + 1); nx++) {
          if (waiting.delete(ny * N + nx)) grown.push([nx, ny])
        }
      }
    }
    if (grown.length < 5) continue
    const xs = grown.map(pixel => pixel[0])
    const ys = grown.map(pixel => pixel[1])
    areas.push({
      pixels: grown,
      x0: Math.min(...xs),
      x1: Math.max(...xs),
      y0: Math.min(...ys),
      y1: Math.max(...ys),
    })
  }
  return areas
}

/** Left parts before right parts where a character has two or three of them, otherwise from top to bottom. */
function inWritingOrder(areas: Area[]): Area[] {
  const columns: Area[][] = []
  for (const area of [...areas].sort((a, b) => a.x0 - b.x0)) {
    // An area joins the first column that it overlaps sideways, with one pixel of tolerance. Going
    // from left to right keeps the columns in that order.
    const column = columns.find(others => others.some(({ x0, x1 }) => x1 >= area.x0 - 1 && area.x1 >= x0 - 1))
    if (column) column.push(area)
    else columns.push([area])
  }
  // Tops less than 4 pixels apart count as one row, which is read from left to right.
  const byRow = (a: Area, b: Area) => (Math.abs(a.y0 - b.y0) < 4 ? a.x0 - b.x0 : a.y0 - b.y0)
  const hasParts = columns.length === 2 || columns.length === 3
  return hasParts ? columns.flatMap(column => column.sort(byRow)) : [...areas].sort(byRow)
}

/** A large area is written as bands from top to bottom. */
function piecesOf(area: Area): Area[] {
  const { pixels, x0, x1, y0, y1 } = area
  const height = y1 - y0
  // Areas that are narrow or low are one stroke already. Only what exceeds 32 pixels both ways is
  // cut up, such as crossing strokes that the raster shows as one.
  if (x1 - x0 <= 0.32 * N || height <= 0.32 * N) return [area]
  // About 20 pixels for a band: a height of 50 gives three of them, and 70 reaches the limit of
  // four.
  const bands = clamp(Math.round(height / 20), 2, 4)
  return Array.from({ length: bands }, (_, j) => {
    const top = y0 + (j * height) / bands
    // The test below excludes the lower edge, so the last band goes one further to include the
    // bottom row.
    const bottom = j === bands - 1 ? y1 + 1 : y0 + ((j + 1) * height) / bands
    // A band may cut through several strokes, so it is split into connected pieces again, written
    // from left to right.
    return connected(pixels.filter(([, y]) => y >= top && y < bottom)).sort((a, b) => a.x0 - b.x0)
  }).flat()
}

/** One stroke along the piece's main direction, as wide as the piece is thick. */
function strokeOf({ pixels }: Area): Stroke {
  const count = pixels.length
  const mx = pixels.reduce((sum, [x]) => sum + x, 0) / count
  const my = pixels.reduce((sum, [, y]) => sum + y, 0) / count
  let [xx, yy, xy] = [0, 0, 0]
  for (const [x, y] of pixels) {
    xx += (x - mx) ** 2
    yy += (y - my) ** 2
    xy += (x - mx) * (y - my)
  }
  // The direction in which the pixels scatter most, from their variances. It is known only up to
  // half a turn, so the sign is settled next.
  const angle = Math.atan2(2 * xy, xx - yy) / 2
  let [ux, uy] = [Math.cos(angle), Math.sin(angle)]
  // Strokes up to about 60 degrees from the horizontal run to the right, steeper ones run
  // downwards, as a hand would write them.
  const isBackward = Math.abs(ux) >= 0.58 * Math.abs(uy) ? ux < 0 : uy < 0
  if (isBackward) [ux, uy] = [-ux, -uy]

  const reached = pixels.map(([x, y]) => (x - mx) * ux + (y - my) * uy)
  const lo = Math.min(...reached)
  const hi = Math.max(...reached)
  // About one slice for 3 pixels of length, so that a bent piece gets a bent path.
  const bins = clamp(Math.round((hi - lo) / 3), 1, 12)
  const slices = Array.from({ length: bins }, () => ({
    count: 0,
    x: 0,
    y: 0,
    least: Number.POSITIVE_INFINITY,
    most: Number.NEGATIVE_INFINITY,
  }))
  pixels.forEach(([x, y], i) => {
    // The farthest pixel would land one slice beyond the end and is put into the last. The tiny
    // divisor serves pieces without length.
    const slice = slices[Math.min(bins - 1, Math.floor(((reached[i] - lo) / Math.max(0.000001, hi - lo)) * bins))]
    const across = -(x - mx) * uy + (y - my) * ux
    slice.count++
    slice.x += x
    slice.y += y
    slice.least = Math.min(slice.least, across)
    slice.most = Math.max(slice.most, across)
  })
  const filled = slices.filter(slice => slice.count)
  // Half the thickness of the thickest slice. Half a pixel is added because places are middles of
  // pixels, and the minimum of 1 keeps hairlines visible.
  const spread = Math.max(1, ...filled.map(({ least, most }) => (most - least) / 2 + 0.5))

  let points = filled.map(({ count, x, y }): Pixel => [x / count + 0.5, y / count + 0.5])
  // One point makes no line, so it is drawn out both ways along the main direction, by at least
  // 1.5 pixels.
  if (points.length === 1) {
    const [[x, y]] = points
    const reach = Math.max(1.5, (hi - lo) / 2)
    points = [
      [x - ux * reach, y - uy * reach],
      [x + ux * reach, y + uy * reach],
    ]
  }
  const last = points.length - 1
  // The ends go 1.5 pixels further to cover the tips. Points between are averaged with their
  // neighbours, counting double themselves, which calms the jumps from slice to slice.
  const smooth = points.map(([x, y], i): Pixel => {
    if (i === 0) return [x - 1.5 * ux, y - 1.5 * uy]
    if (i === last) return [x + 1.5 * ux, y + 1.5 * uy]
    const [before, after] = [points[i - 1], points[i + 1]]
    return [(before[0] + 2 * x + after[0]) / 4, (before[1] + 2 * y + after[1]) / 4]
  })
  // After `slice(1)` the index `i` belongs to the point before, so each distance is taken between
  // neighbours.
  const len = smooth.slice(1).reduce((sum, [x, y], i) => sum + Math.hypot(x - smooth[i][0], y - smooth[i][1]), 0)
  return {
    d: `M${smooth.map(([x, y]) => `${tenth(10 * x)} ${tenth(10 * y)}`).join("L")}`,
    w: tenth(20 * spread + 30),
    len: 10 * len,
  }
}

const tenth = (value: number) => Math.round(value * 10) / 10

type GlyphProps = {
  id: string
  k: string
  ch: string
  x: number
  y: number
  size: number
  /** Seconds since the character's first touch. */
  t: number
  plan: Plan
  fill: string
  /**
   * Opacity of the wet halo at its strongest.
   */
  bleed?: number
}

function Glyph({ id, k, ch, x, y, size, t, plan, fill, bleed = 0.32 }: GlyphProps) {
  if (t < 0) return null
  // From 0.04 seconds before the end the whole mask turns white, which brings out ink that the
  // strokes missed. Once that is complete the mask is dropped, and with it the cost of painting
  // it.
  const settle = seg(t, plan.total - 0.04, 0.18)
  // The halo is full while writing goes on and dries within 0.9 seconds afterwards.
  const wet = 1 - seg(t, plan.total, 0.9)
  const mask = settle < 1 ? `url(#${id})` : undefined
  // Strokes and mask live in a space of 1000 by 1000. The inner scale of 1000 / size undoes the
  // outer one, so the finished bitmaps are laid down in picture units without being resampled.
  return (
    <g transform={`translate(${x} ${y}) scale(${size / 1000})`}>
      {mask && (
        <mask id={id} maskUnits="userSpaceOnUse" x={-300} y={-300} width={1600} height={1600}>
          <g filter={`url(#${k}mblur)`} fill="none" stroke="#FFFFFF" strokeLinecap="round" strokeLinejoin="round">
            {plan.paths.map((d, i) => {
              // Share of the stroke already drawn. It is used as the dash of a path declared 1
              // long, and a stroke not yet begun is left out, as its round end would show as a
              // dot.
              const p = easeInOut(seg(t, ...plan.times[i]))
              return (
                p > 0 && <path key={i} d={d} strokeWidth={plan.widths[i]} pathLength={1} strokeDasharray={`${p} 2`} />
              )
            })}
          </g>
          {settle > 0 && <rect x={-300} y={-300} width={1600} height={1600} fill="#FFFFFF" opacity={settle} />}
        </mask>
      )}
      <g mask={mask}>
        <g transform={`scale(${1000 / size})`}>
          {wet > 0 && (
            <g opacity={bleed * wet}>
              <Bleed k={k} ch={ch} size={size} fill={fill} />
            </g>
          )}
          <Character k={k} ch={ch} size={size} fill={fill} />
        </g>
      </g>
    </g>
  )
}

type CharacterProps = { k: string; ch: string; size: number; fill: string }

/**
 * Larger than the square, with more room below, for rough edges, the halo and strokes that leave
 * the square.
 */
const characterBox = ({ size }: CharacterProps) => ({
  x: -0.1 * size,
  y: -0.1 * size,
  width: 1.2 * size,
  height: 1.3 * size,
})

/**
 * Two components instead of one with a `filter` prop: stills are kept by component, and so the
 * sharp character and its halo can be prepared separately.
 */
const Character = still(characterBox, props => <Written {...props} filter="dry" />)
const Bleed = still(characterBox, props => <Written {...props} filter="gbleed" />)

const Written = ({ k, ch, size, fill, filter }: CharacterProps & { filter: string }) => (
  <g transform={`scale(${size / 1000})`}>
    <g filter={`url(#${k}${filter})`}>
      {Object.hasOwn(OUTLINES, ch) ? (
        <path transform="translate(50 850) scale(0.9)" d={OUTLINES[ch]} fill={fill} />
      ) : (
        <text x={500} y={850} textAnchor="middle" fontFamily={FONT} fontSize={900} fontWeight={700} fill={fill}>
          {ch}
        </text>
      )}
    </g>
  </g>
)
// end of kit

// Ridges, splashes and the seal

const PEAKS = [
  { at: 0.27, height: 210 },
  { at: 0.4, height: 300 },
  { at: 0.55, height: 240 },
  { at: 0.7, height: 330 },
  { at: 0.83, height: 200 },
]

/**
 * Drifts 6 units a second. The time stays in the group, so the mist below is painted once and
 * merely moved.
 */
function Ridge({ k, VW, base, t }: { k: string; VW: number; base: number; t: number }) {
  return (
    <g transform={`translate(${6 * t} 0)`}>
      <Peaks k={k} VW={VW} base={base} />
    </g>
  )
}

type PeaksProps = { k: string; VW: number; base: number }

const Peaks = still(
  ({ VW, base }: PeaksProps) => ({ x: 0.12 * VW, y: base - 430, width: 0.86 * VW, height: 460, isSoft: true }),
  ({ k, VW, base }) => {
    // The seed is fixed, so the mountains have the same outline in each scene.
    const noise = noise2d("t22-ridge")
    const w = 0.12 * VW
    return (
      <g filter={`url(#${k}farblur)`} fill={`url(#${k}ridge)`}>
        {PEAKS.map(({ at, height }, j) => {
          const center = at * VW
          const points: string[] = []
          for (let x = center - w; x <= center + w; x += 8) {
            // A rounded summit that falls to 0 at a distance of `w` on both sides.
            const s = Math.cos((clamp(Math.abs(x - center) / w) * Math.PI) / 2) ** 1.15
            // The noise is weighted with the root of the profile and so vanishes at the feet,
            // where the outline must meet the base. At the summit without noise the ridge is
            // exactly `height` high, and `max` keeps it from dipping below the base.
            const y = base - height * Math.max(0, s + 0.2 * noise(0.0075 * x, 3.1 * j) * Math.sqrt(s))
            points.push(`${x.toFixed(1)} ${y.toFixed(1)}`)
          }
          return <path key={at} d={`M${center - w} ${base + 4}L${points.join("L")}L${center + w} ${base + 4}Z`} />
        })}
      </g>
    )
  },
)

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Goes through nested objects and lists. Numbers, booleans and null hold no texts and give an
 * empty list.
 */
const textsIn = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsIn)

/** Frequent in other languages that are written with Latin letters, and hardly ever English. */
const ELSEWHERE = new Set(
  `le la les des du et une est dans pour sur der die das und ist ein eine den von mit für auf nicht el los las del que es
una con por para il che di della sono per o os da uma não em het een van zijn dit och att som av är`.split(/\s/),
)
const ENGLISH = new Set(
  "the and of to is are a in it for with was on that we you our your at by from how what".split(" "),
)

/**
 * What a template says of its own is Chinese, English, or left out, as `language` says or as most of what the scene
 * shows and speaks. A Japanese or Korean text holds Han characters too.
 */
function languageOf({ params, sentences }: SceneInput): "zh" | "en" | "other" {
  if (params.language === "zh" || params.language === "en") return params.language
  // Parameters such as "rice" or a hex colour would otherwise count as Latin words, so texts that
  // look like names are removed. A title of one lower-case word is removed as well; spoken
  // sentences all count.
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  // Latin text is counted in words but Han in characters, because a Han character carries about as
  // much as a word.
  const latin = count(/\p{sc=Latn}+/gu)
  // Kana and Hangul weigh five times as much, so that a Japanese text with many Han characters is
  // not taken for Chinese.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // A tie goes to Chinese, and so does a scene without any text, where everything is 0. "Ink 山水"
  // has two against one and is Chinese.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  // Accented letters mark a word as foreign even if it is not in the list. With no more foreign
  // words than English ones, the text passes for English.
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

/**
 * Finds the language once and returns a chooser. Its third text is empty unless given, so what is
 * said in two languages is left out in the others.
 */
function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}

/** Letters, digits and blanks: three take the place of one Han character, for which the limits are made. */
const NARROW = /[ -\u052f\u1e00-\u1fff\u2019]/

/** The trimmed text within its limit, ending after a whole word; the fallback when there is none. */
function clipped(value: unknown, length: number, fallback: string): string {
  // A year is often given as a number.
  const text = typeof value === "string" || Number.isFinite(value) ? String(value).trim() : ""
  let kept = ""
  // Counted in thirds of a Han character, so a limit of 4 admits 12 Latin letters. The count goes
  // on growing after the limit is passed, so a later narrow character cannot slip in and `kept`
  // stays the beginning of the text.
  let thirds = 0
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    if (thirds <= 3 * length) kept += character
  }
  // Complete texts come back unchanged. A text cut after a Han character gets no ellipsis, as
  // there are no words to break, and an empty one ends here with the fallback.
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  // Tells whether the cut went through a word. With a limit of 4, "Mountains and water" is cut to
  // "Mountains an"; the broken word and the blank go, leaving "Mountains…". A single long word is
  // kept in part, since nothing would be left otherwise.
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  return `${words.replace(/[\s,.:;-]+$/, "")}…`
}
// end of kit
