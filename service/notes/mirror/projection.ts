// The open notes file as it should be now: our notes under their file ids, and behind them those of others.
import { mkdir, readFile } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import type { OpenReview } from "../../../contracts/notes/video-review.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import type { Review } from "../note-model.ts"
import { noteShots } from "../review-shots.ts"
import { parseOpenReview, toOpenReview } from "../video-review-format.ts"
import { contextOf, identify, type Work } from "./destination.ts"
import { fileIds, internalId, type NoteIds } from "./state.ts"

export interface Mirrored {
  work: Work
  review: Review
  ids: NoteIds
  batchNote?: string
}

export async function projectOpen(mirrored: Mirrored, file: string, previous: OpenReview | null): Promise<OpenReview> {
  const { work, review, ids, batchNote } = mirrored
  const ours = new Set(review.notes.map(({ id }) => id))
  const names = fileIds(ids)
  const counterparts = []
  const foreign = []
  for (const note of previous?.notes ?? []) {
    if (ids.deleted.has(note.id)) continue
    const id = internalId(ids, note.id)
    if (ours.has(id)) {
      names.set(id, note.id)
      counterparts.push({ ...note, id })
    } else foreign.push(note)
  }
  const context = await contextOf(work, file)
  const open = toOpenReview(review, context, previous && { ...previous, notes: counterparts })
  for (const note of open.notes) note.id = names.get(note.id) ?? note.id
  open.notes.push(...foreign)
  // The fingerprint of a picture that was never exported must not outlive an export.
  if (!context.media.render) delete open.media.render
  return identify(open, work, batchNote)
}

/** Copies the shots that exist already into a folder beside the file, and names them in their notes. */
export async function withShots(open: OpenReview, { work, review, ids }: Mirrored, file: string, folder: string) {
  const shots = await noteShots(work.id, review.notes, { files: work.files }).catch(() => null)
  if (!shots?.size) return open
  await mkdir(join(dirname(file), folder), { recursive: true })
  async function beside(shot: string): Promise<string> {
    const name = `${folder}/${basename(shot)}`
    const copy = join(dirname(file), name)
    if (!(await isFile(copy))) await replaceFile(copy, await readFile(join(work.folder, shot)))
    return name
  }
  for (const note of open.notes) {
    const shot = shots.get(internalId(ids, note.id))
    if (!shot || "error" in shot) continue
    const copies = { frame: await beside(shot.frame), ...(shot.crop && { crop: await beside(shot.crop) }) }
    note.target = { ...note.target, images: { ...note.target?.images, ...copies } }
  }
  // In the order of keys that the next pass will arrive at: it must find nothing to write.
  return parseOpenReview(open)
}
