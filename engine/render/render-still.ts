import { writeFile } from "node:fs/promises"
import { resolve } from "node:path"
import type { SoundUse } from "../timeline/film-page.ts"
import { abortSignalOf } from "./cancel.ts"
import type { Composition } from "./drawing/draw-film.ts"
import { openFilmPage } from "./drawing/film-page.ts"
import { type ImageFormat, takePicture } from "./drawing/take-picture.ts"
import { renderCall } from "./render-call.ts"
import { trySounds } from "./sound/page-sound.ts"
import type { RenderCallOptions, RenderPage } from "./types.ts"
import { writeWhole } from "./write-whole.ts"

type RenderStillsOptions = RenderCallOptions & {
  composition: Composition
  imageFormat?: ImageFormat
  jpegQuality?: number
  /** The picture's size is that of the composition times this, rounded. */
  scale?: number
  /** A page to draw on, which stays open; otherwise one is opened for the call. */
  page?: RenderPage
  /** Also reads the sounds of the drawn frames, so that the log tells of those that a film would leave out. */
  triesSounds?: boolean
}

type RenderStillOptions = RenderStillsOptions & {
  frame?: number
  /** The file to write; null or nothing writes none. */
  output?: string | null
}

/** Draws one frame as a picture. */
export async function renderStill(options: RenderStillOptions): Promise<{ buffer: Buffer }> {
  const { frame = 0, output } = options
  const [buffer] = (await renderStills(options, [frame])) as [Buffer]
  if (output) await writeWhole(resolve(output), file => writeFile(file, buffer))
  return { buffer }
}

/** Several frames on one page: loading the page takes many times as long as drawing a frame. */
export async function renderStills(options: RenderStillsOptions, frames: readonly number[]): Promise<Buffer[]> {
  for (const frame of frames) checkFrame(options.composition, frame)
  return withStillPage(options, async still => {
    const pictures: Buffer[] = []
    for (const frame of frames) pictures.push(await still(frame))
    return pictures
  })
}

/** For a caller that chooses its frames as it goes. The page is loaded once and lasts as long as the task. */
export async function withStillPage<T>(
  options: RenderStillsOptions,
  task: (still: (frame: number) => Promise<Buffer>) => Promise<T>,
): Promise<T> {
  const { composition, scale = 1, imageFormat = "png", jpegQuality } = options
  const { width, height, props = composition.defaultProps ?? {} } = composition
  if (!(Math.round(width * scale) >= 1 && Math.round(height * scale) >= 1)) {
    throw new RangeError(`At scale ${scale} nothing is left of ${width} x ${height} pixels`)
  }

  return renderCall(options, async (browser, cancellation, serveUrl) => {
    const viewport = { width, height, deviceScaleFactor: scale }
    const { page, film, hold, close } = await openFilmPage({ ...options, serveUrl, browser, viewport })
    try {
      await film.open({ ...composition, props })
      const sounds: SoundUse[] = []
      const result = await task(async frame => {
        checkFrame(composition, frame)
        const draw = async () => sounds.push(...(await film.draw(frame)).sounds)
        return takePicture({ page, hold, imageFormat, jpegQuality, draw })
      })
      if (options.triesSounds) {
        await trySounds({ ...options, browser, serveUrl }, sounds, composition.fps, abortSignalOf(cancellation))
      }
      return result
    } finally {
      await close()
    }
  })
}

function checkFrame({ id, durationInFrames }: Composition, frame: number): void {
  if (Number.isInteger(frame) && frame >= 0 && frame < durationInFrames) return
  throw new RangeError(`"${id}" has the frames 0 to ${durationInFrames - 1}, but not ${frame}`)
}
