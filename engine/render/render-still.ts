import { writeFile } from "node:fs/promises"
import { resolve } from "node:path"
import type { CompositionRecord } from "../timeline/film-page.ts"
import { openFilmPage } from "./film-page.ts"
import { renderCall } from "./render-call.ts"
import { type ImageFormat, takePicture } from "./take-picture.ts"
import type { RenderCallOptions, RenderPage } from "./types.ts"
import { writeWhole } from "./write-whole.ts"

export type RenderStillOptions = RenderCallOptions & {
  composition: Omit<CompositionRecord, "props" | "defaultProps"> & Partial<CompositionRecord>
  frame?: number
  /** The file to write; null or nothing writes none. */
  output?: string | null
  imageFormat?: ImageFormat
  jpegQuality?: number
  /** The picture's size is that of the composition times this, rounded. */
  scale?: number
  /** A page to draw on, which stays open; otherwise one is opened for this picture. */
  page?: RenderPage
}

/** Draws one frame as a picture. */
export async function renderStill(options: RenderStillOptions): Promise<{ buffer: Buffer }> {
  const { composition, frame = 0, scale = 1, output, imageFormat = "png", jpegQuality } = options
  const { id, width, height, durationInFrames, props = composition.defaultProps ?? {} } = composition
  if (!Number.isInteger(frame) || frame < 0 || frame >= durationInFrames) {
    throw new RangeError(`"${id}" has the frames 0 to ${durationInFrames - 1}, but not ${frame}`)
  }
  if (!(Math.round(width * scale) >= 1 && Math.round(height * scale) >= 1)) {
    throw new RangeError(`At scale ${scale} nothing is left of ${width} x ${height} pixels`)
  }

  const buffer = await renderCall(options, async (browser, _, serveUrl) => {
    const viewport = { width, height, deviceScaleFactor: scale }
    const { page, film, hold, close } = await openFilmPage({ ...options, serveUrl, browser, viewport })
    try {
      await film.open({ ...composition, props })
      return await takePicture({ page, hold, imageFormat, jpegQuality, draw: () => film.draw(frame) })
    } finally {
      await close()
    }
  })
  if (output) await writeWhole(resolve(output), file => writeFile(file, buffer))
  return { buffer }
}
