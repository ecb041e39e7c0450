// The first step of every action: the index, with what a killed deletion left and what the store has got meanwhile.
import { lstat, readdir } from "node:fs/promises"
import { join } from "node:path"
import { publicDir } from "../../base/disk/paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { migrate } from "./asset-adopt.ts"
import { recoverDeletions } from "./deletion-recovery.ts"
import { indexFile, type LibraryIndex, readIndex } from "./library-index.ts"
import { STORE_FOLDERS } from "./store-links.ts"

/** A folder that changed more recently may change again without showing another time. */
const SETTLED_MS = 2000

/** Every thumbnail of the assets view loads the library: the store is read again only when something has changed. */
const adopted = new Map<string, { paths: string[]; state: string }>()

export async function loadLibrary(library: string): Promise<LibraryIndex> {
  const index = await readIndex(library)
  await recoverDeletions(index, library)
  const last = adopted.get(library)
  if (last && last.state === (await stateOf(last.paths))) return index

  const paths = [indexFile(library)]
  for (const name of STORE_FOLDERS) paths.push(...(await foldersFrom(join(publicDir(), name))))
  const state = await stateOf(paths)
  await migrate(index, library)
  if (state) adopted.set(library, { paths, state })
  return index
}

async function foldersFrom(folder: string): Promise<string[]> {
  const entries = (await unlessMissing(readdir(folder, { withFileTypes: true }))) ?? []
  const below = entries.filter(entry => entry.isDirectory()).map(({ name }) => foldersFrom(join(folder, name)))
  return [folder, ...(await Promise.all(below)).flat()]
}

async function stateOf(paths: string[]): Promise<string | undefined> {
  const found = await Promise.all(paths.map(path => unlessMissing(lstat(path))))
  if (found.some(stat => stat && Date.now() - stat.ctimeMs < SETTLED_MS)) return undefined
  return found.map(stat => `${stat?.ino} ${stat?.ctimeMs}`).join()
}
