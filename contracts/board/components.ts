// What can draw a scene: the parameters of each component, and what the rest of the system knows of it.
import * as z from "zod"
import type { ParamSpec } from "../code/scene-code.ts"
import { diagramSchema } from "./diagram.ts"
import { visualKindSchema } from "./visuals.ts"

/**
 * One to 64 characters, without dots, slashes or capitals, so a name is a plain file name that
 * cannot lead to another folder.
 */
export const SCENE_CODE_MODULE_PATTERN = /^[a-z0-9][a-z0-9-]{0,63}$/
/**
 * Up to 32 characters starting with a small letter, for example `point-1`. Unlike in module names,
 * capitals may follow.
 */
export const SCENE_SLOT_PATTERN = /^[a-z][A-Za-z0-9-]{0,31}$/
/**
 * The styles that `componentStyles` hands out; `VisualStyle` is derived from this list.
 */
export const visualStyles = ["motion", "classic", "story", "typography"] as const
export const CLIP_COMPONENTS = ["media.userClip", "remix.passthrough"] as const

/**
 * All three fields are required and others are refused, so a metric without a unit needs an empty
 * string.
 */
export const metricSchema = z.strictObject({ label: z.string(), value: z.number(), unit: z.string() })

/**
 * Keys are not checked here, because each module declares its own parameters. The other parameter
 * schemas in this file refuse unknown keys.
 */
const propsSchema = z.looseObject({})
/**
 * Each field may be absent, so an empty object is valid. Two components share this schema, and a
 * change affects both.
 */
const symbolParamsSchema = z.strictObject({
  visual: visualKindSchema.optional(),
  nodes: z.array(z.string()).optional(),
  metrics: z.array(metricSchema).optional(),
  transitionVisual: visualKindSchema.optional(),
})
const noParamsSchema = z.strictObject({})

/**
 * The id selects the branch, so findings concern only the parameters of the component that was
 * named. A new branch also needs a row in each record keyed by `ComponentId` below, or the types
 * no longer check.
 */
export const componentSchema = z.discriminatedUnion("id", [
  component(
    "external.remotion",
    z.strictObject({
      source: z.string(),
      composition: z.string(),
      entry: z.string().optional(),
      props: propsSchema.optional(),
    }),
  ),
  component(
    "scene.code",
    z.strictObject({
      module: z.string().regex(SCENE_CODE_MODULE_PATTERN).describe("作品 scenes/ 里的模块名或内置模板名，不带 .tsx"),
      props: propsSchema.optional().describe("模块 meta.params 声明的参数"),
    }),
  ),
  component("chart.metrics", z.strictObject({ metrics: z.array(metricSchema) })),
  component("motion.symbol", symbolParamsSchema.optional()),
  component("motion.diagram", diagramSchema),
  component("media.fullScene", symbolParamsSchema.optional()),
  component(
    "classic.card",
    z.strictObject({ role: z.enum(["intro", "keypoints", "comparison", "outro"]).optional() }).optional(),
  ),
  component("classic.flow", z.strictObject({ nodes: z.array(z.string()) })),
  component("story.readAlong", noParamsSchema.optional()),
  component("typography.stage", noParamsSchema.optional()),
  component("media.userClip", noParamsSchema.optional()),
  component("remix.passthrough", noParamsSchema.optional()),
])

// Absent parameters count as empty ones, so that the finding names the field that is missing.
function component<const Id extends string, Params extends z.ZodType>(id: Id, params: Params) {
  // The default replaces only undefined; null is passed on and refused. For `chart.metrics`
  // without `params`, the schema gets an empty object and reports `metrics` as missing, not
  // `params`. A version may be left out, but if given it must be 1.
  return z.strictObject({
    id: z.literal(id),
    version: z.literal(1).optional(),
    params: z.preprocess((given = {}) => given, params),
  })
}

/**
 * Derived from the schema, so types and validation cannot drift apart.
 */
export type Component = z.infer<typeof componentSchema>
export type ComponentId = Component["id"]
export type VisualStyle = (typeof visualStyles)[number]

/**
 * Read from the branches of the schema in their order, so a new component appears here without a
 * second entry.
 */
export const componentIds: readonly ComponentId[] = componentSchema.options.map(option => option.shape.id.value)

/** The names that diagnostics show. */
export const COMPONENT_NAMES: Record<ComponentId, string> = {
  "external.remotion": "Remotion 工程",
  "scene.code": "自己写的画面代码",
  "chart.metrics": "数字图表",
  "motion.symbol": "概念符号画面",
  "motion.diagram": "关系图示",
  "media.fullScene": "整幕配图",
  "classic.card": "文字卡片",
  "classic.flow": "流程节点",
  "story.readAlong": "故事跟读",
  "typography.stage": "文字舞台",
  "media.userClip": "导入的视频片段",
  "remix.passthrough": "原样播放导入视频",
}

/** Components with a style must agree on one within a board; those without stand beside any. */
export const componentStyles: Record<ComponentId, VisualStyle | null> = {
  "external.remotion": null,
  "scene.code": null,
  "chart.metrics": "classic",
  "motion.symbol": "motion",
  "motion.diagram": "motion",
  "media.fullScene": "motion",
  "classic.card": "classic",
  "classic.flow": "classic",
  "story.readAlong": "story",
  "typography.stage": "typography",
  "media.userClip": null,
  "remix.passthrough": null,
}

/** The asset slots of each component; `scene.code` takes any name of the form SCENE_SLOT_PATTERN instead. */
export const componentSlots: Record<ComponentId, readonly string[]> = {
  "external.remotion": [],
  "scene.code": [],
  "chart.metrics": ["scene"],
  "motion.symbol": ["scene"],
  "motion.diagram": ["scene", "nodes[].media"],
  "media.fullScene": ["scene"],
  "classic.card": ["scene"],
  "classic.flow": ["scene"],
  "story.readAlong": ["scene", "illustration"],
  "typography.stage": ["scene", "background"],
  "media.userClip": [],
  "remix.passthrough": [],
}

/** The asset slots that each built-in scene template draws; a module without a row is the work's own. */
export const templateSlots: Record<string, readonly string[]> = {
  "title-statement": ["logo"],
  "three-points": ["background", "scene", "point-1", "point-2", "point-3"],
  "compare-two": ["background", "scene", "left", "right"],
  "process-steps": ["background", "scene", "step-1", "step-2", "step-3", "step-4", "step-5"],
  "semantic-cards": ["scene"],
  "relation-map": [
    "background",
    "scene",
    "node-1",
    "node-2",
    "node-3",
    "node-4",
    "node-5",
    "node-6",
    "node-7",
    "node-8",
  ],
  "metrics-cards": ["background", "scene", "metric-1", "metric-2", "metric-3", "metric-4"],
  "story-illustration": ["scene", "illustration"],
  "typography-stage": ["scene", "background"],
  "formula-board": ["background", "scene"],
  "mv-lyric-pulse": [],
  "lineart-sketch": [],
  "pixel-stage": [],
  "ink-wash": [],
  "kinetic-type": [],
  "chart-motion": [],
  "timeline-rail": [],
  "keynote-reveal": [],
  "map-route": [],
  "zoom-scale": [],
  "ui-morph": [],
  "ink-brush-title": [],
  "ink-poem-painting": [],
}

/**
 * Shared by several components below, so a new label or limit applies to all of them. `text` can
 * be called before its place in the file because function declarations are hoisted.
 */
const kicker = text("眉题", "Kicker", 20)
/**
 * The later `type` overrides the "text" from the helper, while the limit of 20 stays.
 */
const bullets: ParamSpec = { ...text("要点", "Key points", 20), type: "list" }
const labels: ParamSpec = { ...text("节点", "Nodes"), type: "list" }
/**
 * The keys are already full paths from the scene, so the whole record can be spread into the entry
 * of a component that has metrics.
 */
const metrics: Record<string, ParamSpec> = {
  "component.params.metrics[].label": text("指标名称", "Metric name"),
  "component.params.metrics[].value": { ...text("数值", "Value"), type: "number" },
  "component.params.metrics[].unit": text("单位", "Unit"),
}

/**
 * What the workbench edits of a scene that a built-in component draws. Keys are paths from the scene; "[]" stands for
 * every entry of the list before it.
 */
export const componentContentParams: Partial<Record<ComponentId, Record<string, ParamSpec>>> = {
  "chart.metrics": metrics,
  "motion.symbol": { kicker, bullets, "component.params.nodes": labels, ...metrics },
  "motion.diagram": {
    "component.params.nodes[].label": text("节点", "Node"),
    "component.params.nodes[].detail": text("节点说明", "Node detail"),
    "component.params.edges[].label": text("连线文字", "Connection label"),
  },
  "media.fullScene": { kicker, bullets, "component.params.nodes": labels, ...metrics },
  "classic.card": { kicker, bullets },
  "classic.flow": { "component.params.nodes": { ...text("步骤", "Steps"), type: "list" } },
  "story.readAlong": { kicker },
  "typography.stage": { kicker },
}

function text(label: string, english: string, maxLength?: number): ParamSpec {
  // Without a limit the key is left out altogether, since spreading undefined adds nothing.
  // `text("节点", "Node")` therefore has no `maxLength`, while the kicker has 20.
  return { label, type: "text", ...(maxLength && { maxLength }), locales: { en: { label: english } } }
}
