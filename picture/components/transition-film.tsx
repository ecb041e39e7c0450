// The picture of a film whose scenes overlap: which of them are on screen at a frame, and how they lie on each other.
// Film frames are only compared with the film's own windows, so that any stretch can be drawn and cached by itself.
import type { VideoProject } from "../../contracts/film/project.ts"
import type { CompiledTimeline, ResolvedTransition, TimelineSegment } from "../../contracts/film/transitions.ts"
import { AbsoluteFill, useCurrentFrame } from "../../engine/timeline/index.ts"
import { clamp } from "../clamp.ts"
import { ActiveCaption } from "./captions.tsx"
import { type LayerLook, OutroLayer, SceneLayer } from "./film-layers.tsx"
import { themeAt } from "./range-theme.ts"

type Window = { start: number; end: number }

const smooth = (progress: number) => progress * progress * (3 - 2 * progress)
const covers = ({ start, end }: Window, frame: number) => start <= frame && frame < end

/** 0 on the first frame of a transition, 1 on its last. */
export function transitionProgress(
  frame: number,
  { start, durationInFrames }: Pick<ResolvedTransition, "start" | "durationInFrames">,
): number {
  return durationInFrames <= 1 ? 1 : clamp((frame - start) / (durationInFrames - 1))
}

type WipeDirection = "left" | "right" | "up" | "down"

const GRADIENT_SIDES: Record<WipeDirection, string> = { left: "left", right: "right", up: "top", down: "bottom" }

/** A mask whose edge travels in the direction, softened over `feather` of the frame. */
export function wipeMask(direction: WipeDirection, progress: number, feather: number): string {
  const width = clamp(feather)
  const edge = clamp(progress) * (1 + width)
  const percent = (part: number) => `${Number((part * 100).toFixed(6))}%`
  const solid = percent(Math.max(0, edge - width))
  return `linear-gradient(to ${GRADIENT_SIDES[direction]}, #000 ${solid}, transparent ${percent(Math.min(1, edge))})`
}

/** The scene on screen outside transitions; of several the one that began last. */
export function normalSegmentAt({ segments }: CompiledTimeline, frame: number): TimelineSegment | undefined {
  const [latest] = segments
    .filter(segment => covers(segment, frame))
    .sort((a, b) => b.start - a.start || b.index - a.index)
  return latest
}

export function TransitionFilm({ project }: { project: VideoProject }) {
  const frame = useCurrentFrame()
  const { timeline, scenes, theme } = project
  if (!timeline) return null
  const transition = timeline.transitions.find(window => window.durationInFrames > 0 && covers(window, frame))
  const shown = transition ? timeline.segments[transition.outIndex] : normalSegmentAt(timeline, frame)
  const { background } = shown ? themeAt(theme, scenes[shown.index], frame - shown.start) : theme
  const film = { project, timeline, frame, background }
  return (
    <AbsoluteFill style={{ backgroundColor: background }}>
      {transition ? overlappingLayers(film, transition) : singleLayer(film, shown)}
      <ActiveCaption project={project} frame={frame} timeline={timeline} />
    </AbsoluteFill>
  )
}

type Film = { project: VideoProject; timeline: CompiledTimeline; frame: number; background: string }

// Layers keep their keys from one frame to the next, so that a playing scene stays mounted when a transition ends.

function singleLayer({ project, timeline, frame }: Film, segment: TimelineSegment | undefined) {
  const { brandOutro } = timeline
  return [
    segment && <SceneLayer key={segment.index} project={project} segment={segment} frame={frame} />,
    brandOutro && covers(brandOutro, frame) && <OutroLayer key="outro" project={project} frame={frame} />,
  ]
}

function overlappingLayers({ project, timeline, frame, background }: Film, transition: ResolvedTransition) {
  const { kind, outIndex, inIndex, overlap, particleHandoff } = transition
  const { segments, brandOutro } = timeline
  const outgoing = segments[outIndex]
  const layer = particleHandoff ? "content" : undefined
  const look = incomingLook(transition, transitionProgress(frame, transition))

  const incoming = () => {
    if (inIndex === null) {
      const isPreview = Boolean(brandOutro && frame < brandOutro.start)
      return <OutroLayer key="outro" project={project} frame={frame} look={look} preview={isPreview} />
    }
    const segment = segments[inIndex]
    const isPreview = overlap === "anchor" && frame < segment.start
    const backgroundOnly = isPreview && kind !== "crossfade"
    return (
      <SceneLayer
        key={inIndex}
        project={project}
        segment={segment}
        frame={frame}
        look={look}
        firstFrame={isPreview && kind === "crossfade"}
        backgroundOnly={backgroundOnly}
        ground={backgroundOnly ? background : undefined}
        layer={layer}
      />
    )
  }

  return [
    <SceneLayer key={outIndex} project={project} segment={outgoing} frame={frame} layer={layer} />,
    incoming(),
    particleHandoff && (
      <SceneLayer key="particles" project={project} segment={outgoing} frame={frame} layer="particles" />
    ),
  ]
}

/** A crossfade eases; the edge of a wipe moves evenly. */
function incomingLook({ kind, params }: ResolvedTransition, progress: number): LayerLook {
  if (kind !== "wipe") return { opacity: smooth(progress) }
  const { direction = "left", feather = 0 } = params as { direction?: WipeDirection; feather?: number }
  return { opacity: 1, mask: wipeMask(direction, progress, feather) }
}
