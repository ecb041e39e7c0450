// The folder that an agent tool works in. It never sees the work's own.
import { copyFile, mkdir, readdir, rm, stat, symlink } from "node:fs/promises"
import { dirname, join } from "node:path"
import { writeJson } from "../../base/common.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import type { NoteShot } from "../../notes/review-shots.ts"
import { AGENT_OUTPUT_SCHEMA } from "./agent-answer.ts"
import { type Digests, STORYBOARD } from "./editable-files.ts"

export const MAX_IMAGES = 16
export const SCHEMA_FILE = ".agent-output.schema.json"
export const ANSWER_FILE = ".agent-output.json"
const MAX_SOURCE_BYTES = 300 * 1024
const MAX_DEPTH = 3

export interface WorkCopy {
  root: string
  /** The notes' shots that are handed to the tool as pictures. */
  images: string[]
  before: Digests
}

export async function prepareWorkspace(work: string, root: string, shots: NoteShot[]): Promise<WorkCopy> {
  await rm(root, { recursive: true, force: true })
  await copyScenes(join(work, "scenes"), join(root, "scenes"))
  for (const name of ["AGENTS.md", "CLAUDE.md", STORYBOARD, "timeline.json"]) await copyIfFile(work, root, name)
  await copyIfFile(work, root, "source.txt", MAX_SOURCE_BYTES)

  const images: string[] = []
  for (const path of new Set(shots.flatMap(shot => ("error" in shot ? [] : [shot.crop ?? [], shot.frame].flat())))) {
    // The agent can do without a picture.
    if (await copyIfFile(work, root, path).catch(() => false)) images.push(join(root, path))
  }
  await writeJson(join(root, SCHEMA_FILE), AGENT_OUTPUT_SCHEMA)
  return { root, images: images.slice(0, MAX_IMAGES), before: await workspaceHashes(root) }
}

export async function copyScenes(from: string, to: string): Promise<void> {
  await mkdir(to, { recursive: true })
  for (const name of (await unlessMissing(readdir(from))) ?? []) {
    if (name.endsWith(".tsx") || name === "package.json") await copyIfFile(from, to, name)
    // Without the link, the check of the modules says which package is missing.
    if (name === "node_modules") await symlink(join(from, name), join(to, name), "junction").catch(() => {})
  }
}

async function copyIfFile(from: string, to: string, path: string, maxBytes = Infinity): Promise<boolean> {
  const found = await unlessMissing(stat(join(from, path)))
  if (!found?.isFile() || found.size > maxBytes) return false
  await mkdir(dirname(join(to, path)), { recursive: true })
  await copyFile(join(from, path), join(to, path))
  return true
}

/** Links are not followed: one that the agent has made brings nothing in from elsewhere. */
export async function workspaceHashes(root: string, folders: string[] = []): Promise<Digests> {
  const digests: Digests = {}
  for (const entry of await readdir(join(root, ...folders), { withFileTypes: true })) {
    if (entry.name === "node_modules" || entry.name.startsWith(".")) continue
    const path = [...folders, entry.name]
    if (entry.isFile()) digests[path.join("/")] = await sha256OfFile(join(root, ...path))
    if (entry.isDirectory() && path.length <= MAX_DEPTH) Object.assign(digests, await workspaceHashes(root, path))
  }
  return digests
}
