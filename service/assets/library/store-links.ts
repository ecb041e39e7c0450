// A file of the store and its library file are two names of the same bytes.
import { link, lstat, rm } from "node:fs/promises"
import { extname, join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import type { Asset } from "../../../contracts/workbench/library-asset.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { publicDir } from "../../base/disk/paths.ts"
import { throughPending } from "../../base/disk/pending.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { libraryFile, liesInside, newFileName } from "./library-folder.ts"
import { including } from "./library-index.ts"

export const STORE_FOLDERS = ["assets", "library"]

/** The file of a path below the public folder. */
export async function legacyPath(path: unknown): Promise<string> {
  const [top, ...rest] = typeof path === "string" ? path.split("/") : []
  if (!STORE_FOLDERS.includes(top) || !rest.length || rest.some(part => /^$|^\.|[\\:\0-\x1f]/.test(part))) {
    throw refusal("ASSET_COPY_PATH_INVALID")
  }
  const [folder, file] = [join(publicDir(), top), join(publicDir(), top, ...rest)]
  const isPlain = (await lstat(folder)).isDirectory() && (await lstat(file)).isFile()
  if (!isPlain || !(await liesInside(file, folder))) throw refusal("ASSET_COPY_OUTSIDE")
  return file
}

/** The path becomes one of the asset's names. A separate copy of the same bytes gives way to a link. */
export async function joinAsset(library: string, asset: Asset, path: string, digest: string): Promise<void> {
  const file = await legacyPath(path)
  const own = await unlessMissing(libraryFile(library, asset))
  if (own && !(await isSameFile(own, file)) && (await holdBoth([file, own], asset.contentHash))) {
    const pending = `${file}.${process.pid}.library-link`
    await rm(pending, { force: true })
    await throughPending(file, pending, () => link(own, pending))
  }
  asset.legacySources = including(asset.legacySources, path)
  asset.legacyHashes = { ...asset.legacyHashes, [path]: digest }
}

const isSameFile = async (one: string, other: string) => (await lstat(one)).ino === (await lstat(other)).ino

/** The asset's paths in the store that are other names of this very file, whatever it holds by now. */
export async function otherNames({ legacySources }: Asset, file: string): Promise<string[]> {
  const names: string[] = []
  for (const path of legacySources) {
    const other = await unlessMissing(legacyPath(path))
    if (other && (await isSameFile(other, file))) names.push(path)
  }
  return names
}

/** The library's own file too: one that was edited by hand must not take the place of a sound one. */
const holdBoth = async (files: string[], digest: string) =>
  (await Promise.all(files.map(sha256OfFile))).every(found => found === digest)

/** Gives a file of the store a name in the library, and answers it. */
export async function linkIntoLibrary(
  library: string,
  file: string,
  asset: Pick<Asset, "id" | "name" | "folder">,
  others: Asset[],
) {
  const name = await newFileName(library, asset, extname(file), file, others)
  const target = join(library, asset.folder, name)
  // A load that failed later on may have left this very link.
  if ((await unlessMissing(lstat(target)))?.ino !== (await lstat(file)).ino) await link(file, target)
  return name
}

/** Whatever fails says which file it was. */
export async function naming<T>(path: string, action: () => Promise<T>): Promise<T> {
  try {
    return await action()
  } catch (error) {
    throw error instanceof Error ? Object.assign(error, { path }) : error
  }
}
