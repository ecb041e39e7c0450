// For files that many readers ask for again and again while they hardly ever change.
import { statSync } from "node:fs"

/** Two writes can carry the same time when they follow each other this closely. */
const SETTLED_MS = 100
const MAX_KEPT = 20_000

/**
 * Reads a file again only when it changed since. A file that is missing is not asked about twice in vain: its error
 * comes from `read`. Every caller gets the same value, so nobody may change it.
 */
export function rememberFiles<T>(read: (file: string) => Promise<T>): (file: string) => Promise<T> {
  const kept = new Map<string, { stamp: string; value: T }>()
  return async file => {
    // Synchronous: for hundreds of small files that costs a tenth of as many trips through the thread pool.
    const stats = statSync(file, { bigint: true, throwIfNoEntry: false })
    if (!stats) {
      kept.delete(file)
      return read(file)
    }
    const stamp = `${stats.ino}:${stats.size}:${stats.mtimeNs}:${stats.ctimeNs}`
    const known = kept.get(file)
    if (known?.stamp === stamp) return known.value
    const value = await read(file)
    kept.delete(file)
    if (Date.now() - Number(stats.ctimeMs) > SETTLED_MS) kept.set(file, { stamp, value })
    if (kept.size > MAX_KEPT) kept.delete(kept.keys().next().value!)
    return value
  }
}
