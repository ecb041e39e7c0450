// The pictures and clips that scenes name. There is no asset store yet: works that name none compile, all others are
// refused instead of losing their pictures without a word.
import type { ClipMediaAsset, SceneMediaAsset } from "../../contracts/project.ts"
import { safeId } from "../base/disk/ids.ts"
import { failure } from "../base/messages/failure.ts"
import { missingFeature } from "../base/messages/missing-feature.ts"

type Selections = Record<string, { assetId: string }>
type ClipScene = { id: string; clip?: { assetId?: string } | null }

const unavailable = (assetId: string) => failure(`素材库还不可用，取不到素材 ${assetId}`, { status: 400 })

export async function resolveSceneAssets(
  sceneAssets: Selections = {},
  jobId: string,
  slotAssets: Selections = {},
): Promise<Record<string, SceneMediaAsset>> {
  safeId(jobId)
  const [first] = [...Object.values(sceneAssets), ...Object.values(slotAssets)]
  if (first) throw unavailable(first.assetId)
  return {}
}

export async function resolveVideoClips(
  scenes: readonly ClipScene[] = [],
  jobId: string,
): Promise<Record<string, ClipMediaAsset>> {
  safeId(jobId)
  const assetId = scenes.find(({ clip }) => clip?.assetId)?.clip?.assetId
  if (assetId) throw unavailable(assetId)
  return {}
}

export const listAssets = missingFeature("素材库")
export const pinAsset = missingFeature("素材库")
