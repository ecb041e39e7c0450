// Copying a template's folder with what its links point to.
import { copyFile, mkdir, readdir, realpath, stat } from "node:fs/promises"
import { dirname, join } from "node:path"
import { isPathInside } from "../../base/disk/mcp-paths.ts"

type Tree = { folders: string[]; files: { path: string; from: string }[] }

/**
 * Everything below a folder but installed packages. Links may form rings: one that leads back into a folder on its own
 * path, or into one that holds `destination`, is left out, or the copy would never end.
 */
export async function readTree(top: string, destination: string): Promise<Tree> {
  const tree: Tree = { folders: [], files: [] }
  const visit = async (folder: string, path: string, above: readonly string[]): Promise<void> => {
    for (const name of (await readdir(folder)).sort()) {
      const real = await realpath(join(folder, name))
      const found = await stat(real)
      const entry = path ? `${path}/${name}` : name
      if (found.isFile()) tree.files.push({ path: entry, from: real })
      if (!found.isDirectory() || name === "node_modules") continue
      if ([destination, ...above].some(folder => isPathInside(real, folder))) continue
      tree.folders.push(entry)
      await visit(real, entry, [...above, real])
    }
  }
  const real = await realpath(top)
  await visit(real, "", [real])
  return tree
}

export async function copyTree({ folders, files }: Tree, target: string): Promise<void> {
  for (const folder of folders) await mkdir(join(target, folder), { recursive: true })
  for (const { path, from } of files) {
    await mkdir(dirname(join(target, path)), { recursive: true })
    await copyFile(from, join(target, path))
  }
}
