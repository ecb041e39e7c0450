// Turns a checked storyboard into the film that is compiled, played and exported: its scenes with their lengths, its
// transitions, colours and outro.

import type { Storyboard } from "../../contracts/board/storyboard.ts"
import { sourceRanges } from "../../contracts/board/storyboard-validation.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { decodeSoundtrackFeatures } from "../music/song-analysis.ts"
import { findSoundtrack, makeSoundtrackScenes } from "../music/soundtrack.ts"
import { narrationReport } from "../narration/narration-report.ts"
import { makeTimedScenes, type NarrationReport, type TimingOptions } from "../narration/timed-scenes.ts"
import { forceExportOutroHardCut } from "../render/export/export-outro.ts"
import { applyRangeThemes, type RangeThemeWarning } from "../render/timeline/timeline-index.ts"
import { compileRegisteredTransitions, type RenderBoard, renderBoard } from "../scenes/board/registry.ts"
import { getTimelinePlan, timeScenesWithPureVisual, validateTimelineBudget } from "./timing.ts"
import { resolveBoardAssets } from "./works/board-assets.ts"

type FilmSource = {
  jobId: string
  board: Storyboard
  /** The text that the scenes quote. */
  source: string
  settings: VideoSettings & { brandOutroMadeWith?: boolean }
  forExport: boolean
  /** By scene id, the lengths that outside compositions bring with them. */
  sceneFrames?: ReadonlyMap<string, number>
  speech?: Omit<TimingOptions, "clipMedia" | "onReport">
}

/**
 * The order of the steps matters: board and media are settled first, then the lengths of the
 * scenes, from the song or the narration, then the check of the whole length, and only then
 * transitions and themes, which need the composed project.
 */
export async function makeFilmModel(
  film: FilmSource,
): Promise<{ project: VideoProject; warnings: RangeThemeWarning[]; tts: NarrationReport | null }> {
  const { jobId, source, forExport } = film
  const { board, settings: drawn } = renderBoard(film.board, film.settings)
  // What renderBoard answers wins over the settings that came with the film.
  const settings = { ...film.settings, ...drawn }
  const { sceneMedia, clipMedia } = await resolveBoardAssets(board, settings, jobId, { forExport })
  // Comes before the narration, because a song decides the lengths of the scenes by itself:
  // makeTimedScenes is then not called, and tts keeps its first value.
  const song = await timeBySong(film, board)
  // Also a film without a word says that no engine has spoken.
  let tts = settings.narration ? narrationReport({ voice: settings.voice }) : null
  // When the narration is timed, its own report takes the place of the first one.
  const onReport = (report: NarrationReport) => {
    tts = report
  }
  // The last two are set after the caller's speech options, so that these cannot replace them.
  const timing = { ...film.speech, clipMedia, onReport }
  const scenes =
    song?.scenes ??
    (await timeScenesWithPureVisual(board, settings, spoken => makeTimedScenes(spoken, settings, jobId, timing)))
  // Done before the length is checked, so that the check sees the lengths that go into the film. A
  // scene without an entry keeps its own.
  for (const scene of scenes) scene.durationInFrames = film.sceneFrames?.get(scene.id) ?? scene.durationInFrames
  // The outro is taken from the answer of this check and not straight from the settings.
  const { brandOutro } = validateTimelineBudget(getTimelinePlan(scenes, settings), settings)

  const { fps, width, height, presenter, platform, visualStyle, typographyPreset, captionStyle, voiceMuted } = settings
  const { background, accent, text, muted } = settings.theme
  // Optional fields that are empty or false are left out altogether, so a project without them has
  // no such keys.
  const composed: VideoProject = {
    title: board.title,
    subtitle: board.subtitle,
    sourceTitle: board.sourceTitle,
    sourceUrl: board.sourceUrl,
    scenes: withSourceRanges(scenes, source, settings.showSourceBadge),
    fps,
    width,
    height,
    presenter,
    sceneMedia,
    clipMedia,
    ...(platform && { platform }),
    ...(visualStyle && { visualStyle }),
    ...(typographyPreset && { typographyPreset }),
    ...(captionStyle && { captionStyle }),
    ...(voiceMuted && { voiceMuted }),
    ...(brandOutro && { brandOutro }),
    ...(song && { timelineAudioSrc: song.src, soundtrack: film.board.soundtrack }),
    theme: { background, accent, text, muted },
    music: { src: "", volume: settings.musicVolume },
  }
  const compiled = compileRegisteredTransitions(composed)
  // An export joins the outro to the film, and sound is mixed for the film as it then is.
  const project = forExport ? forceExportOutroHardCut(compiled) : compiled
  return { project, tts, warnings: applyRangeThemes(project, settings.rangeThemes).warnings }
}

/** Null for a film without a song. */
async function timeBySong({ jobId, board, settings: { fps } }: FilmSource, rendered: RenderBoard) {
  if (!board.soundtrack) return null
  const { file, src, duration } = await findSoundtrack(board.soundtrack, jobId)
  // The song's features are decoded at 30 and 60 frames a second only; at other rates the scenes
  // are made without them, from the duration.
  const isAnalysed = fps === 30 || fps === 60
  const features = isAnalysed ? await decodeSoundtrackFeatures(file, fps, duration) : undefined
  return { src, scenes: makeSoundtrackScenes(board, rendered, fps, duration, features) }
}

/**
 * A scene for which no range is found is returned as it is, without the field. The others are
 * copied, so the timed scenes stay unchanged.
 */
function withSourceRanges(scenes: TimedScene[], source: string, showSourceBadge: boolean): TimedScene[] {
  const ranges = sourceRanges({ scenes }, source)
  return scenes.map(scene => {
    const range = ranges[scene.id]
    return range ? { ...scene, sourceRange: { ...range, ...(showSourceBadge && { showSourceBadge }) } } : scene
  })
}
