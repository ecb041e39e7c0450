// Agents may keep the inputs of a work in a folder of their own. The work builds from its copy of them; what the copy
// was taken from is remembered, so that a folder which has moved on since is noticed.

import { readdir, readFile, realpath } from "node:fs/promises"
import { join, relative, sep } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import type { JobRecord, SourceSnapshot } from "../../../contracts/work/job.ts"
import { contentFingerprint, parseJson } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { jobPath } from "./job-store.ts"

/**
 * What a work remembers of its folder: the path relative to the workspace, with forward slashes,
 * and a hash for each input.
 */
export interface JobSource {
  codeDir: string
  sourceSnapshot: SourceSnapshot
}

export interface CodeDirInput extends JobSource {
  /** The scene code directly in the folder, by module. */
  modules: Record<string, string>
  /**
   * Left out when the file is missing. The JSON is parsed but its shape is not checked here.
   */
  storyboard?: unknown
  settings?: unknown
  sourceText?: string
}

/**
 * Text by path relative to the folder, such as "scenes/deep/Chart.tsx". A missing file has no
 * entry.
 */
type Inputs = Map<string, string>

const NAMED_INPUTS = [
  "storyboard.json",
  "settings.json",
  "source.txt",
  "source.md",
  "package.json",
  "package-lock.json",
]

/**
 * Reads the folder once and derives everything from that one reading, so the snapshot describes
 * exactly the text that is returned.
 */
export async function loadCodeDirInput(codeDir: string): Promise<CodeDirInput> {
  const { inputs, ...source } = await readCodeDir(codeDir)
  const modules = modulesOf(inputs)
  const storyboard = parseInput(inputs, "storyboard.json")
  const settings = parseInput(inputs, "settings.json")
  // Only a missing source.txt gives way to source.md; an empty one is still used.
  const sourceText = inputs.get("source.txt") ?? inputs.get("source.md")
  return {
    ...source,
    modules,
    ...(storyboard !== undefined && { storyboard }),
    ...(settings !== undefined && { settings }),
    ...(sourceText !== undefined && { sourceText }),
  }
}

function parseInput(inputs: Inputs, name: string): unknown {
  const text = inputs.get(name)
  if (text === undefined) return undefined
  try {
    return parseJson(text)
  } catch {
    throw refusal("CODE_DIR_FILE_INVALID", { code: "CODE_DIR_JSON_INVALID", path: `codeDir.${name}`, params: { name } })
  }
}

/** Taken before a folder's scene code is copied into a work, and written down only once the copy has succeeded. */
export async function captureJobSource({
  codeDir,
}: {
  codeDir: string
}): Promise<JobSource & Pick<CodeDirInput, "modules">> {
  // The JSON inputs are hashed but not parsed for use, so a broken storyboard.json does not stop a
  // capture as it stops loadCodeDirInput.
  const { inputs, ...source } = await readCodeDir(codeDir)
  return { ...source, modules: modulesOf(inputs) }
}

function modulesOf(inputs: Inputs): Record<string, string> {
  // Scripts under scenes/ count in the snapshot but are no modules: "Card.tsx" becomes "Card",
  // "scenes/deep/Chart.tsx" is left out.
  const modules = [...inputs].filter(([name]) => isScript(name) && !name.includes("/"))
  return Object.fromEntries(modules.map(([name, text]) => [name.slice(0, -".tsx".length), text]))
}

async function readCodeDir(codeDir: string): Promise<JobSource & { inputs: Inputs }> {
  const folder = await workspacePath(codeDir, { field: "codeDir" })
  const inputs = await readInputs(folder)
  // Sorted so that the snapshot's order does not depend on the order of reading.
  const names = [...inputs.keys()].sort((a, b) => a.localeCompare(b))
  const files = Object.fromEntries(names.map(name => [name, contentHash(name, inputs.get(name)!)]))
  const place = relative(await realpath(workspaceDir()), folder)
  // An empty relative path means the workspace itself and is stored as ".".
  return { codeDir: place.split(sep).join("/") || ".", sourceSnapshot: { version: 1, files }, inputs }
}

async function readInputs(folder: string): Promise<Inputs> {
  const inputs: Inputs = new Map()
  const read = async (name: string) => {
    // Each path is confined before it is read, since a link inside the folder may lead out of the
    // workspace.
    const text = await readText(await confined(join(folder, name)))
    if (text !== undefined) inputs.set(name, text)
  }
  // Errors are not caught here, unlike below: without the folder itself there is nothing to read,
  // and an empty result would look as if every input had been removed.
  const scripts = (await readdir(folder)).filter(isScript)
  for (const name of [...NAMED_INPUTS, ...scripts]) await read(name)

  const visited = new Set<string>()
  const walk = async (name: string) => {
    const place = await confined(join(folder, name))
    // A place is entered once, so the walk ends even if two names lead to it.
    if (visited.has(place)) return
    visited.add(place)
    // A folder without scenes is normal and adds nothing.
    const entries = await readdir(place, { withFileTypes: true }).catch(absent)
    for (const entry of entries ?? []) {
      const path = `${name}/${entry.name}`
      // A linked directory does not count as a directory here and is not walked; a linked script
      // is still read, after the check on where it leads.
      if (entry.isDirectory()) await walk(path)
      else if (isScript(path)) await read(path)
    }
  }
  await walk("scenes")
  return inputs
}

const isScript = (name: string) => name.endsWith(".tsx")
/**
 * The named inputs are optional, so a path that does not exist must pass here and be sorted out by
 * the read.
 */
const confined = (path: string) => workspacePath(path, { mustExist: false, field: "codeDir" })
const readText = (file: string): Promise<string | undefined> => readFile(file, "utf8").catch(absent)

/**
 * These codes mean that no such file is there. Others, such as a denied permission, are thrown on,
 * or an unreadable file would pass for a removed one.
 */
function absent(error: NodeJS.ErrnoException): undefined {
  if (error.code !== "ENOENT" && error.code !== "ENOTDIR" && error.code !== "EISDIR") throw error
}

/** New formatting or another order of keys is no edit of a JSON file. */
function contentHash(name: string, text: string): string {
  if (!name.endsWith(".json")) return sha256(text)
  try {
    return contentFingerprint(parseJson(text))
  } catch {
    // Broken JSON is hashed as plain text, so that editing it is still noticed.
    return sha256(text)
  }
}

interface SourceNotice {
  warnings: Record<string, unknown>[]
  nextActions: Record<string, unknown>[]
}

/** Tells when the folder has changed since it was copied into the work. Changes nothing. */
export async function checkJobSource(job: JobRecord): Promise<SourceNotice> {
  const snapshot: SourceSnapshot | undefined = job.sourceSnapshot
  // Without a snapshot of the known version there is nothing to compare with, so the work gets no
  // warning.
  if (!job.codeDir || snapshot?.version !== 1) return { warnings: [], nextActions: [] }
  let present: Awaited<ReturnType<typeof readCodeDir>>
  try {
    present = await readCodeDir(job.codeDir)
  } catch (error) {
    // Only a missing folder becomes a warning; a path outside the workspace, for example, still
    // fails the call.
    if (!["FILE_NOT_FOUND", "ENOENT", "ENOTDIR"].includes((error as { code?: string }).code ?? "")) throw error
    return { warnings: [unavailable(job.codeDir)], nextActions: [] }
  }
  const files = await changedFiles(job, snapshot.files, present)
  return files.length ? newer(job.id, present.codeDir, files) : { warnings: [], nextActions: [] }
}

/**
 * Compares three states: the folder when copied, the folder now, and the work. If Card.tsx was
 * copied as "1" and now reads "2", it is listed until the work's own copy reads "2" as well.
 */
async function changedFiles(
  job: JobRecord,
  copied: Record<string, string>,
  { inputs, sourceSnapshot: { files: present } }: Awaited<ReturnType<typeof readCodeDir>>,
): Promise<string[]> {
  const changed: string[] = []
  // The union of both name lists covers files added since the copy as well as files removed.
  for (const name of [...new Set([...Object.keys(copied), ...Object.keys(present)])].sort()) {
    if (present[name] === copied[name]) continue
    // What somebody already brought into the work by hand is no news.
    const isGone = present[name] === undefined
    // The test for a removed file must come first: such a file has no text in inputs to hand on.
    if (isGone || present[name] !== (await hashInWork(job, name, inputs.get(name)!))) changed.push(name)
  }
  return changed
}

/**
 * Undefined means the work has no comparable copy. It equals no hash, so the file is reported as
 * changed.
 */
async function hashInWork(job: JobRecord, name: string, text: string): Promise<string | undefined> {
  if (name === "settings.json") return settingsHash(job.settings, text)
  const copy = await readText(join(jobPath(job.id), placeInWork(name)))
  return copy === undefined ? undefined : contentHash(name, copy)
}

/**
 * Must agree with where inputs are stored in a work: "package.json" is looked for at
 * "scenes/package.json", while "scenes/Chart.tsx" keeps its path.
 */
function placeInWork(name: string): string {
  if (name === "source.md") return "source.txt"
  const goesToScenes = !name.includes("/") && (isScript(name) || name.startsWith("package"))
  return goesToScenes ? `scenes/${name}` : name
}

/** The work's settings hold more than the folder's file: only the keys that the file names are compared. */
function settingsHash(settings: Record<string, unknown> = {}, text: string): string | undefined {
  try {
    // For a file {fps: 60} and settings {fps: 60, width: 1920}, only {fps: 60} is hashed, which
    // matches. A key that the work lacks is left out, so the hashes differ and the file is
    // reported.
    const names = Object.keys(parseJson(text)).filter(name => Object.hasOwn(settings, name))
    return contentFingerprint(Object.fromEntries(names.map(name => [name, settings[name]])))
  } catch {
    return undefined
  }
}

/**
 * Comes without a next action, because reading the same folder again would fail until it is
 * restored or another is named.
 */
function unavailable(codeDir: string) {
  return {
    code: "CODE_DIR_UNAVAILABLE",
    path: "codeDir",
    codeDir,
    message: "来源目录已移走或不可用，任务仍可使用已保存的副本",
    hint: "继续修改 jobs/ 内的副本并用 jobId 重编；要同步来源，请恢复原目录，或明确传新的 codeDir。",
  }
}

/**
 * The actions are given both inside the warning and beside it, and repeat the work's id and the
 * folder, so a caller can use them as they are.
 */
function newer(jobId: string, codeDir: string, files: string[]): SourceNotice {
  const nextActions = [
    { tool: "make_video", arguments: { jobId, codeDir }, hint: "明确传 codeDir，重新读取来源并更新原任务。" },
  ]
  const warning = {
    code: "CODE_DIR_NEWER",
    path: "codeDir",
    message: "来源目录已更新，当前任务仍使用之前的副本",
    codeDir,
    files,
    hint: `使用 make_video({jobId:${JSON.stringify(jobId)},codeDir:${JSON.stringify(codeDir)}}) 同步来源后重编。`,
    nextActions,
  }
  return { warnings: [warning], nextActions }
}
