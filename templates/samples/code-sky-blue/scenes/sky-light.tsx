// Light before any sky: a prism spreads it into wavelengths, a molecule scatters it, and a law says by how much.

export const meta = {
  params: {
    part: "prism（棱镜）、scatter（散射）或 formula（公式）；每一种的画面在代码里改",
    colorNames: {
      label: "颜色名",
      type: "list",
      default: ["紫", "蓝", "青", "绿", "黄", "橙", "红"],
      min: 7,
      max: 7,
      maxLength: 6,
      help: "棱镜：从紫到红，写在光谱上方",
    },
    rainbowCue: { label: "散开卡点词", type: "text", default: "彩虹", maxLength: 16, help: "棱镜：说到它时白光散开" },
    violetCue: { label: "紫光卡点词", type: "text", default: "四百", maxLength: 16, help: "棱镜：标出 400 nm" },
    redCue: { label: "红光卡点词", type: "text", default: "七百", maxLength: 16, help: "棱镜：标出 700 nm" },
    prismLabel: {
      label: "棱镜说明",
      type: "text",
      default: "按折射定律逐个波长算出",
      maxLength: 48,
      help: "棱镜：写在棱镜下方",
    },
    whiteLabel: { label: "白光", type: "text", default: "阳光", maxLength: 16, help: "棱镜：写在入射光上方" },
    waveLabel: {
      label: "波长说明",
      type: "text",
      default: "蓝光的一个波长：450 nm",
      maxLength: 48,
      help: "散射：写在波的上方",
    },
    moleculeLabel: {
      label: "分子说明",
      type: "text",
      default: "空气分子约 0.3 nm，这里再放大 300 倍",
      maxLength: 48,
      help: "散射：写在放大镜旁",
    },
    ratioCue: { label: "大小卡点词", type: "text", default: "上千倍", maxLength: 16, help: "散射：说到它时写出倍数" },
    ratioText: {
      label: "大小对比",
      type: "text",
      default: "波长是分子的 1500 倍",
      maxLength: 30,
      help: "散射：比较大小的结论",
    },
    bounceCue: {
      label: "散射卡点词",
      type: "text",
      default: "四面八方",
      maxLength: 16,
      help: "散射：说到它时画出各个方向的强弱",
    },
    nameCue: { label: "名称卡点词", type: "text", default: "瑞利散射", maxLength: 24, help: "散射：说到它时写出名称" },
    scatterName: { label: "名称", type: "text", default: "瑞利散射", maxLength: 24, help: "散射：最大的一行字" },
    patternLabel: {
      label: "图形说明",
      type: "text",
      default: "各方向强弱：1 + cos²θ",
      maxLength: 30,
      help: "散射：写在图形旁",
    },
    terms: {
      label: "各项名称",
      type: "list",
      default: ["散射强度", "波长", "四次方"],
      min: 3,
      max: 3,
      maxLength: 10,
      help: "公式：I、λ 和 4 的名称",
    },
    termCues: {
      label: "公式卡点词",
      type: "list",
      default: ["强度", "波长", "四次方", "反比"],
      min: 4,
      max: 4,
      maxLength: 12,
      help: "公式：依次写出 I、λ、4 和 ∝ 1/",
    },
    blueCue: { label: "蓝光卡点词", type: "text", default: "四百五十", maxLength: 16, help: "公式：标出 450 nm" },
    redCue2: { label: "红光卡点词", type: "text", default: "七百", maxLength: 16, help: "公式：标出 700 nm" },
    stepCue: { label: "计算卡点词", type: "text", default: "算一算", maxLength: 16, help: "公式：开始代入数字" },
    resultCue: {
      label: "结果卡点词",
      type: "text",
      default: "五点九",
      maxLength: 16,
      help: "公式：写出结果，画出方块",
    },
    blueName: { label: "蓝光", type: "text", default: "蓝光", maxLength: 8, help: "公式：标记和方块的名称" },
    redName: { label: "红光", type: "text", default: "红光", maxLength: 8, help: "公式：标记和方块的名称" },
    curveLabel: {
      label: "曲线说明",
      type: "text",
      default: "散射强度，把 700 nm 当作 1",
      maxLength: 48,
      help: "公式：写在曲线上方",
    },
  },
}

// kit
import { clamp, easeInOut, type SceneInput, seeded, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// Light. Wavelengths are in nanometres; a colour is linear sRGB, relative until `tone` or `hue` brings it into 0 to 1.

type V3 = readonly [number, number, number]

/**
 * Runs `change` on the three channels in order and hands it the channel's index too. The result is
 * a new tuple, so the colour passed in stays as it was.
 */
const each = ([a, b, c]: V3, change: (v: number, i: number) => number): V3 => [change(a, 0), change(b, 1), change(c, 2)]

/**
 * Wavelengths from 380 to 720 nm, both ends included. `step` has to divide 340: with 10 the length
 * is 340 / 10 + 1 = 35 and the last value is 380 + 34 · 10 = 720.
 */
const samples = (step: number) => Array.from({ length: 340 / step + 1 }, (_, i) => 380 + i * step)

/**
 * The shared grid of the spectrum. `SUN`, `SUN_CDF` and `RAYS` hold one entry per wavelength in
 * this order, so index 17 is 550 nm in them too. Another step would break the code that counts on
 * 34 intervals or on index 17.
 */
const LAM = /* @__PURE__ */ samples(10)

/**
 * A bell curve with two widths: `s1` applies below the peak at `mu`, `s2` from the peak upwards.
 * The peak is 1, and one width away from it the value is exp(-0.5) ≈ 0.61.
 */
const lobe = (x: number, mu: number, s1: number, s2: number) => Math.exp(-0.5 * ((x - mu) / (x < mu ? s1 : s2)) ** 2)

/** The eye's colour matching functions (CIE 1931), as sums of lobes. */
const cmf = (l: number): V3 => [
  1.056 * lobe(l, 599.8, 37.9, 31) + 0.362 * lobe(l, 442, 16, 26.7) - 0.065 * lobe(l, 501.1, 20.4, 26.2),
  0.821 * lobe(l, 568.8, 46.9, 40.5) + 0.286 * lobe(l, 530.9, 16.3, 31.1),
  1.217 * lobe(l, 437, 11.8, 36) + 0.681 * lobe(l, 459, 26, 13.8),
]

/** A black body's radiance, without the constant factor. The sun is one of 5778 K. */
function planck(l: number, kelvin = 5778): number {
  // The exponent must be free of units, and its constant is in metre kelvins, so the nanometres
  // become metres first.
  const m = l * 1e-9
  return 1 / (m ** 5 * (Math.exp(0.014388 / (m * kelvin)) - 1))
}

/**
 * From CIE XYZ to linear sRGB. Pure spectral colours lie outside what sRGB can show, so channels
 * can come out negative; they are left that way here and cut in `hue`.
 */
const toRgb = ([x, y, z]: V3): V3 => [
  3.2406 * x - 1.5372 * y - 0.4986 * z,
  -0.9689 * x + 1.8758 * y + 0.0415 * z,
  0.0557 * x - 0.204 * y + 1.057 * z,
]
/**
 * `planck` leaves out its constant factor, so these numbers mean something only relative to each
 * other. Dividing by the largest makes the strongest sample 1.
 */
const SUN_RAW = /* @__PURE__ */ LAM.map(l => planck(l))
const SUN_MAX = /* @__PURE__ */ Math.max(...SUN_RAW)
const SUN = /* @__PURE__ */ SUN_RAW.map(v => v / SUN_MAX)

/** The sRGB transfer function. */
function enc(v: number): number {
  // The input is linear light, so a colour must pass through here once. Linear 0.5 gives 1.055 ·
  // 0.5 ** (1 / 2.4) - 0.055 ≈ 0.735, which `bytes` turns into 188.
  const x = clamp(v)
  return x <= 0.0031308 ? 12.92 * x : 1.055 * x ** (1 / 2.4) - 0.055
}

/** The colour without its brightness: the largest channel is 1. */
function hue(color: V3): V3 {
  // The tiny floor keeps a black or wholly negative colour from dividing by zero. Negative
  // channels become 0: (-0.2, 1, 2) gives (0, 0.5, 1).
  const most = Math.max(1e-9, ...color)
  return each(color, v => Math.max(0, v) / most)
}

const bytes = (color: V3) => color.map(v => Math.round(enc(v) * 255))

/**
 * Takes a linear colour and does the sRGB encoding itself, by way of `bytes`. A colour that was
 * encoded before would come out too bright.
 */
const css = (color: V3, opacity = 1) => `rgba(${bytes(color).join()},${opacity})`

/**
 * How light of one wavelength looks. What no screen can show is cut, not whitened, or violet would turn to cyan. Beyond
 * 420 and 680 nm the eye sees no new hue, and the sums of lobes go astray.
 */
function waveRgb(l: number): V3 {
  // Dims both ends of the spectrum, where `hue` alone would give full brightness. From 420 to 680
  // nm the factor is 1. At 380 nm `edge` is 5 / 45 ≈ 0.11, so a third of the brightness is left
  // (0.25 + 0.75 · 0.11); beyond the ends it does not fall below a quarter.
  const edge = clamp((l - 375) / 45) * clamp((735 - l) / 55)
  return each(hue(toRgb(cmf(clamp(l, 420, 680)))), v => v * (0.25 + 0.75 * edge))
}

const waveCss = (l: number, opacity = 1) => css(waveRgb(l), opacity)

// Photons

const TOTAL = /* @__PURE__ */ SUN.reduce((sum, v) => sum + v)
/**
 * Running share of the sunlight up to and including each wavelength. It rises from the first
 * sample's share to exactly 1, because the last sum adds the same numbers in the same order as
 * `TOTAL`.
 */
const SUN_CDF = /* @__PURE__ */ SUN.map((_, i) => SUN.slice(0, i + 1).reduce((sum, v) => sum + v) / TOTAL)

/** A wavelength of sunlight, from two random numbers. */
function sampleLam(u: number, jitter: number): number {
  // Picks the first wavelength whose running share reaches `u`, so a strong wavelength covers a
  // wider stretch of 0 to 1 and is hit more often. The jitter then spreads the photon over the 10
  // nm around the sample: 450 with jitter 0.2 becomes 447. The clamp matters at the two ends,
  // where that spread would leave the spectrum.
  const i = SUN_CDF.findIndex(share => share >= u)
  return clamp((LAM[i] ?? 720) - 5 + 10 * jitter, 380, 720)
}

/** The angle by which a molecule turns a photon: mostly forwards or back, less to the sides. */
function rayleighAngle(r: () => number): number {
  // Rejection sampling: draw any angle, and keep it with probability (1 + cos² a) / 2. That is 1
  // straight ahead or back and 1/2 to the side, so about three of four draws are kept. The limit
  // of 20 tries guarantees an end; the plain angle after it is practically not reached. The count
  // of random numbers used varies from call to call.
  for (let tries = 0; tries < 20; tries++) {
    const a = r() * 2 * Math.PI
    if (r() * 2 < 1 + Math.cos(a) ** 2) return a
  }
  return r() * 2 * Math.PI
}

/**
 * A point or a direction on the stage, in pixels. y grows downwards, so a negative y direction
 * goes up.
 */
type V2 = readonly [number, number]

/**
 * One straight line in the context's current cap, alpha and blending; the caller sets those
 * beforehand.
 */
function streak(ctx: CanvasRenderingContext2D, from: V2, to: V2, color: string, width: number) {
  ctx.strokeStyle = color
  ctx.lineWidth = width
  ctx.beginPath()
  ctx.moveTo(...from)
  ctx.lineTo(...to)
  ctx.stroke()
}

// The stage

const W = 1920
const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
const SMALL = 32

const INK = "#05070d"
/** Behind every diagram: a night sky that is never quite black. */
const NIGHT = `radial-gradient(ellipse 80% 90% at 50% 38%, #193465 0%, #0f2044 48%, ${INK} 100%)`
const TEXT = "#eef3ff"
const MUTED = "#8a96ad"
const WARM = "#ffb35c"
/** How 450 nm looks to the eye. What `waveRgb` can show of it is too violet where a thing is called blue. */
const BLUE = "#5a8dff"
const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, serif'

/**
 * Smoothstep: flat at both ends and steepest in the middle, for fades and camera moves. The input
 * is clamped, so times before or after the move are fine.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and settles, for things that land on a word. Halfway through the time it is already
 * at 1 - 0.5 ** 3 = 0.875.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * `p` is not clamped. The colour bar of the prism relies on that when it passes 1.1 to go a little
 * beyond `b`.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** From 0 to 1, starting at second `from`. */
const glide = (t: number, from: number, seconds: number) => easeInOut((t - from) / seconds)

/**
 * The smaller of the two ramps wins, so the fade out takes over near the end. A scene shorter than
 * both fades together does not reach 1.
 */
const fadeEdges = (t: number, dur: number, inS: number, outS: number) => Math.min(sm(t / inS), sm((dur - t) / outS))

/** Where a wavelength stands on a spectrum that is laid over this width. */
const nmX = (l: number, x0: number, w: number) => x0 + ((l - 380) / 340) * w

type Params = Record<string, { default?: unknown } | undefined>
const defaultOf = (key: string) => (meta.params as Params)[key]?.default

/**
 * A value that is not a string gives way to the default in `meta`, and an unknown key to an empty
 * text. An empty string counts as a choice and is kept: a label stays blank, and `at` takes its
 * fallback for such a cue.
 */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Unlike `txt`, an empty list counts as missing and takes the default. The length is not checked
 * against `min` and `max`, so a caller that reads by index can get undefined from a short list.
 */
function list({ params }: SceneInput, key: string): string[] {
  const filled = [params[key], defaultOf(key)].find(value => Array.isArray(value) && value.length)
  return ((filled ?? []) as unknown[]).map(String)
}

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // `useScene` is a hook, so `cues` has to be called unconditionally at the top of a component, as
  // the three scenes do.
  const s = useScene(props)
  return {
    t: props.frame / props.fps,
    dur: props.durationInFrames / props.fps,
    // An empty or undefined phrase skips the search. `??` rather than `||` keeps a word that falls
    // on second 0.
    at: (phrase: string | undefined, fallback: number) => (phrase ? s.cue(phrase) : undefined) ?? fallback,
    // Second at which sentence `i` starts. With fewer sentences than the scene expects, the
    // fallback keeps the animation going.
    start: (i: number, fallback: number) => props.sentences[i]?.start ?? fallback,
  }
}

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/**
 * The root of every scene: one stage of 1920 × 1080, scaled into the frame. At a cut the picture gets darker, but never
 * black: the film would flash.
 */
function Stage({ scene, opacity, children }: { scene: SceneInput; opacity: number; children: ReactNode }) {
  // The smaller ratio makes the whole stage fit, and the rest is split evenly on both sides. A
  // frame of 1080 × 1080 gives k = 0.5625, a stage 607.5 high and an offset of 236.25 above it.
  // The offsets assume scaling from the top left corner, hence the transform origin "0 0". The
  // outer element fills the frame, so the margins show the night sky too.
  const { width, height } = scene
  const k = Math.min(width / W, height / H)
  const place = `translate(${(width - W * k) / 2}px, ${(height - H * k) / 2}px) scale(${k})`
  return (
    <div style={{ position: "absolute", inset: 0, background: NIGHT, opacity: 0.5 + 0.5 * opacity }}>
      <div style={{ ...FILL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

/**
 * The view box equals the size of the element, so one unit is one stage pixel and matches the
 * canvas. Overflow stays visible because `Near` can bring in what lies outside the box; the stage
 * does the cutting.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

type CanvasProps = { frame: number; draw: (ctx: CanvasRenderingContext2D) => void; style?: CSSProperties }

/**
 * The drawing buffer has the size of the stage, so coordinates in `draw` are the same as in `Svg`
 * and the layers line up.
 */
function Canvas({ frame, draw, style }: CanvasProps) {
  return <canvas ref={useCanvas(frame, draw)} width={W} height={H} style={{ ...FILL, ...style }} />
}

type TextProps = {
  x: number
  y: number
  size?: number
  color?: string
  opacity?: number
  anchor?: "start" | "middle" | "end"
  weight?: number
  children: ReactNode
}

function Mono({ x, y, size = SMALL, color = MUTED, opacity, anchor, weight = 500, children }: TextProps) {
  const type = { fontFamily: MONO, fontSize: size, fontWeight: weight, textAnchor: anchor }
  return (
    <text x={x} y={y} fill={color} opacity={opacity} {...type}>
      {children}
    </text>
  )
}

type LabelProps = TextProps & {
  /** The family of the work's body text. */
  font: string
  spacing?: number
  /** The room that the text has: a longer one shrinks to fit. */
  room?: number
}

/**
 * Without `room` the size is used as given. With it, size and spacing shrink by the same factor,
 * so the estimated width shrinks by it too: twelve Chinese characters at size 76 and spacing 8
 * measure 12 · 84 = 1008, and a room of 900 scales them by 0.89. The measure turns `children` into
 * a string, so it needs plain text there.
 */
function Label(props: LabelProps) {
  const { x, y, size = 30, color = TEXT, opacity, anchor, weight = 600, spacing = 1, room, font, children } = props
  const fit = room ? Math.min(1, room / widthOf(String(children), size, spacing)) : 1
  const type = { fontFamily: font, fontSize: size * fit, fontWeight: weight, textAnchor: anchor }
  return (
    <text x={x} y={y} fill={color} opacity={opacity} letterSpacing={spacing * fit} {...type}>
      {children}
    </text>
  )
}

/** A rough measure: a Chinese character is as wide as high, a letter about half of that. */
function widthOf(text: string, size: number, spacing = 0): number {
  // Spreading the string goes by code points, so a rare character made of two code units counts
  // once. Everything above U+2E7F, full-width punctuation included, counts as a full square.
  return [...text].reduce((sum, char) => sum + spacing + size * (char > "\u2e7f" ? 1 : 0.56), 0)
}

const hasHan = (text: string) => /[\u3400-\u9fff]/.test(text)

type MathProps = TextProps & { size: number; upright?: boolean }

/**
 * Italic by default, as variables are set in formulas; digits and operators ask for `upright`.
 */
function MathText({ x, y, size, color = TEXT, opacity, upright = false, anchor, children }: MathProps) {
  const type = { fontFamily: SERIF, fontSize: size, fontStyle: upright ? "normal" : "italic", textAnchor: anchor }
  return (
    <text x={x} y={y} fill={color} opacity={opacity} {...type}>
      {children}
    </text>
  )
}

function Grid({ opacity = 1, step = 60 }: { opacity?: number; step?: number }) {
  // Rounding up and adding one puts a line on the far edge as well: 1920 / 60 + 1 = 33 lines down
  // and 1080 / 60 + 1 = 19 across.
  const down = Array.from({ length: Math.ceil(W / step) + 1 }, (_, i) => `M${i * step},0V${H}`)
  const across = Array.from({ length: Math.ceil(H / step) + 1 }, (_, i) => `M0,${i * step}H${W}`)
  return (
    <Svg style={{ opacity }}>
      <path d={[...down, ...across].join("")} stroke="rgba(150,180,255,.13)" />
    </Svg>
  )
}

/** A fill with the colours of 380 to 720 nm, laid over a width of the drawing that uses it. */
function Rainbow({ id, x, w }: { id: string; x: number; w: number }) {
  // In user space the colours belong to places on the drawing, not to the shape being filled. The
  // strip under the plot and the area under the curve can therefore share one gradient and agree
  // on where each wavelength is. The stops sit at i / 34, from 0 to 1 over the 35 samples.
  return (
    <linearGradient id={id} gradientUnits="userSpaceOnUse" x1={x} x2={x + w}>
      {LAM.map((l, i) => (
        <stop key={l} offset={i / 34} stopColor={waveCss(l)} />
      ))}
    </linearGradient>
  )
}
// end of kit

export default function SkyLight(props: SceneInput) {
  // The parts are separate components, so each keeps its own order of hooks. A missing or unknown
  // `part` shows the prism.
  if (props.params.part === "scatter") return <Scatter {...props} />
  if (props.params.part === "formula") return <Formula {...props} />
  return <Prism {...props} />
}

// The prism

/** Cauchy's equation. It disperses six times more than real glass, so that it can be seen. */
const nGlass = (l: number) => 1.46 + 0.025 / (l / 1000) ** 2

/**
 * The corners form a triangle with three equal sides of about 440, with the apex at the top.
 * `traceRays` depends on the 60° angles, so moving a corner on its own would tilt the green ray in
 * the glass.
 */
const PA: V2 = [700, 110]
const PB: V2 = [480, 491]
const PC: V2 = [920, 491]
/**
 * 52% of the way down the left face, at about (586, 308).
 */
const ENTRY: V2 = [mix(PA[0], PB[0], 0.52), mix(PA[1], PB[1], 0.52)]
const SCREEN_X = 1600
const BAR = { x: 360, y: 790, w: 1200, h: 26 }
/**
 * Where the seven colour names stand over the bar, in nanometres. The order must match
 * `colorNames`, from violet to red.
 */
const NAME_AT = [410, 460, 490, 530, 575, 605, 660]

const dot = (a: V2, b: V2) => a[0] * b[0] + a[1] * b[1]
const along = (p: V2, d: V2, distance: number): V2 => [p[0] + d[0] * distance, p[1] + d[1] * distance]
/**
 * A vector of length zero would give NaN; the callers pass edges and directions that have a
 * length.
 */
const unit = ([x, y]: V2): V2 => [x / Math.hypot(x, y), y / Math.hypot(x, y)]

/** Snell's law. The normal is a unit vector on the side from which the light comes. */
function refract(d: V2, normal: V2, from: number, to: number): V2 {
  // Keeps the part of the direction along the surface, scaled by the ratio of the indices, and
  // works out the part along the normal from it. `cos` is positive as long as the normal faces the
  // incoming light; a flipped normal would bend the ray the wrong way. Where no light could leave
  // the glass the root would be of a negative number, and the 0 makes the ray graze the surface
  // instead of turning into NaN.
  const r = from / to
  const cos = -dot(normal, d)
  const out = Math.sqrt(Math.max(0, 1 - r * r * (1 - cos * cos)))
  return unit([r * d[0] + (r * cos - out) * normal[0], r * d[1] + (r * cos - out) * normal[1]])
}

function hitLine(p: V2, d: V2, a: V2, b: V2): V2 {
  // Solves for the distance along `d` at which the ray meets the endless line through `a` and `b`.
  // It does not check that the point lies between them, and a ray parallel to the line would
  // divide by zero.
  const [ex, ey] = [b[0] - a[0], b[1] - a[1]]
  return along(p, d, ((a[0] - p[0]) * ey - (a[1] - p[1]) * ex) / (d[0] * ey - d[1] * ex))
}

type Ray = { l: number; pts: V2[] }

/**
 * Computed once on loading, since the rays do not depend on time. The function is hoisted, but the
 * constants it reads are not, so this line has to stay below `LAM`, `nGlass`, the corners and the
 * vector helpers.
 */
const RAYS = /* @__PURE__ */ traceRays()

function traceRays(): Ray[] {
  // Both normals point to the left, against the light: `left` out of the glass, (-0.87, -0.5), and
  // `right` back into it, (-0.87, 0.5). `refract` needs them that way round.
  const left = unit([PA[1] - PB[1], PB[0] - PA[0]])
  const right = unit([PA[1] - PC[1], PC[0] - PA[0]])
  // Green light crosses the glass parallel to its base.
  const slope = Math.atan2(-left[1], -left[0]) - Math.asin(nGlass(550) / 2)
  // In glass the green ray has to be 30° off the normal to run level, and sin 30° = 1/2 is where
  // the half in `slope` comes from. With n(550) ≈ 1.543 the angle outside is asin(0.771) ≈ 50.5°,
  // so the beam has a slope of 30° - 50.5° = -20.5°: it climbs towards the prism.
  const beam: V2 = [Math.cos(slope), Math.sin(slope)]
  // The result is four points for each wavelength: 700 px before the glass, entry, exit and
  // screen. The first two are the same for all, which is why one white beam can stand for them.
  // Dividing by `out[0]` makes the last stretch end at x = `SCREEN_X` whatever its slope.
  return LAM.map(l => {
    const inside = refract(beam, left, 1, nGlass(l))
    const exit = hitLine(ENTRY, inside, PA, PC)
    const out = refract(inside, right, nGlass(l), 1)
    return { l, pts: [along(ENTRY, beam, -700), ENTRY, exit, along(exit, out, (SCREEN_X - exit[0]) / out[0])] }
  })
}

/**
 * After `slice(1)` the index lags by one, so `pts[i]` is the point before the current one. A
 * single point has length 0.
 */
const lengthOf = (pts: V2[]) =>
  pts.slice(1).reduce((sum, [x, y], i) => sum + Math.hypot(x - pts[i][0], y - pts[i][1]), 0)

/** The first part of a path. */
function partial(pts: V2[], distance: number): V2[] {
  // Walks along the pieces and cuts the one in which the distance runs out. On pieces of 700 and
  // 200, a distance of 800 gives the first two points and the middle of the second piece. A
  // negative distance stays at the start, and one that is too long gives the whole path.
  const out = [pts[0]]
  let left = distance
  for (let i = 1; i < pts.length; i++) {
    const length = lengthOf(pts.slice(i - 1, i + 1))
    const k = Math.min(1, Math.max(0, left) / length)
    out.push([mix(pts[i - 1][0], pts[i][0], k), mix(pts[i - 1][1], pts[i][1], k)])
    if (left < length) break
    left -= length
  }
  return out
}

/**
 * On an empty path the first `lineTo` just sets the starting point, so no `moveTo` is needed.
 */
function trace(ctx: CanvasRenderingContext2D, pts: V2[], color: string | CanvasGradient, width: number) {
  ctx.strokeStyle = color
  ctx.lineWidth = width
  ctx.beginPath()
  for (const point of pts) ctx.lineTo(...point)
  ctx.stroke()
}

type NearProps = { zoom: number; x: number; y: number; children: ReactNode }

/** Brings the picture closer; the point (x, y) stays where it is. */
function Near({ zoom, x, y, children }: NearProps) {
  return <div style={{ ...FILL, transform: `scale(${zoom})`, transformOrigin: `${x}px ${y}px` }}>{children}</div>
}

function Prism(props: SceneInput) {
  // The moments build on each other: a cue that is not found follows the one before it by a fixed
  // gap. With no sentences and no cues, the light starts at 0.1 s, spreads at 2.3, folds into the
  // bar from 2.9, and the marks come at 5.5 and 6.9.
  const { t, dur, at, start } = cues(props)
  const font = props.fonts.text
  const s0 = start(0, 0.1)
  const rainbow = at(txt(props, "rainbowCue"), s0 + 2.2)
  const s1 = start(1, rainbow + 0.6)
  const violet = at(txt(props, "violetCue"), s1 + 2.6)
  const red = at(txt(props, "redCue"), violet + 1.4)

  // The 550 nm ray sets the pace. `front` is the distance the light has come, with 700 at the
  // glass and 820 a little way inside it. The white beam reaches 820 just before the rainbow cue,
  // and the second formula goes on from there without a jump if the cue is at least 0.6 s after
  // `s0`. The lower limit of 0.6 also prevents division by zero when the two coincide.
  const total = lengthOf(RAYS[17].pts)
  const white = mix(0, 820, out3((t - s0 + 0.2) / Math.max(0.6, rainbow - s0)))
  const front = t < rainbow - 0.2 ? white : mix(820, total, out3((t - rainbow + 0.2) / 0.9))
  const morph = glide(t, s1, 1.4)
  /** The prism stands in the middle until its colours need the room. */
  const pull = glide(t, rainbow - 0.7, 0.9)
  const flags: [l: number, shown: number][] = [
    [400, out3((t - violet + 0.1) / 0.4)],
    [700, out3((t - red + 0.1) / 0.4)],
  ]
  // The stronger of the two marks. It dims the five inner colour names, while violet and red next
  // to the marks stay bright.
  const flagged = Math.max(flags[0][1], flags[1][1])
  const names = list(props, "colorNames")
  // Names without Chinese characters are usually wider, so they are set smaller and on two
  // alternating rows.
  const latin = !hasHan(names.join(""))

  const draw = (ctx: CanvasRenderingContext2D) => {
    // Overlapping rays add up: close together near the glass they look pale, and they gain colour
    // as they part.
    ctx.globalCompositeOperation = "lighter"
    ctx.lineCap = "round"
    ctx.globalAlpha = 1 - 0.65 * morph
    // Cut at 700, so the white beam ends where the glass begins. The three strokes, from wide and
    // faint to narrow and bright, make a glow.
    const beam = partial(RAYS[17].pts, Math.min(front, 700))
    trace(ctx, beam, "rgba(255,255,255,.12)", 26)
    trace(ctx, beam, "rgba(255,255,255,.12)", 12)
    trace(ctx, beam, "rgba(255,255,255,.95)", 5)
    // `slice(1)` drops the shared way to the prism, so the colours begin at the point of entry.
    if (front > 700) for (const { l, pts } of RAYS) trace(ctx, partial(pts, front).slice(1), waveCss(l, 0.32), 7)
    // The bar waits until the green ray is within a pixel of the screen.
    if (front < total - 1) return

    // The colours on the screen fold down into the bar.
    ctx.globalAlpha = 1
    // Round caps would push each piece of the bar into its neighbours and spoil the blend.
    ctx.lineCap = "butt"
    // With `morph` at 0 these points are the places where the rays hit the screen; at 1 they lie
    // along the middle of the bar at y = 803, spaced evenly by wavelength.
    const landed = RAYS.map(
      ({ l, pts }): V2 => [mix(SCREEN_X, nmX(l, BAR.x, BAR.w), morph), mix(pts[3][1], BAR.y + BAR.h / 2, morph)],
    )
    // The pieces overlap, and adding light there would show as bright stripes.
    ctx.globalCompositeOperation = "source-over"
    // 35 points make 34 pieces, each with a gradient between its two colours. A piece runs 10%
    // beyond its end to cover the seam, and the next one is painted over that.
    for (let i = 0; i < 34; i++) {
      const [a, b] = [landed[i], landed[i + 1]]
      const blend = ctx.createLinearGradient(...a, ...b)
      blend.addColorStop(0, waveCss(RAYS[i].l))
      blend.addColorStop(1, waveCss(RAYS[i + 1].l))
      trace(ctx, [a, [mix(a[0], b[0], 1.1), mix(a[1], b[1], 1.1)]], blend, mix(14, 26, morph))
    }
  }

  // The two zooms together centre the prism at first. Its middle, x = 700, goes to 1000 - 1.25 ·
  // 300 = 625 and then to -571 + 1.28 · 1196 ≈ 960. The fixed point of the outer zoom lies off the
  // stage on purpose, so that zooming out also shifts the picture to the left.
  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.3, 0.15)}>
      <Grid opacity={0.6} />
      <Near zoom={mix(1.28, 1, pull)} x={-571} y={-79}>
        <Near zoom={mix(1.25, 1, morph)} x={1000} y={300}>
          <Svg style={{ opacity: 1 - 0.45 * morph }}>
            <linearGradient id="glass" x2="1" y2="1">
              <stop stopColor="rgba(190,215,255,.16)" />
              <stop offset="1" stopColor="rgba(120,150,210,.05)" />
            </linearGradient>
            <path d={`M${PA}L${PB}L${PC}Z`} fill="url(#glass)" stroke="rgba(210,228,255,.7)" strokeWidth={2.5} />
            <Label x={700} y={548} size={SMALL} color={MUTED} anchor="middle" weight={500} font={font}>
              {txt(props, "prismLabel")}
            </Label>
            <path d="M1600,520V790" stroke="rgba(238,243,255,.25)" strokeWidth={2} strokeDasharray="6 8" />
            <Label x={484} y={326} anchor="end" opacity={sm((t - s0) / 0.5)} font={font}>
              {txt(props, "whiteLabel")}
            </Label>
          </Svg>
          <Canvas frame={props.frame} draw={draw} />
          <Svg>
            <g opacity={sm((morph - 0.7) / 0.3)}>
              {[400, 450, 500, 550, 600, 650, 700].map(l => (
                <g key={l}>
                  <path d={`M${nmX(l, BAR.x, BAR.w)},822v14`} stroke="rgba(238,243,255,.6)" strokeWidth={2} />
                  <Mono x={nmX(l, BAR.x, BAR.w)} y={870} anchor="middle">
                    {l}
                  </Mono>
                </g>
              ))}
              <Mono x={1590} y={870}>
                nm
              </Mono>
              {NAME_AT.map((l, i) => {
                const dimmed = l === 410 || l === 660 ? 1 : 1 - 0.4 * flagged
                return (
                  <Label
                    key={l}
                    x={nmX(l, BAR.x, BAR.w)}
                    y={latin && i % 2 ? 738 : 772}
                    size={latin ? SMALL : 34}
                    color={css(each(waveRgb(l), v => 0.2 + 0.8 * v))}
                    anchor="middle"
                    opacity={sm((t - s1 - 0.6 - 0.08 * i) / 0.3) * dimmed}
                    font={font}
                  >
                    {names[i]}
                  </Label>
                )
              })}
            </g>
            {flags.map(([l, shown]) => (
              <g key={l} opacity={shown} transform={`translate(${nmX(l, BAR.x, BAR.w)})`}>
                <path d="M0,716V824" stroke={waveCss(l)} strokeWidth={3} />
                <rect
                  x={-100}
                  y={654}
                  width={200}
                  height={62}
                  rx={31}
                  fill="rgba(5,7,13,.85)"
                  stroke={waveCss(l)}
                  strokeWidth={3}
                />
                <Mono x={0} y={697} size={34} color={TEXT} weight={700} anchor="middle">
                  ≈{l} nm
                </Mono>
              </g>
            ))}
          </Svg>
        </Near>
      </Near>
    </Stage>
  )
}

// The molecule

const MOL: V2 = [1400, 420]
/**
 * Pixels per second. A photon needs 760 / 520 ≈ 1.46 s to reach the molecule.
 */
const SPEED = 520
/** From where photons come into view to the molecule. */
const APPROACH = 760

/**
 * `t0` is the second of departure, `lam` the wavelength, `y` the offset from the axis, and `a` the
 * new direction, used if the photon is scattered.
 */
type Hit = { t0: number; lam: number; y: number; scattered: boolean; a: number }

const HITS = /* @__PURE__ */ makeHits()

function makeHits(): Hit[] {
  // One generator feeds all the photons, so the order of the calls decides the picture: an extra
  // `r()` changes every photon after it.
  const r = seeded(29)
  return Array.from({ length: 700 }, (_, n) => {
    // 80 photons leave per second, the last of the 700 at about 8.7 s. The chance of scattering
    // follows the fourth power law: 0.8 at 400 nm, about 0.5 at 450 and 0.085 at 700. Even at 380
    // nm it is 0.98, so it stays below 1.
    const lam = sampleLam(r(), r())
    const y = (r() - 0.5) * 26
    return { t0: n / 80, lam, y, scattered: r() < 0.8 * (400 / lam) ** 4, a: rayleighAngle(r) }
  })
}

/**
 * Places every photon from the time alone and keeps nothing between frames, so frames can be drawn
 * in any order.
 */
function drawHits(ctx: CanvasRenderingContext2D, time: number) {
  ctx.lineCap = "round"
  for (const { t0, lam, y, scattered, a } of HITS) {
    // The photons are sorted by departure, so none after this one has left yet.
    if (time < t0) return
    const distance = SPEED * (time - t0)
    // Distance covered since the molecule, negative on the way there. At 900 px a scattered photon
    // is 140 px beyond it; one that is not scattered keeps -1 and flies straight on.
    const past = scattered ? distance - APPROACH : -1
    const way: V2 = past < 0 ? [1, 0] : [Math.cos(a), Math.sin(a)]
    // Scattered photons leave from the centre and lose their offset, so the new paths spread from
    // one point.
    const from: V2 = past < 0 ? [MOL[0] - APPROACH, MOL[1] + y] : MOL
    const head = along(from, way, past < 0 ? distance : past)
    // Skips a photon that has left the picture but goes on with the rest, since later ones may
    // still be in view.
    if (head[0] > 2140 || head[1] < 60 || head[1] > 930) continue
    // The tail is 30 px long. Just after the molecule it is cut there, or it would stick out on
    // the opposite side.
    streak(ctx, along(from, way, past < 0 ? distance - 30 : Math.max(0, past - 30)), head, waveCss(lam, 0.9), 3.5)
  }
}

function Scatter(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const font = props.fonts.text
  const s0 = start(0, 0.1)
  const ratio = at(txt(props, "ratioCue"), s0 + 1.6)
  const s1 = start(1, ratio + 1.2)
  const bounce = at(txt(props, "bounceCue"), s1 + 1.3)
  const name = at(txt(props, "nameCue"), bounce + 1.2)

  /** From the comparison of sizes on the left to the molecule on the right. */
  const focus = sm((t - s1 + 0.2) / 0.6)
  // These run from 0 to 1 and start 0.1 s before their word, so that the movement is already
  // visible when it is spoken.
  const rk = out3((t - ratio + 0.1) / 0.5)
  const pk = out3((t - bounce + 0.1) / 0.6)
  const nk = out3((t - name + 0.1) / 0.45)

  const draw = (ctx: CanvasRenderingContext2D) => {
    // Wave and photons share one canvas, so they cross-fade by alpha here, in step with the two
    // SVG groups that use the same `focus`.
    ctx.globalAlpha = 1 - focus
    // 191 points, 4 px apart, from x = 140 to 900. One period is 720 px, as long as the bracket
    // from 140 to 860 drawn above it. The time term moves the wave to the right.
    const wave = Array.from({ length: 191 }, (_, i): V2 => {
      const x = 4 * i
      return [140 + x, 420 + 80 * Math.sin((2 * Math.PI * x) / 720 - 2.2 * t)]
    })
    trace(ctx, wave, BLUE, 5)
    ctx.globalAlpha = focus
    // The stream starts 1.6 s before the second sentence. With 1.46 s of flight, the first photons
    // are already at the molecule when the sentence begins.
    drawHits(ctx, t - s1 + 1.6)
  }
  const pattern = Array.from({ length: 73 }, (_, i): V2 => {
    // The same 1 + cos² as in `rayleighAngle`, drawn as a radius: 120 px ahead and back, 60 px to
    // the sides when `pk` is 1. The 73rd point repeats the first.
    const a = (2 * Math.PI * i) / 72
    return along(MOL, [Math.cos(a), Math.sin(a)], 60 * (1 + Math.cos(a) ** 2) * pk)
  })

  // The camera's fixed point moves along with its zoom, and both ends centre their subject. At
  // first the middle of the bracket, x = 500, lands at -2623 + 1.14 · 3123 ≈ 937; at last the
  // molecule lands at 2657 - 1.35 · 1257 ≈ 960.
  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.15, 0.15)}>
      <Grid opacity={0.6} />
      <Near zoom={mix(1.14, 1.35, focus)} x={mix(-2623, 2657, focus)} y={mix(1179, 391, focus)}>
        <Canvas frame={props.frame} draw={draw} />
        <Svg>
          <g opacity={1 - focus}>
            <Label x={140} y={250} size={32} font={font}>
              {txt(props, "waveLabel")}
            </Label>
            <path d="M140,280v20M140,290H860M860,280v20" fill="none" stroke="rgba(238,243,255,.5)" strokeWidth={2} />
            <circle cx={500} cy={420} r={1.2} fill={TEXT} />
            <circle cx={500} cy={420} r={22} fill="none" stroke={TEXT} strokeWidth={2} />
            <path d="M515,437L600,560" stroke={TEXT} strokeWidth={2} />
            <circle cx={660} cy={650} r={110} fill="rgba(10,16,30,.85)" stroke={TEXT} strokeWidth={2.5} />
            <g transform={`translate(660 650) rotate(${-20 + 8 * Math.sin(1.5 * t)})`}>
              <circle cx={-34} r={42} fill="#7d93c9" />
              <circle cx={34} r={42} fill="#8fa6dc" />
              <circle cx={-46} cy={-14} r={12} fill="rgba(255,255,255,.35)" />
              <circle cx={22} cy={-14} r={12} fill="rgba(255,255,255,.35)" />
            </g>
            <Label x={140} y={800} size={SMALL} weight={500} font={font}>
              {txt(props, "moleculeLabel")}
            </Label>
            <g transform={`translate(140 872) scale(${0.9 + 0.1 * rk})`}>
              <Label x={0} y={0} size={48} color={WARM} weight={800} opacity={rk} font={font}>
                {txt(props, "ratioText")}
              </Label>
            </g>
          </g>
          <g opacity={focus}>
            <circle cx={MOL[0]} cy={MOL[1]} r={30} fill="rgba(140,180,255,.25)" />
            <circle cx={MOL[0]} cy={MOL[1]} r={16} fill="#9fb4e6" />
            <path
              d={`M${pattern.join("L")}Z`}
              opacity={pk}
              fill="rgba(140,180,255,.08)"
              stroke="rgba(190,210,255,.8)"
              strokeWidth={2.5}
            />
            <Label x={1850} y={MOL[1] - 190} size={SMALL} weight={500} anchor="end" opacity={pk} font={font}>
              {txt(props, "patternLabel")}
            </Label>
          </g>
          <g transform={`translate(1400 700) scale(${0.85 + 0.15 * nk})`} opacity={nk}>
            <Label x={0} y={0} size={76} weight={800} spacing={8} anchor="middle" room={900} font={font}>
              {txt(props, "scatterName")}
            </Label>
          </g>
        </Svg>
      </Near>
    </Stage>
  )
}

// The law

const PLOT = { x: 150, y: 806, w: 860, h: 290, max: 8 }
/**
 * Strength relative to 700 nm, by the inverse fourth power. 450 nm gives 1.556 ** 4 ≈ 5.86.
 */
const rel = (l: number) => (700 / l) ** 4
const pX = (l: number) => nmX(l, PLOT.x, PLOT.w)
/**
 * Values above 8 are drawn at the top edge. 380 nm would reach 11.5, so the curve runs flat below
 * about 416 nm.
 */
const pY = (v: number) => PLOT.y - (Math.min(v, PLOT.max) / PLOT.max) * PLOT.h
/**
 * The dot on the curve, the printed result and the row of squares read this one value, so they
 * agree. The line "= 1.556" in the drawing is fixed text and has to be changed by hand if the
 * wavelengths change.
 */
const BLUE_TO_RED = /* @__PURE__ */ rel(450)

function Formula(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const font = props.fonts.text
  // Both lists are read by position: cues for I, λ, 4 and the rest of the formula, names for the
  // first three. A missing cue is undefined, and `at` then uses the fallback.
  const marks = list(props, "termCues")
  const terms = list(props, "terms")
  const s0 = start(0, 0.1)
  const cI = at(marks[0], s0 + 0.3)
  const cL = at(marks[1], cI + 0.6)
  const c4 = at(marks[2], cL + 0.5)
  const cP = at(marks[3], c4 + 0.6)
  const s1 = start(1, cP + 1)
  const cb = at(txt(props, "blueCue"), s1 + 0.2)
  const cr = at(txt(props, "redCue2"), cb + 1.2)
  const cs = at(txt(props, "stepCue"), cr + 1.2)
  const cx = at(txt(props, "resultCue"), cs + 2)

  const pop = (from: number) => out3((t - from + 0.05) / 0.35)
  // The names on the left must stay in the order of the cues on the right.
  const [kI, kL, k4, kP, kb, kr, kx] = [cI, cL, c4, cP, cb, cr, cx].map(pop)
  // The lines of the calculation appear 0.45 s apart, counted from the step cue.
  const step = (i: number) => out3((t - cs - 0.45 * i) / 0.4)
  // The curve grows from 380 to 720 nm as the fourth power is spoken. The points are 2 nm apart,
  // and those beyond `drawn` are left out.
  const drawn = 380 + 340 * glide(t, c4, 1.4)
  const curve = Array.from({ length: 171 }, (_, i) => 380 + 2 * i)
    .filter(l => l <= drawn)
    .map(l => `${pX(l)},${pY(rel(l))}`)
    .join(" ")
  // Scale for a symbol that pops in: it starts at `from` and ends at 1.
  const grown = (from: number, k: number) => from + (1 - from) * k
  /** The formula is written large, and makes room for its curve. */
  const up = glide(t, c4 - 0.7, 0.7)
  const [blue, red] = [BLUE, waveCss(700)]

  // The large formula is inside `Near` and the plot is not, so the formula shrinks to its place
  // while the plot keeps still.
  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.15, 0.2)}>
      <Grid opacity={0.6} />
      <Near zoom={mix(1.7, 1, up)} x={960} y={54}>
        <Svg style={{ filter: "drop-shadow(0 0 22px rgba(140,180,255,.45))" }}>
          <g transform="translate(960 250)">
            <g transform={`translate(-250) scale(${grown(0.7, kI)})`} opacity={kI}>
              <MathText x={0} y={40} size={150} anchor="middle">
                I
              </MathText>
            </g>
            <g opacity={kP}>
              <MathText x={-110} y={36} size={120} anchor="middle" upright>
                ∝
              </MathText>
              <MathText x={85} y={-40} size={110} anchor="middle" upright>
                1
              </MathText>
              <rect x={-10} y={-4} width={190} height={7} rx={3} fill={TEXT} />
            </g>
            <g transform={`translate(50 118) scale(${grown(0.7, kL)})`} opacity={kL}>
              <MathText x={0} y={0} size={120} anchor="middle">
                λ
              </MathText>
            </g>
            <g transform={`translate(106 66) scale(${grown(0.4, k4)})`} opacity={k4}>
              <MathText x={0} y={0} size={66} color={WARM} upright>
                4
              </MathText>
            </g>
          </g>
        </Svg>
        <Svg>
          <Label x={710} y={350} size={32} color={MUTED} anchor="middle" opacity={kI} font={font}>
            {terms[0]}
          </Label>
          <Label x={1015} y={420} size={32} color={MUTED} anchor="middle" opacity={kL} font={font}>
            {terms[1]}
          </Label>
          <Label x={1160} y={292} size={32} color={WARM} opacity={k4} font={font}>
            {terms[2]}
          </Label>
        </Svg>
      </Near>
      <Svg>
        <Rainbow id="light" x={PLOT.x} w={PLOT.w} />
        <g opacity={sm(t / 0.3)}>
          <rect x={PLOT.x} y={PLOT.y - 8} width={PLOT.w} height={8} fill="url(#light)" opacity={0.8} />
          {[400, 500, 600, 700].map(l => (
            <Mono key={l} x={pX(l)} y={PLOT.y + 36} anchor="middle">
              {l} nm
            </Mono>
          ))}
        </g>
        <g opacity={sm((t - c4 + 0.2) / 0.4)}>
          <Label x={PLOT.x} y={490} size={SMALL} weight={500} font={font}>
            {txt(props, "curveLabel")}
          </Label>
          <path d={`M${PLOT.x},${PLOT.y}h${PLOT.w}`} stroke="rgba(238,243,255,.5)" strokeWidth={2} />
          <path d={`M${PLOT.x},${PLOT.y}L${curve}V${PLOT.y}Z`} fill="url(#light)" opacity={0.8} />
          <polyline points={curve} fill="none" stroke={TEXT} strokeWidth={3} />
          <g opacity={kb}>
            <path
              d={`M${pX(450)},${PLOT.y}V${pY(BLUE_TO_RED) - 10}`}
              stroke={TEXT}
              strokeWidth={2}
              strokeDasharray="5 6"
            />
            <circle cx={pX(450)} cy={pY(BLUE_TO_RED)} r={9} fill={blue} stroke={TEXT} strokeWidth={2.5} />
            <Label x={pX(450) + 20} y={pY(BLUE_TO_RED) - 12} size={32} weight={700} font={font}>
              {`${txt(props, "blueName")} 450 nm`}
            </Label>
          </g>
          <g opacity={kr}>
            <circle cx={pX(700)} cy={pY(1)} r={9} fill={red} stroke={TEXT} strokeWidth={2.5} />
            <Label x={pX(700)} y={pY(1) - 24} size={32} weight={700} anchor="middle" font={font}>
              {`${txt(props, "redName")} 700 nm`}
            </Label>
          </g>
        </g>
        <g transform="translate(1180 500)">
          <g opacity={step(0)}>
            <Ratio blue={blue} red={red} />
          </g>
          <g opacity={step(1)}>
            <MathText x={0} y={84} size={54} upright>
              = 1.556
              <Raised>4</Raised>
            </MathText>
          </g>
          <MathText x={0} y={184} size={54 + 34 * kx} color={kx ? BLUE : TEXT} opacity={mix(step(2), 1, kx)} upright>
            ≈ {BLUE_TO_RED.toFixed(1)}
          </MathText>
        </g>
        <g transform="translate(1180 776)" opacity={kx}>
          {[0, 1, 2, 3, 4, 5].map(i => {
            // The ratio counted in squares: the first five fill up and the sixth to 0.86, a width
            // of 48 of its 56. The clamp keeps each square between empty and full, and each starts
            // 0.08 s after the one before. The red square beside them has the same size and stands
            // for 1.
            const filled = clamp(BLUE_TO_RED - i) * out3((t - cx - 0.08 * i) / 0.3)
            return (
              <g key={i} transform={`translate(${64 * i} -50)`}>
                <rect width={56 * filled} height={56} fill={blue} />
                <rect width={56} height={56} fill="none" stroke={blue} strokeWidth={2} />
              </g>
            )
          })}
          <rect x={424} y={-50} width={56} height={56} fill={red} />
          <Label x={0} y={46} size={SMALL} color={MUTED} font={font}>
            {`${txt(props, "blueName")} ${BLUE_TO_RED.toFixed(1)}`}
          </Label>
          <Label x={424} y={46} size={SMALL} color={MUTED} font={font}>
            {`${txt(props, "redName")} 1`}
          </Label>
        </g>
      </Svg>
    </Stage>
  )
}

/**
 * The shift also holds for text that follows in the same line, so this has to come last there.
 */
const Raised = ({ children }: { children: string }) => (
  <tspan dy={-24} fontSize={32}>
    {children}
  </tspan>
)

function Ratio({ blue, red }: { blue: string; red: string }) {
  // `dy` adds up along a line of text. After each index the next piece moves back up by 14, or the
  // rest of the formula would sit lower.
  const below = { dy: 14, fontFamily: MONO, fontSize: SMALL }
  return (
    <MathText x={0} y={0} size={54} upright>
      <tspan fontStyle="italic">I</tspan>
      <tspan {...below} fill={blue}>
        450
      </tspan>
      <tspan dy={-14}> / </tspan>
      <tspan fontStyle="italic">I</tspan>
      <tspan {...below} fill={red}>
        700
      </tspan>
      <tspan dy={-14}> = (700 ÷ 450)</tspan>
      <Raised>4</Raised>
    </MathText>
  )
}
