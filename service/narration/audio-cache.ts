// Derived sound, kept by its content. An entry arrives whole by one rename and is checked byte for byte whenever it is
// used again; callers get copies, never a path into the cache.

import { randomUUID } from "node:crypto"
import { copyFile, mkdir, rename, rm, stat, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, extname, join } from "node:path"
import { codeOf } from "../../contracts/failure.ts"
import { isRecord } from "../../contracts/values.ts"
import { contentFingerprint, probe, readJson } from "../base/common.ts"
import { sha256OfFile as hashAudioFile } from "../base/disk/digest.ts"
import { dataDir } from "../base/disk/paths.ts"
import { inTemporaryFolder, throughPending } from "../base/disk/pending.ts"
import { previewTrace } from "../base/processes/preview-trace.ts"
import type { MediaInfo } from "../base/processes/run-program.ts"
import { audioToolVersions } from "./tool-versions.ts"

export { audioToolVersions, hashAudioFile }

type Paths = Record<string, string>
type CacheOptions = { tools?: Record<string, string>; cacheDir?: string }

type AudioRequest<Metadata> = CacheOptions & {
  kind: string
  /** The files whose bytes the result depends on. */
  inputs?: string[]
  /** Everything else that it depends on. */
  parameters?: unknown
  /** Where the caller wants each output. */
  outputs?: Paths
  /**
   * Must write every output to the path it is given, which is not the caller's own. What it
   * returns has to survive JSON.
   */
  produce: (paths: Paths) => Promise<Metadata> | Metadata
}

type CachedAudio<Metadata> = { key: string; hit: boolean; metadata: Metadata }

type StoredFile = { file: string; bytes: number; sha256: string }
type Manifest = { schema: 1; key: string; files: Record<string, StoredFile>; metadata: any }
/** `layout` names the stored file of each output. */
type Entry = { folder: string; key: string; layout: Paths; outputs: Paths }

const isOff = () => process.env.PXN_AUDIO_CACHE === "0"
/**
 * Builds under way in this process, by entry folder. Between processes the lock in `publish` does
 * this work.
 */
const building = new Map<string, Promise<unknown>>()

/**
 * Returns once all outputs lie where the caller wants them, whether they were built or found.
 */
export async function cachedAudio<Metadata>(request: AudioRequest<Metadata>): Promise<CachedAudio<Metadata>> {
  const { kind, outputs = {} } = request
  // The kind becomes a folder name, so neither dots nor slashes are let through.
  if (typeof kind !== "string" || !/^[\w-]+$/.test(kind)) throw new Error("Invalid audio cache kind")
  // Sorted, so the order in which a caller lists the outputs does not reach the layout.
  const names = Object.keys(outputs).sort()
  if (names.some(name => !/^[\w.-]+$/.test(name) || /^\.\.?$/.test(name))) {
    throw new Error("Invalid audio cache output name")
  }
  // Only name and extension enter the key: `audio` wanted at out.wav is stored as audio.wav, and
  // the same request with another target folder finds the same entry.
  const layout = Object.fromEntries(names.map(name => [name, name + extname(outputs[name])]))
  const result = await (isOff() ? uncached(request, layout) : throughCache(request, layout))
  previewTrace("audio-cache", { kind, key: result.key, hit: result.hit })
  return result
}

/**
 * Builds in a temporary folder as well, so a failed build leaves the caller's targets alone. The
 * key is empty because nothing was hashed.
 */
function uncached<Metadata>({ produce, outputs = {} }: AudioRequest<Metadata>, layout: Paths) {
  return inTemporaryFolder(join(tmpdir(), "pxn-audio-"), async folder => {
    const metadata = await produce(pathsIn(folder, layout))
    await deliver(folder, { layout, outputs })
    return { key: "", hit: false, metadata }
  })
}

async function throughCache<Metadata>(request: AudioRequest<Metadata>, layout: Paths) {
  const { kind, inputs = [], parameters = {}, outputs = {}, cacheDir = join(dataDir(), "audio") } = request
  const [hashes, tools] = await Promise.all([hashAll(inputs), request.tools ?? audioToolVersions()])
  // Everything that can change the sound has to be in here, tool versions included. What is left
  // out would let an outdated entry be served.
  const key = contentFingerprint({ schema: 1, kind, hashes, parameters, layout, tools })
  const entry = { folder: join(cacheDir, kind, key), key, layout, outputs }

  let found = await readEntry(entry)
  if (!found && building.has(entry.folder)) {
    // Waits for the same build instead of repeating it; if that build fails, this caller fails
    // with the same error. The entry is then read anew, since the build may have left it to
    // another writer.
    await building.get(entry.folder)
    found = await readEntry(entry)
  }
  if (found) {
    await deliver(entry.folder, entry)
    return { key, hit: true, metadata: found.metadata }
  }
  const build = buildEntry(entry, request, hashes)
  // Nothing is awaited between the check above and this line, so two callers cannot both find the
  // place free.
  building.set(entry.folder, build)
  try {
    return { key, hit: false, metadata: await build }
  } finally {
    // A later caller may have put its own build here in the meantime, and that one must stay.
    if (building.get(entry.folder) === build) building.delete(entry.folder)
  }
}

async function buildEntry(entry: Entry, { produce, inputs = [] }: AudioRequest<unknown>, hashes: string[]) {
  const { key, layout } = entry
  await mkdir(dirname(entry.folder), { recursive: true })
  // Built beside the entry and not in the system's temporary folder, because a rename works only
  // within one file system.
  return inTemporaryFolder(join(dirname(entry.folder), `.${key}-`), async folder => {
    // Passed through JSON so that the first caller gets just what later ones will read from the
    // manifest. No result becomes null.
    const metadata = JSON.parse(JSON.stringify((await produce(pathsIn(folder, layout))) ?? null))
    const manifest: Manifest = { schema: 1, key, files: await describe(folder, layout), metadata }
    // The inputs are hashed again after the work. Otherwise sound made from new bytes could be
    // stored under the key of the old ones.
    if (String(await hashAll(inputs)) !== String(hashes)) throw new Error("Audio input changed while preparing cache")
    const text = JSON.stringify({ ...manifest, checksum: contentFingerprint(manifest) })
    await writeFile(join(folder, "manifest.json"), text)
    await publish(folder, entry)
    return metadata
  })
}

/** Whoever finds another writer at it delivers their own outputs and leaves the entry to the other. */
async function publish(built: string, entry: Entry): Promise<void> {
  const lock = `${entry.folder}.publish`
  try {
    // Making a folder that exists fails, so only one writer gets past this line.
    await mkdir(lock)
  } catch (error) {
    if (codeOf(error) === "EEXIST") return deliver(built, entry)
    throw error
  }
  try {
    // Another writer may have finished the entry since it was looked up. If not, a damaged one has
    // to go first, because a rename does not replace a folder with files in it.
    if (!(await readEntry(entry))) {
      await rm(entry.folder, { recursive: true, force: true })
      await rename(built, entry.folder)
    }
    // Copied while the lock is held, so no other writer can remove the entry meanwhile.
    await deliver(entry.folder, entry)
  } finally {
    await rm(lock, { recursive: true, force: true })
  }
}

async function readEntry({ folder, key, layout }: Entry): Promise<Manifest | undefined> {
  try {
    const { checksum, ...manifest } = await readJson<Manifest & { checksum: string }>(join(folder, "manifest.json"))
    const isOwn = checksum === contentFingerprint(manifest) && manifest.schema === 1 && manifest.key === key
    if (!isOwn || !("metadata" in manifest)) return
    // Sizes and hashes are taken anew from the files on disk. One missing file makes this throw,
    // which counts as no entry.
    if (contentFingerprint(manifest.files) === contentFingerprint(await describe(folder, layout))) return manifest
  } catch {
    // What cannot be read is no entry, and is built again.
  }
}

async function describe(folder: string, layout: Paths): Promise<Manifest["files"]> {
  const files = Object.entries(layout).map(async ([name, file]) => {
    const path = join(folder, file)
    return [name, { file, bytes: (await stat(path)).size, sha256: await hashAudioFile(path) }]
  })
  return Object.fromEntries(await Promise.all(files))
}

async function deliver(folder: string, { layout, outputs }: Pick<Entry, "layout" | "outputs">): Promise<void> {
  for (const [name, target] of Object.entries(outputs)) {
    await mkdir(dirname(target), { recursive: true })
    // A random name beside the target keeps callers that want the same file from writing into each
    // other's copy.
    const pending = `${target}.${randomUUID()}.pending`
    await throughPending(target, pending, () => copyFile(join(folder, layout[name]), pending))
  }
}

const pathsIn = (folder: string, layout: Paths): Paths =>
  Object.fromEntries(Object.entries(layout).map(([name, file]) => [name, join(folder, file)]))

const hashAll = (files: string[]) => Promise.all(files.map(hashAudioFile))

export async function cachedProbe(
  file: string,
  { probeFile = probe, tools, cacheDir }: CacheOptions & { probeFile?: typeof probe } = {},
): Promise<MediaInfo> {
  const { metadata } = await cachedAudio({
    kind: "probe",
    inputs: [file],
    parameters: { format: "show_format+show_streams-json" },
    tools: tools ?? (isOff() ? {} : await audioToolVersions(["ffprobe"])),
    cacheDir,
    async produce() {
      const info = await probeFile(file)
      if (!Array.isArray(info?.streams) || !isRecord(info.format)) throw new Error("Invalid audio probe metadata")
      // The name is taken out because files with the same bytes share this entry; each caller gets
      // its own file's name back below.
      const { filename: _, ...format } = info.format
      return { ...info, format }
    },
  })
  return { ...metadata, format: { ...metadata.format, filename: file } }
}
