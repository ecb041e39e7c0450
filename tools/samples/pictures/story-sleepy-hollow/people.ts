// The schoolmaster, the heiress, the rival and their neighbours, each written once.
import { blob, dry, fill, form, ink, leaf, oval, type Placing, place, times } from "../../paint/brush.ts"
import type { Cloth, Person } from "../../paint/figure.ts"
import { coat, curls, dress, parted, pinned, waistcoat } from "../../paint/wardrobe.ts"

export const [HAT, HAT_DARK, BAND] = ["#6a4a30", "#3a281c", "#d09a3a"]
/**
 * A Cloth is read by position: the coat below takes entry 0 as its ground, 1 for the dark strokes
 * on the right and 2 for the light ones on the left.
 */
const OLIVE: Cloth = ["#77764a", "#44452e", "#a9a673"]

/** The schoolmaster's hat, seen from the side, with the brim's middle on the origin. It is found again in the morning. */
export const hat = (at: Placing) =>
  place(
    at,
    form(blob("-64 -2!, -60 -70, -40 -92, 36 -94, 58 -72, 64 -4!"), HAT, ink("50 -88 26, 60 0 26", HAT_DARK, 0.8)),
    ink("-62 -14 22, 0 -8 22, 62 -16 22", BAND),
    ink("-138 8 9, -60 -2 22, 40 -4 22, 134 4 9", HAT_DARK),
    ink("-132 4 4, -50 -8 8, 30 -10 8, 126 0 4", HAT),
  )

/** Long, thin and stooping, with a nose like a weathercock. */
function ichabod(isOut: boolean): Person {
  return {
    skin: "#ecc9a4",
    tan: "#bd9068",
    lips: "#93503f",
    blush: 0.35,
    brows: "#54402c",
    // Nose and hat travel in the front layer of the hair. Pieces joined later in a string are
    // painted over earlier ones: the queue lies under the back hair, and the hat covers hair and
    // nose where they meet.
    hair() {
      const { back, front } = parted("#5c4630", "#94785a")
      const queue = ink("-70 30 30, -104 70 26, -116 130 8", "#5c4630") + fill(leaf(-98, 62, 46, 200, 20), "#2c3a4c")
      const nose =
        fill(blob("32 -6!, 50 4, 78 20, 98 32!, 80 44, 52 46, 34 40"), "#eeb490") +
        ink("98 33 2, 80 45 5, 52 47 3, 38 42 1", "#a8704e")
      return { back: queue + back, front: front + nose + (isOut ? hat({ x: -2, y: -64, size: 0.98, turn: -3 }) : "") }
    },
    // The neckcloth is added after the finished coat and so overlaps its neckline. The five
    // buttons sit 36 apart, at y 110, 146, 182, 218 and 254, which keeps them above the
    // waistcoat's lower points at 276 to 300.
    clothes: () =>
      form(
        blob("-30 -14!, 38 -10!, 82 28, 94 140, 84 290, 112 560!, -120 560!, -88 290, -100 140, -84 28"),
        OLIVE[0],
        dry(
          11,
          ink("-92 40 26, -96 280 28, -116 540 30", OLIVE[2], 0.85),
          ink("92 120 46, 80 300 46, 100 540 70", OLIVE[1], 0.85),
        ),
        fill(blob("-16 -12!, 48 -12!, 66 150, 56 300!, 34 276!, 10 300!, 6 150"), "#b98d4c"),
        times(5, i => fill(oval(38, 110 + i * 36, 4.5), "#5b3a22")),
        ink("8 210 3, 4 400 6, -4 560 4", OLIVE[1]),
      ) +
      fill(blob("-34 -26!, 34 6!, 62 -24!, 58 14, 30 40, -14 22"), "#f4ead2") +
      fill(leaf(34, 16, 74, 96, 26), "#f4ead2"),
    sleeves: OLIVE,
    arm: 60,
    cuff: "#f4ead2",
  }
}
export const ICHABOD = ichabod(false)
export const ICHABOD_OUT = ichabod(true)

const ROSE: Cloth = ["#b8434a", "#74242e", "#e68078"]
const CREAM: Cloth = ["#efe2c4", "#b39e7c", "#fffaf0"]

/**
 * One set of features for two pictures: `isBride` changes only the dress, the sleeves and the
 * wreath. Hair and clothes are functions, so their paint is made when a figure asks for it, not
 * when this module loads.
 */
function katrina(isBride: boolean): Person {
  return {
    skin: "#f6cfae",
    tan: "#cf9674",
    lips: "#b33c3c",
    blush: 0.75,
    brows: "#94642c",
    lashes: true,
    hair() {
      const { back, front } = pinned("#d39a3e", "#f6d488")
      // Five petals on a circle of radius 11, a fifth of a turn apart (1.257 is about 2π / 5): the
      // second lies 3.4 right of the middle and 10.5 below it. With a radius of 9 neighbours
      // overlap, and the yellow middle goes on last.
      const flower = (x: number, y: number) =>
        times(5, i => fill(oval(x + 11 * Math.cos(i * 1.257), y + 11 * Math.sin(i * 1.257), 9), "#fff8ee")) +
        fill(oval(x, y, 6), "#e8a23a")
      // Joined with an empty string, since an array added to the paint as it is would bring commas
      // with it.
      const wreath = isBride
        ? [
            [-84, -60],
            [-54, -94],
            [-12, -112],
            [34, -108],
            [72, -84],
          ]
            .map(([x, y]) => flower(x, y))
            .join("")
        : ""
      return { back, front: front + wreath }
    },
    // Has to choose by the same flag as `sleeves` below, or the arms would not match the bodice.
    clothes: seated =>
      isBride
        ? dress(CREAM, CREAM, "#d9a441", seated)
        : dress(ROSE, ["#3c5470", "#22324a", "#6c88a8"], "#f4ead2", seated),
    sleeves: isBride ? CREAM : ROSE,
    arm: 62,
  }
}
export const KATRINA = katrina(false)
export const BRIDE = katrina(true)

const RUSSET: Cloth = ["#8e3424", "#561a18", "#cc6a48"]

/** Broad and merry, with short black curls. */
export const BROM: Person = {
  skin: "#dba07a",
  tan: "#a06a4c",
  lips: "#8c3f36",
  blush: 0.5,
  brows: "#1d1412",
  hair() {
    const { back, front } = curls("#241a1a", "#5e4a48")
    const whiskers = ink("-68 -8 18, -66 20 12, -58 42 3", "#241a1a")
    return { back, front: front + whiskers }
  },
  clothes: () => coat(RUSSET, "#c99a44", "#2f4a54"),
  sleeves: RUSSET,
  trousers: ["#4a4038", "#2a2420", "#7a6c5c"],
  arm: 92,
}

const neighbour = (hair: string, shine: string, cloth: Cloth, vest: string): Person => ({
  skin: "#ecbf9c",
  tan: "#b98664",
  lips: "#9a4a40",
  blush: 0.6,
  brows: hair,
  hair: () => parted(hair, shine),
  clothes: () => waistcoat(cloth, vest),
  sleeves: ["#efe2c4", "#b39e7c", "#fffaf0"],
  arm: 80,
})
export const FARMER = neighbour("#b9b4ac", "#efece4", ["#3c5a54", "#22362f", "#6c948a"], "#a33a2c")
export const NEIGHBOUR = neighbour("#7a4a28", "#b07c48", ["#5a4a72", "#362c4a", "#8a7aa8"], "#c99a44")
/**
 * The spread comes first, so everything named after it wins; skin, lips, blush, lashes and arm
 * stay Katrina's, and a change to her there reaches the maid too.
 */
export const MAID: Person = {
  ...KATRINA,
  brows: "#5a3420",
  hair() {
    const { back, front } = pinned("#6a3e24", "#a06c44")
    const cap = form(
      blob("-108 -30!, -112 -96, -60 -142, 20 -142, 76 -104, 84 -66!, 20 -92, -50 -80"),
      "#fbf4e4",
      ink("-104 -50 6, -30 -98 6, 80 -80 5", "#cbbd9c"),
    )
    return { back, front: front + cap }
  },
  clothes: seated => dress(["#4f7068", "#2e4640", "#84a69c"], ["#4f7068", "#2e4640", "#84a69c"], "#f4ead2", seated),
  sleeves: ["#4f7068", "#2e4640", "#84a69c"],
}

/**
 * The handle is painted first: its ellipse spans x 14 to 54, and the mug, about 30 wide to each
 * side, hides the left part so that only a loop shows. The foam comes last and covers the rim at
 * -36.
 */
export const mug = (at: Placing) =>
  place(
    at,
    `<ellipse cx="34" cy="0" rx="20" ry="22" fill="none" stroke="#6a4a2c" stroke-width="9"/>`,
    form(
      blob("-30 -36!, 30 -36!, 26 38!, -26 38!"),
      ["#b98a54", "#7a5430"],
      ink("-22 -36 8, -20 38 8", "#e8c48c", 0.7),
    ),
    fill(oval(0, -38, 31, 11), "#fff6e0"),
  )
