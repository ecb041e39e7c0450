import type { VideoProject } from "./project.ts"

/** The frames before the outro. Transitions may have made them fewer than those of the scenes together. */
export function contentLength({ scenes, timeline }: Pick<VideoProject, "scenes" | "timeline">): number {
  return timeline?.contentDurationInFrames ?? scenes.reduce((sum, { durationInFrames }) => sum + durationInFrames, 0)
}

/** The same with the outro. */
export function filmLength(project: Pick<VideoProject, "scenes" | "timeline" | "brandOutro">): number {
  const { timeline, brandOutro } = project
  return timeline?.totalDurationInFrames ?? contentLength(project) + (brandOutro?.durationInFrames ?? 0)
}
