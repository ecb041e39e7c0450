// The algorithm itself: how it was thought up in a café, and how it runs on nine intersections.

export const meta = {
  params: {
    mode: {
      label: "画面",
      type: "select",
      options: [
        { value: "cafe", label: "咖啡馆" },
        { value: "steps", label: "一步一步" },
      ],
    },
    place: { label: "地点", type: "text", default: "Amsterdam", maxLength: 30, help: "咖啡馆：年份下方" },
    year: { label: "年份", type: "text", default: "1956", maxLength: 12, help: "咖啡馆：最大的字" },
    from: { label: "出发城市", type: "text", default: "Rotterdam", maxLength: 24, help: "咖啡馆：图的一端" },
    to: { label: "到达城市", type: "text", default: "Groningen", maxLength: 24, help: "咖啡馆：图的另一端" },
    question: {
      label: "问题",
      type: "text",
      default: "What is the shortest way from {from} to {to}?",
      maxLength: 60,
      help: "咖啡馆：{from} 和 {to} 是两座城市",
    },
    minutes: { label: "用时", type: "text", default: "20 minutes", maxLength: 20, help: "咖啡馆：写在钟下方" },
    published: {
      label: "发表",
      type: "text",
      default: "Published in 1959: Numerische Mathematik 1, pp. 269–271",
      maxLength: 80,
      help: "咖啡馆：左下角",
    },
    name: { label: "人名", type: "text", default: "Edsger W. Dijkstra", maxLength: 40, help: "咖啡馆：地点下方" },
    life: { label: "生卒年", type: "text", default: "1930–2002", maxLength: 20, help: "咖啡馆：写在人名后" },
    sitsCue: { label: "坐下卡点词", type: "text", default: "sits", maxLength: 24, help: "咖啡馆：画出杯子" },
    coffeeCue: { label: "想法卡点词", type: "text", default: "wonders", maxLength: 24, help: "咖啡馆：出现想法" },
    minutesCue: {
      label: "时间卡点词",
      type: "text",
      default: "Twenty minutes",
      maxLength: 24,
      help: "咖啡馆：钟走起来",
    },
    pencilCue: { label: "铅笔卡点词", type: "text", default: "pencil", maxLength: 24, help: "咖啡馆：划掉铅笔和纸" },
    code: {
      label: "伪代码",
      type: "list",
      default: [
        "dist[S] = 0, all others = ∞",
        "until home is visited:",
        "  u = closest unvisited",
        "  visit u        # final",
        "  for each road u–v, w:",
        "    if dist[u]+w < dist[v]:",
        "      dist[v] = dist[u]+w",
      ],
      min: 7,
      max: 7,
      maxLength: 40,
      help: "一步一步：正在执行的一行加亮",
    },
    queue: {
      label: "队列标题",
      type: "text",
      default: "Waiting, closest first",
      maxLength: 30,
      help: "一步一步：右下的面板",
    },
    next: { label: "下一个", type: "text", default: "← next", maxLength: 12, help: "一步一步：标在第一行后面" },
    unit: {
      label: "单位",
      type: "text",
      default: "numbers on roads: minutes",
      maxLength: 40,
      help: "一步一步：左下角",
    },
    final: { label: "确定", type: "text", default: "final", maxLength: 16, help: "一步一步：勾的含义" },
    zeroCue: { label: "写零卡点词", type: "text", default: "zero", maxLength: 24, help: "一步一步：起点写 0" },
    infinityCue: {
      label: "无穷卡点词",
      type: "text",
      default: "infinity",
      maxLength: 24,
      help: "一步一步：别处写无穷",
    },
    visitCue: { label: "访问卡点词", type: "text", default: "visit", maxLength: 24, help: "一步一步：访问起点" },
    roadsCue: { label: "看路卡点词", type: "text", default: "roads", maxLength: 24, help: "一步一步：查看相连的路" },
    shorterCue: {
      label: "更短卡点词",
      type: "text",
      default: "shorter",
      maxLength: 24,
      help: "一步一步：访问第二个路口",
    },
    writeCue: { label: "改写卡点词", type: "text", default: "cross out", maxLength: 24, help: "一步一步：划掉旧数" },
    repeatCue: { label: "重复卡点词", type: "text", default: "repeat", maxLength: 24, help: "一步一步：越来越快" },
    finalCue: { label: "确定卡点词", type: "text", default: "final", maxLength: 24, help: "一步一步：打上勾" },
    detourCue: { label: "绕路卡点词", type: "text", default: "detour", maxLength: 24, help: "一步一步：搜索结束" },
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
/** What a search needs of a city. `vmax` is the top speed in metres a minute. */
type Graph = {
  /**
   * Pixel positions on the stage. Only the A* guess reads the coordinates; the plain search uses
   * just the number of nodes.
   */
  nodes: readonly { x: number; y: number }[]
  /**
   * A road is known by its index in this array, and that index is what `adj`, `prevEdge` and
   * `pathEdges` hold.
   */
  edges: readonly { minutes: number }[]
  /**
   * Indexed by node. Each entry gives the node at the far end of a road and `e`, the index of that
   * road in `edges`.
   */
  adj: readonly (readonly { to: number; e: number }[])[]
  vmax: number
}

/**
 * Builds the adjacency lists for roads that can be used both ways. `a` and `b` must be below
 * `count`, since the lists are made up front and indexed directly.
 */
function neighbours(count: number, edges: readonly { a: number; b: number }[]) {
  const adj = Array.from({ length: count }, (): { to: number; e: number }[] => [])
  for (const [e, { a, b }] of edges.entries()) {
    // Both directions share the index `e`, so a road has one weight and one identity whichever end
    // the search comes from. The order of `edges` becomes the order in which a place's roads are
    // looked at, which also settles ties.
    adj[a].push({ to: b, e })
    adj[b].push({ to: a, e })
  }
  return adj
}

// Searches. A frame never searches: it shows a finished run after its first k steps.

/** Of equal keys, the one that came first leaves first. */
function heap() {
  // A binary min-heap in an array: the parent of slot i is (i - 1) >> 1 and its children are 2i +
  // 1 and 2i + 2. `v` is the place, `k` its key and `s` a serial number.
  const all: { v: number; k: number; s: number }[] = []
  // Counts pushes over the whole life of the heap and does not go down on a pop, so two entries
  // cannot share a serial number and the order is total.
  let pushed = 0
  // Takes slots, not entries. The serial number decides between equal keys; without it the order
  // of ties would depend on the shape of the heap.
  const before = (a: number, b: number) => all[a].k < all[b].k || (all[a].k === all[b].k && all[a].s < all[b].s)
  // Returns the second slot, so that both sift loops can go on from where the moved entry now
  // stands.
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
      // Climbs while the new entry beats its parent. `at` is 0 at the root, which ends the loop
      // before a parent slot of -1 could be read.
      while (at && before(at, (at - 1) >> 1)) at = swap(at, (at - 1) >> 1)
    },
    pop() {
      // With one entry there is nothing to reorder, and an empty heap gives undefined. This also
      // guarantees that the pop below leaves at least one entry in the array.
      if (all.length < 2) return all.pop()
      const top = all[0]
      // The last entry fills the hole at the root, which keeps the array free of gaps, and then
      // sinks to its proper level.
      all[0] = all.pop()!
      for (let at = 0; ; ) {
        let first = at
        // After both children are tried, `first` is the slot that should leave soonest among the
        // parent and its children. Swapping with the other child would put a later entry above an
        // earlier one.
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
 * By default this is Dijkstra's algorithm with the roads' own minutes, ending at the target.
 * `weight` gets an edge index and replaces the minutes; it must not return negative numbers,
 * because a settled place is not opened again.
 */
type Options = { astar?: boolean; weight?: (e: number) => number; stopAtTarget?: boolean }

/** Dijkstra's algorithm, or A*, with a record of every step. */
function search({ nodes, edges, adj, vmax }: Graph, s: number, t: number, options: Options = {}) {
  const { astar = false, weight = (e: number) => edges[e].minutes, stopAtTarget = true } = options
  // A lower bound on the minutes still to go: the straight line driven at top speed. With `vmax`
  // 600, a distance of 100 pixels is 230 metres, or about 0.38 minutes. A* finds the shortest
  // route only if no road is quicker than this bound. Without A* the guess is 0 and the key is the
  // plain time.
  const guess = (v: number) =>
    astar ? (Math.hypot(nodes[v].x - nodes[t].x, nodes[v].y - nodes[t].y) * CITY.mpp) / vmax : 0
  // Makes a new array at each call, so the four tables below do not share storage.
  const each = <T,>(value: T) => nodes.map(() => value)
  // Infinity means that no way is known yet. In the other three, -1 means no previous place, no
  // previous road and not settled; 0 cannot serve for that, as it is a valid index.
  const [g, prev, prevEdge, popAt] = [each(Number.POSITIVE_INFINITY), each(-1), each(-1), each(-1)]
  const order: number[] = []
  const updates: Update[] = []
  const queue = heap()
  // Records a better time without looking for the place's older queue entry. The older entry stays
  // in the heap with its larger key and is thrown away when it surfaces.
  const improve = (v: number, time: number, from: number, e: number) => {
    ;[g[v], prev[v], prevEdge[v]] = [time, from, e]
    updates.push({ step: order.length, v, g: time, from, e })
    queue.push(v, time + guess(v))
  }

  // The start has no previous place or road. Its update is the only one with step 0, which
  // `valuesAt` uses to tell it from the rest.
  improve(s, 0, -1, -1)
  while (queue.size) {
    const u = queue.pop()!.v
    // Skips an outdated entry. On the nine intersections B is queued at 4 and then at 3; it is
    // settled at 3, and the entry with 4 is dropped here.
    if (popAt[u] >= 0) continue
    // The position must be read before the push, so that `order[popAt[u]]` is `u`. The roads are
    // looked at after the push, so updates made from `u` carry step popAt[u] + 1.
    popAt[u] = order.length
    order.push(u)
    // The target counts as final when it leaves the queue, not when it first gets a time: H is
    // first reached at 13 but settled at 11. Its own roads are not looked at.
    if (u === t && stopAtTarget) break
    for (const { to, e } of adj[u]) {
      const time = g[u] + weight(e)
      // The small margin stops rounding noise from passing for a better time, so of two equally
      // quick ways the one found first is kept.
      if (popAt[to] < 0 && time < g[to] - 1e-12) improve(to, time, u, e)
    }
  }

  const path: number[] = []
  // Follows `prev` back from the target until the -1 of the start. For a target that was not
  // reached the path stays empty, and `minutes` is Infinity.
  if (popAt[t] >= 0) for (let v = t; v >= 0; v = prev[v]) path.unshift(v)
  // The start is left out because its `prevEdge` is -1. The result therefore has one entry fewer
  // than the path, or none if start and target are the same.
  const pathEdges = path.slice(1).map(v => prevEdge[v])
  // `settled` counts the places that were visited, not the length of the route.
  return { s, t, order, updates, popAt, g, prev, prevEdge, path, pathEdges, settled: order.length, minutes: g[t] }
}

// The stage and its colours

const W = 1920
const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
const SMALL = 32

/**
 * Cyan marks what is visited or running now, amber what has a value but still waits. Colours
 * handed to `Box` must be six-digit hex, since it appends two digits for transparency.
 */
const CYAN = "#45d8ff"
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
 * Fast at first and slow at the end: halfway through the time it gives 0.875.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p
/**
 * Takes all times in seconds.
 */
const glide = (t: number, from: number, seconds: number) => easeInOut((t - from) / seconds)

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  // In seconds, like all the times that this object hands out.
  const dur = props.durationInFrames / props.fps
  return {
    t: props.frame / props.fps,
    dur,
    /** The moment of the phrase that a param holds. */
    at(key: string, fallback: number) {
      const phrase = txt(props, key)
      // An emptied param skips the lookup and takes the fallback. `??` and not `||` is needed,
      // because a cue at second 0 is a valid time.
      return (phrase ? s.cue(phrase) : undefined) ?? fallback
    },
    start: (i: number, fallback: number) => s.sentence(i)?.start ?? fallback,
    // The end of the scene stands in for a sentence that is not there.
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
  }
}

type Params = Record<string, { default?: unknown } | undefined>
/**
 * The scene reads its defaults from `meta`, so they are written once. A key that is unknown, or
 * has no default as with `mode`, gives undefined.
 */
const defaultOf = (key: string) => (meta.params as Params)[key]?.default

/**
 * A string counts as set even when it is empty, so a text can be cleared on purpose. Only a value
 * of another type falls back to the default.
 */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  // Unlike a text, an empty list does count as not set and is replaced by the default.
  const filled = [params[key], defaultOf(key)].find(value => Array.isArray(value) && value.length)
  return ((filled ?? []) as unknown[]).map(String)
}

/** Fills the places named in braces. */
const fmt = (template: string, values: Record<string, string | number>) =>
  template.replace(/\{(\w+)\}/g, (_, name) => String(values[name] ?? ""))

/**
 * Shows the first part of a text as if it were being typed: at 0.5, "1956" gives "19".
 */
const typed = (text: string, p: number) => text.slice(0, Math.round(clamp(p) * text.length))

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/**
 * `in` and `out` are the lengths of the fades in seconds, and `vignette` is the darkness of the
 * corners from 0 to 1.
 */
type RootProps = { scene: SceneInput; in?: number; out?: number; vignette?: number; children: ReactNode }

/** The root of every scene: one stage of 1920 × 1080, scaled into the frame. */
function Root({ scene, in: inS = 0.15, out = 0.2, vignette = 0.5, children }: RootProps) {
  const { frame, durationInFrames, fps, width, height, fonts } = scene
  // The smaller of the two fades wins, so a scene that is shorter than both of them together still
  // starts and ends dimmed.
  const edge = Math.min(sm(frame / fps / inS), sm((durationInFrames - frame) / fps / out))
  // At a cut the picture gets darker, but never black: the film would flash.
  const opacity = 0.5 + 0.5 * edge
  // The smaller ratio keeps the whole stage in view. A frame of 1280 × 1280 gives k = 0.667, so
  // the stage is 1280 × 720 with 280 pixels of background above and below. The offsets in `place`
  // hold only with the transform origin at the top left.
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
  // The view box has the size of the stage, so one unit of the drawing is one stage pixel and HTML
  // layers line up with it.
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, ...style }}>
      {children}
    </svg>
  )
}

type Spot = { x: number; y: number }
/**
 * `p` is the share that is drawn, measured from `a`. Swapping `a` and `b` makes the line grow from
 * the other end.
 */
type LineProps = { a: Spot; b: Spot; p?: number; stroke: string; strokeWidth: number; opacity?: number }

/** A straight line, drawn for a share of its length. */
const Line = ({ a, b, p = 1, ...look }: LineProps) => (
  <line x1={a.x} y1={a.y} x2={mix(a.x, b.x, p)} y2={mix(a.y, b.y, p)} {...look} />
)

type BoxProps = { style: CSSProperties; color: string; opacity: number; children: ReactNode }

/** A dark plate over the map. */
function Box({ style, color, opacity, children }: BoxProps) {
  if (opacity <= 0) return null
  // Above the vignette, which would darken what is written in the corners.
  const place: CSSProperties = { position: "absolute", zIndex: 1, boxSizing: "border-box" }
  // The 66 after the colour is the alpha of an eight-digit hex colour, about 40%.
  const look: CSSProperties = {
    background: PLATE,
    border: `2px solid ${color}66`,
    borderRadius: 18,
    padding: "18px 24px",
  }
  // `style` comes last, so a caller can replace the padding and anything else that is set here.
  return <div style={{ ...place, ...look, opacity, ...style }}>{children}</div>
}
// end of kit

export default function RouteSteps(props: SceneInput) {
  // Any mode other than "cafe", a missing one included, shows the steps.
  return props.params.mode === "cafe" ? <Cafe {...props} /> : <Steps {...props} />
}

// Nine intersections

const NAMES = "SABCDEFGH"
/**
 * An index into both `NAMES` and `POS`, which must keep the same order. Index 0 is the start.
 */
const HOME = 8
// biome-ignore format: a table
const POS: Spot[] = [
  { x: 230, y: 500 }, { x: 446, y: 290 }, { x: 473, y: 690 }, { x: 716, y: 380 }, { x: 734, y: 760 },
  { x: 959, y: 590 }, { x: 968, y: 250 }, { x: 1166, y: 410 }, { x: 1184, y: 760 },
]
/**
 * Each code is two letters of `NAMES` and one digit: "SA2" becomes a = 0, b = 1, minutes = 2. Only
 * the third character is read, so a road cannot take more than 9 minutes here.
 */
const ROADS = /* @__PURE__ */ "SA2 SB4 AB1 AC6 BC4 BD3 DE2 DH7 CE3 CF2 EH3 EG4 FG1 GH2"
  .split(" ")
  .map(([a, b, minutes]) => {
    return { a: NAMES.indexOf(a), b: NAMES.indexOf(b), minutes: Number(minutes) }
  })
/**
 * Searched once, when the module loads. The order is S A B D C E F G H and the route S→A→B→D→E→H
 * takes 2 + 1 + 3 + 2 + 3 = 11. H comes last, so all nine places are settled. The timing depends
 * on that: a place with `popAt` -1 would have no entry in `pops` or `looks`.
 */
const RUN = /* @__PURE__ */ search(
  { nodes: POS, edges: ROADS, adj: /* @__PURE__ */ neighbours(POS.length, ROADS), vmax: 1 },
  0,
  HOME,
)

/** When each place is visited, and when its roads are looked at. The first two steps follow the narration. */
function beatsOf(props: SceneInput) {
  // Each fallback builds on the beat before it, so a word that the narration leaves out still gets
  // a moment after its predecessor. With no cue or sentence found, the beats fall at 1.1, 2.3,
  // 3.8, 5.6, 6.6, 7.6, 8.6, 11.1 and 12.6 seconds.
  const { at, start } = cues(props)
  const zero = at("zeroCue", start(0, 0.3) + 0.8)
  const infinity = at("infinityCue", start(2, zero + 1.2))
  const visit = at("visitCue", infinity + 1.5)
  const roads = at("roadsCue", visit + 1.8)
  const shorter = at("shorterCue", roads + 1)
  const write = at("writeCue", shorter + 1)
  const repeat = at("repeatCue", write + 1)
  const final = at("finalCue", repeat + 2.5)
  const detour = at("detourCue", final + 1.5)

  const a = repeat + 0.15
  // The last seven visits get at least 2.5 seconds, even if the word for the detour comes early.
  const b = Math.max(a + 2.5, detour - 0.6)
  // Spreads the seven visits from `a` to `b`. The exponent below 1 makes the gaps shrink, so the
  // search seems to speed up. The divisor is settled - 3 because seven visits have six gaps, which
  // puts the last one exactly on `b`.
  const faster = RUN.order.slice(2).map((_, i) => a + (b - a) * (i / (RUN.settled - 3)) ** 0.85)
  const pops = [visit + 0.45, shorter - 0.25, ...faster]
  // Runs parallel to `pops`: entry k belongs to the k-th visited place. The delay of 0.32 must
  // stay under the shortest gap, which is about 0.36 seconds when the span is 2.5, or a place
  // would be visited before the previous one's roads were looked at.
  const looks = [roads + 0.1, write - 0.1, ...faster.map(time => time + 0.32)]
  return { zero, infinity, roads, final, pops, looks }
}

/** The line of the pseudocode that runs at a moment. */
function lineAt(t: number, { infinity, pops, looks }: ReturnType<typeof beatsOf>): number {
  // Minus infinity stands for "not yet", so the comparisons below need no special case before the
  // first visit.
  const pop = pops.findLast(time => time <= t) ?? Number.NEGATIVE_INFINITY
  const look = looks.findLast(time => time <= t) ?? Number.NEGATIVE_INFINITY
  // Once home has been visited, the highlight goes back to the condition of the loop and stays
  // there.
  if (t > pops[pops.length - 1] + 0.4) return 1
  if (pop > look) return t - pop < 0.22 ? 2 : 3
  if (look > 0) return t - look < 0.12 ? 4 : t - look < 0.24 ? 5 : 6
  return t < infinity + 0.6 ? 0 : 1
}

/**
 * `since` is the second at which the value was written. `before` is missing for a first value, and
 * this is how `Spotted` knows that nothing has to be crossed out.
 */
type Value = { v: number; g: number; since: number; before?: number }

/** The value that stands in every place by now, and the one that it replaced. */
function valuesAt(t: number, zero: number, looks: number[]): Map<number, Value> {
  const shown = new Map<number, Value>()
  for (const { v, g, step } of RUN.updates) {
    // An update with step k was found from the k-th visited place, whose roads are looked at in
    // looks[k - 1]. Step 0 is the start's own 0.
    const since = step ? looks[step - 1] : zero
    // Stopping early is right only because updates are stored by rising step and `looks` rises
    // too.
    if (since > t) break
    // Reads the old value before the map is overwritten. B gets 4 from S, and when the roads of A
    // are looked at it becomes 3 with `before` 4.
    shown.set(v, { v, g, since, before: shown.get(v)?.g })
  }
  return shown
}

/**
 * Everything on the screen is worked out from the current time and the finished `RUN`. No state is
 * kept between frames, so they can be rendered in any order.
 */
function Steps(props: SceneInput) {
  const { t } = cues(props)
  const { gold, bg, muted } = palette(props)
  const beats = beatsOf(props)
  const { zero, infinity, roads, final, pops, looks } = beats
  const values = valuesAt(t, zero, looks)
  // Goes from the place to its position in the visiting order, and from there to the moment of
  // that visit.
  const visited = (v: number) => t >= pops[RUN.popAt[v]]
  // Places that have a value but are not visited yet, the smallest first. This is the queue
  // without its outdated entries, so the top row is the place that will be visited next.
  const waiting = [...values.values()].filter(({ v }) => !visited(v)).sort((a, b) => a.g - b.g || a.v - b.v)
  const active = lineAt(t, beats)
  const ticks = sm((t - final) / 0.3)
  // The route starts to show 0.2 seconds after home is visited, when its value can no longer
  // change.
  const route = sm((t - pops[pops.length - 1] - 0.2) / 0.9)
  const panel: CSSProperties = { left: 1215, width: 655, fontFamily: MONO }

  return (
    <Root scene={props} vignette={0.35}>
      <Svg style={{ opacity: sm((t - 0.05) / 0.4) }}>
        <g transform="translate(-110 30)" strokeLinecap="round">
          {ROADS.map(({ a, b }, e) => (
            <g key={`${a}-${b}`}>
              <Line a={POS[a]} b={POS[b]} stroke="#3a4a6e" strokeWidth={5} />
              {route > 0 && RUN.pathEdges.includes(e) && (
                <Line a={POS[a]} b={POS[b]} stroke={gold} strokeWidth={10} opacity={route} />
              )}
              {[a, b].map(from => {
                // A pulse runs out along a road for 0.7 seconds when the place at one end is
                // looked at. Each end is tested separately, so a road can light up once from
                // either side.
                const age = (t - looks[RUN.popAt[from]]) / 0.7
                if (!(age >= 0 && age < 1)) return null
                // The line grows from its first point, so the place being looked at has to come
                // first, however the road is stored.
                const [near, far] = from === a ? [a, b] : [b, a]
                return (
                  <Line
                    key={from}
                    a={POS[near]}
                    b={POS[far]}
                    p={out3(age)}
                    stroke={CYAN}
                    strokeWidth={8}
                    opacity={1 - age}
                  />
                )
              })}
            </g>
          ))}
          {ROADS.map(({ a, b, minutes }, e) => (
            <g key={`${a}-${b}`} transform={`translate(${(POS[a].x + POS[b].x) / 2} ${(POS[a].y + POS[b].y) / 2})`}>
              <rect x={-20} y={-18} width={40} height={36} rx={8} fill={bg} />
              <text
                y={10}
                {...DIGITS}
                fontSize={SMALL}
                fill={route > 0 && RUN.pathEdges.includes(e) ? gold : "#c3cde6"}
              >
                {minutes}
              </text>
            </g>
          ))}
          {POS.map((spot, v) => (
            <Spotted
              key={NAMES[v]}
              v={v}
              spot={spot}
              value={values.get(v)}
              age={t - pops[RUN.popAt[v]]}
              t={t}
              unknown={t >= infinity}
              ticks={ticks}
              gold={gold}
            />
          ))}
        </g>
      </Svg>
      <Box
        color={CYAN}
        opacity={sm((t - zero + 0.4) / 0.4)}
        style={{ ...panel, top: 60, padding: 14, fontSize: 36, lineHeight: 1.6, whiteSpace: "pre" }}
      >
        {list(props, "code").map((line, i) => (
          <div
            key={line}
            style={{ ...CODE_LINE, ...(i === active ? { background: CYAN, color: "#061018", fontWeight: 800 } : {}) }}
          >
            {line}
          </div>
        ))}
      </Box>
      <Box color={AMBER} opacity={sm((t - roads) / 0.4)} style={{ ...panel, top: 514, minHeight: 130 }}>
        <div style={{ fontFamily: props.fonts.text, fontSize: 32, fontWeight: 800, color: AMBER }}>
          {txt(props, "queue")}
        </div>
        {waiting.slice(0, 4).map(({ v, g }, i) => (
          <div key={v} style={{ fontSize: 36, lineHeight: 1.35, color: i ? "rgba(255,246,224,.7)" : "#fff6e0" }}>
            {NAMES[v]} {String(g).padStart(3)} {i ? "" : ` ${txt(props, "next")}`}
          </div>
        ))}
      </Box>
      <Svg>
        <text x={90} y={116} fontSize={32} fill={muted}>
          {txt(props, "unit")}
        </text>
        <g opacity={ticks} transform="translate(1250 788)">
          <Tick x={0} y={0} />
          <text x={34} y={11} fontSize={32} fontWeight={700} fill={CYAN}>
            = {txt(props, "final")}
          </text>
        </g>
        <text x={1230} y={848} fontFamily={MONO} fontSize={42} fontWeight={800} fill={gold} opacity={route}>
          {RUN.path.map(v => NAMES[v]).join("→")} = {RUN.minutes}
        </text>
      </Svg>
    </Root>
  )
}

/**
 * `as const` keeps "middle" a literal type, which the SVG prop requires. The constants below the
 * components are read only at render time, when the whole module has been evaluated.
 */
const DIGITS = { textAnchor: "middle", fontFamily: MONO, fontWeight: 700 } as const
const CODE_LINE: CSSProperties = { padding: "0 10px", borderRadius: 8, color: "#cfd9f0" }

const Tick = ({ x, y }: Spot) => (
  <g transform={`translate(${x} ${y})`}>
    <circle r={17} fill={CYAN} />
    <path
      d="M-8,0L-2,7L8,-7"
      fill="none"
      stroke="#061018"
      strokeWidth={4.5}
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  </g>
)

type SpottedProps = {
  v: number
  spot: Spot
  value?: Value
  /** Seconds since it was visited; below 0 before. */
  age: number
  t: number
  /**
   * From this moment a place without a value shows ∞; before that it stays blank.
   */
  unknown: boolean
  /**
   * The share of the fade-in of the ticks, from 0 to 1. It is common to all places, so ticks on
   * visited places appear together.
   */
  ticks: number
  gold: string
}

/** One intersection with its value, and beside it the value that was crossed out. */
function Spotted({ v, spot, value, age, t, unknown, ticks, gold }: SpottedProps) {
  const visited = age >= 0
  // Visited wins over having a value, because a visited place has one too. `value` is an object,
  // so the 0 of the start still counts as a value.
  const rim = visited ? CYAN : value ? AMBER : "#50608a"
  // The replaced number stays for 0.9 seconds and then fades within half a second. The result is 0
  // when nothing was replaced, and the crossed-out number is then not drawn at all.
  const old = value?.before === undefined ? 0 : 1 - sm((t - value.since - 0.9) / 0.5)
  return (
    <g transform={`translate(${spot.x} ${spot.y})`}>
      {visited && age < 0.6 && (
        <circle r={46 + 50 * out3(age / 0.6)} fill="none" stroke={CYAN} strokeWidth={4} opacity={1 - age / 0.6} />
      )}
      <circle r={44} fill={visited ? "#0c3440" : "#101a30"} stroke={rim} strokeWidth={visited ? 5 : 4} />
      <text
        y={-58}
        {...DIGITS}
        stroke="#060a14"
        strokeWidth={8}
        paintOrder="stroke"
        fontSize={32}
        fill={v === 0 ? GREEN : v === HOME ? gold : "#b9c8ee"}
      >
        {NAMES[v]}
      </text>
      <text y={14} {...DIGITS} fontSize={40} fill={visited ? "#f4f8ff" : value ? "#ffdca0" : "#7c8bb0"}>
        {value ? value.g : unknown ? "∞" : ""}
      </text>
      {old > 0 && (
        <g opacity={old}>
          <text x={76} y={12} {...DIGITS} fontSize={34} fill="#ff9a9a">
            {value?.before}
          </text>
          <path d={value!.before! > 9 ? "M50,0H102" : "M60,0H92"} stroke={RED} strokeWidth={5} />
        </g>
      )}
      {visited && ticks > 0 && (
        <g opacity={ticks}>
          <Tick x={34} y={34} />
        </g>
      )}
    </g>
  )
}

// The café

const CREAM = "#f4e6cc"
const SERIF = 'Georgia, "Times New Roman", "Noto Serif", serif'
// biome-ignore format: a table
const TOWNS: Spot[] = [
  { x: 1180, y: 700 }, { x: 1300, y: 560 }, { x: 1440, y: 640 }, { x: 1380, y: 420 },
  { x: 1560, y: 480 }, { x: 1520, y: 300 }, { x: 1680, y: 360 }, { x: 1690, y: 220 },
]
/**
 * Pairs of indices into `TOWNS`, one digit each, so this notation reaches no further than town 9.
 */
const LINKS = ["01", "02", "12", "13", "24", "34", "35", "46", "56", "57", "67"].map(([a, b]) => [Number(a), Number(b)])
/**
 * A route chosen by hand, not searched. Each pair of neighbours in it must also be in `LINKS` (01,
 * 13, 35, 57), or the gold line would run where there is no road.
 */
const BEST = [0, 1, 3, 5, 7]

function Cafe(props: SceneInput) {
  const { t, at, start } = cues(props)
  const { gold, muted } = palette(props)
  // As in the other mode, a missing cue falls back on the start of a sentence, and a missing
  // sentence on a fixed time or the beat before.
  const sits = at("sitsCue", start(1, 1.2))
  const coffee = at("coffeeCue", start(1, 1.6))
  const mins = at("minutesCue", start(2, coffee + 2))
  const pencil = at("pencilCue", start(3, mins + 2))
  // Progress of a stroke or fade that starts at `from` and lasts `seconds`.
  const drawn = (from: number, seconds: number) => sm((t - from) / seconds)

  const idea = drawn(coffee + 0.2, 0.9)
  const named = drawn(start(1, 1.2) - 0.1, 0.5)
  /** Year and place fill the picture until somebody comes in. */
  const opening = 1 - glide(t, sits - 0.7, 0.8)
  const cities = { from: txt(props, "from"), to: txt(props, "to") }
  // Two thirds of π is 120 degrees, which is 20 minutes on a dial of 60. The angle is fixed here
  // and does not follow the text of the `minutes` param.
  const swept = out3((t - mins + 0.1) / 1.2) * (2 / 3) * Math.PI
  // The tip of the hand at radius r. Angle 0 points up, and the minus is there because y grows
  // downwards in SVG. At the end, r = 54 gives about 46.8, 27. The sector is drawn with the
  // small-arc flag, which is right as long as the sweep stays under half a turn.
  const hand = (r: number) => `${r * Math.sin(swept)},${-r * Math.cos(swept)}`
  /** A line that is drawn along its length. */
  const pen = (p: number) => ({ pathLength: 1, strokeDasharray: "1 1", strokeDashoffset: 1 - p, opacity: p && 1 })

  return (
    <Root scene={props} vignette={0.45}>
      <div
        style={{ ...FILL, background: "radial-gradient(circle at 30% 70%, rgba(255,190,110,.16), transparent 60%)" }}
      />
      <div
        style={{
          position: "absolute",
          left: 140,
          top: mix(90, 270, opening),
          fontFamily: SERIF,
          color: CREAM,
          lineHeight: 1.1,
          transform: `scale(${mix(1, 2.2, opening)})`,
          transformOrigin: "0 0",
        }}
      >
        <div style={{ fontSize: 140, height: 154 }}>{typed(txt(props, "year"), (t - 0.1) / 0.5)}</div>
        <div style={{ fontSize: 56, height: 74, fontStyle: "italic", color: "#f0c58a" }}>
          {typed(txt(props, "place"), (t - 0.25) / 0.6)}
        </div>
        <div style={{ fontFamily: props.fonts.text, fontSize: 38, fontWeight: 700, opacity: named }}>
          {typed(txt(props, "name"), 1.3 * named)}
          <span style={{ marginLeft: 16, fontSize: SMALL, fontWeight: 500, color: muted }}>{txt(props, "life")}</span>
        </div>
      </div>
      <Svg>
        <g
          transform="translate(0 -30)"
          fill="none"
          stroke={CREAM}
          strokeWidth={6}
          strokeLinecap="round"
          strokeLinejoin="round"
        >
          <g opacity={0.6}>
            <ellipse cx={560} cy={772} rx={250} ry={52} {...pen(drawn(sits - 0.3, 1))} />
          </g>
          <path d="M440,590C444,690 480,760 520,760H600C640,760 676,690 680,590" {...pen(drawn(sits - 0.3, 1))} />
          <ellipse cx={560} cy={590} rx={120} ry={18} {...pen(drawn(sits - 0.3, 1))} />
          <path d="M676,615C745,600 760,690 668,700" {...pen(drawn(sits + 0.3, 0.5))} />
          {[0, 1, 2].map(i => {
            // Three curls of steam 36 pixels apart. The offset of 2.1 per curl keeps them from
            // swaying in step.
            const [x, sway] = [520 + 36 * i, 14 * Math.sin(1.4 * t + 2.1 * i)]
            // Only the two control points sway, in opposite directions; the ends stay above the
            // cup.
            const curl = `M${x},560C${x + 24 + sway},525 ${x - 24 - sway},490 ${x},450`
            return <path key={i} d={curl} strokeWidth={4} opacity={0.6 * drawn(sits + 0.6 + 0.15 * i, 0.5)} />
          })}
          <g transform="translate(215 500) rotate(-30)" opacity={drawn(pencil - 0.3, 0.3)}>
            <path d="M-70,-14H50L78,0L50,14H-70ZM50,-14V14M-50,-14V14" strokeWidth={4.5} />
          </g>
          <g transform="translate(215 680)" opacity={drawn(pencil + 0.55, 0.3)}>
            <path d="M-55,-70H55V70H-55ZM-35,-36H35M-35,-10H35M-35,16H35M-35,42H20" strokeWidth={4.5} />
          </g>
          <g stroke={RED} strokeWidth={9}>
            <path d="M135,440L305,570" {...pen(drawn(pencil + 0.1, 0.35))} />
            <path d="M135,590L295,770" {...pen(drawn(pencil + 0.9, 0.35))} />
          </g>
        </g>
        <g fill="rgba(244,230,204,.1)" stroke="rgba(244,230,204,.5)" strokeWidth={3}>
          {[10, 16, 22].map((r, i) => (
            <circle key={r} cx={760 + 80 * i} cy={520 - 50 * i} r={r} opacity={drawn(coffee + 0.2 + 0.12 * i, 0.3)} />
          ))}
          <rect x={1060} y={70} width={740} height={660} rx={60} opacity={idea} />
        </g>
        <g transform="translate(0 -70)" opacity={idea} strokeLinecap="round">
          {LINKS.map(([a, b]) => (
            <Line key={`${a}${b}`} a={TOWNS[a]} b={TOWNS[b]} stroke="#8c7f6c" strokeWidth={4} />
          ))}
          {BEST.slice(1).map((b, i) => {
            // Splits one progress over the four legs, so that they are drawn one after another. At
            // 0.6 the product is 2.4: the first two legs are complete, the third is at 0.4 and the
            // fourth has not begun. The 4 must match the number of legs in `BEST`.
            const p = clamp(4 * drawn(mins + 0.4, 1) - i)
            // `slice(1)` shifts the list by one, so BEST[i] is the town where the leg to `b`
            // begins.
            return p > 0 && <Line key={b} a={TOWNS[BEST[i]]} b={TOWNS[b]} p={p} stroke={gold} strokeWidth={10} />
          })}
          {TOWNS.map(({ x, y }, i) => {
            // The first and last towns of `BEST`, which carry the two city names.
            const end = i === 0 || i === 7
            return <circle key={x} cx={x} cy={y} r={end ? 15 : 10} fill={i ? (end ? gold : CREAM) : GREEN} />
          })}
          <text x={1180} y={752} textAnchor="middle" fontSize={34} fontWeight={700} fill={GREEN}>
            {cities.from}
          </text>
          <text x={1662} y={204} textAnchor="end" fontSize={34} fontWeight={700} fill={gold}>
            {cities.to}
          </text>
        </g>
        <g transform="translate(1190 220)" opacity={drawn(mins - 0.2, 0.3)}>
          <circle r={66} fill="#1a1712" stroke={CREAM} strokeWidth={5} />
          <path d={`M0,0V-54A54,54 0 0 1 ${hand(54)}Z`} fill={gold} opacity={0.4} />
          <path d={`M0,0L${hand(48)}`} stroke={CREAM} strokeWidth={6} strokeLinecap="round" />
          <text y={114} {...DIGITS} fontSize={32} fill={gold}>
            {txt(props, "minutes")}
          </text>
        </g>
        <text x={140} y={850} fontSize={SMALL} fill={muted} opacity={drawn(pencil + 1.1, 0.4)}>
          {txt(props, "published")}
        </text>
      </Svg>
      <div style={{ ...QUESTION, opacity: idea }}>{fmt(txt(props, "question"), cities)}</div>
    </Root>
  )
}

/**
 * Has the same left edge and width as the rounded frame of the thought, and begins 14 pixels below
 * its bottom edge at 730. Moving the one means moving the other.
 */
const QUESTION: CSSProperties = {
  position: "absolute",
  left: 1060,
  top: 744,
  width: 740,
  textAlign: "center",
  fontFamily: SERIF,
  fontStyle: "italic",
  fontSize: 40,
  lineHeight: 1.25,
  color: "#f0c58a",
}
