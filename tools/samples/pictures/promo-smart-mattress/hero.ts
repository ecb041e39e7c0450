// The product in its room, by moonlight and in the morning.
import { blob, box, fill, form, glow, ink, leaf, oval, paper, place, soft, times } from "../../paint/brush.ts"
import { at, block, type Corner, type Faces, face, line, pillow, quilting, rounded, topOf } from "./block.ts"

/**
 * The bed and its runner take these colours as an argument, so both scenes share one geometry. The
 * runner reads throwOver as top, hanging side and creases, in that order.
 */
type Light = {
  wall: readonly string[]
  floor: readonly string[]
  wood: Faces
  base: Faces
  cover: Faces
  seams: readonly [light: string, dark: string]
  linen: readonly [colour: string, shade: string]
  throwOver: Faces
  piping: string
  underglow: number
}

const NIGHT: Light = {
  wall: ["#141f45", "#1d2b5a", "#24336a"],
  floor: ["#161d3d", "#0a0f26"],
  wood: ["#3b3550", "#2b2843", "#211f38"],
  base: ["#6d7086", "#595c74", "#464962"],
  cover: ["#34498c", "#243670", "#1a2857"],
  seams: ["#8ea6e8", "#1b2a5c"],
  linen: ["#c4d0ee", "#8494c4"],
  throwOver: ["#cdb48a", "#a78e68", "#8a7455"],
  piping: "#f2c27b",
  underglow: 0.75,
}

const DAWN: Light = {
  wall: ["#f8e6c6", "#f6dcb4", "#efcf9f"],
  floor: ["#dcae78", "#c08d58"],
  wood: ["#b98352", "#9c6a40", "#845633"],
  base: ["#cfc6b6", "#b3a999", "#988e80"],
  cover: ["#4a64ad", "#334a8c", "#273a74"],
  seams: ["#b9c9f6", "#2d4180"],
  linen: ["#fffaf0", "#dccdb8"],
  throwOver: ["#f4dcae", "#dcbd88", "#c4a26f"],
  piping: "#f6c877",
  underglow: 0.25,
}

/**
 * The bed is built around its own origin, and each scene moves and scales it with place. Whatever
 * has to lie on the bed uses this corner too and goes into the same place call.
 */
const near: Corner = { x: 0, y: 0 }

/** A blanket laid across the foot end, hanging down on the near side. */
function runner({ throwOver: [colour, hanging, fold] }: Light): string {
  // v runs from the foot (0) to the headboard (1), so the runner takes a fifth of the length. Its
  // z of 138 is above the cover's block, which ends at 128, and the quilting at 132.
  const [v0, v1, z] = [0.1, 0.3, 138]
  const crease = (v: number, width: number) =>
    line(`M${at(near, [0, v, 58])}L${at(near, [0, v, z])}L${at(near, [1, v + 0.012, z])}`, fold, width, 0.45)
  // The shadow is painted first and reaches 0.02 past both edges, or the blanket would hide it.
  // The hanging part ends at z 44 on one side and 50 on the other, which gives a slanting hem.
  return [
    soft(8, fill(topOf(near, [0, 1], [v0 - 0.02, v1 + 0.02], 132), "#05070f", 0.4)),
    rounded(face(near, [-0.012, v0, 44], [-0.012, v1, 50], [-0.012, v1, z - 4], [-0.012, v0, z - 4]), hanging, 5),
    rounded(topOf(near, [-0.006, 1.006], [v0, v1], z), colour, 7),
    crease(0.15, 3),
    crease(0.21, 5),
    crease(0.265, 3),
  ].join("")
}

/** The bed, drawn from its near corner: frame, headboard, and the navy cover with its gold edge. */
function bed(light: Light): string {
  const { wood, base, cover, seams, linen, piping } = light
  const rim = `M${at(near, [0, 1, 132])}L${at(near, [0, 0, 132])}L${at(near, [1, 0, 132])}`
  const shadow = face(near, [-0.06, -0.1, -78], [1.1, -0.1, -78], [1.1, 1.06, -78], [-0.06, 1.06, -78])
  // Painted from the back to the front, since later shapes hide earlier ones. The blocks leave
  // gaps: the base ends at 56, the cover starts at 64, and the thin piping at z 60 runs between
  // them. The pillow at u 0.7 comes before the nearer one at 0.26, and the runner needs the
  // finished cover below it.
  return [
    soft(26, fill(shadow, "#04060f", 0.55)),
    soft(
      18,
      line(
        `M${at(near, [0, 0.96, -66])}L${at(near, [0, 0, -66])}L${at(near, [0.96, 0, -66])}`,
        "#ffd48e",
        26,
        light.underglow,
      ),
    ),
    block(near, [-0.04, 1.04], [1, 1.07], [-70, 330], wood, 10),
    times(5, i => line(`M${at(near, [0.1 + 0.2 * i, 1, 140])}L${at(near, [0.1 + 0.2 * i, 1, 316])}`, wood[0], 3, 0.5)),
    block(near, [-0.02, 1.02], [-0.02, 1], [-50, 0], wood, 8),
    block(near, [0, 1], [0, 1], [4, 56], base, 12),
    block(near, [0, 1], [0, 1], [64, 128], cover, 16),
    form(topOf(near, [0, 1], [0, 1], 132), "transparent", quilting(near, 132, seams[0], seams[1])),
    line(rim, piping, 5),
    line(`M${at(near, [0, 1, 60])}L${at(near, [0, 0, 60])}L${at(near, [1, 0, 60])}`, piping, 3, 0.7),
    pillow(near, [0.7, 0.84, 156], ...linen),
    pillow(near, [0.26, 0.84, 156], ...linen),
    runner(light),
  ].join("")
}

/**
 * Nine leaves fan out from -160 to -24 degrees (-160 + 8 * 17). The pot is painted last, from y -
 * 82 down, and so covers the point at y - 70 where they all start.
 */
const plant = (x: number, y: number, colour: string, dark: string, pot: string) =>
  [
    times(9, i => fill(leaf(x, y - 70, 150 + (i % 3) * 46, -160 + i * 17, 40), i % 2 ? colour : dark)),
    fill(blob(`${x - 46} ${y - 82}!, ${x + 46} ${y - 82}!, ${x + 34} ${y}!, ${x - 34} ${y}!`), pot),
  ].join("")

/**
 * The view is painted on the sky, and the bars come last, in front of it. It is drawn in page
 * coordinates, so moving a window means moving its moon or sun and its hills too.
 */
function windowOf(x: number, y: number, w: number, h: number, sky: readonly string[], frame: string, view: string) {
  const bars = [box(x + w / 2 - 5, y, 10, h), box(x, y + h * 0.42, w, 10)]
  return [
    rounded(box(x, y, w, h), frame, 14),
    form(box(x, y, w, h), sky, view),
    ...bars.map(bar => fill(bar, frame)),
  ].join("")
}

const hills = (x: number, y: number, colours: readonly string[]) =>
  colours
    .map((colour, i) =>
      fill(
        blob(
          `${x - 60} ${y + 40 * i}, ${x + 120} ${y - 34 + 44 * i}, ${x + 300} ${y + 20 + 34 * i}, ${x + 520} ${y - 20 + 46 * i}, ${x + 560} ${y + 400}!, ${x - 80} ${y + 400}!`,
        ),
        colour,
      ),
    )
    .join("")

export function heroNight(): string {
  const moon = fill(oval(1662, 164, 42), "#eef3ff") + glow(1662, 164, 260, "#9fbcff", 0.6)
  // Wall and floor overlap from 690 to 700, and the strip at 684 covers the join. The beam is
  // painted before the bed; the moonlight on the cover is a separate patch at the quilting's
  // height.
  return paper(
    0.08,
    fill(box(0, 0, 1920, 700), NIGHT.wall),
    fill(box(0, 690, 1920, 390), NIGHT.floor),
    fill(box(0, 684, 1920, 10), "#0d1430"),
    windowOf(1360, 80, 400, 380, ["#1a2c68", "#3c5aa6"], "#0f1838", moon + hills(1360, 390, ["#1d2d62", "#152250"])),
    soft(40, fill("M1360 480L1760 480L1560 1080L760 1080Z", "#8fb0ff", 0.13)),
    plant(1830, 700, "#2d5280", "#1f3d68", "#4a4264"),
    place(
      { x: 1386, y: 810, size: 0.76 },
      bed(NIGHT),
      soft(30, fill(topOf(near, [0.1, 0.9], [0.4, 0.7], 132), "#bcd0ff", 0.2)),
    ),
  )
}

export function heroDawn(): string {
  const sun = glow(1480, 350, 420, "#fff0c0", 1) + fill(oval(1480, 350, 46), "#fffbe6")
  return paper(
    0.08,
    fill(box(0, 0, 1920, 700), DAWN.wall),
    fill(box(0, 690, 1920, 390), DAWN.floor),
    fill(box(0, 682, 1920, 12), "#e6c08c"),
    windowOf(1210, 130, 360, 350, ["#ffd9a0", "#fff0cf"], "#fffaf0", sun + hills(1210, 420, ["#eec48e", "#d9a86e"])),
    ink("1178 90 18, 1168 300 34, 1184 560 28", "#fff6e4") + ink("1602 90 18, 1614 300 34, 1598 560 28", "#fff6e4"),
    soft(46, fill("M1210 480L1570 480L1300 1080L560 1080Z", "#fff3cc", 0.4)),
    place({ x: 1196, y: 800, size: 0.67 }, bed(DAWN)),
    glow(1390, 320, 620, "#ffe6ae", 0.5),
  )
}
