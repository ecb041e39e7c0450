// Things to sink and to float: the basin, the lump of clay that becomes a boat, the hands and the forces.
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

/**
 * series.tsx declares `C` and `PLATE` without importing them, so the names must stay, along with
 * the fields it reads: ink, paper and gold here, y, size and opacity below.
 */
export const C = { ink: "#253B4A", paper: "#FFF4DD", gold: "#F2BC51", blue: "#429FC1" }
export const PLATE = { y: 145, size: 56, opacity: 0.95 }
export const DISPLACED = "#258BB4"

/**
 * The water ends here. The balls don't read this value: `sinking` stops a centre at 745, since 745
 * + 70 = 815, so a new floor needs new resting heights there and in `displacing` and `atHome`.
 */
const FLOOR = 815
/** Where the empty boat rides when the water stands at 600. */
const AFLOAT = 496

/**
 * The shapes find these by id through `url(#…)`, so they belong in the `defs` of the same stage,
 * and renaming one means changing its fills too. `skin` and `sleeve` set no direction and
 * therefore run from left to right.
 */
export const gradients = (
  <>
    <linearGradient id="water" x2="0" y2="1">
      <stop stopColor="#BCE3E7" />
      <stop offset="1" stopColor="#86C3D3" />
    </linearGradient>
    <radialGradient id="clay" cx="0.3" cy="0.2" r="0.9">
      <stop stopColor="#D6A17A" />
      <stop offset="0.5" stopColor="#BE7954" />
      <stop offset="1" stopColor="#955D43" />
    </radialGradient>
    <linearGradient id="clayRim" x2="0" y2="1">
      <stop stopColor="#E3B18A" />
      <stop offset="1" stopColor="#B87550" />
    </linearGradient>
    <linearGradient id="skin">
      <stop stopColor="#F0C7A0" />
      <stop offset="1" stopColor="#DDA77E" />
    </linearGradient>
    <linearGradient id="sleeve">
      <stop stopColor="#FFF3DC" stopOpacity="0" />
      <stop offset="0.7" stopColor="#FFF3DC" />
    </linearGradient>
  </>
)

/**
 * (x, y) is the tail; the head lies `length` away, downwards unless `up` is set.
 */
export type ArrowProps = {
  x: number
  y: number
  length: number
  up?: boolean
  color: string
  label?: string
  opacity?: number
}

export function Arrow({ x, y, length, up = false, color, label, opacity = 1 }: ArrowProps) {
  // SVG's y grows downwards, so up is -1. The same sign turns the barbs and puts the label to the
  // left of a rising arrow and to the right of a falling one, which keeps a pair side by side
  // readable.
  const way = up ? -1 : 1
  const tip = y + way * length
  return (
    <g opacity={opacity} fill="none" stroke={color} strokeLinecap="round" strokeLinejoin="round">
      <path d={`M${x} ${y}V${tip}`} strokeWidth={13} />
      <path d={`M${x - 16} ${tip - way * 22}L${x} ${tip}L${x + 16} ${tip - way * 22}`} strokeWidth={10} />
      {label && (
        <text
          x={x + 26 * way}
          y={(y + tip) / 2 + 14}
          fontSize={40}
          fontWeight={700}
          fill={C.ink}
          stroke="none"
          textAnchor={up ? "end" : "start"}
        >
          {label}
        </text>
      )}
    </g>
  )
}

/** `initial` marks the level before anything went in. */
export function Basin({ water = 600, initial = false }: { water?: number; initial?: boolean }) {
  // `water` is the y of the surface, so a smaller number means a higher level. It has to stay
  // above 770, where the round corners begin, or the outline folds over itself. The dashed line is
  // fixed at 635, the level from which `displacing` starts.
  return (
    <g fill="none">
      <path
        d="M590 410V770Q590 820 640 820H1630Q1680 820 1680 770V410Z"
        fill="#FFFDF2"
        fillOpacity={0.64}
        stroke="#6E97A2"
        strokeWidth={8}
      />
      <path
        d={`M595 ${water}V770Q595 ${FLOOR} 640 ${FLOOR}H1630Q1675 ${FLOOR} 1675 770V${water}Z`}
        fill="url(#water)"
        opacity={0.72}
      />
      <path d={`M595 ${water}H1675`} stroke={C.blue} strokeWidth={5} />
      {initial && (
        <>
          <path d="M595 635H1675" stroke="#6F8993" strokeWidth={3} strokeDasharray="12 12" />
          <Note x={750} y={680} anchor="start">
            原来的水面
          </Note>
        </>
      )}
      <path d="M590 410H1680" stroke="#A5C2C9" strokeWidth={7} />
    </g>
  )
}

export type HandProps = { x?: number; y?: number; mirror?: boolean; opacity?: number; rotate?: number }

/** The fingers point to the right, or to the left when mirrored. The sleeve fades out where the arm would go on. */
export function Hand({ x = 1000, y = 350, mirror = false, opacity = 1, rotate = 0 }: HandProps) {
  // Beats end at exactly 1, so a hand faded by `1 - at(…)` reaches a true 0 and leaves the
  // drawing.
  if (!opacity) return null
  // Transforms apply from right to left: the hand is mirrored about its own origin, then turned,
  // then moved. A positive `rotate` is therefore clockwise on screen for both hands.
  return (
    <g transform={`translate(${x} ${y}) rotate(${rotate}) scale(${mirror ? -1 : 1} 1)`} opacity={opacity}>
      <path
        d="M-180 -35C-140 -38 -90 -34 -50 -42C-16 -58 22 -60 54 -54L102 -47C126 -43 126 -17 104 -17C132 -13 130 15 108 13C122 19 116 42 94 38L54 35C62 50 64 66 50 70C32 72 6 54 -12 40C-60 36 -120 38 -180 35Z"
        fill="url(#skin)"
        stroke="#AF835E"
        strokeWidth={4}
        strokeLinejoin="round"
      />
      <path d="M104 -17L58 -20M108 13L60 9" fill="none" stroke="#AF835E" strokeWidth={4} strokeLinecap="round" />
      <path d="M-330 -50L-150 -46Q-136 0 -150 47L-330 52Z" fill="url(#sleeve)" />
      <path d="M-150 -46Q-136 0 -150 47" fill="none" stroke="#DCC4A6" strokeWidth={6} strokeLinecap="round" />
    </g>
  )
}

/**
 * Shared by `MudBall` and `Clay`, so that the lump looks the same in both. `as const` keeps
 * "round" a literal, which the type of `strokeLinejoin` asks for.
 */
const CLAY_EDGE = { fill: "url(#clay)", stroke: "#89573E", strokeWidth: 5, strokeLinejoin: "round" } as const

/**
 * (x, y) is the centre here, while a `Clay` at `p` = 0 hangs down from its origin, from 0 to 140.
 */
export function MudBall({ x = 1120, y = 650, r = 70 }: { x?: number; y?: number; r?: number }) {
  // The usual distance of the control points when four cubic curves stand in for a circle: 38.7
  // for a radius of 70. The small offsets in the path make the ball uneven; they don't grow with
  // `r`, so a larger ball looks rounder.
  const k = r * 0.5523
  return (
    <g transform={`translate(${x} ${y})`} fill="none" strokeLinecap="round">
      <path
        d={`M${-r} 0C${-r - 3} ${-k - 4} ${-k - 5} ${-r + 2} 0 ${-r}C${k + 4} ${-r - 3} ${r + 2} ${-k - 5} ${r} 0C${r + 4} ${k + 3} ${k + 2} ${r + 4} 0 ${r}C${-k - 3} ${r + 2} ${-r + 3} ${k + 5} ${-r} 0Z`}
        {...CLAY_EDGE}
      />
      <path
        d={`M${-0.62 * r} ${-0.3 * r}Q${-0.48 * r} ${-0.66 * r} ${-0.1 * r} ${-0.7 * r}`}
        stroke="#E9BC98"
        strokeWidth={8}
        opacity={0.8}
      />
      <path
        d={`M${-0.5 * r} ${0.42 * r}q${0.16 * r} ${0.14 * r} ${0.34 * r} ${0.1 * r}`}
        stroke="#89573E"
        strokeWidth={4}
      />
    </g>
  )
}

/** The lump at `p` between ball (0), disc (0.42) and boat (1), as [x, y] around its origin. */
export function clayShape(p: number) {
  // The two phases never overlap: `flat` is complete at 0.42, where `raise` leaves 0, because
  // `ease` clamps both ends. Halfway to the disc, at 0.21, `flat` is 0.5, which gives rx 157.5,
  // depth 96 and middle 44.
  const flat = ease(p / 0.42)
  const raise = ease((p - 0.42) / 0.58)
  const rx = lerp(70, 245, flat)
  // The lowest y: 140 for the ball, 52 for the disc, then 52 + 118 = 170 for the keel.
  const depth = lerp(140, 52, flat) + 118 * raise
  const middle = lerp(70, 18, flat)
  // Height above `middle`, the widest line. The inner `lerp` stays at 26 until the walls rise, so
  // this goes 70, 26, 43 and the top edge lies at 0, -8 and -25.
  const upper = lerp(70, lerp(26, 43, raise), flat)
  // 64 steps need 65 points, the last one back at the first. The count is the same for every `p`,
  // so each point moves smoothly between shapes.
  const outline = times(65, i => {
    const [s, c] = [Math.sin((i * 2 * Math.PI) / 64), Math.cos((i * 2 * Math.PI) / 64)]
    // A positive `s` is the underside. There `raise` narrows the width by up to 40 % towards the
    // keel: at 45 degrees the finished boat is 124 wide on each side instead of 173. The sides at
    // `s` = 0 keep the full `rx`.
    return [rx * c * (1 - 0.4 * raise * Math.max(0, s)), middle + (s < 0 ? upper : depth - middle) * s]
  })
  // `ry` ends at 43, the same as `upper` in the finished boat, so the rim that `Clay` draws around
  // y 18 meets the top of the outline at -25.
  return { flat, raise, rx, depth, ry: lerp(65, 43, flat), outline }
}

/**
 * Fixed decimals keep tiny rounding remainders from `sin` and `cos` out of the path. It needs at
 * least one point, as an empty list would give "MZ".
 */
export const pathOf = (points: number[][]) => `M${points.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}Z`

function Stone({ i, stones }: { i: number; stones: number }) {
  // `stones` may be a fraction, so one growing number drops them in turn. At 2.5 the first two lie
  // in place and the third is half visible, still 90 above its spot.
  const e = clamp(stones - i)
  if (!e) return null
  // Four to a row, 80 apart, the second row 18 lower: stone 5 lies at (-50, 42).
  const [x, y] = [-130 + 80 * (i % 4), 24 + 18 * Math.floor(i / 4)]
  return (
    <g
      transform={`translate(${x} ${y - 180 * (1 - ease(e))})`}
      opacity={e}
      strokeLinejoin="round"
      strokeLinecap="round"
    >
      <path
        d="M-22 4L-14 -15L6 -20L22 -8L20 12L-4 18Z"
        fill={i % 2 ? "#7B8587" : "#A3A9A0"}
        stroke="#5A686B"
        strokeWidth={3}
      />
      <path d="M-10 -9L5 -13" fill="none" stroke="#D4D7CB" strokeWidth={4} />
    </g>
  )
}

/**
 * `x`, `y`, `scale` and `tilt` place the lump, but `water` is a height in the surrounding drawing.
 * `stones` has eight places, and `flood` runs from 0 to 1. Give each lump its own `ident` when
 * several in one drawing use `flood` or `displaced`, since their clip ids would collide.
 */
export type ClayProps = {
  p?: number
  x?: number
  y?: number
  scale?: number
  water?: number
  displaced?: boolean
  stones?: number
  flood?: number
  tilt?: number
  ident?: string
}

/** `displaced` outlines the part under the `water` level: the water that it pushes aside. */
export function Clay({
  p = 1,
  x = 1120,
  y = 470,
  scale = 1,
  water = 600,
  displaced = false,
  stones = 0,
  flood = 0,
  tilt = 0,
  ident = "clay",
}: ClayProps) {
  const { flat, raise, rx, depth, ry, outline } = clayShape(p)
  // Zero up to the disc, so the hollow opens only as the walls rise.
  const hole = 0.87 * raise
  const shine = rx * (1 - 0.3 * raise)
  const d = pathOf(outline)
  // Used for the clay and for its dashed outline, so both move and tilt as one. The clip at the
  // water level sits on a group without this transform; otherwise the surface would tilt and scale
  // with the boat.
  const transform = `translate(${x} ${y}) rotate(${tilt}) scale(${scale})`
  // Painting order matters: the stones come after the hollow, and the flood after the stones, so
  // its water covers them. A full flood begins at -30, above the finished boat's inner ellipse,
  // whose top is at -13, and so fills it.
  return (
    <>
      <g transform={transform}>
        <path d={d} {...CLAY_EDGE} />
        {flat > 0.5 && <ellipse cy={18} rx={rx - 5} ry={ry} fill="url(#clayRim)" stroke="#A36B4A" strokeWidth={4} />}
        <g opacity={raise}>
          <ellipse cy={18} rx={rx * hole} ry={0.78 * ry * hole} fill="#86533E" />
          <ellipse cy={25} rx={0.9 * rx * hole} ry={0.5 * ry * hole} fill="#A56A4B" />
        </g>
        {times(8, i => (
          <Stone key={i} i={i} stones={stones} />
        ))}
        <path
          d={`M${-0.67 * shine} ${0.72 * depth}Q0 ${0.92 * depth} ${0.63 * shine} ${0.72 * depth}`}
          fill="none"
          stroke="#E5AD85"
          strokeWidth={7}
          strokeLinecap="round"
          opacity={0.58}
        />
        {flood > 0 && (
          <>
            <clipPath id={`${ident}inside`}>
              <ellipse cy={18} rx={0.86 * rx} ry={0.72 * ry} />
            </clipPath>
            <rect
              x={-rx}
              y={-30 + 65 * (1 - flood)}
              width={2 * rx}
              height={120}
              fill="#76C2D9"
              opacity={0.85}
              clipPath={`url(#${ident}inside)`}
            />
          </>
        )}
      </g>
      {displaced && (
        <>
          <clipPath id={`${ident}wet`}>
            <rect y={water} width={1920} height={400} />
          </clipPath>
          <g clipPath={`url(#${ident}wet)`}>
            <path
              d={d}
              transform={transform}
              fill="#69BBD4"
              fillOpacity={0.12}
              stroke={DISPLACED}
              strokeWidth={8}
              strokeDasharray="15 10"
            />
          </g>
        </>
      )}
    </>
  )
}

/** The ball on the left weighs as much as the boat that was made of its like. It stands on the basin's rim. */
export function Balance() {
  const pan = (x: number) => (
    <path
      key={x}
      d={`M${x} -58L${x - 62} 62M${x} -58L${x + 62} 62M${x - 76} 62H${x + 76}Q${x + 60} 88 ${x} 88Q${x - 60} 88 ${x - 76} 62`}
      fill="#E9D3A4"
      strokeWidth={5}
    />
  )
  // The foot lands at 293 + 116 = 409, next to the rim at 410, so basin and balance have to move
  // together. Each lump's y goes with its scale to rest on the pans at 62: 15 + 140 × 0.33 and 14
  // + 170 × 0.27 both come to about 60.
  return (
    <g transform="translate(1500 293)">
      <g fill="none" stroke="#8A6A48" strokeWidth={10} strokeLinecap="round" strokeLinejoin="round">
        <path d="M0 -74V112M-54 116H54M-112 -58H112" />
        {[-112, 112].map(pan)}
      </g>
      <circle cy={-66} r={13} fill={C.gold} stroke="#8A6A48" strokeWidth={5} />
      <Clay p={0} x={-112} y={15} scale={0.33} />
      <Clay x={112} y={14} scale={0.27} />
      <Note x={0} y={175} size={42}>
        一样重
      </Note>
    </g>
  )
}

/** Beside the table. Once the boat floats, at second `since`, the child jumps for joy. */
function Cheering({ t, since }: { t: number; since: number }) {
  const s = t - since
  // The absolute value turns the sine into hops of about 0.7 s that never go below the ground, and
  // the exponential lets them die down from about 40. Before `since` that factor would grow
  // instead, hence the test.
  const jump = s > 0 ? 52 * Math.abs(Math.sin(4.4 * s)) * Math.exp(-0.7 * s) : 0
  return <Sprite pose={s > 0 ? 2 : 0} x={270} y={850 - jump} h={475} />
}

/** The basin alone, down to the words on the table. */
export const BASIN = { zoom: 1.4, x: 1135, y: 640 }

/**
 * Traced for the boat picture at (663, 250) in its present size; `river` shifts it by the
 * difference. Another picture or size needs a new path.
 */
const HULL = "M800 683C850 730 890 752 960 760C1120 772 1340 772 1480 760C1600 748 1650 716 1694 683"
/**
 * Left open so that the stroke follows just the top edge. The fill closes it through the lower
 * corners, which relies on its start at x = -60.
 */
const NEAR_BANK = "M-60 742C160 726 380 736 620 772S1180 822 1480 806S1840 784 1980 790"

const river = ({ t, q }: Timing, outlined: boolean, pose: number) => {
  // The boat drifts 55 to the left over the shot and bobs by 4 about every 10 s.
  const [x, y] = [690 - 55 * q, 250 + 4 * Math.sin(0.6 * t)]
  // Painted from back to front: the second sheet of water is translucent and covers the lower
  // hull, which sets the boat into the river, and the dashed hull goes on top of it. Ripples and
  // grass are scattered by remainders of `i`, not by chance, so they stay put from frame to frame.
  return (
    <>
      <path
        d="M-60 478C200 464 420 488 700 478S1240 466 1500 480S1860 486 1980 472V870H-60Z"
        fill="url(#water)"
        opacity={0.95}
      />
      {times(16, i => (
        <path
          key={i}
          d={`M${((137 * i) % 1900) - 50} ${530 + 65 * (i % 4)}q75 -10 150 0`}
          fill="none"
          stroke="#F2F0DB"
          strokeWidth={3 + (i % 3)}
          strokeLinecap="round"
          opacity={0.5}
        />
      ))}
      <image href={MEDIA.boat} x={x} y={y} width={1150} height={575} />
      <path
        d="M-60 684C160 677 400 690 660 684S1010 683 1160 681S1300 678 1460 686S1760 690 1980 680V850H-60Z"
        fill="url(#water)"
        opacity={0.65}
      />
      {outlined && (
        <path
          d={HULL}
          transform={`translate(${x - 663} ${y - 250})`}
          fill="none"
          stroke={DISPLACED}
          strokeWidth={8}
          strokeDasharray="14 12"
        />
      )}
      <path d={`${NEAR_BANK}V1140H-60Z`} fill="#D9E2BA" />
      <path d={NEAR_BANK} fill="none" stroke="#B0C494" strokeWidth={12} opacity={0.6} />
      {times(9, i => (
        <path
          key={i}
          d={`M${120 + 217 * i} ${900 + ((i * 61) % 130)}q-10 -22 -22 -30m22 30q0 -26 4 -42m-4 42q10 -20 24 -26`}
          fill="none"
          stroke="#A3B97F"
          strokeWidth={5}
          strokeLinecap="round"
        />
      ))}
      <Sprite pose={pose} x={365} y={875} h={570} />
    </>
  )
}

/** The river with the big boat, where the question is asked. */
export const riverside = (clock: Timing): Shot => ({
  plate: MEDIA.yard,
  zoom: 1 + 0.045 * clock.q,
  dx: -25 * clock.q,
  things: river(clock, false, 1),
})

/** The river again, with the answer. */
export function summary(clock: Timing): Shot {
  const { t, q, at, start, end } = clock
  // The closer view ends as sentence 1 begins, together with the first trace of the words. The
  // dashed hull lasts 0.6 s past sentence 0: without narration, until 2.6 s.
  return {
    plate: MEDIA.yard,
    zoom: 1.04 - 0.04 * q,
    near: closer(t, 0, start(1), { zoom: 1.35, x: 1240, y: 560 }),
    things: river(clock, t < end(0) + 0.6, 2),
    words: <Tag text="浮力托得住，就能浮起来" x={1130} opacity={at(1)} />,
  }
}

/**
 * Ball and hand share one group, so they bob together. The ring runs from the end of sentence 1 to
 * `seconds`, and being among the `words` it keeps its size when the view cuts closer.
 */
export const question = ({ t, q, seconds, start, end }: Timing): Shot => ({
  plate: MEDIA.table,
  zoom: 1 + 0.045 * q,
  dx: -25 * q,
  near: closer(t, start(1) + 2.1, Number.POSITIVE_INFINITY, { zoom: 1.5, x: 1110, y: 525 }),
  things: (
    <>
      <Basin />
      <Sprite pose={3} x={280} y={860} h={475} />
      <g transform={`translate(0 ${10 * Math.sin(2.6 * t)})`}>
        <MudBall x={1110} y={485} r={100} />
        <Hand x={1120} y={365} />
      </g>
    </>
  ),
  words: (
    <>
      <Tag text="橡皮泥，沉还是浮？" />
      {t >= end(1) && <Guess x={1330} y={130} p={(t - end(1)) / (seconds - end(1))} />}
    </>
  ),
})

export function sinking({ t, at, start }: Timing): Shot {
  // Falls from 0.5 s until sentence 2, but for at least 1 s, so an early sentence can't make the
  // divisor zero or negative. Without narration that is 5.5 s, and at 3.25 s the ball is halfway,
  // at y 615.
  const fall = ease((t - 0.5) / Math.max(1, start(2) - 0.5))
  const y = lerp(485, 745, fall)
  // The easing creeps at its end, so the last thousandth, 0.26 in height, counts as landed. From
  // then on the arrows are gone and the words tell of the bottom.
  const touches = fall > 0.999
  const force = t < start(2) ? "水在往上托它" : "这股力叫浮力"
  // Both arrows hang on `y` and sink with the ball; their lengths, 80 against 180, show which
  // force wins.
  return {
    plate: MEDIA.table,
    zoom: 1.015,
    near: closer(t, start(1), Number.POSITIVE_INFINITY, { zoom: 1.5, x: 1120, y: 600 }),
    things: (
      <>
        <Basin />
        <Sprite pose={3} x={280} y={860} h={475} />
        <MudBall x={1110} y={y} />
        <Hand x={1130 - 60 * at(0)} y={390 - 140 * at(0)} opacity={1 - at(0, 0.6)} />
        {!touches && (
          <>
            <Arrow x={970} y={y + 65} length={80} up color={C.blue} label="浮力小" opacity={at(1)} />
            <Arrow x={1265} y={y - 130} length={180} color={C.ink} label="重力大" opacity={at(0)} />
            <Note x={1460} y={370} size={44} opacity={at(0)}>
              慢动作
            </Note>
          </>
        )}
      </>
    ),
    words: <Tag text={touches ? "浮力太小，沉到底了" : force} opacity={at(1)} />,
  }
}

export function displacing({ t, q, at, start }: Timing): Shot {
  const put = at(0)
  const copy = at(2)
  const y = 480 + 260 * put
  // `closer` gives undefined outside its span and leaves out its last second, so `??` passes from
  // one view to the next at `start(2)` without a gap. The water rises from 635 to 607 with the
  // same beat that sinks the ball. The dashed circle appears on the ball and then slides off by
  // `copy`.
  return {
    plate: MEDIA.table,
    zoom: 1.015,
    dx: 20 * (q - 0.5),
    near:
      closer(t, 0, start(2), BASIN) ?? closer(t, start(2), Number.POSITIVE_INFINITY, { zoom: 1.8, x: 1250, y: 700 }),
    things: (
      <>
        <Basin water={635 - 28 * put} initial />
        <Sprite pose={3} x={270} y={850} h={470} />
        <MudBall x={1050} y={y} />
        <circle
          cx={1050 + 400 * copy}
          cy={y - 40 * copy}
          r={70}
          fill="#83CBDE"
          fillOpacity={0.32 * at(1)}
          stroke={DISPLACED}
          strokeWidth={6}
          strokeDasharray="12 9"
          opacity={at(1)}
        />
        <Note x={1450} y={867} size={38} opacity={copy}>
          示意：一样大的水
        </Note>
      </>
    ),
    words: <Tag text="橡皮泥挤开的水" opacity={at(1)} />,
  }
}

export function shaping({ t, q, at, start }: Timing): Shot {
  // Done 2.65 s after sentence 1 begins. Sentence 2 has to start later than that, or the lump goes
  // down before it is a boat.
  const p = at(1, 0.1, 2.55)
  const place = at(2, 0, 1.25)
  const y = lerp(330, AFLOAT, place)
  // Drops to 0 at once when sentence 4 begins, so balance and note vanish with the cut to the
  // closer view.
  const compared = t < start(4) ? at(3) : 0
  // The same fraction as `raise` in `clayShape`: the hands go up by 42 while the walls rise.
  // Change 0.42 and 0.58 in both places.
  const hands = y + 85 - 42 * ease((p - 0.42) / 0.58)
  // Between sentences 2 and 3 no closer view applies and `Stage` shows the whole table. The dashed
  // outline waits until the boat is nearly down, about 1 s into its descent, and the child jumps
  // 0.1 s later.
  return {
    plate: MEDIA.table,
    zoom: 1.025 + 0.025 * q,
    near:
      closer(t, start(1), start(2), { zoom: 1.5, x: 1100, y: 398 }) ??
      closer(t, start(3), start(4), { zoom: 1.25, x: 1152, y: 604 }) ??
      closer(t, start(4), Number.POSITIVE_INFINITY, { zoom: 1.5, x: 1130, y: 600 }),
    things: (
      <>
        <Basin />
        <Cheering t={t} since={start(2) + 1.1} />
        <Clay p={p} x={1100} y={y} displaced={place > 0.9} />
        <Hand x={920 - 150 * place} y={hands} opacity={1 - place} />
        <Hand x={1280 + 150 * place} y={hands} mirror opacity={1 - place} />
        <g opacity={compared}>
          <Balance />
        </g>
        <Note x={1110} y={858} size={42} opacity={compared}>
          底薄 · 边高 · 肚子空
        </Note>
      </>
    ),
    words: <Tag text={t < start(4) ? "还是同一团橡皮泥" : "挤开的水多，浮力就大"} x={900} />,
  }
}

export function atHome({ t, at, start, end }: Timing): Shot {
  let title = "亲子小实验"
  // The later sentence is tested first, as `t >= start(3)` holds there too.
  if (t >= start(5)) title = "重量没变，形状变了"
  else if (t >= start(3)) title = "搓成球，捏成船，放上水"
  const drop = at(2, 0, 1.1)
  // The negative delay lifts the ball before sentence 3 and ends 0.1 s ahead of it, so it is back
  // up when `p` starts to shape it.
  const lift = at(3, -0.9, 0.8)
  const p = at(3, 0.05, 2.45)
  const place = at(4, 0.15, 1.4)
  // A ball goes down to 672, its underside at 812, and comes back to 335; a lump being shaped goes
  // from 335 to `AFLOAT`. The change of formula shows no jump because both give 335 once `lift` is
  // 1 and `place` still 0.
  const y = p < 0.001 ? lerp(335, 672, drop) * (1 - lift) + 335 * lift : lerp(335, AFLOAT, place)
  // The hands fade as the ball drops, return with the lift and fade again as the boat is set down.
  // `away` moves them apart in between, and back to the lump for the shaping.
  const hold = (1 - place) * (1 - drop + lift)
  const away = drop * (1 - lift)
  // The lump is rolled into a ball until everybody has to guess.
  const roll = 12 * Math.sin(5 * t) * (1 - ease((t - end(0)) / 0.4))
  // The ring needs no guard against a zero divisor: it is drawn only from `end(0)` until before
  // `start(1)`, so that span is positive. `roll` has opposite signs for the two hands, which rub
  // against each other.
  return {
    plate: MEDIA.table,
    zoom: 1.015,
    near: closer(t, start(3), start(4), { zoom: 1.5, x: 1110, y: 398 }),
    things: (
      <>
        <Basin />
        {t < start(3) ? <Sprite pose={3} x={270} y={850} h={480} /> : <Cheering t={t} since={start(4) + 1.3} />}
        <Clay p={p} x={1110} y={y} displaced={place > 0.9} />
        <Hand x={920 - 160 * place - 190 * away} y={y + 70 + roll} opacity={hold} />
        <Hand x={1300 + 160 * place + 170 * away} y={y + 70 - roll} mirror opacity={hold} />
        <g opacity={at(5)}>
          <Balance />
        </g>
        <Note x={1120} y={875} size={48}>
          家长：先看泥球会不会沉，别用超轻黏土
        </Note>
      </>
    ),
    words: (
      <>
        <Tag text={title} x={1000} />
        {t >= end(0) && t < start(1) && <Guess x={960} y={250} p={(t - end(0)) / (start(1) - end(0))} />}
      </>
    ),
  }
}

/** The forces on a boat that floats. */
export const Balanced = () => (
  <>
    <Arrow x={1475} y={795} length={140} up color={C.blue} label="浮力" />
    <Arrow x={1545} y={655} length={140} color={C.ink} label="重量" />
    <Note x={1590} y={388}>
      浮力 = 总重量
    </Note>
  </>
)
