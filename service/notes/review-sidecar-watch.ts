// An agent that was handed notes as text answers in the open notes file. This watch merges the file when it changes, and
// tells of each reply's focus once, whoever merged it first.
import { readdir } from "node:fs/promises"
import { dirname, isAbsolute, join, resolve, sep } from "node:path"
import { type ChokidarOptions, watch as watchFiles } from "chokidar"
import { isRecord } from "../../contracts/values.ts"
import { workKind } from "../../contracts/work/work-kind.ts"
import { readJson } from "../base/common.ts"
import type { FolderWatch } from "../base/disk/folder-watch.ts"
import { WORK_ID_PATTERN } from "../base/disk/ids.ts"
import { readWork } from "./mirror/destination.ts"
import type { Review, ReviewNote } from "./note-model.ts"
import { focusTexts, newFocus, type ReplyFocus, syncReviewSidecar } from "./review-notes.ts"
import { readReviewLocation } from "./video-review.ts"

interface SidecarWatchOptions {
  /** The works folder. */
  root: string
  onChanged?: (jobId: string) => void
  onFocus?: (jobId: string, focus: ReplyFocus) => void
  onError?: (error: unknown) => void
  debounceMs?: number
  watch?: (folder: string, options: ChokidarOptions) => FolderWatch
  sync?: (jobId: string) => Promise<{ review?: Review; changed: boolean; focus?: ReplyFocus | null }>
  locate?: (root: string, jobId: string) => Promise<string | null>
}

/** Null for a work that has no file to follow. */
export async function reviewSidecarPath(root: string, jobId: string): Promise<string | null> {
  const { job, destination } = await readWork(join(root, jobId))
  if (!job || job.hidden) return null
  const location = await readReviewLocation(jobId).catch(() => null)
  if (location?.path) return resolve(location.path)
  return workKind(job) === "own" ? null : destination.file
}

export function createReviewSidecarWatch({
  root,
  onChanged,
  onFocus,
  onError = error => console.error("[review-watch] WATCH_FAILED", error),
  debounceMs = 250,
  watch = watchFiles,
  sync = syncReviewSidecar,
  locate = reviewSidecarPath,
}: SidecarWatchOptions) {
  const files = new Map<string, string>()
  /** One watcher for each folder: a shared one that lets go of a folder stops hearing of those below it too. */
  const folders = new Map<string, FolderWatch>()
  const timers = new Map<string, NodeJS.Timeout>()
  const pending = new Map<string, Promise<void>>()
  const seen = new Map<string, Map<string, string>>()
  const warned = new Map<string, string>()
  let closed = false

  const ownersOf = (file: string) => [...files].filter(([, followed]) => followed === file).map(([jobId]) => jobId)

  async function register(jobId: string): Promise<void> {
    if (closed || !WORK_ID_PATTERN.test(jobId)) return
    await inOrder(jobId, () => follow(jobId))
  }

  async function follow(jobId: string): Promise<void> {
    await seed(jobId)
    const file = await locate(root, jobId).catch(() => null)
    if (closed || files.get(jobId) === file) return
    if (file && isAbsolute(file)) files.set(jobId, resolve(file))
    else files.delete(jobId)
    await watchFolders()
  }

  /** Folders, because an agent may create the file or rename another over it. The works folder has its own watch. */
  async function watchFolders(): Promise<void> {
    const outside = [...files.values()].filter(file => !file.startsWith(resolve(root) + sep))
    const wanted = new Set(outside.map(file => dirname(file)))
    for (const folder of wanted) if (!folders.has(folder)) folders.set(folder, watchFolder(folder))
    const needless = [...folders].filter(([folder]) => !wanted.has(folder))
    for (const [folder] of needless) folders.delete(folder)
    await Promise.all(needless.map(([, watcher]) => watcher.close()))
  }

  function watchFolder(folder: string): FolderWatch {
    const ignored = (path: string) => dirname(resolve(path)) === folder && !ownersOf(resolve(path)).length
    const watcher = watch(folder, { depth: 0, ignoreInitial: true, atomic: true, followSymlinks: false, ignored })
    for (const event of ["add", "change"]) watcher.on(event, changed)
    watcher.on("error", onError)
    return watcher
  }

  function changed(path: string): void {
    if (closed) return
    for (const jobId of ownersOf(resolve(path))) {
      const fire = () => {
        timers.delete(jobId)
        inOrder(jobId, () => merge(jobId))
      }
      clearTimeout(timers.get(jobId))
      timers.set(jobId, setTimeout(fire, debounceMs).unref())
    }
  }

  /** What is read of a work is judged in the order of reading: an older view of its notes would announce a focus again. */
  function inOrder(jobId: string, step: () => Promise<void>): Promise<void> {
    const next = (pending.get(jobId) ?? Promise.resolve())
      .then(() => (closed ? undefined : step()))
      .catch(onError)
      .finally(() => pending.get(jobId) === next && pending.delete(jobId))
    pending.set(jobId, next)
    return next
  }

  async function merge(jobId: string): Promise<void> {
    await seed(jobId)
    const stood = await warningsOf(jobId)
    const merged = await sync(jobId)
    const warnsAnew = await warningsChanged(jobId, stood)
    if (closed) return
    const focus = merged.review ? observe(jobId, merged.review.notes) : merged.focus
    if (merged.changed || warnsAnew) onChanged?.(jobId)
    if (focus) onFocus?.(jobId, focus)
    // A file that could not be written has moved to the data folder.
    await follow(jobId)
  }

  const warningsOf = async (jobId: string) =>
    (await readReviewLocation(jobId).catch(() => null))?.warnings?.join("\n") ?? ""

  /**
   * A file that has been spoilt or mended changes no note, and is news to the user all the same. A page that asked for the
   * notes in between may have been the first to see the fault (`stood`), and must hear that it is gone.
   */
  async function warningsChanged(jobId: string, stood: string): Promise<boolean> {
    const warnings = await warningsOf(jobId)
    const before = warned.get(jobId) ?? ""
    warned.set(jobId, warnings)
    return warnings !== before || warnings !== stood
  }

  /** Null when the file is missing or damaged. */
  async function storedNotes(jobId: string): Promise<ReviewNote[] | null> {
    const notes = (await readJson(join(root, jobId, "review.json")).catch(() => null))?.notes
    return Array.isArray(notes) ? notes.filter((note): note is ReviewNote => isRecord(note)) : null
  }

  /** What was answered before the watch knew the work is no news. */
  async function seed(jobId: string): Promise<void> {
    if (!seen.has(jobId)) seen.set(jobId, focusTexts((await storedNotes(jobId)) ?? []))
  }

  function observe(jobId: string, notes: ReviewNote[] | null): ReplyFocus | null {
    if (!notes) return null
    const before = seen.get(jobId)
    seen.set(jobId, focusTexts(notes))
    return before ? newFocus(notes, before) : null
  }

  function reviewed(jobId: string): Promise<void> {
    return inOrder(jobId, async () => {
      const focus = seen.has(jobId) && observe(jobId, await storedNotes(jobId))
      if (focus && !closed) onFocus?.(jobId, focus)
    })
  }

  async function registerAll(): Promise<void> {
    const entries = await readdir(root, { withFileTypes: true }).catch(() => [])
    // One after the other: hundreds of works must not hold up the page that has just connected.
    for (const entry of entries) if (entry.isDirectory()) await register(entry.name)
  }

  return {
    ready: registerAll(),
    register,
    changed,
    reviewed,
    get files() {
      return new Map(files)
    },
    async close(): Promise<void> {
      closed = true
      for (const timer of timers.values()) clearTimeout(timer)
      await Promise.all([...folders.values()].map(watcher => watcher.close()))
      await Promise.allSettled(pending.values())
    },
  }
}
