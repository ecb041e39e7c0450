/*
 * Tallies the pixels of one RGBA picture in a single pass, then tests the shares in a fixed order
 * and stops at the first that fits. A picture whose buffer does not match its size is refused
 * before anything is counted.
 */
import type { Picture } from "../../render/stills/png.ts"
import { refusal } from "./refusal.ts"

const NEARLY_ALL = 0.995

/** At most one hint that a frame may show nothing. It never replaces a look at the frame. */
export function analyzeStillFrame(picture: Picture): string[] {
  // A null picture becomes an empty object, so it ends in the refusal below and not in a
  // TypeError.
  const { width, height, data } = picture ?? {}
  const hasSize = [width, height].every(side => Number.isInteger(side) && side >= 1)
  if (!hasSize || data?.length !== width * height * 4) throw refusal("CONTACT_SHEET_INVALID_IMAGE")

  const { transparent, black, white, range } = tally(data)
  const isNearlyAll = (count: number) => count / (width * height) >= NEARLY_ALL
  if (isNearlyAll(transparent)) return ["画面几乎全透明，可能没有可见内容。"]
  if (isNearlyAll(black)) return ["画面几乎全黑，请核对这一秒是否缺少可见主体。"]
  if (isNearlyAll(white)) return ["画面几乎全白，可能是空白帧，请核对内容是否已显示。"]
  // One transparent pixel rules this hint out. Channels that run from 100 to 103 still count as
  // one colour.
  return !transparent && range <= 3 ? ["画面几乎是单一纯色，请核对是否被整屏色块遮住。"] : []
}

function tally(data: Uint8Array) {
  const counts = { transparent: 0, black: 0, white: 0 }
  // Starting at the opposite extremes lets the first visible pixel set both bounds.
  const lowest = [255, 255, 255]
  const highest = [0, 0, 0]
  for (let at = 0; at < data.length; at += 4) {
    if (data[at + 3] <= 8) {
      counts.transparent++
      // The colour stored in an invisible pixel must not count as black or widen the range.
      continue
    }
    if (Math.max(data[at], data[at + 1], data[at + 2]) <= 8) counts.black++
    if (Math.min(data[at], data[at + 1], data[at + 2]) >= 247) counts.white++
    for (let channel = 0; channel < 3; channel++) {
      lowest[channel] = Math.min(lowest[channel], data[at + channel])
      highest[channel] = Math.max(highest[channel], data[at + channel])
    }
  }
  return { ...counts, range: Math.max(...highest.map((level, channel) => level - lowest[channel])) }
}
