// The one place in a workspace for the user's own pictures, videos, sounds and fonts.
import { readdir, rename } from "node:fs/promises"
import { extname, join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import type { Asset, PresentedAsset } from "../../../contracts/workbench/library-asset.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { displayName, folderName, libraryFolder } from "./library-folder.ts"
import { checkMarks, tidyTags } from "./library-import.ts"
import { findAsset, inLibrary, libraryFile, newFileName, presentAsset, writeIndex } from "./library-index.ts"
import { loadLibrary } from "./library-load.ts"
import { readWorkReferences } from "./library-usage.ts"

export { libraryRoot } from "./library-folder.ts"
export { importLibraryAsset } from "./library-import.ts"

/**
 * Other keys are refused outright, so a patch cannot overwrite what the index keeps for itself,
 * such as file, contentHash or aliases.
 */
const EDITABLE = ["name", "tags", "favorite", "folder", "metadata"]

type AssetPatch = Partial<Pick<Asset, "name" | "tags" | "favorite" | "folder" | "metadata">>

export function listLibrary() {
  return inLibrary(async root => {
    // Loading comes first, as it can still take in files from the store; the folders are read from
    // disk afterwards. The works are needed to show where each asset is used.
    const [{ assets }, works] = [await loadLibrary(root), await readWorkReferences()]
    const entries = await readdir(root, { withFileTypes: true })
    // Names with a leading dot are left out, as the library keeps its own files under such names.
    const folders = entries.filter(entry => entry.isDirectory() && !entry.name.startsWith(".")).map(({ name }) => name)
    return {
      root,
      folders: folders.sort(),
      assets: await Promise.all(assets.map(asset => presentAsset(root, asset, works))),
    }
  })
}

/**
 * The order is: check the patch, choose the new file name, rename the file, write the index.
 * Everything that can refuse the patch comes before the rename, so a refused one leaves disk and
 * index unchanged.
 */
export function updateLibraryAsset(id: string, patch: AssetPatch): Promise<PresentedAsset> {
  return inLibrary(async library => {
    if (!isRecord(patch as unknown) || Object.keys(patch).some(key => !EDITABLE.includes(key)))
      throw refusal("ASSET_CHANGE_FIELDS_INVALID")
    const index = await loadLibrary(library)
    const asset = findAsset(index, id)
    const from = await libraryFile(library, asset)
    const folder = await libraryFolder(library, patch.folder === undefined ? asset.folder : patch.folder)
    const name = patch.name === undefined ? asset.name : displayName(patch.name)
    checkEdit(patch)

    if (name !== asset.name || folder !== asset.folder) {
      // A new name is chosen only when the name or folder changes. Otherwise the file keeps its
      // name, and the rename below goes from a path to itself.
      asset.file = await newFileName(library, { id: asset.id, name, folder }, extname(from), from, index.assets)
    }
    const { tags = asset.tags, favorite = asset.favorite, metadata } = patch
    // Metadata is merged key by key: a patch with only a credit keeps the licence. Tags are
    // replaced as a whole.
    Object.assign(asset, { name, folder, favorite, tags: tidyTags(tags), metadata: { ...asset.metadata, ...metadata } })
    const to = join(library, folder, asset.file)
    await rename(from, to)
    try {
      await writeIndex(library, index)
    } catch (error) {
      // The index on disk still has the old name, so the file has to go back to it or the asset
      // would be lost from view.
      await rename(to, from)
      throw error
    }
    return presentAsset(library, asset)
  })
}

/**
 * Absent fields get harmless defaults and pass. Blank tags are refused here, whereas an import
 * drops them.
 */
function checkEdit({ tags = [], favorite, metadata = {} }: AssetPatch): void {
  // Has to come before the next check, which calls trim on each tag and so needs a list of
  // strings.
  checkMarks({ tags })
  if (tags.some(tag => !tag.trim())) throw refusal("ASSET_TAGS_INVALID")
  checkMarks({ favorite })
  const isText = (value: unknown) => typeof value === "string" && value.length <= 4000
  if (!isRecord(metadata) || !Object.values(metadata).every(isText)) throw refusal("ASSET_LICENSE_INVALID")
}

/**
 * With create the folder is made if necessary; updateLibraryAsset leaves it out, so there a
 * missing folder is an error.
 */
export function createAssetFolder(name: unknown): Promise<{ name: string }> {
  return inLibrary(async library => ({ name: await libraryFolder(library, folderName(name), { create: true }) }))
}
export const createLibraryFolder = createAssetFolder

/** The asset's file, which is what the index says it is. */
export function assetFile(id: string): Promise<string> {
  return inLibrary(async library => {
    const asset = findAsset(await loadLibrary(library), id)
    const file = await libraryFile(library, asset)
    // Hashes the whole file on each call, so an edit made outside the library is noticed before
    // the path is handed out.
    if ((await sha256OfFile(file)) !== asset.contentHash) throw refusal("ASSET_CHANGED")
    return file
  })
}

/** For a record that the store has just written: loading takes it in. */
export function adoptLibraryAsset({ id }: { id: string }): Promise<PresentedAsset> {
  // The id may come back as an alias: if the library already held the same content, the asset
  // returned is the older one, with its own id.
  return inLibrary(async library => presentAsset(library, findAsset(await loadLibrary(library), id)))
}
