import type { RenderPage } from "../types.ts"
import type { PageWork } from "./page-work.ts"

export type ImageFormat = "png" | "webp" | "jpeg"

type PictureOptions = {
  page: RenderPage
  hold: PageWork["hold"]
  imageFormat: ImageFormat
  jpegQuality?: number
  draw: () => Promise<unknown>
}

/** That of JPEG and WebP files. */
export const STILL_QUALITY = 80
const CLEAR = { r: 0, g: 0, b: 0, a: 0 }
const BLACK = { r: 0, g: 0, b: 0, a: 1 }

/** Where a film draws nothing, pictures are clear; a JPEG is black there, like a video. */
export async function takePicture({ page, hold, imageFormat, jpegQuality, draw }: PictureOptions): Promise<Buffer> {
  const color = imageFormat === "jpeg" ? BLACK : CLEAR
  const quality = imageFormat === "png" ? {} : { quality: jpegQuality ?? STILL_QUALITY }
  await hold(page.cdp.send("Emulation.setDefaultBackgroundColorOverride", { color }))
  await draw()
  const shot = page.cdp.send("Page.captureScreenshot", { format: imageFormat, optimizeForSpeed: true, ...quality })
  const { data } = await hold(shot)
  await hold(page.cdp.send("Emulation.setDefaultBackgroundColorOverride"))
  return Buffer.from(data, "base64")
}
