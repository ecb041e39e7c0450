// Follows the video files that works were opened from: a finished overwrite gives the work its new picture.
import { isAbsolute } from "node:path"
import { watch as watchFiles } from "chokidar"
import { jobsDir } from "../base/disk/paths.ts"
import { refreshVideoFileJob } from "../outside/video-file.ts"
import { recordIn, type WatcherFactory, watchedPaths, workChains, workIds } from "./watched-works.ts"

interface VideoFileWatchOptions {
  /** The works folder. */
  root?: string
  watch?: WatcherFactory
  refresh?: (jobId: string, options: { active: () => boolean }) => Promise<unknown>
  onError?: (error: unknown) => void
  /** How long a file must have stopped changing. */
  stabilityMs?: number
}

export function createVideoFileWatch({
  root = jobsDir(),
  watch = watchFiles,
  refresh = refreshVideoFileJob,
  onError = () => {},
  stabilityMs = 2000,
}: VideoFileWatchOptions = {}) {
  const awaitWriteFinish = { stabilityThreshold: stabilityMs, pollInterval: 250 }
  const watcher = watch([], { ignoreInitial: true, atomic: true, awaitWriteFinish })
  const files = watchedPaths(watcher)
  const refreshes = workChains(onError)
  let isOpen = true

  function changed(file: string): void {
    for (const id of files.works.get(file) ?? []) {
      refreshes.append(id, async () => isOpen && refresh(id, { active: () => isOpen }))
    }
  }

  /** Also refreshes: what was passed over while the work was busy is made up for when its status changes. */
  async function register(id: string): Promise<void> {
    const file = (await recordIn(root, id))?.sourceVideo?.path
    if (!isOpen) return
    const isFollowed = typeof file === "string" && isAbsolute(file)
    files.set(id, isFollowed ? [file] : [])
    if (isFollowed) changed(file)
  }

  watcher.on("add", changed)
  watcher.on("change", changed)
  watcher.on("error", onError)
  return {
    register,
    changed,
    ready: workIds(root)
      .then(async ids => void (await Promise.all(ids.map(register))))
      .catch(onError),
    async close(): Promise<void> {
      isOpen = false
      await watcher.close()
      await refreshes.settled()
    },
  }
}
