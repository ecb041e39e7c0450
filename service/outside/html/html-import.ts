// A page or a folder becomes a work: one that follows it, or one that owns a copy of it.
import { randomBytes } from "node:crypto"
import { mkdir, readdir, realpath, stat } from "node:fs/promises"
import { basename, isAbsolute, join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { withRecoverableFileLock } from "../../base/disk/file-lock.ts"
import { noteUnfinished } from "../../base/processes/unfinished.ts"
import { refreshHtmlPreview } from "./html-refresh.ts"
import { prepareSnapshot, readHtmlPreview, removeFolder, type SnapshotInput, saveSnapshot } from "./html-snapshots.ts"
import { htmlProjectFiles } from "./reading/inventory.ts"
import { copyOriginal } from "./serving/copies.ts"
import {
  foldersOf,
  type HtmlPreview,
  type HtmlPreviewOptions,
  htmlImportsDir,
  isHtmlPreviewId,
  readHtmlJob,
  readPreviewRecord,
  sourceIn,
  withRefreshLock,
} from "./works/preview-record.ts"
import { inspectHtmlSource, requireUnchanged } from "./works/source-stamp.ts"

/** With a folder may come the `page` in it that was meant. */
export type HtmlImportInput = SnapshotInput & { source: string }

/**
 * In copied mode each call makes a new work. In place, the opened path first looks for a work that
 * already follows it, and a new one is made if there is none.
 */
export async function importHtmlPreview(input: HtmlImportInput, options: HtmlPreviewOptions = {}) {
  if (typeof input?.source !== "string" || !isAbsolute(input.source)) {
    throw refusal("HTML_PATH_REQUIRED")
  }
  const { mode = "in-place" } = input
  if (mode !== "in-place" && mode !== "copied") throw refusal("HTML_MODE_INVALID")
  const source = await realpath(input.source)
  const directory = options.directory ?? htmlImportsDir()
  await mkdir(directory, { recursive: true })
  if (mode === "copied") return createWork(source, input, options)

  const first = await firstPage(source, input.page)
  // The lock is named by the first page's real path, so a folder and the page it begins with wait
  // for the same lock. Search and creation both happen inside it; otherwise two openings at once
  // could each find nothing and make two works.
  return withRecoverableFileLock(join(directory, `open-${sha256(first)}.lock`), async () => {
    const work = await workFollowing(source, first, directory, options)
    return work ? reuseWork(work, source, input, options) : createWork(source, input, options)
  })
}

async function firstPage(source: string, page?: string): Promise<string> {
  if (!(await stat(source)).isDirectory()) return source
  const { root, entry } = await htmlProjectFiles(source, page)
  // The entry may itself be a link, so it is resolved again before it serves as a key.
  return realpath(join(root, entry))
}

/** A folder and the page that it begins with are one work, whichever of them was opened first. */
async function workFollowing(source: string, first: string, directory: string, options: HtmlPreviewOptions) {
  // A path that no longer resolves gives null, which equals no place: a work whose source has gone
  // is passed over instead of ending the search.
  const leadsTo = async (path: string, place: string) => (await realpath(path).catch(() => null)) === place
  let samePage: HtmlPreview | undefined
  for (const id of (await readdir(directory)).filter(isHtmlPreviewId)) {
    const record = await readPreviewRecord(id, options).catch(() => null)
    if (!record || record.mode === "copied") continue
    const isSameSource = !record.page && (await leadsTo(record.source, source))
    // A work on the very same source is returned at once. One that merely begins with the same
    // page is kept as second choice, the first such winning, while the search goes on. The job is
    // read after these checks, and a hidden or absent one rules the work out.
    if (!isSameSource && (samePage || !(await leadsTo(join(record.sourceRoot, record.entry), first)))) continue
    const job = await readHtmlJob(id, options)
    if (!job || job.hidden) continue
    if (isSameSource) return record
    samePage = record
  }
  return samePage
}

/** Opening the folder of a page widens its work to the whole folder; opening the page does not narrow it again. */
async function reuseWork(work: HtmlPreview, source: string, input: HtmlImportInput, options: HtmlPreviewOptions) {
  const { id, entry, sourceIsDirectory } = work
  const { fps, durationSeconds, width, height, title } = input
  // With a work on /a/index.html, opening /a gives a different real path and widens it; opening
  // the page again gives the same path and does not.
  const isWidened = !sourceIsDirectory && source !== (await realpath(work.source))
  if (isWidened || [fps, durationSeconds, width, height, title].some(value => value !== undefined)) {
    const change = isWidened ? { ...input, page: entry } : { ...input, page: undefined }
    // The record and job used here are those handed over under the lock, since `work` was read
    // before it was taken.
    await withRefreshLock(id, options, async (record, job) =>
      saveSnapshot(
        await prepareSnapshot(isWidened ? source : record.source, id, options, change, record),
        options,
        job,
      ),
    )
  } else await refreshHtmlPreview(id, { ...options, stableFor: 0 })
  return { ...(await readHtmlPreview(id, options)), job: (await readHtmlJob(id, options)) as JobRecord }
}

async function createWork(chosen: string, input: HtmlImportInput, options: HtmlPreviewOptions) {
  const id = `html-${randomBytes(12).toString("hex")}`
  const { html, work } = foldersOf(id, options)
  const release = noteUnfinished(work, html)
  try {
    await mkdir(html)
    const { source, ...origin } = input.mode === "copied" ? await ownCopy(chosen, html, input) : { source: chosen }
    // The name comes from the path as it was given, so a link named demo gives the title demo
    // whatever it leads to. An empty title counts as none.
    const title = input.title || basename(input.source)
    const job = await saveSnapshot(await prepareSnapshot(source, id, options, { ...input, ...origin, title }), options)
    return { ...(await readHtmlPreview(id, options)), job }
  } catch (error) {
    // Both removals are awaited and their failures swallowed, so the caller gets the error that
    // stopped the work. The release comes after this cleanup.
    await Promise.allSettled([html, work].map(removeFolder))
    throw error
  } finally {
    release()
  }
}

async function ownCopy(chosen: string, folder: string, input: HtmlImportInput) {
  const state = await inspectHtmlSource(chosen, input.page)
  const { root, entry, watchFiles } = state
  const owned = join(folder, "project")
  await copyOriginal(state, owned)
  // The state was taken before the copy and is checked after it, so the check spans the whole time
  // of copying.
  await requireUnchanged(chosen, state)
  // An origin that came with the input goes before the path copied from here.
  const { originDir = root, originSource = chosen, originEntry = entry } = input
  const source = await realpath(sourceIn(owned, { sourceIsDirectory: watchFiles === null, entry }))
  return { source, originDir, originSource, originEntry }
}
