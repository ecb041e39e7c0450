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

/** Contiguous parts of equal length. */
export function splitRange({ first, last }: Range, count: number): Range[] {
  const length = last - first + 1
  const start = (index: number) => first + Math.round((length * index) / count)
  return Array.from({ length: count }, (_, index) => ({ first: start(index), last: start(index + 1) - 1 }))
}
