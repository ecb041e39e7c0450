import { type ComponentType, createContext, type ReactNode, Suspense, useContext } from "react"
import { createPortal } from "react-dom"
import { CompositionContext, type VideoConfig } from "../contexts/composition-context.ts"
import { MediaContext, type MediaHost } from "../contexts/media-context.ts"
import { SequenceContext } from "../contexts/sequence-context.ts"
import { TimelineContext, type TimelineState } from "../contexts/timeline-context.ts"
import { Guard } from "./guard.tsx"
import { Held } from "./held.tsx"

/** The composition that is open, at the frame that is drawn. */
export type Stage = {
  config: VideoConfig
  picture: ReactNode
  timeline: TimelineState
  media: MediaHost
  container: HTMLElement
  /** Another number mounts everything anew. */
  mount: number
}

export const StageContext = createContext<Stage | null>(null)

export function createStage(
  Picture: ComponentType<any>,
  config: VideoConfig,
  place: Pick<Stage, "media" | "container">,
): Stage {
  // One element for all frames: only what reads the timeline is drawn again.
  return { ...place, config, picture: <Picture {...config.props} />, timeline: atFrame(config, 0), mount: 0 }
}

export function atFrame({ id }: VideoConfig, frame: number): TimelineState {
  return { frame: { [id]: frame }, playing: false, playbackRate: 1 }
}

/** The open composition's picture; every other composition of the root draws nothing. */
export function StagePicture({ id }: { id: string }) {
  const stage = useContext(StageContext)
  if (stage?.config.id !== id) return null
  return createPortal(
    <CompositionContext value={stage.config}>
      <SequenceContext value={null}>
        <MediaContext value={stage.media}>
          <TimelineContext value={stage.timeline}>
            <Guard key={stage.mount}>
              <Suspense fallback={<Held />}>{stage.picture}</Suspense>
            </Guard>
          </TimelineContext>
        </MediaContext>
      </SequenceContext>
    </CompositionContext>,
    stage.container,
  )
}
