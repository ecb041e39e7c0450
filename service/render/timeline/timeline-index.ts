// timeline.json: what is on screen at any second of a compiled work. All positions come from the project's segment
// table, which the renderer reads as well, so that a second found here is the frame that the film shows.
import { rm } from "node:fs/promises"
import { join, resolve } from "node:path"
import { type RangeTheme, type RangeThemeReason, resolveRangeThemes } from "../../../contracts/board/range-themes.ts"
import { sceneKind } from "../../../contracts/code/scene-kind.ts"
import { codeOf, failure } from "../../../contracts/failure.ts"
import { getTimelineSegments } from "../../../contracts/film/compile-transitions.ts"
import { contentLength, filmLength } from "../../../contracts/film/film-length.ts"
import type { BrandOutroRender } from "../../../contracts/film/outro-render.ts"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import type {
  ExternalSource,
  TimelineIndex,
  TimelineScene,
  TransitionWindow,
} from "../../../contracts/film/timeline-index.ts"
import { thousandths } from "../../../contracts/thousandths.ts"
import { fieldsOf, isFiniteNumber, isRecord, listOf } from "../../../contracts/values.ts"
import { messageOf, readJson, writeJson } from "../../base/common.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { templateFor } from "../../scenes/board/template-alias.ts"
import { sceneCodeSentences } from "../../scenes/compile/scene-projection.ts"

/**
 * Readers ignore a stored index with any other number and build a new one from the project. Raise
 * it whenever the shape or meaning of the index changes, or old files will be read as if they were
 * current.
 */
export const TIMELINE_INDEX_VERSION = 1

type TimelineIndexOptions = { brandOutroRender?: BrandOutroRender }
export type RangeThemeWarning = { sceneId: string | null; code: string; path: string; message: string; hint: string }

/** Keys that a project may hold beyond its declared ones. */
type OpenProject = VideoProject & { beats?: unknown; soundtrack?: { beats?: unknown } | null }
type ComponentParams = { module?: string; source?: string; props?: Record<string, unknown> }
/** What draws a scene, and where its code lies. */
type Drawing = Pick<TimelineScene, "module" | "external" | "sourceFile" | "sourceSha256" | "template"> & {
  /**
   * Still holds computed values such as audioFeatures; sceneEntry takes them out.
   */
  props?: Record<string, unknown> | null
}

/**
 * Joins the segment table, the transition windows and the drawing of each scene into one index.
 * Optional parts are left out when absent, so readers can test for the key alone.
 */
export function buildTimelineIndex(
  project: VideoProject,
  { brandOutroRender }: TimelineIndexOptions = {},
): TimelineIndex {
  const { fps, width, height, theme } = project
  const external = project.external as ExternalSource | undefined
  const segments = getTimelineSegments(project)
  const outro = outroWindow(project)
  // At least one frame, so that the last frame, totalFrames - 1, is never negative.
  const totalFrames = Math.max(1, filmLength(project))
  const windows = transitionWindows(project)
  // Segments belong to scenes by position; both lists must keep the same order.
  const scenes = project.scenes.map((_, index) => sceneEntry(project, index, segments[index], windows))
  // An empty render counts as none. The copy keeps later changes to the index's render object away
  // from the caller's.
  const render = brandOutroRender && Object.keys(brandOutroRender).length > 0 && { render: { ...brandOutroRender } }
  const index: TimelineIndex = {
    version: TIMELINE_INDEX_VERSION,
    fps,
    width,
    height,
    totalFrames,
    totalSeconds: thousandths(totalFrames / fps),
    scenes,
    ...(external && { external }),
    ...(theme && { theme }),
    ...(outro && { outro: { ...span(outro.start, outro.end, fps), variant: outro.variant, ...render } }),
  }
  return withEditorBeats(index, project)
}

/**
 * Frames are exact and the seconds are derived from them and rounded: frame 78 at 30 fps is 2.6 s.
 * Use the frames for comparisons.
 */
const span = (startFrame: number, endFrame: number, fps: number) => ({
  startFrame,
  endFrame,
  start: thousandths(startFrame / fps),
  end: thousandths(endFrame / fps),
})

/**
 * A compiled timeline has the last word, even when it holds no outro. Only without a timeline is
 * the outro placed right after the content.
 */
function outroWindow(project: VideoProject) {
  const { timeline, brandOutro } = project
  if (timeline) return timeline.brandOutro
  const start = contentLength(project)
  return brandOutro && { ...brandOutro, start, end: start + brandOutro.durationInFrames }
}

/** A cut takes no time and has no window. */
function transitionWindows({ timeline, fps }: VideoProject): TransitionWindow[] {
  const lasting = (timeline?.transitions ?? []).filter(({ durationInFrames }) => durationInFrames > 0)
  // outIndex and inIndex are positions in project.scenes. A null inIndex marks the way into the
  // outro, which readers must check before using toIndex for a lookup.
  return lasting.map(({ kind, start, end, from, to, outIndex, inIndex }) => ({
    kind,
    ...span(start, end, fps),
    from,
    to: inIndex === null ? "outro" : to,
    fromIndex: outIndex,
    toIndex: inIndex,
  }))
}

function sceneEntry(
  project: VideoProject,
  index: number,
  segment: { start: number; end: number },
  windows: TransitionWindow[],
): TimelineScene {
  const { fps } = project
  const scene = project.scenes[index]
  // The window into the outro has a null toIndex and so never matches a scene here.
  const transitionIn = windows.find(({ toIndex }) => toIndex === index)
  const transitionOut = windows.find(({ fromIndex }) => fromIndex === index)
  const { module, external, sourceFile, sourceSha256, template, props } = drawingOf(project, index)
  // audioFeatures is computed during the compile and not something to edit, so the index leaves it
  // out.
  const { audioFeatures: _computed, ...authored } = props ?? {}
  // Adds the unrounded start of the scene and rounds once at the end, so that two rounding errors
  // cannot add up.
  const inFilm = (seconds: number) => thousandths(segment.start / fps + seconds)
  // Copies just these three fields, which keeps extra ones on a word, such as its index, out of
  // the file.
  const times = <T extends { text: string; start: number; end: number }>({ text, start, end }: T) => ({
    text,
    start: inFilm(start),
    end: inFilm(end),
  })
  // Sentences stored with the scene's code are preferred, even an empty list; only when there is
  // none are they worked out from the scene. Their times and the caption frames count from the
  // start of the scene and are moved to the start of the film here.
  return {
    index,
    id: scene.id,
    title: scene.title,
    ...span(segment.start, segment.end, fps),
    ...(transitionIn && { transitionIn }),
    ...(transitionOut && { transitionOut }),
    component: scene.component?.id ?? "auto",
    ...(module && { module }),
    ...(external && { external }),
    ...(sourceFile && { sourceFile }),
    ...(sourceSha256 && { sourceSha256 }),
    ...(template && { template }),
    ...(Object.keys(authored).length > 0 && { props: authored }),
    sentences: (scene.code?.sentences ?? sceneCodeSentences(scene, fps)).map(sentence => ({
      id: sentence.id,
      ...times(sentence),
      ...(sentence.words?.length && { words: sentence.words.map(times) }),
    })),
    captions: (scene.captions ?? []).map(({ text, startFrame, endFrame }) => ({
      text,
      startFrame: segment.start + startFrame,
      endFrame: segment.start + endFrame,
    })),
  }
}

/**
 * The order of the cases matters: external scenes and clips are settled before scene.code, and
 * what remains is drawn by a bundled template. A scene for which no template is found gets an
 * empty drawing.
 */
function drawingOf(project: VideoProject, index: number): Drawing {
  const scene: TimedScene = project.scenes[index]
  const { module, source, props } = (scene.component?.params ?? {}) as ComponentParams
  if (scene.component?.id === "external.remotion") {
    const external = scene.external as ExternalSource | undefined
    // Without an entry, package.json stands for the source project. Resolved against sourceDir,
    // not against the job folder as scenes/ paths are.
    const sourceFile = external && resolve(external.sourceDir, external.entry || "package.json")
    return { module: `external:${source ?? ""}`, external, sourceFile, props }
  }
  if (sceneKind(project, scene) === "clip") return { props: scene.clip }
  if (scene.component?.id === "scene.code") {
    // Without a module no path can be formed, so only the props are given.
    if (!module) return { props }
    return { module, sourceFile: `scenes/${module}.tsx`, sourceSha256: scene.code?.sourceSha256, props }
  }
  // A module recorded by the compile wins over working out the template again.
  const alias = scene.code?.module
    ? { module: scene.code.module, props: scene.code.params }
    : templateFor(project, index)
  return alias ? { ...alias, template: `templates/scenes/${alias.module}.tsx` } : {}
}

/** Beats only help the editor to snap. Those of the analysis win over the project's, and these over the scenes' own. */
function withEditorBeats(index: TimelineIndex, project: OpenProject | null, analysis?: unknown): TimelineIndex {
  // Taken from the frames rather than totalSeconds, whose rounding could cut off a beat at the
  // very end.
  const limit = index.totalFrames / index.fps
  const sources = [analysis, project?.beats, project?.soundtrack?.beats, index.beats]
  // Each source is cleaned before it is judged, so a list with nothing usable gives way to the
  // next one. Sources are never mixed. loadTimelineIndex calls this again on a finished index,
  // where index.beats is what the build found.
  const found = sources.map(source => normalBeats(source, limit)).find(({ length }) => length)
  // Beats gathered from overlapping scenes may repeat or be out of order, hence the second pass.
  const beats = normalBeats(found ?? index.scenes.flatMap(sceneBeats), limit)
  return { ...index, ...(beats.length > 0 && { beats }) }
}

/**
 * A scene's beats count from its own start and are cut to its length before they are moved: beat 1
 * of a scene starting at 3 s becomes 4.
 */
function sceneBeats({ start, end, props }: TimelineScene): number[] {
  return normalBeats(props?.beats, Math.max(0, end - start)).map(beat => start + beat)
}

/**
 * Accepts a bare list or a record with beats or beatTimes, holding numbers or records with a time.
 * The result is sorted, free of duplicates and within 0 to limit, both ends included; anything
 * else yields an empty list.
 */
function normalBeats(source: unknown, limit: number): number[] {
  const { beats, beatTimes } = fieldsOf(source)
  const seconds = listOf([source, beats, beatTimes].find(Array.isArray)).map(item =>
    isRecord(item) ? (item.time ?? item.seconds ?? item.t) : item,
  )
  const inside = seconds.filter(isFiniteNumber).filter(beat => beat >= 0 && beat <= limit)
  // The default sort would compare as text and put 10 before 9.
  return [...new Set(inside)].sort((a, b) => a - b)
}

/** Never fails: without the file, readers build the index from the project. */
export async function writeTimelineIndex(
  folder: string,
  project: VideoProject,
  options: TimelineIndexOptions = {},
): Promise<void> {
  const file = join(folder, "timeline.json")
  try {
    // Building sits inside the try as well, so a project that cannot be indexed is handled like a
    // failed write.
    await writeJson(file, buildTimelineIndex(project, options))
  } catch (error) {
    // The index of an earlier compile would point to the wrong scenes.
    await rm(file, { recursive: true, force: true }).catch(() => {})
    console.warn(`时间索引未写入：${messageOf(error)}`)
  }
}

/**
 * Prefers the stored index and otherwise builds one from the known project or project.json. An
 * index built here is not written back and has no outro render, since that is only handed over
 * when writing.
 */
export async function loadTimelineIndex(folder: string, known?: VideoProject | null): Promise<TimelineIndex> {
  // A missing file and one that cannot be parsed both become null, so a damaged timeline.json
  // leads to a rebuild and not to an error.
  const optional = (name: string) => readJson(join(folder, name)).catch(() => null)
  const [stored, analysis] = await Promise.all([optional("timeline.json"), optional("beat-analysis.json")])
  if (stored?.version === TIMELINE_INDEX_VERSION) {
    // Here the project only supplies beats, so it may be missing. Scenes come from the stored
    // index even when a known project is given.
    return withEditorBeats(stored, known ?? (await optional("project.json")), analysis)
  }
  const project = known ?? (await readCompiledProject(folder))
  return withEditorBeats(buildTimelineIndex(project), project, analysis)
}

async function readCompiledProject(folder: string): Promise<VideoProject> {
  try {
    return await readJson(join(folder, "project.json"))
  } catch (error) {
    // Only a missing file means that the work was not compiled. Broken JSON or a refused read
    // passes through unchanged, so that it is not mistaken for that.
    if (codeOf(error) !== "ENOENT") throw error
    throw failure("PROJECT_NOT_COMPILED", { code: "PROJECT_MISSING", status: 404 })
  }
}

/** The index for the workbench, without the outro's brand pictures. */
export async function jobTimeline(jobId: string): Promise<{ jobId: string } & TimelineIndex> {
  const { outro, ...index } = await loadTimelineIndex(await workspacePath(`jobs/${jobId}`))
  if (!outro) return { jobId, ...index }
  // Takes the render out of the answer only; the stored file keeps it.
  const { render: _private, ...shown } = outro
  return { jobId, ...index, outro: shown }
}

/**
 * Reasons without an entry here fall back to a general text in orphanWarning.
 */
const ORPHAN_REASONS: Partial<Record<RangeThemeReason, string>> = {
  "scene-missing": "找不到原来的幕",
  "sentence-missing": "锚定的那句旁白改过了",
  empty: "起点不在终点之前",
}

/** Writes the colours of stretches into the project that is being compiled. A range without its place is left out. */
export function applyRangeThemes(
  project: VideoProject,
  rangeThemes: unknown,
): { applied: number; warnings: RangeThemeWarning[] } {
  // Old colours go first, before the early return, so that clearing the list in the settings also
  // clears them from the project.
  for (const scene of project.scenes) delete scene.themeRanges
  if (!Array.isArray(rangeThemes) || !rangeThemes.length) return { applied: 0, warnings: [] }

  // Ranges name scenes and sentences, so they are resolved against a fresh index of this very
  // project, not a stored one of an earlier compile.
  const { scenes, entries } = resolveRangeThemes(rangeThemes, buildTimelineIndex(project))
  for (const scene of project.scenes) {
    if (Object.hasOwn(scenes, scene.id)) scene.themeRanges = scenes[scene.id]
  }
  // Entries are matched with the given ranges by position, which takes one entry for each range in
  // the same order. That position also ends up in the warning's path.
  const warnings = entries.flatMap((entry, position) =>
    entry.ok ? [] : orphanWarning(rangeThemes[position], position, entry.reason),
  )
  return { applied: entries.length - warnings.length, warnings }
}

/**
 * The list comes in unchecked, so a range may be null or lack its start; the warning then has a
 * null sceneId. The quote, if there is one, lets the user recognise the sentence that has changed.
 */
function orphanWarning(range: RangeTheme | null, position: number, reason: RangeThemeReason): RangeThemeWarning {
  const place = range?.quote ? `（原来在“${range.quote}”）` : ""
  return {
    sceneId: range?.start?.sceneId ?? null,
    code: "RANGE_THEME_ORPHANED",
    path: `settings.rangeThemes[${position}]`,
    message: `一段区间配色${ORPHAN_REASONS[reason] ?? "找不到位置"}${place}，这次没有套用`,
    hint: "在检查器“这段的配色”里清除它，或选中新位置重新设置；agent 可改 settings.rangeThemes 的句 id（见 timeline.json）。",
  }
}
