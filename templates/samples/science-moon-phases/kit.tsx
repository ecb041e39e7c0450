import { clamp, noise3d, type SceneInput, seeded, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// The stage and its colours

export const W = 1920
export const H = 1080

export const BG = "#060a17"
export const TEXT = "#eef2fb"
export const MUTED = "#93a0ba"
export const SUN = "#ffc94d"
export const NORTH = "#5fd3ff"
export const SOUTH = "#ff9a4d"
export const SHADOW = "#c8553a"

export const PANEL = "rgba(8,13,30,.86)"
export const DEG = Math.PI / 180

// Time

export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const mix = (a: number, b: number, p: number) => a + (b - a) * p

export function io3(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** How far `t` has come from second `a` to second `b`. */
export const span = (t: number, a: number, b: number, ease = io3) => ease((t - a) / Math.max(0.001, b - a))

/** From the start of a sentence's recording to its first sound. */
export const VOICE_LEAD = 0.04

/** The part's clock, and the moments at which its sentences and words are voiced. */
export function cues(props: SceneInput) {
  const { t, seconds, cue } = useScene(props)
  return {
    t,
    dur: seconds,
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? sentence.start + VOICE_LEAD) : fallback
    },
    /** A text of the screen may begin with a capital that the sentence has not. */
    at: (phrase: string, fallback: number) => cue(phrase) ?? cue(phrase.toLowerCase()) ?? fallback,
  }
}

export function txt({ params }: SceneInput, key: string, fallback: string): string {
  const value = params[key]
  return typeof value === "string" && value ? value : fallback
}

// Space: X points to the sun, Y to the north. The earth is the origin, and the moon's orbit has a radius of 1.

export type V3 = readonly [x: number, y: number, z: number]

export const dot = (a: V3, b: V3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const sub = (a: V3, b: V3): V3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
export const cross = (a: V3, b: V3): V3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]

export function norm(v: V3): V3 {
  const length = Math.hypot(...v) || 1
  return [v[0] / length, v[1] / length, v[2] / length]
}

export const SUN_DIR: V3 = [1, 0, 0]

/** Right and up on the screen, and from the scene towards the viewer. */
export type Cam = { R: V3; U: V3; D: V3 }

/** Turned by `az` about the vertical axis and seen from the height `el`, both in degrees. */
export function camera(az: number, el: number): Cam {
  const a = az * DEG
  // Straight from above, the right of the screen would be undefined.
  const e = Math.min(89.5, el) * DEG
  const D: V3 = [Math.cos(e) * Math.sin(a), Math.sin(e), Math.cos(e) * Math.cos(a)]
  const R = norm(cross([0, 1, 0], D))
  return { R, U: cross(D, R), D }
}

/** A world point on the screen, without perspective; `z` is larger nearer to the viewer. */
export const project = (p: V3, cam: Cam, cx: number, cy: number, k: number) => ({
  x: cx + k * dot(p, cam.R),
  y: cy - k * dot(p, cam.U),
  z: dot(p, cam.D),
})

export const toCam = (v: V3, cam: Cam): V3 => [dot(v, cam.R), dot(v, cam.U), dot(v, cam.D)]

/** At 0 it is new moon, at half a turn full moon. Inclined, the full moon stands above the earth's shadow. */
export function orbitPos(theta: number, radius: number, incline = 0): V3 {
  const x = radius * Math.cos(theta)
  return [x, -Math.sin(incline * DEG) * x, -radius * Math.sin(theta)]
}

/** Days from one new moon to the next. */
export const SYNODIC = 29.53

/** The angle between sun and moon, by the moon's age in days. */
export const elongationOfAge = (age: number) => (2 * Math.PI * age) / SYNODIC

/** Where the moon's light comes from for a viewer in the north of the earth. */
export const viewLight = (elongation: number): V3 => [Math.sin(elongation), 0, -Math.cos(elongation)]

// Moon and earth, pixel by pixel

const MARIA = /* @__PURE__ */ noise3d(5310)
const CRATER = /* @__PURE__ */ noise3d(2207)
const LAND = /* @__PURE__ */ noise3d(4403)
const LAND2 = /* @__PURE__ */ noise3d(911)
const CLOUD = /* @__PURE__ */ noise3d(77)

/** Tells where the earth's shadow falls on a sphere. Lengths in world units. */
export type Shadow = {
  cam: Cam
  center: V3
  radius: number
  earth: V3
  umbra: number
  penumbra: number
  sun: V3
}

export type SphereProps = {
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
  shadow?: Shadow
  /** At 1 the night side is not seen at all, as in the glow of an evening sky. */
  air?: number
  opacity?: number
  glow?: boolean
}

const HALO = {
  moon: "rgba(255,240,210,.16) 40%",
  earth: "rgba(120,180,255,.22) 45%",
  /** The night side is a little lighter than the evening sky, as far as the moon's edge. */
  evening: "rgba(190,205,255,.14) 43.8%, rgba(255,240,210,.07) 44.4%",
}

export function Sphere(props: SphereProps) {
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
  const halo = `radial-gradient(circle, ${HALO[air === 1 ? "evening" : kind]}, transparent 70%)`
  return (
    <>
      {glow && <div style={{ ...square(3.2 * r), borderRadius: "50%", background: halo }} />}
      <canvas ref={useCanvas(frame, ctx => drawSphere(ctx, props))} width={size} height={size} style={square(size)} />
    </>
  )
}

const canvasSize = (r: number) => Math.ceil(2 * r) + 8

function drawSphere(ctx: CanvasRenderingContext2D, props: SphereProps) {
  const { r, light, kind, spin, rotate, air, shadow } = props
  const draw = () => litSphere(ctx, props)
  ctx.putImageData(shadow ? draw() : kept([kind, r, spin, rotate, air, ...light].join(), draw), 0, 0)
}

const lately = new Map<string, unknown>()

/** Pixels cost time, and most spheres stand still or only change their light: what was drawn last is kept. */
function kept<T>(key: string, make: () => T): T {
  const value = lately.has(key) ? (lately.get(key) as T) : make()
  lately.delete(key)
  lately.set(key, value)
  const [oldest] = lately.keys()
  if (lately.size > 12) lately.delete(oldest)
  return value
}

function litSphere(ctx: CanvasRenderingContext2D, props: SphereProps): ImageData {
  const { r, light, kind, shadow, air = 0 } = props
  const size = canvasSize(r)
  const image = ctx.createImageData(size, size)
  const { data } = image
  const surface = surfaceOf(props)
  const [sunX, sunY, sunZ] = norm(light)
  const isMoon = kind === "moon"
  eachPixel(props, (i, u, v, w, edge) => {
    const facing = u * sunX + v * sunY + w * sunZ
    const lit = isMoon ? moonlight(facing) : daylight(facing)
    // Light from the earth keeps the moon's night faintly visible. The earth is darker towards its rim.
    const bright = isMoon ? Math.max(lit, 0.055 * (1 - lit)) : Math.max(lit, 0.09) * (0.72 + 0.28 * w)
    const isBlue = isMoon && lit < 0.02
    const at = 4 * i
    data[at] = surface[3 * i] * bright * (isBlue ? 0.9 : 1)
    data[at + 1] = surface[3 * i + 1] * bright * (isBlue ? 0.95 : 1)
    data[at + 2] = surface[3 * i + 2] * bright * (isBlue ? 1.25 : 1)
    data[at + 3] = 255 * edge * (air ? mix(1, clamp(lit / 0.3), air) : 1)
    if (shadow && lit > 0) darken(data, at, [u, v, w], shadow)
  })
  return image
}

type Pixel = [red: number, green: number, blue: number]

/** Calls `draw` for every pixel of the disc, with the direction that the sphere's surface has there. */
function eachPixel(
  { r, rotate = 0 }: SphereProps,
  draw: (i: number, u: number, v: number, w: number, edge: number) => void,
) {
  const size = canvasSize(r)
  const [cos, sin] = [Math.cos(rotate * DEG), Math.sin(rotate * DEG)]
  for (let i = 0; i < size * size; i++) {
    const sx = ((i % size) + 0.5 - size / 2) / r
    const sy = (size / 2 - Math.floor(i / size) - 0.5) / r
    const edge = clamp((1 - Math.sqrt(sx * sx + sy * sy)) * r + 0.7)
    if (edge <= 0) continue
    const u = sx * cos + sy * sin
    const v = sy * cos - sx * sin
    draw(i, u, v, Math.sqrt(Math.max(0, 1 - u * u - v * v)), edge)
  }
}

/** The colours of each pixel in full light. */
function surfaceOf(props: SphereProps): Float32Array {
  const { r, kind, spin = 0, rotate = 0 } = props
  return kept(["surface", kind, r, spin, rotate].join(), () => {
    const colours = new Float32Array(3 * canvasSize(r) ** 2)
    const [cos, sin] = [Math.cos(spin), Math.sin(spin)]
    const colourAt = kind === "moon" ? moonGround : earthGround
    eachPixel(props, (i, u, v, w) => colours.set(colourAt(u * cos + w * sin, v, w * cos - u * sin), 3 * i))
    return colours
  })
}

function moonGround(x: number, y: number, z: number): Pixel {
  const plain = MARIA(1.9 * x, 1.9 * y, 1.9 * z) + 0.5 * MARIA(4.3 * x, 4.3 * y, 4.3 * z)
  const grain = CRATER(11 * x, 11 * y, 11 * z)
  const albedo = (plain > 0.18 ? 0.7 : 0.96) - (grain > 0 ? 0.07 : 0.04) * grain
  return [244 * albedo, 236 * albedo, 214 * albedo]
}

function earthGround(x: number, y: number, z: number): Pixel {
  const land = LAND(1.6 * x, 1.6 * y, 1.6 * z) + 0.45 * LAND2(4 * x, 4 * y, 4 * z)
  const cloud = CLOUD(1.6 * x, 6.5 * y, 1.6 * z) + 0.5 * CLOUD(5 * x, 12 * y, 5 * z)
  const cover = cloud > 0.38 ? 0.55 * sm((cloud - 0.38) / 0.4) : 0
  const [red, green, blue] = underClouds(land, Math.abs(y))
  return [mix(red, 236, cover), mix(green, 236, cover), mix(blue, 236, cover)]
}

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

const daylight = (facing: number) => (facing > 0 ? (0.22 + 0.85 * facing ** 0.7) * sm((facing + 0.04) / 0.14) : 0)

/** A point is in shadow when its ray to the sun passes close to the earth's centre. */
function darken(data: Uint8ClampedArray, at: number, [u, v, w]: V3, shadow: Shadow): void {
  const { cam, center, radius, earth, umbra, penumbra, sun } = shadow
  const along = (i: 0 | 1 | 2) => center[i] + radius * (u * cam.R[i] + v * cam.U[i] + w * cam.D[i])
  const toEarth = sub(earth, [along(0), along(1), along(2)])
  const ahead = dot(toEarth, sun)
  if (ahead <= 0) return
  const beside = Math.hypot(toEarth[0] - ahead * sun[0], toEarth[1] - ahead * sun[1], toEarth[2] - ahead * sun[2])
  const outside = sm((beside - umbra) / (penumbra - umbra))
  const half = mix(0.55, 1, sm((beside - 0.92 * penumbra) / (0.08 * penumbra + 0.001)))
  // The earth's air bends a little red light into its shadow.
  data[at] = mix(0.5 * data[at] + 18, data[at] * half, outside)
  data[at + 1] = mix(0.17 * data[at + 1] + 4, data[at + 1] * half, outside)
  data[at + 2] = mix(0.1 * data[at + 2] + 2, data[at + 2] * half, outside)
}

// Backgrounds

export const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** A picture of 1920 × 1080, scaled into a frame of any size. */
export function intoFrame({ width, height }: SceneInput): CSSProperties {
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/** The root of every part. */
export function Stage({ input, children }: { input: SceneInput; children: ReactNode }) {
  return (
    <div style={{ position: "absolute", inset: 0, background: BG }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>{children}</div>
    </div>
  )
}

type StarsProps = { frame: number; count?: number; seed?: number; dx?: number; dy?: number; depth?: number }

/** The larger stars seem nearer: they move more with `dx` and `dy`. */
export function Stars({ frame, count = 220, seed = 11, dx = 0, dy = 0, depth = 0.3 }: StarsProps) {
  const random = seeded(seed)
  return (
    <Svg>
      {Array.from({ length: count }, (_, i) => {
        const [x, y, s, phase] = [random() * (W + 400) - 200, random() * (H + 300) - 150, random(), random() * 6.283]
        const near = depth * (0.5 + s)
        const twinkle = 0.78 + 0.22 * Math.sin(frame * 0.045 * (1 + s) + phase)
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
export function SunLight({ frame, opacity = 1, rayTo = 260 }: { frame: number; opacity?: number; rayTo?: number }) {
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
export function Sky({ tint = 0, opacity = 1 }: { tint?: number; opacity?: number }) {
  const between = (from: V3, to: V3) => from.map((part, i) => Math.round(mix(part, to[i], tint))).join()
  const middle = `rgba(${between([30, 40, 86], [70, 52, 96])},.35) 55%`
  const low = `rgba(${between([60, 70, 110], [235, 128, 72])},.85)`
  return <div style={{ ...FILL, opacity, background: `linear-gradient(rgba(6,10,23,0), ${middle}, ${low})` }} />
}

export function Hills({ opacity = 1 }: { opacity?: number }) {
  const random = seeded(31)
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
export function textWidth(text: string, size: number, spacing = 0): number {
  return [...text].reduce((sum, character) => sum + size * advanceOf(character) + spacing, 0)
}

function advanceOf(character: string): number {
  if (/[\u2e80-\uffef\u2190-\u21ff]/.test(character)) return 1
  if (character === " ") return 0.3
  if (/[A-Z]/.test(character)) return 0.72
  return /[·.,:;'’!?|-]/.test(character) ? 0.32 : 0.6
}

/** The size at which a text keeps within `maxW`. */
export function fit(text: string, size: number, maxW: number, spacing = 0): number {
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

export function Title({
  fonts,
  text,
  size = 72,
  y = 120,
  opacity = 1,
  color = TEXT,
  weight = 800,
  x,
  maxW,
}: TitleProps) {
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

const SHIFT = { start: 0, middle: -50, end: -100 }

/** A label on one line; `y` is its middle. */
export function Tag({ fonts, x, y, text, color = TEXT, size = 34, opacity = 1, anchor = "middle" }: TagProps) {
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
