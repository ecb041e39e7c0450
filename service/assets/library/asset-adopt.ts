// The library takes over whatever lies in the store, without copying it and without breaking a reference.
import { basename, join } from "node:path"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { publicDir } from "../../base/disk/paths.ts"
import { exists } from "../asset-files.ts"
import type { AssetRecord } from "../asset-rules.ts"
import { listAssets } from "../scene-assets.ts"
import { displayName, libraryRoot } from "./library-folder.ts"
import { type Asset, including, type LibraryIndex, writeIndex } from "./library-index.ts"
import { migrateLoose } from "./loose-files.ts"
import { joinAsset, legacyPath, linkIntoLibrary, naming, STORE_FOLDERS } from "./store-links.ts"

export { legacyPath, migrateLoose }

type Record = AssetRecord & { pinned?: boolean }
type Adoption = { name?: string; folder?: string; favorite?: boolean; library?: string }

/**
 * The hash the stored file must have. Where normalising changed the bytes, sha256 still stands for
 * the content as imported, which is what adopt compares to find duplicates.
 */
export const expectedHash = ({ normalizedSha256, sha256 }: Record) => normalizedSha256 ?? sha256

/**
 * Changes the index in memory only; writing it is up to the caller, as migrate does.
 */
export async function adopt(index: LibraryIndex, record: Record, options: Adoption = {}) {
  const { folder = "", favorite = false, library = libraryRoot() } = options
  const { id, src, format, pinned = false } = record
  // Equal content or an id already taken in both count as known, so two records of one picture end
  // up as one asset with two aliases.
  const known = index.assets.find(({ sha256, aliases }) => sha256 === record.sha256 || aliases.includes(id))
  if (known) {
    await joinAsset(library, known, src, expectedHash(record))
    // For a known asset the options are ignored, its name and folder included. A pin can set the
    // star, but an unpinned duplicate does not clear it.
    known.favorite ||= pinned
    known.aliases = including([known.id, ...known.aliases], id)
    return { asset: known, duplicate: true }
  }
  const source = await legacyPath(src)
  // A name passed in goes through displayName; otherwise the record's title is used, and a blank
  // title falls back to the file's own name.
  const name = options.name === undefined ? record.metadata.title.trim() || basename(source) : displayName(options.name)
  const asset: Asset = {
    ...record,
    name,
    file: await linkIntoLibrary(library, source, { id, name, folder }, index.assets),
    folder,
    tags: [],
    favorite: favorite || pinned,
    type: format === "mp4" ? "video" : format === "wav" ? "audio" : "image",
    aliases: [id],
    legacySources: [src],
    legacyHashes: { [src]: expectedHash(record) },
    addedAt: record.createdAt,
    contentHash: expectedHash(record),
  }
  // Added after the link has been made, so a failed link leaves no entry without a file.
  index.assets.push(asset)
  return { asset, duplicate: false }
}

/** Writes the index only when it has changed. */
export async function migrate(index: LibraryIndex, library = libraryRoot()): Promise<LibraryIndex> {
  const before = JSON.stringify(index)
  // Without this set, a record still in the store would bring back an asset that was deleted from
  // the library.
  const deleted = new Set(index.deletedIds)
  // Built once, before the loop. A second record of content adopted during the loop is missing
  // here, but adopt finds it by its hash.
  const byAlias = new Map(index.assets.flatMap(asset => asset.aliases.map(id => [id, asset])))
  for (const record of await listAssets()) {
    if (deleted.has(record.id)) continue
    await naming(record.src, async () => {
      // A record known by its alias skips adopt, so its pin counts once and a star removed later
      // stays removed.
      const asset = byAlias.get(record.id) ?? (await adopt(index, record, { library })).asset
      for (const folder of STORE_FOLDERS) await joinCopies(library, asset, record, folder)
    })
  }
  await migrateLoose(index, library)
  if (JSON.stringify(index) !== before) await writeIndex(library, index)
  return index
}

/** A pinned record has its files in both folders of the store. */
async function joinCopies(library: string, asset: Asset, record: Record, folder: string): Promise<void> {
  // Swaps the first part of the path: "one/a/b.svg" in the folder "two" becomes "two/a/b.svg".
  const inFolder = (path: string) => path.replace(/^[^/]+/, folder)
  const isThere = (path: string) => exists(join(publicDir(), path))
  const path = inFolder(record.src)
  // The path alone is not enough: if the record now expects another hash, the copy is joined
  // again.
  const isKnown = asset.legacySources.includes(path) && asset.legacyHashes?.[path] === expectedHash(record)
  if (!isKnown && (await isThere(path))) await joinAsset(library, asset, path, expectedHash(record))

  const fallback = record.fallback && inFolder(record.fallback)
  if (!fallback || asset.legacyFallbacks?.includes(fallback) || !(await isThere(fallback))) return
  // The record's hash belongs to its main file, so the fallback's is taken from the file itself.
  asset.legacyHashes = { ...asset.legacyHashes, [fallback]: await sha256OfFile(await legacyPath(fallback)) }
  asset.legacyFallbacks = including(asset.legacyFallbacks, fallback)
}
