// The page's end of the channels. It runs before the page's own scripts, in every frame.
import { DESKTOP_PAGE_ORIGIN } from "../../../contracts/app-constants.ts"
import { BINDING, BYTES_KEY, BYTES_PATH, RECEIVER, type ShellMessage } from "./protocol.ts"

type Listener = (value: any) => void

export interface PageChannels {
  ask(channel: string, input?: unknown): Promise<any>
  listen(channel: string, listener: Listener): () => void
}

/**
 * Past this many kept messages the oldest go first: the 201st pushes out the 1st.
 */
const MAX_UNHEARD = 200

/** Nothing in a frame or on another origin, and the raw binding is gone there too. */
export function openChannels(): PageChannels | undefined {
  const scope = globalThis as unknown as Record<string, ((text: string) => void) | undefined>
  const call = scope[BINDING]
  delete scope[BINDING]
  if (!call || window.top !== window || location.origin !== DESKTOP_PAGE_ORIGIN) return undefined

  const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<string, Set<Listener>>()
  /** A page has "loaded" while its modules may still be waiting for their texts. */
  let unheard: ShellMessage[] = []
  let lastId = 0

  function receive(message: ShellMessage): void {
    if ("id" in message) {
      // The entry goes before it is settled, so a second answer with the same id finds nothing and
      // changes nothing.
      const asked = waiting.get(message.id)
      waiting.delete(message.id)
      if (message.error === undefined) asked?.resolve(message.result)
      else asked?.reject(new Error(message.error))
      return
    }
    const known = listeners.get(message.channel)
    // Only a channel that never had a listener counts as unheard. Its set stays in the map after
    // the last listener leaves, and messages are dropped from then on.
    if (!known) unheard = [...unheard, message].slice(-MAX_UNHEARD)
    // Each listener runs in a microtask of its own, so one that throws does not keep the message
    // from the others.
    for (const listener of known ?? []) queueMicrotask(() => listener(message.value))
  }
  Object.defineProperty(globalThis, RECEIVER, { value: (text: string) => receive(JSON.parse(text)) })

  return {
    async ask(channel, input) {
      const id = ++lastId
      // Nothing is waiting yet if an upload fails here: the promise just rejects. A call with
      // bytes may also leave after a later one without.
      const text = await encode({ id, channel, input })
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject })
        call(text)
      })
    },
    listen(channel, listener) {
      const known = listeners.get(channel) ?? new Set()
      listeners.set(channel, known.add(listener))
      // The replay waits until the running script is done. `splice(0)` empties the list first, and
      // `receive` puts back what still has no listener.
      if (unheard.length) setTimeout(() => unheard.splice(0).forEach(receive))
      return () => void known.delete(listener)
    },
  }
}

async function encode(message: object): Promise<string> {
  const uploads: Promise<void>[] = []
  const text = JSON.stringify(message, (_, value) => {
    if (!(value instanceof Uint8Array)) return value
    const id = crypto.randomUUID()
    uploads.push(upload(id, value as Uint8Array<ArrayBuffer>))
    return { [BYTES_KEY]: id }
  })
  // The shell looks bytes up by their id, so they must have arrived before the text that names
  // them.
  await Promise.all(uploads)
  return text
}

async function upload(id: string, bytes: Uint8Array<ArrayBuffer>): Promise<void> {
  const response = await fetch(`${BYTES_PATH}?${id}`, { method: "POST", body: bytes })
  if (!response.ok) throw new Error(await response.text())
}
