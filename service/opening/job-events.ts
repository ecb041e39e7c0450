// Other processes change works: an agent's server, a task process. The serving process learns of it only by watching the
// works folder, and tells its pages in events.
import { mkdirSync } from "node:fs"
import { join, relative, sep } from "node:path"
import { type ChokidarOptions, watch as watchFiles } from "chokidar"
import type { FocusEvent, FocusPlace, JobEvent } from "../../contracts/work/job-event-types.ts"
import type { FolderWatch } from "../base/disk/folder-watch.ts"
import { WORK_ID_PATTERN } from "../base/disk/ids.ts"
import { jobsDir } from "../base/disk/paths.ts"
import { readFocusFile } from "../notes/focus.ts"

export const WATCHED_FILES = {
  "job.json": "job-updated",
  "project.json": "job-updated",
  "review.json": "notes-updated",
  "review-batch-run.json": "notes-updated",
  "focus.json": "focus",
} as const satisfies Record<string, JobEvent["type"]>

type WatchedFile = keyof typeof WATCHED_FILES
type FileEvent = (typeof WATCHED_FILES)[WatchedFile]

/** The open notes file of an own work, kept in its folder. */
const OWN_REVIEW_FILE = "video-review.json"
/** Says where the open notes file of a work lies. */
const REVIEW_STATE_FILE = "video-review-state.json"

type Listener = (event: JobEvent) => void
type FocusRecord = Omit<FocusEvent, "type" | "jobId">

/** A watch of files outside the works folder that belong to works. */
interface SourceWatch {
  register(jobId: string): unknown
  close(): unknown
}

interface SidecarWatch extends SourceWatch {
  changed(path: string): unknown
  reviewed(jobId: string): unknown
}

interface SidecarOptions {
  root: string
  onChanged: (jobId: string) => void
  onFocus: (jobId: string, focus: FocusPlace & { noteIds: string[] }) => void
}

export interface JobEventsOptions {
  /** The works folder. */
  root?: string
  debounceMs?: number
  watch?: (root: string, options: ChokidarOptions) => FolderWatch
  readFocus?: (jobId: string) => Promise<FocusRecord | null> | FocusRecord | null
  sidecars?: (options: SidecarOptions) => SidecarWatch
  videoFiles?: (options: { root: string }) => SourceWatch
  externalSources?: (options: { root: string }) => SourceWatch
}

interface Watches {
  folder: FolderWatch
  sidecars: SidecarWatch
  sources: SourceWatch[]
}

export function createJobEvents({
  root = jobsDir(),
  debounceMs = 120,
  watch = watchFiles,
  readFocus = jobId => readFocusFile(join(root, jobId, "focus.json")),
  sidecars = options =>
    whenLoaded(async () => (await import("../notes/review-sidecar-watch.ts")).createReviewSidecarWatch(options)),
  videoFiles = options => whenLoaded(async () => (await import("./video-file-watch.ts")).createVideoFileWatch(options)),
  externalSources = options =>
    whenLoaded(async () => (await import("./source-watch.ts")).createExternalSourceWatch(options)),
}: JobEventsOptions = {}) {
  const subscribers = new Set<Listener>()
  const timers = new Map<string, NodeJS.Timeout>()
  const changedProjects = new Set<string>()
  let watches: Watches | undefined

  function emit(event: JobEvent): void {
    for (const listener of [...subscribers]) {
      try {
        listener(event)
      } catch {
        // One broken listener must not cost the others their event.
      }
    }
  }

  function start(): void {
    if (watches) return
    mkdirSync(root, { recursive: true })
    watches = {
      folder: watchFolder(),
      sources: [videoFiles({ root }), externalSources({ root })],
      sidecars: sidecars({
        root,
        onChanged: jobId => schedule("notes-updated", jobId),
        // Not written to focus.json: opening the work later must not jump there.
        onFocus(jobId, focus) {
          const at = new Date().toISOString()
          emit({ type: "focus", jobId, ...focus, afterCompile: false, reviewReply: true, at })
        },
      }),
    }
  }

  function watchFolder({ ignoreInitial = true } = {}): FolderWatch {
    const ignored = (path: string, stats?: { isFile(): boolean }) => Boolean(stats?.isFile()) && !recordAt(root, path)
    const folder = watch(root, { ignoreInitial, depth: 1, ignored })
    for (const event of ["add", "change", "unlink"]) folder.on(event, changed)
    folder.on("error", error => console.error("[job-events] WATCH_FAILED", error))
    // The works folder itself was moved or deleted and is back: the old watch reports its folders, but no files in them.
    folder.on("unlinkDir", gone => {
      if (gone !== root) return
      folder.on("addDir", path => {
        if (path !== root || watches?.folder !== folder) return
        watches.folder = watchFolder({ ignoreInitial: false })
        quietly(() => folder.close())
      })
    })
    return folder
  }

  async function stop(): Promise<void> {
    for (const timer of timers.values()) clearTimeout(timer)
    timers.clear()
    changedProjects.clear()
    const closing = watches
    watches = undefined
    if (!closing) return
    const all = [closing.folder, closing.sidecars, ...closing.sources]
    await Promise.all(all.map(each => quietly(() => each.close())))
  }

  function changed(path: string): void {
    const record = recordAt(root, path)
    if (!record || !watches) return
    const { jobId, file } = record
    const { sidecars, sources } = watches
    if (file === OWN_REVIEW_FILE) {
      quietly(() => sidecars.changed(path))
      return
    }
    if (file === REVIEW_STATE_FILE) {
      quietly(() => sidecars.register(jobId))
      return
    }
    if (file === "job.json") for (const each of [...sources, sidecars]) quietly(() => each.register(jobId))
    if (file === "review.json") quietly(() => sidecars.reviewed(jobId))
    if (file === "project.json") changedProjects.add(jobId)
    schedule(WATCHED_FILES[file], jobId)
  }

  function schedule(type: FileEvent, jobId: string): void {
    if (!watches) return
    const key = `${type}:${jobId}`
    const fire = () => {
      timers.delete(key)
      if (type === "focus") quietly(() => announceFocus(jobId))
      else if (type === "notes-updated") emit({ type, jobId })
      else emit({ type, jobId, ...(changedProjects.delete(jobId) && { projectChanged: true }) })
    }
    clearTimeout(timers.get(key))
    timers.set(key, setTimeout(fire, debounceMs))
  }

  async function announceFocus(jobId: string): Promise<void> {
    const listening = watches
    const focus = await readFocus(jobId)
    if (focus && watches === listening) emit({ type: "focus", jobId, ...focus })
  }

  return {
    /** Watches while anybody listens; answers how to stop listening. */
    subscribe(listener: Listener): () => void {
      start()
      subscribers.add(listener)
      return () => {
        if (subscribers.delete(listener) && !subscribers.size) stop()
      }
    },
    /** For changes that this process knows of already. */
    emit,
    changed,
    get watching() {
      return watches !== undefined
    },
    close(): Promise<void> {
      subscribers.clear()
      return stop()
    },
  }
}

type JobEvents = ReturnType<typeof createJobEvents>

type RecordFile = WatchedFile | typeof OWN_REVIEW_FILE | typeof REVIEW_STATE_FILE

function recordAt(root: string, path: string): { jobId: string; file: RecordFile } | null {
  const [jobId, file, ...deeper] = relative(root, path).split(sep)
  const isRecordFile = [OWN_REVIEW_FILE, REVIEW_STATE_FILE, ...Object.keys(WATCHED_FILES)].includes(file)
  if (!isRecordFile || deeper.length || !WORK_ID_PATTERN.test(jobId)) return null
  return { jobId, file: file as RecordFile }
}

/** These watches report their own failures; none may end the process that serves the pages. */
async function quietly(action: () => unknown): Promise<void> {
  try {
    await action()
  } catch {}
}

/** A watch whose module is loaded at first use: it brings half of the service with it. */
function whenLoaded(load: () => Promise<SourceWatch & Partial<SidecarWatch>>): SidecarWatch {
  const loading = load().catch(error => {
    console.error("[job-events] SOURCE_WATCH_FAILED", error)
  })
  return {
    register: async jobId => (await loading)?.register(jobId),
    changed: async path => (await loading)?.changed?.(path),
    reviewed: async jobId => (await loading)?.reviewed?.(jobId),
    close: async () => (await loading)?.close(),
  }
}

let shared: JobEvents | undefined

/** The one watcher of this process. */
export function jobEvents(): JobEvents {
  shared ??= createJobEvents()
  return shared
}

export const sseMessage = (event: JobEvent): string => `data: ${JSON.stringify(event)}\n\n`
