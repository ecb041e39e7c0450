// A film, from what a maker types: a catalogue number, a name below templates/samples/ or a path.
import { existsSync } from "node:fs"
import { readdir } from "node:fs/promises"
import { join, resolve } from "node:path"
import { appDir } from "../../service/base/disk/paths.ts"
import { normalizeCatalogNo, sampleEntries } from "../../service/scenes/catalog/catalog.ts"

export async function filmFolder(asked: string): Promise<string> {
  // A catalogue number comes first. Once it matches, only that entry's folder is tried, with no
  // fallback to a folder or path of the same name.
  const entry = (await sampleEntries()).find(({ no }) => no === normalizeCatalogNo(asked))
  const candidates = entry ? [join(appDir(), entry.dir)] : [join(appDir(), "templates/samples", asked), resolve(asked)]
  const folder = candidates.find(candidate => existsSync(candidate))
  if (!folder) throw new Error(`no film ${asked}: name a catalogue number or a folder of templates/samples/`)
  return resolve(folder)
}

/**
 * Gives full paths in sorted order, so callers see the modules in the same order on each run. It
 * does not look into subfolders, and it rejects if there is no scenes folder.
 */
export async function sceneModules(folder: string): Promise<string[]> {
  const names = await readdir(join(folder, "scenes"))
  return names.flatMap(name => (name.endsWith(".tsx") ? [join(folder, "scenes", name)] : [])).sort()
}
