// The index beside the library's files. It changes only inside the library's lock, and always as a whole.
import { lstat } from "node:fs/promises"
import { join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import type { Asset, PresentedAsset } from "../../../contracts/workbench/library-asset.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { isAssetId } from "../asset-record.ts"
import { libraryFile, placeOf } from "./library-folder.ts"
import { assetUsages, readWorkReferences, type WorkReferences } from "./library-usage.ts"

export { inLibrary, libraryFile, libraryRoot, newFileName } from "./library-folder.ts"
export { type Asset, assetUsages }

export interface LibraryIndex {
  version: 1
  assets: Asset[]
  /** Records and files of the store that are never taken in again. */
  deletedIds: string[]
  deletedSources?: string[]
  /** Deleted assets whose copies in the store are still to be removed. */
  deletions?: Asset[]
}

export const indexFile = (library: string) => join(library, ".index.json")

const isListOf = (list: unknown, test: (item: any) => boolean) => Array.isArray(list) && list.every(test)
const isEntry = (asset?: Asset) =>
  isAssetId(asset?.id) &&
  isListOf(asset?.aliases, isAssetId) &&
  isListOf(asset?.legacySources, path => typeof path === "string")

/** One that is wrong anywhere is refused whole: nothing is repaired by a guess. */
export async function readIndex(library: string): Promise<LibraryIndex> {
  const found = await unlessMissing(lstat(indexFile(library)))
  if (!found) return { version: 1, assets: [], deletedIds: [] }
  if (!found.isFile()) throw refusal("ASSET_INDEX_NOT_FILE")
  const index = await readJson(indexFile(library)).catch(error => {
    if (!(error instanceof SyntaxError)) throw error
  })
  if (index?.version === 1 && isListOf(index.assets, isEntry) && isListOf(index.deletedIds, isAssetId)) return index
  throw refusal("ASSET_INDEX_INVALID")
}

export const writeIndex = (library: string, index: LibraryIndex) => writeJson(indexFile(library), index)

export function findAsset({ assets }: LibraryIndex, id: unknown): Asset {
  if (!isAssetId(id)) throw refusal("ASSET_ID_INVALID")
  const asset = assets.find(asset => asset.id === id || asset.aliases.includes(id as string))
  if (!asset) throw refusal("ASSET_NOT_FOUND", { status: 404 })
  return asset
}

export async function presentAsset(library: string, asset: Asset, works?: WorkReferences[]): Promise<PresentedAsset> {
  const path = await unlessMissing(libraryFile(library, asset))
  const usage = assetUsages(asset, works ?? (await readWorkReferences()))
  return {
    ...asset,
    src: `/asset-files/${asset.id}`,
    ...(asset.src && { legacySrc: asset.src }),
    path: path ?? placeOf(library, asset),
    kind: asset.type,
    pinned: asset.favorite,
    usage,
    usageCount: usage.length,
    ...(!path && { missing: true }),
  }
}

/** Adds what the list lacks. */
export const including = (list: readonly string[] = [], ...more: string[]) => [...new Set([...list, ...more])]
