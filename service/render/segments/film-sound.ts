// Where a film's sound comes from decides whether an export needs a sound track, and what must run to draw it.
import { join } from "node:path"
import { getTimelineSegments } from "../../../contracts/film/compile-transitions.ts"
import type { BrandOutroRender } from "../../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { exportBodyProps } from "../export/export-outro.ts"
import { AAC_ENCODE } from "../export/film-audio.ts"
import { mixSounds } from "../renderer/electron-renderer.ts"
import { keyOf, publicPaths } from "./cache-key.ts"
import type { SceneScan } from "./scene-scan.ts"
import { AUDIO_CACHE_VERSION, audioProjection, inputDigest, SEGMENT_CACHE_VERSION } from "./segment-plan.ts"

/** "full": pictures bring sound of their own. "stub": only the film's and its scenes' audio files are heard. */
export type SoundSource = "full" | "stub"

export function soundSource(project: VideoProject, scans: Map<number, SceneScan>): SoundSource | null {
  const { scenes, timelineAudioSrc } = project
  const isHeard = [...scans].some(([index, { audible }]) => audible && !scenes[index]?.code?.blocked)
  if (isHeard || playsOpenedVideo(project)) return "full"
  return timelineAudioSrc || scenes.some(({ audioSrc }) => audioSrc) ? "stub" : null
}

/** A film made of an opened video file plays that file's own sound as long as nothing has been mixed for it. */
function playsOpenedVideo({ scenes, timelineAudioSrc, clipMedia = {} }: VideoProject): boolean {
  if (timelineAudioSrc) return false
  return scenes.some(({ id, clip }) => {
    const media = Object.hasOwn(clipMedia, id) ? clipMedia[id] : undefined
    return media?.sourceVideo && media.hasAudio && clip?.audio !== "mute"
  })
}

type FilmInput = { project: VideoProject; brandOutroRender: BrandOutroRender }

/** The input properties of a render that only listens. */
export function soundProps(source: SoundSource, film: FilmInput): FilmInput {
  return exportBodyProps(source === "full" ? film : { project: audioProjection(film.project), brandOutroRender: {} })
}

/** Whether a film plays nothing but its mixed sound, which is known before its pictures are. */
export const isMixedAhead = (source: SoundSource, { timelineAudioSrc }: VideoProject) =>
  source === "stub" && Boolean(timelineAudioSrc)

/** What the film's page would play of its mixed sound, without the page. */
export function mixAhead(
  { timelineAudioSrc = "", fps }: VideoProject,
  options: { publicRoot: string; frames: number; output: string; binariesDirectory?: string | null },
): Promise<void> {
  const { publicRoot, frames, ...mix } = options
  const sound = { key: "", src: join(publicRoot, ...timelineAudioSrc.split("/")), kind: "audio" as const }
  const heard = (frame: number) => [{ ...sound, seconds: frame / fps, playbackRate: 1, volume: 1 }]
  return mixSounds({ ...mix, fps, frames: Array.from({ length: frames }, (_, frame) => heard(frame)) })
}

type TrackOptions = {
  source: SoundSource
  film: FilmInput
  scans: Map<number, SceneScan>
  total: number
  identity: string
  publicRoot: string
  jobId: string
}

/** The track's name in the segment cache, without its ending. */
export async function trackName(options: TrackOptions): Promise<string> {
  const { source, film, scans, total, identity, publicRoot, jobId } = options
  const { project } = film
  const { timeline, timelineAudioSrc, fps } = project
  const rows = getTimelineSegments(project)
  const isFull = source === "full"
  const payload = {
    v: SEGMENT_CACHE_VERSION,
    audio: AUDIO_CACHE_VERSION,
    renderer: identity,
    kind: "audio",
    encode: AAC_ENCODE,
    fps,
    total,
    mode: timeline ? "timeline" : "legacy",
    timelineAudioSrc: timelineAudioSrc || null,
    scenes: project.scenes.map(({ audioSrc, durationInFrames }, index) => ({
      audioSrc: audioSrc || null,
      start: rows[index].start,
      durationInFrames,
    })),
    whole: isFull ? inputDigest(film) : null,
    external: isFull ? [...scans.values()].map(({ external }) => external) : null,
    // A scene may play any file that it was given.
    media: isFull ? [...publicPaths(project)].sort() : null,
  }
  return `audio-${await keyOf(payload, publicRoot, jobId)}`
}
