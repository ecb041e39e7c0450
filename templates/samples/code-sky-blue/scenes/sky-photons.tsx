// Light, counted photon by photon: why the sky is blue, why it is not violet, and why clouds are white.

export const meta = {
  params: {
    part: "sky（染蓝天空）、violet（为什么不是紫色）或 cloud（云为什么是白的）",
    histTitle: {
      label: "统计图标题",
      type: "text",
      default: "被撞开的光，按波长计数",
      maxLength: 48,
      help: "天空：写在统计图上方",
    },
    histModel: {
      label: "虚线说明",
      type: "text",
      default: "虚线：理论预期",
      maxLength: 56,
      help: "天空：写在统计图下方",
    },
    lookCue: {
      label: "视线卡点词",
      type: "text",
      default: "朝哪个方向",
      maxLength: 16,
      help: "天空：说到它时画出视线",
    },
    dyeCue: {
      label: "染蓝卡点词",
      type: "text",
      default: "整片天空",
      maxLength: 16,
      help: "天空：说到它时换成真正的天空",
    },
    sunLabel: { label: "阳光", type: "text", default: "阳光", maxLength: 10, help: "天空：写在光源旁" },
    airLabel: {
      label: "大气说明",
      type: "text",
      default: "大气（散射效果已放大）",
      maxLength: 48,
      help: "天空：写在大气层上方",
    },
    curveNames: {
      label: "曲线名",
      type: "list",
      default: ["只看散射：越紫越强", "太阳发出的光", "散射到眼前的光", "眼睛的三种感受"],
      min: 4,
      max: 4,
      maxLength: 48,
      help: "紫色：按出现的顺序",
    },
    whyCue: { label: "疑问卡点词", type: "text", default: "为什么", maxLength: 16, help: "紫色：说到它时打上问号" },
    lessCue: {
      label: "紫光少卡点词",
      type: "text",
      default: "本来就少",
      maxLength: 16,
      help: "紫色：圈出阳光里的紫光",
    },
    uvCue: { label: "紫外线卡点词", type: "text", default: "紫外线", maxLength: 16, help: "紫色：臭氧挡住紫外线" },
    eyeCue: { label: "眼睛卡点词", type: "text", default: "眼睛", maxLength: 16, help: "紫色：画出眼睛的感受曲线" },
    mixCue: { label: "混合卡点词", type: "text", default: "混在一起", maxLength: 16, help: "紫色：出现算出的天蓝色" },
    uvLabel: {
      label: "紫外线说明",
      type: "text",
      default: "被臭氧挡住",
      maxLength: 28,
      help: "紫色：写在紫外线区上方",
    },
    violetSwatch: {
      label: "紫色色块",
      type: "text",
      default: "纯紫光 400 nm",
      maxLength: 24,
      help: "紫色：写在紫色圆下方",
    },
    skySwatch: {
      label: "天蓝色块",
      type: "text",
      default: "算出来的天蓝",
      maxLength: 32,
      help: "紫色：写在天蓝色圆下方",
    },
    panelNames: {
      label: "两栏标题",
      type: "list",
      default: ["空气分子 · 0.3 纳米", "云里的水滴 · 0.02 毫米"],
      min: 2,
      max: 2,
      maxLength: 40,
      help: "云：写在两栏左上角",
    },
    qNames: {
      label: "效率曲线名",
      type: "list",
      default: ["蓝光散射得最多", "每种颜色都一样多"],
      min: 2,
      max: 2,
      maxLength: 48,
      help: "云：写在两条曲线旁",
    },
    mieCue: { label: "水滴卡点词", type: "text", default: "水滴", maxLength: 16, help: "云：说到它时点亮右栏" },
    whiteCue: { label: "白色卡点词", type: "text", default: "合起来", maxLength: 16, help: "云：说到它时定下两种颜色" },
    mixLabel: { label: "混合说明", type: "text", default: "散射光合起来", maxLength: 24, help: "云：写在色块上方" },
  },
}

// kit
import { clamp, easeInOut, type SceneInput, seeded, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// Light. Wavelengths are in nanometres; a colour is linear sRGB, relative until `tone` or `hue` brings it into 0 to 1.

type V3 = readonly [number, number, number]

/**
 * Passes the channel index along, so a caller can pair a channel with its counterpart in another
 * triple: `specRgb` multiplies by `WB[i]`, `drawCloud` mixes with `sky[i]`. Spelling out the three
 * calls keeps the result a triple, where `map` would give a plain array.
 */
const each = ([a, b, c]: V3, change: (v: number, i: number) => number): V3 => [change(a, 0), change(b, 1), change(c, 2)]

/**
 * Both ends are included, so `step` has to divide 340 evenly. A step of 10 gives 35 wavelengths
 * and a step of 20 gives 18.
 */
const samples = (step: number) => Array.from({ length: 340 / step + 1 }, (_, i) => 380 + i * step)

/**
 * The main grid. `CMF`, `SUN`, `SUN_CDF`, the transmission of `sunDisk` and the counted spectra
 * are matched to it by position alone. `lamIndex` and `Rainbow` also have its last index, 34,
 * written in, so a new step means changing those too.
 */
const LAM = /* @__PURE__ */ samples(10)
/** The coarser grid on which the sky is integrated, for thousands of view directions a frame. */
const SKY_LAM = /* @__PURE__ */ samples(20)

/**
 * A bell curve that is 1 at `mu` and may fall at different rates: `s1` is its width below the peak
 * and `s2` its width above.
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
  // The formula works in metres, while the rest of the code passes nanometres.
  const m = l * 1e-9
  return 1 / (m ** 5 * (Math.exp(0.014388 / (m * kelvin)) - 1))
}

/**
 * Takes XYZ to linear sRGB. Pure spectral colours lie outside what sRGB can hold, so a channel may
 * come out negative; `hue` and `tone` cut that off later, and `enc` would clamp it in any case.
 */
const toRgb = ([x, y, z]: V3): V3 => [
  3.2406 * x - 1.5372 * y - 0.4986 * z,
  -0.9689 * x + 1.8758 * y + 0.0415 * z,
  0.0557 * x - 0.204 * y + 1.057 * z,
]

const CMF = /* @__PURE__ */ LAM.map(cmf)
const SUN_RAW = /* @__PURE__ */ LAM.map(l => planck(l))
/**
 * The common yardstick for sunlight: `SKY_SUN` and `EXPECT` divide by it as well, so the coarse
 * sky grid and the histogram stay on the same scale as `SUN`.
 */
const SUN_MAX = /* @__PURE__ */ Math.max(...SUN_RAW)
const SUN = /* @__PURE__ */ SUN_RAW.map(v => v / SUN_MAX)

/**
 * Entry i of the spectrum is weighted by entry i of `matching`, so both must come from the same
 * grid: 35 values with the default `CMF`, 18 with `SKY_CMF`. The sums are not multiplied by the
 * grid's step, so brightness from one grid cannot be compared with that from the other.
 */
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

/**
 * Raises the weaker channels to the strongest. A sun of (2, 1.6, 1.6) gives gains of (1, 1.25,
 * 1.25), and multiplying brings it to (2, 2, 2). It has to stay a function declaration, because
 * `WB` above calls it while the module is still loading.
 */
function whiteBalance(sun: V3): V3 {
  return each(sun, v => Math.max(...sun) / v)
}

/**
 * The common road from a spectrum to a colour: matching functions, sRGB matrix, then white
 * balance. The result is still linear and unbounded and may hold negative channels, so callers
 * pass it through `hue` or `tone` before it is drawn.
 */
function specRgb(spectrum: readonly number[], matching: readonly V3[] = CMF): V3 {
  return each(toRgb(spectrumXyz(spectrum, matching)), (v, i) => v * WB[i])
}

/** The sRGB transfer function. */
function enc(v: number): number {
  // Values outside the displayable range are cut before encoding, so `bytes` stays within 0 to
  // 255, which the two-digit padding in `hex` relies on.
  const x = clamp(v)
  return x <= 0.0031308 ? 12.92 * x : 1.055 * x ** (1 / 2.4) - 0.055
}

/**
 * These weights hold for linear light, so this belongs before `enc` and not after it.
 */
const lum = ([r, g, b]: V3) => 0.2126 * r + 0.7152 * g + 0.0722 * b

/** Brings any radiance onto the screen without changing its hue, but for a slight greying where it is too bright. */
function tone(color: V3, exposure: number): V3 {
  // Negative channels go first, or they would pull down the luminance from which the scale is
  // worked out.
  const x = each(color, v => Math.max(0, v) * exposure)
  const light = lum(x)
  if (light <= 1e-9) return [0, 0, 0]
  // Squeezes any brightness into a limited range: a luminance of 1 becomes 0.575, and a huge one
  // approaches 1.15. The small excess over 1 lets bright parts of a picture reach full white.
  const target = (light / (1 + light)) * 1.15
  // One factor for the three channels keeps their ratios, and with them the hue.
  let rgb = each(x, v => (v * target) / light)
  const most = Math.max(...rgb)
  // A saturated colour can still have a channel above 1. Take (0.5, 1, 2): its luminance of 0.966
  // gives a target of 0.565 and channels of about (0.29, 0.59, 1.17). The greying then amounts to
  // 2.8 percent, out of a possible 10.
  if (most > 1) {
    const grey = clamp((most - 1) / Math.max(1e-6, most - target)) * 0.1
    rgb = each(rgb, v => v + (target - v) * grey)
  }
  // Whatever still sticks out is scaled down as a whole, so no single channel is clipped. The
  // example ends near (0.26, 0.51, 1). A colour that already fits is divided by 1 and stays as it
  // is.
  return each(rgb, v => v / Math.max(1, ...rgb))
}

/** The colour without its brightness: the largest channel is 1. */
function hue(color: V3): V3 {
  // The tiny floor stops black from being divided by zero; it stays black.
  const most = Math.max(1e-9, ...color)
  return each(color, v => Math.max(0, v) / most)
}

/**
 * Takes linear colour and encodes it here, so values that have already been through `enc` must not
 * be passed in.
 */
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
  // Fades both ends of the spectrum, from 420 nm down to 375 and from 680 up to 735. At 380 nm the
  // ramp stands at 5/45, which leaves a brightness of 0.25 + 0.75 × 0.11 = 0.33; at 720 nm it
  // leaves 0.45.
  const edge = clamp((l - 375) / 45) * clamp((735 - l) / 55)
  return each(hue(toRgb(cmf(clamp(l, 420, 680)))), v => v * (0.25 + 0.75 * edge))
}

const waveCss = (l: number, opacity = 1) => css(waveRgb(l), opacity)

// Air. Optical depths of the whole atmosphere, looking straight up from the sea.

const tauR = (l: number) => 0.0975 * (550 / l) ** 4
/**
 * Counts just the part that haze scatters. Where the full loss is needed, `SKY_TA` and `through`
 * divide it by `OMEGA_A`. It grows far more slowly towards blue than `tauR`: from 550 to 450 nm by
 * a factor of 1.3, against 2.2 for the air.
 */
const tauA = (l: number) => 0.04 * (550 / l) ** 1.3
/** Ozone: its weak band in the orange keeps the zenith blue at dusk. */
const tauO = (l: number) => 0.038 * lobe(l, 602, 62, 58)

/** Of the light that the haze takes, the share that it scatters; the rest it swallows. */
const OMEGA_A = 0.9
/**
 * How strongly haze throws light forwards, as used by `phaseHG`: 0 would spread it evenly, and
 * values near 1 gather it around the sun.
 */
const G_A = 0.76

/** How much more air than overhead lies in a direction of this sine of elevation (Kasten and Young, 1989). */
function airmass(sinE: number): number {
  // The angle from the zenith in degrees. Rounding can push a sine a hair past 1, where `acos`
  // would return NaN.
  const z = (Math.acos(clamp(sinE, -1, 1)) * 180) / Math.PI
  // Gives almost exactly 1 overhead and about 38 at the horizon. The lower bound of 0.001 keeps
  // the base of the fractional power positive; a negative base would yield NaN.
  return 1 / (Math.max(0, sinE) + 0.50572 * Math.max(96.07995 - z, 0.001) ** -1.6364)
}

/** The same for the ozone, a shell 22 km up. */
const mO3 = (sinE: number) => 1 / Math.sqrt(1 - (6371 / 6393) ** 2 * (1 - clamp(sinE) ** 2))

/**
 * `c` is the cosine of the angle between the sunlight's direction of travel and the scattered ray.
 * Straight on and straight back, at c = 1 and c = -1, come out twice as strong as sideways, at c =
 * 0.
 */
const phaseR = (c: number) => (3 / (16 * Math.PI)) * (1 + c * c)
/**
 * Henyey-Greenstein: a single number `g` shapes the forward lobe. With g = 0 it reduces to the
 * even 1/(4π).
 */
const phaseHG = (c: number, g: number) => (1 - g * g) / (4 * Math.PI * (1 + g * g - 2 * g * c) ** 1.5)

/** Single scattering in a flat layer, lit at its top along m0 and seen from below along m. */
function slab(tau: number, m: number, m0: number): number {
  // The result is an average over the height at which light is scattered: dimmed along `m0` on its
  // way down to that point, then along `m` on its way to the eye. With tau 0.1, m 1 and m0 2 it is
  // (0.905 - 0.819) / 0.1 = 0.86. Callers multiply by `tau * m` for the amount of matter met.
  const den = tau * (m0 - m)
  const seen = Math.exp(-tau * m)
  // When both paths are equally long the quotient turns into 0/0; its limit is then simply `seen`.
  return Math.abs(den) > 1e-6 ? (seen - Math.exp(-tau * m0)) / den : seen
}

/** A view: where the sun stands and where the camera looks. Angles in degrees. */
type SkyOptions = {
  /**
   * Height of the sun above the horizon.
   */
  elev: number
  /** The sun's place across the picture: -1 and 1 are its edges. */
  sunX?: number
  /**
   * Horizontal field of view, taken as 90 when left out. Together with a picture's width it fixes
   * the focal length, and so the scale in both directions.
   */
  hfov?: number
  /** The row of the horizon, as a share of the picture's height. */
  horizon?: number
  /**
   * Tilts the axis of the view upwards without moving the horizon's row, which `horizon` alone
   * decides; `lift` makes up the difference.
   */
  pitch?: number
  /**
   * Selects the scattering model, the disk of the sun, the exposure curve and the hills. Leaving
   * it out means the earth.
   */
  planet?: "earth" | "mars"
  /** "rayleigh" leaves the haze out. */
  only?: "all" | "rayleigh"
  /**
   * A fixed exposure in place of the measured one. Zero counts as not set.
   */
  exposure?: number
}

const rad = (degrees: number) => (degrees * Math.PI) / 180

const norm3 = ([x, y, z]: V3): V3 => {
  // Needs a vector with some length; a zero vector would give NaN in all three parts.
  const length = Math.hypot(x, y, z)
  return [x / length, y / length, z / length]
}

/** Directions: x to the right, y up, z forward. */
function sunDir(elev: number, sunX = 0, hfov = 90): V3 {
  // Turns a place across the picture into an angle: with a field of 90 degrees, `sunX` 1 is 45
  // degrees to the right and -0.15 is about 8.5 degrees to the left.
  const azimuth = Math.atan(sunX * Math.tan(rad(hfov / 2)))
  const [e, level] = [rad(elev), Math.cos(rad(elev))]
  return [level * Math.sin(azimuth), Math.sin(e), level * Math.cos(azimuth)]
}

/**
 * Fields left undefined fall back to the defaults of `sunDir`: the middle of the picture and a
 * field of 90 degrees.
 */
const sunOf = (o: SkyOptions) => sunDir(o.elev, o.sunX, o.hfov)

/**
 * This and the four tables below share the positions of `SKY_LAM`. They are worked out once,
 * because `earthSky` needs them for thousands of directions in a frame.
 */
const SKY_CMF = /* @__PURE__ */ SKY_LAM.map(cmf)
/**
 * Divided by the peak of the fine grid rather than by its own, so sunlight has one scale
 * everywhere.
 */
const SKY_SUN = /* @__PURE__ */ SKY_LAM.map(l => planck(l) / SUN_MAX)
const SKY_TR = /* @__PURE__ */ SKY_LAM.map(tauR)
/**
 * Total loss in the haze, scattered and swallowed together. `earthSky` multiplies by `OMEGA_A`
 * again where it needs the scattered part alone.
 */
const SKY_TA = /* @__PURE__ */ SKY_LAM.map(l => tauA(l) / OMEGA_A)
const SKY_TO = /* @__PURE__ */ SKY_LAM.map(tauO)

/** The light that comes from a direction of the sky. */
function skyRadiance(dir: V3, sun: V3, o: SkyOptions): V3 {
  // There is no sky below the horizon. The black that remains there is covered by the hills or the
  // sea.
  if (dir[1] < 0) return [0, 0, 0]
  // Cosine of the angle between the view and the sun, since both are directions of unit length.
  const c = dir[0] * sun[0] + dir[1] * sun[1] + dir[2] * sun[2]
  // `m` is the air along the line of sight and `m0` the air that sunlight crosses on its way in.
  // The scattering functions rely on this order.
  const [m, m0] = [airmass(dir[1]), airmass(sun[1])]
  const spectrum = o.planet === "mars" ? marsSky(c, m, m0) : earthSky(c, m, m0, mO3(sun[1]) + mO3(dir[1]), o)
  return specRgb(spectrum, SKY_CMF)
}

/** Air above, a thin haze below it. */
function earthSky(c: number, m: number, m0: number, ozone: number, o: SkyOptions): number[] {
  // Both phase values depend on the angle alone, so they are worked out once per direction instead
  // of once per wavelength.
  const [pr, pa] = [phaseR(c), phaseHG(c, G_A)]
  return SKY_SUN.map((sun, i) => {
    const [tr, ta] = [SKY_TR[i], o.only === "rayleigh" ? 0 : SKY_TA[i]]
    // Light scattered by the air still has to cross the haze beneath it, along the line of sight;
    // hence the last factor uses `ta` and `m`.
    const air = tr * pr * m * slab(tr, m, m0) * Math.exp(-ta * m)
    // The haze, in turn, is lit by a sun that the air above has already dimmed, so here the last
    // factor uses `tr` and `m0`. Swapping the two would swap the layers. With the haze left out,
    // `ta` is 0 and the term is skipped.
    const haze = ta && OMEGA_A * ta * pa * m * slab(ta, m, m0) * Math.exp(-tr * m0)
    // `ozone` already holds the sum of both ways, that of the sunlight and that of the view.
    return sun * (air + haze) * Math.exp(-SKY_TO[i] * ozone)
  })
}

/** Width in radians of the light that dust grains of 3 µm bend forwards: blue stays closer to the sun than red. */
const dustWidth = (l: number) => (0.9 * (l / 1000)) / 3

/**
 * Divided by the area of the peak, so a narrower one is also higher. At 450 nm the width is 0.135
 * radians and at 650 nm it is 0.195, which makes blue about twice as strong in the direction of
 * the sun itself.
 */
const dustPeak = (theta: number, l: number) => Math.exp(-((theta / dustWidth(l)) ** 2)) / (Math.PI * dustWidth(l) ** 2)

function marsSky(c: number, m: number, m0: number): number[] {
  // The dot product may land slightly outside -1 to 1, where `acos` gives NaN.
  const theta = Math.acos(clamp(c, -1, 1))
  // The optical depth of 0.5 is the same at each wavelength, so the layer adds brightness and no
  // colour. The hue comes from the width of the peak and from `albedo`.
  const layer = slab(0.5, m, m0) * m * 0.5
  const broad = phaseHG(c, 0.2)
  return SKY_LAM.map((l, i) => {
    // Dust swallows blue: the share runs from 0.38 at 420 nm through 0.68 at 560 to 0.98 at 700
    // and beyond. It applies to the broad glow alone, so the forward peak keeps its blue.
    const albedo = 0.38 + 0.6 * clamp((l - 420) / 280)
    return SKY_SUN[i] * (0.3 * dustPeak(theta, l) + 0.7 * albedo * broad) * layer
  })
}

/** Follows the sky's brightness as a camera does. */
function autoExposure(sun: V3, o: SkyOptions): number {
  if (o.exposure) return o.exposure
  // Measures one fixed direction and not the picture's average. The sky, the sea and the clouds
  // therefore get the same exposure as long as they are given the same options, and must not be
  // given different ones.
  const light = Math.max(1e-9, lum(skyRadiance(norm3([0.62, 0.5, 0.6]), sun, o)))
  // The power below 1 makes the adaptation partial: on earth twice the radiance still looks 2 **
  // 0.45 = 1.37 times as bright, so a day stays brighter than a dusk.
  return o.planet === "mars" ? 0.45 / light ** 0.45 : 1.4 / light ** 0.55
}

/** The share of direct sunlight that comes through the air. */
const through = (l: number, m: number, sinE: number) =>
  Math.exp(-(tauR(l) + tauA(l) / OMEGA_A) * m - tauO(l) * mO3(sinE))

/** The colour of the sun's disk, without its brightness. Martian dust dims all colours alike. */
function sunDisk(elev: number, planet: SkyOptions["planet"] = "earth"): { rgb: V3; trans: number[] } {
  // `trans` follows the positions of `LAM`, so it can be multiplied with `SUN` entry by entry. The
  // colour goes through `hue`, so how dim the sun has become can be read from `trans` alone.
  const sinE = Math.sin(rad(elev))
  const m0 = airmass(sinE)
  const trans = LAM.map(l => (planet === "mars" ? Math.exp(-0.5 * m0) : through(l, m0, sinE)))
  return { rgb: hue(specRgb(SUN.map((v, i) => v * trans[i]))), trans }
}

// Photons

const TOTAL = /* @__PURE__ */ SUN.reduce((sum, v) => sum + v)
/**
 * Running share of the sun's light up to each wavelength. It climbs steadily and ends at 1, which
 * is what the search in `sampleLam` depends on.
 */
const SUN_CDF = /* @__PURE__ */ SUN.map((_, i) => SUN.slice(0, i + 1).reduce((sum, v) => sum + v) / TOTAL)

/** A wavelength of sunlight, from two random numbers. */
function sampleLam(u: number, jitter: number): number {
  // The first step whose running share reaches `u`. A strong wavelength owns a wider piece of the
  // range 0 to 1 and is drawn more often.
  const i = SUN_CDF.findIndex(share => share >= u)
  // The second number spreads the result over the 10 nm around the grid point, so photons do not
  // come in 35 fixed colours: 450 nm with a jitter of 0.8 becomes 453. The clamp keeps the
  // outermost steps inside the grid.
  return clamp((LAM[i] ?? 720) - 5 + 10 * jitter, 380, 720)
}

/** The angle by which a molecule turns a photon: mostly forwards or back, less to the sides. */
function rayleighAngle(r: () => number): number {
  // Draws an angle and keeps it with a chance of (1 + cos²) / 2: certain straight ahead, one half
  // at a right angle. The limit on tries guarantees an end; after 20 refusals an even draw is good
  // enough.
  for (let tries = 0; tries < 20; tries++) {
    const a = r() * 2 * Math.PI
    if (r() * 2 < 1 + Math.cos(a) ** 2) return a
  }
  return r() * 2 * Math.PI
}

/** The place in a spectrum over LAM to which a wavelength is counted. */
const lamIndex = (l: number) => clamp(Math.round((l - 380) / 10), 0, 34)

type V2 = readonly [number, number]

/** A whole path, known before the first frame; `cum` is the distance at each of its corners. */
type Photon = { t0: number; lam: number; xs: number[]; ys: number[]; cum: number[]; hit: number }

type PhotonOptions = {
  /**
   * Fixes the random draws, so the same photons fly in each frame.
   */
  seed: number
  count: number
  /** Born per second. */
  rate: number
  /**
   * The region in which scattering can happen. Outside it, photons fly straight.
   */
  box: { x0: number; x1: number; y0: number; y1: number }
  enter: (r: () => number) => V2
  /** The mean free path of a wavelength. */
  mfp: (l: number) => number
  /**
   * Upper limit on the stretches travelled inside the box, and so on the corners of a path.
   */
  maxEvents: number
}

/**
 * Simulates whole paths in advance and stores them as polylines. Drawing and counting then just
 * ask how far a photon has come at a given time, so a frame needs nothing from the frame before
 * it.
 */
function photons({ seed, count, rate, box, enter, mfp, maxEvents }: PhotonOptions): Photon[] {
  const r = seeded(seed)
  return Array.from({ length: count }, (_, n) => {
    // The photons share one generator, so adding, dropping or reordering a draw anywhere in this
    // loop changes the photons that follow.
    const lam = sampleLam(r(), r())
    const [x, y] = enter(r)
    // `hit` stays at -1 for a photon that leaves without being scattered; otherwise it is the
    // distance of its first turn.
    const path: Photon = { t0: n / rate, lam, xs: [x], ys: [y], cum: [0], hit: -1 }
    let [dx, dy] = [1, 0]
    // Adds a corner. The three lists must grow together, since `photonAt` reads them by the same
    // index.
    const go = (distance: number) => {
      path.xs.push(path.xs.at(-1)! + dx * distance)
      path.ys.push(path.ys.at(-1)! + dy * distance)
      path.cum.push(path.cum.at(-1)! + distance)
    }
    for (let event = 0; event < maxEvents; event++) {
      // Free paths are distributed exponentially. A draw of 0.5 gives 0.69 mean free paths, about
      // 1660 pixels for blue at 450 nm in the sky scene. The factor just below 1 keeps the
      // logarithm from ever seeing 0.
      const free = -Math.log(1 - r() * 0.999999) * mfp(lam)
      // The direction has unit length, so these quotients are true distances, and the smaller one
      // is the side that is met first.
      const edge = Math.min(toEdge(path.xs.at(-1)!, dx, box.x0, box.x1), toEdge(path.ys.at(-1)!, dy, box.y0, box.y1))
      // Stops at the scattering point or at the border, whichever comes first. The inner maximum
      // guards against a point that rounding has put just outside.
      go(Math.min(free, Math.max(0, edge)))
      // The border came first, so there is no scattering here. The test follows the move, so the
      // path has its corner on the border.
      if (free >= edge) break
      // Later turns leave the mark alone: `countScattered` counts a photon once, at its first
      // scattering.
      if (path.hit < 0) path.hit = path.cum.at(-1)!
      // The angle is a turn relative to the present course, so the direction is rotated by it and
      // keeps unit length.
      const a = rayleighAngle(r)
      ;[dx, dy] = [dx * Math.cos(a) - dy * Math.sin(a), dx * Math.sin(a) + dy * Math.cos(a)]
    }
    // A last straight stretch, longer than the stage's diagonal of about 2200 pixels, so a photon
    // flies out of the picture instead of stopping in it.
    go(2400)
    return path
  })
}

/**
 * Distance to the side towards which this coordinate moves. Without movement along the axis no
 * side is reached, and infinity leaves the decision to the other axis.
 */
function toEdge(at: number, speed: number, low: number, high: number): number {
  if (!speed) return Number.POSITIVE_INFINITY
  return ((speed > 0 ? high : low) - at) / speed
}

function photonAt({ xs, ys, cum }: Photon, distance: number): V2 {
  // Looks for the stretch that contains the distance, then interpolates along it. With corners at
  // 0, 100 and 300, a distance of 150 lies a quarter of the way along the second stretch. Beyond
  // the end, the last corner is returned.
  let i = 1
  while (i < cum.length - 1 && cum[i] < distance) i++
  const length = cum[i] - cum[i - 1]
  // Two corners can coincide when a photon meets the border at once; the check avoids 0/0.
  const k = length ? clamp((distance - cum[i - 1]) / length) : 0
  return [mix(xs[i - 1], xs[i], k), mix(ys[i - 1], ys[i], k)]
}

type Flight = { trail: number; size: number; alpha: number }

/** Photons that have been knocked aside are drawn more strongly than those still on their first way. */
function drawPhotons(ctx: CanvasRenderingContext2D, all: Photon[], time: number, speed: number, look: Flight) {
  ctx.lineCap = "round"
  for (const photon of all) {
    const distance = (time - photon.t0) * speed
    // Not yet born, or already past the end of its path.
    if (distance < 0 || distance > photon.cum.at(-1)!) continue
    const head = photonAt(photon, distance)
    // Skips what is well off the stage; the margin leaves room for trails that still reach in.
    if (head[0] < -40 || head[0] > W + 40 || head[1] < -40 || head[1] > H + 40) continue
    const bounced = photon.hit >= 0 && distance > photon.hit
    const color = waveCss(photon.lam, look.alpha * (bounced ? 1 : 0.55))
    // The trail is one straight line from tail to head, so just after a turn it cuts the corner.
    streak(ctx, photonAt(photon, Math.max(0, distance - look.trail)), head, color, look.size * (bounced ? 1.25 : 0.6))
  }
}

/**
 * Sets colour and width but neither line cap nor dash, which stay as the caller left them;
 * `drawSight` uses that for its dashed rays.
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
const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'

/**
 * Smooth step with a flat start and a flat end: 0.25 gives 0.16 and 0.5 gives 0.5.
 */
const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first, then settling: halfway through it already stands at 0.875.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * `p` is not limited, so a value outside 0 to 1 runs past the ends.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** From 0 to 1, starting at second `from`. */
const glide = (t: number, from: number, seconds: number) => easeInOut((t - from) / seconds)

/**
 * The smaller of the two ramps wins, so a scene shorter than both fades together never reaches
 * full strength but does not jump either.
 */
const fadeEdges = (t: number, dur: number, inS: number, outS: number) => Math.min(sm(t / inS), sm((dur - t) / outS))

/** Where a wavelength stands on a spectrum that is laid over this width. */
const nmX = (l: number, x0: number, w: number) => x0 + ((l - 380) / 340) * w

type Params = Record<string, { default?: unknown } | undefined>
/**
 * Reads the fallback from `meta`, so each default text is written down in one place.
 */
const defaultOf = (key: string) => (meta.params as Params)[key]?.default

/**
 * An empty string is a valid value and stays empty; anything that is not a string is replaced by
 * the default.
 */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Takes the first list that has entries, so an empty one counts as missing. The length is not
 * checked: callers that read by index get undefined beyond the end.
 */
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
    // An empty phrase skips the search. The `??` matters, because a word spoken at second 0 is a
    // real cue and must not trigger the fallback.
    at: (phrase: string | undefined, fallback: number) => (phrase ? s.cue(phrase) : undefined) ?? fallback,
    start: (i: number, fallback: number) => props.sentences[i]?.start ?? fallback,
  }
}

// Sky pictures

type Rect = { x: number; y: number; w: number; h: number }
const STAGE: Rect = { x: 0, y: 0, w: W, h: H }

/**
 * Distance to the picture plane in pixels: 960 for a stage of 1920 and a field of 90 degrees.
 */
const focal = (o: SkyOptions, w: number) => w / 2 / Math.tan(rad((o.hfov ?? 90) / 2))
/** How far above the horizon the picture's axis passes. */
const lift = (o: SkyOptions, w: number) => focal(o, w) * Math.tan(rad(o.pitch ?? 0))
const horizonOf = (o: SkyOptions, { y, h }: Rect) => y + (o.horizon ?? 0.72) * h

/** The direction in which a pixel looks. The horizon's row looks exactly at the horizon, at any pitch. */
function camDir(px: number, py: number, w: number, h: number, o: SkyOptions): V3 {
  const f = focal(o, w)
  const p = rad(o.pitch ?? 0)
  // Height of the pixel above the picture's axis. On the horizon's row it equals minus `lift`, and
  // the rotation by the pitch in the next line then makes the vertical part exactly 0.
  const y = (o.horizon ?? 0.72) * h - lift(o, w) - py
  return norm3([px - w / 2, y * Math.cos(p) + f * Math.sin(p), -y * Math.sin(p) + f * Math.cos(p)])
}

/**
 * The reverse of `camDir`; the two have to change together, or the disk would drift away from the
 * bright spot in the painted sky. `visible` just says that the sun lies in front of the camera, so
 * it may still fall outside the rectangle.
 */
function projectSun(o: SkyOptions, rect = STAGE): { x: number; y: number; visible: boolean } {
  const [x, y, z] = sunOf(o)
  const p = rad(o.pitch ?? 0)
  const f = focal(o, rect.w)
  // Component along the camera's axis. The division below is protected against values near or
  // under zero, and positions made that way are discarded through `visible`.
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
  // One node more than there are cells, so the last cell also has a far side. A full stage at step
  // 16 needs 121 × 69 = 8349 samples instead of about two million.
  const [columns, rows] = [Math.ceil(w / step) + 1, Math.ceil(h / step) + 1]
  const sun = sunOf(o)
  const exposure = autoExposure(sun, o)
  const nodes = new Float64Array(columns * rows * 3)
  for (let n = 0; n < columns * rows; n++) {
    const [x, y] = [(n % columns) * step, Math.floor(n / columns) * step]
    // Nodes beyond the right or lower edge are sampled on the edge itself.
    const color = tone(skyRadiance(camDir(Math.min(w, x), Math.min(h, y), w, h, o), sun, o), exposure)
    // Stored after encoding, so the mixing between nodes happens in screen values and the inner
    // loop needs no powers.
    for (let c = 0; c < 3; c++) nodes[3 * n + c] = enc(color[c]) * 255
  }

  const image = ctx.createImageData(w, h)
  const { data } = image
  const line = new Float64Array(columns * 3)
  for (let y = 0, to = 0; y < h; y++) {
    // Keeps a row of nodes below the current one, which the next line reads.
    const j = Math.min(rows - 2, Math.floor(y / step))
    const above = j * columns * 3
    // Mixes the two neighbouring rows of nodes once per picture line; the loop below then has to
    // work across that line only.
    for (let n = 0; n < line.length; n++) line[n] = mix(nodes[above + n], nodes[above + line.length + n], y / step - j)
    for (let x = 0, n = 0; x < w; n += 3) {
      let [r, g, b] = [line[n], line[n + 1], line[n + 2]]
      // Colour runs linearly within a cell, so three additions per pixel are enough.
      const [dr, dg, db] = [(line[n + 3] - r) / step, (line[n + 4] - g) / step, (line[n + 5] - b) / step]
      for (const end = Math.min(w, x + step); x < end; x++, r += dr, g += dg, b += db) {
        // The image data rounds and limits the number by itself.
        data[to++] = r
        data[to++] = g
        data[to++] = b
        data[to++] = 255
      }
    }
  }
  // `putImageData` ignores clipping and transparency and replaces what is there. That is why
  // `SkyCanvas` paints the sky before anything else and fades the canvas element as a whole.
  ctx.putImageData(image, Math.round(rect.x), Math.round(rect.y))
}

type SkyProps = {
  frame: number
  o: SkyOptions
  rect?: Rect
  sea?: boolean
  sunSize?: number
  opacity?: number
  /**
   * Runs between the sun and the ground: clouds drawn here cover the sun and are themselves
   * covered by the hills.
   */
  after?: (ctx: CanvasRenderingContext2D) => void
}

/** A computed sky with its sun, over hills or a sea. */
function SkyCanvas({ frame, o, rect = STAGE, sea = false, sunSize = 26, opacity = 1, after }: SkyProps) {
  return (
    <Canvas
      frame={frame}
      style={{ opacity }}
      draw={ctx => {
        // The order is the depth order, from the sky to the land. Clipping follows the sky and
        // confines the sun's glow, the clouds and the ground to the rectangle.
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
  // Seeded afresh in each call, so the ridges have the same shape in each frame.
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
  // The farther ridge goes first; the nearer one is darker, taller and raised by 6 pixels.
  for (const [li, [amp, color]] of layers.entries()) {
    const ph = r() * 10
    const k = r() * 3 + 2
    ctx.fillStyle = color
    ctx.beginPath()
    ctx.moveTo(rect.x, rect.y + rect.h)
    for (let x = 0; x <= rect.w; x += 12) {
      const a = (x / rect.w) * 6.283
      // Stays between 0.1 and 1, so a ridge never dips below the horizon and uncovers the black
      // beneath the sky.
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
  // Water mirrors the sky just above the horizon, hence the small upward part of the direction.
  const sky = (x: number, z: number) => tone(skyRadiance(norm3([x, 0.03, z]), sun, o), exposure)
  // One sample towards the sun and one away from it; their mixture colours the far water, the
  // second alone the near water.
  const [near, far] = [sky(sun[0], sun[2]), sky(-sun[0] - 0.4, 0.9)]
  const water = ctx.createLinearGradient(0, horizon, 0, horizon + depth)
  water.addColorStop(0, css(each(near, (v, i) => (0.55 * v + 0.45 * far[i]) * 0.5)))
  water.addColorStop(1, css(each(far, v => v * 0.08)))
  ctx.fillStyle = water
  ctx.fillRect(rect.x, horizon, rect.w, depth)
  ctx.fillStyle = "rgba(255,255,255,.08)"
  ctx.fillRect(rect.x, horizon, rect.w, 1.5)
  // Glitter needs a low sun in front of the camera.
  if (!at.visible || o.elev > 35) return

  const { rgb } = sunDisk(o.elev, o.planet)
  // The same draws in each frame keep the streaks in place, and just the sine with `time` makes
  // them twinkle. Each pass must take the same number of draws, or that would no longer hold.
  const r = seeded(71)
  // Full at 15 degrees and below, half at 25, gone at 35.
  const strength = 0.8 * clamp((35 - o.elev) / 20)
  for (let i = 0; i < 170; i++) {
    // The power crowds the streaks towards the horizon, where they are also thinner, narrower and
    // stronger.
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
  // Takes the brighter value channel by channel, so a sunlit top is never darker than the sky that
  // shades the cloud.
  const sun = each(sunDisk(o.elev).rgb, (v, i) => Math.max(v, sky[i]))
  const r = seeded(seed)
  // Puffs are scattered under a dome: `u` runs from side to side, and towards the sides both the
  // possible height and the radius shrink.
  const puffs = Array.from({ length: 70 }, () => {
    const u = r() * 2 - 1
    const rise = r() * (1 - Math.abs(u) ** 1.6)
    const radius = (0.2 + 0.2 * r()) * (1 - 0.45 * Math.abs(u)) * size
    // `depth` is 1 at the base and 0 at the highest possible point; the shading below uses it.
    return { x: cx + 1.15 * u * size, y: cy - 0.72 * rise * size, radius, depth: 1 - rise }
  })
  ctx.save()
  ctx.globalAlpha = alpha
  // Painted from the top down, so lower and darker puffs overlap the bright ones above them.
  for (const { x, y, radius, depth } of puffs.sort((a, b) => a.y - b.y)) {
    // `by` is the share of sky colour. At the centre of a puff it goes from 0.1 at the top of the
    // cloud to 0.48 at its base.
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
  // Fits the stage inside the frame and centres it. A frame of 1080 × 1920 gives a scale of 0.5625
  // and 656 pixels of background above and below.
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
  // Shrinks but never enlarges. The width is measured from `String(children)`, so a label with
  // `room` needs plain text as its content. Spacing shrinks along with the type, as the measure
  // includes it.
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

function Grid({ opacity = 1, step = 60 }: { opacity?: number; step?: number }) {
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
  return (
    <linearGradient id={id} gradientUnits="userSpaceOnUse" x1={x} x2={x + w}>
      {LAM.map((l, i) => (
        <stop key={l} offset={i / 34} stopColor={waveCss(l)} />
      ))}
    </linearGradient>
  )
}
// end of kit

export default function SkyPhotons(props: SceneInput) {
  if (props.params.part === "violet") return <Violet {...props} />
  if (props.params.part === "cloud") return <Cloud {...props} />
  // Any other value of `part`, or none, leads to the sky.
  return <SkyDye {...props} />
}

// A band of air that is dyed by the light that it scatters

const AIR = { x0: 0, x1: W, y0: 170, y1: 720 }
/**
 * Pixels per second. Drawing and counting both use it, so a photon is counted at the moment its
 * streak turns.
 */
const SPEED = 950
/** The scene opens on a stream that is already flying. */
const LEAD = 1.6
/**
 * The centre of the figure's head: it is drawn 62 units above the ground at a scale of 2.5, which
 * makes 155 pixels. Moving the figure means moving this too.
 */
const EYE: V2 = [960, AIR.y1 - 155]

/** The sky that the band of air turns into. */
const ABOVE: SkyOptions = { elev: 60, pitch: 24, horizon: 0.97, hfov: 90, sunX: -0.15 }

/**
 * Grows with the fourth power of the wavelength: 2400 pixels at 450 nm but about 10,400 at 650, so
 * red mostly crosses the stage of 1920 without a turn.
 */
const freePath = (l: number) => 2400 * (l / 450) ** 4
/**
 * At 110 a second the last of the 1800 photons is born after 16.4 seconds on a clock that runs
 * ahead by `LEAD`, about 14.8 seconds into the scene. A longer scene needs a larger count.
 */
const PHOTONS = /* @__PURE__ */ photons({
  seed: 7,
  count: 1800,
  rate: 110,
  box: AIR,
  // Enters at the left edge, at least 10 pixels away from the top and bottom of the band.
  enter: r => [0, 180 + 530 * r()],
  mfp: freePath,
  maxEvents: 9,
})

/**
 * Centres of 17 bins, each 20 nm wide.
 */
const BINS = /* @__PURE__ */ Array.from({ length: 17 }, (_, i) => 390 + 20 * i)
/**
 * 380 falls into bin 0 and 400 into bin 1; 720 would open an eighteenth and is put into the last.
 */
const binOf = (l: number) => clamp(Math.floor((l - 380) / 20), 0, 16)
/**
 * Sunlight times the chance of a turn somewhere on the straight way across the stage. That chance
 * is 1 - exp(-1920 / 2400) = 0.55 at 450 nm and 0.17 at 650.
 */
const EXPECT = /* @__PURE__ */ BINS.map(l => (planck(l) / SUN_MAX) * (1 - Math.exp(-W / freePath(l))))

const MOTES = /* @__PURE__ */ makeMotes()

function makeMotes(): V3[] {
  const r = seeded(13)
  return Array.from({ length: 260 }, () => [W * r(), 170 + 550 * r(), r()])
}

/** What has been knocked aside so far, by bins and as a spectrum. */
function countScattered(time: number) {
  const bins = BINS.map(() => 0)
  const spectrum = LAM.map(() => 0)
  for (const { t0, lam, hit } of PHOTONS) {
    // Skips photons that were never scattered and those whose first turn still lies ahead.
    if (hit < 0 || t0 + hit / SPEED > time) continue
    bins[binOf(lam)]++
    spectrum[lamIndex(lam)]++
  }
  return { bins, spectrum, n: bins.reduce((sum, count) => sum + count) }
}

function SkyDye(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const font = props.fonts.text
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 4)
  // A cue that is not spoken falls back on the sentence times, and those on the sentence before,
  // so the order of events survives a changed narration.
  const look = at(txt(props, "lookCue"), s1)
  const dye = at(txt(props, "dyeCue"), s1 + 3)
  const looking = sm((t - look + 0.1) / 0.5)
  const full = glide(t, dye - 0.2, 1.1)

  // The same shifted clock goes to `drawPhotons` below; with two different clocks the count would
  // run ahead of the picture or behind it.
  const { bins, spectrum, n } = countScattered(t + LEAD)
  const color = n ? hue(specRgb(spectrum)) : ([0, 0, 0] as const)

  const draw = (ctx: CanvasRenderingContext2D) => {
    // The band takes on the colour of the counted light and gains opacity with the number: 0.06 at
    // the start, 0.49 after 190 photons and 0.92 from 380 on.
    ctx.fillStyle = css(color, 0.06 + 0.86 * clamp(n / 380))
    ctx.fillRect(0, AIR.y0, W, AIR.y1 - AIR.y0)
    for (const [x, y, s] of MOTES) {
      ctx.fillStyle = `rgba(200,215,255,${0.12 + 0.2 * s})`
      ctx.fillRect((x + 8 * s * t) % W, y + 3 * Math.sin(t + x), 2, 2)
    }
    ctx.save()
    ctx.beginPath()
    ctx.rect(0, AIR.y0 - 4, W, AIR.y1 - AIR.y0 + 8)
    ctx.clip()
    drawPhotons(ctx, PHOTONS, t + LEAD, SPEED, { trail: 60, size: 3.4, alpha: 0.95 })
    ctx.restore()
    if (looking > 0) drawSight(ctx, { bins, n, time: t - look, opacity: looking })
  }

  const clouds = (ctx: CanvasRenderingContext2D) => {
    drawCloud(ctx, { x: 1380 + 14 * t, y: 560, size: 170, seed: 11 }, ABOVE)
    drawCloud(ctx, { x: 420 + 9 * t, y: 760, size: 90, seed: 5 }, ABOVE)
  }

  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.2, 0.3)}>
      <div style={{ ...FILL, opacity: 1 - full }}>
        <Canvas frame={props.frame} draw={draw} />
        <Svg>
          <radialGradient id="sun">
            <stop offset="0.26" stopColor="rgba(255,247,225,.9)" />
            <stop offset="0.53" stopColor="rgba(255,240,205,.25)" />
            <stop offset="1" stopColor="rgba(255,240,205,0)" />
          </radialGradient>
          <circle cy={445} r={340} fill="url(#sun)" />
          <path d={`M0,${AIR.y0}H${W}`} stroke="rgba(238,243,255,.4)" strokeWidth={2} strokeDasharray="4 8" />
          <linearGradient id="soil" x2="0" y2="1">
            <stop stopColor="#2c3a33" />
            <stop offset="1" stopColor="#0c1315" />
          </linearGradient>
          <rect y={AIR.y1} width={W} height={H - AIR.y1} fill="url(#soil)" />
          <path d={`M0,${AIR.y1}H${W}`} stroke="rgba(238,243,255,.5)" strokeWidth={2} />
          <Label x={120} y={146} size={SMALL} color={MUTED} weight={500} font={font}>
            {txt(props, "airLabel")}
          </Label>
          <Label x={40} y={640} size={34} font={font}>
            {txt(props, "sunLabel")}
          </Label>
          <g transform={`translate(960 ${AIR.y1}) scale(2.5)`} fill="#070a10" stroke={TEXT} strokeWidth={1.2}>
            <path d="M-16,-44h32l-4,44h-24Z" />
            <circle cy={-62} r={14} />
          </g>
          <Histogram bins={bins} n={n} title={txt(props, "histTitle")} note={txt(props, "histModel")} font={font} />
        </Svg>
      </div>
      {full > 0 && <SkyCanvas frame={props.frame} o={ABOVE} opacity={full} after={clouds} />}
    </Stage>
  )
}

type Sight = { bins: number[]; n: number; time: number; opacity: number }

/** Scattered light that reaches the eye from every side, in the colours counted so far. */
function drawSight(ctx: CanvasRenderingContext2D, { bins, n, time, opacity }: Sight) {
  const r = seeded(91)
  for (let k = 0; k < 7; k++) {
    // Seven directions from 160 to about 20 degrees above the horizontal, from left to right. The
    // angles are negative because y points down on a canvas.
    const a = rad(-160 + 23.3 * k)
    const onRay = (distance: number): V2 => [EYE[0] + Math.cos(a) * distance, EYE[1] + Math.sin(a) * distance]
    ctx.setLineDash([8, 10])
    streak(ctx, EYE, onRay(900), `rgba(255,255,255,${0.28 * opacity})`, 2)
    // The light that follows on the ray must not be dashed.
    ctx.setLineDash([])
    for (let j = 0; j < 4; j++) {
      // Draws a colour in proportion to the counts, so blue dominates here only as far as it does
      // in the histogram.
      const l = pickCounted(bins, r() * n)
      // Travels inwards from 900 to 0 and starts over. Time is slightly negative while the rays
      // fade in, and `%` keeps the sign, so the second remainder brings the value back into 0 to
      // 1.
      const distance = 900 * (1 - ((((0.7 * time + j / 4 + r()) % 1) + 1) % 1))
      const from = onRay(distance)
      // Nothing comes from above the band, where there is no air to scatter it.
      if (from[1] >= AIR.y0) streak(ctx, from, onRay(Math.max(0, distance - 26)), waveCss(l, opacity), 5)
    }
  }
}

function pickCounted(bins: number[], u: number): number {
  // Subtracts one bin after another until nothing is left. With counts of 2, 3 and 5 and a draw of
  // 4 the second bin is hit. If rounding lets the search run out, the last bin is used.
  let left = u
  return BINS[bins.findIndex(count => (left -= count) <= 0)] ?? BINS[16]
}

type HistogramProps = { bins: number[]; n: number; title: string; note: string; font: string }

function Histogram({ bins, n, title, note, font }: HistogramProps) {
  // Bars are scaled to the tallest one; the lower bound of 1 avoids dividing by zero before the
  // first photon.
  const most = Math.max(1, ...bins)
  // Scaled to its own maximum, so the dashed line compares shapes and not numbers. The 10.5 puts
  // each point over the middle of a bar 21 wide.
  const expected = EXPECT.map((v, i) => `${25 * i + 10.5},${210 - (140 * v) / Math.max(...EXPECT)}`)
  return (
    <g transform="translate(1400 200)">
      <rect x={-24} y={-10} width={484} height={320} rx={14} fill="rgba(5,7,13,.82)" />
      <Label x={0} y={32} size={SMALL} room={436} font={font}>
        {title}
      </Label>
      {BINS.map((l, i) => {
        const height = (140 * bins[i]) / most
        return <rect key={l} x={25 * i} y={210 - height} width={21} height={height} fill={waveCss(l)} />
      })}
      <polyline
        points={expected.join(" ")}
        opacity={sm(n / 300)}
        fill="none"
        stroke={TEXT}
        strokeWidth={2.5}
        strokeDasharray="5 5"
      />
      <Mono x={0} y={246}>
        380
      </Mono>
      <Mono x={210} y={246} color={TEXT} anchor="middle">
        N={n}
      </Mono>
      <Mono x={425} y={246} anchor="end">
        720 nm
      </Mono>
      <Label x={0} y={292} size={SMALL} color={MUTED} weight={500} room={436} font={font}>
        {note}
      </Label>
    </g>
  )
}

// Why the sky is not violet

const G = { x: 160, y: 820, w: 1180, h: 520, from: 300, to: 760 }
/**
 * The axis runs from 300 to 760 nm, wider than the visible range, so there is room for
 * ultraviolet; 380 nm lies at about x = 365.
 */
const gX = (l: number) => G.x + ((l - G.from) / (G.to - G.from)) * G.w
const gY = (v: number) => G.y - G.h * v
/**
 * Steps of 4 nm hit 380 exactly, where the visible curves begin and the ozone cut ends.
 */
const LS = /* @__PURE__ */ Array.from({ length: 116 }, (_, i) => 300 + 4 * i)
const SEEN = /* @__PURE__ */ LS.filter(l => l >= 380)

/**
 * 0 at 300 nm, 0.25 at 340 and 1 at 380, so the cut curve joins the uncut one without a step.
 */
const ozoneCut = (l: number) => clamp((l - 300) / 80) ** 2
const SUN_PEAK = /* @__PURE__ */ Math.max(.../* @__PURE__ */ LS.map(l => planck(l)))
const sunlight = (l: number) => planck(l) / SUN_PEAK
/**
 * The reference of 450 nm just sets a scale, which drops out again through `SCATTERED_MAX` or
 * `hue`.
 */
const scattered = (l: number) => sunlight(l) * (450 / l) ** 4
/**
 * Taken over the visible part alone; including ultraviolet would press the drawn curve down.
 */
const SCATTERED_MAX = /* @__PURE__ */ Math.max(.../* @__PURE__ */ SEEN.map(scattered))
/**
 * Computed from the same product that the curve shows, so the swatch and its printed code follow
 * when the model changes.
 */
const SKY_BLUE = /* @__PURE__ */ hue(/* @__PURE__ */ specRgb(/* @__PURE__ */ LAM.map(scattered)))

/** A curve, drawn up to a share of the whole axis. */
function curvePts(f: (l: number) => number, p: number, from = 300): string {
  // `p` counts along the whole axis from 300 nm. A curve that starts at 380 therefore has no
  // points until p reaches 0.17, and the string is empty; the filled area checks for that.
  const drawn = LS.filter(l => l >= from && l <= 300 + 460 * p)
  return drawn.map(l => `${gX(l)},${gY(clamp(f(l), 0, 1.08))}`).join(" ")
}

function Violet(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const font = props.fonts.text
  const s0 = start(0, 0.1)
  // From here on each fallback builds on the beat before it, so a missing word shifts the later
  // ones instead of putting them out of order.
  const why = at(txt(props, "whyCue"), s0 + 2)
  const s1 = start(1, why + 0.8)
  const less = at(txt(props, "lessCue"), s1 + 0.8)
  const uv = at(txt(props, "uvCue"), less + 1.4)
  const s2 = start(2, uv + 2.2)
  const eye = at(txt(props, "eyeCue"), s2 + 0.8)
  const mixed = at(txt(props, "mixCue"), eye + 1.4)

  const kPure = glide(t, s0, 1.4)
  const kWhy = out3((t - why + 0.1) / 0.4)
  const kSun = glide(t, s1 - 0.1, 1.2)
  const kLess = sm((t - less + 0.1) / 0.5)
  const kUv = glide(t, uv - 0.1, 1.1)
  const kScat = glide(t, uv + 0.9, 1.2)
  const kEye = glide(t, eye - 0.1, 1.1)
  const kMix = out3((t - mixed + 0.1) / 0.7)

  const names = list(props, "curveNames")
  // Visible light is left alone; below 380 nm the curve sinks from full sunlight to the ozone cut
  // as `kUv` rises.
  const sun = (l: number) => sunlight(l) * (l < 380 ? mix(1, ozoneCut(l), kUv) : 1)
  const line = { fill: "none", strokeWidth: 4, strokeLinejoin: "round" } as const
  const name = (i: number, l: number, v: number, color: string, opacity = 1) => (
    <Label x={gX(l)} y={gY(v)} size={SMALL} color={color} opacity={opacity} font={font}>
      {names[i]}
    </Label>
  )
  // Scaled to a peak of 0.92. The same points serve as the outline of the filled area and as the
  // line on top of it.
  const reaching = curvePts(l => (0.92 * scattered(l)) / SCATTERED_MAX, kScat, 380)
  const uvWidth = gX(380) - G.x

  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.2, 0.2)}>
      <Grid opacity={0.6} />
      <Svg style={{ transform: "translateY(-44px)" }}>
        <Rainbow id="light" x={gX(380)} w={gX(720) - gX(380)} />
        <rect x={gX(380)} y={828} width={gX(760) - gX(380)} height={14} fill="url(#light)" />
        <rect x={G.x} y={300} width={uvWidth} height={G.h} fill="rgba(150,120,255,.07)" />
        <rect x={G.x} y={300} width={uvWidth * kUv} height={G.h} fill="rgba(5,7,13,.55)" />
        <rect x={G.x} y={272} width={uvWidth * kUv} height={16} fill="rgba(170,190,255,.55)" />
        <Label x={G.x} y={254} size={SMALL} opacity={kUv} room={420} font={font}>
          {txt(props, "uvLabel")}
        </Label>
        <path d={`M${G.x},${G.y}h${G.w}`} stroke="rgba(238,243,255,.5)" strokeWidth={2} />
        {[300, 380, 450, 550, 650, 750].map(l => (
          <Mono key={l} x={gX(l)} y={880} anchor="middle">
            {l}
          </Mono>
        ))}
        <Mono x={1364} y={880}>
          nm
        </Mono>

        <g opacity={1 - 0.75 * kSun}>
          <polyline points={curvePts(l => (380 / l) ** 4, kPure, 380)} stroke="rgba(200,170,255,.95)" {...line} />
          {name(0, 470, 0.82, "#c8aaff", kPure * (1 - kSun))}
        </g>
        <g opacity={kSun * (1 - 0.45 * kEye)}>
          <polyline points={curvePts(sun, kSun)} stroke="#ffd27a" {...line} />
          {name(1, 560, 1.06, "#ffd27a")}
          <rect
            x={gX(380)}
            y={gY(1.02)}
            width={gX(450) - gX(380)}
            height={1.02 * G.h}
            opacity={kLess * (1 - kScat)}
            fill="rgba(200,170,255,.12)"
            stroke="#c8aaff"
            strokeWidth={2.5}
            strokeDasharray="6 6"
          />
        </g>
        <g opacity={kScat}>
          {reaching && <path d={`M${gX(380)},${G.y}L${reaching}V${G.y}Z`} fill="url(#light)" opacity={0.5} />}
          <polyline points={reaching} stroke={TEXT} {...line} />
          {name(2, 470, 0.62, TEXT, 1 - kEye)}
        </g>
        <g opacity={kEye} {...line} strokeDasharray="10 6">
          {["#ff6e6e", "#78e68c", "#78a0ff"].map((color, i) => (
            <polyline key={color} points={curvePts(l => cmf(l)[i] / 1.8, kEye, 380)} stroke={color} />
          ))}
        </g>
        {name(3, 600, 0.7, TEXT, kEye)}
        <Swatch y={290} r={75} color={waveRgb(400)} opacity={kPure * (1 - 0.5 * kMix)}>
          <g transform={`translate(0 34) scale(${0.6 + 0.4 * kWhy})`} opacity={kWhy}>
            <Label x={0} y={0} size={96} weight={800} anchor="middle" spacing={0} font={font}>
              ?
            </Label>
          </g>
          <Label x={0} y={122} size={SMALL} anchor="middle" room={440} font={font}>
            {txt(props, "violetSwatch")}
          </Label>
        </Swatch>
        <Swatch y={610} r={115} color={SKY_BLUE} opacity={kMix} scale={0.8 + 0.2 * kMix}>
          <Label x={0} y={170} size={34} weight={700} anchor="middle" room={440} font={font}>
            {txt(props, "skySwatch")}
          </Label>
          <Mono x={0} y={214} anchor="middle">
            {hex(SKY_BLUE)}
          </Mono>
        </Swatch>
      </Svg>
    </Stage>
  )
}

type SwatchProps = { y: number; r: number; color: V3; opacity: number; scale?: number; children: ReactNode }

/** A glowing disk in the right column, with what stands on and below it. */
function Swatch({ y, r, color, opacity, scale = 1, children }: SwatchProps) {
  // Moved first and scaled second, so the disk grows around its own centre.
  return (
    <g transform={`translate(1640 ${y}) scale(${scale})`} opacity={opacity}>
      <circle r={r} fill={css(color)} style={{ filter: `drop-shadow(0 0 ${r / 2}px ${css(color, 0.7)})` }} />
      {children}
    </g>
  )
}

// Why clouds are white

type Shot = { t0: number; lam: number; y: number; scattered: boolean; a: number }
type Random = () => number

/** The rules draw from the same generator as the shots. */
function shots(seed: number, hits: (r: Random, l: number, y: number) => boolean, turn: (r: Random) => number): Shot[] {
  // A shot needs no path as a photon does: one meeting at the centre of the panel at most. `turn`
  // is drawn even for a shot that is not scattered.
  const r = seeded(seed)
  return Array.from({ length: 1400 }, (_, n) => {
    const lam = sampleLam(r(), r())
    const y = (r() - 0.5) * 240
    // 70 a second, so 1400 shots last 20 seconds. Their birth times rise with the index, on which
    // `drawShots` relies.
    return { t0: n / 70, lam, y, scattered: hits(r, lam, y), a: turn(r) }
  })
}

/**
 * Radius of the droplet. Shots arrive up to 120 from the middle, so a few pass by outside it.
 */
const DROP = 110
/**
 * The chance falls with the fourth power of the wavelength: 0.9 at 400 nm, under 0.1 at 700, and
 * certain at the violet end, where the formula exceeds 1.
 */
const MOLS = /* @__PURE__ */ shots(31, (r, l) => r() < 0.9 * (400 / l) ** 4, rayleighAngle)
/**
 * Whether a shot is scattered depends on where it arrives and not on its wavelength, so the sum
 * keeps the colour of sunlight. Just over half of them are turned by at most 0.45 radians and go
 * on roughly forwards.
 */
const DROPS = /* @__PURE__ */ shots(
  37,
  (r, _, y) => Math.abs(y) < DROP && r() < 0.95,
  r => (r() < 0.55 ? (r() - 0.5) * 0.9 : rayleighAngle(r)),
)

/** How much a droplet of 10 µm scatters, compared with its shadow (anomalous diffraction): hardly any colour differs. */
function qDrop(l: number): number {
  // The wavelength is brought to micrometres to match the 10. At 550 nm the value is about 76, so
  // the terms after the 2 stay small: the result keeps within 0.08 of 2 over the visible range.
  const rho = (4 * Math.PI * 10 * 0.333) / (l / 1000)
  return 2 - (4 / rho) * Math.sin(rho) + (4 / rho ** 2) * (1 - Math.cos(rho))
}

/**
 * `q` gives a height in pixels for the small graph. The first falls from 120 to about 9 across the
 * spectrum, while the second stays near 60. The factors differ, so just the shapes can be
 * compared.
 */
const COLUMNS = [
  { x: 520, y: 366, list: MOLS, q: (l: number) => 120 * (380 / l) ** 4 },
  { x: 1400, y: 366, list: DROPS, q: (l: number) => 30 * qDrop(l) },
]
const SHOT_SPEED = 520
/**
 * Distance from a shot's start to the centre; at this speed it takes 0.73 seconds.
 */
const APPROACH = 380

function mixOf(list: Shot[], time: number): { n: number; color: V3 } {
  const spectrum = LAM.map(() => 0)
  let n = 0
  for (const { t0, lam, scattered } of list) {
    // Counted on arrival at the centre, from the same two constants that `drawShots` uses for the
    // turn.
    if (!scattered || t0 + APPROACH / SHOT_SPEED > time) continue
    spectrum[lamIndex(lam)]++
    n++
  }
  return { n, color: n ? hue(specRgb(spectrum)) : [0, 0, 0] }
}

function drawShots(ctx: CanvasRenderingContext2D, { x, y, list }: (typeof COLUMNS)[number], time: number) {
  ctx.save()
  ctx.beginPath()
  ctx.rect(x - 400, y - 300, 800, 600)
  ctx.clip()
  ctx.lineCap = "round"
  for (const shot of list) {
    const distance = (time - shot.t0) * SHOT_SPEED
    // The list is in order of birth, so the rest has not started either.
    if (distance < 0) break
    const past = distance - APPROACH
    const turned = shot.scattered && past > 0
    // Serves for head and tail alike. After the turn both are measured from the centre, and the
    // maximum holds the tail there until the head is far enough away; the way in is no longer
    // drawn. The factor 0.3 draws the starting points closer together.
    const onWay = (d: number): V2 =>
      turned
        ? [
            x + Math.cos(shot.a) * Math.max(0, d - APPROACH),
            y + 0.3 * shot.y + Math.sin(shot.a) * Math.max(0, d - APPROACH),
          ]
        : [x - APPROACH + d, y + shot.y]
    const head = onWay(distance)
    // Shots past the right edge are dropped; those that leave by another side are hidden by the
    // clipping.
    if (head[0] <= x + 420) streak(ctx, onWay(distance - 28), head, waveCss(shot.lam, 0.85), 3)
  }
  ctx.restore()
}

function Cloud(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const font = props.fonts.text
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 1.8)
  const mie = at(txt(props, "mieCue"), s1 + 2)
  const white = at(txt(props, "whiteCue"), mie + 2.4)
  // Crossfade from the real sky to the two panels. The sky is no longer rendered once it reaches
  // 1, which spares its cost.
  const split = glide(t, s1 - 0.3, 0.8)
  const kMie = sm((t - mie + 0.1) / 0.5)
  const kWhite = out3((t - white + 0.1) / 0.6)
  // Enough have been counted when the columns appear that their colours no longer waver.
  const time = t - s1 + 4

  const o: SkyOptions = { elev: 55, pitch: 20, horizon: 0.95, hfov: 90, sunX: -0.4 }
  const clouds = (ctx: CanvasRenderingContext2D) => {
    drawCloud(ctx, { x: 1080 + 10 * t, y: 470, size: 230, seed: 23 }, o)
    drawCloud(ctx, { x: 420 + 6 * t, y: 300, size: 110, seed: 9 }, o)
  }
  const titles = list(props, "panelNames")
  const notes = list(props, "qNames")

  return (
    <Stage scene={props} opacity={fadeEdges(t, dur, 0.2, 0.3)}>
      {split < 1 && <SkyCanvas frame={props.frame} o={o} after={clouds} opacity={1 - split} />}
      <div style={{ ...FILL, opacity: split }}>
        <Grid opacity={0.5} />
        {split > 0 && (
          <Canvas
            frame={props.frame}
            draw={ctx => {
              for (const column of COLUMNS) drawShots(ctx, column, time)
            }}
          />
        )}
        <Svg>
          {COLUMNS.map(({ x, y, list: stream, q }, i) => {
            // Uses the same `time` as the shots drawn beneath, so the disk changes colour as they
            // arrive.
            const { n, color } = mixOf(stream, time)
            // 69 points in steps of 5 nm end exactly at 720, the right end of the colour bar below
            // the curve.
            const curve = Array.from({ length: 69 }, (_, k) => 380 + 5 * k)
            return (
              <g key={x} transform={`translate(${x} ${y})`}>
                <rect
                  x={-400}
                  y={-300}
                  width={800}
                  height={600}
                  rx={18}
                  fill="none"
                  stroke={`rgba(255,255,255,${0.3 + (i ? 0.5 * kMie : 0)})`}
                  strokeWidth={2}
                />
                <Label
                  x={-370}
                  y={-246}
                  size={34}
                  opacity={0.55 + 0.45 * (i ? kMie : 1 - 0.4 * kMie)}
                  room={740}
                  font={font}
                >
                  {titles[i]}
                </Label>
                {i ? <Drop /> : <Molecules />}
                <path d="M-370,460h300" stroke="rgba(238,243,255,.4)" strokeWidth={2} />
                <polyline
                  points={curve.map(l => `${nmX(l, -370, 300)},${460 - q(l)}`).join(" ")}
                  fill="none"
                  stroke={TEXT}
                  strokeWidth={3.5}
                />
                <rect x={-370} y={466} width={300} height={10} fill="url(#light)" />
                <Label x={-40} y={450} size={SMALL} room={430} font={font}>
                  {notes[i]}
                </Label>
                <rect x={180} y={86} width={206} height={202} rx={12} fill="rgba(5,7,13,.72)" />
                <Label x={283} y={122} size={SMALL} anchor="middle" room={190} font={font}>
                  {txt(props, "mixLabel")}
                </Label>
                <circle
                  cx={283}
                  cy={190}
                  r={46 * (1 + 0.15 * kWhite)}
                  opacity={clamp(n / 40)}
                  fill={css(color)}
                  style={{ filter: `drop-shadow(0 0 ${10 + 20 * kWhite}px ${css(color, 0.7)})` }}
                />
                <Mono x={283} y={276} color={TEXT} anchor="middle" opacity={kWhite}>
                  {hex(color)}
                </Mono>
              </g>
            )
          })}
          <Rainbow id="light" x={-370} w={300} />
        </Svg>
      </div>
    </Stage>
  )
}

const Molecules = () => (
  <g fill="#9fb4e6">
    {Array.from({ length: 9 }, (_, i) => (
      <circle key={i} cx={16 * ((i % 3) - 1)} cy={16 * (Math.floor(i / 3) - 1)} r={4} />
    ))}
  </g>
)

/**
 * Drawn with the radius that the rule in `DROPS` tests, so shots turn where the picture shows
 * water and pass where it does not.
 */
const Drop = () => (
  <g>
    <circle r={DROP} fill="rgba(140,180,255,.12)" stroke="rgba(220,232,255,.8)" strokeWidth={2.5} />
    <ellipse cx={-38} cy={-44} rx={34} ry={20} fill="rgba(255,255,255,.25)" />
  </g>
)
