// Short-video platforms lay their own buttons and texts over a video's edges. The margins are conservative presets.
import margins from "../config/platform-safe-areas.json" with { type: "json" }
import { contentAbove, type SceneLayout, sceneLayout } from "./components/layout.ts"

type Margins = { top: number; right: number; bottom: number }
const profiles: Record<string, Record<string, Margins | undefined> | undefined> = margins.profiles

/** The scene layout of a frame, clear of what the work's platform lays over it. */
export function platformSceneLayout(
  project: { width: number; height: number; platform?: string },
  captions: readonly { text: string; startFrame: number; endFrame: number }[] = [],
  presenter = false,
): SceneLayout {
  const { width, height, platform = "generic" } = project
  const base = sceneLayout(project, {}, captions, presenter)
  const margin = profiles[platform]?.[width > height ? "16:9" : "9:16"]
  if (!margin || width === height) return base

  const safeArea = {
    left: base.safeArea.left,
    top: height * margin.top,
    right: Math.min(base.safeArea.right, width * (1 - margin.right)),
    bottom: Math.min(base.safeArea.bottom, height * (1 - margin.bottom)),
  }
  const band = base.captionBand
  const captionBand = {
    left: Math.max(band.left, safeArea.left),
    top: Math.max(safeArea.top, safeArea.bottom - (band.bottom - band.top)),
    right: Math.min(band.right, safeArea.right),
    bottom: safeArea.bottom,
  }
  return { safeArea, captionBand, content: contentAbove(safeArea, captionBand) }
}
