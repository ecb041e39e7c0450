/** Which part of a medium an element plays, and how fast. */
export type MediaCut = {
  /** Frames of the film at normal speed that are skipped at the medium's beginning. */
  trimBefore: number
  /** Where it ends, counted like `trimBefore`; Infinity plays on to the medium's own end. */
  trimAfter: number
  playbackRate: number
  loop: boolean
}

export type MediaPlace = {
  seconds: number
  /** Counts the rounds of a loop. */
  round: number
  /** How long ago this round began, in seconds of the medium. */
  since: number
}

/**
 * Where the medium is at a frame of the element's own clock; null when its part is over. `length` is that of the whole
 * medium in seconds: a loop without an end of its own needs it.
 */
export function placeInMedium(frame: number, fps: number, cut: MediaCut, length = Infinity): MediaPlace | null {
  const start = cut.trimBefore / fps
  const part = Math.min(cut.trimAfter / fps, cut.loop ? length : Infinity) - start
  const played = (frame / fps) * cut.playbackRate
  // Times are sums of fractions; an end that misses its frame by a rounding error still belongs to it.
  if (played < part - 1e-9) return { seconds: start + played, round: 0, since: played }
  if (!cut.loop || !(part > 0)) return null
  const round = Math.floor(played / part + 1e-9)
  const since = Math.max(0, played - round * part)
  return { seconds: start + since, round, since }
}
