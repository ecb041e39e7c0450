import { missingFeature } from "../api/missing-feature.ts"

export const deleteLibraryAsset = missingFeature("素材库")
