// The reaction as an equation: coefficients make both sides even, and every atom is counted.

export const meta = {
  title: "写成一个式子",
  description: "四种物质的反应式，系数随旁白落下，下面数每种原子在两边各有几个。换成别的反应也会照样数。",
  params: {
    part: "equation",
    eqTitle: { label: "标题", type: "text", default: "写成一个式子", maxLength: 10 },
    formulas: {
      label: "四个化学式",
      type: "list",
      default: ["CO2", "H2O", "C6H12O6", "O2"],
      min: 4,
      max: 4,
      maxLength: 10,
      help: "前两个在箭头左边；原子数按化学式计算",
    },
    coefs: {
      label: "四个系数",
      type: "list",
      item: "number",
      default: [6, 6, 1, 6],
      min: 4,
      max: 4,
      help: "1 不写出来",
    },
    names: {
      label: "四种物质的名字",
      type: "list",
      default: ["二氧化碳", "水", "葡萄糖", "氧气"],
      min: 4,
      max: 4,
      maxLength: 5,
    },
    coefCues: {
      label: "系数卡点词",
      type: "list",
      default: ["六个二氧化碳", "六个水", "一个葡萄糖", "六个氧气"],
      min: 4,
      max: 4,
      maxLength: 8,
    },
    arrowTop: { label: "箭头上面", type: "text", default: "光", maxLength: 6 },
    arrowBottom: { label: "箭头下面", type: "text", default: "叶绿体", maxLength: 6 },
    elements: { label: "数哪些元素", type: "list", default: ["C", "H", "O"], min: 1, max: 4, maxLength: 2 },
    elementNames: { label: "元素的名字", type: "list", default: ["碳", "氢", "氧"], min: 1, max: 4, maxLength: 3 },
    elementCues: {
      label: "元素卡点词",
      type: "list",
      default: ["碳是六个", "氢是十二个", "氧是十八个"],
      min: 1,
      max: 4,
      maxLength: 6,
    },
    leftLabel: { label: "左边", type: "text", default: "左边", maxLength: 4 },
    rightLabel: { label: "右边", type: "text", default: "右边", maxLength: 4 },
    unbalanced: { label: "没配平时", type: "text", default: "两边不一样多", maxLength: 8 },
    balanced: { label: "配平以后", type: "text", default: "原子一个不少", maxLength: 14 },
    balancedCue: { label: "配平卡点词", type: "text", default: "一个也不少", maxLength: 6 },
    traceElement: { label: "追踪的元素", type: "text", default: "C", maxLength: 2 },
    traceNote: { label: "它从哪里来", type: "text", default: "糖里的碳来自空气", maxLength: 18 },
    traceFrom: { label: "从第几项", type: "number", default: 0, min: 0, max: 3, step: 1, help: "从 0 数起" },
    traceTo: { label: "到第几项", type: "number", default: 2, min: 0, max: 3, step: 1 },
  },
}

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Positions further down are written in this 1920 by 1080 space. The real size of the frame enters
 * in intoFrame, so a layout number never has to allow for it.
 */
const W = 1920
const H = 1080

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first and slow at the end: half of the time already gives 1 - 0.5³ = 0.875. Because of
 * the clamp, callers can pass plain fractions such as (t - start) / seconds, which lie below 0
 * before a beat and above 1 after it.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * p is not clamped here, so callers pass a fraction that is already between 0 and 1. mix(1, 6,
 * 0.5) is 3.5.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // This is a React hook, so cues must run on every render and outside of conditions and loops, as
  // in the first line of Equation.
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // One sentence with word times is enough to make the lag 0 for the whole scene. Without them, a
  // cue that is found is moved back by the lag, so that the picture does not run ahead of the
  // voice.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // An empty phrase skips the search. The result is compared with undefined, not tested for
    // truth, so a word at second 0 still counts. The lag goes onto a found word but not onto the
    // fallback, which callers build from start() and which has it already.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // Without a sentence i the fallback comes back unchanged. Equation chains these calls, so a
    // scene with no narration still plays: its four sections then begin at 0.4, 4.0, 10.4 and 17.4
    // seconds.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string is a valid choice and stays empty. A value of another type, or none, makes way
  // for the default.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * The first array that has entries wins, the given one before the default, so an emptied list
 * shows the default again. Entries come out as strings even if they were numbers, which is why
 * Equation converts the coefficients back.
 */
function list({ params }: SceneInput, key: string): string[] {
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

/**
 * The first finite number wins, the given one before the default, and 0 is the last resort. A
 * given 0 is kept, since the test asks for a finite number and not for a truthy one.
 */
function num({ params }: SceneInput, key: string): number {
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/**
 * The entries of params differ in form: part is a bare string, the others are objects. The cast
 * and the optional chaining let an entry without a default, or an unknown key, give undefined
 * instead of an error.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Arrays and other objects must become NaN here. Number([]) is 0 and Number(["3"]) is 3, so num
 * would otherwise take a list for a number.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio keeps the whole picture in view and leaves bars on the other axis. A frame
  // of 1080 × 1920 gives min(0.5625, 1.78) = 0.5625, so the picture is 607.5 high and moves down
  // by 656.25.
  const fit = Math.min(width / W, height / H)
  // The scale is applied first and the shift after it, in pixels of the frame. This needs the
  // origin at the upper left corner, as set below; around the default origin in the middle, the
  // picture would land elsewhere.
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/**
 * The viewBox has the size of the element itself, so a unit of the drawing equals a pixel of the
 * stage, and SVG layers and divs share their coordinates. A given style comes last and can
 * override the rest.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

// Texts

type Anchor = "start" | "middle" | "end"

/** The size at which a text fits into its room. Chinese characters are square, all others about half as wide. */
function fitted(size: number, text: string, room = Number.POSITIVE_INFINITY): number {
  // The width is counted in units of the type size: 叶绿体 is 3, O2 is 1.12. In a room of 200, six
  // Chinese characters at size 36 shrink to 200 / 6 = 33.3, while three stay at 36. An empty text
  // divides by 0, gets Infinity, and so keeps its size.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  return Math.min(size, room / width)
}

type LabelProps = {
  x: number
  y: number
  color: string
  children: string
  size?: number
  anchor?: Anchor
  weight?: number
  spacing?: number
  opacity?: number
  /** Smaller type where the text would be wider. */
  room?: number
  /** The colour of a rim that sets the letters off from what lies behind them. */
  halo?: string
}

/**
 * children has to be a plain string, because fitted measures it. The rim is a stroke 8 wide, and
 * the paint order puts it under the fill; drawn on top, it would eat 4 units into the letters from
 * either side.
 */
function Label({ children, size = 34, anchor = "start", weight = 600, spacing = 1, room, ...rest }: LabelProps) {
  const { x, y, color, opacity, halo } = rest
  return (
    <text
      x={x}
      y={y}
      fill={color}
      opacity={opacity}
      textAnchor={anchor}
      fontSize={fitted(size, children, room)}
      fontWeight={weight}
      letterSpacing={spacing}
      {...(halo && { stroke: halo, strokeWidth: 8, strokeLinejoin: "round", paintOrder: "stroke" })}
    >
      {children}
    </text>
  )
}
// end of kit

// kit
const INK = "#1f3b2b"
const MUTED = "#5b7262"
const PAPER = "#fbf9ee"
const PANEL = "rgba(255,255,255,.82)"
const LEAF = "#3e9b4f"
const LEAF_DARK = "#2b6b39"
const SUN = "#f5b301"
const SUN_SOFT = "#fff1b8"
const SUGAR = "#ef951c"
const OXY = "#e2513b"
const SUGAR_TEXT = "#a85f00"
const ENERGY_TEXT = "#8a5a00"
const OK = "#2f9a50"
const ERR = "#d8463a"
/**
 * The same dark tone serves the carbon balls, the carbon dots of the tally and the arrow of the
 * trace, so that they read as one thing.
 */
const C_ATOM = "#3b4352"
const O_ATOM = "#e2513b"

const DEG = Math.PI / 180

/** Goes a tenth too far, and comes back. */
function outBack(v: number): number {
  // left runs from -1 to 0. At v = 0 the sum is 1 - 2.7 + 1.7 = 0, at v = 0.5 it is 1.0875, the
  // peak of about 1.1 comes near v = 0.58, and it ends at exactly 1.
  const left = clamp(v) - 1
  return 1 + 2.7 * left ** 3 + 1.7 * left ** 2
}

/** 1 at second `at`, and 0 from `w` seconds on either side of it. */
const blip = (t: number, at: number, w = 0.5) => Math.max(0, 1 - Math.abs(t - at) / w)

// The ground

function PaperStage({ children, sun = 1, input }: { children: ReactNode; sun?: number; input: SceneInput }) {
  // The outer div covers the real frame, so bars beside the scaled picture have the colour of
  // paper. The inner one cuts off what leaves the picture, such as the waves that begin at y =
  // 1120. children come last and lie on top.
  const glow = "rgba(255,226,120,.55) 0%, rgba(255,236,160,.22) 22%, rgba(255,236,160,0) 42%"
  return (
    <div style={{ position: "absolute", inset: 0, background: PAPER, color: INK, fontFamily: input.fonts.text }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        <div style={{ ...FILL, background: `linear-gradient(${PAPER} 0%, #f3f6e2 62%, #e8f1d4 100%)` }} />
        <div style={{ ...FILL, background: `radial-gradient(circle at 92% 6%, ${glow})`, opacity: sun }} />
        <Svg>
          {[-80, 440, 960, 1480].map(x => (
            <path
              key={x}
              d={`M${x} 1120C${x + 200} 880 ${x + 260} 700 ${x + 500} 560`}
              fill="none"
              stroke={LEAF}
              strokeOpacity={0.06}
              strokeWidth={3}
            />
          ))}
        </Svg>
        <div style={FILL}>{children}</div>
      </div>
    </div>
  )
}

// Labels and arrows

function textWidth(text: string, size: number): number {
  // These widths are a little larger than those in fitted, as they size the box around a text, and
  // letter spacing needs some room as well.
  return [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? 0.58 : 1.02), 0) * size
}

type TagProps = {
  x: number
  y: number
  text: string
  color?: string
  bg?: string
  size?: number
  opacity?: number
  anchor?: "start" | "middle" | "end"
  textColor?: string
}

/**
 * y is close to the baseline: the box reaches 1.08 sizes above it and 0.54 below. Six Chinese
 * characters at size 34 give 208 + 41 = 249, so with the anchor "end" at 1780 the box begins at
 * 1531. The text itself is centred in the box whatever the anchor.
 */
function Tag({ x, y, text, color = LEAF_DARK, bg = PANEL, size = 30, opacity = 1, ...rest }: TagProps) {
  const { anchor = "middle", textColor = color } = rest
  const width = textWidth(text, size) + 1.2 * size
  const left = x - { start: 0, middle: width / 2, end: width }[anchor]
  return (
    <g opacity={opacity}>
      <rect
        x={left}
        y={y - 1.08 * size}
        width={width}
        height={1.62 * size}
        rx={0.5 * size}
        fill={bg}
        stroke={color}
        strokeOpacity={0.55}
        strokeWidth={2.5}
      />
      <Label x={left + width / 2} y={y + 0.08 * size} size={size} weight={700} anchor="middle" color={textColor}>
        {text}
      </Label>
    </g>
  )
}

type DartProps = {
  from: readonly [x: number, y: number]
  to: readonly [x: number, y: number]
  /** What a curved one bends towards. */
  by?: readonly [x: number, y: number]
  color?: string
  width?: number
  head?: number
  opacity?: number
  dash?: string
  /** How much of it is drawn. */
  p?: number
}

function Dart({ from, to, by, color = INK, width = 5, head = 20, opacity = 1, dash, p = 1 }: DartProps) {
  const q = clamp(p)
  // The head keeps its full size however short the shaft is, so a barely begun arrow would show as
  // a lone triangle.
  if (q <= 0.01) return null
  // With the bend halfway between the ends the curve becomes a straight line, so one path serves
  // both kinds.
  const bend = by ?? [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]
  // The first part of a curve is a curve too: its own bend and end lie on the lines between the whole one's points.
  const between = (a: readonly number[], b: readonly number[]) => [mix(a[0], b[0], q), mix(a[1], b[1], q)]
  const turn = between(from, bend)
  // Take q = 0.5 from (0, 0) to (100, 0) with the bend at (50, -100): turn is (25, -50), the point
  // between bend and end is (75, -50), and the tip lies between these two at (50, -50).
  const tip = between(turn, between(bend, to))
  // A curve arrives at its end in the direction from its bend, so the line from turn to tip gives
  // the head its angle at any stage of drawing.
  const angle = Math.atan2(tip[1] - turn[1], tip[0] - turn[0])
  const [ux, uy] = [Math.cos(angle), Math.sin(angle)]
  // The shaft stops at the base of the head. Drawn up to the tip, its broad round end would stick
  // out beside the point.
  const neck = [tip[0] - head * ux, tip[1] - head * uy]
  const side = (w: number) => `${neck[0] - w * uy} ${neck[1] + w * ux}`
  return (
    <g opacity={opacity}>
      <path
        d={`M${from.join(" ")}Q${turn.join(" ")} ${neck.join(" ")}`}
        fill="none"
        stroke={color}
        strokeWidth={width}
        strokeLinecap="round"
        strokeDasharray={dash}
      />
      <path d={`M${tip.join(" ")}L${side(0.55 * head)}L${side(-0.55 * head)}Z`} fill={color} />
    </g>
  )
}

// Formulas

/** The elements of a formula in their order, each with its number of atoms. */
function parseFormula(formula: string): [element: string, count: number][] {
  // C6H12O6 gives C 6, H 12, O 6. An element without digits counts as 1, and a figure before the
  // first element is passed over, since a match begins with a capital letter.
  return [...formula.matchAll(/([A-Z][a-z]?)(\d*)/g)].map(([, element, digits]) => [element, Number(digits || 1)])
}

/**
 * Adds up an element that is written more than once: CH3COOH has C 1 + 1, H 3 + 1 and O 1 + 1. An
 * element that is absent has no entry, so readers supply the 0.
 */
function atomCount(formula: string): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const [element, count] of parseFormula(formula)) counts[element] = (counts[element] ?? 0) + count
  return counts
}

type ChemProps = {
  x: number
  y: number
  formula: string
  size?: number
  color?: string
  anchor?: "start" | "middle" | "end"
  weight?: number
  opacity?: number
}

/** A formula with its figures lowered; a figure at its start is a coefficient. */
function Chem({ x, y, formula, size = 60, color = INK, anchor = "middle", weight = 800, opacity }: ChemProps) {
  // The first pattern takes a leading figure together with the letters after it: 6CO2 splits into
  // 6CO and 2, C6H12O6 into C, 6, H, 12, O, 6. Later figures stand alone and can be lowered.
  const runs = formula.match(/^\d*\D*|\d+|\D+/g) ?? []
  let lowered = 0
  return (
    <text x={x} y={y} fontSize={size} fontWeight={weight} fill={color} opacity={opacity} textAnchor={anchor}>
      {runs.map((run, i) => {
        const depth = i && /^\d/.test(run) ? 0.24 * size : 0
        // dy shifts a run relative to the one before it, and the shift stays in force for what
        // follows. Hence the difference: at size 60, H2O gets 0, 14.4 and -14.4. The runs must be
        // visited in order, as lowered is carried along.
        const dy = depth - lowered
        lowered = depth
        return (
          <tspan key={i} dy={dy} fontSize={depth ? 0.62 * size : size}>
            {run}
          </tspan>
        )
      })}
    </text>
  )
}

/**
 * An estimate in the measures of Chem: 0.372 is 0.6 of the reduced figure size 0.62. C6H12O6 at 88
 * comes to (3 × 0.7 + 4 × 0.372) × 88 = 316.
 */
const chemWidth = (formula: string, size: number) =>
  [...formula].reduce((sum, char) => sum + (/\d/.test(char) ? 0.372 : 0.7), 0) * size

// Molecules. `id` names the shades of the layer that they are drawn in, and `s` is about an atom's width.

const ATOM_R: Record<string, number> = { C: 0.58, O: 0.62, H: 0.4 }

const SHADES: Record<string, readonly [inner: string, outer: string]> = {
  C: ["#6e7789", C_ATOM],
  O: ["#ff8e78", O_ATOM],
  H: ["#ffffff", "#e4ebe6"],
  X: ["#b6e09a", LEAF],
}

/**
 * The gradient must exist under this id, so an AtomDefs with the same id has to be in the
 * document. Elements without shades of their own share X.
 */
const shadeOf = (id: string, element: string) => `url(#${id}-${element in SHADES ? element : "X"})`

function AtomDefs({ id }: { id: string }) {
  return (
    <defs>
      {Object.entries(SHADES).map(([key, [inner, outer]]) => (
        <radialGradient key={key} id={`${id}-${key}`} cx={0.35} cy={0.32} r={0.75}>
          <stop offset={0} stopColor={inner} />
          <stop offset={1} stopColor={outer} />
        </radialGradient>
      ))}
    </defs>
  )
}

type AtomProps = { id: string; el: string; x: number; y: number; s: number; opacity?: number }

function Atom({ id, el, x, y, s, opacity }: AtomProps) {
  const rim = el === "H" ? { stroke: "#8d9b93", strokeWidth: 2 } : { stroke: "rgba(0,0,0,.18)", strokeWidth: 1.5 }
  return <circle cx={x} cy={y} r={(ATOM_R[el] ?? 0.55) * s} fill={shadeOf(id, el)} opacity={opacity} {...rim} />
}

type BondProps = { x1: number; y1: number; x2: number; y2: number; s: number; double?: boolean }

/**
 * (nx, ny) stands at a right angle to the bond and is a tenth of s long; the two lines of a double
 * bond lie that far to either side. The ends must differ, as their distance is a divisor.
 */
function Bond({ x1, y1, x2, y2, s, double }: BondProps) {
  const length = Math.hypot(x2 - x1, y2 - y1)
  const [nx, ny] = [(-(y2 - y1) / length) * 0.1 * s, ((x2 - x1) / length) * 0.1 * s]
  return (
    <g stroke="#9aa59e" strokeWidth={(double ? 0.09 : 0.11) * s} strokeLinecap="round">
      {(double ? [1, -1] : [0]).map(k => (
        <line key={k} x1={x1 + k * nx} y1={y1 + k * ny} x2={x2 + k * nx} y2={y2 + k * ny} />
      ))}
    </g>
  )
}

type Ball = readonly [element: string, x: number, y: number, scale?: number]
/**
 * Positions are in units of s, and bonds hold indexes into balls, so reordering the balls means
 * renumbering the bonds.
 */
type Shape = { balls: readonly Ball[]; bonds: readonly (readonly [from: number, to: number])[]; double?: boolean }

/**
 * Starts at the top and goes clockwise, as y points down: corner 0 is at -90°, corner 5 at 210°,
 * on the upper left.
 */
const hexagon = (r: number) =>
  Array.from({ length: 6 }, (_, i) => [r * Math.cos((60 * i - 90) * DEG), r * Math.sin((60 * i - 90) * DEG)] as const)

const RING = /* @__PURE__ */ hexagon(1.05)

/**
 * The sugar is a simplified picture and plays no part in counting, which works from the formula.
 * Its ball 0 hangs outside the ring, so ring corner 5 is ball 6, and the bond [6, 0] joins the
 * two. The sides of the ring come from Hexagon.
 */
const SHAPES: Record<string, Shape> = {
  CO2: {
    balls: [
      ["O", -1.15, 0],
      ["C", 0, 0],
      ["O", 1.15, 0],
    ],
    bonds: [
      [0, 1],
      [1, 2],
    ],
    double: true,
  },
  H2O: {
    balls: [
      ["O", 0, -0.12],
      ["H", -0.78, 0.6],
      ["H", 0.78, 0.6],
    ],
    bonds: [
      [0, 1],
      [0, 2],
    ],
  },
  O2: {
    balls: [
      ["O", -0.55, 0],
      ["O", 0.55, 0],
    ],
    bonds: [[0, 1]],
    double: true,
  },
  C6H12O6: {
    balls: [
      ["C", RING[5][0] - 0.2, RING[5][1] - 0.85, 0.75],
      ...RING.map(([x, y], i): Ball => [i ? "C" : "O", x, y, 0.8]),
    ],
    bonds: [[6, 0]],
  },
}

/** Of a formula without a shape of its own: a cluster of its atoms. */
function clusterOf(formula: string): Shape {
  // At most three atoms of an element and six in all, so a long formula stays a small cluster:
  // C2H6O gives C, C, H, H, H, O. The first sits in the middle, and steps of 2.4 radians spread
  // the others around it.
  const elements = parseFormula(formula).flatMap(([element, count]) => Array<string>(Math.min(count, 3)).fill(element))
  const balls = elements.slice(0, 6).map((element, i): Ball => {
    const r = i ? 0.75 : 0
    return [element, r * Math.cos(2.4 * i), r * Math.sin(2.4 * i)]
  })
  return { balls, bonds: [] }
}

type MoleculeProps = {
  id: string
  formula: string
  x: number
  y: number
  s?: number
  angle?: number
  opacity?: number
}

function Molecule({ id, formula, x, y, s = 40, angle = 0, opacity }: MoleculeProps) {
  // hasOwn keeps a formula text that happens to equal a built-in property name of objects from
  // being looked up as a shape.
  const { balls, bonds, double } = Object.hasOwn(SHAPES, formula) ? SHAPES[formula] : clusterOf(formula)
  return (
    <g transform={`translate(${x} ${y}) rotate(${angle})`} opacity={opacity}>
      {formula === "C6H12O6" && <Hexagon r={1.05 * s} width={0.14 * s} />}
      {bonds.map(([a, b]) => {
        const ends = { x1: balls[a][1] * s, y1: balls[a][2] * s, x2: balls[b][1] * s, y2: balls[b][2] * s }
        return <Bond key={`${a}-${b}`} {...ends} s={s} double={double} />
      })}
      {balls.map(([el, bx, by, scale = 1], i) => (
        <Atom key={i} id={id} el={el} x={bx * s} y={by * s} s={scale * s} />
      ))}
    </g>
  )
}

function Hexagon({ r, width }: { r: number; width: number }) {
  const points = hexagon(r).join(" ")
  return <polygon points={points} fill={SUN_SOFT} stroke={SUGAR} strokeWidth={width} strokeLinejoin="round" />
}

type TokenProps = { x: number; y: number; s?: number; opacity?: number }

function Mark({ x, y, ok = true, s = 26, opacity }: TokenProps & { ok?: boolean }) {
  const [a, b] = [0.42 * s, 0.36 * s]
  const stroke = ok ? `M${-a} ${0.04 * s}L${-0.1 * s} ${b}L${a} ${-b}` : `M${-b} ${-b}L${b} ${b}M${b} ${-b}L${-b} ${b}`
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <circle r={s} fill={ok ? OK : ERR} />
      <path d={stroke} fill="none" stroke="#fff" strokeWidth={0.2 * s} strokeLinecap="round" strokeLinejoin="round" />
    </g>
  )
}
// end of kit

const EQ_Y = 488
const STACK_Y = 300
/**
 * Shared by chemWidth in the layout and by Chem in the drawing. If they used different sizes,
 * signs and formulas would drift apart.
 */
const EQ_SIZE = 88
const ROOM = { coef: 60, plus: 110, arrow: 240 }
const EL_COLOR: Record<string, string> = { C: C_ATOM, H: "#b7c4bc", O: O_ATOM }

type Term = { formula: string; coef: number; name: string; x: number; center: number; landsAt: number; landed: number }

/** Where the formulas begin, the middles of the terms, and the signs between them. */
function layoutEq(formulas: readonly string[], coefs: readonly number[]) {
  // A coefficient above 1 gets its room from the start, before it lands, so the formulas do not
  // move when it does.
  const rooms = coefs.map(coef => (coef > 1 ? ROOM.coef : 0))
  const widths = formulas.map((formula, i) => rooms[i] + chemWidth(formula, EQ_SIZE))
  const signs = [ROOM.plus, ROOM.arrow, ROOM.plus, 0]
  const total = [...widths, ...signs].reduce((sum, width) => sum + width, 0)
  // x walks along the row. With the default values the terms are 216, 216, 316 and 154 wide, with
  // the signs 1362, so the row begins at 279; the first formula stands at 339 behind its
  // coefficient, and the arrow is centred at 941.
  let x = 960 - total / 2
  const places = widths.map((width, i) => {
    const place = { x: x + rooms[i], center: x + width / 2, sign: x + width + signs[i] / 2 }
    x += width + signs[i]
    return place
  })
  return { places, plus: [places[0].sign, places[2].sign], arrow: places[1].sign }
}

/** The atoms of an element on one side: as they are drawn while a coefficient lands, and as they count. */
function atomsOf(element: string, terms: readonly Term[]) {
  // live glides with the landing and feeds figures and dots; settled jumps from 1 to the
  // coefficient once landed is exactly 1, and decides about equality. For O by default, the left
  // goes from 2 + 1 = 3 to 12 + 6 = 18, the right from 6 + 2 = 8 to 6 + 12 = 18.
  const sum = (weigh: (term: Term) => number) =>
    terms.reduce((all, term) => all + (atomCount(term.formula)[element] ?? 0) * weigh(term), 0)
  return {
    live: sum(({ coef, landed }) => mix(1, coef, landed)),
    settled: sum(({ coef, landed }) => (landed >= 1 ? coef : 1)),
  }
}

function Equation(props: SceneInput) {
  const { t, start, at } = cues(props)
  const s0 = start(0, 0.4)
  const s1 = start(1, s0 + 3.6)
  const s2 = start(2, s1 + 6.4)
  const s3 = start(3, s2 + 7)
  // The layout has signs for four terms, and the drawing reads terms[3] directly, so exactly four
  // formulas are needed here.
  const formulas = list(props, "formulas").slice(0, 4)
  // Coefficients become whole numbers from 1 upwards: 2.4 gives 2, while 0, a negative number or a
  // text that is no number gives 1. Stack relies on this, as it uses the coefficient as a length
  // and a divisor.
  const coefs = formulas.map((_, i) => Math.max(1, Math.round(Number(list(props, "coefs")[i]) || 1)))
  const { places, plus, arrow } = layoutEq(formulas, coefs)
  const terms = formulas.map((formula, i): Term => {
    const landsAt = at(list(props, "coefCues")[i] ?? "", s1 + 0.6 + 1.4 * i)
    // Begins 0.05 s before the word and is complete 0.45 s after it. The clamped curve ends at
    // exactly 1, which the settled count waits for.
    const landed = sm((t - landsAt + 0.05) / 0.5)
    return { formula, coef: coefs[i], name: list(props, "names")[i] ?? "", ...places[i], landsAt, landed }
  })
  const rows = list(props, "elements").map((element, i) => ({
    element,
    name: list(props, "elementNames")[i] ?? element,
    cueT: at(list(props, "elementCues")[i] ?? "", s2 + 1 + 1.3 * i),
    left: atomsOf(element, terms.slice(0, 2)),
    right: atomsOf(element, terms.slice(2)),
  }))
  // Worked out anew for each frame from the listed elements alone. By default it turns true when
  // the last coefficient has landed; until then the praise stays away even if its word has been
  // spoken.
  const isBalanced = rows.every(({ left, right }) => left.settled === right.settled)
  const balancedT = at(txt(props, "balancedCue"), s2 + 5)
  const trace = sm((t - s3 + 0.05) / 0.7)
  const traced = txt(props, "traceElement")
  // Brought to whole numbers from 0 to 3, because they serve as indexes into terms.
  const ends = [num(props, "traceFrom"), num(props, "traceTo")].map(end => clamp(Math.round(end), 0, 3))
  // Things appear from left to right, a quarter of a second apart. The signs share the numbers of
  // the terms: the pluses use 1 and 3, the arrow 2.
  const shown = (i: number) => out3((t - 0.12 - 0.25 * i) / 0.45)
  return (
    <PaperStage input={props}>
      <Svg>
        <AtomDefs id="eq" />
        <Label x={140} y={128} size={42} weight={800} color={MUTED} opacity={out3((t - 0.1) / 0.5)}>
          {txt(props, "eqTitle")}
        </Label>
        <Tag
          x={1780}
          y={124}
          text={txt(props, "unbalanced")}
          size={34}
          color={ERR}
          anchor="end"
          opacity={out3((t - s0 - 1.4) / 0.4) * (1 - sm((t - terms[3].landsAt - 0.6) / 0.4))}
        />
        {isBalanced && <Balanced text={txt(props, "balanced")} p={(t - balancedT + 0.1) / 0.5} />}
        {terms.map((term, i) => (
          <g key={i} opacity={shown(i)}>
            <Stack term={term} t={t} traced={traced && ends.includes(i) ? trace : 0} />
            <Written term={term} />
          </g>
        ))}
        {plus.map((x, i) => (
          <text
            key={i}
            x={x}
            y={EQ_Y}
            fontSize={84}
            fontWeight={700}
            textAnchor="middle"
            fill={MUTED}
            opacity={shown(2 * i + 1)}
          >
            +
          </text>
        ))}
        <g opacity={shown(2)}>
          <Dart from={[arrow - 84, EQ_Y - 28]} to={[arrow + 84, EQ_Y - 28]} color={LEAF} width={8} head={28} />
          <Label x={arrow} y={EQ_Y - 60} size={36} weight={800} anchor="middle" color={ENERGY_TEXT} room={200}>
            {txt(props, "arrowTop")}
          </Label>
          <Label x={arrow} y={EQ_Y + 24} size={36} weight={800} anchor="middle" color={LEAF_DARK} room={200}>
            {txt(props, "arrowBottom")}
          </Label>
        </g>
        <Trace from={terms[ends[0]].center} to={terms[ends[1]].center} p={trace} note={txt(props, "traceNote")} />
        <g opacity={out3((t - s0 - 1.2) / 0.5)}>
          {["leftLabel", "rightLabel"].map((key, i) => (
            <Label key={key} x={[330, 1600][i]} y={612} size={36} weight={700} anchor="middle" color={MUTED}>
              {txt(props, key)}
            </Label>
          ))}
        </g>
        {rows.map((row, i) => {
          const isTraced = row.element === traced
          // The light of a row's own word goes out when the trace begins, and the traced row is
          // lit by the trace instead. For a moment both can add up to more than 1, hence the clamp
          // below. The other rows fade to 0.4.
          const lit = sm((t - row.cueT + 0.05) / 0.3) * (1 - sm((t - s3) / 0.5)) + (isTraced ? trace : 0)
          const opacity = out3((t - s0 - 1.2 - 0.15 * i) / 0.45) * (isTraced ? 1 : 1 - 0.6 * trace)
          return <Tally key={i} row={row} y={676 + 78 * i} lit={clamp(lit)} opacity={opacity} />
        })}
      </Svg>
    </PaperStage>
  )
}

/**
 * p arrives unclamped, as both curves clamp it. The shift stands before the scale, so the tag
 * grows from its right end at (1780, 124), where the tag for the unbalanced state has been.
 */
function Balanced({ text, p }: { text: string; p: number }) {
  return (
    <g opacity={out3(p)} transform={`translate(1780 124) scale(${0.85 + 0.15 * outBack(p)})`}>
      <Tag x={0} y={0} text={`✓ ${text}`} size={38} color={OK} bg="#eaf7e6" anchor="end" />
    </g>
  )
}

/** As many molecules as the coefficient says. The first is large in the middle until the others come. */
function Stack({
  term: { formula, coef, name, center, landsAt, landed },
  t,
  traced,
}: {
  term: Term
  t: number
  traced: number
}) {
  const isBig = formula.length > 4
  // Six molecules make 3 columns and 2 rows, four make 2 and 2, one stands alone.
  const columns = coef > 4 ? 3 : Math.min(coef, 2)
  const rows = Math.ceil(coef / columns)
  const across = isBig ? 110 : formula === "CO2" ? 92 : 70
  const s = isBig ? 34 : formula === "CO2" ? 18 : 21
  // With a coefficient of 1 nothing has to make room, so the molecule has its final size from the
  // start.
  const together = coef > 1 ? landed : 1
  const hot = blip(t, landsAt + 0.3, 0.9) + 0.8 * traced
  return (
    <g>
      <circle cx={center} cy={STACK_Y} r={isBig ? 92 : 112} fill={SUN_SOFT} opacity={0.55 * Math.min(1, hot)} />
      {Array.from({ length: coef }, (_, j) => {
        // The first molecule shrinks from 1.9 to 1 while it moves to its place; the others pop up
        // 0.05 s apart. One that has not begun yet has scale 0 and is left out.
        const scale = j ? outBack((t - landsAt - 0.05 * j) / 0.4) : mix(1.9, 1, together)
        if (scale <= 0.01) return null
        // Offsets are measured from the middle of the grid: six CO2 stand at -92, 0 and 92. The
        // factor together lets them spread out from the centre.
        const x = center + ((j % columns) - (columns - 1) / 2) * across * together
        const y = STACK_Y + (Math.floor(j / columns) - (rows - 1) / 2) * (isBig ? 0 : 76) * together
        return (
          <g key={j} transform={`translate(${x} ${y}) scale(${scale})`}>
            <Molecule id="eq" formula={formula} x={0} y={0} s={s} angle={j % 2 ? 4 : -4} />
          </g>
        )
      })}
      <Label x={center} y={STACK_Y + 104} size={36} weight={700} anchor="middle" color={MUTED}>
        {name}
      </Label>
    </g>
  )
}

/**
 * The coefficient falls 60 units onto the line and is fully visible at half of the landing, when
 * it is 7.5 above its place. Its right edge is 10 left of the formula, inside the room that the
 * layout kept. A 1 is not written.
 */
function Written({ term: { formula, coef, x, landed } }: { term: Term }) {
  const color = { O2: OXY, C6H12O6: SUGAR_TEXT }[formula] ?? INK
  return (
    <g>
      {coef > 1 && (
        <text
          x={x - 10}
          y={EQ_Y - (1 - out3(landed)) * 60}
          fontSize={92}
          fontWeight={900}
          textAnchor="end"
          fill={SUGAR}
          opacity={sm(2 * landed)}
        >
          {coef}
        </text>
      )}
      <Chem x={x} y={EQ_Y} formula={formula} size={EQ_SIZE} color={color} anchor="start" />
    </g>
  )
}

function Trace({ from, to, p, note }: { from: number; to: number; p: number; note: string }) {
  const [middle, top] = [(from + to) / 2, STACK_Y - 90]
  // Pulls both ends of the arc 20 units towards each other, whichever way the arrow points.
  const inward = from < to ? 20 : -20
  return (
    <g opacity={p}>
      <Dart
        from={[from + inward, top]}
        by={[middle, STACK_Y - 250]}
        to={[to - inward, top]}
        color={C_ATOM}
        width={6}
        head={24}
        p={p}
      />
      <Tag x={middle} y={STACK_Y - 156} text={note} size={32} color={C_ATOM} bg="#fff" />
    </g>
  )
}

type Count = ReturnType<typeof atomsOf>
type TallyProps = {
  row: { element: string; name: string; left: Count; right: Count }
  y: number
  lit: number
  opacity: number
}

/**
 * Figures and dots follow the live counts, but the mark on the right compares the settled ones, so
 * it does not flicker while numbers run. Dots grow outwards from the middle: 18 of them end at 846
 * - 17 × 26 = 404, clear of the figure at 330.
 */
function Tally({ row: { element, name, left, right }, y, lit, opacity }: TallyProps) {
  const frame = lit > 0.05 ? { fill: SUN_SOFT, stroke: SUN, strokeWidth: 2 } : { fill: "rgba(255,255,255,.55)" }
  const rim = element === "H" ? { stroke: "#8d9b93", strokeWidth: 2 } : {}
  return (
    <g opacity={opacity} transform={`translate(0 ${y})`}>
      <rect x={150} y={-44} width={1620} height={68} rx={20} opacity={0.6 + 0.4 * lit} {...frame} />
      <Figure x={330} anchor="end" value={left.live} />
      <Figure x={1600} anchor="start" value={right.live} />
      <Dots x={846} step={-26} count={left.live} element={element} />
      <Dots x={1074} step={26} count={right.live} element={element} />
      <circle cx={912} cy={-10} r={20} fill={shadeOf("eq", element)} {...rim} />
      <Label x={958} y={2} size={36} weight={900} color={INK} room={84}>
        {name}
      </Label>
      {left.settled === right.settled ? (
        <Mark x={1710} y={-10} s={22} />
      ) : (
        <text x={1710} y={4} fontSize={44} fontWeight={900} textAnchor="middle" fill={ERR}>
          ≠
        </text>
      )}
    </g>
  )
}

const Figure = ({ x, anchor, value }: { x: number; anchor: "start" | "end"; value: number }) => (
  <text x={x} y={4} fontSize={44} fontWeight={900} textAnchor={anchor} fill={INK}>
    {Math.round(value)}
  </text>
)

/** A dot for each atom; the last one grows with the fraction. */
function Dots({ x, step, count, element }: { x: number; step: number; count: number; element: string }) {
  const rim = element === "H" ? { stroke: "#8d9b93", strokeWidth: 1.5 } : {}
  // The tiny subtraction keeps a rounding error just above a whole number from adding another dot.
  // A count of 3.5 gives four dots, and the fourth is sized by outBack(0.5).
  return Array.from({ length: Math.ceil(count - 1e-6) }, (_, j) => (
    <circle key={j} cx={x + step * j} cy={-10} r={10 * outBack(count - j)} fill={EL_COLOR[element] ?? LEAF} {...rim} />
  ))
}

export default function PsEquation(props: SceneInput) {
  return <Equation {...props} />
}
