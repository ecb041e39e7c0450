// The farmyard. The scene draws stones, rock and bottle on the line y 880, from x 540 to 1280.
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
  stroke,
  times,
  wash,
} from "../../paint/brush.ts"

/**
 * The order from dark to light matters, because crown() paints one layer for each entry and treats
 * the last as the top. A fifth colour would add a layer of leaves at a factor of just 0.12.
 */
const GREENS = ["#5f9150", "#7fa956", "#a3bf5e", "#c5d36e"]
const STRAW = ["#b9b455", "#d0b653", "#9ba84f"]

/**
 * The point (x, y) is the root and h the greatest height. Nine blades start within 12 of x and fan
 * out by their index. The dry river picture calls this too, with its own colours, so a change here
 * shows in both.
 */
export function tuft(x: number, y: number, h: number, colours: string[]): string {
  return times(9, i => {
    // For h 80 the outermost blade leans 41.6, give or take 6, and rises between 44 and 80.
    const [lean, tall] = [(i - 4) * h * 0.13 + between(-6, 6), h * between(0.55, 1)]
    // At 60 per cent of the height the blade has taken half of its lean, and the tip goes on to
    // 1.3 times the lean, so it bends outward as it rises.
    const blade = `${x + (i - 4) * 3} ${y} ${h / 15}, ${x + lean * 0.5} ${y - tall * 0.6} ${h / 19}, ${x + lean * 1.3} ${y - tall} 0.6`
    return ink(blade, oneOf(colours), 0.92)
  })
}

function cloud(x: number, y: number, size: number): string {
  const shape = blob(
    "-210 30!, -170 -8, -115 -14!, -80 -66, -15 -72!, 30 -98, 92 -72, 108 -30!, 165 -26, 220 30!, 0 40",
  )
  // The lilac shade is centred at y 48, just under the outline, so that it colours the underside
  // and leaves the top pale.
  const lit = form(shape, "#fffdf6", soft(14, fill(oval(10, 48, 220, 30), "#d9d6ee", 0.8)))
  return wash({ waver: 14, rim: 0, pool: 0.2, thin: 0 }, place({ x, y, size }, lit))
}

/**
 * The wash starts outside the frame to keep its uneven rim out of sight. It ends at y 730, where
 * the hills, meadow and yard painted later cover its lower edge.
 */
const sky = () => [
  fill(box(0, 0, 1920, 1080), "#fffaf0"),
  wash({ pool: 0.8, thin: 0.9 }, fill(box(-30, -30, 1980, 760), ["#93cdea", "#c4e4ee", "#fdf1cf", "#fde0a6"])),
  glow(1660, 130, 720, "#ffe9a8", 0.95),
  cloud(1230, 130, 0.8),
  cloud(1640, 330, 0.55),
  cloud(480, 450, 0.36),
]

function farTree(x: number, y: number, size: number, colour: string): string {
  // The shade lies low on the left, away from the glow in the upper right of the sky. The crown is
  // placed after the trunk and hides its upper end.
  const crown = form(puff(0, -52, 34, 38, 7), colour, soft(7, fill(oval(-16, -30, 30, 22), "#4f7f60", 0.5)))
  return place({ x, y, size }, ink("0 4 7, 1 -30 5", "#8d6f55"), crown)
}

/**
 * The origin is the middle of the wall's foot. The chimney comes before the roof, which then
 * covers its lowest 16 units.
 */
const house = () => [
  fill(box(-62, -62, 124, 64), "#fff6e0"),
  fill(box(-62, -62, 22, 64), "#e8d3b4"),
  fill(box(-34, -122, 15, 34), "#b5654a"),
  fill(blob("-80 -56!, -48 -104!, 48 -104!, 80 -56!"), "#dc7f58"),
  fill(box(-24, -38, 22, 40), "#8d6044"),
  fill(box(20, -42, 20, 18), "#7fa7bd"),
]

function distance(): string[] {
  const ridge =
    "-40 720!, -40 560!, 200 520, 450 570, 700 520, 900 565, 1150 590, 1400 520, 1600 470, 1800 520, 1960 500!, 1960 720!"
  const field = blob("800 760!, 1050 668, 1350 620, 1650 580, 1960 610!, 1960 760!")
  // Furrows spread and thicken towards the viewer: they lie 95 apart and 4 wide at y 590, but 122
  // apart and 15 wide at y 750.
  const furrow = (i: number) =>
    ink(`${1330 + i * 95} 590 4, ${1280 + i * 105} 660 9, ${1170 + i * 122} 750 15`, "#93b473", 0.4)
  // Painted from far to near, each mass covering the lower edge of what lies behind it. The yard
  // later hides the bottoms that end at y 760 and 790.
  return [
    wash({ waver: 12, rim: 0.6 }, fill(blob(ridge), ["#b3b9dc", "#d8dbe0", "#f3e6c8"])),
    wash({ waver: 9 }, form(field, ["#b4c98a", "#e1dc98"], times(7, furrow))),
    wash(
      { waver: 4, thin: 0.3 },
      farTree(1530, 608, 1.05, "#8fb270"),
      farTree(1732, 600, 1.3, "#7ba56a"),
      farTree(1790, 606, 0.85, "#a5bf72"),
    ),
    wash(
      { waver: 9 },
      fill(blob("-40 790!, -40 620!, 260 612, 600 650, 950 700, 1400 740, 1500 790!"), ["#c9cf7c", "#f0d985"]),
    ),
    // Cards and counters stand in the upper corners, so the house lies between the big tree and the stones.
    wash(
      { waver: 4, thin: 0.3 },
      place({ x: 480, y: 660, size: 0.82 }, ...house()),
      farTree(590, 660, 0.7, "#9dba74"),
      farTree(640, 668, 0.5, "#b1c47a"),
    ),
  ]
}

function streak(): string {
  const [x, y, w] = [between(0, 1900), between(770, 1070), between(50, 170)]
  return ink(`${x} ${y} 1, ${x + w / 2} ${y - 3} ${w / 13}, ${x + w} ${y} 1`, "#dfa95e", 0.4)
}

function crack(x: number, y: number, flip = false): string {
  // The second and third lines start on points of the first, (-20, 10) and (30, -6), so the
  // branches stay joined to it. Move those points together.
  const lines = [
    "-110 8 1, -60 -4 3!, -20 10 4!, 30 -6 4!, 70 6 3!, 130 -4 1",
    "-20 10 4, -34 30 3!, -8 48 1",
    "30 -6 3, 44 -24 2!, 84 -32 1",
  ]
  return place({ x, y, flip }, ...lines.map(line => ink(line, "#b57c45", 0.75)))
}

function yard(): string[] {
  const earth = blob("-40 1120!, -40 745!, 400 730, 900 748, 1400 728, 1960 705!, 1960 1120!")
  // This light spans x 420 to 1540 around y 885 and so lies under the whole line on which the
  // scene sets its things. The shade after it belongs to the foot of the tree.
  const light = dry(22, fill(oval(980, 885, 560, 62), "#fdeebe", 0.8))
  const shade = dry(14, fill(oval(200, 872, 300, 42), "#b98b62", 0.5))
  return [
    wash({ waver: 10, thin: 0.9 }, form(earth, ["#f8e0a0", "#f3cf7a", "#e9b464"], light, shade)),
    wash({ waver: 14, thin: 0 }, times(26, streak)),
    wash({ waver: 5, thin: 0 }, crack(640, 965), crack(1100, 1020, true), crack(1460, 930)),
  ]
}

function fence(): string {
  // Each post to the right is taller and thicker, as if nearer: post 0 runs from y 712 to 812,
  // post 3 from 691 to 833.
  const post = (i: number) =>
    form(
      stroke(`${1560 + i * 112} ${712 - i * 7} ${17 + i}, ${1556 + i * 114} ${812 + i * 7} ${19 + i}`),
      "#b3835a",
      ink(`${1553 + i * 112} 690 8, ${1549 + i * 114} 850 8`, "#8d6044", 0.6),
    )
  const rails = ["1530 742 11, 1750 738 13, 1950 722 15", "1530 778 11, 1750 784 13, 1950 776 15"]
  // The rails come first, so the posts stand in front of them.
  return wash({ waver: 4, thin: 0.4 }, ...rails.map(rail => ink(rail, "#c79a68")), times(4, post))
}

function trunk(): string {
  const shape =
    "60 872!, 135 820, 160 680, 150 520, 195 360, 215 200!, 265 200!, 255 380, 262 540, 268 700, 290 820, 370 876!, 270 868, 215 884!, 160 866"
  const shade = dry(
    12,
    ink("130 880 90, 160 640 60, 160 480 60, 215 220 70", "#6b4a3a", 0.75),
    fill(oval(230, 330, 110, 90), "#5d4638", 0.6),
  )
  const bark = times(16, () => {
    const [x, y] = [between(170, 262), between(420, 800)]
    return ink(`${x} ${y} 1, ${x + between(-5, 5)} ${y + 35} 4, ${x + between(-3, 6)} ${y + 80} 1`, "#6b4a3a", 0.55)
  })
  const boughs = ["215 520 60, 330 390 38, 450 300 20, 540 240 8", "190 470 56, 110 340 36, 20 260 20"]
  // The boughs go under the trunk, which covers their thick ends. Their thin ends, near (540, 240)
  // and (20, 260), vanish in the masses of crown(), painted afterwards.
  return wash(
    { waver: 7, thin: 0.4 },
    ...boughs.map(bough => ink(bough, "#94694a")),
    form(blob(shape), "#a87b55", shade, bark),
  )
}

/** Masses from dark to light, with single leaves breaking each edge. */
function crown(): string[] {
  const masses = [
    [30, 230, 190, 120],
    [480, 205, 150, 88],
    [260, 190, 200, 118],
    [90, 40, 230, 130],
    [410, 40, 220, 118],
  ]
  // The outer loop runs over colours, so all five masses of one shade are finished before a
  // lighter one goes on top.
  return GREENS.map((colour, layer) => {
    const isTop = layer === GREENS.length - 1
    const marks = masses.map(([x, y, rx, ry]) => {
      // Each layer shrinks by 0.22 and moves right and up, towards the light. The mass at (260,
      // 190) has radii 200 and 118; in layer 2 its factor is 0.56, its centre about (300, 150) and
      // its radii 112 and 66.
      const [k, cx, cy] = [1 - layer * 0.22, x + layer * rx * 0.1, y - layer * ry * 0.17]
      const leaves = times(22, () => {
        // Leaves of the lower layers sit at 0.92 of the radius, where they break the rim. Those of
        // the top layer scatter from near the middle to about 0.65 of the full radius.
        const [a, far] = [between(0, 6.28), k * (isTop ? between(0.2, 1.9) : 0.92)]
        // The angle a is in radians and 57.3 turns it into degrees, so a leaf points outward from
        // the centre, give or take 40.
        return fill(
          leaf(cx + Math.cos(a) * rx * far, cy + Math.sin(a) * ry * far, between(28, 46), a * 57.3 + between(-40, 40)),
          colour,
        )
      })
      // The top layer has no solid mass, just loose leaves, so the colours below show through.
      return (isTop ? "" : fill(puff(cx, cy, rx * k, ry * k, 11), colour)) + leaves
    })
    return wash({ waver: 12 }, ...marks)
  })
}

function flower(x: number, h: number, colour: string): string {
  // The foot at y 1090 is below the frame, which hides where the stem begins.
  const [y, top] = [1090, x + between(-26, 26)]
  // Seven petals at steps of 51.4 degrees close the circle. Adding h turns each flower by its own
  // height, so they do not all look alike.
  return [
    ink(`${x} ${y} 5, ${x + 4} ${y - h / 2} 4, ${top} ${y - h} 3`, "#6f9650"),
    fill(leaf(x + 3, y - h * 0.35, 50, oneOf([-40, -140])), "#7fa956"),
    times(7, i => fill(leaf(top, y - h, 27, i * 51.4 + h, 17, 0), colour)),
    fill(oval(top, y - h, 8), "#f0ae35"),
  ].join("")
}

function plants(): string[] {
  // Rows hold x, y and height. None has its root between x 540 and 1280, where the scene puts its
  // things.
  const dryTufts = [
    [95, 880, 80],
    [335, 886, 62],
    [470, 790, 40],
    [1400, 790, 42],
    [1560, 826, 58],
    [1690, 836, 70],
    [1800, 842, 54],
    [1900, 850, 80],
    [500, 1020, 56],
    [1400, 1040, 60],
  ]
  const flowers = [
    [60, 170],
    [160, 125],
    [255, 140],
    [350, 80],
    [1640, 100],
    [1745, 165],
    [1850, 135],
  ]
  return [
    wash({ waver: 3, thin: 0.4 }, ...dryTufts.map(([x, y, h]) => tuft(x, y, h, STRAW))),
    wash({ waver: 12 }, fill(puff(60, 1090, 300, 110, 15), "#9db75c"), fill(puff(1880, 1095, 310, 115, 15), "#9db75c")),
    wash(
      { waver: 3, thin: 0.3 },
      ...[20, 110, 215, 330, 1600, 1710, 1810, 1900].map(x => tuft(x, 1095, between(120, 190), GREENS)),
      ...flowers.map(([x, h], i) => flower(x, h, i % 2 ? "#f2806c" : "#fffaf0")),
    ),
  ]
}

/**
 * The order is the depth of the picture, from sky to foreground. The yard must follow the
 * distance, and the crown must follow the trunk, because each hides edges left open before it.
 */
export const ground = () => paper(0.18, ...sky(), ...distance(), ...yard(), fence(), trunk(), ...crown(), ...plants())
