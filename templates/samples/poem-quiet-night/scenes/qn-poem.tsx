// 《静夜思》的开场、诗题与读诗：月光照进小屋，念到哪个字，田字格里就写哪个字，屋里的景跟着诗句变。
// part 选画面（hook 开场提问 / title 诗题 / poem 读诗）；moods 每行的意境；以 Cue 结尾的是旁白里的卡点词。
import type { SceneInput } from "@quenlomir/scene"

// kit ../film-kit/drawing.tsx
import { clamp } from "@quenlomir/scene"
import type { ReactNode, SVGProps } from "react"

/**
 * The unit of the coordinates below. Many are typed in to suit this size, such as the room's walls
 * and the grid's box, so a change here alone doesn't rescale the layout.
 */
const W = 1920
const H = 1080

/**
 * Eases in and out, flat at both ends: 0.25 gives 0.156 and 0.5 gives 0.5. The limits are built
 * in, so callers pass (time - start) / duration as it is, and get 0 before and 1 after.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first, then settling: 0.5 already gives 0.875. It doesn't go past 1, unlike `outBack`.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * `p` isn't limited, so a value outside 0 to 1 lands outside `a` and `b`.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
const f1 = (v: number) => Math.round(v * 10) / 10
/**
 * For slow opacities and scales, where steps of a tenth would show: `f1` turns 0.04 into 0.
 */
const f3 = (v: number) => Math.round(v * 1000) / 1000
const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** A template for path data and transforms that writes its numbers with one decimal. */
const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

/**
 * An estimate, since nothing is measured in the page: Latin characters count 0.58 of the size and
 * others 1.02. The spread counts a rare character outside the basic plane once. "只有 20 个字" at 40
 * comes to 4 × 1.02 + 4 × 0.58 = 6.4 sizes, or 256.
 */
const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.58 : 1.02), 0)

/** The attributes of an unfilled line. */
const pen = (stroke: string, strokeWidth: number, strokeOpacity?: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeOpacity, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** The whole picture: it fits itself into a frame of any size. */
function Svg({ children, opacity = 1 }: { children: ReactNode; opacity?: number }) {
  // By SVG's default the picture keeps its shape and is centred, so a frame of another shape shows
  // the `Frame` background beside it.
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ position: "absolute", inset: 0, opacity }}>
      {children}
    </svg>
  )
}

/** A scene's root. */
function Frame({ background, children }: { background: string; children: ReactNode }) {
  return <div style={{ position: "absolute", inset: 0, overflow: "hidden", background }}>{children}</div>
}

type CentredProps = Omit<SVGProps<SVGTextElement>, "x" | "y"> & { x?: number; y?: number; font: string; size: number }

/** Text centred on its point both ways. */
function Centred({ x = 0, y = 0, font, size, ...rest }: CentredProps) {
  // The caller's attributes are spread last and win over these. `x`, `y` and `size` are taken out
  // first because they need rounding.
  const type = { fontFamily: font, fontSize: f1(size), fontWeight: 700 }
  return <text x={f1(x)} y={f1(y)} textAnchor="middle" dominantBaseline="central" {...type} {...rest} />
}
// end of kit

// kit ../film-kit/timing.tsx
import type { SceneMeta, Sentence } from "@quenlomir/scene"

function defaultOf(key: string): unknown {
  // `meta` stands further down as a const. That works because this runs while rendering, after the
  // whole module has been evaluated. A parameter described by a plain string, such as `part`, has
  // no default.
  const spec = (meta as SceneMeta).params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text stays empty. */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // Anything but a string, a number included, is replaced by the default, and a missing default
  // becomes an empty text.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Without the g flag `test` keeps no position between calls, so one expression can be shared.
 */
const HAN = /\p{Script=Han}/u
/**
 * Sentences are compared after this, so different spacing doesn't break a match. Punctuation stays
 * and has to agree.
 */
const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

/**
 * Unlike `list` this doesn't go back to the default: no list means no measurements.
 */
const entriesOf = ({ params }: SceneInput, key: string): string[] =>
  Array.isArray(params[key]) ? params[key].map(String) : []

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
function measuredTable(props: SceneInput, key: string): Map<string, string> {
  const table = new Map<string, string>()
  for (const entry of entriesOf(props, key)) {
    // Cuts at the first bar, so further bars belong to the sentence. "0.42|床前明月光" is stored as
    // 床前明月光 with "0.42". Entries without a bar are passed over, and of two for the same sentence
    // the later one stays.
    const bar = entry.indexOf("|")
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of entriesOf(props, "voiceCues")) {
    const [seconds, word, ...rest] = entry.split("|")
    // `at` hands over the phrase without white space, so the entry's phrase must be written that
    // way too. Entries with another phrase or an unreadable time are skipped.
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    // The sentence must still be among the spoken ones, otherwise the search goes on with the next
    // entry. The measured time counts from the sentence's start: 1.2 in a sentence that begins at
    // 3 gives 4.2.
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    if (sentence) return sentence.start + Number(seconds)
  }
}

/** A sentence's sound goes on for about this long after its last word. */
const VOICE_TAIL = 0.35

/** In scene seconds: measured if it can be, else from word times, else estimated with `lead` seconds of silence first. */
function voiceOf(props: SceneInput, lead: number) {
  const { sentences } = props
  const leads = measuredTable(props, "voiceLeads")

  function onset(sentence: Sentence): number {
    // A sentence without an entry gives `Number(undefined)`, which is NaN, and so gets `lead`.
    const measured = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(measured) ? measured : lead)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
    // Here the first word's time goes before a measured lead. `fallback` is for a sentence that
    // doesn't exist, so a scene runs without narration too.
    return sentence ? (sentence.words?.[0]?.start ?? onset(sentence)) : fallback
  }

  const end = (i: number, fallback: number): number => sentences[i]?.end ?? fallback

  /** The first saying of a phrase. */
  function at(phrase: string | undefined, fallback: number): number {
    const wanted = norm(phrase)
    // An empty or missing phrase is no error: the caller's fallback time holds.
    if (!wanted) return fallback
    // The order is measured cue, then word time, then estimate. A phrase found in no sentence ends
    // in the fallback.
    const measured = measuredCue(props, wanted)
    if (measured !== undefined) return measured
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    // Counts whole characters before the phrase, in the text without spaces. The word wanted is
    // the first one that ends after that position, so a phrase that begins inside a word takes
    // that word's start.
    const position = [...text.slice(0, text.indexOf(wanted))].length
    const word = sentence.words?.find(one => one.index + [...one.text].length > position)
    const from = onset(sentence)
    // The estimate spreads the characters evenly over the voice. With an onset at 1, an end at
    // 5.35 and ten characters, the voice ends at 5, and a phrase after four characters comes at 1
    // + 4 × 4 / 10 = 2.6.
    return word?.start ?? from + ((sentence.end - VOICE_TAIL - from) * position) / [...text].length
  }

  // `t` is in scene seconds, as are the sentence times, so the scenes can subtract one from the
  // other.
  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, at }
}
// end of kit

// kit
import { seeded } from "@quenlomir/scene"

const MOON = "#fff1cc"
const LIGHT = "#e8eefc"
const GOLD = "#f0cf86"
const WARM = "#ffc66e"
const SILHOUETTE = "#04070e"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
const KAI = `"Kaiti SC", "STKaiti", "KaiTi", "Kaiti TC", "BiauKai", ${LAST_FONTS}`
/**
 * Other Kai faces come before the last fonts, so a system without a running hand still shows
 * brush-like writing.
 */
const XING = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`
const SEAL = `"Weibei SC", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

type Colors = { background: string; text: string; accent: string; muted: string }

/**
 * With `||` an empty colour is replaced as well, not just a missing one.
 */
const colors = ({ theme }: SceneInput): Colors => ({
  background: theme?.background || "#0e1526",
  text: theme?.text || "#f4ecd6",
  accent: theme?.accent || "#c8452f",
  muted: theme?.muted || "#9aa6bf",
})

/** An empty list stands for the default; an empty item hides one. */
function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  // Empty items keep their place in a list that isn't empty, so the item after a blank gloss still
  // belongs to its own character.
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

/**
 * Punctuation and spaces in a line get no square in the grid.
 */
const hanChars = (text: unknown) => [...String(text ?? "")].filter(character => HAN.test(character))

/** Up to four lines of up to seven characters. */
function poemLines(props: SceneInput): string[][] {
  const linesOf = (items: string[]) => {
    // Lines without a Chinese character are dropped before the count is cut to four. Moods, notes
    // and sentences are looked up by the index of the lines that remain.
    const lines = items.map(hanChars).filter(line => line.length)
    return lines.slice(0, 4).map(line => line.slice(0, 7))
  }
  const lines = linesOf(list(props, "poem"))
  // Falls back to the default poem when nothing is left, so `gridLayout` has at least one line to
  // take a maximum from. `flat` lets the default be a list or a single text.
  return lines.length ? lines : linesOf([defaultOf("poem")].flat().map(String))
}

/**
 * Replaces the first {n} only; a label without one is shown unchanged.
 */
const fill = (template: string, n: number) => template.replace("{n}", () => String(n))

/**
 * Runs from 0 to 1 and overshoots on the way: at 0.6 it gives 1 - 0.16 + 0.24 = 1.08. Up to the
 * start it gives exactly 0, so `p > 0` tells whether something has appeared.
 */
const outBack = (v: number) => 1 + 2.5 * (clamp(v) - 1) ** 3 + 1.5 * (clamp(v) - 1) ** 2

// ---- Timing ----

const VOICE_LEAD = 0.45

/** How much of a sentence's time passes before each character, and in the whole. A comma is a character and a half. */
function readingUnits(text: string, count: number): { units: number[]; total: number } {
  // For "床前明月光，疑是" the units are 0, 1, 2, 3, 4, 6.5 and 7.5, and the total is 8.5. A comma before
  // the first character adds nothing.
  const units: number[] = []
  let total = 0
  for (const character of text) {
    // `total++` hands out the time passed before this character and then adds its own.
    if (HAN.test(character)) units.push(total++)
    else if (/[，、,]/.test(character) && units.length) total += 1.5
  }
  // A text with fewer characters than the poem's line is filled up at one unit each. The total
  // isn't cut with the units, so words after the line still take their share of the sentence.
  while (units.length < count) units.push(total++)
  return { units: units.slice(0, count), total }
}

function timing(props: SceneInput) {
  // Adds the times of single characters to what `voiceOf` knows. Each scene starts here and takes
  // the functions it needs.
  const voice = voiceOf(props, VOICE_LEAD)
  const measuredChars = measuredTable(props, "voiceChars")

  /** When the first `count` characters of sentence `i` are spoken. */
  function chars(i: number, count: number, fallbackStart: number, fallbackEnd: number): number[] {
    const sentence = props.sentences[i]
    const text = norm(sentence?.text)
    const measured = measuredChars.get(text)?.split(",").map(Number) ?? []
    // A measured row counts as a whole: one unreadable number or too few of them, and the next
    // source is tried.
    if (sentence && measured.length >= count && measured.every(Number.isFinite)) {
      return measured.slice(0, count).map(seconds => sentence.start + seconds)
    }
    const words = sentence?.words?.filter(word => HAN.test(word.text)) ?? []
    // Works where each word holds one character. If words hold two, there are fewer words than
    // characters and the estimate below takes over.
    if (words.length && words.length >= count) return words.slice(0, count).map(({ start }) => start)
    const from = voice.start(i, fallbackStart)
    // At least a quarter of a second for each character, so a very short sentence doesn't press
    // the writing together.
    const to = Math.max(from + 0.25 * count, sentence ? sentence.end - VOICE_TAIL : fallbackEnd)
    const { units, total } = readingUnits(text, count)
    // Five characters without a comma, from 1 to 3.5, begin at 1, 1.5, 2, 2.5 and 3. The 1 keeps
    // the division from having a zero below it.
    return units.map(unit => from + ((to - from) * unit) / Math.max(1, total))
  }

  return { ...voice, chars }
}

// ---- Filters and ground ----

/** Fractal noise in one colour: `alpha` is a row of the colour matrix. */
function Noise(props: {
  frequency: string
  octaves: number
  seed: number
  color: number[]
  alpha: string
  result?: string
}) {
  const { frequency, octaves, seed, color, alpha, result } = props
  // The first three rows ignore the noise and set a constant colour; the fourth makes opacity out
  // of it. The row 0.18 0.18 0.18 0 -0.2 at a middling noise of 0.5 gives 0.27 - 0.2 = 0.07, and
  // darker spots vanish.
  const matrix = [...color.map(level => `0 0 0 0 ${level}`), alpha].join(" ")
  return (
    <>
      <feTurbulence type="fractalNoise" baseFrequency={frequency} numOctaves={octaves} seed={seed} />
      <feColorMatrix values={matrix} result={result} />
    </>
  )
}

/**
 * The region in shares of the drawn shape's box, so that a blur isn't cut off at its edges: 40
 * starts 40% outside and is 180% wide. `mist` needs far more height because it blurs a flat strip.
 */
const around = (x: number, y = x) => ({
  x: `${-x}%`,
  y: `${-y}%`,
  width: `${100 + 2 * x}%`,
  height: `${100 + 2 * y}%`,
})

/**
 * The names end the filter ids, and the drawings refer to them as text, so a renamed one has to be
 * renamed there as well.
 */
const BLURS = [
  { name: "bleed", blur: 10, region: around(40) },
  { name: "soft", blur: 6, region: around(60) },
  { name: "glow", blur: 22, region: around(100) },
  { name: "mist", blur: 26, region: around(50, 200) },
]
/**
 * Noise pushes the edges about by an amount set by `scale`; a higher frequency makes the wobble
 * finer. The fixed seeds keep it still from frame to frame.
 */
const ROUGH_EDGES = [
  { name: "dry", frequency: 0.05, octaves: 2, seed: 9, scale: 5, region: around(15) },
  { name: "rough", frequency: 0.035, octaves: 3, seed: 2, scale: 7, region: around(5) },
  { name: "sealRough", frequency: 0.09, octaves: 2, seed: 6, scale: 4, region: around(10) },
]

/** The filters of a scene. `k` is the scene's prefix, which begins every id in it. */
function Defs({ k }: { k: string }) {
  // `grain` puts out noise and leaves out what it is applied to. `rime` keeps its noise only where
  // the shape has paint, so the frost ends at the edge of the patch.
  return (
    <defs colorInterpolationFilters="sRGB">
      <filter id={`${k}grain`} filterUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
        <Noise
          frequency="0.8"
          octaves={2}
          seed={7}
          color={[0.75, 0.8, 0.95]}
          alpha="0.18 0.18 0.18 0 -0.2"
          result="fine"
        />
        <Noise
          frequency="0.004 0.006"
          octaves={3}
          seed={3}
          color={[0.3, 0.4, 0.7]}
          alpha="0.35 0.35 0 0 -0.3"
          result="blots"
        />
        <feMerge>
          <feMergeNode in="blots" />
          <feMergeNode in="fine" />
        </feMerge>
      </filter>
      {BLURS.map(({ name, blur, region }) => (
        <filter key={name} id={k + name} {...region}>
          <feGaussianBlur stdDeviation={blur} />
        </filter>
      ))}
      {ROUGH_EDGES.map(({ name, frequency, octaves, seed, scale, region }) => (
        <filter key={name} id={k + name} {...region}>
          <feTurbulence type="fractalNoise" baseFrequency={frequency} numOctaves={octaves} seed={seed} result="noise" />
          <feDisplacementMap in="SourceGraphic" in2="noise" scale={scale} />
        </filter>
      ))}
      <filter id={`${k}rime`} x="0%" y="0%" width="100%" height="100%">
        <Noise frequency="0.55" octaves={3} seed={13} color={[0.93, 0.96, 1]} alpha="2.4 0 0 0 -1.05" result="frost" />
        <feComposite in="frost" in2="SourceAlpha" operator="in" />
      </filter>
    </defs>
  )
}

/** Noise breaks where coordinates change their sign, so what is drawn about the origin is weathered far from it. */
const Weathered = ({ filter, children }: { filter: string; children: ReactNode }) => (
  <g transform="translate(-1000 -1000)">
    <g filter={filter}>
      <g transform="translate(1000 1000)">{children}</g>
    </g>
  </g>
)

function Backdrop({ k, c }: { k: string; c: Colors }) {
  // The second rect needs no fill: it just carries the `grain` filter, which paints noise in its
  // place.
  return (
    <>
      <linearGradient id={`${k}night`} x1={0} y1={0} x2={0} y2={1}>
        <stop offset={0} stopColor={c.background} />
        <stop offset={1} stopColor="#05080f" />
      </linearGradient>
      <rect width={W} height={H} fill={`url(#${k}night)`} />
      <rect width={W} height={H} filter={`url(#${k}grain)`} opacity={0.5} />
    </>
  )
}

/** Darkens the corners: the last thing of every scene. */
function Vignette({ k }: { k: string }) {
  // Clear up to 0.55 of the gradient's radius, then darkening to 0.55 black. It has to be painted
  // after the rest, or what follows would stand bright in the corners.
  return (
    <>
      <radialGradient id={`${k}vignette`} cx={0.5} cy={0.46} r={0.78}>
        <stop offset={0.55} stopColor="#000" stopOpacity={0} />
        <stop offset={1} stopColor="#000" stopOpacity={0.55} />
      </radialGradient>
      <rect width={W} height={H} fill={`url(#${k}vignette)`} />
    </>
  )
}

// ---- Labels ----

type ChipProps = {
  x: number
  y: number
  text: string
  size?: number
  color?: string
  font: string
  opacity?: number
  scale?: number
}

function Chip({ x, y, text, size = 34, color = GOLD, font, opacity = 1, scale = 1 }: ChipProps) {
  // An empty text draws no plate either, which is how an empty note or label hides itself.
  if (opacity <= 0 || !text) return null
  const width = textWidth(text, size) + 1.3 * size
  // The plate lies about the origin, so `scale` grows it from its middle. Its width is the
  // estimated text plus 0.65 of the size on each side. In the rect below, `fill` must follow the
  // pen, which sets it to none.
  const plate = { x: f1(-width / 2), y: f1(-0.86 * size), width: f1(width), height: f1(1.72 * size), rx: f1(size / 2) }
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(scale)})`} opacity={f3(opacity)}>
      <rect {...plate} {...pen(color, 2, 0.55)} fill="rgba(8,12,24,.78)" />
      <Centred font={font} size={size} fill={color}>
        {text}
      </Centred>
    </g>
  )
}

/** Font size and centres of a seal's characters; the right column is read first. */
function sealLayout(count: number) {
  // Three characters use the first three places, two on the right and one at the top left. An
  // empty label ends in the last case and simply uses no place.
  if (count > 2) return { size: 34, xs: [21, 21, -21, -21], ys: [-16, 24, -16, 24] }
  return count === 2 ? { size: 38, xs: [0, 0], ys: [-18, 24] } : { size: 58, xs: [0], ys: [2] }
}

type SealProps = {
  k: string
  cx: number
  cy: number
  size: number
  text: string
  color: string
  paper: string
  opacity?: number
}

function Seal({ k, cx, cy, size, text, color, paper, opacity = 1 }: SealProps) {
  if (opacity <= 0) return null
  const label = [...text].slice(0, 4)
  // Places and sizes are made for a seal 100 wide; the group's scale, `size` / 100, brings it to
  // the size wanted.
  const { size: font, xs, ys } = sealLayout(label.length)
  // Seeded by the label, so the worn specks stay where they are from frame to frame.
  const random = seeded(`seal-${label.join("")}`)
  const speck = () => ({ cx: f1(90 * random() - 45), cy: f1(90 * random() - 45), r: f1(0.6 + 1.8 * random()) })
  return (
    <g transform={`translate(${f1(cx)} ${f1(cy)}) rotate(-2) scale(${f3(size / 100)})`} opacity={f3(opacity)}>
      <Weathered filter={`url(#${k}sealRough)`}>
        <rect x={-50} y={-50} width={100} height={100} rx={6} fill={color} />
        <rect x={-43} y={-43} width={86} height={86} rx={3} {...pen(paper, 2.4)} />
        {label.map((character, i) => (
          <Centred key={i} x={xs[i]} y={ys[i]} font={SEAL} size={font} fill={paper}>
            {character}
          </Centred>
        ))}
      </Weathered>
      <g fill={paper} opacity={0.6}>
        {range(12).map(i => (
          <circle key={i} {...speck()} />
        ))}
      </g>
    </g>
  )
}

// ---- Writing ----

/** Five sweeps of a wide brush uncover any character. Ends in half sizes of the character, widths in whole ones. */
const STROKES = [
  { from: [-1.05, -0.62], to: [1.05, -0.5], width: 0.5 },
  { from: [-0.55, -1.05], to: [-0.6, 1.05], width: 0.56 },
  { from: [-1.05, 0.05], to: [1.05, 0.1], width: 0.56 },
  { from: [0.5, -1.05], to: [0.45, 1.05], width: 0.6 },
  { from: [-1.05, 0.72], to: [1.05, 0.66], width: 0.52 },
]

type BrushCharProps = {
  k: string
  /** Unique within the scene. */
  uid: string
  ch: string
  x: number
  y: number
  size: number
  start: number
  t: number
  color: string
  font?: string
  dur?: number
  opacity?: number
}

/** One character under the brush. Its wet halo fades to a trace. */
function BrushChar(props: BrushCharProps) {
  const { k, uid, ch, x, y, size, start, t, color, font = KAI, dur = 0.42, opacity = 1 } = props
  const since = t - start
  // Nothing is drawn until just before `start`, so a scene can list its characters from the
  // beginning and leave the timing to this.
  if (since < -0.02) return null
  const p = clamp(since / dur)
  // The halo grows for 0.25 seconds and from 0.35 on sinks to a quarter within 0.9. It then stays,
  // at half of that, 0.125, in opacity.
  const bleed = sm(since / 0.25) * (1 - 0.75 * sm((since - 0.35) / 0.9))
  // One element serves both the halo and the ink, so the two can't drift apart.
  const character = (
    <Centred font={font} size={size} fill={color}>
      {ch}
    </Centred>
  )
  return (
    <g transform={path`translate(${x} ${y})`} opacity={f3(opacity)}>
      {bleed > 0 && (
        <g filter={`url(#${k}bleed)`} opacity={f3(0.5 * bleed)}>
          {character}
        </g>
      )}
      {p < 1 && <Sweeps k={k} id={`${k}m${uid}`} p={p} size={size} color={color} />}
      <g mask={p < 1 ? `url(#${k}m${uid})` : undefined}>
        <Weathered filter={`url(#${k}dry)`}>{character}</Weathered>
      </g>
    </g>
  )
}

/** The mask that the sweeps have opened so far, and the ink at the tip of the brush. */
function Sweeps({ k, id, p, size, color }: { k: string; id: string; p: number; size: number; color: string }) {
  const half = size / 2
  // Sweep `i` starts at `p` = i / 5.6, and the fifth is done at 0.89, before `BrushChar` takes the
  // mask away at 1. At `p` = 0.5 two sweeps are complete, the third is at 0.99 and the last two
  // haven't begun.
  const progress = STROKES.map((_, i) => out3(5.6 * p - i))
  // When all sweeps are done this is -1 and `q` becomes 0, so the brush tip isn't drawn and
  // `STROKES` isn't read at -1.
  const active = progress.findIndex(q => q < 1)
  const q = progress[active] ?? 0
  // Twice the character's size, because the sweeps run past its edges.
  const area = { x: f1(-size), y: f1(-size), width: f1(2 * size), height: f1(2 * size) }
  return (
    <>
      <mask id={id} maskUnits="userSpaceOnUse" {...area}>
        {STROKES.map(({ from, to, width }, i) => {
          // Half sizes become coordinates here: at size 100 an end of -1.05 lies at -52.5.
          const [x1, y1, x2, y2] = [...from, ...to].map(end => f1(end * half))
          const length = Math.hypot(x2 - x1, y2 - y1)
          // One dash as long as the part already swept, then a gap longer than the line, so no
          // second dash appears. Sweeps at 0 are left out, since round ends would show a dot even
          // for a dash without length.
          const dashes = `${f1(length * progress[i])} ${f1(length + size)}`
          const line = { x1, y1, x2, y2, strokeWidth: f1(width * size), strokeDasharray: dashes }
          return progress[i] > 0 && <line key={i} {...line} stroke="#fff" strokeLinecap="round" />
        })}
      </mask>
      {q > 0 && (
        <circle
          cx={f1(half * (STROKES[active].from[0] + q * (STROKES[active].to[0] - STROKES[active].from[0])))}
          cy={f1(half * (STROKES[active].from[1] + q * (STROKES[active].to[1] - STROKES[active].from[1])))}
          r={f1(0.07 * size)}
          fill={color}
          opacity={0.55}
          filter={`url(#${k}soft)`}
        />
      )}
    </>
  )
}

type TianCellProps = { x: number; y: number; s: number; color: string; opacity?: number; glow?: number }

/** A copybook's square with dashed centre lines. */
function TianCell({ x, y, s, color, opacity = 1, glow = 0 }: TianCellProps) {
  // `x` and `y` are the square's middle. The glowing frame is 8 larger, so it stands 4 outside on
  // each side.
  const square = (side: number) => ({ x: f1(x - side / 2), y: f1(y - side / 2), width: f1(side), height: f1(side) })
  // One line across and one down. The butt ends below replace the pen's round ones, which would
  // lengthen each dash and narrow the gaps.
  const cross = path`M${x - s / 2} ${y} h${s} M${x} ${y - s / 2} v${s}`
  return (
    <g opacity={f3(opacity)}>
      {glow > 0 && (
        <rect {...square(s + 8)} rx={6} {...pen(GOLD, 2, f3(0.55 * glow))} fill={GOLD} fillOpacity={f3(0.07 * glow)} />
      )}
      <rect {...square(s)} {...pen(color, 2, 0.55)} />
      <path d={cross} {...pen(color, 1.4, 0.35)} strokeLinecap="butt" strokeDasharray="6 7" />
    </g>
  )
}

const BESIDE_THE_ROOM = { left: 1255, right: 1830, top: 110, bottom: 850 }

/** Vertical writing: the first line stands in the rightmost column. */
function gridLayout(lines: string[][], { left, right, top, bottom } = BESIDE_THE_ROOM) {
  const gap = 16
  // The longest line sets the rows, so a shorter one leaves its column open at the bottom.
  const rows = Math.max(...lines.map(line => line.length))
  const cols = lines.length
  // The largest square that fits height and width, at most 134. Four lines of five characters
  // allow 142 by height and 131.75 by width, so 131.75 is used; lines of seven come down to about
  // 99.7.
  const s = Math.min(134, (bottom - top) / rows - 6, (right - left - gap * (cols - 1)) / cols)
  // Centres the columns in the box and gives the middle of the rightmost: 1764.1 for four lines of
  // five, which puts its right edge at 1830.
  const firstX = (left + right + cols * s + gap * (cols - 1) - s) / 2
  // Each further line moves one column to the left; the characters go down with 4 between the
  // squares.
  const cell = (line: number, index: number) => [firstX - line * (s + gap), top + s / 2 + index * (s + 4)] as const
  // The lower edge of the last square, without the gap after it. The notes and the seal are placed
  // by it.
  return { s, rows, cols, cell, bottom: top + rows * (s + 4) - 4 }
}
// end of kit

// kit landscape.tsx
import { noise2d } from "@quenlomir/scene"

/** `k` has to be another for each moon of a frame. */
function MoonDisc({ k, x, y, r, glow = 0.5 }: { k: string; x: number; y: number; r: number; glow?: number }) {
  // The gradients are defined beside the circles that use them, so a moon needs no `Defs`, just
  // its own prefix: `rm` in the window and `hm` in the home circle.
  const halo = [0.25, 0.55, 1]
  const face = ["#fffbea", MOON, "#f3dfae"]
  const disc = (dx: number, dy: number, radius: number) => ({
    cx: f1(x + dx * r),
    cy: f1(y + dy * r),
    r: f1(radius * r),
  })
  return (
    <g>
      <radialGradient id={`${k}halo`}>
        {[0.5, 0.12, 0].map((opacity, i) => (
          <stop key={i} offset={halo[i]} stopColor={MOON} stopOpacity={opacity} />
        ))}
      </radialGradient>
      <radialGradient id={`${k}face`} cx={0.42} cy={0.4}>
        {face.map((color, i) => (
          <stop key={color} offset={[0, 0.8, 1][i]} stopColor={color} />
        ))}
      </radialGradient>
      <circle {...disc(0, 0, 2.6 + 2.2 * glow)} fill={`url(#${k}halo)`} opacity={f3(0.55 + 0.45 * glow)} />
      <circle {...disc(0, 0, 1)} fill={`url(#${k}face)`} />
      <g fill="#e9d5a2">
        <circle {...disc(-0.28, 0.12, 0.2)} opacity={0.35} />
        <circle {...disc(0.22, -0.25, 0.13)} opacity={0.3} />
      </g>
    </g>
  )
}

type StarsProps = { n: number; box: number[]; seed: string; frame: number; opacity?: number }

function Stars({ n, box: [x0, y0, x1, y1], seed, frame, opacity = 1 }: StarsProps) {
  // `Window` and `Title` give fixed seeds, so their stars are the same in each scene that shows
  // them.
  const random = seeded(seed)
  const star = (i: number) => {
    const place = { cx: f1(mix(x0, x1, random())), cy: f1(mix(y0, y1, random())), r: f1(1.2 + 2.4 * random()) }
    const [phase, speed] = [6.28 * random(), 1.3 + random()]
    const light = 0.5 + 0.5 * Math.sin((frame / 30) * speed + phase)
    // Rounded to tenths, so the twinkle goes in small steps from 0.5 to 1.
    return <circle key={i} {...place} opacity={f1(0.45 + 0.55 * light)} />
  }
  return (
    <g fill={LIGHT} opacity={f3(opacity)}>
      {range(n).map(star)}
    </g>
  )
}

type RidgeProps = {
  /** Each is [x, height, half of the width]. */
  peaks: number[][]
  base: number
  color: string
  opacity?: number
  seed: string
  x0?: number
  x1?: number
  filter?: string
}

function Ridge({ peaks, base, color, opacity = 1, seed, x0 = -40, x1 = 1960, filter }: RidgeProps) {
  // Seeded noise read at fixed points: the hills are the same in each frame.
  const noise = noise2d(seed)
  const heightAt = (x: number) => {
    const summits = peaks.map(([at, height, reach]) => {
      const u = Math.abs(x - at) / reach
      return u < 1 ? height * Math.cos((u * Math.PI) / 2) ** 1.3 : 0
    })
    // The first noise bends the outline by slow swells, and the second, four times as fine, adds
    // small bumps. They reach below 0 on flat ground, and the limit in `outline` cuts that off.
    return Math.max(0, ...summits) + 10 * noise(0.01 * x, 1) + 4 * noise(0.04 * x, 3)
  }
  // Where the width isn't a multiple of 10, as in the growing home circle, the last point falls
  // short of `x1` and the closing line covers the rest.
  const outline = range(Math.floor((x1 - x0) / 10) + 1).map(i => {
    const x = x0 + 10 * i
    return path`L${x} ${base - Math.max(0, heightAt(x))}`
  })
  const d = `M${outline.join(" ").slice(1)} ${path`L${x1} ${base + 400} L${x0} ${base + 400}`} Z`
  return <path d={d} fill={color} opacity={f3(opacity)} filter={filter} />
}

type HouseProps = { x: number; y: number; s?: number; lit?: number; k: string; frame?: number; smoke?: number }

/** `s` is its width; (x, y) is the middle of its ground line. */
function House({ x, y, s = 120, lit = 1, k, frame = 0, smoke = 1 }: HouseProps) {
  const t = frame / 30
  const h = 0.55 * s
  // Stays between 0.8 and 1, and both the lit window and the glow use it, so they flicker
  // together.
  const flicker = 0.9 + 0.1 * Math.sin(7.3 * t)
  const roof = [
    path`M${-0.66 * s} ${2 - h} Q${-0.4 * s} ${-h - 0.068 * s} ${-0.3 * s} ${-h - 0.34 * s}`,
    path`H${0.3 * s} Q${0.4 * s} ${-h - 0.068 * s} ${0.66 * s} ${2 - h} Z`,
  ].join(" ")
  // Negative tops count upwards from the ground. The window starts at 0.72 of the wall's height
  // and ends at 0.34.
  const wall = (left: number, top: number, width: number, height: number) => ({
    x: f1(left * s),
    y: f1(top * h),
    width: f1(width * s),
    height: f1(height * h),
  })
  return (
    <g transform={path`translate(${x} ${y})`}>
      {lit > 0 && (
        <circle
          cx={f1(0.12 * s)}
          cy={f1(-0.45 * h)}
          r={f1(0.55 * s)}
          fill={WARM}
          opacity={f3(0.22 * lit * flicker)}
          filter={`url(#${k}glow)`}
        />
      )}
      <rect {...wall(-0.5, -1, 1, 1)} fill={SILHOUETTE} />
      <path d={roof} fill={SILHOUETTE} />
      <rect {...wall(-0.02, -0.72, 0.26, 0.38)} fill={WARM} opacity={f3(lit * flicker)} />
      <rect {...wall(0.0975, -0.72, 0.025, 0.38)} fill={SILHOUETTE} />
      <rect {...wall(-0.36, -0.62, 0.16, 0.62)} fill="#0b0f19" />
      {smoke > 0 && <Smoke k={k} t={t} s={s} chimney={-h - 0.34 * s} strength={smoke} />}
    </g>
  )
}

type SmokeProps = { k: string; t: number; s: number; chimney: number; strength: number }

function Smoke({ k, t, s, chimney, strength }: SmokeProps) {
  return (
    <g fill={LIGHT} filter={`url(#${k}soft)`}>
      {range(3).map(i => {
        // The remainder keeps `q` below 1, and position, size and opacity follow from it alone, so
        // a puff needs no memory of earlier frames.
        const q = (0.25 * t + i / 3) % 1
        const place = { cx: f1(s * (0.06 * Math.sin(5 * q + i) - 0.25)), cy: f1(chimney - 0.7 * s * q) }
        return <circle key={i} {...place} r={f1(s * (0.04 + 0.08 * q))} opacity={f1(0.22 * (1 - q) * strength)} />
      })}
    </g>
  )
}

function Tree({ x, y, s = 90, seed = "tree" }: { x: number; y: number; s?: number; seed?: string }) {
  // Without a seed of their own, two trees have the same crown.
  const random = seeded(seed)
  const foliage = () => ({
    cx: f1((random() - 0.5) * 0.7 * s),
    cy: f1(-s * (0.55 + 0.4 * random())),
    rx: f1(s * (0.18 + 0.12 * random())),
    ry: f1(s * (0.13 + 0.08 * random())),
  })
  return (
    <g transform={path`translate(${x} ${y})`} fill={SILHOUETTE}>
      <path d={path`M-4 0 L-2 ${-0.55 * s} H3 L5 0 Z`} />
      {range(7).map(i => (
        <ellipse key={i} {...foliage()} />
      ))}
    </g>
  )
}
// end of kit

// kit room.tsx
/** `head` runs from -1, looking up, to 1, bowed; the others from 0 to 1. */
type Mood = { light: number; frost: number; moonUp: number; head: number; home: number; zoom: number }

const MOODS: Record<string, Mood> = {
  night: { light: 0.3, frost: 0, moonUp: 0, head: 0.1, home: 0, zoom: 0 },
  moonlight: { light: 1, frost: 0, moonUp: 0.1, head: 0.35, home: 0, zoom: 0.25 },
  frost: { light: 1, frost: 1, moonUp: 0.15, head: 0.55, home: 0, zoom: 0.45 },
  moon: { light: 0.85, frost: 0.3, moonUp: 1, head: -1, home: 0, zoom: 1 },
  home: { light: 0.7, frost: 0.15, moonUp: 0.85, head: 1, home: 1, zoom: 0.35 },
}

/**
 * The names come from the scene's `moods` parameter, so a misspelt one has to end somewhere: it
 * shows the quiet room.
 */
const mood = (name: string | undefined): Mood => (Object.hasOwn(MOODS, name ?? "") ? MOODS[name!] : MOODS.night)

/**
 * `Poem` feeds one blend into the next, so the result must again be a whole `Mood`.
 */
const blend = (a: Mood, b: Mood, p: number): Mood => ({
  light: mix(a.light, b.light, p),
  frost: mix(a.frost, b.frost, p),
  moonUp: mix(a.moonUp, b.moonUp, p),
  head: mix(a.head, b.head, p),
  home: mix(a.home, b.home, p),
  zoom: mix(a.zoom, b.zoom, p),
})

/**
 * The zoom of `Room` and the beam under the sill are set to suit this opening, though they hold
 * numbers of their own.
 */
const WIN = { left: 640, right: 1060, top: 120, bottom: 520 }
const PATCH = "M600 728 H1085 L1012 892 H468 Z"

/** A point of the moonlit floor: `u` from left to right, `v` from the wall towards us. */
const patchAt = (u: number, v: number) => [mix(mix(600, 1085, u), mix(468, 1012, u), v), mix(728, 892, v)] as const

type FadeProps = { id: string; colors: [string, string]; opacities?: [number, number] }

const Fade = ({ id, colors, opacities }: FadeProps) => (
  <linearGradient id={id} x1={0} y1={0} x2={0} y2={1}>
    <stop offset={0} stopColor={colors[0]} stopOpacity={opacities?.[0]} />
    <stop offset={1} stopColor={colors[1]} stopOpacity={opacities?.[1]} />
  </linearGradient>
)

/** Fills the whole frame: there is no ground to draw under it. */
type RoomProps = { k: string; mood: Mood; frame: number; shift?: number }

function Room({ k, mood: now, frame, shift = 0 }: RoomProps) {
  // A mood's zoom of 1 makes the room 1.06 times as large, 0.25 makes it 1.015. `Hook` starts with
  // a shift of 415, which puts the window's middle at 1265.
  const zoom = f3(1 + 0.06 * now.zoom)
  // Passed on to `Moonlight`, so the beam weakens along with the window it comes from.
  const dimmed = 1 - 0.35 * now.home
  return (
    <g transform={`translate(${f1(shift)} 0) translate(850 400) scale(${zoom}) translate(-850 -400)`}>
      <Walls k={k} />
      <Haze k={k} light={now.light} />
      <g opacity={f3(dimmed)}>
        <Window k={k} mood={now} frame={frame} />
      </g>
      <Moonlight k={k} light={now.light} dimmed={dimmed} t={frame / 30} />
      {now.frost > 0 && <Frost k={k} frost={now.frost} t={frame / 30} />}
      <Couch light={now.light} />
      <Figure head={now.head} rim={0.4 + 0.6 * now.light} />
      <HomeCircle k={k} p={now.home} frame={frame} />
    </g>
  )
}

/**
 * The horizon is at 640. Even with a shift of 415 the left edge stays at about -285, outside the
 * picture.
 */
const Walls = ({ k }: { k: string }) => (
  <>
    <Fade id={`${k}wall`} colors={["#0d1426", "#151f38"]} />
    <Fade id={`${k}floor`} colors={["#0f1729", "#060a13"]} />
    <rect x={-700} y={-60} width={2820} height={760} fill={`url(#${k}wall)`} />
    <rect x={-700} y={640} width={2820} height={500} fill={`url(#${k}floor)`} />
    <path d="M-700 640 H2120" {...pen("#1d2a47", 3)} />
    <path
      d={range(10)
        .map(i => path`M${260 * i - 200} 1080 L${300 + 130 * i} 640`)
        .join(" ")}
      {...pen("#121b30", 2, 0.7)}
    />
  </>
)

/** Moonlight on the wall behind the figure, which would be lost on it. */
const Haze = ({ k, light }: { k: string; light: number }) => (
  <>
    <radialGradient id={`${k}haze`}>
      {[0.34, 0.2, 0].map((opacity, i) => (
        <stop key={i} offset={i / 2} stopColor="#8fa6d8" stopOpacity={opacity} />
      ))}
    </radialGradient>
    <ellipse cx={400} cy={560} rx={640} ry={500} fill={`url(#${k}haze)`} opacity={f3(0.6 + 0.4 * light)} />
  </>
)

function Window({ k, mood: { moonUp, light }, frame }: { k: string; mood: Mood; frame: number }) {
  // `home` has a `moonUp` of 0.85, which is 0.94 once eased, so the moon stays almost where the
  // `moon` mood put it.
  const u = sm(moonUp)
  const { left, right, top, bottom } = WIN
  const [width, height] = [right - left, bottom - top]
  const thirds = [1 / 3, 2 / 3]
  const bars = thirds.map(
    part => path`M${left + part * width} ${top} V${bottom} M${left} ${top + part * height} H${right}`,
  )
  // Peaks as `Ridge` takes them: x, height, half width. The middle one rises about 110 above 526,
  // so the moon's lowest place, 352, is still above the hills.
  const hill = [
    [700, 70, 160],
    [930, 110, 200],
    [1080, 60, 120],
  ]
  return (
    <>
      <Fade id={`${k}winsky`} colors={["#172443", "#2c3f68"]} />
      <clipPath id={`${k}win`}>
        <rect x={left} y={top} width={width} height={height} />
      </clipPath>
      <g clipPath={`url(#${k}win)`}>
        <rect x={left} y={top} width={width} height={height} fill={`url(#${k}winsky)`} />
        <Stars n={22} box={[640, 120, 1060, 460]} seed="winstars" frame={frame} opacity={0.8 - 0.4 * u} />
        <MoonDisc k={`${k}rm`} x={mix(915, 820, u)} y={mix(352, 250, u)} r={mix(42, 68, u)} glow={0.35 + 0.65 * u} />
        <Ridge peaks={hill} base={526} color="#0a1122" seed="winhill" x0={620} x1={1080} />
      </g>
      <rect
        x={left - 14}
        y={top - 14}
        width={width + 28}
        height={height + 28}
        fill="none"
        stroke="#04070d"
        strokeWidth={26}
      />
      <path d={bars.join(" ")} {...pen("#04070d", 8)} />
      <rect x={600} y={534} width={500} height={16} fill="#04070d" />
      <rect x={600} y={534} width={500} height={3} fill={MOON} opacity={f3(0.25 * light)} />
    </>
  )
}

function Moonlight({ k, light, dimmed, t }: { k: string; light: number; dimmed: number; t: number }) {
  const line = (u1: number, v1: number, u2: number, v2: number) => {
    const [[x1, y1], [x2, y2]] = [patchAt(u1, v1), patchAt(u2, v2)]
    return path`M${x1} ${y1} L${x2} ${y2}`
  }
  // These must remain the thirds used for the window's bars, or the shadow no longer matches the
  // window.
  const shadows = [1 / 3, 2 / 3].flatMap(part => [line(part, 0, part, 1), line(0, part, 1, part)])
  return (
    <>
      <Fade id={`${k}beam`} colors={[LIGHT, LIGHT]} opacities={[0.16, 0.04]} />
      <path d="M646 550 H1054 L1085 728 H600 Z" fill={`url(#${k}beam)`} opacity={f3(light * dimmed)} />
      <path d={PATCH} fill={LIGHT} opacity={f3(0.08 + 0.2 * light)} filter={`url(#${k}soft)`} />
      <path d={PATCH} fill={LIGHT} opacity={f3(0.04 + 0.1 * light)} />
      <path d={shadows.join(" ")} {...pen("#0a1020", 7, f3(0.55 * light))} />
      {light > 0.4 && <Dust t={t} opacity={(0.4 * (light - 0.4)) / 0.6} />}
    </>
  )
}

function Dust({ t, opacity }: { t: number; opacity: number }) {
  // Three draws for each mote; `phase` also sets its sway and its size, from 1.3 to 2.9.
  const random = seeded("motes")
  const mote = (i: number) => {
    const [phase, place, speed] = [random(), random(), random()]
    const y = 560 + ((t * (8 + 10 * speed) + 200 * phase) % 190)
    const x = mix(680, 1020, place) - 0.15 * (y - 520) + 8 * Math.sin(0.7 * t + 9 * phase)
    return <circle key={i} cx={f1(x)} cy={f1(y)} r={f1(1.3 + 1.6 * phase)} />
  }
  return (
    <g fill={LIGHT} opacity={f3(opacity)}>
      {range(16).map(mote)}
    </g>
  )
}

const CRYSTAL = "M0 -10 L1.6 -1.6 L10 0 L1.6 1.6 L0 10 L-1.6 1.6 L-10 0 L-1.6 -1.6 Z"

function Frost({ k, frost, t }: { k: string; frost: number; t: number }) {
  const random = seeded("frost")
  const crystal = (i: number) => {
    const [x, y] = patchAt(0.04 + 0.92 * random(), 0.06 + 0.88 * random())
    const [size, phase, delay] = [4 + 9 * random(), 6.28 * random(), random()]
    // In the `moon` mood, `frost` 0.3 leaves crystals with a delay above 0.6 at no size, so the
    // floor clears unevenly while the whole layer fades.
    const scale = f1((sm(2 * frost - delay) * size) / 10)
    const glint = (0.5 + 0.5 * Math.sin(t * (2 + 2 * delay) + phase)) ** 3
    return (
      <path
        key={i}
        d={CRYSTAL}
        transform={path`translate(${x} ${y}) scale(${scale})`}
        opacity={f1(0.35 + 0.65 * glint)}
      />
    )
  }
  return (
    <g fill="#fff" opacity={f3(frost)}>
      <path d={PATCH} filter={`url(#${k}rime)`} opacity={0.55} />
      {range(46).map(crystal)}
    </g>
  )
}

const Couch = ({ light }: { light: number }) => (
  <>
    <rect x={70} y={692} width={460} height={20} fill="#070b15" />
    <rect x={70} y={692} width={460} height={2.5} fill={MOON} opacity={f3(0.18 + 0.2 * light)} />
    <path d="M84 712 H516 V752 H84 Z M92 752 h20 v58 h-20 Z M488 752 h20 v58 h-20 Z" fill="#050811" />
    <path d="M86 692 V678 Q88 662 106 662 H172 Q190 664 190 680 V692 Z" fill="#0a1020" />
  </>
)

const BODY = [
  "M-46 6 C-66 -34 -66 -104 -42 -136 C-28 -154 14 -158 30 -150",
  "C42 -122 42 -82 38 -48 C74 -50 122 -38 140 -4 C147 24 142 62 138 94",
  "C152 96 164 100 164 110 L164 112 H106 C104 78 100 48 92 24 C50 30 -10 26 -46 6 Z",
].join(" ")
/**
 * Drawn over the body as a line without a fill; `rim` sets how strongly it shows.
 */
const FRONT = "M30 -150 C42 -122 42 -82 38 -48 C74 -50 122 -38 140 -4 C147 24 142 62 136 96"
const SLEEVE =
  "M-14 -140 C14 -146 30 -126 36 -100 C48 -70 84 -44 122 -30 L120 -14 C92 -14 76 -8 56 -4 C22 -28 -22 -80 -14 -140 Z"
const PROFILE = [
  "M-20 -158 C-26 -176 -26 -208 -2 -217 C16 -221 31 -215 33 -202 L33 -194 L40 -184 L34 -180 L35 -173 L32 -169",
  "C33 -160 28 -153 16 -152 L14 -142 H-12 Z",
].join(" ")
const CAP = "M-24 -200 C-28 -226 -12 -236 8 -236 C26 -236 34 -224 34 -208 C16 -212 -4 -210 -24 -196 Z"

/** Seated, facing the window. */
function Figure({ head, rim }: { head: number; rim: number }) {
  // Sleeve and body stay still; the face, the cap, its ribbons and the beard turn together.
  const turn = head * (head < 0 ? 28 : 30)
  return (
    <g transform="translate(330 692) scale(1.25)">
      <path d={BODY} fill={SILHOUETTE} />
      <path d={SLEEVE} fill="#070b16" />
      {rim > 0 && <path d={FRONT} {...pen(MOON, 2.4, f3(0.55 * rim))} />}
      <g transform={path`rotate(${turn} 0 -150)`}>
        <path d={PROFILE} fill={SILHOUETTE} />
        <path d={CAP} fill={SILHOUETTE} />
        <path d="M-22 -206 C-40 -206 -60 -196 -78 -176 M-22 -200 C-36 -196 -46 -182 -52 -164" {...pen(SILHOUETTE, 6)} />
        <path d="M24 -164 Q27 -146 22 -128" {...pen(SILHOUETTE, 3)} />
        {rim > 0 && (
          <path d="M30 -218 Q35 -208 33 -194 L40 -184 L34 -180 L35 -170" {...pen(MOON, 2.2, f3(0.6 * rim))} />
        )}
      </g>
    </g>
  )
}

/** The distant home, in a circle above the figure. */
function HomeCircle({ k, p, frame }: { k: string; p: number; frame: number }) {
  // Without this the circle's glow, clip and hills would be in the picture during all the other
  // lines.
  if (p <= 0) return null
  // At `p` = 0.5 the radius is 158.1 + 27.9 × 0.875, about 182.5, so most of the growth comes
  // early.
  const [x, y, r] = [470, 250, 186 * (0.85 + 0.15 * out3(p))]
  const span = { x0: f1(x - r), x1: f1(x + r) }
  const hills = [
    {
      seed: "hc1",
      base: 290,
      color: "#2c3b5e",
      peaks: [
        [350, 90, 130],
        [510, 120, 150],
        [640, 70, 110],
      ],
    },
    {
      seed: "hc2",
      base: 340,
      color: "#1a253f",
      peaks: [
        [410, 60, 140],
        [590, 50, 120],
      ],
    },
    {
      seed: "hc3",
      base: 420,
      color: SILHOUETTE,
      peaks: [
        [320, 26, 90],
        [610, 30, 120],
      ],
    },
  ]
  // Clip, rim and halo share this circle. The halo gives its larger radius after the spread, which
  // is what makes it count. The house's window stays dark until `p` = 0.3 and is full at 0.8.
  const disc = { cx: x, cy: y, r: f1(r) }
  return (
    <g opacity={f3(sm(p))}>
      <circle {...disc} r={f1(r + 26)} fill={LIGHT} opacity={0.12} filter={`url(#${k}glow)`} />
      <radialGradient id={`${k}homeSky`} cx={0.5} cy={0.3}>
        <stop offset={0} stopColor="#3a4d77" />
        <stop offset={1} stopColor="#151e35" />
      </radialGradient>
      <clipPath id={`${k}homeClip`}>
        <circle {...disc} />
      </clipPath>
      <g clipPath={`url(#${k}homeClip)`}>
        <rect x={f1(x - r)} y={f1(y - r)} width={f1(2 * r)} height={f1(2 * r)} fill={`url(#${k}homeSky)`} />
        <MoonDisc k={`${k}hm`} x={562} y={158} r={22} glow={0.3} />
        {hills.slice(0, 2).map(hill => (
          <Ridge key={hill.seed} {...hill} {...span} />
        ))}
        <path d={path`M${x - r} 378 Q430 350 ${x + r} 390`} {...pen(LIGHT, 5, 0.35)} />
        <Ridge {...hills[2]} {...span} />
        <House x={440} y={362} s={108} lit={sm((p - 0.3) / 0.5)} k={k} frame={frame} />
        <Tree x={540} y={368} s={92} seed="hometree" />
      </g>
      <circle {...disc} {...pen(LIGHT, 3, 0.4)} filter={`url(#${k}dry)`} />
      {range(3).map(i => {
        const place = { cx: 372 + 16 * i, cy: 442 - 13 * i, r: 4 + 2.5 * i }
        return <circle key={i} {...place} fill={LIGHT} opacity={f3(0.5 * sm(3 * p - 0.4 * i))} />
      })}
    </g>
  )
}
// end of kit

export const meta = {
  title: "静夜思 · 开场、诗题与读诗",
  params: {
    part: "用法：hook 开场提问 / title 诗题 / poem 读诗（改画面请改代码）",
    voiceLeads: {
      label: "开口补偿（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本实测：“秒|句子原文”；改了旁白自动失效",
    },
    voiceCues: {
      label: "卡点时间（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本实测：“句内秒|卡点词|句子原文”；改了旁白自动失效",
    },
    voiceChars: {
      label: "逐字时间（自动测量）",
      type: "list",
      default: [],
      help: "制作脚本实测：“秒,秒,…|句子原文”；改了旁白自动失效",
    },
    poem: {
      label: "诗句（每行一项）",
      type: "list",
      default: ["床前明月光", "疑是地上霜", "举头望明月", "低头思故乡"],
      min: 2,
      max: 4,
      maxLength: 7,
      help: "五言或七言；hook、poem、meaning 三幕要一致",
    },
    era: { label: "开场时间标签", type: "text", default: "一千多年前", maxLength: 10 },
    question: {
      label: "开场问题（每行一项）",
      type: "list",
      default: ["他在", "想什么？"],
      min: 1,
      max: 2,
      maxLength: 6,
    },
    questionCue: { label: "问题出现的卡点词", type: "text", default: "想什么", maxLength: 8 },
    countCue: { label: "田字格出现的卡点词", type: "text", default: "二十个字", maxLength: 8 },
    countLabel: {
      label: "字数标签",
      type: "text",
      default: "只有 {n} 个字",
      maxLength: 12,
      help: "{n} 换成诗的总字数",
    },
    title: { label: "诗题", type: "text", default: "静夜思", maxLength: 5 },
    dynasty: { label: "朝代", type: "text", default: "唐", maxLength: 2 },
    author: { label: "作者", type: "text", default: "李白", maxLength: 4 },
    titleGloss: {
      label: "诗题字义（每字一项）",
      type: "list",
      default: ["安静", "夜晚", "思念"],
      max: 5,
      maxLength: 4,
      help: "写在诗题每个字下面；留空的字不写",
    },
    titleCues: { label: "字义的卡点词", type: "list", default: ["安静", "夜晚", "思念"], max: 5, maxLength: 6 },
    moods: {
      label: "每行的意境",
      type: "list",
      default: ["moonlight", "frost", "moon", "home"],
      max: 4,
      help: "moonlight 月光满地 / frost 地上如霜 / moon 抬头望月 / home 低头思乡 / night 静夜小屋",
    },
    notes: {
      label: "每行的小注释",
      type: "list",
      default: ["明月光：月亮的光", "疑：好像，以为", "举头：抬起头", "思：想念　故乡：老家"],
      max: 4,
      maxLength: 14,
      help: "这一行念完后出现在田字格下方",
    },
  },
}

export default function QnPoem(props: SceneInput) {
  // A `part` that is neither `title` nor `poem` shows the opening.
  if (props.params.part === "title") return <Title {...props} />
  return props.params.part === "poem" ? <Poem {...props} /> : <Hook {...props} />
}

/** Two sentences: what is he thinking of, and how few characters tell it. */
function Hook(props: SceneInput) {
  const { t, start, at } = timing(props)
  const c = colors(props)
  // Begins every id of the scene. The seed in it keeps two scenes with different seeds apart when
  // they are on one page.
  const k = `qh${props.seed}`
  // Each fallback builds on the time before it, so with no narration the order still holds: 0.5,
  // then 5.5 for the second sentence, with the question at 2.9 and the grid at 6.7.
  const s0 = start(0, 0.5)
  const s1 = start(1, s0 + 5)
  const questionT = at(txt(props, "questionCue"), s0 + 2.4)
  const gridT = at(txt(props, "countCue"), s1 + 1.2)
  const lines = poemLines(props)
  // Starts at 300 to leave room for the question, whose rows move up to 130 and 216. For four
  // lines of five characters the squares are 98 and the grid ends at 806.
  const grid = gridLayout(lines, { left: 1265, right: 1825, top: 300, bottom: 820 })
  // Light and zoom alone differ from `night`, so the figure and the moon hold still while the room
  // brightens.
  const brighter = { ...MOODS.night, light: 0.55, zoom: 0.3 }
  // The characters that get a square are counted, so four lines of five give "只有 20 个字".
  const label = fill(txt(props, "countLabel"), lines.flat().length)
  return (
    <Frame background="#000">
      <Svg opacity={sm(t / 0.8)}>
        <Defs k={k} />
        <Room
          k={k}
          mood={blend(MOODS.night, brighter, sm((t - s0) / 4))}
          frame={props.frame}
          shift={415 * (1 - sm((t - questionT + 0.5) / 1.1))}
        />
        <Chip
          x={250}
          y={112}
          text={txt(props, "era")}
          size={36}
          color={c.text}
          font={props.fonts.text}
          opacity={out3((t - s0 + 0.1) / 0.5)}
        />
        <Question k={k} rows={list(props, "question")} t={t} start={questionT} lift={sm((t - s1 + 0.2) / 0.8)} c={c} />
        {lines.flatMap((line, row) =>
          line.map((_, i) => {
            // The squares pop up 0.05 seconds apart in reading order, the last of twenty 0.95
            // after the first.
            const p = outBack((t - gridT - 0.05 * (row * line.length + i)) / 0.35)
            const [x, y] = grid.cell(row, i)
            // The upper limit, 1.2, is above the 1.08 that `outBack` reaches, so the overshoot
            // remains. The square is drawn at the origin of this group and so grows from its
            // middle.
            const about = path`translate(${x} ${y}) scale(${clamp(p, 0, 1.2)})`
            return (
              p > 0 && (
                <g key={`${row}-${i}`} transform={about}>
                  <TianCell x={0} y={0} s={grid.s} color={c.text} opacity={0.9} />
                </g>
              )
            )
          }),
        )}
        <Chip
          x={1545}
          y={grid.bottom + 62}
          text={label}
          size={40}
          font={props.fonts.text}
          opacity={out3((t - gridT - 0.5) / 0.5)}
        />
        <Vignette k={k} />
      </Svg>
    </Frame>
  )
}

type QuestionProps = { k: string; rows: string[]; t: number; start: number; lift: number; c: Colors }

/** Written large beside the room; `lift` takes it out of the grid's way. */
function Question({ k, rows, t, start, lift, c }: QuestionProps) {
  // Size, spacing and height all follow `lift`, so the rows shrink and rise as one piece.
  const size = mix(112, 70, lift)
  // A second row starts 0.26 seconds after the first, whatever the first one's length, so with two
  // characters above, the writing runs on evenly. The spread also makes `all.length` a count of
  // whole characters, which centres each row on 1545.
  return rows.flatMap((row, r) =>
    [...row].map((ch, i, all) => (
      <BrushChar
        key={`${r}-${i}`}
        k={k}
        uid={`q${r}-${i}`}
        ch={ch}
        x={1545 + (i - (all.length - 1) / 2) * 1.02 * size}
        y={mix(380 + 140 * r, 130 + 86 * r, lift)}
        size={size}
        start={start - 0.1 + 0.13 * (2 * r + i)}
        t={t}
        color={c.text}
        font={XING}
      />
    )),
  )
}

const TITLE_Y = 480

/** One sentence: the title, then what its characters mean. */
function Title(props: SceneInput) {
  const { t, dur, start, at } = timing(props)
  const c = colors(props)
  const k = `qt${props.seed}`
  const title = [...txt(props, "title")].slice(0, 5)
  // Three characters take the full 285; five would be too wide and get 230. The 1 covers an empty
  // title.
  const size = Math.min(285, 1150 / Math.max(1, title.length))
  // Centred on 960 at 1.18 sizes apart: three characters stand at about 624, 960 and 1296.
  const xOf = (i: number) => 960 + (i - (title.length - 1) / 2) * 1.18 * size
  const s0 = start(0, 0.5)
  // The title is its own cue. If it isn't spoken, writing begins 0.9 seconds after the voice.
  const titleT = at(txt(props, "title"), s0 + 0.9)
  // Both lists go by the character's index. A gloss without a cue takes its fallback time, 1.4
  // seconds after the title plus 1.1 for each character before it.
  const [glosses, cues] = [list(props, "titleGloss"), list(props, "titleCues")]
  const byline = `${txt(props, "dynasty")} · ${txt(props, "author")}`
  return (
    <Frame background={c.background}>
      <Svg>
        <Defs k={k} />
        <Backdrop k={k} c={c} />
        <Stars n={70} box={[0, 0, 1920, 560]} seed="tstars" frame={props.frame} opacity={0.7} />
        <MoonDisc k={`${k}m`} x={1560} y={210 - (8 * t) / dur} r={58} glow={0.6} />
        <Hills k={k} />
        <Centred
          x={960}
          y={235}
          font={KAI}
          size={50}
          fill={c.muted}
          letterSpacing="0.3em"
          opacity={f3(out3((t - s0 + 0.1) / 0.5))}
        >
          {byline}
        </Centred>
        {title.map((ch, i) => {
          // A faint blurred shape of each character waits on the page and fades as its turn comes.
          // The brush starts 0.15 seconds earlier, so the place isn't empty in between.
          const fading = 1 - sm((t - titleT - 0.3 * i) / 0.4)
          const begin = titleT - 0.15 + 0.3 * i
          // The index in `uid` gives each character a mask of its own; with a shared one they
          // would be uncovered by the wrong sweeps.
          const brush = { k, uid: `t${i}`, ch, x: xOf(i), y: TITLE_Y, size, start: begin, t, color: c.text, font: XING }
          return (
            <g key={i}>
              <g filter={`url(#${k}bleed)`} opacity={f3(0.1 * sm(t / 0.6) * fading)}>
                <Centred x={xOf(i)} y={TITLE_Y} font={XING} size={size} fill={c.text}>
                  {ch}
                </Centred>
              </g>
              <BrushChar {...brush} dur={0.6} />
              {glosses[i] && (
                <Gloss
                  x={xOf(i)}
                  y={TITLE_Y + 0.56 * size}
                  text={glosses[i]}
                  p={outBack((t - at(cues[i], titleT + 1.4 + 1.1 * i) + 0.05) / 0.4)}
                  font={props.fonts.text}
                />
              )}
            </g>
          )
        })}
        <Seal
          k={k}
          cx={xOf(title.length - 1) + 0.78 * size}
          cy={TITLE_Y + 0.26 * size}
          size={78}
          text={txt(props, "author")}
          color={c.accent}
          paper={c.text}
          opacity={sm((t - titleT - 0.3 * title.length - 0.4) / 0.3)}
        />
        <Vignette k={k} />
      </Svg>
    </Frame>
  )
}

// biome-ignore format: a table
const FAR_HILLS = [[240, 210, 340], [760, 140, 300], [1300, 190, 320], [1800, 240, 330]]
// biome-ignore format: a table
const NEAR_HILLS = [[90, 190, 260], [520, 90, 260], [1500, 110, 300], [1900, 200, 260]]

/**
 * Painted from far to near: the strip of mist lies over the far hills, and the dark near ones
 * cover its lower part. `Defs` with the same `k` supplies both filters.
 */
const Hills = ({ k }: { k: string }) => (
  <>
    <Ridge peaks={FAR_HILLS} base={930} color="#1a2440" opacity={0.85} seed="t1" filter={`url(#${k}rough)`} />
    <rect y={760} width={W} height={120} fill={LIGHT} opacity={0.05} filter={`url(#${k}mist)`} />
    <Ridge peaks={NEAR_HILLS} base={1010} color={SILHOUETTE} seed="t2" filter={`url(#${k}rough)`} />
  </>
)

function Gloss({ x, y, text, p, font }: { x: number; y: number; text: string; p: number; font: string }) {
  // `p` comes from `outBack` and reaches 1.08. Opacity and line are held at 1, while the chip may
  // overshoot. The line ends 40 below `y` and the chip's top is at about 46, so they don't touch.
  if (p <= 0) return null
  return (
    <g opacity={f3(clamp(p))}>
      <path d={path`M${x} ${y} v${40 * clamp(p)}`} {...pen(GOLD, 3, 0.6)} />
      <Chip x={x} y={y + 86} text={text} size={46} font={font} scale={clamp(p, 0, 1.15)} />
    </g>
  )
}

/** One sentence for each line of the poem. */
function Poem(props: SceneInput) {
  const { t, start, end, chars } = timing(props)
  const c = colors(props)
  const k = `qp${props.seed}`
  const lines = poemLines(props)
  const last = lines.length - 1
  // Sentence `i` belongs to line `i`. Where one is missing, the lines come 3.6 seconds apart.
  const onsets = lines.map((_, i) => start(i, 0.6 + 3.6 * i))
  // A line becomes active 0.25 seconds before its voice. Before the first it is -1, and then all
  // the squares are faint, since no row is at or below it.
  const active = onsets.findLastIndex(onset => t >= onset - 0.25)
  // The seal comes 0.3 seconds after the last sentence, or 2.8 after the last line's onset if
  // there is no such sentence.
  const sealT = end(last, onsets[last] + 2.5) + 0.3
  const grid = gridLayout(lines)
  const moods = list(props, "moods")
  // Starts from `night` and blends in the lines' moods one after another. A line still to come has
  // weight 0 and changes nothing; one fully in has weight 1 and replaces what came before. Half a
  // second after an onset the weight is 0.65 / 1.3, exactly half. Nothing is kept between frames,
  // so any frame can be drawn alone.
  const now = onsets.reduce((from, onset, i) => blend(from, mood(moods[i]), sm((t - onset + 0.15) / 1.3)), MOODS.night)
  // Rises from the moment the line becomes active; the last line's glow fades when the seal
  // appears. While `active` is -1 no row equals it, so this value reaches no square.
  const glow = sm((t - onsets[active] + 0.25) / 0.3) * (active === last ? 1 - sm((t - sealT) / 0.6) : 1)
  // The first line is the rightmost column, so `firstX` is larger than `lastX`, and the title goes
  // to the left of the last line.
  const [firstX, topY] = grid.cell(0, 0)
  const [lastX] = grid.cell(last, 0)
  // With four lines of five the last column's left edge is at 1255, so the title stands at 1209.
  const titleX = lastX - grid.s / 2 - 46
  const notes = list(props, "notes")
  return (
    <Frame background={c.background}>
      <Svg>
        <Defs k={k} />
        <Room k={k} mood={now} frame={props.frame} />
        {lines.map((line, row) => {
          // One time for each square of the line. `line.length` is passed so that there are as
          // many times as characters, whichever source `chars` takes them from.
          const spoken = chars(row, line.length, onsets[row], onsets[row] + 2)
          return line.map((ch, i) => {
            const [x, y] = grid.cell(row, i)
            const cell = { x, y, s: grid.s, color: c.text, opacity: row <= active ? 0.9 : 0.45 }
            // The writing takes 0.36 seconds and starts 0.06 before the character is heard, so the
            // brush is already moving with the voice. Row and index together make the mask's id
            // unique.
            const brush = { k, uid: `${row}-${i}`, ch, x, y, size: 0.84 * grid.s, t, color: c.text, dur: 0.36 }
            return (
              <g key={brush.uid}>
                <TianCell {...cell} glow={row === active ? glow : 0} />
                <BrushChar {...brush} start={spoken[i] - 0.06} />
              </g>
            )
          })
        })}
        <TitleColumn
          title={[...txt(props, "title")]}
          author={[...txt(props, "author")]}
          x={titleX}
          top={topY - grid.s / 2}
          color={c.muted}
        />
        <Seal
          k={k}
          cx={titleX}
          cy={grid.bottom - 30}
          size={62}
          text={txt(props, "author")}
          color={c.accent}
          paper={c.text}
          opacity={sm((t - sealT) / 0.25)}
        />
        {lines.map((_, i) => {
          // All notes share one place, so each has to be gone around the time the next line
          // begins: it fades from 0.2 seconds before that onset. The last one stays.
          const leaving = i < last ? 1 - sm((t - onsets[i + 1] + 0.2) / 0.3) : 1
          // The note waits for the end of its line, so it doesn't compete with the writing. Both
          // factors have to be up for it to show.
          const opacity = out3((t - end(i, onsets[i] + 2) + 0.15) / 0.4) * leaving
          // Under the middle of the grid: 842.75 for lines of five. The cap at 892 keeps a longer
          // grid from pushing it further down.
          const place = { x: (firstX + lastX) / 2, y: Math.min(grid.bottom + 58, 892) }
          return <Chip key={i} {...place} text={notes[i] ?? ""} size={36} font={props.fonts.text} opacity={opacity} />
        })}
        <Vignette k={k} />
      </Svg>
    </Frame>
  )
}

type TitleColumnProps = { title: string[]; author: string[]; x: number; top: number; color: string }

/**
 * The title's characters are 50 apart and the author's 46. The extra 0.6 sets the author off:
 * after a title of three the name begins 191.6 below `top`, and the title's last character is at
 * 126.
 */
const TitleColumn = ({ title, author, x, top, color }: TitleColumnProps) => (
  <g fill={color}>
    {title.map((ch, i) => (
      <Centred key={i} x={x} y={top + 26 + 50 * i} font={KAI} size={42}>
        {ch}
      </Centred>
    ))}
    {author.map((ch, i) => (
      <Centred key={i} x={x} y={top + 26 + 46 * (title.length + 0.6 + i)} font={KAI} size={34} opacity={0.85}>
        {ch}
      </Centred>
    ))}
  </g>
)
