// The pictures, sounds and clips that scenes name. A work gets its own copy of each, so that nothing which happens to
// the store afterwards changes a film.
import { readdir } from "node:fs/promises"
import { basename, join } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import type { ClipMediaAsset, SceneMediaAsset } from "../../contracts/film/project.ts"
import { recordKeySchema } from "../../contracts/keys.ts"
import { isRecord } from "../../contracts/values.ts"
import { MAX_SCENE_ASSETS, sceneAssetSelectionSchema } from "../../contracts/workbench/settings.ts"
import { writeJson } from "../base/common.ts"
import { safeId } from "../base/disk/ids.ts"
import { publicDir, publicJobsDir } from "../base/disk/paths.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { copyVerified, placedIn } from "./asset-copies.ts"
import { exists, realFolder, storeFolder } from "./asset-files.ts"
import { isAssetId, readRecord, recordFile } from "./asset-record.ts"
import { type AssetKind, type AssetRecord, assetKind } from "./asset-rules.ts"

export { registerLocalAsset } from "./captured-asset.ts"

type ListedAsset = AssetRecord & { kind: AssetKind; pinned: boolean }

type Selection = { assetId: string; fit: SceneMediaAsset["fit"] }
/**
 * A slot may leave out the fit, and may declare the kind of asset it expects; freeze then refuses
 * any other kind.
 */
type Slot = Pick<Selection, "assetId"> & Partial<Selection> & { kind?: AssetKind }
type ClipScene = { id: string; clip?: { assetId?: string } | null }

const pinnedFolder = () => join(publicDir(), "library")
/**
 * The record decides, not the media file. That is why records are written last, after the file
 * they describe.
 */
const holds = (folder: string, id: string) => exists(recordFile(folder, id))
/**
 * The pinned copy comes first, so a pinned asset stays usable when the store has lost its file.
 */
const sourceFolder = async (id: string) => ((await holds(pinnedFolder(), id)) ? pinnedFolder() : storeFolder())

function listed(folder: "assets" | "library", record: AssetRecord): ListedAsset {
  return { ...placedIn(folder, record), kind: assetKind(record), pinned: folder === "library" }
}

/** The newest first. */
export async function listAssets(): Promise<ListedAsset[]> {
  // Keyed by id, with "library" read after "assets": the entry of a pinned asset replaces the
  // store's, and no id is listed twice.
  const assets = new Map<string, ListedAsset>()
  for (const name of ["assets", "library"] as const) {
    const folder = join(publicDir(), name)
    // A folder that does not exist yet counts as empty. Sorting the names gives assets with equal
    // times an order that does not hang on the file system.
    for (const file of ((await unlessMissing(readdir(folder))) ?? []).sort()) {
      const id = basename(file, ".json")
      // basename strips ".json" only where it is present, so for "x.png" both names are equal and
      // the media file is skipped. One record that cannot be read fails the whole list.
      if (file !== id && isAssetId(id)) assets.set(id, listed(name, await readRecord(folder, id)))
    }
  }
  // Times are compared as text, which gives the order in time only while records write them in one
  // sortable form, such as ISO strings.
  return [...assets.values()].sort((a, b) => b.createdAt.localeCompare(a.createdAt))
}

/**
 * Pinning twice is harmless: the second call finds the record in the library, copies nothing and
 * gives the same answer.
 */
export async function pinAsset(id: string): Promise<ListedAsset> {
  if (!isAssetId(id)) throw refusal("IMAGE_ID_INVALID")
  const origin = await sourceFolder(id)
  const record = await readRecord(origin, id)
  if (["video", "audio"].includes(assetKind(record))) throw refusal("ASSET_FAVORITE_UNSUPPORTED")
  if (origin !== pinnedFolder()) {
    // The file goes before the record. If copying fails, no record is left, and sourceFolder keeps
    // pointing at the store.
    await copyVerified(origin, pinnedFolder(), record)
    await writeJson(recordFile(pinnedFolder(), id), placedIn("library", record))
  }
  return listed("library", record)
}

/**
 * Gives back only the asset id and the fit, with "contain" filled in. One bad entry refuses the
 * whole selection.
 */
export function validateSceneAssets(selections: unknown = {}): Record<string, Selection> {
  if (!isRecord(selections) || Object.keys(selections).length > MAX_SCENE_ASSETS)
    throw refusal("IMAGE_SELECTIONS_INVALID")
  const entries = Object.entries(selections).map(([key, value]) => {
    if (!recordKeySchema.safeParse(key).success) throw refusal("IMAGE_SCENE_INVALID")
    // A failed parse carries no data, so this one check covers every violation of the schema.
    const { data } = sceneAssetSelectionSchema.safeParse(value)
    if (!data) throw refusal("SCENE_PICTURE_INVALID", { params: { sceneId: key } })
    return [key, { assetId: data.assetId, fit: data.fit ?? "contain" }]
  })
  return Object.fromEntries(entries)
}

/**
 * Called only once there is an asset to copy, so a work without any gets no folder.
 */
async function workFolder(jobId: string): Promise<string> {
  return realFolder(join(await realFolder(join(publicJobsDir(), jobId)), "assets"))
}

/** By scene id or media key, and for the named slots by scene id, "#" and slot. */
export async function resolveSceneAssets(
  sceneAssets: unknown = {},
  jobId: string,
  slotAssets: Record<string, Slot> = {},
): Promise<Record<string, SceneMediaAsset>> {
  // Only the scene selections pass validateSceneAssets; the named slots get their id and fit
  // checked in freeze. They come last, so a slot would win over a selection with the same key.
  const slots = [...Object.entries<Slot>(validateSceneAssets(sceneAssets)), ...Object.entries(slotAssets)]
  // The id becomes part of a path, so it is checked before any folder is derived from it.
  safeId(jobId)
  const media: Record<string, SceneMediaAsset> = {}
  // One after the other, because two scenes may name the same asset: the first call writes the
  // work's record and the second finds it there.
  for (const [key, slot] of slots) media[key] = await freeze(key, slot, jobId)
  return media
}

/**
 * Gives the work its own file and record of one asset and builds from them what a scene shows.
 * Once the record is there, later calls read the work's folder and no longer ask the store or the
 * library.
 */
async function freeze(key: string, { assetId, fit = "contain", kind }: Slot, jobId: string): Promise<SceneMediaAsset> {
  if (!isAssetId(assetId) || (fit !== "contain" && fit !== "cover")) {
    throw refusal("ASSET_SLOT_CHOICE_INVALID", { params: { slot: key } })
  }
  const folder = await workFolder(jobId)
  const isFrozen = await holds(folder, assetId)
  const origin = isFrozen ? folder : await sourceFolder(assetId)
  // The paths in the record are turned towards the work, so src becomes something like
  // "jobs/work/assets/<id>.png".
  const record = placedIn(`jobs/${jobId}/assets`, await readRecord(origin, assetId))
  if (kind && kind !== assetKind(record)) {
    // "a#logo" gives scene "a" and slot "logo". Plain scene keys do not get here, since
    // validateSceneAssets passes on no kind.
    const [sceneId, slot] = key.split("#")
    const params = { sceneId, slot, expected: kind, assetId, found: assetKind(record) }
    throw refusal("ASSET_SLOT_KIND_MISMATCH", { params })
  }
  await copyVerified(origin, folder, record)
  // Written after the copy: from here on isFrozen holds for this asset, so its file must already
  // be in place.
  if (!isFrozen) await writeJson(recordFile(folder, assetId), record)
  // The answer is taken from the re-placed record, so its paths lead to the work's files. Length
  // and sound appear only for assets that have a duration; a still picture carries neither key.
  const { src, width, height, fallback, durationSeconds, hasAudio, metadata } = record
  return {
    assetId,
    src,
    fit,
    kind: assetKind(record),
    alt: metadata.description || metadata.title || "场景图片",
    width,
    height,
    ...(fallback && { fallbackSrc: fallback }),
    ...(durationSeconds !== undefined && { durationSeconds, hasAudio }),
    metadata,
  }
}

/** By scene id. A clip's record is read from the store every time; only its file is the work's own. */
export async function resolveVideoClips(
  scenes: readonly ClipScene[] = [],
  jobId: string,
): Promise<Record<string, ClipMediaAsset>> {
  safeId(jobId)
  const clips: Record<string, ClipMediaAsset> = {}
  for (const { id, clip } of scenes) {
    const assetId = clip?.assetId
    // Scenes without a clip are left out of the result, so a lookup by scene id may find nothing.
    if (!assetId) continue
    if (!isAssetId(assetId)) throw refusal("CLIP_ID_INVALID", { params: { sceneId: id } })
    const origin = await sourceFolder(assetId)
    const record = placedIn(`jobs/${jobId}/assets`, await readRecord(origin, assetId))
    // Checked before the work's folder is asked for, so a picture named as a clip is refused
    // without anything being copied.
    if (assetKind(record) !== "video") throw refusal("CLIP_NOT_VIDEO", { params: { sceneId: id } })
    await copyVerified(origin, await workFolder(jobId), record)
    // The cast is for the compiler alone: a field missing from the record would arrive here as
    // undefined.
    const { src, width, height, durationSeconds, hasAudio, orientation } = record as Required<AssetRecord>
    clips[id] = { assetId, src, width, height, durationSeconds, hasAudio, orientation }
  }
  return clips
}
