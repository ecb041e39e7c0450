// The pictures and the lettering of "The Gift of the Magi", and which scene carries which.
import storyboard from "../../../templates/samples/story-gift-magi/storyboard.json" with { type: "json" }
import { serifTables } from "../paint/outlines.ts"
import type { Carried, Picture } from "../paint/source.ts"
import { curls, door, embrace, flat } from "./story-gift-magi/home.ts"
import { hair, onCouch, short, watch } from "./story-gift-magi/portraits.ts"
import { jeweler, sofronie } from "./story-gift-magi/shops.ts"
import { broadway, magi, street } from "./story-gift-magi/streets.ts"
import { combs, gifts, table } from "./story-gift-magi/tabletops.ts"

const WIDE = { table, street, flat, sofronie, broadway, jeweler, curls, door, combs, embrace, magi, gifts }
const UPRIGHT = { watch, hair, short, couch: onCouch }

export const pictures: Record<string, Picture> = Object.fromEntries([
  ...Object.entries(WIDE).map(([name, paint]) => [name, { paint }]),
  // Painted in the pixels of a panel.
  ...Object.entries(UPRIGHT).map(([name, paint]) => [name, { paint, size: [960, 1720] }]),
])

const MONEY = "$0123456789."
const NUMERALS = "IVX "

/** The characters of a scene's texts, as the storyboard has them. */
function said(scene: string, ...keys: string[]): string {
  const props: Record<string, unknown> = storyboard.scenes.find(({ id }) => id === scene)!.component.params.props
  return keys.flatMap(key => props[key]).join("")
}

const carrying = (names: string[], texts: Parameters<typeof serifTables>[0]): Carried => ({
  pictures: names,
  tables: serifTables(texts),
})

export const modules: Record<string, Carried> = {
  "gm-coins": carrying(["table"], { b: MONEY + said("coins", "month", "day"), i: `I${said("coins", "year")}` }),
  "gm-title": carrying(["street"], { b: said("title", "title", "byline") }),
  "gm-flat": carrying(["flat"], { b: said("flat", "rentTop"), i: said("flat", "rent", "him", "her") }),
  "gm-treasures": carrying(["watch", "hair"], {
    b: NUMERALS + said("treasures", "watchLabel", "hairLabel"),
    i: said("treasures", "heirloom"),
  }),
  "gm-sale": carrying(["sofronie"], { b: MONEY + said("sale", "shop", "goods", "goods2"), i: said("sale", "price") }),
  "gm-search": carrying(["broadway", "jeweler"], { b: MONEY + NUMERALS, i: said("search", "price") }),
  "gm-wait": carrying(["curls"], { b: NUMERALS }),
  "gm-door": carrying(["door"], { i: said("door", "notWords") }),
  "gm-combs": carrying(["combs"], {}),
  "gm-reveal": carrying(["short", "couch"], { b: NUMERALS + said("reveal", "watchLabel", "hairLabel") }),
  "gm-embrace": { pictures: ["embrace"] },
  "gm-magi": carrying(["magi", "gifts"], { b: said("magi", "credit"), i: said("magi", "line") }),
}
