import type { SequencePlace } from "../contexts/sequence-context.ts"

export type SequenceWindow = { from: number; durationInFrames: number; trimBefore: number }

/** Where a sequence lies inside its parent, or inside the whole composition. */
export function placeSequence(window: SequenceWindow, parent: SequencePlace | null, filmLength: number): SequencePlace {
  const { from, trimBefore } = window
  const parentOrigin = parent ? parent.cumulatedFrom + parent.relativeFrom : 0
  const parentVisible = parent ? parentOrigin - parent.cumulatedNegativeFrom : 0
  const durationInFrames = Math.max(0, Math.min(window.durationInFrames, (parent?.clockEnd ?? filmLength) - from))
  const origin = parentOrigin + from - trimBefore
  return {
    cumulatedFrom: parentOrigin,
    relativeFrom: from - trimBefore,
    cumulatedNegativeFrom: Math.min(0, origin - Math.max(parentVisible, parentOrigin + from)),
    durationInFrames,
    clockEnd: durationInFrames + trimBefore,
  }
}

/** Whether the film frame lies in the sequence's window; a rounding error doesn't move its edges. */
export function isVisible(filmFrame: number, { cumulatedFrom }: SequencePlace, window: SequenceWindow): boolean {
  const start = cumulatedFrom + window.from
  return filmFrame > start - 1e-6 && filmFrame < start + window.durationInFrames - 1e-6
}
