// The flat: its walls and its furniture, to be set up anew for each view.
import { blob, box, dry, fill, form, ink, leaf, oneOf, oval, type Placing, place, times } from "../../paint/brush.ts"
import { AFTERNOON, flakes, NIGHT, skyline } from "./city.ts"
import { BRASS, DARK, faint, gouache, SNOW, shadow, WOOD } from "./light.ts"
import { candle, garland } from "./props.ts"

/**
 * Shared by the casing and the glazing bars, which therefore read as one piece of joinery.
 */
const FRAME = "#c9b48c"
/**
 * Three leaves fan out from one root. Since y grows downwards, -90 points straight up, and that
 * middle leaf is the longest.
 */
const sprig = (x: number, y: number) =>
  place({ x, y }, ...[-140, -90, -40].map(turn => fill(leaf(0, 14, turn === -90 ? 24 : 17, turn, 8, 0), "#d9c58c")))

/** Wallpaper down to the `rail`, panelling down to the `floor`, and boards below it. */
export function walls(width: number, rail: number, floor: number, paper = "#8a8358"): string {
  // One stripe with a row of sprigs halfway to the next stripe. Odd columns sit 48 lower, half the
  // spacing of 96, which staggers the pattern. The count runs past the rail, and the form around
  // the paper trims the surplus.
  const column = (i: number) =>
    fill(box(i * 96 - 6, -20, 12, rail + 20), "#d9c58c", 0.2) +
    faint(
      0.5,
      times(Math.ceil(rail / 96) + 1, j => sprig(i * 96 + 48, j * 96 + (i % 2) * 48)),
    )
  // Nine panels end at x 1954, enough for a view 1920 wide but not for a much wider one. Their
  // height is what is left of the panelling after 86 of margin, so `floor` must lie more than 86
  // below `rail`.
  const panels = times(9, i => fill(box(i * 220 + 14, rail + 48, 180, floor - rail - 86), DARK, 0.35))
  // The joints are 130 apart at the wall and 290 at the front, which gives the perspective. Board
  // 8 runs from x 960 to x 960, so the floor recedes towards the middle of a 1920 view whatever
  // `width` says.
  const boards = times(17, i => ink(`${i * 130 - 80} ${floor} 2, ${i * 290 - 1360} ${floor + 440} 8`, DARK, 0.5))
  // Each layer reaches a little under the next: the paper 20 past the rail, the panelling 15 past
  // the floor line. This order therefore leaves no gap at the joins.
  return [
    gouache(form(box(-20, -20, width + 40, rail + 40), paper, times(width / 96 + 1, column))),
    gouache(
      form(
        box(-20, rail, width + 40, floor - rail + 15),
        "#6b4430",
        panels,
        fill(box(-20, rail, width + 40, 20), "#9a6840"),
      ),
    ),
    gouache(form(box(-20, floor, width + 40, 440), "#8a5834", boards)),
  ].join("")
}

/** The dark frieze above the picture rail, down to `y`: the captions of the split screens stand on it. */
export function frieze(width: number, y: number): string {
  // Each swag ends where the next begins, 160 further on, and sags by 40 between. The knob is
  // painted after the swag to cover its end.
  const swag = (i: number) =>
    ink(`${i * 160} ${y - 96} 3, ${i * 160 + 80} ${y - 56} 7, ${i * 160 + 160} ${y - 96} 3`, "#6b4a30") +
    fill(oval(i * 160, y - 98, 9), "#7d5634")
  // The rail straddles the lower edge, from y - 14 to y + 12, so the frieze really ends 12 below
  // `y`. Swags beyond the width are trimmed by the form.
  return gouache(
    form(box(-20, -20, width + 40, y + 20), "#33211b", times(Math.ceil(width / 160) + 1, swag)),
    fill(box(-20, y - 14, width + 40, 26), "#8a5c3a"),
    fill(box(-20, y - 14, width + 40, 7), "#c4935c"),
  )
}

export function rug(x: number, y: number, r: number): string {
  // The keys are colours and the values fractions of the radius. Entries keep the order written
  // here, and it must run from large to small, since each oval covers the middle of the one before
  // and leaves only a ring of it.
  const bands = Object.entries({ "#d6a45c": 0.92, "#4c5f66": 0.88, "#a34a42": 0.79 })
  return gouache(
    form(
      oval(x, y, r, r * 0.175),
      "#8c3a3a",
      ...bands.map(([colour, k]) => fill(oval(x, y, r * k, r * k * 0.165), colour)),
    ),
  )
}

/**
 * The keys are the values that `window` accepts as its hour, so a new entry with sky, far and near
 * is enough to add another time of day. slice copies, which leaves the shared NIGHT list as it is.
 */
const OUTSIDE = {
  night: { sky: NIGHT.slice(0, 3), far: "#4a5a8c", near: "#26335a" },
  afternoon: { sky: AFTERNOON, far: "#9aa2c4", near: "#66719e" },
}

/** The glass is the given rectangle; behind it, roofs in the snow. */
export function window(x: number, y: number, w: number, h: number, panes: number, hour: keyof typeof OUTSIDE): string {
  // The line of the sill, on which both rows of roofs and the snow rest.
  const foot = y + h
  const { sky, far, near } = OUTSIDE[hour]
  // Ordered from far to near. The flakes follow the area: a window of 480 by 620 gets 60. Each
  // pane gets a mound of snow wider than itself, 0.62 of its width to either side, so the mounds
  // merge, and the form hides all but their tops.
  const view = [
    skyline(x - 30, x + w, foot - 300, foot, far, 0.7),
    skyline(x - 50, x + w, foot - 200, foot, near),
    flakes(x, y, w, h, Math.round((w * h) / 5000)),
    times(panes, i => fill(oval(x + (w * (i + 0.5)) / panes, foot + 8, (w * 0.62) / panes, 36), SNOW)),
  ]
  // The casing shows as a border of 22 because the view is painted over its middle. Bars come
  // after the view and stand between panes only: three panes across 480 put them at 160 and 320,
  // and a single pane has none.
  return gouache(
    fill(box(x - 22, y - 22, w + 44, h + 44), FRAME),
    form(box(x, y, w, h), sky, ...view),
    fill(box(x, y + h * 0.42, w, 12), FRAME),
    times(panes - 1, i => fill(box(x + (w * (i + 1)) / panes - 5, y, 10, h), FRAME)),
    fill(box(x - 40, foot, w + 80, 24), "#e0cca2"),
  )
}

export const nightWindow = (x: number, y: number, w: number, h: number, panes = 1) => window(x, y, w, h, panes, "night")

/** It hangs from its upper left corner, 660 long, and is tied back to that side. */
export function curtain(at: Placing): string {
  // These strokes pinch together near y 410, as the cloth does, so a change to the waist of the
  // outline has to be made here too.
  const folds = dry(5, ink("28 0 16, 26 410 5, 30 660 14", "#b5484a"), ink("78 0 18, 68 220 14, 34 410 4", "#b5484a"))
  // The cloth narrows from 118 at the top to 30 at y 420.
  const cloth = form(blob("0 0!, 118 0!, 104 220, 44 420!, 76 540, 70 660!, 12 660!, 14 420!, 0 220"), "#7c2f3c", folds)
  // The brass tie spans that waist, from x 12 to x 48, and lies on top of the folds.
  return place(at, gouache(cloth, ink("12 418 14, 48 422 14", BRASS)))
}

/** A gas bracket whose globe is at the origin. */
export const sconce = (at: Placing) =>
  place(
    at,
    gouache(
      fill(oval(0, 140, 22, 42), "#7a5424"),
      ink("0 140 10, 36 112 9, 8 82 9, 0 50 12", "#a87832"),
      ink("-34 54 12, 34 54 12", "#a87832"),
      fill(blob("-26 48!, -50 0, -28 -46, -30 -68!, 30 -68!, 28 -46, 50 0, 26 48!"), "#ffeab0"),
    ),
  )

export function landscape(at: Placing): string {
  // The hills are larger than the picture and are meant to be cut off by the inner box in the form
  // below.
  const view = [
    fill(oval(-40, 70, 100, 52), "#7d9a68"),
    fill(oval(60, 76, 90, 50), "#5c8058"),
    fill(oval(38, -20, 14), "#fff3cf"),
  ]
  // The hanging cord is painted first, so the top of the frame, at y -75, hides its two ends at y
  // -70.
  return place(
    at,
    gouache(
      ink("-70 -70 2, 0 -124 2!, 70 -70 2", DARK),
      fill(box(-95, -75, 190, 150), "#b9863c"),
      form(box(-79, -59, 158, 118), ["#a9c0bc", "#f0dca8"], ...view),
    ),
  )
}

/** A round table with a cloth; the middle of its top is the origin, and it stands at y 280. */
export function roundTable(at: Placing): string {
  // The folds spread slightly as they fall: the first goes from x -225 to -237, the last from 235
  // to 248.
  const folds = dry(
    6,
    times(6, i => ink(`${-225 + i * 92} 40 3, ${-237 + i * 97} 160 24`, "#9c8468", 0.7)),
  )
  // The scalloped lower edge and the red band drawn on it are separate lists of points; the band
  // passes about 20 above the hem and has to follow any change to it.
  const hem = "-265 0!, 265 0!, 281 138!, 185 154, 95 142, -5 162, -105 144, -195 154, -283 136!"
  // The legs go under the cloth, and the oval top goes over it, because its half width of 266
  // hides the straight upper edge of the cloth at 265.
  return place(
    at,
    shadow(0, 280, 280, 30),
    gouache(
      ...[-175, 175].map(x => ink(`${x} 90 34, ${x} 170 24, ${x} 200 34, ${x} 280 16`, DARK)),
      form(blob(hem), "#dcc9a4", folds, ink("-279 116 7, -5 138 7, 279 118 7", "#b5484a")),
      fill(oval(0, 0, 266, 58), "#f6ead0"),
    ),
  )
}

/** It stands on the origin. */
export function vase(at: Placing): string {
  // Nine twigs fan out evenly, their leaves turning from -150 to -30 degrees, with twig 4 upright.
  // The remainder by three varies the height in steps of 12. Stem and leaf repeat the same
  // offsets, so change both together.
  const twig = (i: number) =>
    ink(`0 -100 3, ${-40 + i * 10} ${-162 + (i % 3) * 12} 2`, "#3f7050") +
    fill(leaf(-40 + i * 10, -148 + (i % 3) * 12, 46, -150 + i * 15), oneOf(["#2f5a44", "#4c7c52"]))
  // The remainder gives a scatter that is the same at each drawing: the first berries lie 0, 17,
  // 34 and 11 above y -128.
  const berries = times(7, i => fill(oval(-36 + i * 12, -128 - ((i * 17) % 40), 6.5), "#d8453e"))
  // The stems start at y -100, just below the rim at -104, so no gap shows between vase and twigs.
  return place(
    at,
    gouache(
      fill(blob("-24 0!, -36 -50, -16 -82, -20 -104!, 20 -104!, 16 -82, 36 -50, 24 0!"), "#4f7390"),
      times(9, twig),
      berries,
    ),
  )
}

/** The shabby couch, 660 wide; the middle of its seat is the origin, and it stands at y 190. */
export function couch(at: Placing): string {
  const [plush, worn, deep] = ["#476a5c", "#86a07c", "#27403f"]
  // Twelve buttons in two rows of six, the second shifted by 40 and 76 lower. Button 7, for
  // example, lands at x -100, y -104.
  const button = (i: number) =>
    fill(oval(-220 + (i % 6) * 80 + Math.floor(i / 6) * 40, -180 + Math.floor(i / 6) * 76, 7), deep)
  // Used twice: slightly enlarged and raised in wood, then at its true size in plush, so the
  // difference shows as a carved frame. A change to this outline alters both.
  const back = blob("-300 20!, -310 -160, -220 -240, 0 -272, 220 -240, 310 -160, 300 20!")
  // The dark stroke stays on the right edge for either arm, since the arms are moved and not
  // mirrored, which keeps the light coming from one side.
  const side = (x: number) =>
    form(
      blob(`${x - 34} 140!, ${x - 34} -20, ${x - 52} -70, ${x} -112, ${x + 52} -70, ${x + 34} -20, ${x + 34} 140!`),
      plush,
      dry(8, fill(oval(x - 8, -84, 34, 18), worn)),
      ink(`${x + 30} -20 14, ${x + 30} 140 20`, deep, 0.6),
    )
  // Feet first, then back, seat and arms. The seat covers the lower edge of the back, and the
  // arms, which reach inwards to 276, cover the ends of the seat at 300.
  return place(
    at,
    shadow(0, 190, 380, 26),
    gouache(
      ...[-290, 290].map(x => ink(`${x} 130 36, ${x} 188 18`, DARK)),
      place({ y: -14, size: 1.03 }, fill(back, WOOD)),
      form(
        back,
        plush,
        dry(18, fill(oval(0, -220, 240, 34), worn, 0.7), fill(oval(0, 10, 320, 50), deep)),
        times(12, button),
      ),
      form(
        blob("-300 -6!, 0 -16, 300 -6!, 300 130!, -300 130!"),
        plush,
        dry(9, ink("-290 20 30, 290 20 30", worn, 0.7), ink("-290 120 50, 290 120 50", deep)),
      ),
      fill(box(176, 40, 62, 46), "#9a7a50"),
      ink("-300 136 18, 300 136 18", WOOD),
      side(-310),
      side(310),
    ),
  )
}

/** The back of a chair seen from the side, below the sitter's neck at the origin. */
export const chair = (at: Placing) =>
  place(
    at,
    gouache(
      ink("-150 40 26, -128 300 24, -132 640 22", DARK),
      fill(oval(-152, 30, 20), WOOD),
      times(3, i => ink(`-142 ${100 + i * 80} 20, -40 ${104 + i * 80} 20`, WOOD)),
      ink("-136 420 30, 120 420 30", WOOD),
    ),
  )

/** The fire burns at the origin. */
export function fireplace(at: Placing): string {
  // Bricks of 56 by 27 stand on a grid of 62 by 33, and the 6 left over is the mortar. Odd rows
  // shift by half a brick: number 7 is in row 1 and starts at x -95, y -203.
  const brick = (i: number) => {
    const row = Math.floor(i / 6)
    return fill(
      box(-188 + (i % 6) * 62 + (row % 2) * 31, -236 + row * 33, 56, 27),
      oneOf(["#bd7450", "#8f4a38", "#b06646"]),
    )
  }
  // Five tongues rise from y 72, the middle one 185 long and its neighbours 143 and 101, each
  // leaning further outwards. `k` shrinks their length, width and spacing but not the height of
  // their root, so the smaller fires nest inside the larger.
  const flames = ([colour, k]: [string, number]) =>
    dry(
      2,
      times(5, i =>
        fill(
          leaf((i - 2) * 26 * k, 72, (185 - Math.abs(i - 2) * 42) * k, -90 + (i - 2) * 7, 62 * k, i % 2 ? 0.1 : -0.1),
          colour,
        ),
      ),
    )
  // The flames run from the largest to the smallest, or the pale core would vanish, and the logs
  // come after them to hide their roots. A candle's dish lies its height plus 22 below its flame:
  // -370 + 80 + 22 and -348 + 58 + 22 both give -268, just on the mantelpiece. A new height
  // therefore needs a new y.
  return place(
    at,
    gouache(
      form(box(-165, -240, 330, 335), "#a35c40", times(60, brick)),
      fill(blob("-108 95!, -108 -80!, -70 -134, 0 -150, 70 -134, 108 -80!, 108 95!"), "#2a1716"),
      fill(box(-188, -266, 376, 32), WOOD),
      fill(box(-190, 88, 380, 24), "#8d7a68"),
    ),
    ...Object.entries({ "#e2572e": 1, "#f9a23a": 0.72, "#ffe9a0": 0.42 }).map(flames),
    gouache(
      ink("-74 78 24, 70 62 22", DARK),
      ink("-64 60 20, 76 80 24", "#5b3624"),
      candle({ x: -90, y: -370 }, 80),
      candle({ x: 60, y: -348 }, 58),
      garland("-168 -246, -84 -226, 0 -246, 84 -226, 160 -246"),
    ),
  )
}

/** A panelled door in the given rectangle, its knob on the right. */
export function doorLeaf(x: number, y: number, w: number, h: number): string {
  const panel = (i: number) => {
    // Bit by bit the index gives column and row, so 0 and 1 are the upper panels. All offsets are
    // shares of the door, and the panels keep their proportions at any size.
    const [left, top] = [x + w * (0.12 + (i % 2) * 0.42), y + h * (0.07 + Math.floor(i / 2) * 0.52)]
    // The lighter box is inset by 8 at the left and top but only 4 at the right and bottom. The
    // uneven dark edge makes the panel look sunk.
    return (
      fill(box(left, top, w * 0.33, h * 0.38), DARK, 0.45) +
      fill(box(left + 8, top + 8, w * 0.33 - 12, h * 0.38 - 12), "#86553a")
    )
  }
  // The knob keeps its radius of 16 and its distance of 24 from the edge on doors of any width.
  return gouache(
    fill(box(x, y, w, h), WOOD),
    times(4, panel),
    fill(oval(x + w - 24, y + h * 0.52, 16), ["#fbe6a0", "#8f5c1e"]),
  )
}
