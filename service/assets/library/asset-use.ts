// Copies an asset to where a work's own code finds its media, and notes that the work uses it.
import { copyFile, lstat } from "node:fs/promises"
import { extname, isAbsolute, join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { readJson } from "../../base/common.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { safeId } from "../../base/disk/ids.ts"
import { jobsDir, publicJobsDir } from "../../base/disk/paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { writeWhole } from "../asset-files.ts"
import { liesInside, plainFolder } from "./library-folder.ts"
import { findAsset, inLibrary, libraryFile, writeIndex } from "./library-index.ts"
import { loadLibrary } from "./library-load.ts"

/**
 * Puts an asset's file into the media folder of one work, under `assets`, and marks the work in
 * the asset's `usedIn`. Everything runs inside the library's lock, so loading the index, copying
 * and writing the index back are one action. `mediaRoot` decides which folder the work loads from.
 * The mark comes after the copy, so a refusal on the way leaves the work unmarked.
 */
export async function useLibraryAsset(id: string, jobId: string) {
  safeId(jobId)
  return inLibrary(async library => {
    const index = await loadLibrary(library)
    const asset = findAsset(index, id)
    const file = await libraryFile(library, asset)
    const root = await plainFolder(await mediaRoot(jobId))
    const folder = await plainFolder(join(root, "assets"))
    if (!(await liesInside(folder, root))) throw refusal("ASSET_WORK_FOLDER_OUTSIDE")

    // The name depends on the asset alone, so using it a second time in the same work finds the
    // earlier copy.
    const name = asset.id + extname(file)
    const path = join(folder, name)
    const there = await unlessMissing(lstat(path))
    // A file that is there already is kept when its content is the asset's. Anything else is
    // refused, never overwritten; `lstat` does not follow links, so a link is refused too.
    if (!there) await writeWhole(path, partial => copyFile(file, partial), { hidden: true })
    else if (!there.isFile() || (await sha256OfFile(path)) !== asset.contentHash) {
      throw refusal("ASSET_NAME_TAKEN")
    }
    asset.usedIn = { ...asset.usedIn, [jobId]: true }
    await writeIndex(library, index)
    return { id: asset.id, jobId, path, src: `assets/${name}`, annotation: `使用素材「${asset.name}」` }
  })
}

/** An outside project loads its files from its own `public` folder. */
async function mediaRoot(jobId: string): Promise<string> {
  const read = (name: string) => readJson(join(jobsDir(), jobId, name))
  const job = await read("job.json")
  const outside = job.external ?? job.externalSource
  if (!outside || outside.kind === "video") return join(publicJobsDir(), jobId)
  // An `html` source is never taken for a copy, whatever its mode. A copied project without a
  // `projectDir` in the job's record is looked up in `project.json`.
  const isCopy = outside.kind !== "html" && outside.mode === "copied"
  const folder = isCopy
    ? (outside.projectDir ?? (await unlessMissing(read("project.json")))?.external?.projectDir)
    : (outside.sourceDir ?? outside.dir)
  if (typeof folder !== "string" || !isAbsolute(folder) || !(await lstat(folder)).isDirectory()) {
    throw refusal("ASSET_PROJECT_MISSING")
  }
  return join(folder, "public")
}
