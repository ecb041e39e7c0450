/**
 * The frame that stands for a scene: in the stills of an export, and while the film waits to be played. A little after its
 * middle, a scene has usually shown what it has to show. Ends are exclusive; from `covered` on the next scene comes in
 * over it.
 */
export const stillFrame = (first: number, end: number, covered = end) =>
  Math.max(first, Math.min(first + Math.round((end - first) * 0.55), covered - 1))
