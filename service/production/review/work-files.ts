// How a review keeps files of a work and puts them back. A process that is killed on the way leaves every file whole.
import { constants, copyFile, mkdir, rename, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { withFileLockInOrder } from "../../base/disk/file-lock.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"

/** The fields of a work's record that belong to its picture. */
export const COMPILED_STATE = [
  "status",
  "stage",
  "stageKey",
  "progress",
  "duration",
  "compiledAt",
  "compilationToken",
  "compilationReport",
  "summary",
  "verification",
  "runtimeErrors",
  "pictureVersion",
  "contentVersion",
  "workRevision",
  "beforeRef",
  "audioPending",
  "audioReadyAt",
  "error",
  "errorDetail",
] as const

export type Copy = (from: string, to: string) => Promise<unknown>

/** The lock of every change of the work's record. It cannot be taken twice: no `patchJob` inside. */
export const withWorkLocked = <T>(jobDir: string, action: () => Promise<T>): Promise<T> =>
  withFileLockInOrder(join(jobDir, ".patch.lock"), action)

export const readWork = (folder: string) => readJson<JobRecord>(join(folder, "job.json"))

/** For the holder of the work's lock. */
export async function rewriteWork(jobDir: string, fields: Partial<Record<keyof JobRecord, unknown>>): Promise<void> {
  const job = await readWork(jobDir)
  await writeJson(join(jobDir, "job.json"), { ...job, ...fields, updatedAt: new Date().toISOString() })
}

const clone: Copy = (from, to) => copyFile(from, to, constants.COPYFILE_FICLONE)

/** Answers the files that were there. */
export async function copyFiles(from: string, to: string, files: string[], copy = clone): Promise<string[]> {
  const copied: string[] = []
  await mkdir(to, { recursive: true })
  for (const file of files) {
    await mkdir(dirname(join(to, file)), { recursive: true })
    if (await unlessMissing(copy(join(from, file), join(to, file)).then(() => true))) copied.push(file)
  }
  return copied
}

export async function withStaging<T>(folder: string, action: (folder: string) => Promise<T>): Promise<T> {
  try {
    return await action(folder)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

const turnOf = (file: string) => (file === "project.json" ? 2 : file.includes("/") ? 0 : 1)

/** Modules come before the storyboard that names them and go after it; the picture changes when all of it is there. */
export async function publishFiles(staging: string, jobDir: string, files: string[], present: string[]) {
  for (const file of [...files].sort((a, b) => turnOf(a) - turnOf(b))) {
    await mkdir(dirname(join(jobDir, file)), { recursive: true })
    await rename(join(staging, file), join(jobDir, file))
  }
  for (const file of present) if (!files.includes(file)) await rm(join(jobDir, file), { force: true })
}
