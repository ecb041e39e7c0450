import { missingFeature } from "../base/messages/missing-feature.ts"

export const sampleSourceView = missingFeature("样片源码")
