import { missingFeature } from "../api/missing-feature.ts"

export const copySampleProject = missingFeature("样片副本")
