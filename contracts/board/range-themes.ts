// Colours for a stretch of the film, whose ends are anchored to scenes and sentences, never to seconds: when narration
// elsewhere is voiced again, the stretch moves with its sentences.
import type { TimelineIndex } from "../film/timeline-index.ts"

export const RANGE_THEME_KEYS = ["background", "accent", "text", "muted"] as const
/**
 * Holds for adding an entry in setRangeTheme. Entries that exist can still be recoloured or
 * removed when the list is full.
 */
export const MAX_RANGE_THEMES = 60

const DEFAULT_FPS = 30
const QUOTE_LENGTH = 80
const ID_CHARACTERS = "0123456789abcdefghijklmnopqrstuvwxyz"

export type PartialTheme = Partial<Record<(typeof RANGE_THEME_KEYS)[number], string>>
/** `at` runs from 0 to 1 inside the sentence, or inside the scene without one. */
export type RangePoint = { sceneId: string; sentenceId?: string; at: number }
export type RangeTheme = { id: string; start: RangePoint; end: RangePoint; theme: PartialTheme; quote?: string }
/** Scene-local frames, `to` exclusive. */
export type SceneThemeRange = { id: string; from: number; to: number; theme: PartialTheme }
type RangeAnchor = Pick<RangeTheme, "start" | "end" | "quote">
/**
 * `empty` covers an entry without a valid colour as well as one whose ends enclose no frames or
 * stand in the wrong order.
 */
export type RangeThemeReason = "scene-missing" | "sentence-missing" | "empty"
type RangeThemeStatus =
  | { id: string; ok: true; startFrame: number; endFrame: number; start: number; end: number; sceneIds: string[] }
  | { id: string; ok: false; reason: RangeThemeReason }
type RangeSelection = {
  scope?: string
  sceneId?: string | null
  sentenceId?: string | null
  start?: number
  end?: number
}

type Index = Pick<TimelineIndex, "fps" | "scenes">
type Ranges = readonly RangeTheme[] | null | undefined
type Edge = "start" | "end"
type Span = { startFrame: number; endFrame: number }
type Sentence = Span & { id: string; text: string }
type Scene = Span & { order: number; id: string; title: string; sentences: Sentence[] }

const listOf = (ranges: Ranges): readonly RangeTheme[] => (Array.isArray(ranges) ? ranges : [])
/**
 * A deep copy: the functions below change themes and points in place, and the caller's list must
 * not change with them.
 */
const copyOf = (ranges: Ranges): RangeTheme[] => structuredClone([...listOf(ranges)])
const lengthOf = ({ startFrame, endFrame }: Span) => endFrame - startFrame
const fpsOf = (index: Index) => (Number(index?.fps) > 0 ? Number(index.fps) : DEFAULT_FPS)
/**
 * Anything but a number becomes NaN, which fails each later comparison. A span without times is
 * dropped that way, and a selection without times gets no anchor from them.
 */
const frameOf = (seconds: unknown, fps: number) =>
  typeof seconds === "number" ? Math.round(seconds * fps) : Number.NaN
const text = (value: unknown) => String(value ?? "")

/**
 * Six hex digits and no shorter form. Upper case gives equal colours one spelling.
 */
const colourOf = (value: unknown) =>
  typeof value === "string" && /^#[0-9a-f]{6}$/i.test(value) ? value.toUpperCase() : undefined

/** The valid colours of a value, or null when there is none. */
export function partialTheme(value: unknown): PartialTheme | null {
  if (typeof value !== "object" || value === null) return null
  const colours = RANGE_THEME_KEYS.flatMap(key => {
    const colour = colourOf((value as Record<string, unknown>)[key])
    return colour ? [[key, colour]] : []
  })
  return colours.length ? Object.fromEntries(colours) : null
}

/**
 * Brings scenes and sentences to whole film frames, preferring a scene's own frame numbers to its
 * seconds. Those that last no frame are left out, so later divisions by a length never meet zero.
 * `order` is the place in the index before that filter.
 */
function scenesOf(index: Index): Scene[] {
  const fps = fpsOf(index)
  const lasts = (span: Span) => span.endFrame > span.startFrame
  return (index?.scenes ?? [])
    .map((scene, order) => ({
      order,
      id: text(scene.id),
      title: text(scene.title),
      startFrame: typeof scene.startFrame === "number" ? scene.startFrame : frameOf(scene.start, fps),
      endFrame: typeof scene.endFrame === "number" ? scene.endFrame : frameOf(scene.end, fps),
      sentences: (scene.sentences ?? [])
        .map(sentence => ({
          id: text(sentence.id),
          text: text(sentence.text),
          startFrame: frameOf(sentence.start, fps),
          endFrame: frameOf(sentence.end, fps),
        }))
        .filter(lasts),
    }))
    .filter(lasts)
}

// A start on a boundary belongs to what begins there, an end to what ends there.
function pointAt(scenes: Scene[], frame: number, edge: Edge): RangePoint | null {
  // At frame 20, between sentences of 0 to 20 and 20 to 40, a start takes the second at 0 and an
  // end takes the first at 1.
  const inside = ({ startFrame, endFrame }: Span) =>
    edge === "start" ? startFrame <= frame && frame < endFrame : startFrame < frame && frame <= endFrame
  // An end is exclusive, so the frame before it decides the scene. Without this an end at the
  // film's last frame, such as 90 for a scene of 40 to 90, would find none.
  const probe = edge === "start" ? frame : frame - 1
  // During a transition two scenes hold the frame, and the later one is taken: frame 45 belongs to
  // 40 to 90 rather than to 0 to 50.
  const scene = scenes.findLast(({ startFrame, endFrame }) => startFrame <= probe && probe < endFrame)
  if (!scene) return null
  const sentence = scene.sentences.find(inside)
  // Between sentences the position is measured against the scene, and the point carries no
  // sentence id.
  const span = sentence ?? scene
  // Six decimals let locate round back to the same whole frame in a span of fewer than a million
  // frames: 7 of 20 is 0.35, and 0.35 of 20 is 7 again.
  const at = Math.round(((frame - span.startFrame) / lengthOf(span)) * 1_000_000) / 1_000_000
  return { sceneId: scene.id, ...(sentence && { sentenceId: sentence.id }), at }
}

/**
 * A sentence or scene that is named and found is anchored whole, whatever the times say. If it is
 * not found, the selection's seconds are used like those of a free range.
 */
function anchorEnds(selection: RangeSelection, scenes: Scene[], fps: number): Pick<RangeTheme, "start" | "end"> | null {
  const { scope, sceneId, sentenceId } = selection
  const scene = scenes.find(({ id }) => id === sceneId)
  const whole = (place: Omit<RangePoint, "at">) => ({ start: { ...place, at: 0 }, end: { ...place, at: 1 } })
  if (scene && scope === "sentence") {
    const sentence = scene.sentences.find(({ id }) => id === sentenceId)
    if (sentence) return whole({ sceneId: scene.id, sentenceId: sentence.id })
  }
  if (scene && scope === "scene") return whole({ sceneId: scene.id })

  const from = frameOf(selection.start, fps)
  const to = frameOf(selection.end, fps)
  // Written as a negation so that NaN is turned away too, along with moments and reversed ranges.
  if (!(to > from)) return null
  const start = pointAt(scenes, from, "start")
  const end = pointAt(scenes, to, "end")
  return start && end && { start, end }
}

/** Anchors a selection to the content below it; null for a moment, or where the film has no scene. */
export function rangeAnchor(selection: RangeSelection, index: Index): RangeAnchor | null {
  const scenes = scenesOf(index)
  const ends = anchorEnds(selection, scenes, fpsOf(index))
  if (!ends) return null
  const scene = scenes.find(({ id }) => id === ends.start.sceneId)
  const sentence = scene?.sentences.find(({ id }) => id === ends.start.sentenceId)
  // The words come from where the stretch starts, even if it runs on into other sentences. A start
  // outside speech is quoted by its scene's title.
  const words = sentence ? sentence.text : scene?.title
  return { ...ends, ...(words && { quote: words.trim().slice(0, QUOTE_LENGTH) }) }
}

/**
 * The reverse of pointAt. Gives a reason as a string instead of throwing, and callers tell the two
 * results apart by type.
 */
function locate(point: RangePoint | undefined, scenes: Scene[]): { scene: Scene; frame: number } | RangeThemeReason {
  const scene = scenes.find(({ id }) => id === point?.sceneId)
  if (!point || !scene) return "scene-missing"
  const sentence = scene.sentences.find(({ id }) => id === point.sentenceId)
  // A lost sentence does not fall back to its scene, which would spread the colours over a stretch
  // nobody chose.
  if (point.sentenceId && !sentence) return "sentence-missing"
  const span = sentence ?? scene
  // A position that is no number counts as 0, and one outside 0 to 1 is brought to the nearer end.
  const at = Math.min(1, Math.max(0, Number(point.at) || 0))
  return { scene, frame: span.startFrame + Math.round(at * lengthOf(span)) }
}

/** Turns the stored list into frames: the ranges of each scene, and for every entry where it lies or why nowhere. */
export function resolveRangeThemes(
  rangeThemes: Ranges,
  index: Index,
): { scenes: Record<string, SceneThemeRange[]>; entries: RangeThemeStatus[] } {
  const scenes = scenesOf(index)
  const fps = fpsOf(index)
  const ranges = new Map<string, SceneThemeRange[]>()

  // Besides returning the status it adds to `ranges`. Entries run in list order, and
  // rangeThemeAtFrame relies on that order to let the later one win.
  const resolve = (entry: RangeTheme): RangeThemeStatus => {
    const id = entry?.id
    const theme = partialTheme(entry?.theme)
    const start = locate(entry?.start, scenes)
    const end = locate(entry?.end, scenes)
    if (typeof start === "string") return { id, ok: false, reason: start }
    if (typeof end === "string") return { id, ok: false, reason: end }
    // Frames alone do not prove the order of the ends, because scenes overlap: a start at frame 42
    // in the second scene and an end at 48 in the first would pass.
    if (!theme || end.scene.order < start.scene.order || end.frame <= start.frame) {
      return { id, ok: false, reason: "empty" }
    }

    const sceneIds: string[] = []
    for (const scene of scenes) {
      // Scenes outside the anchored ones stay uncoloured even where they share frames in a
      // transition. An entry on the whole of one scene, 0 to 50, leaves the next one alone
      // although it begins at 40.
      if (scene.order < start.scene.order || scene.order > end.scene.order) continue
      // The stretch is cut to the scene and counted from its first frame: film frames 30 to 70
      // become 0 to 30 in a scene that covers 40 to 90.
      const from = Math.max(0, start.frame - scene.startFrame)
      const to = Math.min(lengthOf(scene), end.frame - scene.startFrame)
      if (to <= from) continue
      ranges.set(scene.id, [...(ranges.get(scene.id) ?? []), { id, from, to, theme: { ...theme } }])
      sceneIds.push(scene.id)
    }
    if (!sceneIds.length) return { id, ok: false, reason: "empty" }
    return {
      id,
      ok: true,
      startFrame: start.frame,
      endFrame: end.frame,
      start: start.frame / fps,
      end: end.frame / fps,
      sceneIds,
    }
  }

  const entries = listOf(rangeThemes).map(resolve)
  return { scenes: Object.fromEntries(ranges), entries }
}

/** How the stored entries relate to a selection. */
export function rangeThemesAt(
  selection: RangeSelection,
  rangeThemes: Ranges,
  index: Index,
): {
  exact: RangeTheme | null
  overlapping: { entry: RangeTheme; start: number; end: number }[]
  orphaned: { entry: RangeTheme; reason: RangeThemeReason }[]
  anchorable: boolean
} {
  const anchor = rangeAnchor(selection, index)
  // The probe needs a valid colour, or resolving it would give "empty". Going through the same
  // resolution as the stored entries rounds both alike, so their frames can be compared for
  // equality.
  const probe = anchor && { ...anchor, id: "", theme: { accent: "#000000" } }
  const [selected] = resolveRangeThemes(probe && [probe], index).entries
  const fps = fpsOf(index)
  const from = frameOf(selection.start, fps)
  const end = frameOf(selection.end, fps)
  // A moment has no length and would cross nothing, so it is widened to one frame.
  const to = end > from ? end : from + 1

  const result: ReturnType<typeof rangeThemesAt> = {
    exact: null,
    overlapping: [],
    orphaned: [],
    anchorable: selected?.ok === true,
  }
  const list = listOf(rangeThemes)
  // Resolution returns one status per entry in list order, which lets `position` pair the two
  // again.
  for (const [position, status] of resolveRangeThemes(list, index).entries.entries()) {
    const entry = list[position]
    if (!status.ok) result.orphaned.push({ entry, reason: status.reason })
    else if (selected?.ok && status.startFrame === selected.startFrame && status.endFrame === selected.endFrame) {
      // If several entries cover the same frames the last one stands here, and the earlier ones
      // appear in neither list.
      result.exact = entry
    } else if (status.startFrame < to && status.endFrame > from) {
      result.overlapping.push({ entry, start: status.start, end: status.end })
    }
  }
  return result
}

export function newRangeThemeId(existing: Ranges): string {
  const used = new Set(listOf(existing).map(entry => entry?.id))
  // Draws again until the id is free within the given list; ids elsewhere are not considered.
  for (;;) {
    const characters = Array.from({ length: 8 }, () => ID_CHARACTERS[Math.floor(Math.random() * ID_CHARACTERS.length)])
    const id = `rt-${characters.join("")}`
    if (!used.has(id)) return id
  }
}

/**
 * The list after a change of colours on the selection's stretch, where null takes a colour away; null when the selection
 * cannot be anchored or the list is full.
 */
export function setRangeTheme(
  rangeThemes: Ranges,
  selection: RangeSelection,
  index: Index,
  patch: Record<string, string | null>,
  { replace = false }: { replace?: boolean } = {},
): RangeTheme[] | null {
  const list = copyOf(rangeThemes)
  const anchor = rangeAnchor(selection, index)
  if (!anchor) return null
  const { exact } = rangeThemesAt(selection, list, index)

  // Without `replace` the patch is laid over the colours the stretch has, so keys it does not name
  // survive.
  const colours: Record<string, unknown> = replace ? {} : { ...exact?.theme }
  for (const [key, value] of Object.entries(patch ?? {})) {
    if (value === null) delete colours[key]
    else if (colourOf(value)) colours[key] = value
  }
  // Drops keys that are not theme colours, and gives null once no colour is left.
  const theme = partialTheme(colours)

  // Comes before the check for a full list, since recolouring adds nothing. An entry that has lost
  // its last colour is removed.
  if (exact) {
    const position = list.findIndex(entry => entry?.id === exact.id)
    if (theme) list[position].theme = theme
    else list.splice(position, 1)
    return list
  }
  if (!theme) return list
  if (list.length >= MAX_RANGE_THEMES) return null
  const { start, end, quote } = anchor
  // Added at the end, so the new colours win over older entries that cross the stretch.
  return [...list, { id: newRangeThemeId(list), start, end, theme, ...(quote && { quote }) }]
}

export function removeRangeTheme(rangeThemes: Ranges, id: string): RangeTheme[] {
  return copyOf(rangeThemes).filter(entry => entry?.id !== id)
}

/** The colours in effect at a scene-local frame: a later range wins, colour by colour. */
export function rangeThemeAtFrame(
  ranges: readonly Pick<SceneThemeRange, "from" | "to" | "theme">[] | null | undefined,
  frame: number,
): PartialTheme | null {
  const active = (Array.isArray(ranges) ? ranges : []).filter(({ from, to }) => from <= frame && frame < to)
  // Colours are laid over one another in list order, so one that the later range lacks still comes
  // from an earlier range.
  return active.length ? Object.assign({}, ...active.map(({ theme }) => theme)) : null
}

/**
 * From an old sentence id to the ids that took its place, in spoken order: a start uses the first
 * of them and an end the last.
 */
type Moves = ReadonlyMap<string, readonly string[]> | Readonly<Record<string, readonly string[]>>

/**
 * Moves anchors to the sentences that replaced theirs. Where nothing replaced a sentence its anchor stays, and the next
 * resolution reports the entry instead of guessing a place.
 */
export function remapRangeThemeSentences(
  rangeThemes: Ranges,
  targets: Moves,
): { rangeThemes: RangeTheme[]; moved: number; lost: string[] } {
  const moves = targets instanceof Map ? targets : new Map(Object.entries(targets ?? {}))
  const lost = new Set<string>()
  let moved = 0

  // Changes the point in place, which is why the list is copied before the loop. Points without a
  // sentence, and sentences that `targets` does not name, are left alone.
  const move = (point: RangePoint | undefined, edge: Edge, id: string) => {
    const replacements: readonly string[] | undefined = point?.sentenceId ? moves.get(point.sentenceId) : undefined
    if (!point || !replacements) return
    // The two ends are handled apart, so an entry can be lost at one end and still have the other
    // moved.
    if (!replacements.length) {
      lost.add(id)
      return
    }
    const single = replacements.length === 1
    if (single && replacements[0] === point.sentenceId) return
    point.sentenceId = edge === "start" ? replacements[0] : replacements.at(-1)
    // A position inside the old sentence means nothing across several new ones, so the stretch
    // widens to cover them all. A single replacement keeps the position.
    if (!single) point.at = edge === "start" ? 0 : 1
    moved += 1
  }

  const list = copyOf(rangeThemes)
  for (const entry of list) {
    move(entry?.start, "start", entry?.id)
    move(entry?.end, "end", entry?.id)
  }
  return { rangeThemes: list, moved, lost: [...lost] }
}
