// Where the viewer left each work and what they had chosen, for as long as the page lives.
import { savedMute } from "./live-state.ts"
import type { LiveHost } from "./live-types.ts"

interface Memory {
  position: number
  paletteId?: string
  playbackRate?: number
  /** Only when it is the viewer's own choice: else the work's settings decide again. */
  muted?: boolean
}

const memories = new Map<string, Memory>()

export const recall = (jobId: string) => memories.get(jobId)

export function remember(host: LiveHost): void {
  const { muted, playbackRate } = host.state
  const { position, paletteId } = host
  const look = { paletteId, playbackRate, ...(muted !== savedMute(host) && { muted }) }
  memories.set(host.job.id, { position, ...(!host.lookSaved && look) })
}
