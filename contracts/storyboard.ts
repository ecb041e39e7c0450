// The authored form of a work, storyboard.json. Its types are inferred from the schemas here and declared nowhere else.
import * as z from "zod"
import { MAX_SCENES } from "./duration-budget.ts"
import { assetIdSchema, hexColorSchema, recordKeySchema } from "./keys.ts"
import type { ParamSpec } from "./scene-code.ts"
import { transitionOutSchema } from "./transitions.ts"
import { visualKindSchema } from "./visuals.ts"

export { MAX_SCENES } from "./duration-budget.ts"
export { type VisualKind, visualKindSchema, visualKinds } from "./visuals.ts"

/**
 * The schema accepts this number alone, so raising it refuses every stored board that has not been
 * migrated first.
 */
export const CONTRACT_VERSION = 3
/**
 * A bare name of 1 to 64 characters. Neither a dot nor a slash fits, so it can hold no path and no
 * file extension.
 */
export const SCENE_CODE_MODULE_PATTERN = /^[a-z0-9][a-z0-9-]{0,63}$/
/**
 * Begins with a small letter and has at most 32 characters; capitals may follow. Brackets do not
 * fit, so "nodes[0].media" is no slot of a `scene.code` scene.
 */
export const SCENE_SLOT_PATTERN = /^[a-z][A-Za-z0-9-]{0,31}$/
export const visualStyles = ["motion", "classic", "story", "typography"] as const
/**
 * Validation demands a `clip` on scenes with these components and lets their source quote be
 * blank.
 */
export const CLIP_COMPONENTS = ["media.userClip", "remix.passthrough"] as const

/**
 * Strict, like the other objects of the board: an unknown key is reported rather than dropped in
 * silence.
 */
export const metricSchema = z.strictObject({ label: z.string(), value: z.number(), unit: z.string() })

// Pictures are bound as assets; `media` is the key under which a board of an earlier version kept a node's picture.
export const diagramNodeShape = z.strictObject({
  id: recordKeySchema,
  kind: z.string().optional().describe("card、screen、document 或 server；listEvidence 只能用前三种"),
  label: z.string(),
  detail: z.string().optional(),
  media: z.string().optional(),
})

/**
 * The form of the two ids is checked here. Whether they name nodes of the diagram is settled in
 * checkDiagram, which sees both lists.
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
 * Taken from the table, as is the enum in diagramShape: a new row there is enough to make a layout
 * known to both.
 */
type DiagramLayout = keyof typeof NODE_COUNTS
/**
 * These layouts cannot do without a valid `emphasis`. The others need one once `numbered` is
 * given.
 */
const EMPHASIZED: DiagramLayout[] = ["funnel", "tree", "beforeAfter", "listEvidence", "statement"]
const EVIDENCE_KINDS = ["card", "screen", "document"]

/** The fields of a diagram; the rules between them are judged where a `motion.diagram` component carries it. */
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
type Diagram = z.infer<typeof diagramShape>

/**
 * The rules that span several fields. No branch returns early, so an author or a model learns of
 * all broken rules at once and need not find them one by one.
 */
function checkDiagram(diagram: Diagram, ctx: z.RefinementCtx) {
  const { layout, nodes, edges, emphasis, numbered, pairs, highlight } = diagram
  const refuse = (field: keyof Diagram, message: string) => ctx.addIssue({ code: "custom", path: [field], message })
  // Also reveals duplicates: the ids a, b, a make a set of two for three nodes.
  const ids = new Set(nodes.map(node => node.id))

  if (!NODE_COUNTS[layout].includes(nodes.length)) {
    refuse("nodes", `${layout} 图示的节点数只能是 ${NODE_COUNTS[layout].join("/")}`)
  }
  if (ids.size < nodes.length) refuse("nodes", "图示节点编号必须唯一")
  for (const { from, to } of edges) {
    if (!ids.has(from) || !ids.has(to)) refuse("edges", `连线引用了不存在的节点：${from} → ${to}`)
    if (from === to) refuse("edges", `连线不能指向自身：${from}`)
  }
  // The presence of `numbered` counts, not its value: even false calls for an `emphasis` that
  // names a node.
  if ((EMPHASIZED.includes(layout) || numbered !== undefined) && !(emphasis !== undefined && ids.has(emphasis))) {
    refuse("emphasis", `${layout} 的 emphasis 必须是一个节点 id`)
  }
  // `kind` is optional in the node's schema, but here a missing one becomes "" and is refused.
  if (layout === "listEvidence" && !nodes.every(node => EVIDENCE_KINDS.includes(node.kind ?? ""))) {
    refuse("nodes", "listEvidence 节点只能是 card/screen/document")
  }
  // Nodes are matched either by `pairs` or by the prefixes of their ids. Once `pairs` is given the
  // prefixes no longer matter, and an empty list counts as given, so it fails for want of
  // coverage.
  if (layout === "beforeAfter") {
    if (edges.length > 1) refuse("edges", "beforeAfter 最多一条整体变化连线")
    if (pairs && !pairsCover(pairs, nodes.length, ids)) refuse("pairs", "beforeAfter 的 pairs 必须恰好覆盖每个节点一次")
    if (!pairs && !prefixesPair(nodes)) refuse("pairs", "没有 pairs 时 beforeAfter 节点须用成对的 a-/b- 前缀")
  }
  // An empty highlight asks for nothing and passes. Without nodes there is no label to contain
  // one, so a highlight is then refused as well.
  if (layout === "statement" && highlight && !nodes[0]?.label.includes(highlight)) {
    refuse("highlight", "statement 的 highlight 必须包含在节点标签内")
  }
}

/**
 * All three tests are needed. For four nodes the pairs a–b and a–c name four ids but only three
 * different ones, and a pair with a foreign id could still have the right count.
 */
function pairsCover(pairs: NonNullable<Diagram["pairs"]>, count: number, ids: Set<string>) {
  const named = pairs.flatMap(pair => [pair.from, pair.to])
  return named.length === count && new Set(named).size === count && named.every(id => ids.has(id))
}

/**
 * The nodes a-cost, b-cost, a-time and b-time give {cost, time} twice: 2 × 2 equals the four nodes
 * and each name has its partner. A node without a prefix, or with a repeated id, upsets the count.
 */
function prefixesPair(nodes: Diagram["nodes"]) {
  const suffixes = (prefix: string) =>
    new Set(nodes.filter(node => node.id.startsWith(prefix)).map(node => node.id.slice(prefix.length)))
  const before = suffixes("a-")
  const after = suffixes("b-")
  return before.size * 2 === nodes.length && before.size === after.size && [...before].every(name => after.has(name))
}

/**
 * Loose, because the parameters belong to a module or project of which this schema knows nothing.
 * In JSON Schema it is an object with no named fields that is still open, the case that
 * strictOutput leaves as it is.
 */
const propsSchema = z.looseObject({})
const symbolParamsSchema = z.strictObject({
  visual: visualKindSchema.optional(),
  nodes: z.array(z.string()).optional(),
  metrics: z.array(metricSchema).optional(),
  transitionVisual: visualKindSchema.optional(),
})
/**
 * Takes an empty object and nothing in it; a stray parameter is reported.
 */
const noParamsSchema = z.strictObject({})

/**
 * The id picks the one option to judge by, so a wrong parameter is reported against that component
 * and not against all of them. A new option also needs a row in each table typed by ComponentId,
 * or the program does not compile. `component` is a function declaration further down and can be
 * called here because declarations are hoisted; as a const it would fail while the module loads.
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
  component("motion.diagram", diagramShape.superRefine(checkDiagram)),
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
  // The default of the preprocess step replaces undefined alone. An explicit null goes through to
  // `params` and is refused.
  return z.strictObject({
    id: z.literal(id),
    version: z.literal(1).optional(),
    params: z.preprocess((given = {}) => given, params),
  })
}

export type Component = z.infer<typeof componentSchema>
export type ComponentId = Component["id"]
export type VisualStyle = (typeof visualStyles)[number]

/**
 * Read from the schema's options, in their order, so the list cannot drift from what is accepted.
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
 * The 20 here and on the bullets is also the advisory limit in storyboard-validation.ts and in the
 * field descriptions below. Change them together, or the editor and the warnings disagree.
 */
const kicker = text("眉题", "Kicker", 20)
/**
 * The spread comes first so that `type` replaces the "text" that the helper sets. The same holds
 * for the other entries that override it.
 */
const bullets: ParamSpec = { ...text("要点", "Key points", 20), type: "list" }
const labels: ParamSpec = { ...text("节点", "Nodes"), type: "list" }
/**
 * Shared by the three components whose parameters include metrics.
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

/**
 * Leaves `maxLength` out entirely when none is given, instead of storing it as undefined. It is
 * called by the constants above, so it has to stay a hoisted function declaration.
 */
function text(label: string, english: string, maxLength?: number): ParamSpec {
  return { label, type: "text", ...(maxLength && { maxLength }), locales: { en: { label: english } } }
}

/**
 * Any non-empty slot passes here. Whether the component has it is judged in
 * storyboard-validation.ts, which can name the available slots in its hint.
 */
export const sceneAssetSchema = z.strictObject({
  slot: z.string().min(1),
  assetId: assetIdSchema.describe("导入素材后得到的编号，不是文件路径"),
  fit: z.enum(["contain", "cover"]).optional(),
  kind: z.enum(["image", "svg", "video", "audio"]).optional(),
})

/**
 * A missing start counts as 0, so an end must be above 0 even on its own, and a clip from 12 to 12
 * is refused. The length of the video itself is not known here.
 */
export const clipReferenceSchema = z
  .strictObject({
    assetId: assetIdSchema,
    startSeconds: z.number().min(0).optional(),
    endSeconds: z.number().optional(),
    maxSeconds: z.literal([30, 60]).optional(),
    slot: z.enum(["left", "right", "top", "bottom", "full", "pip"]).optional(),
    fit: z.enum(["contain", "cover", "blur"]).optional(),
    enter: z.enum(["fade", "pop", "slide", "cut"]).optional(),
    exit: z.enum(["fade", "pop", "slide", "cut"]).optional(),
    audio: z.enum(["keep", "mute", "duck"]).optional(),
    captions: z.boolean().optional(),
  })
  .refine(clip => clip.endSeconds === undefined || clip.endSeconds > (clip.startSeconds ?? 0), {
    path: ["endSeconds"],
    message: "视频出点必须晚于入点",
  })

/**
 * `seconds` is compulsory for the fixed mode and may accompany the others. Zero is refused
 * wherever it is given.
 */
const durationSchema = z
  .strictObject({ mode: z.enum(["narration", "clip", "fixed"]), seconds: z.number().positive().optional() })
  .refine(duration => duration.mode !== "fixed" || duration.seconds !== undefined, {
    path: ["seconds"],
    message: "fixed 时长需要 seconds",
  })

export const sceneSchema = z.strictObject({
  id: recordKeySchema,
  title: z.string().min(1).max(32).describe("屏显标题，建议 18 字以内"),
  kicker: z.string().optional().describe("标题上方的小字，建议 20 字以内"),
  bullets: z.array(z.string()).optional().describe("屏显要点，每条建议 20 字以内"),
  narration: z.string().max(450).describe("配音稿；由系统断句"),
  sourceQuote: z.string().optional().describe("支撑本幕的原文，逐字连续摘录"),
  sourceFigure: z.string().optional().describe("要展示的文档插图编号，例如 fig-1"),
  component: componentSchema.describe("画面由哪个组件来画"),
  assets: z.array(sceneAssetSchema).optional(),
  hold: z.number().min(0).optional().describe("旁白结束后多停留的秒数"),
  transition: transitionOutSchema.optional().describe("本幕如何交给下一幕"),
  clip: clipReferenceSchema.optional(),
  duration: durationSchema.optional().describe("不写则与旁白等长"),
  lyricRange: z.array(z.int().min(0)).length(2).optional().describe("本幕显示的歌词行：[起, 止)"),
})

/**
 * One list for the mood of the whole film and for its changes at single scenes.
 */
const moodSchema = z.enum(["calm", "bright", "tense"])
const musicSchema = z.strictObject({
  mood: moodSchema.optional(),
  energy: z.enum(["flat", "rise", "build-drop"]).optional(),
  tempo: z.number().min(40).max(180).optional(),
  changes: z.array(z.strictObject({ sceneId: recordKeySchema, mood: moodSchema })).optional(),
  genre: z.string().optional(),
  durationSeconds: z.number().positive().optional(),
})

/**
 * Its presence relaxes other rules: scenes need no narration, `lyricRange` becomes permissible and
 * a single scene is enough.
 */
const soundtrackSchema = z.strictObject({
  assetId: z.string().regex(/^[A-Za-z0-9_-]{1,100}$/),
  lyrics: z.array(z.strictObject({ text: z.string(), start: z.number().min(0), end: z.number().min(0) })),
  beats: z.array(z.number()).optional(),
  bpm: z.number().optional(),
})

const paletteSchema = z.strictObject({
  primary: hexColorSchema,
  colors: z.array(hexColorSchema),
  source: z.enum(["logo", "first-figure"]),
})

/**
 * The fields are judged by their own schemas, the rules between scenes, music and soundtrack in
 * superRefine. The upper limit on scenes is a plain `max`, which reaches the JSON Schema; the
 * lower one depends on other fields and cannot be put that way.
 */
export const storyboardSchema = z
  .strictObject({
    contractVersion: z.literal(CONTRACT_VERSION),
    title: z.string().min(1).max(60).describe("影片主标题，建议 22 字以内"),
    subtitle: z.string().optional(),
    sourceTitle: z.string().optional(),
    sourceUrl: z.string().optional(),
    scenes: z.array(sceneSchema).max(MAX_SCENES).describe("按播放顺序"),
    music: musicSchema.optional(),
    soundtrack: soundtrackSchema.optional().describe("给出时为歌曲影片，画面按歌曲计时"),
    palette: paletteSchema.optional(),
  })
  .superRefine(({ scenes, music, soundtrack }, ctx) => {
    // Paths are given from the board's root. One that begins with "scenes" and an index lets the
    // validation assign the issue to its scene.
    const refuse = (path: (string | number)[], message: string) => ctx.addIssue({ code: "custom", path, message })
    const ids = new Set<string>()
    // The later holder of a repeated id gets the issue, not the first. This loop has to finish
    // before the music is checked, because a change may refer to any scene, including the last.
    for (const [index, { id, lyricRange }] of scenes.entries()) {
      if (ids.has(id)) refuse(["scenes", index, "id"], `场景编号重复：${id}`)
      ids.add(id)
      if (lyricRange && !soundtrack) refuse(["scenes", index, "lyricRange"], "lyricRange 需要 soundtrack")
    }
    for (const [index, { sceneId }] of (music?.changes ?? []).entries()) {
      if (!ids.has(sceneId)) {
        refuse(["music", "changes", index, "sceneId"], `配乐变化引用了不存在的场景：${sceneId}`)
      }
    }
    // Stands for the single scene when there is just one; in an empty list it is undefined, hence
    // the optional access. One scene will do if it has a clip, is an `external.remotion` project
    // or belongs to a board with a soundtrack.
    const [only] = scenes
    const mayStandAlone = soundtrack || only?.clip || only?.component.id === "external.remotion"
    if (scenes.length < 2 && !mayStandAlone) {
      refuse(["scenes"], `请使用 2～${MAX_SCENES} 个场景；单段用户视频可单幕`)
    }
  })

export type Scene = z.infer<typeof sceneSchema>
export type Storyboard = z.infer<typeof storyboardSchema>

/** Where the content of a field of earlier versions belongs now (its scenes' `type`, `nodes` and the like are migrated). */
export const REMOVED_FIELDS: Record<string, string> = {
  capability: "capability 已改为 component：{id, params}",
  role: "role 已移到 component.params.role（仅 classic.card）",
  sentences: "sentences 已移除：旁白只写在 narration，由系统断句",
  durationMode: "durationMode 已移到 duration.mode",
  fixedSeconds: "fixedSeconds 已移到 duration.seconds",
  transitionOut: "transitionOut 已改名为 transition",
  transitions: "transitions 已移到各幕的 transition，写在转出的那一幕",
  revealAt: "revealAt 已移除：图示按节点顺序揭示",
  particleTrack: "particleTrack 已移除，请改写为 scene.code 幕",
  profile: "profile 已移到制作设定的 visualStyle",
  profileSettings: "profileSettings 已移到制作设定",
  outro: "outro 已移到制作设定的 brandOutro",
}

/** Not voiced and without captions: such a scene lasts its fixed seconds. */
export function isPureVisualScene(scene: { narration?: unknown; duration?: unknown; [field: string]: unknown }) {
  // Accepts unchecked scenes, so each value is tested for its type. Narration must be there and
  // blank: a missing one is not silent. A blank text with {mode: "fixed", seconds: 4} qualifies,
  // with 0 seconds it does not.
  const { mode, seconds } = (scene.duration ?? {}) as { mode?: unknown; seconds?: unknown }
  const silent = typeof scene.narration === "string" && !scene.narration.trim()
  return silent && mode === "fixed" && typeof seconds === "number" && seconds > 0
}

/**
 * Deliberately loose: the functions below walk through nested keywords that depend on the kind of
 * schema.
 */
export type JsonSchema = Record<string, any>

/** Describes what may be written, so a field with a default is not required. */
export function toJsonSchema(schema: z.ZodType): JsonSchema {
  // With "any", a type that JSON Schema cannot express becomes an empty schema instead of an
  // exception. Refinements are lost on the way, so output that fits the result can still break the
  // rules of checkDiagram or of the board and has to be parsed with the zod schema too.
  return z.toJSONSchema(schema, { target: "draft-07", io: "input", unrepresentable: "any" })
}

/** The storyboard as it is offered to a drafting model, whose scenes may use only the given components. */
export function buildAiSchema({ ids }: { ids: readonly string[] }): JsonSchema {
  // A new tree for each call, so the deletion and the filter below leave storyboardSchema itself
  // untouched.
  const schema = toJsonSchema(storyboardSchema)
  delete schema.properties.contractVersion // the caller adds it
  // Relies on zod writing nested schemas in place. If they came out as references, there would be
  // no `properties` to follow here.
  const { component } = schema.properties.scenes.items.properties
  // Compares the constant in each option's `id`. Names in `ids` that belong to no component have
  // no effect.
  component.oneOf = component.oneOf.filter((option: JsonSchema) => ids.includes(option.properties.id.const))
  // Comes last because it rebuilds `required` from the properties that remain; until then the list
  // may still name `contractVersion`. It also renames `oneOf`, which the filter above reads.
  return strictOutput(schema)
}

/**
 * Services that enforce a schema on a model's output know only closed objects whose fields are all required (an optional
 * one is written as null), `anyOf` for a choice, and patterns without lookahead.
 */
function strictOutput(schema: JsonSchema): JsonSchema {
  // The keywords named here are taken out to be rewritten or dropped; `rest` carries the others,
  // such as `type`, `enum`, `const` and `description`, over unchanged. The input is not modified.
  // A `oneOf` stands in when there is no `anyOf`.
  const { oneOf, anyOf = oneOf, items, pattern, properties, additionalProperties, required = [], ...rest } = schema
  if (anyOf) rest.anyOf = anyOf.map(strictOutput)
  if (items) rest.items = strictOutput(items)
  // Cuts a lookahead at the start of the pattern: "^(?!con$)[a-z]+$" becomes "^[a-z]+$". The
  // result is wider, so "con" would pass here and be refused by the zod schema.
  if (pattern) rest.pattern = pattern.replace(/^\^\(\?!.*?\$\)/, "^")
  if (!properties) return rest
  // An object without named fields that is open to others, as propsSchema gives. Closing it would
  // forbid all content. One that is empty and closed, like the absent parameters, goes on and gets
  // an empty `required`.
  const isRecord = Object.keys(properties).length === 0 && additionalProperties !== false
  if (isRecord) return { ...rest, properties, additionalProperties }
  // Fields with no stated type are left out of the offer altogether, and so out of `required`,
  // which is built from the same list.
  const fields = Object.entries<JsonSchema>(properties)
    .filter(([, field]) => !takesAnything(field))
    .map(([name, field]) => {
      const strict = strictOutput(field)
      // An optional `kicker` becomes a choice of string or null and is listed as required.
      // stripNulls later removes the null, which the zod schema would refuse.
      return [name, required.includes(name) ? strict : { anyOf: [strict, { type: "null" }] }]
    })
  return {
    ...rest,
    properties: Object.fromEntries(fields),
    required: fields.map(([name]) => name),
    additionalProperties: false,
  }
}

/**
 * A list is judged by its entries: a list of anything counts as anything. A description alone does
 * not make a type, so a field that has nothing else is dropped.
 */
function takesAnything(schema: JsonSchema): boolean {
  if (schema.type === "array") return takesAnything(schema.items)
  return !schema.type && !schema.anyOf && !schema.oneOf && !schema.enum
}

/** A copy without null fields: in a strict output, null is how a model leaves an optional field out. */
export function stripNulls<Value>(value: Value): Value {
  // Entries of a list are kept even when null, so the others hold their positions; fields inside
  // them are cleaned.
  if (Array.isArray(value)) return value.map(stripNulls) as Value
  if (typeof value !== "object" || value === null) return value
  // Fields are removed before their values are visited, so an object that loses all its fields
  // remains as {}: {a: null, b: {c: null}} becomes {b: {}}.
  const kept = Object.entries(value).filter(([, field]) => field !== null)
  return Object.fromEntries(kept.map(([name, field]) => [name, stripNulls(field)])) as Value
}
