// Waiting by the stump: cut paper.

import { place } from "../paint/brush.ts"
import type { Carried, Picture } from "../paint/source.ts"
import { laughing, puzzled, seated, sleeping, throwing, walking } from "./kids-shouzhu/farmer.ts"
import { field, opening } from "./kids-shouzhu/field.ts"
import { sticker, stump } from "./kids-shouzhu/paper.ts"
import { running, sitting, tumbling } from "./kids-shouzhu/rabbit.ts"

const SHEET = [1400, 1400] as const

/**
 * `aspect` and `box` are separate literals and neither is derived from the other, so a pose that
 * changes its outline needs both looked at again.
 */
const cut = (
  aspect: number,
  box: readonly [number, number, number, number],
  marks: () => string,
  width = 500,
): Picture => ({
  size: SHEET,
  aspect,
  width,
  // The figure's origin moves to (700, 640) first, and `box` counts in sheet units after that
  // move: the walker's soles near y 520 land near 1160, inside a box that ends at 255 + 922 =
  // 1177.
  paint: () => sticker(box, place({ x: 700, y: 640 }, marks())),
})

export const pictures: Record<string, Picture> = {
  title: { paint: opening },
  field: { paint: field },
  "farmer-walk": cut(0.7443, [342, 255, 659, 922], walking),
  "farmer-throw": cut(0.7499, [322, 265, 671, 903], throwing),
  "farmer-aha": cut(0.8802, [416, 241, 804, 931], puzzled),
  "farmer-laugh": cut(1.0234, [269, 259, 867, 848], laughing),
  "farmer-sit": cut(0.8282, [326, 271, 780, 972], seated),
  "farmer-sleep": cut(1.0475, [322, 334, 955, 919], sleeping),
  "rabbit-run": cut(0.9988, [407, 219, 607, 621], running, 400),
  "rabbit-dizzy": cut(1.0161, [374, 229, 639, 633], tumbling, 400),
  "rabbit-daze": cut(0.9577, [468, 349, 495, 518], sitting, 400),
  stump: cut(1.2703, [456, 281, 489, 372], stump, 400),
}

/**
 * Taken from the keys, so a picture added above is carried without a second list to keep in step.
 */
export const modules: Record<string, Carried> = { "sz-tale": { pictures: Object.keys(pictures) } }
