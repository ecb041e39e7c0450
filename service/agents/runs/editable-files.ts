// The authored inputs of a work: the only files that come back from an agent's copy.
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { contentFingerprint } from "../../base/common.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"

export const STORYBOARD = "storyboard.json"
export const SCENE_FILE = /^scenes\/([a-z0-9-]+)\.tsx$/

/** By path below a folder, with "/" as separator. */
export type Digests = Record<string, string>

export const writableFile = (path: string) => path === STORYBOARD || SCENE_FILE.test(path)

export const fingerprint = (digests: Digests): string => contentFingerprint(digests)

export async function editableHashes(folder: string): Promise<Digests> {
  const scenes = (await unlessMissing(readdir(join(folder, "scenes")))) ?? []
  const digests: Digests = {}
  for (const path of [STORYBOARD, ...scenes.sort().map(name => `scenes/${name}`)].filter(writableFile)) {
    if (await isFile(join(folder, path))) digests[path] = await sha256OfFile(join(folder, path))
  }
  return digests
}

/** A deleted file is no change. */
export const changedPaths = (before: Digests, after: Digests) =>
  Object.keys(after).filter(path => after[path] !== before[path])

type Board = { scenes?: { component?: { params?: { module?: unknown } } }[] } | null

/** The numbers, from 1, of the scenes that a module's file draws. */
export function scenesForFile(storyboard: Board, path: string): number[] {
  const module = SCENE_FILE.exec(path)?.[1]
  if (!module || !Array.isArray(storyboard?.scenes)) return []
  return storyboard.scenes.flatMap((scene, index) => (scene?.component?.params?.module === module ? [index + 1] : []))
}
