import { missingFeature } from "../../base/messages/missing-feature.ts"

export const deleteLibraryAsset = missingFeature("素材库")
