// Moves the open work's picture, be it in the player or in the exported film.
import { report } from "../common/toast.ts"
import type { WorkSession } from "../session/session.ts"
import { exportStale } from "../session/work-record.ts"
import { exportedVideo } from "./work-header.ts"
import { launchLive } from "./work-player.ts"

export function reviewTime({ live, reviewPosition }: WorkSession): number {
  return live || exportedVideo().hidden ? reviewPosition : exportedVideo().currentTime
}

/** The timeline aims at the centre of a frame, which the player would round up to the next one. */
function forPlayer({ shownIndex }: WorkSession, seconds: number): number {
  const fps = shownIndex?.fps
  if (!fps) return seconds
  const frames = seconds * fps
  return Math.abs((frames % 1) - 0.5) < 0.05 ? Math.floor(frames) / fps : seconds
}

export function seekTo(work: WorkSession, seconds: number, options?: { standsForScene?: boolean }): void {
  if (!Number.isFinite(seconds) || work.keepingPosition) return
  const { live, job } = work
  const video = exportedVideo()
  work.reviewPosition = seconds
  if (live) live.seek(forPlayer(work, seconds), options)
  else if (video.hidden || exportStale(job))
    void launchLive(work, { startSeconds: forPlayer(work, seconds), ...options })
  else {
    video.pause()
    video.currentTime = seconds
  }
  work.selectionEditor?.reportPosition(seconds)
}

export function setPlaying({ live, keepingPosition }: WorkSession, playing: boolean): void {
  const video = exportedVideo()
  if (keepingPosition) return
  if (!playing) (live ?? video).pause()
  else if (live) live.play()
  else if (!video.hidden) video.play().catch(report)
}
