// What is being written on a work's notes and is not saved yet. It outlives the page: a reload, a link that loads another
// page in its place, a browser that is closed.
import { fieldsOf, isRecord } from "../../contracts/values.ts"
import { forgetStored, readStored, writeStored } from "../common/stored.ts"
import type { Selection } from "../editor/selection-frames.ts"

/** `place` is what a new note is about, and `status` the one that was chosen for an existing note. */
export type NoteDraft = { text: string; status?: string; place?: Selection }
export type NoteDrafts = ReturnType<typeof draftsOf>

/** The page's own record counts: where the browser's storage is closed or full, the drafts live as long as the page. */
const opened = new Map<string, Map<string, NoteDraft>>()

const isDraft = (entry: [string, unknown]): entry is [string, NoteDraft] =>
  isRecord(entry[1]) && typeof entry[1].text === "string"

export function draftsOf(jobId: string) {
  const place = `sorvane.note-drafts:${jobId}`
  const stored = () => new Map(Object.entries(fieldsOf(readStored(place))).filter(isDraft))
  const drafts = opened.get(jobId) ?? stored()
  opened.set(jobId, drafts)

  function change(name: string, draft?: NoteDraft) {
    if (JSON.stringify(drafts.get(name)) === JSON.stringify(draft)) return
    // Another tab may be writing on the same work: only this one draft changes there.
    for (const record of [drafts, stored()]) {
      record.delete(name)
      if (draft) record.set(name, draft)
      if (record === drafts) continue
      if (record.size) writeStored(place, Object.fromEntries(record))
      else forgetStored(place)
    }
  }

  return {
    get: (name: string) => drafts.get(name),
    set: (name: string, draft: NoteDraft) => change(name, draft),
    delete: (name: string) => change(name),
    /** The new note that was written on last. */
    latest: () => [...drafts].findLast(([, { place, text }]) => place && text.trim()),
  }
}
