// The area model: a rectangle a + b cells wide and c cells tall. Each number has its colour wherever it stands.
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { ReactNode } from "react"
import {
  back,
  type Colors,
  cues,
  drawn,
  Formula,
  Label,
  layoutF,
  mix,
  out3,
  Paper,
  rgba,
  Stage,
  stroked,
  txt,
} from "../math-circle-area/kit.tsx"

/** Also the role letters of the formulas: `a` and `b` are added, `c` multiplies both, `x` is wrong. */
export type Pal = Colors & Record<"bg" | "text" | "muted" | "a" | "b" | "c" | "x" | "ok", string>

export function pal({ theme, params }: SceneInput): Pal {
  // A param counts only when it is a string, and it is then taken as it stands, with no check that
  // it names a colour.
  const own = (key: string, fallback: string) => (typeof params[key] === "string" ? params[key] : fallback)
  const { background: bg, text, muted, accent: c } = theme
  return { bg, text, muted, a: own("aColor", "#ec7a1c"), b: own("bColor", "#2f7bd6"), c, x: "#d23b3b", ok: "#2c8f55" }
}

/** The squared paper stays through the whole film. */
export function Frame({ input, children }: { input: SceneInput; children: ReactNode }) {
  const P = pal(input)
  return (
    <Stage input={input} color={P.text} bg={P.bg} ground={<Paper grid={rgba(P.muted, 0.14)} />}>
      {children}
    </Stage>
  )
}

/** The scene's clock with its cue params: a beat keeps its distance from the one before it. */
export function beats(props: SceneInput) {
  const clock = cues(props)
  // `earliest` is a floor under whatever time the clock gives, so passing a time derived from the
  // previous beat keeps the order even when a cue comes too soon.
  const cue = (key: string, fallback: number, earliest = 0) => Math.max(earliest, clock.at(txt(props, key), fallback))
  return { ...clock, cue }
}

// Formulas

/** Spaces take no room: the signs have enough around them. */
export const tight = (expr: string) => expr.replace(/\s/g, "")

/** The three letters of the law, each a small one. */
export function lettersOf({ params }: SceneInput): string[] {
  // Anything but an array counts as no letters at all, so the string "xyz" gives a, b, c. Equal
  // letters are let through, which is why tokens are looked up by occurrence.
  const given = Array.isArray(params.letters) ? params.letters.map(String) : []
  // A missing entry is tested as the text "undefined", which is longer than one letter and so
  // falls back too. Each place falls back alone: x, yz, Q becomes x, b, c.
  return ["a", "b", "c"].map((letter, i) => (/^[a-z]$/.test(given[i]) ? given[i] : letter))
}

/** Which token of a formula shows this text for the k-th time, counted from 0. */
export const tokIndex = (expr: string, text: string, k = 0) =>
  layoutF(expr, 1).toks.flatMap(({ s }, i) => (s === text ? [i] : []))[k] ?? 0

/**
 * `y` is the baseline of the formula. `size`, `x` and `anchor` must match those it is drawn with,
 * or the places found will be off.
 */
type Placed = { expr: string; size: number; x: number; y: number; anchor?: "start" | "middle" }

/** The middle and the width of one token of a formula that is drawn there. */
export function tokAt({ expr, size, x, y, anchor }: Placed, i: number) {
  // An index without a token gives the formula's own x and a width of 0 instead of throwing.
  const tok = layoutF(expr, size, x, anchor).toks[i]
  return { x: tok?.cx ?? x, y: y - 0.35 * size, w: tok?.w ?? 0 }
}

type TagProps = { expr: string; x: number; y: number; size: number; P: Pal; p: number; color: string }

/** A framed formula around a point. */
export function Tag({ expr, x, y, size, P, p, color }: TagProps) {
  if (p <= 0) return null
  // The box is measured at full size and centred on the origin, so the scale in the transform
  // grows it around the point. At size 100 it is 145 high, and the baseline sits 36 below the
  // centre to put the digits in the middle.
  const [w, h] = [layoutF(expr, size).width + 0.9 * size, 1.45 * size]
  return (
    <g opacity={clamp(2 * p)} transform={`translate(${x} ${y}) scale(${0.7 + 0.3 * back(p)})`}>
      <rect x={-w / 2} y={-h / 2} width={w} height={h} rx={0.3 * h} fill={P.bg} stroke={color} strokeWidth={4} />
      <Formula expr={expr} x={0} y={0.36 * size} size={size} P={P} anchor="middle" />
    </g>
  )
}

// Areas

type BlockProps = {
  x: number
  y: number
  w: number
  h: number
  color: string
  /** Unit squares; without them the block is plain. */
  cols?: number
  rows?: number
  build?: number
  fill?: number
  grid?: number
  /** Raised above the shadow that it leaves. */
  lift?: number
}

export function Block({ x, y, w, h, color, cols = 0, rows = 0, build = 1, fill = 1, grid = 1, lift = 0 }: BlockProps) {
  // Without both `cols` and `rows` this is 0: no cells are drawn, and the divisions below fall
  // back to 1 so they never divide by zero.
  const n = cols * rows
  const [cw, ch] = [w / (cols || 1), h / (rows || 1)]
  // With cells, the tint and outline wait until build passes 1/6 and are full at 1, so the first
  // cells come before the frame. A plain block fades in from the start.
  const solid = clamp(n ? 1.2 * build - 0.2 : build)
  // Only a plain block grows in width, from its left edge, and it is full at a build of about
  // 0.87. With cells the box has its final width at once.
  const box = { x, y, width: n ? w : w * clamp(1.15 * build), height: h, rx: 6 }
  return (
    <g>
      {lift > 0 && <rect {...box} x={x + 8} y={y + 12} opacity={0.1 * clamp(lift / 10)} />}
      <g transform={`translate(0 ${-lift})`}>
        <rect {...box} fill={rgba(color, 0.2 * fill * solid)} />
        {Array.from({ length: n }, (_, k) => {
          // Staggers the cells: cell k starts once build passes k / (n + 6). With 12 cells the
          // last one, k = 11, starts at 11/18, about 0.61.
          const q = clamp(build * (n + 6) - k)
          if (q <= 0) return null
          const scale = 0.4 + 0.6 * back(q / 3)
          // Taking 6 off each side leaves gaps between neighbours. A cell 12 wide at scale 0.4
          // would get 4.8 − 6 = −1.2, hence the floor at 0 where it is drawn.
          const [width, height] = [cw * scale - 6, ch * scale - 6]
          // Cells fill column by column, from the top down: with 3 rows, k = 4 is the second cell
          // of the second column. CountCells goes along the rows instead.
          const [cx, cy] = [x + (Math.floor(k / rows) + 0.5) * cw, y + ((k % rows) + 0.5) * ch]
          return (
            <rect
              key={k}
              x={cx - width / 2}
              y={cy - height / 2}
              width={Math.max(0, width)}
              height={Math.max(0, height)}
              rx={5}
              fill={rgba(color, 0.3 * fill)}
              stroke={color}
              strokeOpacity={0.5 * grid}
              strokeWidth={2}
              opacity={q / 2}
            />
          )
        })}
        <rect {...box} fill="none" stroke={color} strokeWidth={5} opacity={solid} />
      </g>
    </g>
  )
}

type GhostProps = { x: number; y: number; w: number; h: number; color: string; p: number; hatch: number }

/** The place of cells that are missing. */
export function Ghost({ x, y, w, h, color, p, hatch }: GhostProps) {
  // `p` governs the whole ghost: at 0 the hatching is gone too, whatever `hatch` says. Above 0,
  // `hatch` alone sets how strong the stripes are.
  if (p <= 0) return null
  const box = { x, y, width: w, height: h, rx: 4 }
  return (
    <g>
      <pattern id="missing" width={18} height={18} patternUnits="userSpaceOnUse" patternTransform="rotate(45)">
        <path d="M0 0V18" stroke={color} strokeWidth={5} strokeOpacity={0.5} />
      </pattern>
      <rect
        {...box}
        fill={rgba(color, 0.06 * p)}
        stroke={color}
        strokeOpacity={0.8 * p}
        strokeWidth={4}
        strokeDasharray="14 10"
      />
      <rect {...box} fill="url(#missing)" opacity={hatch} />
    </g>
  )
}

type CountProps = {
  x: number
  y: number
  cell: number
  cols: number
  rows: number
  p: number
  fade?: number
  size?: number
  color: string
}

/** Numbers the cells, row by row. */
export function CountCells({ x, y, cell, cols, rows, p, fade = 1, size = 30, color }: CountProps) {
  if (p <= 0 || fade <= 0) return null
  const n = cols * rows
  return (
    <g opacity={fade}>
      {Array.from({ length: n }, (_, k) => {
        // Number k starts to show at k / (n + 3) and takes 1 / (n + 3) of the run to fade in. With
        // 12 cells the last is complete at 12/15 = 0.8, leaving a short rest.
        const q = clamp(p * (n + 3) - k)
        const [column, row] = [k % cols, Math.floor(k / cols)]
        return (
          <Label
            key={k}
            x={x + (column + 0.5) * cell}
            y={y + (row + 0.5) * cell + 0.36 * size}
            size={size}
            weight={800}
            spacing={0}
            anchor="middle"
            color={color}
            opacity={0.75 * q}
          >
            {String(k + 1)}
          </Label>
        )
      })}
    </g>
  )
}

// Marks

type MarkProps = { x: number; y: number; s: number; p: number; color: string }

/**
 * The strokes span exactly `s` across, from 0.5 s left of x to 0.5 s right. The corner lies 0.36 s
 * below y and the tip 0.42 s above it.
 */
export function Check({ x, y, s, p, color }: MarkProps) {
  return (
    <path
      d={`M${x - 0.5 * s} ${y}l${0.36 * s} ${0.36 * s}l${0.64 * s} ${-0.78 * s}`}
      {...stroked(color, 0.2 * s)}
      {...drawn(p)}
    />
  )
}

export function Cross({ x, y, s, p, color }: MarkProps) {
  // The line width grows with `s` until it reaches 12 at s = 50. Both strokes share `p`: the first
  // has its full length at 0.5, where the second begins.
  const [d, line] = [s / 2, stroked(color, Math.min(12, 0.24 * s))]
  return (
    <g>
      <path d={`M${x - d} ${y - d}l${s} ${s}`} {...line} {...drawn(2 * p)} />
      <path d={`M${x + d} ${y - d}l${-s} ${s}`} {...line} {...drawn(2 * p - 1)} />
    </g>
  )
}

export function Ring({
  x,
  y,
  rx,
  ry,
  p,
  color,
}: {
  x: number
  y: number
  rx: number
  ry: number
  p: number
  color: string
}) {
  // Two half arcs, because SVG draws nothing for an arc that ends where it starts. The line sets
  // out from the top and runs clockwise.
  const path = `M${x} ${y - ry}A${rx} ${ry} 0 0 1 ${x} ${y + ry}A${rx} ${ry} 0 0 1 ${x} ${y - ry}`
  return <path d={path} {...stroked(color, 5)} {...drawn(p)} />
}

type ArcProps = {
  x1: number
  y1: number
  x2: number
  y2: number
  /**
   * Shifts the control point from the midpoint between the ends, negative being upwards. The curve
   * itself passes only half as far out: a bend of −80 lifts its middle by 40.
   */
  bend: number
  p: number
  color: string
  width?: number
  head?: number
}

/** A curved arrow from the number that multiplies to one that it multiplies. */
export function Arc({ x1, y1, x2, y2, bend, p, color, width = 5, head = 16 }: ArcProps) {
  if (p <= 0.005) return null
  const u = clamp(p)
  const [cx, cy] = [(x1 + x2) / 2, (y1 + y2) / 2 + bend]
  // The point at share v of the quadratic curve, by mixing between the ends and the control point
  // and then between the two results. It must use the same control point as the path below, or the
  // head leaves the line.
  const on = (v: number) => [mix(mix(x1, cx, v), mix(cx, x2, v), v), mix(mix(y1, cy, v), mix(cy, y2, v), v)]
  // The head sits at the drawn end, and a point 0.04 further back gives its direction, so it turns
  // with the curve. The early return keeps u above 0, so the two shares never coincide.
  const [[x, y], [px, py]] = [on(u), on(Math.max(0, u - 0.04))]
  const backwards = Math.atan2(py - y, px - x)
  const barb = (turn: number) => `${x + head * Math.cos(backwards + turn)} ${y + head * Math.sin(backwards + turn)}`
  return (
    <g {...stroked(color, width)}>
      <path d={`M${x1} ${y1}Q${cx} ${cy} ${x2} ${y2}`} {...drawn(u)} />
      {u > 0.15 && <path d={`M${barb(0.45)}L${x} ${y}L${barb(-0.45)}`} />}
    </g>
  )
}

type TimerProps = {
  x: number
  y: number
  r: number
  p: number
  /**
   * Opacity of the whole timer, apart from the time left; at 0 or less nothing is drawn.
   */
  on: number
  /**
   * The number shown as given. It isn't worked out from `p`, so the caller has to keep the two in
   * step.
   */
  secs: number
  label?: string
  color: string
}

/** A countdown: p is what is left of it. */
export function Timer({ x, y, r, p, on, secs, label, color }: TimerProps) {
  if (on <= 0) return null
  return (
    <g opacity={on} transform={`translate(${x} ${y})`}>
      <circle r={r} fill={rgba(color, 0.08)} stroke={rgba(color, 0.25)} strokeWidth={0.14 * r} />
      <path d={`M0 ${-r}A${r} ${r} 0 0 1 0 ${r}A${r} ${r} 0 0 1 0 ${-r}`} {...stroked(color, 0.14 * r)} {...drawn(p)} />
      <Label x={0} y={0.36 * r} size={r} weight={800} spacing={0} anchor="middle" color={color}>
        {String(secs)}
      </Label>
      {label && (
        <Label x={0} y={r + 52} size={40} weight={800} anchor="middle" color={color}>
          {label}
        </Label>
      )}
    </g>
  )
}

type CardProps = {
  x: number
  y: number
  w: number
  h: number
  color: string
  p: number
  fillA?: number
  stroke?: number
}

export function Card({ x, y, w, h, color, p, fillA = 0.07, stroke = 4 }: CardProps) {
  // From here the card rises into place by up to 20 while it fades in, and it is fully opaque by p
  // = 0.5.
  if (p <= 0) return null
  return (
    <rect
      x={x}
      y={y + (1 - out3(p)) * 20}
      width={w}
      height={h}
      rx={22}
      fill={rgba(color, fillA)}
      stroke={color}
      strokeWidth={stroke}
      opacity={clamp(2 * p)}
    />
  )
}
