// The boy who weighed an elephant: a picture book in gouache.
import type { Carried, Picture } from "../paint/source.ts"
import { gift, hook, officials, praise, steppingForward } from "./kids-elefon/court.ts"
import { boarding, painter, riverbank, sideView, sunset } from "./kids-elefon/river.ts"

/**
 * The keys are the names that modules refers to. Pictures that give no size, aspect or width leave
 * these to whoever reads the entry.
 */
export const pictures: Record<string, Picture> = {
  hook: { paint: hook },
  riverbank: { paint: riverbank },
  gift: { paint: gift },
  officials: { paint: officials },
  elefon: { paint: steppingForward },
  "side-bg": { paint: sideView, width: 1280 },
  "st-elephant": { paint: boarding, size: [1400, 1100], aspect: 1839 / 1276, width: 900 },
  "st-elefon": { paint: painter, size: [1200, 1200], aspect: 1262 / 1256 },
  praise: { paint: praise },
  moral: { paint: sunset },
}

/**
 * Each picture belongs to exactly one module. The names are plain strings, so the compiler does
 * not notice a misspelt one; rename them here and above together.
 */
export const modules: Record<string, Carried> = {
  "ef-open": { pictures: ["hook", "riverbank"] },
  "ef-court": { pictures: ["gift", "officials", "elefon"] },
  "ef-river": { pictures: ["side-bg", "st-elephant", "st-elefon"] },
  "ef-end": { pictures: ["praise", "moral"] },
}
