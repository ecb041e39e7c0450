// The store of drawn segments, sound tracks and single pictures, by their keys. What a render adds to it waits until its
// sessions have told that no scene failed while it was drawn.
import { randomBytes } from "node:crypto"
import { readdir, rename, rm, stat, utimes } from "node:fs/promises"
import { join } from "node:path"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { dataDir } from "../../base/disk/paths.ts"
import type { SceneEvidence } from "../sandbox/scene-evidence.ts"

/** Some hours of film at 1080p. */
const SEGMENT_CACHE_MAX_BYTES = 10 * 1024 ** 3
/** Longer than any export takes. */
const STALE_PART_MS = 24 * 3600 * 1000

export const segmentCacheDir = () => join(dataDir(), "segments")

export const cacheFile = (key: string) => join(segmentCacheDir(), `${key}.mp4`)

/** What was used last is kept longest. */
export const touch = (file: string) => utimes(file, new Date(), new Date())

/**
 * A new file that is not complete or not trusted yet. Those of a task lie in its own folder, on the same disk: that goes
 * with the task, also when it is cancelled.
 */
export const partFile = (prefix: string, ending = "mp4") =>
  join(process.env.PXN_TASK_TMP ?? segmentCacheDir(), `${prefix}${randomBytes(4).toString("hex")}.part.${ending}`)

type PruneOptions = { dir?: string; maxBytes?: number; now?: number; dryRun?: boolean }

/** Those of the engine have a form of their own. */
const isPart = ({ name }: CacheFile) => name.includes(".part.") || name.startsWith(".")

/** Keeps what was used last, as far as it fits. */
export async function pruneSegmentCache(options: PruneOptions = {}) {
  const { dir = segmentCacheDir(), maxBytes = SEGMENT_CACHE_MAX_BYTES, now = Date.now(), dryRun = false } = options
  const result = { dir, kept: 0, bytes: 0, removed: 0, freed: 0, maxBytes }
  const remove = async ({ path, size }: CacheFile) => {
    if (!dryRun) await rm(path, { force: true })
    result.removed++
    result.freed += size
  }

  const files = await filesIn(dir)
  for (const file of files) {
    if (isPart(file) && now - file.usedAt > STALE_PART_MS) await remove(file)
  }
  const entries = files.filter(file => !isPart(file) && /\.(mp4|aac|picture)$/.test(file.name))
  for (const entry of entries.sort((a, b) => b.usedAt - a.usedAt)) {
    if (result.bytes + entry.size > maxBytes) {
      await remove(entry)
      continue
    }
    result.kept++
    result.bytes += entry.size
  }
  return result
}

type CacheFile = { name: string; path: string; size: number; usedAt: number }

async function filesIn(dir: string): Promise<CacheFile[]> {
  const entries = await readdir(dir, { withFileTypes: true }).catch(() => [])
  const files = entries
    .filter(entry => entry.isFile())
    .map(async ({ name }): Promise<CacheFile[]> => {
      const path = join(dir, name)
      const status = await stat(path).catch(() => null)
      return status ? [{ name, path, size: status.size, usedAt: status.mtimeMs }] : []
    })
  return (await Promise.all(files)).flat()
}

type FreshEntry = {
  file: string
  /** Its name in the store. */
  final: string
  sceneIds: string[]
  /** Whether scene code took part. */
  code: boolean
}

/** What is read of a session's evidence. */
export type SessionEvidence = Partial<Pick<SceneEvidence, "termination" | "requests">> & {
  errors?: readonly { sceneId?: string | null }[]
}

export type FreshEntries = ReturnType<typeof freshEntries>

export function freshEntries() {
  const entries = new Map<string, FreshEntry>()
  const drop = async (key: string) => {
    const entry = entries.get(key)
    entries.delete(key)
    if (entry) await rm(entry.file, { force: true })
  }
  return {
    fileOf: (key: string) => entries.get(key)?.file,
    drop,
    async add(key: string, entry: FreshEntry) {
      // A film may show the same segment twice.
      const twin = entries.get(key)
      entries.set(key, entry)
      if (twin) await rm(twin.file, { force: true })
    },
    /** Moves into the store what no failure can have touched, and deletes the rest. */
    async settle(project: VideoProject, evidence: Iterable<SessionEvidence>) {
      const { scenes, unattributed } = taintedScenes(project, evidence)
      for (const [key, { file, final, sceneIds, code }] of [...entries]) {
        const isTainted = sceneIds.some(id => scenes.has(id)) || (code && unattributed)
        const isKept = !isTainted && (await rename(file, final).then(always, never))
        if (!isKept) await drop(key)
      }
      entries.clear()
    },
  }
}

const always = () => true
const never = () => false

function taintedScenes({ scenes }: VideoProject, evidence: Iterable<SessionEvidence>) {
  const tainted = new Set(scenes.filter(({ code }) => code?.blocked).map(({ id }) => id))
  let unattributed = false
  for (const { errors, termination, requests } of evidence) {
    for (const { sceneId } of [...(errors ?? []), ...(termination ? [termination] : [])]) {
      if (sceneId) tainted.add(sceneId)
      else unattributed = true
    }
    if (requests?.denied?.length) unattributed = true
  }
  return { scenes: tainted, unattributed }
}
