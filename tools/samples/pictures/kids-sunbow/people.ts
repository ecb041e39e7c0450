// The archer and the villagers, each written once, and how they are put into a picture.
import { blob, dry, fill, form, ink, oval, type Placing, place, times, wash } from "../../paint/brush.ts"
import { type Cloth, type Face, figure, GOUACHE, type Limb, limb, type Person, type Pose } from "../../paint/figure.ts"

/**
 * Base, shadow and light, the order in which `robe` takes a cloth apart. The sleeves get the same
 * cloth as the robe so that arm and body match.
 */
const TEAL: Cloth = ["#2f7f86", "#1d545e", "#63b3b0"]
const OCHRE: Cloth = ["#d9964a", "#a8652c", "#f3c27c"]
const ROSE: Cloth = ["#c9656a", "#93424e", "#ea9a92"]
const EARTH: Cloth = ["#a37a54", "#6f4d34", "#cba77c"]
const LEAF: Cloth = ["#7f9f56", "#54733a", "#aecb80"]
const TROUSERS: Cloth = ["#6b5340", "#463427", "#927560"]
const RED = "#d93a2b"

/** Combed up into a knot that a ribbon holds. */
const topknot = (hair: string, shine: string, ribbon: string) => () => ({
  back: fill(oval(-26, -16, 88, 84), hair),
  front: [
    form(oval(-14, -150, 44, 46), hair, ink("-44 -160 3, -16 -182 9, 14 -164 3", shine, 0.8)),
    ink("-46 -112 12, -14 -122 16, 20 -114 12", ribbon),
    form(
      blob("-70 34!, -92 8, -108 -36, -84 -96, -20 -124, 46 -120, 88 -84, 96 -44!, 70 -62, 30 -74, -14 -62, -48 -30"),
      hair,
      ...[0, 1, 2].map(i =>
        ink(`${56 - i * 34} ${-74 - i * 4} 1, ${20 - i * 26} ${-100 + i * 4} 7, -14 -118 1`, shine, 0.7),
      ),
    ),
  ].join(""),
})

/** A robe that crosses over the breast, tied with a sash and open below the knee. */
const robe = ([colour, shadow, light]: Cloth, trim: string, sash: string, long = 600) =>
  [
    form(
      blob(`-38 -16!, 44 -10!, 106 34, 122 160, 108 270, 150 ${long}!, -152 ${long}!, -116 270, -132 150, -110 34`),
      colour,
      dry(
        13,
        ink(`-118 30 30, -122 280 34, -146 ${long} 46`, light, 0.85),
        ink(`116 110 50, 110 ${long} 90`, shadow, 0.8),
      ),
      times(4, i =>
        ink(`${-60 + i * 42} 300 1, ${-84 + i * 58} ${long * 0.72} 9, ${-100 + i * 68} ${long} 3`, shadow, 0.6),
      ),
    ),
    ink(`-132 ${long - 14} 20, 0 ${long - 4} 22, 132 ${long - 14} 20`, trim),
    fill(blob("-30 -16!, 54 -14!, 26 60!"), "#fff3de"),
    ink("-34 -18 24, 0 40 28, 78 176 26", trim),
    ink("50 -14 24, 34 26 26, 8 62 22", trim),
    ink("-112 262 44, 0 274 48, 108 262 44", sash),
    ink("30 280 22, 44 340 24, 34 400 18", sash),
  ].join("")

/**
 * Shared defaults, spread first in a person so that later fields win: the archer's `arm` of 80
 * replaces this 66, while the farmer keeps it.
 */
const someone = { blush: 0.6, arm: 66, lips: "#b4523e", brows: "#35262a" }

export const YI: Person = {
  ...someone,
  skin: "#f0bd92",
  tan: "#cb8a60",
  arm: 80,
  // `topknot` returns a function, so it is called at once here to get both layers and add to them.
  hair() {
    const { back, front } = topknot("#33262c", "#7a5f60", RED)()
    // Heavy brows, a moustache and a short beard on the chin.
    const bearded = [
      ink("-32 -20 4, -6 -31 11, 18 -24 4", "#33262c"),
      ink("42 -26 4, 60 -31 10, 78 -20 4", "#33262c"),
      ink("0 55 2, 16 48 8, 30 51 6, 44 48 8, 60 55 2", "#33262c"),
      fill(blob("16 84!, 46 84!, 44 108, 32 122, 20 108"), "#33262c"),
    ].join("")
    // The ends of the ribbon join `back` and stream out behind the head; the band goes last in
    // `front`, across the hair.
    return {
      back: back + ink("-90 -44 18, -140 -20 22, -190 30 10", RED),
      front: front + bearded + ink("-92 -34 18, -20 -70 22, 50 -74 22, 96 -50 16", RED),
    }
  },
  // The strap runs from shoulder to waist over the robe. The buckle comes last, at y 268, to sit
  // on the sash.
  clothes: () =>
    robe(TEAL, "#f2c45a", "#8a4a2c") +
    ink("-96 20 18, 0 130 20, 104 246 18", "#8a4a2c") +
    fill(oval(-2, 268, 24), "#f2c45a"),
  sleeves: TEAL,
  trousers: TROUSERS,
}

export const MOTHER: Person = {
  ...someone,
  skin: "#f8d0ae",
  tan: "#d99a74",
  lashes: true,
  hair: topknot("#4a3030", "#8f6a5c", "#f2c45a"),
  clothes: () => robe(ROSE, "#fbe3c0", "#7f9f56"),
  sleeves: ROSE,
  arm: 58,
}

export const FARMER: Person = {
  ...someone,
  skin: "#e8b083",
  tan: "#bf7d54",
  hair() {
    const { back, front } = topknot("#33262c", "#7a5f60", "#a37a54")()
    // The crown rises to y -200, just enough to cover the knot, whose top is at -196. It has to
    // come after the hair for that.
    const hat = form(
      blob("-190 -62!, -90 -110, -6 -200!, 90 -112, 186 -66!, 90 -44, -90 -42"),
      "#e9c06a",
      ...[0, 1, 2, 3, 4].map(i => ink(`-6 -196 1, ${-150 + i * 74} -56 6`, "#b98a3c", 0.7)),
      ink("-180 -62 8, 0 -40 10, 180 -66 8", "#b98a3c", 0.8),
    )
    return { back, front: front + hat }
  },
  clothes: () => robe(OCHRE, "#a8652c", "#6b5340"),
  sleeves: OCHRE,
  trousers: TROUSERS,
}

export const ELDER: Person = {
  ...someone,
  skin: "#f0c4a0",
  tan: "#c99470",
  brows: "#e8e2da",
  hair() {
    const { back, front } = topknot("#e4ded6", "#fffdf6", "#a37a54")()
    // It hangs to y 236, about 288 once `cast` has enlarged the head by 1.22. As the head is
    // painted over the body, the beard falls across the breast to the sash.
    const beard = form(
      blob("-14 74!, 30 66, 72 76!, 84 120, 50 190, 20 236!, 0 180, -26 120"),
      "#f1ece4",
      ink("10 96 2, 20 150 8, 20 220 2", "#c9c0b6"),
      ink("40 96 2, 44 140 8, 30 200 2", "#c9c0b6"),
    )
    // The moustache comes after the beard, whose upper edge it covers.
    return { back, front: front + beard + ink("2 60 5, 30 56 12, 62 60 5", "#f1ece4") }
  },
  clothes: () => robe(EARTH, "#6f4d34", "#c9b48c"),
  sleeves: EARTH,
  arm: 60,
}

/**
 * The two buns belong to `back`, so the head overlaps them; their ribbons are in front.
 */
const buns = (hair: string, ribbon: string) => () => ({
  back: fill(oval(-20, -14, 90, 86), hair) + fill(oval(-84, -104, 40), hair) + fill(oval(64, -112, 38), hair),
  front: [
    ink("-66 -78 14, -48 -92 14", ribbon),
    ink("40 -92 14, 56 -82 14", ribbon),
    fill(blob("-76 20!, -98 -10, -96 -66, -44 -112, 30 -112, 84 -70, 90 -30!, 60 -56, 10 -60, -40 -44, -60 -10"), hair),
  ].join(""),
})

export const GIRL: Person = {
  ...someone,
  skin: "#fad6b6",
  tan: "#dca27c",
  blush: 0.85,
  hair: buns("#3a2a2e", RED),
  // The hem is at 520 instead of 600, so more of the trousers shows. The three colours are
  // repeated in `sleeves` and have to be changed in both places.
  clothes: () => robe(["#f0a43c", "#c06f22", "#ffd07a"], "#fff3de", RED, 520),
  sleeves: ["#f0a43c", "#c06f22", "#ffd07a"],
  trousers: LEAF,
}

/**
 * Takes skin, tan and blush from the girl and replaces hair, robe, sleeves and trousers.
 */
export const BOY: Person = {
  ...GIRL,
  hair: topknot("#3a2a2e", "#7a5f60", "#f0a43c"),
  clothes: () => robe(LEAF, "#fff3de", "#d9964a", 520),
  sleeves: LEAF,
  trousers: TROUSERS,
}

/**
 * Hip, knee and ankle. The knees are at y 600, level with the hem of a full robe, so only the
 * shins show below it.
 */
export const STANDING: readonly Limb[] = [limb("46 340, 52 600, 52 836"), limb("-46 340, -52 600, -56 836")]

/**
 * `at` is required here, and what remains of the pose is handed on to `figure`.
 */
type Cast = Omit<Pose, "at"> & { at: Placing; head?: number; held?: string; inFar?: boolean }

/**
 * Heads are larger than life, those of children still more. What is `held` lies behind the near arm, or, `inFar`, behind
 * the far one.
 */
export function cast(who: Person, { at, head = 1.22, held = "", inFar = false, ...pose }: Cast): string {
  // `at` is set to nothing after the spread because the whole stack is placed once, at the end.
  // `layers` is left holding the head.
  const { far, body, near, ...layers } = figure(who, { ...pose, at: {} })
  // Enlarged about the neck, which is the origin, so a bigger head stays on its shoulders.
  const face = place({ size: head }, layers.head)
  // Later layers cover earlier ones. With `inFar` the arms change places, and the far arm comes to
  // the very front, over `held` and the face.
  return place(at, ...(inFar ? [body, near, face, held, far] : [far, body, face, held, near]))
}

const BOW_RED = "#d2382a"

/** A bow through the points of its stroke, and its string from end to end over `hand`. */
export function bow(course: string, width: number, hand?: readonly [number, number]): string {
  // The points are "x y" with exactly one space: a second space would give an empty piece, which
  // Number turns into a 0 in the place of y.
  const points = course.split(",").map(point => point.trim().split(" ").map(Number))
  const [first, last] = [points[0], points[points.length - 1]]
  // Widths for a stroke along the bow, with both tips at 0.45 of the middle: for a width of 24 and
  // k = 1 that is 24 and 10.8.
  const sized = (k: number) =>
    points.map(([x, y], i) => `${x} ${y} ${width * k * (i === 0 || i === points.length - 1 ? 0.45 : 1)}`).join()
  // With a hand the string bends there; without one it runs straight from tip to tip.
  const middle = hand ? `, ${hand[0]} ${hand[1]} ${width * 0.13}!` : ""
  // The string goes first, under the wood. The lighter red is narrower and shifted up and left, by
  // about 2 for a width of 24, which leaves a dark edge at the lower right. The knobs come last
  // and hide where string and bow meet.
  return [
    ink(`${first[0]} ${first[1]} ${width * 0.13}${middle}, ${last[0]} ${last[1]} ${width * 0.13}`, "#fff6e2"),
    wash(GOUACHE, ink(sized(1), "#8f1f18"), place({ x: -width * 0.08, y: -width * 0.1 }, ink(sized(0.72), BOW_RED))),
    place({ x: -width * 0.16, y: -width * 0.22 }, ink(sized(0.16), "#ff9a7c", 0.9)),
    ...[first, last].map(([x, y]) => fill(oval(x, y, width * 0.42), "#f2c45a")),
  ].join("")
}

/** A white arrow that points to the right from (0, 0). */
export const arrow = (length: number, k = 1) =>
  [
    ink(`0 0 ${9 * k}, ${length} 0 ${9 * k}`, "#fdf6e6"),
    fill(
      blob(`${length + 34 * k} 0!, ${length - 6 * k} ${-15 * k}!, ${length + 4 * k} 0!, ${length - 6 * k} ${15 * k}!`),
      "#dfe6ea",
    ),
    fill(
      blob(
        `${50 * k} 0!, ${34 * k} ${-20 * k}!, ${-8 * k} ${-20 * k}!, ${8 * k} 0!, ${-8 * k} ${20 * k}!, ${34 * k} ${20 * k}!`,
      ),
      "#fffdf6",
    ),
  ].join("")

/** A quiver on the back: it lies behind the figure. */
export const quiver = (at: Placing) =>
  place(
    at,
    ...times(5, i =>
      place(
        { x: -34 + i * 17, y: -20, turn: -90 + (i - 2) * 5 },
        ink("0 0 7, 96 0 7", "#fdf6e6"),
        fill(blob("120 0!, 112 -15!, 70 -13!, 62 0!, 70 13!, 112 15!"), i % 2 ? "#fffdf6" : "#f0e8da"),
      ),
    ),
    wash(
      GOUACHE,
      form(
        blob("-56 -40!, 54 -40!, 46 270!, -46 270!"),
        "#8a4a2c",
        dry(10, ink("40 -20 30, 34 260 30", "#55291a", 0.8)),
      ),
    ),
    ink("-56 -30 18, 0 -24 20, 54 -30 18", "#f2c45a"),
  )

/** How the archer stands with his bow drawn: where the string is held, and the arrow's angle. */
export function drawing(at: Placing, angle: number, face: Face, legs: readonly Limb[] = []): string {
  const [cos, sin] = [Math.cos((angle * Math.PI) / 180), Math.sin((angle * Math.PI) / 180)]
  // The point where the string is held, measured from the neck. Bow, arrow and both hands are
  // worked out from it, so moving it moves them together.
  const [hx, hy] = [4, 26]
  // Turns (u along the arrow, v across it) into the figure's coordinates. As y grows downwards, a
  // negative angle aims up: at -30, along(250, 0) is about (220.5, -99).
  const along = (u: number, v: number): readonly [number, number] => [hx + u * cos - v * sin, hy + u * sin + v * cos]
  // The grip, 250 ahead of the string hand, just past the belly of the bow at 246, so that the
  // fist closes on the wood.
  const [gx, gy] = along(250, 0)
  // Six points mirrored about the arrow's line, with the tips drawn back to u 60. They are joined
  // by single spaces and commas, as `bow` expects.
  const course = [
    [60, -230],
    [190, -170],
    [246, -60],
    [246, 60],
    [190, 170],
    [60, 230],
  ]
    .map(([u, v]) =>
      along(u, v)
        .map(n => n.toFixed(1))
        .join(" "),
    )
    .join()
  // The arrow starts at the string hand and shares the bow's turn. Its tip is at 318 + 34 = 352,
  // about 100 beyond the grip.
  const weapon = bow(course, 24, [hx, hy]) + place({ x: hx, y: hy, turn: angle }, arrow(318))
  // The drawing elbow sinks as the aim rises: at -30 its y is 40 + 30 = 70. The other arm bends at
  // the midpoint between shoulder and grip, lowered by 14, and its wrist stops 30 short of the
  // grip to leave room for the hand.
  const layers = figure(YI, {
    at: {},
    face,
    legs,
    near: { through: limb(`-70 62, -176 ${40 + sin * -60}, ${hx - 34} ${hy + 16}`), hand: "closed", handSize: 0.9 },
    far: {
      through: limb(`70 62, ${(70 + gx) / 2} ${(62 + gy) / 2 + 14}, ${gx - 30 * cos} ${gy - 30 * sin}`),
      hand: "closed",
    },
  })
  // `cast` isn't used because the weapon has to lie over the far arm yet under the head and the
  // drawing hand. The round patch follows the elbow: at -30 it sits at y 71, beside the elbow at
  // 70, so a change to the elbow's formula needs the same change there.
  return place(
    at,
    quiver({ x: -96, y: 40, turn: -18 }),
    layers.body,
    layers.far,
    weapon,
    place({ size: 1.22 }, layers.head),
    // The sleeve turns back on itself here.
    fill(oval(-180, 46 - sin * 50, 33), TEAL[0]),
    layers.near,
  )
}
