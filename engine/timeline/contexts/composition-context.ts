import { createContext } from "react"

export type VideoConfig = {
  id: string
  width: number
  height: number
  fps: number
  durationInFrames: number
  defaultProps: Record<string, unknown>
  props: Record<string, unknown>
}

/** The composition that is drawn or played. */
export const CompositionContext = createContext<VideoConfig | null>(null)
