// The mattress close up: its fabric, and its layers at a corner that is cut open.
import { blob, box, fill, form, glow, ink, oval, paper, place, soft, times } from "../../paint/brush.ts"
import { at, block, line, quilting, rounded, topOf } from "./block.ts"

/** Where the sensor layer has its near corner: the scene lets signals run along its two edges. */
const NEAR = { x: 1070, y: 575 }
/**
 * Bottom and top of the spring layer, measured from the sensor layer at z 0. The block in the
 * cutaway and the sleeves on its sides both use this pair, so they stay the same height.
 */
const SPRINGS = [-186, -84] as const

/** Pocket springs along one side, each a sleeve with its coil. */
function springs(count: number, along: (k: number) => readonly [u: number, v: number], light: string, dark: string) {
  return times(count, i => {
    // Left edge, right edge and middle of one sleeve, as shares of the side from 0 to 1. The
    // callback turns a share into [u, v], so the same code serves both sides: [0, k] for one, [k,
    // 0] for the other.
    const [from, to, middle] = [i / count, (i + 1) / count, (i + 0.5) / count].map(along)
    const [z0, z1] = SPRINGS
    const sleeve = `M${at(NEAR, [...from, z0])}L${at(NEAR, [...to, z0])}L${at(NEAR, [...to, z1])}L${at(NEAR, [...from, z1])}Z`
    // Six slanted strokes form the coil. They start at z -174 and rise 10 each, 15 apart, so the
    // last ends at -89, still inside the sleeve's top at -84.
    const coil = times(6, turn => {
      const z = z0 + 12 + turn * 15
      return `M${at(NEAR, [...along((i + 0.2) / count), z])}L${at(NEAR, [...along((i + 0.8) / count), z + 10])}`
    })
    return (
      fill(sleeve, i % 2 ? light : dark) +
      line(coil, "#f4ecd8", 4, 0.75) +
      line(`M${at(NEAR, [...middle, z0 + 4])}L${at(NEAR, [...middle, z1 - 4])}`, "#ffffff", 14, 0.07)
    )
  })
}

/** Painted on nothing, because the scene shows it smaller than the frame. */
export function cutaway(): string {
  const edge = (z: number) => `M${at(NEAR, [0, 1, z])}L${at(NEAR, [0, 0, z])}L${at(NEAR, [1, 0, z])}`
  // The layers are painted from the bottom up, so that each can overlap the one below. The gaps
  // between them widen towards the top: 6, 10, 13 and 15.
  return [
    soft(24, fill(topOf(NEAR, [-0.02, 1.03], [-0.03, 1.02], -246), "#02040c", 0.6)),
    block(NEAR, [0, 1], [0, 1], [-226, -192], ["#6f6a60", "#8b8578", "#6f6a60"], 6),
    block(NEAR, [0, 1], [0, 1], SPRINGS, ["#3a4468", "#55608a", "#3f4a72"], 3),
    springs(15, k => [0, k], "#5d6996", "#4c5780"),
    springs(11, k => [k, 0], "#46527c", "#3a4569"),
    block(NEAR, [0, 1], [0, 1], [-74, -20], ["#e9dcc0", "#e2d3b2", "#c0b08e"], 6),
    times(60, i => {
      // Steps of 0.618, wrapped at 1, scatter the dots without chance: 0, 0.618, 0.236 and so on.
      // Odd dots go on one side, even ones on the other, at z -30 to -65, within the foam's -74 to
      // -20.
      const k = (i * 0.618) % 1
      const [x, y] = at(NEAR, i % 2 ? [0, k, -30 - ((i * 7) % 36)] : [k, 0, -30 - ((i * 7) % 36)])
        .split(" ")
        .map(Number)
      return fill(oval(x, y, 3 + (i % 3)), "#a08f6c", 0.45)
    }),
    block(NEAR, [0, 1], [0, 1], [-7, 5], ["#9fe0ff", "#7cc8ff", "#5aaef5"], 3),
    soft(8, line(edge(0), "#7cc8ff", 12, 0.6)),
    block(NEAR, [0, 1], [0, 1], [20, 62], ["#3a529c", "#2b4080", "#1e2f66"], 14),
    form(topOf(NEAR, [0, 1], [0, 1], 64), "transparent", quilting(NEAR, 64, "#9db4f4", "#1d2e66")),
    line(edge(66), "#f2c27b", 5),
  ].join("")
}

/** Navy knit, stitched into lozenges, with the gold piping running through. */
export function material(): string {
  const [across, down] = [260, 176]
  // Rows lie 88 apart and odd ones shift by 130, half a column, so the lozenges interlock. The
  // grid starts at -260, -176, outside the frame, because the whole cloth is turned by -9 degrees.
  const centres = Array.from({ length: 26 * 11 }, (_, i) => {
    const row = Math.floor(i / 11)
    return [((i % 11) - 1) * across + (row % 2 ? across / 2 : 0), ((row - 2) * down) / 2]
  })
  const each = (mark: (x: number, y: number) => string) => centres.map(([x, y]) => mark(x, y)).join("")
  const lozenge = (x: number, y: number) =>
    rounded(`M${x - 112} ${y}L${x} ${y - 74}L${x + 112} ${y}L${x} ${y + 74}Z`, "#2f478f", 8)
  const threads = times(190, i =>
    line(`M-300 ${i * 11 - 300}L2600 ${i * 11 - 300}`, i % 2 ? "#0c1638" : "#9db4f4", 2, 0.12),
  )
  const seam = (width: number) =>
    ink([-200, 300, 900, 1500, 2150].map((x, i) => `${x} ${[960, 880, 730, 480, 80][i]} ${width}`).join(), "#000")
  // All strokes of the piping share one course and differ in width and colour. They are painted
  // from wide and dark to narrow and light, which makes the cord look round.
  const piping = (width: number, colour: string) => seam(width).replace("#000", colour)
  // The upper edge repeats the five points of the seam, so change both together or the piping
  // leaves the edge.
  const beyond = blob("-200 960!, 300 880, 900 730, 1500 480, 2150 80!, 2300 1400!, -300 1400!")
  const side = times(80, i => line(`M-300 ${620 + i * 14}L2300 ${i * 14 - 140}`, "#1b1a24", 3, 0.25))
  return paper(
    0.3,
    fill(box(-20, -20, 1960, 1120), "#101a42"),
    place(
      { turn: -9, x: -60, y: 60 },
      each(lozenge),
      soft(
        20,
        each((x, y) => fill(oval(x, y + 34, 80, 22), "#16245a", 0.8)),
      ),
      soft(
        16,
        each((x, y) => fill(oval(x - 12, y - 22, 58, 22), "#88a2ee", 0.6)),
      ),
      threads,
    ),
    soft(16, fill(beyond, "#050918", 0.7)),
    form(beyond, ["#8e8a86", "#55535c", "#2d2c3a"], side),
    soft(6, piping(40, "#05070f")),
    piping(26, "#a9772f"),
    piping(16, "#f2c27b"),
    place({ x: -2, y: -5 }, piping(4, "#fff0cc")),
    glow(1340, 260, 760, "#ffd9a0", 0.3),
  )
}
