// A file comes into the library once: a second import of the same content answers the asset that is there.
import { copyFile, lstat } from "node:fs/promises"
import { basename, join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import type { PresentedAsset } from "../../../contracts/workbench/library-asset.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { newAssetId, writeWhole } from "../asset-files.ts"
import { importAudioAsset, importVideoAsset } from "../asset-media.ts"
import { ASSET_LIMITS, VIDEO_FPS } from "../asset-rules.ts"
import { importAsset } from "../assets.ts"
import { sniffMedia } from "../media-kinds.ts"
import { adopt } from "./asset-adopt.ts"
import { systemTrash } from "./asset-delete.ts"
import { restoreFile } from "./asset-restore.ts"
import { fontFormat } from "./font-format.ts"
import { displayName, libraryFolder } from "./library-folder.ts"
import { type Asset, inLibrary, type LibraryIndex, newFileName, presentAsset, writeIndex } from "./library-index.ts"
import { loadLibrary } from "./library-load.ts"

/**
 * Takes a file into the library under its lock. The file's hash decides the path: content that is
 * known leads to the asset that is there, restored if its file was changed or lost, and new
 * content is stored as a font or handed to the store and adopted from there. Both ways change the
 * index in memory, and `importLibraryAsset` writes it before it answers.
 */
const OTHER_KIND = {
  image: "ASSET_IS_IMAGE",
  svg: "ASSET_IS_IMAGE",
  video: "ASSET_IS_VIDEO",
  audio: "ASSET_IS_AUDIO",
  font: "ASSET_IS_FONT",
} as const
/**
 * Other fields of the metadata are dropped here; tags and the favorite mark are kept on the asset
 * itself.
 */
const SOURCE_FIELDS = ["kind", "url", "title", "credit", "license", "description"]
const OWN_LICENSE = "我自己的"

type Kind = keyof typeof OTHER_KIND
type ImportOptions = {
  folder?: string
  name?: string
  fps?: number
  expect?: Kind
  trash?: (file: string) => Promise<unknown>
}
type Intake = { library: string; file: string; digest: string; name: string; folder: string; source: Asset["metadata"] }
type Marks = { tags?: string[]; favorite?: boolean }

export function importLibraryAsset(
  file: string,
  metadata: Asset["metadata"] & Marks = {},
  options: ImportOptions = {},
): Promise<PresentedAsset> {
  const { fps = 30, expect, trash = systemTrash } = options
  return inLibrary(async library => {
    await checkInput(file, metadata, fps, expect)
    const folder = await libraryFolder(library, options.folder ?? "", { create: true })
    const index = await loadLibrary(library)
    const given = Object.entries(metadata).filter(([field]) => SOURCE_FIELDS.includes(field))
    const source = { ...Object.fromEntries(given), license: metadata.license || OWN_LICENSE }
    const digest = await sha256OfFile(file)
    // The store may write a file differently from what came in, so the input's own hash is
    // compared as well as those of the stored content.
    const known = index.assets.find(asset => [asset.sha256, asset.contentHash, asset.inputHash].includes(digest))
    if (known) {
      checkKind(known.format === "svg" ? "svg" : known.type, expect)
      // A clip is made again at the frame rate it had, not at the one this import asks for.
      const store = () => storeFor(known.type)(file, source, { fps: known.fps ?? fps })
      // The index is written only if something was restored. The name, folder, tags and favorite
      // mark given with this import are not applied to the known asset.
      if (await restoreFile(known, { library, file, digest, store, trash })) await writeIndex(library, index)
      return { ...(await presentAsset(library, known)), duplicate: true }
    }

    const intake = { library, file, digest, folder, source, name: displayName(options.name ?? basename(file)) }
    const font = await fontFormat(file)
    const kind = font ? "font" : await sniffMedia(file)
    // Checked before anything is stored, so a file of the wrong kind leaves nothing behind.
    checkKind(kind, expect)
    const { asset, duplicate } = await (font ? takeFont(index, intake, font) : takeMedia(index, intake, kind, fps))
    if (metadata.tags !== undefined) asset.tags = tidyTags(metadata.tags)
    // A given `false` clears the mark; only a missing value keeps the one the asset has. Adopting
    // may have answered an asset that was there before, with marks of its own.
    asset.favorite = metadata.favorite ?? asset.favorite
    await writeIndex(library, index)
    return { ...(await presentAsset(library, asset)), duplicate }
  })
}

/**
 * Trimming comes before the comparison: `[" a", "a", ""]` becomes `["a"]`.
 */
export const tidyTags = (tags: string[]) => [...new Set(tags.map(tag => tag.trim()).filter(Boolean))]

/**
 * The limits hold for the tags as given, before `tidyTags` trims them and drops duplicates.
 * Missing marks pass, but `null` is refused.
 */
export function checkMarks({ tags = [], favorite = false }: Marks): void {
  const isTag = (tag: unknown) => typeof tag === "string" && tag.length <= 80
  if (!Array.isArray(tags) || tags.length > 50 || !tags.every(isTag)) throw refusal("ASSET_TAGS_INVALID")
  if (typeof favorite !== "boolean") throw refusal("ASSET_FAVORITE_INVALID")
}

async function checkInput(file: unknown, metadata: unknown, fps: number, expect?: Kind): Promise<void> {
  if (!isRecord(metadata)) throw refusal("ASSET_SOURCE_INVALID")
  checkMarks(metadata)
  if (!VIDEO_FPS.includes(fps)) throw refusal("CLIP_FPS_UNSUPPORTED")
  if (expect !== undefined && !Object.hasOwn(OTHER_KIND, expect)) throw refusal("ASSET_KIND_INVALID")
  // A missing path, a folder and a link are all refused alike.
  if (typeof file !== "string" || !(await unlessMissing(lstat(file)))?.isFile())
    throw refusal("ASSET_PLAIN_FILE_REQUIRED")
}

/**
 * Without an expectation the kind is compared with itself and passes. An SVG passes for an image,
 * but a PNG does not pass for an SVG. The error names what the file is, not what was expected.
 */
function checkKind(kind: Kind, expect: Kind = kind): void {
  if (kind !== expect && !(kind === "svg" && expect === "image")) {
    throw refusal(OTHER_KIND[kind])
  }
}

/**
 * A font from `takeFont` never gets here when it is restored: its digest equals its `contentHash`,
 * so `restoreFile` needs no new form of it.
 */
const storeFor = (kind: Kind) =>
  kind === "video" ? importVideoAsset : kind === "audio" ? importAudioAsset : importAsset

async function takeMedia(index: LibraryIndex, intake: Intake, kind: Kind, fps: number) {
  const { library, file, digest, name, folder, source } = intake
  const adoption = await adopt(index, await storeFor(kind)(file, source, { fps }), { library, name, folder })
  // Set after adopting, so that importing the same file again is recognised by its hash even if
  // the store changed the bytes.
  adoption.asset.inputHash = digest
  return adoption
}

async function takeFont(index: LibraryIndex, { library, file, digest, name, folder, source }: Intake, format: string) {
  const { size } = await lstat(file)
  if (size < 12 || size > ASSET_LIMITS.bytes) throw refusal("FONT_FILE_INVALID")
  const named = { id: newAssetId(digest), name, folder }
  // The given file counts as `own`: a font that already lies in this folder under the wanted name
  // keeps that name.
  const stored = await newFileName(library, named, `.${format}`, file, index.assets)
  await writeWhole(join(library, folder, stored), partial => copyFile(file, partial), { hidden: true })
  const now = new Date().toISOString()
  const asset: Asset = {
    ...named,
    file: stored,
    tags: [],
    favorite: false,
    type: "font",
    format,
    bytes: size,
    sha256: digest,
    contentHash: digest,
    aliases: [named.id],
    legacySources: [],
    metadata: { ...source, kind: source.kind ?? "local" },
    createdAt: now,
    addedAt: now,
  }
  // Only the list in memory grows here, once the file is in its place; the caller writes the
  // index.
  index.assets.push(asset)
  return { asset, duplicate: false }
}
