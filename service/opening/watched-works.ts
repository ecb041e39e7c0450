// What the watches of outside sources have in common: which works hang on which path, and one step at a time for each.
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import type { ChokidarOptions } from "chokidar"
import { isRecord } from "../../contracts/values.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { readJson } from "../base/common.ts"
import type { FolderWatch } from "../base/disk/folder-watch.ts"
import { WORK_ID_PATTERN } from "../base/disk/ids.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"

interface PathWatcher extends FolderWatch {
  add(path: string): unknown
  unwatch(path: string): unknown
}

export type WatcherFactory = (paths: string[], options: ChokidarOptions) => PathWatcher

export async function workIds(root: string): Promise<string[]> {
  const entries = (await unlessMissing(readdir(root, { withFileTypes: true }))) ?? []
  return entries.filter(entry => entry.isDirectory() && WORK_ID_PATTERN.test(entry.name)).map(({ name }) => name)
}

/** A record that cannot be read counts as none. */
export async function recordIn(root: string, id: string): Promise<JobRecord | null> {
  const job = await readJson<JobRecord>(join(root, id, "job.json")).catch(() => null)
  return isRecord(job) ? job : null
}

/** A path is watched for as long as a work hangs on it. */
export function watchedPaths(watcher: Pick<PathWatcher, "add" | "unwatch">) {
  const works = new Map<string, Set<string>>()
  return {
    works: works as ReadonlyMap<string, ReadonlySet<string>>,
    /** From now on the work hangs on these paths and on no others. */
    set(id: string, paths: string[]): void {
      for (const [path, ids] of works) {
        if (paths.includes(path) || !ids.delete(id) || ids.size) continue
        works.delete(path)
        watcher.unwatch(path)
      }
      for (const path of paths) {
        const isNew = !works.has(path)
        works.set(path, (works.get(path) ?? new Set<string>()).add(id))
        if (isNew) watcher.add(path)
      }
    },
  }
}

/** The steps of one work follow each other, whatever came of the one before. */
export function workChains(onError: (error: unknown) => void) {
  const tails = new Map<string, Promise<void>>()
  return {
    append(id: string, step: () => Promise<unknown>): Promise<void> {
      const tail: Promise<void> = (tails.get(id) ?? Promise.resolve())
        .then(step)
        .catch(onError)
        .then(() => {
          if (tails.get(id) === tail) tails.delete(id)
        })
      tails.set(id, tail)
      return tail
    },
    settled: () => Promise.allSettled([...tails.values()]),
  }
}
