// Of the packages installed beside scene modules, the files that decide what a bundle holds.
import { readFile } from "node:fs/promises"
import { dirname, join, relative, sep } from "node:path"
import { sha256 } from "../workspace/digest.ts"
import { isInside, realFolder } from "./scene-plugin.ts"

export type FileDigest = [path: string, sha256: string]

/**
 * The folder's manifest, the installed files among `inputs`, and every manifest above those, as paths below the folder
 * in the order of their names. They need not exist.
 */
export function packageInputs(packageDir: string, inputs: readonly string[]): string[] {
  const folder = realFolder(packageDir)
  const installed = join(folder, "node_modules")
  const files = new Set([join(folder, "package.json")])
  for (const input of inputs) {
    if (!isInside(installed, input)) continue
    files.add(input)
    for (let above = dirname(input); isInside(installed, above); above = dirname(above)) {
      files.add(join(above, "package.json"))
    }
  }
  return [...files].sort().map(file => relative(folder, file).split(sep).join("/"))
}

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
