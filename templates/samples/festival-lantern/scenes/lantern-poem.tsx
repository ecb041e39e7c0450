// A famous line about the festival night: its title, the line as it is read, and what its two pictures mean.

export const meta = {
  title: "元宵节 · 词里的名句",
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
    part: "用法：poem 名句（改画面请改代码）",
    workTitle: {
      label: "词牌 · 题目",
      type: "list",
      default: ["青玉案", "元夕"],
      min: 1,
      max: 2,
      maxLength: 5,
      help: "两项之间画一个间隔点",
    },
    author: { label: "朝代 · 作者", type: "text", default: "宋 · 辛弃疾", maxLength: 10 },
    authorCue: { label: "作者出现的卡点词", type: "text", default: "辛弃疾", maxLength: 8 },
    eraTag: { label: "年代标签", type: "text", default: "八百多年前", maxLength: 8 },
    lines: {
      label: "名句（每行一项）",
      type: "list",
      default: ["东风夜放花千树", "更吹落星如雨"],
      min: 1,
      max: 2,
      maxLength: 8,
      help: "第 2 句念到哪个字写哪个字，与第 2 句原文的字一一对应",
    },
    pinyin: {
      label: "拼音（每行一项）",
      type: "list",
      default: ["dōng fēng yè fàng huā qiān shù", "gèng chuī luò xīng rú yǔ"],
      max: 2,
      maxLength: 40,
      help: "音节用空格隔开；留空不显示",
    },
    bloomCue: { label: "灯树开花的卡点词", type: "text", default: "花千树", maxLength: 8 },
    rainCue: { label: "烟火落下的卡点词", type: "text", default: "星如雨", maxLength: 8 },
    notes: {
      label: "讲解标签（两项）",
      type: "list",
      default: ["花千树 = 满街花灯", "星如雨 = 烟火落下"],
      min: 2,
      max: 2,
      maxLength: 14,
      help: "第 3 句念到对应卡点词时出现",
    },
    noteCues: {
      label: "讲解标签的卡点词（两项）",
      type: "list",
      default: ["花灯", "烟火"],
      min: 2,
      max: 2,
      maxLength: 8,
    },
  },
}

export default function LanternPoem(props: SceneInput) {
  return <Poem {...props} />
}

// kit ../poem-stork-tower/kit.tsx
import { clamp, type Fonts, type SceneInput, type SceneMeta, type Sentence, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- The film's look ----

const INK = "#1d2b2a"
const INK_SOFT = "#3f5552"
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
function WriteLine(props: WriteLineProps) {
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

type Leader = { color: string; opacity: number; width: number; dash: string; dot: string; dotRadius: number }
const GOLD_LEADER: Leader = { color: GOLD, opacity: 0.85, width: 3, dash: "7 7", dot: GOLD, dotRadius: 7 }

type TagProps = {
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
function BaseTag(props: TagProps & { font: string; leader?: Leader }) {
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
const ORANGE = "#ff8a3d"
const RED = "#d8352a"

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

const Label = (props: TagProps) => <BaseTag {...props} font={props.font ?? ROUND_FONT} />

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

/** Paving below the houses where there is no water, warm where lamps hang above it. */
function Ground({ k, y, lamps }: { k: string; y: number; lamps: number[] }) {
  return (
    <g>
      <Gradient id={`${k}ground`} colors={["#3a1c46", "#160a26"]} />
      <rect {...box(-40, y, W + 80, H + 40 - y)} fill={`url(#${k}ground)`} />
      {lamps.map(x => (
        <ellipse key={x} {...oval(x, y + 50, 260, 60)} fill={`url(#${k}halo)`} />
      ))}
    </g>
  )
}

type FireworkProps = {
  x: number
  y: number
  /** The second of the burst. */
  at: number
  t: number
  n?: number
  R?: number
  color?: string
  seed?: string
  life?: number
}

function Firework({ x, y, at, t, n = 22, R = 190, color = GOLD, seed = "fw", life = 2.6 }: FireworkProps) {
  const u = t - at
  if (u < -0.6 || u > life) return null
  if (u < 0) return <circle cx={f1(x)} cy={f1(y + 420 * (1 - out3((u + 0.6) / 0.6)))} r={5} fill={color} />
  const random = seeded(seed)
  const spread = out3(u / 0.7)
  const fall = 70 * Math.max(0, u - 0.35) ** 2
  const rays = range(n).map(i => {
    const [angle, reach] = [(6.283 * i) / n + 0.2 * random(), 0.75 + 0.35 * random()]
    const [dx, dy] = [Math.cos(angle), Math.sin(angle)].map(part => part * R * reach * spread)
    const along = (part: number, sunk: number) => [x + part * dx, y + part * dy + sunk * fall]
    return { head: along(1, 1), tail: along(0.78, 0.8), trail: along(0.4, 0.5) }
  })
  return (
    <g opacity={f3(1 - sm((u - 0.55 * life) / (0.45 * life)))}>
      <circle cx={f1(x)} cy={f1(y)} r={f1(40 * (1 - clamp(u / 0.25)))} fill="#fff6d0" />
      <path d={rays.map(({ tail, trail }) => through([trail, tail])).join(" ")} {...pen(color, 2, 0.35)} />
      <path
        d={rays.map(({ head, tail }) => through([tail, head])).join(" ")}
        {...pen(color, 3.5)}
        strokeLinecap="round"
      />
      {rays.map(({ head }, i) => (
        <circle key={i} cx={f1(head[0])} cy={f1(head[1])} r={4.5} fill="#fff3c0" />
      ))}
    </g>
  )
}

type Branch = { from: Point; to: Point; width: number }

/** A tree's branches, and the points on which lanterns hang. */
function treeTips(seed: string, x: number, base: number, h: number): { tips: Point[]; segs: Branch[] } {
  const random = seeded(seed)
  const tips: Point[] = []
  const segs: Branch[] = []
  function grow(from: Point, angle: number, length: number, depth: number): void {
    const along = (part: number): Point => [
      from[0] + part * length * Math.cos(angle),
      from[1] + part * length * Math.sin(angle),
    ]
    const to = along(1)
    segs.push({ from, to, width: Math.max(2, 3.2 * depth) })
    if (depth === 1) {
      tips.push(to)
      return
    }
    grow(to, angle - 0.42 - 0.25 * random(), length * (0.68 + 0.1 * random()), depth - 1)
    grow(to, angle + 0.38 + 0.25 * random(), length * (0.66 + 0.1 * random()), depth - 1)
    if (depth > 2 && random() > 0.5) tips.push(along(0.7))
  }
  grow([x, base], -Math.PI / 2, 0.32 * h, 5)
  return { tips, segs }
}

type LanternTreeProps = { k: string; x: number; base: number; h: number; bloom?: number; t?: number; seed?: string }

/** A bare tree whose lanterns open like blossoms, from the left of the crown to its right. */
function LanternTree({ k, x, base, h, bloom = 0, t = 0, seed = "tree" }: LanternTreeProps) {
  const { tips, segs } = treeTips(seed, x, base, h)
  return (
    <g>
      {segs.map(({ from, to, width }, i) => (
        <path key={i} d={through([from, to])} {...pen("#140a1c", width)} strokeLinecap="round" />
      ))}
      {tips.map(([tx, ty], i) => {
        const order = (tx - (x - 0.6 * h)) / (1.2 * h)
        const p = clamp((1.6 * bloom - 0.6 * order) * 2.2)
        if (p <= 0) return null
        const r = 13 * outBack(p)
        const y = ty + 14 + 2 * Math.sin(2 * t + i)
        return (
          <g key={i}>
            <circle cx={f1(tx)} cy={f1(y)} r={f1(2.6 * r)} fill={`url(#${k}halo)`} />
            <ellipse {...oval(tx, y, r, 1.3 * r)} fill={[AMBER, RED, ORANGE][i % 3]} />
          </g>
        )
      })}
    </g>
  )
}
// end of kit

const TREES = [
  { x: 170, h: 560, seed: "tree-a", late: 0.1 },
  { x: 520, h: 470, seed: "tree-b", late: 0 },
  { x: 1400, h: 470, seed: "tree-c", late: 0 },
  { x: 1760, h: 560, seed: "tree-d", late: 0.1 },
]

const FIREWORKS = [
  { x: 300, y: 230, delay: 0, color: GOLD },
  { x: 1630, y: 250, delay: 0.25, color: "#ffb0a0" },
  { x: 1180, y: 150, delay: 0.5, color: AMBER },
  { x: 700, y: 170, delay: 0.7, color: "#ffe0a8" },
]

/** Three sentences: who wrote it; the line itself; the line in plain words. */
function Poem(props: SceneInput) {
  const { t, dur, start, chars, at } = cues(props)
  const k = `lp${props.seed}`
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 3.6)
  const s2 = start(2, s1 + 4.6)
  const bloomT = at(txt(props, "bloomCue"), s1 + 1.4)
  const rainT = at(txt(props, "rainCue"), s1 + 3)
  const noteCues = list(props, "noteCues")
  const noteTimes = [at(noteCues[0], s2 + 0.3), at(noteCues[1], s2 + 2.2)]
  const rows = list(props, "lines").map(hanChars)
  const times = follow(chars(1), hanChars(props.sentences[1]?.text), rows.flat(), s1 + 0.3, 0.25)
  const pinyin = syllablesOf(props)

  const bloom = 0.14 * sm(t / 0.8) + 0.86 * clamp((t - bloomT + 0.1) / 1.4)
  return (
    <NightFrame input={props} opacity={edgeFade(t, dur, 0.12)}>
      <Svg>
        <LanternDefs k={k} />
        <WriteDefs k={k} />
        <NightSky k={k} t={t} horizon={880} />
        <Rooftops y={900} lit={0.6 + 0.4 * bloom} seed="roof-poem" scale={0.6} />
        <Ground k={k} y={900} lamps={TREES.map(({ x }) => x)} />
        {TREES.map(({ late, ...tree }) => (
          <LanternTree key={tree.seed} {...{ k, t }} {...tree} base={940} bloom={clamp(1.25 * bloom - late)} />
        ))}
        {FIREWORKS.map(({ x, y, delay, color }, i) => (
          <g key={i}>
            <Firework {...{ x, y, t, color }} at={rainT + delay} seed={`fw${i}`} R={170} />
            <Firework {...{ t, color }} x={x + 40} y={y + 30} at={noteTimes[1] + 0.6 * delay} seed={`fx${i}`} R={150} />
          </g>
        ))}
        <g opacity={f3(staging(t, dur, false))}>
          <WorkTitle {...{ props, k, t, s0, s1 }} />
          <rect
            {...box(300, 240, 1320, 460, 34)}
            {...pen(GOLD, 5)}
            fill="rgba(251,234,203,.94)"
            opacity={f3(sm((t - s1 + 0.5) / 0.5))}
          />
          {rows.slice(0, 2).map((row, r) => (
            <g key={r}>
              <WriteDefs k={`${k}l${r}`} />
              <WriteLine
                k={`${k}l${r}`}
                t={t}
                chars={row}
                py={pinyin[r]}
                times={times.slice(r ? rows[0].length : 0)}
                cx={960}
                cy={400 + 200 * r}
                size={116}
                maxWidth={1180}
                fonts={props.fonts}
                pySize={34}
                plate={false}
              />
            </g>
          ))}
          {list(props, "notes")
            .slice(0, 2)
            .map((note, i) => (
              <Label key={i} x={[480, 1440][i]} y={760} size={42} text={note} p={(t - noteTimes[i] + 0.05) / 0.4} />
            ))}
        </g>
      </Svg>
    </NightFrame>
  )
}

/** An empty list, which elsewhere stands for the default, shows no pinyin. */
function syllablesOf(props: SceneInput): string[][] {
  const given = props.params.pinyin
  const rows = Array.isArray(given) ? given.map(String) : list(props, "pinyin")
  return rows.map(row => row.split(/\s+/).filter(Boolean))
}

type WorkTitleProps = { props: SceneInput; k: string; t: number; s0: number; s1: number }

/** Written large during the first sentence; then it moves up and makes room for the line. */
function WorkTitle({ props, k, t, s0, s1 }: WorkTitleProps) {
  const authorT = cues(props).at(txt(props, "authorCue"), s0 + 1.2)
  const parts = list(props, "workTitle").map(hanChars).slice(0, 2)
  const title = parts.flat()
  const [first, second] = [parts[0]?.length ?? 0, parts[1]?.length ?? 0]
  const gap = second ? 70 : 0
  const left = 960 - (140 * title.length + gap) / 2
  const each = clamp((Math.max(s0 + 1.5, s1 - 0.6) - 0.15) / Math.max(1, title.length), 0.25, 0.5)
  const up = inOut3((t - s1 + 0.6) / 0.8)
  const place = `translate(960 ${f1(mix(380, 150, up))}) scale(${f4(mix(1, 0.46, up))}) translate(-960 -380)`
  return (
    <>
      <g transform={place}>
        {title.map((ch, i) => (
          <Glyph
            key={i}
            id={`${k}t${i}`}
            {...{ k, ch }}
            x={left + 140 * (i + 0.5) + (i < first ? 0 : gap)}
            y={380}
            size={128}
            t={t - 0.15 - i * each}
            plan={strokePlan(ch, BRUSH_FONT, 1.5 * each)}
            font={BRUSH_FONT}
            fill={GOLD}
          />
        ))}
        {gap > 0 && (
          <circle
            cx={left + 140 * first + gap / 2}
            cy={380}
            r={10}
            fill={GOLD}
            opacity={f3(clamp((t - 0.15 - first * each) / 0.3))}
          />
        )}
        <text
          x={960}
          y={520}
          {...lettering(POEM_FONT, 60, CREAM)}
          letterSpacing={6}
          opacity={f3(sm((t - authorT + 0.05) / 0.4))}
        >
          {txt(props, "author")}
        </text>
      </g>
      <g opacity={f3(1 - up)}>
        <Label x={960} y={640} size={44} text={txt(props, "eraTag")} p={(t - s0 + 0.1) / 0.4} />
      </g>
    </>
  )
}
