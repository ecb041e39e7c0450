// Everything that is heard in the scenes, at its place on one track as long as the film.
import { resolve } from "node:path"
import { getTimelineSegments } from "../../contracts/film/compile-transitions.ts"
import { filmLength } from "../../contracts/film/film-length.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import { run } from "../base/common.ts"
import { cachedAudio } from "./audio-cache.ts"

/**
 * ENCODING, the aresample filter and the anullsrc source repeat this rate as a literal 48000. All
 * of them must change together, or the sample positions computed here no longer fit the audio.
 */
export const SAMPLE_RATE = 48000
/** -12 dB */
const DUCKED_CLIP = 0.251188643150958
const ENCODING = ["-ar", "48000", "-ac", "1", "-c:a", "pcm_s16le"]

interface AudioSegment {
  index: number
  sceneId: string
  /** The film frame at which it begins. */
  start: number
  /**
   * Narration keeps the length of its timeline segment, while clips and slots bring a length of
   * their own.
   */
  durationInFrames: number
  /** Below the workspace's public folder. */
  src: string
  /**
   * Counted at the film's frame rate, whatever the rate of the source video is.
   */
  sourceStartFrames?: number
  gain?: number
}

/**
 * Positions are converted from frame zero and not from their neighbour, so rounding errors do not
 * add up along the film. One frame at 30 fps is 1600 samples.
 */
export const samplesOf = (frames: number, fps: number) => Math.round((frames / fps) * SAMPLE_RATE)

/** The sounds in a scene's own slot and in its named ones. One of unknown length cannot be placed. */
export function sceneAudioMedia({ sceneMedia = {} }: Pick<VideoProject, "sceneMedia">, sceneId: string) {
  const keys = [sceneId, ...Object.keys(sceneMedia).filter(key => key.startsWith(`${sceneId}#`))]
  return keys.flatMap(key => {
    // A missing duration becomes NaN and fails the finite test below, as does an entry without a
    // source.
    const { kind, src, durationSeconds = Number.NaN } = sceneMedia[key] ?? {}
    return kind === "audio" && src && Number.isFinite(durationSeconds) ? { src, durationSeconds } : []
  })
}

/** The video of a clip scene, when its sound is heard. */
export function audibleClip({ clipMedia = {} }: Pick<VideoProject, "clipMedia">, { id, clip }: TimedScene) {
  return clip && clip.audio !== "mute" && clipMedia[id]?.hasAudio === true ? clipMedia[id] : undefined
}

/** All narration, then all clips, then all slots. */
export function getAudioSegments(project: VideoProject): AudioSegment[] {
  const { fps, scenes, voiceMuted } = project
  // Segments and scenes are paired by position, so the timeline must give one segment per scene,
  // in the same order.
  const placed = getTimelineSegments(project).map(({ start, durationInFrames }, index) => ({
    scene: scenes[index],
    place: { index, sceneId: scenes[index].id, start, durationInFrames },
  }))
  // A scene without recorded speech still yields a segment here, and mixTimelineAudio drops it for
  // its empty source.
  const narration = voiceMuted ? [] : placed.map(({ scene, place }) => ({ ...place, src: scene.audioSrc }))
  const clips = placed.flatMap(({ scene, place }) => {
    const { clip, durationInFrames } = scene
    const media = audibleClip(project, scene)
    if (!clip || !media) return []
    const sourceStartFrames = Math.round((clip.startSeconds ?? 0) * fps)
    const gain = clip.audio === "duck" ? DUCKED_CLIP : 1
    // The scene's own length comes after the spread on purpose, as it replaces that of the
    // timeline segment.
    return { ...place, durationInFrames, src: media.src, sourceStartFrames, gain }
  })
  const slots = placed.flatMap(({ scene, place }) =>
    sceneAudioMedia(project, scene.id).map(({ src, durationSeconds }) => {
      // A sound stops with its scene at the latest and lasts at least one frame. At 30 fps a sound
      // of 10 s in a scene of 120 frames gets 120, and one of 0.01 s gets 1 instead of 0.
      const durationInFrames = Math.max(1, Math.min(scene.durationInFrames, Math.round(durationSeconds * fps)))
      return { ...place, durationInFrames, src, gain: 1 }
    }),
  )
  return [...narration, ...clips, ...slots]
}

export async function mixTimelineAudio(project: VideoProject, output: string, { publicRoot }: { publicRoot: string }) {
  const { fps } = project
  const segments = getAudioSegments(project).filter(({ src }) => src)
  const totalDurationInFrames = filmLength(project)
  const samples = samplesOf(totalDurationInFrames, fps)
  const inputs = segments.map(({ src }) => resolve(publicRoot, src))
  // amix needs something to mix, so a film without sound gets generated silence of the same
  // length.
  const filters = segments.length
    ? ["-filter_complex", mixGraph(segments, fps, samples), "-map", "[out]"]
    : ["-f", "lavfi", "-i", "anullsrc=r=48000:cl=mono", "-af", `atrim=end_sample=${samples}`]
  // Index and scene id do not shape the sound and stay out of the cache parameters. The source is
  // already covered by the inputs.
  const placements = segments.map(({ src: _src, sceneId: _id, index: _index, ...placement }) => placement)
  await cachedAudio({
    kind: "timeline",
    inputs,
    outputs: { audio: output },
    parameters: { fps, samples, encoding: ENCODING, filters, segments: placements },
    async produce({ audio }) {
      // The order of the inputs must be that of the segments, because mixGraph addresses them by
      // number.
      const sources = inputs.flatMap(file => ["-i", file])
      await run("ffmpeg", ["-y", "-v", "error", ...sources, ...filters, ...ENCODING, audio])
    },
  })
  return { output, totalDurationInFrames, samples, segments }
}

function mixGraph(segments: AudioSegment[], fps: number, samples: number): string {
  const chains = segments.map(({ start, durationInFrames, sourceStartFrames = 0, gain = 1 }, i) => {
    // The cut is counted in samples at 48000, which is why aresample comes before atrim in the
    // chain.
    const from = samplesOf(sourceStartFrames, fps)
    const cut = `atrim=start_sample=${from}:end_sample=${from + samplesOf(durationInFrames, fps)}`
    const delay = `adelay=${samplesOf(start, fps)}S:all=1`
    // Without asetpts the cut piece would keep its timestamps from the source, and the delay would
    // not count from zero.
    return `[${i}:a]aresample=48000,${cut},asetpts=PTS-STARTPTS,volume=${gain},${delay}[a${i}]`
  })
  const labels = segments.map((_, i) => `[a${i}]`).join("")
  // With normalize=0 amix does not turn the inputs down for their number. Padding without end and
  // then trimming gives exactly the wanted samples, whether the mix was too short or too long.
  return [...chains, `${labels}amix=inputs=${segments.length}:normalize=0,apad,atrim=end_sample=${samples}[out]`].join(
    ";",
  )
}
