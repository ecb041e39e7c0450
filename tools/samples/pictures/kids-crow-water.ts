// The crow and the pitcher: watercolour, lit from the upper right.
import type { Carried, Picture } from "../paint/source.ts"
import { ground } from "./kids-crow-water/ground.ts"
import { heatSky } from "./kids-crow-water/heat-sky.ts"
import { stickers } from "./kids-crow-water/poses.ts"

export const pictures: Record<string, Picture> = {
  // The camera comes close to this one.
  ground: { paint: ground, width: 1920 },
  "heat-sky": { paint: heatSky },
  ...stickers,
}

export const modules: Record<string, Carried> = { "crow-tale": { pictures: Object.keys(pictures) } }
