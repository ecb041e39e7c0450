import { missingFeature } from "../../base/messages/missing-feature.ts"

export const reviewBatch = missingFeature("批注交接")
