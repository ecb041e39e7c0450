import { missingFeature } from "../../base/messages/missing-feature.ts"

export const useLibraryAsset = missingFeature("素材库")
