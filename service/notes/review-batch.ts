/*
 * Exports what `missingFeature` makes for 批注交接, the hand-off of notes.
 */
import { missingFeature } from "../api/missing-feature.ts"

export const reviewBatch = missingFeature("批注交接")
