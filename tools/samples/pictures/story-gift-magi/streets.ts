// The city by night: the street of the title, the shopping street, and the wise men over its roofs.
import {
  between,
  blob,
  box,
  dry,
  fill,
  form,
  glow,
  ink,
  leaf,
  oneOf,
  oval,
  type Placing,
  place,
  soft,
  times,
} from "../../paint/brush.ts"
import { limb, whole } from "../../paint/figure.ts"
import { AFTERNOON, flakes, house, NIGHT, passer, skyline, snowcap, snowfield, streetLamp } from "./city.ts"
import { BRASS, darkEdges, gouache, outdoors, SNOW } from "./light.ts"
import { DELLA_OUT } from "./people.ts"
import { garland } from "./props.ts"

/**
 * The fill reaches 20 below `horizon`, so that ground or roofs painted there leave no gap. A
 * horizon of 280 or less would turn the range of cloud heights round.
 */
function sky(horizon: number, hour = NIGHT): string {
  // Clouds stay at least 200 above the horizon: for 780 their centres lie between y 80 and 580.
  // Their colour does not depend on `hour`, and the low opacity lets them take on the tone of the
  // sky behind.
  const cloud = () =>
    fill(oval(between(0, 1920), between(80, horizon - 200), between(200, 420), between(14, 36)), "#6f7cb0", 0.2)
  // A function is passed for the clouds, so each of the nine draws its own position and size.
  return gouache(fill(box(-20, -20, 1960, horizon + 40), hour)) + dry(16, times(9, cloud))
}

/** The lamps are the scene's `LAMPS`; the sky is left to the title. */
export const street = () =>
  outdoors(
    sky(780),
    flakes(0, 0, 1920, 560, 90),
    gouache(skyline(420, 1500, 570, 790, "#67709f", 0.7), skyline(600, 1320, 660, 790, "#4c5688", 0.55)),
    snowfield(770),
    gouache(
      house({ x: 690, y: 786, size: 0.42 }, 3, "#55507a"),
      house({ x: 1130, y: 786, size: 0.42 }, 3, "#55507a"),
      house({ x: 545, y: 800, size: 0.62 }, 3, "#5a4668"),
      house({ x: 1225, y: 800, size: 0.6 }, 3, "#4a4870"),
    ),
    gouache(
      house({ x: 350, y: 820, size: 0.84 }, 3, "#613f56"),
      house({ x: 1365, y: 820, size: 0.82 }, 3, "#613f56"),
      house({ x: 1555, y: 844, size: 1 }, 3, "#443c60"),
      house({ x: 130, y: 844, size: 0.96 }, 3, "#443c60"),
    ),
    gouache(
      house({ x: -150, y: 880, size: 1.2 }, 4, "#54323f"),
      house({ x: 1780, y: 880, size: 1.2 }, 4, "#54323f"),
      ink("-20 890 50, 300 850 30, 780 790 10", "#c4cce6"),
      ink("1940 890 50, 1600 850 30, 1140 790 10", "#c4cce6"),
    ),
    soft(
      3,
      ...[-1, 1].map(side =>
        ink(`${960 + side * 14} 780 2, ${990 + side * 60} 900 8, ${1060 + side * 150} 1090 20`, "#4c5a92", 0.6),
      ),
    ),
    streetLamp(1090, 700, 792, 0.26),
    streetLamp(752, 690, 800, 0.3),
    streetLamp(1140, 690, 812, 0.34),
    streetLamp(325, 590, 868, 0.56),
    streetLamp(250, 572, 892, 0.64),
    passer({ x: 900, y: 820, size: 0.3 }, "man", "#39406a"),
    passer({ x: 1270, y: 900, size: 0.62, flip: true }, "woman", "#6c3448"),
    passer({ x: 1326, y: 902, size: 0.62, flip: true }, "man", "#2c3a58"),
    passer({ x: 560, y: 920, size: 0.68 }, "man", "#3c3450"),
    streetLamp(1470, 630, 950, 0.8),
    streetLamp(738, 598, 1000, 1),
  )

/**
 * Each entry is a function, so two shops with the same wares still draw their own colours and
 * offsets. Coordinates start at the lower left corner of a pane 320 wide and 270 high, with
 * negative y going up. In the second entry the tiers widen by 18 to either side, and the sway of
 * the ornaments grows with i, from 0 at the top to at most 66 at the twelfth. The third needs one
 * hat colour for each of its three stands.
 */
const WARES = [
  () =>
    times(4, i =>
      place(
        { x: 50 + i * 72, y: -between(0, 30) },
        fill(box(-28, -70, 56, 110), oneOf(["#b5484a", "#4f7390", "#4c7c52"])),
        fill(box(-4, -70, 8, 110), "#fbeed8"),
      ),
    ),
  () =>
    times(4, i =>
      fill(
        blob(`160 ${-230 + i * 44}!, ${200 + i * 18} ${-150 + i * 48}!, ${120 - i * 18} ${-150 + i * 48}!`),
        "#2f5a44",
      ),
    ) + times(12, i => fill(oval(160 + between(-6, 6) * i, -190 + i * 15, 7), oneOf(["#d8453e", "#fff3cf"]))),
  () =>
    times(3, i =>
      place(
        { x: 66 + i * 94, y: -90 - (i % 2) * 50 },
        ink("0 0 7, 0 150 7", "#6b4430"),
        fill(box(-24, -46, 48, 46), ["#3a2a38", "#7c2f3c", "#3f5f73"][i]),
        ink("-40 0 9, 40 0 9", "#2a1c28"),
      ),
    ),
]

/** A lit shop, 440 wide, that stands on its lower left corner. */
export function shop(at: Placing, paint: string, wares: () => string): string {
  // Stripes are 41 wide at the top and 44 at the hem, so the awning flares from 14–424 to 2–442.
  // Each right edge equals the next left edge: 55 and 14 + 41, 46 and 2 + 44. Change the width and
  // the step together or gaps open. Odd stripes are cream, even ones take the shop's paint.
  const stripe = (i: number) =>
    fill(
      blob(
        `${14 + i * 41} -410!, ${55 + i * 41} -410!, ${46 + i * 44} -340!, ${24 + i * 44} -322, ${2 + i * 44} -340!`,
      ),
      i % 2 ? "#e8dcc4" : paint,
    )
  // The wares are moved to (24, -70), the lower left corner of the pane, and the form trims what
  // sticks out. The awning follows because its hem hangs over the top of the pane, and the snow
  // and the garland lie on top of it.
  const front = [
    fill(box(0, -440, 440, 440), "#2e2438"),
    form(box(24, -340, 320, 270), ["#ffe6a8", "#f0a04c"], place({ x: 24, y: -70 }, wares())),
    fill(box(362, -330, 62, 330), paint),
    fill(box(374, -310, 38, 150), "#ffd37a"),
    times(10, stripe),
    snowcap(10, -412, 420, 20),
    garland("30 -60, 184 -44, 340 -60"),
  ]
  // The glow and the pool of light are added after the shop, so they brighten its front too. The
  // pool is centred 60 below the base and falls on the ground before the door, which means the
  // ground must be painted before the shop.
  return place(
    at,
    gouache(...front),
    glow(184, -190, 330, "#ffb050", 0.4),
    soft(18, fill(oval(184, 60, 220, 36), "#ffd9a0", 0.6)),
  )
}

/** Lamps at (935, 150) and (535, 350). */
export const broadway = () =>
  outdoors(
    sky(780, AFTERNOON),
    gouache(
      times(5, i =>
        house({ x: i * 440 - 130, y: 470, size: 1.83 }, [2, 1, 2, 1, 1][i], ["#54405e", "#613f4e", "#443c60"][i % 3]),
      ),
    ),
    snowfield(800),
    times(5, i => shop({ x: i * 440 - 130, y: 810 }, ["#3f6a5c", "#a03c44", "#3f5f83"][i % 3], WARES[i % 3])),
    passer({ x: 250, y: 870, size: 1.15 }, "woman", "#3f5068"),
    passer({ x: 700, y: 860, size: 1.15, flip: true }, "man", "#38324e"),
    passer({ x: 790, y: 866, size: 1.1, flip: true }, "woman", "#5c3450"),
    passer({ x: 1720, y: 870, size: 1.2, flip: true }, "man", "#2c3a58"),
    fill(box(0, 0, 1920, 1080), ["#5a6090", "#2a3264", "#1c2450"], 0.2),
    times(5, i => glow(i * 440 + 54, 610, 300, "#ffa83c", 0.45)),
    streetLamp(535, 350, 890, 0.95),
    streetLamp(935, 150, 1020, 1.6),
    place({ x: 1360, y: 450 }, gouache(ink("0 0 30, -90 -4 32, -160 26 28, -230 6 18", "#b5484a"))),
    whole(DELLA_OUT, {
      at: { x: 1370, y: 450, size: 0.8, turn: 9 },
      face: { eyes: "open", mouth: "smile", nod: -9, brows: 6 },
      near: { through: limb("-40 62, -130 176, -170 290"), hand: "closed" },
      far: { through: limb("50 60, 130 170, 200 90"), hand: "closed" },
    }),
    flakes(0, 0, 1920, 1080, 160),
    darkEdges("left", "right"),
  )

/** A wise man on his camel, walking to the left on the origin; `stride` swings the legs. */
function rider(at: Placing, robe: string, mantle: string, stride: number): string {
  const [hide, dark, lit] = ["#96704e", "#5c4444", "#e0b878"]
  // `x` is the hip and `swing` the distance the hoof moves to the left, which is forwards here.
  // The joints take 0.6, 0.8 and 0.7 of it, so the knee bends instead of the leg tilting stiffly.
  // With x -76 and swing 22 the leg ends at x -98, and the hoof reaches a little further.
  const leg = (x: number, swing: number, colour: string) =>
    ink(
      `${x} -200 52, ${x - swing * 0.6} -130 24, ${x - swing * 0.8} -100 23, ${x - swing * 0.7} -60 14, ${x - swing} -10 14`,
      colour,
    ) + fill(oval(x - swing - 7, -6, 19, 9), colour)
  // Trunk, neck, head and hump are one outline, with the head at the left end near x -268. The
  // eye, the ear, the reins and the blanket are placed on it by number and need moving when it
  // changes.
  const body = blob(
    "-100 -190, -160 -206, -198 -256, -204 -316, -244 -312, -268 -324, -258 -346, -214 -364, -176 -358, -164 -310, -146 -266, -104 -266, -50 -304, 10 -326, 70 -296, 118 -250, 122 -196, 70 -164, -30 -160",
  )
  // The far legs are darker and come first, then the near ones, then the body, which hides the
  // tops of all four at y -200. Front and hind legs get opposite signs, and so do the near and far
  // leg of each pair, which makes the gait. A negative stride shows the other half of the step.
  // The seven tassels hang from the hem of the blanket, between x -50 and 70.
  const camel = [
    leg(-52, -stride, dark),
    leg(70, stride, dark),
    ink("116 -246 10, 140 -200 7, 136 -150 13", dark),
    leg(-76, stride, hide),
    leg(92, -stride, hide),
    form(
      body,
      hide,
      dry(
        8,
        ink("-262 -344 12, -200 -360 14, -200 -260 12", lit),
        ink("-150 -206 20, -20 -164 36, 120 -200 30", dark, 0.8),
      ),
    ),
    fill(leaf(-184, -354, 26, -50), hide),
    fill(oval(-218, -344, 4), "#2a1c28"),
    ink("-244 -348 4, -238 -314 4!, -150 -290 3, -56 -366 3", "#b5484a"),
    fill(blob("-62 -298!, 10 -330, 80 -294!, 76 -206!, -56 -206!"), mantle),
    ink("-56 -210 9, 76 -210 9", BRASS),
    times(7, i => ink(`${-50 + i * 20} -206 3, ${-50 + i * 20} -186 7`, BRASS)),
  ]
  // The mantle lies behind the robe, and the sleeve comes after the robe so that the arm crosses
  // the chest. The hand is painted last and overlaps the lower edge of the casket by 3, from -381
  // to -378, so it seems to carry it.
  const man = [
    fill(blob("10 -430!, 44 -410, 70 -340, 104 -280!, 20 -290!"), mantle),
    form(
      blob("-12 -428, 26 -428, 44 -370, 44 -304, -6 -290, -14 -240!, -48 -244!, -46 -312, -24 -346"),
      robe,
      dry(5, ink("-16 -420 12, -26 -340 12, -48 -290 10", lit, 0.6)),
    ),
    fill(oval(0, -448, 20, 23), "#d8a47c"),
    fill(blob("-20 -442!, -2 -438, 16 -446!, 8 -416, -16 -396!"), oneOf(["#ece4dc", "#b8b0b4"])),
    fill(oval(-10, -452, 2.4), "#2a1c28"),
    fill(oval(4, -470, 26, 14), "#ece0c8"),
    fill(blob("-16 -476!, -20 -502!, -6 -488!, 4 -508!, 13 -488!, 28 -502!, 24 -476!"), "#f0c260"),
    ink("10 -406 26, -12 -366 22, -52 -372 16", robe),
    fill(box(-84, -404, 36, 26), ["#fbe6a0", "#c08a30"]),
    fill(oval(-62, -374, 11, 7), "#d8a47c"),
  ]
  // The rider follows the camel in the list, so his robe falls over the blanket. The glow sits on
  // the middle of the casket, at x -84 + 18 = -66, and has to move with it.
  return place(
    at,
    soft(6, fill(oval(20, 2, 170, 10), "#3a4878", 0.6)),
    gouache(...camel, ...man),
    glow(-66, -392, 60, "#ffd27a", 0.7),
  )
}

/** A long roof under snow whose ridge runs at `y`. */
function roof(x: number, y: number, w: number, brick: string): string {
  // A dormer drawn around its own window, 190 from the next. The narrow upright in the wall colour
  // divides the lit pane, and the snow covers the slanting edges of the gable.
  const attic = (i: number) =>
    place(
      { x: x + 110 + i * 190, y: y + 120 },
      fill(blob("-34 40!, -34 -14!, 0 -46!, 34 -14!, 34 40!"), brick),
      fill(box(-17, -10, 34, 42), ["#ffe09a", "#f2a04c"]),
      fill(box(-1.5, -10, 3, 42), brick),
      ink("-42 -10 9, 0 -50 15!, 42 -10 9", SNOW),
      glow(0, 10, 90, "#ffa850", 0.45),
    )
  // The wall begins 30 above the eaves, so the snowy slope, which also juts out 20 at either side,
  // covers its top. Dividing by 195 while the dormers stand 190 apart keeps the last one on the
  // roof: a width of 800 gives four, the last centred 680 from the left. A roof narrower than 195
  // gets none.
  return gouache(
    fill(box(x, y + 150, w, 300), brick),
    fill(
      blob(
        `${x + 30} ${y}!, ${x + w - 30} ${y}!, ${x + w + 20} ${y + 180}!, ${x + w / 2} ${y + 190}, ${x - 20} ${y + 180}!`,
      ),
      ["#dfe4f6", "#7f8fc0"],
    ),
    times(Math.floor(w / 195), attic),
  )
}

/** The star is at (530, 262). */
export const magi = () =>
  outdoors(
    sky(900),
    flakes(0, 0, 1920, 620, 170),
    glow(530, 262, 620, "#c8b8a0", 0.5),
    glow(530, 262, 130, "#fff0c0", 1),
    fill(blob("530 206!, 541 251!, 578 262!, 541 273!, 530 330!, 519 273!, 482 262!, 519 251!"), "#fffbe8"),
    gouache(skyline(-20, 1940, 640, 1100, "#5f689a", 0.8), skyline(-40, 1940, 740, 1100, "#3c467a", 1.1)),
    roof(-40, 850, 600, "#3e2c48"),
    gouache(
      fill(box(1880, 720, 54, 100), "#54323f"),
      fill(box(590, 730, 50, 90), "#54323f"),
      snowcap(586, 730, 58, 16),
    ),
    roof(540, 790, 800, "#54323f"),
    roof(1290, 796, 680, "#3e2c48"),
    rider({ x: 1640, y: 806, size: 0.8 }, "#3f7a68", "#c88a3c", 22),
    rider({ x: 1270, y: 802, size: 0.84 }, "#5a4c9c", "#3f7a90", -26),
    rider({ x: 890, y: 800, size: 0.88 }, "#b5484a", "#5a3c78", 30),
  )
