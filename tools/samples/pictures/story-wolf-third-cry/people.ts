// The boy, the villagers, the old man, and the animals, each written once.
import { between, blob, dry, fill, form, ink, leaf, oval, type Placing, place, puff, times } from "../../paint/brush.ts"
import type { Cloth, Person } from "../../paint/figure.ts"
import { gouache } from "../../paint/landscape.ts"

/**
 * Shared by the boy's hair and brows, the short beard, and the farmers who are given no other
 * hair, so a new value here recolours them together.
 */
const HAIR = "#2a1f22"

/** A tunic with a crossed collar, bound at the waist; `length` is how far down it reaches. */
function tunic([colour, shadow, light]: Cloth, trim: string, sash: string, length: number): string {
  // `length` moves only the hem's two corners and the lower ends of the strokes that run down to
  // it. The waist stays at y 262 and the two creases start at y 290, so `length` has to be well
  // above 290. The sash is joined on after the form, and so covers the end of the collar's long
  // band at y 256.
  return (
    form(
      blob(`-36 -14!, 40 -10!, 100 30, 116 150, 100 262, 126 ${length}!, -130 ${length}!, -104 262, -118 150, -106 30`),
      colour,
      dry(
        13,
        ink(`-98 40 30, -104 180 34, -112 ${length} 40`, light, 0.8),
        ink(`108 90 46, 100 250 60, 116 ${length} 70`, shadow, 0.85),
      ),
      fill(blob("-24 -18!, 32 -18!, 8 56!"), "#fff7e8"),
      ink("-36 -14 22, 8 96 22", trim),
      ink("42 -14 24, -6 110 24, -60 256 22", trim),
      ink(`10 290 3, 4 ${length} 8`, shadow, 0.8),
      ink(`70 290 2, 84 ${length} 6`, shadow, 0.6),
    ) + ink("-104 266 30, 0 276 32, 100 266 30", sash)
  )
}

export const BOY: Person = {
  skin: "#f3c49a",
  tan: "#cf9468",
  lips: "#b0503f",
  blush: 0.65,
  brows: HAIR,
  // The red band crosses the front piece, while its two tails hang in the back piece from about
  // (-96, -44), beside the band's left end at (-102, -44). Move the band and the tails together.
  hair: () => ({
    back:
      fill(oval(-22, -16, 86, 84), HAIR) +
      fill(leaf(-96, -46, 92, 166, 22), "#c8332a") +
      fill(leaf(-96, -42, 74, 140, 20), "#9c2620"),
    front:
      fill(oval(-18, -136, 28, 24), HAIR) +
      form(
        blob(
          "-58 14!, -80 6, -104 -44, -80 -100, -20 -126, 46 -120, 94 -82, 92 -44!, 62 -56, 22 -66, -20 -58, -44 -34!",
        ),
        HAIR,
        ink("-60 -96 1, -6 -112 6, 50 -102 1", "#6a5256", 0.8),
      ) +
      ink("-102 -44 17, -10 -82 19, 92 -50 17", "#c8332a"),
  }),
  // The hem at 400 reaches past y 380, where the SHORT legs begin; a shorter tunic would leave a
  // gap above the trousers. `sleeves` repeats these three colours and has to change with them.
  clothes: () => tunic(["#3a4c7a", "#24305a", "#6a80b4"], "#e8dcc0", "#c8332a", 400),
  sleeves: ["#3a4c7a", "#24305a", "#6a80b4"],
  trousers: ["#6a5a48", "#463a30", "#94826a"],
  arm: 60,
  cuff: "#e8dcc0",
}

/**
 * The seven straws start at x -130, -86 and so on up to 134, and meet at (0, -170), just under the
 * crown's tip. The middle one, at x 2, starts 6 higher.
 */
const straw = () =>
  fill(blob("-158 -46!, -60 -96, 0 -176!, 56 -100, 156 -56!, 60 -66, -40 -60"), "#d8b468") +
  times(7, i => ink(`${-130 + i * 44} ${-56 - (i === 3 ? 6 : 0)} 2, 0 -170 1`, "#a67f38", 0.7)) +
  ink("-156 -48 7, 0 -70 9, 154 -58 7", "#b08a42")

type Beard = "none" | "short" | "white"
/**
 * The Record type makes the compiler demand a drawing for each name in Beard. The short beard is
 * painted in HAIR, whatever hair colour its wearer is given.
 */
const beards: Record<Beard, string> = {
  none: "",
  short:
    fill(blob("-64 26!, -44 48, -18 78!, 28 86, 62 74!, 82 26!, 86 62, 60 104, 24 118, -30 104, -62 74"), HAIR, 0.92) +
    ink("0 55 3, 16 48 8, 30 47 6, 46 48 8, 58 55 3", HAIR),
  white:
    fill(blob("-60 34!, -36 56, -10 80!, 28 86, 60 76!, 80 36!, 84 90, 62 180, 26 236!, -10 178, -52 96"), "#f0ece2") +
    ink("30 48 6, 6 54 12, -16 76 3", "#f0ece2") +
    ink("32 48 6, 54 54 12, 72 76 3", "#f0ece2"),
}

function farmer(cloth: Cloth, beard: Beard, hat: boolean, skin = "#e6b088", hair = HAIR): Person {
  return {
    skin,
    tan: "#b97c56",
    lips: "#96493c",
    blush: 0.35,
    brows: beard === "white" ? "#e8e2d6" : HAIR,
    // The hat is joined on last, so that its brim crosses the hair instead of vanishing beneath
    // it.
    hair: () => ({
      back: fill(oval(-22, -16, 82, 80), hair),
      front:
        form(
          blob("-56 14!, -80 4, -102 -46, -78 -100, -20 -124, 46 -118, 92 -80, 88 -46!, 40 -68, -10 -66, -44 -36!"),
          hair,
        ) +
        fill(oval(-24, -132, 24, 20), hair) +
        beards[beard] +
        (hat ? straw() : ""),
    }),
    // 520 covers the tops of the grown-up legs, which begin at y 470 when running and at 480
    // otherwise.
    clothes: () => tunic(cloth, "#d8c8a4", "#5a4634", 520),
    sleeves: cloth,
    trousers: ["#5c564c", "#3c3832", "#86806e"],
    arm: 80,
    cuff: "#d8c8a4",
  }
}

/** The one who warns the boy. */
export const UNCLE = farmer(["#7a5238", "#4e3424", "#b08058"], "short", true)
export const WEAVER = farmer(["#4f7a6c", "#325048", "#86b09c"], "none", true, "#f0c4a0")
export const MILLER = farmer(["#8a7a4a", "#5c5030", "#bcae7a"], "none", false)
export const TANNER = farmer(["#6a5a86", "#443a5c", "#9a8ab4"], "short", false)
/**
 * The "white" beard turns the brows pale but not the hair, so the hair colour is passed as well.
 */
export const GRANDPA = farmer(["#8c8478", "#5e584e", "#c0b8a6"], "white", false, "#e8b890", "#e0dace")

/** A hoe whose handle runs from the origin, `long` to the right. */
export const hoe = (at: Placing, long = 420) =>
  place(
    at,
    ink(`-80 0 15, ${long} 0 16`, "#8a6440"),
    ink(`-80 -4 4, ${long} -4 5`, "#c49a64", 0.8),
    fill(blob(`${long - 16} -10!, ${long + 14} -10!, ${long + 26} 112!, ${long - 34} 112!`), "#5c666c"),
    ink(`${long - 30} 108 7, ${long + 22} 108 7`, "#c8d2d6"),
  )

/** Standing on the origin and facing left, about 150 wide. */
export function sheep(at: Placing, wool = "#f6f0e2", shade = "#b8ae9c"): string {
  const leg = (x: number) => ink(`${x} -40 13, ${x} -4 11`, "#4a3a30")
  // The legs come first and start at y -40, so that the fleece, which reaches down to about -32,
  // hides their tops.
  return place(
    at,
    [-40, -16, 24, 44].map(leg).join(""),
    gouache(
      form(puff(4, -74, 70, 42, 11), wool, dry(8, ink("-50 -40 26, 60 -44 30", shade, 0.7))),
      times(9, () => {
        // This range keeps the tufts inside the fleece, which is centred on (4, -74) and reaches
        // 70 sideways and 42 up and down.
        const [x, y] = [between(-46, 54), between(-96, -54)]
        return ink(`${x - 7} ${y} 1, ${x} ${y - 7} 3, ${x + 7} ${y} 1`, shade, 0.8)
      }),
      fill(blob("-60 -106!, -84 -100, -104 -72, -92 -56, -66 -62, -52 -84"), "#4a3a30"),
      fill(oval(-52, -112, 22, 14), wool),
      ink("-58 -100 12, -40 -92 5", "#3a2c24"),
      fill(oval(-80, -86, 3.6), "#f6f0e2"),
    ),
  )
}

/** A lamb in somebody's arms; its head is at the origin, its body to the right. */
export const lamb = (at: Placing, wool = "#f6f0e2", shade = "#b8ae9c") =>
  place(
    at,
    gouache(
      form(puff(96, 52, 100, 62, 12), wool, dry(9, ink("20 100 30, 180 96 36", shade, 0.7))),
      times(12, () => {
        const [x, y] = [between(30, 170), between(16, 86)]
        // The same little arch as on the sheep, but 18 wide instead of 14, for the larger fleece.
        return ink(`${x - 9} ${y} 1, ${x} ${y - 9} 4, ${x + 9} ${y} 1`, shade, 0.8)
      }),
      fill(blob("20 -30!, -24 -26, -54 8, -50 32, -20 36, 16 24"), "#54423a"),
      fill(oval(18, -36, 30, 20), wool),
      ink("14 -20 20, 46 -4 8", "#3e3028"),
      ink("-26 -2 2, -18 4 5, -8 0 2", "#f6f0e2"),
    ),
  )
