// Built-in components have no renderer of their own: each of their scenes is drawn by one of the built-in templates.

import { CLIP_COMPONENTS } from "../../../contracts/board/storyboard.ts"
import type { RenderScene, VideoProject } from "../../../contracts/film/project.ts"
import { emphasisText } from "./emphasis.ts"

/**
 * The props differ from template to template, and nothing here checks them against what the named
 * module expects.
 */
type TemplateAlias = { module: string; props: Record<string, unknown> }

type Project = Pick<VideoProject, "title" | "sourceTitle" | "visualStyle" | "typographyPreset" | "sceneMedia"> & {
  scenes: RenderScene[]
}
type Diagram = NonNullable<RenderScene["diagram"]>
type DiagramNode = Diagram["nodes"][number]

/** A card and a diagram are split further, by what they hold. */
export const TEMPLATE_ALIASES = Object.freeze({
  "motion.symbol": "semantic-cards",
  "media.fullScene": "semantic-cards",
  "motion.diagram": "relation-map",
  "chart.metrics": "metrics-cards",
  "classic.card": "three-points",
  "classic.flow": "process-steps",
  "story.readAlong": "story-illustration",
  "typography.stage": "typography-stage",
})
type AliasedComponent = keyof typeof TEMPLATE_ALIASES

/** The symbol of a scene that names none, by its type. */
export const FALLBACK_VISUAL = Object.freeze({
  intro: "globe",
  keypoints: "shield",
  flow: "network",
  chart: "coins",
  comparison: "compare",
  outro: "rocket",
})

// Render projects of earlier versions have scenes without a component.
const STYLE_COMPONENTS = new Map<unknown, AliasedComponent>([
  ["motion", "motion.symbol"],
  ["classic", "classic.card"],
  ["story", "story.readAlong"],
  ["typography", "typography.stage"],
])
/**
 * Node kinds that are not listed get no glyph; mapNode then leaves the key out.
 */
const NODE_GLYPHS = new Map<unknown, string>([
  ["document", "book"],
  ["server", "network"],
])
/**
 * These templates get title and kicker as they were written. For the others templateFor passes
 * both through emphasisText first.
 */
const EMPHASIS_TEMPLATES = ["semantic-cards", "three-points", "typography-stage", "relation-map"]
const MAP_LAYOUTS = ["hub", "tree", "grid"]

/**
 * The list is checked first because componentOf fills a missing id from the visual style, while
 * the list must see the scene's own id. The lookup in TEMPLATE_ALIASES then rejects ids that
 * componentOf merely cast, so a component unknown to the table is not drawn by an alias.
 */
export function usesTemplateAlias(project: Pick<Project, "visualStyle">, scene: RenderScene): boolean {
  const drawnOtherwise: readonly unknown[] = ["scene.code", ...CLIP_COMPONENTS]
  return !drawnOtherwise.includes(scene.component?.id) && Object.hasOwn(TEMPLATE_ALIASES, componentOf(project, scene))
}

/**
 * The cast proves nothing: an id outside the table is returned unchanged. Ask usesTemplateAlias
 * before relying on the result as a key. The visual style counts only for a scene without a
 * component id, and an unlisted style ends as "motion.symbol".
 */
function componentOf({ visualStyle }: Pick<Project, "visualStyle">, { component }: RenderScene): AliasedComponent {
  return (component?.id as AliasedComponent | undefined) ?? STYLE_COMPONENTS.get(visualStyle) ?? "motion.symbol"
}

/** The template that draws a scene, without its props. */
export function templateModuleOf(project: Project, index: number): string | undefined {
  const scene = project.scenes[index]
  // An index outside the film is allowed: openingSymbol asks for the scene before the first one,
  // at -1, and gets undefined.
  if (!scene || !usesTemplateAlias(project, scene)) return undefined
  const component = componentOf(project, scene)
  // A diagram without nodes has nothing to map, so its scene falls back to the cards.
  if (component === "motion.diagram") return diagramTemplate(scene)?.module ?? "semantic-cards"
  if (component !== "classic.card") return TEMPLATE_ALIASES[component]
  const role = cardRole(scene)
  if (role === "intro" || role === "outro") return "title-statement"
  return role === "comparison" ? "compare-two" : "three-points"
}

/**
 * The role in the component's params wins over the scene's type. An empty role counts as none.
 */
const cardRole = ({ component, type }: RenderScene): unknown =>
  (component?.params as { role?: string } | undefined)?.role || type

/** What draws a scene of a built-in component; null for scenes that bring their own picture. */
export function templateFor(project: Project, index: number): TemplateAlias | null {
  const module = templateModuleOf(project, index)
  if (!module) return null
  const scene = project.scenes[index]
  // The choice depends on the module, so the module must be known before any text is prepared.
  const plain = EMPHASIS_TEMPLATES.includes(module) ? (text: string) => text : emphasisText
  const title = plain(scene.title ?? "")
  const kicker = plain(scene.kicker ?? "")
  // templateModuleOf has already run diagramTemplate to learn the module. It runs again here with
  // the prepared title and kicker; neither affects which module is chosen, so both runs agree.
  // Without nodes it gives null, and the props for the cards are built below.
  if (componentOf(project, scene) === "motion.diagram") {
    const drawn = diagramTemplate({ ...scene, title, kicker })
    if (drawn) return drawn
  }
  return { module, props: propsOf(module, { ...scene, title, kicker }, project, index) }
}

function propsOf(module: string, scene: RenderScene, project: Project, index: number): Record<string, unknown> {
  const { title, kicker, nodes = [], metrics = [] } = scene
  // Bullets beyond the third are dropped for every template that shows them.
  const bullets = (scene.bullets ?? []).slice(0, 3)
  switch (module) {
    case "metrics-cards":
      return { heading: title, metrics: metrics.map(({ label, value, unit }) => ({ label, value, unit })) }
    case "process-steps":
      return { heading: title, steps: nodes.length ? nodes : bullets }
    case "story-illustration":
      return { title, kicker }
    case "typography-stage":
      // Without a preset the key is left out rather than set to undefined.
      return { title, kicker, ...(project.typographyPreset && { preset: project.typographyPreset }) }
    case "title-statement":
      return { kicker, title, subtitle: bullets[0] ?? "" }
    case "compare-two": {
      // One Han character in the title, the kicker or the first three bullets is enough for the
      // Chinese pair of labels. They stand in where a node's text is missing or empty.
      const [one, other] = /\p{sc=Han}/u.test([title, kicker, ...bullets].join()) ? ["甲", "乙"] : ["A", "B"]
      return {
        heading: title,
        left: { label: nodes[0] || one, title: bullets[0] ?? "", items: bullets.slice(2) },
        right: { label: nodes[1] || other, title: bullets[1] ?? "", items: [] },
      }
    }
    case "three-points":
      return { heading: title, points: bullets }
    default:
      // The cards take their labels from the nodes, or else from the metrics: label "Users", value
      // 40 and unit "%" become "Users 40%". The footer counts from one, so index 0 of 6 scenes
      // shows as 1 of 6.
      return {
        kicker,
        title,
        points: bullets,
        visual: visualOf(scene),
        labels: nodes.length ? nodes : metrics.map(({ label, value, unit }) => `${label} ${value}${unit ?? ""}`),
        from: openingSymbol(project, index),
        footer: {
          label: project.sourceTitle || project.title || "",
          index: index + 1,
          total: project.scenes.length,
        },
      }
  }
}

function visualOf({ visual, type }: RenderScene): string {
  // The check for an own key keeps a type that is missing from the table from yielding undefined
  // or an inherited member.
  return visual || (Object.hasOwn(FALLBACK_VISUAL, type) ? FALLBACK_VISUAL[type] : "wallet")
}

/** Symbols that follow each other morph; after anything else the particles gather from a cloud. */
function openingSymbol(project: Project, index: number): string {
  if (templateModuleOf(project, index - 1) !== "semantic-cards") return "scatter"
  const previous = project.scenes[index - 1]
  // A scene with media of its own is treated as showing no symbol, so there is nothing to morph
  // from.
  const hasPicture = Object.hasOwn(project.sceneMedia ?? {}, previous.id)
  return hasPicture ? "scatter" : visualOf(previous)
}

/** What draws the diagram of a scene; null when it has no nodes. */
export function diagramTemplate(scene: RenderScene): TemplateAlias | null {
  const { title: heading, kicker = "", diagram } = scene
  if (!diagram?.nodes?.length) return null
  const { nodes, edges = [], layout, emphasis } = diagram
  const [root, first, second] = nodes
  // A statement uses the first node alone. The scene's title moves to the subtitle when that node
  // has no detail.
  if (layout === "statement") {
    return { module: "title-statement", props: { kicker, title: root.label, subtitle: root.detail || heading } }
  }
  const map = (props: Record<string, unknown>) => ({ module: "relation-map", props: { heading, ...props } })
  const hasEdge = (kind: string) => edges.some(edge => edge.kind === kind)

  // The order of the cases decides: a diagram with both gate and choice edges becomes a gate. Both
  // modes need three nodes and ignore the rest; with fewer, the diagram ends as a sequence.
  if (hasEdge("gate") && nodes.length >= 3) {
    return map({ mode: "gate", nodes: nodes.slice(0, 3).map(mapNode), confirmed: true })
  }
  if ((hasEdge("choice") || layout === "split") && nodes.length >= 3) {
    // Only an edge that leads from the root straight to the branch supplies its condition; the
    // direction matters.
    const conditions = [first, second].map(
      node => edges.find(({ from, to }) => from === root.id && to === node.id)?.label,
    )
    // Without any condition, both cards would show an unspecified one.
    if (conditions.some(Boolean)) {
      const branches = [first, second].map((node, i) => ({
        ...mapNode(node),
        ...(conditions[i] && { condition: conditions[i] }),
      }))
      // Counted from one: emphasis on the first branch gives 1, on the second 2. Anything else
      // gives -1 + 1 = 0, which is falsy, so the key is left out below.
      const selected = [first.id, second.id].indexOf(emphasis ?? "") + 1
      return map({ mode: "branch", nodes: [mapNode(root), ...branches], ...(selected && { selected }) })
    }
  }
  // Also the way out for a split whose edges carry no conditions. Nodes after the eighth are
  // dropped.
  return map({ mode: "sequence", layout: mapLayout(layout), nodes: nodes.slice(0, 8).map(mapNode) })
}

/**
 * Layouts the map does not know, "split" among them, become "sequence".
 */
function mapLayout(layout: Diagram["layout"]): string {
  if (layout === "listEvidence") return "grid"
  return MAP_LAYOUTS.includes(layout) ? layout : "sequence"
}

function mapNode({ label, detail, kind }: DiagramNode) {
  const glyph = NODE_GLYPHS.get(kind)
  return { label, ...(detail && { detail }), ...(glyph && { glyph }) }
}
