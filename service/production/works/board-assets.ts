/*
 * Checks a board's chosen pictures against its scenes and diagram slots, then gathers the media
 * that the film will use. Both checks come first, so a wrong choice is refused before any asset is
 * resolved. Pictures come from the selections; clips come either from the work's source video or
 * from the scenes.
 */
import { refusal } from "../../../contracts/failure.ts"
import type { ClipMediaAsset, SceneMediaAsset } from "../../../contracts/film/project.ts"
import { resolveSceneAssets, resolveVideoClips } from "../../assets/scene-assets.ts"
import { sourceVideoMedia } from "../../outside/video-file.ts"
import type { RenderBoard, RenderSettings } from "../../scenes/board/registry.ts"
import { readStoredJob } from "../../workspace/jobs/job-store.ts"

type BoardAssets = {
  sceneMedia: Record<string, SceneMediaAsset>
  clipMedia: Record<string, ClipMediaAsset>
}

/** Checks what a storyboard chose from the asset library and freezes it into the work. */
export async function resolveBoardAssets(
  { scenes }: Pick<RenderBoard, "scenes">,
  { sceneAssets = {}, slotAssets }: Partial<RenderSettings>,
  jobId: string,
  { forExport = false }: { forExport?: boolean } = {},
): Promise<BoardAssets> {
  const nodes = scenes.flatMap(({ diagram }) => diagram?.nodes ?? [])
  // A node with empty media adds nothing, and a slot used by several nodes counts once.
  const slots = new Set(nodes.flatMap(({ media }) => media || []))
  // A key may name a diagram slot or a whole scene; any other is refused by name.
  const unknown = Object.keys(sceneAssets).find(key => !slots.has(key) && !scenes.some(({ id }) => id === key))
  if (unknown !== undefined) throw refusal("BOARD_PICTURE_PLACELESS", { params: { place: unknown } })
  // The own-property test keeps a slot called "constructor" from passing through the object's
  // prototype.
  const unfilled = [...slots].find(slot => !Object.hasOwn(sceneAssets, slot) || !sceneAssets[slot])
  if (unfilled !== undefined) throw refusal("BOARD_PICTURE_MISSING", { params: { place: unfilled } })

  const sceneMedia = await resolveSceneAssets(sceneAssets, jobId, slotAssets)
  // A work that is being created has no record yet.
  const job = await readStoredJob(jobId).catch(error => {
    if (error.code !== "JOB_NOT_FOUND") throw error
    return null
  })
  // A source video takes the place of the scenes' own clips and is the one entry, under "video".
  const clipMedia = job?.sourceVideo
    ? { video: await sourceVideoMedia(job, { forExport }) }
    : await resolveVideoClips(scenes, jobId)
  return { sceneMedia, clipMedia }
}
