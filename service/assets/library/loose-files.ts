// Media that were put into the store's folders by hand, without a record.
import { lstat, readdir, readFile } from "node:fs/promises"
import { basename, dirname, extname, join, parse } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { probe, readJson } from "../../base/common.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { publicDir } from "../../base/disk/paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { underPlainName } from "../asset-files.ts"
import { isAssetId } from "../asset-record.ts"
import { isSound, sniffMedia } from "../media-kinds.ts"
import { sanitizeSvg } from "../svg-sanitiser.ts"
import { fontFormat } from "./font-format.ts"
import { libraryRoot } from "./library-folder.ts"
import type { Asset, LibraryIndex } from "./library-index.ts"
import { joinAsset, legacyPath, linkIntoLibrary, naming, STORE_FOLDERS } from "./store-links.ts"

/**
 * Only the name's ending is looked at here, in either case, so "Clip.MOV" passes. What the file
 * really is comes from its bytes later, in factsOf.
 */
const MEDIA = /\.(png|jpe?g|webp|svg|mp4|mov|webm|wav|mp3|m4a|aac|ogg|flac|ttf|otf|woff2)$/i
/**
 * Names such as "a.partial.mp4" or "a.fallback.png" have a media ending too, so MEDIA alone would
 * let them through as assets of their own.
 */
const STORES_OWN = /\.partial\.[^.]+$|\.fallback\.png$/

/**
 * Changes the given index in place and does not write it to disk; that stays with the caller. A
 * failure stops the run, but assets adopted before it remain in the index.
 */
export async function migrateLoose(index: LibraryIndex, library = libraryRoot()): Promise<void> {
  const { assets, deletedSources = [] } = index
  // Paths that were deleted count as known too, otherwise a file still lying there would come back
  // as an asset on the next run.
  const known = new Set([
    ...deletedSources,
    ...assets.flatMap(asset => [...asset.legacySources, ...(asset.legacyFallbacks ?? [])]),
  ])
  for (const top of STORE_FOLDERS) {
    // lstat does not follow a symbolic link, so a linked top folder is no directory here and is
    // refused instead of walked.
    const found = await unlessMissing(lstat(join(publicDir(), top)))
    if (!found) continue
    if (!found.isDirectory()) throw refusal("ASSET_COPY_FOLDER_LINKED")
    // One file at a time: each adoption searches the assets pushed by earlier ones, so two new
    // files with the same bytes end as one asset with two sources.
    for await (const path of mediaBelow(top)) {
      if (!known.has(path)) await naming(path, () => adoptLoose(index, library, path))
    }
  }
}

/**
 * Yields paths relative to the public folder with forward slashes, such as "library/a/b.png",
 * which is the form legacyPath takes apart and the index stores.
 */
async function* mediaBelow(folder: string): AsyncGenerator<string> {
  for (const entry of await readdir(join(publicDir(), folder), { withFileTypes: true })) {
    const path = `${folder}/${entry.name}`
    // legacyPath refuses every part that begins with a dot, so one hidden file would otherwise end
    // the whole run.
    if (entry.name.startsWith(".")) continue
    // A symbolic link is neither a directory nor a file for these entries, so links are passed
    // over and cannot lead the walk in circles.
    if (entry.isDirectory()) yield* mediaBelow(path)
    else if (entry.isFile() && MEDIA.test(path) && !STORES_OWN.test(path)) yield path
  }
}

async function adoptLoose(index: LibraryIndex, library: string, path: string): Promise<void> {
  const source = await legacyPath(path)
  const digest = await sha256OfFile(source)
  // The first 36 of the 64 hex digits, split 24 and 12. The same bytes give the same id wherever
  // they lie.
  const id = `${digest.slice(0, 24)}-${digest.slice(24, 36)}`
  // Deletion holds for the content: a copy under a path that was never seen stays out as well.
  if (index.deletedIds.includes(id)) return
  const same = index.assets.find(({ sha256, contentHash }) => sha256 === digest || contentHash === digest)
  if (same) return joinAsset(library, same, path, digest)

  // Everything that has to be read comes before the push, so an unreadable file leaves no
  // half-filled asset.
  const [facts, metadata, { size, birthtime }] = await Promise.all([factsOf(source), rightsOf(source), lstat(source)])
  const named = { id, name: basename(source), folder: "" }
  // The link is awaited while the argument is still being built, so the asset enters the index
  // only once its library file exists.
  index.assets.push({
    ...named,
    file: await linkIntoLibrary(library, source, named, index.assets),
    tags: [],
    favorite: path.startsWith("library/") && isAssetId(parse(source).name),
    ...facts,
    bytes: size,
    sha256: digest,
    contentHash: digest,
    aliases: [id],
    legacySources: [path],
    legacyHashes: { [path]: digest },
    metadata,
    createdAt: birthtime.toISOString(),
    addedAt: birthtime.toISOString(),
  })
}

async function factsOf(file: string): Promise<Pick<Asset, "type" | "format"> & Partial<Asset>> {
  // Fonts come first because sniffMedia knows none and would refuse them.
  const font = await fontFormat(file)
  if (font) return { type: "font", format: font }
  const type = await sniffMedia(file)
  if (type === "svg") {
    const { width, height } = sanitizeSvg(await readFile(file, "utf8"))
    return { type: "image", format: "svg", width, height }
  }
  const { streams, format } = await underPlainName(file, probe)
  // ffprobe reports a still picture as a video stream, so images and videos share this branch.
  const stream = streams.find(({ codec_type }) => codec_type === (type === "audio" ? "audio" : "video"))
  // A sound has no width or height and gets 1 by 1.
  const size = { width: stream?.width || 1, height: stream?.height || 1 }
  const ending = extname(file).slice(1).toLowerCase()
  // ffprobe calls the codec of a JPEG "mjpeg". The file's ending serves only when no codec name
  // was found.
  if (type === "image") return { type, format: stream?.codec_name?.replace("mjpeg", "jpeg") ?? ending, ...size }
  return { type, format: ending, ...size, durationSeconds: Number(format.duration), hasAudio: streams.some(isSound) }
}

/** From the row for it in its folder's `sources.json`, if there is one. */
async function rightsOf(file: string): Promise<Asset["metadata"]> {
  // A list that is missing or cannot be parsed counts as no list, and the defaults below apply.
  const rows = await readJson(join(dirname(file), "sources.json")).catch(() => null)
  const row = (Array.isArray(rows) && rows.find(row => row?.file === basename(file))) || {}
  return {
    kind: row.sourceUrl ? "web" : "local",
    url: row.sourceUrl || "",
    title: row.title || basename(file),
    license: row.license || "待确认",
    credit: row.credit || "",
    description: row.scope || "",
  }
}
