// The pictures, sounds and clips that scenes name. A work gets its own copy of each, so that nothing which happens to
// the store afterwards changes a film.
import { readdir } from "node:fs/promises"
import { basename, join } from "node:path"
import { recordKeySchema } from "../../contracts/keys.ts"
import type { ClipMediaAsset, SceneMediaAsset } from "../../contracts/project.ts"
import { MAX_SCENE_ASSETS, sceneAssetSelectionSchema } from "../../contracts/settings.ts"
import { isRecord } from "../../contracts/values.ts"
import { writeJson } from "../base/common.ts"
import { safeId } from "../base/disk/ids.ts"
import { publicDir, publicJobsDir } from "../base/disk/paths.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { copyVerified, placedIn } from "./asset-copies.ts"
import { exists, realFolder, storeFolder } from "./asset-files.ts"
import { isAssetId, readRecord, recordFile } from "./asset-record.ts"
import { type AssetKind, type AssetRecord, assetKind, badInput } from "./asset-rules.ts"

export { registerLocalAsset } from "./captured-asset.ts"

export type ListedAsset = AssetRecord & { kind: AssetKind; pinned: boolean }

type Selection = { assetId: string; fit: SceneMediaAsset["fit"] }
type Slot = Pick<Selection, "assetId"> & Partial<Selection> & { kind?: AssetKind }
type ClipScene = { id: string; clip?: { assetId?: string } | null }

const pinnedFolder = () => join(publicDir(), "library")
const holds = (folder: string, id: string) => exists(recordFile(folder, id))
const sourceFolder = async (id: string) => ((await holds(pinnedFolder(), id)) ? pinnedFolder() : storeFolder())

function listed(folder: "assets" | "library", record: AssetRecord): ListedAsset {
  return { ...placedIn(folder, record), kind: assetKind(record), pinned: folder === "library" }
}

/** The newest first. */
export async function listAssets(): Promise<ListedAsset[]> {
  const assets = new Map<string, ListedAsset>()
  for (const name of ["assets", "library"] as const) {
    const folder = join(publicDir(), name)
    for (const file of ((await unlessMissing(readdir(folder))) ?? []).sort()) {
      const id = basename(file, ".json")
      if (file !== id && isAssetId(id)) assets.set(id, listed(name, await readRecord(folder, id)))
    }
  }
  return [...assets.values()].sort((a, b) => b.createdAt.localeCompare(a.createdAt))
}

export async function pinAsset(id: string): Promise<ListedAsset> {
  if (!isAssetId(id)) throw badInput("图片编号无效")
  const origin = await sourceFolder(id)
  const record = await readRecord(origin, id)
  if (["video", "audio"].includes(assetKind(record))) throw badInput("视频与音频素材不支持收藏；请使用已导入版本")
  if (origin !== pinnedFolder()) {
    await copyVerified(origin, pinnedFolder(), record)
    await writeJson(recordFile(pinnedFolder(), id), placedIn("library", record))
  }
  return listed("library", record)
}

export function validateSceneAssets(selections: unknown = {}): Record<string, Selection> {
  if (!isRecord(selections) || Object.keys(selections).length > MAX_SCENE_ASSETS) throw badInput("场景图片映射无效")
  const entries = Object.entries(selections).map(([key, value]) => {
    if (!recordKeySchema.safeParse(key).success) throw badInput("图片场景编号无效")
    const { data } = sceneAssetSelectionSchema.safeParse(value)
    if (!data) throw badInput(`场景 ${key} 的图片选择无效`)
    return [key, { assetId: data.assetId, fit: data.fit ?? "contain" }]
  })
  return Object.fromEntries(entries)
}

async function workFolder(jobId: string): Promise<string> {
  return realFolder(join(await realFolder(join(publicJobsDir(), jobId)), "assets"))
}

/** By scene id or media key, and for the named slots by scene id, "#" and slot. */
export async function resolveSceneAssets(
  sceneAssets: unknown = {},
  jobId: string,
  slotAssets: Record<string, Slot> = {},
): Promise<Record<string, SceneMediaAsset>> {
  const slots = [...Object.entries<Slot>(validateSceneAssets(sceneAssets)), ...Object.entries(slotAssets)]
  safeId(jobId)
  const media: Record<string, SceneMediaAsset> = {}
  for (const [key, slot] of slots) media[key] = await freeze(key, slot, jobId)
  return media
}

async function freeze(key: string, { assetId, fit = "contain", kind }: Slot, jobId: string): Promise<SceneMediaAsset> {
  if (!isAssetId(assetId) || (fit !== "contain" && fit !== "cover")) throw badInput(`素材槽 ${key} 的选择无效`)
  const folder = await workFolder(jobId)
  const isFrozen = await holds(folder, assetId)
  const origin = isFrozen ? folder : await sourceFolder(assetId)
  const record = placedIn(`jobs/${jobId}/assets`, await readRecord(origin, assetId))
  if (kind && kind !== assetKind(record)) {
    throw badInput(`素材槽 ${key.replace("#", " 的 ")} 声明为 ${kind}，但素材 ${assetId} 是 ${assetKind(record)}`)
  }
  await copyVerified(origin, folder, record)
  if (!isFrozen) await writeJson(recordFile(folder, assetId), record)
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
    if (!assetId) continue
    if (!isAssetId(assetId)) throw badInput(`场景 ${id} 的视频编号无效`)
    const origin = await sourceFolder(assetId)
    const record = placedIn(`jobs/${jobId}/assets`, await readRecord(origin, assetId))
    if (assetKind(record) !== "video") throw badInput(`场景 ${id} 引用的不是视频素材`)
    await copyVerified(origin, await workFolder(jobId), record)
    const { src, width, height, durationSeconds, hasAudio, orientation } = record as Required<AssetRecord>
    clips[id] = { assetId, src, width, height, durationSeconds, hasAudio, orientation }
  }
  return clips
}
