// Downloadable models in the data folder. One is only ever fetched when the user has asked for it.
import { randomBytes } from "node:crypto"
import { lstatSync, readdirSync } from "node:fs"
import { mkdir, readdir, rename, rm, statfs } from "node:fs/promises"
import { dirname, join } from "node:path"
import { codeOf, errorSaying } from "../../contracts/failure.ts"
import { sha256OfFile } from "../base/disk/digest.ts"
import { dataDir } from "../base/disk/paths.ts"
import { inTemporaryFolder } from "../base/disk/pending.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { checkExtracted, runSystemTar, validateArchiveListing } from "./model-archive.ts"
import { type ModelRecord, manifest } from "./model-manifest.ts"
import { type DownloadProgress, sizeOf, stopIfAborted, transfer } from "./model-transfer.ts"

export { type DownloadProgress, type ModelRecord, manifest, runSystemTar }

const DEFAULT_MODEL = "kokoro"
const DOWNLOAD_DIRECTORY = ".downloads"
/**
 * Shared by `install`, which creates such folders, and `deleteModel`, which clears any left
 * behind.
 */
const STAGING_PREFIX = ".installing-"

export type ModelStatus = Pick<ModelRecord, "id" | "sizeBytes" | "unpackedSizeBytes"> & {
  installed: boolean
  path: string
  /** Of a download that can be resumed. */
  downloadedBytes: number
}

export interface DownloadOptions {
  signal?: AbortSignal
  onProgress?: (progress: DownloadProgress) => void
  fetchImpl?: typeof fetch
  availableBytes?: number | (() => number | Promise<number>)
  runTar?: typeof runSystemTar
  renameFile?: (from: string, to: string) => Promise<void>
  /** In place of the manifest's record. It is installed whatever is there. */
  model?: ModelRecord
}

export function getModel(id = DEFAULT_MODEL): ModelRecord {
  // `hasOwn` keeps inherited names such as "constructor" from passing for a model.
  if (!Object.hasOwn(manifest.models, id)) throw new Error(`Unknown model: ${id}`)
  return manifest.models[id]
}

const modelsDir = () => join(dataDir(), "models")
const folderOf = ({ installDirectory }: ModelRecord) => join(modelsDir(), installDirectory)
const archiveOf = ({ archiveName }: ModelRecord) => join(modelsDir(), DOWNLOAD_DIRECTORY, archiveName)

export const modelPath = (id?: string) => folderOf(getModel(id))
export const archivePath = (id?: string) => archiveOf(getModel(id))

/**
 * Judges by the presence, kind and size of files and computes no digest, so altered content of a
 * fitting size goes unnoticed.
 */
export function isInstalledSync(id?: string): boolean {
  const { requiredFiles, requiredFileSizes = {} } = getModel(id)
  const at = (path: string) => join(modelPath(id), path)
  const fileSize = (path: string) => {
    const found = lstatSync(at(path))
    // -1 stands for anything but a regular file: it is neither above 0 nor equal to a real size,
    // so both checks below fail.
    return found.isFile() ? found.size : -1
  }
  const isThere = (path: string) =>
    path === requiredFiles.dataDir
      ? lstatSync(at(path)).isDirectory() && readdirSync(at(path)).length > 0
      : fileSize(path) > 0
  try {
    return (
      lstatSync(modelPath(id)).isDirectory() &&
      Object.values(requiredFiles).every(isThere) &&
      Object.entries(requiredFileSizes).every(([path, size]) => fileSize(path) === size)
    )
  } catch (error) {
    // Only a missing path means "not installed". Other errors, such as denied access, are passed
    // on.
    if (codeOf(error) === "ENOENT") return false
    throw error
  }
}

export const isInstalled = async (id?: string) => isInstalledSync(id)

export async function modelStatus(id = DEFAULT_MODEL): Promise<ModelStatus> {
  // Counts the `.part` file only; a finished archive waiting to be installed shows as 0.
  return statusOf(id, getModel(id), isInstalledSync(id), await sizeOf(`${archivePath(id)}.part`))
}

function statusOf(id: string, model: ModelRecord, installed: boolean, downloadedBytes: number): ModelStatus {
  const { sizeBytes, unpackedSizeBytes } = model
  return { id, installed, path: folderOf(model), downloadedBytes, sizeBytes, unpackedSizeBytes }
}

/**
 * Fetches and verifies the archive, then unpacks it and swaps it in. The signal is looked at
 * between the stages as well as inside them.
 */
export async function downloadModel(id = DEFAULT_MODEL, options: DownloadOptions = {}): Promise<ModelStatus> {
  const { signal, model = getModel(id) } = options
  // Must come first: the free space is read from the models folder and the partial file is opened
  // below it, so both need it to exist.
  await mkdir(dirname(archiveOf(model)), { recursive: true })
  stopIfAborted(signal)
  if (!options.model && isInstalledSync(id)) return modelStatus(id)
  await fetchArchive(model, options)
  stopIfAborted(signal)
  await install(model, options)
  // For a record passed in, the status is built from that record, because `modelStatus` would
  // judge by the manifest's.
  return options.model ? statusOf(id, model, true, 0) : modelStatus(id)
}

async function fetchArchive(model: ModelRecord, options: DownloadOptions): Promise<void> {
  const { url, sizeBytes, unpackedSizeBytes, sha256 } = model
  const archive = archiveOf(model)
  // The unpacked size is added because archive and unpacked tree lie on the disk together until
  // the install ends.
  const needSpace = (toFetch: number) => assertDiskSpace(toFetch + unpackedSizeBytes, options.availableBytes)
  // An archive kept from an earlier attempt is reused. Comparing sizes first avoids reading a
  // whole file that cannot match.
  if ((await sizeOf(archive)) === sizeBytes && (await sha256OfFile(archive)) === sha256) {
    options.onProgress?.({ downloadedBytes: sizeBytes, sizeBytes, speedBytesPerSecond: null, remainingSeconds: 0 })
    return needSpace(0)
  }
  await rm(archive, { force: true })
  const file = `${archive}.part`
  const present = await sizeOf(file)
  // With 400 of 1000 bytes present, 600 are still to come. An oversized partial file counts as
  // nothing, since `transfer` deletes it.
  await needSpace(present > sizeBytes ? sizeBytes : sizeBytes - present)
  await transfer({ ...options, url, file, sizeBytes, beforeRestart: () => needSpace(sizeBytes) })
  stopIfAborted(options.signal)
  const digest = await sha256OfFile(file)
  if (digest !== sha256) {
    // If kept, the bad file would be taken for a complete download next time and fail in the same
    // way.
    await rm(file)
    throw new Error(`Model checksum mismatch: expected ${sha256}, received ${digest}`)
  }
  // Renamed only after the digest matches, so a partial download never bears the archive's final
  // name.
  await (options.renameFile ?? rename)(file, archive)
}

async function assertDiskSpace(requiredBytes: number, given: DownloadOptions["availableBytes"] = freeBytes) {
  const availableBytes = typeof given === "function" ? await given() : given
  // A free space that is NaN or infinite counts as not enough.
  if (Number.isFinite(availableBytes) && availableBytes >= requiredBytes) return
  const message = `Insufficient disk space: need ${requiredBytes} bytes, have ${availableBytes} bytes`
  throw errorSaying(message, { code: "ENOSPC", requiredBytes, availableBytes })
}

/**
 * `bavail` counts the blocks open to ordinary users, leaving out those reserved for the system.
 */
const freeBytes = () => statfs(modelsDir()).then(({ bavail, bsize }) => bavail * bsize)

async function install(model: ModelRecord, { signal, runTar = runSystemTar, renameFile = rename }: DownloadOptions) {
  const [archive, folder] = [archiveOf(model), folderOf(model)]
  validateArchiveListing((await runTar(["-tjf", archive], { signal })).stdout, model.archiveRoot)
  // Staging lies inside the models folder so that the later rename stays on one file system, where
  // it moves the tree without copying.
  await inTemporaryFolder(join(modelsDir(), `${STAGING_PREFIX}${model.id}-`), async staging => {
    await runTar(["-xjf", archive, "-C", staging], { signal })
    stopIfAborted(signal)
    const root = join(staging, model.archiveRoot)
    await checkExtracted(root, model)

    // The process id and random suffix keep the backup's name from meeting one left by another
    // run.
    const backup = `${folder}.old-${process.pid}-${randomBytes(4).toString("hex")}`
    // Moves the earlier install aside. `hadOne` stays unset when there was none, and the rollback
    // below then has nothing to put back.
    const hadOne = await unlessMissing(renameFile(folder, backup).then(() => true))
    try {
      await renameFile(root, folder)
    } catch (error) {
      if (hadOne) await renameFile(backup, folder)
      throw error
    }
    // Reached only after the swap has succeeded. If unpacking or checking fails, the archive stays
    // and the next attempt can install from it without fetching.
    await remove(backup, archive)
  })
}

/**
 * Removes the install, the archive and the partial file, then staging folders of this id. Deleting
 * a model that is not there succeeds too.
 */
export async function deleteModel(id = DEFAULT_MODEL): Promise<ModelStatus> {
  await remove(modelPath(id), archivePath(id), `${archivePath(id)}.part`)
  const entries = (await unlessMissing(readdir(modelsDir(), { withFileTypes: true }))) ?? []
  const staged = entries.filter(entry => entry.isDirectory() && entry.name.startsWith(`${STAGING_PREFIX}${id}-`))
  await remove(...staged.map(({ name }) => join(modelsDir(), name)))
  return modelStatus(id)
}

/**
 * `force` makes a missing path no error, so callers may name files that might not exist.
 */
const remove = (...paths: string[]) => Promise.all(paths.map(path => rm(path, { recursive: true, force: true })))
