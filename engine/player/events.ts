type PlayerEvents = {
  /** The viewer is about to play, pause or seek with the player's own controls. */
  control: undefined
  play: undefined
  pause: undefined
  /** The film has come to its end, or is sought to its last frame. */
  ended: undefined
  seeked: { frame: number }
  /** Every change of the frame, by playing or seeking. */
  frameupdate: { frame: number }
  /** Muted, or a volume of 0. */
  mutechange: { isMuted: boolean }
  /** A component of the film has failed. */
  error: { error: Error }
}

export type PlayerEvent = keyof PlayerEvents
export type PlayerListener<Name extends PlayerEvent> = (event: { detail: PlayerEvents[Name] }) => void

export type Events = ReturnType<typeof createEvents>

export function createEvents() {
  const listeners = new Map<PlayerEvent, Set<PlayerListener<any>>>()
  return {
    add<Name extends PlayerEvent>(name: Name, listener: PlayerListener<Name>) {
      if (!listeners.has(name)) listeners.set(name, new Set())
      listeners.get(name)!.add(listener)
    },
    remove<Name extends PlayerEvent>(name: Name, listener: PlayerListener<Name>) {
      listeners.get(name)?.delete(listener)
    },
    emit<Name extends PlayerEvent>(name: Name, detail: PlayerEvents[Name]) {
      for (const listener of [...(listeners.get(name) ?? [])]) listener({ detail })
    },
  }
}
