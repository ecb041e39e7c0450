// Two stills, compared as an eye would and byte for byte.
import type { VideoProject } from "../../contracts/film/project.ts"
import { defaultVideoSlot, getVideoLayout, type Rect } from "../../picture/components/layout.ts"

/**
 * Pixelmatch takes a value from 0 to 1; a smaller one notices finer differences in colour.
 */
const COLOUR_THRESHOLD = 0.1

/** Platforms decode video differently: a clip's slot is never compared. */
export function videoSlotMasks(project: VideoProject, width: number, height: number): Rect[] {
  const { aspect, videoSlots } = getVideoLayout(project.width, project.height)
  // Slots are laid out in project pixels, but the still may be scaled, so each axis gets its own
  // factor.
  const [across, down] = [width / project.width, height / project.height]
  return project.scenes.flatMap(({ id, clip }) => {
    const media = project.clipMedia?.[id]
    if (!clip || !media) return []
    const { left, top, right, bottom } = videoSlots[clip.slot ?? defaultVideoSlot(aspect, media.orientation)]
    // Rounded outwards, so a pixel that the clip covers only in part is masked too: 100.5 to 200.2
    // becomes 100 to 201.
    return {
      left: Math.floor(left * across),
      top: Math.floor(top * down),
      right: Math.ceil(right * across),
      bottom: Math.ceil(bottom * down),
    }
  })
}

export async function comparePngFiles(actualFile: string, baselineFile: string, diffFile?: string, masks: Rect[] = []) {
  const { readPng, writePng } = await import("../../service/render/stills/png.ts")
  const { default: pixelmatch } = await import("pixelmatch")
  const [actual, baseline] = await Promise.all([readPng(actualFile), readPng(baselineFile)])
  const { width, height } = actual
  // The larger of the two areas keeps the ratio at 1 or below.
  const totalPixels = Math.max(width * height, baseline.width * baseline.height)
  const result = (differencePixels: number, exactDifferencePixels: number, dimensionsMatch: boolean) => {
    const differenceRatio = differencePixels / totalPixels
    return { differencePixels, exactDifferencePixels, totalPixels, differenceRatio, dimensionsMatch }
  }
  // Stills of different sizes count as different in every pixel, and no difference picture is
  // written.
  if (width !== baseline.width || height !== baseline.height) return result(totalPixels, totalPixels, false)

  let exact = 0
  for (let pixel = 0; pixel < totalPixels; pixel++) {
    // Four bytes for each pixel: at a width of 100, pixel 205 is x 5, y 2 and starts at byte 820.
    const [x, y, at] = [pixel % width, Math.floor(pixel / width), pixel * 4]
    const colour = actual.data.subarray(at, at + 4)
    // A masked pixel is copied into the baseline in memory, so that pixelmatch below finds it
    // equal as well. Right and bottom edges lie outside the mask. Elsewhere a pixel counts once,
    // however many of its bytes differ.
    if (masks.some(mask => x >= mask.left && x < mask.right && y >= mask.top && y < mask.bottom))
      baseline.data.set(colour, at)
    else if (colour.some((byte, i) => byte !== baseline.data[at + i])) exact++
  }
  const data = new Uint8Array(actual.data.length)
  const perceived = pixelmatch(actual.data, baseline.data, data, width, height, { threshold: COLOUR_THRESHOLD })
  // Depends on the exact count, so a picture is written even when pixelmatch finds no visible
  // difference.
  if (diffFile && exact) await writePng(diffFile, { width, height, data })
  return result(perceived, exact, true)
}
