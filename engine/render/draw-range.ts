import type { FilmPage, SoundUse } from "../timeline/film-page.ts"
import type { Capture } from "./capture/capture.ts"
import type { Encoder } from "./encoder.ts"
import type { Range } from "./workers.ts"

/** Pictures that may be on their way to the encoder while the page draws the next. */
const UNDER_WAY = 2

export type DrawOptions = Range & {
  film: FilmPage
  /** Without them the frames are drawn only for their sounds. */
  capture?: Capture
  encoder?: Encoder
  /** Frames whose pictures are compared with the browser's own. */
  samples: Set<number>
  /** Looked at between the frames. */
  signal: AbortSignal
  onFrame(frame: number, sounds: SoundUse[]): void
}

/** Draws the frames of a range in order and hands them to the range's encoder. */
export async function drawRange(options: DrawOptions): Promise<void> {
  const { first, last, film, capture, encoder, samples, signal, onFrame } = options
  const underWay: Promise<void>[] = []
  let written = Promise.resolve()
  const comparisons: Promise<void>[] = []
  const unlike = new AbortController()
  let shown: Buffer | undefined

  for (let frame = first; frame <= last; frame++) {
    signal.throwIfAborted()
    unlike.signal.throwIfAborted()
    const { sounds } = await film.draw(frame)
    const picture = await capture?.take(frame === first)
    written = written.then(async () => {
      if (picture) shown = await picture()
      if (shown) await encoder?.write(shown)
      onFrame(frame, sounds)
    })
    written.catch(() => {})
    if (samples.has(frame) && capture?.verify) {
      await written
      const comparison = (await capture.verify())()
      comparison.catch(error => unlike.abort(error))
      comparisons.push(comparison)
    }
    underWay.push(written)
    if (underWay.length > UNDER_WAY) await underWay.shift()
  }
  await written
  await Promise.all([encoder?.end(), ...comparisons])
}
