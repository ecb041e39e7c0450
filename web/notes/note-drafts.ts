// What is being written on a work's notes and is not saved yet. It outlives the page: a reload, a link that loads another
// page in its place, a browser that is closed.
import { fieldsOf, isRecord } from "../../contracts/values.ts"
import { browserStore, forgetStored, readStored, type Store, tabStore, writeStored } from "../common/stored.ts"
import type { SceneAnchor, Selection } from "./selection.ts"

/** `place` is what a new note is about, and `status` the one that was chosen for an existing note. */
type NoteDraft = { text: string; status?: string; place?: Selection; anchor?: SceneAnchor }
export type NoteDrafts = ReturnType<typeof draftsOf>

/** The page's own record counts: where the browser's storage is closed or full, the drafts live as long as the page. */
const opened = new Map<string, Map<string, NoteDraft>>()

const isDraft = (entry: [string, unknown]): entry is [string, NoteDraft] =>
  isRecord(entry[1]) && typeof entry[1].text === "string"

const isSame = (a?: NoteDraft, b?: NoteDraft) => JSON.stringify(a) === JSON.stringify(b)

export function draftsOf(jobId: string) {
  const place = `sorvane.note-drafts:${jobId}`
  const stored = (store: Store | null) => Object.entries(fieldsOf(readStored(place, store))).filter(isDraft)
  const drafts = opened.get(jobId) ?? restored()
  opened.set(jobId, drafts)

  /** Several tabs may write on the work: after a reload each has its own text again, as the latest. */
  function restored() {
    const own = new Map(stored(tabStore()))
    return new Map([...stored(browserStore()).filter(([name]) => !own.has(name)), ...own])
  }

  function change(name: string, draft?: NoteDraft) {
    const before = drafts.get(name)
    if (isSame(before, draft)) return
    const shared = new Map(stored(browserStore()))
    const isOthers = !draft && !isSame(shared.get(name), before)
    for (const record of isOthers ? [drafts] : [drafts, shared]) {
      record.delete(name)
      if (draft) record.set(name, draft)
    }
    writeStored(place, Object.fromEntries(drafts), tabStore())
    if (shared.size) writeStored(place, Object.fromEntries(shared))
    else forgetStored(place)
  }

  return {
    get: (name: string) => drafts.get(name),
    set: (name: string, draft: NoteDraft) => change(name, draft),
    delete: (name: string) => change(name),
    /** The new note that was written on last. */
    latest: () => [...drafts].findLast(([, { place, text }]) => place && text.trim()),
  }
}
