// The wearer and those whom she meets, each written once.
import { blob, dry, fill, form, ink, leaf, oval, times } from "../../paint/brush.ts"
import { type Arm, type Cloth, figure, limb, type Person } from "../../paint/figure.ts"
import { parted, swept } from "../../paint/wardrobe.ts"
import { glasses } from "./glasses.ts"

/**
 * The order is colour, shadow, light, as jacket() unpacks it. WEARER uses this one triple for both
 * coat and sleeves, so a change here keeps them matched.
 */
export const MUSTARD: Cloth = ["#f0b23c", "#c07a24", "#ffd884"]
const SHIRT = "#f7f1e4"
const [HAIR, GLOSS] = ["#33262c", "#7a5a58"]

/** A short coat, open over a light shirt, that goes on below the frame. */
function jacket([colour, shadow, light]: Cloth): string {
  // The order matters, as later marks cover earlier ones: shading first, then the shirt, then the
  // lapels over the shirt's slanting edges. The two last lines run down the shirt's long sides,
  // near x 8 and x 80, from y 150 to the hem.
  const marks = [
    dry(13, ink("-122 30 30, -136 300 34, -150 620 40", light, 0.85), ink("122 120 50, 116 600 90", shadow, 0.8)),
    fill(blob("-22 -14!, 52 -14!, 78 150, 80 640!, 8 640!, 0 150"), SHIRT),
    fill(blob("-40 -20!, -18 -12!, 12 150!, -40 96!, -30 70!, -62 48!"), shadow),
    fill(blob("50 -14!, 92 40!, 84 70!, 96 92!, 70 150!"), shadow),
    ink("8 150 3, 6 400 5, 8 640 4", shadow),
    ink("76 150 3, 82 400 5, 80 640 4", shadow),
  ]
  // The hem at y 640 is also where the shirt and the two edge lines end. If the coat is made
  // longer or shorter, those marks in the list above have to follow.
  return form(
    blob("-36 -16!, 40 -10!, 104 34, 126 160, 124 340, 136 640!, -146 640!, -128 340, -132 150, -112 34"),
    colour,
    ...marks,
  )
}

/** Cut at the chin, with a fringe. */
function bob() {
  // Only the front part of swept() is taken. The back is painted below, since this hair has to
  // stop near the chin.
  const { front } = swept(HAIR, GLOSS)
  const back = form(
    blob("-20 -122, 64 -108, 100 -40, 98 30, 84 74!, 40 60!, -40 90!, -112 96!, -124 20, -112 -60, -80 -106"),
    HAIR,
    times(4, i => ink(`${-84 - i * 8} -50 1, ${-100 - i * 4} 20 6, ${-96 - i * 3} 88 2`, GLOSS, 0.6)),
  )
  return { back, front }
}

/** On the drawn head, whose eyes are at (-6, 6) and (52, 6). */
const worn = () => glasses({ x: 27, y: 13, size: 0.98, yaw: 27, pitch: 0 })

export const WEARER: Person = {
  skin: "#f8d2b2",
  tan: "#e8b394",
  lips: "#c4534c",
  blush: 0.4,
  brows: HAIR,
  lashes: true,
  hair() {
    const { back, front } = bob()
    // The glasses are joined to the front hair and come last, so they lie over the fringe and go
    // wherever the front hair is put.
    return { back, front: front + worn() }
  },
  clothes: () => jacket(MUSTARD),
  sleeves: MUSTARD,
  arm: 66,
}

/** Her hand and sleeve as she sees them herself: from below the frame to what she holds. */
export function ownArm(who: Person, from: string, size: number, hand: Arm["hand"], bend = 0): string {
  const away = { through: limb("0 4000, 0 4100, 0 4200"), hand: "hidden" } as const
  // No x or y is given, so the place of the arm comes from the points in "from", and those are in
  // units of the given size.
  return figure(who, { at: { size }, near: { through: limb(from), hand, bend }, far: away }).near
}

const APRON = "#c84c3c"

export const KEEPER: Person = {
  skin: "#dca27a",
  tan: "#b0714e",
  lips: "#9a4a3c",
  blush: 0.3,
  brows: "#2e2226",
  hair() {
    const { back, front } = parted("#2e2226", "#6a4c46")
    // The dots follow the curve of the scarf, since their y sinks with the distance from the
    // middle: x -20 gives -94, and x -60 gives -86. The two leaves at the end are the knot's
    // tails, the darker one on top.
    const scarf = [
      form(
        blob("-98 -42!, -90 -104, -26 -142, 50 -136, 100 -84!, 96 -52, 20 -84, -50 -62"),
        APRON,
        ...[-60, -20, 24, 62].map(x => fill(oval(x, -98 + Math.abs(x) * 0.2, 8), "#ffe2b0")),
      ),
      fill(leaf(-92, -52, 60, 160, 26), APRON),
      fill(leaf(-92, -50, 54, 120, 24), "#a63a2e"),
    ].join("")
    const moustache = ink("6 52 3, 20 46 9, 32 50 7, 46 46 9, 58 52 3", "#2e2226")
    return { back, front: front + scarf + moustache }
  },
  // The apron's bib starts at y 110 and its straps at y 112, so that they overlap and no gap
  // shows. Bib and coat share the hem at y 460.
  clothes: () =>
    form(
      blob("-36 -16!, 40 -10!, 110 34, 134 160, 124 460!, -134 460!, -142 150, -118 34"),
      "#f3ead6",
      dry(12, ink("-118 30 30, -126 420 34", "#fffaf0", 0.8), ink("126 120 50, 112 420 80", "#cdb48e", 0.8)),
      fill(blob("-66 110!, 84 110!, 104 460!, -96 460!"), APRON),
      ink("-62 112 12, -30 -10 12", APRON),
      ink("80 112 12, 44 -8 12", APRON),
    ),
  sleeves: ["#f3ead6", "#cdb48e", "#fffaf0"],
  arm: 74,
}

/**
 * Each row holds skin, hair and cloth, in the order in which listener() unpacks it.
 */
const LOOKS = [
  ["#f6cfae", "#33262c", "#4f7fae"],
  ["#e3ab84", "#4a3026", "#d96f58"],
  ["#b87a54", "#1f1a20", "#5fa58a"],
  ["#f8d9bf", "#8a5a34", "#8a6cb4"],
  ["#edbf98", "#2a2a34", "#e8e0d0"],
  ["#8a5a40", "#1c181c", "#d98a9a"],
] as const

/** Somebody who listens, from the front. The head's middle is at (0, 0), and its radius about 50. */
export function listener(i: number): string {
  // The looks repeat after six, so 8 gives the third row. The number must be whole and not
  // negative, as a negative remainder finds no row and the unpacking throws.
  const [skin, hair, cloth] = LOOKS[i % LOOKS.length]
  // Three divides the six looks, so long hair belongs to fixed rows, the second and the fifth.
  // Listeners 1 and 7 are thus the same in every respect; another number of looks would mix hair
  // and colours more.
  const long = i % 3 === 1
  return [
    fill(blob("-34 54!, 34 54!, 92 84, 108 150, 112 300!, -112 300!, -108 150, -92 84"), cloth),
    fill(blob("-30 58!, 30 58!, 0 104!"), "#fff6e6", 0.85),
    long ? fill(blob("0 -62, 56 -40, 62 30, 54 84!, -54 84!, -62 30, -56 -40"), hair) : "",
    ink("0 36 38, 0 66 40", skin),
    fill(oval(0, 0, 43, 50), skin),
    fill(oval(-45, 6, 9, 12), skin),
    fill(oval(45, 6, 9, 12), skin),
    fill(
      blob(
        long
          ? "-50 10!, -56 -34, -20 -64, 26 -64, 56 -32, 50 10!, 38 -22, 6 -34, -34 -20"
          : "-46 -4!, -52 -38, -20 -62, 26 -60, 52 -36, 46 -4!, 36 -26, 0 -30, -36 -24",
      ),
      hair,
    ),
    fill(oval(-17, 4, 4.6, 6), "#33221f"),
    fill(oval(17, 4, 4.6, 6), "#33221f"),
    ink("-14 24 2, 0 31 4.5, 14 24 2", "#a2453c"),
    fill(oval(-27, 17, 9, 6), "#ec7f72", 0.35),
    fill(oval(27, 17, 9, 6), "#ec7f72", 0.35),
  ].join("")
}
