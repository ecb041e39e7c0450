// The gate through which pictures become assets: one file and one record each, below the public folder.
import { readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import { hexColorSchema } from "../../contracts/keys.ts"
import { run, writeJson } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import {
  checkedSize,
  localPath,
  newAssetId,
  realFolder,
  storeFolder,
  underPlainName,
  writeWhole,
} from "./asset-files.ts"
import { recordFile } from "./asset-record.ts"
import {
  ASSET_LIMITS,
  type AssetMetadata,
  type AssetRecord,
  type Size,
  storedName,
  validateMetadata,
} from "./asset-rules.ts"
import { findIcon, iconNotFound } from "./icons.ts"
import { type PictureFormat, pictureFormat } from "./media-kinds.ts"
import { checkPngOrJpeg, checkWebp } from "./picture-check.ts"
import { SVG_NAMESPACE, sanitizeSvg } from "./svg-sanitiser.ts"

export { sha256OfFile as hashFile } from "../base/disk/digest.ts"
export { readRecord } from "./asset-record.ts"
export { sniffMedia } from "./media-kinds.ts"
export { writeWhole }

/**
 * Length in pixels of the longer side of the PNG twin. An SVG of 200 by 100 is scaled by 5.12 and
 * rasterised at 1024 by 512.
 */
const FALLBACK_PIXELS = 1024

/**
 * Metadata is settled before the file is touched, so a bad title or licence is refused without
 * reading anything. The format comes from the bytes, not from the file's extension.
 */
export async function importAsset(file: string, given: unknown = {}): Promise<AssetRecord> {
  const metadata = validateMetadata(given)
  const path = localPath(file, "IMAGE_LOCAL_FILE_REQUIRED")
  await checkedSize(path, ASSET_LIMITS.bytes, "IMAGE_FILE_INVALID")
  const bytes = await readFile(path)
  // Measured again on what was really read: the file may have grown since its size was checked.
  if (bytes.length > ASSET_LIMITS.bytes) throw refusal("IMAGE_TOO_LARGE")
  const format = pictureFormat(bytes)
  if (!format) throw refusal("IMAGE_TYPE_UNSUPPORTED")
  // An SVG is rewritten before it is stored, so it takes a path of its own; the other formats are
  // stored byte for byte as they were read.
  if (format === "svg") return storeSvg(bytes, metadata)
  const size = await (format === "webp"
    ? checkWebp(bytes)
    : underPlainName(path, plain => checkPngOrJpeg(plain, format)))
  // The picture is written first and its record second, so a failure in between leaves no record
  // that points at a missing picture.
  return writeRecord(await storePicture(bytes, format, size), metadata)
}

/**
 * Builds a small SVG around the icon's path and sends it down the same road as an imported one,
 * sanitiser included.
 */
export async function importBundledIcon(name: unknown, color: unknown = "#F5F4EC"): Promise<AssetRecord> {
  const plain = String(name ?? "")
    .trim()
    .toLowerCase()
  // The exact name wins, then its filled form, then the name without "-fill". If "gear-fill" is
  // unknown, "gear-fill-fill" is tried and after it "gear".
  const icon = findIcon(plain) ?? findIcon(`${plain}-fill`) ?? findIcon(plain.replace(/-fill$/, ""))
  if (!icon) throw Object.assign(iconNotFound(plain), { status: 400 })
  // Must come before the markup is put together, because the colour is pasted into an attribute as
  // it stands.
  if (!hexColorSchema.safeParse(color).success) throw refusal("ICON_COLOR_INVALID")
  const root = `<svg xmlns="${SVG_NAMESPACE}" viewBox="${icon.viewBox}" width="512" height="512">`
  const origin = { title: icon.name, credit: "Bootstrap Icons", license: "MIT", description: `随包图标 ${icon.name}` }
  return storeSvg(Buffer.from(`${root}<path fill="${color}" d="${icon.path}"/></svg>`), validateMetadata(origin))
}

async function storeSvg(source: Buffer, metadata: AssetMetadata): Promise<AssetRecord> {
  // What remains after `svg` and `isBlank` is the width and height, which go on as `size`.
  const { svg, isBlank, ...size } = sanitizeSvg(source.toString("utf8"))
  if (isBlank) throw refusal("SVG_BLANK")
  // From here on the sanitised text counts: digest, `bytes` and limit are taken from it, and only
  // `sourceBytes` remembers the length of what came in.
  const bytes = Buffer.from(svg)
  // Escaping makes it longer, and a record beyond the limit could not be read again.
  if (bytes.length > ASSET_LIMITS.bytes) throw refusal("IMAGE_TOO_LARGE")
  const stored = await storePicture(bytes, "svg", size)
  // Whoever cannot draw an SVG takes the twin; an asset is whole without it.
  const fallback = process.platform === "darwin" ? await storePngTwin(stored.id, svg, size).catch(() => null) : null
  return writeRecord({ ...stored, sourceBytes: source.length, fallback }, metadata)
}

type Stored = Omit<AssetRecord, "metadata" | "createdAt">

/**
 * The digest is made first, since both the id and the file name are derived from it.
 */
async function storePicture(bytes: Buffer, format: PictureFormat, size: Size): Promise<Stored> {
  const digest = sha256(bytes)
  const id = newAssetId(digest)
  const name = storedName({ id, format, sha256: digest })
  const target = join(await realFolder(storeFolder()), name)
  await writeWhole(target, partial => writeFile(partial, bytes), { exclusive: true })
  return { id, src: `assets/${name}`, ...size, format, bytes: bytes.length, sha256: digest }
}

async function writeRecord(stored: Stored, metadata: AssetMetadata): Promise<AssetRecord> {
  const record = { ...stored, metadata, createdAt: new Date().toISOString() }
  await writeJson(recordFile(storeFolder(), record.id), record)
  return record
}

/**
 * The SVG's root is given a larger size in a temporary copy, so that the converter draws the
 * shapes at that size instead of blowing up a small bitmap.
 */
async function storePngTwin(id: string, svg: string, { width, height }: Size): Promise<string> {
  const scale = FALLBACK_PIXELS / Math.max(width, height)
  const size = ` width="${Math.round(width * scale)}" height="${Math.round(height * scale)}"`
  // Old width and height are taken out of the root tag, since an attribute given twice is not
  // well-formed XML. The leading space in the pattern spares names such as stroke-width.
  const resized = (_: string, name: string, rest: string) =>
    name + size + rest.replace(/ (?:width|height)="[^"]*"/gi, "")
  const enlarged = join(storeFolder(), `.${id}.raster.svg`)
  const name = `${id}.fallback.png`
  try {
    await writeFile(enlarged, svg.replace(/^(<svg)([^>]*)/i, resized))
    await writeWhole(join(storeFolder(), name), partial =>
      run("sips", ["-s", "format", "png", enlarged, "--out", partial]),
    )
    return `assets/${name}`
  } finally {
    // Runs after success and failure alike; `force` keeps a copy that was not written from raising
    // a second error over the first.
    await rm(enlarged, { force: true })
  }
}
