// The file that a pass reads and writes: beside the source, apart from another work's, or in the data folder.
import { dirname, join } from "node:path"
import { ZodError } from "zod"
import { type ErrorKey, failure } from "../../../contracts/failure.ts"
import type { TextValues } from "../../../contracts/fill-text.ts"
import type { ReviewLocation } from "../../../contracts/notes/review-note.ts"
import type { OpenReview } from "../../../contracts/notes/video-review.ts"
import { plainLine } from "../../../contracts/quotation.ts"
import { messageOf } from "../../base/common.ts"
import { parseOpenReview } from "../video-review-format.ts"
import { REVIEW_FILE, separateFile, type Work } from "./destination.ts"
import { type Holder, holderOf } from "./holder.ts"
import { extensionOf } from "./owned-fields.ts"
import { readShared } from "./shared-file.ts"

export interface Target {
  path: string
  fallback: boolean
  existingReview: boolean
  /** As it was read; null when there is no file. */
  content: Buffer | null
  /** Null as well when it holds another work's notes. */
  previous: OpenReview | null
  occupied: boolean
  /** The work here whose notes the file has held until now, elsewhere. */
  movedFrom?: string
  /** What lies at the usual place of a work that writes elsewhere: notes to be taken in from a file that stays as it is. */
  guest?: Guest
}

type Guest = { open: OpenReview; movedFrom?: string }

type Place = Pick<Target, "path" | "fallback" | "existingReview">

/** Fails for a file that is not in order: one slip of an agent must not cost what it has written. */
async function readPlace(work: Work, place: Place): Promise<Target & { holder: Holder; open: OpenReview | null }> {
  const content = await readShared(place.path)
  const text = content?.toString()
  const open = text?.trim() ? parse(text, place.path) : null
  const holder: Holder = open ? await holderOf(open, work, place.path) : { is: "this" }
  const occupied = holder.is === "unknown" || holder.is === "another"
  const movedFrom = holder.is === "moved" ? holder.id : undefined
  return { ...place, content, previous: occupied ? null : open, occupied, movedFrom, holder, open }
}

const MAX_NOTES = 2000
const MAX_ID = 200

/** An id is told to agents as it is: one that is more than a name could tell them anything. */
const isName = (id: string) => plainLine(id, MAX_ID) === id.trim().replace(/ +/g, " ")

const unusableFile = (key: ErrorKey, params: TextValues, cause?: unknown) =>
  failure(key, { code: "OPEN_REVIEW_INVALID", params, status: 409, cause })

function parse(text: string, path: string): OpenReview {
  const open = parsed(text, path)
  if (open.notes.length > MAX_NOTES) throw unusableFile("OPEN_REVIEW_TOO_MANY", { path, limit: MAX_NOTES })
  const odd = open.notes.findIndex(({ id }) => !isName(id))
  if (odd >= 0) throw unusableFile("OPEN_REVIEW_ID_INVALID", { path, number: odd + 1, limit: MAX_ID })
  return open
}

function parsed(text: string, path: string): OpenReview {
  try {
    return parseOpenReview(text)
  } catch (cause) {
    if (!(cause instanceof ZodError))
      throw unusableFile("OPEN_REVIEW_NOT_JSON", { path, reason: messageOf(cause) }, cause)
    const [{ path: place, message: reason }] = cause.issues
    if (!place.length) throw unusableFile("OPEN_REVIEW_FORM_INVALID", { path, reason }, cause)
    throw unusableFile("OPEN_REVIEW_FIELD_INVALID", { path, field: place.join("."), reason }, cause)
  }
}

export async function currentTarget(work: Work, location: ReviewLocation = {}): Promise<Target> {
  const { path = "", fallback, existingReview } = location
  const inData = path && fallback ? { path, fallback, existingReview: false } : null
  const isElsewhere = existingReview || inData !== null
  const reading = readPlace(work, { path: work.destination.file, fallback: false, existingReview: false })
  // A file that the work no longer writes need not be in order.
  const usual = await (isElsewhere ? reading.catch(() => null) : reading)
  if (usual && !usual.occupied && !isElsewhere) return usual

  const separate = { path: separateFile(work), fallback: false, existingReview: true }
  const target = await readPlace(work, inData ?? separate)
  const { open, holder, movedFrom } = usual ?? {}
  // An older copy of the work's own notes brings nothing new.
  const isGuest = open && holder?.is !== "another" && extensionOf(open).jobId !== work.id
  return { ...target, ...(isGuest && { guest: { open, movedFrom } }) }
}

export async function fallbackTarget(work: Work, warnings: string[]): Promise<Target> {
  const place = { path: work.destination.fallback, fallback: true, existingReview: false }
  const shared = await readPlace(work, place)
  if (!shared.occupied) return shared
  warnings.push("同一媒体哈希的数据目录已有其他作品批注，本作品使用独立任务目录。")
  return readPlace(work, { ...place, path: join(dirname(place.path), work.id, REVIEW_FILE) })
}
