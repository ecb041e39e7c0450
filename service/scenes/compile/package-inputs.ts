// Of the packages installed beside scene modules, the files that decide what a bundle holds.
import { readdir, readFile, realpath } from "node:fs/promises"
import { dirname, join, relative, sep } from "node:path"
import { sha256 } from "../../base/disk/digest.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { isInside } from "../../base/disk/is-inside.ts"
import { installedFolder } from "./scene-plugin.ts"

export type FileDigest = [path: string, sha256: string]

/** The folder itself when its scene modules may have packages of their own. */
export async function packageFolder(folder: string): Promise<string | null> {
  return (await isFile(join(folder, "package.json"))) ? folder : null
}

/**
 * The folder's manifest, the installed files among `inputs`, and every manifest above those, as paths below the folder
 * in the order of their names. They need not exist.
 */
export function packageInputs(packageDir: string, inputs: readonly string[]): string[] {
  const installed = installedFolder(packageDir)
  const files = new Set<string>()
  for (const input of inputs) {
    if (!isInside(installed, input)) continue
    files.add(input)
    for (let above = dirname(input); isInside(installed, above); above = dirname(above)) {
      files.add(join(above, "package.json"))
    }
  }
  return ["package.json", ...[...files].map(file => below(installed, file))].sort()
}

const below = (installed: string, path: string) => ["node_modules", ...relative(installed, path).split(sep)].join("/")

/** The files that exist, with the digests of their bytes. */
export async function packageDigests(packageDir: string, inputs: readonly string[]): Promise<FileDigest[]> {
  const digests: FileDigest[] = []
  for (const path of packageInputs(packageDir, inputs)) {
    const bytes = await readFile(join(packageDir, path)).catch(error => {
      if (error.code === "ENOENT") return undefined
      throw error
    })
    if (bytes) digests.push([path, sha256(bytes)])
  }
  return digests
}

/**
 * The links through which the installed files among `inputs` are found: some package managers keep packages in a store
 * inside node_modules. Each is a path below the folder, with the one that it leads to.
 */
export async function packageLinks(
  packageDir: string,
  inputs: readonly string[],
): Promise<{ path: string; to: string }[]> {
  const installed = installedFolder(packageDir)
  const packages = new Set<string>()
  const shelves = new Set([installed])
  for (const input of inputs) {
    if (!isInside(installed, input)) continue
    const [, shelf, name] = /^(.*[\\/]node_modules)[\\/]((?:@[^\\/]+[\\/])?[^\\/]+)/.exec(input) ?? []
    if (!shelf) continue
    packages.add(join(shelf, name))
    shelves.add(shelf)
  }
  const links: { path: string; to: string }[] = []
  for (const shelf of shelves) {
    for (const link of await linksIn(shelf)) {
      const target = await realpath(link).catch(() => "")
      if (packages.has(target)) links.push({ path: below(installed, link), to: below(installed, target) })
    }
  }
  return links
}

export async function linksIn(shelf: string): Promise<string[]> {
  const entries = await readdir(shelf, { withFileTypes: true }).catch(() => [])
  const found = entries.map(async entry => {
    const path = join(shelf, entry.name)
    if (entry.isSymbolicLink()) return [path]
    return entry.isDirectory() && entry.name.startsWith("@") ? linksIn(path) : []
  })
  return (await Promise.all(found)).flat()
}
