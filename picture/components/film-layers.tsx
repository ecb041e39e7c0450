// What lies on each other in a film with transitions: a scene or the outro, faded or masked as a whole.
import type { ParticleTrack } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import type { VideoProject } from "../../contracts/film/project.ts"
import type { TimelineSegment } from "../../contracts/film/transitions.ts"
import { AbsoluteFill, Freeze, Sequence } from "../../engine/timeline/index.ts"
import { BrandOutro } from "../brand/brand-outro.tsx"
import { particleTrackFor } from "./particle-track.ts"
import { renderScene } from "./scene-renderer.tsx"

export type LayerLook = { opacity: number; mask?: string }

const OPAQUE: LayerLook = { opacity: 1 }

/** No stacking level of a scene's own may reach above the layers over it. */
const ISOLATED: CSSProperties = { isolation: "isolate" }

type LayerProps = { look?: LayerLook; style?: CSSProperties; children?: ReactNode }

function Layer({ look: { opacity, mask } = OPAQUE, style, children }: LayerProps) {
  const masked = { opacity, maskImage: mask, WebkitMaskImage: mask }
  return <AbsoluteFill style={{ ...ISOLATED, ...style, ...masked }}>{children}</AbsoluteFill>
}

type SceneLayerProps = {
  project: VideoProject
  segment: TimelineSegment
  frame: number
  look?: LayerLook
  /** The scene's first picture, which stands still until the scene begins. */
  firstFrame?: boolean
  backgroundOnly?: boolean
  /** Shown where the scene draws nothing: a clip does not before its scene begins. */
  ground?: string
  layer?: ParticleTrack["layer"]
}

export function SceneLayer({ project, segment, frame, look, ground, ...shown }: SceneLayerProps) {
  const { firstFrame = false, backgroundOnly = false, layer = "full" } = shown
  const { index, start } = segment
  const visual = firstFrame ? start : frame
  // Shared particles lie above the scene on every frame, as they must while they are handed on.
  const hasParticles = layer === "full" && particleTrackFor(project, index, visual)
  const drawings: ParticleTrack["layer"][] = hasParticles ? ["content", "particles"] : [layer]
  return (
    <Layer look={look} style={{ backgroundColor: ground }}>
      <Freeze frame={start} active={firstFrame}>
        {drawings.map(drawing => (
          <AbsoluteFill key={drawing === "particles" ? drawing : "content"} style={ISOLATED}>
            {renderScene({
              project,
              sceneIndex: index,
              timeline: { start, frame: visual, preview: backgroundOnly },
              particleTrack: particleTrackFor(project, index, visual, drawing),
            })}
          </AbsoluteFill>
        ))}
      </Freeze>
    </Layer>
  )
}

type OutroLayerProps = { project: VideoProject; frame: number; look?: LayerLook; preview?: boolean }

export function OutroLayer({ project, frame, look, preview = false }: OutroLayerProps) {
  const window = project.timeline?.brandOutro
  if (!window) return null
  if (preview || frame < window.start) return <Layer look={look} style={{ backgroundColor: "#000" }} />
  const { variant, version } = project.brandOutro ?? (window as NonNullable<VideoProject["brandOutro"]>)
  return (
    <Layer look={look}>
      <Sequence from={window.start} durationInFrames={window.durationInFrames}>
        <BrandOutro variant={variant} version={version} localeSource={project} />
      </Sequence>
    </Layer>
  )
}
