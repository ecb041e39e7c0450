// One generated city in five uses. Every count and time on screen comes from searches that really ran on it.

export const meta = {
  params: {
    mode: {
      label: "画面",
      type: "select",
      options: [
        { value: "hook", label: "开场" },
        { value: "graph", label: "地图变成图" },
        { value: "ripple", label: "波纹搜索" },
        { value: "astar", label: "两种算法赛跑" },
        { value: "traffic", label: "堵车改道" },
      ],
    },
    search: { label: "搜索的地方", type: "text", default: "home", maxLength: 24, help: "开场：打进搜索框的字" },
    you: { label: "起点名", type: "text", default: "you", maxLength: 16, help: "开场和堵车：写在起点上方" },
    home: { label: "终点名", type: "text", default: "home", maxLength: 16, help: "开场和堵车：写在终点上方" },
    eta: { label: "到达时间", type: "text", default: "{t} to home", maxLength: 40, help: "开场：{t} 是分钟数" },
    etaMinutes: { label: "分钟写法", type: "text", default: "{n} min", maxLength: 16, help: "开场：{n} 是整分钟" },
    tapCue: { label: "点击卡点词", type: "text", default: "tap", maxLength: 24, help: "开场：点下搜索框" },
    routeCue: { label: "路线卡点词", type: "text", default: "fastest", maxLength: 24, help: "开场：开始搜索" },
    ghostCue: { label: "别的路卡点词", type: "text", default: "other ways", maxLength: 24, help: "开场：闪过别的路线" },

    nodesText: { label: "路口说明", type: "text", default: "intersections → dots", maxLength: 40, help: "图：第一行" },
    edgesText: { label: "街道说明", type: "text", default: "streets → lines", maxLength: 40, help: "图：第二行" },
    weightText: {
      label: "时间说明",
      type: "text",
      default: "driving time → numbers",
      maxLength: 40,
      help: "图：第三行",
    },
    fastText: { label: "快路", type: "text", default: "avenue: fast", maxLength: 30, help: "图：图例第一行" },
    slowText: { label: "慢路", type: "text", default: "side street: slow", maxLength: 30, help: "图：图例第二行" },
    routes: { label: "路线总数", type: "text", default: "93,122,801", maxLength: 30, help: "图：滚动到这个数" },
    routesNote: {
      label: "总数说明",
      type: "text",
      default: "routes from corner to corner that never turn back",
      maxLength: 60,
      help: "图：写在总数下方",
    },
    bigRoutes: {
      label: "大城市的总数",
      type: "text",
      default: "118,264,581,564,861,424",
      maxLength: 40,
      help: "图：30 × 30 个街区",
    },
    bigNote: {
      label: "大城市说明",
      type: "text",
      default: "routes across 30 × 30 blocks",
      maxLength: 60,
      help: "图：写在下方",
    },
    checking: {
      label: "逐条检查",
      type: "text",
      default: "checking three a second",
      maxLength: 40,
      help: "图：进度条左边",
    },
    nodesCue: { label: "路口卡点词", type: "text", default: "intersection", maxLength: 24, help: "图：路口变成点" },
    edgesCue: { label: "街道卡点词", type: "text", default: "street", maxLength: 24, help: "图：街道变成线" },
    weightCue: {
      label: "时间卡点词",
      type: "text",
      default: "gets a number",
      maxLength: 24,
      help: "图：推近，写出秒数",
    },
    cornerCue: { label: "对角卡点词", type: "text", default: "corner", maxLength: 24, help: "图：拉远，数路线" },
    realCue: { label: "大城市卡点词", type: "text", default: "thirty", maxLength: 24, help: "图：写出大城市的总数" },
    hopelessCue: { label: "没希望卡点词", type: "text", default: "one by one", maxLength: 24, help: "图：出现进度条" },

    dijkstra: { label: "第一种算法", type: "text", default: "Dijkstra", maxLength: 24, help: "波纹和赛跑：算法名" },
    settled: {
      label: "计数说明",
      type: "text",
      default: "intersections settled",
      maxLength: 40,
      help: "波纹：写在数字下方",
    },
    queue: { label: "队列标题", type: "text", default: "Next in line", maxLength: 30, help: "波纹：右上角" },
    next: { label: "下一个", type: "text", default: "←", maxLength: 12, help: "波纹：标在第一行后面" },
    proven: { label: "结果", type: "text", default: "fastest {t}", maxLength: 30, help: "波纹：{t} 是最短时间" },
    homeCue: { label: "到家卡点词", type: "text", default: "touches home", maxLength: 24, help: "波纹：碰到家" },
    provenCue: { label: "证明卡点词", type: "text", default: "proven", maxLength: 24, help: "波纹：打勾" },

    wrong: { label: "走错方向", type: "text", default: "wrong way", maxLength: 30, help: "赛跑：左上角" },
    wrongCue: {
      label: "走错卡点词",
      type: "text",
      default: "all the work",
      maxLength: 24,
      help: "赛跑：标出白费的路口",
    },
    astar: { label: "第二种算法", type: "text", default: "A*", maxLength: 16, help: "赛跑：右栏标题" },
    astarCredit: {
      label: "算法作者",
      type: "text",
      default: "Hart, Nilsson, Raphael · 1968",
      maxLength: 50,
      help: "赛跑：写在右栏标题旁",
    },
    guess: { label: "猜测", type: "text", default: "guess {t}", maxLength: 30, help: "赛跑：{t} 是直线的时间" },
    guessRule: {
      label: "怎样猜",
      type: "text",
      default: "straight line ÷ top speed",
      maxLength: 40,
      help: "赛跑：写在右栏里",
    },
    checked: { label: "检查数", type: "text", default: "{n} checked", maxLength: 30, help: "赛跑：{n} 是路口数" },
    same: { label: "路线相同", type: "text", default: "same route {t}", maxLength: 30, help: "赛跑：{t} 是路线时间" },
    less: { label: "省下多少", type: "text", default: "{x}× fewer", maxLength: 30, help: "赛跑：{x} 是倍数" },
    rule: {
      label: "规则",
      type: "text",
      default: "guess ≤ real time  →  never wrong",
      maxLength: 60,
      help: "赛跑：最下面的一行",
    },
    splitCue: { label: "分屏卡点词", type: "text", default: "1968", maxLength: 24, help: "赛跑：分成两栏" },
    guessCue: { label: "猜测卡点词", type: "text", default: "guess", maxLength: 24, help: "赛跑：画出直线" },
    speedCue: { label: "起跑卡点词", type: "text", default: "top speed", maxLength: 24, help: "赛跑：开始搜索" },
    sameCue: { label: "相同卡点词", type: "text", default: "same route", maxLength: 24, help: "赛跑：比较结果" },
    ruleCue: { label: "规则卡点词", type: "text", default: "As long as", maxLength: 24, help: "赛跑：写出规则" },

    street: { label: "大道名", type: "text", default: "Sixth Avenue", maxLength: 30, help: "堵车：写在图上和卡片上" },
    crash: { label: "事故", type: "text", default: "Crash", maxLength: 24, help: "堵车：卡片标题" },
    stay: { label: "原路时间", type: "text", default: "stay {t}", maxLength: 30, help: "堵车：{t} 是原路的时间" },
    reroute: {
      label: "新路时间",
      type: "text",
      default: "new route {t}",
      maxLength: 30,
      help: "堵车：{t} 是新路的时间",
    },
    saves: { label: "省下时间", type: "text", default: "saves {t}", maxLength: 30, help: "堵车：{t} 是差" },
    crashCue: { label: "事故卡点词", type: "text", default: "crash", maxLength: 24, help: "堵车：出事故" },
    blockCue: { label: "堵住卡点词", type: "text", default: "nine times", maxLength: 24, help: "堵车：这一段变慢" },
    againCue: { label: "再算卡点词", type: "text", default: "again", maxLength: 24, help: "堵车：重新搜索" },
    rerouteCue: { label: "省时卡点词", type: "text", default: "save", maxLength: 24, help: "堵车：写出省下的时间" },
  },
}

// kit
import { clamp, easeInOut, type SceneInput, useScene } from "@quenlomir/scene"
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
 * The keys of CITY.speeds are the road kinds, so a new kind starts with a speed there. Two other
 * places branch on the name "street": closeStreets may remove only that kind, and Roads draws
 * everything else as a fast road.
 */
type Kind = keyof typeof CITY.speeds
/**
 * Here i is the column and j the row. Since y grows downwards, a smaller j lies further north.
 * Places inside the park keep their slot with alive set to false, because ids are computed from
 * column and row and would shift if those places were left out.
 */
type Node = { id: number; i: number; j: number; x: number; y: number; alive: boolean }
/**
 * The ends a and b are node ids, and len is in stage pixels, not metres. The id equals the
 * position in the city's edge list. Searches, jamWeight and the path of a run all refer to an edge
 * by that number.
 */
type Edge = { id: number; a: number; b: number; len: number; kind: Kind; minutes: number }
/** What a search needs of a city. `vmax` is the top speed in metres a minute. */
type Graph = {
  nodes: readonly { x: number; y: number }[]
  edges: readonly { minutes: number }[]
  /**
   * Indexed by node id. Each entry names the neighbour and, in e, the index of the connecting edge
   * in the edges list.
   */
  adj: readonly (readonly { to: number; e: number }[])[]
  /**
   * Must be at least as high as the speed of any edge. The A* guess divides by it, and a value
   * that is too low would make guesses exceed real times, so the route found might no longer be
   * the fastest.
   */
  vmax: number
}

/** Mulberry32. The city must never change, so its generator is its own. */
function rand32(seed: number): () => number {
  // The state is kept as an unsigned 32-bit number, so adding the step wraps round instead of
  // growing into a float that loses low bits.
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let t = state
    t = Math.imul(t ^ (t >>> 15), t | 1)
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61)
    // Dividing by 2 ** 32 gives a value from 0 up to but not including 1. Code that multiplies it
    // by a list length and rounds down, as ghostHome does, therefore stays inside the list.
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32
  }
}

/**
 * Ids run row by row: column 8 in row 7 is 7 × 27 + 8 = 197. makeNodes undoes this with a
 * remainder and a division, so both must use the same number of columns.
 */
const idOf = (i: number, j: number) => j * CITY.cols + i

/**
 * The middle line of the river, near row 9.5 and at most 0.22 of a row above or below it.
 * makeNodes uses it to push the banks apart and Terrain to draw the water, which keeps the two in
 * agreement.
 */
const riverY = (x: number) =>
  CITY.y0 + CITY.gap * (CITY.riverRow + 0.5 + 0.16 * Math.sin(x / 260 + 0.7) + 0.06 * Math.sin(x / 97))

/**
 * Turns km/h into metres a minute: an avenue at 36 gives 600, a street at 26 gives about 433.
 */
const speedOf = (kind: Kind) => (CITY.speeds[kind] * 1000) / 60

/**
 * One generator serves the places, the closures and the lights, in that order. An extra or missing
 * draw anywhere shifts all later ones, so a small change here gives a different city, different
 * routes and different counts on screen.
 */
function makeCity() {
  const r = rand32(CITY.seed)
  const nodes = makeNodes(r)
  const open = closeStreets(makeEdges(nodes), nodes, r)
  // Edges are numbered only after the closures, so that ids have no gaps and match the indexes
  // that neighbours puts into adj.
  const edges = open.map((edge, id): Edge => {
    // Waiting at lights adds up to a fifth and takes nothing away. A street of 66 px is 151.8 m,
    // or 21 s at full speed, and ends up between 21 and about 25 s. Because the factor is at least
    // 1, straight line divided by top speed stays a lower bound for real driving time, which A*
    // needs.
    const lights = 1 + 0.2 * r()
    return { ...edge, id, minutes: ((edge.len * CITY.mpp) / speedOf(edge.kind)) * lights }
  })
  const vmax = Math.max(...edges.map(({ kind }) => speedOf(kind)))
  return { nodes, edges, adj: neighbours(nodes.length, edges), vmax }
}

function makeNodes(r: () => number): Node[] {
  const { cols, rows, gap, x0, y0, riverRow, park } = CITY
  // Two numbers are drawn for each of the 378 places, x before y, including those in the park.
  // Skipping the park would change the draws of the places after it.
  return Array.from({ length: cols * rows }, (_, id) => {
    const [i, j] = [id % cols, Math.floor(id / cols)]
    // The shift is at most 0.13 of a gap, about 8.6 px either way, so neighbours cannot swap
    // places while the grid looks less regular.
    const x = x0 + i * gap + (r() - 0.5) * gap * 0.26
    let y = y0 + j * gap + (r() - 0.5) * gap * 0.26
    // Both banks stay clear of the water.
    if (j === riverRow) y = Math.min(y, riverY(x) - 0.34 * gap)
    // The row below the river is kept 0.34 of a gap, about 22 px, under its middle line. The water
    // is drawn 34 px wide, 17 to a side, so some 5 px remain between it and the bank.
    if (j === riverRow + 1) y = Math.max(y, riverY(x) + 0.34 * gap)
    const inPark = i >= park.col && i < park.col + park.cols && j >= park.row && j < park.row + park.rows
    return { id, i, j, x, y, alive: !inPark }
  })
}

type Road = Omit<Edge, "id" | "minutes">

function makeEdges(nodes: Node[]): Road[] {
  // Roads come in a fixed order: grid roads by node id, east before south, and then the boulevard.
  // closeStreets draws its numbers in this order.
  const { cols, rows, riverRow, bridges, avenueRows, avenueCols, boulevard } = CITY
  const roads: Road[] = []
  const join = (a: number, b: number, kind: Kind) => {
    // Roads to or from a park place are dropped here, so avenue row 2 and avenue column 13 are
    // interrupted where they meet the park.
    if (!nodes[a].alive || !nodes[b].alive) return
    roads.push({ a, b, kind, len: Math.hypot(nodes[a].x - nodes[b].x, nodes[a].y - nodes[b].y) })
  }
  for (const { id, i, j } of nodes) {
    // Each place joins only its east and south neighbours, so no grid road is made twice and a is
    // the western or northern end. The search for JAM relies on that order.
    if (i < cols - 1) join(id, id + 1, avenueRows.includes(j) ? "avenue" : "street")
    if (j === rows - 1) continue
    // Between row 9 and row 10 there are no streets, only the four bridges in the branch below.
    // All traffic across the river has to use them.
    if (j !== riverRow) join(id, id + cols, avenueCols.includes(i) ? "avenue" : "street")
    else if (bridges.includes(i)) join(id, id + cols, "bridge")
  }
  const { col, row, toCol } = boulevard
  // Five diagonal pieces, from column 2, row 9 up to column 7, row 4. They are added to the grid
  // instead of replacing it, and as the fastest kind of road they set the city's top speed.
  for (let n = 0; n < toCol - col; n++) join(idOf(col + n, row - n), idOf(col + n + 1, row - n - 1), "boulevard")
  return roads
}

/** Dead ends and road works: some streets go, as long as every place can still be reached. */
function closeStreets(roads: Road[], nodes: Node[], r: () => number): Road[] {
  // The list is replaced, not changed in place. The loop runs over the untouched roads while open
  // shrinks.
  let open = roads
  for (const road of roads) {
    // The order of the two tests matters: a number is drawn only for streets. Avenues, bridges and
    // the boulevard are kept without using up a draw.
    if (road.kind !== "street" || r() >= 0.09) continue
    // Compares by identity, which works because open holds the same objects as roads.
    const without = open.filter(one => one !== road)
    // The test runs against the closures made so far. A street that was harmless to remove at
    // first may be the last link later, and then it stays.
    if (isConnected(without, nodes)) open = without
  }
  return open
}

function isConnected(roads: Road[], nodes: Node[]): boolean {
  const adj = neighbours(nodes.length, roads)
  // Place 0 is the north-west corner. It lies outside the park, so it is a valid start for
  // reaching all the others.
  const seen = new Set([0])
  // A Set hands out members that are added while it is being looped over, so this one line walks
  // the whole network and ends when no new place turns up.
  for (const id of seen) for (const { to } of adj[id]) seen.add(to)
  // Park places have no roads and can never be reached. Without the exception for them no city
  // would count as connected.
  return nodes.every(({ id, alive }) => !alive || seen.has(id))
}

function neighbours(count: number, edges: readonly { a: number; b: number }[]) {
  const adj = Array.from({ length: count }, (): { to: number; e: number }[] => [])
  // The stored e is the position in the list passed in. For isConnected that is a passing position
  // among the roads; for makeCity it is the lasting edge id.
  for (const [e, { a, b }] of edges.entries()) {
    adj[a].push({ to: b, e })
    adj[b].push({ to: a, e })
  }
  return adj
}

// Searches. A frame never searches: it shows a finished run after its first k steps.

/** Of equal keys, the one that came first leaves first. */
function heap() {
  const all: { v: number; k: number; s: number }[] = []
  let pushed = 0
  // The key k decides, and the running number s breaks ties. This makes the order of the searches
  // fully determined, which matters because the counts on screen come from it.
  const before = (a: number, b: number) => all[a].k < all[b].k || (all[a].k === all[b].k && all[a].s < all[b].s)
  const swap = (a: number, b: number) => {
    ;[all[a], all[b]] = [all[b], all[a]]
    return b
  }
  return {
    get size() {
      return all.length
    },
    push(v: number, k: number) {
      // The new entry starts at the end and climbs while it comes before its parent at (at − 1) >>
      // 1. Entry 6, for instance, is compared with 2 and then with 0.
      let at = all.push({ v, k, s: pushed++ }) - 1
      while (at && before(at, (at - 1) >> 1)) at = swap(at, (at - 1) >> 1)
    },
    pop() {
      // Covers the empty heap, which gives undefined, and the last entry. Without this case the
      // last entry would be taken off and written straight back to slot 0, and the heap would
      // never become empty.
      if (all.length < 2) return all.pop()
      const top = all[0]
      // The last entry takes the free place at the top and then sinks below whichever child comes
      // first, until neither child comes before it.
      all[0] = all.pop()!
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
type Run = ReturnType<typeof search>
/**
 * With weight the cost of an edge can be replaced without touching the city. For A* it must not
 * fall below the straight-line time at top speed. With stopAtTarget set to false, the search goes
 * on until all reachable places are settled.
 */
type Options = { astar?: boolean; weight?: (e: number) => number; stopAtTarget?: boolean }

/** Dijkstra's algorithm, or A*, with a record of every step. */
function search({ nodes, edges, adj, vmax }: Graph, s: number, t: number, options: Options = {}) {
  const { astar = false, weight = (e: number) => edges[e].minutes, stopAtTarget = true } = options
  const guess = (v: number) =>
    astar ? (Math.hypot(nodes[v].x - nodes[t].x, nodes[v].y - nodes[t].y) * CITY.mpp) / vmax : 0
  // Makes one list entry for each node, so the result lists can be read by node id.
  const each = <T,>(value: T) => nodes.map(() => value)
  // For each place: the best time so far, the place before it, the edge that led there, and its
  // position in the order of settling. In popAt, −1 means not settled yet.
  const [g, prev, prevEdge, popAt] = [each(Number.POSITIVE_INFINITY), each(-1), each(-1), each(-1)]
  const order: number[] = []
  const updates: Update[] = []
  const queue = heap()
  // A better time is pushed as a new entry while the old one stays in the heap. That is simpler
  // than moving an entry, and the main loop throws the stale one away later.
  const improve = (v: number, time: number, from: number, e: number) => {
    ;[g[v], prev[v], prevEdge[v]] = [time, from, e]
    // The step is the number of places settled at this moment. The start is recorded at step 0 and
    // its neighbours at step 1, because the start joins the order before its streets are looked
    // at. stateAt depends on these numbers never going down.
    updates.push({ step: order.length, v, g: time, from, e })
    // Dijkstra queues by time alone. A* adds the guess to the key but leaves it out of g, so g is
    // a real driving time in both.
    queue.push(v, time + guess(v))
  }

  improve(s, 0, -1, -1)
  while (queue.size) {
    const u = queue.pop()!.v
    // A leftover entry of a place that was already settled with a better time. Without this line
    // the place would be counted twice and popAt overwritten.
    if (popAt[u] >= 0) continue
    popAt[u] = order.length
    order.push(u)
    // The test comes after the target was added to the order, so the target counts as settled and
    // is the last one. Stopping when it is first seen instead would be too early, since a faster
    // way might still be waiting in the queue.
    if (u === t && stopAtTarget) break
    for (const { to, e } of adj[u]) {
      const time = g[u] + weight(e)
      // Settled places are final, because the edge times are not negative and the guess keeps to
      // the straight line. The tiny margin stops a rounding difference from counting as a better
      // time and adding an update that means nothing.
      if (popAt[to] < 0 && time < g[to] - 1e-12) improve(to, time, u, e)
    }
  }

  const path: number[] = []
  // Walks back from the target until the −1 that stands before the start. If the target was not
  // reached, the path stays empty and minutes is infinite, which mmss shows as ∞.
  if (popAt[t] >= 0) for (let v = t; v >= 0; v = prev[v]) path.unshift(v)
  // One shorter than the path: entry n is the edge between path[n] and path[n + 1]. AFTER_JAM uses
  // this to turn an edge position into a place position.
  const pathEdges = path.slice(1).map(v => prevEdge[v])
  return { s, t, order, updates, popAt, g, prev, prevEdge, path, pathEdges, settled: order.length, minutes: g[t] }
}

/** What the search knew after k places: how many are settled, and which are waiting at what time. */
function stateAt({ updates, popAt, settled }: Run, k: number): { done: number; frontier: Update[] } {
  // Only whole steps count here. The fraction of k is used in SearchLayer, for movement.
  const done = clamp(Math.floor(k), 0, settled)
  // Later updates of a place overwrite earlier ones, so the map ends up with the best time known
  // at this step.
  const latest = new Map<number, Update>()
  for (const update of updates) {
    // Updates are stored by rising step, so the first one from the future ends the loop.
    if (update.step > done) break
    latest.set(update.v, update)
  }
  // Waiting means known but not yet among the first done places. At step 0 that is the start
  // alone. At step 1 the start, with popAt 0, drops out and its neighbours are in. Those with
  // popAt −1 were still waiting when the run ended.
  return { done, frontier: [...latest.values()].filter(({ v }) => popAt[v] < 0 || popAt[v] >= done) }
}

/**
 * Built once when the module loads. The constants after it, from JAM and the runs to WAYS, read it
 * at load time, so it has to stay above them.
 */
const CITYG = /* @__PURE__ */ makeCity()
/**
 * Looks a place up by id and returns the shared object itself, so identity checks such as the one
 * in towardNE hold. Nothing may change it.
 */
const P = (v: number) => CITYG.nodes[v]

/**
 * The start lies 13 columns west and 4 rows south of the home at TID, so 17 blocks separate them.
 */
const SID = /* @__PURE__ */ idOf(8, 7)
const TID = /* @__PURE__ */ idOf(21, 3)

/** The block where the crash happens. */
const JAM = /* @__PURE__ */ CITYG.edges.find(({ a, b }) => a === idOf(14, 6) && b === idOf(15, 6))!
/**
 * Nine times the normal time. The factor is above 1, so the A* guess stays below the real times in
 * the jammed city too.
 */
const JAM_FACTOR = 9
/**
 * The edges stay as they are, and only the cost seen by a search changes. Searches with and
 * without the jam can therefore share one city.
 */
const jamWeight = (e: number) => CITYG.edges[e].minutes * (e === JAM.id ? JAM_FACTOR : 1)

/**
 * Both runs use the same city, start and home. They arrive at equal times because the A* guess
 * never exceeds a real driving time; what differs is how many places they settle first.
 */
const DIJ = /* @__PURE__ */ search(CITYG, SID, TID)
const AST = /* @__PURE__ */ search(CITYG, SID, TID, { astar: true })

// The stage and its colours

const W = 1920
const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
const SMALL = 32

const CYAN = "#45d8ff"
const MAGENTA = "#ff5fb0"
const AMBER = "#ffb547"
const RED = "#ff4b4b"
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
 * Starts fast and comes to rest softly: halfway through, it has already covered 0.875 of the
 * distance.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not limit p. Callers that may go past 0 or 1 have to clamp first, or the result lands
 * outside a and b.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p
const glide = (t: number, from: number, seconds: number) => easeInOut((t - from) / seconds)
/** Fades in from a and out from b. */
const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  return {
    t: props.frame / props.fps,
    dur,
    /** The moment of the phrase that a param holds. */
    at(key: string, fallback: number) {
      // An empty phrase skips the lookup and goes straight to the fallback. The ?? further on
      // keeps a word spoken at second 0, which || would throw away.
      const phrase = txt(props, key)
      return (phrase ? s.cue(phrase) : undefined) ?? fallback
    },
    start: (i: number, fallback: number) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
  }
}

type Params = Record<string, { default?: unknown } | undefined>
const defaultOf = (key: string) => (meta.params as Params)[key]?.default

function txt({ params }: SceneInput, key: string): string {
  // An empty string is still a string, so a label can be cleared on purpose. The default from meta
  // steps in only when the param holds something other than text, and an unknown key gives an
  // empty string.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/** Fills the places named in braces. */
const fmt = (template: string, values: Record<string, string | number>) =>
  template.replace(/\{(\w+)\}/g, (_, name) => String(values[name] ?? ""))

function mmss(minutes: number): string {
  if (!Number.isFinite(minutes)) return "∞"
  // Rounded to whole seconds before splitting. 1.999 minutes is 119.94 s, becomes 120 and reads
  // 2:00; rounding only the seconds part would give 1:60.
  const seconds = Math.round(minutes * 60)
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`
}

/**
 * The text as typed so far. Half of a four-letter word shows two letters, and the whole text stays
 * once p passes 1.
 */
const typed = (text: string, p: number) => text.slice(0, Math.round(clamp(p) * text.length))

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type RootProps = { scene: SceneInput; in?: number; out?: number; vignette?: number; children: ReactNode }

/** The root of every scene: one stage of 1920 × 1080, scaled into the frame. */
function Root({ scene, in: inS = 0.15, out = 0.2, vignette = 0.5, children }: RootProps) {
  const { frame, durationInFrames, fps, width, height, fonts } = scene
  // The smaller of the two fades wins, so a scene that is too short for both still starts and ends
  // dimmed.
  const edge = Math.min(sm(frame / fps / inS), sm((durationInFrames - frame) / fps / out))
  // At a cut the picture gets darker, but never black: the film would flash.
  const opacity = 0.5 + 0.5 * edge
  // Takes the tighter of the two directions so the whole stage fits. In a frame of 1080 × 1920 the
  // scale is 0.5625, which gives a picture 607.5 high.
  const k = Math.min(width / W, height / H)
  // Centres what is left over: 656.25 px above and below in that upright frame. The numbers are
  // right only with the transform origin at the top left corner, set below.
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

/**
 * The drawing has the size of the stage and the same units, so city coordinates and the left and
 * top of HTML boxes can be compared directly.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, ...style }}>
      {children}
    </svg>
  )
}

/** The place of the city at the middle of the stage, and how near it is. */
type Cam = readonly [x: number, y: number, zoom: number]

/**
 * Read from right to left: the chosen place moves to the origin, is scaled, and then goes to the
 * middle of the stage. With FULL, at zoom 1, the city simply sits 20 px lower.
 */
const camera = ([x, y, zoom]: Cam) => `translate(${W / 2} ${H / 2}) scale(${zoom}) translate(${-x} ${-y})`
const lerpCam = (a: Cam, b: Cam, p: number): Cam => [mix(a[0], b[0], p), mix(a[1], b[1], p), mix(a[2], b[2], p)]

function Terrain({ opacity = 1, park = true }: { opacity?: number; park?: boolean }) {
  const { x0, y0, gap } = CITY
  // Points every 20 px from −200 to 2120. The river runs past both sides of the stage, so no end
  // shows in the wider, tilted view of the opening.
  const river = Array.from({ length: 117 }, (_, i) => `${20 * i - 200},${riverY(20 * i - 200).toFixed(1)}`).join(" ")
  const line = { points: river, fill: "none", strokeLinecap: "round" } as const
  // The lawn begins 0.55 of a gap before the first park place and ends as far behind the last. The
  // streets around it are 0.45 of a gap away, further than the largest shift of a place.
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
  // At mapness 0 a fast road becomes rgb(98,136,218) instead of rgb(61,85,136). The list turns
  // into text with commas, which is what rgb() expects.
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
        // Both widths shrink together, from 20 and 12 px on the map to 3.4 and 2.4 px in the
        // graph, so fast roads remain the wider ones throughout.
        const thick = fast ? mix(3.4, 20, mapness) : mix(2.4, 12, mapness)
        return <Line key={id} a={P(a)} b={P(b)} stroke={color} strokeWidth={thick * width} opacity={dim} />
      })}
      {nodes > 0 &&
        CITYG.nodes.map(({ id, i, j, x, y, alive }) => {
          // They come in a wave from the north-west.
          const q = clamp(nodes * 1.4 - ((i + j) / 40) * 0.4)
          // The factor 1.4 in q makes room for the delay of the wave. The last corner has i + j =
          // 39 and a delay of 0.39, so with nodes at 1 it reaches 1.01 and is full size; with
          // nodes at 0.2 it has not begun.
          const dot = { r: mix(5.2, 11, mapness) * out3(q), fill: mapness > 0.5 ? "#c4d6ff" : "#7f90b8", opacity: dim }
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
  const p = clamp(minutes / most)
  return `rgb(${Math.round(mix(69, 143, p))},${Math.round(mix(216, 123, p))},255)`
}

type SearchProps = {
  run: Run
  /** How many places are settled; what is between whole numbers moves the youngest. */
  k: number
  /**
   * Without a colour, each place is coloured by its own time through waveColor, and then most sets
   * the scale.
   */
  color?: string
  /** Shows the times of the youngest and of the waiting places. */
  labels?: number
  /**
   * How many steps a settled place needs until its lines have reached the neighbours.
   */
  flow?: number
  /**
   * How many steps the widening ring round a newly settled place lasts. A value near 0 switches
   * the rings off.
   */
  ring?: number
  /** The camera's zoom: lines stay thin under it. */
  scale?: number
  /**
   * The time in minutes at which the colour is fully violet. Later times look the same.
   */
  most?: number
}

/** A search after its first k steps: it runs out of every settled place like water, along all streets. */
function SearchLayer(props: SearchProps) {
  const { run, k, color, labels = 0, flow = 3, ring = 7, scale = 1, most = 6 } = props
  const { done, frontier } = stateAt(run, k)
  // The age of a place is counted in steps, not seconds. At k = 5.4 five places are settled and
  // the youngest, at idx 4, has age 1.4; with a flow of 3 its lines are 0.47 of the way. This is
  // why a fractional k moves smoothly although done jumps.
  const settled = run.order.slice(0, done).map((v, idx) => {
    return { v, idx, age: k - idx, c: color ?? waveColor(run.g[v], most) }
  })
  // Before the first step the start is the one waiting place. It is left out so that no amber ring
  // sits on it while nothing runs yet.
  const waiting = done ? frontier : []
  // Lines and labels are divided by the full zoom and keep their size on screen. Dots are divided
  // only by its root, so they still grow a little as the camera comes near.
  const root = Math.sqrt(scale)
  const type = { fontFamily: MONO, fontWeight: 700, fontSize: 26 / scale, textAnchor: "middle" } as const
  return (
    <g strokeLinecap="round">
      {settled.map(({ v, idx, age, c }) => (
        <g key={v} stroke={c}>
          {CITYG.adj[v].map(({ to, e }) => {
            // If the neighbour was settled earlier, it already runs a line along this street.
            // Skipping it here means each street is drawn once, from the side that was reached
            // first.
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
        // The ring starts at the edge of the dot, widens quickly and fades, and is gone when q
        // reaches 1. Settled places have an age of at least 1, so a ring value of 0.001 hides all
        // rings.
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
  // An empty path has no first point for firstPart to start from. At p = 0 the round line ends
  // could otherwise show as a dot.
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

function firstPart(points: Spot[], p: number): string {
  // The list was cut by one at the front, so points[i] is the point before the current one and
  // lengths[i] belongs to the piece from i to i + 1.
  const lengths = points.slice(1).map(({ x, y }, i) => Math.hypot(x - points[i].x, y - points[i].y))
  // The share refers to the length, not to the number of points, so the route grows at an even
  // speed along long and short blocks.
  let left = p * lengths.reduce((sum, length) => sum + length, 0)
  const drawn = [points[0]]
  for (const [i, length] of lengths.entries()) {
    // With pieces of 30 and 50 px and p = 0.5, 40 px are to be drawn: the first piece whole, then
    // 10 of 50, so the second ends at a share of 0.2.
    const share = Math.min(1, left / length)
    drawn.push({ x: mix(points[i].x, points[i + 1].x, share), y: mix(points[i].y, points[i + 1].y, share) })
    // The end lies in this piece. Going on would add further points to a line that is already
    // complete.
    if (left <= length) break
    left -= length
  }
  return drawn.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`).join(" ")
}

type PinProps = { v: number; kind: "you" | "home"; gold: string; scale?: number; t?: number; label?: string }

/**
 * Drawn round its own origin and scaled by 1 / scale to counter the camera. In the race the panel
 * shrinks by 0.48 and the pin is given 0.6, so it appears at 0.8 of its size.
 */
function Pin({ v, kind, gold, scale = 1, t = 0, label }: PinProps) {
  const home = kind === "home"
  // Only the start pulses, about once in 1.6 seconds. The home ignores this value and keeps a
  // steady halo.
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
  // Boxes that have not faded in yet are left out of the page altogether, so callers can pass an
  // opacity without testing it first.
  if (opacity <= 0) return null
  // Above the vignette, which would darken what is written in the corners.
  const place: CSSProperties = { position: "absolute", zIndex: 1, boxSizing: "border-box" }
  // The border adds two hex digits for transparency to the colour, so the colour has to be written
  // as # with six digits.
  const look: CSSProperties = {
    background: PLATE,
    border: `2px solid ${color}66`,
    borderRadius: 18,
    padding: "18px 24px",
  }
  // The caller's style comes last and wins, which lets it change the padding as well as the
  // position.
  return <div style={{ ...place, ...look, opacity, ...style }}>{children}</div>
}

type CardProps = { x: number; y: number; w: number; color: string; opacity?: number; align?: "left" | "center" }
type CardText = { title?: string; value?: string; note?: string; big?: number }

/**
 * Title, value and note are optional, and an empty text counts as missing. Clearing a param
 * therefore removes its line instead of leaving a gap.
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

/** The places that wait, by time: the first is visited next. */
function waitingList(run: Run, k: number, rows = 5): Update[] {
  // The filter in stateAt returns a new list, so sorting it here does not disturb the run. Sorting
  // by g matches the real order of the queue only for a run without a guess, since A* queues by
  // time plus guess.
  return stateAt(run, k)
    .frontier.sort((a, b) => a.g - b.g || a.v - b.v)
    .slice(0, rows)
}
// end of kit

export default function RouteCity(props: SceneInput) {
  // Anything that matches none of the four names, including a mode that is not set, ends up at
  // Ripple.
  if (props.params.mode === "hook") return <Hook {...props} />
  if (props.params.mode === "graph") return <Graph {...props} />
  if (props.params.mode === "astar") return <AStar {...props} />
  if (props.params.mode === "traffic") return <Traffic {...props} />
  return <Ripple {...props} />
}

const FULL: Cam = [960, 520, 1]
/**
 * The middle between start and home, with the camera 25 px higher. At this zoom the route sits 33
 * px lower on the stage and leaves more room for the boxes at the top.
 */
const ROUTE_VIEW: Cam = [(P(SID).x + P(TID).x) / 2, (P(SID).y + P(TID).y) / 2 - 25, 1.32]

// The opening

/** A walk that comes closer to home at every step; always the same one for a number. */
function ghostHome(n: number): number[] {
  // The seed depends on n alone, so a route keeps its shape from frame to frame.
  const r = rand32(77 + 131 * n)
  // Counts the blocks in columns and rows, which is 17 at the start. Each step lowers it by at
  // least 1, so a walk takes at most 17 steps and stays well under the limit of 60.
  const blocks = (v: number) => Math.abs(P(v).i - P(TID).i) + Math.abs(P(v).j - P(TID).j)
  const path = [SID]
  for (let at = SID; at !== TID && path.length <= 60; path.push(at)) {
    const closer = CITYG.adj[at].filter(({ to }) => blocks(to) < blocks(at))
    // The park or a closed street can leave no neighbour that is closer to home. The walk is then
    // given up and the fastest route is returned in its place.
    if (!closer.length) return AST.path
    at = closer[Math.floor(r() * closer.length)].to
  }
  return path.at(-1) === TID ? path : AST.path
}

function Hook(props: SceneInput) {
  const { t, dur, at, start, end } = cues(props)
  const { gold, text, muted } = palette(props)
  const s0 = start(0, 0.2)
  const tap = at("tapCue", s0 + 0.5)
  // The search starts half a second before its word, yet at least 0.35 s after the tap, so that
  // the press is seen first even when both words come close together.
  const go = Math.max(tap + 0.35, at("routeCue", tap + 0.9) - 0.5)
  // The other routes wait for their phrase. Without it they follow the end of the second sentence,
  // and without that sentence they come 3 s after the search starts, plus 0.3 s in each case.
  const ghost = at("ghostCue", end(1, go + 3) + 0.3)

  const push = sm(t / dur)
  const [x, y] = ROUTE_VIEW
  // Goes down within 0.12 s of the tap and is back up after 0.55 s. The frame colour, the size of
  // the field and the circle all follow this one value.
  const press = sm((t - tap) / 0.12) * (1 - sm((t - tap - 0.25) / 0.3))
  // On for 0.4 s and off for 0.4 s, until the tap.
  const caret = t < tap && Math.floor(2.5 * t) % 2 === 1
  // The last part of a chain that hangs on go: the search runs for 1.1 s, the route is drawn from
  // 1.0 to 1.8 s, the home appears at 1.4 s and the arrival time at 1.7 s.
  const arrived = sm((t - go - 1.7) / 0.35)
  // Filled in twice: the whole minutes go into this text, and the result then replaces {t} in the
  // eta text.
  const minutes = fmt(txt(props, "etaMinutes"), { n: Math.round(AST.minutes) })
  // The drawing is 120 px larger on each side, and its viewBox grows by the same amount, so the
  // scale stays 1 while the tilt does not bring the edges into view.
  const tilted: CSSProperties = {
    ...FILL,
    left: -120,
    top: -120,
    width: W + 240,
    height: H + 240,
    transform: `perspective(1900px) rotateX(${mix(42, 30, push)}deg)`,
    transformOrigin: "50% 60%",
  }

  return (
    <Root scene={props}>
      <svg viewBox={`-120 -120 ${W + 240} ${H + 240}`} style={tilted}>
        <g transform={camera(lerpCam([x, y + 105, 1.25], [x, y + 75, 1.4], push))}>
          <Terrain />
          <Roads mapness={1} nodes={0} />
          <g opacity={1 - 0.75 * sm((t - go - 1.6) / 0.8)}>
            <SearchLayer run={AST} k={AST.settled * sm((t - go) / 1.1)} color={CYAN} flow={2} ring={6} />
          </g>
          {[0, 1, 2, 3, 4, 5].map(n => {
            // A new route starts every 0.28 s and each is visible for about 0.65 s, so
            // neighbouring ones overlap.
            const from = ghost + 0.28 * n
            const shown = win(t, from, from + 0.5, 0.15)
            return (
              shown > 0 && <RoutePath key={n} path={ghostHome(n)} color="#b9c8ee" width={6} opacity={0.85 * shown} />
            )
          })}
          <RoutePath path={AST.path} p={sm((t - go - 1) / 0.8)} color={gold} width={8} />
          <Pin v={SID} kind="you" gold={gold} t={t} label={txt(props, "you")} />
          <g opacity={sm((t - go - 1.4) / 0.3)}>
            <Pin v={TID} kind="home" gold={gold} label={txt(props, "home")} />
          </g>
        </g>
      </svg>
      <div
        style={{
          position: "absolute",
          zIndex: 1,
          left: 120,
          top: 92,
          width: 560,
          height: 84,
          boxSizing: "border-box",
          borderRadius: 42,
          padding: "0 30px",
          display: "flex",
          alignItems: "center",
          gap: 18,
          fontSize: 40,
          fontWeight: 700,
          color: text,
          background: `rgba(10,16,30,${0.88 + 0.1 * press})`,
          border: `2px solid ${press > 0 ? gold : "#8ea3d0"}`,
          opacity: sm((t - 0.05) / 0.3),
          transform: `scale(${1 - 0.04 * press})`,
        }}
      >
        <svg width={36} height={36} fill="none" stroke={muted} strokeWidth={4} strokeLinecap="round">
          <circle cx={15} cy={15} r={11} />
          <path d="M24,24L33,33" />
        </svg>
        <span>{typed(txt(props, "search"), (t - s0 - 0.2) / 0.6)}</span>
        <span style={{ width: 3, height: 44, marginLeft: -14, background: gold, opacity: caret ? 1 : 0 }} />
      </div>
      <Svg>
        <circle
          cx={560}
          cy={134}
          r={60 * press}
          fill="none"
          stroke={gold}
          strokeWidth={4}
          opacity={press && 1 - 0.6 * press}
        />
      </Svg>
      <Box
        color={gold}
        opacity={arrived}
        style={{
          right: 120,
          top: 92 + 20 * (1 - arrived),
          fontFamily: MONO,
          fontSize: 44,
          fontWeight: 800,
          color: gold,
        }}
      >
        {fmt(txt(props, "eta"), { t: minutes })}
      </Box>
    </Root>
  )
}

// The map becomes a graph

const SW = /* @__PURE__ */ idOf(0, 13)
const NE = /* @__PURE__ */ idOf(26, 0)

/**
 * North means a smaller row. A diagonal piece of the boulevard goes both ways at once and is
 * allowed; the last test rules out the place itself.
 */
const towardNE = (u: Node, v: Node) => v.i >= u.i && v.j <= u.j && v !== u

/** From every place, the routes to the north-east corner that only ever go north or east. */
const WAYS = /* @__PURE__ */ countWays()

function countWays(): number[] {
  // There is exactly one way to be at the corner already. The other places start at 0 and collect
  // the ways of their neighbours.
  const ways = CITYG.nodes.map(({ id }) => (id === NE ? 1 : 0))
  // Who comes first in this order is nearer to the corner.
  for (const u of [...CITYG.nodes].sort((a, b) => b.i - b.j - (a.i - a.j))) {
    // Park places keep 0, and the corner keeps its 1. The sum relies on the order of the loop: a
    // step north or east raises i − j, so the neighbours are finished before they are read.
    // Neighbours with 3 and 5 ways give 8.
    if (u.id === NE || !u.alive) continue
    for (const { to } of CITYG.adj[u.id]) if (towardNE(u, P(to))) ways[u.id] += ways[to]
  }
  return ways
}

/** One of these routes from the south-west corner, each as likely as any other. */
function ghostRoute(n: number): number[] {
  const r = rand32(4242 + 977 * n)
  const path = [SW]
  for (let at = SW; at !== NE && path.length <= 80; path.push(at)) {
    // Places without a way to the corner are left out, so a walk cannot run into a dead end. A
    // walk has at most 39 steps, which is how far i − j has to rise, and so it ends before the
    // limit of 80.
    const next = CITYG.adj[at].map(({ to }) => to).filter(to => towardNE(P(at), P(to)) && WAYS[to] > 0)
    // The neighbours are weighted by the number of routes that go on from them. An even choice
    // between them would favour routes through parts of the city with few continuations.
    let left = r() * next.reduce((sum, to) => sum + WAYS[to], 0)
    // The search lowers left as it goes. With weights of 3 and 5 and a draw of 0.5, left is 4,
    // then 1, then −4, so the second neighbour is taken. The last one also serves when rounding
    // leaves a small remainder.
    at = next.find(to => (left -= WAYS[to]) <= 0) ?? next[next.length - 1]
  }
  return path
}

/**
 * Shares its name with the type Graph above. TypeScript keeps types and values apart, so search
 * still refers to the type.
 */
function Graph(props: SceneInput) {
  const { t, at, start, end } = cues(props)
  const { gold, text } = palette(props)
  // Each moment has the previous one in its fallback. If the narration lacks a word or a sentence,
  // the later steps still come in the right order.
  const nodesAt = at("nodesCue", start(1, 2))
  const edgesAt = at("edgesCue", nodesAt + 1.3)
  const weightAt = at("weightCue", start(3, edgesAt + 1.2))
  const cornerAt = at("cornerCue", start(4, weightAt + 3))
  const realAt = at("realCue", start(5, cornerAt + 2.5))
  const hopeless = at("hopelessCue", start(6, realAt + 2))

  const mapness = 1 - sm((t - edgesAt + 0.1) / 0.7)
  // Moves in over 1 s, from 0.3 s before the word about the numbers, and moves out again from 0.4
  // s before the corner is mentioned.
  const zoom = sm((t - weightAt + 0.3) / 1) * (1 - sm((t - cornerAt + 0.4) / 0.9))
  const near: Cam = [P(SID).x + 190, P(SID).y - 70, 2.35]
  // Two moves in one: the opening drift ends at the full view when the dots appear, and the
  // close-up is then mixed in by zoom. When zoom goes back to 0, the full view returns.
  const view = lerpCam(lerpCam([880, 560, 1.5], FULL, sm(t / nodesAt)), near, zoom)
  // The numbers start to fade 0.2 s before the camera pulls back and are gone while it is still on
  // its way, so they are not seen shrinking.
  const labels = sm((t - weightAt - 0.3) / 0.5) * (1 - sm((t - cornerAt + 0.6) / 0.4))
  // One value for the part about fast and slow roads: it lights up the roads, colours the numbers
  // and shows the legend.
  const kinds = win(t, end(3, weightAt + 2) - 0.2, cornerAt - 0.4)
  const shown = (from: number, seconds: number) => sm((t - from) / seconds)

  // The number of the newest route, a new one every 0.11 s. It is negative before cornerAt, and
  // the filter below then leaves the trail empty.
  const newest = Math.floor((t - cornerAt) / 0.11)
  // From old to new, so the newest route is drawn last and lies on top. Older ones fade, the
  // seventh to about 0.12.
  const trail = [6, 5, 4, 3, 2, 1, 0].filter(j => newest - j >= 0)
  const routes = txt(props, "routes")
  const digits = routes.replace(/\D/g, "")
  // The squared progress makes the number start slowly: with shown at 0.5, 93,122,801 stands at
  // 23,280,700. Only the digits of the param are used, so other words in it disappear; a text
  // without digits is shown unchanged. Numbers above 2 ** 53 would lose their last digits here,
  // while the total of the large city is printed as plain text.
  const rolled = Math.round(Number(digits) * shown(cornerAt, 1.6) ** 2).toLocaleString("en-US")

  const chips: [key: string, from: number, color: string][] = [
    ["nodesText", nodesAt, text],
    ["edgesText", edgesAt, text],
    ["weightText", weightAt, gold],
  ]
  return (
    <Root scene={props}>
      <Svg>
        <g transform={camera(view)}>
          <Terrain opacity={0.4 + 0.6 * mapness} />
          <Roads
            mapness={mapness}
            nodes={shown(nodesAt - 0.1, 0.8)}
            dim={1 - 0.45 * shown(cornerAt, 0.5)}
            lit={kinds > 0}
          />
          {labels > 0 && <Weights view={view} near={near} opacity={labels} kinds={kinds} />}
          <g opacity={1 - 0.7 * shown(hopeless + 0.6, 0.6)}>
            {trail.map(j => (
              <RoutePath
                key={j}
                path={ghostRoute(newest - j)}
                color={j ? "#7fb6ff" : gold}
                width={j ? 3 : 5}
                opacity={0.85 * (1 - j / 7)}
              />
            ))}
          </g>
          {t > cornerAt - 0.2 && (
            <g opacity={shown(cornerAt - 0.2, 0.3)}>
              <Pin v={SW} kind="you" gold={gold} t={t} />
              <Pin v={NE} kind="home" gold={gold} />
            </g>
          )}
        </g>
      </Svg>
      {chips.map(([key, from, color], i) => {
        // The lines come in one after another, 0.1 s after their moments, but leave together,
        // before the large number takes the middle of the stage.
        const a = shown(from + 0.1, 0.35) * (1 - shown(cornerAt - 0.5, 0.4))
        const place = { left: 120 - 30 * (1 - a), top: 90 + 82 * i, padding: "10px 22px" }
        return (
          <Box
            key={key}
            color={color}
            opacity={a}
            style={{ ...place, color, fontFamily: MONO, fontSize: 34, fontWeight: 700 }}
          >
            {txt(props, key)}
          </Box>
        )
      })}
      <Box
        color="#8fd3ff"
        opacity={kinds}
        style={{ right: 120, top: 90, fontSize: 32, fontWeight: 700, lineHeight: 1.5 }}
      >
        <div style={{ color: "#8fd3ff" }}>━━ {txt(props, "fastText")}</div>
        <div style={{ color: "#b3bfd8" }}>── {txt(props, "slowText")}</div>
      </Box>
      <Card
        x={530}
        y={330}
        w={860}
        align="center"
        color={gold}
        big={92}
        value={digits ? rolled : routes}
        note={txt(props, "routesNote")}
        opacity={shown(cornerAt, 0.3) * (1 - shown(realAt - 0.05, 0.2))}
      />
      <Card
        x={330}
        y={330}
        w={1260}
        align="center"
        color={RED}
        big={84}
        value={txt(props, "bigRoutes")}
        note={txt(props, "bigNote")}
        opacity={shown(realAt + 0.2, 0.3)}
      />
      <Box color={RED} opacity={shown(hopeless - 0.2, 0.4)} style={{ left: 500, top: 580, width: 920, fontSize: 32 }}>
        <div style={{ display: "flex", justifyContent: "space-between", color: text }}>
          <span>{txt(props, "checking")}</span>
          <span style={{ fontFamily: MONO }}>{percentDone(t - hopeless)}</span>
        </div>
        <div style={{ height: 16, marginTop: 16, borderRadius: 8, background: "rgba(255,255,255,.12)" }}>
          <div style={{ width: 3, height: 16, background: RED }} />
        </div>
      </Box>
    </Root>
  )
}

/** Of all routes of the large city, the share that is checked by now at some three a second. */
const percentDone = (seconds: number) => `${(3e-15 * Math.max(0, seconds)).toFixed(17).replace(/\.?0+$/, "")}%`

type WeightsProps = { view: Cam; near: Cam; opacity: number; kinds: number }

/** The driving times of the blocks around the close-up. */
function Weights({ view: [cx, cy, zoom], near, opacity, kinds }: WeightsProps) {
  return (
    <g fontFamily={MONO} fontSize={14} fontWeight={700} textAnchor="middle">
      {CITYG.edges.map(({ id, a, b, kind, minutes }) => {
        const [x, y] = [(P(a).x + P(b).x) / 2, (P(a).y + P(b).y) / 2]
        // The distance in blocks from the middle of the close-up, not from the moving camera. A
        // label therefore keeps its strength while the camera travels.
        const r = Math.hypot(x - near[0], y - near[1]) / CITY.gap
        // The limits are in city pixels, hence the division by zoom. At the bottom 150 px of the
        // stage stay free: at a zoom of 2.35 labels end 166 px below the middle.
        const outside =
          Math.abs(x - cx) > W / 2 / zoom + 20 || cy - y > H / 2 / zoom + 20 || y - cy > (H / 2 - 150) / zoom
        // 4.4 is where the fade in strength ends, 3.2 + 1.2, so labels dropped here were already
        // invisible.
        if (r >= 4.4 || outside) return null
        const fast = kind !== "street"
        // On a street that runs mainly north to south the label moves 18 px to the side, so it
        // stands next to the line instead of covering it.
        const upright = Math.abs(P(a).y - P(b).y) > Math.abs(P(a).x - P(b).x)
        const color = kinds > 0.1 ? (fast ? "#8fd3ff" : "#9aa6c0") : "#c9d6f2"
        // When the two kinds are compared, the side streets drop to 0.55 of their strength and the
        // fast roads stand out.
        const strength = opacity * (fast ? 1 : 1 - 0.45 * kinds) * (1 - sm((r - 3.2) / 1.2))
        return (
          <g key={id} transform={`translate(${x + (upright ? 18 : 0)} ${y})`} opacity={strength}>
            <rect x={-17} y={-9} width={34} height={17} rx={4} fill="rgba(6,10,20,.85)" />
            <text y={5} fill={color}>
              {Math.round(minutes * 60)}s
            </text>
          </g>
        )
      })}
    </g>
  )
}

// The ripple

function Ripple(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const { gold } = palette(props)
  const t0 = start(0, 0.2) + 0.15
  // The search gets at least 3 s, however early the phrase comes. This also keeps the division for
  // u away from zero.
  const tHome = Math.max(t0 + 3, at("homeCue", start(1, dur - 3)) + 0.15)
  const proofAt = at("provenCue", tHome + 1.2)

  const u = clamp((t - t0) / (tHome - t0))
  // The exponent makes the start slow, while the single times can still be read: halfway through,
  // about 0.3 of the places are settled. Home is the last place in the order, so the full count is
  // reached exactly at tHome.
  const k = DIJ.settled * u ** 1.75
  // The route is drawn from home back to the start, the way the search itself recovers it from
  // prev.
  const back = sm((t - tHome - 0.05) / 1)
  const proof = sm((t - proofAt + 0.1) / 0.3)
  // The camera begins close to the start and shows the whole city when about 0.84 of the search
  // time has passed, so the arrival at home happens in a still picture.
  const view = lerpCam([P(SID).x + 60, P(SID).y - 20, 2], [960, 540, 1], sm(1.15 * u ** 0.8))
  const zoom = view[2]
  // The queue leaves at tHome because the box with the result takes the same corner.
  const waiting = sm((t - t0) / 0.3) * (1 - sm((t - tHome) / 0.3))

  return (
    <Root scene={props}>
      <Svg>
        <g transform={camera(view)}>
          <Terrain opacity={0.45} />
          <Roads dim={0.8} />
          <SearchLayer run={DIJ} k={k} scale={zoom} most={1.05 * DIJ.minutes} labels={sm((zoom - 1.3) / 0.3)} />
          <RoutePath path={[...DIJ.path].reverse()} p={back} color={gold} width={7 / Math.sqrt(zoom)} />
          <Pin v={SID} kind="you" gold={gold} scale={Math.sqrt(zoom)} t={t} />
          <Pin v={TID} kind="home" gold={gold} scale={Math.sqrt(zoom)} />
        </g>
      </Svg>
      <Card
        x={110}
        y={80}
        w={400}
        color={CYAN}
        title={txt(props, "dijkstra")}
        value={String(Math.floor(k))}
        note={txt(props, "settled")}
        opacity={sm((t - t0 + 0.3) / 0.3)}
      />
      <Box color={AMBER} opacity={waiting} style={{ right: 110, top: 80, width: 360 }}>
        <div style={{ fontSize: SMALL, fontWeight: 800, color: AMBER }}>{txt(props, "queue")}</div>
        {waitingList(DIJ, k).map(({ v, g }, i) => (
          <div key={v} style={{ ...ROW, color: i ? "rgba(255,246,224,.7)" : "#fff6e0", fontWeight: i ? 500 : 800 }}>
            <span>
              {P(v).i},{P(v).j}
            </span>
            <span>
              {mmss(g)}
              {i ? "" : ` ${txt(props, "next")}`}
            </span>
          </div>
        ))}
      </Box>
      {t > tHome && (
        <Box
          color={gold}
          opacity={back}
          style={{
            right: 110,
            top: 80,
            display: "flex",
            gap: 16,
            fontFamily: MONO,
            fontSize: 44,
            fontWeight: 800,
            color: gold,
          }}
        >
          {fmt(txt(props, "proven"), { t: mmss(DIJ.minutes) })}
          <span style={{ opacity: proof, transform: `scale(${1.5 - 0.5 * proof})` }}>✓</span>
        </Box>
      )}
    </Root>
  )
}

/**
 * Layout of a row in the queue. The fixed-width font keeps the times lined up while the rows
 * change.
 */
const ROW: CSSProperties = { display: "flex", justifyContent: "space-between", fontFamily: MONO, fontSize: 34 }

// The race

const PANEL = { scale: 0.48, top: 125, left: 22, right: W - 22 - 0.48 * W }

function AStar(props: SceneInput) {
  const { t, at, start, end } = cues(props)
  const { gold, text, muted } = palette(props)
  const wrongAt = at("wrongCue", start(0, 0.2) + 1.2)
  const split = at("splitCue", start(1, 3)) - 0.1
  const guessAt = at("guessCue", start(2, split + 3))
  const speedAt = at("speedCue", start(3, guessAt + 2.5))
  const raceA = speedAt + 0.35
  // The race lasts at least 2.5 s and otherwise ends just before the fifth sentence does. The
  // speed of both searches is derived from this length.
  const raceB = Math.max(raceA + 2.5, end(4, raceA + 3) - 0.1)
  const sameAt = at("sameCue", start(5, raceB + 1.5))
  const ruleAt = at("ruleCue", start(6, sameAt + 2))

  /** Both settle as many places a second. */
  const rate = DIJ.settled / (raceB - raceA)
  // One count for both panels. Dijkstra uses all of it and finishes at raceB; A* is capped at its
  // own total and stands still from then on. Equal speed makes the finishing times show the
  // difference in work.
  const raced = Math.max(0, (t - raceA) * rate)
  const sp = sm((t - split) / 0.7)
  const wp = sm((t - wrongAt) / 0.5)
  const sameP = sm((t - sameAt + 0.1) / 0.4)
  // The same formula as the guess inside search, applied to the start, so the number on screen is
  // the one A* really works with.
  const guessed = (fromHome(SID) * CITY.mpp) / CITYG.vmax
  /** What the first search did stands in its panel until the race begins. */
  const before = 1 - sm((t - raceA + 0.6) / 0.5)
  // How many times as many places Dijkstra settled: 150 against 60 would read 2.5.
  const ratio = (DIJ.settled / AST.settled).toFixed(1)
  /** The new idea is looked at from close by, until both searches start. */
  const near = glide(t, split + 0.1, 0.9) * (1 - glide(t, speedAt - 0.7, 0.7))
  const zoom = mix(1, 1.42, near)
  // At near = 1 the middle of the right panel, at 1437.2, is scaled to about 2040.8 and moved back
  // by 1080.8, which puts it at 960. The sum holds only with the transform origin at the top left.
  const closer = `translate(${near * (960 - 1.42 * (PANEL.right + (PANEL.scale * W) / 2))}px, ${-20 * near}px) scale(${zoom})`

  // The run itself tells the panels apart further down: the leftover of the first search is drawn
  // for DIJ, the straight line and its guess for AST.
  const sides = [
    { run: DIJ, color: CYAN, x: PANEL.left, title: txt(props, "dijkstra"), credit: "1959" },
    { run: AST, color: MAGENTA, x: PANEL.right, title: txt(props, "astar"), credit: txt(props, "astarCredit") },
  ]
  // As wide as a panel, so centred text sits in the middle of the panel that has the same left
  // edge.
  const under: CSSProperties = { position: "absolute", width: PANEL.scale * W, textAlign: "center" }

  return (
    <Root scene={props}>
      {sp < 1 && (
        <Svg style={{ opacity: 1 - sp }}>
          <Terrain opacity={0.4} />
          <Roads dim={0.7} />
          <SearchLayer run={DIJ} k={DIJ.settled} ring={0.001} most={1.05 * DIJ.minutes} />
          <g opacity={0.65 * wp}>
            <Wasted />
          </g>
          <RoutePath path={DIJ.path} color={gold} />
          <Pin v={SID} kind="you" gold={gold} t={t} />
          <Pin v={TID} kind="home" gold={gold} />
        </Svg>
      )}
      <Box
        color={RED}
        opacity={wp * (1 - sp)}
        style={{ left: 120, top: 90, fontSize: 38, fontWeight: 800, color: RED }}
      >
        ● {txt(props, "wrong")}
      </Box>
      {sp > 0 && (
        <div style={{ ...FILL, opacity: sp, transform: closer, transformOrigin: "0 0" }}>
          <Svg>
            {sides.map(({ run, color, x }) => (
              <Panel key={x} x={x} color={color}>
                <Terrain opacity={0.4} />
                <Roads dim={0.9} width={2.2} />
                {run === DIJ && before > 0 && (
                  <g opacity={0.5 * before}>
                    <SearchLayer run={DIJ} k={DIJ.settled} ring={0.001} scale={PANEL.scale} color={CYAN} />
                    <Wasted />
                  </g>
                )}
                <SearchLayer run={run} k={Math.min(run.settled, raced)} color={color} scale={PANEL.scale} ring={8} />
                <RoutePath path={run.path} p={sm((t - raceA - run.settled / rate) / 0.5)} color={gold} width={14} />
                <Pin v={SID} kind="you" gold={gold} scale={0.6} t={t} />
                <Pin v={TID} kind="home" gold={gold} scale={0.6} />
                {run === AST && (
                  <g opacity={win(t, guessAt, raceB - 0.2)}>
                    <Line a={P(SID)} b={P(TID)} stroke={MAGENTA} strokeWidth={9} p={sm((t - guessAt) / 0.7)} />
                    <text
                      x={(P(SID).x + P(TID).x) / 2}
                      y={(P(SID).y + P(TID).y) / 2 - 60}
                      textAnchor="middle"
                      fontFamily={MONO}
                      fontSize={74}
                      fontWeight={800}
                      fill="#ffd1ea"
                      stroke="#060a14"
                      strokeWidth={14}
                      paintOrder="stroke"
                    >
                      {fmt(txt(props, "guess"), { t: mmss(guessed) })}
                    </text>
                  </g>
                )}
              </Panel>
            ))}
          </Svg>
          {sides.map(({ run, color, x, title, credit }) => (
            <div key={x}>
              <div style={{ ...under, left: x, top: 48, fontSize: 46, fontWeight: 800, color }}>
                {title}
                <span style={{ marginLeft: 16, fontSize: SMALL, fontWeight: 500, color: muted }}>{credit}</span>
              </div>
              <div style={{ ...under, left: x, top: 658, fontFamily: MONO, opacity: sm((t - raceA + 0.4) / 0.3) }}>
                <div
                  style={{
                    fontSize: 60,
                    lineHeight: 1.15,
                    fontWeight: 800,
                    color: raced < run.settled ? color : "#fff",
                  }}
                >
                  {fmt(txt(props, "checked"), { n: Math.floor(Math.min(run.settled, raced)) })}
                </div>
                <div style={{ fontSize: 32, lineHeight: 1.2, fontWeight: 700, color: gold, opacity: sameP }}>
                  {fmt(txt(props, "same"), { t: mmss(run.minutes) })}
                </div>
              </div>
            </div>
          ))}
          <div
            style={{
              ...under,
              left: PANEL.right,
              top: 566,
              fontFamily: MONO,
              fontSize: 34,
              fontWeight: 700,
              color: "#ffd1ea",
              textShadow: "0 0 8px #060a14, 0 0 8px #060a14",
              opacity: sm((t - speedAt) / 0.3) * (1 - sm((t - raceB + 0.2) / 0.3)),
            }}
          >
            {txt(props, "guessRule")}
          </div>
        </div>
      )}
      <div
        style={{
          position: "absolute",
          left: 820,
          top: 668,
          width: 280,
          padding: "16px 0",
          borderRadius: 20,
          textAlign: "center",
          fontSize: 38,
          fontWeight: 900,
          background: gold,
          color: "#14100a",
          opacity: sameP,
          transform: `scale(${0.8 + 0.2 * sameP})`,
        }}
      >
        {fmt(txt(props, "less"), { x: ratio })}
      </div>
      <Box
        color={MAGENTA}
        opacity={sm((t - ruleAt) / 0.4)}
        style={{
          left: 440,
          top: 784,
          width: 1040,
          padding: "6px 24px",
          textAlign: "center",
          fontFamily: MONO,
          fontSize: 36,
          fontWeight: 700,
          color: text,
        }}
      >
        {txt(props, "rule")}
      </Box>
    </Root>
  )
}

/**
 * In stage pixels; multiplied by CITY.mpp it gives metres. Wasted allows 40 px of slack, about 0.6
 * of a block, so places beside the start are not marked as going the wrong way.
 */
const fromHome = (v: number) => Math.hypot(P(v).x - P(TID).x, P(v).y - P(TID).y)

/** Marks the places that were searched although they lie farther from home than the start. */
const Wasted = () => (
  <g fill={RED}>
    {DIJ.order.map(v => fromHome(v) > fromHome(SID) + 40 && <circle key={v} cx={P(v).x} cy={P(v).y} r={11} />)}
  </g>
)

/** A whole city in a frame. */
function Panel({ x, color, children }: { x: number; color: string; children: ReactNode }) {
  // Clip ids apply to the whole page. The two panels differ in x and so get different ids; with a
  // shared one, both would be cut to the same shape.
  const id = `panel-${Math.round(x)}`
  return (
    <g transform={`translate(${x} ${PANEL.top}) scale(${PANEL.scale})`}>
      <clipPath id={id}>
        <rect width={W} height={H} rx={30} />
      </clipPath>
      <rect width={W} height={H} rx={30} fill="rgba(10,16,30,.9)" stroke={color} strokeOpacity={0.5} strokeWidth={6} />
      <g clipPath={`url(#${id})`}>{children}</g>
    </g>
  )
}

// The crash

const RE = /* @__PURE__ */ search(CITYG, SID, TID, { astar: true, weight: jamWeight })
/** What the old route takes now. */
const OLD_JAMMED = /* @__PURE__ */ AST.pathEdges.reduce((sum, e) => sum + jamWeight(e), 0)
/**
 * Edge n leads from place n to place n + 1, so the cut begins at the place just before the jam.
 * This needs the jammed block to be part of the first route.
 */
const AFTER_JAM = /* @__PURE__ */ AST.path.slice(/* @__PURE__ */ AST.pathEdges.indexOf(JAM.id))

function Traffic(props: SceneInput) {
  const { t, at, start } = cues(props)
  const { gold } = palette(props)
  const crashAt = at("crashCue", start(0, 0.2) + 0.8)
  const blockAt = at("blockCue", start(1, crashAt + 1.5))
  const againAt = at("againCue", start(2, blockAt + 2))
  const rerouteAt = at("rerouteCue", start(3, againAt + 2))

  const crash = sm((t - crashAt) / 0.25)
  // Runs from 0 to 1 as the block slows down. The time at the crash, the time of the old route and
  // the red line all follow it, so they change together.
  const heavy = sm((t - blockAt) / 0.5)
  // The new route starts 1.3 s after the word, just as the second search, which takes until 1.4 s,
  // is finishing.
  const newP = sm((t - againAt - 1.3) / 0.8)
  const reIn = sm((t - rerouteAt + 0.2) / 0.4)
  // Counts up with the jam. A block of 0.27 minutes would go from 0:16 to 2:26.
  const jammed = mmss(mix(JAM.minutes, JAM_FACTOR * JAM.minutes, heavy))
  const street = txt(props, "street")
  // The new route is tested first because heavy stays at 1 after the jam: the old time turns from
  // gold to red and then pale once there is something better.
  const stay = newP > 0 ? "rgba(255,190,190,.6)" : heavy > 0 ? "#ffb0b0" : gold

  return (
    <Root scene={props}>
      <Svg>
        <g transform={camera(ROUTE_VIEW)}>
          <Terrain opacity={0.5} />
          <Roads dim={0.85} />
          <text
            x={P(idOf(11, 6)).x}
            y={P(idOf(11, 6)).y + 36}
            fontSize={24}
            fontWeight={700}
            fill="#9bb0dc"
            letterSpacing={2}
          >
            {street}
          </text>
          <g opacity={1 - 0.75 * newP}>
            <RoutePath path={AST.path} color={gold} opacity={1 - 0.4 * heavy} />
            <RoutePath path={AFTER_JAM} color={RED} dashed={newP > 0} opacity={0.8 * heavy} />
          </g>
          {t > againAt && (
            <g opacity={1 - 0.7 * newP}>
              <SearchLayer
                run={RE}
                k={RE.settled * sm((t - againAt - 0.1) / 1.3)}
                color={MAGENTA}
                scale={ROUTE_VIEW[2]}
                flow={2}
                ring={5}
              />
            </g>
          )}
          <RoutePath path={RE.path} p={newP} color={gold} width={8} />
          {crash > 0 && <Crash t={t} crash={crash} heavy={heavy} time={jammed} />}
          <Pin v={SID} kind="you" gold={gold} scale={1.15} t={t} label={txt(props, "you")} />
          <Pin v={TID} kind="home" gold={gold} scale={1.15} label={txt(props, "home")} />
        </g>
      </Svg>
      <Card
        x={110}
        y={80}
        w={460}
        color={RED}
        big={52}
        title={`${txt(props, "crash")} · ${street}`}
        value={heavy > 0 ? `${mmss(JAM.minutes)} → ${jammed}` : mmss(JAM.minutes)}
        opacity={crash}
      />
      <Box
        color={gold}
        opacity={sm((t - 0.1) / 0.3)}
        style={{ right: 110, top: 80, textAlign: "right", fontFamily: MONO, fontWeight: 800, lineHeight: 1.3 }}
      >
        <div style={{ fontSize: 40, color: stay, textDecoration: newP > 0.5 ? "line-through" : undefined }}>
          {fmt(txt(props, "stay"), { t: mmss(mix(AST.minutes, OLD_JAMMED, heavy)) })}
        </div>
        {newP > 0 && (
          <div style={{ fontSize: 48, color: gold, opacity: newP }}>
            {fmt(txt(props, "reroute"), { t: mmss(RE.minutes) })}
          </div>
        )}
        {reIn > 0 && (
          <div style={{ fontSize: 34, color: GREEN, opacity: reIn }}>
            {fmt(txt(props, "saves"), { t: mmss(OLD_JAMMED - RE.minutes) })}
          </div>
        )}
      </Box>
    </Root>
  )
}

/**
 * The sign grows out of its own centre with crash, while the label with the time waits for heavy.
 * The accident is therefore seen before its effect on the time.
 */
function Crash({ t, crash, heavy, time }: { t: number; crash: number; heavy: number; time: string }) {
  const pulse = 0.5 + 0.5 * Math.sin(9 * t)
  // Everything hangs on the two ends of the jammed block: the red line joins them, and the sign
  // and the label are placed from their middle.
  const [a, b] = [P(JAM.a), P(JAM.b)]
  return (
    <g>
      <g strokeLinecap="round">
        <Line a={a} b={b} stroke={RED} strokeWidth={11} opacity={0.7 + 0.3 * pulse} />
      </g>
      <g transform={`translate(${(a.x + b.x) / 2} ${(a.y + b.y) / 2})`}>
        <circle r={40 + 16 * pulse} fill={RED} opacity={0.18 * crash} />
        <g transform={`translate(0 -58) scale(${crash})`} strokeLinejoin="round">
          <path d="M0,-28L32,26H-32Z" fill={RED} stroke="#fff" strokeWidth={4} />
          <path d="M0,-10V8M0,17V18" stroke="#fff" strokeWidth={6} strokeLinecap="round" />
        </g>
        <g transform="translate(46 2)" opacity={heavy}>
          <rect y={-20} width={104} height={42} rx={8} fill={PLATE} stroke={RED} strokeWidth={2} />
          <text x={52} y={10} textAnchor="middle" fontFamily={MONO} fontSize={28} fontWeight={700} fill="#ffd0d0">
            {time}
          </text>
        </g>
      </g>
    </g>
  )
}
