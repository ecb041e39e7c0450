// What the film's scenes share beside the clock, params and texts of the mathematics films: the colours, labels and
// arrows, molecules that are drawn from their formulas, and the plant.
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { FILL, fitted, intoFrame, Label, mix, out3, Svg, sm } from "../math-circle-area/kit.tsx"

export const INK = "#1f3b2b"
export const MUTED = "#5b7262"
export const PAPER = "#fbf9ee"
export const PANEL = "rgba(255,255,255,.82)"
export const EDGE = "rgba(46,110,60,.22)"
export const LEAF = "#3e9b4f"
export const LEAF2 = "#79c25d"
export const LEAF3 = "#a9da7c"
export const LEAF_DARK = "#2b6b39"
export const SUN = "#f5b301"
export const SUN2 = "#ffd84d"
export const SUN_SOFT = "#fff1b8"
/** Blue, orange and red stand for water, sugar and oxygen, and for nothing else. */
export const WATER = "#2f8ad6"
export const SUGAR = "#ef951c"
export const OXY = "#e2513b"
export const SUGAR_TEXT = "#a85f00"
export const ENERGY_TEXT = "#8a5a00"
export const CO2C = "#56606f"
export const SOIL = "#b07c52"
export const SOIL2 = "#8d6040"
export const TRUNK = "#8a5a3b"
export const TRUNK2 = "#6e4630"
export const OK = "#2f9a50"
export const ERR = "#d8463a"
export const C_ATOM = "#3b4352"
/**
 * Has the same value as OXY, so that atoms and bubbles of oxygen match. Nothing ties the two
 * constants together: a change to one has to be repeated in the other.
 */
export const O_ATOM = "#e2513b"

export const DEG = Math.PI / 180

/** Goes a tenth too far, and comes back. */
export function outBack(v: number): number {
  // Shifting the input to run from -1 to 0 makes the curve land exactly on 1 at the end, since
  // both powers vanish there. At v = 0 it gives 1 - 2.7 + 1.7 = 0, and near v = 0.58 it peaks at
  // about 1.1. The result can therefore exceed 1, which matters to callers that use it as an
  // opacity or a share.
  const left = clamp(v) - 1
  return 1 + 2.7 * left ** 3 + 1.7 * left ** 2
}

/** 1 at second `at`, and 0 from `w` seconds on either side of it. */
export const blip = (t: number, at: number, w = 0.5) => Math.max(0, 1 - Math.abs(t - at) / w)

/** How far something has come that begins just before its word. */
export const arrived = (t: number, at: number, seconds = 0.45) => out3((t - at + 0.1) / seconds)

/** Where a particle of a stream is on its way: from 0 to 1, again and again, and negative before the stream begins. */
export const phase = (t: number, from: number, rate: number, offset: number) => ((t - from) * rate + offset) % 1

/** A particle comes and goes softly, and is not there before its stream. */
export const loopAlpha = (k: number, out = 0.15) => sm(k / 0.12) * sm((1 - k) / out)

// The ground

export function PaperStage({ children, sun = 1, input }: { children: ReactNode; sun?: number; input: SceneInput }) {
  // The last stop is the same yellow with an alpha of 0, so the glow fades out by 42% of the
  // gradient and leaves the rest of the paper untouched.
  const glow = "rgba(255,226,120,.55) 0%, rgba(255,236,160,.22) 22%, rgba(255,236,160,0) 42%"
  // The outer layer colours the whole area and sets the font and ink that the children inherit;
  // the inner one is placed by intoFrame and cuts off what reaches beyond it. Later siblings are
  // painted over earlier ones, so the children must stay last to lie above the background, glow
  // and faint lines.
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

export function textWidth(text: string, size: number): number {
  // An estimate without measuring, so that it needs no DOM: characters up to U+00FF count as 0.58
  // of the size, and others, such as CJK, as 1.02. "Leaf" at size 30 gives 4 * 0.58 * 30 = 69.6.
  // Spreading the string counts a surrogate pair once.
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

export function Tag({ x, y, text, color = LEAF_DARK, bg = PANEL, size = 30, opacity = 1, ...rest }: TagProps) {
  // The text takes the border's colour unless it is given its own, which is why this default can
  // only be set once color is known.
  const { anchor = "middle", textColor = color } = rest
  // The extra 1.2 sizes leave 0.6 of a size as padding on either side of the estimated text.
  const width = textWidth(text, size) + 1.2 * size
  // The anchor moves the whole box, not the text inside it, which stays centred. With a width of
  // 100 and x = 200, the left edge is at 200 for start, 150 for middle and 100 for end.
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

export function Dart({ from, to, by, color = INK, width = 5, head = 20, opacity = 1, dash, p = 1 }: DartProps) {
  // Everything below uses the clamped share, so a p that runs past 1 can't push the tip beyond its
  // target.
  const q = clamp(p)
  // A dart that has barely begun has no usable length or direction yet, and its full-sized head
  // would already show at the start.
  if (q <= 0.01) return null
  // With the midpoint as its control point, the quadratic curve is a straight line, so straight
  // and curved darts share one path.
  const bend = by ?? [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]
  // The first part of a curve is a curve too: its own bend and end lie on the lines between the whole one's points.
  const between = (a: readonly number[], b: readonly number[]) => [mix(a[0], b[0], q), mix(a[1], b[1], q)]
  const turn = between(from, bend)
  // This is de Casteljau's construction. From (0, 0) by (50, 100) to (100, 0) with q = 0.5, turn
  // is (25, 50), the point between bend and end is (75, 50), and the tip is (50, 50), which lies
  // on the whole curve.
  const tip = between(turn, between(bend, to))
  // The line from the control point to the end is the curve's tangent there, so the head follows
  // the bend. If both points coincide, atan2 gives 0 and the head points right instead of turning
  // into NaN.
  const angle = Math.atan2(tip[1] - turn[1], tip[0] - turn[0])
  const [ux, uy] = [Math.cos(angle), Math.sin(angle)]
  // The shaft stops at the base of the head, not at the tip, so that its round cap stays hidden
  // under the triangle and doesn't blunt the point.
  const neck = [tip[0] - head * ux, tip[1] - head * uy]
  // Steps w from the neck at a right angle to the direction. With a head of 20 the two corners lie
  // 11 to either side, so the triangle is 22 wide and 20 long.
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
export function parseFormula(formula: string): [element: string, count: number][] {
  // A symbol is a capital with at most one small letter, so NaCl splits into Na and Cl. Missing
  // digits are an empty string, which becomes 1. A leading coefficient matches nothing and is
  // skipped: 6CO2 gives C 1 and O 2. An element that is written twice appears twice here.
  return [...formula.matchAll(/([A-Z][a-z]?)(\d*)/g)].map(([, element, digits]) => [element, Number(digits || 1)])
}

export function atomCount(formula: string): Record<string, number> {
  const counts: Record<string, number> = {}
  // Adds up repeated elements, which parseFormula keeps apart: CH3COOH gives C 1 + 1 = 2, H 3 + 1
  // = 4 and O 1 + 1 = 2.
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
export function Chem({ x, y, formula, size = 60, color = INK, anchor = "middle", weight = 800, opacity }: ChemProps) {
  // The first alternative keeps a coefficient together with the letters after it. 6CO2 splits into
  // "6CO" and "2", while C6H12O6 splits into "C", "6", "H", "12", "O" and "6".
  const runs = formula.match(/^\d*\D*|\d+|\D+/g) ?? []
  // In SVG, a dy also shifts all the text that follows it. Each run therefore gets only the
  // difference to the depth before it, which this variable carries from one run to the next, so
  // the runs must be mapped in order. For C6H at size 60 the steps are 0, 14.4 and -14.4.
  let lowered = 0
  return (
    <text x={x} y={y} fontSize={size} fontWeight={weight} fill={color} opacity={opacity} textAnchor={anchor}>
      {runs.map((run, i) => {
        // The first run is never lowered, even if it starts with a digit, because that digit is a
        // coefficient.
        const depth = i && /^\d/.test(run) ? 0.24 * size : 0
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
 * Estimates the width by character, like textWidth, but with a smaller share for digits because
 * Chem shrinks lowered ones to 0.62. CO2 at size 60 gives (0.7 + 0.7 + 0.372) * 60, about 106.
 */
export const chemWidth = (formula: string, size: number) =>
  [...formula].reduce((sum, char) => sum + (/\d/.test(char) ? 0.372 : 0.7), 0) * size

// Molecules. `id` names the shades of the layer that they are drawn in, and `s` is about an atom's width.

const ATOM_R: Record<string, number> = { C: 0.58, O: 0.62, H: 0.4 }

/**
 * Each key becomes part of a gradient's id. X is the shade of elements without an entry of their
 * own, so it must not be removed.
 */
const SHADES: Record<string, readonly [inner: string, outer: string]> = {
  C: ["#6e7789", C_ATOM],
  O: ["#ff8e78", O_ATOM],
  H: ["#ffffff", "#e4ebe6"],
  X: ["#b6e09a", LEAF],
}

/**
 * The reference only resolves if an AtomDefs with the same id is drawn in the same document. For
 * the id "a", C gives url(#a-C) and Na gives url(#a-X).
 */
export const shadeOf = (id: string, element: string) => `url(#${id}-${element in SHADES ? element : "X"})`

/**
 * Render it once for each id that atoms use, and give separate layers separate ids, since ids must
 * be unique in a document. The gradients are sized relative to the circle they fill, so one set
 * serves atoms of any size, lit from the upper left.
 */
export function AtomDefs({ id }: { id: string }) {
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

export function Atom({ id, el, x, y, s, opacity }: AtomProps) {
  // Hydrogen is nearly white, so it gets a solid grey rim that keeps it visible on the pale paper.
  const rim = el === "H" ? { stroke: "#8d9b93", strokeWidth: 2 } : { stroke: "rgba(0,0,0,.18)", strokeWidth: 1.5 }
  return <circle cx={x} cy={y} r={(ATOM_R[el] ?? 0.55) * s} fill={shadeOf(id, el)} opacity={opacity} {...rim} />
}

type BondProps = { x1: number; y1: number; x2: number; y2: number; s: number; double?: boolean }

function Bond({ x1, y1, x2, y2, s, double }: BondProps) {
  const length = Math.hypot(x2 - x1, y2 - y1)
  // The bond's normal, scaled to 0.1 of s. From (0, 0) to (30, 40) with s = 40 the length is 50
  // and the offset is (-3.2, 2.4); a double bond draws one line on each side of the centre. The
  // ends must differ, or the division by a length of 0 gives NaN.
  const [nx, ny] = [(-(y2 - y1) / length) * 0.1 * s, ((x2 - x1) / length) * 0.1 * s]
  return (
    <g stroke="#9aa59e" strokeWidth={(double ? 0.09 : 0.11) * s} strokeLinecap="round">
      {(double ? [1, -1] : [0]).map(k => (
        <line key={k} x1={x1 + k * nx} y1={y1 + k * ny} x2={x2 + k * nx} y2={y2 + k * ny} />
      ))}
    </g>
  )
}

/**
 * Positions are in units of s from the molecule's centre, with y pointing down. The scale changes
 * only the radius, not the position.
 */
type Ball = readonly [element: string, x: number, y: number, scale?: number]
/**
 * Bonds hold indices into balls, so reordering the balls means renumbering the bonds. The double
 * flag applies to all bonds of the shape.
 */
type Shape = { balls: readonly Ball[]; bonds: readonly (readonly [from: number, to: number])[]; double?: boolean }

/**
 * Corner 0 is at the top, because of the -90 degrees, and the others follow clockwise on the
 * screen, so corner 5 is at the upper left.
 */
const hexagon = (r: number) =>
  Array.from({ length: 6 }, (_, i) => [r * Math.cos((60 * i - 90) * DEG), r * Math.sin((60 * i - 90) * DEG)] as const)

/**
 * Computed while the module loads, so it has to stay below hexagon and DEG. The annotation lets a
 * bundler drop the call when the result is unused.
 */
const RING = /* @__PURE__ */ hexagon(1.05)

/**
 * The keys must equal the formula's text exactly. In C6H12O6, ball 0 is the carbon outside the
 * ring and the ring's corners follow as balls 1 to 6, so the bond [6, 0] joins it to corner 5. The
 * ring's own sides come from the Hexagon that Molecule draws, and its hydrogens are left out.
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
  // At most three atoms of an element are kept, and then six in all, so that a long formula stays
  // a small cluster. CH3COOH becomes C, H, H, H, C, O.
  const elements = parseFormula(formula).flatMap(([element, count]) => Array<string>(Math.min(count, 3)).fill(element))
  const balls = elements.slice(0, 6).map((element, i): Ball => {
    // The first atom sits in the centre. The others lie on a circle around it, 2.4 radians apart,
    // a step that gives each of the five its own place.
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

export function Molecule({ id, formula, x, y, s = 40, angle = 0, opacity }: MoleculeProps) {
  // hasOwn keeps a text that names an inherited property, such as toString, from being taken for a
  // shape. The ring, the bonds and the atoms are then drawn in this order, so that the atoms cover
  // the ends of the bonds.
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
  // Each corner is a pair that turns into "x,y" when joined, which is the form that points
  // expects.
  const points = hexagon(r).join(" ")
  return <polygon points={points} fill={SUN_SOFT} stroke={SUGAR} strokeWidth={width} strokeLinejoin="round" />
}

/**
 * The meaning of s differs between the tokens: it is the radius of a Drop's round part and of a
 * Mark's disc, the distance from centre to corner in SugarHex, and the scale of the atoms in
 * O2Bubble.
 */
type TokenProps = { x: number; y: number; s?: number; opacity?: number }

export function O2Bubble({ id, x, y, s = 18, opacity }: TokenProps & { id: string }) {
  // The two atoms reach 0.55 + 0.62 = 1.17 of s from the centre, so they fit inside the bubble's
  // 1.5.
  return (
    <g opacity={opacity}>
      <circle
        cx={x}
        cy={y}
        r={1.5 * s}
        fill="#fff"
        fillOpacity={0.5}
        stroke={OXY}
        strokeOpacity={0.45}
        strokeWidth={2}
      />
      <Molecule id={id} formula="O2" x={x} y={y} s={s} />
    </g>
  )
}

/** A sugar molecule from afar. */
export function SugarHex({ x, y, s = 24, opacity }: TokenProps) {
  // The outline never gets thinner than 2, a floor that takes effect below s = 12.5.
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <Hexagon r={s} width={Math.max(2, 0.16 * s)} />
    </g>
  )
}

export function Drop({ x, y, s = 16, opacity }: TokenProps) {
  // The origin is the centre of the round part: the point is 1.3 of s above it, and the arc from
  // right to left forms the lower half circle.
  const path = `M0 ${-1.3 * s}C${0.35 * s} ${-0.8 * s} ${s} ${-0.5 * s} ${s} 0A${s} ${s} 0 0 1 ${-s} 0C${-s} ${-0.5 * s} ${-0.35 * s} ${-0.8 * s} 0 ${-1.3 * s}Z`
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <path d={path} fill={WATER} stroke="#fff" strokeOpacity={0.6} strokeWidth={2} />
    </g>
  )
}

export function Bolt({ x, y, s = 22, opacity }: TokenProps) {
  // A flat list of x and y in turn, making six corners. They all stay within the disc's radius of
  // 1.05.
  const zigzag = [0.12, -0.75, -0.42, 0.1, -0.06, 0.1, -0.14, 0.75, 0.42, -0.14, 0.06, -0.14].map(v => v * s)
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <circle r={1.05 * s} fill={SUN2} stroke={SUN} strokeWidth={2.5} />
      <polygon points={zigzag.join(" ")} fill={ENERGY_TEXT} />
    </g>
  )
}

export function Mark({ x, y, ok = true, s = 26, opacity }: TokenProps & { ok?: boolean }) {
  const [a, b] = [0.42 * s, 0.36 * s]
  // The tick is one stroke in three points, from the left down to the foot and up to the right.
  // The cross needs two separate strokes and uses b both ways, so that it is square.
  const stroke = ok ? `M${-a} ${0.04 * s}L${-0.1 * s} ${b}L${a} ${-b}` : `M${-b} ${-b}L${b} ${b}M${b} ${-b}L${-b} ${b}`
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <circle r={s} fill={ok ? OK : ERR} />
      <path d={stroke} fill="none" stroke="#fff" strokeWidth={0.2 * s} strokeLinecap="round" strokeLinejoin="round" />
    </g>
  )
}

// The plant

type SunProps = { x: number; y: number; r?: number; t?: number; opacity?: number }

export function Sun({ x, y, r = 70, t = 0, opacity }: SunProps) {
  // The rays turn by 12 degrees for each unit of t, and their outer ends swing between 1.5 and
  // 1.74 radii, each in its own phase. They stay inside the pale halo of 2.1 radii.
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <circle r={2.1 * r} fill={SUN_SOFT} opacity={0.55} />
      <g transform={`rotate(${12 * t})`} stroke={SUN} strokeWidth={0.13 * r} strokeLinecap="round">
        {Array.from({ length: 12 }, (_, i) => (
          <line key={i} y1={-1.25 * r} y2={-r * (1.62 + 0.12 * Math.sin(3 * t + i))} transform={`rotate(${30 * i})`} />
        ))}
      </g>
      <circle r={r} fill={SUN2} stroke={SUN} strokeWidth={0.08 * r} />
    </g>
  )
}

type LeafProps = { x: number; y: number; len?: number; angle?: number; color?: string; opacity?: number; grow?: number }

/** Where a pair of side veins leaves the midrib, and how far out it goes. */
const VEINS = [
  [0.25, 0.72],
  [0.45, 0.72],
  [0.65, 0.42],
]

/** It stands on its stalk's end, and points to the right at an angle of 0. */
export function Leaf({ x, y, len = 200, angle = 0, color = LEAF2, opacity, grow = 1 }: LeafProps) {
  // All measures derive from the grown length, so the leaf unfolds in proportion from its stalk,
  // and one that is shorter than a unit is not drawn.
  const L = len * clamp(grow)
  if (L < 1) return null
  const w = 0.3 * L
  // The two control points of one edge, with -1 for the upper side. The outline runs out along the
  // upper edge and back along the lower one, so the path below takes the second pair in reverse
  // order.
  const edge = (side: 1 | -1) => [0.25 * L, 1.2 * w * side, 0.75 * L, 1.05 * w * side]
  const [ax, ay, bx, by] = edge(-1)
  const [cx, cy, dx, dy] = edge(1)
  return (
    <g transform={`translate(${x} ${y}) rotate(${angle})`} opacity={opacity} fill="none" strokeLinecap="round">
      <path
        d={`M0 0C${ax} ${ay} ${bx} ${by} ${L} 0C${dx} ${dy} ${cx} ${cy} 0 0Z`}
        fill={color}
        stroke={LEAF_DARK}
        strokeOpacity={0.5}
        strokeWidth={Math.max(1.5, 0.012 * L)}
      />
      <line x2={0.95 * L} stroke={LEAF_DARK} strokeWidth={Math.max(1.5, 0.016 * L)} opacity={0.55} />
      {VEINS.flatMap(([k, reach]) =>
        [-w * reach, w * reach].map(side => (
          <path
            key={`${k}${side}`}
            d={`M${k * L} 0Q${(k + 0.08) * L} ${0.7 * side} ${(k + 0.17) * L} ${side}`}
            stroke={LEAF_DARK}
            strokeOpacity={0.4}
            strokeWidth={Math.max(1, 0.009 * L)}
          />
        )),
      )}
    </g>
  )
}

/** The crown's circles, measured in crown widths from its centre. */
const CROWN: readonly (readonly [dx: number, dy: number, r: number, color: 0 | 1 | 2])[] = [
  [0, -0.18, 0.62, 0],
  [-0.52, 0.05, 0.5, 1],
  [0.52, 0.02, 0.52, 2],
  [-0.25, 0.3, 0.5, 0],
  [0.3, 0.32, 0.48, 1],
  [-0.75, 0.32, 0.36, 2],
  [0.78, 0.3, 0.36, 0],
  [0, 0.42, 0.5, 2],
  [-0.42, -0.42, 0.4, 1],
  [0.42, -0.4, 0.42, 2],
  [0, -0.62, 0.36, 1],
]
/**
 * The last number in a CROWN entry is an index into this list.
 */
const GREENS = [LEAF, LEAF2, "#5fb257"]

/** The height of the crown's centre above the ground is this part of the tree's. */
export const CROWN_AT = 0.42 + 0.55 * 0.46

type TreeProps = { x: number; base: number; h?: number; grow?: number; sway?: number }

/** A tree that grows from the ground up: the wood first, then the crown, circle by circle. */
export function Tree({ x, base, h = 640, grow = 1, sway = 0 }: TreeProps) {
  // The wood is done at a grow of 0.45, but the leaves start at 0.3, so the two stages overlap. At
  // 0.65 the leaves are at 0.35 / 0.7 = 0.5.
  const wood = sm(grow / 0.45)
  const leaves = clamp((grow - 0.3) / 0.7)
  // Only the trunk's height grows; its width and the crown's are fixed by h. With h = 640 the full
  // trunk is 268.8 high, tw is 54.4 and cw is 294.4.
  const [trunk, tw, cw] = [0.42 * h * wood, 0.085 * h, 0.46 * h]
  // Circle i starts 0.04 * i later than the first. The factor 1.4 lets the last one, i = 10, end
  // exactly at 1.4 - 0.4 = 1, so a longer CROWN needs a larger factor. Rounding can leave outBack
  // a hair below 0 at its start, which is why the radius has a floor of 0.
  const crown = base - CROWN_AT * h
  return (
    <g>
      <ellipse cx={x} cy={base + 6} rx={0.38 * h} ry={0.035 * h} fill={SOIL} opacity={0.35} />
      <g opacity={wood} fill="none" strokeLinecap="round">
        {[-1, 1].map(d => (
          <path
            key={d}
            d={`M${x + 0.3 * tw * d} ${base - 4}Q${x + 1.4 * tw * d} ${base + 4} ${x + 2.4 * tw * d} ${base + 18}`}
            stroke={TRUNK2}
            strokeWidth={0.32 * tw}
          />
        ))}
      </g>
      <path
        d={`M${x - tw / 2} ${base}L${x + tw / 2} ${base}L${x + 0.38 * tw} ${base - trunk}L${x - 0.38 * tw} ${base - trunk}Z`}
        fill={TRUNK}
      />
      <g opacity={wood} stroke={TRUNK} strokeLinecap="round">
        <line x1={x} y1={base - 0.7 * trunk} x2={x - 0.38 * cw} y2={base - 1.15 * trunk} strokeWidth={0.32 * tw} />
        <line x1={x} y1={base - 0.82 * trunk} x2={x + 0.4 * cw} y2={base - 1.22 * trunk} strokeWidth={0.3 * tw} />
      </g>
      {CROWN.map(([dx, dy, r, color], i) => (
        <circle
          key={i}
          cx={x + dx * cw + 3 * Math.sin(sway + i)}
          cy={crown + dy * cw}
          r={Math.max(0, r * cw * outBack(1.4 * leaves - 0.04 * i))}
          fill={GREENS[color]}
          stroke={LEAF_DARK}
          strokeOpacity={0.18}
          strokeWidth={2}
        />
      ))}
    </g>
  )
}

/** A band of grass from one side to the other, a little higher in the middle. */
export function Meadow({ left, right, y }: { left: number; right: number; y: number }) {
  // A quadratic curve reaches halfway to its control point, so the 30 units raise the middle by
  // 15.
  const path = `M${left} ${y}Q${(left + right) / 2} ${y - 30} ${right} ${y}L${right} ${y + 40}L${left} ${y + 40}Z`
  return <path d={path} fill="#cfe3a8" opacity={0.8} />
}

type ChloroplastProps = {
  x: number
  y: number
  rx?: number
  ry?: number
  angle?: number
  /** How much of the inside is seen. */
  detail?: number
  opacity?: number
  stacks?: number
}

export function Chloroplast({ x, y, rx = 120, ry = 60, angle = 0, detail = 1, opacity, ...rest }: ChloroplastProps) {
  // At least two stacks, because the spacing below divides by n - 1.
  const n = Math.max(2, Math.round(rest.stacks ?? 5))
  const grana = Array.from({ length: n }, (_, i) => {
    const isOdd = i % 2 === 1
    // The stacks spread evenly over the width and alternate between high and low. With rx = 120
    // and five of them, they stand at -74.4, -37.2, 0, 37.2 and 74.4.
    return { gx: mix(-0.62, 0.62, i / (n - 1)) * rx, gy: (isOdd ? 0.18 : -0.16) * ry, discs: isOdd ? 5 : 4 }
  })
  return (
    <g transform={`translate(${x} ${y}) rotate(${angle})`} opacity={opacity}>
      <ellipse rx={rx} ry={ry} fill="#cfe9a6" stroke={LEAF_DARK} strokeWidth={Math.max(2, 0.03 * rx)} />
      <ellipse
        rx={0.93 * rx}
        ry={0.86 * ry}
        fill="#e3f3c4"
        stroke={LEAF}
        strokeOpacity={0.6}
        strokeWidth={Math.max(1.2, 0.015 * rx)}
      />
      <g opacity={detail}>
        {grana.slice(1).map(({ gx, gy }, i) => {
          // As slice(1) drops the first stack, index i here is the one before the current. Each
          // link runs from the right side of that stack to the left side of this one, which makes
          // n - 1 links.
          const { gx: fromX, gy: fromY } = grana[i]
          const start = `M${fromX + 0.085 * rx} ${fromY}`
          const bend = `Q${fromX + 0.2 * rx} ${fromY + 0.25 * ry}`
          const path = `${start}${bend} ${gx - 0.085 * rx} ${gy}`
          return <path key={i} d={path} fill="none" stroke={LEAF} strokeWidth={Math.max(1, 0.02 * rx)} />
        })}
        {grana.flatMap(({ gx, gy, discs }, i) =>
          Array.from({ length: discs }, (_, j) => (
            <rect
              key={`${i}-${j}`}
              x={gx - 0.085 * rx}
              y={gy + (0.17 * j - 0.36) * ry}
              width={0.17 * rx}
              height={0.13 * ry}
              rx={0.06 * ry}
              fill={LEAF}
              stroke={LEAF_DARK}
              strokeWidth={Math.max(0.8, 0.008 * rx)}
            />
          )),
        )}
      </g>
    </g>
  )
}

/** White text on a pill, made smaller where it would not fit. */
export function Pill(props: { x: number; y: number; width: number; height: number; size: number; text: string }) {
  const { x, y, width, height, size, text } = props
  // The ends are half circles with a radius of half the height, so the text may only use the
  // straight part between them: 240 of a pill that is 300 by 60.
  const type = fitted(size, text, width - height)
  return (
    <g transform={`translate(${x} ${y})`}>
      <rect x={-width / 2} y={-height / 2} width={width} height={height} rx={height / 2} fill={LEAF} />
      <Label x={0} y={0.35 * type} size={type} weight={900} spacing={type / 10} anchor="middle" color="#fff">
        {text}
      </Label>
    </g>
  )
}
