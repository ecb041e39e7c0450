// A version goes to its places file by file. So what is under way is on record: when its process was killed, whoever has
// the versions' lock next takes it back, and no work stays with scenes of two versions.
import { existsSync } from "node:fs"
import { mkdir, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { contentFingerprint, jsonText, readJson } from "../../base/common.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { getJob, jobPath, patchJob } from "../jobs/job-store.ts"
import { collectSources, type SourceFiles, writeSources } from "./version-files.ts"

type State = Pick<JobRecord, "settings"> & { files: SourceFiles }

interface Restore {
  before: State & Pick<JobRecord, "beforeRef" | "compilationToken">
  after: State
}

const recordOf = (id: string) => join(jobPath(id), "versions", "restoring.json")

export const isRestoreCutOff = (id: string) => existsSync(recordOf(id))

/** Under the versions' lock, as the others here. */
export async function noteRestore(id: string, restore: Restore): Promise<void> {
  await mkdir(dirname(recordOf(id)), { recursive: true })
  await replaceFile(recordOf(id), jsonText(restore))
}

export const strikeRestore = (id: string) => rm(recordOf(id), { force: true })

/** Whatever is not as the restore would leave it was somebody else's, who has gone on since. */
export async function takeBackRestore(id: string): Promise<void> {
  if (!isRestoreCutOff(id)) return
  const restore = await readJson<Restore>(recordOf(id)).catch(error => {
    if (!(error instanceof SyntaxError)) throw error
  })
  // Flushed before the first file was touched: half a record tells that nothing was.
  if (!restore) return strikeRestore(id)
  const { before, after } = restore
  const { settings, compilationToken } = await getJob(id)
  // The new picture is under way or there: all that was missing is the answer.
  if (compilationToken !== before.compilationToken) return strikeRestore(id)
  const present = await collectWorkSources(jobPath(id))
  const paths = Object.keys({ ...before.files, ...after.files })
  const changed = paths.filter(path => present[path] === after.files[path] && present[path] !== before.files[path])
  const only = (files: SourceFiles) =>
    Object.fromEntries(changed.flatMap(path => (path in files ? [[path, files[path]]] : [])))
  await writeSources(jobPath(id), only(before.files), only(present))

  if (contentFingerprint(settings) === contentFingerprint(after.settings)) {
    await patchJob(id, { settings: before.settings, beforeRef: before.beforeRef ?? null })
  }
  await strikeRestore(id)
}

async function collectWorkSources(folder: string): Promise<SourceFiles> {
  const files: SourceFiles = {}
  for (const path of ["storyboard.json", "source.txt", "scenes"]) await collectSources(folder, path, files)
  return files
}
