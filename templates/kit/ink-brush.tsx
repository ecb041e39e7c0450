// Writing with a brush: the drop that soaks into the paper, characters that come stroke by stroke, splashes and seals.
// Filters are named by their ids: `dry`, `gbleed`, `mblur`, `sealRough` and `bloomRough`, and the wash `bloom`.
import { clamp, ease, easeInOut, noise2d, seeded } from "@quenlomir/scene"
import { FONT, SEAL_FONT, sealText, seg, still } from "./ink.tsx"

/**
 * Offsets and scales are relative to the drop's centre. Each speed also serves as the React key in
 * Stain, so no two may be equal. The first circle nears a radius of 24 + 400 = 424, which fits the
 * 470 that Stain's box reaches to each side.
 */
export const STAINS = [
  { x: 0, y: 0, scale: 1, speed: 1.5 },
  { x: -70, y: 40, scale: 0.62, speed: 1.9 },
  { x: 80, y: -25, scale: 0.5, speed: 2.2 },
]

/**
 * `k` is the prefix of the filter and gradient ids, so the page must define them under the same
 * prefix.
 */
export type StainProps = { k: string; cx: number; cy: number; t: number; ink: string }

/** The drop soaks into the paper, for ever slower. */
export const Stain = still(
  ({ cx, cy }: StainProps) => ({ x: cx - 470, y: cy - 470, width: 940, height: 940, isFluid: true }),
  ({ k, cx, cy, t, ink }) => (
    <g filter={`url(#${k}bloomRough)`}>
      {STAINS.map(({ x, y, scale, speed }) => (
        <circle
          key={speed}
          cx={cx + x}
          cy={cy + y}
          r={scale * (24 + 400 * (1 - Math.exp(-speed * t)))}
          fill={`url(#${k}bloom)`}
          opacity={0.32 + 0.55 * Math.exp(-1.1 * t)}
        />
      ))}
      <circle
        cx={cx}
        cy={cy}
        r={14 + 150 * (1 - Math.exp(-2.6 * t))}
        fill={ink}
        opacity={0.1 + 0.65 * Math.exp(-1.8 * t)}
      />
    </g>
  ),
)

export type RingProps = { cx: number; cy: number; r: number; width: number }

/** A shock wave whose edges are as rough as the paper. */
export function Ring({ cx, cy, r, width }: RingProps) {
  const noise = noise2d("ring")
  // 240 steps of 1.5 degrees; the last point stops one step short of the first and the closing Z
  // bridges the gap.
  const points = Array.from({ length: 240 }, (_, i) => {
    const a = (i * Math.PI) / 120
    // Noise is read along a circle, so the outline meets itself without a jump. That circle grows
    // with r, which keeps the bumps equally fine on small and large rings, at most 5 per unit of
    // noise.
    const reach = r + 5 * noise(0.03 * r * Math.cos(a), 0.03 * r * Math.sin(a))
    return `${(cx + reach * Math.cos(a)).toFixed(1)} ${(cy + reach * Math.sin(a)).toFixed(1)}`
  })
  // Fill and stroke colour are inherited from the surrounding group; without them SVG would fill
  // the ring black and draw no line.
  return <path d={`M${points.join("L")}Z`} strokeWidth={width} />
}

export type SplatterProps = {
  cx: number
  cy: number
  t: number
  count: number
  spread: number
  size: number
  color: string
  salt: string
}

/**
 * Each drop flies out from the centre along a fixed ray and slows down; `t` counts from the burst
 * and nothing shows before it.
 */
export function Splatter({ cx, cy, t, count, spread, size, color, salt }: SplatterProps) {
  if (t < 0) return null
  // Made anew on each render: drops keep their paths between frames only while one salt yields one
  // sequence. An extra draw inside the loop would move the drops after it.
  const random = seeded(salt)
  // Share of the flight covered: 0 at the start, about 0.67 at t = 0.1.
  const q = 1 - Math.exp(-11 * t)
  return (
    <g fill={color}>
      {Array.from({ length: count }, (_, i) => {
        const a = 2 * Math.PI * random()
        const d = spread * (0.35 + 0.9 * random())
        // The power favours small drops: a draw of 0.5 gives about 0.51 of `size`, while the range
        // runs from 0.25 to 1.45.
        const s = size * (0.25 + 1.2 * random() ** 2.2)
        // Stretched to 2.6 times its length along the flight at first, round once q nears 1.
        return (
          <ellipse
            key={i}
            rx={s * (1 + 1.6 * (1 - q))}
            ry={s}
            transform={`translate(${cx + Math.cos(a) * d * q} ${cy + Math.sin(a) * d * q}) rotate(${(a * 180) / Math.PI})`}
          />
        )
      })}
    </g>
  )
}

export type SealProps = {
  cx: number
  cy: number
  size: number
  t: number
  label: string
  color: string
  paper: string
  k: string
}

/**
 * The press of the seal: it shrinks from 1.45 times its size to its own while fading in. Movement
 * stays on this group; SealFace gets no `t`, so its props stay the same from frame to frame.
 */
export function Seal({ cx, cy, size, t, label, color, paper, k }: SealProps) {
  if (t < 0 || !label.length) return null
  const scale = 1 + 0.45 * (1 - ease(seg(t, 0, 0.1)))
  return (
    <g transform={`translate(${cx} ${cy}) scale(${scale})`} opacity={seg(t, 0, 0.04)}>
      <SealFace k={k} size={size} label={label} color={color} paper={paper} />
    </g>
  )
}

export type SealFaceProps = { k: string; size: number; label: string; color: string; paper: string }

/**
 * Drawn in a square of 100 units around the origin and scaled to `size`. Turned by 2 degrees its
 * corners reach about 52 units, so the box of 60 to each side leaves room for the rough edge.
 */
export const SealFace = still(
  ({ size }: SealFaceProps) => ({ x: -0.6 * size, y: -0.6 * size, width: 1.2 * size, height: 1.2 * size }),
  ({ k, size, label, color, paper }) => {
    const text = sealText(label)
    // Seeded by the label, so the wear belongs to the text and not to the place or moment of the
    // seal.
    const random = seeded(`seal-${label}`)
    // Both calls below draw from the same sequence, so changing the count or order of the first
    // also moves the second. Specks in the seal's colour nick the characters and frame, those in
    // the paper's colour the ground.
    const specks = (count: number, side: number, least: number, more: number) =>
      Array.from({ length: count }, (_, i) => (
        <circle key={i} cx={side * random() - side / 2} cy={side * random() - side / 2} r={least + more * random()} />
      ))
    return (
      <g transform={`rotate(-2) scale(${size / 100})`}>
        <g filter={`url(#${k}sealRough)`}>
          <rect x={-50} y={-50} width={100} height={100} rx={6} fill={color} />
          <rect x={-43} y={-43} width={86} height={86} rx={3} fill="none" stroke={paper} strokeWidth={2.4} />
          <g fill={paper} fontFamily={SEAL_FONT} fontWeight={700} fontSize={text.size} textAnchor="middle">
            {text.pieces.map(({ text, x, y }, i) => (
              <text key={i} x={x} y={y}>
                {text}
              </text>
            ))}
          </g>
        </g>
        <g fill={color} opacity={0.55}>
          {specks(18, 96, 0.6, 2.2)}
        </g>
        <g fill={paper} opacity={0.7}>
          {specks(10, 90, 0.5, 1.6)}
        </g>
      </g>
    )
  },
)

// Writing with the brush. A character's space is 1000 by 1000.

/**
 * Characters that a scene brings in a brush's hand, in thousandths of their size above and below the baseline. All
 * others are set in the fonts of the machine.
 */
export const OUTLINES: Record<string, string> = {}

/**
 * All in units of the character's space: `w` is the width of the line, `len` its length, from
 * which strokePlan takes the duration.
 */
export type Stroke = { d: string; w: number; len: number }
/**
 * `paths`, `widths` and `times` run in parallel: Glyph reads all three by the same index.
 */
export type Plan = {
  paths: string[]
  widths: number[]
  /** Start and duration in seconds from the character's first touch. */
  times: [start: number, duration: number][]
  /**
   * When Glyph starts to settle the ink. For strokes found automatically it includes the short
   * pause after the last one.
   */
  total: number
}

/** Strokes drawn by hand over the character, wide enough to uncover its ink. */
export const HAND: Record<string, { paths: string[]; w: number; times: [number, number][] }> = {
  澄: {
    paths: [
      "M180 125Q425 420 130 345Q250 325 185 920",
      "M355 195L530 220Q465 315 325 430Q605 -195 835 460",
      "M415 540Q880 270 715 745Q-155 885 870 855",
    ],
    w: 112,
    times: [
      [0, 0.36],
      [0.42, 0.36],
      [0.84, 0.41],
    ],
  },
  幕: {
    paths: [
      "M70 165Q500 140 930 160",
      "M345 70L350 250",
      "M650 70L645 250",
      "M270 290L740 290L740 470L270 470Z",
      "M60 560Q500 535 940 555",
      "M470 480Q330 700 60 760",
      "M590 560Q720 690 950 740",
      "M270 690L740 690L740 850L270 850Z",
      "M505 610L505 920",
    ],
    w: 82,
    times: Array.from({ length: 9 }, (_, i) => [0.135 * i, 0.12]),
  },
}

export function strokePlan(ch: string): Plan {
  // Own keys only, so that a name inherited from Object.prototype is not taken for an entry.
  if (Object.hasOwn(HAND, ch)) {
    const { paths, w, times } = HAND[ch]
    // The last entry sets the end, so `times` must be in writing order: 0.84 + 0.41 gives 1.25
    // seconds for 澄.
    const [start, duration] = times[times.length - 1]
    return { paths, widths: paths.map(() => w), times, total: start + duration }
  }
  const strokes = autoStrokes(ch)
  // Long strokes take longer, within limits: a length of 720 gives about 0.37 seconds, and from
  // about 786 on it stays at 0.4.
  const durations = strokes.map(({ len }) => clamp(0.07 + (0.42 * len) / 1000, 0.08, 0.4))
  const sum = durations.reduce((total, duration) => total + duration + 0.025, 0)
  // Fits the whole character into 0.7 to 1.5 seconds, pauses included. Four sweeps sum to about
  // 1.59 and are sped up by 0.94. The lower bound of the divisor keeps an empty list from dividing
  // by zero.
  const scale = clamp(sum, 0.7, 1.5) / Math.max(0.000001, sum)
  const times: Plan["times"] = []
  let total = 0
  for (const duration of durations) {
    times.push([total, duration * scale])
    total += (duration + 0.025) * scale
  }
  return { paths: strokes.map(({ d }) => d), widths: strokes.map(({ w }) => w), times, total }
}

/** Strokes follow from the fonts of the page alone, so that they are found once for each character. */
export const CACHE = new Map<string, Stroke[]>()

/**
 * The first result stays for the life of the page, sweeps included, so the fonts should be loaded
 * before a character is first planned.
 */
export function autoStrokes(ch: string): Stroke[] {
  const known = CACHE.get(ch)
  if (known) return known
  let strokes = sweep()
  try {
    // Without a canvas, or when the raster holds no usable ink, as for a space, the sweeps remain.
    if (typeof OffscreenCanvas !== "undefined") strokes = rasterStrokes(ch) ?? strokes
  } catch {
    // Four sweeps uncover any character.
  }
  CACHE.set(ch, strokes)
  return strokes
}

export const sweep = (): Stroke[] =>
  [0, 1, 2, 3].map(i => ({ d: `M140 ${250 + 190 * i}L860 ${250 + 190 * i}`, w: 250, len: 720 }))

/** Pixels along the side of the raster; one of them is 10 units of the character's space. */
export const N = 100

export type Pixel = [x: number, y: number]
/**
 * The bounds are inclusive pixel indices, so a single column has x0 equal to x1.
 */
export type Area = { pixels: Pixel[]; x0: number; x1: number; y0: number; y1: number }

/**
 * Draws the character small, splits its ink into areas and turns these into strokes. The placement
 * must match Written at a tenth of its scale, or the strokes miss the ink they uncover.
 */
export function rasterStrokes(ch: string): Stroke[] | null {
  const context = new OffscreenCanvas(N, N).getContext("2d")
  if (!context) return null
  context.fillStyle = "#000000"
  context.font = `700 ${0.9 * N}px ${FONT}`
  context.textAlign = "center"
  context.textBaseline = "alphabetic"
  if (Object.hasOwn(OUTLINES, ch)) {
    // A tenth of Written's `translate(50 850) scale(0.9)`.
    context.setTransform(0.09, 0, 0, 0.09, 5, 85)
    context.fill(new Path2D(OUTLINES[ch]))
  } else context.fillText(ch, 50, 85)
  const { data } = context.getImageData(0, 0, N, N)

  const ink: Pixel[] = []
  // Only alpha counts; values up to 90 of 255 are dropped as faint edge.
  for (let i = 0; i < N * N; i++) if (data[4 * i + 3] > 90) ink.push([i % N, Math.floor(i / N)])
  const areas = connected(ink)
  return areas.length ? inWritingOrder(areas).flatMap(piecesOf).map(strokeOf) : null
}

/** The connected areas of at least 5 pixels, in the order in which the pixels meet them. */
export function connected(pixels: Pixel[]): Area[] {
  const waiting = new Set(pixels.map(([x, y]) => y * N + x))
  const areas: Area[] = []
  for (const [x, y] of pixels) {
    // Deleting doubles as the check for a visited pixel, so each one joins a single area.
    if (!waiting.delete(y * N + x)) continue
    const grown: Pixel[] = [[x, y]]
    // The loop also visits pixels pushed while it runs, which makes it a flood fill without a
    // separate queue.
    for (const [px, py] of grown) {
      // Diagonal neighbours count. The limits matter for the keys: x = 100 in row 3 would give
      // 400, the key of x = 0 in row 4.
      for (let ny = Math.max(0, py - 1); ny <= Math.min(N - 1, py + 1); ny++) {
        for (let nx = Math.max(0, px - 1); nx <= Math.min(N - 1, px + 1); nx++) {
          if (waiting.delete(ny * N + nx)) grown.push([nx, ny])
        }
      }
    }
    if (grown.length < 5) continue
    const xs = grown.map(pixel => pixel[0])
    const ys = grown.map(pixel => pixel[1])
    areas.push({
      pixels: grown,
      x0: Math.min(...xs),
      x1: Math.max(...xs),
      y0: Math.min(...ys),
      y1: Math.max(...ys),
    })
  }
  return areas
}

/** Left parts before right parts where a character has two or three of them, otherwise from top to bottom. */
export function inWritingOrder(areas: Area[]): Area[] {
  const columns: Area[][] = []
  // Sorted by left edge, an area can only touch the latest column. One empty pixel column between
  // two parts is enough to separate them.
  for (const area of [...areas].sort((a, b) => a.x0 - b.x0)) {
    const column = columns.find(others => others.some(({ x0, x1 }) => x1 >= area.x0 - 1 && area.x1 >= x0 - 1))
    if (column) column.push(area)
    else columns.push([area])
  }
  // Tops less than 4 pixels apart count as one row, read from left to right.
  const byRow = (a: Area, b: Area) => (Math.abs(a.y0 - b.y0) < 4 ? a.x0 - b.x0 : a.y0 - b.y0)
  const hasParts = columns.length === 2 || columns.length === 3
  return hasParts ? columns.flatMap(column => column.sort(byRow)) : [...areas].sort(byRow)
}

/** A large area is written as bands from top to bottom. */
export function piecesOf(area: Area): Area[] {
  const { pixels, x0, x1, y0, y1 } = area
  const height = y1 - y0
  // Both sides must exceed 32 pixels; a long thin area is already a single stroke.
  if (x1 - x0 <= 0.32 * N || height <= 0.32 * N) return [area]
  // A height of 50 gives 3 bands, 33 gives 2, and from 70 on it is 4.
  const bands = clamp(Math.round(height / 20), 2, 4)
  return Array.from({ length: bands }, (_, j) => {
    const top = y0 + (j * height) / bands
    // The upper limit is exclusive, so the last band needs one more or it would lose the lowest
    // row.
    const bottom = j === bands - 1 ? y1 + 1 : y0 + ((j + 1) * height) / bands
    // A cut can separate ink that was joined elsewhere, so each band is split into areas again,
    // which also gives fresh bounds.
    return connected(pixels.filter(([, y]) => y >= top && y < bottom)).sort((a, b) => a.x0 - b.x0)
  }).flat()
}

/** One stroke along the piece's main direction, as wide as the piece is thick. */
export function strokeOf({ pixels }: Area): Stroke {
  const count = pixels.length
  const mx = pixels.reduce((sum, [x]) => sum + x, 0) / count
  const my = pixels.reduce((sum, [, y]) => sum + y, 0) / count
  let [xx, yy, xy] = [0, 0, 0]
  for (const [x, y] of pixels) {
    xx += (x - mx) ** 2
    yy += (y - my) ** 2
    xy += (x - mx) * (y - my)
  }
  // The main axis from the second moments: 0 for a level piece, a quarter turn for an upright one.
  const angle = Math.atan2(2 * xy, xx - yy) / 2
  let [ux, uy] = [Math.cos(angle), Math.sin(angle)]
  // An axis has no sense of direction. Up to about 60 degrees from level the stroke runs to the
  // right, steeper ones run down.
  const isBackward = Math.abs(ux) >= 0.58 * Math.abs(uy) ? ux < 0 : uy < 0
  if (isBackward) [ux, uy] = [-ux, -uy]

  const reached = pixels.map(([x, y]) => (x - mx) * ux + (y - my) * uy)
  const lo = Math.min(...reached)
  const hi = Math.max(...reached)
  // About one slice for every 3 pixels of length; 60 pixels would give 20 and are held at 12.
  const bins = clamp(Math.round((hi - lo) / 3), 1, 12)
  const slices = Array.from({ length: bins }, () => ({
    count: 0,
    x: 0,
    y: 0,
    least: Number.POSITIVE_INFINITY,
    most: Number.NEGATIVE_INFINITY,
  }))
  pixels.forEach(([x, y], i) => {
    // The farthest pixel would land on index `bins`, one past the end, hence the upper limit.
    const slice = slices[Math.min(bins - 1, Math.floor(((reached[i] - lo) / Math.max(0.000001, hi - lo)) * bins))]
    const across = -(x - mx) * uy + (y - my) * ux
    slice.count++
    slice.x += x
    slice.y += y
    slice.least = Math.min(slice.least, across)
    slice.most = Math.max(slice.most, across)
  })
  // A slice without pixels has no centre: dividing by its count would put NaN into the path.
  const filled = slices.filter(slice => slice.count)
  // Half the thickness of the thickest slice. The 0.5 adds the pixel's own half, as distances run
  // between pixel centres.
  const spread = Math.max(1, ...filled.map(({ least, most }) => (most - least) / 2 + 0.5))

  let points = filled.map(({ count, x, y }): Pixel => [x / count + 0.5, y / count + 0.5])
  // A single centre gives no line, so it is stretched both ways along the main direction.
  if (points.length === 1) {
    const [[x, y]] = points
    const reach = Math.max(1.5, (hi - lo) / 2)
    points = [
      [x - ux * reach, y - uy * reach],
      [x + ux * reach, y + uy * reach],
    ]
  }
  const last = points.length - 1
  // Inner points are averaged with their neighbours at 1:2:1 against jitter; the ends move out by
  // 1.5 pixels so that the tips are uncovered too.
  const smooth = points.map(([x, y], i): Pixel => {
    if (i === 0) return [x - 1.5 * ux, y - 1.5 * uy]
    if (i === last) return [x + 1.5 * ux, y + 1.5 * uy]
    const [before, after] = [points[i - 1], points[i + 1]]
    return [(before[0] + 2 * x + after[0]) / 4, (before[1] + 2 * y + after[1]) / 4]
  })
  // `slice(1)` shifts the index, so `smooth[i]` is the point before [x, y].
  const len = smooth.slice(1).reduce((sum, [x, y], i) => sum + Math.hypot(x - smooth[i][0], y - smooth[i][1]), 0)
  // Raster pixels become units of the space, times 10. A half thickness of 4 gives 80 + 30 = 110,
  // a margin of 15 on each side.
  return {
    d: `M${smooth.map(([x, y]) => `${tenth(10 * x)} ${tenth(10 * y)}`).join("L")}`,
    w: tenth(20 * spread + 30),
    len: 10 * len,
  }
}

export const tenth = (value: number) => Math.round(value * 10) / 10

export type GlyphProps = {
  id: string
  k: string
  ch: string
  x: number
  y: number
  size: number
  /** Seconds since the character's first touch. */
  t: number
  /**
   * Must be the plan of this `ch`, since its strokes uncover that character's ink.
   */
  plan: Plan
  fill: string
  bleed?: number
}

/**
 * The finished character lies under a mask on which the strokes grow in white, so writing means
 * uncovering. `id` names that mask and must be unique on the page.
 */
export function Glyph({ id, k, ch, x, y, size, t, plan, fill, bleed = 0.32 }: GlyphProps) {
  if (t < 0) return null
  // Near the end a white sheet fades in over the mask and shows ink the strokes missed. With a
  // total of 1.25 it runs from 1.21 to 1.39, after which the mask is dropped.
  const settle = seg(t, plan.total - 0.04, 0.18)
  // The bleed around the ink dries within 0.9 seconds after the last stroke.
  const wet = 1 - seg(t, plan.total, 0.9)
  const mask = settle < 1 ? `url(#${id})` : undefined
  return (
    <g transform={`translate(${x} ${y}) scale(${size / 1000})`}>
      {mask && (
        <mask id={id} maskUnits="userSpaceOnUse" x={-300} y={-300} width={1600} height={1600}>
          <g filter={`url(#${k}mblur)`} fill="none" stroke="#FFFFFF" strokeLinecap="round" strokeLinejoin="round">
            {plan.paths.map((d, i) => {
              // With `pathLength` 1 a dash of p shows that share of the stroke, and the gap of 2
              // keeps a second dash away. At 0 the path is left out, as round caps would leave a
              // dot.
              const p = easeInOut(seg(t, ...plan.times[i]))
              return (
                p > 0 && <path key={i} d={d} strokeWidth={plan.widths[i]} pathLength={1} strokeDasharray={`${p} 2`} />
              )
            })}
          </g>
          {settle > 0 && <rect x={-300} y={-300} width={1600} height={1600} fill="#FFFFFF" opacity={settle} />}
        </mask>
      )}
      <g mask={mask}>
        <g transform={`scale(${1000 / size})`}>
          {wet > 0 && (
            <g opacity={bleed * wet}>
              <Bleed k={k} ch={ch} size={size} fill={fill} />
            </g>
          )}
          <Character k={k} ch={ch} size={size} fill={fill} />
        </g>
      </g>
    </g>
  )
}

export type CharacterProps = { k: string; ch: string; size: number; fill: string }

/**
 * A margin of a tenth around the character, two tenths below, leaves the filters room to spread.
 */
export const characterBox = ({ size }: CharacterProps) => ({
  x: -0.1 * size,
  y: -0.1 * size,
  width: 1.2 * size,
  height: 1.3 * size,
})

/**
 * Neither picture takes `t`: Glyph animates the mask and the opacity around them.
 */
export const Character = still(characterBox, props => <Written {...props} filter="dry" />)
export const Bleed = still(characterBox, props => <Written {...props} filter="gbleed" />)

/**
 * Size 900 on a baseline at 850, centred at 500; rasterStrokes repeats these numbers at a tenth,
 * so change both together.
 */
export const Written = ({ k, ch, size, fill, filter }: CharacterProps & { filter: string }) => (
  <g transform={`scale(${size / 1000})`}>
    <g filter={`url(#${k}${filter})`}>
      {Object.hasOwn(OUTLINES, ch) ? (
        <path transform="translate(50 850) scale(0.9)" d={OUTLINES[ch]} fill={fill} />
      ) : (
        <text x={500} y={850} textAnchor="middle" fontFamily={FONT} fontSize={900} fontWeight={700} fill={fill}>
          {ch}
        </text>
      )}
    </g>
  </g>
)
