import { missingFeature } from "../api/missing-feature.ts"

export const sampleSourceView = missingFeature("样片源码")
