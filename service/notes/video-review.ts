export interface ReviewLocation {
  path?: string
  [field: string]: unknown
}

/** Where a work's open notes file lies. None is written yet, so no work has a location. */
export async function readReviewLocation(_jobId: string): Promise<ReviewLocation | null> {
  return null
}
