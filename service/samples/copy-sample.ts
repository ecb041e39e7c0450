import { missingFeature } from "../base/messages/missing-feature.ts"

export const copySampleProject = missingFeature("样片副本")
