// What an asset is called, and which assets a group, a search and a type leave, in which order.
import type { AssetUsage } from "../../contracts/workbench/library-asset.ts"
import { folderOfGroup, type ShownAsset } from "./asset-context.ts"

export type AssetFilter = { group?: string; query?: string; type?: string; sort?: string }

/**
 * The id closes the chain, so an asset without a name or title can still be shown and sorted.
 */
export const assetName = (asset: ShownAsset): string => asset.name || asset.metadata?.title || asset.id
export const assetType = ({ type, kind }: ShownAsset): string => type || (kind === "svg" ? "image" : kind) || "image"
export const assetUses = ({ usage }: ShownAsset): AssetUsage[] => (Array.isArray(usage) ? usage : [])
/**
 * An explicit favorite: false wins over pinned: true; pinned counts when favorite is absent.
 */
export const isFavorite = (asset: ShownAsset): boolean => asset.favorite ?? asset.pinned ?? false
/**
 * A count of 0 falls through to the length of the usage list.
 */
export const timesUsed = (asset: ShownAsset): number => asset.usageCount || assetUses(asset).length

const names = new Intl.Collator()
/**
 * An asset without a date counts as 1970 and ends up last.
 */
const addedTime = (asset: ShownAsset) => new Date(asset.addedAt || asset.createdAt || 0).getTime()

function compare(sort: string): (a: ShownAsset, b: ShownAsset) => number {
  if (sort === "name") return (a, b) => names.compare(assetName(a), assetName(b))
  if (sort === "used") return (a, b) => timesUsed(b) - timesUsed(a)
  // An unreadable date makes the difference NaN, which || turns into 0, a tie.
  return (a, b) => addedTime(b) - addedTime(a) || 0
}

/**
 * A group without the folder prefix, such as "all" or "recent", gives no folder name and lets
 * every asset through.
 */
export function isInGroup(asset: ShownAsset, group: string): boolean {
  if (group === "favorites") return isFavorite(asset)
  if (group === "unfiled") return !asset.folder
  const folder = folderOfGroup(group)
  return folder === undefined || asset.folder === folder
}

export function filterLibraryAssets<Shown extends ShownAsset>(assets: readonly Shown[], filter: AssetFilter = {}) {
  const { group = "all", query = "", type = "", sort = "recent" } = filter
  // An empty query leaves no words, and every() on an empty list is true, so nothing is filtered
  // out.
  const words = query.toLocaleLowerCase().split(/\s+/).filter(Boolean)
  const matches = (asset: ShownAsset) => {
    const text = `${assetName(asset)} ${(asset.tags ?? []).join(" ")}`.toLocaleLowerCase()
    return words.every(word => text.includes(word))
  }
  // filter() makes a new array, so the sort does not reorder the caller's list. Ties keep the
  // library's order.
  return assets
    .filter(asset => isInGroup(asset, group) && (!type || assetType(asset) === type) && matches(asset))
    .sort(compare(sort))
}
