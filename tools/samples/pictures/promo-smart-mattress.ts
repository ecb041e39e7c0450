// The pictures of the smart-mattress film, and which scene carries which.
import type { Carried, Picture } from "../paint/source.ts"
import { dawn, night } from "./promo-smart-mattress/bedroom.ts"
import { heroDawn, heroNight } from "./promo-smart-mattress/hero.ts"
import { cutaway, material } from "./promo-smart-mattress/inside.ts"
import { topdown } from "./promo-smart-mattress/topdown.ts"

/** Wide, quiet gradients, which show every step that a stronger compression leaves. */
const quality = 0.93

export const pictures: Record<string, Picture> = {
  "bedroom-night": { paint: night, quality },
  material: { paint: material },
  "hero-night": { paint: heroNight, quality },
  cutaway: { paint: cutaway },
  topdown: { paint: topdown, quality },
  dawn: { paint: dawn, quality },
  "hero-dawn": { paint: heroDawn, quality },
}

export const modules: Record<string, Carried> = {
  "mx-hook": { pictures: ["bedroom-night"] },
  "mx-brand": { pictures: ["material", "hero-night"] },
  "mx-stages": { pictures: ["cutaway"] },
  "mx-bed": { pictures: ["topdown"] },
  "mx-report": { pictures: ["dawn"] },
  "mx-finale": { pictures: ["hero-dawn"] },
}
