// What the page of a work asked for and didn't get. A page that was opened by itself gets only the files that it names.
import type { ExternalSource } from "../../contracts/work/job-sources.ts"
import { fileFinder } from "../outside/html/reading/inventory.ts"

const MAX_NAMES = 100
const missed = new Map<string, Set<string>>()

export const forgetMissed = (jobId: string) => missed.delete(jobId)

export function noteMissed(jobId: string, path: string): void {
  const names = missed.get(jobId) ?? new Set()
  if (names.size < MAX_NAMES) missed.set(jobId, names.add(path))
}

/** Those that its folder would give it, by names that lie there: a page can ask for anything. */
export async function missedNeighbours(jobId: string, { dir, mode, watchFiles }: ExternalSource): Promise<string[]> {
  const names = [...(missed.get(jobId) ?? [])]
  if (!names.length || !watchFiles || mode === "copied") return []
  const find = fileFinder(dir)
  const files = await Promise.all(names.map(find))
  return files.flatMap(file => file?.relative ?? [])
}
