// A library file that was edited or removed by hand comes back when what it was made from is imported again.
import { copyFile, link, rename, rm } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import type { Asset } from "../../../contracts/workbench/library-asset.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { publicDir } from "../../base/disk/paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { writeWhole } from "../asset-files.ts"
import type { AssetRecord } from "../asset-rules.ts"
import { expectedHash } from "./asset-adopt.ts"
import { libraryFile, libraryFolder, placeOf } from "./library-folder.ts"
import { including } from "./library-index.ts"
import { legacyPath, otherNames } from "./store-links.ts"

type Original = {
  library: string
  file: string
  digest: string
  /** Makes the library's form of the file once more. */
  store: () => Promise<AssetRecord>
  trash: (file: string) => Promise<unknown>
}

/** Answers whether there was anything to restore. The edited file goes to the trash, and its other names with it. */
export async function restoreFile(asset: Asset, { library, file, digest, store, trash }: Original): Promise<boolean> {
  const edited = await unlessMissing(libraryFile(library, asset))
  if (edited && (await sha256OfFile(edited)) === asset.contentHash) return false
  await libraryFolder(library, asset.folder, { create: true })
  const place = placeOf(library, asset)
  await withoutNames(edited ? await otherNames(asset, edited) : [], async () => {
    const source = (await soundCopy(asset)) ?? (digest === asset.contentHash ? file : await storedAnew(asset, store))
    const produce = async (partial: string) => {
      await (source === file ? copyFile : link)(source, partial)
      if (edited) await trash(edited)
    }
    await writeWhole(place, produce, { hidden: true })
    for (const path of asset.legacySources) {
      if (!(await unlessMissing(legacyPath(path)))) await unlessMissing(link(place, join(publicDir(), path)))
    }
  })
  return true
}

/** The files come back if the action fails: works still show them. */
async function withoutNames(paths: string[], action: () => Promise<void>): Promise<void> {
  const moved = paths.map(path => join(publicDir(), path)).map(file => ({ file, aside: asideOf(file) }))
  try {
    for (const { file, aside } of moved) await rename(file, aside)
    await action()
  } catch (error) {
    for (const { file, aside } of moved) await unlessMissing(rename(aside, file))
    throw error
  }
  for (const { aside } of moved) await rm(aside)
}

const asideOf = (file: string) => join(dirname(file), `.${basename(file)}.${process.pid}.edited`)

async function soundCopy({ legacySources, contentHash }: Asset): Promise<string | undefined> {
  for (const path of legacySources) {
    const copy = await unlessMissing(legacyPath(path))
    if (copy && (await sha256OfFile(copy)) === contentHash) return copy
  }
}

/** A newer version of the program may write it a little differently. */
async function storedAnew(asset: Asset, store: Original["store"]): Promise<string> {
  const record = await store()
  const { id, src, metadata, createdAt, ...facts } = record
  const contentHash = expectedHash(record)
  Object.assign(asset, facts, {
    contentHash,
    aliases: including(asset.aliases, id),
    legacySources: including(asset.legacySources, src),
    legacyHashes: { ...asset.legacyHashes, [src]: contentHash },
  })
  return legacyPath(src)
}
