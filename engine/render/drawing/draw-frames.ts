import type { DrawnFrame, SoundUse } from "../../timeline/film-page.ts"
import type { Capture } from "../capture/capture.ts"

/** Pictures of a page that may wait for their turn while the page draws the next. */
export const UNDER_WAY = 6

export type Stills = {
  /** Of which frames there should be one. */
  frames: readonly number[]
  /** Not called where the pictures are taken in a way that knows no stills. */
  onStill(frame: number, jpeg: Buffer): void
}

type DrawOptions = {
  draw(frame: number): Promise<DrawnFrame>
  /** Answers the page's next frame, in rising order within a part, until there is none. */
  next(): number | undefined
  /** Without it the frames are drawn only for their sounds. */
  capture?: Capture
  /** Resolves when the picture may be overwritten. */
  write(frame: number, picture: Buffer): Promise<void>
  /** Frames whose pictures are compared with the browser's own. */
  samples: Set<number>
  /** Takes up every comparison, those of all pages. */
  comparisons: Promise<void>[]
  stills: Stills
  /** Looked at between the frames. */
  signal: AbortSignal
  onFrame(frame: number, sounds: SoundUse[]): void
}

/** Draws frames on one page, one after another. */
export async function drawFrames(options: DrawOptions): Promise<void> {
  const { draw, next, capture, write, samples, comparisons, stills, signal, onFrame } = options
  const underWay: Promise<void>[] = []
  let written = Promise.resolve()
  const unlike = new AbortController()
  let shown: Buffer | undefined
  let isFirst = true

  for (let frame = next(); frame !== undefined; frame = next()) {
    signal.throwIfAborted()
    unlike.signal.throwIfAborted()
    const current = frame
    const { sounds } = await draw(current)
    const picture = await capture?.take(isFirst)
    isFirst = false
    written = written.then(async () => {
      if (picture) shown = await picture()
      if (shown) await write(current, shown)
      onFrame(current, sounds)
    })
    written.catch(() => {})
    if (samples.has(current) && capture?.verify) {
      const { jpeg, compared } = await capture.verify()
      if (stills.frames.includes(current)) stills.onStill(current, jpeg)
      compared.catch(error => unlike.abort(error))
      comparisons.push(compared)
    }
    underWay.push(written)
    if (underWay.length > UNDER_WAY) await underWay.shift()
  }
  await written
  await Promise.all(comparisons)
}
