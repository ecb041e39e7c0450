// What the viewer tries out in the player: colours, pace, narration off, a scene's texts. Scene code can send such
// wishes too, so a value that fails its test counts as none.

import type { SceneCodeProjection } from "../contracts/code/scene-code.ts"
import type { TimedScene, VideoProject } from "../contracts/film/project.ts"
import { type Fields, isRecord } from "../contracts/values.ts"
import type {
  DeclaredParams,
  LiveAudio,
  LiveOverrides,
  LiveTheme,
  PropsPatch,
  SceneThemeRanges,
} from "../contracts/workbench/live-protocol.ts"
import { mergeLiveProps, validPropsPatch } from "./props-patch.ts"

export { mergeLiveProps, validPropsPatch }

/** By scene id. */
export type LiveParamSpecs = Record<string, DeclaredParams>

/**
 * validTheme counts against the length of this list, so a name added here becomes required in a
 * full theme, while in a range it stays optional.
 */
const COLOURS = ["background", "accent", "text", "muted"] as const
const MOST_RANGES = 60
const LONGEST_RANGE_ID = 40

/**
 * Keeps what passes and drops the rest without failing: { accent: "#FF8800", text: "red" } gives {
 * accent: "#FF8800" }. A colour needs exactly six hex digits, so "#fff" and an eight-digit value
 * are dropped too.
 */
function validColours(value: unknown): Partial<LiveTheme> {
  if (!isRecord(value)) return {}
  const isColour = (colour: unknown) => typeof colour === "string" && /^#[0-9a-f]{6}$/i.test(colour)
  return Object.fromEntries(COLOURS.filter(name => isColour(value[name])).map(name => [name, value[name]]))
}

/**
 * A theme counts whole or not at all: three good colours and one bad one give undefined, not a
 * partial theme.
 */
export function validTheme(value: unknown): LiveTheme | undefined {
  const colours = validColours(value)
  return Object.keys(colours).length === COLOURS.length ? (colours as LiveTheme) : undefined
}

/**
 * Undefined and an empty record mean different things to applyLiveOverrides: undefined leaves the
 * scenes' own ranges alone, while {} takes them all away. A value that is no record gives the
 * first, a record without a usable range the second.
 */
export function validRangeThemes(value: unknown, sceneIds: readonly string[]): SceneThemeRanges | undefined {
  if (!isRecord(value)) return undefined
  const rangesOf = (id: string) => {
    // Only an own key counts, or a scene id such as "constructor" would find something inherited.
    const listed = Object.hasOwn(value, id) ? value[id] : null
    // The list is cut before its items are tested, so a bad item still uses up one of the 60
    // places.
    return Array.isArray(listed) ? listed.slice(0, MOST_RANGES).flatMap(validRange) : []
  }
  return Object.fromEntries(sceneIds.map(id => [id, rangesOf(id)] as const).filter(([, ranges]) => ranges.length))
}

const isInteger = (value: unknown): value is number => Number.isInteger(value)

function validRange(item: unknown): SceneThemeRanges[string] {
  if (!isRecord(item)) return []
  const { id, from, to } = item
  const theme = validColours(item.theme)
  // Empty and backward ranges go, as from 10 to 10, and so does a range without a single good
  // colour.
  if (!isInteger(from) || !isInteger(to) || to <= from || !Object.keys(theme).length) return []
  return [{ ...(typeof id === "string" && { id: id.slice(0, LONGEST_RANGE_ID) }), from, to, theme }]
}

/**
 * Numbers above zero are pulled into 0.25 to 4, so 10 becomes 4 and 0.1 becomes 0.25. Zero,
 * negative, infinite and non-numeric values give undefined.
 */
export function clampPlaybackRate(value: unknown): number | undefined {
  const isUsable = typeof value === "number" && Number.isFinite(value) && value > 0
  return isUsable ? Math.min(4, Math.max(0.25, value)) : undefined
}

const OVERRIDE_KEYS = ["theme", "playbackRate", "muted", "propsPatch", "clearPropsPatches", "rangeThemes"]

/** The overrides after a command; the same record when it names none. */
export function takeOverrides(
  overrides: LiveOverrides,
  command: Fields,
  project: VideoProject,
  specs: LiveParamSpecs,
): LiveOverrides {
  if (!OVERRIDE_KEYS.some(key => key in command)) return overrides
  const next = { ...overrides }
  const sceneIds = project.scenes.map(({ id }) => id)
  // An absent key keeps the former value. A key that is there with a failing value, such as null,
  // sets undefined and so takes the wish back.
  if ("rangeThemes" in command) next.rangeThemes = validRangeThemes(command.rangeThemes, sceneIds)
  if ("theme" in command) next.theme = validTheme(command.theme)
  if ("playbackRate" in command) next.playbackRate = clampPlaybackRate(command.playbackRate)
  if ("muted" in command) next.muted = Boolean(command.muted)
  // Clearing comes before the patch is added, so one command can drop all earlier patches and
  // start again with its own.
  if (command.clearPropsPatches === true) next.propsPatches = undefined
  const patch = validPropsPatch(command.propsPatch, specs)
  if (patch) {
    // The new props go on top of what the scene has gathered so far. Fresh records are built,
    // since next shares its inner records with the former overrides.
    const props = mergeLiveProps(next.propsPatches?.[patch.sceneId] ?? {}, patch.props)
    next.propsPatches = { ...next.propsPatches, [patch.sceneId]: props }
  }
  return next
}

type Look = { theme?: LiveTheme; muted: boolean; ranges?: SceneThemeRanges; patches: PropsPatch[] }

/** The project as it is to be shown; no duration ever changes. */
export function applyLiveOverrides(
  project: VideoProject,
  overrides: LiveOverrides,
  audio: LiveAudio = { musicOnly: null },
  specs: LiveParamSpecs = {},
): VideoProject {
  const gathered = Object.entries(overrides.propsPatches ?? {}).map(([sceneId, props]) => ({ sceneId, props }))
  // Everything is tested again here, as overrides may not have come through takeOverrides.
  // Gathered props stand before the single patch, and sceneWith takes the first match for a scene.
  const patches = [...gathered, overrides.propsPatch].flatMap(patch => validPropsPatch(patch, specs) ?? [])
  const theme = validTheme(overrides.theme)
  const muted = overrides.muted === true
  const ranges = overrides.rangeThemes
  if (!theme && !muted && !patches.length && !ranges) return project
  return {
    ...project,
    ...(theme && { theme }),
    ...(muted && { timelineAudioSrc: audio.musicOnly ?? undefined }),
    scenes: project.scenes.map(scene => sceneWith(scene, { theme, muted, ranges, patches })),
  }
}

function sceneWith(original: TimedScene, { theme, muted, ranges, patches }: Look): TimedScene {
  // The copy is shallow: fields may be set or deleted on it, but code must be replaced by a new
  // object, or the project itself would change.
  const scene = { ...original }
  if (theme && scene.code) {
    // A template's own palette would win over the theme.
    const { palette: _, ...params } = scene.code.params ?? {}
    scene.code = { ...scene.code, theme: { ...scene.code.theme, ...theme }, params }
  }
  if (ranges) {
    // Once ranges are given they replace the scene's own, also for a scene they don't mention.
    delete scene.themeRanges
    if (Object.hasOwn(ranges, scene.id) && ranges[scene.id].length) scene.themeRanges = ranges[scene.id]
  }
  if (muted) delete (scene as Partial<TimedScene>).audioSrc
  const props = patches.find(({ sceneId }) => sceneId === scene.id)?.props
  if (typeof props?.title === "string") scene.title = props.title
  // This follows the theme step, which has removed the palette from the params; done earlier, a
  // palette in the patch would be lost with it.
  if (props && scene.code) {
    const params = mergeLiveProps(scene.code.params ?? {}, props) as SceneCodeProjection["params"]
    scene.code = { ...scene.code, params }
  }
  return scene
}
