// The pictures of "John Henry, the Steel Driver", and which scene carries which.
import type { Carried, Picture } from "../paint/source.ts"
import * as inside from "./story-steelvan/inside.ts"
import * as outside from "./story-steelvan/outside.ts"

/**
 * The keys are the picture names that `modules` refers to; a renamed key has to be changed there
 * as well.
 */
const PAINT = {
  tunnel: inside.opening,
  "hero-wide": outside.hero,
  born: outside.born,
  west: outside.west,
  crew: inside.crew,
  mountain: outside.mountain,
  salesman: outside.salesman,
  face: inside.answer,
  "sv-up": inside.raised,
  "sv-down": inside.struck,
  fall: inside.rest,
  legacy: outside.legacy,
}

/**
 * Hands on the functions without calling them, so no picture is painted while this module loads.
 */
export const pictures: Record<string, Picture> = Object.fromEntries(
  Object.entries(PAINT).map(([name, paint]) => [name, { paint }]),
)

/**
 * A scene lists the pictures it needs; the race takes two, hammer up and hammer down.
 */
export const modules: Record<string, Carried> = {
  "sv-hook": { pictures: ["tunnel"] },
  "sv-title": { pictures: ["hero-wide"] },
  "sv-born": { pictures: ["born"] },
  "sv-west": { pictures: ["west"] },
  "sv-crew": { pictures: ["crew"] },
  "sv-mountain": { pictures: ["mountain"] },
  "sv-drill": { pictures: ["salesman"] },
  "sv-reply": { pictures: ["face"] },
  "sv-race": { pictures: ["sv-up", "sv-down"] },
  "sv-fall": { pictures: ["fall"] },
  "sv-legacy": { pictures: ["legacy"] },
}
