// What the overview film opens on: scenes from the films that come with the product.
import { place } from "../paint/brush.ts"
import type { Carried, Picture } from "../paint/source.ts"
import { pictures as crow } from "./kids-crow-water.ts"
import { pictures as album } from "./qiyun-sting.ts"
import { pictures as magi } from "./story-gift-magi.ts"

/** A band of a square photo, as wide as the film's pictures. */
const band = (name: string, top: number) => () =>
  `<svg width="1920" height="1080" viewBox="0 ${top} 800 450">${album[name].paint()}</svg>`

const FILMS: Record<string, () => string> = {
  cat: band("cat", 190),
  embrace: magi.embrace.paint,
  camp: band("camp", 240),
  crow: () => crow.ground.paint() + place({ x: 700, y: 160, size: 0.8 }, crow["crow-carry"].paint()),
  street: magi.street.paint,
  beach: band("beach", 270),
  broadway: magi.broadway.paint,
  kite: band("kite", 150),
  magi: magi.magi.paint,
  summit: band("summit", 150),
}

export const pictures: Record<string, Picture> = Object.fromEntries(
  Object.entries(FILMS).map(([name, paint]) => [name, { paint, width: 480 }]),
)

export const modules: Record<string, Carried> = { "ov-type": { pictures: Object.keys(pictures) } }
