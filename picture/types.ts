import type { RenderScene } from "../contracts/project.ts"

export type { OutroVariant } from "../contracts/outro-variants.ts"
export type {
  Caption,
  RenderScene,
  SceneMediaAsset,
  SceneType,
  TimedScene,
  VideoProject,
} from "../contracts/project.ts"
export type { Component, Scene, Storyboard } from "../contracts/storyboard.ts"

export type SceneDiagram = NonNullable<RenderScene["diagram"]>
export type DiagramNode = SceneDiagram["nodes"][number]
