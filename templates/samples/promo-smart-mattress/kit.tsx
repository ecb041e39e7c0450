// The kit of the smart-mattress film: its colours, the demonstration night and what several scenes draw of it.
// `npm run kit` copies it into every scene, beside the common kit of the illustrated films; edit it here.
import { clamp, easeInOut, Media, type SceneInput, type SceneMeta, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import { cues, dot, FULL, H, list, mix, Sheet, type Shot, Stage, slot, txt, W, wrap } from "../story-gift-magi/kit.tsx"

declare const meta: SceneMeta

export const C = {
  night: "#060b1c",
  ice: "#e8f0ff",
  mist: "#8fa3c8",
  cyan: "#7cc8ff",
  teal: "#5fe0c8",
  gold: "#f2c27b",
  amber: "#ffb067",
  coral: "#ff7d6b",
  cream: "#fbf1de",
  violet: "#a99bff",
  deep: "#3a5bd9",
  sky: "#5aaef5",
}

export type Fonts = SceneInput["fonts"]

// ---- Params

/** A number param. An empty or unreadable one is 0, a missing one the default. */
export function num(props: SceneInput, key: string): number {
  const spec = meta.params?.[key]
  const value = Number(props.params[key] ?? (typeof spec === "object" ? spec.default : undefined))
  return Number.isFinite(value) ? value : 0
}

/** When the narration says the words that a cue param holds. */
export const cueOf = (props: SceneInput, key: string, fallback: number) => cues(props).at(txt(props, key), fallback)

export const texts = (props: SceneInput, key: string) => list(props, key).map(String)

/** A list of records; an item may lack any of its fields. */
export const items = <Item,>(props: SceneInput, key: string) => list(props, key) as readonly Partial<Item>[]

/** The template with each `{name}` replaced by its value, or by nothing. */
export const fmt = (template: string, values: Record<string, string | number>) =>
  template.replace(/\{(\w+)\}/g, (_, name: string) => String(values[name] ?? ""))

// ---- From midnight blue to morning gold

const rgb = (hex: string) => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16))

export function mixColor(a: string, b: string, k: number, alpha = 1): string {
  const to = rgb(b)
  return `rgba(${rgb(a).map((from, i) => Math.round(mix(from, to[i], clamp(k))))},${alpha})`
}

export const tone = (k: number, alpha = 1) => mixColor(C.cyan, C.gold, k, alpha)

// ---- The demonstration night, in minutes after 23:00

export const NIGHT = 480

export function clock(minutes: number): string {
  const day = wrap(Math.round(minutes) + 23 * 60, 24 * 60)
  return [Math.floor(day / 60), day % 60].map(part => String(part).padStart(2, "0")).join(":")
}

/** From the top lane to the bottom one. */
export const STAGE = [
  { key: "wake", color: C.coral },
  { key: "rem", color: C.violet },
  { key: "light", color: C.sky },
  { key: "deep", color: C.deep },
]

/** From minute, to minute, lane. */
// biome-ignore format: the night in one view
export const HYPNO = [
  [0, 14, 0], [14, 32, 2], [32, 78, 3], [78, 96, 2], [96, 112, 1], [112, 128, 2], [128, 170, 3], [170, 186, 2],
  [186, 206, 1], [206, 212, 0], [212, 236, 2], [236, 262, 3], [262, 284, 2], [284, 312, 1], [312, 340, 2],
  [340, 354, 3], [354, 372, 2], [372, 404, 1], [404, 410, 0], [410, 438, 2], [438, 466, 1], [466, 480, 0],
]

export const stageAt = (minute: number) =>
  (HYPNO.find(([from, to]) => from <= minute && minute < to) ?? HYPNO[HYPNO.length - 1])[2]

// ---- The restless sleep curve, which goes on from the first scene into the second

export const CURVE = { x0: 170, x1: 1750, y: 300, amp: 120 }
/** Where the sleeper woke, as shares of the night. */
export const WAKINGS = [0.3, 0.58, 0.86]

/** 0 is deep asleep, 1 awake. */
export function jitter(u: number): number {
  const bump = (i: number, height: number, width: number) => height * Math.exp(-(((u - WAKINGS[i]) / width) ** 2))
  const waves = 0.2 * Math.sin(19.5 * u + 0.6) + 0.13 * Math.sin(45.9 * u + 1.9) + 0.07 * Math.sin(86 * u + 0.3)
  return clamp(0.46 + waves + bump(0, 0.42, 0.014) + bump(1, 0.48, 0.013) + bump(2, 0.4, 0.012))
}

export function curvePath(reveal = 1, flat = 0, baseY = CURVE.y): string {
  const count = Math.floor(220 * clamp(reveal)) + 1
  if (count < 2) return ""
  const points = Array.from({ length: count }, (_, i) => {
    const u = i / 220
    const y = mix(CURVE.y, baseY, flat) + CURVE.amp * (1 - 2 * mix(jitter(u), 0.5, flat))
    return `${mix(CURVE.x0, CURVE.x1, u).toFixed(1)} ${y.toFixed(1)}`
  })
  return `M${points.join("L")}`
}

// ---- Lettering

export const isHan = (text: string) => /[\u2e80-\u9fff]/.test(text)

/** About how wide a sans face sets a character. */
function emsOf(char: string): number {
  if (/[\u2e80-\uffef]/.test(char)) return 1
  if (/[mwMW%]/.test(char)) return 0.93
  return /[A-Z]/.test(char) ? 0.7 : /[ijl.,:;'’ ]/.test(char) ? 0.3 : 0.58
}

/** `size` and `spacing`, made smaller together where the line would be wider than its room. */
export function fitted(text: string, room: number, size: number, spacing: number) {
  const width = [...text].reduce((sum, char) => sum + spacing + size * emsOf(char), 0)
  const k = Math.min(1, room / Math.max(1, width))
  return { fontSize: size * k, letterSpacing: spacing * k }
}

type TextProps = {
  children?: ReactNode
  x: number
  y: number
  size?: number
  color?: string
  opacity?: number
  align?: "left" | "center" | "right"
  weight?: number
  spacing?: number
  fonts: Fonts
  glow?: boolean
  /** How wide the line may be. */
  room?: number
  style?: CSSProperties
}

/** One line whose box begins at y. */
export function Text(props: TextProps) {
  const { children, x, y, size = 26, color = C.ice, opacity = 1, align = "left", weight = 400, spacing = 2 } = props
  if (!children && children !== 0) return null
  const place = { left: { left: x }, right: { right: W - x }, center: { left: x - 600, width: 1200 } }[align]
  const lettering: CSSProperties = {
    ...fitted(String(children), props.room ?? 1e4, size, spacing),
    fontFamily: props.fonts.text,
    fontWeight: weight,
    fontVariantNumeric: "tabular-nums",
    lineHeight: 1.2,
    whiteSpace: "nowrap",
    textShadow: props.glow === false ? undefined : "0 2px 14px rgba(0,0,0,.55)",
  }
  return (
    <div
      style={{ position: "absolute", top: y, ...place, textAlign: align, color, opacity, ...lettering, ...props.style }}
    >
      {children}
    </div>
  )
}

/** Says that the figures are made up. */
export const DemoTag = ({ label, fonts }: { label: string; fonts: Fonts }) => (
  <Text x={1780} y={70} size={18} spacing={3} align="right" color="rgba(232,240,255,.45)" glow={false} fonts={fonts}>
    {label}
  </Text>
)

// ---- Pictures

type PictureProps = {
  of: SceneInput
  name: string
  p: number
  from: Shot
  to: Shot
  origin?: string
  opacity?: number
  children?: ReactNode
}

/** A plate under a moving camera. What is drawn on it moves with it, and shows even where the picture is missing. */
export function Picture({ of, name, p, from, to, origin, opacity = 1, children }: PictureProps) {
  const asset = slot(of, name)
  return (
    <div style={{ ...FULL, opacity }}>
      <Stage k={p} from={from} to={to} origin={origin}>
        {asset && <Media asset={asset} frame={of.frame} fit="cover" />}
        {children}
      </Stage>
    </div>
  )
}

/** Darkens the frame towards its edge, in the colour of the scene. */
export function Rim({ strength, color = "0,0,0" }: { strength: number; color?: string }) {
  const gradient = `radial-gradient(ellipse at 50% 50%, rgba(${color},0) 48%, rgba(${color},${strength}) 100%)`
  return <div style={{ ...FULL, background: gradient }} />
}

type MotesProps = {
  frame: number
  amount?: number
  seed?: number
  color?: string
  opacity?: number
  rise?: number
}

/** Dust that drifts in the light. */
export function Motes({ frame, amount = 1, seed = 5, color = "200,220,255", opacity = 1, rise = 1 }: MotesProps) {
  const draw = (pen: CanvasRenderingContext2D, t: number) => {
    const next = seeded(seed)
    for (let i = 0; i < 120 && i / 120 <= amount; i++) {
      const [x, y, s, phase] = [next() * W, next() * H, next(), next() * 6.28]
      const alpha = (0.12 + 0.4 * s) * (0.6 + 0.4 * Math.sin(1.3 * t + phase))
      const across = (x + 22 * Math.sin(0.4 * t + phase) + 6 * t) % W
      dot(pen, across, wrap(y - rise * (10 + 18 * s) * t, H), 0.8 + 1.8 * s, `rgba(${color},${alpha})`)
    }
  }
  return <Sheet frame={frame} draw={draw} style={{ opacity }} />
}

// ---- Moon, sun and the mark between them

const crescent = (x: number, y: number, r: number) => {
  // Where the disc and the one that is cut out of it cross.
  const [dx, dy, cut] = [0.45 * r, -0.3 * r, 0.85 * r]
  const apart = Math.hypot(dx, dy)
  const along = (apart ** 2 + r ** 2 - cut ** 2) / (2 * apart)
  const side = Math.sqrt(r ** 2 - along ** 2)
  const at = (k: number) => `${x + (dx * along - k * dy * side) / apart} ${y + (dy * along + k * dx * side) / apart}`
  return `M${at(1)}A${r} ${r} 0 1 1 ${at(-1)}A${cut} ${cut} 0 1 0 ${at(1)}Z`
}

export const Moon = ({ x, y, r = 10, color = C.ice }: { x: number; y: number; r?: number; color?: string }) => (
  <path d={crescent(x, y, r)} fill={color} />
)

type SunProps = { x: number; y: number; r?: number; color?: string; glow?: number }

export function Sun({ x, y, r = 8, color = C.gold, glow = 0 }: SunProps) {
  const ray = (i: number) => {
    const [dx, dy] = [Math.cos((i * Math.PI) / 4) * r, Math.sin((i * Math.PI) / 4) * r]
    return `M${x + 1.5 * dx} ${y + 1.5 * dy}L${x + 2.1 * dx} ${y + 2.1 * dy}`
  }
  return (
    <g>
      {glow > 0 && <circle cx={x} cy={y} r={3.2 * r} fill={color} opacity={0.18 * glow} />}
      <circle cx={x} cy={y} r={r} fill={color} />
      <path d={[0, 1, 2, 3, 4, 5, 6, 7].map(ray).join("")} stroke={color} strokeWidth={2} strokeLinecap="round" />
    </g>
  )
}

type MarkProps = { id: string; x: number; y: number; size?: number; p?: number; ink?: string }

/** The brand mark: a crescent on the horizon that rounds into a rising sun. `id` is unique in the scene. */
export function Mark({ id, x, y, size = 64, p = 1, ink = C.gold }: MarkProps) {
  const r = size / 2
  const q = easeInOut(clamp(p))
  const lift = mix(0.35 * r, -0.1 * r, q)
  const cut = mix(0.55 * r, 2.4 * r, q)
  return (
    <g transform={`translate(${x} ${y})`}>
      <mask id={id} maskUnits="userSpaceOnUse" x={-2 * r} y={-2 * r} width={4 * r} height={4 * r}>
        <rect x={-2 * r} y={-2 * r} width={4 * r} height={2.32 * r} fill="#fff" />
        <circle cx={cut} cy={lift - 0.35 * cut} r={0.9 * r} fill="#000" />
      </mask>
      <circle cy={lift} r={r} fill={mixColor(C.ice, ink, q)} mask={`url(#${id})`} />
      <path
        d={`M${-1.6 * r} ${0.32 * r}H${1.6 * r}`}
        stroke={ink}
        strokeWidth={Math.max(2, size / 28)}
        strokeLinecap="round"
      />
    </g>
  )
}

// ---- The night clock over the scenes of the night

const BAR = { x0: 700, x1: 1220, y: 74 }

type NightBarProps = { minutes: number; k: number; fonts: Fonts; opacity?: number; label?: string }

export function NightBar({ minutes, k, fonts, opacity = 1, label = "" }: NightBarProps) {
  const q = clamp(minutes / NIGHT)
  const x = mix(BAR.x0, BAR.x1, q)
  const line = (to: number) => `M${BAR.x0} ${BAR.y}H${to}`
  return (
    <div style={{ ...FULL, opacity }}>
      <svg viewBox={`0 0 ${W} ${H}`} width={W} height={H} style={FULL}>
        <linearGradient id="night-bar" gradientUnits="userSpaceOnUse" x1={BAR.x0} x2={Math.max(x, BAR.x0 + 1)}>
          <stop stopColor={C.cyan} />
          <stop offset="1" stopColor={C.gold} />
        </linearGradient>
        <path d={line(BAR.x1)} stroke={C.ice} strokeOpacity={0.18} strokeWidth={2} strokeLinecap="round" />
        <path d={line(x)} stroke="url(#night-bar)" strokeWidth={3} />
        <Moon x={666} y={BAR.y} color={mixColor(C.ice, C.mist, k)} />
        <Sun x={1254} y={BAR.y} r={7} glow={clamp((q - 0.8) / 0.2)} />
        <circle cx={x} cy={BAR.y} r={14} fill={tone(k)} opacity={0.25} />
        <circle cx={x} cy={BAR.y} r={7} fill={tone(k)} />
      </svg>
      <Text x={x} y={92} size={22} weight={500} align="center" color={tone(k)} fonts={fonts}>
        {clock(minutes)}
      </Text>
      <Text x={640} y={60} size={20} spacing={4} align="right" color="rgba(232,240,255,.62)" fonts={fonts}>
        {label}
      </Text>
    </div>
  )
}
