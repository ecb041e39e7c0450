/*
 * Repeats its children by moving a single Sequence along: the current frame gives the round, and
 * the round gives the start of the window. The children thus read a clock that begins at 0 in each
 * round, while the round itself reaches them through LoopContext.
 */
import { type CSSProperties, createContext, type ReactNode, useContext, useMemo } from "react"
import { useCurrentFrame } from "../frame/use-current-frame.ts"
import { Sequence } from "./sequence.tsx"

export type LoopProps = {
  children?: ReactNode
  durationInFrames: number
  times?: number
  name?: string
  layout?: "absolute-fill" | "none"
  style?: CSSProperties
}

export type LoopInfo = { iteration: number; durationInFrames: number }

export const LoopContext = createContext<LoopInfo | null>(null)

/** Plays its children again and again; each round starts at their frame 0. */
export function Loop({ children, durationInFrames, times = Infinity, name, layout, style }: LoopProps) {
  // The negated comparison refuses NaN too, which a test for `<= 0` would let through.
  if (typeof durationInFrames !== "number" || !(durationInFrames > 0)) {
    throw TypeError(`<Loop> durationInFrames must be a number above 0, but is ${String(durationInFrames)}`)
  }
  if (typeof times !== "number" || times < 0 || (times !== Infinity && !Number.isInteger(times))) {
    throw TypeError(`<Loop> times must be a whole number or Infinity, but is ${String(times)}`)
  }
  const frame = useCurrentFrame()
  // With 10 frames and 2 times, frame 13 gives round 1. Frame 20 would give round 2 but is capped
  // at 1, whose window of 10 to 20 is over, so nothing shows. The small addend keeps a quotient
  // that rounding left just under a whole number from falling back into the round before.
  const iteration = Math.max(0, Math.min(times - 1, Math.floor(frame / durationInFrames + 1e-9)))
  const info = useMemo(() => ({ iteration, durationInFrames }), [iteration, durationInFrames])
  // Comes after the hooks, so that their order stays the same when `times` changes to or from 0.
  if (times === 0) return null
  return (
    <LoopContext value={info}>
      <Sequence
        from={iteration * durationInFrames}
        durationInFrames={durationInFrames}
        name={name}
        layout={layout}
        style={style}
      >
        {children}
      </Sequence>
    </LoopContext>
  )
}

/** The round that plays, or null outside a loop. */
Loop.useLoop = function useLoop(): LoopInfo | null {
  return useContext(LoopContext)
}
