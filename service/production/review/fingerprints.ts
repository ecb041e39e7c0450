// What a review compares to tell its own changes from the user's. Only content counts, never the layout of a file.
import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { contentFingerprint, readJson } from "../../base/common.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { refusal } from "./refusal.ts"

export const SKIP = new Set(["node_modules", ".git", ".DS_Store"])

/** The files below a folder of the work, by their paths in the work. */
export async function filesBelow(jobDir: string, folder: string): Promise<string[]> {
  const entries = (await unlessMissing(readdir(join(jobDir, folder), { withFileTypes: true }))) ?? []
  const files: string[] = []
  for (const entry of entries.sort((a, b) => a.name.localeCompare(b.name))) {
    if (SKIP.has(entry.name)) continue
    if (entry.isSymbolicLink()) throw refusal("REVIEW_SOURCE_LINK")
    const path = `${folder}/${entry.name}`
    if (entry.isDirectory()) files.push(...(await filesBelow(jobDir, path)))
    else if (entry.isFile()) files.push(path)
  }
  return files
}

/** Each file's bytes in base64. */
export async function collect(jobDir: string, folder: string): Promise<Record<string, string>> {
  const tree: Record<string, string> = {}
  for (const path of await filesBelow(jobDir, folder)) tree[path] = await readFile(join(jobDir, path), "base64")
  return tree
}

/** The overrides are about to be written: texts by their paths, and a record under "storyboard.json". */
export async function authoredFingerprint(jobDir: string, overrides: Record<string, unknown> = {}): Promise<string> {
  const { "storyboard.json": changedBoard, ...texts } = overrides
  const board = changedBoard ?? (await readJson(join(jobDir, "storyboard.json")))
  const files = await collect(jobDir, "scenes")
  for (const [path, text] of Object.entries(texts)) files[path] = Buffer.from(String(text)).toString("base64")
  const { settings } = await readJson(join(jobDir, "job.json"))
  return contentFingerprint({ board, files, settings })
}

export async function compiledFingerprint(jobDir: string): Promise<string> {
  const project = await readJson(join(jobDir, "project.json"))
  return contentFingerprint({ project, files: await collect(jobDir, "scenes") })
}
