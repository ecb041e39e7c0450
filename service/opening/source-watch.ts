// Follows the projects that works were opened from in place: when one has changed and then stayed still, its work is
// brought up to date. The whole source must stay still, so that a save of many files is one rebuild.

import { isAbsolute, join, resolve } from "node:path"
import { watch as watchFiles } from "chokidar"
import { codeOf } from "../../contracts/failure.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { ExternalSource } from "../../contracts/work/job-sources.ts"
import { WORK_ID_PATTERN } from "../base/disk/ids.ts"
import { isInside } from "../base/disk/is-inside.ts"
import { isPathBelow } from "../base/disk/mcp-paths.ts"
import { jobsDir } from "../base/disk/paths.ts"
import { refreshHtmlPreview } from "../outside/html/html-refresh.ts"
import { expectMetadataReading } from "../outside/remotion/remotion-metadata.ts"
import {
  externalRefreshWarning,
  ignoredExternalPath,
  inspectExternalSource,
  outsideSourceOf,
  type SourceInventory,
} from "../outside/source-state.ts"
import { closeSpareBrowser } from "../render/renderer/spare-browser.ts"
import { currentView, isActive } from "../workspace/jobs/job-record.ts"
import { patchWarning } from "./refresh-warning.ts"
import { refreshExternalRemotion } from "./remotion-refresh.ts"
import { recordIn, type WatcherFactory, watchedPaths, workChains, workIds } from "./watched-works.ts"

export { fallbackExternalAccess } from "./access-fallback.ts"
export { refreshExternalRemotion }

interface SourceWatchOptions {
  /** The works folder. */
  root?: string
  watch?: WatcherFactory
  /** In place of the refresh of pages and the rebuild of projects. */
  refresh?: (jobId: string, options: any) => Promise<unknown>
  now?: () => number
  debounceMs?: number
  stabilityMs?: number
  pollMs?: number
  onError?: (error: unknown) => void
}

interface Followed {
  timer?: NodeJS.Timeout
  /** A check stands in line already. */
  isDue?: boolean
  inventory?: SourceInventory
  /** Since when the changed source has looked like this. */
  seen?: { signature: string; at: number }
}

/** The next look may find it otherwise. */
const NOT_YET = new Set<unknown>(["EXTERNAL_SOURCE_WRITING", "HTML_SOURCE_WRITING", "PRODUCTION_BUSY"])

export function createExternalSourceWatch(options: SourceWatchOptions = {}) {
  const { root = jobsDir(), watch = watchFiles, refresh, now = () => performance.now(), onError = () => {} } = options
  const { debounceMs = 250, stabilityMs = 1000, pollMs = 2500 } = options
  const works = new Map<string, Followed>()
  const watcher = watch([], { ignoreInitial: true, atomic: true, followSymlinks: false, ignored })
  const paths = watchedPaths(watcher)
  const checks = workChains(onError)
  let isOpen = true

  /** One project may lie in the output folder of another. */
  function ignored(path: string): boolean {
    const around = [...paths.works.keys()].filter(folder => isInside(folder, path))
    return around.length > 0 && around.every(folder => ignoredExternalPath(folder, path))
  }

  async function register(id: string): Promise<void> {
    if (!WORK_ID_PATTERN.test(id)) return
    const job = await recordIn(root, id)
    if (!isOpen) return
    const targets = job ? targetsOf(job) : []
    paths.set(id, targets)
    if (targets.length) {
      works.set(id, works.get(id) ?? {})
      schedule(id)
    } else {
      clearTimeout(works.get(id)?.timer)
      works.delete(id)
    }
  }

  function changed(path: string): void {
    for (const [watched, ids] of paths.works) {
      if (isInside(watched, path) && !ignoredExternalPath(watched, path)) for (const id of ids) schedule(id)
    }
  }

  function schedule(id: string, delay = debounceMs): void {
    const work = works.get(id)
    if (!work || !isOpen) return
    clearTimeout(work.timer)
    work.timer = setTimeout(() => {
      if (work.isDue) return
      work.isDue = true
      checks.append(id, () => check(id, work))
    }, delay).unref()
  }

  async function check(id: string, work: Followed): Promise<void> {
    work.isDue = false
    const job = isOpen && works.has(id) && (await recordIn(root, id))
    const source = job && outsideSourceOf(job)
    // A rebuild that was killed has left the work running, and nobody at it.
    if (!source || source.mode === "copied" || isActive((await currentView(job)).status)) return
    try {
      const isCurrent = source.kind === "html" ? await checkPage(id, job) : await checkProject(id, source, work)
      if (isCurrent && job.refreshWarning) await patchWarning(join(root, id), null, job.refreshWarning)
    } catch (error) {
      if (isOpen && !NOT_YET.has(codeOf(error))) await patchWarning(join(root, id), externalRefreshWarning(error))
    }
  }

  /** Whether the work needed nothing. */
  async function checkPage(id: string, { htmlPreviewDirectory: directory }: JobRecord): Promise<boolean> {
    const onUnstable = (remainingMs: number) => schedule(id, remainingMs)
    const wanted = { directory, jobsDirectory: root, stableFor: stabilityMs, onUnstable }
    return !(await (refresh ?? refreshHtmlPreview)(id, wanted))
  }

  /** Whether the work shows the sources as they are. */
  async function checkProject(id: string, source: ExternalSource, work: Followed): Promise<boolean> {
    const inventory = await inspectExternalSource(source.readRoot ?? source.dir, work.inventory)
    work.inventory = inventory
    if (inventory.hash === source.watchHash) {
      work.seen = undefined
      return true
    }
    if (inventory.hash === source.failedWatchHash) return false
    const { signature } = inventory
    if (work.seen?.signature !== signature) {
      work.seen = { signature, at: now() }
      // The browser that reads the compositions starts during the wait, not after it.
      if (!refresh) expectMetadataReading()
    }
    const remainingMs = stabilityMs - (now() - work.seen.at)
    if (remainingMs > 0) schedule(id, remainingMs)
    else await (refresh ?? refreshExternalRemotion)(id, { inventory, active: () => isOpen })
    return false
  }

  for (const event of ["add", "change", "unlink", "addDir", "unlinkDir"]) watcher.on(event, changed)
  watcher.on("error", onError)
  // For what no notification tells: a folder that was removed and made again, changed permissions.
  const poll = setInterval(() => {
    for (const id of works.keys()) schedule(id)
  }, pollMs).unref()

  return {
    register,
    changed,
    ready: workIds(root)
      .then(async ids => void (await Promise.all(ids.map(register))))
      .catch(onError),
    async close(): Promise<void> {
      isOpen = false
      clearInterval(poll)
      for (const { timer } of works.values()) clearTimeout(timer)
      await watcher.close()
      await checks.settled()
      await closeSpareBrowser()
    },
  }
}

function targetsOf(job: JobRecord): string[] {
  const source = outsideSourceOf(job)
  if (!source || job.hidden || source.mode === "copied" || !isAbsolute(source.dir ?? "")) return []
  const { kind, dir, readRoot = dir, watchFiles } = source
  if (kind !== "html") return [readRoot]
  if (!watchFiles) return [dir]
  // A link to "/" names the folder itself, which may be all of the user's downloads.
  return watchFiles.map(file => resolve(dir, file)).filter(file => isPathBelow(dir, file))
}
