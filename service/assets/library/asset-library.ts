import { join } from "node:path"
import { workspaceDir } from "../../base/disk/paths.ts"
import { missingFeature } from "../../base/messages/missing-feature.ts"

export const libraryRoot = (workspace = workspaceDir()) => join(workspace, "assets")

export const listLibrary = missingFeature("素材库")
export const importLibraryAsset = missingFeature("素材库")
export const updateLibraryAsset = missingFeature("素材库")
export const createAssetFolder = missingFeature("素材库")
export const assetFile = missingFeature("素材库")
export const adoptLibraryAsset = missingFeature("素材库")
