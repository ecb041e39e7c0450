// Humanity as a crowd of dots. The opening backs away from one person until a disc holds everyone; the ending
// (mode "in") pushes back into that one dot. A counter tells how many people the screen holds.

export const meta = {
  params: {
    mode: "out 是开场：从一个人拉远到所有人；in 是结尾：从所有人推近到一个人",
    stepCues: {
      label: "三次拉远的卡点词",
      type: "list",
      default: ["一百个人", "一万个人", "一百万人"],
      min: 3,
      max: 3,
      maxLength: 24,
      help: "开场：说到这三个词时，画面依次拉远到一百、一万、一百万人",
    },
    finalCue: {
      label: "全景卡点词",
      type: "text",
      default: "八十亿",
      maxLength: 24,
      help: "开场：说到它时，看见整个圆盘",
    },
    countLabel: { label: "计数标签", type: "text", default: "这块屏幕里有", maxLength: 24, help: "计数器上方的小字" },
    unit: { label: "计数单位", type: "text", default: "人", maxLength: 8, help: "跟在计数器后面" },
    unitOne: { label: "单数单位", type: "text", default: "", maxLength: 16, help: "计数为 1 时用；留空则用计数单位" },
    todayLabel: {
      label: "圆盘说明",
      type: "text",
      default: "今天活着的每一个人",
      maxLength: 24,
      help: "开场：写在整个圆盘下方",
    },
    todayNote: {
      label: "总数说明",
      type: "text",
      default: "按 80 亿绘制；联合国估计，2024 年年中约为 81.6 亿",
      maxLength: 100,
      help: "看见整个圆盘时，写在计数器下方",
    },
    zoomCue: {
      label: "推近卡点词",
      type: "text",
      default: "推近",
      maxLength: 24,
      help: "结尾：说到它时，镜头开始推近",
    },
    you: { label: "点旁的字", type: "text", default: "你", maxLength: 12, help: "结尾：写在最后一个点旁边" },
    youCue: { label: "点亮卡点词", type: "text", default: "你", maxLength: 24, help: "结尾：说到它时，最后一个点亮起" },
    fraction: {
      label: "结尾大字",
      type: "text",
      default: "八十亿分之一",
      maxLength: 24,
      help: "结尾：最后一个点下方的大字",
    },
    credit: {
      label: "结尾说明",
      type: "text",
      default: "数据：联合国《世界人口展望 2024》 · 每一帧画面都由代码算出",
      maxLength: 120,
      help: "结尾：数据来源和画面的做法",
    },
  },
}

// kit
import { clamp, easeInOut, type SceneInput, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// The stage and its colours

const W = 1920
const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
const SMALL = 28

type Pal = { bg: string; ink: string; muted: string; accent: string }

/** All but the four colours of the data series follow the work's palette. */
function pal({ theme }: SceneInput): Pal {
  return { bg: theme.background, ink: theme.text, muted: theme.muted, accent: theme.accent }
}

function alpha(color: string, a: number): string {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  if (!digits) return color
  const rgb = Number.parseInt(digits.length === 3 ? digits.replace(/./g, "$&$&") : digits, 16)
  return `rgba(${rgb >> 16},${(rgb >> 8) & 255},${rgb & 255},${a})`
}

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** One stage of a moving value: from where it stands to `target`, starting at second `from`, in `seconds`. */
function glide(value: number, target: number, t: number, from: number, seconds: number, shape = easeInOut) {
  return mix(value, target, shape((t - from) / seconds))
}

function fadeEdges(t: number, dur: number, inS = 0.25, outS = 0.3): number {
  return Math.min(sm(t / inS), sm((dur - t) / outS))
}

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  return {
    s,
    t: props.frame / props.fps,
    dur,
    count: props.sentences.length,
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    at: (phrase: string, fallback: number, occurrence = 0) => (phrase ? s.cue(phrase, occurrence) : null) ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): unknown[] {
  return [params[key], defaultOf(key)].find(Array.isArray) ?? []
}

const fieldOf = (record: unknown, key: string) => (record as Record<string, unknown> | null | undefined)?.[key]
const defaultOf = (key: string) => fieldOf(fieldOf(meta.params, key), "default")

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = { c: Pal; input: SceneInput; opacity: number; vignette?: number; children: ReactNode }

/** The root of every scene, with the finish over all that it holds. */
function Stage({ c, input, opacity, vignette, children }: StageProps) {
  const type = { fontFamily: input.fonts.text, fontVariantNumeric: "tabular-nums" }
  return (
    <div style={{ position: "absolute", inset: 0, ...type, background: c.bg, opacity }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        {children}
        <Finish c={c} vignette={vignette} />
      </div>
    </div>
  )
}

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

type CanvasProps = { frame: number; draw: (ctx: CanvasRenderingContext2D) => void; style?: CSSProperties }

function Canvas({ frame, draw, style }: CanvasProps) {
  return <canvas ref={useCanvas(frame, draw)} width={W} height={H} style={{ ...FILL, ...style }} />
}

function Finish({ c, vignette = 0.35 }: { c: Pal; vignette?: number }) {
  const glow = `radial-gradient(ellipse at 50% 38%, ${alpha(c.ink, 0.045)} 0%, transparent 55%)`
  const corners = `radial-gradient(ellipse at 50% 50%, transparent 52%, rgba(0,0,0,${vignette}) 100%)`
  return (
    <>
      <div style={{ ...FILL, background: glow }} />
      <div style={{ ...FILL, background: corners }} />
    </>
  )
}

// The disc of dots: one dot is a million people

/** A number from 0 up to 1 that is always the same for the same integers. */
function hash(i: number, j: number, k = 0): number {
  const sum = Math.imul(i, 374761393) + Math.imul(j, 668265263) + Math.imul(k, 2147483647)
  const h = Math.imul(sum ^ (sum >>> 13), 1274126177)
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296
}

function fillDot(ctx: CanvasRenderingContext2D, x: number, y: number, r: number): void {
  ctx.beginPath()
  ctx.arc(x, y, r, 0, 6.2832)
  ctx.fill()
}

// The counter

type OdometerProps = { value: number; size: number; color: string; font: string; weight?: number; grouping?: boolean }

/** The last row lets a 9 roll on into 0. */
const WHEEL = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 0]

/** A counter whose digits roll like those of a mileage counter. At a whole number they all rest. */
function Odometer({ value, size, color, font, weight = 800, grouping = true }: OdometerProps) {
  const v = Math.max(0, value)
  const line = 1.1 * size
  const cell: CSSProperties = { display: "inline-block", height: line, verticalAlign: "top", textAlign: "center" }
  const cells: ReactNode[] = []
  for (let d = String(Math.floor(v)).length - 1; d >= 0; d--) {
    const place = 10 ** d
    // All wheels below stand at 9 while a wheel turns.
    const carry = d === 0 ? 0 : sm((v % place) - (place - 1))
    const turned = (Math.floor(v / place) % 10) + carry
    cells.push(
      <span key={d} style={{ ...cell, width: 0.6 * size, overflow: "hidden" }}>
        <span style={{ display: "block", transform: `translateY(${-turned * line}px)` }}>
          {WHEEL.map((digit, row) => (
            <span key={row} style={{ display: "block", height: line }}>
              {digit}
            </span>
          ))}
        </span>
      </span>,
    )
    if (grouping && d > 0 && d % 3 === 0) {
      cells.push(
        <span key={`${d},`} style={{ ...cell, width: 0.26 * size }}>
          ,
        </span>,
      )
    }
  }
  const type = { fontFamily: font, fontSize: size, fontWeight: weight, fontVariantNumeric: "tabular-nums", color }
  return <span style={{ ...cell, ...type, lineHeight: `${line}px`, whiteSpace: "nowrap" }}>{cells}</span>
}

/** The small word above a counter. */
function CounterLabel({ text, c, marginTop }: { text: string; c: Pal; marginTop?: number }) {
  return <div style={{ marginTop, fontSize: SMALL, letterSpacing: 4, fontWeight: 700, color: c.accent }}>{text}</div>
}

/** The word after a counter, `gap` pixels from it, on a line that is `line` pixels high. */
function Unit({ text, c, size, gap, line }: { text: string; c: Pal; size: number; gap: number; line: number }) {
  const place = { marginLeft: gap, verticalAlign: "top", lineHeight: `${line}px` }
  return <span style={{ ...place, fontSize: size, color: c.muted }}>{text}</span>
}
// end of kit

const TOTAL = 8_000_000_000
const CY = 430
const DISC_PX = 330
/** Of the whole crowd, on a grid with one cell for each person. */
const CROWD_RADIUS = Math.sqrt(TOTAL / Math.PI)
const Z_END = Math.log10((W * H) / (DISC_PX / CROWD_RADIUS) ** 2)

/** Pixels per person at zoom level z, at which the screen holds 10^z people. */
const ppuAt = (z: number) => Math.sqrt((W * H) / 10 ** z)

/** The camera's zoom level and centre, then the strengths of the viewer's dot, counter, whole disc and scene. */
type Shot = { z: number; x: number; you: number; counter: number; full: number; opacity: number }

export default function Zoom(props: SceneInput) {
  const look = { c: pal(props), font: props.fonts.text, input: props }
  const { c } = look
  const isEnding = props.params.mode === "in"
  const shot = isEnding ? ending(props) : opening(props)
  const { z, x, you, full } = shot
  const ppu = ppuAt(z)
  const count = crowdCount(ppu, TOTAL)
  const radius = CROWD_RADIUS * ppu
  const unit = (count < 2 && txt(props, "unitOne")) || txt(props, "unit")

  return (
    <Stage {...look} opacity={shot.opacity} vignette={0.5}>
      <Canvas frame={props.frame} draw={ctx => drawCrowd(ctx, { x, y: CY, ppu, total: TOTAL, c, you })} />
      <Underlays bg={c.bg} opacity={sm((z - 2.5) / 1.5) * (1 - full)} />
      <Svg style={{ opacity: full }}>
        <circle
          cx={x}
          cy={CY}
          r={radius + 14}
          fill="none"
          stroke={alpha(c.ink, 0.22)}
          strokeWidth={1.5}
          strokeDasharray="3 9"
          display={full > 0 ? undefined : "none"}
        />
        {!isEnding && (
          <text x={x} y={CY + radius + 60} textAnchor="middle" fontSize={28} letterSpacing={4} fill={c.muted}>
            {txt(props, "todayLabel")}
          </text>
        )}
      </Svg>
      <div style={{ position: "absolute", left: 120, top: 250, opacity: shot.counter }}>
        <CounterLabel text={txt(props, "countLabel")} c={c} />
        <div style={{ marginTop: 10, whiteSpace: "nowrap" }}>
          <Odometer value={count} size={84} color={c.ink} font={look.font} />
          <Unit text={full > 0.5 ? `+ ${unit}` : unit} c={c} size={34} gap={14} line={92} />
        </div>
        <div style={{ marginTop: 12, fontSize: SMALL, color: c.muted, opacity: full }}>{txt(props, "todayNote")}</div>
      </div>
      {isEnding && <LastWords props={props} shot={shot} />}
    </Stage>
  )
}

function opening(props: SceneInput): Shot {
  const { t, dur, at, start } = cues(props)
  const stepCue = (i: number) => String(list(props, "stepCues")[i] ?? "")
  const hundred = at(stepCue(0), start(1, 2.4) + 0.4)
  const tenThousand = at(stepCue(1), hundred + 1)
  const million = at(stepCue(2), tenThousand + 1)
  const lastPull = start(2, million + 1.6)
  const everyone = at(txt(props, "finalCue"), lastPull + 1.2)

  let z = glide(0, 2, t, hundred - 0.15, 0.75)
  z = glide(z, 4, t, tenThousand - 0.15, 0.75)
  z = glide(z, 6, t, million - 0.15, 0.75)
  z = glide(z, Z_END, t, lastPull, Math.max(1.2, everyone + 0.6 - lastPull))
  return {
    z,
    x: mix(960, 1250, sm((z - 7) / 3.5)),
    you: 1 - sm((z - 3.2) / 1.2),
    counter: sm((t - 0.3) / 0.5),
    full: sm((z - (Z_END - 0.25)) / 0.2),
    opacity: fadeEdges(t, dur, 0.4, 0.05),
  }
}

function endingTimes(props: SceneInput) {
  const { at, start } = cues(props)
  const zoomAt = at(txt(props, "zoomCue"), start(0, 0.4) + 1)
  return { zoomAt, youAt: at(txt(props, "youCue"), start(1, zoomAt + 2) + 0.2) }
}

function ending(props: SceneInput): Shot {
  const { t, dur } = cues(props)
  const { zoomAt, youAt } = endingTimes(props)
  const z = glide(Z_END, 0, t, zoomAt - 0.8, Math.max(2, youAt - zoomAt + 0.6))
  return {
    z,
    x: mix(1250, 960, sm((Z_END - z - 0.5) / 3)),
    you: sm((t - youAt + 0.1) / 0.4),
    counter: 1 - sm((t - youAt) / 0.4),
    full: 1 - sm((Z_END - z - 0.05) / 0.2),
    opacity: fadeEdges(t, dur, 0.2, 0.6),
  }
}

/** The people on screen: the part of the screen's area that lies inside the crowd's disc, summed in columns. */
function crowdCount(ppu: number, total: number): number {
  const radius = Math.sqrt(total / Math.PI)
  const halfWidth = Math.min(radius, W / 2 / ppu)
  const column = (2 * halfWidth) / 400
  let area = 0
  for (let i = 0; i < 400; i++) {
    const x = -halfWidth + (i + 0.5) * column
    area += Math.min(2 * Math.sqrt(Math.max(0, radius ** 2 - x ** 2)), H / ppu) * column
  }
  // The sum's rounding error must not turn 100 into 99.999…, which has a digit less.
  return clamp(Number(area.toPrecision(12)), 1, total)
}

type Crowd = { x: number; y: number; ppu: number; total: number; c: Pal; you: number }

function drawCrowd(ctx: CanvasRenderingContext2D, crowd: Crowd): void {
  const { x, y, ppu, c, you } = crowd
  ctx.fillStyle = c.ink
  for (const level of [0, 1, 2, 3]) drawLevel(ctx, crowd, level)
  if (you > 0) {
    const r = Math.max(4, clamp(0.28 * ppu, 0.9, 10))
    ctx.globalAlpha = you
    ctx.fillStyle = c.accent
    fillDot(ctx, x, y, r)
    ctx.strokeStyle = c.accent
    ctx.lineWidth = 3
    ctx.beginPath()
    ctx.arc(x, y, 2.4 * r + 8, 0, 6.2832)
    ctx.stroke()
  }
  ctx.globalAlpha = 1
}

/** A dot of level k stands for 100^k people. Each level hands over to the next before its dots run together. */
function drawLevel(ctx: CanvasRenderingContext2D, { x, y, ppu, total }: Crowd, level: number): void {
  const step = 10 ** level * ppu
  const fadeIn = level === 0 ? 1 : sm((170 - step) / 90)
  const fadeOut = level === 3 ? 1 : sm((step - 6.5) / 5)
  const opacity = fadeIn ** 2 * fadeOut
  if (opacity <= 0.01 || step < 6) return

  // The last level has the salts of drawDisc, so that the next scene finds every dot in its place.
  const [saltX, saltY, saltShade] = level === 3 ? [3, 7, 11] : [level + 20, level + 40, level + 60]
  const r = clamp(0.28 * step, 0.9, 10)
  const rimSquared = total / Math.PI / 100 ** level
  const columns = Math.ceil((W / 2 + 40) / step)
  const rows = Math.ceil((H / 2 + 40) / step)
  for (let i = -columns; i <= columns; i++) {
    for (let j = -rows; j <= rows; j++) {
      if (i * i + j * j > rimSquared) continue
      const jitter = level === 0 && i === 0 && j === 0 ? 0 : 0.5
      const jx = (hash(i, j, saltX) - 0.5) * jitter
      const jy = (hash(j, i, saltY) - 0.5) * jitter
      ctx.globalAlpha = opacity * (0.72 + 0.28 * hash(i, j, saltShade))
      fillDot(ctx, x + (i + jx) * step, y + (j + jy) * step, r)
    }
  }
}

/** Keeps the counter and the captions readable over a screen full of dots. */
function Underlays({ bg, opacity }: { bg: string; opacity: number }) {
  const counter = `linear-gradient(to right, ${alpha(bg, 0.92)} 0%, ${alpha(bg, 0.75)} 30%, ${alpha(bg, 0)} 52%)`
  const captions = `linear-gradient(to bottom, ${alpha(bg, 0)} 66%, ${alpha(bg, 0.88)} 82%, ${alpha(bg, 0.88)} 100%)`
  return (
    <>
      <div style={{ ...FILL, background: counter, opacity }} />
      <div style={{ ...FILL, background: captions, opacity }} />
    </>
  )
}

function LastWords({ props, shot }: { props: SceneInput; shot: Shot }) {
  const c = pal(props)
  const since = cues(props).t - endingTimes(props).youAt
  const large: CSSProperties = { position: "absolute", fontSize: 64, fontWeight: 800 }
  const centred: CSSProperties = { position: "absolute", left: 0, right: 0, textAlign: "center" }
  const rise = { opacity: sm((since - 0.2) / 0.6), transform: `translateY(${20 * (1 - out3((since - 0.2) / 0.8))}px)` }
  return (
    <>
      <div
        style={{ ...large, left: shot.x + 50, top: CY - 24, lineHeight: "48px", color: c.accent, opacity: shot.you }}
      >
        {txt(props, "you")}
      </div>
      <div style={{ ...large, ...centred, ...rise, top: 560, letterSpacing: 6, color: c.ink }}>
        {txt(props, "fraction")}
      </div>
      <div
        style={{
          ...centred,
          top: 690,
          fontSize: SMALL,
          letterSpacing: 1,
          color: c.muted,
          opacity: sm((since - 1.4) / 0.6),
        }}
      >
        {txt(props, "credit")}
      </div>
    </>
  )
}
