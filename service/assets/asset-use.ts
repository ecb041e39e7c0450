import { missingFeature } from "../api/missing-feature.ts"

export const useLibraryAsset = missingFeature("素材库")
