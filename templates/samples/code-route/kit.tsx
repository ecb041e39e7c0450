import { clamp, easeInOut, type SceneInput, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

declare const meta: { params: Record<string, unknown> }

// The city. Places are pixels of the stage; a fixed scale turns them into metres.

export const CITY = {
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

export type Kind = keyof typeof CITY.speeds
export type Node = { id: number; i: number; j: number; x: number; y: number; alive: boolean }
export type Edge = { id: number; a: number; b: number; len: number; kind: Kind; minutes: number }
/** What a search needs of a city. `vmax` is the top speed in metres a minute. */
export type Graph = {
  nodes: readonly { x: number; y: number }[]
  edges: readonly { minutes: number }[]
  adj: readonly (readonly { to: number; e: number }[])[]
  vmax: number
}

/** Mulberry32. The city must never change, so its generator is its own. */
export function rand32(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let t = state
    t = Math.imul(t ^ (t >>> 15), t | 1)
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61)
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32
  }
}

export const idOf = (i: number, j: number) => j * CITY.cols + i

export const riverY = (x: number) =>
  CITY.y0 + CITY.gap * (CITY.riverRow + 0.5 + 0.16 * Math.sin(x / 260 + 0.7) + 0.06 * Math.sin(x / 97))

const speedOf = (kind: Kind) => (CITY.speeds[kind] * 1000) / 60

function makeCity() {
  const r = rand32(CITY.seed)
  const nodes = makeNodes(r)
  const open = closeStreets(makeEdges(nodes), nodes, r)
  const edges = open.map((edge, id): Edge => {
    const lights = 1 + 0.2 * r()
    return { ...edge, id, minutes: ((edge.len * CITY.mpp) / speedOf(edge.kind)) * lights }
  })
  const vmax = Math.max(...edges.map(({ kind }) => speedOf(kind)))
  return { nodes, edges, adj: neighbours(nodes.length, edges), vmax }
}

function makeNodes(r: () => number): Node[] {
  const { cols, rows, gap, x0, y0, riverRow, park } = CITY
  return Array.from({ length: cols * rows }, (_, id) => {
    const [i, j] = [id % cols, Math.floor(id / cols)]
    const x = x0 + i * gap + (r() - 0.5) * gap * 0.26
    let y = y0 + j * gap + (r() - 0.5) * gap * 0.26
    // Both banks stay clear of the water.
    if (j === riverRow) y = Math.min(y, riverY(x) - 0.34 * gap)
    if (j === riverRow + 1) y = Math.max(y, riverY(x) + 0.34 * gap)
    const inPark = i >= park.col && i < park.col + park.cols && j >= park.row && j < park.row + park.rows
    return { id, i, j, x, y, alive: !inPark }
  })
}

type Road = Omit<Edge, "id" | "minutes">

function makeEdges(nodes: Node[]): Road[] {
  const { cols, rows, riverRow, bridges, avenueRows, avenueCols, boulevard } = CITY
  const roads: Road[] = []
  const join = (a: number, b: number, kind: Kind) => {
    if (!nodes[a].alive || !nodes[b].alive) return
    roads.push({ a, b, kind, len: Math.hypot(nodes[a].x - nodes[b].x, nodes[a].y - nodes[b].y) })
  }
  for (const { id, i, j } of nodes) {
    if (i < cols - 1) join(id, id + 1, avenueRows.includes(j) ? "avenue" : "street")
    if (j === rows - 1) continue
    if (j !== riverRow) join(id, id + cols, avenueCols.includes(i) ? "avenue" : "street")
    else if (bridges.includes(i)) join(id, id + cols, "bridge")
  }
  const { col, row, toCol } = boulevard
  for (let n = 0; n < toCol - col; n++) join(idOf(col + n, row - n), idOf(col + n + 1, row - n - 1), "boulevard")
  return roads
}

/** Dead ends and road works: some streets go, as long as every place can still be reached. */
function closeStreets(roads: Road[], nodes: Node[], r: () => number): Road[] {
  let open = roads
  for (const road of roads) {
    if (road.kind !== "street" || r() >= 0.09) continue
    const without = open.filter(one => one !== road)
    if (isConnected(without, nodes)) open = without
  }
  return open
}

function isConnected(roads: Road[], nodes: Node[]): boolean {
  const adj = neighbours(nodes.length, roads)
  const seen = new Set([0])
  for (const id of seen) for (const { to } of adj[id]) seen.add(to)
  return nodes.every(({ id, alive }) => !alive || seen.has(id))
}

export function neighbours(count: number, edges: readonly { a: number; b: number }[]) {
  const adj = Array.from({ length: count }, (): { to: number; e: number }[] => [])
  for (const [e, { a, b }] of edges.entries()) {
    adj[a].push({ to: b, e })
    adj[b].push({ to: a, e })
  }
  return adj
}

// Searches. A frame never searches: it shows a finished run after its first k steps.

/** Of equal keys, the one that came first leaves first. */
export function heap() {
  const all: { v: number; k: number; s: number }[] = []
  let pushed = 0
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
      let at = all.push({ v, k, s: pushed++ }) - 1
      while (at && before(at, (at - 1) >> 1)) at = swap(at, (at - 1) >> 1)
    },
    pop() {
      if (all.length < 2) return all.pop()
      const top = all[0]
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
export type Update = { step: number; v: number; g: number; from: number; e: number }
export type Run = ReturnType<typeof search>
type Options = { astar?: boolean; weight?: (e: number) => number; stopAtTarget?: boolean }

/** Dijkstra's algorithm, or A*, with a record of every step. */
export function search({ nodes, edges, adj, vmax }: Graph, s: number, t: number, options: Options = {}) {
  const { astar = false, weight = (e: number) => edges[e].minutes, stopAtTarget = true } = options
  const guess = (v: number) =>
    astar ? (Math.hypot(nodes[v].x - nodes[t].x, nodes[v].y - nodes[t].y) * CITY.mpp) / vmax : 0
  const each = <T,>(value: T) => nodes.map(() => value)
  const [g, prev, prevEdge, popAt] = [each(Number.POSITIVE_INFINITY), each(-1), each(-1), each(-1)]
  const order: number[] = []
  const updates: Update[] = []
  const queue = heap()
  const improve = (v: number, time: number, from: number, e: number) => {
    ;[g[v], prev[v], prevEdge[v]] = [time, from, e]
    updates.push({ step: order.length, v, g: time, from, e })
    queue.push(v, time + guess(v))
  }

  improve(s, 0, -1, -1)
  while (queue.size) {
    const u = queue.pop()!.v
    if (popAt[u] >= 0) continue
    popAt[u] = order.length
    order.push(u)
    if (u === t && stopAtTarget) break
    for (const { to, e } of adj[u]) {
      const time = g[u] + weight(e)
      if (popAt[to] < 0 && time < g[to] - 1e-12) improve(to, time, u, e)
    }
  }

  const path: number[] = []
  if (popAt[t] >= 0) for (let v = t; v >= 0; v = prev[v]) path.unshift(v)
  const pathEdges = path.slice(1).map(v => prevEdge[v])
  return { s, t, order, updates, popAt, g, prev, prevEdge, path, pathEdges, settled: order.length, minutes: g[t] }
}

/** What the search knew after k places: how many are settled, and which are waiting at what time. */
export function stateAt({ updates, popAt, settled }: Run, k: number): { done: number; frontier: Update[] } {
  const done = clamp(Math.floor(k), 0, settled)
  const latest = new Map<number, Update>()
  for (const update of updates) {
    if (update.step > done) break
    latest.set(update.v, update)
  }
  return { done, frontier: [...latest.values()].filter(({ v }) => popAt[v] < 0 || popAt[v] >= done) }
}

export const CITYG = /* @__PURE__ */ makeCity()
export const P = (v: number) => CITYG.nodes[v]

export const SID = /* @__PURE__ */ idOf(8, 7)
export const TID = /* @__PURE__ */ idOf(21, 3)

/** The block where the crash happens. */
export const JAM = /* @__PURE__ */ CITYG.edges.find(({ a, b }) => a === idOf(14, 6) && b === idOf(15, 6))!
export const JAM_FACTOR = 9
export const jamWeight = (e: number) => CITYG.edges[e].minutes * (e === JAM.id ? JAM_FACTOR : 1)

export const DIJ = /* @__PURE__ */ search(CITYG, SID, TID)
export const AST = /* @__PURE__ */ search(CITYG, SID, TID, { astar: true })

// The stage and its colours

export const W = 1920
export const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
export const SMALL = 32

export const CYAN = "#45d8ff"
export const MAGENTA = "#ff5fb0"
export const AMBER = "#ffb547"
export const RED = "#ff4b4b"
export const GREEN = "#5cf29a"
export const MONO = 'Menlo, "SF Mono", Consolas, "DejaVu Sans Mono", monospace'

/** The dark ground of everything that is written over the map. */
export const PLATE = "rgba(6,10,20,.84)"

export type Pal = { bg: string; text: string; gold: string; muted: string }

/** The colours of the algorithms are fixed; the rest follows the work's palette. */
export const palette = ({ theme }: SceneInput): Pal => ({
  bg: theme.background || "#060a14",
  text: theme.text || "#eef3ff",
  gold: theme.accent || "#ffd75e",
  muted: theme.muted || "#8d9abb",
})

// Time and text

export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
export const glide = (t: number, from: number, seconds: number) => easeInOut((t - from) / seconds)
/** Fades in from a and out from b. */
export const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
export function cues(props: SceneInput) {
  const s = useScene(props)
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

type Params = Record<string, { default?: unknown } | undefined>
const defaultOf = (key: string) => (meta.params as Params)[key]?.default

export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function list({ params }: SceneInput, key: string): string[] {
  const filled = [params[key], defaultOf(key)].find(value => Array.isArray(value) && value.length)
  return ((filled ?? []) as unknown[]).map(String)
}

/** Fills the places named in braces. */
export const fmt = (template: string, values: Record<string, string | number>) =>
  template.replace(/\{(\w+)\}/g, (_, name) => String(values[name] ?? ""))

export function mmss(minutes: number): string {
  if (!Number.isFinite(minutes)) return "∞"
  const seconds = Math.round(minutes * 60)
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`
}

export const typed = (text: string, p: number) => text.slice(0, Math.round(clamp(p) * text.length))

// Layers

export const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

type RootProps = { scene: SceneInput; in?: number; out?: number; vignette?: number; children: ReactNode }

/** The root of every scene: one stage of 1920 × 1080, scaled into the frame. */
export function Root({ scene, in: inS = 0.15, out = 0.2, vignette = 0.5, children }: RootProps) {
  const { frame, durationInFrames, fps, width, height, fonts } = scene
  const edge = Math.min(sm(frame / fps / inS), sm((durationInFrames - frame) / fps / out))
  // At a cut the picture gets darker, but never black: the film would flash.
  const opacity = 0.5 + 0.5 * edge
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

export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, ...style }}>
      {children}
    </svg>
  )
}

type CanvasProps = { frame: number; draw: (ctx: CanvasRenderingContext2D) => void }

export function Canvas({ frame, draw }: CanvasProps) {
  return <canvas ref={useCanvas(frame, draw)} width={W} height={H} style={FILL} />
}

/** The place of the city at the middle of the stage, and how near it is. */
export type Cam = readonly [x: number, y: number, zoom: number]

export const camera = ([x, y, zoom]: Cam) => `translate(${W / 2} ${H / 2}) scale(${zoom}) translate(${-x} ${-y})`
export const lerpCam = (a: Cam, b: Cam, p: number): Cam => [mix(a[0], b[0], p), mix(a[1], b[1], p), mix(a[2], b[2], p)]

export function Terrain({ opacity = 1, park = true }: { opacity?: number; park?: boolean }) {
  const { x0, y0, gap } = CITY
  const river = Array.from({ length: 117 }, (_, i) => `${20 * i - 200},${riverY(20 * i - 200).toFixed(1)}`).join(" ")
  const line = { points: river, fill: "none", strokeLinecap: "round" } as const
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
  const light = mix(fast ? 1.6 : 1.5, 1, mapness)
  return `rgb(${(fast ? [61, 85, 136] : [42, 58, 94]).map(v => Math.round(v * light))})`
}

type RoadsProps = { mapness?: number; nodes?: number; dim?: number; lit?: boolean; width?: number }

/** The city as a map (mapness 1: wide roads) or as a graph (0: lines and dots). */
export function Roads({ mapness = 0, nodes = 1, dim = 1, lit = false, width = 1 }: RoadsProps) {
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
          const dot = { r: mix(5.2, 11, mapness) * out3(q), fill: mapness > 0.5 ? "#c4d6ff" : "#7f90b8", opacity: dim }
          return alive && q > 0 && <circle key={id} cx={x} cy={y} {...dot} />
        })}
    </g>
  )
}

type Spot = { x: number; y: number }
type LineProps = { a: Spot; b: Spot; p?: number; stroke: string; strokeWidth: number; opacity?: number }

/** A straight line, drawn for a share of its length. */
export const Line = ({ a, b, p = 1, ...look }: LineProps) => (
  <line x1={a.x} y1={a.y} x2={mix(a.x, b.x, p)} y2={mix(a.y, b.y, p)} {...look} />
)

/** From cyan near the start to violet at `most` minutes. */
export function waveColor(minutes: number, most: number): string {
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
export function SearchLayer(props: SearchProps) {
  const { run, k, color, labels = 0, flow = 3, ring = 7, scale = 1, most = 6 } = props
  const { done, frontier } = stateAt(run, k)
  const settled = run.order.slice(0, done).map((v, idx) => {
    return { v, idx, age: k - idx, c: color ?? waveColor(run.g[v], most) }
  })
  const waiting = done ? frontier : []
  const root = Math.sqrt(scale)
  const type = { fontFamily: MONO, fontWeight: 700, fontSize: 26 / scale, textAnchor: "middle" } as const
  return (
    <g strokeLinecap="round">
      {settled.map(({ v, idx, age, c }) => (
        <g key={v} stroke={c}>
          {CITYG.adj[v].map(({ to, e }) => {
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
export function RoutePath({ path, p = 1, color, width = 7, dashed = false, opacity = 1 }: RouteProps) {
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
  const lengths = points.slice(1).map(({ x, y }, i) => Math.hypot(x - points[i].x, y - points[i].y))
  let left = p * lengths.reduce((sum, length) => sum + length, 0)
  const drawn = [points[0]]
  for (const [i, length] of lengths.entries()) {
    const share = Math.min(1, left / length)
    drawn.push({ x: mix(points[i].x, points[i + 1].x, share), y: mix(points[i].y, points[i + 1].y, share) })
    if (left <= length) break
    left -= length
  }
  return drawn.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`).join(" ")
}

type PinProps = { v: number; kind: "you" | "home"; gold: string; scale?: number; t?: number; label?: string }

export function Pin({ v, kind, gold, scale = 1, t = 0, label }: PinProps) {
  const home = kind === "home"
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
export function Box({ style, color, opacity, children }: BoxProps) {
  if (opacity <= 0) return null
  // Above the vignette, which would darken what is written in the corners.
  const place: CSSProperties = { position: "absolute", zIndex: 1, boxSizing: "border-box" }
  const look: CSSProperties = {
    background: PLATE,
    border: `2px solid ${color}66`,
    borderRadius: 18,
    padding: "18px 24px",
  }
  return <div style={{ ...place, ...look, opacity, ...style }}>{children}</div>
}

type CardProps = { x: number; y: number; w: number; color: string; opacity?: number; align?: "left" | "center" }
type CardText = { title?: string; value?: string; note?: string; big?: number }

export function Card({ x, y, w, color, opacity = 1, align, title, value, note, big = 64 }: CardProps & CardText) {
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
export function waitingList(run: Run, k: number, rows = 5): Update[] {
  return stateAt(run, k)
    .frontier.sort((a, b) => a.g - b.g || a.v - b.v)
    .slice(0, rows)
}
