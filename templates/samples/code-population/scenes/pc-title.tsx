// The title card. It takes over the disc on which the opening zoom ends, dims it and lets it drift aside.

export const meta = {
  params: {
    kicker: { label: "小标签", type: "text", default: "世界人口", maxLength: 24, help: "片名上方的小字" },
    title: { label: "片名", type: "text", default: "八十亿人", maxLength: 24, help: "只排一行，不换行" },
    subtitle: {
      label: "副标题",
      type: "text",
      default: "我们还会一直变多吗？",
      maxLength: 40,
      help: "片名下方的一行字",
    },
    source: {
      label: "数据说明",
      type: "text",
      default: "主要数据：联合国《世界人口展望 2024》。每个数字的出处，见本片的来源说明。",
      maxLength: 160,
      help: "画面底部的一行小字",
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

const fieldOf = (record: unknown, key: string) => (record as Record<string, unknown> | null | undefined)?.[key]
const defaultOf = (key: string) => fieldOf(fieldOf(meta.params, key), "default")

// Curves

type Point = readonly [x: number, y: number]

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

type BlockProps = { c: Pal; font: string; p?: number; x?: number; y?: number }

/** Where the figures come from: one line just above the captions. */
function Source({ text, c, font, p = 1, x = 120, y = 866 }: { text: string } & BlockProps) {
  if (!text) return null
  const place: CSSProperties = { position: "absolute", left: x, right: 80, top: y, overflow: "hidden" }
  const type: CSSProperties = { fontFamily: font, fontSize: SMALL, lineHeight: 1.25, whiteSpace: "nowrap" }
  return <div style={{ ...place, ...type, color: alpha(c.muted, 0.9), opacity: p }}>{text}</div>
}

// The disc of dots: one dot is a million people

/** A number from 0 up to 1 that is always the same for the same integers. */
function hash(i: number, j: number, k = 0): number {
  const sum = Math.imul(i, 374761393) + Math.imul(j, 668265263) + Math.imul(k, 2147483647)
  const h = Math.imul(sum ^ (sum >>> 13), 1274126177)
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296
}

/** Grid points from the centre outwards, so that the first n of them always form a disc. */
const LATTICE = /* @__PURE__ */ latticeWithin(62)

function latticeWithin(radius: number): Point[] {
  const points: Point[] = []
  for (let i = -radius; i <= radius; i++) {
    for (let j = -radius; j <= radius; j++) if (i * i + j * j <= radius * radius) points.push([i, j])
  }
  const distance = (point: Point) => point[0] ** 2 + point[1] ** 2
  const angle = (point: Point) => Math.atan2(point[1], point[0])
  return points.sort((a, b) => distance(a) - distance(b) || angle(a) - angle(b))
}

/** In steps of the grid. */
const discRadius = (n: number) => Math.sqrt(n / Math.PI)

type Disc = {
  x: number
  y: number
  spacing: number
  /** The fraction is the opacity of the last dot. */
  n: number
  colorOf: (i: number) => string
  alphaOf?: (i: number) => number
  size?: number
  angle?: number
}

/** The disc moves and turns in here, never by a CSS transform: a resampled bitmap may differ between two renders. */
function drawDisc(ctx: CanvasRenderingContext2D, disc: Disc): void {
  const { x, y, spacing, colorOf, alphaOf, size = 0.28, angle = 0 } = disc
  const n = Math.min(LATTICE.length, disc.n)
  const r = clamp(spacing * size, 0.9, 7)
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  for (let i = 0; i < n; i++) {
    const opacity = Math.min(1, n - i) * (alphaOf?.(i) ?? 1)
    if (opacity <= 0.01) continue
    const gi = LATTICE[i][0]
    const gj = LATTICE[i][1]
    const px = (gi + (hash(gi, gj, 3) - 0.5) * 0.5) * spacing
    const py = (gj + (hash(gj, gi, 7) - 0.5) * 0.5) * spacing
    ctx.fillStyle = colorOf(i)
    ctx.globalAlpha = opacity * (0.72 + 0.28 * hash(gi, gj, 11))
    fillDot(ctx, x + px * cos - py * sin, y + px * sin + py * cos, r)
  }
  ctx.globalAlpha = 1
}

function fillDot(ctx: CanvasRenderingContext2D, x: number, y: number, r: number): void {
  ctx.beginPath()
  ctx.arc(x, y, r, 0, 6.2832)
  ctx.fill()
}
// end of kit

export default function Title(props: SceneInput) {
  const { t, dur } = cues(props)
  const look = { c: pal(props), font: props.fonts.text, input: props }
  const { c } = look

  const x = glide(1250, 1420, t, 0, 1.4)
  const disc = { x, y: 430, spacing: 330 / discRadius(8000), n: 8000, angle: t * 0.021, colorOf: () => c.ink }
  const wipe = out3((t - 0.25) / 0.8)
  const rule = out3((t - 0.7) / 0.7)
  const sub = sm((t - 1.1) / 0.5)

  return (
    <Stage {...look} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <div style={{ ...FILL, opacity: mix(1, 0.32, sm(t / 0.8)) }}>
        <Canvas frame={props.frame} draw={ctx => drawDisc(ctx, disc)} />
      </div>
      <div style={{ position: "absolute", left: 120, top: 270, color: c.ink }}>
        <div style={{ fontSize: 26, letterSpacing: 8, fontWeight: 700, color: c.accent, opacity: sm(t / 0.4) }}>
          {txt(props, "kicker")}
        </div>
        <div
          style={{
            marginTop: 18,
            fontSize: 128,
            fontWeight: 900,
            letterSpacing: 4,
            whiteSpace: "nowrap",
            clipPath: `inset(-20% ${(1 - wipe) * 100}% -20% 0)`,
          }}
        >
          {txt(props, "title")}
        </div>
        <div style={{ marginTop: 26, width: 520 * rule, height: 4, background: c.accent }} />
        <div style={{ marginTop: 26, fontSize: 36, letterSpacing: 2, opacity: 0.86 * sub }}>
          {txt(props, "subtitle")}
        </div>
      </div>
      <Source text={txt(props, "source")} {...look} p={sub} y={800} />
    </Stage>
  )
}
