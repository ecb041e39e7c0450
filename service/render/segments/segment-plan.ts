// Cuts a film at its hard cuts and names every piece by all that can change its picture, so that an export draws only
// what no earlier one has drawn.
import { getTimelineSegments } from "../../../contracts/film/compile-transitions.ts"
import { contentLength } from "../../../contracts/film/film-length.ts"
import type { BrandOutroRender } from "../../../contracts/film/outro-render.ts"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import type { ResolvedTransition, TimelineSegment } from "../../../contracts/film/transitions.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { exportBodyProps } from "../export/export-outro.ts"
import { canonical, keyOf } from "./cache-key.ts"
import { type SceneScan, sceneScans } from "./scene-scan.ts"

export { canonical, hashFile, keyOf, publicPaths } from "./cache-key.ts"
export { externalSceneKey, sceneScans } from "./scene-scan.ts"

/** To be raised when the same description would be drawn otherwise than before. */
export const SEGMENT_CACHE_VERSION = 1
export const AUDIO_CACHE_VERSION = 1

export type Segment = {
  index: number
  /** Indices of its scenes. */
  scenes: number[]
  outro: boolean
  /** Film frames, the end exclusive. */
  start: number
  end: number
}

export type SegmentPlan = {
  segments: Segment[]
  total: number
  /** Frames before the outro. */
  contentFrames: number
  /** Why the segments do not make up the film. */
  reason: string | null
}

type Span = { start: number; end: number; visibleStart?: number }

export function planSegments(project: VideoProject): SegmentPlan {
  const { scenes, timeline } = project
  const contentFrames = contentLength(project)
  const outro = outroWindow(project)
  const total = timeline?.totalDurationInFrames ?? contentFrames + (outro ? outro.end - outro.start : 0)
  const joined = new Set(
    timeline?.transitions.filter(({ durationInFrames }) => durationInFrames > 0).map(({ outIndex }) => outIndex),
  )

  const groups: { scenes: number[]; outro: boolean }[] = []
  for (const index of scenes.keys()) {
    if (index > 0 && joined.has(index - 1)) groups.at(-1)!.scenes.push(index)
    else groups.push({ scenes: [index], outro: false })
  }
  if (outro) {
    const last = groups.at(-1)
    if (last && joined.has(scenes.length - 1)) last.outro = true
    else groups.push({ scenes: [], outro: true })
  }

  const rows = getTimelineSegments(project)
  const segments = groups.map((group, index) => {
    const spans: Span[] = group.scenes.map(scene => rows[scene])
    if (group.outro && outro) spans.push(outro)
    const start = Math.min(...spans.map(span => span.visibleStart ?? span.start))
    return { index, ...group, start, end: Math.max(...spans.map(({ end }) => end)) }
  })
  return { segments, total, contentFrames, reason: gapIn(segments, total) }
}

function outroWindow(project: VideoProject): Span | null {
  const { timeline, brandOutro } = project
  if (timeline) return timeline.brandOutro
  if (!brandOutro || !(brandOutro.durationInFrames > 0)) return null
  const start = contentLength(project)
  return { start, visibleStart: start, end: start + brandOutro.durationInFrames }
}

function gapIn(segments: Segment[], total: number): string | null {
  let cursor = 0
  for (const { start, end } of segments) {
    if (start !== cursor || end <= start) return `时间轴在第 ${cursor} 帧处不连续，无法按段拼接`
    cursor = end
  }
  return cursor === total ? null : `分段覆盖 ${cursor} 帧，与全片 ${total} 帧不符`
}

// What a segment's key does not take over from the render model as it stands.
const DESCRIBED_BY_SEGMENT = ["scenes", "transitions", "timeline", "sceneMedia", "clipMedia", "brandOutro"]
const ONLY_HEARD = ["timelineAudioSrc", "music", "soundtrack", "voiceMuted", "beats"]
const NEVER_SHOWN = ["title", "subtitle", "sourceTitle", "sourceUrl", "external", "transitionNotices"]
const OUTSIDE_GLOBAL = new Set([...DESCRIBED_BY_SEGMENT, ...ONLY_HEARD, ...NEVER_SHOWN])

type SegmentKeyOptions = {
  jobId: string
  publicRoot: string
  brandOutroRender?: BrandOutroRender
  /** Of the whole film's render. */
  inputProps?: Record<string, unknown> & { project?: VideoProject }
  /** The encoding, which must be equal in joined segments. */
  render: object
  /** The renderer's identity. */
  identity: string
  scans?: Map<number, SceneScan>
}

export async function segmentKeys(
  project: VideoProject,
  plan: SegmentPlan,
  options: SegmentKeyOptions,
): Promise<string[]> {
  const { jobId, publicRoot, brandOutroRender = {}, identity, render } = options
  const { timeline } = project
  const scans = options.scans ?? (await sceneScans(project, publicRoot))
  const whole = inputDigest(options.inputProps ?? { project, brandOutroRender })
  const base = {
    v: SEGMENT_CACHE_VERSION,
    renderer: identity,
    render,
    global: Object.fromEntries(Object.entries(project).filter(([name]) => !OUTSIDE_GLOBAL.has(name))),
    mode: timeline ? `timeline:${timeline.policy}` : "legacy",
  }

  const payloadOf = (segment: Segment) => {
    const { scenes, outro, start: at, end } = segment
    const some = (flag: "absolute" | "animated" | "whole") => scenes.some(index => scans.get(index)?.[flag])
    return {
      ...base,
      frames: end - at,
      ...placedScenes(project, segment, scans),
      outro: outro ? { render: brandOutroRender, ...placedOutro(project, plan, at) } : null,
      absolute: timeline && some("absolute") ? { start: at, total: plan.total } : null,
      animatedFrom: some("animated") ? at : null,
      whole: some("whole") ? whole : null,
    }
  }
  return Promise.all(plan.segments.map(segment => keyOf(payloadOf(segment), publicRoot, jobId)))
}

/** Of all that the film's body can see of its render. */
export function inputDigest(inputProps: Record<string, unknown> & { project?: VideoProject }): string {
  return sha256(canonical(exportBodyProps(inputProps)))
}

/** The scenes and transitions of a segment as if the film began with it. */
function placedScenes(project: VideoProject, { scenes, start: at }: Segment, scans: Map<number, SceneScan>) {
  const first = scenes[0] ?? 0
  const rows = getTimelineSegments(project)
  // A cut draws nothing, and what follows it is no matter of this segment.
  const transitions = project.timeline?.transitions.filter(
    ({ outIndex, durationInFrames }) => durationInFrames > 0 && scenes.includes(outIndex),
  )
  return {
    scenes: scenes.map(index => {
      const { audioSrc: _heard, ...scene } = project.scenes[index]
      return {
        scene,
        external: scans.get(index)?.external ?? null,
        row: placedRow(rows[index], at, first),
        media: mediaOf(project, project.scenes[index]),
        clip: own(project.clipMedia, scene.id) ?? null,
      }
    }),
    transitions: transitions?.map(transition => placedTransition(transition, at, first)) ?? [],
  }
}

function placedRow(row: TimelineSegment, at: number, first: number) {
  const placedWindow = (window: TimelineSegment["overlapIn"]) =>
    window && window.end > window.start ? { start: window.start - at, end: window.end - at } : null
  return {
    ...row,
    index: row.index - first,
    start: row.start - at,
    end: row.end - at,
    visibleStart: row.visibleStart - at,
    exclusiveStart: row.exclusiveStart - at,
    exclusiveEnd: row.exclusiveEnd - at,
    overlapIn: placedWindow(row.overlapIn),
    overlapOut: placedWindow(row.overlapOut),
  }
}

function placedTransition({ index: _inFilm, ...transition }: ResolvedTransition, at: number, first: number) {
  const { start, end, outIndex, inIndex } = transition
  return {
    ...transition,
    start: start - at,
    end: end - at,
    outIndex: outIndex - first,
    inIndex: inIndex === null ? null : inIndex - first,
  }
}

function placedOutro({ brandOutro, timeline }: VideoProject, { contentFrames }: SegmentPlan, at: number) {
  const spec = brandOutro ?? null
  const window = timeline?.brandOutro
  if (!window) return { spec, at: { start: contentFrames - at } }
  const { variant, version, durationInFrames, start, end, visibleStart } = window
  const place = { start: start - at, end: end - at, visibleStart: visibleStart - at }
  return { spec, at: { variant, version, durationInFrames, ...place } }
}

/** By the scene's id, a slot of it, or the media of its diagram's nodes. */
function mediaOf({ sceneMedia = {} }: VideoProject, { id, diagram }: TimedScene) {
  const nodes = new Set(diagram?.nodes.map(({ media }) => media))
  return Object.fromEntries(
    Object.entries(sceneMedia).filter(([key]) => key === id || key.startsWith(`${id}#`) || nodes.has(key)),
  )
}

const own = <Value>(record: Record<string, Value> | undefined, key: string): Value | undefined =>
  record && Object.hasOwn(record, key) ? record[key] : undefined

/** The film as it is heard without its scene code: nothing of it runs, and no picture is loaded. */
export function audioProjection(project: VideoProject): VideoProject {
  const copy = structuredClone(project)
  for (const { code } of copy.scenes) {
    if (code) code.blocked = { code: "CODE_SCENE_MISSING", message: "纯音频渲染" }
  }
  if (copy.brandOutro) copy.brandOutro.variant = "made-with"
  if (copy.timeline?.brandOutro) copy.timeline.brandOutro.variant = "made-with"
  return { ...copy, sceneMedia: {}, clipMedia: {} }
}
