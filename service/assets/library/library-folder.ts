// The library is a plain folder that the user may open too: every name and path in it is checked before it is used.
import { lstat, mkdir, realpath } from "node:fs/promises"
import { basename, extname, join, sep } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { type ErrorKey, refusal } from "../../../contracts/failure.ts"
import type { Asset } from "../../../contracts/workbench/library-asset.ts"
import { messageOf } from "../../base/common.ts"
import { withOwnerLock } from "../../base/disk/file-lock.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { exists } from "../asset-files.ts"
import { isAssetId } from "../asset-record.ts"

const LOCK_WAIT_MS = 30_000
const LOCK_RETRY_MS = 25

export const libraryRoot = (workspace = workspaceDir()) => join(workspace, "assets")

export async function plainFolder(folder: string): Promise<string> {
  if (!(await exists(folder))) await mkdir(folder, { recursive: true })
  if (!(await lstat(folder)).isDirectory()) throw refusal("ASSET_LIBRARY_LINKED")
  return folder
}

export async function liesInside(path: string, folder: string): Promise<boolean> {
  return (await realpath(path)).startsWith((await realpath(folder)) + sep)
}

export async function readyLibrary(): Promise<string> {
  const workspace = await plainFolder(workspaceDir())
  const library = await plainFolder(libraryRoot(workspace))
  if (!(await liesInside(library, workspace))) throw refusal("ASSET_LIBRARY_OUTSIDE")
  return library
}

const chains = new Map<string, Promise<unknown>>()

/** One action at a time, in this process and among all. An action must not ask for another. */
export function inLibrary<T>(action: (library: string) => Promise<T>): Promise<T> {
  const root = libraryRoot()
  const take = () => locked(action)
  const turn = (chains.get(root) ?? Promise.resolve()).then(take, take)
  chains.set(root, turn)
  return turn.finally(() => chains.get(root) === turn && chains.delete(root))
}

async function locked<T>(action: (library: string) => Promise<T>): Promise<T> {
  const library = await readyLibrary()
  const locks = await plainFolder(join(library, ".locks"))
  for (const deadline = performance.now() + LOCK_WAIT_MS; ; await delay(LOCK_RETRY_MS)) {
    try {
      return await withOwnerLock(locks, () => action(library))
    } catch (error) {
      if (messageOf(error) !== "OWNER_LOCK_BUSY" || performance.now() >= deadline) throw error
    }
  }
}

function segment(value: unknown, otherwise: ErrorKey): string {
  const name = typeof value === "string" && !/[\\/:\0-\x1f]/.test(value) ? value.trim() : ""
  if (!name || name.length > 180 || /^\.|\.$/.test(name)) throw refusal(otherwise)
  return name
}

export const folderName = (value: unknown) => segment(value, "ASSET_FOLDER_NAME_INVALID")

export function displayName(value: unknown): string {
  const name = typeof value === "string" ? value.trim() : ""
  if (!name || name.length > 2000 || /[\0-\x1f]/.test(name)) throw refusal("ASSET_NAME_INVALID")
  return name
}

/** "" is the top level. Answers the folder's name as it is used. */
export async function libraryFolder(library: string, given: unknown, { create = false } = {}): Promise<string> {
  if (given === "") return ""
  const name = folderName(given)
  const path = create ? await plainFolder(join(library, name)) : join(library, name)
  if (!(await lstat(path)).isDirectory() || !(await liesInside(path, library))) throw refusal("ASSET_FOLDER_INVALID")
  return name
}

/** Where the file is meant to be, whether it is there or not. */
export function placeOf(library: string, { id, file, folder }: Asset): string {
  if (!isAssetId(id) || typeof file !== "string" || !file || file !== basename(file) || file.startsWith(".")) {
    throw refusal("ASSET_INDEX_PATH_INVALID")
  }
  return join(library, folder === "" ? "" : folderName(folder), file)
}

export async function libraryFile(library: string, asset: Asset): Promise<string> {
  const path = placeOf(library, asset)
  // A file that is no link, in a folder that lies inside, lies inside too.
  await libraryFolder(library, asset.folder)
  if (!(await lstat(path)).isFile()) throw refusal("ASSET_NOT_IN_LIBRARY")
  return path
}

/** File systems count bytes, and 140 Han characters are more than any of them takes. */
function cut(text: string, length: number): string {
  const characters = [...text.slice(0, length).replace(/[\ud800-\udbff]$/, "")]
  while (Buffer.byteLength(characters.join("")) > 220) characters.pop()
  return characters.join("")
}

/**
 * A free name in the folder, which is made when it is missing. The place of its `own` bytes is free to an asset.
 * One of the `others` keeps its name while its file is missing: deleting it would else take the newcomer's file away.
 */
export async function newFileName(
  library: string,
  asset: Pick<Asset, "id" | "name" | "folder">,
  extension: string,
  own: string,
  others: readonly Asset[] = [],
) {
  const { id, name } = asset
  const folder = join(library, await libraryFolder(library, asset.folder, { create: true }))
  const ending = extension.slice(0, 12)
  const plain = name.replace(/[\\/:\0-\x1f]/g, "-")
  const stem = cut(plain.slice(0, plain.length - extname(plain).length).replace(/^[.\s]+|\.+$/g, ""), 140) || id
  const wanted = segment(stem + ending, "ASSET_NAME_INVALID")
  const [there, mine] = await Promise.all([join(folder, wanted), own].map(path => unlessMissing(lstat(path))))
  const isHeld = others.some(other => other.id !== id && other.folder === asset.folder && other.file === wanted)
  return isHeld || (there && there.ino !== mine?.ino) ? `${cut(stem, 130)}-${id.slice(-12)}${ending}` : wanted
}
