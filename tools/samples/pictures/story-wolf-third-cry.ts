// The pictures and the brush lettering of "The Boy Who Cried Wolf", and which scene carries which.
import { brushTable } from "../paint/outlines.ts"
import type { Carried, Picture } from "../paint/source.ts"
import * as places from "./story-wolf-third-cry/places.ts"
import * as scenes from "./story-wolf-third-cry/scenes.ts"

/**
 * The keys are the names by which the modules below ask for a picture. Those lists are plain
 * strings, so the compiler doesn't notice a name that is missing here.
 */
const PAINT = {
  "night-ridge": places.night,
  "boy-night-cry": scenes.nightCry,
  "night-lamb": scenes.holding,
  "morning-valley": places.morning,
  "boy-bored": scenes.bored,
  "village-work": scenes.fieldWork,
  "boy-idea": scenes.sly,
  "boy-shout-day": scenes.shouting,
  "villagers-run": scenes.charging,
  "second-arrival": scenes.three,
  "boy-terror": scenes.terror,
  "dusk-hill": places.dusk,
  "hilltop-arrival": scenes.searching,
  "hilltop-angry": scenes.leaving,
  "dusk-grass": places.darkGrass,
  wolf: scenes.wolf,
  "village-dusk": places.lane,
  "dawn-grandpa": scenes.found,
  "echo-valley": places.lookingBack,
}

/**
 * Only wraps each function; nothing is painted on loading.
 */
export const pictures: Record<string, Picture> = Object.fromEntries(
  Object.entries(PAINT).map(([name, paint]) => [name, { paint }]),
)

/** Of an em box whose upper left corner is the origin. */
const BASELINE = 870
/**
 * sort() reorders the array it is given, which is harmless as long as each call passes a fresh
 * list. For "wc-night" the result is boy-night-cry, night-lamb, night-ridge.
 */
const carrying = (names: string[], text = ""): Carried => ({
  pictures: names.sort(),
  tables: brushTable(text, BASELINE),
})

/**
 * A picture may be carried by several modules, as morning-valley is by three. The text lists the
 * characters to be brushed there; a module without lettering leaves it out. The tables are made on
 * loading, unlike the pictures.
 */
export const modules: Record<string, Carried> = {
  "wc-night": carrying(["night-ridge", "boy-night-cry", "night-lamb"], "狼来了"),
  "wc-day": carrying(["morning-valley", "boy-bored", "village-work", "boy-idea"], "三天前"),
  "wc-cry1": carrying(["boy-shout-day", "morning-valley", "villagers-run"], "第二天"),
  "wc-cry2": carrying(["boy-shout-day", "morning-valley", "second-arrival"], "第二天"),
  "wc-cry3": carrying(["boy-terror", "dusk-hill"], "第二天"),
  "wc-hill": carrying(["hilltop-arrival", "hilltop-angry"]),
  "wc-dusk": carrying(["dusk-hill", "dusk-grass", "wolf"], "第三天"),
  "wc-village": carrying(["village-dusk"]),
  "wc-dawn": carrying(["dawn-grandpa", "echo-valley"], "狼来了"),
}
