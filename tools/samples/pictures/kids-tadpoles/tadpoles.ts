// The five forms, at one scale. All face right.
import { blob, dry, fill, form, ink, oval, place, soft, times } from "../../paint/brush.ts"
import type { Picture } from "../../paint/source.ts"
import { eye, paint, smile, sticker } from "./sticker.ts"

type Skin = { coat: string; dark: string; light: string }
const BLACK: Skin = { coat: "#474d6b", dark: "#2b2e47", light: "#8d9ac6" }
const MOSS: Skin = { coat: "#5a6a5c", dark: "#38463d", light: "#a5bb8e" }
const OLIVE: Skin = { coat: "#77914a", dark: "#4d652f", light: "#c0d480" }
const GREEN: Skin = { coat: "#93bf44", dark: "#5f8a26", light: "#d4ea8c" }

/** The same stroke with all its widths reduced. */
const thinner = (stroke: string, k: number) =>
  stroke
    .split(",")
    .map(point => point.trim().split(" "))
    .map(([x, y, width]) => `${x} ${y} ${Number(width) * k}`)
    .join()

/** A rod of flesh in a fin that the water shines through. */
const tail = ([fin, rod]: readonly [string, string], { coat, dark, light }: Skin) =>
  paint(form(blob(fin), light, dry(12, ink("-700 30 30, -300 90 40, 0 120 40", coat, 0.8)))) +
  paint(ink(rod, dark), place({ y: -8 }, ink(thinner(rod, 0.6), coat)))

const LONG = [
  "40 -130!, -120 -104, -270 -132, -420 -96, -580 -84, -758 -150!, -690 -30, -580 64, -420 70, -270 104, -110 110, 40 130!",
  "0 0 180, -200 -10 96, -380 0 60, -560 -24 32, -728 -108 6",
] as const
const SHORT = [
  "40 -110!, -130 -92, -280 -104, -462 -140!, -410 -20, -300 62, -120 90, 40 110!",
  "0 0 170, -190 -6 84, -320 -20 44, -430 -100 6",
] as const

/** The round head that is all of a young tadpole. */
function head({ coat, dark, light }: Skin): string {
  const body = form(
    blob("0 -196, 130 -170, 214 -70, 222 50, 150 158, 10 196, -130 166, -206 60, -200 -70, -120 -166"),
    coat,
    dry(14, ink("-190 80 90, -40 190 100, 150 160 60", dark, 0.75)),
    dry(13, ink("-120 -120 30, 10 -162 48, 120 -128 24", light, 0.75)),
  )
  const face = [
    soft(9, fill(oval(-14, 62, 36, 24), "#f2806c", 0.75), fill(oval(186, 56, 24, 22), "#f2806c", 0.7)),
    eye({ x: 30, y: -34, r: 58 }),
    eye({ x: 158, y: -34, r: 48 }),
    smile(98, 62, 84, 10, "#fff3df"),
  ]
  return paint(body) + face.join("")
}

/** A leg that ends in webbed toes: a stroke, and where its foot lies. */
function leg(shank: string, x: number, y: number, turn: number, { coat, dark }: Skin, size = 1): string {
  const toes = times(3, i => ink(`0 0 20, ${44 + (i % 2) * 12} ${-24 + i * 24} 17`, dark))
  return paint(ink(shank, dark), ink(thinner(shank, 0.72), coat), place({ x, y, turn, size }, toes))
}

const hind = (skin: Skin) =>
  leg("-110 110 74, -196 166 54, -120 236 40, -146 286 32", -146, 290, 12, skin) +
  leg("-10 140 76, -72 210 56, 12 262 40, -6 300 32", -6, 304, 8, skin)

const front = (skin: Skin) => leg("128 128 44, 172 196 38, 150 268 30", 150, 272, 10, skin, 0.9)

/** A young frog, seated. */
function froglet(skin: Skin): string {
  const { coat, dark, light } = skin
  const body = form(
    blob("70 -120, 190 -30, 214 120, 170 262, 20 300, -190 296, -286 200, -250 60, -150 -50"),
    coat,
    dry(14, ink("-260 220 110, -60 300 90, 140 280 50", dark, 0.6)),
    dry(12, ink("-190 30 26, -60 -60 40, 60 -100 26", light, 0.8)),
    fill(blob("110 70, 196 60, 220 180, 160 300, 60 290, 60 170"), "#fdf8e2"),
    ...[
      [-180, 90, 24],
      [-110, 30, 18],
      [-90, 120, 15],
    ].map(([x, y, r]) => fill(oval(x, y, r, r * 0.8), dark, 0.55)),
  )
  const skull = form(
    blob("90 -306, 220 -270, 318 -180, 320 -80, 230 -10, 90 4, -50 -20, -112 -110, -80 -220, 0 -290"),
    coat,
    dry(12, ink("-90 -60 60, 60 10 50, 250 -20 40", dark, 0.5)),
    dry(11, ink("-30 -240 26, 90 -290 34", light, 0.8)),
    soft(8, fill(oval(10, -96, 36, 24), "#f2806c", 0.75), fill(oval(284, -104, 24, 22), "#f2806c", 0.7)),
  )
  return [
    leg("-150 200 120, -326 200 84, -250 300 52, -120 322 36", -120, 322, 0, skin, 1.1),
    paint(body),
    leg("130 120 60, 190 220 46, 180 312 34", 180, 320, 0, skin),
    leg("40 130 62, 56 230 48, 30 318 36", 30, 324, 0, skin),
    place(
      { y: 46 },
      paint(fill(oval(44, -284, 74, 70), coat), fill(oval(206, -278, 68, 64), coat), skull),
      eye({ x: 50, y: -288, r: 54 }),
      eye({ x: 210, y: -282, r: 48 }),
      smile(136, -112, 190, 12, "#4b6a1d"),
    ),
  ].join("")
}

/**
 * They are shown large and small. The browser halves a picture for a small one, step by step or at once, as it has drawn
 * larger ones before: both come out alike where three halvings leave whole sides.
 */
function swimmer(aspect: number, marks: () => string): Picture {
  let width = 456
  while (Math.round(width / aspect) % 8) width += 8
  return { ...sticker(aspect, marks), width }
}

export const tadpoles: Record<string, Picture> = {
  tad0: swimmer(2.41, () => tail(LONG, BLACK) + head(BLACK)),
  tad1: swimmer(1.8393, () => tail(LONG, BLACK) + hind(BLACK) + head(BLACK)),
  tad2: swimmer(1.8511, () => tail(LONG, MOSS) + hind(MOSS) + head(MOSS) + front(MOSS)),
  tad3: swimmer(1.3122, () => tail(SHORT, OLIVE) + hind(OLIVE) + head(OLIVE) + front(OLIVE)),
  tad4: swimmer(1.0545, () => froglet(GREEN)),
}
