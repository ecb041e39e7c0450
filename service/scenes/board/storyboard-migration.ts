// The one gate through which storyboards enter the system: boards of earlier versions, and the editor's view of a board,
// become boards of the current contract.

import { CLIP_COMPONENTS, CONTRACT_VERSION, componentIds } from "../../../contracts/board/storyboard.ts"
import { type ErrorKey, failure, sourceSentence } from "../../../contracts/failure.ts"
import type { TextValues } from "../../../contracts/fill-text.ts"
import { isRecord } from "../../../contracts/values.ts"
import { FALLBACK_VISUAL } from "./template-alias.ts"

/** A record of a storyboard of any edition. What comes out is checked by the storyboard's schema. */
type Old = Record<string, any>
export type MigratedStoryboard = { board: any; settings: Old; notes: string[] }

/** Components of capability packages that no longer exist. */
export const REMOVED_L1_IDS: readonly string[] = Object.freeze([
  "physics.orbit",
  "physics.projectile",
  "physics.momentum1D",
  "story.wolfCry",
  "explainer.relationDemo",
  "story.riverCrossing",
  "geometry.dimensionLadder",
  "geometry.solarAngle",
  "motion.dotMatrix",
  "title.glitchCut",
])

/**
 * Each older id maps to the component that now draws it. Both lead to the same one, so
 * impliedSettings keeps the difference between them as a typographyPreset.
 */
const CAPABILITY_ALIASES = new Map<unknown, string>([
  ["typography.poetry", "typography.stage"],
  ["typography.science", "typography.stage"],
])
/**
 * A field counts as soon as it is not undefined, so even `type: null` puts a scene on the legacy
 * path.
 */
const LEGACY_FIELDS = ["type", "visual", "nodes", "metrics", "diagram"]
const CARD_ROLES: unknown[] = ["intro", "keypoints", "comparison", "outro"]
const DEFAULT_HINT = "改用 scene.code 幕或保留的内置组件；该字段不再被接受"
const STYLE_HINT = "保持原风格，或先在编辑器里移除这部分内容再切换"

/** A board of the current contract passes untouched. `settings` are those that the board itself implies. */
export function migrateStoryboard(input: unknown, settings: Old = {}): MigratedStoryboard {
  // Input that is no record or has no scene list is handed back as it came, so that the check
  // after migration can report it. It must not reach the code below, which relies on `scenes`
  // being an array.
  if (!isRecord(input) || !Array.isArray(input.scenes) || !isLegacyBoard(input)) {
    return { board: input, settings: {}, notes: [] }
  }
  const board: Old = input
  // A particle track has no counterpart in the current contract. The board is refused rather than
  // stored without it, and liteScene does the same for a track on a single scene.
  if (board.particleTrack) throw removed("PARTICLE_TRACK_REMOVED", "particleTrack")
  // A scene that is not a record becomes an empty one instead of being left out, because
  // transitions are matched to scenes by index.
  const scenes: Old[] = board.scenes.map((scene: unknown) => (isRecord(scene) ? scene : {}))
  const derived = impliedSettings(board, scenes, settings)
  // The work's own setting comes before the profile of the board. This style decides which
  // component a legacy scene turns into and whether its data can be kept.
  const style = settings.visualStyle || derived.visualStyle || board.profile || "motion"
  const transitions = placedTransitions(board.transitions, scenes)
  return {
    board: {
      contractVersion: CONTRACT_VERSION,
      title: board.title,
      ...filled(board, "subtitle", "sourceTitle", "sourceUrl"),
      scenes: scenes.map((scene, i) => liteScene(scene, transitions.get(i), style, settings.sceneAssets)),
    },
    settings: derived,
    notes: scenes.filter(holdsRevealAt).map(({ id }) => `场景 ${id} 的 revealAt 已丢弃（图示改按节点顺序揭示）`),
  }
}

/**
 * One old scene is enough to send the whole board through migration. Scenes that already have a
 * `component` then pass through liteComponent as well, which leaves most of them as they are.
 */
function isLegacyBoard({ contractVersion, scenes }: Old): boolean {
  return (
    contractVersion === 2 || scenes.some((scene: unknown) => isRecord(scene) && (scene.capability || isLegacy(scene)))
  )
}

const isLegacy = (scene: Old) => LEGACY_FIELDS.some(field => scene[field] !== undefined)

/**
 * Only what the work has not settled itself is derived for style, outro and the preset read from
 * scenes. prepareStoryboard lays the result over the settings before it checks the board, so a
 * value returned here wins there.
 */
function impliedSettings(board: Old, scenes: Old[], settings: Old): Old {
  const derived: Old = {}
  if (board.contractVersion === 2) {
    const { profile, profileSettings, outro } = board
    if (profile && !settings.visualStyle) derived.visualStyle = profile
    if (profileSettings?.typographyPreset) derived.typographyPreset = profileSettings.typographyPreset
    if (profileSettings?.styleFloors) derived.styleFloors = structuredClone(profileSettings.styleFloors)
    // An outro that is present but names no variant, null included, means "off". A board without
    // the field implies nothing.
    if (outro !== undefined && !settings.brandOutro) {
      derived.brandOutro = outro?.capability?.params?.variant || "off"
    }
  }
  // The first scene with an aliased capability decides for the whole board, and only if neither
  // the profile settings nor the work name a preset. "typography.poetry" gives "poetry", the other
  // alias "science".
  const typography = scenes.find(({ capability }) => CAPABILITY_ALIASES.has(capability?.id))?.capability.id
  if (typography && !derived.typographyPreset && !settings.typographyPreset) {
    derived.typographyPreset = typography.endsWith("poetry") ? "poetry" : "science"
  }
  return derived
}

/** Transitions that a board lists for itself, by the scene that they lead out of. */
function placedTransitions(transitions: unknown, scenes: Old[]): Map<number, Old> {
  // The key is the index of the scene that the transition leaves. `{ after: 2 }` gives 2, `{
  // between: ["s1", "s2"] }` gives the index of scene "s1", and an item with neither takes its own
  // position in the list. When two items share a key, the later one holds.
  return new Map(
    listOf(transitions).map((item: Old | null, position) => {
      const { after, between, ...transition } = structuredClone(item) ?? {}
      if (Number.isInteger(after)) return [after, transition]
      return [Array.isArray(between) ? scenes.findIndex(({ id }) => id === between[0]) : position, transition]
    }),
  )
}

/**
 * Builds the scene anew from named fields, so any field not listed here is left behind. Optional
 * fields are added only when they hold something, which keeps undefined and null values out of the
 * result.
 */
function liteScene(scene: Old, placed: Old | undefined, style: string, sceneAssets: Old | undefined): Old {
  const { id, title, narration, bullets, assets, hold, durationMode, fixedSeconds } = scene
  if (scene.particleTrack) throw removed("SCENE_PARTICLE_TRACK_REMOVED", `scenes.${id}.particleTrack`, { sceneId: id })
  const component = liteComponent(scene, style, sceneAssets)
  // The binding in the "clip" slot is taken out, since the clip of a scene has a field of its own
  // below.
  const bindings = Array.isArray(assets) ? assets.filter(binding => binding?.slot !== "clip") : assets
  // A transition from the board's list wins over the scene's own, and `transitionOut` over
  // `transition`.
  const transition = placed ?? scene.transitionOut ?? scene.transition
  const clip = scene.clip ?? (isClipComponent(component?.id) ? clipOfCapability(scene.capability) : undefined)
  // The older pair of fields becomes one record: "fixed" with 8 gives `{ mode: "fixed", seconds: 8
  // }`. Any other mode carries no seconds, even if the scene still has a number.
  const duration = durationMode
    ? { mode: durationMode, ...(durationMode === "fixed" && { seconds: fixedSeconds }) }
    : scene.duration
  return {
    id,
    title,
    ...filled(scene, "kicker"),
    ...(isGiven(bullets) && { bullets: structuredClone(bullets) }),
    narration: narration ?? "",
    ...filled(scene, "sourceQuote"),
    component,
    ...(isGiven(bindings) && { assets: structuredClone(bindings) }),
    ...(isGiven(hold) && { hold }),
    ...(isGiven(transition) && { transition: structuredClone(transition) }),
    ...(isGiven(clip) && { clip: structuredClone(clip) }),
    ...(isGiven(duration) && { duration }),
  }
}

/**
 * Zero, false and an empty string count as given, so `hold: 0` survives. The helper `filled` is
 * stricter and drops every falsy value.
 */
const isGiven = (value: unknown) => value !== undefined && value !== null && !(Array.isArray(value) && !value.length)

const listOf = (value: unknown): any[] => (Array.isArray(value) ? value : [])

const filled = (fields: Old, ...names: string[]) =>
  Object.fromEntries(names.filter(name => fields[name]).map(name => [name, fields[name]]))

const isClipComponent = (id: unknown) => (CLIP_COMPONENTS as readonly unknown[]).includes(id)

/**
 * The asset id moves from `clip` to `assetId` and the other params stay beside it: `{ clip: "a",
 * volume: 1 }` becomes `{ assetId: "a", volume: 1 }`. Without a non-empty id there is no clip at
 * all.
 */
function clipOfCapability(capability: Old | undefined): Old | undefined {
  const { clip, ...options } = capability?.params ?? {}
  return typeof clip === "string" && clip ? { assetId: clip, ...options } : undefined
}

/**
 * The order of the tests matters. Clip and code components are settled first, so legacy fields
 * beside them do not change the choice. Legacy fields then come before the capability, and a
 * component of any other kind is returned as it is.
 */
function liteComponent(scene: Old, style: string, sceneAssets: Old | undefined): Old | undefined {
  const { component, capability } = scene
  const kept = component ?? capability
  // The params are emptied because liteScene carries the clip's data over to the scene's `clip`.
  if (isClipComponent(kept?.id)) return made(kept.id, {})
  if (kept?.id === "scene.code" || (component && component.id === "external.remotion")) {
    return made(kept.id, structuredClone(kept.params ?? {}))
  }
  if (isLegacy(scene)) {
    // The legacy path never looks at the capability again, so a removed one has to be refused here
    // or it would vanish unnoticed.
    if (REMOVED_L1_IDS.includes(capability?.id)) throw removedCapability(scene)
    return componentFromLegacy(scene, style, sceneAssets)
  }
  return capability ? componentFromV2(scene) : component
}

const made = (id: string, params: Old) => ({ id, version: 1, params })

function componentFromLegacy(scene: Old, style: string, sceneAssets: Old | undefined): Old {
  const { id, diagram } = scene
  const role = scene.type || scene.role || "keypoints"
  const nodes = listOf(scene.nodes)
  const metrics = listOf(scene.metrics)
  // Must run before a component is chosen, since the story and typography branches return empty
  // params. It also guarantees that a diagram is met below only in the "motion" style.
  refuseLosses(scene, style, nodes.length + metrics.length > 0)

  if (style === "classic") {
    if (role === "chart") return made("chart.metrics", { metrics: structuredClone(metrics) })
    if (role === "flow")
      return made("classic.flow", { nodes: (nodes.length ? nodes : listOf(scene.bullets)).slice(0, 5) })
    return made("classic.card", CARD_ROLES.includes(role) ? { role } : {})
  }
  if (style === "story") return made("story.readAlong", {})
  if (style === "typography") return made("typography.stage", {})
  if (diagram) {
    const transitionVisual = scene.visual || diagram.transitionVisual
    return made("motion.diagram", liteDiagram({ ...diagram, transitionVisual }))
  }
  // `sceneAssets` is keyed by scene id. An entry there or an asset in the "scene" slot makes the
  // picture the component, and the symbol is used otherwise.
  const hasPicture = Object.hasOwn(sceneAssets ?? {}, id) || listOf(scene.assets).some(asset => asset?.slot === "scene")
  // Only own keys are looked up, so a role such as "constructor" cannot fetch an inherited member.
  // A role without an entry leaves `visual` out.
  const visual = scene.visual || (Object.hasOwn(FALLBACK_VISUAL, role) && FALLBACK_VISUAL[role as "flow"])
  return made(hasPicture ? "media.fullScene" : "motion.symbol", {
    ...(visual && { visual }),
    ...(nodes.length && { nodes: structuredClone(nodes) }),
    ...(metrics.length && { metrics: structuredClone(metrics) }),
  })
}

/** A change of style never silently drops what the new one cannot show. */
function refuseLosses({ id, diagram }: Old, style: string, hasData: boolean): void {
  if (diagram && style !== "motion") {
    throw refused("STYLE_DROPS_DIAGRAM", `scenes.${id}.diagram`, { sceneId: id }, { hint: STYLE_HINT })
  }
  if (!hasData) return
  // Both messages share one code, so a caller can match "STYLE_DROPS_DATA" whichever style was
  // chosen, while the key still selects the wording.
  const drop = (key: ErrorKey) =>
    refused(key, `scenes.${id}`, { sceneId: id }, { code: "STYLE_DROPS_DATA", hint: STYLE_HINT })
  if (style === "story") throw drop("STORY_STYLE_DROPS_DATA")
  if (style === "typography") throw drop("TYPOGRAPHY_STYLE_DROPS_DATA")
}

function componentFromV2(scene: Old): Old {
  const { capability, role } = scene
  const id = CAPABILITY_ALIASES.get(capability.id) ?? capability.id
  // Asked before the list of known ids, so that a component which was taken away is reported as
  // removed and not as unknown.
  if (REMOVED_L1_IDS.includes(id)) throw removedCapability(scene)
  if (!componentIds.includes(id)) {
    const params = { sceneId: scene.id, capability: capability.id }
    throw refused("SCENE_CAPABILITY_UNKNOWN", `scenes.${scene.id}.capability`, params, { code: "COMPONENT_UNKNOWN" })
  }
  // Params are cloned because the lines below delete from them, and the caller's board must stay
  // as it was.
  const params: Old = structuredClone(capability.params ?? {})
  if (id === "motion.diagram") return made(id, liteDiagram(params))
  if (id === "classic.card") return made(id, CARD_ROLES.includes(role) ? { role } : {})
  // Null stood for "none" in these two fields; now the key is simply absent. Empty lists are
  // dropped too, but only for the two components named below.
  for (const name of ["visual", "transitionVisual"]) if (params[name] === null) delete params[name]
  if (id === "motion.symbol" || id === "media.fullScene") {
    for (const name of ["nodes", "metrics"]) if (params[name]?.length === 0) delete params[name]
  }
  return made(id, params)
}

/** Nodes are revealed in their order, no longer at authored times. */
function liteDiagram({ transitionVisual, ...diagram }: Old): Old {
  const lite: Old = structuredClone(diagram)
  lite.nodes ??= []
  lite.edges ??= []
  // Entries that are not records are skipped here but stay in the list, where the schema check can
  // find them.
  for (const part of [...listOf(lite.nodes), ...listOf(lite.edges)].filter(isRecord)) delete part.revealAt
  for (const node of listOf(lite.nodes).filter(isRecord)) if (!node.media) delete node.media
  return { ...lite, ...(transitionVisual && { transitionVisual }) }
}

/**
 * Searches at any depth, through arrays as well. It is run on the scenes as they came in, because
 * liteDiagram has already deleted the field from the converted ones.
 */
function holdsRevealAt(value: unknown): boolean {
  if (typeof value !== "object" || value === null) return false
  return Object.hasOwn(value, "revealAt") || Object.values(value).some(holdsRevealAt)
}

const removed = (key: ErrorKey, path: string, params: TextValues = {}) =>
  refused(key, path, params, { code: "L1_REMOVED" })

const removedCapability = ({ id, capability }: Old) =>
  removed("CAPABILITY_REMOVED", `scenes.${id}.capability`, { sceneId: id, capability: capability.id })

/** The same as a finding, for those who list what is wrong with a board. */
function refused(
  key: ErrorKey,
  path: string,
  params: TextValues,
  { code = key as string, hint = DEFAULT_HINT },
): Error {
  // The error carries a list with one finding, in the same `errors` field that a failed check
  // fills, so both can be read alike. `code` may be shared by several keys; `errorKey` keeps the
  // exact one.
  const errors = [{ sceneId: null, path, code, message: sourceSentence(key, params), hint, errorKey: key, params }]
  return failure(key, { code, path, params, errors, status: 400 })
}
