// What is put on record about a film, whether it was compiled to be played or exported.

import type { StoryboardDiagnostic } from "../../contracts/board/storyboard-validation.ts"
import type { SceneMediaAsset, VideoProject } from "../../contracts/film/project.ts"
import type { NarrationReport } from "../../contracts/work/job-reports.ts"
import { assetLicenseReport, type UsedMedia } from "../checks/asset-license.ts"
import { voiceCoverageReport } from "../checks/voice-coverage.ts"
import type { Timings } from "./estimates/estimate.ts"
import { getCompilationReport } from "./timing.ts"

/**
 * Puts together the record of a film from its project, timings, narration and warnings, along with
 * the media and clips that its scenes use. `filmReport` builds the record in one pass, and
 * `placeOf` traces each media key back to the scene that shows it. `withLicenseAdvice` takes a
 * report that already lists its media and returns a copy with the licence findings added.
 */
type Warning = { code?: string; message: string }

type FilmFacts = {
  project: VideoProject
  targetSeconds: number
  timings: Timings
  tts: NarrationReport | null
  paramWarnings: StoryboardDiagnostic[]
  warnings: Warning[]
}

/**
 * The compilation report is spread in last, so a field of the same name there replaces the one set
 * above it.
 */
export function filmReport({ project, targetSeconds, timings, tts, paramWarnings, warnings }: FilmFacts) {
  const { width, height, brandOutro = null, scenes } = project
  return {
    generatedAt: new Date().toISOString(),
    timings,
    targetSeconds,
    width,
    height,
    brandOutro,
    tts,
    sourceQuotesMatched: scenes.filter(({ sourceRange }) => sourceRange).length,
    assets: usedAssets(project),
    clips: usedClips(project),
    paramWarnings,
    warnings,
    voiceCoverage: voiceCoverageReport(project, tts),
    ...getCompilationReport(project),
  }
}

/** It is advice: a film is not lost for want of it. */
export async function withLicenseAdvice<Report extends UsedMedia>(report: Report) {
  const assetLicenses = await assetLicenseReport(report).catch(error => {
    console.warn("素材许可未能核对：", error)
    return null
  })
  return { ...report, assetLicenses }
}

/** By the keys of `sceneMedia`: a scene, one of its named slots, or a node of its diagram. */
function usedAssets({ scenes, sceneMedia = {} }: VideoProject) {
  return Object.entries(sceneMedia).map(([key, media]) => {
    const [sceneId, slot] = placeOf(key, scenes)
    const { assetId, kind = "image", metadata } = media as SceneMediaAsset
    return { sceneId, slot, assetId, kind, metadata }
  })
}

function placeOf(key: string, scenes: VideoProject["scenes"]): [sceneId: string | null, slot: string] {
  // The order matters: a whole scene id wins over a prefix, and a prefix over a diagram node. With
  // a scene `moon`, the key `moon#left` gives `["moon", "left"]`. A key that fits nothing keeps
  // its full text as slot, with a null scene.
  if (scenes.some(({ id }) => id === key)) return [key, "scene"]
  const named = scenes.find(({ id }) => key.startsWith(`${id}#`))
  if (named) return [named.id, key.slice(named.id.length + 1)]
  const drawn = scenes.find(({ diagram }) => diagram?.nodes.some(({ media }) => media === key))
  return [drawn?.id ?? null, key]
}

function usedClips({ scenes, clipMedia = {} }: VideoProject) {
  return scenes.flatMap(({ id }) => {
    // The own-property test keeps a scene id such as `constructor` from finding something
    // inherited. The empty array makes `flatMap` drop the scene.
    if (!Object.hasOwn(clipMedia, id)) return []
    const { assetId, ...media } = clipMedia[id]
    return { sceneId: id, assetId, metadata: (media as { metadata?: unknown }).metadata ?? null }
  })
}
