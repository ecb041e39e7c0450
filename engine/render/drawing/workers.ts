import { availableParallelism, freemem } from "node:os"

/** What a page and its encoder take at 1920 x 1080, and what they take at any size. */
const BYTES_PER_PIXEL = 160
const LEAST_BYTES = 100e6
/** A page for fewer frames costs more than it saves. */
const LEAST_FRAMES = 15

export type Range = { first: number; last: number }

/** How many pages draw side by side: two cores for each keep page and encoder busy and leave the machine usable. */
export function workerCount(
  frames: number,
  { width, height }: { width: number; height: number },
  concurrency?: number | string | null,
): number {
  const cores = availableParallelism()
  if (concurrency) return Math.min(frames, asked(concurrency, cores))
  const memory = freeMemory() / 2 / (LEAST_BYTES + width * height * BYTES_PER_PIXEL)
  return Math.max(1, Math.floor(Math.min(cores / 2, memory, frames / LEAST_FRAMES)))
}

function asked(concurrency: number | string, cores: number): number {
  const share = /^(\d+(?:\.\d+)?)%$/.exec(String(concurrency))
  const count = share ? Math.max(1, Math.floor((cores * Number(share[1])) / 100)) : Number(concurrency)
  if (!Number.isInteger(count) || count < 1)
    throw new Error(`concurrency is a whole number from 1 on, not ${concurrency}`)
  return count
}

/** Memory that only holds copies of files counts as free. */
function freeMemory(): number {
  return process.availableMemory?.() ?? freemem()
}

/**
 * Shares out the frames of a film's parts. Answers, for one page, what gives it frame after frame: it stays with its part
 * as long as there is something to draw, because a scene that begins anew costs time, and then helps where most is left.
 */
export function shareFrames(parts: readonly Range[]): () => () => number | undefined {
  const open = parts.map(({ first, last }) => ({ next: first, last, pages: 0 }))
  const leftForEach = ({ next, last, pages }: (typeof open)[number]) => (last + 1 - next) / (pages + 1)
  return () => {
    let own: (typeof open)[number] | undefined
    return () => {
      if (!own || own.next > own.last) {
        if (own) own.pages--
        own = open.reduce((most, part) => (leftForEach(part) > leftForEach(most) ? part : most))
        own.pages++
      }
      return own.next > own.last ? undefined : own.next++
    }
  }
}
