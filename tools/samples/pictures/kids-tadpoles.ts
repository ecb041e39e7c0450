// The tadpoles who look for their mother: watercolour, lit from above, with stickers that float in the water.
import type { Carried, Picture } from "../paint/source.ts"
import { animals } from "./kids-tadpoles/animals.ts"
import { lotus, pond, title } from "./kids-tadpoles/ponds.ts"
import { tadpoles } from "./kids-tadpoles/tadpoles.ts"

export const pictures: Record<string, Picture> = {
  title: { paint: title },
  pond: { paint: pond, width: 1800 },
  lotus: { paint: lotus },
  ...tadpoles,
  ...animals,
}

export const modules: Record<string, Carried> = { "kt-tale": { pictures: Object.keys(pictures) } }
