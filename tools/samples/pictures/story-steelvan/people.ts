// John Henry and those around him, each written once.
import { between, blob, dry, fill, form, ink, leaf, oval, type Placing, place, times } from "../../paint/brush.ts"
import type { Cloth, Person } from "../../paint/figure.ts"
import { curls, parted } from "../../paint/wardrobe.ts"

/**
 * The body of a hammer's head and the light along it.
 */
export const [IRON, LIT] = ["#3a3f45", "#b8c0c4"]
const WOOD = ["#b98a52", "#6b4426"]

/** A work shirt with braces, open at the neck, over a belt. */
function shirt([colour, shadow, light]: Cloth, skin: string, braces: string): string {
  // These are painted over the cloth, in order. The wedge of skin comes before the two collar
  // strokes, which run along its edges and hide them. `skin` has to be the wearer's own tone, or
  // the open neck looks like a patch.
  const marks = [
    dry(13, ink("-104 40 34, -108 180 38, -92 300 30", light, 0.8), ink("112 70 50, 108 300 66", shadow, 0.85)),
    fill(blob("-14 -20!, 52 -14!, 34 74!"), skin),
    ink("-16 -18 7, 32 78 9!, 54 -12 7", light),
    ink("34 84 3, 36 290 3", shadow),
    times(3, i => fill(oval(44, 120 + i * 56, 4.5), "#e6d2ac")),
    ink("-56 -10 17, -74 130 17, -60 296 17", braces),
    ink("72 0 17, 90 130 17, 82 296 17", braces),
    times(3, i => ink(`${-30 + i * 34} ${210 - i * 10} 1, ${-44 + i * 40} 250 6, ${-50 + i * 44} 296 2`, shadow, 0.7)),
  ]
  // The hem lies at y 304, where the belt is inked over it afterwards; a new hem height needs the
  // belt and the buckle moved as well.
  const outline = "-38 -16!, 42 -10!, 104 24, 126 120, 116 220, 104 304!, -102 304!, -120 220, -130 110, -104 24"
  return (
    form(blob(outline), colour, ...marks) +
    ink("-102 304 26, 0 310 28, 104 304 26", "#3b2418") +
    fill(oval(30, 308, 13, 11), "#c99a4a")
  )
}

/** Tight curls, cut close to the head. */
function cropped(hair: string, shine: string) {
  // A tiny arch: thin at both ends, 3 thick in the middle and a few units higher there.
  const curl = () => {
    const [x, y] = [between(-66, 70), between(-112, -72)]
    return ink(`${x - 4} ${y + 2} 1, ${x} ${y - 4} 3, ${x + 5} ${y + 1} 1`, shine, 0.55)
  }
  // Everything that lies on the face side is in `front`, and those who call this add beard, cap or
  // hat to the end of it, so that these cover the curls.
  return {
    back: fill(oval(-22, -26, 80, 78), hair),
    front:
      fill(
        blob("-70 -36!, -94 -74, -72 -112, -22 -130, 30 -127, 74 -102, 92 -68, 86 -42!, 48 -60, 2 -64, -42 -54!"),
        hair,
      ) +
      times(15, i => {
        // Fifteen round tufts follow the upper half of an oval, since y grows downwards and the
        // sine is negative between 1.04 and 1.92 half turns. Tuft 7 has 1.481 half turns and lands
        // at about (-7, -122), the crown. They break up the smooth edge of the shape below them.
        const turn = Math.PI * (1.04 + i * 0.063)
        return fill(oval(-2 + 86 * Math.cos(turn), -64 + 58 * Math.sin(turn), 15), hair)
      }) +
      fill(blob("-46 -60!, -42 -28, -58 14!, -78 10, -92 -30, -80 -76!"), hair) +
      times(60, curl),
  }
}

/** A short beard, which leaves the mouth free. */
const beard = (hair: string) =>
  fill(blob("-64 26!, -46 46, -18 76!, 28 84, 62 72!, 82 26!, 86 60, 62 102, 24 116, -30 104, -62 74"), hair, 0.94) +
  ink("-2 56 3, 14 48 8, 30 47 6, 46 48 8, 58 55 3", hair, 0.94)

const bearded = (hair: string, shine: string) => {
  const { back, front } = cropped(hair, shine)
  return { back, front: front + beard(hair) }
}

/**
 * The order is colour, shadow, light, as `shirt` takes it apart.
 */
const DENIM: Cloth = ["#3b4a5c", "#232c3a", "#6d8094"]

/**
 * SHAKER and MOTHER start from a copy of this, the gang from SHAKER, and FATHER from FIRST, so a
 * change here reaches all of them except where they set the field themselves. The brows, the
 * trousers and the missing cuff, for instance, are the same for all of them.
 */
export const JOHN: Person = {
  skin: "#7a4a32",
  tan: "#4e2c1f",
  lips: "#4a211c",
  blush: 0.12,
  brows: "#20120e",
  // Hair and clothes are functions, so their random strokes are drawn when a figure asks for them
  // and not when the module loads.
  hair: () => bearded("#1f1512", "#5a4034"),
  // The second colour repeats `skin`, because an object literal can't read its own fields; keep
  // the two alike.
  clothes: () => shirt(["#b4482c", "#742a20", "#dd7c4c"], "#7a4a32", "#2c2320"),
  // His sleeves are torn off.
  sleeves: ["#7a4a32", "#4e2c1f", "#a8704c"],
  trousers: DENIM,
  arm: 92,
  cuff: null,
}

/** The shaker, who holds his steel. */
export const SHAKER: Person = {
  ...JOHN,
  skin: "#8d5a3e",
  tan: "#5c3626",
  hair() {
    const { back, front } = cropped("#2b1d18", "#5a4034")
    // The crown of the cap. The peak is added after it as a separate stroke, because it reaches x
    // 128, well beyond the crown's edge at 86.
    const cap = form(
      blob("-96 -52!, -94 -104, -40 -136, 30 -130, 78 -92, 86 -66!"),
      "#a08250",
      ink("-80 -70 12, 60 -84 12", "#6d5630"),
    )
    return { back, front: front + cap + ink("60 -72 10, 116 -62 14, 128 -54 6", "#6d5630") }
  },
  // The same cloth as `sleeves` below: arms and body are coloured separately, so the two have to
  // change together.
  clothes: () => shirt(["#8f8a6c", "#5c5842", "#c2ba90"], "#8d5a3e", "#4a3524"),
  sleeves: ["#8f8a6c", "#5c5842", "#c2ba90"],
  arm: 74,
}

/**
 * What is not set here comes from SHAKER, such as lips, trousers and arm. The skin goes both to
 * the person and to the shirt's open neck, and the cloth to shirt and sleeves, so neither pair can
 * drift apart.
 */
const gang = (skin: string, tan: string, cloth: Cloth, hat: string): Person => ({
  ...SHAKER,
  skin,
  tan,
  hair() {
    // `bareheaded` uses the same two tones to show a man's hair without the felt; change them in
    // both places.
    const { back, front } = cropped("#241814", "#54403a")
    // The brim is one stroke over the foot of the crown, 20 thick in the middle and thinner at the
    // ends. The dark band follows last.
    const felt =
      fill(blob("-78 -66!, -70 -140, -20 -158, 44 -146, 70 -78!"), hat) +
      ink("-136 -54 9, -40 -78 20, 60 -84 20, 126 -74 8", hat)
    return { back, front: front + felt + ink("-76 -82 10, 66 -92 10", "#1d1512", 0.6) }
  },
  clothes: () => shirt(cloth, skin, "#3a2a20"),
  sleeves: cloth,
})
export const FIRST = gang("#6b4230", "#452a1f", ["#5f6f6a", "#3c4844", "#8fa19a"], "#4a3826")
export const SECOND = gang("#d9a27c", "#a36f50", ["#8a6a48", "#5c4430", "#bd9668"], "#2f2a28")
export const THIRD = gang("#9a6848", "#68432f", ["#74506a", "#4a3246", "#a47c98"], "#6a5236")
/** Without their hats. */
export const bareheaded = (who: Person): Person => ({ ...who, hair: () => cropped("#241814", "#54403a") })

/**
 * Built without a copy of JOHN, so changes there don't reach him.
 */
export const SALESMAN: Person = {
  skin: "#efc3a0",
  tan: "#c68d6a",
  lips: "#96493c",
  blush: 0.5,
  brows: "#5a3420",
  hair() {
    const { back, front } = parted("#5a3420", "#9a6a44")
    // The red band is part of the crown, near its foot, and the brim is painted afterwards across
    // the lower edge.
    const hat = [
      form(
        blob("-66 -96!, -74 -236!, 66 -244!, 70 -104!"),
        "#2a2428",
        ink("-50 -110 12, -54 -226 10", "#6a6068"),
        ink("-74 -112 22, 74 -118 22", "#a33a2c"),
      ),
      ink("-116 -92 12, -20 -112 20, 60 -114 18, 118 -104 10", "#2a2428"),
    ]
    // Two thick halves, 10 and 9 wide, with a thinner 6 between them, in the tone of his hair and
    // brows.
    const moustache = ink("-8 56 2, 12 46 10, 30 50 6, 50 44 9, 66 54 2", "#5a3420")
    return { back, front: front + hat.join("") + moustache }
  },
  // The coat reaches down to y 560, far below the hem of a shirt at 304. Waistcoat and shirt front
  // are painted on it in that order. The shirt front ends in a point at y 120, and the four
  // buttons follow from 160 to 268, so they sit on the waistcoat alone.
  clothes: () =>
    form(
      blob("-36 -16!, 40 -10!, 100 30, 118 150, 116 330, 138 560!, -146 560!, -122 330, -128 150, -108 30"),
      "#4c4a66",
      dry(
        13,
        ink("-112 40 30, -122 300 34, -130 550 40", "#8482a8", 0.85),
        ink("112 120 60, 110 540 90", "#2c2a42", 0.8),
      ),
      fill(blob("-22 -14!, 52 -14!, 80 150, 80 320!, 46 292!, 14 320!, 0 150"), "#c89a3c"),
      fill(blob("-22 -14!, 52 -14!, 42 120!"), "#f6e9d2"),
      times(4, i => fill(oval(46, 160 + i * 36, 5), "#5b3a22")),
    ) +
    fill(leaf(30, 18, 46, 170, 30), "#a33a2c") +
    fill(leaf(30, 18, 46, 10, 30), "#a33a2c"),
  sleeves: ["#4c4a66", "#2c2a42", "#8482a8"],
  trousers: ["#6a6258", "#46403a", "#928878"],
  arm: 76,
}

export const MOTHER: Person = {
  ...JOHN,
  skin: "#8a573c",
  tan: "#5c3626",
  lips: "#7c3a34",
  blush: 0.25,
  lashes: true,
  hair() {
    const { back, front } = curls("#231713", "#54382c")
    // The scarf goes on top of the curls and leaves those below it in view.
    const scarf = form(
      blob("-104 -40!, -104 -112, -50 -156, 30 -150, 88 -104, 96 -56!, 40 -84, -30 -84"),
      "#d8b45c",
      ink("-100 -64 6, 0 -116 10, 90 -78 6", "#a67f30"),
    )
    return { back, front: front + scarf }
  },
  // The braces have the colour of the shirt itself, so they hardly show on her.
  clothes: () => shirt(["#dccaa6", "#a08c6a", "#f6ead0"], "#8a573c", "#dccaa6"),
  sleeves: ["#dccaa6", "#a08c6a", "#f6ead0"],
  arm: 64,
}
/**
 * FIRST's skin and shirt without the hat, whose place is taken by plain hair in John's dark tone.
 */
export const FATHER: Person = { ...FIRST, hair: () => cropped("#1f1512", "#54403a"), arm: 80 }

/** A sledge-hammer. Its handle runs from the origin, `long` to the right, where the head strikes downwards. */
export const sledge = (at: Placing, long = 400, size = 1) =>
  place(
    at,
    ink(`-50 0 ${17 * size}, ${long} 0 ${22 * size}`, WOOD[1]),
    ink(`-50 -4 ${6 * size}, ${long} -4 ${8 * size}`, WOOD[0]),
    form(
      blob(
        `${long - 34 * size} ${-78 * size}!, ${long + 34 * size} ${-78 * size}!, ${long + 42 * size} ${-50 * size}!, ${long + 42 * size} ${50 * size}!, ${long + 34 * size} ${78 * size}!, ${long - 34 * size} ${78 * size}!, ${long - 42 * size} ${50 * size}!, ${long - 42 * size} ${-50 * size}!`,
      ),
      IRON,
      ink(`${long - 24 * size} ${-70 * size} ${14 * size}, ${long - 26 * size} ${70 * size} ${14 * size}`, LIT, 0.9),
      ink(`${long - 40 * size} ${-50 * size} 4, ${long + 40 * size} ${-50 * size} 4`, "#16110d", 0.8),
      ink(`${long - 40 * size} ${50 * size} 4, ${long + 40 * size} ${50 * size} 4`, "#16110d", 0.8),
    ),
  )
