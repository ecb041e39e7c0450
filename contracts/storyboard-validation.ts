// The one check that a storyboard passes before it is stored, compiled or handed back to a model. It throws for no input.
import { durationBudget } from "./duration-budget.ts"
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
import { type StoryboardIssue, shown, storyboardIssueText } from "./storyboard-diagnostics.ts"

export { nearestSentence, type SourceRange, sourceParagraphs, sourceRanges } from "./source-quotes.ts"

/**
 * `path` is counted from the scene when the finding lies in one ("component.params.metrics") and
 * from the board otherwise. `sceneId` is null for a finding on the board as a whole, and also for
 * a scene whose id is not a string; for schema findings `sceneIndex` still tells such a scene
 * apart.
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
}

/**
 * Warnings leave `ok` true. `sourceRanges` is missing when there was no source text to search.
 */
export type StoryboardValidation = {
  ok: boolean
  errors: StoryboardDiagnostic[]
  warnings: StoryboardDiagnostic[]
  sourceRanges?: Record<string, SourceRange | null>
}

type Json = Record<string, unknown>
/**
 * What the checks of a single scene return; validateStoryboardDetailed puts the scene's id on it.
 */
type Finding = Omit<StoryboardDiagnostic, "sceneId">

/**
 * Advice, measured with readingLength, so exceeding a limit gives a warning. The schema's own
 * maximum for a title is higher: 60 for the board and 32 for a scene.
 */
const LIMITS = { boardTitle: 22, title: 18, kicker: 20, bullet: 20 }
const DEFAULT_TARGET_SECONDS = 60
/**
 * Captures the node's index, counted from zero: "nodes[2].media" is the third node.
 */
const NODE_SLOT = /^nodes\[(\d+)\]\.media$/

/**
 * The checks after the schema read the raw board, not a parsed one, so a board that fails the
 * schema still gets its other findings in the same pass. That is why the helpers must bear fields
 * of any type.
 */
export function validateStoryboardDetailed(
  board: unknown,
  source: unknown = "",
  settings: { visualStyle?: unknown; targetSeconds?: unknown; [key: string]: unknown } = {},
): StoryboardValidation {
  const input = record(board)
  // The default covers undefined alone; `record` also turns null into an empty object, which can
  // be destructured.
  const { visualStyle, targetSeconds } = record(settings)
  // No entry may be filtered out here: schemaErrors looks a scene up by the index that zod
  // reports. A broken entry becomes {} and keeps its position.
  const scenes = list(input.scenes).map(record)
  const text = typeof source === "string" ? source : ""
  const quoted = scenes.filter(isQuoted)

  // A scene with an unknown component is left to the schema's finding. The checks on `known` look
  // its id up in the component tables and would meet undefined there.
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
  // Null and undefined give the target of 60 seconds. Another unusable value, such as 0 or a
  // string, is passed on, and budgetWarnings then stays silent.
  const warnings = [
    ...findings.flatMap(({ sceneId, warnings }) => warnings.map(warning => ({ sceneId, ...warning }))),
    ...lengthWarnings(input, scenes),
    ...budgetWarnings(scenes, targetSeconds ?? DEFAULT_TARGET_SECONDS),
    ...(text ? quoteWarnings(quoted, text) : []),
  ]
  // Both lists are sorted, so their order does not depend on which check ran first. With an empty
  // source the spread adds no key at all.
  return {
    ok: errors.length === 0,
    errors: errors.sort(byPlace),
    warnings: warnings.sort(byPlace),
    ...(text && { sourceRanges: sourceRanges({ scenes: quoted }, text) }),
  }
}

/**
 * Turns zod's issues into diagnostics. An issue at ["scenes", 1] with the unknown key "role"
 * becomes sceneIndex 1, the id of that scene and the path "role". An issue at ["scenes"] has no
 * index and stays with the board.
 */
function schemaErrors(board: unknown, scenes: Json[]): StoryboardDiagnostic[] {
  // The board itself is parsed, not the `record` made from it, so that a list or null in its place
  // is reported as what it is.
  const { error } = storyboardSchema.safeParse(board)
  return (error?.issues ?? []).map(raw => {
    const issue = raw as StoryboardIssue
    const [root, sceneIndex, ...inner] = issue.path
    const inScene = root === "scenes" && typeof sceneIndex === "number"
    // One unknown key can be named in the path. Several share a single issue, so the path stops at
    // their object and `params.keys` lists them.
    const keys = issue.keys?.length === 1 ? issue.keys : []
    const path = [...(inScene ? inner : issue.path), ...keys].join(".")
    const { expected, minimum, maximum } = issue
    return {
      sceneId: inScene ? idOf(scenes[sceneIndex]) : null,
      ...(inScene && { sceneIndex }),
      path,
      code: "SCHEMA_INVALID",
      ...storyboardIssueText(issue, board, path),
      params: {
        issue: issue.code,
        ...(expected !== undefined && { expected: String(expected) }),
        ...(minimum !== undefined && { minimum: String(minimum) }),
        ...(maximum !== undefined && { maximum: String(maximum) }),
        ...(issue.keys && { keys: issue.keys.join(", ") }),
      },
    }
  })
}

type KnownScene = Json & { component: { id: ComponentId; params?: unknown } }

/**
 * Vouches for the id alone; `params` stays unknown. Object.hasOwn keeps inherited names such as
 * "toString" from passing as components.
 */
function hasKnownComponent(scene: Json): scene is KnownScene {
  const { id } = record(scene.component)
  return typeof id === "string" && Object.hasOwn(componentStyles, id)
}

/**
 * Judges what the schema leaves open because it depends on several fields of a scene, or on the
 * soundtrack of the board.
 */
function componentFindings(scene: KnownScene, hasSoundtrack: boolean) {
  const { id: component } = scene.component
  const { mode } = record(scene.duration)
  // For the message texts, which need some name even where the diagnostic's own sceneId is null.
  const sceneId = idOf(scene) ?? (scene.id === undefined ? "未编号" : shown(scene.id))
  const errors: Finding[] = []

  // A scene can be refused on both grounds: a `media.userClip` with clip duration and no clip gets
  // two errors, alike in path and code but not in message.
  const clipRequired = (message: string) =>
    errors.push({ path: "clip", code: "CLIP_REQUIRED", message, hint: "提供已导入视频的 assetId", params: { sceneId } })
  if (isClipComponent(component) && !scene.clip) clipRequired(`场景 ${sceneId} 的视频组件需要 clip`)
  if (mode === "clip" && !scene.clip) clipRequired(`场景 ${sceneId} 使用 clip 时长时必须引用视频`)

  // The schema accepts an empty narration because these cases allow one. With a clip, its own
  // sound must be kept: clip duration with a muted clip still needs words.
  const narrationOptional =
    component === "external.remotion" ||
    component === "remix.passthrough" ||
    hasSoundtrack ||
    (mode === "clip" && record(scene.clip).audio === "keep") ||
    isPureVisualScene(scene)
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

/**
 * Checks the bindings in their given order. One binding may collect several findings, for instance
 * a slot that is both refused and repeated.
 */
function slotFindings(scene: KnownScene) {
  const { id: component, params } = scene.component
  const { module, nodes } = record(params)
  const errors: Finding[] = []
  const warnings: Finding[] = []
  const bound = new Set<string>()
  // Without a row in templateSlots the module is the work's own and `drawn` stays undefined, so
  // nothing is said about unused slots.
  const isTemplate = component === "scene.code" && typeof module === "string" && Object.hasOwn(templateSlots, module)
  const drawn = isTemplate ? templateSlots[module] : undefined

  for (const { slot } of list(scene.assets).map(record)) {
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
      // A warning, since the name is valid and the picture merely goes undrawn. A template with an
      // empty row, such as "ink-wash", gets here with any valid slot, because an empty list is
      // still truthy.
      warnings.push({
        path: "assets",
        code: "ASSET_SLOT_UNUSED",
        message: `模板 ${module} 不画素材槽 ${slot}，这张素材不会出现在画面上`,
        hint: `该模板可用：${drawn.join("、")}`,
        params: { module: module as string, slot },
      })
    }
    // With three nodes, "nodes[2].media" is the last that fits and "nodes[3].media" is refused.
    // Missing or malformed nodes count as none, so any index is then too high.
    if (node && Number(node[1]) >= list(nodes).length) {
      errors.push({
        path: "assets",
        code: "ASSET_NODE_NOT_FOUND",
        message: "素材槽引用了不存在的节点",
        hint: "绑定到本幕已有节点",
        params: { slot, nodeIndex: Number(node[1]) },
      })
    }
    // The first binding of a slot passes and each later one is an error: three of the same name
    // give two errors.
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

/**
 * The table holds the general form "nodes[].media", so an indexed slot is matched by its pattern
 * and then by that entry. The index is compared with the nodes in slotFindings.
 */
function takesSlot(component: ComponentId, slot: string): boolean {
  if (component === "scene.code") return SCENE_SLOT_PATTERN.test(slot)
  const slots = componentSlots[component]
  return slots.includes(slot) || (NODE_SLOT.test(slot) && slots.includes("nodes[].media"))
}

/**
 * `chart.metrics` beside `scene.code` leaves one style, classic; adding `motion.symbol` makes two,
 * which is refused. A mixed board is not compared with the setting as well, since it has no single
 * style to compare.
 */
function styleErrors(scenes: KnownScene[], visualStyle: unknown): StoryboardDiagnostic[] {
  const styles = new Set(scenes.map(scene => componentStyles[scene.component.id]).filter(style => style !== null))
  // A board made up of components without a style leaves the set empty, and `style` is then
  // undefined.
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

function lengthWarnings(board: Json, scenes: Json[]) {
  const warnings: StoryboardDiagnostic[] = []
  // Values that are not strings are skipped, being the schema's concern. A text exactly at its
  // limit passes.
  const measure = (value: unknown, limit: number, warning: Omit<StoryboardDiagnostic, "params">) => {
    if (typeof value === "string" && readingLength(value) > limit) warnings.push({ ...warning, params: { limit } })
  }
  measure(board.title, LIMITS.boardTitle, {
    sceneId: null,
    path: "title",
    code: "BOARD_TITLE_SOFT_LIMIT",
    message: "视频主标题超过编导建议的 22 字",
    hint: "缩短视频主标题",
  })
  for (const scene of scenes) {
    const sceneId = idOf(scene)
    measure(scene.title, LIMITS.title, {
      sceneId,
      path: "title",
      code: "TITLE_SOFT_LIMIT",
      message: "标题超过编导建议的 18 字",
      hint: "缩短屏显标题以便扫读",
    })
    measure(scene.kicker, LIMITS.kicker, {
      sceneId,
      path: "kicker",
      code: "KICKER_SOFT_LIMIT",
      message: "眉题超过编导建议的 20 字",
      hint: "缩短眉题以便扫读",
    })
    for (const [index, bullet] of list(scene.bullets).entries()) {
      measure(bullet, LIMITS.bullet, {
        sceneId,
        path: `bullets.${index}`,
        code: "BULLET_SOFT_LIMIT",
        message: "要点超过编导建议的 20 字",
        hint: "缩短屏显要点，细节放入旁白",
      })
    }
  }
  return warnings
}

function budgetWarnings(scenes: Json[], targetSeconds: unknown): StoryboardDiagnostic[] {
  // Written as a negated range so that NaN is turned away too. Outside 0 to 1800 seconds no budget
  // is worked out.
  if (typeof targetSeconds !== "number" || !(targetSeconds > 0 && targetSeconds <= 1800)) return []
  const budget = durationBudget(targetSeconds).characters
  const characters = scenes
    .map(({ narration }) => (typeof narration === "string" ? readingLength(narration) : 0))
    .reduce((sum, length) => sum + length, 0)
  if (characters <= budget) return []
  return [
    {
      sceneId: null,
      path: "scenes.narration",
      code: "NARRATION_BUDGET_EXCEEDED",
      message: `总旁白 ${characters} 字，超过 ${targetSeconds} 秒建议预算 ${budget} 字`,
      hint: "精简旁白或提高目标时长；实际时长仍以本地语音为准",
      params: { characters, targetSeconds, budget },
    },
  ]
}

/**
 * Receives the scenes that have a `sourceQuote` string; one without the field gets no warning. A
 * blank quote is reported like one that was not found, except on a clip component, which may go
 * without.
 */
function quoteWarnings(scenes: (Json & Required<QuotedScene>)[], source: string): StoryboardDiagnostic[] {
  const text = normalize(source)
  const missing = scenes.filter(({ sourceQuote, component }) =>
    sourceQuote.trim() ? !text.includes(normalize(sourceQuote)) : !isClipComponent(record(component).id),
  )
  if (!missing.length) return []
  // Built once for all missing quotes, and not at all when each quote was found.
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

/**
 * An apostrophe or hyphen joins letters into one word, so "don't" counts once. Use the pattern
 * with match and replace, which start from the beginning; with `test` the g flag would carry a
 * position over to the next call.
 */
const LATIN_WORD = /\p{Script=Latin}+(?:['’-]\p{Script=Latin}+)*/gu

/**
 * How much there is to read: code points; once a text holds a Latin letter, two for each Latin word and none for white
 * space.
 */
export function readingLength(text: string) {
  // "用 React 写 UI" has two Latin words, which make 4, and two other characters: 6 in all. "你好 世界"
  // has none, so its five code points count, the space included.
  const words = text.match(LATIN_WORD)?.length ?? 0
  if (!words) return [...text].length
  return words * 2 + [...text.replace(LATIN_WORD, "").replace(/\s/gu, "")].length
}

function record(value: unknown): Json {
  return typeof value === "object" && value !== null && !Array.isArray(value) ? (value as Json) : {}
}

/** A copy: unlike the list itself it has no holes. */
function list(value: unknown): unknown[] {
  // `map` would pass over a hole and leave it in place. Spread makes it undefined, which `record`
  // can turn into {}.
  return Array.isArray(value) ? [...value] : []
}

/**
 * Takes undefined as well, for an index at which there is no scene.
 */
function idOf(scene: Json | undefined) {
  return typeof scene?.id === "string" ? scene.id : null
}

function isQuoted(scene: Json): scene is Json & Required<QuotedScene> {
  return typeof scene.id === "string" && typeof scene.sourceQuote === "string"
}

function isClipComponent(id: unknown) {
  return (CLIP_COMPONENTS as readonly unknown[]).includes(id)
}

/**
 * Repeats the path among the params as `field`; a `field` that the finding brings itself wins.
 */
function withField(error: StoryboardDiagnostic): StoryboardDiagnostic {
  return { ...error, params: { field: error.path, ...error.params } }
}

/** By UTF-16 units: a locale's order would ignore the separator. */
function byPlace(a: StoryboardDiagnostic, b: StoryboardDiagnostic) {
  // The zero character sorts before any other, so all of "s1" comes before "s1-b". Findings
  // without a scene id begin with it and therefore lead the list.
  const [left, right] = [a, b].map(({ sceneId, path, code }) => `${sceneId ?? ""}\0${path}\0${code}`)
  if (left === right) return 0
  return left < right ? -1 : 1
}
