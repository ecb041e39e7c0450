// The valley in the morning, at dusk and by night, and the village lane.
import {
  between,
  blob,
  box,
  fill,
  form,
  glow,
  ink,
  oneOf,
  oval,
  type Placing,
  place,
  soft,
  times,
} from "../../paint/brush.ts"
import { whole } from "../../paint/figure.ts"
import { gouache, hill, lampOver, sheet, sky } from "../../paint/landscape.ts"
import { BOY, sheep } from "./people.ts"
import { CUPPED, standing } from "./poses.ts"

/**
 * The three tree palettes do more than colour trees. As `trees` of an Hour they also supply the
 * field strips and the blades on the slope, and the hills take them directly, so one changed
 * colour shows in all of these.
 */
const GREENS = ["#3f6a3a", "#5c8444", "#2f5438", "#7c9a4c", "#4a7440"]
const PURPLES = ["#3c2f4c", "#54405c", "#2c2438", "#6a4c5c"]
const BLUES = ["#16202f", "#1e2c3e", "#111826", "#263850"]

/**
 * One set of colours for everything in the valley, so that the same drawing functions serve each
 * time of day. `wall` needs at least two entries, because a cottage reads the second for its
 * chimney and the first for the line along its roof; the type doesn't enforce this. `isLit` adds
 * only the glow, so the bright window colours have to be set in `openings` too.
 */
type Hour = {
  sky: readonly string[]
  cloud: string
  far: readonly string[]
  mid: readonly string[]
  ground: readonly string[]
  trees: readonly string[]
  wall: readonly string[]
  roof: string
  isLit: boolean
  /** The colours of a cottage's door and window. */
  openings: readonly [string, string]
}
export const MORNING: Hour = {
  sky: ["#8fc0dc", "#c8dfe0", "#fbe4b4"],
  cloud: "#fff6e4",
  far: ["#a8bcb8", "#c4cdb4"],
  mid: ["#7f9f68", "#94ac70"],
  ground: ["#7fa650", "#5c8840", "#3f6a34"],
  trees: GREENS,
  wall: ["#f4e8cc", "#d8c6a0"],
  roof: "#5c6468",
  isLit: false,
  openings: ["#5a4434", "#6a5a48"],
}
/**
 * The one hour with `isLit` set: the warm `openings` and the glow over the window belong together.
 * The lane borrows this palette but switches both off for its distant cottages.
 */
export const DUSK: Hour = {
  sky: ["#5c4a86", "#c46a72", "#f6a860", "#ffd08a"],
  cloud: "#f09a80",
  far: ["#7c5878", "#a87074"],
  mid: ["#7c5c78", "#8c6470"],
  ground: ["#8a6c78", "#66526a", "#4c4058"],
  trees: PURPLES,
  wall: ["#a8868a", "#7c6270"],
  roof: "#352c42",
  isLit: true,
  openings: ["#ffd08a", "#ffc070"],
}
/**
 * The `openings` are nearly black and `isLit` is off, which keeps the village dark while the boy
 * shouts.
 */
export const NIGHT: Hour = {
  sky: ["#0c1430", "#1e2e58", "#44588a"],
  cloud: "#4c5e92",
  far: ["#3c5280", "#445a84"],
  mid: ["#2c4064", "#304866"],
  ground: ["#3c5274", "#2a3c58", "#1c2a42"],
  trees: BLUES,
  wall: ["#6a7ca4", "#4c5c80"],
  roof: "#1e2a44",
  isLit: false,
  openings: ["#0e1628", "#121c32"],
}

/** A cottage that stands on the origin, 120 wide; its chimney ends at (34, -124). */
function cottage(at: Placing, { wall, roof, isLit, openings }: Hour): string {
  // The order hides the joints. The chimney is drawn first and its foot, at y -72, disappears
  // behind the roof, which spans -104 to -54; the roof in turn covers the top of the wall at -62.
  // The glow comes last and is centred on the window, not on the door.
  return place(
    at,
    fill(box(24, -122, 20, 50), wall[1]),
    form(box(-56, -62, 112, 62), wall, fill(box(30, -62, 26, 62), roof, 0.22)),
    fill(blob("-80 -54!, -58 -72, -44 -104!, 44 -104!, 58 -72, 80 -54!, 0 -60"), roof),
    ink("-44 -104 6, 44 -104 6", wall[0], 0.5),
    fill(box(-10, -40, 20, 40), openings[0]),
    fill(box(-42, -46, 18, 18), openings[1]),
    isLit ? glow(-32, -36, 40, "#ffb050", 0.5) : "",
  )
}

/** The village around (x, y), with chimneys at the given points. */
function village(
  x: number,
  y: number,
  hour: Hour,
  chimneys: readonly (readonly [number, number])[],
  size = 0.62,
): string {
  // Five filler cottages at fixed offsets, which shrink with `size`. In the morning, [-150, 34]
  // times 0.62 and 1.4 gives about (-130, 30), so that house stands near (1020, 590).
  const more = [
    [-150, 34],
    [-60, 62],
    [110, 50],
    [190, 24],
    [40, 96],
  ].map(([dx, dy]) => [x + dx * size * 1.4, y + dy * size * 1.4, size * 0.95])
  // Works back from a chimney's mouth to the spot where its cottage must stand, using the (34,
  // -124) of `cottage`. For (1060, 500) at size 0.62 this gives about (1039, 577). If the chimney
  // moves in `cottage`, these two numbers have to follow, or smoke placed at the given points
  // would miss it.
  const named = chimneys.map(([cx, cy]) => [cx - 34 * size, cy + 124 * size, size])
  // Sorted by the height of the foot on the sheet, so that nearer cottages are painted over those
  // behind. The list is a new one, and the caller's `chimneys` keep their order.
  const homes = [...more, ...named].sort((a, b) => a[1] - b[1])
  const tree = () => {
    // These ranges are in sheet units and don't shrink with `size`, so a smaller village has its
    // trees spread more widely around it.
    const [tx, ty, s] = [x + between(-270, 290), y + between(-10, 110), between(16, 34)]
    // The crown reaches from half of `s` to two and a half times `s` above the foot, so it
    // overlaps the top of the trunk. With `s` 20 the trunk ends 20 up and the crown spans 10 to
    // 50.
    return (
      ink(`${tx} ${ty} 5, ${tx} ${ty - s} 4`, "#4a3a30") + fill(oval(tx, ty - s * 1.5, s * 0.8, s), oneOf(hour.trees))
    )
  }
  // Twelve trees go behind the cottages and six in front. The front ones aren't sorted by depth
  // and may cover part of any house.
  return gouache(
    times(12, tree),
    ...homes.map(([hx, hy, s]) => cottage({ x: hx, y: hy, size: s }, hour)),
    times(6, tree),
  )
}

/** Fields in strips, from the village towards the viewer. */
const fields = (x: number, y: number, hour: Hour) =>
  gouache(
    times(7, i => {
      // The square term makes the strips deeper as they come nearer, and the 6 leaves a gap
      // between neighbours. Strip 0 runs from y to y + 23, strip 1 from y + 29 to y + 58, and
      // strip 6 from y + 264 to y + 323.
      const [top, low] = [y + i * 26 + i * i * 3, y + (i + 1) * 26 + (i + 1) ** 2 * 3 - 6]
      // The corners go round in order: top left, top right, bottom right, bottom left. Both sides
      // move outwards with `i`, so the strips fan out towards the viewer, and the low opacity lets
      // the ground show through.
      return fill(
        blob(
          `${x - 200 - i * 60} ${top}!, ${x + 260 + i * 70} ${top + 8}!, ${x + 300 + i * 80} ${low + 10}!, ${x - 240 - i * 70} ${low}!`,
        ),
        oneOf(hour.trees),
        0.34,
      )
    }),
  )

/** The hillside at the left, whose ridge runs through the points. */
function slope(ridge: string, hour: Hour): string {
  const blade = () => {
    const [x, y] = [between(0, 1300), between(560, 1080)]
    // The size grows with nearness: about 3 at y 560 and about 18 at y 1080. The 460 must stay
    // above the smallest y on the sheet, or blades would shrink to nothing or turn upside down.
    const s = (y - 460) / 34
    return ink(`${x} ${y} ${s * 0.26}, ${x + between(-s, s) * 0.5} ${y - s * 1.6} 1`, oneOf(hour.trees), 0.5)
  }
  // The two outer corners close the shape below the sheet's edge at 1080. `ridge` therefore has to
  // list its points from left to right, or the outline would cross itself.
  return gouache(form(blob(`-60 1120!, ${ridge}, 1500 1120!`), hour.ground, times(260, blade)))
}

const small = (x: number, y: number, size: number) =>
  whole(BOY, { ...standing({ x, y, size }), face: { eyes: "open", mouth: "smile" } })
/**
 * CUPPED is spread after `standing` so that its two arms replace the hanging ones, while the
 * position and the short legs are kept. In the other order the arms would stay down.
 */
const smallShouting = (x: number, y: number, size: number) =>
  whole(BOY, { ...standing({ x, y, size }), ...CUPPED, face: { eyes: "open", mouth: "shout" } })

/** Village at (1150, 560), sun at (1787, 73); the flock's way lies on the slope at the left. */
export const morning = () =>
  sheet(
    sky(MORNING.sky, 420, MORNING.cloud),
    glow(1787, 73, 520, "#fff0b8", 0.9),
    fill(oval(1787, 73, 52), "#fffbe4"),
    hill("0 330, 260 250, 560 330, 900 240, 1240 320, 1560 230, 1920 310", MORNING.far),
    hill("0 430, 400 380, 760 430, 1100 370, 1500 430, 1920 360", MORNING.mid, 150, 420, 80, GREENS),
    hill("0 520, 600 500, 1200 505, 1920 480", MORNING.ground, 40, 520, 60, GREENS),
    fields(1150, 640, MORNING),
    gouache(ink("1180 650 10, 1080 740 20, 980 860 34, 1010 1100 60", "#e0cfa0")),
    village(1150, 560, MORNING, [
      [1060, 500],
      [1160, 493],
      [1215, 480],
    ]),
    slope("-40 480, 180 548, 380 604, 560 662, 760 734, 940 806, 1080 900, 1180 1000", MORNING),
    gouache(ink("150 574 8, 380 636 12, 560 694 16, 760 766 20, 950 842 26, 1060 960 36", "#c8b47c", 0.8)),
    lampOver(1500, 200, "#b8b4c8", 1.2, ["#fff8e4", "#fff0d0"]),
  )

/** Village at (1440, 600), sun at (1472, 203). */
export const dusk = () =>
  sheet(
    sky(DUSK.sky, 420, DUSK.cloud),
    glow(1472, 203, 460, "#ffc070", 0.9),
    fill(oval(1472, 203, 46), "#fff0c0"),
    hill("0 350, 320 270, 700 340, 1080 270, 1420 330, 1920 250", DUSK.far),
    hill("0 470, 500 420, 1000 470, 1500 410, 1920 450", DUSK.mid, 120, 460, 80, PURPLES),
    hill("0 560, 700 540, 1400 548, 1920 520", DUSK.ground, 30, 560, 60, PURPLES),
    fields(1440, 690, DUSK),
    village(1440, 600, DUSK, [
      [1325, 500],
      [1400, 470],
    ]),
    slope("-40 400, 260 430, 560 520, 820 640, 1040 780, 1200 960", DUSK),
    sheep({ x: 300, y: 560, size: 0.34 }, "#e8c8b8", "#8a6a7c"),
    sheep({ x: 402, y: 610, size: 0.38, flip: true }, "#e8c8b8", "#8a6a7c"),
    sheep({ x: 230, y: 640, size: 0.42 }, "#e8c8b8", "#8a6a7c"),
    small(560, 470, 0.24),
    lampOver(1472, 260, "#b0a0c0", 1.2, ["#ffe8c8", "#f4b890"]),
  )

/** The rock on the ridge is at (420, 520), the dark village at (1330, 770). */
export const night = () =>
  sheet(
    sky(NIGHT.sky, 500, NIGHT.cloud),
    times(120, () => fill(oval(between(0, 1920), between(0, 420), between(1, 2.6)), "#fff", between(0.3, 0.9))),
    glow(1180, 190, 420, "#c8d4f8", 0.6),
    fill(oval(1180, 190, 74), "#f4f2e4"),
    hill("0 520, 300 440, 760 520, 1160 440, 1560 510, 1920 430", NIGHT.far),
    hill("0 640, 500 590, 1000 640, 1500 580, 1920 620", NIGHT.mid, 120, 630, 90, BLUES),
    hill("0 720, 900 700, 1920 690", NIGHT.ground, 40, 730, 60, BLUES),
    fields(1330, 850, NIGHT),
    village(
      1330,
      770,
      NIGHT,
      [
        [1250, 700],
        [1350, 690],
      ],
      0.56,
    ),
    slope("-40 470, 200 500, 420 548, 620 640, 800 780, 960 960", NIGHT),
    gouache(form(blob("330 566!, 350 510, 420 496, 492 520, 520 590!"), ["#5c6c8c", "#2a364e"])),
    smallShouting(424, 372, 0.23),
    sheep({ x: 250, y: 560, size: 0.36 }, "#b4c0dc", "#5a6888"),
    sheep({ x: 170, y: 600, size: 0.42, flip: true }, "#b4c0dc", "#5a6888"),
    sheep({ x: 560, y: 690, size: 0.4 }, "#b4c0dc", "#5a6888"),
    lampOver(900, 260, "#98a4cc", 1.3, ["#f0f4ff", "#b8c8ec"]),
  )

/** For the coda: the boy at (588, 548) looks over the valley; the sun is at (1667, 133). */
export const lookingBack = () =>
  sheet(
    sky(MORNING.sky, 460, MORNING.cloud),
    glow(1667, 133, 520, "#fff0b8", 0.9),
    fill(oval(1667, 133, 50), "#fffbe4"),
    hill("0 400, 340 320, 700 400, 1060 310, 1420 390, 1920 300", MORNING.far),
    hill("0 520, 460 460, 900 520, 1300 450, 1920 500", MORNING.mid, 140, 510, 90, GREENS),
    hill("0 630, 900 610, 1920 590", MORNING.ground, 50, 640, 80, GREENS),
    fields(1400, 760, MORNING),
    village(
      1400,
      690,
      MORNING,
      [
        [1330, 610],
        [1440, 600],
      ],
      0.55,
    ),
    slope("-40 560, 260 610, 520 690, 760 790, 980 900, 1100 1020", MORNING),
    gouache(form(blob("500 740!, 520 690, 590 676, 660 696, 690 760!"), ["#a89c88", "#6e6454"])),
    smallShouting(590, 549, 0.24),
    sheep({ x: 400, y: 720, size: 0.44 }),
    sheep({ x: 300, y: 690, size: 0.4, flip: true }),
    sheep({ x: 240, y: 800, size: 0.52 }),
    lampOver(1500, 240, "#b8b4c8", 1.2, ["#fff8e4", "#fff0d0"]),
  )

/** A sunken place in the grass, black at (1050, 640). */
export const darkGrass = () => {
  const blade = () => {
    // Despite its name, `far` grows towards the viewer: 0 is the back edge of the grass and 1 the
    // front.
    const [x, far] = [between(-40, 1960), between(0, 1)]
    // Nearer blades stand lower on the sheet and are taller. At `far` 0.5 the root is at y 860 and
    // the blade is 410 tall; at 1 the root is at 1100, below the visible edge.
    const [y, tall] = [620 + far * 480, 200 + far * 420]
    const colour = oneOf(far < 0.5 ? ["#4a3a5c", "#5c4668", "#3a2e4c"] : ["#241c34", "#1a1428", "#30264a"])
    const bend = between(-190, 190)
    // At 60 percent of its height a blade has taken only 30 percent of its bend, so it rises
    // steeply and droops at the tip.
    return ink(
      `${x} ${y} ${4 + far * 9}, ${x + bend * 0.3} ${y - tall * 0.6} ${4 + far * 6}, ${x + bend} ${y - tall} 0.5`,
      colour,
      0.9,
    )
  }
  // The layers make the hollow sink into the grass: most blades first, then a wide blurred
  // darkness, then 110 more blades across it, and last a smaller dark patch that keeps the middle
  // black. Without the second set of blades the darkness would lie on top like a stain.
  return sheet(
    gouache(fill(box(-20, -20, 1960, 1120), ["#c4707a", "#6a4a78", "#2c2240", "#140f20"])),
    glow(1700, 60, 620, "#ffa070", 0.5),
    hill("0 380, 500 320, 1000 390, 1500 310, 1920 360", ["#4c3858", "#332844"]),
    gouache(times(340, blade)),
    soft(46, fill(oval(1050, 640, 300, 150), "#05040a", 0.95)),
    gouache(times(110, blade)),
    soft(30, fill(oval(1050, 650, 170, 76), "#040308", 0.9)),
  )
}

/** The lane: its lights and the near door are those of the scene's tables. */
export function lane(): string {
  // `x` and `w` only spread the blotches; the wall's shape comes from `d` alone. The two have to
  // agree, as with the outline from 860 to 1190 that is given 860 and 330.
  const plaster = (d: string, colours: readonly string[], x: number, w: number) =>
    form(
      d,
      colours,
      times(26, () =>
        fill(
          oval(between(x, x + w), between(60, 1000), between(20, 90), between(8, 30)),
          oneOf(["#4a3a48", "#b49a94"]),
          0.2,
        ),
      ),
    )
  // (x, y) is the middle of the opening, not a corner. The frame stands out 12 on each side, but a
  // door has none below, since it ends at the threshold. A window's bars sit at its quarters: one
  // 60 wide around 1010 has them at 995, 1010 and 1025.
  const opening = (x: number, y: number, w: number, h: number, isDoor: boolean) =>
    fill(box(x - w / 2 - 12, y - h / 2 - 12, w + 24, h + (isDoor ? 12 : 24)), "#3a2a22") +
    fill(box(x - w / 2, y - h / 2, w, h), ["#8a5a30", "#6a4426"]) +
    (isDoor
      ? ""
      : times(3, i =>
          ink(
            `${x - w / 2 + ((i + 1) * w) / 4} ${y - h / 2} 5, ${x - w / 2 + ((i + 1) * w) / 4} ${y + h / 2} 5`,
            "#3a2a22",
          ),
        ) +
        times(3, i =>
          ink(
            `${x - w / 2} ${y - h / 2 + ((i + 1) * h) / 4} 5, ${x + w / 2} ${y - h / 2 + ((i + 1) * h) / 4} 5`,
            "#3a2a22",
          ),
        ))
  // `x`, `w` and `y` place the slanting strokes, not the roof, which is `d`. There is one stroke
  // for each 34 of width, so a roof 400 wide gets 12.
  const tiles = (d: string, x: number, w: number, y: number) =>
    form(
      d,
      ["#3c3448", "#2a2436"],
      times(Math.round(w / 34), i => ink(`${x + i * 34} ${y - 40} 3, ${x + i * 34 + 14} ${y + 200} 5`, "#5a5068", 0.6)),
    )
  // Painted from far to near: sky, hills, small cottages, ground, the houses on the left, then the
  // wall on the right. The hills start only at x 1100, because the houses cover what lies further
  // left. The near door goes on after the plaster and the eaves, and all its parts are measured
  // from DOOR, so it moves as one piece.
  return sheet(
    sky(["#4a3f78", "#a4607c", "#f0a070"], 470, "#e89a88"),
    hill("1100 420, 1300 360, 1560 420, 1800 350, 1960 400", DUSK.far),
    hill("1100 500, 1400 470, 1700 500, 1960 470", DUSK.mid, 60, 480, 30, PURPLES),
    gouache(
      ...[1470, 1530, 1590, 1650].map((x, i) =>
        cottage({ x, y: [530, 544, 524, 536][i], size: 0.34 }, { ...DUSK, isLit: false, openings: MORNING.openings }),
      ),
    ),
    gouache(
      form(
        blob("-20 960!, 640 880!, 1180 846!, 1420 560!, 1700 556!, 1760 880!, 1960 1000!, 1960 1120!, -20 1120!"),
        ["#6a5470", "#4c3c56", "#332a40"],
        times(60, () => {
          const y = between(600, 1080)
          // The stones grow and stay flat towards the viewer: about 7 by 2 at y 600 and 60 by 21
          // at y 1080. Since y never goes below 600, the size can't reach zero.
          return fill(oval(between(0, 1900), y, (y - 540) / 9, (y - 540) / 26), oneOf(["#83698a", "#2e263a"]), 0.45)
        }),
      ),
    ),
    gouache(
      plaster(blob("860 200!, 1190 380!, 1190 852!, 860 900!"), ["#8c7288", "#6a5670"], 860, 330),
      tiles(blob("840 130!, 1000 150, 1240 390!, 1180 410!, 840 280!"), 840, 400, 220),
      opening(1010, 566, 60, 133, false),
      opening(1121, 746, 50, 210, true),
      plaster(blob("-20 120!, 880 200!, 880 910!, -20 1010!"), ["#a8889a", "#7c6480"], 0, 880),
      tiles(blob("-20 -20!, 700 -20!, 920 170!, 900 240!, -20 170!"), -20, 940, 80),
      ink("-20 168 22, 900 236 22", "#241c2c"),
      fill(box(DOOR.x0 - 22, DOOR.y0 - 26, 222, 580), "#3a2a22"),
      fill(box(DOOR.x0, DOOR.y0, 174, 552), ["#d8924a", "#8a5428"]),
      fill(box(DOOR.x0 + 100, DOOR.y0, 74, 552), ["#5a4030", "#3e2c22"]),
      ink(`${DOOR.x0 + 112} ${DOOR.y0 + 270} 10, ${DOOR.x0 + 112} ${DOOR.y0 + 310} 10`, "#c99a4a"),
      opening(240, 560, 170, 190, false),
    ),
    gouache(
      plaster(blob("1770 120!, 1960 60!, 1960 1010!, 1770 890!"), ["#8c7288", "#5e4c66"], 1770, 190),
      tiles(blob("1730 170!, 1960 -20!, 1960 120!, 1740 230!"), 1730, 230, 100),
      opening(1890, 446, 60, 250, false),
      ink("1720 900 26, 1716 700 14", "#3a2f44"),
      fill(oval(1712, 660, 70, 60), "#3c2f4c"),
    ),
    lampOver(1000, 600, "#9a8cb0", 1.1, ["#ffe6cc", "#e0b0a0"]),
  )
}
/**
 * The top left corner of the door leaf. It is declared after `lane`, which works because `lane`
 * reads it only when called; a call while the module is still loading, above this line, would
 * throw.
 */
const DOOR = { x0: 553, y0: 332 }
