// Things cut from paper: window flowers, the year beast, lanterns, couplets, firecrackers and the goat.
import { clamp, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { Centred, f1, f3, mix, out3, path, pen, range, sm } from "../film-kit/drawing.tsx"
import { CINNABAR, chars, EMBER, INK, InkChar, VERMILION, WOOD, XING } from "./kit.tsx"

/** A point by the angle of a clock's hand: 0 degrees is at the top. */
export const clock = (cx: number, cy: number, r: number, degrees: number) =>
  [cx + r * Math.sin((degrees * Math.PI) / 180), cy - r * Math.cos((degrees * Math.PI) / 180)] as const

/**
 * Pie slice that runs clockwise from a0 to a1, both in clock degrees, with a1 the larger.
 * Chuanghua clips with it, so the slice it returns is the part of the flower that has opened.
 */
export function sector(cx: number, cy: number, r: number, a0: number, a1: number): string {
  // An SVG arc whose two ends fall on the same point is not drawn at all, so a nearly full turn is
  // built from two half circles instead. Without this branch a flower that has fully opened would
  // vanish at 360 degrees.
  if (a1 - a0 >= 359.9)
    return path`M${cx - r} ${cy} A${r} ${r} 0 1 1 ${cx + r} ${cy} A${r} ${r} 0 1 1 ${cx - r} ${cy} Z`
  // Around (0, 0) with r = 10, going from 0 to 90 gives the start (0, -10) at the top and the end
  // (10, 0) on the right.
  const [[x0, y0], [x1, y1]] = [clock(cx, cy, r, a0), clock(cx, cy, r, a1)]
  // Of the two arcs that could join the points, the first flag picks the long one once the slice
  // passes 180 degrees, and the second makes it run clockwise on the screen.
  return path`M${cx} ${cy} L${x0} ${y0} A${r} ${r} 0 ${a1 - a0 > 180 ? 1 : 0} 1 ${x1} ${y1} Z`
}

/** A rim of `n` round crowns with sharp notches between them. */
export function scallop(cx: number, cy: number, r: number, n: number, depth: number): string {
  // One sample every 2 degrees; number 180 lands on the first point again, which closes the rim.
  // `n` has to be a whole number for the radii to meet there, and far below 90, or the samples are
  // too coarse to show the crowns.
  const points = range(181).map(i => {
    // The sine is taken at half the clock angle, so its absolute value makes `n` humps in one
    // turn. Where it is 0 the radius is r - depth, a notch; where it is 1 the radius is r, the top
    // of a crown.
    const radius = r - depth * (1 - Math.abs(Math.sin((n * i * Math.PI) / 180)))
    const [x, y] = clock(cx, cy, radius, 2 * i)
    return path`${x} ${y}`
  })
  return `M${points.join(" L")} Z`
}

// ---- Window flowers ----

type ChuanghuaProps = {
  /**
   * Prefix of the scene's ids. A filter with the id `k` + "drop" has to exist in the document, or
   * the shadow's reference leads nowhere.
   */
  k: string
  /**
   * Keeps the clip path and mask of this flower apart from those of another flower with the same
   * `k`, since ids count for the whole document.
   */
  uid: string
  cx: number
  cy: number
  r: number
  color: string
  /**
   * Paints the disc in the middle. The lace itself needs no such colour, because its holes are
   * masked out and show what lies behind.
   */
  hole: string
  /**
   * Repeats of the lace around the turn; the rim gets twice as many crowns.
   */
  n?: number
  /**
   * Progress of the opening: 0 draws nothing and 1 shows the full circle.
   */
  p?: number
  spin?: number
  /**
   * Radius of the middle disc as a share of `r`.
   */
  center?: number
  /**
   * Drawn over the disc and not turned by `spin`, yet still inside the opening fan, so it is
   * uncovered together with the flower.
   */
  children?: ReactNode
}

/** A window flower that opens clockwise, like folded paper. The lace turns by `spin`, the centre stays. */
export function Chuanghua(props: ChuanghuaProps) {
  const { k, uid, cx, cy, r, color, hole, n = 12, p = 1, spin = 0, center = 0.5, children } = props
  if (p <= 0) return null
  // Joined once here because the fan and the mask must be defined and referred to under the same
  // name.
  const id = k + uid
  // Mask and painted sheet share this square. It reaches 1.1 r from the middle, so the rim at r
  // lies well within; being in user space, it has to carry cx and cy itself.
  const square = { x: f1(cx - 1.1 * r), y: f1(cy - 1.1 * r), width: f1(2.2 * r), height: f1(2.2 * r) }
  return (
    <g filter={`url(#${k}drop)`}>
      <clipPath id={`${id}fan`}>
        <path d={sector(cx, cy, 1.08 * r, 0, Math.max(0.1, 360 * out3(p)))} />
      </clipPath>
      <g clipPath={`url(#${id}fan)`}>
        <g transform={spin ? path`rotate(${spin} ${cx} ${cy})` : undefined}>
          <mask id={`${id}m`} maskUnits="userSpaceOnUse" {...square}>
            <path d={scallop(cx, cy, r, 2 * n, 0.05 * r)} fill="#fff" />
            <Lace cx={cx} cy={cy} r={r} n={n} />
            <circle cx={cx} cy={cy} r={f1(center * r)} fill="#000" />
          </mask>
          <rect {...square} fill={color} mask={`url(#${id}m)`} />
        </g>
        <circle cx={cx} cy={cy} r={f1(center * r)} fill={hole} />
        <circle cx={cx} cy={cy} r={f1(center * r - 10)} {...pen(color, 3, 0.7)} />
        {children}
      </g>
    </g>
  )
}

/** The holes of the lace, ring by ring. */
function Lace({ cx, cy, r, n }: { cx: number; cy: number; r: number; n: number }) {
  // Spreads `count` places evenly at a share of the radius. Rounded cx and cy serve the circles,
  // raw x and y the transforms, which `path` rounds. In the mask black cuts: a black circle with a
  // slightly smaller white one farther out leaves a crescent, and shapes without a fill are black
  // by default.
  const ring = (count: number, distance: number, turned = 0) =>
    range(count).map(i => {
      const angle = (360 * i) / count + turned
      const [x, y] = clock(cx, cy, distance * r, angle)
      return { cx: f1(x), cy: f1(y), x, y, angle }
    })
  // Half a step of a ring of `n`, which sets a ring into the gaps of its neighbour. With n = 12
  // the step is 30 degrees and this is 15.
  const between = 180 / n
  // Drawn about the origin so that the translate and rotate of each place can carry it there with
  // its long axis pointing outwards.
  const diamond = path`M0 ${-0.05 * r} L${0.035 * r} 0 L0 ${0.05 * r} L${-0.035 * r} 0 Z`
  return (
    <>
      {ring(n, 0.86, between).map(({ cx: x, cy: y }, i) => (
        <circle key={`c${i}`} cx={x} cy={y} r={f1(0.075 * r)} fill="#000" />
      ))}
      {ring(n, 0.9, between).map(({ cx: x, cy: y }, i) => (
        <circle key={`w${i}`} cx={x} cy={y} r={f1(0.062 * r)} fill="#fff" />
      ))}
      {ring(n, 0.7).map(({ x, y, angle }, i) => (
        <ellipse
          key={`p${i}`}
          rx={f1(0.05 * r)}
          ry={f1(0.12 * r)}
          transform={path`translate(${x} ${y}) rotate(${angle})`}
        />
      ))}
      {ring(n, 0.72, between).map(({ x, y, angle }, i) => (
        <path key={`d${i}`} d={diamond} transform={path`translate(${x} ${y}) rotate(${angle})`} />
      ))}
      {ring(2 * n, 0.57).map(({ cx: x, cy: y }, i) => (
        <circle key={`o${i}`} cx={x} cy={y} r={f1(0.022 * r)} />
      ))}
    </>
  )
}

// ---- The year beast ----

const Mirrored = ({ children }: { children: ReactNode }) => (
  <>
    <g>{children}</g>
    <g transform="scale(-1 1)">{children}</g>
  </>
)

type BeastProps = {
  /**
   * Filters named `k` + "drop" and `k` + "soft" are used, the second just while `glare` is above
   * 0.
   */
  k: string
  cx: number
  cy: number
  s?: number
  color: string
  hole: string
  mouth?: number
  glare?: number
  /**
   * From 0 to 1; it narrows the eyes by way of the `squint` of HalfFace.
   */
  fear?: number
  opacity?: number
}

/**
 * Drawn in its own coordinates around the face and then moved and scaled as one. The order
 * matters: horns and ears come first so that the scalloped head covers their roots, and the
 * cut-outs in `hole` lie on top of it.
 */
export function Beast(props: BeastProps) {
  const { k, cx, cy, s = 1, color, hole, mouth = 0, glare = 0, fear = 0, opacity = 1 } = props
  if (opacity <= 0) return null
  return (
    <g transform={`translate(${f1(cx)} ${f1(cy)}) scale(${s.toFixed(4)})`} opacity={f3(opacity)}>
      <g filter={`url(#${k}drop)`}>
        <Mirrored>
          <path d="M58 -188 C80 -250 126 -336 214 -372 C186 -318 182 -236 132 -170 Z" fill={color} />
          <path d="M118 -236 L150 -246 M140 -276 L170 -290 M160 -316 L188 -330" {...pen(hole, 9)} />
          <path d="M196 -150 Q262 -208 318 -176 Q286 -116 214 -112 Z" fill={color} />
          <path d="M232 -150 L296 -166" {...pen(hole, 8)} />
        </Mirrored>
        <path d={scallop(0, 10, 300, 22, 18)} fill={color} />
      </g>
      <ellipse cy={10} rx={220} ry={214} {...pen(hole, 10)} />
      {glare > 0 && (
        <g fill="#fff2b0" opacity={f3(0.5 * glare)} filter={`url(#${k}soft)`}>
          <circle cx={92} cy={-56} r={34} />
          <circle cx={-92} cy={-56} r={34} />
        </g>
      )}
      <Mirrored>
        <HalfFace color={color} hole={hole} glare={glare} squint={0.55 * fear} />
      </Mirrored>
      <path d="M0 -196 Q22 -160 0 -126 Q-22 -160 0 -196 Z" fill={hole} />
      <path d="M-40 -150 Q-18 -144 -12 -118 M40 -150 Q18 -144 12 -118" {...pen(hole, 8)} />
      <path d="M-62 26 Q0 -16 62 26 Q58 58 34 70 Q0 52 -34 70 Q-58 58 -62 26 Z" fill={hole} />
      <ellipse cx={26} cy={40} rx={11} ry={8} fill={color} />
      <ellipse cx={-26} cy={40} rx={11} ry={8} fill={color} />
      <Mouth color={color} hole={hole} mouth={mouth} />
    </g>
  )
}

type HalfFaceProps = { color: string; hole: string; glare: number; squint: number }

/**
 * Draws the right half, which Mirrored repeats on the left. Squint pulls the two lids together: at
 * 0.55 the upper curve's handle moves from -104 to -82 and the lower one from -14 to -25, while
 * the pupil shrinks from 19 to 13.8.
 */
function HalfFace({ color, hole, glare, squint }: HalfFaceProps) {
  return (
    <g fill={hole}>
      <path d="M22 -104 Q70 -176 176 -128 Q138 -138 110 -118 Q88 -134 64 -118 Q42 -122 22 -104 Z" />
      <path d={path`M34 -52 Q86 ${-104 + 40 * squint} 146 -60 Q90 ${-14 - 20 * squint} 34 -52 Z`} />
      <circle cx={92} cy={-56} r={f1(19 * (1 - 0.5 * squint))} fill={glare > 0 ? "#fff2b0" : color} />
      <circle cx={150} cy={30} r={40} {...pen(hole, 11)} />
      <path d="M128 30 A22 22 0 0 1 172 30" {...pen(hole, 11)} />
      {range(9).map(i => {
        // Nine curls from -60 to 132 degrees. Mirroring lays those between -60 and 60 exactly on
        // one another, so twelve places show, and the stretch at the bottom stays free for the
        // mouth.
        const angle = 24 * i - 60
        const [x, y] = clock(0, 10, 268, angle)
        return (
          <path key={i} d="M-16 0 Q0 -26 16 0 Q0 -10 -16 0 Z" transform={path`translate(${x} ${y}) rotate(${angle})`} />
        )
      })}
    </g>
  )
}

/** The lower jaw drops; the teeth stay with the upper one. */
function Mouth({ color, hole, mouth }: { color: string; hole: string; mouth: number }) {
  // A full `mouth` of 1 lowers the jaw by 40 units. The lower edge takes 2.2 times that at its
  // handle and the upper edge takes it once, so the opening widens as it moves down.
  const jaw = 40 * mouth
  const lip = 170 + 1.6 * jaw
  // Nine teeth, 32 apart, from x = -128 to 128. Nothing here depends on `mouth`, which is why they
  // keep their place when the jaw moves.
  const tooth = (i: number) => {
    const x = 32 * i - 128
    // Follows the bow of the upper lip: 143.4 in the middle, about 128.8 for the outermost teeth.
    const y = 120 + 0.9 * 26 * (1 - (x / 162) ** 2)
    // Numbers 1 and 7, at x = -96 and 96, are the fangs: 46 deep instead of 22.
    return path`M${x - 13} ${y - 2} H${x + 13} L${x} ${y + (i === 1 || i === 7 ? 46 : 22)} Z`
  }
  return (
    <>
      <path d={path`M-162 112 Q0 ${150 + jaw} 162 112 Q0 ${214 + 2.2 * jaw} -162 112 Z`} fill={hole} />
      <path d={range(9).map(tooth).join(" ")} fill={color} />
      {mouth > 0.2 && <path d={path`M-150 ${lip} Q0 ${228 + 2.2 * jaw} 150 ${lip}`} {...pen(color, 9)} />}
    </>
  )
}

// ---- Hung up for the festival ----

type LanternProps = {
  k: string
  x: number
  y: number
  s?: number
  /**
   * Degrees of turn about (x, y), the middle of the lantern, not about the top of its cord.
   */
  swing?: number
  /**
   * Drives the halo, the warm sheen on the body and the strength of the label, which keeps a
   * quarter of its opacity at 0.
   */
  glow?: number
  label?: string
  color?: string
  gold: string
}

export function Lantern({ k, x, y, s = 1, swing = 0, glow = 1, label = "", color = VERMILION, gold }: LanternProps) {
  // The ends are drawn in to 0.55 of the offset and the curve's handle is pushed out to 1.18, so
  // each rib bulges with the ellipse; the middle one, with offset 0, stays straight.
  const ribs = [-78, -40, 0, 40, 78].map(dx => path`M${0.55 * dx} -98 Q${1.18 * dx} 0 ${0.55 * dx} 98`)
  const tassels = [-24, -12, 0, 12, 24].map(dx => path`M${dx} 118 L${1.15 * dx} 196`)
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) rotate(${f1(swing)}) scale(${f3(s)})`}>
      <path d="M0 -260 V-108" {...pen(gold, 4)} />
      {glow > 0 && <circle r={170} fill={EMBER} opacity={f3(0.45 * glow)} filter={`url(#${k}glow)`} />}
      <rect x={-46} y={-118} width={92} height={22} rx={5} fill={gold} />
      <ellipse rx={118} ry={100} fill={color} />
      <ellipse rx={118} ry={100} fill="#ffd08a" opacity={f3(0.32 * glow)} />
      <path d={ribs.join(" ")} {...pen(gold, 3, 0.75)} />
      {label && (
        <Centred
          y={6}
          font={XING}
          size={84}
          fill={gold}
          stroke={CINNABAR}
          strokeWidth={7}
          paintOrder="stroke"
          opacity={f3(0.25 + 0.75 * glow)}
        >
          {label}
        </Centred>
      )}
      <rect x={-46} y={96} width={92} height={22} rx={5} fill={gold} />
      <path d={tassels.join(" ")} {...pen(gold, 4)} />
    </g>
  )
}

/** Squeezes a strip about its middle line, as when it is turned over. */
const flipped = (x: number, flip: number) => `translate(${f1(x)} 0) scale(${f3(flip)} 1) translate(${f1(-x)} 0)`

type CoupletProps = {
  k: string
  x: number
  y: number
  w: number
  h: number
  text: string
  /**
   * Scene seconds at which each character lands, in reading order. A character without an entry
   * counts from 0.
   */
  starts: number[]
  t: number
  gold: string
  ink: string
  paper?: string
  size?: number
  opacity?: number
  /**
   * Horizontal scale: 1 lies flat, a value near 0 shows the strip edge-on.
   */
  flip?: number
}

/** A strip of paper that is written from the top; `x` is its middle. */
export function Couplet(props: CoupletProps) {
  const { k, x, y, w, h, text, starts, t, gold, ink, paper = VERMILION, opacity = 1, flip = 1 } = props
  // Height of one character's cell. The floor of 1 keeps an empty text from dividing by zero.
  const step = h / Math.max(1, chars(text).length)
  // The tighter of width and cell decides. At w = 116 and h = 520 seven characters get cells of
  // 74.3, so the size is 60.9 rather than the 90.5 the width would allow.
  const size = props.size ?? Math.min(0.78 * w, 0.82 * step)
  return (
    <g transform={flipped(x, flip)} opacity={f3(opacity)}>
      <rect x={f1(x - w / 2)} y={f1(y)} width={w} height={h} fill={paper} filter={`url(#${k}drop)`} />
      <rect x={f1(x - w / 2 + 8)} y={f1(y + 8)} width={w - 16} height={h - 16} {...pen(gold, 3, 0.8)} />
      {chars(text).map((ch, i) => (
        <InkChar key={i} ch={ch} x={x} y={y + step * (i + 0.5)} size={size} start={starts[i] ?? 0} t={t} color={ink} />
      ))}
    </g>
  )
}

type PeachBoardProps = { k: string; x: number; y: number; w: number; h: number; opacity?: number; flip?: number }

/** The board of peach wood that hung where couplets hang now, with a door guardian on it. */
export function PeachBoard({ k, x, y, w, h, opacity = 1, flip = 1 }: PeachBoardProps) {
  if (opacity <= 0) return null
  // Four grain lines at these shares of the height, kept 10 units clear of the side edges.
  const grain = [0.18, 0.42, 0.66, 0.86].map(
    v => path`M${x - w / 2 + 10} ${y + v * h} Q${x} ${y + v * h + 14} ${x + w / 2 - 10} ${y + v * h - 6}`,
  )
  const brows = path`M${x - 0.14 * w} ${y + 0.2 * h} l${0.1 * w} 6 M${x + 0.14 * w} ${y + 0.2 * h} l${-0.1 * w} 6`
  const [hem, neck] = [y + 0.7 * h, y + 0.32 * h]
  const robe = path`M${x - 0.3 * w} ${hem} L${x - 0.12 * w} ${neck} H${x + 0.12 * w} L${x + 0.3 * w} ${hem} Z`
  return (
    <g transform={flipped(x, flip)} opacity={f3(opacity)}>
      <rect x={f1(x - w / 2)} y={f1(y)} width={w} height={h} rx={6} fill={WOOD} filter={`url(#${k}drop)`} />
      <path d={grain.join(" ")} {...pen("#a8693a", 3, 0.6)} />
      <circle cx={f1(x)} cy={f1(y + 0.22 * h)} r={f1(0.2 * w)} {...pen(INK, 5)} />
      <path d={`${brows} ${robe}`} {...pen(INK, 5)} />
    </g>
  )
}

// ---- Bangs and sparks ----

type BurstProps = {
  x: number
  y: number
  /**
   * Visible between 0 and 1, both excluded, so a caller may pass a raw time that is still negative
   * or long past.
   */
  p: number
  r?: number
  color: string
  n?: number
  width?: number
  rot?: number
}

export function Burst({ x, y, p, r = 90, color, n = 12, width = 6, rot = 0 }: BurstProps) {
  if (p <= 0 || p >= 1) return null
  const a = out3(p)
  // Both ends of a spoke move outwards, the outer one faster, from 0.45 r to 1.45 r. The burst
  // thus goes beyond `r`: at p = 0.5 and r = 90 a spoke runs from 61.9 to 119.3.
  const [from, to] = [r * (0.25 + 0.5 * a), r * (0.45 + a)]
  const spokes = range(n).map(i => {
    const [cos, sin] = [Math.cos((2 * Math.PI * i) / n), Math.sin((2 * Math.PI * i) / n)]
    return path`M${from * cos} ${from * sin} L${to * cos} ${to * sin}`
  })
  return (
    <g transform={path`translate(${x} ${y}) rotate(${rot})`} opacity={f3(1 - sm((p - 0.45) / 0.55))}>
      <path d={spokes.join(" ")} {...pen(color, width)} />
      <circle r={f1(0.3 * r * (1 - a))} fill={color} />
    </g>
  )
}

type FireworkProps = {
  x: number
  y: number
  p: number
  r?: number
  color: string
  color2: string
  n?: number
  seed: string
}

/** Sinks a little as it fades. */
export function Firework({ x, y, p, r = 150, color, color2, n = 16, seed }: FireworkProps) {
  // Lives until 1.4, longer than a Burst; the fade has reached 0 at 1.35, so nothing pops out of
  // sight.
  if (p <= 0 || p >= 1.4) return null
  // Made anew from the seed on each render, so the rays keep their shape from frame to frame. Two
  // draws go to each ray; changing their number or order changes the whole figure.
  const random = seeded(seed)
  // The rays stop growing at p = 1.1, well after the fade has begun at 0.55.
  const reach = r * out3(p / 1.1)
  return (
    <g transform={path`translate(${x} ${y + 40 * sm((p - 0.5) / 0.9)})`} opacity={f3(1 - sm((p - 0.55) / 0.8))}>
      {range(n).map(i => {
        const angle = (2 * Math.PI * i) / n + 0.2 * random()
        const length = reach * (0.8 + 0.3 * random())
        const [dx, dy] = [length * Math.cos(angle), length * Math.sin(angle)]
        return (
          <g key={i}>
            <path d={path`M${0.55 * dx} ${0.55 * dy} L${dx} ${dy}`} {...pen(i % 2 ? color2 : color, 5)} />
            <circle cx={f1(1.12 * dx)} cy={f1(1.12 * dy)} r={5} fill={color} />
          </g>
        )
      })}
    </g>
  )
}

type FirecrackersProps = {
  k: string
  x: number
  y: number
  n?: number
  gap?: number
  /** How many have gone off, from the bottom. */
  popped?: number
  /**
   * Scene seconds of the bangs, indexed from the bottom like `popped`. The two are independent:
   * `popped` hides crackers while these times drive bursts and scraps, so the caller has to keep
   * them in step.
   */
  popT?: number[]
  t?: number
  /** Where the red paper comes to lie; without it none is seen. */
  ground?: number
  gold: string
}

export function Firecrackers(props: FirecrackersProps) {
  const { k, x, y, n = 12, gap = 44, popped = 0, popT = [], t = 0, ground, gold } = props
  // Numbered from the top for drawing and from the bottom for going off: with n = 12, i = 11 hangs
  // lowest and has fromBottom 0. `side` makes them lean left and right in turn.
  const crackers = range(n).map(i => ({ i, fromBottom: n - 1 - i, side: i % 2 ? 1 : -1, level: y + i * gap }))
  return (
    <g>
      <path
        d={path`M${x} ${y - 70} V${y + gap * Math.max(0, n - popped)} M${x - 30} ${y - 70} Q${x} ${y - 110} ${x + 30} ${y - 70}`}
        {...pen(gold, 5)}
      />
      <g filter={`url(#${k}drop)`}>
        {crackers.map(
          ({ i, fromBottom, side, level }) =>
            fromBottom >= popped && (
              <g key={i} transform={path`translate(${x} ${level}) rotate(${58 * side})`}>
                <rect x={-18} y={-58} width={36} height={58} rx={6} fill={VERMILION} />
                <path d="M-18 -50 h36 v8 h-36 Z M-18 -16 h36 v8 h-36 Z" fill={gold} />
                <path d="M0 -58 V-74" {...pen(gold, 3)} />
              </g>
            ),
        )}
      </g>
      {ground !== undefined &&
        crackers.map(({ i, fromBottom, level }) => {
          // A cracker without a time gets 0 here and so drops no scraps.
          const since = t - (popT[fromBottom] ?? t)
          return since > 0 && <Scraps key={i} seed={`scraps${i}`} {...{ x, ground, since, gold }} from={level} />
        })}
      {crackers.map(({ i, fromBottom, side, level }) => {
        // Set off to the side the cracker leans to, near its body; the turn of 17 degrees per
        // cracker keeps the bursts from looking alike.
        const bang = { x: x + 40 * side, y: level - 20, r: 70, color: gold, n: 10, width: 5, rot: 17 * i }
        return popT[fromBottom] !== undefined && <Burst key={i} {...bang} p={(t - popT[fromBottom]) / 0.45} />
      })}
    </g>
  )
}

type ScrapsProps = { seed: string; x: number; from: number; ground: number; since: number; gold: string }

/** What is left of a firecracker: red paper, which flutters down and stays. */
function Scraps({ seed, x, from, ground, since, gold }: ScrapsProps) {
  const random = seeded(seed)
  return range(4).map(i => {
    // Four draws per scrap in a fixed order, which keeps every scrap on its own course through all
    // frames.
    const [aside, depth, turn, size] = range(4).map(() => random())
    // A scrap with a larger `depth` takes longer, up to a second at 1. Once `fall` reaches 1 it
    // stays there, and so does the paper.
    const fall = clamp(since / (0.5 + 0.5 * depth))
    // Sideways drift eases in and out while the height follows the square of the time, as in a
    // free fall. The same `depth` raises the resting place, which turns the scraps into a low heap
    // rather than a line.
    const [dx, y] = [400 * (aside - 0.5) * sm(fall), mix(from, ground - 44 * depth, fall ** 2)]
    const r = 6 + 4 * size
    return (
      <path
        key={i}
        d={path`M${-r} -4 L${r} -6 L${0.8 * r} 5 L${-r} 6 Z`}
        fill={[VERMILION, CINNABAR, gold, VERMILION][i]}
        transform={`translate(${f1(x + dx)} ${f1(y)}) rotate(${f1(360 * turn + 300 * (1 - fall))})`}
      />
    )
  })
}

type ConfettiProps = {
  n?: number
  seed: string
  frame: number
  /**
   * Left, top, right, bottom.
   */
  box?: number[]
  colors: string[]
  opacity?: number
  speed?: number
}

const STAR = "M0 -9 L2.5 -2.5 L9 0 L2.5 2.5 L0 9 L-2.5 2.5 L-9 0 L-2.5 -2.5 Z"

export function Confetti({ n = 40, seed, frame, box, colors, opacity = 1, speed = 1 }: ConfettiProps) {
  const [left, top, right, bottom] = box ?? [0, -40, 1920, 1080]
  const random = seeded(seed)
  // Time is counted at 30 frames a second, whatever rate the scene runs at.
  const t = frame / 30
  // The box plus 40 units above and below, so a piece wraps round outside the box and not in
  // sight.
  const span = bottom - top + 80
  // Seven draws are taken before the shape is chosen, so stars and slips use up the same number
  // and a piece's course does not depend on its shape.
  const bit = (i: number) => {
    const from = left + random() * (right - left)
    const fall = (40 + 70 * random()) * speed
    const phase = random()
    const [width, height] = [8 + 10 * random(), 12 + 12 * random()]
    const x = from + 26 * Math.sin(t * (1 + random()) + 9 * phase)
    const turn = (t * (90 + 200 * random()) + 360 * phase) % 360
    // For a box from 200 to 800 the span is 680. A piece with phase 0.5 and speed 22 stands at 720
    // after 10 seconds; after 20 it has wrapped and stands at 260.
    const y = top + ((phase * span + t * fall) % span) - 40
    const place = { fill: colors[i % colors.length], transform: path`translate(${x} ${y}) rotate(${turn})` }
    // The second transform replaces the one spread in from `place`, adding the scale behind the
    // same move and turn.
    if (i % 3 === 0) return <path key={i} d={STAR} {...place} transform={`${place.transform} scale(1.3)`} />
    return <rect key={i} x={f1(-width / 2)} y={f1(-height / 2)} width={f1(width)} height={f1(height)} {...place} />
  }
  return <g opacity={f3(opacity)}>{range(n).map(bit)}</g>
}

type PlumProps = { x: number; y: number; r?: number; color: string; center: string; rot?: number; opacity?: number }

export function Plum({ x, y, r = 22, color, center, rot = 0, opacity = 1 }: PlumProps) {
  return (
    <g transform={path`translate(${x} ${y}) rotate(${rot})`} opacity={f3(opacity)}>
      {range(5).map(i => {
        // Five petals 72 degrees apart. Their centres lie at 0.62 r with a radius of 0.5 r, so the
        // flower reaches 1.12 r.
        const [cx, cy] = clock(0, 0, 0.62 * r, 72 * i)
        return <circle key={i} cx={f1(cx)} cy={f1(cy)} r={f1(0.5 * r)} fill={color} />
      })}
      <circle r={f1(0.26 * r)} fill={center} />
    </g>
  )
}

// ---- The animal of the year ----

const GOAT_BODY = [
  "M-120 -10 C-126 -54 -98 -80 -60 -78 C-10 -88 50 -84 92 -70 C122 -60 138 -34 128 -6 C124 26 108 46 84 52",
  "C30 62 -30 62 -80 56 C-108 50 -118 24 -120 -10 Z",
  "M-92 40 L-100 132 H-78 L-62 48 Z M-40 48 L-44 136 H-22 L-14 50 Z M48 50 L50 136 H72 L76 48 Z",
  "M88 40 L104 128 H126 L110 34 Z M-118 -30 Q-152 -42 -146 -78 Q-122 -76 -112 -50 Z",
].join(" ")
/**
 * Kept apart from the body because Goat turns it about (100, -70) to nod.
 */
const GOAT_HEAD = [
  "M80 -70 Q96 -128 132 -150 Q168 -170 196 -146 Q214 -128 206 -104 Q196 -86 168 -88 Q148 -84 132 -46 Z",
  "M196 -98 Q200 -70 176 -48 Q170 -74 180 -94 Z M128 -142 Q98 -154 82 -132 Q106 -116 128 -130 Z",
].join(" ")

type GoatProps = { cx: number; cy: number; s?: number; color: string; hole: string; nod?: number }

export function Goat({ cx, cy, s = 1, color, hole, nod = 0 }: GoatProps) {
  const crescents = [10, 40, 70].map(x => `M${x - 14} -40 Q${x} -64 ${x + 14} -40 Q${x} -50 ${x - 14} -40 Z`)
  // Seven triangles side by side from x = -50 to 104, each 22 wide.
  const triangles = range(7).map(i => `M${22 * i - 50} 22 h22 l-11 -16 Z`)
  return (
    <g transform={`translate(${f1(cx)} ${f1(cy)}) scale(${s.toFixed(4)})`} fill={color}>
      <path d={GOAT_BODY} />
      <g transform={path`rotate(${6 * nod} 100 -70)`}>
        <path d={GOAT_HEAD} />
        <path d="M150 -156 C120 -214 50 -196 64 -146 C70 -128 90 -130 86 -146" {...pen(color, 20)} />
        <circle cx={172} cy={-128} r={9} fill={hole} />
      </g>
      <circle cx={-60} cy={-20} r={34} {...pen(hole, 9)} />
      <path d="M-76 -20 A16 16 0 0 1 -44 -20 M96 -40 Q118 -10 98 20" {...pen(hole, 9)} />
      <path d={[...crescents, ...triangles].join(" ")} fill={hole} />
    </g>
  )
}

type ZodiacProps = {
  cx: number
  cy: number
  r: number
  zodiac: string
  /** "goat" draws it for any animal, "char" never. */
  art: string
  color: string
  hole: string
  nod?: number
}

/** The goat as a paper cut; any other animal as its character. */
export function Zodiac({ cx, cy, r, zodiac, art, color, hole, nod = 0 }: ZodiacProps) {
  // An `art` of neither "goat" nor "char" leaves the choice to the animal itself, compared after
  // trimming.
  if (art === "goat" || (art !== "char" && zodiac.trim() === "羊")) {
    // The goat's own drawing is laid out for r = 230, where the scale is 1.
    return <Goat cx={cx - 0.08 * r} cy={cy + 0.02 * r} s={r / 230} color={color} hole={hole} nod={nod} />
  }
  return (
    <Centred x={cx} y={cy + 0.04 * r} font={XING} size={1.25 * r} fill={color}>
      {chars(zodiac)[0]}
    </Centred>
  )
}
