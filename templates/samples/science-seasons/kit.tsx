// What the film's scenes share beside the clock, params and texts of the mathematics films: the sky, the orbit, an earth
// that is lit point by point, and the formulas behind every figure on the screen.
import { clamp, noise3d, type SceneInput, seeded, useCanvas } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { FILL, fadeEdges, mix, Svg, sm } from "../math-circle-area/kit.tsx"

export const BG = "#070b16"
export const TEXT = "#eef2fb"
export const MUTED = "#8c97b0"
export const SUN = "#ffc94d"
export const WARM = "#ff8a3d"
export const COLD = "#6cb6ff"
export const RED = "#ff5a5f"

/** For readings: their digits stay in place while they count. */
export const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
export const DEG = Math.PI / 180

/** A fade from second a to second b. */
export const over = (t: number, a: number, b: number, ease = sm) => ease((t - a) / (b - a))

/** The deep blue that space takes on between the sun and the edge of the picture. */
const SKY = `radial-gradient(ellipse 75% 85% at 50% 42%, #1d3568 0%, #12224a 45%, ${BG} 100%)`

type SpaceProps = { input: SceneInput; fadeIn?: number; fadeOut?: number; zoom?: number; children: ReactNode }

/**
 * The root of every scene: a stage of 1920 × 1080, scaled into the frame. At a cut the picture gets darker, but never
 * black. It zooms from its upper edge.
 */
export function Space({ input, fadeIn = 0.15, fadeOut = 0.25, zoom = 1, children }: SpaceProps) {
  const [t, dur] = [input.frame / input.fps, input.durationInFrames / input.fps]
  const opacity = 0.6 + 0.4 * fadeEdges(t, dur, fadeIn, fadeOut)
  const fit = Math.min(input.width / 1920, input.height / 1080)
  const place = `translate(${(input.width - 1920 * fit) / 2}px, ${(input.height - 1080 * fit) / 2}px) scale(${fit})`
  const type = { color: TEXT, fontFamily: input.fonts.text }
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: BG, ...type }}>
      <div style={{ ...FILL, overflow: "hidden", transform: place, transformOrigin: "0 0", opacity, background: SKY }}>
        <div style={{ ...FILL, transform: `scale(${zoom})`, transformOrigin: "50% 2%" }}>{children}</div>
      </div>
    </div>
  )
}

// Directions. The orbit lies in the plane of x and z with the sun in the origin; y points to the north.

export type V3 = readonly [x: number, y: number, z: number]

export const dot = (a: V3, b: V3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const scaled = ([x, y, z]: V3, k: number): V3 => [k * x, k * y, k * z]
export const cross = (a: V3, b: V3): V3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]
export const norm = (v: V3): V3 => scaled(v, 1 / (Math.hypot(...v) || 1))

/** What is right, up and towards the viewer on the screen. */
export type Cam = { R: V3; U: V3; D: V3 }

/** A camera that looks at the sun from so many degrees above the orbit. */
export function lookFrom(elevation: number): Cam {
  const [sin, cos] = [Math.sin(elevation * DEG), Math.cos(elevation * DEG)]
  return { R: [1, 0, 0], U: [0, cos, -sin], D: [0, sin, cos] }
}

/** A view of the orbit: the sun's place on the screen, and pixels for one semi-major axis. */
export type OrbitView = { cam: Cam; x: number; y: number; k: number }

export const project = (p: V3, { cam, x, y, k }: OrbitView) => ({ x: x + k * dot(p, cam.R), y: y - k * dot(p, cam.U) })

/** From the sun to the earth: 0 is December, a quarter turn March, half a turn June. */
export const orbitDir = (theta: number): V3 => [Math.cos(theta), 0, -Math.sin(theta)]

/** Where the north pole points. In June it leans towards the sun. */
export const axisDir = (tilt: number): V3 => [Math.sin(tilt * DEG), Math.cos(tilt * DEG), 0]

/** Days count from 0 on 1 January. */
export const thetaOfDay = (day: number) => (2 * Math.PI * (day - 355)) / 365.25

/** The earth's place on its ellipse, which is nearest to the sun in early January. */
export function keplerPoint(theta: number, e = 0.0167): V3 {
  return scaled(orbitDir(theta), (1 - e * e) / (1 + e * Math.cos(theta - thetaOfDay(2.5))))
}

// The sun in the sky: angles in degrees

export const noonAltitude = (lat: number, decl: number) => 90 - Math.abs(lat - decl)

/** Hours from sunrise to sunset; the sun's edge and the air's bending make them a little longer. */
export function dayLength(lat: number, decl: number): number {
  const [phi, delta] = [lat * DEG, decl * DEG]
  const c = (Math.sin(-0.833 * DEG) - Math.sin(phi) * Math.sin(delta)) / (Math.cos(phi) * Math.cos(delta))
  return (2 * Math.acos(clamp(c, -1, 1))) / DEG / 15
}

export function declination(day: number, tilt = 23.44): number {
  const year = (2 * Math.PI) / 365.24
  const angle = year * (day + 10) + 2 * 0.0167 * Math.sin(year * (day - 2))
  return -Math.asin(Math.sin(tilt * DEG) * Math.cos(angle)) / DEG
}

/** How much stronger the sun shines for being nearer. */
export const distanceFactor = (day: number) => 1 + 0.0334 * Math.cos((2 * Math.PI * (day - 2)) / 365.25)

/** What reaches the top of the air on average over a day, in W/m². */
export function dailyInsolation(lat: number, day: number, tilt = 23.44): number {
  const [phi, delta] = [lat * DEG, declination(day, tilt) * DEG]
  const sunset = Math.acos(clamp(-Math.tan(phi) * Math.tan(delta), -1, 1))
  const height = sunset * Math.sin(phi) * Math.sin(delta) + Math.cos(phi) * Math.cos(delta) * Math.sin(sunset)
  return (1361 / Math.PI) * height * distanceFactor(day)
}

/** To the nearest five minutes. */
export function fmtHours(hours: number, hourUnit: string, minuteUnit: string): string {
  const minutes = 5 * Math.round(12 * hours)
  const rest = minutes % 60
  return `${Math.floor(minutes / 60)} ${hourUnit}${rest ? ` ${rest} ${minuteUnit}` : ""}`
}

// Texts

type Align = "start" | "middle" | "end"
type ReadingProps = {
  x: number
  y: number
  children: ReactNode
  size?: number
  color?: string
  opacity?: number
  anchor?: Align
  weight?: number
}

export function Reading({ x, y, children, size = 28, color = MUTED, anchor = "start", ...rest }: ReadingProps) {
  const { opacity, weight = 500 } = rest
  const type = { fontFamily: MONO, fontSize: size, fontWeight: weight }
  return (
    <text x={x} y={y} fill={color} opacity={opacity} textAnchor={anchor} style={{ ...type, whiteSpace: "pre" }}>
      {children}
    </text>
  )
}

type TagProps = {
  x: number
  y: number
  text: string
  color?: string
  bg?: string
  border?: string
  size?: number
  opacity?: number
  anchor?: Align
  mono?: boolean
}

export function Tag({ x, y, text, color = TEXT, bg = "rgba(14,20,36,.88)", size = 28, ...rest }: TagProps) {
  const { border = color, opacity = 1, anchor = "middle", mono } = rest
  const letters = [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? 0.62 : 1.02), 0)
  const width = (letters + 1.1) * size
  const left = x - { start: 0, middle: width / 2, end: width }[anchor]
  return (
    <g opacity={opacity}>
      <rect
        x={left}
        y={y - 1.05 * size}
        width={width}
        height={1.6 * size}
        rx={0.8 * size}
        fill={bg}
        stroke={border}
        strokeOpacity={0.55}
        strokeWidth={2}
      />
      <text
        x={left + width / 2}
        y={y + 0.1 * size}
        fontSize={size}
        fontWeight={700}
        fill={color}
        textAnchor="middle"
        style={mono ? { fontFamily: MONO } : undefined}
      >
        {text}
      </text>
    </g>
  )
}

// Lines

/** An arc round (cx, cy) from one angle to the other: 0 points right, and angles grow upwards. */
export function arcPath(cx: number, cy: number, r: number, from: number, to: number): string {
  const on = (angle: number) => `${cx + r * Math.cos(angle * DEG)} ${cy - r * Math.sin(angle * DEG)}`
  return `M${on(from)}A${r} ${r} 0 ${Math.abs(to - from) > 180 ? 1 : 0} ${to > from ? 0 : 1} ${on(to)}`
}

type LineProps = {
  from: { x: number; y: number }
  to: { x: number; y: number }
  color: string
  width?: number
  dash?: string
  opacity?: number
}

export const Line = ({ from, to, color, width = 3, dash, opacity }: LineProps) => (
  <line
    x1={from.x}
    y1={from.y}
    x2={to.x}
    y2={to.y}
    stroke={color}
    strokeWidth={width}
    strokeLinecap="round"
    strokeDasharray={dash}
    opacity={opacity}
  />
)

export function Grid({ opacity = 1, step = 60 }: { opacity?: number; step?: number }) {
  const lines = (length: number) => Array.from({ length: Math.ceil(length / step) + 1 }, (_, i) => i * step)
  return (
    <Svg style={{ opacity }}>
      <g stroke="rgba(140,170,230,.10)">
        {lines(1920).map(x => (
          <line key={x} x1={x} x2={x} y1={0} y2={1080} />
        ))}
        {lines(1080).map(y => (
          <line key={y} x1={0} x2={1920} y1={y} y2={y} />
        ))}
      </g>
    </Svg>
  )
}

type OrbitProps = { view: OrbitView; e?: number; color?: string; width?: number; dash?: string; opacity?: number }

export function OrbitPath({ view, e = 0, color = "rgba(200,215,255,.55)", width = 2.5, dash, opacity }: OrbitProps) {
  const points = Array.from({ length: 180 }, (_, i) => {
    const theta = (2 * Math.PI * i) / 180
    const { x, y } = project(e ? keplerPoint(theta, e) : orbitDir(theta), view)
    return `${x.toFixed(1)} ${y.toFixed(1)}`
  })
  const path = `M${points.join("L")}Z`
  return <path d={path} fill="none" stroke={color} strokeWidth={width} strokeDasharray={dash} opacity={opacity} />
}

// The sky

export function Stars({ frame, opacity = 1, count = 160 }: { frame: number; opacity?: number; count?: number }) {
  const random = seeded(7)
  const stars = Array.from({ length: count }, () => {
    const [x, y, size, turn] = [random() * 1920, random() * 1080, random(), random() * 2 * Math.PI]
    const twinkle = 0.75 + 0.25 * Math.sin(0.05 * frame * (1 + size) + turn)
    return { x, y, r: 0.9 + 2.2 * size ** 3, opacity: (0.3 + 0.65 * size) * twinkle }
  })
  return (
    <Svg style={{ opacity }}>
      {stars.map(({ x, y, r, opacity }, i) => (
        <circle key={i} cx={x} cy={y} r={r} fill="#dfe8ff" opacity={opacity} />
      ))}
    </Svg>
  )
}

type SunProps = { id: string; x: number; y: number; r: number; frame: number; opacity?: number; rays?: boolean }

/** Each sun of a frame needs an id of its own. */
export function Sun({ id, x, y, r, frame, opacity, rays = true }: SunProps) {
  const shade = (name: string, stops: readonly (readonly [offset: number, color: string])[]) => (
    <radialGradient id={`${id}-${name}`}>
      {stops.map(([offset, color]) => (
        <stop key={offset} offset={offset} stopColor={color} />
      ))}
    </radialGradient>
  )
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      {shade("core", [
        [0, "#fffbe8"],
        [0.55, "#ffe08a"],
        [1, "#ffb53d"],
      ])}
      {shade("glow", [
        [0, "rgba(255,200,80,.55)"],
        [0.45, "rgba(255,170,60,.16)"],
        [1, "rgba(255,150,40,0)"],
      ])}
      <circle r={3.4 * r} fill={`url(#${id}-glow)`} />
      {rays && (
        <g
          transform={`rotate(${0.15 * frame})`}
          stroke="#ffd36b"
          strokeOpacity={0.55}
          strokeWidth={0.07 * r}
          strokeLinecap="round"
        >
          {Array.from({ length: 16 }, (_, i) => (
            <line key={i} x1={1.15 * r} x2={(i % 2 ? 1.45 : 1.75) * r} transform={`rotate(${22.5 * i})`} />
          ))}
        </g>
      )}
      <circle r={r} fill={`url(#${id}-core)`} />
    </g>
  )
}

// The earth

export type Globe = {
  x: number
  y: number
  r: number
  cam: Cam
  /** From the earth towards the sun. */
  sun: V3
  axis: V3
  /** How far it has turned, in radians. */
  spin: number
  /** Where the tropics and the polar circles lie; without it there are no lines. */
  lines?: number
  /** A latitude that stands out. */
  mark?: number
  /** How bright the side without sun is. */
  night?: number
}

type Rgb = readonly [r: number, g: number, b: number]

const LAND = /* @__PURE__ */ noise3d(4403)
const COASTS = /* @__PURE__ */ noise3d(911)

/** Land, sea and ice at a point of a globe that turns about z. */
function groundAt(x: number, y: number, z: number, lat: number): Rgb {
  const land = LAND(1.7 * x, 1.7 * y, 1.7 * z) + 0.45 * COASTS(4.1 * x, 4.1 * y, 4.1 * z)
  if (Math.abs(lat) > 72 - 4 * land) return [222, 232, 244]
  if (land <= 0.2) return [30, 86, 160]
  return land < 0.26 ? [120, 150, 110] : [86, 138, 92]
}

function linesOf(tilt: number): readonly (readonly [lat: number, color: Rgb, strength: number])[] {
  const [tropic, polar]: Rgb[] = [
    [255, 205, 120],
    [200, 225, 255],
  ]
  return [
    [0, [190, 210, 235], 0.55],
    [tilt, tropic, 0.5],
    [-tilt, tropic, 0.5],
    [90 - tilt, polar, 0.4],
    [tilt - 90, polar, 0.4],
  ]
}

const MARK: Rgb = [255, 138, 61]
function tint(data: Uint8ClampedArray, at: number, color: Rgb, light: number, strength: number): void {
  for (let c = 0; c < 3; c++) data[at + c] = mix(data[at + c], color[c] * light, strength)
}

function paintGlobe(context: CanvasRenderingContext2D, size: number, globe: Globe): void {
  const { r, cam, sun, spin, mark, night = 0.16 } = globe
  const axis = norm(globe.axis)
  const zero = norm(cross(axis, [1, 0, 0]))
  const east = cross(axis, zero)
  const lines = globe.lines === undefined ? [] : linesOf(globe.lines)
  const [sin, cos] = [Math.sin(spin), Math.cos(spin)]
  const image = context.createImageData(size, size)
  const { data } = image
  for (let py = 0; py < size; py++) {
    const v = -(py + 0.5 - size / 2) / r
    for (let px = 0; px < size; px++) {
      const u = (px + 0.5 - size / 2) / r
      const d2 = u * u + v * v
      if (d2 > 1.06) continue
      const edge = clamp((1 - Math.sqrt(d2)) * r + 0.6)
      if (edge <= 0) continue
      const w = Math.sqrt(Math.max(0, 1 - d2))
      const nx = u * cam.R[0] + v * cam.U[0] + w * cam.D[0]
      const ny = u * cam.R[1] + v * cam.U[1] + w * cam.D[1]
      const nz = u * cam.R[2] + v * cam.U[2] + w * cam.D[2]
      const up = clamp(nx * axis[0] + ny * axis[1] + nz * axis[2], -1, 1)
      const a = nx * zero[0] + ny * zero[1] + nz * zero[2]
      const b = nx * east[0] + ny * east[1] + nz * east[2]
      const lat = Math.asin(up) / DEG
      const ground = groundAt(a * cos - b * sin, a * sin + b * cos, up, lat)

      const toSun = nx * sun[0] + ny * sun[1] + nz * sun[2]
      const day = sm((toSun + 0.05) / 0.16)
      const light = mix(night, 0.3 + 0.85 * Math.max(0, toSun) ** 0.7, day) * (0.7 + 0.3 * w)
      const at = 4 * (py * size + px)
      for (let c = 0; c < 3; c++) data[at + c] = ground[c] * light
      data[at + 3] = 255 * edge
      // As wide on the screen near the edge as in the middle, as far as that goes.
      const half = 1.1 / (r * DEG) / Math.max(0.35, w)
      for (const [line, color, strength] of lines) {
        if (Math.abs(lat - line) < half) tint(data, at, color, mix(0.45, 1, day), strength)
      }
      if (mark !== undefined && Math.abs(lat - mark) < 1.6 * half) tint(data, at, MARK, 1, 0.95)
    }
  }
  context.putImageData(image, 0, 0)
}

export function Earth({ frame, globe, opacity = 1 }: { frame: number; globe: Globe; opacity?: number }) {
  const size = Math.ceil(2 * globe.r) + 6
  const ref = useCanvas(frame, context => paintGlobe(context, size, globe))
  const place = { left: globe.x - size / 2, top: globe.y - size / 2, width: size, height: size }
  return <canvas ref={ref} width={size} height={size} style={{ position: "absolute", ...place, opacity }} />
}

type AxisProps = { globe: Globe; ext?: number; color?: string; opacity?: number; width?: number }

/** The ends of the axis that stick out, and a rim of air. Goes over the globe. */
export function EarthAxis({ globe, ext = 1.45, color = TEXT, opacity, width = 3 }: AxisProps) {
  const { x, y, r, cam, axis } = globe
  const [ax, ay] = [dot(axis, cam.R) * r, -dot(axis, cam.U) * r]
  const at = (k: number) => ({ x: x + k * ax, y: y + k * ay })
  const tip = at(ext)
  return (
    <g opacity={opacity}>
      <circle cx={x} cy={y} r={r + 2} fill="none" stroke="rgba(140,190,255,.35)" strokeWidth={Math.max(2, 0.05 * r)} />
      <Line from={at(1)} to={tip} color={color} width={width} />
      <Line from={at(-1)} to={at(-0.85 * ext)} color={color} width={width} opacity={0.6} />
      <circle cx={tip.x} cy={tip.y} r={1.6 * width} fill={color} />
    </g>
  )
}
