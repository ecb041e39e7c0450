// The film's frame and its widest view: the title, a whole continent with its shortcuts, and the closing card.

export const meta = {
  params: {
    mode: {
      label: "画面",
      type: "select",
      options: [
        { value: "title", label: "片名" },
        { value: "scale", label: "整个大陆" },
        { value: "credit", label: "结尾" },
      ],
    },
    title1: { label: "片名第一行", type: "text", default: "How does a map", maxLength: 40, help: "片名" },
    title2: { label: "片名第二行", type: "text", default: "find the fastest way?", maxLength: 40, help: "片名，更大" },
    subtitle: {
      label: "副标题",
      type: "text",
      default: "Dijkstra, A* and a traffic jam",
      maxLength: 60,
      help: "片名下方",
    },
    nodes: { label: "路口数", type: "text", default: "18,000,000", maxLength: 30, help: "大陆：第一张卡片" },
    nodesNote: {
      label: "路口说明",
      type: "text",
      default: "intersections in a road graph of Western Europe",
      maxLength: 60,
      help: "大陆：写在数字下方",
    },
    shortcuts: {
      label: "捷径名称",
      type: "text",
      default: "Contraction hierarchies",
      maxLength: 40,
      help: "大陆：第二张卡片",
    },
    shortcutsNote: {
      label: "捷径说明",
      type: "text",
      default: "shortcuts, prepared in advance (Geisberger et al., 2008)",
      maxLength: 60,
      help: "大陆：写在名称下方",
    },
    query: { label: "查询时间", type: "text", default: "< 1 ms", maxLength: 20, help: "大陆：右上角的大字" },
    queryNote: {
      label: "查询说明",
      type: "text",
      default: "for a route across the continent",
      maxLength: 60,
      help: "大陆：写在时间下方",
    },
    schematic: {
      label: "示意说明",
      type: "text",
      default: "an invented continent, as a schematic",
      maxLength: 40,
      help: "大陆：右下角",
    },
    millionsCue: {
      label: "路口卡点词",
      type: "text",
      default: "eighteen million",
      maxLength: 24,
      help: "大陆：镜头拉到最远",
    },
    shortcutCue: { label: "捷径卡点词", type: "text", default: "shortcuts", maxLength: 24, help: "大陆：画出捷径" },
    chCue: { label: "名称卡点词", type: "text", default: "contraction", maxLength: 24, help: "大陆：写出名称" },
    queryCue: { label: "查询卡点词", type: "text", default: "climbs", maxLength: 24, help: "大陆：画出一次查询" },
    msCue: { label: "时间卡点词", type: "text", default: "millisecond", maxLength: 24, help: "大陆：写出查询时间" },
    code: {
      label: "伪代码",
      type: "list",
      default: [
        "dist[start] = 0",
        "until home is visited:",
        "  u = closest unvisited place",
        "  visit u",
        "  for each road u → v:",
        "    dist[v] = min(dist[v], via u)",
      ],
      min: 6,
      max: 6,
      maxLength: 40,
      help: "结尾：六行，第三行加亮",
    },
    tagline: { label: "结束语", type: "text", default: "Now, drive home.", maxLength: 40, help: "结尾：最后的大字" },
    stats: {
      label: "城市大小",
      type: "text",
      default: "{nodes} intersections · {edges} streets",
      maxLength: 70,
      help: "结尾：{nodes}、{edges} 和 {seed} 由程序填写",
    },
    runs: {
      label: "搜索结果",
      type: "text",
      default: "Dijkstra {d} · A* {a} · home in {t}",
      maxLength: 80,
      help: "结尾：{d}、{a} 和 {t} 由程序填写",
    },
    codeCue: { label: "代码卡点词", type: "text", default: "Six lines", maxLength: 24, help: "结尾：代码亮起" },
    ranCue: { label: "结果卡点词", type: "text", default: "really ran", maxLength: 24, help: "结尾：写出结果" },
  },
}

// kit
import { clamp, easeInOut, type SceneInput, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// The city. Places are pixels of the stage; a fixed scale turns them into metres.

const CITY = {
  cols: 27,
  rows: 14,
  gap: 66,
  x0: 102,
  y0: 72,
  seed: 1956,
  /** Metres per pixel. */
  mpp: 2.3,
  /** The river runs below this row. */
  riverRow: 9,
  bridges: [2, 9, 15, 22],
  park: { col: 11, row: 2, cols: 3, rows: 2 },
  avenueRows: [2, 6],
  avenueCols: [5, 13, 20],
  /** Runs north-east from the first intersection to the column of the second. */
  boulevard: { col: 2, row: 9, toCol: 7 },
  /** In km/h. */
  speeds: { street: 26, avenue: 36, boulevard: 40, bridge: 30 },
}

/**
 * The kinds are the keys of CITY.speeds, so a new kind of road needs a speed there before
 * makeEdges can use it.
 */
type Kind = keyof typeof CITY.speeds
/**
 * Column i and row j are the place in the grid, x and y the shifted position in stage pixels. The
 * id equals the index in the nodes array, and the code looks places up by it. Places inside the
 * park stay in the array with alive set to false.
 */
type Node = { id: number; i: number; j: number; x: number; y: number; alive: boolean }
/**
 * The ends a and b are place ids, and a street can be used both ways. len is in pixels; minutes
 * already holds the speed of its kind and the delay at the lights.
 */
type Edge = { id: number; a: number; b: number; len: number; kind: Kind; minutes: number }
/** What a search needs of a city. `vmax` is the top speed in metres a minute. */
type Graph = {
  /**
   * Positions in stage pixels, indexed by place id. The search turns them into metres with
   * CITY.mpp.
   */
  nodes: readonly { x: number; y: number }[]
  edges: readonly { minutes: number }[]
  /**
   * The list adj[v] holds a street for each neighbour: `to` is the place at its other end, `e` the
   * index into edges. A street stands in the lists of both its ends.
   */
  adj: readonly (readonly { to: number; e: number }[])[]
  /**
   * Must be at least the speed on the quickest street, or the estimate of A* could exceed the real
   * time and the route found might not be the fastest.
   */
  vmax: number
}

/** Mulberry32. The city must never change, so its generator is its own. */
function rand32(seed: number): () => number {
  // Forced to an unsigned 32-bit whole number, as the later steps rely on wrapping at 32 bits.
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let t = state
    // Math.imul keeps the low 32 bits of the product. A plain * would lose them to rounding once
    // the product passes 2 ** 53, and the sequence would change.
    t = Math.imul(t ^ (t >>> 15), t | 1)
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61)
    // The unsigned shift makes the value non-negative, so the result is at least 0 and below 1.
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32
  }
}

/**
 * Numbers the grid row by row. Column 8 of row 7 gives 7 * 27 + 8 = 197, and makeNodes undoes it
 * with 197 % 27 = 8 and floor(197 / 27) = 7. Arguments outside the grid are not caught: column 27
 * would land on the next row.
 */
const idOf = (i: number, j: number) => j * CITY.cols + i

/**
 * The middle line of the river at x. It swings around y = 72 + 66 * 9.5 = 699 by at most 0.22 of a
 * gap, about 14.5 pixels. makeNodes and Terrain both use it, so the banks follow the drawn water.
 */
const riverY = (x: number) =>
  CITY.y0 + CITY.gap * (CITY.riverRow + 0.5 + 0.16 * Math.sin(x / 260 + 0.7) + 0.06 * Math.sin(x / 97))

/**
 * From km/h to metres a minute: a street at 26 km/h gives 26 * 1000 / 60, about 433.
 */
const speedOf = (kind: Kind) => (CITY.speeds[kind] * 1000) / 60

/**
 * Places come first, then all possible roads, then the closures, then the times. All random steps
 * draw from the same generator, so an extra draw or a changed order anywhere in this chain shifts
 * the values after it and gives another city.
 */
function makeCity() {
  const r = rand32(CITY.seed)
  const nodes = makeNodes(r)
  const open = closeStreets(makeEdges(nodes), nodes, r)
  // Ids are given after the closures, so an edge's id equals its index in edges. The `e` in the
  // neighbour lists depends on that.
  const edges = open.map((edge, id): Edge => {
    // A factor from 1 up to 1.2 for waiting at lights. It must not fall below 1: the estimate of
    // A* assumes that no street is quicker than its plain speed.
    const lights = 1 + 0.2 * r()
    // One gap of 66 pixels is 151.8 metres, which a street at 433 metres a minute covers in about
    // 0.35 minutes, or 21 seconds. The lights stretch that to at most about 25 seconds.
    return { ...edge, id, minutes: ((edge.len * CITY.mpp) / speedOf(edge.kind)) * lights }
  })
  // Taken before the lights slow anything down, so it bounds the real speed on all edges from
  // above. Here the boulevard sets it, at about 667 metres a minute.
  const vmax = Math.max(...edges.map(({ kind }) => speedOf(kind)))
  return { nodes, edges, adj: neighbours(nodes.length, edges), vmax }
}

/**
 * Builds the full grid of 27 * 14 = 378 places in id order. Places in the park are made too, so
 * that the index stays equal to the id and the random draws keep their order.
 */
function makeNodes(r: () => number): Node[] {
  const { cols, rows, gap, x0, y0, riverRow, park } = CITY
  return Array.from({ length: cols * rows }, (_, id) => {
    const [i, j] = [id % cols, Math.floor(id / cols)]
    // Shifts the place by up to 0.13 of a gap, about 8.6 pixels, to either side, so the grid looks
    // grown and neighbours still keep their order.
    const x = x0 + i * gap + (r() - 0.5) * gap * 0.26
    let y = y0 + j * gap + (r() - 0.5) * gap * 0.26
    // Both banks stay clear of the water.
    if (j === riverRow) y = Math.min(y, riverY(x) - 0.34 * gap)
    // The bank row stays 0.34 * 66, about 22 pixels, from the middle of the river. That is more
    // than half of the 34-pixel line that Terrain draws, so the dot lies on dry land.
    if (j === riverRow + 1) y = Math.max(y, riverY(x) + 0.34 * gap)
    // With the park at column 11, row 2 and a size of 3 by 2, columns 11 to 13 of rows 2 and 3
    // drop out: 6 places, which leaves 372 alive.
    const inPark = i >= park.col && i < park.col + park.cols && j >= park.row && j < park.row + park.rows
    return { id, i, j, x, y, alive: !inPark }
  })
}

/**
 * A street before the closures, when its id and its time are not known yet.
 */
type Road = Omit<Edge, "id" | "minutes">

/**
 * Joins each living place to its right and lower neighbour, so a grid street is made once, from
 * its left or upper end. The boulevard's diagonals come last.
 */
function makeEdges(nodes: Node[]): Road[] {
  const { cols, rows, riverRow, bridges, avenueRows, avenueCols, boulevard } = CITY
  const roads: Road[] = []
  const join = (a: number, b: number, kind: Kind) => {
    // A place in the park gets no streets at all, so searches cannot enter it and its time stays
    // infinite.
    if (!nodes[a].alive || !nodes[b].alive) return
    roads.push({ a, b, kind, len: Math.hypot(nodes[a].x - nodes[b].x, nodes[a].y - nodes[b].y) })
  }
  for (const { id, i, j } of nodes) {
    if (i < cols - 1) join(id, id + 1, avenueRows.includes(j) ? "avenue" : "street")
    // The last row has nothing below it; id + cols would point past the end of nodes.
    if (j === rows - 1) continue
    // Below riverRow the water is in the way, and the columns in bridges alone get across. The
    // avenue columns 5, 13 and 20 are not among them, so those avenues stop at the river.
    if (j !== riverRow) join(id, id + cols, avenueCols.includes(i) ? "avenue" : "street")
    else if (bridges.includes(i)) join(id, id + cols, "bridge")
  }
  const { col, row, toCol } = boulevard
  // Goes one column right and one row up at a time: five diagonals, from column 2, row 9 to column
  // 7, row 4. The start row must be at least toCol - col, or the row would become negative.
  for (let n = 0; n < toCol - col; n++) join(idOf(col + n, row - n), idOf(col + n + 1, row - n - 1), "boulevard")
  return roads
}

/** Dead ends and road works: some streets go, as long as every place can still be reached. */
function closeStreets(roads: Road[], nodes: Node[], r: () => number): Road[] {
  // The closures add up: each test below runs on the city as it is after the closures before it.
  // Testing against the full list could let two closures together cut a place off.
  let open = roads
  for (const road of roads) {
    // Avenues, bridges and the boulevard are left alone and take no random number, because the
    // kind is checked first. Swapping the two tests would change the city. About 9 in 100 streets
    // go on to the test below.
    if (road.kind !== "street" || r() >= 0.09) continue
    const without = open.filter(one => one !== road)
    // A street that is the last link to some place stays open, even though it was picked.
    if (isConnected(without, nodes)) open = without
  }
  return open
}

/**
 * Walks from place 0, the north-west corner, and asks whether all living places were reached.
 * Place 0 must be alive for this to work, so the park must not cover that corner.
 */
function isConnected(roads: Road[], nodes: Node[]): boolean {
  const adj = neighbours(nodes.length, roads)
  const seen = new Set([0])
  // A Set hands out members that are added while it is being looped over, so this one line is the
  // whole walk. A place that is already in the set is not added again, and so the loop ends.
  for (const id of seen) for (const { to } of adj[id]) seen.add(to)
  return nodes.every(({ id, alive }) => !alive || seen.has(id))
}

/**
 * Turns a list of streets into a list of neighbours per place. A place without streets gets an
 * empty list, so adj[id] can be read for all ids below count.
 */
function neighbours(count: number, edges: readonly { a: number; b: number }[]) {
  const adj = Array.from({ length: count }, (): { to: number; e: number }[] => [])
  // Here e is the position in the list that was passed in. In isConnected it counts in a trial
  // list, so it matches the final edge ids in makeCity alone.
  for (const [e, { a, b }] of edges.entries()) {
    adj[a].push({ to: b, e })
    adj[b].push({ to: a, e })
  }
  return adj
}

// Searches. A frame never searches: it shows a finished run after its first k steps.

/** Of equal keys, the one that came first leaves first. */
function heap() {
  // A binary heap in one array: the parent of the entry at `at` is (at - 1) >> 1, its children are
  // 2 * at + 1 and 2 * at + 2. v is the place, k the key and s the number of the push.
  const all: { v: number; k: number; s: number }[] = []
  let pushed = 0
  // Compares two positions by key, then by push number. Without the second test the order among
  // equal keys would hang on the shape of the heap.
  const before = (a: number, b: number) => all[a].k < all[b].k || (all[a].k === all[b].k && all[a].s < all[b].s)
  const swap = (a: number, b: number) => {
    ;[all[a], all[b]] = [all[b], all[a]]
    // Returns the new position of the moved entry, so the loops can go on from there.
    return b
  }
  return {
    get size() {
      return all.length
    },
    push(v: number, k: number) {
      // The new entry starts at the end and rises while it comes before its parent. At position 0
      // there is no parent, and `at &&` stops the loop.
      let at = all.push({ v, k, s: pushed++ }) - 1
      while (at && before(at, (at - 1) >> 1)) at = swap(at, (at - 1) >> 1)
    },
    pop() {
      // With one entry there is nothing to reorder, and an empty heap gives undefined.
      if (all.length < 2) return all.pop()
      const top = all[0]
      all[0] = all.pop()!
      // The last entry has taken the top place. It sinks by swapping with the earlier of its
      // children until neither comes before it.
      for (let at = 0; ; ) {
        let first = at
        for (const child of [2 * at + 1, 2 * at + 2]) if (child < all.length && before(child, first)) first = child
        if (first === at) return top
        at = swap(at, first)
      }
    },
  }
}

/** A better time for a place, found after `step` places were settled. */
type Update = { step: number; v: number; g: number; from: number; e: number }
/**
 * Derived from what search returns, so a new field there reaches the layers without a second
 * declaration.
 */
type Run = ReturnType<typeof search>
/**
 * weight replaces the minutes of an edge, by its index. With astar it must not go below the
 * straight distance at top speed, or the estimate becomes too high.
 */
type Options = { astar?: boolean; weight?: (e: number) => number; stopAtTarget?: boolean }

/** Dijkstra's algorithm, or A*, with a record of every step. */
function search({ nodes, edges, adj, vmax }: Graph, s: number, t: number, options: Options = {}) {
  const { astar = false, weight = (e: number) => edges[e].minutes, stopAtTarget = true } = options
  // The least time that could be left: the straight line to the target at top speed. No route can
  // beat it, since roads are no shorter than the line and lights only slow them. For Dijkstra it
  // is 0, so the queue sorts by the time so far.
  const guess = (v: number) =>
    astar ? (Math.hypot(nodes[v].x - nodes[t].x, nodes[v].y - nodes[t].y) * CITY.mpp) / vmax : 0
  const each = <T,>(value: T) => nodes.map(() => value)
  // The working tables, one slot per place: best time so far, previous place, edge used, and
  // position in the settling order. The value -1 means none or not yet.
  const [g, prev, prevEdge, popAt] = [each(Number.POSITIVE_INFINITY), each(-1), each(-1), each(-1)]
  const order: number[] = []
  const updates: Update[] = []
  const queue = heap()
  // Records a better way to v and queues it again. The older entry stays in the queue, because the
  // heap cannot change a key; the main loop drops it later.
  const improve = (v: number, time: number, from: number, e: number) => {
    ;[g[v], prev[v], prevEdge[v]] = [time, from, e]
    // order.length counts the places settled so far, including the one whose streets are being
    // tried. So the steps never decrease along the list, and stateAt can stop at the first one
    // that is too late.
    updates.push({ step: order.length, v, g: time, from, e })
    queue.push(v, time + guess(v))
  }

  // The start enters at step 0, with no previous place and no edge. The walk back along prev ends
  // at that -1.
  improve(s, 0, -1, -1)
  while (queue.size) {
    const u = queue.pop()!.v
    // An outdated entry: the place was settled earlier, through a better one.
    if (popAt[u] >= 0) continue
    popAt[u] = order.length
    order.push(u)
    // The target is settled at this moment, so its time is final. Stopping when it is first seen
    // would be too early, as a quicker way could still be waiting in the queue.
    if (u === t && stopAtTarget) break
    for (const { to, e } of adj[u]) {
      const time = g[u] + weight(e)
      // Settled places are not opened again. That fits the estimate used here, which drops along a
      // street by no more than the street's time. The small margin keeps rounding noise from
      // counting as an improvement.
      if (popAt[to] < 0 && time < g[to] - 1e-12) improve(to, time, u, e)
    }
  }

  const path: number[] = []
  // Follows prev from the target back to the start. When the target was not reached, the path
  // stays empty.
  if (popAt[t] >= 0) for (let v = t; v >= 0; v = prev[v]) path.unshift(v)
  // One entry fewer than path: each edge is stored with the place it leads to, and the start has
  // none.
  const pathEdges = path.slice(1).map(v => prevEdge[v])
  // settled counts the start and, when it was reached, the target. minutes is infinite when there
  // is no way to the target.
  return { s, t, order, updates, popAt, g, prev, prevEdge, path, pathEdges, settled: order.length, minutes: g[t] }
}

/** What the search knew after k places: how many are settled, and which are waiting at what time. */
function stateAt({ updates, popAt, settled }: Run, k: number): { done: number; frontier: Update[] } {
  // k may be fractional or out of range, since the scenes derive it from the clock.
  const done = clamp(Math.floor(k), 0, settled)
  const latest = new Map<number, Update>()
  for (const update of updates) {
    // Works because updates are in order of step. With done = 3, the improvements made while the
    // third place was being settled have step 3 and still count.
    if (update.step > done) break
    latest.set(update.v, update)
  }
  // A place waits if it is not settled in the run at all, or is settled later than the moment
  // shown. popAt counts from 0, so after 3 places those at 0, 1 and 2 are done and the one at 3
  // still waits.
  return { done, frontier: [...latest.values()].filter(({ v }) => popAt[v] < 0 || popAt[v] >= done) }
}

const CITYG = /* @__PURE__ */ makeCity()
/**
 * Takes an id of the film's city; the towns of the continent have their own list.
 */
const P = (v: number) => CITYG.nodes[v]

/**
 * Searches and routes in this module share these two ends, so moving one changes the times and
 * counts on the closing card too. Both must lie outside the park.
 */
const SID = /* @__PURE__ */ idOf(8, 7)
const TID = /* @__PURE__ */ idOf(21, 3)

/**
 * Runs once, when the module loads, and frames read the result. The pure marks let a bundler drop
 * the call where nothing uses it.
 */
const DIJ = /* @__PURE__ */ search(CITYG, SID, TID)
/**
 * Its time matches the one of DIJ, because the estimate never exceeds what is really left. What
 * differs is how many places are settled on the way.
 */
const AST = /* @__PURE__ */ search(CITYG, SID, TID, { astar: true })

// The stage and its colours

const W = 1920
const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
const SMALL = 32

const CYAN = "#45d8ff"
const AMBER = "#ffb547"
const GREEN = "#5cf29a"
const MONO = 'Menlo, "SF Mono", Consolas, "DejaVu Sans Mono", monospace'

/** The dark ground of everything that is written over the map. */
const PLATE = "rgba(6,10,20,.84)"

type Pal = { bg: string; text: string; gold: string; muted: string }

/** The colours of the algorithms are fixed; the rest follows the work's palette. */
const palette = ({ theme }: SceneInput): Pal => ({
  bg: theme.background || "#060a14",
  text: theme.text || "#eef3ff",
  gold: theme.accent || "#ffd75e",
  muted: theme.muted || "#8d9abb",
})

// Time and text

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and settles gently, clamped at both ends.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp p: values beyond 0 to 1 run past a or b, so callers clamp where that matters.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
const glide = (t: number, from: number, seconds: number) => easeInOut((t - from) / seconds)
/** Fades in from a and out from b. */
const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  // Length of the scene in seconds, the unit of all the timing below.
  const dur = props.durationInFrames / props.fps
  return {
    t: props.frame / props.fps,
    dur,
    /** The moment of the phrase that a param holds. */
    at(key: string, fallback: number) {
      const phrase = txt(props, key)
      return (phrase ? s.cue(phrase) : undefined) ?? fallback
    },
    start: (i: number, fallback: number) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
  }
}

/**
 * Loosens the type of meta.params, so that a key that is only known as a string can be looked up.
 */
type Params = Record<string, { default?: unknown } | undefined>
const defaultOf = (key: string) => (meta.params as Params)[key]?.default

/**
 * A string param wins, even an empty one. Anything else, such as a param that is not set, falls
 * back to the default in meta, and an unknown key gives no text.
 */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  // Unlike a text, an empty list counts as not set and gives way to the default.
  const filled = [params[key], defaultOf(key)].find(value => Array.isArray(value) && value.length)
  return ((filled ?? []) as unknown[]).map(String)
}

/** Fills the places named in braces. */
const fmt = (template: string, values: Record<string, string | number>) =>
  template.replace(/\{(\w+)\}/g, (_, name) => String(values[name] ?? ""))

function mmss(minutes: number): string {
  if (!Number.isFinite(minutes)) return "∞"
  // Rounds to whole seconds before splitting. 1.995 minutes is 119.7 seconds, rounds to 120 and
  // shows 2:00; rounding the rest alone would show 1:60.
  const seconds = Math.round(minutes * 60)
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`
}

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type RootProps = { scene: SceneInput; in?: number; out?: number; vignette?: number; children: ReactNode }

/** The root of every scene: one stage of 1920 × 1080, scaled into the frame. */
function Root({ scene, in: inS = 0.15, out = 0.2, vignette = 0.5, children }: RootProps) {
  const { frame, durationInFrames, fps, width, height, fonts } = scene
  // The smaller of the two ramps, so in a very short scene the fades overlap without a jump.
  const edge = Math.min(sm(frame / fps / inS), sm((durationInFrames - frame) / fps / out))
  // At a cut the picture gets darker, but never black: the film would flash.
  const opacity = 0.5 + 0.5 * edge
  // Fits the whole stage into the frame and centres it. In a frame of 1080 × 1920, k is 0.5625:
  // the stage becomes 1080 × 607.5 and starts 656.25 pixels down. The background fills the strips
  // that remain.
  const k = Math.min(width / W, height / H)
  const place = `translate(${(width - W * k) / 2}px, ${(height - H * k) / 2}px) scale(${k})`
  const corners = `radial-gradient(ellipse at 50% 50%, transparent 50%, rgba(0,0,0,${vignette}) 100%)`
  return (
    <div style={{ position: "absolute", inset: 0, background: palette(scene).bg, opacity, fontFamily: fonts.text }}>
      <div style={{ ...FILL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>
        {children}
        {vignette > 0 && <div style={{ ...FILL, background: corners }} />}
      </div>
    </div>
  )
}

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, ...style }}>
      {children}
    </svg>
  )
}

type CanvasProps = { frame: number; draw: (ctx: CanvasRenderingContext2D) => void }

function Canvas({ frame, draw }: CanvasProps) {
  // The bitmap keeps the size of the stage, so drawing code can use stage pixels whatever the
  // frame measures; Root scales the result.
  return <canvas ref={useCanvas(frame, draw)} width={W} height={H} style={FILL} />
}

function Terrain({ opacity = 1, park = true }: { opacity?: number; park?: boolean }) {
  const { x0, y0, gap } = CITY
  // 117 points, 20 pixels apart, from x = -200 to 2120. The river thus runs past both edges of the
  // stage and its round ends stay out of sight.
  const river = Array.from({ length: 117 }, (_, i) => `${20 * i - 200},${riverY(20 * i - 200).toFixed(1)}`).join(" ")
  const line = { points: river, fill: "none", strokeLinecap: "round" } as const
  // Half a gap and a little more beyond the first park place, so the green reaches towards the
  // streets around it.
  const [x, y] = [x0 + (CITY.park.col - 0.55) * gap, y0 + (CITY.park.row - 0.55) * gap]
  return (
    <g opacity={opacity}>
      {park && <rect x={x} y={y} width={3.1 * gap} height={2.1 * gap} rx={18} fill="#0d2a24" />}
      <polyline {...line} stroke="#0c2442" strokeWidth={34} />
      <polyline {...line} stroke="#123056" strokeWidth={4} strokeDasharray="2 14" opacity={0.8} />
    </g>
  )
}

/** Thin lines are lighter than wide roads. */
function roadColor(fast: boolean, mapness: number): string {
  // As a graph, mapness 0, the base colours are raised by 1.6 or 1.5; as a map they are used as
  // they are. A fast road at mapness 0 becomes rgb(98,136,218).
  const light = mix(fast ? 1.6 : 1.5, 1, mapness)
  return `rgb(${(fast ? [61, 85, 136] : [42, 58, 94]).map(v => Math.round(v * light))})`
}

type RoadsProps = { mapness?: number; nodes?: number; dim?: number; lit?: boolean; width?: number }

/** The city as a map (mapness 1: wide roads) or as a graph (0: lines and dots). */
function Roads({ mapness = 0, nodes = 1, dim = 1, lit = false, width = 1 }: RoadsProps) {
  return (
    <g strokeLinecap="round">
      {CITYG.edges.map(({ id, a, b, kind }) => {
        const fast = kind !== "street"
        const color = fast && lit ? "#4f8ad8" : roadColor(fast, mapness)
        const thick = fast ? mix(3.4, 20, mapness) : mix(2.4, 12, mapness)
        return <Line key={id} a={P(a)} b={P(b)} stroke={color} strokeWidth={thick * width} opacity={dim} />
      })}
      {nodes > 0 &&
        CITYG.nodes.map(({ id, i, j, x, y, alive }) => {
          // They come in a wave from the north-west.
          const q = clamp(nodes * 1.4 - ((i + j) / 40) * 0.4)
          // The delay of the wave grows with i + j. The far corner has 26 + 13 = 39, so at nodes =
          // 1 its share is 1.4 - 0.39 = 1.01, and by then all dots have their full size.
          const dot = { r: mix(5.2, 11, mapness) * out3(q), fill: mapness > 0.5 ? "#c4d6ff" : "#7f90b8", opacity: dim }
          // Park places have no streets and would float as loose dots, so they are skipped.
          return alive && q > 0 && <circle key={id} cx={x} cy={y} {...dot} />
        })}
    </g>
  )
}

type Spot = { x: number; y: number }
type LineProps = { a: Spot; b: Spot; p?: number; stroke: string; strokeWidth: number; opacity?: number }

/** A straight line, drawn for a share of its length. */
const Line = ({ a, b, p = 1, ...look }: LineProps) => (
  <line x1={a.x} y1={a.y} x2={mix(a.x, b.x, p)} y2={mix(a.y, b.y, p)} {...look} />
)

/** From cyan near the start to violet at `most` minutes. */
function waveColor(minutes: number, most: number): string {
  // Reaches full violet at `most` and stays there, so longer times look alike. With the longest
  // time of a run as `most`, the whole range of colour is used.
  const p = clamp(minutes / most)
  return `rgb(${Math.round(mix(69, 143, p))},${Math.round(mix(216, 123, p))},255)`
}

type SearchProps = {
  run: Run
  /** How many places are settled; what is between whole numbers moves the youngest. */
  k: number
  color?: string
  /** Shows the times of the youngest and of the waiting places. */
  labels?: number
  flow?: number
  ring?: number
  /** The camera's zoom: lines stay thin under it. */
  scale?: number
  most?: number
}

/** A search after its first k steps: it runs out of every settled place like water, along all streets. */
function SearchLayer(props: SearchProps) {
  // With color set the whole search has one colour; without it, each place is coloured by its time
  // from the start.
  const { run, k, color, labels = 0, flow = 3, ring = 7, scale = 1, most = 6 } = props
  const { done, frontier } = stateAt(run, k)
  const settled = run.order.slice(0, done).map((v, idx) => {
    // The age is measured in steps, not seconds. The youngest place is always between 1 and 2
    // steps old while k is inside the run, and the fraction of k moves its lines smoothly between
    // two steps.
    return { v, idx, age: k - idx, c: color ?? waveColor(run.g[v], most) }
  })
  // Before the first step, the start itself is on the waiting list; hiding it leaves the map empty
  // until the search begins.
  const waiting = done ? frontier : []
  // Lines are divided by the full zoom and keep their width on screen. Dots are divided by the
  // root: at a zoom of 4 they look twice as large, not four times.
  const root = Math.sqrt(scale)
  const type = { fontFamily: MONO, fontWeight: 700, fontSize: 26 / scale, textAnchor: "middle" } as const
  return (
    <g strokeLinecap="round">
      {settled.map(({ v, idx, age, c }) => (
        <g key={v} stroke={c}>
          {CITYG.adj[v].map(({ to, e }) => {
            // A street to a place settled earlier was already drawn from that side, so it is not
            // drawn twice. The way back to the previous place gets its stronger line below.
            if (run.popAt[to] >= 0 && run.popAt[to] < idx) return null
            return (
              <Line
                key={e}
                a={P(v)}
                b={P(to)}
                p={clamp(age / flow)}
                stroke={c}
                strokeWidth={2.6 / scale}
                opacity={0.5}
              />
            )
          })}
          {run.prev[v] >= 0 && <Line a={P(run.prev[v])} b={P(v)} stroke={c} strokeWidth={3.4 / scale} opacity={0.85} />}
        </g>
      ))}
      {settled.map(({ v, age, c }) => {
        // A ring widens and fades over `ring` steps after a place is settled, and is then no
        // longer drawn.
        const q = age / ring
        const look = { fill: "none", stroke: c, strokeWidth: 2.2 / scale, opacity: 0.9 * (1 - q) }
        return q < 1 && <circle key={v} cx={P(v).x} cy={P(v).y} r={(7 + 30 * out3(q)) / root} {...look} />
      })}
      {settled.map(({ v, c }) => (
        <circle key={v} cx={P(v).x} cy={P(v).y} r={6.5 / root} fill={c} />
      ))}
      {waiting.map(({ v }) => (
        <g key={v}>
          <circle cx={P(v).x} cy={P(v).y} r={16 / root} fill={AMBER} opacity={0.16} />
          <circle cx={P(v).x} cy={P(v).y} r={8 / root} fill="none" stroke={AMBER} strokeWidth={3 / scale} />
        </g>
      ))}
      {labels > 0 && (
        <g opacity={labels} {...type}>
          {settled.slice(-3).map(({ v, age }) => (
            <text key={v} x={P(v).x} y={P(v).y - 14 / scale} fill="#f4f8ff" opacity={1 - sm((age - 1.4) / 1)}>
              {mmss(run.g[v])}
            </text>
          ))}
          {waiting.map(({ v, g }) => (
            <text key={v} x={P(v).x} y={P(v).y - 15 / scale} fill={AMBER}>
              {mmss(g)}
            </text>
          ))}
        </g>
      )}
    </g>
  )
}

type RouteProps = { path: number[]; p?: number; color: string; width?: number; dashed?: boolean; opacity?: number }

/** A route, drawn from its first place for a share of its length. */
function RoutePath({ path, p = 1, color, width = 7, dashed = false, opacity = 1 }: RouteProps) {
  // A search that did not reach its target has an empty path, and firstPart needs at least one
  // point.
  if (!path.length || p <= 0) return null
  const points = firstPart(path.map(P), clamp(p))
  const look = { points, fill: "none", stroke: color, strokeLinecap: "round", strokeLinejoin: "round" } as const
  return (
    <g opacity={opacity}>
      {!dashed && <polyline {...look} strokeWidth={3.2 * width} opacity={0.18} />}
      <polyline {...look} strokeWidth={width} strokeDasharray={dashed ? `${2 * width} ${2 * width}` : undefined} />
    </g>
  )
}

/**
 * Measures the share along the line, not by the number of points, so the tip moves evenly over
 * short and long streets. With lengths 10 and 20 and p = 0.5, 15 are to be drawn: the first street
 * whole, then 5 / 20 of the second.
 */
function firstPart(points: Spot[], p: number): string {
  const lengths = points.slice(1).map(({ x, y }, i) => Math.hypot(x - points[i].x, y - points[i].y))
  let left = p * lengths.reduce((sum, length) => sum + length, 0)
  // The first point is always there, and each street adds its end or the point where the line
  // stops.
  const drawn = [points[0]]
  for (const [i, length] of lengths.entries()) {
    const share = Math.min(1, left / length)
    drawn.push({ x: mix(points[i].x, points[i + 1].x, share), y: mix(points[i].y, points[i + 1].y, share) })
    // The tip lies on this street, so the rest of the route is left out.
    if (left <= length) break
    left -= length
  }
  return drawn.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`).join(" ")
}

type PinProps = { v: number; kind: "you" | "home"; gold: string; scale?: number; t?: number; label?: string }

/**
 * Drawn around its own origin and then moved to the place. Dividing by the scale keeps it the same
 * size under a camera zoom; a scale below 1 makes it larger.
 */
function Pin({ v, kind, gold, scale = 1, t = 0, label }: PinProps) {
  const home = kind === "home"
  // Swings between 0 and 1 about every 1.6 seconds. It moves the halo of the start alone, so the
  // pin of home needs no clock.
  const pulse = 0.5 + 0.5 * Math.sin(4 * t)
  return (
    <g transform={`translate(${P(v).x} ${P(v).y}) scale(${1 / scale})`}>
      <circle r={home ? 30 : 26 + 8 * pulse} fill={home ? gold : GREEN} opacity={0.18} />
      {home ? (
        <g strokeLinejoin="round">
          <path d="M-14,14V2H-20L0,-16L20,2H14V14Z" fill={gold} stroke="#1a1405" strokeWidth={3} />
          <rect x={-4} y={4} width={8} height={10} fill="#1a1405" />
        </g>
      ) : (
        <circle r={13} fill={GREEN} stroke="#08130c" strokeWidth={4} />
      )}
      {label && (
        <text
          y={-32}
          textAnchor="middle"
          fontSize={30}
          fontWeight={800}
          fill={home ? gold : GREEN}
          stroke="#060a14"
          strokeWidth={6}
          paintOrder="stroke"
        >
          {label}
        </text>
      )}
    </g>
  )
}

type BoxProps = { style: CSSProperties; color: string; opacity: number; children: ReactNode }

/** A dark plate over the map. */
function Box({ style, color, opacity, children }: BoxProps) {
  // Leaves the tree altogether while invisible, so callers can pass their fade as it is.
  if (opacity <= 0) return null
  // Above the vignette, which would darken what is written in the corners.
  const place: CSSProperties = { position: "absolute", zIndex: 1, boxSizing: "border-box" }
  // The color must be a six-digit hex value, because two digits of transparency are appended to it
  // for the border.
  const look: CSSProperties = {
    background: PLATE,
    border: `2px solid ${color}66`,
    borderRadius: 18,
    padding: "18px 24px",
  }
  // The caller's style comes last, so it can replace parts of the look, as the closing card does
  // with the width and colour of the border.
  return <div style={{ ...place, ...look, opacity, ...style }}>{children}</div>
}

type CardProps = { x: number; y: number; w: number; color: string; opacity?: number; align?: "left" | "center" }
type CardText = { title?: string; value?: string; note?: string; big?: number }

/**
 * Title, value and note are optional, and a part without text takes up no line.
 */
function Card({ x, y, w, color, opacity = 1, align, title, value, note, big = 64 }: CardProps & CardText) {
  const small: CSSProperties = { fontSize: SMALL, lineHeight: 1.3 }
  return (
    <Box style={{ left: x, top: y, width: w, textAlign: align }} color={color} opacity={opacity}>
      {title && <div style={{ ...small, color, fontWeight: 800 }}>{title}</div>}
      {value && (
        <div style={{ fontFamily: MONO, fontSize: big, fontWeight: 800, lineHeight: 1.15, color: "#f4f8ff" }}>
          {value}
        </div>
      )}
      {note && <div style={{ ...small, color: "rgba(205,216,240,.9)" }}>{note}</div>}
    </Box>
  )
}
// end of kit

export default function RouteScale(props: SceneInput) {
  // Any other mode, or none, shows the continent.
  if (props.params.mode === "title") return <Title {...props} />
  if (props.params.mode === "credit") return <Credit {...props} />
  return <Scale {...props} />
}

// The title: a search that floods the whole city

const FLOOD = /* @__PURE__ */ search(CITYG, SID, TID, { stopAtTarget: false })
/**
 * Park places are never reached and stay at infinity. Without the filter the maximum would be
 * infinite, and with it the clock of the title.
 */
const FARTHEST = /* @__PURE__ */ Math.max(.../* @__PURE__ */ FLOOD.g.filter(Number.isFinite))

function Title(props: SceneInput) {
  // This scene listens for no spoken word; its timing depends on its length alone.
  const { t, dur } = cues(props)
  const { gold, text, muted } = palette(props)
  // The clock of the flood, in minutes of driving. It starts 0.3 seconds ahead, so the first
  // picture already shows some streets, and covers the city after three quarters of the scene. In
  // a scene of 4 seconds it opens at 0.1 ** 1.3, about 5 % of the way, and is full at 2.7 seconds.
  const clock = FARTHEST * clamp((t + 0.3) / (0.75 * dur)) ** 1.3
  const line = (key: string, size: number, color: string, from: number) => {
    const p = sm((t - from) / 0.5)
    const style = { fontSize: size, color, opacity: p, transform: `translateY(${24 * (1 - p)}px)` }
    return <div style={{ ...style, fontWeight: 800, lineHeight: 1.2 }}>{txt(props, key)}</div>
  }
  return (
    <Root scene={props} in={0.05} out={0.25} vignette={0}>
      <Svg>
        <Terrain opacity={0.35} park={false} />
        <g strokeLinecap="round" opacity={0.85}>
          {CITYG.edges.map(({ id, a, b, kind, minutes }) => {
            // Puts the end that is reached first in front, so that the line grows away from the
            // start.
            const [u, v] = FLOOD.g[a] <= FLOOD.g[b] ? [a, b] : [b, a]
            // The share of this street that has been driven so far. It is 0 until its first end is
            // reached, and then fills in the street's own minutes.
            const p = clamp((clock - FLOOD.g[u]) / minutes)
            const color = waveColor(FLOOD.g[u], FARTHEST)
            return (
              p > 0 && (
                <Line key={id} a={P(u)} b={P(v)} p={p} stroke={color} strokeWidth={kind === "street" ? 2 : 3.5} />
              )
            )
          })}
        </g>
        {CITYG.nodes.map(({ id, x, y }) => {
          const color = waveColor(FLOOD.g[id], FARTHEST)
          // For places in the park the time is infinite, so they never pass this test.
          return FLOOD.g[id] <= clock && <circle key={id} cx={x} cy={y} r={4} fill={color} opacity={0.8} />
        })}
      </Svg>
      <div style={{ ...FILL, background: SHADE }} />
      <div style={{ ...FILL, top: 330, textAlign: "center", whiteSpace: "nowrap" }}>
        {line("title1", 96, text, 0.05)}
        {line("title2", 108, gold, 0.4)}
        <div style={{ marginTop: 24, fontSize: 38, color: muted, opacity: sm((t - 1.1) / 0.5) }}>
          {txt(props, "subtitle")}
        </div>
      </div>
    </Root>
  )
}

/**
 * Read when Title renders, after the module has run, which is why it can stand below. CONT runs
 * while the module loads, and its constants have to stand above it.
 */
const SHADE = "radial-gradient(ellipse at 50% 46%, rgba(6,10,20,.86) 25%, rgba(6,10,20,.2) 70%)"

// The continent

type Place = { x: number; y: number; n: number; side: number }
/**
 * i and j are indices into the list of cities. Level 1 is a highway; 2 and 3 are shortcuts, and
 * the level also sets the height of the curve.
 */
type Arc = { i: number; j: number; level: number }

/**
 * Middle of the land, in the same units as the pixels of the city. The film's city lies at the
 * middle of the stage, so the camera has to pan while it pulls back.
 */
const CENTER = { x: 2600, y: 300 }
/**
 * At this zoom the stage shows 1920 / 0.056, about 34,300 units across and 19,300 down. That
 * covers the field of 32,000 by 18,000 in which placeCities looks for room.
 */
const FAR_ZOOM = 0.056
const CONT = /* @__PURE__ */ makeContinent()

function apart(a: Spot, b: Spot): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}

/**
 * An ellipse with a wavy rim: the distance is scaled to the half axes 15500 and 8200, and the
 * limit varies with the angle, within 0.65 and 1.15.
 */
function isLand(x: number, y: number): boolean {
  const [u, v] = [(x - CENTER.x) / 15500, (y - CENTER.y) / 8200]
  const a = Math.atan2(v, u)
  return Math.hypot(u, v) < 0.9 + 0.16 * Math.sin(3 * a + 1) + 0.09 * Math.sin(5 * a + 2)
}

function makeContinent() {
  // A generator of its own, so changes to the continent leave the city as it is. The cities, their
  // streets and the towns draw from it in this order.
  const r = rand32(1959)
  const cities = placeCities(r)
  const { dots, lines } = buildCities(cities, r)
  const highways = joinCities(cities)
  const towns = highways.flatMap(({ i, j }) => {
    const [a, b] = [cities[i], cities[j]]
    const length = apart(a, b)
    // A town about every 260 units along the straight line, moved by up to 60 to either side. A
    // highway of 2600 gets ten, at shares 0 to 0.9; its far end gets none.
    return Array.from({ length: Math.ceil(length / 260) }, (_, n): Spot => {
      const p = (260 * n) / length
      return { x: mix(a.x, b.x, p) + (r() - 0.5) * 120, y: mix(a.y, b.y, p) + (r() - 0.5) * 120 }
    })
  })
  return { cities, dots, lines, towns, highways, ...makeLevels(cities) }
}

/** The film's own city comes first. */
function placeCities(r: () => number): Place[] {
  const cities: Place[] = [{ x: W / 2, y: H / 2, n: 0, side: 0 }]
  // Throws points at random and keeps those that fit. The limit on tries ends the loop if no more
  // room is found, so there may be fewer than 42 cities.
  for (let tries = 0; cities.length < 42 && tries < 4000; tries++) {
    const x = CENTER.x + (2 * r() - 1) * 16000
    const y = CENTER.y + (2 * r() - 1) * 9000
    // Centres stay 2300 apart. The widest disc, 27 slots of 66, reaches about 950 from its centre,
    // so two cities do not grow into each other.
    if (!isLand(x, y) || cities.some(city => apart(city, { x, y }) < 2300)) continue
    // Multiplying two random numbers favours small values, so there are many small cities and few
    // large ones, from 30 to 679. side is the grid that has room for n, for example 6 for 30.
    const n = Math.floor(30 + r() * r() * 650)
    cities.push({ x, y, n, side: Math.ceil(Math.sqrt(n)) })
  }
  return cities
}

/** Ragged discs of streets. */
function buildCities(cities: Place[], r: () => number): { dots: Spot[]; lines: [Spot, Spot][] } {
  const dots: Spot[] = []
  const lines: [Spot, Spot][] = []
  // Skips the film's own city, whose streets Scale draws from CITYG.
  for (const { x, y, side } of cities.slice(1)) {
    const slots = Array.from({ length: side * side }, (_, at): Spot | undefined => {
      const [i, j] = [at % side, Math.floor(at / side)]
      const fromCentre = Math.hypot(i - side / 2 + 0.5, j - side / 2 + 0.5)
      // The limit is drawn anew for each slot, between 0.75 and 1.05 of the radius, which frays
      // the rim. Empty slots stay in the array as undefined, so the index still gives column and
      // row.
      if (fromCentre > (side / 2) * (0.75 + 0.3 * r())) return undefined
      return { x: x - 33 * side + 66 * i + (r() - 0.5) * 22, y: y - 33 * side + 66 * j + (r() - 0.5) * 22 }
    })
    for (const [at, dot] of slots.entries()) {
      if (!dot) continue
      dots.push(dot)
      // At the end of a row there is no right neighbour. With side 6, slot 5 gives (5 + 1) % 6 =
      // 0; without this test it would be joined to slot 6, at the far left of the next row. Below
      // the last row the lookup gives undefined.
      const right = (at + 1) % side ? slots[at + 1] : undefined
      for (const next of [right, slots[at + side]]) if (next) lines.push([dot, next])
    }
  }
  return { dots, lines }
}

/** Every city has a highway to the two nearest. */
function joinCities(cities: Place[]): Arc[] {
  const highways: Arc[] = []
  for (const [i, city] of cities.entries()) {
    const others = cities.map((_, j) => j).filter(j => j !== i)
    for (const j of others.sort((a, b) => apart(city, cities[a]) - apart(city, cities[b])).slice(0, 2)) {
      // Two cities may each be the other's nearest. The pair is kept once, or the line would be
      // drawn twice. A city can end up with more than two highways when others choose it.
      if (!highways.some(one => one.i === j && one.j === i)) highways.push({ i, j, level: 1 })
    }
  }
  return highways
}

/** Large cities become hubs of two higher levels; a query climbs to them and down again. */
function makeLevels(cities: Place[]): { shortcuts: Arc[]; climb: number[] } {
  // The film's city has n = 0 because it is drawn from elsewhere, so it gets a size of 300 here to
  // be ranked with the others.
  const size = (i: number) => (i ? cities[i].n : 300)
  const ranked = cities.map((_, i) => i).sort((a, b) => size(b) - size(a))
  // The four largest are also among the twelve, so a pair of them can have a curve at both levels,
  // at two heights.
  const [large, largest] = [ranked.slice(0, 12), ranked.slice(0, 4)]
  // j > i takes each pair once. Level 2 leaves out pairs 11000 or more apart, while level 3 joins
  // all its hubs: four of them give six curves.
  const pairs = (hubs: number[], level: number, reach: number) =>
    hubs.flatMap(i => hubs.filter(j => j > i && apart(cities[i], cities[j]) < reach).map((j): Arc => ({ i, j, level })))
  // A hub is nearest to itself, at distance 0, so asking for the hub of a hub returns that hub.
  const nearest = (i: number, hubs: number[]) =>
    hubs.reduce((best, hub) => (apart(cities[hub], cities[i]) < apart(cities[best], cities[i]) ? hub : best))
  // Leaves out small cities as ends of the query. City 1 is kept whatever its size, since the two
  // searches below start from it.
  const sized = cities.map((_, i) => i).filter(i => i === 1 || cities[i].n > 80)
  const west = sized.reduce((best, i) => (cities[i].x < cities[best].x ? i : best), 1)
  const east = sized.reduce((best, i) => (cities[i].x > cities[best].x ? i : best), 1)
  // Up from the western end to a hub of level 2 and one of level 3, across, and down in the same
  // way. If an end is itself a hub, the same city appears twice in a row, and the filter below
  // drops the repeat.
  const way = [west, nearest(west, large), nearest(west, largest), nearest(east, largest), nearest(east, large), east]
  return {
    shortcuts: [...pairs(large, 2, 11000), ...pairs(largest, 3, Number.POSITIVE_INFINITY)],
    climb: way.filter((city, at) => city !== way[at - 1]),
  }
}

type View = { x: number; y: number; z: number }

/** A shortcut's curve on the stage, drawn for a share of its length. */
function arcPath(a: Spot, b: Spot, level: number, p: number, { x: ox, y: oy, z }: View): Spot[] {
  // The pull point of a quadratic curve, above the middle of the line; y grows downwards, hence
  // the minus. The curve rises half as far as this point. At level 2 and a distance of 10000 the
  // point is 2800 up, the curve 1400, which is about 78 pixels at the widest view.
  const top = { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 - apart(a, b) * (0.12 + 0.08 * level) }
  // A full curve has 25 points and a partial one stops at a whole 24th. At p = 0 a single point is
  // left, which draws no line.
  return Array.from({ length: Math.floor(24 * p) + 1 }, (_, s) => {
    const u = s / 24
    const [wa, wt, wb] = [(1 - u) ** 2, 2 * u * (1 - u), u * u]
    const at = { x: wa * a.x + wt * top.x + wb * b.x, y: wa * a.y + wt * top.y + wb * b.y }
    // The same mapping as `place` in Scale, so the ends of a curve meet their cities at any zoom.
    return { x: (at.x - ox) * z + W / 2, y: (at.y - oy) * z + H / 2 }
  })
}

type Stroke = { color: string; width: number }

function Scale(props: SceneInput) {
  const { t, at, start } = cues(props)
  const { gold, text, muted } = palette(props)
  const zoomA = start(0, 0.2) - 0.1
  // The pull-back takes at least 3.2 seconds, even if its word comes early. With zoomA at 0.1 and
  // a word at 1 second, it ends at 3.3; with the word at 5, at 5.2.
  const zoomB = Math.max(zoomA + 3.2, at("millionsCue", 1) + 0.2)
  // From here on each moment falls back on the start of a sentence, and then on a fixed time after
  // the moment before it, so a narration without these words still keeps the order.
  const shortcutAt = at("shortcutCue", start(2, zoomB + 3))
  // The two cards on the left share one place. The first is gone 0.1 seconds before this moment,
  // and the second starts to appear right then.
  const chAt = at("chCue", start(3, shortcutAt + 2))
  const queryAt = at("queryCue", start(4, chAt + 2))
  const msAt = at("msCue", queryAt + 1.2)

  const p = glide(t, zoomA, zoomB - zoomA)
  // Shrinks by equal factors in equal shares of p, which the eye takes for an even speed: halfway,
  // z is the root of 0.056, about 0.24.
  const z = FAR_ZOOM ** p
  // The pan keeps pace with what is in view.
  const w = (1 / z - 1) / (1 / FAR_ZOOM - 1)
  // At that halfway point w is about 0.19: the pan has made a fifth of its way, and the city stays
  // in the picture while it is still large.
  const view: View = { x: mix(W / 2, CENTER.x, w), y: mix(H / 2, CENTER.y, w), z }
  // The three levels appear 0.55 seconds apart and take 0.8 seconds each, so they overlap. The
  // first brightens the highways, the others draw the curves.
  const levels = [1, 2, 3].map(level => sm((t - shortcutAt - 0.55 * (level - 1)) / 0.8))
  const climbed = clamp((t - queryAt + 0.1) / 1.4)
  const answered = sm((t - msAt) / 0.3)

  // Paints from back to front: streets, towns and highways, then the film's own city, its route,
  // the shortcuts and at last the query. Moving a block changes what covers what.
  const draw = (ctx: CanvasRenderingContext2D) => {
    const place = ({ x, y }: Spot): Spot => ({ x: (x - view.x) * z + W / 2, y: (y - view.y) * z + H / 2 })
    const strokes = (lines: Spot[][], { color, width }: Stroke) => {
      ctx.strokeStyle = color
      ctx.lineWidth = width
      ctx.beginPath()
      // Collects all lines in one path and strokes it once, so crossings within a group do not add
      // up in brightness. The first point of each line lifts the pen.
      for (const line of lines) for (const [i, { x, y }] of line.entries()) i ? ctx.lineTo(x, y) : ctx.moveTo(x, y)
      ctx.stroke()
    }
    const squares = (spots: Spot[], color: string, side: number) => {
      ctx.fillStyle = color
      for (const { x, y } of spots.map(place)) ctx.fillRect(x - side / 2, y - side / 2, side, side)
    }
    const { cities, dots, lines, towns, highways, shortcuts, climb } = CONT
    const straight = highways.map(({ i, j }) => [place(cities[i]), place(cities[j])])

    // Adds the light of overlapping groups, which makes dense cities glow from afar.
    ctx.globalCompositeOperation = "lighter"
    // Widths follow the zoom down to a lower limit. Far out, 1.4 * 0.056 would be less than a
    // tenth of a pixel, so 0.6 is used and the lower opacity keeps the streets faint.
    const streets = { color: `rgba(90,150,255,${Math.min(1, 0.08 + 0.5 * z)})`, width: Math.max(0.6, 1.4 * z) }
    strokes(
      lines.map(line => line.map(place)),
      streets,
    )
    squares(dots, "rgba(140,200,255,.75)", Math.max(1.6, 5 * z))
    squares(towns, "rgba(255,200,120,.45)", 2)
    strokes(straight, { color: `rgba(255,190,110,${0.18 + 0.2 * p + 0.3 * levels[0]})`, width: 1.6 + 1.2 * levels[0] })
    // The pixels of the city are also units of the continent, so at z = 1 it lies exactly where
    // the map scenes draw it.
    const own = CITYG.edges.map(({ a, b }) => [place(P(a)), place(P(b))])
    strokes(own, { color: "rgba(80,120,190,.9)", width: Math.max(0.8, 2 * z) })
    squares(
      CITYG.nodes.filter(({ alive }) => alive),
      "rgba(69,216,255,.95)",
      Math.max(1.8, 9 * z),
    )

    // Back to normal painting: added to the blue below, the gold of the route would drift towards
    // white.
    ctx.globalCompositeOperation = "source-over"
    ctx.lineJoin = "round"
    ctx.lineCap = "round"
    strokes([AST.path.map(v => place(P(v)))], { color: gold, width: Math.max(2.5, 8 * z) })
    const arc = ({ i, j, level }: Arc, share: number) => arcPath(cities[i], cities[j], level, share, view)
    const looks = [
      { color: "rgba(255,200,110,.45)", width: 2.2 },
      { color: "rgba(255,120,190,.7)", width: 3 },
    ]
    for (const one of shortcuts) {
      // levels counts from level 1 and looks from level 2, hence the two offsets. An arc of level
      // 1 has no entry in looks.
      const share = levels[one.level - 1]
      if (share > 0) strokes([arc(one, share)], looks[one.level - 2])
    }
    // The query comes last, so leaving early skips nothing else.
    if (climbed <= 0) return
    // The hops share the time equally and follow one another. With 5 hops and climbed at 0.5 the
    // product is 2.5: two hops are whole, the third is half drawn, the rest have not begun.
    const hops = climb
      .slice(1)
      .map((j, at) => arc({ i: climb[at], j, level: 2 }, clamp(climbed * (climb.length - 1) - at)))
    // The wide white line first and the gold one on top leave a white rim of 2 pixels on either
    // side.
    strokes(hops, { color: "#fff", width: 9 })
    strokes(hops, { color: gold, width: 5 })
    for (const [city, color] of [
      [climb[0], GREEN],
      [climb[climb.length - 1], gold],
    ] as const) {
      // Green marks where the query starts and gold where it ends, as with the pins on the city
      // map.
      const { x, y } = place(cities[city])
      ctx.fillStyle = color
      ctx.beginPath()
      ctx.arc(x, y, 13, 0, 2 * Math.PI)
      ctx.fill()
    }
  }

  return (
    <Root scene={props} out={0.25} vignette={0.6}>
      <Canvas frame={props.frame} draw={draw} />
      <Card
        x={110}
        y={80}
        w={600}
        color={CYAN}
        big={60}
        value={txt(props, "nodes")}
        note={txt(props, "nodesNote")}
        opacity={sm((t - zoomB + 0.2) / 0.4) * (1 - sm((t - chAt + 0.4) / 0.3))}
      />
      <Card
        x={110}
        y={80}
        w={640}
        color={gold}
        title={txt(props, "shortcuts")}
        note={txt(props, "shortcutsNote")}
        opacity={sm((t - chAt + 0.1) / 0.4)}
      />
      <Box color={gold} opacity={answered} style={{ right: 110, top: 80, textAlign: "right" }}>
        <div style={{ fontFamily: MONO, fontSize: 76, fontWeight: 800, lineHeight: 1.1, color: gold }}>
          {txt(props, "query")}
        </div>
        <div style={{ fontSize: SMALL, color: text }}>{txt(props, "queryNote")}</div>
      </Box>
      <div
        style={{
          position: "absolute",
          right: 110,
          top: 812,
          fontSize: SMALL,
          color: muted,
          textShadow: "0 0 8px #060a14, 0 0 8px #060a14",
          opacity: 0.9 * p,
        }}
      >
        {txt(props, "schematic")}
      </div>
    </Root>
  )
}

// The closing card

const MINI = { scale: 0.47, left: W - 90 - 0.47 * W, top: 130 }

function Credit(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const { gold, text, muted } = palette(props)
  const codeAt = at("codeCue", start(1, 2))
  const ranAt = at("ranCue", start(2, codeAt + 1.5))
  // The search on the small map ends after 60 % of the scene, but takes at least 1 second. k stays
  // fractional so the lines grow smoothly.
  const k = DIJ.settled * clamp((t - 0.1) / Math.max(1, 0.6 * dur))
  // The frame of the code lights up from its word until shortly before the results appear, which
  // hands the attention on to them.
  const glow = win(t, codeAt - 0.1, ranAt - 0.2)
  const told = sm((t - ranAt) / 0.4)
  // Counted from the end of the scene: it starts 2.2 seconds before the end and is complete 0.5
  // seconds later, so the closing line has time to stand before the fade.
  const last = sm((t - dur + 2.2) / 0.5)
  // The keys are the names in braces that the stats text may use. Park places are left out of the
  // count, which gives 378 - 6 = 372, and closed streets are no longer in edges.
  const city = { nodes: CITYG.nodes.filter(({ alive }) => alive).length, edges: CITYG.edges.length, seed: CITY.seed }
  // Counts and time come from the finished runs, so the card stays true if the city or the two
  // ends change.
  const runs = { d: DIJ.settled, a: AST.settled, t: mmss(AST.minutes) }
  return (
    <Root scene={props} in={0.2} out={0.4} vignette={0.35}>
      <Svg>
        <g transform={`translate(${MINI.left} ${MINI.top}) scale(${MINI.scale})`}>
          <clipPath id="mini">
            <rect width={W} height={H} rx={34} />
          </clipPath>
          <rect
            width={W}
            height={H}
            rx={34}
            fill="rgba(10,16,30,.9)"
            stroke={CYAN}
            strokeOpacity={0.4}
            strokeWidth={5}
          />
          <g clipPath="url(#mini)">
            <Terrain opacity={0.4} />
            <Roads dim={0.85} width={2} />
            <SearchLayer run={DIJ} k={k} ring={10} scale={MINI.scale} most={1.05 * DIJ.minutes} />
            <RoutePath path={AST.path} p={sm((t - 1.2) / 1.2)} color={gold} width={16} />
            <Pin v={SID} kind="you" gold={gold} scale={0.6} t={t} />
            <Pin v={TID} kind="home" gold={gold} scale={0.6} />
          </g>
        </g>
      </Svg>
      <Box
        color={CYAN}
        opacity={sm((t + 0.1) / 0.3)}
        style={{
          left: 90,
          top: 130,
          width: 800,
          fontFamily: MONO,
          fontSize: 36,
          lineHeight: 2.16,
          whiteSpace: "pre",
          borderWidth: 2 + 2 * glow,
          borderColor: glow > 0.5 ? CYAN : `${CYAN}55`,
        }}
      >
        {list(props, "code").map((line, i) => (
          <div
            key={line}
            style={{
              color: i === 2 ? CYAN : "#d5deF2",
              fontWeight: i === 2 ? 800 : 500,
              opacity: sm((t + 0.1 - 0.3 * i) / 0.4),
            }}
          >
            {line}
          </div>
        ))}
      </Box>
      <div
        style={{
          position: "absolute",
          left: MINI.left,
          top: 664,
          width: MINI.scale * W,
          textAlign: "center",
          fontSize: 34,
          lineHeight: 1.6,
          color: muted,
          opacity: told,
        }}
      >
        <div>{fmt(txt(props, "stats"), city)}</div>
        <div style={{ color: text, fontWeight: 700 }}>{fmt(txt(props, "runs"), runs)}</div>
      </div>
      <div
        style={{
          position: "absolute",
          left: 90,
          top: 690,
          fontSize: 104,
          fontWeight: 800,
          color: gold,
          opacity: last,
          transform: `translateY(${16 * (1 - last)}px)`,
        }}
      >
        {txt(props, "tagline")}
      </div>
    </Root>
  )
}
