import { decode } from "fast-png"
import type { Size } from "./capture.ts"

const BLOCK = 12
const FAR = 48

/** Right scenes have none or one such block, wrong ones hundreds. */
export const LIKE = 8

export type RawPicture = { pixels: Uint8Array; order: "BGR" | "RGB" }

/** The number of blocks whose mean colour is far off. Softer edges cancel out, missing or misplaced things do not. */
export function differingBlocks({ pixels, order }: RawPicture, png: Uint8Array, { width, height }: Size): number {
  const screenshot = decode(png)
  const { data, channels } = screenshot
  const [red, blue] = order === "RGB" ? [0, 2] : [2, 0]
  let count = 0
  for (let top = 0; top < height; top += BLOCK) {
    for (let left = 0; left < width; left += BLOCK) {
      const bottom = Math.min(top + BLOCK, height)
      const right = Math.min(left + BLOCK, width)
      const off = [0, 0, 0] as [number, number, number]
      for (let y = top; y < bottom; y++) {
        let a = (y * width + left) * 4
        let b = (y * screenshot.width + left) * channels
        for (let x = left; x < right; x++, a += 4, b += channels) {
          off[0] += pixels[a + red]! - data[b]!
          off[1] += pixels[a + 1]! - data[b + 1]!
          off[2] += pixels[a + blue]! - data[b + 2]!
        }
      }
      if (Math.max(...off.map(Math.abs)) > FAR * (bottom - top) * (right - left)) count++
    }
  }
  return count
}
