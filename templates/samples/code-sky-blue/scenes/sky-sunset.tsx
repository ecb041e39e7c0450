// Why the setting sun is red, by dragging it down, and why a sunset on Mars is blue.

export const meta = {
  params: {
    part: "sunset（日落）或 mars（火星）",
    dragCue: { label: "拖动卡点词", type: "text", default: "拉到", maxLength: 16, help: "日落：说到它时太阳被拖下来" },
    landCue: {
      label: "落地卡点词",
      type: "text",
      default: "三十八倍",
      maxLength: 16,
      help: "日落：说到它时太阳到达地平线",
    },
    lossCue: { label: "损失卡点词", type: "text", default: "一路上", maxLength: 16, help: "日落：光在路上被撞走" },
    elevLabel: { label: "高度读数名", type: "text", default: "太阳高度", maxLength: 20, help: "日落：第一个读数" },
    pathLabel: {
      label: "路程读数名",
      type: "text",
      default: "空气路程（头顶为 1）",
      maxLength: 24,
      help: "日落：第二个读数",
    },
    diagramNote: {
      label: "示意说明",
      type: "text",
      default: "大气厚度为示意",
      maxLength: 40,
      help: "日落：示意图右下角",
    },
    transLabel: {
      label: "光谱图标题",
      type: "text",
      default: "到达眼睛的阳光（相对强弱）",
      maxLength: 48,
      help: "日落：写在光谱图上方",
    },
    diskLabel: { label: "太阳颜色", type: "text", default: "太阳的颜色", maxLength: 20, help: "日落：写在色块下方" },
    marsTitle: { label: "火星标题", type: "text", default: "火星", maxLength: 16, help: "火星：左上角的大字" },
    dayCue: { label: "白天卡点词", type: "text", default: "白天", maxLength: 16, help: "火星：出现白天的说明" },
    duskCue: { label: "日落卡点词", type: "text", default: "日落", maxLength: 16, help: "火星：太阳开始落下" },
    dayLabel: { label: "白天说明", type: "text", default: "白天：天空土黄", maxLength: 32, help: "火星：第一行图例" },
    duskLabel: {
      label: "日落说明",
      type: "text",
      default: "日落：太阳旁边泛蓝",
      maxLength: 32,
      help: "火星：第二行图例",
    },
    lobeTitle: {
      label: "尘埃图标题",
      type: "text",
      default: "3 微米的尘埃把光偏向哪里",
      maxLength: 56,
      help: "火星：写在图的上方",
    },
    lobeAxis: { label: "横轴说明", type: "text", default: "离太阳 30°", maxLength: 24, help: "火星：横轴的右端" },
    lobeNote: {
      label: "尘埃图说明",
      type: "text",
      default: "波长越短，离太阳越近",
      maxLength: 56,
      help: "火星：写在图的下方",
    },
    roverCue: { label: "火星车卡点词", type: "text", default: "勇气号", maxLength: 16, help: "火星：出现取景框和记录" },
    rovers: {
      label: "拍摄记录",
      type: "list",
      default: ["勇气号 · 2005-05-19 · 第 489 个火星日 · 古谢夫坑", "好奇号 · 2015-04-15 · 第 956 个火星日 · 盖尔坑"],
      min: 2,
      max: 2,
      maxLength: 56,
      help: "火星：左下角的两行字",
    },
    disclaimer: {
      label: "画面说明",
      type: "text",
      default: "画面由模型算出，不是探测器的照片",
      maxLength: 48,
      help: "火星：记录下方的小字",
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

// Photons

const TOTAL = /* @__PURE__ */ SUN.reduce((sum, v) => sum + v)
const SUN_CDF = /* @__PURE__ */ SUN.map((_, i) => SUN.slice(0, i + 1).reduce((sum, v) => sum + v) / TOTAL)

/** A wavelength of sunlight, from two random numbers. */
function sampleLam(u: number, jitter: number): number {
  const i = SUN_CDF.findIndex(share => share >= u)
  return clamp((LAM[i] ?? 720) - 5 + 10 * jitter, 380, 720)
}

type V2 = readonly [number, number]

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

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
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

function Vignette({ k = 0.55 }: { k?: number }) {
  const background = `radial-gradient(ellipse at 50% 50%, transparent 50%, rgba(0,0,0,${k}) 100%)`
  return <div style={{ ...FILL, background }} />
}
// end of kit

export default function SkySunset(props: SceneInput) {
  return props.params.part === "mars" ? <Mars {...props} /> : <Sunset {...props} />
}

// The sunset

const DG: Rect = { x: 1250, y: 70, w: 590, h: 470 }
const EARTH_R = 1200
const AIR_R = 1260
const OBS: V2 = [1330, 490]

/** How far the sun's light runs through the air of the diagram; e in radians. */
function pathOut(e: number): number {
  const b = EARTH_R * Math.sin(e)
  return -b + Math.sqrt(b * b - EARTH_R ** 2 + AIR_R ** 2)
}

const BINS = /* @__PURE__ */ Array.from({ length: 17 }, (_, i) => 390 + 20 * i)

/** `out` is the share of the path at which a photon is knocked away; -1 when it arrives. */
type Runner = { t0: number; lam: number; out: number; side: number }

const RUNNERS = /* @__PURE__ */ makeRunners()

function makeRunners(): Runner[] {
  const r = seeded(53)
  const m = airmass(0)
  return Array.from({ length: 500 }, (_, n) => {
    const lam = sampleLam(r(), r())
    const out = r() < through(lam, m, 0) ? -1 : 0.1 + 0.8 * r()
    return { t0: n / 45, lam, out, side: r() < 0.5 ? -1 : 1 }
  })
}

/** Where the sun stands in the diagram: always beyond the air. */
function sunOn(e: number): V2 {
  const distance = (250 ** 6 + (pathOut(e) + 62) ** 6) ** (1 / 6)
  return [OBS[0] + distance * Math.cos(e), OBS[1] - distance * Math.sin(e)]
}

const TRACK = /* @__PURE__ */ Array.from({ length: 46 }, (_, i) => sunOn(rad(2 * i)))

function drawRunners(ctx: CanvasRenderingContext2D, e: number, time: number, opacity: number) {
  ctx.beginPath()
  ctx.rect(DG.x, DG.y, DG.w, DG.h)
  ctx.clip()
  const length = pathOut(e)
  const onPath = (share: number): V2 => {
    const left = length * (1 - share)
    return [OBS[0] + left * Math.cos(e), OBS[1] - left * Math.sin(e)]
  }
  for (const { t0, lam, out, side } of RUNNERS) {
    if (time < t0) return
    const share = ((time - t0) * 260) / length
    if (share > 1.05) continue
    const away = out < 0 ? 0 : Math.max(0, share - out) * length
    const [x, y] = onPath(away ? out : share)
    disc(ctx, x - 0.35 * away, y + side * 0.9 * away, 5, waveCss(lam, opacity))
  }
}

function Sunset(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const font = props.fonts.text
  const s0 = start(0, 0.1)
  const drag = at(txt(props, "dragCue"), start(1, s0 + 1.2))
  const land = Math.max(drag + 2, at(txt(props, "landCue"), drag + 4.6) + 0.05)
  const loss = at(txt(props, "lossCue"), start(2, land + 1))

  const k = glide(t, drag, land - drag)
  const elev = 90 * (1 - k)
  const e = rad(elev)
  const m = airmass(Math.sin(e))
  const o: SkyOptions = {
    elev,
    pitch: mix(24, 5, glide(60 - elev, 0, 60)),
    horizon: mix(0.93, 0.84, k),
    // Once it is down, the camera closes in on it.
    hfov: mix(90, 62, glide(t, land + 0.3, 7)),
    sunX: -0.3,
  }
  const clouds = (ctx: CanvasRenderingContext2D) => {
    const near = 1 / Math.tan(rad((o.hfov ?? 90) / 2))
    const { x } = projectSun({ ...o, elev: 0 })
    const cloud = (dx: number, height: number, size: number, seed: number) =>
      drawCloud(ctx, { x: x + near * dx, y: (o.horizon ?? 0) * H - near * height, size: near * size, seed }, o)
    cloud(90 + 9 * t, 430, 150, 11)
    cloud(-470 + 6 * t, 230, 80, 5)
  }
  const { rgb } = sunDisk(elev)
  const color = css(rgb)
  const values = BINS.map(l => through(l, m, Math.sin(e)))
  const most = Math.max(...values)

  const press = sm((t - drag + 0.35) / 0.25) * (1 - sm((t - land) / 0.3))
  const shown = sm((t - s0 + 0.2) / 0.6)
  const flash = sm((t - land + 0.05) / 0.2) * (1 - sm((t - land - 0.9) / 0.6))
  const running = sm((t - loss + 0.6) / 0.5)
  const reading = m > 10 ? WARM : TEXT

  const far = pathOut(e)
  const sunAt = sunOn(e)
  const edge: V2 = [OBS[0] + far * Math.cos(e), OBS[1] - far * Math.sin(e)]
  const centre = { cx: OBS[0], cy: OBS[1] + EARTH_R }

  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.15, 0.2)}>
      <SkyCanvas frame={props.frame} o={o} sunSize={24 / Math.tan(rad((o.hfov ?? 90) / 2))} sea after={clouds} />
      <Vignette k={0.35} />
      <Svg style={{ opacity: shown }}>
        <clipPath id="panel">
          <rect x={DG.x} y={DG.y} width={DG.w} height={DG.h} rx={14} />
        </clipPath>
        <rect
          x={DG.x}
          y={DG.y}
          width={DG.w}
          height={DG.h}
          rx={14}
          fill="rgba(5,7,13,.78)"
          stroke="rgba(238,243,255,.25)"
          strokeWidth={1.5}
        />
        <g clipPath="url(#panel)">
          <circle {...centre} r={AIR_R} fill="rgba(110,160,255,.16)" stroke="rgba(150,190,255,.5)" strokeWidth={1.5} />
          <circle {...centre} r={EARTH_R} fill="#0d1726" stroke="rgba(238,243,255,.6)" strokeWidth={2} />
          <path
            d={`M${TRACK.join("L")}`}
            fill="none"
            stroke="rgba(238,243,255,.3)"
            strokeWidth={2}
            strokeDasharray="6 8"
          />
          <path d={`M${edge}L${sunAt}`} stroke={color} strokeWidth={2} strokeDasharray="4 8" opacity={0.6} />
          <path d={`M${OBS}L${edge}`} stroke={color} strokeWidth={7} strokeLinecap="round" />
          <circle cx={sunAt[0]} cy={sunAt[1]} r={34} fill={css(rgb, 0.25)} />
          <circle cx={sunAt[0]} cy={sunAt[1]} r={20} fill={color} />
          <circle cx={OBS[0]} cy={OBS[1] - 8} r={8} fill={TEXT} />
        </g>
        <Readings m={m} elev={elev} color={reading} flash={flash} {...props} />
        <Label x={1274} y={530} size={SMALL} color={MUTED} weight={500} font={font}>
          {txt(props, "diagramNote")}
        </Label>
        <g transform="translate(1250 552)">
          <rect width={590} height={322} rx={14} fill="rgba(5,7,13,.78)" />
          <Label x={24} y={46} size={SMALL} room={542} font={font}>
            {txt(props, "transLabel")}
          </Label>
          {BINS.map((l, i) => {
            const height = (170 * values[i]) / most
            return <rect key={l} x={30 + 22 * i} y={256 - height} width={18} height={height} fill={waveCss(l)} />
          })}
          <Mono x={30} y={294}>
            380
          </Mono>
          <Mono x={400} y={294} anchor="end">
            720 nm
          </Mono>
          <circle cx={500} cy={130} r={44} fill={css(rgb, 0.25)} />
          <circle cx={500} cy={130} r={32} fill={color} />
          <Label x={500} y={214} size={SMALL} anchor="middle" room={160} font={font}>
            {txt(props, "diskLabel")}
          </Label>
          <Mono x={500} y={254} anchor="middle">
            {hex(rgb)}
          </Mono>
        </g>
      </Svg>
      {running > 0 && <Canvas frame={props.frame} draw={ctx => drawRunners(ctx, e, t - loss + 0.6, running)} />}
      {press > 0 && <Cursor x={sunAt[0]} y={sunAt[1]} press={press} />}
    </Stage>
  )
}

type ReadingsProps = SceneInput & { m: number; elev: number; color: string; flash: number }

function Readings({ m, elev, color, flash, ...props }: ReadingsProps) {
  const font = props.fonts.text
  return (
    <g>
      <Label x={1274} y={114} size={SMALL} color={MUTED} room={180} font={font}>
        {txt(props, "elevLabel")}
      </Label>
      <Mono x={1274} y={166} size={44} color={TEXT}>
        {elev.toFixed(1)}°
      </Mono>
      <Label x={1490} y={114} size={SMALL} color={MUTED} room={330} font={font}>
        {txt(props, "pathLabel")}
      </Label>
      <g transform={`translate(1490 166) scale(${1 + 0.25 * flash})`}>
        <Mono x={0} y={0} size={44} color={color} weight={700}>
          ×{m.toFixed(1)}
        </Mono>
      </g>
      <rect x={1490} y={182} width={300} height={8} rx={4} fill="rgba(238,243,255,.15)" />
      <rect x={1490} y={182} width={(300 * m) / 38} height={8} rx={4} fill={color} />
    </g>
  )
}

function Cursor({ x, y, press }: { x: number; y: number; press: number }) {
  return (
    <Svg style={{ opacity: press }}>
      <path
        transform={`translate(${x + 6} ${y + 4}) scale(${1.2 - 0.12 * press})`}
        d="M0,0V38L10,29L17,45L24,42L17,26H30Z"
        fill="white"
        stroke="#0b0f18"
        strokeWidth={2.5}
        strokeLinejoin="round"
      />
    </Svg>
  )
}

// Mars

const LOBE: Rect = { x: 1290, y: 90, w: 540, h: 360 }

/** How brightly the dust shines at an angle from the sun, as a line over the chart's axis of 30 degrees. */
function lobeLine(l: number): string {
  return Array.from({ length: 61 }, (_, i) => {
    const height = (dustPeak(rad(i / 2), l) / dustPeak(0, 450)) * 220
    return `${1330 + (i / 60) * 460},${396 - height}`
  }).join(" ")
}

function Mars(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const font = props.fonts.text
  const s0 = start(0, 0.1)
  const day = at(txt(props, "dayCue"), start(1, s0 + 2.4) + 0.8)
  const dusk = at(txt(props, "duskCue"), day + 1)
  const s2 = start(2, dusk + 2.6)
  const rover = at(txt(props, "roverCue"), start(3, s2 + 4))

  const k = glide(t, dusk - 0.1, 2.2)
  const hfov = mix(74, 60, k)
  const o: SkyOptions = {
    elev: mix(44 - 0.3 * t, 2.4, k),
    hfov,
    pitch: mix(14, 4, k),
    horizon: mix(0.86, 0.77, k),
    sunX: 0.06,
    planet: "mars",
  }
  const sun = projectSun(o)
  const ring = (l: number) => (W / 2 / Math.tan(rad(hfov / 2))) * Math.tan(dustWidth(l))
  const kDay = sm((t - day + 0.1) / 0.5)
  const kDusk = sm((t - dusk - 1.2) / 0.6)
  const kLobe = sm((t - s2 + 0.1) / 0.7)
  const kRover = sm((t - rover + 0.1) / 0.6)
  const rovers = list(props, "rovers")
  const readable = { filter: "drop-shadow(0 1px 5px rgba(8,6,5,.9))" }

  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.2, 0.3)}>
      <SkyCanvas frame={props.frame} o={o} sunSize={16} />
      <Vignette k={0.45} />
      <Svg style={readable}>
        <Label x={96} y={120} size={56} weight={800} spacing={4} opacity={sm((t - s0) / 0.5)} font={font}>
          {txt(props, "marsTitle")}
        </Label>
        <g opacity={kDay * (1 - 0.5 * kDusk)}>
          <rect x={96} y={156} width={18} height={18} fill="#c79a62" />
          <Label x={128} y={176} size={32} font={font}>
            {txt(props, "dayLabel")}
          </Label>
        </g>
        <g opacity={kDusk}>
          <rect x={96} y={204} width={18} height={18} fill="#a9c2ee" />
          <Label x={128} y={224} size={32} font={font}>
            {txt(props, "duskLabel")}
          </Label>
        </g>
      </Svg>
      {sun.visible && (
        <Svg>
          <g opacity={kLobe * (1 - 0.6 * kRover)} fill="none" strokeWidth={3} strokeDasharray="8 7">
            {[450, 700].map(l => (
              <circle key={l} cx={sun.x} cy={sun.y} r={ring(l)} stroke={l === 450 ? BLUE : waveCss(l)} />
            ))}
          </g>
          <path
            transform={`translate(${sun.x} ${sun.y})`}
            d="M-230,-110v-40h40M190,-150h40v40M230,110v40h-40M-190,150h-40v-40"
            opacity={kRover}
            fill="none"
            stroke="rgba(255,255,255,.85)"
            strokeWidth={3}
          />
        </Svg>
      )}
      <Svg style={{ opacity: kLobe }}>
        <rect x={LOBE.x} y={LOBE.y} width={LOBE.w} height={LOBE.h} rx={14} fill="rgba(8,6,5,.78)" />
        <Label x={1314} y={134} size={SMALL} room={492} font={font}>
          {txt(props, "lobeTitle")}
        </Label>
        <polyline points={lobeLine(700)} fill="none" stroke={waveCss(700)} strokeWidth={4} />
        <polyline points={lobeLine(450)} fill="none" stroke={BLUE} strokeWidth={4} />
        <path d="M1330,396h460" stroke="rgba(238,243,255,.5)" strokeWidth={2} />
        <Mono x={1330} y={432}>
          0°
        </Mono>
        <Label x={1790} y={432} size={SMALL} color={MUTED} weight={500} anchor="end" font={font}>
          {txt(props, "lobeAxis")}
        </Label>
        <Mono x={1410} y={210} color={BLUE}>
          450 nm
        </Mono>
        <Mono x={1540} y={310} color={waveCss(700)}>
          700 nm
        </Mono>
        <g style={readable}>
          <Label x={1290} y={492} size={SMALL} room={540} font={font}>
            {txt(props, "lobeNote")}
          </Label>
        </g>
      </Svg>
      <Svg style={{ ...readable, opacity: kRover }}>
        {[0, 1].map(i => (
          <Label key={i} x={96} y={712 + 46 * i} size={30} weight={500} room={760} font={font}>
            {rovers[i]}
          </Label>
        ))}
        <Label x={96} y={810} size={SMALL} color="#c9b9a6" weight={500} room={760} font={font}>
          {txt(props, "disclaimer")}
        </Label>
      </Svg>
    </Stage>
  )
}
