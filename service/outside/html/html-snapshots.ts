// Each state of a project that a work has shown is a pair of folders: a byte copy, and the copy that is served. The
// user's own folder is never served and never written.
import { randomBytes } from "node:crypto"
import { mkdir, readdir, rm } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { SourceMode } from "../../../contracts/work/job-sources.ts"
import { writeJson } from "../../base/common.ts"
import { withFileLockInOrder } from "../../base/disk/file-lock.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { CLOCK_PATH } from "./html-clock.ts"
import { INLINE_PREFIX, prepareHtmlProject } from "./html-prepare.ts"
import { htmlProjectFiles } from "./reading/inventory.ts"
import { isPage } from "./reading/markup.ts"
import { isPartOfPages } from "./reading/watch-scope.ts"
import { copyOriginal, type KeptCopy } from "./serving/copies.ts"
import { type Bound, checkedBounds, type GivenBounds, HTML_BOUNDS } from "./works/bounds.ts"
import {
  externalSourceOf,
  foldersOf,
  type HtmlOrigin,
  type HtmlPreview,
  type HtmlPreviewOptions,
  htmlReviewTimeline,
  jobOf,
  PREPARATION,
  readHtmlJob,
  readPreviewRecord,
  servesNeighbours,
  sourceHtmlOf,
} from "./works/preview-record.ts"
import { type HtmlSource, inspectHtmlSource, requireUnchanged, unchangedSince } from "./works/source-stamp.ts"

export { htmlImportsDir, validateHtmlPreviewId } from "./works/preview-record.ts"
export { copyOriginal, htmlReviewTimeline, inspectHtmlSource }

export type SnapshotInput = GivenBounds &
  HtmlOrigin & { title?: string; mode?: SourceMode; importWarningCode?: string; page?: string }

export async function readHtmlPreview(id: string, options: HtmlPreviewOptions = {}) {
  const record = await readPreviewRecord(id, options)
  const externalSource = externalSourceOf(record)
  const root = join(foldersOf(id, options).html, record.snapshot ?? "files")
  const files = servesNeighbours(record) ? ownFiles(record) : record.files
  const sourceHtml = sourceHtmlOf(record)
  return { ...record, ...externalSource, files, kind: record.kind, sourceHtml, externalSource, root }
}

/** Until its next revision such a work plays from a copy that holds more than the page may have. */
function ownFiles({ files, watchFiles, entry }: HtmlPreview): string[] {
  const named = new Set([entry, ...(watchFiles ?? []).filter(name => isPartOfPages(name) && !isPage(name))])
  return files.filter(
    name => named.has(name) || name.startsWith(`${dirname(CLOCK_PATH)}/`) || name.includes(INLINE_PREFIX),
  )
}

export const removeFolder = (folder: string) => rm(folder, { recursive: true, force: true })

/** Makes the folders of the next revision and answers its record, which is not saved yet. A failure leaves nothing. */
export async function prepareSnapshot(
  source: string,
  id: string,
  options: HtmlPreviewOptions = {},
  input: SnapshotInput = {},
  previous?: HtmlPreview,
): Promise<HtmlPreview> {
  const page = input.page ?? previous?.page
  const state = await inspectHtmlSource(source, page)
  const { root: sourceRoot, watchFiles } = state
  const sourceIsDirectory = watchFiles === null
  const overrides = { ...previous?.overrides, ...checkedBounds(input) }
  const revision = (previous?.revision ?? 0) + 1
  const token = randomBytes(4).toString("hex")
  const names = { snapshot: `files-${revision}-${token}`, rawSnapshot: `source-${revision}-${token}` }
  const [output, raw] = Object.values(names).map(name => join(foldersOf(id, options).html, name))
  try {
    await copyOriginal(state, raw, previous && keptIn(foldersOf(id, options).html, previous, state))
    await requireUnchanged(source, state)
    // Its selector engine is slow to load, and most processes only read works.
    const { inferHtmlMetadata } = await import("./html-metadata.ts")
    const { durationSource, ...inferred } = await inferHtmlMetadata(await htmlProjectFiles(raw, state.entry))
    const bound = (name: Bound) => ({ ...inferred, ...overrides })[name] ?? HTML_BOUNDS[name].usual
    const copy = { source: raw, page: state.entry, isKeptCopy: true }
    const { entry, files, clockPath, importMaps, report } = await prepareHtmlProject({ ...copy, output }).catch(
      error => {
        throw Object.assign(error, { code: "HTML_PREPARE_FAILED", status: error.status ?? 422 })
      },
    )
    await requireUnchanged(source, state)

    const mode = input.mode ?? previous?.mode ?? "in-place"
    const record = {
      id,
      jobId: id,
      type: "html" as const,
      kind: "external-html" as const,
      title: input.title || previous?.title || basename(source),
      source,
      sourceRoot,
      sourceIsDirectory,
      ...(sourceIsDirectory && page && { page }),
      watchFiles,
      mode,
      watching: mode === "in-place",
      entry,
      files,
      clockPath,
      importMaps,
      preparation: PREPARATION,
      report: { ...report, sourceRoot },
      ...(report.hyperframes && { hyperframes: report.hyperframes }),
      fps: bound("fps"),
      durationSeconds: bound("durationSeconds"),
      width: bound("width"),
      height: bound("height"),
      hash: state.hash,
      sourceSignature: state.signature,
      copiedAt: state.at,
      revision,
      ...names,
      overrides,
      ...handedDown(input, previous),
      durationSource: overrides.durationSeconds === undefined ? durationSource : ("manual" as const),
      createdAt: previous?.createdAt ?? new Date().toISOString(),
      dir: sourceRoot,
    }
    return { ...record, externalSource: externalSourceOf(record) }
  } catch (error) {
    await Promise.allSettled([output, raw].map(removeFolder))
    throw error
  }
}

/** A save seldom touches the footage beside a page: what stayed the same is there already. */
function keptIn(folder: string, previous: HtmlPreview, state: HtmlSource): KeptCopy | undefined {
  const { rawSnapshot, sourceSignature: signature, copiedAt: at } = previous
  if (!rawSnapshot || at === undefined) return undefined
  const unchanged = unchangedSince({ signature, at }, state)
  return ({ relative }) => (unchanged.has(relative) ? join(folder, rawSnapshot, relative) : undefined)
}

function handedDown(input: SnapshotInput, previous?: HtmlPreview): HtmlOrigin & { importWarningCode?: string } {
  const fields = ["originDir", "originSource", "originEntry", "importWarningCode"] as const
  return Object.fromEntries(fields.map(name => [name, input[name] ?? previous?.[name]]).filter(([, value]) => value))
}

/** The work's record comes last, so that a work in the list always has a picture. */
export async function saveSnapshot(
  record: HtmlPreview,
  options: HtmlPreviewOptions = {},
  previousJob: JobRecord | null = null,
): Promise<JobRecord> {
  const { id } = record
  const { all, html, work } = foldersOf(id, options)
  if (previousJob && !(await isFile(join(work, "job.json")))) {
    throw failure("JOB_NOT_FOUND", { status: 404 })
  }
  await mkdir(work, { recursive: true })
  const before = await readPreviewRecord(id, options).catch(() => null)
  const job = await withFileLockInOrder(join(work, ".patch.lock"), async () => {
    // A snapshot takes its time, in which the user may have renamed or hidden the work.
    const stored = (await readHtmlJob(id, options)) ?? previousJob
    const saved = record.title === before?.title && stored?.title ? { ...record, title: stored.title } : record
    const job = jobOf(saved, stored, all)
    await writeJson(join(html, "preview.json"), saved)
    await writeJson(join(work, "timeline.json"), htmlReviewTimeline(saved))
    await writeJson(join(work, "job.json"), job)
    return job
  })
  if (before && before.snapshot !== record.snapshot) {
    await keepOnly(servesNeighbours(before) ? [record] : [record, before], html)
  }
  return job
}

/** The pair before the newest stays for viewers that still play it. What cannot be removed is tried again next time. */
async function keepOnly(records: HtmlPreview[], folder: string): Promise<void> {
  const kept = records.flatMap(({ snapshot, rawSnapshot }) => [snapshot, rawSnapshot])
  const names = await readdir(folder).catch(() => [])
  const old = names.filter(name => /^(?:files|source)-\d+-[0-9a-f]{8}$/.test(name) && !kept.includes(name))
  await Promise.allSettled(old.map(name => removeFolder(join(folder, name))))
}
