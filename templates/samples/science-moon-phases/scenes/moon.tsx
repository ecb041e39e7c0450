// The whole film: `part` chooses what is drawn.

import { clamp, type SceneComponent } from "@quenlomir/scene"

/**
 * The keys are more than a form: say takes its key type and its default text from here, so
 * renaming or removing a key has to go together with the scenes that show it. A param that arrives
 * empty falls back to the default, so a label cannot be blanked by clearing it.
 */
export const meta = {
  title: "月亮为什么会变弯",
  description: "一个模块画完整部片子：月相、月食和南北半球。part 选哪一段，画面上的字都是参数，画面和动作在代码里改。",
  params: {
    part: "hook、reflect、phases、eclipse、hemis、rule、answer 或 recap",
    pipLabel: { label: "小窗说明", type: "text", default: "地球上看到的月亮", maxLength: 24 },
    hookTitle: { label: "开场问题", type: "text", default: "月亮为什么会变弯？", maxLength: 40 },
    hookShadow: { label: "误解", type: "text", default: "地球的影子？", maxLength: 24 },
    reflectTitle: { label: "标题：月光", type: "text", default: "月光，是反射的太阳光", maxLength: 40 },
    reflectHalf: { label: "明暗交界", type: "text", default: "永远亮着一半", maxLength: 32 },
    sunLabel: { label: "太阳光", type: "text", default: "太阳光 ←", maxLength: 16 },
    phasesTitle: { label: "标题：月相", type: "text", default: "月相，看的是亮面转过来多少", maxLength: 40 },
    phaseNew: { label: "新月", type: "text", default: "新月 · 初一", maxLength: 24 },
    phaseFirst: { label: "上弦月", type: "text", default: "上弦月 · 初八前后", maxLength: 20 },
    phaseFull: { label: "满月", type: "text", default: "满月 · 十五前后", maxLength: 20 },
    phaseLast: { label: "下弦月", type: "text", default: "下弦月 · 廿三前后", maxLength: 24 },
    eclipseTitle: { label: "标题：月食", type: "text", default: "那地球的影子在哪儿？", maxLength: 44 },
    eclipseMiss: { label: "错过影子", type: "text", default: "满月多半从影子旁边经过", maxLength: 44 },
    eclipseLine: { label: "进入影子", type: "text", default: "连成一线：月食", maxLength: 24 },
    earthShadow: { label: "影子", type: "text", default: "地球的影子", maxLength: 20 },
    cardPhase: { label: "卡片：月相", type: "text", default: "月相", maxLength: 12 },
    cardPhaseLine: { label: "月相说明", type: "text", default: "每个月都有，看亮面", maxLength: 32 },
    cardEclipse: { label: "卡片：月食", type: "text", default: "月食", maxLength: 16 },
    cardEclipseLine: { label: "月食说明", type: "text", default: "偶尔才有，看影子", maxLength: 36 },
    hemisTitle: { label: "标题：南北半球", type: "text", default: "同一个月亮，左右相反", maxLength: 44 },
    equator: { label: "赤道", type: "text", default: "赤道", maxLength: 16 },
    moonLabel: { label: "月亮", type: "text", default: "月亮", maxLength: 12 },
    northHead: { label: "北半球", type: "text", default: "北半球：右边亮", maxLength: 28 },
    northLine: { label: "北半球说明", type: "text", default: "头朝北站着", maxLength: 32 },
    southHead: { label: "南半球", type: "text", default: "南半球：左边亮", maxLength: 28 },
    southLine: { label: "南半球说明", type: "text", default: "头朝南，月亮转半圈", maxLength: 44 },
    west: { label: "西边", type: "text", default: "西", maxLength: 8 },
    ruleHemi: { label: "口诀适用", type: "text", default: "在北半球", maxLength: 28 },
    ruleRight: { label: "口诀一", type: "text", default: "右边亮", maxLength: 12 },
    ruleWaxing: { label: "口诀二", type: "text", default: "上半月", maxLength: 16 },
    ruleLeft: { label: "口诀三", type: "text", default: "左边亮", maxLength: 12 },
    ruleWaning: { label: "口诀四", type: "text", default: "下半月", maxLength: 16 },
    ruleQuestion: { label: "小测验", type: "text", default: "傍晚的这弯月亮，是初几？", maxLength: 48 },
    answer: { label: "答案", type: "text", default: "初五前后", maxLength: 20 },
    recapTitle: { label: "标题：小结", type: "text", default: "三件事", maxLength: 16 },
    recapPhase: { label: "小结一", type: "text", default: "月相：亮面转过来多少", maxLength: 28 },
    recapEclipse: { label: "小结二", type: "text", default: "月食：走进地球影子", maxLength: 24 },
    recapHemis: { label: "小结三", type: "text", default: "南北半球：左右相反", maxLength: 32 },
    endTitle: { label: "结尾", type: "text", default: "月亮没有变弯", maxLength: 32 },
    endLine: { label: "结尾小字", type: "text", default: "变的，是我们看到的亮面", maxLength: 64 },
  },
}

// kit
import { noise3d, type SceneInput, seeded, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// The stage and its colours

const W = 1920
/**
 * Positions in the scenes are written in this 1920 by 1080 grid, and intoFrame scales the finished
 * stage. Many coordinates are plain numbers, so a new W or H would not move them along.
 */
const H = 1080

const BG = "#060a17"
const TEXT = "#eef2fb"
const MUTED = "#93a0ba"
const SUN = "#ffc94d"
const NORTH = "#5fd3ff"
const SOUTH = "#ff9a4d"
const SHADOW = "#c8553a"

const PANEL = "rgba(8,13,30,.86)"
/**
 * Turns degrees into radians. The camera's angles, rotate, incline and latitude are given in
 * degrees, but spin, theta and the label angles are already radians.
 */
const DEG = Math.PI / 180

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first and slow at the end: half of the time gives 1 - 0.5 ** 3 = 0.875 of the way. It
 * suits things that should be readable soon after their word is spoken.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Nothing limits p here: a share outside 0 to 1 runs past a or b. Callers pass shares that have
 * already been eased or clamped.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Slow at both ends and steep in the middle: 0.25 gives 0.0625, 0.5 gives 0.5 and 0.75 gives
 * 0.9375. The two branches meet at 0.5, so the motion has no jump there.
 */
function io3(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** How far `t` has come from second `a` to second `b`. */
const span = (t: number, a: number, b: number, ease = io3) => ease((t - a) / Math.max(0.001, b - a))

/** From the start of a sentence's recording to its first sound. */
const VOICE_LEAD = 0.04

/** The part's clock, and the moments at which its sentences and words are voiced. */
function cues(props: SceneInput) {
  // useScene is a hook, so a scene calls cues at its top level on every render, not inside a
  // condition or a callback.
  const { t, seconds, cue } = useScene(props)
  return {
    t,
    dur: seconds,
    // Takes the start of the sentence's first word, else the sentence's own start plus the lead,
    // so 2 becomes 2.04. The fallback counts where the part has no such sentence. Scenes chain
    // these fallbacks, each built on the moment before it, so a part without recordings still runs
    // in order.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? sentence.start + VOICE_LEAD) : fallback
    },
    /** A text of the screen may begin with a capital that the sentence has not. */
    at: (phrase: string, fallback: number) => cue(phrase) ?? cue(phrase.toLowerCase()) ?? fallback,
  }
}

/**
 * A missing value, an empty string and a value that is not a string all give the fallback.
 */
function txt({ params }: SceneInput, key: string, fallback: string): string {
  const value = params[key]
  return typeof value === "string" && value ? value : fallback
}

// Space: X points to the sun, Y to the north. The earth is the origin, and the moon's orbit has a radius of 1.

type V3 = readonly [x: number, y: number, z: number]

/**
 * With a unit vector as one side this is the length along that direction, and with two unit
 * vectors it is the cosine between them. Projection, lighting and the shadow test rest on that.
 */
const dot = (a: V3, b: V3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const sub = (a: V3, b: V3): V3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
/**
 * The order of the arguments matters, as swapping them flips the result. For a viewer on the z
 * axis, [0, 1, 0] crossed with [0, 0, 1] gives [1, 0, 0], which is the right of the screen.
 */
const cross = (a: V3, b: V3): V3 => [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]

/**
 * A vector of length 0 is divided by 1 and comes back as zeros, where a plain division would give
 * NaN in each part.
 */
function norm(v: V3): V3 {
  const length = Math.hypot(...v) || 1
  return [v[0] / length, v[1] / length, v[2] / length]
}

/**
 * One direction serves every point of the scene, so the sun's rays are parallel. It has to keep
 * the length 1, because darken uses dot products with it as distances.
 */
const SUN_DIR: V3 = [1, 0, 0]

/** Right and up on the screen, and from the scene towards the viewer. */
type Cam = { R: V3; U: V3; D: V3 }

/** Turned by `az` about the vertical axis and seen from the height `el`, both in degrees. */
function camera(az: number, el: number): Cam {
  // At az 0 and el 0 the viewer stands on the positive z axis with the sun to the right. At az 90
  // the viewer is on the sun's side and sees the lit half.
  const a = az * DEG
  // Straight from above, the right of the screen would be undefined.
  const e = Math.min(89.5, el) * DEG
  // The squares of the three parts add up to 1, so D needs no norm.
  const D: V3 = [Math.cos(e) * Math.sin(a), Math.sin(e), Math.cos(e) * Math.cos(a)]
  // The cross product has the length cos(e), down to about 0.009 at the steepest height, so it has
  // to be brought back to 1. U needs no norm, since D and R are unit vectors at a right angle.
  const R = norm(cross([0, 1, 0], D))
  return { R, U: cross(D, R), D }
}

/** A world point on the screen, without perspective; `z` is larger nearer to the viewer. */
const project = (p: V3, cam: Cam, cx: number, cy: number, k: number) => ({
  x: cx + k * dot(p, cam.R),
  y: cy - k * dot(p, cam.U),
  z: dot(p, cam.D),
})

/**
 * Turns a direction into the camera's axes without moving or scaling it. The result is in the form
 * that Sphere expects for its light: right, up, towards the viewer.
 */
const toCam = (v: V3, cam: Cam): V3 => [dot(v, cam.R), dot(v, cam.U), dot(v, cam.D)]

/** At 0 it is new moon, at half a turn full moon. Inclined, the full moon stands above the earth's shadow. */
function orbitPos(theta: number, radius: number, incline = 0): V3 {
  // X points to the sun, so the new moon at theta 0 stands at x = radius and the full moon at x =
  // -radius.
  const x = radius * Math.cos(theta)
  // Y follows x with the opposite sign: with radius 1 and an incline of 30 the full moon has y =
  // 0.5, the new moon -0.5 and the quarters 0. The minus before z makes the moon run
  // counter-clockwise when it is seen from the north.
  return [x, -Math.sin(incline * DEG) * x, -radius * Math.sin(theta)]
}

/** Days from one new moon to the next. */
const SYNODIC = 29.53

/** The angle between sun and moon, by the moon's age in days. */
const elongationOfAge = (age: number) => (2 * Math.PI * age) / SYNODIC

/** Where the moon's light comes from for a viewer in the north of the earth. */
const viewLight = (elongation: number): V3 => [Math.sin(elongation), 0, -Math.cos(elongation)]

// Moon and earth, pixel by pixel

const MARIA = /* @__PURE__ */ noise3d(5310)
/**
 * The noise fields are made once as the module loads and then sampled for each pixel, so the
 * ground keeps its pattern from frame to frame. The PURE mark lets a bundler drop a field that
 * nothing uses.
 */
const CRATER = /* @__PURE__ */ noise3d(2207)
const LAND = /* @__PURE__ */ noise3d(4403)
const LAND2 = /* @__PURE__ */ noise3d(911)
const CLOUD = /* @__PURE__ */ noise3d(77)

/** Tells where the earth's shadow falls on a sphere. Lengths in world units. */
type Shadow = {
  /**
   * This has to be the camera with which the sphere is placed on the screen, because darken uses
   * its axes to turn a pixel of the disc back into a point of the world.
   */
  cam: Cam
  center: V3
  /**
   * The drawn radius divided by the pixels per world unit, not the radius in pixels.
   */
  radius: number
  earth: V3
  /**
   * Has to be smaller than penumbra, as darken divides by the difference of the two.
   */
  umbra: number
  penumbra: number
  sun: V3
}

/**
 * Position and radius are in pixels of the stage, and x and y are the middle of the disc. A new
 * prop that changes the pixels also belongs in the keys of drawSphere and, if it changes the
 * ground, of surfaceOf; otherwise an old picture would be shown.
 */
type SphereProps = {
  frame: number
  x: number
  y: number
  r: number
  /** Towards the sun: x right, y up, z to the viewer. */
  light: V3
  kind: "moon" | "earth"
  /** Turns the surface about the vertical axis, in radians. */
  spin?: number
  /** Turns disc, light and surface together on the screen, in degrees. */
  rotate?: number
  /**
   * With a shadow the sphere is drawn anew for each frame, since the key of the kept pictures does
   * not contain it.
   */
  shadow?: Shadow
  /** At 1 the night side is not seen at all, as in the glow of an evening sky. */
  air?: number
  opacity?: number
  glow?: boolean
}

/**
 * The percentages belong to the glow's box, 3.2 r wide. A circle gradient reaches to the corner by
 * default, 1.6 r times the root of 2, or 2.26 r, so the moon's edge lies at 1 / 2.26 = 44.2%. The
 * evening halo therefore changes between 43.8% and 44.4%, and the end at 70% comes to 1.58 r, just
 * within the box.
 */
const HALO = {
  moon: "rgba(255,240,210,.16) 40%",
  earth: "rgba(120,180,255,.22) 45%",
  /** The night side is a little lighter than the evening sky, as far as the moon's edge. */
  evening: "rgba(190,205,255,.14) 43.8%, rgba(255,240,210,.07) 44.4%",
}

/**
 * Lays the glow under a canvas that is just large enough for the disc. Position and opacity are
 * left to CSS, so a sphere that moves without changing its radius can reuse its pixels. The canvas
 * hook runs on every render, whether there is a glow or not.
 */
function Sphere(props: SphereProps) {
  const { frame, x, y, r, kind, air, opacity = 1, glow } = props
  const size = canvasSize(r)
  const square = (side: number): CSSProperties => ({
    position: "absolute",
    left: x - side / 2,
    top: y - side / 2,
    width: side,
    height: side,
    opacity,
  })
  // The evening halo is used at an air of exactly 1. As soon as the air thins, as at the start of
  // Reflected, the halo of the sphere's kind takes over.
  const halo = `radial-gradient(circle, ${HALO[air === 1 ? "evening" : kind]}, transparent 70%)`
  return (
    <>
      {glow && <div style={{ ...square(3.2 * r), borderRadius: "50%", background: halo }} />}
      <canvas ref={useCanvas(frame, ctx => drawSphere(ctx, props))} width={size} height={size} style={square(size)} />
    </>
  )
}

/**
 * The diameter rounded up plus 8 pixels, which leaves about 4 on each side for the soft edge: a
 * radius of 150 gives 308. The canvas, the image and the surface array share this size; a pixel's
 * index would mean another place if one of them differed.
 */
const canvasSize = (r: number) => Math.ceil(2 * r) + 8

function drawSphere(ctx: CanvasRenderingContext2D, props: SphereProps) {
  const { r, light, kind, spin, rotate, air, shadow } = props
  const draw = () => litSphere(ctx, props)
  // The key lists what the pixels depend on, with the light spread into its three numbers.
  // putImageData replaces the canvas content, transparency included, so nothing has to be cleared
  // first.
  ctx.putImageData(shadow ? draw() : kept([kind, r, spin, rotate, air, ...light].join(), draw), 0, 0)
}

/**
 * One store for the whole module, shared by all spheres. It holds both finished images and ground
 * colours, and the word "surface" at the front of a key keeps the two kinds apart. The stored
 * objects are handed out again as they are, so they must not be changed after they have been made.
 */
const lately = new Map<string, unknown>()

/** Pixels cost time, and most spheres stand still or only change their light: what was drawn last is kept. */
function kept<T>(key: string, make: () => T): T {
  const value = lately.has(key) ? (lately.get(key) as T) : make()
  // A Map lists its keys in the order in which they were set. Deleting and setting again moves a
  // used entry to the end, so the first key is the one unused for longest.
  lately.delete(key)
  lately.set(key, value)
  const [oldest] = lately.keys()
  // The entry in use has just gone to the end, so it is not the one dropped. Making an image also
  // stores its surface, so a new sphere can take two of the 12 places.
  if (lately.size > 12) lately.delete(oldest)
  return value
}

/**
 * Multiplies the ground colours by the light, pixel by pixel. The ground comes from a store of its
 * own, so a moon whose light changes repeats this cheap step but not the noise.
 */
function litSphere(ctx: CanvasRenderingContext2D, props: SphereProps): ImageData {
  const { r, light, kind, shadow, air = 0 } = props
  const size = canvasSize(r)
  // A new image is fully transparent, and the pixels outside the disc, which eachPixel skips, stay
  // that way.
  const image = ctx.createImageData(size, size)
  const { data } = image
  const surface = surfaceOf(props)
  // Callers may pass a light of any length, such as FROM_VIEWER with [0, 0.2, 1]. Without norm the
  // value of facing would not be a cosine.
  const [sunX, sunY, sunZ] = norm(light)
  const isMoon = kind === "moon"
  eachPixel(props, (i, u, v, w, edge) => {
    // The cosine between the surface and the sun: 1 where the sun stands overhead, 0 on the border
    // of day and night, negative at night.
    const facing = u * sunX + v * sunY + w * sunZ
    const lit = isMoon ? moonlight(facing) : daylight(facing)
    // Light from the earth keeps the moon's night faintly visible. The earth is darker towards its rim.
    const bright = isMoon ? Math.max(lit, 0.055 * (1 - lit)) : Math.max(lit, 0.09) * (0.72 + 0.28 * w)
    // Gives the night side a cool tone. Bright ground of 0.96 without grain has the colours 234,
    // 227 and 205; at the night brightness of 0.055 and with these factors they become about 12,
    // 12 and 14.
    const isBlue = isMoon && lit < 0.02
    // The image has four bytes for a pixel and the surface three numbers, hence the two different
    // steps.
    const at = 4 * i
    data[at] = surface[3 * i] * bright * (isBlue ? 0.9 : 1)
    data[at + 1] = surface[3 * i + 1] * bright * (isBlue ? 0.95 : 1)
    data[at + 2] = surface[3 * i + 2] * bright * (isBlue ? 1.25 : 1)
    // In clear space the alpha depends on the edge alone. With air at 1 a pixel is opaque from a
    // light of 0.3 upwards, half transparent at 0.15 and gone at 0, so the sky behind shows
    // through the night side.
    data[at + 3] = 255 * edge * (air ? mix(1, clamp(lit / 0.3), air) : 1)
    // Has to come after the colours are written, because darken reads them back and dims them.
    // Places without sunlight have nothing to lose to the shadow.
    if (shadow && lit > 0) darken(data, at, [u, v, w], shadow)
  })
  return image
}

/**
 * Channels on the scale of 0 to 255, not rounded: the light is still to be multiplied in, and the
 * image array rounds and limits them when they are stored.
 */
type Pixel = [red: number, green: number, blue: number]

/** Calls `draw` for every pixel of the disc, with the direction that the sphere's surface has there. */
function eachPixel(
  { r, rotate = 0 }: SphereProps,
  draw: (i: number, u: number, v: number, w: number, edge: number) => void,
) {
  const size = canvasSize(r)
  const [cos, sin] = [Math.cos(rotate * DEG), Math.sin(rotate * DEG)]
  for (let i = 0; i < size * size; i++) {
    // The half moves the sample to the middle of the pixel. Dividing by r makes the disc a circle
    // of radius 1, whatever its size on the screen.
    const sx = ((i % size) + 0.5 - size / 2) / r
    // Rows are counted downwards, and this turns them over so that up is positive, as in the
    // light's axes.
    const sy = (size / 2 - Math.floor(i / size) - 0.5) / r
    // Coverage of the pixel, from its distance to the rim: 0.3 pixels inside counts as full, 0.2
    // outside as a half, and 0.7 outside as nothing. This gives the disc a smooth border.
    const edge = clamp((1 - Math.sqrt(sx * sx + sy * sy)) * r + 0.7)
    if (edge <= 0) continue
    // Turns the screen position back by the angle, so the picture itself turns the other way: at a
    // rotate of 90 the sphere's right side appears at the top. Positive angles turn
    // counter-clockwise, and the -28 of Evening moves light from the right to the lower right.
    const u = sx * cos + sy * sin
    const v = sy * cos - sx * sin
    // Pixels of the soft edge lie just outside the unit circle, where the root of a negative
    // number would be NaN. The max gives them a w of 0, as on the rim.
    draw(i, u, v, Math.sqrt(Math.max(0, 1 - u * u - v * v)), edge)
  }
}

/** The colours of each pixel in full light. */
function surfaceOf(props: SphereProps): Float32Array {
  const { r, kind, spin = 0, rotate = 0 } = props
  // Light and air are left out of the key on purpose, as they do not change the ground. A spin
  // that changes with the frame, as that of the earth in OrbitView, does need new colours each
  // time.
  return kept(["surface", kind, r, spin, rotate].join(), () => {
    const colours = new Float32Array(3 * canvasSize(r) ** 2)
    const [cos, sin] = [Math.cos(spin), Math.sin(spin)]
    const colourAt = kind === "moon" ? moonGround : earthGround
    // Turns the point that is looked up, not the picture. With a spin of a quarter turn the middle
    // of the disc, [0, 0, 1], reads the ground at [1, 0, 0]. Height v stays the same, since the
    // axis is vertical.
    eachPixel(props, (i, u, v, w) => colours.set(colourAt(u * cos + w * sin, v, w * cos - u * sin), 3 * i))
    return colours
  })
}

function moonGround(x: number, y: number, z: number): Pixel {
  // Coarse noise with finer noise at half its strength on top, which breaks up the outlines of the
  // dark plains.
  const plain = MARIA(1.9 * x, 1.9 * y, 1.9 * z) + 0.5 * MARIA(4.3 * x, 4.3 * y, 4.3 * z)
  const grain = CRATER(11 * x, 11 * y, 11 * z)
  // The threshold gives the plains a hard edge: 0.7 inside and 0.96 outside. Positive grain
  // darkens, negative grain lightens a little less: on bright ground a grain of 0.5 gives 0.925
  // and one of -0.5 gives 0.98.
  const albedo = (plain > 0.18 ? 0.7 : 0.96) - (grain > 0 ? 0.07 : 0.04) * grain
  return [244 * albedo, 236 * albedo, 214 * albedo]
}

function earthGround(x: number, y: number, z: number): Pixel {
  const land = LAND(1.6 * x, 1.6 * y, 1.6 * z) + 0.45 * LAND2(4 * x, 4 * y, 4 * z)
  // Y is stretched more than x and z, so the noise changes faster from north to south and the
  // clouds are drawn out into bands along the latitudes.
  const cloud = CLOUD(1.6 * x, 6.5 * y, 1.6 * z) + 0.5 * CLOUD(5 * x, 12 * y, 5 * z)
  // Clouds cover at most 0.55 of the ground, so land and sea still show through. A cloud value of
  // 0.58 lies halfway up the ramp and covers 0.275.
  const cover = cloud > 0.38 ? 0.55 * sm((cloud - 0.38) / 0.4) : 0
  const [red, green, blue] = underClouds(land, Math.abs(y))
  return [mix(red, 236, cover), mix(green, 236, cover), mix(blue, 236, cover)]
}

/**
 * Ice is tested first, so it covers land and sea alike. Here latitude is the height on a unit
 * sphere, and 0.9 is about 64 degrees; higher land values pull the limit down a little, which
 * makes its edge uneven. Land values from just above 0.2 up to 0.25 form the shore.
 */
function underClouds(land: number, latitude: number): Pixel {
  if (latitude > 0.9 - 0.05 * land) return [224, 233, 244]
  if (land > 0.25) return [84, 136, 90]
  return land > 0.2 ? [148, 156, 118] : [28, 82, 156]
}

/** How strongly the sun lights a place; `facing` is the cosine between them. */
function moonlight(facing: number): number {
  // The root keeps the limb as bright as it is on the real moon.
  return facing > 0 ? (0.3 + 0.7 * Math.sqrt(facing)) * sm((facing + 0.015) / 0.06) : 0
}

/**
 * The twilight is wider than on the moon: the ramp is complete at a facing of 0.1, against 0.045
 * in moonlight. Just past 0 the result is about 0.04, which is below the night brightness of 0.09
 * in litSphere, so the step from 0 is not seen.
 */
const daylight = (facing: number) => (facing > 0 ? (0.22 + 0.85 * facing ** 0.7) * sm((facing + 0.04) / 0.14) : 0)

/** A point is in shadow when its ray to the sun passes close to the earth's centre. */
function darken(data: Uint8ClampedArray, at: number, [u, v, w]: V3, shadow: Shadow): void {
  const { cam, center, radius, earth, umbra, penumbra, sun } = shadow
  // Goes from the disc to the world: the surface direction, given in the camera's axes, is turned
  // into world axes, scaled to the sphere and set at its centre.
  const along = (i: 0 | 1 | 2) => center[i] + radius * (u * cam.R[i] + v * cam.U[i] + w * cam.D[i])
  const toEarth = sub(earth, [along(0), along(1), along(2)])
  // How far the earth lies from this point in the direction of the sun. At 0 or less the earth is
  // not between them, as at new moon, and the pixel keeps its light.
  const ahead = dot(toEarth, sun)
  if (ahead <= 0) return
  // Removing the part along the sun leaves the distance at which the ray passes the earth's
  // centre.
  const beside = Math.hypot(toEarth[0] - ahead * sun[0], toEarth[1] - ahead * sun[1], toEarth[2] - ahead * sun[2])
  // 0 in the core of the shadow and 1 beyond the penumbra. With the radii 0.14 and 0.26, a ray
  // that passes at 0.2 gives 0.5.
  const outside = sm((beside - umbra) / (penumbra - umbra))
  // The penumbra dims to 0.55 for most of its width and returns to full light in its last 8
  // percent, so its edge can be seen. The 0.001 keeps the divisor above 0 even for a penumbra of
  // 0.
  const half = mix(0.55, 1, sm((beside - 0.92 * penumbra) / (0.08 * penumbra + 0.001)))
  // The earth's air bends a little red light into its shadow.
  data[at] = mix(0.5 * data[at] + 18, data[at] * half, outside)
  // Green and blue lose far more than red. In the core a pixel of 200, 200, 200 becomes 118, 38,
  // 22.
  data[at + 1] = mix(0.17 * data[at + 1] + 4, data[at + 1] * half, outside)
  data[at + 2] = mix(0.1 * data[at + 2] + 2, data[at + 2] * half, outside)
}

// Backgrounds

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/**
 * The viewBox has the size of the stage, so coordinates in an SVG and CSS positions beside it mean
 * the same place. The caller's style is spread last and can override the defaults.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio keeps the whole picture inside the frame. A frame of 1080 by 1920 gives
  // 0.5625, so the picture is 607.5 high and starts 656.25 from the top.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The shift is worked out for the upper left corner, so the origin has to be there; the default
  // origin in the middle would displace the scaled picture.
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/** The root of every part. */
function Stage({ input, children }: { input: SceneInput; children: ReactNode }) {
  // The outer box colours the whole frame, including the bands that a frame of another shape
  // leaves free. The inner one cuts off what reaches over the picture's edge, such as the sun's
  // glow.
  return (
    <div style={{ position: "absolute", inset: 0, background: BG }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>{children}</div>
    </div>
  )
}

type StarsProps = { frame: number; count?: number; seed?: number; dx?: number; dy?: number; depth?: number }

/** The larger stars seem nearer: they move more with `dx` and `dy`. */
function Stars({ frame, count = 220, seed = 11, dx = 0, dy = 0, depth = 0.3 }: StarsProps) {
  // The generator starts afresh from the same seed on each render, so the stars stay in their
  // places while only the twinkle and the shift change.
  const random = seeded(seed)
  return (
    <Svg>
      {Array.from({ length: count }, (_, i) => {
        // The four draws for a star have to keep their number and order, or the whole sky would
        // change. Stars are also spread beyond the edges, so a shift by dx or dy does not uncover
        // an empty strip.
        const [x, y, s, phase] = [random() * (W + 400) - 200, random() * (H + 300) - 150, random(), random() * 6.283]
        const near = depth * (0.5 + s)
        // Swings between 0.56 and 1, at a speed and phase of the star's own, so the sky does not
        // pulse as one.
        const twinkle = 0.78 + 0.22 * Math.sin(frame * 0.045 * (1 + s) + phase)
        // Squaring s makes small stars frequent and large ones rare.
        const radius = 0.6 + 1.6 * s * s
        return (
          <circle
            key={i}
            cx={x + dx * near}
            cy={y + dy * near}
            r={radius}
            fill="#e2eaff"
            opacity={(0.22 + 0.6 * s) * twinkle}
          />
        )
      })}
    </Svg>
  )
}

/** The sun stands beyond the right edge; its rays run through the picture as far as `rayTo`. */
function SunLight({ frame, opacity = 1, rayTo = 260 }: { frame: number; opacity?: number; rayTo?: number }) {
  const rayFrom = 1760
  return (
    <Svg style={{ opacity }}>
      <radialGradient id="sun-glow">
        <stop offset="0" stopColor="#fff6d0" />
        <stop offset=".25" stopColor="#ffd56b" />
        <stop offset=".6" stopColor="rgba(255,190,70,.25)" />
        <stop offset="1" stopColor="rgba(255,170,50,0)" />
      </radialGradient>
      <circle cx={W + 120} cy={H / 2} r={520} fill="url(#sun-glow)" />
      {Array.from({ length: 7 }, (_, i) => {
        const y = 170 + 125 * i
        // A dot moves on by 6 of 220 steps in a frame and so crosses in about 37 frames. The 97
        // puts the rays out of step. The sine fades a dot out at both ends, which hides its jump
        // back to the start.
        const phase = ((6 * frame + 97 * i) % 220) / 220
        return (
          <g key={i}>
            <line x1={rayFrom} x2={rayTo} y1={y} y2={y} stroke={SUN} strokeOpacity={0.16} strokeWidth={2} />
            <circle
              cx={mix(rayFrom, rayTo, phase)}
              cy={y}
              r={3.2}
              fill={SUN}
              opacity={0.5 * Math.sin(Math.PI * phase)}
            />
          </g>
        )
      })}
    </Svg>
  )
}

/** Night at `tint` 0, the glow after sunset at 1. It lies behind the moon, and the hills before it. */
function Sky({ tint = 0, opacity = 1 }: { tint?: number; opacity?: number }) {
  // Borrows V3 for a colour and mixes it channel by channel: red from 30 to 70 at a tint of 0.5
  // gives 50. The result is the list of numbers inside rgba.
  const between = (from: V3, to: V3) => from.map((part, i) => Math.round(mix(part, to[i], tint))).join()
  const middle = `rgba(${between([30, 40, 86], [70, 52, 96])},.35) 55%`
  const low = `rgba(${between([60, 70, 110], [235, 128, 72])},.85)`
  // The top of the gradient is transparent, so the stars drawn before it stay visible there and
  // fade towards the horizon.
  return <div style={{ ...FILL, opacity, background: `linear-gradient(rgba(6,10,23,0), ${middle}, ${low})` }} />
}

function Hills({ opacity = 1 }: { opacity?: number }) {
  // A fixed seed gives the same ridge in each part that shows the hills, so they do not jump at a
  // cut.
  const random = seeded(31)
  // 41 points at a distance of 48 reach from 0 to exactly 1920, the width of the stage.
  const ridge = Array.from({ length: 41 }, (_, i) => {
    const y = 880 - 60 * Math.sin(0.37 * i) - 46 * random() - 30 * Math.sin(0.13 * i + 1)
    return `${48 * i},${y.toFixed(1)}`
  })
  return (
    <Svg style={{ opacity }}>
      <path d={`M0,${H}L${ridge.join("L")}L${W},${H}Z`} fill="#03050c" />
    </Svg>
  )
}

// Texts

/** An estimate: what the text would take on the screen. */
function textWidth(text: string, size: number, spacing = 0): number {
  // Spreading the text counts a character outside the basic plane once, not as two halves. Spacing
  // is added after the last character too, as CSS does with letter-spacing.
  return [...text].reduce((sum, character) => sum + size * advanceOf(character) + spacing, 0)
}

function advanceOf(character: string): number {
  // Chinese characters, full-width punctuation and arrows take a whole em. Two of them at size 56
  // count as 112 pixels.
  if (/[\u2e80-\uffef\u2190-\u21ff]/.test(character)) return 1
  if (character === " ") return 0.3
  if (/[A-Z]/.test(character)) return 0.72
  return /[·.,:;'’!?|-]/.test(character) ? 0.32 : 0.6
}

/** The size at which a text keeps within `maxW`. */
function fit(text: string, size: number, maxW: number, spacing = 0): number {
  // Shrinks a text but does not enlarge it. Ten Chinese characters at 72 are 720 wide, so a room
  // of 520 gives a size of 52. The 1 keeps an empty text from dividing by 0.
  return Math.min(size, (size * maxW) / Math.max(1, textWidth(text, size, spacing)))
}

type TitleProps = {
  fonts: SceneInput["fonts"]
  text: string
  size?: number
  y?: number
  opacity?: number
  color?: string
  weight?: number
  /** Without it the title is centred. */
  x?: number
  /** Wraps within this width. */
  maxW?: number
}

/**
 * The letter spacing is fixed at 3, which is why callers hand a 3 to fit when they work out the
 * size of a title.
 */
function Title({ fonts, text, size = 72, y = 120, opacity = 1, color = TEXT, weight = 800, x, maxW }: TitleProps) {
  // With x but no maxW the box is as wide as its text and stays on one line.
  const place: CSSProperties = x === undefined ? { left: 0, width: W, textAlign: "center" } : { left: x, width: maxW }
  return (
    <div
      style={{
        position: "absolute",
        top: y,
        ...place,
        whiteSpace: maxW ? "normal" : "nowrap",
        fontFamily: fonts.text,
        fontSize: size,
        fontWeight: weight,
        lineHeight: 1.25,
        letterSpacing: 3,
        textShadow: "0 4px 24px rgba(0,0,0,.6)",
        color,
        opacity,
      }}
    >
      {text}
    </div>
  )
}

type TagProps = {
  fonts: SceneInput["fonts"]
  x: number
  y: number
  text: string
  color?: string
  size?: number
  opacity?: number
  anchor?: "start" | "middle" | "end"
}

/**
 * Percentages in a translate refer to the label's own width, so a label can end at x or be centred
 * on it without its text being measured.
 */
const SHIFT = { start: 0, middle: -50, end: -100 }

/** A label on one line; `y` is its middle. */
function Tag({ fonts, x, y, text, color = TEXT, size = 34, opacity = 1, anchor = "middle" }: TagProps) {
  return (
    <div
      style={{
        position: "absolute",
        left: x,
        top: y,
        transform: `translate(${SHIFT[anchor]}%, -50%)`,
        whiteSpace: "nowrap",
        fontFamily: fonts.text,
        fontSize: size,
        fontWeight: 700,
        lineHeight: 1.25,
        padding: `${0.22 * size}px ${0.55 * size}px`,
        borderRadius: size,
        border: `2px solid ${color}`,
        background: "rgba(8,13,28,.82)",
        color,
        opacity,
      }}
    >
      {text}
    </div>
  )
}
// end of kit

/** A text on the screen. */
const say = (props: SceneInput, key: Exclude<keyof typeof meta.params, "part">) =>
  txt(props, key, meta.params[key].default)

type EveningProps = { frame: number; tint: number; x: number; y: number; r: number }

/** The moon of the film's evenings: it is 4.2 days old and lit from the lower right. */
function Evening({ frame, tint, x, y, r }: EveningProps) {
  // The order counts: the dark disc covers the stars, the sky tints that disc, and the moon comes
  // last with a transparent night side. At 4.2 days the elongation is about 51 degrees, which
  // leaves some 19 percent of the disc lit.
  return (
    <>
      {/* No star shines through the moon's night side. */}
      <Svg>
        <circle cx={x} cy={y} r={r} fill={BG} />
      </Svg>
      <Sky tint={tint} />
      <Sphere {...{ frame, x, y, r }} kind="moon" light={viewLight(elongationOfAge(4.2))} rotate={-28} air={1} glow />
    </>
  )
}

/** A panel that stands on the picture. */
const panel = (color: string): CSSProperties => ({
  position: "absolute",
  boxSizing: "border-box",
  background: PANEL,
  border: `2px solid ${color}`,
})

type LineProps = { props: SceneInput; text: string; size: number; maxW: number; color: string; style: CSSProperties }

/** One line of a panel, as large as its room allows. */
function Line({ props, text, size, maxW, color, style }: LineProps) {
  // The text cannot wrap, so fit is what holds it within maxW. The caller's style is spread after
  // these values and may replace them, as Compared does with the weight.
  const type = { fontFamily: props.fonts.text, fontSize: fit(text, size, maxW), fontWeight: 800, color }
  return <div style={{ position: "absolute", whiteSpace: "nowrap", lineHeight: 1.25, ...type, ...style }}>{text}</div>
}

/** The moon inside the earth's shadow, as a picture on a card. */
function RedMoon({ x, y, r, opacity }: { x: number; y: number; r: number; opacity: number }) {
  return (
    <div
      style={{
        position: "absolute",
        left: x - r,
        top: y - r,
        width: 2 * r,
        height: 2 * r,
        borderRadius: "50%",
        background: "radial-gradient(circle at 45% 40%, #9a432c, #4a1810 72%)",
        boxShadow: `0 0 ${r / 3}px rgba(200,85,58,.45)`,
        opacity,
      }}
    />
  )
}

// The opening question

function Hook(props: SceneInput) {
  const { t, dur, start } = cues(props)
  const s0 = start(0, 0.2)
  const s1 = start(1, s0 + 2.6)
  const push = span(t, 0, dur, sm)
  // The moon drifts and grows for the whole part. Reflected starts from the same end values, 1220,
  // 430 and 172, so they have to be changed in both places for the cut to stay unseen.
  const [x, y, r] = [mix(1270, 1220, push), mix(460, 430, push), mix(150, 172, push)]
  // This one value fades the dashed circle in and moves it from 560 to 150 pixels left of the
  // moon, so it arrives as it becomes fully visible.
  const shadow = span(t, s1 + 0.1, s1 + 1.3)
  const ask = span(t, s1 + 1.1, s1 + 1.6, out3)
  return (
    <Stage input={props}>
      <Stars frame={props.frame} dx={-40 * push} />
      <Evening frame={props.frame} tint={0.55} {...{ x, y, r }} />
      <Svg style={{ opacity: shadow }}>
        <circle
          cx={x - mix(560, 150, shadow)}
          cy={y + 10}
          r={1.02 * r}
          fill="rgba(4,7,18,.9)"
          stroke={SHADOW}
          strokeWidth={4}
          strokeDasharray="14 10"
        />
      </Svg>
      <Tag
        fonts={props.fonts}
        x={x - 430}
        y={y + 215}
        text={say(props, "hookShadow")}
        color={SHADOW}
        size={44}
        opacity={shadow}
      />
      <div
        style={{
          position: "absolute",
          left: x + r + 40,
          top: y - 120,
          fontFamily: props.fonts.text,
          fontSize: 210,
          fontWeight: 900,
          lineHeight: 1.15,
          color: SUN,
          opacity: ask,
          transform: `scale(${mix(0.6, 1, ask)})`,
        }}
      >
        ?
      </div>
      <Hills />
      <Title
        fonts={props.fonts}
        text={say(props, "hookTitle")}
        size={84}
        x={150}
        maxW={920}
        y={mix(150, 120, push)}
        opacity={span(t, s0 - 0.3, s0 + 0.6)}
      />
    </Stage>
  )
}

// Half of it is always lit

function Reflected(props: SceneInput) {
  const { t, dur, start } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 2.6)
  const fly = span(t, 0, 1.3)
  // Starts where Hook leaves the moon and brings it to the middle of the picture. Meanwhile the
  // sky and the hills sink by 320 pixels and fade, and the air thins to 0, so the night side
  // becomes visible.
  const [x, y, r] = [mix(1220, 860, fly), mix(430, 520, fly), mix(172, 250, fly)]
  // The sun stays fixed and the viewer walks around the moon: from -50, where mostly the night
  // side is seen, to 82, close to the sun's direction and nearly full. The spin follows az, so the
  // ground stays fixed in space as the view changes.
  const az = mix(-50, 82, span(t, s0 + 0.4, dur - 0.6))
  const cam = camera(az, 8)
  const half = span(t, s1, s1 + 0.8, out3)
  // The camera turns its back to the sun.
  const sunInView = span(t, 0.6, 1.8) * (1 - span(az, 15, 65, sm))
  // The circle at x = 0 separates day from night, as the sun lies along x. 73 points close it, the
  // last one falling on the first. It goes through the same camera and radius as the sphere, so it
  // stays on the edge of the light.
  const border = Array.from({ length: 73 }, (_, i) => {
    const a = (i / 72) * 2 * Math.PI
    const point = project([0, Math.cos(a), Math.sin(a)], cam, x, y, r)
    return `${point.x.toFixed(1)},${point.y.toFixed(1)}`
  })
  const { fonts, frame } = props
  return (
    <Stage input={props}>
      <Stars frame={frame} dx={-4 * az} dy={60 * fly} />
      <SunLight frame={frame} opacity={sunInView} rayTo={x + r} />
      <div style={{ ...FILL, transform: `translateY(${320 * fly}px)`, opacity: 1 - fly }}>
        <Sky tint={0.55} />
        <Hills />
      </div>
      <Sphere {...{ frame, x, y, r }} kind="moon" light={toCam(SUN_DIR, cam)} spin={az * DEG} air={1 - fly} glow />
      <Svg style={{ opacity: half }}>
        <path
          d={`M${border.join("L")}`}
          fill="none"
          stroke={SUN}
          strokeWidth={3}
          strokeDasharray="12 10"
          opacity={0.85}
        />
      </Svg>
      <Tag fonts={fonts} x={x} y={y + r + 70} text={say(props, "reflectHalf")} color={SUN} opacity={half} />
      <Title
        fonts={fonts}
        text={say(props, "reflectTitle")}
        size={fit(say(props, "reflectTitle"), 62, 1500, 3)}
        y={90}
        opacity={span(t, s0 - 0.2, s0 + 0.6)}
      />
      <Tag fonts={fonts} x={1560} y={250} text={say(props, "sunLabel")} color={SUN} size={40} opacity={sunInView} />
    </Stage>
  )
}

// The orbit, seen from above

/** The earth's place, the pixels of the orbit's radius, and the radii of earth and moon at that scale. */
const ORBIT = { cx: 800, cy: 548, k: 285, earth: 64, moon: 34 }
/** From above there is room for larger bodies than beside the earth's shadow. */
const ORBIT_SIZE = 1.25
/**
 * The place of the window with the view from the earth. The panel and its caption are laid out
 * from this point.
 */
const PIP = { x: 1640, y: 500, r: 150 }

/** Radii of the earth's shadow, enlarged for the picture as earth and moon are. */
const UMBRA = 0.14
/**
 * Both are in world units, with the orbit at 1. At size 1 the moon has a radius of 34 / 285 =
 * 0.119, so it just fits into the umbra of 0.14.
 */
const PENUMBRA = 0.26

type OrbitProps = {
  props: SceneInput
  theta: number
  el: number
  az?: number
  k?: number
  cx?: number
  cy?: number
  /** How strongly the window with the view from the earth is there. */
  pip?: number
  /**
   * An angle is in radians, counted as theta is. It also serves as the React key, so no two labels
   * may share one.
   */
  labels?: readonly { angle: number; text: string; opacity: number }[]
  opacity?: number
  incline?: number
  /** How much larger earth and moon are drawn. */
  size?: number
  /** At 0 the earth casts no shadow. */
  shadowCone?: number
}

/**
 * Draws orbit, earth and moon through one camera, plus the window with the moon as seen from the
 * earth. The moving values come in as props, so Phases and Eclipse share the picture and differ in
 * how they drive it.
 */
function OrbitView({ props, theta, el, az = 0, k = ORBIT.k, cx = ORBIT.cx, cy = ORBIT.cy, ...rest }: OrbitProps) {
  const { pip = 1, labels = [], opacity = 1, incline = 0, size = 1, shadowCone = 0 } = rest
  const { frame, fonts } = props
  const cam = camera(az, el)
  const light = toCam(SUN_DIR, cam)
  const onScreen = (point: V3) => project(point, cam, cx, cy, k)
  const points = (world: readonly V3[]) =>
    world.map(point => `${onScreen(point).x.toFixed(1)},${onScreen(point).y.toFixed(1)}`).join(" ")
  // Takes the same incline as the dashed orbit, so the moon stays on its line.
  const center = orbitPos(theta, 1, incline)
  // Its z is the depth against the earth, which stands at 0, and decides below which of the two is
  // painted first.
  const at = onScreen(center)
  // Scales with k, so the bodies keep their proportion to the orbit as the picture grows: 34
  // pixels at a k of 285 become about 67 at 560.
  const r = (size * ORBIT.moon * k) / ORBIT.k
  const shadow = {
    cam,
    center,
    radius: r / k,
    earth: [0, 0, 0],
    umbra: UMBRA,
    penumbra: PENUMBRA,
    sun: SUN_DIR,
  } as const
  // Built once and placed either before or after the earth. Later elements cover earlier ones, so
  // a moon with a negative z passes behind the earth. A shadowCone above 0 already turns on the
  // shading of the moon, while the cone itself fades in.
  const moon = (
    <Sphere
      frame={frame}
      {...{ x: at.x, y: at.y, r, light }}
      kind="moon"
      // The same face always looks to the earth.
      spin={theta + Math.PI}
      shadow={shadowCone ? shadow : undefined}
      glow
    />
  )
  // The lines come first, so the bodies cover them. The cone is a flat shape in the plane of z = 0
  // and is meant to be seen from the side. The moon in the window is lit by theta alone and does
  // not depend on the camera.
  return (
    <div style={{ ...FILL, opacity }}>
      <Svg>
        <polygon
          points={points(Array.from({ length: 120 }, (_, i) => orbitPos((i / 60) * Math.PI, 1, incline)))}
          fill="none"
          stroke="rgba(190,205,255,.42)"
          strokeWidth={2.5}
          strokeDasharray="10 9"
        />
        <polygon
          points={points([
            [0, 0.19, 0],
            [-1.5, UMBRA, 0],
            [-1.5, -UMBRA, 0],
            [0, -0.19, 0],
          ])}
          fill="rgba(140,40,30,.28)"
          stroke="rgba(200,85,58,.7)"
          strokeWidth={2}
          strokeDasharray="8 8"
          opacity={shadowCone}
        />
        <line
          {...{ x1: cx, y1: cy, x2: at.x, y2: at.y }}
          stroke={NORTH}
          strokeWidth={2}
          strokeDasharray="4 8"
          opacity={0.55 * pip}
        />
      </Svg>
      {at.z < 0 && moon}
      <Sphere
        frame={frame}
        x={cx}
        y={cy}
        r={(size * ORBIT.earth * k) / ORBIT.k}
        kind="earth"
        light={light}
        spin={frame * 0.01}
        glow
      />
      {at.z >= 0 && moon}
      {labels.map(({ angle, text, opacity }) => {
        // Beside the orbit a label begins or ends where the moon leaves room for it.
        const side = Math.round(Math.cos(angle))
        // The rounded cosine is 1 on the sun's side, -1 opposite and 0 at the quarters. Labels at
        // the sides thus grow away from the orbit, and those above and below are centred and stand
        // a little farther out.
        const anchor = side ? (side > 0 ? "start" : "end") : "middle"
        const { x, y } = onScreen(orbitPos(angle, side ? 1.21 : 1.32, incline))
        return <Tag key={angle} {...{ fonts, x, y, text, opacity, anchor }} color={SUN} size={36} />
      })}
      {pip > 0 && (
        <div style={{ ...FILL, opacity: pip }}>
          <div
            style={{ ...panel(NORTH), left: PIP.x - 205, top: PIP.y - 225, width: 410, height: 470, borderRadius: 28 }}
          />
          <Sphere frame={frame} {...PIP} kind="moon" light={viewLight(theta)} />
          <Line
            props={props}
            text={say(props, "pipLabel")}
            size={32}
            maxW={370}
            color={NORTH}
            style={{ left: PIP.x - 205, width: 410, top: PIP.y + 172, textAlign: "center" }}
          />
        </div>
      )}
    </div>
  )
}

function Phases(props: SceneInput) {
  const { t, dur, start } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 3)
  const s2 = start(2, s1 + 3.4)
  const [quarter, last] = [Math.PI / 2, 1.5 * Math.PI]
  // The three stretches meet at 0 and at a quarter turn, so the moon does not jump between
  // sentences. The first lap runs from -2π up to 0 and not from 0 to 2π, because the later labels
  // appear once theta nears their angle and would otherwise show during that lap.
  const theta =
    t < s1
      ? // Once around, from new moon to new moon.
        mix(-2 * Math.PI, 0, span(t, 0.3, s1 - 0.2, sm))
      : t < s2
        ? mix(0, quarter, span(t, s1 + 0.9, s2 - 0.3))
        : mix(quarter, last, span(t, s2 + 0.1, dur - 0.9))
  // The camera drifts for the whole part and ends at an az of 6 and a height of 60, the values
  // from which Eclipse begins.
  const q = span(t, 0, dur, sm)
  const az = mix(-6, 6, q)
  /** A phase is named as the moon comes to its place. */
  const arrived = (angle: number) => out3((theta - angle + 0.35) / 0.3)
  // The new moon is named by the clock, since the moon is already back in place when the second
  // sentence starts. The others follow theta: they begin to show 0.35 radians before their place,
  // are complete at 0.05 before it, and stay.
  const labels = [
    { angle: 0, text: say(props, "phaseNew"), opacity: span(t, s1 + 0.1, s1 + 0.6, out3) },
    { angle: quarter, text: say(props, "phaseFirst"), opacity: arrived(quarter) },
    { angle: Math.PI, text: say(props, "phaseFull"), opacity: arrived(Math.PI) },
    { angle: last, text: say(props, "phaseLast"), opacity: arrived(last) },
  ]
  const title = say(props, "phasesTitle")
  return (
    <Stage input={props}>
      <Stars frame={props.frame} dx={az * 6} />
      <SunLight frame={props.frame} rayTo={ORBIT.cx + 420} />
      <OrbitView
        {...{ props, theta, az, labels }}
        el={mix(78, 60, q)}
        size={ORBIT_SIZE}
        pip={span(t, 0, 0.6)}
        opacity={span(t, -0.3, 0.3)}
      />
      <Title
        fonts={props.fonts}
        text={title}
        size={fit(title, 56, 1150, 3)}
        x={110}
        y={70}
        opacity={span(t, s0 - 0.2, s0 + 0.6)}
      />
    </Stage>
  )
}

// The earth's shadow

function Eclipse(props: SceneInput) {
  const { t, start, at } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 2.4)
  const s2 = start(2, s1 + 5.5)
  // Takes the view from above the orbit to a place beside the shadow. Position, scale, height and
  // the window in the corner all follow this value, so they move as one.
  const side = span(t, 0.2, s0 + 1.8)
  // The picture has the whole frame until the cards need room.
  const aside = span(t, s2 - 1, s2 - 0.1, sm)
  // The target itself moves later, when the cards need room. Mixing towards it below gives one
  // smooth path, also if the two movements should overlap.
  const beside = { cx: mix(1260, 1220, aside), cy: mix(575, 450, aside), k: mix(640, 560, aside) }
  const cx = mix(ORBIT.cx, beside.cx, side)
  const cy = mix(ORBIT.cy, beside.cy, side)
  const k = mix(ORBIT.k, beside.k, side)
  const shadowCone = span(t, s0 + 0.8, s0 + 1.8)
  const cardIn = (from: number) => span(t, from - 0.2, from + 0.6, out3)
  // The eclipse card waits for its word to be spoken. The max with s2 keeps it back when the word
  // is already found in an earlier sentence.
  const [phaseIn, eclipseIn] = [cardIn(s2), cardIn(Math.max(s2, at(say(props, "cardEclipse"), s2)))]
  const title = say(props, "eclipseTitle")
  const { fonts, frame } = props
  // At an incline of 24 the full moon stands about 0.4 above the axis, more than the penumbra and
  // its own radius together, 0.26 + 0.119, so it misses the shadow. Incline and theta finish
  // together at s1 + 3.2; the moon is then 0.02 off the axis and reaches 0.139 with its rim, just
  // within the umbra of 0.14. Changing these numbers can leave a bright rim.
  return (
    <Stage input={props}>
      <Stars frame={frame} />
      <SunLight frame={frame} rayTo={cx - 120} />
      <OrbitView
        {...{ props, cx, cy, k, shadowCone }}
        theta={Math.PI + mix(-0.18, 0.02, span(t, 0, s1 + 3.2, sm))}
        el={mix(60, 6, side)}
        az={mix(6, 0, side)}
        incline={mix(24, 0, span(t, s1 + 0.4, s1 + 3.2))}
        pip={1 - side}
        size={mix(ORBIT_SIZE, 1, side)}
      />
      <Tag
        fonts={fonts}
        x={cx - k - 110}
        y={cy - 190}
        text={say(props, "eclipseMiss")}
        color={MUTED}
        size={32}
        anchor="end"
        opacity={span(t, s0 + 1.8, s0 + 2.4) * (1 - span(t, s1 + 1.6, s1 + 2.2))}
      />
      <Tag
        fonts={fonts}
        x={cx - k}
        y={cy - 130}
        text={say(props, "eclipseLine")}
        color={SHADOW}
        size={40}
        opacity={span(t, s1 + 2.6, s1 + 3.6)}
      />
      <Tag
        fonts={fonts}
        x={cx - k / 2}
        y={cy + 140}
        text={say(props, "earthShadow")}
        color={SHADOW}
        size={32}
        opacity={shadowCone * (1 - phaseIn)}
      />
      <Title
        fonts={fonts}
        text={title}
        size={fit(title, 60, 1150, 3)}
        x={110}
        y={70}
        opacity={span(t, s0 - 0.2, s0 + 0.6)}
      />
      <Compared props={props} x={230} color={SUN} head="cardPhase" line="cardPhaseLine" p={phaseIn} />
      <Compared props={props} x={990} color={SHADOW} head="cardEclipse" line="cardEclipseLine" p={eclipseIn} />
      <Sphere
        frame={frame}
        x={340}
        y={760}
        r={70}
        kind="moon"
        light={viewLight(elongationOfAge(7.4))}
        opacity={phaseIn}
      />
      <RedMoon x={1100} y={760} r={70} opacity={eclipseIn} />
    </Stage>
  )
}

type ComparedProps = {
  props: SceneInput
  x: number
  color: string
  head: "cardPhase" | "cardEclipse"
  line: "cardPhaseLine" | "cardEclipseLine"
  p: number
}

function Compared({ props, x, color, head, line, p }: ComparedProps) {
  // The card rises by 40 pixels as it fades in. Its picture is not part of it: Eclipse draws that
  // at x + 110 and y 760, the middle of the card's final height, so both have to be moved
  // together.
  const place = { left: x, top: 650 + 40 * (1 - p), width: 700, height: 220, borderRadius: 28, opacity: p }
  const lineStyle = { left: 230, top: 126, fontWeight: 600 }
  return (
    <div style={{ ...panel(color), ...place }}>
      <Line props={props} text={say(props, head)} size={56} maxW={440} color={color} style={{ left: 230, top: 40 }} />
      <Line props={props} text={say(props, line)} size={34} maxW={440} color={TEXT} style={lineStyle} />
    </div>
  )
}

// North and south

const EARTH = { x: 470, y: 560, r: 290 }
/**
 * Shares the earth's height, so the two observers at 38 and -38 degrees look at it along mirrored
 * lines.
 */
const FAR_MOON = { x: 990, y: 560, r: 52 }
/** At first quarter the sun stands beside the line from the earth to the moon: here, behind the viewer. */
const FROM_VIEWER: V3 = [0, 0.2, 1]

function Hemis(props: SceneInput) {
  const { t, dur, start } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 2.8)
  const north = span(t, s0 + 0.2, s0 + 0.9, out3)
  // The southern view appears with the same moon as the northern one. It starts to turn 0.4
  // seconds after its panel begins to show, so the half turn can be watched and explains the
  // swapped side.
  const south = span(t, s1 + 0.2, s1 + 0.9, out3)
  const { fonts, frame } = props
  const title = say(props, "hemisTitle")
  return (
    <Stage input={props}>
      <Stars frame={frame} dx={-30 * span(t, 0, dur, sm)} />
      <Sphere frame={frame} {...EARTH} kind="earth" light={FROM_VIEWER} spin={1.2} glow />
      <Svg>
        <line
          x1={EARTH.x - EARTH.r - 30}
          x2={EARTH.x + EARTH.r + 30}
          y1={EARTH.y}
          y2={EARTH.y}
          stroke="rgba(230,240,255,.5)"
          strokeWidth={2}
          strokeDasharray="8 8"
        />
        <Observer latitude={38} color={NORTH} opacity={north} />
        <Observer latitude={-38} color={SOUTH} opacity={south} />
      </Svg>
      <Tag fonts={fonts} x={270} y={530} text={say(props, "equator")} color={MUTED} size={28} />
      <Sphere frame={frame} {...FAR_MOON} kind="moon" light={FROM_VIEWER} glow />
      <Tag fonts={fonts} x={FAR_MOON.x} y={652} text={say(props, "moonLabel")} color={MUTED} size={28} />
      <View props={props} y={290} color={NORTH} head="northHead" line="northLine" opacity={north} />
      <View
        props={props}
        y={690}
        color={SOUTH}
        head="southHead"
        line="southLine"
        opacity={south}
        rotate={180 * span(t, s1 + 0.6, s1 + 2.4)}
      />
      <Title
        fonts={fonts}
        text={title}
        size={fit(title, 56, 1000, 3)}
        x={110}
        y={60}
        opacity={span(t, s0 - 0.2, s0 + 0.6)}
      />
    </Stage>
  )
}

/** Stands on the earth's rim and looks to the moon. */
function Observer({ latitude, color, opacity }: { latitude: number; color: string; opacity: number }) {
  const [cos, sin] = [Math.cos(latitude * DEG), Math.sin(latitude * DEG)]
  // Gives a point at some height above the ground, straight out from the earth's centre. Screen y
  // runs downwards, hence the minus; a negative latitude puts the figure on the lower half with
  // its head down.
  const up = (height: number) => [EARTH.x + (EARTH.r + height) * cos, EARTH.y - (EARTH.r + height) * sin]
  // Feet, neck and the middle of the head. For a latitude of 38 the feet stand at about x 699 and
  // y 381.
  const [[x1, y1], [x2, y2], [x, y]] = [up(0), up(52), up(72)]
  return (
    <g stroke={color} opacity={opacity}>
      <line x1={x} y1={y} x2={FAR_MOON.x} y2={FAR_MOON.y} strokeWidth={2} strokeDasharray="6 8" opacity={0.8} />
      <line {...{ x1, y1, x2, y2 }} strokeWidth={8} strokeLinecap="round" />
      <circle cx={x} cy={y} r={18} fill={color} />
    </g>
  )
}

type ViewProps = {
  props: SceneInput
  y: number
  color: string
  head: "northHead" | "southHead"
  line: "northLine" | "southLine"
  opacity: number
  rotate?: number
}

/** What one of them sees. */
function View({ props, y, color, head, line, opacity, rotate }: ViewProps) {
  // Unlike a Line, these words may wrap. The box is centred on y, as the panel and the moon are,
  // so one or two lines stay balanced beside the picture.
  const words: CSSProperties = {
    position: "absolute",
    left: 1455,
    top: y - 150,
    width: 400,
    height: 300,
    display: "flex",
    flexDirection: "column",
    justifyContent: "center",
    gap: 14,
    fontFamily: props.fonts.text,
    lineHeight: 1.25,
    textWrap: "balance",
  }
  // An elongation of a quarter turn puts the light exactly at the right, so a rotate of 180 leaves
  // the left half bright.
  return (
    <div style={{ ...FILL, opacity }}>
      <div style={{ ...panel(color), left: 1150, top: y - 170, width: 720, height: 340, borderRadius: 30 }} />
      <Sphere frame={props.frame} x={1305} y={y} r={125} kind="moon" light={viewLight(Math.PI / 2)} rotate={rotate} />
      <div style={words}>
        <div style={{ fontSize: 48, fontWeight: 800, color }}>{say(props, head)}</div>
        <div style={{ fontSize: 36, fontWeight: 600, color: MUTED }}>{say(props, line)}</div>
      </div>
    </div>
  )
}

// The rule, and a question

type DuskProps = { props: SceneInput; t: number; dur: number; children: ReactNode }

/** The western sky after sunset. */
function Dusk({ props, t, dur, children }: DuskProps) {
  const push = span(t, 0, dur, sm)
  // The push ends at 1290, 585 and 128. Answer sets its ring at this place with numbers of its
  // own, which have to follow a change here.
  const moon = { x: mix(1320, 1290, push), y: mix(600, 585, push), r: mix(118, 128, push) }
  return (
    <Stage input={props}>
      <Stars frame={props.frame} dx={-30 * push} />
      <Evening frame={props.frame} tint={0.9} {...moon} />
      <Hills />
      <Tag fonts={props.fonts} x={1700} y={960} text={say(props, "west")} color={MUTED} size={30} />
      {children}
    </Stage>
  )
}

/**
 * The order is a contract: RuleLine takes the texts by position, as right, waxing, left and
 * waning.
 */
const RULE = ["ruleRight", "ruleWaxing", "ruleLeft", "ruleWaning"] as const

/**
 * Measures the whole line with its dot, so both halves share one size and Rule and Answer show it
 * equally large. The default texts come to about 1359 pixels at 104 and are not shrunk.
 */
const ruleSize = (props: SceneInput) => fit([...RULE.map(key => say(props, key)), "·"].join(""), 104, 1500, 6)

/** `p` tells for each half how far it has come. */
function RuleLine({ props, opacity = 1, p = [1, 1] }: { props: SceneInput; opacity?: number; p?: [number, number] }) {
  const [right, waxing, left, waning] = RULE.map(key => say(props, key))
  // A relative shift and the opacity leave the layout alone, so the first half does not move when
  // the second one appears.
  const half = (k: number): CSSProperties => ({ position: "relative", top: 30 * (1 - k), opacity: k })
  return (
    <div
      style={{
        position: "absolute",
        left: 150,
        top: 210,
        whiteSpace: "nowrap",
        fontFamily: props.fonts.text,
        fontSize: ruleSize(props),
        fontWeight: 900,
        lineHeight: 1.25,
        letterSpacing: 6,
        color: TEXT,
        opacity,
      }}
    >
      <span style={half(p[0])}>
        <span style={{ color: SUN }}>{right}</span>
        {waxing}
      </span>
      <span style={half(p[1])}>
        <span style={{ color: MUTED, margin: "0 28px" }}>·</span>
        <span style={{ color: SUN }}>{left}</span>
        {waning}
      </span>
    </div>
  )
}

function Rule(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 3.2)
  // Each half appears as its own words are spoken. If the recording has no match for a text, that
  // half comes at 0.6 seconds after the start of the sentence.
  const halfIn = (key: "ruleRight" | "ruleLeft") => {
    const from = at(say(props, key), s0 + 0.6)
    return span(t, from, from + 0.7, out3)
  }
  return (
    <Dusk {...{ props, t, dur }}>
      <Tag
        fonts={props.fonts}
        x={150}
        y={150}
        anchor="start"
        text={say(props, "ruleHemi")}
        color={NORTH}
        opacity={span(t, s0 - 0.2, s0 + 0.4)}
      />
      <RuleLine props={props} p={[halfIn("ruleRight"), halfIn("ruleLeft")]} />
      <Line
        props={props}
        text={say(props, "ruleQuestion")}
        size={64}
        maxW={1000}
        color={TEXT}
        style={{ left: 150, top: 430, opacity: span(t, s1, s1 + 0.7, out3) }}
      />
    </Dusk>
  )
}

function Answer(props: SceneInput) {
  const { t, dur, start } = cues(props)
  const s0 = start(0, 0.3)
  // Drives one pulse around the moon: the radius grows from 168 to 228 as the line fades from 0.9
  // to nothing.
  const ring = span(t, s0, s0 + 1.4, out3)
  const p = span(t, s0 - 0.1, s0 + 0.5, out3)
  return (
    // The sky goes on from where the question has left it.
    <Dusk props={props} t={t + 3} dur={dur + 3}>
      <RuleLine props={props} opacity={0.35} />
      <Svg>
        <circle
          cx={1290}
          cy={585}
          r={168 + 60 * ring}
          fill="none"
          stroke={SUN}
          strokeWidth={4}
          opacity={0.9 * (1 - ring)}
        />
      </Svg>
      <Line
        props={props}
        text={say(props, "answer")}
        size={132}
        maxW={1000}
        color={SUN}
        style={{ left: 150, top: 420, opacity: p, transform: `scale(${mix(0.85, 1, p)})`, transformOrigin: "0 50%" }}
      />
    </Dusk>
  )
}

// The end

function Recap(props: SceneInput) {
  const { t, start } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 2.6)
  const s2 = start(2, s1 + 2.2)
  // The third card stays for 2.4 seconds after its sentence begins; then the second-long change to
  // the evening follows.
  const end = span(t, s2 + 2.4, s2 + 3.4)
  const cardIn = (at: number) => span(t, at - 0.2, at + 0.5, out3)
  // Swings between 0 and 180 degrees in about 4.5 seconds, and sm lets it rest a little at both
  // ends. The max holds it at 90 until the third sentence starts.
  const swing = 180 * sm(0.5 + 0.5 * Math.sin(1.4 * Math.max(0, t - s2)))
  // The cards are gone before the evening comes.
  const [cards, evening] = [1 - clamp(2 * end), clamp(2 * end - 1)]
  const { fonts, frame } = props
  const heads = [say(props, "recapPhase"), say(props, "recapEclipse"), say(props, "recapHemis")]
  // The three captions take the size of the one that needs the most shrinking, so they look alike
  // side by side.
  const size = Math.min(...heads.map(head => fit(head, 42, 520)))
  const [endTitle, endLine] = [say(props, "endTitle"), say(props, "endLine")]
  // At the middle of the change both layers are at 0, and just the stars are seen. The first
  // moon's light turns by 1.6 radians a second, a full round of phases in about 3.9 seconds. The
  // pictures come after the cards, because the panels would otherwise cover them.
  return (
    <Stage input={props}>
      <Stars frame={frame} />
      <div style={{ ...FILL, opacity: cards }}>
        <Card {...{ props, size }} x={340} color={SUN} head={heads[0]} p={cardIn(0.2)} />
        <Card {...{ props, size }} x={960} color={SHADOW} head={heads[1]} p={cardIn(s1)} />
        <Card {...{ props, size }} x={1580} color={NORTH} head={heads[2]} p={cardIn(s2)} />
        <Sphere
          frame={frame}
          x={340}
          y={460}
          r={150}
          kind="moon"
          light={viewLight(1 + 1.6 * t)}
          opacity={cardIn(0.2)}
        />
        <RedMoon x={960} y={460} r={150} opacity={cardIn(s1)} />
        <Sphere
          frame={frame}
          x={1580}
          y={460}
          r={150}
          kind="moon"
          light={viewLight(Math.PI / 2)}
          rotate={swing}
          opacity={cardIn(s2)}
        />
        <Title fonts={fonts} text={say(props, "recapTitle")} size={60} y={90} />
      </div>
      <div style={{ ...FILL, opacity: evening }}>
        <Evening frame={frame} tint={0.6} x={960} y={430} r={170} />
        <Hills />
        <Title fonts={fonts} text={endTitle} size={fit(endTitle, 72, 1700, 3)} y={700} />
        <Title fonts={fonts} text={endLine} size={fit(endLine, 42, 1700, 3)} y={800} color={TEXT} weight={600} />
      </div>
    </Stage>
  )
}

type CardProps = { props: SceneInput; x: number; color: string; head: string; size: number; p: number }

function Card({ props, x, color, head, size, p }: CardProps) {
  // X is the middle of a card that is 560 wide. An empty frame shows at 0.25 from the start and
  // becomes full with p.
  const place = { left: x - 280, top: 230, width: 560, height: 560, borderRadius: 34, opacity: mix(0.25, 1, p) }
  // The caption rises by 40 pixels as it fades in, while the frame stays still.
  const text: CSSProperties = { left: x - 280, width: 560, top: 690 + 40 * (1 - p), textAlign: "center", opacity: p }
  return (
    <>
      {/* The frames wait for their pictures, so that the first does not stand alone. */}
      <div style={{ ...panel(color), ...place }} />
      <Line {...{ props, size, color }} text={head} maxW={520} style={text} />
    </>
  )
}

/**
 * Hook has no entry: it is what MoonPhases falls back to, for "hook" as well as for a part that is
 * missing or not listed. A new part needs its entry here and its name in meta.
 */
const PARTS: Record<string, SceneComponent> = {
  reflect: Reflected,
  phases: Phases,
  eclipse: Eclipse,
  hemis: Hemis,
  rule: Rule,
  answer: Answer,
  recap: Recap,
}

export default function MoonPhases(props: SceneInput) {
  const Part = PARTS[String(props.params.part)] ?? Hook
  // Rendered as a component and not called as a function, so the hooks of a part belong to that
  // part. The parts use different numbers of them, and a direct call would break React's fixed
  // hook order when the part changes.
  return <Part {...props} />
}
