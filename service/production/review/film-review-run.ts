import { missingFeature } from "../../base/messages/missing-feature.ts"

/** Judges an exported film and repairs its weakest scene. */
export const reviewRender = missingFeature("自动审片")
