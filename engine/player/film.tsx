/*
 * Draws the film's component at the frame where the playback stands. It subscribes to the frame,
 * the running state and the sound settings, and passes them down through contexts that the film's
 * parts can read. Fitted scales the result to the space there is, and Guard shows a message in
 * place of a component that throws.
 */
import { type ComponentType, Suspense, useMemo, useRef } from "react"
import { CompositionContext, type VideoConfig } from "../timeline/contexts/composition-context.ts"
import { MediaContext, type PlayedMedia } from "../timeline/contexts/media-context.ts"
import { SequenceContext } from "../timeline/contexts/sequence-context.ts"
import { TimelineContext } from "../timeline/contexts/timeline-context.ts"
import { Fitted } from "./fitted.tsx"
import { Guard } from "./guard.tsx"
import type { Playback } from "./playback.ts"
import { useAlignedAnimations } from "./use-aligned-animations.ts"
import { usePlayback } from "./use-playback.ts"

type FilmProps = {
  component: ComponentType<any>
  config: VideoConfig
  playback: Playback
  playbackRate: number
  media: Omit<PlayedMedia, "mode" | "volume" | "muted">
  onError: (error: Error) => void
}

/** The composition at the player's frame, fitted into the player. */
export function Film({ component: Picture, config, playback, playbackRate, media, onError }: FilmProps) {
  const frame = usePlayback(playback, state => state.frame)
  const running = usePlayback(playback, state => state.running)
  const volume = usePlayback(playback, state => state.volume)
  const muted = usePlayback(playback, state => state.muted)
  const { id, props } = config
  const film = useRef<HTMLDivElement>(null)
  // The time is in milliseconds: frame 45 at 30 fps is 1500.
  useAlignedAnimations(film, (frame / config.fps) * 1000)

  // Kept apart from the timeline so that a new frame alone doesn't make a new value and redraw
  // what reads it.
  const host = useMemo<PlayedMedia>(() => ({ mode: "play", volume, muted, ...media }), [volume, muted, media])
  const timeline = useMemo(
    () => ({ frame: { [id]: frame }, playing: running, playbackRate }),
    [id, frame, running, playbackRate],
  )
  // The same element from frame to frame: only what reads the timeline is drawn again.
  const picture = useMemo(
    () => (
      <Suspense fallback={null}>
        <Picture {...props} />
      </Suspense>
    ),
    [Picture, props],
  )

  // While the film runs, attempt stays true, so a failed component isn't tried again at every
  // frame. When it stands, attempt is the frame, and a seek elsewhere gives it another try. This
  // also relies on the memoized picture, since Guard takes new children for a changed film.
  return (
    <Fitted ref={film} width={config.width} height={config.height}>
      <CompositionContext value={config}>
        <SequenceContext value={null}>
          <MediaContext value={host}>
            <TimelineContext value={timeline}>
              <Guard attempt={running || frame} onError={onError}>
                {picture}
              </Guard>
            </TimelineContext>
          </MediaContext>
        </SequenceContext>
      </CompositionContext>
    </Fitted>
  )
}
