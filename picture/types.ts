import type { RenderScene } from "../contracts/film/project.ts"

export type { Scene, Storyboard } from "../contracts/board/storyboard.ts"
export type { OutroVariant } from "../contracts/film/outro-variants.ts"
export type {
  Caption,
  RenderScene,
  SceneMediaAsset,
  SceneType,
  TimedScene,
  VideoProject,
} from "../contracts/film/project.ts"

export type SceneDiagram = NonNullable<RenderScene["diagram"]>
export type DiagramNode = SceneDiagram["nodes"][number]
