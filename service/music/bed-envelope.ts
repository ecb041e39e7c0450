// How loud the bed is at each second: it gives way to whatever is heard in the scenes.
import { getTimelineSegments } from "../../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { MUSIC_DUCK_DB } from "../../contracts/workbench/settings.ts"
import { audibleClip, sceneAudioMedia } from "../narration/audio.ts"
import { smoothStep } from "./signal.ts"

export type NarrationWindow = { startSeconds: number; endSeconds: number }
export type Silence = { startSeconds: number; endSeconds: number }

/**
 * Used by the envelope itself and spread into the defaults of the bed render, so a change here
 * reaches both.
 */
export const ENVELOPE_DEFAULTS = { volume: 0.18, duckDb: MUSIC_DUCK_DB, transitionSeconds: 0.2, fadeOutSeconds: 1.5 }
const GATE_SECONDS = 0.06

/** In order, and no two touch. */
export function backgroundMusicNarrationWindows(project: VideoProject): NarrationWindow[] {
  const { fps, scenes } = project
  // Segments and scenes are paired by index, so the timeline must list its segments in the order
  // of the scenes.
  const windows = getTimelineSegments(project).flatMap(({ start, durationInFrames: length }, index) => {
    const scene = scenes[index]
    const sounds = sceneAudioMedia(project, scene.id).map(({ durationSeconds }) => Math.round(durationSeconds * fps))
    if (audibleClip(project, scene)) sounds.push(length)
    // Speech without sentence times ducks the bed for the whole scene.
    const sentences = scene.sentenceCaptions?.length ? scene.sentenceCaptions : [{ startFrame: 0, endFrame: length }]
    const heard = [...(scene.audioSrc ? sentences : []), { startFrame: 0, endFrame: Math.max(0, ...sounds) }]
    // Held inside the scene: at 30 fps, frames -5 to 130 of a 120-frame scene that starts at frame
    // 60 become 2 to 6 s.
    return heard.map(({ startFrame, endFrame }) => ({
      startSeconds: (start + Math.max(0, startFrame)) / fps,
      endSeconds: (start + Math.min(length, endFrame)) / fps,
    }))
  })
  const merged: NarrationWindow[] = []
  // A scene without sound yields a window from its start to its start, which must not duck
  // anything.
  const real = windows.filter(({ startSeconds, endSeconds }) => endSeconds > startSeconds)
  for (const window of real.sort((a, b) => a.startSeconds - b.startSeconds)) {
    const last = merged.at(-1)
    // The later end is kept, because a long window may contain a shorter one that starts after it.
    if (last && window.startSeconds <= last.endSeconds) last.endSeconds = Math.max(last.endSeconds, window.endSeconds)
    else merged.push(window)
  }
  return merged
}

interface EnvelopeOptions {
  volume?: number
  duckDb?: number
  transitionSeconds?: number
  fadeOutSeconds?: number
  /** The fade begins here, instead of ending with the film. */
  outroStartSeconds?: number
  silences?: readonly Silence[]
}

/** From a film second to a linear gain; fastest when it is asked in time order. */
export function createBackgroundMusicEnvelope(
  windows: readonly NarrationWindow[],
  durationSeconds: number,
  options: EnvelopeOptions = {},
): (seconds: number) => number {
  const { volume, duckDb, transitionSeconds: ramp, fadeOutSeconds } = { ...ENVELOPE_DEFAULTS, ...options }
  const { outroStartSeconds, silences = [] } = options
  const ducked = 10 ** (duckDb / 20)
  // With the outro at 6 s and a fade of 1.5 s the bed is gone at 7.5 s, or at the film's end if
  // that comes sooner.
  const end = Math.min(durationSeconds, (outroStartSeconds ?? Number.POSITIVE_INFINITY) + fadeOutSeconds)
  // Counts the windows that have started by the last time asked. It is kept between calls, so a
  // forward pass visits each window once.
  let next = 0

  const depthAt = (t: number) => {
    if (next > 0 && windows[next - 1].startSeconds > t) next = 0
    while (next < windows.length && windows[next].startSeconds <= t) next++
    // Looking at the last started window alone is enough only because the windows are sorted and
    // disjoint.
    if (next > 0 && t <= windows[next - 1].endSeconds) return 1
    if (ramp <= 0) return 0
    const release = next > 0 ? 1 - smoothStep((t - windows[next - 1].endSeconds) / ramp) : 0
    const attack = next < windows.length ? 1 - smoothStep((windows[next].startSeconds - t) / ramp) : 0
    // In a gap shorter than two ramps both sides overlap; the deeper one wins, so the bed doesn't
    // jump up between two sentences.
    return Math.max(release, attack)
  }
  return t => {
    const fadeIn = ramp > 0 ? smoothStep(t / ramp) : 1
    const fadeOut = fadeOutSeconds > 0 ? smoothStep((end - t) / fadeOutSeconds) : Number(t <= end)
    let gate = 1
    for (const { startSeconds, endSeconds } of silences) {
      // Inside a silence both differences are zero or negative, which closes the gate; it opens
      // over the 0.06 s on either side.
      gate = Math.min(gate, smoothStep(Math.max(startSeconds - t, t - endSeconds) / GATE_SECONDS))
    }
    // Ducking scales the volume instead of replacing it: 0.5 at -9 dB gives about 0.5 * 0.355 =
    // 0.18.
    return volume * (1 - (1 - ducked) * depthAt(t)) * Math.min(fadeIn, fadeOut) * gate
  }
}
