// The user may save at any moment of a review. From then on the review changes nothing that an author writes.
import { authoredFingerprint } from "./fingerprints.ts"
import { refusal } from "./refusal.ts"

export const USER_MODIFIED = "REVIEW_USER_MODIFIED"

export type SourceGuard = ReturnType<typeof guardSources>

export function guardSources(jobDir: string) {
  let expected: string | undefined
  let isStopped = false

  async function hasChanged(): Promise<boolean> {
    if (isStopped || expected === undefined) return isStopped
    // Sources that could be read before and cannot now are in somebody's hands.
    isStopped = (await authoredFingerprint(jobDir).catch(() => null)) !== expected
    return isStopped
  }

  return {
    /** What the review found or wrote itself; without a fingerprint, what is there now. */
    async expect(fingerprint?: string) {
      expected = fingerprint ?? (await authoredFingerprint(jobDir))
    },
    hasChanged,
    async guard() {
      if (await hasChanged()) throw refusal(USER_MODIFIED)
    },
    get isStopped() {
      return isStopped
    },
  }
}
