/** One sample of silence. */
const SILENCE = "data:audio/wav;base64,UklGRiYAAABXQVZFZm10IBAAAAABAAEAQB8AAIA+AAACABAAZGF0YQIAAAAAAA=="

/**
 * Audio elements that the film's sounds take turns with. Some browsers let only those elements sound that a user's
 * click has started once; a sound that appears later in the film then gets one that is already allowed.
 */
export function createSharedAudio(count: number) {
  const container = document.createElement("div")
  container.hidden = true
  const free = new Set<HTMLAudioElement>()
  const locked = new Set<HTMLAudioElement>()

  function create() {
    const element = container.appendChild(document.createElement("audio"))
    // Loaded ahead, so that the click that starts them all costs nothing.
    element.preload = "auto"
    element.src = SILENCE
    locked.add(element)
    return element
  }
  for (let i = 0; i < count; i++) free.add(create())

  return {
    container,

    /** Called while the browser still knows of the user's click. */
    unlock() {
      for (const element of free) {
        if (!locked.has(element)) continue
        // A refusal means that there was no click: the next start tries again.
        element.play().then(
          () => locked.delete(element),
          () => {},
        )
      }
    },

    take(): HTMLAudioElement {
      const [element = create()] = free
      free.delete(element)
      return element
    },

    give(element: HTMLAudioElement) {
      if (locked.has(element)) element.src = SILENCE
      free.add(element)
    },
  }
}
