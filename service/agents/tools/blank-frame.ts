/*
 * Measures how much of a PNG lies close to its median colour and answers with a warning when that
 * is nearly all of it.
 */
import { readPng } from "../../render/stills/png.ts"

const CHANNELS = [0, 1, 2, 3]
const TOLERANCE = 8
const BLANK_SHARE = 0.99

/** A frame of nearly one colour is more often a scene that shows nothing yet than one that is meant so. */
export async function blankFrameWarning(png: Uint8Array) {
  const { data } = await readPng(png)
  const medians = CHANNELS.map(channel => medianOf(data, channel))
  let uniform = 0
  for (let pixel = 0; pixel < data.length; pixel += 4) {
    if (medians.every((median, channel) => Math.abs(data[pixel + channel] - median) <= TOLERANCE)) uniform++
  }
  const uniformRatio = uniform / (data.length / 4)
  // At 960 by 540 that is 518400 pixels, so a warning needs fewer than 5184 that differ.
  if (uniformRatio <= BLANK_SHARE) return undefined
  return {
    code: "PREVIEW_BLANK_FRAME",
    severity: "warning",
    message:
      "这一帧近乎单色，可能是空白画面。可能缺少句子数据，使 reveal/progress 尚未显示内容，也可能所选帧处于开场或留白。",
    hint: "模块预览可在 props.narration 中提供旁白，或传 sentences；也可以换一个 frame 检查。",
    uniformRatio,
  }
}

function medianOf(data: Uint8Array, channel: number): number {
  const counts = new Uint32Array(256)
  for (let i = channel; i < data.length; i += 4) counts[data[i]]++
  // Half the pixels: for values 0, 0, 255, 255 it is 2, reached at 0, the lower of the two.
  const half = data.length / 4 / 2
  let seen = 0
  return counts.findIndex(count => {
    seen += count
    return seen >= half
  })
}
