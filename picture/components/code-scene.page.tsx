// A film of code scenes lying over each other, for tests.
import type { VideoProject } from "../../contracts/film/project.ts"
import { AbsoluteFill, Composition, registerRoot, useCurrentFrame } from "../../engine/timeline/index.ts"
import { sampleText } from "../brand/particle-text.ts"
import * as quenlomir from "../bridge/quenlomir.ts"
import { CodeScene } from "./code-scene.tsx"

/**
 * `shift` is added to the film's frame: at frame 7 a layer with shift 3 draws its scene at 10. A
 * `hidden` layer still renders its scene, merely at zero opacity.
 */
export type Layer = { scene: string; shift?: number; hidden?: boolean; previewOnly?: boolean }
export type FilmProps = { project: VideoProject; layers: Layer[] }

function Film({ project, layers }: FilmProps) {
  const frame = useCurrentFrame()
  return layers.map(({ scene, shift = 0, hidden, previewOnly }, index) => (
    <AbsoluteFill key={index} id={`layer-${index}`} style={{ opacity: hidden ? 0 : 1 }}>
      <CodeScene
        project={project}
        scene={project.scenes.find(({ id }) => id === scene)!}
        localFrame={frame + shift}
        previewOnly={previewOnly}
      />
    </AbsoluteFill>
  ))
}

registerRoot(() => (
  <Composition id="scenes" component={Film} width={640} height={360} fps={30} durationInFrames={300} />
))

declare global {
  interface Window {
    bridge: typeof quenlomir
    sampleText: typeof sampleText
  }
}
// Functions that tests evaluate in the page can't reach its imports. These globals hand them the
// same module instances that the film uses, with their state.
window.bridge = quenlomir
window.sampleText = sampleText
