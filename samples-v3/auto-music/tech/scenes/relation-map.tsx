// Up to four cards joined by arrows: a chain, two branches of which one is chosen, or a gate that waits for a yes.
import {
  assets,
  ease,
  Icon,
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

/**
 * RelationMap takes the default of words from here when the param is missing. The order of the
 * three texts matters, because they are read by position.
 */
export const meta = {
  params: {
    heading: { label: "标题", type: "text", default: "" },
    nodes: {
      label: "节点",
      type: "list",
      default: [],
      max: 4,
      item: [
        { key: "label", label: "名称", type: "text" },
        { key: "detail", label: "说明", type: "text" },
        { key: "condition", label: "条件", type: "text" },
        { key: "glyph", label: "粒子字形", type: "text" },
        { key: "icon", label: "图标", type: "text" },
      ],
    },
    words: {
      label: "图中的说明",
      type: "list",
      default: ["未给出条件", "已确认", "待确认"],
      min: 3,
      max: 3,
      help: "没有条件的分支、已确认和待确认的关口",
    },
    mode: "sequence、branch 或 gate",
    selected: "branch 选中的分支，1 或 2",
    confirmed: "gate 是否已确认",
    halo: "是否画轨道光环，默认画",
  },
}

/**
 * Everything about the graph is computed in coordinates relative to its own box: arrange places
 * the cards, edgeBetween derives the arrows from them, and graph.left and graph.top are added only
 * when cards and glyphs are drawn.
 */
export default function RelationMap(input: SceneInput) {
  const { frame, seed, theme, params } = input
  const { t, box } = useScene(input)
  // One scale for type, strokes and spacing, set by the tighter direction: a box of 1500 by 760
  // gives min(1.5, 1) = 1.
  const unit = Math.min(box.width / 1000, box.height / 760)
  // The heading has the top fifth of the box, the graph the next 77%, and 3% stays free below.
  const graph = { left: box.left, top: box.top + 0.2 * box.height, width: box.width, height: 0.77 * box.height }
  // Any other value, also a missing one, means a chain.
  const mode = params.mode === "branch" || params.mode === "gate" ? params.mode : "sequence"
  const slots = assets(input)
  // Branch and gate have three places; a fourth node would find no entry in FORKS. Picture slots
  // count from 1, so node-1 belongs to the first node.
  const nodes = listOf(params.nodes)
    .slice(0, mode === "sequence" ? 4 : 3)
    .map((node, i) => ({ ...nodeOf(node), picture: slots[`node-${i + 1}`] }))
  const shown = nodes.map((_, i) => shareOf(input, i, nodes.length))
  const map = arrange(input, mode, nodes, graph, unit)
  const heading = textOf(params.heading)

  // Only the boolean true confirms, and the way onward lights up only once the second card is
  // practically in. With a single node shown[1] is undefined and the comparison is false.
  const isOpen = params.confirmed === true && shown[1] >= 0.99
  // The argument is a node's index. In a branch the root is 0, so the branches' indices match the
  // 1 or 2 of params.selected; the comparison is strict, so a "1" given as text selects nothing.
  // In a gate only the third node depends on isOpen.
  const isActive = (to: number) => (mode === "branch" ? to === params.selected : mode !== "gate" || to < 2 || isOpen)
  // The root needs its own case, because in a branch isActive(0) is false.
  const isChosen = (i: number) => i === 0 || isActive(i)
  // The slice drops the first node, so i is the index of the node before the target. Three nodes
  // give 0 to 1 and 1 to 2 in a chain, 0 to 1 and 0 to 2 in a branch.
  const links = nodes.slice(1).map((_, i) => ({ from: mode === "branch" ? 0 : i, to: i + 1 }))
  // An arrow is no more visible than the fainter of its two cards, so it never points at a card
  // that hasn't begun to appear.
  const arrows = links.map(({ from, to }) => ({
    ...edgeBetween(map.centers[from], map.centers[to], map),
    isActive: isActive(to),
    opacity: Math.min(shown[from], shown[to]),
  }))

  // The arrows' picture comes before the cards, so that the cards paint over it. Its ground is
  // transparent when there is a backdrop, which it would otherwise cover.
  return (
    <Stage input={input}>
      <div
        style={{
          ...WRAP,
          position: "absolute",
          left: box.left,
          top: box.top,
          width: box.width,
          fontSize: fittingSize(heading, Math.min(64 * unit, 0.105 * box.height), box.width),
          fontWeight: 800,
          lineHeight: 1.1,
          opacity: ease(t / 0.6),
        }}
      >
        {breakable(heading)}
      </div>
      <Img
        src={arrowPicture(arrows, graph, unit, theme, backdropOf(input) ? "none" : theme.background)}
        style={{ position: "absolute", ...graph, imageRendering: "pixelated" }}
      />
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
          opacity={0.7 * shareOf(input, 0, nodes.length)}
        />
      )}
      {nodes.map((node, i) => (
        <div
          key={i}
          style={{
            position: "absolute",
            left: graph.left + map.centers[i].x - map.width / 2,
            top: graph.top + map.centers[i].y - map.height / 2,
            opacity: shown[i],
          }}
        >
          <Card input={input} node={node} map={map} unit={unit} isLit={isChosen(i) && shown[i] > 0} {...says(i)} />
        </div>
      ))}
      {nodes.map(({ glyph, picture }, i) => {
        // Each glyph costs a canvas of the frame's size, also while it can't be seen.
        if (!glyph || picture || !shown[i]) return null
        // The glyph's middle lies the padding and half the band below the card's top: with a
        // padding of 18 and a band of 84, that is 60. A seed of its own keeps the glyphs from
        // scattering alike.
        return (
          <ParticleGlyph
            key={i}
            name={glyph}
            from="scatter"
            progress={shown[i]}
            frame={frame}
            seed={seed + i}
            count={700}
            contour={false}
            opacity={shown[i]}
            x={graph.left + map.centers[i].x}
            y={graph.top + map.centers[i].y - map.height / 2 + map.padding + map.band / 2}
            size={Math.min(0.72 * map.band, 0.4 * map.width)}
            accent={isChosen(i) ? theme.accent : theme.muted}
            secondary={isChosen(i) ? theme.text : theme.muted}
          />
        )
      })}
    </Stage>
  )

  function says(i: number) {
    const [unconditional, confirmed, waiting] = listOf(params.words ?? meta.params.words.default).map(textOf)
    // Conditions belong to the branches, never to the root, and the status only to a gate's second
    // card. Empty text makes Card leave out the line and give its height to the label.
    return {
      condition: mode === "branch" && i > 0 ? nodes[i].condition || unconditional : "",
      status: mode === "gate" && i === 1 ? (params.confirmed === true ? confirmed : waiting) : "",
    }
  }
}

type Point = { x: number; y: number }
type Size = { width: number; height: number }
/**
 * Derived from nodeOf, so a field added there is known here as well; the picture joins later from
 * the asset slots.
 */
type Node = ReturnType<typeof nodeOf> & { picture?: SceneAsset }
/**
 * The width and height are those of one card; all cards of a map have the same size.
 */
type Plan = Size & {
  /** The arrows point down, not to the right. */
  isDown: boolean
  /**
   * In the order of the nodes, in pixels from the graph's upper left corner.
   */
  centers: Point[]
  padding: number
  /** The height kept for a glyph or a picture. */
  band: number
}

function nodeOf(value: unknown) {
  const { label, detail, condition, glyph, icon } = recordOf(value)
  // A glyph name that particleGlyphs doesn't list becomes undefined, so it gets neither a canvas
  // nor a band. The other fields turn into text, where empty means absent.
  return {
    label: textOf(label),
    detail: textOf(detail),
    condition: textOf(condition),
    icon: textOf(icon),
    glyph: particleGlyphs.find(name => name === glyph) as ParticleGlyphName | undefined,
  }
}

/** Where the cards stand in the graph's box, and how large they are. */
function arrange({ aspect }: SceneInput, mode: string, nodes: Node[], graph: Size, unit: number): Plan {
  // A square frame stacks only a branch; its chains and gates run to the right.
  const isDown = aspect === "portrait" || (aspect === "square" && mode === "branch")
  // A gate keeps three places even with fewer nodes, so its cards don't move apart. The minimum of
  // 1 avoids dividing by zero for an empty list.
  const count = mode === "gate" ? 3 : Math.max(1, nodes.length)
  // Shares of the graph's box. Centres are 1 / count apart, so a cap of 0.9 / count leaves room
  // for the arrow between stacked cards. Across, four cards are 0.195 wide at steps of 0.25; a
  // single card is sized like one of two, 0.39.
  const chain = isDown
    ? { width: 0.78, height: Math.min(0.64 / count, (175 * unit) / graph.height), cap: 0.9 / count }
    : { width: 0.78 / Math.max(2, count), height: 0.42, cap: 0.9 }
  const branches = { width: { portrait: 0.45, square: 0.43, landscape: 0.31 }[aspect], height: 0.29, cap: 0.9 }
  // Stacked gate cards stand a third of the height apart. With a band 0.23 * 1.5 = 0.345 would
  // overlap, so the cap holds them at 0.3.
  const gate = isDown ? { width: 0.78, height: 0.23, cap: 0.3 } : { width: 0.27, height: 0.29, cap: 0.9 }
  const { width, height, cap } = mode === "branch" ? branches : mode === "gate" ? gate : chain

  // One node with a glyph, an icon or a picture is enough to make all cards taller, which keeps
  // them equal.
  const hasBand = nodes.some(({ glyph, icon, picture }) => glyph || icon || picture)
  // The portrait root is centred at 0.19. From 0.23, even a height raised to 0.345 starts at
  // 0.0175, still inside the graph.
  const base = mode === "branch" && aspect === "portrait" ? 0.23 : height
  const cardHeight = Math.min(cap, base * (hasBand ? 1.5 : 1)) * graph.height
  const forks = isDown ? FORKS.down : FORKS.across
  const centers = nodes.map((_, i) => {
    // The middle of the i-th of count equal parts: 1/6, 1/2 and 5/6 for three.
    const along = (i + 0.5) / count
    const [x, y] = mode === "branch" ? forks[i] : isDown ? [0.5, along] : [along, 0.5]
    return { x: x * graph.width, y: y * graph.height }
  })
  return {
    isDown,
    centers,
    width: width * graph.width,
    height: cardHeight,
    padding: Math.max(10, 18 * unit),
    band: hasBand ? 0.42 * cardHeight : 0,
  }
}

/** The root and its two branches, as shares of the graph's box. */
const FORKS = {
  down: [
    [0.5, 0.19],
    [0.25, 0.72],
    [0.75, 0.72],
  ],
  across: [
    [0.18, 0.5],
    [0.72, 0.27],
    [0.72, 0.73],
  ],
}

type Arrow = { from: Point; to: Point; isActive: boolean; opacity: number }

/** From the middle of one card's side to the middle of the next one's. */
function edgeBetween(from: Point, to: Point, { isDown, width, height }: Plan) {
  // With centres at 100 and 400 and cards 200 wide, the arrow runs from 200 to 300. Across, the
  // two ends may differ in height, so branch arrows slant.
  return isDown
    ? { from: { x: from.x, y: from.y + height / 2 }, to: { x: to.x, y: to.y - height / 2 } }
    : { from: { x: from.x + width / 2, y: from.y }, to: { x: to.x - width / 2, y: to.y } }
}

/** As one picture at four times its size: so slanted lines look the same on every page that draws them. */
function arrowPicture(
  arrows: Arrow[],
  { width, height }: Size,
  unit: number,
  { accent, muted }: SceneInput["theme"],
  fill: string,
): string {
  const shapes = arrows.map(({ from, to, isActive, opacity }) => {
    const length = Math.hypot(to.x - from.x, to.y - from.y)
    const [x, y] = [(to.x - from.x) / length, (to.y - from.y) / length]
    // The shaft ends at the base of the head, 15 units short of the tip; drawn to the tip, its
    // blunt end would stick out beside the point.
    const base = { x: to.x - 15 * unit * x, y: to.y - 15 * unit * y }
    // Steps 8 units off the shaft at a right angle. For an arrow to the right with its tip at 300,
    // 50 and a unit of 1, the base is 285, 50 and the corners are 285, 58 and 285, 42.
    const side = (sign: number) => `${base.x - sign * 8 * unit * y} ${base.y + sign * 8 * unit * x}`
    const dashes = isActive ? "" : ` stroke-dasharray="${7 * unit}"`
    const color = isActive ? accent : muted
    return `<g opacity="${opacity}" stroke="${color}" fill="${color}">
      <path d="M${from.x} ${from.y}L${base.x} ${base.y}" stroke-width="${4 * unit}"${dashes}/>
      <path d="M${to.x} ${to.y}L${side(1)}L${side(-1)}Z" stroke="none"/></g>`
  })
  // Only the outer size is multiplied by four. The viewBox stays that of the graph, so the points
  // above need no scaling.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${4 * width}" height="${4 * height}" viewBox="0 0 ${width} ${height}">
    <rect width="100%" height="100%" fill="${fill}"/>${shapes.join("")}</svg>`
  // The encoding is needed for the colours: a bare # would start the fragment of the URL and cut
  // the picture off there.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

type CardProps = {
  input: SceneInput
  node: Node
  map: Plan
  unit: number
  isLit: boolean
  condition: string
  status: string
}

/**
 * The small lines and the band are sized first, and the label gets what height is left. The
 * colours follow isLit, except for the condition, which always has the accent, and the status,
 * which follows params.confirmed.
 */
function Card({ input, node, map, unit, isLit, condition, status }: CardProps) {
  const { accent, text, muted, background } = input.theme
  const { width, height, padding, band } = map
  const inner = Math.max(1, width - 2 * padding)
  // Sized to stay on one line: 14 ems in an inner width of 280 allow 20 at most. Counting at least
  // 1 em avoids dividing by zero when the text is empty.
  const conditionSize = Math.min(28 * unit, 0.18 * height, inner / Math.max(1, emsOf(condition)))
  const detailSize = Math.min(28 * unit, 0.15 * height, inner / Math.max(1, emsOf(node.detail)))
  const statusSize = Math.min(19 * unit, 0.12 * height)
  // Repeats the line heights of 1.25 and the margins of 8 and 7 units from the markup below; a
  // change there has to be made here too.
  const reserved =
    2 * padding +
    band +
    (condition ? 1.25 * conditionSize : 0) +
    (node.detail ? 1.25 * detailSize + 8 * unit : 0) +
    (status ? 1.25 * statusSize + 7 * unit : 0)
  // 2.4 is two label lines of 1.2. With a height of 200, 104 reserved and a unit of 1, 96 / 2.4 =
  // 40. A crowded card still starts from 14 units, and what doesn't fit is cut off by the hidden
  // overflow.
  const largest = Math.min(45 * unit, 0.32 * height, Math.max(14 * unit, (height - reserved) / 2.4))

  return (
    <div
      style={{
        ...WRAP,
        width,
        height,
        boxSizing: "border-box",
        padding,
        overflow: "hidden",
        display: "flex",
        flexDirection: "column",
        alignItems: "center",
        justifyContent: "center",
        textAlign: "center",
        border: `${3 * unit}px solid ${isLit ? accent : muted}`,
        background,
        color: isLit ? text : muted,
      }}
    >
      {band > 0 && (
        <div style={{ flex: "none", width: "100%", height: band, paddingBottom: node.picture ? 6 * unit : 0 }}>
          {node.icon && !node.picture ? (
            <div style={{ display: "flex", justifyContent: "center" }}>
              <Icon name={node.icon} size={0.88 * band} color={isLit ? accent : muted} />
            </div>
          ) : (
            <Media asset={node.picture} frame={input.frame} />
          )}
        </div>
      )}
      {condition && (
        <div style={{ fontSize: conditionSize, fontWeight: 700, lineHeight: 1.25, color: accent }}>{condition}</div>
      )}
      <div style={{ fontSize: fittingSize(node.label, largest, inner, 2), fontWeight: 800, lineHeight: 1.2 }}>
        {breakable(node.label)}
      </div>
      {node.detail && <div style={{ marginTop: 8 * unit, fontSize: detailSize, lineHeight: 1.25 }}>{node.detail}</div>}
      {status && (
        <div
          style={{
            marginTop: 7 * unit,
            fontSize: statusSize,
            lineHeight: 1.25,
            color: input.params.confirmed === true ? accent : muted,
          }}
        >
          {status}
        </div>
      )}
    </div>
  )
}

// kit ../../auto-music/cards.tsx
import type { CSSProperties, ReactNode } from "react"

const textOf = (value: unknown) => String(value ?? "")
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const recordOf = (value: unknown) => (typeof value === "object" && value ? value : {}) as Record<string, unknown>

/** The picture behind everything, if the film has one. */
function backdropOf(input: SceneInput) {
  // A background slot goes before a scene slot; with neither, the result is undefined and Stage
  // draws its plain colour.
  const { background, scene } = assets(input)
  return background ?? scene
}

type StageProps = { input: SceneInput; background?: string; children: ReactNode }

/** The whole frame. A backdrop is veiled, so that texts stay readable over any picture. */
function Stage({ input, background = input.theme.background, children }: StageProps) {
  const { frame, durationInFrames, theme } = input
  const backdrop = backdropOf(input)
  const [from, middle, to] = ["", "9e", "88"].map(alpha => theme.background + alpha)
  const cover: CSSProperties = { position: "absolute", inset: 0 }
  const opacity = 1 - ease((frame - (durationInFrames - 10)) / 10)
  return (
    <div style={{ ...cover, overflow: "hidden", background, color: theme.text, opacity }}>
      {backdrop && (
        <div style={cover}>
          <Media asset={backdrop} frame={frame} fit={backdrop.fit ?? "cover"} />
          <div style={{ ...cover, background: `linear-gradient(100deg, ${from} 0%, ${middle} 48%, ${to} 100%)` }} />
        </div>
      )}
      {children}
    </div>
  )
}

/** How far item i of so many has come in. They share out the narration, or else the first three quarters. */
function shareOf(input: SceneInput, i: number, items: number): number {
  const { frame, fps, durationInFrames, sentences, progress } = input
  const total = Math.max(1, items)
  const count = sentences.length
  // Without narration, item 1 of 3 in 300 frames starts at 1.15 * 225 / 3 = 86.25 and takes 0.45
  // seconds. The 0.15 keeps the first item from starting at frame 0.
  if (!count) return ease((frame - ((i + 0.15) * 0.75 * durationInFrames) / total) / Math.max(1, fps) / 0.45)
  // Four items over two sentences give 0, 0, 1, 1. Three items over five sentences give 0, 1, 3,
  // so some sentences bring nothing new.
  const index = Math.min(count - 1, Math.floor((i * count) / total))
  const { id, start, end } = sentences[index]
  // The lowest item that the line above maps to this sentence; the next line takes the distance to
  // the following sentence's first item as the number that share it. For index 1 of two sentences
  // and four items: first 2, together 2.
  const first = Math.ceil((index * total) / count)
  const together = Math.ceil(((index + 1) * total) / count) - first
  // Items that share a sentence are spread over it, less 0.6 seconds: in 4.6 seconds the second of
  // two starts after 2. In a sentence shorter than 0.6 they all come at once.
  const offset = together > 1 ? ((i - first) * Math.max(0, end - start - 0.6)) / together : 0
  return ease(progress(id, offset))
}

const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    if (words.length && (!isWordLike || /^[的了着过地得们吗呢吧啊]$/.test(segment))) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/**
 * The first word gets no mark before it, and no characters are added, so the text reads the same
 * unbroken.
 */
const breakable = (text: string) => wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

/** A little more than bold type takes. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.74 : 0.57), 0)

/** The size, or the largest one below it at which the text fits into so many lines with its words whole. */
function fittingSize(text: string, largest: number, width: number, lines = 1): number {
  // Widths are kept in ems, independent of the size, so the text is segmented only once for all
  // sizes tried.
  const words = wordsOf(text).map(emsOf)
  const linesAt = (size: number) => {
    let [count, used] = [1, 0]
    for (const word of words) {
      // The test of used keeps a word that is too wide from leaving an empty line before it.
      if (used && (used + word) * size > width) [count, used] = [count + 1, 0]
      used += word
    }
    return Math.max(...words) * size > width ? Number.POSITIVE_INFINITY : count
  }
  let size = largest
  while (size > largest * 0.3 && linesAt(size) > lines) size *= 0.97
  return size
}
// end of kit
