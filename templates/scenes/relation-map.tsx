// 关系图：至多八张节点卡片以箭头相连，可排成顺序、中心、网格或树形，也可表示分支选择与把关；节点跟旁白出现。
// heading 标题、nodes 节点 {label, detail, condition, glyph}、layout、mode、selected、confirmed、halo、language 说明语言；素材槽 node-1 至 node-8、background。

import {
  assets,
  ease,
  Media,
  OrbitHalo,
  ParticleGlyph,
  type ParticleGlyphName,
  particleGlyphs,
  type SceneAsset,
  type SceneInput,
  useScene,
} from "@quenlomir/scene"
import { Img } from "remotion"

export const meta = {
  params: {
    language: {
      label: "语言",
      type: "select",
      options: [
        { value: "zh", label: "中文" },
        { value: "en", label: "English" },
      ],
      help: "留空跟随这一幕的文字",
    },
    heading: { label: "标题", type: "text", default: "", help: "可用 ==词== 标出强调色" },
    nodes: {
      label: "节点",
      type: "list",
      max: 8,
      default: [],
      help: "粒子字形可填 wallet、key、network 等",
      item: [
        { key: "label", label: "名称" },
        { key: "detail", label: "说明" },
        { key: "condition", label: "条件" },
        { key: "glyph", label: "粒子字形" },
      ],
    },
    layout: "sequence / hub / grid / tree 排布；属于布局",
    mode: "sequence / branch / gate 语义",
    selected: "分支选中的节点序号（从 1 起）",
    confirmed: "gate 是否已确认（true / false）",
    halo: "粒子字形是否带轨道光环，默认 true",
  },
}

/**
 * Shares, places and meaning are computed first and only then drawn. The order of drawing matters
 * too: arrows lie under the cards, and the particle glyphs over them, since the cards are opaque.
 */
export default function RelationMap(input: SceneInput) {
  const { frame, durationInFrames, seed, theme, params } = input
  const { box } = useScene(input)
  const slots = assets(input)
  const backdrop = visible(slots.background) ?? visible(slots.scene)
  // The third set serves languages other than Chinese and English. It has signs instead of words,
  // and a missing condition then shows nothing.
  const words = ownWords(input)(
    { unconditional: "条件未指定", confirmed: "已确认", waiting: "待确认" },
    { unconditional: "No condition given", confirmed: "Confirmed", waiting: "To be confirmed" },
    { unconditional: "", confirmed: "✓", waiting: "…" },
  )
  const heading = textOf(params.heading)
  // Slots count from 1, so node-1 belongs to nodes[0].
  const nodes = nodesOf(params.nodes).map((node, i) => ({ ...node, picture: visible(slots[`node-${i + 1}`]) }))
  const values = nodes.map((_, i) => shareOf(input, i, nodes.length))
  // The heading and the halo come in with the first node. This is asked for separately because
  // values is empty when there are no nodes.
  const first = shareOf(input, 0, nodes.length)

  // Sizes below are given for a box of 1000 by 760 and scaled by the tighter side. A box of 1700
  // by 900 gives min(1.7, 1.18) = 1.18.
  const unit = Math.min(box.width / 1000, box.height / 760)
  // The graph starts at 20% of the box's height, just below the 19% that the heading may fill. A
  // change to one needs the other.
  const graph = { left: box.left, top: box.top + box.height * 0.2, width: box.width, height: box.height * 0.77 }
  const map = arrange(input, nodes, graph.width, graph.height, unit)
  const meaning = meaningOf(params, values)
  const headingLargest = Math.min(64 * unit, box.height * 0.105)
  // The == marks aren't shown, so they mustn't be measured. Two lines fit at full size: 2 × 1.1 ×
  // 64 = 140.8 units, while 19% of 760 is 144.4.
  const headingSize = fittingSize(plain(heading), headingLargest, box.width, box.height * 0.19, 1.1)

  // An arrow is as visible as the fainter of its two cards and so doesn't point at a card which
  // has yet to appear.
  const edges = map.edges.map(({ from, to }) => ({
    ...edgeBetween(map.centers[from], map.centers[to], map.card),
    opacity: Math.min(values[from], values[to]),
    active: meaning.isActive(to),
  }))

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        opacity: 1 - ease((frame - (durationInFrames - 10)) / 10),
      }}
    >
      <Backdrop asset={backdrop} input={input} />
      <div
        style={{
          ...WRAP,
          position: "absolute",
          left: box.left,
          top: box.top,
          width: box.width,
          fontSize: headingSize,
          fontWeight: 800,
          lineHeight: 1.1,
          opacity: first,
        }}
      >
        {highlighted(heading, theme.accent, box.width / headingSize)}
      </div>
      {edges.length > 0 && (
        <Img
          src={edgePicture(edges, graph, unit, theme, backdrop ? "none" : theme.background)}
          style={{ position: "absolute", ...graph, imageRendering: "pixelated" }}
        />
      )}
      {params.halo !== false && (
        <OrbitHalo
          frame={frame}
          seed={seed}
          x={graph.left + graph.width / 2}
          y={graph.top + graph.height / 2}
          size={0.46 * Math.min(graph.width, 1.6 * graph.height)}
          accent={theme.accent}
          secondary={theme.muted}
          dots={nodes.length + 2}
          opacity={0.7 * first}
        />
      )}
      {nodes.map((node, i) => (
        <Card
          key={i}
          node={node}
          value={values[i]}
          lit={meaning.isChosen(i) && values[i] > 0}
          condition={meaning.mode === "branch" && i > 0 ? node.condition || words.unconditional : ""}
          status={meaning.mode === "gate" && i === 1 ? (meaning.confirmed ? words.confirmed : words.waiting) : ""}
          confirmed={meaning.confirmed}
          left={graph.left + map.centers[i].x - map.card.width / 2}
          top={graph.top + map.centers[i].y - map.card.height / 2}
          {...map.card}
          unit={unit}
          input={input}
        />
      ))}
      {nodes.map(({ glyph, picture }, i) => {
        // Every glyph costs a canvas of the frame's size, also while it can't be seen.
        if (!glyph || picture || !values[i]) return null
        // The canvas is centred in the space that Card leaves free at its top: padding, then half
        // of the space. Both have to be changed together.
        const { width, height, padding, space } = map.card
        // Glyphs of nodes that don't count are grey in both colours.
        const [accent, secondary] = meaning.isChosen(i) ? [theme.accent, theme.text] : [theme.muted, theme.muted]
        return (
          <ParticleGlyph
            key={i}
            name={glyph}
            from="scatter"
            progress={values[i]}
            frame={frame}
            seed={seed + i}
            x={graph.left + map.centers[i].x}
            y={graph.top + map.centers[i].y - height / 2 + padding + space / 2}
            size={Math.min(0.72 * space, 0.4 * width)}
            count={700}
            contour={false}
            accent={accent}
            secondary={secondary}
            opacity={values[i]}
          />
        )
      })}
    </div>
  )
}

/**
 * An unknown glyph name is stored as undefined. If a node has both a picture and a glyph, the
 * picture is shown.
 */
type Node = {
  label: string
  detail: string
  condition: string
  glyph?: ParticleGlyphName
  picture?: SceneAsset
}
type Point = { x: number; y: number }
/**
 * All cards of a map share one size. The padding counts from the outer edge; space is the height
 * kept for a picture or glyph, and only cards which have one use it.
 */
type CardSize = { width: number; height: number; padding: number; space: number }

function nodesOf(value: unknown): Node[] {
  // Cut to eight here as well. An entry that is null or a bare string gives a node with empty
  // texts rather than an error.
  const entries: unknown[] = Array.isArray(value) ? value.slice(0, 8) : []
  return entries.map(entry => {
    const { label, detail, condition, glyph } = (entry ?? {}) as Record<string, unknown>
    return {
      label: textOf(label),
      detail: textOf(detail),
      condition: textOf(condition),
      glyph: particleGlyphs.find(name => name === glyph),
    }
  })
}

/** Which nodes and edges count: all of a sequence, the selected branch, or what an opened gate lets through. */
function meaningOf({ mode, selected, confirmed }: SceneInput["params"], values: number[]) {
  // Node 0 is where the branches start, so the number selected is already an index: 2 means
  // nodes[2], the second branch. Anything that isn't a whole number, such as the string "2", or
  // that lies beyond the last node becomes 0, and then no branch is lit.
  const chosen = Number.isInteger(selected) && Number(selected) < values.length ? Math.max(0, Number(selected)) : 0
  // The gate opens only once its own card, node 1, has fully come in. With fewer than two nodes
  // values[1] is undefined and the comparison false.
  const isOpen = confirmed === true && values[1] >= 0.99
  return {
    mode,
    confirmed: confirmed === true,
    // In a gate the first two nodes are lit from the start, and the later ones wait for it to
    // open.
    isChosen: (i: number) => (mode === "branch" ? i === 0 || i === chosen : mode !== "gate" || i < 2 || isOpen),
    // Edges are named by their target, which is at least 1. In a branch only the one to the
    // selected node is therefore active.
    isActive: (to: number) => (mode === "branch" ? to === chosen : mode !== "gate" || to < 2 || isOpen),
  }
}

/** The nodes' places in the graph area, the size of their cards, and which of them are joined. */
function arrange({ aspect, params }: SceneInput, nodes: Node[], W: number, G: number, unit: number) {
  const { mode } = params
  const portrait = aspect === "portrait"
  const total = Math.max(1, nodes.length)
  // An unknown or missing layout follows the mode: a hub for a branch, else a sequence.
  const kind = ["hub", "grid", "tree", "sequence"].includes(String(params.layout))
    ? params.layout
    : mode === "branch"
      ? "hub"
      : "sequence"
  // The special shapes for few nodes are used only when no layout was asked for.
  const isSmall = params.layout == null && nodes.length <= 3
  const compact = total > 4
  const columns = { portrait: 2, square: 3, landscape: 4 }[aspect]
  const rows = Math.ceil(total / columns)
  // Levels of a binary tree filled from the top: 1 node needs one, 2 or 3 need two, 4 to 7 three,
  // and 8 four.
  const levels = Math.floor(Math.log2(total)) + 1
  // At least as many places as the fullest level has nodes. With 7 nodes that level holds 4, and
  // ceil(7 / 2) = 4.
  const across = Math.min(4, Math.max(2, Math.ceil(total / 2)))
  const hasPictures = nodes.some(({ glyph, picture }) => glyph || picture)
  // One picture or glyph is enough to make all cards of a fork, gate or line taller, since they
  // share their size.
  const lift = hasPictures ? 1.5 : 1

  // The small shapes are tested first, because a small branch also counts as a hub and a small
  // gate as a sequence. A lone node of a hub or tree becomes "single"; a lone one in a sequence is
  // still a line.
  const shape = (() => {
    if (isSmall && mode === "branch") return "fork"
    if (isSmall && mode === "gate") return "gate"
    if (kind === "sequence" && !compact) return "line"
    if (kind === "grid" || kind === "sequence") return "grid"
    return total > 1 ? (kind as "hub" | "tree") : "single"
  })()

  const low = lift * G * (portrait ? 0.23 : 0.29)
  // Every shape's size is computed and one picked. Cards fill only a part of their slot, and the
  // arrows need the rest: a line of 4 across 1600 has slots of 400, cards of 312 and gaps of 88. A
  // fork's landscape cards are at most 1.5 × 0.29 = 0.435 of the height, less than the 0.46
  // between the two branches.
  const [width, height] = {
    fork: [W * { portrait: 0.45, square: 0.43, landscape: 0.31 }[aspect], Math.min(0.9 * G, low)],
    gate: [W * (portrait ? 0.78 : 0.27), Math.min((portrait ? 0.3 : 0.9) * G, low)],
    line: portrait
      ? [0.78 * W, Math.min((0.9 * G) / total, lift * Math.min((0.64 * G) / total, 175 * unit))]
      : [(0.78 * W) / Math.max(2, total), Math.min(0.9 * G, lift * 0.42 * G)],
    grid: [(0.78 * W) / columns, (0.72 * G) / rows],
    hub: portrait ? [W * (compact ? 0.24 : 0.29), 0.14 * G] : [W * (compact ? 0.18 : 0.22), 0.19 * G],
    tree: portrait ? [(0.82 * W) / across, (0.72 * G) / levels] : [(0.75 * W) / levels, (0.72 * G) / across],
    single: [0.45 * W, 0.23 * G],
  }[shape]

  const center = (i: number): Point => {
    // The fixed lists have three places. That is enough, as a fork has at most three nodes.
    if (shape === "fork") {
      if (aspect === "landscape") return { x: W * (i ? 0.72 : 0.18), y: G * [0.5, 0.27, 0.73][i] }
      return { x: W * [0.5, 0.25, 0.75][i], y: G * (i ? 0.72 : 0.19) }
    }
    if (shape === "line" || shape === "gate") {
      // The middle of the node's equal slot; for three nodes 1/6, 1/2 and 5/6.
      const share = (i + 0.5) / total
      return portrait ? { x: 0.5 * W, y: G * share } : { x: W * share, y: 0.5 * G }
    }
    if (shape === "grid") {
      // With 4 columns, node 4 of a sequence gets row 1 and column 3, right below node 3, so the
      // arrow between them is short and straight.
      const row = Math.floor(i / columns)
      // A long sequence turns back at the end of each row.
      const column = kind === "sequence" && row % 2 ? columns - 1 - (i % columns) : i % columns
      return { x: (W * (column + 0.5)) / columns, y: (G * (row + 0.5)) / rows }
    }
    if (shape === "hub") {
      if (!i) return { x: 0.5 * W, y: 0.5 * G }
      // The others go round the centre in equal steps. The quarter turn taken off puts the first
      // at the top, and as y grows downwards they run clockwise: with 5 nodes top, right, bottom,
      // left.
      const angle = ((i - 1) / (total - 1) - 0.25) * 2 * Math.PI
      return { x: W * (0.5 + Math.cos(angle) * (portrait ? 0.36 : 0.37)), y: G * (0.5 + Math.sin(angle) * 0.36) }
    }
    const level = Math.floor(Math.log2(i + 1))
    const before = 2 ** level - 1
    // An unfinished last level is spread over the nodes it really has. Of 6 nodes the last has
    // level 2 with 3 before it, so it stands at (5 - 3 + 0.5) / min(4, 3) = 0.83.
    const along = (i - before + 0.5) / Math.min(2 ** level, total - before)
    const down = (level + 0.5) / levels
    return portrait ? { x: W * along, y: G * down } : { x: W * down, y: G * along }
  }

  // A branch joins each node to the first, whatever the layout. In a tree nodes 1 and 2 hang from
  // 0, 3 and 4 from 1.
  const parent = (i: number) => {
    if (mode === "branch" || shape === "hub") return 0
    return shape === "tree" ? Math.floor((i - 1) / 2) : i - 1
  }
  // A plain grid shows things side by side, without arrows.
  const isLoose = kind === "grid" && mode !== "branch" && mode !== "gate"
  const padding = Math.max(7, (compact ? 10 : 18) * unit)
  // slice(1) drops the first node, which has no parent, so i + 1 is the index of the arrow's
  // target.
  return {
    centers: nodes.map((_, i) => center(i)),
    edges: isLoose ? [] : nodes.slice(1).map((_, i) => ({ from: parent(i + 1), to: i + 1 })),
    card: { width, height, padding, space: height * (compact ? 0.28 : 0.42) } satisfies CardSize,
  }
}

type Edge = { from: Point; to: Point; opacity: number; active: boolean }

/** From the side of one card to the facing side of the other. */
function edgeBetween(from: Point, to: Point, { width, height }: CardSize) {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  // Steep edges leave through the top or bottom, others through the sides. For cards of 300 by 100
  // at (0, 0) and (400, 200), 200 isn't above 0.75 × 400, so the arrow runs from (150, 0) to (250,
  // 200).
  const off =
    Math.abs(dy) > 0.75 * Math.abs(dx)
      ? { x: 0, y: (Math.sign(dy) * height) / 2 }
      : { x: (Math.sign(dx) * width) / 2, y: 0 }
  return { from: { x: from.x + off.x, y: from.y + off.y }, to: { x: to.x - off.x, y: to.y - off.y } }
}

/** All edges as one decoded picture, so that their smoothing is the same on every page. */
function edgePicture(
  edges: Edge[],
  area: { width: number; height: number },
  unit: number,
  theme: SceneInput["theme"],
  ground: string,
) {
  const { width, height } = area
  // Each arrow is drawn flat along the x axis from its start and then turned and moved into place.
  const arrows = edges.map(({ from, to, opacity, active }) => {
    const color = active ? theme.accent : theme.muted
    const length = Math.hypot(to.x - from.x, to.y - from.y)
    const turn = (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI
    // The head is 15 units long and the shaft stops 14 before the tip. The overlap of one unit
    // hides the seam. A very short edge keeps only its head.
    const shaft = Math.max(0, length - 14 * unit)
    const dashes = active ? "" : ` stroke-dasharray="${7 * unit}"`
    return `<g transform="translate(${from.x} ${from.y}) rotate(${turn})" opacity="${opacity}">
<path d="M0 0H${shaft}" stroke="${color}" stroke-width="${4 * unit}"${dashes}/>
<path d="M${length} 0l${-15 * unit} ${-8 * unit}v${16 * unit}z" fill="${color}"/></g>`
  })
  // The picture has four times the area's width and height, while the viewBox keeps the area's own
  // coordinates, so the points from arrange can be used as they are.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${4 * width}" height="${4 * height}" viewBox="0 0 ${width} ${height}">
<rect width="100%" height="100%" fill="${ground}"/>${arrows.join("")}</svg>`
  // Unencoded, the # of the first colour would end the data and start a fragment.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

type CardProps = CardSize & {
  node: Node
  value: number
  lit: boolean
  condition: string
  status: string
  confirmed: boolean
  left: number
  top: number
  unit: number
  input: SceneInput
}

function Card({ node, value, lit, condition, status, confirmed, left, top, unit, input, ...card }: CardProps) {
  const { label, detail, picture, glyph } = node
  const { width, height, padding } = card
  const { background, text, muted, accent } = input.theme
  // A card without a picture or glyph gives this height to its texts.
  const space = picture || glyph ? card.space : 0
  const inner = Math.max(1, width - 2 * padding)
  /** On one line. */
  const lineSize = (line: string, largest: number) => Math.min(largest, inner / Math.max(1, emsOf(plain(line))))

  // Condition and detail stay on one line, as the card forbids wrapping. A long text gets smaller
  // instead.
  const conditionSize = condition ? lineSize(condition, Math.min(28 * unit, 0.18 * height)) : 0
  const detailSize = detail ? lineSize(detail, Math.min(24 * unit, 0.15 * height)) : 0
  const statusSize = status ? Math.min(19 * unit, 0.12 * height) : 0
  // Height of everything but the label. Line height 1.25 and the margins of 8 and 7 units repeat
  // the styles below and must change with them.
  const lines = 1.25 * (conditionSize + detailSize + statusSize) + (detail ? 8 * unit : 0) + (status ? 7 * unit : 0)
  const room = height - 2 * padding - space - lines
  // Two lines at line height 1.2 take 2.4 times the size, hence room / 2.4. The last bound holds
  // wide characters to about two lines: 10 of them in 200 get at most 36.
  const labelLargest = Math.min(
    45 * unit,
    0.32 * height,
    Math.max(14 * unit, room / 2.4),
    (1.8 * inner) / Math.max(1, plain(label).length),
  )
  // The 5% held back keep a line which was measured as just fitting from wrapping after all.
  const labelSize = fittingSize(plain(label), labelLargest, inner * 0.95, room, 1.2)

  return (
    <div
      style={{
        position: "absolute",
        left,
        top,
        width,
        height,
        boxSizing: "border-box",
        overflow: "hidden",
        // The padding counts from the card's outer edge.
        padding: padding - 3 * unit,
        display: "flex",
        flexDirection: "column",
        textAlign: "center",
        whiteSpace: "nowrap",
        border: `${3 * unit}px solid ${lit ? accent : muted}`,
        background,
        color: lit ? text : muted,
        opacity: value,
      }}
    >
      {space > 0 && (
        <div style={{ flex: "none", height: space, boxSizing: "border-box", paddingBottom: 6 * unit }}>
          <Media asset={picture} frame={input.frame} />
        </div>
      )}
      <div style={{ flex: 1, display: "flex", flexDirection: "column", justifyContent: "center", lineHeight: 1.25 }}>
        {condition && (
          <div style={{ fontSize: conditionSize, fontWeight: 700, color: accent }}>
            {highlighted(condition, accent)}
          </div>
        )}
        <div
          style={{
            ...WRAP,
            whiteSpace: "normal",
            fontSize: labelSize,
            fontWeight: 800,
            lineHeight: 1.2,
          }}
        >
          {highlighted(label, accent, inner / labelSize)}
        </div>
        {detail && <div style={{ marginTop: 8 * unit, fontSize: detailSize }}>{highlighted(detail, accent)}</div>}
        {status && (
          <div style={{ marginTop: 7 * unit, fontSize: statusSize, color: confirmed ? accent : muted }}>{status}</div>
        )}
      </div>
    </div>
  )
}

const textOf = (value: unknown) => String(value ?? "")
const visible = (asset?: SceneAsset) => (asset?.kind === "audio" ? undefined : asset)

/** How far item i of so many has come in. They share out the narration, or else the first three quarters. */
function shareOf(input: SceneInput, i: number, items: number): number {
  const { frame, fps, durationInFrames, sentences, progress } = input
  const total = Math.max(1, items)
  const count = sentences.length
  // Without narration the starts are spread over three quarters of the scene. In 300 frames three
  // items start at frames 11.25, 86.25 and 161.25, and each takes 0.45 seconds.
  if (!count) return ease((frame - ((i + 0.15) * 0.75 * durationInFrames) / total) / fps / 0.45)
  // Shares the items out in order. Five items on two sentences give 0, 0, 0, 1, 1; two items on
  // four sentences give 0 and 2.
  const index = Math.min(count - 1, Math.floor((i * count) / total))
  const { id, start, end } = sentences[index]
  // The first item of this sentence, and below it how many there are. For sentence 1 of 2 with
  // five items that is ceil(2.5) = 3 and 5 - 3 = 2.
  const first = Math.ceil((index * total) / count)
  const together = Math.ceil(((index + 1) * total) / count) - first
  // Items of one sentence follow each other at equal distances. Its last 0.6 is left out, so that
  // the last item has time to come in; a sentence shorter than that brings them all at once.
  const offset = together > 1 ? ((i - first) * Math.max(0, end - start - 0.6)) / together : 0
  return ease(progress(id, offset))
}

type BackdropProps = { asset?: SceneAsset; input: SceneInput }

/** A picture behind everything, veiled so that texts stay readable over it. */
function Backdrop({ asset, input }: BackdropProps) {
  if (!asset) return null
  const { background } = input.theme
  // The digits after the colour are its opacity, so the background has to be #RRGGBB.
  const veil = `linear-gradient(100deg, ${background} 0%, ${background}9E 48%, ${background}88 100%)`
  return (
    <div style={{ position: "absolute", inset: 0 }}>
      <Media asset={asset} frame={input.frame} fit={asset.fit ?? "cover"} />
      <div style={{ position: "absolute", inset: 0, background: veil }} />
    </div>
  )
}

/**
 * As the pattern has a group, split keeps the marked words and puts them at the odd places:
 * "用==钱包==签名" gives "用", "钱包", "签名". plain and highlighted rely on that.
 */
const MARKED = /==([^=]+)==/
const plain = (text: string) => text.split(MARKED).join("")

/** "==词==" in the accent colour. */
function highlighted(text: string, color: string, ems = Number.POSITIVE_INFINITY) {
  // The whole text decides, not its parts, each of which might fit alone. Passing 0 makes
  // breakable put break places into every part. Without ems the text is taken to stay on one line.
  const whole = emsOf(plain(text)) <= ems ? ems : 0
  return text.split(MARKED).map((part, i) => (
    <span key={i} style={i % 2 ? { color } : undefined}>
      {breakable(part, whole)}
    </span>
  ))
}

const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const last = words.at(-1) ?? ""
    // Joins a single character to a number before it: "三" and "个" become "三个".
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || isCounted || /[\p{Ps}\p{Pi}]$/u.test(last)
    // The first segment has nothing to join and starts a word whatever it is.
    if (words.length && joins) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/** The text as it is when a line holds it, or else with places to break it between words. */
const breakable = (text: string, ems = 0) =>
  emsOf(text) <= ems ? text : wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

/** The size, or the largest one below it at which the text fits with its words whole. */
function fittingSize(text: string, largest: number, width: number, height: number, lineHeight: number): number {
  const words = wordsOf(text).map(emsOf)
  let size = largest
  // Stops at about 40% of the largest size even when the text is still too big, which also ends
  // the loop when the height is zero or less.
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    if (word > ems) return Number.POSITIVE_INFINITY
    // A word that gets here fits on a line by itself, so used is above 0 whenever a new line
    // starts and no empty line is counted.
    if (used + word > ems) {
      lines++
      used = 0
    }
    used += word
  }
  return lines
}

/** A little more than the boldest type takes, in ems. */
const emsOf = (text: string) => [...text].reduce((sum, character) => sum + widthOf(character), 0)

function widthOf(character: string): number {
  // Emoji count as wide too, because their first code unit lies above this limit.
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Goes down through lists and objects to any depth. Numbers, booleans and null have no entries and
 * give nothing.
 */
const textsIn = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsIn)

/** Frequent in other languages that are written with Latin letters, and hardly ever English. */
const ELSEWHERE = new Set(
  `le la les des du et une est dans pour sur der die das und ist ein eine den von mit für auf nicht el los las del que es
una con por para il che di della sono per o os da uma não em het een van zijn dit och att som av är`.split(/\s/),
)
const ENGLISH = new Set(
  "the and of to is are a in it for with was on that we you our your at by from how what".split(" "),
)

/**
 * What a template says of its own is Chinese, English, or left out, as `language` says or as most of what the scene
 * shows and speaks. A Japanese or Korean text holds Han characters too.
 */
function languageOf({ params, sentences }: SceneInput): "zh" | "en" | "other" {
  // Only these two values decide outright. Others, such as an empty choice, leave it to the
  // counting below.
  if (params.language === "zh" || params.language === "en") return params.language
  // Names like "hub" would otherwise count as Latin words. The narration is included, since a
  // scene may show few texts.
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  // Latin is counted in words, Han in characters.
  const latin = count(/\p{sc=Latn}+/gu)
  // A kana or hangul sign weighs five, so that Han characters can't outvote it. "設定を確認する" has 4
  // Han and 3 kana, 4 against 15, and isn't taken for Chinese.
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  // The double negation means letters of no script named here, for example Cyrillic, counted in
  // runs.
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // A tie goes to Chinese, and so does a scene without any text, where all counts are 0.
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  // A few accented words don't turn an English text: "the café is at" has one foreign word against
  // three English ones. A tie is English.
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

/**
 * The language is worked out once here; the function returned only picks. Two texts may come
 * without a third, which is then "", while sets of words need all three.
 */
function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}
// end of kit
