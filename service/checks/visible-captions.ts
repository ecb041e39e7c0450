// Captions in a film's record do not prove that anybody sees them. Two frames are drawn with and without their text,
// and must differ inside the caption band.
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { getTimelineSegments } from "../../contracts/film/compile-transitions.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import { captionBand, getVideoLayout, type Rect } from "../../picture/components/layout.ts"
import { platformSceneLayout } from "../../picture/platform-layout.ts"
import { renderStills } from "../render/renderer/electron-renderer.ts"
import { previewBundle } from "../render/renderer/preview-bundle.ts"
import { decodePng, type Picture } from "../render/stills/png.ts"
import { type Classified, classifyDiagnostic } from "../scenes/board/style-floors.ts"
import { isSceneCode } from "../scenes/code/scene-rules.ts"
import type { CheckContext, Skip } from "./check-context.ts"
import { compareFrames } from "./determinism.ts"
import { type BundleGetter, openFilmSession } from "./film-session.ts"
import type { PerceptualReport } from "./perceptual.ts"

/** Frames of the whole film; the caption is active from `start` up to `end`. */
type CaptionSample = { sceneId: string; frame: number; start: number; end: number }
type BandDifference = { changedPixels: number; totalPixels: number; nonempty: boolean }
type MeasuredCaption = CaptionSample & BandDifference & { file: string; control: string; band: Rect; exists: true }

export type VisibleCaptions = {
  status: "pass" | "fail" | "skip" | "unavailable"
  method?: string
  band?: Rect
  samples: MeasuredCaption[]
  skips?: Skip[]
  diagnostics: Classified[]
}

export const NO_CAPTIONS_BY_DESIGN = "NO_CAPTIONS_BY_DESIGN"
const METHOD = "renderStill caption text versus empty-text control in captionBand"
const NOT_VISIBLE = { code: "CAPTION_NOT_VISIBLE", hint: "检查该时刻的字幕绘制与遮挡；数据中存在 captions 不算通过。" }

const hasText = ({ text }: { text?: string }) => Boolean(text?.trim())

/** The middles of the first and the last caption, or both ends of the only one. */
export function captionSampleFrames(project: VideoProject): CaptionSample[] {
  const segments = getTimelineSegments(project)
  const candidates = project.scenes.flatMap(({ id: sceneId, captions }, index) =>
    (captions ?? []).filter(hasText).flatMap(({ startFrame, endFrame }) => {
      const segment = segments[index]
      const start = Math.max(segment.start, segment.start + Math.ceil(startFrame))
      const end = Math.min(segment.end, segment.start + endFrame)
      // A caption of less than a frame still has its first one.
      return end > start ? { sceneId, frame: Math.max(start, Math.floor((start + end - 1) / 2)), start, end } : []
    }),
  )
  if (!candidates.length) return []
  candidates.sort((a, b) => a.frame - b.frame)
  const [first, last] = [candidates[0], candidates.at(-1)!]
  if (first.frame !== last.frame) return [first, last]
  if (first.end - first.start < 2) return [first]
  return [first.start, Math.ceil(first.end) - 1].map(frame => ({ ...first, frame }))
}

export function captionsDisabledByDesign({ scenes, settings }: CheckContext): boolean {
  if (!scenes?.length || scenes.some(({ captions }) => captions?.some(hasText))) return false
  // Captions follow the voice: with narration turned off the scenes keep their words, and none of them is shown.
  if (settings?.narration === false && !scenes.some(({ audioSrc }) => audioSrc)) return true
  const isSilent = ({ narration, sentences }: TimedScene) =>
    typeof narration === "string" && !narration.trim() && !sentences?.some(hasText)
  const bringsOwnWords = (scene: TimedScene) =>
    (scene.component?.id === "remix.passthrough" && scene.clip?.captions === false) ||
    (isSceneCode(scene) && scene.code?.params?.lyricsMode === true)
  return scenes.every(isSilent) || scenes.every(bringsOwnWords)
}

export function markCaptionDesignSkip(perceptual: PerceptualReport, project: CheckContext): PerceptualReport {
  if (!captionsDisabledByDesign(project)) return perceptual
  const dimensions = perceptual.dimensions.map(result =>
    result.id === "captionBeats" && result.status === "skip"
      ? { ...result, skips: [{ reason: NO_CAPTIONS_BY_DESIGN }] }
      : result,
  )
  return { ...perceptual, dimensions }
}

export function captionSampleBand(project: VideoProject, scene?: TimedScene): Rect {
  const { platform, width, height, presenter } = project
  const preset = getVideoLayout(width, height).captionBand
  // Captions keep their size in pixels, so in a 2160p film they stand below the preset band.
  const { top, bottom } = captionBand(project)
  const isBelowPreset = (top + bottom) / 2 > preset.bottom
  if ((!platform || platform === "generic") && !isBelowPreset) return preset
  return scene?.code?.layout?.captionBand ?? platformSceneLayout(project, scene?.captions, presenter).captionBand
}

/** One changed pixel is proof enough: nothing but the text differs between the two frames. */
export function captionBandDifference(shown: Picture, control: Picture, band: Rect): BandDifference {
  const { width, height } = shown
  if (width !== control.width || height !== control.height) throw new Error("FRAME_SIZE_MISMATCH")
  const [left, right] = [Math.max(0, Math.floor(band.left)), Math.min(width, Math.ceil(band.right))]
  const [top, bottom] = [Math.max(0, Math.floor(band.top)), Math.min(height, Math.ceil(band.bottom))]
  const differs = (at: number) => shown.data[at] !== control.data[at]
  let changedPixels = 0
  let totalPixels = 0
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++, totalPixels++) {
      const at = (y * width + x) * 4
      if (differs(at) || differs(at + 1) || differs(at + 2) || differs(at + 3)) changedPixels++
    }
  }
  return { changedPixels, totalPixels, nonempty: changedPixels > 0 }
}

export function pixelDifference(first: Picture, second: Picture): { changedPixels: number; totalPixels: number } {
  const { changedPixels, totalPixels } = compareFrames(first, second)
  return { changedPixels, totalPixels }
}

export function captionsSkipped(): VisibleCaptions {
  return { status: "skip", samples: [], skips: [{ reason: NO_CAPTIONS_BY_DESIGN }], diagnostics: [] }
}

export function captionsUnavailable(code: string, hint: string): VisibleCaptions {
  return { status: "unavailable", samples: [], diagnostics: [classifyDiagnostic({ code, hint })] }
}

/** Leaves its stills in the folder, and throws when one cannot be drawn or read. */
export async function sampleVisibleCaptions(
  project: VideoProject,
  checkDir: string,
  getBundle: BundleGetter = previewBundle,
): Promise<VisibleCaptions> {
  const places = captionSampleFrames(project)
  if (places.length !== 2) {
    return captionsDisabledByDesign(project)
      ? captionsSkipped()
      : captionsUnavailable("CAPTION_SAMPLES_MISSING", "需要两个有效字幕时刻；没有字幕不能证明可见。")
  }
  const samples = await measureCaptions(project, places, checkDir, await getBundle())
  const diagnostics = samples
    .filter(({ nonempty }) => !nonempty)
    .map(({ sceneId, frame }) => classifyDiagnostic({ ...NOT_VISIBLE, sceneId, frame }))
  return { status: diagnostics.length ? "fail" : "pass", method: METHOD, band: samples[0].band, samples, diagnostics }
}

async function measureCaptions(project: VideoProject, places: CaptionSample[], checkDir: string, bundleDir: string) {
  const session = await openFilmSession({ project, bundleDir, jobId: workOf(project) })
  // Loading a page takes many times as long as drawing a frame, so each of the two films gets one.
  const draw = async (film: VideoProject, suffix: string) => {
    const props = { project: film }
    const frames = places.map(({ frame }) => frame)
    const pictures = await session.draw(call =>
      renderStills({ ...call, inputProps: props, composition: { ...call.composition, props } }, frames),
    )
    const names = pictures.map((_, index) => `caption-${index + 1}${suffix}.png`)
    await Promise.all(names.map((name, index) => writeFile(join(checkDir, name), pictures[index])))
    return names.map((name, index) => ({ name, picture: decodePng(pictures[index]) }))
  }
  try {
    const shown = await draw(project, "")
    const controls = await draw(withoutCaptionText(project), "-control")
    return places.map((place, index): MeasuredCaption => {
      const scene = project.scenes.find(({ id }) => id === place.sceneId)
      const band = captionSampleBand(project, scene)
      const difference = captionBandDifference(shown[index].picture, controls[index].picture, band)
      return { ...place, file: shown[index].name, control: controls[index].name, band, exists: true, ...difference }
    })
  } finally {
    await session.close()
  }
}

function withoutCaptionText(project: VideoProject): VideoProject {
  const blank = (scene: TimedScene) => ({ ...scene, captions: (scene.captions ?? []).map(c => ({ ...c, text: "" })) })
  return { ...project, scenes: project.scenes.map(blank) }
}

/** A supervised page may load the public files of one work, and compiled modules lie in `jobs/<id>/`. */
function workOf({ scenes }: VideoProject): string {
  const scene = scenes.find(isSceneCode) ?? scenes.find(({ code }) => code?.src)
  return scene?.code?.src?.split("/")[1] ?? "delivery"
}
