// Changes of an HTML work: its source was saved, the user gave it other bounds, or its folder is out of reach.

import { randomBytes } from "node:crypto"
import { mkdir, realpath } from "node:fs/promises"
import { join } from "node:path"
import { codeOf } from "../../../contracts/failure.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { readJson } from "../../base/common.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { isActive } from "../../workspace/jobs/job-record.ts"
import { prepareSnapshot, readHtmlPreview, removeFolder, saveSnapshot } from "./html-snapshots.ts"
import { copyOriginal } from "./serving/copies.ts"
import { checkedBounds, type GivenBounds } from "./works/bounds.ts"
import {
  externalSourceOf,
  foldersOf,
  type HtmlPreview,
  type HtmlPreviewOptions,
  originOf,
  PREPARATION,
  readHtmlJob,
  readPreviewRecord,
  servesNeighbours,
  sourceIn,
  withRefreshLock,
} from "./works/preview-record.ts"
import { inspectHtmlSource, requireUnchanged } from "./works/source-stamp.ts"

const STABLE_FOR_MS = 1000
const CLASSIFIED = ["HTML_SOURCE_WRITING", "HTML_SOURCE_INACCESSIBLE", "HTML_PREPARE_FAILED"]

const RAW_SNAPSHOT_MISSING = {
  code: "HTML_RAW_SNAPSHOT_MISSING",
  message:
    "原目录未获授权，已停止监听并保留当前画面；旧作品没有原始源码快照，暂时无法建立可编辑副本。重新授权或打开原工程可恢复。",
}

/** By a work's folder: the state in which this process last saw its changed source, and since when. */
const observations = new Map<string, { signature: string; at: number }>()

export const isOutOfReach = (error: unknown) => ["ENOENT", "ENOTDIR", "EACCES", "EPERM"].includes(codeOf(error) ?? "")

/** Gives the error itself the code and the status by which callers tell what to do. */
export function htmlRefreshError<Failure extends Error & { status?: number }>(error: Failure): Failure {
  if (CLASSIFIED.includes(codeOf(error) ?? "")) return error
  const [code, status] = isOutOfReach(error) ? ["HTML_SOURCE_INACCESSIBLE", 404] : ["HTML_PREPARE_FAILED", 422]
  return Object.assign(error, { code, status: error.status ?? status })
}

function classified(error: Error): never {
  throw htmlRefreshError(error)
}

const isHeld = (record: HtmlPreview, job: JobRecord | null) =>
  record.refreshWarning?.code === RAW_SNAPSHOT_MISSING.code || (job !== null && isActive(job.status))

/** The renewed work, or null when there is nothing new yet. After a failure the work plays on as it was. */
export async function refreshHtmlPreview(id: string, options: HtmlPreviewOptions = {}): Promise<JobRecord | null> {
  const seen = await readPreviewRecord(id, options)
  if (isHeld(seen, await readHtmlJob(id, options))) return null
  const { html, work } = foldersOf(id, options)
  const { hash, signature } = await inspectHtmlSource(seen.source, seen.page).catch(classified)
  const isSame = hash === seen.hash
  if (isSame && !servesNeighbours(seen) && seen.preparation === PREPARATION) {
    observations.delete(html)
    return null
  }
  const wait = isSame ? 0 : timeToSettle(html, signature, options)
  if (wait > 0) {
    options.onUnstable?.(wait)
    return null
  }

  return withRefreshLock(id, options, async (record, job) => {
    if (isHeld(record, job) || record.snapshot !== seen.snapshot) return null
    const next = await prepareSnapshot(record.source, id, options, {}, record).catch(classified)
    if (!job) await mkdir(work, { recursive: true })
    if (!isSame) await focusLatestNote(work, next)
    const saved = await saveSnapshot(next, options, job)
    observations.delete(html)
    return saved
  })
}

function timeToSettle(folder: string, signature: string, options: HtmlPreviewOptions): number {
  const now = (options.now ?? Date.now)()
  const known = observations.get(folder)
  const observation = known?.signature === signature ? known : { signature, at: now }
  observations.set(folder, observation)
  return (options.stableFor ?? options.stabilityMilliseconds ?? STABLE_FOR_MS) - (now - observation.at)
}

async function focusLatestNote(work: string, { durationSeconds, fps }: HtmlPreview): Promise<void> {
  const review = await readJson(join(work, "review.json")).catch(() => null)
  const note = Array.isArray(review?.notes) ? review.notes.at(-1) : undefined
  // Another tool's note knows its second, but no scene and no offset in one.
  const noted = note?.sceneId === null ? note.t : (note?.offset ?? note?.t)
  const focus = {
    atSeconds: Math.max(0, Math.min(Number(noted) || 0, durationSeconds - 1 / fps)),
    sceneId: "html",
    openPreview: false,
    sourceRefresh: true,
    afterCompile: false,
    ...(note && { noteIds: [note.id] }),
    at: new Date().toISOString(),
  }
  // A work that was deleted meanwhile stays deleted.
  await unlessMissing(replaceFile(join(work, "focus.json"), `${JSON.stringify(focus)}\n`))
}

type BoundsChange = Omit<GivenBounds, "fps"> & {
  /** The running page measured the duration; the user's and the author's word count for more. */
  durationInferred?: unknown
}

/** The same files play on with the new bounds. */
export function updateHtmlPreview(id: string, input: BoundsChange = {}, options: HtmlPreviewOptions = {}) {
  return withRefreshLock(id, options, async (record, job) => {
    const isInferred = input.durationInferred === true
    const isOverruled = isInferred && ["manual", "metadata"].includes(record.durationSource)
    const { width, height, durationSeconds } = input
    const changes = checkedBounds({ width, height, ...(!isOverruled && { durationSeconds }) })
    if (Object.keys(changes).length) {
      const overrides = { ...record.overrides, ...changes }
      const next = { ...record, ...changes, overrides, revision: record.revision + 1 }
      if (changes.durationSeconds !== undefined) {
        next.durationSource = isInferred ? "runtime" : "manual"
        if (isInferred) delete overrides.durationSeconds
      }
      await saveSnapshot(next, options, job)
    }
    return readHtmlPreview(id, options)
  })
}

/** Makes the work the owner of its files, with its notes and its picture as they are. */
export function fallbackHtmlAccess(id: string, options: HtmlPreviewOptions = {}): Promise<JobRecord | null> {
  return withRefreshLock(id, options, async (record, job) => {
    if (record.mode === "copied") return job
    const next: HtmlPreview = {
      ...record,
      mode: "copied",
      watching: false,
      revision: record.revision + 1,
      ...originOf(record),
      importWarningCode: options.importWarningCode ?? "EXTERNAL_BOOKMARK_UNAVAILABLE",
      // The served files carry code of ours, and are never offered as the project's source.
      ...(record.rawSnapshot
        ? await ownCopy(record, record.rawSnapshot, foldersOf(id, options).html)
        : { refreshWarning: RAW_SNAPSHOT_MISSING }),
    }
    return saveSnapshot({ ...next, externalSource: externalSourceOf(next) }, options, job)
  })
}

async function ownCopy(record: HtmlPreview, rawSnapshot: string, folder: string) {
  const raw = sourceIn(join(folder, rawSnapshot), record)
  const owned = join(await realpath(folder), `project-${randomBytes(4).toString("hex")}`)
  try {
    const state = await inspectHtmlSource(raw, record.page)
    await copyOriginal(state, owned)
    await requireUnchanged(raw, state)
  } catch (error) {
    await removeFolder(owned)
    throw error
  }
  const report = { ...record.report, sourceRoot: owned }
  return { source: sourceIn(owned, record), sourceRoot: owned, dir: owned, report }
}
