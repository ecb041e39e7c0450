/*
 * Builds the calls for one job's review address over an `api` function that the caller supplies,
 * and merges an answered note into a list.
 */
import type { Note, ReviewAnswer, RouteCall } from "./review-note.ts"

export const postTo = (api: RouteCall, url: string, body: object) =>
  api(url, { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) })

export function reviewRoutes(api: RouteCall, jobId: string) {
  // Ids are percent-encoded here and in `change`, so a slash inside one can't open another path
  // segment.
  const address = `/api/jobs/${encodeURIComponent(jobId)}/review`

  return {
    read: () => api(address) as Promise<ReviewAnswer>,
    add: (body: object) => postTo(api, address, body) as Promise<Note>,
    change: (id: string, body: object) => postTo(api, `${address}/${encodeURIComponent(id)}`, body) as Promise<Note>,
  }
}

/** The list with a route's answer in the place of the note it stands for, or at the end. */
export function withNote(notes: readonly Note[], answer: Note): Note[] {
  // Both branches return a new array and leave the one passed in untouched.
  if (!notes.some(({ id }) => id === answer.id)) return [...notes, answer]
  return notes.map(note => (note.id === answer.id ? answer : note))
}

export const reasonOf = (error: unknown) => ({ message: error instanceof Error ? error.message : String(error) })
