// The store edition may lose its grant of a project's folder between two starts. The work then plays from its own copy.
import { realpath } from "node:fs/promises"
import { join } from "node:path"
import { type Fields, isRecord } from "../../contracts/values.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { ExternalSource } from "../../contracts/work/job-sources.ts"
import { readJson, writeJson } from "../base/common.ts"
import { isInside } from "../base/disk/is-inside.ts"
import { jobsDir } from "../base/disk/paths.ts"
import { fallbackHtmlAccess } from "../outside/html/html-refresh.ts"
import { outsideSourceOf } from "../outside/source-state.ts"
import { jobPath, mutateJob } from "../workspace/jobs/job-store.ts"
import { recordIn, workIds } from "./watched-works.ts"

/**
 * The name is also the field name: both ways of detaching pass it on as a shorthand property, so
 * renaming it would change what is recorded.
 */
const importWarningCode = "EXTERNAL_BOOKMARK_UNAVAILABLE"

/** `failed` are the folders whose access could not be restored, `allowedRoots` those that are granted now. */
export async function fallbackExternalAccess(
  failed: string[] = [],
  { allowedRoots = [] }: { allowedRoots?: string[] } = {},
): Promise<void> {
  const root = jobsDir()
  for (const id of await workIds(root)) {
    const job = await recordIn(root, id)
    const source = job && outsideSourceOf(job)
    // A work that already plays from its copy is passed over, so running this at each start does
    // no harm.
    if (!job || !source?.dir || source.mode === "copied") continue
    // A grant may name the folder by its real path or through a link, so both spellings are
    // compared. When the path can't be resolved, the recorded one stands in.
    const real = await realpath(source.dir).catch(() => source.dir)
    const isGranted = allowedRoots.some(folder => isInside(folder, real))
    // Being granted now is not enough if restoring the access failed. With no allowed roots at
    // all, no work counts as granted.
    if (isGranted && !failed.includes(source.dir) && !failed.includes(real)) continue
    if (source.kind === "html") await detachHtml(job, root)
    else if (source.kind === "remotion") await detachProject(id, source)
  }
}

async function detachHtml({ id, htmlPreviewDirectory: directory }: JobRecord, jobsDirectory: string): Promise<void> {
  await fallbackHtmlAccess(id, { directory, jobsDirectory, importWarningCode })
}

async function detachProject(id: string, { source = "source" }: ExternalSource): Promise<void> {
  const copy = join(jobPath(id), "external", source)
  const pointToCopy = ({ external }: { external?: unknown }) => {
    if (!isRecord(external) || external.kind !== "remotion") return
    const { projectDir: recorded } = external
    // A recorded project folder that already lies inside the copy, such as a subfolder of it, is
    // kept. Any other path is replaced by the top of the copy.
    const projectDir = typeof recorded === "string" && isInside(copy, recorded) ? recorded : copy
    Object.assign(external, { mode: "copied", projectDir, sourceDir: projectDir })
  }
  for (const name of ["project.json", "timeline.json"]) {
    const file = join(jobPath(id), name)
    const film = await readJson<Fields>(file).catch(() => null)
    if (!isRecord(film)) continue
    // The film and each of its scenes may carry a reference of their own, and all of them have to
    // move.
    for (const part of [film, ...(Array.isArray(film.scenes) ? film.scenes : [])]) pointToCopy(part)
    await writeJson(file, film)
  }
  // The job record comes last, since its mode marks the work as detached. A run that breaks off
  // before this leaves that mark unset.
  await mutateJob(id, job => {
    pointToCopy(job)
    // An origin recorded earlier is kept; otherwise the folder that is being given up becomes the
    // origin.
    const { dir, originDir = dir } = job.externalSource!
    const externalSource = { ...job.externalSource!, mode: "copied" as const, dir: copy, originDir }
    return { ...job, externalSource, importWarningCode, refreshWarning: null }
  })
}
