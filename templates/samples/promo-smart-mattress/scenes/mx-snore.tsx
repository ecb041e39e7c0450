// A sleeper snores; the head of the bed rises, and the room grows quiet.
import { clamp, easeInOut, type SceneInput, type SceneMeta } from "@quenlomir/scene"

// kit ../story-gift-magi/kit.tsx
import { seeded, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- The common kit of the illustrated films: cues, params, plates, easing. Nothing in it knows this tale.

const W = 1920
const H = 1080
const FULL: CSSProperties = { position: "absolute", inset: 0 }

/** The narration's times. Every lookup has a second to fall back on, so a rewritten narration loses no picture. */
function cues(props: SceneInput) {
  // The hook sits inside this helper, so cues and whatever calls it, cueOf and snoreTimes among
  // them, must run in every render and in the same order, never behind a condition.
  const s = useScene(props)
  const dur = s.seconds
  return {
    s,
    t: s.t,
    dur,
    // An empty phrase skips the lookup and gives the fallback at once. The `??` keeps a cue that
    // falls at second 0, which `||` would throw away.
    at: (phrase: string, fallback = 0) => (phrase ? (s.cue(phrase) ?? fallback) : fallback),
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    endAll: (fallback = dur) => props.sentences.at(-1)?.end ?? fallback,
  }
}

function defaultOf(key: string): unknown {
  // `meta` is a const declared further down. Reading it here works because this runs while a
  // component renders, after the module has loaded; a call at module level above that declaration
  // would throw.
  const spec = meta.params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text is a choice and stays; anything that is no text gives the default. */
function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/** An empty list counts as not set. */
function list(props: SceneInput, key: string): readonly unknown[] {
  const value = props.params[key]
  // The array in the params is handed out as it is, with its items unchecked, so the caller has to
  // convert them, as Monitor does with Number.
  if (Array.isArray(value) && value.length) return value
  const preset = defaultOf(key)
  return Array.isArray(preset) ? preset : []
}

function sm(v: number): number {
  // Smoothstep: the slope is zero at both ends, so a movement starts and stops without a jerk. For
  // example 0.25 gives 0.0625 × 2.5 = 0.156, and 0.5 stays 0.5.
  const p = clamp(v)
  return p * p * (3 - 2 * p)
}
/**
 * Nothing is clamped here: a p outside 0 to 1 runs past a or b. Callers that could overshoot clamp
 * first, as mixColor and NightBar do.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
/**
 * The smaller of the two ramps wins, so a scene shorter than both fades together still starts and
 * ends at 0 and merely peaks lower. Both lengths are divisors and must stay above 0.
 */
const fadeEdges = (t: number, dur: number, inS = 0.2, outS = 0.18) => Math.min(sm(t / inS), sm((dur - t) / outS))

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ ...FULL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

type RootProps = { of: SceneInput; background: string; opacity: number; transform?: string; children: ReactNode }

/** The root of a scene. All inside it is laid out in W × H pixels; a film of another size shows that frame whole. */
function Root({ of: { width, height }, background, opacity, transform, children }: RootProps) {
  const scale = Math.min(width / W, height / H)
  // CSS scales about the box's centre by default, so moving the unscaled frame by half the
  // difference in size centres it, and the scale then leaves the centre in place. A film of 1080 ×
  // 1920 gives a scale of 0.5625 and a shift of -420, 420.
  const fit =
    width === W && height === H ? undefined : `translate(${(width - W) / 2}px, ${(height - H) / 2}px) scale(${scale})`
  // The outer box takes the film's own size and carries the background, so the strips beside a
  // scaled frame are filled too. The inner box clips the drawing to W × H.
  return (
    <div style={{ ...FULL, overflow: "hidden", background, opacity, transform }}>
      <div style={{ position: "absolute", width: W, height: H, overflow: "hidden", transform: fit }}>{children}</div>
    </div>
  )
}
type Point = readonly [x: number, y: number]

/**
 * In JavaScript `%` keeps the sign of the left operand, so the size is added and the remainder
 * taken again: wrap(-1, 24) is 23, where -1 % 24 would be -1.
 */
const wrap = (value: number, size: number) => ((value % size) + size) % size

// ---- Canvas layers. Their seconds are frames at 30 a second.

type SheetProps = { frame: number; draw: (pen: CanvasRenderingContext2D, t: number) => void; style: CSSProperties }

function Sheet({ frame, draw, style }: SheetProps) {
  const canvas = useCanvas(frame, pen => draw(pen, frame / 30))
  // This return has to stay below the hook: React needs the same hooks in each render, also when a
  // sheet's opacity reaches 0 halfway through a film.
  if (style.opacity === 0) return null
  return (
    <canvas
      ref={canvas}
      width={W}
      height={H}
      style={{ ...FULL, width: "100%", height: "100%", pointerEvents: "none", ...style }}
    />
  )
}

function dot(pen: CanvasRenderingContext2D, x: number, y: number, r: number, color: string) {
  pen.fillStyle = color
  pen.beginPath()
  pen.arc(x, y, r, 0, 2 * Math.PI)
  pen.fill()
}

type Dial = { cx: number; cy: number; r: number }

/** The point at `reach` radii from the centre, `degrees` clockwise from twelve. */
function onDial({ cx, cy, r }: Dial, degrees: number, reach: number): Point {
  const angle = (degrees * Math.PI) / 180
  return [cx + Math.sin(angle) * reach * r, cy - Math.cos(angle) * reach * r]
}

function ray(dial: Dial, degrees: number, from: number, to: number, width: number) {
  const [[x1, y1], [x2, y2]] = [onDial(dial, degrees, from), onDial(dial, degrees, to)]
  return { x1, y1, x2, y2, strokeWidth: width * dial.r }
}
// end of kit

// kit
const C = {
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

type Fonts = SceneInput["fonts"]

// ---- Params

/** A number param. An empty or unreadable one is 0, a missing one the default. */
function num(props: SceneInput, key: string): number {
  const spec = meta.params?.[key]
  // With `??` a null counts as missing too, while an empty string gets through and becomes 0 in
  // Number.
  const value = Number(props.params[key] ?? (typeof spec === "object" ? spec.default : undefined))
  return Number.isFinite(value) ? value : 0
}

/** When the narration says the words that a cue param holds. */
const cueOf = (props: SceneInput, key: string, fallback: number) => cues(props).at(txt(props, key), fallback)

/** The template with each `{name}` replaced by its value, or by nothing. */
const fmt = (template: string, values: Record<string, string | number>) =>
  template.replace(/\{(\w+)\}/g, (_, name: string) => String(values[name] ?? ""))

// ---- From midnight blue to morning gold

const rgb = (hex: string) => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16))

/**
 * Both colours must be written as #rrggbb, since rgb cuts out fixed pairs of digits; the rgba()
 * text returned here can't be mixed again. Halfway from coral to teal, red goes from 255 to 95 and
 * gives 175, green from 125 to 224 gives 174.5, rounded to 175, and blue from 107 to 200 gives
 * 153.5, rounded to 154.
 */
function mixColor(a: string, b: string, k: number, alpha = 1): string {
  const to = rgb(b)
  return `rgba(${rgb(a).map((from, i) => Math.round(mix(from, to[i], clamp(k))))},${alpha})`
}

const tone = (k: number, alpha = 1) => mixColor(C.cyan, C.gold, k, alpha)

// ---- The demonstration night, in minutes after 23:00

const NIGHT = 480

function clock(minutes: number): string {
  // Rounding comes before the split into hours and minutes, so the minutes can't show as 60. For
  // 250 the sum is 250 + 1380 = 1630, which wraps to 190 and reads 03:10.
  const day = wrap(Math.round(minutes) + 23 * 60, 24 * 60)
  return [Math.floor(day / 60), day % 60].map(part => String(part).padStart(2, "0")).join(":")
}

/** About how wide a sans face sets a character. */
function emsOf(char: string): number {
  // Characters in this range, Chinese among them, are counted as a full square, so they take the
  // whole font size.
  if (/[\u2e80-\uffef]/.test(char)) return 1
  // This test must come before the one for capitals, or M and W would be counted at 0.7 and a line
  // full of them would be judged too narrow.
  if (/[mwMW%]/.test(char)) return 0.93
  return /[A-Z]/.test(char) ? 0.7 : /[ijl.,:;'’ ]/.test(char) ? 0.3 : 0.58
}

/** `size` and `spacing`, made smaller together where the line would be wider than its room. */
function fitted(text: string, room: number, size: number, spacing: number) {
  // Spreading the text splits it by code points, so a character outside the basic plane counts
  // once. Sixteen Chinese characters at size 24 with spacing 4 come to 16 × 28 = 448; in a room of
  // 400 that makes k 0.893, so size 21.4 and spacing 3.6.
  const width = [...text].reduce((sum, char) => sum + spacing + size * emsOf(char), 0)
  // The factor never exceeds 1, so short lines aren't blown up, and the lower bound of 1 on the
  // width keeps an empty text from dividing by zero.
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
function Text(props: TextProps) {
  const { children, x, y, size = 26, color = C.ice, opacity = 1, align = "left", weight = 400, spacing = 2 } = props
  // An empty text draws nothing, which lets a caller switch a caption off with an empty param. The
  // number 0 is falsy as well but has to show.
  if (!children && children !== 0) return null
  // What x means depends on the alignment: the left edge, the right edge, or the middle of a box
  // 1200 wide. The centred box has a fixed width so that the line stays centred on x while its
  // text changes.
  const place = { left: { left: x }, right: { right: W - x }, center: { left: x - 600, width: 1200 } }[align]
  // The width is judged from String(children), so the child should be plain text or a number; an
  // element would be measured by its object name. Without a `room` the limit of 10000 in practice
  // leaves the size alone.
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
const DemoTag = ({ label, fonts }: { label: string; fonts: Fonts }) => (
  <Text x={1780} y={70} size={18} spacing={3} align="right" color="rgba(232,240,255,.45)" glow={false} fonts={fonts}>
    {label}
  </Text>
)

/** Darkens the frame towards its edge, in the colour of the scene. */
function Rim({ strength, color = "0,0,0" }: { strength: number; color?: string }) {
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
function Motes({ frame, amount = 1, seed = 5, color = "200,220,255", opacity = 1, rise = 1 }: MotesProps) {
  const draw = (pen: CanvasRenderingContext2D, t: number) => {
    // The generator starts again from the same seed on each draw, so mote i gets the same four
    // numbers every time and its place depends on t alone. Adding or reordering calls of next()
    // would move the whole field.
    const next = seeded(seed)
    // `amount` is a share of 120 motes: at 0.6 the loop runs up to i = 72. Lowering it drops motes
    // from the end and leaves the others where they were.
    for (let i = 0; i < 120 && i / 120 <= amount; i++) {
      const [x, y, s, phase] = [next() * W, next() * H, next(), next() * 6.28]
      const alpha = (0.12 + 0.4 * s) * (0.6 + 0.4 * Math.sin(1.3 * t + phase))
      const across = (x + 22 * Math.sin(0.4 * t + phase) + 6 * t) % W
      // The height falls without limit as t grows and turns negative, so it needs wrap rather than
      // a bare `%`; a mote that leaves at the top comes back at the bottom.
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
  // `along` is how far the chord through both crossings lies from the disc's centre, and `side` is
  // half that chord. For r = 10 the centres are 5.41 apart, `along` is 5.27 and `side` 8.5. The
  // offsets and the cut all scale with r, so the root below always has a positive argument.
  const along = (apart ** 2 + r ** 2 - cut ** 2) / (2 * apart)
  const side = Math.sqrt(r ** 2 - along ** 2)
  const at = (k: number) => `${x + (dx * along - k * dy * side) / apart} ${y + (dy * along + k * dx * side) / apart}`
  // The first arc is the disc's outer edge, the second runs back along the cut with the opposite
  // sweep. Both take the large-arc flag: the cut's centre lies just beyond the chord, 5.41 against
  // 5.27 for r = 10, so its inner edge is more than half a circle too.
  return `M${at(1)}A${r} ${r} 0 1 1 ${at(-1)}A${cut} ${cut} 0 1 0 ${at(1)}Z`
}

const Moon = ({ x, y, r = 10, color = C.ice }: { x: number; y: number; r?: number; color?: string }) => (
  <path d={crescent(x, y, r)} fill={color} />
)

type SunProps = { x: number; y: number; r?: number; color?: string; glow?: number }

function Sun({ x, y, r = 8, color = C.gold, glow = 0 }: SunProps) {
  const ray = (i: number) => {
    // Eight rays stand 45 degrees apart, each reaching from 1.5 to 2.1 radii, so a gap of half a
    // radius stays around the disc at any size.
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

// ---- The night clock over the scenes of the night

const BAR = { x0: 700, x1: 1220, y: 74 }

type NightBarProps = { minutes: number; k: number; fonts: Fonts; opacity?: number; label?: string }

/**
 * `minutes` sets the place of the knob and the time below it, while `k` only tints them from cyan
 * to gold. The two are independent, so a caller has to choose a tint that suits the hour.
 */
function NightBar({ minutes, k, fonts, opacity = 1, label = "" }: NightBarProps) {
  // Clamped, so a time outside the 480 minutes parks the knob at an end of the bar. At 250 minutes
  // q is 0.521 and the knob stands at x = 971.
  const q = clamp(minutes / NIGHT)
  const x = mix(BAR.x0, BAR.x1, q)
  // The line is level and its bounding box has no height, so a gradient measured by that box
  // wouldn't be painted. That is why the gradient below uses user space, with its end held at
  // least one pixel past its start.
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
// end of kit

export const meta: SceneMeta = {
  params: {
    liftCue: {
      label: "抬起卡点词",
      type: "text",
      default: "抬起",
      maxLength: 12,
      locales: { en: { label: "Lifting cue" } },
    },
    calmCue: {
      label: "鼾声变轻卡点词",
      type: "text",
      default: "轻了",
      maxLength: 12,
      locales: { en: { label: "Calming cue" } },
    },
    quietCue: {
      label: "安静卡点词",
      type: "text",
      default: "没有醒",
      maxLength: 12,
      locales: { en: { label: "Quiet cue" } },
    },
    angle: {
      label: "床头抬起几度",
      type: "number",
      default: 12,
      min: 0,
      max: 30,
      locales: { en: { label: "Degrees that the head of the bed rises" } },
    },
    loud: {
      label: "鼾声前后的分贝",
      type: "list",
      item: "number",
      default: [58, 36],
      min: 2,
      max: 2,
      locales: { en: { label: "Decibels before and after" } },
    },
    angleLabel: {
      label: "角度的说明",
      type: "text",
      default: "抬高 {n}°",
      maxLength: 14,
      help: "{n} 是此刻的角度",
      locales: { en: { label: "Caption of the angle", help: "{n} is the angle at the moment" } },
    },
    motor: {
      label: "电机的说明",
      type: "text",
      default: "静音电机",
      maxLength: 16,
      locales: { en: { label: "Motor" } },
    },
    monitor: {
      label: "鼾声窗口的标题",
      type: "text",
      default: "鼾声监测",
      maxLength: 16,
      locales: { en: { label: "Title of the monitor" } },
    },
    calm: {
      label: "安静后的一句话",
      type: "text",
      default: "没有吵醒她",
      maxLength: 16,
      locales: { en: { label: "Line once it is quiet" } },
    },
    demo: {
      label: "演示数据的说明",
      type: "text",
      default: "演示数据",
      maxLength: 16,
      locales: { en: { label: "Notice on the figures" } },
    },
  },
}

/** The hinge lies low, so that the level line through which the angle is read runs along the top of the mattress. */
const HINGE = { x: 700, y: 640 }
/**
 * Where the mouth is while the bed lies flat. It has to follow the head drawn in Sleeper; Waves
 * turns this point with the bed.
 */
const MOUTH = { x: 566, y: 470 }
/**
 * This comes to 570, the top of the mattress, which BedSide writes as a plain number. If the hinge
 * is moved up or down, those numbers must move with it.
 */
const LEVEL = HINGE.y - 70

/** Faint, so that the bed stays what one looks at: a window with the moon, and a table with a glass of water. */
function Room() {
  return (
    <Svg>
      <g fill="none" stroke="rgba(150,170,230,.3)" strokeWidth={6}>
        <rect x={700} y={170} width={380} height={250} rx={8} fill="rgba(70,96,190,.16)" />
        <path d="M890 170V420M676 424H1104" />
      </g>
      <circle cx={990} cy={240} r={30} fill="#dfe8ff" opacity={0.75} />
      <circle cx={990} cy={240} r={46} fill="#9fb8ff" opacity={0.16} />
      <path d="M196 560H372V574H196ZM212 574H224V690H212ZM344 574H356V690H344ZM224 620H344V628H224Z" fill="#2b3358" />
      <path d="M262 508H300L296 560H266Z" fill="rgba(170,200,255,.28)" />
      <ellipse cx={960} cy={860} rx={760} ry={92} fill="rgba(90,100,190,.1)" />
    </Svg>
  )
}

/**
 * One snore every 2.8 seconds as a bell curve that peaks 0.9 seconds in: at t = 0.9 it is 1, at
 * 1.28 it has dropped to 0.37. The wrap also has to cope with negative seconds, because Trace asks
 * for moments before the scene began.
 */
const snoreAmp = (t: number) => Math.exp(-(((wrap(t, 2.8) - 0.9) / 0.38) ** 2))

/**
 * Works out everything that moves from the current second and the cue words alone. Nothing is kept
 * between renders, so each frame can be drawn by itself and in any order.
 */
function snoreTimes(props: SceneInput) {
  const { t, dur } = cues(props)
  const [lifted, calmed] = [cueOf(props, "liftCue", 1.4), cueOf(props, "calmCue", 3.2)]
  // The lift takes 2.2 seconds from its cue. With the fallback of 1.4 it ends at 3.6, so it is
  // still under way when the calm begins to set in.
  const lift = easeInOut(clamp((t - lifted) / 2.2))
  // The calm begins 0.2 seconds before its cue and takes 1.4: with the fallback of 3.2, from 3.0
  // to 4.4. Trace repeats this formula for past moments, so a change here belongs there too.
  const calm = sm((t - calmed + 0.2) / 1.4)
  // Quiet breathing swings between 0 and 0.18 over 4.3 seconds. `amp` passes from the snore, which
  // runs from about 0.35 to 1, over to this as the calm grows.
  const breath = 0.18 * (0.5 + 0.5 * Math.sin((2 * Math.PI * t) / 4.3))
  return {
    t,
    dur,
    lifted,
    calmed,
    lift,
    calm,
    angle: num(props, "angle") * lift,
    quiet: sm((t - cueOf(props, "quietCue", 4.6)) / 0.5),
    amp: mix(0.35 + 0.65 * snoreAmp(t), breath, calm),
    color: mixColor(C.coral, C.teal, calm),
    captions: sm((t - lifted) / 0.4),
  }
}

/**
 * Taken from the function itself, so a field added there reaches the parts of the picture without
 * a second declaration.
 */
type Times = ReturnType<typeof snoreTimes>

/**
 * Does the same as SVG's rotate about the hinge, for points that are drawn outside a turned group.
 * As y grows downwards, positive degrees turn clockwise and raise what lies left of the hinge: at
 * 12 degrees the mouth goes from 566, 470 to about 604, 446.
 */
function turned(x: number, y: number, degrees: number) {
  const a = (degrees * Math.PI) / 180
  const [dx, dy] = [x - HINGE.x, y - HINGE.y]
  return { x: HINGE.x + dx * Math.cos(a) - dy * Math.sin(a), y: HINGE.y + dx * Math.sin(a) + dy * Math.cos(a) }
}

/** One outline over both sections: what lies left of the hinge turns with the head, and the stretch between bends. */
function duvet(angle: number): string {
  const point = (x: number, y: number) => {
    // The share of the turn that a point takes: all of it up to x = 640, none from 800 on, half at
    // 720. This spreads the bend over 160 pixels, where a hard switch at the hinge would tear the
    // outline.
    const follows = 1 - sm((x - (HINGE.x - 60)) / 160)
    const moved = turned(x, y, angle)
    return `${mix(x, moved.x, follows).toFixed(1)} ${mix(y, moved.y, follows).toFixed(1)}`
  }
  // The upper edge climbs 70 from x = 590 to 680, swells by up to 28 more in the middle and comes
  // down between 1400 and 1476. At both ends it is back at 572, so it meets the lower edge: x =
  // 1050 gives 474, x = 1476 gives 572.
  const top = (x: number) =>
    572 - (70 * sm((x - 590) / 90) + 28 * Math.sin(Math.PI * clamp((x - 640) / 820)) - 70 * sm((x - 1400) / 76))
  // Dividing by 59 puts the last of the 60 points exactly on 1476. The path runs along the top
  // from left to right and back along the bottom, so the second pass needs the reverse order, or
  // the outline would cross itself.
  const xs = Array.from({ length: 60 }, (_, i) => mix(590, 1476, i / 59))
  return `M${[...xs.map(x => point(x, top(x))), ...xs.toReversed().map(x => point(x, 572))].join("L")}Z`
}

/** She sleeps on the far side, so her face is seen above his. Her long hair falls over her pillow. */
function Partner() {
  // Drawn for a flat bed, since BedSide turns the whole group about the hinge. The face is drawn
  // upright and the quarter turn lays it on its back, so changes to it are made in upright
  // coordinates.
  return (
    <g transform="translate(0 18)">
      <rect x={426} y={484} width={190} height={60} rx={26} fill="#8f9aba" />
      <path d="M512 474Q536 462 560 466L570 530H506Z" fill="#c4a58e" />
      <path d="M548 460Q584 450 650 474V540H544Q534 490 548 460Z" fill="#b7c7e0" />
      <g transform="translate(500 458) rotate(-90) scale(.96)">
        <circle r={36} fill="#dcbfa8" />
        <path
          d="M0 -36C20 -37 31 -26 32 -10C32 -4 41 6 39 10C38 13 34 12 33 15C37 18 37 20 34 22L31 25L34 28C35 31 33 32 32 34C32 41 24 43 17 41C6 39 -4 36 -8 30Z"
          fill="#dcbfa8"
        />
        <path d="M27 25L35 22L35 28Z" fill="#a5524f" />
        <path
          d="M28 -24C14 -46 -34 -44 -42 -12C-50 18 -52 44 -40 62C-24 58 -12 40 -6 22C-2 4 2 -10 8 -17C16 -20 22 -20 28 -24Z"
          fill="#4a3839"
        />
        <path d="M14 1Q21 7 29 1M15 -11Q22 -15 29 -11" stroke="#4a3836" strokeWidth={2.5} fill="none" />
      </g>
    </g>
  )
}

/** He lies on his back. His face is drawn upright, looking right, and laid down. */
function Sleeper() {
  return (
    <g>
      <rect x={452} y={532} width={190} height={44} rx={22} fill="#cfd6e6" />
      <path d="M556 516Q584 506 604 514L612 574H548Z" fill="#b7a18d" />
      <path d="M590 508Q620 500 660 520V574H584Q578 536 590 508Z" fill="#7f95c9" />
      <g transform="translate(540 508) rotate(-90)">
        <circle r={36} fill="#c9b6a4" />
        <path
          d="M0 -36C20 -37 32 -26 33 -10C33 -4 45 7 43 11C42 14 36 13 35 15C38 18 39 20 35 22L31 25L35 28C37 31 34 32 33 34C34 41 26 44 18 42C6 40 -4 36 -8 30Z"
          fill="#c9b6a4"
        />
        <path d="M27 25L36 22L36 28Z" fill="#6b3f3c" />
        <path
          d="M27 -25C14 -44 -30 -42 -37 -12C-42 14 -28 34 -12 32C-8 24 -14 14 -8 6C-2 0 0 -12 6 -18C14 -20 22 -20 27 -25Z"
          fill="#2a2433"
        />
        <ellipse cx={-4} cy={6} rx={6} ry={8} fill="#b7a18d" />
        <path d="M15 -1Q21 4 28 0M15 -12Q22 -15 29 -11" stroke="#4a3836" strokeWidth={2.5} fill="none" />
      </g>
    </g>
  )
}

function Waves({ t, amp, quiet, color, angle }: Times) {
  // The waves lie outside the turned group, on top of the duvet, so the mouth's place has to be
  // worked out here for them to stay at his lips.
  const mouth = turned(MOUTH.x, MOUTH.y, angle)
  const arc = (i: number) => {
    // Each arc grows and vanishes in 1 / 0.9 = 1.1 seconds, and the four are a quarter of a cycle
    // apart, so there is always one on its way.
    const q = (0.9 * t + i / 4) % 1
    // A louder snore carries further: an arc ends at a radius of up to 245 at full strength and 95
    // when `amp` is 0.
    const r = 20 + 150 * q * (0.5 + amp)
    const at = (a: number) => `${r * Math.cos(a)} ${r * Math.sin(a)}`
    // An arc has faded to nothing by the time q jumps from 1 back to 0, which hides the jump.
    // Strength is full from an `amp` of about 0.71, and the quiet cue takes away half of what is
    // left.
    const opacity = (1 - q) * clamp(1.4 * amp) * (1 - 0.5 * quiet)
    return <path key={i} d={`M${at(-1.1)}A${r} ${r} 0 0 1 ${at(0.15)}`} opacity={opacity} />
  }
  return (
    <g
      transform={`translate(${mouth.x} ${mouth.y}) rotate(${angle - 25})`}
      fill="none"
      stroke={color}
      strokeWidth={4}
      strokeLinecap="round"
    >
      {[0, 1, 2, 3].map(arc)}
    </g>
  )
}

function Motor({ t, lifted, lift }: Times) {
  const ring = (i: number) => {
    // Two rings, half a cycle apart, run outwards from the hub. They are drawn only while the lift
    // is strictly between 0 and 1, so t is past the cue by then and the remainder can't be
    // negative.
    const q = (1.6 * (t - lifted) + 0.5 * i) % 1
    return <circle key={i} cx={HINGE.x} cy={668} r={13 + 34 * q} opacity={0.6 * (1 - q)} fill="none" />
  }
  return (
    <g stroke={C.gold} strokeWidth={2}>
      {lift > 0 && lift < 1 && [0, 1].map(ring)}
      <circle cx={HINGE.x} cy={668} r={13} fill="#3d4458" />
    </g>
  )
}

function AngleMark({ angle, captions }: Times) {
  // Half a turn points left along the level line, and the bed's angle is added to that. At 12
  // degrees the arc ends at about 407, 508, which is 62 pixels above the line.
  const a = Math.PI + (angle * Math.PI) / 180
  const [x, y] = [HINGE.x + 300 * Math.cos(a), LEVEL + 300 * Math.sin(a)]
  return (
    <g opacity={captions} fill="none">
      <path d={`M${HINGE.x} ${LEVEL}H420`} stroke="rgba(232,240,255,.25)" strokeWidth={2} strokeDasharray="6 8" />
      {angle !== 0 && <path d={`M${HINGE.x - 300} ${LEVEL}A300 300 0 0 1 ${x} ${y}`} stroke={C.gold} strokeWidth={3} />}
    </g>
  )
}

/**
 * SVG paints in order, so the order of the elements is the depth: the partner and the rear duvet,
 * then the mattress with the sleeper, then the front duvet that covers him, and the marks on top.
 * The head section reaches to x = 710 and the other starts at 696, so they overlap at the hinge.
 */
function BedSide(times: Times) {
  const { angle } = times
  return (
    <Svg>
      <defs>
        <linearGradient id="mattress" x2="0" y2="1">
          <stop stopColor="#1a2a5c" />
          <stop offset=".55" stopColor="#101b40" />
          <stop offset=".55" stopColor="#8b8578" />
          <stop offset="1" stopColor="#6f6a60" />
        </linearGradient>
        <linearGradient id="duvet" x2="0" y2="1">
          <stop stopColor="#dfe5f2" />
          <stop offset="1" stopColor="#a7b0c6" />
        </linearGradient>
        <radialGradient id="under">
          <stop stopColor="#ffe2b0" stopOpacity={0.55} />
          <stop offset="1" stopColor="#ffe2b0" stopOpacity={0} />
        </radialGradient>
      </defs>
      <ellipse cx={960} cy={700} rx={560} ry={22} fill="url(#under)" />
      <rect x={430} y={650} width={1060} height={34} rx={17} fill="#2b3040" stroke="rgba(232,240,255,.12)" />
      <g transform={`rotate(${angle} ${HINGE.x} ${HINGE.y})`}>
        <Partner />
      </g>
      <path d={duvet(angle)} transform="translate(-30 -18)" fill="#8b95b4" />
      <rect x={HINGE.x - 4} y={570} width={1490 - HINGE.x} height={72} rx={18} fill="url(#mattress)" />
      <path d={`M${HINGE.x + 8} 570H1476`} stroke={C.gold} strokeWidth={3} />
      <g transform={`rotate(${angle} ${HINGE.x} ${HINGE.y})`}>
        <rect x={430} y={570} width={HINGE.x - 420} height={72} rx={18} fill="url(#mattress)" />
        <path d={`M444 570H${HINGE.x + 8}`} stroke={C.gold} strokeWidth={3} />
        <Sleeper />
      </g>
      <Motor {...times} />
      <path d={duvet(angle)} fill="url(#duvet)" />
      <Waves {...times} />
      <AngleMark {...times} />
    </Svg>
  )
}

/** The last 2.4 seconds, the newest at the right. */
function Trace({ t, calmed, color }: Times) {
  // An even blend of the grey and the current colour, left to the browser because `color` is
  // already an rgba() text that mixColor can't read.
  const faded = `color-mix(in srgb, ${C.mist}, ${color})`
  const bar = (i: number) => {
    // Bars keep their places and each shows the moment 0.05 seconds after its neighbour's, from t
    // - 2.4 to t - 0.05, so the pattern appears to travel left.
    const then = t - 2.4 + 0.05 * i
    // Each bar uses the calm of its own moment, not the present one. Loud snores therefore stay
    // tall until they have moved out at the left. The 0.12 keeps a low ripple once all is quiet.
    const level = (1 - sm((then - calmed + 0.2) / 1.4)) * (0.25 + 0.75 * snoreAmp(then)) + 0.12
    // The sine differs from bar to bar and changes with t, which roughens the smooth curve into
    // something like a sound trace.
    const height = Math.max(3, 100 * level * (0.55 + 0.45 * Math.abs(Math.sin(1.7 * i + 9 * t))))
    const shape = { x: 11.3 * i, y: 55 - height / 2, width: 6, height, rx: 3 }
    // Only the newest seven bars, 41 to 47, take the full colour; the others are blended with grey
    // and grow fainter towards the left.
    return <rect key={i} {...shape} fill={i > 40 ? color : faded} opacity={0.4 + (0.6 * i) / 48} />
  }
  return (
    <svg viewBox="0 0 544 110" width={544} height={110} style={{ position: "absolute", left: 28, top: 96 }}>
      {Array.from({ length: 48 }, (_, i) => bar(i))}
    </svg>
  )
}

function Monitor({ of, times }: { of: SceneInput; times: Times }) {
  // The order matters: first the level before, then the one after. A list with a single number
  // takes 36 as its second. The reading moves between them with the calm, so 58 and 36 show 47
  // halfway.
  const [loud = 58, after = 36] = list(of, "loud").map(Number)
  const reading: CSSProperties = {
    position: "absolute",
    right: 28,
    top: 12,
    fontFamily: of.fonts.text,
    fontSize: 52,
    fontWeight: 300,
    lineHeight: 1.2,
    fontVariantNumeric: "tabular-nums",
    color: times.color,
  }
  const box = { left: 1180, top: 170, width: 600, height: 230, borderRadius: 24, boxSizing: "border-box" } as const
  const look = { background: "rgba(12,16,42,.75)", border: "1px solid rgba(169,155,255,.25)" }
  return (
    <div style={{ position: "absolute", ...box, ...look }}>
      <Text x={28} y={22} size={24} spacing={4} color={C.mist} room={400} glow={false} fonts={of.fonts}>
        {txt(of, "monitor")}
      </Text>
      <div style={reading}>
        {Math.round(mix(loud, after, times.calm))}
        <span style={{ marginLeft: 6, fontSize: 22, color: C.mist }}>dB</span>
      </div>
      <Trace {...times} />
    </div>
  )
}

function Quiet({ of, quiet }: { of: SceneInput; quiet: number }) {
  const row: CSSProperties = {
    position: "absolute",
    left: 1180,
    top: 420,
    display: "flex",
    alignItems: "center",
    gap: 12,
  }
  const words = txt(of, "calm")
  // A room of 550 plus the icon of 34 and the gap of 12 makes 596, so the row stays within the 600
  // of the monitor above it. Sixteen Chinese characters need 544 and keep their full size.
  const lettering = { fontFamily: of.fonts.text, ...fitted(words, 550, 30, 4), lineHeight: 1.2, color: C.teal }
  return (
    <div style={{ ...row, ...lettering, whiteSpace: "nowrap", opacity: quiet }}>
      <svg width={34} height={34} viewBox="0 0 34 34" fill="none" stroke={C.teal} strokeWidth={2.5}>
        <circle cx={17} cy={17} r={15} />
        <path d="M10 17.5l5 5l9.5 -10.5" strokeLinecap="round" strokeLinejoin="round" />
      </svg>
      {words}
    </div>
  )
}

const ROOM = "radial-gradient(circle at 40% 70%, #1d1d4a 0%, #0c0f2a 55%, #070a1c 100%)"
const FLOOR = "linear-gradient(90deg, rgba(232,240,255,0), rgba(232,240,255,.18), rgba(232,240,255,0))"

/**
 * The times are worked out once and handed to all parts, so the bed, the waves, the trace and the
 * reading can't drift apart. Meanwhile the night clock creeps from 03:10 to 03:14 over the length
 * of the scene.
 */
export default function Snore(props: SceneInput) {
  const times = snoreTimes(props)
  // `captions` brings in the angle and the motor's caption together, 0.4 seconds from the lifting
  // cue. The motor's caption alone fades again 3 seconds after that cue, once the 2.2 seconds of
  // lifting are over.
  const { t, dur, lifted, angle, captions, quiet } = times
  const { frame, fonts } = props
  return (
    <Root of={props} background={ROOM} opacity={fadeEdges(t, dur, 0.3, 0.3)}>
      <Motes frame={frame} amount={0.6} seed={21} opacity={0.6} rise={0.3} />
      <div style={{ position: "absolute", left: 0, top: 690, width: W, height: 3, background: FLOOR }} />
      <Room />
      <BedSide {...times} />
      <Text x={380} y={360} size={30} spacing={3} color={C.gold} opacity={captions} room={300} fonts={fonts}>
        {fmt(txt(props, "angleLabel"), { n: angle.toFixed(1) })}
      </Text>
      <Text
        x={HINGE.x}
        y={714}
        size={20}
        spacing={4}
        align="center"
        color="rgba(242,194,123,.8)"
        opacity={captions * (1 - sm((t - lifted - 3) / 0.6))}
        fonts={fonts}
      >
        {txt(props, "motor")}
      </Text>
      <Monitor of={props} times={times} />
      <Quiet of={props} quiet={quiet} />
      <NightBar minutes={mix(250, 254, t / dur)} k={0.35} fonts={fonts} />
      <DemoTag label={txt(props, "demo")} fonts={fonts} />
      <Rim strength={0.5} />
    </Root>
  )
}
