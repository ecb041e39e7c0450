// Finishes deletions, whichever process began them. What cannot be cleaned up now is tried again at the next load.
import { rm } from "node:fs/promises"
import { join } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { messageOf } from "../../base/common.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { publicDir } from "../../base/disk/paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { isAssetId } from "../asset-record.ts"
import { type Asset, including, type LibraryIndex, libraryFile, libraryRoot, writeIndex } from "./library-index.ts"
import { legacyPath, STORE_FOLDERS } from "./store-links.ts"

/**
 * Moves each marked asset whose file is gone from the index's assets to its `deletions`, then
 * clears the copies and records that the store holds of it. An asset leaves `deletions` only when
 * its cleanup went through; a failure becomes a warning and leaves it there for the next run. The
 * index is changed in memory and written once, at the end.
 */
const copiesOf = ({ legacySources, legacyFallbacks = [] }: Asset) => [...legacySources, ...legacyFallbacks]

/** Answers warnings. */
export async function recoverDeletions(index: LibraryIndex, library = libraryRoot()): Promise<string[]> {
  const marked = index.assets.filter(({ pendingDelete }) => pendingDelete)
  for (const asset of marked) {
    delete asset.pendingDelete
    // It never reached the trash, and stays as it was.
    if (await unlessMissing(libraryFile(library, asset))) continue
    index.assets = index.assets.filter(other => other !== asset)
    // Its ids and paths are noted before any copy is removed, so a copy that stays behind is not
    // taken in as a new asset.
    index.deletedIds = including(index.deletedIds, ...asset.aliases)
    index.deletedSources = including(index.deletedSources, ...copiesOf(asset))
    index.deletions = [...(index.deletions ?? []), asset]
  }

  const warnings: string[] = []
  const waiting = index.deletions ?? []
  for (const asset of waiting) {
    try {
      await removeCopies(asset)
      // The list is replaced, not changed in place, so the loop over `waiting` skips nothing.
      index.deletions = index.deletions!.filter(other => other !== asset)
    } catch (error) {
      warnings.push(`兼容路径清理待重试：${messageOf(error)}`)
    }
  }
  // With nothing marked and 3 warnings for 3 waiting deletions, the index is as it was read and
  // needs no writing. A failed write is only a warning, since the same steps can be repeated.
  if (marked.length || warnings.length < waiting.length) {
    await writeIndex(library, index).catch(error => warnings.push(`删除状态整理待重试：${messageOf(error)}`))
  }
  return warnings
}

async function removeCopies(asset: Asset): Promise<void> {
  for (const path of copiesOf(asset)) {
    const file = await unlessMissing(legacyPath(path))
    if (!file) continue
    const expected = asset.legacyHashes?.[path]
    // A copy that no longer has its recorded content is left alone, and the deletion stays open.
    if (expected && expected !== (await sha256OfFile(file))) throw failure("ASSET_COPY_CLEANUP_CHANGED")
    await rm(file)
  }
  for (const id of asset.aliases) {
    // The id becomes part of a path that is removed, so it is checked first.
    if (!isAssetId(id)) throw failure("ASSET_DELETION_ID_INVALID")
    for (const folder of STORE_FOLDERS) await rm(join(publicDir(), folder, `${id}.json`), { force: true })
  }
}
