// Things seen closely on a table: her savings, the combs, the two gifts.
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
  pivot,
  place,
  times,
} from "../../paint/brush.ts"
import { figure, type Limb, limb, type Person } from "../../paint/figure.ts"
import { BRASS, DARK, darkEdges, dusk, gouache, indoors, shadow } from "./light.ts"
import { DELLA, JIM } from "./people.ts"
import { candle, chain, comb, garland, holly, lamplight, ring, sideComb } from "./props.ts"
import { curtain, nightWindow, walls } from "./room.ts"

/** Old boards, each `depth` deep, from `top` to the foot of the sheet. */
function planks(top: number, depth: number): string {
  // `times` hands this the board's index. Grain, knot and colour are drawn at random inside it, so
  // each board gets its own, while the seam is the same on all.
  const plank = (i: number) => {
    const y = top + i * depth
    const grain = () => {
      // The last point of a stroke lies 3 * 240 = 720 beyond `x`, so a stroke from -400 enters at
      // the left edge and one from 1800 runs off the right.
      const [x, level] = [between(-400, 1800), y + between(0, depth)]
      // The widths 0.5, 3, 4, 0.5 thin the stroke at both ends, and each point strays up to 7 from
      // the level. A plain `join()` sets commas between the points, as the point lists for `ink`
      // need.
      const line = [0.5, 3, 4, 0.5].map((width, k) => `${x + k * 240} ${level + between(-7, 7)} ${width}`)
      return ink(line.join(), oneOf([DARK, DARK, "#c08c54"]), between(0.15, 0.45))
    }
    // The factor 0.3 to 0.7 keeps the knot's centre off the seams: in a board 226 deep it lies
    // about 68 to 158 below the upper edge. The rings grow from 32 by 13 to 76 by 25.
    const knot = place(
      { x: between(100, 1820), y: y + depth * between(0.3, 0.7) },
      fill(oval(0, 0, 17, 8), DARK, 0.6),
      times(3, k => ring(oval(0, 0, 32 + k * 22, 13 + k * 6), "#452a2250", 2.5)),
    )
    return form(
      box(-20, y, 1960, depth),
      oneOf(["#7d4c30", "#86553a", "#74462e"]),
      times(46, grain),
      knot,
      fill(box(-20, y, 1960, 6), "#2a1716"),
      fill(box(-20, y + 6, 1960, 3), "#c08c54", 0.5),
    )
  }
  // Rounding up makes the last board reach y 1100 or pass it: top -30 and depth 226 give exactly 5
  // boards, top 640 and depth 150 give 3.07, hence 4, which end at 1240.
  return gouache(times(Math.ceil((1100 - top) / depth), plank))
}

function doily(x: number, y: number, r: number): string {
  // Thirty scallops at 12 degrees close the circle, so the two numbers must change together. For r
  // = 170 the lobes are about 38 wide and their centres about 35.5 apart, which leaves no gap in
  // the rim.
  const scallop = (i: number) =>
    place(
      { x, y, turn: i * 12 },
      fill(oval(r, 0, r / 9), "#e4d4b4"),
      fill(oval(r, 0, r / 24), "#6b4430"),
      fill(leaf(r * 0.68, 0, r * 0.2, 0, r / 18, 0), "#9c8468"),
    )
  return gouache(fill(oval(x, y, r), "#e4d4b4"), times(30, scallop))
}

function purse(): string {
  // The fan is symmetrical about x 0: its first pleat runs through -75, -110, -90 and its sixth
  // through 75, 110, 90. A different count needs new offsets and steps.
  const pleats = times(6, i =>
    ink(`${-75 + i * 30} -20 2, ${-110 + i * 44} 70 9, ${-90 + i * 36} 140 2`, "#54202e", 0.7),
  )
  // The dark mouth is painted after the body and hides the upper ends of the pleats, which start
  // at y -20, inside the oval. The brass rim then covers the edge of the mouth.
  return gouache(
    form(
      blob("-104 -40!, 104 -40!, 142 60, 104 142, 0 160, -104 142, -142 60"),
      "#8c3440",
      dry(12, fill(oval(-50, 40, 50, 60), "#c4604f", 0.8)),
      pleats,
    ),
    fill(oval(0, -44, 108, 44), "#24141a"),
    ring(oval(0, -44, 108, 44), BRASS, 11),
    fill(oval(-6, -98, 12), "#f4d480"),
    fill(oval(6, 8, 12), "#f4d480"),
  )
}

/** Della's arms as she sees them: one holds the purse, the other gathers the coins. */
function herArms(): string[] {
  // With only a size given, the limb points are sheet positions divided by 1.75: the last point of
  // the holding arm, 998 486, comes to about 1746 850, beside the purse at 1650 790. If the purse
  // moves, this arm has to follow.
  const at = { size: 1.75 }
  // `as const` keeps "closed" a literal type; as a plain string it would be too wide for a set of
  // named hands.
  const holding = { at, near: { through: limb("1130 700, 1062 590, 998 486"), hand: "closed", bend: -12 } } as const
  const gathering = { at, near: { through: limb("250 760, 318 600, 388 500"), bend: 16 } } as const
  // Each pose is a figure of its own, of which just the near arm is kept. The same limb serves as
  // `far` merely to complete the pose, and that part is dropped with the body and head.
  return [holding, gathering].map(pose => figure(DELLA, { ...pose, far: pose.near }).near)
}

/** From above, with the candle at (1338, 140). The coins land in the middle and the sum stands on the left. */
export const table = () =>
  indoors(
    planks(-30, 226),
    doily(1338, 130, 170),
    shadow(1346, 190, 120, 96),
    gouache(
      ring(oval(1462, 196, 34, 28), "#a87832", 13),
      fill(oval(1338, 176, 112, 96), ["#f0c468", "#8f5c1e"]),
      fill(oval(1338, 176, 90, 76), ["#8f5c1e", "#dca640"]),
      ink("1338 196 72, 1338 156 70", "#e2cca4"),
      fill(oval(1338, 154, 35, 31), "#fff3d6"),
    ),
    shadow(1660, 860, 150, 110),
    place({ x: 1650, y: 790, turn: -42 }, purse()),
    ...herArms(),
    gouache(holly({ x: 930, y: 130, size: 1.1, turn: 20 })),
    dusk(0.62, 0.36, "#463850"),
    lamplight(1338, 140, 520),
    fill(leaf(1338, 160, 70, -86, 32), "#ffc040"),
    fill(leaf(1338, 158, 44, -86, 17), "#fffbe0"),
    darkEdges("top", "left", "right", "bottom"),
  )

/** Tissue paper inside the given outline, creased around the origin. */
function tissue(outline: string): string {
  // Each crease is a wedge with its tip 120 to 300 from the middle and its wide end at 700, past
  // the farthest corner of either outline, about 635 away. The turn sends it in a random
  // direction, so outlines must be written around the origin.
  const crease = () =>
    place(
      { turn: between(0, 360) },
      fill(
        blob(`${between(120, 300)} 0!, 700 ${between(-70, -10)}!, 700 ${between(10, 60)}!`),
        oneOf(["#eef4e8", "#8ea8a4"]),
        0.35,
      ),
    )
  return gouache(form(blob(outline), "#c4d6cc", times(30, crease)))
}

/** Two hands that reach from below for "x y", and for the same place on the other side of the middle. */
function hands(who: Person, reach: Limb): string {
  // Both hands are the near arm of one pose, the second mirrored about x 960, the middle of the
  // sheet. Her last point 420 590 becomes 960 + 1.5 * 420 = 1590 and 885, and its mirror image 330
  // and 885, at the lower corners of the tissue.
  const from = (flip: boolean) =>
    figure(who, {
      at: { x: 960, size: 1.5, flip },
      near: { through: reach, bend: -12 },
      far: { through: reach, hand: "hidden" },
    }).near
  return from(false) + from(true)
}
const herHands = () => hands(DELLA, limb("560 800, 490 690, 420 590"))
/** From the far side of the table. */
const hisHands = () => pivot(960, 540, 180, hands(JIM, limb("450 800, 390 690, 336 560")))

/** The rims follow the scene's `RIMS`, and all three combs stay under its parcel. The lamp is at (710, 30). */
const unwrapped = (reaching = "") =>
  indoors(
    planks(-60, 250),
    gouache(fill(oval(710, 16, 84, 72), ["#f0c468", "#8f5c1e"]), fill(oval(710, 10, 58), "#ffe3a0")),
    shadow(970, 730, 520, 210),
    place(
      { x: 960, y: 610 },
      tissue(
        "-420 -300!, -120 -280!, 110 -322!, 430 -290!, 490 -60!, 570 280!, 240 300!, 0 336!, -260 296!, -560 300!, -500 20!",
      ),
    ),
    comb("790 432, 820 420, 900 405, 1000 400, 1100 410, 1200 440, 1300 500", [-22, 165]),
    comb("1000 779, 1060 760, 1160 700, 1220 640", [-62, -112]),
    comb("640 508, 720 530, 840 600, 905 690, 960 790", [-84, 66]),
    gouache(holly({ x: 270, y: 420, size: 1.4 }), holly({ x: 1640, y: 460, size: 1.3, turn: 70 })),
    reaching,
    dusk(0.48, 0.5, "#4e4060"),
    lamplight(710, 30, 200),
    darkEdges("top"),
  )
/**
 * The hands are passed in as finished drawing, because they must lie over combs and tissue but
 * under the dusk and lamplight that tone the whole table.
 */
export const combs = () => unwrapped()
/**
 * The half turn takes x y to 1920 - x, 1080 - y, so arms written as rising from the foot of the
 * sheet come in from its top edge.
 */
export const combsGiven = () => unwrapped(hisHands())
export const combsTouched = () => unwrapped(herHands())

/** Panes in [0, 0, 1100, 560], the flame at (1440, 450), and a calm upper right for the closing line. */
export const gifts = () =>
  indoors(
    walls(1920, 700, 900, "#5c5840"),
    nightWindow(-20, -20, 1120, 580, 4),
    curtain({ x: 1180, y: -30, flip: true, size: 0.98 }),
    planks(640, 150),
    gouache(garland("-10 604, 200 622, 420 600, 640 622, 860 600, 1090 616")),
    shadow(830, 890, 270, 60),
    place(
      { x: 850, y: 830 },
      tissue("-270 -96!, -60 -116!, 220 -108!, 250 0!, 230 112!, -40 132!, -330 116!, -290 10!"),
    ),
    sideComb({ x: 686, y: 806, turn: -38, size: 0.38 }),
    sideComb({ x: 856, y: 760, size: 0.46 }),
    sideComb({ x: 1014, y: 800, turn: 38, size: 0.38 }),
    shadow(1350, 890, 250, 50),
    gouache(
      form(
        blob("1170 782!, 1550 770!, 1600 910!, 1124 930!"),
        "#28345e",
        dry(14, fill(oval(1380, 810, 170, 24), "#4c5c94")),
      ),
      fill(blob("1124 930!, 1600 910!, 1598 932!, 1126 952!"), "#181e3c"),
    ),
    shadow(1440, 730, 110, 16),
    gouache(holly({ x: 400, y: 800, size: 1.1 }), holly({ x: 1640, y: 730, size: 0.8, turn: 40 })),
    dusk(0.62, 0.68, "#4e4468"),
    lamplight(1440, 450, 460),
    chain(
      "1230 812, 1190 842, 1180 880, 1230 896, 1275 875, 1300 840, 1350 826, 1392 860, 1440 878, 1484 858, 1500 820",
      23,
    ),
    candle({ x: 1440, y: 450, size: 2.6 }, 82),
    glow(1150, 820, 520, "#ffc878", 0.2),
  )
