import { type EncoderOptions, openEncoder } from "../encoder.ts"
import type { Range } from "./workers.ts"

export type FilmPart = {
  /** Waits until the frames before it are written. Resolves when the picture may be overwritten. */
  write(frame: number, picture: Buffer): Promise<void>
  /** Resolves when the file is complete. */
  complete: Promise<void>
}

/** A file of the film, whose pictures come from several pages, each in its own time. */
export function openFilmPart({ first, last }: Range, options: EncoderOptions): FilmPart {
  const { signal } = options
  const encoder = openEncoder(options)
  const waiting = new Map<number, () => void>()
  let next = first
  let finish: (ending: Promise<void>) => void = () => {}
  const complete = new Promise<void>((resolve, reject) => {
    finish = resolve
    const stop = () => {
      for (const turn of waiting.values()) turn()
      reject(signal.reason)
    }
    signal.addEventListener("abort", stop, { once: true })
  })
  complete.catch(() => {})

  return {
    complete,
    async write(frame, picture) {
      if (frame !== next) await new Promise<void>(turn => waiting.set(frame, turn))
      signal.throwIfAborted()
      await encoder.write(picture)
      next = frame + 1
      waiting.get(next)?.()
      waiting.delete(next)
      if (next > last) finish(encoder.end())
    },
  }
}
