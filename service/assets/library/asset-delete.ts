// The intent is on record before the file moves: a kill at any step leaves the asset usable, or its deletion to be finished.
import { refusal } from "../../../contracts/failure.ts"
import { run } from "../../base/common.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { recoverDeletions } from "./deletion-recovery.ts"
import { type Asset, assetUsages, findAsset, inLibrary, libraryFile, writeIndex } from "./library-index.ts"
import { loadLibrary } from "./library-load.ts"
import { readWorkReferences } from "./library-usage.ts"
import { legacyPath, otherNames } from "./store-links.ts"

export { recoverDeletions }

/**
 * The path arrives as an argument and is not pasted into the script, so quotes in a file name
 * cannot change what the script says.
 */
const FINDER_DELETE = [
  "on run argv",
  "set f to POSIX file (item 1 of argv)",
  'tell application "Finder" to delete f',
  "end run",
]

export async function systemTrash(file: string): Promise<void> {
  if (process.platform === "darwin") await run("osascript", [...FINDER_DELETE.flatMap(line => ["-e", line]), file])
  else if (process.platform === "linux") await run("gio", ["trash", file])
  else throw refusal("ASSET_TRASH_UNAVAILABLE")
}

type Deletion = { confirmed?: boolean; trash?: (file: string) => Promise<unknown> }

/**
 * Everything that can refuse comes first. Then the mark is written, the file goes to the trash,
 * and recoverDeletions does the rest. The whole sequence runs inside inLibrary.
 */
export function deleteLibraryAsset(id: string, { confirmed = false, trash = systemTrash }: Deletion = {}) {
  return inLibrary(async library => {
    const index = await loadLibrary(library)
    const asset = findAsset(index, id)
    const usage = assetUsages(asset, await readWorkReferences())
    // Nothing has been changed yet. The refusal carries the usage, so the caller can show which
    // works are affected and ask again with confirmed.
    if (usage.length && confirmed !== true) {
      throw refusal("ASSET_IN_USE", { status: 409, usage })
    }
    // A file that is already gone is no obstacle: there is nothing to trash, and the entry is
    // still deleted.
    const file = await unlessMissing(libraryFile(library, asset))
    const { legacyHashes } = asset
    // One that was edited in place has changed under all its names.
    if (file && confirmed) {
      const digest = await sha256OfFile(file)
      const names = await otherNames(asset, file)
      // Accepts the present content for the names that share this file, so that checkCopies
      // passes. A separate copy with other content is not among them and still stops the deletion.
      asset.legacyHashes = { ...legacyHashes, ...Object.fromEntries(names.map(path => [path, digest])) }
    }
    // Must come before the mark: a refusal here leaves the index on disk as it was.
    await checkCopies(asset)
    asset.pendingDelete = true
    await writeIndex(library, index)
    try {
      if (file) await trash(file)
    } catch (error) {
      // The trash refused, so both the mark and the hashes accepted above are taken back before
      // the index is written again. The caller gets the trash's error, not one from this write.
      delete asset.pendingDelete
      asset.legacyHashes = legacyHashes
      // Should this fail too, the next load removes the mark.
      await writeIndex(library, index).catch(() => {})
      throw error
    }
    const warnings = await recoverDeletions(index, library)
    return { deleted: true, id: asset.id, usage, ...(warnings.length > 0 && { warnings }) }
  })
}

/**
 * Throws if a copy in the store no longer has its recorded hash, so that content the library does
 * not know is not removed. A path without a hash of its own is held to contentHash.
 */
async function checkCopies({ legacySources, legacyFallbacks = [], legacyHashes, contentHash }: Asset): Promise<void> {
  for (const path of legacySources) {
    const digest = await sha256OfFile(await legacyPath(path))
    if (digest !== (legacyHashes?.[path] ?? contentHash)) throw refusal("ASSET_COPY_CHANGED")
  }
  for (const path of legacyFallbacks) await legacyPath(path)
}
