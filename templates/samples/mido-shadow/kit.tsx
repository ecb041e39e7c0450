// Light and what stands in its way: the sun, the child with its shadow, the card and the ruler.
import {
  clamp,
  closer,
  ease,
  Guess,
  lerp,
  Note,
  type Shot,
  Sprite,
  Tag,
  type Timing,
  times,
} from "../mido-kit/series.tsx"

declare const MEDIA: Record<string, string>

export const C = { ink: "#253B4A", paper: "#FFF4DD", gold: "#E8AD35" }
export const PLATE = { y: 140, size: 52, opacity: 0.94 }

/**
 * Elevations of the sun in radians. A shadow is as long as the height divided by the tangent, so
 * the child of 430 in `guessing` casts about 554 at LOW and 129 at HIGH.
 */
export const LOW = 0.66
export const HIGH = 1.28
export const GROUND = 705
export const SHADOW = "#3F536E"

/**
 * `Ground` and the sleeve in `atHome` refer to these gradients by id, so they have to be in the
 * same document as the scenes.
 */
export const gradients = (
  <>
    <linearGradient id="g">
      <stop stopColor="#FFF4DD" />
      <stop offset="1" stopColor="#F6EBD1" />
    </linearGradient>
    <linearGradient id="sleeve" x2="0" y2="1">
      <stop offset="0.3" stopColor="#E2664F" />
      <stop offset="1" stopColor="#E2664F" stopOpacity="0" />
    </linearGradient>
  </>
)

export type KidProps = {
  x?: number
  y?: number
  h?: number
  pose?: number
  angle?: number
  shadow?: boolean
  /**
   * Ends the ids of the filters, the clip and the mask. Two children with shadows in one picture
   * need different ones, or both would use the first one's.
   */
  ident?: string
  alpha?: number
  /**
   * At 0 the shadow is clipped at x, at 1 the clip ends 240 beyond its tip. The left edge of the
   * clip stays put.
   */
  grow?: number
}

/** The child and the shadow that a sun at the elevation `angle` lets it cast; `grow` spreads the shadow from the feet. */
export function Kid({
  x = 650,
  y = 720,
  h = 470,
  pose = 2,
  angle = 0.85,
  shadow = true,
  ident = "a",
  alpha = 1,
  grow = 1,
}: KidProps) {
  // Reach of the shadow for each unit of height. The matrix below moves a point at height v by kv
  // to the right and 0.2kv below the feet: at the default angle k is 0.88, so the top of a child
  // of 470 lands 413 right and 83 down. The angle must be above 0, where k has no limit.
  const k = 1 / Math.tan(angle)
  // Room for the upright figure before the matrix lays it down; whatever rises above 700 is
  // missing from the shadow. The mask goes by alpha, not brightness, so the shadow is one flat
  // colour whatever the colours of the sprite.
  const region = { x: -400, y: -700, width: 800, height: 750 }
  return (
    <g opacity={alpha}>
      {shadow && (
        <>
          <filter
            id={`soft${ident}`}
            filterUnits="userSpaceOnUse"
            x={x - 310}
            y={y - 20}
            width={h * k + 560}
            height={240}
          >
            <feGaussianBlur stdDeviation="1.6" />
          </filter>
          {/* Closes the gaps between arms and body, which would only streak the shadow. */}
          <filter id={`full${ident}`}>
            <feMorphology operator="dilate" radius="6 2" />
          </filter>
          <clipPath id={`grow${ident}`}>
            <rect x={x - 300} y={y - 10} width={300 + (h * k + 240) * grow} height={220} />
          </clipPath>
          <mask id={`m${ident}`} maskUnits="userSpaceOnUse" {...region} style={{ maskType: "alpha" }}>
            <g filter={`url(#full${ident})`}>
              <Sprite pose={pose} h={h} />
            </g>
          </mask>
          <g clipPath={`url(#grow${ident})`}>
            <g filter={`url(#soft${ident})`}>
              <g transform={`matrix(1 0 ${-k} ${-0.2 * k} ${x} ${y})`}>
                <rect {...region} fill={SHADOW} fillOpacity={0.88} mask={`url(#m${ident})`} />
              </g>
            </g>
          </g>
        </>
      )}
      <Sprite pose={pose} x={x} y={y} h={h} />
    </g>
  )
}

/** `on` brings it in from the left. */
export function Card({ x = 920, y = 720, on = 1 }: { x?: number; y?: number; on?: number }) {
  // The origin is the middle of the card's lower edge. At `on` 0 a card meant for 920 is at -580.
  return (
    <g transform={`translate(${x - 1500 * (1 - on)} ${y})`}>
      <rect x={-70} y={-300} width={140} height={300} rx={10} fill="#C49A68" stroke={C.ink} strokeWidth={6} />
      {times(4, i => (
        <path key={i} d={`M${-44 + 29 * i} -278V-22`} stroke="#E9CEA2" strokeWidth={5} strokeLinecap="round" />
      ))}
    </g>
  )
}

export function Sun({ x = 200, y = 200, r = 56 }: { x?: number; y?: number; r?: number }) {
  return (
    <g transform={`translate(${x} ${y})`}>
      <circle r={r} fill="#F5C966" />
      <circle r={r + 16} fill="none" stroke="#F5C966" strokeWidth={5} strokeDasharray="5 16" strokeLinecap="round" />
    </g>
  )
}

export type LineProps = { x1: number; y1: number; x2: number; y2: number; opacity?: number }

export const Line = (ends: LineProps) => <line {...ends} stroke={C.gold} strokeWidth={7} strokeLinecap="round" />

/** Light that falls on a child of 520 at (x, y), before it and behind its shadow. */
function Falling({ x, y, angle, opacity }: { x: number; y: number; angle: number; opacity: number }) {
  // Steepness of the light in the picture. A ray over a head at height h drops h + 0.2hk while it
  // goes hk to the right, which makes tan(angle) + 0.2. The 0.2 is that of Kid's matrix: change
  // both together, or rays and shadow disagree.
  const slope = Math.tan(angle) + 0.2
  // Where the rays stop: three before the child, the last beyond the tip of its shadow. Each is
  // traced back up to y = -60. The x values serve as keys and must differ.
  const ends = [
    [x - 210, y + 10],
    [x - 60, y - 250],
    [x - 50, y - 420],
    [x + 300, y + 50],
  ]
  return (
    <g opacity={opacity}>
      {ends.map(([x2, y2]) => (
        <Line key={x2} x1={x2 - (y2 + 60) / slope} y1={-60} x2={x2} y2={y2} />
      ))}
      <Sun x={x - 220} y={-120} r={260} />
    </g>
  )
}

export const Ground = () => (
  <>
    <path d="M70 650Q960 610 1850 650L1910 870H10Z" fill="url(#g)" opacity={0.87} />
    <path
      d="M36 767H1884M13 860H1907M450 640L350 860M950 630V860M1430 640L1530 860"
      fill="none"
      stroke="#D8D1B3"
      strokeWidth={3}
      opacity={0.5}
    />
  </>
)

export const Ruler = ({ opacity = 1 }: { opacity?: number }) => (
  <path
    d={`M550 825H1540${times(15, i => `M${550 + 70 * i} 825v${i % 5 ? 10 : 22}`).join("")}`}
    fill="none"
    stroke={C.ink}
    strokeWidth={4}
    opacity={opacity}
  />
)

export const outside = (zoom: number, things: Shot["things"], words?: Shot["words"]): Shot => ({
  plate: MEDIA.yard,
  zoom,
  things: (
    <>
      <Ground />
      {things}
    </>
  ),
  words,
})

export const nothing = () => outside(1.015, null)

/** How far the child has come at `p` of a walk, and how high it is in its step. */
const walk = (from: number, to: number, p: number) => ({
  x: lerp(from, to, clamp(p)),
  y: GROUND - 16 * Math.abs(Math.sin(10 * Math.PI * clamp(p))),
})

/**
 * The walk takes 6.4 seconds in ten hops of 57, one for each hump of the absolute sine. After that
 * the clamp keeps the child at 1000.
 */
export const asking = ({ t, q }: Timing): Shot => ({
  ...outside(
    1.015,
    <>
      <Sun />
      <Kid {...walk(430, 1000, t / 6.4)} h={585} />
    </>,
  ),
  dx: -36 * q,
})

/** A module's way to draw the rays with the card and its shadow, which is `named` in the end, and the sun. */
export type Light = {
  /**
   * Separate from the rays because `missing` removes it at once at start(3), while the rays fade
   * out.
   */
  sun: Shot["things"]
  rays: (on: number, opacity: number, named: number) => Shot["things"]
}

/** The card is slid into the light, while the child looks on. */
export function blocking({ t, q, at, start }: Timing, light: Light): Shot {
  return {
    ...outside(
      1 + 0.055 * q,
      <>
        <Kid x={230} y={GROUND} h={420} pose={1} shadow={false} />
        {light.rays(at(2), at(1), 0)}
        {light.sun}
      </>,
      <Tag text={t < start(2) ? "示意：光走直线" : "光被挡住了"} opacity={at(1)} />,
    ),
    near: closer(t, start(2), Number.POSITIVE_INFINITY, { zoom: 1.25, x: 775, y: 474 }),
  }
}

/** The card goes, comes back and makes room for the child. */
export function missing({ t, q, seconds, at, start }: Timing, light: Light, x: number): Shot {
  // The card is there at first, leaves with at(0), returns with at(1) and leaves again with at(3),
  // so the sum goes 1, 0, 1, 0.
  const on = 1 - at(0) + at(1, 0.5) - at(3, 0.1)
  const left = seconds - t
  return {
    ...outside(
      1.015,
      <>
        <Kid x={230} y={GROUND} h={420} pose={3} shadow={false} alpha={1 - at(3)} />
        {light.rays(on, 1 - at(3), at(2) * (1 - at(3)))}
        {t < start(3) && light.sun}
        <Falling x={x} y={GROUND} angle={1.2} opacity={at(3)} />
        {at(3) > 0 && <Kid x={x} y={GROUND} h={520} angle={1.2} ident="second" alpha={at(3)} />}
        {left < 0.8 && <Ruler opacity={ease((0.8 - left) / 0.3)} />}
      </>,
      <Tag text="影子：少了光的地方" x={t < start(3) ? 960 : 570} opacity={at(1)} />,
    ),
    dx: 40 * (q - 0.5),
    near: closer(t, start(1), start(3), { zoom: 1.75, x: 1040, y: 600 }),
  }
}

export function guessing({ t, at, start, end }: Timing): Shot {
  const grow = at(1)
  // The label, the shadows and the guess all turn on this moment. `Guess` is drawn only while
  // end(0) <= t < start(1), so its progress starts at 0 and stays below 1, and the divisor is
  // above zero.
  const isAnswered = t >= start(1)
  return outside(
    1.015,
    <>
      <path d="M930 240V820" stroke="#A3B3AD" strokeWidth={4} strokeDasharray="8 14" strokeLinecap="round" />
      <Sun x={390} y={150} r={46} />
      <Kid x={440} y={700} h={430} pose={0} angle={HIGH} shadow={isAnswered} grow={grow} ident="left" />
      <Sun x={1000} y={350} r={46} />
      <Kid x={1160} y={700} h={430} pose={0} angle={LOW} shadow={isAnswered} grow={grow} ident="right" />
      <Note x={440} y={840} size={48}>
        太阳高
      </Note>
      <Note x={1160} y={840} size={48}>
        太阳低
      </Note>
    </>,
    <>
      <Tag text={isAnswered ? "太阳低，影子长" : "哪边的影子更长？"} y={145} />
      {t >= end(0) && !isAnswered && <Guess x={930} y={740} p={(t - end(0)) / (start(1) - end(0))} />}
    </>,
  )
}

export function summary({ t, q, at, start }: Timing): Shot {
  // Before start(1) the walk's progress is negative and clamped to 0, so the child waits at 560
  // while the ray is still shown.
  return outside(
    1.06 - 0.06 * q,
    <>
      <Sun />
      <Line x1={200} y1={200} x2={580} y2={410} opacity={1 - at(1)} />
      <Kid {...walk(560, 960, (t - start(1)) / 4.6)} h={585} />
    </>,
    <Tag text="挡住光，就有影子" x={1400} y={150} opacity={at(0, 0.7)} />,
  )
}

const LENS = { x: 420, y: 525 }
const PAPER = { x: 1340, y: 320, w: 300, h: 470 }
/**
 * The plane in which unblocked rays end. `projected` enlarges distances from the lamp's height by
 * 950 / (x - 420), which is 1.9 at 920: 435 is 90 above the lamp and lands 171 above it, at 354.
 * At x = 420 the divisor would be 0.
 */
const SCREEN = 1370

/** Where light that passes `v` in the plane `x` meets the paper. */
export const projected = (v: number, x: number) => LENS.y + ((v - LENS.y) * (SCREEN - LENS.x)) / (x - LENS.x)

/**
 * Keeps the shadow between 322 and 788. If both edges of the card project above the paper, they
 * meet at 322 and the shadow has no height.
 */
const onPaper = (y: number) => Math.min(PAPER.y + PAPER.h - 2, Math.max(PAPER.y + 2, y))

const NotTheEyes = ({ opacity }: { opacity: number }) => (
  <g transform="translate(790 310)" fill="none" strokeLinecap="round" opacity={opacity}>
    <circle r={92} fill="#FFFEF5" />
    <path d="M-62 0Q0 -62 62 0Q0 62 -62 0Z" stroke={C.ink} strokeWidth={7} strokeLinejoin="round" />
    <circle r={21} fill={C.ink} />
    <path d="M-60 -60L60 60" stroke="#E2664F" strokeWidth={13} />
    <circle r={86} stroke="#E2664F" strokeWidth={13} />
  </g>
)

/** `hand` is where the hand holds the card, from its middle and its lower end. */
export function atHome({ t, at, start }: Timing, hand: { x: number; y: number }): Shot {
  // 1 with the card in the light, at x 920 from 435 to 635; 0 with it lifted out, at x 1100 and
  // its lower end at -65.
  const c = clamp(at(4) - at(5, 1.5))
  const lit = at(1, 1.5)
  const x = 920 + 180 * (1 - c)
  const top = 435 - 700 * (1 - c)
  const bottom = top + 200
  const rays = [435, 525, 635].map(aim => {
    const y = projected(aim, 920)
    // Height of the ray where the card is now; if that is on the card, the ray ends there. The
    // margin of 1 makes the rays at 435 and 635, which only touch the edges of the card at 920,
    // count as stopped despite rounding.
    const passes = lerp(LENS.y, y, (x - LENS.x) / (SCREEN - LENS.x))
    return passes > top - 1 && passes < bottom + 1 ? { x2: x, y2: passes } : { x2: SCREEN, y2: y }
  })
  // Edges of the shadow, 354 and 734 with the card at 920. `projected` grows with v, so the first
  // is never the greater and the rectangle's height never negative.
  const shade = [top, bottom].map(v => onPaper(projected(v, x)))
  return {
    plate: MEDIA.table,
    zoom: 1.015,
    near: closer(t, start(4), start(5), { zoom: 1.28, x: 1170, y: 590 }),
    things: (
      <>
        <Sprite pose={3} x={226} y={850} h={440} />
        <g opacity={at(1)}>
          <path d="M1636 420L1690 790H1636Z" fill="#A8997B" />
          <rect
            x={PAPER.x}
            y={PAPER.y}
            width={PAPER.w}
            height={PAPER.h}
            rx={9}
            fill="#FFFEF5"
            stroke="#B6BFA9"
            strokeWidth={6}
          />
        </g>
        <rect
          x={PAPER.x + 34}
          y={shade[0]}
          width={PAPER.w - 68}
          height={shade[1] - shade[0]}
          fill={SHADOW}
          opacity={0.85}
        />
        <rect x={310} y={495} width={110} height={60} rx={12} fill="#647986" stroke={C.ink} strokeWidth={5} />
        <circle cx={LENS.x} cy={LENS.y} r={29} fill={lit ? "#F6CD77" : "#D5DDDC"} />
        {rays.map((end, i) => (
          <Line key={i} x1={LENS.x} y1={LENS.y} {...end} opacity={0.8 * lit} />
        ))}
        <rect x={x - 12} y={top} width={24} height={200} rx={4} fill="#B48457" />
        <g transform={`translate(${x + hand.x} ${bottom + hand.y})`} opacity={Math.min(1, 4 * c)}>
          <path
            d="M0 0C14 -16 34 -14 38 2C54 6 56 26 42 34L50 92H-22L-18 40C-32 24 -20 4 0 0Z"
            fill="#EAC29B"
            stroke="#B78863"
            strokeWidth={5}
            strokeLinejoin="round"
          />
          <path d="M-32 84Q14 96 60 84L66 176H-36Z" fill="url(#sleeve)" />
        </g>
        <NotTheEyes opacity={at(3) * (1 - at(4))} />
        <Note x={950} y={855} size={48}>
          家长：立好白纸，把卡片移进移出
        </Note>
      </>
    ),
    words: <Tag text={t < start(3) ? "亲子小实验" : "不要用灯照眼睛"} y={145} />,
  }
}
