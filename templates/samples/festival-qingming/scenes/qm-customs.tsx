// Three customs on three small scrolls, which unroll one after another.

export const meta = {
  title: "清明 · 三样习俗",
  params: {
    voiceCues: {
      label: "卡点实测时间（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本用本机 Whisper 实测写入；改了旁白自动失效",
    },
    voiceLeads: {
      label: "配音开口补偿（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本实测写入；改了旁白自动失效",
    },
    voiceChars: {
      label: "逐字时间（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本实测写入；改了旁白自动失效",
    },
    heading: { label: "标题", type: "text", default: "清明这天做什么", maxLength: 12 },
    cards: {
      label: "三幅画的名字",
      type: "list",
      default: ["扫墓", "踏青", "插柳 · 放风筝"],
      min: 3,
      max: 3,
      maxLength: 8,
    },
    notes: {
      label: "三幅画的说明",
      type: "list",
      default: ["把墓前扫干净，献一束花", "走进田野，看春天来了", "柳枝插门上，风筝飞上天"],
      min: 3,
      max: 3,
      maxLength: 16,
    },
    flowerCue: { label: "献花的卡点词", type: "text", default: "鲜花", maxLength: 8 },
    missCue: { label: "思念的卡点词", type: "text", default: "思念", maxLength: 8 },
    walkCue: { label: "出发的卡点词", type: "text", default: "走进田野", maxLength: 8 },
    greenCue: { label: "田野变绿的卡点词", type: "text", default: "变绿", maxLength: 8 },
    willowCue: { label: "插柳的卡点词", type: "text", default: "柳枝", maxLength: 8 },
    kiteCue: { label: "风筝升起的卡点词", type: "text", default: "风筝", maxLength: 8 },
  },
}

export default function QmCustoms(props: SceneInput) {
  return <Customs {...props} />
}

// kit ../poem-stork-tower/kit.tsx
import { clamp, noise2d, type SceneInput, type SceneMeta, type Sentence, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- The film's look ----

const INK = "#1d2b2a"
const INK_SOFT = "#3f5552"
const PAPER = "#f7f0dd"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
/**
 * The browser picks a font glyph by glyph from left to right, so a character missing from one
 * family falls through to the next.
 */
const POEM_FONT = `"Kaiti SC", "STKaiti", "KaiTi", "BiauKai", "Songti SC", ${LAST_FONTS}`
/**
 * Two running-hand faces come first. Where they are absent, the heading falls back to the same
 * faces as POEM_FONT instead of an unrelated one.
 */
const BRUSH_FONT = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

/** Seconds of silence assumed at the head of a sentence that nobody has measured. */
const VOICE_LEAD = 0.3

// ---- Narration timing (needs `meta` and VOICE_LEAD) ----

function defaultOf(key: string): unknown {
  // A parameter spec that isn't an object carries no `default` field, so the lookup yields
  // undefined and the callers supply their own empty value.
  const spec = (meta as SceneMeta).params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a value and is kept, unlike an empty list in `list`. A cue word that
  // was cleared therefore reaches `at` empty, and the fallback time applies.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/** An empty list stands for the default. */
function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  // The default replaces the whole list, not single gaps: a list with one entry stays at one
  // entry, so callers must expect missing items.
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

/**
 * There is no `g` flag, so `test` keeps no position between calls and the shared expression can be
 * reused freely.
 */
const HAN = /\p{Script=Han}/u
/**
 * Sentences and phrases are compared in this form, so a change of spacing or line breaks alone
 * doesn't lose a measurement. Null and undefined become an empty string.
 */
const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
function measuredTable(props: SceneInput, key: string): Map<string, string> {
  const table = new Map<string, string>()
  for (const entry of list(props, key)) {
    // The cut is made at the first bar, so a sentence may contain bars itself. An entry without a
    // bar is ignored, and of two entries for the same sentence the later one wins.
    const bar = entry.indexOf("|")
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of list(props, "voiceCues")) {
    // The sentence may have been split too if it holds bars, so the remaining parts are joined
    // again before the comparison.
    const [seconds, word, ...rest] = entry.split("|")
    // `at` passes the phrase with its whitespace removed, and the entry's word is compared as it
    // stands. Entries must therefore store the phrase without whitespace to be found.
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    // The stored sentence must still occur in the narration. If it doesn't, the loop goes on to
    // the next entry, and undefined at the end tells `at` to estimate.
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    // Measured seconds count from the start of their sentence, not of the scene, so they stay
    // valid when an earlier sentence changes length.
    if (sentence) return sentence.start + Number(seconds)
  }
}

/** The first timed word that ends behind a position of the sentence. */
const wordAt = ({ words }: Sentence, position: number) =>
  words?.find(({ index, text }) => index + [...text].length > position)

/** When the narration says what, in scene seconds: measured if it can be, else from word times, else estimated. */
function cues(props: SceneInput) {
  const { sentences } = props
  const leads = measuredTable(props, "voiceLeads")
  const characterTimes = measuredTable(props, "voiceChars")

  function onset(sentence: Sentence): number {
    // A sentence with no entry gives Number(undefined), which is NaN, so the assumed lead applies:
    // a start at 4 s gives 4.3 s. An entry "0.12|sentence" would give 4.12 s.
    const lead = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(lead) ? lead : VOICE_LEAD)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
    // The first word's time is the most direct evidence and is already in scene seconds. `onset`
    // serves when there are no words, and the fallback only when the sentence itself doesn't
    // exist.
    return sentence ? (sentence.words?.[0]?.start ?? onset(sentence)) : fallback
  }

  const end = (i: number, fallback: number): number => sentences[i]?.end ?? fallback

  /** One onset for each Han character of sentence `i`. */
  function chars(i: number): number[] {
    const sentence = sentences[i]
    if (!sentence) return []
    const text = norm(sentence.text)
    const positions = [...text].flatMap((character, position) => (HAN.test(character) ? [position] : []))
    const measured = characterTimes.get(text)?.split(",").map(Number)
    if (measured?.length === positions.length && measured.every(Number.isFinite)) {
      return measured.map(seconds => sentence.start + seconds)
    }
    if (sentence.words?.length) return positions.map(position => wordAt(sentence, position)?.start ?? sentence.start)
    const from = onset(sentence)
    const to = Math.max(from + 0.2, sentence.end - 0.15)
    return positions.map((_, nth) => from + ((to - from) * nth) / positions.length)
  }

  /** The first saying of a phrase. */
  function at(phrase: string | undefined, fallback: number): number {
    // The phrase must be normalised before the empty check, because one made of spaces alone would
    // otherwise be found at the head of some sentence.
    const wanted = norm(phrase)
    if (!wanted) return fallback
    const measured = measuredCue(props, wanted)
    // Compared with undefined rather than tested for truth, since a cue measured at 0 s is valid.
    if (measured !== undefined) return measured
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    // indexOf counts UTF-16 units, while word positions and the length below count whole
    // characters. Spreading the text before the match converts one into the other, which matters
    // for rare characters that take two units.
    const position = [...text.slice(0, text.indexOf(wanted))].length
    const from = onset(sentence)
    // Without a timed word the phrase is placed by its share of the sentence. With the voice from
    // 4.3 s to 8 s and the phrase at position 6 of 12, the result is 4.3 + 3.7 * 6 / 12 = 6.15 s.
    return wordAt(sentence, position)?.start ?? from + ((sentence.end - from) * position) / [...text].length
  }

  // Time is derived from the frame number alone, so a frame looks the same whatever order frames
  // are rendered in. Frame 45 at 30 fps is 1.5 s.
  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, chars, at }
}

// ---- Brush writing (needs INK, INK_SOFT, PAPER, SEAL, GOLD and POEM_FONT) ----

const W = 1920
const H = 1080

type Point = readonly [x: number, y: number]

/**
 * Smoothstep: it leaves 0 and reaches 1 without a jerk, and 0.25 becomes 0.156. Callers pass raw
 * elapsed time and rely on the clamp to hold the value before and after the movement.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then settling: half the time already covers 0.875 of the way.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * The two halves meet at 0.5, where both give 0.5. A quarter of the time covers 0.0625 of the way
 * and three quarters cover 0.9375.
 */
const inOut3 = (v: number) => (v < 0.5 ? 4 * clamp(v) ** 3 : 1 - (2 - 2 * clamp(v)) ** 3 / 2)
/**
 * `p` isn't clamped here, so a value outside 0 to 1 runs past `a` or `b`. Callers have to limit it
 * themselves.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
/**
 * One decimal is enough for coordinates and keeps path strings short. Opacities and scales need
 * `f3`, because steps of a tenth would show as jumps.
 */
const f1 = (v: number) => Math.round(v * 10) / 10
const f3 = (v: number) => Math.round(v * 1000) / 1000
const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** Mixes two colours "#rrggbb". */
function hexMix(a: string, b: string, p: number): string {
  // Reads two hex digits from a fixed place, so both colours need the six-digit form. A short
  // "#abc" or an "rgba(...)" string would end in NaN.
  const channel = (colour: string, at: number) => Number.parseInt(colour.slice(at, at + 2), 16)
  // The offsets 1, 3 and 5 skip the "#". Halfway from "#e8ece6" to "#eaf2f0" the channels are 233,
  // 239 and 235, giving "#e9efeb".
  const mixed = [1, 3, 5].map(at => Math.round(mix(channel(a, at), channel(b, at), clamp(p))))
  // A channel below 16 has a single hex digit, and without the padding the colour would come out
  // too short.
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/** A scene's opacity: never below 70 %, because scenes meet in cross-fades. */
const edgeFade = (t: number, dur: number, a = 0.3, b = 0.35) => 0.7 + 0.3 * Math.min(sm(t / a), sm((dur - t) / b))

/** A template for path data and transforms that writes its numbers with one decimal. */
const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

/**
 * An estimate without measuring the font: characters up to code 0xff count 0.56 of the size,
 * others 1.02. "扫墓" at size 40 is taken as 81.6 wide.
 */
const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.56 : 1.02), 0)

/** The size at which a text that may be longer than its room still fits. */
const fitted = (text: string, size: number, room: number) =>
  f1(Math.min(size, (size * room) / Math.max(1, textWidth(text, size))))

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  // `style` is spread last, so a caller can override any of these defaults.
  const whole: CSSProperties = { position: "absolute", inset: 0, overflow: "hidden", ...style }
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={whole}>
      {children}
    </svg>
  )
}

/** A straight stroke in the glyph's square of 1000 units: path, width and length. */
type Stroke = { d: string; w: number; len: number }

/** Four sweeps that uncover any character from the top. */
const sweep = (): Stroke[] => [250, 440, 630, 820].map(y => ({ d: `M140 ${y} L860 ${y}`, w: 250, len: 720 }))

/** The filters of writing, once in each scene. `k` is the scene's prefix, which begins every id in it. */
function WriteDefs({ k }: { k: string }) {
  // A filter is cut off at its region, so a blur needs spare room around the shape. region(50)
  // starts at -50 % and is 200 % wide: around an ellipse 140 high that leaves 70 units above and
  // below for a blur of deviation 18.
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

function SceneRoot({ opacity, children }: { opacity: number; children: ReactNode }) {
  // The opacity covers the paper as well as the drawing, so whatever lies behind the scene shows
  // through while it fades.
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: PAPER, opacity }}>{children}</div>
  )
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
 * Joins points into an open line: [0, 10] and [20, 5.25] give "M0 10 L20 5.3". A caller that wants
 * a closed shape appends "Z" itself.
 */
const through = (points: readonly (readonly number[])[]) => `M${points.map(([x, y]) => path`${x} ${y}`).join(" L")}`

type GradientProps = {
  /**
   * References by url(#id) are resolved across the whole document, so the id must be unique there
   * and not just within one component.
   */
  id: string
  /**
   * At least two colours are needed when `offsets` is left out, because the even spacing divides
   * by the number of colours less one.
   */
  colors: string[]
  /** Evenly spaced when left out. */
  offsets?: number[]
  /**
   * Matched to `colors` by index. A missing entry leaves its stop opaque.
   */
  opacities?: number[]
  /** The direction across the filled shape: downward when left out. */
  towards?: Point
  /** From one height of the picture to another, whatever the shape. */
  span?: [from: number, to: number]
}

function Gradient({ id, colors, offsets, opacities, towards = [0, 1], span }: GradientProps) {
  // With `span` the coordinates are units of the drawing. Without it they are fractions of the
  // filled shape's own box, so 0 and 1 mean its edges. Both x values are 0 under `span`, which
  // keeps the gradient vertical.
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
// end of kit

// kit
const MIST = "#f6f7f1"
const CELADON = "#a9c3b6"
const WILLOW = "#93b56b"
const WILLOW_DEEP = "#577f42"
const APRICOT_DEEP = "#c76a72"
const WALLC = "#f3f1e8"
const TILES = "#4a5150"

const LABEL_FONT = '"Songti SC", "STSong", "SimSun", serif, "Noto Serif CJK SC"'

/** A fixed scatter: a number from 0 to 1 for each small integer. */
function hash(i: number): number {
  // The fraction of a large multiple of a sine looks random but depends on `i` alone, so scattered
  // things keep their places from frame to frame. Callers vary factor and offset, as in 3 * i + 1,
  // to get unrelated traits for one item.
  const value = Math.sin(127.1 * i + 311.7) * 43758.5453
  // Subtracting the floor brings negative values into 0 to 1 too; a remainder would keep their
  // sign.
  return value - Math.floor(value)
}

// ---- Pieces of the landscape ----

type RidgeCourse = {
  seed: string
  /**
   * The height the hills rise from. Drawing heights grow downward, so crests have smaller y values
   * than this.
   */
  base: number
  amp: number
  x0: number
  /**
   * The last point falls on `x1` only if the distance is a multiple of `step`: -20 to 520 in steps
   * of 12 ends exactly at 520.
   */
  x1: number
  /**
   * Scales x before the noise is sampled: 3 packs three times as many hills into the same width.
   */
  freq?: number
  /**
   * The distance between points. A smaller step follows the noise more closely at the cost of a
   * longer path.
   */
  step?: number
  /** Summits that must be there: [x, height as a fraction of `amp`, width]. */
  peaks?: [x: number, height: number, width: number][]
}

/** A line of hills: two folded octaves of noise and a plain one. */
function hillLine({ seed, base, amp, x0, x1, freq = 1, step = 18, peaks = [] }: RidgeCourse): Point[] {
  const noise = noise2d(seed)
  const points: Point[] = []
  for (let x = x0; x <= x1; x += step) {
    // Noise is sampled per 1000 units, then at 1.3, 3.7 and 9 times that rate for large, medium
    // and fine shapes. Taking 1 minus the absolute value turns each zero crossing into a sharp
    // crest. The weights 0.6, 0.28 and 0.12 add up to 1, so `amp` stays the measure of height.
    const u = (freq * x) / 1000
    const rolling =
      0.6 * (1 - Math.abs(noise(1.3 * u, 0.5))) +
      0.28 * (1 - Math.abs(noise(3.7 * u, 4.1))) +
      0.12 * (0.5 * noise(9 * u, 8.3) + 0.5)
    const height = peaks.reduce(
      (v, [at, summit, width]) => Math.max(v, summit * Math.exp(-(((x - at) / width) ** 2)) + 0.2 * v),
      rolling,
    )
    points.push([x, base - amp * height])
  }
  return points
}

type InkHillsProps = {
  k: string
  /**
   * Appended to `k` to name the gradient, so two ranges of hills under the same prefix need
   * different values.
   */
  id: string
  pts: Point[]
  base: number
  color: string
  /**
   * How far below `base` the colour runs on before it has faded out completely.
   */
  depth?: number
  opacity?: number
  haze?: number
}

/** Hills that are dark at the crest and dissolve into the paper below. */
function InkHills({ k, id, pts, base, color, depth = 160, opacity = 1, haze = 0 }: InkHillsProps) {
  const foot = base + depth
  // The crest line is closed by dropping to the foot at both ends. This reads the first and last
  // point, so `pts` must not be empty.
  const body = `${through([[pts[0][0], foot], ...pts, [pts[pts.length - 1][0], foot]])} Z`
  // The highest crest has the smallest y. The gradient starts there for the whole range, so lower
  // crests begin already a little paler.
  const top = Math.min(...pts.map(([, y]) => y))
  return (
    <g opacity={f3(opacity)}>
      <Gradient
        id={k + id}
        colors={[color, color, color]}
        offsets={[0, 0.55, 1]}
        opacities={[0.95, 0.55, 0]}
        span={[top, foot]}
      />
      <path d={body} fill={`url(#${k}${id})`} />
      <path d={through(pts)} {...pen(hexMix(color, INK, 0.45), 2, 0.35)} />
      {haze > 0 && <path d={body} fill={MIST} opacity={f3(haze)} />}
    </g>
  )
}

/** At `clear` 1 the rain has gone. */
function MistSky({ k, clear = 0 }: { k: string; clear?: number }) {
  // Each pair holds the wet and the dry tone of one gradient stop, from the top of the sky to the
  // bottom.
  const tones = [
    ["#d9e2dc", "#e4efe6"],
    ["#eaeee7", "#f6f6ec"],
    ["#f1f3ed", "#f8f6ec"],
  ]
  return (
    <>
      <Gradient id={`${k}sky`} colors={tones.map(([wet, dry]) => hexMix(wet, dry, clear))} />
      <rect {...box(-20, -20, W + 40, H + 40)} fill={`url(#${k}sky)`} />
    </>
  )
}

/**
 * `amount` thins out `n`: 0.45 of 70 gives 32 streaks. Lowering it drops the highest indices, and
 * the remaining streaks keep their courses.
 */
type RainProps = { t: number; amount?: number; slant?: number; color?: string; opacity?: number; n?: number }

function Rain({ t, amount = 0.6, slant = 0.22, color = "#6f857c", opacity = 0.36, n = 200 }: RainProps) {
  // The fall runs from 120 above the picture to 120 below it. The longest streak measures 68, so a
  // streak jumps back to the top while it is wholly out of sight.
  const span = H + 240
  const streaks = range(Math.round(n * clamp(amount))).map(i => {
    const length = 26 + 42 * hash(3 * i + 1)
    const speed = 760 + 420 * hash(3 * i + 2)
    // The hash spreads the starting heights, and the remainder sends each streak round again
    // without any state being kept between frames.
    const y = ((hash(7 * i + 5) * span + speed * t) % span) - 120
    // x moves left by `slant` for each unit of fall, the same slope the streak is drawn with, so
    // the drops travel along their own line.
    const x = hash(5 * i + 3) * (W + 300) - 60 - slant * y
    return (
      <path key={i} d={path`M${x} ${y} L${x - slant * length} ${y + length}`} strokeWidth={f1(0.9 + 1.1 * hash(i))} />
    )
  })
  return (
    <g stroke={color} opacity={f3(opacity)} strokeLinecap="round">
      {streaks}
    </g>
  )
}

type WillowTreeProps = {
  x: number
  y: number
  h?: number
  t?: number
  seed?: string
  /**
   * The thickness of the foliage from 0, bare strands, to 1. It is clamped before use.
   */
  leaf?: number
  sway?: number
  /** -1 leans the trunk the other way. */
  flip?: number
}

function WillowTree({ x, y, h = 420, t = 0, seed = "w", leaf = 1, sway = 1, flip = 1 }: WillowTreeProps) {
  // The generator is rebuilt from the seed at each render, so the tree is the same in each frame.
  // The shape depends on the order of the draws below: an added or moved call to `random` changes
  // every strand after it.
  const random = seeded(seed)
  const [top, crown, thick] = [y - h, 0.32 * h, clamp(leaf)]
  // Only the horizontal offset is mirrored by `flip`. The second argument is an absolute height,
  // not an offset from `y`.
  const at = (dx: number, dy: number) => path`${x + dx * flip} ${dy}`
  const strands = range(26).map(i => {
    // Runs from -1 at the left edge of the crown to 1 at the right, so strands fan out from the
    // middle.
    const a = 2 * (i / 25 - 0.5)
    const sx = x + a * crown * (0.8 + 0.3 * random())
    const sy = top + 0.45 * Math.abs(a) * crown + 24 * random()
    const length = h * (0.45 + 0.4 * random())
    // The phase mixes a random part with 0.3 * i, so neighbouring strands don't swing in step.
    const bend = 16 * sway * Math.sin(1.15 * t + 6 * random() + 0.3 * i)
    // The tip moves by 1.8 times the bend and the control point by 0.6, while the upper end stays
    // put. The strand thus swings from its bough.
    const end = path`${sx + 30 * a + 1.8 * bend} ${sy + length}`
    return {
      d: path`M${sx} ${sy} Q${sx + 40 * a + 0.6 * bend} ${sy + 0.4 * length} ` + end,
      width: 1.6 + 1.2 * random(),
    }
  })
  // A seed of its own keeps the twigs' draws out of the strands' sequence, so either can change
  // without reshaping the other.
  const twigs = crownTwigs(x, top, crown, `${seed}-crown`)
  const trunk = [
    `M${at(-14, y)} C${at(-20, y - 0.35 * h)} ${at(18, y - 0.55 * h)} ${at(4, top + 30)}`,
    `L${at(16, top + 34)} C${at(34, y - 0.5 * h)} ${at(4, y - 0.3 * h)} ${at(14, y)} Z`,
  ].join(" ")
  // Leaves are dashes laid over the same curves, so they sway with them. From `leaf` 0.4 to 1 a
  // strand's dash grows from 6.8 to 11 and its gap shrinks from 10.8 to 6. The flat line ends
  // override the group's round ones, which would eat into the gaps.
  return (
    <g strokeLinecap="round">
      <path d={trunk} fill="#5d5a4c" />
      {[-0.9, -0.45, 0, 0.4, 0.85].map(a => {
        const end = path`${x + 0.8 * a * crown} ${top + 4 + 26 * Math.abs(a)}`
        const d = `M${at(8, top + 60)} ${path`Q${x + 0.3 * a * crown} ${top + 10}`} ${end}`
        return <path key={a} d={d} {...pen("#5d5a4c", 5 - 2 * Math.abs(a))} />
      })}
      <path d={twigs} {...pen(WILLOW, 2)} opacity={f3(0.25 + 0.5 * thick)} />
      {strands.map(({ d, width }, i) => (
        <path key={i} d={d} {...pen(WILLOW, width)} opacity={0.75} />
      ))}
      {thick > 0 &&
        strands.map(({ d }, i) => (
          <path
            key={i}
            d={d}
            {...pen(i % 3 ? WILLOW : WILLOW_DEEP, 4.5)}
            strokeLinecap="butt"
            strokeDasharray={`${f1(4 + 7 * thick)} ${f1(14 - 8 * thick)}`}
            opacity={f3(0.8 * thick)}
          />
        ))}
      {thick > 0 && (
        <path
          d={twigs}
          {...pen(WILLOW, 6)}
          strokeLinecap="butt"
          strokeDasharray={`${f1(4 + 8 * thick)} ${f1(12 - 7 * thick)}`}
          opacity={f3(0.85 * thick)}
        />
      )}
    </g>
  )
}

/** Short twigs that arch off the boughs: without them the crown is bare, and the willow looks like a palm. */
function crownTwigs(x: number, top: number, crown: number, seed: string): string {
  const random = seeded(seed)
  return range(44)
    .map(i => {
      // From -0.9 to 0.9. With 44 twigs no index hits the exact middle, so the sign below is never
      // 0 and each twig leans to one side.
      const a = 1.8 * (i / 43 - 0.5)
      const along = 0.35 + 0.65 * random()
      // `along` places the root between the trunk side and the bough's tip, with a height that
      // roughly follows the boughs drawn in WillowTree.
      const [sx, sy] = [x + 0.85 * a * crown * along, top + 40 * (1 - along) + 26 * Math.abs(a) * along]
      const [out, drop] = [Math.sign(a) * (14 + 40 * random()), crown * (0.35 + 0.5 * random())]
      // The control point lies 16 to 28 above the root, so the twig rises first and then hangs
      // down.
      return path`M${sx} ${sy} Q${sx + 0.8 * out} ${sy - 16 - 12 * random()} ${sx + out} ${sy + drop}`
    })
    .join(" ")
}

type SproutsProps = { x0: number; x1: number; y: number; grow?: number; seed?: string; n?: number; h?: number }

function Sprouts({ x0, x1, y, grow = 1, seed = "g", n = 60, h = 26 }: SproutsProps) {
  const random = seeded(seed)
  const blades = range(n).map(i => {
    // Each blade gets its own slot of the width and a random place inside it, which avoids both
    // clumps and an even fence.
    const x = x0 + ((x1 - x0) * (i + random())) / n
    // The random delay makes blades start at different times, yet at `grow` 1 the argument is at
    // least 1, so all have reached full height by then.
    const height = h * (0.5 + 0.8 * random()) * out3(clamp(1.4 * grow - 0.4 * random()))
    const lean = 10 * (random() - 0.5)
    // The draws are made before this test, also for blades still too short to show. Otherwise the
    // others would change place as the grass grows.
    return height > 0.5 ? path`M${x} ${y} Q${x + 0.4 * lean} ${y - 0.6 * height} ${x + lean} ${y - height}` : ""
  })
  const d = blades.filter(Boolean).join(" ")
  // With no visible blade the empty string is returned, which React renders as nothing.
  return d && <path d={d} {...pen(hexMix("#c9b98a", WILLOW_DEEP, grow), 2.4)} strokeLinecap="round" />
}
// end of kit

/** A picture's size, its upper edge, and the middles of the three scrolls when all are open. */
const CW = 500
const CH = 620
const CTOP = 172
/**
 * The middles are 580 apart and a rod is 540 wide, so 40 remains between neighbours. A wider
 * picture needs wider spacing here.
 */
const CX = [380, 960, 1540]

/**
 * Computed once when the module loads, since the hills don't depend on the frame.
 */
const BACKGROUND = hillLine({ seed: "cu-bg", base: 1000, amp: 150, x0: -100, x1: 2100, freq: 1, step: 20 })

/** Three sentences, one for each scroll. */
function Customs(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  // The prefix contains the scene's seed, so two scenes on screen together during a cross-fade
  // don't pick up each other's gradients and clips.
  const k = `qu${props.seed}`
  // Without sentences the scrolls fall back to 0.4, 4.4 and 8.4 s.
  const starts = [0, 1, 2].map(i => start(i, 0.4 + 4 * i))
  const [s0, s1, s2] = starts
  // Seconds since a cue, negative before it. Dividing by a duration and easing turns this into a
  // progress value for the pictures.
  const since = (cue: string, fallback: number) => t - at(txt(props, cue), fallback)
  // Shared by the sky, the willows and the second picture, so they all turn green together.
  const green = sm((since("greenCue", s1 + 2.5) + 0.1) / 1.2)
  // The first scroll opens at 0.2 s whatever the narration does. The others start 0.35 s ahead of
  // their sentence and take 0.8 s: with a sentence at 4.4 s, from 4.05 to 4.85 s.
  const open = [t - 0.2, t - s1 + 0.35, t - s2 + 0.35].map(seconds => inOut3(seconds / 0.8))
  // Before the first sentence the search gives -1, and the maximum makes the first scroll the
  // active one. The 0.35 s matches the head start above, so the highlight moves as the next scroll
  // begins to open.
  const active = Math.max(
    0,
    starts.findLastIndex(s => t >= s - 0.35),
  )
  // Keeps the open scrolls centred. With one open the shift is 580, so it hangs at 960; with two
  // it is 290, giving 670 and 1250; with three it is 0. Doubling the progress finishes the slide
  // halfway through the unrolling and makes room early.
  const shift = ((CX[1] - CX[0]) * (2 - sm(2 * open[1]) - sm(2 * open[2]))) / 2
  const [cards, notes] = [list(props, "cards"), list(props, "notes")]
  // The elements are created for closed scrolls too, but HangingScroll returns null for those and
  // never mounts them. The walk is spread over the rest of the scene, and the floor of 2 s
  // prevents a division by zero or less when the scene ends early.
  const pictures = [
    <Tomb
      key="tomb"
      {...{ k, t }}
      sweep={clamp((t - s0 - 0.1) / 1.6)}
      flower={sm((since("flowerCue", s0 + 1.8) + 0.05) / 0.6)}
      miss={sm(since("missCue", s0 + 3) + 0.05)}
    />,
    <Outing
      key="outing"
      {...{ k, t, green }}
      walk={clamp((since("walkCue", s1 + 1.2) + 0.3) / Math.max(2, dur - s1))}
    />,
    <Kite
      key="kite"
      {...{ k, t }}
      willow={sm((since("willowCue", s2 + 0.9) + 0.05) / 0.5)}
      kite={sm((since("kiteCue", s2 + 2.2) + 0.05) / 1.6)}
    />,
  ]
  // Painted from back to front: sky, hills, willows, heading, then the scrolls. The willows keep
  // some leaves before the fields turn green, since `leaf` starts at 0.4.
  return (
    <SceneRoot opacity={edgeFade(t, dur)}>
      <Svg>
        <WriteDefs k={k} />
        <MistSky k={k} clear={0.5 * green} />
        <InkHills k={k} id="bg" pts={BACKGROUND} base={1000} color={CELADON} depth={100} opacity={0.35} />
        {/* They fill the sides while the first scrolls hang alone. */}
        <g opacity={0.5}>
          <WillowTree x={190} y={1060} h={860} t={t} seed="cu-w1" leaf={0.4 + 0.6 * green} />
          <WillowTree x={1730} y={1060} h={820} t={t} seed="cu-w2" leaf={0.4 + 0.6 * green} flip={-1} />
        </g>
        <text x={960} y={118} {...lettering(BRUSH_FONT, 62, INK)} letterSpacing={8} opacity={f3(sm((t - 0.1) / 0.4))}>
          {txt(props, "heading")}
        </text>
        {pictures.map((picture, i) => (
          <HangingScroll
            key={i}
            k={`${k}s${i}`}
            cx={CX[i] + shift}
            p={open[i]}
            active={i === active}
            card={cards[i] ?? ""}
            note={notes[i] ?? ""}
          >
            {picture}
          </HangingScroll>
        ))}
      </Svg>
    </SceneRoot>
  )
}

type HangingScrollProps = {
  /**
   * Names the clip path, so it must differ from scroll to scroll; otherwise all would be cut to
   * the height of one.
   */
  k: string
  cx: number
  /** How far it is unrolled. */
  p: number
  /**
   * Changes the frame only. The scrolls shown earlier stay open.
   */
  active: boolean
  card: string
  note: string
  children: ReactNode
}

function HangingScroll({ k, cx, p, active, card, note, children }: HangingScrollProps) {
  // A closed scroll leaves out its rods as well, so nothing hangs there before its turn.
  if (p <= 0) return null
  // The picture isn't scaled while it opens. It keeps its size, and a growing clip uncovers it
  // from the top.
  const [x0, height] = [cx - CW / 2, CH * p]
  const rod = (y: number) => <rect {...box(x0 - 20, y, CW + 40, 16, 8)} fill="#7b6a52" />
  // `pen` sets the fill to none, so the paper's own fill has to follow the spread; placed before
  // it, the paper would be transparent.
  const frame = active ? pen(WILLOW_DEEP, 3) : pen("rgba(47,61,56,.2)", 2)
  // The default third name comes to 271 at size 40, below the room of 420, so it keeps that size,
  // and its plate is drawn 311 wide.
  const cardSize = fitted(card, 40, CW - 80)
  // The clip is applied inside the translated group, so its rectangle starts at 0, 0 as the
  // pictures do. The lower rod and the note follow the current height, and both texts appear
  // during the last 30 % of the unrolling, when there is room for them.
  return (
    <g>
      {rod(CTOP - 16)}
      <rect {...box(x0 - 8, CTOP, CW + 16, height + 64)} {...frame} fill="#f3eee0" />
      <clipPath id={`${k}paper`}>
        <rect width={CW} height={f1(height)} />
      </clipPath>
      <g transform={path`translate(${x0} ${CTOP})`}>
        <g clipPath={`url(#${k}paper)`}>{children}</g>
      </g>
      {rod(CTOP + height + 56)}
      <g opacity={f3(sm((p - 0.7) / 0.3))}>
        <rect {...box(x0 + 20, CTOP + 20, textWidth(card, cardSize) + 40, 62, 8)} fill="rgba(250,251,247,.92)" />
        <text x={f1(x0 + 40)} y={CTOP + 65} {...lettering(POEM_FONT, cardSize, INK)} textAnchor="start">
          {card}
        </text>
        <text
          x={f1(cx)}
          y={f1(CTOP + height + 40)}
          {...lettering(LABEL_FONT, fitted(note, 28, CW), INK_SOFT)}
          fontWeight={600}
        >
          {note}
        </text>
      </g>
    </g>
  )
}

// The pictures are drawn from their upper left corner.

const TOMB_HILLS = hillLine({ seed: "cu-1", base: 300, amp: 120, x0: -20, x1: CW + 20, freq: 3, step: 12 })

type TombProps = { k: string; t: number; sweep: number; flower: number; miss: number }

/** A grave is swept, flowers are laid down, and the rain eases. */
function Tomb({ k, t, sweep, flower, miss }: TombProps) {
  return (
    <g>
      <rect width={CW} height={CH} fill={hexMix("#e6ebe4", "#eef2e3", miss)} />
      <InkHills k={k} id="c1h" pts={TOMB_HILLS} base={300} color={CELADON} depth={140} opacity={0.6} />
      <path d={`M0 420 Q160 360 300 390 Q420 410 ${CW} 380 V${CH} H0 Z`} fill="#cfd8bf" />
      <Pine x={70} y={430} s={1.1} />
      <Pine x={440} y={400} s={0.9} />
      <path d="M150 470 Q250 360 350 470 Z" fill="#b3a27c" />
      <path d="M170 466 Q250 378 330 466" {...pen("#9a8a66", 2)} />
      <rect {...box(226, 380, 48, 96, 6)} {...pen("#9fa29a", 2)} fill="#c9cbc3" />
      <rect {...box(212, 470, 76, 14, 3)} fill="#b9bbb3" />
      {range(12).map(i => {
        // Leaves are swept off at different times. One with a hash of 0.4 starts when `sweep` is
        // about 0.13 and is gone at 0.8; at `sweep` 1 none is left.
        const u = clamp(1.5 * sweep - 0.5 * hash(i + 21))
        const [fromX, fromY] = [170 + 170 * hash(i + 5), 440 + 40 * hash(i + 7)]
        // Each leaf flies 160 to the side it already lies nearer to, so none crosses the grave's
        // middle at 250.
        const x = fromX + (fromX < 250 ? -160 : 160) * out3(u)
        // The sine lifts the leaf by up to 50 in mid-flight, and the last term lets it land 30
        // lower than it started.
        const y = fromY - 50 * Math.sin(Math.PI * u) + 30 * u
        const place = path`translate(${x} ${y}) rotate(${180 * hash(i) + 200 * u})`
        const fill = i % 2 ? "#b59a5c" : "#9a8a5a"
        return u < 1 && <ellipse key={i} rx={9} ry={4} fill={fill} opacity={f3(0.9 * (1 - u))} transform={place} />
      })}
      {flower > 0 && <Bouquet p={flower} />}
      {miss > 0 && (
        <ellipse {...oval(250, 430, 150, 70)} fill="#fff6dc" opacity={f3(0.45 * miss)} filter={`url(#${k}soft)`} />
      )}
      <Rain t={t} amount={0.45 * (1 - 0.7 * miss)} n={70} opacity={0.35} />
    </g>
  )
}

/**
 * Scaled around the point near the trunk's foot. The tiers are painted after the trunk and hide
 * its top, each higher one narrower and darker.
 */
const Pine = ({ x, y, s }: { x: number; y: number; s: number }) => (
  <g transform={path`translate(${x} ${y}) scale(${s})`}>
    <rect x={-5} y={-30} width={10} height={40} fill="#5d5a4c" />
    {[0, 1, 2].map(j => (
      <path
        key={j}
        d={`M${-46 + 10 * j} ${-20 - 40 * j} L0 ${-80 - 40 * j} L${46 - 10 * j} ${-20 - 40 * j} Z`}
        fill={hexMix("#4f7258", "#3e5f4a", j / 2)}
      />
    ))}
  </g>
)

function Bouquet({ p }: { p: number }) {
  // The x values double as React keys below, so they must stay distinct.
  const blossoms = [
    [-12, -44],
    [0, -52],
    [12, -44],
    [-4, -34],
    [8, -36],
  ]
  // The origin lies at the foot of the stems, so scaling makes the bouquet grow up from the ground
  // instead of from its middle.
  return (
    <g transform={`translate(306 476) scale(${f3(out3(p))})`}>
      <path d={[-10, 0, 10].map(dx => `M${0.3 * dx} 0 L${dx} -40`).join(" ")} {...pen(WILLOW_DEEP, 3)} />
      {blossoms.map(([x, y]) => (
        <g key={x}>
          <circle cx={x} cy={y} r={11} {...pen("#c9c2a8", 1.5)} fill="#ffffff" />
          <circle cx={x} cy={y} r={4} fill="#efd77a" />
        </g>
      ))}
    </g>
  )
}

const OUTING_HILLS = hillLine({ seed: "cu-2", base: 300, amp: 90, x0: -20, x1: CW + 20, freq: 2.4, step: 12 })

/** Two people walk away up a path while the fields turn green. */
function Outing({ k, t, walk, green }: { k: string; t: number; walk: number; green: number }) {
  const hills = hexMix(CELADON, WILLOW, 0.5 * green)
  // Distance is eased, so the walkers seem to slow down as they recede. Halfway through the walk
  // they are already at y 402.5 and drawn at 0.606 of their size.
  const far = out3(walk)
  return (
    <g>
      <rect width={CW} height={CH} fill={hexMix("#e8ece6", "#eef5ea", green)} />
      <InkHills k={k} id="c2h" pts={OUTING_HILLS} base={300} color={hills} depth={60} opacity={0.7} />
      <rect {...box(0, 300, CW, CH - 300)} fill={hexMix("#e1dcc0", "#c6dcb0", green)} />
      <path d={`M0 360 L${CW} 340 V${CH} H0 Z`} fill={hexMix("#d9d1ac", "#a9c98c", green)} />
      <path
        d={range(9)
          .map(i => `M${250 + 8 * (i - 4)} 340 L${250 + 120 * (i - 4)} ${CH}`)
          .join(" ")}
        {...pen(hexMix("#b9ad8e", WILLOW_DEEP, green), 2)}
        opacity={0.35}
      />
      <path d={`M236 340 H264 L330 ${CH} H170 Z`} fill="#e9dfc2" />
      <Sprouts x0={10} x1={170} y={590} grow={0.2 + 0.8 * green} seed="cu-g1" n={18} h={34} />
      <Sprouts x0={330} x1={490} y={590} grow={0.2 + 0.8 * green} seed="cu-g2" n={18} h={34} />
      {green > 0 && <Meadow t={t} green={green} />}
      {walk > 0 && (
        <g
          opacity={f3(clamp(5 * walk))}
          transform={`translate(${f1(mix(250, 270, walk))} ${f1(mix(560, 380, far))}) scale(${f3(mix(1, 0.55, far))})`}
        >
          <Walker t={t} i={0} x={-26} y={0} s={1} color="#8fa8b8" />
          <Walker t={t} i={1} x={26} y={24} s={0.72} color="#e3a59c" />
        </g>
      )}
    </g>
  )
}

/** Wild flowers beside the path, and two butterflies. */
function Meadow({ t, green }: { t: number; green: number }) {
  return (
    <>
      {range(16).map(i => {
        const [x, y] = [20 + 460 * hash(i + 50), 380 + 200 * hash(i + 70)]
        // Keeps flowers off the path, which widens toward the viewer. At y 480 nothing grows
        // within 102 of the middle, while the path itself reaches about 47.
        if (Math.abs(x - 250) < 60 + 0.3 * (y - 340)) return null
        // Flowers open one after another. One whose turn hasn't come gets a radius of 0.
        const r = f1(4 * out3(1.5 * green - 0.5 * hash(i)))
        return <circle key={i} cx={f1(x)} cy={f1(y)} r={r} fill={i % 3 ? "#f4e38a" : "#ffffff"} />
      })}
      {[0, 1].map(i => {
        // The two rates differ, so the flight wanders instead of tracing a simple loop.
        const [x, y] = [140 + 220 * i + 40 * Math.sin(1.3 * t + 2 * i), 300 + 40 * i + 20 * Math.cos(1.7 * t + i)]
        // The width swings between 2 and 8.4, so a folded wing is still visible.
        const wing = 8 * Math.abs(0.8 * Math.sin(14 * t + i)) + 2
        return (
          <g key={i} fill={APRICOT_DEEP} opacity={f3(green)}>
            <ellipse {...oval(x - 7, y, wing, 6)} />
            <ellipse {...oval(x + 7, y, wing, 6)} />
          </g>
        )
      })}
    </>
  )
}

type WalkerProps = { t: number; i: number; x: number; y: number; s: number; color: string }

/** Seen from behind. */
function Walker({ t, i, x, y, s, color }: WalkerProps) {
  // The legs use the swing with opposite signs. `i` shifts the phase, so the two walkers don't
  // step in time.
  const swing = 6 * Math.sin(5 * t + i)
  // The origin is at the hips and the feet are 60 below. In Outing the smaller figure stands 24
  // lower to make up for its shorter legs: 24 + 0.72 * 60 = 67.
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`}>
      <path d={path`M-8 0 L${-8 + swing} 60 M8 0 L${8 - swing} 60`} {...pen("#4e5753", 9)} strokeLinecap="round" />
      <path d="M-24 4 Q-26 -50 -14 -66 Q0 -74 14 -66 Q26 -50 24 4 Z" fill={color} />
      <circle cy={-86} r={17} fill="#2f3532" />
    </g>
  )
}

type KiteProps = { k: string; t: number; willow: number; kite: number }

/** A willow twig on a gate, and a child whose kite rises. */
function Kite({ t, willow, kite }: KiteProps) {
  // The twig comes in from the upper right and slows down as it settles above the door. It is
  // fully opaque after a quarter of `willow`.
  const u = out3(willow)
  return (
    <g>
      <rect width={CW} height={CH} fill={hexMix("#e8ece6", "#eaf2f0", kite)} />
      <rect {...box(0, 250, 230, 350)} {...pen("#c9ccc4", 2)} fill={WALLC} />
      <rect {...box(-10, 236, 250, 18, 3)} fill={TILES} />
      <rect {...box(60, 360, 110, 240)} fill="#6b5a46" />
      <path d="M115 360 V600" {...pen("#4d4033", 2)} />
      <rect {...box(52, 350, 126, 14)} fill="#4d4033" />
      {willow > 0 && (
        <g
          opacity={f3(clamp(4 * willow))}
          transform={path`translate(${mix(260, 170, u)} ${mix(300, 350, u)}) rotate(-24)`}
        >
          <path d="M0 0 Q30 60 18 150" {...pen("#6b6a4f", 4)} />
          {range(12).map(i => {
            // The leaves sit at heights 12 to 144 along the twig, alternately on either side.
            const [y, side] = [12 + 12 * i, i % 2 ? 1 : -1]
            const x = 2 + (30 * Math.sin(y / 70) * y) / 150 + 9 * side
            const place = path`translate(${x} ${y}) rotate(${50 * side})`
            return <ellipse key={i} rx={10} ry={3.5} fill={WILLOW} transform={place} />
          })}
        </g>
      )}
      <path d={`M230 520 Q360 500 ${CW} 510 V${CH} H230 Z`} fill="#cbd9b4" />
      <g transform="translate(410 540)" strokeLinecap="round">
        <path d="M-6 0 L-10 40 M6 0 L10 40" {...pen("#4e5753", 7)} />
        <path d="M-18 2 Q-18 -40 -10 -52 Q0 -58 10 -52 Q18 -40 18 2 Z" fill="#e3a59c" />
        <path d={path`M10 -40 L30 ${-64 - 10 * kite}`} {...pen("#e3a59c", 7)} />
        <circle cy={-66} r={13} fill="#2f3532" />
      </g>
      {kite > 0 && <Swallow t={t} kite={kite} />}
    </g>
  )
}

function Swallow({ t, kite }: { t: number; kite: number }) {
  const x = mix(330, 360, kite) + 10 * Math.sin(1.3 * t)
  // Most of the climb comes early: at `kite` 0.5 the swallow is already near y 164 of the way from
  // 470 to 120. The sine adds a slow bob.
  const y = mix(470, 120, out3(kite)) + 6 * Math.sin(2.1 * t)
  // The string starts at the child's raised hand, which Kite draws at 410 + 30 and lifts by the
  // same 10 * kite. Moving the child means changing these numbers too. The control point lies 60
  // below the middle, so the string sags.
  const line = path`M440 ${472 - 10 * kite} Q${(440 + x) / 2 + 40} ${(470 + y) / 2 + 60} ${x} ${y + 20}`
  const shape =
    "M0 -30 Q12 -26 14 -14 Q44 -26 70 -8 Q40 -2 14 8 L22 34 L0 18 L-22 34 L-14 8 Q-40 -2 -70 -8 Q-44 -26 -14 -14 Q-12 -26 0 -30 Z"
  // The string stays outside the tilting group; inside it, its lower end would swing away from the
  // hand.
  return (
    <g opacity={f3(clamp(3 * kite))}>
      <path d={line} {...pen(INK_SOFT, 1.5)} />
      <g transform={path`translate(${x} ${y}) rotate(${6 * Math.sin(1.7 * t)})`}>
        <path d={shape} {...pen("#8f5e41", 2)} fill={APRICOT_DEEP} />
        <path d="M-40 -22 Q0 -32 40 -22" {...pen("#ffffff", 3)} />
        <circle cy={-14} r={6} fill="#ffffff" />
      </g>
    </g>
  )
}
