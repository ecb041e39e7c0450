// The pictures of the glasses advertisement, and which scene carries which.
import type { Carried, Picture } from "../paint/source.ts"
import { bike } from "./promo-ai-glasses/bike.ts"
import { kitchen } from "./promo-ai-glasses/kitchen.ts"
import { market } from "./promo-ai-glasses/market.ts"
import { rooftop } from "./promo-ai-glasses/rooftop.ts"
import { stage } from "./promo-ai-glasses/stage.ts"
import { street } from "./promo-ai-glasses/street.ts"
import { product, productFront } from "./promo-ai-glasses/studio.ts"
import { subway } from "./promo-ai-glasses/subway.ts"

const STUDIO = { product, "product-front": productFront }
/**
 * The keys become the names of the pictures, and modules below refers to them as plain strings, so
 * a key renamed here must be renamed there too. The picture "hook" is painted by street.
 */
const PLATES = { hook: street, bike, subway, kitchen, stage, market, rooftop }

const size = [1080, 1920] as const

/**
 * Both groups end up in one record, so a plate with the name of a studio picture would replace it.
 * Only the plates set a width.
 */
export const pictures: Record<string, Picture> = Object.fromEntries([
  ...Object.entries(STUDIO).map(([name, paint]) => [name, { paint, size, quality: 0.85 }]),
  ...Object.entries(PLATES).map(([name, paint]) => [name, { paint, size, width: 1080, quality: 0.88 }]),
])

export const modules: Record<string, Carried> = {
  "pg-hook": { pictures: ["hook"] },
  "pg-navigate": { pictures: ["bike"] },
  "pg-capture": { pictures: ["kitchen"] },
  "pg-notify": { pictures: ["subway"] },
  "pg-prompter": { pictures: ["stage"] },
  "pg-translate": { pictures: ["market"] },
  "pg-hero": { pictures: ["product", "product-front", "rooftop"] },
}
