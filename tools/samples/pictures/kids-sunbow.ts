// The archer and the ten suns. The scenes draw all suns, arrows, feathers and weather over these plates.

import { readFileSync } from "node:fs"
import { createRequire } from "node:module"
import { create, type Font } from "fontkit"
import { paper } from "../paint/brush.ts"
import { outlines } from "../paint/outlines.ts"
import type { Carried, Picture } from "../paint/source.ts"
import { fusang, village } from "./kids-sunbow/places.ts"
import { call, drawBow, drought, ending, green, hero, shooting, smile, villagers } from "./kids-sunbow/plates.ts"

/**
 * The marks are drawn when `paint` is called, not when the table below is built.
 */
const plate = (marks: () => string): Picture => ({ paint: () => paper(0.16, marks()) })

/**
 * The modules at the end name these keys again as plain strings, so a renamed picture has to be
 * renamed there too.
 */
export const pictures: Record<string, Picture> = {
  village: plate(village),
  fusang: plate(fusang),
  drought: plate(drought),
  green: plate(green),
  "sunbow-hero": plate(hero),
  "sunbow-call": plate(call),
  "sunbow-draw": plate(drawBow),
  "sky-shoot": plate(shooting),
  villagers: plate(villagers),
  "sunbow-smile": plate(smile),
  ending: plate(ending),
}

/**
 * Read while the module loads, so importing it fails if the font package isn't installed. An ES
 * module has no `require` of its own, hence `createRequire` to find the file inside the package.
 */
const brush = create(
  readFileSync(
    createRequire(import.meta.url).resolve(
      "@fontsource/ma-shan-zheng/files/ma-shan-zheng-chinese-simplified-400-normal.woff",
    ),
  ),
) as Font

/** The outlines of a module's lettering, each in a box of 1000 units whose baseline is its lower edge. */
function lettering(text: string) {
  // Keeps the path of each entry and drops the first value. The result is keyed by character, so
  // one that occurs twice in the text, such as 百, is stored once.
  const paths = Object.entries(outlines(brush, text, 1000)).map(([character, [, path]]) => [character, path])
  return { GLYPHS: { type: "Record<string, string>", value: Object.fromEntries(paths) } }
}

/**
 * Each module carries its own glyph table, even where two use the same text.
 */
export const modules: Record<string, Carried> = {
  "sb-sky": { pictures: ["village"], tables: lettering("后羿射日上古神话") },
  "sb-fusang": { pictures: ["fusang"], tables: lettering("金乌太阳神鸟扶桑") },
  "sb-land": { pictures: ["drought", "green"], tables: lettering("") },
  "sb-sunbow": {
    pictures: ["sunbow-hero", "sunbow-call", "sunbow-draw", "sky-shoot", "villagers", "sunbow-smile"],
    tables: lettering("后羿百发百中嗖一二三四五六七八九十"),
  },
  "sb-end": { pictures: ["ending"], tables: lettering("后羿射日上古神话") },
}
