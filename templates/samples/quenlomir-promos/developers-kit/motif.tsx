// The small moving drawings on the template tiles, one for each place on the wall.
import { Fragment, type ReactNode, type SVGProps } from "react"
import { css, FULL, n2, type Pal } from "./clock.tsx"
import { mono } from "./code.tsx"

/**
 * What a motif gets to draw with. Motif builds one for each tile and frame, so the motifs
 * themselves hold no state and need not know the tile's size in pixels.
 */
type Draw = {
  /**
   * The tile's own clock. It runs 1.2 times as fast as the seconds and starts 0.7 later for each
   * next tile, so that neighbours do not move in step.
   */
  t: number
  /**
   * The tile's height in pixels, for values that are not shares, such as radii.
   */
  h: number
  /**
   * A is the accent, F the text colour at 0.88, and D the dim colour.
   */
  A: string
  F: string
  D: string
  text: (alpha: number) => string
  /** Positions and sizes are shares of the tile's width and height; radii and widths of lines are pixels. */
  bar: (
    x: number,
    y: number,
    w: number,
    h: number,
    fill: string,
    r?: number,
    more?: SVGProps<SVGRectElement>,
  ) => ReactNode
  dot: (x: number, y: number, r: number, fill: string) => ReactNode
  line: (points: number[][], stroke: string, more?: SVGProps<SVGPolylineElement>) => ReactNode
  /**
   * The numbers in d must alternate between x and y, so only commands that take whole points fit,
   * such as M, L, Q and T; a lone H or V would swap the axes of all that follows.
   */
  path: (d: (string | number)[], fill: string, opacity: number) => ReactNode
  words: (x: number, y: number, size: number, children: ReactNode, more?: SVGProps<SVGTextElement>) => ReactNode
}

/**
 * Keys each result by its index, which is enough because a motif draws the same count in every
 * frame.
 */
const upTo = (count: number, draw: (i: number) => ReactNode) =>
  Array.from({ length: count }, (_, i) => <Fragment key={i}>{draw(i)}</Fragment>)

const ROUTE = [
  [0.15, 0.75],
  [0.3, 0.35],
  [0.45, 0.6],
  [0.6, 0.25],
  [0.78, 0.7],
]
const NODES = [
  [0.2, 0.3],
  [0.5, 0.22],
  [0.8, 0.38],
  [0.35, 0.72],
  [0.68, 0.7],
]
/**
 * Pairs of indexes into NODES, so the order of NODES matters here.
 */
const EDGES = [
  [0, 1],
  [1, 2],
  [0, 3],
  [1, 4],
  [3, 4],
  [2, 4],
]

/**
 * Swings between 0 and 1, starting from 0.5, once in 2π of t.
 */
const wave = (t: number) => 0.5 + 0.5 * Math.sin(t)

/**
 * The place in this list is the tile's number k, so moving an entry changes which tile shows it.
 * Entries return one node or a list; Motif takes both.
 */
const MOTIFS: ((draw: Draw) => ReactNode)[] = [
  ({ t, bar, A, F, D }) => [
    bar(0.14, 0.28, 0.62, 0.14, F),
    bar(0.14, 0.5, 0.4, 0.08, D),
    bar(0.14, 0.64, 0.5 * (0.7 + 0.3 * wave(t)), 0.08, A),
  ],
  ({ t, bar, dot, A, F, D }) =>
    upTo(3, i => [
      dot(0.2, 0.28 + 0.22 * i, 6, i === Math.floor(t % 3) ? A : F),
      bar(0.3, 0.25 + 0.22 * i, 0.52 - 0.08 * i, 0.07, D),
    ]),
  ({ t, bar, A, F, D }) => [
    bar(0.12, 0.2, 0.34, 0.62, D, 6),
    bar(0.54, 0.2, 0.34, 0.62, D, 6),
    bar(0.17, 0.62 - 0.3 * wave(t), 0.24, 0.3 * wave(t) + 0.14, F),
    bar(0.59, 0.45, 0.24, 0.31, A),
  ],
  ({ t, bar, line, A, F, D }) =>
    upTo(3, i => [
      bar(0.1 + 0.3 * i, 0.38, 0.2, 0.26, i === Math.floor(t % 3) ? A : F, 5),
      i < 2 &&
        line(
          [
            [0.32 + 0.3 * i, 0.51],
            [0.38 + 0.3 * i, 0.51],
          ],
          D,
        ),
    ]),
  ({ t, bar, A, text }) =>
    upTo(3, i =>
      bar(0.16 + 0.12 * i, 0.22 + 0.1 * i, 0.5, 0.42, i === 2 ? A : text(0.2 + 0.25 * i), 6, {
        opacity: i === 2 ? 0.9 : 1,
        style: { transformOrigin: "50% 50%", transform: `rotate(${(i - 1) * 6 + 2 * Math.sin(t)}deg)` },
      }),
    ),
  ({ t, dot, line, A, F, D }) => [
    upTo(EDGES.length, i =>
      line(
        EDGES[i].map(node => NODES[node]),
        D,
        { strokeWidth: 1.5 },
      ),
    ),
    upTo(NODES.length, i => dot(NODES[i][0], NODES[i][1], i === 1 ? 7 + 1.5 * Math.sin(2 * t) : 5, i === 1 ? A : F)),
  ],
  ({ t, bar, words, A, D }) => [
    words(0.12, 0.62, 0.42, 40 + Math.floor((7 * t) % 60), { textAnchor: "start", fontWeight: 800, style: mono(0) }),
    bar(0.62, 0.3, 0.26, 0.1, A),
    bar(0.62, 0.48, 0.18, 0.1, D),
  ],
  ({ t, h, dot, path, A, F }) => [
    dot(0.72, 0.3 + 0.04 * Math.sin(t), 0.12 * h, A),
    path(["M", 0, 0.86, "Q", 0.25, 0.42, 0.5, 0.7, "T", 1, 0.6, "L", 1, 1, 0, 1, "Z"], F, 0.85),
  ],
  ({ words, A }) =>
    words(
      0.5,
      0.7,
      0.56,
      <>
        A<tspan fill={A}>a</tspan>
      </>,
      { fontWeight: 900 },
    ),
  ({ h, words, A }) =>
    words(
      0.5,
      0.66,
      0.36,
      <>
        ∑ x
        <tspan fill={A} fontSize={0.2 * h} dy={-0.14 * h}>
          2
        </tspan>
      </>,
      { fontStyle: "italic", fontFamily: "Georgia, serif" },
    ),
  ({ t, bar, A, F }) =>
    upTo(11, i => {
      // Between 0.12 and 0.62 of the height. The shift of 0.7 from bar to bar makes the wave run
      // sideways, and the bar stays centred on 0.5.
      const tall = 0.12 + 0.5 * Math.abs(Math.sin(2 * t + 0.7 * i))
      return bar(0.1 + 0.075 * i, 0.5 - tall / 2, 0.04, tall, i % 4 === 1 ? A : F, 2)
    }),
  ({ t, line, A, F }) => [
    line(ROUTE, F, { strokeWidth: 2 }),
    line(ROUTE.slice(0, 2 + Math.floor(t % 4)), A, { strokeWidth: 3 }),
  ],
  ({ t, bar, A, F, D }) =>
    upTo(28, i => {
      // Column and row of a cell: 28 cells make four rows of seven.
      const [x, y] = [i % 7, Math.floor(i / 7)]
      // At step 0 the accent falls on (0, 0), (6, 1), (3, 2) and (0, 3). Each step, two for every
      // unit of t, moves this pattern one column to the left; the other cells form a chequerboard.
      const fill = (x + 3 * y + Math.floor(2 * t)) % 9 === 0 ? A : (x + y) % 2 ? F : D
      return bar(0.13 + 0.108 * x, 0.2 + 0.16 * y, 0.085, 0.12, fill, 1)
    }),
  ({ dot, path, A, F }) => [
    path(
      ["M", 0, 0.8, "Q", 0.2, 0.3, 0.38, 0.62, 0.55, 0.2, 0.75, 0.55, 0.88, 0.4, 1, 0.6, "L", 1, 1, 0, 1, "Z"],
      F,
      0.75,
    ),
    dot(0.24, 0.28, 5, A),
  ],
  ({ t, words, A }) =>
    words(
      0.5,
      0.72,
      0.62,
      <>
        GO<tspan fill={A}>!</tspan>
      </>,
      { fontWeight: 900, letterSpacing: -2, dx: 6 * Math.sin(2 * t) },
    ),
  ({ t, bar, A, F }) =>
    upTo(5, i => {
      // Between 0.16 and 0.66 of the height. Taking it from 0.84 below keeps the foot of the bar
      // in place, so it grows upwards.
      const tall = 0.16 + 0.5 * wave(1.3 * t + 1.1 * i)
      return bar(0.15 + 0.145 * i, 0.84 - tall, 0.09, tall, i === 3 ? A : F)
    }),
  ({ t, dot, line, A, F, D }) => [
    line(
      [
        [0.08, 0.55],
        [0.92, 0.55],
      ],
      D,
    ),
    upTo(4, i => (i === Math.floor(t % 4) ? dot(0.16 + 0.23 * i, 0.55, 8, A) : dot(0.16 + 0.23 * i, 0.55, 5, F))),
  ],
  ({ t, bar, A, F, D }) => [
    bar(0.14, 0.22, 0.72, 0.56, D, 6),
    bar(0.14, 0.22, 0.72 * wave(t), 0.56, F, 6),
    bar(0.13 + 0.72 * wave(t), 0.18, 0.02, 0.64, A, 1),
  ],
  ({ dot, line, A, F }) => [
    line(
      [
        [0.14, 0.7],
        [0.35, 0.4],
        [0.6, 0.62],
        [0.84, 0.28],
      ],
      A,
      { strokeWidth: 3, strokeDasharray: "6 7" },
    ),
    dot(0.14, 0.7, 6, F),
    dot(0.84, 0.28, 7, A),
  ],
  ({ t, bar, A, F }) =>
    upTo(3, i => {
      // How far a frame has come from the middle (0) to its full size (1), where it starts again.
      // The three are a third apart: at t = 1 they stand at 0.4, 0.73 and 0.07.
      const z = (0.4 * t + i / 3) % 1
      const outline = { stroke: i ? F : A, strokeWidth: 2, opacity: 1 - 0.6 * z }
      return bar(0.5 - 0.4 * z, 0.5 - 0.42 * z, 0.8 * z, 0.84 * z, "none", 4, outline)
    }),
  ({ t, h, bar, A }) => {
    // Width and height trade places: 0.76 by 0.4 when the wave is at 1, 0.36 by 0.64 when it is at
    // 0.
    const [wide, tall] = [0.36 + 0.4 * wave(t), 0.4 + 0.24 * (1 - wave(t))]
    // The corners are 6 pixels at the widest and gain up to a fifth of the tile's height as the
    // shape narrows.
    return bar(0.5 - wide / 2, 0.5 - tall / 2, wide, tall, A, 0.2 * h * (1 - wave(t)) + 6)
  },
]

/**
 * Draws tile k at second g, in w by h pixels. The picture depends on these arguments alone, so any
 * second can be drawn on its own.
 */
export function Motif({ k, w, h, g, pal }: { k: number; w: number; h: number; g: number; pal: Pal }) {
  const text = (alpha: number) => css(pal.text, alpha)
  const [A, F, D] = [css(pal.accent), text(0.88), css(pal.dim)]
  const at = ([x, y]: number[]) => `${n2(x * w)} ${n2(y * h)}`
  const draw: Draw = {
    t: 1.2 * g + 0.7 * k,
    h,
    A,
    F,
    D,
    text,
    // The extras are spread last, so a motif can override the defaults, as the growing frames do
    // with their stroke and opacity.
    bar: (x, y, wide, tall, fill, r = 3, more) => (
      <rect x={n2(x * w)} y={n2(y * h)} width={n2(wide * w)} height={n2(tall * h)} rx={r} fill={fill} {...more} />
    ),
    // Only the centre scales with the tile; the radius is in pixels, so a dot stays round on a
    // tile that is not square.
    dot: (x, y, r, fill) => <circle cx={n2(x * w)} cy={n2(y * h)} r={n2(r)} fill={fill} />,
    line: (points, stroke, more) => (
      <polyline
        points={points.map(at).join(" ")}
        fill="none"
        stroke={stroke}
        strokeWidth={2.5}
        strokeLinecap="round"
        strokeLinejoin="round"
        {...more}
      />
    ),
    path(d, fill, opacity) {
      // Tells whether the number at hand is an x. It flips before use, so the first number is an
      // x, and letters leave it alone: on a tile of 200 by 100, "M", 0.5, 0.7 becomes "M 100 70".
      let isAcross = false
      const scaled = d.map(part => {
        if (typeof part === "string") return part
        isAcross = !isAcross
        return n2(part * (isAcross ? w : h))
      })
      return <path d={scaled.join(" ")} fill={fill} opacity={opacity} />
    },
    // The style is taken out of the extras so that it can be merged: fontSize comes last and is
    // always a share of the tile's height, whatever style a motif passes.
    words: (x, y, size, children, { style, ...more } = {}) => (
      <text x={n2(x * w)} y={n2(y * h)} fill={F} textAnchor="middle" {...more} style={{ ...style, fontSize: size * h }}>
        {children}
      </text>
    ),
  }
  // Numbers past the end of the list repeat the last motif. k must be a whole number from 0.
  const parts = MOTIFS[Math.min(k, MOTIFS.length - 1)](draw)
  return (
    <svg width={w} height={h} viewBox={`0 0 ${w} ${h}`} style={FULL}>
      {[parts].flat().map((part, i) => (
        <Fragment key={i}>{part}</Fragment>
      ))}
    </svg>
  )
}
