// Places every scene, transition window and the outro on the film. Every reader of scene positions asks this module, so
// that rendering, sound, captions and checks agree frame for frame.

import { isRecord } from "../values.ts"
import type { TimedScene, VideoProject } from "./project.ts"
import {
  BRAND_OUTRO_ID,
  clone,
  hasOutro,
  type NormalizedTransition,
  normalizeTransitionDeclarations,
  scenesOf,
  TransitionError,
  validateUniqueSceneIds,
} from "./transition-declarations.ts"
import type {
  CompiledTimeline,
  OutroWindow,
  ResolvedTransition,
  TimelineSegment,
  TimelineWarning,
  TransitionOverlap,
} from "./transitions.ts"

export {
  normalizeTransitionDeclarations,
  SCENE_ELEMENTS,
  TRANSITION_KINDS,
  TransitionError,
} from "./transition-declarations.ts"

/**
 * Settings of the caller. A declaration's own overlap goes before the policy given here.
 */
type CompileTransitionsOptions = {
  /** For declarations that name no overlap of their own. */
  policy?: TransitionOverlap
  /**
   * "error" turns captions inside a window from warnings into a refusal of the whole film.
   */
  profile?: { captionOverlap?: "warning" | "error" }
}

export type CompileTransitionsResult = CompiledTimeline & {
  /**
   * The lengths as if no transition were declared, to measure the change against.
   */
  originalContentDurationInFrames: number
  originalTotalDurationInFrames: number
  /** How much the transitions change the length of the film. */
  deltaFrames: number
  /**
   * Frames shared by two pictures, under either policy. Three scenes with windows of 15 and 30
   * give 45, while `deltaFrames` is −45 under "trim" and 0 under "anchor".
   */
  sumOverlapFrames: number
  /**
   * The project given, when nothing is declared; otherwise a copy that carries its timeline.
   */
  project: VideoProject
}

export type TransitionNotice = { sceneId: string; code: "FINAL_TRANSITION_DROPPED"; message: string }
type AbsoluteCaption = { sceneId: string; text: string; start: number; end: number }

/**
 * A code scene takes part in handoffs by naming exactly this in its props.
 */
const PARTICLE_PROTOCOL = "semantic-glyph-v1"
const PARTICLE_GLYPHS = ["wallet", "key", "coins", "lock", "shield", "globe", "rocket"]
/**
 * How long the outgoing scene must run before the window begins.
 */
const PARTICLE_SETTLE_SECONDS = 1.25

/** Compiles the declared transitions of a timed project; a project without any comes back untouched. */
export function compileTransitions(
  project: VideoProject,
  transitions?: unknown,
  options: CompileTransitionsOptions = {},
): CompileTransitionsResult {
  validateUniqueSceneIds(project, scenesOf(project))
  // Has to pass before any placing: the sums and windows below count on positive whole frames.
  checkTimedProject(project)
  const { fps, scenes } = project
  // A project without declarations has to give null or undefined here, not an empty list, because
  // the next line reads the first entry.
  const declarations = normalizeTransitionDeclarations(project, transitions, options)
  // One policy places the whole film: the first declaration's overlap, else the caller's, else
  // "anchor".
  const policy = declarations?.[0].overlap ?? options.policy ?? "anchor"

  const originalContent = scenes.reduce((sum, scene) => sum + scene.durationInFrames, 0)
  const outroLength = project.brandOutro?.durationInFrames ?? 0
  const originalTotal = originalContent + outroLength
  // Each length is a safe integer by now, but their sum may not be, and past that limit single
  // frames get lost in rounding.
  if (!Number.isSafeInteger(originalContent) || !Number.isSafeInteger(originalTotal)) {
    throw new TransitionError("TIMELINE_OVERFLOW", "TIMELINE_OVERFLOW")
  }

  // One list for the whole run: resolve adds the reasons for handoff fallbacks, and the caption
  // warnings follow once the windows are known.
  const warnings: TimelineWarning[] = []
  const resolved = (declarations ?? []).map((declaration, n) => resolve(declaration, n, project, warnings))
  // Scenes can be placed only after resolving, which turns seconds into frames.
  const segments = declarations ? placeScenes(scenes, resolved, policy) : backToBack(scenes)
  // A film without scenes has no last segment and a content of 0 frames.
  const content = segments.at(-1)?.end ?? 0
  const brandOutro = placeOutro(project, resolved, policy, content, originalContent)
  const total = brandOutro?.end ?? content
  // The windows get their film frames only now, from the segment that each one leaves. placeScenes
  // gives every scene with an outgoing transition an `overlapOut`, which the assertion relies on.
  // This has to come before the crossing check, which reads `start` and `end`.
  for (const transition of resolved) {
    const { start, end } = segments[transition.outIndex].overlapOut!
    Object.assign(transition, { start, end })
  }
  refuseCrossingWindows(resolved)
  warnings.push(...captionWarnings(scenes, resolved))
  // Other warnings, such as a handoff that fell back, never stop the film.
  if (options.profile?.captionOverlap === "error" && warnings.some(({ code }) => code === "CAPTION_IN_OVERLAP")) {
    throw new TransitionError("CAPTION_IN_OVERLAP", "CAPTION_IN_TRANSITION", {}, { warnings })
  }

  const timeline: CompiledTimeline = {
    policy,
    fps,
    segments,
    transitions: resolved,
    brandOutro,
    totalDurationInFrames: total,
    contentDurationInFrames: content,
    warnings,
  }
  return {
    ...timeline,
    originalContentDurationInFrames: originalContent,
    originalTotalDurationInFrames: originalTotal,
    deltaFrames: total - originalTotal,
    sumOverlapFrames: resolved.reduce((sum, { durationInFrames }) => sum + durationInFrames, 0),
    project: declarations ? compiledProject(project, declarations, timeline) : project,
  }
}

/**
 * Builds the project that is passed on: copies of the declarations and the timeline, and scenes
 * without their own `transitionOut`. Were that field left in, a second compile would meet the same
 * transition both in the list and on the scene. The list keeps the kind that was asked for; a
 * fallback to a crossfade shows only in the timeline.
 */
function compiledProject(
  project: VideoProject,
  declarations: NormalizedTransition[],
  timeline: CompiledTimeline,
): VideoProject {
  const { scenes, ...rest } = clone(project)
  return {
    ...rest,
    transitions: clone(declarations) as VideoProject["transitions"],
    timeline: clone(timeline),
    scenes: scenes.map(({ transitionOut: _declared, ...scene }) => scene),
  }
}

/**
 * Throws at the first value that isn't usable as frames. A missing outro is fine, but null is
 * refused like any other malformed one.
 */
function checkTimedProject({ fps, scenes, brandOutro }: VideoProject) {
  if (!Number.isInteger(fps) || fps <= 0)
    throw new TransitionError("FPS", "FIELD_NOT_POSITIVE", { field: "project.fps" })
  for (const [i, scene] of scenes.entries()) checkTimedScene(scene, i)
  if (brandOutro !== undefined && !(isRecord(brandOutro) && isLength(brandOutro.durationInFrames))) {
    throw new TransitionError("OUTRO_DURATION", "FIELD_NOT_FRAMES", { field: "project.brandOutro.durationInFrames" })
  }
}

const isLength = (frames: unknown) => Number.isSafeInteger(frames) && (frames as number) > 0

/**
 * Captions are local to their scene, with the end exclusive: in a scene of 9 frames, 0 to 9 passes
 * and 0 to 10 doesn't. Empty and reversed ranges are refused too.
 */
function checkTimedScene({ id, durationInFrames, captions }: TimedScene, i: number) {
  if (!isLength(durationInFrames)) {
    throw new TransitionError("SCENE_DURATION", "FIELD_NOT_FRAMES", { field: `project.scenes[${i}].durationInFrames` })
  }
  for (const [j, caption] of (captions ?? []).entries()) {
    const field = `project.scenes[${i}].captions[${j}]`
    // A caption that is no object gets undefined frames, so it fails the check below with its
    // place named instead of breaking the destructuring.
    const { startFrame, endFrame } = isRecord(caption) ? caption : { startFrame: undefined, endFrame: undefined }
    if (!Number.isSafeInteger(startFrame) || !Number.isSafeInteger(endFrame)) {
      throw new TransitionError("CAPTION_FRAME", "CAPTION_FRAMES_INVALID", { field })
    }
    if (startFrame! < 0 || startFrame! >= endFrame! || endFrame! > durationInFrames) {
      const detail = { sceneId: id, captionIndex: j, startFrame, endFrame, durationInFrames }
      throw new TransitionError("CAPTION_RANGE", "CAPTION_OUTSIDE_SCENE", { field }, detail)
    }
  }
}

/**
 * Turns one declaration into frames and checks that it fits on both sides. Its place on the film
 * is still open, so `start` and `end` stay 0 until the scenes are placed. A handoff that can't run
 * becomes a crossfade of the same length, with a warning that says why.
 */
function resolve(declaration: NormalizedTransition, n: number, project: VideoProject, warnings: TimelineWarning[]) {
  const { kind, duration, after, between, shared } = declaration
  const { fps, scenes, brandOutro } = project
  // A declaration names its outgoing scene by index in `after` or by id in `between`. The incoming
  // side is whatever follows that scene: the next one, or the outro after the last.
  const outIndex = after ?? scenes.findIndex(({ id }) => id === between![0])
  const outgoing = scenes[outIndex]
  const incoming: TimedScene | undefined = scenes[outIndex + 1]
  const to = incoming?.id ?? BRAND_OUTRO_ID

  // Seconds become whole frames here: 0.5 s at 30 is 15. From here on just the rounded number is
  // used for placing.
  const frames = Math.round(duration * fps)
  if (!Number.isSafeInteger(frames)) {
    throw new TransitionError("DURATION", "TRANSITION_DURATION_OVERFLOW", { field: `transitions[${n}].duration` })
  }
  // A duration too short for one frame is refused, not silently turned into a cut.
  if (frames === 0 && kind !== "cut") {
    const detail = { transitionIndex: n, duration, fps }
    throw new TransitionError("ROUNDED_ZERO_DURATION", "TRANSITION_DURATION_ROUNDED", { kind }, detail)
  }
  // The window lies in the outgoing scene's last frames, so it may fill that scene but not exceed
  // it.
  if (frames > outgoing.durationInFrames) {
    const { id, durationInFrames: room } = outgoing
    throw new TransitionError("OVERLAP_EXCEEDS_OUT", "TRANSITION_EXCEEDS_SCENE", { frames, id, room })
  }
  // Without a next scene or an outro there is no room at all, and nothing longer than 0 frames
  // passes.
  const room = (incoming ?? brandOutro)?.durationInFrames ?? 0
  if (frames > room) {
    throw new TransitionError(
      "OVERLAP_EXCEEDS_IN",
      "TRANSITION_EXCEEDS_NEXT",
      { frames, room },
      { transitionIndex: n, incoming: to },
    )
  }

  const resolved: ResolvedTransition = {
    index: n,
    kind,
    overlap: declaration.overlap,
    from: outgoing.id,
    to,
    outIndex,
    inIndex: incoming ? outIndex + 1 : null,
    duration,
    durationInFrames: frames,
    sharedElements: clone(declaration.sharedElements ?? []),
    params: clone(declaration.params ?? {}),
    easing: declaration.easing ?? "smoothstep",
    transitionVisual: clone(declaration.transitionVisual ?? null),
    start: 0,
    end: 0,
  }
  if (kind === "handoff") {
    const handoff = particleHandoff(declaration, frames, project, outgoing, incoming)
    // An object means that the handoff can run and a string is the reason why not. A declaration
    // with `shared` falls back even when the particles themselves would fit.
    if (typeof handoff === "object" && !shared) resolved.particleHandoff = handoff
    else {
      const reason = typeof handoff === "string" ? handoff : "PARTICLE_SHARED_UNSUPPORTED"
      // Length, overlap and easing stay, so a fallback moves nothing on the timeline. What belongs
      // to the handoff is emptied.
      Object.assign(resolved, { kind: "crossfade", sharedElements: [], params: {} })
      warnings.push({
        code: "HANDOFF_FALLBACK_CROSSFADE",
        transitionIndex: n,
        from: outgoing.id,
        to,
        requestedKind: "handoff",
        resolvedKind: "crossfade",
        reason,
      })
    }
  }
  if (shared) Object.assign(resolved, { nodeIds: [], nodeHandoffs: [] })
  return resolved
}

/** The glyphs between which the particles change, or the reason why the two scenes cannot hand them over. */
function particleHandoff(
  { sharedElements = [], params, transitionVisual }: NormalizedTransition,
  frames: number,
  project: VideoProject,
  outgoing: TimedScene,
  incoming: TimedScene | undefined,
): { from: string; to: string } | string {
  // The checks run in a fixed order and the first that fails gives the reason, so a pair with
  // several problems reports just one.
  const leaving = particleGlyph(outgoing)
  const entering = incoming && particleGlyph(incoming)
  if (!leaving || !entering) return "PARTICLE_PROTOCOL_REQUIRED"
  if (hasPicture(project, outgoing) || hasPicture(project, incoming)) return "PARTICLE_MEDIA_PRESENT"

  // A scene that takes part without naming a glyph counts as "wallet".
  const from = leaving.glyph || "wallet"
  const to = entering.glyph || "wallet"
  if (!isParticleGlyph(from) || !isParticleGlyph(to)) return "PARTICLE_TOPOLOGY_UNSUPPORTED"

  const [element, ...others] = sharedElements
  // Exactly one shared element is allowed, from particles to particles.
  const carriesParticles = element?.from === "particles" && element.to === "particles" && !others.length
  const morph = element?.morph as { from: string; to: string } | undefined
  // A morph may be left out, but a given one has to name the same two glyphs as the scenes.
  const morphs = !morph || (morph.from === from && morph.to === to)
  const light = params?.lightPhase as { from: boolean; to: boolean } | undefined
  if (!carriesParticles || !morphs || transitionVisual || light?.from || light?.to) return "PARTICLE_SHARED_UNSUPPORTED"

  // The frames before the window must cover the settling time, rounded up. At 30 frames per second
  // that is 37.5, so 38: a scene of 50 with a window of 12 just passes, and one of 49 doesn't.
  const settled = outgoing.durationInFrames - frames >= Math.ceil(PARTICLE_SETTLE_SECONDS * project.fps)
  // A single frame leaves no step between the two shapes, so a handoff needs at least two.
  return frames >= 2 && settled ? { from, to } : "PARTICLE_NOT_SETTLED"
}

const isParticleGlyph = (glyph: unknown): glyph is string => PARTICLE_GLYPHS.includes(glyph as string)

// Opting in is explicit: nothing about a module's name or file makes a scene take part.
function particleGlyph({ component, visual }: TimedScene): { glyph: unknown } | undefined {
  // These built-in components take part only with a visual. Without one the result is falsy and
  // the handoff is refused, whereas a code scene that opts in may leave its visual out.
  if (component?.id === "motion.symbol" || component?.id === "media.fullScene") return visual && { glyph: visual }
  if (component?.id !== "scene.code") return undefined
  const props: unknown = component.params?.props
  return isRecord(props) && props.particleHandoff === PARTICLE_PROTOCOL ? { glyph: props.visual } : undefined
}

/**
 * A scene's picture can be recorded in four places: in the project's media under the scene's id or
 * that id with `#scene`, in the code's assets, or as an asset in the slot "scene". One of them is
 * enough to rule out a handoff.
 */
function hasPicture({ sceneMedia = {} }: VideoProject, { id, code, assets }: TimedScene): boolean {
  return (
    Boolean(own(sceneMedia, id) || own(sceneMedia, `${id}#scene`) || own(code?.assets ?? {}, "scene")) ||
    Boolean(assets?.some(({ slot }) => slot === "scene"))
  )
}

/**
 * Looks at own keys only, so a scene whose id equals an inherited name such as "constructor"
 * doesn't seem to have media.
 */
const own = (record: Record<string, unknown>, key: string) => Object.hasOwn(record, key) && record[key]

/**
 * Without transitions each scene starts where the one before it ends, and its visible and
 * exclusive frames are the whole scene.
 */
function backToBack(scenes: readonly TimedScene[]): TimelineSegment[] {
  let start = 0
  return scenes.map(({ id, durationInFrames }, index) => {
    const end = start + durationInFrames
    const segment: TimelineSegment = {
      index,
      sceneId: id,
      start,
      end,
      durationInFrames,
      visibleStart: start,
      overlapIn: null,
      overlapOut: null,
      exclusiveStart: start,
      exclusiveEnd: end,
    }
    start = end
    return segment
  })
}

// Under "anchor" every scene keeps its start and its picture is previewed before it; under "trim" it starts early.
function placeScenes(
  scenes: readonly TimedScene[],
  transitions: readonly ResolvedTransition[],
  policy: TransitionOverlap,
): TimelineSegment[] {
  // Keyed by the outgoing scene, so one lookup finds the window at a scene's end, and a lookup of
  // the scene before finds the one at its start.
  const leaving = new Map(transitions.map(transition => [transition.outIndex, transition]))
  let previousEnd = 0
  return scenes.map(({ id, durationInFrames }, index) => {
    const into = leaving.get(index - 1)
    const out = leaving.get(index)
    const framesIn = into?.durationInFrames ?? 0
    const framesOut = out?.durationInFrames ?? 0
    // The picture appears `framesIn` early under both policies. After a scene that ends at 90 with
    // a window of 15, it shows from 75. "trim" moves the scene's own start to 75 too, while
    // "anchor" leaves it at 90.
    const visibleStart = previousEnd - framesIn
    const start = policy === "trim" ? visibleStart : previousEnd
    const end = start + durationInFrames
    const segment: TimelineSegment = {
      index,
      sceneId: id,
      start,
      end,
      durationInFrames,
      visibleStart,
      overlapIn: into ? { transitionIndex: into.index, start: visibleStart, end: previousEnd } : null,
      overlapOut: out ? { transitionIndex: out.index, start: end - framesOut, end } : null,
      exclusiveStart: previousEnd,
      exclusiveEnd: end - framesOut,
    }
    // Carries the moved end on, so under "trim" every later scene comes forward by the sum of the
    // windows before it.
    previousEnd = end
    return segment
  })
}

function placeOutro(
  { scenes, brandOutro }: VideoProject,
  transitions: readonly ResolvedTransition[],
  policy: TransitionOverlap,
  content: number,
  originalStart: number,
): OutroWindow | null {
  if (!brandOutro) return null
  // A transition out of the last scene can only lead into the outro.
  const into = transitions.find(({ outIndex }) => outIndex === scenes.length - 1)
  const visibleStart = content - (into?.durationInFrames ?? 0)
  const start = policy === "trim" ? visibleStart : content
  // `originalStart` ignores transitions altogether, so under "trim" it may lie after `start`.
  return { ...clone(brandOutro), start, visibleStart, originalStart, end: start + brandOutro.durationInFrames }
}

/**
 * Refuses a film in which two windows would need three pictures at once. The windows must already
 * have their film frames.
 */
function refuseCrossingWindows(transitions: readonly ResolvedTransition[]) {
  // Windows without frames are left out: a cut at the very frame where a longer window begins
  // would otherwise sort behind it and look like a crossing.
  const windows = transitions
    .filter(({ durationInFrames }) => durationInFrames > 0)
    .map(({ index, start, end }) => ({ index, start, end }))
    .sort((a, b) => a.start - b.start || a.index - b.index)
  for (const [i, second] of windows.entries()) {
    const first = windows[i - 1]
    // Neighbours are enough, since the windows are sorted by start. Touching is allowed: 75 to 90
    // may be followed by one from 90, but not by one from 85.
    if (first && second.start < first.end) {
      throw new TransitionError("OVERLAP_WINDOWS_OVERLAP", "TRANSITIONS_CROSS", {}, { first, second })
    }
  }
}

function captionWarnings(scenes: readonly TimedScene[], transitions: readonly ResolvedTransition[]) {
  const warnings: TimelineWarning[] = []
  for (const { durationInFrames: frames, outIndex, inIndex, overlap } of transitions) {
    if (frames === 0) continue
    const outgoing = scenes[outIndex]
    // Scene-local: a window of 15 frames in a scene of 90 begins at its frame 75.
    const overlapLocalStart = outgoing.durationInFrames - frames
    for (const { text, endFrame } of outgoing.captions ?? []) {
      // The end is exclusive, so a caption that ends exactly where the window begins is clear of
      // it.
      if (endFrame <= overlapLocalStart) continue
      const place = { scene: outgoing.id, caption: text, captionEnd: endFrame, overlapLocalStart }
      warnings.push({ code: "CAPTION_IN_OVERLAP", side: "outgoing", ...place })
    }
    // Under "anchor" the incoming scene's own time begins only after the window.
    if (overlap === "anchor" || inIndex === null) continue
    const incoming = scenes[inIndex]
    for (const { text, startFrame } of incoming.captions ?? []) {
      // The window covers the incoming scene's frames 0 up to `frames`, so a caption that starts
      // at `frames` is already past it.
      if (startFrame >= frames) continue
      const place = { scene: incoming.id, caption: text, captionStart: startFrame, overlapLocalEnd: frames }
      warnings.push({ code: "CAPTION_IN_OVERLAP", side: "incoming", ...place })
    }
  }
  return warnings
}

/** One segment per scene: the compiled ones, or the scenes back to back when there are none that still fit. */
export function getTimelineSegments(project: Pick<VideoProject, "scenes" | "timeline">): TimelineSegment[] {
  // The number of scenes decides whether stored segments still fit. Ids and lengths aren't
  // compared, so whoever changes a scene's length has to compile again.
  const segments = project.timeline?.segments
  return segments?.length === project.scenes.length ? segments : backToBack(project.scenes)
}

type SegmentTable = readonly { start: number }[]
type Compiled =
  | SegmentTable
  | { segments?: SegmentTable; timeline?: { segments?: SegmentTable }; project?: Pick<VideoProject, "timeline"> }

/** Every caption at its film frames, in scene order. */
export function absoluteCaptions(
  project: Pick<VideoProject, "scenes" | "timeline">,
  compiled?: Compiled | null,
): AbsoluteCaption[] {
  // A timeline handed over by the caller goes before the one stored in the project.
  const table = segmentsOf(compiled) ?? getTimelineSegments(project)
  return project.scenes.flatMap(({ id, captions }, index) => {
    const base = table[index]?.start ?? 0
    return (captions ?? []).map(({ text, startFrame, endFrame }) => ({
      sceneId: id,
      text,
      start: base + startFrame,
      end: base + endFrame,
    }))
  })
}

/**
 * Finds the segments in whichever shape was passed: a bare list, a compile result, or something
 * that wraps a timeline or a compiled project. The outermost segments win.
 */
function segmentsOf(compiled?: Compiled | null): SegmentTable | undefined {
  if (!compiled) return undefined
  if (Array.isArray(compiled)) return compiled
  const { segments, timeline, project } = compiled as Exclude<Compiled, SegmentTable>
  return segments ?? timeline?.segments ?? project?.timeline?.segments
}

/**
 * Compiles a work's project for its readers. A transition into an outro that was switched off since is dropped with a
 * notice; a project that declares none is not even checked.
 */
export function compileProjectTransitions(
  project: VideoProject,
  options?: CompileTransitionsOptions,
): VideoProject & { transitionNotices?: TransitionNotice[] } {
  // Comes first because a transition into a missing outro finds no room and would make the
  // compiler throw.
  const { project: usable, notices } = dropOrphanFinalTransition(project)
  // An empty `transitions` list also counts as declaring, so such a project is checked although it
  // comes back untouched.
  const declares = usable.transitions || usable.scenes?.some(({ transitionOut }) => transitionOut)
  const compiled = declares ? compileTransitions(usable, undefined, options).project : usable
  return notices.length ? { ...compiled, transitionNotices: notices } : compiled
}

/**
 * Removes what leads from the last scene into an outro that isn't there, both on the scene and in
 * the list. The given project is never changed: edits go into a shallow copy. With nothing to
 * remove, the same object comes back without a notice.
 */
export function dropOrphanFinalTransition(project: VideoProject): {
  project: VideoProject
  notices: TransitionNotice[]
} {
  const last = project.scenes?.at(-1)
  if (!last || hasOutro(project)) return { project, notices: [] }
  const result = { ...project }
  if (last.transitionOut) {
    const { transitionOut: _dropped, ...ending } = last
    result.scenes = [...project.scenes.slice(0, -1), ending]
  }
  if (Array.isArray(project.transitions)) {
    const kept = project.transitions.filter(entry => !leadsIntoOutro(entry, project.scenes.length - 1))
    // The filtered list is taken over only if it lost an entry; otherwise the old reference stays,
    // which the comparison below depends on.
    if (kept.length < project.transitions.length) result.transitions = kept
  }
  // Compares by reference: unchanged fields are still the project's own. One notice covers both
  // places, even if each held a transition.
  if (result.scenes === project.scenes && result.transitions === project.transitions) return { project, notices: [] }
  const message = `片尾已关闭，最后一幕 ${last.id} 的转场改为直接结束`
  return { project: result, notices: [{ sceneId: last.id, code: "FINAL_TRANSITION_DROPPED", message }] }
}

/**
 * `between` decides when it is a list, and `after` counts only without it. Entries are still
 * unchecked here, so anything that is no object is left for the compiler to judge.
 */
function leadsIntoOutro(entry: unknown, lastIndex: number): boolean {
  if (!isRecord(entry)) return false
  return Array.isArray(entry.between) ? entry.between[1] === BRAND_OUTRO_ID : entry.after === lastIndex
}
