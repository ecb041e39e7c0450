// Whether the user has seen the picture that a work has now. These are facts beside the work's record: failing to write
// one never stops a player.

import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { replaceFileSync } from "../../base/disk/replace-file.ts"
import { jobPath } from "./job-store.ts"
import {
  type ContentRevision,
  type PresentationRecord,
  type PresentationState,
  readPresentationRecords,
} from "./presentation.ts"

export const DELIVERY_FILE = "delivery.json"

interface DeliveryRecord {
  openedAt: string
  revision?: string | number
  compilationToken?: string
}

type Work = Partial<JobRecord>

interface DeliveryOpening {
  revision?: ContentRevision
  compilationToken?: string | null
  now?: Date | number | string
}

/** Notes that the live player has opened the work's present picture. Synchronous, so that two openings never mix. */
export function recordDeliveryOpened(id: string, opening: DeliveryOpening = {}): DeliveryRecord {
  const { revision, compilationToken, now = new Date() } = opening
  const record: DeliveryRecord = {
    openedAt: new Date(now).toISOString(),
    ...(isRevision(revision) && { revision }),
    ...(typeof compilationToken === "string" && compilationToken && { compilationToken }),
  }
  try {
    replaceFileSync(join(jobPath(id), DELIVERY_FILE), `${JSON.stringify(record, null, 2)}\n`)
  } catch {}
  return record
}

const isRevision = (value: unknown): value is string | number => typeof value === "string" || typeof value === "number"

interface OpenedView {
  at: string | null
  revision: ContentRevision
  compilationToken: string | null
  current: boolean
}

export function readDelivery(job: Work): OpenedView {
  const stored = readRecord(job)
  const at = stored.openedAt
  if (typeof at !== "string") return { at: null, revision: null, compilationToken: null, current: false }
  const compilationToken = typeof stored.compilationToken === "string" ? stored.compilationToken : null
  const recorded = isRevision(stored.revision) ? stored.revision : null
  // A number counts the updates of a player session, which identifies no content: only the token can.
  const counted = typeof recorded === "number"
  const revision = counted ? compilationToken : recorded
  const present = counted ? workToken(job) : deliveryRevision(job)
  return { at, revision, compilationToken, current: Boolean(revision) && revision === present }
}

function readRecord(job: Work): Record<string, unknown> {
  try {
    return JSON.parse(readFileSync(join(jobPath(job.id!), DELIVERY_FILE), "utf8")) ?? {}
  } catch {
    return {}
  }
}

const workToken = (job: Work): string | null => job.compilationToken || job.verification?.compilationToken || null

/** Identifies the work's present picture. Older works have only the later of these fields. */
export function deliveryRevision(job: Work): ContentRevision {
  return job.sourceVideo?.hash || job.workRevision || job.pictureVersion || workToken(job)
}

/** What a player's report is compared with. */
export function presentationRevision(job: Work): ContentRevision {
  if (workKind(job) !== "external-html") return deliveryRevision(job)
  return Number.isInteger(job.revision) ? `html-${job.revision}` : null
}

interface CompiledScene {
  sceneId: string
  sha256: string
  sourceSha256?: string
  assets?: unknown
}

interface CompilationContent {
  sourceVersion?: string | null
  board?: unknown
  settings?: unknown
  sceneCode?: { scenes?: CompiledScene[] } | null
  external?: { scenes?: CompiledScene[] } | null
}

/** The same for every compile and export of unchanged sources. The order of keys counts: records are hashed as they are. */
export function compilationRevision(content: CompilationContent): string {
  const { sourceVersion, board, settings, sceneCode, external } = content
  const scenes = [...(sceneCode?.scenes ?? []), ...(external?.scenes ?? [])]
  const code = scenes.map(({ sceneId, sha256, sourceSha256, assets }) => ({
    id: sceneId,
    sha256,
    sourceSha256,
    ...(assets ? { assets } : {}),
  }))
  return sha256(JSON.stringify({ source: sourceVersion || { board, settings }, code }))
}

interface PresentationView {
  level: string
  revision: ContentRevision
  actualSeconds: number | null
  requestId: string | null
  at: string | null
  seekPrecision: string | null
  state?: PresentationState
  current: boolean
}

/** What a player last reported about the work. */
export function readPresentation(job: Work): PresentationView {
  const record = latest(readPresentationRecords(jobPath(job.id!)))
  if (!record) {
    const nothing = { revision: null, actualSeconds: null, requestId: null, at: null, seekPrecision: null }
    return { level: "none", ...nothing, current: false }
  }
  const failed = job.status === "error" || Boolean(job.refreshWarning)
  const state = failed ? "stale" : record.state
  const revision = record.revision ?? null
  return {
    level: record.level,
    revision,
    actualSeconds: record.actualSeconds ?? null,
    requestId: record.requestId ?? null,
    at: record.at,
    seekPrecision: record.seekPrecision ?? null,
    ...(state && { state }),
    current: !failed && Boolean(revision) && revision === presentationRevision(job),
  }
}

function latest(records: PresentationRecord[]): PresentationRecord | undefined {
  return records.reduce<PresentationRecord | undefined>(
    (last, next) => (last && last.at > next.at ? last : next),
    undefined,
  )
}
