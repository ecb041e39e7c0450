// The pictures of the toy advertisement, and what the scenes must know of them: the toy's eyes, the flames, the panes.
import type { Carried, Picture } from "../paint/source.ts"
import * as days from "./promo-ai-toy/days.ts"
import * as eyes from "./promo-ai-toy/eyes.ts"
import * as nights from "./promo-ai-toy/nights.ts"

const { hello, story, end, sad, hug } = nights
const { hero, english, birthday, parent } = days
/**
 * The shorthand makes each function's name the name of its picture. The two modules also export
 * tables, such as PANES and FLAMES, so the paintings are picked by hand.
 */
const WIDE = { hello, story, end, sad, hug, hero, english, birthday, parent }

/**
 * The functions are only stored here, not called.
 */
export const pictures: Record<string, Picture> = Object.fromEntries(
  Object.entries(WIDE).map(([name, paint]) => [name, { paint }]),
)

/**
 * A table of one entry, made to be spread beside others. The type is plain text and the value
 * unknown, so the compiler doesn't check that they agree.
 */
const lit = (name: string, value: unknown) => ({ [name]: { type: "Eye[]", value } })

/**
 * The names under "pictures" have to be keys of the record above.
 */
export const modules: Record<string, Carried> = {
  "hh-night": { pictures: ["hello"], tables: lit("EYES_HELLO", eyes.HELLO) },
  "hh-hero": { pictures: ["hero"], tables: lit("EYES_HERO", eyes.HERO) },
  "hh-english": { pictures: ["english"], tables: lit("EYES_EN", eyes.ENGLISH) },
  "hh-memory": {
    pictures: ["birthday"],
    tables: { ...lit("EYES_BD", eyes.BIRTHDAY), FLAMES: { type: "[x: number, y: number][]", value: days.FLAMES } },
  },
  "hh-comfort": {
    pictures: ["sad", "hug"],
    tables: {
      ...lit("EYES_SAD", eyes.SAD),
      PANES: { type: "[x: number, y: number, width: number, height: number][]", value: nights.PANES },
    },
  },
  "hh-story": { pictures: ["story"], tables: lit("EYES_STORY", eyes.STORY) },
  "hh-parent": { pictures: ["parent"] },
  "hh-end": { pictures: ["end"] },
}
