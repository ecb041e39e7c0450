/*
 * Turns the transitions that a project declares, as one top-level list or as a transitionOut on
 * its scenes, into one checked form, and throws a TransitionError with a code at the first rule
 * broken. Scene ids are indexed before anything else, because each declaration is later resolved
 * to a scene and its successor. A declaration passes the field checks, then its shared elements,
 * then the schemas, then the lookup of its pair; rules about the list as a whole come last. The
 * project itself is not written to.
 */
import type * as z from "zod"
import {
  handoffParamsSchema,
  sceneElements,
  type TransitionKind,
  type TransitionOverlap,
  transitionKinds,
  transitionOutSchema,
  transitionOverlaps,
  transitionSchema,
  wipeParamsSchema,
} from "./transitions.ts"
import { type Fields, isRecord } from "./values.ts"

export const TRANSITION_KINDS = transitionKinds
export const POLICIES = transitionOverlaps
export const SCENE_ELEMENTS = sceneElements

/** Stands for the closing outro as the incoming side of a pair. */
export const BRAND_OUTRO_ID = "__brandOutro__"

/**
 * These may turn into one another, as in kicker → title; any other element can only be shared with
 * itself.
 */
const TEXT_ELEMENTS: readonly unknown[] = ["kicker", "title", "bullets"]
const EASINGS = ["smoothstep"]
/**
 * Read from the schemas' shapes, so a parameter added there is accepted here too. For cut and
 * crossfade an empty params object passes and any key in it is refused.
 */
const ACCEPTED_PARAMS: Record<TransitionKind, readonly string[]> = {
  cut: [],
  crossfade: [],
  handoff: Object.keys(handoffParamsSchema.shape),
  wipe: Object.keys(wipeParamsSchema.shape),
}

export class TransitionError extends Error {
  override name = "TransitionError"
  readonly code: string
  readonly detail?: unknown

  constructor(code: string, message: string, detail?: unknown) {
    super(message)
    this.code = code
    if (detail !== undefined) this.detail = detail
  }
}

export type SharedElement = { from: string; to: string; [key: string]: unknown }
/**
 * Exactly one of after and between is set. Optional fields are left out when not declared, and so
 * are empty sharedElements and params, but a declared shared stays even as an empty list.
 */
export type NormalizedTransition = {
  kind: TransitionKind
  after?: number
  between?: [from: string, to: string]
  overlap: TransitionOverlap
  duration: number
  sharedElements?: SharedElement[]
  shared?: unknown[]
  params?: Fields
  easing?: string
  transitionVisual?: unknown
}

export const clone = <Value>(value: Value): Value => structuredClone(value)

/**
 * Null counts as not given, while 0 counts as given, so after: 0 can name the first scene.
 */
const isSet = (value: unknown) => value !== undefined && value !== null
const filled = (value: unknown) => Array.isArray(value) && value.length > 0
const includes = (list: readonly unknown[], value: unknown) => list.includes(value)

export const hasOutro = (project: unknown) => isRecord(project) && Boolean(project.brandOutro || project.outro)

export function scenesOf(project: unknown): unknown[] {
  if (!isRecord(project) || !Array.isArray(project.scenes)) {
    throw new TransitionError("PROJECT_SCENES", "project.scenes 必须是数组")
  }
  return project.scenes
}

/**
 * Maps each id to its scene's index. Ids a, b, a are refused with indexes [0, 2]; a scene that is
 * no record fails like one without an id.
 */
export function validateUniqueSceneIds(_project: unknown, scenes: readonly unknown[]): Map<string, number> {
  const indexes = new Map<string, number>()
  for (const [index, scene] of scenes.entries()) {
    const id = isRecord(scene) ? scene.id : undefined
    if (typeof id !== "string" || id === "") {
      throw new TransitionError("SCENE_ID", `project.scenes[${index}].id 必须是非空字符串`)
    }
    const first = indexes.get(id)
    if (first !== undefined) {
      throw new TransitionError("DUPLICATE_SCENE_ID", `场景编号重复：${id}`, { sceneId: id, indexes: [first, index] })
    }
    indexes.set(id, index)
  }
  return indexes
}

/**
 * Checks the transitions that a project declares and brings them into one form; nothing when it declares none.
 * Needs no frame counts, so it also serves a project that is not timed yet.
 */
export function normalizeTransitionDeclarations(
  project: unknown,
  transitions?: unknown,
  options: { policy?: string } = {},
): NormalizedTransition[] | undefined {
  // The cast runs ahead of its proof: only the next line makes sure that every scene is a record
  // with a non-empty id.
  const scenes = scenesOf(project) as { id: string; transitionOut?: unknown }[]
  const film: Film = { ids: validateUniqueSceneIds(project, scenes), scenes, hasOutro: hasOutro(project) }
  const policy = options.policy ?? "anchor"
  if (!includes(POLICIES, policy)) {
    throw new TransitionError("POLICY_UNKNOWN", `policy=${policy} 不支持`, { known: POLICIES })
  }

  // A null argument falls back to the project's own list, but null in project.transitions does not
  // count as absent and is refused.
  const sources = declarationsOf(scenes, transitions ?? (project as Fields).transitions)
  if (!sources.length) return undefined
  const resolved = sources.map((source, n) => normalize(source, n, policy, film))

  // Compared after the default is filled in: under the policy anchor, one declaration with trim
  // and one that names no overlap are already mixed.
  const policies = [...new Set(resolved.map(({ declaration }) => declaration.overlap))]
  if (policies.length > 1) {
    throw new TransitionError("MIXED_OVERLAP", "同一作品暂不支持混合 anchor 与 trim 转场", { policies })
  }
  // Works on resolved pairs, so after: 0 and a between that names the first two scenes are found
  // to be the same place.
  refuseDuplicates(resolved.map(({ pair }) => pair))
  return resolved.map(({ declaration }) => declaration)
}

type Film = { ids: Map<string, number>; scenes: { id: string }[]; hasOutro: boolean }
type Source = { value: unknown; sceneIndex?: number }

function declarationsOf(scenes: { transitionOut?: unknown }[], listed: unknown): Source[] {
  // Only undefined means no declaration; a null transitionOut is kept here and then refused by
  // normalize, as it is no object.
  const perScene = scenes.flatMap(({ transitionOut }, sceneIndex) =>
    transitionOut === undefined ? [] : [{ value: transitionOut, sceneIndex }],
  )
  if (listed === undefined) return perScene
  // Even an empty top-level list conflicts once a scene has a transitionOut.
  if (perScene.length) {
    throw new TransitionError("DECLARATION_CONFLICT", "顶层 transitions 与场景 transitionOut 不能同时声明", {
      sceneIndexes: perScene.map(({ sceneIndex }) => sceneIndex),
    })
  }
  if (!Array.isArray(listed)) throw new TransitionError("TRANSITIONS_NOT_ARRAY", "transitions 必须是数组")
  return listed.map(value => ({ value }))
}

/**
 * Here n is the position among the declarations, not the scene's: when scenes 0 and 3 declare a
 * transitionOut, scene 3 has n = 1 and its messages speak of transitions[1].
 */
function normalize({ value, sceneIndex }: Source, n: number, policy: string, film: Film) {
  if (!isRecord(value)) throw new TransitionError("TRANSITION_SHAPE", `transitions[${n}] 必须是对象`)
  const perScene = sceneIndex !== undefined
  if (perScene && (isSet(value.after) || isSet(value.between))) {
    throw new TransitionError("PAIR_SHAPE", "scene.transitionOut 不应再声明 after 或 between")
  }
  if (!perScene) requireOneLocator(value, n)

  // A shallow copy takes the default overlap, the index and the reshaped shared elements, so none
  // of them reaches the project's own object.
  const candidate: Fields = { ...value, overlap: value.overlap ?? policy }
  // From here on a scene's declaration takes the same path as a listed one that uses after.
  if (perScene) candidate.after = sceneIndex
  // Has to run before the schemas, or a wrong field would be reported as SCHEMA_INVALID instead of
  // by its own code.
  checkFields(candidate, n)
  const sharedElements = normalizeShared(candidate.sharedElements, n)
  // Put back only when declared, so that an absent list does not turn into an empty one. The
  // schemas then see {from,to} entries, never the string shorthand.
  if (candidate.sharedElements !== undefined) candidate.sharedElements = sharedElements
  checkSchemas(candidate, n, sceneIndex)

  const from = resolvePair(candidate, n, film)
  // The last scene has no successor, so the outro's id takes that side; resolvePair has already
  // made sure that there is an outro.
  const pair: [string, string] = [film.scenes[from].id, film.scenes[from + 1]?.id ?? BRAND_OUTRO_ID]
  const kind = candidate.kind as TransitionKind
  const params = paramsOf(kind, candidate.params)
  // Built field by field, so keys of the source that are not named here are dropped. Spreading 0
  // or false adds nothing, which is how empty sharedElements and params disappear.
  const declaration: NormalizedTransition = {
    kind,
    ...(isSet(candidate.after) ? { after: from } : { between: [...pair] }),
    overlap: candidate.overlap as TransitionOverlap,
    duration: candidate.duration as number,
    ...(sharedElements.length && { sharedElements }),
    ...(candidate.shared !== undefined && { shared: clone(candidate.shared as unknown[]) }),
    ...(Object.keys(params).length && { params }),
    ...(candidate.easing !== undefined && { easing: candidate.easing as string }),
    ...(candidate.transitionVisual !== undefined && { transitionVisual: clone(candidate.transitionVisual) }),
  }
  return { declaration, pair }
}

function requireOneLocator(declaration: Fields, n: number) {
  // The two answers are equal when both are given or neither is; only one of each gets through.
  if (isSet(declaration.after) === isSet(declaration.between)) {
    throw new TransitionError("PAIR_SHAPE", `transitions[${n}] 需要且只能使用 after 或 between`)
  }
}

function checkFields(declaration: Fields, n: number) {
  const { kind, duration, easing, overlap, sharedElements, shared, params } = declaration
  if (!includes(TRANSITION_KINDS, kind)) {
    throw new TransitionError("KIND_UNKNOWN", `transitions[${n}].kind=${kind} 不支持`, { known: TRANSITION_KINDS })
  }
  if (typeof duration !== "number" || !Number.isFinite(duration) || duration < 0) {
    throw new TransitionError("DURATION", `transitions[${n}].duration 必须是有限的非负数`)
  }
  if (kind === "cut" && duration !== 0) {
    throw new TransitionError("CUT_DURATION", `cut 的 duration 必须为 0（收到 ${duration}）`)
  }
  if (kind !== "cut" && duration === 0) {
    throw new TransitionError("ZERO_DURATION", `${kind} 的 duration 必须 > 0`)
  }
  if (easing !== undefined && !includes(EASINGS, easing)) {
    throw new TransitionError("EASING_UNSUPPORTED", `easing=${easing} 尚未支持`, { known: EASINGS })
  }
  if (!includes(POLICIES, overlap)) {
    throw new TransitionError("OVERLAP_UNKNOWN", `overlap=${overlap} 不支持`, { known: POLICIES })
  }
  // One filled list of either sort is enough. As this comes before normalizeShared, a handoff
  // whose sharedElements is no array and which has no shared fails here, not with
  // SHARED_NOT_ARRAY.
  if (kind === "handoff" && !filled(sharedElements) && !filled(shared)) {
    throw new TransitionError("HANDOFF_NEEDS_SHARED", "handoff 需要 sharedElements 或 shared 节点声明")
  }
  if (params !== undefined) checkParams(kind as TransitionKind, params, n)
}

function checkParams(kind: TransitionKind, params: unknown, n: number) {
  if (!isRecord(params)) throw new TransitionError("PARAMS_UNSUPPORTED", `transitions[${n}].params 必须是对象`)
  const allowed = ACCEPTED_PARAMS[kind]
  const unsupported = Object.keys(params).filter(key => !allowed.includes(key))
  if (unsupported.length) {
    throw new TransitionError("PARAMS_UNSUPPORTED", `${kind} 不支持参数：${unsupported.join(", ")}`, {
      transitionIndex: n,
      unsupported,
      allowed,
    })
  }
  // The two fields are tested one by one so that each has its own code. A wipe without params
  // never gets here.
  if (kind === "wipe") {
    const { direction, feather } = wipeParamsSchema.shape
    if (!direction.safeParse(params.direction).success) {
      throw new TransitionError("WIPE_DIRECTION", `wipe.direction=${params.direction} 不支持`)
    }
    if (!feather.safeParse(params.feather).success) {
      throw new TransitionError("WIPE_FEATHER", "wipe.feather 需为 [0,1] 内的有限数")
    }
  }
  if (kind === "handoff" && params.lightPhase !== undefined) {
    const issues = handoffParamsSchema.safeParse(params).error?.issues
    if (issues) throw new TransitionError("LIGHT_PHASE", "handoff.params.lightPhase 需要布尔值 {from,to}", issues)
  }
}

function normalizeShared(shared: unknown, n: number): SharedElement[] {
  if (shared === undefined) return []
  if (!Array.isArray(shared)) {
    throw new TransitionError("SHARED_NOT_ARRAY", `transitions[${n}].sharedElements 必须是数组`)
  }
  return shared.map((value, j) => {
    // The shorthand "title" stands for { from: "title", to: "title" }.
    const entry = typeof value === "string" ? { from: value, to: value } : value
    const where = { transitionIndex: n, sharedIndex: j }
    if (!isRecord(entry) || typeof entry.from !== "string" || typeof entry.to !== "string") {
      throw new TransitionError("SHARED_SHAPE", `transitions[${n}].sharedElements[${j}] 需要 {from,to} 或字符串`)
    }
    for (const side of ["from", "to"]) {
      if (includes(SCENE_ELEMENTS, entry[side])) continue
      const message = `transitions[${n}].sharedElements[${j}].${side}=${entry[side]} 不是已知元素`
      throw new TransitionError("SHARED_UNKNOWN_ELEMENT", message, { known: SCENE_ELEMENTS })
    }
    // Must be refused by name: captions → captions has equal sides and would pass the mapping
    // check below.
    if (entry.from === "captions" || entry.to === "captions") {
      const message = "字幕使用独立轨道，当前不支持通过 sharedElements 接力"
      throw new TransitionError("CAPTIONS_SHARED_UNSUPPORTED", message, where)
    }
    const bothText = includes(TEXT_ELEMENTS, entry.from) && includes(TEXT_ELEMENTS, entry.to)
    if (entry.from !== entry.to && !bothText) {
      const message = `当前不支持共享元素跨类型映射：${entry.from} → ${entry.to}`
      throw new TransitionError("SHARED_MAPPING_UNSUPPORTED", message, where)
    }
    // Looking at from is enough, because the mapping check has left particles no other target than
    // particles.
    if (entry.morph !== undefined && entry.from !== "particles") {
      throw new TransitionError("MORPH_UNSUPPORTED", "morph 当前只支持 particles → particles", where)
    }
    // Further keys such as morph are kept, and the deep copy shares nothing with the project.
    return clone(entry as SharedElement)
  })
}

function checkSchemas(candidate: Fields, n: number, sceneIndex?: number) {
  const refuse = (schema: z.ZodType, value: unknown, message: string, place: object) => {
    const issues = schema.safeParse(value).error?.issues
    if (issues) throw new TransitionError("SCHEMA_INVALID", message, { ...place, issues })
  }
  refuse(transitionSchema, candidate, `transitions[${n}] 不符合转场契约`, { transitionIndex: n })
  if (sceneIndex === undefined) return
  // The after was added by normalize and is not the scene's own, so both locators are taken off
  // before the scene's contract is applied.
  const { after: _after, between: _between, ...declaration } = candidate
  refuse(transitionOutSchema, declaration, `scene[${sceneIndex}].transitionOut 不符合转场契约`, { sceneIndex })
}

/** The index of the scene that a declaration leaves. */
function resolvePair({ after, between }: Fields, n: number, film: Film): number {
  const last = film.scenes.length - 1
  const from = isSet(after) ? after : resolveIds(between, n, film)
  if (!Number.isInteger(from)) throw new TransitionError("INDEX_RANGE", `transitions[${n}].after 必须是整数`)
  const index = from as number
  if (index < 0 || index > last) throw new TransitionError("INDEX_RANGE", `transitions[${n}].after=${index} 越界`)
  // With three scenes, after: 0 and after: 1 pass, while after: 2 needs an outro to lead into.
  if (index === last && !film.hasOutro) {
    throw new TransitionError("NO_OUTRO", `幕 ${film.scenes[index].id} 是最后一幕且没有品牌片尾，不能接转场`)
  }
  return index
}

function resolveIds(between: unknown, n: number, { ids, scenes, hasOutro }: Film): number {
  if (!Array.isArray(between) || between.length !== 2 || between.some(id => typeof id !== "string" || id === "")) {
    throw new TransitionError("PAIR_SHAPE", `transitions[${n}].between 需要两个非空场景编号`)
  }
  const indexOf = (side: 0 | 1) => {
    const index = ids.get(between[side])
    if (index !== undefined) return index
    throw new TransitionError("SCENE_NOT_FOUND", `transitions[${n}].between[${side}]=${between[side]} 不存在`)
  }
  const from = indexOf(0)
  // Has to come before the second lookup, since the outro is not a scene and its id would end in
  // SCENE_NOT_FOUND.
  if (from === scenes.length - 1 && between[1] === BRAND_OUTRO_ID && hasOutro) return from
  // Forward neighbours only: for scenes a, b, c the pair a → b passes, while b → a and a → c are
  // refused.
  if (indexOf(1) !== from + 1) {
    throw new TransitionError("NOT_ADJACENT", `transitions[${n}] 两幕不相邻：${between[0]} → ${between[1]}`)
  }
  return from
}

function paramsOf(kind: TransitionKind, params: unknown): Fields {
  if (kind === "wipe") return wipeParamsSchema.parse(params ?? {})
  return kind === "handoff" ? handoffParamsSchema.parse(params ?? {}) : {}
}

function refuseDuplicates(pairs: [string, string][]) {
  const seen = new Map<string, number>()
  for (const [n, pair] of pairs.entries()) {
    // JSON keeps the two ids apart whatever characters they hold; joined by a comma, ["a,b", "c"]
    // and ["a", "b,c"] would be one key.
    const key = JSON.stringify(pair)
    const first = seen.get(key)
    if (first !== undefined) {
      const message = `场景对 ${pair[0]} → ${pair[1]} 重复声明转场`
      throw new TransitionError("DUPLICATE", message, { pair, indexes: [first, n] })
    }
    seen.set(key, n)
  }
}
