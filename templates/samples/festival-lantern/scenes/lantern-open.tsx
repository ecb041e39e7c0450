// The first scene and the last: a lantern riddle in front of the lit street, and the blessing under the full moon.

export const meta = {
  title: "元宵节 · 开场灯谜与收尾祝福",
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
    part: "用法：hook 开场灯谜 / close 收尾祝福（改画面请改代码）",
    riddleTitle: { label: "谜卡标题", type: "text", default: "猜灯谜", maxLength: 6 },
    riddleLines: {
      label: "谜面（每行一项）",
      type: "list",
      default: ["身穿白袍心里甜，", "先沉锅底后浮面。"],
      min: 1,
      max: 2,
      maxLength: 10,
      help: "第 1 句念到哪个字就出哪个字",
    },
    riddleHint: { label: "谜目", type: "text", default: "打一样过节吃的小点心", maxLength: 14 },
    hintCue: { label: "谜目的卡点词", type: "text", default: "猜一样点心", maxLength: 8 },
    answerLabel: { label: "谜底栏文字", type: "text", default: "谜底", maxLength: 4 },
    secretCue: { label: "问号跳动的卡点词", type: "text", default: "暂时保密", maxLength: 8 },
    secretNote: { label: "问号旁的小字", type: "text", default: "先保密", maxLength: 6 },
    lanternChar: { label: "开场灯笼上的字", type: "text", default: "谜", maxLength: 1 },
    lanternChars: {
      label: "收尾两盏灯笼上的字",
      type: "list",
      default: ["团", "圆"],
      min: 2,
      max: 2,
      maxLength: 1,
    },
    liftCue: { label: "小灯升起的卡点词", type: "text", default: "提一盏灯", maxLength: 8 },
    slipCue: { label: "谜条落下的卡点词", type: "text", default: "猜灯谜", maxLength: 8 },
    slipTexts: {
      label: "收尾谜条（两条）",
      type: "list",
      default: ["猜灯谜", "吃汤圆"],
      min: 2,
      max: 2,
      maxLength: 5,
    },
    blessing: {
      label: "祝福大字",
      type: "text",
      default: "元宵节快乐",
      maxLength: 7,
      help: "第 2 句念到哪个字就写哪个字，最好与第 2 句原文一致",
    },
    blessingSub: { label: "祝福小字", type: "text", default: "灯火可亲 · 月圆人也团圆", maxLength: 16 },
    subCue: { label: "祝福小字的卡点词", type: "text", default: "灯火可亲", maxLength: 8 },
    signature: { label: "落款", type: "text", default: "——赏灯的人 敬上", maxLength: 16 },
    seal: { label: "印章字", type: "list", default: ["元", "宵"], max: 4, maxLength: 1, help: "1、2 或 4 个字" },
  },
}

export default function LanternOpen(props: SceneInput) {
  return props.params.part === "close" ? <Close {...props} /> : <Hook {...props} />
}

// kit ../poem-stork-tower/kit.tsx
import { clamp, type SceneInput, type SceneMeta, type Sentence, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- The film's look ----

const INK = "#1d2b2a"
const INK_SOFT = "#3f5552"
const PAPER = "#f7f0dd"
const SEAL = "#c23b2a"
const GOLD = "#e9b44c"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
const POEM_FONT = `"Kaiti SC", "STKaiti", "KaiTi", "BiauKai", "Songti SC", ${LAST_FONTS}`
const BRUSH_FONT = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

/** Seconds of silence assumed at the head of a sentence that nobody has measured. */
const VOICE_LEAD = 0.3

// ---- Narration timing (needs `meta` and VOICE_LEAD) ----

function defaultOf(key: string): unknown {
  const spec = (meta as SceneMeta).params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

function txt({ params }: SceneInput, key: string): string {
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
const hanChars = (text: unknown) => [...String(text ?? "")].filter(character => HAN.test(character))
const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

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
function cues(props: SceneInput) {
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
function follow(said: number[], saidText: string[], shown: string[], fallback: number, gap = 0.2): number[] {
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

const W = 1920
const H = 1080

type Point = readonly [x: number, y: number]

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const inOut3 = (v: number) => (v < 0.5 ? 4 * clamp(v) ** 3 : 1 - (2 - 2 * clamp(v)) ** 3 / 2)
const outBack = (v: number) => 1 + 2.6 * (clamp(v) - 1) ** 3 + 1.6 * (clamp(v) - 1) ** 2
const mix = (a: number, b: number, p: number) => a + (b - a) * p
const f1 = (v: number) => Math.round(v * 10) / 10
const f3 = (v: number) => Math.round(v * 1000) / 1000
const f4 = (v: number) => Math.round(v * 10000) / 10000
const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** Mixes two colours "#rrggbb". */
function hexMix(a: string, b: string, p: number): string {
  const channel = (colour: string, at: number) => Number.parseInt(colour.slice(at, at + 2), 16)
  const mixed = [1, 3, 5].map(at => Math.round(mix(channel(a, at), channel(b, at), clamp(p))))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/** A scene's opacity: never below 70 %, because scenes meet in cross-fades. */
const edgeFade = (t: number, dur: number, a = 0.3, b = 0.35) => 0.7 + 0.3 * Math.min(sm(t / a), sm((dur - t) / b))

/** A template for path data and transforms that writes its numbers with one decimal. */
const path = (texts: TemplateStringsArray, ...numbers: number[]) =>
  texts.reduce((written, text, i) => written + f1(numbers[i - 1]) + text)

const textWidth = (text: string, size: number) =>
  size * [...text].reduce((sum, character) => sum + (character.codePointAt(0)! <= 0xff ? 0.56 : 1.02), 0)

/** The size at which a text that may be longer than its room still fits. */
const fitted = (text: string, size: number, room: number) =>
  f1(Math.min(size, (size * room) / Math.max(1, textWidth(text, size))))

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  const whole: CSSProperties = { position: "absolute", inset: 0, overflow: "hidden", ...style }
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={whole}>
      {children}
    </svg>
  )
}

/** A straight stroke in the glyph's square of 1000 units: path, width and length. */
type Stroke = { d: string; w: number; len: number }
/** `times` holds each stroke's start and duration, in seconds from the brush's first touch. */
type Plan = { paths: string[]; widths: number[]; times: [start: number, duration: number][]; total: number }

/** Side of the raster on which a character is taken apart. A pixel is named by row × N + column. */
const N = 100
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
function rasterStrokes(character: string, font: string): Stroke[] | undefined {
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
const sweep = (): Stroke[] => [250, 440, 630, 820].map(y => ({ d: `M140 ${y} L860 ${y}`, w: 250, len: 720 }))

const STROKES = /* @__PURE__ */ new Map<string, Stroke[]>()

function strokesOrSweep(character: string, font: string): Stroke[] {
  try {
    return rasterStrokes(character, font) ?? sweep()
  } catch {
    // There is no canvas outside a browser page; the character is still written, only more plainly.
    return sweep()
  }
}

/** A character's strokes spread over `total` seconds, the longer ones taking longer. */
function strokePlan(character: string, font: string, total: number): Plan {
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
function WriteDefs({ k }: { k: string }) {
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
function Glyph({ k, id, ch, x, y, size, t, plan, fill = INK, font }: GlyphProps) {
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

/** Font size and baseline points in fractions of a seal's side. Columns are read from the right. */
function sealLayout(count: number) {
  if (count === 1) return { font: 0.7, xs: [0], ys: [0.24] }
  if (count === 2) return { font: 0.42, xs: [0, 0], ys: [-0.08, 0.36] }
  return { font: 0.4, xs: [0.22, 0.22, -0.22, -0.22], ys: [-0.04, 0.38, -0.04, 0.38] }
}

type SealProps = { cx: number; cy: number; size?: number; chars: string[]; p?: number }

/** A red seal of up to four characters, stamped as `p` goes from 0 to 1. */
function Seal({ cx, cy, size = 70, chars, p = 1 }: SealProps) {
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

const LETTER: CSSProperties = { display: "inline-block", whiteSpace: "pre" }

/** HTML text whose characters come at the given seconds; punctuation comes with the character before it. */
function TimedText({ text, times, t, color }: { text: string; times: number[]; t: number; color?: string }) {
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

const through = (points: readonly (readonly number[])[]) => `M${points.map(([x, y]) => path`${x} ${y}`).join(" L")}`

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

function Gradient({ id, colors, offsets, opacities, towards = [0, 1], span }: GradientProps) {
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
const NIGHT0 = "#0d0618"
const NIGHT1 = "#1e1140"
const NIGHT2 = "#3f2058"
const HORIZON = "#95455f"
const WATER = "#180c30"
const CREAM = "#fff3d6"
const AMBER = "#ffb648"
const RED = "#d8352a"
const RED_D = "#8c1c1c"
const BRASS = "#c9932f"

const ROUND_FONT = '"Yuanti SC", "YouYuan", "Hiragino Maru Gothic ProN", "Microsoft YaHei", sans-serif'

type FrameProps = { input: SceneInput; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame with its layers of text. */
function NightFrame({ input, opacity, children }: FrameProps) {
  const fit = Math.min(input.width / W, input.height / H)
  const place = `translate(${(input.width - W * fit) / 2}px, ${(input.height - H * fit) / 2}px) scale(${fit})`
  const stage: CSSProperties = { position: "absolute", width: W, height: H, transform: place, transformOrigin: "0 0" }
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: NIGHT0, opacity: f3(opacity) }}>
      <div style={stage}>{children}</div>
    </div>
  )
}

/** The opacity of cards and texts: they are absent while the scene fades into its neighbours, whose cards they would cover. */
const staging = (t: number, dur: number, entersLate = true, leavesEarly = true) =>
  (entersLate ? sm((t - 0.55) / 0.3) : 1) * (leavesEarly ? sm((dur - 0.55 - t) / 0.3) : 1)

type GlowProps = { id: string; stops: [offset: number, color: string, opacity?: number][]; focus?: number }

const Glow = ({ id, stops, focus = 0.5 }: GlowProps) => (
  <radialGradient id={id} cy={focus}>
    {stops.map(([offset, color, opacity]) => (
      <stop key={offset} offset={offset} stopColor={color} stopOpacity={opacity} />
    ))}
  </radialGradient>
)

/** The fills of everything that shines, once in each scene, and what softens a reflection. */
function LanternDefs({ k }: { k: string }) {
  return (
    <defs>
      <Glow
        id={`${k}halo`}
        stops={[
          [0, "#ffd98a", 0.6],
          [0.35, "#ffa24a", 0.26],
          [1, "#ff7a3a", 0],
        ]}
      />
      <Glow
        id={`${k}lanoff`}
        stops={[
          [0, "#8c2a2c"],
          [1, "#4b1119"],
        ]}
      />
      <Glow
        id={`${k}lan`}
        focus={0.56}
        stops={[
          [0, "#ffe79a"],
          [0.38, "#ff9a45"],
          [0.74, "#e23b26"],
          [1, "#a8181b"],
        ]}
      />
      <Glow
        id={`${k}paper`}
        stops={[
          [0, "#fff7df"],
          [0.6, "#ffe0a0"],
          [1, "#f4b468"],
        ]}
      />
      {/* Only the water is blurred, which lies below this height in every scene. */}
      <filter
        id={`${k}refl`}
        filterUnits="userSpaceOnUse"
        {...box(-40, 740, W + 80, H - 700)}
        colorInterpolationFilters="sRGB"
      >
        <feGaussianBlur stdDeviation="7 2" />
      </filter>
    </defs>
  )
}

type NightSkyProps = { k: string; t: number; horizon?: number; warm?: number; stars?: number }

function NightSky({ k, t, horizon = 760, warm = 1, stars = 70 }: NightSkyProps) {
  const random = seeded(`stars-${k.slice(0, 2)}`)
  const [mist, town] = [0.3 * warm, warm].map(p => hexMix(NIGHT2, HORIZON, p))
  const offsets = [0, 0.55, 0.9, 1].map(part => clamp((part * horizon) / H))
  return (
    <g>
      <Gradient id={`${k}night`} colors={[NIGHT0, NIGHT1, mist, town, WATER]} offsets={[...offsets, 1]} />
      <rect {...box(-60, -400, 2040, 1880)} fill={`url(#${k}night)`} />
      <g fill={CREAM}>
        {range(stars).map(i => {
          const [x, y, r, phase] = [W * random(), 0.78 * horizon * random(), 0.8 + 2.2 * random(), 6.28 * random()]
          const light = 0.35 + 0.45 * (0.5 + 0.5 * Math.sin(1.7 * t + phase))
          return <circle key={i} cx={f1(x)} cy={f1(y)} r={f1(r)} opacity={f3(light)} />
        })}
      </g>
    </g>
  )
}

type MoonProps = { k: string; x: number; y: number; r: number; phase?: number; glow?: number }

/** A waxing moon: `phase` runs from 0 (new) to 1 (full). */
function Moon({ k, x, y, r, phase = 1, glow = 1 }: MoonProps) {
  const p = clamp(phase)
  const edge = path`A${r * Math.abs(1 - 2 * p)} ${r} 0 0 ${p <= 0.5 ? 0 : 1} ${x} ${y - r} Z`
  const seas = [
    [-0.3, -0.2, 0.18],
    [0.25, 0.3, 0.13],
    [0.35, -0.35, 0.08],
  ]
  return (
    <g>
      <Glow
        id={`${k}moonglow`}
        stops={[
          [0, "#fff2c8", 0.55],
          [0.45, "#ffd98a", 0.16],
          [1, "#ffd98a", 0],
        ]}
      />
      <circle
        cx={f1(x)}
        cy={f1(y)}
        r={f1(3.2 * r)}
        fill={`url(#${k}moonglow)`}
        opacity={f3(glow * (0.25 + 0.75 * p))}
      />
      <circle cx={f1(x)} cy={f1(y)} r={f1(r)} fill="#2c1d44" opacity={0.85} />
      {p >= 0.995 ? (
        <circle cx={f1(x)} cy={f1(y)} r={f1(r)} fill="#fff4d2" />
      ) : (
        <path d={path`M${x} ${y - r} A${r} ${r} 0 0 1 ${x} ${y + r} ` + edge} fill="#fff4d2" />
      )}
      {p > 0.9 && (
        <g fill="#e9d3a0" opacity={f3((p - 0.9) * 1.8)}>
          {seas.map(([dx, dy, size]) => (
            <circle key={dx} cx={f1(x + dx * r)} cy={f1(y + dy * r)} r={f1(size * r)} />
          ))}
        </g>
      )}
    </g>
  )
}

type LanternProps = {
  k: string
  /** Where it hangs. */
  x: number
  y: number
  /** Half the width of its body. */
  r: number
  lit?: number
  t?: number
  sway?: number
  phase?: number
  ch?: string
  cord?: number
  tassel?: boolean
  halo?: boolean
  font?: string
}

/** How far a lantern reaches below the point that it hangs from, with its tassel and the usual cord. */
const lanternHeight = (r: number) => 3.22 * r

/** How far that lower end has swung to the side. */
const swingOf = (r: number, t: number, sway: number, phase: number) =>
  -lanternHeight(r) * Math.sin((sway * Math.sin(1.25 * t + phase) * Math.PI) / 180)

function Lantern(props: LanternProps) {
  const { k, x, y, r, lit = 1, t = 0, sway = 3, phase = 0, ch = "", tassel = true, halo = true } = props
  const { cord = 0.5 * r, font = BRUSH_FONT } = props
  const light = clamp(lit)
  const centre = y + cord + 1.01 * r
  const foot = centre + 0.81 * r
  const body = oval(x, centre, r, 0.81 * r)
  const cap = (top: number) => (
    <rect {...box(x - 0.38 * r, top, 0.76 * r, 0.22 * r, f1(0.05 * r))} {...pen("#7a4b14", 0.015 * r)} fill={BRASS} />
  )
  const thread = (u: number) => path`M${x + u * r} ${foot + 0.34 * r} L${x + 1.6 * u * r} ${foot + 0.88 * r}`
  const skirt = [
    [x - 0.14 * r, foot + 0.3 * r],
    [x + 0.14 * r, foot + 0.3 * r],
    [x + 0.2 * r, foot + 0.9 * r],
    [x - 0.2 * r, foot + 0.9 * r],
  ]
  return (
    <g transform={path`rotate(${sway * Math.sin(1.25 * t + phase)} ${x} ${y})`}>
      {halo && light > 0 && (
        <circle cx={f1(x)} cy={f1(centre)} r={f1(2.6 * r)} fill={`url(#${k}halo)`} opacity={f3(light)} />
      )}
      <path d={path`M${x} ${y} V${y + cord}`} {...pen(GOLD, Math.max(2, 0.025 * r), 0.7)} />
      {cap(y + cord)}
      <ellipse {...body} fill={`url(#${k}lanoff)`} />
      <ellipse {...body} fill={`url(#${k}lan)`} opacity={f3(light)} />
      {[-0.72, -0.4, 0, 0.4, 0.72].map(u => (
        <ellipse key={u} {...oval(x, centre, r * Math.abs(u) + 0.5, 0.81 * r)} {...pen(RED_D, 0.02 * r, 0.35)} />
      ))}
      <ellipse {...body} {...pen("#5a1416", 0.025 * r, 0.6)} />
      {ch && (
        <text
          x={f1(x)}
          y={f1(centre + 0.3 * r)}
          {...lettering(font, 0.9 * r, hexMix("#5a1010", "#2a0808", light))}
          opacity={f3(0.55 + 0.3 * light)}
        >
          {ch}
        </text>
      )}
      {cap(foot - 0.1 * r)}
      {tassel && (
        <>
          <path d={path`M${x} ${foot + 0.12 * r} V${foot + 0.3 * r}`} {...pen(BRASS, 0.04 * r)} />
          <path d={`${through(skirt)} Z`} fill={RED} opacity={0.92} />
          <path d={[-0.12, -0.04, 0.04, 0.12].map(thread).join(" ")} {...pen(RED_D, 0.012 * r, 0.6)} />
        </>
      )}
    </g>
  )
}

type LanternStringProps = {
  k: string
  x0: number
  y0: number
  x1: number
  y1: number
  sag?: number
  n?: number
  r?: number
  lit?: number
  t?: number
  seed?: number
  /** The part of the wire from which the light spreads; below 0 it runs from the left. */
  origin?: number
}

function LanternString(props: LanternStringProps) {
  const { k, x0, y0, x1, y1, sag = 60, n = 8, r = 22, lit = 1, t = 0, seed = 0, origin = -1 } = props
  const wire = (u: number): Point => [mix(x0, x1, u), mix(y0, y1, u) + sag * 4 * u * (1 - u)]
  const span = origin < 0 ? n : n * Math.max(origin, 1 - origin)
  return (
    <g>
      <path d={through(range(21).map(i => wire(i / 20)))} {...pen("#3a2030", 2.5)} />
      {range(n).map(i => {
        const u = (i + 0.5) / n
        const [x, y] = wire(u).map(f1)
        const rank = origin < 0 ? i : Math.abs(u - origin) * n
        const light = clamp((lit * (span + 2) - rank) / 2)
        return (
          <Lantern
            key={i}
            {...{ k, x, y, r, t }}
            lit={light}
            sway={4}
            phase={1.7 * i + seed}
            cord={0.3 * r}
            tassel={r > 16}
          />
        )
      })}
    </g>
  )
}

type RooftopsProps = {
  /** The foot of the houses. */
  y?: number
  lit?: number
  seed?: string
  color?: string
  scale?: number
  windows?: boolean
}

function Rooftops(props: RooftopsProps) {
  const { y = 780, lit = 1, seed = "roofs", color = "#1d0f2a", scale = 1, windows = true } = props
  const random = seeded(seed)
  const houses: { x: number; w: number; top: number }[] = []
  for (let x = -40; x < 1960; ) {
    const [w, h] = [(150 + 130 * random()) * scale, (120 + 120 * random()) * scale]
    random()
    random()
    houses.push({ x, w, top: y - h })
    x += w + 6
  }
  const eave = 26 * scale
  return (
    <g>
      {houses.map(({ x, w, top }, i) => {
        const ridge = top - 46 * scale
        const slope =
          path`M${x - eave} ${top + 6} Q${x + 0.2 * w} ${top + 4} ${x + 0.5 * w} ${ridge} ` +
          path`Q${x + 0.8 * w} ${top + 4} ${x + w + eave} ${top + 6}`
        const count = windows ? Math.max(1, Math.floor(w / (60 * scale))) : 0
        const glow = (j: number) => clamp(3 * lit - ((7 * i + 3 * j) % 5) * 0.4)
        return (
          <g key={i}>
            <rect {...box(x, top, w, y + 10 - top)} fill={color} />
            <path d={`${slope} ${path`L${x + w + eave - 10} ${top - 12}`} Z`} fill={color} />
            <path d={slope} {...pen(AMBER, 2, 0.25 * lit)} />
            {range(count).map(j => {
              const left = x + ((j + 0.5) * w) / count - 16 * scale
              const pane = box(left, top + 0.3 * (y - top), 32 * scale, 40 * scale, 3)
              return <rect key={j} {...pane} fill={hexMix("#2a1830", "#ffbf5e", glow(j))} opacity={0.9} />
            })}
          </g>
        )
      })}
    </g>
  )
}

/** Under a light at `x`: [x, width, kind], kind 1 being gold and others amber. */
type Glint = readonly [x: number, width: number, kind?: number]

type WaterProps = { k: string; y?: number; t?: number; children?: ReactNode; glints?: Glint[]; strength?: number }

/** Water below the shore at `y`, with the children mirrored in it. */
function Water({ k, y = 800, t = 0, children, glints = [], strength = 0.55 }: WaterProps) {
  const surface = box(-40, y, W + 80, H + 40 - y)
  return (
    <g>
      <clipPath id={`${k}water`}>
        <rect {...surface} />
      </clipPath>
      <rect {...surface} fill={WATER} />
      <g clipPath={`url(#${k}water)`}>
        <g filter={`url(#${k}refl)`} opacity={f3(strength)}>
          <g transform={path`translate(0 ${2 * y}) scale(1 -1)`}>{children}</g>
        </g>
        {glints.map(([gx, width, kind], i) =>
          range(7).map(j => {
            const [wide, x] = [width * (1 - 0.08 * j), gx + 18 * Math.sin(1.6 * t + 1.3 * j + i)]
            const bar = box(x - wide / 2, y + 18 + 34 * j, wide, 4, 2)
            return <rect key={`${i} ${j}`} {...bar} fill={kind === 1 ? GOLD : AMBER} opacity={f3(0.55 - 0.06 * j)} />
          }),
        )}
      </g>
      <rect {...box(-40, y, W + 80, 3)} fill={AMBER} opacity={0.25} />
    </g>
  )
}

type StreetProps = {
  k: string
  t: number
  lit?: number
  children?: ReactNode
  glints?: Glint[]
  strings?: boolean
  roofY?: number
}

/** An old street by the water, which mirrors the houses and the children. */
function Street({ k, t, lit = 1, children, glints, strings = true, roofY = 800 }: StreetProps) {
  const scene = (
    <>
      <Rooftops y={roofY} lit={lit} seed={`roof-${k.slice(0, 2)}`} scale={0.82} />
      {children}
    </>
  )
  return (
    <g>
      <NightSky k={k} t={t} horizon={roofY} />
      {strings && <LanternString {...{ k, t, lit }} x0={-60} y0={34} x1={1980} y1={70} sag={80} n={13} r={19} />}
      {scene}
      <Water {...{ k, t, glints }} y={roofY - 10}>
        {scene}
      </Water>
    </g>
  )
}

type SlipProps = {
  /** Where it hangs. */
  x: number
  y: number
  w?: number
  h?: number
  text?: string
  t?: number
  phase?: number
  sway?: number
  color?: string
  ink?: string
  font?: string
  flutter?: number
}

/** A strip of paper on a cord, with its text from top to bottom. */
function Slip(props: SlipProps) {
  const { x, y, w = 70, h = 260, text = "", t = 0, phase = 0, sway = 4, flutter = 0 } = props
  const { color = "#ffe3a3", ink = INK, font = POEM_FONT } = props
  const letters = [...text].filter(character => character.trim())
  const size = Math.min(0.62 * w, ((h - 30) / Math.max(1, letters.length)) * 0.92)
  const swing = sway * Math.sin(1.6 * t + phase) + 12 * flutter * Math.sin(9 * t + phase)
  return (
    <g transform={path`rotate(${swing} ${x} ${y})`}>
      <path d={path`M${x} ${y} v26`} {...pen(GOLD, 2, 0.7)} />
      <rect {...box(x - w / 2, y + 26, w, h, 6)} {...pen("rgba(120,60,20,.35)", 2)} fill={color} />
      {letters.map((letter, i) => (
        <text key={i} x={f1(x)} y={f1(y + 46 + size * (i + 0.85))} {...lettering(font, size, ink)}>
          {letter}
        </text>
      ))}
    </g>
  )
}

/** A dark edge for text in front of lit windows. */
const EDGE = { stroke: NIGHT1, strokeWidth: 12, strokeLinejoin: "round", paintOrder: "stroke" } as const
// end of kit

/** A layer of centred text over the riddle card. */
const cardLayer = (top: number, opacity: number): CSSProperties => ({
  position: "absolute",
  left: 1040,
  top,
  width: 740,
  textAlign: "center",
  fontWeight: 700,
  opacity: f3(opacity),
})

/** Two sentences: the riddle, written as it is read; what to guess, and that the answer must wait. */
function Hook(props: SceneInput) {
  const { t, dur, start, chars, at } = cues(props)
  const k = `lo${props.seed}`
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 4.5)
  const hintT = at(txt(props, "hintCue"), s1 + 0.4)
  const secretT = at(txt(props, "secretCue"), s1 + 2.4)
  const lines = list(props, "riddleLines")
  const times = follow(chars(0), hanChars(props.sentences[0]?.text), hanChars(lines.join("")), s0 + 0.6, 0.22)

  const flicker = 1 - 0.06 * Math.max(0, Math.sin(23 * t)) * (1 - sm(t / 0.4))
  const sway = t < hintT ? 2 : 3 + 4 * (1 - sm((t - hintT) / 1.5))
  const hint = clamp((t - hintT + 0.05) / 0.35)
  const shown = staging(t, dur, false)
  return (
    <NightFrame input={props} opacity={edgeFade(t, dur, 0.12)}>
      <Svg>
        <LanternDefs k={k} />
        <Street k={k} t={t} lit={sm(t / 0.6)} glints={[[560, 260, 1]]}>
          <Lantern
            {...{ k, t, sway }}
            x={560}
            y={30}
            r={212}
            ch={txt(props, "lanternChar")}
            lit={mix(0.55, 1, sm(t / 0.3)) * flicker}
          />
        </Street>
        <g opacity={f3(shown)}>
          <g opacity={f3(sm(t / 0.25))}>
            <path d="M680 70 L1010 170" {...pen(GOLD, 3, 0.55)} />
            <rect {...box(1000, 150, 820, 560, 30)} {...pen(GOLD, 5)} fill={PAPER} />
            <rect {...box(1016, 166, 788, 528, 22)} {...pen(SEAL, 2, 0.35)} strokeDasharray="10 8" />
          </g>
          <g transform={`translate(1410 150) scale(${f3(outBack(t / 0.3))})`}>
            <rect {...box(-130, -38, 260, 76, 38)} fill={SEAL} />
            <text
              y={17}
              {...lettering(ROUND_FONT, fitted(txt(props, "riddleTitle"), 46, 220), CREAM)}
              letterSpacing={6}
            >
              {txt(props, "riddleTitle")}
            </text>
          </g>
          <AnswerRow {...{ props, t, s1, secretT }} />
        </g>
      </Svg>
      <div style={{ ...cardLayer(236, shown), font: `700 84px/1.32 ${POEM_FONT}`, color: INK, letterSpacing: 4 }}>
        {lines.map((line, i) => (
          <div key={i} style={{ fontSize: fitted(line, 84, 740) }}>
            <TimedText text={line} times={times.slice(hanChars(lines.slice(0, i).join("")).length)} t={t} />
          </div>
        ))}
      </div>
      <div style={{ ...cardLayer(470, sm(hint) * shown), transform: `scale(${f3(0.85 + 0.15 * outBack(hint))})` }}>
        <span style={HINT}>（{txt(props, "riddleHint")}）</span>
      </div>
    </NightFrame>
  )
}

const HINT: CSSProperties = {
  display: "inline-block",
  padding: "6px 26px",
  borderRadius: 40,
  background: "rgba(255,182,72,.25)",
  border: `2px solid ${AMBER}`,
  font: `700 42px ${ROUND_FONT}`,
  color: "#8a3a12",
  whiteSpace: "nowrap",
}

type AnswerRowProps = { props: SceneInput; t: number; s1: number; secretT: number }

function AnswerRow({ props, t, s1, secretT }: AnswerRowProps) {
  const since = t - secretT
  const swell = 1 + 0.25 * outBack((since + 0.05) / 0.45) * (1 - sm((since - 0.4) / 0.6))
  const shake = since > 0 ? 8 * Math.sin(18 * since) * (1 - sm(since / 0.8)) : 0
  const label = txt(props, "answerLabel")
  return (
    <g opacity={f3(sm((t - s1 + 0.3) / 0.4))}>
      <text x={1150} y={642} {...lettering(ROUND_FONT, fitted(`${label}：`, 44, 140), INK_SOFT)} textAnchor="start">
        {label}：
      </text>
      <g transform={`translate(${f1(1370 + shake)} 622) scale(${f3(swell)})`}>
        <rect {...box(-80, -52, 160, 104, 18)} {...pen(SEAL, 4)} fill="#fff7e4" strokeDasharray="12 8" />
        <text y={30} {...lettering(ROUND_FONT, 84, SEAL)}>
          ？
        </text>
      </g>
      <text x={1490} y={638} {...lettering(ROUND_FONT, 36, SEAL)} textAnchor="start" opacity={f3(clamp(since / 0.3))}>
        {txt(props, "secretNote")}
      </text>
    </g>
  )
}

/** Two sentences: an invitation, with a small lantern that rises and flies to the moon; the blessing, as it is spoken. */
function Close(props: SceneInput) {
  const { t, dur, start, end, chars, at } = cues(props)
  const k = `lc${props.seed}`
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 4)
  const liftT = at(txt(props, "liftCue"), s0 + 1.2)
  const slipT = at(txt(props, "slipCue"), s0 + 2.6)
  const subT = at(txt(props, "subCue"), s1 + 1.6)
  const blessing = hanChars(txt(props, "blessing"))
  const times = follow(chars(1), hanChars(props.sentences[1]?.text), blessing, s1 + 0.3, 0.25)
  const doneT = Math.max(end(1, s1 + 3), (times.at(-1) ?? s1) + 0.6)

  const drop = -420 * (1 - out3(t / 0.7))
  const slipDrop = -60 * (1 - out3((t - slipT + 0.1) / 0.5))
  const lanterns = list(props, "lanternChars")
  const slips = list(props, "slipTexts")
  return (
    <NightFrame input={props} opacity={edgeFade(t, dur, 0.1, 0.6)}>
      <Svg>
        <LanternDefs k={k} />
        <WriteDefs k={k} />
        <Street
          k={k}
          t={t}
          glints={[
            [300, 220],
            [1620, 220],
            [960, 160, 1],
          ]}
        >
          <Moon k={k} x={960} y={mix(270, 220, sm(t / dur))} r={104} />
          {[300, 1620].map((x, i) => (
            <g key={x} transform={path`translate(0 ${drop})`}>
              <g opacity={f3(sm((t - slipT + 0.1) / 0.3))} transform={path`translate(0 ${slipDrop})`}>
                <Slip
                  x={x + swingOf(170, t, 2.5, 2 * i)}
                  y={-24 + lanternHeight(170) - 8}
                  w={74}
                  h={210}
                  text={slips[i]}
                  t={t}
                  phase={1.4 * i}
                  flutter={1 - sm((t - slipT) / 1.2)}
                />
              </g>
              <Lantern {...{ k, t, x }} y={-24} r={170} sway={2.5} phase={2 * i} ch={lanterns[i]} />
            </g>
          ))}
        </Street>
        <HandLantern {...{ k, t, liftT, s1 }} />
        <Glow
          id={`${k}dusk`}
          stops={[
            [0, NIGHT0, 1],
            [0.55, NIGHT0, 0.8],
            [1, NIGHT0, 0],
          ]}
        />
        <ellipse {...oval(960, 660, 760, 260)} fill={`url(#${k}dusk)`} opacity={f3(0.95 * sm((t - s1 + 0.4) / 0.5))} />
        {blessing.map((ch, i) => (
          <Glyph
            key={i}
            id={`${k}b${i}`}
            {...{ k, ch }}
            x={960 + 168 * (i - (blessing.length - 1) / 2)}
            y={560}
            size={150}
            t={t - times[i] + 0.08}
            plan={strokePlan(ch, BRUSH_FONT, 0.42)}
            font={BRUSH_FONT}
            fill={GOLD}
          />
        ))}
        <text
          x={960}
          y={720}
          {...lettering(ROUND_FONT, fitted(txt(props, "blessingSub"), 56, 1120), CREAM)}
          {...EDGE}
          letterSpacing={4}
          opacity={f3(sm((t - subT + 0.05) / 0.4))}
        >
          {txt(props, "blessingSub")}
        </text>
        <text
          x={1340}
          y={808}
          {...lettering(POEM_FONT, 44, AMBER)}
          {...EDGE}
          textAnchor="end"
          opacity={f3(sm((t - doneT) / 0.5))}
        >
          {txt(props, "signature")}
        </text>
        <Seal cx={1400} cy={790} size={64} chars={list(props, "seal")} p={(t - doneT - 0.25) / 0.5} />
      </Svg>
    </NightFrame>
  )
}

/** Comes up from below the frame, and leaves for the moon as the blessing begins. */
function HandLantern({ k, t, liftT, s1 }: { k: string; t: number; liftT: number; s1: number }) {
  const rise = out3((t - liftT + 0.1) / 1.1)
  const away = inOut3((t - s1 + 0.5) / 1.6)
  const opacity = 1 - sm((t - s1 - 0.6) / 0.7)
  if (rise <= 0 || opacity <= 0) return null
  const place = path`translate(${mix(960, 1010, away)} ${mix(mix(1180, 470, rise), 250, away)})`
  return (
    <g transform={`${place} scale(${f3(mix(1, 0.35, away))})`} opacity={f3(opacity)}>
      <path d="M-150 -120 L0 -70" {...pen("#c9932f", 8)} strokeLinecap="round" />
      <Lantern k={k} x={0} y={-70} r={78} cord={20} sway={6} t={1.4 * t} />
    </g>
  )
}
