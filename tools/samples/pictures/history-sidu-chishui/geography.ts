// The ground of the campaign: rivers, places and marching routes, laid by hand through the points that the scenes name.
// All points are [longitude, latitude] in degrees.

export type Point = readonly [lon: number, lat: number]
/**
 * The order matters: `geographyOf` takes the minimum of the first two and the maximum of the last
 * two when it joins boxes.
 */
export type Bbox = readonly [west: number, south: number, east: number, north: number]

/** What each map shows from edge to edge. Four of them are the scenes' `theater`, each with another part in the middle. */
export const MAPS: Record<string, Bbox> = {
  theater: [99.8, 23.5, 113.2, 30.4],
  middle: [102.9, 25.35, 110.1, 29.05],
  west: [98.1, 23.9, 108.3, 29],
  march: [100.7, 24.2, 109.5, 28.6],
  chishui: [104.4, 26.75, 108.6, 28.85],
  guiyang: [104.42, 25.27, 108.62, 27.38],
  yunnan: [100.9, 24.4, 105.6, 26.85],
  xiangjiang: [110.1, 25.08, 112.7, 26.4],
}

/** Kilometres in a degree at these latitudes. */
export const KM: Point = [98, 110.574]

/**
 * Where rivers meet, the same point is written in both courses: [104.62, 28.77] ends 金沙江 and 岷江
 * and begins 长江. `winding` keeps these points as they are, so the rivers join exactly; a change to
 * such a point has to be made in each course that has it.
 */
const COURSES: Record<string, Point[]> = {
  赤水河: [
    [104.86, 27.45],
    [105.2, 27.69],
    [105.6, 27.72],
    [105.98, 27.78],
    [106.2, 27.72],
    [106.37, 27.85],
    [106.31, 27.95],
    [106.24, 28.05],
    [106.173, 28.13],
    [106.169, 28.15],
    [106.163, 28.17],
    [106.1, 28.18],
    [106.035, 28.205],
    [106.012, 28.25],
    [105.9987, 28.2753],
    [105.9904, 28.2805],
    [105.9821, 28.2857],
    [105.968, 28.325],
    [105.93, 28.37],
    [105.87, 28.44],
    [105.78, 28.5],
    [105.7, 28.59],
    [105.73, 28.7],
    [105.83, 28.81],
  ],
  金沙江: [
    [100.2, 26.86],
    [100.4, 27.3],
    [100.65, 26.9],
    [100.75, 26.45],
    [101.3, 26.58],
    [101.72, 26.58],
    [101.86, 26.42],
    [102.1, 26.28],
    [102.25, 26.24],
    [102.33, 26.262],
    [102.375, 26.2871],
    [102.38315, 26.29255],
    [102.3913, 26.2979],
    [102.45, 26.33],
    [102.6, 26.31],
    [102.78, 26.3],
    [102.96, 26.55],
    [102.93, 26.92],
    [103.08, 27.4],
    [103.5, 27.85],
    [103.57, 28.26],
    [103.95, 28.6],
    [104.62, 28.77],
  ],
  长江: [
    [104.62, 28.77],
    [105.06, 28.72],
    [105.44, 28.88],
    [105.83, 28.81],
    [106.25, 29.05],
    [106.4, 29.3],
    [106.58, 29.56],
    [107.07, 29.75],
    [107.39, 29.7],
    [107.9, 30.05],
    [108.2, 30.5],
  ],
  乌江: [
    [104.3, 26.85],
    [104.9, 26.72],
    [105.5, 26.72],
    [106, 26.93],
    [106.45, 27.12],
    [106.77, 27.3],
    [107.05, 27.21],
    [107.33, 27.26],
    [107.62, 27.42],
    [107.75, 27.7],
    [108.24, 27.94],
    [108.45, 28.3],
    [108.5, 28.56],
    [108.35, 28.95],
    [108.17, 29.29],
    [107.75, 29.33],
    [107.39, 29.7],
  ],
  湘江: [
    [110.75, 25.2],
    [110.67, 25.61],
    [110.8, 25.78],
    [111.07, 25.93],
    [111.3, 26.2],
    [111.6, 26.43],
    [111.95, 26.55],
    [112.4, 26.6],
    [112.62, 26.9],
    [112.85, 27.35],
    [112.92, 27.85],
    [112.95, 28.25],
    [112.9, 28.7],
  ],
  岷江: [
    [103.85, 30.5],
    [103.85, 30],
    [103.77, 29.56],
    [104.1, 29.1],
    [104.62, 28.77],
  ],
  嘉陵江: [
    [106.15, 30.5],
    [106.3, 30],
    [106.58, 29.56],
  ],
  沅江: [
    [107.9, 26.6],
    [108.9, 26.85],
    [109.68, 27.1],
    [110, 27.45],
    [110.2, 28],
    [110.4, 28.45],
    [111, 28.65],
    [111.7, 28.95],
    [112.2, 28.9],
  ],
  南盘江: [
    [103.75, 25.6],
    [103.6, 25.05],
    [103.25, 24.4],
    [103.7, 24.2],
    [104.3, 24.6],
    [105, 24.75],
    [105.7, 24.9],
    [106.15, 24.95],
  ],
  北盘江: [
    [104.2, 26.1],
    [104.9, 26.2],
    [105.35, 25.75],
    [105.7, 25.4],
    [106.15, 24.95],
    [106.7, 25.05],
    [107.1, 24.7],
    [108, 23.9],
  ],
}

/** One fault line of a river's own: where it bends between its known points. */
const wobble = (a: number, b: number) => {
  // A hash from sine instead of a random number: the same two coordinates give the same bend on
  // each run, and moving a point changes the bends beside it.
  const spread = Math.sin(a * 127.1 + b * 311.7) * 43758.5453
  // The fraction, from 0 up to but not including 1, is stretched to run from -1 to 1. A spread of
  // -3.25 has the floor -4, so its fraction is 0.75 and the result 0.5.
  return 2 * (spread - Math.floor(spread)) - 1
}

/** Lets a course wind between its points, in ever smaller bends, down to a third of a kilometre. */
function winding(course: readonly Point[]): Point[] {
  let line = [...course]
  // Each level halves the pieces that are still long enough. A straight piece of 0.4 degrees is
  // down to 0.0031 after seven halvings and is then left alone; bends make the pieces a little
  // longer.
  for (let level = 0; level < 8; level++) {
    line = line.flatMap((from, i) => {
      const to = line[i + 1]
      // The last point has no piece after it, but it must be returned, or the course would lose
      // its end at every level.
      if (!to) return [from]
      const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
      if (Math.hypot(dx, dy) < 0.004) return [from]
      // The bend is at most 0.15 of the piece's length, to either side.
      const bend = 0.15 * wobble(from[0] + dx, from[1])
      // The middle moves at a right angle to the piece: with dx 0.02, dy 0 and a bend of 0.1 it
      // shifts 0.002 to the north. The end point isn't returned here, since the next step of the
      // loop brings it as its own `from`.
      return [from, [(from[0] + to[0]) / 2 - dy * bend, (from[1] + to[1]) / 2 + dx * bend] as const]
    })
  }
  return line
}

export const RIVERS = Object.fromEntries(Object.entries(COURSES).map(([name, course]) => [name, winding(course)]))

type Kind = "capital" | "city" | "town" | "ferry"
/**
 * Here the kind comes first, so an entry is not a `Point`. Some coordinates stand in other tables
 * too: 江口渡 is also a point of 乌江 and the end of the leg 四渡, and these have to be moved together.
 */
export const PLACES: Record<string, readonly [kind: Kind, lon: number, lat: number]> = {
  贵阳: ["capital", 106.63, 26.65],
  昆明: ["capital", 102.71, 25.04],
  长沙: ["capital", 112.94, 28.23],
  重庆: ["city", 106.55, 29.56],
  遵义: ["city", 106.92, 27.73],
  桂林: ["city", 110.29, 25.27],
  泸州: ["city", 105.44, 28.89],
  宜宾: ["city", 104.62, 28.77],
  毕节: ["city", 105.29, 27.3],
  曲靖: ["city", 103.8, 25.49],
  赤水: ["town", 105.7, 28.59],
  桐梓: ["town", 106.82, 28.13],
  娄山关: ["town", 106.9, 28.05],
  苟坝: ["town", 106.66, 27.62],
  鲁班场: ["town", 106.44, 27.67],
  古蔺: ["town", 105.81, 28.04],
  扎西: ["town", 105.05, 27.84],
  龙里: ["town", 106.98, 26.45],
  息烽: ["town", 106.74, 27.09],
  兴义: ["town", 104.9, 25.09],
  道县: ["town", 111.6, 25.53],
  全州: ["town", 111.07, 25.93],
  界首: ["town", 110.8, 25.78],
  土城: ["ferry", 105.99, 28.28],
  元厚: ["ferry", 105.93, 28.37],
  太平渡: ["ferry", 106.035, 28.205],
  二郎滩: ["ferry", 106.169, 28.15],
  茅台: ["ferry", 106.37, 27.85],
  江口渡: ["ferry", 107.33, 27.26],
  皎平渡: ["ferry", 102.38284, 26.29288],
}

/** The six legs of the march, each through its known points and with the places where it crosses a river. */
const LEGS: Record<string, { through: Point[]; crossings: Point[] }> = {
  一渡: {
    through: [
      [106.92, 27.73],
      [106.82, 28.13],
      [106.3, 28.3],
      [105.99, 28.28],
      [105.93, 28.37],
      [105.81, 28.04],
      [105.44, 28.17],
      [105.25, 27.95],
      [105.05, 27.84],
    ],
    crossings: [[105.975, 28.31]],
  },
  二渡: {
    through: [
      [105.05, 27.84],
      [105.35, 28],
      [105.81, 28.1],
      [106.035, 28.205],
      [106.4, 28.24],
      [106.82, 28.13],
      [106.9, 28.05],
      [106.92, 27.73],
    ],
    crossings: [[106.035, 28.205]],
  },
  三渡: {
    through: [
      [106.92, 27.73],
      [106.66, 27.62],
      [106.44, 27.67],
      [106.37, 27.85],
      [106.15, 27.98],
      [105.96, 28.02],
    ],
    crossings: [[106.37, 27.85]],
  },
  四渡: {
    through: [
      [105.96, 28.02],
      [106.04, 28.11],
      [106.169, 28.15],
      [106.36, 28.07],
      [106.58, 27.83],
      [106.71, 27.63],
      [107, 27.48],
      [107.33, 27.26],
    ],
    crossings: [[106.169, 28.15]],
  },
  南渡乌江与贵阳: {
    through: [
      [107.33, 27.26],
      [106.74, 27.09],
      [106.71, 26.84],
      [106.82, 26.61],
      [106.78, 26.37],
      [106.66, 26.13],
      [106.08, 25.75],
      [104.9, 25.09],
      [104.47, 25.71],
      [103.8, 25.49],
    ],
    crossings: [],
  },
  西进云南: {
    through: [
      [103.8, 25.49],
      [103.26, 25.56],
      [102.71, 25.04],
      [102.95, 25.49],
      [102.38284, 26.29288],
    ],
    crossings: [],
  },
}

/**
 * A Catmull-Rom curve from `b` at s = 0 to `c` at s = 1. `a` and `d` only bend it: the slope at
 * `b` is half of `c - a`. So a route passes exactly through its known points.
 */
const spline = (a: number, b: number, c: number, d: number, s: number) =>
  0.5 * (2 * b + (c - a) * s + (2 * a - 5 * b + 4 * c - d) * s * s + (3 * b - a - 3 * c + d) * s ** 3)

function samplesOf(through: readonly Point[]): Point[] {
  // Indexes outside the list give the first or last point, so the end sections, which lack a
  // neighbour on one side, use their end point twice.
  const at = (i: number) => through[Math.max(0, Math.min(through.length - 1, i))]
  const between = through.slice(1).flatMap((_, i) => {
    const knots = [at(i - 1), at(i), at(i + 1), at(i + 2)] as const
    const along = (axis: 0 | 1, s: number) => spline(knots[0][axis], knots[1][axis], knots[2][axis], knots[3][axis], s)
    // Steps run from 0 to 11 twelfths; the end of a section is the first sample of the next, so no
    // point comes twice.
    return Array.from({ length: 12 }, (_, step): Point => [along(0, step / 12), along(1, step / 12)])
  })
  // The index is one too high on purpose of the clamp above and yields the last point. Nine known
  // points give 8 * 12 + 1 = 97 samples.
  return [...between, at(through.length)]
}

/** The share of a line's length at which it comes nearest to a point. */
function shareAt(line: readonly Point[], [lon, lat]: Point): number {
  // Only the line's own points are compared, not the stretches between them, and lengths are in
  // plain degrees. For the line (0,0), (3,0), (3,4) the point (3,0) gives 3 / 7. Of equally near
  // points the first wins. The line needs some length, or the division gives NaN.
  let [length, nearest, at] = [0, Infinity, 0]
  line.forEach(([x, y], i) => {
    if (i) length += Math.hypot(x - line[i - 1][0], y - line[i - 1][1])
    const distance = Math.hypot(x - lon, y - lat)
    if (distance < nearest) [nearest, at] = [distance, length]
  })
  return at / length
}

const round = (value: number, digits: number) => Number(value.toFixed(digits))
/**
 * Three digits are about a tenth of a kilometre here. Pass it to `map` inside an arrow function,
 * because `map` would hand its index over as `digits`.
 */
const short = ([lon, lat]: Point, digits = 3): Point => [round(lon, digits), round(lat, digits)]

/** Where a scene looks at the ground from nearby, its rivers keep their small bends. */
function riversIn(frame: Bbox, near?: Bbox) {
  const isIn = ([lon, lat]: Point, [w, s, e, n]: Bbox, margin = 0) =>
    lon > w - margin && lon < e + margin && lat > s - margin && lat < n + margin
  // A five-hundredth of the frame's width, in degrees: 0.0268 for `theater` alone. A wider frame
  // thins its rivers more.
  const step = (frame[2] - frame[0]) / 500
  const thinned = (line: readonly Point[]) => {
    const kept: Point[] = []
    line.forEach((point, i) => {
      // The distance is measured from the last point kept, not from the last one seen, so many
      // tiny steps add up until one is far enough.
      const last = kept.at(-1)
      const isNear = near && isIn(point, near, 0.05)
      const far = !last || Math.hypot(point[0] - last[0], point[1] - last[1]) >= (isNear ? 0.002 : step)
      // The last point of a course stays even if it is close to the one before. The margin of 0.3
      // degrees carries a river past the edge of the frame, so that it doesn't stop in sight.
      if ((far || i === line.length - 1) && isIn(point, frame, 0.3)) kept.push(short(point, isNear ? 4 : 3))
    })
    return kept
  }
  const lines = Object.entries(RIVERS).map(([name, line]) => [name, { lines: [thinned(line)] }] as const)
  // A river with fewer than two points left can't be drawn as a line and is dropped.
  return Object.fromEntries(lines.filter(([, { lines }]) => lines[0].length > 1))
}

/** `plates` names the map of each plate. */
export type Needs = { plates?: Record<string, string>; routes?: string[]; near?: Bbox }

/** What a scene reads of the ground. */
export function geographyOf({ plates = {}, routes = [], near }: Needs) {
  const shownPlates = Object.entries(plates).map(([name, map]) => [name, { bbox: MAPS[map] }] as const)
  const boxes = [...shownPlates.map(([, { bbox }]) => bbox), ...(near ? [near] : [])]
  const edge = (i: number, pick: (...values: number[]) => number) => pick(...boxes.map(bbox => bbox[i]))
  // The smallest box round all plates and `near`: `chishui` with `guiyang` gives [104.4, 25.27,
  // 108.62, 28.85]. Without any box the minimum is Infinity and the maximum -Infinity, so no place
  // or river passes the tests, while the routes are still given.
  const frame: Bbox = [edge(0, Math.min), edge(1, Math.min), edge(2, Math.max), edge(3, Math.max)]
  const isShown = ([, lon, lat]: (typeof PLACES)[string]) =>
    lon > frame[0] && lon < frame[2] && lat > frame[1] && lat < frame[3]
  const shown = Object.entries(PLACES).filter(([, place]) => isShown(place))
  // Names must be keys of `LEGS`; an unknown one throws at `.through`. The full line is kept here
  // because the shares of the crossings are measured on it before rounding.
  const legs = routes.map(name => [name, { ...LEGS[name], line: samplesOf(LEGS[name].through) }] as const)
  // With no plates the length 0 is spread, which adds nothing, so the key `plates` is absent
  // rather than empty.
  return {
    ...(shownPlates.length && { plates: Object.fromEntries(shownPlates) }),
    places: Object.fromEntries(shown.map(([key, [kind, lon, lat]]) => [key, { lon, lat, kind }])),
    rivers: riversIn(frame, near),
    routeSamples: Object.fromEntries(legs.map(([name, { line }]) => [name, line.map(point => short(point))])),
    crossings: Object.fromEntries(
      legs.map(([name, { line, crossings }]) => [
        name,
        crossings.map(point => ({ point: short(point), u: round(shareAt(line, point), 3) })),
      ]),
    ),
  }
}
