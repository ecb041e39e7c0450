// The record of an HTML work (preview.json), where it lies, and what the work's other records take from it.
import { basename, join } from "node:path"
import { codeOf, refusal } from "../../../../contracts/failure.ts"
import type { TimelineIndex } from "../../../../contracts/film/timeline-index.ts"
import type {
  HtmlDurationSource,
  HtmlInspectionReport,
  HyperframesInspection,
} from "../../../../contracts/work/html-report.ts"
import type { JobRecord } from "../../../../contracts/work/job.ts"
import type { RefreshWarning, SourceMode } from "../../../../contracts/work/job-sources.ts"
import type { VideoSettings } from "../../../../contracts/workbench/settings.ts"
import { readJson } from "../../../base/common.ts"
import { withRecoverableFileLock } from "../../../base/disk/file-lock.ts"
import { dataDir, jobsDir } from "../../../base/disk/paths.ts"
import type { Bounds } from "./bounds.ts"

/** Of a copy: the project that it was made from. */
export type HtmlOrigin = { originDir?: string; originSource?: string; originEntry?: string }

export interface HtmlPreview extends Bounds, HtmlOrigin {
  id: string
  jobId: string
  type: "html"
  kind: "external-html"
  title: string
  /** The page or folder that the work reads from. */
  source: string
  sourceRoot: string
  sourceIsDirectory: boolean
  /** Of a folder: the page that the user chose in it, in place of its first. */
  page?: string
  watchFiles: string[] | null
  mode: SourceMode
  watching: boolean
  entry: string
  files: string[]
  clockPath: string
  importMaps?: string[]
  preparation?: number
  report: HtmlInspectionReport
  hyperframes?: HyperframesInspection
  hash: string
  sourceSignature: string
  /** When its files were copied. Missing in works that were made when a single page was served with all its neighbours. */
  copiedAt?: number
  revision: number
  /** The folder that is served, and the byte copy that it was made from. Early works lack both names. */
  snapshot?: string
  rawSnapshot?: string
  /** What the user gave wins over what is inferred. */
  overrides: Partial<Bounds>
  importWarningCode?: string
  durationSource: HtmlDurationSource
  createdAt: string
  dir: string
  externalSource: ReturnType<typeof externalSourceOf>
  refreshWarning?: RefreshWarning
}

export interface HtmlPreviewOptions {
  /** The folder of all HTML works' snapshots. */
  directory?: string
  jobsDirectory?: string
  now?: () => number
  /** How long a changed source must stand still, in milliseconds; wins over `stabilityMilliseconds`. */
  stableFor?: number
  stabilityMilliseconds?: number
  /** Hears how many milliseconds are left to wait. */
  onUnstable?: (milliseconds: number) => void
  importWarningCode?: string
}

export const htmlImportsDir = () => join(dataDir(), "external-html")

export const isHtmlPreviewId = (id: unknown): id is string => typeof id === "string" && /^html-[0-9a-f]{24}$/.test(id)

export function validateHtmlPreviewId(id: unknown): asserts id is string {
  if (!isHtmlPreviewId(id)) throw refusal("HTML_ID_INVALID")
}

export function foldersOf(id: string, { directory, jobsDirectory }: HtmlPreviewOptions) {
  validateHtmlPreviewId(id)
  const all = directory ?? htmlImportsDir()
  return {
    all,
    html: join(all, id),
    work: join(jobsDirectory ?? (directory ? join(directory, "jobs") : jobsDir()), id),
  }
}

export async function readPreviewRecord(id: string, options: HtmlPreviewOptions): Promise<HtmlPreview> {
  try {
    return await readJson(join(foldersOf(id, options).html, "preview.json"))
  } catch (error) {
    throw codeOf(error) === "ENOENT" ? refusal("HTML_COPY_MISSING", { status: 404 }) : error
  }
}

/** One that cannot be read counts as none: the next revision writes it anew. */
export const readHtmlJob = (id: string, options: HtmlPreviewOptions): Promise<JobRecord | null> =>
  readJson(join(foldersOf(id, options).work, "job.json")).catch(() => null)

/** Every change of an existing work happens in here, on the records as they stand then. */
export async function withRefreshLock<T>(
  id: string,
  options: HtmlPreviewOptions,
  change: (record: HtmlPreview, job: JobRecord | null) => Promise<T>,
): Promise<T> {
  // The lock would make a folder for a work that doesn't exist.
  await readPreviewRecord(id, options)
  return withRecoverableFileLock(join(foldersOf(id, options).html, "refresh.lock"), async () =>
    change(await readPreviewRecord(id, options), await readHtmlJob(id, options)),
  )
}

/** Raise it when pages come to be served in another form: works that were prepared before are then prepared anew. */
export const PREPARATION = 2

export const servesNeighbours = ({ copiedAt, sourceIsDirectory }: HtmlPreview) =>
  copiedAt === undefined && !sourceIsDirectory

/** What stands for the work's source in a copy of its files. */
export const sourceIn = (copy: string, { sourceIsDirectory, entry }: { sourceIsDirectory: boolean; entry: string }) =>
  sourceIsDirectory ? copy : join(copy, entry)

export const originOf = (record: HtmlPreview): Required<HtmlOrigin> => ({
  originDir: record.originDir ?? record.sourceRoot,
  originSource: record.originSource ?? record.source,
  originEntry: record.originEntry ?? record.entry,
})

type SourceFields = HtmlOrigin & {
  sourceRoot: string
  mode: SourceMode
  source: string
  entry: string
  sourceIsDirectory: boolean
  watchFiles: string[] | null
  importWarningCode?: string
}

export function externalSourceOf(record: SourceFields) {
  const { sourceRoot, mode, source, entry, sourceIsDirectory, watchFiles, importWarningCode } = record
  const { originDir, originSource, originEntry } = record
  return {
    kind: "html" as const,
    dir: sourceRoot,
    mode,
    watching: mode === "in-place",
    source,
    entry,
    sourceIsDirectory,
    ...(watchFiles && { watchFiles }),
    ...(originDir && { originDir, originSource, originEntry }),
    ...(importWarningCode && { importWarningCode }),
  }
}

export function sourceHtmlOf(record: HtmlPreview) {
  const { source, sourceRoot, width, height, fps, durationSeconds, hash, revision, hyperframes } = record
  const picture = { width, height, fps, durationSeconds, hash, revision, ...(hyperframes && { hyperframes }) }
  return { ...externalSourceOf(record), path: source, root: sourceRoot, ...picture }
}

export function jobOf(record: HtmlPreview, previous: JobRecord | null, directory: string): JobRecord {
  const { id, title, fps, width, height } = record
  const now = new Date().toISOString()
  const silent = { narration: false, presenter: false, musicFile: "library:none", brandOutro: "off" }
  return {
    ...(previous as JobRecord),
    schemaVersion: 2,
    id,
    kind: "external-html",
    title,
    sourceKind: record.hyperframes ? "hyperframes" : "html",
    originalName: basename(record.source),
    createdAt: previous?.createdAt ?? record.createdAt,
    updatedAt: now,
    compiledAt: now,
    status: "compiled",
    stage: "HTML 动画可以即时播放",
    stageKey: "compiled",
    progress: 100,
    hasStoryboard: false,
    duration: record.durationSeconds,
    sourceHtml: sourceHtmlOf(record),
    externalSource: externalSourceOf(record),
    importWarningCode: record.importWarningCode ?? null,
    refreshWarning: record.refreshWarning ?? null,
    htmlPreviewDirectory: directory,
    revision: record.revision,
    beforeRef: null,
    report: null,
    settings: { ...previous?.settings, fps, width, height, ...silent } as VideoSettings,
  }
}

/** One scene, for notes and for finding a second. */
export function htmlReviewTimeline(record: HtmlPreview): TimelineIndex {
  const { title, fps, width, height, sourceRoot, entry } = record
  const totalFrames = Math.ceil(record.durationSeconds * fps)
  const totalSeconds = totalFrames / fps
  const clips = record.hyperframes?.clips
  const whole = { startFrame: 0, endFrame: totalFrames, start: 0, end: totalSeconds }
  return {
    version: 1,
    fps,
    width,
    height,
    totalFrames,
    totalSeconds,
    external: { kind: "html", sourceDir: sourceRoot, entry },
    ...(clips?.length ? { clips } : {}),
    scenes: [
      { id: "html", index: 0, title, ...whole, sourceFile: join(sourceRoot, entry), sentences: [], captions: [] },
    ],
  }
}
