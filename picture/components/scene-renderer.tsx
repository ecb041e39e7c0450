import type { SceneInput } from "@quenlomir/scene"
import { sceneKind } from "../../contracts/code/scene-kind.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { AbsoluteFill, Sequence } from "../../engine/timeline/index.ts"
import { ClipScene } from "./clip-scene.tsx"
import { CodeScene } from "./code-scene.tsx"

type ScenePlace = {
  project: VideoProject
  sceneIndex: number
  /** Given by the transition film, which puts the scenes over each other and draws the captions itself. */
  timeline?: {
    /** The film frame at which the scene's own time begins. */
    start: number
    frame: number
    /** Only the scene's ground. */
    preview: boolean
  }
  particleTrack?: SceneInput["particleTrack"]
}

/** The picture of one scene. */
export function renderScene({ project, sceneIndex, timeline, particleTrack }: ScenePlace) {
  const scene = project.scenes[sceneIndex]
  const shared = { project, scene, previewOnly: timeline?.preview, renderCaptions: !timeline }
  if (sceneKind(project, scene) === "code") {
    const localFrame = timeline && timeline.frame - timeline.start
    return <CodeScene {...shared} localFrame={localFrame} particleTrack={particleTrack} />
  }
  if (!timeline) return <ClipScene {...shared} />
  return (
    <AbsoluteFill>
      <Sequence from={timeline.start} durationInFrames={scene.durationInFrames} layout="none">
        <ClipScene {...shared} />
      </Sequence>
    </AbsoluteFill>
  )
}
