// The film's frame: a live sunset that ends in a formula, the title, and four computed skies at the end.

export const meta = {
  params: {
    part: "hook（开场）、title（片名）或 recap（回顾）",
    hud: {
      label: "开场说明",
      type: "text",
      default: "这片天空由物理公式逐帧算出",
      maxLength: 48,
      help: "开场左上角的小字",
    },
    elevLabel: { label: "高度读数名", type: "text", default: "太阳高度", maxLength: 20, help: "开场的第一个读数" },
    pathLabel: { label: "路程读数名", type: "text", default: "穿过的空气", maxLength: 12, help: "开场的第二个读数" },
    duskCue: { label: "傍晚卡点词", type: "text", default: "傍晚", maxLength: 16, help: "说到它时太阳开始落下" },
    redCue: { label: "落日卡点词", type: "text", default: "橙红", maxLength: 16, help: "说到它时太阳落到天边" },
    title1: {
      label: "片名第一行",
      type: "text",
      default: "天空为什么是蓝的",
      maxLength: 28,
      help: "用正午天空的颜色写成",
    },
    title2: { label: "片名第二行", type: "text", default: "夕阳却是红的", maxLength: 28, help: "用落日的颜色写成" },
    subtitle: {
      label: "副标题",
      type: "text",
      default: "同一束阳光，走过长短不同的路",
      maxLength: 72,
      help: "片名下方的一行字",
    },
    panels: {
      label: "四格标题",
      type: "list",
      default: ["地球正午", "地球日落", "白云", "火星日落"],
      min: 4,
      max: 4,
      maxLength: 16,
      help: "回顾：四片天空的名称",
    },
    panelCues: {
      label: "四格卡点词",
      type: "list",
      default: ["正午", "夕阳", "云", "火星"],
      min: 4,
      max: 4,
      maxLength: 16,
      help: "回顾：依次点亮四格",
    },
    closing: {
      label: "结尾大字",
      type: "text",
      default: "颜色，是光走过的路",
      maxLength: 40,
      help: "回顾：最后出现的一行大字",
    },
    equations: {
      label: "模型清单",
      type: "text",
      default: "普朗克辐射 · 瑞利散射 1/λ⁴ · 臭氧吸收 · 大气质量 · CIE 1931",
      maxLength: 120,
      help: "回顾：结尾大字下方的小字",
    },
  },
}

// kit
import { clamp, easeInOut, type SceneInput, seeded, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// Light. Wavelengths are in nanometres; a colour is linear sRGB, relative until `tone` or `hue` brings it into 0 to 1.

type V3 = readonly [number, number, number]

const each = ([a, b, c]: V3, change: (v: number, i: number) => number): V3 => [change(a, 0), change(b, 1), change(c, 2)]

const samples = (step: number) => Array.from({ length: 340 / step + 1 }, (_, i) => 380 + i * step)

const LAM = /* @__PURE__ */ samples(10)
/** The coarser grid on which the sky is integrated, for thousands of view directions a frame. */
const SKY_LAM = /* @__PURE__ */ samples(20)

const lobe = (x: number, mu: number, s1: number, s2: number) => Math.exp(-0.5 * ((x - mu) / (x < mu ? s1 : s2)) ** 2)

/** The eye's colour matching functions (CIE 1931), as sums of lobes. */
const cmf = (l: number): V3 => [
  1.056 * lobe(l, 599.8, 37.9, 31) + 0.362 * lobe(l, 442, 16, 26.7) - 0.065 * lobe(l, 501.1, 20.4, 26.2),
  0.821 * lobe(l, 568.8, 46.9, 40.5) + 0.286 * lobe(l, 530.9, 16.3, 31.1),
  1.217 * lobe(l, 437, 11.8, 36) + 0.681 * lobe(l, 459, 26, 13.8),
]

/** A black body's radiance, without the constant factor. The sun is one of 5778 K. */
function planck(l: number, kelvin = 5778): number {
  const m = l * 1e-9
  return 1 / (m ** 5 * (Math.exp(0.014388 / (m * kelvin)) - 1))
}

const toRgb = ([x, y, z]: V3): V3 => [
  3.2406 * x - 1.5372 * y - 0.4986 * z,
  -0.9689 * x + 1.8758 * y + 0.0415 * z,
  0.0557 * x - 0.204 * y + 1.057 * z,
]

const CMF = /* @__PURE__ */ LAM.map(cmf)
const SUN_RAW = /* @__PURE__ */ LAM.map(l => planck(l))
const SUN_MAX = /* @__PURE__ */ Math.max(...SUN_RAW)
const SUN = /* @__PURE__ */ SUN_RAW.map(v => v / SUN_MAX)

function spectrumXyz(spectrum: readonly number[], matching: readonly V3[] = CMF): V3 {
  let [x, y, z] = [0, 0, 0]
  for (let i = 0; i < spectrum.length; i++) {
    x += spectrum[i] * matching[i][0]
    y += spectrum[i] * matching[i][1]
    z += spectrum[i] * matching[i][2]
  }
  return [x, y, z]
}

/** The eye takes daylight for white: these gains make the sun above the air exactly that. */
const WB = /* @__PURE__ */ whiteBalance(/* @__PURE__ */ toRgb(/* @__PURE__ */ spectrumXyz(SUN)))

function whiteBalance(sun: V3): V3 {
  return each(sun, v => Math.max(...sun) / v)
}

function specRgb(spectrum: readonly number[], matching: readonly V3[] = CMF): V3 {
  return each(toRgb(spectrumXyz(spectrum, matching)), (v, i) => v * WB[i])
}

/** The sRGB transfer function. */
function enc(v: number): number {
  const x = clamp(v)
  return x <= 0.0031308 ? 12.92 * x : 1.055 * x ** (1 / 2.4) - 0.055
}

const lum = ([r, g, b]: V3) => 0.2126 * r + 0.7152 * g + 0.0722 * b

/** Brings any radiance onto the screen without changing its hue, but for a slight greying where it is too bright. */
function tone(color: V3, exposure: number): V3 {
  const x = each(color, v => Math.max(0, v) * exposure)
  const light = lum(x)
  if (light <= 1e-9) return [0, 0, 0]
  const target = (light / (1 + light)) * 1.15
  let rgb = each(x, v => (v * target) / light)
  const most = Math.max(...rgb)
  if (most > 1) {
    const grey = clamp((most - 1) / Math.max(1e-6, most - target)) * 0.1
    rgb = each(rgb, v => v + (target - v) * grey)
  }
  return each(rgb, v => v / Math.max(1, ...rgb))
}

/** The colour without its brightness: the largest channel is 1. */
function hue(color: V3): V3 {
  const most = Math.max(1e-9, ...color)
  return each(color, v => Math.max(0, v) / most)
}

const bytes = (color: V3) => color.map(v => Math.round(enc(v) * 255))

const hex = (color: V3) =>
  `#${bytes(color)
    .map(v => v.toString(16).padStart(2, "0"))
    .join("")
    .toUpperCase()}`

const css = (color: V3, opacity = 1) => `rgba(${bytes(color).join()},${opacity})`

/**
 * How light of one wavelength looks. What no screen can show is cut, not whitened, or violet would turn to cyan. Beyond
 * 420 and 680 nm the eye sees no new hue, and the sums of lobes go astray.
 */
function waveRgb(l: number): V3 {
  const edge = clamp((l - 375) / 45) * clamp((735 - l) / 55)
  return each(hue(toRgb(cmf(clamp(l, 420, 680)))), v => v * (0.25 + 0.75 * edge))
}

const waveCss = (l: number, opacity = 1) => css(waveRgb(l), opacity)

// Air. Optical depths of the whole atmosphere, looking straight up from the sea.

const tauR = (l: number) => 0.0975 * (550 / l) ** 4
const tauA = (l: number) => 0.04 * (550 / l) ** 1.3
/** Ozone: its weak band in the orange keeps the zenith blue at dusk. */
const tauO = (l: number) => 0.038 * lobe(l, 602, 62, 58)

/** Of the light that the haze takes, the share that it scatters; the rest it swallows. */
const OMEGA_A = 0.9
const G_A = 0.76

/** How much more air than overhead lies in a direction of this sine of elevation (Kasten and Young, 1989). */
function airmass(sinE: number): number {
  const z = (Math.acos(clamp(sinE, -1, 1)) * 180) / Math.PI
  return 1 / (Math.max(0, sinE) + 0.50572 * Math.max(96.07995 - z, 0.001) ** -1.6364)
}

/** The same for the ozone, a shell 22 km up. */
const mO3 = (sinE: number) => 1 / Math.sqrt(1 - (6371 / 6393) ** 2 * (1 - clamp(sinE) ** 2))

const phaseR = (c: number) => (3 / (16 * Math.PI)) * (1 + c * c)
const phaseHG = (c: number, g: number) => (1 - g * g) / (4 * Math.PI * (1 + g * g - 2 * g * c) ** 1.5)

/** Single scattering in a flat layer, lit at its top along m0 and seen from below along m. */
function slab(tau: number, m: number, m0: number): number {
  const den = tau * (m0 - m)
  const seen = Math.exp(-tau * m)
  return Math.abs(den) > 1e-6 ? (seen - Math.exp(-tau * m0)) / den : seen
}

/** A view: where the sun stands and where the camera looks. Angles in degrees. */
type SkyOptions = {
  elev: number
  /** The sun's place across the picture: -1 and 1 are its edges. */
  sunX?: number
  hfov?: number
  /** The row of the horizon, as a share of the picture's height. */
  horizon?: number
  pitch?: number
  planet?: "earth" | "mars"
  /** "rayleigh" leaves the haze out. */
  only?: "all" | "rayleigh"
  exposure?: number
}

const rad = (degrees: number) => (degrees * Math.PI) / 180

const norm3 = ([x, y, z]: V3): V3 => {
  const length = Math.hypot(x, y, z)
  return [x / length, y / length, z / length]
}

/** Directions: x to the right, y up, z forward. */
function sunDir(elev: number, sunX = 0, hfov = 90): V3 {
  const azimuth = Math.atan(sunX * Math.tan(rad(hfov / 2)))
  const [e, level] = [rad(elev), Math.cos(rad(elev))]
  return [level * Math.sin(azimuth), Math.sin(e), level * Math.cos(azimuth)]
}

const sunOf = (o: SkyOptions) => sunDir(o.elev, o.sunX, o.hfov)

const SKY_CMF = /* @__PURE__ */ SKY_LAM.map(cmf)
const SKY_SUN = /* @__PURE__ */ SKY_LAM.map(l => planck(l) / SUN_MAX)
const SKY_TR = /* @__PURE__ */ SKY_LAM.map(tauR)
const SKY_TA = /* @__PURE__ */ SKY_LAM.map(l => tauA(l) / OMEGA_A)
const SKY_TO = /* @__PURE__ */ SKY_LAM.map(tauO)

/** The light that comes from a direction of the sky. */
function skyRadiance(dir: V3, sun: V3, o: SkyOptions): V3 {
  if (dir[1] < 0) return [0, 0, 0]
  const c = dir[0] * sun[0] + dir[1] * sun[1] + dir[2] * sun[2]
  const [m, m0] = [airmass(dir[1]), airmass(sun[1])]
  const spectrum = o.planet === "mars" ? marsSky(c, m, m0) : earthSky(c, m, m0, mO3(sun[1]) + mO3(dir[1]), o)
  return specRgb(spectrum, SKY_CMF)
}

/** Air above, a thin haze below it. */
function earthSky(c: number, m: number, m0: number, ozone: number, o: SkyOptions): number[] {
  const [pr, pa] = [phaseR(c), phaseHG(c, G_A)]
  return SKY_SUN.map((sun, i) => {
    const [tr, ta] = [SKY_TR[i], o.only === "rayleigh" ? 0 : SKY_TA[i]]
    const air = tr * pr * m * slab(tr, m, m0) * Math.exp(-ta * m)
    const haze = ta && OMEGA_A * ta * pa * m * slab(ta, m, m0) * Math.exp(-tr * m0)
    return sun * (air + haze) * Math.exp(-SKY_TO[i] * ozone)
  })
}

/** Width in radians of the light that dust grains of 3 µm bend forwards: blue stays closer to the sun than red. */
const dustWidth = (l: number) => (0.9 * (l / 1000)) / 3

const dustPeak = (theta: number, l: number) => Math.exp(-((theta / dustWidth(l)) ** 2)) / (Math.PI * dustWidth(l) ** 2)

function marsSky(c: number, m: number, m0: number): number[] {
  const theta = Math.acos(clamp(c, -1, 1))
  const layer = slab(0.5, m, m0) * m * 0.5
  const broad = phaseHG(c, 0.2)
  return SKY_LAM.map((l, i) => {
    const albedo = 0.38 + 0.6 * clamp((l - 420) / 280)
    return SKY_SUN[i] * (0.3 * dustPeak(theta, l) + 0.7 * albedo * broad) * layer
  })
}

/** Follows the sky's brightness as a camera does. */
function autoExposure(sun: V3, o: SkyOptions): number {
  if (o.exposure) return o.exposure
  const light = Math.max(1e-9, lum(skyRadiance(norm3([0.62, 0.5, 0.6]), sun, o)))
  return o.planet === "mars" ? 0.45 / light ** 0.45 : 1.4 / light ** 0.55
}

/** The share of direct sunlight that comes through the air. */
const through = (l: number, m: number, sinE: number) =>
  Math.exp(-(tauR(l) + tauA(l) / OMEGA_A) * m - tauO(l) * mO3(sinE))

/** The colour of the sun's disk, without its brightness. Martian dust dims all colours alike. */
function sunDisk(elev: number, planet: SkyOptions["planet"] = "earth"): { rgb: V3; trans: number[] } {
  const sinE = Math.sin(rad(elev))
  const m0 = airmass(sinE)
  const trans = LAM.map(l => (planet === "mars" ? Math.exp(-0.5 * m0) : through(l, m0, sinE)))
  return { rgb: hue(specRgb(SUN.map((v, i) => v * trans[i]))), trans }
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
const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, serif'

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** From 0 to 1, starting at second `from`. */
const glide = (t: number, from: number, seconds: number) => easeInOut((t - from) / seconds)

const fadeEdges = (t: number, dur: number, inS: number, outS: number) => Math.min(sm(t / inS), sm((dur - t) / outS))

type Params = Record<string, { default?: unknown } | undefined>
const defaultOf = (key: string) => (meta.params as Params)[key]?.default

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  const filled = [params[key], defaultOf(key)].find(value => Array.isArray(value) && value.length)
  return ((filled ?? []) as unknown[]).map(String)
}

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  return {
    t: props.frame / props.fps,
    dur: props.durationInFrames / props.fps,
    at: (phrase: string | undefined, fallback: number) => (phrase ? s.cue(phrase) : undefined) ?? fallback,
    start: (i: number, fallback: number) => props.sentences[i]?.start ?? fallback,
  }
}

// Sky pictures

type Rect = { x: number; y: number; w: number; h: number }
const STAGE: Rect = { x: 0, y: 0, w: W, h: H }

const focal = (o: SkyOptions, w: number) => w / 2 / Math.tan(rad((o.hfov ?? 90) / 2))
/** How far above the horizon the picture's axis passes. */
const lift = (o: SkyOptions, w: number) => focal(o, w) * Math.tan(rad(o.pitch ?? 0))
const horizonOf = (o: SkyOptions, { y, h }: Rect) => y + (o.horizon ?? 0.72) * h

/** The direction in which a pixel looks. The horizon's row looks exactly at the horizon, at any pitch. */
function camDir(px: number, py: number, w: number, h: number, o: SkyOptions): V3 {
  const f = focal(o, w)
  const p = rad(o.pitch ?? 0)
  const y = (o.horizon ?? 0.72) * h - lift(o, w) - py
  return norm3([px - w / 2, y * Math.cos(p) + f * Math.sin(p), -y * Math.sin(p) + f * Math.cos(p)])
}

function projectSun(o: SkyOptions, rect = STAGE): { x: number; y: number; visible: boolean } {
  const [x, y, z] = sunOf(o)
  const p = rad(o.pitch ?? 0)
  const f = focal(o, rect.w)
  const depth = y * Math.sin(p) + z * Math.cos(p)
  const scale = f / Math.max(depth, 0.001)
  return {
    x: rect.x + rect.w / 2 + scale * x,
    y: horizonOf(o, rect) - lift(o, rect.w) - scale * (y * Math.cos(p) - z * Math.sin(p)),
    visible: depth > 0.05,
  }
}

/** The model is asked every `step` pixels. What lies between is mixed here and not by the browser: the same anywhere. */
function paintSky(ctx: CanvasRenderingContext2D, rect: Rect, o: SkyOptions, step = 16) {
  const [w, h] = [Math.round(rect.w), Math.round(rect.h)]
  const [columns, rows] = [Math.ceil(w / step) + 1, Math.ceil(h / step) + 1]
  const sun = sunOf(o)
  const exposure = autoExposure(sun, o)
  const nodes = new Float64Array(columns * rows * 3)
  for (let n = 0; n < columns * rows; n++) {
    const [x, y] = [(n % columns) * step, Math.floor(n / columns) * step]
    const color = tone(skyRadiance(camDir(Math.min(w, x), Math.min(h, y), w, h, o), sun, o), exposure)
    for (let c = 0; c < 3; c++) nodes[3 * n + c] = enc(color[c]) * 255
  }

  const image = ctx.createImageData(w, h)
  const { data } = image
  const line = new Float64Array(columns * 3)
  for (let y = 0, to = 0; y < h; y++) {
    const j = Math.min(rows - 2, Math.floor(y / step))
    const above = j * columns * 3
    for (let n = 0; n < line.length; n++) line[n] = mix(nodes[above + n], nodes[above + line.length + n], y / step - j)
    for (let x = 0, n = 0; x < w; n += 3) {
      let [r, g, b] = [line[n], line[n + 1], line[n + 2]]
      const [dr, dg, db] = [(line[n + 3] - r) / step, (line[n + 4] - g) / step, (line[n + 5] - b) / step]
      for (const end = Math.min(w, x + step); x < end; x++, r += dr, g += dg, b += db) {
        data[to++] = r
        data[to++] = g
        data[to++] = b
        data[to++] = 255
      }
    }
  }
  ctx.putImageData(image, Math.round(rect.x), Math.round(rect.y))
}

type SkyProps = {
  frame: number
  o: SkyOptions
  rect?: Rect
  sea?: boolean
  sunSize?: number
  opacity?: number
  after?: (ctx: CanvasRenderingContext2D) => void
}

/** A computed sky with its sun, over hills or a sea. */
function SkyCanvas({ frame, o, rect = STAGE, sea = false, sunSize = 26, opacity = 1, after }: SkyProps) {
  return (
    <Canvas
      frame={frame}
      style={{ opacity }}
      draw={ctx => {
        paintSky(ctx, rect, o)
        ctx.save()
        ctx.beginPath()
        ctx.rect(rect.x, rect.y, rect.w, rect.h)
        ctx.clip()
        const at = projectSun(o, rect)
        if (at.visible) drawSun(ctx, at, o, sunSize)
        after?.(ctx)
        if (sea) drawSea(ctx, rect, o, at, frame / 30)
        else drawHills(ctx, rect, o)
        ctx.restore()
      }}
    />
  )
}

function drawSun(ctx: CanvasRenderingContext2D, { x, y }: { x: number; y: number }, o: SkyOptions, r: number) {
  const mars = o.planet === "mars"
  const { rgb } = sunDisk(o.elev, o.planet)
  const glow = ctx.createRadialGradient(x, y, 0.6 * r, x, y, 5 * r)
  glow.addColorStop(0, css(rgb, mars ? 0.5 : 0.55))
  glow.addColorStop(1, css(rgb, 0))
  disc(ctx, x, y, 5 * r, glow)
  disc(ctx, x, y, r, mars ? "rgba(240,246,255,1)" : css(rgb))
}

function disc(ctx: CanvasRenderingContext2D, x: number, y: number, r: number, fill: string | CanvasGradient) {
  ctx.fillStyle = fill
  ctx.beginPath()
  ctx.arc(x, y, r, 0, 2 * Math.PI)
  ctx.fill()
}

function drawHills(ctx: CanvasRenderingContext2D, rect: Rect, o: SkyOptions) {
  const mars = o.planet === "mars"
  const base = horizonOf(o, rect)
  const r = seeded(mars ? 41 : 17)
  const layers: [number, string][] = mars
    ? [
        [18, "#2a1a12"],
        [40, "#140c08"],
      ]
    : [
        [14, "#0d1420"],
        [34, "#070b12"],
      ]
  for (const [li, [amp, color]] of layers.entries()) {
    const ph = r() * 10
    const k = r() * 3 + 2
    ctx.fillStyle = color
    ctx.beginPath()
    ctx.moveTo(rect.x, rect.y + rect.h)
    for (let x = 0; x <= rect.w; x += 12) {
      const a = (x / rect.w) * 6.283
      const height = 0.55 + 0.45 * Math.sin(a * k + ph) * Math.sin(2.3 * a + 2 * ph)
      ctx.lineTo(rect.x + x, base - amp * height - 6 * li)
    }
    ctx.lineTo(rect.x + rect.w, rect.y + rect.h)
    ctx.fill()
  }
}

function drawSea(
  ctx: CanvasRenderingContext2D,
  rect: Rect,
  o: SkyOptions,
  at: { x: number; visible: boolean },
  time: number,
) {
  const horizon = horizonOf(o, rect)
  const depth = rect.y + rect.h - horizon
  const sun = sunOf(o)
  const exposure = autoExposure(sun, o)
  const sky = (x: number, z: number) => tone(skyRadiance(norm3([x, 0.03, z]), sun, o), exposure)
  const [near, far] = [sky(sun[0], sun[2]), sky(-sun[0] - 0.4, 0.9)]
  const water = ctx.createLinearGradient(0, horizon, 0, horizon + depth)
  water.addColorStop(0, css(each(near, (v, i) => (0.55 * v + 0.45 * far[i]) * 0.5)))
  water.addColorStop(1, css(each(far, v => v * 0.08)))
  ctx.fillStyle = water
  ctx.fillRect(rect.x, horizon, rect.w, depth)
  ctx.fillStyle = "rgba(255,255,255,.08)"
  ctx.fillRect(rect.x, horizon, rect.w, 1.5)
  if (!at.visible || o.elev > 35) return

  const { rgb } = sunDisk(o.elev, o.planet)
  const r = seeded(71)
  const strength = 0.8 * clamp((35 - o.elev) / 20)
  for (let i = 0; i < 170; i++) {
    const q = r() ** 1.5
    const spread = 10 + q * depth * 0.55
    const width = 8 + q * 46
    const x = at.x + (r() - 0.5) * 2 * spread * (0.35 + 0.65 * r())
    const a = (1 - q) * (0.25 + 0.75 * Math.abs(Math.sin(time * (2 + 3 * r()) + i)))
    ctx.fillStyle = css(rgb, a * strength)
    ctx.fillRect(x - width / 2, horizon + 2 + q * (depth - 4), width, 1.5 + 2.5 * q)
  }
}

type CloudAt = { x: number; y: number; size: number; seed: number; alpha?: number }

/** Clouds take the sun's colour on their tops; below, that of the sky in which they hang. */
function drawCloud(ctx: CanvasRenderingContext2D, { x: cx, y: cy, size, seed, alpha = 1 }: CloudAt, o: SkyOptions) {
  const sky = tone(skyRadiance([0, 0.5, 0.87], sunOf(o), o), autoExposure(sunOf(o), o))
  const sun = each(sunDisk(o.elev).rgb, (v, i) => Math.max(v, sky[i]))
  const r = seeded(seed)
  const puffs = Array.from({ length: 70 }, () => {
    const u = r() * 2 - 1
    const rise = r() * (1 - Math.abs(u) ** 1.6)
    const radius = (0.2 + 0.2 * r()) * (1 - 0.45 * Math.abs(u)) * size
    return { x: cx + 1.15 * u * size, y: cy - 0.72 * rise * size, radius, depth: 1 - rise }
  })
  ctx.save()
  ctx.globalAlpha = alpha
  for (const { x, y, radius, depth } of puffs.sort((a, b) => a.y - b.y)) {
    const shaded = (by: number) => each(sun, (v, i) => mix(v, sky[i], by))
    const light = ctx.createRadialGradient(x, y - 0.3 * radius, 0, x, y, radius)
    light.addColorStop(0, css(shaded(0.1 + 0.38 * depth)))
    light.addColorStop(0.6, css(shaded(0.18 + 0.44 * depth), 0.85))
    light.addColorStop(1, css(shaded(0.25 + 0.46 * depth), 0))
    disc(ctx, x, y, radius, light)
  }
  ctx.restore()
}

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/**
 * The root of every scene: one stage of 1920 × 1080, scaled into the frame. At a cut the picture gets darker, but never
 * black: the film would flash.
 */
function Stage({ scene, opacity, children }: { scene: SceneInput; opacity: number; children: ReactNode }) {
  const { width, height } = scene
  const k = Math.min(width / W, height / H)
  const place = `translate(${(width - W * k) / 2}px, ${(height - H * k) / 2}px) scale(${k})`
  return (
    <div style={{ position: "absolute", inset: 0, background: NIGHT, opacity: 0.5 + 0.5 * opacity }}>
      <div style={{ ...FILL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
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
  return [...text].reduce((sum, char) => sum + spacing + size * (char > "\u2e7f" ? 1 : 0.56), 0)
}

type MathProps = TextProps & { size: number; upright?: boolean }

function MathText({ x, y, size, color = TEXT, opacity, upright = false, anchor, children }: MathProps) {
  const type = { fontFamily: SERIF, fontSize: size, fontStyle: upright ? "normal" : "italic", textAnchor: anchor }
  return (
    <text x={x} y={y} fill={color} opacity={opacity} {...type}>
      {children}
    </text>
  )
}

function Grid({ opacity = 1, step = 60 }: { opacity?: number; step?: number }) {
  const down = Array.from({ length: Math.ceil(W / step) + 1 }, (_, i) => `M${i * step},0V${H}`)
  const across = Array.from({ length: Math.ceil(H / step) + 1 }, (_, i) => `M0,${i * step}H${W}`)
  return (
    <Svg style={{ opacity }}>
      <path d={[...down, ...across].join("")} stroke="rgba(150,180,255,.13)" />
    </Svg>
  )
}

function Vignette({ k = 0.55 }: { k?: number }) {
  const background = `radial-gradient(ellipse at 50% 50%, transparent 50%, rgba(0,0,0,${k}) 100%)`
  return <div style={{ ...FILL, background }} />
}

/** A title that appears character by character. */
function Reveal({ text, p, style }: { text: string; p: number; style?: CSSProperties }) {
  const chars = [...text]
  return (
    <span style={style}>
      {chars.map((char, i) => {
        const q = clamp(p * (chars.length + 3) - i)
        const look: CSSProperties = { display: "inline-block", opacity: sm(q) }
        if (q < 1)
          Object.assign(look, { transform: `translateY(${(1 - out3(q)) * 18}px)`, filter: `blur(${6 - 6 * q}px)` })
        return (
          <span key={i} style={look}>
            {char === " " ? "\u00a0" : char}
          </span>
        )
      })}
    </span>
  )
}

/** A fill with the colours of 380 to 720 nm, laid over a width of the drawing that uses it. */
function Rainbow({ id, x, w }: { id: string; x: number; w: number }) {
  return (
    <linearGradient id={id} gradientUnits="userSpaceOnUse" x1={x} x2={x + w}>
      {LAM.map((l, i) => (
        <stop key={l} offset={i / 34} stopColor={waveCss(l)} />
      ))}
    </linearGradient>
  )
}
// end of kit

export default function SkyOpen(props: SceneInput) {
  if (props.params.part === "title") return <Title {...props} />
  if (props.params.part === "recap") return <Recap {...props} />
  return <Hook {...props} />
}

/** Part of the sky, and not the sun: half way up and far to the side. */
const NOON_DIR: V3 = [0.7198, 0.6428, 0.262]
const NOON = /* @__PURE__ */ hue(/* @__PURE__ */ skyRadiance(NOON_DIR, /* @__PURE__ */ sunDir(60), { elev: 60 }))
const DUSK = /* @__PURE__ */ sunDisk(0.3).rgb

// The hook

function Hook(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const font = props.fonts.text
  const s0 = start(0, 0.1)
  const dusk = at(txt(props, "duskCue"), s0 + 1.6)
  const red = Math.max(dusk + 1.2, at(txt(props, "redCue"), dusk + 1.9) + 0.5)
  const s1 = start(1, red + 0.3)

  const k = glide(t, dusk - 0.15, red - dusk + 0.15)
  const o: SkyOptions = {
    elev: mix(62 - 0.6 * t, 0.4, k),
    pitch: mix(20, 4, k),
    horizon: mix(0.92, 0.83, k),
    sunX: mix(0.3, 0.08, k),
  }
  const clouds = (ctx: CanvasRenderingContext2D) => {
    const horizon = (o.horizon ?? 0) * H
    drawCloud(ctx, { x: 390 + 12 * t, y: horizon - 420, size: 150, seed: 23 }, o)
    drawCloud(ctx, { x: 1560 + 7 * t, y: horizon - 250, size: 90, seed: 9 }, o)
  }
  const formula = sm((t - s1 + 0.1) / 0.7)
  const shown = 0.92 + 0.08 * out3((t - s1) / 0.8)

  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.12, 0.08)}>
      <SkyCanvas frame={props.frame} o={o} sunSize={24} sea after={clouds} />
      <Vignette k={0.35 + 0.25 * formula} />
      <div style={{ ...FILL, background: `rgba(3,5,10,${0.45 * formula})` }} />
      <Svg style={{ opacity: 1 - 0.7 * formula, filter: "drop-shadow(0 1px 5px rgba(5,7,13,.8))" }}>
        <Label x={96} y={110} size={SMALL} font={font}>
          {txt(props, "hud")}
        </Label>
        <path d="M96,130h330" stroke={TEXT} strokeWidth={1.5} opacity={0.6} />
        <rect x={72} y={718} width={620} height={130} rx={16} fill="rgba(5,7,13,.5)" />
        <Label x={96} y={768} size={SMALL} font={font}>
          {txt(props, "elevLabel")}
        </Label>
        <Mono x={96} y={826} size={52} color={TEXT}>
          {o.elev.toFixed(1)}°
        </Mono>
        <Label x={420} y={768} size={SMALL} font={font}>
          {txt(props, "pathLabel")}
        </Label>
        <Mono x={420} y={826} size={52} color={k > 0.5 ? WARM : TEXT}>
          ×{airmass(Math.sin(rad(o.elev))).toFixed(1)}
        </Mono>
      </Svg>
      <Svg style={{ opacity: formula, filter: "drop-shadow(0 0 28px rgba(140,180,255,.55))" }}>
        <g transform={`translate(960 470) scale(${shown})`}>
          <MathText x={0} y={-30} size={150} anchor="middle" upright>
            1
          </MathText>
          <rect x={-130} width={260} height={8} rx={4} fill={TEXT} />
          <MathText x={-12} y={150} size={150} anchor="middle">
            λ
          </MathText>
          <MathText x={58} y={78} size={78} upright>
            4
          </MathText>
        </g>
      </Svg>
    </Stage>
  )
}

// The title

function Title(props: SceneInput) {
  const { t, dur } = cues(props)
  const dust = (ctx: CanvasRenderingContext2D) => {
    const r = seeded(3)
    for (let i = 0; i < 90; i++) {
      const [x, y, s, l] = [r() * W, r() * H, r(), 380 + 340 * r()]
      disc(ctx, (x + t * (30 + 50 * s)) % W, y - 12 * s * t, 1.2 + 2 * s, waveCss(l, 0.35 + 0.4 * s))
    }
  }
  const line = (key: string, color: V3, from: number) => {
    const text = txt(props, key)
    const size = Math.min(108, (108 * 1600) / widthOf(text, 108, 8))
    return (
      <div style={{ fontSize: size, color: css(color), textShadow: `0 0 40px ${css(color, 0.55)}` }}>
        <Reveal text={text} p={sm((t - from) / 0.5)} />
      </div>
    )
  }
  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.05, 0.35)}>
      <Grid opacity={0.5} />
      <Canvas frame={props.frame} draw={dust} />
      <Svg>
        <Rainbow id="light" x={360} w={1200} />
        <rect x={360} y={640} width={1200 * out3(t / 1.1)} height={6} rx={3} fill="url(#light)" />
      </Svg>
      <div style={{ ...FILL, ...CENTRED, top: 330, fontFamily: props.fonts.text, fontWeight: 800, letterSpacing: 8 }}>
        {line("title1", NOON, 0.25)}
        <div style={{ height: 16 }} />
        {line("title2", DUSK, 0.85)}
      </div>
      <Svg>
        <Label
          x={W / 2}
          y={722}
          size={34}
          color={MUTED}
          anchor="middle"
          weight={500}
          spacing={4}
          opacity={sm((t - 1.4) / 0.6)}
          room={1500}
          font={props.fonts.text}
        >
          {txt(props, "subtitle")}
        </Label>
      </Svg>
    </Stage>
  )
}

const CENTRED: CSSProperties = { textAlign: "center", lineHeight: 1.2, whiteSpace: "nowrap" }

// The four skies

type Panel = { o: SkyOptions; rect: Rect; key: V3; sea?: boolean; clouds?: boolean }

const PANELS = /* @__PURE__ */ makePanels()

function makePanels(): Panel[] {
  const rect = (x: number, y: number): Rect => ({ x, y, w: 820, h: 380 })
  const besideSun = skyRadiance(sunDir(4.4, 0, 60), sunDir(2.4, 0, 60), { elev: 2.4, planet: "mars" })
  return [
    {
      o: { elev: 58, pitch: 16, horizon: 0.9, hfov: 80, sunX: 0.2 },
      rect: rect(120, 96),
      key: hue(skyRadiance(NOON_DIR, sunDir(58, 0.2, 80), { elev: 58 })),
    },
    { o: { elev: 0.4, pitch: 3, horizon: 0.84, hfov: 80 }, rect: rect(980, 96), key: sunDisk(0.4).rgb, sea: true },
    {
      o: { elev: 50, pitch: 12, horizon: 0.92, hfov: 80, sunX: -0.3 },
      rect: rect(120, 516),
      key: sunDisk(50).rgb,
      clouds: true,
    },
    { o: { elev: 2.4, pitch: 4, horizon: 0.86, hfov: 60, planet: "mars" }, rect: rect(980, 516), key: hue(besideSun) },
  ]
}

function Recap(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const font = props.fonts.text
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 5.5)
  const names = list(props, "panels")
  const marks = list(props, "panelCues")
  const lit = PANELS.map((_, i) => sm((t - at(marks[i], s0 + 0.3 + 1.1 * i) + 0.15) / 0.45))
  const close = sm((t - s1 + 0.1) / 0.8)
  const closing = txt(props, "closing")

  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.1, 0.6)}>
      <Grid opacity={0.35} />
      {PANELS.map(({ o, rect, sea, clouds }, i) => {
        const sway = o.planet === "mars" ? 0 : 0.3 * Math.sin(0.4 * t + i)
        const drift = (ctx: CanvasRenderingContext2D) => {
          const [x, y] = [rect.x + 0.62 * rect.w + 6 * t, rect.y + 0.55 * rect.h]
          drawCloud(ctx, { x, y, size: 120, seed: 11 }, o)
          const far = { x: rect.x + 0.24 * rect.w + 4 * t, y: rect.y + 0.34 * rect.h, size: 70, seed: 5 }
          drawCloud(ctx, far, o)
        }
        return (
          <SkyCanvas
            key={rect.x + rect.y}
            frame={props.frame}
            o={{ ...o, elev: o.elev + sway }}
            rect={rect}
            sea={sea}
            sunSize={14}
            opacity={(0.45 + 0.55 * lit[i]) * (1 - 0.6 * close)}
            after={clouds ? drift : undefined}
          />
        )
      })}
      <Svg style={{ opacity: 1 - 0.8 * close }}>
        {PANELS.map(({ rect: { x, y, w, h }, key }, i) => (
          <g key={x + y} opacity={lit[i]}>
            <rect x={x} y={y} width={w} height={h} fill="none" stroke="rgba(238,243,255,.35)" strokeWidth={2} />
            <rect x={x} y={y} width={w} height={66} fill="rgba(5,7,13,.55)" />
            <rect x={x + 18} y={y + 15} width={36} height={36} fill={css(key)} stroke={TEXT} strokeWidth={1.5} />
            <Label x={x + 70} y={y + 45} size={32} weight={700} room={520} font={font}>
              {names[i]}
            </Label>
            <Mono x={x + w - 20} y={y + 43} color={TEXT} anchor="end">
              {hex(key)}
            </Mono>
          </g>
        ))}
      </Svg>
      <div style={{ ...FILL, top: 370, height: 260, opacity: close, background: BAND }} />
      <div style={{ ...FILL, ...CENTRED, top: 410, opacity: close, fontFamily: font }}>
        <Reveal
          text={closing}
          p={sm((t - s1) / 1.4)}
          style={{
            fontSize: Math.min(84, (84 * 1640) / widthOf(closing, 84, 6)),
            fontWeight: 800,
            letterSpacing: 6,
            color: TEXT,
            textShadow: "0 4px 24px rgba(0,0,0,.8)",
          }}
        />
      </div>
      <Svg>
        <Label
          x={W / 2}
          y={574}
          size={SMALL}
          color={TEXT}
          weight={500}
          anchor="middle"
          opacity={0.85 * sm((t - s1 - 0.9) / 0.8)}
          room={1640}
          font={font}
        >
          {txt(props, "equations")}
        </Label>
      </Svg>
    </Stage>
  )
}

const BAND = "linear-gradient(transparent, rgba(5,7,13,.82) 22%, rgba(5,7,13,.82) 78%, transparent)"
