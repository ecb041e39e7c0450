// Noon over a dry river. The scene lays its glow on the sun at (1656, 160) and a glare on the ground below y 700.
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
  paper,
  place,
  puff,
  soft,
  times,
  wash,
} from "../../paint/brush.ts"
import { tuft } from "./ground.ts"

const WITHERED = ["#b98a3e", "#d0a64c", "#a5793a"]
/**
 * Used by riverbed() alone. The hills and the outline of the bed carry their own numbers around
 * 700 and 720, so moving the horizon means changing those as well.
 */
const HORIZON = 700

/**
 * Each row holds the middle of a cloud and half its length. The first streak swells from 2 to 26
 * and back, and a thinner one trails about 30 below it. The glow shares its centre with sun().
 */
const sky = () => [
  fill(box(0, 0, 1920, 1080), "#fffaf0"),
  wash({ pool: 0.9, thin: 0.8 }, fill(box(-30, -30, 1980, 760), ["#f6a95e", "#fac878", "#fde3a2", "#fdecc0"])),
  glow(1656, 160, 900, "#ffdf8a", 0.6),
  ...[
    [330, 130, 300],
    [960, 90, 220],
    [1130, 330, 260],
    [200, 400, 190],
  ].map(([x, y, w]) =>
    dry(
      9,
      ink(`${x - w} ${y + 8} 2, ${x} ${y} 26, ${x + w} ${y - 6} 2`, "#fff3d2", 0.6),
      ink(`${x - w / 3} ${y + 36} 2, ${x + w / 3} ${y + 30} 16, ${x + w} ${y + 28} 2`, "#fff3d2", 0.5),
    ),
  ),
]

function sun(): string {
  // The count must stay even for long and short flames to alternate all the way round. They start
  // at 84, inside the disc of radius 100 that is painted over their roots, and the long ones reach
  // about 176.
  const flames = times(14, i =>
    place({ turn: (i * 360) / 14 }, fill(leaf(84, 0, i % 2 ? 66 : 92, 0, 40, 0.1), i % 2 ? "#f7922e" : "#ee6a28")),
  )
  const face = [
    dry(6, fill(oval(-58, 22, 20, 13), "#e2402a"), fill(oval(54, 22, 20, 13), "#e2402a")),
    ink("-56 -10 5, -38 -26 9, -20 -10 5", "#6e2410"),
    ink("16 -10 5, 34 -26 9, 52 -10 5", "#6e2410"),
    fill(blob("-28 26!, -2 30, 24 26!, 16 52, -2 60, -20 52"), "#7d2812"),
  ]
  const disc = form(oval(0, 0, 100), ["#ffb530", "#f7802a"], ...face)
  return place({ x: 1656, y: 160 }, wash({ waver: 6, thin: 0.2 }, flames), wash({ waver: 5, thin: 0.2 }, disc))
}

function bareTree(x: number, y: number, size: number, colour: string): string {
  // The trunk comes first and the boughs start on it, the twigs on the boughs, each thinner than
  // what carries it. The foot is at the origin and the top at y -370, so size 0.14 gives a tree
  // some 52 high.
  const limbs = [
    "0 -26 54, 10 -100 38, -6 -190 30, 14 -290 16, 4 -370 3",
    "4 -130 24, -60 -200 17, -84 -280 9, -130 -320 2",
    "0 -190 20, 70 -236 13, 104 -306 8, 150 -330 2",
    "-62 -202 11, -120 -212 7, -160 -246 2",
    "72 -238 9, 128 -232 6, 166 -252 2",
    "12 -280 9, -30 -326 5, -40 -364 2",
  ]
  // Each leaf sits 2 units from the tip of a limb and hangs almost straight down, as 90 degrees
  // points downward. Moving a tip means moving its leaf.
  const lastLeaves = [
    [-128, -318, 100],
    [148, -328, 80],
    [164, -250, 96],
    [-158, -244, 84],
  ]
  return place(
    { x, y, size },
    fill(blob("-62 10!, -32 -14, -22 -70!, 28 -70!, 34 -14, 68 10!, 20 6, -4 14!, -26 6"), colour),
    ...limbs.map(limb => ink(limb, colour)),
    ink("-16 -10 10, -4 -90 9, -14 -180 3", "#6b4a3a", 0.4),
    ...lastLeaves.map(([lx, ly, turn]) => fill(leaf(lx, ly, 36, turn), "#c98d35")),
  )
}

function hills(): string[] {
  const far =
    "-40 720!, -40 560!, 180 530, 420 590, 720 545, 980 610, 1250 560, 1500 600, 1750 540, 1960 570!, 1960 720!"
  const left = "-40 720!, -40 622!, 240 612, 560 660, 860 720!"
  const right = "1020 720!, 1360 650, 1680 622, 1960 640!, 1960 720!"
  // From far to near. The two near slopes leave a gap between x 860 and 1020, and riverbed() then
  // covers the lower edges at y 720.
  return [
    wash({ waver: 12, rim: 0.6 }, fill(blob(far), ["#dfa9a6", "#f0c8ab", "#fae0b4"])),
    wash({ waver: 9 }, fill(blob(left), ["#e2b46e", "#f3d68e"]), fill(blob(right), ["#deac6a", "#f3d68e"])),
    wash(
      { waver: 2, thin: 0.3 },
      bareTree(1480, 646, 0.2, "#b98a66"),
      bareTree(1570, 636, 0.14, "#c2946e"),
      bareTree(560, 668, 0.15, "#c2946e"),
    ),
  ]
}

/** A honeycomb of clay plates with shifted corners, seen at a slant. */
function clay(): string {
  // Neighbouring plates share corners, and between() can give another number at each call. Keeping
  // every corner under its column and row makes neighbours agree on it; otherwise plates would
  // overlap or gape.
  const corners = new Map<string, number[]>()
  const corner = (column: number, row: number) => {
    const key = `${column} ${row}`
    if (!corners.has(key)) {
      // Odd sums of column and row move a corner away, even ones bring it nearer, which makes the
      // zigzag of the honeycomb. A negative odd sum leaves -1, which counts as true too. From row
      // -3 on, depth could reach zero.
      const depth = 1 + 0.3 * (row + ((column + row) % 2 ? 0.17 : -0.17) + between(-0.2, 0.2))
      // Dividing by depth gives the slant. Row 0 lies near y 1080 with columns 110 apart; row 19
      // has a depth of about 6.7, so it lies near y 706 with columns about 16 apart.
      corners.set(key, [960 + ((column + between(-0.33, 0.33)) * 110) / depth, 640 + 440 / depth])
    }
    return corners.get(key)!
  }
  const plate = (column: number, row: number) => {
    // Six corners, two columns wide and one row high, listed in order round the plate. The sum of
    // column and row must be odd: then the middle corners bulge outward, while an even sum would
    // pinch them in.
    const ring = [
      [0, 0],
      [1, 0],
      [2, 0],
      [2, 1],
      [1, 1],
      [0, 1],
    ].map(([c, r]) => corner(column + c, row + r))
    const [cx, cy] = [0, 1].map(axis => ring.reduce((sum, point) => sum + point[axis], 0) / 6)
    // Near rows spread far beyond the frame, so plates centred more than 300 outside it are
    // dropped.
    if (cx < -300 || cx > 2220) return ""
    // Shrinking towards the centre opens the cracks. The darker copy beneath is moved down to show
    // the plate's thickness, about 1 at cy 740 and 6 at cy 1000.
    const shape = (down: number) =>
      blob(ring.map(([x, y]) => `${cx + (x - cx) * 0.93} ${cy + (y - cy) * 0.86 + down}!`).join())
    return fill(shape((cy - 690) / 50), "#c48448") + fill(shape(0), oneOf(["#f0c27c", "#ecb870", "#f4cd8a", "#eebd74"]))
  }
  // Rows go from far to near. Steps of two columns, shifted by one in every other row, set the
  // plates like bricks and keep the sum of column and row odd.
  return times(21, i => times(70, k => plate(2 * k - 70 + (i % 2), 19 - i)))
}

function riverbed(): string[] {
  const bed = blob(
    "760 700!, 900 700!, 960 716, 1240 742, 1400 790, 1380 850, 1540 940, 1660 1110!, 60 1110!, 240 1010, 520 950, 640 872, 900 808, 980 768, 840 730",
  )
  // Two shifted copies of the bed lie under the real one and show as its banks along the upper and
  // left edges. The pale haze goes on last, to soften the line where the hills meet the plain.
  return [
    wash({ waver: 6, thin: 0.9 }, fill(box(-30, HORIZON, 1980, 420), ["#f5d88e", "#ebbd68", "#dea352"])),
    wash(
      { waver: 10, thin: 0.3 },
      place({ y: -4 }, fill(bed, "#b9783f")),
      place({ x: -26, y: -2 }, fill(bed, "#cf9551")),
    ),
    wash(
      { waver: 6, rim: 0.5, thin: 0.4 },
      form(bed, ["#d9a566", "#9a5c34", "#87492b"], clay(), dry(26, fill(oval(1010, 930, 240, 60), "#a9744a", 0.4))),
    ),
    soft(16, fill(box(-30, HORIZON - 14, 1980, 44), "#fdecc0", 0.55)),
  ]
}

function wiltedFlower(x: number, y: number, size: number): string {
  // The petals fan from 40 to 160 degrees, so all of them hang downward from the drooping head.
  const petals = times(9, i => fill(leaf(-96, -176, between(58, 72), 40 + i * 15, 22), oneOf(["#f2b02e", "#e69a28"])))
  // The stem rises to y -238 and bends down again to the head at the left. The cap comes last and
  // covers the roots of the petals.
  return place(
    { x, y, size },
    ink("0 0 13, 10 -130 11, -14 -230 10, -66 -238 9, -94 -190 10", "#8f8f3e"),
    fill(leaf(8, -140, 92, 52, 38, 0.2), "#a59a44"),
    fill(leaf(4, -96, 84, 128, 34, -0.2), "#b3933e"),
    petals,
    place({ x: -96, y: -180, turn: 14 }, fill(oval(0, 4, 36, 19), "#7d5030"), fill(puff(0, -8, 34, 16, 7), "#8f8f3e")),
  )
}

function banks(): string[] {
  const stones = [
    [560, 836, 26],
    [612, 818, 15],
    [1470, 792, 20],
    [1716, 936, 34],
    [1660, 890, 16],
    [300, 960, 24],
  ]
  // The shadow goes down before the stone and lies to its lower left. For r 26 its centre is 10.4
  // left and 13 down.
  const stone = ([x, y, r]: number[]) =>
    fill(oval(x - r * 0.4, y + r * 0.5, r * 1.3, r * 0.3), "#a06c3c", 0.45) +
    form(oval(x, y, r, r * 0.66), "#cdb194", fill(oval(x - r * 0.4, y + r * 0.4, r, r * 0.6), "#a3866e"))
  // Rows hold x, y and height. The tall tufts stand at the outer edges, low in the picture, and
  // leave the river open.
  const tufts = [
    [120, 880, 70],
    [350, 860, 60],
    [470, 780, 38],
    [700, 760, 30],
    [1330, 742, 30],
    [1560, 790, 48],
    [1850, 830, 60],
    [60, 1090, 170],
    [170, 1050, 110],
    [1900, 1090, 160],
  ]
  return [
    dry(10, fill(oval(170, 846, 190, 20), "#a9743f", 0.5)),
    wash({ waver: 5, thin: 0.4 }, bareTree(230, 836, 0.95, "#94694a")),
    wash({ waver: 3, thin: 0.4 }, ...stones.map(stone), ...tufts.map(([x, y, h]) => tuft(x, y, h, WITHERED))),
    wash({ waver: 3, thin: 0.3 }, wiltedFlower(1640, 800, 0.6), wiltedFlower(1810, 1010, 1.05)),
  ]
}

/**
 * The sun follows the sky and comes before the hills, though its flames end near y 336, well above
 * them.
 */
export const heatSky = () => paper(0.2, ...sky(), sun(), ...hills(), ...riverbed(), ...banks())
