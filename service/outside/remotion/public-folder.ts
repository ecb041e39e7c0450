// The files of a project's `public` folder, which `staticFile` names.
import type { Stats } from "node:fs"
import { readdir, realpath, stat } from "node:fs/promises"
import { join } from "node:path"
import { sha256, sha256OfFile } from "../../base/disk/digest.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { isHiddenBelow } from "../hidden-names.ts"
import { byName, forbidden, isSkippedName, realPath, slashed } from "./project-files.ts"

export type PublicFile = { name: string; sizeInBytes: number; lastModified: number }
/**
 * The single hash covers names and digests in order, so renaming a file changes it, while a new
 * modification time alone does not.
 */
export type PublicRevision = { hash: string; hashes: Map<string, string> }

type Found = { name: string; path: string; status: Stats }
/** What to throw for an entry that leads outside, and for a folder that leads back into itself. */
type Refusals = { outside(entry: string): Error; circle(entry: string): Error }

export async function publicFiles(folder: string): Promise<PublicFile[]> {
  const refuse = (entry: string) => forbidden(`public 文件越出工程根 ${entry}`)
  const files = await filesBelow(folder, { outside: refuse, circle: refuse })
  return files.map(({ name, status }) => ({ name, sizeInBytes: status.size, lastModified: status.mtimeMs }))
}

export async function publicRevision(projectDir: string): Promise<PublicRevision> {
  const circle = () => forbidden("public 素材越界或符号链接循环")
  const root = realPath(projectDir)
  const folder = join(root, "public")
  // This has to come before the walk, which measures entries against the real public folder: if
  // that were a link to elsewhere, everything there would count as inside.
  if (await leadsOutside(folder, root)) throw circle()
  const files = await filesBelow(folder, { outside: entry => forbidden(`public 素材越界：${entry}`), circle })
  const pairs: [string, string][] = []
  for (const { name, path } of files) pairs.push([name, await sha256OfFile(path)])
  return { hash: sha256(JSON.stringify(pairs)), hashes: new Map(pairs) }
}

/** The folder may itself be a link. All of it is served, so it must lie in the project as its entries must. */
export async function leadsOutside(folder: string, root: string): Promise<boolean> {
  const real = await unlessMissing(realpath(folder))
  // A missing folder leads nowhere and gives false; the walk then finds no files.
  return real !== undefined && (!isPathInside(root, real) || isHiddenBelow(root, real))
}

async function filesBelow(folder: string, refusals: Refusals): Promise<Found[]> {
  const root = await unlessMissing(realpath(folder))
  if (!root) return []
  const files: Found[] = []
  // The second argument holds the real paths of the folders on the way down. Two links to one
  // folder are therefore allowed, and only a folder reached from within itself is a circle.
  const visit = async (current: string, above: string[]) => {
    for (const name of await readdir(current)) {
      const entry = join(current, name)
      const path = isSkippedName(name) ? undefined : await unlessMissing(realpath(entry))
      if (!path) continue
      if (!isPathInside(root, path)) throw refusals.outside(entry)
      if (above.includes(path)) throw refusals.circle(entry)
      // A link with an ordinary name may still point at something hidden, so the real path is
      // tested as well.
      if (isHiddenBelow(root, path)) continue
      const status = await stat(path)
      // Descends by the entry and not its real path, so files keep the name the project uses: a
      // link "pics" to "img" yields "pics/a.png" beside "img/a.png".
      if (status.isDirectory()) await visit(entry, [...above, path])
      else if (status.isFile()) files.push({ name: slashed(folder, entry), path, status })
    }
  }
  await visit(folder, [root])
  // The order in which a folder is read is not fixed, and publicRevision hashes the list as it
  // comes.
  return files.sort(byName)
}
