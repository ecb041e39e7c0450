// From a picture's marks to its WebP, in the installed browser.
import type { RenderPage } from "../../../engine/render/index.ts"
import { sha256 } from "../../../service/base/disk/digest.ts"
import type { FilmSource } from "./source.ts"

/** Everything that decides a picture's pixels. */
export type Sheet = { svg: string; size: readonly [number, number]; aspect?: number; width: number; quality: number }

/** `crop` is the part of the sheet that the picture shows; `webp` and `png` are data URIs. */
type Drawing = { webp: string; png: string; crop: { x: number; y: number; w: number; h: number } }

/**
 * As a share of the aspect: at 0.5, a sticker painted at 0.515 is off by 3% and passes, one at
 * 0.53 is off by 6% and doesn't.
 */
const MOST_STRETCH = 0.04

export function sheetOf(source: FilmSource, name: string): Sheet {
  const { paint, size = [1920, 1080], aspect, width, quality = 0.8, seed = 7 } = source.pictures[name]
  const [w, h] = size
  // Has to come before paint(), whose marks take their variation and ids from a state that this
  // resets; otherwise the SVG, and with it the stamp, would depend on what was painted before.
  source.begin(seed)
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="0 0 ${w} ${h}">${paint()}</svg>`
  return { svg, size, aspect, quality, width: width ?? (aspect ? 600 : w < h ? 900 : 1600) }
}

export const stampOf = (sheet: Sheet) => sha256(JSON.stringify(sheet)).slice(0, 12)

export const drawSheet = async (page: RenderPage, sheet: Sheet): Promise<Drawing> => page.evaluate(drawInPage, sheet)

/** Why a sticker cannot be used, if it cannot. */
export function faultOf({ aspect, size }: Sheet, { x, y, w, h }: Drawing["crop"]): string | undefined {
  if (!aspect) return
  // Even touching the edge counts, since a shape that ends there can't be told from one that is
  // cut off.
  if (x <= 0 || y <= 0 || x + w >= size[0] || y + h >= size[1]) return "cut by the edge of its sheet: enlarge `size`"
  if (Math.abs(w / h / aspect - 1) > MOST_STRETCH) {
    return `painted at ${(w / h).toFixed(3)} but shown at ${aspect}: change the pose`
  }
}

/** Runs in the page. Painted larger and then reduced, because displaced edges are not smoothed. */
async function drawInPage({ svg, size, aspect, width, quality }: Sheet): Promise<Drawing> {
  // Declared inside, as reduced is: the page gets this function alone, without the constants of
  // the module.
  const LARGER = 1.5
  const [across, down] = size.map(length => Math.round(length * LARGER))
  const image = new Image()
  image.src = URL.createObjectURL(new Blob([svg], { type: "image/svg+xml" }))
  await image.decode()
  const large = new OffscreenCanvas(across, down).getContext("2d", { willReadFrequently: true })!
  large.drawImage(image, 0, 0, across, down)
  URL.revokeObjectURL(image.src)

  // For a sticker the bounds start inside out, so the first visible pixel sets all four; if right
  // is still 0 afterwards, there was none.
  let [left, top, right, bottom] = aspect ? [across, down, 0, 0] : [0, 0, across, down]
  if (aspect) {
    const { data } = large.getImageData(0, 0, across, down)
    for (let i = 0; i < across * down; i++) {
      if (data[i * 4 + 3] < 24) continue
      const [x, y] = [i % across, Math.floor(i / across)]
      left = Math.min(left, x)
      top = Math.min(top, y)
      right = Math.max(right, x + 1)
      bottom = Math.max(bottom, y + 1)
    }
    if (right === 0) throw new Error("Nothing was painted")
  }

  const [w, h] = [right - left, bottom - top]
  const canvas = Object.assign(document.createElement("canvas"), { width, height: Math.round((width * h) / w) })
  // Taken before the height changes: the PNG keeps the painted proportions, the WebP is fitted to
  // the aspect. With width 600, painted at 0.515 and shown at 0.5, they are 1165 and 1200 high.
  const png = reduced()
  if (aspect) canvas.height = Math.round(width / aspect)
  return {
    png,
    webp: reduced("image/webp"),
    crop: { x: left / LARGER, y: top / LARGER, w: w / LARGER, h: h / LARGER },
  }

  function reduced(type = "image/png"): string {
    // Setting the canvas height resets its context, so the smoothing is set on each call.
    const small = Object.assign(canvas.getContext("2d")!, { imageSmoothingQuality: "high" })
    small.clearRect(0, 0, canvas.width, canvas.height)
    small.drawImage(large.canvas, left, top, w, h, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL(type, quality)
  }
}
