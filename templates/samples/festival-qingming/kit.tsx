// What the film's scenes share beside the timing and the brush of the poem films: an ink-wash scroll in the spring rain,
// the figures on it, and the column in which the poem is written. `k` is a scene's prefix, which begins every id in it.
import { clamp, noise2d, type SceneInput, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import {
  BRUSH_FONT,
  box,
  f1,
  f3,
  Glyph,
  Gradient,
  H,
  hanChars,
  hexMix,
  INK,
  INK_SOFT,
  lettering,
  mix,
  out3,
  oval,
  POEM_FONT,
  type Point,
  path,
  pen,
  poemOf,
  range,
  SEAL,
  sm,
  strokePlan,
  textWidth,
  through,
  txt,
  W,
  WriteDefs,
} from "../poem-stork-tower/kit.tsx"

/**
 * Shared by the poem panel, the haze on the hills and the mist bands, so a change here shifts them
 * together.
 */
export const MIST = "#f6f7f1"
export const CELADON = "#a9c3b6"
export const CELADON_DEEP = "#6f9688"
export const WILLOW = "#93b56b"
export const WILLOW_DEEP = "#577f42"
export const APRICOT = "#f2b8bb"
export const APRICOT_DEEP = "#c76a72"
export const RIVER_TOP = "#c5d9d6"
export const RIVER_DEEP = "#8fb3b1"
export const WALLC = "#f3f1e8"
export const TILES = "#4a5150"

export const LABEL_FONT = '"Songti SC", "STSong", "SimSun", serif, "Noto Serif CJK SC"'

/** A fixed scatter: a number from 0 to 1 for each small integer. */
export function hash(i: number): number {
  // The result depends on `i` alone, so a drawing repeats from frame to frame. Callers take
  // several unrelated numbers for one item by varying the index, as with `3 * i + 1` and `3 * i +
  // 2`.
  const value = Math.sin(127.1 * i + 311.7) * 43758.5453
  // Taking the floor, not cutting off the decimals, keeps a negative product in range: -0.3
  // becomes 0.7.
  return value - Math.floor(value)
}

// ---- Labels and the poem ----

type PaperTagProps = {
  x: number
  y: number
  text?: string
  size?: number
  /**
   * Progress of the entrance. At 0 or below nothing is drawn; left out, it is 1 and the slip
   * stands settled.
   */
  p?: number
  /** What it labels. */
  to?: Point
  color?: string
  bar?: string
  font?: string
}

/** A label like a slip of paper tucked into the edge of the scroll. */
export function PaperTag(props: PaperTagProps) {
  const { x, y, text, size = 34, p = 1, to, color = INK, bar = WILLOW_DEEP, font = LABEL_FONT } = props
  if (p <= 0 || !text) return null
  // The text gets a margin of 0.6 of its size on either side.
  const [width, height] = [textWidth(text, size) + 1.2 * size, 1.7 * size]
  // The slip is drawn around the origin of its own group, so `x` and `y` name its centre.
  const [left, top] = [-width / 2, -height / 2]
  // The lower edge at rest. The dotted line starts here and stays put while the slip moves up the
  // last 18 units into place.
  const foot = y + height / 2
  return (
    <g opacity={f3(clamp(1.8 * p))}>
      {to && (
        <>
          <path
            d={path`M${x} ${foot} Q${(x + to[0]) / 2} ${Math.max(foot, to[1]) + 30} ${to[0]} ${to[1]}`}
            {...pen(INK, 2.5, 0.45)}
            strokeDasharray="5 8"
          />
          <circle cx={f1(to[0])} cy={f1(to[1])} r={6} fill={SEAL} opacity={0.85} />
        </>
      )}
      <g transform={path`translate(${x} ${y + 18 * (1 - out3(p))})`}>
        <rect {...box(left, top, width, height, 6)} {...pen("rgba(47,61,56,.22)", 2)} fill="rgba(250,251,247,.94)" />
        <rect {...box(left, top, 7, height, 3)} fill={bar} />
        <text x={4} y={f1(0.36 * size)} {...lettering(font, size, color)}>
          {text}
        </text>
      </g>
    </g>
  )
}

/** The scene second of each character of the wish: when the voice says it, else with the character that it says next. */
export function wishTimes(wish: string[], said: string[], times: number[], fallback: number): number[] {
  // The first spoken index that is still free. It moves forward only, so a repeated character in
  // the wish is matched to its next utterance and not to the same one twice.
  let cursor = 0
  return wish.map((character, i) => {
    const found = said.indexOf(character, cursor)
    // This catches two cases at once: `indexOf` gave -1, so the character was not said, or it was
    // said but has no time. In both the cursor stays where it is.
    if (times[found] === undefined) {
      // The time of the next spoken character is borrowed, or the last one's once the cursor is
      // past the end. With no times the index is -1, which yields `fallback`. The small offset
      // keeps neighbours from appearing together: the second of four characters comes 0.25 * 1 / 4
      // = 0.06 s later.
      return (times[Math.min(cursor, times.length - 1)] ?? fallback) + (0.25 * i) / wish.length
    }
    cursor = found + 1
    return times[found]
  })
}

/** Where the columns of the poem stand, from the title on the right to the last line on the left. */
export const COLS = { title: 1846, lines: [1736, 1622, 1508, 1394], top: 170, size: 74, step: 88 }

/**
 * `k` must differ between columns in one picture, because the glyph ids are built from it and the
 * character's index.
 */
type WriteColumnProps = {
  k: string
  chars: string[]
  /** Pinyin, a syllable for each character. */
  py?: string[]
  /** The scene second of each character. */
  times: number[]
  t: number
  cx: number
  top: number
  size?: number
  step?: number
  font?: string
  fill?: string
  pySize?: number
  /**
   * Handed to `strokePlan` as the time for writing one character.
   */
  writeSec?: number
  pyOpacity?: number
  /** Written long ago. */
  still?: boolean
}

/**
 * Draws one vertical column, top to bottom, each glyph on its own clock. The pinyin stands to the
 * left of its character and fades in over the first 0.3 s of that clock.
 */
export function WriteColumn(props: WriteColumnProps) {
  const { k, chars, py = [], times, t, cx, top, size = 74, step = 88, font = POEM_FONT, fill = INK } = props
  const { pySize = 24, writeSec = 0.42, pyOpacity = 1, still = false } = props
  return chars.map((ch, i) => {
    // `top` is the upper edge of the first character, and glyphs are placed by their middle: with
    // a size of 74 and a step of 88 the first sits at `top` + 37 and the second at `top` + 125.
    const y = top + i * step + size / 2
    // Seconds since the brush touched down, begun 0.08 s before the given time. The 0.3 s stagger
    // belongs to the fallback alone: with `times` of [2] the third character starts from 2.6,
    // while one with its own time uses that unchanged. A still column gets 99, long past the end
    // of its writing.
    const since = still ? 99 : t - (times[i] ?? (times[0] ?? 0) + 0.3 * i) + 0.08
    return (
      <g key={i}>
        <Glyph
          id={`${k}c${i}`}
          {...{ k, ch, y, size, fill, font }}
          x={cx}
          t={since}
          plan={strokePlan(ch, font, writeSec)}
        />
        {py[i] && pyOpacity > 0 && (
          <text
            x={f1(cx - 0.62 * size)}
            y={f1(y + 0.35 * pySize)}
            {...lettering(LABEL_FONT, pySize, INK_SOFT)}
            fontWeight={600}
            textAnchor="end"
            opacity={f3(pyOpacity * sm(since / 0.3))}
          >
            {py[i]}
          </text>
        )}
      </g>
    )
  })
}

/**
 * `props` is the scene's input, from which the poem, the title and the author are read.
 */
type PoemPanelProps = {
  k: string
  t: number
  props: SceneInput
  /** The line that is being written; -1 shows the whole poem, and -2 none of it. */
  cur?: number
  /**
   * Times for the characters of the line `cur`; the other lines are drawn as finished and ignore
   * them.
   */
  times?: number[]
  /**
   * Opacity of the pinyin, which is shown beside the current line alone.
   */
  showPy?: number
  panel?: number
  showTitle?: boolean
}

/** The mist at the right edge of the scroll in which the poem stands. */
export function PoemPanel(panelProps: PoemPanelProps) {
  // Lines up to `cur` are drawn, the earlier ones as finished and `cur` stroke by stroke; later
  // ones are left out. At -1 no index equals `cur`, so the whole poem stands finished without
  // pinyin. At -2 no line passes the test, but the title and author still show. The four entries
  // of `COLS.lines` give room for four lines.
  const { k, t, props, cur = -1, times = [], showPy = 1, panel = 1, showTitle = true } = panelProps
  const { lines, py } = poemOf(props)
  // The title's length is needed even when `showTitle` is false, because the author's characters
  // are placed below it either way.
  const [title, author] = ["title", "authorShort"].map(key => hanChars(txt(props, key)))
  const { top, size, step } = COLS
  return (
    <g opacity={f3(panel)}>
      <Gradient
        id={`${k}panel`}
        colors={[MIST, MIST, MIST]}
        offsets={[0, 0.14, 1]}
        opacities={[0, 0.86, 0.92]}
        towards={[1, 0]}
      />
      <rect {...box(1250, 0, W - 1250, H)} fill={`url(#${k}panel)`} />
      {showTitle &&
        title.map((ch, i) => (
          <Glyph
            key={i}
            id={`${k}pt${i}`}
            {...{ k, ch }}
            x={COLS.title}
            y={top + 34 + 76 * i}
            size={66}
            t={99}
            plan={strokePlan(ch, BRUSH_FONT, 0.4)}
            font={BRUSH_FONT}
          />
        ))}
      {author.map((character, i) => (
        <text
          key={i}
          x={COLS.title}
          y={top + 56 + 76 * title.length + 30 + 40 * i}
          {...lettering(POEM_FONT, 32, INK_SOFT)}
        >
          {character}
        </text>
      ))}
      {lines.map(
        (chars, i) =>
          (cur === -1 || i <= cur) && (
            <g key={i}>
              <WriteDefs k={`${k}l${i}`} />
              <WriteColumn
                k={`${k}l${i}`}
                {...{ t, chars, top, size, step }}
                cx={COLS.lines[i]}
                py={i === cur ? py[i] : []}
                times={i === cur ? times : []}
                pyOpacity={showPy}
                pySize={28}
                still={i !== cur}
              />
            </g>
          ),
      )}
    </g>
  )
}

// ---- Pieces of the landscape ----

type RidgeCourse = {
  /**
   * Names the noise field: the same seed and course give the same ridge.
   */
  seed: string
  /**
   * The y from which the heights are measured upwards, so a larger `amp` raises the crest and
   * leaves the foot.
   */
  base: number
  amp: number
  x0: number
  x1: number
  /**
   * Stretches the noise along x: a higher value packs more hills into the same width.
   */
  freq?: number
  step?: number
  /** Summits that must be there: [x, height as a fraction of `amp`, width]. */
  peaks?: [x: number, height: number, width: number][]
}

/** A line of hills: two folded octaves of noise and a plain one. */
export function hillLine({ seed, base, amp, x0, x1, freq = 1, step = 18, peaks = [] }: RidgeCourse): Point[] {
  const noise = noise2d(seed)
  const points: Point[] = []
  // The last point is at `x1` only if the step divides the width. From -200 to 4500 in steps of 18
  // the line ends at 4498.
  for (let x = x0; x <= x1; x += step) {
    const u = (freq * x) / 1000
    // `1 - |noise|` folds the noise at zero, which turns its crossings into sharp crests. The
    // weights 0.6, 0.28 and 0.12 add up to 1, so noise between -1 and 1 gives a height between 0
    // and 1.
    const rolling =
      0.6 * (1 - Math.abs(noise(1.3 * u, 0.5))) +
      0.28 * (1 - Math.abs(noise(3.7 * u, 4.1))) +
      0.12 * (0.5 * noise(9 * u, 8.3) + 0.5)
    // Each summit is a bell curve laid over the ridge, with a fifth of the old height added for
    // roughness. At its centre a summit of 0.9 over a height of 0.5 gives 0.9 + 0.1 = 1.0. Far
    // away the bell is near 0 and `Math.max` keeps the old height. A summit can therefore rise
    // somewhat above `amp`.
    const height = peaks.reduce(
      (v, [at, summit, width]) => Math.max(v, summit * Math.exp(-(((x - at) / width) ** 2)) + 0.2 * v),
      rolling,
    )
    points.push([x, base - amp * height])
  }
  return points
}

/**
 * `pts` runs from left to right and must not be empty, since its first and last points give the
 * sides of the filled body. `k` and `id` together name the gradient.
 */
type InkHillsProps = {
  k: string
  id: string
  pts: Point[]
  base: number
  color: string
  /**
   * How far below `base` the colour takes to fade out entirely.
   */
  depth?: number
  opacity?: number
  /**
   * Opacity of a layer of mist laid over the body, which pales hills that are far away; 0 leaves
   * it out.
   */
  haze?: number
}

/** Hills that are dark at the crest and dissolve into the paper below. */
export function InkHills({ k, id, pts, base, color, depth = 160, opacity = 1, haze = 0 }: InkHillsProps) {
  const foot = base + depth
  // The outline goes up from the foot under the first point, along the crest, and down to the foot
  // under the last. The crest is stroked separately, so the sides and the foot get no ink line.
  const body = `${through([[pts[0][0], foot], ...pts, [pts[pts.length - 1][0], foot]])} Z`
  // The highest point has the smallest y. The gradient is stretched from here to the foot, so the
  // colour is strongest at the tallest summit and gone at the lower edge.
  const top = Math.min(...pts.map(([, y]) => y))
  return (
    <g opacity={f3(opacity)}>
      <Gradient
        id={k + id}
        colors={[color, color, color]}
        offsets={[0, 0.55, 1]}
        opacities={[0.95, 0.55, 0]}
        span={[top, foot]}
      />
      <path d={body} fill={`url(#${k}${id})`} />
      <path d={through(pts)} {...pen(hexMix(color, INK, 0.45), 2, 0.35)} />
      {haze > 0 && <path d={body} fill={MIST} opacity={f3(haze)} />}
    </g>
  )
}

/** At `clear` 1 the rain has gone. */
export function MistSky({ k, clear = 0 }: { k: string; clear?: number }) {
  // One pair for each stop from the top down: the colour in the rain, then the colour when it has
  // cleared. `clear` mixes within each pair.
  const tones = [
    ["#d9e2dc", "#e4efe6"],
    ["#eaeee7", "#f6f6ec"],
    ["#f1f3ed", "#f8f6ec"],
  ]
  return (
    <>
      <Gradient id={`${k}sky`} colors={tones.map(([wet, dry]) => hexMix(wet, dry, clear))} />
      <rect {...box(-20, -20, W + 40, H + 40)} fill={`url(#${k}sky)`} />
    </>
  )
}

type RainProps = { t: number; amount?: number; slant?: number; color?: string; opacity?: number; n?: number }

/**
 * Each streak's place follows from its index and `t` alone, so frames can be drawn in any order. A
 * change in `amount` adds or removes streaks at the end of the list and leaves the others where
 * they were.
 */
export function Rain({ t, amount = 0.6, slant = 0.22, color = "#6f857c", opacity = 0.36, n = 200 }: RainProps) {
  // The fall covers 120 units above and 120 below the frame. The longest streak is 68, so it is
  // out of sight at both ends when it wraps round.
  const span = H + 240
  // With the defaults, 200 * 0.6 gives 120 streaks.
  const streaks = range(Math.round(n * clamp(amount))).map(i => {
    const length = 26 + 42 * hash(3 * i + 1)
    const speed = 760 + 420 * hash(3 * i + 2)
    const y = ((hash(7 * i + 5) * span + speed * t) % span) - 120
    // Moving x by `slant * y` makes a streak travel along the direction in which it is drawn.
    // Without it the rain would lean but fall straight down.
    const x = hash(5 * i + 3) * (W + 300) - 60 - slant * y
    return (
      <path key={i} d={path`M${x} ${y} L${x - slant * length} ${y + length}`} strokeWidth={f1(0.9 + 1.1 * hash(i))} />
    )
  })
  return (
    <g stroke={color} opacity={f3(opacity)} strokeLinecap="round">
      {streaks}
    </g>
  )
}

type WaterBandProps = { x0: number; x1: number; y0: number; y1: number; k: string }

/**
 * Nine lines run along the middles of nine equal strips: between 706 and 830 a strip is 13.8 high
 * and the first line lies at 712.9. The dashes lengthen from 60 and 90 to 132 and 194, so their
 * gaps do not line up and the nearer lines look broader.
 */
export function WaterBand({ x0, x1, y0, y1, k }: WaterBandProps) {
  return (
    <g>
      <Gradient id={`${k}river`} colors={[RIVER_TOP, RIVER_DEEP]} />
      <rect {...box(x0, y0, x1 - x0, y1 - y0)} fill={`url(#${k}river)`} />
      {range(9).map(i => (
        <path
          key={i}
          d={path`M${x0} ${y0 + ((y1 - y0) * (i + 0.5)) / 9} H${x1}`}
          {...pen("#ffffff", 1.5, 0.18 + 0.02 * i)}
          strokeDasharray={`${60 + 9 * i} ${90 + 13 * i}`}
        />
      ))}
    </g>
  )
}

type RipplesProps = {
  t: number
  /** The camera at a scene second: a ring stays on the water on which it was born. */
  view: (t: number) => number
  /**
   * The rings are born between `y0` and `y1`, and between `x0` and `x1` on the screen.
   */
  y0: number
  y1: number
  n?: number
  amount?: number
  x0?: number
  x1?: number
}

/**
 * Works in screen coordinates and does its own camera arithmetic, so it must stand outside any
 * group that is already shifted by the camera.
 */
export function Ripples({ t, view, y0, y1, n = 26, amount = 1, x0 = 0, x1 = 1300 }: RipplesProps) {
  const period = 1.4
  return range(Math.round(n * clamp(amount))).map(i => {
    // Each ring has its own head start within the period; otherwise they would be born and vanish
    // together.
    const clock = t + period * hash(13 * i + 2)
    // The count of rings this slot has had. It goes into the hashes below, so each new ring lands
    // in a new place, while one ring keeps its place for its whole life.
    const cycle = Math.floor(clock / period)
    const u = clock / period - cycle
    // `t - u * period` is the second of birth. If the camera has gone from 3000 to 2990 since
    // then, the ring has moved 10 to the right on the screen, just as the water has. `view` is
    // asked for up to 1.4 s before `t`, so it must also answer for negative seconds at a scene's
    // start.
    const x = view(t - u * period) + x0 + (x1 - x0) * hash(31 * i + 7 * cycle + 1) - view(t)
    const y = y0 + (y1 - y0) * hash(17 * i + 11 * cycle + 3)
    // Rings nearer the viewer grow larger: the growth is scaled by 0.6 at `y0` and by 1 at `y1`.
    const r = 6 + 40 * out3(u) * (0.6 + (0.4 * (y - y0)) / (y1 - y0))
    return (
      <g key={i}>
        <ellipse {...oval(x, y, r, 0.26 * r)} {...pen("#ffffff", 2)} opacity={f3(0.75 * (1 - u))} />
        {u < 0.35 && (
          <ellipse {...oval(x, y, 0.45 * r, 0.12 * r)} {...pen("#5f766d", 1.5)} opacity={f3(0.35 * (1 - u / 0.35))} />
        )}
      </g>
    )
  })
}

type WillowTreeProps = {
  x: number
  y: number
  h?: number
  t?: number
  seed?: string
  /**
   * 0 is a bare tree and 1 full leaf; values outside are clamped.
   */
  leaf?: number
  sway?: number
  /** -1 leans the trunk the other way. */
  flip?: number
}

export function WillowTree({ x, y, h = 420, t = 0, seed = "w", leaf = 1, sway = 1, flip = 1 }: WillowTreeProps) {
  // Made anew on each render, so the same draws come in the same order and the tree holds its
  // shape. Adding, dropping or reordering a `random()` call reshapes what is drawn after it, and a
  // call that depended on `t` would make the tree flicker.
  const random = seeded(seed)
  const [top, crown, thick] = [y - h, 0.32 * h, clamp(leaf)]
  // The first number is an offset from the trunk, mirrored by `flip`; the second is an absolute y.
  const at = (dx: number, dy: number) => path`${x + dx * flip} ${dy}`
  const strands = range(26).map(i => {
    // Runs evenly from -1 at the left edge of the crown to 1 at the right.
    const a = 2 * (i / 25 - 0.5)
    const sx = x + a * crown * (0.8 + 0.3 * random())
    // The outer strands hang from lower points, which rounds the crown.
    const sy = top + 0.45 * Math.abs(a) * crown + 24 * random()
    const length = h * (0.45 + 0.4 * random())
    const bend = 16 * sway * Math.sin(1.15 * t + 6 * random() + 0.3 * i)
    // The tip moves by 1.8 times the bend, the middle by 0.6 and the root not at all, so the
    // strand swings from where it hangs.
    const end = path`${sx + 30 * a + 1.8 * bend} ${sy + length}`
    return {
      d: path`M${sx} ${sy} Q${sx + 40 * a + 0.6 * bend} ${sy + 0.4 * length} ` + end,
      width: 1.6 + 1.2 * random(),
    }
  })
  // The twigs have a seed of their own, so changes to the strands do not reshape the crown.
  const twigs = crownTwigs(x, top, crown, `${seed}-crown`)
  const trunk = [
    `M${at(-14, y)} C${at(-20, y - 0.35 * h)} ${at(18, y - 0.55 * h)} ${at(4, top + 30)}`,
    `L${at(16, top + 34)} C${at(34, y - 0.5 * h)} ${at(4, y - 0.3 * h)} ${at(14, y)} Z`,
  ].join(" ")
  // The wood comes first and the leaves last. Leaves are thick dashes on the same paths as the
  // strands and twigs, so they sway with them. As `thick` grows the dashes lengthen and the gaps
  // close: on a strand 7.5 on and 10 off at 0.5, then 11 on and 6 off at 1.
  return (
    <g strokeLinecap="round">
      <path d={trunk} fill="#5d5a4c" />
      {[-0.9, -0.45, 0, 0.4, 0.85].map(a => {
        const end = path`${x + 0.8 * a * crown} ${top + 4 + 26 * Math.abs(a)}`
        const d = `M${at(8, top + 60)} ${path`Q${x + 0.3 * a * crown} ${top + 10}`} ${end}`
        return <path key={a} d={d} {...pen("#5d5a4c", 5 - 2 * Math.abs(a))} />
      })}
      <path d={twigs} {...pen(WILLOW, 2)} opacity={f3(0.25 + 0.5 * thick)} />
      {strands.map(({ d, width }, i) => (
        <path key={i} d={d} {...pen(WILLOW, width)} opacity={0.75} />
      ))}
      {thick > 0 &&
        strands.map(({ d }, i) => (
          <path
            key={i}
            d={d}
            {...pen(i % 3 ? WILLOW : WILLOW_DEEP, 4.5)}
            strokeLinecap="butt"
            strokeDasharray={`${f1(4 + 7 * thick)} ${f1(14 - 8 * thick)}`}
            opacity={f3(0.8 * thick)}
          />
        ))}
      {thick > 0 && (
        <path
          d={twigs}
          {...pen(WILLOW, 6)}
          strokeLinecap="butt"
          strokeDasharray={`${f1(4 + 8 * thick)} ${f1(12 - 7 * thick)}`}
          opacity={f3(0.85 * thick)}
        />
      )}
    </g>
  )
}

/** Short twigs that arch off the boughs: without them the crown is bare, and the willow looks like a palm. */
function crownTwigs(x: number, top: number, crown: number, seed: string): string {
  // Depends on the seed and the tree's measures and not on time, so the crown stays still while
  // the strands sway.
  const random = seeded(seed)
  return range(44)
    .map(i => {
      // From -0.9 to 0.9. With 44 twigs none falls exactly in the middle, so `Math.sign` below
      // gives each one a side.
      const a = 1.8 * (i / 43 - 0.5)
      const along = 0.35 + 0.65 * random()
      // The start lies near a bough, `along` being how far out it is: high by the trunk at small
      // values, further out and down towards 1.
      const [sx, sy] = [x + 0.85 * a * crown * along, top + 40 * (1 - along) + 26 * Math.abs(a) * along]
      const [out, drop] = [Math.sign(a) * (14 + 40 * random()), crown * (0.35 + 0.5 * random())]
      // The control point is at least 16 above the start, so the twig rises before it falls.
      return path`M${sx} ${sy} Q${sx + 0.8 * out} ${sy - 16 - 12 * random()} ${sx + out} ${sy + drop}`
    })
    .join(" ")
}

/**
 * Boughs are stored in the order in which they grow, each before its children; the blossoms rely
 * on that order.
 */
type Bough = { from: Point; to: Point; width: number }
type ApricotTreeProps = { x: number; y: number; s?: number; bloom?: number; seed?: string; t?: number }

export function ApricotTree({ x, y, s = 1, bloom = 1, seed = "a", t = 0 }: ApricotTreeProps) {
  // One sequence serves the boughs and then the blossoms, so a change in how the tree grows also
  // moves its flowers.
  const random = seeded(seed)
  const boughs: Bough[] = []
  // Adds one bough and then its children in turn, following the first child to its tip before the
  // second. `depth` counts down to 1, which ends the recursion; it also sets the width, from 12 at
  // the trunk to 2.4 at the tips.
  function grow(from: Point, angle: number, length: number, depth: number): void {
    const to: Point = [from[0] + length * Math.cos(angle), from[1] + length * Math.sin(angle)]
    boughs.push({ from, to, width: Math.max(1.5, 2.4 * depth) })
    if (depth === 1) return
    // The two lowest levels fork in two without drawing a random number. Above them it is two or
    // three, so a tree has between 31 and 55 boughs.
    const children = depth > 3 || random() <= 0.5 ? 2 : 3
    for (const i of range(children)) {
      // The children are fanned evenly about the parent's direction, at -0.5 and 0.5 for two or at
      // -1, 0 and 1 for three, and then each is turned a little at random.
      const turn = (i - (children - 1) / 2) * (0.55 + 0.3 * random()) + 0.3 * (random() - 0.5)
      grow(to, angle + turn, length * (0.62 + 0.18 * random()), depth - 1)
    }
  }
  // y grows downwards, so a quarter turn back from zero points up; the trunk leans by at most 0.1
  // radian.
  grow([x, y], -Math.PI / 2 + 0.2 * (random() - 0.5), 120 * s, 5)
  // The first three boughs stay bare: the trunk, its first child and that child's first child. The
  // others carry up to three blossoms each.
  const blossoms = boughs.flatMap(({ from, to }, i) =>
    range(i < 3 ? 0 : 3).map(j => {
      // All six numbers are drawn before the blossom may be left out. Otherwise each flower that
      // opened would shift the ones after it.
      const [q, dx, dy, threshold, size, tone] = range(6).map(() => random())
      // The threshold spreads the opening out: a blossom starts once `bloom` passes 0.375 times
      // its threshold. At 0.3 those with a threshold under 0.8 have begun, and at 1 each is fully
      // open.
      const open = clamp(1.6 * bloom - 0.6 * threshold)
      if (open <= 0) return null
      const cx = mix(from[0], to[0], q) + 26 * s * (dx - 0.5)
      // The tremble takes its phase from the bough, so the blossoms on one bough move together.
      const cy = mix(from[1], to[1], q) + 22 * s * (dy - 0.5) - 1.5 * Math.sin(1.3 * t + i)
      const fill = tone > 0.35 ? APRICOT : "#fbf3f1"
      return <circle key={`${i} ${j}`} cx={f1(cx)} cy={f1(cy)} r={f1((4 + 5 * size) * s * out3(open))} fill={fill} />
    }),
  )
  return (
    <g>
      {boughs.map(({ from, to, width }, i) => (
        <path key={i} d={through([from, to])} {...pen("#4f4a44", width * s)} strokeLinecap="round" />
      ))}
      <g opacity={0.92}>{blossoms}</g>
    </g>
  )
}

type SproutsProps = { x0: number; x1: number; y: number; grow?: number; seed?: string; n?: number; h?: number }

export function Sprouts({ x0, x1, y, grow = 1, seed = "g", n = 60, h = 26 }: SproutsProps) {
  const random = seeded(seed)
  const blades = range(n).map(i => {
    // Each blade stands at random within its own share of the width, which avoids both bare
    // patches and an even row.
    const x = x0 + ((x1 - x0) * (i + random())) / n
    // The blades start at slightly different moments, and at `grow` 1 the clamp brings each to its
    // full height.
    const height = h * (0.5 + 0.8 * random()) * out3(clamp(1.4 * grow - 0.4 * random()))
    const lean = 10 * (random() - 0.5)
    // Too short to see, so it gives an empty string, which is filtered out below.
    return height > 0.5 ? path`M${x} ${y} Q${x + 0.4 * lean} ${y - 0.6 * height} ${x + lean} ${y - height}` : ""
  })
  const d = blades.filter(Boolean).join(" ")
  // The blades share one path, which keeps a long bank to a single element. With none grown the
  // empty string is returned and nothing is drawn.
  return d && <path d={d} {...pen(hexMix("#c9b98a", WILLOW_DEEP, grow), 2.4)} strokeLinecap="round" />
}

/**
 * `x` is the left wall and `y` the ground; `lights` goes from 0, dark panes, to 1, lit ones.
 */
type HouseProps = { x: number; y: number; w?: number; h?: number; lights?: number; flip?: boolean }

/** A whitewashed house with a stepped gable. */
export function House({ x, y, w = 160, h = 110, lights = 0, flip = false }: HouseProps) {
  const [step, eave] = [0.16 * w, y - h]
  // The outline goes up the left wall, one step of 22 up to the raised middle, and down again on
  // the right.
  const wall = path`M${x} ${y} V${eave} H${x + step} V${eave - 22} H${x + w - step} V${eave} H${x + w} V${y} Z`
  // A course of tiles on a wall's upper edge, 10 high and 6 over at either end.
  const cap = (from: number, to: number, top: number) => <rect {...box(from - 6, top - 10, to - from + 12, 10, 2)} />
  const pane = lights > 0 ? hexMix("#5b625e", "#ffd27a", lights) : "#5b625e"
  // Mirrors about the house's own middle: `x` goes to `x + w` and back, so a flipped house covers
  // the same ground.
  const mirror = path`translate(${2 * x + w} 0) scale(-1 1)`
  return (
    <g transform={flip ? mirror : undefined}>
      <path d={wall} {...pen("#c9ccc4", 1.5)} fill={WALLC} />
      <g fill={TILES}>
        {cap(x, x + step, eave)}
        {cap(x + step, x + w - step, eave - 22)}
        {cap(x + w - step, x + w, eave)}
        <path
          d={path`M${x + 0.2 * w} ${eave + 18} L${x + 0.5 * w} ${eave - 4} L${x + 0.8 * w} ${eave + 18} Z`}
          opacity={0.85}
        />
      </g>
      {[0.28, 0.62].map(u => (
        <rect key={u} {...box(x + u * w, y - 0.58 * h, 0.14 * w, 0.22 * h)} fill={pane} opacity={0.85} />
      ))}
      <rect {...box(x + 0.44 * w, y - 0.36 * h, 0.14 * w, 0.36 * h)} fill="#4c4a44" opacity={0.8} />
    </g>
  )
}

type WineFlagProps = { x: number; y: number; s?: number; t?: number; text?: string; glow?: number }

/**
 * `x` and `y` are the foot of the pole. The default text also applies when `text` is passed as
 * undefined.
 */
export function WineFlag({ x, y, s = 1, t = 0, text = "酒", glow = 0 }: WineFlagProps) {
  // The phase grows with `i`, so the flutter runs through the cloth instead of shifting it as a
  // whole.
  const wave = (i: number) => 6 * s * Math.sin(2.4 * t + 0.9 * i)
  const top = y - 230 * s
  // The points on the pole have no wave, so the cloth stays fastened there while the free edge
  // flutters to the left. The lower edge goes 110, 96, 110, 98, which cuts it into points.
  const cloth = [
    [x, top + 8 * s],
    [x - 70 * s + wave(0), top + 4 * s + 0.3 * wave(1)],
    [x - 70 * s + wave(2), top + 110 * s],
    [x - 46.2 * s + wave(2), top + 96 * s],
    [x - 23.1 * s + wave(3), top + 110 * s],
    [x, top + 98 * s],
  ]
  return (
    <g>
      {glow > 0 && (
        <circle cx={f1(x - 35 * s)} cy={f1(top + 55 * s)} r={f1(98 * s)} fill="#ffe2a8" opacity={f3(0.45 * glow)} />
      )}
      <path d={path`M${x} ${y} V${top - 10 * s}`} {...pen("#6a5a42", 5 * s)} strokeLinecap="round" />
      <path d={`${through(cloth)} Z`} {...pen("#6f8fa6", 4 * s)} fill="#f7f4ea" />
      <text x={f1(x - 35 * s + 0.5 * wave(2))} y={f1(top + 68.2 * s)} {...lettering(BRUSH_FONT, 44 * s, SEAL)}>
        {text}
      </text>
    </g>
  )
}

export function Boat({ x, y, s = 1, t = 0 }: { x: number; y: number; s?: number; t?: number }) {
  // Bobbing and rocking have different rates, so the motion does not look like one short loop. The
  // rotation is applied first, about the boat's own origin, and the 3 units of bobbing are not
  // scaled by `s`.
  const place = path`translate(${x} ${y + 3 * Math.sin(1.6 * t)}) scale(${s}) rotate(${1.2 * Math.sin(1.3 * t)})`
  return (
    <g transform={place} strokeLinecap="round">
      <ellipse {...oval(0, 30, 150, 7)} fill="#ffffff" opacity={0.25} />
      <path d="M96 -2 L150 -70" {...pen("#6a5a42", 3)} />
      <path d="M-56 2 Q-52 -50 0 -50 Q52 -50 56 2 Z" fill="#3e403d" />
      <path d={[-36, -12, 12, 36].map(rib => path`M${rib} -44 L${1.2 * rib} 2`).join(" ")} {...pen("#5b5d58", 2)} />
      <path d="M-120 0 Q0 10 128 -2 Q100 24 60 24 H-64 Q-100 22 -120 0 Z" fill="#5a5148" />
    </g>
  )
}

// ---- The scroll: one long painting that the camera travels along from right to left ----

/** How much of the camera's way the far hills and the far bank follow. */
export const FAR = 0.1
/**
 * With the camera at 3860 this layer has moved 1737, less than half the way of the near bank,
 * which makes it look further off.
 */
export const MID = 0.45
export const WATER_TOP = 706
/**
 * The painted water ends here, but the towpath drawn over it covers the last few units.
 */
export const WATER_BOT = 830
/** The path on the near bank, on which the figures stand. */
export const BANK = 890

/** The camera's way in each of the poem's lines: the world's x at the left edge of the screen. */
export const SEGMENTS = [
  [3860, 3160],
  [3160, 2200],
  [2200, 1800],
  [1800, 1650],
] as const
/** A steady pace, so that the camera does not halt at the cuts. */
export const panOf = (part: number) => clamp(part)
/** The traveller at the start of the second line, where he stops to ask, and where he ends. */
export const TRAVELER_X = [3050, 3050, 2640, 2590]
/** His last steps before he stops: as many as he can walk in the moment that the line leaves him. */
export const LAST_STEPS = 60
export const BOY_X = 2140
/** Counted like the far hills. */
export const VILLAGE_X = 495

type TravelerProps = {
  /** Between the feet. */
  x: number
  /**
   * The ground under the feet; the figure is drawn upwards from it.
   */
  y: number
  s?: number
  /**
   * The clock of the steps, in seconds. It is apart from `moving`, so the legs can come to rest
   * without a jump.
   */
  walk?: number
  /**
   * Scales the stride and the bob of the body: 0 stands still, 1 is a full step.
   */
  moving?: number
  bow?: number
  /**
   * Raises the forearm, which also fades in and is fully visible at a third.
   */
  lift?: number
  look?: number
}

/** A traveller in a long gown under an umbrella, on his way to the left. */
export function Traveler({ x, y, s = 1, walk = 0, moving = 1, bow = 0, lift = 0, look = 0 }: TravelerProps) {
  // Swings between -1 and 1. The legs take it with opposite signs, and the body uses its absolute
  // value, so it rises twice in each full swing.
  const gait = Math.sin(5.2 * walk)
  // The head is drawn outside the group that leans, so the bow has to move it here by hand: 6 to
  // the left and 8 down.
  const [headX, headY] = [-4 - 6 * bow + 4 * look, -206 + 8 * bow]
  // The leg turns about the hip at (0, -46). Both legs are drawn before the gown, which hides
  // their upper ends.
  const leg = (turn: number, color: string) => (
    <path d="M0 -46 V0 H-10" transform={path`rotate(${turn} 0 -46)`} {...pen(color, 9)} />
  )
  return (
    <g
      transform={`translate(${f1(x)} ${f1(y - 3 * moving * Math.abs(gait))}) scale(${f3(s)})`}
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      {leg(22 * moving * gait, "#4e5753")}
      {leg(-22 * moving * gait, "#3e4642")}
      <g transform={path`rotate(${-6 * bow} 0 -60)`}>
        <path
          d="M-30 -38 Q-26 -110 -22 -168 Q-16 -188 2 -188 Q20 -188 24 -166 Q30 -110 34 -40 Q4 -30 -30 -38 Z"
          {...pen("#8d9b95", 2)}
          fill="#c4cfc9"
        />
        <path d="M-4 -176 L-2 -40" {...pen("#8d9b95", 2)} />
        <path d="M-22 -150 H22" {...pen("#8d9b95", 4)} />
      </g>
      <circle cx={f1(headX)} cy={f1(headY)} r={15} fill="#efd9c0" />
      <path
        d={path`M${headX - 15} ${headY - 2} A15 15 0 0 1 ${headX + 15} ${headY - 2} Q${headX} ${headY - 8} ${headX - 15} ${headY - 2} Z`}
        fill="#2f3532"
      />
      <circle cx={f1(headX + 6)} cy={f1(headY - 18)} r={6} fill="#2f3532" />
      {lift > 0 && (
        <path
          d={path`M-14 -160 L${-40 - 10 * lift} ${-150 - 10 * lift} L${-52 - 8 * lift} ${-168 - 22 * lift}`}
          {...pen("#c4cfc9", 10)}
          opacity={f3(clamp(3 * lift))}
        />
      )}
      <g transform={path`rotate(${-8 + 6 * bow} 10 -170)`}>
        <path d="M10 -140 V-268" {...pen("#6a5a42", 4)} />
        <path d="M-78 -232 Q-50 -266 10 -268 Q70 -266 98 -232 Q10 -244 -78 -232 Z" fill="#c98f6a" opacity={0.94} />
        <path d={[-62, -30, 10, 50, 82].map(rib => `M10 -268 L${rib} -236`).join(" ")} {...pen("#9c6a4b", 1.6)} />
        <path
          d="M-78 -232 Q-60 -242 -44 -235 Q-26 -245 -8 -238 Q10 -247 28 -238 Q46 -245 64 -235 Q82 -242 98 -232"
          {...pen("#8f5e41", 2)}
        />
      </g>
    </g>
  )
}

/**
 * In radians, on a screen where y grows downwards: 100 degrees hangs almost straight down, 180
 * would point left, and 205 points left and a little up. The hand is 64 from the shoulder at (6,
 * -158), so at size 1 it goes from about (-5, -95) to (-52, -185).
 */
const armAngle = (point: number) => (mix(100, 205, out3(point)) * Math.PI) / 180

/** The hand of a herd boy who stands at (x, y). */
export const herdTip = (x: number, y: number, s: number, point: number): Point => [
  x + s * (6 + 64 * Math.cos(armAngle(point))),
  y + s * (-158 + 64 * Math.sin(armAngle(point))),
]

type HerdBoyProps = {
  /** Under the buffalo's middle. */
  x: number
  y: number
  s?: number
  /**
   * The clock of the buffalo's steps; `moving` sets how far the legs swing.
   */
  walk?: number
  moving?: number
  point?: number
  /**
   * Moves the tail, even when the buffalo stands still.
   */
  t?: number
}

/** A boy on a water buffalo, who points up to the left as `point` goes from 0 to 1. */
export function HerdBoy({ x, y, s = 1, walk = 0, moving = 1, point = 0, t = 0 }: HerdBoyProps) {
  const swing = 10 * moving * Math.sin(3.4 * walk)
  // Taken at the origin and at size 1, since the group below applies the place and the scale. A
  // line that is to start at this hand must call `herdTip` with the same `x`, `y`, `s` and `point`
  // as the boy.
  const [handX, handY] = herdTip(0, 0, 1, point)
  // Neighbouring legs swing in opposite directions. The feet move while the upper ends stay at
  // -60, where the body drawn afterwards covers them.
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(s)})`} strokeLinecap="round">
      {[-70, -40, 52, 80].map((lx, i) => (
        <path key={lx} d={path`M${lx} -60 L${lx + (i % 2 ? -swing : swing)} 0`} {...pen("#4c5450", 13)} />
      ))}
      <path
        d={path`M104 -98 Q${126 + 6 * Math.sin(2 * t)} -70 ${118 + 8 * Math.sin(2 * t)} -44`}
        {...pen("#4c5450", 4)}
      />
      <path
        d="M-96 -96 Q-92 -126 -50 -126 Q20 -122 70 -128 Q112 -126 116 -92 Q116 -56 80 -52 Q0 -46 -70 -54 Q-98 -62 -96 -96 Z"
        fill="#5d6662"
      />
      <path
        d="M-92 -116 Q-120 -120 -134 -98 Q-148 -76 -144 -66 Q-136 -56 -122 -64 Q-104 -72 -92 -74 Z"
        fill="#5d6662"
      />
      <path
        d="M-122 -110 Q-118 -136 -84 -134 Q-106 -126 -112 -108 Z M-128 -104 Q-140 -128 -112 -142 Q-124 -122 -118 -106 Z"
        fill="#cfc8b6"
      />
      <circle cx={-128} cy={-84} r={3} fill="#1f2422" />
      <path d="M-6 -118 L-14 -82 M10 -118 L14 -84" {...pen("#e2c6a6", 8)} />
      <path d="M-18 -116 Q-18 -158 -10 -168 Q2 -174 14 -168 Q22 -156 20 -116 Z" fill="#7ea0b5" />
      <circle cy={-184} r={13} fill="#efd9c0" />
      <path d="M-36 -186 Q-14 -194 0 -206 Q14 -194 36 -186 Q0 -178 -36 -186 Z" {...pen("#9c8650", 2)} fill="#c8ad6e" />
      <path d={path`M6 -158 L${handX} ${handY}`} {...pen("#7ea0b5", 9)} />
      <circle cx={f1(handX)} cy={f1(handY)} r={5} fill="#e2c6a6" />
    </g>
  )
}

type MistBandsProps = {
  k: string
  t: number
  /** Each is [centre x, centre y, width, drift per second]. */
  items: (readonly [x: number, y: number, width: number, drift: number])[]
  opacity: number
}

/** Their softness is a gradient's: a blur this wide would cost more than the whole picture. */
export function MistBands({ k, t, items, opacity }: MistBandsProps) {
  // One gradient serves each band: its default units are those of the shape it fills, so it
  // stretches to every ellipse.
  return (
    <g opacity={f3(opacity)}>
      <radialGradient id={`${k}mist`}>
        <stop offset={0} stopColor={MIST} />
        <stop offset={0.45} stopColor={MIST} stopOpacity={0.8} />
        <stop offset={1} stopColor={MIST} stopOpacity={0} />
      </radialGradient>
      {items.map(([x, y, width, drift], i) => (
        <ellipse key={i} {...oval(x + drift * t, y, width, 0.16 * width)} fill={`url(#${k}mist)`} />
      ))}
    </g>
  )
}

/** What a scene sets on the scroll: the weather, the village and the figures. */
export type ScrollState = {
  /**
   * How many rings are on the water, from 0 to 1. The falling streaks come from `Rain`, which the
   * scroll does not draw itself.
   */
  rain?: number
  clear?: number
  /**
   * 0 leaves the village as a faint trace in the mist; 1 shows it fully and halves the mist bands.
   */
  village?: number
  bloom?: number
  lights?: number
  flagGlow?: number
  flagText?: string
  /** Without one there is no herd boy; likewise `travelerX`. */
  boyX?: number
  /**
   * Left out, the buffalo stands, although `HerdBoy` on its own would walk.
   */
  boyMoving?: number
  point?: number
  travelerX?: number
  /**
   * Left out, the scene's second is the clock of the steps.
   */
  walk?: number
  moving?: number
  bow?: number
  lift?: number
  look?: number
}

/**
 * `view` is the camera's x at `t` and should equal `viewAt(t)`. If the two differ, the rings slide
 * against the water.
 */
type ScrollWorldProps = { k: string; t: number; view: number; viewAt: (t: number) => number; st: ScrollState }

export function ScrollWorld({ k, t, view, viewAt, st }: ScrollWorldProps) {
  const { rain = 0.6, clear = 0, village = 0 } = st
  // Shifts a layer to the left by its share of the camera's way. What goes inside is placed in
  // that layer's own coordinates, so the same x means different places at FAR, MID and 1.
  const along = (share: number, children: ReactNode) => (
    <g transform={path`translate(${-view * share} 0)`}>{children}</g>
  )
  // The order is the depth, from back to front. The mist lies over the hills and the village but
  // under the far bank. The sky, the mist and the rings stand outside the shifted layers, and the
  // figures come last, in front of the willows.
  return (
    <g>
      <MistSky k={k} clear={clear} />
      {along(FAR, <FarHills {...{ k, t, st }} />)}
      <MistBands
        k={k}
        t={t}
        items={[
          [200, 600, 520, 9],
          [900, 560, 640, -6],
          [1500, 640, 520, 7],
          [600, 700, 700, -4],
        ]}
        opacity={0.75 * (1 - 0.5 * village)}
      />
      {along(MID, <FarBank k={k} />)}
      {along(1, <RiverAndBank k={k} t={t} />)}
      <Ripples t={t} view={viewAt} y0={WATER_TOP + 10} y1={WATER_BOT - 8} n={30} amount={rain} />
      {along(
        1,
        <>
          {NEAR_WILLOWS.map(([x, h, flip], i) => (
            <WillowTree key={x} {...{ x, h, flip, t }} y={BANK + 10} seed={`qm-w${i + 1}`} />
          ))}
          {st.boyX !== undefined && (
            <HerdBoy x={st.boyX} y={BANK + 4} s={1.05} walk={t} moving={st.boyMoving ?? 0} point={st.point} t={t} />
          )}
          {st.travelerX !== undefined && (
            <Traveler
              x={st.travelerX}
              y={BANK + 4}
              s={1.02}
              walk={st.walk ?? t}
              moving={st.moving ?? 0}
              bow={st.bow}
              lift={st.lift}
              look={st.look}
            />
          )}
        </>,
      )}
    </g>
  )
}

/**
 * x is also the React key, so it must not repeat. The seed comes from the position in the list, so
 * a new tree belongs at the end if the others are to keep their shapes.
 */
const NEAR_WILLOWS: [x: number, h: number, flip: number][] = [
  [3380, 560, 1],
  [4420, 520, -1],
  [2480, 540, 1],
  [1480, 500, -1],
  [420, 540, 1],
]

/**
 * Computed once when the module loads, not for each frame; the mark lets a bundler drop it where
 * it is unused. The lines reach to 3400, and a camera at 3860 needs this layer only as far as 386
 * + 1920 = 2306.
 */
const FAR_LINES = /* @__PURE__ */ [
  hillLine({
    seed: "qm-far-a",
    base: 560,
    amp: 230,
    x0: -400,
    x1: 3400,
    freq: 0.9,
    step: 20,
    peaks: [
      [300, 0.9, 260],
      [1300, 1, 220],
    ],
  }),
  hillLine({ seed: "qm-far-b", base: 610, amp: 170, x0: -400, x1: 3400, freq: 1.4, step: 20 }),
]

/**
 * In the far hills' coordinates; x serves as the key and must be unique.
 */
const HOUSES = [
  { x: 250, y: 640, w: 120, h: 80 },
  { x: 360, y: 650, w: 150, h: 92, flip: true },
  { x: 520, y: 636, w: 110, h: 74 },
  { x: 610, y: 652, w: 130, h: 84, flip: true },
]
/**
 * The seed is both the key and the shape of the tree.
 */
const ORCHARD = [
  { x: 220, y: 660, s: 0.7, seed: "v1" },
  { x: 470, y: 664, s: 0.8, seed: "v2" },
  { x: 700, y: 666, s: 0.7, seed: "v3" },
  { x: 330, y: 668, s: 0.55, seed: "v4" },
]

/** Two lines of hills, and the village that the mist hides. */
function FarHills({ k, t, st }: { k: string; t: number; st: ScrollState }) {
  // `flagText` has no default here, so that leaving it out falls through to the flag's own.
  const { village = 0, bloom = 0, lights = 0, flagGlow = 0, flagText } = st
  // Even at `village` 0 the group keeps an opacity of 0.18, so houses and trees show dimly through
  // the mist; 0.18 + 0.82 brings it to 1.
  return (
    <>
      <InkHills k={k} id="fa" pts={FAR_LINES[0]} base={560} color={CELADON} depth={220} opacity={0.75} haze={0.15} />
      <InkHills
        k={k}
        id="fb"
        pts={FAR_LINES[1]}
        base={610}
        color={hexMix(CELADON, CELADON_DEEP, 0.4)}
        depth={200}
        opacity={0.8}
      />
      <g opacity={f3(0.18 + 0.82 * village)}>
        {HOUSES.map(house => (
          <House key={house.x} {...house} lights={lights} />
        ))}
        {ORCHARD.map(tree => (
          <ApricotTree key={tree.seed} {...tree} bloom={bloom} t={t} />
        ))}
        <WineFlag x={590} y={650} s={0.62} t={t} text={flagText} glow={flagGlow} />
      </g>
    </>
  )
}

/**
 * Wide enough for a share of 0.45: the camera's furthest view ends at 3657 in this layer.
 */
const FAR_BANK = /* @__PURE__ */ hillLine({
  seed: "qm-mid",
  base: 700,
  amp: 150,
  x0: -200,
  x1: 4500,
  freq: 1.1,
  step: 18,
  peaks: [[1900, 0.8, 200]],
})

function FarBank({ k }: { k: string }) {
  // The 56 clumps stand 85 apart, from -200 to 4475 before their random shift. They sit on the
  // base at 700, just above the water, and hide the foot of the hills.
  return (
    <>
      <InkHills
        k={k}
        id="ma"
        pts={FAR_BANK}
        base={700}
        color={hexMix(CELADON_DEEP, WILLOW_DEEP, 0.3)}
        depth={60}
        opacity={0.7}
      />
      <g opacity={0.55}>
        {range(56).map(i => (
          <ellipse
            key={i}
            {...oval(
              -200 + 85 * i + 40 * hash(i + 40),
              700 - 14 * hash(i + 80),
              22 + 20 * hash(i),
              12 + 8 * hash(i + 9),
            )}
            fill={hexMix(CELADON_DEEP, WILLOW_DEEP, hash(i + 3))}
          />
        ))}
      </g>
    </>
  )
}

/** An area that reaches from an uneven upper edge to below the frame. */
const shoreOf = (y: (i: number) => number) =>
  `${through([[-200, y(0)], ...range(60).map(i => [-200 + 100 * i, y(i)]), [5800, H + 20], [-200, H + 20]])} Z`

/**
 * The upper edge wavers between 819 and 829, just above the end of the water at 830, so no
 * straight edge of the band shows.
 */
const TOWPATH = /* @__PURE__ */ shoreOf(i => WATER_BOT - 6 + 5 * Math.sin(1.7 * i))
/**
 * The edge lies between 890 and 898, at or just below `BANK`. It is drawn over the towpath, which
 * leaves that as a strip between the river and the path.
 */
const NEAR_BANK = /* @__PURE__ */ shoreOf(i => BANK + 4 + 4 * Math.sin(2.3 * i))

/**
 * Everything here moves at the camera's full share. The banks are painted after the water and the
 * boat, and the sprouts and the two apricot trees on top of them. The boat drifts to the left by 6
 * units a second.
 */
function RiverAndBank({ k, t }: { k: string; t: number }) {
  return (
    <>
      <WaterBand k={k} x0={-200} x1={6000} y0={WATER_TOP} y1={WATER_BOT} />
      <Boat x={4050 - 6 * t} y={770} s={0.8} t={t} />
      <path d={TOWPATH} fill="#dfe3cf" />
      <path d={NEAR_BANK} fill="#cfd5b8" />
      <path d={`M-200 ${BANK} H5800`} {...pen("#b9b394", 3)} strokeDasharray="40 14" />
      <Sprouts x0={-200} x1={6000} y={BANK + 30} grow={0.9} seed="qm-bank" n={260} h={22} />
      <ApricotTree x={3950} y={BANK - 10} s={1.25} bloom={0.75} seed="qm-a1" t={t} />
      <ApricotTree x={2780} y={BANK - 6} s={1.05} bloom={0.7} seed="qm-a2" t={t} />
    </>
  )
}
