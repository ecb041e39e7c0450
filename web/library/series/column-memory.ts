// What the browser remembers of the episodes that were watched.
import { isRecord } from "../../../contracts/values.ts"
import { readStored, type Store, writeStored } from "../../common/stored.ts"

export const COLUMN_MEMORY_KEY = "sorvane-columns-v1"
/**
 * The share must be exceeded, not just reached: 80 of 100 seconds is not yet watched, 81 is.
 */
const WATCHED_SHARE = 0.8

export interface ColumnMemory {
  autoplay: boolean
  watched: string[]
  /** By series. */
  last: Record<string, { no: string; at: number }>
}

export function readColumnMemory(storage?: Store | null): ColumnMemory {
  const stored = readStored(COLUMN_MEMORY_KEY, storage ?? null)
  const { autoplay, watched, last } = isRecord(stored) ? stored : ({} as Record<string, unknown>)
  // Checked entry by entry, so one damaged record is dropped without losing the other series.
  // Likewise autoplay is off only when false was stored; anything else leaves it on.
  const isEntry = ([, entry]: [string, unknown]) =>
    isRecord(entry) && typeof entry.no === "string" && Number.isFinite(entry.at)
  return {
    autoplay: autoplay !== false,
    watched: Array.isArray(watched) ? watched.filter(no => typeof no === "string") : [],
    last: Object.fromEntries(Object.entries(isRecord(last) ? last : {}).filter(isEntry)) as ColumnMemory["last"],
  }
}

export function writeColumnMemory(storage: Store | null | undefined, memory: ColumnMemory): void {
  writeStored(COLUMN_MEMORY_KEY, memory, storage ?? null)
}

export function recordColumnWatch(
  memory: ColumnMemory,
  seriesId: string,
  no: string,
  seconds: number,
  duration: number,
  at = Date.now(),
): ColumnMemory {
  // Unusable times hand back the very same object, so nothing is recorded and no division by zero
  // can occur.
  if (!Number.isFinite(seconds) || seconds < 0 || !Number.isFinite(duration) || duration <= 0) return memory
  const isNewlyWatched = seconds / duration > WATCHED_SHARE && !memory.watched.includes(no)
  const watched = isNewlyWatched ? [...memory.watched, no] : memory.watched
  // The given memory is left unchanged. Its watched list grows by at most one number, which lets
  // the player recognise a newly watched episode by comparing lengths.
  return { ...memory, watched, last: { ...memory.last, [seriesId]: { no, at } } }
}
