// The girl, who is just six, and her mother. The girl wears pyjamas in the evening and a yellow dress by day.
import { blob, dry, fill, form, ink, oval, type Placing, place, times } from "../../paint/brush.ts"
import { type Cloth, type Face, figure, limb, type Person } from "../../paint/figure.ts"
import { star } from "./toy.ts"

const [HAIR, SHINE] = ["#4a2f2c", "#80564a"]
/**
 * A cloth is colour, shadow and light, in this order. shirt() unpacks it by position and the
 * scenes take entries 0 and 1 directly, so swapping two entries would turn the shading round.
 */
export const PYJAMAS: Cloth = ["#f0a391", "#c97468", "#f9c6b4"]
export const YELLOW: Cloth = ["#f6c95c", "#d39a36", "#fbe29a"]
const CARDIGAN: Cloth = ["#7fae9c", "#557f74", "#a9cfbd"]

/**
 * The origin is where the hair is tied, so turn swings the bunch about that point. The tie is
 * painted last and covers the root.
 */
const bunch = (x: number, y: number, turn: number) =>
  place(
    { x, y, turn },
    form(
      blob("0 -12!, 34 -18, 56 18, 44 66, 14 84!, -14 52, -18 14"),
      HAIR,
      ink("10 6 1, 26 30 6, 20 66 1", SHINE, 0.8),
    ),
    fill(oval(0, -4, 17, 14), "#ef8a6d"),
  )

/** A fringe and two short bunches. */
const girlsHair = () => ({
  back: [
    bunch(-86, 26, 32),
    bunch(92, 30, -24),
    fill(blob("-40 -116, 46 -112, 96 -52, 98 20, 84 48!, -84 54!, -112 10, -100 -66"), HAIR),
  ].join(""),
  front: form(
    blob(
      "-62 46!, -92 40!, -116 -4, -108 -68, -66 -112, -4 -126, 58 -110, 98 -64, 102 -2, 92 26!, 82 -14, 74 -34!, 48 -24, 26 -40!, -2 -26, -26 -38!, -50 -16, -56 14",
    ),
    HAIR,
    ink("-90 -30 1, -60 -82 11, 6 -100 9, 52 -86 1", SHINE, 0.8),
    ink("-30 -46 1, -16 -70 6, 10 -84 1", SHINE, 0.6),
    ink("46 -34 1, 44 -62 6, 30 -82 1", SHINE, 0.6),
  ),
})

/**
 * Nine stars stand in three rows, and the odd ones move 18 to the right to break the grid: the
 * first row falls at x = -76, 14 and 68, the second at -58, -4 and 86. The two collar flaps come
 * after the form, over its neckline.
 */
function shirt([colour, shadow, light]: Cloth): string {
  return (
    form(
      blob("-34 -8!, 34 -8!, 92 26, 104 140, 118 300!, -118 300!, -106 140, -92 26"),
      colour,
      dry(12, ink("-90 40 40, -112 290 50", light, 0.8), ink("100 40 44, 108 290 70", shadow, 0.8)),
      times(9, i => fill(star(-76 + (i % 3) * 72 + (i % 2) * 18, 70 + Math.floor(i / 3) * 78, 13), "#fff3dc", 0.85)),
    ) +
    fill(blob("-38 -14!, 6 22!, -28 44!, -54 8!"), "#fff7e6") +
    fill(blob("40 -14!, 6 22!, 36 44!, 54 8!"), "#fff7e6")
  )
}

export const girl = (cloth: Cloth): Person => ({
  skin: "#f9d3b0",
  tan: "#efbf9c",
  lips: "#c2574c",
  blush: 0.6,
  brows: HAIR,
  lashes: true,
  hair: girlsHair,
  // A function, so girl() itself paints nothing and the shirt is made anew at each call.
  clothes: () => shirt(cloth),
  sleeves: cloth,
  arm: 72,
})

const mothersHair = () => ({
  back:
    form(oval(-86, -66, 50, 46), HAIR, ink("-120 -80 1, -86 -98 6, -52 -76 1", SHINE, 0.8)) +
    fill(oval(-22, -10, 96, 90), HAIR),
  front: form(
    blob(
      "-58 12!, -84 8!, -106 10, -112 -36, -86 -94, -20 -122, 50 -112, 96 -66, 96 -4!, 78 -44, 40 -74!, 0 -48, -42 -30",
    ),
    HAIR,
    ink("26 -80 1, -34 -50 6, -88 -8 1", SHINE, 0.8),
    ink("10 -98 1, -50 -78 6, -98 -36 1", SHINE, 0.8),
    ink("46 -86 1, 74 -66 6, 90 -30 1", SHINE, 0.8),
  ),
})

export const MOTHER: Person = {
  skin: "#f6ccaa",
  tan: "#d99c78",
  lips: "#b94f4c",
  blush: 0.5,
  brows: HAIR,
  lashes: true,
  hair: mothersHair,
  // The pale blouse is laid over the cardigan, then the two dark strokes run down its edges and
  // cover the seam between them.
  clothes: () =>
    form(
      blob("-32 -12!, 34 -12!, 86 28, 100 150, 96 300, 116 420!, -116 420!, -104 290, -104 140, -88 28"),
      CARDIGAN[0],
      dry(12, ink("-90 30 40, -110 400 50", CARDIGAN[2], 0.8), ink("96 60 44, 108 400 70", CARDIGAN[1], 0.8)),
      fill(blob("-30 -16!, 40 -16!, 44 140, 52 420!, 2 420!, -2 140"), "#fff3dc"),
      ink("-30 -10 9, -4 140 10, 0 420 10", CARDIGAN[1]),
      ink("42 -10 7, 46 140 8, 54 420 8", CARDIGAN[1]),
    ),
  sleeves: CARDIGAN,
  trousers: ["#5b6286", "#3c4264", "#858cac"],
  arm: 66,
}

/**
 * These two marks are unknown to figure(); headOf takes them out and passes on the rest as the
 * face.
 */
type Look = Face & {
  /** A missing front tooth. */
  gap?: boolean
  tear?: boolean
}

const GAP = fill(blob("31 50!, 43 50!, 43 65!, 31 65!"), "#6e2a2a")
const TEAR = fill(blob("-8 26!, 2 44, -8 54, -18 44"), "#a9d2ee") + fill(oval(-11, 45, 2.6, 4), "#fff")

/** A head alone, by its centre. Its radius is about 90 times `size`. */
export function headOf(who: Person, at: Placing, { gap = false, tear = false, ...face }: Look): string {
  // figure() is given two arms, though just its head is kept. This tiny limb with a hidden hand
  // fills both places.
  const rest = { through: limb("0 0, 0 1, 0 2"), hand: "hidden" } as const
  const { head } = figure(who, { at: {}, face, near: rest, far: rest })
  // The shift to (6, -98) is undone by the one to (-6, 98) below, so the tooth and the tear are
  // measured from the centre of the head, at 0.94 of their size.
  const marks = place({ x: 6, y: -98, size: 0.94 }, gap ? GAP : "", tear ? TEAR : "")
  // Moving (6, -98) to the origin makes the head's centre land on the given place and lets it turn
  // about that centre. The marks are inside the same placing, so a flipped head carries its tear
  // along.
  return place(at, place({ x: -6, y: 98 }, head, marks))
}
