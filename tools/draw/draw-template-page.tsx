// The page on which draw-template.ts draws: one scene, whose size and length come with it.
import type { VideoProject } from "../../contracts/film/project.ts"
import { Composition, registerRoot } from "../../engine/timeline/index.ts"
import { CodeScene } from "../../picture/components/code-scene.tsx"

function DrawnScene({ project }: { project: VideoProject }) {
  return <CodeScene project={project} scene={project.scenes[0]} />
}

registerRoot(() => (
  <Composition
    id="DrawnScene"
    component={DrawnScene}
    width={1920}
    height={1080}
    fps={30}
    durationInFrames={1}
    defaultProps={{ project: { scenes: [] } }}
  />
))
