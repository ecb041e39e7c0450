// The pictures and the lettering of "The Gift of the Magi", and which scene carries which.
import storyboard from "../../../templates/samples/story-gift-magi/storyboard.json" with { type: "json" }
import { serifTables } from "../paint/outlines.ts"
import type { Carried, Picture } from "../paint/source.ts"
import * as home from "./story-gift-magi/home.ts"
import {
  couchLaughing,
  couchTender,
  hair,
  short,
  shortPuzzled,
  shortSurprised,
  watch,
  watchAdmiring,
} from "./story-gift-magi/portraits.ts"
import { jeweler, jewelerPrice, sofronie, sofronieCut, toTheShop } from "./story-gift-magi/shops.ts"
import { broadway, magi, street } from "./story-gift-magi/streets.ts"
import { combs, combsGiven, combsTouched, gifts, table } from "./story-gift-magi/tabletops.ts"

/**
 * Names the story's paintings and pairs each scene module with the pictures and lettering tables
 * it carries. Two lists map picture names to painting functions, and these are merged into one
 * record without being called here. The modules then refer to pictures by the same names, and most
 * of their lettering is looked up in the storyboard, so new wording there reaches the tables
 * without an edit here. Module picture names are plain strings, so a misspelt one still passes the
 * type check.
 */
const WIDE = {
  table,
  street,
  flat: home.flat,
  "flat-in-love": home.flatInLove,
  "sofronie-way": toTheShop,
  sofronie,
  "sofronie-cut": sofronieCut,
  broadway,
  jeweler,
  "jeweler-price": jewelerPrice,
  "curls-curling": home.curlsCurling,
  curls: home.curls,
  "curls-listening": home.curlsListening,
  "curls-praying": home.curlsPraying,
  door: home.door,
  "door-still": home.doorStill,
  combs,
  "combs-given": combsGiven,
  "combs-touched": combsTouched,
  "embrace-looking": home.embraceLooking,
  embrace: home.embrace,
  magi,
  gifts,
}
const UPRIGHT = {
  watch,
  "watch-admiring": watchAdmiring,
  hair,
  short,
  "short-puzzled": shortPuzzled,
  "short-surprised": shortSurprised,
  couch: couchLaughing,
  "couch-tender": couchTender,
}

/**
 * Wide entries give no size, upright ones give 960 by 1720. Object.fromEntries lets the later
 * entry win, so a name used in both lists would silently end up as the upright picture.
 */
export const pictures: Record<string, Picture> = Object.fromEntries([
  ...Object.entries(WIDE).map(([name, paint]) => [name, { paint }]),
  // Painted in the pixels of a panel.
  ...Object.entries(UPRIGHT).map(([name, paint]) => [name, { paint, size: [960, 1720] }]),
])

/**
 * Added whole, whatever the storyboard says, so these modules have all ten digits even if their
 * texts hold only a few.
 */
const MONEY = "$0123456789."
const NUMERALS = "IVX "

/** The characters of a scene's texts, as the storyboard has them. */
function said(scene: string, ...keys: string[]): string {
  // The assertion hides a missing scene from the compiler: an unknown id makes find return
  // undefined, and reading component from it throws as this module loads.
  const props: Record<string, unknown> = storyboard.scenes.find(({ id }) => id === scene)!.component.params.props
  // A prop that is a list is flattened into its items. A key the scene lacks yields undefined,
  // which join turns into nothing, so a mistyped key loses its characters without an error.
  return keys.flatMap(key => props[key]).join("")
}

const carrying = (names: string[], texts: Parameters<typeof serifTables>[0]): Carried => ({
  pictures: names,
  tables: serifTables(texts),
})

/**
 * "gm-combs" passes an empty record and still gets tables, while "gm-embrace" skips the helper and
 * has no tables field at all.
 */
export const modules: Record<string, Carried> = {
  "gm-coins": carrying(["table"], { b: MONEY + said("coins", "month", "day"), i: `I${said("coins", "year")}` }),
  "gm-title": carrying(["street"], { b: said("title", "title", "byline") }),
  "gm-flat": carrying(["flat", "flat-in-love"], { b: said("flat", "rentTop"), i: said("flat", "rent", "him", "her") }),
  "gm-treasures": carrying(["watch", "watch-admiring", "hair"], {
    b: NUMERALS + said("treasures", "watchLabel", "hairLabel"),
    i: said("treasures", "heirloom"),
  }),
  "gm-sale": carrying(["sofronie-way", "sofronie", "sofronie-cut"], {
    b: MONEY + said("sale", "shop", "goods", "goods2"),
    i: said("sale", "price"),
  }),
  "gm-search": carrying(["broadway", "jeweler", "jeweler-price"], { b: MONEY + NUMERALS, i: said("search", "price") }),
  "gm-wait": carrying(["curls-curling", "curls", "curls-listening", "curls-praying"], { b: NUMERALS }),
  "gm-door": carrying(["door", "door-still"], { i: said("door", "notWords") }),
  "gm-combs": carrying(["combs", "combs-given", "combs-touched"], {}),
  "gm-reveal": carrying(["short", "short-puzzled", "short-surprised", "couch", "couch-tender"], {
    b: NUMERALS + said("reveal", "watchLabel", "hairLabel"),
  }),
  "gm-embrace": { pictures: ["embrace-looking", "embrace"] },
  "gm-magi": carrying(["magi", "gifts"], { b: said("magi", "credit"), i: said("magi", "line") }),
}
