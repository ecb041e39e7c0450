// The boy by day, at dusk and by night, the villagers, and the wolf.
import { between, blob, box, dry, fill, form, glow, ink, oneOf, oval, place, soft, times } from "../../paint/brush.ts"
import { type Face, figure, limb, whole } from "../../paint/figure.ts"
import { gouache, hill, lampOver, shadow, sheet, sky } from "../../paint/landscape.ts"
import { BOY, GRANDPA, hoe, lamb, MILLER, sheep, TANNER, UNCLE, WEAVER } from "./people.ts"
import { DUSK, MORNING, NIGHT } from "./places.ts"
import { CUPPED, LONG, RUNNING, SHORT, standing, WALKING } from "./poses.ts"

/**
 * A list of its own, apart from the one with the same name in places.ts, so a change there doesn't
 * reach these hills.
 */
const GREENS = ["#3f6a3a", "#5c8444", "#2f5438", "#7c9a4c"]
/**
 * A function, so each scene gets a fresh layer of light. The day scenes put it last, over the
 * landscape and the people alike.
 */
const DAYLIGHT = () => lampOver(1600, 160, "#b4b0c8", 1.3, ["#fff8e4", "#fff0d4"])

/** A meadow from `y` down, with grass and flowers. */
function meadow(
  ridge: string,
  y: number,
  colours: readonly string[],
  blades: readonly string[],
  flowers = true,
): string {
  const blade = () => {
    const [bx, by] = [between(0, 1920), between(y + 20, 1080)]
    // Blades grow with their distance below `y`. For a meadow at 620 the size is about 9 at the
    // top and 41 at the bottom of the sheet, where a blade stands some 61 tall.
    const s = 8 + (by - y) / 14
    return ink(`${bx} ${by} ${s * 0.22}, ${bx + between(-s, s) * 0.5} ${by - s * 1.5} 1`, oneOf(blades), 0.6)
  }
  const flower = () => {
    // Flowers begin 60 below `y`, clear of the meadow's edge. `y` has to stay under 1000, or the
    // two ends of this range would change places.
    const [fx, fy] = [between(0, 1920), between(y + 60, 1060)]
    return fill(oval(fx, fy, 5, 4), oneOf(["#fff6d8", "#f6c84c", "#e88a7a"]))
  }
  // The ground is closed below the sheet, so `ridge` has to run from left to right. `y` isn't
  // taken from `ridge`: it only tells where grass and flowers may start, and should lie close to
  // the ridge's height.
  return gouache(
    form(blob(`-60 1120!, ${ridge}, 1980 1120!`), colours, times(300, blade), flowers ? times(50, flower) : ""),
  )
}

/**
 * Only the backdrop, joined from far to near and without a sheet of its own. It belongs at the
 * start of a scene, since whatever comes before it would be painted over.
 */
const dayCountry = () =>
  sky(MORNING.sky, 460, MORNING.cloud) +
  glow(1880, 40, 560, "#fff0b8", 0.8) +
  hill("0 420, 340 330, 760 420, 1180 320, 1560 400, 1920 300", MORNING.far) +
  hill("0 540, 460 480, 960 540, 1400 470, 1920 520", MORNING.mid, 130, 530, 90, GREENS)

const DAY_GRASS = ["#4f7c3a", "#6f9a48", "#2f5a30", "#8fb05a"]

/** Lying idle around (560, 600); a butterfly will come to (1180, 760). */
export const bored = () =>
  sheet(
    dayCountry(),
    meadow("0 640, 500 600, 1100 640, 1920 600", 620, MORNING.ground, DAY_GRASS),
    sheep({ x: 1500, y: 760, size: 0.9 }),
    sheep({ x: 1240, y: 700, size: 0.7, flip: true }),
    sheep({ x: 1720, y: 690, size: 0.66 }),
    shadow(760, 862, 420, 26),
    whole(BOY, {
      at: { x: 560, y: 746, turn: -80, size: 0.94 },
      face: { eyes: "lowered", mouth: "still", brows: 8, nod: 6 },
      near: { through: limb("-40 62, -150 30, -90 -90"), hand: "hidden" },
      far: { through: limb("50 60, 120 170, 96 262"), hand: "open", bend: 20 },
      legs: [limb("40 380, 190 500, 60 610"), limb("-38 380, -44 490, -44 600")],
    }),
    gouache(ink("596 640 5, 660 590 4, 720 596 3", "#7fa650"), fill(oval(726, 594, 10, 6), "#d8c060")),
    DAYLIGHT(),
  )

/** Farmers in the terraced fields; a chimney ends at (1120, 340). */
export function fieldWork(): string {
  const strip = (i: number) => {
    // The strips start 92 apart but are 110 to 164 deep, so each one covers the lower edge of the
    // one before and no gap shows. The sixth starts at 980 and runs past the bottom of the sheet.
    const y = 520 + i * 92
    return (
      form(
        blob(
          `-40 ${y + 30}!, 400 ${y - 10}, 960 ${y + 24}, 1500 ${y - 14}, 1960 ${y + 20}!, 1960 ${y + 140}!, -40 ${y + 150}!`,
        ),
        oneOf([
          ["#8cae54", "#5f8a40"],
          ["#c4b45c", "#8f8a40"],
          ["#7a9c4c", "#4f7a38"],
        ]),
        times(60, () => {
          const [x, up] = [between(0, 1920), between(20, 110)]
          // A stalk 20 tall that leans 3 to the right, thick at the root and thin at the tip.
          return ink(`${x} ${y + up} 4, ${x + 3} ${y + up - 20} 1`, "#3f6a34", 0.55)
        }),
      ) + ink(`-40 ${y + 28} 9, 400 ${y - 12} 8, 960 ${y + 22} 9, 1500 ${y - 16} 8, 1960 ${y + 18} 9`, "#a0854c", 0.8)
    )
  }
  const worker = (who: typeof UNCLE, x: number, y: number, size: number, flip: boolean) => {
    // The lean changes sign with `flip`. The same `at` goes to the figure and to the hoe, so both
    // are moved, scaled, turned and mirrored together.
    const at = { x, y, size, flip, turn: flip ? -16 : 16 }
    const body = figure(who, {
      at,
      face: { eyes: "lowered", mouth: "smile", nod: 8 },
      near: { through: limb("-44 66, 30 210, 150 210"), hand: "closed" },
      far: { through: limb("54 60, 150 150, 220 190"), hand: "closed" },
      legs: LONG,
    })
    // The hoe goes in before the near arm, so that this hand closes over the handle while the far
    // hand stays behind it. The handle passes through (130, 214), close to the near hand at (150,
    // 210); if the arm changes, the hoe has to be moved too.
    return body.far + body.body + body.head + place(at, hoe({ x: 130, y: 214, turn: 38 }, 330)) + body.near
  }
  // The workers are listed from the smallest and highest on the sheet to the largest and lowest,
  // so that nearer ones overlap those further off.
  return sheet(
    sky(MORNING.sky, 380, MORNING.cloud),
    hill("0 330, 400 240, 860 330, 1300 230, 1920 310", MORNING.far),
    hill("0 440, 500 390, 1000 440, 1500 380, 1920 420", MORNING.mid, 140, 430, 70, GREENS),
    gouache(
      fill(box(1108, 336, 24, 60), "#d8c6a0"),
      fill(box(1000, 420, 170, 90), ["#f4e8cc", "#d8c6a0"]),
      fill(blob("966 432!, 1010 372!, 1160 372!, 1204 432!"), "#5c6468"),
      fill(box(1070, 452, 34, 58), "#5a4434"),
    ),
    gouache(times(6, strip)),
    worker(MILLER, 1500, 470, 0.34, true),
    worker(WEAVER, 1060, 560, 0.42, false),
    worker(TANNER, 560, 600, 0.5, true),
    worker(UNCLE, 860, 740, 0.6, false),
    DAYLIGHT(),
  )
}

/** A close view; the light of the idea is in his eye at (812, 402). */
export const sly = () =>
  sheet(
    dayCountry(),
    meadow("0 760, 900 720, 1920 760", 740, MORNING.ground, DAY_GRASS),
    sheep({ x: 1560, y: 900, size: 1.3 }),
    whole(BOY, {
      at: { x: 667, y: 624, size: 2.4 },
      face: { eyes: "steady", mouth: "smile", brows: -14, nod: 0 },
      near: { through: limb("-40 62, 40 220, 96 70"), hand: "closed", bend: -20 },
      far: { through: limb("50 60, 110 200, 80 300"), hand: "hidden" },
    }),
    DAYLIGHT(),
  )

/** On a rock, his mouth at (1380, 262); the village lies below at the right. */
export const shouting = () =>
  sheet(
    dayCountry(),
    meadow("0 700, 500 660, 1000 700, 1500 860, 1920 960", 690, MORNING.ground, DAY_GRASS),
    gouache(
      form(
        blob("1060 1000!, 1110 850, 1230 796, 1420 800, 1540 860, 1610 1010!"),
        ["#b4a892", "#7a6e5c"],
        times(22, () =>
          ink(
            `${between(1100, 1560)} ${between(830, 980)} 2, ${between(1100, 1560)} ${between(830, 980)} 5`,
            "#5a5044",
            0.4,
          ),
        ),
      ),
    ),
    sheep({ x: 820, y: 880, size: 1.1 }),
    sheep({ x: 560, y: 800, size: 0.9, flip: true }),
    sheep({ x: 300, y: 900, size: 1.16 }),
    sheep({ x: 980, y: 770, size: 0.7 }),
    whole(BOY, {
      ...standing({ x: 1348, y: 296, size: 0.94 }),
      ...CUPPED,
      face: { eyes: "closed", mouth: "laugh", brows: 8 },
    }),
    DAYLIGHT(),
  )

/**
 * Position and size only; the pose, the face and the hoe are the same for all runners and come
 * from `run`.
 */
type Runner = [who: typeof UNCLE, x: number, y: number, size: number]

/** Everybody up the hill, hoes in their hands. */
export function charging(): string {
  const run = ([who, x, y, size]: Runner) => {
    const at = { x, y, size, flip: true, turn: -12 }
    // Both arms reach up and forward to a hoe that is held slantwise with its blade high. The near
    // hand, at (160, 60), meets the handle by the hoe's origin at (176, 44).
    const body = figure(who, {
      at,
      face: { eyes: "wide", mouth: "open", brows: -8 },
      near: { through: limb("-44 66, 60 190, 160 60"), hand: "closed" },
      far: { through: limb("54 60, 150 90, 190 -40"), hand: "closed" },
      legs: RUNNING,
    })
    return body.far + body.body + body.head + place(at, hoe({ x: 176, y: 44, turn: -62 }, 330)) + body.near
  }
  // The back row is about half the size of the front one. Two of its people run in the front row
  // as well, which makes four villagers look like a crowd.
  const back: Runner[] = [
    [MILLER, 1500, 420, 0.5],
    [WEAVER, 1180, 380, 0.52],
    [TANNER, 1730, 470, 0.56],
  ]
  // The largest runner comes last and so lies over the others. Keep the list in order of size when
  // adding to it.
  const front: Runner[] = [
    [WEAVER, 1420, 440, 0.86],
    [TANNER, 1010, 360, 0.92],
    [UNCLE, 560, 310, 1],
  ]
  // The back row is painted before the front one. The blurred dust comes after both, at y 980 to
  // 1080, so that it hides the running feet, and the daylight goes over everything.
  return sheet(
    dayCountry(),
    meadow("0 560, 500 620, 1000 720, 1500 800, 1920 860", 640, MORNING.ground, DAY_GRASS),
    ...back.map(run),
    ...front.map(run),
    soft(
      24,
      times(16, () =>
        fill(oval(between(200, 1800), between(980, 1080), between(60, 150), between(20, 46)), "#d8c49a", 0.4),
      ),
    ),
    DAYLIGHT(),
  )
}

/**
 * The standing pose for villagers who have reached the top; the callers choose only place, size,
 * direction and face. The hoe is included unless `withHoe` is false.
 */
const arriving = (who: typeof UNCLE, x: number, y: number, size: number, flip: boolean, face: Face, withHoe = true) => {
  const at = { x, y, size, flip }
  const body = figure(who, {
    at,
    face,
    near: { through: limb("-44 66, -70 220, 60 270"), hand: "closed" },
    far: { through: limb("54 60, 140 190, 150 300"), hand: "closed" },
    legs: LONG,
  })
  // A turn of -90 stands the hoe upright with its blade at the top: the handle runs from (168,
  // 640) up to (168, 130) in the figure's own measure. It passes the far hand at (150, 300) and is
  // painted over it, but under the near arm.
  return (
    body.far + body.body + body.head + (withHoe ? place(at, hoe({ x: 168, y: 560, turn: -90 }, 430)) : "") + body.near
  )
}

/** Only three; the head of the stern one is at (820, 260). */
export const three = () =>
  sheet(
    dayCountry(),
    meadow("0 700, 900 660, 1920 700", 690, MORNING.ground, DAY_GRASS),
    sheep({ x: 180, y: 830, size: 0.8 }),
    arriving(MILLER, 1290, 440, 0.86, true, { eyes: "steady", mouth: "sad", brows: -8 }),
    arriving(WEAVER, 430, 450, 0.84, false, { eyes: "steady", mouth: "sad", brows: 10 }),
    whole(UNCLE, {
      at: { x: 810, y: 364, size: 1.06 },
      face: { eyes: "steady", mouth: "open", brows: -18 },
      near: { through: limb("-44 66, -150 190, -70 270"), hand: "closed", bend: 10 },
      far: { through: limb("54 60, 190 130, 280 20"), hand: "closed", bend: 0 },
      legs: LONG,
    }),
    DAYLIGHT(),
  )

/** Out of breath on the hilltop, the first at (627, 230); the boy laughs at (1600, 520). */
export const searching = () =>
  sheet(
    dayCountry(),
    meadow("0 760, 700 700, 1300 690, 1920 760", 720, MORNING.ground, DAY_GRASS),
    sheep({ x: 1330, y: 820, size: 0.76 }),
    sheep({ x: 1800, y: 880, size: 0.9, flip: true }),
    arriving(TANNER, 1120, 400, 0.78, true, { eyes: "wide", mouth: "open", brows: 10 }),
    arriving(MILLER, 330, 420, 0.84, false, { eyes: "wide", mouth: "open", brows: 12 }),
    arriving(WEAVER, 900, 380, 0.88, false, { eyes: "wide", mouth: "still", brows: 12 }),
    arriving(UNCLE, 616, 334, 1.02, false, { eyes: "wide", mouth: "open", brows: 6 }),
    whole(BOY, {
      at: { x: 1612, y: 560, size: 0.84, flip: true, turn: 8 },
      face: { eyes: "laughing", mouth: "laugh", brows: 10, nod: -12 },
      near: { through: limb("-40 62, -10 210, 74 226"), hand: "open", bend: 10 },
      far: { through: limb("50 60, 150 90, 250 50"), hand: "closed" },
      legs: SHORT,
    }),
    DAYLIGHT(),
  )

/** Down again; the first one's head is near (667, 290), the feet that stamp at (700, 860). */
export function leaving(): string {
  // `brows` is the one part of the face that differs between the walkers. The more negative
  // numbers go to the larger, nearer men, up to -18 for the first.
  const walk = (who: typeof UNCLE, x: number, y: number, size: number, brows: number) => {
    const at = { x, y, size, flip: true }
    const body = figure(who, {
      at,
      face: { eyes: "closed", mouth: "sad", brows },
      near: { through: limb("-44 66, -120 190, -60 290"), hand: "closed" },
      far: { through: limb("54 60, 130 190, 170 260"), hand: "closed" },
      legs: WALKING,
    })
    // Here the hoe goes in before the body, unlike in the other scenes, because it is carried over
    // the shoulder. Its butt, near (173, 239), lies by the far hand at (170, 260), and the blade
    // end comes out behind the head. Painted later, the handle would cut across his chest and
    // face.
    return body.far + place(at, hoe({ x: 110, y: 190, turn: -142 }, 380)) + body.body + body.head + body.near
  }
  // The boy is painted first, small and high on the ridge, and the men follow from the furthest to
  // the nearest. The ridge falls towards the left, so the mirrored walkers go downhill.
  return sheet(
    dayCountry(),
    meadow("0 820, 500 740, 1000 640, 1500 540, 1920 480", 600, MORNING.ground, DAY_GRASS),
    whole(BOY, {
      at: { x: 1640, y: 330, size: 0.36, flip: true },
      face: { eyes: "laughing", mouth: "laugh", brows: 10 },
      near: { through: limb("-40 62, -10 210, 74 226"), hand: "open" },
      far: { through: limb("50 60, 150 90, 250 50"), hand: "closed" },
      legs: SHORT,
    }),
    sheep({ x: 1790, y: 560, size: 0.5 }),
    walk(MILLER, 1320, 330, 0.48, -10),
    walk(WEAVER, 1040, 350, 0.52, -12),
    walk(UNCLE, 690, 390, 0.58, -18),
    DAYLIGHT(),
  )
}

/** In terror, his eyes at (752, 292) and (908, 290), his mouth near (850, 392). */
export const terror = () =>
  sheet(
    sky(DUSK.sky, 660, DUSK.cloud),
    glow(1560, 420, 620, "#ffb070", 0.7),
    hill("0 620, 500 540, 1000 620, 1500 540, 1920 600", DUSK.far),
    hill("0 780, 700 720, 1400 770, 1920 700", DUSK.ground, 60, 760, 60, ["#3c2f4c", "#54405c"]),
    sheep({ x: 1500, y: 900, size: 1.1 }, "#e0b8ac", "#8a6a7c"),
    sheep({ x: 1760, y: 860, size: 0.9, flip: true }, "#e0b8ac", "#8a6a7c"),
    whole(BOY, {
      at: { x: 750, y: 530, size: 2.56 },
      face: { eyes: "wide", mouth: "shout", brows: 20 },
      near: { through: limb("-76 78, -150 176, -104 -10"), hand: "open", bend: 10 },
      far: { through: limb("50 60, 170 130, 186 0"), hand: "open", bend: -6 },
    }),
    lampOver(1500, 420, "#6a5486", 1, ["#ffe0c0", "#e8a890"]),
  )

/** Under the moon, his mouth at (629, 210). */
export const nightCry = () =>
  sheet(
    sky(NIGHT.sky, 800, NIGHT.cloud),
    times(110, () => fill(oval(between(0, 1920), between(0, 560), between(1, 2.8)), "#fff", between(0.3, 0.9))),
    glow(1240, 300, 560, "#c8d4f8", 0.7),
    fill(oval(1240, 300, 130), "#f4f2e4"),
    hill("0 760, 500 690, 1000 760, 1500 680, 1920 740", NIGHT.far),
    hill("0 880, 700 820, 1400 880, 1920 830", NIGHT.ground, 50, 880, 60, ["#16202f", "#1e2c3e"]),
    sheep({ x: 1250, y: 960, size: 0.8 }, "#a8b6d4", "#56648c"),
    sheep({ x: 1500, y: 980, size: 0.9, flip: true }, "#a8b6d4", "#56648c"),
    whole(BOY, {
      ...standing({ x: 592, y: 250, size: 1.1 }),
      ...CUPPED,
      face: { eyes: "wide", mouth: "shout", brows: 22, nod: -8 },
    }),
    lampOver(1100, 340, "#7c8cb8", 1, ["#eef2ff", "#a8bce4"]),
  )

/** He holds a lamb; a tear will shine at (742, 478), wool hangs in the thorns at the left. */
export function holding(): string {
  // (x1, y1) is the thick root and (x2, y2) the thin tip, so swapping them turns the branch round.
  // The stem bends 26 to the right at its middle.
  const thorn = (x1: number, y1: number, x2: number, y2: number) => {
    const spikes = times(12, i => {
      // The half step keeps spikes off both ends of the branch, with `u` running from about 0.04
      // to 0.96. Even spikes point left and odd ones right.
      const [u, side] = [(i + 0.5) / 12, i % 2 ? 1 : -1]
      // The spikes start on the straight line between the ends, not on the bent stem. On the
      // branch from (90, 1100) to (90, 330), the first one sits at about (90, 1068) and points to
      // (56, 1052).
      const [x, y] = [x1 + (x2 - x1) * u, y1 + (y2 - y1) * u]
      return ink(`${x} ${y} 6, ${x + side * 34} ${y - 16} 1`, "#141c2c")
    })
    return ink(`${x1} ${y1} 15, ${(x1 + x2) / 2 + 26} ${(y1 + y2) / 2} 12, ${x2} ${y2} 5`, "#141c2c") + spikes
  }
  // Built with `figure` instead of `whole`, because the lamb has to go between his parts. No legs
  // are given: at size 1.7 they would begin near y 1274, far below the sheet.
  const boy = figure(BOY, {
    at: { x: 742, y: 628, size: 1.7 },
    face: { eyes: "closed", mouth: "sad", brows: 20, nod: 12 },
    near: { through: limb("-76 78, -50 214, 146 150"), hand: "open", bend: -8 },
    far: { through: limb("50 60, 150 180, 190 110"), hand: "hidden" },
  })
  // The lamb comes after the head and before the near arm, so that it lies against his chest with
  // the arm around it. The thorns are painted before him and stay behind.
  return sheet(
    sky(NIGHT.sky, 800, NIGHT.cloud),
    times(90, () => fill(oval(between(0, 1920), between(0, 560), between(1, 2.8)), "#fff", between(0.3, 0.9))),
    glow(1600, 60, 420, "#c8d4f8", 0.7),
    fill(oval(1600, 60, 84), "#f4f2e4"),
    hill("0 720, 500 650, 1000 720, 1500 640, 1920 700", NIGHT.far),
    hill("0 860, 700 800, 1400 850, 1920 800", NIGHT.ground, 50, 850, 80, ["#16202f", "#1e2c3e"]),
    gouache(
      thorn(-20, 1080, 250, 120),
      thorn(90, 1100, 90, 330),
      thorn(260, 1100, 440, 380),
      thorn(120, 1090, 470, 860),
      thorn(0, 520, 300, 640),
    ),
    boy.far,
    boy.body,
    boy.head,
    lamb({ x: 846, y: 728, size: 1.15 }, "#d4dcf0", "#7a88a8"),
    boy.near,
    lampOver(1100, 360, "#7c8cb8", 1, ["#eef2ff", "#a8bce4"]),
  )
}

/** His head is around (960, 560), his eye at (892, 548), the light behind his back at (760, 330). */
export function wolf(): string {
  // Fills the box from (x, y), `w` by `h`, with short strokes that sweep to the right and fall by
  // 22. They are thickest in the middle, and `dx` sets their length.
  const fur = (x: number, y: number, w: number, h: number, count: number, colours: readonly string[], dx = 46) =>
    times(count, () => {
      const [fx, fy] = [between(x, x + w), between(y, y + h)]
      return ink(`${fx} ${fy} 1, ${fx + dx * 0.5} ${fy + 8} 6, ${fx + dx} ${fy + 22} 1`, oneOf(colours), 0.6)
    })
  // The dry orange strokes follow the upper edge of the back, where the glow at (760, 330) would
  // catch the fur. If the outline changes, they have to be moved with it.
  const back = form(
    blob("-80 1120!, -60 720, 120 500, 360 380, 580 320, 760 316, 880 370, 980 470, 1010 640, 960 820, 900 1120!"),
    ["#5a4a58", "#3a2e3e", "#1e1824"],
    fur(-40, 340, 980, 680, 260, ["#7a6674", "#2a2130", "#4a3c4a", "#95808a"]),
    dry(18, ink("60 520 30, 400 366 34, 780 322 34, 940 420 20", "#f0805a", 0.55)),
  )
  // The fur strokes are 34 long instead of 46, to suit the smaller shape. The pale muzzle is
  // painted after them, so no fur crosses it. The two high corners at (812, 372) and (968, 362)
  // are the ears.
  const head = form(
    blob(
      "800 560, 790 480, 812 372!, 872 440, 930 436, 968 362!, 1000 452, 1050 520, 1130 580, 1204 624, 1210 664, 1150 690, 1060 690, 980 730, 900 740, 830 670",
    ),
    ["#6a5866", "#4a3c4a", "#2a2230"],
    fur(800, 440, 260, 280, 90, ["#8a7684", "#2e2434", "#a8929a"], 34),
    fill(blob("940 660!, 1040 628, 1150 640, 1200 660!, 1150 684, 1060 690, 980 716"), "#b4a09c", 0.7),
  )
  // The back goes in before the head, which overlaps it. The insides of the ears, nose, mouth,
  // teeth and eye are placed in sheet coordinates on top of the head, so they don't follow if its
  // outline moves. The order within the face matters too: teeth over the line of the mouth, then
  // the iris, the pupil, and last the white spark.
  return sheet(
    sky(["#5c3a5c", "#b4505c", "#f08a54"], 620, "#d86a5c"),
    glow(760, 330, 620, "#ff8050", 0.7),
    hill("0 640, 500 560, 1000 640, 1500 560, 1920 620", ["#6a405c", "#4c3050"]),
    hill("0 800, 700 760, 1400 800, 1920 740", ["#3c2a40", "#241a2c"], 0),
    sheep({ x: 1640, y: 830, size: 0.42, flip: true }, "#e0b8ac", "#8a6a7c"),
    sheep({ x: 1750, y: 846, size: 0.46 }, "#e0b8ac", "#8a6a7c"),
    gouache(back),
    gouache(
      head,
      fill(blob("822 396!, 864 448, 846 476, 820 452"), "#2a1a24"),
      fill(blob("962 386!, 984 450, 950 456"), "#2a1a24"),
      fill(oval(1200, 630, 22, 18), "#120c14"),
      ink("1180 664 3, 1090 672 8, 1010 696 4", "#120c14"),
      fill(blob("1120 668!, 1134 668!, 1128 706!"), "#f4ead8"),
      fill(blob("1064 674!, 1080 672!, 1070 708!"), "#f4ead8"),
      fill(blob("1156 664!, 1168 664!, 1162 690!"), "#f4ead8"),
      ink("850 524 4, 892 520 13, 940 548 4", "#1a1219"),
      fill(blob("862 552!, 884 536, 912 540, 930 556!, 900 564, 878 562"), "#c8f06a"),
      fill(oval(896, 550, 5, 11), "#10140c"),
      fill(oval(901, 545, 3), "#fff"),
    ),
    lampOver(760, 340, "#5a3c5c", 1, ["#ffd8b8", "#e89880"]),
  )
}

/** The old man's lantern hangs at (473, 690), the sun is at (1800, 93). */
export function found(): string {
  // The far arm is stretched out to hold the lantern. Its end at (300, 130), scaled by 1.06 and
  // mirrored, comes to about (494, 598), next to the lantern's cord at (468, 604). If he is moved
  // or resized, the lantern has to be shifted by hand.
  const old = figure(GRANDPA, {
    at: { x: 812, y: 460, size: 1.06, flip: true },
    face: { eyes: "lowered", mouth: "smile", brows: 12 },
    near: { through: limb("-44 66, -70 220, -150 180"), hand: "open", bend: 6 },
    far: { through: limb("54 60, 190 140, 300 130"), hand: "closed", bend: 0 },
    legs: LONG,
  })
  // Taken apart like the old man, so that the lamb can go in before the near arm. That arm ends at
  // about (1075, 832), across the lamb's body.
  const boy = figure(BOY, {
    at: { x: 1200, y: 640, size: 0.96, flip: true },
    face: { eyes: "open", mouth: "sad", brows: 18, nod: -10 },
    near: { through: limb("-40 62, 0 210, 130 200"), hand: "open", bend: -8 },
    far: { through: limb("50 60, 140 170, 180 120"), hand: "hidden" },
    legs: SHORT,
  })
  // The old man is complete before the boy begins, so the boy would lie on top wherever they met.
  // The lamb is mirrored by the outer `place`, which turns its body to the left, the way the boy
  // faces. The lantern is painted after both figures and hangs in front of the hand.
  return sheet(
    sky(["#8a94c0", "#e0b8b8", "#ffe0a8"], 520, "#ffe8d0"),
    glow(1800, 93, 620, "#ffe8b0", 0.9),
    fill(oval(1800, 93, 52), "#fffbe4"),
    hill("0 520, 400 430, 860 520, 1300 420, 1920 480", ["#a8a0b8", "#c4b4b4"]),
    hill("0 640, 500 590, 1000 640, 1500 580, 1920 620", ["#7c8c78", "#8c9a78"], 110, 630, 80, [
      "#4f6a54",
      "#64805a",
      "#3c5448",
    ]),
    meadow("0 800, 900 760, 1920 800", 780, ["#86a070", "#5c7c54", "#3c5c44"], ["#4f7050", "#7c9a68", "#34503c"]),
    shadow(820, 1060, 200, 16),
    shadow(1200, 1060, 160, 14),
    old.far,
    old.body,
    old.head,
    old.near,
    boy.far,
    boy.body,
    boy.head,
    place({ x: 1140, y: 760, size: 0.66, flip: true }, lamb({ x: -40, y: 0 })),
    boy.near,
    gouache(
      ink("468 604 5, 473 640 4", "#5a4030"),
      ink("440 646 7, 506 646 7", "#5a4030"),
      form(
        blob("440 650!, 506 650!, 520 692, 506 734!, 440 734!, 426 692"),
        ["#ffd890", "#f09a4c"],
        ink("456 652 3, 446 692 3, 456 732 3", "#b4602c"),
        ink("490 652 3, 500 692 3, 490 732 3", "#b4602c"),
      ),
      ink("440 738 8, 506 738 8", "#5a4030"),
    ),
    lampOver(1300, 260, "#a8a0c0", 1.2, ["#fff4e0", "#ffe4c8"]),
  )
}
