// Where the effects and silences of an authoring plan fall in the film.
import { join } from "node:path"
import type { VideoProject } from "../../contracts/film/project.ts"
import type { TimelineScene } from "../../contracts/film/timeline-index.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import { clamp, isFiniteNumber, isRecord, listOf } from "../../contracts/values.ts"
import { readJson } from "../base/common.ts"
import { buildTimelineIndex } from "../render/timeline/timeline-index.ts"
import type { NarrationWindow, Silence } from "./bed-envelope.ts"
import { SFX_KINDS, type SfxKind } from "./sfx-kinds.ts"
import { SHAPES, type SoundKind } from "./sfx-voices.ts"

export { renderSfxTrack } from "./sfx-track.ts"

export const SFX_VERSION = 1
/**
 * `count` limits the automatic silences only: authored ones use it up but are not dropped for it.
 * `spacing` likewise holds back automatic ones alone.
 */
export const SILENCE = { seconds: 0.8, count: 2, minGap: 0.45, maxSeconds: 1.2, spacing: 8 }

const RECIPE =
  "procedural-sfx-v1：滑过、轻击、上扬、低频冲击、环境底噪均由代码现场合成，不使用采样；音效层混入音乐总线，配乐的闪避与 −18 LUFS 响度归一保持不变。"

/** As an author wrote it. */
export type SfxCue = { sceneId?: string; kind?: string; at?: unknown; offset?: unknown; seconds?: unknown }
export type SfxPlan = { cues: SfxCue[]; signatureScenes: string[] }
/**
 * `time` is the moment at which the sound peaks. Ambience fills a stretch and has no such moment,
 * so it goes without.
 */
type SfxEvent = { kind: SoundKind; sceneId: string; at: string; time?: number; start: number; end: number }
/**
 * Authored silences carry the scene and the anchor they came from; those found in pauses carry
 * `auto` instead.
 */
type PlacedSilence = Silence & { sceneId?: string; at?: string; auto?: true }
type Skipped = { sceneId?: string; kind?: string; at?: string; reason: string }
export type ResolvedSfx = { version: number; events: SfxEvent[]; silences: PlacedSilence[]; skipped: Skipped[] }

type PlannedBeat = { sceneId: string; sfx?: unknown; signature?: unknown }

const numberOr = (value: unknown, fallback: number) => (isFiniteNumber(value) ? value : fallback)

/**
 * Answers null when effects are not switched on with exactly `true`, when no plan can be read, and
 * when the plan holds no cue.
 */
export async function loadSfxPlan(jobDir: string, settings: { sfx?: unknown }): Promise<SfxPlan | null> {
  if (settings?.sfx !== true) return null
  // Most works have no plan.
  const plan = await readJson(join(jobDir, "description-plan.json")).catch(() => null)
  const beats = listOf(plan?.beatSheet).filter(isRecord) as PlannedBeat[]
  // The beat's id is spread last, so it replaces a scene id that the cue itself may carry.
  const cues = beats.flatMap(beat =>
    (listOf(beat.sfx) as SfxPlan["cues"]).map(cue => ({ ...cue, sceneId: beat.sceneId })),
  )
  const signatureScenes = beats.filter(beat => beat.signature === true).map(beat => beat.sceneId)
  // Signature scenes alone make no plan; they only steer where the automatic silences go.
  return cues.length ? { cues, signatureScenes } : null
}

/**
 * Authored cues are placed first, because the automatic silences depend on them: they fill what is
 * left of the count, keep away from authored silences and step around the effects.
 */
export function resolveSfxEvents(
  { cues, signatureScenes = [] }: SfxPlan,
  project: VideoProject,
  { windows, contentEnd }: { windows: readonly NarrationWindow[]; contentEnd: number },
  index?: { scenes: TimelineScene[] },
): ResolvedSfx {
  const resolved: ResolvedSfx = { version: SFX_VERSION, events: [], silences: [], skipped: [] }
  let scenes: TimelineScene[]
  try {
    scenes = (index ?? buildTimelineIndex(project)).scenes
  } catch {
    // Without a timeline no cue has a time, so the answer is empty with a single reason rather
    // than an exception.
    return { ...resolved, skipped: [{ reason: "timeline-unavailable" }] }
  }
  for (const cue of cues) place(cue, scenes, contentEnd, resolved)

  const { events, silences } = resolved
  const prefer = scenes.filter(({ id }) => signatureScenes.includes(id)).map(({ start }) => start)
  // Ambience lies under a whole scene. Counted as busy, it would leave no pause of that scene free
  // for a silence.
  const busy = events.filter(({ kind }) => kind !== "ambience")
  // The count is taken before anything is pushed. With three authored silences it is −1, and the
  // search ends before adding one.
  silences.push(...autoSilences(windows, contentEnd, prefer, silences, SILENCE.count - silences.length, busy))
  silences.sort((a, b) => a.startSeconds - b.startSeconds)
  // Events that start together follow the order of SFX_KINDS, so the result does not depend on the
  // order of the cues' kinds.
  events.sort((a, b) => a.start - b.start || SFX_KINDS.indexOf(a.kind) - SFX_KINDS.indexOf(b.kind))
  return resolved
}

/**
 * Adds the cue to one of the three lists, or to none where it returns without a reason. What the
 * returns hand back is the result of `push`, which the caller ignores.
 */
function place(cue: SfxCue, scenes: TimelineScene[], contentEnd: number, { events, silences, skipped }: ResolvedSfx) {
  const kind = cue.kind as SfxKind
  const named = { ...(cue.sceneId !== undefined && { sceneId: cue.sceneId }), ...(kind !== undefined && { kind }) }
  if (!SFX_KINDS.includes(kind)) return skipped.push({ ...named, reason: "unknown-kind" })
  const scene = scenes.find(({ id }) => id === cue.sceneId)
  if (!scene) return skipped.push({ ...named, reason: "unknown-scene" })
  const sceneId = scene.id
  if (kind === "ambience") {
    const end = Math.min(scene.end, contentEnd)
    // A scene with a second or less of room gets no ambience, and this is not reported as skipped.
    if (end - scene.start <= 1) return
    return events.push({ kind, sceneId, start: thousandths(scene.start), end: thousandths(end), at: "scene" })
  }

  const at = typeof cue.at === "string" ? cue.at.trim() : "start"
  // An empty anchor means the start of the scene. Any text but the two key words is looked up in
  // the narration.
  const anchor = at === "start" || !at ? scene.start : at === "end" ? scene.end : textTime(scene, at)
  if (anchor === undefined) return skipped.push({ ...named, at, reason: "anchor-not-found" })
  // The offset is held to ten seconds either way, and the moment itself to the film: at 3 with an
  // offset of −20 it becomes −7, and then 0.
  const time = clamp(anchor + clamp(numberOr(cue.offset, 0), -10, 10), 0, contentEnd)
  if (kind === "silence") {
    // The cued moment is where the silence ends, not where it begins. Cued at 12 with 3 seconds,
    // it is cut to 1.2 and runs from 10.8 to 12.
    const start = time - clamp(numberOr(cue.seconds, SILENCE.seconds), 0.3, SILENCE.maxSeconds)
    if (start < 0) return
    return silences.push({ startSeconds: thousandths(start), endSeconds: thousandths(time), sceneId, at })
  }
  // The peak should fall on the cued moment, so the sound begins earlier by that much: a shape
  // that peaks after 0.4 seconds, cued at 5, starts at 4.6.
  const start = time - SHAPES[kind].peak
  if (start < 0) return skipped.push({ ...named, at, reason: "out-of-range" })
  const end = Math.min(contentEnd, start + SHAPES[kind].seconds)
  events.push({ kind, sceneId, at, time: thousandths(time), start: thousandths(start), end: thousandths(end) })
}

const compact = (text: string) => text.replace(/[\s\p{P}\p{S}]/gu, "")
/**
 * Counts code points, so a character outside the basic plane counts as one and not two.
 */
const lengthOf = (text: string) => [...text].length

/** When a phrase of the scene's narration is spoken, however it was punctuated. */
function textTime({ sentences }: TimelineScene, phrase: string): number | undefined {
  // A phrase of nothing but punctuation becomes empty here. Every sentence would contain it, which
  // is why emptiness is checked as well as the match.
  const needle = compact(phrase)
  const sentence = sentences.find(({ text }) => compact(text).includes(needle))
  if (!needle || !sentence) return undefined
  const text = compact(sentence.text)
  const position = lengthOf(text.slice(0, text.indexOf(needle)))
  let spoken = 0
  // Finds the word that holds the phrase's first character. With words of two characters each and
  // a position of 2, the first reaches 2, which is not past it; the second reaches 4, and its
  // start is the answer.
  for (const word of sentence.words ?? []) {
    spoken += lengthOf(compact(word.text))
    if (position < spoken) return word.start
  }
  // Without word times the position is taken as a share of the sentence: from 10 to 14 with 8
  // characters, position 2 gives 11.
  return sentence.start + ((sentence.end - sentence.start) * position) / Math.max(1, lengthOf(text))
}

/** In the longest pauses of the narration; before all others in those that lead to a preferred time. */
export function autoSilences(
  windows: readonly NarrationWindow[],
  contentEnd: number,
  prefer: readonly number[],
  taken: readonly Silence[],
  count: number,
  busy: readonly { start: number; end: number }[] = [],
): PlacedSilence[] {
  // Dropping the first window makes `windows[i]` the one before `next`. The windows must therefore
  // come in the order of time.
  const gaps = windows
    .slice(1)
    .map((next, i) => ({ from: windows[i].endSeconds, to: next.startSeconds }))
    .filter(({ from, to }) => to - from >= SILENCE.minGap && from >= 3 && to <= contentEnd - 2)
    .map(({ from, to }) => {
      // The ten points put a preferred pause before any other that is not more than ten seconds
      // longer.
      const isPreferred = prefer.some(time => Math.abs(time - to) <= 1.5)
      return { from, to, score: to - from + (isPreferred ? 10 : 0) }
    })
    .sort((a, b) => b.score - a.score || a.from - b.from)
  // In short films the silences may stand closer: at 20 seconds the distance is 5 instead of 8.
  const spacing = Math.min(SILENCE.spacing, contentEnd / 4)
  const added: PlacedSilence[] = []
  for (const { from, to } of gaps) {
    if (added.length >= count) break
    const end = to - 0.05
    const effects = busy.filter(event => event.start < end && event.end > from).map(event => event.end + 0.05)
    // The pause from 10 to 12 gives 10.75 to 11.95. An effect that ends at 11.2 moves the start to
    // 11.25 and leaves 0.7; one that ends at 11.6 leaves 0.3, too little to keep.
    const start = Math.max(end - Math.min(SILENCE.maxSeconds, to - from - 0.1), ...effects)
    const isCrowded = [...taken, ...added].some(({ startSeconds }) => Math.abs(startSeconds - start) < spacing)
    // Rounded before it is compared, so that a floating-point remainder does not cost a silence of
    // just 0.4 seconds.
    if (thousandths(end - start) < 0.4 || isCrowded) continue
    added.push({ startSeconds: thousandths(start), endSeconds: thousandths(end), auto: true })
  }
  return added
}

/**
 * Kinds that do not occur are missing from `counts` rather than zero.
 */
export function sfxReport({ version, events, silences, skipped }: ResolvedSfx) {
  const counts: Partial<Record<SoundKind, number>> = {}
  for (const { kind } of events) counts[kind] = (counts[kind] ?? 0) + 1
  return { version, events: events.length, counts, silences, skipped, recipe: RECIPE }
}
