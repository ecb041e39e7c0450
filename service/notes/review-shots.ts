import type { ReviewNote } from "./note-model.ts"

export type NoteShot = { frame: string; crop?: string; atSeconds: number; frameNumber: number } | { error: string }

/** The pictures of pending notes that exist already. None is drawn yet, so no note has one. */
export async function noteShots(_jobId: string, _notes: ReviewNote[]): Promise<Map<string, NoteShot>> {
  return new Map()
}
