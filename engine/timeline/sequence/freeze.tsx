/*
 * Replaces the timeline context for its children with one whose film frame is fixed, so that
 * clocks below count from there and not from the running frame. The given frame is in the time of
 * the enclosing sequence and is first turned into a film frame. While it isn't active the outer
 * timeline is passed on through the same provider, so switching it doesn't mount the children
 * anew.
 */
import { type ReactNode, useContext, useMemo } from "react"
import { CompositionContext } from "../contexts/composition-context.ts"
import { SequenceContext } from "../contexts/sequence-context.ts"
import { TimelineContext } from "../contexts/timeline-context.ts"
import { useCurrentFrame } from "../frame/use-current-frame.ts"

export type FreezeProps = {
  children?: ReactNode
  frame: number
  /** Whether it holds; a function is asked with the frame that runs outside. */
  active?: boolean | ((frame: number) => boolean)
}

/** Everything below stands at one frame, nested sequences included. */
export function Freeze({ children, frame, active = true }: FreezeProps) {
  if (typeof frame !== "number" || !Number.isFinite(frame)) {
    throw TypeError(`<Freeze> frame must be a finite number, but is ${String(frame)}`)
  }
  const running = useCurrentFrame()
  const timeline = useContext(TimelineContext)
  const id = useContext(CompositionContext)!.id
  const sequence = useContext(SequenceContext)
  // Adds the origin of the enclosing sequence: inside one from 20, frame 12 is held as film frame
  // 32, and a nested sequence from 10 then stands at its frame 2.
  const held = frame + (sequence ? sequence.cumulatedFrom + sequence.relativeFrom : 0)
  const isActive = typeof active === "function" ? active(running) : active

  const { playbackRate } = timeline
  // Stays the same object while the film runs on, so the context gives its readers no reason to
  // render again.
  const frozen = useMemo(
    () => ({ frame: { [id]: held }, playing: false, playbackRate, frozen: true }),
    [id, held, playbackRate],
  )
  return <TimelineContext value={isActive ? frozen : timeline}>{children}</TimelineContext>
}
