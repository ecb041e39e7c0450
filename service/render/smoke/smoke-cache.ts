// What checks have found, by what the checked picture depends on. An unchanged scene is not drawn again.
import { mkdir, readFile, rename, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import { contentFingerprint } from "../../base/common.ts"
import type { RuntimeFinding } from "./runtime-finding.ts"

/** Everything that a scene's picture depends on; null when its bundle has no digest. */
export function smokeKey(project: VideoProject, scene: TimedScene, renderer: string | null): string | null {
  if (!scene.code?.sha256) return null
  // The source's digest stays out of the key, so an edit that leaves the bundle unchanged still
  // finds its entry. The bundle's own digest stays in.
  const { src, sourceSha256, ...code } = scene.code
  const { theme, width, height, fps } = project
  return contentFingerprint({
    v: 4,
    ...(renderer !== null && { renderer }),
    code,
    sceneId: scene.id,
    theme,
    width,
    height,
    fps,
    duration: scene.durationInFrames,
  })
}

type CacheOptions = { jobDir: string; folder: string; key: string | null; signal?: AbortSignal }

export function openSmokeCache({ jobDir, folder, key, signal }: CacheOptions) {
  const store = join(jobDir, ".scene-runtime-cache")
  const file = join(store, `${key}.json`)
  return {
    async read(): Promise<RuntimeFinding[] | null> {
      if (!key) return null
      const entry = await readFile(file, "utf8")
        .then(JSON.parse)
        .catch(() => null)
      // An entry must carry its own key and agree with itself: one marked ok that lists errors
      // counts as unknown, and the scene is drawn again.
      const isSound = entry?.key === key && Array.isArray(entry.errors) && entry.ok === (entry.errors.length === 0)
      return isSound ? entry.errors : null
    },
    async write(errors: RuntimeFinding[]): Promise<void> {
      if (!key) return
      // Written in the work folder first and then renamed, so a reader never meets half an entry.
      // The signal is asked before each step, so that a check already cancelled stores nothing.
      const pending = join(folder, "cache.json")
      signal?.throwIfAborted()
      await mkdir(store, { recursive: true })
      signal?.throwIfAborted()
      await writeFile(pending, JSON.stringify({ key, ok: errors.length === 0, errors }))
      signal?.throwIfAborted()
      await rename(pending, file)
    },
  }
}
