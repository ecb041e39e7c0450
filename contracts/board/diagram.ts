// The relation map of a `motion.diagram` component.
import * as z from "zod"
import { recordKeySchema } from "../keys.ts"
import { visualKindSchema } from "./visuals.ts"

// Pictures are bound as assets; `media` is the key under which a board of an earlier version kept a node's picture.
export const diagramNodeShape = z.strictObject({
  id: recordKeySchema,
  kind: z.string().optional().describe("card、screen、document 或 server；listEvidence 只能用前三种"),
  label: z.string(),
  detail: z.string().optional(),
  media: z.string().optional(),
})

/**
 * The shape asks only for well-formed keys. Whether the two ends exist and differ is decided in
 * `checkDiagram`, which knows the nodes.
 */
export const diagramEdgeShape = z.strictObject({
  from: recordKeySchema,
  to: recordKeySchema,
  kind: z.string().optional().describe("gate 表示须先确认的一步，choice 表示分支；其余留空"),
  label: z.string().optional().describe("分支上的条件"),
})

// What the relation map draws: up to eight nodes; a statement is one node set as a title.
const NODE_COUNTS = {
  split: [2, 3, 4, 5, 6, 7, 8],
  hub: [2, 3, 4, 5, 6, 7, 8],
  pipeline: [2, 3, 4, 5, 6, 7, 8],
  sequence: [2, 3, 4, 5, 6, 7, 8],
  funnel: [2, 3, 4, 5, 6, 7, 8],
  tree: [2, 3, 4, 5, 6, 7, 8],
  beforeAfter: [2, 4, 6, 8],
  listEvidence: [2, 3, 4, 5, 6, 7, 8],
  statement: [1],
}
/**
 * Taken from the table of counts, so a layout cannot exist without its permitted numbers of nodes.
 */
type DiagramLayout = keyof typeof NODE_COUNTS
/**
 * These layouts need a valid `emphasis` even if `numbered` is absent.
 */
const EMPHASIZED: DiagramLayout[] = ["funnel", "tree", "beforeAfter", "listEvidence", "statement"]
const EVIDENCE_KINDS = ["card", "screen", "document"]

/** The fields alone, which also a timed scene keeps. */
export const diagramShape = z.strictObject({
  layout: z.enum(Object.keys(NODE_COUNTS) as DiagramLayout[]),
  nodes: z.array(diagramNodeShape).describe("按顺序揭示"),
  edges: z.array(diagramEdgeShape),
  emphasis: z.string().optional().describe("要强调的节点 id"),
  numbered: z.boolean().optional(),
  pairs: z
    .array(z.strictObject({ from: recordKeySchema, to: recordKeySchema }))
    .optional()
    .describe("beforeAfter 中变化前后的节点配对"),
  highlight: z.string().optional().describe("statement 中要着色的词，须出现在节点 label 里"),
  tone: z.string().optional(),
  transitionVisual: visualKindSchema.optional(),
})
/**
 * The type comes from the plain shape; the rules of `checkDiagram` are not visible in it.
 */
type Diagram = z.infer<typeof diagramShape>

/**
 * Adds the rules that span several fields. `diagramShape` stays free of them for uses that need
 * only the fields.
 */
export const diagramSchema = diagramShape.superRefine(checkDiagram)

function checkDiagram(diagram: Diagram, ctx: z.RefinementCtx) {
  const { layout, nodes, edges, emphasis, numbered, pairs, highlight } = diagram
  // Adds a finding and carries on, so one pass can report several. Later checks therefore cannot
  // rely on earlier ones having passed.
  const refuse = (field: keyof Diagram, message: string) => ctx.addIssue({ code: "custom", path: [field], message })
  const ids = new Set(nodes.map(node => node.id))

  // The permitted numbers need not be a range: `beforeAfter` takes 2, 4, 6 or 8, so three nodes
  // are refused.
  if (!NODE_COUNTS[layout].includes(nodes.length)) {
    refuse("nodes", `${layout} 图示的节点数只能是 ${NODE_COUNTS[layout].join("/")}`)
  }
  // A repeated id shrinks the set: three nodes with two different ids give 2 < 3.
  if (ids.size < nodes.length) refuse("nodes", "图示节点编号必须唯一")
  for (const { from, to } of edges) {
    if (!ids.has(from) || !ids.has(to)) refuse("edges", `连线引用了不存在的节点：${from} → ${to}`)
    if (from === to) refuse("edges", `连线不能指向自身：${from}`)
  }
  // Setting `numbered` at all, even to false, requires an emphasis in any layout. An id that no
  // node has counts as none.
  if ((EMPHASIZED.includes(layout) || numbered !== undefined) && !(emphasis !== undefined && ids.has(emphasis))) {
    refuse("emphasis", `${layout} 的 emphasis 必须是一个节点 id`)
  }
  // A node without a kind becomes an empty string here and is refused, although the shape lets it
  // be absent.
  if (layout === "listEvidence" && !nodes.every(node => EVIDENCE_KINDS.includes(node.kind ?? ""))) {
    refuse("nodes", "listEvidence 节点只能是 card/screen/document")
  }
  if (layout === "beforeAfter") {
    if (edges.length > 1) refuse("edges", "beforeAfter 最多一条整体变化连线")
    // Pairs that are given take precedence, and the id prefixes are then not looked at.
    if (pairs && !pairsCover(pairs, nodes.length, ids)) refuse("pairs", "beforeAfter 的 pairs 必须恰好覆盖每个节点一次")
    if (!pairs && !prefixesPair(nodes)) refuse("pairs", "没有 pairs 时 beforeAfter 节点须用成对的 a-/b- 前缀")
  }
  // The list may be empty here, as a wrong count does not end the check. The highlight is then
  // refused as well.
  if (layout === "statement" && highlight && !nodes[0]?.label.includes(highlight)) {
    refuse("highlight", "statement 的 highlight 必须包含在节点标签内")
  }
}

function pairsCover(pairs: NonNullable<Diagram["pairs"]>, count: number, ids: Set<string>) {
  // Four nodes need two pairs with four different ids. Naming the same pair twice gives the right
  // length but only two different ids; an unknown id fails the last test.
  const named = pairs.flatMap(pair => [pair.from, pair.to])
  return named.length === count && new Set(named).size === count && named.every(id => ids.has(id))
}

function prefixesPair(nodes: Diagram["nodes"]) {
  // What follows the prefix joins the two halves: `a-cost` belongs to `b-cost`.
  const suffixes = (prefix: string) =>
    new Set(nodes.filter(node => node.id.startsWith(prefix)).map(node => node.id.slice(prefix.length)))
  const before = suffixes("a-")
  const after = suffixes("b-")
  // The first comparison rules out nodes with neither prefix and repeated ids. With equal sizes,
  // finding each "before" name among the "after" names is enough: `a-x` with `b-y` fails only
  // there.
  return before.size * 2 === nodes.length && before.size === after.size && [...before].every(name => after.has(name))
}
