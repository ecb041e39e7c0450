// The tortoise: a tall golden shell, a blue neckerchief, and a smile that does not hurry.
import { blob, dry, fill, ink, oval, type Placing, place, soft, times } from "../../paint/brush.ts"
import { bead, blush, DARK, limb, rimmed, shut, sticker } from "./body.ts"

const [SKIN, MOSS, RIM] = ["#9ccc62", "#5f9440", "#47702f"]
const [SHELL, PLATE, EDGE] = ["#dca44a", "#f2c56c", "#8a5a28"]
const [SCARF, FOLD] = ["#4aa3df", "#2b78b4"]

/**
 * For parts in full light; the far legs in walking use MOSS as their main colour instead, which
 * sets them back.
 */
const skin = (line: string) => limb(RIM, line, SKIN)

export type Face = "calm" | "glad"

/**
 * Eyes and mouth are chosen separately by the same test, and whatever is not calm gets the glad
 * version of both. A third face would need its own case in each. The features sit right of the
 * middle, so the head looks right unless its placing flips it.
 */
function head(at: Placing, face: Face): string {
  const skull = blob("-6 -112, 70 -98, 116 -34, 112 34, 56 82, -20 88, -88 52, -108 -20, -74 -90")
  return place(
    at,
    rimmed(
      RIM,
      skull,
      SKIN,
      dry(12, ink("-110 -30 26, -70 70 44, 20 100 34", MOSS, 0.7)),
      soft(10, fill(oval(-10, -74, 46, 18), "#c9e795", 0.9)),
    ),
    face === "calm" ? bead(-4, -16, 20) + bead(74, -16, 20) : shut(-8, -10, true, 24) + shut(74, -10, true, 24),
    blush(-36, 26, 25, 17),
    blush(98, 22, 15, 15),
    face === "calm"
      ? ink("6 34 3, 24 48 8, 50 48 8, 68 32 3", DARK)
      : fill(blob("2 28!, 36 36, 74 26!, 60 64, 36 72, 14 62"), "#a23c3c") + fill(oval(37, 62, 16, 8), "#f08a86"),
  )
}

/**
 * The base lies on y 0 and the top at -350. The corners of the top plate reach past the curve of
 * the dome, so the plates are given to rimmed with the shell and not painted over it. Light and
 * shade come after the plates to run across them.
 */
function dome(): string {
  const shape = blob("-300 0!, -296 -130, -200 -290, 0 -350, 200 -290, 296 -130, 300 0!")
  const plate = (points: string) => rimmed("#b67c34", blob(points), PLATE)
  const plates = [
    plate("-76 -262!, 76 -262!, 118 -168!, 64 -86!, -64 -86!, -118 -168!"),
    plate("-226 -226!, -112 -262!, -150 -166!, -96 -80!, -236 -72!, -280 -120!"),
    plate("226 -226!, 112 -262!, 150 -166!, 96 -80!, 236 -72!, 280 -120!"),
    plate("-70 -296!, 70 -296!, 110 -350!, -110 -350!"),
  ]
  const light = soft(20, fill(oval(-90, -250, 120, 46), "#ffe9ae", 0.75))
  const shade = dry(20, ink("300 -200 40, 260 -50 90, 0 10 50, -280 0 40", "#a8702c", 0.65))
  // The band along the base is 12 wider than the dome on either side and is painted last, covering
  // its lower edge.
  return rimmed(EDGE, shape, SHELL, ...plates, light, shade) + limb(EDGE, "-312 -6 44, 0 14 50, 312 -6 44", SHELL)
}

const knot = (at: Placing) =>
  place(
    at,
    limb(FOLD, "-74 -24 34, 0 8 44, 70 -26 34", SCARF),
    rimmed(FOLD, blob("-14 8!, 34 4!, 66 84!, 10 66!, -30 92!"), SCARF),
  )

/** The four legs, each a stroke down to the ground. */
export type Stride = { far: string[]; near: string[]; head: Placing; neck: string; lean: number }

/**
 * The dark oval is centred on the sheet's origin and not on the leg, so it shades whatever part of
 * the leg comes within 26 of the ground. A foot lifted higher loses it.
 */
const foot = (line: string) => limb(RIM, line, SKIN, dry(8, fill(oval(0, 0, 500, 26), MOSS, 0.5)))

/**
 * The shell is painted after all four legs and hides their tops, which start at about its base
 * line of y -120. The neckerchief is worked out from the head, so it follows along: a head at
 * (284, -500) puts the knot at (240, -392). The neck is a stroke of its own and has to be redrawn
 * when the head moves.
 */
export const walking = ({ far, near, head: at, neck, lean }: Stride): string =>
  sticker(
    ...far.map(line => limb(RIM, line, MOSS)),
    skin("-240 -130 50, -310 -110 26, -350 -80 6"),
    skin(neck),
    ...near.map(foot),
    place({ x: -30, y: -120, turn: lean, size: 0.92 }, dome()),
    knot({ x: (at.x ?? 0) - 44, y: (at.y ?? 0) + 108, turn: 12, size: 0.95 }),
    head(at, "calm"),
  )

/** On its hind legs, its belly towards us. */
export type Upright = { arms: string[]; head: Placing; medal?: boolean; shell?: number }

/**
 * The medal takes the place of the neckerchief, so the two are never worn together. The shell
 * factor widens the shell only; its height stays the same.
 */
export function upright({ arms, head: at, medal = false, shell = 1 }: Upright): string {
  const belly = blob("-110 -400, 0 -430, 110 -400, 158 -260, 136 -110, 0 -66, -136 -110, -158 -260")
  const lines = times(3, i =>
    ink(`-170 ${-330 + i * 88} 5, 0 ${-316 + i * 88} 8, 170 ${-330 + i * 88} 5`, "#d9b26a", 0.9),
  )
  const shine = fill(oval(-12, -12, 16, 12), "#fff6c9")
  // The ribbons meet at y -268, and the medal, reaching up to -226 - 58 = -284, covers the join.
  const award =
    ink("-74 -424 26, -36 -330 26, 0 -268 26", "#e85a4f") +
    ink("74 -424 26, 36 -330 26, 0 -268 26", "#e85a4f") +
    place({ y: -226 }, rimmed("#b8801a", oval(0, 0, 58), "#ffc93c", fill(oval(0, 0, 38), "#ffdf7d"), shine))
  // The arms come after shell and belly and so lie across them, and the head goes on last, over
  // the neckerchief or the ribbons.
  return sticker(
    rimmed(
      EDGE,
      oval(0, -262, 226 * shell, 216),
      SHELL,
      dry(18, ink("200 -380 40, 200 -160 70, 0 -40 60", "#a8702c", 0.7)),
    ),
    limb(RIM, "-84 -110 96, -96 -30 100", SKIN),
    limb(RIM, "84 -110 96, 96 -30 100", SKIN),
    rimmed("#b67c34", belly, "#fbe3a6", lines, dry(16, ink("150 -380 20, 150 -140 50, 0 -70 40", "#d9a95c", 0.6))),
    ...arms.map(skin),
    medal ? award : knot({ y: -424, size: 1.15 }),
    head(at, "glad"),
  )
}
