// Joins overlapping shapes into one outline, so that a body can be painted, shaded or cut out as a whole.

type Points = [x: number, y: number][]

/** The corners of a path that was made of "M x y L x y … Z". */
const cornersOf = (d: string): Points[] =>
  d
    .split("Z")
    .filter(Boolean)
    .map(part => Array.from(part.matchAll(/(-?[\d.]+) (-?[\d.]+)/g), ([, x, y]) => [Number(x), Number(y)]))

/** How far an outline may stray from the shapes. */
const TOLERANCE = 1.3

/**
 * Paints the shapes into a grid of cells one unit wide, clears the holes, walks the borders of
 * what is left and writes them as a path. `paths` must hold a corner: without one the bounds are
 * infinite and the grid cannot be made.
 */
export function united(paths: readonly string[], holes: readonly string[] = []): string {
  const shapes = paths.flatMap(cornersOf)
  const xs = shapes.flat().map(([x]) => x)
  const ys = shapes.flat().map(([, y]) => y)
  const [left, top] = [Math.floor(Math.min(...xs)) - 2, Math.floor(Math.min(...ys)) - 2]
  const [w, h] = [Math.ceil(Math.max(...xs)) + 2 - left, Math.ceil(Math.max(...ys)) + 2 - top]
  const grid = new Uint8Array(w * h)
  for (const shape of shapes) paintInto(grid, w, h, shape, left, top, 1)
  // Holes come last, or a shape painted after them would close them again.
  for (const shape of holes.flatMap(cornersOf)) paintInto(grid, w, h, shape, left, top, 0)
  return loopsAround(grid, w, h)
    .map(simplified)
    .filter(loop => loop.length > 3)
    .map(loop => `M${loop.map(([x, y]) => `${x + left} ${y + top}`).join("L")}Z`)
    .join("")
}

function paintInto(grid: Uint8Array, w: number, h: number, shape: Points, left: number, top: number, value: number) {
  for (let row = 0; row < h; row++) {
    const y = row + top + 0.5
    // An edge counts when exactly one end lies below the row's middle. That skips level edges,
    // which would divide by zero, and counts a shared corner once.
    const crossings = shape.flatMap(([x1, y1], i) => {
      const [x2, y2] = shape[(i + 1) % shape.length]
      return y1 <= y === y2 <= y ? [] : [{ x: x1 + ((y - y1) / (y2 - y1)) * (x2 - x1), turn: y2 > y1 ? 1 : -1 }]
    })
    crossings.sort((a, b) => a.x - b.x)
    // Non-zero winding: where a shape laps over itself it stays filled. The count is back at 0
    // after the last crossing, so `crossings[i + 1]` exists whenever it is read.
    let winding = 0
    for (const [i, { x, turn }] of crossings.entries()) {
      winding += turn
      if (!winding) continue
      const [from, to] = [x, crossings[i + 1].x].map(edge => Math.round(edge - left))
      grid.fill(value, row * w + Math.max(0, from), row * w + Math.min(w, to))
    }
  }
}

/** Walks along the borders between filled and empty cells. */
function loopsAround(grid: Uint8Array, w: number, h: number): Points[] {
  const filled = (x: number, y: number) => x >= 0 && y >= 0 && x < w && y < h && grid[y * w + x] === 1
  const next = new Map<number, number[]>()
  const corner = (x: number, y: number) => y * (w + 1) + x
  const edge = (from: number, to: number) => next.set(from, [...(next.get(from) ?? []), to])
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      if (!filled(x, y)) continue
      // Each edge runs with the filled cell on its right, so outer borders go clockwise on the
      // screen and holes the other way round, which keeps holes open under the non-zero rule.
      if (!filled(x, y - 1)) edge(corner(x, y), corner(x + 1, y))
      if (!filled(x + 1, y)) edge(corner(x + 1, y), corner(x + 1, y + 1))
      if (!filled(x, y + 1)) edge(corner(x + 1, y + 1), corner(x, y + 1))
      if (!filled(x - 1, y)) edge(corner(x, y + 1), corner(x, y))
    }
  }
  const loops: Points[] = []
  // Taking an edge removes it, so each is walked once. As many edges enter a corner as leave it,
  // so a walk can only run dry where it began.
  for (const start of next.keys()) {
    const loop: Points = []
    for (let at = start, to = next.get(at)?.pop(); to !== undefined; at = to, to = next.get(at)?.pop()) {
      loop.push([at % (w + 1), Math.floor(at / (w + 1))])
    }
    if (loop.length) loops.push(loop)
  }
  return loops
}

function simplified(loop: Points): Points {
  // A closed loop starts and ends at one point, which gives no line to measure from; so it is
  // thinned as two halves.
  const half = Math.floor(loop.length / 2)
  return [...thinned(loop.slice(0, half + 1)).slice(0, -1), ...thinned([...loop.slice(half), loop[0]]).slice(0, -1)]
}

/** Keeps the points that lie off the line between their neighbours. */
function thinned(line: Points): Points {
  const [[x1, y1], [x2, y2]] = [line[0], line[line.length - 1]]
  const length = Math.hypot(x2 - x1, y2 - y1)
  const off = ([x, y]: [number, number]) =>
    length ? Math.abs((x2 - x1) * (y1 - y) - (x1 - x) * (y2 - y1)) / length : Math.hypot(x - x1, y - y1)
  const distances = line.map(off)
  const farthest = distances.indexOf(Math.max(...distances))
  // The farthest point stays if it is more than TOLERANCE away, and the line is split there: a
  // bulge of 1 is flattened, one of 2 kept.
  if (line.length < 3 || distances[farthest] <= TOLERANCE) return [line[0], line[line.length - 1]]
  return [...thinned(line.slice(0, farthest + 1)).slice(0, -1), ...thinned(line.slice(farthest))]
}
