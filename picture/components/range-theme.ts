import { type PartialTheme, rangeThemeAtFrame } from "../../contracts/board/range-themes.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"

type ThemedScene = Pick<TimedScene, "themeRanges" | "durationInFrames">

/** The colours set for a stretch of the scene. Frames beyond its ends, which transitions show, take those of its ends. */
export function rangeThemeAt(scene: ThemedScene, frame: number): PartialTheme | null {
  const { themeRanges, durationInFrames } = scene
  if (!themeRanges?.length) return null
  return rangeThemeAtFrame(themeRanges, Math.max(0, Math.min(durationInFrames - 1, Math.floor(frame))))
}

/** Without such colours the base itself, so that nothing is drawn anew for a copy of it. */
export function themeAt<Theme extends VideoProject["theme"]>(base: Theme, scene: ThemedScene, frame: number): Theme {
  const colours = rangeThemeAt(scene, frame)
  return colours ? { ...base, ...colours } : base
}
