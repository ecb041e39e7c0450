// The pictures of "The Legend of Sleepy Hollow", and which scene carries which.
import type { Carried, Picture } from "../paint/source.ts"
import * as indoors from "./story-sleepy-hollow/indoors.ts"
import * as outdoors from "./story-sleepy-hollow/outdoors.ts"
import { silhouettesOf } from "./story-sleepy-hollow/riders.ts"

/**
 * The keys are the picture names, repeated as strings in the lists of modules below, so a renamed
 * key has to change in both places. The values are the painting functions themselves, not their
 * results; nothing is painted when this object is built.
 */
const PAINT = {
  "night-road": outdoors.road,
  hollow: outdoors.hollow,
  ichabod: indoors.ichabod,
  katrina: outdoors.katrina,
  brom: outdoors.brom,
  party: indoors.party,
  ride: outdoors.ride,
  shadow: outdoors.shadow,
  chase: outdoors.chase,
  bridge: outdoors.bridge,
  morning: outdoors.morning,
  wedding: indoors.wedding,
}

/**
 * Wraps each function as { paint } under its own name, so a new entry in PAINT needs no second
 * line here.
 */
export const pictures: Record<string, Picture> = Object.fromEntries(
  Object.entries(PAINT).map(([name, paint]) => [name, { paint }]),
)

/**
 * Built once on load; the road, the party and the credit all carry this same object.
 */
const HORSEMAN = { SIL: silhouettesOf("horseman") }

/**
 * Each picture sits in one module. The chase carries two, with a larger table of its own, and the
 * credit carries a table but no picture.
 */
export const modules: Record<string, Carried> = {
  "sh-road": { pictures: ["night-road"], tables: HORSEMAN },
  "sh-hollow": { pictures: ["hollow"] },
  "sh-ichabod": { pictures: ["ichabod"] },
  "sh-katrina": { pictures: ["katrina"] },
  "sh-brom": { pictures: ["brom"] },
  "sh-party": { pictures: ["party"], tables: HORSEMAN },
  "sh-ride": { pictures: ["ride"] },
  "sh-shadow": { pictures: ["shadow"] },
  "sh-chase": { pictures: ["chase", "bridge"], tables: { SIL: silhouettesOf("horseman", "ichabod", "throw") } },
  "sh-morning": { pictures: ["morning"] },
  "sh-wedding": { pictures: ["wedding"] },
  "sh-credit": { tables: HORSEMAN },
}
