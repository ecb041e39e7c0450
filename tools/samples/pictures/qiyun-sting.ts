// The album's photos. They are carried as shapes, so that a scene draws them like its buttons.
import { begin } from "../paint/chance.ts"
import type { Carried, Picture } from "../paint/source.ts"
import { lineArt } from "./qiyun-sting/line-art.ts"
import * as memories from "./qiyun-sting/memories.ts"

const drawn = Object.entries(memories).map(([name, paint]) => {
  begin(7)
  return [name, lineArt(name, paint())] as const
})

/** To look at: no module carries them as pictures. */
export const pictures: Record<string, Picture> = Object.fromEntries(
  drawn.map(([name, svg]) => [name, { paint: () => svg, size: [800, 800], width: 480 }]),
)

const carrying = (...names: string[]): Carried => {
  const value = Object.fromEntries(drawn.filter(([name]) => !names.length || names.includes(name)))
  return { tables: { PHOTOS: { type: "Record<string, string>", value } } }
}

export const modules: Record<string, Carried> = {
  "qy-lockup": carrying(),
  "qy-signin": carrying(),
  "qy-email": carrying(),
  "qy-count": carrying("summit", "cake", "cat", "noodles", "kite", "camp"),
  "qy-nav": carrying("beach", "cake", "story"),
  "qy-create": carrying(),
  "qy-endcard": carrying(),
}
