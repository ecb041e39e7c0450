// 《登鹳雀楼》的白话与小知识：整首诗立在卷轴上，白话一行一行对照；示意图标出楼在哪里，旧楼消失，新楼立起。
// part 选画面（meaning 白话 / fact 小知识）；plainLines 白话，place、history 地点与今昔；以 Cue 结尾的是旁白里的卡点词。
import type { SceneInput } from "@quenlomir/scene"

// kit
import { clamp, type Fonts, noise2d, type SceneMeta, type Sentence } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- The film's look ----

const INK = "#1d2b2a"
const INK_SOFT = "#3f5552"
const PAPER = "#f7f0dd"
const SEAL = "#c23b2a"
const GOLD = "#e9b44c"
const RIVER = "#c99a46"
const RIVER_LIGHT = "#f6dc98"
const SEA = "#7fb2c2"
const ROOF = "#24484f"
const ROOF_LIGHT = "#3c6d72"
const PILLAR = "#b5402c"
/**
 * `hexMix` reads this colour by character position, so it has to stay in the six-digit "#rrggbb"
 * form; a short or named colour would yield broken channels in `Storey`.
 */
const WALL = "#f1e6cc"
const STONE = "#e3dccb"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
const POEM_FONT = `"Kaiti SC", "STKaiti", "KaiTi", "BiauKai", "Songti SC", ${LAST_FONTS}`

/** Seconds of silence assumed at the head of a sentence that nobody has measured. */
const VOICE_LEAD = 0.3

// ---- Narration timing (needs `meta` and VOICE_LEAD) ----

function defaultOf(key: string): unknown {
  // A param's entry is either an object that may carry a default or a bare string, as for `part`,
  // which yields undefined here. `meta` is a constant declared further down, so this may run
  // during rendering but not while the module is still loading.
  const spec = (meta as SceneMeta).params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a value and is returned as it is; a value of another type, or none,
  // falls back to the default. `ThenAndNow` depends on this: an emptied `ruinCue` has to arrive as
  // "" to switch the story off.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/** An empty list stands for the default. */
function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

const HAN = /\p{Script=Han}/u
/**
 * Spreading splits by code point, so a rare character stored as two UTF-16 units counts once.
 * Punctuation, Latin letters and digits are dropped.
 */
const hanChars = (text: unknown) => [...String(text ?? "")].filter(character => HAN.test(character))
/**
 * Sentences and phrases are compared in this form, so spacing and line breaks cannot spoil a
 * match. Punctuation stays and still has to agree.
 */
const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
function measuredTable(props: SceneInput, key: string): Map<string, string> {
  const table = new Map<string, string>()
  for (const entry of list(props, key)) {
    const bar = entry.indexOf("|")
    // The split is at the first bar, so a sentence may contain bars of its own. "0.42|黄河 入海" is
    // stored as key "黄河入海" with value "0.42". Entries without a bar are skipped, and of two
    // entries for one sentence the later wins.
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of list(props, "voiceCues")) {
    // The sentence itself may contain bars, so the remaining pieces are joined again before the
    // comparison. `phrase` arrives from `at` without whitespace and has to equal the second field
    // exactly.
    const [seconds, word, ...rest] = entry.split("|")
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    // An entry whose sentence is not in this scene is passed over and the search goes on, so the
    // same phrase can be listed for several sentences.
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    // The stored seconds count from the head of the sentence: 2.4 in a sentence that starts at 5
    // gives scene time 7.4.
    if (sentence) return sentence.start + Number(seconds)
  }
}

/** The first timed word that ends behind a position of the sentence. */
const wordAt = ({ words }: Sentence, position: number) =>
  words?.find(({ index, text }) => index + [...text].length > position)

/** When the narration says what, in scene seconds: measured if it can be, else from word times, else estimated. */
function cues(props: SceneInput) {
  // The two tables are built once per call and shared by the functions below, which all return
  // scene seconds. The closures keep no state between frames, so any frame can be rendered on its
  // own.
  const { sentences } = props
  const leads = measuredTable(props, "voiceLeads")
  const characterTimes = measuredTable(props, "voiceChars")

  function onset(sentence: Sentence): number {
    // A sentence without an entry gives `Number(undefined)`, which is NaN, and so ends up with
    // VOICE_LEAD. A measured lead of 0 is finite and is kept.
    const lead = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(lead) ? lead : VOICE_LEAD)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
    // A timed first word outranks the measured lead here. `fallback` is used just when the scene
    // has no sentence `i`.
    return sentence ? (sentence.words?.[0]?.start ?? onset(sentence)) : fallback
  }

  const end = (i: number, fallback: number): number => sentences[i]?.end ?? fallback

  /** One onset for each Han character of sentence `i`. */
  function chars(i: number): number[] {
    const sentence = sentences[i]
    if (!sentence) return []
    const text = norm(sentence.text)
    // Positions count code points of the whitespace-free text, punctuation included, which is the
    // counting that `wordAt` is given below.
    const positions = [...text].flatMap((character, position) => (HAN.test(character) ? [position] : []))
    const measured = characterTimes.get(text)?.split(",").map(Number)
    // The measured list is taken whole or not at all: its length has to equal the number of Han
    // characters and each value has to be a finite number. Otherwise the times would slide onto
    // the wrong characters.
    if (measured?.length === positions.length && measured.every(Number.isFinite)) {
      return measured.map(seconds => sentence.start + seconds)
    }
    if (sentence.words?.length) return positions.map(position => wordAt(sentence, position)?.start ?? sentence.start)
    const from = onset(sentence)
    // The estimate leaves 0.15 s at the tail and keeps a span of at least 0.2 s, so the onsets
    // still rise in a very short sentence.
    const to = Math.max(from + 0.2, sentence.end - 0.15)
    // A sentence from 2 s to 4 s with the default lead runs from 2.3 to 3.85, so five characters
    // begin at 2.3, 2.61, 2.92, 3.23 and 3.54. The last one still has its share of the span after
    // it.
    return positions.map((_, nth) => from + ((to - from) * nth) / positions.length)
  }

  /** The first saying of a phrase. */
  function at(phrase: string | undefined, fallback: number): number {
    // Sources are tried from best to worst: the measured entry, the timed word, then the phrase's
    // share of the sentence. A missing or blank phrase gets the fallback straight away, because
    // every sentence contains the empty string and would match.
    const wanted = norm(phrase)
    if (!wanted) return fallback
    const measured = measuredCue(props, wanted)
    if (measured !== undefined) return measured
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    // `indexOf` counts UTF-16 units; spreading the part in front of the phrase turns that into
    // code points, the unit that `wordAt` expects.
    const position = [...text.slice(0, text.indexOf(wanted))].length
    const from = onset(sentence)
    // Without word times the phrase is placed in proportion. In a sentence from 0 to 4 s with a
    // lead of 0.3, a phrase at position 5 of 10 falls at 0.3 + 3.7 × 0.5 = 2.15 s.
    return wordAt(sentence, position)?.start ?? from + ((sentence.end - from) * position) / [...text].length
  }

  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, chars, at }
}

// ---- Brush writing (needs INK, INK_SOFT, PAPER, SEAL, GOLD and POEM_FONT) ----

const W = 1920
const H = 1080

type Point = readonly [x: number, y: number]

/**
 * An ease that starts and stops gently. Input is clamped, so callers pass raw quotients such as
 * `(t - cue) / 0.4`, negative or above 1, without guarding them. 0.25 gives about 0.16.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * An ease that starts fast and settles: 0.5 already gives 0.875. It clamps like `sm`.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Runs from 0 to 1 but swings past the end, peaking near 1.09 at about 0.59 before it settles.
 * This is the pop of the labels, and it suits a scale better than an opacity.
 */
const outBack = (v: number) => 1 + 2.6 * (clamp(v) - 1) ** 3 + 1.6 * (clamp(v) - 1) ** 2
const mix = (a: number, b: number, p: number) => a + (b - a) * p
const f1 = (v: number) => Math.round(v * 10) / 10
const f3 = (v: number) => Math.round(v * 1000) / 1000
/**
 * Scales and dash offsets need the finer rounding: a scale rounded to one decimal could be off by
 * 0.05, which moves a point 400 units from the centre by 20 units.
 */
const f4 = (v: number) => Math.round(v * 10000) / 10000
const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** Mixes two colours "#rrggbb". */
function hexMix(a: string, b: string, p: number): string {
  // Offsets 1, 3 and 5 skip the "#" and pick the red, green and blue pairs. Black and white at 0.5
  // give 127.5, rounded to 128, so "#808080". The padding below keeps channels under 16 at two
  // digits.
  const channel = (colour: string, at: number) => Number.parseInt(colour.slice(at, at + 2), 16)
  const mixed = [1, 3, 5].map(at => Math.round(mix(channel(a, at), channel(b, at), clamp(p))))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/** A scene's opacity: never below 70 %, because scenes meet in cross-fades. */
const edgeFade = (t: number, dur: number, a = 0.3, b = 0.35) => 0.7 + 0.3 * Math.min(sm(t / a), sm((dur - t) / b))

/** A template for path data and transforms that writes its numbers with one decimal. */
const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

/**
 * An estimate, so that a label's size is known without measuring text in a browser: characters up
 * to U+00FF count 0.56 of the font size, all others 1.02. "黄河" at size 36 comes to about 73.4.
 */
const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.56 : 1.02), 0)

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  // `style` is spread last, so a caller can override the position and the clipping.
  const whole: CSSProperties = { position: "absolute", inset: 0, overflow: "hidden", ...style }
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={whole}>
      {children}
    </svg>
  )
}

/** The filters of writing, once in each scene. `k` is the scene's prefix, which begins every id in it. */
function WriteDefs({ k }: { k: string }) {
  // Widens a filter's area on each side, since a blur reaching past the area would be cut off in a
  // straight edge. `region(30, 60)` starts at -30 % and -60 % and measures 160 % by 220 %.
  const region = (x: number, y = x) => ({
    x: `${-x}%`,
    y: `${-y}%`,
    width: `${100 + 2 * x}%`,
    height: `${100 + 2 * y}%`,
  })
  // Every source has one colour, so linear light would change nothing, and converting to it is slow.
  return (
    <defs colorInterpolationFilters="sRGB">
      <filter id={`${k}mblur`} {...region(20)}>
        <feGaussianBlur stdDeviation={14} />
      </filter>
      <filter id={`${k}dry`} {...region(5)}>
        <feTurbulence type="fractalNoise" baseFrequency={0.05} numOctaves={2} seed={9} result="grain" />
        <feDisplacementMap in="SourceGraphic" in2="grain" scale={4} />
      </filter>
      <filter id={`${k}bleed`} {...region(30)}>
        <feGaussianBlur stdDeviation={12} />
      </filter>
      <filter id={`${k}soft`} {...region(50)}>
        <feGaussianBlur stdDeviation={18} />
      </filter>
      <filter id={`${k}cloud`} {...region(30, 60)}>
        <feGaussianBlur stdDeviation={16} />
      </filter>
    </defs>
  )
}

/**
 * The look of the dashed line from a label to its point, and of the dot that ends it.
 */
type Leader = { color: string; opacity: number; width: number; dash: string; dot: string; dotRadius: number }
const GOLD_LEADER: Leader = { color: GOLD, opacity: 0.85, width: 3, dash: "7 7", dot: GOLD, dotRadius: 7 }

type TagProps = {
  x: number
  y: number
  /**
   * An empty or missing text draws no label at all, which lets an editor remove one by clearing
   * its param.
   */
  text?: string
  size?: number
  /**
   * Progress of the pop. Nothing is drawn at 0 or below, and values above 1 are clamped later, so
   * a raw time quotient will do. Left out, the label stands complete.
   */
  p?: number
  /** The point that a leader line runs to. */
  to?: Point
  color?: string
  bg?: string
  border?: string
  font?: string
}

/** A rounded label that pops in with `p`. Each film's `Tag` is this with the film's font and, if it likes, colours. */
function BaseTag(props: TagProps & { font: string; leader?: Leader }) {
  const { x, y, text, size = 38, p = 1, to, color = INK, font, leader = GOLD_LEADER } = props
  const { bg = "rgba(255,214,140,.96)", border = "rgba(255,240,200,.9)" } = props
  if (p <= 0 || !text) return null
  // The estimated text width plus padding: "黄河" at size 36 gives a pill of about 113 by 57.6.
  const [width, height] = [textWidth(text, size) + 1.1 * size, 1.6 * size]
  // The pill is laid out around the origin because the group below moves it to the label's place
  // and scales it there. It therefore grows from its own centre, while the leader line outside
  // that group keeps its full length.
  const pill = { x: f1(-width / 2), y: f1(-height / 2), width: f1(width), height: f1(height), rx: f1(height / 2) }
  return (
    <g opacity={f3(clamp(1.6 * p))}>
      {to && (
        <>
          <path
            d={path`M${x} ${y} L${to[0]} ${to[1]}`}
            stroke={leader.color}
            strokeOpacity={leader.opacity}
            strokeWidth={leader.width}
            strokeDasharray={leader.dash}
          />
          <circle cx={f1(to[0])} cy={f1(to[1])} r={leader.dotRadius} fill={leader.dot} />
        </>
      )}
      <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(outBack(p))})`}>
        <rect {...pill} fill={bg} stroke={border} strokeWidth={2} />
        <text y={f1(0.36 * size)} textAnchor="middle" fontFamily={font} fontSize={size} fontWeight={700} fill={color}>
          {text}
        </text>
      </g>
    </g>
  )
}

// ---- This film's poem, labels and landscape ----

/** Up to four lines of Han characters, and each line's pinyin syllables. */
function poemOf(props: SceneInput) {
  // Each line becomes an array of its Han characters, so punctuation typed into the poem neither
  // shows nor counts when the type size is worked out.
  const lines = list(props, "poem").map(hanChars)
  return {
    lines: lines.filter(line => line.length).slice(0, 4),
    py: list(props, "pinyin").map(line => line.split(/\s+/).filter(Boolean)),
  }
}

/**
 * The opacity sits on the root, so the paper fades together with the drawing when scenes cross.
 */
function SceneRoot({ opacity, children }: { opacity: number; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: PAPER, opacity }}>{children}</div>
  )
}

const INK_LEADER: Leader = { color: INK, opacity: 0.55, width: 2.5, dash: "6 7", dot: SEAL, dotRadius: 6 }

function Tag({ fonts, font = fonts.text, size = 34, ...rest }: TagProps & { fonts: Fonts }) {
  // The defaults are resolved here and spread after `rest` below. A colour given by the caller
  // survives, and one left out gets this film's colour rather than that of `BaseTag`.
  const { bg = "rgba(250,245,230,.92)", border = "rgba(29,43,42,.35)" } = rest
  return <BaseTag {...rest} {...{ font, size, bg, border }} leader={INK_LEADER} />
}

/** The attributes of centred, bold text. */
const lettering = (fontFamily: string, size: number, fill: string) =>
  ({ fontFamily, fontSize: f1(size), fontWeight: 700, fill, textAnchor: "middle" }) as const

/** The attributes of an unfilled line. */
const pen = (stroke: string, width: number, opacity?: number) => ({
  fill: "none",
  stroke,
  strokeWidth: f1(width),
  strokeOpacity: opacity === undefined ? undefined : f3(opacity),
})

/** The attributes of a rectangle. */
const box = (x: number, y: number, width: number, height: number, rx?: number) => ({
  x: f1(x),
  y: f1(y),
  width: f1(width),
  height: f1(height),
  rx,
})

/** The attributes of an ellipse. */
const oval = (cx: number, cy: number, rx: number, ry: number) => ({
  cx: f1(cx),
  cy: f1(cy),
  rx: f1(rx),
  ry: f1(ry),
})

/**
 * Joins points with straight segments into an open path: [10, 20] and [30, 40] give "M10 20 L30
 * 40". A caller that wants a closed shape adds the "Z" itself.
 */
const through = (points: readonly (readonly number[])[]) => `M${points.map(([x, y]) => path`${x} ${y}`).join(" L")}`

/**
 * SVG applies the list from right to left: move the point to the origin, scale, move it back. The
 * point (x, y) therefore stays put. About y 790 with a vertical factor of 0.5, a point at 390
 * lands at 590.
 */
const scaleAbout = (x: number, y: number, sx: number, sy = sx) =>
  `translate(${f1(x)} ${f1(y)}) scale(${f4(sx)} ${f4(sy)}) translate(${f1(-x)} ${f1(-y)})`

type GradientProps = {
  id: string
  /**
   * Give two or more unless `offsets` is set, because even spacing divides by the number of
   * colours less one.
   */
  colors: string[]
  /** Evenly spaced when left out. */
  offsets?: number[]
  /**
   * One value for each colour, in the same order; left out, the stops are opaque.
   */
  opacities?: number[]
  /** The direction across the filled shape: downward when left out. */
  towards?: Point
  /** From one height of the picture to another, whatever the shape. */
  span?: [from: number, to: number]
}

function Gradient({ id, colors, offsets, opacities, towards = [0, 1], span }: GradientProps) {
  // With `span` the gradient is fixed to heights of the drawing, so a ridge's colours do not shift
  // with its outline. Without it the coordinates are fractions of the filled shape: [0, 1] runs
  // downward and [1, 1] corner to corner.
  const course = span
    ? { gradientUnits: "userSpaceOnUse", y1: f1(span[0]), x2: 0, y2: f1(span[1]) }
    : { y1: 0, x2: towards[0], y2: towards[1] }
  return (
    <linearGradient id={id} x1={0} {...course}>
      {colors.map((color, i) => (
        <stop
          key={i}
          offset={f3(offsets?.[i] ?? i / (colors.length - 1))}
          stopColor={color}
          stopOpacity={opacities?.[i]}
        />
      ))}
    </linearGradient>
  )
}

/** A sheet of paper over the whole frame, darkening to `shade`. */
function Paper({ k, shade, towards }: { k: string; shade: string; towards?: Point }) {
  // `k` keeps the gradient's id apart from those of other scenes on the page, as url(#…) looks ids
  // up across the whole document.
  return (
    <>
      <Gradient id={`${k}paper`} colors={["#fbf5e3", shade]} towards={towards} />
      <rect width={W} height={H} fill={`url(#${k}paper)`} />
    </>
  )
}

type RidgeShape = {
  seed: string
  /**
   * The height on the picture from which the ridge rises. As y grows downward, summits have
   * smaller values than `base`.
   */
  base: number
  amp: number
  /**
   * Squeezes the noise along x: higher values give more and narrower summits.
   */
  freq?: number
  x0?: number
  x1?: number
  /**
   * The distance between points, which has to be above 0 or the loop over x would not end.
   */
  step?: number
  /** Summits that must be there; the height is a fraction of `amp`. */
  peaks?: [x: number, height: number, width: number][]
  /** A factor on the height at each x. */
  env?: (x: number) => number
}

/** A mountain line grown from noise: two ridged octaves and a plain one. */
function ridgePoints(shape: RidgeShape): Point[] {
  const { seed, base, amp, freq = 1, x0 = -60, x1 = 1980, step = 16, peaks = [], env = () => 1 } = shape
  // The same seed has to give the same ridge again, or the line would change between separately
  // rendered frames.
  const noise = noise2d(seed)
  const points: Point[] = []
  // The default range overshoots the frame on both sides, so the ends of the line stay out of
  // sight. It gives 128 points, from x -60 to 1972.
  for (let x = x0; x <= x1; x += step) {
    const u = (x / 1000) * freq
    // `1 - Math.abs(noise)` turns the zero crossings of the noise into sharp crests, and the last
    // term adds plain roughness. The weights add up to 1, so noise between -1 and 1 keeps the
    // height between 0 and 1.
    let height =
      0.55 * (1 - Math.abs(noise(1.6 * u, 0))) +
      0.3 * (1 - Math.abs(noise(4.1 * u, 3.7))) +
      0.15 * (0.5 * noise(11 * u, 9.1) + 0.5)
    for (const [at, summit, width] of peaks) {
      // A bell curve lifts the ridge where a summit is wanted and the maximum keeps it from
      // lowering anything. A quarter of the noise stays on top so the summit is not smooth. With
      // height 0.4 and a peak [800, 0.9, 200], x 800 gets 0.9 + 0.1 = 1 and x 1000 about 0.43.
      height = Math.max(height, summit * Math.exp(-(((x - at) / width) ** 2)) + 0.25 * height)
    }
    points.push([x, base - amp * height * env(x)])
  }
  return points
}

type RidgeProps = {
  k: string
  id: string
  /**
   * In order from left to right and not empty: the first and last points are used to close the
   * body.
   */
  pts: Point[]
  /**
   * The height at which the gradient reaches `foot`; the filled body itself goes on below it.
   */
  base: number
  top: string
  foot: string
  /** How brightly the low sun lights the edge. */
  rim?: number
  rimColor?: string
  opacity?: number
  /**
   * Opacity of the veil of air in front of the ridge; 0 leaves it out.
   */
  haze?: number
  texture?: boolean
}

/** Air before a far ridge. It thins out above `top`, where it would otherwise rule a line across the sky. */
function Haze({ id, top, bottom, opacity }: { id: string; top: number; bottom: number; opacity: number }) {
  // The fade-in happens in this many units above `top`, so the rectangle has to begin that much
  // higher and be that much taller.
  const thinning = 90
  return (
    <>
      <Gradient id={id} colors={["#fdf3dc", "#fdf3dc"]} opacities={[0, opacity]} span={[top - thinning, top]} />
      <rect {...box(-60, top - thinning, 2040, bottom - top + thinning)} fill={`url(#${id})`} />
    </>
  )
}

function Ridge(props: RidgeProps) {
  const { k, id, pts, base, top, foot, rim = 0, rimColor = GOLD, opacity = 1, haze = 0, texture = true } = props
  // The smallest y is the highest point, and there the gradient starts.
  const summit = Math.min(...pts.map(([, y]) => y))
  const line = through(pts)
  // The body closes at y 1120, below the 1080 frame and 40 units clear of it, so its bottom edge
  // does not show.
  const body = `${through([[pts[0][0], 1120], ...pts, [pts.at(-1)![0], 1120]])} Z`
  // A crease beneath the crest: a copy of the line shifted down by 12 to 32 units. The sine runs
  // on the point's index, so the gap varies and the copy does not look like a parallel outline.
  const fold = pts.map(([x, y], i) => [x, y + 22 + 10 * Math.sin(0.9 * i)])
  return (
    <g opacity={f3(opacity)}>
      <Gradient
        id={k + id}
        colors={[top, hexMix(top, foot, 0.55), foot]}
        offsets={[0, 0.55, 1]}
        span={[summit, base]}
      />
      <path d={body} fill={`url(#${k}${id})`} />
      {texture && <path d={through(fold)} {...pen(hexMix(top, "#112233", 0.35), 3, 0.22)} />}
      <path d={line} {...pen(hexMix(top, "#0d2a2a", 0.4), 2.5, 0.45)} />
      {rim > 0 && <path d={line} {...pen(rimColor, 4, 0.9 * rim)} />}
      {haze > 0 && <Haze id={`${k}${id}haze`} top={summit} bottom={base + 60} opacity={haze} />}
    </g>
  )
}

// The tower's measures are fractions of its height; `from` and `to` count up from its base line.
const STOREYS = [
  { from: 0.12, to: 0.3, width: 0.44 },
  { from: 0.37, to: 0.52, width: 0.38 },
  { from: 0.6, to: 0.73, width: 0.32 },
]
/**
 * `width` is the lower edge and `tips` the wider span between the upturned corners. The upper
 * three fill the gaps above the storeys: 0.3 to 0.37 sits between the first and second. The lowest
 * crosses the first storey as a porch roof, so a change in STOREYS usually needs one here too.
 */
const EAVES = [
  { from: 0.17, to: 0.21, width: 0.5, tips: 0.62 },
  { from: 0.3, to: 0.37, width: 0.4, tips: 0.66 },
  { from: 0.52, to: 0.6, width: 0.34, tips: 0.58 },
  { from: 0.73, to: 0.8, width: 0.28, tips: 0.52 },
]

/** Where a tower stands, and whether only its dashed outline is left. */
type Site = { cx: number; base: number; h: number; ghost?: boolean }

/**
 * Returns either a plain fill or, for a lost tower, a dashed outline without fill, so each part
 * can spread one result for both states.
 */
const solid = (fill: string, ghost?: boolean) => (ghost ? { ...pen(INK, 3, 0.5), strokeDasharray: "10 8" } : { fill })

function Platform({ cx, base, h, ghost }: Site) {
  // 0.12 is also where the first storey begins; the two values have to agree or a gap opens
  // between platform and wall.
  const top = base - 0.12 * h
  const outline = path`M${cx - 0.42 * h} ${base} H${cx + 0.42 * h} L${cx + 0.36 * h} ${top} H${cx - 0.36 * h} Z`
  // Five seams in the stone at 0.02 to 0.10 of the height, each shorter than the one below because
  // the platform tapers.
  const course = (i: number) => {
    const half = (0.42 - 0.012 * i) * h
    return <path key={i} d={path`M${cx - half} ${base - 0.02 * (i + 1) * h} H${cx + half}`} {...pen("#b9ae96", 1.5)} />
  }
  return (
    <>
      <path d={outline} {...solid(STONE, ghost)} />
      {!ghost && range(5).map(course)}
      {!ghost && <rect {...box(cx - 0.05 * h, top, 0.1 * h, 0.12 * h)} fill="#8d6a3f" opacity={0.55} />}
    </>
  )
}

function Storey({ cx, base, h, ghost, from, to, width, light }: Site & (typeof STOREYS)[number] & { light: number }) {
  // The wall is divided into six equal bays, so seven pillars stand on their edges. At height
  // 403.2 the first storey is about 177 wide and a bay about 29.6.
  const [left, top, height, bay] = [cx - (width * h) / 2, base - to * h, (to - from) * h, (width * h) / 6]
  const wall = <rect {...box(left, top, 6 * bay, height)} {...solid(hexMix(WALL, "#ffe08a", light), ghost)} />
  // A ghost storey is its outline alone; pillars, windows and railing would fill it up again.
  if (ghost) return wall
  // The railing takes the lowest 12 % of the wall and sticks out by 0.03 of the tower's height on
  // both sides.
  const railing = box(left - 0.03 * h, top + 0.88 * height, 6 * bay + 0.06 * h, 0.12 * height)
  const pane = hexMix("#7d5a35", "#ffd56a", light)
  return (
    <>
      {wall}
      {range(7).map(c => (
        <rect key={c} {...box(left + c * bay - 0.006 * h, top, 0.012 * h, height)} fill={PILLAR} />
      ))}
      {range(6).map(c => {
        // The opening leaves 22 % of the bay free on either side and spans 18 % to 68 % of the
        // wall's height, which keeps it above the railing.
        const opening = box(left + (c + 0.22) * bay, top + 0.18 * height, 0.56 * bay, 0.5 * height)
        return <rect key={c} {...opening} fill={pane} opacity={0.55} />
      })}
      <path d={path`M${railing.x} ${railing.y} h${railing.width}`} {...pen(PILLAR, Math.max(2, 0.007 * h))} />
      <rect {...railing} fill={PILLAR} opacity={0.25} />
    </>
  )
}

function Eave({ cx, base, h, ghost, from, to, width, tips }: Site & (typeof EAVES)[number]) {
  const [edge, crest, rise] = [base - from * h, base - to * h, (to - from) * h]
  // The tips hang 0.55 of the rise below the crest. `shoulderY` lies above the crest, but it is a
  // control point that pulls the curve and is not touched by it. At height 403.2 the lowest eave
  // has a half width of 100.8 and tips 125 from the centre.
  const [half, reach, tipY, shoulderY] = [(width * h) / 2, (tips * h) / 2, crest + 0.55 * rise, crest - 0.25 * rise]
  // It serves twice: as the start of the outline, whose only "M" it holds, and by itself as the
  // gilded edge. It therefore has to stay first in the list below.
  const lowerEdge = path`M${cx - half} ${edge} L${cx + half} ${edge}`
  const outline = [
    lowerEdge,
    path`Q${cx + 0.78 * reach} ${shoulderY} ${cx + reach} ${tipY}`,
    path`Q${cx} ${crest - 0.5 * rise} ${cx - reach} ${tipY}`,
    path`Q${cx - 0.78 * reach} ${shoulderY} ${cx - half} ${edge} Z`,
  ].join(" ")
  // A highlight just inside the upper curve: drawn in to 96 % of the reach and lowered by 4 units
  // so that it stays on the tiles.
  const sheen = path`M${cx - 0.96 * reach} ${tipY + 4} Q${cx} ${crest - 0.42 * rise} ${cx + 0.96 * reach} ${tipY + 4}`
  return (
    <>
      <path d={outline} {...solid(ROOF, ghost)} />
      {!ghost && <path d={sheen} {...pen(ROOF_LIGHT, Math.max(2, 0.008 * h))} />}
      {!ghost && <path d={lowerEdge} {...pen(GOLD, Math.max(2, 0.006 * h))} />}
    </>
  )
}

function Roof({ cx, base, h, ghost }: Site) {
  // Turns fractions of the tower's height into a coordinate pair, with `across` from the centre
  // line and `up` from the base line. The roof starts at 0.8, where the top eave ends.
  const at = (across: number, up: number) => path`${cx + across * h} ${base - up * h}`
  const outline = [
    `M${at(-0.26, 0.8)} Q${at(-0.2, 0.88)} ${at(-0.12, 0.97)} L${at(0.12, 0.97)}`,
    `Q${at(0.2, 0.88)} ${at(0.26, 0.8)} Q${at(0, 0.77)} ${at(-0.26, 0.8)} Z`,
  ].join(" ")
  // The ornament at one end of the ridge; `side` is -1 or 1 and mirrors it.
  const curl = (side: number) => `M${at(0.12 * side, 0.97)} Q${at(0.15 * side, 1.005)} ${at(0.125 * side, 1.02)}`
  // The minimum keeps thin lines visible on a small tower. At the icon's height of 110, one
  // hundredth would be 1.1, so 3 is used.
  const gilding = pen(GOLD, Math.max(3, 0.01 * h))
  return (
    <>
      <path d={outline} {...solid(ROOF, ghost)} />
      {!ghost && <path d={`M${at(-0.13, 0.97)} L${at(0.13, 0.97)}`} {...gilding} />}
      {!ghost && [-1, 1].map(side => <path key={side} d={curl(side)} {...gilding} strokeLinecap="round" />)}
    </>
  )
}

type TowerProps = Site & {
  /** The storey that is lit, from 1; 0 is none. */
  lit?: number
  /**
   * How far the lighting has come, from 0 to 1. It drives the tint of wall and windows and the
   * glow in front of them.
   */
  litP?: number
  /** A factor on the width. */
  wf?: number
}

function Tower({ lit = 0, litP = 1, wf = 1, ...site }: TowerProps) {
  const { cx, base, h, ghost } = site
  // `lit` 0 reads index -1, which is undefined, so no storey matches and no glow is drawn. A ghost
  // is kept dark whatever `lit` says. The comparison below works by identity, since both sides
  // come from STOREYS.
  const bright = ghost ? undefined : STOREYS[lit - 1]
  return (
    <g transform={wf === 1 ? undefined : scaleAbout(cx, 0, wf, 1)}>
      <Platform {...site} />
      {STOREYS.map((storey, i) => (
        <Storey key={i} {...site} {...storey} light={storey === bright ? litP : 0} />
      ))}
      {EAVES.map((eave, i) => (
        <Eave key={i} {...site} {...eave} />
      ))}
      <Roof {...site} />
      {bright && (
        <circle
          cx={f1(cx)}
          cy={f1(base - (h * (bright.from + bright.to)) / 2)}
          r={f1(0.2 * h)}
          fill="#ffe7a0"
          opacity={f3(0.18 * litP)}
        />
      )}
    </g>
  )
}

/**
 * As a ghost the peak keeps its fill and drops to 35 % opacity, unlike the tower, which turns into
 * an outline. Its gradient id is built from `k`, so two peaks in one scene need different
 * prefixes.
 */
function Peak({ k, cx, base, h, t, ghost }: Site & { k: string; t: number }) {
  const w = 0.62 * h
  const at = (across: number, up: number) => path`${cx + across * w} ${base - up * h}`
  const outline = [
    `M${at(-1, 0)} C${at(-0.7, 0.35)} ${at(-0.32, 0.8)} ${at(-0.08, 1)}`,
    `C${at(0.05, 0.94)} ${at(0.12, 0.98)} ${at(0.2, 0.88)}`,
    `C${at(0.45, 0.6)} ${at(0.7, 0.3)} ${at(1, 0)} Z`,
  ].join(" ")
  // Written with a relative "q", so the same stroke can be appended to three different starting
  // points.
  const crease = path`q${0.12 * w} ${-0.04 * h} ${0.22 * w} 0`
  const [fall, head, foot] = [cx + 0.06 * w, base - 0.86 * h, base - 10]
  // The fall widens from 20 to 52 units on its way down. The dashed strands drawn over it follow
  // the same spread, and their offset falls by 160 a second, which makes the dashes run from head
  // to foot.
  const water = path`M${fall - 10} ${head} H${fall + 10} L${fall + 26} ${foot} H${fall - 26} Z`
  return (
    <g opacity={ghost ? 0.35 : 1}>
      <Gradient id={`${k}peak`} colors={["#2f7f86", "#4f8f72", "#c9a45c"]} offsets={[0, 0.55, 1]} />
      <path d={outline} {...pen(GOLD, 3, 0.7)} fill={`url(#${k}peak)`} />
      {[0.3, 0.5, 0.7].map(q => (
        <path key={q} d={`M${at(-0.9 * q, 0.75 - 0.6 * q)} ${crease}`} {...pen("#1f5e57", 3, 0.35)} />
      ))}
      <path d={water} fill="#eef7f6" opacity={0.92} />
      {[-12, 0, 12].map((aside, i) => (
        <path
          key={aside}
          d={path`M${fall + 0.4 * aside} ${head} L${fall + 1.8 * aside} ${foot}`}
          {...pen("#9fc8d0", 3)}
          strokeDasharray="22 26"
          strokeDashoffset={f1(-160 * t - 15 * i)}
        />
      ))}
      <ellipse {...oval(fall, base - 12, 70, 18)} fill="#ffffff" opacity={0.75} />
    </g>
  )
}

type LandmarkProps = Omit<TowerProps, "wf"> & { kind?: string; k: string; t?: number }

/** The tower, or for a poem about a mountain a peak with a waterfall. */
function Landmark({ kind = "tower", k, t = 0, lit, litP, ...site }: LandmarkProps) {
  // Whatever is not "peak" becomes a tower, including an unknown value. Lighting is not passed to
  // a peak, and `t` matters for its moving water alone.
  return kind === "peak" ? <Peak k={k} t={t} {...site} /> : <Tower lit={lit} litP={litP} {...site} />
}
// end of kit

export const meta = {
  title: "登鹳雀楼 · 白话与小知识",
  params: {
    voiceCues: { label: "卡点实测时间（自动测量）", type: "list", default: [] },
    voiceLeads: { label: "配音开口补偿（自动测量）", type: "list", default: [] },
    part: "由分镜指定：meaning（白话）或 fact（小知识）",
    poem: {
      label: "整首诗（每行一句）",
      type: "list",
      default: ["白日依山尽", "黄河入海流", "欲穷千里目", "更上一层楼"],
      min: 2,
      max: 4,
      maxLength: 7,
    },
    title: { label: "诗题", type: "text", default: "登鹳雀楼", maxLength: 8 },
    author: { label: "朝代 · 作者", type: "text", default: "唐 · 王之涣", maxLength: 12 },
    heading: { label: "右栏标题", type: "text", default: "用白话说", maxLength: 8 },
    plainLines: {
      label: "白话（与诗句一一对应）",
      type: "list",
      default: [
        "太阳挨着远山慢慢落下，",
        "黄河朝着大海滚滚流去。",
        "想要看到千里以外的风景，",
        "就要再登上更高的一层楼。",
      ],
      min: 2,
      max: 4,
      maxLength: 16,
      help: "每行对应同一行诗",
    },
    plainCues: {
      label: "白话每行的卡点词",
      type: "list",
      default: ["太阳", "黄河", "想要", "就要"],
      min: 2,
      max: 4,
      maxLength: 8,
      help: "念到这个词时这一行白话写出、左边对应诗句亮起",
    },
    icons: {
      label: "每行小画",
      type: "list",
      default: ["sunset", "river", "far", "climb"],
      min: 2,
      max: 4,
      help: "可选 sunset、river、far、climb、moon、boat、snow、flower",
    },
    factTitle: { label: "小知识标题", type: "text", default: "小知识", maxLength: 6 },
    place: { label: "地点标签", type: "text", default: "山西 永济", maxLength: 10 },
    placeCue: { label: "地点的卡点词", type: "text", default: "山西永济", maxLength: 8 },
    placeLonLat: {
      label: "地点经纬度（经度,纬度）",
      type: "text",
      default: "110.33,34.84",
      help: "示意图上的红点位置",
    },
    mapRiver: {
      label: "示意图上的河",
      type: "select",
      default: "yellow",
      options: [
        { value: "yellow", label: "黄河" },
        { value: "yangtze", label: "长江" },
      ],
    },
    landmark: {
      label: "右栏主景",
      type: "select",
      default: "tower",
      options: [
        { value: "tower", label: "楼阁" },
        { value: "peak", label: "山峰与瀑布" },
      ],
    },
    riverName: { label: "河名", type: "text", default: "黄河", maxLength: 6 },
    riverCue: { label: "河名的卡点词", type: "text", default: "黄河岸", maxLength: 8 },
    seaName: { label: "入海处", type: "text", default: "渤海", maxLength: 6 },
    mapNote: { label: "地图角注", type: "text", default: "示意图，未按比例", maxLength: 12 },
    towerName: { label: "楼名", type: "text", default: "鹳雀楼", maxLength: 8 },
    history: {
      label: "今昔时间线（3 项）",
      type: "list",
      default: ["北周 始建", "金元之际 毁于战火", "2002年 复建开放"],
      min: 3,
      max: 3,
      maxLength: 10,
    },
    ruinCue: {
      label: "旧楼消失的卡点词",
      type: "text",
      default: "毁于战火",
      maxLength: 8,
      help: "留空则不演“旧楼消失、新楼立起”，主景一直在",
    },
    ruinNote: { label: "旧楼消失时的说明", type: "text", default: "原楼已不存在", maxLength: 10 },
    rebuildCue: { label: "新楼立起的卡点词", type: "text", default: "复建", maxLength: 8 },
    rebuiltNote: { label: "新楼说明", type: "text", default: "新楼三层四檐，高 73.9 米", maxLength: 16 },
  },
}

export default function StorkClose(props: SceneInput) {
  // Any value of `part` other than "fact", and a missing one, shows the plain-words picture.
  return props.params.part === "fact" ? <Fact {...props} /> : <Meaning {...props} />
}

const BORDER = "#c9b48a"
/**
 * Does not depend on the props, so it is computed once when the module loads and not for every
 * frame.
 */
const FAINT_RIDGE = ridgePoints({ seed: "meaning-bg", base: 1080, amp: 200 })

/** A row of the poem and its plain words: `since` counts the seconds from the moment that the voice reaches it. */
type Row = { y: number; height: number; since: number; current: boolean }

/** Two sentences: the first two lines in plain words, then the last two. */
function Meaning(props: SceneInput) {
  const { t, dur, at } = cues(props)
  const k = `sm${props.seed}`
  const { lines } = poemOf(props)
  const [plain, plainCues, icons] = ["plainLines", "plainCues", "icons"].map(key => list(props, key))
  // A row needs both a line of the poem and its plain words, so the shorter list decides and
  // surplus entries are not shown.
  const count = Math.min(lines.length, plain.length)
  // Seconds since each row's cue, negative before it. Rows without a cue, or with one that no
  // sentence contains, fall back to 0.6, 3.2, 5.8 and 8.4 s.
  const since = range(count).map(i => t - at(plainCues[i], 0.6 + 2.6 * i))
  // The last row reached, in row order, lit 0.1 s ahead of the voice. Before the first cue the
  // result is -1, which matches no row, so nothing is highlighted.
  const current = since.findLastIndex(seconds => seconds >= -0.1)
  // `poemOf` gives at most four lines, so a row comes to 190, and four of them fill 760.
  const height = Math.min(190, 760 / count)
  const top = 540 - (count * height) / 2
  // Rows are centred on the frame's middle. With four, `top` is 160 and the centres are 255, 445,
  // 635 and 825.
  const rows = range(count).map(i => ({ y: top + (i + 0.5) * height, height, since: since[i], current: i === current }))
  // The longest line sets one size for all, so the rows match: five characters stay at the limit
  // of 96, seven shrink to 80. The 1 in the maximum guards against an empty list and a division by
  // 0.
  const poemSize = Math.min(96, 560 / Math.max(1, ...lines.map(line => line.length)))
  // Fitted to a text width of 760 inside the 790-wide cards: up to 15 characters keep 48, and 16
  // give 47.5.
  const plainSize = Math.min(48, 760 / Math.max(1, ...plain.map(line => [...line].length)))
  return (
    <SceneRoot opacity={edgeFade(t, dur)}>
      <Svg>
        <WriteDefs k={k} />
        <Paper k={k} shade="#efe0bb" towards={[1, 1]} />
        <Ridge
          k={k}
          id="bg"
          pts={FAINT_RIDGE}
          base={1080}
          top="#9cc2bb"
          foot="#efe2c2"
          opacity={0.45}
          texture={false}
        />
        <Scroll top={top} height={count * height} title={txt(props, "title")} author={txt(props, "author")} />
        {rows.map((row, i) => (
          <PoemRow key={i} {...row} line={lines[i]} size={poemSize} />
        ))}
        <g fontFamily={props.fonts.text}>
          <text x={900} y={f1(top - 46)} fontSize={44} fontWeight={800} fill={SEAL}>
            {txt(props, "heading")}
          </text>
          {rows.map((row, i) => (
            <PlainRow key={i} {...row} k={`${k}i${i}`} icon={icons[i] ?? "sunset"} text={plain[i]} size={plainSize} />
          ))}
        </g>
      </Svg>
    </SceneRoot>
  )
}

/**
 * `top` and `height` describe the rows. The sheet reaches 120 above them for the title and 70
 * below, and the two rollers are drawn afterwards so that they cover its edges.
 */
function Scroll({ top, height, title, author }: { top: number; height: number; title: string; author: string }) {
  return (
    <g>
      <rect {...box(90, top - 120, 720, height + 190, 18)} {...pen(BORDER, 3)} fill="#fffaf0" />
      <rect {...box(90, top - 132, 720, 22, 8)} fill="#8a6a3c" />
      <rect {...box(90, top + height + 60, 720, 22, 8)} fill="#8a6a3c" />
      <text x={450} y={f1(top - 46)} {...lettering(POEM_FONT, 50, INK)}>
        {title}
        <tspan dx={20} fontSize={34} fill={INK_SOFT}>
          {author}
        </tspan>
      </text>
    </g>
  )
}

function PoemRow({ y, height, since, current, line, size }: Row & { line: string[]; size: number }) {
  // Each character is given 1.24 of its size, a little more than the glyph plus its letter spacing
  // of 0.18. Five characters at 96 make an underline of 595.
  const width = 1.24 * line.length * size
  // The stroke grows from the left in 0.6 s. `out3` clamps, so the length is 0 until the cue is
  // reached, even though the row is highlighted 0.1 s earlier.
  const underline = path`M${450 - width / 2} ${y + 0.62 * size} h${width * out3(since / 0.6)}`
  const highlight = box(110, y - 0.42 * height, 680, 0.84 * height, 16)
  return (
    <g>
      {current && <rect {...highlight} fill="#ffe9a8" opacity={f3(0.75 * sm((since + 0.1) / 0.4))} />}
      <text
        x={450}
        y={f1(y + 0.36 * size)}
        {...lettering(POEM_FONT, size, since >= -0.1 ? INK : "#9a9483")}
        letterSpacing={f1(0.18 * size)}
      >
        {line.join("")}
      </text>
      {current && <path d={underline} {...pen(SEAL, 5)} strokeLinecap="round" />}
    </g>
  )
}

function PlainRow(row: Row & { k: string; icon: string; text: string; size: number }) {
  const { y, height, since, current, k, icon, text, size } = row
  // Starts 0.1 s before the cue and ends 0.35 s after it. Until then the row stands at 15 %
  // opacity and 40 units to the right, so the audience can see that more is to come.
  const p = out3((since + 0.1) / 0.45)
  // `fill` has to follow the spread, because `pen` sets it to "none".
  const card = current ? { ...pen(SEAL, 3), fill: "#fff6dc" } : { ...pen(INK, 2, 0.15), fill: "rgba(255,255,255,.55)" }
  return (
    <g opacity={f3(0.15 + 0.85 * p)} transform={path`translate(${40 * (1 - p)} 0)`}>
      <g transform={path`translate(966 ${y})`}>
        <Icon kind={icon} t={since} k={k} />
      </g>
      <rect {...box(1048, y - 0.36 * height, 790, 0.72 * height, 18)} {...card} />
      <text x={1076} y={f1(y + 0.36 * size)} fontSize={f1(size)} fontWeight={700} fill={INK}>
        {text}
      </text>
    </g>
  )
}

/**
 * A square of 124 about the origin, used both as the visible card and as the clip of the sunset,
 * so the two edges coincide.
 */
const ICON_FRAME = box(-62, -62, 124, 124, 22)
/**
 * The crescent in `IconPicture` is a pale disc partly covered by one in this colour, so the card
 * and that disc have to share it.
 */
const ICON_PAPER = "#fbf3dc"

/** A small picture about the origin. `t` counts from the moment that its row is reached. */
function Icon({ kind, t, k }: { kind: string; t: number; k: string }) {
  return (
    <g>
      <rect {...ICON_FRAME} {...pen(INK, 2, 0.2)} fill={ICON_PAPER} />
      <IconPicture kind={kind} t={t} k={k} />
    </g>
  )
}

function IconPicture({ kind, t, k }: { kind: string; t: number; k: string }) {
  // Progress of the pictures that play once, over 1.6 s from the cue; it stays 0 before. River,
  // snow and flower use `t` itself and keep moving.
  const p = clamp(t / 1.6)
  switch (kind) {
    // The two glints travel at 30 units a second and jump back after 70, with the second 30 units
    // ahead of the first.
    case "river":
      return (
        <>
          <path d="M-62 40 Q-20 10 0 20 Q30 34 62 -10 V14 Q30 54 0 44 Q-24 36 -62 62 Z" fill={RIVER} />
          {[0, 1].map(i => (
            <path
              key={i}
              d={path`M${-40 + ((30 * t + 30 * i) % 70)} ${34 - 6 * i} l16 -4`}
              {...pen(RIVER_LIGHT, 3)}
              strokeLinecap="round"
            />
          ))}
          <rect {...box(20, -30, 42, 10)} fill={SEA} />
        </>
      )
    // The dashed line of sight grows upward from the viewer at y 54 to y 4, past the horizon's
    // foothills.
    case "far":
      return (
        <>
          <path d="M-62 0 H62" {...pen(GOLD, 3)} />
          <path d="M-62 0 L-30 -24 L-6 0 Z M10 0 L36 -18 L62 0 Z" fill="#6fa6a2" />
          <ellipse {...oval(0, 54, 16, 8)} fill={INK} />
          <path d={path`M0 54 V${54 - 50 * p}`} {...pen(SEAL, 4)} strokeDasharray="7 6" />
        </>
      )
    // The light climbs one storey for each third of the progress: at 0.8 s `p` is 0.5 and storey 2
    // is lit. The minimum holds the top storey at the end, where the product reaches 3.
    case "climb":
      return (
        <g transform="translate(0 4)">
          <Tower cx={0} base={56} h={110} lit={1 + Math.min(2, Math.floor(3 * p))} />
        </g>
      )
    case "moon":
      return (
        <>
          <circle cy={-6} r={30} fill="#fff4cc" />
          <circle cx={12} cy={-14} r={28} fill={ICON_PAPER} />
        </>
      )
    case "boat":
      return (
        <>
          <path d="M-40 20 H40 L26 36 H-26 Z" fill="#7a5532" />
          <path d="M0 20 V-36 L30 14 Z" {...pen(INK, 2)} fill="#ffffff" />
          <path d="M-62 40 H62" {...pen(SEA, 4)} />
        </>
      )
    case "snow":
      // The remainders scatter nine flakes without random numbers, so each frame can be drawn by
      // itself. A flake falls 30 units a second and begins again after 100.
      return range(9).map(i => (
        <circle key={i} cx={-48 + ((37 * i) % 96)} cy={f1(-50 + ((30 * t + 23 * i) % 100))} r={4} fill="#9fb6c4" />
      ))
    // Five petals 72° apart, turning together by 10° a second.
    case "flower":
      return (
        <>
          {range(5).map(i => (
            <ellipse key={i} {...oval(0, -18, 10, 20)} fill="#e88a8a" transform={path`rotate(${72 * i + 10 * t})`} />
          ))}
          <circle r={9} fill={GOLD} />
        </>
      )
    // Covers "sunset" and every unknown name. The sun is painted before the mountains and so sinks
    // behind them. The clip's id contains the row's prefix, because several rows may show this
    // picture.
    default:
      return (
        <g clipPath={`url(#${k}ic)`}>
          <clipPath id={`${k}ic`}>
            <rect {...ICON_FRAME} />
          </clipPath>
          <circle cx={14} cy={f1(mix(-30, 18, p))} r={20} fill={hexMix("#fff1b0", "#ffb35a", p)} />
          <path d="M-62 40 L-26 -6 L6 26 L30 0 L62 30 V62 H-62 Z" fill="#3f8a86" />
        </g>
      )
  }
}

/** Sketches of the main streams as [longitude, latitude], from source to mouth. */
// biome-ignore format: a table
const RIVERS: Record<"yellow" | "yangtze", Point[]> = {
  yellow: [
    [101.0, 36.0], [102.2, 36.1], [103.0, 36.2], [103.8, 36.06], [104.9, 36.8], [105.6, 37.5], [106.3, 38.5],
    [106.8, 39.4], [107.0, 40.3], [108.5, 40.8], [109.9, 40.6], [111.2, 40.3], [111.2, 39.3], [110.8, 38.3],
    [110.5, 37.3], [110.45, 36.15], [110.6, 35.6], [110.35, 34.9], [110.3, 34.62], [111.2, 34.78], [112.4, 34.9],
    [113.6, 34.95], [115.0, 35.5], [116.0, 36.0], [117.0, 36.7], [118.0, 37.3], [119.2, 37.75],
  ],
  yangtze: [
    [104.6, 28.8], [105.4, 28.9], [106.55, 29.56], [107.4, 29.9], [108.4, 30.8], [109.5, 31.05], [110.4, 31.0],
    [111.3, 30.7], [112.2, 30.3], [112.9, 29.6], [113.1, 29.4], [113.9, 30.1], [114.3, 30.6], [115.1, 30.2],
    [116.0, 29.75], [117.0, 30.5], [117.6, 30.8], [118.4, 31.3], [118.8, 32.06], [119.4, 32.2], [120.3, 31.95],
    [121.0, 31.75], [121.8, 31.4],
  ],
}

/** A projection that fits the points into the map panel. Latitude is stretched as it is near 36° north. */
function mapFit(points: Point[]): (point: Point) => Point {
  const [lons, lats] = [points.map(([lon]) => lon), points.map(([, lat]) => lat)]
  const [west, east, south, north] = [Math.min(...lons), Math.max(...lons), Math.min(...lats), Math.max(...lats)]
  // Units per degree of longitude; the tighter of width and height decides. For the yellow river
  // 880 / 18.2 = 48.4 beats 520 / 6.18 / 1.25 = 67.3. The lower bounds on the spans prevent
  // division by 0 and an extreme zoom when the points lie close together.
  const scale = Math.min(880 / Math.max(1, east - west), 520 / Math.max(0.5, north - south) / 1.25)
  // 570 and 495 are the centre of the panel in `RiverMap`. Latitude is subtracted because y grows
  // downward. The default place lands at about (581, 668).
  return ([lon, lat]) => [570 + scale * (lon - (west + east) / 2), 495 - 1.25 * scale * (lat - (south + north) / 2)]
}

function placeOf(lonLat: string): Point {
  // Accepts the Western and the Chinese comma. A blank field is made NaN on purpose: `Number("")`
  // is 0 and would pass as a real coordinate. Each coordinate then falls back separately.
  const [lon, lat] = lonLat.split(/[,，]/).map(field => (field.trim() ? Number(field) : Number.NaN))
  return [Number.isFinite(lon) ? lon : 110.33, Number.isFinite(lat) ? lat : 34.84]
}

/** Two sentences: where the tower stands; the first tower, its loss and its rebuilding. */
function Fact(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const k = `sf${props.seed}`
  const s0 = start(0, 0.4)
  // Without a second sentence the history begins 4 s after the first onset. The later fallbacks
  // count from `s0` and `s1`, so the order of the story holds even with no narration.
  const s1 = start(1, s0 + 4)
  const placeT = at(txt(props, "placeCue"), s0 + 1.6)
  const riverT = at(txt(props, "riverCue"), s0 + 2.6)
  const ruinT = at(txt(props, "ruinCue"), s1 + 1.2)
  const rebuildT = at(txt(props, "rebuildCue"), s1 + 3)
  // One progress value for each entry of the timeline, in its order: founding, loss, rebuilding.
  // Each rises over 0.4 s and starts slightly ahead of its word.
  const stations = [t - s1 + 0.1, t - ruinT + 0.05, t - rebuildT + 0.05].map(seconds => sm(seconds / 0.4))
  return (
    <SceneRoot opacity={edgeFade(t, dur)}>
      <Svg>
        <WriteDefs k={k} />
        <Paper k={k} shade="#efe2c0" towards={[1, 1]} />
        {/* Higher than the frame's middle, so that the captions keep clear of the timeline. */}
        <g transform="translate(0 -40)">
          <text x={80} y={140} {...lettering(POEM_FONT, 56, SEAL)} textAnchor="start">
            {txt(props, "factTitle")}
          </text>
          <RiverMap {...{ props, k, t, s0, placeT, riverT }} />
          <ThenAndNow {...{ props, k, t, s0, ruinT, rebuildT }} />
          <Timeline history={list(props, "history")} lights={stations} fonts={props.fonts} />
        </g>
      </Svg>
    </SceneRoot>
  )
}

type Panel = { props: SceneInput; k: string; t: number; s0: number }

function RiverMap({ props, k, t, s0, placeT, riverT }: Panel & { placeT: number; riverT: number }) {
  const { fonts } = props
  const stream = RIVERS[txt(props, "mapRiver") === "yangtze" ? "yangtze" : "yellow"]
  const lonLat = placeOf(txt(props, "placeLonLat"))
  // The place takes part in the fit, so a town far from the river shrinks the map and does not
  // fall outside the panel.
  const project = mapFit([...stream, lonLat])
  const course = stream.map(project)
  const [x, y] = project(lonLat)
  // The river's name hangs on a point 30 % along the list of points, not along the length. For the
  // yellow river's 27 points this is index 8, near its northern bend.
  const [mouth, bend] = [course[course.length - 1], course[Math.floor(0.3 * course.length)]]
  // The river starts drawing 0.3 s before the voice and takes 2.2 s. The sea's label uses `2 *
  // drawn - 1`, so it waits until `drawn` has passed one half.
  const drawn = out3((t - s0 + 0.3) / 2.2)
  // `pathLength` 1 makes dash values fractions of the whole river, whatever its shape. A dash of 1
  // shifted by `1 - drawn` uncovers it from the source, and the light dashes drift towards the
  // mouth by 4 % of the length a second.
  const river = { d: through(course), pathLength: 1, strokeLinejoin: "round", strokeLinecap: "round" } as const
  const panel = box(60, 180, 1020, 630, 26)
  return (
    <g>
      <rect {...panel} {...pen(BORDER, 3)} fill="#f3ead2" />
      <clipPath id={`${k}map`}>
        <rect {...panel} />
      </clipPath>
      <ellipse {...oval(mouth[0] + 70, mouth[1] - 40, 80, 140)} fill={SEA} opacity={0.55} clipPath={`url(#${k}map)`} />
      {drawn > 0 && <path {...river} {...pen(RIVER, 14)} strokeDasharray="1 1" strokeDashoffset={f4(1 - drawn)} />}
      <path {...river} {...pen(RIVER_LIGHT, 3, drawn)} strokeDasharray="0.02 0.03" strokeDashoffset={f4(-0.04 * t)} />
      <Tag
        x={bend[0] - 30}
        y={bend[1] - 70}
        to={bend}
        size={36}
        text={txt(props, "riverName")}
        p={(t - riverT + 0.05) / 0.4}
        fonts={fonts}
      />
      <Tag
        x={mouth[0] + 20}
        y={mouth[1] - 210}
        size={30}
        text={txt(props, "seaName")}
        p={2 * drawn - 1}
        fonts={fonts}
      />
      <Pin x={x} y={y} t={t - placeT + 0.1} />
      <Tag
        x={x - 220}
        y={y + 70}
        to={[x - 10, y + 8]}
        size={40}
        text={txt(props, "place")}
        p={(t - placeT + 0.05) / 0.4}
        fonts={fonts}
      />
      <text x={1060} y={790} textAnchor="end" fontFamily={fonts.text} fontSize={28} fill={INK_SOFT}>
        {txt(props, "mapNote")}
      </text>
    </g>
  )
}

/** A dot that drops onto the map at `t` 0 and sends out a ring every 1.2 s. */
function Pin({ x, y, t }: { x: number; y: number; t: number }) {
  // Nothing shows before the cue; a negative `t` would also give the remainder below a negative
  // age.
  if (t < 0) return null
  // Within each 1.2 s the ring grows from radius 14 to 62 and fades to nothing, so the jump back
  // to the start is not seen.
  const age = t % 1.2
  return (
    <>
      <circle cx={f1(x)} cy={f1(y)} r={f1(14 + 40 * age)} {...pen(SEAL, 3, 1 - age / 1.2)} />
      <circle cx={f1(x)} cy={f1(y - 40 * (1 - out3(t / 0.4)))} r={14} fill={SEAL} />
    </>
  )
}

function ThenAndNow({ props, k, t, s0, ruinT, rebuildT }: Panel & { ruinT: number; rebuildT: number }) {
  const { fonts } = props
  // Without a ruin cue `ruin` and `rebuild` stay 0: the first landmark remains solid and the
  // second is not drawn.
  const story = txt(props, "ruinCue") !== ""
  // While this rises in 0.6 s, the old landmark fades to 10 % and turns into a ghost from 0.02 on.
  // The note in its place is multiplied by `1 - rebuild`, so it gives way as the new one rises.
  const ruin = story ? sm((t - ruinT + 0.05) / 0.6) : 0
  // Serves as the vertical scale about the base line, so the new landmark grows out of the ground.
  // It is held at 0.001 or more there to avoid a scale of 0, and full opacity comes after a third
  // of the growth.
  const rebuild = story ? out3((t - rebuildT + 0.05) / 1.1) : 0
  // Both landmarks share this object, so the new one stands exactly where the old one was. The
  // second gets the prefix with an added "n", which keeps the gradient ids of two peaks apart.
  const site = { kind: txt(props, "landmark"), cx: 1470, base: 790, h: 403.2, t }
  return (
    <g>
      <rect {...box(1140, 180, 720, 630, 26)} {...pen("#b7c9bf", 3)} fill="#eaf2ee" />
      <g opacity={f3(1 - 0.9 * ruin)}>
        <Landmark {...site} k={k} ghost={ruin > 0.02} />
      </g>
      {ruin > 0 && (
        <text x={1470} y={510} {...lettering(fonts.text, 30, INK_SOFT)} opacity={f3(ruin * (1 - rebuild))}>
          {txt(props, "ruinNote")}
        </text>
      )}
      {story && (
        <g transform={scaleAbout(site.cx, site.base, 1, Math.max(0.001, rebuild))} opacity={f3(sm(3 * rebuild))}>
          <Landmark {...site} k={`${k}n`} />
        </g>
      )}
      <Tag x={1470} y={232} size={38} text={txt(props, "towerName")} p={(t - s0 - 0.3) / 0.4} fonts={fonts} />
      <text x={1470} y={846} {...lettering(fonts.text, 28, INK)} opacity={f3(sm((t - rebuildT - 0.8) / 0.4))}>
        {txt(props, "rebuiltNote")}
      </text>
    </g>
  )
}

/**
 * `lights` has to hold a value for each entry shown. An unlit station keeps its dot at 25 %
 * opacity, while its label is missing until the value rises above 0.
 */
function Timeline({ history, lights, fonts }: { history: string[]; lights: number[]; fonts: SceneInput["fonts"] }) {
  return (
    <g>
      <path d="M140 900 H1780" {...pen(BORDER, 4)} />
      {history.slice(0, 3).map((text, i) => {
        // Stations stand at x 300, 960 and 1620. The middle one is treated as the loss and drawn
        // in grey, so the order of `history` carries meaning.
        const [x, lost] = [300 + 660 * i, i === 1]
        return (
          <g key={i} opacity={f3(0.25 + 0.75 * lights[i])}>
            <circle cx={x} cy={900} r={14} fill={lost ? "#7d8f95" : SEAL} />
            <Tag x={x} y={900} size={32} text={text} color={lost ? INK_SOFT : INK} p={lights[i]} fonts={fonts} />
          </g>
        )
      })}
    </g>
  )
}
