// What the film's three modules share, in four stretches: the film's look, narration timing, brush writing and the
// landscape. The middle two know nothing of this film but the constants of the first.
import { clamp, type Fonts, noise2d, type SceneInput, type SceneMeta, type Sentence, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

declare const meta: SceneMeta

// ---- The film's look ----

export const INK = "#1d2b2a"
export const INK_SOFT = "#3f5552"
export const PAPER = "#f7f0dd"
export const SEAL = "#c23b2a"
export const GOLD = "#e9b44c"
export const RIVER = "#c99a46"
export const RIVER_LIGHT = "#f6dc98"
export const SEA = "#7fb2c2"
export const ROOF = "#24484f"
export const ROOF_LIGHT = "#3c6d72"
export const PILLAR = "#b5402c"
export const WALL = "#f1e6cc"
export const STONE = "#e3dccb"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
export const POEM_FONT = `"Kaiti SC", "STKaiti", "KaiTi", "BiauKai", "Songti SC", ${LAST_FONTS}`
export const BRUSH_FONT = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

/** Seconds of silence assumed at the head of a sentence that nobody has measured. */
export const VOICE_LEAD = 0.3

// ---- Narration timing (needs `meta` and VOICE_LEAD) ----

function defaultOf(key: string): unknown {
  const spec = (meta as SceneMeta).params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function num({ params }: SceneInput, key: string): number {
  const value = params[key] ?? ""
  return value !== "" && Number.isFinite(Number(value)) ? Number(value) : Number(defaultOf(key) ?? 0)
}

/** An empty list stands for the default. */
export function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

export const HAN = /\p{Script=Han}/u
export const hanChars = (text: unknown) => [...String(text ?? "")].filter(character => HAN.test(character))
export const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
function measuredTable(props: SceneInput, key: string): Map<string, string> {
  const table = new Map<string, string>()
  for (const entry of list(props, key)) {
    const bar = entry.indexOf("|")
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of list(props, "voiceCues")) {
    const [seconds, word, ...rest] = entry.split("|")
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    if (sentence) return sentence.start + Number(seconds)
  }
}

/** The first timed word that ends behind a position of the sentence. */
const wordAt = ({ words }: Sentence, position: number) =>
  words?.find(({ index, text }) => index + [...text].length > position)

/** When the narration says what, in scene seconds: measured if it can be, else from word times, else estimated. */
export function cues(props: SceneInput) {
  const { sentences } = props
  const leads = measuredTable(props, "voiceLeads")
  const characterTimes = measuredTable(props, "voiceChars")

  function onset(sentence: Sentence): number {
    const lead = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(lead) ? lead : VOICE_LEAD)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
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
    const wanted = norm(phrase)
    if (!wanted) return fallback
    const measured = measuredCue(props, wanted)
    if (measured !== undefined) return measured
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    const position = [...text.slice(0, text.indexOf(wanted))].length
    const from = onset(sentence)
    return wordAt(sentence, position)?.start ?? from + ((sentence.end - from) * position) / [...text].length
  }

  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, chars, at }
}

/** A time for each shown character: when the voice says it, or `gap` seconds after the one before. */
export function follow(said: number[], saidText: string[], shown: string[], fallback: number, gap = 0.2): number[] {
  let cursor = 0
  let time = fallback
  return shown.map(character => {
    const found = saidText.indexOf(character, cursor)
    if (said[found] === undefined) return (time += gap)
    cursor = found + 1
    return (time = said[found])
  })
}

// ---- Brush writing (needs INK, INK_SOFT, PAPER, SEAL, GOLD and POEM_FONT) ----

export const W = 1920
export const H = 1080

export type Point = readonly [x: number, y: number]

export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const inOut3 = (v: number) => (v < 0.5 ? 4 * clamp(v) ** 3 : 1 - (2 - 2 * clamp(v)) ** 3 / 2)
export const outBack = (v: number) => 1 + 2.6 * (clamp(v) - 1) ** 3 + 1.6 * (clamp(v) - 1) ** 2
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
export const f1 = (v: number) => Math.round(v * 10) / 10
export const f3 = (v: number) => Math.round(v * 1000) / 1000
export const f4 = (v: number) => Math.round(v * 10000) / 10000
export const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** Mixes two colours "#rrggbb". */
export function hexMix(a: string, b: string, p: number): string {
  const channel = (colour: string, at: number) => Number.parseInt(colour.slice(at, at + 2), 16)
  const mixed = [1, 3, 5].map(at => Math.round(mix(channel(a, at), channel(b, at), clamp(p))))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/** A scene's opacity: never below 70 %, because scenes meet in cross-fades. */
export const edgeFade = (t: number, dur: number, a = 0.3, b = 0.35) =>
  0.7 + 0.3 * Math.min(sm(t / a), sm((dur - t) / b))

/** A template for path data and transforms that writes its numbers with one decimal. */
export const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

export const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.56 : 1.02), 0)

/** The size at which a text that may be longer than its room still fits. */
export const fitted = (text: string, size: number, room: number) =>
  f1(Math.min(size, (size * room) / Math.max(1, textWidth(text, size))))

export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  const whole: CSSProperties = { position: "absolute", inset: 0, overflow: "hidden", ...style }
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={whole}>
      {children}
    </svg>
  )
}

/** A straight stroke in the glyph's square of 1000 units: path, width and length. */
export type Stroke = { d: string; w: number; len: number }
/** `times` holds each stroke's start and duration, in seconds from the brush's first touch. */
export type Plan = { paths: string[]; widths: number[]; times: [start: number, duration: number][]; total: number }

/** Side of the raster on which a character is taken apart. A pixel is named by row × N + column. */
export const N = 100
const columnOf = (pixel: number) => pixel % N
const rowOf = (pixel: number) => Math.floor(pixel / N)

type InkPart = { pixels: number[]; x0: number; x1: number; y0: number; y1: number }

/** The patches that hang together, without specks. */
function connectedParts(ink: number[]): InkPart[] {
  const unseen = new Set(ink)
  const parts: InkPart[] = []
  for (const seed of ink) {
    if (!unseen.delete(seed)) continue
    const pixels = [seed]
    for (const pixel of pixels) {
      for (const down of [-1, 0, 1]) {
        for (const right of [-1, 0, 1]) {
          const column = columnOf(pixel) + right
          const neighbour = pixel + down * N + right
          if (column >= 0 && column < N && unseen.delete(neighbour)) pixels.push(neighbour)
        }
      }
    }
    if (pixels.length < 5) continue
    const [xs, ys] = [pixels.map(columnOf), pixels.map(rowOf)]
    parts.push({ pixels, x0: Math.min(...xs), x1: Math.max(...xs), y0: Math.min(...ys), y1: Math.max(...ys) })
  }
  return parts
}

/** A part too large for one stroke is written band by band from the top, each band from the left. */
function piecesOf(part: InkPart): InkPart[] {
  const height = part.y1 - part.y0
  if (part.x1 - part.x0 <= 30 || height <= 30) return [part]
  const bands = clamp(Math.round(height / 18), 2, 5)
  const bandOf = (pixel: number) => Math.min(bands - 1, Math.floor(((rowOf(pixel) - part.y0) * bands) / height))
  return range(bands).flatMap(band =>
    connectedParts(part.pixels.filter(pixel => bandOf(pixel) === band)).sort((a, b) => a.x0 - b.x0),
  )
}

/** The stroke along a piece's main direction: rightward if it is flat, downward if it is steep. */
function strokeOf({ pixels }: InkPart): Stroke {
  const sum = (values: number[]) => values.reduce((a, b) => a + b, 0)
  const mx = sum(pixels.map(columnOf)) / pixels.length
  const my = sum(pixels.map(rowOf)) / pixels.length
  const offsets = pixels.map(pixel => [columnOf(pixel) - mx, rowOf(pixel) - my])
  const angle =
    Math.atan2(2 * sum(offsets.map(([dx, dy]) => dx * dy)), sum(offsets.map(([dx, dy]) => dx * dx - dy * dy))) / 2
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const leading = Math.abs(cos) >= 0.58 * Math.abs(sin) ? cos : sin
  const [ux, uy] = leading < 0 ? [-cos, -sin] : [cos, sin]
  const along = offsets.map(([dx, dy]) => dx * ux + dy * uy)
  const spread = Math.max(1, ...offsets.map(([dx, dy]) => Math.abs(dy * ux - dx * uy)))
  const [from, to] = [Math.min(...along) - 1.5, Math.max(...along) + 1.5]
  return {
    d: path`M${10 * (mx + ux * from)} ${10 * (my + uy * from)} L${10 * (mx + ux * to)} ${10 * (my + uy * to)}`,
    w: f1(Math.min(spread, 14) * 22 + 40),
    len: 10 * (to - from),
  }
}

/** Strokes that cover a character of any font, top to bottom and left to right. It is not the true stroke order. */
export function rasterStrokes(character: string, font: string): Stroke[] | undefined {
  const context = new OffscreenCanvas(N, N).getContext("2d")
  if (!context) return
  context.font = `700 90px ${font}`
  context.textAlign = "center"
  context.textBaseline = "alphabetic"
  context.fillStyle = "#000"
  context.fillText(character, 50, 85)
  const { data } = context.getImageData(0, 0, N, N)
  const ink = range(N * N).filter(pixel => data[4 * pixel + 3] > 90)
  if (ink.length < 8) return
  return connectedParts(ink)
    .sort((a, b) => (Math.abs(a.y0 - b.y0) < 6 ? a.x0 - b.x0 : a.y0 - b.y0))
    .flatMap(piecesOf)
    .map(strokeOf)
}

/** Four sweeps that uncover any character from the top. */
export const sweep = (): Stroke[] => [250, 440, 630, 820].map(y => ({ d: `M140 ${y} L860 ${y}`, w: 250, len: 720 }))

export const STROKES = /* @__PURE__ */ new Map<string, Stroke[]>()

function strokesOrSweep(character: string, font: string): Stroke[] {
  try {
    return rasterStrokes(character, font) ?? sweep()
  } catch {
    // There is no canvas outside a browser page; the character is still written, only more plainly.
    return sweep()
  }
}

/** A character's strokes spread over `total` seconds, the longer ones taking longer. */
export function strokePlan(character: string, font: string, total: number): Plan {
  const strokes = STROKES.get(font + character) ?? strokesOrSweep(character, font)
  STROKES.set(font + character, strokes)
  const pause = 0.02
  const durations = strokes.map(({ len }) => clamp(0.06 + (0.4 * len) / 1000, 0.06, 0.4))
  const rawSum = (count: number) => durations.slice(0, count).reduce((sum, seconds) => sum + seconds + pause, 0)
  const scale = total / Math.max(0.000001, rawSum(strokes.length))
  return {
    paths: strokes.map(({ d }) => d),
    widths: strokes.map(({ w }) => w),
    times: durations.map((seconds, i) => [rawSum(i) * scale, seconds * scale]),
    total: rawSum(strokes.length) * scale,
  }
}

/** The filters of writing, once in each scene. `k` is the scene's prefix, which begins every id in it. */
export function WriteDefs({ k }: { k: string }) {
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

function StrokeMask({ k, id, t, plan, settle }: { k: string; id: string; t: number; plan: Plan; settle: number }) {
  const area = { x: -300, y: -300, width: 1600, height: 1600 }
  return (
    <mask id={id} maskUnits="userSpaceOnUse" {...area}>
      <g filter={`url(#${k}mblur)`} fill="none" stroke="#fff" strokeLinecap="round">
        {/* A filter's region ignores stroke widths: without this box it would cut a lone flat stroke to a line. */}
        <rect width={1000} height={1000} stroke="none" />
        {plan.times.map(([start, duration], i) => {
          const drawn = inOut3((t - start) / duration)
          const dash = { pathLength: 1, strokeDasharray: "1 1", strokeDashoffset: f3(1 - drawn) }
          return drawn > 0 && <path key={i} d={plan.paths[i]} strokeWidth={plan.widths[i]} {...dash} />
        })}
      </g>
      {settle > 0 && <rect {...area} fill="#fff" opacity={f3(settle)} />}
    </mask>
  )
}

type GlyphProps = {
  k: string
  /** Names the mask: unique on the page. */
  id: string
  ch: string
  x: number
  y: number
  size: number
  /** Seconds since the brush first touched. */
  t: number
  plan: Plan
  fill?: string
  font: string
}

/** One character under the brush: uncovered stroke by stroke, then settling while its wet halo dries. */
export function Glyph({ k, id, ch, x, y, size, t, plan, fill = INK, font }: GlyphProps) {
  if (t < 0) return null
  const settle = clamp((t - plan.total + 0.04) / 0.16)
  const wet = 1 - clamp((t - plan.total) / 0.8)
  const scale = size / 900
  const mask = settle < 1 ? `url(#${id})` : undefined
  const inked = (filter: string, opacity?: number) => (
    <g mask={mask} opacity={opacity} filter={`url(#${k}${filter})`}>
      <text x={500} y={850} textAnchor="middle" fontFamily={font} fontSize={900} fontWeight={700} fill={fill}>
        {ch}
      </text>
    </g>
  )
  return (
    <g transform={`translate(${f1(x - 500 * scale)} ${f1(y - 520 * scale)}) scale(${f4(scale)})`}>
      {mask && <StrokeMask k={k} id={id} t={t} plan={plan} settle={settle} />}
      {wet > 0 && inked("bleed", f3(0.3 * wet))}
      {inked("dry")}
    </g>
  )
}

/** The ruled square of a copybook. */
function GuideCell({ x, y, side, opacity }: { x: number; y: number; side: number; opacity: number }) {
  const half = side / 2
  const cross = path`M${x - half} ${y} H${x + half} M${x} ${y - half} V${y + half}`
  return (
    <g opacity={f3(opacity)} fill="none" stroke={SEAL}>
      <rect x={f1(x - half)} y={f1(y - half)} width={f1(side)} height={f1(side)} strokeOpacity={0.45} strokeWidth={2} />
      <path d={cross} strokeOpacity={0.25} strokeWidth={1.5} strokeDasharray="6 6" />
    </g>
  )
}

type WriteLineProps = {
  k: string
  chars: string[]
  /** Pinyin, a syllable for each character. */
  py?: string[]
  /** The scene second of each character. */
  times: number[]
  t: number
  cx: number
  cy: number
  size?: number
  maxWidth?: number
  font?: string
  fill?: string
  fonts: Fonts
  pySize?: number
  writeSec?: number
  plate?: boolean
}

/** A centred line of any length, written into ruled cells as the voice reaches each character. */
export function WriteLine(props: WriteLineProps) {
  const { k, chars, py = [], times, t, cx, cy, fonts, font = POEM_FONT, fill = INK } = props
  const { size = 130, maxWidth = 1500, pySize = 36, writeSec = 0.42, plate = true } = props
  if (!chars.length) return null
  const step = Math.min(1.22 * size, maxWidth / chars.length)
  const side = Math.min(size, step / 1.1)
  const x0 = cx - (step * (chars.length - 1)) / 2
  const first = times[0] ?? 0
  const shown = out3((t - first + 0.5) / 0.5)
  const pinyinRoom = py.length ? 1.5 * pySize : 0
  const pinyinStyle = { fontFamily: fonts.text, fontSize: pySize, fontWeight: 600, fill: INK_SOFT }
  return (
    <g>
      {plate && (
        <rect
          x={f1(x0 - 0.62 * step)}
          y={f1(cy - 0.78 * side - pinyinRoom)}
          width={f1((chars.length + 0.24) * step)}
          height={f1(1.5 * side + pinyinRoom)}
          rx={26}
          fill="rgba(250,246,232,.78)"
          stroke="rgba(29,43,42,.12)"
          strokeWidth={2}
          opacity={f3(shown)}
        />
      )}
      {chars.map((ch, i) => {
        const x = x0 + i * step
        const local = t - (times[i] ?? first + 0.3 * i) + 0.08
        const plan = strokePlan(ch, font, writeSec)
        return (
          <g key={i}>
            {py[i] && (
              <text
                x={f1(x)}
                y={f1(cy - 0.72 * side)}
                textAnchor="middle"
                opacity={f3(sm(local / 0.3))}
                {...pinyinStyle}
              >
                {py[i]}
              </text>
            )}
            <GuideCell x={x} y={cy} side={side} opacity={0.5 * shown} />
            <Glyph id={`${k}g${i}`} y={cy} size={1.02 * side} t={local} {...{ k, ch, x, plan, fill, font }} />
          </g>
        )
      })}
    </g>
  )
}

/** Font size and baseline points in fractions of a seal's side. Columns are read from the right. */
function sealLayout(count: number) {
  if (count === 1) return { font: 0.7, xs: [0], ys: [0.24] }
  if (count === 2) return { font: 0.42, xs: [0, 0], ys: [-0.08, 0.36] }
  return { font: 0.4, xs: [0.22, 0.22, -0.22, -0.22], ys: [-0.04, 0.38, -0.04, 0.38] }
}

type SealProps = { cx: number; cy: number; size?: number; chars: string[]; p?: number }

/** A red seal of up to four characters, stamped as `p` goes from 0 to 1. */
export function Seal({ cx, cy, size = 70, chars, p = 1 }: SealProps) {
  if (p <= 0 || !chars.length) return null
  const { font, xs, ys } = sealLayout(chars.length)
  const scale = f3(1 + 0.4 * (1 - out3(p / 0.4)))
  const square = (side: number) => ({ x: f1(-side / 2), y: f1(-side / 2), width: f1(side), height: f1(side) })
  return (
    <g transform={`translate(${f1(cx)} ${f1(cy)}) rotate(-2) scale(${scale})`} opacity={f3(clamp(3 * p))}>
      <rect {...square(size)} rx={f1(0.08 * size)} fill={SEAL} />
      <rect
        {...square(size - 10)}
        rx={f1(0.05 * size)}
        fill="none"
        stroke={PAPER}
        strokeOpacity={0.7}
        strokeWidth={2}
      />
      <g fontFamily={`"Weibei SC", ${POEM_FONT}`} fontSize={f1(font * size)} fontWeight={700} fill={PAPER}>
        {chars.slice(0, 4).map((character, i) => (
          <text key={i} x={f1(xs[i] * size)} y={f1(ys[i] * size)} textAnchor="middle">
            {character}
          </text>
        ))}
      </g>
    </g>
  )
}

type Leader = { color: string; opacity: number; width: number; dash: string; dot: string; dotRadius: number }
const GOLD_LEADER: Leader = { color: GOLD, opacity: 0.85, width: 3, dash: "7 7", dot: GOLD, dotRadius: 7 }

export type TagProps = {
  x: number
  y: number
  text?: string
  size?: number
  p?: number
  /** The point that a leader line runs to. */
  to?: Point
  color?: string
  bg?: string
  border?: string
  font?: string
}

/** A rounded label that pops in with `p`. Each film's `Tag` is this with the film's font and, if it likes, colours. */
export function BaseTag(props: TagProps & { font: string; leader?: Leader }) {
  const { x, y, text, size = 38, p = 1, to, color = INK, font, leader = GOLD_LEADER } = props
  const { bg = "rgba(255,214,140,.96)", border = "rgba(255,240,200,.9)" } = props
  if (p <= 0 || !text) return null
  const [width, height] = [textWidth(text, size) + 1.1 * size, 1.6 * size]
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

const LETTER: CSSProperties = { display: "inline-block", whiteSpace: "pre" }

/** HTML text that rises into place character by character as `p` goes from 0 to 1. */
export function Reveal({ text, p }: { text: string; p: number }) {
  return [...text].map((character, i, all) => {
    const q = clamp(p * (all.length + 3) - i)
    return (
      <span key={i} style={{ ...LETTER, opacity: f3(sm(q)), transform: `translateY(${f1(16 * (1 - out3(q)))}px)` }}>
        {character}
      </span>
    )
  })
}

/** HTML text whose characters come at the given seconds; punctuation comes with the character before it. */
export function TimedText({ text, times, t, color }: { text: string; times: number[]; t: number; color?: string }) {
  let counted = 0
  return [...text].map((character, i) => {
    if (HAN.test(character) || /[A-Za-z0-9]/.test(character)) counted += 1
    const q = clamp((t - (times[Math.max(0, counted - 1)] ?? 0) + 0.08) / 0.22)
    const transform = `translateY(${f1(18 * (1 - out3(q)))}px) scale(${f3(0.8 + 0.2 * outBack(q))})`
    return (
      <span key={i} style={{ ...LETTER, color, opacity: f3(sm(q)), transform }}>
        {character}
      </span>
    )
  })
}

// ---- This film's poem, labels and landscape ----

/** Up to four lines of Han characters, and each line's pinyin syllables. */
export function poemOf(props: SceneInput) {
  const lines = list(props, "poem").map(hanChars)
  return {
    lines: lines.filter(line => line.length).slice(0, 4),
    py: list(props, "pinyin").map(line => line.split(/\s+/).filter(Boolean)),
  }
}

export function SceneRoot({ opacity, children }: { opacity: number; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: PAPER, opacity }}>{children}</div>
  )
}

const INK_LEADER: Leader = { color: INK, opacity: 0.55, width: 2.5, dash: "6 7", dot: SEAL, dotRadius: 6 }

export function Tag({ fonts, font = fonts.text, size = 34, ...rest }: TagProps & { fonts: Fonts }) {
  const { bg = "rgba(250,245,230,.92)", border = "rgba(29,43,42,.35)" } = rest
  return <BaseTag {...rest} {...{ font, size, bg, border }} leader={INK_LEADER} />
}

/** The attributes of centred, bold text. */
export const lettering = (fontFamily: string, size: number, fill: string) =>
  ({ fontFamily, fontSize: f1(size), fontWeight: 700, fill, textAnchor: "middle" }) as const

/** The attributes of an unfilled line. */
export const pen = (stroke: string, width: number, opacity?: number) => ({
  fill: "none",
  stroke,
  strokeWidth: f1(width),
  strokeOpacity: opacity === undefined ? undefined : f3(opacity),
})

/** The attributes of a rectangle. */
export const box = (x: number, y: number, width: number, height: number, rx?: number) => ({
  x: f1(x),
  y: f1(y),
  width: f1(width),
  height: f1(height),
  rx,
})

/** The attributes of an ellipse. */
export const oval = (cx: number, cy: number, rx: number, ry: number) => ({
  cx: f1(cx),
  cy: f1(cy),
  rx: f1(rx),
  ry: f1(ry),
})

/** The dashes of a line of sight, running away from the eye. */
export const sightDashes = (t: number) => ({ strokeDasharray: "14 12", strokeDashoffset: f1(-40 * t) })

export const through = (points: readonly (readonly number[])[]) =>
  `M${points.map(([x, y]) => path`${x} ${y}`).join(" L")}`

export const scaleAbout = (x: number, y: number, sx: number, sy = sx) =>
  `translate(${f1(x)} ${f1(y)}) scale(${f4(sx)} ${f4(sy)}) translate(${f1(-x)} ${f1(-y)})`

type GradientProps = {
  id: string
  colors: string[]
  /** Evenly spaced when left out. */
  offsets?: number[]
  opacities?: number[]
  /** The direction across the filled shape: downward when left out. */
  towards?: Point
  /** From one height of the picture to another, whatever the shape. */
  span?: [from: number, to: number]
}

export function Gradient({ id, colors, offsets, opacities, towards = [0, 1], span }: GradientProps) {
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
export function Paper({ k, shade, towards }: { k: string; shade: string; towards?: Point }) {
  return (
    <>
      <Gradient id={`${k}paper`} colors={["#fbf5e3", shade]} towards={towards} />
      <rect width={W} height={H} fill={`url(#${k}paper)`} />
    </>
  )
}

/** Here and below, `warm` runs from 0 (noon) to 1 (sunset). */
export function Sky({ k, warm = 0, horizon = 700 }: { k: string; warm?: number; horizon?: number }) {
  const top = hexMix("#6fb1dc", "#e9a861", 0.85 * warm)
  const middle = hexMix("#b9dcef", "#f7c77e", warm)
  const low = hexMix("#fbf1d4", "#ffe3a6", warm)
  const offsets = [0, clamp((0.6 * horizon) / H), clamp(horizon / H), 1]
  return (
    <g>
      <Gradient id={`${k}sky`} colors={[top, middle, low, low]} offsets={offsets} />
      <rect {...box(-50, -400, 2020, 1880)} fill={`url(#${k}sky)`} />
    </g>
  )
}

type SunProps = { k: string; x: number; y: number; r?: number; warm?: number; rays?: number; t?: number }

export function Sun({ k, x, y, r = 70, warm = 0, rays = 0, t = 0 }: SunProps) {
  const glow = hexMix("#fff3c4", "#ffb35a", warm)
  const ray = (i: number) => {
    const direction = (2 * Math.PI * i) / 14 + 0.05 * t
    const length = r * (5 + 1.4 * Math.sin(2.3 * i + 0.8 * t))
    const corner = (angle: number) => [x + length * Math.cos(angle), y + length * Math.sin(angle)]
    return <path key={i} d={`${through([[x, y], corner(direction - 0.05), corner(direction + 0.05)])} Z`} />
  }
  return (
    <g>
      <radialGradient id={`${k}sunglow`}>
        <stop offset={0} stopColor={glow} stopOpacity={0.85} />
        <stop offset={0.35} stopColor={glow} stopOpacity={0.35} />
        <stop offset={1} stopColor={glow} stopOpacity={0} />
      </radialGradient>
      {rays > 0 && (
        <g opacity={f3(0.32 * rays)} fill={glow}>
          {range(14).map(ray)}
        </g>
      )}
      <circle cx={f1(x)} cy={f1(y)} r={f1(4.2 * r)} fill={`url(#${k}sunglow)`} />
      <circle cx={f1(x)} cy={f1(y)} r={f1(r)} fill={hexMix("#fffbe8", "#ffe2a0", warm)} />
    </g>
  )
}

type RidgeShape = {
  seed: string
  base: number
  amp: number
  freq?: number
  x0?: number
  x1?: number
  step?: number
  /** Summits that must be there; the height is a fraction of `amp`. */
  peaks?: [x: number, height: number, width: number][]
  /** A factor on the height at each x. */
  env?: (x: number) => number
}

/** A mountain line grown from noise: two ridged octaves and a plain one. */
export function ridgePoints(shape: RidgeShape): Point[] {
  const { seed, base, amp, freq = 1, x0 = -60, x1 = 1980, step = 16, peaks = [], env = () => 1 } = shape
  const noise = noise2d(seed)
  const points: Point[] = []
  for (let x = x0; x <= x1; x += step) {
    const u = (x / 1000) * freq
    let height =
      0.55 * (1 - Math.abs(noise(1.6 * u, 0))) +
      0.3 * (1 - Math.abs(noise(4.1 * u, 3.7))) +
      0.15 * (0.5 * noise(11 * u, 9.1) + 0.5)
    for (const [at, summit, width] of peaks) {
      height = Math.max(height, summit * Math.exp(-(((x - at) / width) ** 2)) + 0.25 * height)
    }
    points.push([x, base - amp * height * env(x)])
  }
  return points
}

type RidgeProps = {
  k: string
  id: string
  pts: Point[]
  base: number
  top: string
  foot: string
  /** How brightly the low sun lights the edge. */
  rim?: number
  rimColor?: string
  opacity?: number
  haze?: number
  texture?: boolean
}

/** Air before a far ridge. It thins out above `top`, where it would otherwise rule a line across the sky. */
function Haze({ id, top, bottom, opacity }: { id: string; top: number; bottom: number; opacity: number }) {
  const thinning = 90
  return (
    <>
      <Gradient id={id} colors={["#fdf3dc", "#fdf3dc"]} opacities={[0, opacity]} span={[top - thinning, top]} />
      <rect {...box(-60, top - thinning, 2040, bottom - top + thinning)} fill={`url(#${id})`} />
    </>
  )
}

export function Ridge(props: RidgeProps) {
  const { k, id, pts, base, top, foot, rim = 0, rimColor = GOLD, opacity = 1, haze = 0, texture = true } = props
  const summit = Math.min(...pts.map(([, y]) => y))
  const line = through(pts)
  const body = `${through([[pts[0][0], 1120], ...pts, [pts.at(-1)![0], 1120]])} Z`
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

/** A Catmull-Rom curve through the points, in `seg` steps from each to the next; every component is smoothed alike. */
export function smooth(pts: number[][], seg = 10): number[][] {
  const last = pts.length - 1
  const samples = range(last * seg).map(sample => {
    const i = Math.floor(sample / seg)
    const u = (sample % seg) / seg
    return pts[i].map((p1, axis) => {
      const [p0, p2, p3] = [Math.max(0, i - 1), i + 1, Math.min(last, i + 2)].map(at => pts[at][axis])
      const bend = (2 * p0 - 5 * p1 + 4 * p2 - p3) * u ** 2 + (3 * p1 - p0 - 3 * p2 + p3) * u ** 3
      return 0.5 * (2 * p1 + (p2 - p0) * u + bend)
    })
  })
  return [...samples, pts[last]]
}

type RiverProps = {
  k: string
  id: string
  /** The centreline as [x, y, width], from the near end to the far one, as the water flows. */
  pts: number[][]
  flow?: number
  reveal?: number
  color?: string
  light?: string
  lines?: number
  speed?: number
  glint?: number
}

export function River(props: RiverProps) {
  const { k, id, pts, flow = 0, reveal = 1, color = RIVER, light = RIVER_LIGHT } = props
  const { lines = 5, speed = 120, glint = 0 } = props
  const whole = smooth(pts, 12)
  const centre = whole.slice(0, Math.max(2, Math.round(whole.length * clamp(reveal))))
  /** The centreline moved across the water: 1 and -1 are the banks. */
  const beside = (side: number, wave = 0) =>
    centre.map(([x, y, width], i) => {
      const [before, after] = [centre[i - 1] ?? centre[i], centre[i + 1] ?? centre[i]]
      const [dx, dy] = [after[0] - before[0], after[1] - before[1]]
      const reach = ((side + wave * Math.sin(1.5 * i + 9 * side - 1.6 * flow)) * width) / 2 / (Math.hypot(dx, dy) || 1)
      return [x - dy * reach, y + dx * reach]
    })
  const ys = centre.map(([, y]) => y)
  return (
    <g>
      <Gradient
        id={k + id}
        colors={[hexMix(color, "#f3e2b8", 0.45), color]}
        span={[Math.min(...ys), Math.max(...ys)]}
      />
      <path d={`${through([...beside(1), ...beside(-1).reverse()])} Z`} fill={`url(#${k}${id})`} />
      {/* Without the sky in it, yellow water looks like a dirt road. */}
      {[0.86, 0.6, 0.34].map(side => (
        <path
          key={side}
          d={`${through([...beside(side, 0.05), ...beside(-side, 0.05).reverse()])} Z`}
          fill="#a5d3dc"
          opacity={0.3}
        />
      ))}
      <path d={through(beside(1))} {...pen("#8a6526", 2.5, 0.35)} />
      {range(lines).map(j => (
        <path
          key={j}
          d={through(beside(-0.7 + (1.4 * j) / Math.max(1, lines - 1), 0.07))}
          {...pen(light, 2.5 + (j % 2), 0.55 + 0.25 * glint)}
          strokeLinecap="round"
          strokeDasharray={`${34 + 12 * (j % 3)} ${70 + 20 * (j % 2)}`}
          strokeDashoffset={f1(-flow * speed * (0.85 + 0.1 * (j % 3)) - 37 * j)}
        />
      ))}
    </g>
  )
}

// The tower's measures are fractions of its height; `from` and `to` count up from its base line.
export const STOREYS = [
  { from: 0.12, to: 0.3, width: 0.44 },
  { from: 0.37, to: 0.52, width: 0.38 },
  { from: 0.6, to: 0.73, width: 0.32 },
]
const EAVES = [
  { from: 0.17, to: 0.21, width: 0.5, tips: 0.62 },
  { from: 0.3, to: 0.37, width: 0.4, tips: 0.66 },
  { from: 0.52, to: 0.6, width: 0.34, tips: 0.58 },
  { from: 0.73, to: 0.8, width: 0.28, tips: 0.52 },
]

/** Where a tower stands, and whether only its dashed outline is left. */
type Site = { cx: number; base: number; h: number; ghost?: boolean }

const solid = (fill: string, ghost?: boolean) => (ghost ? { ...pen(INK, 3, 0.5), strokeDasharray: "10 8" } : { fill })

function Platform({ cx, base, h, ghost }: Site) {
  const top = base - 0.12 * h
  const outline = path`M${cx - 0.42 * h} ${base} H${cx + 0.42 * h} L${cx + 0.36 * h} ${top} H${cx - 0.36 * h} Z`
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
  const [left, top, height, bay] = [cx - (width * h) / 2, base - to * h, (to - from) * h, (width * h) / 6]
  const wall = <rect {...box(left, top, 6 * bay, height)} {...solid(hexMix(WALL, "#ffe08a", light), ghost)} />
  if (ghost) return wall
  const railing = box(left - 0.03 * h, top + 0.88 * height, 6 * bay + 0.06 * h, 0.12 * height)
  const pane = hexMix("#7d5a35", "#ffd56a", light)
  return (
    <>
      {wall}
      {range(7).map(c => (
        <rect key={c} {...box(left + c * bay - 0.006 * h, top, 0.012 * h, height)} fill={PILLAR} />
      ))}
      {range(6).map(c => {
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
  const [half, reach, tipY, shoulderY] = [(width * h) / 2, (tips * h) / 2, crest + 0.55 * rise, crest - 0.25 * rise]
  const lowerEdge = path`M${cx - half} ${edge} L${cx + half} ${edge}`
  const outline = [
    lowerEdge,
    path`Q${cx + 0.78 * reach} ${shoulderY} ${cx + reach} ${tipY}`,
    path`Q${cx} ${crest - 0.5 * rise} ${cx - reach} ${tipY}`,
    path`Q${cx - 0.78 * reach} ${shoulderY} ${cx - half} ${edge} Z`,
  ].join(" ")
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
  const at = (across: number, up: number) => path`${cx + across * h} ${base - up * h}`
  const outline = [
    `M${at(-0.26, 0.8)} Q${at(-0.2, 0.88)} ${at(-0.12, 0.97)} L${at(0.12, 0.97)}`,
    `Q${at(0.2, 0.88)} ${at(0.26, 0.8)} Q${at(0, 0.77)} ${at(-0.26, 0.8)} Z`,
  ].join(" ")
  const curl = (side: number) => `M${at(0.12 * side, 0.97)} Q${at(0.15 * side, 1.005)} ${at(0.125 * side, 1.02)}`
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
  litP?: number
  /** A factor on the width. */
  wf?: number
}

export function Tower({ lit = 0, litP = 1, wf = 1, ...site }: TowerProps) {
  const { cx, base, h, ghost } = site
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

type PoetProps = { x: number; y: number; s?: number; face?: number; opacity?: number }

/** A figure `s` tall with its feet at (x, y); `face` -1 turns it to the left. */
export function Poet({ x, y, s = 60, face = 1, opacity = 1 }: PoetProps) {
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3((face * s) / 100)} ${f3(s / 100)})`} opacity={f3(opacity)}>
      <path d="M-22 0 L-14 -62 Q0 -70 14 -62 L22 0 Z" fill="#2f5d8a" />
      <path d="M-14 -62 Q0 -70 14 -62 L10 -40 L-10 -40 Z" fill="#244a70" />
      <path d="M10 -55 L34 -46" {...pen("#2f5d8a", 9)} strokeLinecap="round" />
      <circle cy={-80} r={13} fill="#f0d2b0" />
      <path d="M-13 -86 Q0 -102 13 -86 L13 -84 L-13 -84 Z" fill={INK} />
      <path d="M10 -92 L26 -98" {...pen(INK, 4)} strokeLinecap="round" />
    </g>
  )
}

type BirdsProps = {
  t: number
  n?: number
  x0?: number
  y0?: number
  dx?: number
  speed?: number
  s?: number
  seed?: string
  color?: string
  opacity?: number
}

export function Birds(props: BirdsProps) {
  const { t, n = 5, x0 = 300, y0 = 260, dx = 70, speed = 40, s = 1 } = props
  const { seed = "birds", color = "#2a3a38", opacity = 0.8 } = props
  const random = seeded(seed)
  const bird = (i: number) => {
    const x = x0 + 160 * random() + i * dx + speed * t
    const level = y0 + 70 * random() - 6 * i
    const phase = 6 * random()
    const size = s * (0.7 + 0.5 * random())
    const y = level + 8 * Math.sin(1.3 * t + phase)
    const beat = Math.sin(9 * t + phase)
    const [tip, elbow] = [y - 6 * beat * size, y - (14 * beat + 4) * size]
    const wings = path`M${x - 22 * size} ${tip} Q${x - 10 * size} ${elbow} ${x} ${y} Q${x + 10 * size} ${elbow} ${x + 22 * size} ${tip}`
    return <path key={i} d={wings} {...pen(color, 3.2 * size)} strokeLinecap="round" />
  }
  return <g opacity={opacity}>{range(n).map(bird)}</g>
}

/** Each item is [x, y, width, drift per second]. */
type CloudsProps = { k: string; t: number; items: number[][]; color?: string; opacity?: number }

export function Clouds({ k, t, items, color = "#ffffff", opacity = 0.8 }: CloudsProps) {
  return (
    <g filter={`url(#${k}cloud)`} opacity={opacity} fill={color}>
      {items.map(([from, y, width, drift], i) => {
        const x = from + drift * t
        return (
          <g key={i}>
            <ellipse {...oval(x, y, width, 0.22 * width)} />
            <ellipse {...oval(x - 0.35 * width, y - 0.1 * width, 0.45 * width, 0.2 * width)} />
            <ellipse {...oval(x + 0.3 * width, y - 0.08 * width, 0.4 * width, 0.18 * width)} />
          </g>
        )
      })}
    </g>
  )
}

type PlainProps = { k: string; top: number; color?: string; near?: string }

export function Plain({ k, top, color = "#c9b779", near = "#9d9a5b" }: PlainProps) {
  return (
    <g>
      <Gradient id={`${k}plain`} colors={[hexMix(color, "#fbf1d4", 0.45), near]} />
      <rect {...box(-60, top, 2040, 1140 - top)} fill={`url(#${k}plain)`} />
      {range(7).map(i => {
        const y = top + ((i + 1) / 8) ** 1.7 * (H - top)
        return <path key={i} d={path`M-60 ${y} L1980 ${y + 6}`} {...pen("#7e7a44", 2 + 0.4 * i, 0.12 + 0.02 * i)} />
      })}
    </g>
  )
}

type TreesProps = {
  x0: number
  x1: number
  y: number
  s?: number
  seed?: string
  color?: string
  n?: number
  /** The centreline of a river that crosses the row: no tree stands in its water. */
  river?: number[][]
}

export function Trees({ x0, x1, y, s = 1, seed = "trees", color = "#3e6b4f", n = 14, river }: TreesProps) {
  const random = seeded(seed)
  const water = river ? smooth(river) : []
  const tree = (i: number) => {
    const x = x0 + ((x1 - x0) * (i + 0.6 * random())) / n
    const height = (26 + 22 * random()) * s
    const green = hexMix(color, "#7fae7a", 0.5 * random())
    if (water.some(([wx, wy, width]) => Math.hypot(wx - x, wy - y) < width / 2 + 6)) return null
    return (
      <g key={i}>
        <rect {...box(x - 2 * s, y - 0.4 * height, 4 * s, 0.4 * height)} fill="#5b4a32" />
        <ellipse {...oval(x, y - 0.62 * height, 0.34 * height, 0.42 * height)} fill={green} />
      </g>
    )
  }
  return <g>{range(n).map(tree)}</g>
}

function Peak({ k, cx, base, h, t, ghost }: Site & { k: string; t: number }) {
  const w = 0.62 * h
  const at = (across: number, up: number) => path`${cx + across * w} ${base - up * h}`
  const outline = [
    `M${at(-1, 0)} C${at(-0.7, 0.35)} ${at(-0.32, 0.8)} ${at(-0.08, 1)}`,
    `C${at(0.05, 0.94)} ${at(0.12, 0.98)} ${at(0.2, 0.88)}`,
    `C${at(0.45, 0.6)} ${at(0.7, 0.3)} ${at(1, 0)} Z`,
  ].join(" ")
  const crease = path`q${0.12 * w} ${-0.04 * h} ${0.22 * w} 0`
  const [fall, head, foot] = [cx + 0.06 * w, base - 0.86 * h, base - 10]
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
export function Landmark({ kind = "tower", k, t = 0, lit, litP, ...site }: LandmarkProps) {
  return kind === "peak" ? <Peak k={k} t={t} {...site} /> : <Tower lit={lit} litP={litP} {...site} />
}
