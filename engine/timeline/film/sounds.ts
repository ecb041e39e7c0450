import type { DrawnMedia } from "../contexts/media-context.ts"
import type { SoundUse } from "../film-page.ts"

/** The sounds of the frame that is being drawn. */
export function soundList(): { hear: DrawnMedia["hear"]; heard(): SoundUse[] } {
  const uses = new Set<SoundUse>()
  return {
    hear(sound) {
      uses.add(sound)
      return () => void uses.delete(sound)
    },
    heard() {
      // Elements that play the same at the same time are told apart by their order.
      const seen = new Map<string, number>()
      return [...uses].map(use => {
        const count = seen.get(use.key) ?? 0
        seen.set(use.key, count + 1)
        return count ? { ...use, key: `${use.key}#${count + 1}` } : use
      })
    },
  }
}
