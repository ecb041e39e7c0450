/*
 * Turns the transitions of an untyped project into one checked form, or throws a TransitionError
 * for the first fault it meets. Scenes and their ids come first, then the declarations are
 * gathered from the scenes or from a list. Each one passes the field checks, the shared elements,
 * the zod schemas and the search for its scene pair, in that order, so that a common fault gets
 * its own code before the schemas give their general one. Overlaps and pairs are compared across
 * the film last, once policy and places are filled in. The input is left unchanged.
 */
import type * as z from "zod"
import { type ErrorKey, sourceSentence } from "../failure.ts"
import type { TextValues } from "../fill-text.ts"
import { type Fields, isRecord } from "../values.ts"
import {
  handoffParamsSchema,
  sceneElements,
  type TransitionKind,
  type TransitionOverlap,
  transitionEasings,
  transitionKinds,
  transitionOutSchema,
  transitionOverlaps,
  transitionSchema,
  wipeParamsSchema,
} from "./transitions.ts"

export const TRANSITION_KINDS = transitionKinds
export const POLICIES = transitionOverlaps
/**
 * Still holds "captions", which the schemas exclude, so that sharing captions gets its own refusal
 * and not the one for an unknown element.
 */
export const SCENE_ELEMENTS = sceneElements

/** Stands for the closing outro as the incoming side of a pair. */
export const BRAND_OUTRO_ID = "__brandOutro__"

/**
 * Elements that may turn into one another in a handoff, such as title into kicker. Others map only
 * to themselves.
 */
const TEXT_ELEMENTS: readonly unknown[] = ["kicker", "title", "bullets"]
/**
 * Read from the schemas' shapes, so a parameter added there is let through by checkParams too. A
 * wipe takes direction and feather, a handoff lightPhase.
 */
const ACCEPTED_PARAMS: Record<TransitionKind, readonly string[]> = {
  cut: [],
  crossfade: [],
  handoff: Object.keys(handoffParamsSchema.shape),
  wipe: Object.keys(wipeParamsSchema.shape),
}

export class TransitionError extends Error {
  override name = "TransitionError"
  readonly detail?: unknown
  readonly status = 422

  /**
   * `code` tells faults apart and `errorKey` picks the sentence; neither follows from the other.
   * PAIR_SHAPE goes with several sentences, and FIELD_NOT_LIST serves several codes. `params`
   * fills the sentence, while `detail` carries data that the sentence leaves out.
   */
  constructor(
    readonly code: string,
    readonly errorKey: ErrorKey,
    readonly params: TextValues = {},
    detail?: unknown,
  ) {
    super(sourceSentence(errorKey, params))
    if (detail !== undefined) this.detail = detail
  }
}

/**
 * The index signature lets further keys of an entry, such as tone or morph, live on in the result.
 */
type SharedElement = { from: string; to: string; [key: string]: unknown }
/** All that a declaration may say, in one form. */
export type NormalizedTransition = Omit<z.infer<typeof transitionOutSchema>, "sharedElements" | "params"> & {
  /**
   * Exactly one of after and between is present: an index stays an index, and a pair of ids stays
   * a pair.
   */
  after?: number
  between?: [from: string, to: string]
  overlap: TransitionOverlap
  /**
   * Left out when empty, as params is, so a reader must expect undefined and not an empty value.
   */
  sharedElements?: SharedElement[]
  params?: Fields
}

/**
 * structuredClone copies deeply and throws on functions, so what a declaration carries must be
 * plain data.
 */
export const clone = <Value>(value: Value): Value => structuredClone(value)

/**
 * Null counts as not given, but 0 and "" count as given. That matters for after: 0, the first
 * boundary.
 */
const isSet = (value: unknown) => value !== undefined && value !== null
const filled = (value: unknown) => Array.isArray(value) && value.length > 0
const includes = (list: readonly unknown[], value: unknown) => list.includes(value)

/**
 * Any truthy value will do, an empty object included.
 */
export const hasOutro = (project: unknown) => isRecord(project) && Boolean(project.brandOutro || project.outro)

/**
 * Proves only that scenes is an array and returns that same array. Its entries are still
 * unchecked.
 */
export function scenesOf(project: unknown): unknown[] {
  if (!isRecord(project) || !Array.isArray(project.scenes)) {
    throw new TransitionError("PROJECT_SCENES", "FIELD_NOT_LIST", { field: "project.scenes" })
  }
  return project.scenes
}

/**
 * Maps each id to its index, so that between can be resolved by id. A scene that isn't a record
 * fails like one without an id.
 */
export function validateUniqueSceneIds(_project: unknown, scenes: readonly unknown[]): Map<string, number> {
  const indexes = new Map<string, number>()
  for (const [index, scene] of scenes.entries()) {
    const id = isRecord(scene) ? scene.id : undefined
    if (typeof id !== "string" || id === "") {
      throw new TransitionError("SCENE_ID", "FIELD_NOT_TEXT", { field: `project.scenes[${index}].id` })
    }
    // Compared with undefined because 0 is a valid first index: two scenes "a" at 0 and 1 must be
    // caught.
    const first = indexes.get(id)
    if (first !== undefined) {
      throw new TransitionError(
        "DUPLICATE_SCENE_ID",
        "TRANSITION_SAME_SCENE_ID",
        { id },
        { sceneId: id, indexes: [first, index] },
      )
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
  // The cast runs ahead of the proof: the ids are known to be strings only after
  // validateUniqueSceneIds on the next line.
  const scenes = scenesOf(project) as { id: string; transitionOut?: unknown }[]
  const film: Film = { ids: validateUniqueSceneIds(project, scenes), scenes, hasOutro: hasOutro(project) }
  const policy = options.policy ?? "anchor"
  if (!includes(POLICIES, policy)) {
    throw new TransitionError(
      "POLICY_UNKNOWN",
      "FIELD_VALUE_UNSUPPORTED",
      { field: "policy", value: policy },
      { known: POLICIES },
    )
  }

  // A list passed in goes before the project's own. Null as an argument falls back to the project,
  // but null in the project goes on and is refused as not being a list.
  const sources = declarationsOf(scenes, transitions ?? (project as Fields).transitions)
  if (!sources.length) return undefined
  const resolved = sources.map((source, n) => normalize(source, n, policy, film))

  // Compares the overlaps after the policy was filled in. Under the default, one "trim" beside a
  // declaration that names no overlap gives "anchor" and "trim", and is refused.
  const policies = [...new Set(resolved.map(({ declaration }) => declaration.overlap))]
  if (policies.length > 1) {
    throw new TransitionError("MIXED_OVERLAP", "TRANSITION_OVERLAPS_MIXED", {}, { policies })
  }
  // Works on resolved pairs, so after: 1 and between: ["b", "c"] are found to be the same
  // boundary.
  refuseDuplicates(resolved.map(({ pair }) => pair))
  return resolved.map(({ declaration }) => declaration)
}

type Film = { ids: Map<string, number>; scenes: { id: string }[]; hasOutro: boolean }
/**
 * sceneIndex is set just for a declaration that stands on a scene, and its presence is how later
 * steps tell the two forms apart.
 */
type Source = { value: unknown; sceneIndex?: number }

/**
 * A transitionOut of null counts as declared and fails later for its shape. Once any scene
 * declares one, a list is a conflict, even an empty one.
 */
function declarationsOf(scenes: { transitionOut?: unknown }[], listed: unknown): Source[] {
  const perScene = scenes.flatMap(({ transitionOut }, sceneIndex) =>
    transitionOut === undefined ? [] : [{ value: transitionOut, sceneIndex }],
  )
  if (listed === undefined) return perScene
  if (perScene.length) {
    throw new TransitionError(
      "DECLARATION_CONFLICT",
      "TRANSITION_DECLARED_TWICE",
      {},
      {
        sceneIndexes: perScene.map(({ sceneIndex }) => sceneIndex),
      },
    )
  }
  if (!Array.isArray(listed))
    throw new TransitionError("TRANSITIONS_NOT_ARRAY", "FIELD_NOT_LIST", { field: "transitions" })
  return listed.map(value => ({ value }))
}

/**
 * `n` is the place among the declarations and serves the messages; `sceneIndex` is the place in
 * the film.
 */
function normalize({ value, sceneIndex }: Source, n: number, policy: string, film: Film) {
  if (!isRecord(value))
    throw new TransitionError("TRANSITION_SHAPE", "FIELD_NOT_RECORD", { field: `transitions[${n}]` })
  const perScene = sceneIndex !== undefined
  if (perScene && (isSet(value.after) || isSet(value.between))) {
    throw new TransitionError("PAIR_SHAPE", "TRANSITION_PLACE_SURPLUS")
  }
  if (!perScene) requireOneLocator(value, n)

  // A copy, so that filling in overlap and after doesn't touch the project. A missing or null
  // overlap takes the policy.
  const candidate: Fields = { ...value, overlap: value.overlap ?? policy }
  // From here on a declaration on a scene is located like a listed one.
  if (perScene) candidate.after = sceneIndex
  checkFields(candidate, n)
  const sharedElements = normalizeShared(candidate.sharedElements, n)
  // The schemas then judge the full from/to entries, not the short string form.
  if (candidate.sharedElements !== undefined) candidate.sharedElements = sharedElements
  checkSchemas(candidate, n, sceneIndex)

  const from = resolvePair(candidate, n, film)
  // There is no next scene only when `from` is the last, which resolvePair allows just with an
  // outro. For scenes a, b, c, index 2 gives c and the outro id.
  const pair: [string, string] = [film.scenes[from].id, film.scenes[from + 1]?.id ?? BRAND_OUTRO_ID]
  const { kind, after, between: _, overlap, duration, sharedElements: __, params: given, ...more } = candidate
  const params = paramsOf(kind as TransitionKind, given)
  // Empty sharedElements and params spread nothing, and extras that are undefined are dropped, so
  // a second run over the result yields the same keys.
  const declaration = {
    kind,
    ...(isSet(after) ? { after: from } : { between: [...pair] }),
    overlap,
    duration,
    ...(sharedElements.length && { sharedElements }),
    ...(Object.keys(params).length && { params }),
    ...Object.fromEntries(Object.entries(clone(more)).filter(([, value]) => value !== undefined)),
  } as NormalizedTransition
  return { declaration, pair }
}

function requireOneLocator(declaration: Fields, n: number) {
  // Equal means that both are given or neither is; both cases leave the place unclear.
  if (isSet(declaration.after) === isSet(declaration.between)) {
    throw new TransitionError("PAIR_SHAPE", "TRANSITION_PLACE_UNCLEAR", { field: `transitions[${n}]` })
  }
}

/**
 * Expects overlap to be filled in already. The kind goes first, since the rules for duration,
 * sharing and params depend on it.
 */
function checkFields(declaration: Fields, n: number) {
  const { kind, duration, easing, overlap, sharedElements, shared, params } = declaration
  if (!includes(TRANSITION_KINDS, kind)) {
    throw new TransitionError(
      "KIND_UNKNOWN",
      "FIELD_VALUE_UNSUPPORTED",
      { field: `transitions[${n}].kind`, value: String(kind) },
      { known: TRANSITION_KINDS },
    )
  }
  if (typeof duration !== "number" || !Number.isFinite(duration) || duration < 0) {
    throw new TransitionError("DURATION", "FIELD_NOT_SECONDS", { field: `transitions[${n}].duration` })
  }
  if (kind === "cut" && duration !== 0) {
    throw new TransitionError("CUT_DURATION", "TRANSITION_CUT_DURATION", { duration })
  }
  // Zero belongs to a cut alone, so a crossfade of 0 is refused and not taken for a cut.
  if (kind !== "cut" && duration === 0) {
    throw new TransitionError("ZERO_DURATION", "TRANSITION_WITHOUT_DURATION", { kind: String(kind) })
  }
  if (easing !== undefined && !includes(transitionEasings, easing)) {
    throw new TransitionError(
      "EASING_UNSUPPORTED",
      "TRANSITION_EASING_UNSUPPORTED",
      { easing: String(easing) },
      { known: transitionEasings },
    )
  }
  if (!includes(POLICIES, overlap)) {
    throw new TransitionError(
      "OVERLAP_UNKNOWN",
      "FIELD_VALUE_UNSUPPORTED",
      { field: "overlap", value: String(overlap) },
      { known: POLICIES },
    )
  }
  // Either list is enough, but an empty one counts as nothing.
  if (kind === "handoff" && !filled(sharedElements) && !filled(shared)) {
    throw new TransitionError("HANDOFF_NEEDS_SHARED", "TRANSITION_NOTHING_SHARED")
  }
  if (params !== undefined) checkParams(kind as TransitionKind, params, n)
}

function checkParams(kind: TransitionKind, params: unknown, n: number) {
  if (!isRecord(params))
    throw new TransitionError("PARAMS_UNSUPPORTED", "FIELD_NOT_RECORD", { field: `transitions[${n}].params` })
  const allowed = ACCEPTED_PARAMS[kind]
  // Gathers all unknown names before refusing: a crossfade with direction and x is told of both at
  // once.
  const unsupported = Object.keys(params).filter(key => !allowed.includes(key))
  if (unsupported.length) {
    throw new TransitionError(
      "PARAMS_UNSUPPORTED",
      "TRANSITION_PARAMS_UNSUPPORTED",
      { kind, names: unsupported.join(", ") },
      { transitionIndex: n, unsupported, allowed },
    )
  }
  if (kind === "wipe") {
    // Each field is tried on its own, so that a bad direction and a bad feather get separate
    // codes. Both are optional, so undefined passes.
    const { direction, feather } = wipeParamsSchema.shape
    if (!direction.safeParse(params.direction).success) {
      throw new TransitionError("WIPE_DIRECTION", "FIELD_VALUE_UNSUPPORTED", {
        field: "wipe.direction",
        value: String(params.direction),
      })
    }
    if (!feather.safeParse(params.feather).success) {
      throw new TransitionError("WIPE_FEATHER", "TRANSITION_FEATHER_INVALID")
    }
  }
  if (kind === "handoff" && params.lightPhase !== undefined) {
    const issues = handoffParamsSchema.safeParse(params).error?.issues
    if (issues) throw new TransitionError("LIGHT_PHASE", "TRANSITION_LIGHT_PHASE_INVALID", {}, issues)
  }
}

/**
 * A missing list gives an empty one, but null is refused. Entries keep their order.
 */
function normalizeShared(shared: unknown, n: number): SharedElement[] {
  if (shared === undefined) return []
  if (!Array.isArray(shared)) {
    throw new TransitionError("SHARED_NOT_ARRAY", "FIELD_NOT_LIST", { field: `transitions[${n}].sharedElements` })
  }
  return shared.map((value, j) => {
    // A bare name means that the element stays itself: "title" becomes from title to title.
    const entry = typeof value === "string" ? { from: value, to: value } : value
    const where = { transitionIndex: n, sharedIndex: j }
    const field = `transitions[${n}].sharedElements[${j}]`
    if (!isRecord(entry) || typeof entry.from !== "string" || typeof entry.to !== "string") {
      throw new TransitionError("SHARED_SHAPE", "TRANSITION_SHARED_INVALID", { field })
    }
    for (const side of ["from", "to"]) {
      if (includes(SCENE_ELEMENTS, entry[side])) continue
      const place = { field: `${field}.${side}`, value: String(entry[side]) }
      throw new TransitionError("SHARED_UNKNOWN_ELEMENT", "TRANSITION_ELEMENT_UNKNOWN", place, {
        known: SCENE_ELEMENTS,
      })
    }
    if (entry.from === "captions" || entry.to === "captions") {
      throw new TransitionError("CAPTIONS_SHARED_UNSUPPORTED", "TRANSITION_CAPTIONS_SHARED", {}, where)
    }
    const bothText = includes(TEXT_ELEMENTS, entry.from) && includes(TEXT_ELEMENTS, entry.to)
    // Kicker to title passes, as both are text; title to background doesn't.
    if (entry.from !== entry.to && !bothText) {
      const { from, to } = entry
      throw new TransitionError("SHARED_MAPPING_UNSUPPORTED", "TRANSITION_ELEMENTS_DIFFER", { from, to }, where)
    }
    // Looking at `from` is enough: particles can only have got past the check above when `to` is
    // particles as well.
    if (entry.morph !== undefined && entry.from !== "particles") {
      throw new TransitionError("MORPH_UNSUPPORTED", "TRANSITION_MORPH_UNSUPPORTED", {}, where)
    }
    return clone(entry as SharedElement)
  })
}

function checkSchemas(candidate: Fields, n: number, sceneIndex?: number) {
  // Uses the schema as a check and discards what it parsed, so the candidate keeps its own values.
  const refuse = (schema: z.ZodType, value: unknown, field: string, place: object) => {
    const issues = schema.safeParse(value).error?.issues
    if (issues) throw new TransitionError("SCHEMA_INVALID", "TRANSITION_INVALID", { field }, { ...place, issues })
  }
  refuse(transitionSchema, candidate, `transitions[${n}]`, { transitionIndex: n })
  if (sceneIndex === undefined) return
  // normalize added `after`, which the strict schema for a scene's own declaration would refuse as
  // an unknown key.
  const { after: _after, between: _between, ...declaration } = candidate
  refuse(transitionOutSchema, declaration, `scene[${sceneIndex}].transitionOut`, { sceneIndex })
}

/** The index of the scene that a declaration leaves. */
function resolvePair({ after, between }: Fields, n: number, film: Film): number {
  const last = film.scenes.length - 1
  const field = `transitions[${n}].after`
  const from = isSet(after) ? after : resolveIds(between, n, film)
  // Stops an index written as text, such as "0", which the comparisons below would silently
  // convert.
  if (!Number.isInteger(from)) throw new TransitionError("INDEX_RANGE", "FIELD_NOT_INTEGER", { field })
  const index = from as number
  if (index < 0 || index > last)
    throw new TransitionError("INDEX_RANGE", "TRANSITION_AFTER_NOTHING", { field, value: index })
  // After the last scene only an outro can follow. With three scenes, after: 2 needs one and
  // after: 3 is out of range either way.
  if (index === last && !film.hasOutro) {
    throw new TransitionError("NO_OUTRO", "TRANSITION_WITHOUT_OUTRO", { id: film.scenes[index].id })
  }
  return index
}

function resolveIds(between: unknown, n: number, { ids, scenes, hasOutro }: Film): number {
  if (!Array.isArray(between) || between.length !== 2 || between.some(id => typeof id !== "string" || id === "")) {
    throw new TransitionError("PAIR_SHAPE", "TRANSITION_BETWEEN_INVALID", { field: `transitions[${n}].between` })
  }
  const indexOf = (side: 0 | 1) => {
    const index = ids.get(between[side])
    if (index !== undefined) return index
    const place = { field: `transitions[${n}].between[${side}]`, id: between[side] }
    throw new TransitionError("SCENE_NOT_FOUND", "TRANSITION_SCENE_MISSING", place)
  }
  const from = indexOf(0)
  // Must come before the lookup of the second id, because the outro's id stands for no scene.
  // Without an outro, the lookup below reports it as not found.
  if (from === scenes.length - 1 && between[1] === BRAND_OUTRO_ID && hasOutro) return from
  // Order counts: b to a gives `from` 1 and finds 0 where 2 is needed.
  if (indexOf(1) !== from + 1) {
    const [from, to] = between
    throw new TransitionError("NOT_ADJACENT", "TRANSITION_NOT_ADJACENT", { field: `transitions[${n}]`, from, to })
  }
  return from
}

/**
 * The schemas have accepted the params by now, so parsing serves to build a fresh object. Kinds
 * without parameters get an empty one, which normalize then leaves out.
 */
function paramsOf(kind: TransitionKind, params: unknown): Fields {
  if (kind === "wipe") return wipeParamsSchema.parse(params ?? {})
  return kind === "handoff" ? handoffParamsSchema.parse(params ?? {}) : {}
}

function refuseDuplicates(pairs: [string, string][]) {
  const seen = new Map<string, number>()
  for (const [n, pair] of pairs.entries()) {
    // JSON keeps the two ids apart, whatever characters they contain; ids simply joined could make
    // different pairs look alike.
    const key = JSON.stringify(pair)
    const first = seen.get(key)
    if (first !== undefined) {
      const [from, to] = pair
      throw new TransitionError("DUPLICATE", "TRANSITION_REPEATED", { from, to }, { pair, indexes: [first, n] })
    }
    seen.set(key, n)
  }
}
