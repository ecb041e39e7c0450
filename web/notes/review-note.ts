// Notes as a page takes them: it relies on no field that an older or a foreign note may lack.

import type { ReviewNote, ReviewResponse } from "../../contracts/notes/review-note.ts"
import type { ApiOptions } from "../common/bridge-fetch.ts"

export type Note = Pick<ReviewNote, "id" | "note" | "status"> & Partial<ReviewNote>

export type ReviewAnswer = Pick<ReviewResponse, "openReview" | "batchRun"> & { notes?: Note[] }

/** The page's route call. It rejects with a message that can be shown. */
export type RouteCall = (url: string, options?: ApiOptions) => Promise<unknown>
