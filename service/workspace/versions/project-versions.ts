// Copies of a work's picture from before an agent's change: what the comparison of before and after shows.

import { mkdir, readdir, readFile, rm, stat, utimes } from "node:fs/promises"
import { join } from "node:path"
import { codeOf, failure } from "../../../contracts/failure.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import type { AgentComparison } from "../../../contracts/work/job.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { jobPath } from "../jobs/job-store.ts"

const REF = /^[a-f0-9]{16}$/
export const KEEP_VERSIONS = 12

export const projectRef = (text: string): string => sha256(text).slice(0, 16)

const isMissing = (error: unknown) => codeOf(error) === "ENOENT"

/** Keeps the work's present picture; null when it has none. */
export async function snapshotProject(jobId: string): Promise<string | null> {
  let text: string
  try {
    text = await readFile(join(jobPath(jobId), "project.json"), "utf8")
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
  const ref = projectRef(text)
  const folder = join(jobPath(jobId), "versions")
  const file = join(folder, `${ref}.json`)
  await mkdir(folder, { recursive: true })
  const now = new Date()
  try {
    await utimes(file, now, now)
  } catch (error) {
    if (!isMissing(error)) throw error
    await replaceFile(file, text)
  }
  await prune(folder, ref)
  return ref
}

/** The folder also holds the work's source versions, which are none of ours. */
async function prune(folder: string, current: string): Promise<void> {
  const names = (await readdir(folder)).filter(name => /^[a-f0-9]{16}\.json$/.test(name) && name !== `${current}.json`)
  const others = await Promise.all(
    names.map(async name => ({
      name,
      time: await stat(join(folder, name)).then(
        found => found.mtimeMs,
        () => 0,
      ),
    })),
  )
  others.sort((a, b) => b.time - a.time)
  for (const { name } of others.slice(KEEP_VERSIONS - 1)) await rm(join(folder, name), { force: true })
}

export async function readProjectVersion(jobId: string, ref: unknown): Promise<VideoProject> {
  if (typeof ref !== "string" || !REF.test(ref)) {
    throw failure("COMPARED_VERSION_INVALID", { code: "VERSION_INVALID", status: 400 })
  }
  try {
    return JSON.parse(await readFile(join(jobPath(jobId), "versions", `${ref}.json`), "utf8"))
  } catch (error) {
    if (!isMissing(error)) throw error
    throw failure("COMPARED_VERSION_MISSING", { code: "VERSION_MISSING", status: 404, cause: error })
  }
}

interface ComparedCompile {
  agentChange?: boolean
  beforeRef?: string | null
  /** The new project.json. */
  afterText: string
  compilationToken: string
  at: string
}

/** Null when there is nothing to compare: no agent's change, or a picture that stayed the same. */
export function agentComparisonForCompile(compile: ComparedCompile): AgentComparison | null {
  const { agentChange = false, beforeRef, afterText, compilationToken, at } = compile
  if (agentChange !== true || !beforeRef || beforeRef === projectRef(afterText)) return null
  return { ref: beforeRef, source: "agent", changeId: compilationToken, at }
}
