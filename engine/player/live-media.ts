import type { LiveMedia } from "../timeline/contexts/media-context.ts"
import type { Heard } from "./clock.ts"

/** The sounds and videos that play along now, and which of them leads. */
export function createLiveMedia() {
  const all = new Set<LiveMedia>()
  const waiting = new Set<HTMLMediaElement>()
  let leader: LiveMedia | undefined

  return {
    join(media: LiveMedia) {
      all.add(media)
      return () => {
        all.delete(media)
        waiting.delete(media.element)
      }
    },

    buffering(element: HTMLMediaElement, isWaiting: boolean) {
      if (isWaiting) waiting.add(element)
      else waiting.delete(element)
    },

    isWaiting: () => waiting.size > 0,

    /** The leader stays while it sounds: two sounds are never quite at the same place. */
    heard(): Heard {
      if (!leader || !all.has(leader) || !sounds(leader)) {
        const audible = [...all].filter(sounds)
        leader = audible.find(media => media.kind === "audio") ?? audible[0]
      }
      return leader?.filmFrame()
    },
  }
}

function sounds({ element, audible }: LiveMedia) {
  return audible() && !element.ended && !element.error && element.networkState !== element.NETWORK_NO_SOURCE
}
