// The one check that a storyboard passes before it is stored, compiled or handed back to a model. It throws for no input.

import { type Fields, fieldsOf } from "../values.ts"
import { normalize } from "./evidence.ts"
import { type QuotedScene, type SourceRange, sentenceFinder, sourceRanges } from "./source-quotes.ts"
import {
  CLIP_COMPONENTS,
  type ComponentId,
  componentSlots,
  componentStyles,
  isPureVisualScene,
  SCENE_SLOT_PATTERN,
  storyboardSchema,
  templateSlots,
  type VisualStyle,
} from "./storyboard.ts"
import { type StoryboardIssue, shown, storyboardIssueSentence, storyboardIssueText } from "./storyboard-diagnostics.ts"
import { budgetWarnings, lengthWarnings } from "./storyboard-lengths.ts"

export { nearestSentence, type SourceRange, sourceParagraphs, sourceRanges } from "./source-quotes.ts"
export { readingLength } from "./storyboard-lengths.ts"

/**
 * `sceneId` is null for a finding about the whole board and for a scene whose id is not a string.
 * Schema errors inside a scene add `sceneIndex`, so that such a scene can still be found.
 */
export type StoryboardDiagnostic = {
  sceneId: string | null
  sceneIndex?: number
  path: string
  code: string
  message: string
  hint: string
  detail?: string
  closestMatch?: string
  similarity?: number
  closestMatchRange?: SourceRange | null
  params?: Record<string, string | number>
  /** Of the sentence for readers, where `code` alone says too little. */
  errorKey?: string
}

/**
 * Only `errors` decide `ok`; a board with warnings still passes. `sourceRanges` is left out when
 * the source is empty or not a string.
 */
export type StoryboardValidation = {
  ok: boolean
  errors: StoryboardDiagnostic[]
  warnings: StoryboardDiagnostic[]
  sourceRanges?: Record<string, SourceRange | null>
}

type Finding = Omit<StoryboardDiagnostic, "sceneId">

/**
 * Captures the index: "nodes[2].media" yields "2".
 */
const NODE_SLOT = /^nodes\[(\d+)\]\.media$/

/**
 * A schema failure does not stop the other checks. They read the board through `fieldsOf` and
 * `list` rather than from the parsed result, so one call reports schema, component, style and
 * quote findings together.
 */
export function validateStoryboardDetailed(
  board: unknown,
  source: unknown = "",
  settings: { visualStyle?: unknown; targetSeconds?: unknown; [key: string]: unknown } = {},
): StoryboardValidation {
  const input = fieldsOf(board)
  const { visualStyle, targetSeconds } = fieldsOf(settings)
  const scenes = list(input.scenes).map(fieldsOf)
  const text = typeof source === "string" ? source : ""
  const quoted = scenes.filter(isQuoted)

  // Scenes with an unknown component are left to the schema error alone, because the lookups by
  // component id below need an id that exists.
  const known = scenes.filter(hasKnownComponent)
  const findings = known.map(scene => ({
    sceneId: idOf(scene),
    ...componentFindings(scene, Boolean(input.soundtrack)),
  }))
  const errors = [
    ...schemaErrors(board, scenes),
    ...findings.flatMap(({ sceneId, errors }) => errors.map(error => ({ sceneId, ...error }))),
    ...styleErrors(known, visualStyle),
  ].map(withField)
  // Without source text the quotes are not checked, or each of them would be reported as missing.
  const warnings = [
    ...findings.flatMap(({ sceneId, warnings }) => warnings.map(warning => ({ sceneId, ...warning }))),
    ...lengthWarnings(input, scenes),
    ...budgetWarnings(scenes, targetSeconds),
    ...(text ? quoteWarnings(quoted, text) : []),
  ]
  return {
    ok: errors.length === 0,
    errors: errors.sort(byPlace),
    warnings: warnings.sort(byPlace),
    ...(text && { sourceRanges: sourceRanges({ scenes: quoted }, text) }),
  }
}

/**
 * `scenes` must be the full list in board order, since the index in an issue's path is used to
 * look up the scene. An issue at scenes, 2, component, id becomes `sceneIndex` 2 with the path
 * "component.id"; an issue outside the scenes keeps its whole path.
 */
function schemaErrors(board: unknown, scenes: Fields[]): StoryboardDiagnostic[] {
  const { error } = storyboardSchema.safeParse(board)
  return (error?.issues ?? []).map(raw => {
    const issue = raw as StoryboardIssue
    const [root, sceneIndex, ...inner] = issue.path
    const inScene = root === "scenes" && typeof sceneIndex === "number"
    // A single unknown key is added to the path, so "subtitle" in a scene is reported at
    // "subtitle". Several keys cannot share one path and appear only in `params.keys`.
    const keys = issue.keys?.length === 1 ? issue.keys : []
    const path = [...(inScene ? inner : issue.path), ...keys].join(".")
    const { expected, minimum, maximum } = issue
    const { errorKey, params } = storyboardIssueSentence(issue, board, path)
    return {
      sceneId: inScene ? idOf(scenes[sceneIndex]) : null,
      ...(inScene && { sceneIndex }),
      path,
      code: "SCHEMA_INVALID",
      ...storyboardIssueText(issue, board, path),
      ...(errorKey && { errorKey }),
      params: {
        issue: issue.code,
        ...(expected !== undefined && { expected: String(expected) }),
        ...(minimum !== undefined && { minimum: String(minimum) }),
        ...(maximum !== undefined && { maximum: String(maximum) }),
        ...(issue.keys && { keys: issue.keys.join(", ") }),
        ...params,
      },
    }
  })
}

type KnownScene = Fields & { component: { id: ComponentId; params?: unknown } }

function hasKnownComponent(scene: Fields): scene is KnownScene {
  const { id } = fieldsOf(scene.component)
  // `hasOwn` keeps out names that each object inherits, such as "constructor".
  return typeof id === "string" && Object.hasOwn(componentStyles, id)
}

function componentFindings(scene: KnownScene, hasSoundtrack: boolean) {
  const { id: component } = scene.component
  const { mode } = fieldsOf(scene.duration)
  // Used for the message and its params only. The caller takes the diagnostic's own `sceneId` from
  // `idOf`, which may be null.
  const sceneId = idOf(scene) ?? (scene.id === undefined ? "未编号" : shown(scene.id))
  const errors: Finding[] = []

  const clipRequired = (message: string) =>
    errors.push({ path: "clip", code: "CLIP_REQUIRED", message, hint: "提供已导入视频的 assetId", params: { sceneId } })
  if (isClipComponent(component) && !scene.clip) clipRequired(`场景 ${sceneId} 的视频组件需要 clip`)
  // The length comes from the clip in this mode, so one is needed whatever the component.
  if (mode === "clip" && !scene.clip) clipRequired(`场景 ${sceneId} 使用 clip 时长时必须引用视频`)

  const narrationOptional =
    component === "external.remotion" ||
    component === "remix.passthrough" ||
    hasSoundtrack ||
    (mode === "clip" && fieldsOf(scene.clip).audio === "keep") ||
    isPureVisualScene(scene)
  // The schema sets only the upper limit of 450 and accepts an empty string, so blank narration is
  // caught here. Narration that is absent or not a string is already a schema error.
  if (!narrationOptional && typeof scene.narration === "string" && !scene.narration.trim()) {
    errors.push({
      path: "narration",
      code: "NARRATION_LENGTH",
      message: `场景 ${sceneId} 的旁白需要 1～450 字`,
      hint: '补写旁白；无旁白的纯视觉幕须给 duration: {mode: "fixed", seconds}',
      params: { sceneId, min: 1, max: 450 },
    })
  }
  const slots = slotFindings(scene)
  return { errors: [...errors, ...slots.errors], warnings: slots.warnings }
}

function slotFindings(scene: KnownScene) {
  const { id: component, params } = scene.component
  const { module, nodes } = fieldsOf(params)
  const errors: Finding[] = []
  const warnings: Finding[] = []
  const bound = new Set<string>()
  const isTemplate = component === "scene.code" && typeof module === "string" && Object.hasOwn(templateSlots, module)
  // Undefined for anything but a known template; then a well-formed slot raises no warning about
  // being unused.
  const drawn = isTemplate ? templateSlots[module] : undefined

  for (const { slot } of list(scene.assets).map(fieldsOf)) {
    // The schema reports a slot that is not a string.
    if (typeof slot !== "string") continue
    const node = NODE_SLOT.exec(slot)
    if (!takesSlot(component, slot)) {
      errors.push({
        path: "assets",
        code: "ASSET_SLOT_NOT_ALLOWED",
        message: `组件 ${component} 不支持素材槽：${slot}`,
        hint:
          component === "scene.code"
            ? "幕代码素材槽名用小写字母开头的字母、数字与连字符（≤32 字）"
            : `可用素材槽：${componentSlots[component].join("、") || "无"}`,
        params: { component, slot, availableSlots: componentSlots[component].join(", ") },
      })
    } else if (drawn && !drawn.includes(slot)) {
      warnings.push({
        path: "assets",
        code: "ASSET_SLOT_UNUSED",
        message: `模板 ${module} 不画素材槽 ${slot}，这张素材不会出现在画面上`,
        hint: `该模板可用：${drawn.join("、")}`,
        params: { module: module as string, slot },
      })
    }
    // Indexes start at 0: with three nodes "nodes[3].media" fails, as 3 >= 3. Parameters without a
    // node list count as having no nodes.
    if (node && Number(node[1]) >= list(nodes).length) {
      errors.push({
        path: "assets",
        code: "ASSET_NODE_NOT_FOUND",
        message: "素材槽引用了不存在的节点",
        hint: "绑定到本幕已有节点",
        params: { slot, nodeIndex: Number(node[1]) },
      })
    }
    // Tested before the slot is added, so the first binding passes and each later one is an error:
    // three bindings give two errors.
    if (bound.has(slot)) {
      errors.push({
        path: "assets",
        code: "DUPLICATE_ASSET_SLOT",
        message: `素材槽重复：${slot}`,
        hint: "每个素材槽只绑定一次",
        params: { slot },
      })
    }
    bound.add(slot)
  }
  return { errors, warnings }
}

function takesSlot(component: ComponentId, slot: string): boolean {
  if (component === "scene.code") return SCENE_SLOT_PATTERN.test(slot)
  const slots = componentSlots[component]
  // "nodes[].media" in a component's list stands for any index. Whether that node exists is
  // checked in `slotFindings`.
  return slots.includes(slot) || (NODE_SLOT.test(slot) && slots.includes("nodes[].media"))
}

function styleErrors(scenes: KnownScene[], visualStyle: unknown): StoryboardDiagnostic[] {
  // A null style marks a component that goes with any style, so it takes no part in the
  // comparison.
  const styles = new Set(scenes.map(scene => componentStyles[scene.component.id]).filter(style => style !== null))
  const [style] = styles as Set<VisualStyle | undefined>
  if (styles.size > 1) {
    return [
      {
        sceneId: null,
        path: "scenes",
        code: "COMPONENT_STYLE_MIXED",
        message: `分镜混用了 ${[...styles].join("、")} 风格的组件`,
        hint: "scene.code 与视频组件可与任一风格混排；其余组件须同属一种风格",
        params: { styles: [...styles].join(", ") },
      },
    ]
  }
  // Nothing to compare when no component has a style or no style is set. A mixed board has
  // returned above, so it never gets a mismatch as well.
  if (!style || typeof visualStyle !== "string" || !visualStyle || style === visualStyle) return []
  return [
    {
      sceneId: null,
      path: "scenes",
      code: "COMPONENT_STYLE_MISMATCH",
      message: `分镜组件属于 ${style} 风格，与设定 ${visualStyle} 不一致`,
      hint: "修改制作设定的动画风格，或改用该风格的组件",
      params: { style, expectedStyle: visualStyle },
    },
  ]
}

function quoteWarnings(scenes: (Fields & Required<QuotedScene>)[], source: string): StoryboardDiagnostic[] {
  const text = normalize(source)
  // Both sides are normalized, so they are compared in the same form. A blank quote counts as
  // missing too, except on a clip component.
  const missing = scenes.filter(({ sourceQuote, component }) =>
    sourceQuote.trim() ? !text.includes(normalize(sourceQuote)) : !isClipComponent(fieldsOf(component).id),
  )
  if (!missing.length) return []
  // Built once for all missing quotes, and only when there is one.
  const nearest = sentenceFinder(source)
  return missing.map(({ id, sourceQuote }) => ({
    sceneId: id,
    path: "sourceQuote",
    code: "QUOTE_NOT_FOUND",
    message: `场景 ${id} 的原文引用未在文档中找到`,
    hint: "从原文复制连续文字，不加省略号",
    ...nearest(sourceQuote),
    params: { sceneId: id },
  }))
}

/** A copy: unlike the list itself it has no holes. */
function list(value: unknown): unknown[] {
  // `map` skips holes, so without the copy a hole would stay a hole in `scenes` instead of
  // becoming a scene without fields. Anything but an array counts as empty.
  return Array.isArray(value) ? [...value] : []
}

function idOf(scene: Fields | undefined) {
  return typeof scene?.id === "string" ? scene.id : null
}

function isQuoted(scene: Fields): scene is Fields & Required<QuotedScene> {
  // A blank quote passes here; `quoteWarnings` decides about it.
  return typeof scene.id === "string" && typeof scene.sourceQuote === "string"
}

function isClipComponent(id: unknown) {
  return (CLIP_COMPONENTS as readonly unknown[]).includes(id)
}

function withField(error: StoryboardDiagnostic): StoryboardDiagnostic {
  // Params are spread last, so a finding that brings its own `field` keeps it.
  return { ...error, params: { field: error.path, ...error.params } }
}

/** By UTF-16 units: a locale's order would ignore the separator. */
function byPlace(a: StoryboardDiagnostic, b: StoryboardDiagnostic) {
  // A null id becomes "", which puts findings about the whole board first. "\0" sorts below other
  // characters, so scene "a" comes before "a-b" whatever their paths are.
  const [left, right] = [a, b].map(({ sceneId, path, code }) => `${sceneId ?? ""}\0${path}\0${code}`)
  // Findings that tie keep the order in which they were found, because the sort is stable.
  if (left === right) return 0
  return left < right ? -1 : 1
}
