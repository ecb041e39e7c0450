// Puts a packed project where pages load it. Names follow from content, so an earlier picture keeps its own files.
import { constants } from "node:fs"
import { copyFile, link, mkdir, realpath } from "node:fs/promises"
import { dirname, join } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { sha256 as sha256Of, sha256OfFile } from "../../base/disk/digest.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { throughPending } from "../../base/disk/pending.ts"
import { replaceFile, temporaryName } from "../../base/disk/replace-file.ts"
import { forbidden } from "./project-files.ts"
import { servedFolder } from "./remotion-assets.ts"
import { type PackedProject, writeExternalRemotionAssets } from "./remotion-pack.ts"

/**
 * The path in the project and the digest of its bytes at the time it was served.
 */
type ServedAsset = { name: string; sha256: string }

export async function writeModule({ code, sourceMap }: PackedProject, file: string): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  // The folder has to exist first. The code goes out before its map, and the map takes the
  // module's full name plus .map, so a.js gets a.js.map.
  await replaceFile(file, code)
  if (sourceMap) await replaceFile(`${file}.map`, sourceMap)
}

type Places = { projectDir: string; publicDir: string; jobId: string }

const changed = () => failure("EXTERNAL_SOURCE_CHANGED", { status: 409 })

/** `hashes` are the digests from which the served folder has its name. */
export async function writePublicFiles(
  { staticFiles = [], publicPrefix }: PackedProject,
  hashes: ReadonlyMap<string, string>,
  { projectDir, publicDir, jobId }: Places,
): Promise<ServedAsset[]> {
  const assets: ServedAsset[] = []
  for (const { name } of staticFiles) {
    // Both paths are resolved before they are compared. A public folder that is itself a link is
    // therefore accepted, while a file in it that leads elsewhere is refused.
    const folder = await realpath(join(projectDir, "public"))
    const file = await realpath(join(folder, name))
    if (!isPathInside(folder, file)) throw forbidden(`素材越界：${name}`)
    const sha256 = await sha256OfFile(file)
    // A name that hashes does not hold gives undefined and counts as changed too. Serving other
    // bytes would break the tie between the folder's name and its content.
    if (sha256 !== hashes.get(name)) throw changed()
    const kept = keptFile(publicDir, jobId, sha256)
    await writeOnce(kept, async pending => {
      // FICLONE shares the blocks where the file system can do that, and makes an ordinary copy
      // where it cannot.
      await copyFile(file, pending, constants.COPYFILE_FICLONE)
      // The source can be saved between the first digest and the copy, so the copy is measured as
      // well. writeOnce leaves an existing file alone, so wrong bytes under this digest would stay
      // there for later saves.
      if ((await sha256OfFile(pending)) !== sha256) throw changed()
    })
    await shareFile(kept, join(publicDir, publicPrefix, name))
    assets.push({ name, sha256 })
  }
  return assets
}

export async function writeImportedFiles(packed: PackedProject, publicDir: string, jobId: string): Promise<void> {
  // This has to come first: the loop copies from the served path and then puts a link in its
  // place.
  await writeExternalRemotionAssets(packed, publicDir)
  for (const { name, contents } of packed.emittedAssets ?? []) {
    const file = join(publicDir, servedFolder(packed.publicPrefix), "imports", name)
    const kept = keptFile(publicDir, jobId, sha256Of(contents))
    // When an earlier save already kept these bytes, the copy is skipped and the served file just
    // becomes one more link.
    await writeOnce(kept, pending => copyFile(file, pending, constants.COPYFILE_FICLONE))
    await shareFile(kept, file)
  }
}

/** Every save gives the served folder a new name. Its files are links to one copy, or footage would fill the disk. */
const keptFile = (publicDir: string, jobId: string, sha256: string) =>
  join(publicDir, "jobs", jobId, "external", ".files", sha256)

/**
 * A hard link shares its bytes with the kept file and with the other served folders of the job.
 * Replace such a file, never edit it in place, or earlier pictures change with it. Any failure to
 * link, whatever its cause, falls back to a copy.
 */
async function shareFile(kept: string, file: string): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  // Not every file system has such links.
  await throughPending(file, temporaryName(file), pending => link(kept, pending).catch(() => copyFile(kept, pending)))
}

async function writeOnce(file: string, write: (pending: string) => Promise<void>): Promise<void> {
  // The name is the digest of the content, so a file that exists needs no comparison.
  if (await isFile(file)) return
  await mkdir(dirname(file), { recursive: true })
  await throughPending(file, temporaryName(file), write)
}
