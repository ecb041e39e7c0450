import { clamp, easeInOut, type SceneInput, seeded, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

declare const meta: { params: Record<string, unknown> }

// Light. Wavelengths are in nanometres; a colour is linear sRGB, relative until `tone` or `hue` brings it into 0 to 1.

export type V3 = readonly [number, number, number]

export const each = ([a, b, c]: V3, change: (v: number, i: number) => number): V3 => [
  change(a, 0),
  change(b, 1),
  change(c, 2),
]

const samples = (step: number) => Array.from({ length: 340 / step + 1 }, (_, i) => 380 + i * step)

export const LAM = /* @__PURE__ */ samples(10)
/** The coarser grid on which the sky is integrated, for thousands of view directions a frame. */
export const SKY_LAM = /* @__PURE__ */ samples(20)

export const lobe = (x: number, mu: number, s1: number, s2: number) =>
  Math.exp(-0.5 * ((x - mu) / (x < mu ? s1 : s2)) ** 2)

/** The eye's colour matching functions (CIE 1931), as sums of lobes. */
export const cmf = (l: number): V3 => [
  1.056 * lobe(l, 599.8, 37.9, 31) + 0.362 * lobe(l, 442, 16, 26.7) - 0.065 * lobe(l, 501.1, 20.4, 26.2),
  0.821 * lobe(l, 568.8, 46.9, 40.5) + 0.286 * lobe(l, 530.9, 16.3, 31.1),
  1.217 * lobe(l, 437, 11.8, 36) + 0.681 * lobe(l, 459, 26, 13.8),
]

/** A black body's radiance, without the constant factor. The sun is one of 5778 K. */
export function planck(l: number, kelvin = 5778): number {
  const m = l * 1e-9
  return 1 / (m ** 5 * (Math.exp(0.014388 / (m * kelvin)) - 1))
}

export const toRgb = ([x, y, z]: V3): V3 => [
  3.2406 * x - 1.5372 * y - 0.4986 * z,
  -0.9689 * x + 1.8758 * y + 0.0415 * z,
  0.0557 * x - 0.204 * y + 1.057 * z,
]

export const CMF = /* @__PURE__ */ LAM.map(cmf)
const SUN_RAW = /* @__PURE__ */ LAM.map(l => planck(l))
export const SUN_MAX = /* @__PURE__ */ Math.max(...SUN_RAW)
export const SUN = /* @__PURE__ */ SUN_RAW.map(v => v / SUN_MAX)

export function spectrumXyz(spectrum: readonly number[], matching: readonly V3[] = CMF): V3 {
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

export function specRgb(spectrum: readonly number[], matching: readonly V3[] = CMF): V3 {
  return each(toRgb(spectrumXyz(spectrum, matching)), (v, i) => v * WB[i])
}

/** The sRGB transfer function. */
export function enc(v: number): number {
  const x = clamp(v)
  return x <= 0.0031308 ? 12.92 * x : 1.055 * x ** (1 / 2.4) - 0.055
}

export const lum = ([r, g, b]: V3) => 0.2126 * r + 0.7152 * g + 0.0722 * b

/** Brings any radiance onto the screen without changing its hue, but for a slight greying where it is too bright. */
export function tone(color: V3, exposure: number): V3 {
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
export function hue(color: V3): V3 {
  const most = Math.max(1e-9, ...color)
  return each(color, v => Math.max(0, v) / most)
}

const bytes = (color: V3) => color.map(v => Math.round(enc(v) * 255))

export const hex = (color: V3) =>
  `#${bytes(color)
    .map(v => v.toString(16).padStart(2, "0"))
    .join("")
    .toUpperCase()}`

export const css = (color: V3, opacity = 1) => `rgba(${bytes(color).join()},${opacity})`

/**
 * How light of one wavelength looks. What no screen can show is cut, not whitened, or violet would turn to cyan. Beyond
 * 420 and 680 nm the eye sees no new hue, and the sums of lobes go astray.
 */
export function waveRgb(l: number): V3 {
  const edge = clamp((l - 375) / 45) * clamp((735 - l) / 55)
  return each(hue(toRgb(cmf(clamp(l, 420, 680)))), v => v * (0.25 + 0.75 * edge))
}

export const waveCss = (l: number, opacity = 1) => css(waveRgb(l), opacity)

// Air. Optical depths of the whole atmosphere, looking straight up from the sea.

export const tauR = (l: number) => 0.0975 * (550 / l) ** 4
export const tauA = (l: number) => 0.04 * (550 / l) ** 1.3
/** Ozone: its weak band in the orange keeps the zenith blue at dusk. */
export const tauO = (l: number) => 0.038 * lobe(l, 602, 62, 58)

/** Of the light that the haze takes, the share that it scatters; the rest it swallows. */
export const OMEGA_A = 0.9
const G_A = 0.76

/** How much more air than overhead lies in a direction of this sine of elevation (Kasten and Young, 1989). */
export function airmass(sinE: number): number {
  const z = (Math.acos(clamp(sinE, -1, 1)) * 180) / Math.PI
  return 1 / (Math.max(0, sinE) + 0.50572 * Math.max(96.07995 - z, 0.001) ** -1.6364)
}

/** The same for the ozone, a shell 22 km up. */
export const mO3 = (sinE: number) => 1 / Math.sqrt(1 - (6371 / 6393) ** 2 * (1 - clamp(sinE) ** 2))

export const phaseR = (c: number) => (3 / (16 * Math.PI)) * (1 + c * c)
export const phaseHG = (c: number, g: number) => (1 - g * g) / (4 * Math.PI * (1 + g * g - 2 * g * c) ** 1.5)

/** Single scattering in a flat layer, lit at its top along m0 and seen from below along m. */
export function slab(tau: number, m: number, m0: number): number {
  const den = tau * (m0 - m)
  const seen = Math.exp(-tau * m)
  return Math.abs(den) > 1e-6 ? (seen - Math.exp(-tau * m0)) / den : seen
}

/** A view: where the sun stands and where the camera looks. Angles in degrees. */
export type SkyOptions = {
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

export const rad = (degrees: number) => (degrees * Math.PI) / 180

export const norm3 = ([x, y, z]: V3): V3 => {
  const length = Math.hypot(x, y, z)
  return [x / length, y / length, z / length]
}

/** Directions: x to the right, y up, z forward. */
export function sunDir(elev: number, sunX = 0, hfov = 90): V3 {
  const azimuth = Math.atan(sunX * Math.tan(rad(hfov / 2)))
  const [e, level] = [rad(elev), Math.cos(rad(elev))]
  return [level * Math.sin(azimuth), Math.sin(e), level * Math.cos(azimuth)]
}

export const sunOf = (o: SkyOptions) => sunDir(o.elev, o.sunX, o.hfov)

const SKY_CMF = /* @__PURE__ */ SKY_LAM.map(cmf)
const SKY_SUN = /* @__PURE__ */ SKY_LAM.map(l => planck(l) / SUN_MAX)
const SKY_TR = /* @__PURE__ */ SKY_LAM.map(tauR)
const SKY_TA = /* @__PURE__ */ SKY_LAM.map(l => tauA(l) / OMEGA_A)
const SKY_TO = /* @__PURE__ */ SKY_LAM.map(tauO)

/** The light that comes from a direction of the sky. */
export function skyRadiance(dir: V3, sun: V3, o: SkyOptions): V3 {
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
export const dustWidth = (l: number) => (0.9 * (l / 1000)) / 3

export const dustPeak = (theta: number, l: number) =>
  Math.exp(-((theta / dustWidth(l)) ** 2)) / (Math.PI * dustWidth(l) ** 2)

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
export function autoExposure(sun: V3, o: SkyOptions): number {
  if (o.exposure) return o.exposure
  const light = Math.max(1e-9, lum(skyRadiance(norm3([0.62, 0.5, 0.6]), sun, o)))
  return o.planet === "mars" ? 0.45 / light ** 0.45 : 1.4 / light ** 0.55
}

/** The share of direct sunlight that comes through the air. */
export const through = (l: number, m: number, sinE: number) =>
  Math.exp(-(tauR(l) + tauA(l) / OMEGA_A) * m - tauO(l) * mO3(sinE))

/** The colour of the sun's disk, without its brightness. Martian dust dims all colours alike. */
export function sunDisk(elev: number, planet: SkyOptions["planet"] = "earth"): { rgb: V3; trans: number[] } {
  const sinE = Math.sin(rad(elev))
  const m0 = airmass(sinE)
  const trans = LAM.map(l => (planet === "mars" ? Math.exp(-0.5 * m0) : through(l, m0, sinE)))
  return { rgb: hue(specRgb(SUN.map((v, i) => v * trans[i]))), trans }
}

// Photons

const TOTAL = /* @__PURE__ */ SUN.reduce((sum, v) => sum + v)
const SUN_CDF = /* @__PURE__ */ SUN.map((_, i) => SUN.slice(0, i + 1).reduce((sum, v) => sum + v) / TOTAL)

/** A wavelength of sunlight, from two random numbers. */
export function sampleLam(u: number, jitter: number): number {
  const i = SUN_CDF.findIndex(share => share >= u)
  return clamp((LAM[i] ?? 720) - 5 + 10 * jitter, 380, 720)
}

/** The angle by which a molecule turns a photon: mostly forwards or back, less to the sides. */
export function rayleighAngle(r: () => number): number {
  for (let tries = 0; tries < 20; tries++) {
    const a = r() * 2 * Math.PI
    if (r() * 2 < 1 + Math.cos(a) ** 2) return a
  }
  return r() * 2 * Math.PI
}

/** The place in a spectrum over LAM to which a wavelength is counted. */
export const lamIndex = (l: number) => clamp(Math.round((l - 380) / 10), 0, 34)

export type V2 = readonly [number, number]

/** A whole path, known before the first frame; `cum` is the distance at each of its corners. */
export type Photon = { t0: number; lam: number; xs: number[]; ys: number[]; cum: number[]; hit: number }

export type PhotonOptions = {
  seed: number
  count: number
  /** Born per second. */
  rate: number
  box: { x0: number; x1: number; y0: number; y1: number }
  enter: (r: () => number) => V2
  /** The mean free path of a wavelength. */
  mfp: (l: number) => number
  maxEvents: number
}

export function photons({ seed, count, rate, box, enter, mfp, maxEvents }: PhotonOptions): Photon[] {
  const r = seeded(seed)
  return Array.from({ length: count }, (_, n) => {
    const lam = sampleLam(r(), r())
    const [x, y] = enter(r)
    const path: Photon = { t0: n / rate, lam, xs: [x], ys: [y], cum: [0], hit: -1 }
    let [dx, dy] = [1, 0]
    const go = (distance: number) => {
      path.xs.push(path.xs.at(-1)! + dx * distance)
      path.ys.push(path.ys.at(-1)! + dy * distance)
      path.cum.push(path.cum.at(-1)! + distance)
    }
    for (let event = 0; event < maxEvents; event++) {
      const free = -Math.log(1 - r() * 0.999999) * mfp(lam)
      const edge = Math.min(toEdge(path.xs.at(-1)!, dx, box.x0, box.x1), toEdge(path.ys.at(-1)!, dy, box.y0, box.y1))
      go(Math.min(free, Math.max(0, edge)))
      if (free >= edge) break
      if (path.hit < 0) path.hit = path.cum.at(-1)!
      const a = rayleighAngle(r)
      ;[dx, dy] = [dx * Math.cos(a) - dy * Math.sin(a), dx * Math.sin(a) + dy * Math.cos(a)]
    }
    go(2400)
    return path
  })
}

function toEdge(at: number, speed: number, low: number, high: number): number {
  if (!speed) return Number.POSITIVE_INFINITY
  return ((speed > 0 ? high : low) - at) / speed
}

export function photonAt({ xs, ys, cum }: Photon, distance: number): V2 {
  let i = 1
  while (i < cum.length - 1 && cum[i] < distance) i++
  const length = cum[i] - cum[i - 1]
  const k = length ? clamp((distance - cum[i - 1]) / length) : 0
  return [mix(xs[i - 1], xs[i], k), mix(ys[i - 1], ys[i], k)]
}

type Flight = { trail: number; size: number; alpha: number }

/** Photons that have been knocked aside are drawn more strongly than those still on their first way. */
export function drawPhotons(ctx: CanvasRenderingContext2D, all: Photon[], time: number, speed: number, look: Flight) {
  ctx.lineCap = "round"
  for (const photon of all) {
    const distance = (time - photon.t0) * speed
    if (distance < 0 || distance > photon.cum.at(-1)!) continue
    const head = photonAt(photon, distance)
    if (head[0] < -40 || head[0] > W + 40 || head[1] < -40 || head[1] > H + 40) continue
    const bounced = photon.hit >= 0 && distance > photon.hit
    const color = waveCss(photon.lam, look.alpha * (bounced ? 1 : 0.55))
    streak(ctx, photonAt(photon, Math.max(0, distance - look.trail)), head, color, look.size * (bounced ? 1.25 : 0.6))
  }
}

export function streak(ctx: CanvasRenderingContext2D, from: V2, to: V2, color: string, width: number) {
  ctx.strokeStyle = color
  ctx.lineWidth = width
  ctx.beginPath()
  ctx.moveTo(...from)
  ctx.lineTo(...to)
  ctx.stroke()
}

// The stage

export const W = 1920
export const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
export const SMALL = 32

export const INK = "#05070d"
/** Behind every diagram: a night sky that is never quite black. */
const NIGHT = `radial-gradient(ellipse 80% 90% at 50% 38%, #193465 0%, #0f2044 48%, ${INK} 100%)`
export const TEXT = "#eef3ff"
export const MUTED = "#8a96ad"
export const WARM = "#ffb35c"
/** How 450 nm looks to the eye. What `waveRgb` can show of it is too violet where a thing is called blue. */
export const BLUE = "#5a8dff"
export const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
export const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, serif'

export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** From 0 to 1, starting at second `from`. */
export const glide = (t: number, from: number, seconds: number) => easeInOut((t - from) / seconds)

export const fadeEdges = (t: number, dur: number, inS: number, outS: number) =>
  Math.min(sm(t / inS), sm((dur - t) / outS))

/** Where a wavelength stands on a spectrum that is laid over this width. */
export const nmX = (l: number, x0: number, w: number) => x0 + ((l - 380) / 340) * w

type Params = Record<string, { default?: unknown } | undefined>
const defaultOf = (key: string) => (meta.params as Params)[key]?.default

export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function list({ params }: SceneInput, key: string): string[] {
  const filled = [params[key], defaultOf(key)].find(value => Array.isArray(value) && value.length)
  return ((filled ?? []) as unknown[]).map(String)
}

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
export function cues(props: SceneInput) {
  const s = useScene(props)
  return {
    t: props.frame / props.fps,
    dur: props.durationInFrames / props.fps,
    at: (phrase: string | undefined, fallback: number) => (phrase ? s.cue(phrase) : undefined) ?? fallback,
    start: (i: number, fallback: number) => props.sentences[i]?.start ?? fallback,
  }
}

// Sky pictures

export type Rect = { x: number; y: number; w: number; h: number }
export const STAGE: Rect = { x: 0, y: 0, w: W, h: H }

const focal = (o: SkyOptions, w: number) => w / 2 / Math.tan(rad((o.hfov ?? 90) / 2))
/** How far above the horizon the picture's axis passes. */
const lift = (o: SkyOptions, w: number) => focal(o, w) * Math.tan(rad(o.pitch ?? 0))
const horizonOf = (o: SkyOptions, { y, h }: Rect) => y + (o.horizon ?? 0.72) * h

/** The direction in which a pixel looks. The horizon's row looks exactly at the horizon, at any pitch. */
export function camDir(px: number, py: number, w: number, h: number, o: SkyOptions): V3 {
  const f = focal(o, w)
  const p = rad(o.pitch ?? 0)
  const y = (o.horizon ?? 0.72) * h - lift(o, w) - py
  return norm3([px - w / 2, y * Math.cos(p) + f * Math.sin(p), -y * Math.sin(p) + f * Math.cos(p)])
}

export function projectSun(o: SkyOptions, rect = STAGE): { x: number; y: number; visible: boolean } {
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
export function paintSky(ctx: CanvasRenderingContext2D, rect: Rect, o: SkyOptions, step = 16) {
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
export function SkyCanvas({ frame, o, rect = STAGE, sea = false, sunSize = 26, opacity = 1, after }: SkyProps) {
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

export function disc(ctx: CanvasRenderingContext2D, x: number, y: number, r: number, fill: string | CanvasGradient) {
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
export function drawCloud(
  ctx: CanvasRenderingContext2D,
  { x: cx, y: cy, size, seed, alpha = 1 }: CloudAt,
  o: SkyOptions,
) {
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

export const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/**
 * The root of every scene: one stage of 1920 × 1080, scaled into the frame. At a cut the picture gets darker, but never
 * black: the film would flash.
 */
export function Stage({ scene, opacity, children }: { scene: SceneInput; opacity: number; children: ReactNode }) {
  const { width, height } = scene
  const k = Math.min(width / W, height / H)
  const place = `translate(${(width - W * k) / 2}px, ${(height - H * k) / 2}px) scale(${k})`
  return (
    <div style={{ position: "absolute", inset: 0, background: NIGHT, opacity: 0.5 + 0.5 * opacity }}>
      <div style={{ ...FILL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

type CanvasProps = { frame: number; draw: (ctx: CanvasRenderingContext2D) => void; style?: CSSProperties }

export function Canvas({ frame, draw, style }: CanvasProps) {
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

export function Mono({ x, y, size = SMALL, color = MUTED, opacity, anchor, weight = 500, children }: TextProps) {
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

export function Label(props: LabelProps) {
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
export function widthOf(text: string, size: number, spacing = 0): number {
  return [...text].reduce((sum, char) => sum + spacing + size * (char > "\u2e7f" ? 1 : 0.56), 0)
}

export const hasHan = (text: string) => /[\u3400-\u9fff]/.test(text)

type MathProps = TextProps & { size: number; upright?: boolean }

export function MathText({ x, y, size, color = TEXT, opacity, upright = false, anchor, children }: MathProps) {
  const type = { fontFamily: SERIF, fontSize: size, fontStyle: upright ? "normal" : "italic", textAnchor: anchor }
  return (
    <text x={x} y={y} fill={color} opacity={opacity} {...type}>
      {children}
    </text>
  )
}

export function Grid({ opacity = 1, step = 60 }: { opacity?: number; step?: number }) {
  const down = Array.from({ length: Math.ceil(W / step) + 1 }, (_, i) => `M${i * step},0V${H}`)
  const across = Array.from({ length: Math.ceil(H / step) + 1 }, (_, i) => `M0,${i * step}H${W}`)
  return (
    <Svg style={{ opacity }}>
      <path d={[...down, ...across].join("")} stroke="rgba(150,180,255,.13)" />
    </Svg>
  )
}

export function Vignette({ k = 0.55 }: { k?: number }) {
  const background = `radial-gradient(ellipse at 50% 50%, transparent 50%, rgba(0,0,0,${k}) 100%)`
  return <div style={{ ...FILL, background }} />
}

/** A title that appears character by character. */
export function Reveal({ text, p, style }: { text: string; p: number; style?: CSSProperties }) {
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
export function Rainbow({ id, x, w }: { id: string; x: number; w: number }) {
  return (
    <linearGradient id={id} gradientUnits="userSpaceOnUse" x1={x} x2={x + w}>
      {LAM.map((l, i) => (
        <stop key={l} offset={i / 34} stopColor={waveCss(l)} />
      ))}
    </linearGradient>
  )
}
